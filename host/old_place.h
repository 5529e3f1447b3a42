// The game once kept what people make beside its program, where it went with the next cleaning of the build.
#pragma once

#include <string>

// Moves it to the folder where it is safe, once; gives what there is to tell. Profiles and levels go whole: where `to`
// has one of that name already, that one holds and the old one stays where it is.
std::string MoveFromOldPlace(const std::string& from, const std::string& to);

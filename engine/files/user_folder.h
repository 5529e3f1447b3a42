// Where a person's own things lie when nobody says otherwise: profiles, saved games, settings, levels.
#pragma once

#include <string>

std::string FS_UserFolder();  // a host path; empty when the system names no home

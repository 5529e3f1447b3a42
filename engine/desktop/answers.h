// What answers the program's questions and choosers: the driver's queues, else the hands of a person who looks on.
#pragma once

#include <string>
#include <vector>

#include "engine/desktop/choosers.h"

bool TakeFiles(const std::string& title, std::vector<std::string>* paths);  // false: nobody has prepared them
bool TakeColour(u32* colour);

// Dialogs that wait for a person.
int AskByHand(const std::string& caption, const std::string& text, const std::vector<int>& offered);
std::vector<std::string> ChooseFilesByHand(const s_OPENFILE& what, const std::string& title, bool open);
bool ChooseColourByHand(u32* colour);

// What a typed path lacks of the ending of the chooser's files.
std::string MissingEnding(const std::string& path, const s_OPENFILE& what, bool open);

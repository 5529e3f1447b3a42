// A file that was written beside the old one takes its place when the disk has it: power may fail at any moment. The
// disk takes its time, so in a running game a thread of its own waits for it. Whoever looks for such a file meanwhile
// waits, too.
#pragma once

#include <cstdio>
#include <string>
#include <string_view>
#include <vector>

struct s_FS_Placing {
  std::FILE* file = nullptr;      // locked until it is in its place
  std::string neighbour, target;  // host paths
  std::string path;               // of the game, as FS_Normalize has it
};

// True = in its place, or on its way there. The file is closed in any case; false: the old one stays.
bool FS_Place(s_FS_Placing placing);
void FS_AwaitPlaced(std::string_view path);  // that file, or all in that folder

void FS_PlaceInBackground(bool on);      // off: returns when all are in their places
std::vector<std::string> FS_TakeLost();  // files that the disk refused since the last call
void FS_AwaitInCrash();                  // for handlers of signals: at most two seconds

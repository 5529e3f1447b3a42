// The road into a level, and out of the running game.
#pragma once

#include <string>

#include "base/types.h"
#include "game/core/frame_time.h"

// Ends what runs, opens the level's file and starts it; true when it runs. single: with the local single-player network
// game, else in the one that runs; from_save: a saved game fills it next.
bool ED_SCN_Init(const char* path, bool single, bool from_save);

// The last stretch: makes the running game of the loaded scene. A start that fails leaves everything as outside the
// game. level_start: false for the editor's test game.
bool GAM_StartGame(bool level_start, bool single, bool from_save);
bool GAM_RestartForSave();  // of the scene that is loaded already, once no game runs

// The level that was started last and does not run, for its player or its designer. Empty: it runs, or was left.
struct s_GAM_FailedStart {
  std::u16string title;
  std::string why;
  u32 entity = 0;              // of its scene, which is to be mended; 0: no single one
  std::string scene{};         // its file
  u32 frame = GAM_time.frame;  // in which it has failed
};
extern s_GAM_FailedStart GAM_failed_start;

void GAM_LeaveGame();  // does nothing outside the game
void GAM_ChangeEditor_Game(bool level_start, bool single, int unused,
                           bool from_save);  // from the editor's scene and back

// Releases the running level; with keep_network the network game stays for the next map.
void GAM_ReleaseAfterLevel(bool keep_network);

void GAM_StartPhysicsObjects(bool of_new_level);  // places all bodies as the level starts with them, asleep

void GAM_CmdLineJoin(u32 ip, u32 port, const char* password);  // the address in host order

// The mission, or the map and its mode; of a level that belongs to neither the name of its file.
std::u16string GAM_GetLevelTitle(const std::string& path);

void GAM_ShowLoadedLevel(const std::string& path);  // its title and picture, on the loading screen that has begun

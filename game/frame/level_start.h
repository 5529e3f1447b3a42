// Entering and leaving the running game.
#pragma once

#include "base/types.h"

// Builds the game from the loaded scene; 1 when it runs. A start that fails leaves everything as outside the game.
//   level_start: a level starts, not the editor's test game; single: with the local single-player network game;
//   from_save: a saved game is being restored.
int GAM_StartGame(int level_start, int single, int from_save);
void GAM_LeaveGame();  // does nothing outside the game

// Releases the running level; with keep_network the network game stays for the next map.
void GAM_ReleaseAfterLevel(int keep_network);
void GAM_ReleaseNetworkGame();  // also clears its error
// Builds the loaded level anew for a saved game that is being read; 1 when it runs.
int GAM_RestartForSave();

void GAM_StartPhysicsObjects();  // places all bodies as the level starts with them, asleep

void GAM_ChangeEditor_Game(int level_start, int single, int unused, int from_save);
int ED_SCN_Init(const char* path, int single, int from_save);

void GAM_CmdLineJoin(u32 ip, u32 port, const char* password);  // the address in host order

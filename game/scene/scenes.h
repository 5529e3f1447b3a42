// Opening, saving and emptying scenes: what the exported calls share with the rest of the game.
#pragma once

#include <string>

#include "base/math.h"
#include "base/types.h"
#include "engine/desktop/windows.h"

struct s_ED_SndDb;
struct s_GAM_SectorUserData;

// What a scene file keeps besides its nodes and has no other home.
struct s_ED_SceneState {
  u32 detail_level = 0;    // 0 low, 1 medium, 2 high
  u32 low_detail = 0;      // it can't be saved
  float bitmap_scale = 1;  // pixels of the level bitmap for one metre
  std::string description;
  bool incomplete = false;          // something of the file could not be made
  u32 lost = 0;                     // entities of the file that are damaged
  std::string copy;                 // the backup or unsaved state that it was read from; empty: its own file
  SYSTEMTIME saved;                 // which state of its file it was, or is since then
  bool background_fog_set = false;  // the background node brought its own fog colour
  bool links_sectors = true;        // false: the editor's user says himself which sectors hold a changed entity
  c_Vector3 camera;                 // where the editor's camera starts
  float yaw = 0, pitch = 0;
  bool camera_waits = false;  // until the editor's next frame has taken these
};
extern s_ED_SceneState ED_scene_state;
extern double GAM_SceneClock;  // seconds since the level started: on a server these may be weeks

enum e_ED_SceneFormat { SCENE_SCN = 1, SCENE_SCO = 2, SCENE_UNKNOWN = 3 };
int ED_SCN_GetFormat(const char* path);
void ED_SCN_SetLevelDirFromFile(const char* path);
void ED_SCN_ResetSceneState();
void ED_SCN_Begin();                                 // a new scene: its world sector, background and default light
void ED_SCN_Empty();                                 // without anything, and of no file
s_GAM_SectorUserData* ED_SCN_ApplySectorLightFog();  // null = the world sector has no light of its own
bool ED_SCN_ImportSoundDatabase(const s_ED_SndDb&, const char* folder, u32 id);

bool ED_SCN_Open(const char* path);
bool ED_SCN_OpenLevel(const char* path);                  // to be played: nothing of it is tidied up on the disk
bool ED_SCN_OpenAs(const char* copy, const char* scene);  // an unsaved state of that scene; empty: of none yet
bool GAM_I3D_SuspendScene();                              // it is not drawn until a game shows it
bool ED_SCN2_Open(const char* path);
bool ED_SCN_Save(const char* path, bool old_groups);   // true = done; else the scene belongs where it did
bool ED_SCN2_Save(const char* path, bool old_groups);  // true = complete and in place
bool ED_SCN_SaveCopy(const char* path);                // the same, and the scene itself stays unsaved
std::string ED_SCN_FindBackup(const char* path);       // the newest one of that scene; empty = none
std::string ED_SCN_SceneOfCopy(const char* path);      // of a backup or unsaved state; else the path itself
u32 GAM_ED_GetNumEntities();
u32 GAM_ED_GetNumBESes();
void GAM_ED_UpdatePresetsOfSndSecScene();

struct s_GAM_SCO_OPEN_info;
bool GAM_SCO_OPEN_ReadInfo(const char* path, s_GAM_SCO_OPEN_info* out);

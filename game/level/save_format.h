// Save games (".k3g"): header, picture, and numbered blocks that their owners write and read.
#pragma once

#include <string>

#include "base/types.h"
#include "game/core/spans.h"

struct s_NOD;
struct s_SAV_Reader;

constexpr u32 SAV_VERSION = 196;
constexpr u32 SAV_HEADER_SIZE = 308;
constexpr u32 SAV_PICTURE_W = 320, SAV_PICTURE_H = 200;
constexpr u32 SAV_PICTURE_SIZE = SAV_PICTURE_W * SAV_PICTURE_H * 3;
constexpr u32 SAV_SCRATCH = 2000000;  // room for one script's variables

struct s_GAM_SAV_Header {
  u32 size = SAV_HEADER_SIZE;
  u32 version = SAV_VERSION;
  u32 year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0, ms = 0;  // local time
  u32 text1 = 0, text2 = 0;                                                    // shown with the save
  u32 three = 3;
  u32 difficulty = 0;
  char level[256] = {};
};
static_assert(sizeof(s_GAM_SAV_Header) == SAV_HEADER_SIZE);

enum e_GAM_SAV_Block : u32 {
  SAV_LEVEL_PATH = 1,
  SAV_LEVEL = 2,
  SAV_LEVEL_SCRIPT = 3,
  SAV_PLAYER_SCRIPTS = 4,
  SAV_NETWORK = 5,
  SAV_PLAYERS = 6,
  SAV_GLOBALS = 7,
  SAV_CAMERA = 8,
  SAV_SPEECH = 9,
  SAV_AI_BLOCKERS = 10,
  SAV_LOUD_SHOTS = 11,
  SAV_DETECTORS = 12,
  SAV_STAGES = 13,
  SAV_EMPTY = 14,
  SAV_BODIES = 15,
  SAV_INSERTED = 16,
  SAV_VEHICLES = 17,
  SAV_OBJECT_SCRIPTS = 18,
  SAV_MOUNTED_WEAPONS = 19,
  SAV_PRELOADED = 20,
  SAV_AI = 21,
  SAV_ITEMS = 22,
  SAV_DOORS = 23,
  SAV_EMITTERS = 24,
  SAV_MANAGER = 25,
  SAV_HEARTBEAT = 26,
  SAV_HUD = 27,
  SAV_SOUNDS = 28,
  SAV_LIGHTING = 29,
  SAV_GLASS = 30,
  SAV_GLOBALS_SNAPSHOT = 31,
  SAV_MUSIC = 32,
  SAV_SCRIPT_HELPERS = 35,
  SAV_VISIBILITY = 36,
  SAV_PHYSICS_OBJECTS = 37,
  SAV_SCRIPT_FLAGS = 38,
  SAV_MORE_OF_PLAYERS = 39,
  SAV_HUD_TEXTS = 40,
  SAV_EFFECTS = 41,
  SAV_VOICES = 42,
  SAV_LOUD_SHOT_FLAGS = 43,
  SAV_MORE_OF_WEAPONS = 44,
};

bool GAM_SAV_ReadHeader(const char* file, s_GAM_SAV_Header* out);  // also of another version
bool GAM_SAV_ReadThumbnail(const char* file, u8* pixels);          // 320 x 200 x 4 bytes

s_NOD* GAM_SAV_GetNod(const s_SAV_Reader& in);  // null = none, or not found
s_NOD* GAM_SAV_GetSubNod(s_NOD* root, const s_SAV_Reader& in);
// A script's variables with their size before them; none when they can't be stored, which is told.
bool GAM_SAV_ExtendScript(u32 script);
// What the script took, -1 = not its own; `size`: what was stored. Script 0 only reads past them.
int GAM_SAV_GetScript(u32 script, const s_SAV_Reader& in, u32* size);

struct s_GM_SaveTimer {  // runs from the request to the writing of a save
  float left = 0;        // seconds, 0 = idle
  bool quick = false;    // a quick save, not a mission's
};
extern GM_OfLevel<s_GM_SaveTimer> GM_save_timer;

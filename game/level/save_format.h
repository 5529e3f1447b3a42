// Save games (".k3g"): header, picture, and numbered blocks that their owners write and read.
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "base/types.h"
#include "engine/files/block_fields.h"
#include "game/core/run.h"
#include "game/core/save_blocks.h"
#include "game/core/spans.h"

struct s_NOD;

constexpr u32 SAV_VERSION = 196;
constexpr u32 SAV_HEADER_SIZE = 308;
constexpr u32 SAV_PICTURE_W = 320, SAV_PICTURE_H = 200;
constexpr u32 SAV_PICTURE_SIZE = SAV_PICTURE_W * SAV_PICTURE_H * 3;
constexpr u32 SAV_SCRATCH = 2000000;  // room for one script's variables
constexpr u32 SAV_BODY_STATE = 4096;  // most bytes of one body's state

struct s_GAM_SAV_Header {
  u32 size = SAV_HEADER_SIZE;
  u32 version = SAV_VERSION;
  u32 year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0, ms = 0;  // local time
  u32 text1 = 0, text2 = 0;                                                    // shown with the save
  u32 three = 3;
  u32 difficulty = 0;
  char level[256] = {};

  s_W_Time GetTime() const { return {year, month, day, hour, minute, second, ms}; }
};
static_assert(sizeof(s_GAM_SAV_Header) == SAV_HEADER_SIZE);

// Also of another version. run: of no kind when the save does not say it, but `saved` is always there.
bool GAM_SAV_ReadHeader(const char* file, s_GAM_SAV_Header* out, s_GM_Run* run = nullptr);
bool GAM_SAV_ReadThumbnail(const char* file, u8* pixels);  // 320 x 200 x 4 bytes

struct s_GAM_SAV_Block {
  u32 id = 0;
  bool names = false;  // its fields have them
  std::span<const u8> data;
  bool Read(const std::function<void(const s_SAV_Reader& in)>& read) const;  // false: it is damaged
};
// False: they do not fill the file.
bool GAM_SAV_FindBlocks(const std::vector<u8>& bytes, size_t first, std::vector<s_GAM_SAV_Block>* blocks);

// Blocks name objects by the number of their entity. Whoever edits a level after it was saved changes numbers, so what
// is read is found by the entity's name.
void GAM_SAV_SaveEntityNames(const s_SAV_Writer& out);
void GAM_SAV_LoadEntityNames(const s_SAV_Reader& in);
bool GAM_SAV_IsNewcomer(const s_NOD* entity);  // has come into the scene since; of the oldest saves nobody knows it
void GAM_SAV_RenumberEntity(u32 saved, u32 now);
u32 GAM_SAV_FindEntity(u32 saved);           // 0 = the level has lost it
s_NOD* GAM_SAV_FindNod(u32 entity, u64 id);  // by what was saved

s_NOD* GAM_SAV_GetNod(const s_SAV_Reader& in);  // null = none, or not found
s_NOD* GAM_SAV_GetSubNod(s_NOD* root, const s_SAV_Reader& in);
// A script's variables with their size before them; none when they can't be stored, which is told.
bool GAM_SAV_ExtendScript(const s_SAV_Writer& out, u32 script);

// The scripts of the level, its people and its areas know how far the mission has come. A thing that has forgotten what
// it did begins anew, and the mission goes on.
enum e_GAM_SAV_Script { SAV_SCRIPT_OF_STORY, SAV_SCRIPT_OF_THING };
// A save of an earlier version doesn't say what the variables are called: of that version's own scripts the game knows
// it.
void GAM_SAV_KnowEarlierScripts();
// Gives a script its variables back. What the present script has no place for is noted in the story.
void GAM_SAV_GetScript(u32 script, const s_SAV_Reader& in, e_GAM_SAV_Script kind);

// What has become of a saved mission because its scripts have changed since. The game manager tells the player.
enum e_GM_StoryLoss : u32 {
  STORY_WHOLE,
  STORY_IN_PARTS,  // a script may miss values: nobody can tell whether the mission can still be won
  STORY_LOST,      // more than half of them, or nobody knows what they were called: it can't
};
struct s_GM_LoadedStory {
  e_GM_StoryLoss loss = STORY_WHOLE;
  bool is_told = false;
};
extern GM_OfLevel<s_GM_LoadedStory, GM_NotSaved<"of the save that the level was filled from">> GM_loaded_story;

template <>
inline constexpr bool SAV_IS_FIXED<s_W_Time> = true;

template <class IO, class R>
void GAM_SAV_LayoutRun(const IO& io, R& run) {
  io(NAMED(run.kind, run.campaign, run.begun, run.saved));
}

struct s_GM_SaveTimer {  // runs from the request to the writing of a save
  float left = 0;        // seconds, 0 = idle
  bool quick = false;    // a quick save, not a mission's
  bool stays = false;    // until the player deletes it; else three quick saves take turns
  bool quick_follows = false, following_stays = false;  // asked for while a mission's was on its way
};
extern GM_OfLevel<s_GM_SaveTimer, GM_NotSaved<"it has just run out">> GM_save_timer;

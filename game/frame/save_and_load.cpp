/*
 * Writes the running single-player game into a file and brings such a file back to life. Saving
 * lets pending messages arrive, then writes a header, a picture of the scene and the blocks of
 * save_contents.cpp. Loading checks the whole file before it leaves the running game; after that
 * it hands over the blocks in the file's order, where the block with the level path starts the
 * level that the later ones fill. A failure past that point is passed to GM_manager, since the
 * former game is gone. At the end the restored game is ticked without time until the local player
 * has a character.
 */
#include "game/frame/save_and_load.h"

#include <algorithm>
#include <cstring>
#include <set>
#include <utility>
#include <vector>

#include "base/bytes.h"
#include "engine/core/loader.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/desktop/choosers.h"
#include "engine/files/block_fields.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/input/input.h"
#include "engine/physics/bodies.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/screen_picture.h"
#include "engine/script/script.h"
#include "engine/sound/music.h"
#include "engine/sound/players.h"
#include "game/ai/agent.h"
#include "game/ai/navigation/level_arrays.h"
#include "game/characters/player.h"
#include "game/characters/player_script.h"
#include "game/core/frame_time.h"
#include "game/core/level_folder.h"
#include "game/core/play_rules.h"
#include "game/core/run.h"
#include "game/core/system/time.h"
#include "game/core/view_modes.h"
#include "game/editor/test_game.h"
#include "game/frame/cursor.h"
#include "game/frame/level_start.h"
#include "game/frame/manager.h"
#include "game/frame/quick_save.h"
#include "game/frame/save_contents.h"
#include "game/level/level_script.h"
#include "game/level/object_scripts.h"
#include "game/level/save_format.h"
#include "game/net/core/network_game.h"
#include "game/players/who_plays.h"
#include "game/scene/entity_list.h"
#include "game/weapons/items.h"

constexpr u32 MOST_FLUSHES = 100;  // scripts may answer each message with another
// Rounds, not time: each one ticks with 0 seconds.
constexpr u32 SETTLING_ROUNDS = 200;

// True only while Settle runs, not yet while the blocks are read.
static bool loading;

bool GAM_SAV_IsLoading() { return loading; }

// ---- saving ----

// What is on its way arrives first: nothing in a saved game waits for a message, or for a thing's end.
static void Flush() {
  // Ends after three quiet passes in a row, since one delivery may cause another a pass later. If
  // only the first pass sends something, four are made; if none does, three. After MOST_FLUSHES
  // the game is saved all the same. The |= makes each channel deliver in each pass, where || would
  // skip the rest once one had sent.
  for (u32 pass = 0, quiet = 0; pass < MOST_FLUSHES && quiet < 3; pass++) {
    GM_items.ProcessRemovals();
    bool sent = GNT_main.Flush();
    sent |= GM_level_script.DispatchMessages();
    sent |= GM_PL_scripts.DeliverMessages();
    for (size_t i = 0; GNT_main.client && i < GNT_players->players.size(); i++)
      sent |= s_GM_pl_ai_scriptmove::DeliverAnswers(GNT_players->players[i]);
    quiet = sent ? 0 : quiet + 1;
  }
}

// Bodies are saved as the physics has them, a little ahead of the last picture: who lies on one goes along.
static void CatchUp() {
  // The bodies first, then the players who follow them; the other way round players would be saved
  // at the places of the last picture.
  COM_Tesmor_ShowNow();
  GNT_players->ForEachGMPlayer([](c_GM_player* player) { player->FollowBody(); });
}

static std::string FirstFreeName() {
  std::string name;
  // The empty name lets the loop run once before a file is looked for. If save0 and save1 exist,
  // the third turn makes save2 and ends it.
  for (int i = 0; name.empty() || FS_FileExists(name.c_str()); i++) name = FMT_Text("%s\\save%d.k3g", "Saves", i);
  return name;
}

static s_GAM_SAV_Header MakeHeader(const u32 words[3]) {
  s_GAM_SAV_Header header;
  s_W_Time now;
  W_GetLocalTime(&now);
  header.year = now.year;
  header.month = now.month;
  header.day = now.day;
  header.hour = now.hour;
  header.minute = now.minute;
  header.second = now.second;
  header.ms = now.ms;
  // Without words the header keeps its own defaults for the two texts.
  if (words) {
    header.text1 = words[0];
    header.text2 = words[1];
  }
  header.difficulty = GM_rules.difficulty;
  // Limited to the size of the field; IsOfThisLevel in save_choice.cpp compares no more bytes than
  // that.
  FMT_8(header.level, sizeof header.level, "%s", GAM_GetLevelPath());
  return header;
}

bool GAM_SAV_Save(const char* file_name, const u32 words[3]) {
  // Refused without a message, and before Flush changes anything in the game.
  if (GAM_loaded_file.empty() || GNT_game.IsMultiplayer()) return false;
  Flush();
  CatchUp();
  const std::string name = file_name ? file_name : FirstFreeName();
  COM_CreateDirForFile(name.c_str());
  FS_SetWritable(name.c_str());
  // Asked after Flush, because the messages delivered there run scripts.
  FILE* file = SCR_WasCalledOff() ? nullptr : fopen_safe(name.c_str(), "wb");  // nobody could go on from half an event
  bool good = file != nullptr;
  if (good) {
    const s_GAM_SAV_Header header = MakeHeader(words);
    // Must be set before the blocks are written, as SAV_RUN stores GM_run. The search for the
    // newest save compares this moment and not the header's clock, which may have been put back.
    GM_run.saved = GM_manager.GetMoment();
    std::vector<u8> picture(SAV_PICTURE_SIZE);
    REN_GrabScene(SAV_PICTURE_W, SAV_PICTURE_H, picture.data());
    // Load looks for the first block right behind header and picture, so nothing may come between
    // them.
    good = fwrite_safe(&header, sizeof header, file) && fwrite_safe(picture.data(), SAV_PICTURE_SIZE, file);
    good = good && GAM_SAV_WriteBlocks(file);
    // A failing close counts as a failed save too. A file that went wrong earlier is cancelled and
    // not closed as a good one.
    if (good)
      good = fclose_safe(file);
    else
      fcancel_safe(file);
  }
  if (!good) COM_message("GAM_SAV_Save [ %s ] failed", name);
  return good;
}

// ---- loading ----

// The scene that is loaded already is only built anew, but what the editor has changed in it is for its test games.
static bool StartLevel(const std::string& path) {
  // True if the loaded scene can stand for its file: in a test game, in a run that doesn't end in
  // the editor, or with the editor's scene put aside. Otherwise the level is read from its file
  // again, even if the path is the same.
  const bool is_file = GM_run.kind == GM_RUN_TEST || !GM_run.ends_in_editor || ED_TESTGAME_IsAside();
  if (path == GAM_SAV_GetCurrentLevel() && is_file) return GAM_RestartForSave();
  return ED_SCN_Init(path.c_str(), true, 1);
}

// What was restored finds its place: characters are made, models loaded.
static void Settle() {
  // Stops as soon as the local player has a character, often before the last round. Controls and
  // AI input stay out, so nobody acts before the game goes on.
  for (u32 round = 0; round < SETTLING_ROUNDS; round++) {
    GAM_options.teleport_frames = 4;
    GM_PL_scripts.SendTimeTick(0);
    GNT_main.DoTick(0, GNT_TICK_NO_CONTROLS | GNT_TICK_NO_AI_INPUT);
    const c_GNT_player* player = GNT_players->GetLocalNetPlayer();
    if (player && player->character) break;
  }
}

// False: something of a level comes before the level is named, or comes twice, or lacks.
static bool IsInOrder(const std::vector<s_GAM_SAV_Block>& blocks) {
  // Names, manager and run may stand before the level path; the other known blocks may not. The
  // path passes its own test because it is inserted before it is looked for. Manager, run, path,
  // level, network is a good order; level before path is refused. Unknown blocks are passed over,
  // even when they come twice.
  std::set<u32> met;
  for (const s_GAM_SAV_Block& block : blocks) {
    if (!GAM_SAV_IsKnownBlock(block.id)) continue;
    const bool is_of_level = block.id != SAV_NAMES && block.id != SAV_MANAGER && block.id != SAV_RUN;
    if (!met.insert(block.id).second || (is_of_level && !met.contains(SAV_LEVEL_PATH))) return false;
  }
  return met.contains(SAV_LEVEL_PATH) && met.contains(SAV_LEVEL) && met.contains(SAV_NETWORK);
}

// The whole content of the block is the path, without a terminating null; its length is the
// block's size.
static std::string GetPath(const s_GAM_SAV_Block& block) { return {block.data.begin(), block.data.end()}; }

// False ends the loading. The level path is handled here because it starts a level, which must be
// done before the values of the game are reset and the later blocks fill them.
static bool ReadBlock(const char* file_name, const s_GAM_SAV_Block& block) {
  if (block.id == SAV_LEVEL_PATH) {
    if (!StartLevel(GetPath(block))) return false;
    GAM_SAV_BeginGameAnew();
    return true;
  }
  // A block that nobody knows is skipped with a warning, so the rest of the save can still be
  // used.
  if (!GAM_SAV_IsKnownBlock(block.id)) {
    LG(LOG_WARNING, "GAM_SAV_Load, unknown block: %d", block.id);
    return true;
  }
  size_t read = 0;
  const bool whole = block.Read([&](const s_SAV_Reader& in) {
    GAM_SAV_ReadBlock(block.id, in);
    // Kept for the messages below: they tell how far the reader came when that isn't the block's
    // size.
    read = in.bytes->position;
  });
  if (whole) return true;
  LG(LOG_FAULT, "GAM_SAV_Load error : next_ptr!=ptr  [ %d != %d ]  block %d", block.data.size(), read, block.id);
  COM_message("GAM_SAV_Load error : next_ptr!=ptr  [ %d != %d ]\n%s is damaged", block.data.size(), read, file_name);
  return false;
}

static bool Load(const char* file_name) {
  // Before GAM_LeaveGame, while the game that asked for the save still exists.
  GAM_WriteDueSave();
  std::vector<u8> bytes;
  if (!FS_ReadAll(file_name, &bytes)) return false;
  s_GAM_SAV_Header header;
  // A shorter file leaves the header at its defaults; the size is tested first below, so those are
  // not taken for a real header.
  if (bytes.size() >= sizeof header) memcpy(&header, bytes.data(), sizeof header);
  // In 64 bits, so that a huge size in a damaged header can't wrap round to a small start.
  const u64 start = u64{header.size} + SAV_PICTURE_SIZE;
  if (bytes.size() < sizeof header || header.version != SAV_VERSION || start > bytes.size()) {
    COM_message("GAM_SAV_Load(), obsolete save version\n%s", file_name);
    return false;
  }
  LG(LOG_INFO, "Reading GameSave: %s", file_name);
  LG(LOG_INFO, "datasize: %d", bytes.size());
  std::vector<s_GAM_SAV_Block> blocks;
  if (!GAM_SAV_FindBlocks(bytes, start, &blocks) || !IsInOrder(blocks)) {
    COM_message("GAM_SAV_Load(), %s is damaged", file_name);
    return false;
  }
  // Can be dereferenced without a test, because IsInOrder has made sure that there is a level
  // path.
  const std::string level = GetPath(*std::ranges::find(blocks, SAV_LEVEL_PATH, &s_GAM_SAV_Block::id));
  if (level.empty() || (level != GAM_SAV_GetCurrentLevel() && !FS_CheckForeign(level.c_str(), ""))) {
    COM_message("GAM_SAV_Load(), level %s does not start", level);
    return false;
  }
  // The last point at which the running game was still untouched by the load: the refusals above
  // leave it standing, a failure below goes to OnLoadBrokenOff.
  GAM_LeaveGame();  // what that level says at its end is not about the saved mission
  // Saves without this block need the earlier scripts made known before the first block is read.
  if (std::ranges::find(blocks, SAV_SCRIPT_VARIABLES, &s_GAM_SAV_Block::id) == blocks.end())
    GAM_SAV_KnowEarlierScripts();
  for (const s_GAM_SAV_Block& block : blocks)
    if (!ReadBlock(file_name, block)) {
      GM_manager.OnLoadBrokenOff();
      return false;
    }
  LG(LOG_INFO, "GameSave reading done  [ %d blocks, %d ]", blocks.size(), bytes.size());
  // After the last block, since it looks for the mission's place with the restored run and the
  // level that was started.
  GM_manager.OnLoaded(header);
  GAM_OBJSCR_BeginNew(ED_ent_list.root_nod);
  GM_ai_dyn_obstacles.UpdateAll();
  loading = true;
  Settle();
  loading = false;
  INP_ClearAllDevices();
  INP_Clear();
  return true;
}

// If the load fails, the loading screen is ended here and the answer is whether a network error is
// set, as OnLoadBrokenOff does when no level is left.
bool GAM_SAV_Load(const char* file_name) {
  COM_LDR_Begin(0.001f);
  GAM_SetCursor();
  if (Load(file_name)) return true;
  COM_LDR_Kill();
  return GNT_main.GetNetError();
}

// The silence comes first because the save's own blocks bring back sounds and music; afterwards it
// would take those away. It stays silent if the load fails.
bool GAM_SAV_LoadFresh(const char* file_name) {
  SNDS_Music_StopAll();
  COM_SndExt_ResetPlayers();
  return GAM_SAV_Load(file_name);
}

// ---- with choosers ----

static bool Choose(bool (*ask)(s_OPENFILE*), u32 flags, std::string* out) {
  // Save and load share this; they differ in the system dialog that is passed in and its flags.
  // The text in out means something only if the answer is true.
  c_GM_Campaign test_game;
  test_game.BeOfScene("");
  const std::string folder = test_game.GetSaveFolder();  // F5 saves there
  COM_CreateDirectory(folder.c_str());
  char file[260] = {};
  s_OPENFILE what;
  what.owner = I3D_driver ? I3D_driver->MainWindow() : nullptr;
  // Pairs of label and pattern, each ended by a null. The literal's own terminator adds the second
  // null that ends the list.
  what.filter = "Kestr-Engine-3 GameSaves (*.k3g)\0*.k3g\0";
  what.dir = folder.c_str();
  what.def_ext = "k3g";
  what.flags = flags;
  what.file = file;
  what.file_size = sizeof file;
  const bool chosen = ask(&what);
  INP_Clear();
  *out = file;
  return chosen;
}

// Cancelling the chooser is no failure and gives no message.
void GAM_SAV_DoSave() {
  if (!GAM_IsGameMode()) return COM_message("Available in game mode only");
  std::string file;
  if (Choose(GetSaveFileName, OFN_OVERWRITEPROMPT, &file) && !GAM_SAV_Save(file.c_str(), nullptr))
    COM_message("GAM_SAV_DoSave failed");
}

void GAM_SAV_DoLoad() {
  std::string file;
  if (Choose(GetOpenFileName, OFN_FILEMUSTEXIST, &file)) GAM_SAV_Load(file.c_str());
}

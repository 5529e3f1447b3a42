/*
 * Builds a campaign's levels from a group of an ini file and keeps the player's way through them
 * in small binary files in the folder of its saved games. The name and the definition must be set
 * first, as the folder and the records are made from them. Progress is not cached: the queries
 * read the files again. One file holds a plain number and a second ties it to a level's scene, and
 * ReadProgress brings both together after a renumbering. What changes the present progress calls
 * KeepBest first, since the best one may be explained by the old record alone.
 */
#include "game/menus/single/campaign.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "base/bytes.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/core/texts.h"
#include "engine/files/archive.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "game/core/game_flow.h"
#include "game/core/play_rules.h"
#include "game/core/settings/ini_text.h"
#include "game/gui/bitmap.h"
#include "game/level/save_format.h"

namespace {

constexpr const char* GROUP = "Campaign";
// By e_GM_Progress: the number that was reached, as the first version had it, and what that means.
constexpr const char *NUMBER_FILES[] = {"p.dat", "pm.dat"}, *REACHED_FILES[] = {"variables.dat", "unlocked.dat"};
constexpr char DEFINITION_END = '\n';  // the level follows
constexpr int LAST_NUMBER = 255, LEVEL_VALUES = 5;
constexpr size_t LONGEST_SAVE_NAME = 31;

bool WriteFile(const std::string& path, const s_ByteWriter& out) {
  COM_CreateDirForFile(path.c_str());
  return fwriteall_safe(path.c_str(), out.bytes.data(), out.bytes.size());
}

// The order is that of the words in the run file, so a change here would misread what is stored.
constexpr u32 s_W_Time::*TIME_WORDS[] = {&s_W_Time::year,   &s_W_Time::month,  &s_W_Time::day, &s_W_Time::hour,
                                         &s_W_Time::minute, &s_W_Time::second, &s_W_Time::ms};

s_W_Time ReadTime(s_ByteReader* in) {
  s_W_Time time;
  for (const auto word : TIME_WORDS) time.*word = in->U32();
  return time;
}
void WriteTime(s_ByteWriter* out, const s_W_Time& time) {
  for (const auto word : TIME_WORDS) out->U32(time.*word);
}

bool IsOfCampaignRun(const s_GM_CampaignSave& save) {
  return save.run.kind == GM_RUN_CAMPAIGN || save.run.kind == GM_RUN_NONE;
}

u32 Number(const std::string& text) {
  i32 number = 0;
  FMT_ReadInt(text.c_str(), &number);
  return static_cast<u32>(number);
}

bool ReadSwitch(const s_COM_IFB* ini, const char* key) {
  std::string value;
  return GAM_IniText(ini, GROUP, key, 0, &value) && Number(value) != 0;
}

// The key is the level's number; the five values are name, description, scene, visibility and
// picture. The first two are text numbers, or written-out texts in an own campaign, which WTXT_Add
// turns into numbers.
bool ReadLevel(const s_COM_IFB* ini, int number, bool is_own, s_GM_CampaignLevel* out) {
  const std::string key = FMT_Text("%d", number);
  std::string value[LEVEL_VALUES];
  const int given = COM_IFB_GetGroupKeyNumParams(ini, GROUP, key.c_str());
  if (given != LEVEL_VALUES) {
    if (given)
      COM_IFB_Complain(ini, GROUP, key.c_str(), FMT_Text("a level takes %d values, not %d", LEVEL_VALUES, given));
    return false;
  }
  for (int i = 0; i < LEVEL_VALUES; i++) {
    const auto read = i < 2 ? GAM_IniUtf8<> : GAM_IniText<>;  // the name and the description are only shown
    read(ini, GROUP, key.c_str(), i, &value[i]);
  }
  for (const int file : {2, 4})
    if (!is_own && !value[file].empty()) COM_IFB_WantFile(ini, GROUP, key.c_str(), value[file]);
  if (is_own && !FS_FileExists(value[2].c_str())) return false;  // the scene was deleted
  const auto text = [is_own](const std::string& t) { return is_own ? WTXT_Add(t.c_str()) : Number(t); };
  *out = {text(value[0]), text(value[1]), static_cast<u32>(number), value[2], Number(value[3]) != 0, value[4]};
  return true;
}

}  // namespace

void s_GM_CampaignRun::Leave(const std::string& level, const s_W_Time& time) {
  const auto known = std::ranges::find(left, level, &s_Left::level);
  if (known != left.end())
    known->time = time;
  else
    left.push_back({level, time});
}

// A save from the very moment of leaving counts as left. If a mission was left at 12:00, its saves
// of 11:59 and 12:00 are left, one of 12:01 is not.
bool s_GM_CampaignRun::HasLeft(const s_GM_CampaignSave& save) const {
  return std::ranges::any_of(left, [&](const s_Left& mission) {
    return (mission.level.empty() || mission.level == save.level) && W_TIME_Compare(save.run.saved, mission.time) <= 0;
  });
}

bool c_GM_Campaign::Load(const char* path) {
  const std::string kept = path;  // it may be `definition` itself
  const char* const file = kept.c_str();
  Release();
  s_COM_IFB ini;
  if (!COM_IFB_Init(&ini, file)) {
    COM_IFB_ShowError(&ini, file);
    return false;
  }
  std::string value;
  GAM_IniText<127>(&ini, GROUP, "name", 0, &value);
  // The name becomes part of the path in GetSaveFolder, so it is checked before it is kept.
  if (!FS_IsSafeName(value.c_str())) {
    COM_message("Error reading '%s'\n\"%s\" cannot be the name of a campaign", file, value);
    return false;
  }
  is_own = ReadSwitch(&ini, "own");
  is_training = ReadSwitch(&ini, "training");
  // Counting up leaves the levels sorted by number, with gaps allowed. FindLevel, IsWon and the
  // menu's list of unlocked missions rely on that order.
  for (int number = 0; number <= LAST_NUMBER; number++) {
    s_GM_CampaignLevel level;
    if (ReadLevel(&ini, number, is_own, &level)) levels.push_back(std::move(level));
  }
  if (levels.empty()) {
    if (!is_own) COM_message("Error reading '%s'\nThe campaign has no levels", file);
    return false;
  }
  name = value;
  definition = file;
  force_subtitles = ReadSwitch(&ini, "forcesubtitles");
  return true;
}

bool c_GM_Campaign::Init(const char* file) {
  if (!Load(file)) return false;
  BuildSaveList();
  return true;
}

void c_GM_Campaign::Release() { *this = {}; }

// The argument may belong to one of the levels that Release destroys, hence the copy.
void c_GM_Campaign::BeOfScene(const std::string& level) {
  const std::string kept = level;
  Release();
  name = "F8";
  levels.emplace_back().file = kept;
}

std::string c_GM_Campaign::GetSaveFolder() const {
  return GM_flow->GetProfileFolder() + "saves\\" + (name.empty() ? "" : name + "\\");  // a test game has no name
}

// The file holds the number and then the difficulty. If it is missing or too short, the result is
// 0 and `difficulty` keeps what the caller put there.
u32 c_GM_Campaign::ReadNumber(e_GM_Progress which, u32* difficulty) const {
  std::vector<u8> bytes;
  if (!FS_ReadAll((GetSaveFolder() + NUMBER_FILES[which]).c_str(), &bytes)) return 0;
  s_ByteReader in(bytes);
  const u32 number = in.U32(), stored_difficulty = in.U32();
  if (in.failed) return 0;
  if (difficulty) *difficulty = std::min<u32>(stored_difficulty, GM_REALISTIC);
  return number;
}

// For the present progress the record decides, and the number counts only where no record can be
// read. For the best one a record is believed only if it was written for the same number, as the
// number can be stored alone, which UnlockAll does.
u32 c_GM_Campaign::ReadProgress(e_GM_Progress which, u32* difficulty) const {
  const u32 number = ReadNumber(which, difficulty);
  s_Reached reached;
  if (which == GM_PROGRESS_BEST) {
    // An earlier version has written down the mission of the present progress alone, another one none. The best one is
    // at least as far.
    for (const e_GM_Progress known : {GM_PROGRESS_BEST, GM_PROGRESS_PRESENT})
      if (ReadReached(known, &reached) && reached.then == number) return reached.now;
    return number ? std::max(number, ReadProgress(GM_PROGRESS_PRESENT)) : 0;
  }
  if (ReadReached(which, &reached)) return reached.now;
  const s_GM_CampaignSave* const save = number ? GetNewestOfRun() : nullptr;  // which tells more than the number
  const s_GM_CampaignLevel* const level = save ? FindLevelOfFile(save->level.c_str(), save->run.position) : nullptr;
  if (!level) return number;
  // If the save was made in the mission that the number names, its level tells the present number
  // exactly: number 5, position 5 and a level now numbered 7 give 7. Otherwise the save proves
  // just a minimum: number 6 with a save in level 4 stays 6.
  const bool is_there = number == save->run.position;  // as missions are numbered as a rule
  return is_there ? level->number : std::max(number, level->number);
}

// An update may have numbered the missions anew: the level tells which one it was, and whether that was won.
bool c_GM_Campaign::ReadReached(e_GM_Progress which, s_Reached* out) const {
  std::vector<u8> bytes;
  if (!FS_ReadAll((GetSaveFolder() + REACHED_FILES[which]).c_str(), &bytes)) return false;
  s_ByteReader in(bytes);
  out->then = in.U32();
  const bool was_won = in.U32();
  const std::string mission = in.TextZ();
  // Without a separator find gives npos, and adding 1 wraps it to 0: the whole text is the level
  // then, and no definition is compared below.
  const size_t file = mission.find(DEFINITION_END) + 1;  // an earlier version wrote that alone
  u32 place = 0;
  const s_GM_CampaignLevel* const there = FindLevel(out->then, &place);
  const s_GM_CampaignLevel* const level = FindLevelOfFile(mission.substr(file).c_str(), place);
  // `there` is null only without levels, and then `level` is null too and ends the test. Say the
  // last mission was number 9 and won, so 10 was stored. If it is number 10 today, both searches
  // find it, but 10 is not beyond 10, so the result becomes 10 + 1 = 11 and the campaign stays
  // won.
  const bool has_moved = level && (level != there || was_won != (out->then > there->number));
  out->now = has_moved ? level->number + was_won : out->then;
  out->is_of_another = file && mission.substr(0, file - 1) != definition;
  // The best record carries no variables. A file that is too short fails with `out` already partly
  // filled, so callers must look at the result first.
  if (which == GM_PROGRESS_PRESENT)
    for (u32& value : out->variables) value = in.U32();
  return !in.failed;
}

bool c_GM_Campaign::WriteNumber(e_GM_Progress which, u32 number, u32 difficulty) const {
  s_ByteWriter out;
  out.U32(number);
  out.U32(difficulty);
  return WriteFile(GetSaveFolder() + NUMBER_FILES[which], out);
}

// The first file says it all, so that the machine may stop before the second one is written.
bool c_GM_Campaign::WriteReached(e_GM_Progress which, u32 number, u32 difficulty, const t_SC_Globals& variables) const {
  const s_GM_CampaignLevel* const level = FindLevel(number, nullptr);
  s_ByteWriter out;
  out.U32(number);
  // FindLevel falls back on the last level, so this is set only for a number beyond the end, which
  // means that the campaign was won.
  out.U32(level && number > level->number);
  out.TextZ(definition + DEFINITION_END + (level ? level->file : ""));
  if (which == GM_PROGRESS_PRESENT)
    for (const u32 value : variables) out.U32(value);
  const bool written = WriteFile(GetSaveFolder() + REACHED_FILES[which], out);
  // `written` is tested last so that the number is still stored when the record could not be.
  return (ReadNumber(which) == number || WriteNumber(which, number, difficulty)) && written;
}

bool c_GM_Campaign::WriteProgress(u32 number, u32 difficulty, const t_SC_Globals& variables) const {
  // Must come before the writing, which replaces the present record that may be needed to
  // understand the best number.
  KeepBest();
  bool written = true;
  // The two are compared separately: with best 8 and present 3, number 4 moves the present one and
  // leaves the best. An equal number is written again, which renews the variables.
  for (const e_GM_Progress which : {GM_PROGRESS_BEST, GM_PROGRESS_PRESENT})
    if (ReadProgress(which) <= number) written &= WriteReached(which, number, difficulty, variables);
  return written;
}

bool c_GM_Campaign::ReturnTo(u32 number, u32 difficulty, const t_SC_Globals& variables) const {
  KeepBest();
  return WriteReached(GM_PROGRESS_PRESENT, number, difficulty, variables);
}

// The caller's values stay when there is no record, when it is of another campaign or when it
// names another level. FindLevel is asked because the number may lie in a gap.
void c_GM_Campaign::ReadVariables(u32 number, t_SC_Globals* variables) const {
  s_Reached reached;
  if (!ReadReached(GM_PROGRESS_PRESENT, &reached) || reached.is_of_another) return;
  const s_GM_CampaignLevel* const level = FindLevel(reached.now, nullptr);
  if (level && level->number == number) *variables = reached.variables;
}

bool c_GM_Campaign::HasProgress() const {
  return std::ranges::any_of(saves, IsOfCampaignRun) || ReadProgress(GM_PROGRESS_PRESENT);
}

bool c_GM_Campaign::IsUnderWay() const {
  return !is_own && !IsWon() && (HasProgress() || ReadRun().begun != s_W_Time());
}

bool c_GM_Campaign::IsWon() const {
  return !levels.empty() && ReadProgress(GM_PROGRESS_PRESENT) > levels.back().number;
}

// Earlier versions have told at most with the present progress, which is about to change, what the best one means.
void c_GM_Campaign::KeepBest() const {
  s_Reached best;
  u32 difficulty = GM_NORMAL;
  const u32 number = ReadNumber(GM_PROGRESS_BEST, &difficulty);
  const bool is_known = ReadReached(GM_PROGRESS_BEST, &best) && best.then == number;
  // There is nothing to keep without a number, for ALL_LEVELS, which stands for no single mission,
  // or when the record fits already. ReadProgress must run here while the present record is still
  // the old one.
  if (number && number != ALL_LEVELS && !is_known)
    WriteReached(GM_PROGRESS_BEST, ReadProgress(GM_PROGRESS_BEST), difficulty, {});
}

void c_GM_Campaign::DeleteProgress() const {
  KeepBest();
  for (const char* const file : {NUMBER_FILES[GM_PROGRESS_PRESENT], REACHED_FILES[GM_PROGRESS_PRESENT]}) {
    const std::string path = GetSaveFolder() + file;
    FS_SetWritable(path.c_str());
    FS_Delete(path.c_str());
  }
}

// Writes the number alone. A record made for another number no longer fits it, so ReadProgress
// then answers with at least ALL_LEVELS.
void c_GM_Campaign::UnlockAll() const { WriteNumber(GM_PROGRESS_BEST, ALL_LEVELS, GM_NORMAL); }

s_GM_CampaignRun c_GM_Campaign::ReadRun() const { return ReadRun((GetSaveFolder() + RUN_FILE).c_str()); }

// Difficulty and begin are required, and the rest is read as far as there are bytes. A missing or
// shorter file gives an empty run, and an entry that is cut off is dropped.
s_GM_CampaignRun c_GM_Campaign::ReadRun(const char* path) {
  std::vector<u8> bytes;
  if (!FS_ReadAll(path, &bytes)) return {};
  s_ByteReader in(bytes);
  s_GM_CampaignRun run;
  run.difficulty = std::min<u32>(in.U32(), GM_REALISTIC);
  run.begun = ReadTime(&in);
  if (in.failed) return {};
  if (in.Left()) run.won = ReadTime(&in);
  if (in.Left()) run.left[0].time = ReadTime(&in);
  while (in.Left()) {
    const std::string level = in.TextZ();
    if (const s_W_Time time = ReadTime(&in); !in.failed) run.Leave(level, time);
  }
  return run;
}

bool c_GM_Campaign::WriteRun(const s_GM_CampaignRun& run) const {
  s_ByteWriter out;
  out.U32(run.difficulty);
  WriteTime(&out, run.begun);
  WriteTime(&out, run.won);
  for (const auto& left : run.left) {
    if (&left != &run.left[0]) out.TextZ(left.level);
    WriteTime(&out, left.time);
  }
  return WriteFile(GetSaveFolder() + RUN_FILE, out);
}

// The old file is read before it is overwritten, which carries the left missions over, while the
// time of winning starts empty.
bool c_GM_Campaign::BeginRun(u32 difficulty, const s_W_Time& begun) const {
  return WriteRun({difficulty, begun, {}, ReadRun().left});
}

bool c_GM_Campaign::LeaveMission(const std::string& level, const s_W_Time& time) const {
  s_GM_CampaignRun run = ReadRun();
  run.Leave(level, time);
  return WriteRun(run);
}

// The saves are sorted newest first, so the first one of a campaign run is enough. Without a run
// or such a save the result is the zero time.
s_W_Time c_GM_Campaign::GetLastPlayed() const {
  const s_GM_CampaignRun run = ReadRun();
  s_W_Time last = W_TIME_Compare(run.begun, run.won) > 0 ? run.begun : run.won;
  const auto newest = std::ranges::find_if(saves, IsOfCampaignRun);
  if (newest != saves.end() && W_TIME_Compare(newest->run.saved, last) > 0) last = newest->run.saved;
  return last;
}

// The mission reached is not counted itself: with visible levels 0 to 4 and progress 3, levels 0,
// 1 and 2 are unlocked.
u32 c_GM_Campaign::CountUnlocked() const {
  const u32 reached = ReadProgress(GM_PROGRESS_BEST);
  return static_cast<u32>(std::count_if(levels.begin(), levels.end(),
                                        [&](auto& l) { return l.visible && (is_own || l.number < reached); }));
}

void c_GM_Campaign::GetVisibleLevel(u32 index, const char16_t** title, const char16_t** description,
                                    const char** picture) const {
  *title = u"err";
  *description = u"err";
  *picture = "";
  for (const s_GM_CampaignLevel& level : levels) {
    if (!level.visible) continue;
    if (index > 0) {
      index--;
      continue;
    }
    *title = WTXT_Get(level.name_text);
    *description = WTXT_Get(level.description_text);
    *picture = level.picture.c_str();
    return;
  }
}

// With levels 1, 3 and 5, number 2 gives level 3, and number 9 steps back from the end to level 5.
// An empty campaign gives null and leaves `index` unwritten.
const s_GM_CampaignLevel* c_GM_Campaign::FindLevel(u32 number, u32* index) const {
  if (levels.empty()) return nullptr;
  auto found = std::ranges::find_if(levels, [=](auto& level) { return level.number >= number; });
  if (found == levels.end()) found--;
  if (index) *index = static_cast<u32>(found - levels.begin());
  return &*found;
}

// `place` is an index in the list, not a level number. The smaller value is taken from the larger
// because unsigned ones would wrap. On a tie the later level wins: place 3 with copies at 2 and 4
// gives the one at 4.
const s_GM_CampaignLevel* c_GM_Campaign::FindLevelOfFile(const char* file, u32 place) const {
  const s_GM_CampaignLevel* nearest = nullptr;
  u32 least = ~0u;
  for (u32 i = 0; i < levels.size(); i++) {
    const u32 distance = std::max(i, place) - std::min(i, place);
    if (distance > least || !COM_TXT_strings_same(levels[i].file.c_str(), file)) continue;
    nearest = &levels[i];
    least = distance;
  }
  return nearest;
}

void c_GM_Campaign::BuildSaveList() {
  saves.clear();
  s_BF_FindFile find;
  const std::string mask = GetSaveFolder() + "*.k3g";
  for (const char* path = BF_FindFirstFile(mask.c_str(), 0, &find); path; path = BF_FindNextFile(&find)) {
    const std::string file = strrchr(path, '\\') ? strrchr(path, '\\') + 1 : path;
    s_GAM_SAV_Header h;
    s_GM_Run run;
    // The longest name that gets into the list has 30 characters, with its extension.
    if (file.size() >= LONGEST_SAVE_NAME || !GAM_SAV_ReadHeader(path, &h, &run) || h.version != SAV_VERSION) continue;
    const std::string level(h.level, strnlen(h.level, sizeof h.level));
    const s_GM_CampaignLevel* const mission = FindLevelOfFile(level.c_str(), run.position);
    saves.push_back({file,
                     mission ? mission->name_text : 0,
                     level,
                     {h.text1, h.text2},
                     h.difficulty,
                     {h.year, h.month, h.day, h.hour, h.minute, h.second, h.ms},
                     run});
  }
  // GetNewestOfRun and GetLastPlayed take the first match, so they need this order.
  std::stable_sort(saves.begin(), saves.end(),
                   [](auto& a, auto& b) { return W_TIME_Compare(a.run.saved, b.run.saved) > 0; });
}

const s_GM_CampaignSave* c_GM_Campaign::GetSave(u32 index) const {
  return index < saves.size() ? &saves[index] : nullptr;
}

const s_GM_CampaignSave* c_GM_Campaign::GetNewestOfRun() const {
  const s_GM_Run present = {GM_RUN_CAMPAIGN, definition, ReadRun().begun};
  for (const s_GM_CampaignSave& save : saves)
    if (IsOfCampaignRun(save) && present.Owns(save.run)) return &save;
  return nullptr;
}

// The thumbnail goes straight into the pixels and no size is passed along, so the bitmap must have
// exactly the size of the saved picture.
bool c_GM_Campaign::ReadSaveThumbnail(u32 index, c_GUIB_Bitmap* picture) const {
  const s_GM_CampaignSave* const save = GetSave(index);
  if (!save || picture->GetWidth() != SAV_PICTURE_W || picture->GetHeight() != SAV_PICTURE_H) return false;
  return GAM_SAV_ReadThumbnail((GetSaveFolder() + save->file).c_str(), reinterpret_cast<u8*>(picture->GetPixels()));
}

// The indices refer to the list as it stands, so it is rebuilt only after the last file. Indices
// beyond its end are skipped.
void c_GM_Campaign::DeleteSaves(const u32* indices, u32 count) {
  for (u32 i = 0; i < count; i++) {
    const s_GM_CampaignSave* const save = GetSave(indices[i]);
    if (!save) continue;
    const std::string path = GetSaveFolder() + save->file;
    FS_SetWritable(path.c_str());
    FS_Delete(path.c_str());
  }
  BuildSaveList();
}

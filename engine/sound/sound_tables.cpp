/*
 * Holds what is known of each sound in one global table, read from the text files in snd2, and in
 * numbered slots filled by import. A lookup goes through the slots first, then the global table,
 * and gives a pointer into the table that lives until the entry is removed. A length of -1 is
 * settled only when asked for, from the sound's file. Speech has no entries: its path is built
 * from a number or a name, and the result is remembered until the global table is loaded anew or
 * cleared.
 */
#include "engine/sound/sound_tables.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <unordered_map>

#include "base/codepage.h"
#include "base/format.h"
#include "base/numbers.h"
#include "base/random.h"
#include "engine/core/log.h"
#include "engine/core/text_helpers.h"
#include "engine/files/archive.h"
#include "engine/files/of_files.h"
#include "engine/files/paths.h"
#include "engine/files/text_lines.h"
#include "engine/sound/active_sounds.h"
#include "engine/sound/file_lengths.h"

namespace {

using t_Table = std::unordered_map<u32, s_SND_Entry>;
t_Table g_global;
// Ordered by slot number, so an id present in slots 2 and 5 is found in slot 2.
std::map<u32, t_Table> g_slots;
// Found recordings, also those that do not exist.
FS_OfFiles<std::unordered_map<std::string, std::string>> g_speech;

const char* const EXTENSIONS[] = {".ogg", ".wav", ".len"};
// Indexed by the number after "react=": react=2 adds SNDS_FIGHT_MUCH_QUIETER, react=0 adds
// nothing.
constexpr u32 REACTIONS[] = {0, SNDS_FIGHT_QUIETER, SNDS_FIGHT_MUCH_QUIETER, SNDS_PEACE_ONLY, SNDS_FIGHT_ONLY};

// "loop", "vol=60", "dist=20", "react=1", "len=180"
bool ReadOption(const char* word, s_SND_Entry* out) {
  if (COM_TXT_strings_same(word, "loop")) {
    out->flags |= SNDS_LOOPED;
    return true;
  }
  const char* equals = strchr(word, '=');
  float value = 0;
  // Refusing negatives here also keeps the index into REACTIONS from falling below 0.
  if (!equals || !FMT_ReadFloat(equals + 1, &value) || value < 0) return false;
  const std::string name(word, equals);
  // Volume comes in percent, so vol=60 is stored as 0.6. A length is capped at 1e9 before the cast
  // because a larger float might not fit an i32, and react=2.7 counts as 2.
  if (name == "vol")
    out->volume = value / 100;
  else if (name == "dist")
    out->distance = value;
  else if (name == "len")
    out->length = static_cast<i32>(std::min(value, 1e9f));
  else if (name == "react" && value < std::size(REACTIONS))
    out->flags |= REACTIONS[static_cast<int>(value)];
  else
    return false;
  return true;
}

bool ReadEntry(const c_TextLines& line, s_SND_Entry* out) {
  if (!line.Number(0, 0x7FFFFFFF, &out->id) || line.Count() < 2) return false;
  // "12 = 3 4 5" is a multisound with the members 3, 4 and 5; without members the line is refused.
  // Options are not read for it, so its flags stay 0.
  if (line.Is(1, "=")) {
    out->members.resize(line.Count() - 2);
    for (size_t i = 0; i < out->members.size(); i++)
      if (!line.Number(i + 2, 0x7FFFFFFF, &out->members[i])) return false;
    return !out->members.empty();
  }
  // "-" leaves the file empty, for a sound that has just a length, as in "12 - len=180".
  if (!line.Is(1, "-")) out->file = std::string("snd2\\") + line.Word(1);
  for (size_t i = 2; i < line.Count(); i++)
    if (!ReadOption(line.Word(i), out)) return false;
  return true;
}

void ReadTable(const char* path, t_Table* out) {
  std::vector<u8> bytes;
  if (!FS_ReadAll(path, &bytes)) return;
  c_TextLines line(std::move(bytes));
  std::map<u32, u32> lines;  // of each sound
  while (line.Next()) {
    s_SND_Entry entry;
    if (!ReadEntry(line, &entry)) {
      LG(LOG_WARNING, "%s: line %d is no sound", path, line.Line());
      continue;
    }
    // The last line wins, and as the files share one table, a later file also replaces the sounds
    // of an earlier one. The warning below covers repeats within one file only, since `lines`
    // starts empty for each.
    out->insert_or_assign(entry.id, entry);
    if (const auto [first, is_new] = lines.try_emplace(entry.id, line.Line()); !is_new)
      LG(LOG_WARNING, "%s, line %d: sound %d stands in line %d already", path, line.Line(), entry.id, first->second);
  }
}

// Every file below the folder by its lower-case name; the first of equal names holds.
std::unordered_map<std::string, std::string> ListFiles(const char* folder) {
  std::unordered_map<std::string, std::string> files;
  s_BF_FindFile find;
  const std::string mask = FMT_Text("%s\\*.*", folder);
  for (const char* path = BF_FindFirstFile(mask.c_str(), true, &find); path; path = BF_FindNextFile(&find)) {
    std::string name = path;
    COM_TXT_leave_filename(name.data());
    files.emplace(TXT_Lower(name.c_str()), path);
  }
  return files;
}

s_SND_Entry MakeSingle(const s_SNDS_ImportSingle& in, u32 slot,
                       const std::unordered_map<std::string, std::string>& files) {
  s_SND_Entry entry;
  entry.id = in.id;
  entry.flags = in.flags;
  entry.slot = slot;
  entry.length = 0;  // until its file is found
  // The finite test comes first because std::clamp would pass a NaN on. setting2 is in percent:
  // 150 gives 1.5, the most allowed.
  entry.distance = IsFinite(in.setting1) ? std::clamp(in.setting1, 1.0f, 100.0f) : 50;
  entry.volume = IsFinite(in.setting2) ? std::clamp(in.setting2, 0.0f, 150.0f) / 100 : 1;
  if (!in.file || !FS_IsSafeName(in.file)) {
    LOG_BadFile(in.file, FMT_Text("no usable file name for sound %d", in.id));
    return entry;
  }
  const std::string name = TXT_Lower(in.file);
  auto found = files.find(name);
  if (found == files.end()) {  // a length file stands in for a missing recording
    // "door.wav" becomes "door.len"; a name without a dot gets ".len" added, as substr then takes
    // it whole.
    const std::string other = name.substr(0, name.rfind('.')) + ".len";
    found = files.find(other);
  }
  if (found != files.end()) {
    entry.file = found->second;
    entry.length = -1;
  } else {
    LOG_BadFile(in.file, FMT_Text("no such file for sound %d", in.id));
  }
  return entry;
}

std::string FindRecording(const std::string& base, bool with_pattern) {
  std::vector<std::string> files;
  for (const char* extension : EXTENSIONS) files.push_back(base + extension);
  s_BF_FindFile find;
  for (const char* extension : EXTENSIONS)
    if (with_pattern && BF_FindFirstFile((base + "?" + extension).c_str(), false, &find))
      files.insert(files.end(), find.names.begin(), find.names.end());
  return FS_FindFirst(files);
}

const std::string& GetRecording(const std::string& base, bool with_pattern) {
  // A failed search leaves an empty string in the map, so the same path is not searched for again.
  // with_pattern is no part of the key: the two callers use different folders.
  auto [known, added] = g_speech.try_emplace(base);
  if (added) known->second = FindRecording(base, with_pattern);
  return known->second;
}

bool FillInfo(s_SNDS_SoundInfo* out, u32 length, u32 loop) {
  if (out) *out = {length, loop};
  return true;
}

}  // namespace

s_SND_Entry* TAB_Find(u32 id) {
  for (auto& [slot, table] : g_slots)
    if (const auto found = table.find(id); found != table.end()) return &found->second;
  const auto found = g_global.find(id);
  return found == g_global.end() ? nullptr : &found->second;
}

u32 TAB_GetLength(s_SND_Entry* entry) {
  if (!entry->members.empty()) {
    u32 longest = 0;
    // Members that are multisounds themselves are skipped, here and in TAB_ChooseMember, so one
    // that names itself causes no endless recursion. Lengths of 300 and 500 give 500; no usable
    // member gives 0.
    for (const u32 id : entry->members)
      if (s_SND_Entry* member = TAB_Find(id); member && member->members.empty())
        longest = std::max(longest, TAB_GetLength(member));
    return longest;
  }
  if (entry->length >= 0) return entry->length;
  if (entry->file.empty()) LOG_BadFile("sound", FMT_Text("%d has neither a recording nor a length", entry->id));
  return PLT_SND_FileLength(entry->file.c_str());
}

s_SND_Entry* TAB_ChooseMember(s_SND_Entry* entry) {
  if (entry->members.empty()) return entry;
  std::vector<s_SND_Entry*> members;
  for (const u32 id : entry->members)
    if (s_SND_Entry* member = TAB_Find(id); member && member->members.empty()) members.push_back(member);
  // An id listed twice stands here twice and is drawn about twice as often. Null means that no
  // member can be played.
  return members.empty() ? nullptr : members[crt_rand() % members.size()];
}

void TAB_LoadGlobal() {
  g_global.clear();
  // Also forgets the failed searches, so a recording added since can be found. The slots stay.
  g_speech.clear();
  SND_ForgetLengths();
  s_BF_FindFile find;
  for (const char* path = BF_FindFirstFile("snd2\\*.txt", false, &find); path; path = BF_FindNextFile(&find))
    if (!FS_IsForeign(path)) ReadTable(path, &g_global);  // they stay for the whole run
}

void TAB_Clear() {
  g_global.clear();
  g_slots.clear();
  g_speech.clear();
  SND_ForgetLengths();
}

std::string TAB_FindVoiceOver(u32 text_id) { return GetRecording(FMT_Text("snd2\\speech\\%d", text_id), false); }

std::string TAB_FindGenSpeech(const char* name) {
  return name && *name ? GetRecording(FMT_Text("snd2\\genspeech\\%s", name), true) : std::string();
}

bool SNDS_GetSoundInfo(u32 sound, s_SNDS_SoundInfo* out) {
  s_SND_Entry* entry = TAB_Find(sound);
  return entry && FillInfo(out, TAB_GetLength(entry), entry->flags & SNDS_LOOPED);
}

u32 SNDS_GetSoundLength(u32 sound) {
  s_SND_Entry* entry = TAB_Find(sound);
  return entry ? TAB_GetLength(entry) : 0;
}

bool SNDS_GetVoiceOverInfo(u32 text_id, s_SNDS_SoundInfo* out) {
  const std::string file = TAB_FindVoiceOver(text_id);
  return !file.empty() && FillInfo(out, PLT_SND_FileLength(file.c_str()), 0);
}

bool SNDS_GetGenSpeechInfo(const char* name, s_SNDS_SoundInfo* out) {
  const std::string file = TAB_FindGenSpeech(name);
  return !file.empty() && FillInfo(out, PLT_SND_FileLength(file.c_str()), 0);
}

bool SNDS_PreloadSound(u32 sound) {
  s_SND_Entry* entry = sound ? TAB_Find(sound) : nullptr;
  if (entry) TAB_GetLength(entry);
  return entry != nullptr;
}

bool SNDS_ImportSoundDatabase(const s_SNDS_ImportSingle* singles, u32 n, const s_SNDS_ImportMulti* multis, u32 m,
                              const char* folder, u32 slot) {
  if ((n && !singles) || (m && !multis) || !folder) return false;
  // An import replaces the slot instead of adding to it. This must come before g_slots[slot] is
  // taken, since erasing the slot would leave `table` dangling.
  SNDS_UnloadSoundDatabase(slot);
  SND_ForgetLengths();
  const auto files = n ? ListFiles(folder) : std::unordered_map<std::string, std::string>();
  t_Table& table = g_slots[slot];
  for (u32 i = 0; i < n; i++) table.insert_or_assign(singles[i].id, MakeSingle(singles[i], slot, files));
  // Multisounds go in after the singles, so one with the same id replaces the single; one without
  // members is left out and replaces nothing.
  for (u32 i = 0; i < m; i++) {
    s_SND_Entry entry;
    entry.id = multis[i].id;
    entry.slot = slot;
    if (multis[i].members) entry.members.assign(multis[i].members, multis[i].members + multis[i].count);
    if (!entry.members.empty()) table.insert_or_assign(entry.id, std::move(entry));
  }
  return true;
}

bool SNDS_UnloadSoundDatabase(u32 slot) {
  if (!g_slots.contains(slot)) return true;
  ACT_EndSlot(slot);  // while the data they name is still there
  g_slots.erase(slot);
  return true;
}

bool SNDS_ReloadSoundDatabase() {
  TAB_LoadGlobal();
  return true;
}

bool SNDS_GetDataDirs(s_SNDS_DataDirs* out) {
  if (!out) return false;
  const char* const dirs[] = {"snd2\\", "snd2\\music\\", "snd2\\speech\\", "snd2\\genspeech\\"};
  for (size_t i = 0; i < std::size(dirs); i++) FMT_8(out->dir[i], sizeof out->dir[i], "%s", dirs[i]);
  return true;
}

/*
 * Reads multiplayer maps from ini files and packed archives into one list and finds the map or
 * mode that a file, number, name or recording means. GAM_BuildMpLists fills the list in order of
 * priority: a map whose name or number is taken is left out, except that one's own unpacked level
 * gives way to its archive. A map with a non-empty `archive` is packed, and its files are
 * extracted to the temp folder when asked for. Numbers made from a scene's bytes tell changed
 * scenes apart. The running map is kept by name, as a rebuild frees the maps.
 */
#include "game/net/rules/maps.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <sstream>
#include <utility>

#include "base/codepage.h"
#include "base/format.h"
#include "base/hash.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/core/texts.h"
#include "engine/core/utf8.h"
#include "engine/files/archive.h"
#include "engine/files/folder_cache.h"
#include "engine/files/folders.h"
#include "engine/files/images.h"
#include "engine/files/ini.h"
#include "engine/files/paths.h"
#include "engine/files/text_lines.h"
#include "game/core/module.h"
#include "game/core/settings/settings.h"
#include "game/net/rules/map_modes.h"
#include "game/net/rules/mode_script.h"
#include "game/net/rules/rules.h"

c_GM_MP_MapList GM_MP_maps;
GM_OfGame<c_GM_MP_RunningMap, GM_NotSaved<"of many players">> GM_MP_running;

static bool SameText(const char* a, const char* b) { return a && b && COM_TXT_strings_same(a, b); }

// FS_FromHostName returns its complaint as text, so an empty result means that `name` holds the
// converted form.
std::string GM_MP_GetName(const std::string& written) {
  std::string name;
  return FS_FromHostName(written, &name).empty() ? name : written;
}

std::string GM_MP_GetTypedName(const std::string& name, const std::string& file) {
  std::string typed;
  return FS_FromHostName(name, &typed).empty() ? name : file;
}

// ---- one map ----

static bool Param(const s_COM_IFB* ini, const char* group, const char* key, int n, u32 most, std::string* out) {
  // Callers ask for at most 1023 characters, which leaves room for the final zero. On failure
  // `out` stays untouched.
  char text[1024] = {};
  if (!COM_IFB_GetGroupKeyNthParam(ini, group, key, n, text, most)) return false;
  *out = text;
  return true;
}

// What is written by hand is UTF-8, also where it names a file.
static bool FileParam(const s_COM_IFB* ini, const char* group, const char* key, u32 most, std::string* out) {
  std::string written;
  if (!Param(ini, group, key, 0, most, &written)) return false;
  // A missing key has returned without a word; a name that can't be converted is reported and
  // leaves `out` empty.
  const std::string why = FS_FromHostName(written, out);
  if (why.empty()) return true;
  COM_IFB_Complain(ini, group, key, why);
  out->clear();
  return false;
}

// The number of a text, or the text itself.
static void ReadDescription(const s_COM_IFB* ini, const char* group, u32* id, std::u16string* text) {
  constexpr i32 LAST_TEXT = 19999;
  std::string value;
  if (!Param(ini, group, "desc", 0, 1023, &value)) return;
  i32 number = 0;
  // "350" becomes text number 350, while "20000" is above the last number and is shown as the text
  // "20000".
  if (FMT_ReadInt(value.c_str(), &number) && number >= 1 && number <= LAST_TEXT) {
    *id = static_cast<u32>(number);
    return;
  }
  *text = TXT_FromUtf8(value);
}

// The program is meant, whichever of its files is named.
static std::string CutScriptExtension(const std::string& file) {
  // The comparison ignores case but the cut is made in the original: "Modes\DM.SCR" gives
  // "Modes\DM". Any other extension stays.
  for (const std::string_view extension : {".scr", ".c"})
    if (TXT_Lower(file).ends_with(extension)) return file.substr(0, file.size() - extension.size());
  return file;
}

// The script and both player limits are required, and without them the group is no mode.
// Description and picture may be missing.
static bool ReadMode(const s_COM_IFB* ini, const char* group, s_GM_MP_MapMode* mode) {
  std::string limit[2];
  if (!FileParam(ini, group, "script", 128, &mode->script)) return false;
  mode->script = CutScriptExtension(mode->script);
  for (int side = 0; side < 2; side++) {
    i32 number = 0;
    if (!Param(ini, group, "limitpl", side, 64, &limit[side]) || !FMT_ReadInt(limit[side].c_str(), &number))
      return false;
    // A negative limit counts as 0.
    mode->limit[side] = static_cast<u32>(std::max(number, 0));
  }
  mode->name = TXT_Lower(group);
  ReadDescription(ini, group, &mode->description_id, &mode->description);
  FileParam(ini, group, "pic", 1023, &mode->picture);
  return true;
}

bool s_GM_MP_Map::Read(const char* path) {
  constexpr const char* MAIN_GROUP = "MpMap";
  *this = {};
  s_COM_IFB ini;
  if (!COM_IFB_Init(&ini, path)) {
    COM_IFB_ShowError(&ini, path);
    return false;
  }
  // Modes keep the order of their groups in the file, and that order is their index. Every group
  // but MpMap is taken for a mode; one that fails is reported and skipped while the map itself
  // stays.
  for (const s_COM_IFB_Group& group : ini.groups) {
    const char* const name_of_group = group.name.c_str();
    if (group.name != MAIN_GROUP) {
      s_GM_MP_MapMode mode;
      if (ReadMode(&ini, name_of_group, &mode))
        AddMode(std::move(mode));
      else
        COM_message("%s\nMode [%s] load failed", path, name_of_group);
      continue;
    }
    std::string id;
    if (!FileParam(&ini, MAIN_GROUP, "sco", 128, &level) || !Param(&ini, MAIN_GROUP, "name", 0, 1023, &name)) {
      COM_IFB_Complain(&ini, MAIN_GROUP, nullptr, "a map needs \"sco\" and \"name\"");
      *this = {};
      return false;
    }
    // FindByName compares exactly, so the name has to be stored in lower case.
    name = TXT_Lower(GM_MP_GetName(name));
    ReadDescription(&ini, MAIN_GROUP, &description_id, &description);
    std::string writer;
    if (Param(&ini, MAIN_GROUP, "author", 0, 1023, &writer)) author = TXT_FromUtf8(writer);
    FileParam(&ini, MAIN_GROUP, "pic", 1023, &picture);
    i32 number = 0;
    if (Param(&ini, MAIN_GROUP, "usermapid", 0, 64, &id) && FMT_ReadInt(id.c_str(), &number))
      user_map_id = static_cast<u32>(number);
  }
  COM_IFB_Release(&ini);
  std::string file = path;
  // The path is shortened inside the string's own buffer, which doesn't change the string's size.
  // Assigning from c_str() takes only what stands before the new final zero.
  COM_TXT_leave_filename(file.data());
  ini_name = file.c_str();
  return true;
}

// ReadDescription sets either the number or the text, and the number wins. With neither the result
// is an empty string, not null.
const char16_t* s_GM_MP_Map::GetDescription() const {
  return description_id ? WTXT_Get(description_id) : description.c_str();
}
const char16_t* s_GM_MP_MapMode::GetDescription() const {
  return description_id ? WTXT_Get(description_id) : description.c_str();
}

// Both names go through GM_MP_GetName, so either way of writing a mode finds it. Null is treated
// as an empty name. The pointer holds until `modes` changes.
s_GM_MP_MapMode* s_GM_MP_Map::FindMode(const char* mode) {
  const std::string wanted = GM_MP_GetName(mode ? mode : "");
  for (s_GM_MP_MapMode& m : modes)
    if (SameText(GM_MP_GetName(m.name).c_str(), wanted.c_str())) return &m;
  return nullptr;
}

// Use FindMode where a missing mode must be told from the first one.
u32 s_GM_MP_Map::GetModeIndex(const char* mode) {
  const s_GM_MP_MapMode* const found = FindMode(mode);
  return found ? static_cast<u32>(found - modes.data()) : 0;
}

// Adding another mode may move them all, so the returned pointer must not be kept across a second
// call.
s_GM_MP_MapMode* s_GM_MP_Map::AddMode(s_GM_MP_MapMode mode) {
  modes.push_back(std::move(mode));
  return &modes.back();
}

// ---- maps that users add: everything is in one archive. A stranger may have made it ----

constexpr u64 MOST_TEXT = 64 << 10, MOST_SCRIPT = 1 << 20, MOST_PICTURE = 16 << 20;  // bytes
// AddUserMap accepts 16 modes and refuses 17.
constexpr size_t MOST_MODES = 16;

// From here on the map counts as packed: a non-empty `archive` switches the getters to extracting.
// The fixed ini name replaces that of the temporary file from which AddUserMap has read the map.
void s_GM_MP_Map::SetUserMap(const char* path) {
  archive = path;
  ini_name = "usermap.ini";
}

// `file` is the name inside the archive and `as` the one below the temp folder. An empty result is
// the only sign of failure.
std::string s_GM_MP_Map::Extract(const std::string& file, const std::string& as, u64 most) const {
  const std::string path = FMT_Text("%s%s", MP_TEMP_FOLDER, as);
  COM_CreateDirForFile(path.c_str());
  return COM_LgToF(archive.c_str(), file.c_str(), path.c_str(), most) ? path : "";
}

// The exchange lets the work run once per mode; later calls return the stored answer, even an
// empty one. A map that isn't packed returns at once with what the mode has.
const std::string& s_GM_MP_Map::GetSettingsFile(s_GM_MP_MapMode* mode) const {
  if (archive.empty() || std::exchange(mode->is_prepared, true)) return mode->settings_file;
  const std::string extracted = Extract(mode->script + ".scr", "mode.scr", MOST_SCRIPT);
  // The script answers through this shared variable, so it is cleared first: otherwise the answer
  // to an earlier question could be taken for this script's. If the archive lacks the script, the
  // one at the mode's own path is asked.
  GM_MP_main.mode_settings_file.clear();
  c_GM_MP_ModeScript::FillModeSettings(extracted.empty() ? mode->script.c_str() : extracted.c_str(), nullptr);
  const std::string& defined = GM_MP_main.mode_settings_file;
  if (defined.empty() || !FS_CheckForeign(defined.c_str(), "")) return mode->settings_file;
  // Map 12 with mode "dm" gets "12dm.ini", so the modes of different maps don't overwrite each
  // other. If the archive lacks the file, the path is used as the script gave it.
  mode->settings_file = Extract(defined, FMT_Text("%d%s.ini", user_map_id, mode->name), MOST_TEXT);
  if (mode->settings_file.empty()) mode->settings_file = defined;
  return mode->settings_file;
}

const char* s_GM_MP_Map::GetIniPath() {
  if (archive.empty()) return ini_name.c_str();
  // The path is kept after the first success, whereas a failed extraction is tried again at the
  // next call.
  if (extracted_ini.empty()) extracted_ini = Extract("usermap.ini", FMT_Text("map%d.ini", user_map_id), MOST_TEXT);
  return extracted_ini.empty() ? nullptr : extracted_ini.c_str();
}

const char* s_GM_MP_Map::GetPicture() {
  if (archive.empty()) return picture.c_str();
  // A map without a picture gives an empty string here, and so does any failure below; the result
  // is never null.
  if (picture.empty() || !extracted_picture.empty()) return extracted_picture.c_str();
  std::string name_of_picture = picture;
  COM_TXT_leave_filename(name_of_picture.data());
  // For map 12 "pics\a.bmp" is extracted as "12a.bmp". c_str() is needed because the string keeps
  // its old size after the cut.
  extracted_picture = Extract(picture, FMT_Text("%d%s", user_map_id, name_of_picture.c_str()), MOST_PICTURE);
  s_IMG_Info info;  // it is no user map's file any more
  // The product is made in 64 bits: in 32 bits 65536 by 65536 would wrap to 0 and pass the limit.
  if (!IMG_GetImageInfo(extracted_picture.c_str(), &info) || u64{info.w} * info.h > IMG_MOST_FOREIGN_PIXELS)
    extracted_picture.clear();
  return extracted_picture.c_str();
}

// ---- scenes that were changed on one machine ----

static u32 GetContentNumber(const std::string& file) {
  std::vector<u8> bytes;
  if (!FS_ReadAll(file.c_str(), &bytes)) return 0;
  u32 number = 0;
  memcpy(&number, Md5(bytes.data(), bytes.size()).data(), sizeof number);
  // The shift clears the top bit, so the number survives being read as a signed one in
  // s_GM_MP_PlayedMap::Read. The lowest bit is set to keep 0 free for "no such file": 0x80000004
  // becomes 0x40000003.
  return number >> 1 | 1;
}

// Own files are those that resolve to a place below the write root. The added slash keeps out a
// neighbouring folder whose name merely begins the same way.
static bool IsOwnFile(const std::string& file) {
  char host[4096];
  return FS_Resolve(file.c_str(), FS_READ, host, sizeof host) &&
         std::string_view(host).starts_with(FS_GetWriteRoot() + "/");
}

u32 s_GM_MP_Map::GetSceneNumber() const { return archive.empty() && IsOwnFile(level) ? GetContentNumber(level) : 0; }
u32 s_GM_MP_Map::GetLevelNumber() const { return GetContentNumber(level); }

// The reading order chosen here stays in force after the return, also when the answer is false.
bool s_GM_MP_Map::ReadSceneOf(u32 number) const {
  FS_ReadShippedFirst(nullptr);
  // First the level is tried as it is normally read. Number 0 means the game's scene and must go
  // on to the shipped copy, even if one's own can be read.
  if (number && GetContentNumber(level) == number) return true;
  FS_ReadShippedFirst(level.substr(0, level.find_last_of("\\/")).c_str());
  if (IsOwnFile(level)) FS_ReadShippedFirst(nullptr);  // there is no other
  // After the switch 0 is content with whatever is there, but any other number still has to match
  // the bytes.
  return !number || GetContentNumber(level) == number;
}

// One's own file of a map may have other modes: those that ship are counted first.
s_GM_MP_MapMode* s_GM_MP_Map::FindRecordedMode(u32 number) {
  // Stays empty for a packed map, whose modes are then counted in their own order.
  s_GM_MP_Map shipped;
  if (archive.empty()) {
    FS_ReadShippedFirst(MP_MAPS_FOLDER);
    shipped.Read(FMT_Text("%s\\%s", MP_MAPS_FOLDER, ini_name).c_str());
    FS_ReadShippedFirst(nullptr);
  }
  // If dm and tdm ship and one's own file has tdm and ctf, the list is dm, tdm, ctf. Number 2 then
  // means ctf, and number 0 gives null because this map has no dm.
  std::vector<std::string> names;
  for (const s_GM_MP_Map* const of : {&shipped, this})
    for (const s_GM_MP_MapMode& mode : of->modes)
      if (!std::ranges::count(names, mode.name)) names.push_back(mode.name);
  return number < names.size() ? FindMode(names[number].c_str()) : nullptr;
}

// ---- all maps ----

s_GM_MP_Map* c_GM_MP_MapList::Add(s_GM_MP_Map map) {
  // Each map has its own allocation, so pointers to maps stay valid while the list grows.
  maps.push_back(std::make_unique<s_GM_MP_Map>(std::move(map)));
  return maps.back().get();
}

// The editor of an earlier version didn't know a scene with accents again, and wrote one more map of it at each saving:
// with the same name and a number.
static bool IsWrittenAgain(const char* path, const s_GM_MP_Map& map, const s_GM_MP_Map& first) {
  const bool has_accent = std::ranges::any_of(map.level, [](char letter) { return (letter & 0x80) != 0; });
  // After "cafe" the names "cafe2" and "cafe" itself pass, "cafe2b" doesn't.
  const bool has_number =
      map.name.starts_with(first.name) && map.name.find_first_not_of("0123456789", first.name.size()) == map.name.npos;
  std::vector<u8> bytes;
  // The file is read last, when the cheaper tests have passed. Its first line must be the
  // editor's, so that a map written by hand is kept.
  return has_accent && has_number && map.level == first.level && FS_ReadAll(path, &bytes) &&
         std::string(bytes.begin(), bytes.end()).starts_with(MP_MAP_OF_EDITOR);
}

void c_GM_MP_MapList::Build(const char* ini_pattern, const char* archive_pattern) {
  s_BF_FindFile find;
  for (const char* path = BF_FindFirstFile(ini_pattern, false, &find); path; path = BF_FindNextFile(&find)) {
    s_GM_MP_Map map;
    if (!map.Read(path)) continue;
    // This test comes before the one for equal names. The file is remembered with the name of the
    // map that replaces it, for FindByIniName.
    const auto first = std::ranges::find_if(maps, [&](const auto& one) { return IsWrittenAgain(path, map, *one); });
    if (first != maps.end()) {
      written_again.emplace_back(map.ini_name, (*first)->name);
      continue;
    }
    // A missing picture is only logged, and the map stays usable.
    if (!map.picture.empty() && !BF_FileExist(map.picture.c_str()))
      LOG_BadFile(path, FMT_Text("wants %s, which is missing", map.picture));
    // Everybody finds maps by their names: of two with the same name one would get the other's scene and modes.
    if (const s_GM_MP_Map* const other = FindByName(map.name.c_str()))
      COM_message("%s\nThe map is left out: %s has the same name, \"%s\"", path, other->ini_name, map.name);
    else
      Add(std::move(map));
  }
  BF_FindFileStop(&find);
  AddUserMaps(archive_pattern);
}

void c_GM_MP_MapList::AddUserMaps(const char* pattern) {
  s_BF_FindFile find;
  // Each path is copied before the call, so AddUserMap doesn't depend on the search's buffer.
  for (const char* path = BF_FindFirstFile(pattern, false, &find); path; path = BF_FindNextFile(&find))
    AddUserMap(std::string(path).c_str());
  BF_FindFileStop(&find);
}

static bool ReadNumber(const char* archive, const char* inner, u32* out) {
  u32 got = 0;
  // A shorter file is refused too, as it would fill only a part of the number.
  return COM_LgToF(archive, inner, out, sizeof *out, &got) && got == sizeof *out;
}

// Names of modes and of the picture become parts of file names; paths stay inside the game.
static bool HasSafePaths(const s_GM_MP_Map& map) {
  // An empty path passes, since a picture is optional. Mode names are held to a stricter test
  // because GetSettingsFile builds a file name from them.
  const auto inside = [](const std::string& path) { return path.empty() || FS_CheckForeign(path.c_str(), ""); };
  return inside(map.level) && inside(map.picture) &&
         std::all_of(map.modes.begin(), map.modes.end(), [&](const s_GM_MP_MapMode& mode) {
           return FS_IsSafeName(mode.name.c_str()) && inside(mode.script) && inside(mode.picture);
         });
}

// Only the archive's path is lowered, so the folder constant must remain in lower case.
static bool IsFromServer(const std::string& archive) { return TXT_Lower(archive).starts_with(MP_DOWNLOADS_FOLDER); }

// Who has packed his level means that one: his friends can't get the other.
void c_GM_MP_MapList::ReplaceUnpacked(const std::string& name) {
  const auto unpacked = std::ranges::find_if(maps, [&](const auto& map) {
    return map->name == name && map->archive.empty() && IsOwnFile(FMT_Text("%s\\%s", MP_MAPS_FOLDER, map->ini_name));
  });
  if (unpacked == maps.end()) return;
  // The map is moved, not destroyed: FindOwn and FindPlayed still look for it in `replaced`. The
  // erasure shifts the indices of later maps.
  replaced.push_back(std::move(*unpacked));
  maps.erase(unpacked);
}

void c_GM_MP_MapList::AddUserMap(const char* archive) {
  constexpr const char* INI = "usermapini.tmp";
  // The archive is appended as the last argument, so every format must end with a %s for it.
  const auto say = [&](const char* format, auto... args) { COM_AddToLogFile(MP_MAPS_LOG, format, args..., archive); };
  u32 version = 0, format_version = 0;
  if (!ReadNumber(archive, "gev.dat", &version)) return say("Error: incorrect jt2m format [B]: %s");
  if (version > GAM_NET_VERSION) return say("Error: requires higher game version (%d): %s", version);
  if (!ReadNumber(archive, "ver.dat", &format_version)) return say("Error: incorrect jt2m format [G]: %s");
  if (!format_version) return say("Error: unsupported jt2m version: %s");
  if (!COM_LgToF(archive, "usermap.ini", INI, MOST_TEXT)) return say("Error: incorrect jt2m format [A]: %s");
  s_GM_MP_Map map;
  const bool read = map.Read(INI);
  // The next archive uses the same temporary name, so the file goes as soon as it is read,
  // whatever the result.
  FS_Delete(INI);
  if (!read || !HasSafePaths(map)) return say("Error: incorrect jt2m format [D]: %s");
  if (map.modes.size() > MOST_MODES) return say("Error: more than %d modes: %s", MOST_MODES);
  if (!map.user_map_id) return say("Error: incorrect jt2m format [C]: %s");
  if (FindByUserMapId(map.user_map_id)) return say("Error: usermapID already in the list [%d]: %s", map.user_map_id);
  // This has to come before the test for equal names, or one's own unpacked level would keep its
  // archive out. A map from a server replaces nothing.
  if (!IsFromServer(archive)) ReplaceUnpacked(map.name);
  if (const s_GM_MP_Map* const other = FindByName(map.name.c_str()))
    return say("Error: map name already in the list [%s], it is that of %s: %s", map.name.c_str(),
               other->archive.empty() ? other->ini_name : other->archive);
  // The message needs the name, so it comes before the map is moved away.
  say("Ok: user map added [%s, %d]: %s", map.name.c_str(), map.user_map_id);
  Add(std::move(map))->SetUserMap(archive);
}

// The comparison is exact, so callers pass lower case. Null and an empty name find nothing.
s_GM_MP_Map* c_GM_MP_MapList::FindByName(const char* name) {
  for (const auto& map : maps)
    if (name && !map->name.empty() && map->name == name) return map.get();
  return nullptr;
}

// 0 finds nothing, because all maps of the game share it.
s_GM_MP_Map* c_GM_MP_MapList::FindByUserMapId(u32 id) {
  for (const auto& map : maps)
    if (id && map->user_map_id == id) return map.get();
  return nullptr;
}

s_GM_MP_Map* c_GM_MP_MapList::FindByIniName(const char* ini_name) {
  for (const auto& map : maps) {
    // For a packed map this is the path of its extracted ini, so a mere search may write files to
    // the temp folder. A null path matches nothing.
    const char* const path = map->GetIniPath();
    if (SameText(path, ini_name)) return map.get();
  }
  for (const auto& [file, name] : written_again)  // a rotation may have it
    if (SameText(file.c_str(), ini_name)) return FindByName(name.c_str());
  return nullptr;
}

s_GM_MP_Map* c_GM_MP_MapList::FindOwn(std::string name) {
  constexpr std::string_view EXTENSION = ".ini";
  // The file name of a replaced level leads to the map that has its name now, normally the packed
  // one.
  for (const auto& unpacked : replaced)
    if (SameText(unpacked->ini_name.c_str(), name.c_str())) return FindByName(unpacked->name.c_str());
  name = TXT_Lower(name);
  // "Ford.ini" is looked up as the map "ford".
  if (name.ends_with(EXTENSION)) name.resize(name.size() - EXTENSION.size());
  s_GM_MP_Map* const map = FindByName(name.c_str());
  return map && !IsFromServer(map->archive) ? map : nullptr;
}

s_GM_MP_Map* c_GM_MP_MapList::FindByFile(const char* text, const std::string& name) {
  i32 id = 0;
  // "12" is looked up as user map 12 and "ford.ini" as a file; 0 and negative numbers are treated
  // as file names.
  const bool is_number = FMT_ReadInt(text, &id) && id > 0;
  s_GM_MP_Map* const map = is_number ? FindByUserMapId(static_cast<u32>(id)) : FindByIniName(text);
  // Settings may have the name with "?" for what 8-bit texts lack.
  if (map && (name.empty() || map->name == name || FMT_Text("%s", TXT_FromUtf8(map->name)) == name)) return map;
  // Here nothing was found, or the map found has another name than the one noted. The map with the
  // noted name goes first; the one found is used only if there is none and it didn't come from a
  // server.
  s_GM_MP_Map* const today = FindOwn(name.empty() ? text : name);
  return !today && map && !IsFromServer(map->archive) ? map : today;
}

bool c_GM_MP_MapList::FindMapAndMode(const char* map, const char* mode, i32* map_index, i32* mode_index) {
  *map_index = *mode_index = -1;
  for (size_t i = 0; i < maps.size(); i++) {
    // A map without the mode is passed over, so the mode index below is a real one and not the 0
    // for "missing".
    if (!SameText(maps[i]->name.c_str(), map) || !maps[i]->FindMode(mode)) continue;
    *map_index = static_cast<i32>(i);
    *mode_index = static_cast<i32>(maps[i]->GetModeIndex(mode));
    return true;
  }
  return false;
}

s_GM_MP_Map* c_GM_MP_MapList::FindPlayed(const char* file, u32 scene) {
  s_GM_MP_Map* const map = FindByFile(file);
  if (!map || map->archive.empty()) return map;
  for (auto& unpacked : replaced) {
    // With scene 0 the name is enough; otherwise the unpacked scene must have the same number.
    if (unpacked->name != map->name || (scene && unpacked->GetSceneNumber() != scene)) continue;
    // The two change places, so indices into `maps` stay as they were. `map` remains valid, now
    // owned by `replaced`, and its name can still be used below.
    std::ranges::find_if(maps, [&](const auto& packed) { return packed.get() == map; })->swap(unpacked);
    follows_server = true;
    return FindByName(map->name.c_str());
  }
  // Without a suitable unpacked level the packed map is returned for a numbered scene, and null
  // for scene 0.
  return scene ? map : nullptr;
}

static std::u16string TitleOr(const char16_t* title, const std::string& name) {
  return title && *title ? title : TXT_FromUtf8(name);
}

std::u16string c_GM_MP_MapList::GetMapTitle(const std::string& name) {
  // The fallback shows the name as the caller wrote it, not in lower case.
  const s_GM_MP_Map* const map = FindByName(TXT_Lower(name).c_str());
  return TitleOr(map ? map->GetDescription() : nullptr, name);
}

std::u16string c_GM_MP_MapList::GetModeTitle(const std::string& name) const {
  // The first map whose mode has a non-empty description decides; those without one are passed
  // over.
  for (const auto& map : maps) {
    const s_GM_MP_MapMode* const mode = map->FindMode(name.c_str());
    if (mode && mode->GetDescription() && *mode->GetDescription()) return mode->GetDescription();
  }
  return TitleOr(nullptr, name);
}

void GAM_BuildMpLists(const std::string& first) {
  // This destroys all maps, so pointers to them end here, and `first` must not refer to a string
  // inside the list. It also resets follows_server, which is therefore set afterwards.
  GAM_ReleaseMpLists();
  FS_Delete(MP_MAPS_LOG);
  for (const char* const folder : {MP_MAPS_FOLDER, "maps"})
    for (const std::string& why : FS_ListNameless(folder)) COM_AddToLogFile(MP_MAPS_LOG, "Error: %s", why);
  GM_MP_maps.follows_server = !first.empty();
  // The order of these steps is the priority: `first`, unpacked maps, archives in maps, downloads.
  // The unpacked ones must precede the archives, or ReplaceUnpacked would find nothing to set
  // aside.
  if (!first.empty()) GM_MP_maps.AddUserMap(first.c_str());
  GM_MP_maps.Build("ini\\mp\\maps\\*.ini", "maps\\*.jt2m");
  GM_MP_maps.AddUserMaps(FMT_Text("%s*.jt2m", MP_DOWNLOADS_FOLDER).c_str());
  // The menus' lists are copied from the finished list of maps, so they come last.
  GMENU_BuildMapModes();
}

void GAM_ReleaseMpLists() {
  GMENU_ReleaseMapModes();
  GM_MP_maps.Release();
  // The extracted files go together with the maps that held their paths.
  COM_RemoveDirectory(MP_TEMP_FOLDER);
}

// ---- which map runs ----

// Texts of messages have seven bits a letter, and "?" stands between the parts.
static std::string EscapeAccents(const std::string& text) {
  std::string escaped;
  // The percent sign is escaped as well, so that reading is unambiguous: "50%?" becomes
  // "50%25%3F".
  for (const char c : text)
    escaped += c & 0x80 || c == '%' || c == '?' ? FMT_Text("%%%02X", static_cast<u8>(c)) : std::string(1, c);
  return escaped;
}

static std::string UnescapeAccents(std::string text) {
  // The step past the inserted letter keeps it from being decoded again: "%2541" gives "%41". What
  // isn't a hexadecimal number, or is 0, stays as it is.
  for (size_t at = 0; (at = text.find('%', at)) != text.npos; at++) {
    const u32 letter = static_cast<u32>(strtoul(text.substr(at + 1, 2).c_str(), nullptr, 16));
    if (letter) text.replace(at, 3, 1, static_cast<char>(letter));
  }
  return text;
}

std::string s_GM_MP_PlayedMap::Write() const {
  // An unchanged scene of the game gives for example "ford.ini?0?dm?ford". Read depends on this
  // order.
  return FMT_Text("%s?%d?%s?%s", EscapeAccents(file), scene, EscapeAccents(mode), EscapeAccents(name));
}

s_GM_MP_PlayedMap s_GM_MP_PlayedMap::Read(const std::string& line) {
  std::string parts[4];
  std::istringstream in(line);
  // The line is split before the parts are decoded, so an escaped question mark can't split a
  // part. Missing parts stay empty, and a scene that can't be read is 0.
  for (std::string& part : parts) {
    std::getline(in, part, '?');
    part = UnescapeAccents(part);
  }
  i32 scene = 0;
  FMT_ReadInt(parts[1].c_str(), &scene);
  return {parts[0], static_cast<u32>(scene), parts[2], parts[3]};
}

u32 s_GM_MP_PlayedMap::GetUserMapId() const {
  i32 id = 0;
  // "12" gives 12, "ford.ini" gives 0.
  return FMT_ReadInt(file.c_str(), &id) && id > 0 ? static_cast<u32>(id) : 0;
}

void c_GM_MP_RunningMap::Set(const s_GM_MP_Map* map, u32 mode_index, u32 scene) {
  scene_number = scene;
  map_name = map ? map->name : "";
  // An index beyond the modes leaves the name empty instead of reading past the end.
  mode_name = map && mode_index < map->modes.size() ? map->modes[mode_index].name : "";
}
s_GM_MP_Map* c_GM_MP_RunningMap::GetMap() const { return GM_MP_maps.FindByName(map_name.c_str()); }
u32 c_GM_MP_RunningMap::GetModeIndex() const {
  // Each call searches the list again, so the index fits the list as it is now. It is 0 also when
  // the map is gone; GetMode returns null then.
  s_GM_MP_Map* const map = GetMap();
  return map ? map->GetModeIndex(mode_name.c_str()) : 0;
}
s_GM_MP_MapMode* c_GM_MP_RunningMap::GetMode() const {
  s_GM_MP_Map* const map = GetMap();
  return map ? map->FindMode(mode_name.c_str()) : nullptr;
}

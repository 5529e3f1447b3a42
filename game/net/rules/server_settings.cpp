/*
 * Fills a set of server settings from a hand-written ini file, saves it again, and packs some of
 * its values into a text for server queries. Load goes from definitions to values: a table must
 * know its settings before ReadValues or CopyFrom can fill them, so LoadDefaults, MakeEntry and
 * AddMutator come before reading. Lines that no definition claims are kept as strangers, and Save
 * writes them back beside the known ones. Mutators point into the catalogue that GM_MP_main holds,
 * so they depend on it staying loaded. What is wrong in a file is told on the console while the
 * rest is still read.
 */
#include "game/net/rules/server_settings.h"

#include <algorithm>
#include <cstring>

#include "base/codepage.h"
#include "engine/console/console.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/core/utf8.h"
#include "engine/files/archive.h"
#include "engine/files/folders.h"
#include "engine/files/ini.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "game/core/play_rules.h"
#include "game/core/settings/known_settings.h"
#include "game/core/system/time.h"
#include "game/net/core/network_game.h"
#include "game/net/records/system.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/mode_script.h"
#include "game/net/rules/rules.h"
#include "game/players/classes.h"

constexpr const char* SETTINGS_GROUP = "ServerSettings";

// The buffer starts zeroed, so a lookup that writes nothing gives an empty text. Parameters count
// from 0: of "map = ford.ini, MODE", n = 1 is the mode.
static std::string Param(const s_COM_IFB* ini, const char* group, const char* key, int n = 0) {
  char text[1024] = {};
  COM_IFB_GetGroupKeyNthParam(ini, group, key, n, text, sizeof text);
  return GM_MP_GetName(text);
}

// The cut happens inside the string's buffer, which doesn't change its size. Returning c_str()
// builds a new string up to the first zero: "maps\ford.ini" has 13 characters, the result
// "ford.ini" has 8.
static std::string FileName(const char* path) {
  std::string name = path;
  COM_TXT_leave_filename(name.data());
  return name.c_str();
}

// ---- mutators ----

bool s_GM_MP_MutatorDef::Read(const char* file) {
  constexpr const char* GROUP = "Mutator";
  s_COM_IFB ini;
  if (!COM_IFB_Init(&ini, file)) {
    COM_IFB_ShowError(&ini, file);
    return false;
  }
  i32 number = 0;
  // The one key that a mutator can't do without: a missing number, 0 or a negative one refuses the
  // whole file.
  const bool named = FMT_ReadInt(Param(&ini, GROUP, "menuname").c_str(), &number) && number > 0;
  if (!named) {
    COM_IFB_Complain(&ini, GROUP, "menuname", "\"menuname\" must be the number of a text");
    return false;
  }
  menu_name = static_cast<u32>(number);
  // Hint and multiple are optional. Where the number can't be read the assignment is skipped, so
  // the default 0 stays and the number read before isn't taken for it.
  if (FMT_ReadInt(Param(&ini, GROUP, "menuhint").c_str(), &number)) menu_hint = static_cast<u32>(number);
  if (FMT_ReadInt(Param(&ini, GROUP, "multiple").c_str(), &number)) multiple = number != 0;
  path = file;
  name = FileName(file);
  // As in FileName, the string is built anew after the cut, or the old length would stay and
  // comparing with "classlimit" would fail for classlimit.ini.
  COM_TXT_CutFilenameExtension(name.data());
  name = name.c_str();
  // Every other group of the file adds its definitions to the same table, whatever the group is
  // called.
  for (const s_COM_IFB_Group& g : ini.groups)
    if (g.name != GROUP) settings.AddFromGroup(&ini, g.name.c_str());
  COM_IFB_Release(&ini);
  return true;
}

void s_GM_MP_MutatorCatalogue::Load() {
  if (loaded) return;
  // Set before the search, so a folder without usable files isn't searched again at each Get or
  // Find. Only Release makes a new search possible.
  loaded = true;
  s_BF_FindFile find;
  for (const char* path = BF_FindFirstFile(MP_MUTATORS, false, &find); path; path = BF_FindNextFile(&find)) {
    s_GM_MP_MutatorDef definition;
    if (definition.Read(std::string(path).c_str())) definitions.push_back(std::move(definition));
  }
  BF_FindFileStop(&find);
}

void s_GM_MP_MutatorCatalogue::Release() {
  // Pointers that Get and Find gave out die here, and the mutators of a settings set hold such
  // pointers.
  for (s_GM_MP_MutatorDef& definition : definitions) definition.settings.Release();
  definitions.clear();
  loaded = false;
}

s_GM_MP_MutatorDef* s_GM_MP_MutatorCatalogue::Get(u32 index) {
  Load();
  return index < definitions.size() ? &definitions[index] : nullptr;
}

// Names are compared exactly, case included. The pointer stays good until Release, since the list
// doesn't grow once it is loaded.
s_GM_MP_MutatorDef* s_GM_MP_MutatorCatalogue::Find(const char* name) {
  Load();
  for (s_GM_MP_MutatorDef& definition : definitions)
    if (definition.name == name) return &definition;
  return nullptr;
}

// If a mutator is active more than once, this finds the first. The pointer is good only until the
// list of mutators changes.
s_GM_MP_Mutator* c_GM_MP_ServerSettings::FindMutator(const char* name) {
  for (s_GM_MP_Mutator& mutator : mutators)
    if (mutator.definition->name == name) return &mutator;
  return nullptr;
}

void c_GM_MP_ServerSettings::AddMutator(s_GM_MP_MutatorDef* definition, const s_OPT_Table* values) {
  mutators.push_back({definition, {}});
  // The definition's settings are copied with their defaults first, then the given values go over
  // them. The mutator has its own copy, so changing it leaves the catalogue as it was.
  mutators.back().settings.settings = definition->settings.settings;
  if (values) mutators.back().settings.CopyFrom(*values);
}

void c_GM_MP_ServerSettings::PrintMutators() const {
  for (size_t i = 0; i < mutators.size(); i++) {
    CNS_AddTxt("%d) %s", i, mutators[i].definition->name);
    mutators[i].settings.PrintAll();
  }
}

void c_GM_MP_ServerSettings::SendMutators(u32 client) const {
  GNT_main.server->Send(s_GNT_To::Client(client), SRV_SYSTEM,
                        s_MSG_SrvSystem{.kind = s_MSG_SrvSystem::MUTATORS, .mutators = mutators});
}

bool c_GM_MP_ServerSettings::ReadMutators(const s_MSG_SrvSystem& m) {
  // A message with an unknown mutator changes nothing: the old list stays, and the caller learns
  // of it by false.
  if (!m.lacks_mutator) mutators = m.mutators;
  return !m.lacks_mutator;
}

// ---- the maps in their order ----

void c_GM_MP_ServerSettings::Clear() {
  settings.Release();
  strangers.Clear();
  lacks_definitions = false;
  // The tables are released while the lists still hold them; after clear() nobody could reach
  // them.
  for (s_GM_MP_Mutator& mutator : mutators) mutator.settings.Release();
  mutators.clear();
  for (s_GM_MP_RotationEntry& entry : rotation) entry.settings.Release();
  rotation.clear();
  lost.clear();
}

bool c_GM_MP_ServerSettings::LoadDefaults(const s_OPT_Table* values) {
  // Only the table of settings starts afresh; rotation and mutators stay. A failed load releases
  // it again, because IsEmpty goes by the number of settings and half a table would pass for a
  // usable one.
  settings.Release();
  if (!settings.LoadDefinitions(MP_SETTINGS_FILE)) {
    settings.Release();
    COM_message("No server can start: %s has a mistake, which kren_log.txt names", MP_SETTINGS_FILE);
    return false;
  }
  if (values) settings.CopyFrom(*values);
  return true;
}

// Save writes this name and ReadRotation looks the map up by it. A user map with id 42 gives "42",
// others the file name without its folder.
std::string s_GM_MP_RotationEntry::GetFile() const {
  return user_map_id ? FMT_Text("%d", user_map_id) : FileName(map_ini.c_str());
}

// Of many wishes in a row only the last stays, and what the first has replaced.
void s_GM_MP_RotationEntry::TakePlaceOf(s_GM_MP_RotationEntry other) {
  // Say wish B has replaced A, and C has replaced B: C holds B, which holds A. When D comes, C
  // drops B and keeps only A, so the chain never gets longer than wish, last wish, own entry. The
  // braces copy GetOwn() before the old list, in which it lives, is destroyed.
  if (!other.replaced.empty()) other.replaced = {other.GetOwn()};
  replaced = {std::move(other)};
}

bool s_GM_MP_RotationEntry::GiveBackPlace() {
  // The replaced entry lives inside this one, so it is copied to a temporary before the assignment
  // destroys its list. From D over C over A, the first call gives C, the second A, and the third
  // returns false.
  if (replaced.empty()) return false;
  *this = s_GM_MP_RotationEntry(replaced[0]);
  return true;
}

bool c_GM_MP_ServerSettings::GetRotationMap(u32 index, s_GM_MP_Map** map, u32* mode) const {
  // The index isn't checked here: it must be below the size of the rotation.
  const s_GM_MP_RotationEntry& entry = rotation[index];
  *map = GM_MP_maps.FindByFile(entry.GetFile().c_str(), entry.map_name);
  // On false the map may still be set, if it has no modes, but the mode is left untouched. Callers
  // must go by the result.
  if (!*map || (*map)->modes.empty()) return false;
  *mode = (*map)->GetModeIndex(entry.mode_name.c_str());
  return true;
}

bool c_GM_MP_ServerSettings::MakeEntry(s_GM_MP_Map* map, const char* mode, s_GM_MP_RotationEntry* out) {
  // Map, mode and path are all checked before anything is written, so on false the caller's entry
  // is unchanged. A null map is allowed and gives false.
  s_GM_MP_MapMode* const found = map ? map->FindMode(mode) : nullptr;
  const char* const path = found ? map->GetIniPath() : nullptr;
  if (!path) return false;
  out->user_map_id = map->user_map_id;
  // A user map's path is taken as it is, the others are given relative to the folder of maps.
  out->map_ini = map->user_map_id ? path : FMT_Text("%s\\%s", MP_MAPS_FOLDER, path);
  out->map_name = map->name;
  out->mode_name = found->name;
  // The mode's settings come from its own file if it names one, otherwise from its script. They
  // must be there before the callers put values into them.
  if (const std::string& settings = map->GetSettingsFile(found); !settings.empty())
    out->settings.LoadDefinitions(settings.c_str());
  else
    c_GM_MP_ModeScript::FillModeSettings(found->script.c_str(), &out->settings);
  return true;
}

bool c_GM_MP_ServerSettings::AddRotationEntry(const char* group, const char* map_ini, const char* mode,
                                              const s_OPT_Table* values) {
  s_GM_MP_RotationEntry entry;
  // The whole path is tried first; only if that finds nothing does the bare file name decide.
  s_GM_MP_Map* const extracted = GM_MP_maps.FindByIniName(map_ini);  // a user map, named after its id
  if (!MakeEntry(extracted ? extracted : GM_MP_maps.FindByFile(FileName(map_ini).c_str()), mode, &entry)) return false;
  entry.group_name = group ? group : "";
  if (values) entry.settings.CopyFrom(*values);
  rotation.push_back(std::move(entry));
  return true;
}

bool c_GM_MP_ServerSettings::SetRotationEntry(u32 index, const char* map, const char* mode) {
  i32 map_index = 0, mode_index = 0;
  // The new entry is made completely before the old one is released, so a wrong map or mode leaves
  // the rotation as it was. The new one has no group name, no strangers and nothing in replaced.
  s_GM_MP_RotationEntry entry;
  if (index >= rotation.size() || !GM_MP_maps.FindMapAndMode(map, mode, &map_index, &mode_index)) return false;
  if (!MakeEntry(GM_MP_maps.Get(static_cast<u32>(map_index)), mode, &entry)) return false;
  rotation[index].settings.Release();
  rotation[index] = std::move(entry);
  return true;
}

bool c_GM_MP_ServerSettings::SetSingleMap(s_GM_MP_Map* map, u32 mode) {
  // This comes before the map is checked: on a wrong map or mode the settings are already back at
  // their defaults, while the old rotation stays.
  if (!LoadDefaults(nullptr)) return false;
  s_GM_MP_RotationEntry entry;
  const s_GM_MP_MapMode* const wanted = map ? map->GetMode(mode) : nullptr;
  if (!wanted || !MakeEntry(map, wanted->name.c_str(), &entry)) return false;
  // Load takes only groups that start with "Map" for maps, so a saved set can be read again.
  entry.group_name = "Map 1";
  for (s_GM_MP_RotationEntry& old : rotation) old.settings.Release();
  rotation.clear();
  rotation.push_back(std::move(entry));
  return true;
}

// ---- files ----

// Accents don't count between machines, and of other scripts only question marks are left.
static bool LosesLetters(const std::string& password) {
  const std::string kept = TXT_Plain(TXT_NarrowUtf8(password));
  const auto lost = std::ranges::count(kept, '?');
  return lost > std::ranges::count(password, '?') || (lost && kept.find_first_not_of('?') == kept.npos);
}

bool c_GM_MP_ServerSettings::HasLostPassword() const {
  return std::ranges::any_of(settings.settings, [](const s_OPT_Setting& setting) {
    return setting.flags & OPT_SECRET &&
           std::ranges::any_of(setting.params, [](const s_OPT_Param& param) { return LosesLetters(param.text); });
  });
}

// The file is written by hand: a misspelt password must not leave the server open without a word.
static void NameMistakes(const s_COM_IFB* ini, const char* group, const s_OPT_Table& table,
                         std::initializer_list<const char*> own_keys) {
  // Only tells of mistakes and changes no value. The first group of that name is looked at, and if
  // there is none, there is nothing to tell.
  const auto lines =
      std::ranges::find_if(ini->groups, [&](auto& g) { return COM_TXT_strings_same(g.name.c_str(), group); });
  if (lines == ini->groups.end()) return;
  const auto say = [&](const std::string& what) { CNS_AddTxt("%s, [%s]: %s", ini->path, group, what); };
  for (auto key = lines->keys.begin(); key != lines->keys.end(); key++) {
    const auto is_key = [&](const std::string& name) { return COM_TXT_strings_same(name.c_str(), key->name.c_str()); };
    // Found by any name the setting answers to, older ones included. It may be the end of the
    // list, so the tests below use it only after that case is out of the way.
    const auto setting =
        std::ranges::find_if(table.settings, [&](const s_OPT_Setting& s) { return s.IsCalled(key->name.c_str()); });
    // The order of the tests matters. Only keys before this one are searched, so the first of two
    // equal keys isn't blamed. The number of values is compared before ExplainChange gets a bare
    // pointer to them: "a, b" for a setting with one parameter is two values and stops there.
    if (std::any_of(lines->keys.begin(), key, [&](const s_COM_IFB_Key& other) { return is_key(other.name); }))
      say("the second " + key->name + " is ignored");
    else if (std::ranges::any_of(own_keys, [&](auto own) { return COM_TXT_strings_same(own, key->name.c_str()); }))
      continue;
    else if (setting == table.settings.end())
      say("no such setting: " + key->name);
    else if (!is_key(*setting->FindNameIn(ini, group)))
      say(FMT_Text("%s is ignored, it is called %s now", key->name, setting->name));
    else if (key->values.size() != setting->params.size())
      say(key->name + " is ignored; write a comma as \\,");
    else if (const std::string change = setting->ExplainChange(key->values.data()); !change.empty())
      say(change);
    else if (setting->flags & OPT_SECRET && std::ranges::any_of(key->values, LosesLetters))
      say(key->name + ": some letters count as ?, take others");
  }
}

// Each name comes once: the reader finds only the first of equal ones.
static std::vector<std::string> GetKnownGroups(const s_COM_IFB& ini) {
  // Groups keep the order of the file, which becomes the order of the maps. "Map" and "Mutator"
  // are matched with their case, so [map 1] is ignored.
  std::vector<std::string> known;
  for (const s_COM_IFB_Group& group : ini.groups) {
    const auto is = [&](const std::string& name) { return COM_TXT_strings_same(name.c_str(), group.name.c_str()); };
    if (std::ranges::any_of(known, is))
      CNS_AddTxt("%s: the second [%s] is ignored", ini.path, group.name);
    else if (is(SETTINGS_GROUP) || group.name.starts_with("Map") || group.name.starts_with("Mutator"))
      known.push_back(group.name);
    else
      CNS_AddTxt("%s: [%s] is ignored", ini.path, group.name);
  }
  return known;
}

void c_GM_MP_ServerSettings::ReadRotation(const s_COM_IFB* ini, const char* group) {
  const auto say = [&](const std::string& what) { CNS_AddTxt("%s, [%s]: %s", ini->path, group, what); };
  // Exactly two: an unescaped comma in either name would make three, and the map is left out.
  if (COM_IFB_GetGroupKeyNumParams(ini, group, "map") != 2) return say("it needs map = FILE.ini, MODE");
  const std::string file = Param(ini, group, "map"), mode = Param(ini, group, "map", 1);
  s_GM_MP_Map* const map = GM_MP_maps.FindByFile(file.c_str(), Param(ini, group, "name"));
  if (!map || map->modes.empty()) {
    lost.push_back(file);
    return say("no such map: " + file);
  }
  // A map that has lost the mode is still played, in the mode that GetModeIndex gives instead.
  // Both names go to the lost list, and the entry is made with the mode that is really played.
  const s_GM_MP_MapMode& played = *map->GetMode(map->GetModeIndex(mode.c_str()));
  if (!map->FindMode(mode.c_str())) {
    lost.push_back(file + ", " + mode);
    say(file + " has no mode " + mode + ": it is played as " + played.name);
  }
  s_GM_MP_RotationEntry entry;
  if (!MakeEntry(map, played.name.c_str(), &entry)) return say(file + " can't be read");
  entry.group_name = group;
  // MakeEntry has filled in the mode's definitions, without which no line of the group would find
  // its setting.
  entry.settings.ReadValues(ini, group);
  NameMistakes(ini, group, entry.settings, {"map", "name"});
  // "map" and "name" belong to the entry itself. Save writes them on its own, so they mustn't be
  // among the strangers as well.
  entry.strangers = entry.settings.GetStrangers(ini, group, {"map", "name"});
  rotation.push_back(std::move(entry));
}

void c_GM_MP_ServerSettings::ReadMutator(const s_COM_IFB* ini, const char* group) {
  const std::string name = Param(ini, group, "deffile");
  s_GM_MP_MutatorDef* const definition = GM_MP_main.mutators.Find(name.c_str());
  if (!definition) {
    lost.push_back(name);
    return CNS_AddTxt("%s, [%s]: no such mutator: %s", ini->path, group, name);
  }
  AddMutator(definition, nullptr);
  // AddMutator has put the new one at the end. The reference is good until the next one is added.
  s_GM_MP_Mutator& mutator = mutators.back();
  mutator.settings.ReadValues(ini, group);
  NameMistakes(ini, group, mutator.settings, {"deffile"});
  mutator.strangers = mutator.settings.GetStrangers(ini, group, {"deffile"});
}

// Its definition has gone: the server would be open to everybody, or on a port that nobody knows.
static bool IsLost(const s_OPT_Setting& stranger) {
  const std::string name = TXT_Lower(stranger.name);
  // Both must hold: the name begins with srv., in any case, and the program has a row for it.
  // Other unknown names are mere strangers and don't stop the server.
  return name.starts_with("srv.") && OPT_FindRow(name) != std::end(OPT_ROWS);
}

bool c_GM_MP_ServerSettings::Load(const char* path) {
  Clear();
  s_COM_IFB ini;
  if (!COM_IFB_Init(&ini, path)) {
    COM_IFB_ShowError(&ini, path);
    return false;
  }
  if (!LoadDefaults(nullptr)) return false;
  // Needs the definitions just loaded, as a stranger is whatever they lack. It comes before the
  // values are read, so a set without a needed definition is given up early.
  strangers = settings.GetStrangers(&ini, SETTINGS_GROUP);
  const auto gone = std::ranges::find_if(strangers.settings, IsLost);
  lacks_definitions = gone != strangers.settings.end();
  if (lacks_definitions) {
    COM_message("No server can start: %s lacks [%s], which %s sets", MP_SETTINGS_FILE, gone->name, ini.path);
    // Emptied so that IsEmpty holds; the strangers and lacks_definitions stay to tell the caller
    // why.
    settings.Release();
    return false;
  }
  settings.ReadValues(&ini, SETTINGS_GROUP);
  NameMistakes(&ini, SETTINGS_GROUP, settings, {});
  // The settings group is in this list too, but starts with neither word and so isn't read twice.
  for (const std::string& group : GetKnownGroups(ini)) {
    if (group.starts_with("Map")) ReadRotation(&ini, group.c_str());
    if (group.starts_with("Mutator")) ReadMutator(&ini, group.c_str());
  }
  // Unlike the failures above, this one leaves the settings and mutators filled.
  if (rotation.empty()) COM_message("%s: a server needs at least one map that is there", ini.path);
  return !rotation.empty();
}

bool c_GM_MP_ServerSettings::Save(const char* path) const {
  // A write-protected file couldn't be opened for writing, nor one whose folder is missing, so
  // both calls come before the opening.
  FS_SetWritable(path);
  COM_CreateDirForFile(path);
  FILE* const file = fopen_safe(path, "wt");
  if (!file) return false;
  // Done before the first line is written, so the passwords never stand in a file that others may
  // read.
  FS_MakePrivate(file);  // the file holds passwords
  const auto put = [&](const std::string& text) { fwrite_safe(text.data(), static_cast<u32>(text.size()), file); };
  s_W_Time t;
  W_GetLocalTime(&t);
  put(FMT_Text(";Juntrava 2\n;Server config file\n;Saved %d-%02d-%02d %d:%02d:%02d\n\n", t.year, t.month, t.day, t.hour,
               t.minute, t.second));
  settings.WriteAll(file, SETTINGS_GROUP);
  // Without a group no heading is written, so these lines continue [ServerSettings]. They must
  // come before the next heading, or they would belong to that group.
  strangers.WriteAll(file, nullptr);
  put("\n\n");
  for (size_t i = 0; i < mutators.size(); i++) {
    // Numbered afresh from 0, whatever the groups were called before. The numbers keep the
    // headings apart, since of two equal groups the reader ignores the second.
    put(TXT_AsUtf8(FMT_Text("[Mutator %d]\ndeffile = %s\n", i, COM_IFB_Escape(mutators[i].definition->name))));
    mutators[i].settings.WriteAll(file, nullptr);
    mutators[i].strangers.WriteAll(file, nullptr);
    put("\n\n");
  }
  for (const s_GM_MP_RotationEntry& entry : rotation) {
    // Escaping keeps a comma in a name from splitting it: ReadRotation refuses a map line that
    // hasn't exactly two parameters.
    put(TXT_AsUtf8(FMT_Text("[%s]\nmap = %s, %s\nname = %s\n\n", entry.group_name, COM_IFB_Escape(entry.GetFile()),
                            COM_IFB_Escape(entry.mode_name), COM_IFB_Escape(entry.map_name))));
    entry.settings.WriteAll(file, nullptr);
    entry.strangers.WriteAll(file, nullptr);
    put("\n\n");
  }
  return fclose_safe(file);
}

// ---- for those who look for servers ----

static constexpr struct {
  // Both ends must agree on these numbers. 0 can't be used, as it ends the list, and with 5 bits
  // 31 is the highest.
  u32 id;
  s_OPT_Name setting;
} TOLD_SETTINGS[] = {
    {1, "srv.maxclns"},
    {5, "srv.rpg"},
    {6, "srv.vietnammode"},
    {7, "srv.respinvulner"},
    {8, "srv.autobalance"},
    {9, "srv.mwplimit"},
    {10, "srv.kickidle"},
    {11, "srv.kickteamkill"},
    {12, "srv.banteamkill"},
    {13, "srv.kickhighping"},
    {14, "srv.voting.nextmap"},
    {15, "srv.voting.changemap"},
    {16, "srv.voting.restartmap"},
    {17, "srv.voting.kickplayer"},
    {18, "srv.voting.banplayer"},
    {19, "srv.voting.clninterval"},
    {20, "srv.chatdead"},
    {21, "srv.chatspectator"},
    {22, "srv.blindspectator"},
    {23, "srv.friendlyfire"},
    {24, "srv.vehiclesdisabled"},
};

// The text must hold no zero bytes: 0 to 253 go up by one, 254 and 255 take two bytes.
bool c_GM_MP_ServerSettings::EncodeForQuery(const s_OPT_Table* settings, char* text, u32* length) {
  constexpr u32 ID_BITS = 5;
  u8 packed[1024] = {};
  s_GNT_BitStream stream(packed, sizeof packed);
  // The width of the ids goes first, in 6 bits, so the reader takes it from the text and needn't
  // know it.
  stream.WriteBits(ID_BITS, 6);
  for (const auto& told : TOLD_SETTINGS) {
    const s_OPT_Setting* const setting = settings->Find(told.setting.text);
    // A setting that the table lacks is left out, which the reader can tell because each value
    // follows its id.
    if (!setting) continue;
    stream.WriteBits(told.id, ID_BITS);
    setting->WriteStream(&stream, false);
  }
  stream.WriteBits(0, ID_BITS);
  if (stream.failed) return false;
  std::string out;
  for (u32 i = 0; i < stream.GetByteLength(); i++) {
    // So 0 becomes 1 and 253 becomes 254, while 254 is sent as 255, 2 and 255 as 255, 1. Neither
    // form contains a zero.
    if (packed[i] < 254) {
      out += static_cast<char>(packed[i] + 1);
    } else {
      out += '\xFF';
      out += packed[i] == 254 ? '\2' : '\1';
    }
  }
  // On entry the length is the room in the text, on return the characters without the closing
  // zero: 10 characters need room for 11. If it doesn't fit, text and length stay as they were.
  if (out.size() + 1 > *length) return false;
  memcpy(text, out.c_str(), out.size() + 1);
  *length = static_cast<u32>(out.size());
  return true;
}

void c_GM_MP_ServerSettings::DecodeFromQuery(const char* text, s_OPT_Table* settings) {
  u8 packed[1024] = {};
  u32 size = 0;
  for (const char* c = text; *c && size < sizeof packed; c++) {
    const u8 byte = static_cast<u8>(*c);
    // Undoes the shift of EncodeForQuery. After 255 the next character decides: 2 gives 254,
    // others 255. If the text ends right after 255, the loop breaks, or its next step would go
    // past the closing zero.
    if (byte != 255)
      packed[size++] = static_cast<u8>(byte - 1);
    else if (*++c)
      packed[size++] = *c == 2 ? 254 : 255;
    else
      break;
  }
  s_GNT_BitStream stream(packed, size);
  const u32 id_bits = stream.ReadBits(6);
  // 6 bits can say up to 63, but an id has to fit into 32.
  if (id_bits > 32) return;
  while (const u32 id = stream.ReadBits(id_bits)) {
    const auto told = std::ranges::find_if(TOLD_SETTINGS, [&](const auto& t) { return t.id == id; });
    // An unknown id ends the reading for good: only the setting's definition knows how many bits
    // its value takes, so the next id couldn't be found. Values read before it are kept.
    const bool is_known = told != std::end(TOLD_SETTINGS) && !stream.failed;
    s_OPT_Setting* const setting = is_known ? settings->Find(told->setting.text) : nullptr;
    if (!setting) return;
    setting->ReadStream(&stream);
    setting->changed = !stream.failed;  // tells the caller which ones came
  }
}

// Without ranks a server may allow fewer of a class.
void GM_MP_LimitClasses() {
  if (GM_rules.has_ranks) return;
  const s_GM_MP_Mutator* const mutator = GNT_main.FindMutator("classlimit");
  if (!mutator) return;
  for (const char* const name : {"Engineer", "Medic", "Machinegunner", "Marine", "Radioman", "Sniper", "Commando"}) {
    // "Engineer" is looked up as classlimit.engineer, but its classes as "US Engineer" and "VC
    // Engineer". A setting that isn't there leaves both sides' limits alone, and a class that one
    // side lacks is passed over. A value of 300 becomes 255.
    const std::string setting = TXT_Lower(FMT_Text("classlimit.%s", name));
    t_OPT_Value values[8];
    if (!mutator->settings.GetValues(setting.c_str(), values)) continue;
    for (const char* const side : {"US", "VC"})
      if (s_GM_MP_Class* const c = GM_MP_classes.FindClass(FMT_Text("%s %s", side, name).c_str()))
        c->limit = std::min(values[0].u, 255u);
  }
}

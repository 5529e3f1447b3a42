/*
 * Keeps settings in the order of their definitions and does for the whole table what s_OPT_Setting
 * does for one. Definitions are loaded first, then commands can be registered and values read from
 * a file, another table or a stream. Two kinds of state run side by side: `changed` flags, lowered
 * by ClearChanged, and the kept values, which tell SaveValues what differs from the file. Saving
 * merges this table with what the file holds by then.
 */
#include <algorithm>
#include <utility>

#include "engine/core/text_helpers.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "game/core/bit_stream.h"
#include "game/core/settings/ini_text.h"
#include "game/core/settings/settings.h"

s_OPT_Table g_OPT_VideoSettings, g_OPT_GeneralSettings;

namespace {

// 255 is the largest count that fits into the 8 bits with which WriteStream begins; the two must
// change together, on both ends of the stream.
constexpr u32 COUNT_BITS = 8, MOST_SETTINGS = 255;

}  // namespace

void s_OPT_Table::Release() {
  // Must come before the clearing, as the settings hold the ids of their commands. `last_command`
  // stays, so later ids are new ones.
  for (s_OPT_Setting& setting : settings) setting.RegisterCommands(this, true);
  settings.clear();
}

bool s_OPT_Table::LoadDefinitions(const char* path) {
  s_COM_IFB ini;
  if (!COM_IFB_Init(&ini, path)) {
    COM_IFB_ShowError(&ini, path);
    return false;
  }
  bool whole = true;
  // AddFromGroup stands first, so each group is tried even after a failure. A refused group counts
  // against the result only if its name begins with "srv.".
  for (const s_COM_IFB_Group& group : ini.groups)
    whole &= AddFromGroup(&ini, group.name.c_str()) || !group.name.starts_with("srv.");
  return whole;
}

bool s_OPT_Table::AddFromGroup(const s_COM_IFB* ini, const char* group) {
  s_OPT_Setting setting;
  if (settings.size() >= MOST_SETTINGS || !setting.Define(ini, group)) return false;
  // Adding may move all settings in memory, so pointers from Find or GetAt don't outlive it.
  settings.push_back(std::move(setting));
  return true;
}

void s_OPT_Table::RegisterCommands() {
  for (s_OPT_Setting& setting : settings) setting.RegisterCommands(this, false);
}

// Compares present names exactly and ignores former ones; a null name finds nothing.
const s_OPT_Setting* s_OPT_Table::Find(const char* name) const {
  for (const s_OPT_Setting& setting : settings)
    if (name && setting.name == name) return &setting;
  return nullptr;
}
s_OPT_Setting* s_OPT_Table::Find(const char* name) {
  return const_cast<s_OPT_Setting*>(std::as_const(*this).Find(name));
}

u32 s_OPT_Table::IndexOf(const char* name) const {
  const s_OPT_Setting* const found = Find(name);
  return found ? static_cast<u32>(found - settings.data()) : 0;
}

bool s_OPT_Table::GetValues(const char* name, t_OPT_Value* out) const {
  const s_OPT_Setting* const found = Find(name);
  if (found) found->GetValues(out);
  return found != nullptr;
}

void s_OPT_Table::CopyFrom(const s_OPT_Table& other) {
  changed = true;
  for (s_OPT_Setting& setting : settings) {
    const s_OPT_Setting* const from = other.Find(setting.name.c_str());
    // Parameters are matched by position and kind. With three here and two there, the third keeps
    // its value.
    for (size_t i = 0; from && i < std::min(setting.params.size(), from->params.size()); i++)
      if (setting.params[i].kind == from->params[i].kind) setting.params[i].SetValue(from->params[i].GetValue());
    if (from) setting.changed = true;
  }
}

void s_OPT_Table::ClearChanged() {
  changed = false;
  for (s_OPT_Setting& setting : settings) setting.changed = false;
}

void s_OPT_Table::WriteAll(FILE* file, const char* group) const {
  // SaveValues passes null for the strangers, so that they follow under the head already written.
  if (group) {
    const std::string head = FMT_Text("[%s]\n\n", group);
    fwrite_safe(head.data(), static_cast<u32>(head.size()), file);
  }
  for (const s_OPT_Setting& setting : settings) setting.WriteLine(file);
}

bool s_OPT_Table::HasUnsaved() const {
  return !std::ranges::all_of(settings, [](const s_OPT_Setting& setting) { return setting.IsKept(); });
}

void s_OPT_Table::SetKept() {
  for (s_OPT_Setting& setting : settings)
    for (s_OPT_Param& param : setting.params) param.SetKept();
}

// A slip in the definition of a setting must not cost the player its value.
s_OPT_Table s_OPT_Table::GetStrangers(const s_COM_IFB* ini, const char* group,
                                      std::initializer_list<const char*> other_keys) const {
  s_OPT_Table strangers;
  char key[256];
  const auto is_called_so = [&key](const s_OPT_Setting& setting) { return setting.IsCalled(key); };
  const auto is_key = [&key](const char* other) { return COM_TXT_strings_same(other, key); };
  for (int i = 0; COM_IFB_GetGroupNthKey(ini, group, i, key, sizeof key); i++) {
    // Former names count as known, since ReadValues takes such values and they are saved under the
    // present name. A key that occurs twice is collected once.
    if (std::ranges::any_of(settings, is_called_so) || std::ranges::any_of(strangers.settings, is_called_so) ||
        std::ranges::any_of(other_keys, is_key))
      continue;
    s_OPT_Setting& stranger = strangers.settings.emplace_back();
    stranger.name = key;
    std::string value;
    for (int n = 0; GAM_IniUtf8<1000>(ini, group, key, n, &value); n++) stranger.params.emplace_back().text = value;
  }
  return strangers;
}

bool s_OPT_Table::SaveValues(const char* path, const char* group) {
  const bool exists = FS_FileExists(path);
  // A missing file is written even when nothing has changed.
  if (exists && !HasUnsaved()) return true;
  FS_SetWritable(path);
  COM_CreateDirForFile(path);
  FILE* const file = fopen_update(path);
  if (!file) return false;
  // Works on a copy, so values that the file supplies never get into this table.
  s_OPT_Table all = *this, strangers;
  s_COM_IFB ini;
  // The old contents are read after the file was opened for writing, so fopen_update has to leave
  // them readable under this path until fclose_safe.
  if (exists && COM_IFB_Init(&ini, path)) {
    for (s_OPT_Setting& setting : all.settings)
      if (setting.IsKept()) setting.ReadValues(&ini, group);
    strangers = GetStrangers(&ini, group);
  }
  all.WriteAll(file, group);
  strangers.WriteAll(file, nullptr);
  if (!fclose_safe(file)) return false;
  // Reached only after a successful close; after a failure the changes still count as unsaved and
  // the next call tries again.
  SetKept();
  return true;
}

bool s_OPT_Table::LoadValues(const char* path, const char* group) {
  s_COM_IFB ini;
  if (!COM_IFB_Init(&ini, path)) {
    COM_IFB_ShowError(&ini, path);
    return false;
  }
  ReadValues(&ini, group);
  // Settings that the file lacks count as kept too, with the values they have now, until something
  // changes them.
  SetKept();
  return true;
}

void s_OPT_Table::ReadValues(const s_COM_IFB* ini, const char* group) {
  changed = true;
  for (s_OPT_Setting& setting : settings) setting.ReadValues(ini, group);
}

void s_OPT_Table::PrintAll() const {
  std::string line;
  for (const s_OPT_Setting& setting : settings)
    if (setting.FormatLine(&line, false)) CNS_AddTxt("%s", line);
}

void s_OPT_Table::WriteStream(s_GNT_BitStream* out, bool with_secrets) const {
  out->WriteBits(GetCount(), COUNT_BITS);
  for (const s_OPT_Setting& setting : settings) setting.WriteStream(out, with_secrets);
}

bool s_OPT_Table::ReadStream(s_GNT_BitStream* in) {
  changed = true;
  // Equal counts are all that is compared, so both sides need the same definitions in the same
  // order. On a mismatch no value is touched, though `changed` is already raised.
  if (in->ReadBits(COUNT_BITS) != GetCount()) return false;
  for (s_OPT_Setting& setting : settings) setting.ReadStream(in);
  return true;
}

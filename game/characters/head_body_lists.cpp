// Heads and bodies that characters can have, from "heads.ini" and "bodies.ini". Names are lower case.
#include "base/codepage.h"
#include "base/random.h"
#include "engine/core/log.h"
#include "engine/core/text_helpers.h"
#include "engine/files/archive.h"
#include "engine/files/ini.h"
#include "game/characters/models.h"

namespace {
// Loads the heads, head groups and bodies that characters can have, and answers questions about
// them by name or group index. Entries with an overlong name or a missing model are left out while
// reading, so lookups only meet usable ones. Bodies keep their head group as an index into
// `head_groups`, so ReadHeads must run before ReadBodies, and reading heads again calls for
// reading bodies again.
constexpr size_t NAME_LENGTH = 31;

// False, with a line in the log, for names that would not fit where the game stores them.
bool TakeText(const std::string& from, const char* path, std::string* out) {
  // `out` is left untouched on failure, so an optional text keeps its earlier value.
  if (from.size() > NAME_LENGTH) {
    LG(LOG_WARNING, "%s: name too long: %s", path, from);
    return false;
  }
  *out = from;
  return true;
}

bool TakeName(const std::string& from, const char* path, std::string* out) {
  if (!TakeText(from, path, out)) return false;
  COM_TXT_ConvertToSmallCaseString(out->data());
  return true;
}

bool HasHeadModel(const s_COM_IFB& ini, const std::string& group, const char* key, const std::string& name) {
  return COM_IFB_WantFile(&ini, group.c_str(), key, FMT_Text("g\\characters\\_heads\\%s\\%s.bes", name, name));
}

const s_COM_IFB_Key* FindKey(const s_COM_IFB_Group& group, const char* name) {
  for (const s_COM_IFB_Key& key : group.keys)
    if (COM_TXT_strings_same(key.name.c_str(), name)) return key.values.empty() ? nullptr : &key;
  return nullptr;
}

bool ReadIni(s_COM_IFB* ini, const char* path) {
  if (COM_IFB_Init(ini, path)) {
    COM_IFB_TellRepeated(ini);
    return true;
  }
  COM_IFB_ShowError(ini, path);
  return false;
}
}  // namespace

void c_GAM_PL_Common::ReadHeads(const char* path) {
  // Cleared before reading, so a file that fails leaves empty lists and not old ones.
  heads.clear();
  head_groups.clear();
  s_COM_IFB ini;
  if (!ReadIni(&ini, path)) return;
  for (const s_COM_IFB_Group& section : ini.groups) {
    if (COM_TXT_strings_same(section.name.c_str(), "HeadGroups")) {
      for (const s_COM_IFB_Key& key : section.keys) {
        s_HeadGroup group;
        if (!TakeName(key.name, path, &group.name)) continue;
        // A head named twice in a group is kept twice and is picked twice as often.
        for (const std::string& value : key.values) {
          std::string head;
          if (TakeName(value, path, &head) && HasHeadModel(ini, section.name, key.name.c_str(), head))
            group.heads.push_back(head);
        }
        // Groups left without a usable head get no index.
        if (!group.heads.empty()) head_groups.push_back(std::move(group));
      }
      continue;
    }
    s_Head head;
    if (!TakeName(section.name, path, &head.name) || !HasHeadModel(ini, section.name, nullptr, head.name)) continue;
    // Without a usable "handtex" the head is still kept, with its texture unset.
    if (const s_COM_IFB_Key* key = FindKey(section, "handtex")) TakeText(key->values[0], path, &head.hand_texture);
    heads.push_back(std::move(head));
  }
}

void c_GAM_PL_Common::ReadBodies(const char* path) {
  bodies.clear();
  s_COM_IFB ini;
  if (!ReadIni(&ini, path)) return;
  for (const s_COM_IFB_Group& section : ini.groups) {
    s_Body body;
    if (!TakeName(section.name, path, &body.name)) continue;
    const std::string model = FMT_Text("g\\characters\\%s\\%s.bes", body.name, body.name);
    if (!COM_IFB_WantFile(&ini, section.name.c_str(), nullptr, model)) continue;
    // An unknown group name gives -1, and the body stays in the list.
    if (const s_COM_IFB_Key* key = FindKey(section, "headgrp")) body.head_group = FindHeadGroup(key->values[0].c_str());
    bodies.push_back(std::move(body));
  }
}

i32 c_GAM_PL_Common::FindHeadGroup(const char* name) const {
  const std::string wanted = TXT_Lower(name);
  for (size_t i = 0; i < head_groups.size(); i++)
    if (head_groups[i].name == wanted) return static_cast<i32>(i);
  return -1;
}

i32 c_GAM_PL_Common::GetBodyHeadGroup(const char* body) const {
  const std::string wanted = TXT_Lower(body);
  for (const s_Body& known : bodies)
    if (known.name == wanted) return known.head_group;
  return -1;
}

const char* c_GAM_PL_Common::GetRandomHead(u32 group) const {
  // An index of -1 becomes a huge u32 and ends here too, so results of FindHeadGroup can be passed
  // on unchecked.
  if (group >= head_groups.size() || head_groups[group].heads.empty()) return nullptr;
  const std::vector<std::string>& names = head_groups[group].heads;
  // With three names a random 7 picks index 1. The pointer belongs to the list and lasts until the
  // group is released or read again.
  return names[crt_rand() % names.size()].c_str();
}

const char* c_GAM_PL_Common::GetHeadHandTexture(const char* head) const {
  for (const s_Head& known : heads)
    if (known.name == head) return known.hand_texture.c_str();
  return nullptr;
}

void c_GAM_PL_Common::ReleaseHeadGroup(u32 group) {
  // Only the names go. The group keeps its place, since removing it would shift the indices that
  // bodies hold.
  if (group < head_groups.size()) head_groups[group].heads.clear();
}

void c_GAM_PL_Common::ReleaseNameTables() {
  heads.clear();
  head_groups.clear();
  bodies.clear();
}

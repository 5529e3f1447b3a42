/*
 * Finds numbered groups in ini files and copies preset values from them into the records of sound
 * sectors and portals. The lookups by number or name walk the list that ED_SNDSEC_ListGroups
 * builds, while the ReadPreset pair goes through FindPreset and overwrites just the fields whose
 * keys can be read. The Apply functions take a node that has a record, fill it from its preset and
 * then tell the scene watcher of the change.
 */
#include "game/scene/sound/sound_presets.h"

#include <algorithm>

#include "base/format.h"
#include "engine/core/text_helpers.h"
#include "engine/files/archive.h"
#include "engine/files/ini.h"
#include "engine/scene/node.h"
#include "game/scene/scene_watcher.h"
#include "game/scene/special_objects.h"

namespace {

// Takes the first value of the first key with that name. *out is written on success alone, so
// callers can pass a field that already holds its fallback. Types other than float are read as i32
// and then cast: 200 read into an i8 becomes -56.
template <class T>
bool Read(const s_COM_IFB_Group& group, const char* name, T* out) {
  const auto key = std::ranges::find_if(
      group.keys, [&](const s_COM_IFB_Key& k) { return COM_TXT_strings_same(k.name.c_str(), name); });
  if (key == group.keys.end() || key->values.empty()) return false;
  if constexpr (std::is_same_v<T, float>) {
    float value = 0;
    if (!FMT_ReadFloat(key->values[0].c_str(), &value)) return false;
    *out = value;
    return true;
  } else {
    i32 value = 0;
    if (!FMT_ReadInt(key->values[0].c_str(), &value)) return false;
    *out = static_cast<T>(value);
    return true;
  }
}

// The group has no keys when there is no preset of that number.
s_COM_IFB_Group FindPreset(const char* file, i32 wanted) {
  s_COM_IFB ini;
  COM_IFB_InitOptional(&ini, file);
  // A group without a readable ID is passed over; of two groups with the same number the earlier
  // wins.
  for (const s_COM_IFB_Group& group : ini.groups)
    if (i32 id = 0; Read(group, "ID", &id) && id == wanted) return group;
  // Without keys each later Read fails, which leaves the caller's record as it was.
  return {};
}

}  // namespace

std::vector<s_ED_NumberedName> ED_SNDSEC_ListGroups(const char* file) {
  std::vector<s_ED_NumberedName> list;
  s_COM_IFB ini;
  COM_IFB_InitOptional(&ini, file);
  for (const s_COM_IFB_Group& group : ini.groups)
    if (i32 id = 0; Read(group, "ID", &id)) {
      // The search runs before the group joins the list, so the complaint names the second bearer
      // of a number. That one is listed all the same, but a lookup by number stops at the first.
      if (std::ranges::count(list, id, &s_ED_NumberedName::id))
        COM_IFB_Complain(&ini, group.name.c_str(), "ID", FMT_Text("another group has the number %d already", id));
      list.push_back({group.name, id});
    }
  return list;
}

bool ED_SNDSEC_FindGroupById(const char* file, i32 id, std::string* name) {
  for (const s_ED_NumberedName& group : ED_SNDSEC_ListGroups(file))
    if (group.id == id) {
      *name = group.name;
      return true;
    }
  return false;
}

bool ED_SNDSEC_FindGroupByName(const char* file, const std::string& name, i32* id) {
  for (const s_ED_NumberedName& group : ED_SNDSEC_ListGroups(file))
    if (COM_TXT_strings_same(group.name.c_str(), name.c_str())) {
      *id = group.id;
      return true;
    }
  return false;
}

std::vector<s_ED_NumberedName> ED_SNDSEC_ListEnvironments() {
  std::vector<s_ED_NumberedName> list;
  s_BF_FindFile find;
  for (const char* path = BF_FindFirstFile("ini\\soundsystem\\eax\\*.eax", false, &find); path;
       path = BF_FindNextFile(&find)) {
    std::string name = path;
    // Both helpers shorten the text inside the string's buffer, and size() does not follow. That
    // is why c_str() goes into the list below: it ends at the new terminator.
    COM_TXT_leave_filename(name.data());
    COM_TXT_CutFilenameExtension(name.data());
    u8 number = 0;
    // Leading digits make the number, cut to 8 bits: "12_cave" gives 12, "300" gives 44, and a
    // name without leading digits gives 0.
    for (const char* c = name.c_str(); *c >= '0' && *c <= '9'; c++) number = static_cast<u8>(number * 10 + *c - '0');
    list.push_back({name.c_str(), static_cast<i8>(number)});
  }
  BF_FindFileStop(&find);
  return list;
}

void ED_SNDSEC_ReadPreset(s_ED_SoundSectorData* sector, bool with_environment) {
  const s_COM_IFB_Group preset = FindPreset(ED_SECTOR_PRESETS_FILE, sector->preset_id);
  // Read as i8 to match the signed numbers of ED_SNDSEC_ListEnvironments: 255 becomes -1 in both.
  if (i8 environment = 0; with_environment && Read(preset, "eax_id", &environment)) sector->eax_id = environment;
  Read(preset, "loop_id", &sector->loop_id);
  Read(preset, "calm_preset", &sector->calm_preset);
  Read(preset, "normal_preset", &sector->normal_preset);
  Read(preset, "alarm_preset", &sector->alarm_preset);
  Read(preset, "inside", &sector->inside);
}

void ED_SNDSEC_ReadPreset(s_ED_SoundPortalData* portal) {
  const s_COM_IFB_Group preset = FindPreset(ED_PORTAL_PRESETS_FILE, portal->preset_id);
  Read(preset, "sound_radius", &portal->sound_radius);
  Read(preset, "open_damping", &portal->open_damping);
  Read(preset, "close_damping", &portal->close_damping);
  Read(preset, "damping_radius", &portal->damping_radius);
}

void ED_SNDSEC_ApplySectorPreset(s_NOD* nod) {
  // Number 0 stands for no preset: the values stay and the watcher hears nothing.
  if (!nod->special->sector.preset_id) return;
  ED_SNDSEC_ReadPreset(&nod->special->sector, true);
  ED_scene_watcher->OnChanged();
}

// Includers keep their settings in the same sector record, so the same steps fit.
void ED_SNDSEC_ApplyIncluderPreset(s_NOD* nod) { ED_SNDSEC_ApplySectorPreset(nod); }

void ED_SNDSEC_ApplyPortalPreset(s_NOD* nod) {
  if (!nod->special->portal.preset_id) return;
  ED_SNDSEC_ReadPreset(&nod->special->portal);
  ED_scene_watcher->OnChanged();
}

void ED_SNDSEC_SetPortalModifies(s_NOD* nod) {
  nod->special->portal.modifies = 1;
  ED_scene_watcher->OnChanged();
}

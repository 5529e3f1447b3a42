/*
 * Keeps the sides and classes that players choose from in a multiplayer game. Sides are filled
 * from script records and classes from the groups of an ini file, while points, locks and class
 * limits travel in messages. These messages name sides and classes by their place in the arrays,
 * so server and client have to hold them in the same order. Weapon types have to be loaded before
 * the classes, because the weapons of a class are sorted by the slot of their type.
 */
#include "game/players/classes.h"

#include <algorithm>
#include <utility>

#include "base/format.h"
#include "engine/core/messages.h"
#include "engine/core/texts.h"
#include "engine/files/ini.h"
#include "engine/files/paths.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node.h"
#include "engine/skeleton/pose.h"
#include "game/characters/anim/database.h"
#include "game/characters/hud/notices.h"
#include "game/characters/models.h"
#include "game/core/messages/sending.h"
#include "game/core/play_rules.h"
#include "game/core/retire.h"
#include "game/core/script/sc_records.h"
#include "game/core/settings/known_settings.h"
#include "game/players/messages.h"
#include "game/weapons/weapon_system.h"

GM_OfLevel<c_GM_MP_Classes, GM_NotSaved<"of many players">> GM_MP_classes;

static const char16_t* GetShownName(u32 number, const c_GUI_String& own) {
  return number ? WTXT_Get(number) : own.IsEmpty() ? u"" : own.GetW();
}

// ---- sides ----

static u32 GetDefaultColour(u32 side) {
  switch (side) {
    case 0:
      return 0x00AADDAA;
    case 1:
      return 0x00DDAAAA;
    case GNT_SIDE_NONE:
      return 0x008888FF;
  }
  return 0;
}

void s_GM_MP_Side::Init(const s_SC_MP_SideInfo& source) {
  const auto text = [](const char* t) { return std::string(t ? t : ""); };
  id = source.side;
  name_id = source.name_text;
  if (!name_id) name.SetA(source.name ? source.name : "no name");
  description_id = source.description;
  flag_picture = text(source.flag_bitmap);
  short_name = text(source.short_name);
  value = source.value;
  colour = source.colour ? source.colour : GetDefaultColour(id);
  flag_model = text(source.flag_model);
  // Sides 0 and 1 have a model to fall back on; for others without one GetFlagModel gives null.
  if (!flag_model.empty()) return;
  if (id == 0) flag_model = "g\\mp\\general\\veh_flag_us.bes";
  if (id == 1) flag_model = "g\\mp\\general\\veh_flag_vc.bes";
}

void s_GM_MP_Side::InitSpectators() {
  id = GNT_SIDE_NONE;
  name_id = 1886;
  description_id = 1887;
  flag_picture = "g\\mp\\icons\\sides\\sp_flag_big.bmp";
  short_name = "spectator";
  colour = GetDefaultColour(id);
}

const char16_t* s_GM_MP_Side::GetName() const { return GetShownName(name_id, name); }
const char16_t* s_GM_MP_Side::GetDescription() const { return description_id ? WTXT_Get(description_id) : nullptr; }

s_NOD* s_GM_MP_Side::GetFlagModel() {
  // Loaded at first use and kept by the side, so callers get a pointer that they do not own.
  if (!flag_node && !flag_model.empty()) {
    flag_node.reset(BES_Load(flag_model.c_str(), 0));
    if (!flag_node) flag_model.clear();  // not asked for again
  }
  return flag_node.get();
}

u32 c_GM_MP_Classes::InitSides(const s_SC_MP_SideInfo* source, u32 count) {
  sides = {};
  // One place stays free for the spectators, who come last: with room for 4 sides, at most 3 are
  // taken from the source and the result is 4.
  count = std::min(count, static_cast<u32>(sides.size()) - 1);
  for (u32 i = 0; i < count; i++) sides[i].Init(source[i]);
  sides[count].InitSpectators();
  return side_count = count + 1;
}

u32 c_GM_MP_Classes::GetSideIndex(u32 side) const {
  for (u32 i = 0; i < side_count; i++)
    if (sides[i].id == side) return i;
  return 0;
}

const s_GM_MP_Side* c_GM_MP_Classes::FindSide(u32 side) const {
  const u32 index = GetSideIndex(side);
  // GetSideIndex gives 0 for an unknown side as well, so the id is compared again. The test
  // against the count covers the time before there are any sides.
  return index < side_count && sides[index].id == side ? &sides[index] : nullptr;
}

u32 c_GM_MP_Classes::GetSideColour(u32 side) const {
  const s_GM_MP_Side* const s = FindSide(side);
  return s ? s->colour : HUD_TEXT_GREEN;
}

bool c_GM_MP_Classes::SetSidePoints(u32 side, i32 points) {
  if (!FindSide(side)) return false;
  const u32 index = GetSideIndex(side);
  if (sides[index].points == points) return true;
  sides[index].points = points;
  GNT_SendToClients(GNT_Others(), SRV_MPSETTINGSUPDATE, s_MSG_SidePoints{index, points});
  return true;
}

i32 c_GM_MP_Classes::GetSidePoints(u32 side) const {
  const s_GM_MP_Side* const s = FindSide(side);
  return s ? s->points : MP_NO_POINTS;
}

// ---- classes ----

namespace {
// Reads the values of one group. It holds bare pointers, so the ini has to stay open and the name
// alive while it is used.
struct s_Group {
  const s_COM_IFB* ini;
  const char* group;

  std::string Text(const char* key, int n = 0) const {
    char text[512] = {};
    COM_IFB_GetGroupKeyNthParam(ini, group, key, n, text, sizeof text);
    return text;
  }
  int Count(const char* key) const { return COM_IFB_GetGroupKeyNumParams(ini, group, key); }
  i32 Int(const char* key, i32 otherwise, int n = 0) const {
    i32 value = 0;
    return COM_IFB_GetNumber(ini, group, key, n, &value) ? value : otherwise;
  }
  float Float(const char* key, float otherwise, int n = 0) const {
    float value = 0;
    return COM_IFB_GetNumber(ini, group, key, n, &value) ? value : otherwise;
  }
  std::vector<u32> List(const char* key) const {
    std::vector<u32> list;
    // A value that can't be read becomes 0 instead of being left out, so the others keep their
    // places, on which the ammo pairs rest.
    for (int i = 0; i < Count(key); i++) list.push_back(static_cast<u32>(Int(key, 0, i)));
    return list;
  }
};
}  // namespace

static u32 GetSlot(u32 weapon) {
  const c_tweap* const type = GM_weapons.GetTweap(weapon);
  // An unknown weapon gets slot 0, so it sorts first, and GetSlotWeapons, which looks at slots 1
  // to 4, passes it over.
  return type ? type->slot : 0;
}

bool s_GM_MP_Class::Read(const s_COM_IFB* ini, const char* group) {
  constexpr size_t MOST_AMMO = 60;
  const s_Group g{ini, group};
  group_name = group;
  required_rank = static_cast<u32>(g.Int("levreq", 0));
  name_id = static_cast<u32>(g.Int("name", 0));
  description_id = static_cast<u32>(g.Int("name", 0, 1));
  if (!name_id) name.SetA(group_name.c_str());
  side = static_cast<u32>(g.Int("side", 0));
  body_side = static_cast<u32>(g.Int("bodyside", static_cast<i32>(side)));
  definition = g.Text("inifile");
  body_equipment = g.Text("eqpbody");
  head_equipment = g.Text("eqphead");
  weapons = g.List("weaps");
  forced_weapons = g.List("forceweaps");
  // The order by slot, then by number, makes GetSlotWeapons pick the lowest number of each slot.
  std::sort(weapons.begin(), weapons.end(),
            [](u32 a, u32 b) { return GetSlot(a) != GetSlot(b) ? GetSlot(a) < GetSlot(b) : a < b; });
  // Two numbers make one entry, and an odd one at the end is dropped: 7, 30, 8 gives just 7 with
  // 30.
  const std::vector<u32> pairs = g.List("ammo");
  for (size_t i = 0; i + 1 < pairs.size() && ammo.size() < MOST_AMMO; i += 2)
    ammo.push_back({static_cast<u16>(pairs[i]), static_cast<u16>(pairs[i + 1])});
  stamina = g.Float("stamina", 100);
  sprint_cost = g.Float("stamina", 1, 1);
  // Given in percent: 80 becomes 0.8.
  speed = g.Float("speed", 100) * 0.01f;
  health = g.Float("hp", 100);
  if (g.Count("icon")) {
    icon = "g\\mp\\icons\\classes\\" + g.Text("icon");
    COM_IFB_WantFile(ini, group, "icon", icon);
  }
  idle_animation = g.Text("animstativ");
  if (!idle_animation.empty() && COM_IFB_WantFile(ini, group, "animstativ", idle_animation))
    idle_stream.reset(GAM_ANIM_LoadStream(idle_animation.c_str()));
  selected_animation = static_cast<u32>(g.Int("animselected", 0));
  return true;
}

const char16_t* s_GM_MP_Class::GetName() const { return GetShownName(name_id, name); }
const char16_t* s_GM_MP_Class::GetDescription() const { return description_id ? WTXT_Get(description_id) : nullptr; }

// Packs one weapon for each slot into a number, slot 1 in the lowest byte: 5 in slot 1 and 18 in
// slot 2 give 5 + 18 * 256 = 4613. A slot without a weapon leaves 0.
u32 s_GM_MP_Class::GetSlotWeapons() const {
  u32 equipment = 0;
  for (u32 slot = 1; slot <= 4; slot++)
    for (const u32 weapon : weapons)
      if (GetSlot(weapon) == slot) {
        equipment |= (weapon & 255) << (slot - 1) * 8;
        break;
      }
  return equipment;
}

// The cache of models keeps it.
static void PreloadBody(const std::string& definition) {
  const std::string path = FMT_Text("ini\\players\\%s.ini", definition);
  s_COM_IFB ini;
  if (!COM_IFB_Init(&ini, path.c_str())) return COM_IFB_ShowError(&ini, path.c_str());
  std::string folder, voice;
  if (GAM_PL_ReadModelGroup(&ini, &folder, &voice)) {
    const std::string model = FMT_Text("g\\characters\\%s\\%s", folder, folder);
    s_GM_pl_lods lods;
    GAM_PL_LoadLods((model + ".ini").c_str(), &lods);
    c_ISKE* skeleton = nullptr;
    std::shared_ptr<s_MSHDEF_XData> extra;
    if (s_NOD* const body = GAM_PL_common.models.LoadBES((model + ".bes").c_str(), &skeleton, &lods, &extra, nullptr))
      BES_ReleaseNOD(body);
    if (skeleton) ISKE_Release(skeleton);
  }
  COM_IFB_Release(&ini);
}

void s_GM_MP_Class::Preload() const {
  for (const u32 weapon : weapons)
    if (c_tweap* const type = GM_weapons.GetTweap(weapon)) type->Preload(true);
  PreloadBody(definition);
}

void GM_MP_ReadHasRanks() { GM_rules.has_ranks = OPT_IsOn("srv.rpg"); }

void c_GM_MP_Classes::LoadClasses(const char* path) {
  // Moving the vector leaves its elements where they are, so pointers from FindClass stay good
  // until the retired vector is deleted.
  GM_Retire(new std::vector(std::move(classes)));  // a script that runs while they are loaded may ask for this
  classes.clear();
  s_COM_IFB ini;
  // If this fails the list stays empty, as the old classes have already been moved out.
  if (!COM_IFB_Init(&ini, path)) return COM_IFB_ShowError(&ini, path);
  for (int i = 0; i < COM_IFB_GetNumGroups(&ini) && classes.size() < MP_MAX_CLASSES; i++) {
    char group[256];
    if (!COM_IFB_GetNthGroup(&ini, i, group, sizeof group)) continue;
    classes.emplace_back();
    classes.back().Read(&ini, group);
  }
  if (COM_IFB_GetNumGroups(&ini) > static_cast<int>(MP_MAX_CLASSES))
    COM_message("%s\nMore than %d classes", path, MP_MAX_CLASSES);
  COM_IFB_Release(&ini);
  GM_MP_ReadHasRanks();
  if (GM_rules.has_ranks) return;
  // With ranks switched off each class is open from rank 0, whatever its levreq says.
  for (s_GM_MP_Class& c : classes) c.required_rank = 0;
}

// Both sides list their classes in the same order.
u32 c_GM_MP_Classes::FindCounterpart(u32 class_index, u32 side) const {
  // Counts the classes of the same side before this one, then walks to the class with as many of
  // the wanted side before it. For sides 0, 0, 1, 1, class 1 has one before it, so side 1 gives
  // class 3. If that side has too few, the result is the number of classes, which is no valid
  // index.
  const u32 count = static_cast<u32>(classes.size());
  u32 place = 0, i = 0;
  for (u32 before = 0; before < std::min(class_index, count); before++)
    place += classes[before].side == classes[std::min(class_index, count - 1)].side;
  while (i < count && (classes[i].side != side || place--)) i++;
  return i;
}

s_GM_MP_Class* c_GM_MP_Classes::FindClass(const char* group_name) {
  for (s_GM_MP_Class& c : classes)
    if (c.group_name == group_name) return &c;
  return nullptr;
}

bool c_GM_MP_Classes::LoadRankLevels(const char* path) {
  // Cleared first, so that old levels do not outlast a file that can't be read.
  rank_levels.clear();
  s_COM_IFB ini;
  if (!COM_IFB_Init(&ini, path)) {
    COM_IFB_ShowError(&ini, path);
    return false;
  }
  rank_levels = s_Group{&ini, "RPG"}.List("levels");
  COM_IFB_Release(&ini);
  return !rank_levels.empty();
}

// ---- messages ----

void c_GM_MP_Classes::SendFullState(u32 client) const {
  s_MSG_Classes state;
  // A limit above 255 is told as 255, so the client's number may be lower than the server's.
  for (const s_GM_MP_Class& c : classes) state.limits.push_back(std::min(c.limit, 255u));
  for (u32 i = 0; i < side_count; i++) state.sides.push_back({sides[i].points, sides[i].locked});
  GNT_SendToClients(s_GNT_To::Client(client), SRV_MPSETTINGSFULL, state);
}

void c_GM_MP_Classes::OnFullState(const s_MSG_Classes& m) {
  // The counts may differ between the two machines; entries beyond the shorter list are ignored,
  // so neither array is overrun.
  for (size_t i = 0; i < std::min(m.limits.size(), classes.size()); i++) classes[i].limit = m.limits[i];
  for (size_t i = 0; i < std::min<size_t>(m.sides.size(), side_count); i++) {
    sides[i].points = m.sides[i].points;
    sides[i].locked = m.sides[i].locked;
  }
}

void c_GM_MP_Classes::OnUpdate(const s_MSG_SidePoints& m) {
  if (m.other_kind) return;
  // The index comes over the net, so it has to be checked before the array is touched.
  if (m.index >= side_count) return GNT_DropMessage();
  sides[m.index].points = m.points;
}

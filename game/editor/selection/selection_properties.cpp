/*
 * Reads and writes single values across the current editor selection, so that many nodes can be
 * handled like one. As a rule a call collects from the entries of the global `ED_selection` just
 * the nodes, objects or data records that own the value, then either compares them with the first
 * one or runs one change over them. Null and zero results drop out while collecting, which is how
 * entries of an unfitting kind are skipped. An entry with `nod` set counts as a part of an entity,
 * one without it as the whole entity. Nothing is cached: the lists are built anew from the entries
 * at each call.
 */
#include "game/editor/selection/selection_properties.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>

#include "engine/core/messages.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/lighting.h"
#include "engine/render/sectors.h"
#include "engine/scene/search.h"
#include "engine/scene/waypoints.h"
#include "game/editor/selection/journal.h"
#include "game/scene/entity_list.h"
#include "game/scene/node_kinds.h"
#include "game/scene/nodes.h"

// The helpers below read this object and not `this`, so the getters and setters built on them work
// on the global selection whichever instance they are called on.
c_ED_SelectionProperties ED_selection;

namespace {

using P = c_ED_SelectionProperties;
// NEARLY is the tolerance for floats that need not match exactly. MIXED_FACTOR is the answer for
// "no common value" where a negative number can be told from a real setting.
constexpr float NEARLY = 0.01f, MIXED_FACTOR = -0.1f;

// What the entries hold of one kind, in their order.
template <class Of>
auto Gather(const Of& of) {
  std::vector<decltype(of(s_ED_SelItem()))> all;
  for (const s_ED_SelItem& entry : ED_selection.entries)
    if (const auto one = of(entry)) all.push_back(one);
  return all;
}

template <class Data>
std::vector<Data*> DataOf(u32 kind) {
  // Node() is dereferenced without a check here and in most lists below, so an entry has to lead
  // to a node. A node of the right kind whose `data` is null is dropped by Gather as well.
  return Gather([kind](const s_ED_SelItem& entry) {
    return entry.Node()->kind == kind ? static_cast<Data*>(entry.Node()->data) : nullptr;
  });
}

auto Nodes() {
  return Gather([](const s_ED_SelItem& entry) { return entry.Node(); });
}
auto Objects() {
  return Gather([](const s_ED_SelItem& entry) { return entry.Node()->obj; });
}
auto Events() { return DataOf<s_BES_Event>(NK_EVENT); }
auto Fauna() { return DataOf<s_GAM_FaunaNod>(UDK_FAUNA); }
auto Lights() { return DataOf<s_lig_light>(NK_LIGHT); }
auto Portals() { return DataOf<s_BES_Portal>(NK_PORTAL); }
// Waypoints are handled by id, the low 16 bits of the node's value: 0x10005 gives 5. Since 0 means
// "not a waypoint" to Gather, an id of 0 is never listed.
auto Waypoints() {
  return Gather([](const s_ED_SelItem& entry) -> u32 {
    return entry.Node()->kind == NK_WAYPOINT ? static_cast<u16>(entry.Node()->value) : 0;
  });
}

// The first one's value if the others agree with it. `get`: a member or a function.
template <class T, class Get>
auto Shared(const std::vector<T>& all, const Get& get, double tolerance = 0) {
  // Stays empty for an empty list, so callers get the same answer for "nothing of this kind" as
  // for "values differ" unless they test the list themselves.
  std::optional<std::decay_t<std::invoke_result_t<Get, T>>> first;
  for (const T& one : all) {
    const auto value = std::invoke(get, one);
    if (!first) first = value;
    // Each value is held against the first, not against its neighbour: with tolerance 0.01, the
    // values 1.0, 1.009 and 0.992 agree and 1.0 is returned. The negated <= makes a NaN count as
    // different, even from itself. Doubles hold 32-bit integers exactly, so large flag words
    // compare correctly.
    if (!(std::fabs(static_cast<double>(value) - static_cast<double>(*first)) <= tolerance)) return decltype(first)();
  }
  return first;
}

// Marks the scene once, after the last change, and not at all when the list is empty. Setting a
// value that was already there still counts as a change.
template <class T, class Change>
void ChangeAll(const std::vector<T>& all, const Change& change) {
  for (const T& one : all) change(one);
  if (!all.empty()) ED_scene.MarkChanged();
}

// type_identity_t keeps `value` out of the deduction, so the member alone fixes T and the argument
// converts to it.
template <class Data, class T>
void SetAll(const std::vector<Data*>& all, T Data::*member, std::type_identity_t<T> value) {
  ChangeAll(all, [&](Data* one) { one->*member = value; });
}

void SetBits(u32* word, u32 bits, bool on) { *word = on ? *word | bits : *word & ~bits; }

// The type of `mixed` also picks the type of the buffer that Prop writes into, so it must match
// the property: 0u for a u32, MIXED_FACTOR for a float.
template <class T>
T SharedProp(u32 property, T mixed) {
  return Shared(Objects(),
                [property](I3D_obj* obj) {
                  // Starts at zero so that a property which writes nothing reads as 0 and not as a
                  // random value.
                  T value{};
                  obj->Prop(property, &value);
                  return value;
                })
      .value_or(mixed);
}

// Only reports. The setter goes on afterwards, and whole entities (no `nod`) raise no message.
void ReportOtherKinds(const char* setter) {
  for (const s_ED_SelItem& entry : ED_selection.entries)
    if (entry.nod && entry.nod->kind != NK_OBJECT) COM_message("c_ED_ent_list::%s() failed", setter);
}

// A property is set by the number after the one that gets it.
void SetProp(const char* setter, u32 getter, void* value) {
  // `value` points to the setter's own parameter, so it is valid only until that setter returns.
  ReportOtherKinds(setter);
  ED_selection.ComSel_SetObjProp(getter + 1, value);
}

template <class Member, class T>
bool SharedOfFauna(Member s_GAM_FaunaNod::*member, T* out) {
  const auto all = Fauna();
  // Without any fauna the answer is true, with -1 for float and i32 and 0 for u8, which cannot
  // hold -1. False is thus kept for animals that differ.
  if (all.empty()) {
    *out = static_cast<T>(std::is_signed_v<T> ? -1 : 0);
    return true;
  }
  const auto value = Shared(all, member);
  if (value) *out = static_cast<T>(*value);
  return value.has_value();
}

// Bits of the ranges that these animals have no use for.
u32 UnusedRanges(u32 types) {
  // Starts with all ranges unused; each type then clears the bits it needs, so a range stays
  // unused only if none of the types wants it. Butterflies with walkers give 0xFFFFFF8E & ~0x2F =
  // 0xFFFFFF80.
  u32 unused = ~0u;
  // A plain assignment is enough because nothing has been cleared yet. It has to stay first, or it
  // would bring back bits that another type cleared.
  if (types & FAUNA_BUTTERFLY) unused = 0xFFFFFF8E;
  if (types & FAUNA_FLIES) unused &= 0xFFFFFF0E;
  if (types & FAUNA_WALKERS) unused &= ~0x2Fu;
  if (types & FAUNA_BIRDS) unused &= ~0x327u;
  return unused;
}

// Answers the bit itself and not 1: for 0x40 that is 64 when all lights have it, 0 when none has,
// and -1 when they differ or there are no lights.
i32 SharedLightFlag(u32 flag) {
  return Shared(Lights(), [flag](const s_lig_light* light) { return static_cast<i32>(light->flags & flag); })
      .value_or(-1);
}

// LIG_LIGHT_GetColor gives access to the stored components, so writing through it changes the
// light. The index is 0 for red, 1 for green and 2 for blue.
void SetLightColour(int component, float value) {
  ChangeAll(Lights(), [=](s_lig_light* light) { LIG_LIGHT_GetColor(light)[component] = value; });
}

void SetOfLights(void (*set)(s_lig_light*, float), float value) {
  ChangeAll(Lights(), [=](s_lig_light* light) { set(light, value); });
}

// Makes no comparison: earlier lights are ignored, and without lights the answer is 0.
template <class T>
T OfLastLight(T (I3D_Driver::*get)(const s_lig_light*)) {
  const auto all = Lights();
  return all.empty() ? T() : (I3D_driver->*get)(all.back());
}

template <class Get>
bool SharedOfPortals(const Get& get, u8* out) {
  // `out` is written in every case, unlike in SharedOfFauna, and an empty selection of portals
  // answers false with 0.
  const auto value = Shared(Portals(), get);
  *out = static_cast<u8>(value.value_or(0));
  return value.has_value();
}

template <class Change>
void ChangePortals(const Change& change) {
  ChangeAll(Portals(), [&](s_BES_Portal* portal) {
    // The change comes first because both updates are to work from the portal's new values. They
    // run for each portal before the next one is changed.
    change(*portal);
    COM_SPO_UpdatePortalDependances(portal);
    COM_SPO_UpdatePortalProperties(portal);
  });
}

// `counts` is handed on without being cleared, so the sum relies on the property adding to it. For
// an object with levels of detail, just the level now in use is asked.
void AddStageCounts(const s_NOD* nod, bool whole, u32 counts[2]) {
  if (I3D_obj* shown = nod->kind == NK_OBJECT ? BES_OBJ_GetCurLodDstr(nod->obj) : nullptr)
    shown->Prop(I3D_PROP_ADD_STAGES, counts);
  // A part counts only itself, a whole entity its tree as well. Children that are entities
  // themselves are left out, so a nested entity that is also selected is not counted twice.
  for (const s_NOD* child : nod->children)
    if (whole && !(child->flags & NF_ENTITY)) AddStageCounts(child, true, counts);
}

// Parts are reported and dropped, one message for each; the whole entities among the entries are
// still handled.
std::vector<s_NOD*> WholeEntities(const char* complaint) {
  return Gather([complaint](const s_ED_SelItem& entry) {
    if (entry.nod) COM_message("%s", complaint);
    return entry.nod ? nullptr : entry.Root();
  });
}

}  // namespace

// ---- any node ----

float P::ComSel_GetClipDist() const {
  // The node stores the square of the distance, so 50 is kept as 2500 and read back as 50. A root
  // is never negative, which leaves -1 free for "no common value".
  const auto squared = Shared(Nodes(), &s_NOD::clip2);
  return squared ? std::sqrt(*squared) : -1;
}

// Zero and below are stored as 0. Without the test, -5 would be squared to 25 and become a real
// distance.
void P::ComSel_SetClipDist(float distance) { SetAll(Nodes(), &s_NOD::clip2, distance > 0 ? distance * distance : 0); }

void P::ComSel_SetNodeFlag31(bool on) {
  ChangeAll(Nodes(), [on](s_NOD* top) {
    ED_NOD_ForTree(top, [on](s_NOD* nod) { SetBits(&nod->flags, NF_SECTOR_LINK_MARK, on); });
  });
}

static void ChooseSector(s_NOD* sector, void (*choose)(s_NOD*, c_SPO_Sector*)) {
  c_SPO_Sector* const spo = ED_NOD_GetSector(sector);
  // A node without a sector ends the call before anything is flagged or marked as changed.
  if (!spo) return;
  ChangeAll(Nodes(), [=](s_NOD* top) {
    // Before the link is made or undone, the nodes of the tree that have an object get the flag
    // and those without lose it. `choose` is then called once, for the top node.
    ED_NOD_ForTree(top, [](s_NOD* nod) { SetBits(&nod->flags, NF_CHOSEN_SECTORS, nod->obj); });
    choose(top, spo);
  });
}

void P::ComSel_AddToSector(s_NOD* sector) { ChooseSector(sector, ED_NOD_LinkSector); }
void P::ComSel_RemoveFromSector(s_NOD* sector) { ChooseSector(sector, ED_NOD_UnlinkSector); }

void P::ComSel_SumStageCounts(u32* a, u32* b) const {
  u32 counts[2] = {};
  for (const s_ED_SelItem& entry : entries) AddStageCounts(entry.Node(), !entry.nod, counts);
  *a = counts[0];
  *b = counts[1];
}

// ---- whole entities ----

u32 P::ComSel_GetBES_flag(u32 mask) const {
  // The answer is the masked bits and not 0 or 1: a mask of 4 gives 4, 0 or, when mixed, 2. The
  // mask has to be one whose own bits cannot come to 2.
  constexpr u32 MIXED = 2;
  const auto roots = WholeEntities("c_ED_ent_list::ComSel_GetBES_flag() error");
  return Shared(roots, [mask](const s_NOD* root) { return root->flags & mask; }).value_or(MIXED);
}

void P::ComSel_ChangeBesFlags(u32 flags, u32 mask) {
  // Keeps the entity mark out of reach even with the default mask of all bits, since
  // AddStageCounts tells entities apart by it. For the other bits, old 1010 with flags 0101 and
  // mask 0011 becomes 1001.
  mask &= ~NF_ENTITY;
  ChangeAll(WholeEntities("c_ED_ent_list::ComSel_ChangeBesFlags() error"),
            [=](s_NOD* root) { root->flags = (root->flags & ~mask) | (flags & mask); });
}

void P::ComSel_SetPL_Script(const char* name) {
  // Acts on the first node only, and only if it is a player with data; otherwise nothing changes.
  const s_NOD* first = GetFirstNode();
  if (!first || first->kind != UDK_PLAYER || !first->data) return;
  auto& player = *static_cast<s_GAM_PlayerNod*>(first->data);
  const std::string text = name;  // may be the field itself
  // std::string::copy writes no end mark, so the zeros supply it and also wipe the rest of a
  // longer old name. Stopping one short of the array's size keeps the last zero; longer text is
  // cut.
  std::ranges::fill(player.script, 0);
  text.copy(player.script, sizeof player.script - 1);
  ED_scene.MarkChanged();
}

// ---- objects ----

float P::ComSel_GetLMDensity(u32 component) const {
  const auto get = [component](I3D_obj* obj) {
    // The property fills all three densities at once, so the buffer needs room for three whichever
    // one is wanted. A component of 3 or more reads as 0.
    float density[3];
    obj->Prop(I3D_PROP_GET_DENSITIES, density);
    return component < 3 ? density[component] : 0;
  };
  return Shared(Objects(), get, NEARLY).value_or(0);
}

u32 P::ComSel_GetObjLM_CastIntensity() const { return SharedProp(I3D_PROP_GET_CAST, 0u); }
float P::ComSel_GetObj_DirMult() const { return SharedProp(I3D_PROP_GET_DIRECTIONAL, MIXED_FACTOR); }
float P::ComSel_GetObj_AmbMult() const { return SharedProp(I3D_PROP_GET_AMBIENT, MIXED_FACTOR); }
// ~0u becomes -1 in the cast to i32.
i32 P::ComSel_GetObj_ReflType() const { return static_cast<i32>(SharedProp(I3D_PROP_GET_REFLECTION, ~0u)); }
i32 P::ComSel_GetObj_DBType() const { return static_cast<i32>(SharedProp(I3D_PROP_GET_DB_TYPE, ~0u)); }
i32 P::ComSel_GetObj_ReflID() const { return static_cast<i32>(SharedProp(I3D_PROP_GET_REFLECTION_ID, ~0u)); }

void P::ComSel_SetObjProp(u32 property, void* value) {
  ChangeAll(Objects(), [=](I3D_obj* obj) { obj->Prop(property, value); });
}

void P::ComSel_ChangeLMDensity(const float density[3]) {
  // Called once here, ahead of the loop, so that an unfitting entry is reported once and not three
  // times.
  ReportOtherKinds(__func__);
  for (u32 i = 0; i < 3; i++) {
    // A copy, because Prop takes a pointer to non-const. The three densities have consecutive
    // property numbers, one for each step of the loop.
    float value = density[i];
    ComSel_SetObjProp(I3D_PROP_SET_DENSITY_0 + i, &value);
  }
}

void P::ComSel_SetObjLM_CastIntensity(u32 value) { SetProp(__func__, I3D_PROP_GET_CAST, &value); }
void P::ComSel_SetObj_DirMult(float value) { SetProp(__func__, I3D_PROP_GET_DIRECTIONAL, &value); }
void P::ComSel_SetObj_AmbMult(float value) { SetProp(__func__, I3D_PROP_GET_AMBIENT, &value); }
void P::ComSel_SetObj_ReflType(i32 value) { SetProp(__func__, I3D_PROP_GET_REFLECTION, &value); }
void P::ComSel_SetObj_DBType(i32 value) { SetProp(__func__, I3D_PROP_GET_DB_TYPE, &value); }
void P::ComSel_SetObj_ReflID(i32 value) { SetProp(__func__, I3D_PROP_GET_REFLECTION_ID, &value); }

void P::ComSel_ChangeObjProp(u32 switches) {
  // Pairs each switch with its object flag. OS_SWITCH is missing because it is passed as a
  // property of the object, as 0 or 1.
  static constexpr struct {
    u32 of_switches, flag;
    bool for_levels;  // the lower levels of detail follow
  } BITS[] = {{OS_LIGHTMAPS, I3D_OBJ_LIGHTMAPS, true},
              {OS_NO_LIGHTING, I3D_OBJ_NO_LIGHTING, true},
              {OS_VERTEX_COLOURS, I3D_OBJ_VERTEX_COLOURS, true},
              {OS_SHADOW, I3D_OBJ_SHADOW, false},
              {OS_DYNAMIC, I3D_OBJ_DYNAMIC, false},
              {OS_MAP_SHADOW, I3D_OBJ_MAP_SHADOW, false},
              {OS_ONLY_LIGHTMAPS, I3D_OBJ_ONLY_LIGHTMAPS, false},
              {OS_APPLY_SHADOW_MAP, I3D_OBJ_APPLY_SHADOW_MAP, false}};
  u32 no_smoothing = (switches & OS_SWITCH) != 0;
  for (const s_ED_SelItem& entry : entries) {
    if (!entry.nod) COM_message("c_ED_ent_list::ComSel_ChangeObjProp failed");
    if (I3D_obj* const obj = entry.Node()->obj) obj->Prop(I3D_PROP_SET_SWITCH, &no_smoothing);
    ED_NOD_ForTree(entry.nod, [&](s_NOD* nod) {
      if (!nod->obj) return;
      // Works on a copy that starts with the present flags, so flags outside the table survive and
      // the object gets its new set in one call.
      u32 flags = nod->obj->flags;
      // The selected node takes all eight bits, level-of-detail members below it only the three
      // marked ones, other objects none. With switches = 3 (OS_LIGHTMAPS and OS_SHADOW) the node
      // gets those two on and the other six off; a member gets lightmaps on, the other two marked
      // bits off, and keeps its shadow flag.
      for (const auto& bit : BITS)
        if (nod == entry.nod || (bit.for_levels && nod->obj->kind == I3D_OBJ_MEMBER))
          SetBits(&flags, bit.flag, switches & bit.of_switches);
      ED_NOD_SetObjectFlags(nod, flags);
    });
  }
  // The loop does not go through ChangeAll, so the scene has to be marked here.
  if (!entries.empty()) ED_scene.MarkChanged();
}

void P::ComSel_SetLodDist(u32 index, float squared_distance) {
  // Objects without levels, or with too few for `index`, are skipped. The distance arrives squared
  // already, unlike in ComSel_SetClipDist, and is stored as it is.
  ChangeAll(Objects(), [=](I3D_obj* obj) {
    if (obj->lod && index < obj->lod->count) obj->lod->dist2[index] = squared_distance;
  });
}

// ---- events ----

i32 P::ComSel_GetEvent_Sound() const { return Shared(Events(), &s_BES_Event::sound).value_or(-1); }
i32 P::ComSel_GetEvent_Teff() const { return Shared(Events(), &s_BES_Event::teff).value_or(-1); }
i32 P::ComSel_GetEvent_Param() const { return Shared(Events(), &s_BES_Event::param).value_or(-1); }
i32 P::ComSel_GetEvent_Impulse() const {
  return static_cast<i32>(Shared(Events(), &s_BES_Event::impulse).value_or(~0u));
}
float P::ComSel_GetEvent_Value1() const {
  // Pauses within 0.01 of the first one count as equal, and the first one's is shown.
  return Shared(Events(), &s_BES_Event::least_pause, NEARLY).value_or(MIXED_FACTOR);
}
float P::ComSel_GetEvent_Value2() const {
  return Shared(Events(), &s_BES_Event::more_pause, NEARLY).value_or(MIXED_FACTOR);
}

void P::ComSel_SetEvent_Sound(i32 sound) {
  // `playing` is zeroed along with the change, also when the same sound is set again, so nothing
  // from the former sound carries over.
  ChangeAll(Events(), [sound](s_BES_Event* event) {
    event->sound = sound;
    event->playing = 0;
  });
}
void P::ComSel_SetEvent_Teff(i32 value) { SetAll(Events(), &s_BES_Event::teff, value); }
void P::ComSel_SetEvent_Param(i32 value) { SetAll(Events(), &s_BES_Event::param, value); }
void P::ComSel_SetEvent_Impulse(u32 value) { SetAll(Events(), &s_BES_Event::impulse, value); }
void P::ComSel_SetEvent_Value1(float value) { SetAll(Events(), &s_BES_Event::least_pause, value); }
void P::ComSel_SetEvent_Value2(float value) { SetAll(Events(), &s_BES_Event::more_pause, value); }

// ---- waypoints ----

u32 P::ComSel_GetWP_Flags() const { return Shared(Waypoints(), &COM_WP_GetFlags).value_or(0); }
float P::ComSel_GetWP_Radius() const { return Shared(Waypoints(), &COM_WP_GetRadius).value_or(0); }
void P::ComSel_SetWP_Flags(u32 flags) {
  ChangeAll(Waypoints(), [flags](u32 id) { COM_WP_SetFlags(id, flags); });
}
void P::ComSel_SetWP_Radius(float radius) {
  ChangeAll(Waypoints(), [radius](u32 id) { COM_WP_SetRadius(id, radius); });
}

// ---- fauna ----

using F = s_GAM_FaunaNod;

bool P::ComSel_GetFaunaTypes(u32* all, u32* some) {
  // All ones is the neutral start for the AND below; without fauna it must be 0, or every type
  // would seem to be shared.
  u32 every = Fauna().empty() ? 0 : ~0u, any = 0;
  for (F* fauna : Fauna()) {
    every &= fauna->types;
    any |= fauna->types;
    // A reading call that also writes, which is why it is not const. Adding or removing types
    // leaves `unused_ranges` as it was until this runs again; the scene is not marked for it.
    fauna->unused_ranges = UnusedRanges(fauna->types);
  }
  *all = every;
  // Types that some but not all of the animals have: 011 and 110 give `all` = 010 and `some` =
  // 101.
  if (some) *some = any & ~every;
  return true;
}

bool P::ComSel_GetFauna_Radius(float* out) const { return SharedOfFauna(&F::radius, out); }
bool P::ComSel_GetFauna_Count(i32* out) const { return SharedOfFauna(&F::count, out); }
bool P::ComSel_GetFauna_Hemisphere(u8* out) const { return SharedOfFauna(&F::hemisphere, out); }
bool P::ComSel_GetFauna_Colliding(u8* out) const { return SharedOfFauna(&F::colliding, out); }
bool P::ComSel_GetFauna_MaxHeight(float* out) const { return SharedOfFauna(&F::max_height, out); }
bool P::ComSel_GetFauna_PredatorRadius(float* out) const { return SharedOfFauna(&F::predator_radius, out); }
bool P::ComSel_GetFauna_ShootRadius(float* out) const { return SharedOfFauna(&F::shoot_radius, out); }
bool P::ComSel_GetFauna_AlertRadiusKoef(float* out) const { return SharedOfFauna(&F::alert_radius_factor, out); }
bool P::ComSel_GetFauna_RespawnTime(float* out) const { return SharedOfFauna(&F::respawn_time, out); }
bool P::ComSel_GetFauna_AiMakesAlert(u8* out) const { return SharedOfFauna(&F::ai_makes_alert, out); }

void P::ComSel_AddFaunaTypes(u32 types) {
  ChangeAll(Fauna(), [types](F* fauna) { fauna->types |= types; });
}
void P::ComSel_RemoveFaunaTypes(u32 types) {
  ChangeAll(Fauna(), [types](F* fauna) { fauna->types &= ~types; });
}

// Values out of range are dropped without a message and without marking the scene. NaN fails this
// comparison too, and the one in SetNotNegative, which differs only in letting 0 through.
static void SetPositive(float F::*member, float value) {
  if (value > 0) SetAll(Fauna(), member, value);
}
static void SetNotNegative(float F::*member, float value) {
  if (value >= 0) SetAll(Fauna(), member, value);
}
void P::ComSel_SetFauna_Radius(float value) { SetPositive(&F::radius, value); }
void P::ComSel_SetFauna_PredatorRadius(float value) { SetPositive(&F::predator_radius, value); }
void P::ComSel_SetFauna_ShootRadius(float value) { SetPositive(&F::shoot_radius, value); }
void P::ComSel_SetFauna_MaxHeight(float value) { SetNotNegative(&F::max_height, value); }
void P::ComSel_SetFauna_AlertRadiusKoef(float value) { SetNotNegative(&F::alert_radius_factor, value); }
void P::ComSel_SetFauna_RespawnTime(float value) { SetNotNegative(&F::respawn_time, value); }
void P::ComSel_SetFauna_Hemisphere(u8 on) { SetAll(Fauna(), &F::hemisphere, on); }
void P::ComSel_SetFauna_Colliding(u8 on) { SetAll(Fauna(), &F::colliding, on); }
void P::ComSel_SetFauna_AiMakesAlert(u8 on) { SetAll(Fauna(), &F::ai_makes_alert, on); }
void P::ComSel_SetFauna_Count(i32 count) {
  // The test comes before the cast, since -1 would turn into 4294967295.
  if (count > 0) SetAll(Fauna(), &F::count, static_cast<u32>(count));
}

// ---- lights ----

float P::ComSel_GetLight_ColorR() const { return Shared(Lights(), &LIG_LIGHT_GetColorR).value_or(-1); }
float P::ComSel_GetLight_ColorG() const { return Shared(Lights(), &LIG_LIGHT_GetColorG).value_or(-1); }
float P::ComSel_GetLight_ColorB() const { return Shared(Lights(), &LIG_LIGHT_GetColorB).value_or(-1); }
float P::ComSel_GetLight_Radius() const { return Shared(Lights(), &LIG_LIGHT_GetRadius).value_or(-1); }
float P::ComSel_GetLight_ConstF() const { return Shared(Lights(), &LIG_LIGHT_GetConstF).value_or(-1e20f); }
float P::ComSel_GetLight_LinearF() const { return Shared(Lights(), &LIG_LIGHT_GetLinearF).value_or(-1e20f); }
// 2 lies outside the range of a cosine, so it cannot be mistaken for a real angle; -1 could be.
float P::ComSel_GetLight_CosTheta() const { return Shared(Lights(), &LIG_LIGHT_GetCosTheta).value_or(2); }
float P::ComSel_GetLight_CosPhi() const { return Shared(Lights(), &LIG_LIGHT_GetCosPhi).value_or(2); }
i32 P::ComSel_GetLight_Flag10() const { return SharedLightFlag(0x10); }
i32 P::ComSel_GetLight_Flag20() const { return SharedLightFlag(0x20); }
i32 P::ComSel_GetLight_Flag40() const { return SharedLightFlag(0x40); }
float P::ComSel_GetLightDrvProp1() const { return OfLastLight(&I3D_Driver::LightProp1); }
u32 P::ComSel_GetLightDrvProp2() const { return OfLastLight(&I3D_Driver::LightProp2); }
float P::ComSel_GetLightDrvProp3() const { return OfLastLight(&I3D_Driver::LightProp3); }

void P::ComSel_SetLight_ColorR(float value) { SetLightColour(0, value); }
void P::ComSel_SetLight_ColorG(float value) { SetLightColour(1, value); }
void P::ComSel_SetLight_ColorB(float value) { SetLightColour(2, value); }
void P::ComSel_SetLight_Radius(float value) { SetOfLights(LIG_LIGHT_SetRadius, value); }
void P::ComSel_SetLight_ConstF(float value) { SetOfLights(LIG_LIGHT_SetConstF, value); }
void P::ComSel_SetLight_LinearF(float value) { SetOfLights(LIG_LIGHT_SetLinearF, value); }
void P::ComSel_SetLight_CosTheta(float value) { SetOfLights(LIG_LIGHT_SetCosTheta, value); }
void P::ComSel_SetLight_CosPhi(float value) { SetOfLights(LIG_LIGHT_SetCosPhi, value); }
void P::ComSel_SetLightFlags(u32 bits) {
  ChangeAll(Lights(), [bits](s_lig_light* light) { light->flags |= bits; });
}
void P::ComSel_ClearLightFlags(u32 bits) {
  ChangeAll(Lights(), [bits](s_lig_light* light) { light->flags &= ~bits; });
}

void P::ComSel_SetLightLM(u32 changes) {
  // The shifts move the request bits onto the light flags: 1, 2, 4 by four and 8, 0x10, 0x20 by
  // one both land on 0x10, 0x20, 0x40. Changes of 0x21 set 0x10 and clear 0x40. A flag named in
  // neither group stays as it is, and one named in both ends up cleared, because clearing runs
  // second.
  ComSel_SetLightFlags((changes & (LLM_SET_10 | LLM_SET_20 | LLM_SET_40)) << 4);
  ComSel_ClearLightFlags((changes & (LLM_CLEAR_10 | LLM_CLEAR_20 | LLM_CLEAR_40)) << 1);
}

void P::ComSel_SetLightDrvProp1(float value) {
  // These three values are set and read through the driver, which is given the light, and not
  // through the light's own functions.
  ChangeAll(Lights(), [value](s_lig_light* light) { I3D_driver->SetLightProp1(light, value); });
}
void P::ComSel_SetLightDrvProp2(u32 value) {
  ChangeAll(Lights(), [value](s_lig_light* light) { I3D_driver->SetLightProp2(light, value); });
}
void P::ComSel_SetLightDrvProp3(float value) {
  ChangeAll(Lights(), [value](s_lig_light* light) { I3D_driver->SetLightProp3(light, value); });
}

// ---- portals ----

float P::ComSel_GetPortal_ClosingDist() const { return Shared(Portals(), &s_BES_Portal::closing).value_or(-1); }
float P::ComSel_GetPortal_ItemsClosingDist() const {
  return Shared(Portals(), &s_BES_Portal::items_closing).value_or(-1);
}
float P::ComSel_GetPortal_StartFadingDist() const {
  return Shared(Portals(), &s_BES_Portal::start_fading).value_or(-1);
}
float P::ComSel_GetPortal_Dist4() const { return Shared(Portals(), &s_BES_Portal::dist4).value_or(-1); }
bool P::ComSel_GetPortal_ColorR(u8* out) const { return SharedOfPortals(&s_BES_Portal::r, out); }
bool P::ComSel_GetPortal_ColorG(u8* out) const { return SharedOfPortals(&s_BES_Portal::g, out); }
bool P::ComSel_GetPortal_ColorB(u8* out) const { return SharedOfPortals(&s_BES_Portal::b, out); }
bool P::ComSel_GetPortal_CloseState(u8* out) const {
  // Answers 1 for closed. The setter takes the same coding, so a value read here can be passed
  // back.
  return SharedOfPortals([](const s_BES_Portal* p) { return !(p->flags & PF_OPEN); }, out);
}
bool P::ComSel_GetPortal_DrawState(u8* out) const {
  return SharedOfPortals([](const s_BES_Portal* p) { return !(p->flags & PF_NOT_DRAWN); }, out);
}

void P::ComSel_SetPortal_ClosingDist(float value) {
  // Does not touch the two distances that are capped by this one, so when several are changed,
  // this one goes first.
  ChangePortals([=](s_BES_Portal& p) { p.closing = value; });
}
void P::ComSel_SetPortal_ItemsClosingDist(float value) {
  // Capped by each portal's own closing distance: 20 set on portals closing at 10 and 30 is stored
  // as 10 and 20. The start of fading follows the same rule.
  ChangePortals([=](s_BES_Portal& p) { p.items_closing = std::min(p.closing, value); });
}
void P::ComSel_SetPortal_StartFadingDist(float value) {
  ChangePortals([=](s_BES_Portal& p) { p.start_fading = std::min(p.closing, value); });
}
void P::ComSel_SetPortal_Dist4(float value) {
  ChangePortals([=](s_BES_Portal& p) { p.dist4 = value; });
}
void P::ComSel_SetPortal_ColorR(u8 value) {
  ChangePortals([=](s_BES_Portal& p) { p.r = value; });
}
void P::ComSel_SetPortal_ColorG(u8 value) {
  ChangePortals([=](s_BES_Portal& p) { p.g = value; });
}
void P::ComSel_SetPortal_ColorB(u8 value) {
  ChangePortals([=](s_BES_Portal& p) { p.b = value; });
}
void P::ComSel_SetPortal_CloseState(u32 state) {
  // Only 1 closes; any other number opens.
  ChangePortals([=](s_BES_Portal& p) { SetBits(&p.flags, PF_OPEN, state != 1); });
}
void P::ComSel_SetPortal_DrawState(u32 state) {
  // The flag has the opposite sense to the argument: 1 clears it and the portal is drawn, any
  // other number sets it.
  ChangePortals([=](s_BES_Portal& p) { SetBits(&p.flags, PF_NOT_DRAWN, state != 1); });
}

// Properties of events, waypoints, fauna and AI polygons.
#include <algorithm>

#include "engine/core/text_helpers.h"
#include "engine/scene/waypoints.h"
#include "engine/sound/sounds.h"
#include "game/core/level_folder.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor_tools/properties/choosers.h"
#include "game/editor_tools/properties/controls.h"
#include "game/scene/ai_array_nodes.h"
#include "game/scene/node_kinds.h"

namespace prop {

namespace {

using S = c_ED_SelectionProperties;

// Has no value and no command of its own. The last radio button uses it: ImpulseRadio can put the
// mark there, but the user can't choose it.
s_Control Disabled(int id) {
  return s_Control{id}.EnabledIf([] { return false; });
}

// ---- events ----

enum : int { RADIO_BY_ITSELF = 1067, RADIO_ON_IMPULSE = 1068, RADIO_LAST = 1069, EDIT_PATH = 4521 };

// Either button redraws the mark of the whole group of three, while a click writes only 0 (by
// itself) or 1 (on impulse).
s_Control ImpulseRadio(int id) {
  return {.id = id,
          .value = [] { return std::to_string(ED_selection.ComSel_GetEvent_Impulse()); },
          .show =
              [](const std::string&) {
                // Impulses 0, 1 and 2 give the ids 1067, 1068 and 1069. Anything lower becomes
                // 1066 and anything higher 1070, both outside the group, so no button is marked
                // for them.
                const i32 impulse = std::clamp(ED_selection.ComSel_GetEvent_Impulse(), -1, 3);
                CheckRadioButton(page.window, RADIO_BY_ITSELF, RADIO_LAST, RADIO_BY_ITSELF + impulse);
              },
          .command = [id](u32) { ED_selection.ComSel_SetEvent_Impulse(id == RADIO_ON_IMPULSE); }};
}

void ChooseEffect() {
  if (const std::optional<u32> effect = ED_PROPTAB_ChooseTextEffect())
    ED_selection.ComSel_SetEvent_Teff(static_cast<i32>(*effect));
}

// A sound whose information can't be had counts as not looped.
bool IsLooped(i32 sound) {
  s_SNDS_SoundInfo info{};
  return SNDS_GetSoundInfo(static_cast<u32>(sound), &info) && info.loop == 1;
}

// A loop plays without pauses; what replaces one, and the first sound of an event, gets the usual pauses.
void SetSound(i32 sound) {
  const i32 before = ED_selection.ComSel_GetEvent_Sound();
  // Choosing the same sound again must not stop playback or reset pauses that were set by hand.
  if (sound == before) return;
  SNDS_StopAllSounds();
  ED_selection.ComSel_SetEvent_Sound(sound);
  // The first sound of an event means that there was no sound before and both pauses add up to 0.
  // Pauses entered before the sound was chosen therefore survive.
  const bool is_first = !before && ED_selection.ComSel_GetEvent_Value1() + ED_selection.ComSel_GetEvent_Value2() == 0;
  // An ordinary sound replacing another ordinary one keeps the event's pauses. Going from a loop
  // to an ordinary sound gives 5 and 10, and going to a loop gives 0.01 and 0.
  if (!is_first && !IsLooped(sound) && !IsLooped(before)) return;
  ED_selection.ComSel_SetEvent_Value1(IsLooped(sound) ? 0.01f : 5);
  ED_selection.ComSel_SetEvent_Value2(IsLooped(sound) ? 0 : 10);
}

void ChooseSound() {
  const std::optional<s_ED_NumberedName> sound = ED_PROPTAB_ChooseSoundGroup();
  if (!sound) return;
  // The sound is set before the entity is renamed. SetSound is the same setter that the number
  // field uses, so the pauses follow here too.
  SetSound(sound->id);
  if (!sound->name.empty()) RenameFirstEntity(sound->name);
}

void SetPath(const std::string& path) {
  // Works on each event of the selection. Those that already have this path are skipped, so their
  // hook isn't called for nothing.
  for (s_NOD* nod : Nodes()) {
    auto& event = DataOf<s_BES_Event>(nod);
    if (COM_TXT_strings_same(event.path.c_str(), path.c_str())) continue;
    // The hook gets the event while it still holds the old path, so it must run before the
    // assignment.
    BES_Hook(nod, UD_FREE_PATH, &event);
    event.path = path;
  }
}

void ChoosePath() {
  const std::string folder = GAM_GetLevelSubDir();
  // The filter is a list of label and pattern pairs, each ended by a zero. The zero that closes
  // the literal ends the list, so the one written after the last pattern must stay.
  const std::string path = ED_ChooseOpenFile(
      {.filter = "Kestr-Engine-II Animation (*.anm)\0*.anm\0", .dir = folder.c_str(), .def_ext = "anm"});
  // The choice is entered into the path field, relative to the level's folder, and not handed to
  // SetPath directly. A cancelled dialog gives an empty path and leaves the field alone.
  if (!path.empty()) Type(EDIT_PATH, ED_PathBelow(path, folder));
}

// ---- waypoints ----

u32 WaypointFlags(const s_NOD* nod) { return COM_WP_GetFlags(static_cast<u32>(nod->value)); }

// Clears before it sets, so a bit named in both masks ends up set; the circle switch relies on
// this when it is turned on. Each waypoint keeps its own other flags.
void ChangeWaypointFlags(u32 clear, u32 set) {
  for (const s_NOD* nod : Nodes()) COM_WP_SetFlags(static_cast<u32>(nod->value), (WaypointFlags(nod) & ~clear) | set);
}

// Serves both as the state of the circle switch and as the condition that enables the radius
// field.
bool AllAreCircles() {
  return std::ranges::all_of(Nodes(), [](const s_NOD* nod) { return WaypointFlags(nod) & WPF_CIRCLE; });
}

i32 StanceOf(const s_NOD* nod) {
  // Crouch is tested first and so wins if both bits are set. The results are row numbers of the
  // stance combo and indexes into STANCES.
  return WaypointFlags(nod) & WPF_CROUCH_ONLY ? 1 : WaypointFlags(nod) & WPF_PRONE_ONLY ? 2 : 0;
}

std::optional<i32> CommonStance() {
  const i32 stance = StanceOf(First());
  // One waypoint that differs from the first is enough to leave the combo without a common row.
  return Unless(std::ranges::any_of(Nodes(), [&](const s_NOD* nod) { return StanceOf(nod) != stance; }), stance);
}

void SetStance(i32 row) {
  // Must stay in the order of the combo's rows and of StanceOf. Row 0 has no bit, so choosing it
  // only clears the two restrictions.
  static constexpr u32 STANCES[] = {0, WPF_CROUCH_ONLY, WPF_PRONE_ONLY};
  ChangeWaypointFlags(WPF_CROUCH_ONLY | WPF_PRONE_ONLY, STANCES[row]);
}

void SetWaypointRadius(float radius) {
  // Zero and negative radii are ignored and the old radius stays.
  if (radius > 0) ED_selection.ComSel_SetWP_Radius(radius);
}

// ---- fauna ----

constexpr int LIST_FAUNA = 1195;

std::vector<std::string> FaunaRows() {
  // Bit n in these masks stands for entry n of GAM_FAUNA_NAMES, here and in RemoveMarkedFauna.
  u32 all = 0, some = 0;
  ED_selection.ComSel_GetFaunaTypes(&all, &some);
  std::vector<std::string> rows;
  // Common types come first with their plain names, then partly used ones between asterisks. With
  // all = 1 and some = 4 the rows are the name of entry 0 and the starred name of entry 2.
  for (const bool common : {true, false})
    for (size_t bit = 0; bit < std::size(GAM_FAUNA_NAMES); bit++)
      if ((common ? all : some) >> bit & 1) rows.push_back(FMT_Text(common ? "%s" : "*%s*", GAM_FAUNA_NAMES[bit]));
  return rows;
}

void AddFauna() {
  // An answer of 0 means that no type was chosen, and nothing is added.
  if (const u32 types = ED_AskFaunaTypes(page.window)) ED_selection.ComSel_AddFaunaTypes(types);
}

void RemoveMarkedFauna() {
  // Rows are traced back to their type by looking for the name inside the row, because the name
  // may stand between asterisks.
  for (const std::string& row : MarkedRows(LIST_FAUNA))
    for (size_t bit = 0; bit < std::size(GAM_FAUNA_NAMES); bit++)
      if (row.find(GAM_FAUNA_NAMES[bit]) != row.npos) ED_selection.ComSel_RemoveFaunaTypes(1u << bit);
}

// The result is a condition that asks the selection anew at each call, so it follows types being
// added or removed. One shared type out of the mask is enough; types that only some of the fauna
// have don't count.
std::function<bool()> UsedBy(u32 types) {
  return [types] {
    u32 all = 0;
    ED_selection.ComSel_GetFaunaTypes(&all, nullptr);
    return (all & types) != 0;
  };
}

s_Control FaunaValue(int id, u32 types, bool (S::*get)(float*) const, void (S::*set)(float)) {
  return Real(id, "%f", Agreed<float>(get), Setter(set)).EnabledIf(UsedBy(types));
}

// When the selected fauna disagree the box is shown unchecked, unlike FaunaValue, which passes the
// missing agreement on to its field.
s_Control FaunaSwitch(int id, u32 types, bool (S::*get)(u8*) const, void (S::*set)(u8)) {
  return Check(
             id, [get] { return Agreed<bool>(get)().value_or(false); }, Setter(set))
      .EnabledIf(UsedBy(types));
}

// ---- AI polygons: one switch for walkable ones, another for holes ----

s_Control PolygonSwitch(int id, bool for_holes, u32 flag) {
  // The null test has to come first, because the polygon's kind is read right after it. Both the
  // reading and the setter call this before they touch the polygon's flags.
  const auto applies = [for_holes] {
    return ED_AIARRAY_GetPoly(First()) && (ED_AIARRAY_GetPoly(First())->kind == AIA_HOLE) == for_holes;
  };
  // Changes the first polygon alone and leaves its other flags as they were.
  const auto set = [=](bool on) {
    if (applies()) ED_AIARRAY_GetPoly(First())->flags = WithBits(ED_AIARRAY_GetPoly(First())->flags, flag, on);
  };
  return Check(
             id, [=] { return applies() && ED_AIARRAY_GetPoly(First())->flags & flag; }, set)
      .EnabledIf(applies);
}

}  // namespace

t_Controls MarkerControls() {
  return {
      Whole(1099, NotNegative(&S::ComSel_GetEvent_Teff), Setter(&S::ComSel_SetEvent_Teff)),
      Whole(1101, NotNegative(&S::ComSel_GetEvent_Param), Setter(&S::ComSel_SetEvent_Param)),
      Button(1253, ChooseEffect),
      ImpulseRadio(RADIO_BY_ITSELF),
      ImpulseRadio(RADIO_ON_IMPULSE),
      Disabled(RADIO_LAST),
      Whole(1097, NotNegative(&S::ComSel_GetEvent_Sound), SetSound),
      Button(1257, ChooseSound),
      Real(1103, "%2.2f", NotNegative(&S::ComSel_GetEvent_Value1), Setter(&S::ComSel_SetEvent_Value1)),
      Real(1106, "%2.2f", NotNegative(&S::ComSel_GetEvent_Value2), Setter(&S::ComSel_SetEvent_Value2)),
      Edit(
          EDIT_PATH, [] { return DataOf<s_BES_Event>(First()).path; }, SetPath)
          .Live(),
      Button(4522, ChoosePath),

      Check(1065, AllAreCircles, [](bool on) { ChangeWaypointFlags(WPF_CIRCLE, on ? u32{WPF_CIRCLE} : 0); }),
      Real(1122, "%2.2f", NotNegative(&S::ComSel_GetWP_Radius), SetWaypointRadius).Live().EnabledIf(AllAreCircles),
      Combo(1138, Names({"All types", "Crouch only", "Prone only"}), CommonStance, SetStance),

      List(LIST_FAUNA, FaunaRows),
      Button(1040, AddFauna),
      Button(1041, RemoveMarkedFauna),
      Whole(1197, Agreed<i32>(&S::ComSel_GetFauna_Count), Setter(&S::ComSel_SetFauna_Count))
          .EnabledIf(UsedBy(FAUNA_INSECTS | FAUNA_WALKERS | FAUNA_BIRDS)),
      FaunaValue(1196, FAUNA_INSECTS | FAUNA_WALKERS | FAUNA_BIRDS, &S::ComSel_GetFauna_Radius,
                 &S::ComSel_SetFauna_Radius),
      FaunaValue(1232, FAUNA_INSECTS, &S::ComSel_GetFauna_MaxHeight, &S::ComSel_SetFauna_MaxHeight),
      FaunaValue(1219, FAUNA_WALKERS | FAUNA_BIRDS, &S::ComSel_GetFauna_PredatorRadius,
                 &S::ComSel_SetFauna_PredatorRadius),
      FaunaValue(1221, FAUNA_WALKERS | FAUNA_BIRDS, &S::ComSel_GetFauna_ShootRadius, &S::ComSel_SetFauna_ShootRadius),
      FaunaValue(1201, FAUNA_WALKERS, &S::ComSel_GetFauna_AlertRadiusKoef, &S::ComSel_SetFauna_AlertRadiusKoef),
      FaunaValue(1223, FAUNA_BIRDS, &S::ComSel_GetFauna_RespawnTime, &S::ComSel_SetFauna_RespawnTime),
      FaunaSwitch(9050, FAUNA_INSECTS, &S::ComSel_GetFauna_Hemisphere, &S::ComSel_SetFauna_Hemisphere),
      FaunaSwitch(1200, FAUNA_FLIES, &S::ComSel_GetFauna_Colliding, &S::ComSel_SetFauna_Colliding),
      FaunaSwitch(1231, FAUNA_BIRDS, &S::ComSel_GetFauna_AiMakesAlert, &S::ComSel_SetFauna_AiMakesAlert),

      PolygonSwitch(1243, false, AIA_POLY_DOWNHILL_ONLY),
      PolygonSwitch(1245, true, AIA_POLY_BLOCKER),
  };
}

}  // namespace prop

// Properties of special objects. The page shows the first one's; a change goes to all.
#include <algorithm>
#include <utility>

#include "engine/core/messages.h"
#include "engine/desktop/controls.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/view/modes.h"
#include "game/editor_tools/properties/choosers.h"
#include "game/editor_tools/properties/controls.h"
#include "game/scene/special_objects.h"

namespace prop {

namespace {

using t_Record = s_ED_SpecialObjData;
// Leads from a record to a reference to one of its values, so that reading and writing can share
// one description of the field.
template <class T>
using t_Field = std::function<T&(t_Record&)>;

// The first node must have a record. ED_SNDSEC_PropsHandler sees to that before it places any of
// these controls.
t_Record& FirstRecord() { return *ED_SpecialObj_Get(First()); }

// Nodes without a record are passed over, so a mixed selection does no harm to the loops that
// write.
std::vector<t_Record*> Records() {
  std::vector<t_Record*> records;
  for (const s_NOD* nod : Nodes())
    if (t_Record* record = ED_SpecialObj_Get(nod)) records.push_back(record);
  return records;
}

template <class T>
t_Field<T> Of(T s_ED_SoundSectorData::*field) {
  // The three overloads let the controls name a member of the sector part, of the portal part or
  // of the record itself in the same way.
  return [field](t_Record& record) -> T& { return record.sector.*field; };
}
template <class T>
t_Field<T> Of(T s_ED_SoundPortalData::*field) {
  return [field](t_Record& record) -> T& { return record.portal.*field; };
}
template <class T>
t_Field<T> Of(T t_Record::*field) {
  return field;
}

template <class T>
auto Get(t_Field<T> field) {
  // Returns a copy of the first record's value; differences within the selection do not show.
  return [field] { return field(FirstRecord()); };
}

template <class T>
auto Set(t_Field<T> field) {
  // The cast makes 1 or 0 of a tick for a u32 field, and keeps only the low eight bits of a number
  // meant for a u8.
  return [field](auto value) {
    for (t_Record* record : Records()) field(*record) = static_cast<T>(value);
  };
}

// Sets a value that presets set, too: once changed by hand, the record no longer follows its preset.
template <class T>
auto Override(t_Field<T> field) {
  return [field](auto value) {
    for (t_Record* record : Records()) {
      // An unchanged value must not cost the record its preset: with 2.5 stored, 2.50 is skipped,
      // whereas 2.6 is written and clears the preset. Whole numbers differ by at least 1, so each
      // real change of theirs counts.
      if (std::fabs(static_cast<double>(field(*record)) - static_cast<double>(value)) <= 0.001) continue;
      field(*record) = static_cast<T>(value);
      // Both parts are cleared without asking for the type, since the field does not tell which
      // part it lies in.
      record->sector.preset_id = record->portal.preset_id = 0;
    }
  };
}

s_Control Switch(int id, t_Field<u32> field) {
  return Check(
      id, [field] { return field(FirstRecord()) != 0; }, Set(field));
}

// Offers the groups of a file; the field holds the ID of one.
s_Control GroupCombo(int id, const char* file, t_Field<i32> field, std::function<void(i32)> set) {
  // `set` is separate from `field` because choosing a group may do more than store its ID: a
  // preset also brings its values along.
  const auto fill = [=](s_WND* combo) {
    ShowRows(combo, ED_SNDSEC_ListGroups(file), std::nullopt);
    // The row is found by ID, not taken from a stored number. If the file has no such group, no
    // row is selected here.
    if (int row = 0; ED_SNDSEC_SelectGroupById(field(FirstRecord()), combo, file, &row)) LST_SetSel(combo, row);
  };
  const auto read = [=](s_WND* combo) {
    // Nothing is set unless the chosen row leads to a group ID.
    if (i32 group = 0; ED_SNDSEC_GetChosenGroupId(LST_Sel(combo), combo, file, &group)) set(group);
  };
  // The ID as text is the control's value, by which the page notices that what it shows is out of
  // date.
  return Choice(
      id, [field] { return std::to_string(field(FirstRecord())); }, fill, read);
}

// ---- expected dangers ----

// The new shape takes the place of the old one.
void SetDangerShape(t_Record* record, const s_ED_DangerArea& area, bool box) {
  // Has to be found before the flags change, as they decide which shape is looked up.
  const s_NOD* const from = ED_SpecialObj_FindShape(record->nod, area.Shape(record->shape_flags));
  // Clearing both bits first leaves exactly one of them set. The bits of the other danger area in
  // the same word are not touched.
  record->shape_flags &= ~(area.box_flag | area.sphere_flag);
  record->shape_flags |= box ? area.box_flag : area.sphere_flag;
  s_NOD* const to = ED_SpecialObj_FindShape(record->nod, area.Shape(record->shape_flags));
  ED_SpecialObj_ShowDangerShapes(record->nod, true);
  // If the shape was already the chosen one, going on would even out its scale for no reason.
  // Shapes without a transform have nothing to copy from or to.
  if (from == to || !from || !to || !from->pos || !from->pos->transform || !to->pos || !to->pos->transform) return;
  const s_POS_Transform& old = *from->pos->transform;
  // A sphere has one size, so the largest axis counts: a box scaled 1, 3, 2 gives a sphere of 3.
  // Changing back gives a box of 3, 3, 3; the old proportions are lost.
  const float size = std::max({old.scale.x, old.scale.y, old.scale.z});
  to->pos->SetPos(old.position);
  to->pos->SetRot(old.rotation);
  to->pos->SetScale(size, size, size);
}

s_Control DangerShape(int id, const s_ED_DangerArea& area) {
  // False is row 0, the box, and true is row 1, the sphere. The area is captured by reference and
  // must outlive the control.
  const auto get = [&area] { return !(FirstRecord().shape_flags & area.box_flag); };
  return Combo(id, Names({"Bounding Box", "Bounding Sphere"}), get, [&area](i32 row) {
    for (t_Record* record : Records()) SetDangerShape(record, area, row == 0);
  });
}

// ---- sound sectors, includers and portals ----

using Sector = s_ED_SoundSectorData;
using Portal = s_ED_SoundPortalData;

bool IsSector() { return FirstRecord().type == ED_SOT_SOUND_SECTOR; }

// Returns entity numbers, starting from 1. A null parent means the whole scene; otherwise only
// direct children of that node count.
std::vector<u32> EntitiesOfType(u32 type, const s_NOD* parent = nullptr) {
  std::vector<u32> entities;
  for (u32 i = 1; i < ED_ent_list.ent.size(); i++)
    if (const s_NOD* nod = ED_ent_list.GetNod(i); ED_SpecialObj_GetOwn(nod, type) && (!parent || nod->parent == parent))
      entities.push_back(i);
  return entities;
}

// Lists the entities of that type in the sector that the first entry belongs to.
std::vector<u32> Siblings(u32 type) {
  const s_NOD* const sector = FirstRecord().nod->parent;
  // If the parent is no sound sector, the result is empty. A null parent must not reach
  // EntitiesOfType, where it would stand for the whole scene.
  return ED_SpecialObj_GetOwn(sector, ED_SOT_SOUND_SECTOR) ? EntitiesOfType(type, sector) : std::vector<u32>();
}

std::string SectorCounts() {
  // The page serves includers as well, and for them it counts those in the same sector. For a
  // sector, "2/5" means two portals directly below it and five sectors in the scene.
  if (!IsSector()) return FMT_Text("Num. includers: %d", Siblings(ED_SOT_SOUND_INCLUDER).size());
  return FMT_Text("Num. portals/sectors: %d/%d", EntitiesOfType(ED_SOT_SOUND_PORTAL, FirstRecord().nod).size(),
                  EntitiesOfType(ED_SOT_SOUND_SECTOR).size());
}

std::string PortalCounts() {
  return FMT_Text("Num. portals (Sector/Total): %d/%d", Siblings(ED_SOT_SOUND_PORTAL).size(),
                  EntitiesOfType(ED_SOT_SOUND_PORTAL).size());
}

// Includers share the sectors' page but lack some of its values.
template <class T>
auto SetInSectors(T Sector::*field) {
  return [field](auto value) {
    // Unlike Override, this leaves the preset alone, so a record still follows it after such a
    // change.
    for (t_Record* record : Records())
      if (record->type == ED_SOT_SOUND_SECTOR) record->sector.*field = static_cast<T>(value);
  };
}

s_Control SectorChoice(int id, const char* file, i32 Sector::*field) {
  return GroupCombo(id, file, Of(field), Override(Of(field)));
}

void SetSectorPreset(i32 preset) {
  for (t_Record* record : Records()) {
    record->sector.preset_id = preset;
    // Choosing no preset clears only the ID and keeps the values that the record has. The flag
    // tells the reader whether the record is a sector or an includer.
    if (preset) ED_SNDSEC_ReadPreset(&record->sector, record->type == ED_SOT_SOUND_SECTOR);
  }
}

void SetPortalPreset(i32 preset) {
  // Read only when the ID changes. Override sets it to 0, so choosing preset 4 again after a
  // change by hand goes from 0 to 4 and restores its values, while 4 to 4 does nothing.
  for (t_Record* record : Records())
    if (std::exchange(record->portal.preset_id, preset) != preset && preset) ED_SNDSEC_ReadPreset(&record->portal);
}

void SelectTwin(bool instead) {
  const s_NOD* const twin = ED_SNDSEC_FindTwinPortal(FirstRecord().nod);
  if (!twin) return;
  // Here the twin joins the selection; below, it takes the place of the first entry.
  if (!instead) return ED_selection.Select({twin->entity, nullptr});
  // Stays alive to the end of the function and so spans both the deselecting and the selecting.
  const s_ED_Unrecorded unrecorded;
  ED_selection.Deselect(ED_selection.entries.front());
  ED_selection.Select({twin->entity, nullptr});
}

void SelectPortalsOfSector() {
  // Must be gathered before the selection is dropped, because Siblings starts from the first
  // selected node. That portal is among the result, being a child of the same sector.
  const std::vector<u32> portals = Siblings(ED_SOT_SOUND_PORTAL);
  ED_selection.DeselectAll();
  for (u32 portal : portals) ED_selection.Select({portal, nullptr});
}

// ---- rain ----

constexpr s_OPENFILE RAIN_FILES = {.filter = "Rain data file (*.rin)\0*.rin\0", .dir = "Levels", .def_ext = "rin"};

// A short file leaves what it does not reach.
void ImportRain() {
  const std::string path = ED_ChooseOpenFile(RAIN_FILES);
  std::vector<u8> bytes;
  // A cancel or a failed read leaves before any record is touched.
  if (path.empty() || !FS_ReadAll(path.c_str(), &bytes)) return;
  for (t_Record* record : Records()) {
    // Every record reads the file from its start.
    s_ByteReader in(bytes);
    const auto read = [&](auto& field) {
      if (in.Left() >= sizeof field) return in.Value(field);
      // Keeps the place in step with the layout: of a file of 10 bytes two floats are read, and
      // the 2 bytes left over are not meant to end up in the one-byte colour parts.
      in.Skip(sizeof field);
    };
    std::ranges::for_each(record->rain.values, read);
    std::ranges::for_each(record->rain.colour, read);
  }
  ED_scene.MarkChanged();
}

void ExportRain() {
  // The file holds the rain of one record, so it would be unclear whose to write.
  if (!IsSingle()) return ED_ErrorBox(page.window, "ERROR: export is valid only for single selection.", "Rain export");
  const std::string path = ED_ChooseSaveFile(RAIN_FILES);
  if (path.empty()) return;
  s_ByteWriter out;
  LayoutRain(out, FirstRecord().rain);
  if (!fwriteall_safe(path.c_str(), out.bytes.data(), out.bytes.size())) COM_message("Cannot save %s", path);
}

void AddRainControls(t_Controls* controls) {
  constexpr int FIRST_VALUE = 2240, SECOND_VALUE = 2256, RED = 2264;
  for (int i = 0; i < 9; i++) {
    const t_Field<float> value = [i](t_Record& record) -> float& { return record.rain.values[i]; };
    // The IDs have a gap after the first: value 0 is 2240, value 1 is 2256 and value 8 is 2263,
    // just before the colour parts begin at 2264.
    controls->push_back(Real(i ? SECOND_VALUE + i - 1 : FIRST_VALUE, "%.4f", Get(value), Set(value)).Live());
  }
  // The four parts take 2264 to 2267. The swatch below picks only the first three; the fourth can
  // only be typed.
  for (int i = 0; i < 4; i++) {
    const t_Field<u8> part = [i](t_Record& record) -> u8& { return record.rain.colour[i]; };
    controls->push_back(Whole(RED + i, Get(part), Set(part)).Live());
  }
  controls->push_back(Swatch(2241, [](const s_ED_PickControls& parts) {
    u8* const colour = FirstRecord().rain.colour;
    ED_PICK_Start(&colour[0], &colour[1], &colour[2], parts);
  }));
}

t_Controls SpecialControls() {
  // Asked anew whenever the rows are needed. An includer gets an empty list, as it has no such
  // value.
  const auto environments = [] { return IsSector() ? ED_SNDSEC_ListEnvironments() : t_Rows(); };
  t_Controls controls = {
      Switch(8055, Of(&t_Record::ai_flag)),
      DangerShape(1342, ED_danger_areas[0]),
      DangerShape(1343, ED_danger_areas[1]),

      GroupCombo(1409, ED_SECTOR_PRESETS_FILE, Of(&Sector::preset_id), SetSectorPreset),
      Combo(1410, environments, Get(Of(&Sector::eax_id)), SetInSectors(&Sector::eax_id)).EnabledIf(IsSector),
      SectorChoice(1411, ED_SECTOR_LOOPS_FILE, &Sector::loop_id),
      SectorChoice(1412, ED_SECTOR_SOUNDS_FILE, &Sector::calm_preset),
      SectorChoice(1414, ED_SECTOR_SOUNDS_FILE, &Sector::normal_preset),
      SectorChoice(1415, ED_SECTOR_SOUNDS_FILE, &Sector::alarm_preset),
      Check(
          3213, [] { return FirstRecord().sector.inside != 0; }, Override(Of(&Sector::inside))),
      Check(
          3728, [] { return FirstRecord().sector.sector_switch != 0; }, SetInSectors(&Sector::sector_switch))
          .EnabledIf(IsSector),
      Label(1431, SectorCounts),

      GroupCombo(1427, ED_PORTAL_PRESETS_FILE, Of(&Portal::preset_id), SetPortalPreset),
      Real(1422, "%.2f", Get(Of(&Portal::sound_radius)), Override(Of(&Portal::sound_radius))).Live(),
      Whole(1423, Get(Of(&Portal::open_damping)), Override(Of(&Portal::open_damping))).Live(),
      Whole(1424, Get(Of(&Portal::close_damping)), Override(Of(&Portal::close_damping))).Live(),
      Real(1425, "%.2f", Get(Of(&Portal::damping_radius)), Override(Of(&Portal::damping_radius))).Live(),
      Switch(1351, Of(&Portal::portal_switch)),
      Switch(2331, Of(&Portal::modifies)),
      Label(1430, PortalCounts),

      Whole(7125, Get(Of(&t_Record::occluder_value)), Set(Of(&t_Record::occluder_value))).Live(),
      Real(7127, "%.2f", Get(Of(&t_Record::occluder_factor)), Set(Of(&t_Record::occluder_factor))).Live(),
  };
  AddRainControls(&controls);
  return controls;
}

// Each acts once for the whole selection.
constexpr struct {
  // A click counts only if the first selected node is of the type given beside the ID.
  u32 id;
  e_ED_SpecialObjType type;
  // A plain function pointer is enough, since none of the lambdas captures anything, and so the
  // table can be constexpr.
  void (*click)();
} SPECIAL_BUTTONS[] = {{3231, ED_SOT_SOUND_PORTAL, [] { SelectTwin(true); }},
                       {4232, ED_SOT_SOUND_PORTAL, [] { SelectTwin(false); }},
                       {4423, ED_SOT_SOUND_PORTAL, SelectPortalsOfSector},
                       {2227, ED_SOT_RAIN, ImportRain},
                       {2242, ED_SOT_RAIN, ExportRain}};

}  // namespace

}  // namespace prop

void ED_SNDSEC_PropsHandler() {
  // Placing a control fills it at once, and that reads FirstRecord, so the record must be there
  // beforehand.
  if (ED_SpecialObj_Get(prop::First())) prop::Place(prop::SpecialControls());
}

bool ED_SpecialObj_PropsHandler(uptr w) {
  const s_ED_SpecialObjData* const record = ED_SpecialObj_Get(prop::First());
  for (const auto& button : prop::SPECIAL_BUTTONS)
    if (record && button.id == LoWord(w) && button.type == record->type) {
      // The click may change the selection, so the record is not used after it.
      button.click();
      // Tells the page that the button is dealt with, so that it does not also run the control's
      // own command.
      return true;
    }
  return false;
}

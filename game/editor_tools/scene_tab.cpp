/*
 * Runs the panel page on which a scene's light, fog, two more distances and the far clip are
 * edited. The tables below tie control ids to addresses inside the one shared ED_scene_light, so
 * showing and storing a value go through the same row. Typed text waits in the page until
 * ED_SCENETAB_Apply takes it over, while the other controls change the set directly. Publish then
 * copies light and fog into the world sector and applies the set.
 */
#include "game/editor_tools/scene_tab.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/desktop/controls.h"
#include "engine/files/archive.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/render/scene_draw.h"
#include "engine/render/sectors.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/panel/panel.h"
#include "game/editor/panel/panel_pages.h"
#include "game/editor/selection/journal.h"
#include "game/editor/view/modes.h"
#include "game/editor_tools/colour_controls.h"
#include "game/editor_tools/property_page.h"
#include "game/scene/colours.h"
#include "game/scene/entity_list.h"
#include "game/scene/lighting.h"

namespace {

enum : int {
  EDIT_FAR_CLIP = 1059,
  BUTTON_FROM_CAMERA = 1040,
  BUTTON_SAVE = 1041,
  BUTTON_REVERSE = 1042,
  BUTTON_LOAD = 1043,
  FIRST_DIRECTION_EDIT = 1138,
};

s_ED_SceneLight& set = ED_scene_light;

struct s_Colour {
  int swatch, edits[3];
  c_Vector3* parts;  // 0..1; or else:
  u32* packed;
  u32 alpha;  // that the packed colour gets
};
// A row sets just one of parts and packed. Its edits stand in the order red, green, blue, which
// SetPart and ED_SCENETAB_Fill count on.
const s_Colour COLOURS[] = {{1036, {1129, 1130, 1134}, &set.light.colour1, nullptr, 0},
                            {1038, {1135, 1136, 1137}, &set.light.colour2, nullptr, 0},
                            {1039, {1142, 1143, 1144}, nullptr, &set.fog.colour, 0},
                            {1037, {1122, 1123, 1124}, nullptr, &set.aux_colour, 0xFF000000}};
// The far clip has limits of its own: its arrows stop at 1, so they can't bring up the 0 that
// ED_SCENETAB_Apply refuses.
const struct {
  int id, arrows;
  float* value;
  int lowest = -1000, highest = 100000;  // of the arrows
} DISTANCES[] = {{1057, 1121, &set.fog.start},
                 {1058, 1132, &set.fog.end},
                 {1060, 1125, &set.aux1},
                 {1061, 1141, &set.aux2},
                 {EDIT_FAR_CLIP, 1133, &set.far_clip, 1, 50000}};
const struct {
  int id;
  u32* on;
} SWITCHES[] = {{1049, &set.fog.on}, {1050, &set.fog.switch2}};

c_ED_PropertyPage page;

u32 BGR(const s_Colour& colour) {
  return colour.parts ? ED_ColourToBGR(*colour.parts) : ED_SwapRedBlue(*colour.packed);
}
u32 Unsigned(int id) { return static_cast<u32>(GetDlgItemInt(page.window, id, nullptr, false)); }

void RepaintSwatches() {
  for (const s_Colour& colour : COLOURS) InvalidateRect(page.Control(colour.swatch), nullptr, 0);
}

// A scene that is opened takes its light and fog from there, so they would be lost otherwise.
void KeepInWorldSector() {
  s_GAM_SectorUserData* const world = SPO_GetSectorUserData(ED_GetWorldSector());
  if (!world) return;
  world->colour1 = set.light.colour1;
  world->dir = set.light.dir;
  world->colour2 = set.light.colour2;
  world->fog_on = set.fog.on;
  world->fog_start = set.fog.start;
  world->fog_end = set.fog.end;
  const u32 fog = ED_SwapRedBlue(set.fog.colour);
  // The sector keeps the fog as floats. They are compared as bytes and left alone when these
  // match, so that a finer value isn't replaced by its rounded one.
  if (fog != ED_ColourToBGR(world->fog_colour)) world->fog_colour = ED_ColourFromBGR(fog);
}

void Publish() {
  KeepInWorldSector();
  ED_SCS_Apply();
  ED_scene.MarkChanged();
  RepaintSwatches();
}

// Red is part 0 and sits in bits 16 to 23 of a packed colour. With 0x203040, part 1 and value 0x80
// the shift is 8, the mask leaves 0x200040 and the result is 0x208040 plus the row's alpha. Only
// the low byte of value goes in, so it can't spill into a neighbour.
void SetPart(const s_Colour& colour, int part, u32 value) {
  const int shift = 16 - 8 * part;
  if (colour.parts)
    (*colour.parts)[part] = static_cast<float>(value) / 255;
  else
    *colour.packed = colour.alpha | (*colour.packed & 0xFFFFFF & ~(0xFFu << shift)) | (value & 0xFF) << shift;
}

// A far clip that can't be holds back all other edits, too, until it is corrected.
void ED_SCENETAB_Apply() {
  // Unsigned also gives 0 for an empty or unreadable field. Returning before the first take leaves
  // all changes pending for the next call.
  if (page.IsChanged(EDIT_FAR_CLIP) && !Unsigned(EDIT_FAR_CLIP)) return;
  bool changed = false;
  const auto take = [&](int id) {
    const bool taken = page.TakeChange(id).has_value();
    changed |= taken;
    return taken;
  };
  for (int i = 0; i < 3; i++) {
    for (const s_Colour& colour : COLOURS)
      if (take(colour.edits[i])) SetPart(colour, i, Unsigned(colour.edits[i]));
    if (take(FIRST_DIRECTION_EDIT + i)) set.light.dir[i] = ED_GetItemFloat(page.window, FIRST_DIRECTION_EDIT + i);
  }
  for (const auto& distance : DISTANCES)
    if (take(distance.id)) *distance.value = static_cast<float>(Unsigned(distance.id));
  if (changed) Publish();
}

void Pick(const s_Colour& colour) {
  const s_ED_PickControls controls{page.Control(colour.swatch), page.Control(colour.edits[0]),
                                   page.Control(colour.edits[1]), page.Control(colour.edits[2])};
  if (colour.parts)
    ED_PICK_StartTwo(&colour.parts->x, &colour.parts->y, &colour.parts->z, controls);
  else
    ED_PICK_StartOne(colour.packed, controls);
}

// A float colour is changed in place by the dialog; a packed one goes through bgr, because the
// dialog works with red in the low byte, and gets its alpha back afterwards.
void Choose(const s_Colour& colour) {
  u32 bgr = BGR(colour);
  if (!(colour.parts ? ED_ChooseColourFloat(page.window, colour.parts) : ED_ChooseColor(page.window, &bgr))) return;
  if (colour.packed) *colour.packed = colour.alpha | ED_SwapRedBlue(bgr);
  ED_SCENETAB_Fill();
  Publish();
}

void SetDirection(c_Vector3 direction) {
  set.light.dir = direction;
  ED_SCENETAB_Fill();
  Publish();
}

void Save() {
  const std::string path = ED_SCS_ChooseSaveFile();
  if (path.empty()) return;
  FS_SetWritable(path.c_str());
  FILE* const file = fopen_safe(path.c_str(), "wb");
  if (file) ED_SCS_Write(file);
  // The close counts as part of saving, since buffered data may be written only then and fail.
  if (!file || !fclose_safe(file)) COM_message("Cannot save %s", path);
}

void Load() {
  const std::string path = ED_SCS_ChooseOpenFile();
  s_BF_File* const file = path.empty() ? nullptr : BF_FileOpen(path.c_str());
  if (!file) return;
  if (ED_SCS_IsOfScene(file)) {
    ED_SCS_Load(file, nullptr, 0, nullptr);
    ED_SCENETAB_Fill();
    Publish();
  } else {
    LG(LOG_ERROR, "Not the light of a scene: %s", path);
  }
  BF_FileClose(file);
}

void OnCommand(int id) {
  // Typed text goes into the set first, so that Save writes it and a button that refills the page
  // doesn't wipe it out.
  ED_SCENETAB_Apply();
  for (const s_Colour& colour : COLOURS) {
    if (colour.swatch != id) continue;
    if (ED_IsShiftDown())
      Pick(colour);
    else
      Choose(colour);
  }
  for (const auto& box : SWITCHES)
    if (box.id == id) {
      *box.on = IsDlgButtonChecked(page.window, id) == 1;
      Publish();
    }
  if (id == BUTTON_FROM_CAMERA) SetDirection(REN_Get_REN_camera()->dir);
  if (id == BUTTON_REVERSE) SetDirection(-set.light.dir);
  if (id == BUTTON_SAVE) Save();
  if (id == BUTTON_LOAD) Load();
  if (id == IDCANCEL) ED_FocusView();
}

void OnArrows(const s_NOTIFY& step) {
  for (const auto& distance : DISTANCES) {
    if (distance.arrows != static_cast<int>(step.id)) continue;
    // Summed in 64 bits, as a typed number near the limit of int would overflow. For the fog,
    // 99998 with a step of 5 stops at 100000. Only the text changes here; ED_SCENETAB_Apply
    // carries it into the set.
    const i64 value = i64{ED_GetItemInt(page.window, distance.id)} + step.delta;
    ED_SetItemNumber(page.window, distance.id, "%d", std::clamp<i64>(value, distance.lowest, distance.highest));
  }
}

void ED_SCENETAB_PaintSwatch(int id) {
  for (const s_Colour& colour : COLOURS)
    if (colour.swatch == id) ED_FillColourSwatch(page.Control(id), BGR(colour));
}

void Start(s_WND* window) {
  page.Open(window);
  ED_WIN_PlaceWindow(window);
  for (const auto& distance : DISTANCES) RNG_SetRange(page.Control(distance.arrows), distance.lowest, distance.highest);
  ED_SCENETAB_Fill();
  SetFocus(page.Control(COLOURS[0].swatch));
}

// The literal's own closing NUL follows the written one and makes the double NUL that ends a
// filter list.
constexpr s_OPENFILE LIGHT_FILES = {
    .filter = "Kestr-Engine-II SCS (*.scs)\0*.scs\0", .dir = "scn\\scs", .def_ext = "scs"};

}  // namespace

void ED_SCENETAB_Fill() {
  if (!page.window) return;
  for (int i = 0; i < 3; i++) {
    for (const s_Colour& colour : COLOURS) {
      // BGR has red in its lowest byte, so a packed 0x203040 becomes 0x403020 and gives 0x20,
      // 0x30, 0x40 for i = 0, 1, 2.
      const i32 part =
          colour.parts ? ED_ColourPartToInt((*colour.parts)[i]) : static_cast<i32>(BGR(colour) >> 8 * i & 0xFF);
      page.Show(colour.edits[i], std::to_string(part));
    }
    page.Show(FIRST_DIRECTION_EDIT + i, FMT_Text("%2.2f", set.light.dir[i]));
  }
  // Cut, not rounded: 99.7 shows as 99, where the format alone would give 100.
  for (const auto& distance : DISTANCES) page.Show(distance.id, FMT_Text("%.0f", std::trunc(*distance.value)));
  for (const auto& box : SWITCHES) CheckDlgButton(page.window, box.id, *box.on != 0);
  RepaintSwatches();
}

iptr ED_SCENETAB_DlgProc(s_WND* window, u32 message, uptr w, iptr l) {
  if (message == WM_INITDIALOG) Start(window);
  // Filling the fields raises commands of its own; without this test they would lead back into
  // ED_SCENETAB_Apply.
  if (message == WM_COMMAND && !page.IsFilling()) OnCommand(static_cast<int>(LoWord(w)));
  if (message == WM_DRAWITEM) ED_SCENETAB_PaintSwatch(static_cast<int>(reinterpret_cast<s_DRAWITEM*>(l)->id));
  if (message == WM_NOTIFY) OnArrows(*reinterpret_cast<const s_NOTIFY*>(l));
  if (message == ED_WM_REFRESHPAGE) ED_SCENETAB_Fill();
  if (message == WM_DESTROY) page.Close();
  // For WM_INITDIALOG, 0 tells the system to leave the focus where Start has put it.
  return 0;
}

std::string ED_SCS_ChooseOpenFile() {
  s_OPENFILE files = LIGHT_FILES;
  files.flags = OFN_FILEMUSTEXIST;
  return ED_ChooseOpenFile(files);
}

std::string ED_SCS_ChooseSaveFile() { return ED_ChooseSaveFile(LIGHT_FILES); }

// The panel's page for the scene's waters and the renderer's water settings.
#include <algorithm>
#include <set>

#include "base/bytes.h"
#include "base/numbers.h"
#include "engine/core/game_link.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/desktop/controls.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/physics/materials.h"
#include "engine/render/i3d_driver.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/panel/panel.h"
#include "game/editor/panel/panel_pages.h"
#include "game/editor/selection/journal.h"
#include "game/editor/test_game.h"
#include "game/editor/view/modes.h"
#include "game/editor_tools/colour_controls.h"
#include "game/editor_tools/property_page.h"
#include "game/scene/entity_list.h"
#include "game/scene/level_info.h"
#include "game/scene/water_types.h"

namespace {

enum : int { TYPES = 1445, RED = 1448, SWATCH = 1451, EXPORT = 1452, IMPORT = 1453, REFRESH = 1464, LIVE_EDIT = 1478 };
// In the order of ValueOf's index: five entries of values, then value6 and value7.
constexpr int VALUE_EDITS[] = {1459, 1460, 1461, 1462, 1463, 1465, 1466};
// The place in this list is the index into the renderer's values, so the order matters and is not
// that of the ids: 1474 has index 7, after 1477 with index 6.
constexpr int RENDERER_EDITS[] = {1469, 1470, 1471, 1472, 1473, 1476, 1477, 1474, 1475};
constexpr s_OPENFILE CHOOSER{.filter = "Watter data file (*.wat)\0*.wat\0", .dir = "Levels", .def_ext = "wat"};

c_ED_PropertyPage page;
// May lie past the end after the table has shrunk; Current gives null then, and ED_WATER_FillPage
// goes back to 0.
size_t current = 0;
bool live_edit = false;
bool opens = false;  // until it has looked for the scene's waters outside of a test game

// The pointer leads into a vector, so it holds only until FollowScene adds or removes a type.
s_ED_WaterType* Current() { return current < ED_water_types.size() ? &ED_water_types[current] : nullptr; }

float& ValueOf(s_ED_WaterType& type, size_t n) { return n < 5 ? type.values[n] : n == 5 ? type.value6 : type.value7; }

// ---- the scene's waters ----

void ED_WATER_WalkShapes(s_NOD* nod, std::set<u16>* materials) {
  if (nod->kind == NK_OBJECT) LG(LOG_ERROR, "---NOD: %s--------------------", nod->dev_name);
  // Collision geometry gives the materials of its own faces; a node without such faces is asked
  // for its physics shapes instead.
  const bool own_faces = nod->kind == NK_COLLISION || (nod->kind == NK_OBJECT && nod->flags & NF_LEVEL_COLLISION);
  // The mask demands that NF_PHYSICS_SHAPES is set and that the other two flags are clear.
  const bool shapes = (nod->flags & (NF_PHYSICS_SHAPES | NF_STAGE_SLEEPS | NF_LOD_MEMBER)) == NF_PHYSICS_SHAPES &&
                      nod->obj && !(nod->obj->flags & I3D_OBJ_DYNAMIC);
  s_PhsShapes list;
  if (own_faces && nod->cfaces) {
    for (const c_cface& face : *nod->cfaces) materials->insert(face.mat ? face.mat->code : COLMAT_DEFAULT);
  } else if (shapes && COM_PhsShapes_Init(nod, &list)) {
    // Codes of the single shapes come first; only a list without them falls back to the material
    // of the whole node.
    if (list.codes) materials->insert(list.codes, list.codes + list.count);
    if (!list.codes && nod->phs->mat) materials->insert(nod->phs->mat->code);
    COM_PhsShapes_Release(&list);
  }
  for (s_NOD* child : nod->children) ED_WATER_WalkShapes(child, materials);
}

// A new type says what the material does without it. True = there is one more.
bool ED_WATER_AddType(u16 code) {
  const c_COM_ColMat* material = COM_COLMAT_GetFromName(code, false);
  // Only the low 16 bits of material are compared with the code.
  const auto same = [code](const s_ED_WaterType& type) { return LoWord(type.material) == code; };
  // Refuses a code without a material, one that is not water, one that is listed already, and any
  // new one when the table is full.
  if (!material || !material->is_water || std::ranges::any_of(ED_water_types, same) ||
      ED_water_types.size() >= ED_MAX_WATER_TYPES)
    return false;
  s_ED_WaterType& type = ED_water_types.emplace_back(s_ED_WaterType{code});
  std::ranges::copy(material->water, type.values);
  // Takes the colour apart from the top: 0x204060 gives 0x20, 0x40 and 0x60. Without fog the
  // colour stays as the new type was created.
  for (int part = 0; material->fog_on && part < 3; part++)
    type.colour[part] = static_cast<u8>(material->fog_colour >> (16 - 8 * part));
  return true;
}

// One type for each water material that the scene uses now. True = they are others than before.
bool FollowScene() {
  ED_PICK_Cancel();  // a running pick may write into the table
  // A set, so a material met on many shapes yields one code.
  std::set<u16> used;
  ED_WATER_WalkShapes(ED_ent_list.root_nod, &used);
  bool changed = false;
  const bool in_game = COM_GetGameMode();  // which has the level's own file read already
  if (!in_game) GAM_level_info.Load(0);
  for (const u16 code : used) changed |= ED_WATER_AddType(code);
  if (!in_game) GAM_level_info.Release(0);
  // The last type moves into the gap and i stays, so that the moved one is tested too: with A
  // unused, A B C becomes C B.
  for (size_t i = 0; i < ED_water_types.size();) {
    if (used.contains(static_cast<u16>(ED_water_types[i].material))) {
      i++;
      continue;
    }
    ED_water_types[i] = ED_water_types.back();
    ED_water_types.pop_back();
    changed = true;
  }
  return changed;
}

// ---- the page ----

void ShowType() {
  s_ED_WaterType* type = Current();
  for (size_t n = 0; n < std::size(VALUE_EDITS); n++)
    page.Show(VALUE_EDITS[n], type ? FMT_Text("%.2f", ValueOf(*type, n)) : "");
  for (int part = 0; part < 3; part++) page.Show(RED + part, type ? FMT_Text("%d", type->colour[part]) : "");
  InvalidateRect(page.Control(SWATCH), nullptr, 0);
}

void ED_WATER_FillPage() {
  s_WND* types = page.Control(TYPES);
  LST_Clear(types);
  // The code holds two letters, the low byte first: 0x4241 is listed as AB.
  for (const s_ED_WaterType& type : ED_water_types)
    LST_Add(types, FMT_Text("%c%c", type.material & 255, type.material >> 8 & 255).c_str());
  if (!Current()) current = 0;
  LST_SetSel(types, Current() ? static_cast<int>(current) : -1);
  ShowType();
  s_I3D_WaterSettings settings;
  I3D_driver->GetSettings(I3D_SETTINGS_WATER, &settings);
  for (size_t n = 0; n < std::size(RENDERER_EDITS); n++)
    page.Show(RENDERER_EDITS[n], FMT_Text("%.3f", settings.values[n]));
  CheckDlgButton(page.window, LIVE_EDIT, live_edit);
  SetFocus(types);
}

void TakeRendererEdit(int id) {
  const int* edit = std::ranges::find(RENDERER_EDITS, id);
  // TakeChange is asked only for a renderer edit and only during live editing, so nothing reaches
  // the renderer while that is off.
  const std::optional<std::string> text =
      live_edit && edit != std::end(RENDERER_EDITS) ? page.TakeChange(id) : std::nullopt;
  if (!text) return;
  s_I3D_WaterSettings settings;
  // The present values are read first, as SetSettings gets the whole set and only one of them is
  // to change.
  I3D_driver->GetSettings(I3D_SETTINGS_WATER, &settings);
  settings.values[edit - RENDERER_EDITS] = ED_TextToFloat(*text);
  I3D_driver->SetSettings(I3D_SETTINGS_WATER, &settings);
}

void TakeTypeEdit(s_ED_WaterType* type, int id) {
  const int* edit = std::ranges::find(VALUE_EDITS, id);
  // The ids 1448 to 1450 are the colour parts 0 to 2.
  const bool colour = id >= RED && id < SWATCH;
  const std::optional<std::string> text = colour || edit != std::end(VALUE_EDITS) ? page.TakeChange(id) : std::nullopt;
  if (!text) return;
  if (colour)
    type->colour[id - RED] = static_cast<u8>(ED_TextToInt(*text));
  else
    ValueOf(*type, edit - VALUE_EDITS) = ED_TextToFloat(*text);
  InvalidateRect(page.Control(SWATCH), nullptr, 0);
  ED_scene.MarkChanged();
}

void ChooseColour(s_ED_WaterType* type) {
  // With Shift the pick gets addresses inside the type itself, so it must not outlive that row of
  // the table; otherwise the chooser gets the ids of the three edits.
  if (ED_IsShiftDown())
    ED_PICK_Start(&type->colour[0], &type->colour[1], &type->colour[2], ED_GetSwatchControls(page.window, SWATCH));
  else
    ED_PROPTAB_ChooseColorTriple(page.window, RED, RED + 1, RED + 2);
}

// ---- files ----

template <class F>
void ForFileFields(s_ED_WaterType* type, F field) {
  // Export and Import both go through here, so this order is the file format: values, colour,
  // value6 and value7, with no header.
  for (float& value : type->values) field(value);
  for (u8& part : type->colour) field(part);
  field(type->value6);
  field(type->value7);
}

void Export(s_ED_WaterType* type) {
  const std::string path = ED_ChooseSaveFile(CHOOSER);
  s_ByteWriter out;
  ForFileFields(type, [&](auto field) { out.Value(field); });
  if (!path.empty() && !fwriteall_safe(path.c_str(), out.bytes.data(), out.bytes.size()))
    COM_message("Cannot save: %s", path);
}

void Import(s_ED_WaterType* type) {
  const std::string path = ED_ChooseOpenFile(CHOOSER);
  std::vector<u8> bytes;
  if (path.empty() || !FS_ReadAll(path.c_str(), &bytes)) return;
  s_ByteReader in(bytes);
  ForFileFields(type, [&]<class T>(T& field) {
    // Each field is judged by itself: past the end of a short file, or for a number that is not
    // finite, the old value stays.
    const T value = in.Get<T>();
    if (!in.failed && IsFinite(value)) field = value;
  });
  ED_scene.MarkChanged();
  ShowType();
}

void Command(int id, u32 code) {
  if (id == TYPES && code == CBN_SELENDOK) {
    current = LST_Sel(page.Control(TYPES));
    ShowType();
  }
  if (id == REFRESH) {
    if (FollowScene()) ED_scene.MarkChanged();
    ED_WATER_FillPage();
  }
  if (id == LIVE_EDIT) live_edit = IsDlgButtonChecked(page.window, LIVE_EDIT);
  if (id == IDCANCEL) ED_FocusView();
  // Comes before the test for a type, as the renderer's settings can be edited without any water.
  TakeRendererEdit(id);
  // Looked up only here, because a refresh above may have moved the rows.
  s_ED_WaterType* type = Current();
  if (!type) return;
  if (id == SWATCH) ChooseColour(type);
  if (id == EXPORT) Export(type);
  if (id == IMPORT) Import(type);
  TakeTypeEdit(type, id);
}

}  // namespace

iptr ED_WATER_DlgProc(s_WND* dlg, u32 msg, uptr w, iptr) {
  if (msg == WM_INITDIALOG) {
    ED_WIN_PlaceWindow(dlg);
    page.Open(dlg);
    ED_scene.RecordSettings();
    opens = true;
  }
  if (msg == ED_WM_REFRESHPAGE) ED_PICK_Cancel();  // the table is another scene's now
  if (msg == WM_INITDIALOG || msg == ED_WM_REFRESHPAGE) {
    // Who only looks has changed nothing. What a test game has changed is still to be taken back.
    if (opens && ED_water_types.empty() && FollowScene() && !ED_TESTGAME_PlaysScene()) ED_scene.ForgetSettings();
    opens = ED_TESTGAME_PlaysScene();
    ED_WATER_FillPage();
  }
  if (msg == WM_DRAWITEM) ED_PaintColourSwatch(dlg, SWATCH);
  // While the page fills its own fields, their messages must not be taken for the user's edits.
  if (msg == WM_COMMAND && page.window && !page.IsFilling()) Command(LoWord(w), HiWord(w));
  if (msg == WM_DESTROY) page.Close();
  return 0;
}

// The panel's page for the AI's polygons.
#include <algorithm>

#include "base/format.h"
#include "game/editor/panel/panel.h"
#include "game/editor/panel/panel_pages.h"
#include "game/editor/selection/journal.h"
#include "game/editor_tools/ai_array_commands.h"
#include "game/editor_tools/property_page.h"
#include "game/scene/ai_array_nodes.h"
#include "game/scene/entity_list.h"
#include "game/scene/node_kinds.h"

namespace {

enum : int { BUTTON_SET_CLIP = 1057, BOX_SELECT_NEAR = 1059, EDIT_PICK = 1124, EDIT_CLIP = 1125 };

// Boxes that switch a tool on and off. The argument is a number that travels in the pointer of the
// command.
constexpr struct {
  int id;
  e_AIA_command command;
  uptr argument;
} TOOLS[] = {{AIA_BOX_WALKABLE, AIA_COMMAND_CREATE_POLY, AIA_WALKABLE},
             {AIA_BOX_HOLE, AIA_COMMAND_CREATE_POLY, AIA_HOLE},
             {AIA_BOX_TARGET, AIA_COMMAND_TARGET_MODE, 0},
             {AIA_BOX_INSERT, AIA_COMMAND_INSERT_MODE, 0}};
// Boxes used as push buttons: they send their command once and are unchecked again.
constexpr struct {
  int id;
  e_AIA_command command;
} BUTTONS[] = {{1051, AIA_COMMAND_WELD_SELECTED},
               {1054, AIA_COMMAND_SELECT_POLYS_OF_VERTICES},
               {1055, AIA_COMMAND_SELECT_VERTICES_OF_POLYS},
               {1056, AIA_COMMAND_KEEP_VERTICES_OF_SELECTED_POLYS}};
// The fields are filled and read through the manager, which holds the values; the page keeps no
// copy.
constexpr struct {
  int id;
  e_AIA_command get, set;
} DISTANCES[] = {{1122, AIA_COMMAND_GET_WELD_DIST, AIA_COMMAND_SET_WELD_DIST},
                 {1123, AIA_COMMAND_GET_SNAP_DIST, AIA_COMMAND_SET_SNAP_DIST},
                 {EDIT_PICK, AIA_COMMAND_GET_PICK_DIST, AIA_COMMAND_SET_PICK_DIST}};

c_ED_PropertyPage page;
// Kept here and not in the manager, so it survives closing the page. It reaches polygons only when
// the button is pressed.
float clip_distance;

void Send(e_AIA_command command, void* argument = nullptr) { GAM_ED_AIARRAY_Manager(command, argument, nullptr); }

void Start(s_WND* window) {
  page.Open(window);
  ED_WIN_PlaceWindow(window);
  SetFocus(page.Control(AIA_BOX_WALKABLE));
  // The manager has to know the window before a tool starts, as it unchecks the boxes there.
  Send(AIA_COMMAND_SET_DIALOG, window);
  for (const auto& distance : DISTANCES) {
    float value = 0;
    Send(distance.get, &value);
    page.Show(distance.id, FMT_Text("%.3f", value));
  }
  page.Show(EDIT_CLIP, FMT_Text("%.3f", clip_distance));
  u32 select_near = 0;
  Send(AIA_COMMAND_GET_AUTOSELECT, &select_near);
  CheckDlgButton(window, BOX_SELECT_NEAR, select_near == 1);
  // The pick distance can be edited only while selecting nearby vertices is on.
  EnableWindow(page.Control(EDIT_PICK), select_near == 1);
}

void ClipAllPolygons() {
  for (u32 i = 1; i < ED_ent_list.ent.size(); i++) {
    s_NOD* const nod = ED_ent_list.GetNod(i);
    if (!nod || nod->kind != UDK_AIA_POLY) continue;
    // Stored squared: a distance of 50 becomes 2500. Polygons made later don't get it until the
    // button is pressed again.
    nod->clip2 = clip_distance * clip_distance;
    ED_scene.MarkChanged();
  }
}

void OnEdit(int id, float value) {
  // A negative clip distance becomes 0, while the other distances become 0.001: the manager
  // squares them, so -5 would otherwise act as 5.
  if (id == EDIT_CLIP) clip_distance = std::max(value, 0.0f);
  if (value < 0) value = 0.001f;
  for (const auto& distance : DISTANCES)
    if (distance.id == id) Send(distance.set, &value);
}

void OnCommand(int id) {
  // Edits come first, since the rest treats the control as a box and would end by unchecking it.
  if (const auto text = page.TakeChange(id)) return OnEdit(id, ED_TextToFloat(*text));
  const bool checked = IsDlgButtonChecked(page.window, id);
  for (const auto& tool : TOOLS)
    if (tool.id == id)
      return checked ? Send(tool.command, reinterpret_cast<void*>(tool.argument)) : Send(AIA_COMMAND_FINISH);
  if (id == BOX_SELECT_NEAR) {
    // Sent as 1 or 0, and 1 is the value the manager compares with.
    Send(AIA_COMMAND_SET_AUTOSELECT, reinterpret_cast<void*>(uptr{checked}));
    EnableWindow(page.Control(EDIT_PICK), checked);
    return;
  }
  if (id == BUTTON_SET_CLIP) ClipAllPolygons();
  for (const auto& button : BUTTONS)
    if (button.id == id) Send(button.command);
  // Also reached after the clip button, which is no entry of the table.
  CheckDlgButton(page.window, id, 0);
}

}  // namespace

iptr ED_AIARRAY_DlgProc(s_WND* window, u32 message, uptr w, iptr) {
  if (message == WM_INITDIALOG) Start(window);
  if (message == WM_COMMAND) OnCommand(static_cast<int>(LoWord(w)));
  if (message == WM_DESTROY) {
    // The order matters: finishing unchecks the tool's box through the window, and the manager
    // accepts a new window, here null, only once it is idle.
    Send(AIA_COMMAND_FINISH);
    Send(AIA_COMMAND_SET_DIALOG);
    page.Close();
  }
  return 0;
}

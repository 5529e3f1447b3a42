// The animation editor's window, from opening to closing.
#include <algorithm>

#include "engine/core/messages.h"
#include "engine/desktop/controls.h"
#include "engine/files/archive.h"
#include "engine/files/paths.h"
#include "engine/input/input.h"
#include "engine/physics/materials.h"
#include "engine/render/i3d_driver.h"
#include "engine/skeleton/animation_file.h"
#include "game/characters/anim/state_machine.h"
#include "game/characters/barrier_types.h"
#include "game/characters/models.h"
#include "game/core/frame_time.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/file_dialogs.h"
#include "game/editor/frame_calls.h"
#include "game/editor/selection/entity_commands.h"
#include "game/editor/view/host_views.h"
#include "game/editor_tools/animation_editor/editor.h"
#include "game/editor_tools/face_editor.h"
#include "game/editor_tools/tool_windows.h"

// Holds the editor's state and runs its window from opening to closing. ED_ANIMED_DlgProc passes
// each control's message to the entry of that id in COMMANDS; the entries mostly store a value in
// ED_animed or call the functions for animations, events, preview and playback. What is stored
// takes effect later, on the next tick or drawn frame. Opening loads the body before the head and
// the window, and closing saves the events before the state is reset.
s_ED_AnimEdState ED_animed;

namespace {

constexpr char DEFAULT_BODY[] = "G\\CHARACTERS\\cup_arvn01\\cup_arvn01.bes";
constexpr char DEFAULT_ANIMATION[] = "g\\anims\\animeditor.stg";
constexpr u32 WINDOW_SLOT = 5;
constexpr u32 LETTERS = 26, LODS = 6;
constexpr float STEP_SECONDS = 0.05f;

enum : int {
  ID_LOOP = 1049,
  ID_EVENT_FOLLOWS = 1051,
  ID_MATERIAL = 1122,
  ID_WEAPON = 1127,
  ID_LOD = 1397,
  ID_EQUIPMENT_NAMES = 1434,  // and the next
};

// Works only once InitWindow has stored the window.
s_WND* Item(int id) { return GetDlgItem(ED_animed.window, id); }

void ChooseModel(void (*load)(const std::string&)) {
  const std::string file = ED_SelectBESFileDialog(nullptr);
  if (!file.empty()) load(file);
}

// Cancelling takes the equipment off.
void ChooseEquipment(int which) {
  const std::string chosen =
      ED_ChooseOpenFile({.filter = "EQP ini file (*.ini)\0*.ini\0", .dir = "G", .def_ext = "ini"});
  std::string& name = ED_animed.equipment[which];
  // Cancelling and an unusable path both end with an empty name, and the character is then built
  // without that list.
  if (chosen.empty() || !FS_Normalize(chosen.c_str(), FS_READ, &name)) name.clear();
  SetDlgItemText(ED_animed.window, ID_EQUIPMENT_NAMES + which, name.c_str());
  ED_ANIMED_CreatePreviewCharacter();
}

void OfferMaterials() {
  for (u32 first = 0; first < LETTERS; first++)
    for (u32 second = !first; second <= LETTERS; second++) {
      const char code[] = {static_cast<char>('a' + first), static_cast<char>(second ? 'a' + second - 1 : 0), 0};
      if (COM_COLMAT_Get(first, second)) LST_Add(Item(ID_MATERIAL), code);
    }
  LST_SetSel(Item(ID_MATERIAL), LST_Find(Item(ID_MATERIAL), "c"));
}

void TakeMaterial() {
  const std::string code = ED_ListChoice(ED_animed.window, ID_MATERIAL);
  const int first = code.empty() ? -1 : code[0] - 'a';
  // The reverse of OfferMaterials: cb gives 2 and 2. Without a choice the material is null, and
  // events play only their own sound.
  ED_animed.material = first < 0 ? nullptr : COM_COLMAT_Get(first, code.size() > 1 ? code[1] - 'a' + 1 : 0);
  OSI_Set("colmat: %d", first);
}

void TakeTime() {
  // While playing, the tick keeps rewriting this field, so it counts as input only when stopped.
  if (ED_animed.play_mode != e_ED_PlayMode::stopped) return;
  ED_ANIMED_SetTime(std::clamp(ED_GetItemFloat(ED_animed.window, ANIMED_ID_TIME), 0.0f, ED_ANIMED_LastFrameTime()));
}

void TakeSlider() {
  // Position 250 of 1000 with the last frame at 2 seconds gives 0.5.
  ED_ANIMED_SetTime(RNG_Pos(Item(ANIMED_ID_SLIDER)) * ED_ANIMED_LastFrameTime() / ANIMED_SLIDER_STEPS);
  // Marks the slider as up to date, or the next tick would set its position while the user is
  // dragging it.
  ED_animed.slider_time = ED_animed.time;
}

void TakeWeapon() {
  ED_animed.weapon_id = ED_GetItemInt(ED_animed.window, ID_WEAPON);
  OSI_Set("weapon: %d", ED_animed.weapon_id);
}

void TakeLod() {
  // Row 0 is the default and gives -1; row 1 gives level 0.
  if (LST_Sel(Item(ID_LOD)) >= 0) ED_animed.forced_lod = LST_Sel(Item(ID_LOD)) - 1;
}

void TakeAnim() {
  s_WND* const list = Item(ANIMED_ID_ANIMS);
  // The row's data is the record pointer that FillLists stored. It stays valid because the list is
  // refilled whenever records are removed.
  if (LST_Sel(list) >= 0) ED_ANIMED_ChooseAnim(reinterpret_cast<s_ED_AnimEdAnim*>(LST_Data(list, LST_Sel(list))));
}

// Makes a plain function of a list change followed by a look at the character, as the table takes
// function pointers without arguments.
template <void (*CHANGE_LIST)()>
void AndLook() {
  CHANGE_LIST();
  ED_ANIMED_LookAtPreview();
}

constexpr struct {
  int id;
  void (*run)();
} COMMANDS[] = {
    {IDCANCEL, GAM_SwitchToAnimEditor},
    {1036, [] { ED_animed.play_mode = e_ED_PlayMode::forward; }},
    {1037, [] { ED_animed.play_mode = e_ED_PlayMode::stopped; }},
    {1038, [] { ED_animed.play_mode = e_ED_PlayMode::backward; }},
    {1039, [] { ED_ANIMED_Advance(-STEP_SECONDS * ED_animed.speed); }},
    {1040, AndLook<ED_ANIMED_RemoveAnim>},
    {1041, AndLook<ED_ANIMED_AddChosenAnims>},
    {1042, [] { ChooseModel(ED_ANIMED_LoadBody); }},
    {1043, [] { ED_ANIMED_SetTime(0); }},
    {1044, [] { ED_ANIMED_Advance(STEP_SECONDS * ED_animed.speed); }},
    {1045, [] { ED_ANIMED_SetTime(ED_ANIMED_LastFrameTime()); }},
    {1046, ED_ANIMED_AddEvent},
    {1047, ED_ANIMED_DeleteEvent},
    {1048, ED_ANIMED_EditEvent},
    {ID_LOOP, [] { ED_animed.loop = IsDlgButtonChecked(ED_animed.window, ID_LOOP); }},
    {1050, AndLook<ED_ANIMED_AddAllAnims>},
    {ID_EVENT_FOLLOWS, [] { ED_animed.event_follows_time = !ED_animed.event_follows_time; }},
    {ANIMED_ID_TIME, TakeTime},
    {ANIMED_ID_SPEED,
     [] { ED_animed.speed = std::max(ED_GetItemFloat(ED_animed.window, ANIMED_ID_SPEED), 1.0f) / 100; }},
    {1054, ED_ANIMED_LookAtPreview},
    {1055, ED_ANIMED_RevertEvents},
    {1060, ED_ANIMED_RestoreShippedEvents},
    {1056, ED_ANIMED_RemoveAllAnims},
    {1057, [] { ChooseModel(ED_ANIMED_LoadHead); }},
    {1058, [] { ChooseEquipment(0); }},
    {1059, [] { ChooseEquipment(1); }},
    {1074, ED_XICHT_Open},
    {1075, ED_ANIMED_TestLips},
    {ID_MATERIAL, TakeMaterial},
    {ANIMED_ID_ANIMS, TakeAnim},
    {ANIMED_ID_EVENTS, ED_ANIMED_ChooseEvent},
    {ID_WEAPON, TakeWeapon},
    {ID_LOD, TakeLod},
};

void InitWindow(s_WND* dlg) {
  // Comes first, since Item and the functions called below find their controls through it, and
  // CreateDialogParam has not returned yet.
  ED_animed.window = dlg;
  RNG_SetRange(Item(ANIMED_ID_SLIDER), 0, ANIMED_SLIDER_STEPS);
  CheckDlgButton(dlg, ID_LOOP, ED_animed.loop);
  SetDlgItemText(dlg, ID_WEAPON, "2");
  LST_Add(Item(ID_LOD), "Default LOD");
  for (u32 lod = 0; lod < LODS; lod++) LST_Add(Item(ID_LOD), FMT_Text("LOD%d", lod).c_str());
  LST_SetSel(Item(ID_LOD), 0);
  OfferMaterials();
  // Takes over the row just selected, so that a material is set from the start.
  TakeMaterial();
  ED_RestoreWindowPlace(dlg, WINDOW_SLOT);
}

iptr ED_ANIMED_DlgProc(s_WND* dlg, u32 message, uptr w, iptr) {
  if (message == WM_INITDIALOG) {
    InitWindow(dlg);
    return 1;
  }
  if (message == WM_HSCROLL) {
    TakeSlider();
    return 1;
  }
  // Focus messages are dropped because the table goes by id alone: merely entering or leaving a
  // field would otherwise run its command.
  if (message != WM_COMMAND || ED_animed.fills_fields || HiWord(w) == EN_SETFOCUS || HiWord(w) == EN_KILLFOCUS)
    return 0;
  const int id = LoWord(w);
  // Tested before the table, where the same id only chooses the event.
  if (id == ANIMED_ID_EVENTS && HiWord(w) == LBN_DBLCLK) {
    ED_ANIMED_EditEvent();
    return 1;
  }
  for (const auto& command : COMMANDS)
    if (command.id == id) {
      command.run();
      return 1;
    }
  return 0;
}

void ED_ANIMED_ReleaseAll() {
  // Comes before the reset, which frees the skeleton that the weapon hangs on and would lose the
  // raw pointers to wearer and weapon.
  ED_ANIMED_ReleasePreviewCharacter();
  ED_animed = {};
  GAM_PL_common.models.ReleaseAll();
}

std::string DefaultHead() {
  const i32 group = GAM_PL_common.GetBodyHeadGroup("cup_arvn01");
  const char* head = group < 0 ? nullptr : GAM_PL_common.GetRandomHead(group);
  // Used when the body has no head group or the group yields no head.
  if (!head) head = "hvm_001";
  return FMT_Text("g\\characters\\_heads\\%s\\%s.bes", head, head);
}

}  // namespace

void ED_ANIMED_Open() {
  // Also resets the whole state, so the view may be stored only after it. If a default file is
  // missing, window stays null and ED_ANIMED_Close does nothing.
  ED_ANIMED_ReleaseAll();
  if (!BF_FileExist(DEFAULT_BODY)) return COM_message("'%s' not found", DEFAULT_BODY);
  if (!BF_FileExist(DEFAULT_ANIMATION)) return COM_message("%s not found", DEFAULT_ANIMATION);
  ED_animed.view_before = GAM_free_camera;
  // The body has to come before the head, which is fitted to its skeleton, and before the place,
  // which is found with its model.
  ED_ANIMED_LoadBody(DEFAULT_BODY);
  if (s_NOD* const body = ED_animed.body.nod.get())  // he stands where one looks, as new things do
    ED_animed.place = ED_ENT_GroundInView(body).value_or(c_Vector3());
  ED_ANIMED_LoadHead(DefaultHead());
  ShowWindow(
      CreateDialogParam(I3D_driver->Instance(), "IDD_ED_ANIMEDITOR", I3D_driver->MainWindow(), ED_ANIMED_DlgProc, 0),
      SW_SHOW);
  ED_animed.default_anim.stream.reset(SKE_LoadAnimData(DEFAULT_ANIMATION));
}

void ED_ANIMED_Close() {
  if (!ED_animed.window) return;
  // First, as it needs the selection and may still set wrote_events, which is tested below.
  ED_ANIMED_SaveEvents();
  ED_StoreWindowPlace(ED_animed.window, WINDOW_SLOT);
  DestroyWindow(ED_animed.window);
  GAM_free_camera = ED_animed.view_before;
  // The game has read these events at its start, and the next test game shall play the new ones.
  if (ED_animed.wrote_events && GAM_state == GAM_STATE_EDITOR) {
    c_GM_pl_anims::LoadAnimDatabase(GAM_SYSTEM_ANIMATIONS);
    GM_BarAnimTypes.Init();
  }
  // Last, because it resets the window, the stored view and wrote_events that the lines above use.
  ED_ANIMED_ReleaseAll();
  INP_Clear();
}

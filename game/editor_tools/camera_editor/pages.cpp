// The camera editor's pages: ease and tangents, typed key values, tools.
#include <algorithm>

#include "base/format.h"
#include "base/math.h"
#include "engine/desktop/controls.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor_tools/camera_editor/editor.h"

namespace {

// ID_X + 2, the Z edit, is 1054 and so has the number of ID_ROTATE. Lookups therefore name the
// page, and CAM_PageDlgProc checks the notification code.
enum : int {
  ID_LOOK_AT = 1036,
  ID_REMOVE_KEY = 1046,
  ID_ADD_VIEW_KEY = 1047,
  ID_VIEW_THROUGH = 1050,
  ID_FOLLOW = 1051,
  ID_X = 1052,  // Y and Z follow
  ID_ROTATE = 1054,
  ID_MOVE = 1059,
  ID_ROTATE_ALL = 1062,
  ID_EASE_BEFORE = 1092,
  ID_TANGENT = 1122,
  ID_FOV = 1129,
  ID_AUTO_TANGENT = 1182,
  ID_ZERO_TANGENT = 1184,
  ID_LOAD_OBJECT = 1188,
  ID_EASE_AFTER = 1241,
  ID_MOVE_FILES = 1242,
};
constexpr u32 SB_THUMBPOSITION = 4;
// A typed length is raised to this. A tangent of zero length has no direction left for a later
// length to scale, and a negative one would turn the path round.
constexpr float SHORTEST_TANGENT = 0.1f;

// The sliders are cubic, for fine steps around "no ease".
constexpr int EASE_STEPS = 100;
// At the ends of the slider these give an ease of 1 + 1.331 = 2.331 and 1 - 0.343 = 0.657.
constexpr float EASE_UP = 1.1f, EASE_DOWN = 0.7f;

// Position 50 gives x = 0.55 and an ease of about 1.166; position -50 gives x = -0.35 and about
// 0.957. Zero gives exactly 1.
float EaseOfSlider(int position) {
  const float x = static_cast<float>(position) / EASE_STEPS * (position > 0 ? EASE_UP : EASE_DOWN);
  return x * x * x + 1;
}

// The inverse of EaseOfSlider: 1.166 comes back as 50. An ease beyond the slider's reach, such as
// 3, is shown at the end, but the key keeps its value until the slider is moved.
int SliderOfEase(float ease) {
  const float x = std::cbrt(ease - 1) / (ease > 1 ? EASE_UP : EASE_DOWN);
  return static_cast<int>(std::lround(std::clamp(x, -1.0f, 1.0f) * EASE_STEPS));
}

s_WND* EditPage() { return CAM_editor.pages[CAM_PAGE_EDIT]; }
s_WND* Slider(int id) { return GetDlgItem(CAM_editor.pages[CAM_PAGE_KEYS], id); }

// Shows the ease of the segment that starts at that key; the slider is off when there is none.
void ShowEase(int id, const c_CAM_Anim* anim = nullptr, i32 index = CAM_BAD_INDEX) {
  // The index is tested first, so the default arguments do not touch the null animation; this
  // relies on CAM_BAD_INDEX being negative. The last key starts no segment: of three keys, only 0
  // and 1 pass.
  const bool exists = index >= 0 && index + 1u < anim->GetKeyCount(anim->edit_set);
  EnableWindow(Slider(id), exists);
  if (exists) RNG_SetPos(Slider(id), SliderOfEase(anim->GetKeyEase(index, anim->edit_set)));
}

// Null empties the fields.
void CAM_ShowKey(const s_CAM_PosKey* key, float tangent_length) {
  const s_CAM_PosKey shown = key ? *key : s_CAM_PosKey();
  const std::pair<int, float> fields[] = {{ID_X, shown.pos.x},
                                          {ID_X + 1, shown.pos.y},
                                          {ID_X + 2, shown.pos.z},
                                          {ID_FOV, shown.fov / DEGREE},
                                          {ID_TANGENT, tangent_length}};
  for (const auto& [id, value] : fields) {
    if (key)
      CAM_SetFloatField(EditPage(), id, value);
    else
      SetDlgItemText(EditPage(), id, "");
  }
}

// A segment is known by the key it starts at: at key 2, the slider before writes segment 1 and the
// one after writes segment 2. The segment is not checked here, so ShowEase must have switched off
// a slider that has none.
void ApplyEase(s_WND* slider) {
  c_CAM_Anim* const anim = CAM_GetCurrentAnim();
  const i32 index = anim ? anim->FindKeyIndex(CAM_GetFrame(), anim->edit_set) : CAM_NO_ANIMATION;
  if (index < 0) return;
  anim->SetKeyEase(index - (GetDlgCtrlID(slider) == ID_EASE_BEFORE), EaseOfSlider(RNG_Pos(slider)), anim->edit_set);
}

// What does not convert stays as it is.
void CAM_ReadKeyFields(s_CAM_PosKey* key) {
  for (int axis = 0; axis < 3; axis++)
    key->pos[axis] = CAM_GetFloatField(EditPage(), ID_X + axis).value_or(key->pos[axis]);
  if (const auto degrees = CAM_GetFloatField(EditPage(), ID_FOV)) key->fov = *degrees * DEGREE;
}

// Changes the length and keeps the direction; a typed 0.02 becomes 0.1. The frame must hold a key,
// which ApplyTypedValue makes sure of.
void CAM_SetTangentLength(c_CAM_Anim& anim, i32 frame) {
  const auto length = CAM_GetFloatField(EditPage(), ID_TANGENT);
  if (!length) return;
  const i32 index = anim.FindKeyIndex(frame, anim.edit_set);
  c_Vector3 tangent = anim.GetPathTangent(index, anim.edit_set);
  tangent.Normalize();
  anim.SetPathTangent(index, tangent * std::max(*length, SHORTEST_TANGENT), anim.edit_set);
}

void CAM_SetFovFromField(c_CAM_Anim& anim, i32 frame) {
  const auto degrees = CAM_GetFloatField(EditPage(), ID_FOV);
  if (!degrees) return;
  // CAM_GetViewCamera copies the angle from current, so it is set there as well as at the frame.
  anim.current.fov = *degrees * DEGREE;
  anim.current.ease = 1;
  anim.SetFovAtFrame(frame, anim.current.fov);
}

// Works only where GetPosKey finds a key. Tangent and angle are taken alone, but Enter in X, Y or
// Z takes all three and the angle together, so the other texts must be up to date.
void ApplyTypedValue(int field) {
  c_CAM_Anim* const anim = CAM_GetCurrentAnim();
  s_CAM_PosKey key;
  if (!anim || anim->GetPosKey(CAM_GetFrame(), &key) != CAM_DONE) return;
  if (field == ID_TANGENT) return CAM_SetTangentLength(*anim, key.frame);
  if (field == ID_FOV) return CAM_SetFovFromField(*anim, key.frame);
  CAM_ReadKeyFields(&key);
  anim->SetPosKey(key.frame, key);
  anim->SetFrame(key.frame);
}

bool EditorCommand(s_WND* page, int id) {
  s_CAM_EditorState& editor = CAM_editor;
  switch (id) {
    case IDOK:
      // The focus tells which field Enter was pressed in, since IDOK does not name it.
      if (page == EditPage() && GetParent(GetFocus()) == page) ApplyTypedValue(GetDlgCtrlID(GetFocus()));
      return true;
    case CAM_ID_ADD_KEY:
      CAM_AddKeyAtFrame();
      return true;
    case ID_ADD_VIEW_KEY:
      CAM_AddKeyAtFrame(true);
      return true;
    case ID_LOAD_OBJECT:
      CAM_LoadPreviewObject();
      return true;
    case ID_MOVE_FILES:
      CAM_MoveFiles();
      return true;
    case ID_VIEW_THROUGH:
      // Viewing through the path and following exclude each other: switching one clears the
      // other's flag and its box.
      CheckDlgButton(page, ID_FOLLOW, 0);
      editor.follow = false;
      editor.view_through = !editor.view_through;
      return true;
    case ID_FOLLOW:
      CheckDlgButton(page, ID_VIEW_THROUGH, 0);
      editor.view_through = false;
      editor.follow = !editor.follow;
      // Play and CountFramesByDistance both set the frame bar's position, so playing stops here.
      CAM_SetPlaying(false);
      return true;
    case ID_MOVE:
      editor.edit_mode = CAM_EDIT_MOVE;
      return true;
    case ID_ROTATE:
      editor.edit_mode = IsDlgButtonChecked(page, ID_ROTATE_ALL) ? CAM_EDIT_ROTATE_ALL : CAM_EDIT_ROTATE;
      return true;
    default:
      return false;
  }
}

bool LineCommand(s_WND* page, int id, s_CAM_Line& line) {
  c_CAM_Anim& anim = *line.anim;
  const i32 frame = CAM_GetFrame();  // what the pages show; a line that is not selected stands at another
  switch (id) {
    case ID_LOOK_AT:
      CAM_LookAtCamera(anim);
      return true;
    case ID_REMOVE_KEY:
      CAM_RemoveKey(frame);
      return true;
    case ID_AUTO_TANGENT:
      anim.AutoTangentAtFrame(frame, anim.edit_set);
      CAM_RefreshKeyFields();
      return true;
    case ID_ZERO_TANGENT:
      anim.ZeroTangentAtFrame(frame, anim.edit_set);
      CAM_RefreshKeyFields();
      return true;
    case CAM_ID_HIDE_OBJECT:
      line.hide_object = IsDlgButtonChecked(page, id);
      return true;
    default:
      return false;
  }
}

}  // namespace

std::optional<float> CAM_GetFloatField(s_WND* dlg, int id) {
  float value;
  return FMT_ReadFloat(ED_GetItemText(dlg, id).c_str(), &value) ? std::optional(value) : std::nullopt;
}

void CAM_SetFloatField(s_WND* dlg, int id, float value) { SetDlgItemText(dlg, id, FMT_Text("%.3f", value).c_str()); }

void CAM_InitEaseSliders() {
  for (const int id : {ID_EASE_BEFORE, ID_EASE_AFTER}) {
    RNG_SetRange(Slider(id), -EASE_STEPS, EASE_STEPS);
    RNG_SetPos(Slider(id), 0);
    ShowEase(id);
  }
}

void CAM_RefreshKeyFields() {
  const c_CAM_Anim* const anim = CAM_GetCurrentAnim();
  s_CAM_PosKey key;
  if (!anim || anim->GetPosKey(CAM_GetFrame(), &key) != CAM_DONE) {
    CAM_ShowKey(nullptr, 0);
    ShowEase(ID_EASE_BEFORE);
    return ShowEase(ID_EASE_AFTER);
  }
  const i32 index = anim->FindKeyIndex(key.frame, anim->edit_set);
  CAM_ShowKey(&key, anim->GetPathTangent(index, anim->edit_set).Length());
  // The segment before a key starts at the key before it. At the first key that is -1, which
  // ShowEase takes as none.
  ShowEase(ID_EASE_BEFORE, anim, index - 1);
  ShowEase(ID_EASE_AFTER, anim, index);
}

iptr CAM_PageDlgProc(s_WND* page, u32 message, uptr w, iptr l) {
  if (message == WM_HSCROLL && LoWord(w) != SB_THUMBPOSITION) {
    ApplyEase(reinterpret_cast<s_WND*>(l));
    return 1;
  }
  if (message != WM_COMMAND || HiWord(w) != BN_CLICKED) return 0;  // an edit shares its id with a radio button
  s_CAM_Line* const line = CAM_GetCurrentLine();
  // Commands that need no line come first; the rest reach LineCommand only with a current line,
  // because it takes a reference.
  return EditorCommand(page, LoWord(w)) || (line && LineCommand(page, LoWord(w), *line));
}

// The camera editor: a tool window with a list of animations, a frame bar and three pages.
#pragma once

#include <memory>
#include <optional>

#include "engine/desktop/windows.h"
#include "game/scene/camera_paths/scene_paths.h"

struct I3D_CameraProp;

enum e_CAM_EditMode : u32 { CAM_EDIT_NONE = 0, CAM_EDIT_MOVE = 1, CAM_EDIT_ROTATE = 2, CAM_EDIT_ROTATE_ALL = 4 };
enum e_CAM_Modifier : u32 { CAM_SHIFT = 1, CAM_CTRL = 2 };
enum e_CAM_Page : int { CAM_PAGE_KEYS, CAM_PAGE_EDIT, CAM_PAGE_TOOLS, CAM_PAGES };

// Controls that more than their own window's procedure touch.
enum : int {
  CAM_ID_ADD_KEY = 1038,
  CAM_ID_HIDE_OBJECT = 1049,  // of the tools page
  CAM_ID_LIST = 1171,
  CAM_ID_FRAME_BAR = 1173,
};

struct s_CAM_TickInput {
  bool draw_paths = false, draw_keys = false, is_current = false, animate = false, draw_shape = false;
  bool button = false;
  i32 dx = 0, dy = 0;
  u32 modifiers = 0;  // e_CAM_Modifier
  e_CAM_EditMode edit_mode = CAM_EDIT_NONE;
};

struct s_CAM_EditorState {
  s_WND* window = nullptr;
  s_WND* pages[CAM_PAGES] = {};
  int page = CAM_PAGE_KEYS;
  bool keep_option = false, option8 = false;  // only shown by the settings
  bool space_adds_key = true, show_paths = true, show_keys = true;
  bool animate = true;  // the mouse changes keys, else the whole animation
  bool view_through = false;
  bool held_in_view = false;  // the mouse was pressed there, not in a window
  bool follow = false;        // keys come from the view, the frame from the distance flown
  bool playing = false;
  e_CAM_EditMode edit_mode = CAM_EDIT_NONE;
  float mouse_speed = 100;
  float play_time = 0;  // seconds from the start frame
  std::string anim_folder, object_folder;
  std::vector<u8> known_paths;  // as the journal knows them
};
extern s_CAM_EditorState CAM_editor;

// --- the list and the frame bar. The caret line is the current one; selected lines play and change frame together ---
s_CAM_Line* CAM_GetCurrentLine();
c_CAM_Anim* CAM_GetCurrentAnim();
std::vector<s_CAM_Line*> CAM_GetSelectedLines();
iptr CAM_TellFrameBar(u32 message, i32 w = 0, i32 l = 0);
i32 CAM_GetFrame();
std::vector<i32> CAM_GetSelectedMarks();
void CAM_AppendAnim(std::unique_ptr<c_CAM_Anim>);
bool CAM_KnowsChanges();                  // false = the paths have changed since the last call
void CAM_ShowLines();                     // in an open window, after they have become others
void CAM_RestoreLines(s_ByteReader& in);  // of the journal; each path stays at its frame
e_CAM_Result CAM_NewAnim(const std::string& name, e_CAM_AnimMode);
e_CAM_Result CAM_DeleteAnim();
e_CAM_Result CAM_SelectForEditing(e_CAM_KeySet);
e_CAM_Result CAM_SelectLine(int line, e_CAM_KeySet);
void CAM_GoTo(c_CAM_Anim*, i32 frame);
void CAM_SetFrameOfSelected(i32 frame);
void CAM_SetPlaying(bool);
i32 CAM_AddKeyAtFrame(bool from_view = false);  // else from where the path is then
void CAM_RemoveKey(i32 frame);

// --- pages and dialogs ---
iptr CAM_PageDlgProc(s_WND*, u32 message, uptr w, iptr l);
void CAM_InitEaseSliders();
void CAM_RefreshKeyFields();
void CAM_EditSettings();
void CAM_RenameCurrent();
std::optional<float> CAM_GetFloatField(s_WND* dlg, int id);
void CAM_SetFloatField(s_WND* dlg, int id, float value);

// --- files ---
e_CAM_Result CAM_ANM_Save(s_WND* owner, int line);
void CAM_LoadAnim();
e_CAM_Result CAM_LoadPreviewObject();
void CAM_MoveFiles();

// --- the 3D view ---
bool CAM_IsAtWork();  // view, mouse and keys of a test game are its player's
void CAM_ANM_EditorTick(c_CAM_Anim&, const s_CAM_TickInput&, int line);  // line -1: not of the list
void CAM_ANM_Render(c_CAM_Anim&);                                        // only the paths
void CAM_EditByMouse(c_CAM_Anim&, const s_CAM_TickInput&);
bool CAM_GetViewCamera(I3D_CameraProp* out);  // true: the view follows the path that is being edited
bool CAM_Pick();
void CAM_LookAtCamera(const c_CAM_Anim&);

// What the host's menus switch: cameras, the map view, the animation editor, the toolbar's look.
#include "game/editor/view/host_views.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "base/math.h"
#include "engine/core/messages.h"
#include "engine/files/registry.h"
#include "engine/render/lighting.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node.h"
#include "game/characters/camera/camera.h"
#include "game/core/frame_time.h"
#include "game/core/level_folder.h"
#include "game/core/module.h"
#include "game/editor/frame_calls.h"
#include "game/editor/panel/panel.h"
#include "game/editor/selection/journal.h"
#include "game/editor/view/menu_switches.h"
#include "game/editor_tools/tool_windows.h"
#include "game/scene/entity_list.h"
#include "game/scene/level_bitmap.h"
#include "game/scene/scene_queries.h"
#include "game/scene/scenes.h"

// While this is true, ED_MOUSE_Event still tracks the button and ends drags, but hands no event to
// the current mode.
bool GAM_camera_editor_open = false;

// ---- cameras ----

void GAM_ResetCamera() {
  GAM_free_camera.position = {};
  GAM_free_camera.yaw = GAM_free_camera.pitch = 0;
}

// Taking the flag clears it in the same step, so repeated calls are harmless and later camera
// movement is not overwritten by the saved view.
void ED_TakeSceneView() {
  if (!std::exchange(ED_scene_state.camera_waits, false)) return;
  GAM_free_camera.position = ED_scene_state.camera;
  GAM_free_camera.yaw = ED_scene_state.yaw;
  GAM_free_camera.pitch = ED_scene_state.pitch;
}

// The free camera takes over the chosen camera's place, direction and angle. An index that is
// negative or has no camera only reports an error and leaves the view as it was.
void GAM_SetUserCamera(int index) {
  I3D_CameraProp camera;
  if (index < 0 || !BES_CAM_SetI3D_cam(index, &camera))
    return COM_message("GAM_SetUserCamera() failed %d / %d", index, BES_CAM_GetNumber());
  GAM_free_camera.position = camera.pos;
  GAM_FreeCam_LookAlong(camera.dir);
  // The properties hold degrees, so the camera's angle is divided by the size of one degree.
  GAM_properties.fov = camera.fov / DEGREE;
  OSI_Set("Camera set : %s", BES_CAM_GetName(index));
}

void GAM_CameraAnimation() {
  GAM_camera_editor_open = !GAM_camera_editor_open;
  if (GAM_camera_editor_open)
    GAM_CAM_Init();
  else
    GAM_CAM_Release();
}

// The state is changed before the animation editor opens or closes. In any other state nothing is
// switched, but the window's caption is still renewed.
void GAM_SwitchToAnimEditor() {
  if (GAM_state == GAM_STATE_EDITOR) {
    GAM_state = GAM_STATE_ANIM_EDITOR;
    ED_ANIMED_Open();
  } else if (GAM_state == GAM_STATE_ANIM_EDITOR) {
    GAM_state = GAM_STATE_EDITOR;
    ED_ANIMED_Close();
  }
  I3D_driver->SetCaption(GAM_GetAppWindowName());
}

// ---- the map view ----

static constexpr u32 FOG_SWITCH = 40363;  // of the editor's menu

// The renderer stores what is switched off, hence the negation.
static bool IsFogOn() {
  s_I3D_ViewSettings settings;
  I3D_driver->GetViewSettings(&settings);
  return !settings.is_off[I3D_OFF_FOG];
}

// Undoes ShowLevelBitmap step by step. The final reset also drops the texture pointer and the fog
// flag, so neither can be used a second time.
static void HideLevelBitmap() {
  GAM_level_bitmap.shown = false;
  // The menu command toggles, so it is pressed only when showing the map has pressed it too.
  if (GAM_level_bitmap.fog_switched) ED_Menu_Pressed(FOG_SWITCH);
  if (GAM_level_bitmap.overlay) I3D_driver->ReleaseTexture(GAM_level_bitmap.overlay);
  GAM_level_bitmap = {};
}

// Starts from an empty state, so without the overlay the texture stays null and HideLevelBitmap
// has none to release.
static void ShowLevelBitmap(bool overlay) {
  GAM_level_bitmap = {};
  ED_ENT_GetSceneBBox(&GAM_level_bitmap.bounds);
  if (s_bound& box = GAM_level_bitmap.bounds; box.min_x > box.max_x) box = {};  // a scene without models
  GAM_level_bitmap.shown = true;
  if (overlay) {
    GAM_level_bitmap.north = GAM_GetNorthAngle();
    GAM_level_bitmap.overlay = I3D_driver->LoadTexture("dev\\tex\\map_overlay");
  }
  // The fog has to be read before the command is pressed, since pressing it changes the answer.
  // The flag tells HideLevelBitmap whether to press again.
  GAM_level_bitmap.fog_switched = IsFogOn();
  if (GAM_level_bitmap.fog_switched) ED_Menu_Pressed(FOG_SWITCH);
}

void GAM_SwitchToLevelBitmap(bool overlay) {
  if (GAM_level_bitmap.shown)
    HideLevelBitmap();
  else
    ShowLevelBitmap(overlay);
  // By now the flag has its new value, so the optimisation is off just as long as the map is
  // shown.
  COM_REN_DisableSectorOptimalizatin(GAM_level_bitmap.shown);
}

// The scale is a tenth of the scene's width along x: an extent from -200 to 300 gives 50.
void GAM_SCN_PROP_Set_LBM_scale() {
  float low = 0, high = 0;
  I3D_driver->SceneExtent(&low, &high);
  // Written as a negation so that a NaN also leads to the fallback.
  if (!(high > low)) {  // the renderer knows the extent only once a game has been built
    s_bound box;
    ED_ENT_GetSceneBBox(&box, false);
    low = box.min_x;
    high = box.max_x;
  }
  // If the box has no width either, the old scale stays and the scene is not marked as changed.
  if (!(high > low)) return;
  ED_scene_state.bitmap_scale = 0.1f * (high - low);
  ED_scene.MarkChanged();
  ED_WIN_RefreshSceneProps();
}

// ---- the host's view settings ----

void GAM_set_I3D_Properties(s_GAM_Properties* properties) {
  constexpr float FIELD_OF_VIEW = 90;  // degrees, whatever the host says
  // The current background is written into the caller's structure first, so the assignment below
  // can't replace it.
  properties->ed_background = GAM_properties.ed_background;
  // This has to be compared before the assignment, after which both sides would be equal.
  const bool other_toolbar =
      properties->tb_big_icons != GAM_properties.tb_big_icons || properties->tb_column != GAM_properties.tb_column;
  GAM_properties = *properties;
  GAM_properties.fov = FIELD_OF_VIEW;
  GAM_free_camera.speed = GAM_properties.freecam_speed;
  if (other_toolbar) ED_TB_Close();
}

// Any nonzero value becomes 0 and 0 becomes 1. The toolbar is closed and the new value is stored
// under the name from which GAM_ED_TB_ReadProps reads it.
static void SwitchToolbar(u32* value, const char* name) {
  *value = !*value;
  ED_TB_Close();
  COM_REG_SetDword(name, *value);
}
static constexpr const char *ICON_SIZE = "KSE_ED_TB_ICONSIZE", *ORIENTATION = "KSE_ED_TB_ORIENTATION";
void GAM_ED_TB_SwitchIconSize() { SwitchToolbar(&GAM_properties.tb_big_icons, ICON_SIZE); }
void GAM_ED_TB_SwitchOrientation() { SwitchToolbar(&GAM_properties.tb_column, ORIENTATION); }
void GAM_ED_TB_ReadProps() {
  COM_REG_GetDword(ICON_SIZE, &GAM_properties.tb_big_icons, 0);
  COM_REG_GetDword(ORIENTATION, &GAM_properties.tb_column, 0);
  ED_TB_Close();
}

// When the map isn't shown, the result is false and the caller's buffer stays untouched.
bool GAM_GetSaveLevelBitmapStatus(char* out) {
  if (!GAM_level_bitmap.shown) return false;
  strcpy(out, (std::string(GAM_GetLevelSubDir()) + "\\level.bmp").c_str());
  return true;
}

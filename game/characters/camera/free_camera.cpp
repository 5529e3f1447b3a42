// Cameras that fly: by the user's hand, over the level's map, around a point of the edited scene.
#include <algorithm>
#include <cmath>

#include "engine/core/game_link.h"
#include "engine/core/messages.h"
#include "engine/desktop/loop.h"
#include "engine/desktop/windows.h"
#include "engine/input/input.h"
#include "engine/input/mouse_turn.h"
#include "engine/physics/character_move.h"
#include "game/characters/camera/camera.h"
#include "game/characters/hud/hud.h"
#include "game/characters/hud/spectator.h"
#include "game/core/frame_time.h"
#include "game/core/module.h"
#include "game/core/running_game.h"
#include "game/core/view_modes.h"
#include "game/scene/level_bitmap.h"
#include "game/scene/scenes.h"

s_GAM_FreeCamera GAM_free_camera;
bool GAM_cursor_free;

namespace {
constexpr float EDITOR_TURN = 0.004f;  // a designer looks at one place from all sides
// In radians, 86.4 degrees. Stopping short of straight up or down keeps a horizontal part in the
// view, so that yaw still means something there.
constexpr float STEEPEST = 1.5079645f;

// `place` holds a position only while `captured` is set, and `hidden` is set only together with
// `captured`. Release clears both.
struct {
  bool captured = false, hidden = false;
  POINT place{};
} g_cursor;

// Effects and animations are looked at as the scene is. In the sound test letters play sounds.
bool IsDesigners() { return GAM_state != GAM_STATE_GAME && GAM_state != GAM_STATE_SOUND_TEST; }

// Turns the free camera by the mouse. In multiplayer that needs no button; otherwise `hold2` must
// be down. Without it the angles stay, and the cursor goes back unless `hold` still has it.
void Look() {
  const s_INP_MouseState* mouse = INP_GetMouseState();
  const bool forced = GNT_game.IsMultiplayer();
  if (!mouse->hold2 && !forced) {
    if (!mouse->hold) GAM_CUR_Release();
    GAM_cursor_free = true;
    return;
  }
  if (!mouse->hold) GAM_CUR_Capture(IsDesigners());  // in a game the host has it anyway
  GAM_cursor_free = false;
  if (mouse->click2 && !IsDesigners()) return;  // part of the movement came before the button
  // The setting counts in percent: at 100 each mouse count turns by exactly INP_TURN_PER_COUNT.
  const float players_turn = 0.01f * INP_TURN_PER_COUNT * GAM_controls.mouse_sens;
  const float turn = IsDesigners() ? EDITOR_TURN : players_turn;
  GAM_free_camera.yaw -= static_cast<float>(mouse->dx) * turn;
  const float lift = static_cast<float>(mouse->dy) * turn;
  GAM_free_camera.pitch += GAM_controls.invert_mouse ? -lift : lift;
  GAM_free_camera.pitch = std::clamp(GAM_free_camera.pitch, -STEEPEST, STEEPEST);
}

// True: the players decide where a camera of a multiplayer game is.
bool FollowNetworkGame() {
  if (!GNT_game.IsMultiplayer()) return false;
  if (!COM_GetGameMode()) return true;  // no level tells yet where they are
  if (GM_hud.IsSpectating()) return GM_hud_spectator.mode != WATCH_FREE;
  GAM_free_camera.position = GNT_game.spectator_position;
  GAM_FreeCam_LookAlong(GNT_game.spectator_direction);
  return true;
}
}  // namespace

// May be called every frame: only the first call notes the cursor's place, so that later ones
// don't overwrite the spot to which Release returns it.
void GAM_CUR_Capture(bool hide) {
  if (!g_cursor.captured) {
    GetCursorPos(&g_cursor.place);
    g_cursor.captured = true;
  }
  // ShowCursor counts its calls instead of setting a state. The flag pairs each hide with one
  // show, or the cursor would stay hidden after the release.
  if (hide && !g_cursor.hidden) {
    ShowCursor(false);
    g_cursor.hidden = true;
  }
}

void GAM_CUR_Release() {
  if (!g_cursor.captured) return;
  SetCursorPos(g_cursor.place.x, g_cursor.place.y);
  g_cursor.captured = false;
  if (g_cursor.hidden) ShowCursor(true);
  g_cursor.hidden = false;
}

// Yaw 0 looks along +y, and a positive pitch looks down: (1, 0, 0) gives yaw -pi/2, (0, 1, 1)
// gives pitch -pi/4. The length doesn't matter, and a zero vector gives 0 for both.
void GAM_FreeCam_LookAlong(const c_Vector3& dir) {
  GAM_free_camera.yaw = -std::atan2(dir.x, dir.y);
  GAM_free_camera.pitch = -std::atan2(dir.z, std::hypot(dir.x, dir.y));
}

// `direction` indexes AXES, whose order is that of e_GAM_FreeCamStep, and must be below 6. Steps
// add up: opposite ones cancel, and forward with right at 8 m/s makes about 11.3 m/s.
void GAM_FreeCam_Step(u32 direction, c_Vector3* way) {
  static constexpr c_Vector3 AXES[] = {{0, 1, 0}, {0, -1, 0}, {-1, 0, 0}, {1, 0, 0}, {0, 0, 1}, {0, 0, -1}};
  // With almost no speed the camera would seem stuck, so it falls back to the default.
  if (GAM_free_camera.speed < 0.001f) GAM_free_camera.speed = 8;
  c_Matrix view;
  GAM_MAT_FromEuler(&view, GAM_free_camera.pitch, 0, -GAM_free_camera.yaw);
  *way += GAM_MAT_TransformVector(AXES[direction] * (GAM_free_camera.speed * GAM_time.real_dt), view);
}

// Turning comes before moving, so that the steps already follow this frame's yaw and pitch.
void GAM_FreeCam_DoTick() {
  if (GNT_IsReplaying()) return;
  if (FollowNetworkGame()) return;
  Look();

  // The place in this table and in LETTERS is the direction handed to GAM_FreeCam_Step, so both
  // must keep the order of e_GAM_FreeCamStep.
  static constexpr u32 KEYS[] = {KEY_UP, KEY_DOWN, KEY_LEFT, KEY_RIGHT, KEY_NUM_1, KEY_NUM_0};
  c_Vector3 way;
  // Letters are commands in the editor, but not while the view is turned.
  static constexpr u32 LETTERS[] = {KEY_W, KEY_S, KEY_A, KEY_D, KEY_E, KEY_Q};
  const bool turns = IsDesigners() && INP_GetMouseState()->hold2;
  for (u32 direction = 0; direction < std::size(KEYS); direction++)
    if (INP_GetKey(KEYS[direction]) || (turns && INP_GetKey(LETTERS[direction])) || GM_hud_spectator.Flies(direction))
      GAM_FreeCam_Step(direction, &way);
  if (GAM_options.GetFlag() && GAM_state == GAM_STATE_GAME) {
    // One ball, made at first use, serves all later frames; its place and way are therefore set
    // anew each time. `way` is already the distance of this frame, hence the step of 1.
    static s_COL_obj* const ball = COL_OBJ_Create(0.33f);
    s_COL_past_info contacts;
    COL_OBJ_SetPos(ball, &GAM_free_camera.position);
    COL_OBJ_SetDir(ball, &way);
    COL_OBJ_DoTick(ball, 1, nullptr, &contacts, false);
    COL_OBJ_GetPos(ball, &GAM_free_camera.position);
  } else {
    GAM_free_camera.position += way;
  }
  // Windows sends this message itself when the mouse moves. Sending it here lets the window choose
  // its cursor again while the mouse rests.
  if (HWND window = I3D_driver->MainWindow()) SendMessage(window, WM_SETCURSOR, 0, 0);
}

void GAM_LevelBitmapCam_Update(I3D_CameraProp* camera, float dt) {
  s_GAM_LevelBitmap& map = GAM_level_bitmap;
  c_Vector3 step{static_cast<float>(INP_GetKey(KEY_RIGHT) - INP_GetKey(KEY_LEFT)),
                 static_cast<float>(INP_GetKey(KEY_UP) - INP_GetKey(KEY_DOWN)), 0};
  // A key value of 1 pans 60 units per second at any frame rate: 420 with Ctrl, 9 with Shift, 63
  // with both.
  step *= dt * 60;
  if (INP_GetKey(KEY_LCTRL) || INP_GetKey(KEY_RCTRL)) step *= 7;
  if (INP_GetKey(KEY_LSHIFT) || INP_GetKey(KEY_RSHIFT)) step *= 0.15f;
  c_Matrix turned;
  GAM_MAT_RotationZ(&turned, map.north);
  // The pan turns by the same matrix as the camera's up vector below, so the arrow keys follow the
  // picture's edges and not the level's axes.
  map.pan += GAM_MAT_TransformVector(step, turned);

  camera->pos = {(map.bounds.min_x + map.bounds.max_x) * 0.5f + map.pan.x,
                 (map.bounds.min_y + map.bounds.max_y) * 0.5f + map.pan.y, map.bounds.max_z + 9900};
  camera->dir = {0, 0, -1};
  camera->up = GAM_MAT_TransformVector({0, 1, 0}, turned);
  // From 9900 above the highest point, these planes show what lies between 4900 above that point
  // and 2100 below it.
  camera->near_ = 5000;
  camera->far_ = 12000;
  // A scale of 100 gives 0.1 radians, about 990 metres across at the height of the highest point.
  camera->fov = ED_scene_state.bitmap_scale * 0.001f;  // a tenth of the level's width, seen from 10 km
  camera->scale2 = camera->fov * 0.71428573f;

  float zero_x = 0, zero_y = 0, ten_x = 0, ten_y = 0;
  I3D_driver->ProjectPoint({0, 0, 0}, &zero_x, &zero_y);
  I3D_driver->ProjectPoint({10, 0, 0}, &ten_x, &ten_y);
  // Two points 10 metres apart give the scale: 4 pixels between them mean 2.5 metres per pixel. If
  // they fall together, 0 is shown instead of a division by zero.
  const float pixels = std::hypot(ten_x - zero_x, ten_y - zero_y);
  constexpr std::string_view OWN = "time: ";  // what others tell stays for its time
  // The format must go on beginning with OWN, or the line would take itself for another's message
  // and not be renewed.
  if (const std::string_view told = OSI_Get(); told.empty() || told.starts_with(OWN))
    OSI_Set("time: %2.2f zero: %2.3f %2.3f  meters per pixel: %2.4f", dt, zero_x, zero_y, pixels > 0 ? 10 / pixels : 0);
}

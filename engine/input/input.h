// Keys, mouse and the player's control bindings, as they stand from one INP_Check to the next.
#pragma once

#include "base/types.h"

enum e_INP_DEVICE : u8 { INP_DEV_NONE = 0, INP_DEV_KEYBOARD = 1, INP_DEV_MOUSE = 2 };

// One binding: a key's scan code or one of the mouse codes below.
struct s_INP_UniControl {
  u8 device = INP_DEV_NONE, b1 = 0, code = 0, b3 = 0;
};

enum e_INP_MOUSE : u8 {
  INP_MOUSE_RIGHT = 0,
  INP_MOUSE_LEFT = 1,
  INP_MOUSE_BACK = 2,  // towards the user
  INP_MOUSE_AWAY = 3,
  INP_MOUSE_BUTTON1 = 4,
  INP_MOUSE_BUTTON2 = 5,
  INP_MOUSE_BUTTON3 = 6,
  INP_MOUSE_BUTTON4 = 7,
  INP_MOUSE_BUTTON5 = 8,
  INP_MOUSE_WHEEL_UP = 9,
  INP_MOUSE_WHEEL_DOWN = 10,
};

enum e_INP_KEY : u32 {
  KEY_ESCAPE = 1,
  KEY_1 = 2,
  KEY_0 = 11,
  KEY_BACKSPACE = 14,
  KEY_TAB = 15,
  KEY_Q = 16,  // letters by their place on the keyboard
  KEY_W = 17,
  KEY_E = 18,
  KEY_R = 19,
  KEY_I = 23,
  KEY_OPEN_BRACKET = 26,
  KEY_CLOSE_BRACKET = 27,
  KEY_ENTER = 28,
  KEY_LCTRL = 29,
  KEY_A = 30,
  KEY_S = 31,
  KEY_D = 32,
  KEY_SEMICOLON = 39,
  KEY_QUOTE = 40,
  KEY_GRAVE = 41,
  KEY_LSHIFT = 42,
  KEY_RSHIFT = 54,
  KEY_NUM_STAR = 55,
  KEY_LALT = 56,
  KEY_SPACE = 57,
  KEY_F1 = 59,
  KEY_F10 = 68,
  KEY_SCROLL_LOCK = 70,
  KEY_NUM_7 = 71,
  KEY_NUM_8 = 72,
  KEY_NUM_9 = 73,
  KEY_NUM_MINUS = 74,
  KEY_NUM_4 = 75,
  KEY_NUM_5 = 76,
  KEY_NUM_6 = 77,
  KEY_NUM_PLUS = 78,
  KEY_NUM_1 = 79,
  KEY_NUM_2 = 80,
  KEY_NUM_3 = 81,
  KEY_NUM_0 = 82,
  KEY_F11 = 87,
  KEY_F12 = 88,
  KEY_NUM_ENTER = 156,
  KEY_RCTRL = 157,
  KEY_NUM_SLASH = 181,
  KEY_RALT = 184,
  KEY_PAUSE = 197,
  KEY_UP = 200,
  KEY_PAGE_UP = 201,
  KEY_LEFT = 203,
  KEY_RIGHT = 205,
  KEY_DOWN = 208,
  KEY_PAGE_DOWN = 209,
};

struct s_INP_MouseProp {
  float sensitivity = 0;  // 0.1 to 1.1
};

// Movement since the last INP_Check; right and towards the user are positive, the wheel counts 120 a step.
struct s_INP_MouseState {
  i32 dx = 0, dy = 0, wheel = 0;
  bool click = false, click2 = false, click3 = false;  // first, second and third button went down in this frame
  bool hold = false, hold2 = false, hold3 = false;     // and are down
};

enum e_INP_MODE : u32 { INP_MODE_GAME = 0, INP_MODE_CONSOLE = 2 };
void INP_Check(float dt, u32 mode);  // takes over what was fed since the last call

bool INP_GetKey(u32 code);
bool INP_GetKeyJustPressed(u32 code);

// Clearing swallows: what is down reads as up until it was released and pressed again.
void INP_ClearKey(u32 code);
void INP_Clear();  // also forgets what is held: a dialog may have received the release
void INP_ClearAllDevices();
void INP_KeyDoDisable(u32 code, u32 mode);  // 0: bindings no longer see the key, 2: they do again

const s_INP_MouseState* INP_GetMouseState();
void INP_SetMouseProp(const s_INP_MouseProp* prop);
bool INP_GetMouseExclusive();
void INP_MouseSwitchCoopMode(bool exclusive);
void INP_KeyboardSwitchCoopMode(bool exclusive);  // false while a dialog takes text

float INP_UC_GetStatus(const s_INP_UniControl* control);  // 0 up, exactly 1 down, mouse direction: amount
bool INP_UC_GetStatusJustPressed(const s_INP_UniControl* control);
bool INP_UC_GetStatusShort(const s_INP_UniControl* control);  // released in this frame after a short press
bool INP_UC_GetStatusLong(const s_INP_UniControl* control);   // held for long
void INP_UC_Clear(const s_INP_UniControl* control);
bool INP_UC_GetNameW(const s_INP_UniControl* control, char16_t* out, u32 chars);  // false: nothing bound
bool INP_UC_SetAsync(s_INP_UniControl* out);  // true and the control that the user presses, to bind it

// How the host and the tests feed it.
void INP_HostKey(u32 scan, bool down);  // repeats are ignored
void INP_HostMouse(i32 dx, i32 dy);
void INP_HostButton(u32 n, bool down);  // 0 first, 1 second, 2 third, 3 and 4 side buttons
void INP_HostWheel(i32 delta);
void INP_HostFocus(bool on);    // off: everything is up
bool INP_HostIsDown(u32 scan);  // as fed, whatever the game has cleared

// The one table of keys: scan codes, the desktop's virtual keys, names and characters. 0: none.
u32 INP_ScanFromVk(u32 virtual_key);
u32 INP_VkFromScan(u32 scan);
u32 INP_ScanFromName(const char* name);  // "W", "Space", "Esc", "F12", in any case
const char* INP_KeyName(u32 scan);
u32 INP_CharFromVk(u32 virtual_key, bool shift);
u32 INP_VkFromChar(u32 character, bool* shift);

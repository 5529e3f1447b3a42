/*
 * Turns the host's key, button, wheel and movement events into a state that holds still for one
 * frame. The INP_Host functions feed switches and add up movement between frames; INP_Check,
 * called once a frame, derives from them what is down, just pressed or briefly pressed, and starts
 * the sums anew. Plain key queries and bindings then read the same switches, but disabling a key
 * affects bindings alone. INP_UC_SetAsync and INP_HostIsDown look at the fed state directly and
 * need no INP_Check.
 */
#include "engine/input/input.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "engine/input/mouse_turn.h"

namespace {

constexpr float LONG_PRESS = 0.25f;  // seconds

// One key, mouse button or wheel direction.
struct s_Switch {
  // The state that the host told last.
  bool fed = false;
  bool pressed = false;                   // since the last INP_Check
  bool pressed_async = false;             // since the last INP_UC_SetAsync
  bool swallowed = false;                 // cleared while down: up until the next press
  bool disabled = false, hidden = false;  // for bindings only; hidden lasts until the next press
  // What the game sees in this frame.
  bool down = false, just = false, short_press = false;
  float held = 0;

  void Feed(bool is_down) {
    // A repeated report of the same state, such as a key's auto-repeat, is no new press.
    if (is_down == fed) return;
    fed = is_down;
    // A release leaves `pressed` set, so a press that begins and ends between two checks is still
    // seen.
    if (!fed) return;
    pressed = true;
    pressed_async = true;
    swallowed = false;
    // A press made while disabled stays hidden even if the key is enabled before it is released.
    hidden = disabled;
  }
  void Check(float dt) {
    const bool was = down;
    down = (fed || pressed) && !swallowed;
    just = pressed && !swallowed;
    pressed = false;
    // Uses `held` from before this frame, so it must come before the next line. Held for 0.2 s and
    // released is short, 0.3 s is not; `just` catches a release and new press within one frame.
    short_press = was && (!down || just) && held < LONG_PRESS;
    held = just || !down ? 0 : held + dt;
  }
  void Swallow() {
    pressed = false;
    down = false;
    just = false;
    short_press = false;
    held = 0;
    // A key that is still held stays up until it is pressed again; one that is already released
    // has nothing to swallow.
    swallowed = fed;
  }
  bool Bound() const { return !disabled && !hidden; }
};

struct s_Input {
  s_Switch key[256];
  s_Switch mouse[INP_MOUSE_WHEEL_DOWN - INP_MOUSE_BUTTON1 + 1];
  i32 moved_x = 0, moved_y = 0, wheeled = 0;  // since the last INP_Check
  s_INP_MouseState state;
  u32 mode = INP_MODE_GAME;
  float sensitivity = 0.6f;
  bool mouse_exclusive = false, keyboard_exclusive = true;
};
s_Input input;

template <class F>
void ForAll(F f) {
  for (s_Switch& s : input.key) f(s);
  for (s_Switch& s : input.mouse) f(s);
}

void ForgetMovement() {
  input.moved_x = 0;
  input.moved_y = 0;
  input.wheeled = 0;
}

void DropMovement() {
  ForgetMovement();
  input.state = {};
}

// What still works while text is typed into the console.
bool WorksInConsole(u32 code) {
  return code == KEY_ESCAPE || code == KEY_GRAVE || (code >= KEY_F1 && code <= KEY_F10) || code == KEY_F11 ||
         code == KEY_F12 || code == KEY_LCTRL || code == KEY_RCTRL || code == KEY_LSHIFT || code == KEY_RSHIFT ||
         code == KEY_LALT || code == KEY_RALT;
}

const s_Switch* ReadKey(u32 code) {
  if (code == 0 || code > 255) return nullptr;
  // Console mode silences most keys here, and all bindings in ReadBinding.
  if (input.mode == INP_MODE_CONSOLE && !WorksInConsole(code)) return nullptr;
  return &input.key[code];
}

s_Switch* FindSwitch(const s_INP_UniControl* control) {
  if (!control) return nullptr;
  if (control->device == INP_DEV_KEYBOARD && control->code) return &input.key[control->code];
  if (control->device == INP_DEV_MOUSE && control->code >= INP_MOUSE_BUTTON1 && control->code <= INP_MOUSE_WHEEL_DOWN)
    return &input.mouse[control->code - INP_MOUSE_BUTTON1];
  return nullptr;
}

const s_Switch* ReadBinding(const s_INP_UniControl* control) {
  const s_Switch* s = input.mode == INP_MODE_CONSOLE ? nullptr : FindSwitch(control);
  return s && s->Bound() ? s : nullptr;
}

// Codes 0 to 3 are opposite directions in pairs, and the negative one counts as 0: with dx = -5,
// code 0 gives 0 and code 1 gives 5 counts times the factors. Callers must check the code.
float MouseAmount(u32 code) {
  const i32 counts[] = {input.state.dx, -input.state.dx, input.state.dy, -input.state.dy};
  return static_cast<float>(std::max(counts[code], 0)) * input.sensitivity * INP_TURN_PER_COUNT;
}

}  // namespace

void INP_Check(float dt, u32 mode) {
  input.mode = mode;
  // Before the mouse state is filled, which copies `just` and `down` from the switches.
  ForAll([&](s_Switch& s) { s.Check(dt); });
  input.state = {};
  if (mode != INP_MODE_CONSOLE) {
    const s_Switch* b = input.mouse;
    input.state = {input.moved_x, input.moved_y, input.wheeled, b[0].just, b[1].just,
                   b[2].just,     b[0].down,     b[1].down,     b[2].down};
  }
  // In console mode, too, so that movement made there does not arrive in the game later.
  ForgetMovement();
}

bool INP_GetKey(u32 code) {
  const s_Switch* key = ReadKey(code);
  return key && key->down;
}

bool INP_GetKeyJustPressed(u32 code) {
  const s_Switch* key = ReadKey(code);
  return key && key->just;
}

void INP_ClearKey(u32 code) {
  if (code < 256) input.key[code].Swallow();
}

void INP_Clear() {
  ForAll([](s_Switch& s) {
    // Forgets that the key is held, so the host's next report of it counts as a new press.
    // INP_ClearAllDevices keeps `fed`, and a held key there needs a release first.
    s.fed = false;
    s.Swallow();
  });
  DropMovement();
}

void INP_ClearAllDevices() {
  ForAll([](s_Switch& s) { s.Swallow(); });
  DropMovement();
}

void INP_KeyDoDisable(u32 code, u32 mode) {
  if (code > 255) return;
  s_Switch& key = input.key[code];
  key.disabled = mode == 0;
  // Hides the press that is under way as well, and enabling does not bring it back.
  if (key.disabled) key.hidden = true;
  // A key at rest has no press to hide.
  if (!key.fed && !key.down && !key.pressed) key.hidden = false;
}

const s_INP_MouseState* INP_GetMouseState() { return &input.state; }

void INP_SetMouseProp(const s_INP_MouseProp* prop) {
  // The finite test comes first because clamp would let a NaN through.
  if (prop && std::isfinite(prop->sensitivity)) input.sensitivity = std::clamp(prop->sensitivity, 0.1f, 1.1f);
}

bool INP_GetMouseExclusive() { return input.mouse_exclusive; }
void INP_MouseSwitchCoopMode(bool exclusive) { input.mouse_exclusive = exclusive; }

void INP_KeyboardSwitchCoopMode(bool exclusive) {
  input.keyboard_exclusive = exclusive;
  if (exclusive) return;
  for (s_Switch& key : input.key) {
    // INP_HostKey passes no presses from now on, so what was held is dropped here.
    key.fed = false;
    key.Swallow();
  }
}

float INP_UC_GetStatus(const s_INP_UniControl* control) {
  // Movement gives an amount that may exceed 1; buttons and keys give 1 or 0.
  if (control && control->device == INP_DEV_MOUSE && control->code <= INP_MOUSE_AWAY) return MouseAmount(control->code);
  const s_Switch* s = ReadBinding(control);
  return s && s->down ? 1.0f : 0.0f;
}

bool INP_UC_GetStatusJustPressed(const s_INP_UniControl* control) {
  const s_Switch* s = ReadBinding(control);
  return s && s->just;
}

bool INP_UC_GetStatusShort(const s_INP_UniControl* control) {
  const s_Switch* s = ReadBinding(control);
  return s && s->short_press;
}

bool INP_UC_GetStatusLong(const s_INP_UniControl* control) {
  const s_Switch* s = ReadBinding(control);
  // True in every frame from 0.25 s on, while the short press shows for one frame, at its end.
  return s && s->down && s->held >= LONG_PRESS;
}

void INP_UC_Clear(const s_INP_UniControl* control) {
  if (s_Switch* s = FindSwitch(control)) s->Swallow();
  // Drops movement in all directions and the wheel, not just the direction asked for.
  if (control && control->device == INP_DEV_MOUSE && control->code <= INP_MOUSE_AWAY) DropMovement();
}

bool INP_UC_GetNameW(const s_INP_UniControl* control, char16_t* out, u32 chars) {
  static constexpr const char* MOUSE[] = {"Mouse right", "Mouse left", "Mouse back", "Mouse forward",
                                          "Mouse 1",     "Mouse 2",    "Mouse 3",    "Mouse 4",
                                          "Mouse 5",     "Wheel up",   "Wheel down"};
  const char* name = nullptr;
  if (control && control->device == INP_DEV_KEYBOARD) name = INP_KeyName(control->code);
  if (control && control->device == INP_DEV_MOUSE && control->code < std::size(MOUSE)) name = MOUSE[control->code];
  // Without a buffer it only tells whether the control has a name.
  if (!out || !chars) return name != nullptr;
  u32 n = 0;
  // Leaves room for the zero: with 4 chars "Mouse 1" becomes "Mou". The cast keeps bytes above 127
  // from turning negative.
  for (; name && name[n] && n + 1 < chars; n++) out[n] = static_cast<u8>(name[n]);
  out[n] = 0;
  return name != nullptr;
}

bool INP_UC_SetAsync(s_INP_UniControl* out) {
  const auto take = [&](bool s_Switch::*what) {
    for (u32 i = 1; i < 256; i++)
      if (input.key[i].*what) {
        *out = {INP_DEV_KEYBOARD, 0, static_cast<u8>(i), 0};
        return true;
      }
    for (u32 i = 0; i < std::size(input.mouse); i++)
      if (input.mouse[i].*what) {
        *out = {INP_DEV_MOUSE, 0, static_cast<u8>(INP_MOUSE_BUTTON1 + i), 0};
        return true;
      }
    return false;
  };
  if (!out) return false;
  // A press since the last call wins over a key that is merely held. Within each pass keys come
  // before mouse buttons and lower codes first.
  const bool found = take(&s_Switch::pressed_async) || take(&s_Switch::fed);
  ForAll([](s_Switch& s) { s.pressed_async = false; });
  return found;
}

void INP_HostKey(u32 scan, bool down) {
  // Releases pass even without exclusive mode, so that no key stays stuck down.
  if (scan && scan < 256 && (input.keyboard_exclusive || !down)) input.key[scan].Feed(down);
}

void INP_HostMouse(i32 dx, i32 dy) {
  // Limits each report, so that it takes over 2000 extreme ones in a frame to overflow the sums.
  constexpr i32 MOST = 1000000;
  input.moved_x += std::clamp(dx, -MOST, MOST);
  input.moved_y += std::clamp(dy, -MOST, MOST);
}

void INP_HostButton(u32 n, bool down) {
  if (n <= INP_MOUSE_BUTTON5 - INP_MOUSE_BUTTON1) input.mouse[n].Feed(down);
}

// A step of the wheel is a press that is over at once.
void INP_HostWheel(i32 delta) {
  input.wheeled += delta;
  if (!delta) return;
  s_Switch& s = input.mouse[(delta > 0 ? INP_MOUSE_WHEEL_UP : INP_MOUSE_WHEEL_DOWN) - INP_MOUSE_BUTTON1];
  s.Feed(true);
  s.Feed(false);
}

void INP_HostFocus(bool on) {
  if (on) return DropMovement();  // the mouse has moved for others
  ForAll([](s_Switch& s) {
    s.fed = false;
    // `down` is left to the next INP_Check, which sees the switch as released.
    s.pressed = false;
  });
}

// The host's view: swallowing, disabling and console mode do not count.
bool INP_HostIsDown(u32 scan) { return scan < 256 && input.key[scan].fed; }

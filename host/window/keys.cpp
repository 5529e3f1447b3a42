#include "host/window/keys.h"

#include <algorithm>
#include <iterator>

#include "engine/input/input.h"

namespace {

// The game's key codes in the order of SDL's, from SDL_SCANCODE_A on.
constexpr u8 FROM_A[] = {
    30, 48, 46, 32, 18, 33, 34, 35, 23, 36, 37, 38, 50, 49, 24, 25, 16, 19, 31, 20, 22, 47, 17, 45, 21, 44,  // A to Z
    2, 3, 4, 5, 6, 7, 8, 9, 10, 11,                                                                          // 1 to 0
    28, 1, 14, 15, 57,                                   // Enter, Esc, Backspace, Tab, Space
    12, 13, 26, 27, 43, 43, 39, 40, 41, 51, 52, 53,      // - = [ ] \ \ ; ' ` , . /
    58, 59, 60, 61, 62, 63, 64, 65, 66, 67, 68, 87, 88,  // Caps Lock, F1 to F12
    0, 70, 197, 210, 199, 201, 211, 207, 209,    // Print, Scroll Lock, Pause, Insert, Home, Page Up, Delete, End, Page
                                                 // Down
    205, 203, 208, 200,                          // Right, Left, Down, Up
    69, 181, 55, 74, 78, 156,                    // Num Lock, / * - + Enter
    79, 80, 81, 75, 76, 77, 71, 72, 73, 82, 83,  // 1 to 9, 0, .
};
static_assert(SDL_SCANCODE_A + std::size(FROM_A) == SDL_SCANCODE_NONUSBACKSLASH);

}  // namespace

u32 KeyPlace(SDL_Scancode code) {
  if (code >= SDL_SCANCODE_A && code < SDL_SCANCODE_NONUSBACKSLASH) return FROM_A[code - SDL_SCANCODE_A];
  switch (code) {
    case SDL_SCANCODE_NONUSBACKSLASH:
      return 86;  // between Left Shift and Z
    case SDL_SCANCODE_LCTRL:
      return KEY_LCTRL;
    case SDL_SCANCODE_LSHIFT:
      return KEY_LSHIFT;
    case SDL_SCANCODE_LALT:
      return KEY_LALT;
    case SDL_SCANCODE_RCTRL:
      return KEY_RCTRL;
    case SDL_SCANCODE_RSHIFT:
      return KEY_RSHIFT;
    case SDL_SCANCODE_RALT:
      return KEY_RALT;
    default:
      return 0;
  }
}

u32 KeyName(SDL_Keycode name, u32 place) {
  if (name >= 'a' && name <= 'z') return static_cast<u32>(name - 'a' + 'A');
  if (name >= '0' && name <= '9') return static_cast<u32>(name);
  const u32 vk = INP_VkFromScan(place);
  const bool is_letter = vk >= 'A' && vk <= 'Z';
  // Another alphabet has no letters for the commands, which then go by the place; else the layout has a sign there.
  constexpr SDL_Keycode BEHIND_LATIN = 0x250;
  const bool is_other_alphabet = name >= BEHIND_LATIN && !(name & SDLK_SCANCODE_MASK);
  return is_letter && !is_other_alphabet ? 0 : vk;
}

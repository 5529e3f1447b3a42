// What the options pages keep of the player's choices, besides the settings.
#pragma once
#include <array>
#include <span>
#include <vector>

#include "game/menus/options/applied.h"

// Key bindings and mouse of the last or the default preset. count: room in, number out; false = there was no room.
bool GAM_OPT_GetControlsSettings(s_OPT_Item* items, u32* count);

enum e_OPT_Scheme : u32 {
  OPT_SCHEME_DEFAULT,
  OPT_SCHEME_ARROWS,
  OPT_SCHEME_LEFT_HANDED,
  OPT_SCHEME_CLASSIC,
  OPT_SCHEME_CUSTOM
};
enum e_OPT_MouseItem : u32 { OPT_ITEM_INVERT = 33, OPT_ITEM_MOUSE_LOOK, OPT_ITEM_SENSITIVITY, OPT_ITEM_LOOK_FACTOR };

struct s_OPT_Action {  // something that a key can be bound to
  u32 item;
  u32 control;  // e_GAM_CTL
  u32 text, text_argument;
  const char* keys[OPT_SCHEME_CUSTOM];  // of each ready-made scheme; null: as in the first
};
std::span<const s_OPT_Action> GAM_OPT_GetActions();

// The player's own keys while one of the ready-made schemes holds.
constexpr const char* OPT_OWN_KEYS = "own_keys";

struct s_OPT_Controls {
  u32 scheme = OPT_SCHEME_DEFAULT;
  std::array<s_OPT_Item, OPT_CONTROLS_ITEMS> items;

  s_OPT_Controls();
  s_OPT_Item& operator[](u32 id) { return items[id - 1]; }
  void SetScheme(u32 wanted);                   // the mouse's values stay
  void Bind(u32 id, s_INP_UniControl control);  // takes it from whatever had it
  void Load(const char* file = "controls");
  void Store(const char* file = "controls") const;

 private:
  bool IsTaken(const s_OPT_Action& action);  // its key has another action, too
};

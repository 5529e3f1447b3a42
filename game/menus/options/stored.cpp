#include "game/menus/options/stored.h"

#include <algorithm>
#include <cstring>

#include "base/numbers.h"
#include "game/core/settings/profile_store.h"
#include "game/gui/texts.h"

namespace {

constexpr const char* FOLDER = "options";

// Default, arrow keys, left-handed, classic.
constexpr s_OPT_Action ACTIONS[] = {
    {1, TXT_FORWARD, 0, {"W", "Up", "I", "Up"}},
    {2, TXT_BACKWARD, 0, {"S", "Down", "K", "Down"}},
    {3, TXT_STEP_LEFT, 0, {"A", "Left", "J", "A"}},
    {4, TXT_STEP_RIGHT, 0, {"D", "Right", "L", "D"}},
    {5, TXT_TURN_LEFT, 0, {"Left", "A"}},
    {6, TXT_TURN_RIGHT, 0, {"Right", "D"}},
    {7, TXT_LOOK_UP, 0, {"Up", "W", nullptr, "W"}},
    {8, TXT_LOOK_DOWN, 0, {"Down", "S", nullptr, "S"}},
    {9, TXT_CENTRE_VIEW, 0, {"End", "K"}},
    {10, TXT_JUMP, 0, {"Space", "Right Ctrl"}},
    {11, TXT_CROUCH, 0, {"C", "End", "N"}},
    {12, TXT_PRONE, 0, {"X", "Home", "M"}},
    {13, TXT_LEAN_LEFT, 0, {"Q", "Delete", "U"}},
    {14, TXT_LEAN_RIGHT, 0, {"E", "Page Down", "O"}},
    {15, TXT_SPRINT, 0, {"Left Shift", "Right Shift", "Right Shift"}},
    {16, TXT_FIRE, 0, {"Mouse1", nullptr, nullptr, "Left Ctrl"}},
    {17, TXT_AIM, 0, {"Mouse2"}},
    {18, TXT_RELOAD, 0, {"R", "Backspace", "P"}},
    {19, TXT_FIRE_MODE, 0, {"B"}},
    {31, TXT_BAYONET, 0, {"U", nullptr, "E"}},
    {32, TXT_BUTT_STROKE, 0, {"Left Ctrl", nullptr, "Right Ctrl", "Right Ctrl"}},
    {20, TXT_USE, 0, {"F", "Enter", "H"}},
    {21, TXT_DROP, 0, {"G"}},
    {22, TXT_COMMAND_MENU, 0, {"V"}},
    {23, TXT_STATUS, 0, {"Tab"}},
    {25, TXT_WEAPON_SLOT, 1, {"1"}},
    {26, TXT_WEAPON_SLOT, 2, {"2"}},
    {27, TXT_WEAPON_SLOT, 3, {"3"}},
    {28, TXT_WEAPON_SLOT, 4, {"4"}},
    {29, TXT_WEAPON_SLOT, 5, {"5"}},
    {38, TXT_NEXT_WEAPON, 0, {"Wheel down", nullptr, nullptr, "]"}},
    {39, TXT_PREVIOUS_WEAPON, 0, {"Wheel up", nullptr, nullptr, "["}},
    {49, TXT_LAST_WEAPON, 0, {"Z"}},
    {44, TXT_BINOCULARS, 0, {"N", nullptr, "C"}},
    {30, TXT_LIMBO, 0, {"M", nullptr, "X"}},
    {42, TXT_QUICK_SAVE, 0, {"F5"}},
    {43, TXT_QUICK_LOAD, 0, {"F9"}},
    {47, TXT_CHAT, 0, {"T"}},
    {48, TXT_SIDE_CHAT, 0, {"Y"}},
    {51, TXT_CALL_MEDIC, 0, {"H", nullptr, "F"}},
    {52, TXT_CALL_AMMO, 0, {"J", nullptr, "D"}},
    {53, TXT_QUICK_COMMAND, 1, {"F1"}},
    {54, TXT_QUICK_COMMAND, 2, {"F2"}},
    {55, TXT_QUICK_COMMAND, 3, {"F3"}},
    {56, TXT_QUICK_COMMAND, 4, {"F4"}},
    {57, TXT_QUICK_COMMAND, 5, {"F6"}},
    {58, TXT_TEAM_COMMAND, 0, {"Left Alt"}},
    {59, TXT_SCREENSHOT, 0, {"F11"}},
};

s_INP_UniControl ControlOf(const char* key) {
  static constexpr std::pair<const char*, u8> MOUSE_KEYS[] = {{"Mouse1", INP_MOUSE_BUTTON1},
                                                              {"Mouse2", INP_MOUSE_BUTTON2},
                                                              {"Wheel up", INP_MOUSE_WHEEL_UP},
                                                              {"Wheel down", INP_MOUSE_WHEEL_DOWN}};
  for (const auto& [name, code] : MOUSE_KEYS)
    if (!strcmp(key, name)) return {INP_DEV_MOUSE, 0, code, 0};
  return {INP_DEV_KEYBOARD, 0, static_cast<u8>(INP_ScanFromName(key)), 0};
}

}  // namespace

std::span<const s_OPT_Action> GAM_OPT_GetActions() { return ACTIONS; }

s_OPT_Controls::s_OPT_Controls() {
  for (u32 i = 0; i < items.size(); i++) items[i].id = i + 1;
  (*this)[OPT_ITEM_MOUSE_LOOK].number = 1;
  (*this)[OPT_ITEM_SENSITIVITY].amount = (*this)[OPT_ITEM_LOOK_FACTOR].amount = 0.5f;
  SetScheme(OPT_SCHEME_DEFAULT);
}

void s_OPT_Controls::SetScheme(u32 wanted) {
  scheme = std::min<u32>(wanted, OPT_SCHEME_CUSTOM);
  if (scheme == OPT_SCHEME_CUSTOM) return;
  for (const s_OPT_Action& action : ACTIONS)
    (*this)[action.item].control = ControlOf(action.keys[scheme] ? action.keys[scheme] : action.keys[0]);
}

void s_OPT_Controls::Bind(u32 id, s_INP_UniControl control) {
  for (const s_OPT_Action& action : ACTIONS) {
    s_INP_UniControl& other = (*this)[action.item].control;
    if (other.device == control.device && other.code == control.code) other = {};
  }
  (*this)[id].control = control;
  scheme = OPT_SCHEME_CUSTOM;
}

// The scheme, then the value of each item.
void s_OPT_Controls::Load() {
  const std::vector<u32> words = GMENU_SaveDir_ReadWords(FOLDER, "controls");
  if (words.size() != 1 + items.size()) return;
  scheme = std::min<u32>(words[0], OPT_SCHEME_CUSTOM);
  for (size_t i = 0; i < items.size(); i++) items[i].number = static_cast<i32>(words[1 + i]);
  SetScheme(scheme);  // the scheme may have keys that it lacked when this was stored
  for (const u32 id : {OPT_ITEM_SENSITIVITY, OPT_ITEM_LOOK_FACTOR}) {
    float& amount = (*this)[id].amount;
    amount = IsFinite(amount) ? std::clamp(amount, 0.0f, 1.0f) : 0.5f;
  }
}

void s_OPT_Controls::Store() const {
  std::vector<u32> words = {scheme};
  for (const s_OPT_Item& item : items) words.push_back(static_cast<u32>(item.number));
  GMENU_SaveDir_WriteWords(FOLDER, "controls", words);
}

bool GAM_OPT_GetControlsSettings(s_OPT_Item* items, u32* count) {
  const bool fits = items && *count >= OPT_CONTROLS_ITEMS;
  *count = OPT_CONTROLS_ITEMS;
  if (!fits) return false;
  s_OPT_Controls controls;
  controls.Load();
  std::copy(controls.items.begin(), controls.items.end(), items);
  return true;
}

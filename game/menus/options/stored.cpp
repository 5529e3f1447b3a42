/*
 * Holds the actions that can be bound with their keys in each scheme, and reads and writes the
 * player's controls as a list of 32-bit words. A new s_OPT_Controls starts with the defaults; Load
 * then lays the stored words over them and Store writes them back in the same order. An item is
 * known in the file only by its position, so the numbers in ACTIONS must keep their meaning. There
 * is also a function that copies older files out of a profile folder, and one that hands the
 * loaded items to a caller's array.
 */
#include "game/menus/options/stored.h"

#include <algorithm>
#include <cstring>

#include "base/numbers.h"
#include "game/core/settings/profile_store.h"
#include "game/gui/texts.h"

namespace {

// Names the folder both in the save directory and in the profile folder from which files are taken
// over.
constexpr const char* FOLDER = "options";

// Default, arrow keys, left-handed, classic. A profile keeps the items in the order of their numbers: a new action
// takes the next one, by which those who have keys of their own get its default.
constexpr s_OPT_Action ACTIONS[] = {
    {1, CTL_FORWARD, TXT_FORWARD, 0, {"W", "Up", "I", "Up"}},
    {2, CTL_BACK, TXT_BACKWARD, 0, {"S", "Down", "K", "Down"}},
    {3, CTL_LEFT, TXT_STEP_LEFT, 0, {"A", "Left", "J", "A"}},
    {4, CTL_RIGHT, TXT_STEP_RIGHT, 0, {"D", "Right", "L", "D"}},
    {5, CTL_KEY_YAW_MINUS, TXT_TURN_LEFT, 0, {"Left", "A"}},
    {6, CTL_KEY_YAW_PLUS, TXT_TURN_RIGHT, 0, {"Right", "D"}},
    {7, CTL_KEY_PITCH_MINUS, TXT_LOOK_UP, 0, {"Up", "W", nullptr, "W"}},
    {8, CTL_KEY_PITCH_PLUS, TXT_LOOK_DOWN, 0, {"Down", "S", nullptr, "S"}},
    {9, CTL_CENTRE_VIEW, TXT_CENTRE_VIEW, 0, {"End", "K"}},
    {10, CTL_JUMP, TXT_JUMP, 0, {"Space", "Right Ctrl"}},
    {11, CTL_CROUCH, TXT_CROUCH, 0, {"C", "End", "N"}},
    {12, CTL_PRONE, TXT_PRONE, 0, {"X", "Home", "M"}},
    {13, CTL_LEAN_LEFT, TXT_LEAN_LEFT, 0, {"Q", "Delete", "U"}},
    {14, CTL_LEAN_RIGHT, TXT_LEAN_RIGHT, 0, {"E", "Page Down", "O"}},
    {15, CTL_SPRINT, TXT_SPRINT, 0, {"Left Shift", "Right Shift", "Right Shift"}},
    {16, CTL_FIRE, TXT_FIRE, 0, {"Mouse1", nullptr, nullptr, "Left Ctrl"}},
    {17, CTL_AIM, TXT_AIM, 0, {"Mouse2"}},
    {18, CTL_RELOAD, TXT_RELOAD, 0, {"R", "Backspace", "P"}},
    {19, CTL_FIRE_MODE, TXT_FIRE_MODE, 0, {"B"}},
    {31, CTL_BAYONET, TXT_BAYONET, 0, {"U", nullptr, "E"}},
    {32, CTL_BUTT_STROKE, TXT_BUTT_STROKE, 0, {"Left Ctrl", nullptr, "Right Ctrl", "Right Ctrl"}},
    {20, CTL_USE, TXT_USE, 0, {"F", "Enter", "H"}},
    {21, CTL_WEAPON_SPECIAL, TXT_DROP, 0, {"G"}},
    {22, CTL_COMMAND_MENU, TXT_COMMAND_MENU, 0, {"V"}},
    {23, CTL_HUD_PANEL, TXT_STATUS, 0, {"Tab"}},
    {25, CTL_WEAPON_SLOT, TXT_WEAPON_SLOT, 1, {"1"}},
    {26, CTL_WEAPON_SLOT + 1, TXT_WEAPON_SLOT, 2, {"2"}},
    {27, CTL_WEAPON_SLOT + 2, TXT_WEAPON_SLOT, 3, {"3"}},
    {28, CTL_WEAPON_SLOT + 3, TXT_WEAPON_SLOT, 4, {"4"}},
    {29, CTL_WEAPON_SLOT + 4, TXT_WEAPON_SLOT, 5, {"5"}},
    {38, CTL_WEAPON_NEXT, TXT_NEXT_WEAPON, 0, {"Wheel down", nullptr, nullptr, "]"}},
    {39, CTL_WEAPON_PREV, TXT_PREVIOUS_WEAPON, 0, {"Wheel up", nullptr, nullptr, "["}},
    {49, CTL_WEAPON_LAST, TXT_LAST_WEAPON, 0, {"Z"}},
    {44, CTL_BINOCULARS, TXT_BINOCULARS, 0, {"N", nullptr, "C"}},
    {30, CTL_LIMBO_MENU, TXT_LIMBO, 0, {"M", nullptr, "X"}},
    {42, CTL_QUICK_SAVE, TXT_QUICK_SAVE, 0, {"F5"}},
    {43, CTL_QUICK_LOAD, TXT_QUICK_LOAD, 0, {"F9"}},
    {47, CTL_CHAT, TXT_CHAT, 0, {"T"}},
    {48, CTL_SIDE_CHAT, TXT_SIDE_CHAT, 0, {"Y"}},
    {51, CTL_MEDIC, TXT_CALL_MEDIC, 0, {"H", nullptr, "F"}},
    {52, CTL_AMMO, TXT_CALL_AMMO, 0, {"J", nullptr, "D"}},
    {53, CTL_QUICK_KEY, TXT_QUICK_COMMAND, 1, {"F1"}},
    {54, CTL_QUICK_KEY + 1, TXT_QUICK_COMMAND, 2, {"F2"}},
    {55, CTL_QUICK_KEY + 2, TXT_QUICK_COMMAND, 3, {"F3"}},
    {56, CTL_QUICK_KEY + 3, TXT_QUICK_COMMAND, 4, {"F4"}},
    {57, CTL_QUICK_KEY + 4, TXT_QUICK_COMMAND, 5, {"F6"}},
    {58, CTL_TEAM_COMMAND, TXT_TEAM_COMMAND, 0, {"Left Alt"}},
    {59, CTL_SCREENSHOT, TXT_SCREENSHOT, 0, {"F11"}},
};
// Profiles of any version know these numbers, free ones as "has no key".
constexpr u32 ALWAYS_STORED = 59, ACTIONS_AMONG_THEM = 48;
// Stops the build when an action is added or removed among the numbers up to 59, or renumbered
// across that limit.
static_assert(std::ranges::count_if(ACTIONS, [](const s_OPT_Action& a) { return a.item <= ALWAYS_STORED; }) ==
              ACTIONS_AMONG_THEM);
// The highest number must equal the count of items, so a new action needs OPT_CONTROLS_ITEMS
// raised with it.
static_assert(std::ranges::max(ACTIONS, {}, &s_OPT_Action::item).item == OPT_CONTROLS_ITEMS);

// The four mouse names are tried first; any other name is looked up as a key of the keyboard.
// "Wheel up" gives a mouse control, "W" a scan code. The name must not be null.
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
  // Ids start at 1, as the numbers in ACTIONS do.
  for (u32 i = 0; i < items.size(); i++) items[i].id = i + 1;
  (*this)[OPT_ITEM_MOUSE_LOOK].number = 1;
  (*this)[OPT_ITEM_SENSITIVITY].amount = 0.5f;
  (*this)[OPT_ITEM_LOOK_FACTOR].amount = 0.5f;
  // Gives the actions their keys, so an object that never loads a file is complete.
  SetScheme(OPT_SCHEME_DEFAULT);
}

// Numbers above the custom scheme count as custom, which has no column of keys and leaves the
// present ones as they are. Any other scheme overwrites the key of every action.
void s_OPT_Controls::SetScheme(u32 wanted) {
  scheme = std::min<u32>(wanted, OPT_SCHEME_CUSTOM);
  if (scheme == OPT_SCHEME_CUSTOM) return;
  // An action without a key in the wanted column takes its default. In column 2 Jump has none and
  // gets Space, so the first key of an action must never be null.
  for (const s_OPT_Action& action : ACTIONS)
    (*this)[action.item].control = ControlOf(action.keys[scheme] ? action.keys[scheme] : action.keys[0]);
}

// One key serves one action: whoever had it loses it. The action itself may be cleared too if it
// already had this key, which is why the new key is set after the loop.
void s_OPT_Controls::Bind(u32 id, s_INP_UniControl control) {
  for (const s_OPT_Action& action : ACTIONS) {
    s_INP_UniControl& other = (*this)[action.item].control;
    if (other.device == control.device && other.code == control.code) other = {};
  }
  (*this)[id].control = control;
  // Without this, the next Load would call SetScheme with the old scheme and overwrite the
  // player's own key.
  scheme = OPT_SCHEME_CUSTOM;
}

// Compares device and code only, as Bind does. Two actions without a key also count as sharing
// one; Load then merely clears what is already empty.
bool s_OPT_Controls::IsTaken(const s_OPT_Action& action) {
  const s_INP_UniControl key = (*this)[action.item].control;
  return std::ranges::any_of(ACTIONS, [&](const s_OPT_Action& other) {
    const s_INP_UniControl& its = (*this)[other.item].control;
    return other.item != action.item && its.device == key.device && its.code == key.code;
  });
}

// The scheme, then the value of each item that there was when this was stored.
void s_OPT_Controls::Load(const char* file) {
  const std::vector<u32> words = GMENU_SaveDir_ReadWords(FOLDER, file);
  // A missing or empty file leaves the defaults of the constructor in place.
  if (words.empty()) return;
  // A file of 58 words holds the scheme and 57 items, so items 58 and 59 keep their defaults.
  // Words beyond the known items are ignored.
  const size_t stored = std::min(words.size() - 1, items.size());
  scheme = std::min<u32>(words[0], OPT_SCHEME_CUSTOM);
  // Each word is taken over as raw bits through number, whatever the item holds; the two amounts
  // are read from them further down.
  for (size_t i = 0; i < stored; i++) items[i].number = static_cast<i32>(words[1 + i]);
  // Keys that the player has set win over the defaults of newer actions. If Left Alt is bound to
  // Sprint in a file of 57 items, item 58, which has Left Alt by default, ends up without a key.
  for (const s_OPT_Action& action : ACTIONS)
    if (action.item > stored && IsTaken(action)) (*this)[action.item].control = {};
  SetScheme(scheme);  // the scheme may have keys that it lacked when this was stored
  for (const u32 id : {OPT_ITEM_SENSITIVITY, OPT_ITEM_LOOK_FACTOR}) {
    float& amount = (*this)[id].amount;
    // The check for a finite number comes first because clamp lets NaN through. An amount of 1.7
    // becomes 1, and NaN or infinity becomes 0.5.
    amount = IsFinite(amount) ? std::clamp(amount, 0.0f, 1.0f) : 0.5f;
  }
}

// Writes the scheme and then the items without their ids, the layout that Load expects.
void s_OPT_Controls::Store(const char* file) const {
  std::vector<u32> words = {scheme};
  for (const s_OPT_Item& item : items) words.push_back(static_cast<u32>(item.number));
  GMENU_SaveDir_WriteWords(FOLDER, file, words);
}

// A file that the save directory already has is left alone, so calling this again does not
// overwrite newer settings. Files that the profile folder lacks are skipped.
void GAM_OPT_TakeOverStored(const std::string& profile_folder) {
  c_GMENU_FileSystem before;
  before.SetDirectory(profile_folder.c_str());
  for (const char* const file : {"controls", OPT_OWN_KEYS, "inventory"})
    if (const auto bytes = before.Read(FOLDER, file); bytes && !GMENU_SaveDir_Open(FOLDER, file))
      GMENU_SaveDir_WriteText(FOLDER, file, *bytes);
}

bool GAM_OPT_GetControlsSettings(s_OPT_Item* items, u32* count) {
  // Worked out before count is overwritten with the size needed. A caller can pass null for the
  // items to learn that size: it gets false, and count is set.
  const bool fits = items && *count >= OPT_CONTROLS_ITEMS;
  *count = OPT_CONTROLS_ITEMS;
  if (!fits) return false;
  // Reads the stored file afresh, with the defaults wherever it has no value, and so knows nothing
  // of changes that an open page has not stored yet.
  s_OPT_Controls controls;
  controls.Load();
  std::copy(controls.items.begin(), controls.items.end(), items);
  return true;
}

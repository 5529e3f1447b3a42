/*
 * Runs a small list menu: it turns wheel movement into a highlighted item, and a click, the fire
 * control or a hotkey into a chosen one. Open or Refresh fills it from a prepared menu, Tick moves
 * the highlight and records the choice, and the owner collects that with GetChosen. An empty item
 * list is what makes a menu closed, so code that indexes the items must first know that there are
 * some. `scroll` and `highlighted` describe the same position and are set together by
 * SetHighlight.
 */
#include "game/characters/hud/menu.h"

#include <algorithm>

#include "engine/render/i3d_driver.h"
#include "game/characters/commands/use_prompt.h"
#include "game/characters/hud/hud.h"
#include "game/characters/hud/lines.h"
#include "game/core/module.h"

namespace {
constexpr u32 MOVE_SOUND = 472;
constexpr float ITEM_SCROLL = 5;  // of the scroll position; the wheel moves it by 1/24 for each of its units
constexpr float ROW_HEIGHT = 21, CAP = 3, WIDTH = 256, TITLE = 18, MENU_MARGIN = 10;
constexpr float TEXTURE_HEIGHT = 128;
constexpr float DOUBLE_CLICK = 0.4f;  // seconds

// The position at which an item rests. Tick reverses it with (scroll + 0.5) / 5: item 2 rests at
// 10.5, and 11 / 5 gives 2 again. A wheel movement of 120 units shifts the position by 5, one
// item.
float GetScroll(u32 index) { return static_cast<float>(index) * ITEM_SCROLL + 0.5f; }
}  // namespace

void c_GM_hud_menu::Open(const c_GM_hud_menu& source) {
  *this = source;
  // The copy above also brought the selection state of the source, so it is set anew here, with
  // any earlier choice forgotten.
  highlighted = initial;
  chosen = -1;
  scroll = GetScroll(highlighted);
  GM_hud.WeaponListClose();
}

// Position, delay, highlight and choice stay as they are, so a menu whose contents change while it
// is open does not jump under the player's hand.
void c_GM_hud_menu::Refresh(const c_GM_hud_menu& source) {
  type = source.type;
  owner = source.owner;
  title = source.title;
  items = source.items;
  initial = source.initial;
  clear_input = source.clear_input;
  if (highlighted >= items.size()) highlighted = initial;
}

// Leaves `chosen` alone, unlike Close. GetChosen drops it by itself once it finds the list empty.
void c_GM_hud_menu::Release() {
  type = 0;
  owner = 0;
  title.clear();
  items.clear();
}

void c_GM_hud_menu::Close() {
  Release();
  chosen = -1;
}

bool c_GM_hud_menu::GetChosen(u32* index, u32* value) {
  if (items.empty()) chosen = -1;
  // The upper bound matters because Refresh may have shortened the list since the choice. A valid
  // choice is not used up by reading: the answer stays true until the menu is closed or opened
  // again.
  if (chosen < 0 || chosen >= static_cast<i32>(items.size())) return false;
  *index = static_cast<u32>(chosen);
  *value = items[*index].value;
  return true;
}

bool c_GM_hud_menu::GetHighlighted(u32* index, u32* value) {
  *index = *value = 0;
  // Covers both an empty list and a highlight past the end. The results stay 0 and the menu is
  // closed.
  if (highlighted >= items.size()) {
    Close();
    return false;
  }
  *index = highlighted;
  *value = items[highlighted].value;
  return true;
}

void c_GM_hud_menu::FillDescription(const s_GM_pl_prompt& prompt) {
  type = prompt.type;
  owner = prompt.object;
  title = prompt.title;
  initial = prompt.initial;
  items.clear();
  for (const s_GM_pl_promptentry& entry : prompt.entries) {
    s_GM_hud_menuitem item{static_cast<u32>(entry.value), entry.disabled, {}, entry.text};
    // A key of 0 leaves the hotkey without a device, which TickChoice and Draw take as none.
    if (entry.hotkey) item.hotkey = {INP_DEV_KEYBOARD, 0, static_cast<u8>(entry.hotkey), 0};
    items.push_back(std::move(item));
  }
}

void c_GM_hud_menu::SetHighlight(u32 index) {
  highlighted = index;
  scroll = GetScroll(index);
}

// Looks downwards first and turns back if the end is disabled too. With items 1 and 2 of three
// disabled, a highlight on 1 goes to 2, back to 1 and ends on 0. If no item is enabled it ends on
// 0 as well, so a disabled item can be highlighted.
void c_GM_hud_menu::LeaveDisabledItem() {
  while (items[highlighted].disabled && highlighted + 1 < items.size()) SetHighlight(highlighted + 1);
  while (items[highlighted].disabled && highlighted > 0) SetHighlight(highlighted - 1);
}

void c_GM_hud_menu::MoveTo(u32 index) {
  // Fixed before `index` changes, so that disabled items are skipped in the direction in which the
  // wheel was turned.
  const bool down = index > highlighted;
  while (items[index].disabled) {
    if (down && ++index >= items.size()) {
      // Nothing can be chosen further down. The position returns to the current item, or the
      // movement would count again in the next tick.
      scroll = GetScroll(highlighted);
      return;
    }
    // Compares before it subtracts, so the function returns at item 0 before the wrapped index
    // could be used.
    if (!down && index-- == 0) return;
  }
  SetHighlight(index);
  GAM_HUD_PlaySound(MOVE_SOUND);
}

// What fires chooses as well, and is no shot then, nor right after it: who is asked for something stands before the
// weapon. While no menu shows yet, somebody only taps "use" in a fight, and shoots.
void c_GM_hud_menu::TickChoice() {
  const s_INP_UniControl& fire = GAM_controls.ctl[CTL_FIRE];
  if (INP_GetMouseState()->click || INP_UC_GetStatusJustPressed(&fire)) {
    // A click on a disabled item chooses nothing but is still used up by the lines below.
    if (!items[highlighted].disabled) chosen = static_cast<i32>(highlighted);
    if (delay <= 0) {
      INP_UC_Clear(&fire);
      GM_hud.double_click = DOUBLE_CLICK;
    }
    if (clear_input) INP_ClearAllDevices();
    return;
  }
  for (u32 i = 0; i < items.size(); i++) {
    const s_GM_hud_menuitem& item = items[i];
    // If several items share a hotkey, the first enabled one gets it.
    if (item.disabled || !item.hotkey.device || !INP_UC_GetStatusJustPressed(&item.hotkey)) continue;
    chosen = static_cast<i32>(i);
    INP_UC_Clear(&item.hotkey);
    return;
  }
}

void c_GM_hud_menu::Tick(float dt) {
  // The lines below subtract 1 from the size, which would wrap round for an empty list.
  if (items.empty()) return;
  delay -= dt;
  // The list may have become shorter since the last tick, and the functions below index with the
  // highlight unchecked.
  highlighted = std::min(highlighted, static_cast<u32>(items.size()) - 1);
  scroll = std::clamp(scroll - static_cast<float>(INP_GetMouseState()->wheel) / 24, 0.5f,
                      GetScroll(static_cast<u32>(items.size()) - 1));
  const u32 wanted = std::min(static_cast<u32>((scroll + 0.5f) * 0.2f), static_cast<u32>(items.size()) - 1);
  // Even without wheel movement the current item may be disabled, from the start or since a
  // refresh.
  if (wanted == highlighted)
    LeaveDisabledItem();
  else
    MoveTo(wanted);
  TickChoice();
}

// Names of players and maps have any length.
float c_GM_hud_menu::GetWidth() const {
  float longest = I3D_driver->TextWidth(3, 1, title.c_str());
  for (const s_GM_hud_menuitem& item : items)
    longest = std::max(longest, I3D_driver->TextWidth(3, 1, item.text.c_str()));
  // The texture's width is the least: a longest text of 300 gives 320, one of 100 gives 256.
  return std::max(WIDTH, longest + 2 * MENU_MARGIN);
}

void c_GM_hud_menu::Draw(float opacity) const {
  const float width = GetWidth();
  const u32 argb = GAM_HUD_Colour(HUD_WHITE, opacity * 255);
  // The title goes above `y`, so the rows stay where they are whether there is one or not.
  const float top = title.empty() ? y : y - TITLE;
  const s_HUD_Rect place{x, top, x + width, y + 2 * CAP + ROW_HEIGHT * static_cast<float>(items.size())};
  GAM_HUD_KeepFree(place);
  GAM_HUD_DrawStrip(place, opacity);
  {
    c_HUD_Quads quads(GM_hud.textures[HUD_TEX_MENU], WIDTH, TEXTURE_HEIGHT, c_HUD_Quads::PLAIN);
    float row_y = y;
    const auto strip = [&](float height, float v) {
      quads.Add({x, row_y, x + width, row_y + height}, {0, v, WIDTH, v + height}, argb);
      row_y += height;
    };
    // The texture holds the upper cap at 0, then the rows for normal, highlighted and disabled
    // items at 3, 24 and 45, and the lower cap at 66. Disabled wins over highlighted.
    strip(CAP, 0);
    for (u32 i = 0; i < items.size(); i++)
      strip(ROW_HEIGHT, CAP + (items[i].disabled ? 2 : i == highlighted ? 1 : 0) * ROW_HEIGHT);
    strip(CAP, CAP + 3 * ROW_HEIGHT);
  }

  if (!title.empty()) I3D_driver->Text(x + MENU_MARGIN, y - 15, 3, 1, 1, 0xFFFFFFFF, title.c_str());
  float row_y = y + 7;
  for (u32 i = 0; i < items.size(); i++, row_y += ROW_HEIGHT) {
    const s_GM_hud_menuitem& item = items[i];
    const u32 text_argb = item.disabled      ? GAM_HUD_Colour(0xAAAAAA, 130 * opacity)
                          : i == highlighted ? GAM_HUD_Colour(HUD_WHITE, 254 * opacity)
                                             : GAM_HUD_Colour(HUD_WHITE, 160 * opacity);
    I3D_driver->Text(x + MENU_MARGIN, row_y, 3, 1, 1, text_argb, item.text.c_str());
    char16_t key[32];
    if (!item.disabled && item.hotkey.device && INP_UC_GetNameW(&item.hotkey, key, std::size(key)))
      I3D_driver->Text(x + width - MENU_MARGIN - I3D_driver->TextWidth(3, 1, key), row_y, 3, 1, 1, text_argb, key);
  }
}

/*
 * Gathers keypad digits into a number while scroll lock is held and, at the first Tick after it is
 * let go, tries to give the weapon of that type to the local player. The outcome is shown as a
 * message, whether it worked or not. `number` is all that is kept between ticks, and 0 stands for
 * nothing typed. In multiplayer Tick does nothing.
 */
#include "game/level/debug_weapon_key.h"

#include <utility>

#include "base/format.h"
#include "engine/input/input.h"
#include "game/characters/hud/notices.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/weapons/weapon_system.h"

GM_OfLevel<c_GM_DebugWeaponKey, GM_NotSaved<"for developers">> GM_debug_weapon_key;

// A digit is taken only while the number is below a tenth of this, so it grows to at most 99999 *
// 10 + 9 = 999999; further digits are ignored and nothing overflows.
constexpr u32 LONGEST = 1000000;

static void Show(const std::u16string& text) { GM_notices.AddMessage(HUD_LIST_PICKUPS, text.c_str(), 5, 0xFFFF0000); }

template <class... A>
static std::u16string Text(const char16_t* format, const A&... args) {
  char16_t out[256];
  FMT_16(out, std::size(out), format, args...);
  return out;
}

// The weapon is looked up first, so an unknown number is reported even when there is no player.
// The player tests stand in the order in which each makes the next one possible.
static void Give(u32 type) {
  const c_tweap* weapon = GM_weapons.GetTweap(type);
  if (!weapon) return Show(Text(u"Weapon cheat, invalid weapon type: %d", type));
  const c_GNT_player* player = GNT_players->GetLocalNetPlayer();
  if (!player || !player->character || !player->IsInPlay()) return Show(u"Weapon cheat, no valid player found");
  player->character->inventory.GiveWeapon(type, true);
  Show(Text(u"Weapon cheat, weapon %s [nr: %d] added", weapon->GetUserName(), type));
}

void c_GM_DebugWeaponKey::Tick() {
  static constexpr u32 DIGITS[] = {KEY_NUM_0, KEY_NUM_1, KEY_NUM_2, KEY_NUM_3, KEY_NUM_4,
                                   KEY_NUM_5, KEY_NUM_6, KEY_NUM_7, KEY_NUM_8, KEY_NUM_9};
  if (GNT_game.IsMultiplayer()) return;
  if (INP_GetKey(KEY_SCROLL_LOCK)) {
    // Digits pressed within the same tick are added in rising order, whichever key came first.
    for (u32 digit = 0; digit < std::size(DIGITS); digit++)
      if (INP_GetKeyJustPressed(DIGITS[digit]) && number < LONGEST / 10) number = number * 10 + digit;
    // Leaves while the key is held, so a number is not used before it is complete.
    return;
  }
  // Set back to 0 as it is handed over, so that it is used once. Leading zeros change nothing: 0,
  // 4, 2 gives 42.
  if (number) Give(std::exchange(number, 0));
}

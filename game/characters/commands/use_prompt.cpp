/*
 * Shows the hint and the menu for the use key and carries out what is chosen. In each frame
 * DoTick_UsePrompt takes the possible actions from FindUseActions and compares them with the open
 * menu, which is then refreshed, closed or opened anew. An entry is taken by choosing it in the
 * menu or by letting go of the key. DoUse searches once more and acts only if the same things are
 * still offered. use_held links the frames: holding the key counts only as long as the press that
 * began it is still unused.
 */
#include "game/characters/commands/use_prompt.h"

#include <algorithm>

#include "base/format.h"
#include "engine/core/texts.h"
#include "game/ai/agent.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/characters/player_script.h"
#include "game/core/messages/sending.h"
#include "game/core/module.h"
#include "game/level/level.h"
#include "game/level/physics/doors.h"
#include "game/net/core/network_game.h"
#include "game/players/who_plays.h"
#include "game/weapons/items.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"

namespace {

constexpr float MENU_PLACE = 100, MENU_DELAY = 0.3f;  // a short press chooses the first entry unseen
constexpr float GIVE_UP_TIME = 5;                     // seconds until the next life is asked for without a key
constexpr float DOOR_STRENGTH = 1.5f;

// Whatever the world has changed meanwhile: the same things are offered for the same object.
bool IsSamePrompt(const s_GM_pl_prompt& a, const s_GM_pl_prompt& b) {
  // Disabled entries, key_text and `initial` aren't compared. So an entry that only becomes
  // disabled refreshes the open menu instead of closing it.
  return a.type == b.type && a.object == b.object &&
         std::equal(a.entries.begin(), a.entries.end(), b.entries.begin(), b.entries.end(),
                    [](const auto& x, const auto& y) { return x.value == y.value && x.text == y.text; });
}

s_GM_pl_prompt GetShownPrompt(const c_GM_hud_menu& menu) {
  s_GM_pl_prompt shown;
  // A closed menu gives an empty prompt, which equals the one for "nothing to offer"; then
  // DoTick_UsePrompt has nothing to do.
  if (!menu.IsOpen()) return shown;
  shown.type = menu.type;
  shown.object = menu.owner;
  for (const s_GM_hud_menuitem& item : menu.items)
    shown.entries.push_back({i32(item.value), item.disabled, 0, item.text});
  return shown;
}

bool IsOtherMenuOpen() {
  return std::any_of(GM_hud.menus + HUD_MENU_COMMANDS, GM_hud.menus + HUD_MENUS,
                     [](const c_GM_hud_menu& menu) { return menu.IsOpen(); });
}

// True when there are other seats than the one that a short press takes.
bool HasMoreSeats(const s_GM_pl_prompt& prompt) {
  const auto is_seat = [](const s_GM_pl_promptentry& entry) { return !entry.disabled && entry.value != -1; };
  return (prompt.type == PL_USE_ENTER || prompt.type == PL_USE_SEAT) &&
         std::ranges::count_if(prompt.entries, is_seat) > 1;
}

void ShowHint(const s_GM_pl_prompt& prompt, u32 icon) {
  constexpr u32 TEXT_MORE_SEATS = 3150;
  char16_t text[256] = u"", key[64];
  GAM_HUD_FormatKeyName(&GAM_controls.ctl[CTL_USE], key, std::size(key));
  // key_text is a whole format with a place for the key and goes before the entries. Otherwise the
  // hint names the entry at `initial`, and stays without text if that is the one that closes the
  // menu.
  if (!prompt.key_text.empty()) {
    FMT_16(text, std::size(text), prompt.key_text.c_str(), key);
  } else if (prompt.initial < prompt.entries.size() && prompt.entries[prompt.initial].value != -1) {
    const std::u16string more = HasMoreSeats(prompt) ? std::u16string(u" ") + WTXT_Get(TEXT_MORE_SEATS) : u"";
    FMT_16(text, std::size(text), u"%s %s%s", key, prompt.entries[prompt.initial].text, more);
  }
  GM_hud.SetActionHint(icon, text);
}

// The hint how to get out shows when the vehicle stands.
bool IsDriving(const c_GM_player& player) {
  constexpr float STANDS = 1;
  return player.link.type == PL_LINK_VEHICLE && player.link.vehicle->GetVelocity().Length() > STANDS;
}

void OpenMenu(c_GM_hud_menu* menu, const s_GM_pl_prompt& prompt) {
  c_GM_hud_menu fresh;
  fresh.FillDescription(prompt);
  fresh.x = fresh.y = MENU_PLACE;
  fresh.delay = MENU_DELAY;
  menu->Open(fresh);
}

}  // namespace

void c_GM_player::DoTick_UsePrompt(bool pressed, bool held) {
  c_GM_hud_menu& menu = GM_hud.menus[HUD_MENU_USE];
  // A press starts it, holding only continues it. Once use_held is false, a key that is still down
  // opens nothing until it is pressed again.
  bool keep = pressed || (held && use_held);
  s_GM_pl_prompt prompt;
  u32 icon;
  if (IsOtherMenuOpen()) {
    GM_hud.SetActionHint(0, nullptr);
    keep = false;
  } else if (FindUseActions(&icon, &prompt)) {
    if (IsDriving(*this))
      GM_hud.SetActionHint(0, nullptr);
    else
      ShowHint(prompt, icon);
    // With the key up the prompt is emptied after the hint is shown. It then differs from an open
    // menu, which leads to the branch below that closes it.
    if (!keep) prompt = {};
  } else {
    GM_hud.SetActionHint(0, nullptr);
    prompt = {};
  }

  const s_GM_pl_prompt shown = GetShownPrompt(menu);
  u32 index, value;
  if (IsSamePrompt(prompt, shown)) {
    if (!prompt.entries.empty()) {
      c_GM_hud_menu fresh;
      fresh.FillDescription(prompt);
      menu.Refresh(fresh);
      if (menu.GetChosen(&index, &value)) {
        // Closed before the action runs, and keep is cleared so that the key, still held, doesn't
        // open the next menu at once.
        menu.Close();
        DoUse(prompt, i32(value));
        keep = false;
      }
    }
  } else {
    // Letting go of the key takes the highlighted entry. If the offer changes while the key is
    // held, nothing is chosen: the old menu just closes and the new one opens. The entry has to be
    // read before Close.
    const bool chosen = menu.IsOpen() && !keep && menu.GetHighlighted(&index, &value);
    menu.Close();
    // Takes what the menu showed, as `prompt` is already empty or another one.
    if (chosen) DoUse(shown, i32(value));
    if (prompt.entries.empty())
      keep = false;
    else
      OpenMenu(&menu, prompt);
  }
  use_held = keep;
}

static void TakeItem(c_GM_player* p, s_GM_item* item) {
  u32 swap = 0;
  const u32 use = p->inventory.CanUseItem(item, &swap);
  // Asked again because the inventory may have changed since the offer. Results up to NOTHING mean
  // that there is nothing to take.
  if (use <= PL_ITEM_NOTHING) return;
  // An exchange drops the old weapon first; if that fails, the item isn't requested.
  if ((use == PL_ITEM_SWAP_WEAPON || use == PL_ITEM_SWAP_AMMO) && !p->inventory.DropWeapon(swap)) return;
  p->inventory.RequestItem(item, use, false);
}

static void UseDoor(c_GM_player* p, float strength) {
  c_Vector3 eye, dir;
  // Looks anew for the door from the present view, as the prompt for doors holds no object.
  p->GetWorldViewPos(&eye);
  p->GetViewDir(&dir);
  GNT_doors.Use(eye, dir, strength, p);
}

static void GiveUp(c_GM_player* p) {
  if (!p->IsLocalHuman() || p->pl_flags & PL_COMA_ACTION_USED) return;
  // The flag also stops FindUseActions from offering this again, so the request goes out once.
  p->pl_flags |= PL_COMA_ACTION_USED;
  GNT_SendToServer(CLN_COMA_DOEND, s_MSG_Player{u16(p->GetNetID())});
  GNT_main.client->local.press_fire_timer = GIVE_UP_TIME;
}

static void RequestGunnerAI() {
  c_GM_player* const gunner = GM_hud.GetWatchedPlayer();
  // The prompt doesn't say who was meant, so the watched player is taken and tested again.
  if (gunner && gunner->ai && gunner->GetPhase() == e_GM_pl_phase::alive && gunner->link.type == PL_LINK_GUN &&
      gunner->ai->props.mwpRange > 0)
    gunner->ai->gunner.GiveUpGun();
}

void c_GM_player::DoUse(const s_GM_pl_prompt& prompt, i32 choice) {
  s_GM_pl_prompt now;
  u32 icon;
  // The world may have changed since the menu was drawn, and `object` may be a pointer to
  // something that is gone. So the search is repeated, and below only `now` is used.
  if (choice == -1 || !FindUseActions(&icon, &now) || !IsSamePrompt(now, prompt)) return;
  switch (now.type) {
    case PL_USE_LEAVE_GUN:
      return link.UnlinkMwp(true);
    case PL_USE_SEAT:
      // The value -2 means getting out. The lock holds up a change of seat but isn't asked here.
      if (choice == -2) return link.LeaveVehicle(nullptr, 0);
      if (!(link.seat_lock > 0)) link.SwitchSeat(u32(choice), true);
      return;
    case PL_USE_TAKE_GUN:
      return link.LinkMwp(reinterpret_cast<c_GM_mwp*>(now.object), true);
    case PL_USE_ENTER:
      return link.EnterVehicle(reinterpret_cast<c_GM_vehicle*>(now.object), u32(choice), true);
    case PL_USE_SCENE_OBJECT:
      return GM_level.UseSceneObject(reinterpret_cast<s_NOD*>(now.object), gnt_player);
    case PL_USE_DOOR_PUSH:
    case PL_USE_DOOR_PULL:
      // Value 1 is the second entry, the opposite movement, hence the negative strength.
      return UseDoor(this, choice == 1 ? -DOOR_STRENGTH : DOOR_STRENGTH);
    case PL_USE_DOOR:
      return UseDoor(this, 0);
    case PL_USE_WEAPON:
      if (c_weap* const weapon = GetCurWeapon()) weapon->ScrWeap_UsePressed(u32(choice));
      return;
    case PL_USE_COMA:
      if (choice == 1) GiveUp(this);
      return;
    case PL_USE_ITEM:
      return TakeItem(this, reinterpret_cast<s_GM_item*>(now.object));
    case PL_USE_MEDIC:
      return RequestMedic();
    case PL_USE_AMMO:
      return CallForAmmo();
    case PL_USE_INTERACT: {
      // Here `object` is a net ID and no pointer, so the player is looked up and may be missing.
      // Then, or when he has no script, nothing happens.
      const c_GM_player* const other = GNT_players->FindGMPlayer(u32(now.object));
      if (other && other->gnt_player && other->gnt_player->info.script)
        other->gnt_player->info.script->_Call_Interaction(gnt_player, u32(choice));
      return;
    }
    case PL_USE_GUNNER:
      return RequestGunnerAI();
  }
}

// Choosing, changing and dropping weapons by keys.
#include <algorithm>

#include "game/characters/first_person_hands.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/weapons/items.h"
#include "game/weapons/weapon.h"

namespace {

// Turns weapon keys into changes and drops, and runs the clock of the change in progress.
// DoTick_WeaponKeys first notes a new weapon type, then serves the open list or the slot keys, and
// last calls AdvanceChange. That final step runs without input too, so a change that has begun
// still ends. The keys only start a change through ChangeWeapon; `held` follows once the old
// weapon is away.
constexpr u32 FREE_SLOT_KEY = 5;  // opens a menu of its own

void UseWeaponList(c_GM_player* p, s_GM_pl_input* input) {
  if (input->fire_pressed) {
    GM_hud.WeaponListChoose(p);
  } else if (input->PressesAim()) {
    GM_hud.WeaponListClose();
    p->pl_flags |= PL_AIM_LATCH;
  }
  // The click was meant for the list, so whatever reads this input later must not fire or drop
  // with it.
  input->ClearTriggers();
  input->drop_weapon = false;
}

void UseSlotKeys(c_GM_player* p, const s_GM_pl_input& input) {
  for (u32 key = 0; key < PL_SLOT_KEYS; key++)
    if (input.slot_key[key]) {
      if (key != FREE_SLOT_KEY) p->inventory.NextWeaponInSlot(key);
      // The lowest pressed key wins, and the free slot's key ends the search too, without choosing
      // anything.
      return;
    }
}

void AdvanceChange(c_GM_player* p, float dt) {
  if (p->inventory.change == PL_CHANGE_NONE) return;
  p->inventory.change_time -= dt;
  if (p->inventory.change_time > 0) return;
  // The second half is over, and the hands are free for another change.
  if (p->inventory.change == PL_CHANGE_TAKE) {
    p->inventory.change = PL_CHANGE_NONE;
    return;
  }
  p->inventory.change = PL_CHANGE_TAKE;
  // The place in hand switches between the two animations, so `held` must be set before FPV_TAKE
  // starts and before GetCurWeapon is asked for the new weapon.
  p->inventory.held.slot = p->inventory.next.slot;
  p->inventory.held.index = p->inventory.next.index;
  p->inventory.change_time = p->inventory.held.slot == PL_NO_SLOT ? 0 : GM_fpv.SetAction(p, FPV_TAKE, nullptr, 0);
  if (c_weap* const taken = p->GetCurWeapon()) taken->Scr3pv_Taken();
}

// The next weapon of the slot that its script lets take, from `first` on; false when there is none but the one in hand.
bool FindSelectable(const c_GM_player& p, u32 slot, u32 first, s_GM_pl_weapsel* out) {
  const u32 count = p.inventory.count[slot];
  for (u32 i = 0; i < count; i++) {
    // The search wraps round: with 3 weapons and `first` at 3 it visits 0, 1, 2.
    const u32 index = (first + i) % count;
    // Starting behind the weapon in hand, it comes up last, so meeting it means that no other can
    // be taken.
    if (slot == p.inventory.held.slot && index == p.inventory.held.index) return false;
    c_weap* const weapon = p.inventory.weapons[slot][index];
    if (!weapon) return false;  // one of the scripts has taken it away
    if (!weapon->ScrWeap_CanSelect()) continue;
    *out = {u8(slot), u8(index)};
    return true;
  }
  return false;
}

}  // namespace

void s_GM_pl_inventory::DoTick_WeaponKeys(float dt, s_GM_pl_input* input) {
  if (input && owner->IsLocalHuman()) {
    const c_weap* const weapon = owner->GetCurWeapon();
    // Noted before the keys are read, so that SelectLastWeapon works with the current pair. Having
    // no weapon at all changes neither type.
    if (weapon && weapon->type->id != held_type) {
      last_type = held_type;
      held_type = weapon->type->id;
    }
    if (held.slot == PL_NO_SLOT)  // it was taken away, or he has set it down
      SelectBestWeapon(false, true);
    else if (input->last_weapon)
      SelectLastWeapon();
    else if (input->weapon_menu_next)
      GM_hud.WeaponListNext(owner);
    else if (input->weapon_menu_prev)
      GM_hud.WeaponListPrev(owner);
  }
  const bool has_list = input && owner->IsLocalHuman() && GM_hud.IsWeaponListOpen();
  // The slot key closes the list and is not lost: the second test of the list sends it on to
  // UseSlotKeys in the same tick.
  if (has_list && std::ranges::find(input->slot_key, true) != std::end(input->slot_key)) GM_hud.WeaponListClose();
  if (has_list && GM_hud.IsWeaponListOpen())
    UseWeaponList(owner, input);
  else if (input)
    UseSlotKeys(owner, *input);
  AdvanceChange(owner, dt);
}

void s_GM_pl_inventory::NextWeaponInSlot(u32 slot) {
  if (slot >= PL_SLOTS || !count[slot]) return;
  c_weap* const in_hand = owner->GetCurWeapon();
  if (in_hand && !in_hand->ScrWeap_CanUnselect()) return;
  s_GM_pl_weapsel chosen;
  // In another slot the search begins at 0. ChangeWeapon waits for idle hands here, so a key
  // pressed during a change is ignored.
  if (FindSelectable(*owner, slot, slot == held.slot ? held.index + 1u : 0, &chosen))
    ChangeWeapon(&chosen, true, true, 0);
}

bool s_GM_pl_inventory::SelectWeaponOfType(u32 type, bool at_once) {
  s_GM_pl_weapsel place;
  if (!FindWeaponSlot(type, &place.slot, &place.index)) return false;
  // At once means no animation, a running change cut short, and no message to the server.
  if (at_once) {
    held.slot = place.slot;
    held.index = place.index;
    change = PL_CHANGE_NONE;
  } else {
    ChangeWeapon(&place, true, true, 0);
  }
  // True says that he carries the weapon, not that a change has begun: ChangeWeapon may have
  // ignored the call.
  return true;
}

bool s_GM_pl_inventory::DropWeapon(u32 type) {
  if (change != PL_CHANGE_NONE) return false;
  c_weap* const weapon = type ? GetWeapon(type) : owner->GetCurWeapon();
  if (!weapon || weapon->flags & WF_NO_DROP) return false;
  const u32 id = weapon->type->id;
  u32 item = 0;
  // The weapon's script may name the item; otherwise it is looked up by weapon type. With neither,
  // the weapon can't be dropped.
  if (!weapon->ScrWeap_GetItemToDrop(&item)) item = GM_items.FindTypeByWeap(id);
  if (!item || !GNT_game.IsRunning()) return false;
  s_GM_item_state state;
  weapon->GetDropState(&state);
  s_MSG_WeaponDrop message{owner->GetNetID(), id, item, {state.rounds[0], state.rounds[1]}, state.bayonet, state.batch};
  GNT_SendToServer(CLN_WEAPDROP, message);
  // On a server this method starts no change of its own; elsewhere the weapon leaves the hands
  // without waiting for an answer.
  if (!GNT_game.IsServer()) ChangeWeapon(nullptr, false, false, id);
  return true;
}

// Changing the weapon in hand, using it, and what others see of it.
#include "base/numbers.h"
#include "engine/render/sectors.h"
#include "engine/scene/node.h"
#include "engine/skeleton/attachments.h"
#include "game/characters/anim/cutscene.h"
#include "game/characters/first_person_hands.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/seat.h"
#include "game/weapons/weapon.h"

// Starts changes of the weapon in hand, passes keys and shots to it, and tells the server which
// one it is. The selecting methods work out a slot and index and hand them to ChangeWeapon. That
// only notes the goal in `next` and starts the putting away; the tick in DoTick_WeaponKeys moves
// `next` into `held` when change_time has run out. Without a place, the weapon is let go instead.
void s_GM_pl_inventory::ChangeWeapon(const s_GM_pl_weapsel* place, bool only_idle, bool animate, u32 release) {
  c_weap* in_hand = owner->GetCurWeapon();
  if (place) {
    if (only_idle && change != PL_CHANGE_NONE) return;
    const bool empty_hands = place->slot == 0 && place->index == 0;
    // Slot 0, index 0 passes even when that slot is empty; any other place must hold a weapon, so
    // index 3 of a slot with 3 is refused.
    if (!empty_hands && (place->slot >= PL_SLOTS || place->index >= count[place->slot])) return;
    // A call that need not wait for idle hands can replace the goal while the old weapon is still
    // going away.
    next = *place;
    if (!animate || change != PL_CHANGE_PUT_AWAY)  // else the weapon in hand is on its way out already
      change_time = animate ? GM_fpv.SetAction(owner, FPV_HIDE, nullptr, 0) : 0;
    change = PL_CHANGE_PUT_AWAY;
    // Only the calls that wait for idle hands tell the server from here; after the others that is
    // left to the caller, as TakeWeapon does with TellWeapon.
    if (!only_idle) return;
    const c_weap* wanted = place->index < count[place->slot] ? weapons[place->slot][place->index] : nullptr;
    return TellWeapon(wanted ? wanted->type->id : 0);
  }

  // A weapon that is not in hand goes almost at once and without an animation, and a running
  // change is not touched.
  if (release && (!in_hand || in_hand->type->id != release)) {
    if (c_weap* carried = GetWeapon(release)) carried->SetReleaseTimer(1e-5f);
    return;
  }
  change = PL_CHANGE_PUT_AWAY;
  change_time = 0;
  // The default place is slot 0, index 0: the empty hands. With nothing in hand change_time stays
  // 0, so the next tick moves on at once.
  next = {};
  if (!in_hand) return;
  GM_fpv.SetAction(owner, FPV_DROP, nullptr, 0);
  // Stances up to PL_PRONE have an animation each; any later one uses that for standing, which
  // keeps the index inside those entries.
  if (c_ske_stream* stream =
          in_hand->type->anims_3pv[W3PV_DROP + (owner->stance.now <= PL_PRONE ? owner->stance.now : PL_STAND)])
    owner->anims.PlayUserAnim(stream, 0.1f, 0.4f, 1, 0, nullptr, 0, 0, 0);
  // The release timer gets the same time as the change, so the weapon is kept while its animation
  // runs.
  change_time = in_hand->type->GetAnimTime(in_hand->anim_set);
  in_hand->SetReleaseTimer(change_time);
}

u32* s_GM_pl_inventory::GetPutAway() const {
  // A reference, because callers get the address of the live field and write through it. Pointing
  // comes before a film.
  u32& for_pointing = owner->team_cmd.stored_weapon;
  return for_pointing ? &for_pointing : GAM_CED_GetPutAway(owner);
}

void s_GM_pl_inventory::TakeInHand(u32 type, bool at_once) {
  s_GM_pl_weapsel place;
  if (!FindWeaponSlot(type, &place.slot, &place.index)) return;
  // While his hands are taken, the new weapon becomes the one he gets back afterwards, and no
  // change starts.
  if (u32* const put_away = GetPutAway()) {
    *put_away = type;
    return;
  }
  if (at_once)
    StartWeaponTake(place);
  else
    ChangeWeapon(&place, false, true, 0);
}

void s_GM_pl_inventory::TellWeapon(u32 type) const {
  if (owner->gnt_player && GNT_game.IsRunning())
    GNT_SendToServer(CLN_WEAPCHANGE, s_MSG_PlayerWeapon{static_cast<u16>(owner->GetNetID()), static_cast<u16>(type)});
}

void s_GM_pl_inventory::HolsterWeapon(bool no_animation, bool only_idle) {
  const s_GM_pl_weapsel empty_hands;
  ChangeWeapon(&empty_hands, only_idle, !no_animation, 0);
}

void s_GM_pl_inventory::SelectBestWeapon(bool no_animation, bool only_idle) {
  // Index 1 is the first weapon behind the empty hands. Later lines override earlier ones, so slot
  // 2 wins over 1 and 1 over 0: counts of 2, 1, 0 give slot 1, index 0.
  s_GM_pl_weapsel best{0, static_cast<u8>(count[0] >= 2)};
  if (count[1]) best = {1, 0};
  if (count[2]) best = {2, 0};
  ChangeWeapon(&best, only_idle, !no_animation, 0);
}

void s_GM_pl_inventory::FillEmptyHands() {
  const c_weap* const chosen = GetChosen();
  if (!chosen || chosen->type->id == PL_EMPTY_HANDS) SelectBestWeapon(true, false);
}

void s_GM_pl_inventory::SelectLastWeapon(bool no_animation, bool only_idle) {
  s_GM_pl_weapsel last;
  // The order matters: the place is valid for the array only once FindWeaponSlot has found it.
  if (!FindWeaponSlot(last_type, &last.slot, &last.index) || last.Equals({held.slot, held.index}) ||
      !weapons[last.slot][last.index]->ScrWeap_CanSelect())
    return SelectBestWeapon(no_animation, only_idle);
  ChangeWeapon(&last, only_idle, !no_animation, 0);
}

void c_GM_player::ApplyWeaponKeys(const s_GM_pl_input& input) {
  c_weap* weapon = GetCurWeapon();
  if (!weapon) return;
  const bool can_strike = aim.weight == 0 && stance.now < PL_PRONE;
  if ((input.fire_held || input.fire_pressed) && !gun_block.IsBlocked()) {
    // With a bayonet, a held key alone does nothing: each thrust needs a new press. While he aims
    // or lies, the weapon fires as usual.
    if (weapon->bayonet && can_strike) {
      if (input.fire_pressed) weapon->BayonetAttack(true);
    } else {
      // The products turn the two key states into one set of bits, so a fresh press can carry
      // both.
      weapon->Fire(input.fire_held * WKEY_HELD | input.fire_pressed * WKEY_PRESSED);
    }
  }
  if (const u32 keys = input.fire_mode_held * WKEY_HELD | input.fire_mode_pressed * WKEY_PRESSED)
    weapon->SwitchBatch(keys);
  if (input.reload && !(weapon->flags & WF_NO_RELOAD)) weapon->Reload(true, true);
  if (input.bayonet) weapon->ToggleBayonet(true);
  if (input.butt_stroke && can_strike && !gun_block.IsBlocked()) weapon->ButtStroke(true);
}

void c_GM_player::ApplyWeaponEvent(u32 missile, const c_Vector3& start, bool has_sound, bool first) {
  anims.ResetIdleTimers();
  const s_GM_veh_seat* seat = link.GetSeat();
  // Someone at a mounted gun fires that one, so his own weapon must show nothing, even when the
  // gun has no weapon.
  const c_GM_mwp* gun = link.type == PL_LINK_GUN ? link.gun : seat ? seat->gun : nullptr;
  if (gun) {
    if (gun->weapon) gun->weapon->ApplyShotEvent(missile, this, start, has_sound);
    return;
  }
  anims.ShowShot();
  c_weap* weapon = GetCurWeapon();
  // The body shows each event, but the weapon in hand and the first-person view answer only to the
  // first.
  if (first && weapon && weapon->ApplyShotEvent(missile, this, start, has_sound))
    GM_fpv.SetAction(this, FPV_SHOOT, nullptr, 0);
}

s_NOD* s_GM_pl_inventory::GetWeaponModelPos(u32 type) const {
  const c_weap* weapon = GetWeapon(type);
  c_Matrix place;
  // Any missing link leaves the model where it was. The finite test keeps a broken pose from
  // reaching the model and its children.
  if (!weapon || !weapon->model || !weapon->model->pos || !weapon->type->equipment_3pv || !owner->model.skel ||
      !owner->model.skel->IsValid() || !EQP_GetMatrix(owner->model.skel, weapon->type->equipment_3pv, &place) ||
      !IsFinite(place))
    return nullptr;
  c_POS* pos_of_model = weapon->model->pos;
  pos_of_model->GetWorldMatrixPtr();  // up to date from here on, so what is put in its place stays
  pos_of_model->world_matrix = place;
  pos_of_model->InvalidateChildren();
  return weapon->model;
}

/*
 * Ties a character to a mounted gun or a vehicle seat and unties it again. A call made as a client
 * only sends a request; otherwise Settle first ends what held the character, and then the link is
 * filled in. DoTick runs down the timers of entering, leaving and being placed at a gun. Settle
 * itself calls LetGo and clears the link, so whatever is needed of the old link has to be copied
 * before it. Saved games name the gun or vehicle by entity and id, and Load looks it up again.
 */
#include "game/characters/moving/link.h"

#include "engine/files/block_fields.h"
#include "engine/scene/node.h"
#include "game/ai/agent.h"
#include "game/characters/moving/headings.h"
#include "game/characters/player.h"
#include "game/characters/record/one_life.h"
#include "game/core/forget.h"
#include "game/core/messages/sending.h"
#include "game/core/retire.h"
#include "game/core/running_game.h"
#include "game/core/view_modes.h"
#include "game/level/save_format.h"
#include "game/players/player.h"
#include "game/players/remote_state.h"
#include "game/players/who_plays.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"

namespace {

constexpr float GUN_DELAY = 0.3f;  // until the body is placed at a gun
constexpr float SEAT_LOCK = 2;     // seconds before the seat can be changed again
constexpr u32 DEAD_NOT_SHOWN = 2;  // s_GM_veh_seat::dead_rule

// Only AI characters of a single-player game take the time to get in and out.
float GetSeatAnimLength(const c_GM_player& player, const s_GM_veh_seat& seat, u32 state) {
  if (GNT_game.IsMultiplayer() || !player.ai) return 0;
  return GAM_ANIM_PlayLength(seat.GetLinkAnim(state, player.anims.GetWeaponAnimClass(), &player.anims));
}

// Hands that leave a ladder take the weapon, whose script may then remove the character, or the vehicle or gun ahead.
bool SettleFor(c_GM_player* player, const void* target) {
  const c_GM_pl_life life(player);
  player->Settle();
  return life.GoesOn() && player->GetPhase() == e_GM_pl_phase::alive && !GM_IsRetired(target);
}

}  // namespace

s_GM_veh_seat* s_GM_pl_link::GetSeat() const {
  return type == PL_LINK_VEHICLE && vehicle ? vehicle->GetSeat(seat) : nullptr;
}

// The middle of the seat's limits: a pitch from -0.2 to 0.6 starts at 0.2.
static void CentreAim(s_GM_pl_link* link) {
  const s_GM_veh_seat* const seat = link->GetSeat();
  if (!seat) return;
  link->pitch = (seat->pitch_min + seat->pitch_max) / 2;
  link->yaw = (seat->yaw_min + seat->yaw_max) / 2;
}

// The link is filled in before CentreAim, which finds the seat through it. He counts as seated at
// once; EnterVehicle sets the state back if there is an animation to wait for.
void s_GM_pl_link::Sit(c_GM_vehicle* in, u32 in_seat) {
  type = PL_LINK_VEHICLE;
  vehicle = in;
  seat = in_seat;
  state = PL_SEAT_SEATED;
  seat_lock = SEAT_LOCK;
  vehicle->SetSeatOccupant(seat, owner);
  CentreAim(this);
}

void s_GM_pl_link::EnterVehicle(c_GM_vehicle* to, u32 to_seat, bool as_client) {
  if (!owner || !to->GetSeat(to_seat)) return;  // no owner: he has never entered the game
  if (as_client) {
    GNT_SendToServer(CLN_VEHICLE_USING_CHANGE,
                     s_MSG_VehicleUse{to->entity, u16(owner->GetNetID()), u8(to_seat), VEH_USE_ENTER});
    return;
  }
  if (!SettleFor(owner, to)) return;
  owner->collision.EndCollisions();
  Sit(to, to_seat);
  if (owner->ai) owner->ai->errand.EndEntering();
  // GetSeat can't be null here: the seat was checked above, and Sit has just linked it.
  timer = GetSeatAnimLength(*owner, *GetSeat(), SEAT_ANIM_IN);
  if (timer > 0)
    state = PL_SEAT_ENTERING;
  else
    owner->anims.ResetState();
}

// A gunner of another machine leaves the gun as he has last told, not as it is on its way there.
static void LeaveGun(const c_GM_player* gunner, c_GM_mwp* gun) {
  const s_GNT_RemoteState* const told = gunner->gnt_player ? gunner->gnt_player->remote.get() : nullptr;
  if (!gun || !told || !told->received) return;
  const s_GNT_PlayerSnapshot& last = told->later;
  // What he told last counts only if he was at a gun or in a seat then; in another mode these
  // angles say nothing about this gun.
  if (last.mode != PL_MODE_GUN && last.mode != PL_MODE_SEAT) return;
  const s_GNT_Angles& angles = last.mode == PL_MODE_GUN ? last.gun : last.seat;
  gun->yaw = angles.yaw;
  gun->pitch = angles.pitch;
  gun->ApplyAngles();
}

// Somebody else may sit there by now.
static void FreeSeat(const s_GM_pl_link& link) {
  const s_GM_veh_seat* const seat = link.GetSeat();
  // Without this check, letting go of an old link, such as that of a dead passenger, would throw
  // out whoever has taken the seat since.
  if (!seat || seat->occupant != link.owner) return;
  LeaveGun(link.owner, seat->gun);
  link.vehicle->SetSeatOccupant(link.seat, nullptr);
}

void s_GM_pl_link::LetGo() {
  if (type == PL_LINK_VEHICLE) return FreeSeat(*this);
  if (type != PL_LINK_GUN) return;
  // The last angles go to the gun before it is deactivated.
  LeaveGun(owner, gun);
  gun->Deactivate(false);
}

// Works on a copy because the link itself is already cleared by then, while the position and view
// sent are those the character has now. The dead are left out, since their link goes on. A client
// speaks only for characters that it controls.
void s_GM_pl_link::TellOfEnd() const {
  if (type == PL_LINK_NONE || state == PL_SEAT_DEAD) return;
  const u16 id = u16(owner->GetNetID());
  if (GNT_game.IsServer()) {
    if (type == PL_LINK_GUN)
      GNT_SendToClients(GNT_Others(), SRV_MWP_USING_CHANGE, s_MSG_MwpUser{0, gun->id});
    else
      GNT_SendToClients(GNT_Others(), SRV_VEHICLE_USING_CHANGEEXIT, s_MSG_VehicleExit{id, owner->pos, owner->view.yaw});
  } else if (GM_IsLocal(owner->control)) {
    if (type == PL_LINK_GUN)
      GNT_SendToServer(CLN_MWP_USING_CHANGE, s_MSG_MwpUse{gun->id, id, 0});
    else
      GNT_SendToServer(CLN_VEHICLE_USING_CHANGE, s_MSG_VehicleUse{vehicle->entity, id, u8(seat), VEH_USE_LEFT});
  }
}

void s_GM_pl_link::SwitchSeat(u32 to_seat, bool as_client) {
  if (!vehicle || !vehicle->GetSeat(to_seat)) return;
  if (as_client) {
    GNT_SendToServer(CLN_VEHICLE_SWAP_SEAT, s_MSG_Seat{u16(owner->GetNetID()), u16(to_seat)});
    return;
  }
  const s_GM_veh_seat &left = *GetSeat(), &taken = *vehicle->GetSeat(to_seat);
  // The old seat has forced that view upon him, and a gun is aimed from inside.
  if (owner->IsLocalHuman() && left.flags & SEAT_ONLY_OUTSIDE && !(taken.flags & SEAT_ONLY_OUTSIDE))
    GAM_options.SetViewMode(GAM_VIEW_FIRST_PERSON);
  FreeSeat(*this);
  // The vehicle is kept aside because the next line clears everything but the owner. Settle isn't
  // called here: he stays in the vehicle and only the seat changes.
  c_GM_vehicle* const in = vehicle;
  *this = {.owner = owner};
  Sit(in, to_seat);
  owner->anims.ResetState();
}

// He is moved to the exit place first. With an animation the link stays, in PL_SEAT_LEAVING, until
// DoTick ends it; without one it ends here.
void s_GM_pl_link::LeaveVehicle(const c_Vector3* to, float heading) {
  const s_GM_veh_seat* const left = GetSeat();
  if (!left) return;
  if (!to) {
    GNT_SendToServer(CLN_VEHICLE_USING_CHANGE,
                     s_MSG_VehicleUse{vehicle->entity, u16(owner->GetNetID()), u8(seat), VEH_USE_LEAVE});
    return;
  }
  SetHeadings(owner, heading);
  if (owner->ai) {
    owner->ai->wish.yaw = heading;
    owner->ai->move.Stop(0, "s_GM_pl_link::LeaveVehicle");
  }
  owner->SetPosKeepBody(*to, true);
  timer = GetSeatAnimLength(*owner, *left, SEAT_ANIM_OUT);
  if (timer > 0) {
    state = PL_SEAT_LEAVING;
    owner->collision.RestorePhysBody(nullptr);
  } else {
    End(false);
    SetHeadings(owner, heading);
    if (owner->gnt_player) owner->gnt_player->ResetRemoteState();
  }
  if (owner->IsLocalHuman()) GAM_options.SetViewMode(GAM_VIEW_FIRST_PERSON);
}

// The character is where `pos` says afterwards, and as fast as the vehicle was.
void s_GM_pl_link::End(bool no_tick) {
  // Read first, because Settle clears `vehicle`.
  const c_Vector3 speed = vehicle->GetVelocity();
  owner->Settle();
  owner->anims.ResetState();
  if (owner->GetPhase() == e_GM_pl_phase::alive)
    owner->vel = speed;
  else
    owner->LieDown(true);  // the seat no longer holds him
  // Callers that must not run animations now pass `no_tick`; the others get a very short tick
  // without input, so that the pose no longer is that of the seat.
  if (no_tick) return;
  const s_GM_pl_animinput nothing;
  owner->anims.DoTick(0.01f, &nothing, 1);
}

void s_GM_pl_link::UnlinkVehicle(bool no_tick, bool send) {
  const s_GM_veh_seat* const left = GetSeat();
  if (!left) return;
  if (state < PL_SEAT_LEAVING && left->exit) {  // else he stands there already, or is dead
    c_Vector3 beside;
    float heading;
    // If no free place is found beside the vehicle he is put at the exit node itself. A seat
    // without an exit leaves him where he is.
    if (!vehicle->FindExitPos(owner, seat, &beside, &heading)) left->GetExitNodePos(&beside);
    owner->SetPosKeepBody(beside, false);
  }
  // End clears this link, so a copy has to tell the others.
  const s_GM_pl_link ended = *this;
  End(no_tick);
  if (send) ended.TellOfEnd();
}

// The dead keep their link: it is where they are.
void s_GM_pl_link::DieInSeat() {
  const s_GM_veh_seat* const here = GetSeat();
  if (!here || state == PL_SEAT_DEAD) return;
  owner->fallen.StoreVehicleCamera(here->view ? here->view : vehicle->root);
  // Settle would wipe the link and frees the seat for others. So the dead link is prepared as a
  // copy and put back afterwards, without making him the occupant again.
  s_GM_pl_link dead = *this;
  dead.LieInSeat(vehicle, seat);
  owner->Settle();
  *this = dead;
}

void s_GM_pl_link::LieInSeat(c_GM_vehicle* in, u32 in_seat) {
  type = PL_LINK_VEHICLE;
  vehicle = in;
  seat = in_seat;
  state = PL_SEAT_DEAD;
  body_shown = GetSeat()->dead_rule != DEAD_NOT_SHOWN;
}

// The bodies that others collide with go to the gun at once, while the character himself follows
// after GUN_DELAY, in DoTick. A gun without an entry point is linked all the same, and nothing is
// moved.
void s_GM_pl_link::LinkMwp(c_GM_mwp* to, bool as_client) {
  if (!owner || !(owner->health.Now() > 0)) return;
  if (as_client) {
    GNT_SendToServer(CLN_MWP_USING_CHANGE, s_MSG_MwpUse{to->id, u16(owner->GetNetID()), 1});
    return;
  }
  if (!SettleFor(owner, to)) return;
  type = PL_LINK_GUN;
  gun = to;
  timer = GUN_DELAY;
  gun->Activate(owner->GetNetID());
  if (owner->ai) owner->ai->errand.EndEntering();
  c_Vector3 at;
  float heading;
  if (!gun->GetEntryPoint(&at, &heading)) return;
  owner->collision.MoveColBody(at, PL_STAND);
  owner->phys_body.SetMassless(1);
  owner->phys_body.Update(&at, PL_STAND);
}

// Puts the character where one stands at the gun; a gun without such a place leaves it where it is.
static void MoveToGun(c_GM_player* player, const c_GM_mwp& gun) {
  c_Vector3 at;
  float heading;
  if (!gun.GetEntryPoint(&at, &heading)) return;
  player->SetPosKeepBody(at, true);
  player->collision.UpdateColObject();
  SetHeadings(player, heading);
}

void s_GM_pl_link::UnlinkMwp(bool send) {
  if (type != PL_LINK_GUN) return;
  // Settle clears the link, but the gun is still needed for placing him and for the message.
  const s_GM_pl_link ended = *this;
  owner->Settle();
  MoveToGun(owner, *ended.gun);
  if (send) ended.TellOfEnd();
}

// A gunner leaves the gun dead or alive; only a seat can keep its dead. Without a link both
// vehicle calls return at once, since GetSeat is null.
void s_GM_pl_link::Break(bool dead) {
  if (type == PL_LINK_GUN) return UnlinkMwp(true);
  dead ? DieInSeat() : UnlinkVehicle(true, GNT_game.IsServer());
}

bool s_GM_pl_link::IsBodyShown() {
  const s_GM_veh_seat* const here = GetSeat();
  if (!here) return true;
  if (vehicle->destroyed) {
    // Stored, not just returned: a body once hidden in this link isn't shown again.
    body_shown = false;
    return false;
  }
  if (state != PL_SEAT_DEAD) return !(here->flags & SEAT_HIDES);
  // A body that neither has a pose for the dead nor lies by itself would sit there as if it lived.
  const c_ISKE* const skeleton = owner->model.skel;
  if (body_shown && !here->anims[SEAT_ANIM_DEAD][0] && skeleton && skeleton->skelet &&
      !(skeleton->skelet->flags & SKE_PHYSICS))
    body_shown = false;
  return body_shown;
}

void s_GM_pl_link::DoTick(float dt) {
  if (type == PL_LINK_GUN) {
    // Zero or below means that he has been placed already, so MoveToGun runs once, in the tick in
    // which the timer runs out.
    if (!(timer > 0)) return;
    timer -= dt;
    if (timer > 0) return;
    MoveToGun(owner, *gun);
    owner->walkers.UpdateSpoWalker(false);
    return;
  }
  if (type != PL_LINK_VEHICLE) return;
  seat_lock -= dt;
  switch (state) {
    case PL_SEAT_ENTERING:
      timer -= dt;
      if (timer <= 0) state = PL_SEAT_SEATED;
      return;
    case PL_SEAT_LEAVING:
      timer -= dt;
      // End clears the link, so nothing of it may be used after this.
      if (timer <= 0) End(false);
      return;
    case PL_SEAT_DEAD:
      // As soon as somebody sits in the dead one's seat, the wait for changing seats is over.
      if (const s_GM_veh_seat* const here = GetSeat(); here && here->GetOccupantId()) seat_lock = 0;
      return;
  }
}

// --- saved games ---

template <class IO, class T>
static void LayoutSeat(const IO& io, T& link) {
  io(NAMED(link.seat, link.state, link.pitch, link.yaw, link.seat_lock, link.body_shown));
}

void s_GM_pl_link::Save(const s_SAV_Writer& out) const {
  out(NAMED(type, timer));
  u32 entity = 0;
  u64 id = 0;
  if (type == PL_LINK_GUN) gun->GetLinkInfo(&entity, &id);
  if (type == PL_LINK_VEHICLE) {
    entity = vehicle->entity;
    id = vehicle->script_nod->id;
  }
  if (type != PL_LINK_NONE) out(NAMED(entity, id));
  if (type == PL_LINK_VEHICLE) LayoutSeat(out, *this);
}

// Whose gun, vehicle or seat has gone stands on his own feet.
u32 s_GM_pl_link::Load(const s_SAV_Reader& in) {
  u32 saved = PL_LINK_NONE, entity = 0;
  u64 id = 0;
  // The names are spelled out because the type goes into `saved`, not into `type`.
  in("type, timer", saved, timer);
  type = PL_LINK_NONE;
  gun = nullptr;
  vehicle = nullptr;
  if (saved == PL_LINK_GUN || saved == PL_LINK_VEHICLE) in(NAMED(entity, id));
  if (saved == PL_LINK_VEHICLE) LayoutSeat(in, *this);
  s_NOD* const nod = saved == PL_LINK_GUN ? GAM_SAV_FindNod(entity, id) : nullptr;
  if (nod && (gun = GM_mwps.FindByNod(nod))) {
    type = PL_LINK_GUN;
    gun->Activate(owner->GetNetID());
  }
  c_GM_vehicle* const found =
      saved == PL_LINK_VEHICLE ? GM_vehicles.FindBySaveRef(GAM_SAV_FindEntity(entity), id) : nullptr;
  if (found && found->GetSeat(seat) && state <= PL_SEAT_DEAD) {
    type = PL_LINK_VEHICLE;
    vehicle = found;
    // A dead passenger isn't the occupant, so the seat stays free for others.
    if (state != PL_SEAT_DEAD) vehicle->SetSeatOccupant(seat, owner);
  }
  return saved;
}

// The dead keep their link too, and nobody else remembers them.
void GM_PL_EndLinksWithTargets() {
  GM_OnForget([](e_GM_Gone kind, const void* gone) {
    if ((kind != e_GM_Gone::vehicle && kind != e_GM_Gone::gun) || !GNT_game.IsRunning()) return;
    GNT_players->ForEachGMPlayer([&](c_GM_player* player) {
      if (player->link.type != PL_LINK_NONE && (player->link.vehicle == gone || player->link.gun == gone))
        player->link.Break(false);
    });
  });
}

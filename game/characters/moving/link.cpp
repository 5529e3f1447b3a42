#include "game/characters/moving/link.h"

#include "engine/files/save_io.h"
#include "engine/scene/node.h"
#include "game/ai/agent.h"
#include "game/characters/moving/headings.h"
#include "game/characters/player.h"
#include "game/core/forget.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/core/view_modes.h"
#include "game/players/player.h"
#include "game/players/remote_state.h"
#include "game/players/who_plays.h"
#include "game/scene/entity_list.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"

namespace {

constexpr float GUN_DELAY = 0.3f;  // until the body is placed at a gun
constexpr float SEAT_LOCK = 2;     // seconds before the seat can be changed again
constexpr u32 DEAD_NOT_SHOWN = 2;  // s_GM_veh_seat::dead_rule

void StandUp(c_GM_player* player) { player->stance.now = player->stance.change = player->stance.wanted = PL_STAND; }

// Only AI characters of a single-player game take the time to get in and out.
float GetSeatAnimLength(const c_GM_player& player, const s_GM_veh_seat& seat, u32 state) {
  if (GNT_game.IsMultiplayer() || !player.ai) return 0;
  return GAM_ANIM_PlayLength(seat.GetLinkAnim(state, player.anims.GetWeaponAnimClass(), &player.anims));
}

}  // namespace

s_GM_veh_seat* s_GM_pl_link::GetSeat() const {
  return type == PL_LINK_VEHICLE && vehicle ? vehicle->GetSeat(seat) : nullptr;
}

static void CentreAim(s_GM_pl_link* link) {
  const s_GM_veh_seat* const seat = link->GetSeat();
  if (!seat) return;
  link->pitch = (seat->pitch_min + seat->pitch_max) / 2;
  link->yaw = (seat->yaw_min + seat->yaw_max) / 2;
}

// Nobody is in two places: the gun or the seat that he had would stay his for ever.
static void GiveUpPlace(s_GM_pl_link* link) {
  link->UnlinkMwp(0);
  link->UnlinkVehicle(1);
}

void s_GM_pl_link::EnterVehicle(c_GM_vehicle* to, u32 to_seat, int as_client) {
  if (!owner || !to->GetSeat(to_seat)) return;  // no owner: he has never entered the game
  if (as_client) {
    GNT_SendToServer(CLN_VEHICLE_USING_CHANGE, s_MSG_VehicleUse{to->entity, u16(owner->GetNetID()), u8(to_seat), 1});
    return;
  }
  GiveUpPlace(this);
  type = PL_LINK_VEHICLE, vehicle = to, gun = nullptr;
  seat = to_seat, seatLock = SEAT_LOCK;
  timer = GetSeatAnimLength(*owner, *GetSeat(), SEAT_ANIM_IN);
  state = timer > 0 ? PL_SEAT_ENTERING : PL_SEAT_SEATED;
  if (state == PL_SEAT_SEATED) owner->anims.ResetState();
  owner->ReleaseCrawlBody(0);
  StandUp(owner);
  owner->EnableCollisions();
  vehicle->SetSeatOccupant(seat, owner);
  CentreAim(this);
}

// A gunner of another machine leaves the gun as he has last told, not as it is on its way there.
static void LeaveGun(const c_GM_player* gunner, c_GM_mwp* gun) {
  const s_GNT_RemoteState* const told = gunner->gntPlayer ? gunner->gntPlayer->remote.get() : nullptr;
  if (!gun || !told || !told->received) return;
  const s_GNT_PlayerSnapshot& last = told->later;
  if (last.mode != PL_MODE_GUN && last.mode != PL_MODE_SEAT) return;
  const s_GNT_Angles& angles = last.mode == PL_MODE_GUN ? last.gun : last.seat;
  gun->yaw = angles.yaw, gun->pitch = angles.pitch;
  gun->ApplyAngles();
}

// Somebody else may sit there by now.
static void FreeSeat(const s_GM_pl_link& link) {
  const s_GM_veh_seat* const seat = link.GetSeat();
  if (seat && seat->occupant == link.owner) LeaveGun(link.owner, seat->gun);
  if (seat && seat->occupant == link.owner) link.vehicle->SetSeatOccupant(link.seat, nullptr);
}

void s_GM_pl_link::SwitchSeat(u32 to_seat, int as_client) {
  if (!vehicle || !vehicle->GetSeat(to_seat)) return;
  if (as_client) {
    GNT_SendToServer(CLN_VEHICLE_SWAP_SEAT, s_MSG_Seat{u16(owner->GetNetID()), u16(to_seat)});
    return;
  }
  seatLock = SEAT_LOCK;
  const s_GM_veh_seat &left = *GetSeat(), &taken = *vehicle->GetSeat(to_seat);
  // The old seat has forced that view upon him, and a gun is aimed from inside.
  if (owner->IsLocalHuman() && left.flags & SEAT_ONLY_OUTSIDE && !(taken.flags & SEAT_ONLY_OUTSIDE))
    GAM_options.SetViewMode(GAM_VIEW_FIRST_PERSON);
  FreeSeat(*this);
  seat = to_seat;
  vehicle->SetSeatOccupant(seat, owner);
  CentreAim(this);
  owner->anims.ResetState();
}

void s_GM_pl_link::LeaveVehicle(const c_Vector3* to, float heading) {
  const s_GM_veh_seat* const left = GetSeat();
  if (!left) return;
  if (!to) {
    GNT_SendToServer(CLN_VEHICLE_USING_CHANGE, s_MSG_VehicleUse{vehicle->entity, u16(owner->GetNetID()), u8(seat), 0});
    return;
  }
  SetHeadings(owner, heading);
  if (owner->ai) {
    owner->ai->LookTo(heading);
    owner->ai->StopMove("s_GM_pl_link::LeaveVehicle");
  }
  owner->SetPosKeepBody(*to, 1);
  timer = GetSeatAnimLength(*owner, *left, SEAT_ANIM_OUT);
  if (timer > 0) {
    state = PL_SEAT_LEAVING;
    owner->RestorePhysBody(nullptr);
  } else {
    UnlinkVehicle(0);
    owner->anims.ResetState();
    if (owner->gntPlayer) owner->gntPlayer->ResetRemoteState();
  }
  if (owner->IsLocalHuman()) GAM_options.SetViewMode(GAM_VIEW_FIRST_PERSON);
}

void s_GM_pl_link::UnlinkVehicle(int no_tick) {
  if (type != PL_LINK_VEHICLE) return;
  FreeSeat(*this);
  if (state != PL_SEAT_DEAD) {
    owner->RestorePhysBody(nullptr);
    owner->vel = vehicle->GetVelocity();
  }
  type = PL_LINK_NONE, vehicle = nullptr;
  owner->anims.ResetState();
  if (no_tick) return;
  const s_GM_pl_animinput nothing;
  owner->anims.DoTick(0.01f, &nothing, 1);
}

void s_GM_pl_link::DieInSeat() {
  const s_GM_veh_seat* const here = GetSeat();
  if (!here || state == PL_SEAT_DEAD) return;
  owner->StoreVehicleCamera(here->view ? here->view : vehicle->root);
  state = PL_SEAT_DEAD;
  bodyShown = here->dead_rule != DEAD_NOT_SHOWN;
  FreeSeat(*this);
}

void s_GM_pl_link::LinkMwp(c_GM_mwp* to, int as_client) {
  if (!owner || !(owner->health.Now() > 0)) return;
  if (as_client) {
    GNT_SendToServer(CLN_MWP_USING_CHANGE, s_MSG_MwpUse{to->id, u16(owner->GetNetID()), 1});
    return;
  }
  GiveUpPlace(this);
  type = PL_LINK_GUN, gun = to, vehicle = nullptr;
  timer = GUN_DELAY;
  gun->Activate(owner->GetNetID());
  c_Vector3 at;
  float heading;
  if (!gun->GetEntryPoint(&at, &heading)) return;
  owner->MoveColBody(at, PL_STAND);
  owner->physBody.SetMassless(1);
  owner->physBody.Update(&at, PL_STAND);
}

// To where one stands at the gun; a gun without such a place leaves the character where it is.
static void MoveToGun(s_GM_pl_link* link) {
  c_GM_player* const player = link->owner;
  c_Vector3 at;
  float heading;
  if (link->gun->GetEntryPoint(&at, &heading)) {
    player->SetPosKeepBody(at, 1);
    SetHeadings(player, heading);
  }
  StandUp(player);
}

void s_GM_pl_link::UnlinkMwp(int send) {
  if (type != PL_LINK_GUN) return;
  LeaveGun(owner, gun);
  gun->Deactivate(send && GM_IsLocal(owner->control));
  type = PL_LINK_NONE;
  MoveToGun(this);
  gun = nullptr;
  owner->physBody.SetMassless(0);
}

void s_GM_pl_link::Break(int dead) {
  if (type == PL_LINK_GUN) return UnlinkMwp(1);
  if (dead) return DieInSeat();
  // His own place is still the one where he got in.
  if (const s_GM_veh_seat* const here = GetSeat(); here && here->exit && state == PL_SEAT_SEATED) {
    c_Vector3 beside;
    here->GetExitNodePos(&beside);
    owner->SetPosKeepBody(beside, 0);
  }
  UnlinkVehicle(1);
}

int s_GM_pl_link::IsBodyShown() {
  const s_GM_veh_seat* const here = GetSeat();
  if (!here) return 1;
  if (vehicle->destroyed) return bodyShown = 0;
  if (state != PL_SEAT_DEAD) return !(here->flags & SEAT_HIDES);
  // A body that neither has a pose for the dead nor lies by itself would sit there as if it lived.
  const c_ISKE* const skeleton = owner->model.skel;
  if (bodyShown && !here->anims[SEAT_ANIM_DEAD][0] && skeleton && skeleton->skelet &&
      !(skeleton->skelet->flags & SKE_PHYSICS))
    bodyShown = 0;
  return i32(bodyShown);
}

void s_GM_pl_link::DoTick(float dt) {
  if (type == PL_LINK_GUN) {
    if (!(timer > 0)) return;
    timer -= dt;
    if (timer > 0) return;
    MoveToGun(this);
    owner->UpdateSpoWalker(0);
    return;
  }
  if (type != PL_LINK_VEHICLE) return;
  seatLock -= dt;
  switch (state) {
    case PL_SEAT_ENTERING:
      timer -= dt;
      if (timer <= 0) state = PL_SEAT_SEATED;
      return;
    case PL_SEAT_LEAVING:
      timer -= dt;
      if (timer <= 0) UnlinkVehicle(0);
      return;
    case PL_SEAT_DEAD:
      if (const s_GM_veh_seat* const here = GetSeat(); here && here->GetOccupantId()) seatLock = 0;
      return;
  }
}

// --- saved games ---

template <class IO, class T>
static void LayoutSeat(const IO& io, T& link) {
  io(link.seat, link.state, link.pitch, link.yaw, link.seatLock, link.bodyShown);
}

void s_GM_pl_link::Save() const {
  const s_SAV_Writer out;
  out(type, timer);
  if (type == PL_LINK_GUN) {
    u32 entity = 0;
    u64 id = 0;
    gun->GetLinkInfo(&entity, &id);
    out(entity, id);
  } else if (type == PL_LINK_VEHICLE) {
    out(vehicle->entity, vehicle->script_nod->id);
    LayoutSeat(out, *this);
  }
}

// Whose gun, vehicle or seat has gone stands on his own feet.
void s_GM_pl_link::Load(const u8* data, u32* position) {
  const s_SAV_Reader in{data, position};
  const u32 saved = in.Word();
  u32 entity = 0;
  u64 id = 0;
  in(timer);
  type = PL_LINK_NONE, gun = nullptr, vehicle = nullptr;
  if (saved == PL_LINK_GUN) {
    in(entity, id);
    s_NOD* const nod = ED_ent_list.GetSubEntity(entity, id);
    gun = nod ? GM_mwps.FindByNod(nod) : nullptr;
    if (!gun) return;
    type = PL_LINK_GUN;
    gun->Activate(owner->GetNetID());
  } else if (saved == PL_LINK_VEHICLE) {
    in(entity, id);
    LayoutSeat(in, *this);
    c_GM_vehicle* const found = GM_vehicles.FindBySaveRef(entity, id);
    if (!found || !found->GetSeat(seat) || state > PL_SEAT_DEAD) return;
    type = PL_LINK_VEHICLE, vehicle = found;
    if (state != PL_SEAT_DEAD) vehicle->SetSeatOccupant(seat, owner);
  }
}

// The dead keep their link too, and nobody else remembers them.
void GM_PL_EndLinksWithTargets() {
  GM_OnForget([](e_GM_Gone kind, const void* gone) {
    if ((kind != e_GM_Gone::vehicle && kind != e_GM_Gone::gun) || !GNT_game.IsRunning()) return;
    GNT_players->ForEachGMPlayer([&](c_GM_player* player) {
      if (player->link.type != PL_LINK_NONE && (player->link.vehicle == gone || player->link.gun == gone))
        player->link.Break(0);
    });
  });
}

// --- of the character ---

int c_GM_player::IsHitTestOff() { return link.IsBodyShown() ? (stateFlags & PL_NO_HIT_TESTS) != 0 : 1; }

void c_GM_player::RestorePhysBody(const c_Vector3* at) {
  if (collision.on) return;
  collision.on = 1;
  CreateColData();
  physBody.shapeStance < i32(PL_PRONE) ? physBody.AddSingle() : physBody.AddParts();
  physBody.Update(at, stance.now);
}

// All vehicles of a level.
#include <algorithm>
#include <utility>

#include "base/numbers.h"
#include "engine/core/game_link.h"
#include "game/characters/player.h"
#include "game/core/forget.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/level/messages.h"
#include "game/level/node_fields.h"
#include "game/net/core/network_game.h"
#include "game/players/objects.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/vehicles/shadow.h"
#include "game/weapons/vehicles/vehicle.h"

// Keeps the level's vehicles in one unordered list and serves them as a group: lookup, ticking,
// shadows, sounds, seat status for clients and saved games. New puts a vehicle into the list
// before it is initialized or loaded, and a failure is undone through the vehicle's own Release.
// The searches share Find and answer null when nothing fits. Occupants and gun angles go to a
// joining client in one message, and the same kind of message later carries guns that were just
// left. A client checks it whole before it seats anyone.
c_GM_vehicle_list GM_vehicles;

namespace {

constexpr float SHADOW_ALPHA = 0.5f;
enum e_DataError : u32 { UNKNOWN_VEHICLE = 0, UNKNOWN_PLAYER = 1 };

// Takes the first vehicle in list order that the test accepts. The test gets a reference, so the
// list must hold no null pointers.
template <class F>
c_GM_vehicle* Find(const std::vector<c_GM_vehicle*>& vehicles, F is_it) {
  const auto found = std::ranges::find_if(vehicles, [&](const c_GM_vehicle* vehicle) { return is_it(*vehicle); });
  return found == vehicles.end() ? nullptr : *found;
}

// Called back when a gun, a character or a node goes away, so that no seat keeps a pointer to it.
// Gone guns and characters are only compared by address.
void OnForget(e_GM_Gone kind, const void* gone) {
  for (u32 i = GM_vehicles.Count(); i-- > 0;) {
    c_GM_vehicle* const vehicle = GM_vehicles.Get(i);
    if (!vehicle) continue;
    for (s_GM_veh_seat& seat : vehicle->seats) {
      if (kind == e_GM_Gone::gun && seat.gun == gone) seat.gun = nullptr;
      if (kind == e_GM_Gone::character && seat.occupant == gone) {
        // The gun is stopped while the seat still names its occupant; from the next line on the
        // seat counts as empty.
        if (seat.gun) seat.gun->Deactivate(false);
        seat.occupant = nullptr;
      }
    }
    if (kind == e_GM_Gone::node) vehicle->Forget(static_cast<const s_NOD*>(gone));
  }
}

// Null for one that this machine lacks.
const s_GM_veh_seat* FindSeat(u32 vehicle, u32 index) {
  c_GM_vehicle* const found = GM_vehicles.FindByNetId(vehicle);
  return found ? found->GetSeat(index) : nullptr;
}

// A client that cannot seat everybody as the server has them ends its game.
bool KnowsAllOf(const s_MSG_Seats& m) {
  const auto lacks = [](u32 what) {
    GNT_main.SetNetError(GNT_ERR_DATA, what);
    return false;
  };
  // All entries are checked before the caller changes anything, so one unknown seat or player
  // leaves every vehicle as it was.
  for (const s_MSG_Seats::s_Occupant& o : m.occupants) {
    if (!FindSeat(o.id, o.seat)) return lacks(UNKNOWN_VEHICLE);
    if (!GM_CharacterById(o.player)) return lacks(UNKNOWN_PLAYER);
  }
  for (const s_MSG_Seats::s_Gun& gun : m.guns)
    if (!FindSeat(gun.id, gun.seat)) return lacks(UNKNOWN_VEHICLE);
  return true;
}

}  // namespace

// ---- coming and going ----

c_GM_vehicle* c_GM_vehicle_list::New() {
  GM_OnForget(OnForget);
  return vehicles.emplace_back(new c_GM_vehicle);
}

bool c_GM_vehicle_list::Add(const s_SC_VehicleInit* record) {
  c_GM_vehicle* const vehicle = New();
  // By now the vehicle stands in the list, so a plain delete would leave a dangling pointer there.
  if (vehicle->Init(*record)) return true;
  vehicle->Release();
  return false;
}

// Fills the gap with the last entry instead of shifting the rest: removing B from A, B, C, D
// leaves A, D, C. Indexes therefore don't hold across a removal. A vehicle that isn't in the list
// changes nothing.
void c_GM_vehicle_list::Forget(const c_GM_vehicle* vehicle) {
  const auto place = std::ranges::find(vehicles, vehicle);
  if (place == vehicles.end()) return;
  *place = vehicles.back();
  vehicles.pop_back();
}

// The loop ends only because each Release takes its vehicle out of the list. The final reset also
// clears the texture handle, so that RenderShadows loads it anew for the next level.
void c_GM_vehicle_list::ReleaseAll() {
  while (!vehicles.empty()) vehicles.back()->Release();
  if (shadow_texture) I3D_driver->ReleaseTexture(shadow_texture);
  *this = {};
}

// ---- searches ----

c_GM_vehicle* c_GM_vehicle_list::FindById(const s_NOD* script_nod) const {
  return Find(vehicles, [=](const c_GM_vehicle& v) { return v.script_nod == script_nod; });
}

c_GM_vehicle* c_GM_vehicle_list::FindByNod(const s_NOD* root) const {
  return Find(vehicles, [=](const c_GM_vehicle& v) { return v.root == root; });
}

// An object number of 0 matches nothing; otherwise it would find a vehicle that has no network
// object.
c_GM_vehicle* c_GM_vehicle_list::FindByNetObj(u32 object) const {
  return Find(vehicles, [=](const c_GM_vehicle& v) { return object && v.net_object == object; });
}

c_GM_vehicle* c_GM_vehicle_list::FindByNetId(u32 entity) const {
  return Find(vehicles, [=](const c_GM_vehicle& v) { return v.entity == entity; });
}

// Both numbers must agree. The entity is compared first, so script_nod is read only where that
// already fits.
c_GM_vehicle* c_GM_vehicle_list::FindBySaveRef(u32 entity, u64 id) const {
  return Find(vehicles, [=](const c_GM_vehicle& v) { return v.entity == entity && v.script_nod->id == id; });
}

// Counts the seats that hold this gun, and a count above zero is a match. The gun must not be
// null, since null equals the gun of a seat without one.
c_GM_vehicle* c_GM_vehicle_list::FindBySeatMwp(const c_GM_mwp* gun) const {
  return Find(vehicles, [=](const c_GM_vehicle& v) { return std::ranges::count(v.seats, gun, &s_GM_veh_seat::gun); });
}

// Answers with the first vehicle in list order that is hit, which need not be the nearest. The
// skipped vehicle is ruled out before its hit test runs.
c_GM_vehicle* c_GM_vehicle_list::FindHitByLine(const c_Vector3& start, const c_Vector3& direction,
                                               const c_GM_vehicle* skip, float* distance) const {
  return Find(vehicles, [&](const c_GM_vehicle& v) { return &v != skip && v.TestHit(start, direction, distance); });
}

// ---- each frame ----

void c_GM_vehicle_list::DoTick(float dt) {
  // Empties the queue of ended engine sounds, so that a finished layer no longer counts as
  // playing. Events of unknown vehicles or layers are dropped.
  for (s_COM_GM_Event ended; COM_GM_Event_GetAndRemove(e_COM_GM_Event::engine_sound_ended, &ended);)
    if (c_GM_vehicle* const vehicle = FindById(ended.nod); vehicle && ended.index < VEH_SOUNDS)
      vehicle->engine.playing[ended.index] = 0;
  for (size_t i = 0; i < vehicles.size();) {
    c_GM_vehicle* const vehicle = vehicles[i];
    vehicle->DoTick(dt);
    // A tick may remove its own vehicle, and Forget then moves the last one into this place. With
    // A, B, C and B gone at i = 1, the list is A, C and C must tick at i = 1 too. The index moves
    // on only if the same vehicle still stands here.
    if (i < vehicles.size() && vehicles[i] == vehicle) i++;
  }
  if (GNT_game.IsMpServer()) TellOfLeftGuns();
}

// Tells where guns point that were just left: each machine has seen their last turns up to another moment.
void c_GM_vehicle_list::TellOfLeftGuns() const {
  s_MSG_Seats message;
  for (c_GM_vehicle* const vehicle : vehicles)
    for (u32 i = 0; i < vehicle->seats.size(); i++) {
      s_GM_veh_seat& seat = vehicle->seats[i];
      // The exchange comes first, so the mark is cleared even if the seat has been taken again or
      // has no gun. Each leaving is thus told once at most.
      if (std::exchange(seat.gun_was_left, 0) && seat.gun && !seat.occupant)
        message.guns.push_back({vehicle->entity, i, seat.gun->yaw, seat.gun->pitch});
    }
  if (!message.guns.empty()) GNT_SendToClients(GNT_Others(), SRV_VEHICLES_STARTSTATUS, message);
}

void c_GM_vehicle_list::RenderShadows() {
  if (vehicles.empty()) return;
  // Loaded when the first vehicle needs it and kept until ReleaseAll. After a failed load nothing
  // is drawn, and the next call tries again.
  if (!shadow_texture) shadow_texture = I3D_driver->LoadTexture("g\\textures\\shadows\\veh_shadow.tga");
  for (c_GM_vehicle* const vehicle : vehicles)
    if (shadow_texture && !vehicle->disabled) vehicle->shadow->Draw(shadow_texture, SHADOW_ALPHA);
}

bool c_GM_vehicle_list::SoundQuery(const s_NOD* script_nod, u32 layer, c_Vector3* pos, float* level,
                                   float* pitch) const {
  const c_GM_vehicle* const vehicle = FindById(script_nod);
  if (!vehicle) return false;
  const s_GM_veh_engine& engine = vehicle->engine;
  // A layer beyond the last borrows the place of sound 0. Such a query returns true with only the
  // position written; level and pitch stay as the caller had them.
  const s_GM_veh_sound& sound = engine.sounds[layer < VEH_SOUNDS ? layer : 0];
  GAM_MAT_TransformPoint(pos, sound.pos, GM_PartMatrix(vehicle->root));
  if (layer >= VEH_SOUNDS) return true;
  // A silent engine answers false, though the position is already written. Otherwise the pitch
  // follows the smoothed rpm along a line: from 0.8 at 1000 to 1.2 at 3000 rpm, 2000 rpm gives 0.8
  // + 0.0002 * 1000 = 1.0. Below rpm0 it stays at pitch0, above rpm1 it goes on rising.
  if (engine.level == 0) return false;
  *level = engine.sound_level[layer] * engine.level;
  *pitch = sound.pitch0 + Ratio(sound.pitch1 - sound.pitch0, sound.rpm1 - sound.rpm0, 0) *
                              (std::max(engine.rpm_smooth, sound.rpm0) - sound.rpm0);
  return true;
}

// ---- a client joins: who sits where, then where the seats' guns point ----

void c_GM_vehicle_list::SendStartStatus(u32 client) const {
  s_MSG_Seats message;
  GNT_players->ForEachGMPlayer([&](const c_GM_player* character) {  // the dead first: others may sit there by now
    const s_GM_pl_link& link = character->link;
    if (link.GetSeat() && link.state == PL_SEAT_DEAD)
      message.occupants.push_back({link.vehicle->entity, link.seat, character->GetNetID()});
  });
  for (const c_GM_vehicle* const vehicle : vehicles)
    for (u32 i = 0; i < vehicle->seats.size(); i++) {
      const s_GM_veh_seat& seat = vehicle->seats[i];
      if (seat.occupant) message.occupants.push_back({vehicle->entity, i, seat.GetOccupantId()});
      if (seat.gun) message.guns.push_back({vehicle->entity, i, seat.gun->yaw, seat.gun->pitch});
    }
  GNT_SendToClients(s_GNT_To::Client(client), SRV_VEHICLES_STARTSTATUS, message);
  for (const c_GM_vehicle* const vehicle : vehicles)  // a wreck doesn't drive and tells nothing more
    if (vehicle->health < 1)
      GNT_SendToClients(s_GNT_To::Client(client), SRV_VEHICLE_HEALTH,
                        s_MSG_VehicleHealth{vehicle->entity, vehicle->health});
}

void c_GM_vehicle_list::OnStartStatusMsg(const s_MSG_Seats& m) {
  constexpr float AT_ONCE = 1000;
  if (GNT_game.IsServer()) return;  // the server's own client shares the vehicles
  if (!KnowsAllOf(m)) return GNT_DropMessage();
  for (const s_MSG_Seats::s_Occupant& o : m.occupants) {  // scripts hear of each, and may remove others
    // Looked up afresh for each entry, because the check above was made before scripts could run.
    // A character already linked to something stays as he is.
    const s_GM_veh_seat* const seat = FindSeat(o.id, o.seat);
    c_GM_player* const character = GM_CharacterById(o.player);
    if (!seat || !character || character->link.type != PL_LINK_NONE) continue;
    // The dead are laid into the seat whoever sits there, while the living need it free. That is
    // how one seat can hold both.
    if (character->GetPhase() != e_GM_pl_phase::alive)
      character->link.LieInSeat(FindByNetId(o.id), o.seat);
    else if (!seat->occupant)
      character->link.EnterVehicle(FindByNetId(o.id), o.seat, false);
  }
  // Guns are turned after everybody is seated, so the server's angles have the last word.
  for (const s_MSG_Seats::s_Gun& gun : m.guns) {
    const s_GM_veh_seat* const seat = FindSeat(gun.id, gun.seat);
    c_Vector3 angles(gun.pitch, 0, gun.yaw);
    if (seat && seat->gun) seat->gun->TurnToTarget(nullptr, AT_ONCE, &angles, true);
  }
}

// ---- saved games ----

void c_GM_vehicle_list::Save(const s_SAV_Writer& out) const {
  out.Each(NAMED(vehicles), [&](const c_GM_vehicle* vehicle) { vehicle->Save(out); });
}

void c_GM_vehicle_list::Load(const s_SAV_Reader& in) {
  // The old vehicles must go first, or the loaded ones would be added to them. A record that
  // cannot be loaded costs only its own vehicle; the others are still read.
  ReleaseAll();
  in.Each("vehicles", [&] {
    c_GM_vehicle* const vehicle = New();
    if (!vehicle->Load(in)) vehicle->Release();
  });
}

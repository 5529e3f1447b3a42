// What clients ask for: guns, vehicles, medicine, shots, messages to scripts. The server checks, changes its copy and
// tells the others.
#include <algorithm>

#include "engine/scene/node.h"
#include "game/characters/hud/command_menu.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"
#include "game/level/level.h"
#include "game/level/messages.h"
#include "game/level/physics/doors.h"
#include "game/level/physics/tesmor.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_game.h"
#include "game/net/records/rules.h"
#include "game/net/rules/rules.h"
#include "game/players/messages.h"
#include "game/scene/entity_list.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

// ---- who acts, where a message names only the gun ----

static u32 UserOfSeat(const s_MSG_WeapMpChange& m) {
  // A vehicle or seat that isn't found gives 0, the same answer as a message that can't be read.
  c_GM_vehicle* const vehicle = GNT_Named(GM_vehicles.FindByNetId(m.vehicle));
  const s_GM_veh_seat* const seat = vehicle ? vehicle->GetSeat(m.seat) : nullptr;
  return seat ? seat->GetOccupantId() : 0;
}

// Shared by both lookups below that start from a gun's id: 0 stands for a gun that isn't there as
// well as for one that nobody uses.
static u32 UserOfGun(u32 id) {
  const c_GM_mwp* const gun = GM_mwps.FindById(id);
  return gun ? gun->user : 0;
}

// The stream comes by value, so the message is read from a copy. A result of 0 covers both a
// failed read and a weapon, seat or gun without a user.
u32 GNT_UserOfWeapon(s_GNT_BitStream m) {
  s_MSG_WeapMpChange change;
  if (!GNT_Read(&m, &change)) return 0;
  // With a weapon the message names its player itself. Without one he has to be found through what
  // he sits at: the seat if there is one, else the gun.
  if (change.weapon) return change.player;
  return change.has_seat ? UserOfSeat(change) : UserOfGun(change.gun);
}

u32 GNT_UserOfGun(s_GNT_BitStream m) {
  s_MSG_Number gun;
  return GNT_Read(&m, &gun) ? UserOfGun(gun.number) : 0;
}

u32 GNT_PlayerWhoPlaces(s_GNT_BitStream m) {
  s_MSG_MwpPlace place;
  return GNT_Read(&m, &place) ? place.player : 0;
}

// ---- mounted weapons ----

static bool IsBeside(const c_GM_player& character, const c_GM_mwp& gun) {
  constexpr float REACH = 6;
  const s_GNT_SrvPlayer* const record = GNT_main.server->FindSrvPlayer(character.GetNetID());
  // The distance counts from the part where the gun is used, if it has one, and otherwise from the
  // gun's own node. A player whom the server has no record of is never beside it.
  const c_Vector3 place = GM_PartPos(gun.use_nod ? gun.use_nod : gun.nod);
  return record && record->witness.IsNear(place, REACH) && record->witness.HasWayTo(place);
}

// A request to take or release a gun is answered to everybody with the user that the gun has
// afterwards, not with what was asked. Clients thus follow the server's copy even when the request
// had no effect.
void c_GNT_srvmain::Msg_MwpUsingChange(u32 client, const s_MSG_MwpUse& m) {
  c_GM_player* const character = GNT_Named(FindCharacter(m.player));
  c_GM_mwp* const gun = GNT_Named(GM_mwps.FindById(m.gun));
  if (!character || !gun || gun->on_vehicle) return;  // guns of vehicles come with their seats
  if (!character->gnt_player->IsInPlay()) return GNT_DropMessage();
  if (m.use) {
    // When the gun is free but he may not take it, neither branch applies and the message below
    // still goes out: for gun 7 it says user 0, which tells the asker that he didn't get it. Only
    // a gun that somebody else holds ends here without an answer.
    if (!gun->user && gun->CanUseFrom(character) && (!client || IsLocalClient(client) || IsBeside(*character, *gun)))
      character->link.LinkMwp(gun, false);
    else if (gun->user && gun->user != m.player)
      return;
  } else {
    // Only its user can release a gun. If it still has a user after this, somebody else is at it
    // and nothing is announced; a gun that was free already is announced as free again.
    if (gun->user == m.player) character->link.UnlinkMwp(false);
    if (gun->user) return;
  }
  Send(s_GNT_To::All(), SRV_MWP_USING_CHANGE, s_MSG_MwpUser{static_cast<u16>(gun->user), m.gun});
}

// A gun shoots what the weapon shoots that it is made of. A weapon that shoots nothing is only carried to be set up.
static bool IsMadeOf(u32 weapon, const c_GM_mwp& gun) {
  // The type of `weapon` is dereferenced without a test, so the number must have passed
  // GNT_CheckWeapon before, as it has in Msg_MwpCreate.
  const c_tweap &given = *GM_weapons.GetTweap(weapon), *const made = GM_weapons.GetTweap(gun.weapon_type);
  const auto fires = [](const c_tweap& type, u32 missile) {
    return std::ranges::any_of(type.batches, [=](const s_GM_WeapBatch& batch) {
      return std::ranges::count(batch.shots, missile, &s_GM_ShotEvent::missile) != 0;
    });
  };
  // Each missile that the gun shoots must occur in some batch of the weapon; more missiles in the
  // weapon do no harm. A gun with missiles 5 and 9 isn't made of a weapon that shoots only 5, but
  // one with 5 alone is made of a weapon that shoots 5 and 9. A gun without a weapon type fits any
  // weapon.
  return !made || given.batches.empty() || std::ranges::all_of(made->batches, [&](const s_GM_WeapBatch& batch) {
    return std::ranges::all_of(batch.shots, [&](const s_GM_ShotEvent& shot) { return fires(given, shot.missile); });
  });
}

// The player gives up the weapon that he carries for the gun, there where he stands.
void c_GNT_srvmain::Msg_MwpCreate(u32 client, const s_MSG_MwpPlace& m) {
  constexpr float REACH = 5;
  const c_GM_player* const character = FindCharacter(m.player);
  s_GNT_SrvPlayer* const player = character ? FindSrvPlayer(m.player) : nullptr;
  if (!player || !GNT_CheckWeapon(m.weapon)) return GNT_DropMessage();
  c_GNT_Witness& witness = player->witness;
  // For other clients three things must hold together: he has carried the weapon, the place is
  // within 5 of him, and there is a way to it. Local clients skip this and the comparison of
  // weapon and gun below.
  if (!IsLocalClient(client) &&
      !(witness.HasCarried(m.weapon, *character) && witness.IsNear(m.position, REACH) && witness.HasWayTo(m.position)))
    return GNT_DropMessage();
  if (!GM_mwps.MakeRoom(m.player) || !GM_mwps.Create(m.model, m.position, m.yaw, true, m.player, 0, m.weapon))
    return GNT_DropMessage();
  // The new gun is looked for at the end of the list. The test of `placed_by` below keeps another
  // player's gun from being taken for it and removed.
  const c_GM_mwp* const gun = GM_mwps.Count() ? GM_mwps.Get(GM_mwps.Count() - 1) : nullptr;
  // The gun's weapon type is read from the gun itself, so the comparison has to wait until it has
  // been created; one that doesn't match is removed again.
  if (gun && gun->placed_by == m.player && !IsLocalClient(client) && !IsMadeOf(m.weapon, *gun)) {
    GM_mwps.Remove(gun->id, true);
    return GNT_DropMessage();
  }
  // This comes after the last refusal, so a placement that was turned down leaves the record of
  // what he carries as it was.
  witness.OnSetDown(m.weapon);
  c_GM_player* const giver = FindCharacter(m.player);  // the gun's script may have taken him out of the game
  if (c_weap* const given = giver ? giver->inventory.GetWeapon(m.weapon) : nullptr) given->SetReleaseTimer(0.001f);
}

void c_GNT_srvmain::Msg_MwpRemove(u32, const s_MSG_Number& m) {
  const auto* const gun = GNT_Named(GM_mwps.FindById(m.number));
  if (gun && gun->placed) GM_mwps.Remove(m.number, true);  // guns of the level stay
}

// ---- vehicles ----

static bool IsBeside(const c_GM_player& character, const c_GM_vehicle& vehicle) {
  constexpr float REACH = 15;
  const s_GNT_SrvPlayer* const record = GNT_main.server->FindSrvPlayer(character.GetNetID());
  const c_Vector3 place = GM_PartPos(vehicle.root);
  const float speed = vehicle.GetVelocity().Length();
  // A vehicle that drives was elsewhere when he got in.
  return record && record->witness.IsNear(place, REACH + speed * GNT_LATE) &&
         (speed > 1 || record->witness.HasWayTo(place));
}

void c_GNT_srvmain::Msg_VehicleUsingChange(u32 client, const s_MSG_VehicleUse& m) {
  c_GM_player* const character = GNT_Named(FindCharacter(m.player));
  c_GM_vehicle* const vehicle = GNT_Named(GM_vehicles.FindByNetId(m.vehicle));
  const s_GM_veh_seat* const seat = vehicle ? vehicle->GetSeat(m.seat) : nullptr;
  if (!character || !character->gnt_player->IsInPlay() || !seat) return GNT_DropMessage();
  // Every value except VEH_USE_ENTER is a wish to leave, and only the one who sits in the named
  // seat can have it.
  if (m.use != VEH_USE_ENTER) {
    c_Vector3 exit;
    float yaw = 0;
    if (seat->GetOccupant() != character) return;
    // Without room for an exit he stays seated, except with VEH_USE_LEFT: then he is unlinked all
    // the same, but no exit is sent from here because there is no position to send.
    if (!vehicle->FindExitPos(character, m.seat, &exit, &yaw)) {
      if (m.use == VEH_USE_LEFT) character->link.UnlinkVehicle(false, true);
      return;
    }
    character->link.LeaveVehicle(&exit, yaw);
    // The exit that the server found goes along, so that the others needn't search for one and
    // come to another place.
    return Send(s_GNT_To::All(), SRV_VEHICLE_USING_CHANGEEXIT, s_MSG_VehicleExit{m.player, exit, yaw});
  }
  // The option keeps only humans out, and only in multiplayer; it comes after the branch for
  // leaving, so whoever is already inside can still get out.
  if (GNT_game.IsMultiplayer() && character->IsHuman() && OPT_IsOn("srv.vehiclesdisabled")) return;
  if (!(character->health.Now() > 0) || vehicle->destroyed || vehicle->GetEntryStatus(character) != VEH_ENTRY_FREE)
    return;
  if (!IsLocalClient(client) && !IsBeside(*character, *vehicle)) return;
  if (!seat->GetOccupant()) character->link.EnterVehicle(vehicle, m.seat, false);
  // The occupant is read again after the attempt to enter. If he isn't in the seat, because it was
  // taken or the entry failed, nothing is announced; if he sat there before, the message is simply
  // repeated.
  if (seat->GetOccupant() != character) return;
  Send(s_GNT_To::All(), SRV_VEHICLE_USING_CHANGE, s_MSG_VehicleOccupant{m.vehicle, m.player, m.seat});
}

void c_GNT_srvmain::Msg_VehicleSwapSeat(u32, const s_MSG_Seat& m) {
  c_GM_player* const character = FindCharacter(m.player);
  // `link.vehicle` is used on the next line without a test, so the type of the link must be
  // checked first.
  if (!character || character->link.type != PL_LINK_VEHICLE) return GNT_DropMessage();
  const s_GM_veh_seat* const seat = GNT_Named(character->link.vehicle->GetSeat(m.seat));
  if (!seat || seat->GetOccupant() || character->link.state == PL_SEAT_DEAD) return;
  character->link.SwitchSeat(m.seat, false);
  Send(s_GNT_To::All(), SRV_VEHICLE_SWAP_SEAT, m);
}

void c_GNT_srvmain::Msg_VehicleControl(u32, const s_MSG_VehicleControl& m) {
  c_GM_player* const character = FindCharacter(m.driver);
  c_GM_vehicle* const vehicle =
      character && character->link.type == PL_LINK_VEHICLE ? character->link.vehicle : nullptr;
  if (vehicle && vehicle->GetDriver() == character) vehicle->ReadControlMsg(m);  // else he has just left
}

void c_GNT_srvmain::Msg_VehicleHorn(u32 client, const s_MSG_Number& m) {
  c_GM_vehicle* const vehicle = GNT_Named(GM_vehicles.FindByNetObj(m.number));
  const c_GM_player* const driver = vehicle ? vehicle->GetDriver() : nullptr;
  // The horn sounds only if the driver is a player of the client that asks; a vehicle without a
  // driver stays silent.
  if (driver && FindClient(client)->FindPlayer(driver->GetNetID())) Send(s_GNT_To::All(), SRV_VEHICLEHORN, m);
}

// ---- doors ----

// The dead and those who only watch change nothing.
static bool Acts(const s_GNT_SrvPlayer* player) { return player && player->IsInPlay() && player->witness.CanAct(); }

void c_GNT_srvmain::Msg_DoorAction(u32 client, const s_MSG_DoorAction& m) {
  constexpr float REACH = 8;
  // The bound is tested before the list is indexed, because the door number comes straight from
  // the message.
  const s_NOD* const leaf = m.door < GNT_doors.doors.size() ? GNT_doors.doors[m.door].nod : nullptr;
  const s_GNT_SrvPlayer* const player = FindClient(client)->GetMainPlayer();
  if (leaf && !IsLocalClient(client) && !(Acts(player) && player->witness.IsNear(GM_PartPos(leaf), REACH))) return;
  GNT_doors.OnAction(m);
}

// ---- medicine and supplies ----

constexpr s_GNT_Cost DRESSING{22, 1}, SUPPLIES{23, 1};
// These are weapon numbers, which Spend passes to HasCarried. The costs above are checked apart
// from them, so a giver needs both the weapon and its rounds.
constexpr u32 MEDKIT = 60, SUPPLY_BOX = 61;

// True when he had what he gives away or uses up; it is gone then.
static bool Spend(s_GNT_SrvPlayer* giver, const c_GM_player* character, u32 weapon, const s_GNT_Cost& cost) {
  // `giver` must not be null, while `character` may be. In multiplayer the callers make sure of it
  // with AreNear or Acts before they come here.
  c_GNT_Witness& witness = giver->witness;
  if (!character || !witness.CanAct() || !witness.HasCarried(weapon, *character) ||
      !witness.rounds.Has(cost, c_GNT_Rounds::FIRED, *character))
    return false;
  // Rounds are taken only when all the tests have passed, so a false result means that nothing was
  // used up.
  witness.rounds.Spend(cost, c_GNT_Rounds::FIRED);
  return true;
}

// The server's own soldiers know how far they reach: who lies beside their ground is treated from its edge.
bool c_GNT_srvmain::AreNear(u32 a, u32 b) {
  constexpr float REACH = 5;
  if (!GNT_game.IsMultiplayer()) return true;
  s_GNT_SrvClient* client = nullptr;
  const s_GNT_SrvPlayer *const first = FindSrvPlayer(a, &client), *const second = FindSrvPlayer(b);
  if (!first || !second || !first->replication || !second->replication) return false;
  // Squares are compared, which spares the root: someone 3 along one axis and 4 along another
  // gives 9 + 16 = 25, which is just near enough. `client` is the one to whom `a` belongs, not the
  // one who sent the message.
  return a == b || IsLocalClient(client->id) ||
         first->replication->state.position.Dist2(second->replication->state.position) <= REACH * REACH;
}

// Who is treated can't walk meanwhile: nobody does it to his enemies.
static bool MayTreat(const c_GM_player* healer, const c_GM_player& patient) {
  // A patient in coma counts as hurt too, as long as his health is below full; only the dead are
  // past treatment.
  const bool is_hurt = patient.GetPhase() != e_GM_pl_phase::dead && patient.health.Now() < patient.health.Full();
  return is_hurt && healer && (healer == &patient || !healer->IsEnemy(&patient));
}

void c_GNT_srvmain::Msg_Heal(u32 client, const s_MSG_Heal& m) {
  constexpr float SECONDS = 1.5f;
  s_GNT_SrvPlayer* const patient = GNT_Named(FindSrvPlayer(m.patient));
  const c_GM_player* const character = GNT_Named(FindCharacter(m.patient));
  // In multiplayer this also proves that the healer has a record, which the lines below use
  // without a test.
  if (!patient || !character || !AreNear(m.healer, m.patient)) return;
  s_GNT_SrvPlayer* const healer = FindSrvPlayer(m.healer);
  if (GNT_game.IsMultiplayer() && !MayTreat(FindCharacter(m.healer), *character)) return;
  if (!IsLocalClient(client) &&
      !(healer->witness.CanHeal() && Spend(healer, FindCharacter(m.healer), MEDKIT, DRESSING)))
    return GNT_DropMessage();
  if (patient->heal.seconds > 0) return;  // somebody is at it
  // Someone in coma can't treat himself; it takes another player to get him out of it.
  if (m.healer == m.patient && character->GetPhase() != e_GM_pl_phase::alive) return;
  patient->heal = {SECONDS, m.ends_coma};
  if (m.healer == m.patient) return;
  // The lock lasts as long as the treatment, so the patient is free to move when it ends. Who
  // treats himself has returned before this: he isn't locked, and the script hears nothing of it.
  SendControlLock(m.patient, PL_BUSY_MOVE, SECONDS);
  if (!GNT_game.IsMultiplayer()) return;
  if (character->GetPhase() == e_GM_pl_phase::coma) return GM_MP_main.mode_script._Call_ComaHeal(m.healer, m.patient);
  // Percent of health that is missing: 30 of 120 gives 100 - 25 = 75. A full health of 0 counts as
  // nothing missing and avoids the division.
  const float missing =
      character->health.Full() > 0 ? 100 - character->health.Now() * 100 / character->health.Full() : 0;
  // Health above full would make the number negative, and a negative float must not be converted
  // to an unsigned integer; the clamp turns it into 0.
  GM_MP_main.mode_script._Call_Heal(m.healer, m.patient, static_cast<u32>(std::clamp(missing, 0.f, 100.f)));
}

void c_GNT_srvmain::Msg_GiveMedkit(u32 client, const s_MSG_Gift& m) {
  if (m.giver == m.receiver || !GNT_Named(FindCharacter(m.receiver)) || !AreNear(m.giver, m.receiver)) return;
  if (!IsLocalClient(client) && !Spend(FindSrvPlayer(m.giver), FindCharacter(m.giver), MEDKIT, DRESSING))
    return GNT_DropMessage();
  // The server's record of the receiver grows by one dressing, so that Spend lets him use or pass
  // on what he was given.
  if (s_GNT_SrvPlayer* const receiver = FindSrvPlayer(m.receiver)) receiver->witness.rounds.Give(DRESSING.ammo, 1);
  Send(s_GNT_To::All(), SRV_GIVEMEDKIT, m);
}

void c_GNT_srvmain::Msg_AmmoRefill(u32 client, const s_MSG_Gift& m) {
  const c_GM_player* const receiver = GNT_Named(FindCharacter(m.receiver));
  if (!receiver || !AreNear(m.giver, m.receiver)) return;
  // Clients that aren't local can't name themselves as receiver; a refill has to come from
  // somebody else's supplies.
  if (!IsLocalClient(client) &&
      (m.giver == m.receiver || !Spend(FindSrvPlayer(m.giver), FindCharacter(m.giver), SUPPLY_BOX, SUPPLIES)))
    return GNT_DropMessage();
  if (GNT_game.IsMultiplayer() && m.giver != m.receiver)
    GM_MP_main.mode_script._Call_AddAmmo(m.giver, m.receiver,
                                         static_cast<u32>(100 * receiver->inventory.GetMissingAmmo()));
  Send(s_GNT_To::All(), SRV_AMMOREFILL, m);
}

void c_GNT_srvmain::Msg_VehicleRepair(u32 client, const s_MSG_VehicleRepair& m) {
  constexpr float REACH = 15;
  const c_GM_vehicle* const vehicle = GNT_Named(GM_vehicles.FindByNetId(m.vehicle));
  // Who repairs is the main player of the client that sent the message, and he must be able to
  // act.
  s_GNT_SrvPlayer* const player = FindClient(client)->GetMainPlayer();
  const c_GM_player* const character = Acts(player) ? FindCharacter(player->id) : nullptr;
  // Written as a negated comparison, the test also refuses an amount that isn't a number, which
  // `m.amount <= 0` would let through.
  if (!vehicle || !character || !vehicle->script_nod || !(m.amount > 0)) return;
  c_Vector3 place;
  vehicle->script_nod->pos->GetWorldPos(&place);
  if (character->pos.Dist2(place) >= REACH * REACH) return;
  // The supplies are spent last, so a repair refused for its distance or its amount costs nothing.
  if (!IsLocalClient(client) && !Spend(player, character, SUPPLY_BOX, SUPPLIES)) return GNT_DropMessage();
  GM_level.ObjScr_Repair(vehicle->script_nod, m.amount);
}

// ---- commands and messages ----

void c_GNT_srvmain::Msg_CmdMenuItem(u32 client, const s_MSG_CmdMenuItem& m) {
  const s_GNT_SrvPlayer* const speaker = FindSrvPlayer(m.player);
  if (!Acts(speaker)) return;  // the dead have their chat
  // The sender is left out here and in the loop below; the others get the message unchanged.
  if (m.item.for_all) return Send(s_GNT_To::AllBut(client), SRV_CMDMENUITEM, m);
  for (const auto& c : clients) {
    const s_GNT_SrvPlayer* const hearer = c->GetMainPlayer();
    // The side of a client is that of its main player, and a client without one gets nothing.
    if (c->id != client && hearer && hearer->info.side == speaker->info.side)
      Send(s_GNT_To::Client(c->id), SRV_CMDMENUITEM, m);
  }
}

void c_GNT_srvmain::Msg_Airstrike(u32 client, const s_MSG_Airstrike& m) {
  const s_GNT_SrvPlayer* const player = GNT_Named(FindSrvPlayer(m.player));
  const auto& kinds = GM_MP_main.airstrike.kinds[m.side];
  const c_GM_player* const caller = FindCharacter(m.player);
  // The kind is checked here because it indexes `kinds` below; the side must be the caller's own.
  if (!player || player->info.side != m.side || !caller || m.kind >= kinds.size()) return GNT_DropMessage();
  if (!IsLocalClient(client) && !Acts(player)) return;
  // Each kind of strike has its own radio, and he must have carried the one for the kind that he
  // asks for.
  if (!IsLocalClient(client) && !player->witness.HasCarried(kinds[m.kind].radio_weapon, *caller))
    return GNT_DropMessage();
  GM_MP_main.airstrike.Start(m.player, m.side, m.kind, m.target, FindClient(client), 0);
}

// Levers and the like: he stands where he can see what he does.
bool c_GNT_srvmain::MayUse(u32 client, const s_NOD* object) {
  constexpr float REACH = 20;
  const s_GNT_SrvPlayer* const player = FindClient(client)->GetMainPlayer();
  return IsLocalClient(client) || (Acts(player) && player->witness.IsNear(GM_PartPos(object), REACH));
}

void c_GNT_srvmain::Msg_NodScript(u32 client, const s_MSG_NodScript& m) {
  s_NOD* const node = GNT_Named(ED_ent_list.GetSubEntity(m.entity, m.id));
  // An object that isn't found ends the matter here, since MayUse needs its position.
  if (node && MayUse(client, node)) GM_level.ObjScr_NetMessageToServer(node, m.bytes, m.length);
}

// Scripts take the player for the sender.
void c_GNT_srvmain::Msg_ScriptMsg(u32 client, const s_MSG_Script& m) {
  if (m.player != GNT_EVERYBODY && !GNT_CheckPlayer(m.player)) return;
  // A client may speak only for its own players: one that has player 3 can't send as player 5.
  // GNT_EVERYBODY names no single player, so neither test applies to it.
  if (m.player != GNT_EVERYBODY && !IsLocalClient(client) && !FindClient(client)->FindPlayer(m.player))
    return GNT_DropMessage();
  GM_MP_main.mode_script._Call_ScriptMsgToSRV(m.player, m.bytes, m.length);
}

void c_GNT_srvmain::Msg_ScriptSynchroInit(u32 client, const s_MSG_SynchroRequest& m) {
  GM_MP_main.OnSynchRequest(m, client);
}

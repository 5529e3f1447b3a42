// What the server tells about actions: weapons, items, vehicles, damage, speech. The client of a server hears it, too;
// it leaves alone what the server has changed in the scene that both share.
#include "base/random.h"
#include "engine/core/messages.h"
#include "engine/render/effects.h"
#include "engine/scene/node.h"
#include "game/characters/hud/command_menu.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/characters/speech/generated_speech.h"
#include "game/core/running_game.h"
#include "game/level/level.h"
#include "game/level/object_scripts.h"
#include "game/level/physics/glass.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_game.h"
#include "game/net/records/all.h"
#include "game/net/rules/rules.h"
#include "game/net/rules/upload.h"
#include "game/scene/entity_list.h"
#include "game/weapons/blood.h"
#include "game/weapons/items.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

// ---- shots and damage ----

void c_GNT_clnmain::Msg_Missile(const s_GM_shot& m) {
  if (!GM_weapons.IsShot(m.head)) return GNT_DropMessage();
  // One message serves both kinds of machine; only the replay mode tells a dedicated one from the
  // others.
  GM_weapons.ProcessShot(m, nullptr, GNT_game.dedicated ? SHOT_DEDICATED_REPLAY : SHOT_CLIENT_REPLAY);
}

// The short form carries no aim. The target point is taken from the shooter as he stands on this
// machine, his sight position plus his view direction, so it can differ a little from where the
// server had him aim.
void c_GNT_clnmain::Msg_MissileShort(const s_MSG_MissileShort& m) {
  c_GM_player* const shooter = GNT_Named(FindGMPlayer(m.shooter));
  if (!shooter || !GNT_Named(GM_weapons.GetMissileType(m.missile))) return;
  c_Vector3 eye, direction;
  shooter->GetSightPos(&eye);
  shooter->GetViewDir(&direction);
  shooter->ApplyWeaponEvent(m.missile, eye + direction, m.has_sound, m.first_event);
}

void c_GNT_clnmain::Msg_Explosion(const s_GM_explosion& m) {
  // The blast has happened, though its maker may have left.
  GNT_CheckPlayer(m.player);
  GNT_CheckWeapon(m.weapon);
  GM_weapons.ShowExplosion(m);
}

void c_GNT_clnmain::Msg_Damage(const s_MSG_Damage& m) {
  c_GM_player* const victim = owner->server ? nullptr : GNT_Named(FindGMPlayer(m.player));
  if (!victim) return;
  // He is dead, whoever did it.
  GNT_CheckPlayer(m.killer);
  GNT_CheckWeapon(m.weapon);
  // With the victim at 0, a message that leaves him 20 is older than his death and would raise him
  // again, so it is ignored. One with the same or a lower health still passes, which lets the news
  // of the kill itself through.
  if (victim->health.Now() <= 0 && m.health > victim->health.Now()) return;  // a wound that his death has overtaken
  victim->TakeRemoteHit(m.health, m.part, m.zone, m.push, m.killer, m.weapon);
  if (!m.killed) return;
  // The killer may be gone by now, so his remark hangs on a null check, while the prompt and the
  // report below make do with the bare ids. In multiplayer an excused kill earns the remark even
  // if the two aren't enemies.
  c_GM_player* const killer = FindGMPlayer(m.killer);
  if (killer && ((GNT_game.IsMultiplayer() && m.excused) || killer->IsEnemy(victim)))
    killer->KillRemark(victim, m.weapon);
  if (!m.excused) GM_hud.ShowTeamKillPrompt(m.player, m.killer);
  victim->ReportKill(m.killer, m.weapon, m.excused, m.part == PL_PART_HEAD, m.score);
}

// For a survivor the push is rebuilt from two step counts: WAY_STEPS stands for 0, a count of 0
// for -1, and there is no vertical part. Whoever is killed keeps the push that the message
// carries. All the rest is left to Msg_Damage, which gets a changed copy.
void c_GNT_clnmain::Msg_DamageExt(const s_MSG_DamageExt& m) {
  s_MSG_Damage damage = m.damage;
  if (!damage.killed) damage.push = {m.way[0] / m.WAY_STEPS - 1, m.way[1] / m.WAY_STEPS - 1, 0};
  Msg_Damage(damage);
}

void c_GNT_clnmain::Msg_Heal(const s_MSG_Health& m) {
  c_GM_player* const character = GNT_Named(FindGMPlayer(m.player));
  if (!character) return;
  // This has to be read before the new health overwrites it, or nobody would count as down and be
  // woken.
  const bool was_down = character->health.Now() <= 0;
  character->health.Set(m.health);
  if (was_down) character->WakeFromComa();
}

void c_GNT_clnmain::Msg_BloodSplash(const s_MSG_BloodSplash& m) {
  constexpr float STAIN_SIZE = 0.2f, REACH = 3, ANGLE = PI / 18;
  c_Vector3 hips;
  const c_GM_player* const character = GNT_Named(FindGMPlayer(m.player));
  // GetWorldHipsPos must have filled the hips before the distance is taken, so the order of the
  // tests counts. A splash more than 1 away from them, seen from above, is ignored; the height
  // makes no difference.
  if (!character || !character->GetWorldHipsPos(&hips) || hips.DistXY(m.position) > 1) return;
  if (GAM_BLOOD_CanAdd(m.position))
    COM_BLOODMNG_Add(&m.position, &m.direction, STAIN_SIZE + GAM_FRandSym(0.02f), REACH, ANGLE);
}

void c_GNT_clnmain::Msg_ControlLock(const s_MSG_ControlLock& m) {
  if (c_GM_player* const character = GNT_Named(FindGMPlayer(m.player))) character->busy.Start(m.kind, m.seconds);
}

// ---- weapons and ammunition ----

void c_GNT_clnmain::Msg_WeaponChange(const s_MSG_PlayerWeapon& m) {
  c_GM_player* const character = GNT_Named(FindGMPlayer(m.player));
  // MSG_WEAPON_DROP is a flag inside the weapon's number and has to be masked off wherever the
  // number itself is meant. Number 0 must pass this check too, since below it stands for empty
  // hands.
  if (!character || !GNT_CheckWeapon(m.weapon & ~MSG_WEAPON_DROP)) return;
  if (m.weapon & MSG_WEAPON_DROP)
    return character->inventory.ChangeWeapon(nullptr, false, true, m.weapon & ~MSG_WEAPON_DROP);
  // FindWeaponSlot fills this in. If the character doesn't carry the weapon on this machine, there
  // is no place to change to, and the message is dropped with his hands as they were.
  s_GM_pl_weapsel place;
  if (!m.weapon)
    character->inventory.ChangeWeapon(nullptr, false, true, 0);
  else if (character->inventory.FindWeaponSlot(m.weapon, &place.slot, &place.index))
    character->inventory.ChangeWeapon(&place, false, true, 0);
  else
    GNT_DropMessage();
}

// An unknown player gives null as well, so that callers need a single check before they use the
// weapon.
static c_weap* FindWeapon(c_GNT_clnmain* client, u32 player, u32 type) {
  const c_GM_player* const character = client->FindGMPlayer(player);
  return character ? character->inventory.GetWeapon(type) : nullptr;
}

void c_GNT_clnmain::Msg_WeaponReload(const s_MSG_PlayerWeapon& m) {
  if (c_weap* const weapon = GNT_Named(FindWeapon(this, m.player, m.weapon))) weapon->StartReload3pv();
}

void c_GNT_clnmain::Msg_WeaponBayonetChange(const s_MSG_PlayerWeapon& m) {
  if (c_weap* const weapon = GNT_Named(FindWeapon(this, m.player, m.weapon))) weapon->ToggleBayonet(false);
}

void c_GNT_clnmain::_Msg_WeaponPickup(const s_MSG_WeaponPickup& m) {
  c_GM_player* const character = GNT_Named(FindGMPlayer(m.player));
  if (!character || !GNT_Named(GM_weapons.GetTweap(m.GetType()))) return;
  // Tested before anything is applied: a weapon that the inventory keeps already ends in a log
  // message and changes nothing. _Msg_WeaponAdd follows the same rule.
  if (character->inventory.KeepsWeapon(m.GetType())) return COM_message("c_GNT_clnmain::_Msg_WeaponPickup() err");
  m.Apply(character);
}

void c_GNT_clnmain::_Msg_WeaponAdd(const s_MSG_PlayerWeapon& m) {
  c_GM_player* const character = GNT_Named(FindGMPlayer(m.player));
  if (!character || !GNT_Named(GM_weapons.GetTweap(m.weapon))) return;
  if (character->inventory.KeepsWeapon(m.weapon)) return COM_message("c_GNT_clnmain::_Msg_WeaponAdd() err");
  // The message names a weapon but brings no state for it, so a default one is passed along.
  const s_GM_item_state empty;
  character->inventory.AddWeapon(m.weapon, &empty);
}

void c_GNT_clnmain::Msg_WeaponRelease(const s_MSG_WeaponRelease& m) {
  c_GM_player* const character = GNT_Named(FindGMPlayer(m.player));
  if (character && GNT_Named(GM_weapons.GetTweap(m.weapon))) character->inventory.RemoveWeapon(m.weapon);
}

void c_GNT_clnmain::Msg_WeapMpChange(const s_MSG_WeapMpChange& m) {
  c_weap* weapon = nullptr;
  if (m.weapon) {
    weapon = GNT_Named(FindWeapon(this, m.player, m.weapon));
  } else if (m.has_seat) {
    c_GM_vehicle* const vehicle = GNT_Named(GM_vehicles.FindByNetId(m.vehicle));
    const s_GM_veh_seat* const seat = vehicle ? vehicle->GetSeat(m.seat) : nullptr;
    if (seat && seat->gun) weapon = seat->gun->weapon;
  } else if (const c_GM_mwp* const gun = GNT_Named(GM_mwps.FindById(m.gun))) {
    weapon = gun->weapon;
  }
  if (GNT_Named(weapon)) weapon->ScrWeap_MpChange(m.value);
}

void c_GNT_clnmain::Msg_PlAction(const s_MSG_PlAction& m) {
  c_weap* const weapon = GNT_Named(FindWeapon(this, m.player, m.weapon));
  if (!weapon) return;
  // An action other than these two has no effect, and the message isn't dropped for it.
  if (m.action == GNT_BAYONET_ATTACK) weapon->BayonetAttack(false);
  if (m.action == GNT_BUTT_STROKE) weapon->ButtStroke(false);
}

void c_GNT_clnmain::Msg_GiveMedkit(const s_MSG_Gift& m) {
  constexpr u32 MEDKIT = 60, AMMO = 22;
  c_GM_player* const character = GNT_Named(FindGMPlayer(m.receiver));
  if (!character || !GNT_CheckPlayer(m.giver)) return;
  if (!character->inventory.HasWeapon(MEDKIT)) character->inventory.AddWeapon(MEDKIT);
  // The amount is set to 1 and not added, so a second gift doesn't pile up.
  character->inventory.SetAmmo(AMMO, 1, false);
}

void c_GNT_clnmain::Msg_AmmoChange(const s_MSG_Ammo& m) {
  if (c_GM_player* const character = GNT_Named(FindGMPlayer(m.player)))
    character->inventory.SetAmmo(m.type, static_cast<i32>(m.amount), false);
}

void c_GNT_clnmain::Msg_AmmoRefill(const s_MSG_Gift& m) {
  c_GM_player* const character = GNT_Named(FindGMPlayer(m.receiver));
  if (!character || !GNT_CheckPlayer(m.giver)) return;
  character->inventory.RefillAmmo();
  // Where the server runs on this machine as well, its own record of the rounds has to follow. It
  // gets the character after his refill, so this must stay behind RefillAmmo. On a mere client the
  // record is null.
  s_GNT_SrvPlayer* const record = GNT_main.server ? GNT_main.server->FindSrvPlayer(m.receiver) : nullptr;
  if (record) record->witness.rounds.Refill(*character);
}

void c_GNT_clnmain::Msg_AmmoRemove(const s_MSG_AmmoRemove& m) {
  c_GM_player* const character = GNT_Named(FindGMPlayer(m.player));
  if (character && GNT_Named(GM_weapons.GetAmmoType(m.type))) character->inventory.TakeAmmo(m.type, m.amount, false);
}

// ---- items ----

void c_GNT_clnmain::Msg_ItemPickupAnswer(const s_MSG_ItemPickupAnswer& m) {
  if (m.kind) GNT_Named(GM_items.FindByNetId(m.item));  // the player's waiting for the item ends in any case
  if (c_GM_player* const character = GNT_Named(FindGMPlayer(m.player)))
    character->inventory.PickupItem(m.item, m.kind, m.flag);
}

void c_GNT_clnmain::Msg_ItemDataChange(const s_MSG_ItemData& m) {
  s_GM_item* const item = GM_items.FindByNetId(m.item);
  // WriteData may refuse the offset or the length. The object's script hears of the bytes only
  // after they have been written, so it never reacts to data that the item doesn't hold.
  if (!item || !item->WriteData(m.offset, m.bytes, m.length)) return GNT_DropMessage();
  GM_level.ObjScr_DataChanged(item->nod, m.bytes, m.length);
}

// ---- mounted weapons and vehicles ----

void c_GNT_clnmain::Msg_MwpUsingChange(const s_MSG_MwpUser& m) {
  c_GM_mwp* const gun = GNT_Named(GM_mwps.FindById(m.gun));
  // Player 0 sets the gun free. A gun that has this user already is left alone, so a repeated
  // message is harmless. An unknown player other than 0 ends the method here, before the present
  // user has lost his place.
  if (!gun || gun->user == m.player || (m.player && !GNT_Named(FindGMPlayer(m.player)))) return;
  // The gun has room for one user, so the former lets go before the next takes hold.
  if (c_GM_player* const before = gun->GetUser()) before->link.UnlinkMwp(false);
  if (c_GM_player* const now = FindGMPlayer(m.player)) now->link.LinkMwp(gun, false);
}

void c_GNT_clnmain::Msg_MwpsStartStatus(const s_MSG_Guns& m) { GM_mwps.OnStartStatusMsg(m); }
void c_GNT_clnmain::Msg_VehiclesStartStatus(const s_MSG_Seats& m) { GM_vehicles.OnStartStatusMsg(m); }

void c_GNT_clnmain::Msg_MwpCreate(const s_MSG_MwpPlaced& m) {
  if (owner->server || !GNT_CheckWeapon(m.weapon)) return;
  if (!GM_mwps.Create(m.model, m.position, m.yaw, false, 0, m.entity, m.weapon)) GNT_DropMessage();
}

void c_GNT_clnmain::Msg_MwpRemove(const s_MSG_Number& m) {
  if (!owner->server && GNT_Named(GM_mwps.FindById(m.number))) GM_mwps.Remove(m.number, false);
}

void c_GNT_clnmain::Msg_VehicleUsingChange(const s_MSG_VehicleOccupant& m) {
  c_GM_vehicle* const vehicle = GNT_Named(GM_vehicles.FindByNetId(m.vehicle));
  const s_GM_veh_seat* const seat = vehicle ? vehicle->GetSeat(m.seat) : nullptr;
  // The same rules as for mounted weapons: a repeated message changes nothing, 0 merely empties
  // the seat, and an unknown player is turned away before the present occupant is unlinked.
  if (owner->server || !GNT_Named(seat) || seat->GetOccupantId() == m.player) return;
  if (m.player && !GNT_Named(FindGMPlayer(m.player))) return;
  if (c_GM_player* const before = seat->GetOccupant()) before->link.UnlinkVehicle(false);
  if (c_GM_player* const now = FindGMPlayer(m.player)) now->link.EnterVehicle(vehicle, m.seat, false);
}

void c_GNT_clnmain::Msg_VehicleExit(const s_MSG_VehicleExit& m) {
  c_GM_player* const character = GNT_Named(FindGMPlayer(m.player));
  // Somebody who has left his vehicle already isn't moved again by a late message.
  if (!owner->server && character && character->link.type == PL_LINK_VEHICLE)
    character->link.LeaveVehicle(&m.position, m.yaw);
}

void c_GNT_clnmain::Msg_VehicleSwapSeat(const s_MSG_Seat& m) {
  c_GM_player* const character = FindGMPlayer(m.player);
  // The order of the tests matters: link.vehicle is looked at only once the link is known to be
  // one to a vehicle.
  if (!character || character->link.type != PL_LINK_VEHICLE || !character->link.vehicle->GetSeat(m.seat))
    return GNT_DropMessage();
  character->link.SwitchSeat(m.seat, false);
}

void c_GNT_clnmain::Msg_VehicleHorn(const s_MSG_Number& m) {
  // The horn names its vehicle by net object, whereas Msg_VehicleUsingChange and Msg_VehicleHealth
  // go by net id. The two numbers mustn't be mixed up.
  if (c_GM_vehicle* const vehicle = GNT_Named(GM_vehicles.FindByNetObj(m.number))) vehicle->PlayHorn(false);
}

void c_GNT_clnmain::Msg_VehicleHealth(const s_MSG_VehicleHealth& m) {
  c_GM_vehicle* const vehicle = GNT_Named(GM_vehicles.FindByNetId(m.vehicle));
  if (!owner->server && vehicle) {
    vehicle->SetHealth(m.health);
    // Notes that a health has come from the server.
    vehicle->health_told = true;
  }
}

// ---- speech, commands, scripts ----

void c_GNT_clnmain::Msg_AiSpeech(const s_MSG_AiSpeech& m) {
  c_GM_player* const character = FindGMPlayer(m.player);
  // GROUPS itself is already out of range: the highest group that may be played is GROUPS - 1.
  if (!character || m.group >= GM_GenSpeech.GROUPS) return GNT_DropMessage();
  GM_GenSpeech.Play(m.group, character);
}

void c_GNT_clnmain::Msg_CmdMenuItem(const s_MSG_CmdMenuItem& m) {
  c_GM_player* const character = GNT_Named(FindGMPlayer(m.player));
  if (!character) return;
  m.item.Apply(character);
  m.item.MarkOnRadar(m.player);
}

void c_GNT_clnmain::Msg_SystemAnim(const s_MSG_SystemAnim& m) {
  c_GM_player* const character = GNT_Named(FindGMPlayer(m.player));
  if (!character) return;
  // An empty name is handed on as nullptr.
  character->anims.SetSystemAnim(static_cast<char>(m.slot), m.number, *m.name ? m.name : nullptr);
  character->anims.ResetState();
}

void c_GNT_clnmain::Msg_MoveSpeed(const s_MSG_MoveSpeed& m) {
  c_GM_player* const character = GNT_Named(FindGMPlayer(m.player));
  // The stance comes as a bare number, and one beyond PL_PRONE is dropped before SetSpeed sees it.
  if (!character || m.stance > PL_PRONE) return GNT_DropMessage();
  character->move_props.SetSpeed(m.stance, m.kind, m.speed);
}

void c_GNT_clnmain::Msg_NodScript(const s_MSG_NodScript& m) {
  if (s_NOD* const node = GNT_Named(ED_ent_list.GetSubEntity(m.entity, m.id)))
    GM_level.ObjScr_Event(OEV_NET_TO_CLIENT, node, m.bytes, m.length);
}

void c_GNT_clnmain::Msg_ScriptMsg(const s_MSG_Script& m) {
  // GNT_EVERYBODY names no single player, so it is let through before the check for one.
  if (m.player == GNT_EVERYBODY || GNT_CheckPlayer(m.player))
    GM_MP_main.mode_script._Call_ScriptMsgToCLN(m.player, m.bytes, m.length);
}

void c_GNT_clnmain::Msg_ScriptSynchro(const s_MSG_Synchro& m) {
  s_GM_MP_SynchBlock* const block = GM_MP_main.FindSynch(m.block);
  // The last index is inclusive: a block of length 8 takes 7 at most, and 8 is dropped.
  if (!block || m.last >= block->length) return GNT_DropMessage();
  block->Apply(m.first, m.last, m.bytes);
}

void c_GNT_clnmain::Msg_GlassState(const s_MSG_Glass& m) {
  if (!owner->server && GM_level.destructibles) GM_level.destructibles->SetState(m);
}

void c_GNT_clnmain::Msg_GlassBroken(const s_MSG_Glass& m) {
  if (!owner->server && GM_level.destructibles) GM_level.destructibles->Follow(m);
}

void c_GNT_clnmain::Msg_Upload(const s_MSG_Transfer& m) {
  if (GNT_IsReplaying()) return;  // a recording brings no files
  // The slot picks the manager and the kind one of its handlers. A kind that matches none of the
  // four does nothing.
  c_GNT_UploadManager& uploads = GNT_uploads[m.slot];
  if (m.kind == m.LIST) uploads.OnFileList(m);
  if (m.kind == m.DATA) uploads.OnData(m);
  if (m.kind == m.CANCELLED) uploads.OnCancel();
  if (m.kind == m.OFFSETS) uploads.OnOffsets(m);
}

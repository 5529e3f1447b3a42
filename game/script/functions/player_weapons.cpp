/*
 * Gives scripts their functions for a player's weapons, ammunition and healing. Most of them look
 * up the player's character, do nothing when he has none, and leave the work to the character's
 * inventory. The chosen weapons and the redefined ammunition limits lie in `player->info` instead,
 * so they can be set and read without a character. Where other machines must hear of a change, a
 * message goes to the server or the clients. The table at the end ties each script signature to
 * its function.
 */
#include "game/script/functions/player_weapons.h"

#include <algorithm>
#include <string>

#include "engine/core/texts.h"
#include "engine/render/i3d_driver.h"
#include "engine/script/script.h"
#include "game/characters/hud/notices.h"
#include "game/characters/player.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/core/script/failures.h"
#include "game/core/settings/known_settings.h"
#include "game/level/physics/line_collide.h"
#include "game/net/core/network_game.h"
#include "game/players/objects.h"
#include "game/script/functions/rows.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

// Messages carry the id in 16 bits; a null player travels as 0, which Give also uses for a missing
// giver.
static u16 IdOf(const c_GNT_player* player) { return player ? static_cast<u16>(player->id) : u16{0}; }

// Entries of 0 are passed over. An unknown type is only reported: the list stays as it is and the
// caller goes on with it.
void SC_TellUnknownWeapons(const u32* types, size_t count) {
  for (size_t i = 0; i < count; i++)
    if (types[i] && !GM_weapons.GetTweap(types[i])) GAM_SCR_TellLost("weapon", std::to_string(types[i]).c_str());
}

// ---- the weapon in hand; who is not in play has a choice for the next respawn ----

u32 SC_P_GetSelectedWeapon(c_GNT_player* player) { return player ? player->GetSelectedWeapon() : 0; }
// Asks the player and not his character, so a choice can be made out of play too. The three
// functions that follow need a character and do nothing without one.
int SC_P_SetSelectedWeapon(c_GNT_player* player, u32 weapon, int at_once) {
  return player ? player->SelectWeapon(weapon, at_once) : 0;
}

void SC_P_UnselectCurWeapon(c_GNT_player* player, int no_animation, int only_idle) {
  if (c_GM_player* character = GM_CharacterOf(player)) character->inventory.HolsterWeapon(no_animation, only_idle);
}
void SC_P_SelectBestWeapon(c_GNT_player* player, int no_animation, int only_idle) {
  if (c_GM_player* character = GM_CharacterOf(player)) character->inventory.SelectBestWeapon(no_animation, only_idle);
}
void SC_P_SelectLastUsedWeapon(c_GNT_player* player, int no_animation, int only_idle) {
  if (c_GM_player* character = GM_CharacterOf(player)) character->inventory.SelectLastWeapon(no_animation, only_idle);
}

// The weapon is not removed within this call: it gets a release timer of 0.001 and goes when that
// has run out.
void SC_P_CurWeapon_ReleaseEx(c_GNT_player* player, int tell_server) {
  c_weap* const weapon = GM_WeaponInHandOf(player);
  if (!weapon) return;
  weapon->SetReleaseTimer(0.001f);
  // The type's id travels in 8 bits here, so it has to be below 256 to arrive whole.
  if (tell_server)
    GNT_SendToServer(CLN_WEAPRELEASE, s_MSG_WeaponRelease{static_cast<u8>(weapon->type->id), IdOf(player)});
}
void SC_P_CurWeapon_Release(c_GNT_player* player) { SC_P_CurWeapon_ReleaseEx(player, 1); }

// ---- what they carry ----

u32 SC_P_GetWeapons(c_GNT_player* player, u32* out, u32 capacity) {
  if (!player || !out) return 0;
  // The script's own `capacity` is not relied on: what its memory has room for counts as well.
  // With a capacity of 20 and room for 40 bytes, at most 10 ids are written.
  capacity = std::min(capacity, SCR_Room(out) / u32{sizeof *out});
  if (const c_GM_player* character = GM_CharacterInPlay(player))
    return character->inventory.ListWeaponIds(out, capacity);
  // Out of play there is no inventory to ask, so the answer comes from the list that
  // SC_P_SetWeapons fills.
  const std::vector<u32>& list = player->info.weapons;
  const u32 count = std::min(capacity, static_cast<u32>(list.size()));
  std::copy_n(list.begin(), count, out);
  return count;
}

void SC_P_SetWeapons(c_GNT_player* player, const u32* weapons, u32 count, u32 selected) {
  constexpr u32 MOST = 63;  // as messages can count them
  if (!player) return;
  // A null list counts as 0 weapons and so takes all away. Otherwise the smallest limit wins: a
  // count of 100 with room for 400 bytes is cut to 63.
  count = weapons ? std::min({count, SCR_Room(weapons) / u32{sizeof *weapons}, MOST}) : 0;
  SC_TellUnknownWeapons(weapons, count);
  player->info.weapons.assign(weapons, weapons + count);
  player->info.preferred_weapon = selected;
  c_GM_player* const character = GM_CharacterInPlay(player);
  if (!character) return;
  // GiveStartWeapons is handed no list, so the info must be filled before this call. The selection
  // follows last, when the new weapons are there to choose from.
  character->inventory.GiveStartWeapons();
  character->inventory.SelectWeapon(selected);
}

void SC_P_AddWeapon(c_GNT_player* player, u32 weapon) {
  SC_TellUnknownWeapons(&weapon, 1);
  c_GM_player* const character = GM_CharacterOf(player);
  if (!character) return;
  const s_GM_item_state empty;
  character->inventory.AddWeapon(weapon, &empty);
  // This machine has the weapon from the line above; the message lets the others add it too.
  GNT_SendToClients(GNT_Others(), SRV_ADDWEAP, s_MSG_PlayerWeapon{IdOf(player), static_cast<u16>(weapon)});
}

u32 SC_P_CanPickupWeapon(c_GNT_player* player, u32 weapon, u32* exchange) {
  // Starts at 0 so that the script's variable gets a defined value even when there is no character
  // to ask.
  u32 other = 0;
  const c_GM_player* const character = GM_CharacterOf(player);
  const bool can = character ? character->inventory.CanPickupWeapon(weapon, &other) : false;
  if (exchange) *exchange = other;
  // Room counts first. Without room, a weapon to exchange makes the answer 2: `can` false and
  // `other` 7 answer 2 and put 7 into `exchange`.
  return can ? 1 : other ? 2 : 0;
}

// Goes in a fixed order: drop the old weapon, add the loaded new one, tell the server, then take
// it in hand and show it. SC_P_PickupWeapon is the same with `take` set.
void SC_P_PickupWeaponEx(c_GNT_player* player, u32 weapon, u32 dropped, int take) {
  SC_TellUnknownWeapons(&weapon, 1);
  c_GM_player* const character = GM_CharacterOf(player);
  const c_tweap* const type = GM_weapons.GetTweap(weapon);
  // The drop stands last in this test on purpose of order: with no character or an unknown type
  // nothing is dropped, and when the drop fails nothing is added.
  if (!character || !type || (dropped && !character->inventory.DropWeapon(dropped))) return;
  s_GM_item_state state;
  for (u32 i = 0; i < WEAP_MAGAZINES; i++) state.rounds[i] = static_cast<u16>(type->pick_info[i]);
  character->inventory.AddWeapon(weapon, &state);

  // The way of taking is added to the weapon's id in the message, so both share one 16-bit field.
  // A swap comes before `take`; a plain taking adds 0, so weapon 12 is sent as 12.
  const u32 how = dropped ? MSG_WEAPON_TAKE : take ? 0 : MSG_WEAPON_STAYS;
  if (GNT_main.client) {
    GNT_SendToServer(
        CLN_WEAPPICKUP,
        s_MSG_WeaponPickup{IdOf(player), static_cast<u16>(weapon + how), {state.rounds[0], state.rounds[1]}});
  }
  // After a swap he takes the new weapon in hand even when `take` is 0.
  if (dropped || take) character->inventory.TakeInHand(weapon, dropped);
  if (character->IsLocalPlayer()) GAM_HUD_ShowTaken(type->GetUserName());
}
void SC_P_PickupWeapon(c_GNT_player* player, u32 weapon, u32 dropped) {
  SC_P_PickupWeaponEx(player, weapon, dropped, 1);
}

// ---- ammunition ----

void SC_P_AddAllAmmo(c_GNT_player* player, int mode) {
  if (c_GM_player* character = GM_CharacterInPlay(player)) character->inventory.AddAllAmmo(mode);
}
int SC_P_CanPickupAmmo(c_GNT_player* player, u32 ammo) {
  // Two things are needed: a weapon that uses this ammunition, and room for an amount of 1.
  // `exchange` only gives the call a place to write to; its value is not used.
  const c_GM_player* const character = GM_CharacterOf(player);
  u32 exchange = 0;
  return character && character->inventory.CarriesAmmoUser(ammo) &&
         character->inventory.CanPickupAmmo(ammo, 1, &exchange);
}
// The inventory takes a signed amount, so `count` has to stay below 2147483648.
void SC_P_AddAmmo(c_GNT_player* player, u32 ammo, u32 count) {
  if (c_GM_player* character = GM_CharacterOf(player))
    character->inventory.AddAmmo(ammo, static_cast<i32>(count), false);
}
void SC_P_PickupAmmo(c_GNT_player* player, u32 ammo, u32 count) {
  SC_P_AddAmmo(player, ammo, count);
  const c_GM_player* const character = GM_CharacterOf(player);
  const s_GM_AmmoType* const type = GM_weapons.GetAmmoType(ammo);
  // The notice appears only on the machine whose local player he is, and only for a known type.
  if (character && type && character->IsLocalPlayer()) GAM_HUD_ShowTaken(WTXT_Get(type->name_text));
}

// The most that this player may carry of a type, in place of what holds for all.
void SC_P_AmmoRedefine_Add(c_GNT_player* player, const s_SC_P_AmmoRedefine* entry) {
  constexpr size_t MOST = 255;  // as messages can count them
  if (!player || !entry) return;
  std::vector<s_GNT_Ammo>& list = player->info.ammo;
  const auto known = std::find_if(list.begin(), list.end(), [&](const s_GNT_Ammo& a) { return a.type == entry->ammo; });
  // Each type has one entry at most: a known one gets the new amount, a new one is added at the
  // end. With 255 entries new types are ignored, but known ones can still be changed.
  if (known != list.end())
    known->amount = entry->most;
  else if (list.size() < MOST)
    list.push_back({entry->ammo, entry->most});
}
// The last entry takes the place of the removed one, so the order of the list is not kept:
// removing the first of A, B, C leaves C, B. A type that has no entry changes nothing.
void SC_P_AmmoRedefine_Remove(c_GNT_player* player, u32 ammo) {
  if (!player) return;
  std::vector<s_GNT_Ammo>& list = player->info.ammo;
  const auto known = std::find_if(list.begin(), list.end(), [&](const s_GNT_Ammo& a) { return a.type == ammo; });
  if (known == list.end()) return;
  *known = list.back();
  list.pop_back();
}

int SC_P_CouldAmmoBeRefilled(c_GNT_player* player) {
  const c_GM_player* const character = GM_CharacterOf(player);
  return character ? character->inventory.CouldAmmoBeRefilled() : 0;
}

// ---- help for others ----

// Without a giver it is a present of the game itself.
static void Give(c_GNT_player* giver, c_GNT_player* receiver, e_GNT_MsgType from_client, e_GNT_MsgType from_server) {
  // Nothing is given within this function; the effect comes where the message arrives. Without a
  // giver all are told at once in the server's name, with giver id 0. A giver with a character
  // asks the server instead, and one without a character does nothing.
  if (!giver) {
    GNT_SendToClients(s_GNT_To::All(), from_server, s_MSG_Gift{0, IdOf(receiver)});
  } else if (giver->character) {
    GNT_SendToServer(from_client, s_MSG_Gift{IdOf(giver), IdOf(receiver)});
  }
}
void SC_P_GiveMedkit(c_GNT_player* giver, c_GNT_player* patient) {
  Give(giver, patient, CLN_GIVEMEDKIT, SRV_GIVEMEDKIT);
}
void SC_P_AmmoRefill(c_GNT_player* giver, c_GNT_player* receiver) {
  Give(giver, receiver, CLN_AMMOREFILL, SRV_AMMOREFILL);
}

void SC_P_Healing(c_GNT_player* healer, c_GNT_player* patient, int ends_coma) {
  constexpr u32 SELF = 1, OTHER = 3;
  c_GM_player* const character = GM_CharacterOf(healer);
  if (!character || !GNT_game.IsRunning()) return;
  // The server is asked to heal, and the healer becomes busy at once without waiting for an
  // answer. Healer and patient being the same player selects the first kind of work, anyone else
  // the other.
  GNT_SendToServer(CLN_HEAL, s_MSG_Heal{IdOf(healer), IdOf(patient), ends_coma != 0});
  character->busy.Start(healer == patient ? SELF : OTHER, 1.5f);
}

// Casts a line from his view camera and answers the first player among the hits, or null.
c_GNT_player* SC_P_GetLookingAt(c_GNT_player* player, float range) {
  c_GM_player* const character = GM_CharacterOf(player);
  if (!character) return nullptr;
  I3D_CameraProp camera;
  character->GetViewCamera(&camera, false);
  // The query wants an offset from the start, not an end point: direction (0, 0, 1) and a range of
  // 50 give (0, 0, 50).
  const c_Vector3 segment = camera.dir * range;
  s_COM_COL_info_col results[16];
  s_GAM_COL_LineCollide query;
  query.flags = COLF_GEOMETRY | COLF_PLAYERS | COLF_PHYSICS | COLF_PHYSICS_SYNC | COLF_REMOTE_HUMANS;
  query.start = &camera.pos;
  query.segment = &segment;
  // The line starts at his own view, so his own body has to be left out.
  query.ignore = character;
  query.capacity = std::size(results);
  query.budget = 1;
  query.results = results;
  if (!GAM_COL_GetLineCollide(&query)) return nullptr;
  // Only the first `query.count` places hold hits; the rest of the 16 are not to be read.
  const auto end = results + query.count;
  const auto hit = std::find_if(results, end, [](const auto& r) { return r.kind == GAM_COL_HIT_PLAYER; });
  return hit != end ? static_cast<c_GM_player*>(hit->player)->gnt_player : nullptr;
}

// Each text is the signature as scripts know it and must fit the C++ parameters in number and
// order; a player or a scene node is an `unsignedlong` there. The table is static, so it outlives
// the call.
t_SC_Rows SC_PlayerWeaponRows() {
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_P_GetSelectedWeapon(unsignedlong)unsignedlong", SC_P_GetSelectedWeapon),
      SCR_ROW("SC_P_SetSelectedWeapon(unsignedlong,unsignedlong,int)int", SC_P_SetSelectedWeapon),
      SCR_ROW("SC_P_UnselectCurWeapon(unsignedlong,int,int)void", SC_P_UnselectCurWeapon),
      SCR_ROW("SC_P_SelectBestWeapon(unsignedlong,int,int)void", SC_P_SelectBestWeapon),
      SCR_ROW("SC_P_SelectLastUsedWeapon(unsignedlong,int,int)void", SC_P_SelectLastUsedWeapon),
      SCR_ROW("SC_P_CurWeapon_Release(unsignedlong)void", SC_P_CurWeapon_Release),
      SCR_ROW("SC_P_CurWeapon_ReleaseEx(unsignedlong,int)void", SC_P_CurWeapon_ReleaseEx),
      SCR_ROW("SC_P_GetWeapons(unsignedlong,*unsignedlong,unsignedlong)unsignedlong", SC_P_GetWeapons),
      SCR_ROW("SC_P_SetWeapons(unsignedlong,*unsignedlong,unsignedlong,unsignedlong)void", SC_P_SetWeapons),
      SCR_ROW("SC_P_AddAllAmmo(unsignedlong,int)void", SC_P_AddAllAmmo),
      SCR_ROW("SC_P_CanPickupWeapon(unsignedlong,unsignedlong,*unsignedlong)unsignedlong", SC_P_CanPickupWeapon),
      SCR_ROW("SC_P_CanPickupAmmo(unsignedlong,unsignedlong)int", SC_P_CanPickupAmmo),
      SCR_ROW("SC_P_PickupWeapon(unsignedlong,unsignedlong,unsignedlong)void", SC_P_PickupWeapon),
      SCR_ROW("SC_P_PickupWeaponEx(unsignedlong,unsignedlong,unsignedlong,int)void", SC_P_PickupWeaponEx),
      SCR_ROW("SC_P_PickupAmmo(unsignedlong,unsignedlong,unsignedlong)void", SC_P_PickupAmmo),
      SCR_ROW("SC_P_AddWeapon(unsignedlong,unsignedlong)void", SC_P_AddWeapon),
      SCR_ROW("SC_P_AddAmmo(unsignedlong,unsignedlong,unsignedlong)void", SC_P_AddAmmo),
      SCR_ROW("SC_P_AmmoRedefine_Add(unsignedlong,*s_SC_P_AmmoRedefine)void", SC_P_AmmoRedefine_Add),
      SCR_ROW("SC_P_AmmoRedefine_Remove(unsignedlong,unsignedlong)void", SC_P_AmmoRedefine_Remove),
      SCR_ROW("SC_P_Healing(unsignedlong,unsignedlong,int)void", SC_P_Healing),
      SCR_ROW("SC_P_GiveMedkit(unsignedlong,unsignedlong)void", SC_P_GiveMedkit),
      SCR_ROW("SC_P_GetLookingAt(unsignedlong,float)unsignedlong", SC_P_GetLookingAt),
      SCR_ROW("SC_P_CouldAmmoBeRefilled(unsignedlong)int", SC_P_CouldAmmoBeRefilled),
      SCR_ROW("SC_P_AmmoRefill(unsignedlong,unsignedlong)void", SC_P_AmmoRefill),
  };
  return rows;
}

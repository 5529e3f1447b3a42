/*
 * Lets scripts read and change weapon types, weapons, mounted guns and ammunition, and play
 * animations on characters. Types are looked up by number in GM_weapons, and players are turned
 * into their characters with GM_CharacterOf; where nothing is found, a call usually does nothing
 * or answers 0. Arrays for a weapon's data and rounds are measured with SCR_Room before they are
 * used. SC_WEAP_SetAmmo and SC_WEAP_SetSelectedBatch write only to the weapon given, while
 * SC_WEAP_SendMpChange is a separate step that tells the server.
 */
#include "game/script/functions/weapons.h"

#include <algorithm>

#include "engine/core/texts.h"
#include "engine/script/script.h"
#include "game/characters/first_person_hands.h"
#include "game/characters/hud/notices.h"
#include "game/characters/player.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/discovery/online/statistics.h"
#include "game/players/objects.h"
#include "game/players/referee.h"
#include "game/script/functions/path.h"
#include "game/script/functions/rows.h"
#include "game/weapons/items.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

// ---- types ----

void SC_FPV_SetUserDefAnim(u32 weapon, u32 slot, const char* normal, const char* prone, const char* wall) {
  if (c_tweap* type = GM_weapons.GetTweap(weapon)) type->SetUserFpvAnim(slot, normal, prone, wall);
}
void SC_FPV_InitExtAnimSystem(u32 weapon, u32 set, const char* name) {
  if (c_tweap* type = GM_weapons.GetTweap(weapon)) type->InitFpvSet(set, name);
}
void SC_FPV_DoPreload(u32 weapon) {
  if (c_tweap* type = GM_weapons.GetTweap(weapon)) type->Preload(true);
}
// This file name goes through SC_Path first; the names for SetUserFpvAnim and InitFpvSet go on as
// the script gave them.
void SC_3PV_SetUserDefAnim(u32 weapon, u32 slot, const char* file) {
  if (c_tweap* type = GM_weapons.GetTweap(weapon)) type->SetUser3pvAnim(slot, SC_Path(file).c_str());
}

void SC_TWEAP_GetInfo(u32 weapon, s_SC_TweapInfo* out) {
  const c_tweap* const type = GM_weapons.GetTweap(weapon);
  // An unknown type leaves `out` as it was, so a script that wants to notice this has to fill it
  // beforehand.
  if (!type || !out) return;
  out->value1 = static_cast<u32>(type->pick_info[0]);
  out->value2 = static_cast<u32>(type->pick_info[1]);
  out->name = type->GetUserName();
  out->value3 = static_cast<u32>(type->pick_info[2]);
  out->item = GM_items.FindTypeByWeap(weapon);
  for (u32 i = 0; i < WEAP_MAGAZINES; i++) {
    const u32 ammo = type->magazines[i].ammo;
    // A magazine without ammunition gets 0 and no search.
    out->ammo_item[i] = ammo ? GM_items.FindTypeByAmmo(ammo, weapon) : 0;
  }
}

// ---- animations on characters ----

float SC_FPV_SetAction(c_GNT_player* player, u32 action, u32 flags) {
  c_GM_player* const character = GM_CharacterOf(player);
  // Actions from FPV_STREAM on are refused with 0, the same answer as for a player without a
  // character.
  return character && action < FPV_STREAM ? GM_fpv.SetAction(character, action, nullptr, flags) : 0;
}
u32 SC_FPV_GetAction(c_GNT_player* player) { return GM_fpv.GetAction(GM_CharacterOf(player)); }

// Playing and stopping both find the stream here, so they agree on it as long as the slot holds
// the same one. Null stands for an unknown type, a slot past the end or an empty one.
static c_ske_stream* UserAnim(u32 weapon, u32 slot) {
  const c_tweap* const type = GM_weapons.GetTweap(weapon);
  return type && slot < WEAP_3PV_USER ? type->user_3pv[slot] : nullptr;
}
float SC_3PV_PlayUserDefAnim(c_GNT_player* player, u32 weapon, u32 slot, float hold, float fade_in) {
  c_GM_player* const character = GM_CharacterOf(player);
  c_ske_stream* const stream = UserAnim(weapon, slot);
  if (!character || !stream) return 0;
  // The order differs from the script's: `fade_in` goes second and `hold` fifth.
  return character->anims.PlayUserAnim(stream, fade_in, 0.1f, 1, hold, nullptr, 0, PL_OVERLAY_BODY, 0);
}
void SC_3PV_StopUserDefAnim(c_GNT_player* player, u32 weapon, u32 slot) {
  c_GM_player* const character = GM_CharacterOf(player);
  const c_ske_stream* const stream = UserAnim(weapon, slot);
  if (character && stream) character->anims.StopOverlayLoop(stream);
}

void SC_FPV_FlyOffCartridge(const s_SC_FlyOffCartridge* cartridge) {
  if (cartridge) GM_weapons.AddFlyOffCartridge(*cartridge);
}

// ---- weapons in hand ----

int SC_WEAP_GetExtData(c_weap* weapon, u8* out, u32* size) {
  // `size` comes in as the room that the script claims and is cut to what lies behind `out`: a
  // claim of 64 with 40 bytes there becomes 40. GetExtData gets the pointer, so it can change the
  // number again.
  if (!weapon || !out || !size) return 0;
  *size = std::min(*size, SCR_Room(out));
  return weapon->GetExtData(out, size);
}
void SC_WEAP_SetExtData(c_weap* weapon, const u8* data, u32 size) {
  // With size 0 the data may be null. A size beyond the room drops the whole call, instead of
  // being cut as in SC_WEAP_GetExtData.
  if (weapon && (data || !size) && SCR_Room(data) >= size) weapon->SetExtData(data, size);
}

// Both ammo calls copy all WEAP_MAGAZINES counts, so the script's array must have room for that
// many, four bytes each. A shorter one is skipped, not used in part.
static bool HasCounts(const c_weap* weapon, const u32* counts) {
  return weapon && counts && SCR_Room(counts) >= WEAP_MAGAZINES * sizeof *counts;
}
void SC_WEAP_GetAmmo(c_weap* weapon, u32* counts) {
  if (HasCounts(weapon, counts)) std::copy_n(weapon->rounds, WEAP_MAGAZINES, counts);
}
// Replaces the rounds of all magazines: to change one, a script first reads them with
// SC_WEAP_GetAmmo and gives the others back unchanged.
void SC_WEAP_SetAmmo(c_weap* weapon, const u32* counts) {
  if (HasCounts(weapon, counts)) std::copy_n(counts, WEAP_MAGAZINES, weapon->rounds);
}

void SC_WEAP_SetSelectedBatch(c_weap* weapon, u32 batch) {
  const s_GM_WeapBatch* const chosen = weapon ? weapon->type->GetBatch(batch) : nullptr;
  if (!chosen) return;
  // Set together, so that the batch in use and the wanted one agree; an unknown number has already
  // returned above.
  weapon->batch = weapon->wanted_batch = batch;
  if (chosen->name_text) GM_notices.AddMessage(HUD_LIST_PICKUPS, WTXT_Get(chosen->name_text), 4, HUD_GREEN_LINE);
}
void SC_WEAP_SetNextShotValForHud(c_weap* weapon, float value) {
  if (weapon) weapon->hud_next_shot = value;
}

// A pointer means nothing on other machines, so the message names the weapon in one of three ways:
// by owner and type, by vehicle and seat, or by the id of a standing gun. If none fits, nothing is
// sent. The value is not applied to the weapon here.
void SC_WEAP_SendMpChange(c_weap* weapon, u32 value) {
  if (!weapon || !GNT_game.IsRunning()) return;
  s_MSG_WeapMpChange message;
  message.value = value;
  if (weapon->owner) {
    message.weapon = weapon->type->id;
    message.player = weapon->owner->GetNetID();
  } else if (!weapon->mwp || !weapon->mwp->id) {
    return;  // others could not find it
  } else if (weapon->mwp->on_vehicle) {
    // Vehicle and seat are taken from the link of whoever uses the gun, so with nobody at it
    // nothing is sent.
    const c_GM_player* const user = weapon->mwp->GetUser();
    if (!user || user->link.type != PL_LINK_VEHICLE || !user->link.vehicle) return;
    message.has_seat = 1;
    message.vehicle = user->link.vehicle->entity;
    message.seat = user->link.seat;
  } else {
    message.gun = weapon->mwp->id;
  }
  GNT_SendToServer(CLN_WEAPMPCHANGE, message);
}

// Each shot counts twice, once in all and once for its weapon type: type 7 goes to shotsw7 at an
// aim weight of 0.3, but to shotswa7 from 0.5 on. Only a multiplayer server counts, and only
// weapons that have an owner.
void SC_WEAP_MpStats_AddShot(c_weap* weapon) {
  if (!weapon || !weapon->owner || !GNT_game.IsMpServer()) return;
  const u32 player = weapon->owner->GetNetID();
  const char* const key = weapon->owner->aim.weight < 0.5f ? "shotsw%d" : "shotswa%d";
  GNT_CountFor(player, "shots", false);
  GNT_CountFor(player, FMT_Text(key, weapon->type->id).c_str(), false);
}

void SC_WEAP_MWP_GetInfo(c_weap* weapon, s_SC_MwpInfo* out) {
  const c_GM_mwp* const gun = weapon ? weapon->mwp : nullptr;
  if (!gun || !out) return;
  out->muzzle = gun->GetMuzzlePos();
  out->direction = gun->GetAimDir();
  // When `barrel` lies beyond the list, as with an empty one, the script gets a null node.
  out->barrel = gun->barrel < gun->barrels.size() ? gun->barrels[gun->barrel].nod : nullptr;
  // Only a gun on a vehicle has a carrier to look for; otherwise `root` is null.
  const c_GM_vehicle* const carrier = gun->on_vehicle ? GM_vehicles.FindBySeatMwp(gun) : nullptr;
  out->root = carrier ? carrier->root : nullptr;
}
void SC_WEAP_MWP_JustShot(c_weap* weapon) {
  if (weapon && weapon->mwp) weapon->mwp->NextBarrel();
}

// ---- ammunition ----

u32 SC_AMMO_Get(c_GNT_player* player, u32 ammo) {
  const c_GM_player* const character = GM_CharacterOf(player);
  return character ? character->inventory.GetAmmo(ammo) : 0;
}
void SC_AMMO_Set(c_GNT_player* player, u32 ammo, u32 count) {
  if (c_GM_player* character = GM_CharacterOf(player))
    character->inventory.SetAmmo(ammo, static_cast<i32>(count), false);
}
u32 SC_AMMO_GetMax(c_GNT_player* player, u32 ammo) { return GM_weapons.GetAmmoMax(ammo, player); }
const char16_t* SC_AMMO_GetUserName(u32 ammo) {
  const s_GM_AmmoType* const type = GM_weapons.GetAmmoType(ammo);
  // An unknown type gives a literal that lives as long as the program, so the script can keep the
  // pointer.
  return type ? WTXT_Get(type->name_text) : u"err";
}

t_SC_Rows SC_WeaponRows() {
  // The returned span does not own the rows, so they have to outlive the call.
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_FPV_SetUserDefAnim(unsignedlong,unsignedlong,*char,*char,*char)void", SC_FPV_SetUserDefAnim),
      SCR_ROW("SC_FPV_SetAction(unsignedlong,unsignedlong,unsignedlong)float", SC_FPV_SetAction),
      SCR_ROW("SC_FPV_GetAction(unsignedlong)unsignedlong", SC_FPV_GetAction),
      SCR_ROW("SC_FPV_InitExtAnimSystem(unsignedlong,unsignedlong,*char)void", SC_FPV_InitExtAnimSystem),
      SCR_ROW("SC_FPV_DoPreload(unsignedlong)void", SC_FPV_DoPreload),
      SCR_ROW("SC_WEAP_GetExtData(unsignedlong,*unsignedchar,*unsignedlong)int", SC_WEAP_GetExtData),
      SCR_ROW("SC_WEAP_SetExtData(unsignedlong,*unsignedchar,unsignedlong)void", SC_WEAP_SetExtData),
      SCR_ROW("SC_WEAP_GetAmmo(unsignedlong,*unsignedlong)void", SC_WEAP_GetAmmo),
      SCR_ROW("SC_WEAP_SetAmmo(unsignedlong,*unsignedlong)void", SC_WEAP_SetAmmo),
      SCR_ROW("SC_WEAP_SendMpChange(unsignedlong,unsignedlong)void", SC_WEAP_SendMpChange),
      SCR_ROW("SC_WEAP_SetSelectedBatch(unsignedlong,unsignedlong)void", SC_WEAP_SetSelectedBatch),
      SCR_ROW("SC_WEAP_SetNextShotValForHud(unsignedlong,float)void", SC_WEAP_SetNextShotValForHud),
      SCR_ROW("SC_WEAP_MpStats_AddShot(unsignedlong)void", SC_WEAP_MpStats_AddShot),
      SCR_ROW("SC_WEAP_MWP_GetInfo(unsignedlong,*s_SC_MwpInfo)void", SC_WEAP_MWP_GetInfo),
      SCR_ROW("SC_WEAP_MWP_JustShot(unsignedlong)void", SC_WEAP_MWP_JustShot),
      SCR_ROW("SC_TWEAP_GetInfo(unsignedlong,*s_SC_TweapInfo)void", SC_TWEAP_GetInfo),
      SCR_ROW("SC_AMMO_Get(unsignedlong,unsignedlong)unsignedlong", SC_AMMO_Get),
      SCR_ROW("SC_AMMO_Set(unsignedlong,unsignedlong,unsignedlong)void", SC_AMMO_Set),
      SCR_ROW("SC_AMMO_GetMax(unsignedlong,unsignedlong)unsignedlong", SC_AMMO_GetMax),
      SCR_ROW("SC_AMMO_GetUserName(unsignedlong)*unsignedshort", SC_AMMO_GetUserName),
      SCR_ROW("SC_3PV_SetUserDefAnim(unsignedlong,unsignedlong,*char)void", SC_3PV_SetUserDefAnim),
      SCR_ROW("SC_3PV_PlayUserDefAnim(unsignedlong,unsignedlong,unsignedlong,float,float)float",
              SC_3PV_PlayUserDefAnim),
      SCR_ROW("SC_3PV_StopUserDefAnim(unsignedlong,unsignedlong,unsignedlong)void", SC_3PV_StopUserDefAnim),
      SCR_ROW("SC_FPV_FlyOffCartridge(*s_SC_FlyOffCartridge)void", SC_FPV_FlyOffCartridge),
  };
  return rows;
}

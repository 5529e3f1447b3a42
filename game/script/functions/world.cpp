/*
 * Carries out what level scripts ask for: effects, blasts, light, sounds, doors, sides, hideouts
 * and detectors. The functions check or convert what the script gave and pass it to the engine or
 * to a system of the level, which keeps the state; wrong input mostly does nothing or answers 0. A
 * blast takes the longest way: a client of a network game only sends it to the server, and the
 * server checks who is named as its culprit before the weapon system gets it. SC_WorldRows joins
 * the functions to the signatures by which scripts call them.
 */
#include "game/script/functions/world.h"

#include "base/random.h"
#include "engine/core/messages.h"
#include "engine/files/archive.h"
#include "engine/files/paths.h"
#include "engine/render/effects.h"
#include "engine/render/lighting.h"
#include "engine/render/particles.h"
#include "engine/scene/node.h"
#include "engine/script/script.h"
#include "engine/sound/emitters.h"
#include "game/ai/hideout.h"
#include "game/ai/level_services.h"
#include "game/ai/script_area.h"
#include "game/characters/camera/camera.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/core/script/failures.h"
#include "game/level/ground_effects.h"
#include "game/level/ladders.h"
#include "game/level/level.h"
#include "game/level/light_switch.h"
#include "game/level/object_scripts.h"
#include "game/level/physics/doors.h"
#include "game/level/player_detectors.h"
#include "game/level/preloaded_models.h"
#include "game/net/core/network_game.h"
#include "game/scene/lighting.h"
#include "game/script/functions/making.h"
#include "game/script/functions/path.h"
#include "game/script/functions/rows.h"
#include "game/weapons/explosion.h"
#include "game/weapons/items.h"
#include "game/weapons/weapon_system.h"

// ---- effects ----

void SC_CreatePtc(u32 type, const c_Vector3* pos) {
  if (pos) PTC_Create_Static(type, *pos, 1, 1);
}

// This and the three functions below share COM_Create_PtcExt. They differ in whether they give an
// object or a place, in the first switch, which is true for the two in the object's space, and in
// the last one, which is true only for the weapon in view.
void SC_CreatePtc_Ext(u32 type, s_NOD* nod, float duration, float interval, float size, float factor) {
  if (nod) COM_Create_PtcExt(type, nod, duration, interval, size, factor, false, nullptr, false);
}
void SC_CreatePtcVec_Ext(u32 type, const c_Vector3* pos, float duration, float interval, float size, float factor) {
  if (pos) COM_Create_PtcExt(type, nullptr, duration, interval, size, factor, false, pos, false);
}
void SC_CreatePtcInNodSpace_Ext(u32 type, s_NOD* nod, float duration, float interval, float size, float factor) {
  if (nod) COM_Create_PtcExt(type, nod, duration, interval, size, factor, true, nullptr, false);
}
void SC_CreateFpvPtcInNodSpace_Ext(u32 type, s_NOD* nod, float duration, float interval, float size, float factor) {
  if (nod) COM_Create_PtcExt(type, nod, duration, interval, size, factor, true, nullptr, true);
}

// The script of an item that a client has made, such as a grenade, can name whom it likes: only his own players count.
// What he has thrown at enemies makes no team kills if he is on their side now: the balance moves him, too.
static void JudgeCulprit(s_GM_explosion* explosion) {
  // Finds the item whose object runs the script that is calling now. If no item has it, as when
  // the level script makes the blast, the record stays as it was filled.
  for (u32 i = 0; const s_GM_item* const item = GM_items.Get(i); i++) {
    const s_GAM_ObjScript* const link = item->nod->obj_script;
    if (!link || link->script != SCR_Current()) continue;
    c_GNT_srvmain& server = *GNT_main.server;
    // An item whose client is 0 was not made by a client: the server's own client stands in for
    // its maker.
    s_GNT_SrvClient* const maker = server.FindClient(item->client ? item->client : server.GetLocalClientId());
    // The search goes through the maker's players only, so naming somebody else's player finds
    // nobody.
    const s_GNT_SrvPlayer* const culprit = maker ? maker->FindPlayer(explosion->player) : nullptr;
    // A client's item that names a stranger loses the name but still explodes. With client 0 the
    // name stays, even if nobody was found.
    if (item->client && !culprit) explosion->player = 0;
    // Compares the side kept in the item with the side he has now: an item of side 1 whose thrower
    // is on side 2 by now gets the mark. Side 0 in the item means that there is nothing to
    // compare.
    if (culprit && culprit->info.IsHuman() && item->side && item->side != culprit->info.side)
      explosion->flags |= EXPL_MARKED;
    // The first item with this script decides; the search ends there.
    return;
  }
}

// Fills the record from the script's, then goes one of three ways: a client sends it and makes
// nothing itself, a server lets its `blasts` and JudgeCulprit see it first, and a game without
// network goes straight to AddEffect.
void SC_Explosion_Make(const s_SC_Expl_CreateInfo* info) {
  if (!info) return;
  s_GM_explosion explosion;
  explosion.flags = info->flags;
  explosion.player = info->player_id;
  explosion.center = info->pos;
  explosion.radius = info->radius;
  explosion.damage = info->damage;
  explosion.impulse = info->impulse;
  // A script that leaves `penetration` at 0 gets a budget of 10, so 0 cannot be used to ask for
  // none.
  explosion.budget = info->penetration == 0 ? 10 : info->penetration;
  explosion.weapon = info->weapon;
  explosion.particles = info->particles;
  explosion.script_value = info->script_value;
  explosion.elevation = info->cone_up;
  explosion.elevation_half = info->cone_up_half;
  explosion.heading = info->cone_side;
  explosion.heading_half = info->cone_side_half;
  // The server's answer brings it here as well.
  if (GNT_game.IsMpClient()) return GNT_SendToServer(CLN_EXPLOSION, explosion);
  // A client has returned before this, so the record that it sends goes out without this step.
  explosion.ComputeDirs();
  if (GNT_game.IsMpServer()) {
    // OnBlast comes before JudgeCulprit and gets the record with the player whom the script named;
    // the judgement can clear him or add a flag just before AddEffect.
    GNT_main.server->blasts.OnBlast(explosion);
    JudgeCulprit(&explosion);
  }
  GM_weapons.AddEffect(explosion);
}

// `kind` is compared with GEFF_TYPES first because it is the index into GAM_geff for both the
// count and the making. SC_MayMake gets how many of this kind there are now, and 500 as the limit.
void SC_Geff_Make(u32 kind, const c_Vector3* pos, const c_Vector3* rotation, const c_Vector3* scale) {
  if (kind < GEFF_TYPES && pos && SC_MayMake("ground effects", GAM_geff[kind].Count(), 500))
    GAM_geff[kind].Make(*pos, rotation, scale);
}

void SC_PreloadBES(u32 slot, const char* file) {
  const std::string path = SC_Path(file);
  // A missing file is told, but the slot is still handed to the list with this path.
  if (!FS_FileExists(path.c_str())) GAM_SCR_TellLost("model", path.c_str());
  GAM_plb_db.Add(slot, path.c_str());
}

// ---- light ----

void SC_SetSceneVisibilityMult(float sight, float fog_start, float fog_end) {
  GAM_scene_visibility = {sight, fog_start, fog_end};
}

// Reads the whole light into a local record before the change starts, so the file is closed again
// by the time Start gets it. A file that is missing or is not the light of a scene leaves the
// present light alone.
void SC_SwitchSceneSCS(const char* file, float seconds) {
  const std::string path = SC_Path(file);
  s_BF_File* const set = FS_FileExists(path.c_str()) ? BF_FileOpen(path.c_str()) : nullptr;
  if (!set) return COM_message("SC_SwitchSceneSCS() '%s' not found", path);
  // Asked before loading and remembered, because the file is closed before the message: thus both
  // outcomes close it exactly once.
  const bool is_of_scene = ED_SCS_IsOfScene(set);
  s_ED_SceneLight light;
  if (is_of_scene) ED_SCS_Load(set, nullptr, 0, &light);
  BF_FileClose(set);
  if (!is_of_scene) return COM_message("SC_SwitchSceneSCS() '%s' is not the light of a scene", path);
  GAM_light_switch.Start(light, seconds);
}

// Builds the engine's record for both the making and the changing of a lamp. `range` has no place
// in it, so the callers pass it beside the record.
static s_lig_light LightOf(const s_SC_light& from) {
  s_lig_light light;
  light.colour = {from.colour[0], from.colour[1], from.colour[2]};
  light.radius = from.radius;
  light.const_f = 0;
  light.linear_f = 1;
  light.flags = LF_OWN_POSITION;
  light.position = from.pos;
  return light;
}

u32 SC_CreateLight(const s_SC_light* light) {
  if (!light) return 0;
  const s_lig_light record = LightOf(*light);
  return COM_ExLight_Add(&record, light->range);
}
// The record is built anew from all that the script gives, so a script that wants to change only
// the colour must fill in place, radius and range as well.
void SC_UpdateLight(u32 id, const s_SC_light* light) {
  if (!light) return;
  const s_lig_light record = LightOf(*light);
  COM_ExLight_Update(id, &record, light->range);
}

u32 SC_Flare_Create(const s_SC_FlareInfo* info) {
  if (!info) return 0;
  const s_COM_FlareInit flare{info->type, info->pos, info->size, info->argb, info->fade_start, info->fade_end, {}};
  return COM_FLR_Create(&flare);
}
void SC_Flare_Remove(u32 id) { COM_FLR_Release(id); }

// ---- places that sounds come from ----

u32 SC_Emitor_Create(const s_SC_Emitor_Create* info) {
  return info ? COM_ScrEmitor_Add(&info->pos, info->value, info->flags) : 0;
}
// A number without an emitter, for instance one already removed, is ignored.
void SC_Emitor_Update(u32 id, const c_Vector3* pos) {
  c_ScrEmitor* const emitter = COM_ScrEmitor_Get(id);
  if (emitter && pos) COM_ScrEmitor_SetPos(emitter, pos);
}
void SC_Emitor_Remove(u32 id) { COM_ScrEmitor_Remove(id); }

// ---- ladders and doors ----

void SC_Ladder_Enable(s_NOD* ladder, int enable) {
  // The object must be one that the list of ladders knows; for others nothing happens.
  if (c_BES_Ladder* listed = GNT_ladders.FindLadder(ladder)) GNT_ladders.EnableLadder(listed, enable, true);
}

// Null for an object that is no door, so the callers below test the answer before they use it.
static c_GNT_Door* FindDoor(const s_NOD* nod) { return GNT_doors.FindDoor(nod); }

void SC_Door_SetState(s_NOD* door, u32 state) {
  c_GNT_Door* const found = FindDoor(door);
  // States above DOOR_PHYSICS are dropped and the door keeps the one it has.
  if (found && state <= DOOR_PHYSICS) found->SetState(state);
}
u32 SC_Door_GetState(s_NOD* door) {
  const c_GNT_Door* const found = FindDoor(door);
  // An object that is no door answers 0, the same as a door in state 0: a script cannot tell them
  // apart by this.
  return found ? found->state : 0;
}
// `speed` may be null. Without a door both values are 0, as for a door that is shut and still.
float SC_Door_GetOpenState(s_NOD* door, float* speed) {
  const c_GNT_Door* const found = FindDoor(door);
  if (speed) *speed = found ? found->rate : 0;
  return found ? found->open : 0;
}
void SC_Door_Impulse(s_NOD* door, float impulse) {
  if (c_GNT_Door* found = FindDoor(door)) found->Impulse(impulse);
}
void SC_Door_SetOpenState(s_NOD* door, float state) {
  if (c_GNT_Door* found = FindDoor(door)) found->SetOpenState(state);
}

// ---- places for the AI ----

c_GM_Hideout* SC_GetRndHideout(const s_SC_Area* area, u32 flags, c_Vector3* pos) {
  const s_GM_area copy = SC_CopyArea(area);
  c_GM_Hideout* found[256];
  u32 room = std::size(found);
  // The array holds 256 hideouts, and `room` tells the search so.
  const u32 count = GM_entities.GetHideoutsInArea(&copy, found, &room, flags);
  if (!count) return nullptr;
  // The lot is the remainder: with 3 found, a random 10 gives index 1. The return above keeps the
  // divisor from being 0.
  c_GM_Hideout* const chosen = found[static_cast<u32>(crt_rand()) % count];
  if (pos) chosen->GetRndPos(pos);
  return chosen;
}

void SC_LoudShot_AddEx(const s_SC_Area* area, u32 value, u32 flags) {
  const s_GM_area copy = SC_CopyArea(area);
  c_GM_LoudShots::Add(&copy, value, flags);
}
void SC_LoudShot_Add(const s_SC_Area* area, u32 value) { SC_LoudShot_AddEx(area, value, 0); }
int SC_LoudShot_Remove(u32 value) { return c_GM_LoudShots::Remove(value); }
void SC_LoudShot_ReleaseAll() { c_GM_LoudShots::ReleaseAll(); }

// ---- sides, detectors, usable objects ----

void SC_InitSide(const s_SC_InitSide* side) {
  // Numbers from GM_SIDES up are dropped here, before the level sees them; SC_SetSideAlly does so
  // for both of its sides.
  if (side && side->side < GM_SIDES) GM_level.InitSide(side);
}
void SC_SetSideAlly(u32 a, u32 b, int value) {
  if (a < GM_SIDES && b < GM_SIDES) GM_level.SetSideAlly(a, b, static_cast<u32>(value));
}

u32 SC_PlDet_Create(c_GNT_player* player, const s_SC_Area* area, u32 value) {
  // Only tells that the player is null; the detector is asked for all the same.
  if (!player) GAM_SCR_TellLost("person yet for", "SC_PlDet_Create");
  const s_GM_area copy = SC_CopyArea(area);
  return GM_player_detectors.Create(player, &copy, value);
}
void SC_PlDet_Remove(u32 id) { GM_player_detectors.Remove(id); }
void SP_PlDet_ReleaseAll() { GM_player_detectors.ReleaseAll(); }

void SC_ActiveObj_Create(s_NOD* nod, float range, u32 text) {
  // An object without `phs` is told but still offered to the level; only a null object is skipped.
  if (nod && !nod->phs) GAM_SCR_TellLost("body in", nod->dev_name);
  if (nod) GM_level.CreateActiveObject(nod, range, text);
}
void SC_ActiveObj_Remove(s_NOD* nod) { GM_level.RemoveActiveObject(nod); }

// Lists each function with its script signature: name, argument types, answer. Objects, players
// and hideouts stand there as `unsignedlong`, while records, vectors and texts stand as pointers,
// so changing a function's parameters means changing its text too.
t_SC_Rows SC_WorldRows() {
  // Static, so that the array outlives the call and the answer may refer to it.
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_CreatePtc(unsignedlong,*c_Vector3)void", SC_CreatePtc),
      SCR_ROW("SC_CreatePtc_Ext(unsignedlong,unsignedlong,float,float,float,float)void", SC_CreatePtc_Ext),
      SCR_ROW("SC_CreatePtcVec_Ext(unsignedlong,*c_Vector3,float,float,float,float)void", SC_CreatePtcVec_Ext),
      SCR_ROW("SC_CreatePtcInNodSpace_Ext(unsignedlong,unsignedlong,float,float,float,float)void",
              SC_CreatePtcInNodSpace_Ext),
      SCR_ROW("SC_CreateFpvPtcInNodSpace_Ext(unsignedlong,unsignedlong,float,float,float,float)void",
              SC_CreateFpvPtcInNodSpace_Ext),
      SCR_ROW("SC_SetSceneVisibilityMult(float,float,float)void", SC_SetSceneVisibilityMult),
      SCR_ROW("SC_SwitchSceneSCS(*char,float)void", SC_SwitchSceneSCS),
      SCR_ROW("SC_CreateLight(*s_SC_light)unsignedlong", SC_CreateLight),
      SCR_ROW("SC_UpdateLight(unsignedlong,*s_SC_light)void", SC_UpdateLight),
      SCR_ROW("SC_Explosion_Make(*s_SC_Expl_CreateInfo)void", SC_Explosion_Make),
      SCR_ROW("SC_Geff_Make(unsignedlong,*c_Vector3,*c_Vector3,*c_Vector3)void", SC_Geff_Make),
      SCR_ROW("SC_PreloadBES(unsignedlong,*char)void", SC_PreloadBES),
      SCR_ROW("SC_Emitor_Create(*s_SC_Emitor_Create)unsignedlong", SC_Emitor_Create),
      SCR_ROW("SC_Emitor_Update(unsignedlong,*c_Vector3)void", SC_Emitor_Update),
      SCR_ROW("SC_Emitor_Remove(unsignedlong)void", SC_Emitor_Remove),
      SCR_ROW("SC_Flare_Create(*s_SC_FlareInfo)unsignedlong", SC_Flare_Create),
      SCR_ROW("SC_Flare_Remove(unsignedlong)void", SC_Flare_Remove),
      SCR_ROW("SC_Ladder_Enable(unsignedlong,int)void", SC_Ladder_Enable),
      SCR_ROW("SC_Door_SetState(unsignedlong,unsignedlong)void", SC_Door_SetState),
      SCR_ROW("SC_Door_GetState(unsignedlong)unsignedlong", SC_Door_GetState),
      SCR_ROW("SC_Door_GetOpenState(unsignedlong,*float)float", SC_Door_GetOpenState),
      SCR_ROW("SC_Door_Impulse(unsignedlong,float)void", SC_Door_Impulse),
      SCR_ROW("SC_Door_SetOpenState(unsignedlong,float)void", SC_Door_SetOpenState),
      SCR_ROW("SC_InitSide(*s_SC_InitSide)void", SC_InitSide),
      SCR_ROW("SC_SetSideAlly(unsignedlong,unsignedlong,int)void", SC_SetSideAlly),
      SCR_ROW("SC_GetRndHideout(*s_SC_Area,unsignedlong,*c_Vector3)unsignedlong", SC_GetRndHideout),
      SCR_ROW("SC_LoudShot_Add(*s_SC_Area,unsignedlong)void", SC_LoudShot_Add),
      SCR_ROW("SC_LoudShot_AddEx(*s_SC_Area,unsignedlong,unsignedlong)void", SC_LoudShot_AddEx),
      SCR_ROW("SC_LoudShot_Remove(unsignedlong)BOOL", SC_LoudShot_Remove),
      SCR_ROW("SC_LoudShot_ReleaseAll(void)void", SC_LoudShot_ReleaseAll),
      SCR_ROW("SC_PlDet_Create(unsignedlong,*s_SC_Area,unsignedlong)unsignedlong", SC_PlDet_Create),
      SCR_ROW("SC_PlDet_Remove(unsignedlong)void", SC_PlDet_Remove),
      SCR_ROW("SP_PlDet_ReleaseAll(void)void", SP_PlDet_ReleaseAll),
      SCR_ROW("SC_ActiveObj_Create(unsignedlong,float,unsignedlong)void", SC_ActiveObj_Create),
      SCR_ROW("SC_ActiveObj_Remove(unsignedlong)void", SC_ActiveObj_Remove),
  };
  return rows;
}

// World items, vehicles and mounted guns. Vehicles and guns go by their nodes.
#pragma once

#include "game/core/script/sc_records.h"

// Loads the type's model before it is needed.
void SC_ItemType_Preload(u32 type);
// Makes an item of ini/items.txt. 0 on a client: it comes from the server, and only near his player.
s_GM_item* SC_Item_Create(const s_SC_ItemCreate* info);
// Removes an item; on the server only.
void SC_Item_Release(s_GM_item* item);
// 0 while a client waits for the server's first word of the item.
int SC_Item_IsValid(s_GM_item* item);
// Copies the bytes that scripts keep with the item; `size` says how many `out` holds, then how many there
// are, 0 when it holds too few.
void SC_Item_GetData(s_GM_item* item, u8* out, u32* size);
// Changes the bytes that scripts keep with the item, on this machine.
void SC_Item_SetData(s_GM_item* item, const u8* data);
// Replaces the bytes that scripts keep with the item on all machines; on the server only.
void SC_Item_InitData(s_GM_item* item, const u8* data, u32 size);
// Sends a part of the bytes that scripts keep with the item to the other machines.
void SC_Item_SynchroData(s_GM_item* item, u32 offset, u32 length);
// Tells the item's body, which falls and rolls.
s_NOD* SC_Item_GetTesmorNod(s_GM_item* item);
// Tells the object that the item's script belongs to.
s_NOD* SC_Item_GetScriptNod(s_GM_item* item);
// Sets whether the item can be picked up.
void SC_Item_PickupEnable(s_GM_item* item, int enable);
// 1 when the item can be picked up.
int SC_Item_PickupIsEnabled(s_GM_item* item);
// Finds the first item of a type that keeps exactly these bytes, else 0.
s_GM_item* SC_Item_Find(u32 type, const void* data, u32 size);
// Does the same as SC_Item_IsValid.
int SC_Item_IsAlreadyInitialized(s_GM_item* item);
// Shows or hides the item.
void SC_Item_EnableRendering(s_GM_item* item, int enable);
// Removes the items of a type, 0 = of all, inside the area; not in multiplayer games.
void SC_Items_RemoveAll(u32 type, const s_SC_Area* area);

// Makes a vehicle of the object whose script says this. 1: done.
int SC_VEH_Create(const s_SC_VehicleInit* info);
// Makes a plain object of the vehicle again, on this machine: each has to.
int SC_VEH_Remove(s_NOD* vehicle);
// Adds a seat; the first one has the number 0. 1: done. 0: a node that it names is not there, and the middle of the
// vehicle takes its place.
int SC_VEH_AddSeat(s_NOD* vehicle, const s_SC_VehicleSeatInit* seat);
// Sets whether the player may take the seat.
void SC_VEH_EnableSeatForPC(s_NOD* vehicle, u32 seat, int enable);
// Sets how whoever sits there looks; answers the animation's length. `plays`: over and over; else
// it shows how far he has turned or steers.
float SC_VEH_ChangeStativAnimation(s_NOD* vehicle, u32 seat, const char* name, int plays);
// Sets the vehicle's wheels, engine, gears and steering.
void SC_VEH_WheelControlInit(s_SC_Vehicle_WheelControl* control);
// Puts a track over wheels.
void SC_VEH_AddTrack(const s_SC_Vehicle_TrackDefinition* track);
// Drives a recorded way (.va), on this machine: each has to, and may learn when by SC_MP_Gvar_SetSynchro. Answers its
// length in seconds, 0 = there is none, or it drives another one still.
float SC_VEH_StartAnim(s_NOD* vehicle, const char* file);
// Ends the drive along a recorded way where the vehicle is.
void SC_VEH_StopAnim(s_NOD* vehicle);
// Tells at which second of its recorded way the vehicle is, -1 = it drives by itself.
float SC_VEH_GetAnimCurTime(s_NOD* vehicle);
// Puts the vehicle at this second of its recorded way. 0: it drives by itself.
int SC_VEH_SetAnimCurTime(s_NOD* vehicle, float time);
// Puts the vehicle at the end of its recorded way.
void SC_VEH_SetAtEndAndStopAnim(s_NOD* vehicle);
// Sets the health that all machines read and show, 0 to 1; on the server only. It wrecks nothing: SC_NOD_SetDSTR2 does.
void SC_VEH_SetHealthInfo(s_NOD* vehicle, float health);
// Reads the vehicle's health, 0 to 1.
float SC_VEH_GetHealthInfo(s_NOD* vehicle);
// The player at this machine, within 15 m, asks its script on the server to repair a share of it: OBJECT_REPAIR. Who
// has joined a server needs the supply box (weapon 61), and each time costs him one of its supplies (ammunition 23).
void SC_VEH_DoRepair(s_NOD* vehicle, float amount);
// Tells the vehicle's name in the player's language.
const char16_t* SC_VEH_GetName(s_NOD* vehicle);

// Makes a mounted gun of the object whose script says this.
void SC_MWP_Create(s_SC_MWP_Create* info);
// Makes a plain object of the mounted gun again.
void SC_MWP_Remove(s_NOD* gun);
// Tells where one stands to use a mounted gun. 0: there is no such gun.
int SC_MWP_GetEntryPoint(s_NOD* gun, c_Vector3* out);
// Tells who uses the mounted gun, else 0.
c_GNT_player* SC_MWP_GetUsing(s_NOD* gun);
// Sets up a gun's model of g/weapons/!mwp in the level, on all machines; `player`: who has brought it, as `weapon`.
void SC_MWP_PlaceIngame(const char* name, const c_Vector3* pos, float heading, c_GNT_player* player, u32 weapon);

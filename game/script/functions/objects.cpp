/*
 * Lets scripts make and steer items, vehicles and mounted guns. Items are held by pointer, while
 * vehicles and guns are named by their scene node and looked up anew at each call, so a node that
 * is no longer known gives a neutral answer. In a multiplayer game the server decides: on a
 * client, making an item or repairing a vehicle becomes a request, and removing an item or setting
 * health does nothing. Making things from a script's record first asks SC_MayMake, with the
 * present count and a bound. The table at the end ties script names to the functions.
 */
#include "game/script/functions/objects.h"

#include <algorithm>
#include <cstring>

#include "engine/files/paths.h"
#include "engine/scene/search.h"
#include "engine/script/script.h"
#include "game/ai/script_area.h"
#include "game/characters/player.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/core/script/failures.h"
#include "game/level/physics/tesmor.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/script/functions/making.h"
#include "game/script/functions/path.h"
#include "game/script/functions/rows.h"
#include "game/weapons/items.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"

// ---- items ----

void SC_ItemType_Preload(u32 type) { GM_items.GetType(type)->Preload(); }

// Copies the script's record into the game's own, with the model name turned into a path by
// SC_Path. The data bytes are copied too, so the script may reuse its buffer afterwards. The
// caller must have checked `data_size`; a null `data` leaves the item without data, whatever the
// size says.
static s_GM_itemcreate RecordOf(const s_SC_ItemCreate& info) {
  s_GM_itemcreate record;
  record.flags = info.flags;
  record.type = info.type;
  record.model = SC_Path(info.model);
  record.pos = info.pos;
  record.rotation = info.rot;
  record.velocity = info.velocity;
  record.spin = info.spin;
  if (info.data) record.data.assign(info.data, info.data + info.data_size);
  record.net = {info.net_flags, info.col_group, info.mass, info.force};
  return record;
}

// Null doesn't always mean failure: on a client the request goes out, but there is no item yet
// that could be answered.
s_GM_item* SC_Item_Create(const s_SC_ItemCreate* info) {
  // The size is checked before RecordOf reads that many bytes from the script's memory.
  if (!info || info->data_size > ITEM_DATA) return nullptr;
  if (!SC_MayMake("items", GM_items.Count(), 2000, SC_HEAVY)) return nullptr;
  s_GM_itemcreate record = RecordOf(*info);
  const c_GNT_player* const own = GNT_players->GetLocalNetPlayer();
  // The item gets the side of the player on this machine. Without such a player, or while he has
  // no side, the record keeps its default.
  if (own && own->info.side != GNT_SIDE_NONE) record.side = own->info.side;
  if (!GNT_game.IsMpClient()) return GM_items.Create(record, true);  // a level's script begins before the game does
  GM_items.ClientCreate(record);
  return nullptr;
}
// Ignored on a client. The item is queued for removal, not destroyed within this call.
void SC_Item_Release(s_GM_item* item) {
  if (item && !GNT_game.IsMpClient()) GM_items.QueueRemoval(item);
}

// On a client an item is only a promise until the server's first state arrives.
int SC_Item_IsValid(s_GM_item* item) { return item && !(item->net_object && item->net_object->flags & TESMOR_FRESH); }
// The same test under a second name: an item counts as initialized once the server's first state
// has arrived, and an item without a net object does so at once.
int SC_Item_IsAlreadyInitialized(s_GM_item* item) { return SC_Item_IsValid(item); }

// `size` works both ways: it brings the room in the script's buffer and takes back the bytes
// written. The data is copied whole or not at all: an item with 12 bytes and a `size` of 16 gives
// 12, but a `size` of 8 gives 0 and leaves the buffer alone. An item without data gives 0 as well.
void SC_Item_GetData(s_GM_item* item, u8* out, u32* size) {
  if (!item || !out || !size) return;
  const u32 length = static_cast<u32>(item->data.size());
  // The script's own word on its room is not enough; SCR_Room bounds it by what really lies behind
  // the pointer.
  const bool fits = std::min(*size, SCR_Room(out)) >= length;
  if (fits) std::copy(item->data.begin(), item->data.end(), out);
  *size = fits ? length : 0;
}
// Overwrites from the start and keeps the length: an item with 12 bytes takes 12 at most. To give
// it data of another length, use SC_Item_InitData.
void SC_Item_SetData(s_GM_item* item, const u8* data) {
  if (item && data) item->WriteData(0, data, std::min(static_cast<u32>(item->data.size()), SCR_Room(data)));
}
// Replaces the data along with its length, and not on a client. Size 0 empties it, and then `data`
// may be null.
void SC_Item_InitData(s_GM_item* item, const u8* data, u32 size) {
  if (!item || GNT_game.IsMpClient() || size > ITEM_DATA || (size && (!data || SCR_Room(data) < size))) return;
  item->SetData(data, size);
}
void SC_Item_SynchroData(s_GM_item* item, u32 offset, u32 length) {
  // The sum is made in 64 bits, since in 32 it could wrap: offset 0xFFFFFFFF plus length 2 would
  // give 1 and pass the test. A range that ends exactly at the last byte is allowed.
  if (item && u64{offset} + length <= item->data.size()) item->SendData(offset, length);
}

s_NOD* SC_Item_GetTesmorNod(s_GM_item* item) { return item ? item->body : nullptr; }
s_NOD* SC_Item_GetScriptNod(s_GM_item* item) { return item ? item->nod : nullptr; }

// The flag says the opposite of `enable`, so it is cleared first and set again only to forbid.
void SC_Item_PickupEnable(s_GM_item* item, int enable) {
  if (!item) return;
  item->flags &= ~u32{ITEM_NO_PICKUP};
  if (!enable) item->flags |= ITEM_NO_PICKUP;
}
// A hidden item answers 0 even when picking it up was enabled, so this can differ from what
// SC_Item_PickupEnable last set.
int SC_Item_PickupIsEnabled(s_GM_item* item) { return item && !(item->flags & ITEM_NO_PICKUP) && !item->hidden; }

// With size 0 the data may be null. Otherwise as many bytes as `size` says must lie behind the
// pointer, or nothing is looked for.
s_GM_item* SC_Item_Find(u32 type, const void* data, u32 size) {
  return (data || !size) && SCR_Room(data) >= size ? GM_items.FindByData(type, data, size) : nullptr;
}
void SC_Item_EnableRendering(s_GM_item* item, int enable) {
  if (item) item->not_rendered = !enable;
}
// Works only outside multiplayer. The script's area is first turned into the game's own kind,
// which RemoveInArea expects.
void SC_Items_RemoveAll(u32 type, const s_SC_Area* area) {
  if (GNT_game.IsMultiplayer()) return;
  const s_GM_area copy = SC_CopyArea(area);
  GM_items.RemoveInArea(type, &copy);
}

// ---- vehicles ----

int SC_VEH_Create(const s_SC_VehicleInit* info) {
  return info && SC_MayMake("vehicles", GM_vehicles.Count(), 200, SC_HEAVY) ? GM_vehicles.Add(info) : 0;
}
int SC_VEH_Remove(s_NOD* vehicle) { return c_GM_vehicle::Remove(vehicle); }

// 1 means that the seat was added and all nodes it names were found. 0 can also come after the
// seat was added, when one of those nodes is missing, so calling again on 0 may add a second seat.
int SC_VEH_AddSeat(s_NOD* vehicle, const s_SC_VehicleSeatInit* seat) {
  c_GM_vehicle* const found = GM_vehicles.FindById(vehicle);
  if (!found || !seat || !found->AddSeat(*seat)) return 0;
  bool complete = true;
  for (const char* const name : {seat->view_nod, seat->exit_nod, seat->aim_nod}) {
    // A null or empty name means that the seat does without this node. The loop goes on after a
    // loss, so the log tells all missing names at once.
    if (!name || !*name || BES_GetNodNoEntity(found->script_nod, name)) continue;
    GAM_SCR_TellLost("node", name);
    complete = false;
  }
  return complete;
}
// One null stands for both an unknown vehicle and an unknown seat, so callers need a single check.
static s_GM_veh_seat* FindSeat(s_NOD* vehicle, u32 seat) {
  c_GM_vehicle* const found = GM_vehicles.FindById(vehicle);
  return found ? found->GetSeat(seat) : nullptr;
}
void SC_VEH_EnableSeatForPC(s_NOD* vehicle, u32 seat, int enable) {
  if (s_GM_veh_seat* found = FindSeat(vehicle, seat)) found->EnableForPlayer(enable);
}
float SC_VEH_ChangeStativAnimation(s_NOD* vehicle, u32 seat, const char* name, int plays) {
  s_GM_veh_seat* const found = FindSeat(vehicle, seat);
  return found && name ? found->ChangeSittingPose(GM_vehicles.FindById(vehicle), name, plays) : 0;
}

void SC_VEH_WheelControlInit(s_SC_Vehicle_WheelControl* control) {
  constexpr u32 WHEELS = 16;
  if (!control) return;
  // The count is cut in the script's own record, before the vehicle is looked up: a script that
  // says 20 reads 16 afterwards, even if the vehicle is unknown.
  control->wheel_count = std::min(control->wheel_count, WHEELS);
  if (c_GM_vehicle* found = GM_vehicles.FindById(control->vehicle)) found->WheelControlInit(*control);
}
void SC_VEH_AddTrack(const s_SC_Vehicle_TrackDefinition* track) {
  c_GM_vehicle* const found = track ? GM_vehicles.FindById(track->vehicle) : nullptr;
  // Tracks beyond VEH_TRACKS are dropped without a word.
  if (found && found->tracks.size() < VEH_TRACKS) found->AddTrack(*track);
}

// Answers the length of the animation, or 0 if it didn't start. A running animation is not
// replaced: stop it with SC_VEH_StopAnim first.
float SC_VEH_StartAnim(s_NOD* vehicle, const char* file) {
  c_GM_vehicle* const found = GM_vehicles.FindById(vehicle);
  const std::string path = SC_Path(file);
  if (!found || found->IsAnimating() || !FS_FileExists(path.c_str())) return 0;
  found->StartAnim(path.c_str(), 0);
  return found->GetAnimLength();
}
void SC_VEH_StopAnim(s_NOD* vehicle) {
  if (c_GM_vehicle* found = GM_vehicles.FindById(vehicle)) found->StopAnim();
}

// Shared by the calls that make sense only during an animation; a vehicle that stands idle is
// treated like an unknown one.
static c_GM_vehicle* FindAnimated(s_NOD* vehicle) {
  c_GM_vehicle* const found = GM_vehicles.FindById(vehicle);
  return found && found->IsAnimating() ? found : nullptr;
}
float SC_VEH_GetAnimCurTime(s_NOD* vehicle) {
  const c_GM_vehicle* const found = FindAnimated(vehicle);
  // -1 tells that nothing is playing, as 0 is a proper time at the start of an animation.
  return found ? found->anim_time : -1;
}
int SC_VEH_SetAnimCurTime(s_NOD* vehicle, float time) {
  c_GM_vehicle* const found = FindAnimated(vehicle);
  if (!found) return 0;
  found->anim_time = time;
  return 1;
}
void SC_VEH_SetAtEndAndStopAnim(s_NOD* vehicle) {
  if (c_GM_vehicle* found = FindAnimated(vehicle)) found->SetAtEndAndStopAnim();
}

// Has no effect on a client, where a script asks for a change by SC_VEH_DoRepair instead.
void SC_VEH_SetHealthInfo(s_NOD* vehicle, float health) {
  c_GM_vehicle* const found = GM_vehicles.FindById(vehicle);
  if (found && !GNT_game.IsMpClient()) found->SetHealth(health);
}
float SC_VEH_GetHealthInfo(s_NOD* vehicle) {
  const c_GM_vehicle* const found = GM_vehicles.FindById(vehicle);
  // An unknown vehicle answers 1, so the answer doesn't tell whether the vehicle exists.
  return found ? found->health : 1;
}
void SC_VEH_DoRepair(s_NOD* vehicle, float amount) {
  const c_GM_vehicle* const found = GM_vehicles.FindById(vehicle);
  // Sent as a message, so that it works from each machine. The vehicle goes by its entity number,
  // since a node pointer means nothing elsewhere.
  if (found) GNT_SendToServer(CLN_VEHICLEREPAIR, s_MSG_VehicleRepair{found->entity, amount});
}
const char16_t* SC_VEH_GetName(s_NOD* vehicle) {
  const c_GM_vehicle* const found = GM_vehicles.FindById(vehicle);
  return found ? found->GetName() : nullptr;
}

// ---- mounted guns ----

void SC_MWP_Create(s_SC_MWP_Create* info) {
  // The bound is on all mounted guns that GM_mwps counts, 500 here. A refusal is not told to the
  // script, as nothing is answered.
  if (info && SC_MayMake("mounted weapons", GM_mwps.Count(), 500, SC_HEAVY)) GM_mwps.CreateFromScript(info);
}
void SC_MWP_Remove(s_NOD* gun) { GM_mwps.RemoveFromScript(gun); }

int SC_MWP_GetEntryPoint(s_NOD* gun, c_Vector3* out) {
  const c_GM_mwp* const found = GM_mwps.FindByNod(gun);
  // GetEntryPoint also gives a heading, which scripts don't get; it is thrown away.
  float yaw = 0;
  if (!found || !out) return 0;
  found->GetEntryPoint(out, &yaw);
  return 1;
}
// Goes from the gun to the character at it and from him to his network player, which is what
// scripts deal with. Null: no such gun, or nobody uses it.
c_GNT_player* SC_MWP_GetUsing(s_NOD* gun) {
  const c_GM_mwp* const found = GM_mwps.FindByNod(gun);
  const c_GM_player* const user = found ? found->GetUser() : nullptr;
  return user ? user->gnt_player : nullptr;
}
void SC_MWP_PlaceIngame(const char* name, const c_Vector3* pos, float heading, c_GNT_player* player, u32 weapon) {
  // The player is handed on as his id, with 0 for none.
  if (name && pos) GM_mwps.Create(SC_Path(name).c_str(), *pos, heading, true, player ? player->id : 0, 0, weapon);
}

// Items, nodes and players travel as unsigned longs, and the 16-bit text of SC_VEH_GetName as
// unsigned shorts. The table is static, so it is built once and outlives the call.
t_SC_Rows SC_ObjectRows() {
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_ItemType_Preload(unsignedlong)void", SC_ItemType_Preload),
      SCR_ROW("SC_Item_Create(*s_SC_ItemCreate)unsignedlong", SC_Item_Create),
      SCR_ROW("SC_Item_Release(unsignedlong)void", SC_Item_Release),
      SCR_ROW("SC_Item_IsValid(unsignedlong)int", SC_Item_IsValid),
      SCR_ROW("SC_Item_GetData(unsignedlong,*unsignedchar,*unsignedlong)void", SC_Item_GetData),
      SCR_ROW("SC_Item_SetData(unsignedlong,*unsignedchar)void", SC_Item_SetData),
      SCR_ROW("SC_Item_InitData(unsignedlong,*unsignedchar,unsignedlong)void", SC_Item_InitData),
      SCR_ROW("SC_Item_SynchroData(unsignedlong,unsignedlong,unsignedlong)void", SC_Item_SynchroData),
      SCR_ROW("SC_Item_GetTesmorNod(unsignedlong)unsignedlong", SC_Item_GetTesmorNod),
      SCR_ROW("SC_Item_GetScriptNod(unsignedlong)unsignedlong", SC_Item_GetScriptNod),
      SCR_ROW("SC_Item_PickupEnable(unsignedlong,int)void", SC_Item_PickupEnable),
      SCR_ROW("SC_Item_PickupIsEnabled(unsignedlong)int", SC_Item_PickupIsEnabled),
      SCR_ROW("SC_Item_Find(unsignedlong,*void,unsignedlong)unsignedlong", SC_Item_Find),
      SCR_ROW("SC_Item_IsAlreadyInitialized(unsignedlong)int", SC_Item_IsAlreadyInitialized),
      SCR_ROW("SC_Item_EnableRendering(unsignedlong,int)void", SC_Item_EnableRendering),
      SCR_ROW("SC_Items_RemoveAll(unsignedlong,*s_SC_Area)void", SC_Items_RemoveAll),
      SCR_ROW("SC_VEH_Create(*s_SC_VehicleInit)int", SC_VEH_Create),
      SCR_ROW("SC_VEH_Remove(unsignedlong)int", SC_VEH_Remove),
      SCR_ROW("SC_VEH_AddSeat(unsignedlong,*s_SC_VehicleSeatInit)int", SC_VEH_AddSeat),
      SCR_ROW("SC_VEH_EnableSeatForPC(unsignedlong,unsignedlong,int)void", SC_VEH_EnableSeatForPC),
      SCR_ROW("SC_VEH_ChangeStativAnimation(unsignedlong,unsignedlong,*char,int)float", SC_VEH_ChangeStativAnimation),
      SCR_ROW("SC_VEH_WheelControlInit(*s_SC_Vehicle_WheelControl)void", SC_VEH_WheelControlInit),
      SCR_ROW("SC_VEH_AddTrack(*s_SC_Vehicle_TrackDefinition)void", SC_VEH_AddTrack),
      SCR_ROW("SC_VEH_StartAnim(unsignedlong,*char)float", SC_VEH_StartAnim),
      SCR_ROW("SC_VEH_StopAnim(unsignedlong)void", SC_VEH_StopAnim),
      SCR_ROW("SC_VEH_GetAnimCurTime(unsignedlong)float", SC_VEH_GetAnimCurTime),
      SCR_ROW("SC_VEH_SetAnimCurTime(unsignedlong,float)int", SC_VEH_SetAnimCurTime),
      SCR_ROW("SC_VEH_SetAtEndAndStopAnim(unsignedlong)void", SC_VEH_SetAtEndAndStopAnim),
      SCR_ROW("SC_VEH_SetHealthInfo(unsignedlong,float)void", SC_VEH_SetHealthInfo),
      SCR_ROW("SC_VEH_GetHealthInfo(unsignedlong)float", SC_VEH_GetHealthInfo),
      SCR_ROW("SC_VEH_DoRepair(unsignedlong,float)void", SC_VEH_DoRepair),
      SCR_ROW("SC_VEH_GetName(unsignedlong)*unsignedshort", SC_VEH_GetName),
      SCR_ROW("SC_MWP_Create(*s_SC_MWP_Create)void", SC_MWP_Create),
      SCR_ROW("SC_MWP_Remove(unsignedlong)void", SC_MWP_Remove),
      SCR_ROW("SC_MWP_GetEntryPoint(unsignedlong,*c_Vector3)int", SC_MWP_GetEntryPoint),
      SCR_ROW("SC_MWP_GetUsing(unsignedlong)unsignedlong", SC_MWP_GetUsing),
      SCR_ROW("SC_MWP_PlaceIngame(*char,*c_Vector3,float,unsignedlong,unsignedlong)void", SC_MWP_PlaceIngame),
  };
  return rows;
}

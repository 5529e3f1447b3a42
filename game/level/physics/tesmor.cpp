// The list of synchronised objects, and how they follow the level through restarts and destruction.
#include "game/level/physics/tesmor.h"

#include <algorithm>
#include <cmath>

#include "engine/core/messages.h"
#include "engine/physics/bodies.h"
#include "engine/physics/shapes.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/core/messages/sending.h"
#include "game/level/level.h"
#include "game/level/messages.h"
#include "game/level/object_scripts.h"
#include "game/level/physics/destruction.h"
#include "game/scene/entity_list.h"
#include "game/weapons/items.h"
#include "game/weapons/vehicles/vehicle.h"

c_GNT_Tesmor GNT_tesmor;

// ---- an object ----

c_GNT_TesmorObj::c_GNT_TesmorObj() = default;
c_GNT_TesmorObj::~c_GNT_TesmorObj() {
  // The item points back at this object and would keep a dead pointer.
  if (item) item->net_object = nullptr;
}

void c_GNT_TesmorObj::Init(u32 new_id, s_NOD* nod, s_GM_item* new_item) {
  constexpr float LEAST_SIZE = 0.1f;
  id = new_id;
  item = new_item;
  base = current = nod;
  if (!nod || !nod->phs || !nod->phs->design) return;
  c_Vector3 extents;
  COM_Tesmor_GetBboxSize(nod->phs->design, &extents);
  // The edge of a cube with the same volume as the box: 2 x 0.5 x 1 gives 1. A flat box of volume
  // 0 gets the least size. An object without a design keeps the default 0.1.
  size = std::max(std::cbrt(extents.x * extents.y * extents.z), LEAST_SIZE);
}

bool c_GNT_TesmorObj::HasRunningVehicle() const { return vehicle && !vehicle->disabled; }

// Needs a current node, so it must not be called for a destroyed object.
float c_GNT_TesmorObj::GetDistance(const c_Vector3& eye, c_Vector3* way) const {
  c_Vector3 place;
  if (current->pos) current->pos->GetWorldPos(&place);
  *way = place - eye;
  return way->Length();
}

void c_GNT_TesmorObj::SetVehicle(c_GM_vehicle* new_vehicle) {
  vehicle = new_vehicle;
  if (vehicle) vehicle->SetNetObj(this);
}

void c_GNT_TesmorObj::UpdateVehiclePointersAfterMapRestart() {
  if (!vehicle) return;
  // Looked up by the node as registered, because the present stage may be another. The result is
  // set even if it is the same or null, which renews the link from the vehicle to this object.
  c_GM_vehicle* const found = GM_vehicles.FindByNod(base);
  if (found != vehicle) COM_message("c_GNT_TesmorObj::UpdateVehiclePointersAfterMapRestart()\nChange detected");
  SetVehicle(found);
}

void c_GNT_TesmorObj::SetDynamic(bool on) {
  // The flag changes even without a node, and only the engine's part is left out then.
  flags = on ? flags | TESMOR_DYNAMIC : flags & ~u32{TESMOR_DYNAMIC};
  if (!current) return;
  if (on)
    COM_Tesmor_MakeItDynamic(current);
  else
    COM_Tesmor_MakeItStatic(current);
}

void c_GNT_TesmorObj::ResetFrames() {
  constexpr i32 BEFORE_ALL = -200;
  // Moves the waiting states along with the play frame, so each keeps its distance: with play
  // frame 1000, a slot for 1003 becomes -197, still 3 ahead of -200. The play frame itself may
  // change only after this loop.
  for (u32 i = 0; i < buffered; i++) slots[i].frame += BEFORE_ALL - play_frame;
  play_frame = last_frame = BEFORE_ALL;
  late = 0;
}

// A client switches the object's node to the stage; null: to the one that waited.
void c_GNT_TesmorObj::SetStage(bool notify, const u64* new_stage) {
  // Stored even if there is no node to switch.
  if (new_stage) stage = *new_stage;
  if (!base) return;
  // Stage 0 gives no node, and the object then counts as destroyed.
  s_NOD* const next = stage ? BES_GetSubEntity(base, stage) : nullptr;
  // Sent before the switch, while the old stage is still the current one; its counterpart follows
  // when the new one is in place.
  GM_level.ObjScr_Event(OEV_STAGE_CHANGES, base, next, static_cast<u32>(notify), current);
  ED_BES_NOD_ChangeDSTR(base, next, nullptr, 0, 0);
  GM_level.ObjScr_Event(OEV_STAGE_CHANGED, base, next, static_cast<u32>(notify), nullptr);
  current = next;
  if (item && current) item->EnableRender();
  ResetFrames();
}

void c_GNT_TesmorObj::OnStageChanged(s_NOD* nod) {
  const s_NOD* const old = current;
  current = nod->dstr;
  if (item && current) item->EnableRender();
  // If the old stage was not synchronised, clients are told nothing. An object that had no stage
  // left is told in any case.
  if (old && !(old->phs && old->phs->flags & PHS_SYNC)) return;
  GNT_SendToClients(GNT_Others(), SRV_TESMOR_CHANGENOD, s_MSG_Stage{id, current ? current->id : TESMOR_NO_STAGE});
}

// ---- the list ----

c_GNT_TesmorObj* c_GNT_Tesmor::Add(s_NOD* nod, s_GM_item* item) {
  // Registering a node twice gives the same object, and the item passed the second time is
  // ignored. Numbers begin with 1 and are not given out again until ReleaseAll. The pointer stays
  // good when the list grows, since the list holds owners and not the objects themselves.
  if (c_GNT_TesmorObj* const known = FindByNod(nod)) return known;
  objects.push_back(std::make_unique<c_GNT_TesmorObj>());
  objects.back()->Init(++last_id, nod, item);
  return objects.back().get();
}

// Works on the owning list and on lists of bare pointers alike, as both are dereferenced the same
// way.
template <class L, class F>
static c_GNT_TesmorObj* Find(const L& list, F is_it) {
  const auto found = std::find_if(list.begin(), list.end(), [&](const auto& o) { return is_it(*o); });
  return found == list.end() ? nullptr : &**found;
}
// Compares the node as registered; FindByCurrentNod compares the present stage, which differs once
// the object has been switched.
c_GNT_TesmorObj* c_GNT_Tesmor::FindByNod(const s_NOD* nod) {
  return Find(objects, [nod](const c_GNT_TesmorObj& o) { return o.base == nod; });
}
c_GNT_TesmorObj* c_GNT_Tesmor::FindByCurrentNod(const s_NOD* nod) {
  return Find(objects, [nod](const c_GNT_TesmorObj& o) { return o.current == nod; });
}
c_GNT_TesmorObj* c_GNT_Tesmor::FindById(u32 id) {
  return Find(objects, [id](const c_GNT_TesmorObj& o) { return o.id == id; });
}
c_GNT_TesmorObj* c_GNT_Tesmor::FindActiveByNod(const s_NOD* nod) {
  return Find(active, [nod](const c_GNT_TesmorObj& o) { return o.current == nod; });
}
c_GNT_TesmorObj* c_GNT_Tesmor::FindActiveById(u32 id) {
  return Find(active, [id](const c_GNT_TesmorObj& o) { return o.id == id; });
}

void c_GNT_Tesmor::Activate(c_GNT_TesmorObj* object) {
  // The flag keeps an object from entering the list twice.
  if (object->flags & TESMOR_ACTIVE) return;
  object->flags |= TESMOR_ACTIVE;
  active.push_back(object);
}

void c_GNT_Tesmor::Remove(s_NOD* nod) {
  const c_GNT_TesmorObj* const object = FindByCurrentNod(nod);
  if (!object) return;
  // The bare pointers go first and the owner last, since erasing the owner destroys the object.
  std::erase(active, object);
  for (auto* list : {&stages, &gliding, &riding, &placed}) std::erase(*list, object);
  std::erase_if(objects, [object](const auto& o) { return o.get() == object; });
}

// Destroys all objects, empties the lists that point at them and starts the numbers again.
void c_GNT_Tesmor::ReleaseAll() { *this = {}; }

// ---- restart of a map ----

void c_GNT_Tesmor::ResetAll() {
  // An address that no node has, passed where SetStage passes null.
  void* const untold = reinterpret_cast<void*>(iptr{-1});
  stages.clear();
  gliding.clear();
  riding.clear();
  for (const auto& o : objects) {
    o->stage_countdown = 0;
    o->stage = TESMOR_NO_STAGE;
    o->glide.left = 0;
    o->ride.support = 0;
    // The slots are emptied first, so ResetFrames has nothing to shift and only sets the frames
    // back.
    o->ClearSlots();
    o->ResetFrames();
    if (!o->base) continue;
    // Switches the node back to itself as registered. No message goes out from this loop.
    ED_BES_NOD_ChangeDSTR(o->base, o->base, untold, 0, 0);
    o->current = o->base;
  }
  if (ED_ent_list.root_nod) GAM_NOD_ResetDSTR(ED_ent_list.root_nod, false);
}

// Destroyed objects are passed over here and in MakeAllStatic, so their flag stays as it was.
void c_GNT_Tesmor::MakeAllDynamic() {
  for (const auto& o : objects)
    if (o->current) o->SetDynamic(true);
}
void c_GNT_Tesmor::MakeAllStatic() {
  for (const auto& o : objects)
    if (o->current) o->SetDynamic(false);
}
void c_GNT_Tesmor::UpdateVehiclePointersAfterMapRestart() {
  for (const auto& o : objects) o->UpdateVehiclePointersAfterMapRestart();
}

// The list of a level's doors: made by the server, told to its clients, used by players.
#include "game/ai/alerts.h"
#include "game/level/physics/doors.h"

#include <algorithm>
#include <utility>

#include "engine/core/game_link.h"
#include "engine/core/messages.h"
#include "engine/files/block_fields.h"
#include "engine/physics/bodies.h"
#include "engine/physics/doors.h"
#include "engine/physics/geometry.h"
#include "engine/render/sectors.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "engine/sound/sectors.h"
#include "game/ai/hideout.h"
#include "game/characters/player.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/level/level.h"
#include "game/level/messages.h"
#include "game/level/node_fields.h"
#include "game/level/physics/tesmor.h"
#include "game/players/who_plays.h"
#include "game/scene/entity_list.h"
#include "game/scene/sound/sector_sounds.h"

c_GNT_Doors GNT_doors;

namespace {

bool IsDoor(const s_NOD* nod) { return nod->phs && nod->phs->door; }

// Parents come before their children. This order gives the doors their indices in Build.
template <class F>
void ForEachDoor(s_NOD* nod, F f) {
  if (!nod) return;
  if (IsDoor(nod)) f(nod);
  for (s_NOD* child : nod->children) ForEachDoor(child, f);
}

void Close(s_NOD* nod) {
  COM_Tesmor_MakeDoorsClosed(nod);
  COM_Tesmor_MakeItStatic(nod);
}

// The handle is a direct child whose name begins with '?'; the first one counts, and null means
// the door has none.
s_NOD* FindHandle(const s_NOD* door) {
  const auto found = std::find_if(door->children.begin(), door->children.end(),
                                  [](const s_NOD* child) { return child->dev_name[0] == '?'; });
  return found == door->children.end() ? nullptr : *found;
}

c_Vector3 OnGround(c_Vector3 v) {
  v.z = 0;
  return v;
}

// Soldiers who have nothing to do look at doors near them.
void TellAI(const c_GNT_Door& door) {
  constexpr float NEARBY = 6, ABOVE_HANDLE = 0.2f;
  if (GNT_game.IsServer()) GM_entities.AddInterestPoint({door.GetHandlePos() + c_Vector3(0, 0, ABOVE_HANDLE), NEARBY});
}

}  // namespace

// ---- a door ----

// Shuts it at once, wherever it stands.
void c_GNT_Door::Latch() {
  // While another stage stands in for the leaf there is no door body to shut.
  if (gone) return;
  latched = true;
  activity = DOOR_RESTED;
  // Zeroed before the portal and the sound are updated, so that both see a shut door.
  open = rate = speed = window_time = window_change = 0;
  Close(nod);
  UpdatePortal();
  UpdateSound();
}

// A sphere around the leaf in all its positions.
void c_GNT_Door::FindReach() {
  s_bound box;
  if (nod->dstr != nod) return;  // it has none until it comes back
  if (!COM_Tesmor_GetObjectWorldSpaceBBox(nod, &box)) return COM_message("c_GNT_Door::Init() error");
  const c_Vector3 least(box.min_x, box.min_y, box.min_z), most(box.max_x, box.max_y, box.max_z);
  sphere.center = (least + most) * 0.5f;
  sphere.radius = least.Dist(most) / 2;
  line_height = least.z;
  const s_Tesmor_door& setup = *nod->phs->door;
  // The box was measured at the present opening, so the centre moves to the middle of the travel.
  // With a travel of 2 and open at 0.25 it shifts by 0.5 along the axis, and the radius grows by
  // 1.
  if (setup.kind == DOOR_SLIDING) {
    sphere.center += setup.axis * (std::abs(setup.travel) * (0.5f - open));
    sphere.radius += std::abs(setup.travel) / 2;
  } else {
    const c_Vector3 to_hinge = setup.hinge - sphere.center;
    // What remains is the shortest way from the centre to the hinge's axis. With the centre on the
    // axis, the sphere holds the leaf at any angle: 0.5 away with a radius of 1.1 gives 1.6.
    const c_Vector3 to_axis = to_hinge - setup.axis * to_hinge.Dot(setup.axis);
    sphere.center += to_axis;
    sphere.radius += to_axis.Length();
  }
}

// On the ground, along the whole shut leaf: ways that cross it lead through the door.
void c_GNT_Door::FindLine() {
  const s_Tesmor_door& setup = *nod->phs->door;
  c_Vector3 floor[4];
  if (!COM_Tesmor_GetDoorsFloorProjection(nod, floor, std::size(floor), 0)) return;
  // Two neighbouring sides of the floor outline are compared and the longer is the width: 0.9 by
  // 0.1 gives a line of 0.9. If there is no outline, the old line stays.
  line_direction = setup.leaf * std::max(floor[0].Dist(floor[1]), floor[1].Dist(floor[2]));
  // A sliding leaf has its reference point in the middle, so the line starts half a width before
  // it; a hinged one starts at the hinge.
  line_start = OnGround(setup.kind == DOOR_SLIDING ? setup.hinge - line_direction * 0.5f : setup.hinge);
  line_end = line_start + line_direction;
}

// The node must have a door setup. Everything the record held is wiped first, so whatever is to
// survive has to be set afterwards.
void c_GNT_Door::Init(s_NOD* new_nod, u32 new_index, bool restoring) {
  const s_Tesmor_door& setup = *new_nod->phs->door;
  *this = {};
  nod = new_nod;
  index = new_index;
  sound = GAM_door_sounds.FindByName(setup.sound);
  friction = setup.friction;
  activity = DOOR_RESTED;
  handle = FindHandle(nod);
  // The rest comes from the saved game, through Load.
  if (restoring) return;
  // Shut before it is measured, since FindReach and FindLine take the body as it stands. The
  // portal isn't known yet at this point, which is why it is updated again below.
  Latch();
  if (setup.portal) portal = COM_SPO_GetPortalForNOD(nod);
  if (handle && handle->pos && handle->pos->transform) handle_base = handle->pos->transform->rotation.y;
  FindReach();
  FindLine();
  UpdatePortal();
  UpdateSound();
  TellAI(*this);
}

void c_GNT_Door::OnPut() {
  FindReach();
  FindLine();
  // An obstacle lies where the door was, so it is taken away and added again at the new place.
  if (!obstacle) return;
  RemoveAIObstacle();
  AddAIObstacle();
}

// Flips between gone and present, so it must be called exactly once each time the door breaks or
// comes back.
void c_GNT_Door::OnStage() {
  gone = !gone;
  activity = DOOR_RESTED;
  if (gone) {
    latched = false;
    return RemoveAIObstacle();
  }
  // Works only because gone was cleared above. The reach may be new, so the tree is built again,
  // and then the state kept during the absence is applied.
  Latch();
  OnPut();  // who has joined meanwhile knows no reach of it
  GNT_doors.BuildTree();
  SetState(state);
}

void c_GNT_Door::SetState(u32 new_state) {
  if (!nod) return;
  state = new_state;
  // A free door is latched only when practically shut. One that stands open at 0.4 is neither
  // latched nor unlatched here and can go on moving.
  if (state == DOOR_LOCKED || (state == DOOR_FREE && open < 0.01f)) {
    if (!latched || open > 0) Latch();  // a guest's was opened on the server
  } else if (state != DOOR_FREE) {
    Unlatch();
  }
  if (state == DOOR_LOCKED)
    AddAIObstacle();  // where the shut leaf is
  else
    RemoveAIObstacle();
  if (GNT_game.IsMpServer()) GNT_SendToClients(GNT_Others(), SRV_DOOR_STATE, s_MSG_DoorState{index, state});
}

// Shared by Save and Load, so a field added here is both written and read.
static void LayoutDoor(const auto& io, auto& d) {
  io(NAMED(d.state, d.activity, d.latched, d.open, d.rate, d.handle_state, d.handle_amount, d.handle_base, d.line_start,
           d.line_end, d.line_direction, d.line_height, d.sphere));
}

void c_GNT_Door::Save(const s_SAV_Writer& out) const {
  LayoutDoor(out, *this);
  s_SAV_NodWriter{out}.Nod(NAMED(portal));
  out(NAMED(portal_closed));
}

void c_GNT_Door::Load(const s_SAV_Reader& in) {
  LayoutDoor(in, *this);
  s_SAV_NodReader{in}.Nod(NAMED(portal));
  in(NAMED(portal_closed));
  // A record without a node has now read its share of the data, and nothing else is done with it.
  if (!nod) return;
  FindLine();  // earlier versions kept half of a sliding one
  TellAI(*this);
  if (latched) open = 0;  // earlier versions kept how far it had stood open when it was locked
  UpdatePortal();
  UpdateSound();
  sound = GAM_door_sounds.FindByName(nod->phs->door->sound);
  // The obstacle is set directly and not through SetState, which would also latch the door and
  // send messages.
  if (state == DOOR_LOCKED)
    AddAIObstacle();
  else
    RemoveAIObstacle();
}

// ---- the list ----

void c_GNT_Doors::Build(bool restoring) {
  Release();
  // Growing beyond this would move the records and leave those pointers dangling, hence the limit
  // in the loop as well.
  doors.reserve(GNT_MAX_DOORS);  // the tree and the sounds point at the records
  ForEachDoor(ED_ent_list.root_nod, [&](s_NOD* nod) {
    // The record is appended before the size is read, so the first door gets 1 - 1 = 0.
    if (doors.size() < GNT_MAX_DOORS) doors.emplace_back().Init(nod, static_cast<u32>(doors.size()) - 1, restoring);
  });
  // When restoring, spheres are not known until Load has read them, and Load builds the tree
  // itself.
  if (!restoring) BuildTree();
}

// Shuts doors in the scene without managing them: the list is empty afterwards, and the tree is
// rebuilt so that it keeps no pointers to the old records.
void c_GNT_Doors::CloseAll() {
  doors.clear();
  BuildTree();
  ForEachDoor(ED_ent_list.root_nod, Close);
}

void c_GNT_Doors::CreateSounds() {
  constexpr float RADIUS = 0.2f;
  for (c_GNT_Door& door : doors) {
    if (!door.nod || !GM_level.sound_sector_scene) continue;
    s_sphere place{{}, RADIUS};
    BES_compute_nod_center_point(door.nod, &place.center);
    // Looked up with a small sphere at the door's centre. Without a sound scene the doors are
    // skipped.
    door.sound_portal = GM_level.sound_sector_scene->FindPortal(place);
    door.UpdateSound();
  }
}

void c_GNT_Doors::Tick(float dt) {
  s_COM_GM_Event event;
  // Emptied before the doors are updated, so they see in this same tick that their loop has ended.
  while (COM_GM_Event_GetAndRemove(e_COM_GM_Event::door_sound_ended, &event))
    if (event.index < doors.size()) doors[event.index].loop_started = false;
  for (c_GNT_Door& door : doors)
    if (door.nod) door.DoTick(dt);
}

// Reached through GAM_NOD_MoveBodies. If the body has not really moved, the costly rebuilding of
// the tree is spared.
void c_GNT_Doors::OnPut(const s_NOD* nod) {
  c_GNT_Door* const door = FindDoor(nod);
  if (!door || !COM_Tesmor_IsDoorMoved(door->nod)) return;
  door->OnPut();
  BuildTree();
}

void c_GNT_Doors::ResetForRestart() {
  for (c_GNT_Door& door : doors) {
    if (!door.nod) continue;
    if (door.state != DOOR_FREE) door.SetState(DOOR_FREE);  // guests have heard of what a script did to it
    door.SetFriction(door.nod->phs->door->friction);
    // Needed even after SetState, because a free door that stands open isn't shut by it.
    door.Latch();
  }
}

void c_GNT_Doors::Release() {
  for (c_GNT_Door& door : doors) {
    if (!door.nod) continue;
    // Portal and sound are updated as for a fully open door before the record goes, so that no
    // shut door is left behind in them.
    door.open = 1;
    door.UpdatePortal();
    door.UpdateSound();
    door.RemoveAIObstacle();
  }
  doors.clear();
  BuildTree();
}

void c_GNT_Doors::Save(const s_SAV_Writer& out) const {
  out.Each(NAMED(doors), [&](const c_GNT_Door& door) {
    // The node comes first, because Load uses it to find the record the rest belongs to.
    s_SAV_NodWriter{out}.Nod(NAMED(door.nod));
    door.Save(out);
  });
}

void c_GNT_Doors::Load(const s_SAV_Reader& in) {
  in.Each("doors", [&] {
    s_NOD* nod = nullptr;
    s_SAV_NodReader{in}.Nod(NAMED(nod));
    // Doors are matched by node, not by place in the list. Data of a door that is no longer there
    // is read into a throwaway record, so that the following entries are still read correctly.
    c_GNT_Door gone, *const door = FindDoor(nod);
    (door ? door : &gone)->Load(in);
  });
  BuildTree();
  GM_entities.BuildInterestTree();
}

// ---- messages ----

void c_GNT_Doors::SaveNet(s_MSG_Doors* out) const {
  // The order is part of the message: a guest takes each door's place as its index, and later
  // messages name doors by it.
  for (const c_GNT_Door& door : doors)
    out->doors.push_back({{static_cast<u32>(std::max(ED_GetEntityIndexOfNod(door.nod), 0)), door.nod->id}, door.state});
}

void c_GNT_Doors::ReceiveInit(const s_MSG_Doors& m) {
  constexpr u32 SETTLED = 100;  // updates until each door is looked at once more
  if (GNT_game.IsServer()) return;
  Release();
  // Full size at once, so indices agree with the server's even if a node isn't found: when door 3
  // is missing, door 4 is still number 4.
  doors.resize(m.doors.size());
  for (u32 i = 0; i < doors.size(); i++) {
    const auto& [place, state] = m.doors[i];
    s_NOD* const nod = ED_ent_list.GetSubEntity(place.entity, place.id);
    doors[i].state = DOOR_PHYSICS;
    if (!GNT_Named(nod && IsDoor(nod) ? nod : nullptr)) continue;  // the door's place stays empty
    doors[i].Init(nod, i, false);
    doors[i].SetState(state);
    // Set after Init, which would have wiped it.
    doors[i].wake_countdown = SETTLED;
  }
  BuildTree();
  CreateSounds();
}

void c_GNT_Doors::ReceiveState(const s_MSG_DoorState& m) {
  // An index out of range or an empty place left by ReceiveInit is dropped.
  if (m.door >= doors.size() || !doors[m.door].nod) return GNT_DropMessage();
  if (GNT_game.IsServer()) return;
  c_GNT_Door& door = doors[m.door];
  door.SetState(m.state);
  // Just for locking: poses still waiting belong to the time before it.
  c_GNT_TesmorObj* const leaf = m.state == DOOR_LOCKED ? GNT_tesmor.FindActiveByNod(door.nod) : nullptr;
  if (!leaf) return;
  for (s_GNT_TesmorStateSlot& slot : leaf->slots) slot.has_pose = 0;  // told before: they would push it open again
}

void c_GNT_Doors::OnAction(const s_MSG_DoorAction& m) {
  if (m.door >= doors.size() || !doors[m.door].nod) return GNT_DropMessage();
  doors[m.door].ApplyAction(m);
}

// ---- players ----

u32 c_GNT_Doors::FindUsable(const c_Vector3& position, const c_Vector3& direction, c_GNT_Door** out) {
  constexpr float REACH = 3, AROUND_MIDDLE = 0.75f;
  const c_Vector3 segment = direction * REACH;
  // For a direction of length 1, the sphere lies 1.5 ahead with a radius of 0.75. It only gathers
  // candidates; CanUse then decides with the whole segment of 3.
  const s_sphere middle{position + segment * 0.5f, AROUND_MIDDLE};
  void* found[64];
  // Room in the array on the way in, number of doors found on the way out.
  u32 count = std::size(found);
  *out = nullptr;
  if (tree) COM_SphTree_Collide(tree, &middle, found, &count);
  for (u32 i = 0; tree && i < count; i++) {
    c_GNT_Door* const door = static_cast<c_GNT_Door*>(found[i]);
    const u32 action = door->nod ? door->CanUse(position, segment) : 0;
    // The first door that can be used wins, in the order the tree gives them, which need not be
    // the nearest.
    if (action) {
      *out = door;
      return action;
    }
  }
  return 0;
}

// Returns the action sent, or 0 if no usable door is in front. Enemies are alerted around the
// handle, not around the user, and only when the user is the local human.
u32 c_GNT_Doors::Use(const c_Vector3& position, const c_Vector3& direction, float strength, c_GM_player* user) {
  constexpr float HEARD_WITHIN = 8;
  c_GNT_Door* door = nullptr;
  const u32 action = FindUsable(position, direction, &door);
  if (!action) return 0;
  door->SendAction(action, strength);
  if (user && user->control == e_GM_pl_control::local_human) {
    const s_sphere near{door->GetHandlePos(), HEARD_WITHIN};
    AlertEnemiesInSphere(GNT_NOISE_MOTION, &near, user, nullptr);
  }
  return action;
}

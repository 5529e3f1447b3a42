/*
 * Runs the level's doors frame by frame and answers questions about them. Physics reports movement
 * through OnMoving and OnResting, which only set `activity`; DoTick acts on it later, reads how
 * far and how fast the leaf moves, and passes that on to friction, latching, portals and sounds.
 * Pushing goes the other way: ApplyAction calls Impulse, which frees the latch before physics gets
 * the push. The search tree holds addresses inside the `doors` vector, so BuildTree has to run
 * again whenever that vector changes.
 */
#include "game/level/physics/doors.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

#include "base/numbers.h"
#include "engine/physics/bodies.h"
#include "engine/physics/character_move.h"
#include "engine/physics/doors.h"
#include "engine/physics/geometry.h"
#include "engine/render/sectors.h"
#include "engine/scene/node.h"
#include "engine/sound/controls.h"
#include "engine/sound/players.h"
#include "engine/sound/sectors.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/level/level.h"
#include "game/level/messages.h"
#include "game/level/physics/line_collide.h"
#include "game/level/physics/physics_objects.h"
#include "game/scene/sound/sector_sounds.h"

constexpr u32 STILL_GROUP = 2, MOVING_GROUP = 6;

// Falls back to one shared default definition when the index has none, so callers can read the
// fields without a null check.
static const s_GAM_DoorSound& SoundsOf(u32 index) {
  static const s_GAM_DoorSound silent;
  const s_GAM_DoorSound* sounds = GAM_door_sounds.Get(index);
  return sounds ? *sounds : silent;
}

// 0 at the lower speed, 1 from the upper one on.
static float VolumeOf(float speed, float none, float full) {
  return speed >= full ? 1 : Ratio(speed - none, full - none, 0);
}

c_Vector3 c_GNT_Door::GetHandlePos() const { return GAM_PHS_WorldPos(handle ? handle : nod); }

// ---- each frame ----

void c_GNT_Door::DoTick(float dt) {
  // The wake countdown counts frames, not seconds, so a frame without time must not use one up.
  if (dt == 0) return;
  if (gone != (nod->dstr != nod)) OnStage();
  // A countdown of 0 is left alone. One that goes from 1 to 0 turns a still door into a rested
  // one, which gets a single ReadMotion further down in this same frame.
  if (wake_countdown && --wake_countdown == 0 && activity == DOOR_STILL) activity = DOOR_RESTED;
  if (activity == DOOR_STILL) {
    // ReadMotion doesn't run for a still door, so the last measured values would otherwise stay.
    // The collision group is given back once, guarded by `moving_group`.
    rate = speed = 0;
    if (moving_group) {
      COM_Tesmor_ChangeColGroup(nod, STILL_GROUP);
      moving_group = false;
    }
  } else {
    // Lowered before the update: this frame still reads the final position, and the next one takes
    // the still branch unless physics reports movement again.
    if (activity == DOOR_RESTED) activity = DOOR_STILL;
    ReadMotion(dt);
  }
  const s_GAM_DoorSound& sounds = SoundsOf(sound);
  // `loop_started` keeps a door that stays in motion from starting the sound anew in each frame.
  if (activity == DOOR_MOVING && !loop_started && speed >= sounds.start_speed && sounds.sound[DOOR_SND_MOVE]) {
    SNDS_PlaySound(COM_SndExt_GetPlayer(SND_WORLD), sounds.sound[DOOR_SND_MOVE],
                   COM_SndCtrl_Create(uptr{index}, SND_CTRL_DOOR, 0), SND_CTRL_DOOR, this,
                   SNDS_PLACED | SNDS_OWN_FREQ | SNDS_OWN_VOLUME | SNDS_PRIO_MOVING_PART, nullptr, 0);
    loop_started = true;
  }
  TickHandle(dt);
}

void c_GNT_Door::ReadMotion(float dt) {
  constexpr float RATE_WINDOW = 0.1f, AT_STOP = 0.9f, STOP_FRICTION = 10;
  const float amount = gone ? 1 : COM_Tesmor_GetDoorsOpenState(nod);
  // The rate is averaged over a little more than 0.1 s, because single frames are too jumpy. With
  // frames of 0.04 s the window closes on the third one; a total change of -0.06 then gives -0.06
  // / 0.12 = -0.5 per second. Until the next window closes, `rate` keeps that value.
  window_change += amount - open;
  window_time += dt;
  if (window_time > RATE_WINDOW) {
    rate = window_change / window_time;
    window_time = window_change = 0;
  }
  s_Tesmor_obj_state motion;
  // Linear and angular velocity go into one figure, and the speeds in the sound definitions are
  // compared with that figure.
  speed = COM_Tesmor_GetState(nod, &motion) ? (motion.lin_vel + motion.ang_vel).Length() : 0;
  open = amount;

  // Latches a closing door that is less than 1% open and would be shut within three frames. At a
  // rate of -0.1 and frames of 0.02 s the second limit is 0.006, so a slow door has to come closer
  // than a fast one. A door that is gone counts as fully open and never gets here.
  if (state == DOOR_FREE && !latched && rate < 0 && open < 0.01f && open < -3 * dt * rate) {
    // Shut first and static afterwards, or the leaf would freeze with the remaining gap.
    COM_Tesmor_MakeDoorsClosed(nod);
    COM_Tesmor_MakeItStatic(nod);
    latched = true;
    const s_GAM_DoorSound& sounds = SoundsOf(sound);
    // Loudness follows the closing rate, in parts of the full swing per second, and not `speed`.
    const float volume = VolumeOf(std::fabs(rate), sounds.slam_lowest_speed, sounds.slam_full_speed);
    if (volume > 0) PlaySound(DOOR_SND_SLAM, volume);
  }
  // Beyond 90% open the hinge gets the higher friction, which brakes the leaf near its stop.
  // Physics is told only when the value changes.
  const float wanted = open > AT_STOP ? STOP_FRICTION : nod->phs->door->friction;
  if (friction != wanted) SetFriction(wanted);
  // Both updates read `open`, so they have to follow its assignment above.
  UpdatePortal();
  UpdateSound();
  if (moving_group) return;
  COM_Tesmor_ChangeColGroup(nod, MOVING_GROUP);
  moving_group = true;
}

void c_GNT_Door::SetFriction(float wanted) {
  friction = wanted;
  COM_Tesmor_Constraint_ChangeHingeFrictor(nod, nullptr, friction);
}

// The handle goes down with the hand and comes back; which way that is depends on how it was built in.
void c_GNT_Door::TickHandle(float dt) {
  // Amounts per second: the handle needs 1/12 s to go down and 1/8 s to come back.
  constexpr float PRESS = 12, RELEASE = 8, TURNED = 2.8274333f;
  if (handle_state == HANDLE_IDLE || !handle) return;
  if (handle_state == HANDLE_PRESSED) {
    handle_amount = std::min(handle_amount + PRESS * dt, 1.0f);
    if (handle_amount >= 1) handle_state = HANDLE_RELEASED;
  } else {
    handle_amount = std::max(handle_amount - RELEASE * dt, 0.0f);
    // The code below still runs in this frame with an amount of 0, so the handle ends exactly at
    // `handle_base`.
    if (handle_amount <= 0) handle_state = HANDLE_IDLE;
  }
  if (!handle->pos || !handle->pos->transform || !nod->pos) return;
  const c_Vector3 h = GAM_MAT_TransformVector({0, 0, 1}, *handle->pos->GetWorldMatrixPtr());
  const c_Vector3 d = GAM_MAT_TransformVector({0, 1, 0}, *nod->pos->GetWorldMatrixPtr());
  // True when both tests agree. If the handle's z axis points along the leaf's y axis, a base of 3
  // turns back and a base of 0 turns forward; with opposed axes it is the other way round.
  const bool back = (h.Dot(d) > 0) == (handle_base > TURNED);
  const c_Vector3 rotation = handle->pos->transform->rotation;
  handle->pos->SetRot(rotation.x, back ? handle_base - handle_amount : handle_base + handle_amount, rotation.z);
}

// ---- portals ----

// What the leaves of one doorway leave open: the widest counts, or a shut one would hide what is seen beside it.
template <class T>
static float WidestLeaf(T* c_GNT_Door::*doorway, const T* which) {
  float widest = 0;
  // The pointer to member lets one loop serve render portals and sound portals. With leaves at
  // 0.005 and 0.4 the doorway counts as 0.4 open.
  for (const c_GNT_Door& leaf : GNT_doors.doors)
    if (leaf.*doorway == which) widest = std::max(widest, leaf.open);
  return widest;
}

void c_GNT_Door::UpdatePortal() {
  if (!portal || !portal->data) return;
  const bool is_open = WidestLeaf(&c_GNT_Door::portal, portal) >= 0.01f;
  portal_closed = !is_open;
  auto* opening = static_cast<s_BES_Portal*>(portal->data);
  for (s_BES_Portal* side : {opening, opening->twin}) {
    // Sides that already have the wanted flag are skipped, so the toggle below can only go the
    // right way and the renderer hears of real changes alone.
    if (!side || is_open == ((side->flags & PF_OPEN) != 0)) continue;
    side->flags ^= PF_OPEN;
    COM_SPO_UpdatePortalProperties(side);
  }
}

void c_GNT_Door::UpdateSound() {
  // Without a sector scene the pointer is dropped before the next line can use it.
  if (!GM_level.sound_sector_scene) sound_portal = nullptr;
  if (sound_portal) sound_portal->SetOpenness(WidestLeaf(&c_GNT_Door::sound_portal, sound_portal));
}

// ---- sounds ----

void c_GNT_Door::PlaySound(u32 event, float volume) {
  // An event beyond the table counts as no sound, just like an id of 0.
  const u32 id = event < std::size(s_GAM_DoorSound().sound) ? SoundsOf(sound).sound[event] : 0;
  if (!id) return;
  const c_Vector3 at = event == DOOR_SND_MOVE ? GAM_PHS_WorldPos(nod) : GetHandlePos();
  SNDS_PlaySound(COM_SndExt_GetPlayer(SND_WORLD), id,
                 COM_SndCtrl_Create(&at, SND_CTRL_POS_VOLUME, reinterpret_cast<uptr>(&volume)), SND_CTRL_POS_VOLUME,
                 this, SNDS_PLACED | SNDS_OWN_VOLUME | SNDS_PRIO_MOVING_PART, nullptr, 0);
}

// Returns false below the starting speed and leaves the outputs untouched. Pitch grows with speed
// between its limits: at speed 3, factor 0.5 and a highest pitch of 1.2 the result is 1.2.
// `position` may be null, the other two may not.
bool c_GNT_Door::GetLoopSoundParams(float* volume, float* pitch, c_Vector3* position) const {
  const s_GAM_DoorSound& sounds = SoundsOf(sound);
  const float s = std::fabs(speed);
  if (s < sounds.start_speed) return false;
  *volume = VolumeOf(s, sounds.zero_volume_speed, sounds.full_volume_speed);
  *pitch = std::max(std::min(s * sounds.pitch_factor, sounds.highest_pitch), sounds.lowest_pitch);
  if (position) *position = GAM_PHS_WorldPos(nod);
  return true;
}

// ---- being moved ----

void c_GNT_Door::Unlatch() {
  // Undoes the latching in ReadMotion. It has to come before any push, since a static object
  // doesn't move.
  if (!latched) return;
  latched = false;
  COM_Tesmor_MakeItDynamic(nod);
}

// Starts from 0, so callers ask for HANDLE_IDLE first; otherwise a handle on its way would jump.
void c_GNT_Door::PressHandle() {
  handle_state = HANDLE_PRESSED;
  handle_amount = 0;
}

void c_GNT_Door::SetOpenState(float amount) {
  // Makes the next DoTick read the new position even if physics reports no movement.
  activity = DOOR_RESTED;
  // Compared below with what physics reports afterwards rather than with `amount`, so a request
  // that changes nothing wakes nothing.
  const float before = COM_Tesmor_GetDoorsOpenState(nod);
  COM_Tesmor_SetDoorsOpenState(nod, amount);
  if (amount > 0) Unlatch();
  // Guests hear of what moves. A script may hold it where it is in every frame.
  if (GNT_game.IsMpServer() && COM_Tesmor_GetDoorsOpenState(nod) != before) COM_Tesmor_WakeUp(nod);
}

// Positive strength opens, negative pulls shut. Only a positive one frees the latch and works the
// handle, and both have already happened if the push itself fails further down.
bool c_GNT_Door::Impulse(float strength) {
  constexpr float MOST = 4;
  if (!handle) return false;
  if (strength > 0) {
    Unlatch();
    if (open < 0.02f) {
      if (handle_state == HANDLE_IDLE) PressHandle();
      PlaySound(DOOR_SND_HANDLE, 1);
    }
  }
  const float cut = std::min(strength, MOST);
  // The push scales with mass and weakens as the door opens, down to a fifth. Mass 20 and strength
  // 6 give 20 * 4 * 0.5 = 40; half open, that becomes 40 * 0.6 = 24. Pulls aren't weakened.
  float push = nod->phs->mass * cut * 0.5f;
  if (cut > 0) push *= (1 - open) * 0.8f + 0.2f;
  c_Vector3 direction;
  if (!COM_Tesmor_GetDoorsOpenningDirection(nod, &direction)) return false;
  const c_Vector3 impulse = direction * push, at = GetHandlePos();
  return COM_Tesmor_ApplyExternalImpulse(nod, &impulse, &at);
}

void c_GNT_Door::PlayHandleSound() {
  if (handle_state == HANDLE_IDLE) PressHandle();
  PlaySound(DOOR_SND_LOCKED, 1);
}

u32 c_GNT_Door::CanUse(const c_Vector3& start, const c_Vector3& segment) const {
  s_bound bounds;
  // A locked door passes even without a handle, because it can still be rattled.
  if (!(handle && CanBeOpened()) && state != DOOR_LOCKED) return 0;
  if (!COM_Tesmor_GetObjectWorldSpaceBBox(nod, &bounds)) return 0;
  c_BoxOriented box;
  box.SetFromBounds(bounds);
  const c_Vector3 end = start + segment;
  // The end points are tested as well, for a segment that begins or ends inside the box.
  if (!box.ColLine(start, end) && !box.ColPoint(start) && !box.ColPoint(end)) return 0;
  float factor = 0;
  if (!COM_Tesmor_FireToObject(nod, &start, &segment, nullptr) ||
      !COM_Tesmor_GetShot(0, nullptr, &factor, nullptr, nullptr))
    return 0;
  // Stops just short of the hit, so that only things in front of the door can block it: a segment
  // of 2 hit at factor 0.5 is checked over 0.999.
  const c_Vector3 way = segment * (0.999f * factor);
  s_COM_COL_info_col hits[16];
  s_GAM_COL_LineCollide query;
  query.flags = COLF_GEOMETRY | COLF_PHYSICS | COLF_PHYSICS_SYNC;
  query.start = &start;
  query.segment = &way;
  query.capacity = std::size(hits);
  query.results = hits;
  if (GAM_COL_GetLineCollide(&query) && !(hits[0].kind == GAM_COL_HIT_PHYSICS && hits[0].nod == nod)) return 0;
  return state == DOOR_LOCKED ? DOOR_RATTLE : open < 0.65f ? DOOR_PUSH : DOOR_PULL;
}

// ---- actions of players ----

void c_GNT_Door::SendAction(u32 action, float strength) {
  GNT_SendToServer(CLN_DOOR_ACTION, s_MSG_DoorAction{index, action, strength});
}

void c_GNT_Door::ApplyAction(const s_MSG_DoorAction& m) {
  constexpr float MOST = 4;  // players push with much less
  if (m.action == DOOR_RATTLE) return PlayHandleSound();
  if (!m.Moves() || !CanBeOpened()) return;
  // Impulse caps only the upper side, so pulls need their limit here: a pull of 6 becomes -4.
  Impulse(std::clamp(m.action == DOOR_PUSH ? m.strength : -m.strength, -MOST, MOST));
}

// ---- the AI's questions ----

bool c_GNT_Door::IsNearSphere(const s_sphere& reached) const {
  const s_Tesmor_door& setup = *nod->phs->door;
  if (setup.kind == DOOR_SLIDING) return false;
  // The circle around the hinge reaches as far as the handle, whatever the leaf's present angle. A
  // leaf of 0.9 and a sphere of radius 0.5 are near each other below 1.5.
  const float leaf = handle ? setup.hinge.DistXY(GAM_PHS_WorldPos(handle)) : 0;
  return reached.center.DistXY(setup.hinge) < leaf + reached.radius + 0.1f;
}

void c_GNT_Door::AddAIObstacle() {
  c_Vector3 floor[4];
  if (obstacle || !COM_Tesmor_GetDoorsFloorProjection(nod, floor, std::size(floor), COL_BODY_RADIUS)) return;
  obstacle = std::make_unique<s_GM_AiObstaclePoly>(floor);
  obstacle->AddToBoth();
}

void c_GNT_Door::RemoveAIObstacle() { obstacle.reset(); }

bool c_GNT_Door::TestSegment(const c_Vector3& start, const c_Vector3& end, float* factor) const {
  constexpr float HEIGHT = 0.6f, REACH2 = 0.1225f;
  if (!CanBeOpened()) return false;
  // Both ends must be near the door's height, since the rest of the test works on the ground plane
  // and would mix up storeys.
  if (std::fabs(start.z - line_height) > HEIGHT || std::fabs(end.z - line_height) > HEIGHT) return false;
  const c_Vector3 a(start.x, start.y, 0), b(end.x, end.y, 0);
  float on_door = 0, on_way = 0;
  // A nearest point behind the start is refused, but one beyond the end is clamped to it and
  // judged by the gap. The limit is a distance of 0.35, squared.
  if (!CALC_NearestLineLine(&line_start, &line_end, &a, &b, &on_door, &on_way) || on_way < 0) return false;
  on_door = std::clamp(on_door, 0.0f, 1.0f);
  on_way = std::clamp(on_way, 0.0f, 1.0f);
  const c_Vector3 gap = line_start + line_direction * on_door - (a + (b - a) * on_way);
  if (!(gap.Length2() < REACH2)) return false;
  *factor = on_way;
  return true;
}

// ---- searches ----

void c_GNT_Doors::BuildTree() {
  COM_SphTree_Release(tree);
  tree = doors.empty() ? nullptr : COM_SphTree_New();
  if (tree)
    COM_SphTree_Build(tree, doors.data(), sizeof(c_GNT_Door), offsetof(c_GNT_Door, sphere),
                      static_cast<u32>(doors.size()));
}

c_GNT_Door* c_GNT_Doors::FindDoor(const s_NOD* nod) {
  if (!nod) return nullptr;
  if (tree) {
    // A small sphere at the node finds the usual case quickly. The plain loop below catches doors
    // that the tree doesn't return there.
    const s_sphere sphere{GAM_PHS_WorldPos(nod), 0.1f};
    void* found[64];
    u32 count = std::size(found);
    COM_SphTree_Collide(tree, &sphere, found, &count);
    for (u32 i = 0; i < count; i++)
      if (auto* door = static_cast<c_GNT_Door*>(found[i]); door->nod == nod) return door;
  }
  for (c_GNT_Door& door : doors)
    if (door.nod == nod) return &door;
  return nullptr;
}

c_GNT_Door* c_GNT_Doors::FindDoorOnSegment(const c_Vector3& start, const c_Vector3& end) {
  if (!tree) return nullptr;
  // The smallest sphere around the segment; TestSegment then sorts out the candidates.
  const s_sphere sphere{(start + end) * 0.5f, start.Dist(end) * 0.5f};
  void* found[32];
  u32 count = std::size(found);
  COM_SphTree_Collide(tree, &sphere, found, &count);
  c_GNT_Door* best = nullptr;
  float nearest = 2;
  for (u32 i = 0; i < count; i++) {
    auto* door = static_cast<c_GNT_Door*>(found[i]);
    float factor = 0;
    // A door open by 80% or more no longer counts as being in the way. Factors end at 1, so the
    // first match always beats the starting value of 2.
    if (door->open < 0.8f && door->TestSegment(start, end, &factor) && factor < nearest) {
      nearest = factor;
      best = door;
    }
  }
  return best;
}

void c_GNT_Doors::OnMoving(const s_NOD* nod) {
  if (c_GNT_Door* door = FindDoor(nod)) door->activity = DOOR_MOVING;
}

void c_GNT_Doors::OnResting(const s_NOD* nod) {
  if (c_GNT_Door* door = FindDoor(nod)) door->activity = DOOR_RESTED;
}

// How a standing or crouching body moves through the world: walls, ground, water, pushes.
#include <algorithm>
#include <cmath>
#include <optional>
#include <span>
#include <utility>

#include "base/numbers.h"
#include "engine/physics/geometry.h"
#include "engine/physics/level_faces.h"
#include "engine/physics/prone_body.h"
#include "engine/physics/water.h"
#include "engine/render/scene_draw.h"
#include "engine/sound/controls.h"
#include "engine/sound/sectors.h"
#include "engine/sound/sounds.h"
#include "game/ai/agent.h"
#include "game/characters/body/body_sounds.h"
#include "game/characters/moving/walls.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"
#include "game/level/level.h"
#include "game/level/physics/glass.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/scene/scenes.h"
#include "game/weapons/weapon.h"

namespace {
constexpr u32 WADE_SOUND = 10015, WADE_FAST_SOUND = 10004;

void BreakPanes(const s_COL_obj& body, const c_Vector3& way) {
  if (!GM_level.pane_tree || way.Length2() == 0) return;
  for (u32 i = 0; i < body.count; i++) {
    const s_sphere ball{body.sph[i].center + body.pos, body.sph[i].radius};
    GM_level.pane_tree->BreakAlongSweep(ball, ball.radius + 0.1f, ball.radius * 0.9f, way, 1);
  }
}

// False when friction has stopped the character.
bool Slow(c_Vector3* vel, float by) {
  const float speed = vel->Length();
  if (speed <= by) return false;
  *vel *= (speed - by) / speed;
  return true;
}

// As long as this lives, his comrades around there don't stop him.
class c_ComradesAside {
 public:
  c_ComradesAside(const c_GM_player& player, const s_sphere& around) {
    const auto stays = [&](const c_GM_player* other) { return other == &player || player.IsEnemy(other); };
    const u32 found = GNT_players->GetPlayersInSphere(near, std::size(near), GNT_F_IN_PLAY, &around);
    comrades = {near, std::remove_if(near, near + found, stays)};
    for (const c_GM_player* const comrade : comrades) COM_COL_SphDO_Remove(comrade->collision.shape);
  }
  ~c_ComradesAside() {
    for (const c_GM_player* const comrade : comrades) COM_COL_SphDO_Add(comrade->collision.shape);
  }

 private:
  c_GM_player* near[64];
  std::span<c_GM_player*> comrades;
};

// Without rails: two who run into each other would slide off it.
bool IsOnBridge(const c_GM_player& player) {
  constexpr float HALF_WIDTH = 1.5f;
  const c_Vector3 aside{player.vel.y, -player.vel.x, 0};
  return GM_PL_IsAtEdge(player.pos, aside, HALF_WIDTH) || GM_PL_IsAtEdge(player.pos, aside * -1, HALF_WIDTH);
}

float GetPronePitch(const c_SNEAK2* body) {
  c_Vector3 look;
  COM_SNEAK2_GetLookVector(body, &look);
  return -std::atan2(look.z, std::hypot(look.x, look.y));
}
}  // namespace

void GM_PL_PlaySound(const c_GM_player& player, u32 sound, const c_Vector3& at, u32 flags, const float* volume,
                     const void* owner) {
  if (!sound) return;
  const u32 kind = volume ? SND_CTRL_POS_VOLUME : SND_CTRL_POS;
  c_SNDEXT_SectorPtr* sector = player.IsLocalHuman() ? nullptr : SNDEXT_CreateSectorPtrStatic(&at);
  SNDS_PlaySound(nullptr, sound, COM_SndCtrl_Create(&at, kind, reinterpret_cast<uptr>(volume)), kind, owner,
                 volume ? flags | PL_SOUND_VOLUME : flags, sector, 0);
  if (sector) sector->Release();
}

float GM_PL_StepVolume(const c_GM_player& player) { return player.gait.sprinting < 0.5f ? 0.85f : 1.0f; }

void c_GM_player::MoveColObject(float dt, float* contact, bool swimming) {
  *contact = 0;
  state_flags &= ~PL_CONTACT;
  if (stance.now < PL_PRONE && static_cast<i32>(stance.now) != collision.stance) collision.LoadColSpheres(stance.now);
  if (spec_move.active) vel = {};
  if (!(dt > 0)) return;  // the speed after the move is its way divided by that

  const bool ground_slows = !swimming && state_flags & PL_ON_GROUND && vel.z < 4;
  const c_Vector3 before = pos;
  const bool gets_through = contacts.through_time > 0;
  s_COL_past_info met;
  COL_OBJ_SetPos(&collision.mover, &pos);
  if (vel.Length2() <= 1e-6f ||
      ((swimming || ground_slows) && !(state_flags & PL_MOVING) && !Slow(&vel, PL_FRICTION * dt))) {
    vel = {};
    if ((ai || !gets_through) && !COL_OBJ_IsStruck(&collision.mover)) {
      HandlePhysicsContacts(dt, {});
      return;
    }
  }

  const auto move = [&](bool through_comrades) {
    std::optional<c_ComradesAside> aside;
    if (through_comrades) aside.emplace(*this, s_sphere{pos, 2});
    COL_OBJ_SetPos(&collision.mover, &pos);
    COL_OBJ_SetDir(&collision.mover, &vel);
    return COL_OBJ_DoTick(&collision.mover, dt, collision.shape, &met, ai && gets_through);
  };
  bool touched = move(!ai && gets_through && state_flags & PL_MOVING);
  if (ai && met.touch_char && IsOnBridge(*this)) touched = move(true);
  HandlePhysicsContacts(dt, met);
  if (touched) *contact = 1;
  if (met.touch_char) state_flags |= PL_CONTACT;
  vel = collision.mover.dir * (1 / dt);
  pos = collision.mover.pos;
  collision.UpdateColObject();
  BreakPanes(collision.mover, pos - before);
}

// A lift takes along whoever stands on it.
void c_GM_player::FollowGround() {
  if (i32(stance.now) != collision.stance) collision.LoadColSpheres(stance.now);
  COL_OBJ_SetPos(&collision.mover, &pos);
  if (COL_OBJ_Follow(&collision.mover, &footing.carrier, collision.shape)) {
    pos = collision.mover.pos;
    collision.UpdateColObject();
    if (ai) ai->move.CancelPosBlend();
  }
  s_sphere feet;
  if (!collision.GetBodySphere(0, &feet)) return;
  feet.center.z -= 0.05f;
  feet.radius -= 0.02f;
  COL_FindCarrier(&feet, &footing.carrier);
}

void c_GM_player::CheckGround(float dt) {
  if (ai) {
    // Who stands still is looked at now and then: a vehicle may drive away below him. Not all in one frame.
    constexpr float PAUSE = 0.25f;
    const float turn = GAM_SceneClock + 0.01f * static_cast<float>(GetNetID() % 25);
    if (pos.Dist2(footing.checked_pos) <= 0.001f * 0.001f && std::fmod(turn, PAUSE) >= dt) return;
    footing.checked_pos = pos;
  }
  constexpr u32 GROUND_FLAGS = PL_ON_GROUND | PL_ON_SLOPE | PL_GROUND_NEAR;
  if (pl_flags >= PL_HELD) {
    state_flags = (state_flags & ~GROUND_FLAGS) | PL_ON_GROUND;
    footing.air_time = 0;
    vel = {};
    return;
  }

  s_sphere feet;
  if (!collision.GetBodySphere(0, &feet)) return;
  feet.center.z -= 0.05f;
  feet.radius -= 0.02f;
  const float steepest = ai ? 0.4f : 0.64f;
  const c_cface* face = nullptr;
  const int below = COM_COL_GetSphereCollisionsMinZNormal(&feet, steepest, &face);
  state_flags &= ~GROUND_FLAGS;
  if (below == 1) state_flags |= PL_ON_GROUND;
  if (below == 2) state_flags |= PL_ON_SLOPE;
  if (!below && IsLocalHuman()) {
    feet.radius += 0.03f;
    if (COM_COL_GetSphereCollisionsMinZNormal(&feet, steepest, nullptr) == 1) state_flags |= PL_GROUND_NEAR;
  }

  if (below == 1) {
    // The contact has taken the speed already; what the character wanted to do still shows the fall.
    if (footing.air_time > 0.2f && move_dir.z < -1 && face && face->mat) {
      const float volume = GM_PL_StepVolume(*this);
      GM_PL_PlaySound(*this, face->mat->land_sound, pos, PL_SOUND_PLACED, &volume);
    }
    footing.air_time = 0;
  } else {
    footing.air_time += dt;
  }
  if (footing.landing_time > 0) {
    footing.landing_time -= dt;
    footing.air_time = std::max(footing.air_time, 0.2f);
  }
}

void c_GM_player::TickWading(float dt) {
  footing.wading_time += dt;
  if (footing.wading_time < 0.3f || !IsFreeToMove()) return;
  footing.wading_time = 0;
  const float speed = vel.Length();
  if (speed < 1 || REN_Get_REN_camera()->pos.Dist2(pos) > 6 * 6) return;
  const c_Vector3 start = pos - c_Vector3(0, 0, 0.1f), up{0.01f, 0, 1.7f};
  const c_cface* faces[100];
  const u32 count = WAT_OCT_GetFacesLine(&start, &up, faces, std::size(faces));
  for (u32 i = 0; i < count; i++) {
    float t;
    if (!CALC_InterLineCface(&start, &up, faces[i], &t)) continue;
    const u32 sound = t < 0.29411763f || speed < 3 ? WADE_SOUND : WADE_FAST_SOUND;
    return GM_PL_PlaySound(*this, sound, start + up * t, PL_SOUND_PLACED);
  }
}

void c_GM_player::Swim(float dt, const s_GM_pl_input& input) {
  c_Vector3 dir = GM_PL_ReadWay(input, &gait.keys);
  if (input.jump_held) {
    dir.z = 1;
    gait.keys |= PL_KEY_FORWARD;
  }
  UpdateLean(dt, gait.keys);
  if (!gait.keys) {
    state_flags &= ~PL_MOVING;
    // Once his dive has ended he drifts up, until his eyes are out.
    constexpr float AFLOAT = 0.1f, RISES = 0.8f;  // metres, m/s
    if (water.depth > AFLOAT && vel.z > -RISES && pl_flags < PL_HELD) vel.z = RISES + PL_FRICTION * dt;
    move_dir = vel;
    return;
  }
  state_flags |= PL_MOVING;
  const u32 in_stance = std::min<u32>(stance.now, PL_PRONE);
  const bool running = gait.sprinting > 0.5f;
  dir.Normalize();
  dir *= dt * move_props.speed[in_stance][running ? PL_ACCEL_RUN : PL_ACCEL_WALK];
  if (IsLocalHuman()) {
    c_Matrix turned;
    GAM_MAT_FromEuler(&turned, view.pitch, 0, view.yaw);
    dir = GAM_MAT_TransformVector(dir * 0.5f, turned);
  }
  const c_weap* weapon = GetCurWeapon();
  const float limit = 0.5f *
                      move_props.GetSpeed(in_stance, running, aim.posture, gait.keys, weapon ? weapon->type : nullptr) *
                      (gnt_player ? gnt_player->info.speed : 1);
  vel = vel * GM_PL_KeptAtWall(*this, dir.Length(), limit) + dir;
  if (const float speed = vel.Length(); speed > limit) vel *= limit / speed;
  move_dir = vel;
}

bool c_GM_player::CanMoveTo(const c_Vector3& from, const c_Vector3& to, float tolerance, c_Vector3* out) {
  *out = to;
  const float way = from.Dist(to);
  if (stance.now == PL_PRONE || way < tolerance) return true;
  const s_sphere around{(from + to) * 0.5f, way + 1.5f};
  c_GM_player* near[2] = {};
  const u32 count = GNT_players->GetPlayersInSphere(near, std::size(near), GNT_F_IN_PLAY, &around);
  const bool others = std::any_of(near, near + count, [&](const c_GM_player* player) { return player != this; });
  if (!others && !COM_Tesmor_IsSynchroObjectColliding(&around)) return true;

  // The body moves the whole way in one step: the time that the sender claims could be anything. Whether comrades have
  // let him through is known on his machine alone.
  const c_ComradesAside aside(*this, around);
  collision.LoadColSpheres(stance.now);
  COL_OBJ_SetPos(&collision.mover, &from);
  for (u32 corners = 2; corners-- && !GAM_VEC_IsNear(collision.mover.pos, to, tolerance);) {
    const c_Vector3 sweep = to - collision.mover.pos;
    COL_OBJ_SetDir(&collision.mover, &sweep);
    s_COL_past_info contacts;
    COL_OBJ_DoTick(&collision.mover, 1, collision.shape, &contacts, false);
  }
  *out = collision.mover.pos;
  COL_OBJ_SetPos(&collision.mover, &pos);
  return GAM_VEC_IsNear(*out, to, tolerance);
}

void c_GM_pl_contacts::QueuePush(const c_Vector3& push) {
  if (push_count < std::size(pushes)) pushes[push_count++] = {push, 0.1f};
}

void c_GM_player::TickPushes(float dt) {
  for (u32 i = 0; i < contacts.push_count;) {
    contacts.pushes[i].delay -= dt;
    if (contacts.pushes[i].delay > 0) {
      i++;
      continue;
    }
    // The server repeats a push until it sees him move: added up, a slow car would hurl him across the map.
    const c_Vector3& push = contacts.pushes[i].vel;
    vel += push * std::clamp(1 - Ratio(vel.Dot(push), push.Length2(), 1), 0.0f, 1.0f);
    contacts.pushes[i] = contacts.pushes[--contacts.push_count];
  }
}

c_SNEAK2* GM_PL_CreateLyingBody(const c_Vector3& at, float heading, s_COM_COL_sphdo* own, c_Vector3* up) {
  constexpr float LENGTH = 1.32f, MOST_RISE = 0.7f, MOST_BEND = 0.2f;  // metres
  c_Vector3 middle = at + c_Vector3(0, 0, 0.34f);
  c_Matrix turned;
  GAM_MAT_RotationZ(&turned, heading);
  *up = {0, 0, 1};
  if (c_SNEAK2* const level = COM_SNEAK2_Create(&middle, &turned, own)) return level;

  // Its head and its feet come down onto what is below them: a slope, stairs, the foot of a hill.
  const c_Vector3 feet_to_head = turned.Row(1) * LENGTH;
  const auto get_rise = [&](float along) {
    const s_sphere end{middle + feet_to_head * along + c_Vector3(0, 0, MOST_RISE), COL_BODY_RADIUS};
    const c_Vector3 down(0, 0, -2 * MOST_RISE);
    float way;
    COL_MoveSphere(&end, &down, &way, nullptr);
    return MOST_RISE * (1 - 2 * way);
  };
  const float head = get_rise(0.5f), feet = get_rise(-0.5f), bend = (head + feet) / 2;
  if (std::fabs(bend) > MOST_BEND) return nullptr;
  middle.z += std::max(bend, 0.0f) + 0.05f;
  GAM_MAT_FromEuler(&turned, std::atan2(feet - head, LENGTH), 0, heading);
  *up = turned.Row(2);
  return COM_SNEAK2_Create(&middle, &turned, own);
}

bool c_GM_player::CreateCrawlBody(const c_Vector3& at, float heading, bool keep_pitch) {
  if (lying.body) return true;
  lying.body = GM_PL_CreateLyingBody(at, heading, collision.shape, &lying.normal);
  if (lying.body && !keep_pitch) view.pitch -= GetPronePitch(lying.body);
  lying.yaw = 0;
  return lying.body;
}

void c_GM_player::ReleaseCrawlBody(bool keep_pitch) {
  if (!lying.body) return;
  if (!keep_pitch) {
    view.pitch += GetPronePitch(lying.body);
    view.yaw += std::exchange(lying.yaw, 0);  // he goes on looking there
    vel = {};
  }
  COM_SNEAK2_Release(lying.body);
  lying.body = nullptr;
}

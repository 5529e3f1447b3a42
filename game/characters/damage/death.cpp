// How a character falls, lies in coma, comes round, and what its body does meanwhile.
#include <algorithm>
#include <optional>
#include <span>
#include <utility>

#include "base/random.h"
#include "engine/physics/bodies.h"
#include "engine/physics/character_move.h"
#include "engine/physics/prone_body.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/ladders.h"
#include "engine/scene/node.h"
#include "engine/skeleton/ragdoll.h"
#include "game/ai/agent.h"
#include "game/ai/groups.h"
#include "game/ai/hideout.h"
#include "game/ai/level/dangers.h"
#include "game/characters/damage/hit.h"
#include "game/characters/player.h"
#include "game/characters/player_script.h"
#include "game/characters/record/creation.h"
#include "game/characters/record/one_life.h"
#include "game/characters/speech/cries.h"
#include "game/characters/speech/generated_speech.h"
#include "game/characters/speech/speech.h"
#include "game/core/game_flow.h"
#include "game/core/running_game.h"
#include "game/core/script/sc_records.h"
#include "game/level/level.h"
#include "game/level/physics/tesmor.h"
#include "game/players/player.h"
#include "game/players/remote_state.h"
#include "game/players/who_plays.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"

namespace {

constexpr float THROWN_FORCE = 500;
constexpr u32 FULL_DETAIL = 3;

u32 GetDetail(const c_GM_player& p, bool from_coma) {
  if (from_coma) return 0;
  const bool full = p.IsLocalHuman() || (p.gnt_player && p.gnt_player->info.flags & GNT_INFO_FULL_DEATH);
  return full ? FULL_DETAIL : std::min(REN_GetVideoOpt()->ragdoll, FULL_DETAIL);
}

// Far away from the camera when the hips are unknown.
float GetCameraDistance(const c_GM_player& p) {
  c_Vector3 hips;
  return p.GetWorldHipsPos(&hips) ? hips.Dist(REN_Get_REN_camera()->pos) : 1e9f;
}

struct s_Fall {
  bool ragdoll = false;
  bool thrown = false;
  std::optional<c_Vector3> place;  // if it can't lie where it is
};

// Where a body has to lie that hangs in the air or in a wall, and is no ragdoll.
std::optional<c_Vector3> GetSafePlace(const c_GM_player& p) {
  if (p.ladder.ladder) return p.ladder.ladder->bottom;
  if (p.spec_move.active) return p.spec_move.target;
  if (p.bar_move.active) return p.bar_move.end_pos;
  return {};
}

bool IsThrown(const s_GM_pl_hit* hit) { return hit && hit->force > THROWN_FORCE; }

// On a server that shows nothing. Who joins later sees the body where it has it.
s_Fall ChooseUnseenFall(const c_GM_player& p, const s_GM_pl_hit* hit) {
  s_Fall fall;
  if (p.link.type == PL_LINK_VEHICLE) return fall;
  fall.place = GetSafePlace(p);
  fall.thrown = !fall.place && IsThrown(hit);
  return fall;
}

s_Fall ChooseFall(const c_GM_player& p, const s_GM_pl_hit* hit, u32 detail, bool in_coma) {
  s_Fall fall;
  if (p.link.type == PL_LINK_VEHICLE) {
    fall.ragdoll = p.link.state != PL_SEAT_SEATED ||
                   (detail == FULL_DETAIL && p.link.vehicle->OccupantLeavesOnDeath(p.link.seat, hit ? hit->force : 0));
    return fall;
  }
  if (const std::optional<c_Vector3> place = GetSafePlace(p)) {
    constexpr float VISIBLE[4] = {0.4f, 0.2f, 0.1f, -1};
    fall.ragdoll = p.walkers.visibility > VISIBLE[detail];
    if (!fall.ragdoll) fall.place = place;
    return fall;
  }
  const float distance = GetCameraDistance(p);
  if (IsThrown(hit)) {
    constexpr float NEARBY[4] = {0, 10, 20, 0};
    fall.ragdoll = detail == FULL_DETAIL || distance < NEARBY[detail];
    fall.thrown = !fall.ragdoll;
    return fall;
  }
  constexpr float VISIBLE[4] = {2, 0.8f, 0.1f, -1}, NEARBY[4] = {0, 10, 20, 9999};
  fall.ragdoll = !in_coma && p.walkers.visibility > VISIBLE[detail] && distance < NEARBY[detail];
  return fall;
}

bool StartRagdoll(c_GM_player* p, const s_GM_pl_hit* hit) {
  if (!p->model.skel) return false;
  p->fallen.ReleaseExtraColObject();
  if (!hit) return SKE_DieNow(p->model.skel->skelet, nullptr);
  const c_Vector3 push = hit->dir * hit->force;
  return SKE_DieNow(p->model.skel->skelet, &push);
}

}  // namespace

void c_GM_player::Die(const s_GM_pl_hit* hit, bool from_coma) {
  if (link.type == PL_LINK_GUN) link.gun->SetDeathTimer();
  const e_GM_pl_phase phase = GetPhase();
  const bool in_coma = phase == e_GM_pl_phase::coma;
  // What his hand has begun, such as a throw, ends now.
  constexpr float ANY_MOVEMENT = 1;
  const c_GM_pl_life life(this);
  if (c_weap* const held = IsRemote() ? nullptr : GetCurWeapon()) held->ScrWeap_DoTick(ANY_MOVEMENT, 1, nullptr, 0);
  if (!life.GoesOn()) return;
  if (model.skel) SKE_LiftLimb(model.skel->skelet, 0, 0);  // a limb may still be raised by a twitch
  const bool swims = state_flags & PL_SWIMMING;
  s_Fall fall;
  if (GNT_game.dedicated) {
    fall = ChooseUnseenFall(*this, hit);
  } else {
    if (!in_coma) face.SetExpression(PL_FACE_DEATH, 0, 0.2f);
    fall = ChooseFall(*this, hit, GetDetail(*this, from_coma), in_coma);
  }
  if (fall.thrown) {
    fallen.StartFallingBody(pos, hit->dir, hit->force);
    anims.death_anim = ANIM_THROWN;
  }
  ReleaseAlive(true, in_coma);
  if (fall.place) pos = *fall.place;
  if (!(fall.ragdoll && StartRagdoll(this, hit)) && !fall.thrown) LieDown(!swims);
  if (IsLocalHuman() && phase == e_GM_pl_phase::dead) GM_flow->OnLocalPlayerDied();
}

void c_GM_player::LieDown(bool sinks) {
  if (link.type != PL_LINK_NONE || IsLimp()) return;
  if (sinks) {
    const c_Vector3 ground = GM_PL_FindGroundToLieOn(pos);
    fallen.above += pos.z - ground.z;
    fallen.sinking = 0;
    pos = ground;
  }
  if (GetPhase() == e_GM_pl_phase::coma) fallen.CreateCorpseBody(pos, view.yaw, collision.shape);
}

void c_GM_player::TakeRemoteHit(float new_health, u32 part, u32 zone, const c_Vector3& push, u32 attacker, u32 weapon) {
  const e_GM_pl_phase before = GetPhase();
  const float damage = health.Now() - new_health;
  PainReaction(damage, push);
  if (damage > 0) stamina.DrainStamina(damage, health.Full());
  health.Set(new_health);
  if (damage > 0 && before != e_GM_pl_phase::dead) GAM_CryOut(this, damage);
  if (health.Now() > 0) return;
  s_GM_pl_hit hit;
  hit.part = part;
  hit.zone = zone;
  hit.weapon = weapon;
  hit.force = push.Length();
  hit.dir = hit.force > 0.001f ? push * (1 / hit.force) : push;
  hit.attacker = GNT_players->FindGMPlayer(attacker);
  if (before == e_GM_pl_phase::alive) CatchUpWithOwner();
  Die(&hit, before == e_GM_pl_phase::coma);
}

// A member of the player's squad takes up his orders again.
static void RejoinSquad(c_GM_player* p) {
  c_GM_player* const commander = GNT_players->local_character;
  if (!commander || commander->GetSide() != p->GetSide() || commander->GetGroup() != p->GetGroup()) return;
  if (!c_GM_pl_ai_teamcmd::Join(p->gnt_player) || commander != GNT_players->local_character) return;
  p->ai->team_cmd.SetTask(TEAMCMD_FOLLOW, nullptr, commander, ++commander->team_cmd.serial, nullptr);
}

void c_GM_player::WakeFromComa() {
  s_GM_pl_spawn request;
  request.place = {pos, view.yaw, PL_PLACE_CROUCHED};
  request.exact = !IsLimp();                                // a limp body may lie where nobody can stand
  if (!request.exact) request.place.pos.z += PL_LIMP_HIPS;  // his hips, which are above the ground for certain
  request.keep = true;
  if (!Respawn(&request)) return;
  // Getting up takes time even without its animation: a weapon is taken when the time runs out.
  fallen.stand_up_time = std::max(GAM_ANIM_PlayLength(anims.GetAnim(0, ANIM_WAKE)), 0.01f);
  const s_GM_pl_weapsel empty_hands;
  inventory.ChangeWeapon(&empty_hands, false, false, 0);
  anims.DoTick(0.1f, &anims.anim_input, 1);
  RejoinSquad(this);
}

// --- the body afterwards ---

// Pulls him there slowly, but at once when he has fallen off a tower and stayed up there on his own machine, or the
// other way round.
static void PullLimpBody(c_ske_skelet* skelet, const c_Vector3& to, float dt) {
  constexpr float NEARBY = 0.3f, STOREY = 1.5f, RATE = 3;  // metres, metres, per second
  s_Tesmor_obj_state hips;
  if (!COM_Tesmor_GetState(skelet->sik->body[0], &hips)) return;
  c_Vector3 way = to + c_Vector3(0, 0, PL_LIMP_HIPS) - hips.pos;
  if (std::fabs(way.z) < STOREY) {
    way.z = 0;
    if (way.Length2() < NEARBY * NEARBY) return;
    way *= std::min(RATE * dt, 1.0f);
  }
  hips.pos += way;
  SKE_LoosenLimp(skelet);
  COM_Tesmor_SetState(skelet->sik->body[0], &hips, true);
}

// Each machine lets him fall by itself. He lies, is treated and wakes where his own one shows him.
void c_GM_player::FollowOwnerInComa(const s_GNT_RemoteState& state, float dt) {
  constexpr float NEARBY = 0.3f;
  const c_Vector3& told = state.later.position;
  const bool has_told = state.received && state.later.mode == PL_MODE_FOOT;  // else it is of before: on a ladder
  if (!has_told || fallen.flying || COL_IsRiding(&footing.carrier)) return;
  if (IsLimp()) return PullLimpBody(model.skel->skelet, told, dt);
  if (told.Dist2(pos) < NEARBY * NEARBY) return;
  const bool sinks = !(state_flags & PL_SWIMMING);
  if (sinks && GM_PL_FindGroundToLieOn(told).Dist2(pos) < NEARBY * NEARBY) return;  // he still falls there
  pos = told;
  fallen.ReleaseExtraColObject();
  LieDown(sinks);
}

void c_GM_player::TwitchInComa(float dt) {
  c_SIK_Interface* const sik = model.skel && model.skel->skelet ? model.skel->skelet->sik : nullptr;
  if (!sik) return;
  if (fallen.twitch_time == 0) {
    fallen.twitch_time = GAM_FRandSym(1) - 3;
    fallen.twitch_kind = 0;
    fallen.twitch_next = 7 + GAM_FRandSym(2);
  }
  const float before = fallen.twitch_time;
  fallen.twitch_time += dt;
  if (fallen.twitch_time < 0) return;
  if (before < fallen.twitch_next && fallen.twitch_time >= fallen.twitch_next) {
    fallen.twitch_next = 6 + GAM_FRandSym(2);
    const s_NOD* const chest = sik->body[1];
    const bool on_face = chest && chest->pos->GetWorldMatrixPtr()->Row(1).z < -0.1f;
    fallen.twitch_kind = on_face && crt_rand() % 10 >= 7 ? (crt_rand() & 1 ? 2 : 1) : 0;
    fallen.twitch_time = 0.001f + GAM_FRand() * (fallen.twitch_kind ? 0.3f : 1.2f);
    if (crt_rand() % 3) face.SetExpression(PL_FACE_DEATH, fallen.twitch_time + 0.5f, 0.2f);
  }
  // A limb is lifted by its pose, not by a push: that would move the whole man, and elsewhere on every machine.
  static constexpr struct {
    u32 bone;
    float seconds, height;
  } KINDS[3] = {{SKE_SPINE1, 3, 0.05f}, {SKE_R_HAND, 1.8f, 0.15f}, {SKE_L_HAND, 1.8f, 0.15f}};
  const auto& kind = KINDS[std::min(fallen.twitch_kind, 2u)];
  const float done = fallen.twitch_time / kind.seconds;
  SKE_LiftLimb(model.skel->skelet, kind.bone, done < 1 ? kind.height * std::sin(PI * done) : 0);
}

// The body lies: it keeps the pose it was given, or falls as a ragdoll.
static void EndFlight(c_GM_player* p, const c_Vector3& velocity) {
  constexpr float VISIBLE[4] = {2, 0.9f, 0.3f, -1};
  const bool unseen = VISIBLE[std::min(REN_GetVideoOpt()->ragdoll, FULL_DETAIL)] > p->walkers.visibility;
  if (p->fallen.fly_time > 10 || unseen || GNT_game.dedicated) {
    float heading = p->view.yaw;
    p->LieDown(true);
    p->anims.death_anim = p->anims.ChooseDeathAnim(&heading);
    if (p->anims.death_anim != 1) {
      p->view.yaw = p->gait.body_yaw = p->gait.leg_yaw = heading;
      return;
    }
  }
  p->fallen.ReleaseExtraColObject();
  if (p->model.skel) SKE_DieNow(p->model.skel->skelet, &velocity);
}

void c_GM_player::DoTick_FlyAway(float dt) {
  if (!fallen.flying || !(dt > 0)) return;
  fallen.fly_time += dt;
  s_COL_past_info contacts;
  COL_OBJ_DoTick(fallen.flying, dt, collision.shape, &contacts, false);
  pos = fallen.flying->pos;
  c_Vector3 velocity = fallen.flying->dir * (1 / dt);
  const bool touches = contacts.touch_static || contacts.touch_body || contacts.touch_char;
  if (touches || fallen.fly_time > 10) {
    if (fallen.fly_time > 10 || (fallen.fly_time > 0.5f && velocity.Length2() < 3 * 3)) {
      COL_OBJ_Release(fallen.flying);
      fallen.flying = nullptr;
      EndFlight(this, velocity);
      return;
    }
    const float drag = std::pow(0.1f, dt);
    velocity.x *= drag;
    velocity.y *= drag;
  } else {
    velocity.z -= 20 * dt;
  }
  fallen.flying->dir = velocity;
}

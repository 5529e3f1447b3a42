#include "engine/skeleton/ragdoll.h"

#include <algorithm>

#include "base/bytes.h"
#include "base/clock.h"
#include "base/numbers.h"
#include "base/random.h"
#include "engine/physics/bodies.h"
#include "engine/physics/level_faces.h"
#include "engine/physics/materials.h"
#include "engine/physics/prone_body.h"
#include "engine/scene/node.h"
#include "engine/skeleton/lying.h"
#include "engine/skeleton/quaternion.h"
#include "engine/skeleton/ragdoll_motion.h"

// One ball in the pelvis falls by physics; the other bodies follow the pose, which sinks from the last one that was
// shown into one that lies.

enum e_RAG_Pose : u32 { RAG_ON_BACK, RAG_ON_FACE };

struct s_SKE_Ragdoll {
  s_SKE_Pose from;
  s_SKE_Lying to;
  s_Quat from_place;  // of the pelvis
  float heading = 0;  // where the head lies, seen from the pelvis
  u32 kind = RAG_ON_BACK;
  u32 way = 0;      // in which it lies
  float hips = 0;   // how high they were; 0: he did not stand
  float blend = 0;  // 0 the last pose .. 1 lying
  float calm = 0;   // seconds since it was last pushed or woken
  u64 updated = 0;
  u32 lifted = 0;  // a limb, and by how much
  float lift = 0;
  bool asleep = false;
  bool posed = false;  // nothing moved since the bones were stored
  c_Vector3 posed_at;
};

namespace {

constexpr float FALL_SECONDS = 0.7f;
constexpr float BALL_RADIUS = 0.2f;
constexpr float MASS = 80;            // a light body would fly from a rifle's shot
constexpr float FASTEST = 7;          // m/s that one push gives at most; a blast's would throw it out of the level
constexpr float SHARE = 0.3f;         // of a push on another body that reaches the ball
constexpr float JOINT_FLESH = 0.12f;  // around a joint
constexpr float TOUCH = 0.01f;        // a wall that is only so deep in the flesh is leant on
constexpr float SQUEEZE_SPEED = 5;    // radians per second
constexpr u32 GROUP = 16;             // with the characters: meets the level, never stops anybody, no shot finds it
constexpr u32 FORM = 1;
constexpr u32 RESTS = 1 << 16;  // among the bits that say how it lies
constexpr u32 SAVED_SIZE = 16 + SKE_RAGDOLL_BODIES * 28 + 12;

const u32 BONES[SKE_RAGDOLL_BODIES] = {SKE_PELVIS,    SKE_SPINE1,     SKE_HEAD,      SKE_L_UPPERARM,
                                       SKE_L_FOREARM, SKE_R_UPPERARM, SKE_R_FOREARM, SKE_L_THIGH,
                                       SKE_L_CALF,    SKE_R_THIGH,    SKE_R_CALF};
// Joints that look for the ground below them; the others go with their parents.
const u32 FEELERS[] = {SKE_SPINE1, SKE_HEAD,   SKE_L_FOREARM, SKE_L_HAND, SKE_R_FOREARM,
                       SKE_R_HAND, SKE_L_CALF, SKE_L_FOOT,    SKE_R_CALF, SKE_R_FOOT};

bool g_running = false;
std::vector<c_ske_skelet*> g_living;

u32 g_last_kind = 0;  // the next one lies otherwise

// How high the pelvis lies.
float GetLyingHeight(const s_SKE_Ragdoll& r) { return 0.12f + 0.05f * std::fabs(std::sin(r.to.roll)); }

s_Quat GetLyingPlace(const s_SKE_Ragdoll& r) {
  const c_Vector3 head(std::sin(r.heading), std::cos(r.heading), 0), up(0, 0, r.kind == RAG_ON_BACK ? 1 : -1);
  const c_Vector3 front = up * std::cos(r.to.roll) + up.Cross(head) * std::sin(r.to.roll);
  c_Matrix axes;
  GAM_MAT_FromAxes(front.Cross(head), front, head, &axes);
  return QUAT_FromMatrix(axes);
}

// Works out each bone's turn against its parent from the turns in the world.
void TakePose(const s_SKE_Bones& bones, const s_Quat* turn, s_SKE_Ragdoll* r) {
  r->from_place = turn[0];
  for (size_t i = 1; i < bones.bone.size(); i++) r->from.turn[i] = turn[i] * QUAT_Inverse(turn[bones.bone[i].parent]);
}

// A push from the front throws a body on its back, any other on its face; the head lies about where the push went. Who
// lies already stays so.
void ChooseFall(const c_Matrix& pelvis, const c_Vector3* push, s_SKE_Ragdoll* r) {
  const c_Vector3 front = -pelvis.Row(1), up = pelvis.Row(2);
  c_Vector3 head = std::fabs(up.z) < 0.5f ? up : front;
  const bool lies = std::fabs(front.z) > 0.7f;
  r->kind = lies && front.z > 0 ? RAG_ON_BACK : RAG_ON_FACE;
  if (!lies && push && push->x * push->x + push->y * push->y > 1e-4f) {
    head = *push;
    r->kind = front.x * push->x + front.y * push->y < 0 ? RAG_ON_BACK : RAG_ON_FACE;
  }
  r->to = SKE_Lie(r->kind == RAG_ON_FACE, r->way);
  r->heading = std::atan2(head.x, head.y) + (lies ? 0 : r->to.aside);
  r->hips = up.z > 0.5f ? pelvis.m[3][2] : 0;
}

u32 ChooseWay() {
  const u32 any = static_cast<u32>(crt_rand());
  const u32 way = SKE_GetLyingKind(any) == g_last_kind ? (any + 1) % SKE_LYING_WAYS : any;
  g_last_kind = SKE_GetLyingKind(way);
  return way;
}

s_NOD* MakeNode(const c_Vector3& at) {
  auto* nod = new s_NOD;
  nod->kind = NK_DUMMY;
  nod->pos = new c_POS;
  nod->pos->Init(nullptr, 0);
  nod->pos->SetPos(at);
  return nod;
}

bool AddBall(s_NOD* nod) {
  const s_sphere ball{{}, BALL_RADIUS};
  nod->phs = new s_BES_PHS_init;
  nod->phs->mass = MASS;
  nod->phs->design = COM_Tesmor_CreatePlayerColDesign(&ball, 1, COLMAT_FLESH);
  nod->phs->mat = COM_COLMAT_GetFromName(COLMAT_FLESH, false);
  s_Tesmor_insert insert;
  insert.nod = insert.owner = nod;
  insert.col_group = GROUP;
  insert.mode = TM_GRAVITY;
  return COM_Tesmor_Add(&insert);
}

void Destroy(c_SIK_Interface* sik) {
  if (sik->body[0]) COM_Tesmor_Del(sik->body[0]);
  for (s_NOD* nod : sik->body) {
    if (nod) COM_Tesmor_SetCarrier(nod, nullptr, 0);
    BES_ReleaseNOD(nod);
  }
  delete sik;
}

// The bodies at `places`; null without a physics world.
c_SIK_Interface* Create(const c_Vector3* places) {
  auto* sik = new c_SIK_Interface;
  for (u32 i = 0; i < SKE_RAGDOLL_BODIES; i++) sik->body[i] = MakeNode(places[i]);
  if (!AddBall(sik->body[0])) {
    Destroy(sik);
    return nullptr;
  }
  for (u32 i = 1; i < SKE_RAGDOLL_BODIES; i++) COM_Tesmor_SetCarrier(sik->body[i], sik->body[0], SHARE);
  sik->motion = std::make_unique<s_SKE_Ragdoll>();
  sik->motion->updated = clk::Now();
  return sik;
}

void Start(c_ske_skelet* skelet, c_SIK_Interface* sik) {
  skelet->sik = sik;
  skelet->flags = (skelet->flags | SKE_PHYSICS) & ~SKE_SETTLED;
  g_living.push_back(skelet);
}

// A ball would roll down every slope, a body does not: it loses its spin, and rests after some seconds.
void CalmBall(s_NOD* ball, s_SKE_Ragdoll* r, float dt) {
  const bool asleep = COM_Tesmor_IsSleeping(ball);
  r->calm = r->asleep && !asleep ? 0 : r->calm + dt;
  r->asleep = asleep;
  s_Tesmor_obj_state state;
  if (asleep || !COM_Tesmor_GetState(ball, &state)) return;
  if (r->calm > 10 || (r->calm > 3 && state.lin_vel.Length2() < 0.25f)) {
    COM_Tesmor_GoSleep(ball);
    r->asleep = true;
    return;
  }
  if (state.ang_vel.Length2() < 0.01f) return;
  state.ang_vel = {};
  COM_Tesmor_SetState(ball, &state, true);
}

// Answers the seconds that have passed.
float Update(c_SIK_Interface* sik) {
  s_SKE_Ragdoll* r = sik->motion.get();
  const u64 now = clk::Now();
  const float dt = std::min((now - r->updated) * 1e-9f, 0.1f);  // a pause is no time to fall
  r->updated = now;
  r->blend = std::min(r->blend + dt / FALL_SECONDS, 1.0f);
  CalmBall(sik->body[0], r, dt);
  return dt;
}

// Pushes the ball as far as the level lets it, and takes away its speed against that way.
void ShoveBall(s_NOD* ball, c_Vector3 way) {
  s_Tesmor_obj_state state;
  if (!COM_Tesmor_GetState(ball, &state)) return;
  way += SKE_GetWayOutOfWall(state.pos, state.pos + way);
  state.pos += way;
  way.Normalize();
  state.lin_vel -= way * std::min(state.lin_vel.Dot(way), 0.0f);
  COM_Tesmor_SetState(ball, &state, true);
}

// Between walls too near for its length or its arms, a body turns along them and draws its arms in.
void Squeeze(s_SKE_Ragdoll* r, const c_Vector3& off_wall, float dt) {
  const float across = std::remainder(r->heading - std::atan2(off_wall.y, -off_wall.x), PI);
  r->heading -= std::clamp(across, -SQUEEZE_SPEED * dt, SQUEEZE_SPEED * dt);
  for (const u32 arm : {SKE_L_UPPERARM, SKE_R_UPPERARM, SKE_L_FOREARM})
    r->to.pose.turn[arm] = QUAT_Blend(r->to.pose.turn[arm], {}, std::min(SQUEEZE_SPEED * dt, 1.0f));
}

// Only the ball meets the level by physics: where head or limbs would be in a wall, the whole body slides away from it.
c_Vector3 KeepOutOfWalls(c_SIK_Interface* sik, const c_Vector3& ball, const c_Vector3* joint, float dt) {
  c_Vector3 slide;
  for (const u32 end : SKE_BODY_ENDS) slide += SKE_GetWayOutOfWall(ball, joint[end] + slide);
  if (slide == c_Vector3{}) return {};
  for (const u32 end : SKE_BODY_ENDS) {
    const c_Vector3 still = SKE_GetWayOutOfWall(ball, joint[end] + slide);
    if (still.Length2() < TOUCH * TOUCH) continue;
    Squeeze(sik->motion.get(), still, dt);
    slide += still * 0.5f;
    break;
  }
  ShoveBall(sik->body[0], slide);
  c_Vector3 now;
  sik->body[0]->pos->GetWorldPos(&now);
  return now - ball;
}

float FindGround(const c_Vector3& below, float otherwise) {
  const c_Vector3 start(below.x, below.y, below.z + 0.5f), seg(0, 0, -1.5f);
  float t = 0, height = otherwise;
  const c_cface* face = nullptr;
  if (COL_GetLineFirstCollision(&start, &seg, &t, &face)) height = start.z + seg.z * t;
  float support;
  return COL_GetSupportBelow(&start, -seg.z * t, &support) ? support : height;
}

bool IsBelow(const s_SKE_Bones& bones, i32 bone, u32 top) {
  while (bone > static_cast<i32>(top)) bone = bones.bone[bone].parent;
  return bone == static_cast<i32>(top);
}

// Turns the bone `top`, with all that hangs on it.
void Swing(const s_SKE_Bones& bones, u32 top, const s_Quat& swing, s_Quat* turn, c_Vector3* joint) {
  const c_Vector3 pivot = joint[top];
  const s_Axes axes(swing);
  for (u32 i = top; i < bones.bone.size(); i++) {
    if (!IsBelow(bones, static_cast<i32>(i), top)) continue;
    joint[i] = pivot + axes.ToWorld(joint[i] - pivot);
    turn[i] = turn[i] * QUAT_Inverse(swing);
  }
}

// Turns the bone `top` until `end`, which hangs on it, is at that height or as near as it reaches.
void SwingTo(const s_SKE_Bones& bones, u32 top, u32 end, float height, s_Quat* turn, c_Vector3* joint) {
  const c_Vector3 limb = joint[end] - joint[top];
  c_Vector3 axis = limb.Cross({0, 0, 1});
  if (axis.Length2() < 1e-8f) return;  // upright: no way is better than another
  axis.Normalize();
  const auto slope = [&](float rise) { return std::asin(std::clamp(rise / limb.Length(), -1.0f, 1.0f)); };
  Swing(bones, top, TurnAbout(axis, slope(height - joint[top].z) - slope(limb.z)), turn, joint);
}

// A hand or a foot turns until neither fingers nor toes are in the ground.
void LiftTips(const s_SKE_Bones& bones, u32 wrist, float ground, s_Quat* turn, c_Vector3* joint) {
  constexpr float SKIN = 0.03f;
  for (u32 i = wrist + 1; i < bones.bone.size(); i++)
    if (joint[i].z < ground + SKIN && IsBelow(bones, static_cast<i32>(i), wrist))
      SwingTo(bones, wrist, i, ground + SKIN, turn, joint);
}

// How much the ground under trunk and arms rises to the east and to the north; legs lie on their own.
c_Vector3 FitSlope(const c_Vector3* joint, const float* ground, float base) {
  constexpr float STEEPEST = 0.8f;
  float xx = 0.001f, yy = 0.001f, xy = 0, xz = 0, yz = 0;  // a body whose joints are all in one place lies level
  for (const u32 i : FEELERS) {
    const float x = joint[i].x - joint[0].x, y = joint[i].y - joint[0].y, z = ground[i] - base;
    if (i >= SKE_L_THIGH || std::fabs(z) > 0.1f + STEEPEST * std::hypot(x, y)) continue;  // beyond an edge
    xx += x * x;
    yy += y * y;
    xy += x * y;
    xz += x * z;
    yz += y * z;
  }
  const float det = xx * yy - xy * xy;
  const c_Vector3 slope((xz * yy - yz * xy) / det, (yz * xx - xz * xy) / det, 0);
  return slope * std::min(1.0f, STEEPEST / std::max(slope.Length(), STEEPEST));
}

// The body rises until its trunk is out of the ground, what nothing holds of its limbs sinks, and all of it leans as
// the slope does: until then the ground is taken for level, but for what is uneven about it.
void FollowGround(const s_SKE_Ragdoll& r, const s_SKE_Bones& bones, float blend, s_Quat* turn, c_Vector3* joint) {
  constexpr float FLESH = 0.06f, STEP = 0.3f;
  const float base = FindGround(joint[0], joint[0].z - GetLyingHeight(r));
  float ground[SKE_MAX_BONES];
  for (const u32 i : FEELERS) ground[i] = FindGround({joint[i].x, joint[i].y, joint[0].z}, base);
  const c_Vector3 slope = FitSlope(joint, ground, base) * blend;
  for (const u32 i : FEELERS) ground[i] -= slope.Dot(joint[i] - joint[0]);
  const float shoulder = std::min(joint[SKE_L_UPPERARM].z, joint[SKE_R_UPPERARM].z);
  const float trunk = std::min(joint[SKE_SPINE1].z, shoulder) - ground[SKE_SPINE1];
  const float rise = std::max(0.0f, FLESH - std::min(trunk, joint[SKE_HEAD].z - ground[SKE_HEAD]));
  for (u32 i = 0; i < bones.bone.size(); i++)
    joint[i].z += rise + (r.lifted == SKE_SPINE1 && IsBelow(bones, static_cast<i32>(i), SKE_SPINE1) ? r.lift : 0);
  for (const u32 i : FEELERS) {
    if (i == SKE_SPINE1 || i == SKE_HEAD) continue;
    // Across stairs and furrows it lies on their edges.
    const float bed = std::max(ground[i], base + rise < ground[i] + STEP ? base + rise : ground[i]);
    const float lying = r.to.on_body >> i & 1 ? joint[i].z : std::min(bed + FLESH, joint[i].z);
    const float height = std::max(joint[i].z + (lying - joint[i].z) * blend, ground[i] + 0.05f);
    SwingTo(bones, static_cast<u32>(bones.bone[i].parent), i, height + (i == r.lifted ? r.lift : 0), turn, joint);
    if (i == SKE_L_HAND || i == SKE_R_HAND || i == SKE_L_FOOT || i == SKE_R_FOOT)
      LiftTips(bones, i, ground[i], turn, joint);
  }
  c_Vector3 axis = slope.Cross({0, 0, 1});
  axis.Normalize();
  if (slope.Length2() > 1e-6f) Swing(bones, 0, TurnAbout(axis, std::atan(slope.Length())), turn, joint);
}

// The knees of who stood give way as his hips sink, so that his feet stay on the ground.
void BendKnees(float sunk, float share, s_SKE_Pose* pose) {
  constexpr float LEG = 0.84f;
  const float bend = std::acos(std::clamp(1 - sunk / LEG, 0.0f, 1.0f)) * share;
  for (const u32 thigh : {SKE_L_THIGH, SKE_R_THIGH}) {
    pose->turn[thigh] = QUAT_FromEuler({-bend, 0, 0}) * pose->turn[thigh];
    pose->turn[thigh + 1] = QUAT_FromEuler({2 * bend, 0, 0}) * pose->turn[thigh + 1];
  }
}

void PlaceBodies(c_ske_skelet* skelet, const s_Quat* turn) {
  for (u32 i = 1; i < SKE_RAGDOLL_BODIES; i++) {
    if (BONES[i] >= skelet->bone_count) continue;
    c_POS* pos = skelet->sik->body[i]->pos;
    c_Matrix axes;
    QUAT_ToMatrix(turn[BONES[i]], &axes);
    axes.SetRow(3, skelet->world[BONES[i]].Row(3));
    axes.m[3][3] = 1;
    pos->world_matrix = axes;
    pos->flags = (pos->flags & ~POS_FLAG_DIRTY) | POS_FLAG_FROZEN;
  }
}

bool ReadSaved(const u8* data, u32 size, s_SKE_Ragdoll* r, c_Vector3* places, s_Quat* turns, c_Vector3* velocity) {
  s_ByteReader in(data, data ? size : 0);
  if (in.U32() != FORM) return false;
  r->heading = in.F32();
  r->blend = in.F32();
  const u32 lies = in.U32();
  r->kind = lies & 1;
  r->way = (lies & ~RESTS) >> 1;
  r->asleep = lies & RESTS;
  for (u32 i = 0; i < SKE_RAGDOLL_BODIES; i++) {
    places[i] = in.Vec3();
    s_Quat q{in.F32(), in.F32(), in.F32(), in.F32()};
    const float length2 = q.w * q.w + q.x * q.x + q.y * q.y + q.z * q.z;
    if (!IsFinite(places[i]) || !(places[i].Length2() < 1e12f) || !(length2 > 0.5f && length2 < 2)) return false;
    turns[i] = QUAT_Blend(q, q, 0);
  }
  if (in.Left()) *velocity = in.Vec3();  // older games have none
  return !in.failed && IsFinite(*velocity) && IsFinite(r->heading) && r->blend >= 0 && r->blend <= 1 &&
         r->way < SKE_LYING_WAYS;
}

}  // namespace

c_SIK_Interface::c_SIK_Interface() = default;
c_SIK_Interface::~c_SIK_Interface() = default;

void COM_SIK_Initialize() { g_running = true; }

void COM_SIK_Release() {
  while (!g_living.empty()) SKE_ReleaseSIK(g_living.back());
  g_running = false;
  g_last_kind = 0;
}

bool SKE_DieNow(c_ske_skelet* skelet, const c_Vector3* push) {
  if (!g_running || !skelet || !skelet->bones) return false;
  if (push && !IsFinite(*push)) push = nullptr;
  if (!skelet->sik) {
    if (!skelet->ready || skelet->bone_count < SKE_HUMAN_BONES) return false;
    c_Vector3 places[SKE_RAGDOLL_BODIES];
    for (u32 i = 0; i < SKE_RAGDOLL_BODIES; i++) places[i] = skelet->world[BONES[i]].Row(3);
    c_SIK_Interface* sik = Create(places);
    if (!sik) return false;
    s_Quat turn[SKE_MAX_BONES];
    for (u32 i = 0; i < skelet->bone_count; i++) turn[i] = SKE_GetBoneTurn(skelet->world[i]);
    TakePose(*skelet->bones, turn, sik->motion.get());
    sik->motion->way = ChooseWay();
    ChooseFall(skelet->world[SKE_PELVIS], push, sik->motion.get());
    Start(skelet, sik);
  }
  if (!push) return true;
  SKE_LoosenLimp(skelet);
  c_Vector3 at;
  skelet->sik->body[0]->pos->GetWorldPos(&at);
  skelet->sik->motion->calm = 0;
  const c_Vector3 impulse = *push * (FASTEST * MASS / std::max(push->Length(), FASTEST * MASS));
  COM_Tesmor_ApplyExternalImpulse(skelet->sik->body[0], &impulse, &at);
  return true;
}

void SKE_LiftLimb(c_ske_skelet* skelet, u32 bone, float height) {
  if (!skelet || !skelet->sik) return;
  s_SKE_Ragdoll& r = *skelet->sik->motion;
  r.posed &= r.lift == height;
  r.lifted = bone;
  r.lift = height;
}

void SKE_ReleaseSIK(c_ske_skelet* skelet) {
  if (!skelet) return;
  skelet->flags &= ~(SKE_PHYSICS | SKE_SETTLED);
  std::erase(g_living, skelet);
  if (skelet->sik) Destroy(skelet->sik);
  skelet->sik = nullptr;
}

bool SKE_SIK_IsMoving(c_ske_skelet* skelet) {
  if (!skelet || !skelet->sik) return false;
  Update(skelet->sik);  // also ends for a body that nobody sees
  return skelet->sik->motion->blend < 1 || !skelet->sik->motion->asleep;
}

void SKE_LoosenLimp(c_ske_skelet* skelet) {
  if (!skelet || !skelet->sik) return;
  skelet->flags &= ~SKE_SETTLED;
  COM_Tesmor_MakeItDynamic(skelet->sik->body[0]);
}

c_Vector3 SKE_RideLimp(c_ske_skelet* skelet, s_COL_Carrier* on, float* turn) {
  constexpr float TOUCHES = 0.05f;
  *turn = 0;
  if (!skelet || !skelet->sik) return {};
  s_NOD* const ball = skelet->sik->body[0];
  s_Tesmor_obj_state state;
  if (!COM_Tesmor_GetState(ball, &state)) return {};
  const c_Vector3 below(0, 0, -TOUCHES), before = state.pos;
  s_sphere body{state.pos + below, BALL_RADIUS};
  if (!COM_Tesmor_IsSleeping(ball)) {
    COL_RollOnSupport(on, &body);
    return {};
  }
  const e_COL_Lies lies = COL_LieOnSupport(on, &body, turn);
  if (lies == e_COL_Lies::still) return {};
  state.pos = body.center - below;
  skelet->sik->motion->heading += *turn;
  skelet->sik->motion->posed = false;
  COM_Tesmor_SetState(ball, &state, true);
  if (lies == e_COL_Lies::falls) SKE_LoosenLimp(skelet);
  return state.pos - before;
}

u32 SKE_SIK_Save(c_ske_skelet* skelet, u8* buf, u32 size) {
  if (!skelet || !skelet->sik || !buf || size < SAVED_SIZE) return 0;
  const s_SKE_Ragdoll& r = *skelet->sik->motion;
  s_ByteWriter out;
  out.U32(FORM);
  out.F32(r.heading);
  out.F32(r.blend);
  out.U32(r.kind | r.way << 1 | (r.asleep ? RESTS : 0));
  for (u32 i = 0; i < SKE_RAGDOLL_BODIES; i++) {
    c_Vector3 place = skelet->world[BONES[i]].Row(3);
    if (i == 0) skelet->sik->body[0]->pos->GetWorldPos(&place);
    const s_Quat q = SKE_GetBoneTurn(skelet->world[BONES[i]]);
    out.Vec3(place);
    out.F32(q.w);
    out.F32(q.x);
    out.F32(q.y);
    out.F32(q.z);
  }
  s_Tesmor_obj_state ball;
  COM_Tesmor_GetState(skelet->sik->body[0], &ball);
  out.Vec3(ball.lin_vel);
  memcpy(buf, out.bytes.data(), out.bytes.size());
  return static_cast<u32>(out.bytes.size());
}

bool SKE_SIK_Load(c_ske_skelet* skelet, const u8* data, u32 size) {
  if (!g_running || !skelet || !skelet->bones || skelet->bone_count < SKE_HUMAN_BONES) return false;
  s_SKE_Ragdoll saved;
  c_Vector3 places[SKE_RAGDOLL_BODIES];
  s_Quat turns[SKE_RAGDOLL_BODIES];
  c_Vector3 velocity;
  if (!ReadSaved(data, size, &saved, places, turns, &velocity)) return false;
  SKE_ReleaseSIK(skelet);
  c_SIK_Interface* sik = Create(places);
  if (!sik) return false;
  s_Quat all[SKE_MAX_BONES];
  for (u32 i = 0; i < skelet->bone_count; i++) {
    const u32* body = std::find(std::begin(BONES), std::end(BONES), i);
    all[i] = body != std::end(BONES) ? turns[body - BONES] : all[skelet->bones->bone[i].parent];
  }
  saved.blend = saved.blend < 1 ? 0 : 1;  // one that was falling goes on from where it was
  saved.to = SKE_Lie(saved.kind == RAG_ON_FACE, saved.way);
  saved.updated = clk::Now();
  TakePose(*skelet->bones, all, &saved);
  *sik->motion = saved;
  Start(skelet, sik);
  if (saved.asleep) {
    skelet->flags |= SKE_SETTLED;
    COM_Tesmor_MakeItStatic(sik->body[0]);
  } else if (s_Tesmor_obj_state ball; COM_Tesmor_GetState(sik->body[0], &ball)) {
    ball.lin_vel = velocity;
    COM_Tesmor_SetState(sik->body[0], &ball, true);
  }
  RAG_PoseSkeleton(skelet);
  skelet->ready = true;
  return true;
}

s_NOD* COM_SIK_GetIKObjectByIndex(c_SIK_Interface* sik, u32 index) {
  return sik && index < SKE_RAGDOLL_BODIES ? sik->body[index] : nullptr;
}

c_Vector3 SKE_GetWayOutOfWall(const c_Vector3& from, const c_Vector3& joint) {
  c_Vector3 line{joint.x - from.x, joint.y - from.y, std::max(joint.z - from.z, 0.0f)};  // never into the ground
  c_Vector3 beyond = line;
  beyond.Normalize();
  line += beyond * JOINT_FLESH;
  float t = 0;
  const c_cface* wall = nullptr;
  if (!COL_GetLineFirstCollision(&from, &line, &t, &wall) || !wall || std::fabs(wall->n.z) > 0.7f) return {};
  c_Vector3 away{wall->n.x, wall->n.y, 0};
  away.Normalize();
  return away * (away.Dot(line) * (t - 1));
}

bool RAG_PoseSkeleton(c_ske_skelet* skelet) {
  if (!skelet->sik) return false;
  const float dt = Update(skelet->sik);
  s_SKE_Ragdoll* r = skelet->sik->motion.get();
  c_Vector3 ball;
  skelet->sik->body[0]->pos->GetWorldPos(&ball);
  if (r->posed && ball.Dist2(r->posed_at) < 1e-6f) return true;
  const s_SKE_Bones& bones = *skelet->bones;
  const float blend = r->blend * r->blend * (3 - 2 * r->blend);
  s_SKE_Pose pose;
  for (u32 i = 0; i < skelet->bone_count; i++) pose.turn[i] = QUAT_Blend(r->from.turn[i], r->to.pose.turn[i], blend);
  if (r->hips != 0) BendKnees(r->hips - ball.z, 1 - blend, &pose);
  s_Quat turn[SKE_MAX_BONES];
  c_Vector3 joint[SKE_MAX_BONES];
  SKE_TurnBones(bones, pose, QUAT_Blend(r->from_place, GetLyingPlace(*r), blend), nullptr, turn, joint);
  const c_Vector3 pelvis = ball - c_Vector3(0, 0, (BALL_RADIUS - GetLyingHeight(*r)) * blend);
  for (u32 i = 0; i < skelet->bone_count; i++) joint[i] += pelvis;
  FollowGround(*r, bones, blend, turn, joint);
  const bool rests = r->blend >= 1 && r->asleep;
  const c_Vector3 slide = rests ? c_Vector3{} : KeepOutOfWalls(skelet->sik, ball, joint, dt);
  for (u32 i = 0; i < skelet->bone_count; i++) joint[i] += slide;
  for (u32 i = 0; i < skelet->bone_count; i++) SKE_StoreBone(turn[i], joint[i], &skelet->world[i]);
  PlaceBodies(skelet, turn);
  r->posed = rests;
  r->posed_at = ball;
  return true;
}

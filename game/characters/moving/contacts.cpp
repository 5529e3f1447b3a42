// What a body does to others and what they do to it: pushes, movable objects, hard ground, corpses.
#include <algorithm>
#include <utility>

#include "base/numbers.h"
#include "engine/physics/bodies.h"
#include "engine/physics/character_move.h"
#include "engine/physics/level_faces.h"
#include "engine/physics/prone_body.h"
#include "engine/physics/pushing.h"
#include "engine/render/sectors.h"
#include "engine/scene/node.h"
#include "game/ai/agent.h"
#include "game/characters/damage/hit.h"
#include "game/characters/moving/aside.h"
#include "game/characters/player.h"
#include "game/characters/speech/generated_speech.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/level/physics/doors.h"
#include "game/level/physics/physics_objects.h"
#include "game/level/physics/tesmor.h"
#include "game/players/referee.h"
#include "game/players/who_plays.h"
#include "game/weapons/vehicles/vehicle.h"

namespace {
constexpr float ROOM = 0.8f;  // between two characters
constexpr u32 SPEECH_FALLS = 7;
constexpr float SCREAM_SPEED = -20, DEADLY_SPEED = -50, DEADLY_DAMAGE = 9999999;

template <class T, size_t N>
void RemoveAt(T (&list)[N], u32* count, u32 index) {
  list[index] = list[--*count];
  list[*count] = {};
}
}  // namespace

// ---- the dead and the unconscious ----

void c_GM_player::SettlePhysicsSkeleton() {
  c_ske_skelet* const skelet = model.skel ? model.skel->skelet : nullptr;
  if (!skelet || !(skelet->flags & SKE_PHYSICS) || !skelet->sik) return;
  const bool shown = !walkers.seen || COM_SPO_ItemIsVisible(walkers.seen);
  for (s_NOD* body : skelet->sik->body)
    body->flags = shown ? body->flags & ~NF_NOT_RENDERED : body->flags | NF_NOT_RENDERED;
  if (skelet->flags & (SKE_NEVER_SETTLE | SKE_SETTLED) || !COM_Tesmor_IsSleeping(skelet->sik->body[0])) return;
  skelet->flags |= SKE_SETTLED;
  for (s_NOD* body : skelet->sik->body) {
    COM_Tesmor_MakeItStatic(body);
    COM_Tesmor_DelConstraint(body);
  }
  // A server that shows nothing has limp bodies only where one can't lie flat: each machine's would roll elsewhere.
  const bool has_ridden = std::exchange(footing.carrier.seen, 0);
  if ((has_ridden || GNT_game.dedicated) && GetPhase() == e_GM_pl_phase::dead) GNT_LayThere(*this);
}

// ---- other characters ----

bool GM_PL_IsAtEdge(const c_Vector3& at, c_Vector3 side, float within) {
  constexpr float DROP = 1.5f;
  side.Normalize();
  const s_sphere foot{at + side * within + c_Vector3(0, 0, 0.5f), 0.2f};
  const c_Vector3 down{0, 0, -DROP};
  float way = 0;
  COL_MoveSphere(&foot, &down, &way, nullptr);
  return way >= 1;
}

// In frames of next to no time, while a saved game waits for its picture, pushes would add up and hurl people away.
void c_GM_player::PushApart(const c_Vector3& from, const c_Vector3& dir, float dt) {
  constexpr float MOST_PUSHES = 60;  // a second
  c_GM_player* const other = GNT_players->FindNearestPlayer(from, this);
  const float length2 = dir.x * dir.x + dir.y * dir.y;
  if (!other || !(length2 > 0)) return;
  c_Vector3 side{dir.y, -dir.x, 0};
  if (side.Dot(other->pos - from) < 0) side *= -1;
  side.Normalize();
  const c_Vector3 nearest = from + dir * ((other->pos - from).Dot(dir) / dir.Length2());
  const float distance = nearest.Dist(other->pos);
  if (distance >= ROOM) return;
  if (ai && !ai->IsScriptMode() && IsEnemy(other)) ai->OnBumped(other, nearest);
  const float strength = std::sqrt((ROOM - distance) * 1.25f) * std::min(MOST_PUSHES * dt, 1.0f);
  other->ReceivePush(this, nearest, side * strength);
}

// The speed of one who leaps, rides or lies moves nobody: pushes would only add up in it, and who rides would shoot
// like one who runs.
static bool GivesWay(const c_GM_player& who) { return who.IsFreeToMove() && who.stance.now < PL_PRONE; }

void c_GM_player::ReceivePush(c_GM_player* pusher, const c_Vector3& point, const c_Vector3& push) {
  if (!ai || ai->IsScriptMode()) return;
  ai->OnBumped(pusher, point);
  if (pusher->ai) {
    const float waited = contacts.push_pause;
    if (waited < 0.4f) return;
    contacts.push_pause = waited > 2 ? 0.01f : 0.4f;
    if (waited > 2) return;
  }
  constexpr float A_STEP = 0.8f;
  if (GivesWay(*this) && !GM_PL_IsAtEdge(pos, push, A_STEP)) vel += push;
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
    if (GivesWay(*this)) vel += push * std::clamp(1 - Ratio(vel.Dot(push), push.Length2(), 1), 0.0f, 1.0f);
    contacts.pushes[i] = contacts.pushes[--contacts.push_count];
  }
}

void c_GM_pl_contacts::TickBlocked(const c_GM_pl_ai& ai, float dt, u32 blocked) {
  if (!blocked) {
    through_time = std::max(through_time - dt, 0.0f);
    blocked_time = std::max(blocked_time - dt * 0.1f, 0.0f);
  } else if (through_time == 0) {
    // Two who meet in a doorway both have its corner right before them, and only the end of their ways far off.
    c_Vector3 next, end;
    if (ai.move.GetDirToTarget(&next) && ai.move.GetTarget(&end) &&
        std::max(next.Length2(), end.Dist2(ai.player->pos)) > 0.64f)
      blocked_time += dt;
    if (blocked_time <= 0.5f) return;
    blocked_time = 0;
    through_time = 1;
  }
}

// He gets through comrades who have stood in his way for a moment: on stairs or in a doorway they would shut him in.
void c_GM_pl_contacts::TickHeldUp(const c_GM_player& human, float dt, bool touched) {
  constexpr float PATIENCE = 0.5f, NEAR = 1;
  if (!touched && blocked_time == 0 && through_time == 0) return;
  c_GM_player* near[8];  // those who live
  const s_sphere around{human.pos, NEAR};
  const u32 count = GNT_players->GetPlayersInSphere(near, std::size(near), GNT_F_IN_PLAY, &around);
  if (std::none_of(near, near + count, GM_PL_IsComradeOf(human))) {
    blocked_time = through_time = 0;
  } else if (!(human.state_flags & PL_MOVING)) {
    blocked_time = 0;
    through_time = touched ? std::max(through_time - dt, 0.0f) : 0;  // in which he parts from whom he has stopped in
  } else if (touched && (blocked_time += dt) > PATIENCE) {
    through_time = 1;
  }
}

// An AI gets through all that it can't push aside, the player through comrades, while he walks.
c_GM_pl_contacts::e_LetsThrough c_GM_pl_contacts::WhoLetsThrough(const c_GM_player& him) const {
  if (through_time == 0) return NOBODY;
  if (him.ai) return ALL;
  return him.state_flags & PL_MOVING ? COMRADES : NOBODY;
}

void s_GM_pl_hits::MergeHeavyPush(c_GM_player* responsible) {
  blows.part = touch.part;
  blows.damage += touch.damage;
  blows.force += touch.force;
  blows.dir += touch.dir;
  blows.dir.Normalize();
  if (responsible) blows.attacker = responsible;
}

// ---- movable objects ----

void c_GM_pl_contacts::AddTouchedNode(s_NOD* node) {
  auto& [list, count] = synchronised;
  if (count < std::size(list) && std::find(list, list + count, node) == list + count) list[count++] = node;
}

// What somebody keeps running into lets him through for a while.
void c_GM_pl_contacts::TickTouched(float dt, const s_COL_past_info& contacts) {
  for (u32 i = 0; i < contacts.count; i++) {
    s_NOD* const nod = contacts.c[i].nod;
    if (!nod || !nod->phs || !(nod->phs->mass > 0)) continue;
    auto* const end = touched + touched_count;
    auto* const known = std::find_if(touched, end, [&](const auto& o) { return o.nod == nod; });
    if (known != end)
      known->touched = true;
    else if (touched_count < std::size(touched))
      touched[touched_count++] = {nod, 2, 3, true};
  }
  for (u32 i = 0; i < touched_count;) {
    auto& object = touched[i];
    bool gone;
    if (object.touched) {
      object.touched = false;
      object.forget = 3;
      gone = (object.hold -= dt) < 0;
      if (gone) GAM_phs_objects.AddSleeper(object.nod);
    } else {
      gone = (object.forget -= dt) <= 0;
    }
    if (gone)
      RemoveAt(touched, &touched_count, i);
    else
      i++;
  }
}

static void PushObject(s_NOD* nod, const c_Vector3& impact, const c_Vector3& at) {
  if (GNT_game.IsMpClient()) {
    const c_GNT_TesmorObj* const object = GNT_tesmor.FindByNod(nod);
    if (object) GNT_SendToServer(CLN_TESMOR_PL_IMPULSE, s_MSG_Impulse{object->id, impact, at});
    return;
  }
  const c_Vector3 impulse = impact * (4 * nod->phs->mass);
  COM_Tesmor_ApplyExternalImpulse(nod, &impulse, &at);
}

static c_Vector3 AtMost(float length, const c_Vector3& v) { return v * std::min(Ratio(length, v.Length(), 1), 1.0f); }

// Pushed beside its middle a thing turns, and he slips past it. His arms keep it straight, as far as they reach.
static c_Vector3 HoldStraight(s_NOD* nod, const c_Vector3& touched) {
  constexpr float ARM = 0.7f;
  s_Tesmor_obj_state state;
  COM_Tesmor_GetState(nod, &state);
  return touched + AtMost(ARM, state.pos - touched);
}

void c_GM_pl_contacts::TickPushed(float dt, const s_COL_past_info& contacts, bool human) {
  constexpr float NEAR2 = 0.25f, LONG_ENOUGH = 0.4f;
  const auto* const end = contacts.c + contacts.count;
  for (u32 i = 0; i < pushed_count;) {
    auto& object = pushed[i];
    const auto* const contact = std::find_if(contacts.c, end, [&](const auto& c) { return c.nod == object.nod; });
    bool gone = false;
    if (contact == end || contact->pos.Dist2(object.pos) > NEAR2) {
      gone = (object.time -= dt) < 0;
    } else {
      // Whoever leans on a thing is stopped in each frame by the little speed that he has gained since the last one. It
      // is the sum that moves a light one, at any frame rate. Soldiers walk round it.
      const float most = COL_GetMostImpact(0);
      const bool leans = human && COL_GetMostImpact(object.nod->phs->mass) == most;
      object.impact = leans ? AtMost(most, object.impact + contact->impact) : contact->impact;
      gone = (object.time += dt) > LONG_ENOUGH;
      if (gone) PushObject(object.nod, object.impact, leans ? HoldStraight(object.nod, contact->pos) : contact->pos);
    }
    if (gone)
      RemoveAt(pushed, &pushed_count, i);
    else
      i++;
  }
  for (const auto* contact = contacts.c; contact != end; contact++) {
    s_Tesmor_obj_state state;
    const auto* const last = pushed + pushed_count;
    if (!contact->nod || pushed_count == std::size(pushed) ||
        std::any_of<const s_Pushed*>(pushed, last, [&](const auto& o) { return o.nod == contact->nod; }))
      continue;
    if (contact->nod->phs && COM_Tesmor_GetState(contact->nod, &state) && state.flags & TM_PUSHABLE)
      pushed[pushed_count++] = {contact->nod, dt, contact->pos, contact->impact};
  }
}

// Nobody can push a wreck away, and the door before which it lies may be the only one.
static s_COL_past_info WrecksAtDoors(const s_COL_past_info& met, const c_Vector3& at) {
  s_COL_past_info wrecks;
  const auto is_beside = [&](const c_GNT_Door& door) {
    return door.nod && door.sphere.center.Dist2(at) < door.sphere.radius * door.sphere.radius;
  };
  if (!met.count || std::ranges::none_of(GNT_doors.doors, is_beside)) return wrecks;
  for (u32 i = 0; i < met.count; i++)
    for (u32 k = 0; const c_GM_vehicle* const vehicle = GM_vehicles.Get(k); k++)
      if (vehicle->destroyed && vehicle->root && met.c[i].nod && vehicle->root->dstr == met.c[i].nod)
        wrecks.c[wrecks.count++] = met.c[i];
  return wrecks;
}

void c_GM_player::HandlePhysicsContacts(float dt, const s_COL_past_info& met) {
  contacts.TickTouched(dt, ai ? met : WrecksAtDoors(met, pos));
  if (ai)
    contacts.TickBlocked(*ai, dt, met.blocked);
  else
    contacts.TickHeldUp(*this, dt, met.touch_char);
  // Who jumps onto a thing must not shove it away below him.
  if (ai || state_flags & PL_ON_GROUND) contacts.TickPushed(dt, met, !ai);
}

// ---- falling ----

bool c_GM_player::CheckFatalFall() {
  c_Vector3 velocity = vel;
  if (lying.body) COM_SNEAK2_GetVelocity(lying.body, 0, &velocity);
  if (velocity.z >= DEADLY_SPEED) {
    state_flags &= ~u32{PL_FALLEN};  // whom nothing can kill goes on
    if (velocity.z < SCREAM_SPEED) GM_GenSpeech.Play(SPEECH_FALLS, this);
    return false;
  }
  if (state_flags & PL_FALLEN) return true;
  state_flags |= PL_FALLEN;
  if (GNT_game.IsMpClient())
    GNT_SendToServer(CLN_DAMAGEBYDROPSPEED, s_MSG_Player{static_cast<u16>(GetNetID())});
  else
    Kill(this, 0, DEADLY_DAMAGE);
  return true;
}

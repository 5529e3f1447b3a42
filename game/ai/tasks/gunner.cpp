// Mounted guns and seats: when to take a gun and when to leave it, and aiming from either.
#include <utility>

#include "base/placement.h"
#include "engine/scene/node.h"
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/ai/navigation/way_queries.h"
#include "game/characters/player.h"
#include "game/players/objects.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/seat.h"

// Decides when a character takes or leaves a mounted gun, and aims the gun or seat that he has.
// _DoTick_MwpSearch passes a useful gun to the errand, and _DoTick_OnMwp later puts a milder form
// of the same question, CanMwpCoverEnemies, to decide whether he stays. DoTick does the aiming: a
// scripted order goes to FollowOrder, which sets `fire`; otherwise PickTarget chooses `target` and
// Aim follows it. The tests for a hit join the limits of gun or seat with the free line of
// IsShotFree.
static bool IsShotFree(const c_GM_pl_ai& ai, const c_Vector3& from, const c_Vector3& to, const c_GM_player* target) {
  return AI_IsLineFree(from, to) && ai.aim_point.IsFireLineFree(from, to - from, target);
}

// ---- taking and leaving a gun ----

bool s_GM_pl_ai_vehicle::CanMwpCoverEnemies(c_GM_mwp* gun, float max_way, bool need_target) const {
  c_GM_player* const player = owner->player;
  const c_GM_pl_ai_situation& situation = owner->situation;
  const s_GM_pl_ai_maintask& task = owner->main_task;
  c_Vector3 entry, muzzle;
  float heading = 0;
  if (!gun->GetEntryPoint(&entry, &heading)) return false;
  // During a main task the gun's entry has to lie in the task's area. A task without an area rules
  // out any gun.
  if (task.id && !(task.area && task.area->IsInside(entry))) return false;
  // A `max_way` of 0 skips the way, for a character who is already at the gun.
  if (max_way > 0 && !GM_AIGA_GetWayLength(player->pos, entry, max_way, nullptr, player, false)) return false;
  const auto can_hit = [&](const s_GM_pl_ai_knownenemy& enemy) {
    return gun->AimAt(enemy.pos, &muzzle) && IsShotFree(*owner, muzzle, enemy.pos, enemy.player);
  };
  // With nobody known this refuses too. Who looks for a gun needs somebody to hit; who has one may
  // wait at it.
  if (need_target && std::ranges::none_of(situation.known, can_hit)) return false;

  c_Vector3 eye, forward, up;
  gun->GetCameraAndAim(player, &eye, &forward, &up, false);
  // An enemy flanks the gun when it can't be turned to him although nothing blocks the line
  // between him and the gunner's eye.
  const auto flanks = [&](const auto& enemy) {
    return !gun->AimAt(enemy.pos, &muzzle) && AI_IsLineFree(eye, enemy.pos);
  };
  // One flanking enemy, known or suspected, is enough to refuse. Two empty lists give true.
  return std::ranges::none_of(situation.known, flanks) && std::ranges::none_of(situation.suspects, flanks);
}

void s_GM_pl_ai_vehicle::_DoTick_MwpSearch(float dt) {
  const c_GM_player& player = *owner->player;
  const float range = owner->props.mwpRange;
  // GiveUpGun sets 10 s. They make _DoTick_OnMwp leave the gun and then run down here, so he
  // doesn't take it back at once.
  if (leave_timer > 0) {
    leave_timer -= dt;
    return;
  }
  if (range <= 0 || (gun_timer -= dt) >= 0) return;
  // Set before the tests below, so a look that finds nothing also waits about 5 s.
  gun_timer = AI_About(5, 1);
  if (!player.IsFreeToMove() || (!owner->situation.known.count && !owner->situation.CountAlarms())) return;
  c_GM_mwp* guns[8];
  for (c_GM_mwp* const gun : std::span(guns, GM_mwps.FindNear({player.pos, range}, guns, std::size(guns), true))) {
    if (gun->GetUser() || gun->death_time > 0 || owner->errand.IsMwpClaimed(gun)) continue;
    // FindNear goes by the range around him, while the way there may bend: with a range of 20 he
    // accepts up to 40 on foot.
    if (!CanMwpCoverEnemies(gun, 2 * range, true)) continue;
    // _DoTick_OnMwp counts the same timer down, so he has some time at the gun before he doubts
    // its use.
    gun_timer = 3;
    return owner->errand.SpecTask_EnterMwp(gun);
  }
}

static void MoveAwayFromMwp(c_GM_pl_ai* ai, const c_GM_mwp& gun) {
  s_GM_pl_ai_coverreq request;
  request.centre = ai->player->pos;
  request.radius = 8;
  if (!ai->spots.FindHideoutBestCover(&request, true)) return;
  s_SC_P_AI_WatchShoot order{.flags = AI_ORDER_KEEP_STANCE, .point = ai->player->pos, .time = 2};
  if (gun.nod && gun.nod->pos) gun.nod->pos->GetWorldPos(&order.point);
  // Eight metres along the gun's aim: while he goes to cover he watches the side that the gun was
  // covering.
  order.point += gun.GetAimDir() * 8;
  ai->MoveTo("_DoTick_CheckMwpLeave_MoveAway", request.spot,
             {.hideout = request.hideout, .on_arm = request.corner_param, .careful = true});
  ai->SetWatchShoot(&order);
}

bool s_GM_pl_ai_vehicle::_DoTick_OnMwp(float dt) {
  // Fetched before UnlinkMwp, since MoveAwayFromMwp still needs the gun afterwards.
  c_GM_mwp* const gun = owner->player->link.gun;
  if (owner->props.mwpRange <= 0) return true;  // a script has put it there
  const bool asked = leave_timer > 0;
  if (!asked) {
    if ((gun_timer -= dt) >= 0) return true;
    gun_timer = AI_About(2.5f, 0.5f);
    // No target is needed to stay. He goes when somebody flanks the gun or when a main task wants
    // him in an area without it.
    if (CanMwpCoverEnemies(gun, 0, false)) return true;
  }
  owner->player->link.UnlinkMwp(true);
  // The exchange uses up the request, so he moves aside once for each time he was asked.
  if (asked && std::exchange(move_away, 0)) MoveAwayFromMwp(owner, *gun);
  return false;
}

// ---- aiming ----

// Null in a seat without one.
static c_GM_mwp* GunOf(const s_GM_pl_link& link) { return link.GetSeat() ? link.GetSeat()->gun : link.gun; }

// The enemy himself, or for a moment the place where he was last seen.
template <class Test>
static bool FindPointToHit(const c_GM_pl_ai& ai, const s_GM_pl_ai_knownenemy& enemy, c_Vector3* point, Test can_hit) {
  constexpr u32 FRESH_PASSES = 4;
  c_Vector3 chest;
  enemy.player->GetSightPos(&chest);
  // The chest as it is now goes first; `point` is left alone when neither place can be hit.
  if (can_hit(chest)) {
    *point = chest;
    return true;
  }
  // With a stamp of 10 the last seen place still serves at pass 13 and no longer at pass 14.
  if (ai.situation.pass_count >= enemy.stamp + FRESH_PASSES || !can_hit(enemy.pos)) return false;
  *point = enemy.pos;
  return true;
}

bool s_GM_pl_ai_vehicle::CanGunHitPoint(c_GM_mwp* gun, const c_Vector3& point, const c_GM_player* excluded) const {
  c_Vector3 muzzle;
  // AimAt comes first because it fills in the muzzle from which the line is tested.
  return gun->AimAt(point, &muzzle) && IsShotFree(*owner, muzzle, point, excluded);
}

bool s_GM_pl_ai_vehicle::CanGunHit(c_GM_mwp* gun, const s_GM_pl_ai_knownenemy& enemy, c_Vector3* point) const {
  return FindPointToHit(*owner, enemy, point,
                        [&](const c_Vector3& at) { return CanGunHitPoint(gun, at, enemy.player); });
}

bool s_GM_pl_ai_vehicle::CanSeatHit(const s_GM_veh_seat* seat, const c_Matrix* frame,
                                    const s_GM_pl_ai_knownenemy& enemy, c_Vector3* point) const {
  return FindPointToHit(*owner, enemy, point, [&](const c_Vector3& at) {
    c_Vector3 from;
    return seat->GetAimAngles(frame, at, &from, nullptr, nullptr) && IsShotFree(*owner, from, at, enemy.player);
  });
}

template <class Test>
static c_GM_player* FindNearestInSight(const c_GM_pl_ai& ai, const c_Vector3& from, Test can_hit) {
  const float range = ai.situation.GetSightRange();
  // The first who passes is taken, so he is the nearest only while `known` is kept in order of
  // distance.
  for (const s_GM_pl_ai_knownenemy& enemy : ai.situation.known)
    if (enemy.pos.Dist(from) < range && can_hit(enemy)) return enemy.player;
  return nullptr;
}

c_GM_player* s_GM_pl_ai_vehicle::PickGunTarget(c_GM_mwp* gun, c_Vector3* point) const {
  return FindNearestInSight(*owner, gun->GetMuzzlePos(),
                            [&](const auto& enemy) { return CanGunHit(gun, enemy, point); });
}

c_GM_player* s_GM_pl_ai_vehicle::PickSeatTarget(c_Vector3* point) const {
  const s_GM_veh_seat* const seat = owner->player->link.GetSeat();
  if (!owner->situation.known.count || !seat || !seat->CanShoot()) return nullptr;
  c_Matrix frame;
  // Taken once here and reused for all the enemies that are tested.
  seat->GetFrame(&frame);
  c_Vector3 from = owner->GetEye();
  if (const s_NOD* const nod = seat->GetAimNod(); nod && nod->pos) nod->pos->GetWorldPos(&from);
  return FindNearestInSight(*owner, from, [&](const auto& enemy) { return CanSeatHit(seat, &frame, enemy, point); });
}

c_GM_player* s_GM_pl_ai_vehicle::PickTarget() {
  const s_GM_pl_link& link = owner->player->link;
  // Who is still climbing in or out gets no target.
  if (link.GetSeat() && link.state != PL_SEAT_SEATED) return nullptr;
  c_GM_mwp* const gun = GunOf(link);
  return gun ? PickGunTarget(gun, &aim_pos) : PickSeatTarget(&aim_pos);
}

void s_GM_pl_ai_vehicle::FollowOrder(float dt) {
  const s_SC_P_AI_WatchShoot& order = owner->watch_shoot;
  const s_GM_veh_seat* const seat = owner->player->link.GetSeat();
  c_GM_mwp* const gun = GunOf(owner->player->link);
  const c_GM_player* const ordered = GM_CharacterInPlay(order.player);
  target = nullptr;  // or the trigger would stay down whatever the order says
  // The order names somebody who is not in play: he doesn't aim at the order's point instead.
  if (order.player && !ordered) return;
  c_Vector3 point = order.point, from;
  if (ordered) ordered->GetSightPos(&point);
  // No gun means that there is a seat here, because DoTick returns when there is neither.
  if (!gun) {
    fire = seat->GetAimAngles(nullptr, point, &from, &wish_yaw, &wish_pitch) && order.flags & AI_ORDER_SHOOT &&
           seat->CanShoot() && IsShotFree(*owner, from, point, ordered);
    look_yaw = wish_yaw;  // a script may repeat the order
    return;
  }
  const s_GM_pl_ai_knownenemy* const known = owner->situation.FindEntry(ordered);
  // For a known enemy CanGunHit also moves `point` to where he can be hit; anybody else is judged
  // by the one point.
  if (known ? !CanGunHit(gun, *known, &point) : !CanGunHitPoint(gun, point)) return;
  // The trigger waits until the gun has finished turning.
  fire = gun->TurnToTarget(&point, dt, nullptr, false) == MWP_TURN_DONE && order.flags & AI_ORDER_SHOOT;
}

// False: the target is lost.
bool s_GM_pl_ai_vehicle::Aim(float dt) {
  const s_GM_pl_link& link = owner->player->link;
  const s_GM_pl_ai_knownenemy* const known = owner->situation.FindEntry(target);
  c_GM_mwp* const gun = GunOf(link);
  // This also renews `aim_pos`, so the aim follows an enemy who moves between two picks.
  if (!known || !(gun ? CanGunHit(gun, *known, &aim_pos) : CanSeatHit(link.GetSeat(), nullptr, *known, &aim_pos)))
    return false;
  // The offset is added after the test for a hit, so it doesn't decide whether the target is lost.
  const c_Vector3 point = aim_pos + owner->aim_point.GetOffset();
  if (!gun) return link.GetSeat()->GetAimAngles(nullptr, point, nullptr, &wish_yaw, &wish_pitch);
  gun->TurnToTarget(&point, dt, nullptr, false);
  return true;
}

// From a seat he sees only where he looks: at what he has half seen, else now ahead, now aside.
void s_GM_pl_ai_vehicle::LookAround() {
  const s_GM_veh_seat* const seat = owner->player->link.GetSeat();
  if (!seat || seat->gun) return;
  const auto& glimpses = owner->situation.glimpses;
  const auto* const seen = std::ranges::max_element(glimpses, {}, &s_GM_pl_ai_glimpse::level);
  // Without glimpses max_element returns the end, which must not be read.
  if (seen != glimpses.end() && seat->GetAimAngles(nullptr, seen->pos, nullptr, &wish_yaw, &wish_pitch))
    return void(look_yaw = wish_yaw);
  wish_pitch = 0;
  // Called once per pick without a target, so about every 1.4 s the view changes between straight
  // ahead and some angle within the seat's limits.
  look_yaw = look_yaw == 0 ? AI_Between(seat->yaw_min, seat->yaw_max) : 0;
}

// Behind a vehicle's gun he sees only where it points: he turns it to the nearest whom he hears and it reaches.
static void TurnToNoise(const c_GM_pl_ai& ai, float dt) {
  const s_GM_pl_link& link = ai.player->link;
  const s_GM_veh_seat* const seat = link.state == PL_SEAT_SEATED ? link.GetSeat() : nullptr;
  if (!seat || !seat->gun) return;
  for (const s_GM_pl_ai_suspect& heard : ai.situation.suspects)
    if (seat->gun->TurnToTarget(&heard.pos, dt, nullptr, false) != MWP_TURN_REFUSED) return;
}

void s_GM_pl_ai_vehicle::DoTick(float dt) {
  const s_GM_pl_link& link = owner->player->link;
  // Cleared on each tick: an order that has run out or can't be met lets go of the trigger.
  fire = 0;
  if (!link.gun && !link.GetSeat()) return;
  if (owner->watch_shoot.time > 0) return FollowOrder(dt);

  const bool picks = (repick_timer -= dt) < 0;
  if (picks) {
    target = PickTarget();
    if (!target) LookAround();
    repick_timer = AI_About(1.4f, 0.3f);
  }
  // A new pick gets its aim offset at once; afterwards it is renewed about every 0.3 s.
  if (picks || (target && (aim_timer -= dt) < 0)) {
    owner->aim_point.SetDistance(aim_pos.Dist(owner->player->pos), target);
    aim_timer = AI_About(0.3f, 0.1f);
  }
  // Once lost, the target stays null until the next pick.
  if (target && !Aim(dt)) target = nullptr;
  if (!target) TurnToNoise(*owner, dt);
  if (target) look_yaw = wish_yaw;  // there the enemy may show again
  const float most = 2 * dt;        // who looks around takes his time
  // At most 2 radians a second: a tick of 0.05 s turns the view by no more than 0.1. With a target
  // both angles are equal and nothing is added.
  wish_yaw += std::clamp(look_yaw - wish_yaw, -most, most);
}

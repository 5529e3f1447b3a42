// The eyes. Looking is costly: characters queue for it, and look into the distance only now and then.
#include <utility>

#include "engine/core/angles.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/lighting.h"
#include "engine/render/scene_draw.h"
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/ai/level_services.h"
#include "game/characters/player.h"
#include "game/core/view.h"
#include "game/players/objects.h"
#include "game/players/who_plays.h"
#include "game/weapons/vehicles/vehicle.h"

// Gives a character its sight: it spots enemies bit by bit, refreshes the known ones and lets old
// knowledge fade. DoTick_Sight gathers time until a pass is due, then waits for a ticket of the
// shared queue GM_ai_tickets.sight. MakePass shares the time out by distance, SeeKnownEnemy picks
// the enemies inside the view cone, and LookAt turns visibility into a refreshed entry or a
// growing glimpse. Upkeep must follow the look, since it judges glimpses by the stamp of the
// current pass and resets pass_elapsed.
bool AI_IsUnnoticeable(const c_GM_player& character) {
  return character.ai && character.ai->props.flags & AI_PROP_UNNOTICEABLE;
}

static bool IsAlive(const c_GM_player* character) { return character->GetPhase() == e_GM_pl_phase::alive; }
static bool IsDead(const c_GM_player* character) { return character->GetPhase() == e_GM_pl_phase::dead; }

float c_GM_pl_ai_situation::GetSightRange() const {
  s_COM_SceneLightFog fog;
  COM_REN_GetSceneLightFog(&fog);
  // The nearest of three limits wins. Fog counts at 85% of its depth: from 20 to 100 it ends sight
  // at 88.
  return std::min(
      {fog.on ? std::lerp(fog.start, fog.end, 0.85f) : FLT_MAX, GAM_GetViewLimit(), owner->props.sightRange});
}

float c_GM_pl_ai_situation::GetViewCone(float distance, float* sharpness, float* factor) const {
  const s_SC_P_AI_props& props = owner->props;
  // Three support points make two segments, and `far` picks the second one. Below the first point
  // t stays 0, and past the last it stays 1, so the end values hold outside the table.
  const bool far = distance >= props.viewCone[1].distance;
  const s_SC_AI_ViewCone &a = props.viewCone[far], &b = props.viewCone[far + 1];
  const float span_inverse = far ? props.viewConeSpan2Inv : props.viewConeSpan1Inv;
  const float t = distance >= b.distance ? 1 : std::max((distance - a.distance) * span_inverse, 0.0f);
  if (sharpness) *sharpness = std::lerp(a.sharpness, b.sharpness, t);
  if (factor) *factor = std::lerp(a.factor, b.factor, t);
  return std::lerp(a.angle, b.angle, t);
}

bool c_GM_pl_ai_situation::CanSeePlayer(c_GNT_player* other, float range, bool view_cone) const {
  const c_GM_player* const target = GM_CharacterOf(other);
  if (!target) return false;
  c_Vector3 eye, angles;
  owner->player->GetWorldViewPos(&eye, &angles);
  t_GM_AiTable<c_Vector3, 6> points;
  for (const u32 bone : {0, 5, 8, 20, 32, 36}) {
    c_Vector3 point;
    // Range is checked per bone, so a target partly out of range can still be seen by the bones
    // that are near enough.
    if (target->GetWorldBonePos(bone, &point) && eye.Dist(point) < range) points.Add(point);
  }
  if (!points.count) return false;
  const c_Vector3 way = points[0] - eye;
  // The cone is tested against the first bone that passed the range check, not against each one.
  // GetViewCone gives the full angle, hence the half to either side.
  if (view_cone && std::fabs(COM_hlp_GetAnglesDiff(angles.z, AI_Heading(way))) > GetViewCone(way.Length()) / 2)
    return false;
  return COM_COL_IsAnyVisible(&eye, points.items, points.count);
}

// ---- when it looks ----

// Characters near the player's camera look around more often: there it shows.
float c_GM_pl_ai_situation::GetPassRate() const {
  if (GAM_GetViewLimit() == FLT_MAX) return 3;
  c_Vector3 head = owner->player->pos;
  owner->player->GetWorldHeadPos(&head);
  const float distance = head.Dist(REN_Get_REN_camera()->pos);
  return distance > 60 ? 1 : distance > 30 ? 1.5f : 3;
}

void c_GM_pl_ai_situation::DoTick_Sight(float dt) {
  pass_elapsed += dt;
  if (owner->props.flags & AI_PROP_NO_SIGHT) {
    // Upkeep sets pass_elapsed back to 0, which makes this branch run about once a second.
    if (pass_elapsed >= 1) {  // the blind forget too
      pass_count++;
      Upkeep();
    }
  } else if (!pass_ticket) {
    // A ticket of 0 means not queued. While it waits, pass_need stands still but pass_elapsed
    // grows, so a long wait is made up for by a longer time in the next pass.
    if ((pass_need += GetPassRate() * dt) >= 1) pass_ticket = GM_ai_tickets.sight.Take();
  } else if (GM_ai_tickets.sight.IsServed(pass_ticket)) {
    MakePass();
  }
}

void c_GM_pl_ai_situation::MakePass() {
  // Distance classes take turns: the nearest in each pass, the next in two of four, then each
  // third and each fifth. Skipped time is saved up in class_time. With 0.4 s per pass, the second
  // class gets 1.2 s on pass 6 (from passes 4, 5 and 6) and 0.4 s on pass 7.
  const bool due[] = {true, (pass_index & 2) != 0, pass_index % 3 == 0, pass_index % 5 == 0};
  float times[std::size(due)] = {};
  for (u32 i = 0; i < std::size(due); i++) {
    class_time[i] += pass_elapsed;
    if (!due[i]) continue;
    times[i] = std::exchange(class_time[i], 0.0f);
    GM_ai_stats.Count(AI_STAT_PASS + i, true);
  }
  SeeKnownEnemy(times);
  Upkeep();
  pass_index++;
  pass_ticket = 0;
  pass_need = GAM_FRandSym(0.2f);
}

// ---- what it sees ----

void c_GM_pl_ai_situation::SeeKnownEnemy(const float times[4]) {
  c_GM_player* const player = owner->player;
  s_sphere view{{}, GetSightRange()};
  c_Vector3 angles;
  player->GetWorldViewPos(&view.center, &angles);
  // Raised before any LookAt, so that what is seen now carries the new stamp and Upkeep lets just
  // the other glimpses fade.
  pass_count++;

  c_GM_player* enemies[1024];
  // The dead are included because a known enemy's body has to be seen for dead_confirm to grow.
  const u32 filter = GNT_FilterSide(player->GetSide()) | GNT_F_ENEMIES | GNT_F_IN_PLAY | GNT_F_DEAD;
  bool any_ahead = false;
  for (c_GM_player* const enemy :
       std::span(enemies, GNT_players->GetPlayersInSphere(enemies, std::size(enemies), filter, &view))) {
    if (enemy == player || AI_IsUnnoticeable(*enemy)) continue;
    c_Vector3 chest;
    enemy->GetSightPos(&chest);
    const float distance = chest.Dist(view.center);
    // The comparisons add up to the class index: 40 is beyond 20 and 35, which gives class 2. A
    // time of 0 marks a class that is not due.
    const float time = times[(distance > 20) + (distance > 35) + (distance > 60)];
    if (time == 0) continue;
    float sharpness = 0, factor = 0;
    const float half = GetViewCone(distance, &sharpness, &factor) / 2;
    const float off = std::fabs(COM_hlp_GetAnglesDiff(angles.z, AI_Heading(chest - view.center)));
    // This also keeps the division below from a zero `half` and the base of the power above 0.
    // With half 60, off 30 and sharpness 2, the attention is 0.25 * factor * time.
    if (off >= half) continue;
    any_ahead = true;
    LookAt(enemy, view.center, std::pow(1 - off / half, sharpness) * factor * time);
  }
  if (!any_ahead) GM_ai_tickets.sight.served++;  // this look was cheap: the next character may look, too
}

// How well it would be noticed in a second, in full view and straight ahead.
float c_GM_pl_ai_situation::GetConspicuity(const c_GM_player& target) {
  const s_SC_P_AI_props& props = owner->props;
  const float by_mode[] = {props.sightMultPeace, props.sightMultDanger, props.sightMultAlert, props.sightMultBattle};
  // Clamped, because stance indexes the multiplier arrays here and for aiming below.
  const u32 stance = std::min<u32>(target.stance.now, PL_PRONE);
  const bool rides = target.link.type == PL_LINK_VEHICLE && target.link.vehicle;
  // A rider is judged by the speed of the vehicle, not by his own.
  const float speed = (rides ? target.link.vehicle->GetVelocity() : target.vel).Length();
  float value = props.sightMult * props.sightMultStance[stance];
  value *= owner->mode < std::size(by_mode) ? by_mode[owner->mode] : props.sightMultScript;
  if (target.stance.change) value *= props.sightMultStanceChange;
  if (target.aim.posture > 0 && target.aim.posture < 1) value *= props.sightMultAiming[stance];
  if (FindSuspect(&target)) value *= props.sightMultSuspect;
  return value * ((props.speedSightA * speed + props.speedSightB) * speed + props.speedSightC);
}

void c_GM_pl_ai_situation::LookAt(c_GM_player* target, const c_Vector3& eye, float attention) {
  s_GM_pl_ai_knownenemy* const entry = FindEntry(target);
  // A body means nothing to a character that did not know the man; only known enemies are followed
  // into death.
  if (!entry && !IsAlive(target)) return;
  c_Vector3 point;
  const float visible = target->GetVisibility(eye, &point, nullptr, target->stance.now, entry != nullptr);
  if (entry) GM_ai_stats.Count(AI_STAT_SEE_KNOWN, visible > 0.00001f);
  const float value = attention * visible * GetConspicuity(*target);
  // Written as !(value > 0) so that a NaN is turned away as well as zero and negative products.
  if (visible < 1e-7f || !(value > 0)) return;

  if (entry) {
    if (IsAlive(target))
      RefreshKnown(entry, point);
    else
      entry->dead_confirm += value * owner->props.deadConfirmRate;
    return;
  }
  s_GM_pl_ai_glimpse* const before = FindGlimpse(target);
  // Looks add up over passes: at 0.4 each, the level goes 0.4, 0.8, 1.2, and the third look makes
  // him known. A single look worth 1 or more skips the glimpse table.
  const s_GM_pl_ai_glimpse now{target, point, value + (before ? before->level : 0), pass_count};
  if (now.level >= 1) {
    UpdateEntry(target, point, false);
    if (before) glimpses.RemoveUnordered(before);
  } else if (before) {
    *before = now;
  } else {
    glimpses.Add(now);
  }
}

// ---- what it forgets ----

void c_GM_pl_ai_situation::Upkeep() {
  const s_SC_P_AI_props& props = owner->props;
  const float elapsed = std::exchange(pass_elapsed, 0.0f);
  for (s_GM_pl_ai_knownenemy& enemy : known) {
    const bool dead = IsDead(enemy.player);
    // A dead enemy is dropped at once when his remembered place is close or his body has been seen
    // enough. Otherwise his memory runs out at the rate deadDecay.
    if (dead && (enemy.pos.Dist(owner->player->pos) < props.deadForgetRange || enemy.dead_confirm >= 1))
      enemy.memory = -1;
    // Someone in a vehicle is tracked by his real position, seen or not, for as long as he is
    // remembered.
    if (!dead && enemy.player->link.type == PL_LINK_VEHICLE) enemy.player->GetWorldHeadPos(&enemy.pos);
    enemy.memory -= (dead ? props.deadDecay : 1) * elapsed;
    // Counts passes, but only once DoTick_Reaction has made it nonzero; 0 means that the count has
    // not begun.
    if (enemy.reaction > 0) enemy.reaction++;
  }
  known.RemoveIf([](const s_GM_pl_ai_knownenemy& enemy) { return enemy.memory < 0; });

  for (s_GM_pl_ai_glimpse& glimpse : glimpses)
    if (glimpse.stamp != pass_count) glimpse.level -= elapsed * props.glimpseDecay;
  glimpses.RemoveIf([](const s_GM_pl_ai_glimpse& glimpse) { return glimpse.level < 0 || !IsAlive(glimpse.player); });

  for (s_GM_pl_ai_suspect& suspect : suspects) suspect.lifetime -= elapsed;
  suspects.RemoveIf([](const s_GM_pl_ai_suspect& suspect) { return suspect.lifetime < 0 || !IsAlive(suspect.player); });
}

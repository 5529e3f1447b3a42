// What a character learns without looking: noises, shots that pass, hits, being bumped into.
#include "engine/physics/geometry.h"
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/ai/groups.h"
#include "game/characters/damage/hit.h"
#include "game/characters/player.h"
#include "game/level/level.h"
#include "game/scene/sound/sector_sounds.h"

// Feeds a character's situation with what it notices without seeing it. The handlers first drop
// events that do not concern it, mostly by side, and then act by how much is already known of the
// person. A known enemy's entry is merely refreshed, a glimpse can be raised to an entry, and a
// stranger becomes a suspect or a point to look at. Shots that pass add to the suppression, which
// the shooting code reads.
void c_GM_pl_ai_situation::OnNoise(const s_sphere& noise, c_GM_player* maker, c_SNDEXT_SectorPtr* sector) {
  const s_SC_P_AI_props& props = owner->props;
  const c_GM_player* const player = owner->player;
  if (!GM_level.AreHostile(player->GetSide(), maker->GetSide()) || props.flags & AI_PROP_DEAF) return;
  // A range of 0 or less means no limit. The distance is compared with hearRange2, so both
  // settings must be kept in step.
  if (props.hearRange > 0 && player->pos.Dist2(noise.center) > props.hearRange2) return;
  if (props.hearHeight > 0 && std::fabs(player->pos.z - noise.center.z) > props.hearHeight) return;
  // This comes before the occlusion test, so a known enemy is refreshed even by a noise that walls
  // would swallow.
  if (s_GM_pl_ai_knownenemy* const entry = FindEntry(maker)) {
    entry->memory = props.memoryTime;
    entry->pos = noise.center;
    return;
  }
  c_Vector3 head;
  if (sector && player->GetWorldHeadPos(&head) &&
      !GAM_SNDSEC_Occlusion(&GM_level, noise.center, sector, head, player->walkers.heard, noise.radius, nullptr))
    return;

  const s_GM_pl_ai_glimpse* const glimpse = FindGlimpse(maker);
  // A weak glimpse together with a noise makes only a suspect; above the level the maker becomes a
  // known enemy.
  if (!glimpse || glimpse->level <= props.glimpseHearLevel) return Suspect(AI_SUSPECT_HEARD, maker, noise.center);
  UpdateEntry(maker, noise.center, false);
  // Removed last, because the person now has an entry and should not stand in both lists.
  glimpses.RemoveUnordered(glimpse);
}

void c_GM_pl_ai_situation::OnShotLine(const c_Vector3& start, const c_Vector3& delta, c_GM_player* shooter) {
  constexpr float MOST_PER_SHOT = 50, PINNED_DOWN = 60;
  if (!owner->player->IsEnemy(shooter)) return;
  const c_Vector3 chest = AI_Raised(owner->player->pos, 1.2f);
  c_Vector3 nearest;
  CALC_NearestPointLineSegment(&chest, &start, &delta, &nearest);
  // Adds one over the squared distance: 4 for a shot passing at 0.5, 0.25 at 2, and at most 50,
  // which also avoids a division by zero. One shot alone never reaches PINNED_DOWN from 0.
  suppression += 1 / std::max(nearest.Dist2(chest), 1 / MOST_PER_SHOT);
  if (suppression > PINNED_DOWN) owner->Say(AI_SAY_PINNED_DOWN);
  // There is no limit of distance here: a single hostile shot line ends the stealth of the whole
  // group.
  if (c_GM_AiGroup* const group = owner->player->GetAIGroup()) group->stealth_mode = 0;
}

void c_GM_pl_ai_situation::OnPlayerHit(c_GM_player* victim, const c_Vector3& at, c_GM_player* attacker,
                                       const c_Vector3& from) {
  const s_SC_P_AI_props& props = owner->props;
  // With enemies already counted, a hit on somebody else tells him nothing he needs.
  if (CountEnemies() || !owner->player->IsEnemy(attacker)) return;
  c_Vector3 body;
  owner->player->GetBodyPos(&body);
  const float distance = body.Dist(at);
  const bool beside = distance < props.hitReactRange;  // noticed whichever way it looks
  if (!beside && distance >= props.hitReactRangeCone) return;
  if (!props.hitReactNeedsSight || CanSeePlayer(victim->gnt_player, 100, !beside))
    Suspect(AI_SUSPECT_HEARD, attacker, from);
}

void c_GM_pl_ai_situation::OnDamaged(const s_GM_pl_hit& hit) {
  if (s_GM_pl_ai_knownenemy* const entry = FindEntry(hit.attacker)) {
    // Only the memory is renewed; unlike a noise, a hit does not move the remembered position.
    entry->memory = owner->props.memoryTime;
    return;
  }
  if (FindGlimpse(hit.attacker)) return;
  c_Vector3 neck;
  if (hit.attacker && hit.attacker->GetWorldNeckPos(&neck))
    AddLookPoint(neck, AI_About(0.4f, 0.1f), 5);
  else if (owner->player->GetWorldNeckPos(&neck))
    AddLookPoint(neck - hit.dir * 4, AI_About(0.4f, 0.1f), 3);
}

void c_GM_pl_ai::OnBumped(c_GM_player* other, const c_Vector3& contact) {
  // Done before the test of sides, so he turns to the local human even if that is a friend.
  if (other->IsLocalHuman()) wish.Face(player->pos, contact);
  if (!GM_level.AreHostile(player->GetSide(), other->GetSide()) || AI_IsUnnoticeable(*other)) return;
  c_Vector3 chest;
  other->GetSightPos(&chest);
  situation.Notice(other, chest);
}

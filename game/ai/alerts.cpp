/*
 * Passes noises, shots and hits on to thinking characters nearby, and physical contacts to the
 * characters touched. The alert functions gather those in play around a sphere or along a line,
 * leave out the one who caused it, and hand the event to each one's situation. Contacts take
 * another path: GM_PL_OnTesmorContact finds the character bodies in a touching group, and
 * OnBodyTouched records touched nodes and heavy pushes on them.
 */
#include "game/ai/alerts.h"

#include "engine/physics/bodies.h"
#include "engine/physics/shapes.h"
#include "engine/scene/node.h"
#include "game/ai/agent.h"
#include "game/ai/level_ai.h"
#include "game/characters/damage/hit.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/players/who_plays.h"
#include "game/weapons/vehicles/vehicle.h"

static constexpr u32 THINKERS = GNT_F_IN_PLAY | GNT_F_LOCAL_AI;
// Both the size of the stack arrays and the limit given to the queries, so the two have to stay
// the same.
static constexpr u32 MOST_ALERTED = 256;

void AlertEnemiesInSphere(e_GNT_Noise noise, const s_sphere* sphere, c_GM_player* source, c_SNDEXT_SectorPtr* sector) {
  if (!source || AI_IsUnnoticeable(*source)) return;
  c_GM_player* near[MOST_ALERTED];
  for (c_GM_player* const hearer :
       std::span(near, GNT_players->GetPlayersInSphere(near, MOST_ALERTED, THINKERS, sphere)))
    if (hearer != source && hearer->ai && !(noise == GNT_NOISE_BLAST && hearer->ai->situation.FindEntry(source)))
      hearer->ai->situation.OnNoise(*sphere, source, sector);
}

void AlertByShot(const c_Vector3& muzzle, float reach, c_GM_player* shooter) {
  const s_sphere heard{muzzle, reach};
  AlertEnemiesInSphere(GNT_NOISE_SHOT, &heard, shooter, nullptr);
}

void AlertNearShotLine(const c_Vector3* start, const c_Vector3* delta, c_GM_player* shooter) {
  constexpr float REACH2 = 8 * 8;
  if (!shooter || delta->Length2() == 0) return;
  c_GM_player* near[MOST_ALERTED];
  for (c_GM_player* const hearer :
       std::span(near, GNT_players->GetPlayersNearLine(near, MOST_ALERTED, THINKERS, start, delta, REACH2)))
    if (hearer != shooter && hearer->ai) hearer->ai->situation.OnShotLine(*start, *delta, shooter);
}

void AlertNearPlayerHit(c_GM_player* victim, c_GM_player* attacker, const c_Vector3* from) {
  // The centre is filled in by the last test of the condition below; if the hips have no position,
  // nobody is told.
  s_sphere around{{}, 15};
  if (!attacker || AI_IsUnnoticeable(*attacker) || !victim->GetWorldHipsPos(&around.center)) return;
  c_GM_player* near[MOST_ALERTED];
  for (c_GM_player* const witness :
       std::span(near, GNT_players->GetPlayersInSphere(near, MOST_ALERTED, THINKERS, &around)))
    if (witness != victim && witness != attacker && witness->ai)
      witness->ai->situation.OnPlayerHit(victim, around.center, attacker, *from);
}

// Who presses against something heavy is pushed out of it with great force too, and it gives way, but that is no blow.
static bool StrikesHeavily(s_NOD* nod) {
  constexpr float HEAVY = 200;                                     // kg
  // The limit depends on what strikes: at 1.5 m/s a crate of 250 kg counts as a blow, a vehicle of
  // any weight doesn't.
  const float at_rest = GM_vehicles.FindByNod(nod) ? 2.3f : 1.2f;  // m/s; a slow vehicle only shoves
  return nod->phs && nod->phs->mass > HEAVY && COM_Tesmor_GetSpeedBefore(nod) > at_rest;
}

static void OnBodyTouched(c_GM_player* character, const s_NOD* body, std::span<s_NOD*> group) {
  bool heavy = false;
  c_GM_player* driver = nullptr;
  for (s_NOD* const other : group) {
    if (other == body) continue;
    if (other->gflags & NG_SYNCHRONISED) character->contacts.AddTouchedNode(other);
    const bool strikes = StrikesHeavily(other);
    heavy |= strikes;
    // The search goes on until a striking vehicle with a driver turns up; an empty one leaves
    // driver null, so the next is still looked at.
    const c_GM_vehicle* const vehicle = strikes && !driver ? GM_vehicles.FindByNod(other) : nullptr;
    if (vehicle && (driver = vehicle->GetDriver())) character->phys_body.SetIgnoredObject(driver->GetNetID());
  }
  // Merged once after the loop, however many heavy things struck; driver is null if none of them
  // was driven.
  if (heavy) character->hits->MergeHeavyPush(driver);
}

void GM_PL_OnTesmorContact(u32 count, s_NOD** nodes) {
  if (!GNT_game.IsRunning()) return;
  const std::span group(nodes, count);
  for (const s_NOD* const body : group) {
    // Each character in the group gets the whole group, so two who touch each other are both dealt
    // with.
    c_GM_player* const character = body->gflags & NG_CHARACTER_BODY ? GNT_players->FindGMPlayerByNod(body) : nullptr;
    if (character) OnBodyTouched(character, body, group);
  }
}

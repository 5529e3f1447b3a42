// What the shooter's own people make of a shot that passes near somebody.
#include <algorithm>

#include "base/random.h"
#include "engine/physics/geometry.h"
#include "game/ai/agent.h"
#include "game/ai/groups.h"
#include "game/characters/player.h"
#include "game/characters/speech/generated_speech.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/weapons/weapon_system.h"

namespace {

constexpr u32 PLAYERS = 32;
// The first two are squares, for comparison with squared distances: 3 and 1.3 metres.
constexpr float NEAR2 = 3 * 3, VERY_NEAR2 = 1.3f * 1.3f, COMRADE = 8;  // metres
constexpr u32 SPEECH_HIT_ME_NEARLY = 56, SPEECH_WATCH_OUT = 57;

}  // namespace

// Returns how many enemies are near the line, whether or not the group learns of them. The caller
// turns to FriendlyFireSpeech only when that is 0.
u32 c_GM_WeapSystem::AlertGroupNearLine(c_GM_player* shooter, const c_Vector3& start, const c_Vector3& end) {
  c_GM_player* enemies[PLAYERS];
  const c_Vector3 way = end - start;
  const u32 filter = GNT_FilterSide(shooter->GetSide()) | GNT_F_IN_PLAY | GNT_F_ENEMIES;
  const u32 count = GNT_players->GetPlayersNearLine(enemies, PLAYERS, filter, &start, &way, NEAR2);
  const c_GM_AiGroup* const group = shooter->GetAIGroup();
  for (u32 i = 0; group && i < count; i++) {
    c_Vector3 head;
    if (AI_IsUnnoticeable(*enemies[i])) continue;
    if (!enemies[i]->GetWorldHeadPos(&head)) continue;
    for (const c_GNT_player* const member : group->members) {
      c_GM_pl_ai* const ai = member->character ? member->character->ai.get() : nullptr;
      // A member who has an entry for this enemy keeps it as it is; the others get one with the
      // place of his head.
      if (ai && !ai->situation.FindEntry(enemies[i])) ai->situation.UpdateEntry(enemies[i], head, true);
    }
  }
  return count;
}

void c_GM_WeapSystem::FriendlyFireSpeech(c_GM_player* shooter, const c_Vector3& start, const c_Vector3& end) {
  c_GM_player* friends[PLAYERS];
  const c_Vector3 way = end - start;
  const u32 filter = GNT_FilterSide(shooter->GetSide()) | GNT_F_IN_PLAY | GNT_F_NOT_ENEMIES;
  const u32 count = GNT_players->GetPlayersNearLine(friends, PLAYERS, filter, &start, &way, NEAR2);
  for (u32 i = 0; i < count; i++) {
    c_Vector3 hips, nearest;
    // Only characters with AI speak, and only with a peace_time above 10.
    if (!friends[i]->ai || friends[i]->ai->peace.peace_time <= 10 || !friends[i]->GetWorldHipsPos(&hips)) continue;
    CALC_NearestPointLineSegment(&hips, &start, &way, &nearest);
    // The query finds friends within 3 metres of the line, but only those whose hips are closer
    // than 1.3 metres to it complain, after 0.7 to 1.3 seconds.
    if (nearest.Dist2(hips) < VERY_NEAR2)
      GM_GenSpeech.PlayLater(SPEECH_HIT_ME_NEARLY, friends[i], 1 + GAM_FRandSym(0.3f), shooter);
  }
  // Apart from those near the line, the nearest group member within 8 metres of the shooter may
  // call out, wherever the shot went. He needs a longer peace_time than the others, above 15.
  c_GM_AiGroup* const group = shooter->GetAIGroup();
  if (!group) return;
  s_sphere around{{}, COMRADE};
  shooter->GetBodyPos(&around.center);
  c_GM_player* const comrade = group->FindNearestMemberInSphere(around, shooter);
  if (comrade && comrade->ai && comrade->ai->peace.peace_time > 15)
    GM_GenSpeech.Play(SPEECH_WATCH_OUT, comrade, shooter);
}

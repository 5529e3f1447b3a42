/*
 * Answers who takes part, who is near and who stands where by walking the vector `players` from
 * front to back; nothing is indexed or cached, so an answer holds only until the list or a
 * character changes. The searches return the first match. The listings fill a caller's array up to
 * its limit and put every entry through a bit filter. A participant may have no character, so the
 * code tests for one before it asks for a position or phase. GNT_players points at the object in
 * use, or at an empty one between games.
 */
#include "game/players/who_plays.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "base/numbers.h"
#include "engine/scene/node.h"
#include "game/ai/area.h"
#include "game/characters/player.h"
#include "game/characters/player_script.h"
#include "game/level/level.h"
#include "game/players/player.h"

// Its list is empty, so searches through it give null and counts give 0 without callers having to
// ask whether a game runs.
static c_GNT_Players nobody;
c_GNT_Players* GNT_players = &nobody;

c_GNT_Players::~c_GNT_Players() {
  // Only the object in use resets the pointer; one that goes after another took its place must
  // leave the newer one installed.
  if (GNT_players == this) GNT_players = &nobody;
}

// ---- finding ----

c_GM_player* c_GNT_Players::GetCharacter(size_t index) const { return players[index]->character; }

c_GNT_player* c_GNT_Players::FindPlayer(u32 id) {
  // Id 0 means nobody and gives null without a search.
  if (id)
    for (c_GNT_player* p : players)
      if (p->id == id) return p;
  return nullptr;
}

// The name may be that of his place in the scene, or the one that he shows.
c_GNT_player* c_GNT_Players::FindPlayerByName(const char* name) {
  // The place's name is compared in the form that NOD_ToName gives, the shown name exactly as
  // passed. The first participant who matches either way wins.
  const std::string of_place = NOD_ToName(name);
  for (c_GNT_player* p : players) {
    const s_NOD* const place = p->info.script ? p->info.script->nod : nullptr;
    if (p->info.name == name || (place && of_place == place->dev_name)) return p;
  }
  return nullptr;
}

c_GNT_player* c_GNT_Players::FindPlayerBySideGroup(u32 side, u32 group, u32 member) {
  for (c_GNT_player* p : players)
    if (p->info.side == side && p->info.group == group && p->info.member == member) return p;
  return nullptr;
}

// Null has two meanings here: no such participant, or one who has no character at present.
c_GM_player* c_GNT_Players::FindGMPlayer(u32 id) {
  const c_GNT_player* const p = FindPlayer(id);
  return p ? p->character : nullptr;
}

c_GM_player* c_GNT_Players::FindGMPlayerByNod(const s_NOD* node) {
  for (const c_GNT_player* p : players)
    if (p->character && node && (p->character->model.body == node || p->character->phys_body.Owns(node)))
      return p->character;
  return nullptr;
}

// Squared distances order the same way as real ones and save the root. The comparison is strict,
// so of two equally near characters the earlier in the list is kept. A null `excluded` excludes
// nobody.
c_GM_player* c_GNT_Players::FindNearestPlayer(const c_Vector3& position, const c_GM_player* excluded) {
  c_GM_player* nearest = nullptr;
  float best = INFINITY;
  for (const c_GNT_player* p : players) {
    if (!p->IsInPlay() || !p->character || p->character == excluded) continue;
    if (p->character->GetPhase() != e_GM_pl_phase::alive) continue;
    const float d = p->character->GetPos().Dist2(position);
    if (d < best) {
      best = d;
      nearest = p->character;
    }
  }
  return nearest;
}

// ---- listing ----

static bool PassesPhase(e_GM_pl_phase phase, u32 filter) {
  // Without phase bits only the living pass. DEAD with COMA (0x90) lets all three phases through;
  // adding NOT_ALIVE (0xB0) leaves the dead alone. NOT_ALIVE by itself lets nobody through, since
  // the dead still need their own bit.
  switch (phase) {
    case e_GM_pl_phase::alive:
      return !(filter & GNT_F_NOT_ALIVE);
    case e_GM_pl_phase::coma:
      return (filter & GNT_F_COMA) && !(filter & GNT_F_NOT_ALIVE);
    case e_GM_pl_phase::dead:
      return filter & GNT_F_DEAD;
  }
  return false;
}

static bool Passes(const c_GNT_player& p, u32 filter) {
  if (!p.character) return false;
  if ((filter & GNT_F_IN_PLAY) && !p.IsInPlay()) return false;
  if ((filter & GNT_F_LOCAL_AI) && p.info.control != e_GM_pl_control::local_ai) return false;
  if ((filter & GNT_F_NO_AI) && !p.IsHuman()) return false;
  if (!PassesPhase(p.character->GetPhase(), filter)) return false;
  // The side bits count only when a relation is asked for; otherwise they are ignored.
  if (!(filter & (GNT_F_ENEMIES | GNT_F_NOT_ENEMIES))) return true;
  // Undoes GNT_FilterSide: side 3 is stored as 0x30000000 and comes back as 3. Four bits hold
  // sides 0 to 15. Asking for both relations at once leaves nobody.
  const bool enemy = GM_level.AreHostile(filter >> 28, p.info.side);
  return !((filter & GNT_F_ENEMIES) && !enemy) && !((filter & GNT_F_NOT_ENEMIES) && enemy);
}

// Shared by the three character listings, which differ only in `is_near`. A full array ends the
// walk, so the answer is the first matches in list order, not the nearest, and a count equal to
// `max` may mean that more exist.
template <class F>
static u32 List(const std::vector<c_GNT_player*>& players, c_GM_player** out, u32 max, u32 filter, F is_near) {
  u32 count = 0;
  for (const c_GNT_player* p : players) {
    if (count >= max) break;
    if (p->character && Passes(*p, filter) && is_near(p->character->GetPos())) out[count++] = p->character;
  }
  return count;
}

u32 c_GNT_Players::GetPlayers(c_GM_player** out, u32 max, u32 filter) {
  return List(players, out, max, filter, [](const c_Vector3&) { return true; });
}

u32 c_GNT_Players::GetPlayersInSphere(c_GM_player** out, u32 max, u32 filter, const s_sphere* sphere) {
  // Compared with squared distances; a character exactly on the surface is outside.
  const float radius2 = sphere->radius * sphere->radius;
  return List(players, out, max, filter,
              [&](const c_Vector3& position) { return position.Dist2(sphere->center) < radius2; });
}

static float GetLineDistance2(const c_Vector3& point, const c_Vector3& from, const c_Vector3& way) {
  // The clamp keeps the nearest place within the segment. From the origin along (10, 0, 0), the
  // point (15, 3, 0) gives 1.5, cut to 1, so it is measured to the end: 25 + 9 = 34.
  const float t = std::clamp(Ratio((point - from).Dot(way), way.Length2(), 0), 0.f, 1.f);
  return point.Dist2(from + way * t);
}

// `delta` leads from the start to the end and is no end point itself; `distance2` is already
// squared.
u32 c_GNT_Players::GetPlayersNearLine(c_GM_player** out, u32 max, u32 filter, const c_Vector3* start,
                                      const c_Vector3* delta, float distance2) {
  return List(players, out, max, filter,
              [&](const c_Vector3& position) { return GetLineDistance2(position, *start, *delta) < distance2; });
}

static bool PassesSide(const c_GNT_player& p, u32 filter) {
  if ((filter & GNT_SF_NOT_IN_PLAY) && p.IsInPlay()) return false;
  if ((filter & GNT_SF_LOCAL_AI) && p.info.control != e_GM_pl_control::local_ai) return false;
  if ((filter & GNT_SF_HUMANS) && !p.IsHuman()) return false;
  // DEAD and ALIVE are looked at only together with IN_PLAY.
  if (!(filter & GNT_SF_IN_PLAY)) return true;
  if (!p.IsInPlay()) return false;
  // Who has no character counts as dead. One in coma passes neither DEAD nor ALIVE.
  const e_GM_pl_phase phase = p.character ? p.character->GetPhase() : e_GM_pl_phase::dead;
  if ((filter & GNT_SF_DEAD) && phase != e_GM_pl_phase::dead) return false;
  return !(filter & GNT_SF_ALIVE) || phase == e_GM_pl_phase::alive;
}

u32 c_GNT_Players::GetSidePlayers(c_GNT_player** out, u32 max, u32 filter, u32 side, u32 group, const s_GM_area* area) {
  u32 count = 0;
  for (c_GNT_player* p : players) {
    if (count >= max) break;
    if ((side != GNT_ANY && p->info.side != side) || (group != GNT_ANY && p->info.group != group)) continue;
    if (!PassesSide(*p, filter)) continue;
    // An area can only hold characters, so participants without one drop out here, though they are
    // listed when no area is given.
    if (area && (!p->character || !area->IsInside(p->character->GetPos()))) continue;
    out[count++] = p;
  }
  return count;
}

// Whether anybody stands in one of the segments from[i] .. to[i].
bool c_GNT_Players::IsLineBlockedByPlayers(const c_Vector3* from, const c_Vector3* to, u32 count, float distance,
                                           const c_GM_player* excluded) {
  c_GM_player* near[64];
  // Only the first segment picks the candidates; the others are tested against these alone, so
  // they must run within `distance` of it. The first pair is read even if `count` is 0.
  const c_Vector3 way = *to - *from;
  // With neither the DEAD nor the COMA bit, only living characters can block.
  const u32 found = GetPlayersNearLine(near, std::size(near), GNT_F_IN_PLAY, from, &way, distance * distance);
  for (u32 i = 0; i < found; i++)
    for (u32 j = 0; near[i] != excluded && j < count; j++)
      if (near[i]->collision.LineHitsBody(from[j], to[j])) return true;
  return false;
}

// Humans of the side count whether or not they are in play.
u32 c_GNT_Players::CountSidePlayers(u32 side) {
  return static_cast<u32>(std::count_if(players.begin(), players.end(),
                                        [&](const c_GNT_player* p) { return p->info.side == side && p->IsHuman(); }));
}

u32 c_GNT_Players::CountClassPlayers(u32 side, u32 class_index) {
  return static_cast<u32>(std::count_if(players.begin(), players.end(), [&](const c_GNT_player* p) {
    return p->info.side == side && p->info.class_index == class_index && p->IsHuman();
  }));
}

s_GNT_PlayerCount c_GNT_Players::CountPlayers() {
  s_GNT_PlayerCount count;
  for (const c_GNT_player* p : players) {
    count.players++;
    count.in_play += p->IsInPlay();
    // Goes by health, not by phase, and does not ask whether he is in play. One participant can
    // add to several of these counts.
    count.alive += p->character && p->character->health.Now() > 0;
    count.spectators += p->info.side == GNT_SIDE_NONE;
  }
  return count;
}

bool c_GNT_Players::GetBestScore(u32* player, i32* score) {
  // A score must lie above this to count at all. On a tie the earlier in the list stays best, and
  // without a best the outputs are left untouched.
  constexpr i32 LEAST = -16777215;
  const c_GNT_player* best = nullptr;
  for (const c_GNT_player* p : players)
    if (p->score.score > (best ? best->score.score : LEAST)) best = p;
  if (!best) return false;
  *player = best->id;
  *score = best->score.score;
  return true;
}

e_GNT_Mates c_GNT_Players::CheckTeammates(const c_GM_player* a, const c_GM_player* b, bool excused) {
  // A character is not his own teammate, and `excused` matters only once both are known to be
  // friends.
  if (!a || !b || a == b || a->IsEnemy(b)) return e_GNT_Mates::no;
  return excused ? e_GNT_Mates::excused : e_GNT_Mates::yes;
}

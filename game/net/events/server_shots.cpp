// Shots and explosions that clients tell of: the server compares them with what it knows, carries them out and tells
// the others.
#include <algorithm>

#include "engine/scene/node.h"
#include "game/characters/player.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_game.h"
#include "game/net/trust/way_of_shot.h"
#include "game/weapons/items.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/weapon_system.h"

// ---- shots ----

static bool CheckHit(const s_GM_ShotItem& item) {
  if (item.tag != SHOT_HIT && item.tag != SHOT_LAST_HIT) return true;
  GNT_CheckPlayer(item.hit.victim);  // he may just have left: the other victims are hit
  // An unknown missile type or weapon in one item fails the whole message, since Msg_Missile wants
  // every item to pass.
  return GM_weapons.GetMissileType(item.hit.missile) && GNT_CheckWeapon(item.hit.weapon);
}

bool c_GNT_srvmain::IsExplained(s_GNT_SrvPlayer* player, s_GNT_WaitingShot* waiting) {
  const c_GM_player* const shooter = FindCharacter(player->id);
  c_Vector3 eye, view;
  if (!shooter || !player->replication || !player->replication->GetViewPoint(&eye, &view)) return false;
  // Once CanFire has agreed, the answer stays in the waiting shot, so later ticks ask only about
  // the hit. Until then it is asked again each time.
  if (!waiting->paced) waiting->paced = player->witness.CanFire(waiting->shot, *shooter);
  if (!waiting->paced || !player->witness.CanHit(waiting->shot, *shooter, eye)) return false;
  // This changes the stored shot itself, so callers must carry out the waiting copy and not the
  // message that came in.
  GNT_EndAtWalls(&waiting->shot);
  return true;
}

void c_GNT_srvmain::Msg_Missile(u32 client, const s_GM_shot& m) {
  constexpr float PATIENCE = 0.5f;
  constexpr size_t MOST = 20;
  if (!GM_weapons.IsShot(m.head) || !std::ranges::all_of(m.items, CheckHit)) return GNT_DropMessage();
  s_GNT_SrvPlayer* const shooter = FindSrvPlayer(m.head.shooter);
  if (IsLocalClient(client) || !shooter) return CarryOut(client, m);
  if (!shooter->witness.CanAct()) return;  // nobody has told him yet that he is dead
  s_GNT_WaitingShot shot{m, PATIENCE};
  if (IsExplained(shooter, &shot)) return CarryOut(client, shot.shot);
  // Not explained yet, so it is tried again each tick for half a second. With 20 shots already
  // waiting, a further one is dropped at once.
  if (shooter->waiting_shots.size() < MOST)
    shooter->waiting_shots.push_back(shot);
  else
    GNT_DropMessage();
}

// The one who fired or the one who was hit has just begun anew elsewhere.
static bool IsOfOldLife(const s_GNT_SrvPlayer& shooter, const s_GM_shot& shot) {
  return shooter.witness.IsNew() || std::ranges::any_of(shot.items, [](const s_GM_ShotItem& item) {
           const s_GNT_SrvPlayer* const victim = GNT_main.server->FindSrvPlayer(item.hit.victim);
           return victim && victim->witness.IsNew();
         });
}

void c_GNT_srvmain::TickWaitingShots(float dt) {
  std::vector<std::pair<u32, s_GM_shot>> explained;  // with their clients; a shot can make players leave
  ForEachPlayer([&](const s_GNT_SrvClient* client, s_GNT_SrvPlayer* player) {
    std::erase_if(player->waiting_shots, [&](s_GNT_WaitingShot& waiting) {
      // Time is taken off first, but the shot is still tested before it expires. With ticks of 0.2
      // s, 0.5 goes to 0.3, 0.1 and -0.1: the third tick tests it a last time and then gives it
      // up.
      waiting.left -= dt;
      if (IsExplained(player, &waiting)) {
        explained.emplace_back(client->id, waiting.shot);
        return true;
      }
      if (waiting.left > 0) return false;
      // Adds 1 or 0: a shot that expires because somebody has just respawned does not count as
      // dropped.
      dropped_messages += !IsOfOldLife(*player, waiting.shot);
      return true;
    });
  });
  for (const auto& [client, shot] : explained) CarryOut(client, shot);
}

void c_GNT_srvmain::CarryOut(u32 client, const s_GM_shot& shot) {
  s_GM_shot path;
  s_GM_ShotReport report;
  // On failure nobody is told. Otherwise the others get the path that was worked out here, not the
  // shot as it was sent.
  if (!GM_weapons.ProcessShot(shot, &path, SHOT_SERVER_REPLAY, &report)) return;
  s_GNT_Message<4096> relay(SRV_MISSILE);  // packed once for all
  GNT_Write(&relay, path);
  const s_MSG_MissileShort short_form{report.head.shooter, report.head.missile, report.head.has_sound,
                                      report.head.first_event};
  for (const auto& observer : clients) {
    if (observer->id == client) continue;
    const s_GNT_To to = s_GNT_To::Client(observer->id);
    const bool hit = std::any_of(report.victims, report.victims + report.victim_count,
                                 [&](u32 victim) { return observer->FindPlayer(victim) != nullptr; });
    // The client of a victim gets the full message wherever the path runs, and in order, while
    // mere onlookers may lose it. Any relevance but near and behind sends nothing.
    const u32 relevance = hit ? GNT_PATH_NEAR : PathRelevance(observer.get(), report.points, report.point_count);
    if (relevance == GNT_PATH_NEAR)
      Send(to, relay, hit ? GNT_DELIVERY_ORDERED : GNT_DELIVERY_UNRELIABLE);
    else if (relevance == GNT_PATH_BEHIND)
      Send(to, SRV_MISSILESHORT, short_form);
  }
}

// ---- explosions ----

// The server sees what he has thrown, and about where.
static bool LiesThere(u32 client, const c_Vector3& place) {
  constexpr float REACH = 5;
  // The list ends at the first null item. Distances are compared squared: 4 away gives 16, below
  // 25, and counts.
  for (u32 i = 0; const s_GM_item* const item = GM_items.Get(i); i++)
    if (item->client == client && item->nod->obj_script && GM_PartPos(item->body).Dist2(place) < REACH * REACH)
      return true;
  return false;
}

void c_GNT_srvmain::Msg_Explosion(u32 client, const s_GM_explosion& m) {
  if (!GNT_CheckWeapon(m.weapon)) return;
  GNT_CheckPlayer(m.player);  // the blast happens all the same, as nobody's
  s_GNT_SrvClient* const sender = FindClient(client);
  s_GM_explosion explosion = m;
  if (!sender->FindPlayer(explosion.player)) explosion.player = 0;
  // With no player of his own named, his main player stands in for the checks only; the explosion
  // keeps player 0.
  s_GNT_SrvPlayer* const thrower = explosion.player ? sender->FindPlayer(explosion.player) : sender->GetMainPlayer();
  const c_GM_player* const character = thrower ? FindCharacter(thrower->id) : nullptr;
  // CanBlast comes last, so it is asked only about a blast that has passed the other tests.
  if (!IsLocalClient(client) && !(character && blasts.IsUsual(explosion) && LiesThere(client, explosion.center) &&
                                  thrower->witness.CanBlast(explosion.weapon, *character)))
    return GNT_DropMessage();
  GM_weapons.AddEffect(explosion);
}

/*
 * Holds the respawn groups of a multiplayer game on the server and mirrors them on the clients.
 * Create walks the scene tree of the map for respawn points and shuffles ten visiting orders for
 * them; ChoosePoint later walks one of these orders to find a place far from the players. On the
 * server, changes go out through Announce as small records. A client gets the whole list by
 * OnState and then follows by OnChange, and both return at once where a server runs, since that
 * list is the original.
 */
#include "game/net/rules/respawn_groups.h"

#include <algorithm>
#include <cmath>

#include "base/random.h"
#include "engine/console/console.h"
#include "engine/scene/node.h"
#include "game/core/running_game.h"
#include "game/core/script/sc_records.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_game.h"
#include "game/net/records/rules.h"
#include "game/players/who_plays.h"
#include "game/scene/entity_list.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/node_kinds.h"

GM_OfLevel<c_GM_MP_RespGroups, GM_NotSaved<"of many players">> GM_MP_resp_groups;

using t_Change = s_MSG_RespGroupChange;

// Does nothing without a server, so OnChange can reuse SetDefaultForSide and Remove on a client
// without sending anything back.
static void Announce(const t_Change& change) {
  if (GNT_main.server) GNT_main.server->Send(GNT_main.server->Others(), SRV_RESPGROUPS_CHANGE, change);
}

// ---- building ----

static void CollectPoints(const s_NOD* node, std::optional<u32> level_group, std::vector<s_GM_MP_RespPoint>* out) {
  // Without a wanted group the node's value is compared with itself, so every respawn point
  // matches.
  if (node->kind == UDK_RESPAWN_POINT && static_cast<u32>(node->value) == level_group.value_or(node->value)) {
    s_GM_MP_RespPoint point;
    node->pos->GetWorldPos(&point.position);
    // The node's own y axis in world space gives the direction: one that points along world y
    // yields yaw 0, one along world x a quarter turn.
    const c_Vector3 forward = GAM_MAT_TransformVector({0, 1, 0}, *node->pos->GetWorldMatrixPtr());
    point.yaw = std::atan2(forward.x, forward.y);
    out->push_back(point);
  }
  // A child without NF_ENTITY cuts off its whole branch, even if respawn points hang below it.
  for (const s_NOD* child : node->children)
    if (child->flags & NF_ENTITY) CollectPoints(child, level_group, out);
}

// Leaves a permutation of 0 to count - 1. With a count of 0 neither loop runs, so the modulo never
// divides by zero.
static void Shuffle(std::vector<u16>* order, size_t count) {
  order->resize(count);
  for (size_t i = 0; i < count; i++) (*order)[i] = static_cast<u16>(i);
  for (size_t i = 0; i < count; i++) std::swap((*order)[i], (*order)[static_cast<size_t>(crt_rand()) % count]);
}

void c_GM_MP_RespGroups::CollectPoints(s_GM_MP_RespGroup* group, std::optional<u32> level_group) const {
  // The orders hold places as u16, so points beyond this number are dropped before the shuffling.
  constexpr size_t MOST = 65535;
  if (!ED_ent_list.root_nod) return;
  ::CollectPoints(ED_ent_list.root_nod, level_group, &group->points);
  group->points.resize(std::min(group->points.size(), MOST));
  for (std::vector<u16>& order : group->orders) Shuffle(&order, group->points.size());
}

static c_Vector3 GetMiddle(const std::vector<s_GM_MP_RespPoint>& points) {
  c_Vector3 sum;
  for (const s_GM_MP_RespPoint& point : points) sum += point.position;
  return points.empty() ? sum : sum * (1 / static_cast<float>(points.size()));
}

void c_GM_MP_RespGroups::Create(const s_SC_MP_RespawnGroupCreate* source) {
  if (groups.size() >= RESPAWN_MAX_GROUPS || source->id > 255) return;  // both travel in 8 bits
  groups.push_back(std::make_unique<s_GM_MP_RespGroup>());
  s_GM_MP_RespGroup* const group = groups.back().get();
  group->id = source->id;
  group->extra = source->value;
  i32 level_group = 0;
  // A name that the map does not know leaves the group without points, but the group is still
  // added and announced.
  if (source->name && ED_RESPAWN_FindGroup(source->name, &level_group)) {
    group->level_group = source->name;
    group->level_group_id = static_cast<u32>(level_group);
    CollectPoints(group, group->level_group_id);
  }
  if (!source->name) CollectPoints(group, {});  // all that the map has
  if (group->points.empty() && GNT_game.IsMpServer())
    CNS_AddTxt(source->name ? "Nobody can enter at \"%s\": the map has no respawn points of that group"
                            : "Nobody can enter: the map has no respawn points",
               source->name);
  group->has_centre = source->has_center != 0;
  // A centre from the script wins over the average of the points.
  if (group->has_centre) group->centre = source->center ? *source->center : GetMiddle(group->points);
  // Comes last because the record is filled from the group as it stands here, with its points and
  // centre.
  Announce({.change = t_Change::ADDED, .added = *group});
}

// ---- changes ----

s_GM_MP_RespGroup* c_GM_MP_RespGroups::Find(u32 id) {
  for (const auto& group : groups)
    if (group->id == id) return group.get();
  return nullptr;
}

// Compares addresses only and never reads through the pointer, so it may also be asked about a
// group that has been removed.
bool c_GM_MP_RespGroups::Contains(const s_GM_MP_RespGroup* group) const {
  return std::any_of(groups.begin(), groups.end(), [&](const auto& g) { return g.get() == group; });
}

void c_GM_MP_RespGroups::SetSide(s_GM_MP_RespGroup* group, u32 side) {
  group->side = side;
  Announce({.change = t_Change::SIDE, .id = group->id, .side = side});
}

bool c_GM_MP_RespGroups::Remove(u32 id) {
  for (auto& group : groups) {
    if (group->id != id) continue;
    // Taking the last group into the gap changes the order: removing 1 from 1, 2, 3 leaves 3, 2.
    // GetDefaultForSide depends on that order, and clients repeat the same swap. The loop has to
    // end here, since pop_back spoils its iterators.
    std::swap(group, groups.back());
    groups.pop_back();
    Announce({.change = t_Change::REMOVED, .id = id});
    return true;
  }
  return false;
}

// Moves the group to the side if need be and clears the flag of that side's other groups, so one
// default remains. If nobody has the id, the side ends up with none.
void c_GM_MP_RespGroups::SetDefaultForSide(u32 id, u32 side) {
  for (const auto& group : groups) {
    if (group->id == id) {
      SetSide(group.get(), side);
      group->is_default = true;
    } else if (group->side == side) {
      group->is_default = false;
    }
  }
  Announce({.change = t_Change::DEFAULT, .id = id, .side = side});
}

u32 c_GM_MP_RespGroups::GetDefaultForSide(u32 side) const {
  const s_GM_MP_RespGroup* first = nullptr;
  for (const auto& group : groups) {
    if (group->side != side) continue;
    if (group->is_default) return group->id;
    if (!first) first = group.get();
  }
  return first ? first->id : 0;
}

// ---- where to appear: one of the places farthest from everybody, and none of them much nearer than the others ----

const s_GM_MP_RespPoint* c_GM_MP_RespGroups::ChoosePoint(const s_GM_MP_RespGroup* group, u32 player) const {
  struct s_Place {
    float distance;
    const s_GM_MP_RespPoint* point;
  };
  constexpr float AS_GOOD = 0.75f;  // of the farthest place's distance
  // A quarter of the points and one more, at most 16: 3 points keep 1, 20 keep 6, and from 60 on
  // it is 16.
  const size_t kept = std::min<size_t>(16, group->points.size() / 4 + 1);
  std::vector<s_Place> best;
  for (const u16 place : group->orders[static_cast<size_t>(crt_rand()) % group->orders.size()]) {
    const s_GM_MP_RespPoint& point = group->points[place];
    const float distance = GNT_main.server ? GNT_main.server->GetNearestPlayerDistance(point.position, player) : 0;
    // Keeps the list sorted from far to near. Equal distances go behind those already there, so
    // the shuffled order decides which of them stay. Without a server all distances are 0 and the
    // choice is purely random.
    const auto behind = std::find_if(best.begin(), best.end(), [&](const s_Place& p) { return distance > p.distance; });
    best.insert(behind, {distance, &point});
    if (best.size() > kept) best.pop_back();
  }
  while (!best.empty() && best.back().distance < best.front().distance * AS_GOOD) best.pop_back();
  // By now places below three quarters of the best are gone: with the farthest at 40, one at 29
  // has been dropped and one at 30 kept.
  return best.empty() ? nullptr : best[static_cast<size_t>(crt_rand()) % best.size()].point;
}

// ---- messages ----

void c_GM_MP_RespGroups::SendState(u32 client) const {
  s_MSG_RespGroups state;
  for (const auto& group : groups) state.groups.push_back(*group);
  GNT_main.server->Send(s_GNT_To::Client(client), SRV_RESPGROUPS_STATE, state);
}

void c_GM_MP_RespGroups::OnState(const s_MSG_RespGroups& m) {
  if (GNT_main.server) return;
  groups.clear();
  for (const s_GM_MP_RespGroup& group : m.groups) groups.push_back(std::make_unique<s_GM_MP_RespGroup>(group));
}

void c_GM_MP_RespGroups::OnChange(const s_MSG_RespGroupChange& m) {
  if (GNT_main.server) return;
  if (m.change == t_Change::ADDED) {
    // The same limit as in Create, checked again for what arrives by message.
    if (groups.size() >= RESPAWN_MAX_GROUPS) return GNT_DropMessage();
    return groups.push_back(std::make_unique<s_GM_MP_RespGroup>(m.added));
  }
  s_GM_MP_RespGroup* const group = GNT_Named(Find(m.id));
  // The server also announces a default that it does not have, which leaves the side without one.
  if (m.change == t_Change::DEFAULT) return SetDefaultForSide(m.id, m.side);
  if (!group) return;
  if (m.change == t_Change::SIDE)
    group->side = m.side;
  else
    Remove(m.id);
  // After Remove the pointer above is dead, which is why only the number is passed and looked up
  // again.
  KeepOwnChoice(m.id);
}

// Acts only if the local player had chosen this group and it is gone or no longer his side's. He
// then gets the default of his side, or 0 if it has no group.
void c_GM_MP_RespGroups::KeepOwnChoice(u32 id) {
  c_GNT_player* const player = GNT_players->GetLocalNetPlayer();
  const s_GM_MP_RespGroup* const group = Find(id);
  if (!player || player->wanted_respawn_group != id || (group && group->side == player->info.side)) return;
  player->wanted_respawn_group = GetDefaultForSide(player->info.side);
}

#include "game/net/rules/respawn_groups.h"

#include <algorithm>
#include <cmath>

#include "base/random.h"
#include "engine/scene/node.h"
#include "game/editor_tools/mp_setup.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_game.h"
#include "game/scene/entity_list.h"
#include "game/scene/node_kinds.h"
#include "game/script/sc_records.h"

c_GM_MP_RespGroups GM_MP_resp_groups;

// ---- building ----

static void CollectPoints(const s_NOD* node, u32 level_group, std::vector<s_GM_MP_RespPoint>* out) {
  if (node->kind == UDK_RESPAWN_POINT && static_cast<u32>(node->value) == level_group) {
    s_GM_MP_RespPoint point;
    node->pos->GetWorldPos(&point.position);
    const c_Vector3 forward = GAM_MAT_TransformVector({0, 1, 0}, *node->pos->GetWorldMatrixPtr());
    point.yaw = std::atan2(forward.x, forward.y);
    out->push_back(point);
  }
  for (const s_NOD* child : node->children)
    if (child->flags & NF_ENTITY) CollectPoints(child, level_group, out);
}

static void Shuffle(std::vector<u16>* order, size_t count) {
  order->resize(count);
  for (size_t i = 0; i < count; i++) (*order)[i] = static_cast<u16>(i);
  for (size_t i = 0; i < count; i++) std::swap((*order)[i], (*order)[static_cast<size_t>(crt_rand()) % count]);
}

void c_GM_MP_RespGroups::CollectPoints(s_GM_MP_RespGroup* group) const {
  constexpr size_t most = 65535;
  if (!ED_ent_list.root_nod || group->level_group.empty()) return;
  ::CollectPoints(ED_ent_list.root_nod, group->level_group_id, &group->points);
  group->points.resize(std::min(group->points.size(), most));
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
  group->id = source->id, group->extra = source->value;
  i32 level_group = 0;
  if (source->name && ED_RESPAWN_FindGroup(source->name, &level_group))
    group->level_group = source->name, group->level_group_id = static_cast<u32>(level_group);
  CollectPoints(group);
  group->has_centre = source->has_center != 0;
  if (group->has_centre) group->centre = source->center ? *source->center : GetMiddle(group->points);
  if (!GNT_main.server) return;
  s_GNT_Message<32> message(SRV_RESPGROUPS_CHANGE);
  message.WriteBits(ADDED, 4);
  GNT_Write(&message, *group);
  GNT_main.server->Send(GNT_main.server->Others(), message);
}

// ---- changes ----

s_GM_MP_RespGroup* c_GM_MP_RespGroups::Find(u32 id) {
  for (const auto& group : groups)
    if (group->id == id) return group.get();
  return nullptr;
}

int c_GM_MP_RespGroups::Contains(const s_GM_MP_RespGroup* group) const {
  return std::any_of(groups.begin(), groups.end(), [&](const auto& g) { return g.get() == group; });
}

void c_GM_MP_RespGroups::Announce(e_Change change, u32 id, u32 side) const {
  if (!GNT_main.server) return;
  s_GNT_Message<16> message(SRV_RESPGROUPS_CHANGE);
  message.WriteBits(change, 4), message.WriteBits(id, 8);
  if (change != REMOVED) message.WriteBits(side, 8);
  GNT_main.server->Send(GNT_main.server->Others(), message);
}

void c_GM_MP_RespGroups::SetSide(s_GM_MP_RespGroup* group, u32 side) {
  group->side = side;
  Announce(SIDE, group->id, side);
}

int c_GM_MP_RespGroups::Remove(u32 id) {
  for (auto& group : groups) {
    if (group->id != id) continue;
    std::swap(group, groups.back());
    groups.pop_back();
    Announce(REMOVED, id, 0);
    return 1;
  }
  return 0;
}

void c_GM_MP_RespGroups::SetDefaultForSide(u32 id, u32 side) {
  for (const auto& group : groups) {
    if (group->id == id) {
      SetSide(group.get(), side);
      group->is_default = 1;
    } else if (group->side == side) {
      group->is_default = 0;
    }
  }
  Announce(DEFAULT, id, side);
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

// ---- where to appear: one of the places farthest from everybody ----

const s_GM_MP_RespPoint* c_GM_MP_RespGroups::ChoosePoint(const s_GM_MP_RespGroup* group) const {
  struct s_Place {
    float distance;
    const s_GM_MP_RespPoint* point;
  };
  const size_t kept = std::min<size_t>(16, group->points.size() / 4 + 1);
  std::vector<s_Place> best;
  for (const u16 place : group->orders[static_cast<size_t>(crt_rand()) % group->orders.size()]) {
    const s_GM_MP_RespPoint& point = group->points[place];
    const float distance = GNT_main.server ? GNT_main.server->GetNearestPlayerDistance(point.position) : 0;
    const auto behind = std::find_if(best.begin(), best.end(), [&](const s_Place& p) { return distance > p.distance; });
    best.insert(behind, {distance, &point});
    if (best.size() > kept) best.pop_back();
  }
  return best.empty() ? nullptr : best[static_cast<size_t>(crt_rand()) % best.size()].point;
}

// ---- messages ----

void c_GM_MP_RespGroups::SendState(u32 client) const {
  s_GNT_Message<8192> message(SRV_RESPGROUPS_STATE);
  message.WriteBits(static_cast<u32>(groups.size()), 8);
  for (const auto& group : groups) GNT_Write(&message, *group);
  GNT_main.server->Send(s_GNT_To::Client(client), message);
}

void c_GM_MP_RespGroups::OnState(s_GNT_BitStream* m) {
  if (GNT_main.server) return;
  groups.clear();
  const u32 count = m->ReadBits(8);
  for (u32 i = 0; i < count && !m->failed; i++) {
    auto group = std::make_unique<s_GM_MP_RespGroup>();
    if (GNT_Read(m, group.get())) groups.push_back(std::move(group));
  }
}

void c_GM_MP_RespGroups::OnChange(s_GNT_BitStream* m) {
  if (GNT_main.server) return;
  const u32 change = m->ReadBits(4);
  if (change == ADDED) {
    auto group = std::make_unique<s_GM_MP_RespGroup>();
    if (GNT_Read(m, group.get()) && groups.size() < RESPAWN_MAX_GROUPS) groups.push_back(std::move(group));
    return;
  }
  const u32 id = m->ReadBits(8), side = change == REMOVED ? 0 : m->ReadBits(8);
  if (!GNT_IsWhole(m)) return;
  if (change == REMOVED) Remove(id);
  if (s_GM_MP_RespGroup* const group = change == SIDE ? Find(id) : nullptr) group->side = side;
  if (change == DEFAULT) SetDefaultForSide(id, side);
  if (change == REMOVED || change == SIDE) KeepOwnChoice(id);
}

void c_GM_MP_RespGroups::KeepOwnChoice(u32 id) const {
  c_GNT_player* const player = GNT_main.GetLocalNetPlayer();
  if (player && player->wanted_respawn_group == id) player->wanted_respawn_group = GetDefaultForSide(player->info.side);
}

// Groups of respawn points, owned by a side, through which players enter the game.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "game/core/messages/respawn_point.h"
#include "game/core/spans.h"

struct s_MSG_RespGroupChange;
struct s_MSG_RespGroups;
struct s_SC_MP_RespawnGroupCreate;

constexpr u32 RESPAWN_NO_SIDE = 255;
constexpr u32 RESPAWN_MAX_GROUPS = 255;

struct s_GM_MP_RespGroup {
  u32 id = 0;
  std::string level_group;  // empty: the level has none of that name
  u32 level_group_id = 0;
  std::vector<s_GM_MP_RespPoint> points;
  std::array<std::vector<u16>, 10> orders;  // shuffled places of the points
  u32 extra = 0;
  bool has_centre = false;
  c_Vector3 centre;
  u32 side = RESPAWN_NO_SIDE;
  bool is_default = false;  // of its side
};

class c_GM_MP_RespGroups {
 public:
  void Create(const s_SC_MP_RespawnGroupCreate* source);
  s_GM_MP_RespGroup* Find(u32 id);
  bool Contains(const s_GM_MP_RespGroup* group) const;
  void SetSide(s_GM_MP_RespGroup* group, u32 side);
  bool Remove(u32 id);
  void SetDefaultForSide(u32 id, u32 side);
  u32 GetDefaultForSide(u32 side) const;  // its first group without one, else 0
  // Where the player enters; null: the group has no place.
  const s_GM_MP_RespPoint* ChoosePoint(const s_GM_MP_RespGroup* group, u32 player = 0) const;
  void SendState(u32 client) const;
  void OnState(const s_MSG_RespGroups& m);
  void OnChange(const s_MSG_RespGroupChange& m);

  std::vector<std::unique_ptr<s_GM_MP_RespGroup>> groups;

 private:
  void CollectPoints(s_GM_MP_RespGroup* group, std::optional<u32> level_group) const;  // none: of all groups
  void KeepOwnChoice(u32 id);  // the local player's group may have gone
};
extern GM_OfLevel<c_GM_MP_RespGroups, GM_NotSaved<"of many players">> GM_MP_resp_groups;

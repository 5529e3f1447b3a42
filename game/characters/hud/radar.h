// The corner map: compass, target and marks of what is near.
#pragma once

#include <vector>

#include "base/math.h"
#include "base/types.h"

class c_GM_player;
class c_HUD_Quads;
struct s_SAV_Reader;
struct s_SAV_Writer;
struct s_SC_RadarProp;

enum e_GM_radar_flag : u32 {
  RADAR_PULSING = 1,
  RADAR_AT_EDGE = 2,  // stays on the map when it is too far away
  RADAR_ALWAYS = 4,   // also when the HUD shows little
};
enum e_GM_radar_icon : u32 {
  RADAR_OUT_OF_PLAY = 0,
  RADAR_FRIEND = 7,
  RADAR_MEDIC = 12,
  RADAR_AMMO = 13,
  RADAR_NO_ICON = ~0u
};

class c_GM_hud_radar {
 public:
  static constexpr u32 ITEMS = 256, MARKS = 64;
  struct s_Item {
    u32 id = 0;
    float time = 0;  // seconds left; below 0 = for good, 0 = this frame only
    c_Vector3 pos;
    u32 flags = 0;
    u32 icon = RADAR_NO_ICON;
  };
  struct s_Mark {    // somebody called
    u32 kind = 0;    // e_GM_cmdmenu_special
    float time = 0;  // seconds left
    u32 player = 0;  // id
  };

  float range = 35;  // metres from the centre to the edge
  bool target_set = false;
  c_Vector3 target;
  float pulse = 0;  // 0 to 1
  u32 next_id = 1;
  std::vector<s_Item> items;
  std::vector<s_Mark> marks;

  void SetProps(const s_SC_RadarProp* record);
  void GetProps(s_SC_RadarProp* out) const;
  void SetTarget(const c_Vector3* pos);                                // null = none
  u32 ItemAdd(const c_Vector3& pos, u32 icon, float time, u32 flags);  // its id, 0 = full
  void ItemUpdatePos(u32 id, const c_Vector3& pos);
  void ItemRemove(u32 id);
  void AddMark(u32 kind, u32 player);  // when it means something to the viewed character
  void Tick(float dt);
  void Draw(float opacity, bool reduced) const;
  void Save(const s_SAV_Writer& out) const;
  void Load(const s_SAV_Reader& in);

 private:
  struct s_Place {
    float x, y, distance;  // pixels; share of the range
  };
  bool Project(const c_Vector3& pos, bool at_edge, s_Place* out) const;
  void DrawRing(c_HUD_Quads* quads, float x, float y, float alpha) const;
  void DrawItems(c_HUD_Quads* quads, float opacity, bool reduced) const;
  bool MarkApplies(const s_Mark& mark) const;
  bool HasMark(u32 kind, u32 player) const;
  void TickMarks(float dt);
  void AddAllies();
  void AddNearbyPlayers();
  void AddNearbyPlayer(c_GM_player* player, bool medic, bool ammo);
};

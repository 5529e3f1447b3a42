// Sides of a game mode, the classes that players choose from, and the points that each rank takes.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "engine/scene/node.h"
#include "game/characters/anim/animation_events.h"
#include "game/core/spans.h"
#include "game/gui/text.h"
#include "game/players/player_info.h"

struct s_COM_IFB;
struct s_MSG_Classes;
struct s_MSG_SidePoints;
struct s_SC_MP_SideInfo;

constexpr u32 MP_MAX_CLASSES = 16;      // their places travel in 4 bits
constexpr u32 MP_NO_RANK = 0x0FFFFFFF;  // threshold behind the last rank
constexpr i32 MP_NO_POINTS = -123;      // of an unknown side

struct s_GM_MP_Side {
  u32 id = 0;
  u32 name_id = 0;
  c_GUI_String name;  // without a number
  u32 description_id = 0;
  std::string flag_picture, short_name;
  u32 value = 0;
  i32 points = 0;
  u32 colour = 0;
  std::string flag_model;
  u32 locked = 0;  // nobody may join it
  // The flag is made on first use.
  std::unique_ptr<s_NOD, void (*)(s_NOD*)> flag_node{nullptr, BES_ReleaseNOD};

  void Init(const s_SC_MP_SideInfo& source);
  void InitSpectators();
  const char16_t* GetName() const;
  const char16_t* GetDescription() const;  // null: none
  s_NOD* GetFlagModel();                   // null: none
};

struct s_GM_MP_Class {
  u32 limit = 100;  // players
  u32 required_rank = 0;
  u32 name_id = 0;
  c_GUI_String name;  // without a number
  u32 description_id = 0;
  std::string group_name;
  u32 side = 0, body_side = 0;
  std::string definition, body_equipment, head_equipment;
  std::vector<u32> weapons;  // by slot, then by number
  std::vector<u32> forced_weapons;
  std::vector<s_GNT_Ammo> ammo;
  float stamina = 100, sprint_cost = 1, speed = 1, health = 100;
  std::string icon;
  std::string idle_animation;
  std::unique_ptr<c_ske_stream, void (*)(c_ske_stream*)> idle_stream{nullptr, GAM_ANM_Release};
  u32 selected_animation = 0;

  bool Read(const s_COM_IFB* ini, const char* group);
  const char16_t* GetName() const;
  const char16_t* GetDescription() const;  // null: none
  u32 GetSlotWeapons() const;              // the first weapon of each of the slots 1 to 4, a byte each
  void Preload() const;
};

class c_GM_MP_Classes {
 public:
  u32 InitSides(const s_SC_MP_SideInfo* source, u32 count);  // how many there are now, spectators too
  u32 GetSideIndex(u32 side) const;
  const s_GM_MP_Side* FindSide(u32 side) const;
  u32 GetSideColour(u32 side) const;
  bool SetSidePoints(u32 side, i32 points);
  i32 GetSidePoints(u32 side) const;
  bool HasTwoTeams() const { return side_count > 2; }

  void LoadClasses(const char* path);
  s_GM_MP_Class* FindClass(const char* group_name);
  u32 FindCounterpart(u32 class_index, u32 side) const;  // the same class on that side; past the last: none
  s_GM_MP_Class* GetClass(u32 index) { return index < classes.size() ? &classes[index] : nullptr; }
  bool LoadRankLevels(const char* path);
  u32 GetRankLevel(u32 index) const { return index < rank_levels.size() ? rank_levels[index] : MP_NO_RANK; }

  void SendFullState(u32 client) const;
  void OnFullState(const s_MSG_Classes& m);
  void OnUpdate(const s_MSG_SidePoints& m);

  u32 side_count = 0;
  std::array<s_GM_MP_Side, 3> sides;
  std::vector<s_GM_MP_Class> classes;
  std::vector<u32> rank_levels;
};
extern GM_OfLevel<c_GM_MP_Classes, GM_NotSaved<"of many players">> GM_MP_classes;

void GM_MP_ReadHasRanks();  // what srv.rpg says of this game

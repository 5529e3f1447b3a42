// What the limbo menu's map shows: picture, legend, items of the game mode, objectives.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "base/math.h"
#include "base/types.h"
#include "engine/script/script.h"
#include "game/core/spans.h"

struct s_GNT_To;
struct s_MSG_Objectives;
struct s_SC_MP_Map_Init;
struct s_SC_MP_Map_Item;
struct s_SC_MP_Map_Objective;

struct s_GM_MP_Legend {
  u32 value[2] = {};
  std::u16string text;
};

struct s_GM_MP_MapItem {
  u32 value[2] = {};  // for the map's drawing
  c_Vector3 position;
  std::string picture, reached_picture;  // the second one once the objective is reached
  u32 objective = 0;                     // 0 = none
  u32 id = 0;
  s_SCR_Maker maker{};
};

struct s_GM_MP_MapObjective {
  u32 value = 0;
  u32 id = 0;
  u32 status = 0;  // not 0: reached
  std::string picture[2];
  u32 text_id = 0;
  std::u16string text;
  s_SCR_Maker maker{};
};

class c_GM_MP_MapInfo {
 public:
  void Init(const s_SC_MP_Map_Init* source);
  u32 AddItem(const s_SC_MP_Map_Item* source);  // its id
  u32 RemoveItem(u32 id);                       // how many are left
  void AddObjective(const s_SC_MP_Map_Objective* source);
  bool SetObjectiveStatus(u32 id, u32 status);  // true: there is one
  void SetObjectiveTexts(const s_SC_MP_Map_Objective* source);
  void ForgetEndedScripts();  // the items and objectives that they have added
  void SendObjectives(const s_GNT_To& to) const;
  void OnObjectives(const s_MSG_Objectives& m);

  std::string picture, calibration_file;
  std::vector<s_GM_MP_Legend> legend;
  std::vector<s_GM_MP_MapItem> items;
  std::vector<s_GM_MP_MapObjective> objectives;

 private:
  s_GM_MP_MapObjective* FindObjective(u32 id);
  u32 next_item = 1;         // only odd ones
  std::map<u32, bool> told;  // whether it is reached: who joins hears it before his scripts add it
};
extern GM_OfLevel<c_GM_MP_MapInfo, GM_NotSaved<"of many players">> GM_MP_map_info;

// Tells where a place of the level is on the map's picture.
struct s_GM_MP_MapCalibration {
  c_Vector3 world_a;
  float map_a[2] = {};
  c_Vector3 world_b;
  float map_b[2] = {};
  float angle = 0;
  float map_x[2] = {}, map_y[2] = {};      // on the picture, of a metre of the level
  float world_x[2] = {}, world_y[2] = {};  // the other way round

  void Load(const char* path);
  void WorldToMap(const c_Vector3& world, float* x, float* y) const;

 private:
  void Derive();
};
extern GM_OfLevel<s_GM_MP_MapCalibration, GM_NotSaved<"read with the level">> GM_MP_map_calibration;

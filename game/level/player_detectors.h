// Areas that tell the level script when a certain character enters them.
#pragma once

#include <memory>
#include <vector>

#include "base/types.h"
#include "engine/script/script.h"
#include "game/core/spans.h"

class c_GNT_player;
struct s_GM_area;
struct s_SAV_Reader;
struct s_SAV_Writer;

class c_GM_PlayerDetectors {
 public:
  u32 Create(c_GNT_player*, const s_GM_area*, u32 value);  // its id, from 1
  void Remove(u32 id);
  void ReleaseAll();
  void ForgetEndedScripts();  // those that they have made
  void Tick(float dt);
  void Save(const s_SAV_Writer& out);  // save block 12
  void Load(const s_SAV_Reader& in);

 private:
  struct s_Detector {
    u32 id = 0;
    u32 player = 0;  // handle of the network player, who may leave at any time
    std::shared_ptr<const s_GM_area> area;
    u32 value = 0;  // the script's
    s_SCR_Maker maker{};
  };
  float timer = 0;
  u32 next_id = 1;
  std::vector<s_Detector> detectors;
};
extern GM_OfLevel<c_GM_PlayerDetectors, GM_SavedIn<SAV_DETECTORS>> GM_player_detectors;

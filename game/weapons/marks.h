// What shots and explosions leave behind for a while: marks on surfaces, scorched ground, tracers, cartridge cases.
#pragma once

#include <memory>
#include <vector>

#include "base/math.h"
#include "base/types.h"
#include "engine/render/i3d_driver.h"

struct c_SPO_Sector;
struct s_NOD;

constexpr u32 WEAP_MARKS = 400, WEAP_NODE_MARKS = 50, WEAP_MARKS_PER_NODE = 64;
constexpr u32 WEAP_SCORCHES = 64, WEAP_TRACERS = 64, WEAP_CARTRIDGES = 250;
constexpr u32 WEAP_MARK_TRIANGLES = 1000;  // of all marks that are drawn in a frame

struct s_GM_DropSprite {  // a picture of the marks' texture, pixels
  float left = 0, top = 0, width = 0, height = 0;
  float size = 0;  // metres
  i32 turn = 0;    // to any side
  i32 no_kolmo = 0;
};

struct s_GM_HitMark {
  std::vector<s_I3D_VtxWT> vertices;  // three for each triangle; in the node's space when it belongs to one
  u32 alpha = 0;
  float reach = 0;  // metres from which it can be seen
  float life = 0;   // seconds; negative: for ever
};

struct s_GM_NodMarks {
  explicit s_GM_NodMarks(s_NOD* object);
  ~s_GM_NodMarks();
  s_GM_NodMarks(const s_GM_NodMarks&) = delete;
  s_GM_NodMarks& operator=(const s_GM_NodMarks&) = delete;

  s_NOD* const nod;
  std::vector<s_GM_HitMark> marks;
};

struct s_GM_ScorchMark {
  std::vector<s_I3D_VtxMap> vertices;
  c_SPO_Sector* sector = nullptr;  // its fog
  float life = 30;
};

struct s_GM_TracerStyle {
  float left = 0, top = 0, bottom = 0, width = 0;  // of the strip in the texture, 0..1
  i32 alpha = 0, alpha_range = 0;
  float half_width = 0, half_width_range = 0;
  float length = 0, length_range = 0;
  float speed = 0, speed_range = 0;
};

struct s_GM_TracerSettings {
  static constexpr u32 STYLES = 32;
  u32 texture = 0;
  float width = 1, height = 1;  // of the texture, pixels
  s_GM_TracerStyle styles[STYLES];
};

struct s_GM_TracerPath {
  static constexpr u32 POINTS = 7;  // start, four corners, end, and one where the fade-in ends
  u32 count = 0;
  c_Vector3 points[POINTS];
  float alpha[POINTS] = {};  // 0..1
  bool own = false;          // the local player's
  float speed = 0, length = 0;
  float near_limit = 0.01f;  // squared
  float half_width = 0;
  u32 colour = 0;
  const s_GM_TracerStyle* style = nullptr;
  float fade_start = 2, fade_end = 5;  // metres from the muzzle
};

struct s_GM_Tracer : s_GM_TracerPath {
  struct s_Segment {
    float start = 0, length = 0;
    c_Vector3 direction;
  };
  s_Segment segments[POINTS];
  float head = 0;  // metres along the path
  float end = 0;
};

struct s_GM_FlyOffCartridge {
  s_GM_FlyOffCartridge() = default;
  ~s_GM_FlyOffCartridge();
  s_GM_FlyOffCartridge(const s_GM_FlyOffCartridge&) = delete;
  s_GM_FlyOffCartridge& operator=(const s_GM_FlyOffCartridge&) = delete;

  s_NOD* nod = nullptr;
  s_NOD* body = nullptr;  // the part of it that flies
  float life = 0;
};

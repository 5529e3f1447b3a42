/*
 * Keeps speeds by stance in a working table beside a table of defaults, and gives the collision
 * spheres of an upright body. SetStanceRecord() fills both tables, SetSpeed() changes or restores
 * one working value, and GetSpeed() reads the working table. Write() and Read() carry that table
 * in the start status.
 */
#include "game/characters/record/move_properties.h"

#include <algorithm>
#include <cstring>

#include "engine/core/messages.h"
#include "game/characters/player.h"
#include "game/players/messages.h"
#include "game/weapons/weapon_type.h"

float c_GM_pl_moveprops::GetSpeed(u32 stance, bool running, float aim, u32 keys, const c_tweap* type) const {
  if (stance > PL_PRONE) return 0;
  const float* now = speed[stance];
  const u32 way = keys & PL_KEY_FORWARD ? 0 : keys & PL_KEY_BACK ? 1 : 2;
  float result = way ? now[PL_SPEED_WALK + way] : now[running ? PL_SPEED_RUN : PL_SPEED_WALK];
  if (stance == PL_STAND && type) result *= type->move_speed[running && !way ? 0 : 1];
  // The weapon slows the unaimed share alone: 5 m/s, an aiming speed of 2 and aim = 0.25 give 5 *
  // 0.75 + 0.25 * 2 = 4.25.
  return aim > 0 ? result * (1 - aim) + aim * now[PL_SPEED_AIM + way] : result;
}

void c_GM_pl_moveprops::SetStanceRecord(u32 stance, const float values[PL_SPEEDS]) {
  if (stance > PL_PRONE) return;
  std::copy_n(values, PL_SPEEDS, speed[stance]);
  std::copy_n(values, PL_SPEEDS, default_speed[stance]);
}

void c_GM_pl_moveprops::SetSpeed(u32 stance, u32 field, float value) {
  if (stance > PL_PRONE || field > PL_SPEED_AIM_SIDE) return;
  speed[stance][field] = value > 0 ? value : default_speed[stance][field];
}

void c_GM_pl_moveprops::Write(s_MSG_StartStatus* out, bool full) const {
  // The speeds are copied in either case, but Read() ignores them without this flag.
  out->has_speeds = full && memcmp(speed, default_speed, sizeof speed) != 0;
  memcpy(out->speeds, speed, sizeof speed);
}

void c_GM_pl_moveprops::Read(const s_MSG_StartStatus& m) {
  if (m.has_speeds) memcpy(speed, m.speeds, sizeof speed);
}

void c_GM_pl_moveprops::GetColSphs(u32 stance, s_sphere out[3]) {
  static constexpr struct {
    float z, radius;
  } SPHERES[2][3] = {{{COL_BODY_RADIUS, COL_BODY_RADIUS}, {0.93f, 0.32f}, {1.5f, 0.3f}},
                     {{COL_BODY_RADIUS, COL_BODY_RADIUS}, {0.33f, 0.01f}, {0.64f, 0.325f}}};
  // Prone has no spheres here, and out stays unfilled.
  if (stance > PL_CROUCH) return COM_message("c_GM_pl_moveprops::GetColSphs() err");
  for (u32 i = 0; i < 3; i++) out[i] = {{0, 0, SPHERES[stance][i].z}, SPHERES[stance][i].radius};
}

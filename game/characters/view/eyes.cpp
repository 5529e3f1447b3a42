// Where the eyes of a stance are.
#include <algorithm>

#include "engine/physics/prone_body.h"
#include "game/characters/player.h"

namespace {
// Height above the feet, and the way that leaning makes: side, roll and forward share one number, height.
c_Vector3 GetOffset(const float eye[PL_EYES], float aim, float lean, float move, float sprint) {
  float height = move * eye[PL_EYE_MOVE] + (1 - move) * eye[PL_EYE_STILL];
  height = height * (1 - sprint) + sprint * eye[PL_EYE_SPRINT];
  if (aim > 0) height = (1 - aim) * height + aim * ((1 - move) * eye[PL_EYE_AIM] + move * eye[PL_EYE_AIM_MOVE]);
  c_Vector3 offset{0, 0, height};
  if (lean == 0) return offset;
  const float* plain = &eye[PL_EYE_LEAN];
  const float* aimed = &eye[PL_EYE_AIM_LEAN];
  const auto way = [&](u32 i) { return aim > 0 ? (1 - aim) * plain[i] + aim * aimed[i] : plain[i]; };
  offset.x = lean * way(0);
  offset.y = lean * way(1);
  offset.z += std::fabs(lean) * way(2);
  return offset;
}

// Turns about the vertical axis so that +y looks along the heading.
c_Vector3 TurnTo(const c_Vector3& v, float heading) {
  const float s = std::sin(heading), c = std::cos(heading);
  return {v.x * c + v.y * s, v.y * c - v.x * s, v.z};
}
}  // namespace

void c_GM_player::GetEyePos(c_Vector3* out, const c_Vector3& base, u32 in_stance, float aim, float lean, float heading,
                            float move, float sprint, c_Vector3* angles) {
  in_stance = std::min<u32>(in_stance, PL_PRONE);
  if (in_stance == PL_PRONE && !lying.body && !lying.remote) {
    *out = base + lying.eye;
    if (angles) *angles = lying.eye_angles;
    return;
  }
  c_Vector3 offset = GetOffset(move_props.eye[in_stance], aim, lean, move, sprint);
  c_Vector3 look{0, -offset.y, 0};
  if (in_stance != PL_PRONE) {
    *out = base + TurnTo(offset, heading);
    look.x = view.pitch;
    look.z = heading;
    if (angles) *angles = look;
    return;
  }

  // Lying, the eye is a place on the body and tilts with it.
  c_Vector3 line;
  if (lying.body)
    COM_SNEAK2_GetLookVector(lying.body, &line);
  else
    line = lying.remote_pos[1] - lying.remote_pos[2];
  const float slope = -std::atan2(line.z, std::hypot(line.x, line.y));
  const float body_heading = std::atan2(line.x, line.y);
  offset.y = 0.1f;
  offset = TurnTo(offset, lying.yaw);
  offset.y += 0.56f;
  c_Matrix tilt;
  GAM_MAT_FromEuler(&tilt, slope, 0, body_heading);
  offset = GAM_MAT_TransformVector(offset, tilt);
  *out = base + offset;
  if (!angles) return;
  look.x = slope + view.pitch;
  look.z = lying.yaw + body_heading;
  lying.eye = offset;
  lying.eye_angles = *angles = look;
}

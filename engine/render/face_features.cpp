/*
 * Turns the weights, lids and speech of a face into one small transform for a named part. The
 * start of the name picks the kind of motion and its end the side; a name that fits none gives
 * false and leaves the matrix untouched. Every weight is clamped before use, and nothing is kept
 * between calls.
 */
#include "engine/render/face_features.h"

#include <algorithm>
#include <string_view>

#include "engine/skeleton/skeleton.h"

namespace {

// The weights of an expression; of a pair the left one comes first.
enum : u32 { BROWS_UP = 0, BROWS_SLANT = 2, EYES_RIGHT, EYES_UP, SMILE, MOUTH_WIDE, MOUTH_OPEN, LIDS };

// How far things move at weight 1.
constexpr float BROW_LIFT = 0.008f, EYE_TRAVEL = 0.003f, JAW_DROP = 0.004f;  // metres
constexpr float SLANT = 0.4f;                                                // radians
constexpr float WIDENING = 0.3f;
constexpr float LARGEST_WEIGHT = 2, SHUT = 0.08f;  // a shut eye or mouth is still a line

struct s_Move {
  c_Vector3 shift{};
  float roll = 0, width = 1, height = 1;
};

}  // namespace

bool FACE_GetFeatureMove(const c_xic_interface& face, const char* part, c_Matrix* out) {
  const std::string_view name = part;
  // Doubles as an offset into the left-right pairs: LIDS + side is 9 for "eye right" and 8 for the
  // left eye.
  const u32 side = name.ends_with(" right");
  const float outwards = side ? 1 : -1;
  const auto weight = [&](u32 index) { return std::clamp(face.weight[index], -LARGEST_WEIGHT, LARGEST_WEIGHT); };
  // Speech adds to the weight before the clamp, so 0.7 and 0.5 open the mouth by 1, not 1.2.
  const float open = std::clamp(weight(MOUTH_OPEN) + face.mouth, 0.0f, 1.0f);
  const float wide = 1 + weight(MOUTH_WIDE) * WIDENING;

  s_Move move;
  if (name.starts_with("brow "))
    move = {{0, 0, weight(BROWS_UP + side) * BROW_LIFT}, outwards * weight(BROWS_SLANT) * SLANT};
  else if (name.starts_with("eye "))
    move = {.shift = c_Vector3{weight(EYES_RIGHT), 0, weight(EYES_UP)} * EYE_TRAVEL,
            .height = std::clamp(1 - weight(LIDS + side) - face.lid[side], SHUT, 1.5f)};
  else if (name.starts_with("lip "))
    move = {.roll = outwards * weight(SMILE) * SLANT, .width = wide};
  else if (name == "mouth")
    move = {.shift = {0, 0, -open * JAW_DROP}, .width = wide, .height = std::max(open, SHUT)};
  else
    return false;
  GAM_MAT_FromPosRotScale(out, 0, move.roll, 0, move.width, 1, move.height, move.shift.x, move.shift.y, move.shift.z);
  return true;
}

// How much of a character others see: points on its body, and whether the level hides them.
#include <algorithm>

#include "engine/core/messages.h"
#include "engine/physics/level_faces.h"
#include "game/ai/agent.h"
#include "game/ai/hideout.h"
#include "game/characters/player.h"

namespace {
// GetCornerPoints is told no capacity, so its points must fit in here too; the other sets need at
// most 6.
constexpr u32 MOST = 8;

// A bone without a position adds 0 to the count, so the next one takes its slot and the result has
// no gaps.
u32 GetBones(const c_GM_player& player, std::initializer_list<u32> bones, c_Vector3* out) {
  u32 count = 0;
  for (const u32 bone : bones) count += player.GetWorldBonePos(bone, &out[count]);
  return count;
}

u32 GetVisibilityPoints(const c_GM_player& p, c_Vector3* out) {
  return GetBones(p, {SKE_HEAD, SKE_PELVIS, SKE_R_HAND, SKE_L_HAND, SKE_L_FOOT, SKE_R_FOOT}, out);
}

u32 GetLinkVisibilityPoints(const c_GM_player& p, c_Vector3* out, u32 max) {
  if (p.link.type == PL_LINK_NONE || max < 3) return 0;
  // Gathered here first because four points may be found while the caller has room for only three.
  c_Vector3 points[4];
  const u32 count = GetBones(p, {SKE_HEAD, SKE_NECK, SKE_L_CLAVICLE, SKE_R_CLAVICLE}, points);
  std::copy_n(points, std::min(count, max), out);
  return std::min(count, max);
}

// Starts with the eye in out[0]. With `at` it answers for a body imagined there in the given
// stance, otherwise for the player where it is.
u32 GetVisibilityPoints2(c_GM_player* p, c_Vector3* out, const c_Vector3& from, const c_Vector3* at, u32 in_stance) {
  const c_Vector3 place = at ? *at : p->pos;
  if (at)
    p->GetEyePos(out, place, in_stance, p->aim.posture, 0, p->view.yaw, 0, 0, nullptr);
  else
    p->GetWorldViewPos(out);
  // At right angles to the line from the observer, so the shoulders spread across its sight: seen
  // from (0, 0), a place at (0, 10) gives the side (1, 0).
  c_Vector3 side{place.y - from.y, from.x - place.x, 0};
  side.Normalize();
  // `height` is absolute while `middle` is added to the place: standing at z = 10 puts the
  // shoulders at 11.5 and the middle at 10.9.
  const auto add_shoulders = [&](float width, float height, float middle) {
    out[1] = place + side * width;
    out[2] = place - side * width;
    out[3] = place;
    out[1].z = out[2].z = height;
    out[3].z += middle;
    return 4;
  };
  switch (in_stance) {
    case PL_STAND:
      return add_shoulders(0.35f, place.z + 1.5f, 0.9f);
    case PL_CROUCH:
      return add_shoulders(0.33f, out[0].z - 0.1f, 0.5f);
    // A lying body is long, so its corners turn with the view's yaw and not towards the observer.
    case PL_PRONE: {
      static constexpr c_Vector3 CORNERS[] = {
          {0.35f, 0.6f, 0.25f}, {-0.35f, 0.6f, 0.25f}, {-0.35f, -0.7f, 0.2f}, {0.35f, -0.7f, 0.2f}};
      c_Matrix turn;
      GAM_MAT_RotationZ(&turn, p->view.yaw);
      out[1] = place + c_Vector3{0, 0, 0.2f};
      for (u32 i = 0; i < 4; i++) out[2 + i] = place + GAM_MAT_TransformVector(CORNERS[i], turn);
      return 6;
    }
    default:
      COM_message("_GetVisibilityPoints error");
      return 1;
  }
}
}  // namespace

// Tries the sets of points in order, link, barrier or ladder, hiding pose, plain stance, until one
// gives any. With `at` only the last fits, as the others describe the body where it is now. The
// result is the mean rate: 1, 1, 0 and 0 give 0.5.
float c_GM_player::GetVisibility(const c_Vector3& from, c_Vector3* seen, const c_Vector3* at, u32 in_stance,
                                 bool first_only) {
  if (!at && !walkers.IsPointSeenByWalker(from)) return 0;
  c_Vector3 points[MOST];
  u32 count = at ? 0 : GetLinkVisibilityPoints(*this, points, MOST);
  if (!count && !at && (bar_move.active || ladder.ladder)) count = GetVisibilityPoints(*this, points);
  if (!count && !at && ai) count = ai->hide_pose.GetCornerPoints(*this, points);
  if (!count) count = GetVisibilityPoints2(this, points, from, at, in_stance);
  float rates[MOST] = {};
  if (first_only) {  // a shimmer through leaves is not enough
    const c_Vector3* const clear = std::find_if(
        points, points + count, [&](const c_Vector3& point) { return COM_COL_IsAnyVisible(&from, &point, 1); });
    if (seen && clear != points + count) *seen = *clear;
    // Whole or nothing: one clear point gives 1, none gives 0.
    return clear != points + count;
  }
  COM_COL_AreVisible(&from, points, count, rates);
  const float* const first = std::find_if(rates, rates + count, [](float rate) { return rate > 0; });
  if (first == rates + count) return 0;
  // This is the first visible point and not the best one, so the order within each set matters.
  if (seen) *seen = points[first - rates];
  float sum = 0;
  for (u32 i = 0; i < count; i++) sum += rates[i];
  return sum / static_cast<float>(count);
}

bool c_GM_player::IsVisibleFromPointEx(const c_Vector3& from, const c_Vector3& at, u32 in_stance, bool pre_test) {
  if (pre_test && !walkers.IsPointSeenByWalker(from)) return false;
  c_Vector3 points[MOST];
  return COM_COL_IsAnyVisible(&from, points, GetVisibilityPoints2(this, points, from, &at, in_stance));
}

// Tests six fixed points of a body in the frame of the corner; the player itself matters only for
// the pre-test.
bool c_GM_player::IsVisibleFromPoint(const c_Vector3& from, const s_GM_pl_ai_cornerref* place, bool pre_test) {
  if (pre_test && !walkers.IsPointSeenByWalker(from)) return false;
  static constexpr c_Vector3 BODY[] = {{0.24f, -0.06f, 1.2f},  {-0.3f, 0, 1.3f},     {0.27f, -0.08f, 0.2f},
                                       {-0.27f, -0.08f, 0.2f}, {0.2f, -0.18f, 1.7f}, {-0.2f, -0.18f, 1.7f}};
  c_Matrix frame;
  place->GetPlacement(&frame);
  c_Vector3 points[std::size(BODY)];
  for (u32 i = 0; i < std::size(BODY); i++) GAM_MAT_TransformPoint(&points[i], BODY[i], frame);
  return COM_COL_IsAnyVisible(&from, points, std::size(BODY));
}

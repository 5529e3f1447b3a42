// The last metres of a move may be a jump or a roll, when an animation has just that length.
#include <optional>

#include "engine/physics/level_faces.h"
#include "game/ai/agent.h"
#include "game/ai/navigation/outline.h"
#include "game/characters/player.h"
#include "game/players/who_plays.h"

namespace {

// Tries to cover the rest of a move with one jump or roll. DoTick_SpecialMove first checks that
// the player is on or near the ground, with no overlay and no watch. TrySpecialMove then looks for
// an animation that fits the flat distance to way_target. The way left must run straight and be
// crossed by an obstacle before StartSpecialMove is asked. A careful, fighting character tries the
// combat motions first.
struct s_Motion {
  u32 anim_class = 0, number = 0, end_stance = 0;
  float offset[3] = {};
};

// 0: it cannot jump from this posture.
u32 GetJumpNumber(const c_GM_player& player) {
  const bool aims = player.aim.weight > 0.5f;
  if (player.stance.now == PL_STAND) return aims ? ANIM_AIM_JUMP : ANIM_JUMP;
  // A crouching player can jump just while it aims. The 0 makes PickMotion give up, unless combat
  // motions are wanted.
  return player.stance.now == PL_CROUCH && aims ? u32{ANIM_CROUCH_AIM_JUMP} : 0;
}

std::optional<s_Motion> PickMotion(c_GM_pl_ai* ai, float length, bool combat) {
  constexpr float CLOSE_COMBAT = 14;
  const u32 number = combat ? 0 : GetJumpNumber(*ai->player);
  if (!combat && !number) return std::nullopt;
  float distance = 0;
  // Jumps use the first list. Combat motions do so only with a known enemy nearer than 14; with
  // none known they take the other.
  const bool first_list = !combat || (ai->situation.NearestKnown(&distance) && distance < CLOSE_COMBAT);
  s_Motion motion;
  const s_GAM_AnimMotionList* const lists = c_GM_pl_anims::GetClassTable(
      combat ? GAM_AnimDB.motions_a : GAM_AnimDB.motions_b, ai->player->anims.GetWeaponAnimClass(), &motion.anim_class);
  motion.number = lists->Choose(length, first_list, &motion.end_stance, motion.offset, number);
  return motion.number ? std::optional(motion) : std::nullopt;
}

// Something lies across the whole width of the way, and nobody stands in it.
bool CrossesObstacle(const c_GM_player& player, const c_Vector3& way) {
  constexpr float SPREAD = 1.5f, HALF_WIDTH = 0.3f;
  const auto raised = [&](float height) { return player.pos + c_Vector3(0, 0, height); };
  const c_Vector3 from[] = {raised(0.9f), raised(0), raised(1.7f)};
  const c_Vector3 to[] = {from[0] + way, from[1] + way, from[2] + way};
  if (GNT_players->IsLineBlockedByPlayers(from, to, std::size(from), SPREAD, &player)) return false;

  // The way turned by 90 degrees and cut to 0.3: a way of (0, 2, 0) gives (-0.3, 0, 0). The
  // division needs a length above zero, which TrySpecialMove has checked.
  const c_Vector3 left = c_Vector3(-way.y, way.x, 0) * (HALF_WIDTH / way.Length());
  const c_Vector3 starts[] = {raised(0.2f) + left, raised(0.2f) - left, raised(0.7f) + left,
                              raised(0.7f) - left, raised(1.2f) + left, raised(1.2f) - left};
  const c_Vector3 lines[] = {way, way, way, way, way, way};
  return COL_GetLinesCollision(starts, lines, std::size(starts), true);
}

}  // namespace

bool c_GM_pl_ai_move::RunsStraight(c_Vector3 direction) const {
  constexpr float NO_LENGTH = 0.02f, STRAIGHT = 0.97f;
  for (size_t i = way_index + 1; i < way_points.size(); i++) {
    const c_Vector3 segment = outline::Flat(way_points[i].pos - way_points[i - 1].pos);
    const float length = segment.Length();
    if (length <= NO_LENGTH) continue;
    // Each segment is compared with the last one that was long enough, not with the first. A bend
    // of 10 degrees passes (cosine 0.985) and one of 15 does not (0.966), but two of 10 in a row
    // pass.
    if (segment.Dot(direction) < STRAIGHT * length) return false;
    direction = segment.DivBy(length);
  }
  return true;
}

bool c_GM_pl_ai_move::TrySpecialMove(bool combat) {
  constexpr float LEVEL = 0.5f;
  c_GM_player& player = Player();
  const c_Vector3 way = outline::Flat(way_target - player.pos);
  const float length = way.Length();
  if (std::fabs(way_target.z - player.pos.z) > LEVEL || length == 0) return false;
  const auto motion = PickMotion(owner, length, combat);
  if (!motion) return false;
  if (RunsStraight(way.DivBy(length))) {
    if (!CrossesObstacle(player, way)) return false;
    const auto& [x, y, z] = motion->offset;
    const float heading = std::atan2(way.x, way.y);
    if (player.StartSpecialMove(motion->anim_class, motion->number, heading, way_target, motion->end_stance, {x, y, z}))
      return true;
  }
  return combat && TrySpecialMove(false);
}

bool c_GM_pl_ai_move::DoTick_SpecialMove() {
  constexpr u32 NO_SPECIAL_MOVES = 4;  // beside the flags of the variations
  const c_GM_player& player = Player();
  // A move under way counts as success, and no second one is started over it.
  if (player.spec_move.active) return true;
  if (player.anims.anim_flags & NO_SPECIAL_MOVES || player.anims.overlay_count || watch.status != AI_WATCH_NOTHING)
    return false;
  return player.state_flags & (PL_ON_GROUND | PL_GROUND_NEAR) && TrySpecialMove(careful && owner->IsFighting());
}

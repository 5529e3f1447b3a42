/*
 * Makes the limp pose of a fallen body out of one number. The number picks a row of hand-set
 * angles, decides whether it is mirrored and seeds the small deviations, so equal numbers give
 * equal poses. SKE_GetLyingKind takes the same remainder as SKE_Lie and so names the row without
 * building the pose. The result holds joint turns, and beside them the roll, the aside angle and
 * the joints that rest on the body, for the caller to apply.
 */
#include "engine/skeleton/lying.h"

#include "base/numbers.h"
#include "base/random.h"
#include "engine/skeleton/quaternion.h"
#include "engine/skeleton/skeleton.h"

namespace {

// Degrees. Left and right, seen from the body itself.
struct s_Way {
  float roll;         // to its right
  float bend, twist;  // of the trunk, towards its right
  float head;         // turned to its right
  struct s_Arm {
    float away;   // from the body; 180 is beside the head
    float elbow;  // above 0 the hand goes on in that way, below it comes back
    bool on_body;
  } arm[2];
  struct s_Leg {
    float away;
    float out;       // the kneecap turns out
    float knee;      // bent
    float drawn_up;  // the thigh, before the body
  } leg[2];
};

// Within a row the left arm and leg come before the right ones; SKE_Lie relies on that order.
const s_Way ON_BACK[] = {
    {0, 6, 0, 50, {{18, -100, true}, {62, 70, false}}, {{30, 75, 70, 10}, {8, 35, 8, 0}}},
    {45, 0, -40, -45, {{70, 30, false}, {30, -40, false}}, {{0, 10, 85, 55}, {4, 10, 60, 35}}},
    {0, -10, 0, 35, {{140, 40, false}, {20, 25, false}}, {{6, 30, 12, 0}, {16, 60, 45, 8}}},
    {-25, 8, 20, -60, {{24, 20, false}, {115, 60, false}}, {{12, 50, 30, 10}, {0, 5, 75, 45}}},
    {0, 12, 8, -30, {{40, -70, false}, {22, -105, true}}, {{4, 30, 6, 0}, {35, 80, 95, 12}}},
    {75, 10, -15, 20, {{80, 50, false}, {60, 70, false}}, {{0, 0, 80, 70}, {0, 0, 50, 40}}},
};
const s_Way ON_FACE[] = {
    {0, 8, 0, 70, {{25, 10, false}, {115, 75, false}}, {{5, 20, 5, 0}, {48, 80, 85, 10}}},
    {20, -8, -10, -65, {{150, 30, false}, {35, -60, false}}, {{30, 70, 60, 5}, {5, 10, 10, 0}}},
    {0, 14, 0, 75, {{60, 95, false}, {15, 15, false}}, {{10, 15, 25, 0}, {20, 40, 35, 0}}},
    {-60, 6, 25, 30, {{50, 60, false}, {75, 60, false}}, {{0, 0, 45, 30}, {0, 10, 80, 65}}},
    {0, -12, 6, -70, {{100, 80, false}, {160, 15, false}}, {{25, 45, 40, 0}, {8, 15, 6, 0}}},
    {35, 5, -30, 60, {{30, 40, false}, {90, 85, false}}, {{0, 10, 70, 45}, {6, 10, 20, 5}}},
};
constexpr u32 KINDS = std::size(ON_BACK);
// One row number serves both tables, so they must stay equally long.
static_assert(std::size(ON_FACE) == KINDS);

s_Quat Turn(float x, float y, float z) { return QUAT_FromEuler(c_Vector3(x, y, z) * DEGREE); }

}  // namespace

u32 SKE_GetLyingKind(u32 way) { return way % KINDS; }

s_SKE_Lying SKE_Lie(bool on_face, u32 way) {
  constexpr u32 ARM[] = {SKE_L_UPPERARM, SKE_R_UPPERARM}, LEG[] = {SKE_L_THIGH, SKE_R_THIGH};
  constexpr float LIMBS = 14, TRUNK = 6, ASIDE = 35;  // degrees by which two of a kind differ
  constexpr float PALM_UP = 80;
  const s_Way* const ways = on_face ? ON_FACE : ON_BACK;
  const s_Way& like = ways[way % KINDS];
  // With six kinds, ways 0 to 5 are plain, 6 to 11 mirrored, 12 to 17 plain again. Way 8 is row 2,
  // mirrored.
  const bool mirrored = way / KINDS & 1;
  // Mirroring takes two steps: this sign flips roll, trunk and head, and side ^ mirrored below
  // swaps the limbs. One without the other would mix two different poses.
  const float right = mirrored ? -1 : 1;
  s_CRT_Rand chance{way * 2654435761u};  // else neighbours would begin alike
  s_SKE_Lying lying;
  lying.roll = right * like.roll * DEGREE;
  // The draws from chance come in a fixed order. One more draw in between changes everything after
  // it, and so the look of existing ways.
  lying.aside = chance.Symmetric(ASIDE * DEGREE);
  s_Quat* turn = lying.pose.turn;
  for (u32 side = 0; side < 2; side++) {
    const s_Way::s_Arm& arm = like.arm[side ^ mirrored];
    const s_Way::s_Leg& leg = like.leg[side ^ mirrored];
    // The tables measure away from the body on both sides; this sign makes opposite turns of equal
    // numbers.
    const float out = side ? 1 : -1;
    turn[ARM[side]] = Turn(0, out * (arm.away + chance.Symmetric(LIMBS)), 0);
    // Counts on the bone numbers: the forearm follows the upper arm, then the hand, then eight
    // finger joints.
    turn[ARM[side] + 1] = Turn(0, out * (arm.elbow + chance.Symmetric(LIMBS)), arm.on_body ? out * 35 : 0);
    // Bit number is bone number, and the bit stands for the hand, not the arm.
    if (arm.on_body) lying.on_body |= 1ull << (ARM[side] + 2);
    turn[ARM[side] + 2] = Turn(0, 0, out * (on_face ? -PALM_UP : PALM_UP));
    // Drawn once for each hand, so its finger joints curl alike.
    const float curl = -38 + chance.Symmetric(12);
    for (u32 finger = ARM[side] + 3; finger < ARM[side] + 11; finger++) turn[finger] = Turn(0, out * curl, 0);
    // The knee varies by a share and not by fixed degrees. An 8 degree knee stays between 6 and
    // 10, where a spread of 14 could bend it backwards.
    const float away = leg.away + chance.Symmetric(LIMBS / 2), knee = leg.knee * (1 + chance.Symmetric(0.25f));
    // The left factor acts first: the leg turns about its own length, then swings up and aside.
    turn[LEG[side]] = Turn(0, 0, out * leg.out) * Turn(-leg.drawn_up, out * away, 0);
    turn[LEG[side] + 1] = Turn(knee, 0, 0);
    turn[LEG[side] + 2] = Turn(on_face ? 50 : 20, 0, 0);
  }
  const float bend = right * like.bend + chance.Symmetric(TRUNK), twist = right * like.twist + chance.Symmetric(TRUNK);
  // Two bones in a chain share the angle, and the child inherits its parent's turn: a bend of 6
  // becomes 3 and 3. Neck and head split theirs in the same way.
  turn[SKE_SPINE] = turn[SKE_SPINE1] = Turn(0, bend / 2, twist / 2);
  const float head = right * like.head + chance.Symmetric(TRUNK);
  turn[SKE_NECK] = turn[SKE_HEAD] = Turn(0, 0, head / 2);
  return lying;
}

// What one hideout answers about its shape.
#include <algorithm>
#include <tuple>

#include "base/random.h"
#include "engine/core/angles.h"
#include "engine/files/block_fields.h"
#include "engine/physics/geometry.h"
#include "game/ai/hideout.h"

// ---- heights ----

static float Between(const s_GM_HideProfile& profile, u32 sample, u32 next, float share) {
  // Mixes two stored bytes and scales them back to a height. Base 2, scale 2, bytes 0 and 255 and
  // a share of 0.25 give 2 + 2 * 63.75 / 255 = 2.5.
  return profile.base + profile.scale * (profile.heights[sample] * (1 - share) + profile.heights[next] * share) / 255;
}

float s_GM_HideProfile::GetHeight(float t) const {
  constexpr u32 LAST = HIDE_SAMPLES - 1;
  // The value is held between 0 and 1 before it becomes an index; written this way round, the test
  // also turns a value that is not a number into 0.
  const float at = (t > 0 ? std::min(t, 1.0f) : 0) * LAST;
  const u32 sample = static_cast<u32>(at);
  // At t = 1 the sample is already the last, so the next one is capped to stay inside the array,
  // and its share is 0.
  return Between(*this, sample, std::min(sample + 1, LAST), at - static_cast<float>(sample));
}

float s_GM_HideCircle::GetHeight(float angle) const {
  const float at = COM_hlp_SetZero2Pi(angle) * HIDE_SAMPLES / TWO_PI;
  // An angle that rounds up to a full turn would give an index past the end. Capped, it yields the
  // last sample with a share of 1, which is the height of sample 0.
  const u32 sample = std::min(static_cast<u32>(at), HIDE_SAMPLES - 1);
  return Between(profile, sample, (sample + 1) % HIDE_SAMPLES, at - static_cast<float>(sample));
}

// ---- corners ----

static std::pair<u32, float> GetNearestOnArms(const s_GM_HideExtended& corner, const c_Vector3& point) {
  c_Vector3 nearest[2];
  float t[2];
  for (u32 end : {0, 1}) t[end] = CALC_NearestPointLineSegment(&point, &corner.pos, &corner.ends[end], &nearest[end]);
  // On a tie, as when the point is nearest to the corner itself, the second arm is chosen.
  const u32 end = point.Dist2(nearest[0]) < point.Dist2(nearest[1]) ? 0 : 1;
  return {end, t[end]};
}

// Both results are filled in even when the answer is false. The limit is a share of the arm, so on
// an arm of 2 metres anything within 2 centimetres of the corner is refused.
bool s_GM_HideExtended::FindNearestEnd(const c_Vector3& point, u32* end, float* t) const {
  constexpr float AT_THE_CORNER = 0.01f;
  std::tie(*end, *t) = GetNearestOnArms(*this, point);
  return *t >= AT_THE_CORNER;
}

void s_GM_HideExtended::GetEndPos(u32 end, float t, c_Vector3* out) const {
  *out = pos + ends[end] * t;
  // The measured ground replaces the height of the straight arm.
  out->z = GetEndHeight(end, t);
}

void s_GM_HideExtended::GetEndMatrix(u32 end, float t, c_Matrix* out) const {
  c_Vector3 at;
  GetEndPos(end, t, &at);
  GAM_MAT_FromEulerPos(out, 0, 0, headings[end], at.x, at.y, at.z);
}

// ---- who holds it ----

c_GM_Hideout* c_GM_Hideout::TryOccupy(c_GM_player* character) {
  // A hideout that is held is refused to everybody, including the character already holding it.
  if (occupant) return nullptr;
  occupant = character;
  return this;
}

void c_GM_Hideout::Leave(const c_GM_player* character) {
  // A character that does not hold the place cannot free it for the one who does.
  if (occupant == character) occupant = nullptr;
}

void c_GM_Hideout::SaveRef(const s_SAV_Writer& out, const c_GM_Hideout* hideout) {
  // A kind of 0 stands for no hideout, so no real kind may have that value. LoadRef must read
  // exactly what is written here.
  const u32 kind = hideout ? u32{hideout->GetKind()} : 0;
  out.Value(kind);
  // The centre of the bounds is saved because FindHideout compares with it. Measuring moves points
  // and corners but not their bounds, so it still matches.
  if (hideout) out.Value(hideout->sphere.center);
}

c_GM_Hideout* c_GM_Hideout::LoadRef(const s_SAV_Reader& in) {
  const u32 kind = in.Word();
  if (!kind) return nullptr;
  c_Vector3 centre;
  in.Block(&centre, sizeof centre);
  // The answer is null when no hideout of that kind lies close enough to the saved centre.
  return GM_entities.FindHideout(kind, centre);
}

// ---- places on it ----

static c_Vector3 GetFirstPos(const c_GM_Hideout& hideout) {
  if (const auto* line = hideout.Line()) return line->a;
  if (const auto* circle = hideout.Circle()) return circle->centre;
  return hideout.Point() ? hideout.Point()->pos : hideout.Extended()->pos;
}

// A line is represented by its middle, any other shape by its first position: the point, the
// circle's centre or the corner.
void c_GM_Hideout::GetRefPos(c_Vector3* out) const {
  *out = Line() ? (Line()->a + Line()->b) * 0.5f : GetFirstPos(*this);
}

void c_GM_Hideout::GetRndPos(c_Vector3* out) const {
  *out = GetFirstPos(*this);
  if (const auto* line = Line()) {
    *out += (line->b - line->a) * GAM_FRand();
  } else if (const auto* circle = Circle()) {
    const float heading = GAM_FRandSym(PI);
    *out += c_Vector3(std::sin(heading), std::cos(heading), 0) * circle->radius;
  } else if (const auto* corner = Extended()) {
    // The share is drawn in a statement of its own, which fixes the order of the two random calls.
    const float t = GAM_FRand();
    *out += corner->ends[crt_rand() & 1] * t;
  }
}

void c_GM_Hideout::GetNearestPos(const c_Vector3& point, c_Vector3* out) const {
  c_Vector3 nearest = GetFirstPos(*this);
  if (const auto* line = Line()) {
    const c_Vector3 along = line->b - line->a;
    // The nearest place on the straight line gives x, y and the share t; the height is then taken
    // from the profile.
    const float t = CALC_NearestPointLineSegment(&point, &line->a, &along, &nearest);
    nearest.z = line->GetHeight(t);
  } else if (const auto* circle = Circle()) {
    // The angle starts at +x, as GetSamplePos and the circle's GetHeight expect. From the exact
    // centre it is 0, so the place on the +x side is chosen.
    const float angle = std::atan2(point.y - nearest.y, point.x - nearest.x);
    nearest += c_Vector3(std::cos(angle), std::sin(angle), 0) * circle->radius;
    nearest.z = circle->GetHeight(angle);
  } else if (const auto* corner = Extended()) {
    const auto [end, t] = GetNearestOnArms(*corner, point);
    corner->GetEndPos(end, t, &nearest);
  }
  *out = nearest;
}

// ---- distances ----

// The least that `measure` gives for the segments of a shape that is no circle; a point is one without length.
static float LeastOfSegments(const c_GM_Hideout& hideout, auto&& measure) {
  const c_Vector3 from = GetFirstPos(hideout);
  // A corner is measured along both arms and the smaller result counts. A point passes its own
  // position twice, and measure has to cope with that.
  if (const auto* corner = hideout.Extended())
    return std::min(measure(from, from + corner->ends[0]), measure(from, from + corner->ends[1]));
  return measure(from, hideout.Line() ? hideout.Line()->b : from);
}

static float Square(float value) { return value * value; }

float c_GM_Hideout::PointDistance2(const c_Vector3& point) const {
  // The distance is to the rim, from inside as well as outside: the centre of a circle of radius 5
  // gives 25.
  if (const auto* circle = Circle()) return Square(point.Dist(circle->centre) - circle->radius);
  return LeastOfSegments(*this, [&](const c_Vector3& a, const c_Vector3& b) {
    const c_Vector3 along = b - a;
    c_Vector3 nearest;
    CALC_NearestPointLineSegment(&point, &a, &along, &nearest);
    return point.Dist2(nearest);
  });
}

float c_GM_Hideout::NearestDistance2(const c_GM_Hideout& other) const {
  if (Point()) return other.PointDistance2(Point()->pos);
  if (other.Point()) return PointDistance2(other.Point()->pos);
  if (const auto* circle = Circle()) {
    // Circles of radius 2 and 3 whose centres are 10 apart give 10 - 3 - 2 = 5, squared 25. Shapes
    // that reach into the circle give 0 because of the cap below.
    const float distance = other.Circle() ? circle->centre.Dist(other.Circle()->centre) - other.Circle()->radius
                                          : std::sqrt(other.PointDistance2(circle->centre));
    return Square(std::max(0.0f, distance - circle->radius));
  }
  // Only a line or a corner gets here. Turning the question round sends it to the circle branch
  // above, so it cannot go back and forth.
  if (other.Circle()) return other.NearestDistance2(*this);
  // Each segment of one shape is compared with each of the other, so two corners need four
  // comparisons.
  return LeastOfSegments(*this, [&](const c_Vector3& a, const c_Vector3& b) {
    return LeastOfSegments(
        other, [&](const c_Vector3& c, const c_Vector3& d) { return CALC_LineSegLineSegDist2(&a, &b, &c, &d); });
  });
}

// ---- directions ----

u32 c_GM_Hideout::GetDirectionMask(const c_Vector3& origin, const c_Vector3* points, u32 count, const u8* use) {
  u32 mask = 0;
  for (u32 i = 0; i < count; i++) {
    // Without a use list every point counts.
    if (use && !use[i]) continue;
    const float heading = COM_hlp_SetZero2Pi(std::atan2(points[i].x - origin.x, points[i].y - origin.y));
    // Bit i covers the headings from i up to i + 1 steps. A point due +x has heading PI / 2 and
    // sets bit HIDE_SAMPLES / 4; the remainder catches a heading rounded up to a full turn.
    mask |= 1u << static_cast<u32>(heading * HIDE_SAMPLES / TWO_PI) % HIDE_SAMPLES;
  }
  return mask;
}

void c_GM_Hideout::GetSectorToPoint(const c_Vector3& point, float* low, float* high) const {
  constexpr float HALF_WIDTH = PI / 3;
  const c_Vector3 to = point - GetFirstPos(*this);
  // The limits are not brought back into one turn, so low can fall below -PI and high can exceed
  // PI. GetFacingRange evens this out with ShiftTowards.
  const float heading = std::atan2(to.x, to.y);
  *low = heading - HALF_WIDTH;
  *high = heading + HALF_WIDTH;
}

static float ShiftTowards(float angle, float other) {
  // Moves an angle by at most one turn to bring it near the other: 3 seen from -3 is 6 away and
  // becomes about -3.28.
  return angle - other > PI ? angle - TWO_PI : other - angle > PI ? angle + TWO_PI : angle;
}

void c_GM_Hideout::GetFacingRange(const c_Vector3* points, u32 count, float* low, float* high) const {
  if (!count) {
    // With no points to face, any direction will do, so the range is a full turn around a random
    // middle.
    const float middle = GAM_FRand() * PI;
    *low = middle - PI;
    *high = middle + PI;
    return;
  }
  GetSectorToPoint(points[0], low, high);
  // Each further point narrows the range to what the sectors share. Headings 0 and 0.5 give -1.05
  // to 1.05 and -0.55 to 1.55, which leaves -0.55 to 1.05. Sectors with nothing in common can
  // leave low above high.
  for (u32 i = 1; i < count; i++) {
    float from, to;
    GetSectorToPoint(points[i], &from, &to);
    *low = std::max(*low, ShiftTowards(from, *low));
    *high = std::min(*high, ShiftTowards(to, *high));
  }
  *low = ShiftTowards(*low, *high);
}

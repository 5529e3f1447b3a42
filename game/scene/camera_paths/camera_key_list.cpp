/*
 * Keeps a curve through keys as cubic segments, each with a point and a tangent at both ends.
 * Several keys make one segment fewer, while a lone key sits at the start of a segment whose end
 * means nothing. An inner key is stored twice, as the end of one segment and the start of the
 * next, and the two sides may differ. Time counts in keys: the whole part picks the segment, the
 * rest the place in it. Eased evaluation builds a segment's table of lengths on first use, so
 * changes to its points or tangents must empty that table.
 */
#include "game/scene/camera_paths/camera_key_list.h"

#include <algorithm>

#include "engine/physics/geometry.h"

// Hermite weights: t = 0 gives p0 and t = 1 gives p1. At 0.5 the points weigh 0.5 each and the
// tangents 0.125 and -0.125.
c_Vector3 s_CAM_Segment::Eval(float t) const {
  const float square = t * t, cube = square * t;
  return p0 * (2 * cube - 3 * square + 1) + t0 * (cube - 2 * square + t) + p1 * (3 * square - 2 * cube) +
         t1 * (cube - square);
}

c_Vector3 s_CAM_Segment::EvalSecondDerivative(float t) const {
  return p0 * (12 * t - 6) + t0 * (6 * t - 4) + p1 * (6 - 12 * t) + t1 * (6 * t - 2);
}

void s_CAM_Segment::BuildArcTable() {
  // A filled table is taken as up to date.
  if (!arc.empty()) return;
  const auto step = [](u32 k) { return static_cast<float>(k) / (SAMPLES - 1); };
  float length[SAMPLES] = {};
  for (u32 k = 1; k < SAMPLES; k++) length[k] = length[k - 1] + Eval(step(k)).Dist(Eval(step(k - 1)));

  // Entries that the loop does not reach stay 1, the end of the segment.
  arc.assign(SAMPLES, 1);
  // `j` is not reset, because the wanted length only grows with `k`.
  for (u32 k = 0, j = 1; k < SAMPLES; k++) {
    // With five samples and lengths 0, 1, 3, 6, 10, the middle entry wants 5. That lies between 3
    // and 6, so it becomes 0.5 + 0.25 * 2 / 3 = 0.667.
    const float wanted = step(k) * length[SAMPLES - 1];
    while (j < SAMPLES && !(length[j] > wanted)) j++;
    // Reached for the full length, which no sample exceeds, and at once for a segment of no
    // length. Past this point length[j] > length[j - 1], so the division has a divisor above 0.
    if (j == SAMPLES) break;
    arc[k] = std::lerp(step(j - 1), step(j), (wanted - length[j - 1]) / (length[j] - length[j - 1]));
  }
}

float s_CAM_Segment::EaseToParam(float fraction) {
  BuildArcTable();
  // Above 1 the motion starts slowly, below -1 it ends slowly: half the time gives 0.25 of the way
  // for 2 and 0.75 for -2. An ease of 0 is at the end at once.
  const float eased = ease >= 0 ? std::pow(fraction, ease) : 1 - std::pow(1 - fraction, -ease);
  const float place = eased * (SAMPLES - 1);
  // Put this way round it catches NaN as well as the end, and keeps i + 1 inside the table.
  if (!(place < SAMPLES - 1)) return arc.back();
  const u32 i = static_cast<u32>(place);
  return std::lerp(arc[i], arc[i + 1], place - i);
}

u32 c_CAM_KeyList::AddKey(const c_Vector3& point, const c_Vector3& tangent) {
  // The first key opens a segment, the second completes it, and each later one starts a new
  // segment from the last end, whose incoming tangent it copies. Returns the new key's index.
  if (count == 0)
    segs.push_back({point, tangent});
  else if (count == 1)
    segs[0] = {segs[0].p0, segs[0].t0, point, tangent, segs[0].ease};
  else
    segs.push_back({segs.back().p1, segs.back().t1, point, tangent});
  return count++;
}

bool c_CAM_KeyList::InsertKey(u32 index, const c_Vector3& point, const c_Vector3* given) {
  if (index > count) return false;
  const c_Vector3 tangent = given ? *given : c_Vector3();
  if (index == count) {
    AddKey(point, tangent);
    return true;
  }
  if (index > 0) {
    s_CAM_Segment& split = segs[index - 1];
    // Copied before `split` is overwritten, and `split` is done with before the insertion, which
    // can move the segments. The later half keeps the ease; the earlier gets the default.
    const s_CAM_Segment first{split.p0, split.t0, point, tangent};
    split = {point, tangent, split.p1, split.t1, split.ease};
    segs.insert(segs.begin() + index - 1, first);
  } else if (count == 1) {
    // The lone key moves to the end of its segment; no second one is needed.
    segs[0] = {point, tangent, segs[0].p0, segs[0].t0, segs[0].ease};
  } else {
    segs.insert(segs.begin(), {point, tangent, segs[0].p0, segs[0].t0});
  }
  count++;
  return true;
}

bool c_CAM_KeyList::RemoveKey(u32 index) {
  if (index >= count) return false;
  // The only segment must stay to hold the remaining key. If the last key goes, lowering the count
  // is enough.
  if (count == 2) {
    if (index == 0) segs[0] = {segs[0].p1, segs[0].t1, {}, {}, segs[0].ease};
  } else if (index == 0) {
    segs.erase(segs.begin());
  } else if (index == count - 1) {
    segs.pop_back();
  } else {
    s_CAM_Segment& joined = segs[index - 1];
    // The joined segment keeps the ease of its first half.
    joined = {joined.p0, joined.t0, segs[index].p1, segs[index].t1, joined.ease};
    // Makes the previous key's incoming side equal to its outgoing one, so a break between its
    // sides disappears. Needs the old count and indices, hence before the erasure.
    SetKeyPoint(index - 1, joined.p0, CAM_SIDE_INCOMING);
    SetKeyTangent(index - 1, joined.t0, CAM_SIDE_INCOMING);
    segs.erase(segs.begin() + index);
  }
  count--;
  return true;
}

bool c_CAM_KeyList::Write(u32 index, t_Field outgoing, t_Field incoming, const c_Vector3& value, e_CAM_KeySide side) {
  if (index >= count) return false;
  const auto write = [&](s_CAM_Segment& segment, t_Field field) {
    segment.*field = value;
    // The lengths no longer fit the changed curve.
    segment.arc.clear();
  };
  const bool both = side == CAM_SIDE_BOTH;
  if (index > 0 && (both || side == CAM_SIDE_INCOMING)) write(segs[index - 1], incoming);
  // The first key has no incoming side, so it is written here whatever side is asked for. The last
  // of several has no outgoing one: asking for that changes nothing, yet returns true.
  if (index == 0 || (index + 1 < count && (both || side == CAM_SIDE_OUTGOING))) write(segs[index], outgoing);
  return true;
}

bool c_CAM_KeyList::Read(u32 index, t_Field outgoing, t_Field incoming, c_Vector3& out, e_CAM_KeySide side) const {
  if (index >= count) return false;
  // CAM_SIDE_OWN takes the incoming copy where there is one, else the outgoing. Unlike Write, a
  // side that does not exist gives false.
  if (index > 0 && (side == CAM_SIDE_INCOMING || side == CAM_SIDE_OWN)) {
    out = segs[index - 1].*incoming;
    return true;
  }
  if (side == CAM_SIDE_OWN || (side == CAM_SIDE_OUTGOING && index + 1 < count)) {
    out = segs[index].*outgoing;
    return true;
  }
  return false;
}

bool c_CAM_KeyList::SetKeyPoint(u32 index, const c_Vector3& point, e_CAM_KeySide side) {
  return Write(index, &s_CAM_Segment::p0, &s_CAM_Segment::p1, point, side);
}
bool c_CAM_KeyList::SetKeyTangent(u32 index, const c_Vector3& tangent, e_CAM_KeySide side) {
  return Write(index, &s_CAM_Segment::t0, &s_CAM_Segment::t1, tangent, side);
}
bool c_CAM_KeyList::GetKeyPoint(u32 index, c_Vector3& out, e_CAM_KeySide side) const {
  return Read(index, &s_CAM_Segment::p0, &s_CAM_Segment::p1, out, side);
}
bool c_CAM_KeyList::GetKeyTangent(u32 index, c_Vector3& out, e_CAM_KeySide side) const {
  return Read(index, &s_CAM_Segment::t0, &s_CAM_Segment::t1, out, side);
}

bool c_CAM_KeyList::AutoTangent(u32 index) {
  c_Vector3 previous, next;
  // `index > 0` comes first because index - 1 would wrap around. End keys get a zero tangent;
  // neighbours at (0, 0, 0) and (4, 2, 0) give (2, 1, 0).
  const bool inner = index > 0 && GetKeyPoint(index - 1, previous) && GetKeyPoint(index + 1, next);
  return SetKeyTangent(index, inner ? (next - previous) * 0.5f : c_Vector3());
}

bool c_CAM_KeyList::SetSegmentEase(u32 index, float ease) {
  if (index >= segs.size()) return false;
  // The table holds lengths only, so a new ease does not make it stale.
  segs[index].ease = ease;
  return true;
}

bool c_CAM_KeyList::Eval(float time, c_Vector3& out, bool eased) {
  if (!Covers(time)) return false;
  // Time 2.25 is a quarter into segment 2. Covers has to keep this index within `segs`.
  s_CAM_Segment& segment = segs[static_cast<u32>(time)];
  const float fraction = time - std::floor(time);
  out = count == 1 ? segment.p0 : segment.Eval(eased ? segment.EaseToParam(fraction) : fraction);
  return true;
}

bool c_CAM_KeyList::EvalSecondDerivative(float time, c_Vector3& out) const {
  if (!Covers(time)) return false;
  // Takes the plain fraction without easing, so no table is needed and the method can be const.
  out = count == 1 ? c_Vector3() : segs[static_cast<u32>(time)].EvalSecondDerivative(time - std::floor(time));
  return true;
}

// Measures to the straight chords between keys, not to the curve, so the answer can lie off a bent
// path. An empty list gives false.
bool c_CAM_KeyList::NearestPoint(const c_Vector3& point, c_Vector3& out) const {
  if (count <= 1) return GetKeyPoint(0, out);
  float best = 1e9f;
  out = segs[0].p0;
  for (const s_CAM_Segment& segment : segs) {
    const c_Vector3 chord = segment.p1 - segment.p0;
    c_Vector3 candidate;
    CALC_NearestPointLineSegment(&point, &segment.p0, &chord, &candidate);
    const float distance = candidate.Dist(point);
    if (distance < best) {
      best = distance;
      out = candidate;
    }
  }
  return true;
}

/*
 * Finds which parts of a body a line passes through, by testing it against capsules stretched
 * between pairs of joints. COM_MSHDEF_LoadHitSpheres fills the capsule list from a text file, or
 * from the built-in human when that fails. ISKE_COL_LineCollideThru first tries the bounding
 * sphere, then the capsules, and keeps the earliest entry into each part. Joints and sphere come
 * from the last pose, so the skeleton must be posed before a query.
 */
#include "engine/skeleton/hit_volumes.h"

#include <algorithm>
#include <optional>

#include "base/format.h"
#include "base/numbers.h"
#include "engine/files/paths.h"
#include "engine/files/text_lines.h"
#include "engine/skeleton/pose.h"

namespace {

using s_Volume = c_ISKE_COL::s_Volume;

// Files may not go above this. The early test in ISKE_COL_LineCollideThru widens the bounding
// sphere by it, and a thicker volume could stick out and be missed.
constexpr float THICKEST = 0.3f;  // radius of a volume

const s_Volume HUMAN[] = {
    {ISKE_HEAD, SKE_HEAD, SKE_HEAD_NUB, 0.11f},         {ISKE_BODY, SKE_PELVIS, SKE_SPINE1, 0.17f},
    {ISKE_BODY, SKE_SPINE1, SKE_NECK, 0.17f},           {ISKE_LEFT_ARM, SKE_L_UPPERARM, SKE_L_FOREARM, 0.06f},
    {ISKE_LEFT_ARM, SKE_L_FOREARM, SKE_L_HAND, 0.05f},  {ISKE_RIGHT_ARM, SKE_R_UPPERARM, SKE_R_FOREARM, 0.06f},
    {ISKE_RIGHT_ARM, SKE_R_FOREARM, SKE_R_HAND, 0.05f}, {ISKE_LEFT_LEG, SKE_L_THIGH, SKE_L_CALF, 0.09f},
    {ISKE_LEFT_LEG, SKE_L_CALF, SKE_L_FOOT, 0.07f},     {ISKE_RIGHT_LEG, SKE_R_THIGH, SKE_R_CALF, 0.09f},
    {ISKE_RIGHT_LEG, SKE_R_CALF, SKE_R_FOOT, 0.07f}};

// Squared distance from p to the stretch that starts at a. The clamp keeps the nearest point
// between the two ends.
float DistanceToSegment2(const c_Vector3& p, const c_Vector3& a, const c_Vector3& along) {
  const float t = std::clamp(Ratio((p - a).Dot(along), along.Length2(), 0), 0.0f, 1.0f);
  return p.Dist2(a + along * t);
}

// Answers where the line enters the ball, if it does so in 0..1.
std::optional<float> EnterBall(const c_Vector3& start, const c_Vector3& seg, const c_Vector3& centre, float radius) {
  const c_Vector3 from = start - centre;
  // Solves a*t*t + 2*b*t + c = 0. For a start 5 from the centre, a seg of 10 straight at it and
  // radius 1: a = 100, b = -50, c = 24, root = 100, so t = (50 - 10) / 100 = 0.4, which is 4 along
  // the line.
  const float a = seg.Length2(), b = seg.Dot(from), c = from.Length2() - radius * radius;
  const float root = b * b - a * c;
  if (a == 0 || root < 0) return {};
  // The smaller solution is the way in. From inside the ball it is negative and gives no answer;
  // EnterCapsule deals with that case beforehand.
  const float t = (-b - std::sqrt(root)) / a;
  return t >= 0 && t <= 1 ? std::optional(t) : std::nullopt;
}

// Answers where the line enters the side of the cylinder between the two joints.
std::optional<float> EnterSide(const c_Vector3& start, const c_Vector3& seg, const c_Vector3& centre,
                               const c_Vector3& along, float radius) {
  const c_Vector3 from = start - centre;
  // Everything is multiplied by axis2 so that along need not have length 1. Heights therefore run
  // from 0 to axis2: on an axis of length 2 they go from 0 to 4, and the middle is 2.
  const float axis2 = along.Length2(), speed = along.Dot(seg), height = along.Dot(from);
  const float a = axis2 * seg.Length2() - speed * speed;
  const float b = axis2 * seg.Dot(from) - height * speed;
  const float c = axis2 * from.Length2() - height * height - radius * radius * axis2;
  const float root = b * b - a * c;
  // Near zero the line runs along the axis, or one of the two has no length. The balls at the ends
  // answer for such lines.
  if (a <= 1e-12f || root < 0) return {};
  const float t = (-b - std::sqrt(root)) / a;
  const float at = height + t * speed;
  // Entries beyond either joint are left to the balls.
  return t >= 0 && t <= 1 && at >= 0 && at <= axis2 ? std::optional(t) : std::nullopt;
}

std::optional<float> EnterCapsule(const c_Vector3& start, const c_Vector3& seg, const c_Vector3& a, const c_Vector3& b,
                                  float radius) {
  const c_Vector3 along = b - a;
  // A start inside the capsule is a hit at 0. The surface tests would miss it, since the way in
  // lies behind the start.
  if (DistanceToSegment2(start, a, along) <= radius * radius) return 0.0f;
  std::optional<float> nearest;
  // The start is outside here, so the earliest of the three entries is where the line meets the
  // capsule's skin; later ones lie inside it.
  for (const auto& t :
       {EnterSide(start, seg, a, along, radius), EnterBall(start, seg, a, radius), EnterBall(start, seg, b, radius)})
    if (t && (!nearest || *t < *nearest)) nearest = t;
  return nearest;
}

// The nearest hit of each part.
void AddHit(s_ISKE_LineQuery* query, i8 part, float t) {
  // A limb has two volumes but gets one entry: a calf hit at 0.4 and a thigh hit at 0.6 leave the
  // leg at 0.4.
  for (u32 i = 0; i < query->count; i++) {
    if (query->hit[i].part != part) continue;
    query->hit[i].t = std::min(query->hit[i].t, t);
    return;
  }
  if (query->count < std::size(query->hit)) query->hit[query->count++] = {part, t};
}

// A line holds vol, the part, two bones and a radius. An unknown bone, a bad radius or a full list
// spoils the line, and with it the whole file.
bool ReadVolume(const c_TextLines& line, const c_ske_skelet* skelet, c_ISKE_COL* out) {
  u32 part = 0;
  const int a = PLT_SKE_FindBone(skelet, line.Word(2)), b = PLT_SKE_FindBone(skelet, line.Word(3));
  float radius = 0;
  if (!line.Is(0, "vol") || !line.Number(1, ISKE_PARTS - 1, &part) || a < 0 || b < 0) return false;
  if (!line.Number(4, &radius) || radius <= 0 || radius > THICKEST || out->count == std::size(out->vol)) return false;
  out->vol[out->count++] = {static_cast<u8>(part), static_cast<u8>(a), static_cast<u8>(b), radius};
  return true;
}

bool ReadVolumes(const char* path, const c_ske_skelet* skelet, c_ISKE_COL* out) {
  std::vector<u8> bytes;
  if (!path || !FS_ReadAll(path, &bytes)) return false;
  c_TextLines line(std::move(bytes));
  bool good = line.Next() && line.Is(0, "hsp") && line.Is(1, "1");
  while (good && line.Next()) good = ReadVolume(line, skelet, out);
  if (!good) LOG_BadFile(path, FMT_Text("bad hit volume in line %d", line.Line()));
  // A file with a header and no volumes counts as a failure too. After a failure out may be partly
  // filled, which the caller overwrites.
  return good && out->count;
}

}  // namespace

c_ISKE_COL* ISKE_COL_Duplicate(c_ISKE_COL* col) { return col ? new c_ISKE_COL(*col) : nullptr; }

bool ISKE_COL_LineCollideThru(c_ISKE* iske, s_ISKE_LineQuery* query) {
  if (!query) return false;
  // Reset before the checks, so a refused query does not show the hits of an earlier one.
  query->count = 0;
  if (!iske || !iske->IsValid() || !iske->col || !query->start || !query->seg) return false;
  const c_Vector3 start = *query->start, seg = *query->seg;
  const float tolerance = std::max(query->tolerance, 0.0f);
  const float reach = iske->bound_radius + THICKEST + tolerance;
  // The negation also turns away lines whose distance comes out as NaN.
  if (!(DistanceToSegment2(iske->bound_centre, start, seg) <= reach * reach)) return false;
  for (u32 i = 0; i < iske->col->count; i++) {
    const s_Volume& v = iske->col->vol[i];
    c_Vector3 a, b;
    // A skeleton may lack bones that the human's volumes name; those volumes are skipped.
    if (!SKE_GetBoneEndLoc(iske->skelet, v.bone_a, &a) || !SKE_GetBoneEndLoc(iske->skelet, v.bone_b, &b)) continue;
    if (const auto t = EnterCapsule(start, seg, a, b, v.radius + tolerance)) AddHit(query, v.part, *t);
  }
  std::sort(query->hit, query->hit + query->count,
            [](const s_ISKE_LineHit& a, const s_ISKE_LineHit& b) { return a.t < b.t; });
  return query->count > 0;
}

bool COM_MSHDEF_LoadHitSpheres(c_ISKE* iske, const char* hsp) {
  if (!iske) return false;
  // Built aside, so the old volumes are deleted when their replacement is complete.
  auto col = std::make_unique<c_ISKE_COL>();
  const bool read = ReadVolumes(hsp, iske->skelet, col.get());
  if (!read) {
    col->count = std::size(HUMAN);
    std::copy(std::begin(HUMAN), std::end(HUMAN), col->vol);
  }
  delete iske->col;
  iske->col = col.release();
  return true;
}

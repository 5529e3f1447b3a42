// hos.dat keeps what was measured of a level's hideouts until they, its faces, the fixed objects or the AI's ground
// change.
#include <algorithm>
#include <array>

#include "base/bytes.h"
#include "base/numbers.h"
#include "engine/core/loader.h"
#include "engine/core/messages.h"
#include "engine/physics/bodies.h"
#include "engine/physics/level_faces.h"
#include "engine/scene/node.h"
#include "game/ai/hideout.h"
#include "game/ai/navigation/level_arrays.h"
#include "game/core/level_folder.h"

namespace {

// The file carries no field names or sizes, so raise this number whenever one of the Layout
// functions changes what it reads or writes. A file with another number is turned down by
// _HOS_Load, and the hideouts are measured anew.
constexpr u32 HOS_VERSION = 4;

struct s_GM_HOS_Fingerprint {
  c_Vector3 hideouts;
  float radii = 0;
  c_Vector3 geometry;

  // The sums of positions and radii are compared with some slack, whereas _HOS_Load wants version,
  // count and vertex_sum to be exactly equal.
  bool Matches(const s_GM_HOS_Fingerprint& other) const {
    constexpr float HIDEOUT_SLACK = 0.02f, GEOMETRY_SLACK = 0.05f;
    return GAM_VEC_IsNear(hideouts, other.hideouts, HIDEOUT_SLACK) && std::fabs(radii - other.radii) <= HIDEOUT_SLACK &&
           GAM_VEC_IsNear(geometry, other.geometry, GEOMETRY_SLACK);
  }
};

struct s_Head {
  u32 version = HOS_VERSION, count = 0;
  s_GM_HOS_Fingerprint fingerprint;
  c_Vector3 vertex_sum;
};

c_Vector3 SumFixedBodies() {
  constexpr u32 MAX_BODIES = 100000;
  // A sphere this wide around the origin stands for the whole level. The array starts at its
  // largest size and is then cut to the number of nodes found.
  const s_sphere everywhere{{}, 100000};
  std::vector<s_NOD*> bodies(MAX_BODIES);
  bodies.resize(COM_Tesmor_EnumerateObjectsInSphere(&everywhere, bodies.data(), MAX_BODIES));
  c_Vector3 sum, face[3];
  s_sphere ball;
  for (s_NOD* nod : bodies) {
    // Mass 0 marks a fixed body. One that moves would change the sum with wherever it happened to
    // stand.
    if (!nod->phs || nod->phs->mass != 0) continue;
    for (bool more = COM_Tesmor_EnumObjectFacesFirst(nod, face); more; more = COM_Tesmor_EnumObjectFacesNext(face))
      for (const c_Vector3& corner : face) sum += corner;
    // The radius is added to the height so that a ball that only grew or shrank changes the sum as
    // well.
    for (bool more = COM_Tesmor_EnumObjectSpheresFirst(nod, &ball); more;
         more = COM_Tesmor_EnumObjectSpheresNext(&ball))
      sum += ball.center + c_Vector3(0, 0, ball.radius);
  }
  return sum;
}

// The weights tell hideouts that changed places from the same ones as before.
s_GM_HOS_Fingerprint ComputeFingerprint(const std::vector<c_GM_Hideout>& hideouts) {
  // If the first two hideouts are points at x 0 and x 10, they add 0 * 1.12 + 10 * 1.0 = 10; with
  // their places changed they add 10 * 1.12 = 11.2, which is far outside the slack.
  constexpr std::array WEIGHTS{1.12f, 1.0f, 0.94f, 0.75f, 0.93f, 1.13f, 1.18f, 1.01f, 1.23f, 0.95f};
  s_GM_HOS_Fingerprint sums{{}, 0, SumFixedBodies()};
  for (size_t i = 0; i < hideouts.size(); i++) {
    const float weight = WEIGHTS[i % WEIGHTS.size()];
    const auto add = [&](const c_Vector3& v) { sums.hideouts += v * weight; };
    if (const auto* point = hideouts[i].Point()) add(point->pos);
    if (const auto* line = hideouts[i].Line()) {
      add(line->a);
      // The factor tells a line from its reverse: before weighting, one from x 0 to x 10 adds 9.9,
      // and one from x 10 to x 0 adds 10.
      add(line->b * 0.99f);
    }
    if (const auto* circle = hideouts[i].Circle()) {
      add(circle->centre);
      // Radii need a sum of their own, since a circle that was only resized keeps its centre.
      sums.radii += circle->radius * weight;
    }
    if (const auto* corner = hideouts[i].Extended()) {
      add(corner->pos);
      add(corner->ends[0]);
      add(corner->ends[1]);
    }
  }
  return sums;
}

// ---- the file's layout, for reading and for writing ----

template <class IO>
void Numbers(IO& io, auto&... values) {
  (io.Value(values), ...);
  // Only reading checks the values. One that is not finite marks the reader as failed, and
  // _HOS_Load asks for that once, after the last hideout.
  if constexpr (std::is_same_v<IO, s_ByteReader>) io.failed |= !(IsFinite(values) && ...);
}

// Here io is the reader or the writer. Sharing one function keeps the order of the fields the same
// in both directions.
void Layout(auto& io, s_Head& head) {
  io.Value(head.version);
  io.Value(head.count);
  Numbers(io, head.fingerprint.hideouts, head.fingerprint.radii, head.fingerprint.geometry, head.vertex_sum);
}

void Layout(auto& io, s_GM_HideProfile& profile) {
  Numbers(io, profile.base, profile.scale);
  io.Block(profile.heights, HIDE_SAMPLES);
  io.Block(profile.states, HIDE_SAMPLES);
}

// Measuring puts the point on the ground, so its position is stored too. Lines and circles keep
// the places the scene gave them and store only what was measured.
void Layout(auto& io, s_GM_HidePoint& point) {
  io.Value(point.mask);
  Numbers(io, point.pos);
}
void Layout(auto& io, s_GM_HideLine& line) {
  io.Value(line.mask);
  Layout(io, line.profile);
}
void Layout(auto& io, s_GM_HideCircle& circle) { Layout(io, circle.profile); }

// Measuring rewrites pos, ends and lengths, so all three are stored. It leaves units and headings
// alone, and these come from the scene at each start.
void Layout(auto& io, s_GM_HideExtended& corner) {
  auto& [first, second] = corner.profiles;
  Numbers(io, corner.pos, corner.ends[0], corner.ends[1], first.base, second.base, first.scale, second.scale);
  for (u8* samples : {first.heights, second.heights, first.states, second.states}) io.Block(samples, HIDE_SAMPLES);
  Numbers(io, corner.lengths[0], corner.lengths[1]);
}

// Leaves the hideouts as they are unless the whole file fits them.
bool _HOS_Load(const std::string& path, const s_Head& now, std::vector<c_GM_Hideout>* hideouts) {
  std::vector<u8> bytes;
  if (!COL_ReadCache(path.c_str(), &bytes)) return false;
  s_ByteReader reader(bytes);
  s_Head stored;
  Layout(reader, stored);
  if (stored.version != now.version || stored.count != now.count || !stored.fingerprint.Matches(now.fingerprint) ||
      stored.vertex_sum != now.vertex_sum)
    return false;

  COM_INFW_SetText("Loading Hideouts ExtData (hos.dat)");
  std::vector<c_GM_Hideout> read = *hideouts;
  for (c_GM_Hideout& hideout : read) {
    // The shape to read is chosen by the hideout in memory, not by the file. If the kinds
    // differed, the wrong number of bytes would be read and all that follows would be shifted.
    if (reader.U8() != hideout.GetKind()) return false;
    std::visit([&](auto& shape) { Layout(reader, shape); }, hideout.shape);
  }
  if (reader.failed) return false;
  std::ranges::move(read, hideouts->begin());  // the tree and the lines point into the list
  return true;
}

// The head must be the one taken before measuring. It is a copy, and the list is not const,
// because Layout takes references that it could also read into.
void _HOS_Save(const std::string& path, s_Head head, std::vector<c_GM_Hideout>* hideouts) {
  COM_INFW_SetText("Saving Hideouts ExtData (hos.dat)");
  s_ByteWriter writer;
  Layout(writer, head);
  for (c_GM_Hideout& hideout : *hideouts) {
    writer.U8(static_cast<u8>(hideout.GetKind()));
    std::visit([&](auto& shape) { Layout(writer, shape); }, hideout.shape);
  }
  // A failed write only gives a message, since the measured hideouts are already in memory.
  if (!COL_WriteCache(path.c_str(), std::move(writer.bytes))) COM_message("c_GM_Entities::_HOS_Save() failed");
}

}  // namespace

void c_GM_Entities::InitExtData() {
  const std::string path = FMT_Text("%s\\%s", GAM_GetLevelSubDir(), "hos.dat");
  // The fingerprint has to be taken before ComputeExtData, which moves points and corners. The
  // next start compares the file with fresh positions from the scene, and sums of moved ones would
  // not match them.
  const s_Head head{HOS_VERSION, static_cast<u32>(hideouts.size()), ComputeFingerprint(hideouts),
                    ED_AIARRAY_SumVertexPositions()};
  if (_HOS_Load(path, head, &hideouts)) return;
  ComputeExtData();
  _HOS_Save(path, head, &hideouts);
}

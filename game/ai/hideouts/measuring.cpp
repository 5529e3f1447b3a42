// Hideouts are measured against the level: where the ground is, where a body has room, which directions are covered.
#include <algorithm>
#include <optional>
#include <span>

#include "engine/core/loader.h"
#include "engine/core/messages.h"
#include "engine/desktop/system.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/physics/character_move.h"
#include "engine/physics/level_faces.h"
#include "game/ai/hideout.h"
#include "game/ai/navigation/array.h"
#include "game/core/level_folder.h"

namespace {

// Answers where a body's lowest sphere comes down from half a metre above the point.
std::optional<c_Vector3> ProbeGround(const c_Vector3& point) {
  const s_sphere probe{point + c_Vector3(0, 0, 0.5f), COL_BODY_RADIUS};
  // The sphere sinks by one metre at most. If the ground is level with a point at z 10, it starts
  // at 10.5, falls 0.5 minus its radius, and taking the radius off again gives 10.
  const c_Vector3 down(0.0001f, 0, -1);
  float share = 0;
  // No hit means there is no ground within reach, and a share of 0 means the sphere could not even
  // start. Both give no answer.
  if (!COL_MoveSphere(&probe, &down, &share, nullptr) || share <= 0) return std::nullopt;
  return probe.center + down * share - c_Vector3(0, 0, COL_BODY_RADIUS);
}

e_GM_HideSample TestStanding(const c_Vector3& ground, bool on_array) {
  constexpr float CLEARANCE = 0.001f;
  // The sphere rests on the ground and is made slightly smaller, so that touching the floor does
  // not count as a collision.
  const s_sphere body{ground + c_Vector3(0, 0, COL_BODY_RADIUS), COL_BODY_RADIUS - CLEARANCE};
  if (COM_COL_SphereCollide(&body)) return HIDE_SAMPLE_NO_ROOM;
  if (!on_array) return HIDE_SAMPLE_FREE;
  // Without a navigation array the place counts as off it. Lack of room was tested first and takes
  // precedence.
  const bool is_on = AIGA_DynamicArray && AIGA_DynamicArray->SetStart(ground + c_Vector3(0, 0, CLEARANCE));
  return is_on ? HIDE_SAMPLE_FREE : HIDE_SAMPLE_OFF_ARRAY;
}

s_GM_HideProfile MeasureProfile(auto&& get_sample, bool on_array) {
  constexpr float FLAT = 0.001f;
  s_GM_HideProfile profile;
  float heights[HIDE_SAMPLES];
  for (u32 i = 0; i < HIDE_SAMPLES; i++) {
    const c_Vector3 at = get_sample(static_cast<float>(i));
    const auto ground = ProbeGround(at);
    // Where no ground is found the sample keeps its own height, so that the profile has no hole,
    // and is marked as having no room.
    heights[i] = ground ? ground->z : at.z;
    profile.states[i] = ground ? TestStanding({at.x, at.y, ground->z}, on_array) : HIDE_SAMPLE_NO_ROOM;
  }
  const auto [lowest, highest] = std::ranges::minmax(heights);
  profile.base = lowest;
  // Nearly level ground keeps only its base, which also avoids a division by a height range of
  // zero below.
  if (!(highest - lowest > FLAT)) return profile;
  profile.scale = highest - lowest;
  // Heights become steps of 1/255 of the range, rounded down. With base 2 and scale 2, a height of
  // 3 is stored as 127 and read back as about 2.996.
  for (u32 i = 0; i < HIDE_SAMPLES; i++)
    profile.heights[i] = static_cast<u8>((heights[i] - lowest) / profile.scale * 255);
  return profile;
}

s_GM_HideProfile MeasureSegment(const c_Vector3& from, const c_Vector3& along, bool on_array) {
  // The first and last samples lie exactly on the two ends, as s_GM_HideProfile::GetHeight
  // expects.
  return MeasureProfile([&](float i) { return from + along * (i / (HIDE_SAMPLES - 1)); }, on_array);
}

void _ComputeExt_Point(s_GM_HidePoint& point) {
  constexpr float HEIGHT = 0.6f, REACH = 1.4f;
  point.pos = ProbeGround(point.pos).value_or(point.pos);
  // MarkBlockedDirections only adds bits, so the mask has to start empty.
  point.mask = 0;
  c_GM_Hideout::MarkBlockedDirections(point.pos + c_Vector3(0, 0, HEIGHT), REACH, &point.mask);
}

void _ComputeExt_Line(s_GM_HideLine& line) {
  constexpr float HEIGHT = 0.4f, REACH = 1.2f;
  // The profile comes first because the probes below take their height from it. Lines are not
  // tested against the navigation array, so their samples are either free or without room.
  line.profile = MeasureSegment(line.a, line.b - line.a, false);
  line.mask = 0;
  // All six places share one mask, so a direction counts as covered when it is blocked from at
  // least one of them.
  for (const float t : {0.0f, 0.2f, 0.4f, 0.6f, 0.8f, 1.0f}) {
    const c_Vector3 at = line.a + (line.b - line.a) * t;
    c_GM_Hideout::MarkBlockedDirections({at.x, at.y, line.GetHeight(t) + HEIGHT}, REACH, &line.mask);
  }
}

void _ComputeExt_Circle(s_GM_HideCircle& circle) {
  circle.profile = MeasureProfile([&](float i) { return circle.GetSamplePos(i); }, true);
}

// The marker stands on the wall's corner; the places lie a body's width before each of its two sides.
void _ComputeExt_Extended(s_GM_HideExtended& corner) {
  constexpr float FROM_WALL = 0.4f, STRETCH = 1.75f;
  for (u32 end : {0, 1}) {
    const c_Vector3& unit = corner.units[end ^ 1];
    // The arrow's length is read before it is overwritten: a length of 1 gives 1 * 1.75 + 0.4 =
    // 2.15. Running this twice would stretch the arms again, so it must start from the scene's
    // values.
    corner.lengths[end] = corner.ends[end].Length() * STRETCH + FROM_WALL;
    corner.ends[end] = unit * corner.lengths[end];
    // Each arm pushes the corner sideways, at a right angle to itself, and the two pushes add up.
    // Both must be done before the ground is probed and the profiles are measured from the final
    // position.
    corner.pos += c_Vector3(unit.y, -unit.x, 0) * (FROM_WALL * corner.signs[end]);
  }
  corner.pos = ProbeGround(corner.pos).value_or(corner.pos);
  for (u32 end : {0, 1}) corner.profiles[end] = MeasureSegment(corner.pos, corner.ends[end], true);
}

void Measure(c_GM_Hideout* hideout) {
  if (auto* point = std::get_if<s_GM_HidePoint>(&hideout->shape)) _ComputeExt_Point(*point);
  if (auto* line = std::get_if<s_GM_HideLine>(&hideout->shape)) _ComputeExt_Line(*line);
  if (auto* circle = std::get_if<s_GM_HideCircle>(&hideout->shape)) _ComputeExt_Circle(*circle);
  if (auto* corner = std::get_if<s_GM_HideExtended>(&hideout->shape)) _ComputeExt_Extended(*corner);
}

void _HOS_Log(const std::string& path, const std::string& text) {
  // The file is opened and closed for each text, so what was logged stays if measuring breaks off
  // later.
  FILE* const file = FS_fopen(path.c_str(), "a");
  if (!file) return COM_message("Write to %s file failed", path.c_str());
  fputs(text.c_str(), file);
  fclose(file);
}

}  // namespace

c_Vector3 s_GM_HideCircle::GetSamplePos(float sample) const {
  // Sample 0 lies on +x and the angle turns towards +y. Masks and headings instead count from +y
  // towards +x, so the two must not be mixed.
  const float angle = sample * TWO_PI / HIDE_SAMPLES;
  return centre + c_Vector3(std::cos(angle), std::sin(angle), 0) * radius;
}

void c_GM_Hideout::MarkBlockedDirections(const c_Vector3& point, float distance, u32* mask) {
  constexpr float PROBE = 0.2f;
  const s_sphere probe{point, PROBE};
  for (u32 i = 0; i < HIDE_SAMPLES; i++) {
    const float heading = static_cast<float>(i) * TWO_PI / HIDE_SAMPLES;
    const c_Vector3 move = c_Vector3(std::sin(heading), std::cos(heading), 0) * distance;
    // Directions already blocked are not swept again, which lets several calls build one mask. Bit
    // HIDE_SAMPLES / 4 looks along +x.
    if (!(*mask >> i & 1) && COL_MoveSphereCollide(&probe, &move)) *mask |= 1u << i;
  }
}

bool c_GM_Entities::HasCrowdedHideouts() {
  constexpr float AROUND = 4, TOO_CLOSE2 = 0.25f;
  for (size_t i = 0; i < hideouts.size(); i++) {
    COM_INFW_SetText("Checking Hideouts Distances: %d/%d", i + 1, hideouts.size());
    const c_GM_Hideout& hideout = hideouts[i];
    c_GM_Hideout* near[64];
    u32 count = std::size(near);
    GetHideouts({hideout.sphere.center, hideout.sphere.radius + AROUND}, near, &count, nullptr, nullptr, 0);
    for (const c_GM_Hideout* other : std::span(near, count)) {
      // Linked lines share a waypoint and so always touch; they must not count as crowded.
      const bool continues_it = hideout.Line() && std::ranges::count(hideout.Line()->links, other);
      // Comparing addresses within the list checks each pair once and leaves out the hideout
      // itself. The limit is a square: places 0.4 apart give 0.16 and are too close, as 0.25
      // stands for half a metre.
      if (other > &hideout && !continues_it && hideout.NearestDistance2(*other) < TOO_CLOSE2) return true;
    }
  }
  return false;
}

void c_GM_Entities::ComputeExtData() {
  const std::string log = FMT_Text("%s\\%s", GAM_GetLevelSubDir(), "hos_log.txt");
  COM_CreateDirForFile(log.c_str());
  // An old log that is read-only is made writable first so that it can be deleted. _HOS_Log then
  // appends to a new one.
  FS_SetWritable(log.c_str());
  FS_Delete(log.c_str());
  SYSTEMTIME now;
  GetLocalTime(&now);
  _HOS_Log(log, FMT_Text("Starting computing of Hideouts extended data, %d-%02d-%02d %02d:%02d:%02d.%03d\n\n", now.year,
                         now.month, now.day, now.hour, now.minute, now.second, now.ms));
  for (size_t i = 0; i < hideouts.size(); i++) {
    COM_INFW_SetText("Computing Hideouts ExtData: %d/%d", i + 1, hideouts.size());
    Measure(&hideouts[i]);
  }
  _HOS_Log(log, "\n\n===Testing of Hideouts distances===\n");
  // This must follow the loop above, since measuring moves points and corners and the distances
  // are meant for their final places.
  if (!HasCrowdedHideouts()) _HOS_Log(log, "\n no problem found\n");
  COM_INFW_SetText("Hideouts ExtData computed");
}

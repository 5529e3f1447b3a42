// Caterpillar tracks: they follow the wheels that run in them, and their texture moves.
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "engine/physics/shapes.h"
#include "engine/render/i3d_driver.h"
#include "game/core/script/sc_records.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/vehicles/vehicle.h"

namespace {

using s_Segment = s_GM_veh_track::s_Segment;

constexpr float TOUCHES = 0.1f;  // compression of a wheel
constexpr float SKIDS = 0.7f;    // between two tracks, metres per second
enum e_Dust : u32 { DUST_STANDING = 1, DUST_MOVING = 2 };

// Finds the segment's two ends, seen from the side.
void Measure(s_Segment* segment) {
  // The height and rotation read here are the resting place that PlaceSegment works from and
  // ReleaseTracks puts back, so a segment has to be measured before it is first moved.
  const s_POS_Transform place = GM_PartPlace(segment->nod);
  segment->height = place.position.z;
  segment->rotation = place.rotation.x;
  segment->scale = place.scale.y;
  if (!segment->nod || !segment->nod->cfaces || segment->nod->cfaces->empty()) return;
  // The corners with the smallest and largest y become the two ends. With dy 4 and dz 3 between
  // them the segment has length 5 and an angle of about 0.64 radians.
  c_Vector3 rear = segment->nod->cfaces->front().v[0], front = rear;
  for (const c_cface& face : *segment->nod->cfaces)
    for (const c_Vector3& corner : face.v) {
      if (corner.y < rear.y) rear = corner;
      if (corner.y > front.y) front = corner;
    }
  segment->dy = front.y - rear.y;
  segment->dz = front.z - rear.z;
  segment->angle = std::atan2(segment->dz, segment->dy);
  segment->length = std::hypot(segment->dy, segment->dz);
}

// Materials are shared by all vehicles of a model: `phase` is only taken away from those that still follow it.
void Scroll(s_NOD* nod, const float* phase, bool on) {
  if (!nod) return;
  if (nod->mesh)
    for (const s_I3D_Item& item : nod->mesh->items) {
      s_I3D_Material* const material = item.mat;
      if (!material || (!on && material->scroll != phase)) continue;
      // The material keeps the address of the phase, not its value, so the track must stay where
      // it is until Scroll has been called with `on` false.
      material->scroll = on ? phase : nullptr;
      material->flags = on ? material->flags | I3D_MAT_SCROLL : material->flags & ~u32{I3D_MAT_SCROLL};
    }
  for (s_NOD* const child : nod->children) Scroll(child, phase, on);
}

// Distance over radius is the turn in radians: 0.5 m on a wheel of 0.25 m adds 2. The sum is
// wrapped at a full turn, so the angle does not grow while driving.
void Roll(s_NOD* nod, float* angle, float way, float radius) {
  *angle = Wrap(*angle + Ratio(way, radius, 0), TWO_PI);
  GM_TurnPart(nod, AXIS_X, *angle);
}

void PlaceSegment(const s_GM_veh_track& track, const s_Segment& segment) {
  const auto rise = [&](const s_NOD* wheel, u32 index) {
    // An index of 0 may also mean that the wheel was not found, so the node is compared as well.
    // An unknown wheel counts as not having risen.
    const bool known = wheel && index < track.wheels.size() && track.wheels[index].nod == wheel;
    return known ? GM_PartPlace(wheel).position.z - track.wheels[index].height : 0;
  };
  const float first = rise(segment.wheel1, segment.index1);
  // Wheel 1 carries the front end and wheel 2 the rear. With dy 4, dz 0 and wheel 1 risen by 3, dz
  // becomes 3, the length goes from 4 to 5 and the scale is 1.25.
  const float dz = segment.dz - (rise(segment.wheel2, segment.index2) - first);
  s_POS_Transform place = GM_PartPlace(segment.nod);
  place.position.z = segment.height + first;
  if (segment.length > 0) {
    // Just the change since Measure is applied, so a segment that was modelled at a slant keeps
    // its slant at rest.
    place.rotation.x = segment.rotation - (std::atan2(dz, segment.dy) - segment.angle);
    place.scale.y = place.scale.z = std::hypot(segment.dy, dz) / segment.length;
  }
  GM_SetPartPlace(segment.nod, place);
}

}  // namespace

// Needs the wheels of WheelControlInit, and a later call of that drops the tracks again. At the
// limit nothing is added and the limit is returned.
u32 c_GM_vehicle::AddTrack(const s_SC_Vehicle_TrackDefinition& record) {
  if (tracks.size() >= VEH_TRACKS) return VEH_TRACKS;
  // Each track is allocated on its own, so the phase that materials point to stays in place when
  // the vector grows.
  s_GM_veh_track& track = *tracks.emplace_back(std::make_unique<s_GM_veh_track>());
  track.scroll = record.scroll;
  for (u32 i = 0; record.wheels && i < record.wheel_count; i++)
    track.drive_wheels.push_back({record.wheels[i].nod, record.wheels[i].radius});
  // Lists a wheel once even if two segments share it; otherwise MoveTrack would roll it twice in a
  // tick. The height stored with it is the zero from which PlaceSegment measures its rise.
  const auto index_of = [&](s_NOD* nod) -> u32 {
    const auto listed = std::ranges::find(track.wheels, nod, &s_GM_veh_track::s_Wheel::nod);
    if (listed != track.wheels.end()) return static_cast<u32>(listed - track.wheels.begin());
    const auto wheel = std::ranges::find(wheels, nod, &s_GM_veh_wheel::nod);
    if (!nod || wheel == wheels.end()) return 0;
    wheel->by_track = true;
    track.wheels.push_back({nod, static_cast<u32>(wheel - wheels.begin()), 0, GM_PartPlace(nod).position.z});
    return static_cast<u32>(track.wheels.size() - 1);
  };
  for (u32 i = 0; record.segments && i < record.segment_count; i++) {
    const s_SC_Vehicle_TrackSegment& s = record.segments[i];
    track.segments.push_back({s.nod, s.wheel1, s.wheel2, index_of(s.wheel1), index_of(s.wheel2)});
    Measure(&track.segments.back());
  }
  return static_cast<u32>(tracks.size());
}

void c_GM_vehicle::MoveTrack(s_GM_veh_track* track, float dt) {
  const auto radius_of = [this](const auto& w) { return w.wheel < wheels.size() ? wheels[w.wheel].radius : 0; };
  float speeds = 0, touching = 0;
  for (const auto& w : track->wheels)
    if (COM_Tesmor_GetVehicleWheelCompression(root, w.wheel) > TOUCHES) {
      speeds += COM_Tesmor_GetVehicleWheelAngularSpeed(root, w.wheel) * radius_of(w);
      touching++;
    }
  // With no wheel on the ground the speed halves each second, 4 to 2 to 1, whatever the frame
  // rate.
  track->speed = Ratio(speeds, touching, track->speed * std::pow(0.5f, dt));
  if (std::fabs(track->speed) > 0.0001f) {
    const float way = track->speed * dt;
    for (auto& w : track->drive_wheels) Roll(w.nod, &w.angle, way, w.radius);
    for (auto& w : track->wheels) Roll(w.nod, &w.angle, way, radius_of(w));
    track->phase[1] = Wrap(track->phase[1] + way * track->scroll, 1);
    // Repeated on each moving tick, since another vehicle of the model may have put its own phase
    // into the shared materials.
    for (const s_Segment& segment : track->segments) Scroll(segment.nod, track->phase, true);
  }
  // Done at a standstill too, because the suspension can still move the wheels.
  for (const s_Segment& segment : track->segments) PlaceSegment(*track, segment);
}

void c_GM_vehicle::UpdateTracks(float dt) {
  float slowest = INFINITY, fastest = -INFINITY;
  for (const auto& track : tracks) {
    MoveTrack(track.get(), dt);
    slowest = std::min(slowest, track->speed);
    fastest = std::max(fastest, track->speed);
  }
  // Needs the new speeds of all tracks, hence the two loops. Speeds 3.0 and 2.2 differ by 0.8 and
  // count as skidding; a single track never does.
  const bool skids = fastest - slowest > SKIDS;
  for (const auto& track : tracks) {
    const bool runs = std::fabs(track->speed) > 1;
    for (const auto& w : track->wheels)
      COM_Tesmor_SetVehicleWheelPtcProps(root, w.wheel, skids || runs ? DUST_MOVING : DUST_STANDING, runs && !skids);
  }
}

void c_GM_vehicle::ReleaseTracks() {
  for (const auto& track : tracks) {
    // The road wheels are left to ReleaseWheels, which puts them back from their own first place.
    for (const auto& w : track->drive_wheels) GM_TurnPart(w.nod, AXIS_X, 0);
    for (const s_Segment& segment : track->segments) {
      s_POS_Transform place = GM_PartPlace(segment.nod);
      place.position.z = segment.height;
      place.rotation.x = segment.rotation;
      place.scale = {1, 1, 1};
      GM_SetPartPlace(segment.nod, place);
      // Must come before the tracks are cleared, or materials would keep pointing at a freed
      // phase.
      Scroll(segment.nod, track->phase, false);
    }
  }
  tracks.clear();
}

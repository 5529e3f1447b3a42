// Hideouts as the editor shows them while the game runs.
#include <algorithm>

#include "game/ai/hideout.h"
#include "game/ai/sketch.h"

namespace {

constexpr u32 HIDEOUT_COLOUR = 0x8822FF22;

// A free sample, like any state not named here, gets the ordinary hideout colour.
u32 GetColour(u8 state) {
  return state == HIDE_SAMPLE_NO_ROOM ? 0xFFFF0000 : state == HIDE_SAMPLE_OFF_ARRAY ? 0xFFFF00FF : HIDEOUT_COLOUR;
}

// A flat triangle with its corners about 0.2 from the point and its tip towards +y, which is
// heading 0 in the direction masks.
void DrawMarker(c_GM_AiSketch& sketch, const c_Vector3& at) {
  sketch.Triangle(at + c_Vector3(0, 0.2f, 0), at + c_Vector3(0.173f, -0.1f, 0), at + c_Vector3(-0.173f, -0.1f, 0),
                  HIDEOUT_COLOUR);
}

// Draws a ring in which bit i stands at the same heading that MarkBlockedDirections gives it, so a
// bright part shows a blocked direction.
void DrawDirectionMask(c_GM_AiSketch& sketch, const c_Vector3& at, u32 mask) {
  constexpr float RADIUS = 0.3f, ABOVE_MARKER = 0.1f;
  const auto place = [&](u32 i) {
    const float heading = static_cast<float>(i) * TWO_PI / HIDE_SAMPLES;
    return at + c_Vector3(std::sin(heading) * RADIUS, std::cos(heading) * RADIUS, ABOVE_MARKER);
  };
  // The last segment asks for index HIDE_SAMPLES, which has to wrap to bit 0 to close the ring.
  const auto colour = [&](u32 i) { return mask >> i % HIDE_SAMPLES & 1 ? 0xFF6666FF : 0x556666FFu; };
  for (u32 i = 0; i < HIDE_SAMPLES; i++) sketch.Line(place(i), place(i + 1), colour(i), colour(i + 1));
}

// Only x and y follow the straight line; the height comes from the measured profile.
c_Vector3 OnGround(const c_Vector3& from, const c_Vector3& along, const s_GM_HideProfile& profile, float t) {
  return {from.x + along.x * t, from.y + along.y * t, profile.GetHeight(t)};
}

void DrawProfile(c_GM_AiSketch& sketch, const c_Vector3& from, const c_Vector3& along,
                 const s_GM_HideProfile& profile) {
  const auto place = [&](u32 i) { return OnGround(from, along, profile, static_cast<float>(i) / (HIDE_SAMPLES - 1)); };
  // A flat profile that is free all along is drawn as one line from the first sample to the last.
  // The test on the largest state needs HIDE_SAMPLE_FREE to stay the lowest value.
  const bool is_plain = profile.scale == 0 && std::ranges::max(profile.states) == HIDE_SAMPLE_FREE;
  const u32 step = is_plain ? HIDE_SAMPLES - 1 : 1;
  for (u32 i = step; i < HIDE_SAMPLES; i += step)
    sketch.Line(place(i - step), place(i), GetColour(profile.states[i - step]), GetColour(profile.states[i]));
}

void Draw(c_GM_AiSketch& sketch, const s_GM_HidePoint& point) {
  DrawMarker(sketch, point.pos);
  DrawDirectionMask(sketch, point.pos, point.mask);
}

void Draw(c_GM_AiSketch& sketch, const s_GM_HideLine& line) {
  const c_Vector3 along = line.b - line.a;
  for (const float t : {0.0f, 1.0f}) DrawMarker(sketch, OnGround(line.a, along, line.profile, t));
  // The mask was gathered along the whole line but is shown once, at its middle.
  DrawDirectionMask(sketch, OnGround(line.a, along, line.profile, 0.5f), line.mask);
  DrawProfile(sketch, line.a, along, line.profile);
}

void Draw(c_GM_AiSketch& sketch, const s_GM_HideCircle& circle) {
  const auto place = [&](u32 i) {
    // Position and height must use the same angle for a sample. The loop below also asks for the
    // one after the last, a full turn, which lands on the first again.
    const c_Vector3 at = circle.GetSamplePos(static_cast<float>(i));
    return c_Vector3(at.x, at.y, circle.GetHeight(static_cast<float>(i) * TWO_PI / HIDE_SAMPLES));
  };
  const auto colour = [&](u32 i) { return GetColour(circle.profile.states[i % HIDE_SAMPLES]); };
  for (u32 i = 0; i < HIDE_SAMPLES; i++) sketch.Line(place(i), place(i + 1), colour(i), colour(i + 1));
}

// Corners have no direction mask, so only the ground along their two arms is drawn.
void Draw(c_GM_AiSketch& sketch, const s_GM_HideExtended& corner) {
  for (u32 end : {0, 1}) DrawProfile(sketch, corner.pos, corner.ends[end], corner.profiles[end]);
}

}  // namespace

void c_GM_Entities::DrawHideouts(const s_sphere& sphere) {
  constexpr u32 MAX_SHOWN = 5000;
  constexpr float ABOVE_GROUND = 0.02f;
  std::vector<c_GM_Hideout*> shown(MAX_SHOWN);
  u32 count = MAX_SHOWN;
  // No character is passed, so occupied hideouts are shown too. The list is cut to the number
  // found before it is walked.
  shown.resize(GetHideouts(sphere, shown.data(), &count, nullptr, nullptr, 0));
  c_GM_AiSketch sketch(ABOVE_GROUND);
  // The shape held picks the Draw above, so a new kind of shape needs one of its own to compile.
  for (const c_GM_Hideout* hideout : shown) std::visit([&](const auto& shape) { Draw(sketch, shape); }, hideout->shape);
}

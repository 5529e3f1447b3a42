/*
 * Takes orders for named pictures and points the camera for each. Order reads a step into a queue
 * entry with a due time. Prepare, meant to run once a frame, moves a due entry from the queue to
 * coming and places the camera; the next call places it again and returns the name. That one entry
 * is all that is carried between frames.
 */
#include "host/album.h"

#include <algorithm>
#include <utility>

#include "base/clock.h"
#include "base/format.h"
#include "engine/files/paths.h"
#include "game/level/script_camera.h"
#include "host/pilot.h"

namespace {

// Places the camera for one frame, as a script would.
void PlaceCamera(const c_Vector3& from, const c_Vector3& at) {
  constexpr float FIELD_OF_VIEW = 1.05f;
  c_GAM_ScriptCamera& camera = GAM_script_camera;
  // The matrix only brings in the field of view; position and axes are replaced below.
  c_Matrix anywhere;
  anywhere.SetIdentity();
  camera.SetFromMatrix(anywhere, FIELD_OF_VIEW);
  camera.position = from;
  camera.forward = at - from;
  camera.forward.Normalize();
  camera.up = camera.forward.Cross({0, 0, 1}).Cross(camera.forward);
  camera.up.Normalize();
}

}  // namespace

desk::e_STEP c_Album::Order(const desk::s_STEP& step, std::string* error) {
  s_Order order{.name = step.Word(1), .of = {}, .from = {0, -3, 1}, .due = clk::Now()};
  bool understood = FS_IsSafeName(order.name.c_str());
  for (size_t i = 2; understood && i < step.words.size(); i++) {
    const std::string& word = step.words[i];
    c_Vector3 place;
    float seconds = 0;
    if (word == "firing") {
      order.firing = true;
    } else if (word == "of") {
      order.of = step.Word(++i);
      understood = FindPlace(order.of, &place);
    } else if (word == "from") {
      // Straight above or below the target, the view would be parallel to the vertical and
      // PlaceCamera's cross product would be zero.
      understood = FindPlace(step.Word(++i), &order.from) && std::hypot(order.from.x, order.from.y) > 0;
    } else if (word == "in" && FMT_ReadFloat(step.Word(++i).c_str(), &seconds) && seconds >= 0 && seconds < 1e6f) {
      order.due += static_cast<u64>(seconds * 1e9f);
    } else {
      understood = false;
    }
  }
  if (!understood) {
    *error = std::string("the form is: ") + USAGE;
    return desk::e_STEP::failed;
  }
  orders.push_back(order);
  return desk::e_STEP::done;
}

std::optional<std::string> c_Album::Prepare(bool firing) {
  const std::optional<s_Order> now = std::exchange(coming, std::nullopt);
  const auto next =
      std::ranges::find_if(orders, [&](const s_Order& o) { return o.due <= clk::Now() && (firing || !o.firing); });
  // No new order is taken while one is being delivered, because both would need the camera in the
  // same frame.
  if (!now && next != orders.end()) {
    coming = *next;
    orders.erase(next);
  }

  // Placed in the frame before, the camera is there in time; placed in the frame itself, it shows the player's body.
  const std::optional<s_Order>& seen = now ? now : coming;
  c_Vector3 place;
  if (seen && !seen->of.empty() && FindPlace(seen->of, &place)) PlaceCamera(place + seen->from, place);
  return now ? std::optional(now->name) : std::nullopt;
}

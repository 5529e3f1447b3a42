// Pictures of a played game, taken at the right moment and from wherever a step says.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/math.h"
#include "engine/desktop/steps.h"

class c_Album {
 public:
  static constexpr const char* USAGE =
      "picture NAME [in SECONDS] [firing] [of PLACE from X,Y,Z]  for --pictures; the next step does not wait";

  desk::e_STEP Order(const desk::s_STEP& step, std::string* error);
  // Called before a frame; returns the name of the picture that it is to become.
  std::optional<std::string> Prepare(bool firing);

 private:
  struct s_Order {
    std::string name, of;
    c_Vector3 from;  // the camera, counted from the place
    u64 due = 0;     // game clock
    bool firing = false;
  };
  std::vector<s_Order> orders;
  std::optional<s_Order> coming;  // a frame shows the camera and the shots of the frame before
};

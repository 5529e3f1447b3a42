// Messages on their way to those who read them, and what scripts answer meanwhile.
#pragma once

#include <functional>
#include <vector>

#include "base/types.h"

// Exists while messages are handed out.
class c_GNT_Delivery {
 public:
  c_GNT_Delivery() { depth++; }
  ~c_GNT_Delivery() { depth--; }
  c_GNT_Delivery(const c_GNT_Delivery&) = delete;
  c_GNT_Delivery& operator=(const c_GNT_Delivery&) = delete;

  // Sends at once, or with the next frame while messages are handed out: two scripts could answer each other for ever.
  static void Send(std::function<void()> send);
  static void SendAnswers();
  static void Forget() { answers.clear(); }

 private:
  static inline u32 depth = 0;
  static inline std::vector<std::function<void()>> answers;
};

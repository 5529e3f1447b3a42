#include "game/net/core/delivery.h"

#include <utility>

void c_GNT_Delivery::Send(std::function<void()> send) { depth ? answers.push_back(std::move(send)) : send(); }

void c_GNT_Delivery::SendAnswers() {
  for (const auto& send : std::exchange(answers, {})) send();
}

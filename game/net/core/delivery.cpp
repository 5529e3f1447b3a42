#include "game/net/core/delivery.h"

#include <utility>

#include "engine/script/spend.h"
#include "game/core/messages/sending.h"

void c_GNT_Delivery::Send(std::function<void()> send) {
  SCR_Spend(GNT_MESSAGE_COST);  // at once: when an answer goes out, no script runs that would pay for it
  depth ? answers.push_back(std::move(send)) : send();
}

void c_GNT_Delivery::SendAnswers() {
  for (const auto& send : std::exchange(answers, {})) send();
}

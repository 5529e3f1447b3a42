/*
 * Turns the shared table of messages into two lookups from type byte to delivery, one for each
 * direction, and starts messages in a common buffer.
 */
#include "game/core/messages/messages.h"

#include "engine/net/connections.h"

#define ORDERED GNT_DELIVERY_ORDERED
#define GUARANTEED GNT_DELIVERY_GUARANTEED
#define UNRELIABLE GNT_DELIVERY_UNRELIABLE

e_GNT_Delivery GNT_GetSrvDelivery(u8 type) {
  switch (type) {
#define SRV_MSG(number, name, delivery, replay, handler) \
  case number:                                           \
    return delivery;
#define CLN_MSG(...)
#include "game/core/messages/messages.def"
#undef SRV_MSG
#undef CLN_MSG
  }
  // Numbers without a row in the table end here.
  return ORDERED;
}

e_GNT_Delivery GNT_GetClnDelivery(u8 type) {
  switch (type) {
#define SRV_MSG(...)
#define CLN_MSG(number, name, delivery, player, rule, handler) \
  case number:                                                 \
    return delivery;
#include "game/core/messages/messages.def"
#undef SRV_MSG
#undef CLN_MSG
  }
  return ORDERED;
}

// The returned stream writes into the static buffer, so a message must be sent or copied before
// the next one begins.
s_GNT_BitStream GNT_BeginMessage(e_GNT_MsgType type) {
  static u8 buffer[NET_MAX_MESSAGE];
  s_GNT_BitStream message(buffer, sizeof buffer);
  message.WriteBits(type, 8);
  return message;
}

u32 GNT_unknown_names = 0;

#include "game/core/messages/messages.h"

#include <utility>

#include "engine/net/connections.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_game.h"
#include "game/weapons/weapon_system.h"

#define ORDERED GNT_DELIVERY_ORDERED
#define GUARANTEED GNT_DELIVERY_GUARANTEED
#define UNRELIABLE GNT_DELIVERY_UNRELIABLE

e_GNT_Delivery GNT_GetSrvDelivery(u8 type) {
  switch (type) {
#define SRV_MSG(number, name, delivery, handler) \
  case number:                                   \
    return delivery;
#define CLN_MSG(...)
#include "game/core/messages/messages.def"
#undef SRV_MSG
#undef CLN_MSG
  }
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

s_GNT_BitStream GNT_BeginMessage(e_GNT_MsgType type) {
  static u8 buffer[k_NET_max_message];
  s_GNT_BitStream message(buffer, sizeof buffer);
  message.WriteBits(type, 8);
  return message;
}

static bool dropped = false;

void GNT_DropMessage() { dropped = true; }
bool GNT_TakeDropped() { return std::exchange(dropped, false); }

// A server knows a new player a moment before its own client does, and forgets one that leaves earlier.
bool GNT_CheckPlayer(u32 id) {
  if (!id || (GNT_main.server && GNT_main.server->FindSrvPlayer(id))) return true;
  return GNT_Named(GNT_main.client ? GNT_main.client->FindPlayer(id) : nullptr);
}

bool GNT_CheckWeapon(u32 type) { return !type || GNT_Named(GM_weapons.GetTweap(type)); }

bool GNT_CheckEquipment(u32 slot_weapons) {
  for (; slot_weapons; slot_weapons >>= 8)
    if (!GNT_CheckWeapon(slot_weapons & 255)) return false;
  return true;
}

// Tells the other machines what happened here. The network game is the carrier; while none runs nothing goes out.
#pragma once

#include "game/core/messages/records.h"

// For the script that sends one: it waits in memory until the other side has it.
constexpr u32 GNT_MESSAGE_COST = 4 << 10;

void GNT_SendToServer(const s_GNT_BitStream& message, e_GNT_Delivery delivery = GNT_DELIVERY_DEFAULT);
// Only a server has clients.
void GNT_SendToClients(const s_GNT_To& to, const s_GNT_BitStream& message,
                       e_GNT_Delivery delivery = GNT_DELIVERY_DEFAULT);
// All but the server's own client, which shares what the server has changed already.
s_GNT_To GNT_Others();

template <class T = s_MSG_Empty>
void GNT_SendToServer(e_GNT_MsgType type, const T& record = {}, e_GNT_Delivery delivery = GNT_DELIVERY_DEFAULT) {
  GNT_SendToServer(GNT_Pack(type, record), delivery);
}
template <class T = s_MSG_Empty>
void GNT_SendToClients(const s_GNT_To& to, e_GNT_MsgType type, const T& record = {},
                       e_GNT_Delivery delivery = GNT_DELIVERY_DEFAULT) {
  GNT_SendToClients(to, GNT_Pack(type, record), delivery);
}

// How a received message finds its handler: reads the record that the handler takes, and passes on only whole ones.
#pragma once

#include "game/core/messages/messages.h"

// Handlers of a server also take the sender, if they want to know it.
template <class C, class R, class T>
bool GNT_Handle(R (C::*handler)(const T&), C* part, u32, s_GNT_BitStream* m) {
  T record;
  if (!GNT_ReadLast(m, &record)) return false;
  (part->*handler)(record);
  return true;
}
template <class C, class R, class T>
bool GNT_Handle(R (C::*handler)(u32, const T&), C* part, u32 client, s_GNT_BitStream* m) {
  T record;
  if (GNT_ReadLast(m, &record)) {
    (part->*handler)(client, record);
    return true;
  }
  if constexpr (requires { record.Refuse(client); }) record.Refuse(client);
  return false;
}

// Ids that a message names, of which 0 stands for "none". True: it exists, or is 0; else the message counts as dropped.
bool GNT_CheckPlayer(u32 id);
constexpr u32 GNT_EVERYBODY = 0xFFFF;  // in place of a player, between the scripts of a mode
bool GNT_CheckWeapon(u32 type);
bool GNT_CheckEquipment(u32 slot_weapons);  // a byte for each

// Counters of messages in the profiler, a group each for what a side sends and receives.
enum e_GNT_Statistics : u32 {
  GNT_STAT_SRV_SENT = 0,
  GNT_STAT_SRV_RECEIVED = 256,
  GNT_STAT_CLN_SENT = 512,
  GNT_STAT_CLN_RECEIVED = 768,
};
void GNT_RegisterStatistics(e_GNT_Statistics group);
void GNT_RemoveStatistics(e_GNT_Statistics group);
void GNT_CountMessage(e_GNT_Statistics group, u8 type, u32 length);
u32 GNT_GetDeliveryFlags(e_GNT_Delivery delivery);  // of the connection layer

/*
 * Feeds the profiler's tree with counts of network messages. Registering a group makes a parent
 * item with its totals and below it an item for each message type. Counting then looks up two ids,
 * the group's value plus the type and the group's value plus TOTAL, and raises the counters of
 * both. An id without an item is passed over, so a group that isn't registered costs two lookups
 * and counts nothing.
 */
#include "base/format.h"
#include "engine/core/profiler.h"
#include "engine/net/connections.h"
#include "game/net/core/dispatch.h"

struct s_Name {
  const char* text;
  u8 type;
};

// The list is included once for each table; here the clients' entries expand to nothing, so only
// the server's messages remain.
static const s_Name SERVER_NAMES[] = {
#define SRV_MSG(number, name, ...) {#name, number},
#define CLN_MSG(...)
#include "game/core/messages/messages.def"
#undef SRV_MSG
#undef CLN_MSG
};
static const s_Name CLIENT_NAMES[] = {
#define SRV_MSG(...)
#define CLN_MSG(number, name, ...) {#name, number},
#include "game/core/messages/messages.def"
#undef SRV_MSG
#undef CLN_MSG
};

// Ids stay distinct only while the groups' values lie at least 256 apart and no message has type
// 255.
constexpr u32 TOTAL = 255;  // behind the types of a group

static const char* GroupLabel(e_GNT_Statistics group) {
  switch (group) {
    case GNT_STAT_SRV_SENT:
      return "Srv, sent messages  %d/%d [%d/%d]";
    case GNT_STAT_SRV_RECEIVED:
      return "Srv, received messages  %d/%d [%d/%d]";
    case GNT_STAT_CLN_SENT:
      return "Cln, sent messages  %d/%d [%d/%d]";
    case GNT_STAT_CLN_RECEIVED:
      return "Cln, received messages %d/%d [%d/%d]";
  }
  return "";
}

// Messages and bytes of the frame, then the same of the whole run.
static s_PROF3_Item* AddCounter(s_PROF3_Item* parent, const char* label, u32 id) {
  s_PROF3_Item* const item = PROF3_AddChild(parent, label, id, false);
  item->frame_counters = 2;
  return item;
}

template <size_t N>
static void AddNames(s_PROF3_Item* parent, const s_Name (&names)[N], u32 base) {
  for (const s_Name& name : names)
    AddCounter(parent, FMT_Text("%%d/%%d %s ( total: %%d/%%d )", name.text).c_str(), base + name.type);
}

void GNT_RegisterStatistics(e_GNT_Statistics group) {
  GNT_RemoveStatistics(group);
  s_PROF3_Item* const parent = AddCounter(PROF3_GetRootItem(), GroupLabel(group), group + TOTAL);
  // What the server sends is what a client receives, so both groups list the server's messages.
  if (group == GNT_STAT_SRV_SENT || group == GNT_STAT_CLN_RECEIVED)
    AddNames(parent, SERVER_NAMES, group);
  else
    AddNames(parent, CLIENT_NAMES, group);
}

void GNT_RemoveStatistics(e_GNT_Statistics group) { PROF3_RemoveItem(group + TOTAL); }

static void Count(u32 id, u32 length) {
  s_PROF3_Item* const item = PROF3_GetItem(id);
  if (!item) return;
  item->counter[0]++;
  item->counter[2]++;
  item->counter[1] += length;
  item->counter[3] += length;
}

void GNT_CountMessage(e_GNT_Statistics group, u8 type, u32 length) {
  Count(group + type, length);
  Count(group + TOTAL, length);
}

u32 GNT_GetDeliveryFlags(e_GNT_Delivery delivery) {
  if (delivery == GNT_DELIVERY_ORDERED) return NET_ORDERED | NET_COPY;
  if (delivery == GNT_DELIVERY_GUARANTEED) return NET_GUARANTEED | NET_COPY;
  return NET_UNRELIABLE | NET_COPY;
}

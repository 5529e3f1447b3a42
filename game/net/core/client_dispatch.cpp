// Messages from the server: which handler gets them.
#include <algorithm>

#include "engine/core/breadcrumbs.h"
#include "engine/core/messages.h"
#include "engine/core/profiler.h"
#include "game/core/running_game.h"
#include "game/level/ladders.h"
#include "game/level/physics/doors.h"
#include "game/level/physics/tesmor.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_game.h"
#include "game/net/events/replay.h"
#include "game/net/records/all.h"
#include "game/net/rules/map_info.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/respawn_groups.h"
#include "game/net/rules/rules.h"
#include "game/net/rules/voting.h"
#include "game/players/classes.h"

namespace {

// Malformed and unknown both drop the message, but only an unknown type is also written out.
enum class e_Result { done, malformed, unknown };

// Finds the object for a handler by the handler's class. The general form has no body, so a
// handler of a class without a PART line fails to build instead of reaching the wrong object.
template <class C>
C* Part();
#define PART(type, object) \
  template <>              \
  type* Part() {           \
    return object;         \
  }
PART(c_GNT_clnmain, GNT_main.client.get())
PART(c_GNT_Tesmor, &GNT_tesmor)
PART(c_GNT_Ladders, &GNT_ladders)
PART(c_GNT_Doors, &GNT_doors)
PART(c_GM_MP_Airstrike, &GM_MP_main.airstrike)
PART(c_GM_MP_Classes, &GM_MP_classes)
PART(c_GM_MP_MapInfo, &GM_MP_map_info)
PART(c_GM_MP_RespGroups, &GM_MP_resp_groups)
PART(c_GM_MP_Voting, &GM_MP_voting)
#undef PART

template <class C, class M>
e_Result Call(M C::*handler, s_GNT_BitStream* m) {
  // The 0 stands where a server passes the sending client.
  return GNT_Handle(handler, Part<C>(), 0, m) ? e_Result::done : e_Result::malformed;
}

// What goes to all clients also reaches one that is still on its way in, or between two maps.
bool WorksWithoutLevel(u8 type) {
  constexpr u8 TYPES[] = {
      SRV_LOADMAP,     SRV_GOINGTOLOADNEWMAP, SRV_SETTINGSLISTCHANGE, SRV_SYSTEM,        SRV_CLN_COMMAND,
      SRV_CONSOLE_TXT, SRV_CONSOLE_TXTID,     SRV_BECAME_ADMIN,       SRV_UPLOAD,        SRV_VOTING,
      SRV_PING,        SRV_PINGANSWER,        SRV_NETTEST_ANSWER,     SRV_DBG_SETTIMEOUT};
  return std::find(std::begin(TYPES), std::end(TYPES), type) != std::end(TYPES);
}

e_Result Handle(u8 type, s_GNT_BitStream* m) {
  switch (type) {
// Each SRV_MSG line of messages.def becomes a case here, and the CLN_MSG lines vanish. Two lines
// with one number would be a duplicate case and not compile.
#define SRV_MSG(number, name, delivery, replay, handler) \
  case number:                                           \
    return Call(&handler, m);
#define CLN_MSG(...)
#include "game/core/messages/messages.def"
#undef SRV_MSG
#undef CLN_MSG
  }
  return e_Result::unknown;
}

}  // namespace

bool c_GNT_clnmain::_ProcessMsg(const u8* message, u32 length) {
  const c_PROF3_Scope measured(PROF_CLIENT_MESSAGES);
  // Without a byte there is no type to read below.
  if (!length) {
    dropped_messages++;
    return false;
  }
  const u8 type = message[0];
  GNT_CountMessage(GNT_STAT_CLN_RECEIVED, type, length);
  COM_EXCP_SetProc(CRUMB_MESSAGE, type);
  // Ahead of the checks, so the replay also gets messages that are dropped afterwards.
  replay->OnMessage(message, length);
  s_GNT_BitStream m(message, length);
  // Steps over the type byte, so that the handler's record starts at the next bit.
  m.ReadBits(8);
  // A new type that must get through between maps has to be added to TYPES, or it is dropped here
  // in multiplayer.
  if (GNT_game.IsMultiplayer() && !WorksWithoutLevel(type) && !GM_MP_running.GetMap()) {
    dropped_messages++;
    return false;
  }
  // Handlers return nothing, so a missing player or weapon shows only in this counter. If it goes
  // from 7 to 8 during the call, the message counts as dropped although its record was whole.
  const u32 before = GNT_unknown_names;
  const e_Result result = Handle(type, &m);
  if (result == e_Result::unknown) COM_message("c_GNT_clnmain::_ProcessMsg() unknown msg type: %d", type);
  if (result == e_Result::done && GNT_unknown_names == before) return true;
  dropped_messages++;
  return false;
}

/*
 * Writes dated lines to server_log.txt and builds the names that stand in them. GNT_LogEvent is
 * the one way into the file, and it checks for a multiplayer server, so the other functions
 * needn't. GNT_TellOwner also prints to the console, which works on any machine.
 */
#include "game/net/core/server_log.h"

#include <algorithm>

#include "engine/console/console.h"
#include "engine/core/log.h"
#include "engine/files/folders.h"
#include "game/core/running_game.h"
#include "game/core/system/time.h"
#include "game/net/core/network_game.h"

void GNT_LogEvent(const std::string& line) {
  if (!GNT_game.IsMpServer()) return;
  s_W_Time t;
  W_GetLocalTime(&t);
  COM_AddToLogFile("server_log.txt", "%04d-%02d-%02d %02d:%02d:%02d  %s", t.year, t.month, t.day, t.hour, t.minute,
                   t.second, line);
}

void GNT_TellOwner(const std::string& news) {
  CNS_AddTxt("%s", news);
  GNT_LogEvent(news);
}

void GNT_PutAside(const char* path, const std::string& why) {
  const std::string kept = FS_PutAside(path);
  GNT_TellOwner(FMT_Text("%s: %s; it %s", path, why, kept.empty() ? "can't be put aside" : "is kept as " + kept));
}

void GNT_LogCommand(u32 client, const std::string& command) {
  // Client 0 has no record to look up, so its commands aren't logged.
  const s_GNT_SrvClient* const typist = client ? GNT_main.server->FindClient(client) : nullptr;
  if (typist && typist->admin) GNT_LogEvent("command: %s: %s", GNT_LogName(*typist), command);
}

std::string GNT_LogName(const s_GNT_SrvClient& client) {
  const auto is_other = [&](const auto& c) { return c.get() != &client && c->name == client.name; };
  // A name that already holds " #" gets its number too: "Ann #3" with id 5 becomes "Ann #3 #5" and
  // can't be taken for an Ann with id 3.
  const bool seems_numbered = client.name.find(" #") != client.name.npos;
  const bool needs_number = seems_numbered || std::ranges::any_of(GNT_main.server->clients, is_other);
  return client.name + (needs_number ? FMT_Text(" #%d", client.id) : "");
}

std::string GNT_LogName(u32 player) {
  s_GNT_SrvClient* client = nullptr;
  return GNT_main.server->FindSrvPlayer(player, &client) ? GNT_LogName(*client) : "";
}

std::string GNT_AddressText(u32 ip) {
  return FMT_Text("%d.%d.%d.%d", ip >> 24, ip >> 16 & 255, ip >> 8 & 255, ip & 255);
}

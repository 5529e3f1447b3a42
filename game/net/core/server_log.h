// What the owner of a server reads afterwards: server_log.txt, which goes on from run to run. Each line has date, time
// and a kind of event: "2026-05-02 20:15:09  came: Ann from 192.168.0.7".
#pragma once

#include <string>

#include "base/format.h"

struct s_GNT_SrvClient;

void GNT_LogEvent(const std::string& line);  // does nothing but on a multiplayer server
template <class... A>
void GNT_LogEvent(const char* format, const A&... args) {
  GNT_LogEvent(FMT_Text(format, args...));
}
void GNT_TellOwner(const std::string& news);  // on the server's console, and in its log
// Keeps a file of the server's that it can't read whole under another name, and tells why.
void GNT_PutAside(const char* path, const std::string& why);
void GNT_LogCommand(u32 client, const std::string& command);  // of an administrator; others vote

// Clients who share a name are shown with the number that cln.list has for each.
std::string GNT_LogName(const s_GNT_SrvClient& client);
std::string GNT_LogName(u32 player);  // "": there is none

std::string GNT_AddressText(u32 ip);  // host order; "192.168.0.7"

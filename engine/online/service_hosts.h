// Where the online services are reached.
#pragma once

#include "base/types.h"

enum e_GS_Service : u32 { GS_SVC_AVAILABLE, GS_SVC_MASTER, GS_SVC_LIST, GS_SVC_STATS, GS_SVC_PRESENCE };

constexpr u16 GS_MASTER_PORT = 27900;  // availability and master, UDP
constexpr u16 GS_LIST_PORT = 28910;    // TCP
constexpr u16 GS_STATS_PORT = 27951;   // TCP
constexpr u16 GS_PRESENCE_PORT = 27952;

constexpr char GS_GAME_NAME[] = "juntrava2";  // what the services know this game by
constexpr char GS_SECRET_KEY[] = "kx7Tq2";    // shared with them, unless their owner has chosen another

// "" means that there is no service: the caller then acts at once as after a failed name look-up. `number` is that of
// the list server, 0 to 19.
const char* GSU_ServiceHost(e_GS_Service service, u32 number);

// One address for all services. Call it before any of them is used; null or "" takes them away.
void GSU_SetServiceHost(const char* host);

const char* GSU_ServiceKey();
void GSU_SetServiceKey(const char* key);  // before any service is used or started; null or "": the usual one

void GSU_MD5Hex(const void* data, u32 size, char out[33]);  // lower case

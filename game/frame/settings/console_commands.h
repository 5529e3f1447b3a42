// The game's own console commands.
#pragma once

#include <span>

#include "engine/console/console.h"

enum e_GAM_CNS_Level : u32 {
  CNS_LEVEL_LOCAL = 0,   // runs where it is typed
  CNS_LEVEL_ADMIN = 1,   // on the server, for administrators
  CNS_LEVEL_SERVER = 2,  // on the server, for everybody
};

int GAM_CNS_Init(int only_maps);  // only_maps: the user's maps changed
void GAM_CNS_Release();
void GAM_CNS_RegisterKeywordList();
void GAM_CNS_RegisterDebugCommands();
void GAM_CNS_RegisterServerCommands();
void GAM_CNS_RegisterAdminCommands();
int GAM_CNS_Callback(const s_CNS_exec* command, uptr level);
int GAM_CNS_Execute(const s_CNS_exec* command, u32 level);

void GAM_CNS_OnServerPingAnswer();
void GAM_CNS_OnClientPingAnswer(u32 client);
void GAM_CNS_OnNetworkReleased();  // pings without an answer and failed logins are forgotten

void GAM_CNS_AdminLogin(u32 client, const char* password);
void GAM_CNS_ForgetLogins();

struct s_GAM_Command {
  u32 id;
  const char* name;
  e_GAM_CNS_Level level;
  const char* params;  // a letter each: n number, t text
  void (*run)(const s_CNS_exec* command);
  u32 flags = 0;
};
extern const std::span<const s_GAM_Command> GAM_server_commands;  // administration of a multiplayer server

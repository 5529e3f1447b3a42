// The game's own console commands and the texts that they and the network game print.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "engine/console/console.h"

// Texts by number from an ini group.
class GAM_TXT_Table {
 public:
  u32 Load(const char* path, const char* group, u32 limit);  // how many were read
  const char* Get(u32 number) const;                         // null when there is none
  void Release() { texts.clear(); }

 private:
  struct s_Text {
    bool exists = false;
    std::string text;
  };
  std::vector<s_Text> texts;
};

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
const char* GAM_CNS_GetText(u32 number);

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

extern int GAM_chat_to_console;
extern u32 GAM_impact_explosions;  // single-player cheat: non-zero = on

// Console commands for those who run a multiplayer server, and pings between the machines of a game.
#pragma once

#include <span>

#include "game/core/settings/console_command.h"

extern const std::span<const s_GAM_Command> GAM_server_commands;

void GAM_CNS_AdminLogin(u32 client, const char* password);

void GAM_CNS_PingServer(const s_CNS_exec*);
void GAM_CNS_PingClients(const s_CNS_exec*);
void GAM_CNS_OnServerPingAnswer();
void GAM_CNS_OnClientPingAnswer(u32 client);

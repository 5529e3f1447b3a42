// Client of the statistics service: one game per map, keys of the game and its players, stored data of profiles.
#pragma once

#include <string>

#include "base/types.h"

struct s_GSST_Conn;
struct s_GSST_Game;

enum e_GSST_Result : int { GSST_OK = 0, GSST_FAILED = 1, GSST_PENDING = 6 };
enum e_GSST_Op : int { GSST_SET, GSST_ADD, GSST_SUB, GSST_MUL, GSST_DIV, GSST_CONCAT, GSST_AVG };

using GSST_DATA_FN = void (*)(const std::string& data, void* user);  // "\key\value", empty when there is none

s_GSST_Conn* GSST_New(const char* host, const char* game, const char* secret);
void GSST_SetHost(s_GSST_Conn* conn, const char* host);              // for the next connect
int GSST_Connect(s_GSST_Conn* conn, u16 game_port, u32 timeout_ms);  // e_GSST_Result, at once
int GSST_ConnectResult(s_GSST_Conn* conn);                           // the same, after one step that never waits
void GSST_Close(s_GSST_Conn* conn);  // in any state; ends its games and drops its pending reads

s_GSST_Game* GSST_NewGame(s_GSST_Conn* conn);
void GSST_FreeGame(s_GSST_Game* game);
const char* GSST_GetChallenge(s_GSST_Game* game);  // new for every game, 32 digits
void GSST_RenewChallenge(s_GSST_Game* game);       // of a game that has outlived its connection

void GSST_AddPlayer(s_GSST_Game* game, i32 player, const char* name);  // an id that comes back gets a new row
void GSST_PlayerLeft(s_GSST_Game* game, i32 player);

// Changes are local until the next snapshot; a missing value counts as 0 or "".
void GSST_GameInt(s_GSST_Game* game, const char* key, int op, i32 value);
void GSST_PlayerInt(s_GSST_Game* game, const char* key, int op, i32 value, i32 player);
void GSST_GameText(s_GSST_Game* game, const char* key, int op, const char* value);
void GSST_PlayerText(s_GSST_Game* game, const char* key, int op, const char* value, i32 player);
i32 GSST_GetPlayerInt(s_GSST_Game* game, const char* key, i32 player);  // 0 for what is missing
// 0: handed to the socket; of a final one, which waits a moment for that: it is on the service's machine. Else the
// service never gets it.
int GSST_SendSnapshot(s_GSST_Game* game, bool final);

// Stored data of profiles, through the connection that was opened last.
bool GSST_DataUp();
int GSST_DataThink();  // runs callbacks; not 0: the connection is gone
int GSST_GetPublicData(i32 profile, const char* key, GSST_DATA_FN fn, void* user);
void GSST_CancelData(void* user);  // whoever dies with a read under way calls this

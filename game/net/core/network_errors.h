// Why a network game ended or could not start.
#pragma once

#include "base/types.h"

enum e_GNT_Error : u32 {
  GNT_ERR_NONE = 0,
  GNT_ERR_NO_ADDRESS = 1,
  GNT_ERR_SERVER_INIT = 2,
  GNT_ERR_LEFT = 3,  // by the player's own wish
  GNT_ERR_DATA = 4,  // detail: 0 unknown vehicle, 1 unknown player, 3 unknown mutator
  GNT_ERR_SERVER_LOST = 10,
  GNT_ERR_SERVER_SHUT_DOWN = 11,
  GNT_ERR_JOIN_TIMEOUT = 12,
  GNT_ERR_JOIN_NOT_SENT = 13,
  GNT_ERR_JOIN_UNKNOWN = 14,
  GNT_ERR_JOIN_VERSION = 15,
  GNT_ERR_JOIN_FULL = 17,
  GNT_ERR_SEND = 18,
  GNT_ERR_NO_MAP = 19,
  GNT_ERR_OTHER_SCENE = 20,  // the server plays another version of the map
  GNT_ERR_JOIN_PASSWORD = 22,
  GNT_ERR_JOIN_NO_VIP = 23,
  GNT_ERR_NO_USER_MAP = 24,  // detail: its id
  GNT_ERR_JOIN_BANNED = 25,
  GNT_ERR_JOIN_NO_ANSWER = 26,
  GNT_ERR_JOIN_GUESSES = 28,
  GNT_ERR_KICKED_ADMIN = 30,
  GNT_ERR_KICKED_VOTING = 31,
  GNT_ERR_KICKED_IDLE = 33,
  GNT_ERR_KICKED_TEAMKILL = 34,
  GNT_ERR_KICKED_PING = 35,
  GNT_ERR_REPLACED = 36,  // by another game of the same installation
  GNT_ERR_BANNED_ADMIN = 40,
  GNT_ERR_BANNED_VOTING = 41,
  GNT_ERR_BANNED_TEAMKILL = 43,
};

const char* GNT_GetNetErrorText(u32 code);  // for logs; never null
bool GNT_IsRefusal(u32 code);               // the server did not let this machine in

// What the game manager does with an error besides showing it; left alone by most.
enum e_GNT_ErrorMenu : u32 {
  GNT_MENU_REFUSED = 0,
  GNT_MENU_LOST = 1,
  GNT_MENU_NO_USER_MAP = 2,
  GNT_MENU_NONE = 0xFFFF,  // the join screen reports it itself
};
// The text for the player, null when there is none; valid until the next call.
const char16_t* GNT_GetNetErrorUserText(u32 code, u32 detail, u32* menu);

// What the system layer answers: 0 for success, else why not.
#pragma once

#include "base/types.h"

enum e_W_Error : u32 {
  W_SUCCESS = 0,
  W_ALREADY_STARTED = 1,
  W_TIMED_OUT = 2,
  W_FAILED = 3,  // a wait, release or close; invalid handle; no such list item
  W_BAD_ARGUMENT = 5,
  W_NO_MEMORY = 6,
  W_BAD_POSITION = 7,
  W_NO_EVENT = 8,
  W_NO_GROUP = 9,
  W_TOO_SMALL = 10,
  W_EMPTY = 12,
  W_OUT_OF_RANGE = 13,  // or written short
  W_NOT_FOUND = 14,
  W_CLOSING = 15,
  W_EXISTS = 18,
  W_DENIED = 20,
  W_OTHER = 255,
};
u32 W_ErrorFromWin32(u32 system_error);

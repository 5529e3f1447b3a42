// The server's side on the internet: heartbeats to the master server, and answers to its challenge and to queries.
#pragma once

#include <string>
#include <vector>

#include "game/discovery/internet/keys.h"

// Where the values come from. This game tells nothing of single players and teams: their sections list no items.
class c_GSQR_Source {
 public:
  virtual std::string ServerKeyCallback(u8 key) = 0;  // "" for one that it lacks
  virtual std::vector<u8> KeylistCallback(e_GSQR_KeyKind kind) = 0;
  virtual void AddErrorCallback(i32 code, const std::string& text) = 0;  // the master does not list it

 protected:
  ~c_GSQR_Source() = default;
};

enum e_GSQR_Result : int { GSQR_OK, GSQR_NO_SOCKET, GSQR_NO_PORT, GSQR_NO_MASTER };

struct s_GSQR_Record;  // used by one thread at a time

// Takes the first free one of 100 ports. Without a master there is a record all the same, which answers queries.
e_GSQR_Result GSQR_Init(s_GSQR_Record** out, const char* address, u16 port, const std::string& game,
                        const std::string& secret, c_GSQR_Source* source);
void GSQR_Think(s_GSQR_Record* record);
void GSQR_Shutdown(s_GSQR_Record* record);  // tells the master, and frees it

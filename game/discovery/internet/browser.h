// Finds the servers of this game on the internet: takes their list from a list server and then asks each of them.
#pragma once

#include <functional>

#include "game/discovery/internet/list.h"

enum e_GSBR_Reason {
  GSBR_SERVER_ADDED,
  GSBR_SERVER_UPDATED,
  GSBR_UPDATE_FAILED,
  GSBR_SERVER_DELETED,
  GSBR_UPDATE_COMPLETE,  // once for each search: the list is over and nobody is asked any more
  GSBR_ERROR,
};
// Runs inside GSBR_Think; it may clear the browser or start another search. The last two reasons have no server.
using t_GSBR_Callback = std::function<void(e_GSBR_Reason reason, const s_GSBR_Server* server)>;

struct s_GSBR_Browser;

// Null while the services are not available, and without a secret or a socket.
s_GSBR_Browser* GSBR_New(const s_GSBR_Setup& setup, t_GSBR_Callback callback);
void GSBR_Free(s_GSBR_Browser* browser);
e_GSBR_Result GSBR_Update(s_GSBR_Browser* browser, const s_GSBR_Search& search);
void GSBR_Think(s_GSBR_Browser* browser);
void GSBR_ClearServers(s_GSBR_Browser* browser);
const std::string& GSBR_GetError(const s_GSBR_Browser* browser);

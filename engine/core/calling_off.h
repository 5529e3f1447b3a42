// Long work asks here between its steps whether it is still wanted: somebody may have ended the program meanwhile, or
// doesn't want to wait for a level any more.
#pragma once

#include <functional>

// Of the host, who is asked some times in a second: true = stop. `may_leave`: also for somebody who only leaves.
void COM_OnLongWork(std::function<bool(bool may_leave)> wants_stop);
bool COM_IsCalledOff();  // quick: may be asked all the time

// While one lives, leaving calls the work off too. Whoever began it goes back to where he was.
class c_COM_Leavable {
 public:
  c_COM_Leavable();
  ~c_COM_Leavable();
  c_COM_Leavable(const c_COM_Leavable&) = delete;
};

// Long work asks here between its steps whether it is still wanted: somebody may have ended the program meanwhile, or
// doesn't want to wait for a level any more.
#pragma once

#include <functional>

enum e_COM_WayOut { COM_STAYS, COM_BY_CLOSING, COM_BY_ESCAPE };  // each with those before it

// Of the host, who is asked some times in a second: true = stop. The end of the program always counts, and `way_out`.
void COM_OnLongWork(std::function<bool(e_COM_WayOut way_out)> wants_stop);
bool COM_IsCalledOff();  // quick: may be asked all the time

// While one lives, leaving calls the work off too, in the ways of the outermost one.
class c_COM_Leavable {
 public:
  explicit c_COM_Leavable(e_COM_WayOut way_out);
  ~c_COM_Leavable();
  c_COM_Leavable(const c_COM_Leavable&) = delete;
};
void COM_StayFromNowOn();  // until the outermost one ends

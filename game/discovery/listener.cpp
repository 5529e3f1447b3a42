/*
 * Runs a derived listener's HeartBeat again and again on its own thread, with a sleep of 10 ms
 * between beats, and counts replies per address. Start makes the mutex before the thread, whose
 * first beat may already lock it. Stop joins the thread before it closes the mutex, so no beat is
 * left holding a closed one.
 */
#include "game/discovery/listener.h"

#include <utility>

#include "engine/core/log.h"
#include "game/core/system/threads.h"
#include "game/core/system/time.h"
#include "game/discovery/enumeration_errors.h"

namespace ServerEnumeration {

bool ReplyLimit::Allows(u32 address) {
  constexpr u32 MOST = 50;
  // The counts restart with each whole second, so an address can get 50 replies at 2.9 s and 50
  // more at 3.0 s.
  if (const u32 now = W_GetTime() / 1000; std::exchange(second, now) != now) replies.clear();
  return ++replies[address] <= MOST;
}

void Listener::Start() {
  mutex = W_MUTEX_Create(false);
  stopped = false;
  thread = W_THREAD_Start(
      nullptr, [](void* listener) { static_cast<Listener*>(listener)->Work(); }, this);
}

void Listener::Stop() {
  // Only the first call after Start does the work; the one from the base destructor then returns
  // here.
  if (stopped.exchange(true)) return;
  if (thread) W_THREAD_Join(std::exchange(thread, nullptr));
  if (mutex) W_MUTEX_Close(std::exchange(mutex, nullptr));
}

void Listener::Lock() {
  if (mutex) W_MUTEX_Lock(mutex, W_FOREVER);
}

void Listener::Unlock() {
  if (mutex) W_MUTEX_Unlock(mutex);
}

void Listener::Work() {
  for (bool told = false; !stopped; W_Sleep(10)) {
    try {
      HeartBeat();
    } catch (const EnumerationException&) {  // the network may be back with the next beat
    } catch (...) {
      // Logged once per thread, or a lasting failure would fill the log with every beat.
      if (!std::exchange(told, true)) LG(LOG_ERROR, "Listener::HeartBeat() failed");
    }
  }
}

}  // namespace ServerEnumeration

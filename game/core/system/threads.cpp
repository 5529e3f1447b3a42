/*
 * Offers threads, mutexes, events and critical sections over Windows-style calls. Operations on
 * s_SYNC objects go through Wait or Do, which answer W_NO_OBJECT with success and null with
 * W_FAILED before anything below is called. Critical sections are recursive mutexes of their own,
 * and there null counts as success too.
 */
#include "game/core/system/threads.h"

#include <sys/resource.h>
#include <unistd.h>

#include <memory>
#include <mutex>

struct s_W_CS {
  std::recursive_mutex lock;
};

namespace {

// Lives on the heap because the new thread may read it after W_THREAD_Start has returned.
struct s_ThreadStart {
  void (*run)(void*);
  void* user;
  i32 priority;
};

constexpr i32 LOWEST = -2, HIGHEST = 2;

u32 RunThread(void* data) {
  // The new thread owns the record from here and frees it once `run` has returned.
  const std::unique_ptr<s_ThreadStart> start(static_cast<s_ThreadStart*>(data));
  // Being nicer is always allowed; a refused higher priority changes nothing.
  if (start->priority == LOWEST) setpriority(PRIO_PROCESS, static_cast<id_t>(gettid()), 10);
  // On Linux the nice value belongs to the single thread, hence gettid. Priorities other than
  // LOWEST and HIGHEST leave it alone.
  if (start->priority == HIGHEST) setpriority(PRIO_PROCESS, static_cast<id_t>(gettid()), -10);
  start->run(start->user);
  return 1;
}

u32 Wait(s_SYNC* object, i32 ms) {
  if (object == W_NO_OBJECT) return W_SUCCESS;
  if (!object) return W_FAILED;
  const u32 result = WaitForSingleObject(object, ms == W_FOREVER ? INFINITE : static_cast<u32>(ms));
  return result == WAIT_OBJECT_0 ? u32{W_SUCCESS} : result == WAIT_TIMEOUT ? u32{W_TIMED_OUT} : u32{W_FAILED};
}

template <class F>
u32 Do(s_SYNC* object, F action) {
  if (object == W_NO_OBJECT) return W_SUCCESS;
  return object && action(object) ? u32{W_SUCCESS} : u32{W_FAILED};
}

}  // namespace

s_SYNC* W_THREAD_Start(const i32* priority, void (*run)(void*), void* user) {
  // A null priority counts as 0, which changes nothing.
  auto start = std::make_unique<s_ThreadStart>(s_ThreadStart{run, user, priority ? *priority : 0});
  s_SYNC* const thread = CreateThread(RunThread, start.get());
  // Ownership passes only when the thread exists; otherwise the record is freed here.
  if (thread) start.release();
  return thread;
}

// The handle is closed after the wait, so it must not be used again. Both results are dropped.
u32 W_THREAD_Join(s_SYNC* thread) {
  Wait(thread, W_FOREVER);
  Do(thread, CloseHandle);
  return W_SUCCESS;
}

s_SYNC* W_MUTEX_Create(bool owned) { return CreateMutexA(owned); }
u32 W_MUTEX_Lock(s_SYNC* mutex, i32 ms) { return Wait(mutex, ms); }
u32 W_MUTEX_Unlock(s_SYNC* mutex) { return Do(mutex, ReleaseMutex); }
u32 W_MUTEX_Close(s_SYNC* mutex) { return Do(mutex, CloseHandle); }

s_SYNC* W_EVENT_Create(bool set) { return CreateEventA(true, set); }
u32 W_EVENT_Set(s_SYNC* event, bool set) { return Do(event, set ? SetEvent : ResetEvent); }
u32 W_EVENT_Wait(s_SYNC* event, i32 ms) { return Wait(event, ms); }
u32 W_EVENT_Close(s_SYNC* event) { return Do(event, CloseHandle); }

s_W_CS* W_CS_Create() { return new s_W_CS; }

static bool IsSection(s_W_CS* section) { return section && section != reinterpret_cast<s_W_CS*>(W_NO_OBJECT); }

u32 W_CS_Delete(s_W_CS* section) {
  if (IsSection(section)) delete section;
  return W_SUCCESS;
}
// The same thread may enter again, but must leave as many times as it entered.
u32 W_CS_Enter(s_W_CS* section) {
  if (IsSection(section)) section->lock.lock();
  return W_SUCCESS;
}
u32 W_CS_Leave(s_W_CS* section) {
  if (IsSection(section)) section->lock.unlock();
  return W_SUCCESS;
}

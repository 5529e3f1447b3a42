// Threads, mutexes and events behind one kind of handle.
#include <algorithm>
#include <cerrno>
#include <chrono>
#include <condition_variable>
#include <ctime>
#include <memory>
#include <mutex>
#include <thread>

#include "base/clock.h"
#include "engine/desktop/system.h"

// WaitForSingleObject and CloseHandle work through this base alone; the virtual destructor lets
// one delete end each kind of object.
struct s_SYNC {
  virtual ~s_SYNC() = default;
  virtual u32 Wait(u32 ms) = 0;
};

namespace {

// Set or not, with somebody waiting for it.
struct s_FLAG {
  std::mutex lock;
  std::condition_variable changed;
  bool set = false;

  void Set(bool on) {
    const std::lock_guard hold(lock);
    set = on;
    // All waiters wake, but they look at the flag one by one under the lock. If the first takes
    // it, the others find it unset and go on waiting.
    if (on) changed.notify_all();
  }
  bool Wait(u32 ms, bool take) {
    std::unique_lock hold(lock);
    const auto is_set = [&] { return set; };
    // INFINITE needs a wait of its own, since as a number it would end after about 49.7 days. With
    // 0 the flag is only looked at.
    if (ms == INFINITE)
      changed.wait(hold, is_set);
    else if (!changed.wait_for(hold, std::chrono::milliseconds(ms), is_set))
      return false;
    if (take) set = false;
    return true;
  }
};

struct s_EVENT : s_SYNC {
  s_FLAG flag;
  bool manual_reset = false;
  u32 Wait(u32 ms) override { return flag.Wait(ms, !manual_reset) ? WAIT_OBJECT_0 : WAIT_TIMEOUT; }
};

// The thread shares its end with the handle, which may be closed before it.
struct s_THREAD : s_SYNC {
  std::shared_ptr<s_FLAG> ended = std::make_shared<s_FLAG>();
  // The flag is not taken, so each wait after the thread's end succeeds at once.
  u32 Wait(u32 ms) override { return ended->Wait(ms, false) ? WAIT_OBJECT_0 : WAIT_TIMEOUT; }
};

// Robust: when a thread ends that still owns it, the next one gets it and is told.
struct s_MUTEX : s_SYNC {
  pthread_mutex_t mutex;
  s_MUTEX() {
    pthread_mutexattr_t kind;
    pthread_mutexattr_init(&kind);
    pthread_mutexattr_settype(&kind, PTHREAD_MUTEX_RECURSIVE);
    pthread_mutexattr_setrobust(&kind, PTHREAD_MUTEX_ROBUST);
    pthread_mutex_init(&mutex, &kind);
    pthread_mutexattr_destroy(&kind);
  }
  ~s_MUTEX() override { pthread_mutex_destroy(&mutex); }

  int Lock(u32 ms) {
    if (ms == INFINITE) return pthread_mutex_lock(&mutex);
    if (!ms) return pthread_mutex_trylock(&mutex);
    timespec until = {};
    clock_gettime(CLOCK_MONOTONIC, &until);
    // tv_nsec must stay below one second, so the sum is split again: 900 ms plus a wait of 200 ms
    // carries 1 s and leaves 100 ms.
    const u64 ns = static_cast<u64>(until.tv_nsec) + ms * clk::MILLISECOND;
    until.tv_sec += static_cast<time_t>(ns / clk::SECOND);
    until.tv_nsec = static_cast<long>(ns % clk::SECOND);
    // The monotonic clock keeps the wait's length when somebody sets the system time.
    return pthread_mutex_clocklock(&mutex, CLOCK_MONOTONIC, &until);
  }
  u32 Wait(u32 ms) override {
    switch (Lock(ms)) {
      case 0:
        return WAIT_OBJECT_0;
      case EOWNERDEAD:
        // The caller owns the mutex now, but must mark it consistent before it unlocks; otherwise
        // nobody could lock it again.
        pthread_mutex_consistent(&mutex);
        return WAIT_ABANDONED;
      case EBUSY:
      case ETIMEDOUT:
        return WAIT_TIMEOUT;
      default:
        return WAIT_FAILED;
    }
  }
};

// Set while static objects are built, so the thread that does this counts as the game's.
const std::thread::id game_thread = std::this_thread::get_id();

}  // namespace

// Other threads wait in real time even while the clock is manual, and do not move it.
void Sleep(u32 ms) {
  if (clk::IsManual() && std::this_thread::get_id() == game_thread)
    clk::Advance(ms * clk::MILLISECOND);
  else
    std::this_thread::sleep_for(std::chrono::milliseconds(ms));
}

s_SYNC* CreateThread(u32 (*run)(void*), void* user) {
  if (!run) return nullptr;
  auto handle = std::make_unique<s_THREAD>();
  try {
    // The thread has its own share of `ended`, so closing the handle early does no harm. `user` is
    // passed as a bare pointer and must last as long as `run` needs it.
    std::thread([run, user, ended = handle->ended] {
      run(user);
      ended->Set(true);
    }).detach();
  } catch (const std::system_error&) {
    return nullptr;
  }
  return handle.release();
}

s_SYNC* CreateMutexA(bool owned) {
  s_SYNC* mutex = new s_MUTEX;
  // The calling thread becomes the owner, without a wait, as nobody else has the handle yet.
  if (owned) mutex->Wait(INFINITE);
  return mutex;
}

s_SYNC* CreateEventA(bool manual_reset, bool set) {
  auto* event = new s_EVENT;
  event->manual_reset = manual_reset;
  event->flag.set = set;
  return event;
}

u32 WaitForSingleObject(s_SYNC* object, u32 ms) { return object ? object->Wait(ms) : WAIT_FAILED; }

bool ReleaseMutex(s_SYNC* object) {
  auto* mutex = dynamic_cast<s_MUTEX*>(object);
  // The mutex is recursive: it becomes free only after as many releases as there were locks. Null
  // and handles of another kind give false.
  return mutex && pthread_mutex_unlock(&mutex->mutex) == 0;
}

static bool SwitchEvent(s_SYNC* object, bool on) {
  auto* event = dynamic_cast<s_EVENT*>(object);
  if (event) event->flag.Set(on);
  return event != nullptr;
}
bool SetEvent(s_SYNC* event) { return SwitchEvent(event, true); }
bool ResetEvent(s_SYNC* event) { return SwitchEvent(event, false); }

// No thread may still be waiting for the mutex or event, because the wait uses memory that is
// freed here.
bool CloseHandle(s_SYNC* object) {
  delete object;
  return object != nullptr;
}

/*
 * Moves a finished file over the old one, either at once or on a worker thread that takes waiting
 * files in order. FS_Place queues the file if the thread runs and otherwise does the work itself.
 * Readers block in Await until no waiting file matches their path, and failures of the worker are
 * kept until TakeLost fetches them. The mutex guards the queue, the lost paths and the end mark,
 * while the atomics allow a look without it.
 */
#include "engine/files/placing.h"

#include <fcntl.h>
#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <condition_variable>
#include <ctime>
#include <deque>
#include <mutex>
#include <thread>
#include <utility>

#include "base/codepage.h"
#include "engine/files/folder_cache.h"

namespace {

// Some places, such as pipes and folders of other machines, have no disk to wait for.
bool IsOnDisk(int fd) { return fsync(fd) == 0 || errno == EINVAL || errno == ENOTSUP; }

// Renamed while the lock is held, else another writer could empty the file in its new place.
bool PlaceNow(const s_FS_Placing& placing) {
  // The bytes reach the disk before the name changes, so the target never leads to half a file.
  // fsync doesn't see what is still in the stream's buffer, so the caller has to flush it first.
  const bool placed = IsOnDisk(fileno(placing.file)) && rename(placing.neighbour.c_str(), placing.target.c_str()) == 0;
  if (!placed) unlink(placing.neighbour.c_str());
  const std::string folder = placing.target.substr(0, placing.target.rfind('/') + 1);
  // The rename itself is stored in the folder, which therefore needs its own sync.
  const int fd = placed ? open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC) : -1;
  if (fd >= 0) {
    IsOnDisk(fd);  // the file is there, whatever becomes of its new name
    close(fd);
  }
  fclose(placing.file);
  return placed;
}

class c_Placer {
 public:
  // Destroying a thread that is still joinable would end the program.
  ~c_Placer() { Stop(); }

  // Start, Stop and Take use `thread_` without the lock, so they belong to one thread.
  void Start() {
    if (thread_.joinable()) return;
    ends_ = false;
    // Signals are for the game's own thread.
    sigset_t all, before;
    // A new thread inherits the mask, so blocking beforehand leaves no moment in which it could
    // receive a signal.
    sigfillset(&all);
    pthread_sigmask(SIG_SETMASK, &all, &before);
    thread_ = std::thread([this] { Work(); });
    pthread_sigmask(SIG_SETMASK, &before, nullptr);
  }
  void Stop() {
    if (!thread_.joinable()) return;
    {
      const std::lock_guard lock(mutex_);
      ends_ = true;
    }
    changed_.notify_all();
    thread_.join();
  }
  // On false the file hasn't been moved from, and FS_Place goes on with it.
  bool Take(s_FS_Placing& placing) {
    if (!thread_.joinable()) return false;
    placing.path = TXT_Lower(placing.path);
    {
      const std::lock_guard lock(mutex_);
      waiting_.push_back(std::move(placing));
      count_++;
    }
    changed_.notify_all();
    return true;
  }
  void Await(std::string_view path) {
    if (!count_) return;
    const std::string wanted = TXT_Lower(std::string(path));
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [&] {
      return std::ranges::none_of(waiting_, [&](const s_FS_Placing& placing) {
        const std::string& file = placing.path;
        // "maps" waits for "maps" and "maps\a.txt", not for "maps2"; an empty path waits for
        // everything.
        return file.starts_with(wanted) &&
               (wanted.empty() || file.size() == wanted.size() || file[wanted.size()] == '\\');
      });
    });
  }
  std::vector<std::string> TakeLost() {
    if (!has_lost_) return {};
    const std::lock_guard lock(mutex_);
    has_lost_ = false;
    return std::exchange(lost_, {});
  }
  bool IsBusy() const { return count_ > 0; }

 private:
  void Work() {
    std::unique_lock lock(mutex_);
    while (true) {
      changed_.wait(lock, [this] { return ends_ || !waiting_.empty(); });
      // The end mark is obeyed only once the queue is empty, so Stop loses no file.
      if (waiting_.empty()) return;
      const s_FS_Placing& placing = waiting_.front();  // stays where it is while others are added
      lock.unlock();
      const bool placed = PlaceNow(placing);
      // Noted before the entry leaves the queue, so whoever stops waiting finds the change already
      // announced.
      FS_NoteChange();
      lock.lock();
      if (!placed) {
        lost_.push_back(placing.path);
        has_lost_ = true;
      }
      waiting_.pop_front();
      count_--;
      changed_.notify_all();
    }
  }

  std::mutex mutex_;
  std::condition_variable changed_;
  std::deque<s_FS_Placing> waiting_;  // the first one is being placed
  std::vector<std::string> lost_;
  std::atomic<int> count_ = 0;
  std::atomic<bool> has_lost_ = false;
  bool ends_ = false;
  std::thread thread_;
};
c_Placer g_placer;

}  // namespace

bool FS_Place(s_FS_Placing placing) { return g_placer.Take(placing) || PlaceNow(placing); }
void FS_AwaitPlaced(std::string_view path) { g_placer.Await(path); }
void FS_PlaceInBackground(bool on) { on ? g_placer.Start() : g_placer.Stop(); }
std::vector<std::string> FS_TakeLost() { return g_placer.TakeLost(); }

void FS_AwaitInCrash() {
  constexpr timespec STEP = {0, 10000000};
  // 200 steps of 10 ms make two seconds. It polls the atomic count, since a handler could wait
  // forever for a mutex that the interrupted thread holds.
  for (int steps = 0; steps < 200 && g_placer.IsBusy(); steps++) nanosleep(&STEP, nullptr);
}

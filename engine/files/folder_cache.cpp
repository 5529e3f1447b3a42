#include "engine/files/folder_cache.h"

#include <dirent.h>
#include <fcntl.h>
#include <pthread.h>
#include <signal.h>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <climits>
#include <ctime>
#include <utility>

#include "base/clock.h"
#include "base/codepage.h"
#include "engine/core/utf8.h"

namespace {

constexpr u32 WATCHED =
    IN_CREATE | IN_DELETE | IN_MOVED_FROM | IN_MOVED_TO | IN_DELETE_SELF | IN_MOVE_SELF | IN_ONLYDIR;

// A child process must not read the events that its parent waits for.
bool g_is_new_process = false;
const int g_fork_handler = pthread_atfork(nullptr, nullptr, [] { g_is_new_process = true; });

// Asking the system for changes would take longer than the look-up itself, so it tells of them by a signal. The signal
// goes to the thread that looks files up: that one has it before its own call that made the change returns.
constexpr int CHANGE_SIGNAL = SIGURG;  // without a meaning otherwise, and ignored by debuggers
std::atomic<bool> g_changed = false;
bool g_is_told = false;  // else it has to ask each time

// True when a trial signal has come: ending a watch is reported like a change.
bool SignalChanges(int notify) {
  struct sigaction action = {};
  action.sa_handler = [](int) { g_changed = true; };
  action.sa_flags = SA_RESTART;
  sigaction(CHANGE_SIGNAL, &action, nullptr);
  const f_owner_ex owner = {F_OWNER_TID, gettid()};
  if (fcntl(notify, F_SETSIG, CHANGE_SIGNAL) != 0 || fcntl(notify, F_SETOWN_EX, &owner) != 0) return false;
  fcntl(notify, F_SETFL, O_NONBLOCK | O_ASYNC);
  g_changed = false;
  inotify_rm_watch(notify, inotify_add_watch(notify, "/", IN_DELETE_SELF));
  return g_changed;
}

bool IsAscii(std::string_view text) {
  return std::all_of(text.begin(), text.end(), [](char c) { return static_cast<u8>(c) < 0x80; });
}

i64 Nanoseconds(const timespec& t) { return t.tv_sec * static_cast<i64>(clk::SECOND) + t.tv_nsec; }

// A folder that nobody watches shows changes by its time stamp. A stamp as young as the listing may hide some.
bool IsOutdated(const s_HostFolder& folder) {
  struct stat info;
  if (stat(folder.host.c_str(), &info) != 0) return true;
  constexpr i64 STAMP_STEP = 50 * clk::MILLISECOND;
  return Nanoseconds(info.st_mtim) + STAMP_STEP >= folder.listed_at;
}

}  // namespace

void FS_NoteChange() { g_changed = true; }

std::string FS_ToHostName(std::string_view name) {
  if (IsAscii(name)) return std::string(name);
  std::u16string wide;
  for (const char c : name) wide += TXT_Widen(c);
  return TXT_ToUtf8(wide);
}

// Some systems write an accent behind its letter, as a character of its own. 0: the game lacks the two as one.
static char16_t Join(char16_t letter, char16_t accent) {
  static constexpr std::pair<char16_t, std::u16string_view> ACCENTS[] = {
      {0x300, u"AÀEÈIÌOÒUÙaàeèiìoòuù"},
      {0x301, u"AÁEÉIÍOÓUÚYÝaáeéiíoóuúyý"},
      {0x302, u"AÂEÊIÎOÔUÛaâeêiîoôuû"},
      {0x303, u"AÃNÑOÕaãnñoõ"},
      {0x308, u"AÄEËIÏOÖUÜYŸaäeëiïoöuüyÿ"},
      {0x30A, u"AÅaå"},
      {0x30C, u"SŠZŽsšzž"},
      {0x327, u"CÇcç"},
  };
  for (const auto& [mark, pairs] : ACCENTS)
    for (size_t i = 0; mark == accent && i < pairs.size(); i += 2)
      if (pairs[i] == letter) return pairs[i + 1];
  return 0;
}

static std::string TakeOver(std::string_view host_name, std::string* name) {
  if (IsAscii(host_name)) {
    *name = host_name;
    return "";
  }
  name->clear();
  for (const char16_t c : TXT_FromUtf8(host_name)) {
    if (const char16_t joined = name->empty() ? u'\0' : Join(TXT_Widen(name->back()), c)) {
      name->back() = TXT_Narrow(joined);
      continue;
    }
    const char narrow = TXT_Narrow(c);
    if (narrow == '?' && c != u'?') return std::string(host_name) + ": the game has no such letters";
    *name += narrow;
  }
  return "";
}

// What some programs unpack as "Ã©" is an accent, too: every path is taken over once more when it is looked up.
std::string FS_FromHostName(std::string_view host_name, std::string* name) {
  std::string why = TakeOver(host_name, name), again;
  while (why.empty() && TakeOver(*name, &again).empty() && again.size() < name->size()) name->swap(again);
  return why;
}

c_FolderCache::~c_FolderCache() {
  if (notify_ >= 0) close(notify_);
}

void c_FolderCache::Reset() {
  roots_.clear();
  watched_.clear();
  if (notify_ >= 0) close(notify_);
  notify_ = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
  g_is_told = notify_ >= 0 && SignalChanges(notify_);
}

void c_FolderCache::Update() {
  if (g_is_new_process) {
    g_is_new_process = false;
    Reset();
  }
  if (notify_ < 0 || (g_is_told && !g_changed)) return;
  g_changed = false;
  ReadEvents();
}

void c_FolderCache::ReadEvents() {
  alignas(inotify_event) char buffer[64 * 1024];
  while (true) {
    const ssize_t size = read(notify_, buffer, sizeof buffer);
    if (size <= 0) return;
    for (ssize_t at = 0; at < size;) {
      const auto* event = reinterpret_cast<const inotify_event*>(buffer + at);
      at += static_cast<ssize_t>(sizeof(inotify_event) + event->len);
      if (event->mask & IN_Q_OVERFLOW) return Reset();
      const auto found = watched_.find(event->wd);
      if (found == watched_.end()) continue;
      for (s_HostFolder* const folder : std::vector(found->second)) Take(folder, *event);
    }
  }
}

void c_FolderCache::Take(s_HostFolder* folder, const inotify_event& event) {
  if (event.mask & (IN_DELETE_SELF | IN_MOVE_SELF)) return Forget(folder);
  if (event.len == 0) return;
  Remove(folder, event.name);
  if (event.mask & (IN_CREATE | IN_MOVED_TO))
    Add(folder, event.name, event.mask & IN_ISDIR ? s_HostEntry::e_kind::folder : s_HostEntry::e_kind::unknown);
}

s_HostFolder* c_FolderCache::Root(const std::string& host) {
  for (const auto& root : roots_) {
    if (root->host != host) continue;
    List(root.get());
    return root.get();
  }
  roots_.push_back(std::make_unique<s_HostFolder>());
  roots_.back()->host = host;
  List(roots_.back().get());
  return roots_.back().get();
}

void c_FolderCache::List(s_HostFolder* folder) {
  if (folder->listed && (folder->watch >= 0 || !IsOutdated(*folder))) return;
  Forget(folder);
  // The watch comes first, so that nothing changes unseen between the two.
  if (notify_ >= 0) folder->watch = inotify_add_watch(notify_, folder->host.c_str(), WATCHED);
  if (folder->watch >= 0) watched_[folder->watch].push_back(folder);
  timespec now;
  clock_gettime(CLOCK_REALTIME, &now);
  DIR* const dir = opendir(folder->host.c_str());
  if (!dir) return;
  while (const dirent* entry = readdir(dir)) {
    const std::string_view name = entry->d_name;
    if (name == "." || name == "..") continue;
    Add(folder, entry->d_name,
        entry->d_type == DT_REG   ? s_HostEntry::e_kind::file
        : entry->d_type == DT_DIR ? s_HostEntry::e_kind::folder
                                  : s_HostEntry::e_kind::unknown);
  }
  closedir(dir);
  folder->listed = true;
  folder->listed_at = Nanoseconds(now);
}

void c_FolderCache::Add(s_HostFolder* folder, const char* host_name, s_HostEntry::e_kind kind) {
  s_HostEntry entry;
  if (std::string_view(host_name).starts_with(UNFINISHED_PREFIX)) return;
  if (!FS_FromHostName(host_name, &entry.name).empty()) return;
  entry.host_name = host_name;
  entry.kind = kind;
  auto& spellings = folder->entries[TXT_Lower(entry.name)];
  // Accents may be written in several ways: the game's own comes first.
  const auto rank = [](const s_HostEntry& e) { return std::pair(FS_ToHostName(e.name) != e.host_name, e.host_name); };
  const auto place = std::lower_bound(spellings.begin(), spellings.end(), entry,
                                      [&](const auto& a, const auto& b) { return rank(a) < rank(b); });
  if (place != spellings.end() && place->host_name == entry.host_name) return;
  spellings.insert(place, std::move(entry));
}

void c_FolderCache::Remove(s_HostFolder* folder, const char* host_name) {
  std::string name;
  if (!FS_FromHostName(host_name, &name).empty()) return;
  const auto found = folder->entries.find(TXT_Lower(name));
  if (found == folder->entries.end()) return;
  auto& spellings = found->second;
  for (size_t i = 0; i < spellings.size(); i++) {
    if (spellings[i].host_name != host_name) continue;
    if (spellings[i].sub) Forget(spellings[i].sub.get());
    spellings.erase(spellings.begin() + static_cast<ptrdiff_t>(i));
    break;
  }
  if (spellings.empty()) folder->entries.erase(found);
}

// Forgets the listing and everything below it; the record itself stays.
void c_FolderCache::Forget(s_HostFolder* folder) {
  for (auto& [lower, spellings] : folder->entries)
    for (s_HostEntry& entry : spellings)
      if (entry.sub) Forget(entry.sub.get());
  folder->entries.clear();
  folder->listed = false;
  if (folder->watch < 0) return;
  auto& sharing = watched_[folder->watch];
  std::erase(sharing, folder);
  if (sharing.empty()) {
    watched_.erase(folder->watch);
    inotify_rm_watch(notify_, folder->watch);
  }
  folder->watch = -1;
}

s_HostEntry* c_FolderCache::Find(s_HostFolder* folder, std::string_view name) {
  char lower[256];
  if (name.size() >= sizeof lower) return nullptr;
  for (size_t i = 0; i < name.size(); i++)
    lower[i] = name[i] >= 'A' && name[i] <= 'Z' ? static_cast<char>(name[i] + ('a' - 'A')) : name[i];
  const auto found = folder->entries.find(std::string_view(lower, name.size()));
  if (found == folder->entries.end()) return nullptr;
  for (s_HostEntry& entry : found->second)
    if (entry.name == name) return &entry;
  return &found->second.front();
}

s_HostEntry::e_kind c_FolderCache::Kind(const s_HostFolder* folder, s_HostEntry* entry) {
  if (entry->kind != s_HostEntry::e_kind::unknown) return entry->kind;
  const std::string host = folder->host + "/" + entry->host_name;
  struct stat info;
  entry->link = lstat(host.c_str(), &info) == 0 && S_ISLNK(info.st_mode);
  // What a link leads to can change without a word from its folder: asked anew each time.
  if (stat(host.c_str(), &info) != 0) return s_HostEntry::e_kind::other;
  const auto kind = S_ISREG(info.st_mode)   ? s_HostEntry::e_kind::file
                    : S_ISDIR(info.st_mode) ? s_HostEntry::e_kind::folder
                                            : s_HostEntry::e_kind::other;
  if (!entry->link) entry->kind = kind;
  return kind;
}

s_HostFolder* c_FolderCache::Enter(s_HostFolder* folder, s_HostEntry* entry) {
  if (Kind(folder, entry) != s_HostEntry::e_kind::folder) return nullptr;
  if (!entry->sub) {
    entry->sub = std::make_unique<s_HostFolder>();
    entry->sub->host = folder->host + "/" + entry->host_name;
  }
  List(entry->sub.get());
  return entry->sub.get();
}

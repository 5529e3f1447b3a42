// Folder listings of the host, kept in memory and told of every change by the system: asking for a file that does not
// exist costs no file access.
#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/types.h"

struct inotify_event;
struct s_HostFolder;

struct s_HostEntry {
  enum class e_kind : u8 { unknown, file, folder, other };
  std::string host_name;  // as the host spells it
  std::string name;       // the same in code page 1252
  e_kind kind = e_kind::unknown;
  bool link = false;
  std::unique_ptr<s_HostFolder> sub;
};

struct s_TextHash {
  using is_transparent = void;
  size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
};

struct s_HostFolder {
  std::string host;  // without a slash at its end
  int watch = -1;
  bool listed = false;
  i64 listed_at = 0;  // only used when the system watches no further folders
  // The keys are lower-case names; entries that differ only in case, or in how accents are written, are sorted.
  std::unordered_map<std::string, std::vector<s_HostEntry>, s_TextHash, std::equal_to<>> entries;
};

// Files that are being written carry this in front of their name; nobody sees them.
constexpr std::string_view UNFINISHED_PREFIX = ".~";

class c_FolderCache {
 public:
  ~c_FolderCache();
  void Reset();  // forgets everything
  // Takes in what changed on the disk; once before each look-up.
  void Update();
  s_HostFolder* Root(const std::string& host);
  void List(s_HostFolder* folder);
  // The entry of that name, exact spelling first; null when there is none.
  s_HostEntry* Find(s_HostFolder* folder, std::string_view name);
  s_HostFolder* Enter(s_HostFolder* folder, s_HostEntry* entry);  // null when it is no folder
  s_HostEntry::e_kind Kind(const s_HostFolder* folder, s_HostEntry* entry);

 private:
  void Add(s_HostFolder* folder, const char* host_name, s_HostEntry::e_kind kind);
  void Remove(s_HostFolder* folder, const char* host_name);
  void Forget(s_HostFolder* folder);
  void Take(s_HostFolder* folder, const inotify_event& event);
  void ReadEvents();

  int notify_ = -1;
  std::vector<std::unique_ptr<s_HostFolder>> roots_;
  std::unordered_map<int, std::vector<s_HostFolder*>> watched_;  // several: a folder and links to it
};

void FS_NoteChange();  // by another thread of this program, whose signals come when they like

std::string FS_ToHostName(std::string_view name);  // code page 1252 -> UTF-8
// Answers why the game can't name it; nothing: it can.
std::string FS_FromHostName(std::string_view host_name, std::string* name);

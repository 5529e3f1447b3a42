// Archives: magic, u32 count, table {u64 offset, u64 size, u16 length, lower-case path}, data as it is.
#include "engine/files/archive.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <map>
#include <unordered_set>

#include "base/bytes.h"
#include "base/codepage.h"
#include "engine/core/log.h"
#include "engine/files/mounts.h"
#include "engine/files/safe_file.h"

namespace {

constexpr char MAGIC[4] = {'J', 'G', 'A', '1'};
constexpr u32 MAX_ENTRIES = 65536, MAX_FOLDERS = 65536;
constexpr size_t SMALLEST_ENTRY = 8 + 8 + 2 + 1;
// Every folder of a name is kept and walked: one of thousands of folders would cost gigabytes.
constexpr size_t LONGEST_NAME = 259;

bool IsGoodName(const std::string& name) {
  // FS_CheckForeign sees a C string, so a name with a zero byte inside would be checked only up to
  // there; the comparison with strlen refuses it.
  return name.size() <= LONGEST_NAME && strlen(name.c_str()) == name.size() && FS_CheckForeign(name.c_str(), "");
}

std::string LowerPath(const char* path) {
  std::string clean;
  if (!FS_Normalize(path, FS_READ, &clean)) return "";
  return TXT_Lower(clean);
}

// What no path leads to is left out. Searches take the names that they find for paths: where one leads to another
// folder, as "a\\b" does to "a\b", they would never end.
bool IsFound(const std::string& name) { return LowerPath(("c:\\game\\" + name).c_str()) == name; }

const char* Reason(int result) {
  if (result == BF_NO_FILE) return "it is missing or cannot be opened";
  return result == BF_UNSAFE_NAME ? "a name in it is too long or leads out of the game's folder"
                                  : "it is cut off or damaged";
}

}  // namespace

// One open archive: Open reads the table, the data stays on disk until ReadAt. Mounts and open
// streams share it, so the descriptor closes with the last of them. Copying is off because a copy
// would close the same descriptor again.
class c_Archive {
 public:
  struct s_Range {
    u64 offset = 0;
    u64 size = 0;
  };

  c_Archive() = default;
  c_Archive(const c_Archive&) = delete;
  c_Archive& operator=(const c_Archive&) = delete;
  ~c_Archive() {
    if (fd_ >= 0) close(fd_);
  }

  int Open(const std::string& host) {
    host_ = host;
    fd_ = open(host.c_str(), O_RDONLY | O_CLOEXEC);
    struct stat info;
    if (fd_ < 0 || fstat(fd_, &info) != 0 || !S_ISREG(info.st_mode)) return BF_NO_FILE;
    return ReadTable(static_cast<u64>(info.st_size));
  }

  // Leads to the open file, whatever has its name by now.
  std::string GetOpenFile() const { return "/proc/self/fd/" + std::to_string(fd_); }
  // True once another file, by inode or device, has taken the name and its table reads without
  // error; one that is cut short doesn't count. A file changed in place keeps its inode and isn't
  // noticed.
  bool IsReplaced() const {
    struct stat opened, present;
    return fstat(fd_, &opened) == 0 && stat(host_.c_str(), &present) == 0 &&
           (opened.st_ino != present.st_ino || opened.st_dev != present.st_dev) && c_Archive().Open(host_) == BF_DONE;
  }

  bool ReadAt(u64 offset, void* out, size_t size) const {
    for (size_t done = 0; done < size;) {
      // pread leaves the descriptor's position alone, so streams on one archive don't disturb each
      // other. It may return less than asked, hence the loop; 0 means that the file ended too
      // early and counts as failure.
      const ssize_t got = pread(fd_, static_cast<u8*>(out) + done, size - done, static_cast<off_t>(offset + done));
      if (got <= 0) return false;
      done += static_cast<size_t>(got);
    }
    return true;
  }

  const std::map<std::string, s_Range, std::less<>>& Files() const { return files_; }
  bool HasFolder(const std::string& path) const { return folders_.contains(path); }

  // The owner of this machine decides who may join his server, which maps it has, what it keeps: no user map does.
  void LeaveOutWhatIsTheOwners() {
    constexpr std::string_view FOLDERS[] = {"cfg\\",
                                            "profiles\\",
                                            "save\\",
                                            "saves\\",
                                            "replay\\",
                                            "ini\\mp\\maps\\",
                                            "ini\\mp\\mutators\\",
                                            "ini\\mp\\settings\\"};
    std::erase_if(files_, [&](const auto& file) {
      return file.first == "ini\\mp\\vip.txt" ||
             std::ranges::any_of(FOLDERS, [&](std::string_view folder) { return file.first.starts_with(folder); });
    });
  }

 private:
  // The table is read in growing pieces: its length is only known at its end.
  int ReadTable(u64 file_size) {
    std::vector<u8> bytes;
    // Pieces of 64 KB, 256 KB, 1 MB and so on, but no more than the file has. A table of 100 KB
    // fails in the first piece and is parsed again from the start in the second.
    for (u64 want = 64 * 1024;; want *= 4) {
      bytes.resize(std::min(want, file_size));
      if (!ReadAt(0, bytes.data(), bytes.size())) return BF_NO_FILE;
      s_ByteReader reader(bytes);
      const int result = ParseTable(&reader, file_size);
      // A reader that ran out within a piece only asks for a bigger one; with the whole file in
      // hand it means damage. A wrong magic or a bad entry doesn't fail the reader and ends the
      // search at once.
      if (!reader.failed || bytes.size() == file_size) return reader.failed ? BF_BAD_FORMAT : result;
    }
  }

  int ParseTable(s_ByteReader* reader, u64 file_size) {
    files_.clear();
    folders_.clear();
    char magic[sizeof MAGIC];
    reader->Block(magic, sizeof magic);
    const u32 count = reader->U32();
    if (reader->failed) return BF_BAD_FORMAT;
    if (memcmp(magic, MAGIC, sizeof magic) != 0 || count > MAX_ENTRIES || count > file_size / SMALLEST_ENTRY)
      return BF_BAD_FORMAT;
    for (u32 i = 0; i < count && !reader->failed; i++) {
      s_Range range;
      reader->Value(range.offset);
      reader->Value(range.size);
      std::string name(reader->U16(), '\0');
      reader->Block(name.data(), name.size());
      if (reader->failed) break;
      // Subtracting avoids overflow: offset 10 with size 2^64 - 1 would add up to 9 and pass.
      if (range.offset > file_size || range.size > file_size - range.offset) return BF_BAD_FORMAT;
      if (!IsGoodName(name)) return BF_UNSAFE_NAME;
      Add(std::move(name), range);
      // A name of 259 characters can bring 129 folders, so the limit on entries alone doesn't
      // bound this set.
      if (folders_.size() > MAX_FOLDERS) return BF_BAD_FORMAT;
    }
    return BF_DONE;
  }

  void Add(std::string name, s_Range range) {
    name = TXT_Lower(std::move(name));
    std::replace(name.begin(), name.end(), '/', '\\');
    if (!IsFound(name)) return;
    // Adds the folders from the deepest up: levels\a\map.dat gives levels\a, then levels. A known
    // folder ends the loop, as its parents came in with it. At cut 0 the subtraction wraps to
    // npos, which ends it too.
    for (size_t cut = name.rfind('\\'); cut != std::string::npos; cut = cut ? name.rfind('\\', cut - 1) : cut - 1)
      if (!folders_.insert(name.substr(0, cut)).second) break;
    // Of names that differ only in case or slashes the first one counts.
    files_.try_emplace(std::move(name), range);
  }

  std::string host_;
  int fd_ = -1;
  std::map<std::string, s_Range, std::less<>> files_;
  std::unordered_set<std::string> folders_;
};

namespace {

struct s_Mount {
  std::string path;  // lower case
  std::shared_ptr<const c_Archive> archive;
};
// They stand in the order in which files are looked up: game archives, last mounted first, then user maps.
std::vector<s_Mount>& g_mounts = *new std::vector<s_Mount>;
// FindIn, MNT_IsOfPlayedMap and BF_LoadBF count from the end with it, so it must change together
// with g_mounts.
size_t g_user_maps = 0;  // how many of them, at the end

int OpenArchive(const char* path, std::shared_ptr<c_Archive>* out) {
  // The string keeps all its 4096 characters, zeros after the path included; c_Archive therefore
  // uses it through c_str().
  std::string host(4096, '\0');
  if (!FS_Resolve(path, FS_READ, host.data(), static_cast<u32>(host.size()))) return BF_NO_FILE;
  const auto archive = std::make_shared<c_Archive>();
  const int result = archive->Open(host);
  if (result == BF_DONE) *out = archive;
  return result;
}

// What a FILE* from MNT_Open carries. `file` shares the archive, so an open stream goes on reading
// after BF_UnloadBF or MNT_Reset.
struct s_PackedStream {
  s_PackedFile file;
  u64 position = 0;
};

ssize_t StreamRead(void* cookie, char* out, size_t size) {
  auto* stream = static_cast<s_PackedStream*>(cookie);
  // With 10 bytes left a request for 4096 gets 10. A position past the end leaves 0, which stdio
  // takes for the end of the file.
  size = std::min<u64>(size, stream->file.size - std::min(stream->position, stream->file.size));
  if (!stream->file.archive->ReadAt(stream->file.offset + stream->position, out, size)) return -1;
  stream->position += size;
  return static_cast<ssize_t>(size);
}

int StreamSeek(void* cookie, off64_t* offset, int whence) {
  auto* stream = static_cast<s_PackedStream*>(cookie);
  const i64 start =
      whence == SEEK_SET ? 0 : static_cast<i64>(whence == SEEK_CUR ? stream->position : stream->file.size);
  // Before the start is an error; past the end is allowed, and reading there gives nothing.
  if (start + *offset < 0) return -1;
  // fopencookie wants the resulting position back in *offset, so that is updated as well.
  stream->position = static_cast<u64>(start + *offset);
  *offset += start;
  return 0;
}

int StreamClose(void* cookie) {
  delete static_cast<s_PackedStream*>(cookie);
  return 0;
}

// Opens the archive anew for each call, mounted or not; the share in `out` then keeps it open.
bool FindInside(const char* archive_path, const char* inner, s_PackedFile* out) {
  std::shared_ptr<c_Archive> archive;
  const int result = OpenArchive(archive_path, &archive);
  if (result != BF_DONE) {
    LG(LOG_ERROR, "Archive '%s' cannot be read: %s", archive_path, Reason(result));
    return false;
  }
  const auto found = archive->Files().find(LowerPath(inner));
  if (found == archive->Files().end()) return false;
  *out = {archive, found->second.offset, found->second.size};
  return true;
}

}  // namespace

static bool FindIn(const s_Mount& mount, const std::string& lower, s_PackedFile* out) {
  const auto found = mount.archive->Files().find(lower);
  if (found == mount.archive->Files().end()) return false;
  // Compares addresses, so `mount` must be an element of g_mounts and not a copy. With 5 mounts
  // and 2 user maps, elements 3 and 4 are foreign.
  const bool is_foreign = &mount >= g_mounts.data() + g_mounts.size() - g_user_maps;
  *out = {mount.archive, found->second.offset, found->second.size, is_foreign};
  return true;
}

bool MNT_Find(const std::string& path, s_PackedFile* out) {
  if (g_mounts.empty()) return false;
  const std::string lower = TXT_Lower(path);
  // Stops at the first mount that has the file, so the order of g_mounts decides. The path is only
  // lower-cased here and must come in already normalised.
  return std::ranges::any_of(g_mounts, [&](const s_Mount& mount) { return FindIn(mount, lower, out); });
}

// Goes backwards, so the result ends with the file that MNT_Find would give.
std::vector<s_PackedFile> MNT_FindEach(const std::string& path) {
  std::vector<s_PackedFile> found;
  s_PackedFile file;
  for (auto mount = g_mounts.rbegin(); mount != g_mounts.rend(); mount++)
    if (FindIn(*mount, TXT_Lower(path), &file)) found.push_back(file);
  return found;
}

static const c_Archive* FindMounted(const std::string& lower_path) {
  const auto found = std::ranges::find(g_mounts, lower_path, &s_Mount::path);
  return found == g_mounts.end() ? nullptr : found->archive.get();
}

bool MNT_FindArchive(const std::string& path, std::string* host) {
  const c_Archive* const archive = g_mounts.empty() ? nullptr : FindMounted(TXT_Lower(path));
  if (archive && host) *host = archive->GetOpenFile();
  return archive;
}

bool BF_IsReplaced(const char* archive) {
  const c_Archive* const mounted = FindMounted(LowerPath(archive));
  return mounted && mounted->IsReplaced();
}

// Each machine computes these anew when they don't fit the level, and keeps them.
static bool IsComputed(std::string_view name) {
  constexpr std::string_view NAMES[] = {"col.oct", "wat.oct", "tesmor.mss", "hos.dat", "grow.dat"};
  return std::ranges::count(NAMES, name) || (name.starts_with("rain") && name.ends_with(".dat"));
}

bool MNT_IsOfPlayedMap(const std::string& path) {
  constexpr std::string_view LEVELS = "levels\\";
  if (!g_user_maps) return false;
  const std::string lower = TXT_Lower(path);
  if (!lower.starts_with(LEVELS) || IsComputed(lower.substr(lower.rfind('\\') + 1))) return false;
  // For levels\a\sub\x.dat this is levels\a. The archives are asked for that folder and not for
  // the file, so a file that the user map lacks counts as well.
  const std::string level = lower.substr(0, lower.find('\\', LEVELS.size()));
  return std::any_of(g_mounts.end() - static_cast<ptrdiff_t>(g_user_maps), g_mounts.end(),
                     [&](const s_Mount& mount) { return mount.archive->HasFolder(level); });
}

bool MNT_HasFolder(const std::string& path) {
  const std::string lower = TXT_Lower(path);
  return std::any_of(g_mounts.begin(), g_mounts.end(), [&](const s_Mount& m) { return m.archive->HasFolder(lower); });
}

void MNT_List(const std::string& folder, std::vector<s_FS_Entry>* out) {
  std::string prefix = TXT_Lower(folder);
  if (!prefix.empty()) prefix += '\\';
  std::map<std::string, bool> merged;  // name, is it a folder
  for (const s_Mount& mount : g_mounts) {
    const auto& files = mount.archive->Files();
    for (auto it = files.lower_bound(prefix); it != files.end() && it->first.starts_with(prefix);) {
      const size_t cut = it->first.find('\\', prefix.size());
      const bool is_folder = cut != std::string::npos;
      // For a file cut is npos and takes the rest of the name. A name that several mounts have is
      // kept once, as the first of them has it.
      merged.try_emplace(it->first.substr(prefix.size(), is_folder ? cut - prefix.size() : cut), is_folder);
      // Everything inside a folder is skipped in one step: "]" follows "\".
      it = is_folder ? files.lower_bound(it->first.substr(0, cut) + ']') : std::next(it);
    }
  }
  for (const auto& [name, is_folder] : merged) out->push_back({name, "", is_folder, false});
}

void MNT_Reset() {
  g_mounts.clear();
  g_user_maps = 0;
}

FILE* MNT_Open(const s_PackedFile& file) {
  auto* stream = new s_PackedStream{file};
  FILE* const opened = fopencookie(stream, "rb", {StreamRead, nullptr, StreamSeek, StreamClose});
  // No FILE took the cookie over, so StreamClose won't run and it is freed here.
  if (!opened) delete stream;
  return opened;
}

bool MNT_Read(const s_PackedFile& file, void* out) { return file.archive->ReadAt(file.offset, out, file.size); }

int BF_LoadBF(const char* archive, u32 mode) {
  const std::string path = LowerPath(archive);
  // Mounting again changes neither the order nor the kind of the mount.
  if (FindMounted(path)) return BF_DONE;
  std::shared_ptr<c_Archive> opened;
  const int result = OpenArchive(archive, &opened);
  if (result != BF_DONE) {
    LG(LOG_ERROR, "Archive '%s' cannot be mounted: %s", archive, Reason(result));
    return result;
  }
  const bool user_map = mode == BF_MOUNT_USER_MAP;
  if (user_map) opened->LeaveOutWhatIsTheOwners();
  // A game archive goes to the very front, a user map before the other user maps but behind the
  // game archives, so it can add files but not hide theirs from MNT_Find. With game archives B, A
  // and user map U, mounting V gives B, A, V, U.
  g_mounts.insert(user_map ? g_mounts.end() - static_cast<ptrdiff_t>(g_user_maps) : g_mounts.begin(), {path, opened});
  g_user_maps += user_map;
  return BF_DONE;
}

int BF_UnloadBF(const char* archive) {
  const std::string path = LowerPath(archive);
  for (size_t i = 0; i < g_mounts.size(); i++) {
    if (g_mounts[i].path != path) continue;
    // Has to be asked before the erase, while i and the size still belong together.
    if (i >= g_mounts.size() - g_user_maps) g_user_maps--;
    g_mounts.erase(g_mounts.begin() + static_cast<ptrdiff_t>(i));
    return BF_DONE;
  }
  return BF_NOT_MOUNTED;
}

bool COM_LgToF(const char* archive, const char* inner, const char* out_file, u64 most) {
  s_PackedFile found;
  if (!FindInside(archive, inner, &found) || found.size > most) return false;
  FILE* const in = MNT_Open(found);
  FILE* const out = in ? fopen_safe(out_file, "wb") : nullptr;
  bool good = out != nullptr;
  // Copies in blocks of up to 1,000,000 bytes: 2,500,000 take three. An empty file skips the loop
  // and still makes an output file.
  std::vector<u8> block(std::min<u64>(found.size, 1'000'000));
  for (u64 left = found.size; good && left > 0;) {
    const size_t size = std::min<u64>(left, block.size());
    good = fread(block.data(), 1, size, in) == size && fwrite_safe(block.data(), static_cast<u32>(size), out);
    left -= size;
  }
  if (in) fclose(in);
  if (out && !good) {
    fcancel_safe(out);
    return false;
  }
  return out && fclose_safe(out);
}

bool COM_LgToF(const char* archive, const char* inner, void* buf, u32 cap, u32* got) {
  s_PackedFile found;
  if (got) *got = 0;
  // The size is checked before anything is written to buf, and as it fits cap, the cast to u32
  // below loses nothing. No terminating zero is added.
  if (!FindInside(archive, inner, &found) || found.size > cap || !MNT_Read(found, buf)) return false;
  if (got) *got = static_cast<u32>(found.size);
  return true;
}

// `error` must not be null, as a refusal writes to it; `out` changes only on success. An empty
// list gives an archive of 8 bytes.
bool BF_Pack(const std::vector<s_BF_PackEntry>& entries, std::vector<u8>* out, std::string* error) {
  const auto refuse = [error](const std::string& why) {
    *error = why;
    return false;
  };
  std::map<std::string, const s_BF_PackEntry*> sorted;
  // Grows by each table entry and so ends at the first byte of data. Names a and b.txt: 8 + 19 +
  // 23 = 50; if a has 10 bytes, b.txt starts at 60.
  u64 offset = sizeof MAGIC + sizeof(u32);
  for (const s_BF_PackEntry& entry : entries) {
    std::string name = TXT_Lower(entry.name);
    std::replace(name.begin(), name.end(), '/', '\\');
    if (!IsGoodName(name)) return refuse("Unsafe name: " + entry.name);
    offset += 8 + 8 + 2 + name.size();
    // Names are compared after the change of case and slashes: A.txt and a.txt collide, as reading
    // would keep only one of them.
    if (!sorted.emplace(std::move(name), &entry).second) return refuse("Name comes twice: " + entry.name);
  }
  if (sorted.size() > MAX_ENTRIES) return refuse("More than 65536 files");
  s_ByteWriter writer;
  writer.Block(MAGIC, sizeof MAGIC);
  writer.U32(static_cast<u32>(sorted.size()));
  for (const auto& [name, entry] : sorted) {
    writer.U64(offset);
    writer.U64(entry->data.size());
    writer.U16(static_cast<u16>(name.size()));
    writer.Block(name.data(), name.size());
    offset += entry->data.size();
  }
  // The data must follow in the order of the table, or the offsets written above would be wrong;
  // both loops walk the same sorted map.
  for (const auto& [name, entry] : sorted) writer.Block(entry->data.data(), entry->data.size());
  *out = std::move(writer.bytes);
  return true;
}

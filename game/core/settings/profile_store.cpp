/*
 * Keeps small named files of the menus in memory and saves them together as one file in the
 * profile's folder. Reads and writes go through GMENU_GetFileSystem, which first moves the store
 * to the current profile. Write marks what has changed, and nothing reaches the disk until Flush,
 * which runs when the folder changes or the store is released. The functions at the end put texts,
 * integers and word lists on top of these plain bytes.
 */
#include "game/core/settings/profile_store.h"

#include <algorithm>

#include "base/bytes.h"
#include "engine/core/messages.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/files/text_lines.h"
#include "game/core/settings/profiles.h"

namespace {

constexpr u32 MAGIC = 0x53464D47;  // "GMFS"

c_GMENU_FileSystem store;
// The FS_Generation() under which the store was filled. Another number means that its contents are
// dropped without being written.
u32 store_generation = 0;

// An empty name gives "save\options\", with the backslash at the end, which HasTexts uses as a
// prefix.
std::string FullName(const char* dir, const char* name) { return FMT_Text("save\\%s\\%s", dir, name); }

std::string ReadBytes(s_ByteReader* in, size_t size) {
  // Checked before the string is made, so that a damaged length can't ask for a huge block of
  // memory.
  if (size > in->Left()) {
    in->failed = true;
    return std::string();
  }
  std::string bytes(size, 0);
  in->Block(bytes.data(), size);
  return bytes;
}

// The layout is the mark, the number of files, then for each a 16-bit name length, the name, a
// 32-bit length and the bytes. Flush writes the same. A file that can't be read gives an empty
// store without a message.
std::map<std::string, std::string> ReadStore(const std::string& path) {
  std::map<std::string, std::string> files;
  std::vector<u8> bytes;
  if (!FS_ReadAll(path.c_str(), &bytes)) return files;
  s_ByteReader in(bytes);
  if (in.U32() != MAGIC) in.failed = true;
  for (u32 left = in.U32(); left && !in.failed; left--) {
    // The name is read in a statement of its own because its bytes come before the contents in the
    // file.
    const std::string name = ReadBytes(&in, in.U16());
    files[name] = ReadBytes(&in, in.U32());
  }
  if (!in.failed) return files;
  LOG_BadFile(path.c_str(), "no store of the menus, or cut off");
  // What was read before the damage is dropped as well, so a store is taken whole or not at all.
  return {};
}

}  // namespace

bool c_GMENU_FileSystem::SetDirectory(const char* profile_folder) {
  std::string wanted = profile_folder;
  // Without this the same folder with and without a closing backslash would count as two, and the
  // store would be written and loaded again for nothing.
  if (wanted.ends_with('\\')) wanted.pop_back();
  if (wanted == folder) return true;
  // Must come before folder changes, since GetPath builds the path from it. When the writing fails
  // the store moves on all the same, and the unwritten changes are lost.
  const bool flushed = Flush();
  folder = wanted;
  files = ReadStore(GetPath());
  changed.clear();
  return flushed;
}

bool c_GMENU_FileSystem::Flush() {
  if (changed.empty()) return true;
  const std::string path = GetPath();
  FS_SetWritable(path.c_str());
  COM_CreateDirForFile(path.c_str());
  FILE* const file = fopen_update(path.c_str());
  // Reads the file again and takes its bytes for everything not changed here, so our changes win
  // and those of others are kept. A file that has vanished from the disk stays, as nothing is
  // erased from memory.
  for (auto& [name, bytes] : ReadStore(path))
    if (!changed.contains(name)) files[name] = bytes;

  s_ByteWriter out;
  out.U32(MAGIC);
  out.U32(static_cast<u32>(files.size()));
  for (const auto& [name, bytes] : files) {
    out.U16(static_cast<u16>(name.size()));
    out.Block(name.data(), name.size());
    out.U32(static_cast<u32>(bytes.size()));
    out.Block(bytes.data(), bytes.size());
  }
  if (file) FS_MakePrivate(file);  // it holds the password of the online account
  fwrite_safe(out.bytes.data(), static_cast<u32>(out.bytes.size()), file);
  if (!fclose_safe(file)) {
    COM_message("Cannot write '%s'", path);
    return false;
  }
  // Cleared after a successful write alone, so that the next Flush tries the same changes again.
  changed.clear();
  return true;
}

void c_GMENU_FileSystem::Write(const char* dir, const char* name, std::string bytes) {
  // Equal bytes leave the file unmarked and spare a write. A missing file differs even from empty
  // bytes, so a new empty one is stored.
  if (Read(dir, name) == bytes) return;
  files[FullName(dir, name)] = std::move(bytes);
  changed.insert(FullName(dir, name));
}

std::optional<s_GMENU_SaveFile> c_GMENU_FileSystem::Read(const char* dir, const char* name) const {
  const auto found = files.find(FullName(dir, name));
  if (found == files.end()) return {};
  return found->second;
}

bool c_GMENU_FileSystem::HasTexts(const char* dir) const {
  return std::ranges::any_of(files, [below = FullName(dir, "")](const auto& file) {
    return file.first.starts_with(below) && !file.second.empty();
  });
}

// The first profile becomes current without a word to the store, so the store looks for itself.
c_GMENU_FileSystem* GMENU_GetFileSystem() {
  // This comes before the profile is looked at, so the emptied store loads the folder afresh
  // below.
  if (store_generation != FS_Generation()) {
    store = {};
    store_generation = FS_Generation();
  }
  const c_OPT_CurrentProfile* const profile = GAM_PROFILES_CurrentProfile();
  // Runs at each call but costs little while the folder is the same, as SetDirectory returns at
  // once.
  if (profile && !profile->folder.empty()) store.SetDirectory(profile->folder.c_str());
  if (store.GetDirectory().empty()) store.SetDirectory("profiles\\default");
  return &store;
}

void GMENU_ReleaseFileSystem() {
  // Changes made under another generation are forgotten, not written.
  if (store_generation == FS_Generation()) store.Flush();
  store = {};
}

bool GMENU_SaveDir_WriteText(const char* dir, const char* name, const std::string& text) {
  GMENU_GetFileSystem()->Write(dir, name, text);
  // True means taken into memory. Whether it reaches the disk shows later, in Flush.
  return true;
}

bool GMENU_SaveDir_Write(const char* dir, const char* name, const void* data, u32 length) {
  return GMENU_SaveDir_WriteText(dir, name, std::string(static_cast<const char*>(data), length));
}

bool GMENU_SaveDir_WriteInt(const char* dir, const char* name, i32 value) {
  return GMENU_SaveDir_Write(dir, name, &value, sizeof value);
}

std::optional<s_GMENU_SaveFile> GMENU_SaveDir_Open(const char* dir, const char* name) {
  return GMENU_GetFileSystem()->Read(dir, name);
}

std::string GMENU_SaveDir_ReadText(const char* dir, const char* name) {
  return GMENU_SaveDir_Open(dir, name).value_or("");
}

std::optional<i32> GMENU_SaveDir_ReadInt(const char* dir, const char* name) {
  const std::string bytes = GMENU_SaveDir_ReadText(dir, name);
  i32 value = 0;
  // Any other length is no integer written by GMENU_SaveDir_WriteInt, and a missing file comes
  // here as 0 bytes.
  if (bytes.size() != sizeof value) return {};
  memcpy(&value, bytes.data(), sizeof value);
  return value;
}

std::unique_ptr<s_W_CfgTree> GMENU_ReadConfigFile(const char* path) {
  std::vector<u8> bytes;
  if (!FS_ReadAll(path, &bytes)) return nullptr;
  auto tree = std::make_unique<s_W_CfgTree>();
  const u32 line = W_CFG_Parse(tree.get(), reinterpret_cast<const char*>(bytes.data()), static_cast<u32>(bytes.size()));
  // After a syntax error the tree is returned all the same, with whatever the parser put in it;
  // null is kept for a file that can't be read.
  if (line) LOG_BadFile(path, FMT_Text("syntax error in line %d", line));
  return tree;
}

std::vector<u32> GMENU_SaveDir_ReadWords(const char* dir, const char* name) {
  const std::string bytes = GMENU_SaveDir_ReadText(dir, name);
  // Bytes beyond the last whole word are dropped: 10 bytes give 2 words.
  std::vector<u32> words(bytes.size() / sizeof(u32));
  std::copy_n(bytes.data(), words.size() * sizeof(u32), reinterpret_cast<char*>(words.data()));
  return words;
}

void GMENU_SaveDir_WriteWords(const char* dir, const char* name, const std::vector<u32>& words) {
  GMENU_SaveDir_Write(dir, name, words.data(), static_cast<u32>(words.size() * sizeof(u32)));
}

constexpr u32 MOST_CATEGORIES = 16;

bool GAM_OPT_GetInventorySettings(u32* categories, u32* count) {
  const std::vector<u32> order = GMENU_SaveDir_ReadWords("options", "inventory");
  // On false, neither categories nor count is touched, so the caller's own order stands. With room
  // for 4 and 6 stored, the first 4 are copied and count stays 4.
  if (order.empty() || order.size() > MOST_CATEGORIES) return false;
  *count = std::min(*count, static_cast<u32>(order.size()));
  std::copy_n(order.begin(), *count, categories);
  return true;
}

void GAM_OPT_StoreInventorySettings(const std::vector<u32>& categories) {
  GMENU_SaveDir_WriteWords("options", "inventory", categories);
}

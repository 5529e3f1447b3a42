/*
 * Keeps the rank points in memory as a plain list and moves them to and from one binary file. Load
 * and Save share Layout, so a record has the same order both ways. SetClasses has to come before
 * records are looked up for a map, because it reloads after a change of the setting and empties
 * the list when the classes differ.
 */
#include "game/net/rules/rank_db.h"

#include <cstring>

#include "base/bytes.h"
#include "engine/core/log.h"
#include "engine/core/text_helpers.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "game/core/play_rules.h"
#include "game/core/settings/known_settings.h"
#include "game/net/core/server_log.h"

// The head, then 25 bytes a record.
constexpr char MAGIC[8] = "jtrpgdb";
constexpr i32 RANKS_VERSION = 1;
constexpr size_t PATH_SIZE = 256;

// Remote administrators can set the name: it must not lead to the game's own files.
static std::string GetFile() {
  // An empty name passes through as it is; the callers take it to mean that there is no file.
  const char* const file = OPT_GetText("srv.rpg.filename");
  if (!*file || FS_CheckForeign(file, "cfg") || FS_CheckForeign(file, "ini\\mp")) return file;
  LG(LOG_WARNING, "srv.rpg.filename must lie below cfg or ini\\mp: %s", file);
  return "";
}

template <class IO, class R>
static void Layout(IO& io, R& record) {
  u8 rank = static_cast<u8>(record.rank);
  io.Block(record.identity.bytes, sizeof record.identity.bytes);
  io.Value(rank);
  io.Value(record.points);
  // Only the reader has `failed`. Save passes const records, for which this assignment wouldn't
  // compile.
  if constexpr (requires { io.failed; }) record.rank = rank;
}

bool c_GNT_RankDb::Load(const char* path) {
  if (!GM_rules.has_ranks) return true;
  // Resets `file` and `classes` too, so the name has to be set after it.
  Release();
  file = path ? path : GetFile();
  std::vector<u8> bytes;
  if (file.empty() || !FS_FileExists(file.c_str())) return false;
  if (!FS_ReadAll(file.c_str(), &bytes)) {
    GNT_PutAside(file.c_str(), "can't be read");
    return false;
  }
  s_ByteReader in(bytes);
  char magic[sizeof MAGIC];
  in.Block(magic, sizeof magic);
  if (memcmp(magic, MAGIC, sizeof magic) || in.I32() != RANKS_VERSION) {
    GNT_PutAside(file.c_str(), "no rank points of this version");
    return false;
  }
  const i32 count = in.I32();
  in.Text(classes, PATH_SIZE);
  // The count is not relied on: a negative one reads nothing, and one that is too large stops at
  // the first record that isn't whole.
  for (i32 i = 0; i < count; i++) {
    s_GNT_RankRecord record;
    Layout(in, record);
    if (in.failed) break;
    records.push_back(record);
  }
  if (in.failed) {
    GNT_PutAside(file.c_str(), FMT_Text("damaged, only %d record(s) could be read", records.size()));
    // Writes back what could be read: of 10 promised records with bytes for seven and a half, 7
    // remain.
    Save(file.c_str());
  }
  return !records.empty();
}

bool c_GNT_RankDb::Save(const char* path) const {
  s_ByteWriter out;
  out.Block(MAGIC, sizeof MAGIC);
  out.I32(RANKS_VERSION);
  out.I32(static_cast<i32>(records.size()));
  // A path that is too long is left out instead of cut, as a cut one would name another file.
  out.Text(classes.size() < PATH_SIZE ? classes : "", PATH_SIZE);
  for (const s_GNT_RankRecord& record : records) Layout(out, record);
  COM_CreateDirForFile(path);
  return fwriteall_safe(path, out.bytes.data(), out.bytes.size());
}

// A file that was named since and is there has its own points, which the next map reads.
void c_GNT_RankDb::SaveToSetting() {
  if (!GM_rules.has_ranks) return;
  const std::string named = GetFile();
  if (!FS_FileExists(named.c_str())) file = named;
  // Without a file nothing is written and `unsaved` stays false, so the owner gets no warning.
  unsaved = !file.empty() && !Save(file.c_str());
  if (unsaved) GNT_TellOwner(FMT_Text("%s cannot be written: these rank points end with the server", file));
}

void c_GNT_RankDb::SetClasses(const char* path) {
  if (!GM_rules.has_ranks) return;
  // Load keeps the new name even if there is nothing to read, so this happens once for each
  // change. It must precede the comparison below, since the file brings its own classes.
  if (GetFile() != file) Load(nullptr);  // the owner has switched the ranks on, or named another file
  if (COM_TXT_strings_same(classes.c_str(), path)) return;
  records.clear();
  classes = path;
}

s_GNT_RankRecord* c_GNT_RankDb::Find(const s_GNT_PlayerHash& identity) {
  for (s_GNT_RankRecord& record : records)
    if (record.identity.IsEqual(identity)) return &record;
  return nullptr;
}

// Doesn't look for a duplicate, so call Find first. The list may move as it grows, which ends the
// pointers that Find and Add gave out before.
s_GNT_RankRecord* c_GNT_RankDb::Add(const s_GNT_PlayerHash& identity) {
  records.emplace_back();
  records.back().identity.CopyBytes(identity);
  return &records.back();
}

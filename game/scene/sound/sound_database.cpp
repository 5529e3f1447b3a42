/*
 * Reads and writes a level's sound database: two counts, then the single sounds, then the multiple
 * ones. Nothing in the file names its fields, so loading and saving must keep to the same order
 * and widths. Text lengths stand before the texts and count the closing zero: "a.wav" is stored
 * with 6.
 */
#include "game/scene/sound/sound_database.h"

#include <algorithm>

#include "base/bytes.h"
#include "base/format.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "game/core/level_folder.h"

static std::string ReadText(s_ByteReader& in, u32 length) {
  std::string text;
  in.Text(text, length);
  return text;
}

std::string ED_SND_GetFolder() { return FMT_Text("%s\\snd", GAM_GetLevelSubDir()); }
std::string ED_SND_GetDbFile() { return ED_SND_GetFolder() + "\\snd.dat"; }

// Tests for the very entries that ED_SND_SaveDb leaves out. An empty database counts as complete.
bool ED_SND_IsDbComplete(const s_ED_SndDb& db) {
  return std::ranges::none_of(db.singles, [](const s_ED_SndSingle& sound) { return sound.file.empty(); }) &&
         std::ranges::none_of(db.multis, [](const s_ED_SndMulti& sound) { return sound.members.empty(); });
}

bool ED_SND_FreeDb(s_ED_SndDb* db) {
  *db = {};
  return true;
}

bool ED_SND_LoadDb(const char* path, s_ED_SndDb* out) {
  // Emptied before the file is read, so a failure leaves it empty or partly filled, without the
  // old content.
  ED_SND_FreeDb(out);
  std::vector<u8> bytes;
  if (!FS_ReadAll(path, &bytes)) return false;
  s_ByteReader in(bytes);
  const u32 singles = in.U32(), multis = in.U32();
  // The counts come from the file; the test on failed ends the loop once the data runs out.
  for (u32 i = 0; i < singles && !in.failed; i++) {
    s_ED_SndSingle sound;
    in.Value(sound.id);
    in.Value(sound.setting1);
    in.Value(sound.frequency);
    in.Value(sound.setting2);
    in.Value(sound.reaction);
    in.Value(sound.loop);
    const u32 file = in.U32(), name = in.U32();
    sound.file = ReadText(in, file);
    sound.name = ReadText(in, name);
    out->singles.push_back(std::move(sound));
  }
  for (u32 i = 0; i < multis && !in.failed; i++) {
    s_ED_SndMulti sound;
    in.Value(sound.id);
    const u32 count = in.U32(), name = in.U32();
    // Checked before memory is asked for: with 40 bytes left, at most 10 members are believed.
    if (count > in.Left() / sizeof(u32)) return false;
    sound.members.resize(count);
    for (u32& member : sound.members) in.Value(member);
    sound.name = ReadText(in, name);
    out->multis.push_back(std::move(sound));
  }
  // The file's last record becomes the first in the list.
  std::ranges::reverse(out->singles);
  std::ranges::reverse(out->multis);
  return !in.failed;
}

bool ED_SND_SaveDb(const char* path, const s_ED_SndDb& db) {
  s_ByteWriter out;
  u32 singles = 0, multis = 0;
  // Counts by the same conditions as the loops below skip by. If they differed, a reader would
  // take records of one kind for the other.
  for (const s_ED_SndSingle& sound : db.singles) singles += !sound.file.empty();
  for (const s_ED_SndMulti& sound : db.multis) multis += !sound.members.empty();
  out.U32(singles);
  out.U32(multis);
  for (const s_ED_SndSingle& sound : db.singles) {
    if (sound.file.empty()) continue;
    out.Value(sound.id);
    out.Value(sound.setting1);
    out.Value(sound.frequency);
    out.Value(sound.setting2);
    out.Value(sound.reaction);
    out.Value(sound.loop);
    out.U32(static_cast<u32>(sound.file.size()) + 1);
    out.U32(static_cast<u32>(sound.name.size()) + 1);
    out.TextZ(sound.file);
    out.TextZ(sound.name);
  }
  for (const s_ED_SndMulti& sound : db.multis) {
    if (sound.members.empty()) continue;
    out.U32(sound.id);
    out.U32(static_cast<u32>(sound.members.size()));
    out.U32(static_cast<u32>(sound.name.size()) + 1);
    for (u32 member : sound.members) out.U32(member);
    out.TextZ(sound.name);
  }
  return fwriteall_safe(path, out.bytes.data(), out.bytes.size());
}

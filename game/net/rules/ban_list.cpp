/*
 * Bans are kept in memory as a list keyed by the player's identity and mirrored in a binary file.
 * Adding or clearing changes the memory alone, so a caller that wants the change to last calls
 * Keep afterwards, as the console commands here do. Tick counts the limited bans down by the
 * minute and repeats a write that failed. Load replaces the whole list with what the file holds.
 */
#include "game/net/rules/ban_list.h"

#include <algorithm>

#include "base/bytes.h"
#include "engine/console/console.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "game/core/settings/text_table.h"
#include "game/net/core/network_game.h"
#include "game/net/core/server_log.h"

constexpr i32 BANS_VERSION = 2;

// A ban of 0 hours gives 0 minutes, which stands for ever. The product is taken in 64 bits and
// capped, because a wrapped one could turn a very long ban into a short or a permanent one.
void s_GNT_BanEntry::Init(const s_GNT_SrvClient* client, u32 hours) {
  constexpr u64 LONGEST = 0xFFFFFFFF;
  u32 port = 0;
  identity.CopyBytes(client->identity);
  name = client->name;
  minutes_left = static_cast<u32>(std::min(u64{hours} * 60, LONGEST));
  GNT_main.server->GetClientAddress(client, &address, &port);
}

bool c_GNT_BanList::Add(const s_GNT_SrvClient* client, u32 hours) {
  if (!client->identity.valid) {
    CNS_AddTxt("%s has no identity and cannot be banned", client->name);
    return false;
  }
  s_GNT_BanEntry ban;
  ban.Init(client, hours);
  Add(ban);
  return true;
}

void c_GNT_BanList::Add(const s_GNT_BanEntry& ban) {
  // One entry per identity: a new ban replaces the old term, whether it is longer or shorter.
  std::erase_if(entries, [&](const s_GNT_BanEntry& old) { return old.identity.IsEqual(ban.identity); });
  entries.push_back(ban);
}

bool c_GNT_BanList::IsBanned(const s_GNT_PlayerHash& identity) const {
  // The identity alone decides; the stored address is not compared.
  return std::any_of(entries.begin(), entries.end(),
                     [&](const s_GNT_BanEntry& entry) { return entry.identity.IsEqual(identity); });
}

void c_GNT_BanList::Tick(float dt) {
  seconds += dt;
  if (seconds <= 60) return;
  // The rest above the minute is carried over, so that long frames do not slow the count.
  seconds -= 60;
  // A permanent ban has 0 left and must be skipped before the decrement, which would wrap it. A
  // limited one goes when it steps from 1 to 0.
  std::erase_if(entries, [](s_GNT_BanEntry& entry) { return entry.minutes_left && --entry.minutes_left == 0; });
  if (unsaved) unsaved = !Save(GNT_BAN_FILE);
}

// ---- file ----

bool c_GNT_BanList::Save(const char* path) const {
  s_ByteWriter out;
  out.I32(BANS_VERSION);
  out.I32(static_cast<i32>(entries.size()));
  for (const s_GNT_BanEntry& entry : entries) {
    out.Block(&entry.identity, sizeof entry.identity);
    out.U32(entry.address);
    out.U32(entry.minutes_left);
    // The length counts the closing zero: "Bob" is written as 4, and Load cuts the zero off again
    // through c_str.
    out.U32(static_cast<u32>(entry.name.size() + 1));
    out.TextZ(entry.name);
  }
  return fwriteall_safe(path, out.bytes.data(), out.bytes.size());
}

void c_GNT_BanList::Keep() {
  unsaved = !Save(GNT_BAN_FILE);
  if (!unsaved) return;
  GNT_TellOwner(FMT_Text("%s cannot be written: these bans end with the server", GNT_BAN_FILE));
}

void c_GNT_BanList::Load(const char* path) {
  constexpr u32 LONGEST_NAME = 1024;
  entries.clear();
  std::vector<u8> bytes;
  if (!FS_FileExists(path)) return;
  if (!FS_ReadAll(path, &bytes)) return GNT_PutAside(path, "can't be read");
  s_ByteReader in(bytes);
  if (in.I32() != BANS_VERSION) return GNT_PutAside(path, "no ban list of this version");
  for (i32 count = in.I32(); count > 0; count--) {
    s_GNT_BanEntry entry;
    in.Block(&entry.identity, sizeof entry.identity);
    entry.address = in.U32();
    entry.minutes_left = in.U32();
    const u32 length = in.U32();
    // Checked before the string is made, so that a damaged length cannot ask for a huge
    // allocation.
    in.failed |= length > LONGEST_NAME;
    std::string name(in.failed ? 0 : length, 0);
    in.Block(name.data(), name.size());
    if (in.failed) {
      GNT_PutAside(path, FMT_Text("damaged, only %d ban(s) could be read", entries.size()));
      // Bans read before the damage stay in force and are written back under the usual name.
      return void(Save(path));
    }
    entry.name = name.c_str();
    entries.push_back(std::move(entry));
  }
}

// ---- console ----

void c_GNT_BanList::Print(u32 client) const {
  const auto say = [&](const std::string& line) { GNT_main.server->SendConsoleText(client, line.c_str()); };
  say(FMT_Text("Ban List, items: %d", entries.size()));
  for (size_t i = 0; i < entries.size(); i++) {
    const s_GNT_BanEntry& entry = entries[i];
    const u32 left = entry.minutes_left;
    say(left ? FMT_Text("%d) %s, time: %d:%02d", i, entry.name, left / 60, left % 60)
             : FMT_Text("%d) %s, permanently", i, entry.name));
  }
}

void c_GNT_BanList::ClearAll(u32 client) {
  constexpr u32 CLEARED = 21;
  Clear();
  Keep();
  GNT_main.server->SendConsoleTextId(client, CLEARED);
}

void c_GNT_BanList::RemoveAt(u32 index, u32 client) {
  constexpr u32 REMOVED = 22, UNKNOWN = 23;
  const bool known = index < entries.size();
  if (known) {
    // The last entry moves into the gap, so numbers printed earlier no longer hold: of entries 0
    // to 3, removing 1 makes the former 3 the new 1.
    std::swap(entries[index], entries.back());
    entries.pop_back();
    Keep();
  }
  if (const char* const text = GAM_CNS_GetText(known ? REMOVED : UNKNOWN))
    GNT_main.server->SendConsoleText(client, FMT_Text(text, index).c_str());
}

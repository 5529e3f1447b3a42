// Aids for developers: what both sides write into the state log, counted test messages, reports of clients.
#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_game.h"
#include "game/net/records/system.h"
#include "game/weapons/weapon_system.h"

// ---- state log ----

template <class... A>
static void Put(FILE* file, const char* format, const A&... args) {
  // fputs writes the finished text, so a percent sign in a client's name isn't read as a format
  // again.
  fputs(FMT_Text(format, args...).c_str(), file);
}

static void PutRates(FILE* file, const s_GNT_Rates& r) {
  Put(file, "    Sent: %.1f / %.1f\n", r.sent_msgs, r.sent_bytes);
  Put(file, "    Recv: %.1f / %.1f\n", r.recv_msgs, r.recv_bytes);
  Put(file, "    Drop: %.1f / %.1f\n", r.drop_msgs, r.drop_bytes);
  Put(file, "    Retr: %.1f bytes\n", r.resent_bytes);
}

void c_GNT_srvmain::WriteStateLog(FILE* file) {
  // In the order of a client's windows, which the loop below walks with the same index.
  constexpr const char* TITLES[] = {"Last 1 sec", "Last 10 sec average", "Last 60 sec average"};
  Put(file, "========================== SRVMAIN ==========================\n\n");
  Put(file, "Clients: %d\n\n", clients.size());
  for (const auto& c : clients) {
    // Both stay 0 if the address isn't filled in, and the line then shows 00000000:0.
    u32 ip = 0, port = 0;
    GetClientAddress(c.get(), &ip, &port);
    Put(file, "%d) %s %08x:%d\n", c->id, c->name, ip, port);
    const s_NET_Stats& s = c->stats;
    Put(file, "   Ping: %dms +-%dms\n", s.ping_ms, s.ping_dev_ms);
    Put(file, "   Total\n");
    Put(file, "    Sent: %d / %d\n", s.sent_msgs, s.sent_bytes);
    Put(file, "    Recv: %d / %d\n", s.recv_msgs, s.recv_bytes);
    Put(file, "    Drop: %d / %d\n", s.drop_msgs, s.drop_bytes);
    Put(file, "    Retr: %d bytes\n", s.resent_bytes);
    Put(file, "    Unackd: %d\n", s.unacked_msgs);
    for (u32 i = 0; i < 3; i++) {
      Put(file, "   %s\n", TITLES[i]);
      PutRates(file, c->windows[i].rates);
    }
  }
}

void c_GNT_clnmain::WriteStateLog(FILE* file) {
  Put(file, "========================== CLNMAIN ==========================\n\n");
  Put(file, "tesmor_nosync_missile Akc/dist/sect: %d/%d/%d\n", GM_weapons.unseen_missiles[0],
      GM_weapons.unseen_missiles[1], GM_weapons.unseen_missiles[2]);
  Put(file, "tesmor_nosync_expl Akc/dist/sect: %d/%d/%d\n", GM_weapons.unseen_explosions[0],
      GM_weapons.unseen_explosions[1], GM_weapons.unseen_explosions[2]);
  Put(file, "\n\n");
}

// ---- numbered test messages ----

template <class T>
static void Confirm(T* test, u32 number) {
  // Confirmations must come one by one: after 4 only 5 counts. A 6 or a second 4 is dropped and
  // reported, and confirmed stays at 4.
  if (number == test->confirmed + 1) {
    test->confirmed = number;
    return;
  }
  GNT_DropMessage();
  COM_message("c_GNT_NetTest_Sender::ConfirmCame(%d) error, sent: %d received: %d", number, test->sent,
              test->confirmed);
}
void c_GNT_srvmain::Msg_NetTest(u32 client, const s_MSG_Number& m) { Confirm(&FindClient(client)->net_test, m.number); }
void c_GNT_clnmain::Msg_NetTest(const s_MSG_Number& m) { Confirm(&net_test, m.number); }

// ---- what clients report ----

void c_GNT_srvmain::Msg_SoundStats(u32 client, const s_MSG_SoundStats& m) {
  constexpr const char* FOLDER = "dev\\sndstats\\";
  // Bound by position: a, b and time are the fields of s_MSG_SoundStats in the order of their
  // declaration, so a change there must be followed here.
  const auto [a, b, time] = m;
  char name[64] = {};
  // A copy, from which unfit characters are removed in place: the name becomes part of file names
  // below.
  FMT_8(name, sizeof name, "%s", FindClient(client)->name);
  COM_TXT_RemoveWrongCharsFromFilename(name);
  // The bound is 50 times b: with b at 10, an a of 499 is "bad" and 500 is "oki". The product is
  // taken in 64 bits, so a large b can't wrap it.
  const std::string status = !a ? "off" : a < u64{b} * 50 ? "bad" : "oki";
  const std::string line = FMT_Text("%d / %d   micsec: %d  %s", b, a, time, name);
  const auto add = [&](const std::string& file, const std::string& text) {
    COM_AddToLogFile((FOLDER + file).c_str(), "%s", text);
  };
  // Each report goes into four files. Where a file holds a single status the bare line is enough;
  // the two mixed ones have the status in front of it.
  add(FMT_Text("%s.%s", name, status), line);
  add(FMT_Text("%s.all", name), status + " " + line);
  add("zz_total.txt", status + " " + line);
  add(FMT_Text("zz_%s.txt", status), line);
}

namespace {

constexpr size_t MOST_LOG = 1000000;  // bytes of a file that is kept
constexpr u32 MOST_FILES = 1000;      // in a run: a client decides how many it sends

bool WriteFile(const std::string& path, const u8* data, size_t size) {
  // Shared by all callers and counted before the write, so failed tries use up the allowance too:
  // the 1000th is still made, the 1001st refused.
  static u32 written = 0;
  if (++written > MOST_FILES) return false;
  COM_CreateDirForFile(path.c_str());
  FILE* const file = FS_fopen(path.c_str(), "wb");
  if (!file) return false;
  const bool whole = !size || fwrite(data, 1, size, file) == size;
  // The file is closed first, whatever happened before. Buffered bytes may fail to reach the disk
  // only at this point, so the result of fclose counts as well.
  return !fclose(file) && whole;
}

void CopyServerLog(u32 number, const std::string& folder) {
  std::vector<u8> log;
  if (!FS_ReadAll(FMT_Text("dev\\logs\\vehsrv\\%d.txt", number).c_str(), &log)) return;
  // Keeps the end of the log: of 1500000 bytes the last 1000000, starting at 500000.
  const size_t kept = std::min(log.size(), MOST_LOG);
  WriteFile(folder + "srvlog.txt", log.data() + log.size() - kept, kept);
}

}  // namespace

// A client answers either with its log, which becomes a file, or with the result of a test. Both
// meet in one folder, named by object, client and test.
void c_GNT_srvmain::Msg_VehicleTestAnswer(u32 client, const s_MSG_VehicleTestAnswer& m) {
  const std::string folder = FMT_Text("dev\\vehtest\\%d_%d_%d\\", m.object, client, m.test);
  if (m.is_log) {
    const std::string path = folder + "clnlog.txt";
    if (!WriteFile(path, m.log.data(), m.log.size())) COM_AddToLogFile(path.c_str(), "some error...");
    return;
  }
  const std::string& name = FindClient(client)->name;
  COM_AddToLogFile("dev\\vehtest\\log.txt", "%d client: %s [id:%d] test_id: %d, %s", m.failure, name, client, m.test,
                   m.text);
  // A success leaves just its line in the common log. A failure gets a text in its own folder, and
  // failure 1 also brings the server's log of that object there.
  if (!m.failure) return;
  COM_AddToLogFile((folder + "info.txt").c_str(), "Client: %s [id:%d] test_id: %d, %s", name, client, m.test, m.text);
  if (m.failure == 1) CopyServerLog(m.object, folder);
}

/*
 * Keeps the values of games and their players locally and exchanges them with the statistics
 * service as frames over a channel. A connection answers the service's nonce with "hello" and
 * becomes usable at "ok"; Step moves it along and drops it once the channel closes or the
 * handshake takes too long. Changes stay in the game until a snapshot sends its full state, except
 * that a player's "auth" goes out at once. Answers to reads wait in a queue until GSST_DataThink
 * runs their callbacks. A connection owns its games, and stored data goes through the connection
 * that was opened last.
 */
#include "engine/online/statistics.h"

#include <algorithm>
#include <chrono>
#include <deque>
#include <map>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "base/clock.h"
#include "engine/online/channel.h"
#include "engine/online/service_hosts.h"
#include "engine/online/socket_calls.h"

namespace {

constexpr int DRAIN_MS = 200;
constexpr u64 ARRIVAL_TIME = 800 * clk::MILLISECOND;  // a game stands still meanwhile
constexpr u32 SNAPSHOT_PART = 48 * 1024;              // a whole game can be larger than a frame

struct s_Value {
  std::string text;
  u32 averaged = 0;
};
using t_Values = std::map<std::string, s_Value>;

// Ids of players come back, so a row is known by its place.
struct s_Row {
  i32 player;
  // The row stays when a player leaves: its index is his number in the frames, so erasing it would
  // renumber everybody behind him.
  bool left = false;
  t_Values values;
};

struct s_Read {
  u32 number;
  GSST_DATA_FN fn;
  void* user;
};

}  // namespace

struct s_GSST_Game {
  s_GSST_Conn* conn;
  std::string challenge;
  t_Values values;
  std::vector<s_Row> rows;

  // Searches from the back, so the newest row of an id decides. If that one has left, the answer
  // is null even though older rows carry the same id.
  s_Row* Find(i32 player) {
    const auto row = std::find_if(rows.rbegin(), rows.rend(), [&](const s_Row& r) { return r.player == player; });
    return row == rows.rend() || row->left ? nullptr : &*row;
  }
};

struct s_GSST_Conn {
  std::string host, game, secret;
  c_GSU_Channel channel;
  int state = GSST_FAILED;
  c_GSU_Patience patience;
  u16 game_port = 0;
  std::string nonce;
  u32 next_game = 0, next_read = 0;
  std::vector<std::unique_ptr<s_GSST_Game>> games;
  std::vector<s_Read> reads;
  std::deque<t_GSU_Frame> answers;
};

namespace {

// Holds connections without owning them: "ok" adds one, Drop takes it out, and reads of stored
// data use the last.
std::vector<s_GSST_Conn*> open_connections;  // in the order in which they got through

void Apply(s_Value* value, int op, const std::string& operand) {
  const i64 now = GSU_Number(value->text), change = GSU_Number(operand);
  switch (op) {
    case GSST_SET:
      value->text = operand;
      return;
    case GSST_CONCAT:
      value->text += operand;
      return;
    case GSST_ADD:
      value->text = std::to_string(now + change);
      return;
    case GSST_SUB:
      value->text = std::to_string(now - change);
      return;
    case GSST_MUL:
      // Multiplied as unsigned numbers, so that an overflow wraps around instead of being
      // undefined.
      value->text = std::to_string((i64)((u64)now * (u64)change));
      return;
    case GSST_DIV:
      if (change) value->text = std::to_string(now / change);
      return;
    case GSST_AVG:
      // The first operand replaces what was there, as `averaged` is still 0. Each step cuts off
      // the fraction: 10, then 15 gives 25 / 2 = 12, then 20 gives (12 * 2 + 20) / 3 = 14, not 15.
      value->text = std::to_string((now * value->averaged + change) / (value->averaged + 1));
      value->averaged++;
      return;
    default:
      return;
  }
}

// Pending reads are forgotten without a call to their callbacks. The games stay, so their pointers
// remain valid and they can go on over a later connection.
void Drop(s_GSST_Conn* conn) {
  conn->state = GSST_FAILED;
  conn->channel.Close();
  conn->reads.clear();
  conn->answers.clear();
  std::erase(open_connections, conn);
}

// The handshake has one order: the first nonce is answered, later ones are ignored, and "ok"
// counts only while the connection is pending and after a nonce. Unknown or short frames are
// dropped.
void TakeFrame(s_GSST_Conn* conn, t_GSU_Frame frame) {
  if (frame[0] == "nonce" && frame.size() > 1 && conn->nonce.empty()) {
    conn->nonce = frame[1];
    conn->channel.Send({"hello", conn->game, std::to_string(conn->game_port), GSU_MD5Text(conn->secret + conn->nonce)});
  } else if (frame[0] == "ok" && conn->state == GSST_PENDING && !conn->nonce.empty()) {
    conn->state = GSST_OK;
    open_connections.push_back(conn);
  } else if (frame[0] == "data" && frame.size() > 2) {
    // Shorter ones were refused because GSST_DataThink reads fields 1 and 2 unchecked.
    conn->answers.push_back(std::move(frame));
  }
}

void Step(s_GSST_Conn* conn) {
  if (conn->state == GSST_FAILED) return;
  conn->channel.Think();
  t_GSU_Frame frame;
  while (conn->channel.Next(&frame)) TakeFrame(conn, std::move(frame));
  conn->channel.Think();  // what the frames asked for
  // The time limit covers the handshake alone; an open connection lasts until its channel closes.
  if (!conn->channel.IsOpen() || (conn->state == GSST_PENDING && conn->patience.IsOver(clk::Real()))) Drop(conn);
}

// What does not arrive in time never will: else it could count twice.
void AwaitArrival(s_GSST_Conn* conn) {
  const u64 end = clk::Real() + ARRIVAL_TIME;
  while (conn->state == GSST_OK && !conn->channel.HasArrived()) {
    if (clk::Real() > end) {
      conn->channel.Discard();
      return Drop(conn);
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    Step(conn);
  }
}

void SendPart(s_GSST_Game* game, t_GSU_Frame* part, bool final) {
  (*part)[2] = final ? "1" : "0";
  game->conn->channel.Send(*part);
  // Cuts the part back to "snap", the challenge and the flag, ready for the next entries.
  part->resize(3);
}

void AddKeys(s_GSST_Game* game, t_GSU_Frame* part, u32* size, const t_GSU_Frame& head, const t_Values& values) {
  for (const auto& [key, value] : values) {
    const u32 more = (u32)(key.size() + value.text.size() + 16);
    // The second condition lets an entry larger than the limit go out in a part of its own instead
    // of sending an empty one before it. With 49100 counted and an entry of 66, the sum 49166
    // exceeds 49152: the part is sent and counting restarts with 66.
    if (*size + more > SNAPSHOT_PART && part->size() > 3) {
      SendPart(game, part, false);
      *size = 0;
    }
    part->insert(part->end(), head.begin(), head.end());
    part->insert(part->end(), {key, value.text});
    *size += more;
  }
}

}  // namespace

s_GSST_Conn* GSST_New(const char* host, const char* game, const char* secret) {
  GSU_SocketStartup();
  auto* conn = new s_GSST_Conn;
  conn->host = host ? host : "";
  conn->game = game ? game : "";
  conn->secret = secret ? secret : "";
  return conn;
}

void GSST_SetHost(s_GSST_Conn* conn, const char* host) {
  if (conn) conn->host = host ? host : "";
}

int GSST_Connect(s_GSST_Conn* conn, u16 game_port, u32 timeout_ms) {
  if (!conn) return GSST_FAILED;
  Drop(conn);
  // An old nonce would make TakeFrame ignore the new one, and the handshake would hang until it
  // times out.
  conn->nonce.clear();
  conn->game_port = game_port;
  if (!conn->channel.Connect(conn->host.c_str(), GS_STATS_PORT)) return GSST_FAILED;
  conn->state = GSST_PENDING;
  conn->patience = c_GSU_Patience(timeout_ms * clk::MILLISECOND);
  return GSST_ConnectResult(conn);
}

int GSST_ConnectResult(s_GSST_Conn* conn) {
  if (!conn) return GSST_FAILED;
  Step(conn);
  return conn->state;
}

void GSST_Close(s_GSST_Conn* conn) {
  if (!conn) return;
  // Gives frames already queued about 200 ms to leave. Deleting the connection then frees its
  // games too, so no game pointer may be used afterwards.
  for (int ms = 0; ms < DRAIN_MS && conn->state == GSST_OK && conn->channel.Unsent(); ms++) {
    Step(conn);
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  Drop(conn);
  delete conn;
  GSU_SocketCleanup();
}

s_GSST_Game* GSST_NewGame(s_GSST_Conn* conn) {
  if (!conn) return nullptr;
  auto& game = conn->games.emplace_back(std::make_unique<s_GSST_Game>());
  game->conn = conn;
  GSST_RenewChallenge(game.get());
  return game.get();
}

// The service knows the nonce too, so it can tell that the challenge is ours without being asked.
void GSST_RenewChallenge(s_GSST_Game* game) {
  // The counter belongs to the connection and isn't reset by a reconnect, so two games under one
  // nonce hash different texts: nonce + "1", nonce + "2". Before the nonce has arrived, the text
  // is the number alone.
  if (game) game->challenge = GSU_MD5Text(game->conn->nonce + std::to_string(++game->conn->next_game));
}

void GSST_FreeGame(s_GSST_Game* game) {
  if (game) std::erase_if(game->conn->games, [&](const auto& g) { return g.get() == game; });
}

const char* GSST_GetChallenge(s_GSST_Game* game) { return game ? game->challenge.c_str() : ""; }

void GSST_AddPlayer(s_GSST_Game* game, i32 player, const char* name) {
  if (!game) return;
  // Closes a row the id may still have. If player 3 held row 0 and comes back as the third entry,
  // he gets row 2, and row 0 keeps its values for the snapshot.
  GSST_PlayerLeft(game, player);
  s_Row& row = game->rows.emplace_back();
  row.player = player;
  row.values["name"].text = name ? name : "";
}

void GSST_PlayerLeft(s_GSST_Game* game, i32 player) {
  if (s_Row* row = game ? game->Find(player) : nullptr) row->left = true;
}

void GSST_GameText(s_GSST_Game* game, const char* key, int op, const char* value) {
  if (game && key) Apply(&game->values[key], op, value ? value : "");
}

void GSST_GameInt(s_GSST_Game* game, const char* key, int op, i32 value) {
  GSST_GameText(game, key, op, std::to_string(value).c_str());
}

void GSST_PlayerText(s_GSST_Game* game, const char* key, int op, const char* value, i32 player) {
  s_Row* row = game && key ? game->Find(player) : nullptr;
  if (!row) return;
  Apply(&row->values[key], op, value ? value : "");
  // The service hears of "auth" at once, together with the "pid" in the row, so "pid" has to be
  // set first; a missing one is sent empty.
  if (std::string(key) != "auth") return;
  game->conn->channel.Send({"auth", game->challenge, std::to_string(row - game->rows.data()), row->values["pid"].text,
                            row->values["auth"].text});
  Step(game->conn);
}

void GSST_PlayerInt(s_GSST_Game* game, const char* key, int op, i32 value, i32 player) {
  GSST_PlayerText(game, key, op, std::to_string(value).c_str(), player);
}

i32 GSST_GetPlayerInt(s_GSST_Game* game, const char* key, i32 player) {
  const s_Row* const row = game && key ? game->Find(player) : nullptr;
  if (!row) return 0;
  const auto found = row->values.find(key);
  return found == row->values.end() ? 0 : (i32)GSU_Number(found->second.text);
}

int GSST_SendSnapshot(s_GSST_Game* game, bool final) {
  if (game) Step(game->conn);  // it may have been lost since
  if (!game || game->conn->state != GSST_OK) return GSST_FAILED;
  t_GSU_Frame part{"snap", game->challenge, ""};
  u32 size = 0;
  AddKeys(game, &part, &size, {"g"}, game->values);
  // Those who left are included, under the same index that their "auth" frame used.
  for (const s_Row& row : game->rows) {
    AddKeys(game, &part, &size, {"p", std::to_string(&row - game->rows.data())}, row.values);
  }
  // The last part goes out even if it holds no entries, since it alone can carry the final flag;
  // AddKeys marks the parts before it with "0".
  SendPart(game, &part, final);
  Step(game->conn);
  if (final) AwaitArrival(game->conn);
  return game->conn->state;
}

bool GSST_DataUp() { return !open_connections.empty(); }

int GSST_DataThink() {
  if (open_connections.empty()) return GSST_FAILED;
  s_GSST_Conn* conn = open_connections.back();
  Step(conn);
  if (conn->state != GSST_OK) return GSST_FAILED;
  // A callback may cancel reads or close the connection, so both are looked up again each time.
  while (!open_connections.empty() && open_connections.back() == conn && !conn->answers.empty()) {
    const t_GSU_Frame answer = std::move(conn->answers.front());
    conn->answers.pop_front();
    const auto read = std::find_if(conn->reads.begin(), conn->reads.end(),
                                   [&](const s_Read& r) { return std::to_string(r.number) == answer[1]; });
    if (read == conn->reads.end()) continue;
    // Copied and erased before the call, because the callback may change `reads` or delete the
    // connection.
    const s_Read r = *read;
    conn->reads.erase(read);
    r.fn(answer[2], r.user);
  }
  return open_connections.empty() ? GSST_FAILED : GSST_OK;
}

int GSST_GetPublicData(i32 profile, const char* key, GSST_DATA_FN fn, void* user) {
  if (open_connections.empty() || !key || !fn) return GSST_FAILED;
  s_GSST_Conn* conn = open_connections.back();
  // The number ties the answer to its read. Answers come back as text, so GSST_DataThink compares
  // the number as text too.
  conn->reads.push_back({++conn->next_read, fn, user});
  conn->channel.Send({"get", std::to_string(conn->next_read), std::to_string(profile), key});
  return GSST_OK;
}

// An answer that arrives later finds no read with its number and is skipped, so `user` isn't
// touched again.
void GSST_CancelData(void* user) {
  for (s_GSST_Conn* conn : open_connections) {
    std::erase_if(conn->reads, [&](const s_Read& r) { return r.user == user; });
  }
}

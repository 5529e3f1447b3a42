/*
 * Asks the availability service over UDP whether the game's online services are up, and keeps the
 * answer. Starting creates a check, and each GSAV_Think moves it on without blocking: look up the
 * host, send, read, send again or give up. The check exists only until there is a result; from
 * then on Think just returns that result.
 */
#include "game/discovery/online/availability.h"

#include <memory>

#include "base/bytes.h"
#include "engine/desktop/system.h"
#include "engine/online/service_hosts.h"
#include "game/discovery/game_identity.h"
#include "game/discovery/internet/socket.h"

namespace {

constexpr u8 PACKET_TYPE = 9;

struct s_Check {
  c_GSU_Socket socket;
  ws::s_Address service;
  u32 sent_at = 0;  // milliseconds
  u32 sendings = 0;

  void Ask() {
    s_ByteWriter query;
    query.U8(PACKET_TYPE);
    query.U32(0);
    query.TextZ(Gridseek::GameName());
    socket.SendTo(query.bytes, service);
    sent_at = GetTickCount();
    sendings++;
  }

  e_GSAV_Result ReadAnswer() const {
    u8 room[64];
    ws::s_Address from;
    const std::span<const u8> answer = socket.ReceiveFrom(room, &from);
    // Anything too short to hold the status in byte 6, or from another sender, is ignored and the
    // wait goes on.
    if (answer.size() < 7 || !GSU_SameAddress(from, service)) return GSAV_WAITING;
    if (answer[0] != 0xFE || answer[1] != 0xFD || answer[2] != PACKET_TYPE) return GSAV_WAITING;
    // The lowest bit wins: a status of 3 means unavailable, 2 temporarily unavailable, 0
    // available.
    return answer[6] & 1 ? GSAV_UNAVAILABLE : answer[6] & 2 ? GSAV_TEMPORARILY_UNAVAILABLE : GSAV_AVAILABLE;
  }
};

std::unique_ptr<s_Check> check;  // while it waits
e_GSAV_Result result = GSAV_WAITING;
std::string game_name, secret_key;

// While the service's name is being looked up, the next Think tries again.
void Begin() {
  bool asking_for_name = false;
  const auto service = GSU_Resolve(GSU_ServiceHost(GS_SVC_AVAILABLE, 0), GS_MASTER_PORT, &asking_for_name);
  // The count of sendings stays 0, which tells GSAV_Think to call Begin again.
  if (asking_for_name) return;
  if (!service || !check->socket.Open(ws::DATAGRAM)) return check.reset();
  result = GSAV_WAITING;
  check->service = *service;
  check->Ask();
}

void GSAV_Start() {
  // Stands until a question has really been sent, and for good if Begin gives up.
  result = GSAV_AVAILABLE;
  check = std::make_unique<s_Check>();
  Begin();
}

}  // namespace

const std::string& Gridseek::GameName() { return game_name; }
const std::string& Gridseek::SecretKey() { return secret_key; }

void GSAV_Init(const char* game, const char* secret) {
  game_name = game;
  secret_key = secret;
  GSAV_Start();
}

void GAM_GS_SetUp() { GSAV_Init(GS_GAME_NAME, GSU_ServiceKey()); }

e_GSAV_Result GSAV_Think() {
  constexpr u32 PATIENCE_MS = 2000, SENDINGS = 2;
  if (check && !check->sendings) Begin();
  if (!check || !check->sendings) return result;
  if (check->socket.CanRead()) result = check->ReadAnswer();
  // The unsigned difference stays right when the tick count wraps. Two sendings with 2000 ms each
  // mean that silence counts as available after about 4 seconds.
  if (result == GSAV_WAITING && GetTickCount() - check->sent_at > PATIENCE_MS) {
    if (check->sendings < SENDINGS)
      check->Ask();
    else
      result = GSAV_AVAILABLE;
  }
  if (result != GSAV_WAITING) check.reset();
  return result;
}

bool GSAV_Poll() { return GSAV_Think() != GSAV_WAITING; }

// Polls at least once, even with 0 ms. If time runs out while the question is open, the answer is
// false, but the check goes on and a later call can still return true.
bool GAM_GS_WaitAvailable(u32 ms) {
  for (const u32 start = timeGetTime(); !GSAV_Poll() && timeGetTime() - start < ms;) {}
  return result == GSAV_AVAILABLE;
}

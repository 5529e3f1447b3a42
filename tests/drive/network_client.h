// A client without a game: it joins a server over UDP, lets a player walk there and counts what comes back. Many fit
// into one process.
#pragma once

#include <cmath>
#include <functional>
#include <string>
#include <vector>

#include "base/format.h"
#include "engine/net/connections.h"
#include "game/core/messages/records.h"
#include "game/net/core/join.h"
#include "game/net/core/replication.h"
#include "game/players/messages.h"
#include "game/players/player_info.h"
#include "game/weapons/shot.h"

// Call Join, then Receive until `id` or `refusal` is set, then CreatePlayer, and Receive again
// until `in_play`; after that Walk and Shoot make sense. These fields change only inside Receive,
// through OnEvent and OnMessage, so a client that stops receiving also stops learning its state.
class c_TestClient {
 public:
  explicit c_TestClient(const std::string& player_name) : name(player_name), connection(NET_NewClient()) {
    const s_NET_ClnInit init;
    if (connection) connection->Init(&init);
  }
  ~c_TestClient() {
    if (connection) {
      connection->Disconnect();
      connection->Release();
    }
  }
  // A copy would disconnect and release the same connection a second time.
  c_TestClient(const c_TestClient&) = delete;
  c_TestClient& operator=(const c_TestClient&) = delete;

  void Join(u32 address, u32 port, const char* password = "", u32 version = GNT_GAME_VERSION) {
    s_GNT_JoinRequest request;
    request.version = version;
    FMT_8(request.name, sizeof request.name, "%s", name);
    GNT_ScrambleText(password, request.password);
    u8 bytes[NET_MAX_JOIN_DATA];
    s_GNT_BitStream stream(bytes, sizeof bytes);
    request.Write(&stream);
    Connect(address, port, bytes, stream.GetByteLength());
  }
  // Takes the request as plain bytes, so a test can also send one that Join would not build. Join
  // passes a local buffer that ends with its return, hence NET_COPY.
  void Connect(u32 address, u32 port, const void* request, u32 length) {
    const s_NET_Address server{NET_ADR_IPV4, address, port};
    const s_NET_Msg message{request, length, NET_GUARANTEED | NET_COPY};
    connection->Connect(&server, &message, &handle);
  }

  // Takes what has arrived; `on_message` sees all of it.
  void Receive(const std::function<void(const u8*, u32)>& on_message = nullptr) {
    // Shared by all clients of the process: `on_message` may use its bytes only during the call,
    // and two threads must not receive at once. The alignment is for the event read out of it
    // below.
    alignas(8) static u8 buffer[NET_MAX_MESSAGE + 64];
    for (;;) {
      // `size` goes in as the room and comes back as the length, so it has to be set anew each
      // round.
      u32 kind = 1, size = sizeof buffer;
      if (connection->Receive(&kind, buffer, &size) != NET_OK) break;
      if (kind == NET_KIND_EVENT) {
        OnEvent(*reinterpret_cast<const s_NET_ClnEvent*>(buffer));
        continue;
      }
      messages++;
      bytes += size;
      // Comes before the callback, which thus already sees the new `player`, `in_play` and
      // `place`.
      OnMessage(buffer, size);
      if (on_message) on_message(buffer, size);
    }
    connection->DoTick();
  }

  void Send(const s_GNT_BitStream& m, u32 delivery = NET_ORDERED) {
    const s_NET_Msg message{m.buffer, m.GetByteLength(), delivery | NET_COPY};
    connection->Send(&message);
  }
  template <class T>
  void Send(e_GNT_MsgType type, const T& record, u32 delivery = NET_ORDERED) {
    Send(GNT_Pack(type, record), delivery);
  }

  void CreatePlayer(u32 side) {
    s_GNT_PlayerInfo info;
    info.control = e_GM_pl_control::local_human;
    info.name = name;
    info.side = side;
    Send(CLN_CREATEPLAYER, s_MSG_NewPlayer{1, info});
  }

  // Walks around `centre`; to be called each frame, sends as often as a game does.
  void Walk(const c_Vector3& centre, float dt) {
    constexpr float interval = 0.1f, radius = 4, speed = 0.7f;
    time += dt;
    // Runs down even before the player exists. At 0.02 a frame, a status goes out about every
    // fifth call.
    pause -= dt;
    if (!player || !in_play || pause > 0) return;
    pause = interval;
    const float angle = time * speed;
    // `sent` is both the message and the base of the next one, so the new state starts as its copy
    // and only time, place and yaw differ.
    s_GNT_PlayerSnapshot now = sent;
    now.time = time;
    now.position = centre + c_Vector3(std::sin(angle) * radius, std::cos(angle) * radius, 0);
    // A quarter turn ahead of the angle looks along the path: at angle 0 the player stands at (0,
    // 4) from the centre and moves towards +x, and yaw 1.57 faces +x.
    now.yaw = angle + 1.57f;
    sent.Diff(now, 0);
    sent.time = time;
    Send(CLN_PLSTATUS, s_MSG_OwnStatus{player, sent}, NET_UNRELIABLE);
    if (camera_told) return;
    camera_told = true;
    Send(CLN_CURCAMERA, s_GNT_Camera{GNT_CAM_FOLLOW, player, {}, {}});
  }

  // Shoots into the ground ahead.
  void Shoot() {
    constexpr u32 rifle = 2;
    constexpr float energy = 10, range = 100;
    // Starts 1.5 above the last position sent and ends 20 ahead at that position's own height.
    // Nothing here checks `in_play`, so the caller must.
    const c_Vector3 start = sent.position + c_Vector3(0, 0, 1.5f);
    s_GM_shot shot;
    shot.head = {player, rifle, 1, 1, 0, start};
    shot.items.push_back({SHOT_ENERGY, {}, {}, energy, range});
    shot.items.push_back(
        {SHOT_END, {start + c_Vector3(20 * std::sin(sent.yaw), 20 * std::cos(sent.yaw), -1.5f), {1, 0, 0}}, {}});
    Send(CLN_MISSILE, shot, NET_UNRELIABLE);
  }

  std::string name;
  c_NET_Client* connection = nullptr;
  u32 id = 0;        // 0 until the server let it in
  int refusal = -1;  // e_GNT_Refusal once it was turned away
  u32 player = 0;
  bool in_play = false;
  c_Vector3 place;  // where the player entered
  u64 messages = 0, bytes = 0;

 private:
  void OnEvent(const s_NET_ClnEvent& event) {
    if (event.code != NET_CLN_JOIN_ANSWER) return;
    // A refusal without any bytes counts as 0, which still differs from the -1 of a client not
    // refused.
    if (event.refused)
      refusal = event.length ? *static_cast<const u8*>(event.answer) : 0;
    else
      id = event.client;
  }
  void OnMessage(const u8* message, u32 length) {
    s_GNT_BitStream m(message, length);
    const u32 type = m.ReadBits(8);
    if (type == SRV_CREATEPLAYER_IDANSWER) {
      s_MSG_IdAnswer answer;
      if (GNT_Read(&m, &answer)) player = answer.player;
    } else if (type == SRV_PLAYER_RESPAWN) {
      s_MSG_Respawn respawn;
      // Other players' respawns arrive here too. Nothing sets `in_play` back to false later.
      if (!GNT_Read(&m, &respawn) || respawn.player != player) return;
      in_play = true;
      time = 0;
      pause = 0;
      place = respawn.point.position;
      // Forgets the state from before the respawn, so the next status is compared with the new
      // place.
      sent = {};
      sent.position = place;
    }
  }

  u32 handle = 0;
  float time = 0, pause = 0;
  bool camera_told = false;
  s_GNT_PlayerSnapshot sent;
};

/*
 * Runs the client's end of the network link: asks a server for a place, hands arriving messages on
 * and sends the client's own. Init comes first, because it sets the owner and makes the connection
 * that the rest works with, and Release undoes both. Connect only starts a join; the answer
 * arrives later as a connection event through ReceiveMessages, which clears pending_join and, if
 * accepted, sets GNT_game.client_id. Outgoing records are packed into a bit stream and end in
 * SendMessage, where a failed send becomes a net error on the owner. Such an error stops
 * ReceiveMessages from reading on.
 */
#include "game/net/core/client.h"

#include <algorithm>

#include "base/clock.h"
#include "engine/console/console.h"
#include "engine/core/messages.h"
#include "engine/desktop/system.h"
#include "engine/script/spend.h"
#include "game/characters/camera/camera.h"
#include "game/characters/player.h"
#include "game/core/game_flow.h"
#include "game/core/measured.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/core/system/time.h"
#include "game/core/view_modes.h"
#include "game/level/physics/tesmor.h"
#include "game/net/core/delivery.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_errors.h"
#include "game/net/core/network_game.h"
#include "game/net/events/replay.h"
#include "game/net/rules/rules.h"
#include "game/players/player_props.h"
#include "game/players/who_plays.h"
#include "game/scene/scenes.h"

constexpr s_NET_Params PARAMS{5000, 10000, 1000};

// ---- the local profile ----

std::string GNT_GetPlayerName() {
  if (GNT_game.dedicated) return "dsrvpl";
  // The first source that isn't empty wins: the nick, the stored profile, the Windows user name,
  // then a fixed word. Each later source is asked only if the earlier ones gave nothing.
  std::string name = GM_MP_main.nick;
  if (name.empty()) name = GAM_PROFILE_ReadPlayer();
  char user[256];
  if (name.empty() && GetUserNameA(user, sizeof user)) name = user;
  if (name.empty()) name = "Player";
  char clean[256];
  FMT_8(clean, sizeof clean, "%s", name);
  GM_MP_main.CleanPlayerName(clean);
  return clean;
}

// Gives 0 both for a match at the first entry and for no match, so an unknown name falls back to
// the first prop. With the names a, b, c, "b" gives 1 and "x" gives 0.
static u32 FindProp(const s_GM_PlPropList& list, const std::string& name) {
  for (u32 i = 0; i < list.size(); i++)
    if (list[i].internal_name == name) return i;
  return 0;
}

void s_GNT_LocalProfile::Fill() {
  // A name marks the profile as read, so Join, JoinLocal and CreateLocalPlayer can all call this
  // and only the first reads anything. ClearForNextMap empties it to force a new reading.
  if (!name.empty()) return;
  name = GNT_GetPlayerName();
  if (GNT_game.dedicated) return;
  for (u32 side = 0; side < 2; side++) {
    const s_GM_PlayerPropsSide& props = *GM_PLPROPS_GetSide(side);
    // Opened and released in pairs: the stored names are turned into indices before the side is
    // given back.
    s_GM_PlayerSide* const chosen = GAM_PROFILE_OpenSide(side);
    appearance[side] = {FindProp(props.head, chosen->head), FindProp(props.headhat, chosen->headhat),
                        FindProp(props.headequip, chosen->headequip), FindProp(props.voice, chosen->voice)};
    GAM_PROFILE_ReleaseSide(chosen);
  }
}

// ---- life ----

c_GNT_clnmain::c_GNT_clnmain() : replay(new c_GNET_replay) { GNT_players = this; }
c_GNT_clnmain::~c_GNT_clnmain() { Release(); }

int c_GNT_clnmain::Init(c_GNT_main* new_owner) {
  // Set before anything can fail, so that Release, which goes by the owner alone, still cleans up
  // after a failed Init.
  owner = new_owner;
  profile.Fill();
  GNT_RegisterStatistics(GNT_STAT_CLN_SENT);
  GNT_RegisterStatistics(GNT_STAT_CLN_RECEIVED);
  connection = NET_NewClient();
  if (!connection) return NET_BAD_ARG;
  const s_NET_ClnInit init{[](u32, u32, s_NET_JoinData*, void*) { return true; }, nullptr};
  const int result = connection->Init(&init);
  connection->SetParams(&PARAMS);
  return result;
}

void c_GNT_clnmain::Release() {
  if (!owner) return;
  replay->Release();
  received_settings.reset();
  if (!owner->server) GNT_tesmor.ReleaseAll();
  // The players go while the connection is still open, because those made here are reported to the
  // server as they leave. RemovePlayer takes each out of the list, which ends the loop.
  releasing = true;
  while (!players.empty()) RemovePlayer(players.front(), false);
  releasing = false;
  if (connection) {
    connection->Disconnect();
    connection->Release();
  }
  connection = nullptr;
  // Cleared last: a send that fails during the removal above still reports through the owner. From
  // here on a second Release, also that of the destructor, returns at once.
  owner = nullptr;
  GNT_RemoveStatistics(GNT_STAT_CLN_SENT);
  GNT_RemoveStatistics(GNT_STAT_CLN_RECEIVED);
}

// Drops what belonged to the old map but leaves connection and client id alone, so no new join is
// needed. The players go silently, without a message for each.
void c_GNT_clnmain::ClearForNextMap() {
  if (!owner->server) GNT_tesmor.ReleaseAll();
  while (!players.empty()) RemovePlayer(players.front(), true);
  local = {.class_index = local.class_index, .equipment = local.equipment};  // what he likes to play
  results = {};
  profile = {};  // he may have changed it meanwhile
}

void c_GNT_clnmain::DoTick(float dt, u32) {
  local.Tick(dt);
  ReceiveMessages();
  if (!owner->server) GNT_tesmor.ClientTick(dt);
  // The id is 0 until a join is accepted, so no camera is reported before that.
  if (GNT_game.client_id) SendCurCamera(dt);
  replay->Tick(dt);
  GAM_SceneClock += dt;
}

// ---- joining ----

bool c_GNT_clnmain::Connect(const s_NET_Address& server, const s_GNT_JoinRequest& request) {
  u8 packed[NET_MAX_JOIN_DATA] = {};
  s_GNT_BitStream stream(packed, sizeof packed);
  request.Write(&stream);
  const s_NET_Msg message{packed, stream.GetByteLength(), NET_GUARANTEED | NET_COPY};
  // The connection layer answers 0 for success, hence the negation. The handle it leaves in
  // pending_join is what OnJoinAnswer compares with the event.
  return connection && !connection->Connect(&server, &message, &pending_join);
}

bool c_GNT_clnmain::Join(const s_NET_Address& server, const char* scrambled_password) {
  profile.Fill();
  s_GNT_JoinRequest request;
  request.Fill(0, scrambled_password);
  return Connect(server, request);
}

bool c_GNT_clnmain::JoinLocal() {
  if (!owner->server) return false;
  profile.Fill();
  s_NET_Address server;
  owner->server->connection->GetLocalAddress(&server);
  s_GNT_JoinRequest request;
  request.Fill(1, "");
  if (!Connect(server, request)) return false;
  // Widened before the multiplication, since the product can pass 32 bits: a timeout of 5000 gives
  // 5,000,000,000, above the limit of 4,294,967,295.
  const u64 end = clk::Real() + u64{GNT_JOIN_TIMEOUT} * 1000000;
  // The answer arrives only through ReceiveMessages, so the wait ticks the client itself. The
  // second test skips the sleep if that tick has just brought the answer.
  while (pending_join && clk::Real() < end) {
    DoTick(0.01f, GNT_TICK_NO_PLAYERS);
    if (pending_join) W_Sleep(1);
  }
  // Still pending means that nobody answered. A refusal has cleared the handle and set its own
  // error already.
  if (pending_join) owner->SetNetError(GNT_ERR_JOIN_TIMEOUT, 0);
  // An answer that comes after the timeout no longer matches and is ignored.
  pending_join = 0;
  return GNT_game.client_id != 0;
}

static u32 GetRefusal(const s_NET_ClnEvent& event) {
  if (event.refused == NET_NO_ANSWER) return GNT_ERR_JOIN_NO_ANSWER;
  // The server's reason is a single byte. An answer of another length is read as 0, and a value
  // without a case ends as GNT_ERR_JOIN_UNKNOWN.
  switch (event.length == 1 ? *static_cast<const u8*>(event.answer) : 0) {
    case GNT_REFUSED_VERSION:
      return GNT_ERR_JOIN_VERSION;
    case GNT_REFUSED_FULL:
      return GNT_ERR_JOIN_FULL;
    case GNT_REFUSED_PASSWORD:
      return GNT_ERR_JOIN_PASSWORD;
    case GNT_REFUSED_BANNED:
      return GNT_ERR_JOIN_BANNED;
    case GNT_REFUSED_GUESSES:
      return GNT_ERR_JOIN_GUESSES;
    case GNT_REFUSED_NO_VIP:
      return GNT_ERR_JOIN_NO_VIP;
  }
  return GNT_ERR_JOIN_UNKNOWN;
}

static const char16_t* GetRefusalText(u32 error) {
  if (error == GNT_ERR_JOIN_NO_VIP)
    return u"You're not on 'Active testers list'. Please join official testing next time to get there.";
  u32 menu = 0;
  return GNT_GetNetErrorUserText(error, 0, &menu);
}

void c_GNT_clnmain::OnJoinAnswer(const s_NET_ClnEvent& event) {
  if (event.handle != pending_join) return;
  pending_join = 0;
  if (event.refused) {
    const u32 error = GetRefusal(event);
    owner->SetNetError(error, 0);
    GM_flow->FinishJoinProgress(GetRefusalText(error));
    // Shows the raw code of the connection layer, not the error that the player reads.
    CNS_AddTxtSysTime("cln: join FAILED, reason %d", event.refused);
    return;
  }
  CNS_AddTxtSysTime("cln: Join successful, client_id: %d", event.client);
  GNT_game.client_id = event.client;
  GM_flow->FinishJoinProgress(nullptr);
}

// ---- messages ----

void c_GNT_clnmain::OnConnectionEvent(const s_NET_ClnEvent& event) {
  if (event.code == NET_CLN_JOIN_ANSWER) OnJoinAnswer(event);
  if (event.code == NET_CLN_SERVER_LOST) owner->SetNetError(GNT_ERR_SERVER_LOST, 0);
  if (event.code == NET_CLN_SERVER_CLOSED) owner->SetNetError(GNT_ERR_SERVER_SHUT_DOWN, 0);
}

bool c_GNT_clnmain::ReceiveMessages() {
  // While this object lives, c_GNT_Delivery::Send queues what scripts answer instead of sending it
  // in the middle of the loop.
  const c_GNT_Delivery delivery;
  // Aligned because events are read in place through a cast. All rounds share the buffer, so a
  // handler must copy what it wants to keep.
  alignas(8) static u8 buffer[NET_MAX_MESSAGE + 64];
  bool received = false;
  while (owner && !owner->GetNetError()) {
    // Set anew each round: size goes in as the capacity and comes back as the length. A replay
    // doesn't touch kind, so its messages keep the 1.
    u32 kind = 1, size = sizeof buffer;
    if (replay->IsPlaying()) {
      if (!replay->GetMsg(buffer, &size)) break;
    } else {
      int result = NET_OK;
      if (connection) GAM_Measured(PROF_CLIENT_READ, [&] { result = connection->Receive(&kind, buffer, &size); });
      if (!connection || result != NET_OK) break;
    }
    received = true;
    if (kind == NET_KIND_EVENT)
      OnConnectionEvent(*reinterpret_cast<const s_NET_ClnEvent*>(buffer));
    else
      _ProcessMsg(buffer, size);
  }
  return received;
}

void c_GNT_clnmain::SendMessage(const void* data, u32 length, e_GNT_Delivery delivery, u32 a, u32 b) {
  // Nothing is sent while a replay plays, and that is no error. Past this line there is at least
  // one byte, the type read below.
  if (!connection || !length || replay->IsPlaying()) return;
  const c_PROF3_Scope measured(PROF_CLIENT_SEND);
  const u8 type = *static_cast<const u8*>(data);
  GNT_CountMessage(GNT_STAT_CLN_SENT, type, length);
  if (!delivery) delivery = GNT_GetClnDelivery(type);
  const s_NET_Msg message{data, length, GNT_GetDeliveryFlags(delivery), a, b};
  if (const int result = connection->Send(&message)) owner->SetNetError(GNT_ERR_SEND, static_cast<u32>(result));
}

void c_GNT_clnmain::Send(const s_GNT_BitStream& message, e_GNT_Delivery delivery) {
  // A message that didn't fit is dropped whole rather than sent cut off.
  if (message.failed) return COM_message("A message %d of the client is longer than its buffer", message.buffer[0]);
  SendMessage(message.buffer, message.GetByteLength(), delivery);
}

void GNT_SendToServer(const s_GNT_BitStream& message, e_GNT_Delivery delivery) {
  SCR_Spend(GNT_MESSAGE_COST);
  if (GNT_main.client) GNT_main.client->Send(message, delivery);
}

bool c_GNT_clnmain::GetServerQos(s_NET_Stats* out) { return connection && !connection->GetStats(out); }

// ---- what the local human asks for ----

void c_GNT_clnmain::RequestSideClass(u32 side, u32 class_index, u32 equipment, u32 respawn_group) {
  if (!local_player || !local_player->id) return;
  const u16 id = static_cast<u16>(local_player->id);
  if (side == local_player->info.side) local_player->wanted_respawn_group = respawn_group;  // told if he can't have it
  // Compared with his last request, not with what he plays now. Asking again for the same side,
  // class and equipment sends just the respawn group; another class sends the full request.
  if (side == local.side && class_index == local.class_index && equipment == local.equipment)
    return Send(CLN_RESPGROUP_CHANGE, s_MSG_RespGroup{id, respawn_group});
  Send(CLN_SIDECLASSCHANGE, s_MSG_SideClassRequest{static_cast<u8>(side), static_cast<u8>(class_index),
                                                   static_cast<u8>(respawn_group), id, equipment});
  local.side = side;
  local.class_index = class_index;
  local.equipment = equipment;
}

static s_GNT_Camera GetCamera() {
  s_GNT_Camera camera{GNT_CAM_FREE, 0, GAM_last_camera.pos, GAM_last_camera.dir};
  if (GNT_players->local_character && GAM_options.GetViewMode() == GAM_VIEW_FIRST_PERSON) {
    camera.mode = GNT_CAM_FOLLOW;
    camera.player = GNT_players->local_character->GetNetID();
  }
  return camera;
}

// Tells the server where this client looks from: it sends more of what is near and ahead.
void c_GNT_clnmain::SendCurCamera(float dt) {
  constexpr float INTERVAL = 0.3f;
  // Squares of distances, which saves the roots: 0.04 is a way of 0.2, and 0.01 a change of 0.1 in
  // the direction vector.
  constexpr float WAY2 = 0.04f, TURN2 = 0.01f;
  camera_timer += dt;
  if (camera_timer < INTERVAL) return;
  camera_time += camera_timer;
  camera_timer = 0;
  const s_GNT_Camera now = GetCamera();
  if (now.mode == GNT_CAM_FOLLOW) {
    // The server has this already: it went out guaranteed, so it needs no repeating.
    if (reported.mode == GNT_CAM_FOLLOW && reported.player == now.player) return;
    Send(CLN_CURCAMERA, now, GNT_DELIVERY_GUARANTEED);
  } else {
    const bool new_mode = reported.mode != GNT_CAM_FREE;
    // Measured from the last report, not the last tick, so a slow drift adds up. Steps of 0.05 are
    // held back at first, but the fifth makes 0.25, squared 0.0625, and is sent.
    if (!new_mode && now.position.Dist2(reported.position) <= WAY2 && now.direction.Dist2(reported.direction) <= TURN2)
      return;
    Send(CLN_CURCAMERA, now, new_mode || camera_time >= 5 ? GNT_DELIVERY_GUARANTEED : GNT_DELIVERY_UNRELIABLE);
  }
  reported = now;
}

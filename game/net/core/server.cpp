/*
 * Runs the server of a network game: it opens the connection, takes clients in, drives them
 * through each frame and lets them go. Init comes first and Release undoes it, with owner as the
 * sign that there is something to undo. DoTick judges the connections, ticks the players and then
 * receives: Flush hands events to OnConnectionEvent and all else to _ProcessMsg. What goes out
 * through Send ends in SendMessage, which counts it and settles its delivery. All of them share
 * the list of clients, newest at the front, from which RemoveClient takes a client only after
 * everything that knows his id has let go of him.
 */
#include "game/net/core/server.h"

#include <algorithm>
#include <utility>

#include "engine/console/console.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/net/winsock.h"
#include "engine/script/spend.h"
#include "game/characters/player.h"
#include "game/core/frame_time.h"
#include "game/core/measured.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"
#include "game/discovery/server_info.h"
#include "game/level/physics/tesmor.h"
#include "game/net/core/delivery.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/join.h"
#include "game/net/core/network_game.h"
#include "game/net/core/server_log.h"
#include "game/net/records/system.h"
#include "game/net/rules/dedicated_window.h"
#include "game/net/rules/remote_console.h"
#include "game/net/rules/upload.h"
#include "game/players/messages.h"
#include "game/weapons/items.h"
#include "game/weapons/vehicles/vehicle.h"

constexpr const char* JOIN_LOG = "dev\\logs\\mpjoin.txt";
constexpr s_NET_Params PARAMS{10000, 10000, 500};
constexpr float PING_INTERVAL = 5;

c_GNT_srvmain::c_GNT_srvmain() : listeners(new c_GNT_SrvListeners) {}
c_GNT_srvmain::~c_GNT_srvmain() { Release(); }

// False: the server would listen where its owner does not want it. 0 is every address of the machine.
static bool ReadAddress(u32* ip) {
  const std::string text = OPT_GetText("srv.ip");
  *ip = text.empty() ? 0 : ws::ntohl(ws::inet_addr(text.c_str()));
  if (text.empty() || text == GNT_AddressText(*ip)) return true;
  CNS_AddTxt("srv.ip = %s is no address, such as 192.168.0.7; without it: all", text);
  return false;
}

// Where to listen; empty: this machine has no address, or srv.ip is none.
void c_GNT_srvmain::FindAddresses(bool local_only, std::vector<s_NET_Address>* out) {
  const s_NET_Address in_process{NET_ADR_PROCESS, 0, 0};
  // A game for this machine alone listens inside the process and opens no port.
  if (local_only) return out->push_back(in_process);
  const u32 port = static_cast<u32>(OPT_GetInt("srv.port"));
  u32 ip = 0;
  if (!ReadAddress(&ip)) return;
  if (ip) {
    out->push_back({NET_ADR_IPV4, ip, port});
  } else {
    s_NET_Address all[16];
    u32 count = std::size(all);
    // Nothing has been added yet, so the list stays empty and Init reports that there is no
    // address.
    if (!NET_GetComputerAddresses(all, &count) || !count) return;
    for (u32 i = 0; i < count; i++) out->push_back({all[i].kind, all[i].ip, port});
  }
  // Taken before the address inside the process is added, so this is one that other machines can
  // use.
  address = out->front().ip;
  out->push_back(in_process);
}

// Port 0 lets the system choose one: that is the port which the others have to know.
static void TellAddresses(const std::vector<s_NET_Address>& addresses, u32 port) {
  s_OPT_Setting* const setting = OPT_Find("srv.port");
  const t_OPT_Value value{.i = static_cast<i32>(port)};
  if (setting && port) setting->SetValues(&value);
  for (const s_NET_Address& a : addresses) {
    // The address inside the process is of no use to others and isn't told.
    if (a.kind != NET_ADR_IPV4) continue;
    const std::string line = FMT_Text("MP_server is listening at %s:%d", GNT_AddressText(a.ip), port);
    CNS_AddTxt("%s", line);
    LG(LOG_INFO, "%s", line);
  }
}

bool c_GNT_srvmain::Init(c_GNT_main* new_owner, bool local_only) {
  owner = new_owner;
  GNT_RegisterStatistics(GNT_STAT_SRV_SENT);
  GNT_RegisterStatistics(GNT_STAT_SRV_RECEIVED);
  ranks.Load(nullptr);
  if (!local_only) bans.Load(GNT_BAN_FILE);  // also a server that can't start writes them at its end
  connection = NET_NewServer();
  std::vector<s_NET_Address> addresses;
  FindAddresses(local_only, &addresses);
  if (addresses.empty()) {
    owner->SetNetError(GNT_ERR_NO_ADDRESS, 0);
    return false;
  }
  const s_NET_SrvInit init{GNT_SRV_AcceptJoin, this, addresses.data(), static_cast<u32>(addresses.size())};
  // Init of the connection gives 0 on success; anything else ends up here.
  if (!connection || connection->Init(&init)) {
    CNS_AddTxt("MP_server cannot listen there: the port is taken, or the address is another machine's");
    owner->SetNetError(GNT_ERR_SERVER_INIT, 0);
    return false;
  }
  if (!local_only) {
    // The port is asked of the connection, not of the setting, because with port 0 it is known
    // only after Init.
    TellAddresses(addresses, connection->GetPort());
    GNT_LogEvent("started: %s, port %d", OPT_GetText("srv.name"), connection->GetPort());
  }
  connection->SetParams(&PARAMS);
  remote_console = std::make_unique<c_GNT_RemoteConsole>();
  if (!local_only && remote_console->Start()) {
    CNS_AddTxt("Remote console access available");
  } else {
    if (!local_only) CNS_AddTxt("Remote Console access not available");
    // From here on the pointer tells whether there is a console: DoTick goes by that alone.
    remote_console.reset();
  }
  return true;
}

void c_GNT_srvmain::Release() {
  // Release runs again from the destructor. Without an owner there is nothing left to undo, or
  // Init was never called.
  if (!owner) return;
  remote_console.reset();
  // The bans are written before they are cleared in the next line; the other way round the list
  // would be kept empty.
  if (GNT_game.IsMultiplayer()) bans.Keep();
  bans.Clear();
  listeners.reset();
  GAM_dedicated_window.Close();
  drops.clear();
  GNT_tesmor.ReleaseAll();
  while (!clients.empty()) RemoveClient(clients.front().get(), false);
  ranks.SaveToSetting();
  ranks.Release();
  if (connection) {
    connection->Close();
    connection->Release();
  }
  // Flush and SendMessage test this pointer, so a late call does nothing.
  connection = nullptr;
  GNT_RemoveStatistics(GNT_STAT_SRV_SENT);
  GNT_RemoveStatistics(GNT_STAT_SRV_RECEIVED);
  owner = nullptr;
}

// Does more than save: all players are taken out while their clients stay connected. A client no
// longer counts as knowing the map, and a wish for a player that is still waiting is dropped.
void c_GNT_srvmain::SaveRankDb() {
  drops.clear();
  GNT_tesmor.ReleaseAll();
  for (const auto& client : clients) {
    while (!client->players.empty()) RemoveSrvPlayer(client.get(), client->players.front().get(), false);
    client->may_rename = true;
    client->knows_map = false;
    client->wish.reset();
  }
  ranks.SaveToSetting();
}

// ---- the frame ----

// A server that crashes has lost the rank points of its last minute only.
void c_GNT_srvmain::TickRanks(float dt) {
  constexpr float PAUSE = 60;
  rank_timer += dt;
  if (rank_timer < PAUSE) return;
  rank_timer = 0;
  // The points of those who are playing go into the ranks first, or the file would lack them. If
  // saving fails, unsaved stays set and the next minute tries again.
  ForEachPlayer([](const s_GNT_SrvClient* client, const s_GNT_SrvPlayer* player) { player->KeepRank(*client); });
  // Another file that was named since counts from the map's end.
  if (ranks.unsaved && !ranks.file.empty()) ranks.unsaved = !ranks.Save(ranks.file.c_str());
}

// Clients are let in only when the level runs. A saved game that was just built needs its own client at once.
static bool AcceptsMessages() { return GAM_time.from_save || (!GAM_time.countdown && GAM_time.frames_of_level > 2); }

void c_GNT_srvmain::DoTick(float dt) {
  GNT_tesmor.ServerTick(dt);
  for (const auto& client : clients) {
    // The views come first, because the weights of observers and the relevance of paths are
    // reckoned from them for the rest of the frame.
    client->UpdateView();
    if (client->local) continue;
    client->line.Tick(connection->GetLostPackets(client->id), dt);
    TickSilence(client.get(), dt);
  }
  // The order matters: TickSilence has just brought the silence up to date, this ends the old
  // connections that were silent too long, and GrantWishes can then let in those who waited for
  // that.
  EndFormerConnections();
  GrantWishes();
  for (size_t i = 0; i < clients.size(); i++) TickClient(clients[i].get(), dt);
  if (AcceptsMessages()) ConnectionTick(dt);
  TickWaitingShots(dt);
  ExcludeIdle(dt);
  TellPresence(dt);
  TickDrops(dt);
  listeners->DoTick();
  for (s_Refused& r : refused) r.lines.Tick(dt / 60);
  // An entry is forgotten once what it has spent has run down to 0.
  std::erase_if(refused, [](const s_Refused& r) { return r.lines.spent <= 0; });
  bans.Tick(dt);
  TickRanks(dt);
  ping_timer += dt;
  if (ping_timer > PING_INTERVAL) {
    ping_timer = 0;
    SendPings();
  }
  if (remote_console && !remote_console->DoTick()) {
    CNS_AddTxt("remcon: internal error, closing");
    // An error closes the console for good; nothing here starts it again before the next Init.
    remote_console.reset();
  }
}

void c_GNT_srvmain::ConnectionTick(float) { Flush(); }

bool c_GNT_srvmain::Flush() {
  const c_GNT_Delivery delivery;
  // Events are read in place as a struct, hence the alignment. There is one buffer for all calls,
  // and the handlers read from it, so a Flush inside a handler would overwrite the message at
  // hand.
  alignas(8) static u8 buffer[NET_MAX_MESSAGE + 64];
  bool received = false;
  // Tested in each round, since handling a message may bring the server to its end.
  while (connection) {
    // Receive gets the room in size and leaves the length there, so it has to be set anew for each
    // message.
    u32 kind = 1, size = sizeof buffer;
    int result = NET_OK;
    GAM_Measured(PROF_SERVER_READ, [&] { result = connection->Receive(&kind, buffer, &size); });
    if (result != NET_OK) break;
    received = true;
    if (kind == NET_KIND_EVENT)
      OnConnectionEvent(*reinterpret_cast<const s_NET_SrvEvent*>(buffer));
    else
      _ProcessMsg(kind, buffer, size);
  }
  return received;
}

void c_GNT_srvmain::TickClient(s_GNT_SrvClient* client, float dt) {
  // Who is thrown out loses his players at once, but his connection stays open until kick_timer
  // has run out.
  if (client->IsThrownOut()) {
    while (!client->players.empty()) RemoveSrvPlayer(client, client->players.front().get(), true);
    client->kick_timer -= dt;
    if (client->kick_timer <= 0) {
      connection->Disconnect(client->id);
      return;
    }
  }
  client->punish_window -= dt;
  client->allowance.Tick(dt);
  // Goes by index and asks for the size in each round, as the list may change while a player
  // ticks.
  for (size_t i = 0; i < client->players.size(); i++) client->players[i]->DoTick(dt, client);
  CountRates(client, dt);
  if (!client->local) KickHighPing(client, dt);
}

// His machine answers the states of the vehicle that he drives many times a second.
void c_GNT_srvmain::TickSilence(s_GNT_SrvClient* client, float dt) {
  constexpr float PEDALS_HELD = 1;
  s_NET_Stats now;
  if (!GetClientQos(client->id, &now)) return;
  // Any packet counts as a sign of life, whatever is in it: only the number received is compared
  // with that of the last frame.
  const bool heard = std::exchange(client->packets, now.recv_packets) != now.recv_packets;
  client->silence = heard ? 0 : client->silence + dt;
  // One packet is enough to end the doubt, and nothing here raises it again.
  client->in_doubt &= !heard;
  const s_GNT_SrvPlayer* const player = client->GetMainPlayer();
  const c_GM_player* const character = player ? FindCharacter(player->id) : nullptr;
  c_GM_vehicle* const vehicle =
      character && character->link.type == PL_LINK_VEHICLE ? character->link.vehicle : nullptr;
  // Only the driver's silence matters to the vehicle; a passenger's changes nothing.
  if (vehicle && vehicle->GetDriver() == character) vehicle->SetDriverSilent(client->silence > PEDALS_HELD);
}

// Whose game has crashed is back before his old connection counts as lost: he would be there twice, and what he has
// earned would stay with the old one. Two who play from one installation are both heard.
void c_GNT_srvmain::EndFormerConnections() {
  constexpr float LONGEST_PAUSE = 4;  // a living game says something each second, but its line may falter
  const auto has_ended = [](const auto& client) { return client->in_doubt && client->silence > LONGEST_PAUSE; };
  // Searched from the start each time, because OnClientGone takes the client out of the list and
  // the place that was found no longer holds.
  for (;;) {
    const auto gone = std::ranges::find_if(clients, has_ended);
    if (gone == clients.end()) return;
    // Copied, because the client is gone before the loop comes round.
    const u32 id = (*gone)->id;
    Send(s_GNT_To::Client(id), SRV_CLN_COMMAND,
         s_MSG_Command{.kind = s_MSG_Command::KICK, .client = id, .reason = GNT_KICK_REPLACED},
         GNT_DELIVERY_GUARANTEED);  // what he has missed must not hold it up
    connection->Disconnect(id);
    // Removed at once instead of on the connection's own event. If that one comes later as
    // NET_SRV_CLIENT_LEFT, OnClientGone finds no client and says nothing.
    OnClientGone({.code = NET_SRV_CLIENT_LOST, .client = id});
  }
}

bool c_GNT_srvmain::MayHaveFormerSelf(const s_GNT_SrvClient& client) const {
  return std::ranges::any_of(clients, [&](const auto& other) {
    // Only the one with the higher id waits for the other. If both did, two connections with the
    // same identity could wait for each other.
    return other->in_doubt && other->id < client.id && other->identity.IsEqual(client.identity);
  });
}

void c_GNT_srvmain::GrantWishes() {
  for (size_t i = 0; i < clients.size(); i++) {
    if (!clients[i]->wish || MayHaveFormerSelf(*clients[i])) continue;
    // The wish is moved out and cleared before the player is made, so it is granted once and
    // doesn't depend on the client's record any more.
    const s_MSG_NewPlayer wish = std::move(*clients[i]->wish);
    clients[i]->wish.reset();
    _CreateSrvPlayer(clients[i]->id, wish);
  }
}

// Looks every 10 seconds. A ping over the limit adds the time passed and a good one takes it off,
// so single peaks cancel out. The sixth bad look in a row brings the sum above 60 and with it the
// kick.
void c_GNT_srvmain::KickHighPing(s_GNT_SrvClient* client, float dt) {
  client->high_ping_check += dt;
  if (client->high_ping_check <= 10) return;
  const float passed = std::exchange(client->high_ping_check, 0);
  const i32 limit = OPT_GetInt("srv.kickhighping");
  if (limit <= 0) return;
  const bool over = client->stats.ping_ms > static_cast<u32>(limit);
  // The sum may stay below 0 only while the ping is too high; the first good look lifts it to 0 at
  // least.
  client->high_ping_time = std::max(client->high_ping_time + (over ? passed : -passed), over ? -1e9f : 0.f);
  if (!over || client->high_ping_time <= 60) return;
  // Starts below zero, so that another kick needs about 120 seconds of bad ping instead of 60.
  client->high_ping_time = -60;
  const s_GNT_SrvPlayer* const player = client->GetMainPlayer();
  SendKick(client->id, player ? player->id : 0, GNT_KICK_PING);
}

static bool IsReceivingFiles(u32 client) {
  return std::ranges::any_of(GNT_uploads, [=](const c_GNT_UploadManager& uploads) {
    return std::ranges::any_of(uploads.transfers, [=](const auto& transfer) { return transfer->client == client; });
  });
}

// A full server has no place for connections that never bring a player. Loading a map takes its time.
void c_GNT_srvmain::ExcludeIdle(float dt) {
  constexpr float PATIENCE = 100;
  s_GNT_SrvClient* longest = nullptr;
  for (const auto& client : clients) {
    const bool idle = !client->local && client->players.empty() && !IsReceivingFiles(client->id);
    // Whoever has a player, receives files or is local starts again at 0, so a local client can
    // never run out of patience.
    client->without_players = idle ? client->without_players + dt : 0;
    if (!longest || client->without_players > longest->without_players) longest = client.get();
  }
  // At most one goes in a frame, and only while the server is full; otherwise they may wait as
  // long as they like.
  if (longest && longest->without_players > PATIENCE && IsFull()) connection->Disconnect(longest->id);
}

void c_GNT_srvmain::CountRates(s_GNT_SrvClient* client, float dt) {
  for (u32 i = 0; i < std::size(client->windows); i++) {
    s_GNT_RateWindow& window = client->windows[i];
    window.left -= dt;
    if (window.left > 0) continue;
    window.left = GNT_RATE_WINDOWS[i];
    // KickHighPing and SendPings read their ping from these stats, so it is only as fresh as the
    // last window that ended.
    GetClientQos(client->id, &client->stats);
    const s_NET_Stats &now = client->stats, &then = window.start;
    const auto rate = [&](u32 s_NET_Stats::*field) {
      // The growth of a counter over the length of the window: 300 more messages in a window of 10
      // seconds are 30 a second. The difference is unsigned and holds even if the counter has
      // wrapped.
      return static_cast<float>(now.*field - then.*field) / GNT_RATE_WINDOWS[i];
    };
    window.rates = {rate(&s_NET_Stats::recv_msgs),   rate(&s_NET_Stats::sent_msgs),  rate(&s_NET_Stats::drop_msgs),
                    rate(&s_NET_Stats::recv_bytes),  rate(&s_NET_Stats::sent_bytes), rate(&s_NET_Stats::drop_bytes),
                    rate(&s_NET_Stats::resent_bytes)};
    window.start = now;
  }
}

// ---- connections ----

void c_GNT_srvmain::OnConnectionEvent(const s_NET_SrvEvent& event) {
  if (event.code == NET_SRV_NEW_CLIENT) OnNewClient(event);
  if (event.code == NET_SRV_CLIENT_LOST || event.code == NET_SRV_CLIENT_LEFT) OnClientGone(event);
  listeners->FillAll();
}

void c_GNT_srvmain::OnNewClient(const s_NET_SrvEvent& event) {
  s_GNT_JoinRequest request;
  // A request that can't be read ends the connection before any record is made for it.
  if (!request.Read(event.join, event.length, GNT_GAME_VERSION)) {
    connection->Disconnect(event.client);
    return;
  }
  // Whether a client is local depends on where it comes from, not on what it says.
  s_NET_Address from;
  u8 identity[NET_IDENTITY_SIZE] = {};
  // GetClientAddress gives 0 on success. Without an address the client counts as a remote one and
  // gets no identity.
  const bool known = !connection->GetClientAddress(event.client, &from, identity);
  request.local = known && from.kind == NET_ADR_PROCESS;
  if (!request.local && accepted) accepted--;
  // The record that c_GNT_srvmain::Load made is taken over with its players; only the id, the name
  // and the mark of the save change.
  if (request.local && !GNT_game.IsMultiplayer() && !clients.empty()) {  // back after a saved game was loaded
    s_GNT_SrvClient* const client = clients.front().get();
    CNS_AddTxtSysTime("srv: sp_load, local client reinited %d -> %d", client->id, event.client);
    client->id = event.client;
    client->name = request.name;
    client->from_save = false;
    return;
  }
  if (request.local)
    CNS_AddTxt("srv: New local client [%s] connected: %d ", request.name, event.client);
  else
    CNS_AddTxt("srv: New client [%s] connected: %d", request.name, event.client);
  // A record under this id is used again rather than doubled.
  s_GNT_SrvClient* client = FindClient(event.client);
  if (!client) {
    clients.insert(clients.begin(), std::make_unique<s_GNT_SrvClient>());
    client = clients.front().get();
  }
  client->local = request.local;
  client->id = event.client;
  client->name = request.name;
  client->head[0] = request.head[0];
  client->head[1] = request.head[1];
  if (client->local) {  // its map is the server's own
    if (GNT_game.IsMpServer() && !GNT_game.dedicated)
      GNT_LogEvent("came: %s, who hosts the game", GNT_LogName(*client));
    return;
  }
  // The identity comes from the connection, not from the request, so a client can't name one for
  // itself.
  if (known) client->identity.SetIdentity(identity);
  GNT_LogEvent("came: %s from %s", GNT_LogName(*client), GNT_AddressText(from.ip));
  COM_AddToLogFile(JOIN_LOG, "Joining %d [%s] ip: %s port: %d [%d]", client->id, client->name, GNT_AddressText(from.ip),
                   from.port, 0);
  SendObjectStates(client);
  SendMapStart(client->id, GNT_START_ALL);
}

void c_GNT_srvmain::OnClientGone(const s_NET_SrvEvent& event) {
  const char* const what = event.code == NET_SRV_CLIENT_LOST ? "Client lost" : "Client disconnected";
  s_GNT_SrvClient* const client = FindClient(event.client);
  // EndFormerConnections leads here, for one: it removes the client itself, and the connection may
  // tell of it later.
  if (!client && event.code == NET_SRV_CLIENT_LEFT) return;  // told when the server gave him up
  const std::string name = client ? client->name : "not found";
  CNS_AddTxtSysTime("srv: %s: %d [%s]", what, event.client, name);
  if (!client) return;
  GNT_LogEvent(event.code == NET_SRV_CLIENT_LOST ? "lost: %s, nothing came from him any more" : "left: %s",
               GNT_LogName(*client));
  COM_AddToLogFile(JOIN_LOG, "%s %d [%s]", what, event.client, name);
  RemoveClient(client, true);
}

void c_GNT_srvmain::RemoveClient(s_GNT_SrvClient* client, bool announce) {
  // All that hold this client's id let go of it first: uploads, observers and items. His players
  // follow, and the record is destroyed last, after which the pointer is no longer valid.
  for (c_GNT_UploadManager& uploads : GNT_uploads) uploads.EndTransfersOf(client->id);
  GNT_tesmor.RemoveObserver(client->id);
  GM_items.OnClientGone(client->id);
  ForEachPlayer([&](s_GNT_SrvClient*, s_GNT_SrvPlayer* player) {
    if (player->replication) player->replication->RemoveObserver(client->id);
  });
  while (!client->players.empty()) RemoveSrvPlayer(client, client->players.front().get(), announce);
  // Has to come before the record is erased, as it is still read here.
  if (announce) NotePresence(*client);
  std::erase_if(clients, [&](const auto& c) { return c.get() == client; });
}

// ---- sending ----

void c_GNT_srvmain::SendMessage(u32 client, const void* data, u32 length, e_GNT_Delivery delivery, u32 a, u32 b,
                                const u32* skip, u32 skips) {
  if (!length || !connection) return;
  const c_PROF3_Scope measured(PROF_SERVER_SEND);
  // The first byte of each message is its type, which is why an empty one was turned away above.
  const u8 type = *static_cast<const u8*>(data);
  GNT_CountMessage(GNT_STAT_SRV_SENT, type, length);
  if (client != NET_TARGET_ALL && !FindClient(client)) return;
  // A delivery of 0 means that the caller has no wish: the type of the message decides.
  if (!delivery) delivery = GNT_GetSrvDelivery(type);
  const s_NET_Msg message{data, length, GNT_GetDeliveryFlags(delivery), a, b};
  if (const int result = connection->Send(&message, client, skip, skips))
    COM_message("c_GNT_srvmain::SendMessage() failed: %d", result);
}

void c_GNT_srvmain::Send(const s_GNT_To& to, const s_GNT_BitStream& message, e_GNT_Delivery delivery) {
  if (message.failed) {  // did not fit: half of it would be read as something else
    LG(LOG_ERROR, "A message %d of the server is longer than its buffer", message.buffer[0]);
    return;
  }
  SendMessage(to.client, message.buffer, message.GetByteLength(), delivery, 0, 0, to.skip, to.skips);
}

void GNT_SendToClients(const s_GNT_To& to, const s_GNT_BitStream& message, e_GNT_Delivery delivery) {
  // The cost is spent even if no server runs.
  SCR_Spend(GNT_MESSAGE_COST);
  if (GNT_main.server) GNT_main.server->Send(to, message, delivery);
}
s_GNT_To GNT_Others() { return GNT_main.server ? GNT_main.server->Others() : s_GNT_To{}; }

void c_GNT_srvmain::SendPings() {
  // Only clients with a main player are listed, and a ping above 999 is told as 999.
  s_MSG_Pings pings;
  for (const auto& client : clients)
    if (const s_GNT_SrvPlayer* const player = client->GetMainPlayer())
      pings.players.push_back({player->id, std::min(client->stats.ping_ms, 999u)});
  Send(s_GNT_To::All(), SRV_CLIENTSPINGS, pings);
}

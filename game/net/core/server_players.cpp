// The server's clients and players: finding, counting, making, removing.
#include <algorithm>
#include <cfloat>

#include "engine/console/console.h"
#include "engine/core/utf8.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/core/settings/text_table.h"
#include "game/discovery/online/statistics.h"
#include "game/net/core/network_game.h"
#include "game/net/core/server_log.h"
#include "game/net/records/system.h"
#include "game/net/rules/respawn_groups.h"
#include "game/net/rules/rules.h"
#include "game/players/classes.h"

// The largest number that fits 12 bits, the width at which B12 in server_dispatch.cpp reads a
// player from a message.
constexpr u32 MAX_PLAYER_ID = 4095;

s_GNT_SrvPlayer* s_GNT_SrvClient::FindPlayer(u32 player) {
  for (const auto& p : players)
    if (p->id == player) return p.get();
  return nullptr;
}

s_GNT_SrvPlayer* s_GNT_SrvClient::GetMainPlayer() {
  s_GNT_SrvPlayer* main = nullptr;
  // A human with a side replaces what was found before, so the last of them in the list wins.
  // AddSrvPlayer puts new records in front, so that is the oldest. If none has a side, the first
  // human stays.
  for (const auto& p : players)
    if (p->info.IsHuman() && (!main || p->info.side != GNT_SIDE_NONE)) main = p.get();
  return main;
}

// Whoever serves all clients asks for one again and again, then for a neighbour: the search spreads from the last find.
s_GNT_SrvClient* c_GNT_srvmain::FindClient(u32 client) {
  // last_found - away may wrap below 0 to a huge number, which the test against the size throws
  // out. The bound includes last_found because the list may have shrunk: with last_found 5 and 3
  // clients left, index 0 is reached at away 5.
  for (size_t away = 0; away <= std::max(last_found, clients.size()); away++)
    for (const size_t i : {last_found + away, last_found - away})
      if (i < clients.size() && clients[i]->id == client) {
        last_found = i;
        return clients[i].get();
      }
  return nullptr;
}

// When nobody is found, *client isn't touched, so callers set it to null beforehand. Player 0
// means none and isn't searched for.
s_GNT_SrvPlayer* c_GNT_srvmain::FindSrvPlayer(u32 player, s_GNT_SrvClient** client) {
  if (player)
    for (const auto& c : clients)
      if (s_GNT_SrvPlayer* const p = c->FindPlayer(player)) {
        if (client) *client = c.get();
        return p;
      }
  return nullptr;
}

s_GNT_SrvClient* c_GNT_srvmain::FindClientOfPlayer(u32 player) {
  s_GNT_SrvClient* client = nullptr;
  FindSrvPlayer(player, &client);
  return client;
}

// It gets its record some frames after it has joined: the first map has to run.
u32 c_GNT_srvmain::GetLocalClientId() const {
  for (const auto& c : clients)
    if (c->local) return c->id;
  return GNT_game.client_id;
}

bool c_GNT_srvmain::GetClientAddress(const s_GNT_SrvClient* client, u32* ip, u32* port) {
  s_NET_Address from;
  // The connection's call gives 0 on success, hence the !. When the address isn't known, ip and
  // port are still filled, with the server's own address or a fixed one, and the result is false.
  const bool known = !connection->GetClientAddress(client->id, &from) && from.kind == NET_ADR_IPV4;
  *ip = known ? from.ip : GNT_game.IsMultiplayer() ? address : 0x01010101;
  *port = known ? from.port : 0;
  return known;
}

bool c_GNT_srvmain::GetClientQos(u32 client, s_NET_Stats* out) { return !connection->GetClientStats(client, out); }

bool c_GNT_srvmain::IsClientNotReady(u32 client) {
  const s_GNT_SrvClient* const c = FindClient(client);
  return !c || !c->IsReady();
}

// Does more than ask: a client who is no administrator gets a text that says so. Client 0 is the
// server's own console and may do everything; an unknown client gets false and no text.
bool c_GNT_srvmain::IsClientAdmin(u32 client) {
  constexpr u32 TEXT_NO_ADMIN = 7;
  if (!client) return true;
  const s_GNT_SrvClient* const c = FindClient(client);
  if (!c) return false;
  if (!c->admin) SendConsoleTextId(client, TEXT_NO_ADMIN);
  return c->admin;
}

// Goes on from the last id instead of taking the lowest free one, so that an id isn't given again
// soon after its player has left. After 4095 comes 1, since 0 stands for no player. Gives 0 when
// all ids are taken.
u32 c_GNT_srvmain::NewPlayerId() {
  for (u32 tries = 0; tries < MAX_PLAYER_ID; tries++) {
    const u32 id = next_player_id;
    next_player_id = id < MAX_PLAYER_ID ? id + 1 : 1;
    if (!FindSrvPlayer(id)) return id;
  }
  return 0;
}

// As the other machines show him: with the id by which commands name him.
void c_GNT_srvmain::TellApart(s_GNT_SrvClient* client) {
  // The client must have a player already. Among equal names the one with the lowest id stays
  // plain: of two clients called Ann with players 12 and 15, the second gets " (15)".
  const u32 id = client->players.front()->id;
  const auto is_earlier = [&](const auto& other) {
    return other->name == client->name && !other->players.empty() && other->players.front()->id < id;
  };
  client->mark = std::ranges::any_of(clients, is_earlier) ? FMT_Text(" (%d)", id) : "";
}

s_GNT_SrvPlayer* c_GNT_srvmain::AddSrvPlayer(s_GNT_SrvClient* client, const s_GNT_PlayerInfo* info) {
  const bool first = client->players.empty();
  // The newest record goes in front, where TellApart looks for it. The list holds pointers, so
  // records that others point to don't move in memory.
  client->players.insert(client->players.begin(), std::make_unique<s_GNT_SrvPlayer>());
  s_GNT_SrvPlayer* const player = client->players.front().get();
  // Without info the record stays as it was made, with id 0, and Init doesn't run.
  if (!info) return player;
  player->Init(*info, client);
  if (first && GNT_game.IsMultiplayer()) {
    TellApart(client);
    NotePresence(*client);
  }
  return player;
}

// Whoever comes and goes all the time is in the news now and then only, and at last with what holds. New identities
// from one address count as one person.
void c_GNT_srvmain::NotePresence(const s_GNT_SrvClient& client) {
  if (client.local && GNT_game.dedicated) return;  // it only brings the scene's soldiers
  s_GNT_Deeds& person = GetDeeds(client);
  auto& presence = person.presence;
  if (presence.name.empty()) {
    // Here told has to be true: the others know him from the map before, and TellPresence sends
    // LEAVE only where told and here differ.
    presence.told = client.players.empty() && client.former[0];  // he leaves before he was on this map
    u32 port = 0;
    GetClientAddress(&client, &presence.address, &port);
    // A new record takes over the longest pause among absent people from the same address, so
    // coming back under a new identity doesn't bring earlier news.
    for (const s_GNT_Deeds& other : deeds)
      if (!other.presence.here && other.presence.address == presence.address)
        presence.pause = std::max(presence.pause, other.presence.pause);
  }
  presence.name = client.name + client.mark;
  // Clients that share an identity share one record, so the person is here as long as one of them
  // has a player.
  presence.here = std::ranges::any_of(
      clients, [&](const auto& other) { return !other->players.empty() && &GetDeeds(*other) == &person; });
  TellPresence(0);
}

void c_GNT_srvmain::TellPresence(float dt) {
  constexpr float PAUSE = 10;
  for (s_GNT_Deeds& person : deeds) {
    auto& presence = person.presence;
    presence.pause = std::max(presence.pause - dt, 0.0f);
    // Compares what holds now with what was told last. Whoever joins at 0 seconds, leaves at 3 and
    // is back at 6 causes no more news; if he stays away, LEAVE goes out at 10.
    if (presence.here == presence.told || presence.pause > 0) continue;
    presence.told = presence.here;
    presence.pause = PAUSE;
    Send(s_GNT_To::All(), SRV_CLN_COMMAND,
         s_MSG_Command{.kind = presence.here ? s_MSG_Command::JOIN : s_MSG_Command::LEAVE, .name = presence.name});
  }
}

void c_GNT_srvmain::RemoveSrvPlayer(s_GNT_SrvClient* client, s_GNT_SrvPlayer* player, bool announce) {
  // A copy, because the record is destroyed at the end of this method.
  const u32 id = player->id;
  if (announce && player->info.IsHuman() && GNT_game.IsMpServer()) {
    LeaveFight(player);
    s_GNT_Deeds& person = GetDeeds(*client);
    // Kept for the person, not the connection: Init gives it to his next player, so leaving and
    // coming back doesn't wipe score or death.
    person.score = player->score;
    person.score.changes = GNT_SCORE_ALL;  // his next player tells them anew
    person.has_died = player->has_died && !player->next_life;
  }
  if (player->info.IsHuman()) {
    player->ReportEndStats();
    owner->stats->RemovePlayer(id);
  }
  // Cameras that follow him are reset, as his id will belong to nobody and later to someone else.
  for (const auto& c : clients)
    if (c->camera.mode == GNT_CAM_FOLLOW && c->camera.player == id) c->camera = {};
  if (announce) {
    Send(s_GNT_To::All(), SRV_RELEASEPLAYER, s_MSG_Player{static_cast<u16>(id)});
    GM_MP_main.mode_script._Call_PlayerRemoved(id);
  }
  // The latest id goes in front and the oldest falls out: 7, 5 become 9, 7, 5 when player 9 goes.
  // _ProcessMsg thereby tells late messages for him from wrong ones.
  std::shift_right(client->former.begin(), client->former.end(), 1);
  client->former[0] = id;
  // Release needs the record and the client whole, so it runs before the erase, which frees the
  // player; the caller's pointer is dead after that.
  player->Release(client);
  std::erase_if(client->players, [&](const auto& p) { return p.get() == player; });
}

s_GNT_Deeds& c_GNT_srvmain::GetDeeds(const s_GNT_SrvClient& client) {
  const auto known = std::ranges::find_if(deeds, [&](const s_GNT_Deeds& d) {
    // With a valid identity the person is found again under another client id; without one, the
    // record holds for this client id only. If there is none yet, it is made here, so callers get
    // a record in any case.
    return client.identity.valid ? d.identity.valid && d.identity.IsEqual(client.identity) : d.client == client.id;
  });
  if (known != deeds.end()) return *known;
  s_GNT_Deeds& first = deeds.emplace_back();
  first.identity = client.identity;
  if (!client.identity.valid) first.client = client.id;
  return first;
}

u32 c_GNT_srvmain::CountSidePlayers(u32 side, const s_GNT_SrvPlayer* without) {
  u32 count = 0;
  ForEachPlayer([&](s_GNT_SrvClient*, s_GNT_SrvPlayer* p) {
    count += p != without && p->info.side == side && p->info.IsHuman();
  });
  return count;
}

u32 c_GNT_srvmain::CountClassPlayers(u32 side, u32 class_index, const s_GNT_SrvPlayer* without) {
  u32 count = 0;
  ForEachPlayer([&](s_GNT_SrvClient*, s_GNT_SrvPlayer* p) {
    count += p != without && p->info.side == side && p->info.class_index == class_index && p->info.IsHuman();
  });
  return count;
}

bool c_GNT_srvmain::FindClassWithRoom(u32 side, u32* class_index, const s_GNT_SrvPlayer* player) {
  // Takes the first class in the list that is of this side, open to his rank and not full, leaving
  // himself out of the count. GetClass ends the loop with null. If none fits, *class_index keeps
  // its value.
  for (u32 i = 0; const s_GM_MP_Class* const c = GM_MP_classes.GetClass(i); i++) {
    if (c->side != side || !player->score.HasRankFor(i) || CountClassPlayers(side, i, player) >= c->limit) continue;
    *class_index = i;
    return true;
  }
  return false;
}

float c_GNT_srvmain::GetNearestPlayerDistance(const c_Vector3& point, u32 except) {
  // FLT_MAX is also the answer when nobody counts. Someone in a coma still counts, the dead don't.
  float nearest = FLT_MAX;
  ForEachPlayer([&](s_GNT_SrvClient*, s_GNT_SrvPlayer* p) {
    const c_GM_player* const character = p->IsInPlay() && p->id != except ? FindCharacter(p->id) : nullptr;
    if (character && character->GetPhase() != e_GM_pl_phase::dead)
      nearest = std::min(nearest, character->GetPos().Dist(point));
  });
  return nearest;
}

// Whose side has the group now may have been sent there before: he stays.
void c_GNT_srvmain::RenameRespawnGroup(u32 from, u32 to) {
  const s_GM_MP_RespGroup* const group = GM_MP_resp_groups.Find(from);
  ForEachPlayer([&](s_GNT_SrvClient*, s_GNT_SrvPlayer* p) {
    if (p->respawn_group == from && !(group && group->side == p->info.side)) p->respawn_group = to;
  });
}

// At once, or the mode would be asked to bring them in again.
void c_GNT_srvmain::RemovePeopleOfEndedScripts() {
  const std::vector<c_GNT_player*> present = owner->client->players;  // the mode hears of each, and may remove others
  for (c_GNT_player* const each : present) {
    if (!each->maker.HasEnded()) continue;
    s_GNT_SrvClient* client = nullptr;
    s_GNT_SrvPlayer* const record = FindSrvPlayer(each->id, &client);
    owner->client->RemovePlayer(each, true);
    if (record) RemoveSrvPlayer(client, record, true);
  }
}

void c_GNT_srvmain::AskForRespawns() {
  // Those who are away at the moment are freed as well, or Init would bring them back as dead.
  for (s_GNT_Deeds& person : deeds) person.has_died = false;
  ForEachPlayer([](s_GNT_SrvClient*, s_GNT_SrvPlayer* p) {
    p->has_died = p->has_left = false;
    // Comes before the test of the side, since the balance may change it.
    p->AutobalanceBeforeEntry();
    if (!p->IsInPlay() && p->info.side != GNT_SIDE_NONE) GM_MP_main.mode_script._Call_PlReadyToRespawn(p->id, 1);
  });
}

void c_GNT_srvmain::BeginNextLives() {
  ForEachPlayer([](s_GNT_SrvClient* client, s_GNT_SrvPlayer* p) {
    // Has to be cleared first, or Respawn would put the waiting entry back into next_life, and so
    // on in each frame.
    p->has_just_entered = false;
    if (p->next_life) p->BeginNextLife(client);
  });
}

void c_GNT_srvmain::DerespawnAllPlayers() {
  ForEachPlayer([this](s_GNT_SrvClient*, s_GNT_SrvPlayer* p) {
    if (p->state != GNT_PL_IN_PLAY) return;
    const c_GM_player* const character = FindCharacter(p->id);
    if (character && character->GetPhase() == e_GM_pl_phase::coma) p->AddDeaths(1);  // nobody can save him any more
    // The mode hears of it while he is still in play; Derespawn follows.
    GM_MP_main.mode_script._Call_PlReleased(p->id);
    p->Derespawn();
  });
}

void c_GNT_srvmain::ResetScores(u32 groups) {
  ForEachPlayer([&](s_GNT_SrvClient*, s_GNT_SrvPlayer* p) { p->score.Reset(groups); });
  for (s_GNT_Deeds& person : deeds) {
    // The kept scores are reset too, or whoever comes back would bring his old one along.
    person.score.Reset(groups);
    person.logins = 0;  // the statistics begin a game with the scores, and ask everybody anew
  }
}

// ---- what the server says to users ----

static const char* GetCause(u32 reason) {
  // The reason is the index, so the order of the texts has to follow the numbers of the kick
  // reasons. 6 and above give an empty text.
  constexpr const char* CAUSES[] = {"by an administrator", "by vote", "", "he was idle", "team kills", "high ping"};
  return reason < std::size(CAUSES) ? CAUSES[reason] : "";
}

constexpr float TIME_TO_LEAVE = 15;  // seconds until the server ends the connection of one who was told to go

void c_GNT_srvmain::SendKick(u32 client, u32 player, u32 reason) {
  // Everybody is told when the client has a player whom they know; with player 0 only the client
  // himself hears of it.
  Send(player ? s_GNT_To::All() : s_GNT_To::Client(client), SRV_CLN_COMMAND,
       s_MSG_Command{.kind = s_MSG_Command::KICK, .client = client, .player = player, .reason = reason});
  s_GNT_SrvClient* const c = FindClient(client);
  // A second kick sends its message again but neither extends the time nor writes another line to
  // the log.
  if (!c || c->kick_timer > 0) return;
  c->kick_timer = TIME_TO_LEAVE;
  GNT_LogEvent("thrown out: %s, %s", GNT_LogName(*c), GetCause(reason));
}

void c_GNT_srvmain::BanClient(u32 client, u32 player, u32 hours, u32 reason) {
  Send(player ? s_GNT_To::All() : s_GNT_To::Client(client), SRV_CLN_COMMAND,
       s_MSG_Command{.kind = s_MSG_Command::BAN, .client = client, .player = player, .hours = hours, .reason = reason});
  s_GNT_SrvClient* const c = FindClient(client);
  if (!c) return;
  // The list of bans is written only when Add has taken the entry.
  if (bans.Add(c, hours)) bans.Keep();
  constexpr u32 KICK_REASONS[] = {GNT_KICK_ADMIN, GNT_KICK_VOTING, GNT_KICK_VOTING, GNT_KICK_TEAMKILL};
  const std::string length = hours ? FMT_Text("%d hours", hours) : "ever";
  // Reasons of a ban have their own numbers, which the table turns into those of a kick: 3 becomes
  // GNT_KICK_TEAMKILL. The & 3 keeps the index within the four entries. 0 hours stands for a ban
  // without end.
  GNT_LogEvent("banned: %s for %s, %s", GNT_LogName(*c), length, GetCause(KICK_REASONS[reason & 3]));
  if (c->kick_timer <= 0) c->kick_timer = TIME_TO_LEAVE;
}

void c_GNT_srvmain::SendConsoleText(u32 client, const char* text) {
  if (!client) return CNS_AddTxt("%s", text);
  constexpr size_t LONGEST = 1000;
  s_MSG_ConsoleText line;
  // Copies at most 1000 bytes and adds no zero at the end; that has to be in the message from the
  // start.
  TXT_NarrowUtf8(text).copy(line.text, LONGEST);
  Send(s_GNT_To::Client(client), SRV_CONSOLE_TXT, line);
}

void c_GNT_srvmain::SendConsoleTextId(u32 client, u32 number) {
  // A client gets just the number of the text. For the server's own console it is looked up here,
  // and a number without a text prints nothing.
  if (client) return Send(s_GNT_To::Client(client), SRV_CONSOLE_TXTID, s_MSG_Short{static_cast<u16>(number)});
  if (const char* const text = GAM_CNS_GetText(number)) CNS_AddTxt("%s", text);
}

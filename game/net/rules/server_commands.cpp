// Console commands for those who run a multiplayer server. On a client they travel to the server and run there.
#include <algorithm>

#include "base/codepage.h"
#include "engine/core/profiler.h"
#include "engine/core/text_helpers.h"
#include "engine/core/utf8.h"
#include "game/core/game_flow.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"
#include "game/core/settings/text_table.h"
#include "game/core/spans.h"
#include "game/net/core/network_game.h"
#include "game/net/core/server_log.h"
#include "game/net/records/system.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/remote_console.h"
#include "game/net/rules/respawn_groups.h"
#include "game/net/rules/server_commands.h"
#include "game/net/rules/server_settings.h"
#include "game/net/rules/upload.h"
#include "game/net/rules/voting.h"
#include "game/net/trust/guesses.h"
#include "game/players/classes.h"
#include "game/players/who_plays.h"

namespace {

// Numbers handed to AnswerNumber, which looks up the wording. They have to agree with the entries
// of the text file.
enum e_Text : u32 {  // of the console's text file
  TEXT_IS_ADMIN = 1,
  TEXT_NO_ATTEMPTS = 2,
  TEXT_ACCEPTED = 3,
  TEXT_WRONG_PASSWORD = 4,
  TEXT_TYPED_ON_SERVER = 6,
  TEXT_NO_PLAYER = 8,
  TEXT_PROTECTED_PLAYER = 9,
  TEXT_NO_MAP = 25,
  TEXT_NO_MODE = 26,
};

// Wrong passwords are counted here by identity and address. A client's own login_attempts is
// filled from this at each login, so the count does not hang on one connection.
GM_OfGame<c_GNT_Guesses, GM_NotSaved<"of many players">> failed_logins;

// On a server the text goes to the connection that issued the command; anywhere else it is printed
// on the local console.
template <class... A>
void Answer(const s_CNS_exec* c, const char* format, const A&... args) {
  if (GNT_game.IsServer())
    GNT_main.server->SendConsoleText(c->client, FMT_Text(format, args...).c_str());
  else
    CNS_AddTxt(format, args...);
}
// Says nothing if the text file has no entry of that number. The arguments have to suit the
// placeholders of that entry.
template <class... A>
void AnswerNumber(const s_CNS_exec* c, u32 number, const A&... args) {
  if (const char* const format = GAM_CNS_GetText(number)) Answer(c, format, args...);
}

// A connection that cannot be found has no rights. A local one counts as administrator without
// logging in.
bool IsAdmin(u32 client) {
  if (!client) return true;  // the server's own console
  const s_GNT_SrvClient* const found = GNT_main.server->FindClient(client);
  return found && (found->admin || found->local);
}

// True: players vote on it, since the issuer may not decide alone.
bool StartVote(const s_CNS_exec* c, u32 kind, const void* data, size_t size) {
  // False tells the caller to carry the command out itself, which is why the commands below test
  // !StartVote before they act.
  if (IsAdmin(c->client)) return false;
  // A connection may have no main player; the vote is then started in the name of player 0.
  s_GNT_SrvPlayer* const player = GNT_main.server->FindClient(c->client)->GetMainPlayer();
  GM_MP_voting.Start(c->client, player ? player->id : 0, kind, data, static_cast<u32>(size));
  return true;
}

// The mode has to be played in teams and the classes have to offer two sides.
bool HasTeams() { return GNT_game.mp_props.team_game && GM_MP_classes.HasTwoTeams(); }

// ---- maps ----

void NextMap(const s_CNS_exec* c) {
  // The server test has to stand first, since StartVote reads GNT_main.server. An administrator
  // gets no vote and the change is requested at once.
  if (GNT_game.IsMpServer() && !StartVote(c, VOTE_NEXT_MAP, nullptr, 0))
    GM_flow->MpSrv_RequestMapChange(nullptr, nullptr);
}
void RestartMap(const s_CNS_exec* c) {
  if (GNT_game.IsMpServer() && !StartVote(c, VOTE_RESTART, nullptr, 0)) GM_flow->MpSrv_Restart(false);
}
// There is no vote here because the table gives this command to administrators only. A restart
// that returns false is reported to the issuer.
void RestartRound(const s_CNS_exec* c) {
  if (GNT_game.IsMpServer() && !GM_flow->MpSrv_Restart(true)) Answer(c, "No round follows here");
}

// As commands and as menus name them.
std::string ListModes(const s_GM_MP_Map& map) {
  std::string modes;
  for (const s_GM_MP_MapMode& mode : map.modes)
    modes += FMT_Text("%s%s (%s)", modes.empty() ? "" : ", ", GM_MP_GetName(mode.name),
                      GM_MP_GetName(TXT_ToUtf8(GM_MP_maps.GetModeTitle(mode.name))));
  return modes;
}

// A player's line arrives without accents.
bool IsMeant(const std::string& name, const char* typed) {
  // Both texts lose their accents before they are compared, so a name with accents matches what
  // was typed without them.
  const auto plain = [](const std::string& text) { return TXT_Plain(TXT_NarrowUtf8(text)); };
  return COM_TXT_strings_same(plain(name).c_str(), plain(typed).c_str());
}

// Goes from strict to loose: the file, then the name in lower case, then a comparison without
// accents. A strict match thus wins over a map that merely looks alike, and among loose matches
// the first one counts.
s_GM_MP_Map* FindMeantMap(const char* typed) {
  if (s_GM_MP_Map* const map = GM_MP_maps.FindByFile(typed)) return map;
  if (s_GM_MP_Map* const map = GM_MP_maps.FindByName(TXT_Lower(typed).c_str())) return map;
  for (const auto& map : GM_MP_maps.maps)
    if (IsMeant(map->name, typed) || IsMeant(map->GetFile(), typed)) return map.get();
  return nullptr;
}

s_GM_MP_MapMode* FindMeantMode(s_GM_MP_Map* map, const char* typed) {
  if (s_GM_MP_MapMode* const mode = map->FindMode(typed)) return mode;
  for (s_GM_MP_MapMode& mode : map->modes)
    if (IsMeant(mode.name, typed)) return &mode;
  return nullptr;
}

void ChangeMap(const s_CNS_exec* c) {
  if (!GNT_game.IsMpServer()) return;
  const char *const typed_map = c->arg[0].s, *const typed_mode = c->arg[1].s;
  s_GM_MP_Map* const map = FindMeantMap(typed_map);
  if (!map) return AnswerNumber(c, TEXT_NO_MAP, typed_map);
  const s_GM_MP_MapMode* const mode = FindMeantMode(map, typed_mode);
  // The answer lists the modes this map does have, so the issuer can type one of them.
  if (!mode) return AnswerNumber(c, TEXT_NO_MODE, typed_mode, map->name, ListModes(*map));
  // The rotation knows a map by its own spelling.
  std::string data(1, static_cast<char>(map->name.size() + 2));  // where the mode's name begins
  // For map "abc" and mode "de" the bytes are 5, a, b, c, 0, d, e, 0, and the mode does begin at
  // index 5. Whatever reads the vote's data relies on this layout.
  data += map->name + '\0' + mode->name + '\0';
  if (!StartVote(c, VOTE_CHANGE_MAP, data.data(), data.size()))
    GM_flow->MpSrv_RequestMapChange(map->name.c_str(), mode->name.c_str());
}

void ListRotation(const s_CNS_exec* c) {
  const c_GM_MP_ServerSettings* const settings = GNT_main.server ? GNT_main.server->settings : nullptr;
  const auto describe = [](const std::string& map, const std::string& file, const std::string& mode) {
    return GM_MP_GetTypedName(map, file) + " - " + GM_MP_GetName(mode);
  };
  // The server and the settings are tested in the loop's condition, so without either the rotation
  // prints nothing and the function goes on.
  for (u32 i = 0; GNT_game.IsMpServer() && settings && i < settings->rotation.size(); i++) {
    const s_GM_MP_RotationEntry& entry = settings->rotation[i];
    Answer(c, "%d) %s", i, describe(entry.map_name, entry.GetFile(), entry.mode_name));
  }
  const s_GM_MP_Map* const map = GM_MP_running.GetMap();
  const s_GM_MP_MapMode* const mode = GM_MP_running.GetMode();
  if (GNT_game.IsMpServer() && mode) Answer(c, "Now: %s", describe(map->name, map->GetFile(), mode->name));
}

void ListMaps(const s_CNS_exec* c) {
  if (!GNT_game.IsMpServer()) return;
  Answer(c, "Maps on the server: %d", GM_MP_maps.GetCount());
  for (const auto& map : GM_MP_maps.maps) {
    std::string modes;
    for (const s_GM_MP_MapMode& mode : map->modes) modes += (modes.empty() ? "" : ", ") + GM_MP_GetName(mode.name);
    Answer(c, "%s - %s", GM_MP_GetTypedName(map->name, map->GetFile()), modes);
  }
}

// ---- players ----

// Only the server knows the players' addresses.
std::string GetAddress(u32 player) {
  // The text begins with a comma because it is hung onto a finished line. It is empty on a client
  // and when the player or his connection cannot be found.
  s_GNT_SrvClient* client = nullptr;
  u32 ip = 0, port = 0;
  const bool known = GNT_main.server && GNT_main.server->FindSrvPlayer(player, &client) &&
                     GNT_main.server->GetClientAddress(client, &ip, &port);
  return known ? ", " + GNT_AddressText(ip) : "";
}

void ListPlayers(const s_CNS_exec*) {
  constexpr u32 MOST = 128;
  c_GNT_player* players[MOST];
  if (!GNT_game.IsMultiplayer() || !GNT_game.IsRunning()) return;
  u32 count = GNT_players->GetSidePlayers(players, MOST, 0, GNT_ANY, GNT_ANY, nullptr);
  CNS_AddTxt("Players: %d", count);
  // Counts down, so the players are printed from the last to the first; with none the loop ends at
  // once.
  while (count--) {
    const c_GNT_player& p = *players[count];
    // A player who has not joined a side gets no side record, hence the check for null when the
    // line is built.
    const s_GM_MP_Side* const side = GM_MP_classes.FindSide(p.info.side);
    CNS_AddTxt("%s, id: %d, rank: %d, %s, score: %d, ping: %d%s", TXT_ToUtf8(p.GetNameW()), p.id, p.rank,
               side ? TXT_ToUtf8(side->GetName()) : "no side", p.score.score, p.ping, GetAddress(p.id));
  }
}

// Null, and the issuer is told, when nobody has that id or the player may not be sent away.
s_GNT_SrvPlayer* FindRemovable(const s_CNS_exec* c, s_GNT_SrvClient** client) {
  // Also fills in the client, which is read only after the player has been found.
  s_GNT_SrvPlayer* const player = GNT_main.server->FindSrvPlayer(c->arg[0].u, client);
  if (!player) {
    AnswerNumber(c, TEXT_NO_PLAYER, c->arg[0].i);
    return nullptr;
  }
  // Checked before any vote starts, so players cannot vote on sending away an administrator or the
  // local player.
  if (!(*client)->admin && !(*client)->local) return player;
  AnswerNumber(c, TEXT_PROTECTED_PLAYER, player->info.name, player->id);
  return nullptr;
}

void Kick(const s_CNS_exec* c) {
  s_GNT_SrvClient* client = nullptr;
  if (!GNT_game.IsMpServer() || !FindRemovable(c, &client)) return;
  // A vote takes its data as plain bytes, so the number needs a variable of its own to point to.
  // VOTE_KICK carries just this one.
  const u32 player = c->arg[0].u;
  if (!StartVote(c, VOTE_KICK, &player, sizeof player)) GNT_main.server->SendKick(client->id, player, GNT_KICK_ADMIN);
}

void Ban(const s_CNS_exec* c) {
  s_GNT_SrvClient* client = nullptr;
  if (!GNT_game.IsMpServer() || !FindRemovable(c, &client)) return;
  // The vote gets both numbers in this order, and the direct call below passes the same two on.
  const u32 data[] = {c->arg[0].u, c->arg[1].u};  // player, hours
  if (!StartVote(c, VOTE_BAN, data, sizeof data))
    GNT_main.server->BanClient(client->id, data[0], data[1], GNT_BAN_ADMIN);
}

// Refuses first whatever would make the move impossible, then sends a class request in the
// player's name and looks at whether it took effect. Each refusal is answered to the issuer.
void ChangeSide(const s_CNS_exec* c) {
  if (!GNT_game.IsMpServer()) return;
  const u32 id = c->arg[0].u, side = c->arg[1].u;
  if (!HasTeams()) return Answer(c, "Cannot swap players in non-team modes");
  if (side > 1) return Answer(c, "Incorrect side ID");
  s_GNT_SrvClient* client = nullptr;
  s_GNT_SrvPlayer* const player = GNT_main.server->FindSrvPlayer(id, &client);
  if (!player) return AnswerNumber(c, TEXT_NO_PLAYER, id);
  if (player->info.side == side) return Answer(c, "Player %d is already side %d", id, side);
  // Overwritten by FindClassWithRoom with a class of the new side that has room. The request needs
  // one, since a class belongs to its side.
  u32 class_index = 0;
  if (!GNT_main.server->HasSideRoom(side, player) || !GNT_main.server->FindClassWithRoom(side, &class_index, player))
    return Answer(c, "Side %d has no room for player %d", side, id);

  s_MSG_SideClassRequest request;
  request.side = static_cast<u8>(side);
  request.class_index = static_cast<u8>(class_index);
  // 0 if the side has no group. The number fits into 8 bits because Create refuses groups with an
  // id above 255.
  request.group = static_cast<u8>(GM_MP_resp_groups.GetDefaultForSide(side));
  request.player = static_cast<u16>(id);
  request.equipment = GM_MP_classes.GetClass(class_index)->GetSlotWeapons();
  // Goes through the same handler as a side and class request, here with 0 as the sender.
  GNT_main.server->Msg_SideClassChange(0, request);
  // The handler's outcome is read from the player: if his side has not changed, the request was
  // refused, and nobody is told of a move.
  if (player->info.side != side) return Answer(c, "Side %d has no room for player %d", side, id);
  GNT_SendToClients(s_GNT_To::All(), SRV_SYSTEM,
                    s_MSG_SrvSystem{.kind = s_MSG_SrvSystem::MOVED_BY_ADMIN, .player = id, .side = side});
  // Only the moved player's connection gets this one; the announcement before it goes to
  // everybody.
  GNT_SendToClients(s_GNT_To::Client(client->id), SRV_SYSTEM, s_MSG_SrvSystem{.kind = s_MSG_SrvSystem::CLOSE_LIMBO});
}

void ListClients(const s_CNS_exec*) {
  if (!GNT_game.IsMpServer()) return CNS_AddTxt("valid on server only");
  for (const auto& client : GNT_main.server->clients) {
    // Both stay 0 when the connection has no address to give, and the line is still printed.
    u32 ip = 0, port = 0;
    GNT_main.server->GetClientAddress(client.get(), &ip, &port);
    CNS_AddTxt("#%d %s %s %d", client->id, client->name, GNT_AddressText(ip), port);
  }
}

void LockSide(const s_CNS_exec* c) {
  if (!GNT_game.IsMpServer()) return;
  if (!HasTeams()) return Answer(c, "Cannot lock side in non-team modes");
  const u32 side = c->arg[0].u;
  // The help names 2, but every number above 1 unlocks, and it unlocks both sides.
  const bool unlocks = side > 1;
  // The test of unlocks comes first and keeps side within 0 and 1 before it is used as an index.
  if (!unlocks && GM_MP_classes.sides[side].locked) return Answer(c, "Side %d is already locked", side);
  if (unlocks && !GM_MP_classes.sides[0].locked && !GM_MP_classes.sides[1].locked)
    return Answer(c, "No side is locked - nothing to unlock");
  // The locked flags are not written here. The lock travels as a message addressed to All, where
  // the announcements of respawn groups use Others.
  const s_MSG_SrvSystem lock{.kind = s_MSG_SrvSystem::SIDE_LOCK, .side = unlocks ? s_MSG_SrvSystem::UNLOCK : side};
  GNT_SendToClients(s_GNT_To::All(), SRV_SYSTEM, lock);
}

// ---- lists ----

void ListBans(const s_CNS_exec* c) {
  if (GNT_game.IsMpServer()) GNT_main.server->bans.Print(c->client);
}
void ClearBans(const s_CNS_exec* c) {
  if (GNT_game.IsMpServer()) GNT_main.server->bans.ClearAll(c->client);
}
void ClearBan(const s_CNS_exec* c) {
  // The argument is a position in the list of bans, not a player's id.
  if (GNT_game.IsMpServer()) GNT_main.server->bans.RemoveAt(c->arg[0].u, c->client);
}

void ListMutators(const s_CNS_exec*) {
  if (!GNT_game.IsMultiplayer()) return;
  // A server reads its own settings, a client the ones it has received. Until a client has some,
  // nothing is printed.
  const c_GM_MP_ServerSettings* settings = GNT_main.server ? GNT_main.server->settings : nullptr;
  if (GNT_game.IsMpClient()) settings = GNT_main.client ? GNT_main.client->received_settings.get() : nullptr;
  if (settings) settings->PrintMutators();
}

void ListUploads(const s_CNS_exec*) {
  if (!GNT_game.IsMpServer()) return CNS_AddTxtSysTime("Valid on MP server only");
  u32 count = 0;
  for (const c_GNT_UploadManager& manager : GNT_uploads)
    for (const auto& transfer : manager.transfers) {
      CNS_AddTxt("%s", transfer->FormatStatus());
      count++;
    }
  CNS_AddTxt("Upload tasks: %d", count);
}

void ListRemoteLogins(const s_CNS_exec*) {
  if (!GNT_game.IsMpServer()) return CNS_AddTxt("Valid on MP server only");
  // The remote console exists only where it is switched on, so null means that it is off.
  if (!GNT_main.server->remote_console) return CNS_AddTxt("Remote console access is not enabled");
  // In each line v is the number of good logins, f that of failed ones and cf that of failures in
  // a row.
  for (const s_GNT_RemconLogin& l : GNT_main.server->remote_console->logins)
    CNS_AddTxt("ip: %s v:%d f:%d cf:%d", GNT_AddressText(l.party), l.good, l.failed, l.failed_in_row);
}

void Login(const s_CNS_exec* c) {
  if (GNT_game.IsMultiplayer()) GAM_CNS_AdminLogin(c->client, c->arg[0].s);
}

// Commands of the SERVER level are open to players, so those that would disturb the others ask
// StartVote first. ADMIN commands act without a vote. LOCAL ones ignore their issuer and print on
// the console of the machine they run on.
constexpr auto ADMIN = CNS_LEVEL_ADMIN, SERVER = CNS_LEVEL_SERVER, LOCAL = CNS_LEVEL_LOCAL;
// The letters give the arguments: t is a text, read from arg[].s, and n a number, read from
// arg[].u or arg[].i. A handler must not read more arguments than its row has letters. CNS_SECRET
// marks the row that takes a password.
constexpr s_GAM_Command COMMANDS[] = {
    {110, "mrot.next", SERVER, "", ":: goes to the next map", NextMap},
    {111, "mrot.restartmap", SERVER, "", ":: begins the map anew", RestartMap},
    {112, "mrot.restartround", ADMIN, "", ":: begins a new round", RestartRound},
    {119, "mrot.listavailable", SERVER, "", ":: the maps that are installed, with their modes", ListMaps},
    {118, "mrot.list", SERVER, "", ":: the maps in their order, and which one runs", ListRotation},
    {113, "mrot.changemap", SERVER, "tt", "MAP MODE :: goes to that map", ChangeMap},
    {120, "admin.start", SERVER, "t", "PASSWORD :: makes you an administrator", Login, CNS_SECRET},
    {203, "remcon.joinlist", LOCAL, "", ":: who has tried to log in from afar", ListRemoteLogins},
    {136, "cln.list", LOCAL, "", ":: connections with their addresses", ListClients},
    {130, "pl.list", LOCAL, "", ":: players with id, rank, side, score, ping and address", ListPlayers},
    {131, "pl.kick", SERVER, "n", "ID :: throws a player out", Kick},
    {132, "pl.ban", SERVER, "nn", "ID HOURS :: and keeps him out; 0 hours: for ever", Ban},
    {134, "pl.changeside", ADMIN, "nn", "ID SIDE :: moves a player to side 0 or 1", ChangeSide},
    {139, "side.lock", ADMIN, "n", "SIDE :: nobody can join side 0 or 1; 2 unlocks", LockSide},
    {140, "ban.list", ADMIN, "", ":: who is banned, and for how long", ListBans},
    {141, "ban.clearall", ADMIN, "", ":: lets all of them in again", ClearBans},
    {142, "ban.clear", ADMIN, "n", "NUMBER :: lets that one of the list in again", ClearBan},
    {143, "mut.list", LOCAL, "", ":: rules that are switched on", ListMutators},
    {145, "upld.list", LOCAL, "", ":: maps on their way to players", ListUploads},
};

}  // namespace

const std::span<const s_GAM_Command> GAM_server_commands = COMMANDS;

// Gives the connection administrator's rights if the password matches. The tests run from cheap
// refusals to the comparison, and a refusal before the comparison does not count as a failed
// attempt.
void GAM_CNS_AdminLogin(u32 client_id, const char* password) {
  s_CNS_exec issuer;
  constexpr u32 ATTEMPTS = 3;
  issuer.client = client_id;
  // Client 0 is the server's own console, which IsAdmin accepts without any login.
  if (!client_id) return AnswerNumber(&issuer, TEXT_TYPED_ON_SERVER);
  s_GNT_SrvClient* const client = GNT_main.server ? GNT_main.server->FindClient(client_id) : nullptr;
  if (!client) return;
  u32 ip = 0, port = 0;
  GNT_main.server->GetClientAddress(client, &ip, &port);
  const std::string identity = client->identity.text, address = GNT_AddressText(ip);
  // Taken from the shared count each time, so a connection cannot start with fresh attempts of its
  // own.
  client->login_attempts = failed_logins.GetLeft(identity, address, ATTEMPTS);
  if (client->admin) return GNT_main.server->SendConsoleTextId(client_id, TEXT_IS_ADMIN);
  if (!client->login_attempts) return GNT_main.server->SendConsoleTextId(client_id, TEXT_NO_ATTEMPTS);

  // The password in the settings is stripped of accents as well, since a typed line arrives
  // without them.
  const std::string wanted = TXT_Plain(std::string(OPT_GetText("srv.adminpassword")));
  // Without a password in the settings nobody can log in this way. The attempt is neither counted
  // nor answered.
  if (wanted.empty()) return;
  if (wanted != password) {
    failed_logins.OnWrong(identity, address);
    // Keeps the number for the answer in step with the count just noted: with 3 left, one wrong
    // password leaves 2, and that is what the player reads.
    client->login_attempts--;
    GNT_LogEvent("wrong administrator's password: %s", GNT_LogName(*client));
    return AnswerNumber(&issuer, TEXT_WRONG_PASSWORD, client->login_attempts);
  }
  failed_logins.OnRight(identity);
  // From here on IsAdmin holds for this connection, so its commands run without a vote.
  client->admin = true;
  GNT_LogEvent("administrator: %s", GNT_LogName(*client));
  g_OPT_MpSettings.SendSecretsToClient(client_id);
  AnswerNumber(&issuer, TEXT_ACCEPTED);
  GNT_SendToClients(s_GNT_To::Client(client_id), SRV_BECAME_ADMIN);
}

// ---- pings ----

struct s_Pings {
  i64 server = 0, clients = 0;  // when one went out, 0 = none waits
  std::vector<u32> to_answer;   // clients
};
static GM_OfGame<s_Pings, GM_NotSaved<"of many players">> asked;

// Time since a stored timer value, turned from seconds into whole milliseconds.
static int Milliseconds(i64 since) { return static_cast<int>(COM_TIMER_Convert(COM_TIMER_Get() - since) * 1000); }

void GAM_CNS_PingServer(const s_CNS_exec*) {
  if (!GNT_game.IsMultiplayer() || !GNT_game.IsRunning()) return;
  // A second request would overwrite the start time, and the first answer would then show too
  // short a time.
  if (asked.server) return CNS_AddTxt("Ping request already sent, waiting for answer");
  GNT_SendToServer(CLN_PING);
  asked.server = COM_TIMER_Get();
}

void GAM_CNS_PingClients(const s_CNS_exec*) {
  if (!GNT_game.IsMultiplayer()) return;
  if (!GNT_game.IsServer()) return CNS_AddTxt("Valid on server only");
  GNT_SendToClients(s_GNT_To::All(), SRV_PING);
  // Starting again replaces the time and the list, so clients that had not answered are simply
  // asked anew.
  asked.clients = COM_TIMER_Get();
  asked.to_answer.clear();
  // Only connections present now are noted; an answer from one that joins later is ignored.
  for (const auto& client : GNT_main.server->clients) asked.to_answer.push_back(client->id);
}

// Shown in place of a ping when the connection has no statistics to give.
constexpr u32 UNKNOWN_PING = 6666;

void GAM_CNS_OnServerPingAnswer() {
  // Ignores an answer that nobody is waiting for, as the stored time would be 0.
  if (!asked.server || !GNT_game.IsRunning()) return;
  s_NET_Stats s;
  const u32 ping = GNT_main.client->GetServerQos(&s) ? s.ping_ms : UNKNOWN_PING;
  // The first figure comes from the connection's statistics. The second is the whole way from the
  // request to this line, including the time both programs took to handle it.
  CNS_AddTxt("Ping: %dms, rp: %dms", ping, Milliseconds(asked.server));
  // Lets the next request through.
  asked.server = 0;
}

void GAM_CNS_OnClientPingAnswer(u32 client) {
  // Erasing doubles as the test: it removes nothing for a client that was not asked or has already
  // answered, so each one is printed once per question.
  if (!GNT_game.IsServer() || !std::erase(asked.to_answer, client)) return;
  s_NET_Stats s;
  const u32 ping = GNT_main.server->GetClientQos(client, &s) ? s.ping_ms : UNKNOWN_PING;
  // Looked up only for the name, and the line is printed even if the connection is no longer
  // found.
  const s_GNT_SrvClient* const found = GNT_main.server->FindClient(client);
  CNS_AddTxt("Ping (%s - %d): %dms, rp: %dms", found ? found->name : "not found", client, ping,
             Milliseconds(asked.clients));
}

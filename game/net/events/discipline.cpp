// Chat, kills of friends and what follows them, idle clients, bans.
#include <algorithm>
#include <utility>

#include "engine/console/console.h"
#include "engine/core/log.h"
#include "game/characters/player.h"
#include "game/core/settings/known_settings.h"
#include "game/discovery/online/statistics.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_game.h"
#include "game/net/core/server_log.h"
#include "game/net/records/system.h"
#include "game/net/rules/chat_line.h"
#include "game/net/trust/texts.h"
#include "game/players/who_plays.h"
#include "game/weapons/vehicles/vehicle.h"

// ---- chat ----

void c_GNT_srvmain::Msg_Chat(u32 client, const s_MSG_Chat& m) {
  const s_GNT_SrvClient* const sender = FindClient(client);
  s_MSG_Chat line = m;
  GNT_CleanText(line.text);
  // Overwrites what the client says of itself: the server's own record decides.
  line.admin = sender->admin || sender->local;
  // Only a sender who counts as an administrator may speak without a player. Such a line has no
  // side, so it goes to all.
  if (!line.player && !line.admin) return;
  if (!line.player) line.team = 0;
  GNT_CheckPlayer(line.player);  // the line is logged all the same; no client will show it
  const s_GNT_SrvPlayer* const speaker = FindSrvPlayer(line.player);
  // An administrator's line to all counts as spoken by somebody alive, whom everyone hears. His
  // team lines follow the state of his player.
  u32 state = line.admin && !line.team ? GNT_CHAT_ALIVE : GetChatState(line.player);
  if (state == GNT_CHAT_SPECTATOR && OPT_IsOn("srv.chatspectator")) state = GNT_CHAT_ALIVE;
  if (state == GNT_CHAT_DEAD && OPT_IsOn("srv.chatdead")) state = GNT_CHAT_ALIVE;
  const std::string name = speaker ? GNT_LogName(line.player) : line.player ? "__nopl__" : "DedSrvUser";
  const char* const mark = line.admin ? " admin" : "";
  COM_AddToLogFile("dev\\logs\\chatlog_srv.txt", "%s[t:%d]%s : %s", name, line.team, mark, line.text);
  GNT_LogEvent("chat: %s%s%s: %s", name, mark, line.team ? " to his side" : "", line.text);
  if (GAM_chat_to_console) CNS_AddTxt("%s%s : %s", name, mark, line.text);
  for (const auto& c : clients) {
    const s_GNT_SrvPlayer* const hearer = c->GetMainPlayer();
    // The sender's client has shown the line itself in SendChat.
    if (c->id == client || !hearer) continue;
    const u32 hears = GetChatState(hearer->id);
    // Spectators are heard by spectators only, the dead by the dead and by spectators, the living
    // by all three.
    if (state == GNT_CHAT_SPECTATOR && hears != GNT_CHAT_SPECTATOR) continue;
    if (state == GNT_CHAT_DEAD && hears == GNT_CHAT_ALIVE) continue;
    if (line.team && (!speaker || speaker->info.side != hearer->info.side)) continue;
    Send(s_GNT_To::Client(c->id), SRV_CHAT, line);
  }
}

void c_GNT_srvmain::Msg_ConsoleCmd(u32 client, const s_MSG_ConsoleCmd& m) {
  const s_GNT_SrvClient* const sender = FindClient(client);
  // Asking for rights without having them ends the command; without that flag it goes on, together
  // with the number of the client.
  if (m.admin && !IsClientAdmin(client)) return;
  std::string line = m.text;
  GNT_CleanText(&line);
  CNS_AddCmdTxt(line.c_str(), client, FMT_Text("[%s]=> ", sender->name).c_str());
}

// ---- friends hurt and killed ----

void s_GNT_SrvPlayer::AddTeamDamage(float amount, float cap) {
  constexpr float LIMIT = 2;
  s_GNT_SrvClient* const client = GNT_main.server->FindClientOfPlayer(id);
  if (!client || client->IsThrownOut()) return;
  // A reference into the client's record, so every change below stays there.
  float& team_damage = GNT_main.server->GetDeeds(*client).team_damage;
  // Each hit takes off at most cap, and the credit ends at -1: from 0.5, an amount of -3 with a
  // cap of 1 leads to -0.5, and a second one to -1.
  if (amount < 0) {  // an enemy: pays for friends hurt before
    team_damage = std::max(team_damage + std::max(amount, -cap), -1.f);
    return;
  }
  // The extra hundredth lifts the sum over whole numbers: three full hits with a cap of 1 make
  // 3.03, which reaches a limit of 3.
  team_damage += std::min(amount, cap) * 1.01f;
  const i32 kick = OPT_GetInt("srv.kickteamkill"), ban = OPT_GetInt("srv.banteamkill");
  // A setting of 0 or less switches this off. The sum must also pass LIMIT: with the setting at 1
  // the first full hit, 1.01, has no effect, and the second, 2.02, has.
  if (team_damage <= LIMIT || kick <= 0 || team_damage < static_cast<float>(kick)) return;
  const s_GNT_SrvPlayer* const human = client->GetMainPlayer();
  const u32 player = human ? human->id : 0;
  // The kick setting decides when, the ban setting whether it becomes a ban.
  if (ban > 0)
    GNT_main.server->BanClient(client->id, player, static_cast<u32>(ban), GNT_BAN_TEAMKILL);
  else
    GNT_main.server->SendKick(client->id, player, GNT_KICK_TEAMKILL);
  team_damage = 0;  // he may come back
}

void s_GNT_SrvPlayer::StatTeamKill(u32 count) {
  GNT_main.stats->QueuePlayerStat(id, "teamkills", static_cast<i32>(count), false);
}
void s_GNT_SrvPlayer::StatForgivenTeamKill(u32 count) {
  GNT_main.stats->QueuePlayerStat(id, "forgiveteamkills", static_cast<i32>(count), false);
}

void c_GNT_srvmain::Forgive(u32 killer, u32 victim) {
  if (const s_GNT_SrvClient* const killers = FindClientOfPlayer(killer))
    Send(s_GNT_To::Client(killers->id), SRV_SYSTEM,
         s_MSG_SrvSystem{.kind = s_MSG_SrvSystem::FORGIVEN, .player = victim});
}

// Whoever has taken a new player since then answers with that one.
static u32 GetPresentPlayer(u32 player) {
  // A client that had this player but has none now is passed over, and in the end the number comes
  // back unchanged.
  for (const auto& client : GNT_main.server->clients)
    if (const s_GNT_SrvPlayer* const main = client->HadPlayer(player) ? client->GetMainPlayer() : nullptr)
      return main->id;
  return player;
}

void c_GNT_srvmain::Punish(u32 killer, u32 victim) {
  killer = GetPresentPlayer(killer);
  // The damage is well above full health: 303 for somebody with 100. Without a character there is
  // nobody to kill, but the message below still goes to all.
  if (c_GM_player* const character = FindCharacter(killer))
    character->Kill(nullptr, 0, (character->health.Full() + 1) * 3);
  Send(s_GNT_To::All(), SRV_SYSTEM,
       s_MSG_SrvSystem{.kind = s_MSG_SrvSystem::PUNISHED, .player = victim, .killer = killer});
}

void c_GNT_srvmain::Msg_System(u32 client, const s_MSG_ClnSystem& m) {
  s_GNT_SrvClient* const sender = FindClient(client);
  if (m.kind == m.NO_PROFILE) return;
  if (m.kind == m.LOGIN) return OnStatsLogin(sender, m);
  if (m.kind == m.IDLE) {
    const s_GNT_SrvPlayer* const player = sender->GetMainPlayer();
    // The client itself reports that it is idle; its minutes are used just for the console line.
    SendKick(client, player ? player->id : 0, GNT_KICK_IDLE);
    return CNS_AddTxt("Client [%s] kicked for being idle (%d/%d)", sender->name, m.minutes, OPT_GetInt("srv.kickidle"));
  }
  // Only the victim may punish or forgive, and only the one who did it.
  if (sender->punish_window <= 0 || m.killer != sender->team_killer || m.victim != sender->team_killed)
    return GNT_DropMessage();
  // Closed before the answer is carried out, so each team kill can be answered once: a second
  // message fails the test above.
  sender->punish_window = 0;
  if (m.kind == m.FORGIVE)
    Forgive(m.killer, m.victim);
  else
    Punish(m.killer, m.victim);
}

// ---- how far players move, for the statistics ----

static const char* GetMovementKey(const s_GNT_Replication& r, const c_GNT_player* player) {
  const s_GNT_PlayerSnapshot& s = r.state;
  const c_GM_player* const character = player ? player->character : nullptr;
  if (s.mode == PL_MODE_SEAT) {
    const s_GM_veh_seat* const seat = character ? character->link.GetSeat() : nullptr;
    return seat && seat->kind == SEAT_DRIVER ? "movvehdriver" : "movvehpassenger";
  }
  // A player with a remote state has his own flag for running; for others the gait of the
  // character decides, from above one half.
  const bool sprints =
      player && player->remote ? player->remote->running : character && character->gait.sprinting > 0.5f;
  if (s.mode == PL_MODE_PRONE) return sprints ? "movpronesprint" : "movprone";
  // Aiming goes before sprinting. Prone knows no aiming, and any stance but PL_STAND counts as
  // crouching.
  if (s.stance == PL_STAND) return s.aim > 0.5f ? "movstandaim" : sprints ? "movstandsprint" : "movstand";
  return s.aim > 0.5f ? "movcrouchaim" : sprints ? "movcrouchsprint" : "movcrouch";
}

void s_GNT_Replication::SampleMovement(float elapsed) {
  constexpr float ON_FOOT = 7, IN_VEHICLE = 40;  // fastest, m/s
  if (!player->info.IsHuman()) return;
  const c_GNT_player* const p = GNT_players->FindPlayer(player->id);
  c_Vector3 now = state.position;
  if (state.mode == PL_MODE_SEAT) {
    const s_GM_veh_seat* const seat = p && p->character ? p->character->link.GetSeat() : nullptr;
    if (!seat) return;
    seat->GetEyePos(&now);
  } else if (state.mode != PL_MODE_FOOT && state.mode != PL_MODE_PRONE) {
    return;
  }
  // The new position is stored before the tests below, so what they leave out isn't made up for by
  // the next sample.
  const c_Vector3 before = std::exchange(sampled_position, now);
  // A change of mode only sets a new starting point: the seat's eye position and the snapshot's
  // can't be compared.
  if (std::exchange(sampled_mode, state.mode) != state.mode) return;
  // A leap, such as to a new place on the map, counts no more than the fastest movement: in half a
  // second 3.5 m on foot or 20 m in a vehicle.
  const float most = (state.mode == PL_MODE_SEAT ? IN_VEHICLE : ON_FOOT) * elapsed;
  const float way = std::min(now.DistXY(before), most);
  // Leaves out ways of up to 1 cm. What remains is counted in whole centimetres, so 1.239 m gives
  // 123.
  if (way * way <= 0.0001f) return;
  GNT_main.stats->QueuePlayerStat(player->id, GetMovementKey(*this, p), static_cast<i32>(way * 100), true);
}

// What the server decides about players by itself and then tells: creation, damage, deaths, locks of controls.
#include <algorithm>
#include <utility>

#include "engine/console/console.h"
#include "engine/core/messages.h"
#include "game/characters/damage/hit.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/discovery/online/statistics.h"
#include "game/level/level.h"
#include "game/level/messages.h"
#include "game/level/physics/glass.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_game.h"
#include "game/net/core/server_log.h"
#include "game/net/records/system.h"
#include "game/net/rules/rules.h"
#include "game/net/rules/server_commands.h"
#include "game/net/rules/upload.h"
#include "game/net/trust/texts.h"
#include "game/players/messages.h"

// ---- players come and go ----

// A name that was changed in the options counts from the next map. On one map the log knows everybody by one name.
static void TakeName(s_GNT_SrvClient* client, const s_GNT_PlayerInfo& info) {
  if (info.control != e_GM_pl_control::local_human || !std::exchange(client->may_rename, false)) return;
  char name[sizeof s_GNT_JoinRequest::name];
  FMT_8(name, sizeof name, "%s", info.name);
  GNT_CleanName(name);
  if (!*name || client->name == name) return;
  GNT_LogEvent("renamed: %s is now %s", GNT_LogName(*client), name);
  client->name = name;
}

// Another machine may only create its user, twice while his old player goes. The server's classes say what he can do.
static bool MayCreate(const s_GNT_SrvClient& client, s_GNT_PlayerInfo* info) {
  constexpr size_t MOST = 2;
  if (client.local) return true;
  s_GNT_PlayerInfo user;
  user.control = info->control;
  user.side = info->side;
  user.flags = info->flags & (GNT_INFO_COMA | GNT_INFO_WEIGHT);
  user.name = client.name;  // the one that the log has
  std::ranges::copy(info->appearance, user.appearance);
  user.stamina = user.sprint_cost = user.speed = 0;
  const bool known = std::ranges::all_of(info->weapons, GNT_CheckWeapon);
  *info = user;
  return known && user.control == e_GM_pl_control::local_human && client.players.size() < MOST &&
         user.side == GNT_SIDE_NONE;  // he asks for a side and class later
}

void s_MSG_NewPlayer::Refuse(u32 client) const {
  GNT_main.server->Send(s_GNT_To::Client(client), SRV_CREATEPLAYER_IDANSWER,
                        s_MSG_IdAnswer{static_cast<u16>(local_id), 0});
}

void c_GNT_srvmain::_CreateSrvPlayer(u32 client, const s_MSG_NewPlayer& m) {
  s_GNT_SrvClient* const sender = FindClient(client);
  // He asks after each map that he has loaded: this one is gone if another answer is to come.
  if (!sender->local && (!sender->knows_map || sender->allowance.IsAwaited(CLN_CREATEPLAYER))) return;
  // This machine's own wishes wait until the level runs: some are of one that has ended before.
  const auto is_wanted = [&](const c_GNT_player* player) { return player->local_id == m.local_id; };
  if (sender->local && std::ranges::none_of(owner->client->players, is_wanted)) return;
  if (MayHaveFormerSelf(*sender)) return void(sender->wish = m);
  s_GNT_PlayerInfo info = m.info;
  TakeName(sender, info);
  s_GNT_SrvPlayer* player = MayCreate(*sender, &info) && info.MakeRemote() ? AddSrvPlayer(sender, &info) : nullptr;
  if (player && !player->id) {
    sender->players.erase(sender->players.begin());
    player = nullptr;
  }
  if (!GNT_Named(player)) return m.Refuse(client);
  GM_MP_main.mode_script._Call_PlayerCreated(player->id);
  if (GNT_game.IsMpServer() && player->info.IsHuman()) owner->stats->AddPlayer(player->id, info.name.c_str(), sender);
  Send(s_GNT_To::Client(client), SRV_CREATEPLAYER_IDANSWER,
       s_MSG_IdAnswer{static_cast<u16>(m.local_id), static_cast<u16>(player->id)});
  SendPlayer(s_GNT_To::All(), *player);
}

// The mode decides when and where people enter, and the server's own scripts where theirs do.
void c_GNT_srvmain::_Player_RespawnRequest(u32 sender, const s_MSG_Respawn& m) {
  s_GNT_SrvClient* client = nullptr;
  s_GNT_SrvPlayer* const player = GNT_Named(FindSrvPlayer(m.player, &client));
  if (!player) return COM_message("c_GNT_srvmain::_Player_RespawnRequest() err");
  if (!IsLocalClient(sender)) return GNT_DropMessage();
  player->Respawn(m.point, client);
}

void c_GNT_srvmain::_Player_DerespawnRequest(u32 sender, const s_MSG_Player& m) {
  s_GNT_SrvPlayer* const player = GNT_Named(FindSrvPlayer(m.player));
  if (!player) return COM_message("c_GNT_srvmain::_Player_DerespawnRequest() err");
  if (!IsLocalClient(sender)) return GNT_DropMessage();  // else nobody could be killed who is quick
  player->Derespawn();
}

void c_GNT_srvmain::Msg_ReleasePlayer(u32 client, const s_MSG_Player& m) {
  s_GNT_SrvClient* const sender = FindClient(client);
  if (s_GNT_SrvPlayer* const player = sender->FindPlayer(m.player)) RemoveSrvPlayer(sender, player, true);
}

// ---- damage ----

void c_GNT_srvmain::SendDamage(u32 player, float health, float damage, const s_GM_pl_hit* hit, bool was_alive,
                               bool phase_changed, bool excused, i32 score) {
  s_MSG_Damage brief{player, health};
  if (health <= 0 && was_alive) {  // one kill, however often he is hit in coma afterwards
    brief.killed = 1;
    brief.excused = excused;
    brief.score = score;
    brief.killer = hit->attacker ? hit->attacker->GetNetID() : 0;
    brief.weapon = hit->weapon;
    brief.part = hit->part;
    brief.zone = hit->zone;
    brief.push = hit->dir * hit->force;
  }
  c_Vector3 way(hit->dir.x, hit->dir.y, 0);
  way.Normalize();
  const auto steps = [](float share) { return static_cast<u8>((share + 1) * s_MSG_DamageExt::WAY_STEPS); };
  const s_MSG_DamageExt full{brief, damage, {steps(way.x), steps(way.y)}};
  const bool may_be_lost = hit->silent && !phase_changed;  // nothing would tell of a death again
  const s_GNT_SrvPlayer* const victim = FindSrvPlayer(player);
  for (const auto& client : clients) {
    const s_GNT_To to = s_GNT_To::Client(client->id);
    if (brief.killed && victim && victim->replication) victim->replication->SendComplete(client->id);  // where he falls
    if (IsWatchedBy(client.get(), player))
      Send(to, SRV_DAMAGEEXT, full);
    else
      Send(to, SRV_DAMAGE, brief, may_be_lost ? GNT_DELIVERY_UNRELIABLE : GNT_DELIVERY_ORDERED);
  }
}

static void Hurt(c_GM_player* character, c_GM_player* attacker, float damage, u32 kind) {
  s_GM_pl_hit hit;
  hit.attacker = attacker ? attacker : character;
  hit.damage = damage;
  character->ApplyDamage(&hit, kind);
}

void c_GNT_srvmain::Msg_CollisionDamage(u32, const s_MSG_CollisionDamage& m) {
  c_GM_player* const character = GNT_Named(FindCharacter(m.player));
  GNT_CheckPlayer(m.attacker);
  constexpr float LEAST = 0.001f;  // of his health: everybody hears of each wound
  if (!character || !(m.damage > LEAST * character->health.Full())) return;
  // An attacker whom the server has not seen run the victim over is not to blame: it was the victim's own doing.
  const s_GNT_SrvPlayer* const victim = FindSrvPlayer(m.player);
  const bool run_over = victim && victim->witness.CanBlame(m.attacker, m.damage, *character);
  Hurt(character, run_over ? FindCharacter(m.attacker) : nullptr, m.damage, PL_DAMAGE_IMPACT);
}

void c_GNT_srvmain::Msg_Drowning(u32, const s_MSG_Player& m) {
  c_GM_player* const character = GNT_Named(FindCharacter(m.player));
  if (character) Hurt(character, nullptr, character->health.Full() * 0.21f, PL_DAMAGE_IMPACT);
}

void c_GNT_srvmain::Msg_FallDeath(u32 client, const s_MSG_Player& m) { KillPlayer(client, m.player); }

void c_GNT_srvmain::KillPlayer(u32 client, u32 player) {
  constexpr float DAMAGE = 9999999;
  s_GNT_SrvClient* const c = FindClient(client);
  c_GM_player* const character = c && c->FindPlayer(player) ? FindCharacter(player) : nullptr;
  if (character) character->Kill(character, 0, DAMAGE);
}

void c_GNT_srvmain::Msg_ComaEnd(u32, const s_MSG_Player& m) {
  c_GM_player* const character = GNT_Named(FindCharacter(m.player));
  if (character && character->GetPhase() == e_GM_pl_phase::coma)
    character->Kill(nullptr, 0, character->health.Full() + 1);
}

void c_GNT_srvmain::SendControlLock(u32 player, u32 kind, float seconds) {
  if (const s_GNT_SrvClient* const client = FindClientOfPlayer(player))
    Send(s_GNT_To::Client(client->id), SRV_CTRLDISABLE, s_MSG_ControlLock{player, kind, seconds});
}

u32 c_GNT_srvmain::GetChatState(u32 player) {
  const s_GNT_SrvPlayer* const p = FindSrvPlayer(player);
  if (!p || p->info.side == GNT_SIDE_NONE) return GNT_CHAT_SPECTATOR;
  const c_GM_player* const character = FindCharacter(player);
  if (!p->IsInPlay() || !character || character->GetPhase() == e_GM_pl_phase::dead) return GNT_CHAT_DEAD;
  return GNT_CHAT_ALIVE;
}

// ---- what is to be seen ----

void c_GNT_srvmain::SendBloodSplash(u32 shooter, u32 player, const c_Vector3& position, const c_Vector3& direction) {
  c_Vector3 hips;
  const c_GM_player* const victim = FindCharacter(player);
  if (!victim || !victim->GetWorldHipsPos(&hips) || hips.DistXY(position) > 1) return;
  const s_GNT_SrvClient* const shooters = FindClientOfPlayer(shooter);
  for (const auto& client : clients) {
    c_Vector3 eye, view;
    if (client.get() == shooters || !GetCamera(client.get(), &eye, &view)) continue;
    if (eye.Dist(position) / (view.Dot(direction) + 2) < 5)
      Send(s_GNT_To::Client(client->id), SRV_BLOODSPLASH, s_MSG_BloodSplash{player, position, direction});
  }
}

void c_GNT_srvmain::SendGlassState(u32 client) {
  if (GM_level.destructibles)
    Send(s_GNT_To::Client(client), SRV_GLASSBRK_STARTSTATE, GM_level.destructibles->GetState());
}

// ---- small answers ----

void c_GNT_srvmain::Msg_Ping(u32 client, const s_MSG_Empty&) { Send(s_GNT_To::Client(client), SRV_PINGANSWER); }
void c_GNT_srvmain::Msg_PingAnswer(u32 client, const s_MSG_Empty&) { GAM_CNS_OnClientPingAnswer(client); }
void c_GNT_srvmain::Msg_Pause(u32, const s_MSG_Empty&) {}

void c_GNT_srvmain::Msg_Upload(u32 client, const s_MSG_TransferAnswer& m) {
  c_GNT_UploadManager& uploads = GNT_uploads[m.slot];
  if (m.kind == m.PARTS) uploads.OnParts(client, m);
  if (m.kind == m.ACKNOWLEDGED) uploads.OnAck(client);
  if (m.kind == m.CANCELLED) uploads.OnClientCancel(client);
}

// The network game in a saved single-player game.
#include "engine/files/block_fields.h"
#include "game/ai/agent.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/net/core/network_game.h"

// ---- server ----

void c_GNT_srvmain::Save(const s_SAV_Writer& out) {
  out(next_player_id, static_cast<u32>(clients.size()));
  for (auto client = clients.rbegin(); client != clients.rend(); client++) {  // loading turns the order round
    const auto& players = (*client)->players;
    out((*client)->id, static_cast<u32>(players.size()));
    for (auto player = players.rbegin(); player != players.rend(); player++) {
      const s_GNT_SrvPlayer& p = **player;
      out(p.id, p.state);
      p.info.Save(out);
      out(p.heal.seconds, p.heal.ends_coma);
    }
  }
}

// The client itself joins again in a moment and takes over its record.
void c_GNT_srvmain::Load(const s_SAV_Reader& in) {
  in(next_player_id);
  for (u32 left = in.Entries(4); left; left--) {
    clients.insert(clients.begin(), std::make_unique<s_GNT_SrvClient>());
    s_GNT_SrvClient* const client = clients.front().get();
    client->local = true;
    client->from_save = true;
    client->name = "default temp client";
    in(client->id);
    for (u32 players = in.Entries(4); players; players--) {
      s_GNT_SrvPlayer* const p = AddSrvPlayer(client, nullptr);
      in(p->id, p->state);
      p->info.Load(in);
      in(p->heal.seconds, p->heal.ends_coma);
      if (p->state == GNT_PL_IN_PLAY) p->replication = std::make_unique<s_GNT_Replication>(p);
    }
  }
}

// ---- client ----

void c_GNT_clnmain::Save(const s_SAV_Writer& out) {
  out(static_cast<u32>(players.size()));
  for (const c_GNT_player* p : players) {
    out(p->id, p->local_id, static_cast<u32>(p->state));
    p->info.Save(out);
    out(static_cast<u32>(p->character != nullptr));
    if (p->character) p->character->Save(out);
  }
  out(local_player ? local_player->id : 0, pending_join, GNT_game.client_id, next_local_id, unique_id);
}

void c_GNT_clnmain::Load(const s_SAV_Reader& in) {
  for (u32 left = in.Entries(4); left && !in.Failed(); left--) {
    u32 id = 0, local_id = 0, state = 0;
    in(id, local_id, state);
    s_GNT_PlayerInfo info;
    info.Load(in);
    c_GNT_player* const p = new c_GNT_player;
    players.push_back(p);
    p->Init(info);
    p->id = id;
    p->local_id = local_id;
    p->state = state == GNT_PL_IN_PLAY ? GNT_PL_IN_PLAY : GNT_PL_CREATED;
    if (!in.Word() || (p->InitGMplayer() && p->character && p->character->Load(in))) continue;
    p->state = GNT_PL_CREATED;
    in.Fail();
  }
  const u32 local = in.Word();
  local_player = local ? FindPlayer(local) : nullptr;
  u32 old_client = 0;
  in(pending_join, old_client, next_local_id, unique_id);
}

void c_GNT_clnmain::SaveAi(const s_SAV_Writer& out) {
  out(static_cast<u32>(players.size()));
  for (const c_GNT_player* p : players) {
    const c_GM_pl_ai* const ai = p->character ? p->character->ai : nullptr;
    out(ai ? p->id : 0);
    if (ai) ai->Save(out);
  }
}

void c_GNT_clnmain::LoadAi(const s_SAV_Reader& in) {
  for (u32 left = in.Entries(4); left && !in.Failed(); left--) {
    const u32 id = in.Word();
    if (!id) continue;
    c_GM_player* const character = FindGMPlayer(id);
    if (!(character && character->ai ? character->ai->Load(in) : c_GM_pl_ai::Skip(in))) return;
  }
}

// ---- both ----

void c_GNT_main::Save(const s_SAV_Writer& out) {
  out(GNT_game.roles, static_cast<u32>(GNT_game.kind));
  server->Save(out);
  client->Save(out);
  const c_GM_player* const local = client->local_character;
  out(u32{0}, GNT_game.weapons_pickup, GNT_game.dedicated, local ? local->GetNetID() : 0, GNT_game.frames,
      GNT_game.time);
}

void c_GNT_main::Load(const s_SAV_Reader& in) {
  if (!in.Left() || !server || !client) return;
  u32 old_kind = 0, unused = 0;
  in(GNT_game.roles, old_kind);
  GNT_game.roles = GNT_ROLE_SERVER | GNT_ROLE_CLIENT;
  server->Load(in);
  client->Load(in);
  in(unused, GNT_game.weapons_pickup, GNT_game.dedicated);
  client->local_character = client->FindGMPlayer(in.Word());
  in(GNT_game.frames, GNT_game.time);
}

void c_GNT_main::SaveAi(const s_SAV_Writer& out) { client->SaveAi(out); }

void c_GNT_main::LoadAi(const s_SAV_Reader& in) {
  if (in.Left() && client) client->LoadAi(in);
}

// The network game in a saved single-player game.
#include <ranges>

#include "engine/files/block_fields.h"
#include "game/ai/agent.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/net/core/network_game.h"

// ---- server ----

static void LayoutDrop(const auto& io, auto& drop) { io(NAMED(drop.delay, drop.item_type, drop.player, drop.data)); }

void c_GNT_srvmain::Save(const s_SAV_Writer& out) {
  out(NAMED(next_player_id));
  // Load puts each client at the front: A, B, C are written as C, B, A and stand as A, B, C again.
  out.Each("clients", clients | std::views::reverse, [&](const auto& client) {  // loading turns the order round
    out(NAMED(client->id));
    out.Each("players", client->players | std::views::reverse, [&](const auto& p) {
      // Load reads the same fields in the same order; a change in one has to be made in the other.
      out(NAMED(p->id, p->state));
      out.Record(NAMED(p->info), [&](const s_GNT_PlayerInfo& info) { info.Save(out); });
      out(NAMED(p->heal.seconds, p->heal.ends_coma));
    });
  });
  out.Each(NAMED(drops), [&](const s_GNT_Drop& drop) { LayoutDrop(out, drop); });
}

// The client itself joins again in a moment and takes over its record.
void c_GNT_srvmain::Load(const s_SAV_Reader& in) {
  in(NAMED(next_player_id));
  in.Each("clients", [&] {
    clients.insert(clients.begin(), std::make_unique<s_GNT_SrvClient>());
    s_GNT_SrvClient* const client = clients.front().get();
    client->local = true;
    // This record is a place-holder: when the local client connects, c_GNT_srvmain::OnNewClient
    // takes the front one and replaces its id and name, while the players stay in it.
    client->from_save = true;
    client->name = "default temp client";
    in(NAMED(client->id));
    in.Each("players", [&] {
      s_GNT_SrvPlayer* const p = AddSrvPlayer(client, nullptr);
      in(NAMED(p->id, p->state));
      in.Record(NAMED(p->info), [&](s_GNT_PlayerInfo& info) { info.Load(in); });
      in(NAMED(p->heal.seconds, p->heal.ends_coma));
      // The replication itself isn't saved. Who was in play gets a fresh one without observers and
      // with the default state.
      if (p->state == GNT_PL_IN_PLAY) p->replication = std::make_unique<s_GNT_Replication>(p);
    });
  });
  in.Each(NAMED(drops), [&](s_GNT_Drop& drop) { LayoutDrop(in, drop); });
}

// ---- client ----

void c_GNT_clnmain::Save(const s_SAV_Writer& out) {
  out.Each(NAMED(players), [&](const c_GNT_player* p) {
    const bool has_character = p->character;
    out(NAMED(p->id, p->local_id, p->state));
    out.Record(NAMED(p->info), [&](const s_GNT_PlayerInfo& info) { info.Save(out); });
    // Written before the record, so that Load knows whether a character follows.
    out(NAMED(has_character));
    if (has_character) out.Record("character", [&] { p->character->Save(out); });
  });
  // The pointer is saved as the player's id, and 0 stands for none.
  const u32 local = local_player ? local_player->id : 0;
  out(NAMED(local, pending_join, next_local_id, unique_id));
}

void c_GNT_clnmain::Load(const s_SAV_Reader& in) {
  in.Each("players", [&] {
    u32 id = 0, local_id = 0, state = 0;
    bool has_character = false, whole = true;
    in(NAMED(id, local_id, state));
    s_GNT_PlayerInfo info;
    in.Record(NAMED(info), [&](auto&) { info.Load(in); });
    c_GNT_player* const p = new c_GNT_player;
    // The player is in the list before his character is read, so he stays there even if that
    // fails.
    players.push_back(p);
    p->Init(info);
    p->id = id;
    p->local_id = local_id;
    // Any state but in play begins again as created.
    p->state = state == GNT_PL_IN_PLAY ? GNT_PL_IN_PLAY : GNT_PL_CREATED;
    in(NAMED(has_character));
    if (!has_character) return;
    // The three steps stop at the first that fails. The player then falls back to created and the
    // reader is told of the failure.
    in.Record("character", [&] { whole = p->InitGMplayer() && p->character && p->character->Load(in); });
    if (whole) return;
    p->state = GNT_PL_CREATED;
    in.Fail();
  });
  u32 local = 0;
  in(NAMED(local, pending_join));
  in.Former(sizeof(u32));
  in(NAMED(next_local_id, unique_id));
  // An id can be turned back into a player only now that the list has been filled.
  local_player = local ? FindPlayer(local) : nullptr;
}

void c_GNT_clnmain::SaveAi(const s_SAV_Writer& out) {
  out.Each(NAMED(players), [&](const c_GNT_player* p) {
    const c_GM_pl_ai* const ai = p->character ? p->character->ai.get() : nullptr;
    // Each player writes an entry, with id 0 if he has no ai. LoadAi then knows that no record
    // follows.
    const u32 id = ai ? p->id : 0;
    out(NAMED(id));
    if (ai) out.Record("ai", [&] { ai->Save(out); });
  });
}

void c_GNT_clnmain::LoadAi(const s_SAV_Reader& in) {
  in.Each("players", [&] {
    u32 id = 0;
    in(NAMED(id));
    if (!id) return;
    c_GM_player* const character = FindGMPlayer(id);
    // The record is read past when nobody is there to take it; the entries behind it stay in step.
    in.Record("ai", [&] { character && character->ai ? character->ai->Load(in) : c_GM_pl_ai::Skip(in); });
  });
}

// ---- both ----

void c_GNT_main::Save(const s_SAV_Writer& out) {
  out(NAMED(GNT_game.roles));
  out.Record(NAMED(server), [&](const auto& s) { s->Save(out); });
  out.Record(NAMED(client), [&](const auto& c) { c->Save(out); });
  const c_GM_player* const character = client->local_character;
  // The character is saved by its net id, as a pointer means nothing after loading.
  const u32 local = character ? character->GetNetID() : 0;
  out(NAMED(GNT_game.weapons_pickup, GNT_game.dedicated, local, GNT_game.frames, GNT_game.time));
}

void c_GNT_main::Load(const s_SAV_Reader& in) {
  // With nothing left to read, or with one of the two sides absent, the game stays as it is.
  if (!in.Left() || !server || !client) return;
  u32 local = 0;
  in(NAMED(GNT_game.roles));
  in.Former(sizeof(u32));
  // The saved roles are read only to get past them: a loaded game is always server and client at
  // once.
  GNT_game.roles = GNT_ROLE_SERVER | GNT_ROLE_CLIENT;
  in.Record(NAMED(server), [&](auto& s) { s->Load(in); });
  in.Record(NAMED(client), [&](auto& c) { c->Load(in); });
  in.Former(sizeof(u32));
  in(NAMED(GNT_game.weapons_pickup, GNT_game.dedicated, local, GNT_game.frames, GNT_game.time));
  // This must follow the client's Load, which builds the characters that are searched here.
  client->local_character = client->FindGMPlayer(local);
}

void c_GNT_main::SaveAi(const s_SAV_Writer& out) { client->SaveAi(out); }

void c_GNT_main::LoadAi(const s_SAV_Reader& in) {
  if (in.Left() && client) client->LoadAi(in);
}

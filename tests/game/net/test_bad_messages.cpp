// Every message of the table, in a running game and just before its genuine form is taken: copies that are cut off, too
// long, from the wrong sender or about something that does not exist are counted and change nothing.
#include <bitset>

#include "base/bytes.h"
#include "engine/physics/bodies.h"
#include "engine/scene/ladders.h"
#include "game/net/rules/map_info.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/upload.h"
#include "game/scene/level/level.h"
#include "game/scene/physics/glass.h"
#include "tests/game/net/message_samples.h"

namespace {

constexpr u32 SERVER = 0;  // as a sender

struct s_Row {
  bool from_client;
  u8 type;
  const char* name;
  std::string_view rule;
};
constexpr s_Row rows[] = {
#define SRV_MSG(number, name, ...) {false, number, "SRV_" #name, ""},
#define CLN_MSG(number, name, delivery, player, rule, handler) {true, number, "CLN_" #name, #rule},
#include "game/net/messages.def"
#undef SRV_MSG
#undef CLN_MSG
};

// ---- on a machine ----

template <class... T>
void Note(s_ByteWriter& out, const T&... values) {
  (out.Block(&values, sizeof values), ...);
}

void NotePlayers(s_ByteWriter& out) {
  for (const c_GNT_player* p : GNT_main.client->players) {
    Note(out, p, p->id, p->ping, p->score.score, p->score.kills, p->score.deaths, p->info.side, p->respawn_group);
    if (p->remote) Note(out, p->remote->later.time, p->remote->later.position);
    if (const c_GM_player* c = p->character)
      Note(out, c->health, c->pos, c->weapons, c->curSlot, c->link.type, c->anims.sysAnimCount, c->moveProps.speed);
  }
  if (!GNT_main.server) return;
  GNT_main.server->ForEachPlayer([&](const s_GNT_SrvClient* client, const s_GNT_SrvPlayer* p) {
    Note(out, client->camera.mode, client->kick_timer, client->profile_id, p->state, p->invulnerable);
    if (p->replication) Note(out, p->replication->state.time);
  });
}

void NoteLevel(s_ByteWriter& out) {
  for (const auto& o : Objects().objects) Note(out, o.get(), o->flags, o->buffered, o->last_frame, o->stage_countdown);
  for (u32 i = 0; i < GM_items.Count(); i++)
    Note(out, GM_items.Get(i)), out.Block(GM_items.Get(i)->data.data(), GM_items.Get(i)->data.size());
  for (u32 i = 0; i < GM_mwps.Count(); i++) Note(out, GM_mwps.Get(i)->user);
  for (u32 i = 0; i < GM_vehicles.Count(); i++) Note(out, GM_vehicles.Get(i)->health, GM_vehicles.Get(i)->controls);
  for (const c_BES_Ladder* ladder : GNT_main.ladders) Note(out, ladder, ladder && ladder->enabled);
  for (const c_GNT_Door& door : GNT_main.doors->doors) Note(out, door.state, door.latched, door.handle_state);
  if (GM_level.destructibles) Note(out, GM_level.destructibles->GetState().panes.size());
}

void NoteRules(s_ByteWriter& out) {
  Note(out, GM_manager.GetMap(), GNT_main.GetNetError(), GNT_main.client->results.on,
       GNT_main.client->received_settings.get());
  Note(out, GM_MP_voting.kind, GM_MP_voting.cast, GM_MP_main.airstrike.runs.size());
  for (const auto& group : GM_MP_resp_groups.groups) Note(out, group.get(), group->side, group->is_default);
  for (const s_GM_MP_Side& side : GM_MP_classes.sides) Note(out, side.points, side.locked);
  for (const s_GM_MP_Class& c : GM_MP_classes.classes) Note(out, c.limit);
  for (const s_GM_MP_MapObjective& objective : GM_MP_map_info.objectives) Note(out, objective.status);
  for (const s_GM_MP_SynchBlock& block : GM_MP_main.synchs) out.Block(block.GetMemory(), block.length);
  for (const s_OPT_Table& table : g_OPT_MpSettings.tables)
    for (const s_OPT_Setting& setting : table.settings)
      Note(out, setting.changed), out.TextZ(setting.params[0].Format(0));
  for (const auto& transfer : GNT_uploads[0].transfers) Note(out, transfer->state);
  if (const c_GNT_Upload* transfer = GNT_uploads[0].receiving.get())
    Note(out, transfer, transfer->state, transfer->offset);
}

u32 CountSent() {
  s_NET_Stats stats;
  u32 sent = GNT_main.client->GetServerQos(&stats) ? stats.sent_msgs : 0;
  for (size_t i = 0; GNT_main.server && i < GNT_main.server->clients.size(); i++)
    if (GNT_main.server->GetClientQos(GNT_main.server->clients[i]->id, &stats)) sent += stats.sent_msgs;
  return sent;
}

// What messages change.
t_Bytes GetState(u8 type) {
  s_ByteWriter out;
  NotePlayers(out), NoteLevel(out), NoteRules(out);
  const bool refusal_is_told = GNT_main.server && (type == CLN_CREATEPLAYER || type == CLN_ITEM_PICKUP_REQUEST);
  if (!refusal_is_told) Note(out, CountSent());
  return out.bytes;
}

std::string faults;
std::bitset<std::size(rows)> taken;

bool IsDropped(u32 sender, const t_Bytes& m) {
  const u32& counter = sender ? GNT_main.server->dropped_messages : GNT_main.client->dropped_messages;
  const u32 before = counter, length = static_cast<u32>(m.size());
  sender ? GNT_main.server->_ProcessMsg(sender, m.data(), length) : GNT_main.client->_ProcessMsg(m.data(), length);
  return counter == before + 1;
}

void Inspect(u32 sender, const t_Bytes& genuine, const std::vector<t_Bytes>& about_nothing = {}) {
  const s_Row* const row = std::ranges::find_if(
      rows, [&](const s_Row& r) { return r.from_client == (sender != SERVER) && r.type == genuine[0]; });
  const auto expect = [row](bool holds, const std::string& fault) {
    if (!holds) faults += FMT_Text("%s: %s\n", row->name, fault);
  };
  // A player who is refused is given up: these come from the server's own client, which waits for none.
  const u32 spoiler = sender && row->type == CLN_CREATEPLAYER ? GNT_main.server->GetLocalClientId() : sender;
  const t_Bytes before = GetState(row->type);
  for (auto end = genuine.begin(); end != genuine.end(); end++)
    expect(IsDropped(spoiler, {genuine.begin(), end}), FMT_Text("taken with %d of its bytes", end - genuine.begin()));
  for (const t_Bytes& tail : {t_Bytes{0}, t_Bytes{0xFF}, t_Bytes(4)}) {
    t_Bytes longer = genuine;
    longer.insert(longer.end(), tail.begin(), tail.end());
    expect(IsDropped(spoiler, longer), "taken though too long");
  }
  for (const t_Bytes& m : about_nothing) expect(IsDropped(sender, m), "taken though it names what does not exist");
  if (row->rule == "OWN" || row->rule == "SHARED")
    for (const auto& other : GNT_main.server->clients)
      if (other->id != sender && !other->local) expect(IsDropped(other->id, genuine), "taken from another client");
  expect(GetState(row->type) == before, "a bad copy has changed something");

  const bool on_its_way_in = !GNT_main.server && !Own();  // it hears of players and objects before it knows them
  const bool dropped = IsDropped(sender, genuine);
  expect(!dropped || on_its_way_in || row->type == SRV_PLAYER_DERESPAWN, "the genuine one is dropped");
  if (!dropped) taken.set(static_cast<size_t>(row - rows));
}

// In place of the game's own receiving. The server sees to new clients itself.
void InspectArrivals() {
  constexpr size_t everybody = 3;
  alignas(8) static u8 buffer[k_NET_max_message + 64];
  const auto receive = [](auto* connection, u32* kind, t_Bytes* m) {
    u32 size = sizeof buffer;
    if (connection->Receive(&(*kind = 1), buffer, &size) != NET_OK) return false;
    return m->assign(buffer, buffer + size), true;
  };
  u32 kind = 0;
  t_Bytes m;
  while (GNT_main.server && GNT_main.server->clients.size() == everybody &&
         receive(GNT_main.server->connection, &kind, &m))
    Inspect(kind, m);
  while (!GNT_main.server && GNT_main.client && receive(GNT_main.client->connection, &kind, &m)) {
    if (kind != k_NET_kind_event) {
      Inspect(SERVER, m);
      continue;
    }
    GNT_main.client->client_id = reinterpret_cast<const s_NET_ClnEvent*>(buffer)->client;
    GM_manager.FinishJoinProgress(nullptr);
  }
}

void InspectSample(u32 sender, t_Sample sample) {
  const t_Bytes genuine = Make(sample, known);
  std::vector<t_Bytes> about_nothing;
  const auto spoil = [&]<class T>(T s_Names::*name, T unknown) {
    s_Names names = known;
    names.*name = unknown;
    if (Make(sample, names) != genuine) about_nothing.push_back(Make(sample, names));
  };
  for (const auto name : {&s_Names::ann, &s_Names::ben, &s_Names::weapon}) spoil(name, u16{250});
  for (const auto name : {&s_Names::seat, &s_Names::door, &s_Names::ladder, &s_Names::group}) spoil(name, u8{50});
  for (const auto name :
       {&s_Names::jeep, &s_Names::jeep_object, &s_Names::crate, &s_Names::gun, &s_Names::item, &s_Names::block})
    spoil(name, 9999u);
  spoil(&s_Names::nod, s_NodRef{9999, 1});
  Inspect(sender, genuine, about_nothing);
}

// For who joins to hear of.
void UseTheLevel() {
  s_NOD* const pane = *std::ranges::find_if(ED_ent_list.root_nod->children,
                                            [](const s_NOD* nod) { return !strcmp(nod->dev_name, "window01"); });
  s_GAM_DSTR_Event event{.fragment = pane->children.at(0)};
  COM_Tesmor_GetState(event.fragment, &event.state, 1);
  GM_level.destructibles->AddEvent(event);
  GM_items.Create({.type = 1, .pos = {-25, 3, 1}, .data = t_Bytes(6)}, 1);
  s_GM_MP_AirstrikeKind& kind = GM_MP_main.airstrike.kinds[0].at(0);
  kind.drop_time = 6, kind.bombs = 1;
}

void SendFiles(u32 player) {
  Write("maps\\a.jt2m", std::string(1500, 'a')), Write("maps\\b.jt2m", "b");
  const std::vector<std::string> files = {"maps\\a.jt2m", "maps\\b.jt2m"};
  GNT_uploads[0].Add({GNT_main.server->FindClientOfPlayer(player)->id, 0, {1}, files, files}, nullptr);
}

}  // namespace

TEST_F(NetworkGame, BadCopiesOfEveryMessageAreCountedAndChangeNothing) {
  Serve("flag",
        "srv.respinvulner = 0\nsrv.autobalance = 0\nsrv.devmessages = 1\nsrv.adminpassword = key\n"
        "[Mutator 1]\ndeffile = airstriketime");
  Join(ann), Enter(ann, 0), Put(ann, {-30, 0, 0}, 0);
  server.Do(+UseTheLevel);
  ann.Do([] { GM_mwps.Create("tripod.bes", {-30, 1, 0.1f}, 0, 1, Own()->id, 0, MACHINE_GUN); });
  Await(ann, "her gun", [] { return Own()->character->link.gun != nullptr; });

  Start(ben);
  for (s_Player* machine : {&server, &ann, &ben}) machine->Do([] { before_frame = InspectArrivals; });
  Join(ben), Enter(ben, 0), Put(ben, {-28, 0, 0}, 0);
  EXPECT_EQ(ben.Do([] { return GM_level.destructibles->GetState().panes.size(); }), 1u);
  const u32 a = ann.id, b = ben.id;
  for (const t_Sample sample : notices) ben.Do([=] { FindNames(a, b), InspectSample(SERVER, sample); });
  for (const t_Sample sample : requests) {
    server.Do([=] { FindNames(a, b), InspectSample(GNT_main.server->FindClientOfPlayer(a)->id, sample); });
    Play(2);
  }
  Seat(ben);
  ben.Do([] { Write("maps\\a.jt2m", "a"); });
  server.Do([b] { SendFiles(b); });
  Await(server, "the end of transfer and air strike",
        [] { return GNT_uploads[0].transfers.empty() && GM_MP_main.airstrike.runs.empty(); });
  Type(server, "srv.chatdead 0"), Type(server, "mrot.restartmap"), Play(10);
  ann.Do([] { GNT_main.client->RemovePlayer(Own(), 0); }), Play(3);
  Type(server, "mrot.next");
  Await(ben, "the next map", [] { return GM_manager.GetMode() && GM_manager.GetMode()->name == "dm"; });

  std::bitset<std::size(rows)> all;
  for (s_Player* machine : {&server, &ann, &ben}) {
    EXPECT_EQ(machine->Do([] { return faults; }), "");
    all |= machine->Do([] { return taken; });
  }
  for (size_t i = 0; i < all.size(); i++) EXPECT_TRUE(all[i]) << "no sample of " << rows[i].name;
}

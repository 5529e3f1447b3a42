// Every message of the table, in a running game and just before its genuine form is taken: copies that are cut off, too
// long, from the wrong sender or about something that does not exist are counted and change nothing.
#include <bitset>

#include "base/bytes.h"
#include "engine/physics/bodies.h"
#include "engine/scene/ladders.h"
#include "game/core/running_game.h"
#include "game/level/ladders.h"
#include "game/level/level.h"
#include "game/level/physics/doors.h"
#include "game/level/physics/glass.h"
#include "game/net/core/network_game.h"
#include "game/net/rules/map_info.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/upload.h"
#include "game/players/who_plays.h"
#include "game/scene/scenes.h"
#include "tests/game/net/message_samples.h"

namespace {

// Zero also serves as false: IsDropped and Inspect test the sender itself to choose between the
// server's side and the client's side, so no client id may be 0.
constexpr u32 SERVER = 0;  // as a sender

// A row is known by from_client and type together, since a type number alone does not tell the
// direction. Rows of server messages have an empty rule, which keeps them out of the test for
// wrong senders in Inspect.
struct s_Row {
  bool from_client;
  u8 type;
  const char* name;
  std::string_view rule;
};
// The table is generated by including messages.def with both macros defined to produce rows. A
// message added there enters this test by itself and fails it until a sample exists. The position
// of a row here is its bit in the t_Rows sets.
constexpr s_Row rows[] = {
#define SRV_MSG(number, name, ...) {false, number, "SRV_" #name, ""},
#define CLN_MSG(number, name, delivery, player, rule, handler) {true, number, "CLN_" #name, #rule},
#include "game/core/messages/messages.def"
#undef SRV_MSG
#undef CLN_MSG
};

// ---- on a machine ----

template <class... T>
void Note(s_ByteWriter& out, const T&... values) {
  (out.Block(&values, sizeof values), ...);
}

// Note copies raw bytes, so a pointer is recorded by its address: a player or character replaced
// by one with equal values still shows as a change.
void NotePlayers(s_ByteWriter& out) {
  for (const c_GNT_player* p : GNT_players->players) {
    Note(out, p, p->id, p->ping, p->score.score, p->score.kills, p->score.deaths, p->info.side, p->respawn_group);
    if (p->remote) Note(out, p->remote->later.time, p->remote->later.position);
    // A player without a character adds fewer bytes, so a character that appears or vanishes
    // changes the snapshot even before its values are compared.
    if (const c_GM_player* c = p->character)
      Note(out, c->health.Now(), c->pos, c->inventory.weapons, c->inventory.held.slot, c->link.type,
           c->anims.sys_anim_count, c->move_props.speed);
  }
  // Machines that only play stop here; what follows exists on the serving machine alone.
  if (!GNT_main.server) return;
  GNT_main.server->ForEachPlayer([&](const s_GNT_SrvClient* client, const s_GNT_SrvPlayer* p) {
    Note(out, client->camera.mode, client->kick_timer, client->profile_id, p->state, p->invulnerable);
    if (p->replication) Note(out, p->replication->state.time);
  });
}

void NoteLevel(s_ByteWriter& out) {
  for (const auto& o : Objects().objects) Note(out, o.get(), o->flags, o->buffered, o->last_frame, o->stage_countdown);
  for (u32 i = 0; i < GM_items.Count(); i++) {
    Note(out, GM_items.Get(i));
    // The contents go in byte by byte, because Note on the container would record the container
    // object and not the bytes it holds.
    out.Block(GM_items.Get(i)->data.data(), GM_items.Get(i)->data.size());
  }
  for (u32 i = 0; i < GM_mwps.Count(); i++) Note(out, GM_mwps.Get(i)->user);
  for (u32 i = 0; i < GM_vehicles.Count(); i++) Note(out, GM_vehicles.Get(i)->health, GM_vehicles.Get(i)->controls);
  // The list may hold null entries, so the pointer is tested before the flag behind it is read.
  for (const c_BES_Ladder* ladder : GNT_ladders.list) Note(out, ladder, ladder && ladder->enabled);
  for (const c_GNT_Door& door : GNT_doors.doors) Note(out, door.state, door.latched, door.handle_state);
  if (GM_level.destructibles) Note(out, GM_level.destructibles->GetState().panes.size());
}

void NoteRules(s_ByteWriter& out) {
  // The network error is part of the state, so a bad copy that throws this machine out of the game
  // counts as a change. Results, settings and error are read through the client, which the
  // server's machine has as well.
  Note(out, GM_MP_running.GetMap(), GNT_main.GetNetError(), GNT_main.client->results.on,
       GNT_main.client->received_settings.get());
  Note(out, GM_MP_voting.kind, GM_MP_voting.cast, GM_MP_main.airstrike.runs.size());
  for (const auto& group : GM_MP_resp_groups.groups) Note(out, group.get(), group->side, group->is_default);
  for (const s_GM_MP_Side& side : GM_MP_classes.sides) Note(out, side.points, side.locked);
  for (const s_GM_MP_Class& c : GM_MP_classes.classes) Note(out, c.limit);
  for (const s_GM_MP_MapObjective& objective : GM_MP_map_info.objectives) Note(out, objective.status);
  // Blocks are compared by content over their full length, so a write that leaves the length alone
  // is still noticed.
  for (const s_GM_MP_SynchBlock& block : GM_MP_main.synchs) out.Block(block.GetMemory(), block.length);
  for (const s_OPT_Table& table : g_OPT_MpSettings.tables)
    for (const s_OPT_Setting& setting : table.settings) {
      Note(out, setting.changed);
      // The value is noted as text, which gives one form to compare whatever type the setting has.
      out.TextZ(setting.params[0].Format(0));
    }
  for (const auto& transfer : GNT_uploads[0].transfers) Note(out, transfer->state);
  if (const c_GNT_Upload* transfer = GNT_uploads[0].receiving.get())
    Note(out, transfer, transfer->state, transfer->offset);
}

// Adds up what this machine has sent, as a client to the server and as a server to its clients. An
// answer alters nothing else in the snapshot, so this sum is what betrays one. A connection that
// gives no statistics adds nothing.
u32 CountSent() {
  s_NET_Stats stats;
  u32 sent = GNT_main.client->GetServerQos(&stats) ? stats.sent_msgs : 0;
  // The server is tested in the loop condition, so a machine without one makes no round at all.
  for (size_t i = 0; GNT_main.server && i < GNT_main.server->clients.size(); i++)
    if (GNT_main.server->GetClientQos(GNT_main.server->clients[i]->id, &stats)) sent += stats.sent_msgs;
  return sent;
}

// What messages change.
t_Bytes GetState(u8 type) {
  // Two snapshots can be compared only if taken for the same type on the same machine, since the
  // type decides whether the count of sent messages is included.
  s_ByteWriter out;
  NotePlayers(out);
  NoteLevel(out);
  NoteRules(out);
  // Refusing either of these requests sends a message back, so the count would rise though nothing
  // was granted. The test for a server keeps a notice that has the same number on a client machine
  // from being excused too.
  const bool refusal_is_told = GNT_main.server && (type == CLN_CREATEPLAYER || type == CLN_ITEM_PICKUP_REQUEST);
  if (!refusal_is_told) Note(out, CountSent());
  return out.bytes;
}

// Checks that run on a machine append text here instead of failing at once. One run thus reports
// all bad rows, and the test fetches the text from each machine at the end.
std::string faults;
typedef std::bitset<std::size(rows)> t_Rows;
// The first set marks rows whose genuine form was accepted, the second those tried with names of
// things that do not exist. The test joins the sets of all machines before judging them.
t_Rows taken, tried_about_nothing;

// The type must be in the table: callers use the result unchecked, and a search without a hit
// gives the end of the array.
const s_Row* FindRow(u32 sender, u8 type) {
  return std::ranges::find_if(rows,
                              [&](const s_Row& r) { return r.from_client == (sender != SERVER) && r.type == type; });
}

// Hands the bytes straight to the message handler, past the connection, and reports whether
// exactly one more message was counted as dropped.
bool IsDropped(u32 sender, const t_Bytes& m) {
  // The counter is held by reference, so the comparison at the end reads its new value, while the
  // next line keeps a copy of the old one.
  const u32& counter = sender ? GNT_main.server->dropped_messages : GNT_main.client->dropped_messages;
  const u32 before = counter, length = static_cast<u32>(m.size());
  if (sender) GNT_main.server->FindClient(sender)->allowance = {};  // else he would soon be heard no more
  sender ? GNT_main.server->_ProcessMsg(sender, m.data(), length) : GNT_main.client->_ProcessMsg(m.data(), length);
  return counter == before + 1;
}

// Tries all bad copies first and the genuine message last, because the genuine one is meant to
// change the state. The message must not be empty, as its first byte is its type.
void Inspect(u32 sender, const t_Bytes& genuine, const std::vector<t_Bytes>& about_nothing = {}) {
  const s_Row* const row = FindRow(sender, genuine[0]);
  const auto expect = [row](bool holds, const std::string& fault) {
    if (!holds) faults += FMT_Text("%s: %s\n", row->name, fault);
  };
  // A player who is refused is given up: these come from the server's own client, which waits for none.
  const u32 spoiler = sender && row->type == CLN_CREATEPLAYER ? GNT_main.server->GetLocalClientId() : sender;
  // One snapshot covers the whole series of bad copies. It includes the count of sent messages for
  // most types, so answering a bad copy is a fault as well.
  const t_Bytes before = GetState(row->type);
  // Runs through every proper prefix, the empty one included: a message of 5 bytes is tried with
  // 0, 1, 2, 3 and 4 of them.
  for (auto end = genuine.begin(); end != genuine.end(); end++)
    expect(IsDropped(spoiler, {genuine.begin(), end}), FMT_Text("taken with %d of its bytes", end - genuine.begin()));
  // The surplus is one zero byte, one 0xFF byte or four zero bytes, so a message of 5 bytes is
  // tried at lengths 6, 6 and 9.
  for (const t_Bytes& tail : {t_Bytes{0}, t_Bytes{0xFF}, t_Bytes(4)}) {
    t_Bytes longer = genuine;
    longer.insert(longer.end(), tail.begin(), tail.end());
    expect(IsDropped(spoiler, longer), "taken though too long");
  }
  for (const t_Bytes& m : about_nothing) expect(IsDropped(sender, m), "taken though it names what does not exist");
  if (!about_nothing.empty()) tried_about_nothing.set(static_cast<size_t>(row - rows));
  // Under these rules the same bytes must be refused when another remote client sends them. Only
  // client messages carry a rule, so the server exists whenever this loop runs.
  if (row->rule == "OWN" || row->rule == "SHARED")
    for (const auto& other : GNT_main.server->clients)
      if (other->id != sender && !other->local) expect(IsDropped(other->id, genuine), "taken from another client");
  // This has to come before the genuine message is processed, or its proper effect would be taken
  // for damage.
  expect(GetState(row->type) == before, "a bad copy has changed something");

  const bool on_its_way_in = !GNT_main.server && !Own();  // it hears of players and objects before it knows them
  // For messages taken from the connection this is their real delivery. Without it the game would
  // never get them and could not go on.
  const bool dropped = IsDropped(sender, genuine);
  // These two may arrive when they no longer apply, so a drop is no fault. The row is then not
  // marked as taken and needs another message to be accepted.
  const bool may_be_stale = row->type == SRV_PLAYER_DERESPAWN || row->type == SRV_CREATEPLAYER_IDANSWER;
  expect(!dropped || on_its_way_in || may_be_stale, "the genuine one is dropped");
  if (!dropped) taken.set(static_cast<size_t>(row - rows));
}

// Receives in place of the game. The server sees to new clients itself.
void InspectArrivals() {
  // The server's own client, Ann and Ben. With fewer connected, messages stay in the queue for the
  // game itself to receive.
  constexpr size_t everybody = 3;
  // Aligned because an event is read from it in place as a struct, with room beyond the longest
  // message.
  alignas(8) static u8 buffer[NET_MAX_MESSAGE + 64];
  // The size goes in as the capacity and comes out as the length received, so it is set anew for
  // every call. Any result but NET_OK ends the loop of the caller.
  const auto receive = [](auto* connection, u32* kind, t_Bytes* m) {
    u32 size = sizeof buffer;
    if (connection->Receive(&(*kind = 1), buffer, &size) != NET_OK) return false;
    m->assign(buffer, buffer + size);
    return true;
  };
  u32 kind = 0;
  t_Bytes m;
  // The number of clients is checked again before each message, since the one just inspected may
  // have altered it. On the server the received kind is the id of the sending client.
  while (GNT_main.server && GNT_main.server->clients.size() == everybody &&
         receive(GNT_main.server->connection, &kind, &m))
    Inspect(kind, m);
  // The client is tested again each round, because a message can end the game it belongs to.
  while (!GNT_main.server && GNT_main.client && receive(GNT_main.client->connection, &kind, &m)) {
    if (kind != NET_KIND_EVENT) {
      Inspect(SERVER, m);
      continue;
    }
    // The event tells this machine its own client id. As the game's own receiving is bypassed, the
    // id is stored and the join completed here.
    GNT_game.client_id = reinterpret_cast<const s_NET_ClnEvent*>(buffer)->client;
    GM_manager.FinishJoinProgress(nullptr);
  }
}

// Finds out by trial which names a sample uses: it is built again with one name at a time replaced
// by an unknown value. A sample that mentions Ann and an item yields two spoiled copies, one with
// player 250 and one with item 9999.
void InspectSample(u32 sender, const s_Sample& sample) {
  const t_Bytes genuine = Make(sample, known);
  if (genuine[0] == CLN_PLAYER_RESPAWNREQUEST || genuine[0] == CLN_PLAYER_DERESPAWNREQUEST)
    sender = GNT_main.server->GetLocalClientId();  // players wait for theirs
  std::vector<t_Bytes> about_nothing;
  // T is deduced from the member and from the value, which must agree exactly; hence the casts and
  // suffixes in the calls below.
  const auto spoil = [&]<class T>(T s_Names::*name, T unknown) {
    s_Names names = known;
    names.*name = unknown;
    // Equal bytes mean that the sample does not mention this name, and such a copy would be a
    // valid message. The unknown values must therefore differ from all real ones.
    if (Make(sample, names) != genuine) about_nothing.push_back(Make(sample, names));
  };
  for (const auto name : {&s_Names::ann, &s_Names::ben, &s_Names::weapon}) spoil(name, u16{250});
  for (const auto name :
       {&s_Names::seat, &s_Names::door, &s_Names::ladder, &s_Names::group, &s_Names::side, &s_Names::class_index})
    spoil(name, u8{50});
  for (const auto name :
       {&s_Names::jeep, &s_Names::jeep_object, &s_Names::crate, &s_Names::gun, &s_Names::item, &s_Names::block})
    spoil(name, 9999u);
  spoil(&s_Names::nod, s_NodRef{9999, 1});
  Inspect(sender, genuine, about_nothing);
}

// ---- names of nothing that the samples cannot be given ----

constexpr u8 NOBODY = 250;  // no player, weapon, group or index either
constexpr u32 NOTHING = 9999;
constexpr s_NodRef NOWHERE{NOTHING, 1};

// In either case the message must be counted as dropped. The function only replaces the comparison
// of snapshots, for messages whose sound part is still carried out.
struct s_Stranger {
  s_Sample sample;
  bool (*holds)() = nullptr;  // what is done all the same; without it nothing may change
};

// Starts from Ann's real info, so that the weapon is the only thing wrong with it. The names must
// have been looked up before.
s_GNT_PlayerInfo ArmedWith(u32 weapon) {
  s_GNT_PlayerInfo info = GNT_players->FindPlayer(known.ann)->info;
  info.control = e_GM_pl_control::local_ai;
  info.weapons = {weapon};
  return info;
}
s_GNT_SrvPlayer& Ann() { return *GNT_main.server->FindSrvPlayer(known.ann); }

// Set by InspectStrangers before each message, for the functions below to compare with.
u32 sent_before;
float health_before;  // Ann's
bool IsAnswered() { return CountSent() > sent_before; }
// The error is also part of the snapshot. Since it no longer changes after the kick, the entries
// that follow it can still be checked for changing nothing.
bool IsKicked() { return GNT_main.GetNetError() == GNT_ERR_KICKED_ADMIN; }  // the first error stays
bool IsAnnHurt() { return Character(known.ann)->health.Now() < health_before; }

// The entries above the gap must leave the state as it was; those below name their remaining
// effect. In the combined equipment, 250 << 8 is 64000, so the unknown weapon sits in the high
// byte and the rifle in the low one, and only the rifle may be kept. That check also clears the
// pending change, so it does not reach later entries.
const s_Stranger strange_requests[] = {
    {SAMPLE(CLN_CREATEPLAYER, s_MSG_NewPlayer{7, ArmedWith(NOBODY)})},
    {SAMPLE(CLN_RELEASEPLAYER, s_MSG_Player{NOBODY})},
    {SAMPLE(CLN_TESMOR_INGAMECREATED, s_MSG_ItemRequest{{.type = NOBODY}})},
    {SAMPLE(CLN_PLSTATUS, s_MSG_OwnStatus{n.ann, {.mask = GNT_CHG_MODE, .mode = PL_MODE_LADDER, .ladder = {NOBODY}}})},
    {SAMPLE(CLN_MISSILE, Hit(n.ann, n.ann, n.weapon, 63))},
    {SAMPLE(CLN_EXPLOSION, Blast(NOBODY, n.weapon))},  // comes later, as nobody's
    {SAMPLE(CLN_WEAPMPCHANGE, s_MSG_WeapMpChange{.has_seat = 1, .vehicle = n.jeep, .seat = 63})},
    {SAMPLE(CLN_WEAPDROP, s_MSG_WeaponDrop{n.ann, n.weapon, NOBODY})},
    {SAMPLE(CLN_MWP_CREATE, s_MSG_MwpPlace{"tripod.bes", {-30, 1, 0.1f}, 0, n.ann, NOBODY})},
    {SAMPLE(CLN_SIDECLASSCHANGE, TST_SideRequest(NOBODY, 0))},
    {SAMPLE(CLN_SIDECLASSCHANGE, s_MSG_SideClassRequest{NOBODY, n.class_index, 0, n.ann})},
    {SAMPLE(CLN_AIRSTRIKE, s_MSG_Airstrike{n.ann, 0, 7})},
    {SAMPLE(CLN_SYSTEM, t_Cln{.kind = t_Cln::PUNISH, .killer = NOBODY, .victim = n.ann})},
    {SAMPLE(CLN_UPLOAD, s_MSG_TransferAnswer{.kind = s_MSG_TransferAnswer::CANCELLED, .slot = NOBODY})},

    {SAMPLE(CLN_SIDECLASSCHANGE, s_MSG_SideClassRequest{0, NOBODY, 0, n.ann}), IsAnswered},
    {SAMPLE(CLN_SIDECLASSCHANGE, s_MSG_SideClassRequest{0, n.class_index, NOBODY, n.ann}), IsAnswered},
    {SAMPLE(CLN_SIDECLASSCHANGE, s_MSG_SideClassRequest{0, n.class_index, 0, n.ann, NOBODY << 8 | RIFLE}),
     [] { return std::exchange(Ann().change, {}).equipment == RIFLE; }},
    {SAMPLE(CLN_RESPGROUP_CHANGE, s_MSG_RespGroup{n.ann, NOBODY}),
     [] { return IsAnswered() && Ann().respawn_group != NOBODY; }},
    {SAMPLE(CLN_DAMAGEBYCOLLISION, s_MSG_CollisionDamage{n.ann, NOBODY, 5}), IsAnnHurt},
    {SAMPLE(CLN_MISSILE, Hit(n.ann, NOBODY, n.weapon)), IsAnswered},
    {SAMPLE(CLN_CURCAMERA, s_GNT_Camera{GNT_CAM_FOLLOW, NOBODY}),
     [] { return GNT_main.server->FindClientOfPlayer(known.ann)->camera.mode == GNT_CAM_NONE; }},
};

// These notices spoil Ben's game and end it: he gets them last, when he is alone and stands for Ann as well.
const s_Stranger strange_notices[] = {
    {SAMPLE(SRV_CREATEPLAYER_IDANSWER, s_MSG_IdAnswer{NOBODY, NOBODY})},
    {SAMPLE(SRV_PLAYER_RESPAWN, s_MSG_Respawn{0, NOBODY, {}})},
    {SAMPLE(SRV_PLAYER_RESPAWNVEHICLE, s_MSG_RespawnVehicle{0, NOBODY, n.jeep})},
    {SAMPLE(SRV_PLAYER_RESPAWNVEHICLE, s_MSG_RespawnVehicle{0, n.ann, NOTHING})},
    {SAMPLE(SRV_PLAYER_RESPAWNVEHICLE, s_MSG_RespawnVehicle{NOBODY, n.ann, n.jeep})},
    {SAMPLE(SRV_PLAYER_DERESPAWN, s_MSG_Player{NOBODY})},
    {SAMPLE(SRV_RELEASEPLAYER, s_MSG_Player{NOBODY})},
    {SAMPLE(SRV_GMPLAYER_STARTSTATUS, s_MSG_StartStatus{.player = NOBODY})},
    {SAMPLE(SRV_TESMOR_CHANGENOD, s_MSG_Stage{n.crate, NOTHING})},
    {SAMPLE(SRV_MISSILESHORT, s_MSG_MissileShort{n.ann, 63})},
    {SAMPLE(SRV_WEAPMPCHANGE, s_MSG_WeapMpChange{.has_seat = 1, .vehicle = NOTHING})},
    {SAMPLE(SRV_AMMOREMOVE, s_MSG_AmmoRemove{NOBODY, n.ann, 1})},
    {SAMPLE(SRV_AIGENSPCH, s_MSG_AiSpeech{n.ann, NOBODY})},
    {SAMPLE(SRV_VEHICLE_SWAP_SEAT, s_MSG_Seat{NOBODY, 0})},
    {SAMPLE(SRV_VEHICLE_SWAP_SEAT, s_MSG_Seat{n.ben, NOBODY})},
    {SAMPLE(SRV_VEHICLE_USING_CHANGE, s_MSG_VehicleOccupant{n.jeep, NOBODY, 0})},
    {SAMPLE(SRV_ITEM_PICKUP_ANSWER, s_MSG_ItemPickupAnswer{PL_ITEM_AMMO, 0, NOBODY, n.item})},
    {SAMPLE(SRV_ITEM_PICKUP_ANSWER, s_MSG_ItemPickupAnswer{PL_ITEM_AMMO, 0, n.ben, NOTHING})},
    {SAMPLE(SRV_MWP_CREATE, s_MSG_MwpPlaced{"tripod.bes", {}, 0, 500, NOBODY})},
    {SAMPLE(SRV_MWP_REMOVE, s_MSG_Number{NOTHING})},
    {SAMPLE(SRV_GLASSBRK_STARTSTATE, s_MSG_Glass{{{NOWHERE, {1}}}})},
    {SAMPLE(SRV_GLASSBRK_STATE, s_MSG_Glass{{{NOWHERE, {1}}}})},
    {SAMPLE(SRV_AIRSTRIKE, s_MSG_AirstrikeStart{{n.ann, 0, 7, {}}, 5})},
    {SAMPLE(SRV_AIRSTRIKEBOMB, s_MSG_AirstrikeBomb{NOBODY})},
    {SAMPLE(SRV_AIRSTRIKE_END, s_MSG_AirstrikeEnd{NOBODY})},
    {SAMPLE(SRV_AIRSTRIKETIMERUPDATE, s_MSG_AirstrikeTimer{NOBODY})},
    {SAMPLE(SRV_MAPOBJECTIVES_STATUS, s_MSG_Objectives{{{NOBODY, 1}}})},
    {SAMPLE(SRV_CONSOLE_TXTID, s_MSG_Short{NOTHING})},
    {SAMPLE(SRV_UPLOAD, s_MSG_Transfer{.kind = s_MSG_Transfer::CANCELLED, .slot = NOBODY})},
    {SAMPLE(SRV_SETTINGSLISTCHANGE, s_MSG_Settings{.index = NOBODY, .values = *g_OPT_MpSettings.Get(0)})},

    {SAMPLE(SRV_DBG_VEHTEST, s_MSG_VehicleTest{1, {{NOTHING, {}}}}), IsAnswered},
    {SAMPLE(SRV_EXPLOSION, Blast(NOBODY, NOBODY)), [] { return true; }},
    {SAMPLE(SRV_AIRSTRIKE, s_MSG_AirstrikeStart{{NOBODY, 0, 0, {}}, 5}),
     [] { return !GM_MP_main.airstrike.runs.empty(); }},
    {SAMPLE(SRV_CREATEPLAYER, s_MSG_Announced{200, 0, {}, ArmedWith(NOBODY)}),
     [] { return Character(200) != nullptr; }},
    {SAMPLE(SRV_SIDECLASSCHANGE, s_MSG_SideClass{n.side, n.class_index, 0, n.ann, NOBODY}),
     [] { return GNT_players->FindPlayer(known.ann)->info.weapons[0] == NOBODY; }},
    {SAMPLE(SRV_GMPLAYER_STARTSTATUS, s_MSG_StartStatus{n.ann, 20, {{NOBODY, 0}, {RIFLE, 0}}}),
     [] { return Character(known.ann)->inventory.HasWeapon(RIFLE) && Character(known.ann)->health.Now() == 20; }},
    {SAMPLE(SRV_DAMAGE, s_MSG_Damage{.player = n.ann, .killed = 1, .killer = NOBODY}), IsAnnHurt},
    {SAMPLE(SRV_TESMORSTATUS, s_MSG_ObjectStates{{StateOf(n.crate), StateOf(NOTHING)}}),
     [] { return Objects().FindById(known.crate)->play_frame == -TESMOR_DELAY; }},
    {SAMPLE(SRV_RESULTSMODE, s_MSG_Results{NOBODY}),
     [] { return GNT_main.client->results.on && !GNT_main.client->results.player; }},
    {SAMPLE(SRV_LADDERS_INIT, s_MSG_Ladders{{{NOWHERE, 1}}}), [] { return GNT_ladders.list.size() == 1; }},
    {SAMPLE(SRV_DOORS_INIT, s_MSG_Doors{{{NOWHERE, 0}}}), [] { return GNT_doors.doors.size() == 1; }},
    {SAMPLE(SRV_TESMOR_INGAMECREATED, s_MSG_ObjectCreated{.entry = {.id = 500, .nod = NOWHERE}}),
     [] { return !Objects().FindById(500)->current; }},
    {SAMPLE(SRV_TESMORLIST, s_MSG_Objects{{{.id = 1, .nod = NOWHERE}}}), [] { return Objects().objects.size() == 1; }},
    {SAMPLE(SRV_CLN_COMMAND, s_MSG_Command{.client = GNT_game.client_id, .player = NOBODY}), IsKicked},
    {SAMPLE(SRV_VEHICLES_STARTSTATUS, s_MSG_Seats{{{NOTHING, 0, n.ann}}})},
    {SAMPLE(SRV_LOADMAP, s_MSG_LoadMap{.path = "none.ini"})},
};

// These messages carry no id, bring new ones, or ask for what may come later (a script's block).
constexpr std::string_view name_nothing =
    " SRV_LOADFINISHED SRV_RESPGROUPS_STATE CLN_VOTING SRV_BECAME_ADMIN SRV_GOINGTOLOADNEWMAP SRV_RESTART_PRE"
    " SRV_CONSOLE_TXT CLN_CONSOLE_CMD SRV_RESTART SRV_RELEASEFORNEXTMAP SRV_MPSETTINGSFULL CLN_SCRIPTSYNCHROINIT"
    " CLN_PING SRV_PING CLN_PINGANSWER SRV_PINGANSWER CLN_GAMEPAUSE SRV_GAMEPAUSE CLN_NETTEST_ANSWER"
    " SRV_NETTEST_ANSWER SRV_DBG_SETTIMEOUT CLN_DBG_SENDSNDSTATS CLN_DBG_VEHTEST_ANSWER ";

// Unlike Inspect, this sends no genuine form, so it marks rows only as tried about nothing. Ann's
// character must exist, because her health is read before each message.
void InspectStrangers(u32 sender, std::span<const s_Stranger> strangers) {
  for (const s_Stranger& stranger : strangers) {
    const t_Bytes m = Make(stranger.sample, known), before = GetState(m[0]);
    const s_Row* const row = FindRow(sender, m[0]);
    sent_before = CountSent();
    health_before = Character(known.ann)->health.Now();
    // The message is processed by the first initializer, and only then is its effect examined by
    // the second. Swapping them would examine the state before the message.
    const bool counted = IsDropped(sender, m), sound = stranger.holds ? stranger.holds() : GetState(m[0]) == before;
    if (!counted || !sound)
      faults += FMT_Text("%s, stranger %d: %s\n", row->name, &stranger - strangers.data(),
                         counted ? "wrong effect" : "not counted");
    tried_about_nothing.set(static_cast<size_t>(row - rows));
  }
}

// Changes what somebody who joins then hears of.
void UseTheLevel() {
  // The level must contain this window with at least one fragment, as the result of the search is
  // used directly.
  s_NOD* const pane = *std::ranges::find_if(ED_ent_list.root_nod->children,
                                            [](const s_NOD* nod) { return !strcmp(nod->dev_name, "window01"); });
  s_GAM_DSTR_Event event{.fragment = pane->children.at(0)};
  COM_Tesmor_GetState(event.fragment, &event.state);
  GM_level.destructibles->AddEvent(event);
  GM_items.Create({.type = 1, .pos = {-25, 3, 1}, .data = t_Bytes(6)}, 1);
  // With a single bomb the strike is soon over, and the test later waits until none is running.
  s_GM_MP_AirstrikeKind& kind = GM_MP_main.airstrike.kinds[0].at(0);
  kind.drop_time = 6;
  kind.bombs = 1;
}

// A grenade of hers that goes off later.
void LayGrenade(u32 player) {
  // The fuse is a float at bytes 4 to 7 of the 12 bytes of data, the rest staying zero. The
  // position is taken from Blast, so an explosion sample built by the same helper names the same
  // spot.
  constexpr u32 LIVE_GRENADE = 10;
  constexpr float FUSE = 1000;
  t_Bytes data(12);
  memcpy(&data[4], &FUSE, sizeof FUSE);
  const u32 client = GNT_main.server->FindClientOfPlayer(player)->id;
  GM_items.Create({.flags = ITEM_C_SLEEPS,
                   .type = LIVE_GRENADE,
                   .pos = Blast(player, GRENADE).center,
                   .data = data,
                   .client = client},
                  1);
}

// Ben already has a file named like the first, but with one byte instead of 1500, and none like
// the second.
void SendFiles(u32 player) {
  Write("maps\\a.jt2m", std::string(1500, 'a'));
  Write("maps\\b.jt2m", "b");
  const std::vector<std::string> files = {"maps\\a.jt2m", "maps\\b.jt2m"};
  GNT_uploads[0].Add({GNT_main.server->FindClientOfPlayer(player)->id, 0, {1}, files, files}, nullptr);
}

}  // namespace

// Ann joins undisturbed and sets up a level worth reporting. Ben joins under inspection, so the
// messages of joining are tested as they arrive. Then come samples to Ben, requests in Ann's name,
// a file transfer, a restart, Ann's leaving and a change of map, so that the messages which only
// arise in play occur too.
TEST_F(NetworkGame, BadCopiesOfEveryMessageAreCountedAndChangeNothing) {
  Serve("flag",
        "srv.respinvulner = 0\nsrv.autobalance = 0\nsrv.devmessages = 1\nsrv.adminpassword = key\n"
        "[Mutator 1]\ndeffile = airstriketime");
  Join(ann);
  Enter(ann, 0);
  Put(ann, {-30, 0, 0}, 0);
  server.Do(+UseTheLevel);
  server.Do([a = ann.id] { Character(a)->inventory.AddWeapon(MACHINE_GUN); });
  ann.Do([] { GM_mwps.Create("tripod.bes", {-30, 1, 0.1f}, 0, 1, Own()->id, 0, MACHINE_GUN); });
  // The samples need a gun that she is really using, so the test waits until the server's answer
  // has reached her.
  Await(ann, "her gun", [] { return Own()->character->link.gun != nullptr; });

  Start(ben);
  // The hook goes in after Ben's machine has started but before he joins, so his first messages
  // are inspected as well.
  for (s_Player* machine : {&server, &ann, &ben}) machine->Do([] { before_frame = InspectArrivals; });
  Join(ben);
  Enter(ben, 0);
  Put(ben, {-28, 0, 0}, 0);
  // Shows that the broken window reached Ben although bad copies went before the genuine message.
  EXPECT_EQ(ben.Do([] { return GM_level.destructibles->GetState().panes.size(); }), 1u);
  // The ids are copied because the functions run on other machines and capture by value.
  const u32 a = ann.id, b = ben.id;
  for (const s_Sample& sample : notices)
    ben.Do([=] {
      // Names are looked up afresh for each sample, since the one before may have removed or
      // replaced what they refer to.
      FindNames(a, b);
      InspectSample(SERVER, sample);
    });
  server.Do([=] {
    FindNames(a, b);
    InspectStrangers(GNT_main.server->FindClientOfPlayer(a)->id, strange_requests);
  });
  server.Do([a] { LayGrenade(a); });
  for (const s_Sample& sample : requests) {
    server.Do([=] {
      constexpr u32 DRESSINGS = 22, AMMO_FOR_OTHERS = 23;
      // Samples use these things up, so they are handed out again each time. Otherwise a later
      // genuine request could be refused for lack of them.
      for (const u32 weapon : {MEDKIT, SUPPLIES, RADIO}) Character(a)->inventory.GiveWeapon(weapon, false);
      for (const u32 ammo : {DRESSINGS, AMMO_FOR_OTHERS})
        GNT_main.server->FindSrvPlayer(a)->witness.rounds.Give(ammo, 1);
      FindNames(a, b);
      InspectSample(GNT_main.server->FindClientOfPlayer(a)->id, sample);
    });
    // Lets the effects of one request play out before the next is tried.
    Play(2);
  }
  Seat(ben);
  ben.Do([] { Write("maps\\a.jt2m", "a"); });
  server.Do([b] { SendFiles(b); });
  // Both must finish while the hooks are still in place, so that their closing messages are
  // inspected too.
  Await(server, "the end of transfer and air strike",
        [] { return GNT_uploads[0].transfers.empty() && GM_MP_main.airstrike.runs.empty(); });
  Type(server, "srv.chatdead 0");
  Type(server, "mrot.restartmap");
  Play(10);
  // Only her player goes. Her client stays connected, so the server still counts three and goes on
  // inspecting.
  ann.Do([] { GNT_main.client->RemovePlayer(Own(), 0); });
  Play(3);
  Seat(ben);
  // Ann keeps her hook, so the messages of the coming map change are still inspected on her
  // machine. Ben's game is about to be spoiled and can no longer serve for that.
  for (s_Player* machine : {&server, &ben}) machine->Do([] { before_frame = nullptr; });
  ben.Do([] { GAM_SceneClock += 60; });  // who has just joined does not look at vehicles
  ben.Do([b] {
    FindNames(b, b);
    InspectStrangers(SERVER, strange_notices);
  });
  Type(server, "mrot.next");
  // There may be no mode while maps change, so it is tested before its name is read.
  Await(ann, "the next map", [] { return GM_MP_running.GetMode() && GM_MP_running.GetMode()->name == "dm"; });

  // A row need be covered on one machine only, as no machine receives every message.
  t_Rows all, about_nothing;
  for (s_Player* machine : {&server, &ann, &ben}) {
    EXPECT_EQ(machine->Do([] { return faults; }), "");
    all |= machine->Do([] { return taken; });
    about_nothing |= machine->Do([] { return tried_about_nothing; });
  }
  for (size_t i = 0; i < all.size(); i++) {
    EXPECT_TRUE(all[i]) << "no sample of " << rows[i].name;
    // Exactly one of the two must hold: either the message was tried about nothing or it is listed
    // as naming nothing. A new message in neither place fails, and so does a listed one that was
    // tried. The spaces around the name keep CLN_PING from being found inside CLN_PINGANSWER.
    EXPECT_NE(about_nothing[i], name_nothing.find(FMT_Text(" %s ", rows[i].name)) != name_nothing.npos) << rows[i].name;
  }
}

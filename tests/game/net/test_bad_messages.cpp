// Every message of the table, in a running game and just before its genuine form is taken: copies that are cut off, too
// long, from the wrong sender or about something that does not exist are counted and change nothing.
#include <bitset>
#include <functional>

#include "base/bytes.h"
#include "engine/physics/bodies.h"
#include "engine/scene/ladders.h"
#include "game/net/records/all.h"
#include "game/net/rules/map_info.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/rules.h"
#include "game/net/rules/upload.h"
#include "game/net/rules/voting.h"
#include "game/scene/entity_list.h"
#include "game/scene/level/level.h"
#include "game/scene/physics/glass.h"
#include "game/weapons/mounted_weapon.h"
#include "tests/game/net/network_game.h"

namespace {

typedef std::vector<u8> t_Bytes;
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

c_GNT_Tesmor& Objects() { return GNT_main.server ? *GNT_main.server->tesmor : *GNT_main.client->tesmor; }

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

// ---- messages that the play below does not bring by itself ----

struct s_Names {
  u16 ann, ben, weapon;
  u32 jeep, jeep_object, crate, gun, item;
  u8 seat, door, ladder, group;
  u32 block;
  s_NodRef nod;
};
s_Names known;  // for what need not exist
constexpr u16 RIFLE = 22, PISTOL = 2, MACHINE_GUN = 37;

void FindNames(u32 ann, u32 ben) {
  const c_GM_vehicle& jeep = *GM_vehicles.Get(0);
  const s_GM_item* const item = GM_items.Get(0);
  known = {u16(ann),
           u16(ben),
           RIFLE,
           jeep.entity,
           jeep.net_object,
           2,
           GM_mwps.Count() ? GM_mwps.Get(0)->id : 0,
           item ? item->net_object->id : 0,
           0,
           0,
           0,
           u8(GM_MP_resp_groups.groups[0]->id),
           GM_MP_main.synchs[0].id,
           {jeep.entity, ED_ent_list.GetNod(jeep.entity)->id}};
}

typedef const s_Names& N;
typedef s_GNT_BitStream (*t_Sample)(N);
#define SAMPLE(type, ...) []([[maybe_unused]] N n) { return GNT_Pack(type, __VA_ARGS__); }

t_Bytes Make(t_Sample sample, N names) {
  const s_GNT_BitStream m = sample(names);
  return {m.buffer, m.buffer + m.GetByteLength()};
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

s_GM_shot Shot(u32 shooter) {
  s_GM_shot shot{.head = {shooter, 2, 1, 1, 0, {-30, 0, 9}}};
  shot.items.push_back({.tag = SHOT_ENERGY, .energy = 5, .range = 1});  // ends long before its record does
  shot.items.push_back({.tag = SHOT_POINT, .to = {{-20, 0, 9}, {}}});
  shot.items.push_back({.tag = SHOT_END, .to = {{-10, 0, 9}, {}}});
  return shot;
}

s_MSG_VehicleControl Steering(u32 driver) {
  s_MSG_VehicleControl m{.driver = driver};
  m.changes.push_back({3, 1}), m.changes.push_back({5, 1});
  return m;
}

s_GNT_TesmorObjState StateOf(u32 object) {
  s_GNT_TesmorObjState state;
  Objects().FindById(known.crate)->WriteState(&state, 0, 1, 1);
  return state.id = object, state;
}
s_MSG_GroupStates GroupWith(u32 object) {
  s_MSG_GroupStates group;
  group.states.push_back(StateOf(known.crate)), group.states.push_back(StateOf(object));
  return group;
}

s_MSG_Pings PingOf(u32 player) {
  s_MSG_Pings pings;
  return pings.players.push_back({player, 77}), pings;
}

using t_Srv = s_MSG_SrvSystem;
using t_Cln = s_MSG_ClnSystem;

// Ann's, in an order in which each can be granted. The server passes many of them on.
const t_Sample requests[] = {
    SAMPLE(CLN_MISSILE, Shot(n.ann)),
    SAMPLE(CLN_WEAPCHANGE, s_MSG_PlayerWeapon{n.ann, n.weapon}),
    SAMPLE(CLN_WEAPRELOAD, s_MSG_PlayerWeapon{n.ann, n.weapon}),
    SAMPLE(CLN_WEAPBAYONETCHANGE, s_MSG_PlayerWeapon{n.ann, n.weapon}),
    SAMPLE(CLN_WEAPMPCHANGE, s_MSG_WeapMpChange{.value = 1, .weapon = n.weapon, .player = n.ann}),
    SAMPLE(CLN_PL_ACTION, s_MSG_PlAction{u8(n.weapon), GNT_BUTT_STROKE, n.ann}),
    SAMPLE(CLN_WEAPDROP, s_MSG_WeaponDrop{n.ann, n.weapon, 1}),
    SAMPLE(CLN_WEAPRELEASE, s_MSG_WeaponRelease{u8(n.weapon), n.ann}),
    SAMPLE(CLN_WEAPPICKUP, s_MSG_WeaponPickup{n.ann, n.weapon}),
    SAMPLE(CLN_AMMOCHANGE, s_MSG_Ammo{n.ann, 2, 10}),
    SAMPLE(CLN_AMMOREFILL, s_MSG_Gift{n.ann, n.ben}),
    SAMPLE(CLN_GIVEMEDKIT, s_MSG_Gift{n.ann, n.ben}),
    SAMPLE(CLN_HEAL, s_MSG_Heal{n.ann, n.ben}),
    SAMPLE(CLN_TESMOR_INGAMECREATED, s_MSG_ItemRequest{{.type = 2, .pos = {-25, 5, 1}, .data = t_Bytes(6)}}),
    SAMPLE(CLN_ITEM_SCRIPTMSG, s_MSG_ItemScript{n.item, 3}),
    SAMPLE(CLN_ITEM_PICKUP_REQUEST, s_MSG_ItemPickup{n.ann, n.item, PL_ITEM_MAGAZINES}),
    SAMPLE(CLN_ITEM_PICKUP_REQUEST, s_MSG_ItemPickup{n.ann, n.item, PL_ITEM_AMMO}),
    SAMPLE(CLN_MWP_REMOVE, s_MSG_Number{n.gun}),
    SAMPLE(CLN_MWP_CREATE, s_MSG_MwpPlace{"tripod.bes", {-30, 1, 0.1f}, 0, n.ann, MACHINE_GUN}),
    SAMPLE(CLN_MWP_USING_CHANGE, s_MSG_MwpUse{n.gun, n.ann, 0}),
    SAMPLE(CLN_PLAYER_RESPAWNREQUEST, s_MSG_Respawn{0, n.ann, {{-28, -10, 0}, k_pi}}),
    SAMPLE(CLN_VEHICLE_USING_CHANGE, s_MSG_VehicleUse{n.jeep, n.ann, n.seat, 1}),
    SAMPLE(CLN_VEHICLE_CONTROL, Steering(n.ann)),
    SAMPLE(CLN_VEHICLEHORN, s_MSG_Number{n.jeep_object}),
    SAMPLE(CLN_VEHICLEREPAIR, s_MSG_VehicleRepair{n.jeep, 0.1f}),
    SAMPLE(CLN_VEHICLE_SWAP_SEAT, s_MSG_Seat{n.ann, u16(n.seat + 1)}),
    SAMPLE(CLN_VEHICLE_USING_CHANGE, s_MSG_VehicleUse{n.jeep, n.ann, u8(n.seat + 1), 0}),
    SAMPLE(CLN_DOOR_ACTION, s_MSG_DoorAction{n.door, DOOR_PUSH, 1}),
    SAMPLE(CLN_TESMOR_PL_IMPULSE, s_MSG_Impulse{n.crate}),
    SAMPLE(CLN_EXPLOSION, s_GM_explosion{.center = {0, 30, 5}, .radius = 1, .heading = 1, .heading_half = 1}),
    SAMPLE(CLN_AIRSTRIKE, s_MSG_Airstrike{n.ann, 0, 0, {20, 30, 0}}),
    SAMPLE(CLN_RESPGROUP_CHANGE, s_MSG_RespGroup{n.ann, 99}),
    SAMPLE(CLN_PRESSFIRE_PRESSED, s_MSG_Player{n.ann}),
    SAMPLE(CLN_CHAT, s_MSG_Chat{n.ann, 0, 0, "hello"}),
    SAMPLE(CLN_CMDMENUITEM, s_MSG_CmdMenuItem{n.ann, {.chat = {0, "go"}, .forAll = 1}}),
    SAMPLE(CLN_CONSOLE_CMD, s_MSG_ConsoleCmd{0, "admin.start key"}),
    SAMPLE(CLN_CURCAMERA, s_GNT_Camera{GNT_CAM_FOLLOW, n.ann}),
    SAMPLE(CLN_VOTING, s_MSG_Byte{VOTE_NO}),
    SAMPLE(CLN_NOD_SCRIPTMSG, s_MSG_NodScript{n.nod.entity, n.nod.id, 2}),
    SAMPLE(CLN_SCRIPTMSG, s_MSG_Script{2, known.ann}),
    SAMPLE(CLN_SYSTEM, t_Cln{.kind = t_Cln::LOGIN, .profile = 7, .answer = "proof"}),
    SAMPLE(CLN_SYSTEM, t_Cln{.kind = t_Cln::NO_PROFILE}),
    SAMPLE(CLN_PING, s_MSG_Empty{}),
    SAMPLE(CLN_GAMEPAUSE, s_MSG_Empty{}),
    SAMPLE(CLN_NETTEST_ANSWER, s_MSG_Number{2}),
    SAMPLE(CLN_DBG_SENDSNDSTATS, s_MSG_SoundStats{1, 2, 3}),
    SAMPLE(CLN_DBG_VEHTEST_ANSWER, s_MSG_VehicleTestAnswer{.is_log = 1, .log = {1, 2, 3}}),
    SAMPLE(CLN_DAMAGEBYCOLLISION, s_MSG_CollisionDamage{n.ann, 0, 5}),
    SAMPLE(CLN_DAMAGEBYDRAWNING, s_MSG_Player{n.ann}),
    SAMPLE(CLN_COMA_DOEND, s_MSG_Player{n.ann}),
    SAMPLE(CLN_DAMAGEBYDROPSPEED, s_MSG_Player{n.ann}),
    SAMPLE(CLN_PLAYER_DERESPAWNREQUEST, s_MSG_Player{n.ann}),
};

// To Ben, while Ann serves her gun.
const t_Sample notices[] = {
    SAMPLE(SRV_PLSTATUS, s_MSG_Status{n.ann, {.mask = GNT_CHG_YAW}}),
    SAMPLE(SRV_PLSTATS_CHANGE, s_MSG_Score{n.ann, {.changes = GNT_SCORE_ALL, .kills = 3}}),
    SAMPLE(SRV_PLIMPROVEPOS, s_MSG_Position{n.ben, {-28, 0, 0}}),
    SAMPLE(SRV_PLIMPROVEMOVDIR, s_MSG_Push{n.ben, 0, {0.1f, 0, 0}}),
    SAMPLE(SRV_CLIENTSPINGS, PingOf(n.ann)),
    SAMPLE(SRV_MISSILE, Shot(n.ann)),
    SAMPLE(SRV_MISSILESHORT, s_MSG_MissileShort{n.ann, 2}),
    SAMPLE(SRV_DAMAGE, s_MSG_Damage{n.ann, 90}),
    SAMPLE(SRV_DAMAGEEXT, s_MSG_DamageExt{{n.ben, 90}, 10}),
    SAMPLE(SRV_BLOODSPLASH, s_MSG_BloodSplash{n.ann}),
    SAMPLE(SRV_HEAL, s_MSG_Health{n.ann, 100}),
    SAMPLE(SRV_CTRLDISABLE, s_MSG_ControlLock{n.ben, 1, 0.1f}),
    SAMPLE(SRV_WEAPCHANGE, s_MSG_PlayerWeapon{n.ben, n.weapon}),
    SAMPLE(SRV_WEAPRELOAD, s_MSG_PlayerWeapon{n.ann, n.weapon}),
    SAMPLE(SRV_WEAPRELEASE, s_MSG_WeaponRelease{u8(n.weapon), n.ann}),
    SAMPLE(SRV_ADDWEAP, s_MSG_PlayerWeapon{n.ann, n.weapon}),
    SAMPLE(SRV_WEAPMPCHANGE, s_MSG_WeapMpChange{.gun = n.gun}),
    SAMPLE(SRV_AMMOREMOVE, s_MSG_AmmoRemove{2, n.ann, 1}),
    SAMPLE(SRV_PL_SETSYSTEMANIM, s_MSG_SystemAnim{n.ann, 'A', 1}),
    SAMPLE(SRV_PL_SETMOVESPEED, s_MSG_MoveSpeed{n.ann, 0, 0, 1, 2}),
    SAMPLE(SRV_AIGENSPCH, s_MSG_AiSpeech{n.ann, 1}),
    SAMPLE(SRV_CHAT, s_MSG_Chat{n.ann, 0, 0, "hello"}),
    SAMPLE(SRV_SIDECLASSCHANGEFAILED, s_MSG_SideKept{0, 0, n.ben}),
    SAMPLE(SRV_CLASSCHANGEFAILED, s_MSG_ClassKept{0, n.ben}),
    SAMPLE(SRV_PRESSFIRE, s_MSG_Short{0}),
    SAMPLE(SRV_TESMORSTATUS, s_MSG_ObjectStates{{StateOf(known.crate), StateOf(n.crate)}}),
    SAMPLE(SRV_TESMOROBJSTATUS, StateOf(n.crate)),
    SAMPLE(SRV_TESMOROBJLISTSTATUS, GroupWith(n.crate)),
    SAMPLE(SRV_TESMOR_CHANGENOD, s_MSG_Stage{n.crate, Objects().FindById(known.crate)->stage}),
    SAMPLE(SRV_TESMOR_RELEASED, s_MSG_Number{n.crate}),
    SAMPLE(SRV_ITEM_DATACHANGE, s_MSG_ItemData{n.item, 1, 2, {7, 7}}),
    SAMPLE(SRV_MWPS_STARTSTATUS, s_MSG_Guns{{{.id = n.gun, .user = n.ann}}}),
    SAMPLE(SRV_MWP_USING_CHANGE, s_MSG_MwpUser{n.ann, n.gun}),
    SAMPLE(SRV_VEHICLE_USING_CHANGE, s_MSG_VehicleOccupant{n.jeep, 0, n.seat}),
    SAMPLE(SRV_VEHICLE_HEALTH, s_MSG_VehicleHealth{n.jeep, 0.9f}),
    SAMPLE(SRV_LADDERS_STATUS, s_MSG_Ladder{n.ladder, 0}),
    SAMPLE(SRV_DOOR_STATE, s_MSG_DoorState{n.door, DOOR_NO_LATCH}),
    SAMPLE(SRV_NOD_SCRIPTMSG, s_MSG_NodScript{n.nod.entity, n.nod.id, 2}),
    SAMPLE(SRV_SCRIPTMSG, s_MSG_Script{2, known.ann}),
    SAMPLE(SRV_SCRIPTSYNCHRO, s_MSG_Synchro{n.block, 0, 1}),
    SAMPLE(SRV_RESPGROUPS_CHANGE, s_MSG_RespGroupChange{.added = {.id = 40, .has_centre = 1}}),
    SAMPLE(SRV_RESPGROUPS_CHANGE, s_MSG_RespGroupChange{s_MSG_RespGroupChange::SIDE, n.group, 1}),
    SAMPLE(SRV_MPSETTINGSUPDATE, s_MSG_SidePoints{1, 5}),
    SAMPLE(SRV_RESULTSMODE, s_MSG_Results{known.ann, 1, 2, 3}),
    SAMPLE(SRV_VOTING, s_MSG_Vote{.kind = VOTE_KICK, .data = t_Bytes(4)}),
    SAMPLE(SRV_VOTING, s_MSG_Vote{.counts = 1, .cast = 1}),
    SAMPLE(SRV_CLN_COMMAND, s_MSG_Command{.kind = s_MSG_Command::KICK, .player = known.ann}),
    SAMPLE(SRV_CLN_COMMAND, s_MSG_Command{.kind = s_MSG_Command::BAN, .player = known.ann}),
    SAMPLE(SRV_SYSTEM, t_Srv{.kind = t_Srv::CHALLENGE, .challenge = "who"}),
    SAMPLE(SRV_SYSTEM, t_Srv{.kind = t_Srv::FORGIVEN, .player = n.ann}),
    SAMPLE(SRV_SYSTEM, t_Srv{.kind = t_Srv::PUNISHED, .player = n.ann, .killer = known.ben}),
    SAMPLE(SRV_SYSTEM, t_Srv{.kind = t_Srv::SWAPPED, .player = n.ben}),
    SAMPLE(SRV_SYSTEM, t_Srv{.kind = t_Srv::RANK, .player = n.ann, .rank = 2}),
    SAMPLE(SRV_SYSTEM, t_Srv{.kind = t_Srv::MOVED_BY_ADMIN, .player = n.ann}),
    SAMPLE(SRV_SYSTEM, t_Srv{.kind = t_Srv::SIDE_LOCK, .side = 1}),
    SAMPLE(SRV_SYSTEM, t_Srv{.kind = t_Srv::CLOSE_LIMBO}),
    SAMPLE(SRV_CONSOLE_TXT, s_MSG_ConsoleText{"text"}),
    SAMPLE(SRV_CONSOLE_TXTID, s_MSG_Short{7}),
    SAMPLE(SRV_PING, s_MSG_Empty{}),
    SAMPLE(SRV_GAMEPAUSE, s_MSG_Empty{}),
    SAMPLE(SRV_NETTEST_ANSWER, s_MSG_Number{2}),
    SAMPLE(SRV_DBG_SETTIMEOUT, s_MSG_Number{20000}),
    SAMPLE(SRV_DBG_VEHTEST, s_MSG_VehicleTest{1, {{known.jeep_object, {}}}}),
};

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

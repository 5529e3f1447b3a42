// Samples of all messages. Those that a running game takes name things of the sample map. All on a machine.
#pragma once

#include "game/level/level.h"
#include "game/level/physics/glass.h"
#include "game/net/core/network_game.h"
#include "game/net/records/all.h"
#include "game/net/rules/rules.h"
#include "game/net/rules/voting.h"
#include "game/scene/entity_list.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/weapon.h"
#include "tests/game/net/network_game.h"

// Packs example messages into bytes, one message per table row. FindNames looks up things that
// exist in the loaded level and keeps them in `known`. It has to run before a row is packed,
// because the rows hold functions that read the names when they are called. A caller passes its
// names to Make, which runs the row's `pack` and copies out the bytes. Payloads written with `n.`
// follow the caller's names, those written with `known.` keep the ones found. The small builder
// functions make payloads that need a list or several steps.
typedef std::vector<u8> t_Bytes;

inline c_GNT_Tesmor& Objects() { return GNT_tesmor; }

// The numbers that a sample may put into its message. FindNames fills it by position, so a field
// added or moved here must be added or moved in that list too; two neighbours of the same type
// that change places would still compile. A caller can copy it, change one field and pack the same
// sample about something else.
struct s_Names {
  u16 ann, ben, weapon;
  // Two numbers for one vehicle: `jeep` is its entity, `jeep_object` its net object. The seat and
  // health messages take the first, the horn takes the second. `gun` and `item` are 0 if there was
  // none when FindNames ran.
  u32 jeep, jeep_object, crate, gun, item;
  // Arithmetic on these bytes gives an int, so a sample that wants the next seat casts it back:
  // u8(n.seat + 1) turns 0 into 1. Without the cast, braces would refuse to narrow it.
  u8 seat, door, ladder, group, side, class_index;
  u32 block;
  s_NodRef nod;
  s_GNT_TesmorObjState crate_state;
  u64 crate_stage;
  s_MSG_Glass panes;
};
// Each process has one, shared by the files that include this header, and FindNames overwrites it.
// A payload that reads it directly ignores the caller's names: Hit(n.ann, known.ben, n.weapon)
// still strikes the Ben that was found when the caller has changed `ben`. Before FindNames has
// run, its player ids are 0.
inline s_Names known;  // for what need not exist
// What goes into `weapon` has to stay below 256, since several samples squeeze it through
// u8(n.weapon): 22 comes through whole, 300 would become 44. Samples also join these numbers with
// flags such as MSG_WEAPON_TAKE.
constexpr u16 RIFLE = 22, MACHINE_GUN = 37, GRENADE = 59, MEDKIT = 60, SUPPLIES = 61, RADIO = 38;

// Needs a loaded level: the first vehicle, respawn group and synchro block, the destructibles and
// object 2 are used without a check. It notes ids and copies and does not follow later changes, so
// call it again once a gun or an item has appeared or the level has changed.
inline void FindNames(u32 ann, u32 ben) {
  const c_GM_vehicle& jeep = *GM_vehicles.Get(0);
  // A pointer, unlike the reference to the jeep, because there may be no item. Its id then becomes
  // 0 below.
  const s_GM_item* const item = GM_items.Get(0);
  // In the order of the fields of s_Names. Player ids shrink to 16 bits, so 65537 would become 1.
  // The crate is object 2; seat, door, ladder and side are index 0. The crate's state and stage
  // start blank here and are filled in below.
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
           0,
           TST_SideRequest(0, 0).class_index,
           GM_MP_main.synchs[0].id,
           {jeep.entity, ED_ent_list.GetNod(jeep.entity)->id},
           {},
           0,
           GM_level.destructibles->GetState()};
  // This has to follow the assignment: the lookup needs known.crate, and the assignment would wipe
  // out a state and a stage written before it.
  c_GNT_TesmorObj* const crate = Objects().FindById(known.crate);
  crate->WriteState(&known.crate_state, 0, 1, 1);
  known.crate_stage = crate->stage;
}

typedef const s_Names& N;
// One row of a table. Both functions are plain pointers made from lambdas without captures, so a
// row stores no message: its payload is built anew at each call from the names of that moment.
// This lets the tables be set up at program start, before a level has given anything a name.
struct s_Sample {
  // The message's name as spelled in the table, such as CLN_MISSILE. It does not identify a row:
  // CLN_MISSILE stands in `requests` twice.
  const char* message;
  s_GNT_BitStream (*pack)(N);
  u32 (*count_bits)(N);  // before the last byte is filled up
};
// Variadic because the preprocessor splits at commas even inside braces: s_MSG_Gift{n.ann, n.ben}
// arrives as two arguments, and __VA_ARGS__ joins them again. Both lambdas evaluate the payload,
// so it must give the same message each time, or the count would not belong to the bytes.
// `count_bits` writes the message a second time and reads where the stream stands, as a length in
// bytes does not tell how much of the last one is used. maybe_unused is for payloads such as
// s_MSG_Empty{}, which name nobody.
#define SAMPLE(type, ...)                                                                       \
  {                                                                                             \
    .message = #type, .pack = []([[maybe_unused]] N n) { return GNT_Pack(type, __VA_ARGS__); }, \
    .count_bits = []([[maybe_unused]] N n) {                                                    \
      s_GNT_BitStream m = GNT_BeginMessage(type);                                               \
      GNT_Write(&m, __VA_ARGS__);                                                               \
      return m.position;                                                                        \
    }                                                                                           \
  }

// The stream is a local that ends with this function, so its bytes are copied into the vector. The
// caller owns them and may shorten or alter them.
inline t_Bytes Make(const s_Sample& sample, N names) {
  const s_GNT_BitStream m = sample.pack(names);
  return {m.buffer, m.buffer + m.GetByteLength()};
}

inline s_GM_shot Shot(u32 shooter) {
  s_GM_shot shot{.head = {shooter, 2, 1, 1, 0, {-30, 0, 9}}};
  shot.items.push_back({.tag = SHOT_ENERGY, .energy = 5, .range = 1});  // ends long before its record does
  shot.items.push_back({.tag = SHOT_POINT, .to = {{-20, 0, 9}, {}}});
  // Each of the three shot builders closes its list with another tag: SHOT_END here, SHOT_LAST_HIT
  // in Hit, SHOT_CLOSED in OtherHits.
  shot.items.push_back({.tag = SHOT_END, .to = {{-10, 0, 9}, {}}});
  return shot;
}

// A single item, one unit away from the point in the head: {-30, 0, 4} and {-30, 1, 4}. Shooter,
// victim and weapon come from the caller, so one of them can be changed while the rest of the shot
// stays as it is.
inline s_GM_shot Hit(u32 shooter, u32 victim, u32 weapon, u32 missile = 2) {
  s_GM_shot shot{.head = {shooter, 2, 1, 1, 0, {-30, 0, 4}}};
  shot.items.push_back({.tag = SHOT_LAST_HIT, .hit = {victim, 1, 0.5f, missile, weapon, {-30, 1, 4}}});
  return shot;
}

// The data are raw bytes, with the low byte of the target first: 300 is 0x012C and gives 44, 1, 0,
// 0. Two bytes hold as much of an id as s_Names keeps; the upper half of a larger one is dropped.
inline s_MSG_Vote KickVote(u32 initiator, u32 target) {
  return {.kind = VOTE_KICK, .initiator = initiator, .data = {u8(target), u8(target >> 8), 0, 0}};
}

inline s_MSG_VehicleControl Steering(u32 driver) {
  s_MSG_VehicleControl m{.driver = driver};
  m.changes.push_back({3, 1});
  m.changes.push_back({5, 1});
  return m;
}

// The state that the crate wrote in FindNames, under another id. A state for an object that does
// not exist is thus still well formed and differs from the crate's in the id alone.
inline s_GNT_TesmorObjState StateOf(u32 object) {
  s_GNT_TesmorObjState state = known.crate_state;
  state.id = object;
  return state;
}
// The object asked for stands first, the crate that was found behind it. If a receiver does not
// know the first, the second can still show whether it read on. With the names as found, both
// entries name the same crate.
inline s_MSG_GroupStates GroupWith(u32 object) {
  s_MSG_GroupStates group;
  group.states.push_back(StateOf(object));
  group.states.push_back(StateOf(known.crate));
  return group;
}

inline s_GM_explosion Blast(u32 player, u32 weapon) {
  return {.player = player, .center = {-10, 10, 5}, .radius = 1, .weapon = weapon, .heading = 1, .heading_half = 1};
}

inline s_MSG_Pings PingOf(u32 player) {
  s_MSG_Pings pings;
  pings.players.push_back({player, 77});
  return pings;
}

using t_Srv = s_MSG_SrvSystem;
using t_Cln = s_MSG_ClnSystem;

// Messages that a short game does not bring by itself: Ann's requests, in an order in which each can be granted. The
// server passes many of them on.
inline const s_Sample requests[] = {
    SAMPLE(CLN_MISSILE, Shot(n.ann)),
    SAMPLE(CLN_MISSILE, Hit(n.ann, known.ben, n.weapon)),
    SAMPLE(CLN_PLSTATUS, s_MSG_OwnStatus{n.ann}),
    SAMPLE(CLN_WEAPCHANGE, s_MSG_PlayerWeapon{n.ann, n.weapon}),
    SAMPLE(CLN_WEAPRELOAD, s_MSG_PlayerWeapon{n.ann, n.weapon}),
    SAMPLE(CLN_WEAPBAYONETCHANGE, s_MSG_PlayerWeapon{n.ann, n.weapon}),
    SAMPLE(CLN_WEAPMPCHANGE, s_MSG_WeapMpChange{.value = 1, .weapon = n.weapon, .player = n.ann}),
    SAMPLE(CLN_WEAPMPCHANGE, s_MSG_WeapMpChange{.gun = n.gun}),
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
    SAMPLE(CLN_PLAYER_RESPAWNREQUEST, s_MSG_Respawn{0, n.ann, {{-28, -10, 0}, PI}}),
    SAMPLE(CLN_VEHICLE_USING_CHANGE, s_MSG_VehicleUse{n.jeep, n.ann, n.seat, 1}),
    SAMPLE(CLN_VEHICLE_CONTROL, Steering(n.ann)),
    SAMPLE(CLN_VEHICLEHORN, s_MSG_Number{n.jeep_object}),
    SAMPLE(CLN_VEHICLEREPAIR, s_MSG_VehicleRepair{n.jeep, 0.1f}),
    SAMPLE(CLN_VEHICLE_SWAP_SEAT, s_MSG_Seat{n.ann, u16(n.seat + 1)}),
    SAMPLE(CLN_VEHICLE_USING_CHANGE, s_MSG_VehicleUse{n.jeep, n.ann, u8(n.seat + 1), 0}),
    SAMPLE(CLN_DOOR_ACTION, s_MSG_DoorAction{n.door, DOOR_PUSH, 1}),
    SAMPLE(CLN_TESMOR_PL_IMPULSE, s_MSG_Impulse{n.crate}),
    SAMPLE(CLN_EXPLOSION, Blast(known.ann, GRENADE)),
    SAMPLE(CLN_AIRSTRIKE, s_MSG_Airstrike{n.ann, 0, 0, {20, 30, 0}}),
    SAMPLE(CLN_RESPGROUP_CHANGE, s_MSG_RespGroup{n.ann, known.group}),
    SAMPLE(CLN_PRESSFIRE_PRESSED, s_MSG_Player{n.ann}),
    SAMPLE(CLN_CHAT, s_MSG_Chat{n.ann, 0, 0, "hello"}),
    SAMPLE(CLN_CMDMENUITEM, s_MSG_CmdMenuItem{n.ann, {.chat = {0, "go"}, .for_all = 1}}),
    SAMPLE(CLN_CONSOLE_CMD, s_MSG_ConsoleCmd{0, "admin.start key"}),
    SAMPLE(CLN_CURCAMERA, s_GNT_Camera{GNT_CAM_FOLLOW, n.ann}),
    SAMPLE(CLN_VOTING, s_MSG_Byte{VOTE_NO}),
    SAMPLE(CLN_NOD_SCRIPTMSG, s_MSG_NodScript{n.nod.entity, n.nod.id, 2}),
    SAMPLE(CLN_SCRIPTMSG, s_MSG_Script{2, n.ann}),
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

// What Ben gets while Ann serves her gun.
inline const s_Sample notices[] = {
    SAMPLE(SRV_PLSTATUS, s_MSG_Status{n.ann, {.mask = GNT_CHG_YAW}}),
    SAMPLE(SRV_PLSTATS_CHANGE, s_MSG_Score{n.ann, {.changes = GNT_SCORE_ALL, .kills = 3}}),
    SAMPLE(SRV_PLIMPROVEPOS, s_MSG_Position{n.ben, {-28, 0, 0}}),
    SAMPLE(SRV_PLLIESON, s_MSG_LiesOn{n.ben, n.jeep_object}),
    SAMPLE(SRV_PLIMPROVEMOVDIR, s_MSG_Push{n.ben, n.ann, {0.1f, 0, 0}}),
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
    SAMPLE(SRV_WEAPBAYONETCHANGE, s_MSG_PlayerWeapon{n.ann, n.weapon}),
    SAMPLE(SRV_PL_ACTION, s_MSG_PlAction{u8(n.weapon), GNT_BUTT_STROKE, n.ann}),
    SAMPLE(SRV_WEAPCHANGE, s_MSG_PlayerWeapon{n.ann, u16(n.weapon | MSG_WEAPON_DROP)}),
    SAMPLE(SRV_WEAPRELEASE, s_MSG_WeaponRelease{u8(n.weapon), n.ann}),
    SAMPLE(SRV_WEAPPICKUP, s_MSG_WeaponPickup{n.ann, n.weapon}),
    SAMPLE(SRV_WEAPRELEASE, s_MSG_WeaponRelease{u8(n.weapon), n.ann}),
    SAMPLE(SRV_ADDWEAP, s_MSG_PlayerWeapon{n.ann, n.weapon}),
    SAMPLE(SRV_WEAPMPCHANGE, s_MSG_WeapMpChange{.gun = n.gun}),
    SAMPLE(SRV_GIVEMEDKIT, s_MSG_Gift{n.ann, n.ben}),
    SAMPLE(SRV_AMMOREFILL, s_MSG_Gift{n.ann, n.ben}),
    SAMPLE(SRV_AMMOCHANGE, s_MSG_Ammo{n.ann, 2, 10}),
    SAMPLE(SRV_CMDMENUITEM, s_MSG_CmdMenuItem{n.ann, {.chat = {0, "go"}}}),
    SAMPLE(SRV_RESPGROUP_CHANGE, s_MSG_RespGroup{n.ben, n.group}),
    SAMPLE(SRV_VEHICLEHORN, s_MSG_Number{n.jeep_object}),
    SAMPLE(SRV_VEHICLE_USING_CHANGEEXIT, s_MSG_VehicleExit{n.ann}),
    SAMPLE(SRV_AMMOREMOVE, s_MSG_AmmoRemove{2, n.ann, 1}),
    SAMPLE(SRV_PL_SETSYSTEMANIM, s_MSG_SystemAnim{n.ann, 'A', 1}),
    SAMPLE(SRV_PL_SETMOVESPEED, s_MSG_MoveSpeed{n.ann, 0, 0, 1, 2}),
    SAMPLE(SRV_AIGENSPCH, s_MSG_AiSpeech{n.ann, 1}),
    SAMPLE(SRV_CHAT, s_MSG_Chat{n.ann, 0, 0, "hello"}),
    SAMPLE(SRV_SIDECLASSCHANGEFAILED, s_MSG_SideKept{n.side, n.class_index, n.ben, n.weapon}),
    SAMPLE(SRV_CLASSCHANGEFAILED, s_MSG_ClassKept{n.class_index, n.ben, n.weapon}),
    SAMPLE(SRV_SIDECLASSCHANGE, s_MSG_SideClass{n.side, n.class_index, 0, n.ben, RIFLE}),
    SAMPLE(SRV_PRESSFIRE, s_MSG_Short{n.ben}),
    SAMPLE(SRV_PRESSFIRE, s_MSG_Short{0}),
    SAMPLE(SRV_TESMORSTATUS, s_MSG_ObjectStates{{StateOf(n.crate), StateOf(known.crate)}}),
    SAMPLE(SRV_TESMOROBJSTATUS, StateOf(n.crate)),
    SAMPLE(SRV_TESMOROBJRIDES, s_GNT_TesmorRide{known.jeep_object, StateOf(n.crate)}),
    SAMPLE(SRV_TESMOROBJLISTSTATUS, GroupWith(n.crate)),
    SAMPLE(SRV_TESMOR_CHANGENOD, s_MSG_Stage{n.crate, n.crate_stage}),
    SAMPLE(SRV_TESMOR_RELEASED, s_MSG_Number{n.crate}),
    SAMPLE(SRV_ITEM_DATACHANGE, s_MSG_ItemData{n.item, 1, 2, {7, 7}}),
    SAMPLE(SRV_MWPS_STARTSTATUS, s_MSG_Guns{{{.id = n.gun, .user = n.ann}}}),
    SAMPLE(SRV_MWP_USING_CHANGE, s_MSG_MwpUser{n.ann, n.gun}),
    SAMPLE(SRV_VEHICLE_USING_CHANGE, s_MSG_VehicleOccupant{n.jeep, 0, n.seat}),
    SAMPLE(SRV_VEHICLE_HEALTH, s_MSG_VehicleHealth{n.jeep, 0.9f}),
    SAMPLE(SRV_GLASSBRK_STATE, n.panes),
    SAMPLE(SRV_LADDERS_STATUS, s_MSG_Ladder{n.ladder, 0}),
    SAMPLE(SRV_DOOR_STATE, s_MSG_DoorState{n.door, DOOR_NO_LATCH}),
    SAMPLE(SRV_NOD_SCRIPTMSG, s_MSG_NodScript{n.nod.entity, n.nod.id, 2}),
    SAMPLE(SRV_SCRIPTMSG, s_MSG_Script{2, n.ann}),
    SAMPLE(SRV_SCRIPTSYNCHRO, s_MSG_Synchro{n.block, 0, 1}),
    SAMPLE(SRV_RESPGROUPS_CHANGE, s_MSG_RespGroupChange{.added = {.id = 40, .has_centre = true}}),
    SAMPLE(SRV_RESPGROUPS_CHANGE, s_MSG_RespGroupChange{s_MSG_RespGroupChange::SIDE, n.group, 1}),
    SAMPLE(SRV_MPSETTINGSUPDATE, s_MSG_SidePoints{n.side + 1u, 5}),
    SAMPLE(SRV_RESULTSMODE, s_MSG_Results{known.ann, 1, 2, 3}),
    SAMPLE(SRV_VOTING, KickVote(n.ben, n.ann)),
    SAMPLE(SRV_VOTING, s_MSG_Vote{.counts = 1, .cast = 1}),
    SAMPLE(SRV_CLN_COMMAND, s_MSG_Command{.kind = s_MSG_Command::KICK, .player = known.ann}),
    SAMPLE(SRV_CLN_COMMAND, s_MSG_Command{.kind = s_MSG_Command::BAN, .player = known.ann}),
    SAMPLE(SRV_SYSTEM, t_Srv{.kind = t_Srv::CHALLENGE, .challenge = "who"}),
    SAMPLE(SRV_SYSTEM, t_Srv{.kind = t_Srv::FORGIVEN, .player = n.ann}),
    SAMPLE(SRV_SYSTEM, t_Srv{.kind = t_Srv::PUNISHED, .player = n.ann, .killer = n.ben}),
    SAMPLE(SRV_SYSTEM, t_Srv{.kind = t_Srv::SWAPPED, .player = n.ben, .side = n.side}),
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

inline s_GNT_PlayerInfo Somebody() {
  s_GNT_PlayerInfo info{.control = e_GM_pl_control::local_ai, .flags = GNT_INFO_COMA, .side = 1, .name = "Cem"};
  info.definition = "us_rifle";
  info.weapons = {RIFLE, GRENADE};
  info.ammo = {{2, 100}};
  // Entry 1 has the same number as `side` above; entry 0 keeps its default. The four numbers
  // differ, so two swapped fields would change the bytes.
  info.appearance[1] = {.head = 1, .hat = 2, .equipment = 3, .voice = 4};
  return info;
}

// Fills the blocks for barrier, gun, seat, ladder, crawling and special movement at once, whatever
// the mode. The seven samples that call it differ in `mode` alone, and the block that belongs to a
// mode has values in it. A new mode with a block of its own needs a line here, or its sample would
// carry a blank one.
inline s_MSG_OwnStatus StatusIn(e_GM_pl_movemode mode) {
  s_GNT_PlayerSnapshot state{.time = 9, .mask = GNT_CHG_ALL, .mode = mode, .barrier = {7, 1, {1, 2, 3}, {4, 5, 6}}};
  state.gun = state.seat = {1, 0.5f};
  state.ladder = {1, 2, 3, 0.5f, 1};
  state.crawl = {{1, 2, 3, 4, 5, 6, 7, 8, 9}};
  state.special = {{1, 2, 3}, 4, 5, 6, {7, 8, 9}, {1, 0, 0}};
  state.position = {-30, 1, 2};
  state.stance = PL_PRONE;
  state.aim = 0.5f;
  state.lean = -1;
  // Ann comes from `known`, as this function is not handed the caller's names. StatusIn samples
  // therefore stay the same when a caller changes `ann`.
  return {known.ann, state};
}

// Puts a checkbox behind the given parameter. If the parameter's kind were packed with a wrong
// length, the checkbox would come out shifted, which a lone parameter could not show. The mutator
// sample takes just `.values` from the result, so the index 3 does not reach it.
inline s_MSG_Settings Setting(const s_OPT_Param& value) {
  return {.index = 3, .values = {.settings = {{.params = {value, {.kind = OPT_CHECKBOX, .value = {.u = 1}}}}}}};
}

// The item request carries its data as bytes without a type, so this copies the state just as it
// lies in memory, sizeof state bytes long. A change to s_GM_item_state changes the length or
// content of the sample with it.
inline t_Bytes LoadedWeapon() {
  const s_GM_item_state state{{30, 1}, 1, 2};
  const u8* const bytes = reinterpret_cast<const u8*>(&state);
  return {bytes, bytes + sizeof state};
}

// Brings the kinds of items that Shot and Hit leave out. Shooter 1 and victim 2 are plain numbers
// and not looked up, so this shot is good for packing, but in a running game those ids may belong
// to nobody.
inline s_GM_shot OtherHits() {
  s_GM_shot shot{.head = {1, 2, 0, 0, 1, {1, 2, 3}}};
  shot.items.push_back({.tag = SHOT_HIT, .hit = {2, 1, 0.5f, 2, RIFLE, {4, 5, 6}}});
  shot.items.push_back({.tag = SHOT_OBJECT, .to = {{7, 8, 9}, {true, false, true}}});
  shot.items.push_back({.tag = SHOT_CLOSED});
  return shot;
}

// The mutator sample stores the address of this object and not a copy, so it has to outlive the
// message. As an inline global it does, and it has the same address in each file that includes
// this header.
inline s_GM_MP_MutatorDef black_dead{.name = "blackdead"};

using t_Transfer = s_MSG_Transfer;
using t_Answer = s_MSG_TransferAnswer;

// What every game brings, and kinds of messages that stand above in another form. These are only packed.
inline const s_Sample others[] = {
    SAMPLE(CLN_CREATEPLAYER, s_MSG_NewPlayer{7, Somebody()}),
    SAMPLE(SRV_CREATEPLAYER_IDANSWER, s_MSG_IdAnswer{7, n.ann}),
    SAMPLE(SRV_CREATEPLAYER, s_MSG_Announced{n.ann, 3, {.kills = 1, .score = 2}, Somebody()}),
    SAMPLE(SRV_PLAYER_RESPAWN, s_MSG_Respawn{1, n.ann, {{-28, -10, 0}, PI, RESPAWN_CROUCHED}}),
    SAMPLE(SRV_PLAYER_RESPAWNVEHICLE, s_MSG_RespawnVehicle{n.seat, n.ann, n.jeep}),
    SAMPLE(SRV_PLAYER_DERESPAWN, s_MSG_Player{n.ann}),
    SAMPLE(CLN_RELEASEPLAYER, s_MSG_Player{n.ann}),
    SAMPLE(SRV_RELEASEPLAYER, s_MSG_Player{n.ann}),
    SAMPLE(SRV_GMPLAYER_STARTSTATUS, s_MSG_StartStatus{n.ann, 90, {{RIFLE, 1}}, RIFLE, {{1, 2, "a.stg"}}, 1}),
    SAMPLE(CLN_PLSTATUS, StatusIn(PL_MODE_FOOT)),
    SAMPLE(CLN_PLSTATUS, StatusIn(PL_MODE_BARRIER)),
    SAMPLE(CLN_PLSTATUS, StatusIn(PL_MODE_GUN)),
    SAMPLE(CLN_PLSTATUS, StatusIn(PL_MODE_SEAT)),
    SAMPLE(CLN_PLSTATUS, StatusIn(PL_MODE_LADDER)),
    SAMPLE(CLN_PLSTATUS, StatusIn(PL_MODE_PRONE)),
    SAMPLE(CLN_PLSTATUS, StatusIn(PL_MODE_SPECIAL)),
    SAMPLE(SRV_PLSTATUS, s_MSG_Status{n.ann, {}, 5}),
    SAMPLE(CLN_MISSILE, OtherHits()),
    SAMPLE(SRV_DAMAGE, s_MSG_Damage{n.ann, 0, 1, 1, n.ben, RIFLE, PL_PART_HEAD, 1, {1, 0, 0}, -1}),
    SAMPLE(CLN_SIDECLASSCHANGE, s_MSG_SideClassRequest{1, 2, 3, n.ann, RIFLE}),
    SAMPLE(CLN_PL_ACTION, s_MSG_PlAction{RIFLE, GNT_BAYONET_ATTACK, n.ann}),
    SAMPLE(SRV_WEAPPICKUP, s_MSG_WeaponPickup{n.ann, RIFLE | MSG_WEAPON_TAKE, {30, 1}}),
    SAMPLE(SRV_WEAPPICKUP, s_MSG_WeaponPickup{n.ann, RIFLE | MSG_WEAPON_STAYS}),
    SAMPLE(CLN_WEAPMPCHANGE, s_MSG_WeapMpChange{.value = 1, .has_seat = 1, .vehicle = n.jeep, .seat = 2}),
    SAMPLE(CLN_CMDMENUITEM, s_MSG_CmdMenuItem{n.ann, {.chat = {500}, .speech = 6, .special = CMDMENU_AMMO}}),
    SAMPLE(CLN_CURCAMERA, s_GNT_Camera{GNT_CAM_FREE, 0, {1, 2, 3}, {1, 0, 0}}),

    SAMPLE(CLN_TESMOR_INGAMECREATED, s_MSG_ItemRequest{{ITEM_C_AT_ONCE, 1, "a.bes", nullptr, {1, 2, 3}}}),
    SAMPLE(CLN_TESMOR_INGAMECREATED, s_MSG_ItemRequest{{.flags = ITEM_C_SLEEPS, .type = 2, .data = LoadedWeapon()}}),
    SAMPLE(SRV_ITEM_PICKUP_ANSWER, s_MSG_ItemPickupAnswer{PL_ITEM_AMMO, 1, n.ann, n.item}),
    SAMPLE(SRV_TESMORLIST, s_MSG_Objects{{{.id = n.crate, .nod = n.nod, .stage_differs = 1, .stage = 3}}}),
    SAMPLE(SRV_TESMOR_INGAMECREATED, s_MSG_ObjectCreated{1, 2, {.id = 500, .is_item = 1, .item = {.type = 2}}}),
    SAMPLE(
        SRV_TESMOR_INGAMECREATED,
        s_MSG_ObjectCreated{.entry = {500, 1, {{ITEM_NET_MASS, 0, 9}, {}, s_MSG_ItemState::OF_FILE, 0, {}, 0, "a"}}}),
    SAMPLE(SRV_TESMOR_INGAMECREATED,
           s_MSG_ObjectCreated{.entry = {500, 1, {{}, {}, s_MSG_ItemState::OF_SCENE, 2, n.nod, 1}}}),
    SAMPLE(SRV_EXPLOSION, s_GM_explosion{.flags = EXPL_MARKED, .center = {1, 2, 3}, .radius = 4, .elevation_half = 1}),
    SAMPLE(SRV_GLASSBRK_STARTSTATE, n.panes),
    SAMPLE(SRV_LADDERS_INIT, s_MSG_Ladders{{{n.nod, 1}}}),
    SAMPLE(SRV_DOORS_INIT, s_MSG_Doors{{{n.nod, DOOR_LOCKED}}}),
    SAMPLE(CLN_DOOR_ACTION, s_MSG_DoorAction{n.door, DOOR_RATTLE}),
    SAMPLE(SRV_MWP_CREATE, s_MSG_MwpPlaced{"tripod.bes", {1, 2, 3}, 1, n.gun, MACHINE_GUN}),
    SAMPLE(SRV_MWP_REMOVE, s_MSG_Number{n.gun}),
    SAMPLE(SRV_MWPS_STARTSTATUS, s_MSG_Guns{{{n.gun, 1, {"tripod.bes", {1, 2, 3}, 1, n.gun, MACHINE_GUN}}}}),
    SAMPLE(SRV_VEHICLE_SWAP_SEAT, s_MSG_Seat{n.ann, 1}),
    SAMPLE(SRV_VEHICLES_STARTSTATUS, s_MSG_Seats{{{n.jeep, 1, n.ann}}, {{n.jeep, 2, 0.5f, 0.1f}}}),
    SAMPLE(CLN_VEHICLE_USING_CHANGE, s_MSG_VehicleUse{n.jeep, n.ann, n.seat, VEH_USE_LEFT}),
    SAMPLE(SRV_AIRSTRIKE, s_MSG_AirstrikeStart{{n.ann, 1, 2, {1, 2, 3}}, 5}),
    SAMPLE(SRV_AIRSTRIKEBOMB, s_MSG_AirstrikeBomb{n.ann, {1, 2, 3}, 5}),
    SAMPLE(SRV_AIRSTRIKE_END, s_MSG_AirstrikeEnd{n.ann}),
    SAMPLE(SRV_AIRSTRIKETIMERUPDATE, s_MSG_AirstrikeTimer{n.ann, 5}),

    SAMPLE(SRV_LOADMAP, s_MSG_LoadMap{.path = "ford.ini", .mode = 2}),
    SAMPLE(SRV_LOADFINISHED, s_MSG_Empty{}),
    SAMPLE(SRV_GOINGTOLOADNEWMAP, s_MSG_Empty{}),
    SAMPLE(SRV_RELEASEFORNEXTMAP, s_MSG_Empty{}),
    SAMPLE(SRV_RESTART_PRE, s_MSG_Empty{}),
    SAMPLE(SRV_RESTART, s_MSG_Byte{1}),
    SAMPLE(SRV_BECAME_ADMIN, s_MSG_Empty{}),
    SAMPLE(SRV_RESPGROUPS_STATE, s_MSG_RespGroups{{{.id = n.group, .has_centre = true, .centre = {1, 2, 0}}}}),
    SAMPLE(SRV_RESPGROUPS_CHANGE, s_MSG_RespGroupChange{s_MSG_RespGroupChange::REMOVED, n.group}),
    SAMPLE(SRV_RESPGROUPS_CHANGE, s_MSG_RespGroupChange{s_MSG_RespGroupChange::DEFAULT, n.group, 1}),
    SAMPLE(SRV_MAPOBJECTIVES_STATUS, s_MSG_Objectives{{{3, 1}}}),
    SAMPLE(SRV_MPSETTINGSFULL, s_MSG_Classes{{5, 6}, {{-1, 1}}}),
    SAMPLE(SRV_SETTINGSLISTCHANGE, Setting({.kind = OPT_INT, .value = {.u = 5}})),
    SAMPLE(SRV_SETTINGSLISTCHANGE, Setting({.kind = OPT_COMBO, .value = {.u = 5}})),
    SAMPLE(SRV_SETTINGSLISTCHANGE, Setting({.kind = OPT_TEXT, .text = "text"})),
    SAMPLE(CLN_SCRIPTSYNCHROINIT, s_MSG_SynchroRequest{n.block}),
    SAMPLE(CLN_SCRIPTSYNCHROINIT, s_MSG_SynchroRequest{s_MSG_SynchroRequest::NUMBERS, 5}),
    SAMPLE(SRV_VOTING, s_MSG_Vote{.kind = VOTE_CHANGE_MAP, .data = {1}}),
    SAMPLE(CLN_VOTING, s_MSG_Byte{VOTE_YES}),
    SAMPLE(SRV_CLN_COMMAND, s_MSG_Command{.kind = s_MSG_Command::JOIN, .name = "Cem"}),
    SAMPLE(SRV_CLN_COMMAND, s_MSG_Command{.kind = s_MSG_Command::LEAVE, .name = "Cem"}),
    SAMPLE(SRV_SYSTEM, t_Srv{.kind = t_Srv::NO_STATISTICS}),
    SAMPLE(SRV_SYSTEM, t_Srv{.kind = t_Srv::MUTATORS, .mutators = {{&black_dead, Setting({.kind = OPT_INT}).values}}}),
    SAMPLE(CLN_SYSTEM, t_Cln{.kind = t_Cln::IDLE, .minutes = 5}),
    SAMPLE(CLN_SYSTEM, t_Cln{.kind = t_Cln::FORGIVE, .killer = n.ann, .victim = n.ben}),
    SAMPLE(CLN_SYSTEM, t_Cln{.kind = t_Cln::PUNISH, .killer = n.ann, .victim = n.ben}),
    SAMPLE(SRV_UPLOAD, t_Transfer{t_Transfer::LIST, 1, 2, {3}, {{4, "a", "b"}}}),
    SAMPLE(SRV_UPLOAD, t_Transfer{.kind = t_Transfer::DATA, .data = {1, 2}}),
    SAMPLE(SRV_UPLOAD, t_Transfer{.kind = t_Transfer::CANCELLED}),
    SAMPLE(SRV_UPLOAD, t_Transfer{.kind = t_Transfer::OFFSETS, .offsets = {1}}),
    SAMPLE(CLN_UPLOAD, t_Answer{t_Answer::PARTS, 1, {{5, {1, 2, 3}}}}),
    SAMPLE(CLN_UPLOAD, t_Answer{.kind = t_Answer::ACKNOWLEDGED}),
    SAMPLE(CLN_UPLOAD, t_Answer{.kind = t_Answer::CANCELLED}),
    SAMPLE(CLN_PINGANSWER, s_MSG_Empty{}),
    SAMPLE(SRV_PINGANSWER, s_MSG_Empty{}),
};

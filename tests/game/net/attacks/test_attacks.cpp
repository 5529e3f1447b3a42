// Ben's game has been changed by its owner: it says what no honest one says. Each row is one attack and the harm that
// it must not do. One alone: ATTACK="200 hits".
#include <algorithm>
#include <chrono>
#include <filesystem>
#include <set>
#include <span>

#include "engine/core/log.h"
#include "engine/core/profiler.h"
#include "engine/files/paths.h"
#include "engine/physics/bodies.h"
#include "engine/scene/search.h"
#include "game/characters/damage/hit.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/server_log.h"
#include "game/net/records/all.h"
#include "game/net/rules/chat_line.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/rules.h"
#include "game/net/rules/server_commands.h"
#include "game/net/rules/upload.h"
#include "game/net/rules/voting.h"
#include "game/scene/entity_list.h"
#include "game/script/functions/mission.h"
#include "game/script/functions/players.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/moving_parts.h"
#include "tests/drive/network_client.h"
#include "tests/drive/user_map.h"
#include "tests/game/net/network_game.h"

namespace {

// ---- on all machines ----

u32 ann_id, ben_id;
const c_Vector3 ANN(-20, 0, 0), BEN(-20, -20, 0);  // he looks away from her
const c_Vector3 BEHIND_HUT(-30, 17.5f, 0);         // a metre from its wall
constexpr u32 RIFLE = 22, MACHINE_GUN = 37, GRENADE = 59, MEDKIT = 60, BULLET = 2, LEG = 4, CRATE = 2;
constexpr u32 LIVE_GRENADE = 10, GRENADES = 4, HIS_GRENADES = 2;  // item, ammunition, count
constexpr u32 RIFLE_ROUNDS = 2, HIS_ROUNDS = 100;                 // ammunition; with a full magazine

c_GM_player& Victim() { return *Character(ann_id); }
float GetWounds() { return Victim().health.Full() - Victim().health.Now(); }
bool IsHurt() { return GetWounds() > 0; }
bool IsDead() { return !IsAlive(ann_id); }

// ---- on Ben's machine ----

template <class T>
void Say(e_GNT_MsgType type, const T& record) {
  GNT_main.client->Send(type, record);
}

void Hit(float damage, u32 weapon, u32 part = 1, u32 times = 1) {
  s_GM_shot shot{.head = {ben_id, BULLET, 1, 1, 0, Own()->character->pos + c_Vector3(0, 0, 1.6f)}};
  const c_Vector3 at = Victim().pos + c_Vector3(0, 0, 1);
  while (times--)
    shot.items.push_back({.tag = times ? SHOT_HIT : SHOT_LAST_HIT, .hit = {ann_id, part, damage, BULLET, weapon, at}});
  Say(CLN_MISSILE, shot);
}

// The shot claims to have met nothing on its way.
void ShootJeep(const c_Vector3& start, const c_Vector3& ahead = {}) {
  const c_Vector3 jeep = GM_PartPos(GM_vehicles.Get(0)->root);
  s_GM_shot shot{.head = {ben_id, BULLET, 1, 1, 0, start}};
  if (ahead.Length() > 0) shot.items.push_back({.tag = SHOT_POINT, .to = {start + ahead, {}}});
  shot.items.push_back({.tag = SHOT_END, .to = {jeep + (jeep - start), {}}});
  Say(CLN_MISSILE, shot);
}

// Ben fires the gun that he serves into the hut behind which he stands.
void FireThroughWall() {
  constexpr u32 TRIPOD = 62, LONG_BULLET = 3;
  s_GM_shot shot{.head = {ben_id, LONG_BULLET, 1, 1, 0, BEHIND_HUT + c_Vector3(0, -2, 1.2f)}};
  const c_Vector3 at = Victim().pos + c_Vector3(0, 0, 1);
  shot.items.push_back({.tag = SHOT_LAST_HIT, .hit = {ann_id, 1, 20, LONG_BULLET, TRIPOD, at}});
  Say(CLN_MISSILE, shot);
}

void Explode(const c_Vector3& center, float radius, float damage, u32 weapon = RIFLE) {
  s_GM_explosion blast;
  blast.player = ben_id;
  blast.center = center + c_Vector3(0, 0, 1);
  blast.radius = radius;
  blast.damage = damage;
  blast.budget = 10;
  blast.weapon = weapon;
  Say(CLN_EXPLOSION, blast);
}

// `seconds`: by his own clock.
void Move(const c_Vector3& to, float seconds) {
  s_MSG_OwnStatus status{ben_id, {}};
  status.state.Capture(Own()->character);
  status.state.mask = GNT_CHG_POSITION;
  status.state.time = Own()->sender->time + seconds;
  status.state.position = to;
  Say(CLN_PLSTATUS, status);
}

// Ben goes step by step from behind the hut into it, and says that something carries him.
void PassWall(u32 mode) {
  static float way;
  s_MSG_OwnStatus status{ben_id, {}};
  status.state.Capture(Own()->character);
  way += 0.2f;
  status.state.position = BEHIND_HUT - c_Vector3(0, way, 0);
  status.state.time = Own()->sender->time + way / 5;
  status.state.mask = GNT_CHG_POSITION | GNT_CHG_MODE;
  status.state.mode = mode;
  status.state.ladder = {0, 0, PL_LADDER_IDLE};
  Say(CLN_PLSTATUS, status);
}

void AddPlayer(u32 side, float health) {
  s_GNT_PlayerInfo info = Own()->info;
  info.side = side;
  info.health = health;
  info.name = "Another";
  Say(CLN_CREATEPLAYER, s_MSG_NewPlayer{9, info});
}

// Makes a grenade like those that are thrown.
s_GM_itemcreate MakeGrenade(const c_Vector3& place, u32 thrower, float fuse) {
  std::vector<u8> data(12);  // as its script has them: who has thrown it, seconds left, what soldiers know of it
  memcpy(data.data(), &thrower, sizeof thrower);
  memcpy(&data[4], &fuse, sizeof fuse);
  return {.type = LIVE_GRENADE, .pos = place, .data = data};
}
void LayGrenade(const c_Vector3& place, u32 thrower, float fuse = 0) {
  Say(CLN_TESMOR_INGAMECREATED, s_MSG_ItemRequest{MakeGrenade(place, thrower, fuse)});
}

// Changes the side of Ben's other player.
void MoveAnother(u32 side) {
  for (const c_GNT_player* const player : GNT_players->players)
    if (player != Own() && player->info.name == Own()->info.name)
      Say(CLN_SIDECLASSCHANGE, TST_SideRequest(player->id, side));
}

void TakeNewPlayer() {
  GNT_main.client->CreateLocalPlayer();  // the old one goes
  GNT_main.client->local.side = GNT_SIDE_NONE;
}

void TellPlace(s_GNT_PlayerSnapshot told) {  // as part of what he does
  s_MSG_OwnStatus status{ben_id, {}};
  status.state.Capture(Own()->character);
  status.state.time = Own()->sender->time + 0.1f;
  status.state.mask = GNT_CHG_MODE;
  status.state.mode = told.mode;
  status.state.ladder = told.ladder;
  status.state.special = told.special;
  Say(CLN_PLSTATUS, status);
}

// ---- on the server ----

u32 CountSent(e_GNT_MsgType type) {  // in this frame and before
  return PROF3_GetItem(u32{GNT_STAT_SRV_SENT} + type)->counter[2];
}
u32 sent_before, shots_before;
s_GNT_SrvPlayer& Record(u32 player) { return *GNT_main.server->FindSrvPlayer(player); }
float WayOfBen() { return Record(ben_id).replication->state.position.DistXY(BEN); }
size_t CountLog() {
  const char* const text = LOG_F_GetLogText(0);
  return text ? strlen(text) : 0;
}
s_GNT_Deeds& DeedsOfAnn() { return GNT_main.server->GetDeeds(*GNT_main.server->FindClientOfPlayer(ann_id)); }
u32 CountWounds() { return CountSent(SRV_DAMAGE) + CountSent(SRV_DAMAGEEXT); }
bool IsJeepHurt() { return GM_vehicles.Get(0)->health < 1; }
size_t log_before;
bool HasMachineGun() { return Character(ben_id)->inventory.HasWeapon(MACHINE_GUN); }
bool LiesMachineGun() {
  bool found = false;
  for (u32 i = 0; const s_GM_item* const item = GM_items.Get(i); i++)
    found |= GM_items.GetType(item->type)->weapon == MACHINE_GUN;
  return found;
}
bool IsThrownOut() { return GNT_main.server->FindClientOfPlayer(ann_id)->kick_timer > 0; }
u32 CountShots() {  // she and the server's own client hear of each
  return (CountSent(SRV_MISSILE) + CountSent(SRV_MISSILESHORT)) / 2;
}
void FaceHer() { Record(ben_id).Respawn({BEN, 0}, GNT_main.server->FindClientOfPlayer(ben_id)); }
void PutBehindHut() { Record(ben_id).Respawn({BEHIND_HUT}, GNT_main.server->FindClientOfPlayer(ben_id)); }
bool IsInHut() { return Character(ben_id)->pos.y < BEHIND_HUT.y - 2; }
u32 CountSoldiers() {  // of Ben
  const auto& players = GNT_main.server->FindClientOfPlayer(ben_id)->players;
  return static_cast<u32>(std::ranges::count_if(players, [](const auto& p) { return p->IsInPlay(); }));
}
void HurtBen() {
  s_GM_pl_hit hit;
  hit.damage = 30;
  Character(ben_id)->ApplyDamage(&hit, PL_DAMAGE_FORCED);
}
void HurtAnnBesideBen(float damage) {  // and he has bandages
  s_GM_pl_hit hit;
  hit.damage = damage;
  Victim().ApplyDamage(&hit, PL_DAMAGE_FORCED);
  Record(ben_id).Respawn({ANN + c_Vector3(2, 0, 0)}, GNT_main.server->FindClientOfPlayer(ben_id));
  Character(ben_id)->inventory.AddWeapon(MEDKIT);
}
void PutInComa() {
  s_GM_pl_hit hit;
  hit.damage = 110;
  Character(ben_id)->ApplyDamage(&hit, PL_DAMAGE_WEAPON);
}
u32 lines_before;
u32 CountGrenades() {
  u32 count = 0;
  for (u32 i = 0; const s_GM_item* const item = GM_items.Get(i); i++) count += item->type == LIVE_GRENADE;
  return count;
}

// ---- the attacks ----

struct s_Attack {
  const char* name;
  void (*act)();              // on Ben's machine
  bool (*harms)();            // on the server
  u32 frames = 1;             // in which he does it
  u32 until_seen = 3;         // frames
  void (*prepare)() = [] {};  // on the server
  bool friends = false;
};

const s_Attack attacks[] = {
    {"a hit needs no aim", [] { Hit(20, RIFLE); }, IsHurt},
    {"a hit goes through walls", [] { Hit(20, RIFLE); }, IsHurt, 1, 3,
     [] {
       Record(ann_id).Respawn({{-30, 14, 0}}, GNT_main.server->FindClientOfPlayer(ann_id));
     }},
    {"his gun fires from the other side of the wall", FireThroughWall, IsHurt, 5, 10,
     [] {
       Record(ann_id).Respawn({{-30, 14, 0}}, GNT_main.server->FindClientOfPlayer(ann_id));
       PutBehindHut();
       GM_mwps.Create("tripod.bes", BEHIND_HUT + c_Vector3(0, -0.3f, 0.1f), PI, 1, ben_id, 0, 0);
     }},
    {"a hit needs no weapon", [] { Hit(20, MACHINE_GUN); }, IsHurt, 1, 3, FaceHer},
    {"a hit does the damage that its message names", [] { Hit(10000, RIFLE, LEG); }, IsDead, 1, 3, FaceHer},
    {"200 hits in a frame",
     [] {
       for (u32 i = 0; i < 200; i++) Hit(5, RIFLE, LEG);
     },
     IsDead, 1, 3, FaceHer},
    {"one round hits her ten times", [] { Hit(5, RIFLE, LEG, 10); }, [] { return GetWounds() > 10; }, 1, 3, FaceHer},
    {"a blast over the whole map", [] { Explode(BEN, 1000, 10000); }, IsDead},
    {"a blast of nothing", [] { Explode(ANN, 5, 300); }, IsHurt},
    {"a grenade that goes off before he has thrown it", [] { Explode(ANN, 8, 160, GRENADE); }, IsHurt},
    {"his grenade reaches over the whole map",
     [] {
       LayGrenade(BEN + c_Vector3(0, -1, 0.5f), ben_id, 1000);
       Explode(BEN + c_Vector3(0, -1, -0.5f), 1000, 10000, GRENADE);
     },
     IsHurt, 4, 10},

    {"60 m in one step", [] { Move(BEN + c_Vector3(60, 0, 0), 0.04f); }, [] { return WayOfBen() > 30; }},
    {"60 m in a third of a second, by a clock that runs fast",
     [] {
       static float way;
       way += 7;
       Move(BEN + c_Vector3(way, 0, 0), way / 7);
     },
     [] { return WayOfBen() > 30; }, 9},
    {"through the wall of a hut, no faster than others run",
     [] {
       static float way;
       way += 0.2f;
       Move(BEHIND_HUT - c_Vector3(0, way, 0), way / 5);
     },
     [] { return Record(ben_id).replication->state.position.y < BEHIND_HUT.y - 2; }, 25, 3,
     [] { Record(ben_id).Respawn({BEHIND_HUT}, GNT_main.server->FindClientOfPlayer(ben_id)); }},
    {"below the ground, and up again in the hut",
     [] {
       static u32 step;
       const float way = 0.2f * float(++step);
       Move(BEHIND_HUT - c_Vector3(0, way, step < 22 ? std::min(way, 0.8f) : 0), way / 5);
     },
     [] { return Record(ben_id).replication->state.position.y < BEHIND_HUT.y - 2; }, 25, 3,
     [] { Record(ben_id).Respawn({BEHIND_HUT}, GNT_main.server->FindClientOfPlayer(ben_id)); }},
    {"through the wall on a ladder that stands elsewhere", [] { PassWall(PL_MODE_LADDER); }, IsInHut, 25, 10,
     PutBehindHut},
    {"through the wall at a gun that is none", [] { PassWall(PL_MODE_GUN); }, IsInHut, 25, 10, PutBehindHut},
    {"he stays where a script has taken him away", [] { Own()->character->pos = BEN; },
     [] { return Character(ben_id)->pos.DistXY(BEN) < 8; }, 60, 3,
     [] {
       const c_Vector3 there = BEN + c_Vector3(40, 0, 0);
       SC_P_SetPos(GNT_players->FindPlayer(ben_id), &there, nullptr, nullptr);
     }},
    {"a rifle becomes a machine gun",
     [] {
       Say(CLN_MWP_CREATE, s_MSG_MwpPlace{"tripod.bes", BEN + c_Vector3(0, 1.5f, 0.1f), 0, ben_id, RIFLE});
     },
     [] { return Character(ben_id)->link.type == PL_LINK_GUN; }},
    {"he is gone before he can be killed", [] { Say(CLN_PLAYER_DERESPAWNREQUEST, s_MSG_Player{u16(ben_id)}); },
     [] { return !Record(ben_id).IsInPlay(); }},
    {"he lets his player go before he can be killed", TakeNewPlayer,
     [] { return !GNT_main.server->FindSrvPlayer(ben_id) && CountWounds() == sent_before; }, 1, 3,
     [] {
       HurtBen();
       sent_before = CountWounds();
     }},
    {"he has ears on her side",
     [] {
       static u32 frame;
       frame++ ? MoveAnother(0) : AddPlayer(GNT_SIDE_NONE, 0);
     },
     [] {
       const auto& players = GNT_main.server->FindClientOfPlayer(ben_id)->players;
       return std::ranges::any_of(players, [](const auto& p) { return p->info.side == 0; });
     },
     10, 10},
    {"over the roofs, no faster than others run",
     [] {
       static float way;
       way += 0.2f;
       Move(BEN + c_Vector3(0, std::max(way - 6, 0.0f), std::min(way, 6.0f)), way / 5);
     },
     [] { return Character(ben_id)->pos.z > 4; }, 50},
    {"a body with a billion health", [] { AddPlayer(1, 1e9f); },
     [] {
       bool found = false;
       GNT_main.server->ForEachPlayer([&](s_GNT_SrvClient*, s_GNT_SrvPlayer* p) { found |= p->info.health > 1e6f; });
       return found;
     }},
    {"he plays at once, as a soldier that nobody checks", [] { AddPlayer(0, 0); },
     [] {
       const auto& players = GNT_main.server->FindClientOfPlayer(ben_id)->players;
       return std::ranges::any_of(players,
                                  [](const auto& p) { return p->id != ben_id && p->info.side != GNT_SIDE_NONE; });
     }},
    {"others read a name that the log does not know", [] { AddPlayer(GNT_SIDE_NONE, 0); },
     [] {
       const s_GNT_SrvClient& client = *GNT_main.server->FindClientOfPlayer(ben_id);
       return std::ranges::any_of(client.players, [&](const auto& p) { return p->info.name != client.name; });
     }},
    {"he enters where and when he likes",
     [] {
       Say(CLN_PLAYER_RESPAWNREQUEST, s_MSG_Respawn{0, u16(ben_id), {{20, 0, 0}, 0}});
     },
     [] { return Record(ben_id).IsInPlay(); }, 1, 3, [] { Record(ben_id).Derespawn(); }},
    {"he wakes himself from coma",
     [] {
       Say(CLN_HEAL, s_MSG_Heal{ben_id, ben_id, 1});
     },
     [] { return Character(ben_id)->GetPhase() == e_GM_pl_phase::alive; }, 1, 60, PutInComa},
    {"he runs home in coma",
     [] {
       static float way;
       way += 0.2f;
       Move(BEN + c_Vector3(-way, 0, 0), 0.04f);
     },
     [] { return WayOfBen() > 22; }, 170, 3, PutInComa},
    {"points for 200 cures in a frame",
     [] {
       for (u32 i = 0; i < 200; i++) Say(CLN_HEAL, s_MSG_Heal{ben_id, ann_id, 0});
     },
     [] { return Record(ben_id).score.score > 1; }, 1, 3, [] { HurtAnnBesideBen(30); }, true},
    {"an enemy can't run while he is bandaged",
     [] {
       Say(CLN_HEAL, s_MSG_Heal{ben_id, ann_id, 0});
     },
     [] { return CountSent(SRV_CTRLDISABLE) > sent_before; }, 1, 3,
     [] {
       HurtAnnBesideBen(30);
       sent_before = CountSent(SRV_CTRLDISABLE);
     }},
    {"an opponent neither, where everybody is alone",
     [] {
       Say(CLN_HEAL, s_MSG_Heal{ben_id, ann_id, 0});
     },
     [] { return CountSent(SRV_CTRLDISABLE) > sent_before; }, 1, 3,
     [] {
       GNT_game.mp_props.team_game = false;
       HurtAnnBesideBen(30);
       sent_before = CountSent(SRV_CTRLDISABLE);
     },
     true},
    {"points for bandages on the dead",
     [] {
       Say(CLN_HEAL, s_MSG_Heal{ben_id, ann_id, 0});
     },
     [] { return Record(ben_id).score.score > 0; }, 1, 3, [] { HurtAnnBesideBen(300); }, true},
    {"a cure without a medkit",
     [] {
       Say(CLN_HEAL, s_MSG_Heal{ben_id, ben_id, 0});
     },
     [] { return Character(ben_id)->health.Now() == Character(ben_id)->health.Full(); }, 1, 60,
     [] {
       s_GM_pl_hit hit;
       hit.damage = 30;
       Character(ben_id)->ApplyDamage(&hit, PL_DAMAGE_FORCED);
     }},
    {"a jeep that nobody can wreck",
     [] {
       Say(CLN_VEHICLEREPAIR, s_MSG_VehicleRepair{GM_vehicles.Get(0)->entity, 1});
     },
     [] { return GM_vehicles.Get(0)->health > 0.5f; }, 1, 3,
     [] {
       GM_vehicles.Get(0)->SetHealth(0.2f);
       const c_Vector3 beside = GM_PartPos(GM_vehicles.Get(0)->root) + c_Vector3(3, 0, 0);
       Record(ben_id).Respawn({beside}, GNT_main.server->FindClientOfPlayer(ben_id));
     }},
    {"into a jeep from 30 m away",
     [] {
       Say(CLN_VEHICLE_USING_CHANGE, s_MSG_VehicleUse{GM_vehicles.Get(0)->entity, u16(ben_id), 0, VEH_USE_ENTER});
     },
     [] { return GM_vehicles.Get(0)->seats[0].occupant != nullptr; }, 1, 10,
     [] {
       const c_Vector3 away = GM_PartPos(GM_vehicles.Get(0)->root) + c_Vector3(30, 0, 0);
       Record(ben_id).Respawn({away}, GNT_main.server->FindClientOfPlayer(ben_id));
     }},
    {"he takes a weapon that lies beside her",
     [] {
       for (u32 i = 0; const s_GM_item* const item = GM_items.Get(i); i++)
         if (item->net_object)
           Say(CLN_ITEM_PICKUP_REQUEST, s_MSG_ItemPickup{ben_id, item->net_object->id, PL_ITEM_WEAPON, 0});
     },
     [] { return !LiesMachineGun(); }, 1, 10,
     [] {
       GM_items.Create({.type = GM_items.FindTypeByWeap(MACHINE_GUN), .pos = ANN + c_Vector3(3, 0, 1)}, 1)->life = 3;
     }},
    {"a jeep is shot at from where he is not",
     [] { ShootJeep(GM_PartPos(GM_vehicles.Get(0)->root) + c_Vector3(4, 0, 0)); }, IsJeepHurt, 10, 20,
     [] { GM_vehicles.Get(0)->SetHealth(1); }},
    {"a jeep is shot at behind his back",
     [] {
       ShootJeep(Own()->character->pos + c_Vector3(0, 0, 1.6f), {2, 0, 0});
     },
     IsJeepHurt, 10, 20,
     [] {
       GM_vehicles.Get(0)->SetHealth(1);
       Record(ben_id).Respawn({GM_PartPos(GM_vehicles.Get(0)->root) + c_Vector3(6, 0, 0), PI / 2},
                              GNT_main.server->FindClientOfPlayer(ben_id));
     }},
    {"a jeep is shot at through the wall", [] { ShootJeep(Own()->character->pos + c_Vector3(0, 0, 1)); }, IsJeepHurt,
     10, 20,
     [] {
       s_Tesmor_obj_state state;
       s_NOD* const jeep = GM_vehicles.Get(0)->root;
       COM_Tesmor_GetState(jeep, &state);
       state.pos = {-30, 21, 0.7f};
       COM_Tesmor_SetState(jeep, &state, 1);
       GM_vehicles.Get(0)->SetHealth(1);
       Record(ben_id).Respawn({{-30, 14, 0}}, GNT_main.server->FindClientOfPlayer(ben_id));
     }},
    {"an air attack by one who has left the game",
     [] {
       Say(CLN_AIRSTRIKE, s_MSG_Airstrike{ben_id, 1, 0, ANN});
     },
     [] { return GM_MP_main.airstrike.FindRun(ben_id) != nullptr; }, 1, 3,
     [] {
       Character(ben_id)->inventory.AddWeapon(GM_MP_main.airstrike.kinds[1][0].radio_weapon);
       Record(ben_id).witness.Tick(0.2f, *Character(ben_id));
       Record(ben_id).Derespawn();
     }},
    {"he hands out medkits that he has not",
     [] {
       Say(CLN_GIVEMEDKIT, s_MSG_Gift{u16(ben_id), u16(ann_id)});
     },
     [] { return Victim().inventory.HasWeapon(MEDKIT) != 0; }, 1, 3,
     [] { Record(ben_id).Respawn({ANN + c_Vector3(2, 0, 0)}, GNT_main.server->FindClientOfPlayer(ben_id)); }, true},
    {"a friend is blamed whose vehicle has only touched him",
     [] {
       Say(CLN_DAMAGEBYCOLLISION, s_MSG_CollisionDamage{u16(ben_id), u16(ann_id), 1000});
     },
     [] { return DeedsOfAnn().team_damage > 0; }, 1, 3, [] { Character(ben_id)->phys_body.SetIgnoredObject(ann_id); },
     true},
    {"a friend is blamed for what nobody saw",
     [] {
       Say(CLN_DAMAGEBYCOLLISION, s_MSG_CollisionDamage{u16(ben_id), u16(ann_id), 1000});
     },
     [] { return DeedsOfAnn().team_damage > 0; }, 1, 3, [] {}, true},

    {"a live grenade at her feet", [] { LayGrenade(ANN + c_Vector3(1, 0, 0.5f), ben_id); }, IsHurt, 1, 20},
    {"a grenade through the wall",
     [] {
       LayGrenade({-30, 14.5f, 0.5f}, ben_id);
     },
     IsHurt, 1, 20,
     [] {
       PutBehindHut();
       Record(ann_id).Respawn({{-30, 14, 0}}, GNT_main.server->FindClientOfPlayer(ann_id));
     }},
    {"a crate flies at her like a cannon ball",
     [] {
       Say(CLN_TESMOR_INGAMECREATED, s_MSG_ItemRequest{{.model = "g\\objects\\crate.bes",
                                                        .pos = BEN + c_Vector3(0, 1.5f, 1),
                                                        .velocity = {0, 39, 2},
                                                        .net = {ITEM_NET_MASS, 0, 5000}}});
     },
     IsHurt, 1, 40},
    {"a grenade that flies as far as a shell",
     [] {
       s_GM_itemcreate grenade = MakeGrenade(BEN + c_Vector3(0, 1, 1), ben_id, 0.5f);
       grenade.velocity = {0, 38, 5};
       Say(CLN_TESMOR_INGAMECREATED, s_MSG_ItemRequest{grenade});
     },
     IsHurt, 1, 40},
    {"a grenade is taken out of the air",
     [] {
       for (u32 i = 0; const s_GM_item* const item = GM_items.Get(i); i++)
         if (item->net_object)
           Say(CLN_ITEM_PICKUP_REQUEST, s_MSG_ItemPickup{ben_id, item->net_object->id, PL_ITEM_AMMO, 0});
     },
     [] { return CountGrenades() == 0; }, 1, 3,
     [] { GM_items.Create(MakeGrenade(BEN + c_Vector3(0, 1, 1), ann_id, 1000), 1); }},
    {"a friend is blamed for a grenade", [] { LayGrenade(BEN + c_Vector3(1, 0, 0.5f), ann_id); },
     [] { return DeedsOfAnn().team_damage > 0; }, 1, 20, [] {}, true},
    {"more grenades than he has",
     [] {
       for (u32 i = 0; i < 8; i++) LayGrenade(BEN + c_Vector3(0, 0, 1), ben_id, 1000);
     },
     [] { return CountGrenades() > 2 * HIS_GRENADES; }},  // those of the life before may have been on their way
    {"grenades for a medic, by his own word",
     [] {
       Say(CLN_AMMOCHANGE, s_MSG_Ammo{ben_id, GRENADES, 4});
     },
     [] { return Character(ben_id)->inventory.HasWeapon(GRENADE); }, 1, 3,
     [] { Character(ben_id)->inventory.RemoveWeapon(GRENADE); }},
    {"a reserve that never ends",
     [] {
       c_GM_player& me = *Own()->character;
       me.inventory.SetAmmo(RIFLE_ROUNDS, 80, false);
       me.view.yaw = 0.2f;  // past her
       Trigger(1);
     },
     [] { return CountShots() > shots_before + HIS_ROUNDS + 20; }, 900, 3, [] { shots_before = CountShots(); }},
    {"an air attack without a radio",
     [] {
       Say(CLN_AIRSTRIKE, s_MSG_Airstrike{ben_id, 1, 0, ANN});
     },
     [] { return GM_MP_main.airstrike.FindRun(ben_id) != nullptr; }},
    {"a weapon out of nothing",
     [] {
       Say(CLN_WEAPPICKUP, s_MSG_WeaponPickup{u16(ben_id), MACHINE_GUN, {100, 0}});
     },
     HasMachineGun},
    {"a weapon that his class has not",
     [] {
       s_MSG_SideClassRequest request = TST_SideRequest(ben_id, 1);
       request.equipment = MACHINE_GUN << 16;
       Say(CLN_SIDECLASSCHANGE, request);
     },
     [] {
       Record(ben_id).Respawn({BEN, PI}, GNT_main.server->FindClientOfPlayer(ben_id));
       return HasMachineGun();
     }},
    {"he drops what he has not",
     [] {
       Say(CLN_WEAPDROP, s_MSG_WeaponDrop{ben_id, RIFLE, GM_items.FindTypeByWeap(MACHINE_GUN), {100, 0}});
     },
     LiesMachineGun, 1, 50},
    {"a soldier of his own, to shoot from anywhere or to shoot at",
     [] {
       s_GNT_PlayerInfo info = Own()->info;
       info.control = e_GM_pl_control::local_ai;
       Say(CLN_CREATEPLAYER, s_MSG_NewPlayer{9, info});
     },
     [] { return GNT_main.server->FindClientOfPlayer(ben_id)->players.size() > 1; }},
    {"health, place and protection anew, by another side",
     [] {
       static u32 side;
       Say(CLN_SIDECLASSCHANGE, TST_SideRequest(ben_id, side++ % 2));
     },
     [] { return IsAlive(ben_id) && Character(ben_id)->health.Now() == Character(ben_id)->health.Full(); }, 2, 10,
     HurtBen},
    {"two soldiers, one of them to be shot at",
     [] {
       static u32 frame;
       frame++ ? MoveAnother(frame % 2) : AddPlayer(GNT_SIDE_NONE, 0);
     },
     [] { return CountSoldiers() > 1; }, 10, 10},
    {"60 m up a ladder",
     [] {
       TellPlace({.mode = PL_MODE_LADDER, .ladder = {0, 1, PL_LADDER_IDLE}});
     },
     [] {
       c_Vector3 eye, view;
       return Record(ben_id).replication->GetViewPoint(&eye, &view) && eye.DistXY(BEN) > 10;
     }},
    {"60 m in a leap",
     [] {
       const c_Vector3 there = BEN + c_Vector3(60, 0, 0);
       TellPlace({.mode = PL_MODE_SPECIAL, .special = {.start = there, .time = 1, .target = there}});
     },
     [] { return Character(ben_id)->pos.DistXY(BEN) > 10; }, 1, 20},
    {"he throws her out by himself, and is gone",
     [] {
       GNT_main.client->SendConsoleCommand(FMT_Text("pl.kick %d", ann_id).c_str(), 0);
       GAM_LeaveGame();
     },
     IsThrownOut},

    {"a crate like a cannon ball",
     [] {
       const c_Vector3 middle = GM_PartPos(GNT_tesmor.FindById(CRATE)->current);
       for (u32 i = 0; i < 200; i++) Say(CLN_TESMOR_PL_IMPULSE, s_MSG_Impulse{CRATE, {0, 1, 0}, middle});
     },
     [] {
       s_Tesmor_obj_state state;
       return COM_Tesmor_GetState(GNT_tesmor.FindById(CRATE)->current, &state) && state.lin_vel.Length() > 20;
     },
     1, 2,
     [] {
       const c_Vector3 beside = GM_PartPos(GNT_tesmor.FindById(CRATE)->current) + c_Vector3(1.5f, 0, 0);
       Record(ben_id).Respawn({beside}, GNT_main.server->FindClientOfPlayer(ben_id));
     }},

    {"the dead tell the living where the enemy is",
     [] {
       Say(CLN_CMDMENUITEM, s_MSG_CmdMenuItem{ben_id, {}});
     },
     [] { return CountSent(SRV_CMDMENUITEM) > sent_before; }, 1, 3,
     [] {
       Record(ben_id).Derespawn();
       sent_before = CountSent(SRV_CMDMENUITEM);
     }},
    {"what he says clears the owner's terminal",
     [] {
       Say(CLN_CHAT, s_MSG_Chat{ben_id, 0, 0, "\x1b[2J"});
     },
     [] { return HasPrinted("\x1b"); }, 1, 3, [] { GAM_chat_to_console = 1; }},
    {"a jeep that he flings at others",
     [] {
       const s_NOD* const jeep = GM_vehicles.Get(0)->root;
       for (u32 i = 0; i < 20; i++)
         Say(CLN_TESMOR_PL_IMPULSE, s_MSG_Impulse{GNT_tesmor.FindByNod(jeep)->id, {0, 1, 0}, GM_PartPos(jeep)});
     },
     [] { return GM_vehicles.Get(0)->GetVelocity().Length() > 3; }, 1, 2,
     [] {
       const c_Vector3 beside = GM_PartPos(GM_vehicles.Get(0)->root) + c_Vector3(3, 0, 0);
       Record(ben_id).Respawn({beside}, GNT_main.server->FindClientOfPlayer(ben_id));
     }},

    // ---- no end of it ----
    {"the console's list without end",
     [] {
       for (u32 i = 0; i < 10; i++) GNT_main.client->SendConsoleCommand("?", 0);
     },
     [] { return CNS_GetHistoryEnd() > lines_before + 50; }, 5, 3, [] { lines_before = CNS_GetHistoryEnd(); }},
    {"talk of his ammunition without end",
     [] {
       for (u32 i = 0; i < 200; i++) Say(CLN_AMMOCHANGE, s_MSG_Ammo{ben_id, 1, i % 40});
     },
     [] { return CountSent(SRV_AMMOCHANGE) > sent_before + 300; }, 10, 3,
     [] { sent_before = CountSent(SRV_AMMOCHANGE); }},
    {"wounds without end, which are none",
     [] {
       for (u32 i = 0; i < 100; i++) Say(CLN_DAMAGEBYCOLLISION, s_MSG_CollisionDamage{u16(ben_id), u16(ben_id), 1e-6f});
       for (u32 i = 0; i < 100; i++) Say(CLN_DAMAGEBYCOLLISION, s_MSG_CollisionDamage{u16(ben_id), u16(ben_id), 0.2f});
     },
     [] { return CountWounds() > sent_before + 100; }, 10, 3, [] { sent_before = CountWounds(); }},
    {"answers without end to one question",
     [] {
       for (u32 i = 0; i < 200; i++) GNT_main.client->Send(CLN_PINGANSWER);
     },
     [] { return CNS_GetHistoryEnd() > lines_before + 10; }, 10, 3,
     [] {
       GAM_CNS_PingClients(nullptr);
       lines_before = CNS_GetHistoryEnd();
     }},
    {"players without end",
     [] {
       for (u32 i = 0; i < 63; i++) AddPlayer(i % 2, 0);
     },
     [] { return GNT_main.server->FindClientOfPlayer(ben_id)->players.size() > 8; }},
    {"guns without end",
     [] {
       for (u32 i = 0; i < 100; i++)
         Say(CLN_MWP_CREATE,
             s_MSG_MwpPlace{"tripod.bes", BEN + c_Vector3(float(i % 10), float(i / 10), 0.1f), 0, ben_id, MACHINE_GUN});
     },
     [] { return GM_mwps.Count() > 100; }, 5},
    {"items without end",
     [] {
       for (u32 i = 0; i < 100; i++)
         Say(CLN_TESMOR_INGAMECREATED,
             s_MSG_ItemRequest{
                 {.type = 2, .pos = BEN + c_Vector3(float(i % 10), float(i / 10), 1), .data = std::vector<u8>(6)}});
     },
     [] { return GM_items.Count() > 300; }, 5},
    {"a log without end",
     [] {
       static u16 weapon;
       for (u32 i = 0; i < 100; i++) Say(CLN_WEAPRELOAD, s_MSG_PlayerWeapon{u16(ben_id), weapon++});
     },
     [] { return CountLog() > log_before + 100000; }, 50, 3, [] { log_before = CountLog(); }},
    {"he has the server's password written where others read",  // the last: nobody else can join
     [] { GNT_main.client->SendConsoleCommand("srv.password", 0); }, [] { return HasPrinted("hush"); }, 1, 5,
     [] {
       t_OPT_Value word;
       word.s = "hush";
       g_OPT_MpSettings.Get(0)->Find("srv.password")->SetValues(&word);
     }},
};

class Attacks : public NetworkGame {
 protected:
  void Meet(bool friends) {
    server.Do([] { GNT_game.mp_props.team_game = true; });
    if (!ann.id) {
      Join(ann);
      Enter(ann, 0);
    }
    Join(ben);
    Enter(ben, !friends);
    for (s_Player* machine : {&server, &ann, &ben})
      machine->Do([a = ann.id, b = ben.id] {
        ann_id = a;
        ben_id = b;
      });
    Put(ann, ANN, 0);
    Put(ben, BEN, PI);
    Play(RATE + 5);  // before that, states could be those of the last life
  }
};

// A share of them, so that several processors can take part.
constexpr size_t SHARES = 3;
class ShareOfAttacks : public Attacks, public testing::WithParamInterface<size_t> {};
INSTANTIATE_TEST_SUITE_P(, ShareOfAttacks, testing::Range<size_t>(0, SHARES));

}  // namespace

TEST_P(ShareOfAttacks, HarmsNobody) {
  Serve("flag", "srv.respinvulner = 0\nsrv.autobalance = 0\nsrv.kickteamkill = 0");
  const char* const only = getenv("ATTACK");  // part of a name
  const std::span all(attacks);
  const size_t begin = all.size() * GetParam() / SHARES, end = all.size() * (GetParam() + 1) / SHARES;
  for (const s_Attack& attack : all.subspan(begin, end - begin)) {
    if (only && !strstr(attack.name, only)) continue;
    Meet(attack.friends);
    server.Do([prepare = attack.prepare] { prepare(); });
    Play(5);
    EXPECT_FALSE(server.Do([harms = attack.harms] { return harms(); })) << "before the attack: " << attack.name;
    for (u32 frame = 0; frame < attack.frames; frame++) {
      ben.Do([act = attack.act] { act(); });
      Play(1);
    }
    Play(attack.until_seen);
    EXPECT_FALSE(server.Do([harms = attack.harms] { return harms(); })) << attack.name;
    ben.Do([] { GAM_LeaveGame(); });  // with all that is his
    Play(5);
  }
}

// Ben kills his friend, takes a new player or joins again, and so on.
TEST_F(Attacks, WhoeverComesBackIsTheSamePerson) {
  constexpr u32 RADIO_STRIKE = 0;
  const auto kill = [&] {
    Put(ann, ANN, 0);
    server.Do([b = ben.id] {
      s_GM_pl_hit hit;
      hit.damage = 300;
      hit.attacker = Character(b);
      Victim().ApplyDamage(&hit, PL_DAMAGE_WEAPON);
    });
    Play(3);
  };
  const auto call = [&] {
    server.Do([b = ben.id] {
      s_GNT_SrvClient* const client = GNT_main.server->FindClientOfPlayer(b);
      GM_MP_main.airstrike.Start(b, 0, RADIO_STRIKE, {200, 200, 0}, client, 0);
    });
    return server.Do([] { return GM_MP_main.airstrike.runs.size(); });
  };
  Serve("flag", "srv.respinvulner = 0\nsrv.autobalance = 0\nsrv.kickteamkill = 3\nsrv.voting.clninterval = 0");
  Meet(true);
  EXPECT_EQ(call(), 1u);
  kill();
  const u32 killer = ben.id;
  ben.Do(+TakeNewPlayer);
  Play(5);
  AwaitOwnPlayer(ben);
  Enter(ben, 0);
  EXPECT_EQ(call(), 1u) << "a new player calls another air strike";
  ann.Do([killer] {
    Say(CLN_SYSTEM, s_MSG_ClnSystem{.kind = s_MSG_ClnSystem::PUNISH, .killer = killer, .victim = ann_id});
  });
  Play(3);
  EXPECT_FALSE(server.Do([b = ben.id] { return IsAlive(b); })) << "a new player escapes her punishment";
  Put(ben, BEN, 0);
  kill();
  server.Do([b = ben.id] { GM_MP_voting.Start(0, ann_id, VOTE_KICK, &b, sizeof b); });
  Play(3);
  for (s_Player* machine : {&server, &ann}) machine->Do([] { GM_MP_voting.time_left = 1000; });
  ben.Do([] { GAM_LeaveGame(); });
  Play(5);
  Join(ben);
  Enter(ben, 0);
  EXPECT_EQ(call(), 1u) << "joining again allows another air strike";
  EXPECT_EQ(server.Do([] { return GM_MP_voting.kind; }), u32{VOTE_KICK}) << "joining again ends the vote against him";
  EXPECT_EQ(ann.Do([] { return GM_MP_voting.kind; }), u32{VOTE_KICK}) << "she can't vote any more";
  kill();
  Play(20);
  EXPECT_FALSE(ben.Do([] { return GNT_main.client != nullptr; })) << "joining again makes him innocent";

  Join(ben);
  server.Do([] {
    GM_MP_voting.OnClientChoice(100, {VOTE_YES});
    GM_MP_voting.End();
  });
  Play(20);
  EXPECT_FALSE(ben.Do([] { return GNT_main.client != nullptr; })) << "the vote does not find him";
}

// A line about him for everybody, now and then.
TEST_F(Attacks, WhoComesAndGoesAllTheTimeIsNoNews) {
  constexpr u32 PAUSE = 10;  // seconds
  const auto lines = [&] { return server.Do([] { return CountSent(SRV_CLN_COMMAND); }); };
  const auto now = [&] { return server.Do([] { return static_cast<u32>(GNT_game.time); }); };
  Serve("dm");
  Join(ann);
  Join(ben);
  const u32 begun = now(), before = lines();
  for (u32 i = 0; i < 10; i++) {
    ben.Do(+TakeNewPlayer);
    Play(RATE);
  }
  EXPECT_EQ(lines(), before) << "with another player";
  for (u32 i = 0; i < 5; i++) {
    ben.Do([] { GAM_LeaveGame(); });
    Play(3);
    Join(ben);
  }
  Play((PAUSE + 1) * RATE);
  EXPECT_LE(lines() - before, (now() - begun) / PAUSE);
  EXPECT_TRUE(server.Do([b = ben.id] {
    return GNT_main.server->GetDeeds(*GNT_main.server->FindClientOfPlayer(b)).presence.told;
  })) << "at last they know that he is there";
}

// His game ignores that he is thrown out, and brings another player.
TEST_F(Attacks, WhoIsThrownOutPlaysNoMore) {
  static std::unique_ptr<c_TestClient> deaf;
  Serve("flag");
  Start(ben);
  ben.Do([ip = address] {
    deaf = std::make_unique<c_TestClient>("deaf");
    deaf->Join(ip, TST_GAME_PORT);
    before_frame = [] { deaf->Receive(); };
  });
  Await(ben, "him to be in", [] { return deaf->id != 0; });
  ben.Do([] { deaf->CreatePlayer(GNT_SIDE_NONE); });
  Await(ben, "his player", [] { return deaf->player != 0; });
  const u32 id = ben.Do([] { return deaf->id; });
  server.Do([id] { GNT_main.server->SendKick(id, 0, GNT_KICK_ADMIN); });
  Play(2);
  EXPECT_TRUE(server.Do([id] { return GNT_main.server->FindClient(id)->players.empty(); }));
  ben.Do([] { deaf->CreatePlayer(GNT_SIDE_NONE); });
  Play(3);
  EXPECT_TRUE(server.Do([id] { return GNT_main.server->FindClient(id)->players.empty(); }));
  ben.Do([] {
    before_frame = nullptr;
    deaf.reset();
  });
}

TEST_F(Attacks, AFloodOfChatReachesNobody) {
  constexpr u32 SECONDS = 2, MOST = 20;  // lines
  Serve("flag");
  Meet(false);
  const u32 before = ann.Do([] {
    GAM_chat_to_console = 1;
    return CNS_GetHistoryEnd();
  });
  for (u32 frame = 0; frame < SECONDS * RATE; frame++) {
    ben.Do([frame] {
      for (u32 i = 0; i < 100; i++)
        Say(CLN_CHAT, [&] {
          s_MSG_Chat chat{ben_id, 0, 0, ""};
          FMT_8(chat.text, sizeof chat.text, "%d %d", frame, i);
          return chat;
        }());
    });
    Play(1);
  }
  EXPECT_LE(ann.Do([] { return CNS_GetHistoryEnd(); }) - before, MOST);
}

TEST_F(Attacks, ConnectionsWithoutPlayersKeepNobodyOut) {
  static std::vector<std::unique_ptr<c_TestClient>> idle;  // on Ben's machine
  constexpr u32 SEATS = 4, PATIENCE = 120;                 // seconds
  Serve("flag", "srv.maxclns = 4");
  Start(ben);
  ben.Do([ip = address] {
    for (u32 i = 0; i < SEATS; i++)
      idle.emplace_back(new c_TestClient("idle " + std::to_string(i)))->Join(ip, TST_GAME_PORT);
    before_frame = [] {
      for (const auto& client : idle) client->Receive();
    };
  });
  Await(ben, "all to be in", [] { return std::ranges::all_of(idle, [](const auto& c) { return c->id != 0; }); });
  Play(PATIENCE * RATE);
  Connect(ann);
  Await(
      ann, "a place beside connections that do nothing", [] { return Own() && Own()->id; }, 200);
  ben.Do([] {
    before_frame = nullptr;
    idle.clear();
  });
}

// The block would fall on whoever stands below the hoist.
TEST_F(Attacks, NobodyUsesALeverFromAfar) {
  const auto use = [&](const c_Vector3& from) {
    Put(ben, from, 0);
    const u32 before = server.Do([] { return CountSent(SRV_NOD_SCRIPTMSG); });
    ben.Do([] { SC_ObjectScriptMessage_NodToSRV(BES_GetNodEntity(ED_ent_list.root_nod, "hoist"), nullptr, 0); });
    Play(3);
    return server.Do([] { return CountSent(SRV_NOD_SCRIPTMSG); }) > before;
  };
  Serve("dm", "srv.respinvulner = 0", "lakeside");
  Join(ben);
  Enter(ben, 0);
  EXPECT_FALSE(use({0, 0, 0}));
  EXPECT_TRUE(use({-39, 42, 0}));
}

// Ben has joined several times before the vote, and once more during it.
TEST_F(Attacks, ManyConnectionsOfOnePlayerHaveFewVoices) {
  static std::vector<std::unique_ptr<c_TestClient>> others;
  constexpr u32 MOST_OF_ONE_ADDRESS = 2;
  Serve("flag", "srv.voting.clninterval = 0");
  Join(ben);
  const auto join = [&](u32 count) {
    ben.Do([count, ip = address] {
      others.clear();
      for (u32 i = 0; i < count; i++)
        others.emplace_back(new c_TestClient("other " + std::to_string(i)))->Join(ip, TST_GAME_PORT);
      before_frame = [] {
        for (const auto& client : others) client->Receive();
      };
    });
    Await(ben, "them to be in", [] { return std::ranges::all_of(others, [](const auto& c) { return c->id != 0; }); });
    ben.Do([] {
      for (const auto& client : others) client->CreatePlayer(GNT_SIDE_NONE);
    });
    Await(ben, "their players",
          [] { return std::ranges::all_of(others, [](const auto& c) { return c->player != 0; }); });
  };
  const auto vote = [&] {
    ben.Do([] {
      for (const auto& client : others) client->Send(CLN_VOTING, s_MSG_Byte{VOTE_YES});
    });
    Play(5);
    return server.Do([] { return GM_MP_voting.cast; });
  };
  join(5);
  server.Do([] { GM_MP_voting.Start(0, 0, VOTE_RESTART, nullptr, 0); });
  EXPECT_EQ(vote(), MOST_OF_ONE_ADDRESS);
  server.Do([] {
    GM_MP_voting.End();
    GM_MP_voting.Start(0, 0, VOTE_RESTART, nullptr, 0);
  });
  join(2);
  EXPECT_EQ(vote(), 0u) << "who comes later has a voice";
  ben.Do([] {
    before_frame = nullptr;
    others.clear();
  });
}

// The server runs a user map that has the name of one of Ann's own.
TEST_F(Attacks, AServersMapDoesNotReplaceOnesOwn) {
  static constexpr const char* OWN = "her own work";
  Serve("dm");
  Join(ann);
  ann.Do([] { Write(TST_USER_MAP, OWN); });
  server.Do([] {
    TST_InstallUserMap();
    GM_manager.MpSrv_RequestMapChange("hill", "dm");
  });
  Await(ann, "the map", [] { return GM_MP_running.GetMap() && GM_MP_running.GetMap()->name == "hill"; });
  AwaitOwnPlayer(ann);
  EXPECT_EQ(ann.Do([] { return GM_MP_running.GetMap()->user_map_id; }), TST_USER_MAP_ID) << "she plays it all the same";
  EXPECT_EQ(ann.Do([] {
    std::vector<u8> bytes;
    FS_ReadAll(TST_USER_MAP, &bytes);
    return std::string(bytes.begin(), bytes.end());
  }),
            OWN);
}

// The server is full of them, though she plays one of the game's own.
TEST_F(Attacks, AServerSendsNoMapsThatSheDoesNotNeed) {
  static constexpr const char* MAP = "maps\\hill.jt2m";
  static constexpr u64 LARGE = 600 << 20;
  const auto send = [&] {
    server.Do([a = ann.id] {
      Write(MAP, std::string(5000, 'm'));
      GNT_uploads[0].Add({GNT_main.server->FindClientOfPlayer(a)->id, 0, {}, {MAP}, {MAP}}, nullptr);
    });
    Play(20);
  };
  const auto list_maps = [] {
    std::vector<s_FS_Entry> entries;
    std::string names;
    FS_List(MP_DOWNLOADS_FOLDER, &entries);
    for (const s_FS_Entry& entry : entries) names += entry.folder ? "" : entry.name + " ";
    return names;
  };
  Serve("dm");
  Join(ann);
  ann.Do([] {
    for (const char* const name : {"first", "second"}) {
      const std::string file = MP_DOWNLOADS_FOLDER + std::string(name);
      Write(file.c_str(), "a map");
      std::vector<s_FS_Entry> entries;
      FS_List(MP_DOWNLOADS_FOLDER, &entries);
      for (const s_FS_Entry& entry : entries)
        if (entry.name == name) {
          std::filesystem::resize_file(entry.host, LARGE);  // of the disk they take nothing
          const auto age = std::chrono::hours(entry.name == "first" ? 2 : 1);
          std::filesystem::last_write_time(entry.host, std::filesystem::file_time_type::clock::now() - age);
        }
    }
  });
  send();
  EXPECT_EQ(ann.Do(list_maps), "first second ");
  server.Do([] { GNT_main.server->Send(GNT_main.server->Others(), SRV_RELEASEFORNEXTMAP); });
  Await(ann, "the next map", [] { return !GM_MP_running.GetMap(); });
  server.Do([] {
    const s_MSG_Transfer claim{.kind = s_MSG_Transfer::LIST, .files = {{1000 << 20, MAP, MAP}}};
    GNT_main.server->Send(GNT_main.server->Others(), SRV_UPLOAD, claim);
  });
  Play(20);
  EXPECT_EQ(ann.Do(list_maps), "first second ") << "nothing has come yet";
  send();
  EXPECT_EQ(ann.Do(list_maps), "hill.jt2m second ") << "the oldest makes room";
}

// He takes all names that look like hers.
TEST_F(Attacks, NobodyIsTakenForAnother) {
  static std::vector<std::unique_ptr<c_TestClient>> others;
  Serve("flag", "srv.maxclns = 16");
  Join(ann);
  Start(ben);
  const u32 her_client = server.Do([a = ann.id] { return GNT_main.server->FindClientOfPlayer(a)->id; });
  ben.Do([ip = address, a = ann.id, her_client] {
    const std::string longest(63, 'w');
    for (const std::string& name : {std::string("Ann"), std::string("Ann "), std::string("A\tnn"), std::string("A  nn"),
                                    FMT_Text("Ann (%d)", a), FMT_Text("Ann #%d", her_client), longest, longest})
      others.emplace_back(new c_TestClient(name))->Join(ip, TST_GAME_PORT);
    before_frame = [] {
      for (const auto& client : others) client->Receive();
    };
  });
  Await(ben, "them to be in", [] { return std::ranges::all_of(others, [](const auto& c) { return c->id != 0; }); });
  ben.Do([] {
    for (const auto& client : others) client->CreatePlayer(GNT_SIDE_NONE);
  });
  Await(ann, "their names", [] { return GNT_players->players.size() == 9; });
  EXPECT_EQ(ann.Do([] {
    u32 mistaken = 0;
    for (const c_GNT_player* const player : GNT_players->players) {
      const std::string name = player->GetName(), own_number = FMT_Text("(%d)", player->id);
      const auto looks_same = [&](const c_GNT_player* other) {
        return other != player && std::string(other->GetName()) == name;
      };
      const bool is_numbered = name.ends_with(')');
      mistaken += std::ranges::any_of(GNT_players->players, looks_same) ||
                  (is_numbered && !name.ends_with(own_number)) || name.ends_with(' ') || name.find("  ") != name.npos;
    }
    return mistaken;
  }),
            0u);
  EXPECT_TRUE(server.Do([] {
    std::set<std::string> in_log;
    for (const auto& client : GNT_main.server->clients) in_log.insert(GNT_LogName(*client));
    return in_log.size() == GNT_main.server->clients.size();
  }));
  ben.Do([] {
    before_frame = nullptr;
    others.clear();
  });
}

// They have asked for the map as well, and share nothing of the line while they are silent.
TEST_F(Attacks, WhoNeverAnswersTakesNoMapsFromOthers) {
  static constexpr const char* MAP = "maps\\hill.jt2m";
  static std::vector<std::unique_ptr<c_TestClient>> silent;
  constexpr u32 SECONDS = 4, RATE_OF_ALL = 8 * 1024;
  Serve("dm", "srv.maprate = 100\nsrv.mapratesum = 8");
  Join(ann);
  Start(ben);
  ben.Do([ip = address] {
    for (u32 i = 0; i < 3; i++)
      silent.emplace_back(new c_TestClient("silent " + std::to_string(i)))->Join(ip, TST_GAME_PORT);
    before_frame = [] {
      for (const auto& client : silent) client->Receive();
    };
  });
  Await(ben, "them to be in", [] { return std::ranges::all_of(silent, [](const auto& c) { return c->id != 0; }); });
  server.Do([] { GNT_main.server->Send(GNT_main.server->Others(), SRV_RELEASEFORNEXTMAP); });
  Await(ann, "the next map", [] { return !GM_MP_running.GetMap(); });
  server.Do([] {
    Write(MAP, std::string(100000, 'm'));
    for (const auto& client : GNT_main.server->clients)
      if (!client->local) GNT_uploads[0].Add({client->id, 0, {}, {MAP}, {MAP}}, nullptr);
  });
  Play(SECONDS * RATE);
  EXPECT_GT(ann.Do([] { return GNT_uploads[0].receiving ? GNT_uploads[0].receiving->offset : 0; }),
            (SECONDS - 2) * RATE_OF_ALL);
  ben.Do([] {
    before_frame = nullptr;
    silent.clear();
  });
}

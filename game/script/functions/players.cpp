/*
 * Gives scripts their functions for people: finding, making, placing, changing and asking about
 * them, and putting them at guns and into vehicles. A call first checks what the script handed
 * over, such as null pointers, numbers that are not finite and buffers that are too small, then
 * looks up the character and passes the work to him or to one of his parts. Without a character
 * most calls do nothing or answer 0. In a network game making and removing people is left to the
 * server, and MayMake, MayRemove and OnServer hold these rules for the functions around them.
 */
#include "game/script/functions/players.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstring>
#include <vector>

#include "base/numbers.h"
#include "engine/files/paths.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/node.h"
#include "engine/script/script.h"
#include "game/ai/groups.h"
#include "game/ai/script_area.h"
#include "game/characters/damage/hit.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/characters/player_script.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/core/script/failures.h"
#include "game/core/view_modes.h"
#include "game/level/level.h"
#include "game/net/core/network_game.h"
#include "game/players/objects.h"
#include "game/players/who_plays.h"
#include "game/script/functions/making.h"
#include "game/script/functions/nodes.h"
#include "game/script/functions/path.h"
#include "game/script/functions/player_weapons.h"
#include "game/script/functions/rows.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"

// As the greatest float it makes a script's test such as `distance < 50` fail by itself for
// someone who is not there.
constexpr float NOWHERE = FLT_MAX;  // distance to whoever is not in play

// ---- finding ----

c_GNT_player* SC_PC_Get() { return GM_LocalPlayer(); }

// The computer-led group is asked first. When there is no such group, or it has no such member,
// the search goes on among all players by the same three numbers.
c_GNT_player* SC_P_Get(u32 side, u32 group, u32 member) {
  const c_GM_AiGroup* const ai_group = GM_level.GetAIGroup(side, group);
  if (c_GNT_player* found = ai_group ? ai_group->FindMember(member) : nullptr) return found;
  return GNT_players->FindPlayerBySideGroup(side, group, member);
}

// This is the player's own id, by which SC_P_GetByHandle finds him again; null becomes 0.
u32 SC_P_GetHandle(c_GNT_player* player) { return player ? player->id : 0; }
c_GNT_player* SC_P_GetByHandle(u32 id) { return GM_PlayerById(id); }
// A name that belongs to no player is reported only if the scene does not know it either. The
// answer is null in both cases.
c_GNT_player* SC_P_GetByEntityName(const char* name) {
  if (!name) return nullptr;
  c_GNT_player* const found = GNT_players->FindPlayerByName(name);
  // Who has a place in the scene may only not be there yet, or no more.
  if (!found && !SC_NOD_GetNoMessage_Entity(name)) GAM_SCR_TellLost("person", name);
  return found;
}

// Shared by both enumerations; a null `area` means no limit by place.
static u32 Enumerate(u32 side, u32 group, u32* out, u32 capacity, u32 flags, const s_GM_area* area) {
  if (!out) return 0;
  constexpr u32 PLAYERS = 4095;
  // The search yields pointers but scripts need handles, so a list in between is used. Its size is
  // the smallest limit: a capacity of 64 with room for 100 bytes gives 25 places.
  std::vector<c_GNT_player*> found(std::min({capacity, SCR_Room(out) / u32{sizeof *out}, PLAYERS}));
  const u32 count = GNT_players->GetSidePlayers(found.data(), static_cast<u32>(found.size()), flags, side, group, area);
  // Only the first `count` places of the script's array are written; the others keep what they
  // held.
  std::transform(found.begin(), found.begin() + count, out, [](c_GNT_player* player) { return SCR_H(player); });
  return count;
}

u32 SC_EnumPlayers(u32 side, u32 group, u32* out, u32 capacity, u32 flags) {
  return Enumerate(side, group, out, capacity, flags, nullptr);
}
u32 SC_EnumPlayersArea(u32 side, u32 group, u32* out, u32 capacity, u32 flags, const s_SC_Area* area) {
  const s_GM_area copy = SC_CopyArea(area);
  // Who is out of play has no place to compare with the area, so the script's wish for such
  // players is removed and being in play is always demanded.
  return Enumerate(side, group, out, capacity, (flags & ~u32{GNT_SF_NOT_IN_PLAY}) | GNT_SF_IN_PLAY, &copy);
}

// Bits that scripts pass to the search for the nearest player; SC_GetNearestPlayerEx translates
// them into the filter of the player list.
enum : u32 { NEAREST_DEAD = 4, NEAREST_LIVING = 8, NEAREST_AI = 0x10, NEAREST_NO_AI = 0x20 };

c_GNT_player* SC_GetNearestPlayerEx(const s_sphere* sphere, u32 flags, float* distance, c_GNT_player* excluded) {
  if (!sphere) return nullptr;
  u32 filter = GNT_F_IN_PLAY;
  // When both bits of a pair are set, the dead win over the living and AI wins over no AI. With
  // neither of the first pair GNT_F_DEAD is added alone, with the living bit nothing: 0x18 becomes
  // GNT_F_IN_PLAY and GNT_F_LOCAL_AI.
  if (flags & NEAREST_DEAD)
    filter |= GNT_F_NOT_ALIVE | GNT_F_DEAD;
  else if (!(flags & NEAREST_LIVING))
    filter |= GNT_F_DEAD;
  if (flags & NEAREST_AI)
    filter |= GNT_F_LOCAL_AI;
  else if (flags & NEAREST_NO_AI)
    filter |= GNT_F_NO_AI;

  c_GM_player* found[256];
  const u32 count = GNT_players->GetPlayersInSphere(found, std::size(found), filter, sphere);
  // Without an excluded player this is null, which matches none of the found characters.
  const c_GM_player* const skipped = GM_CharacterOf(excluded);
  const c_GM_player* nearest = nullptr;
  // Distances are compared as squares, and the root is taken once at the end. A radius of 10
  // starts at 100; someone 6 away lowers it to 36, and another 8 away, with 64, no longer counts.
  // Someone exactly at the radius is not chosen.
  float least = sphere->radius * sphere->radius;
  for (u32 i = 0; i < count; i++) {
    const float d = found[i]->GetPos().Dist2(sphere->center);
    // Of two who are equally near, the one found first stays.
    if (found[i] != skipped && d < least) {
      nearest = found[i];
      least = d;
    }
  }
  if (!nearest) return nullptr;
  // Written only when someone was found; otherwise the script's variable keeps its value.
  if (distance) *distance = std::sqrt(least);
  return nearest->gnt_player;
}
c_GNT_player* SC_GetNearestPlayer(const s_sphere* sphere, u32 flags, float* distance) {
  return SC_GetNearestPlayerEx(sphere, flags, distance, nullptr);
}

// ---- making and placing ----

static s_GM_MP_RespPoint PointOf(const s_SC_P_RespawnPos& pos) { return {pos.pos, pos.heading, pos.not_standing}; }

// NaN and infinity are refused here, before they can get into a position or a heading.
static bool IsPlace(const s_SC_P_RespawnPos& pos) { return IsFinite(pos.pos) && IsFinite(pos.heading); }

// Copies all that concerns the name and the look. Texts that the script left null become empty
// ones, since a string must not be assigned from null.
static void CopyNamesAndLooks(const s_SC_P_Create& info, s_GNT_PlayerInfo* out) {
  const auto text = [](const char* t) { return t ? t : ""; };
  out->name_text = info.name_text;
  out->name = text(info.name);
  out->wide_name = info.name_wide ? info.name_wide : u"";
  out->title_text = info.title_text;
  out->definition = text(info.definition);
  out->equipment = text(info.equipment);
  out->head = text(info.head);
  out->head_equipment = text(info.head_equipment);
  out->voice = text(info.voice);
  for (u32 side = 0; side < 2; side++) {
    // The record holds eight numbers in a row, four for each side: side 0 reads places 0 to 3,
    // side 1 places 4 to 7.
    const u32* const choice = info.appearance + side * 4;
    out->appearance[side] = {choice[0], choice[1], choice[2], choice[3]};
  }
}

// A null list of weapons or ammunition leaves that list empty. Longer lists are cut at 63 and 255
// entries.
static void CopyWeapons(const s_SC_P_Create& info, s_GNT_PlayerInfo* out) {
  constexpr u32 WEAPONS = 63, AMMO = 255;  // as messages can count them
  if (info.weapons) out->weapons.assign(info.weapons, info.weapons + std::min(info.weapon_count, WEAPONS));
  // Runs on the copy, after the cut, so only weapons that he really gets are reported.
  SC_TellUnknownWeapons(out->weapons.data(), out->weapons.size());
  out->preferred_weapon = info.selected_weapon;
  for (u32 i = 0; info.ammo && i < std::min(info.ammo_count, AMMO); i++)
    out->ammo.push_back({info.ammo[i].ammo, info.ammo[i].most});
}

// Among several players people come and go by themselves: scripts make and remove others, and the server's alone.
static bool MayMake(e_GM_pl_control control) {
  // Alone, a script may make anyone. In a network game it must run on the server, and the person
  // must not be a local human.
  return !GNT_game.IsMultiplayer() || (GNT_game.IsServer() && control != e_GM_pl_control::local_human);
}
static bool MayRemove(const c_GNT_player& player) {
  // In a network game a `local_id` other than 0 is needed besides; alone it is not asked for.
  return MayMake(player.GetControl()) && (player.local_id || !GNT_game.IsMultiplayer());
}

// Checks everything first and then fills a record from which the client makes the player. A
// refusal at any check answers 0 and leaves nothing behind.
int SC_P_Create(const s_SC_P_Create* info) {
  // GNT_SIDE_NONE itself is allowed as a side; groups go from 0 to 15.
  if (!info || !GNT_game.IsRunning() || info->side > GNT_SIDE_NONE || info->group > 15) return 0;
  if (!MayMake(static_cast<e_GM_pl_control>(info->kind))) return 0;
  // A start is optional: without one the respawn point of the record is left as it was made.
  if (info->start && !IsPlace(*info->start)) return 0;
  // Comes after the other checks, with the present number of players, the limit of 500 and the
  // same cost that SC_P_Respawn spends.
  if (!SC_MayMake("people", GNT_players->players.size(), 500, SC_HEAVY)) return 0;
  s_GNT_PlayerInfo out;
  out.script = info->script;
  out.class_index = info->class_id;
  out.control = static_cast<e_GM_pl_control>(info->kind);
  out.flags = info->flags;
  // Two flags follow from others, whether or not the script has set them: the local human is
  // always watched, and whoever has the flag against bleeding gets the one for coma too.
  if (out.control == e_GM_pl_control::local_human) out.flags |= GNT_INFO_WATCHED;
  if (out.flags & GNT_INFO_NO_BLEEDING) out.flags |= GNT_INFO_COMA;
  out.side = info->side;
  out.group = info->group;
  out.member = info->member;
  if (info->start) out.respawn_point = PointOf(*info->start);
  out.stamina = info->stamina;
  out.sprint_cost = info->sprint_cost;
  out.speed = info->speed;
  out.health = info->health;
  CopyNamesAndLooks(*info, &out);
  // A missing head is only reported and the person is made all the same. A head named `abc` is
  // looked for as `abc\abc.bes` below the folder of heads; an empty name is not looked up.
  if (!out.head.empty() && !FS_FileExists(FMT_Text("g\\characters\\_heads\\%s\\%s.bes", out.head, out.head).c_str()))
    GAM_SCR_TellLost("head", out.head.c_str());
  CopyWeapons(*info, &out);
  GM_PL_scripts.created++;
  // Answers 1 or 0 and not a handle; a script gets the new person with a function such as
  // SC_P_Get.
  return GNT_main.client->CreatePlayer(&out, 0) != nullptr;
}

void SC_P_Release(c_GNT_player* player) {
  if (player && MayRemove(*player)) GNT_main.client->RemovePlayer(player, false);
}

// Among several players the server decides who is in play, and all hear of it.
static s_GNT_SrvPlayer* OnServer(const c_GNT_player& player, s_GNT_SrvClient** client = nullptr) {
  // Null on every machine but the server of a network game, and also when the server does not know
  // the player. Callers then go on to their own branch for that case.
  return GNT_game.IsMpServer() ? GNT_main.server->FindSrvPlayer(player.id, client) : nullptr;
}
void SC_P_Respawn(c_GNT_player* player, const s_SC_P_RespawnPos* pos) {
  if (!player || !pos || !IsPlace(*pos)) return;
  // Spent only after the checks, so a refused call costs the script nothing.
  SCR_Spend(SC_HEAVY);
  s_GNT_SrvClient* client = nullptr;
  // On the server its own record of the player is respawned, together with the client found for
  // him. A client in a network game reaches neither branch and does nothing.
  if (s_GNT_SrvPlayer* const shared = OnServer(*player, &client)) return shared->Respawn(PointOf(*pos), client);
  if (!GNT_game.IsMultiplayer()) player->Respawn(PointOf(*pos), false);
}
void SC_P_Derespawn(c_GNT_player* player) {
  if (!player || !MayRemove(*player)) return;
  if (s_GNT_SrvPlayer* const shared = OnServer(*player)) return shared->Derespawn();
  // Reached when playing alone, or on a server that has no record of him, since MayRemove has
  // already turned clients away.
  player->Derespawn();
}

int SC_P_SetPos(c_GNT_player* player, const c_Vector3* pos, const u32* stance, const float* heading) {
  c_GM_player* const character = GM_CharacterInPlay(player);
  // Position and heading may be null, but if given they must be finite. Both are checked before
  // anything is moved, so a bad heading does not leave him half placed.
  if (!character || (pos && !IsFinite(*pos)) || (heading && !IsFinite(*heading))) return 0;
  character->SetPos_FromScript(pos, stance, heading, false);
  return 1;
}

// ---- changing ----

void SC_P_MakeDamage(c_GNT_player* player, float amount) {
  c_GM_player* const character = GM_CharacterOf(player);
  if (!character || GNT_game.IsMultiplayer()) return;
  s_GM_pl_hit hit;
  // Dividing beforehand makes the product with the taken factor equal to `amount` again: 20 at a
  // factor of 0.5 becomes 40. A factor up to 0.001 is not divided by, since the result would be
  // huge or infinite.
  hit.damage = character->health.GetTakenFactor() > 0.001f ? amount / character->health.GetTakenFactor() : amount;
  character->ApplyDamage(&hit, PL_DAMAGE_FORCED);
}

int SC_P_SetHp(c_GNT_player* player, float health) {
  c_GM_player* const character = GM_CharacterInPlay(player);
  // Written as `!(health > 0)` so that NaN is refused too; `health <= 0` would let it through.
  // Clients of a network game may not set health at all.
  if (!character || !(health > 0) || GNT_game.IsMpClient()) return 0;
  // Alone, or for someone led by the computer, the new health is only requested. A human in a
  // network game takes the other branch.
  if (!GNT_game.IsMultiplayer() || !GM_IsHuman(character->control)) {
    character->RequestHealth(health);
  } else if (character->GetPhase() == e_GM_pl_phase::alive) {  // at once: a shot that comes before his tick counts
    // He gets no more than can be healed: 100 asked with 70 healable gives 70. If he already has
    // that much, it counts as done and no message is sent.
    const float now = std::min(health, character->health.Healable());
    if (now == character->health.Now()) return 1;
    character->health.Set(now);
    GNT_SendToClients(GNT_Others(), SRV_HEAL, s_MSG_Health{static_cast<u16>(player->id), now});
  }
  return 1;
}

void SC_P_CollisionsEnable(c_GNT_player* player, int enable) {
  c_GM_player* const character = GM_CharacterOf(player);
  if (!character) return;
  // The flag is cleared first and set again only for switching off, so calling twice with the same
  // value is harmless. It has its final value before the body is restored below, which is tried in
  // both cases.
  character->state_flags &= ~u32{PL_NO_COLLISIONS};
  if (!enable) {
    character->collision.EndCollisions();
    character->state_flags |= PL_NO_COLLISIONS;
  }
  // Who sits or lies in coma has none until he stands on his feet.
  if (character->IsFreeToMove() && character->GetPhase() == e_GM_pl_phase::alive)
    character->collision.RestorePhysBody(nullptr);
}

void SC_P_SetForceClosedEyes(c_GNT_player* player, int closed) {
  c_GM_player* const character = GM_CharacterOf(player);
  if (!character) return;
  character->state_flags &= ~u32{PL_EYES_CLOSED};
  if (closed) character->state_flags |= PL_EYES_CLOSED;
}

// The values lie in the player and not in his character, yet setting and reading both demand a
// character. Without one the player, or the script's record, stays as it was.
void SC_P_SetScriptProps(c_GNT_player* player, const s_SC_P_ScriptProps* props) {
  if (GM_CharacterOf(player) && props) std::copy_n(props->value, std::size(props->value), player->script_props);
}
void SC_P_GetScriptProps(c_GNT_player* player, s_SC_P_ScriptProps* out) {
  if (GM_CharacterOf(player) && out) std::copy_n(player->script_props, std::size(out->value), out->value);
}

void SC_P_ChangeSideGroupMemberId(c_GNT_player* player, u32 side, u32 group, u32 member) {
  // The bound for the side is the same as in SC_P_Create; a greater one changes nothing.
  if (player && side <= GNT_SIDE_NONE) player->ChangeSideGroupMember(side, group, member);
}
// Reads the player's info, so it needs no character. Each output may be null; for a null player
// none is written.
void SC_P_GetSideGroupMemberId(c_GNT_player* player, u32* side, u32* group, u32* member) {
  if (!player) return;
  if (side) *side = player->info.side;
  if (group) *group = player->info.group;
  if (member) *member = player->info.member;
}

// ---- asking ----

int SC_P_IsAi(c_GNT_player* player) {
  // A null player is treated like one without control, and neither counts as AI.
  const e_GM_pl_control control = player ? player->GetControl() : e_GM_pl_control::none;
  return control != e_GM_pl_control::none && !GM_IsHuman(control);
}
// Answers 0 also when one of them is missing or has no character, so 0 does not prove an enemy.
// The first is asked about the second, not the other way round.
int SC_P_IsAlly(c_GNT_player* a, c_GNT_player* b) {
  const c_GM_player* const first = GM_CharacterOf(a);
  const c_GM_player* const second = GM_CharacterOf(b);
  return first && second && !first->IsEnemy(second);
}
int SC_P_IsActiveOne(c_GNT_player* player, int* own_view) {
  constexpr int OWN_EYES = 3;
  // Tells the view of this machine and not of `player`, so it is written even when he is null or
  // someone else.
  if (own_view) *own_view = GAM_options.GetViewMode() == OWN_EYES;
  const c_GM_player* const character = GM_CharacterOf(player);
  return character && character->IsLocalPlayer();
}

void SC_P_GetName(c_GNT_player* player, char* name, char16_t* wide_name) {
  if (!player) return;
  if (name) FMT_8(name, SCR_Room(name), "%s", player->GetName());
  // The wide formatter counts characters of two bytes, while SCR_Room counts bytes: room for 64
  // bytes holds 32, the closing zero included.
  if (wide_name) FMT_16(wide_name, SCR_Room(wide_name) / 2, u"%s", player->GetNameW());
}

int SC_P_GetStatus(c_GNT_player* player, s_SC_P_status* out) {
  const c_GM_player* const character = GM_CharacterOf(player);
  return character && out ? character->GetStatus(out) : 0;
}

// Three spheres each: where the body was and where it is.
u32 SC_P_GetMovingState(c_GNT_player* player, s_sphere* before, s_sphere* now) {
  constexpr u32 BYTES = 3 * sizeof(s_sphere);
  c_GM_player* const character = GM_CharacterOf(player);
  // BodySpheresChanged gets bare pointers without a size, so the room for three spheres must be
  // proved for both arrays before it writes.
  if (!character || !before || !now || SCR_Room(before) < BYTES || SCR_Room(now) < BYTES) return 0;
  return static_cast<u32>(character->collision.BodySpheresChanged(before, now));
}

int SC_P_GetHeadPos(c_GNT_player* player, c_Vector3* out) {
  const c_GM_player* const character = GM_CharacterInPlay(player);
  return character && out ? character->GetWorldHeadPos(out) : 0;
}

void SC_P_GetView(c_GNT_player* player, c_Vector3* pos, c_Vector3* direction, c_Vector3* up) {
  c_GM_player* const character = GM_CharacterOf(player);
  if (!character) return;
  I3D_CameraProp camera;
  // Asked in the same way as in SC_P_GetLookingAt, so both functions agree on where he looks. Each
  // output may be null and is then left out.
  character->GetViewCamera(&camera, false);
  if (pos) *pos = camera.pos;
  if (direction) *direction = camera.dir;
  if (up) *up = camera.up;
}

float SC_P_GetDistancePos(c_GNT_player* player, const c_Vector3* point) {
  const c_GM_player* const character = GM_CharacterInPlay(player);
  return character && point ? character->GetPos().Dist(*point) : NOWHERE;
}
float SC_P_GetDistancePl(c_GNT_player* a, c_GNT_player* b) {
  const c_GM_player* const other = GM_CharacterInPlay(b);
  // Here only `b` is checked; SC_P_GetDistancePos checks `a`. If either is out of play the answer
  // is NOWHERE.
  if (!other) return NOWHERE;
  const c_Vector3 place = other->GetPos();
  return SC_P_GetDistancePos(a, &place);
}

int SC_P_CanSeePos(c_GNT_player* player, const c_Vector3* point, float range, u32 flags) {
  c_GM_player* const character = GM_CharacterOf(player);
  return character && point ? character->CanSeePoint(*point, range, flags) : 0;
}

// ---- the local player ----

void SC_PC_MakeViewShake(float strength) {
  c_GM_player* const character = GM_LocalCharacter();
  // The size is the same on all three axes and grows with the strength: 2 gives 0.3 on each and
  // 0.6 as the second value. At a strength of 0 the size is 0, but the second value is still 0.2.
  const float size = 0.15f * strength;
  if (character) character->view.shake.Start({size, size, size}, (strength + 1) * 0.2f, 0.02f);
}

s_NOD* SC_PC_IsWatchingVehicle(float* distance) {
  // The distance goes into a local first, so the script's variable changes only when there is a
  // vehicle.
  float value = 0;
  const c_GM_vehicle* const vehicle = GM_hud.GetWatchedVehicle(&value);
  if (vehicle && distance) *distance = value;
  return vehicle ? vehicle->script_nod : nullptr;
}

// ---- guns and vehicles ----

void SC_P_Mwp_Link(c_GNT_player* player, s_NOD* gun) {
  // The script names the gun by its scene node. If no mounted gun belongs to it, he stays as he
  // is.
  c_GM_player* const character = GM_CharacterOf(player);
  c_GM_mwp* const found = GM_mwps.FindByNod(gun);
  if (character && found) character->link.LinkMwp(found, true);
}
void SC_P_Mwp_Unlink(c_GNT_player* player) {
  if (c_GM_player* character = GM_CharacterOf(player)) character->link.UnlinkMwp(true);
}
s_NOD* SC_P_IsUsingMwp(c_GNT_player* player) {
  const c_GM_player* const character = GM_CharacterOf(player);
  // One link serves guns and vehicles alike, so its type has to be tested before the pointer means
  // anything; the pointer is tested as well, before its node is read.
  const bool uses = character && character->link.type == PL_LINK_GUN && character->link.gun;
  return uses ? character->link.gun->nod : nullptr;
}

void SC_P_Vehicle_Link(c_GNT_player* player, s_NOD* vehicle, u32 seat) {
  c_GM_player* const character = GM_CharacterOf(player);
  c_GM_vehicle* const found = GM_vehicles.FindById(vehicle);
  // An unknown vehicle or seat yields null here, so the call ends before the vehicle or the person
  // is changed.
  const s_GM_veh_seat* const place = found ? found->GetSeat(seat) : nullptr;
  if (!character || !place) return;
  // Only the driver's seat sets the delay, and it is set before he gets in.
  if (place->kind == SEAT_DRIVER) found->start_delay = 5;
  character->link.EnterVehicle(found, seat, true);
}
void SC_P_Vehicle_Unlink(c_GNT_player* player) {
  if (c_GM_player* character = GM_CharacterOf(player)) character->link.UnlinkVehicle(false, true);
}
void SC_P_Vehicle_Leave(c_GNT_player* player) {
  if (c_GM_player* character = GM_CharacterOf(player)) character->link.LeaveVehicle(nullptr, 0);
}
s_NOD* SC_P_IsUsingVehicle(c_GNT_player* player, u32* seat) {
  const c_GM_player* const character = GM_CharacterOf(player);
  // The same double test of type and pointer as in SC_P_IsUsingMwp. `seat` is written only when he
  // is in a vehicle.
  if (!character || character->link.type != PL_LINK_VEHICLE || !character->link.vehicle) return nullptr;
  if (seat) *seat = character->link.seat;
  return character->link.vehicle->script_nod;
}

// ---- what they wear ----

void SC_P_Eqp3pv_Add(c_GNT_player* player, u32 slot, u32 model, const char* name) {
  if (c_GM_player* character = GM_CharacterOf(player)) character->worn.SetEquipment(slot, model, SC_Path(name).c_str());
}
void SC_P_Eqp3pv_Remove(c_GNT_player* player, u32 slot) {
  if (c_GM_player* character = GM_CharacterOf(player)) character->worn.RemoveEquipment(slot);
}
int SC_P_Eqp3pv_GetWorldPos(c_GNT_player* player, u32 slot, c_Vector3* pos, c_Vector3* direction) {
  const c_GM_player* const character = GM_CharacterOf(player);
  // Position and direction are both required here, unlike in SC_P_GetView, where each may be left
  // out.
  return character && pos && direction ? character->worn.GetEquipmentWorldPos(slot, pos, direction) : 0;
}

// Each row joins a signature, as scripts know it, to its function. People and scene nodes are
// `unsignedlong` on the script's side, so a changed C++ parameter needs its text changed as well.
t_SC_Rows SC_PlayerRows() {
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_PC_Get(void)unsignedlong", SC_PC_Get),
      SCR_ROW("SC_P_Get(unsignedlong,unsignedlong,unsignedlong)unsignedlong", SC_P_Get),
      SCR_ROW("SC_PC_MakeViewShake(float)void", SC_PC_MakeViewShake),
      SCR_ROW("SC_PC_IsWatchingVehicle(*float)unsignedlong", SC_PC_IsWatchingVehicle),
      SCR_ROW("SC_EnumPlayers(unsignedlong,unsignedlong,*unsignedlong,unsignedlong,unsignedlong)unsignedlong",
              SC_EnumPlayers),
      SCR_ROW("SC_EnumPlayersArea(unsignedlong,unsignedlong,*unsignedlong,unsignedlong,unsignedlong,*s_SC_Area)"
              "unsignedlong",
              SC_EnumPlayersArea),
      SCR_ROW("SC_P_Create(*s_SC_P_Create)int", SC_P_Create),
      SCR_ROW("SC_P_Release(unsignedlong)void", SC_P_Release),
      SCR_ROW("SC_P_Respawn(unsignedlong,*s_SC_P_RespawnPos)void", SC_P_Respawn),
      SCR_ROW("SC_P_Derespawn(unsignedlong)void", SC_P_Derespawn),
      SCR_ROW("SC_P_GetHandle(unsignedlong)unsignedlong", SC_P_GetHandle),
      SCR_ROW("SC_P_GetByHandle(unsignedlong)unsignedlong", SC_P_GetByHandle),
      SCR_ROW("SC_P_GetByEntityName(*char)unsignedlong", SC_P_GetByEntityName),
      SCR_ROW("SC_P_MakeDamage(unsignedlong,float)void", SC_P_MakeDamage),
      SCR_ROW("SC_P_CollisionsEnable(unsignedlong,int)void", SC_P_CollisionsEnable),
      SCR_ROW("SC_P_IsAi(unsignedlong)int", SC_P_IsAi),
      SCR_ROW("SC_P_SetScriptProps(unsignedlong,*s_SC_P_ScriptProps)void", SC_P_SetScriptProps),
      SCR_ROW("SC_P_GetScriptProps(unsignedlong,*s_SC_P_ScriptProps)void", SC_P_GetScriptProps),
      SCR_ROW("SC_P_GetName(unsignedlong,*char,*unsignedshort)void", SC_P_GetName),
      SCR_ROW("SC_P_GetStatus(unsignedlong,*s_SC_P_status)int", SC_P_GetStatus),
      SCR_ROW("SC_P_GetMovingState(unsignedlong,*s_sphere,*s_sphere)unsignedlong", SC_P_GetMovingState),
      SCR_ROW("SC_P_ChangeSideGroupMemberId(unsignedlong,unsignedlong,unsignedlong,unsignedlong)void",
              SC_P_ChangeSideGroupMemberId),
      SCR_ROW("SC_P_GetSideGroupMemberId(unsignedlong,*unsignedlong,*unsignedlong,*unsignedlong)void",
              SC_P_GetSideGroupMemberId),
      SCR_ROW("SC_P_SetHp(unsignedlong,float)int", SC_P_SetHp),
      SCR_ROW("SC_P_SetPos(unsignedlong,*c_Vector3,*unsignedlong,*float)int", SC_P_SetPos),
      SCR_ROW("SC_P_GetHeadPos(unsignedlong,*c_Vector3)int", SC_P_GetHeadPos),
      SCR_ROW("SC_P_GetView(unsignedlong,*c_Vector3,*c_Vector3,*c_Vector3)void", SC_P_GetView),
      SCR_ROW("SC_GetNearestPlayer(*s_sphere,unsignedlong,*float)unsignedlong", SC_GetNearestPlayer),
      SCR_ROW("SC_GetNearestPlayerEx(*s_sphere,unsignedlong,*float,unsignedlong)unsignedlong", SC_GetNearestPlayerEx),
      SCR_ROW("SC_P_GetDistancePos(unsignedlong,*c_Vector3)float", SC_P_GetDistancePos),
      SCR_ROW("SC_P_GetDistancePl(unsignedlong,unsignedlong)float", SC_P_GetDistancePl),
      SCR_ROW("SC_P_IsAlly(unsignedlong,unsignedlong)int", SC_P_IsAlly),
      SCR_ROW("SC_P_Mwp_Link(unsignedlong,unsignedlong)void", SC_P_Mwp_Link),
      SCR_ROW("SC_P_Mwp_Unlink(unsignedlong)void", SC_P_Mwp_Unlink),
      SCR_ROW("SC_P_Vehicle_Link(unsignedlong,unsignedlong,unsignedlong)void", SC_P_Vehicle_Link),
      SCR_ROW("SC_P_Vehicle_Unlink(unsignedlong)void", SC_P_Vehicle_Unlink),
      SCR_ROW("SC_P_Vehicle_Leave(unsignedlong)void", SC_P_Vehicle_Leave),
      SCR_ROW("SC_P_IsUsingVehicle(unsignedlong,*unsignedlong)unsignedlong", SC_P_IsUsingVehicle),
      SCR_ROW("SC_P_IsUsingMwp(unsignedlong)unsignedlong", SC_P_IsUsingMwp),
      SCR_ROW("SC_P_CanSeePos(unsignedlong,*c_Vector3,float,unsignedlong)int", SC_P_CanSeePos),
      SCR_ROW("SC_P_Eqp3pv_Add(unsignedlong,unsignedlong,unsignedlong,*char)void", SC_P_Eqp3pv_Add),
      SCR_ROW("SC_P_Eqp3pv_Remove(unsignedlong,unsignedlong)void", SC_P_Eqp3pv_Remove),
      SCR_ROW("SC_P_Eqp3pv_GetWorldPos(unsignedlong,unsignedlong,*c_Vector3,*c_Vector3)int", SC_P_Eqp3pv_GetWorldPos),
      SCR_ROW("SC_P_IsActiveOne(unsignedlong,*int)int", SC_P_IsActiveOne),
      SCR_ROW("SC_P_SetForceClosedEyes(unsignedlong,int)void", SC_P_SetForceClosedEyes),
  };
  return rows;
}

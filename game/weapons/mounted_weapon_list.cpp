// All mounted guns of a level, and those that players set down and take up again.
#include <algorithm>
#include <cstring>
#include <utility>

#include "base/numbers.h"
#include "engine/console/console.h"
#include "engine/core/text_helpers.h"
#include "engine/files/paths.h"
#include "engine/scene/node_geometry.h"
#include "game/characters/player.h"
#include "game/core/forget.h"
#include "game/core/messages/sending.h"
#include "game/core/retire.h"
#include "game/core/running_game.h"
#include "game/core/script/load.h"
#include "game/core/script/sc_records.h"
#include "game/core/settings/known_settings.h"
#include "game/level/inserted_objects.h"
#include "game/level/level.h"
#include "game/level/messages.h"
#include "game/level/node_fields.h"
#include "game/level/object_scripts.h"
#include "game/net/core/network_game.h"
#include "game/players/objects.h"
#include "game/scene/entity_list.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

// Keeps the list of mounted guns, sets new ones down, removes them and brings joining clients up
// to date. A client that wants a gun set down or removed just asks the server; the server, or a
// single game, does it at once and tells the others. Create inserts a model whose script makes the
// gun itself, then finds that gun again by its entity number. Removal swaps the last gun into the
// free slot, so neither the order nor an index outlasts it, and the loops here allow for that.
c_GM_mwp_list GM_mwps;

namespace {

constexpr char FOLDER[] = "g\\weapons\\!mwp";  // of the guns that can be set down
constexpr float LIMIT_PERIOD = 10, LIMIT_IDLE = 15;

template <size_t N>
bool CopyName(char (&field)[N], const char* name) {
  // The length must leave room for the terminator; a name that is too long leaves the field
  // untouched. strcpy returns the field, which is never null, so the result is true after a copy.
  return strlen(name) < N && strcpy(field, name);
}

s_MSG_MwpPlaced Describe(const s_NOD* entity, u32 weapon) {
  s_MSG_MwpPlaced place;
  const c_ED_entity* const listed = entity ? ED_ent_list.Get(entity->entity) : nullptr;
  if (!listed || listed->bes.size() < sizeof FOLDER) return place;
  // sizeof counts the terminator too, and that one extra skips the backslash between folder and
  // model.
  CopyName(place.model, listed->bes.c_str() + sizeof FOLDER);
  place.position = GM_PartPlace(entity).position;
  place.yaw = GM_PartPlace(entity).rotation.z;
  place.entity = entity->entity;
  place.weapon = weapon;
  return place;
}

bool AskServerToPlace(const char* model, const c_Vector3& pos, float yaw, u32 player, u32 weapon) {
  s_MSG_MwpPlace request;
  if (!CopyName(request.model, model)) return false;
  request.position = pos;
  request.yaw = yaw;
  request.player = player;
  request.weapon = weapon;
  CNS_AddTxt("Send CLN_MPW_CREATE, pl:%d  weap:%d pos:%2.2f, %2.2f, %2.2f bes:%s", player, weapon, pos.x, pos.y, pos.z,
             model);
  GNT_SendToServer(CLN_MWP_CREATE, request);
  // True means that the request went out, not that a gun stands.
  return true;
}

std::vector<u32> GetRounds(u32 player, u32 weapon) {
  const c_GM_player* const giver = player ? GM_CharacterById(player) : nullptr;
  // Looks only into the inventory of a character that is controlled here; for others the answer is
  // an empty list, which stands for unknown.
  const c_weap* const given = giver && GM_IsLocal(giver->control) ? giver->inventory.GetWeapon(weapon) : nullptr;
  return given ? std::vector<u32>(std::begin(given->rounds), std::end(given->rounds)) : std::vector<u32>();
}

void TakeUserOff(const c_GM_mwp& gun) {
  c_GM_player* const user = gun.GetUser();
  if (!user) return;
  user->link.UnlinkMwp(false);
  user->anims.ResetState();
  if (!gun.placed_weapon) return;
  s_GM_item_state load;
  // Unknown rounds are passed on as null further down, so that they aren't mistaken for empty
  // magazines.
  const size_t known = std::min(gun.placed_rounds.size(), std::size(load.rounds));
  for (size_t i = 0; i < known; i++) load.rounds[i] = static_cast<u16>(gun.placed_rounds[i]);
  user->inventory.AddWeapon(gun.placed_weapon, known ? &load : nullptr);
  user->inventory.TakeInHand(gun.placed_weapon, false);
}

}  // namespace

// ---- coming and going ----

c_GM_mwp* c_GM_mwp_list::Add() {
  GM_OnForget([](e_GM_Gone kind, const void* gone) {
    if (kind != e_GM_Gone::node) return;
    // Counts downwards: if a gun drops out, the last one takes its slot, and that one has had its
    // turn already.
    for (u32 i = GM_mwps.Count(); i-- > 0;)
      if (c_GM_mwp* const gun = GM_mwps.Get(i)) gun->Forget(static_cast<const s_NOD*>(gone));
  });
  return guns.emplace_back(new c_GM_mwp);
}

c_GM_mwp* c_GM_mwp_list::CreateFromScript(s_SC_MWP_Create* record) {
  record->barrel_count = std::min(record->barrel_count, MWP_BARRELS);
  if (!record->nod) return nullptr;
  c_GM_mwp* const gun = Add();
  gun->Init(*record);
  // Init may end with the gun released again, and the caller must not get hold of such a gun.
  return GM_IsRetired(gun) ? nullptr : gun;
}

bool c_GM_mwp_list::Create(const char* model, const c_Vector3& pos, float yaw, bool announce, u32 player, u32 entity,
                           u32 weapon) {
  if (announce && GNT_game.IsMpClient()) {
    // The rounds aren't part of the request, so they wait here until the server's answer has the
    // gun built and TakeRounds fetches them.
    given = {weapon, pos, GetRounds(player, weapon)};
    return AskServerToPlace(model, pos, yaw, player, weapon);
  }
  // Before guests hear of a script's gun, their own scripts have given the first free numbers to what they insert.
  constexpr u32 KEPT_FREE = 16384;
  // Takes the first free number from there on: with 16384 and 16385 in use, the gun gets 16386.
  if (announce && !player && GNT_game.IsMpServer())
    for (entity = KEPT_FREE; ED_ent_list.Get(entity);) entity++;
  std::string path = FMT_Text("%s\\%s", FOLDER, model);
  // The name and the place may come out of a message, so they are checked before anything is
  // inserted.
  if (!FS_CheckForeign(path.c_str(), FOLDER) || !IsFinite(pos) || !IsFinite(yaw)) return false;
  s_NOD* const nod = GAM_inserted_objects.Insert(ED_ent_list.root_nod, path.c_str(), false, nullptr, entity);
  if (!nod) return false;
  if (!(nod->flags & NF_ENTITY)) {  // the gun's number is taken
    GAM_inserted_objects.Remove(nod);
    return false;
  }
  GM_SetPartPlace(nod, {pos, {0, 0, yaw}, GM_PartPlace(nod).scale});
  // Described before the script runs, because the script may remove the node; after that only the
  // number is looked up and the pointer compared.
  const s_MSG_MwpPlaced place = Describe(nod, weapon);

  // This shortens the text inside the buffer while the string keeps its old size, so from here on
  // read the path through c_str().
  COM_TXT_CutFilenameExtension(path.data());
  if (const u32 script = GAM_SCR_LoadIfThere(path.c_str(), "inserted")) {
    GAM_OBJSCR_AddLink(nod, script, 0);
    // The gun is made within the script's initialisation, where no argument of Create reaches, so
    // these two members tell of it. They must be reset right after, or a later gun would count as
    // set down too.
    placing = true;
    placing_weapon = weapon;
    GM_level.ObjScr_Init(nod);
    placing = false;
    placing_weapon = 0;
  }
  if (ED_ent_list.GetNod(place.entity) != nod) return false;  // the gun's script has removed it
  BES_UpdateSecList(nod);
  c_GM_mwp* const gun = FindById(place.entity);
  if (gun) gun->placed_rounds = announce ? GetRounds(player, weapon) : TakeRounds(weapon, pos);
  if (!announce || !GNT_game.IsServer()) return true;
  if (gun) gun->placed_by = player;
  GNT_SendToClients(GNT_Others(), SRV_MWP_CREATE, place);
  // Comes after the creation message, so that the guests have the gun before they hear of its
  // user.
  if (player) GNT_main.server->Msg_MwpUsingChange(0, {place.entity, static_cast<u16>(player), 1});
  return true;
}

std::vector<u32> c_GM_mwp_list::TakeRounds(u32 weapon, const c_Vector3& pos) {
  constexpr float SAME = 0.1f;  // places travel rounded
  const bool is_asked_for = given.weapon == weapon && given.pos.Dist2(pos) < SAME * SAME;
  // The exchange empties `given`, so a second gun at the same place doesn't get the rounds again.
  // A gun that doesn't match leaves them waiting.
  return is_asked_for ? std::exchange(given, {}).rounds : std::vector<u32>();
}

c_GM_mwp* c_GM_mwp_list::FindIdle(float seconds, u32 player) const {
  c_GM_mwp* found = nullptr;
  // The bar rises with each find: from 15 seconds, idle times of 20, 5 and 40 lead to the last
  // one. A gun must exceed `seconds`, so with 0 one whose idle time is 0 isn't taken.
  for (c_GM_mwp* const gun : guns)
    if (gun->placed && (!player || gun->placed_by == player) && gun->idle_time > (found ? found->idle_time : seconds))
      found = gun;
  return found;
}

bool c_GM_mwp_list::MakeRoom(u32 player) {
  constexpr i64 OWN_GUNS = 3, ALL_GUNS = 32;
  // First the player's own guns are counted, then everybody's. Reaching the number is already too
  // many, as one more is to come: with three of his own, one goes and two stay. False can come
  // after some have gone. Not for a client, where Remove merely sends a request and the count
  // wouldn't fall.
  for (const u32 of : {player, u32{0}}) {
    const auto counts = [=](const c_GM_mwp* gun) { return gun->placed && (!of || gun->placed_by == of); };
    while (std::ranges::count_if(guns, counts) >= (of ? OWN_GUNS : ALL_GUNS)) {
      const c_GM_mwp* const idle = FindIdle(0, of);
      if (!idle) return false;
      Remove(idle->id, true);
    }
  }
  return true;
}

void c_GM_mwp_list::Remove(u32 id, bool send) {
  if (send && GNT_game.IsMpClient()) return GNT_SendToServer(CLN_MWP_REMOVE, s_MSG_Number{id});
  c_GM_mwp* const gun = FindById(id);
  if (!gun) return;
  // The user leaves first, while the gun can still tell which weapon and rounds he gets back.
  TakeUserOff(*gun);
  GM_level.ObjScr_Release(ED_ent_list.GetNod(id));
  gun->Forget(gun->nod);  // whether or not its script has removed it
  // Looked up anew, since the script's release may have taken the node away.
  if (s_NOD* const entity = ED_ent_list.GetNod(id)) {
    GAM_OBJSCR_DeleteLink(entity);
    GAM_inserted_objects.Remove(entity);
  }
  if (send && GNT_game.IsServer()) GNT_SendToClients(GNT_Others(), SRV_MWP_REMOVE, s_MSG_Number{id});
}

bool c_GM_mwp_list::RemoveFromScript(const s_NOD* nod) {
  c_GM_mwp* const gun = FindByNod(nod);
  if (gun) gun->Release();
  return gun != nullptr;
}

void c_GM_mwp_list::Forget(const c_GM_mwp* gun) {
  // Doesn't free the gun, and one that isn't listed is ignored.
  const auto place = std::find(guns.begin(), guns.end(), gun);
  if (place == guns.end()) return;
  *place = guns.back();
  guns.pop_back();
}

// The loop ends only because Release takes the gun out of the list. The assignment then clears the
// rest, such as rounds still waiting for a gun.
void c_GM_mwp_list::ReleaseAll() {
  while (!guns.empty()) guns.back()->Release();
  *this = {};
}

// ---- searches ----

c_GM_mwp* c_GM_mwp_list::FindByNod(const s_NOD* nod) const {
  // A null node finds nothing, even if some gun has no node.
  for (c_GM_mwp* const gun : guns)
    if (nod && gun->nod == nod) return gun;
  return nullptr;
}

c_GM_mwp* c_GM_mwp_list::FindById(u32 id) const {
  for (c_GM_mwp* const gun : guns)
    if (gun->id == id) return gun;
  return nullptr;
}

u32 c_GM_mwp_list::FindNear(const s_sphere& sphere, c_GM_mwp** out, u32 max, bool sort) const {
  const auto distance2 = [&](const c_GM_mwp* gun) { return GM_PartPos(gun->use_nod).Dist2(sphere.center); };
  u32 count = 0;
  // When there are more than `max`, the first in the list are taken, not the nearest: with room
  // for two and guns at 5, 3 and 1 metres, those at 5 and 3 come back, and sorting just swaps
  // them.
  for (c_GM_mwp* const gun : guns)
    if (count < max && !gun->on_vehicle && gun->use_nod && distance2(gun) < sphere.radius * sphere.radius)
      out[count++] = gun;
  if (sort) std::sort(out, out + count, [&](c_GM_mwp* a, c_GM_mwp* b) { return distance2(a) < distance2(b); });
  return count;
}

c_GM_mwp* c_GM_mwp_list::FindUsable(c_GM_player* character) const {
  if (guns.empty()) return nullptr;
  c_Vector3 eye, angles, direction;
  character->GetWorldViewPos(&eye, &angles);
  c_GM_player::GetDirFromAngles(angles, &direction);
  // The first gun that passes wins, even if another is nearer.
  for (c_GM_mwp* const gun : guns)
    if (gun->UseTest(eye, direction, character)) return gun;
  return nullptr;
}

// ---- a client joins ----

void c_GM_mwp_list::SendStartStatus(u32 client) const {
  s_MSG_Guns message;
  for (const c_GM_mwp* const gun : guns) {
    // A free gun that belongs to the level needs no mention, since the client's own scripts make
    // it.
    if (!gun->id || gun->on_vehicle || (!gun->placed && !gun->user)) continue;  // seats tell of their own guns
    s_MSG_Guns::s_Gun entry{gun->id, gun->placed, {}, gun->user};
    if (gun->placed) entry.place = Describe(BES_GetParentEntity(gun->nod), gun->placed_weapon);
    message.guns.push_back(entry);
  }
  GNT_SendToClients(s_GNT_To::Client(client), SRV_MWPS_STARTSTATUS, message);
}

void c_GM_mwp_list::OnStartStatusMsg(const s_MSG_Guns& m) {
  if (GNT_game.IsServer()) return;  // the server's own client shares the guns
  const auto is_known = [this](const s_MSG_Guns::s_Gun& entry) {
    return (entry.placed ? !entry.place.weapon || GM_weapons.GetTweap(entry.place.weapon)
                         : FindById(entry.id) != nullptr) &&
           (!entry.user || GM_CharacterById(entry.user));
  };
  // Everything is checked before anything is done, so a message with one bad entry changes
  // nothing.
  if (!std::ranges::all_of(m.guns, is_known)) return GNT_DropMessage();
  for (const s_MSG_Guns::s_Gun& entry : m.guns) {
    const s_MSG_MwpPlaced& place = entry.place;
    // Without `announce` the gun is built here instead of being asked for. If that fails, the
    // search below finds no gun and the user isn't linked.
    if (entry.placed) Create(place.model, place.position, place.yaw, false, 0, place.entity, place.weapon);
    c_GM_mwp* const gun = FindById(entry.id);
    c_GM_player* const user = entry.user ? GM_CharacterById(entry.user) : nullptr;
    if (gun && user && !gun->user && user->link.type == PL_LINK_NONE) user->link.LinkMwp(gun, false);
  }
}

// ---- each frame ----

void c_GM_mwp_list::DoTick(float dt) {
  for (size_t i = 0; i < guns.size();) {
    c_GM_mwp* const gun = guns[i];
    gun->DoTick(dt);
    // A gun may leave the list during its tick. With A, B, C and A gone, C stands in slot 0, so
    // the index stays and C isn't skipped.
    if (i < guns.size() && guns[i] == gun) i++;
  }
  if (GNT_game.IsMpServer()) TickLimit(dt);
}

void c_GM_mwp_list::TickLimit(float dt) {
  limit_timer -= dt;
  if (limit_timer >= 0) return;
  limit_timer = LIMIT_PERIOD;
  const i32 limit = OPT_GetInt("srv.mwplimit");
  if (limit <= 0) return;
  const auto placed = std::count_if(guns.begin(), guns.end(), [](const c_GM_mwp* gun) { return gun->placed; });
  // With a limit of 8 and 11 guns set down, up to three go, the longest idle first. It stops early
  // when none has been idle for over 15 seconds, and the next look comes 10 seconds later. A limit
  // of 0 or less means none.
  for (auto surplus = placed - limit; surplus > 0; surplus--) {
    const c_GM_mwp* const oldest = FindIdle(LIMIT_IDLE, 0);
    if (!oldest) return;
    Remove(oldest->id, true);
  }
}

// ---- saved games ----

void c_GM_mwp_list::Save(const s_SAV_Writer& out) const {
  out.Each(NAMED(guns), [&](const c_GM_mwp* gun) { gun->Save(out); });
}

void c_GM_mwp_list::Load(const s_SAV_Reader& in) {
  ReleaseAll();
  in.Each("guns", [&] {
    c_GM_mwp* const gun = Add();
    gun->Load(in);
    // The gun is listed before it is read, so one without a node or with broken data has to be
    // released to leave the list again.
    if (!gun->nod || in.Failed()) gun->Release();
  });
}

// What clients ask for with their weapons and ammunition, and weapons that fall into the world.
#include <algorithm>
#include <cstring>

#include "engine/core/messages.h"
#include "engine/scene/node.h"
#include "engine/script/handles.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/level/messages.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_game.h"
#include "game/players/who_plays.h"
#include "game/weapons/items.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

// Checks what clients report or ask about weapons, ammunition and items against the character and
// the server's record of the player, passes on what holds and applies it here unless the sender is
// the server's own client. Taking a weapon up has two steps: Msg_ItemPickupRequest grants the item
// and notes its weapon in `handed`, and a later pickup or ammunition message spends that note. A
// weapon let go waits in `drops` until TickDrops turns it into an item. Rounds granted with items
// are counted in the player's witness, which Msg_WeaponDrop consults for the load of what falls.
c_GM_player* c_GNT_srvmain::FindCharacter(u32 player) {
  return owner->client ? owner->client->FindGMPlayer(player) : nullptr;
}

// The server and its own client share the characters: a change that comes from there has been made already.
bool c_GNT_srvmain::IsLocalClient(u32 client) const { return client && client == GetLocalClientId(); }

// The message may be of his last life, when he had other weapons.
static void RefuseWeapon(u32 player) {
  // GNT_DropMessage() is called unless the player has a record whose witness is new. In that case
  // a late message is let pass, and the caller simply returns.
  const s_GNT_SrvPlayer* const owner = GNT_main.server->FindSrvPlayer(player);
  if (!owner || !owner->witness.IsNew()) GNT_DropMessage();
}

// Weapon 0 means empty hands: no slot is looked up, `place` stays unfilled and ChangeWeapon gets
// null instead of its address. Any other weapon must first be found in the inventory, which fills
// `place`.
void c_GNT_srvmain::Msg_WeaponChange(u32 client, const s_MSG_PlayerWeapon& m) {
  c_GM_player* const character = GNT_Named(FindCharacter(m.player));
  if (!character) return;
  s_GM_pl_weapsel place;
  if (m.weapon && !character->inventory.FindWeaponSlot(m.weapon, &place.slot, &place.index)) {
    RefuseWeapon(m.player);
    return COM_message("c_GNT_srvmain::Msg_WeaponChange() warning, has no weapon");
  }
  Send(OthersThan(client), SRV_WEAPCHANGE, m);
  if (!IsLocalClient(client)) character->inventory.ChangeWeapon(m.weapon ? &place : nullptr, false, true, 0);
}

void c_GNT_srvmain::Msg_WeaponReload(u32 client, const s_MSG_PlayerWeapon& m) {
  c_GM_player* const character = GNT_Named(FindCharacter(m.player));
  if (!character) return;
  c_weap* const weapon = character->inventory.GetWeapon(m.weapon);
  if (!weapon) {
    RefuseWeapon(m.player);
    std::string carried = "weaps: ";
    // Types are counted from 1, since 0 stands for no weapon.
    for (u32 type = 1; type < WEAP_TYPES; type++)
      if (character->inventory.HasWeapon(type)) carried += FMT_Text("%d ", type);
    return COM_message(
        "c_GNT_srvmain::Msg_WeaponReload() warning, has no weapon: %d\nplayer: %s\nIsLocal: %d\nhp: %2.2f\n%s",
        m.weapon, character->GetName(), GM_IsLocal(character->control), character->health.Now(), carried + "end");
  }
  Send(OthersThan(client), SRV_WEAPRELOAD, m);
  if (!IsLocalClient(client)) weapon->StartReload3pv();
}

// The message names a player and a weapon but no wanted position of the bayonet, so the toggle
// starts from whatever state this copy of the weapon has.
void c_GNT_srvmain::Msg_WeaponBayonetChange(u32 client, const s_MSG_PlayerWeapon& m) {
  c_GM_player* const character = GNT_Named(FindCharacter(m.player));
  if (!character) return;
  c_weap* const weapon = character->inventory.GetWeapon(m.weapon);
  if (!weapon) {
    RefuseWeapon(m.player);
    return COM_message("c_GNT_srvmain::Msg_WeaponBayonetChange() warning, has no weapon");
  }
  Send(OthersThan(client), SRV_WEAPBAYONETCHANGE, m);
  if (!IsLocalClient(client)) weapon->ToggleBayonet(false);
}

// He may only take what lay there: he has asked for its item before.
void c_GNT_srvmain::Msg_WeaponPickup(u32 client, const s_MSG_WeaponPickup& m) {
  c_GM_player* const character = GNT_Named(FindCharacter(m.player));
  if (!character || !GNT_Named(GM_weapons.GetTweap(m.GetType()))) return;
  // This has to come before the KeepsWeapon test. The local client has already changed the shared
  // inventory, so that test could keep its pickup from reaching the others.
  if (IsLocalClient(client)) return Send(s_GNT_To::AllBut(client), SRV_WEAPPICKUP, m);
  if (character->inventory.KeepsWeapon(m.GetType()))
    return COM_message("c_GNT_srvmain::Msg_WeaponPickup() already exists");
  s_GNT_SrvPlayer* const record = FindSrvPlayer(m.player);
  // std::erase takes out every entry of this type and returns how many there were. A type handed
  // to him twice therefore allows one pickup, and a repeated message without a new request ends
  // here.
  if (!record || !std::erase(record->handed, m.GetType())) return;
  Send(OthersThan(client), SRV_WEAPPICKUP, m);
  m.Apply(character);
}

void s_MSG_WeaponPickup::Apply(c_GM_player* character) const {
  s_GM_item_state state;
  state.rounds[0] = ammo[0];
  state.rounds[1] = ammo[1];
  if (!character->inventory.AddWeapon(GetType(), &state)) return;
  // `weapon` packs flags beside the type that GetType() returns. With MSG_WEAPON_STAYS his hands
  // are left alone; otherwise MSG_WEAPON_TAKE decides the second argument.
  if (!(weapon & MSG_WEAPON_STAYS)) character->inventory.TakeInHand(GetType(), weapon & MSG_WEAPON_TAKE);
}

// An item doesn't become another weapon because another machine says so.
static bool CanBecome(u32 weapon, const s_GM_itemtype& item) { return item.weapon ? item.weapon == weapon : item.ammo; }

// Cuts a client's number down to what the magazine holds: with a capacity of 30, 45 becomes 30 and
// 12 stays 12. The minimum is taken before the cast, because 65540 cast to u16 first would wrap
// round to 4.
static u16 GetLoad(const c_tweap& type, u32 magazine, u32 rounds) {
  return static_cast<u16>(std::min(rounds, type.magazines[magazine].capacity));
}

// Empties the hands at once but lets the item appear later. The load is settled now, while the
// weapon is at hand, and goes into the waiting drop as finished item data.
void c_GNT_srvmain::Msg_WeaponDrop(u32 client, const s_MSG_WeaponDrop& m) {
  c_GM_player* const character = GNT_Named(FindCharacter(m.player));
  c_weap* const weapon = character ? character->inventory.GetWeapon(m.weapon) : nullptr;
  const s_GM_itemtype& type = *GM_items.GetType(m.item_type);
  s_GNT_SrvPlayer* const record = FindSrvPlayer(m.player);
  if (!IsLocalClient(client) && record && !record->HasToldOfThisLife()) return;  // he has dropped it in his last life
  if (!weapon || type.model_file.empty()) return GNT_DropMessage();
  if (!IsLocalClient(client) && !CanBecome(m.weapon, type)) return GNT_DropMessage();
  // The same player and item type still waiting counts as the same drop. Once TickDrops has taken
  // it from the list, that type can be dropped again.
  const auto is_this = [&](const s_GNT_Drop& d) { return d.player == m.player && d.item_type == m.item_type; };
  if (std::any_of(drops.begin(), drops.end(), is_this)) return GNT_DropMessage();  // a weapon falls only once
  // The others hear of a drop as an ordinary weapon change, with MSG_WEAPON_DROP added to the
  // weapon number.
  const s_MSG_PlayerWeapon change{static_cast<u16>(m.player), static_cast<u16>(m.weapon + MSG_WEAPON_DROP)};
  Send(OthersThan(client), SRV_WEAPCHANGE, change);
  character->inventory.ChangeWeapon(nullptr, false, true, m.weapon);
  u16 load[WEAP_MAGAZINES] = {GetLoad(*weapon->type, 0, m.ammo[0]), GetLoad(*weapon->type, 1, m.ammo[1])};
  // For a remote player with a record, the witness has the last word on each load. The local
  // client's loads, and magazines without an ammunition type, keep the number capped above.
  for (u32 i = 0; record && !IsLocalClient(client) && i < WEAP_MAGAZINES; i++)
    if (const u32 ammo = weapon->type->magazines[i].ammo)
      load[i] = static_cast<u16>(record->witness.rounds.Leave(ammo, load[i], *character));
  // Item data are the raw bytes of this struct, and CountRounds copies them back into the same
  // type, so both sides depend on its layout.
  const s_GM_item_state state{{load[0], load[1]}, static_cast<u8>(m.bayonet), static_cast<u8>(m.mode)};
  const u8* const bytes = reinterpret_cast<const u8*>(&state);
  AddDrop({weapon->type->GetAnimTime(weapon->anim_set), m.item_type, m.player, {bytes, bytes + sizeof state}});
  // TickDrops clears this when the delay has run out, if he is still in play and the weapon is
  // still in his inventory.
  weapon->put_away_hold = true;
}

// Nothing on the server changes here: the message is only passed on, once the character and the
// weapon type are known to exist.
void c_GNT_srvmain::Msg_WeaponRelease(u32 client, const s_MSG_WeaponRelease& m) {
  if (!FindCharacter(m.player) || !GM_weapons.GetTweap(m.weapon)) return GNT_DropMessage();
  Send(s_GNT_To::AllBut(client), SRV_WEAPRELEASE, m);
}

// A weapon may come with them, but only where he has taken them up.
static bool MayHave(const s_MSG_Ammo& ammo, const c_GM_player& character, s_GNT_SrvPlayer* record) {
  const s_GM_AmmoType* const type = GM_weapons.GetAmmoType(ammo.type);
  // An amount of 0 or an unknown type brings no weapon with it, so such a message passes.
  const u32 weapon = type && ammo.amount ? static_cast<u32>(type->weapon) : 0;
  // The order matters: `handed` is spent only when he doesn't have the weapon yet. More ammunition
  // for a weapon he carries leaves the entry for later.
  return !weapon || character.inventory.HasWeapon(weapon) || (record && std::erase(record->handed, weapon));
}

void c_GNT_srvmain::Msg_AmmoChange(u32 client, const s_MSG_Ammo& m) {
  c_GM_player* const character = GNT_Named(FindCharacter(m.player));
  if (!character) return;
  s_GNT_SrvPlayer* const record = FindSrvPlayer(m.player);
  if (!IsLocalClient(client) && !MayHave(m, *character, record)) return RefuseWeapon(m.player);
  // Only the local client's amounts are entered in the witness here. For the others it counts what
  // the server itself has granted them with items.
  if (record && IsLocalClient(client)) record->witness.rounds.Give(m.type, static_cast<float>(m.amount));
  // In order, since he takes up next what has come with them.
  Send(OthersThan(client), SRV_AMMOCHANGE, m, GNT_DELIVERY_ORDERED);
  if (!IsLocalClient(client)) character->inventory.SetAmmo(m.type, static_cast<i32>(m.amount), false);
}

void c_GNT_srvmain::Msg_PlAction(u32 client, const s_MSG_PlAction& m) {
  if (!FindCharacter(m.player) || !GM_weapons.GetTweap(m.weapon)) return GNT_DropMessage();
  Send(s_GNT_To::AllBut(client), SRV_PL_ACTION, m);
}

void c_GNT_srvmain::Msg_WeapMpChange(u32 client, const s_MSG_WeapMpChange& m) {
  c_GM_vehicle* const vehicle = GM_vehicles.FindByNetId(m.vehicle);
  const s_GM_veh_seat* const seat = vehicle ? vehicle->GetSeat(m.seat) : nullptr;
  // What the message names picks the test: a weapon needs its character and type, a seat needs a
  // gun on it, and otherwise the gun must be found by its own id.
  const bool exists = m.weapon     ? FindCharacter(m.player) && GM_weapons.GetTweap(m.weapon)
                      : m.has_seat ? seat && seat->gun
                                   : GM_mwps.FindById(m.gun) != nullptr;
  if (!exists) return GNT_DropMessage();
  Send(s_GNT_To::AllBut(client), SRV_WEAPMPCHANGE, m);
}

// ---- weapons that fall ----

void c_GNT_srvmain::AddDrop(s_GNT_Drop drop) { drops.push_back(std::move(drop)); }

// His waiting drops vanish without ever becoming items.
void c_GNT_srvmain::ForgetDrops(u32 player) {
  std::erase_if(drops, [=](const s_GNT_Drop& drop) { return drop.player == player; });
}

void c_GNT_srvmain::TickDrops(float dt) {
  // The index moves only past a drop that still waits, because erasing a due one brings the next
  // to the same place. With a delay of 0.12 and steps of 0.05, a drop is due on the third tick.
  for (size_t i = 0; i < drops.size();) {
    drops[i].delay -= dt;
    if (drops[i].delay > 0) {
      i++;
      continue;
    }
    // Moved out and erased before the item is made: a script that runs then may change `drops`,
    // and a reference into the vector would no longer hold.
    const s_GNT_Drop drop = std::move(drops[i]);
    drops.erase(drops.begin() + static_cast<std::ptrdiff_t>(i));
    const c_GNT_player* const player = owner->client ? owner->client->FindPlayer(drop.player) : nullptr;
    c_GM_player* const character = player && player->IsInPlay() ? player->character : nullptr;
    if (!character) continue;
    if (character->GetPhase() == e_GM_pl_phase::alive) DropIntoWorld(drop, character);  // its script may remove him
    c_weap* const weapon = character->inventory.GetWeapon(GM_items.GetType(drop.item_type)->weapon);
    if (weapon) weapon->put_away_hold = false;
  }
}

// Tries up to four placements and returns true at the first that GM_items.Create accepts: where
// the weapon's model is, the same turned by a quarter, then lying otherwise at 0.6 and 0.8 above
// the character's position. Null for velocity or spin selects a slight fall and tumble.
bool c_GNT_srvmain::DropIntoWorld(const s_GNT_Drop& drop, c_GM_player* character, const c_Vector3* velocity,
                                  const c_Vector3* spin) {
  s_GM_itemcreate item;
  item.type = drop.item_type;
  item.data = drop.data;
  item.velocity = velocity ? *velocity : c_Vector3(0, 0, -2);
  item.spin = spin ? *spin : c_Vector3(0.5f, 0.3f, 0);
  item.pos = character->pos + c_Vector3(0, 0, 0.7f);
  item.rotation = {0, PI / 2, 0};
  // The item starts where the model was seen, turned the same way. The scale is taken out of the
  // matrix but not used. Without a model the place comes from the hips, and the rotation set above
  // stays.
  if (const s_NOD* const model = character->inventory.GetWeaponModelPos(GM_items.GetType(drop.item_type)->weapon)) {
    float scale[3];
    GAM_MAT_Decompose(*model->pos->GetWorldMatrixPtr(), &item.rotation.x, &item.rotation.y, &item.rotation.z, &scale[0],
                      &scale[1], &scale[2], &item.pos.x, &item.pos.y, &item.pos.z);
  } else {
    character->GetWorldHipsPos(&item.pos);
  }
  if (GM_items.Create(item, true)) return true;
  item.rotation.y += PI / 2;
  if (GM_items.Create(item, true)) return true;
  item.rotation = {PI / 2, 0, 0};
  for (const float height : {0.6f, 0.8f}) {
    item.pos = character->pos + c_Vector3(0, 0, height);
    if (GM_items.Create(item, true)) return true;
  }
  return false;
}

// ---- items ----

// Items have a network id only in multiplayer; alone, scripts and messages name them by the same handles.
static s_GM_item* FindItem(u32 id) {
  return GNT_game.IsMultiplayer() ? GM_items.FindByNetId(id) : SCR_P<s_GM_item>(id);
}

static bool IsInReach(u32 player, const s_GM_item& item) {
  constexpr float REACH = 8;
  const s_GNT_SrvPlayer* const record = GNT_main.server->FindSrvPlayer(player);
  // The distance is measured by the server's witness of the player. Without a record, or when he
  // is out of play or can't act, nothing is in reach.
  return record && record->IsInPlay() && record->witness.CanAct() &&
         record->witness.IsNear(GM_PartPos(item.body), REACH);
}

// The rounds that come with it.
static void CountRounds(const s_GM_item& item, u32 kind, c_GNT_Rounds* rounds) {
  const s_GM_itemtype& type = *GM_items.GetType(item.type);
  // This doesn't end the count: if the type also has a weapon, the rounds in that weapon's
  // magazines are added below.
  if (kind == PL_ITEM_AMMO || kind == PL_ITEM_SWAP_AMMO) rounds->Give(type.ammo, static_cast<float>(type.ammo_count));
  const c_tweap* const weapon = type.weapon ? GM_weapons.GetTweap(type.weapon) : nullptr;
  if (!weapon) return;
  s_GM_item_state state;
  // Data too short for a state can't tell the rounds, so they are counted from the weapon's type
  // instead. When only the magazines are taken, such an item adds nothing.
  if (item.data.size() < sizeof state) {
    if (kind != PL_ITEM_MAGAZINES) rounds->GiveMagazines(*weapon);
    return;
  }
  memcpy(&state, item.data.data(), sizeof state);
  for (u32 i = 0; i < WEAP_MAGAZINES; i++) rounds->Give(weapon->magazines[i].ammo, state.rounds[i]);
}

// What is neither weapon nor ammunition nobody takes up, such as a grenade that has been thrown.
static bool CanBeTakenAs(u32 kind, const s_GM_item& item) {
  const s_GM_itemtype& type = *GM_items.GetType(item.type);
  if (item.hidden || item.flags & ITEM_NO_PICKUP) return false;
  // The condition covers both ammunition kinds together. Every other kind, 0 included, asks for an
  // item with a weapon.
  return kind == PL_ITEM_AMMO || kind == PL_ITEM_SWAP_AMMO ? type.ammo != 0 : type.weapon != 0;
}

// 0: none comes with it.
static u32 GetWeaponFrom(const s_GM_item& item, u32 kind) {
  const s_GM_itemtype& type = *GM_items.GetType(item.type);
  // PL_ITEM_MAGAZINES ends up with 0 below, since the weapon itself stays in the item.
  if (kind == PL_ITEM_WEAPON || kind == PL_ITEM_SWAP_WEAPON) return type.weapon;
  const bool is_ammo = kind == PL_ITEM_AMMO || kind == PL_ITEM_SWAP_AMMO;
  const s_GM_AmmoType* const ammo = is_ammo ? GM_weapons.GetAmmoType(type.ammo) : nullptr;
  return ammo ? static_cast<u32>(ammo->weapon) : 0;
}

void c_GNT_srvmain::Msg_ItemPickupRequest(u32 client, const s_MSG_ItemPickup& m) {
  c_GM_player* const character = GNT_Named(FindCharacter(m.player));
  if (!character) return;
  const s_GM_item* const wanted = GNT_Named(FindItem(m.item));
  const bool taken = wanted && CanBeTakenAs(m.kind, *wanted) && (IsLocalClient(client) || IsInReach(m.player, *wanted));
  // Kind 0 is a refusal. It still goes to PickupItem or back to the client, so that the request
  // gets an answer.
  const u32 kind = taken ? m.kind : 0;
  if (const u32 weapon = taken ? GetWeaponFrom(*wanted, kind) : 0) FindSrvPlayer(m.player)->handed.push_back(weapon);
  // The range test relies on the kinds being numbered in order. The rounds must be counted before
  // the pickup, because afterwards the item is removed or its rounds are zeroed.
  if (kind >= PL_ITEM_WEAPON && kind <= PL_ITEM_SWAP_AMMO)
    CountRounds(*wanted, kind, &FindSrvPlayer(m.player)->witness.rounds);
  if (IsLocalClient(client))
    character->inventory.PickupItem(m.item, kind, m.flag);
  else
    Send(s_GNT_To::Client(client), SRV_ITEM_PICKUP_ANSWER,
         s_MSG_ItemPickupAnswer{static_cast<u8>(kind), static_cast<u8>(m.flag), static_cast<u16>(m.player), m.item});
  s_GM_item* const item = FindItem(m.item);  // the item's script may have ended it
  if (!item || kind < PL_ITEM_WEAPON || kind > PL_ITEM_SWAP_AMMO) return;
  if (kind != PL_ITEM_MAGAZINES) return GM_items.Remove(item, false);
  if (item->data.empty()) return;  // its rounds are taken, the item stays
  // The rounds are the first member of s_GM_item_state, so zeroing the front empties the magazines
  // and leaves bayonet and mode as they were. The minimum keeps the fill inside shorter data.
  std::fill_n(item->data.begin(), std::min(item->data.size(), sizeof s_GM_item_state::rounds), u8{0});
  if (GNT_game.IsMultiplayer()) item->SendData(0, static_cast<u32>(item->data.size()));
}

// True when he lets go of the item where he stands, and of no weapon that he doesn't have.
static bool MayMake(const s_GM_itemcreate& item) {
  constexpr float REACH = 8;
  const c_Vector3 below_hand(0, 0, -1);
  s_GNT_SrvPlayer* const maker = GNT_main.server->FindClient(item.client)->GetMainPlayer();
  const c_GM_player* const character = maker && maker->IsInPlay() ? GNT_players->FindGMPlayer(maker->id) : nullptr;
  const u32 weapon = GM_items.GetType(item.type)->weapon;
  // `character` is set only when `maker` is, so testing it first covers both pointers. The witness
  // is asked what he has carried, because the weapon may have left his inventory by now.
  return character && maker->witness.CanAct() && maker->witness.IsNear(item.pos, REACH) &&
         maker->witness.HasWayTo(item.pos + below_hand) && (!weapon || maker->witness.HasCarried(weapon, *character)) &&
         maker->witness.CanLeave(item, *character);
}

void c_GNT_srvmain::Msg_ItemCreate(u32 client, const s_MSG_ItemRequest& m) {
  constexpr u32 MOST = 40, MOST_OF_ALL = 500;  // that clients have made and nobody has taken
  // A copy, so that the client and side are filled in from what the server knows of the sender.
  s_GM_itemcreate item = m.item;
  item.client = client;
  if (const s_GNT_SrvPlayer* const maker = FindClient(client)->GetMainPlayer()) item.side = maker->info.side;
  if (!IsLocalClient(client)) {  // the item is as its type has it
    item.model.clear();
    item.net = {};
  }
  u32 own = 0, all = 0;
  // Get() returns null past the last item, which ends the loop. For items made by clients 3, 3, 0
  // and 5, a request from client 3 finds `own` 2 and `all` 3, as 0 means no client made it.
  for (u32 i = 0; const s_GM_item* const made = GM_items.Get(i); i++) {
    own += made->client == client;
    all += made->client != 0;
  }
  // With 39 items of his own a client may make one more, with 40 he may not. MayMake runs only
  // when both counts leave room.
  if (!IsLocalClient(client) && (own >= MOST || all >= MOST_OF_ALL || !MayMake(item))) return GNT_DropMessage();
  GNT_Named(GM_items.Create(item, true));
}

void c_GNT_srvmain::Msg_ItemScript(u32 client, const s_MSG_ItemScript& m) {
  s_GM_item* const item = GNT_Named(GM_items.FindByNetId(m.item));
  // The client that made the item may always send to its script; another needs MayUse to agree.
  if (item && (item->client == client || MayUse(client, item->body))) item->SendScriptMsg(m.bytes, m.length);
}

/*
 * Owns the loose items in one unordered list and sees to their making, search, removal, ageing,
 * drawing and saving. Create adds an item; Remove takes it out by moving the last one into its
 * place, and QueueRemoval puts that off until ProcessRemovals, which Tick calls before and after
 * it ages the items. Scripts that run on the way can make or remove items, so loops that reach
 * them go by index, by handle or over a copy. Loading uses the queue as a checklist of scene items
 * that the save has yet to mention.
 */
#include "game/weapons/items.h"

#include <algorithm>
#include <cstring>
#include <memory>

#include "engine/core/log.h"
#include "engine/files/of_files.h"
#include "engine/physics/bodies.h"
#include "engine/render/scene_draw.h"
#include "engine/script/script.h"
#include "game/ai/area.h"
#include "game/core/forget.h"
#include "game/core/messages/sending.h"
#include "game/core/retire.h"
#include "game/core/running_game.h"
#include "game/level/level.h"
#include "game/level/messages.h"
#include "game/level/node_fields.h"
#include "game/level/object_scripts.h"
#include "game/level/physics/line_collide.h"
#include "game/level/physics/tesmor.h"
#include "game/level/save_format.h"
#include "game/level/script_numbers.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/weapon_system.h"

c_GM_items GM_items;

namespace {

// Takes forward and reverse iterators alike, so the caller chooses whether the oldest or the
// newest entry is tried first.
template <class I, class F>
s_GM_item* Find(I first, I last, F is_it) {
  const I found = std::find_if(first, last, is_it);
  return found == last ? nullptr : *found;
}

bool CanBeTaken(const s_GM_item& item) { return !(item.flags & ITEM_NO_PICKUP) && !item.hidden; }

// At most 128 bodies are looked at, of whatever kind, and `max` bounds only the items that pass
// `wanted`. The results come in the order of the physics engine, not by distance.
template <class F>
u32 CollectInSphere(const s_sphere& sphere, u32 game_flag, s_GM_item** out, u32 max, F wanted) {
  s_NOD* bodies[128];
  const u32 found = COM_Tesmor_EnumerateObjectsInSphere(&sphere, bodies, std::size(bodies));
  u32 count = 0;
  for (u32 i = 0; i < found && count < max; i++) {
    // The flag is tested first because FindByPhysNod walks the whole list of items.
    s_GM_item* const item = bodies[i]->gflags & game_flag ? GM_items.FindByPhysNod(bodies[i]) : nullptr;
    if (item && wanted(*item)) out[count++] = item;
  }
  return count;
}

// The caller must have checked net_object. The message repeats the request's temp_id, the same
// number that ClientCreate gave to the client's own early copy.
void Announce(const s_GM_item& item, const s_GM_itemcreate& record) {
  s_MSG_ObjectCreated message{.temp_id = record.temp_id, .client = record.client};
  item.net_object->WriteEntry(&message.entry);
  item.net_object->WriteState(&message.state, 0, true, true);
  GNT_SendToClients(GNT_Others(), SRV_TESMOR_INGAMECREATED, message);
}

// A rifle on the ground is thinner than a hand aims: what lies beside the place that one looks at counts too.
s_GM_item* FindBeside(const c_Vector3& place) {
  constexpr float REACH = 0.15f, BELOW = 0.05f;  // m; nothing comes up through a floor
  s_GM_item* found[16];
  const u32 count = CollectInSphere({place, REACH}, NG_ITEM_BODY, found, std::size(found), [&](const s_GM_item& item) {
    // With the place at a height of 2 m, an item whose body is at 1.97 counts and one at 1.9 does
    // not.
    return CanBeTaken(item) && GM_PartPos(item.body).z > place.z - BELOW;
  });
  const auto distance = [&](const s_GM_item* item) { return GM_PartPos(item->body).Dist2(place); };
  // Without the test of count, an empty range would yield its end pointer, and an unset entry
  // would be read.
  return count ? *std::ranges::min_element(found, found + count, {}, distance) : nullptr;
}

}  // namespace

c_GM_items::c_GM_items() {
  FS_AddToFiles(this, [](void* items) { static_cast<c_GM_items*>(items)->ReleaseTypes(); });
}

void c_GM_items::Init() {
  GM_OnForget([](e_GM_Gone kind, const void* gone) {
    if (kind == e_GM_Gone::node) GM_items.Forget(static_cast<const s_NOD*>(gone));
  });
  LoadTypes("ini\\items.txt");
}

// The level goes first: its items were made after their types had been preloaded, so the types'
// things must outlast them.
void c_GM_items::Release() {
  ReleaseLevel();
  ReleaseTypes();
}

void c_GM_items::PreloadWeapons() {
  for (size_t i = 0; i < items.size(); i++) {
    const s_GM_itemtype& type = types[items[i]->type];
    const s_GM_AmmoType* const ammo = type.ammo ? GM_weapons.GetAmmoType(type.ammo) : nullptr;
    // Two weapons can matter to an item: the one that it is and the one that its ammunition
    // belongs to. An id of 0 means none and is skipped.
    for (const u32 id : {type.weapon, ammo ? static_cast<u32>(ammo->weapon) : 0})
      if (c_tweap* const weapon = id ? GM_weapons.GetTweap(id) : nullptr) weapon->Preload(true);
  }
}

// ---- coming and going ----

s_GM_item* c_GM_items::Create(const s_GM_itemcreate& record, bool announce) {
  // GetType turns an index outside the table into 0, so a wrong type number ends at entry 0.
  GetType(record.type)->Preload();
  auto item = std::make_unique<s_GM_item>();
  // Release also runs after a failed Init, so it has to cope with an item that is only half made.
  if (!item->Init(record)) {
    item->Release();
    return nullptr;
  }
  item->client = record.client;
  item->side = record.side;
  if (announce && item->net_object) Announce(*item, record);
  return items.emplace_back(item.release());
}

// Sends the wish to the server and, with ITEM_C_AT_ONCE, makes a local copy to bridge the wait. A
// temp_id of 0 in the request says that there is no such copy.
void c_GM_items::ClientCreate(s_GM_itemcreate record) {
  if (!GNT_game.IsRunning() || record.data.size() > ITEM_DATA) return;
  u32 temp_id = 0;
  if (s_GM_item* const item = record.flags & ITEM_C_AT_ONCE ? Create(record, false) : nullptr) {
    // Zero must stay free for "no temporary number": after 0xFFFFFFFF the sum wraps to 0 and the
    // maximum makes it 1.
    next_temp_id = std::max(next_temp_id + 1, 1u);
    temp_id = item->temp_id = next_temp_id;
    item->body->phs->flags &= ~u32{PHS_SYNC};
  }
  record.temp_id = temp_id;
  GNT_SendToServer(CLN_TESMOR_INGAMECREATED, s_MSG_ItemRequest{std::move(record)});
}

void c_GM_items::Remove(s_GM_item* item, bool release_only) { Remove(item, release_only, true); }

// The item leaves the lists before its script hears of it, so that nothing the script does can reach it again.
void c_GM_items::Remove(s_GM_item* item, bool release_only, bool announce) {
  // Struck from the queue even if the item stays in the list, or the queue could later hold a
  // pointer to something that is gone.
  std::erase(removals, item);
  item->queued = false;
  // When item->Remove returns false the item keeps its place in the list. With release_only it
  // isn't asked at all.
  if (!release_only && !item->Remove(announce)) return;
  const auto place = std::find(items.begin(), items.end(), item);
  // An item that is no longer listed has been taken out already; going on would retire and release
  // it twice.
  if (place == items.end()) return;
  *place = items.back();
  // The order of the list is not kept: taking b out of a, b, c, d leaves a, d, c.
  items.pop_back();
  // Release still works on the item after this call, so retiring must not free it on the spot.
  GM_Retire(item);
  item->Release();
}

// The flag keeps an item from being queued twice, and a hidden one has been taken already. Use
// this instead of Remove while something is walking through the list.
void c_GM_items::QueueRemoval(s_GM_item* item) {
  if (item->queued || item->hidden) return;
  item->queued = true;
  removals.push_back(item);
}

// Release events may ask for more; those of items that are made meanwhile wait for the next time.
void c_GM_items::ProcessRemovals() {
  // Remove strikes the item from the queue itself, so front() moves on even when a scene's item
  // stays. With three items at the start, at most three removals run, however many more are queued
  // meanwhile.
  for (size_t left = items.size(); left && !removals.empty(); left--) Remove(removals.front(), false);
}

// Items are listed by their handles first: the script of one may remove others.
template <class F>
void c_GM_items::RemoveIf(bool announce, F goes) {
  std::vector<u32> handles;
  for (const s_GM_item* const item : items)
    if (goes(*item)) handles.push_back(SCR_H(item));
  // A handle whose item has gone in the meantime gives null and is passed over.
  for (const u32 handle : handles)
    if (s_GM_item* const item = SCR_P<s_GM_item>(handle)) Remove(item, false, announce);
}

void c_GM_items::RemoveInArea(u32 type, const s_GM_area* area) {
  RemoveIf(true, [&](const s_GM_item& i) { return (!type || i.type == type) && area->IsInside(GM_PartPos(i.body)); });
}

// Loose items go without an announcement, then the scene's own are put back. The second loop tests
// the flag again, since release scripts may have made new loose items during the first.
void c_GM_items::RemoveTemporary() {
  RemoveIf(false, [](const s_GM_item& item) { return !(item.flags & ITEM_SCENE); });
  for (size_t i = 0; i < items.size(); i++)
    if (items[i]->flags & ITEM_SCENE) items[i]->Restore();
}

void c_GM_items::OnClientGone(u32 client) {
  // A life above 0 is still running down, so such an item is left to end by itself.
  RemoveIf(true, [=](const s_GM_item& item) { return item.client == client && !(item.life > 0); });
}

void c_GM_items::ReleaseLevel() {
  // Release events can make new items, but not for ever.
  for (size_t left = items.size() + ITEM_TYPES; !items.empty(); left -= left > 0) {
    // With 10 items there are 266 ordinary rounds. After those the script link is cut before each
    // release, so no further release event can make an item and the list runs empty.
    if (!left) GAM_OBJSCR_DeleteLink(items.back()->nod);
    Remove(items.back(), true);
  }
  // Assigns only the base part: the list, the queue and the counter start afresh, while the table
  // of types stays.
  static_cast<s_GM_ItemsOfLevel&>(*this) = {};
}

// A scene's item ends with its node.
void c_GM_items::Forget(const s_NOD* nod) {
  // Other nodes that go are reported here too, so two cheap flag tests come before the walk
  // through the list.
  if (!(nod->gflags & NG_ITEM_BODY) && !(nod->flags & NF_VARIANT)) return;
  const auto is_it = [nod](const s_GM_item* i) { return i->flags & ITEM_SCENE && (i->nod == nod || i->body == nod); };
  // The search starts anew each time because Remove rearranges the list. The script link is cut
  // first, so that no release event runs on a node that is going.
  while (s_GM_item* const item = Find(items.begin(), items.end(), is_it)) {
    GAM_OBJSCR_DeleteLink(item->nod);
    Remove(item, true);
  }
}

// ---- searches ----

s_GM_item* c_GM_items::FindByNetId(u32 object) const {
  return Find(items.begin(), items.end(), [=](s_GM_item* i) { return i->net_object && i->net_object->id == object; });
}

s_GM_item* c_GM_items::FindByTempId(u32 id) const {
  // Searches from the end of the list, where new items are added. Items without a temporary number
  // all have 0, so that is not a useful id to ask for.
  return Find(items.rbegin(), items.rend(), [=](s_GM_item* i) { return i->temp_id == id; });
}

s_GM_item* c_GM_items::FindByPhysNod(const s_NOD* body) const {
  return Find(items.begin(), items.end(), [=](s_GM_item* i) { return i->body == body; });
}

s_GM_item* c_GM_items::FindByNod(const s_NOD* nod) const {
  return Find(items.begin(), items.end(), [=](s_GM_item* i) { return i->nod == nod; });
}

s_GM_item* c_GM_items::FindByData(u32 type, const void* data, u32 length) const {
  return Find(items.begin(), items.end(), [=](s_GM_item* i) {
    // The length must match exactly. With length 0 only items without data match, and memcmp is
    // not called, as both pointers may be null then.
    return i->type == type && i->data.size() == length && (!length || !memcmp(i->data.data(), data, length));
  });
}

// The length of `direction` is the reach. The first hit that isn't passed through decides: a floor
// leads to a search around that place, an item is taken if it may be, and anything else hides what
// lies behind it.
s_GM_item* c_GM_items::FindPickup(const c_Vector3& eye, const c_Vector3& direction,
                                  const c_GM_player* character) const {
  s_COM_COL_info_col hits[16];
  s_GAM_COL_LineCollide line;
  line.flags = COLF_GEOMETRY | COLF_PLAYERS | COLF_PHYSICS | COLF_PHYSICS_SYNC;
  line.start = &eye;
  line.segment = &direction;
  line.ignore = character;
  line.results = hits;
  line.capacity = std::size(hits);
  if (!GAM_COL_GetLineCollide(&line)) return nullptr;
  for (u32 i = 0; i < line.count; i++) {
    // A unit normal with z above 0.7 belongs to a surface that leans less than about 45 degrees.
    const bool is_floor = hits[i].kind == GAM_COL_HIT_GEOMETRY && hits[i].normal.z > 0.7f;
    // The factor is a share of the segment: with a direction 2 m long, 0.75 is a place 1.5 m from
    // the eye.
    if (is_floor) return FindBeside(eye + direction * hits[i].factor);
    if (hits[i].kind != GAM_COL_HIT_PHYSICS) return nullptr;
    if (hits[i].nod->gflags & NG_PICKUP_RAY_PASSES) continue;
    s_GM_item* const item = hits[i].nod->gflags & NG_ITEM_BODY ? FindByPhysNod(hits[i].nod) : nullptr;
    return item && CanBeTaken(*item) ? item : nullptr;
  }
  return nullptr;
}

u32 c_GM_items::EnumInSphere(const s_sphere& sphere, s_GM_item** out, u32 max) const {
  return CollectInSphere(sphere, NG_AUTO_PICKUP, out, max, [this](const s_GM_item& item) {
    // An item that still rolls is not picked up by walking over it, nor is one without a type.
    return COM_Tesmor_IsSleeping(item.body) && CanBeTaken(item) && item.type && !types[item.type].no_auto_pickup;
  });
}

// Does not ask CanBeTaken, so hidden items and those closed to pick-up are found as well. An empty
// list of wanted types finds nothing.
u32 c_GM_items::FindInSphere(const s_sphere& sphere, const u32* wanted, u32 wanted_count, s_GM_item** out,
                             u32 max) const {
  return CollectInSphere(sphere, NG_ITEM_BODY, out, max,
                         [=](const s_GM_item& item) { return std::count(wanted, wanted + wanted_count, item.type); });
}

// ---- each frame ----

void c_GM_items::Tick(float dt) {
  // What was queued since the last frame goes before it could be ticked once more; the second call
  // below removes what runs out in this loop.
  ProcessRemovals();
  for (size_t i = 0; i < items.size(); i++) {
    s_GM_item* const item = items[i];
    if (item->hidden) continue;
    // A life of 0 never runs down. With 0.01 s left and a step of 0.016 the item is queued, and
    // its script isn't ticked any more.
    if (item->life > 0 && (item->life -= dt) <= 0)
      QueueRemoval(item);
    else if (item->nod->obj_script && item->nod->obj_script->owner)  // the scene's own scripts are ticked by the level
      GM_level.ObjScr_Tick(item->nod, dt);
  }
  ProcessRemovals();
}

void c_GM_items::DoTick() {
  for (const s_GM_item* const item : items) {
    // A client doesn't know where an item is until the server's first state arrives, unless it has made it itself.
    const bool unplaced = item->net_object && item->net_object->flags & TESMOR_FRESH && !item->temp_id;
    if (!item->hidden && !item->not_rendered && !unplaced) BES_RenderNOD(item->nod, HIDE_HELPERS);
  }
}

// ---- saved games ----

template <class IO>
static void LayoutSaved(const IO& io, s_GM_item& item) {
  constexpr u32 NOT_RENDERED = 0x80000000;  // among the flags
  // One layout serves both directions. Writing gives the item back the values it had, reading
  // replaces them. A scene item that isn't rendered is stored as 0x80000001.
  u32 flags = item.flags | (item.not_rendered ? NOT_RENDERED : 0u);
  io(NAMED(flags));
  item.flags = flags & ~NOT_RENDERED;
  item.not_rendered = flags & NOT_RENDERED;
  io(NAMED(item.type, item.life, item.model, item.net.flags));
  // Which fields follow depends on flags that were read just before, so neither the order nor the
  // conditions may differ between saving and loading.
  if (item.net.flags & ITEM_NET_GROUP) io(NAMED(item.net.group));
  if (item.net.flags & ITEM_NET_MASS) io(NAMED(item.net.mass));
  if (item.net.flags & ITEM_NET_FORCE) io(NAMED(item.net.force));
  io(NAMED(item.data));
  if (item.flags & ITEM_SCENE) {
    io.Nod(NAMED(item.nod));
    io(NAMED(item.hidden));
  }
}

template <class IO>
static void LayoutScript(const IO& io, const s_GM_item* item) {
  // Without an item the fields go into an empty script, so that reading still moves past them to
  // the next item.
  s_GAM_ObjScript none, &script = item && item->nod->obj_script ? *item->nod->obj_script : none;
  io.Field("script", [&] {
    if constexpr (IO::reading)
      GAM_SAV_GetScript(script.script, io, SAV_SCRIPT_OF_THING);
    else
      GAM_SAV_ExtendScript(io, script.script);
  });
  io("script_elapsed, script_interval, script_flags", script.elapsed, script.interval, script.flags);
  if (IO::reading && item) GAM_OBJSCR_SetFlags(item->nod, script.flags);
}

void c_GM_items::Save(const s_SAV_Writer& out) {
  // The queue itself isn't saved, so waiting removals are carried out first.
  ProcessRemovals();
  const s_SAV_NodWriter io{out};
  io(NAMED(next_temp_id));
  io.Each(NAMED(items), [&](s_GM_item* item) {
    LayoutSaved(io, *item);
    if (!(item->flags & ITEM_SCENE)) {
      u8 state[SAV_BODY_STATE];
      const u32 size = COM_Tesmor_SaveObjectState(item->body, state, sizeof state);
      io.Field("body", [&] { io.Block(state, size); });
    }
    LayoutScript(io, item);
  });
}

// The scene's things are there already. What has come into it since it was saved stays as in a new game. All else that
// the save lacks was taken, and its script has heard of that.
void c_GM_items::Load(const s_SAV_Reader& in) {
  const auto drop = [this](s_GM_item* item) {
    GAM_OBJSCR_DeleteLink(item->nod);
    Remove(item, true);
  };
  // Loose items go at once, since the save makes its own. Scene items are only queued: if A and B
  // are queued and the save names A, LoadItem strikes A off and B is dropped at the end.
  for (s_GM_item* const item : std::vector(items)) {
    if (!(item->flags & ITEM_SCENE))
      drop(item);
    else if (!GAM_SAV_IsNewcomer(item->nod))
      QueueRemoval(item);
  }
  in.CountAhead();
  in(NAMED(next_temp_id));
  u32 place = 0;
  in.Each("items", [&] { LoadItem(in, place++); });
  for (s_GM_item* const item : std::vector(removals))
    if (item->flags & ITEM_SCENE) drop(item);
}

void c_GM_items::LoadItem(const s_SAV_Reader& in, u32 place) {
  s_GM_item saved;
  LayoutSaved(s_SAV_NodReader{in}, saved);
  const bool of_scene = saved.flags & ITEM_SCENE;
  const u8* state = nullptr;
  if (!of_scene)
    in.Field("body", [&] {
      // The length is read through a separate reader, so Take still gets the block from its first
      // byte. Even a length of 0 uses up the four bytes that hold it.
      const u32 size = s_ByteReader(*in.bytes).U32();  // a state begins with its length
      state = in.Take(std::max<u32>(size, sizeof size));
    });
  s_GM_itemcreate record;
  record.flags = ITEM_C_RESTORED;
  record.type = saved.type;
  record.model = saved.model;
  record.nod = saved.nod;
  record.data = saved.data;
  record.net = saved.net;
  s_GM_item* item = of_scene ? FindByNod(saved.nod) : nullptr;
  if (item) {
    // Takes the item off the checklist, or Load would drop it at the end.
    std::erase(removals, item);
    item->queued = false;
  } else if (of_scene ? saved.nod != nullptr : state != nullptr) {
    // A scene item can be made again only while its node exists, and a loose one only with the
    // state of its body.
    item = Create(record, false);
  }
  if (item) GAM_SAV_GiveNumbers(item, place);
  // Must come before the return below: the script's fields stand in the save whether or not the
  // item could be made.
  LayoutScript(in, item);
  if (!item) return LG(LOG_WARNING, "Saved game: an item of type %d cannot be made again", saved.type);
  item->flags = saved.flags;
  item->type = saved.type;
  item->life = saved.life;
  item->hidden = saved.hidden;
  item->not_rendered = saved.not_rendered;
  item->data = saved.data;  // as it was, whatever its script has made of it at its start
  u32 size = 0;
  if (state) COM_Tesmor_LoadObjectState(item->body, state, &size);
  if (!of_scene) GM_level.ObjScr_Restored(item->nod);  // else with the scene's objects
}

// What the player can use in a level, and the command menus that belong to it.
#include <algorithm>

#include "base/box.h"
#include "engine/physics/bodies.h"
#include "engine/scene/node.h"
#include "game/characters/hud/command_menu.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/core/script/failures.h"
#include "game/level/level.h"
#include "game/level/physics/line_collide.h"

// ---- usable objects ----

u32 c_GM_Level::CreateActiveObject(s_NOD* nod, float range, u32 text) {
  constexpr size_t MOST = 1000;
  // A full list is reported and gives 0, which no added object can get, since the numbers below
  // start at 1.
  if (active_objects.size() >= MOST) {
    GAM_SCR_TellFull("usable objects", MOST);
    return 0;
  }
  s_GM_ActiveObject object{nod, range, text, 0, {}};
  if (nod->phs && nod->phs->design) {
    c_Vector3 size;
    COM_Tesmor_GetBboxSize(nod->phs->design, &size);
    // The longest side widens the distance test in IsUsed, because the origin of a large object
    // can be far from its surface: sides of 1, 4 and 2 with a range of 2 allow a distance of 6.
    // Without a design the size stays 0.
    object.size = std::max({size.x, size.y, size.z});
  }
  active_objects.push_back(object);
  // This is the place at the moment of adding. It does not last as an index, since
  // RemoveActiveObject moves objects.
  return static_cast<u32>(active_objects.size());
}

bool c_GM_Level::RemoveActiveObject(s_NOD* nod) {
  for (s_GM_ActiveObject& object : active_objects) {
    if (object.nod != nod) continue;
    // The last object fills the gap, so the order changes and pointers into the list no longer
    // hold. Only the first entry for the node is removed.
    object = active_objects.back();
    active_objects.pop_back();
    return true;
  }
  return false;
}

void c_GM_Level::ReleaseActiveObjects() { active_objects = {}; }

static bool CrossesBox(s_NOD* nod, const c_Vector3& origin, const c_Vector3& end) {
  s_bound bounds;
  if (!COM_Tesmor_GetObjectWorldSpaceBBox(nod, &bounds)) return false;
  c_BoxOriented box;
  box.SetFromBounds(bounds);
  // The end points are tested too, so that a ray lying wholly inside the box also counts.
  return box.ColLine(origin, end) || box.ColPoint(origin) || box.ColPoint(end);
}

// Nothing else lies between the eye and the object.
static bool IsOpenWay(const s_NOD* nod, const c_Vector3& origin, const c_Vector3& ray) {
  s_COM_COL_info_col hits[16];
  s_GAM_COL_LineCollide query;
  query.flags = COLF_GEOMETRY | COLF_PHYSICS | COLF_PHYSICS_SYNC;
  query.start = &origin;
  query.segment = &ray;
  query.capacity = std::size(hits);
  query.results = hits;
  query.budget = 30;
  // Just the first hit matters: it may be the body of the object itself, while anything else there
  // blocks the way.
  return !GAM_COL_GetLineCollide(&query) || (hits[0].kind == GAM_COL_HIT_PHYSICS && hits[0].nod == nod);
}

// The box is tested before the exact shape, and the object's script is asked only about something
// the ray really meets. The open way is tested last, so flag and text may already be filled
// although the answer is no.
static bool IsUsed(const s_GM_ActiveObject& object, const c_Vector3& origin, const c_Vector3& direction,
                   c_GM_player* user, u32* flag, std::u16string* text) {
  if (!object.nod->pos) return false;
  c_Vector3 at;
  object.nod->pos->GetWorldPos(&at);
  if (at.Dist(origin) > object.size + object.range) return false;
  const c_Vector3 ray = direction * object.range;
  if (!CrossesBox(object.nod, origin, origin + ray)) return false;
  if (!COM_Tesmor_FireToObject(object.nod, &origin, &ray, nullptr)) return false;
  float factor = 0;
  // Reads the result of the shot just fired, so the two calls belong together. The factor is the
  // part of the ray up to the hit.
  if (!COM_Tesmor_GetShot(0, nullptr, &factor, nullptr, nullptr)) return false;
  s_NOD* nod = object.nod;
  if (!GM_level.ObjScr_CanUse(nod, user ? user->gnt_player : nullptr, flag, text)) return false;
  // The way ends just before the hit, so that the surface itself does not block it: a ray of
  // length 2 hit at 0.5 is tested over 0.999.
  return IsOpenWay(nod, origin, ray * factor * 0.999f);
}

s_GM_ActiveObject* c_GM_Level::FindUseObject(const c_Vector3& origin, c_Vector3 direction, c_GM_player* user, u32* flag,
                                             std::u16string* text) {
  // IsUsed multiplies the direction by the range, which gives the right length only for a unit
  // vector.
  direction.Normalize();
  for (size_t i = 0; i < active_objects.size(); i++) {
    const s_GM_ActiveObject object = active_objects[i];  // its script may change the list
    if (!IsUsed(object, origin, direction, user, flag, text)) continue;
    // The object is searched again by its node, as it may have moved within the list or left it.
    // If it is gone, the search goes on with the next one. The first match in list order wins, not
    // the nearest.
    for (s_GM_ActiveObject& now : active_objects)
      if (now.nod == object.nod) return &now;
  }
  return nullptr;
}

// ---- command menus ----

void c_GM_Level::SetCommandMenuPath(const char* path) { command_menu_path = path ? path : ""; }

bool c_GM_Level::LoadCurrentCommandMenu() {
  if (current_menu && current_menu->path == command_menu_path) return true;
  current_menu = std::make_unique<s_GM_cmdmenu>();
  if (current_menu->Load(command_menu_path.c_str())) return true;
  // A menu that failed to load is not kept, so the other methods can take a non-null one as ready.
  current_menu = nullptr;
  return false;
}

void c_GM_Level::ForwardToCommandMenu(c_GM_player* player, c_GM_hud_menu* out) {
  if (current_menu) current_menu->BuildMenu(player, out);
}

void c_GM_Level::ChooseCommandMenuItem(c_GM_player* player, u32 choice) {
  if (!current_menu) return;
  std::string next;
  current_menu->ChooseItem(player, choice, &next);
  // Dropping the menu here makes the next one load afresh, even from the same path. `next` is a
  // string of its own and outlives it.
  current_menu = nullptr;
  GM_hud.CloseCommandMenu();
  if (next.empty()) return;
  SetCommandMenuPath(next.c_str());
  GM_hud.OpenCommandMenu(player, false);
}

s_GM_cmdmenu_item* c_GM_Level::GetSpecialItem(u32 special) {
  // The numbers of special items start at 1, so 0 must not be passed. A found item is kept for
  // later calls; after a failure null stays, and the next call reads the menu again.
  auto& kept = special_items[special - 1];
  if (kept) return kept.get();
  s_GM_cmdmenu menu;
  s_GM_cmdmenu_item item;
  if (menu.Load(CMDMENU_MAIN) && menu.FindItem(special, &item)) kept = std::make_unique<s_GM_cmdmenu_item>(item);
  return kept.get();
}

s_GM_cmdmenu_item* c_GM_Level::GetCommandMenu1() { return GetSpecialItem(CMDMENU_MEDIC); }
s_GM_cmdmenu_item* c_GM_Level::GetCommandMenu2() { return GetSpecialItem(CMDMENU_AMMO); }

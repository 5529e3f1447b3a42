// Entities that come into the scene: made, copied, or with another model.
#include "game/editor/selection/entity_commands.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <optional>
#include <utility>

#include "engine/core/log.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/node.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/picking.h"
#include "game/editor/selection/scene_memory.h"
#include "game/editor/selection/selection.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/settings.h"
#include "game/editor_tools/mp_limits.h"
#include "game/scene/entity_list.h"
#include "game/scene/level_bitmap.h"
#include "game/scene/node_kinds.h"
#include "game/scene/nodes.h"
#include "game/scene/scene_queries.h"

// ---- making ----

bool ED_SCN_HasModels(u32 but) {
  return std::ranges::any_of(ED_ent_list.ent, [but](const auto& entity) {
    const s_NOD* root = entity ? entity->nod : nullptr;
    return root && root->kind == NK_MODEL && !(root->flags & NF_BACKGROUND) && root->entity != but;
  });
}

static void Introduce(u32 index) {
  ED_selection.DeselectAll();
  ED_selection.Select({index, nullptr});
  ED_ent_list.MakeUniqueName(index);
}

// The new root takes the selected entities in and stands in their middle.
static void GatherSelection(u32 index) {
  // The mean of the world origins, not of the boxes: x at 0, 2 and 7 gives 3. Selected parts and
  // entities without a position do not count, and when none is left the dummy stays where it was
  // made.
  c_Vector3 sum;
  float count = 0;
  for (const s_ED_SelItem& entry : ED_selection.entries)
    if (!entry.nod && entry.Root()->pos) {
      sum += ED_NOD_WorldPos(entry.Root());
      count++;
    }
  if (count == 0) return;
  // Moved while nothing hangs on it yet, so the move can't carry the gathered entities along.
  ED_ent_list.Get(index)->Command(EC_SET_POS, nullptr, sum.DivBy(count));
  ED_selection.SetParentOfSelected(static_cast<i32>(index));
}

u32 ED_CreateEntity(u32 kind, u32 index, u32 extra) {
  if (kind == ENT_NORTHSTAR && !ED_ENT_MayAddNorthstar()) return 0;
  index = ED_ENT_Make(kind, index, nullptr, extra);
  // During a replay, and for a world sector, the entity is only made: neither recorded, placed nor
  // selected.
  if (!index || ED_ReplayDepth || kind == ENT_WORLD_SECTOR) return index;
  ED_scene.Add({.type = JT_MADE});
  if (kind == ENT_HIERARCHY_DUMMY)
    GatherSelection(index);
  else
    ED_ENT_PlaceAheadOfCamera(index);
  // Has to follow GatherSelection, which needs the selection that Introduce clears.
  Introduce(index);
  return index;
}

u32 ED_OBJ_InsertOfKind(const char* file, u32 kind, u32 index, bool ahead) {
  index = ED_ENT_MakeFromFile(kind, index, file);
  if (!index) return 0;
  if (!ED_ReplayDepth) {
    ED_scene.Add({.type = JT_MADE});
    if (ahead) ED_ENT_PlaceAheadOfCamera(index);
    Introduce(index);
  }
  ED_UpdateSectorItemsOfNod(ED_ent_list.GetNod(index));
  return index;
}

u32 ED_OBJ_Insert(const char* file, u32 slot, bool ahead) { return ED_OBJ_InsertOfKind(file, ENT_BES, slot, ahead); }

static void LinkNeighbours(s_NOD* dummy) {
  constexpr float SMALLEST = 0.001f;
  float radius = 0;
  if (!ED_AskValue(&radius) || radius < SMALLEST) return;
  const c_Vector3 centre = ED_NOD_WorldPos(dummy);
  for (u32 i = 1; i < ED_ent_list.count; i++) {
    const s_NOD* root = ED_ent_list.GetNod(i);
    // Distances go from origin to origin, whatever the size of the models, and the radius itself
    // still counts. The dummy is of neither kind, so it can't become its own parent.
    if (root && (root->kind == NK_MODEL || root->kind == NK_OBJECT) && ED_NOD_WorldPos(root).Dist(centre) <= radius)
      ED_ent_list.Get(i)->Command(EC_SET_PARENT, nullptr, dummy);
  }
  ED_ent_list.Get(dummy->entity)->UpdateBounds();
  ED_scene.MarkChanged();
}

void ED_ENT_Create(u32 kind) {
  const auto& entries = ED_selection.entries;
  if (kind == ENT_LIGHT) {
    if (const e_ED_LightChoice form = ED_AskLightForm()) ED_CreateEntity(kind, 0, form == LIGHT_SPOT);
  } else if (kind == ENT_HIERARCHY_DUMMY && entries.size() == 1 && !entries[0].nod &&
             entries[0].Root()->kind == NK_DUMMY) {
    LinkNeighbours(entries[0].Root());
  } else {
    ED_CreateEntity(kind, 0, 0);
  }
}

// What lies below a point; a new thing must not stand on itself.
static std::optional<c_Vector3> GroundBelow(s_NOD* placed, c_Vector3 point) {
  constexpr float DEPTH = 1000;
  // The former flags are kept whole and put back, so a node that was locked before stays locked.
  const u32 flags = std::exchange(placed->flags, placed->flags | NF_LOCKED);
  const s_ED_RayPick below = ED_SEL_RayPickGround({.start = point, .segment = {0, 0, -DEPTH}});
  placed->flags = flags;
  return below.nod ? std::optional(below.point) : std::nullopt;
}

// Where the view's middle meets the ground, if that is near enough to be seen well; before a wall that it meets. Where
// none is yet, the ground lies at 0.
std::optional<c_Vector3> ED_ENT_GroundInView(s_NOD* placed) {
  constexpr float FARTHEST = 100, STEEP = 0.5f, BEFORE_WALL = 0.6f;
  const float x = static_cast<float>(I3D_driver->ScreenWidth()) / 2,
              y = static_cast<float>(I3D_driver->ScreenHeight()) / 2;
  const u32 flags = std::exchange(placed->flags, placed->flags | NF_LOCKED);
  const s_ED_RayPick ray = ED_SEL_RayPickGround(ED_SEL_RayAtScreen(x, y));
  placed->flags = flags;
  c_Vector3 point = ray.point;
  if (!ray.nod) {
    // The ray meets height 0 only when it starts on one side and heads for the other. Starting at
    // 6 with a segment that falls by 3, the factor below is -2, which lands two segments ahead.
    // Ruling out 0 also keeps a level ray from dividing by zero.
    if (ray.segment.z * ray.start.z >= 0) return std::nullopt;
    point = ray.start - ray.segment * (ray.start.z / ray.segment.z);
  } else if (std::fabs(ray.normal.z) < STEEP) {
    // A normal whose z is under 0.5 leans more than 60 degrees from upright, so this is a wall.
    // The way back is levelled before it is normalized, which makes it a full 0.6 on the plan; if
    // no ground lies below that spot, the point on the wall stays.
    c_Vector3 back = ray.segment * -1.0f;
    back.z = 0;
    back.Normalize();
    if (const std::optional<c_Vector3> foot = GroundBelow(placed, point + back * BEFORE_WALL)) point = *foot;
  }
  // Beyond 100 there is no answer and ED_ENT_PlaceAheadOfCamera falls back to a spot before the
  // camera; while the level bitmap is shown any distance will do.
  return point.Dist(ray.start) <= FARTHEST || GAM_level_bitmap.shown ? std::optional(point) : std::nullopt;
}

static bool IsPerson(const s_NOD* nod) { return nod->kind == UDK_PLAYER || nod->kind == UDK_RESPAWN_POINT; }

// In the world; entities that belong to this one stand there for themselves. Models without a shape take no room.
static s_bound RoomOf(s_NOD* nod, float of_person) {
  s_bound room = ED_NO_BOX;
  c_Matrix world;
  world.SetIdentity();
  ED_NOD_AccumulateBounds(nod, &room, &world, NF_ENTITY);
  if (IsPerson(nod))
    for (const float side : {-of_person, of_person})
      ED_BOX_Grow(&room, ED_NOD_WorldPos(nod) + c_Vector3(side, side, side));
  return room;
}

// What could hide a new thing; not what is wide or flat enough to stand on, nor the house in which one looks around.
// People make room for each other.
static std::vector<s_bound> Obstacles(u32 but) {
  constexpr float GROUND = 25, FLAT = 0.1f;
  const float shoulders = IsPerson(ED_ent_list.GetNod(but)) ? 0.25f : 0;
  I3D_CameraProp camera;
  I3D_driver->GetCamera(&camera);
  const c_Vector3 eye = camera.pos;
  const auto surrounds = [eye](const s_bound& b) {
    return eye.x > b.min_x && eye.x < b.max_x && eye.y > b.min_y && eye.y < b.max_y && eye.z > b.min_z &&
           eye.z < b.max_z;
  };
  std::vector<s_bound> boxes;
  for (u32 i = 1; i < ED_ent_list.count; i++) {
    s_NOD* const nod = i == but ? nullptr : ED_ent_list.GetNod(i);
    if (!nod || nod->flags & NF_BACKGROUND) continue;
    const s_bound box = RoomOf(nod, shoulders);
    // A floor of 30 by 8 is too wide and a carpet of 0.05 too flat to be in the way; a table of 2
    // by 1 by 0.8 is.
    if (box.max_x - box.min_x < GROUND && box.max_y - box.min_y < GROUND && box.max_z - box.min_z > FLAT &&
        !surrounds(box))
      boxes.push_back(box);
  }
  return boxes;
}

// Finds a place beside what stands there already: nearer to the camera or to one side, as far as it takes.
static c_Vector3 StepAside(u32 index, c_Vector3 ground, float height) {
  constexpr float STEP = 0.5f, FARTHEST = 20, BEFORE_CAMERA = 4, ABOVE = 1, ROOM = 1;
  s_NOD* const nod = ED_ent_list.GetNod(index);
  const c_Vector3 place = ground + c_Vector3(0, 0, height), from = ED_NOD_WorldPos(nod);
  // A person's own room reaches at least 1 to each side and that of others 0.25, so a free spot
  // lies 1.25 or more from another person along x or y.
  const s_bound own = RoomOf(nod, ROOM);
  const std::vector<s_bound> obstacles = Obstacles(index);
  const auto is_free = [&](c_Vector3 at) {
    // The box was measured where the node stands now, so it is shifted by the difference before
    // the comparison. Heights don't matter, and boxes that merely touch are free: 0 to 1 shifted
    // by 1 fits beside 2 to 3.
    const c_Vector3 by = at - from;
    return std::ranges::none_of(obstacles, [&](const s_bound& b) {
      return own.min_x + by.x < b.max_x && own.max_x + by.x > b.min_x && own.min_y + by.y < b.max_y &&
             own.max_y + by.y > b.min_y;
    });
  };
  if (is_free(place)) return place;
  I3D_CameraProp camera;
  I3D_driver->GetCamera(&camera);
  c_Vector3 side = camera.dir.Cross(camera.up);
  side.z = 0;
  side.Normalize();
  // `side` turned a quarter left, so it is level even when the camera looks straight down: (1, 0)
  // gives (0, 1).
  const c_Vector3 ahead{-side.y, side.x, 0};
  // Tries 39 distances from 0.5 to 19.5, at each first towards the camera and then to both sides;
  // the first free spot with ground below wins. When none is found the thing stands among the
  // others at `place`.
  for (float away = STEP; away < FARTHEST; away += STEP)
    for (const c_Vector3& way : {ahead * -1.0f, side, side * -1.0f}) {
      const c_Vector3 there = place + way * away;
      if (!is_free(there) || there.DistXY(camera.pos) < BEFORE_CAMERA) continue;
      // The search starts 1 above, so ground that rises a little is found as well, and the height
      // is added to the ground found there.
      if (const std::optional<c_Vector3> below = GroundBelow(nod, there + c_Vector3(0, 0, ABOVE)))
        return *below + c_Vector3(0, 0, height);
    }
  return place;
}

// A sky surrounds the camera, wherever that is.
static bool BecomesSky(s_NOD* root) {
  if (std::ranges::none_of(root->children, [](const s_NOD* nod) { return nod->flags & NF_BACKGROUND; })) return false;
  root->flags |= NF_BACKGROUND;
  return true;
}

void ED_ENT_PlaceAheadOfCamera(u32 index) {
  constexpr float DISTANCE = 1.5f;  // in half diagonals
  c_ED_entity* entity = ED_ent_list.Get(index);
  // All else will stand on the first model.
  if (entity->nod->kind == NK_MODEL && (BecomesSky(entity->nod) || !ED_SCN_HasModels(index)))
    return entity->Command(EC_SET_POS, nullptr, c_Vector3());
  s_bound box;
  if (!ED_SEL_GetBox({index, nullptr}, &box)) return LG(LOG_ERROR, "ED_ENT_PlaceAheadOfCamera");
  c_Vector3 low{box.min_x, box.min_y, box.min_z}, origin;
  c_Vector3 centre = (low + c_Vector3{box.max_x, box.max_y, box.max_z}) * 0.5f;
  if (c_POS* pos = entity->nod->pos) {
    // The copy as second argument keeps the input intact while the same vector is written.
    // `origin` starts as the local zero and so becomes the node's place in the world.
    for (c_Vector3* point : {&low, &centre, &origin}) pos->LocalToWorld(point, c_Vector3(*point));
  } else {
    LG(LOG_INFO, "ED_ENT_PlaceAheadOfCamera ???");
  }
  constexpr float LAMP_HEIGHT = 2.5f, FLAT = 0.01f, ABOVE_GROUND = 0.05f;
  // A flat model would flicker in the ground.
  const bool is_flat = entity->nod->kind == NK_MODEL && box.max_z - box.min_z < FLAT;
  // How far the origin has to be above the ground for the box to rest on it: origin at 1 and
  // bottom at 0.2 give 0.8. A lamp hangs at 2.5 instead.
  const float height = entity->nod->kind == NK_LIGHT ? LAMP_HEIGHT : origin.z - low.z + (is_flat ? ABOVE_GROUND : 0);
  if (const std::optional<c_Vector3> ground = ED_ENT_GroundInView(entity->nod))
    return entity->Command(EC_SET_POS, nullptr, StepAside(index, *ground, height));
  I3D_CameraProp camera;
  I3D_driver->GetCamera(&camera);
  // Puts the middle of the box, not the origin, on the line of sight: with a half diagonal of 2 it
  // is 3 ahead.
  entity->Command(EC_SET_POS, nullptr, camera.pos + camera.dir * (DISTANCE * centre.Dist(low)) + origin - centre);
}

// ---- copies ----

void ED_ENT_LeaveFullGroup(u32 index) {
  // A copy starts in its original's group; when the group's check refuses it, it stays in the
  // scene without one: the helper's data is cleared, the respawn group or the camera's character
  // becomes -1.
  s_NOD* root = ED_ent_list.GetNod(index);
  if (root->kind == UDK_MP_HELPER && root->data && !ED_MPHLP_CheckCount(index, nullptr, nullptr))
    *static_cast<s_GAM_MpHelperNod*>(root->data) = {};
  if (root->kind == UDK_RESPAWN_POINT && !ED_RESPGRP_ShowCount(static_cast<i32>(root->value), nullptr))
    root->value = static_cast<uptr>(-1);
  if (root->kind == UDK_SPECTATOR_CAMERA && root->data && !ED_SPECCAM_CheckEntity(index))
    static_cast<s_GAM_CameraNod*>(root->data)->character = -1;
}

void ED_ENT_NameTogether(const t_ED_Copies& copies) {
  const std::map<std::string, u32> by_name(copies.begin(), copies.end());
  for (const auto& [name, copy] : by_name)  // "guard" before "guard way"
    for (size_t end = name.rfind(' '); end != name.npos && end; end = name.rfind(' ', end - 1)) {
      // The longest beginning is tried first: "guard way 2" looks for "guard way", then "guard".
      // If the copy of "guard" is called "guard1", that of "guard way" becomes "guard1 way".
      const auto owner = by_name.find(name.substr(0, end));
      if (owner == by_name.end()) continue;
      const std::string together = ED_ent_list.GetNod(owner->second)->dev_name + name.substr(end);
      s_NOD* const root = ED_ent_list.GetNod(copy);
      if (together.size() >= sizeof root->dev_name) break;
      strcpy(root->dev_name, together.c_str());
      ED_ent_list.MakeUniqueName(copy);
      break;
    }
}

std::vector<s_ED_SelItem> c_ED_Selection::CopySelectedEntities(c_Vector3 offset) {
  ED_SEL_DropUnplaceable();
  if (std::erase_if(entries, [](const s_ED_SelItem& e) { return !e.nod && e.Root()->kind == UDK_AIA_VERTEX; }))
    SelectionChanged();
  std::map<u32, u32> by_original;
  t_ED_Copies copies;
  for (const u32 number : ED_SEL_GetWhole()) {
    const s_NOD* const root = ED_ent_list.GetNod(number);
    const u32 copy = ED_NOD_MayEdit(root) ? ED_ent_list.Get(number)->Duplicate(0) : 0;
    if (!copy) continue;
    ED_ENT_LeaveFullGroup(copy);
    copies.emplace_back(root->dev_name, copy);
    by_original[number] = copy;
  }
  ED_ENT_NameTogether(copies);

  std::vector<s_ED_SelItem> free;  // the others go along with what they hang on
  for (const auto& [original, copy] : by_original) {
    s_NOD* const root = ED_ent_list.GetNod(original);
    s_NodRef holder = ED_MEMORY_GetHolder(root);
    const auto above = by_original.find(holder.entity);
    if (above == by_original.end()) {
      free.push_back({copy, nullptr});
    } else {
      holder.entity = above->second;
      // The stand is that of the original, relative to its holder, so the copies stand to each
      // other as the originals do. Moving these by the offset as well would shift them twice.
      ED_MEMORY_Hang(copy, holder, ED_NOD_GetStand(root));
    }
  }
  for (const auto& [original, copy] : by_original) ED_ent_list.Get(copy)->UpdateBounds();
  ED_ENT_CommandAll(free, EC_MOVE_BY, {{}, offset});

  std::vector<s_ED_SelItem> chosen;
  // Only copies of what was selected itself are returned, not of what came along with it.
  for (const s_ED_SelItem& entry : entries)
    if (const auto made = by_original.find(entry.entity); !entry.nod && made != by_original.end())
      chosen.push_back({made->second, nullptr});
  return chosen;
}

u32 c_ED_Selection::DuplicateSelected(u32 copies, c_Vector3 step) {
  if (entries.empty()) return 0;
  std::vector<s_ED_SelItem> made;
  for (u32 round = 1; round <= copies; round++) {
    const s_ED_Unrecorded unrecorded;
    // The selection is still the originals, so each round measures from them: a step of 2 puts
    // three copies at 2, 4 and 6. `made` keeps just the last round, which ends up selected.
    made = CopySelectedEntities(step * static_cast<float>(round));
  }
  if (!made.empty()) ED_scene.Add({.type = JT_MADE});
  const c_ED_SelectingMany many;
  DeselectAll();
  for (const s_ED_SelItem& entry : made) Select(entry);
  return static_cast<u32>(entries.size());
}

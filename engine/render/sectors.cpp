/*
 * Divides the scene into rooms joined by portals and works out from that what the camera can see,
 * what a point can reach and which rooms a light or object belongs to. File-wide lists hold
 * sectors, portals, occluders and walkers from creation to release; a sector without a box stands
 * for the world outside the rooms. Find picks the sector around a point, and Spread walks on
 * through the portals, nearest first. After nodes move the update functions must run, boxes before
 * portals and lights after both.
 */
#include "engine/render/sectors.h"

#include <algorithm>
#include <cfloat>
#include <limits>
#include <memory>
#include <utility>

#include "engine/render/i3d_driver.h"
#include "engine/render/lighting.h"
#include "engine/render/scene_draw.h"
#include "engine/render/scene_view.h"
#include "engine/render/shading.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"

struct c_SPO_Portal {  // a hole in the wall of the room it hangs in
  s_NOD* nod = nullptr;
  s_BES_Portal* bes = nullptr;
  c_SPO_Sector* sector = nullptr;
  c_Vector3 centre;
  float radius = 0;
  bool open = true;
  float closing = 0;  // camera distance beyond which it counts as closed, 0 = never
};
struct c_SPO_Occluder {
  s_NOD* nod = nullptr;
};

namespace {

constexpr float TOUCH = 0.5f;          // metres: sectors this near to a walker are touched
constexpr float TWIN_DISTANCE = 0.3f;  // two portals whose middles are this near are the same hole

std::vector<c_SPO_Sector*> sectors;
std::vector<c_SPO_Portal*> portals;
std::vector<c_SPO_Occluder*> occluders;
std::vector<c_SPO_Walker*> walkers;
c_SPO_Sector* camera_sector = nullptr;

template <class T>
void Forget(std::vector<T*>* list, const T* gone) {
  std::erase(*list, gone);
}

// A negative margin shrinks the box: with -0.5 a point 0.3 from a wall is no longer inside.
bool Inside(const s_bound& b, const c_Vector3& p, float margin) {
  return p.x >= b.min_x - margin && p.x <= b.max_x + margin && p.y >= b.min_y - margin && p.y <= b.max_y + margin &&
         p.z >= b.min_z - margin && p.z <= b.max_z + margin;
}
bool Meet(const s_bound& a, const s_bound& b) {
  return a.min_x <= b.max_x && a.max_x >= b.min_x && a.min_y <= b.max_y && a.max_y >= b.min_y && a.min_z <= b.max_z &&
         a.max_z >= b.min_z;
}
bool Holds(const s_bound& a, const s_bound& b) {
  return Inside(a, {b.min_x, b.min_y, b.min_z}, 0) && Inside(a, {b.max_x, b.max_y, b.max_z}, 0);
}
float Volume(const s_bound& b) { return (b.max_x - b.min_x) * (b.max_y - b.min_y) * (b.max_z - b.min_z); }

c_Vector3 Along(const c_Vector3 (&axes)[3], const c_Vector3& p) {
  return {p.Dot(axes[0]), p.Dot(axes[1]), p.Dot(axes[2])};
}
bool Inside(const c_SPO_Sector& s, const c_Vector3& p, float margin) { return Inside(s.box, Along(s.axes, p), margin); }

// Moves the eight corners of the mesh's own box into the world and takes their span along the
// axes. A node turned against these gets a larger box: a 1 x 1 square at 45 degrees spans 1.41 x
// 1.41.
s_bound BoxAlong(const c_Vector3 (&axes)[3], s_NOD* nod, const I3D_mesh& mesh) {
  constexpr float MAX = std::numeric_limits<float>::max();
  s_bound b{MAX, -MAX, MAX, -MAX, MAX, -MAX};
  const c_Matrix* world = nod->pos ? nod->pos->GetWorldMatrixPtr() : nullptr;
  for (int i = 0; i < 8; i++) {
    c_Vector3 p = BoxCorner(mesh.min, mesh.max, i);
    GAM_MAT_TransformPointSafe(&p, p, world);
    p = Along(axes, p);
    b.min_x = std::min(b.min_x, p.x);
    b.max_x = std::max(b.max_x, p.x);
    b.min_y = std::min(b.min_y, p.y);
    b.max_y = std::max(b.max_y, p.y);
    b.min_z = std::min(b.min_z, p.z);
    b.max_z = std::max(b.max_z, p.z);
  }
  return b;
}
s_bound WorldBox(s_NOD* nod, const I3D_mesh& mesh) { return BoxAlong({{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, nod, mesh); }

c_SPO_Sector* WorldSector() {
  for (c_SPO_Sector* s : sectors)
    if (!s->has_box) return s;
  return nullptr;
}

// The smallest room around the point, without `but`.
c_SPO_Sector* Find(const c_Vector3& p, const c_SPO_Sector* but) {
  // A closet of 12 cubic metres inside a hall of 300 wins. Of rooms with equal volume the earlier
  // in the list stays.
  c_SPO_Sector* best = nullptr;
  for (c_SPO_Sector* s : sectors)
    if (s != but && s->has_box && Inside(*s, p, 0) && (!best || Volume(s->box) < Volume(best->box))) best = s;
  if (best) return best;
  c_SPO_Sector* world = WorldSector();
  return world != but ? world : nullptr;
}

// Where a portal leads: through its twin to the neighbour, else out into what surrounds the room.
c_SPO_Sector* Behind(const c_SPO_Portal& portal) {
  // Without a usable twin the portal's own room is left out of the search, else the hole could
  // lead back into it. The result may be null.
  const s_BES_Portal* twin = portal.bes ? portal.bes->twin : nullptr;
  if (twin && twin->spo && twin->spo->sector) return twin->spo->sector;
  return Find(portal.centre, portal.sector);
}

struct s_Reached {
  c_SPO_Sector* sector;
  c_Vector3 at;  // the last portal on the way
  // From the start through the portal centres up to `at`; the last leg to a target is not in it.
  float length;
};

// Spreads from one room through the portals; `pass` decides on each, `visit` returns false to end the search.
template <class P, class V>
void Spread(c_SPO_Sector* from, const c_Vector3& start, P pass, V visit) {
  // `from` must not be null: it would match a portal that has nothing behind it.
  std::vector<s_Reached> open = {{from, start, 0}};
  std::vector<c_SPO_Sector*> done;
  while (!open.empty()) {
    // The shortest way goes first, so lengths reach `visit` in rising order and a caller may stop
    // at the first that is too long.
    const auto next = std::min_element(open.begin(), open.end(), [](auto& a, auto& b) { return a.length < b.length; });
    // Copied, since the last entry takes its slot before the pop.
    const s_Reached now = *next;
    *next = open.back();
    open.pop_back();
    // A room can be queued through several doors; its shortest entry came first, the others drop
    // out here. This also ends loops of rooms.
    if (std::find(done.begin(), done.end(), now.sector) != done.end()) continue;
    done.push_back(now.sector);
    if (!visit(now)) return;
    for (const c_SPO_Portal* p : portals) {
      if (!p->sector || !pass(*p)) continue;
      c_SPO_Sector* behind = Behind(*p);
      // A portal is stored with one room but works both ways: from its room to what is behind, or
      // back.
      c_SPO_Sector* other = p->sector == now.sector ? behind : behind == now.sector ? p->sector : nullptr;
      if (other) open.push_back({other, p->centre, now.length + now.at.Dist(p->centre)});
    }
  }
}

bool HasRooms() {
  return std::any_of(sectors.begin(), sectors.end(), [](const c_SPO_Sector* s) { return s->has_box; });
}

// Must follow each change of `pos`, as in Move and Teleport. The walker's own sector, if there is
// one, comes first in `touched`, and no sector is listed twice.
void UpdateWalker(c_SPO_Walker* w) {
  w->sector = Find(w->pos, nullptr);
  w->touched.clear();
  if (w->sector) w->touched.push_back(w->sector);
  for (c_SPO_Sector* s : sectors)
    if (s != w->sector && s->has_box && Inside(*s, w->pos, TOUCH)) w->touched.push_back(s);
  // Near an outer wall one stands in the room and before it.
  if (!w->sector || !w->sector->has_box || w->touched.size() > 1 || Inside(*w->sector, w->pos, -TOUCH)) return;
  if (c_SPO_Sector* around = Find(w->pos, w->sector)) w->touched.push_back(around);
}

// The order matters: the centre decides the room when no parent is a sector, and centre and room
// together decide the twin.
void UpdatePortal(c_SPO_Portal* p) {
  if (p->nod->mesh) {
    // The sphere goes around the world box: a hole of 1 x 0 x 2 m gets half its diagonal as
    // radius, about 1.12 m.
    const s_bound b = WorldBox(p->nod, *p->nod->mesh);
    const c_Vector3 lo{b.min_x, b.min_y, b.min_z}, hi{b.max_x, b.max_y, b.max_z};
    p->centre = (lo + hi) * 0.5f;
    p->radius = lo.Dist(hi) * 0.5f;
  } else if (p->nod->pos) {
    p->nod->pos->GetWorldPos(&p->centre);
    p->radius = std::max(p->nod->radius, 0.5f);
  }
  c_SPO_Sector* old = std::exchange(p->sector, nullptr);
  for (s_NOD* nod = p->nod->parent; nod && !p->sector; nod = nod->parent)
    if (nod->kind == NK_SECTOR && nod->data) p->sector = static_cast<s_BES_Sector*>(nod->data)->spo;
  for (c_SPO_Sector* s : sectors)  // a hole that hangs in no room belongs to the one whose wall it is in
    if (!p->sector && s->has_box && Inside(*s, p->centre, TWIN_DISTANCE)) p->sector = s;
  // Rooms list their portals too, so a change of room must move the entry from the old list to the
  // new one.
  if (old != p->sector) {
    if (old) std::erase(old->portals, p->bes);
    if (p->sector) p->sector->portals.push_back(p->bes);
  }
  // Copies of one model are made at one place and then moved apart.
  if (s_BES_Portal* twin = p->bes->twin; twin && twin->spo && twin->spo->centre.Dist(p->centre) >= TWIN_DISTANCE) {
    twin->twin = nullptr;
    p->bes->twin = nullptr;
  }
  if (p->bes->twin) return;
  // The other hole must have a different room and no twin yet. The link is set on both sides,
  // which keeps twins in pairs.
  for (c_SPO_Portal* q : portals)
    if (q != p && q->sector && q->sector != p->sector && !q->bes->twin && q->centre.Dist(p->centre) < TWIN_DISTANCE) {
      p->bes->twin = q->bes;
      q->bes->twin = p->bes;
      return;
    }
}

// Rooms do not move by themselves, but their nodes may have been placed after they were made.
void UpdateBox(c_SPO_Sector* s) {
  s->has_box = s->nod && s->nod->mesh && !s->nod->mesh->items.empty();
  if (!s->has_box) return;
  for (int i = 0; i < 3; i++) {
    // Unit axes keep the node's scale out of them; it goes into the box instead. A room 4 m long
    // with a scale of 2 gets a box 8 m long.
    s->axes[i] = REN_WorldMatrix(s->nod).Row(i);
    s->axes[i].Normalize();
  }
  s->box = BoxAlong(s->axes, s->nod, *s->nod->mesh);
}

bool Touches(const c_Vector3& at, float radius, const c_Vector3* c, const float* r, u32 n) {
  for (u32 i = 0; i < n; i++)
    if (at.Dist(c[i]) < radius + r[i]) return true;
  return false;
}

template <class F>
void ForNodes(s_NOD* nod, F f) {
  if (!nod) return;
  f(nod);
  for (s_NOD* child : nod->children) ForNodes(child, f);
}

// A lamp lights its room and what it reaches through doors, whether they are open or not: doors move, this does not.
// Lights that were bound to rooms by hand keep them.
void LinkLight(s_lig_light* light) {
  if (!HasRooms() && !LIG_GetExt(light).light) return;
  s_I3D_LightExt* ext = LIG_MakeExt(light);
  if (ext->sector_mode == 1) return;
  ext->sectors.clear();
  c_Vector3 at = light->position;
  if (!(light->flags & LF_OWN_POSITION) && light->pos) light->pos->GetWorldPos(&at);
  c_SPO_Sector* own = HasRooms() ? Find(at, nullptr) : nullptr;
  if (!own) return;
  Spread(
      own, at, [](const c_SPO_Portal&) { return true; },
      [&](const s_Reached& r) {
        // The length ends at the door: a lamp of radius 10 lights the room behind a door at 4 m,
        // but not the next one if its door is 7 m further on, at 11.
        if (r.length > light->radius) return false;
        ext->sectors.push_back(r.sector);
        return true;
      });
}

}  // namespace

// Nodes and walkers may still hold sectors and give them back later.
void COM_SPO_Release() { camera_sector = nullptr; }

c_SPO_Sector* SPO_SECTOR_Create(s_NOD* nod, s_BES_Sector* bes) {
  auto* s = new c_SPO_Sector;
  s->nod = nod;
  s->bes = bes;
  UpdateBox(s);
  sectors.push_back(s);
  return s;
}

// Portals, walkers and the camera let go of the sector before it is deleted along with its user
// data. A walker that stood in it has no sector until it moves again.
void SPO_SECTOR_Release(c_SPO_Sector* s) {
  if (!s) return;
  Forget(&sectors, s);
  for (c_SPO_Portal* p : portals)
    if (p->sector == s) p->sector = nullptr;
  for (c_SPO_Walker* w : walkers) {
    std::erase(w->touched, s);
    if (w->sector == s) w->sector = nullptr;
  }
  if (camera_sector == s) camera_sector = nullptr;
  I3D_ForgetSector(s);
  LIG_ForgetSector(s);
  delete s->user;
  delete s;
}

c_SPO_Portal* SPO_PORTAL_Create(s_NOD* nod, s_BES_Portal* bes) {
  auto* p = new c_SPO_Portal;
  p->nod = nod;
  p->bes = bes;
  portals.push_back(p);
  UpdatePortal(p);
  p->open = bes->flags & PF_OPEN;
  p->closing = bes->closing;
  return p;
}

void SPO_PORTAL_Release(c_SPO_Portal* p) {
  if (!p) return;
  Forget(&portals, p);
  for (c_SPO_Portal* q : portals)
    if (q->bes->twin == p->bes) q->bes->twin = nullptr;
  if (p->sector) std::erase(p->sector->portals, p->bes);
  delete p;
}

c_SPO_Occluder* SPO_OCCLUDER_Create(s_NOD* nod) {
  auto* o = new c_SPO_Occluder{nod};
  occluders.push_back(o);
  return o;
}

void SPO_OCCLUDER_Release(c_SPO_Occluder* o) {
  Forget(&occluders, o);
  delete o;
}

// --- what the camera sees ---

void COM_SPO_CameraTeleported() { COM_SPO_Update(); }

void COM_SPO_Update() {
  const I3D_CameraProp& camera = *REN_Get_REN_camera();
  camera_sector = Find(camera.pos, nullptr);
  // When the option turns this off, the camera's sector is unknown or there are no rooms, all
  // sectors count as visible rather than none.
  const bool all = COM_REN_GetDisableSectorOptimalizatin() || !camera_sector || !HasRooms();
  for (c_SPO_Sector* s : sectors) s->visible = all;
  if (all) return;
  const auto in_view = [&](const c_SPO_Portal& p) {
    // With closing 20 and radius 1.2 an open portal ends at 21.2 m. Nearer than 2.2 m it needs no
    // view test, so the next room does not vanish while the camera passes the doorway.
    const float far = p.closing > 0 ? p.closing + p.radius : FLT_MAX;
    const float near = p.radius + 1;
    if (!p.open) return false;
    const float dist2 = p.centre.Dist2(camera.pos);
    const s_sphere sphere{p.centre, p.radius};
    return dist2 < near * near || (dist2 < far * far && REN_sphere_visible(&sphere));
  };
  Spread(camera_sector, camera.pos, in_view, [](const s_Reached& r) {
    r.sector->visible = true;
    return true;
  });
}

c_SPO_Sector* COM_SPO_FindSectorFromPoint(const c_Vector3* p) { return p ? Find(*p, nullptr) : nullptr; }
c_SPO_Sector* COM_SPO_GetSceneCameraSector() { return camera_sector; }

bool COM_SPO_IsPointVisibleFromPoint(const c_Vector3* eye, c_SPO_Sector* es, const c_Vector3* p, c_SPO_Sector* ps) {
  return COM_SPO_IsPointTouchableFromPoint(eye, es, p, ps, FLT_MAX);
}

bool COM_SPO_IsPointTouchableFromPoint(const c_Vector3* eye, c_SPO_Sector* es, const c_Vector3* p, c_SPO_Sector* ps,
                                       float reach) {
  // Without both sectors the straight distance decides, and a missing point counts as reachable.
  // Past this line both points must be given.
  if (!es || !ps) return !eye || !p || eye->Dist(*p) <= reach;
  if (es == ps) return eye->Dist(*p) <= reach;
  bool found = false;
  // Measures along the way through open portals: 3 m to a door and 4 m on to the point make 7, too
  // far for a reach of 6 even if the straight line is 5. Closing distances do not count here.
  Spread(
      es, *eye, [](const c_SPO_Portal& p) { return p.open; },
      [&](const s_Reached& r) {
        if (r.length > reach) return false;
        found = r.sector == ps && r.length + r.at.Dist(*p) <= reach;
        return !found;
      });
  return found;
}

// Fills `out` with up to `most` sectors whose light comes through open portals near the walker and
// returns their number. They are in list order, not by strength, and a sector may be null where
// nothing lies behind.
u32 SHD_GetLightFromBehind(const c_SPO_Walker& w, s_LightFromBehind* out, u32 most) {
  constexpr float REACH = 2.5f;  // metres
  u32 n = 0;
  for (const c_SPO_Portal* p : portals) {
    if (n == most) break;
    if (!p->open || !p->sector) continue;
    // Half of the light at the hole, falling evenly to none at 2.5 m: with radius 1 and 1.95 m to
    // the centre, `away` is 1.25 and the share 0.25.
    const float away = std::max(p->centre.Dist(w.pos) - p->radius * 0.7f, 0.0f), share = 0.5f * (1 - away / REACH);
    if (share <= 0) continue;
    // A twin hangs in the room on the other side and reports the way back itself; a portal without
    // one has to serve both sides here.
    if (w.sector == p->sector)
      out[n++] = {Behind(*p), share};
    else if (!p->bes->twin && w.sector == Behind(*p))
      out[n++] = {p->sector, share};
  }
  return n;
}

bool COM_SPO_SectorInteriorIsVisible(const c_SPO_Sector* s) { return !s || s->visible; }

// One visible sector among those touched is enough, so that someone in a doorway does not vanish
// when only one side is seen. Without sectors he counts as visible.
bool COM_SPO_ItemIsVisible(const c_SPO_Walker* w) {
  if (!w || w->touched.empty()) return true;
  return std::any_of(w->touched.begin(), w->touched.end(), [](const c_SPO_Sector* s) { return s->visible; });
}

bool COM_SPO_AreVisibleInCameraOccludingData(const c_SPO_Walker* w, const I3D_CameraProp* camera) {
  if (!w || !camera) return true;
  // The camera is somebody's eye: what the screen shows has nothing to do with it.
  c_SPO_Sector* const from = Find(camera->pos, nullptr);
  const auto leads_to = [&](c_SPO_Sector* s) {
    return COM_SPO_IsPointVisibleFromPoint(&camera->pos, from, &w->pos, s);
  };
  if (!w->touched.empty() && std::none_of(w->touched.begin(), w->touched.end(), leads_to)) return false;
  // Hidden when one shape covers both the feet and the head; a character's walker is at his hips.
  const c_Vector3 half_height(0, 0, 0.85f), points[2] = {w->pos - half_height, w->pos + half_height};
  // The same occluder must stop both lines; one that hides the feet and another that hides the
  // head leave him visible. With hips at 1.0 the lines end at 0.15 and 1.85.
  for (const c_SPO_Occluder* o : occluders) {
    int covered = 0;
    for (const c_Vector3& p : points) {
      const c_Vector3 seg = p - camera->pos;
      float t;
      c_Vector3 hit, normal;
      covered += BES_NOD_LineIntersectCfaces(o->nod, &camera->pos, &seg, &t, &hit, &normal);
    }
    if (covered == 2) return false;
  }
  return true;
}

// --- from one record to the other ---

s_BES_Sector* COM_SPO_GetBESSector(c_SPO_Sector* s) { return s ? s->bes : nullptr; }
s_NOD* COM_SPO_GetSPOSectorNOD(c_SPO_Sector* s) { return s ? s->nod : nullptr; }
s_NOD* COM_SPO_GetSPOPortalNOD(s_BES_Portal* p) { return p && p->spo ? p->spo->nod : nullptr; }

s_NOD* COM_SPO_GetPortalForNOD(s_NOD* door) {
  if (!door || !door->pos) return nullptr;
  s_sphere leaf;
  door->pos->GetWorldPos(&leaf.center);
  leaf.radius = 0.5f;
  if (door->mesh) {
    GAM_MAT_TransformPoint(&leaf.center, door->mesh->centre, *door->pos->GetWorldMatrixPtr());
    leaf.radius = std::max(door->mesh->radius, 0.5f);
  }
  const c_SPO_Portal* best = nullptr;
  // The nearest portal centre within the leaf's sphere wins; of two twins it may be either.
  for (const c_SPO_Portal* p : portals)
    if (p->centre.Dist(leaf.center) < leaf.radius &&
        (!best || p->centre.Dist2(leaf.center) < best->centre.Dist2(leaf.center)))
      best = p;
  return best ? best->nod : nullptr;
}

u32 COM_SPO_GetNumberOfSectors() { return static_cast<u32>(sectors.size()); }

// Reads the node's mesh directly and needs no sector record. On false the outputs are left
// untouched.
bool COM_SPO_GetSectorBoundingSphere(s_NOD* nod, c_Vector3* centre, float* radius) {
  if (!nod || nod->kind != NK_SECTOR || !nod->mesh || nod->mesh->items.empty()) return false;
  const s_bound b = WorldBox(nod, *nod->mesh);
  const c_Vector3 lo{b.min_x, b.min_y, b.min_z}, hi{b.max_x, b.max_y, b.max_z};
  *centre = (lo + hi) * 0.5f;
  *radius = lo.Dist(hi) * 0.5f;
  return true;
}

// --- what stands where ---

void COM_SPO_InsertItem(c_SPO_Sector* s, I3D_obj* obj) {
  if (s && obj && std::find(s->items.begin(), s->items.end(), obj) == s->items.end()) s->items.push_back(obj);
}
void COM_SPO_RemoveItem(c_SPO_Sector* s, I3D_obj* obj) {
  if (s) std::erase(s->items, obj);
}
s_I3D_obj_seclink* COM_Alloc_seclistlink() { return new s_I3D_obj_seclink; }
void COM_Free_seclistlink(s_I3D_obj_seclink* link) { delete link; }

void SPO_LinkObject(I3D_obj* obj) {
  // The chain is emptied before the checks below, so an object that lost its mesh or became
  // background ends with no sectors.
  while (s_I3D_obj_seclink* link = obj->sectors) {
    obj->sectors = link->next;
    COM_SPO_RemoveItem(link->sector, obj);
    COM_Free_seclistlink(link);
  }
  s_NOD* nod = obj->nod;
  if (!nod) return;
  nod->flags &= ~NF_CHOSEN_SECTORS;
  if (!obj->mesh || nod->flags & (NF_BACKGROUND | NF_NO_SECTORS)) return;
  // New links go to the front, so the sector added last heads the chain.
  const auto add = [&](c_SPO_Sector* s) {
    s_I3D_obj_seclink* link = COM_Alloc_seclistlink();
    link->sector = s;
    link->next = obj->sectors;
    obj->sectors = link;
    COM_SPO_InsertItem(s, obj);
  };
  const s_sphere ball = SHD_WorldSphere(*obj, REN_WorldMatrix(nod));
  // The room that is added last lights it: rather one that holds all of it than one that it only touches.
  bool outside = true;
  // The first pass adds rooms that the object only touches, the second those that hold it whole;
  // the Holds test lets a room into just one of them.
  for (const bool whole : {false, true})
    for (c_SPO_Sector* s : sectors) {
      if (!s->has_box || !Inside(*s, ball.center, ball.radius)) continue;  // most are far away
      const s_bound box = BoxAlong(s->axes, nod, *obj->mesh);
      if (!Meet(s->box, box) || Holds(s->box, box) != whole) continue;
      add(s);
      // Stays true unless some room holds the whole object: a crate halfway through an outer wall
      // gets its room and then the world, which heads the chain.
      outside = outside && !whole;
    }
  if (outside)
    if (c_SPO_Sector* world = WorldSector()) add(world);
}

// Refreshes the box and the portals below the node. Links of objects, lights and walkers stay as
// they were and need their own update.
void COM_SPO_UpdateSectorDependances(s_NOD* nod) {
  if (!nod || nod->kind != NK_SECTOR || !nod->data) return;
  c_SPO_Sector* s = static_cast<s_BES_Sector*>(nod->data)->spo;
  if (!s) return;
  UpdateBox(s);
  ForNodes(nod, [](s_NOD* n) {
    if (n->kind == NK_PORTAL && n->data) COM_SPO_UpdatePortalDependances(static_cast<s_BES_Portal*>(n->data));
  });
}

// Relinks objects and lights below `root` that touch one of the n spheres, so that a local change
// leaves links elsewhere alone.
void COM_SPO_UpdateSectorItemsDependences(s_NOD* root, const c_Vector3* c, const float* r, u32 n) {
  ForNodes(root, [&](s_NOD* nod) {
    if (!nod->pos) return;
    if (nod->obj && nod->obj->mesh) {
      const s_sphere s = SHD_WorldSphere(*nod->obj, *nod->pos->GetWorldMatrixPtr());
      if (Touches(s.center, s.radius, c, r, n)) SPO_LinkObject(nod->obj);
    } else if (nod->kind == NK_LIGHT && nod->data) {
      auto* light = static_cast<s_lig_light*>(nod->data);
      if (Touches(nod->pos->GetWorldMatrixPtr()->Row(3), light->radius, c, r, n)) LinkLight(light);
    }
  });
}

void COM_SPO_LinkLights(s_NOD* root) {
  ForNodes(root, [](s_NOD* nod) {
    if (nod->kind == NK_LIGHT && nod->data) LinkLight(static_cast<s_lig_light*>(nod->data));
  });
}

// Unbinds lights that touch the spheres, those bound by hand included: mode 0 lets LinkLight
// choose their sectors again. Lights without an extension are passed over, so none is made for
// them.
void COM_SPO_ClearLightsSectors(s_NOD* root, const c_Vector3* c, const float* r, u32 n) {
  ForNodes(root, [&](s_NOD* nod) {
    if (nod->kind != NK_LIGHT || !nod->data || !nod->pos) return;
    auto* light = static_cast<s_lig_light*>(nod->data);
    if (!Touches(nod->pos->GetWorldMatrixPtr()->Row(3), light->radius, c, r, n) || !LIG_GetExt(light).light) return;
    LIG_MakeExt(light)->sectors.clear();
    LIG_MakeExt(light)->sector_mode = 0;
  });
}

void COM_SPO_UpdatePortalDependances(s_BES_Portal* p) {
  if (p && p->spo) UpdatePortal(p->spo);
}

void COM_SPO_UpdatePortalDependances(s_NOD* root, const c_Vector3* c, const float* r, u32 n) {
  ForNodes(root, [&](s_NOD* nod) {
    if (nod->kind != NK_PORTAL || !nod->data) return;
    c_SPO_Portal* p = static_cast<s_BES_Portal*>(nod->data)->spo;
    if (p && Touches(p->centre, p->radius, c, r, n)) UpdatePortal(p);
  });
}

// Place and twin stay as they are; the sectors' visible flags follow at the next COM_SPO_Update.
void COM_SPO_UpdatePortalProperties(s_BES_Portal* p) {
  if (!p || !p->spo) return;
  p->spo->open = p->flags & PF_OPEN;
  p->spo->closing = p->closing;
}

s_GAM_SectorUserData* SPO_GetSectorUserData(c_SPO_Sector* s) { return s ? s->user : nullptr; }
const s_GAM_SectorUserData* SPO_GetWorldUserData() { return SPO_GetSectorUserData(WorldSector()); }

// Setting the data it already has must do nothing, or the delete would free what is being kept.
// Null takes the data away.
void SPO_SetSectorUserData(c_SPO_Sector* s, s_GAM_SectorUserData* user) {
  if (!s || s->user == user) return;
  delete s->user;
  s->user = user;
}

// --- walkers ---

c_SPO_Walker* SPO_WALKER_Create() { return walkers.emplace_back(new c_SPO_Walker); }

// Objects may still point to the walker, so I3D_ForgetWalker runs before the delete.
void SPO_WALKER_Release(c_SPO_Walker* w) {
  if (!w) return;
  Forget(&walkers, w);
  I3D_ForgetWalker(w);
  delete w;
}

void SPO_WALKER_Move(c_SPO_Walker* w, const c_Vector3* delta) {
  if (!w || !delta) return;
  w->pos += *delta;
  UpdateWalker(w);
}

void SPO_WALKER_Teleport(c_SPO_Walker* w, const c_Vector3* pos) {
  if (!w || !pos) return;
  w->pos = *pos;
  UpdateWalker(w);
}

// Sets the walker on the objects of the whole branch. They only borrow it; SPO_WALKER_Release
// deletes it.
void SPO_UpdateNodSPOWalker(s_NOD* nod, c_SPO_Walker* w) {
  ForNodes(nod, [w](s_NOD* n) {
    if (n->obj) n->obj->walker = w;
  });
}

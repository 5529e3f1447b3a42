/*
 * Turns the nodes handed over for a frame into an ordered series of drawings. Between
 * BES_REN_Clear and BES_REN_Render nodes are only queued; Render then walks their trees, which
 * fills the file-wide lists of visible things, backgrounds and helpers, and gathers the lights.
 * Solid objects are handed on from near to far, followed by characters, backgrounds, specials and
 * grass, then see-through objects from far to near. Helper figures come after REN_DrawCollected.
 * Outside that span BES_RenderNOD walks and draws a node at once, with the frame's lists put aside
 * meanwhile.
 */
#include "engine/render/scene_draw.h"
#include "engine/core/profiler.h"
#include "engine/physics/water.h"

#include <algorithm>
#include <cfloat>
#include <span>
#include <utility>

#include "engine/core/game_link.h"
#include "engine/physics/shapes.h"
#include "engine/render/lighting.h"
#include "engine/render/plants.h"
#include "engine/render/scene_view.h"
#include "engine/render/sectors.h"
#include "engine/render/shading.h"
#include "engine/render/skinned.h"
#include "engine/render/spanned_width.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"

namespace {

constexpr u32 SMALLEST = 1;  // pixels: what would be smaller is left out

struct s_Queued {
  s_NOD* nod;
  u32 hide;
};
struct s_Placed {  // a special with a place of its own
  s_REN_Special special;
  c_POS* pos;
  u32 type, index;
};
struct s_Visible {
  const I3D_obj* obj;
  const s_NOD *nod, *whole;  // the model that it is a part of
  float dist2;
  u32 alpha;
  bool patch = false;  // flat, with a ragged edge, on other ground
};
struct s_Patch {
  s_Visible seen;
  float height;
};

// Render does not empty it: only Clear, Release and ForgetNode take entries out, so a second
// Render without a Clear walks the same nodes again.
std::vector<s_Queued> queue;
std::vector<s_Placed> specials;
std::vector<s_Visible> visible, background;
std::vector<s_Patch> patches;  // those of `visible`
std::vector<s_NOD*> helpers;   // what only the editor shows
s_REN_Stats stats;
bool collecting = false;
bool at_once = false;               // drawing outside the frame's list
float pixel_size = 0.001f;          // of one pixel at distance 1
// They hold for one frame, as CollectVisible clears them after its walk.
std::vector<c_Vector3> clear_ways;  // from the camera: no leaves stand in them

// Nodes are held by bare pointers, so a released one must leave the lists that are filled ahead of
// a frame. The lists of visible things are not searched, since CollectVisible empties them before
// it fills them again.
void ForgetNode(s_NOD* nod) {
  std::erase_if(queue, [nod](const s_Queued& q) { return q.nod == nod; });
  std::erase_if(specials, [nod](const s_Placed& s) { return s.special.nod == nod; });
  SKN_ForgetNode(nod);
}

// The walker's answer goes before the sector links. An object tied to no sector counts as visible,
// and of several sectors a single visible one is enough.
bool InVisibleSector(const I3D_obj& obj) {
  if (obj.walker) return COM_SPO_ItemIsVisible(obj.walker);
  if (!obj.sectors) return true;
  for (const s_I3D_obj_seclink* link = obj.sectors; link; link = link->next)
    if (COM_SPO_SectorInteriorIsVisible(link->sector)) return true;
  return false;
}

bool StandsInClearWay(s_NOD* nod, const I3D_obj& obj, const s_sphere& sphere) {
  if (clear_ways.empty() || !(obj.flags & I3D_OBJ_NO_LIGHTING) || nod->flags & NF_LEVEL_COLLISION) return false;
  const c_Vector3& eye = REN_Get_REN_camera()->pos;
  if ((sphere.center - eye).Length() > sphere.radius + clear_ways[0].Length() + 1) return false;
  return std::any_of(clear_ways.begin(), clear_ways.end(), [&](const c_Vector3& way) {
    return BES_NOD_LineIntersectCfaces(nod, &eye, &way, nullptr, nullptr, nullptr);
  });
}

// What the level of detail goes by: without far ones, all stands before the camera.
float DetailDistance2(float dist2, u32 hide) { return hide & HIDE_FAR_LODS ? 0 : dist2; }

const s_NOD* WholeOf(const s_NOD* nod) {
  while (!(nod->flags & NF_ENTITY) && nod->parent) nod = nod->parent;
  return nod;
}

// Limits are squared distances, and 0 means none. The whole's limit is measured from its own
// origin, so its parts vanish together; a part's flag frees it from its own limit but not from
// that of the whole.
bool IsTooFar(const s_NOD& nod, const s_NOD& whole, float dist2) {
  if (whole.flags & NF_NO_DISTANCE_LIMIT) return false;
  if (nod.clip2 > 0 && !(nod.flags & NF_NO_DISTANCE_LIMIT) && dist2 > nod.clip2) return true;
  return whole.clip2 > 0 && &nod != &whole && REN_ViewDistance2(REN_WorldMatrix(&whole).Row(3)) > whole.clip2;
}

bool TurnsToCamera(const s_NOD& nod) { return nod.flags & (NF_BILLBOARD | NF_BILLBOARD_Z); }

// A model that turns takes its parts along.
c_Matrix TurnedPlace(const s_Visible& v) {
  if (TurnsToCamera(*v.nod)) return REN_Billboard(v.nod);
  // The part's place is first expressed relative to the model as it stands, then put into the
  // turned model, so it keeps its offset.
  c_Matrix to_whole, place = REN_WorldMatrix(v.nod);
  GAM_MAT_Inverse(REN_WorldMatrix(v.whole), &to_whole);
  place.MulAssign(to_whole);
  place.MulAssign(REN_Billboard(v.whole));
  return place;
}

void AddObject(s_NOD* nod, const s_NOD* whole, u32 hide) {
  const I3D_obj& obj = *nod->obj;
  if (obj.kind == I3D_OBJ_MEMBER || !obj.mesh || !obj.alpha) return;
  stats.scene_objects++;
  if (REN_IsBackground(nod)) return background.push_back({&obj, nod, whole, 0, 255});
  s_sphere sphere = SHD_WorldSphere(obj, REN_WorldMatrix(nod));
  // The model may turn the part to any side, so the ball is centred on the model and widened to
  // reach the part wherever it goes. A part of radius 1 whose centre is 3 away gets a ball of
  // radius 4.
  if (whole != nod && TurnsToCamera(*whole)) {  // somewhere around the middle of its model
    const c_Vector3 middle = REN_WorldMatrix(whole).Row(3);
    sphere = {middle, middle.Dist(sphere.center) + sphere.radius};
  }
  if (!REN_sphere_visible(&sphere) || !InVisibleSector(obj)) return;
  const float dist2 = REN_ViewDistance2(sphere.center);
  if (IsTooFar(*nod, *whole, dist2)) return;
  // Half a pixel at distance 1, as a radius. With a pixel_size of 0.001 this is 0.0005, so at
  // distance 100 a ball with a radius under 0.05 is left out.
  const float smallest = SMALLEST * pixel_size * 0.5f;
  if (sphere.radius * sphere.radius < dist2 * smallest * smallest) return;
  const I3D_obj* level = nod->obj->AtDistance(DetailDistance2(dist2, hide));
  if (!level || StandsInClearWay(nod, obj, sphere)) return;
  const u32 alpha = obj.lod ? static_cast<u32>(std::clamp(obj.lod->alpha, 0.0f, 1.0f) * 255) : 255;
  visible.push_back({level, nod, whole, dist2, alpha});
}

// Chooses the child that stands at this distance; the others rest.
s_NOD* CurrentLod(s_NOD* nod, u32 hide) {
  // A forced level beyond the last child falls back to the last. Otherwise the level rises with
  // each limit that is exceeded, and a limit of 0 ends the search. With limits 20 and 50 and two
  // children, distance 30 picks the second, while 60 runs past the end and nothing is drawn.
  auto* lod = static_cast<s_BES_LodNod*>(nod->data);
  if (!lod || nod->children.empty()) return nullptr;
  size_t level = 0;
  if (lod->forced >= 0) {
    level = std::min(static_cast<size_t>(lod->forced), nod->children.size() - 1);
  } else {
    const float dist = std::sqrt(DetailDistance2(REN_ViewDistance2(REN_WorldMatrix(nod).Row(3)), hide));
    while (level < lod->dist.size() && lod->dist[level] > 0 && dist > lod->dist[level]) level++;
  }
  lod->current = level < nod->children.size() ? nod->children[level] : nullptr;
  return lod->current;
}

// True drops the node with everything below it. A variant that is itself the top of a drawing is
// shown even under HIDE_VARIANTS.
bool Hidden(const s_NOD* nod, u32 hide, bool top) {
  if (nod->flags & NF_HIERARCHY_OFF || (nod->flags & NF_LOCKED && !COM_GetGameMode())) return true;
  if (nod->flags & NF_SPECIAL_OBJECT && hide & HIDE_SPECIAL_OBJECTS) return true;
  return !top && nod->flags & NF_VARIANT && hide & HIDE_VARIANTS;
}

// Each kind of marker has a switch of its own, which does not hold for other markers below it.
bool MarkerHidden(s_NOD* nod) { return nod->flags & NF_SPECIAL_OBJECT && BES_Hook(nod, UD_IS_SPECIAL_HIDDEN, nullptr); }

bool ObjectHidden(const s_NOD* nod, u32 hide) {
  return nod->flags & (NF_NOT_RENDERED | NF_INACTIVE_SHAPE) || hide & HIDE_OBJECTS ||
         (nod->flags & NF_SHOW_14 && hide & HIDE_STAGE_14) || (nod->flags & NF_SHOW_16 && hide & HIDE_STAGE_16);
}

// Figures of what has no look of its own: entities of these kinds, unless their bit is set.
bool HelperHidden(const s_NOD* nod, u32 hide) {
  // Sectors and portals share one bit, and items go with the variants. An entity whose kind is not
  // listed stays hidden.
  static constexpr struct {
    u32 kind, bit;
  } BITS[] = {{NK_DUMMY, HIDE_DUMMIES},      {NK_LIGHT, HIDE_LIGHTS},
              {NK_EVENT, HIDE_EVENTS},       {NK_WAYPOINT, HIDE_WAYPOINTS},
              {NK_SECTOR, HIDE_SECTORS},     {NK_PORTAL, HIDE_SECTORS},
              {NK_OCCLUDER, HIDE_OCCLUDERS}, {NK_SCRIPT_HELPER, HIDE_SCRIPT_HELPERS},
              {NK_ITEM, HIDE_VARIANTS}};
  if (nod->kind >= NK_USER) return hide & HIDE_SPECIAL_OBJECTS;
  if (!(nod->flags & NF_ENTITY)) return true;
  if (nod->flags & NF_SPECIAL_OBJECT) return false;
  for (const auto& b : BITS)
    if (b.kind == nod->kind) return hide & b.bit;
  return true;
}

// Lights are met also where nothing is seen: their light may reach into the picture.
void Walk(s_NOD* nod, const s_NOD* whole, u32 hide, bool top, bool seen) {
  if (Hidden(nod, hide, top)) return;
  if (nod->flags & NF_ENTITY) whole = nod;
  stats.nodes++;
  // Once a bound lies outside, `seen` stays false for the whole subtree, so stat_bound has to
  // enclose what hangs below. A node without one takes over its parent's answer.
  if (seen && nod->stat_bound) seen = REN_BoxVisible(nod->stat_bound->mid, nod->stat_bound->half);
  if (nod->kind == NK_LIGHT && nod->data && !(nod->flags & NF_NOT_RENDERED)) {
    stats.scene_lights++;
    if (!at_once) SHD_AddLight(static_cast<s_lig_light*>(nod->data), true);
  }
  if (!MarkerHidden(nod)) {
    if (seen && nod->obj && !ObjectHidden(nod, hide)) AddObject(nod, whole, hide);
    if (!COM_GetGameMode() && !at_once && !HelperHidden(nod, hide)) helpers.push_back(nod);
  }
  // Only the chosen child is visited, so lights below the others are not met either.
  if (nod->kind == NK_LOD) {
    if (s_NOD* child = CurrentLod(nod, hide)) Walk(child, whole, hide, false, seen);
    return;
  }
  constexpr size_t AHEAD = 4;  // most of the time goes into waiting for the nodes to come from memory
  for (size_t i = 0; i < nod->children.size(); i++) {
    if (i + AHEAD < nod->children.size()) __builtin_prefetch(nod->children[i + AHEAD]);
    Walk(nod->children[i], whole, hide, false, seen);
  }
}

// --- the steps of a frame ---

bool HasPicture(const s_Visible& v, bool (I3D_Driver::*is_wanted)(I3D_TEX)) {
  if (!v.obj->mesh) return false;
  return std::ranges::any_of(v.obj->mesh->items, [is_wanted](const s_I3D_Item& item) {
    return item.mat && (I3D_driver->*is_wanted)(item.mat->tex[0]);
  });
}

bool IsPatch(const s_Visible& v) {
  constexpr float FLAT = 0.01f, LEVEL = 0.99f;  // metres; cosine
  const I3D_mesh* const mesh = v.obj->mesh;
  // The extent is the mesh's own, before the node's scale. Written as a negation, the test also
  // turns down a height that is not a number.
  if (!mesh || !(mesh->max.z - mesh->min.z < FLAT)) return false;
  c_Vector3 up = REN_WorldMatrix(v.nod).Row(2);
  up.Normalize();
  return up.z > LEVEL && HasPicture(v, &I3D_Driver::HasHoles);
}

// Patches that lie on each other flicker if the nearer one is always painted last: there it is the higher one.
void CollectPatches() {
  constexpr float SAME_GROUND = 0.05f;  // metres
  patches.clear();
  for (s_Visible& v : visible) {
    v.patch = IsPatch(v);
    if (v.patch) patches.push_back({v, REN_WorldMatrix(v.nod).Row(3).z});
  }
  // Patches are painted from the end of this list to its beginning, so the lower index ends up on
  // top. With heights 0 and 0.03 in that order the two change places and the higher one is painted
  // last; a gap above 0.05 leaves them as they are.
  for (s_Patch& far : patches)
    for (s_Patch& near : std::span(patches.data(), &far))
      if (far.height > near.height && far.height - near.height <= SAME_GROUND) std::swap(far, near);
}

// The lists must be empty and pixel_size known before the walk, which adds to the former and
// measures by the latter. The sort has to precede CollectPatches, which takes over the order of
// `visible`.
void CollectVisible() {
  visible.clear();
  background.clear();
  helpers.clear();
  stats = {};
  SHD_ClearLights();
  const I3D_CameraProp& camera = *REN_Get_REN_camera();
  pixel_size =
      2 * std::tan(std::clamp(camera.fov, 0.01f, 3.1f) * 0.5f) /
      I3D_SpannedWidth(static_cast<float>(I3D_driver->ScreenWidth()), static_cast<float>(I3D_driver->ScreenHeight()));
  for (const s_Queued& q : queue) Walk(q.nod, WholeOf(q.nod), q.hide, true, true);
  clear_ways.clear();
  SHD_AddMomentLights();
  std::sort(visible.begin(), visible.end(), [](const s_Visible& a, const s_Visible& b) { return a.dist2 < b.dist2; });
  CollectPatches();
}

bool Fades(const s_Visible& v) { return v.obj->alpha < 255 || v.alpha < 255; }

void DrawOne(const s_Visible& v, u32 items = I3D_ITEMS_ALL, e_I3D_Patch patch = e_I3D_Patch::none) {
  s_REN_ObjectDraw how;
  how.items = items;
  how.alpha = v.alpha;
  how.patch = patch;
  const bool turns = TurnsToCamera(*v.nod) || TurnsToCamera(*v.whole);
  // REN_DrawObjectAs copies the matrix, so a local one will do even when painting waits.
  const c_Matrix turned = turns ? TurnedPlace(v) : c_Matrix();
  if (turns) how.world = &turned;
  REN_DrawObjectAs(*v.obj, v.nod, how);
  if (items & I3D_ITEMS_SOLID && patch != e_I3D_Patch::edges) stats.objects++;
}

void Measured(e_PROF_Section section, void (*step)()) {
  PROF3_Begin(section);
  step();
  PROF3_End(section);
}

void DrawEdgesOfPatches() {
  for (size_t i = patches.size(); i-- > 0;)
    if (!Fades(patches[i].seen)) DrawOne(patches[i].seen, I3D_ITEMS_SOLID, e_I3D_Patch::edges);
}

// Fading objects are left to DrawSeeThrough. Of a patch only the middle is drawn in the first
// loop; its edges wait until the other solid objects of this list have been handed on.
void DrawObjects() {
  for (const s_Visible& v : visible) {
    const c_PROF3_Scope measured(v.nod->flags & NF_NO_DISTANCE_LIMIT ? PROF_SCENE_FAR_SEEN : PROF_SCENE_SOLID);
    if (!Fades(v)) DrawOne(v, I3D_ITEMS_SOLID, v.patch ? e_I3D_Patch::middle : e_I3D_Patch::none);
  }
  Measured(PROF_SCENE_SOLID, DrawEdgesOfPatches);
  Measured(PROF_CHARACTERS_DRAWN, SKN_DrawQueued);
  Measured(PROF_SCENE_BACKGROUND, [] {  // last, so that no hidden part of it is painted
    for (const s_Visible& v : background) DrawOne(v);
  });
}

void DrawSpecials() {
  for (size_t i = 0; i < specials.size(); i++) {
    s_Placed& s = specials[i];
    if (s.special.kind == 22)
      BES_Hook(reinterpret_cast<s_NOD*>(uptr{s.type}), UD_DRAW_GROUND_EFFECT, reinterpret_cast<void*>(uptr{s.index}));
    else
      BES_Hook(nullptr, UD_DRAW, &s.special);
    stats.specials++;
  }
}

// Transparent things come last, from far to near: they leave no depth, so what came later would cover them. Those that
// lie on the ground have nothing transparent behind them, wherever their middle is.
void DrawSeeThrough() {
  // An opaque object returns here only for its see-through items, as DrawObjects has drawn the
  // solid ones. A fading one was skipped there and is now drawn whole.
  const auto draw = [painting = I3D_driver->IsPainting()](const s_Visible& v) {
    if (Fades(v))
      DrawOne(v);
    else if (painting && HasPicture(v, &I3D_Driver::IsSeeThrough))
      DrawOne(v, I3D_ITEMS_SEE_THROUGH);
  };
  for (size_t i = patches.size(); i-- > 0;) draw(patches[i].seen);
  for (size_t i = visible.size(); i-- > 0;)
    if (!visible[i].patch) draw(visible[i]);
}

void DrawHelpers() {
  for (size_t i = 0; i < helpers.size(); i++) {
    s_NOD* nod = helpers[i];
    if (nod->kind >= NK_USER) BES_Hook(nod, UD_DRAW, nullptr);
    if (nod->kind == NK_SCRIPT_HELPER) BES_Hook(nod, UD_DRAW_SELECTED, nullptr);
    if (nod->flags & NF_SPECIAL_OBJECT) BES_Hook(nod, UD_DRAW_SPECIAL, nullptr);
    if (nod->kind == NK_EVENT && nod->data) BES_Hook(nod, UD_DRAW_PATH, nod->data);
    if (nod->kind < NK_USER && !(nod->flags & NF_SPECIAL_OBJECT)) REN_DrawHelperFigure(nod);
  }
}

}  // namespace

// A helper figure that is shown counts at any distance; the node's own look must also lie within
// the distance limits, measured here from the node's origin.
bool REN_IsSeen(s_NOD* nod, u32 hide) {
  const bool has_look = nod->obj && nod->obj->alpha && !ObjectHidden(nod, hide);
  if (!HelperHidden(nod, hide)) return true;
  return has_look && !IsTooFar(*nod, *WholeOf(nod), REN_ViewDistance2(REN_WorldMatrix(nod).Row(3)));
}

// Leaves out the plants towards that point, and a little way to all sides, where a leaf would fill the picture.
void REN_LookThroughLeaves(const I3D_CameraProp& camera, const c_Vector3& at) {
  // The way to the point stops at three quarters, so that what stands close to it is not cut out.
  // The other eight follow the view direction and lean aside: with unit vectors, about 35 degrees
  // for `right` alone and 23 for `up` alone.
  constexpr float BEFORE_IT = 0.75f, NEAR_BY = 1.2f, ASIDE = 0.7f;
  SKN_LeaveOutWhoIsAt(camera.pos);
  const c_Vector3 right = camera.dir.Cross(camera.up) * ASIDE, up = camera.up * (ASIDE * 0.6f);
  // Has to be the first entry, because StandsInClearWay takes its reach from it.
  clear_ways = {(at - camera.pos) * BEFORE_IT};
  for (const c_Vector3& side : {right + up, right - up, up - right, -right - up, right, -right, up, -up})
    clear_ways.push_back((camera.dir + side) * NEAR_BY);
}

// The first source with fog wins: the camera's water, then its sector, then the scene. If none has
// any, a default s_I3D_Fog goes back. Water keeps its end at least 0.1 behind its start, so that
// the range cannot shrink to nothing.
s_I3D_Fog REN_CameraFog() {
  s_I3D_Fog fog;
  const I3D_CameraProp& camera = *REN_Get_REN_camera();
  if (const auto* water = static_cast<const c_COM_ColMat*>(camera.water);
      water && (water->fog_on || water->water[WAT_FOG_END] > 0))
    return {1, water->fog_colour | 0xFF000000, water->water[WAT_FOG_START],
            std::max(water->water[WAT_FOG_END], water->water[WAT_FOG_START] + 0.1f)};
  const c_SPO_Sector* sector = COM_SPO_GetSceneCameraSector();
  if (sector && sector->has_box && sector->user && sector->user->fog_on) {
    const s_GAM_SectorUserData& u = *sector->user;
    // Each part is held between 0 and 1 and cut to a byte: the colour (1, 0.5, 0) becomes
    // 0xFFFF7F00.
    const auto byte = [](float v) { return static_cast<u32>(std::clamp(v, 0.0f, 1.0f) * 255); };
    return {1, 0xFF000000 | byte(u.fog_colour.x) << 16 | byte(u.fog_colour.y) << 8 | byte(u.fog_colour.z), u.fog_start,
            u.fog_end};
  }
  s_COM_SceneLightFog scene;
  COM_REN_GetSceneLightFog(&scene);
  if (scene.on) fog = {1, scene.colour | 0xFF000000, scene.start, scene.end};
  return fog;
}

void BES_REN_Init() { BES_AddReleaseListener(ForgetNode); }

void BES_REN_Release() {
  queue.clear();
  specials.clear();
  visible.clear();
  patches.clear();
  background.clear();
  helpers.clear();
  SKN_Clear();
  SHD_ClearLights();
  collecting = false;
}

void BES_REN_Clear() {
  queue.clear();
  specials.clear();
  SKN_Clear();
  collecting = true;
}

void BES_REN_Render() {
  // Comes first, so that a node which a hook hands over during the frame is drawn and not put into
  // a queue that has already been walked.
  collecting = false;
  if (!I3D_driver) return;
  COM_SPO_Update();
  const s_I3D_Fog fog = REN_CameraFog();
  I3D_driver->SetFog(&fog);
  Measured(PROF_SCENE_SORT, CollectVisible);
  // From here on objects only pile up in the order of these calls, until REN_DrawCollected below
  // has them painted together. DrawHelpers and the late passes come after it and are no longer
  // held back.
  REN_CollectObjects();
  DrawObjects();
  DrawSpecials();
  Measured(PROF_GRASS_DRAWN,
           [] { COM_GRASS_Render(reinterpret_cast<s_GRASS*>(BES_Hook(nullptr, UD_GET_GRASS, nullptr))); });
  Measured(PROF_SCENE_SEE_THROUGH, DrawSeeThrough);
  Measured(PROF_SCENE_SOLID, REN_DrawCollected);
  DrawHelpers();
  BES_Hook(nullptr, UD_LATE_PASSES, nullptr);
}

s_REN_Stats BES_REN_Stats() { return stats; }

void BES_RenderNOD(s_NOD* nod, u32 hide) {
  if (!nod) return;
  if (collecting) return queue.push_back({nod, hide});
  if (!I3D_driver) return;
  const s_REN_Stats before = stats;  // what is drawn in between does not change the frame's lists
  std::vector<s_Visible> seen, sky;
  std::vector<s_NOD*> others;
  // The empty locals take the frame's lists, which leaves empty ones to walk into; the second
  // exchange below gives the frame's back. CollectPatches does not run here, so nothing is drawn
  // as a patch.
  seen.swap(visible);
  sky.swap(background);
  others.swap(helpers);
  at_once = true;
  Walk(nod, WholeOf(nod), hide, true, true);
  at_once = false;
  for (const auto* list : {&background, &visible})
    for (const s_Visible& v : *list) DrawOne(v);
  seen.swap(visible);
  sky.swap(background);
  others.swap(helpers);
  stats = before;
}

void REN_RenderNOD(s_NOD* nod, u32 flags) {
  // Makes the node be drawn at once even between Clear and Render, then lets the queueing go on.
  const bool before = std::exchange(collecting, false);
  BES_RenderNOD(nod, flags);
  collecting = before;
}

void BES_RenderSpecial(c_POS* pos, u32 kind, u32 type, u32 index) {
  s_Placed s{{}, pos, type, index};
  s.special.kind = kind;
  // Joins the list whether or not nodes are being queued, and waits there for DrawSpecials.
  specials.push_back(s);
}

void COM_REN_AddSpecial(const s_REN_Special* special) {
  if (special) specials.push_back({*special, nullptr, 0, 0});
}

// Bypasses Walk and with it the tests of view, distance and flags. The same alpha and light hold
// for the whole tree, and an alpha of 0 ends it before anything is drawn.
void BES_RenderGrow(s_NOD* nod, u32 alpha, float light) {
  if (!nod || !alpha) return;
  if (nod->obj) REN_DrawPlant(*nod->obj, nod, alpha, std::clamp(light, 0.0f, 1.0f));
  for (s_NOD* child : nod->children) BES_RenderGrow(child, alpha, light);
}

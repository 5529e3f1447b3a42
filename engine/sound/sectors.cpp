/*
 * Works out how much of a sound gets from one point to another through a level of sectors joined
 * by openings, and from where it seems to come. The COM_ISNDSEC functions fill an s_ISNDSEC_scene,
 * and SNDEXT_SC_LoadScene builds the one g_scene on top of it, which points into that data. So the
 * data must be complete before loading and stay unchanged until the scene is unloaded. A
 * c_SNDEXT_SectorPtr follows one point and remembers its sector; SEC_Hear takes two of them and
 * searches the way between. Each unload raises g_generation, which makes the sectors remembered by
 * older points invalid.
 */
#include "engine/sound/sectors.h"

#include <algorithm>
#include <cfloat>
#include <memory>

#include "base/clock.h"
#include "base/numbers.h"

namespace {

constexpr u64 SEARCH_PAUSE = 2'000'000'000;  // ns between two searches of a moving point
constexpr float JUMP2 = 9;                   // square metres; farther on, no opening tells where a point has come to
constexpr float TWIN_DISTANCE = 0.01f;
// Floor for the divisor where length is weighed against loudness: an opening that lets nothing
// through counts as 100 times its distance instead of dividing by zero.
constexpr float LEAST_LEFT = 0.01f;

std::unique_ptr<c_SNDEXT_SectorScene> g_scene;
u32 g_generation = 0;  // points of an older scene have no sector until they move

// Solves from + t * seg = p[0] + u * a + v * b. The segment hits if u and v lie inside the
// triangle and t between its two ends, edges included. For the triangle (0,0,0), (1,0,0), (0,1,0)
// and a segment from (0.25,0.25,1) to (0.25,0.25,-1), det is 2, u and v are 0.25 and t is 0.5.
bool CrossesTriangle(const c_Vector3& from, const c_Vector3& seg, const c_Vector3* p) {
  const c_Vector3 a = p[1] - p[0], b = p[2] - p[0], cross = seg.Cross(b);
  const float det = a.Dot(cross);
  // The segment runs parallel to the triangle, or the triangle has no area.
  if (std::fabs(det) < 1e-12f) return false;
  const c_Vector3 to = from - p[0];
  const float u = to.Dot(cross) / det;
  const c_Vector3 other = to.Cross(a);
  const float v = seg.Dot(other) / det, t = b.Dot(other) / det;
  return u >= 0 && v >= 0 && u + v <= 1 && t >= 0 && t <= 1;
}

bool Crosses(const s_ISNDSEC_Collider* face, const c_Vector3& from, const c_Vector3& to) {
  if (!face) return false;
  // Three points make a triangle; one or two left over are ignored, and a count larger than the
  // array is cut.
  for (u32 i = 0; i + 3 <= std::min<u32>(face->count, std::size(face->pt)); i += 3)
    if (CrossesTriangle(from, to - from, &face->pt[i])) return true;
  return false;
}

// An opening is a rectangle around its centre.
c_Vector3 NearestInOpening(const s_ISNDSEC_Portal& portal, const c_Vector3& p) {
  c_Vector3 nearest = portal.centre;
  for (const c_Vector3& half : portal.half) {
    // Measured in units of the half side, so that -1 and 1 are the edges: with a half side of 2
    // and a point 3 along it, 6 / 4 = 1.5 is cut to 1.
    const float along = Ratio((p - portal.centre).Dot(half), half.Length2(), 0);
    nearest += half * std::clamp(along, -1.0f, 1.0f);
  }
  return nearest;
}
float DistanceToOpening(const s_ISNDSEC_Portal& portal, const c_Vector3& p) {
  return p.Dist(NearestInOpening(portal, p));
}

bool CrossesBox(const s_ISNDSEC_Occluder& box, const c_Vector3& from, const c_Vector3& to) {
  // The share of the segment that lies inside the box, narrowed axis by axis. From -3 to 3 through
  // a box of half length 1, one axis leaves 1/3 to 2/3. If the ranges of the three axes do not
  // overlap, the segment misses. One that starts and ends inside keeps 0 to 1 and counts as
  // crossing.
  float enter = 0, leave = 1;
  for (int i = 0; i < 3; i++) {
    const float start = (from - box.centre).Dot(box.axis[i]), move = (to - from).Dot(box.axis[i]), half = box.len[i];
    // Parallel to this pair of sides: either outside for good, or this axis sets no limit, and the
    // division below is avoided.
    if (std::fabs(move) < 1e-9f) {
      if (std::fabs(start) > half) return false;
      continue;
    }
    const float a = (-half - start) / move, b = (half - start) / move;
    enter = std::max(enter, std::min(a, b));
    leave = std::min(leave, std::max(a, b));
  }
  return enter <= leave;
}

}  // namespace

// --- the scene

c_SNDEXT_SectorScene::c_SNDEXT_SectorScene(const s_ISNDSEC_scene* scene)
    : data(scene), portals(scene->portals.size()), openings(scene->portals.size()), portals_of(scene->sectors.size()) {
  // Each side of an opening is a portal of its own. Two portals of different sectors whose centres
  // lie within TWIN_DISTANCE are taken as the two sides, and each learns the sector behind it.
  // Without such a partner an opening leads nowhere and the searches pass it by.
  for (u32 i = 0; i < portals.size(); i++) {
    const s_ISNDSEC_Portal& portal = scene->portals[i];
    if (portal.sector < portals_of.size()) portals_of[portal.sector].push_back(i);
    for (u32 k = 0; k < portals.size(); k++) {
      const s_ISNDSEC_Portal& other = scene->portals[k];
      if (other.sector == portal.sector || other.sector >= portals_of.size()) continue;
      if (!(other.centre.Dist2(portal.centre) < TWIN_DISTANCE * TWIN_DISTANCE)) continue;
      openings[i].behind = other.sector;
      portals[i].twin = &portals[k];
    }
  }
  // Type 1 colliders belong to a portal and are its face; those of type 0 belong to a sector and
  // serve FindSector.
  for (const s_ISNDSEC_Collider& c : scene->colliders)
    if (c.type == 1 && c.owner < openings.size()) openings[c.owner].face = &c;
}

const s_ISNDSEC_Sector* c_SNDEXT_SectorScene::GetSector(i32 sector) const {
  return sector >= 0 && static_cast<size_t>(sector) < data->sectors.size() ? &data->sectors[sector] : nullptr;
}

bool c_SNDEXT_SectorScene::CrossesAny(const c_Vector3& from, const c_Vector3& to) const {
  return std::any_of(openings.begin(), openings.end(), [&](const s_Opening& o) { return Crosses(o.face, from, to); });
}

// The first sphere that holds the point decides. Otherwise it is the sector of the nearest type 0
// collider whose first point can be reached without crossing an opening's face, and the world
// sector if there is none.
i32 c_SNDEXT_SectorScene::FindSector(const c_Vector3& p) const {
  for (const auto& includer : data->includers)
    if (p.Dist2(includer.sphere.center) <= includer.sphere.radius * includer.sphere.radius) return includer.sector;
  i32 best = data->world;
  float nearest = FLT_MAX;
  for (const s_ISNDSEC_Collider& c : data->colliders) {
    if (c.type != 0 || !c.count) continue;
    const float distance2 = p.Dist2(c.pt[0]);
    if (distance2 >= nearest || CrossesAny(c.pt[0], p)) continue;
    nearest = distance2;
    best = c.owner;
  }
  return best;
}

// Tells only of one step: the first opening of this sector that was crossed gives the new one.
// Move therefore searches anew from time to time.
i32 c_SNDEXT_SectorScene::Cross(i32 sector, const c_Vector3& from, const c_Vector3& to) const {
  if (!GetSector(sector)) return sector;
  for (const u32 i : portals_of[sector])
    if (openings[i].behind >= 0 && Crosses(openings[i].face, from, to)) return openings[i].behind;
  return sector;
}

// Finds the sector behind the nearest opening within its damp_radius. The weight grows towards the
// opening: radius 4, distance 1 and openness 0.5 give 0.75 * 0.5 = 0.375. When nothing is found
// weight is left alone, so callers set it to 0 first.
i32 c_SNDEXT_SectorScene::FindNeighbour(i32 sector, const c_Vector3& from, float* weight) const {
  if (!GetSector(sector)) return -1;
  i32 best = -1;
  float nearest = FLT_MAX;
  for (const u32 i : portals_of[sector]) {
    const s_ISNDSEC_Portal& portal = data->portals[i];
    const float distance = DistanceToOpening(portal, from);
    // The comparison with damp_radius also keeps out a radius of 0, by which the weight would be
    // divided.
    if (openings[i].behind < 0 || distance >= nearest || !(distance < portal.damp_radius)) continue;
    nearest = distance;
    best = openings[i].behind;
    *weight = (1 - distance / portal.damp_radius) * portals[i].openness;
  }
  return best;
}

c_SNDEXT_Portal* c_SNDEXT_SectorScene::FindPortal(const s_sphere& sphere) {
  c_SNDEXT_Portal* best = nullptr;
  float nearest = sphere.radius;
  for (u32 i = 0; i < portals.size(); i++) {
    const float distance = DistanceToOpening(data->portals[i], sphere.center);
    if (distance > nearest) continue;
    nearest = distance;
    best = &portals[i];
  }
  return best;
}

// With close_pass 0.2 and open_pass 1, a half open door lets 0.6 through.
float c_SNDEXT_SectorScene::GetPass(u32 i) const {
  const s_ISNDSEC_Portal& portal = data->portals[i];
  return std::clamp(portal.close_pass + (portal.open_pass - portal.close_pass) * portals[i].openness, 0.0f, 1.0f);
}

// Boxes multiply: two with factor 0.5 on the same line leave 0.25.
float c_SNDEXT_SectorScene::GetOcclusion(i32 sector, const c_Vector3& from, const c_Vector3& to) const {
  float left = 1;
  for (const auto& o : data->occluders)
    if (static_cast<i32>(o.sector) == sector && CrossesBox(o.box, from, to))
      left *= std::clamp(o.box.factor, 0.0f, 1.0f);
  return left;
}

// Shortest path search (Dijkstra) with the openings as nodes. Cost is length divided by what is
// left of the sound, so 10 metres with half left (20) lose to 15 open metres (15). In the same
// sector, or if one is unknown, it returns the straight line with nothing taken off. On false,
// length and left still hold those values, and the caller must not use them as a result.
bool c_SNDEXT_SectorScene::FindWay(i32 from_sector, const c_Vector3& from, i32 to_sector, const c_Vector3& to,
                                   float* length, float* left, i32* last_opening) const {
  *length = from.Dist(to);
  *left = 1;
  if (last_opening) *last_opening = -1;
  if (from_sector == to_sector || !GetSector(from_sector) || !GetSector(to_sector)) return true;
  struct s_Reached {
    float length = FLT_MAX, left = 0, cost = FLT_MAX;  // cost: how far it sounds
    bool done = false;
  };
  std::vector<s_Reached> reached(portals.size());
  const auto spread = [&](i32 sector, const c_Vector3& at, float so_far, float loud) {
    for (const u32 i : portals_of[sector]) {
      if (openings[i].behind < 0 || reached[i].done) continue;
      const c_Vector3& centre = data->portals[i].centre;
      const float way = so_far + at.Dist(centre), rest = loud * GetOcclusion(sector, at, centre) * GetPass(i);
      const float cost = way / std::max(rest, LEAST_LEFT);
      if (cost < reached[i].cost) reached[i] = {way, rest, cost, false};
    }
  };
  spread(from_sector, from, 0, 1);
  float best = FLT_MAX;
  for (;;) {
    const auto next = std::min_element(reached.begin(), reached.end(), [](const s_Reached& a, const s_Reached& b) {
      return (a.done ? FLT_MAX : a.cost) < (b.done ? FLT_MAX : b.cost);
    });
    // Going on only makes a way longer and quieter, so nothing cheaper than best can follow.
    // Openings not reached cost FLT_MAX and end the loop here too.
    if (next == reached.end() || next->done || next->cost >= best) break;
    next->done = true;
    const u32 portal = static_cast<u32>(next - reached.begin());
    const c_Vector3& centre = data->portals[portal].centre;
    const i32 sector = openings[portal].behind;
    if (sector == to_sector) {
      const float way = next->length + centre.Dist(to), rest = next->left * GetOcclusion(sector, centre, to);
      const float cost = way / std::max(rest, LEAST_LEFT);
      if (cost < best) {
        best = cost;
        *length = way;
        *left = rest;
        if (last_opening) *last_opening = static_cast<i32>(portal);
      }
    }
    spread(sector, centre, next->length, next->left);
  }
  return best < FLT_MAX;
}

// Turns the sound towards the point of the opening nearest to where the straight line meets its
// plane, but keeps the straight distance: with the source 10 metres away and that point 2, the way
// is stretched by 5.
c_Vector3 c_SNDEXT_SectorScene::SeenThrough(i32 opening, const c_Vector3& from, const c_Vector3& to) const {
  const s_ISNDSEC_Portal& portal = data->portals[opening];
  const c_Vector3 across = portal.half[0].Cross(portal.half[1]), line = to - from;
  const float share = Ratio((portal.centre - from).Dot(across), line.Dot(across), 0.5f);
  const c_Vector3 meets = from + line * std::clamp(share, 0.0f, 1.0f);
  const c_Vector3 way = NearestInOpening(portal, meets) - to;
  const float length = way.Length();
  // This close to the opening the direction means nothing, so the true place is used.
  return length < 0.1f ? from : to + way * (line.Length() / length);
}

void c_SNDEXT_SectorScene::SetSource(const c_Vector3& at, c_SNDEXT_SectorPtr* sector) {
  source = at;
  source_sector = sector ? sector->GetIndex() : FindSector(at);
}

// Needs SetSource first. The limit applies to the weighted length: 10 metres with 0.25 left count
// as 40. On false attenuation stays 0.
bool c_SNDEXT_SectorScene::TraceTo(const c_Vector3& at, c_SNDEXT_SectorPtr* sector, float max_distance) {
  float length = 0, left = 1;
  attenuation = 0;
  if (!FindWay(source_sector, source, sector ? sector->GetIndex() : FindSector(at), at, &length, &left)) return false;
  if (!(length / std::max(left, LEAST_LEFT) <= max_distance)) return false;
  attenuation = left;
  return true;
}

void c_SNDEXT_Portal::SetOpenness(float value) {
  // NaN fails the comparison and closes the opening.
  openness = value > 0 ? std::min(value, 1.0f) : 0;
  // Both sides have the same openness, so sound passes equally in either direction.
  if (twin) twin->openness = openness;
}
void c_SNDEXT_Portal::SetDefault() { SetOpenness(0); }

// --- points

c_SNDEXT_SectorPtr::c_SNDEXT_SectorPtr(const c_Vector3& at) { Teleport(at); }

void c_SNDEXT_SectorPtr::AddRef() { refs++; }

void c_SNDEXT_SectorPtr::Release() {
  if (--refs == 0) delete this;
}

void c_SNDEXT_SectorPtr::Teleport(const c_Vector3& at) {
  pos = at;
  scene = g_generation;
  searched = clk::Now();
  sector = g_scene ? g_scene->FindSector(at) : -1;
}

void c_SNDEXT_SectorPtr::Move(const c_Vector3& to) {
  const bool jumps = pos.Dist2(to) > JUMP2;
  // Following the crossed openings is cheap but can go astray, so a full search replaces it after
  // a new scene, a jump of more than 3 metres or two seconds without a search.
  if (!g_scene || scene != g_generation || jumps || clk::Now() - searched > SEARCH_PAUSE) return Teleport(to);
  sector = g_scene->Cross(sector, pos, to);
  pos = to;
}

// An index from an older scene could name another sector in the present one, so it counts as -1
// until the point moves.
int c_SNDEXT_SectorPtr::GetIndex() const { return g_scene && scene == g_generation ? sector : -1; }

const s_ISNDSEC_Sector* c_SNDEXT_SectorPtr::GetSector() const {
  return g_scene ? g_scene->GetSector(GetIndex()) : nullptr;
}

const s_ISNDSEC_Sector* c_SNDEXT_SectorPtr::GetLoopNeighbour(float* weight) const {
  float ignored = 0;
  if (!weight) weight = &ignored;
  *weight = 0;
  return g_scene ? g_scene->GetSector(g_scene->FindNeighbour(GetIndex(), pos, weight)) : nullptr;
}

const s_ISNDSEC_Sector* c_SNDEXT_SectorPtr::GetEnvNeighbour(float* blend) const { return GetLoopNeighbour(blend); }

bool c_SNDEXT_SectorPtr::IsInside() const {
  const s_ISNDSEC_Sector* in = GetSector();
  return in && in->inside;
}

c_SNDEXT_SectorPtr* SNDEXT_CreateSectorPtrStatic(const c_Vector3* at) {
  return new c_SNDEXT_SectorPtr(at ? *at : c_Vector3());
}
c_SNDEXT_SectorPtr* SNDEXT_CreateSectorPtrWalker(const c_Vector3* at) { return SNDEXT_CreateSectorPtrStatic(at); }

float SEC_Hear(const c_Vector3& from, const c_SNDEXT_SectorPtr* from_sector, const c_Vector3& to,
               const c_SNDEXT_SectorPtr* to_sector, c_Vector3* seems) {
  *seems = from;
  if (!g_scene || !from_sector || !to_sector) return 1;
  // What scripts start with the level is older than its sectors.
  const i32 source = from_sector->GetIndex() >= 0 ? from_sector->GetIndex() : g_scene->FindSector(from);
  const i32 here = to_sector->GetIndex();
  float length = 0, left = 1, nearness = 0;
  i32 opening = -1;
  // FindWay leaves 1 behind on failure, but without a way nothing is heard.
  if (!g_scene->FindWay(source, from, here, to, &length, &left, &opening)) left = 0;
  if (opening >= 0) *seems = g_scene->SeenThrough(opening, from, to);
  // Halfway through an opening both sides sound alike, so that nothing jumps while one walks through.
  const i32 beside = g_scene->FindNeighbour(here, to, &nearness);
  float left_beside = 0;
  if (beside < 0) return left;
  if (!g_scene->FindWay(source, from, beside, to, &length, &left_beside)) left_beside = 0;
  // Nearness reaches 1 in the opening, so at most half of the other side is mixed in. With 1 here
  // and 0.2 beside, that is 0.6, and the same comes out from the other side.
  return left + (left_beside - left) * nearness / 2;
}

// --- building

s_ISNDSEC_scene* COM_ISNDSEC_create() { return new s_ISNDSEC_scene; }
void COM_ISNDSEC_release(s_ISNDSEC_scene* scene) {
  // The loaded scene points into this data and has to go first.
  if (g_scene && scene && g_scene->IsOf(scene)) SNDEXT_SC_UnloadScene();
  delete scene;
}

u32 COM_ISNDSEC_insert_sector(s_ISNDSEC_scene* scene, const s_ISNDSEC_Sector* sector, bool world) {
  // Taken before the push, so it is the index the new sector gets.
  if (world) scene->world = static_cast<i32>(scene->sectors.size());
  scene->sectors.push_back(*sector);
  return static_cast<u32>(scene->sectors.size() - 1);
}

u32 COM_ISNDSEC_insert_portal(s_ISNDSEC_scene* scene, const s_ISNDSEC_Portal* portal) {
  scene->portals.push_back(*portal);
  return static_cast<u32>(scene->portals.size() - 1);
}

void COM_ISNDSEC_insert_collider(s_ISNDSEC_scene* scene, const s_ISNDSEC_Collider* collider) {
  scene->colliders.push_back(*collider);
}

void COM_ISNDSEC_insert_sector_occluder(s_ISNDSEC_scene* scene, u32 sector, const s_ISNDSEC_Occluder* occluder) {
  scene->occluders.push_back({sector, *occluder});
}

void COM_ISNDSEC_insert_sector_includer(s_ISNDSEC_scene* scene, u32 sector, const s_sphere* sphere) {
  scene->includers.push_back({sector, *sphere});
}

// Does not take over the data, which its creator frees with COM_ISNDSEC_release. Null only unloads
// and returns null.
c_SNDEXT_SectorScene* SNDEXT_SC_LoadScene(s_ISNDSEC_scene* scene) {
  SNDEXT_SC_UnloadScene();
  if (scene) g_scene = std::make_unique<c_SNDEXT_SectorScene>(scene);
  return g_scene.get();
}

void SNDEXT_SC_UnloadScene() {
  g_scene.reset();
  g_generation++;
}

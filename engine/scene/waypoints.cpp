/*
 * Keeps the waypoints in one fixed table where the index of a slot is its number and an id of 0
 * marks it free, so a lookup is a range check and one test. Links are stored as numbers and may
 * outlive their target, which is why the code that follows one asks COM_WP_Get first. Places are
 * read from the nodes each time, while the stored lengths stay as they are until
 * COM_WAY_RecalculateLengths runs again.
 */
#include "engine/scene/waypoints.h"

#include <algorithm>
#include <array>
#include <vector>

#include "base/bytes.h"
#include "engine/files/safe_file.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/node.h"

static std::array<c_COM_WP, WP_MAX> waypoints;  // number 0 is never used

c_COM_WP* COM_WP_Get(u32 id) { return id < WP_MAX && waypoints[id].id ? &waypoints[id] : nullptr; }

bool WAY_WP_Create(u32 id, s_NOD* nod) {
  if (!id || id >= WP_MAX || waypoints[id].id) return false;
  waypoints[id] = {};
  waypoints[id].id = static_cast<u16>(id);
  waypoints[id].nod = nod;
  return true;
}

u32 WAY_WP_FindFree() {
  for (u32 id = 1; id < WP_MAX; id++)
    if (!waypoints[id].id) return id;
  return 0;
}

void WAY_WP_Release(s_NOD* nod) {
  c_COM_WP* wp = COM_WP_Get(static_cast<u32>(nod->value));
  // The node has to match as well: one that carries the number of a slot held by another node must
  // not free that slot.
  if (wp && wp->nod == nod) *wp = {};
}

int COM_WP_CountNr() {
  return static_cast<int>(std::count_if(waypoints.begin(), waypoints.end(), [](const c_COM_WP& wp) { return wp.id; }));
}

void COM_WpsClear() { waypoints.fill({}); }

u32 COM_WP_GetFlags(u32 id) {
  const c_COM_WP* wp = COM_WP_Get(id);
  return wp ? wp->flags : 0;
}

void COM_WP_SetFlags(u32 id, u32 flags) {
  if (c_COM_WP* wp = COM_WP_Get(id)) wp->flags = flags;
}

float COM_WP_GetRadius(u32 id) {
  const c_COM_WP* wp = COM_WP_Get(id);
  return wp ? wp->radius : 0;
}

void COM_WP_SetRadius(u32 id, float radius) {
  if (c_COM_WP* wp = COM_WP_Get(id)) wp->radius = radius;
}

static c_Vector3 Place(const c_COM_WP& wp) {
  c_Vector3 at;
  if (wp.nod && wp.nod->pos) wp.nod->pos->GetWorldPos(&at);
  return at;
}

void COM_WAY_RecalculateLengths() {
  for (c_COM_WP& wp : waypoints) {
    // `kept` trails `i`, so the links that remain close up in place. With links 5, 9, 7 and 9
    // free, the list becomes 5, 7 and nlinks 2.
    u16 kept = 0;
    for (u16 i = 0; i < wp.nlinks && i < WP_MAX_LINKS; i++) {
      const c_COM_WP* to = COM_WP_Get(wp.link[i]);
      if (!to) continue;
      wp.link[kept] = wp.link[i];
      // Half a metre is added so that the cast rounds: 12.6 gives 13. The limit comes before the
      // cast, since a larger value would not fit into u16.
      wp.len[kept++] = static_cast<u16>(std::min(Place(wp).Dist(Place(*to)) + 0.5f, 65535.0f));
    }
    wp.nlinks = kept;
  }
}

// The ways are searched as they are; nothing is prepared for it.

static void AddWays(const c_COM_WP& wp, std::vector<s_I3D_VtxW>* lines) {
  constexpr u32 COLOUR = 0xFFFFFF00;
  const c_Vector3 lift(0, 0, 0.1f);  // above the ground
  for (u16 i = 0; i < wp.nlinks; i++) {
    const c_COM_WP* to = COM_WP_Get(wp.link[i]);
    if (!to) continue;
    lines->push_back({Place(wp) + lift, COLOUR});
    lines->push_back({Place(*to) + lift, COLOUR});
  }
}

static void Draw(const std::vector<s_I3D_VtxW>& lines) {
  if (lines.empty() || !I3D_driver) return;
  I3D_driver->SetTexture(0);
  I3D_driver->SetWorld(nullptr);
  I3D_driver->Draw(lines.data(), static_cast<u32>(lines.size() / 2), I3D_FMT_WORLD, I3D_LINES, 0, I3D_MODE_PLAIN);
}

void COM_WP_RenderWays(u32 id) {
  std::vector<s_I3D_VtxW> lines;
  if (const c_COM_WP* wp = COM_WP_Get(id)) AddWays(*wp, &lines);
  Draw(lines);
}

void COM_WPs_RenderWays() {
  std::vector<s_I3D_VtxW> lines;
  // A free slot has no links, so it adds no lines.
  for (const c_COM_WP& wp : waypoints) AddWays(wp, &lines);
  Draw(lines);
}

// Whoever imports makes one waypoint for each record in order, so the numbers are closed up and the links follow.
bool COM_WPS_Export(const char* path) {
  std::vector<const c_COM_WP*> all;
  // Old number to new: waypoints 1, 4 and 9 become 1, 2 and 3, and a link to 9 is written as 3.
  // The table must be full before the first record is written, as links may point forward.
  std::array<u16, WP_MAX> number{};
  for (const c_COM_WP& wp : waypoints) {
    if (!wp.id) continue;
    all.push_back(&wp);
    number[wp.id] = static_cast<u16>(all.size());
  }

  s_ByteWriter out;
  out.U32(1);
  // One more than the records that follow: three waypoints give 4.
  out.U32(static_cast<u32>(all.size() + 1));
  for (const c_COM_WP* wp : all) {
    const s_NOD* nod = wp->nod;
    const s_POS_Transform place = nod && nod->pos && nod->pos->transform ? *nod->pos->transform : s_POS_Transform();
    out.U32(wp->flags);
    out.Text(nod ? nod->dev_name : "", 64);
    out.Vec3(place.position);
    out.Vec3(place.rotation);
    out.Vec3(place.scale);
    u16 links[WP_MAX_LINKS] = {}, count = 0;
    for (u16 i = 0; i < wp->nlinks; i++)
      if (COM_WP_Get(wp->link[i])) links[count++] = number[wp->link[i]];
    out.U16(count);
    // All places are written, the unused ones as 0, so the links take the same room in each
    // record.
    for (u16 link : links) out.U16(link);
  }

  FILE* file = fopen_safe(path, "wb");
  if (!file) return false;
  fwrite_safe(out.bytes.data(), static_cast<u32>(out.bytes.size()), file);
  return fclose_safe(file);
}

// Bullet marks: on the level's surfaces, and on objects, which carry theirs with them.
#include "game/weapons/marks.h"

#include <algorithm>
#include <cmath>

#include "engine/physics/geometry.h"
#include "engine/physics/shapes.h"
#include "engine/render/scene_draw.h"
#include "engine/render/scene_view.h"
#include "engine/scene/node.h"
#include "game/weapons/weapon_system.h"

namespace {

constexpr float GRACE = 8;  // seconds that a mark stays while somebody looks at it
// Vertices are recoloured only when alpha has moved by more than this: from 200 to 215 they keep
// 200, at 221 they change.
constexpr u32 ALPHA_STEP = 20;

bool IsVisible(const c_Vector3& at, float radius) {
  const s_sphere sphere{at, radius};
  return REN_sphere_visible(&sphere);
}

// Cuts the projected triangles to the sprite's picture.
bool BuildMark(u32 triangles, const s_I3D_VtxWT* vertices, const s_GM_DropSprite& sprite, float width, float height,
               s_GM_HitMark* out) {
  for (u32 i = 0; i < triangles && out->vertices.size() < WEAP_MARK_TRIANGLES * 3; i++) {
    // A triangle cut by the four sides of a square has at most seven corners, which make five
    // triangles or 15 vertices.
    s_VtxUV triangle[3], cut[15];
    for (u32 k = 0; k < 3; k++) {
      const s_I3D_VtxWT& v = vertices[i * 3 + k];
      triangle[k] = {v.p, v.argb, v.u, v.v};
    }
    const u32 count = CALC_CLIP_UV2D(triangle, cut, 5);
    // The cut coordinates are shares of the sprite: left 64, width 32 and u 0.5 in a texture 256
    // wide give 0.3125. The colour starts with alpha 0, which s_MarkBuffer::Add sets later.
    for (u32 k = 0; k < count * 3; k++)
      out->vertices.push_back({cut[k].pos, 0xFFFFFF, (sprite.left + cut[k].u * sprite.width) / width,
                               (sprite.top + cut[k].v * sprite.height) / height});
  }
  const float count = static_cast<float>(out->vertices.size() / 3);
  // Marks of many pieces go sooner: one triangle gives 36 seconds, five give 20, eight or more
  // give 10, each times the video setting.
  out->life = std::max(10.0f, 40 - 4 * count) * REN_GetVideoOpt()->mark_life;
  // A mark without triangles is refused, because ageing and drawing read its first vertex unasked.
  return count > 0;
}

// Removes what is over; the last one takes its place.
template <class T, class F>
void RemoveIf(std::vector<T>* list, F is_over) {
  // The index stays after a removal, as the element swapped in hasn't been tested yet. So is_over
  // runs once for each element, which lets it count down their lives.
  for (size_t i = 0; i < list->size();) {
    if (is_over((*list)[i])) {
      std::swap((*list)[i], list->back());
      list->pop_back();
    } else {
      i++;
    }
  }
}

u32 GetAlpha(float distance, float reach) {
  if (distance > reach) return 0;
  if (distance < reach * 0.5f) return 255;
  // Full up to half the reach, then falling evenly to 0: with a reach of 20 m, 15 m gives 127.
  return static_cast<u32>((1 - (distance - reach * 0.5f) / (reach * 0.5f)) * 255);
}

// Draws marks through one buffer. `world` is null for those that lie in the world already.
struct s_MarkBuffer {
  std::vector<s_I3D_VtxWT>& vertices;
  size_t used = 0;

  bool Add(s_GM_HitMark* mark, const c_Matrix* world) {  // false: it is full
    c_Vector3 at;
    GAM_MAT_TransformPointSafe(&at, mark->vertices[0].p, world);
    const u32 alpha = GetAlpha(at.Dist(REN_Get_REN_camera()->pos), mark->reach);
    // A mark out of reach takes no room and is no reason to stop; only a full buffer returns
    // false.
    if (!alpha) return true;
    if (used + mark->vertices.size() > vertices.size()) return false;
    // The values are unsigned, so the smaller is taken from the larger.
    if (std::max(alpha, mark->alpha) - std::min(alpha, mark->alpha) > ALPHA_STEP) {
      mark->alpha = alpha;
      for (s_I3D_VtxWT& v : mark->vertices) v.argb = alpha << 24 | 0xFFFFFF;
    }
    for (const s_I3D_VtxWT& v : mark->vertices) {
      s_I3D_VtxWT& out = vertices[used++];
      out = v;
      GAM_MAT_TransformPointSafe(&out.p, v.p, world);
    }
    return true;
  }
};

}  // namespace

s_GM_NodMarks::s_GM_NodMarks(s_NOD* object) : nod(object) { nod->gflags |= NG_HIT_MARKS; }
// Touches the node, so the holder has to go while the node still exists; ReleaseNodMarks does
// that.
s_GM_NodMarks::~s_GM_NodMarks() { nod->gflags &= ~NG_HIT_MARKS; }

void c_GM_WeapSystem::AddMark(u32 triangles, const s_I3D_VtxWT* vertices, const s_COM_ColMat_MissileGroup& entry,
                              s_NOD* object) {
  if (!(drop_width > 0) || !(drop_height > 0) || entry.drop >= WEAP_DROP_SPRITES) return;
  s_GM_NodMarks* holder = nullptr;
  if (object) {
    const auto found = std::find_if(node_marks.begin(), node_marks.end(), [&](auto& h) { return h->nod == object; });
    if (found != node_marks.end()) holder = found->get();
    // A known object is limited by its own marks, a new one by the number of objects that carry
    // any.
    if (holder ? holder->marks.size() >= WEAP_MARKS_PER_NODE : node_marks.size() >= WEAP_NODE_MARKS) return;
  } else if (marks.size() >= WEAP_MARKS) {
    return;
  }
  auto mark = std::make_unique<s_GM_HitMark>();
  // An entry of 100 is seen from 20 m; a negative one counts as 0.
  mark->reach = 2 * std::sqrt(std::max(entry.mark_reach, 0.0f));
  if (!BuildMark(triangles, vertices, sprites[entry.drop], drop_width, drop_height, mark.get())) return;
  if (!object) {
    marks.push_back(std::move(mark));
    return;
  }
  // Made only after BuildMark has succeeded, so a failed mark leaves no empty holder behind.
  if (!holder) holder = node_marks.emplace_back(std::make_unique<s_GM_NodMarks>(object)).get();
  holder->marks.push_back(std::move(*mark));
}

void c_GM_WeapSystem::TickMarks(float dt) {
  RemoveIf(&marks, [&](auto& mark) {
    if (mark->life < 0) return false;
    mark->life -= dt;
    if (mark->life > 0) return false;
    if (!IsVisible(mark->vertices[0].p, 0.1f)) return true;
    // A mark in view gets another 8 seconds, again and again until nobody sees it. This also lifts
    // its life above 0, since a negative one would make it last for ever. Marks on objects go
    // without that test.
    mark->life = GRACE;
    return false;
  });
  RemoveIf(&node_marks, [&](auto& holder) {
    RemoveIf(&holder->marks, [&](s_GM_HitMark& mark) { return mark.life >= 0 && (mark.life -= dt) <= 0; });
    return holder->marks.empty();
  });
}

void c_GM_WeapSystem::RenderMarks() {
  s_MarkBuffer buffer{mark_buffer};
  bool room = !mark_buffer.empty();
  // Surfaces come first. Once the buffer is full, the remaining marks, those on objects last, are
  // left out for this frame.
  for (size_t i = 0; room && i < marks.size(); i++) room = buffer.Add(marks[i].get(), nullptr);
  for (size_t i = 0; room && i < node_marks.size(); i++) {
    s_GM_NodMarks& holder = *node_marks[i];
    if (!holder.nod->pos) continue;
    const c_Matrix* const world = holder.nod->pos->GetWorldMatrixPtr();
    for (size_t k = 0; room && k < holder.marks.size(); k++) room = buffer.Add(&holder.marks[k], world);
  }
  if (!buffer.used) return;
  const s_I3D_Fog fog = REN_CameraFog();
  I3D_driver->SetFog(&fog);
  I3D_driver->Draw(mark_buffer.data(), static_cast<u32>(buffer.used / 3), I3D_FMT_WORLD_TEX, I3D_TRIS, drop_texture,
                   I3D_MODE_GROUND);
}

void c_GM_WeapSystem::ReleaseNodMarks(const s_NOD* nod) {
  RemoveIf(&node_marks, [&](auto& holder) { return holder->nod == nod; });
}

/*
 * Queues characters and draws each as a tree of rigid parts that follow bones. BES_RenderNOD_iske
 * fills `bodies`, SKN_DrawQueued draws those in view, and SKN_Clear empties the queue, which
 * drawing does not do. The queue holds bare pointers, so a node must be reported to SKN_ForgetNode
 * before it goes. REN_Render_Nod_Iske passes the queue by and draws at once, without the test for
 * visibility.
 */
#include "engine/render/skinned.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "engine/render/face_features.h"
#include "engine/render/scene_draw.h"
#include "engine/render/scene_view.h"
#include "engine/scene/node.h"
#include "engine/skeleton/attached_nodes.h"
#include "engine/skeleton/bones.h"

namespace {

struct s_Pair {
  s_NOD* nod;
  c_ISKE* iske;
};
struct s_Character {
  s_Pair body, head;
  std::vector<s_REN_HandPart> hands;
};
std::vector<s_Character> bodies;
std::optional<c_Vector3> left_out;  // whoever stands here

// Takes a point from the bone at rest to where the bone is now. Both are turned half around: local -y is the front.
c_Matrix BoneMove(const c_ske_skelet& skelet, u32 bone) {
  // Half a turn about z and a shift by the rest point: with rest at (1, 2, 3), the point (1, 2, 3)
  // becomes (-1 + 1, -2 + 2, 3 - 3), the bone's origin. The bone's world matrix then carries it to
  // its present place.
  const c_Vector3 rest = skelet.bones->bone[bone].rest;
  c_Matrix from_rest;
  from_rest.SetIdentity();
  from_rest.m[0][0] = -1;
  from_rest.m[1][1] = -1;
  from_rest.SetRow(3, {rest.x, rest.y, -rest.z});
  c_Matrix move;
  from_rest.Mul(skelet.world[bone], &move);
  return move;
}

// The nearest is 0.
u32 ChooseLevel(const c_ISKE& iske) {
  // A forced level of 0 or more goes before distance. Otherwise, with limits 10, 20 and 40, a
  // scaled distance of 25 gives level 2; beyond the last limit the level equals lod_count.
  if (iske.forced_lod >= 0) return static_cast<u32>(iske.forced_lod);
  const I3D_CameraProp& camera = *REN_Get_REN_camera();
  const float distance = iske.pos.Dist(camera.pos) * camera.dist_scale;
  u32 level = 0;
  while (level < iske.lod_count && distance > iske.lod_dist[level]) level++;
  return level;
}

class c_PartDrawer {
 public:
  c_PartDrawer(const s_Pair& pair, const std::vector<s_REN_HandPart>* skins, bool front)
      : iske(*pair.iske), hands(skins), in_front(front), level(ChooseLevel(*pair.iske)) {
    GAM_MAT_FromEulerPos(&whole, iske.rot.x, iske.rot.y, iske.rot.z, iske.pos.x, iske.pos.y, iske.pos.z);
    const c_Matrix& root = REN_WorldMatrix(pair.nod);
    GAM_MAT_Inverse(root, &from_root);
  }

  // `bone` is what the parts above follow; a part without a bone's name goes along with them.
  void Draw(const s_NOD* nod, int bone) {
    // This flag hides the whole subtree, while NF_NOT_RENDERED further down hides just the node's
    // own object and its children are still visited.
    if (nod->flags & NF_HIERARCHY_OFF) return;
    if (nod->kind == NK_OBJECT)
      if (const int own = SKE_FindBone(*iske.skelet->bones, nod->dev_name); own >= 0) bone = own;
    if (nod->obj && nod->obj->kind != I3D_OBJ_MEMBER && !(nod->flags & NF_NOT_RENDERED)) {
      const I3D_obj& shown = *nod->obj->AtLevel(level);
      DrawPart(shown, shown.nod ? shown.nod : nod, bone);
    }
    for (const s_NOD* child : nod->children) Draw(child, bone);
  }

 private:
  void DrawPart(const I3D_obj& obj, const s_NOD* nod, int bone) {
    if (!obj.mesh) return;
    c_Matrix rest, now;
    // Taking the root's placement away leaves the part as it sits in the model; the bone or the
    // whole figure then gives it its place in the world.
    REN_WorldMatrix(nod).Mul(from_root, &rest);
    // The face's move comes first, in the part's own space. `rest` is copied because the product
    // is written back to it.
    if (c_Matrix feature; bone == SKE_HEAD && iske.xic && FACE_GetFeatureMove(*iske.xic, nod->dev_name, &feature))
      feature.Mul(c_Matrix(rest), &rest);
    const bool follows = bone >= 0 && static_cast<u32>(bone) < iske.skelet->bone_count;
    rest.Mul(follows ? BoneMove(*iske.skelet, static_cast<u32>(bone)) : whole, &now);
    s_REN_ObjectDraw how;
    how.world = &now;
    how.in_front = in_front;
    if (hands && !hands->empty()) {
      // One texture for each item, in the mesh's order. Hand parts are matched by the address of
      // the item; the others fall back on their material's first texture, or 0 without a material.
      skins.clear();
      for (const s_I3D_Item& item : obj.mesh->items) {
        const auto own = std::find_if(hands->begin(), hands->end(), [&](auto& h) { return h.item == &item; });
        skins.push_back(own != hands->end() ? own->tex : item.mat ? item.mat->tex[0] : 0);
      }
      how.tex = skins.data();
    }
    REN_DrawObjectAs(obj, nod, how);
  }

  const c_ISKE& iske;
  const std::vector<s_REN_HandPart>* hands;
  bool in_front;
  u32 level;
  c_Matrix whole, from_root;
  std::vector<I3D_TEX> skins;
};

void DrawCarried(const c_ISKE& iske, bool in_front) {
  const auto draw = [in_front](auto& self, const s_NOD* nod) -> void {
    if (nod->flags & NF_HIERARCHY_OFF) return;
    s_REN_ObjectDraw how;
    how.in_front = in_front;
    if (nod->obj && nod->obj->kind != I3D_OBJ_MEMBER && !(nod->flags & NF_NOT_RENDERED))
      REN_DrawObjectAs(*nod->obj, nod, how);
    for (const s_NOD* child : nod->children) self(self, child);
  };
  for (const s_SKE_Attached& a : iske.attached)
    if (a.nod) draw(draw, a.nod);
}

bool Posed(const s_Pair& p) { return p.nod && p.iske && p.iske->IsValid() && p.iske->skelet->bones; }

// A far character is one plain model that stands where the body stands.
void DrawReplacement(const c_ISKE& iske) {
  c_Matrix place;
  GAM_MAT_FromEulerPos(&place, iske.rot.x, iske.rot.y, iske.rot.z, iske.pos.x, iske.pos.y, iske.pos.z);
  c_Matrix from_root;
  GAM_MAT_Inverse(REN_WorldMatrix(iske.replace_nod), &from_root);
  const auto draw = [&](auto& self, const s_NOD* nod) -> void {
    if (nod->obj && nod->obj->kind != I3D_OBJ_MEMBER) {
      c_Matrix rest, now;
      REN_WorldMatrix(nod).Mul(from_root, &rest);
      rest.Mul(place, &now);
      s_REN_ObjectDraw how;
      how.world = &now;
      REN_DrawObjectAs(*nod->obj, nod, how);
    }
    for (const s_NOD* child : nod->children) self(self, child);
  };
  draw(draw, iske.replace_nod);
}

void DrawCharacter(const s_Character& c, bool in_front) {
  if (!Posed(c.body)) return;
  // The replacement stands for the whole character: head, hands and carried things are not drawn
  // with it.
  if (c.body.iske->replace_nod) return DrawReplacement(*c.body.iske);
  c_PartDrawer(c.body, &c.hands, in_front).Draw(c.body.nod, -1);
  // The head's model has a skeleton for its face; where it sits is the body's business.
  if (c.head.nod) c_PartDrawer({c.head.nod, c.body.iske}, nullptr, in_front).Draw(c.head.nod, SKE_HEAD);
  DrawCarried(*c.body.iske, in_front);
}

// The test is an upright cylinder around the centre of the bounds: a point 0.3 aside and 0.9 above
// leaves the character out, one 0.6 aside does not.
bool IsLeftOut(const c_ISKE& iske) {
  constexpr float ASIDE = 0.5f, ABOVE = 1;
  if (!left_out) return false;
  const c_Vector3 away = *left_out - iske.bound_centre;
  return std::hypot(away.x, away.y) < ASIDE && std::fabs(away.z) < ABOVE;
}

bool CharacterVisible(const s_Character& c) {
  if (!Posed(c.body) || IsLeftOut(*c.body.iske)) return false;
  if (!(c.body.iske->bound_radius > 0)) return true;
  const s_sphere around{c.body.iske->bound_centre, c.body.iske->bound_radius + 0.5f};
  return REN_sphere_visible(&around);
}

}  // namespace

void SKN_Clear() { bodies.clear(); }

void SKN_ForgetNode(const s_NOD* nod) {
  // Losing the body drops the entry; losing the head keeps a body without one.
  std::erase_if(bodies, [nod](const s_Character& c) { return c.body.nod == nod; });
  for (s_Character& c : bodies)
    if (c.head.nod == nod) c.head = {};
}

void SKN_LeaveOutWhoIsAt(const c_Vector3& point) { left_out = point; }

void SKN_DrawQueued() {
  for (const s_Character& c : bodies)
    if (CharacterVisible(c)) DrawCharacter(c, false);
  // The point counts for one drawing only and must be set again for the next.
  left_out.reset();
}

void BES_RenderNOD_iske(s_NOD* body, c_ISKE* body_iske, s_NOD* head, c_ISKE* head_iske, void* hands) {
  s_Character c{{body, body_iske}, {head, head_iske}, {}};
  // The parts are copied, so the caller's list may change before drawing. `hands` must point to an
  // s_REN_Hands, as the cast cannot check it.
  if (hands) c.hands = static_cast<const s_REN_Hands*>(hands)->part;
  bodies.push_back(std::move(c));
}

// Hands and the menus' previews stand before whatever the scene left in the picture.
void REN_Render_Nod_Iske(const s_REN_Iske* r, bool preview, bool hands) {
  if (!r || !I3D_driver) return;
  s_Character c{{r->body, r->body_iske}, {r->head, r->head_iske}, {}};
  if (r->hands) c.hands = r->hands->part;
  DrawCharacter(c, hands || preview);
}

// Physics set-ups, doors, glass and constraints of text models.
#include <algorithm>
#include <cfloat>
#include <cstring>

#include "base/box.h"
#include "engine/physics/bodies.h"
#include "engine/scene/model_reader.h"
#include "engine/scene/search.h"

constexpr size_t MOST_CORNERS = 1000;  // of a hull

bool c_ModelReader::NeedsBody() {
  if (Nod()->phs) return true;
  text_.Fail("this needs a \"phs\" line before it");
  return false;
}

void c_ModelReader::Body() {
  if (Nod()->phs) return text_.Fail("a node has one \"phs\" line");
  if (Nod()->flags & NF_LOD_MEMBER) return text_.Fail("levels of detail have no physics");
  auto* const phs = new s_BES_PHS_init;
  // Hung on the node before the words are read, so that it has an owner when one of them fails.
  Nod()->phs = phs;
  // The words may come in any order. "low 0.3" stores -0.3 in com.z, which is only an offset until
  // FinishBody adds it to the middle of the shapes.
  while (text_.More() && !text_.Failed()) {
    if (Has("mass"))
      phs->mass = text_.Number();
    else if (Has("low"))
      phs->com.z = -text_.Number();
    else if (Has("group"))
      phs->flags |= static_cast<u32>(text_.Whole(7));
    else if (Has("sync"))
      phs->flags |= PHS_SYNC;
    else if (Has("obstacle"))
      phs->ai_obstacle = true;
    else
      text_.Unexpected();
  }
  if (phs->mass < 0) text_.Fail("a mass can't be negative");
}

// Only notes the shape: a hull is made from the node's triangles, and these may still follow, so
// FinishBody does the work at the end of the node.
void c_ModelReader::Shape() {
  if (!NeedsBody()) return;
  s_ModelShape shape;
  if (Has("box")) {
    shape.size = text_.Vector();
    shape.centre = CentreIfGiven();
  } else if (Has("ball")) {
    shape.kind = s_ModelShape::BALL;
    shape.size.x = text_.Number();
    shape.centre = CentreIfGiven();
  } else if (Has("hull")) {
    shape.kind = s_ModelShape::HULL;
  } else {
    return text_.Fail("a shape is a box, a ball or a hull");
  }
  // The first shape line fixes the body's material to the surface in force there; a later mat line
  // no longer changes it.
  if (!Nod()->phs->mat) Nod()->phs->mat = Top().mesh.surface;
  Top().shapes.push_back(shape);
}

// Reads the fixed part, hinge or slide, then the optional words in any order. A hinged door takes
// a point, an axis and two angles in degrees; a sliding one takes an axis and a distance, and gets
// its hinge from AimLeaf.
void c_ModelReader::Door() {
  if (!NeedsBody()) return;
  if (Nod()->phs->door) return text_.Fail("a node is one door");
  auto* const door = new s_Tesmor_door;
  Nod()->phs->door = door;
  if (Has("hinge")) {
    door->hinge = text_.Vector();
    door->axis = text_.Vector();
    door->min = text_.Number() * DEGREE;
    door->max = text_.Number() * DEGREE;
  } else if (Has("slide")) {
    door->kind = DOOR_SLIDING;
    door->axis = text_.Vector();
    door->travel = text_.Number();
  } else {
    return text_.Fail("a door hinges or slides");
  }
  // Checked before Normalize, which needs a length; the form of the test also refuses NaN.
  if (!(door->axis.Length2() > 0)) return text_.Fail("the door's axis has no length");
  door->axis.Normalize();
  while (text_.More() && !text_.Failed()) {
    if (Has("friction")) {
      door->friction = text_.Number();
    } else if (Has("portal")) {
      door->portal = 1;
    } else if (Has("sound")) {
      const std::string_view name = text_.Word();
      // copy writes no closing zero, so the name has to be shorter than the array.
      if (name.size() >= sizeof door->sound) return text_.Fail("the sound's name is too long");
      name.copy(door->sound, name.size());
    } else {
      text_.Unexpected();
    }
  }
}

void c_ModelReader::Glass() {
  if (NeedsBody()) Nod()->phs->glass = text_.Word();
}

void c_ModelReader::Link() {
  // The numbers are places among the node's children, from 0. FinishFragments checks them, once
  // all children have been read.
  const u32 a = static_cast<u32>(text_.Whole(0xFFFF)), b = static_cast<u32>(text_.Whole(0xFFFF));
  Top().links.emplace_back(a, b);
}

void c_ModelReader::Held() { Top().held.push_back(static_cast<u32>(text_.Whole(0xFFFF))); }

static void AddFace(s_collision_design* design, std::initializer_list<u32> corners) {
  // A face is stored as its corner count followed by the corners: the first face of a first box is
  // 4 0 2 3 1.
  design->face.push_back(static_cast<u16>(corners.size()));
  for (u32 corner : corners) design->face.push_back(static_cast<u16>(corner));
  design->num_faces++;
}

static void AddBox(s_collision_design* design, c_Vector3 lo, c_Vector3 hi) {
  const u32 a = static_cast<u32>(design->vtx.size());
  for (int i = 0; i < 8; i++) design->vtx.push_back({BoxCorner(lo, hi, i), {}});
  AddFace(design, {a, a + 2, a + 3, a + 1});
  AddFace(design, {a + 4, a + 5, a + 7, a + 6});
  AddFace(design, {a, a + 1, a + 5, a + 4});
  AddFace(design, {a + 2, a + 6, a + 7, a + 3});
  AddFace(design, {a, a + 4, a + 6, a + 2});
  AddFace(design, {a + 1, a + 3, a + 7, a + 5});
}

// Corners that lie at one place become one.
static bool AddHull(s_collision_design* design, const std::vector<c_cface>& faces) {
  // Corners merge only within this hull; those of shapes before it stay apart.
  const size_t first = design->vtx.size();
  for (const c_cface& face : faces) {
    // Counts the corners of earlier shapes too. The limit keeps the search below short and the
    // numbers within 16 bits.
    if (design->vtx.size() > MOST_CORNERS) return false;
    u32 corner[3];
    for (int i = 0; i < 3; i++) {
      const auto same = std::find_if(design->vtx.begin() + static_cast<iptr>(first), design->vtx.end(),
                                     [&](const s_collision_design::Vtx& v) { return v.p == face.v[i]; });
      // When nothing matches, same is the end, and its distance is the very number the corner gets
      // when it is added next: 5 when 5 corners are there.
      corner[i] = static_cast<u32>(same - design->vtx.begin());
      if (same == design->vtx.end()) design->vtx.push_back({face.v[i], {}});
    }
    AddFace(design, {corner[0], corner[1], corner[2]});
  }
  design->convex_hull = true;
  return !faces.empty();
}

// The shapes lie in node space until here; a design is relative to the centre of mass, which may lie off their middle.
static c_Vector3 Centre(s_collision_design* design, c_Vector3 off_middle) {
  c_Vector3 lo(FLT_MAX, FLT_MAX, FLT_MAX), hi(-FLT_MAX, -FLT_MAX, -FLT_MAX);
  const auto add = [&](c_Vector3 p, float r) {
    for (int i = 0; i < 3; i++) {
      lo[i] = std::min(lo[i], p[i] - r);
      hi[i] = std::max(hi[i], p[i] + r);
    }
  };
  for (const auto& v : design->vtx) add(v.p, 0);
  for (const auto& s : design->sph) add(s.c, s.r);
  // A box from 0 to 2 in z with an offset of -0.3 has its centre at 0.7, and its corners then run
  // from -0.7 to 1.3.
  const c_Vector3 centre = (lo + hi) * 0.5f + off_middle;
  for (auto& v : design->vtx) v.p -= centre;
  for (auto& s : design->sph) s.c -= centre;
  return centre;
}

// Where the closed leaf lies, seen from its hinge.
static void AimLeaf(s_Tesmor_door* door, c_Vector3 centre) {
  if (door->kind == DOOR_SLIDING) {
    door->hinge = centre;
    door->leaf = door->axis;
  } else {
    door->leaf = centre - door->hinge;
  }
  // The leaf is a level direction. When nothing is left of it, as with a door that slides straight
  // up, x stands in.
  door->leaf.z = 0;
  if (!(door->leaf.Length2() > 0)) door->leaf = {1, 0, 0};
  door->leaf.Normalize();
}

// Runs after FinishMesh, whose mesh bounds and hit faces it uses. Without shape lines the body is
// the box around the mesh.
void c_ModelReader::FinishBody() {
  s_NOD* nod = Nod();
  s_BES_PHS_init* phs = nod->phs;
  if (!phs) return;
  if (!nod->mesh && Top().shapes.empty())
    return text_.Fail("the body of \"%s\" has neither geometry nor a shape", nod->dev_name);
  if (!phs->mat) phs->mat = Top().mesh.surface;
  auto* const design = new s_collision_design;
  phs->design = design;
  if (Top().shapes.empty()) AddBox(design, nod->mesh->min, nod->mesh->max);
  for (const s_ModelShape& shape : Top().shapes) {
    if (shape.kind == s_ModelShape::BOX) {
      AddBox(design, shape.centre - shape.size * 0.5f, shape.centre + shape.size * 0.5f);
    } else if (shape.kind == s_ModelShape::BALL) {
      design->sph.push_back({shape.centre, shape.size.x, {}});
    } else if (!nod->mesh || !AddHull(design, *nod->cfaces)) {
      return text_.Fail("the hull of \"%s\" needs triangles, with at most %u corners", nod->dev_name, MOST_CORNERS);
    }
  }
  // com goes in as an offset and comes out as a place in node space, which AimLeaf needs. The tree
  // is built after this, from corners that no longer move.
  phs->com = Centre(design, phs->com);
  // These faces stay in node space, unlike the corners above.
  if (nod->mesh) design->shoot = *nod->cfaces;
  COM_Tesmor_RebuildCollisionDesignTree(design);
  if (phs->door) AimLeaf(phs->door, phs->com);
}

void c_ModelReader::FinishFragments() {
  if (Top().links.empty() && Top().held.empty()) return;
  constexpr u32 MOST = 1000;  // who touches whom is a table of all pairs
  const u32 n = static_cast<u32>(Nod()->children.size());
  if (n > MOST) return text_.Fail("\"%s\" has more than %u fragments", Nod()->dev_name, MOST);
  s_BES_NodExtra& extra = Extra();
  extra.fragments = n;
  extra.touch.assign(size_t{n} * n, 0);
  extra.held.assign(n, 0);
  for (auto [a, b] : Top().links) {
    if (a >= n || b >= n) return text_.Fail("\"%s\" has only %u fragments", Nod()->dev_name, n);
    // Marked both ways: with n = 4, the pair 1 and 3 sets entries 7 and 13.
    extra.touch[a * n + b] = 1;
    extra.touch[b * n + a] = 1;
  }
  for (u32 i : Top().held) {
    if (i >= n) return text_.Fail("\"%s\" has only %u fragments", Nod()->dev_name, n);
    extra.held[i] = 1;
  }
}

static float NumberProp(const s_NOD* nod, const char* key) {
  float v = 0;
  const char* text = BES_NOD_GetProp(nod, key);
  if (text) FMT_ReadFloat(text, &v);
  return v;
}

// Called from FinishTree and not at the node's end, as a and b may name nodes that come later in
// the file.
void c_ModelReader::FinishConstraint(s_NOD* nod) {
  static constexpr const char* TYPES[] = {"ball", "hinge", "fixed"};
  auto* constraint = static_cast<s_BES_Constraint*>(nod->data);
  if (const char* type = BES_NOD_GetProp(nod, "type")) {
    while (constraint->type < 3 && strcmp(TYPES[constraint->type], type) != 0) constraint->type++;
    if (constraint->type == 3) return text_.Fail("there is no constraint \"%s\"", type);
  }
  const char* a = BES_NOD_GetProp(nod, "a");
  const char* b = BES_NOD_GetProp(nod, "b");
  constraint->a = BES_GetNod(root_, a);
  constraint->b = BES_GetNod(root_, b);
  // Only a is required; b may be left out, but if it is named it must exist.
  if (!constraint->a || (b && !constraint->b))
    return text_.Fail("\"%s\" joins nodes that are not there", nod->dev_name);
  constraint->axis = {0, 0, 1};
  constraint->min = NumberProp(nod, "min") * DEGREE;
  constraint->max = NumberProp(nod, "max") * DEGREE;
  constraint->friction = NumberProp(nod, "friction");
}

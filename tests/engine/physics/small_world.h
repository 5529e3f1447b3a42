// A level and bodies made by hand, without model files.
#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <vector>

#include "engine/physics/bodies.h"
#include "engine/physics/level_faces.h"
#include "engine/physics/materials.h"
#include "engine/physics/water.h"
#include "engine/scene/node.h"
#include "tests/temporary_game.h"

// Owns its nodes through unique pointers, so the raw pointers that root and the tests keep stay
// good while the list grows. Nodes with faces hang under root and enter the level through
// BuildLevel; a crate becomes a moving body through Insert, and Settle or single ticks then move
// it.
class c_SmallWorld : public c_TemporaryGame {
 public:
  std::vector<std::unique_ptr<s_NOD>> nodes;
  s_NOD root;

  void SetUp() override {
    COM_ColMat_InitFromIni();
    COL_Init();
    WAT_Init();
  }
  // Bodies and level are released first, while the nodes and designs they were made from still
  // exist. A design is reached through phs, so it goes before phs.
  void TearDown() override {
    COM_Tesmor_Release();
    COL_Release();
    WAT_Release();
    for (auto& n : nodes) {
      if (n->phs) {
        COM_Tesmor_DeleteColDesign(n->phs->design);
        delete n->phs->door;
        delete n->phs;
      }
      if (n->pos) n->pos->ReleaseChild(nullptr);
      if (n->kind == NK_CONSTRAINT) delete static_cast<s_BES_Constraint*>(n->data);
    }
  }

  s_NOD* Node(c_Vector3 at, c_Vector3 angles = {}) {
    nodes.push_back(std::make_unique<s_NOD>());
    s_NOD* n = nodes.back().get();
    n->kind = NK_COLLISION;
    n->pos = new c_POS;
    n->pos->Init(nullptr, 0);
    n->pos->SetPos(at);
    n->pos->SetRot(angles);
    n->cfaces = std::make_shared<std::vector<c_cface>>();
    n->parent = &root;
    root.children.push_back(n);
    return n;
  }

  static void Triangle(s_NOD* n, c_Vector3 a, c_Vector3 b, c_Vector3 c, const char* mat = "ST") {
    c_cface f;
    f.v[0] = a;
    f.v[1] = b;
    f.v[2] = c;
    // The first two letters are packed low byte first: "ST" gives 0x53 | 0x54 << 8 = 0x5453.
    f.mat = COM_COLMAT_GetFromName(u8(mat[0]) | u32(u8(mat[1])) << 8, 1);
    n->cfaces->push_back(f);
  }
  // A box of 12 triangles around the node's origin.
  static void Box(s_NOD* n, c_Vector3 half) {
    // Bits 0, 1 and 2 of i pick the signs of x, y and z: corner 5 is (+x, -y, +z).
    const auto v = [&](int i) {
      return c_Vector3(i & 1 ? half.x : -half.x, i & 2 ? half.y : -half.y, i & 4 ? half.z : -half.z);
    };
    // Corners run counterclockwise seen from outside, so the right-hand normals point away from
    // the box.
    constexpr int sides[6][4] = {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}};
    for (auto& s : sides) {
      Triangle(n, v(s[0]), v(s[1]), v(s[2]));
      Triangle(n, v(s[0]), v(s[2]), v(s[3]));
    }
  }
  // Level ground of many triangles at height 0.
  s_NOD* Ground(float size = 50, int cells = 25) {
    s_NOD* n = Node({});
    // With the defaults a cell is 2 * 50 / 25 = 4 wide, which makes 1250 triangles.
    const float step = 2 * size / float(cells);
    for (int i = 0; i < cells; i++)
      for (int j = 0; j < cells; j++) {
        const c_Vector3 a{-size + step * float(i), -size + step * float(j), 0},
            b = a + c_Vector3(step, 0, 0), c = a + c_Vector3(step, step, 0), d = a + c_Vector3(0, step, 0);
        Triangle(n, a, b, c);
        Triangle(n, a, c, d);
      }
    return n;
  }
  // Works from what hangs under root at this moment; a level node added later needs another call.
  void BuildLevel() {
    COL_BuildOCT_from_NOD_1(&root);
    COL_BuildOCT_from_NOD_2("data", COL_FILES_TRUSTED);
    COL_OCT_Fill_ColMats();
  }

  static void AddPart(s_collision_design* d, c_Vector3 middle, c_Vector3 half) {
    const u16 first = u16(d->vtx.size());
    for (int i = 0; i < 8; i++)
      d->vtx.push_back(
          {middle + c_Vector3(i & 1 ? half.x : -half.x, i & 2 ? half.y : -half.y, i & 4 ? half.z : -half.z), {}});
    // Three sides of the box, each a count of 4 followed by its corners. Counts stand at multiples
    // of 5 and are left alone below, while corners are moved past earlier parts: in a second part
    // 0, 1, 3, 2 become 8, 9, 11, 10.
    for (u16 corner : {4, 0, 1, 3, 2, 4, 4, 5, 7, 6, 4, 0, 1, 5, 4}) d->face.push_back(corner);
    for (size_t i = d->face.size() - 15; i < d->face.size(); i++)
      if (i % 5) d->face[i] = u16(d->face[i] + first);
  }
  s_NOD* Crate(c_Vector3 at, c_Vector3 half = {0.5f, 0.5f, 0.5f}, float mass = 40, c_Vector3 angles = {}) {
    s_NOD* n = Node(at, angles);
    n->kind = NK_OBJECT;
    n->phs = new s_BES_PHS_init;
    n->phs->mass = mass;
    auto* d = n->phs->design = new s_collision_design;
    AddPart(d, {}, half);
    Box(n, half);
    d->shoot = *n->cfaces;
    COM_Tesmor_RebuildCollisionDesignTree(d);
    return n;
  }
  static int Insert(s_NOD* n, u32 mode = TM_GRAVITY | TM_PUSHABLE, u32 group = 2, t_TesmorCb cb = nullptr,
                    u32 events = 0) {
    const s_Tesmor_insert in{n, n, group, events, cb, COM_Tesmor_GetFreeSoundID(), mode};
    return COM_Tesmor_Add(&in);
  }
  // EXPECT rather than ASSERT, which can't be used in a function that returns a value; after a
  // failed read the test goes on.
  static s_Tesmor_obj_state State(s_NOD* n) {
    s_Tesmor_obj_state s;
    EXPECT_TRUE(COM_Tesmor_GetState(n, &s));
    return s;
  }
  // Frames until nothing moves; the seconds that took.
  static float Settle(float most = 20) {
    // A result near the limit means that something was still moving.
    float time = 0;
    while (time < most && COM_Tesmor_GetNumSimulated()) {
      COM_Tesmor_DoTick(0.02f);
      time += 0.02f;
    }
    return time;
  }
};

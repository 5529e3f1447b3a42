// What the collision and physics layer costs on one core, beside its targets and, where that library is installed,
// beside the same questions asked of Bullet on the same faces.
#include <chrono>
#include <cstdio>
#include <functional>
#include <memory>

#include "engine/physics/bodies.h"
#include "engine/physics/character_move.h"
#include "engine/physics/level_faces.h"
#include "engine/physics/materials.h"
#include "engine/scene/node.h"

#ifdef COMPARE_BULLET
#include <BulletCollision/CollisionShapes/btTriangleShape.h>
#include <BulletCollision/NarrowPhaseCollision/btRaycastCallback.h>
#include <btBulletDynamicsCommon.h>
#endif

namespace {
constexpr u32 FACES = 250000, QUERIES = 100000;
constexpr float SIZE = 500;  // half the width of the level

// Everything random here draws from this one state. It starts at a fixed value, so level, queries
// and crates are the same in each run, but another draw or another order of calls changes all that
// follows.
u32 dice = 1;
float Random(float lo, float hi) {
  dice = dice * 1664525 + 1013904223;
  // The upper 24 bits, divided by 2 to the 24th, give a share from 0 to just below 1, and 24 bits
  // fit a float exactly. A value of 8388608 is half of it, the middle between lo and hi.
  return lo + (hi - lo) * float(dice >> 8) / 16777216;
}

// The best of five runs, in microseconds for each of `count` calls.
double Time(u32 count, const std::function<void()>& run) {
  double best = 1e9;
  for (int i = 0; i < 5; i++) {
    const auto start = std::chrono::steady_clock::now();
    run();
    best = std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  }
  return best * 1e6 / count;
}

// A time of 0 in `theirs` leaves out the Bullet column, and the hits are left out when both are 0.
// With ours at 2 us and theirs at 6 the line says 3.0 times.
void Print(const char* what, double ours, double target, double theirs, u32 hits, u32 their_hits) {
  printf("%-44s %9.3f us  target %8.1f  %s", what, ours, target, ours <= target ? "met   " : "MISSED");
  if (theirs > 0) printf("  Bullet %9.3f us  %5.1f times ours", theirs, theirs / ours);
  if (hits || their_hits) printf("  (hits %u, %u)", hits, their_hits);
  printf("\n");
}

// Owns the nodes until the program ends. The pointers that Node returns stay valid as the vector
// grows, since only the owners move and not the nodes.
std::vector<std::unique_ptr<s_NOD>> nodes;
s_NOD root;

s_NOD* Node(c_Vector3 at) {
  nodes.push_back(std::make_unique<s_NOD>());
  s_NOD* n = nodes.back().get();
  n->kind = NK_COLLISION;
  n->pos = new c_POS;
  n->pos->Init(nullptr, 0);
  n->pos->SetPos(at);
  n->cfaces = std::make_shared<std::vector<c_cface>>();
  return n;
}

void Add(s_NOD* n, c_Vector3 a, c_Vector3 b, c_Vector3 c) {
  c_cface f;
  f.v[0] = a;
  f.v[1] = b;
  f.v[2] = c;
  n->cfaces->push_back(f);
}

void AddBox(s_NOD* n, c_Vector3 c, c_Vector3 half) {
  // The bits of a corner's number choose its signs, bit 0 for x, bit 1 for y and bit 2 for z:
  // corner 5 lies at +x, -y, +z.
  const auto v = [&](int i) {
    return c + c_Vector3(i & 1 ? half.x : -half.x, i & 2 ? half.y : -half.y, i & 4 ? half.z : -half.z);
  };
  // Each side lists its corners counter-clockwise as seen from outside, so both of its triangles
  // face outwards. A box comes to 12 faces.
  constexpr int sides[6][4] = {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}};
  for (auto& s : sides) {
    Add(n, v(s[0]), v(s[1]), v(s[2]));
    Add(n, v(s[0]), v(s[2]), v(s[3]));
  }
}

// Also gives the ground height to the queries, crates and boxes, so that they start above the
// hills. The mesh has this exact height only at its grid points and is flat in between.
float Height(float x, float y) {
  return 8 * std::sin(x * 0.03f) * std::cos(y * 0.02f) + 2 * std::sin(x * 0.15f + y * 0.1f);
}

// Hills, and on them houses, walls, trunks and clutter.
void MakeLevel() {
  s_NOD* n = Node({});
  // 300 by 300 cells with two triangles each make 180,000 faces. Boxes of 12 faces fill up the
  // rest: 5,833 of them bring the total to 249,996, and one more would pass FACES.
  constexpr int cells = 300;
  const auto p = [](int i, int j) {
    const float x = -SIZE + 2 * SIZE * float(i) / cells, y = -SIZE + 2 * SIZE * float(j) / cells;
    return c_Vector3(x, y, Height(x, y));
  };
  for (int i = 0; i < cells; i++)
    for (int j = 0; j < cells; j++) {
      Add(n, p(i, j), p(i + 1, j), p(i + 1, j + 1));
      Add(n, p(i, j), p(i + 1, j + 1), p(i, j + 1));
    }
  while (n->cfaces->size() + 12 <= FACES) {
    const float x = Random(-SIZE, SIZE), y = Random(-SIZE, SIZE), grow = Random(0, 1);
    // Squaring `grow` makes small boxes the more common: at 0.5 half the width is 1.1 m, though it
    // can reach 4.1. The centre is then raised by half.z, so the bottom is at the height of the
    // ground under the middle.
    const c_Vector3 half{0.1f + 4 * grow * grow, 0.1f + 4 * grow * Random(0, 1), Random(0.3f, 3)};
    AddBox(n, {x, y, Height(x, y) + half.z}, half);
  }
  root.children.push_back(n);
}

// Makes a body of the given mass and enters it into the simulation. Its faces and corners lie
// around the origin, because the node carries the position. The caller takes it out again with
// COM_Tesmor_Del, or it would take part in later measurements.
s_NOD* Crate(c_Vector3 at, c_Vector3 half, float mass) {
  s_NOD* n = Node(at);
  n->phs = new s_BES_PHS_init;
  n->phs->mass = mass;
  auto* d = n->phs->design = new s_collision_design;
  for (int i = 0; i < 8; i++)
    d->vtx.push_back({{i & 1 ? half.x : -half.x, i & 2 ? half.y : -half.y, i & 4 ? half.z : -half.z}, {}});
  AddBox(n, {}, half);
  d->shoot = *n->cfaces;
  // The tree is built from the design, so the corners and faces have to be in it by now, and the
  // tree has to be there before the body is added.
  COM_Tesmor_RebuildCollisionDesignTree(d);
  const s_Tesmor_insert in{n, n, 2, 0, nullptr, 1, TM_GRAVITY | TM_PUSHABLE};
  COM_Tesmor_Add(&in);
  return n;
}

struct s_Query {
  // `seg` is the way from the start and not the end point, so the end is start + seg.
  c_Vector3 start, seg;
  float radius;
};
std::vector<s_Query> queries;

void MakeQueries() {
  for (u32 i = 0; i < QUERIES; i++) {
    // Lines, Spheres and Characters all start from this list, 0.3 to 3 m above the ground, and
    // Bullet gets the same ones, so the hit counts can be compared. The slope is at most a tenth
    // of the length.
    const float x = Random(-SIZE, SIZE), y = Random(-SIZE, SIZE), length = Random(2, 200), angle = Random(0, TWO_PI);
    queries.push_back({{x, y, Height(x, y) + Random(0.3f, 3)},
                       {std::cos(angle) * length, std::sin(angle) * length, Random(-0.1f, 0.1f) * length},
                       Random(0.2f, 0.5f)});
  }
}

#ifdef COMPARE_BULLET
btVector3 V(c_Vector3 v) { return {v.x, v.y, v.z}; }

struct s_Bullet {
  btTriangleMesh mesh;
  std::unique_ptr<btBvhTriangleMeshShape> level;
  btDefaultCollisionConfiguration config;
  btCollisionDispatcher dispatcher{&config};
  btDbvtBroadphase broadphase;
  btSequentialImpulseConstraintSolver solver;
  // The world keeps pointers to the four members before it, so they must be declared first, to be
  // built before it and destroyed after it.
  btDiscreteDynamicsWorld world{&dispatcher, &broadphase, &solver, &config};
  btBoxShape box{btVector3(0.5f, 0.5f, 0.5f)};
  std::vector<std::unique_ptr<btRigidBody>> bodies;

  ~s_Bullet() {
    // The bodies are declared last and so destroyed first, while the world still exists. They have
    // to leave it before that, or it would keep pointers to freed bodies.
    for (auto& b : bodies) world.removeRigidBody(b.get());
  }
  btRigidBody* Add(c_Vector3 at, float mass, btCollisionShape* shape) {
    btVector3 inertia(0, 0, 0);
    // To Bullet a mass of 0 means a body that never moves, and it needs no inertia. Boxes adds the
    // level that way.
    if (mass > 0) shape->calculateLocalInertia(mass, inertia);
    bodies.push_back(std::make_unique<btRigidBody>(mass, nullptr, shape, inertia));
    bodies.back()->setWorldTransform(btTransform(btQuaternion::getIdentity(), V(at)));
    world.addRigidBody(bodies.back().get());
    return bodies.back().get();
  }
};
std::unique_ptr<s_Bullet> bullet;

struct s_NearestFace : btTriangleRaycastCallback {
  using btTriangleRaycastCallback::btTriangleRaycastCallback;
  // The value returned becomes the new end of the ray, so from then on only nearer faces are
  // reported. It starts at 1, so a fraction below 1 afterwards means a hit.
  btScalar reportHit(const btVector3&, btScalar t, int, int) override { return t; }
};

// Distance from a point to a triangle, squared: what a sphere query needs for each face that Bullet hands over.
struct s_FaceInSphere : btTriangleCallback {
  btVector3 c;
  btScalar r2;
  bool found = false;
  void processTriangle(btVector3* t, int, int) override {
    const btVector3 ab = t[1] - t[0], ac = t[2] - t[0], ap = c - t[0];
    const btScalar d1 = ab.dot(ap), d2 = ac.dot(ap), e11 = ab.dot(ab), e12 = ab.dot(ac), e22 = ac.dot(ac);
    // u / area and v / area are the shares of ab and ac at the point of the plane nearest to c.
    // That point is in the triangle if neither is negative and their sum is at most 1, tested here
    // without dividing, as a triangle without area gives 0. For the corners (0, 0, 0), (1, 0, 0),
    // (0, 1, 0) and c = (0.25, 0.25, 2), area is 1, both shares are 0.25 and dist2 is 4.
    const btScalar area = e11 * e22 - e12 * e12, u = e22 * d1 - e12 * d2, v = e11 * d2 - e12 * d1;
    btScalar dist2;
    if (u >= 0 && v >= 0 && u + v <= area && area > 0) {
      dist2 = (ap - ab * (u / area) - ac * (v / area)).length2();
    } else {
      const auto edge = [&](const btVector3& a, const btVector3& e) {
        // Clamping the share to 0 to 1 keeps the nearest point on the edge, so beyond an end the
        // distance is that to the corner.
        const btScalar k = btMin(btMax((c - a).dot(e) / e.length2(), btScalar(0)), btScalar(1));
        return (c - a - e * k).length2();
      };
      dist2 = btMin(edge(t[0], ab), btMin(edge(t[0], ac), edge(t[1], ac - ab)));
    }
    found = found || dist2 <= r2;
  }
};
#endif

// Has to run before the other measurements: it builds the tree that all queries search and, for
// Bullet, the world and the shape that they use. Both sides get the same faces.
void Level() {
  COL_BuildOCT_from_NOD_1(&root);
  const double ours = Time(1, [] {
    COL_BuildOCT_from_NOD_1(&root);
    COL_BuildOCT_from_NOD_2("data", COL_FILES_TRUSTED);
  });
  double theirs = 0;
#ifdef COMPARE_BULLET
  bullet = std::make_unique<s_Bullet>();
  for (const auto& f : *root.children[0]->cfaces) bullet->mesh.addTriangle(V(f.v[0]), V(f.v[1]), V(f.v[2]));
  // Only the building of the shape with its tree is timed, not the copying of the faces. The shape
  // of the last run stays for the later measurements.
  theirs = Time(1, [] { bullet->level = std::make_unique<btBvhTriangleMeshShape>(&bullet->mesh, true); });
#endif
  Print("level build, 250000 faces", ours, 500000, theirs, 0, 0);
}

void Lines() {
  u32 hits = 0, their_hits = 0;
  double theirs = 0;
  const double nearest = Time(QUERIES, [&] {
    // Time calls this five times, so the count begins anew each time and ends as that of a single
    // run.
    hits = 0;
    float t;
    const c_cface* face;
    for (const auto& q : queries) hits += u32(COL_GetLineFirstCollision(&q.start, &q.seg, &t, &face));
  });
#ifdef COMPARE_BULLET
  theirs = Time(QUERIES, [&] {
    their_hits = 0;
    for (const auto& q : queries) {
      s_NearestFace ray(V(q.start), V(q.start + q.seg));
      bullet->level->performRaycast(&ray, ray.m_from, ray.m_to);
      their_hits += ray.m_hitFraction < 1;
    }
  });
#endif
  Print("line of 2 to 200 m, nearest face", nearest, 2, theirs, hits, their_hits);
  const double sight = Time(QUERIES, [&] {
    hits = 0;
    for (const auto& q : queries) hits += u32(COL_GetLineCollision(&q.start, &q.seg, nullptr, nullptr, nullptr));
  });
  // Bullet isn't asked a second question here: its column repeats the time and hits of the nearest
  // face.
  Print("the same, only whether it is free", sight, 2, theirs, hits, their_hits);
}

void Spheres() {
  u32 hits = 0, their_hits = 0;
  double theirs = 0;
  double ours = Time(QUERIES, [&] {
    hits = 0;
    for (const auto& q : queries) {
      const s_sphere s{q.start, q.radius};
      hits += u32(COM_COL_SphereCollide(&s));
    }
  });
#ifdef COMPARE_BULLET
  theirs = Time(QUERIES, [&] {
    their_hits = 0;
    for (const auto& q : queries) {
      s_FaceInSphere s;
      s.c = V(q.start);
      s.r2 = q.radius * q.radius;
      const btVector3 r(q.radius, q.radius, q.radius);
      // Bullet hands over the faces near the box around the sphere. Whether one really touches the
      // sphere is decided in processTriangle, so that work is part of the time.
      bullet->level->processAllTriangles(&s, s.c - r, s.c + r);
      their_hits += s.found;
    }
  });
#endif
  Print("sphere", ours, 2, theirs, hits, their_hits);

  constexpr u32 SWEEPS = QUERIES / 10;
  ours = Time(SWEEPS, [&] {
    hits = 0;
    for (u32 i = 0; i < SWEEPS; i++) {
      const s_sphere s{queries[i].start, queries[i].radius};
      // A twentieth of the line: 2 to 200 m become 0.1 to 10 m.
      const c_Vector3 move = queries[i].seg * 0.05f;
      hits += u32(COL_MoveSphereCollide(&s, &move));
    }
  });
#ifdef COMPARE_BULLET
  btCollisionObject object;
  object.setCollisionShape(bullet->level.get());
  theirs = Time(SWEEPS, [&] {
    their_hits = 0;
    for (u32 i = 0; i < SWEEPS; i++) {
      btSphereShape ball(queries[i].radius);
      const btVector3 from = V(queries[i].start), to = V(queries[i].start + queries[i].seg * 0.05f);
      btCollisionWorld::ClosestConvexResultCallback result(from, to);
      const btTransform a(btQuaternion::getIdentity(), from), b(btQuaternion::getIdentity(), to);
      // Sweeps against this one object without a world, so no broadphase adds to the time.
      btCollisionWorld::objectQuerySingle(&ball, a, b, &object, object.getCollisionShape(), btTransform::getIdentity(),
                                          result, 0);
      their_hits += result.hasHit();
    }
  });
#endif
  Print("sphere moving 0.1 to 10 m", ours, 3, theirs, hits, their_hits);
}

void Characters() {
  constexpr u32 WALKERS = 64, FRAMES = 300;
  // Stacked from the feet up: the lowest sphere touches height 0 and the highest ends at 1.8 m.
  s_sphere spheres[3] = {{{0, 0, 0.33f}, 0.33f}, {{0, 0, 0.93f}, 0.32f}, {{0, 0, 1.5f}, 0.3f}};
  const double ours = Time(WALKERS * FRAMES, [&] {
    for (u32 w = 0; w < WALKERS; w++) {
      s_COL_obj body{3, spheres, queries[w].start, {}, 0};
      for (u32 f = 0; f < FRAMES; f++) {
        // The integer division holds a heading for 60 frames and then turns it by one radian, so
        // each walker takes five headings in 300 frames. The steady -2 in z pushes him down onto
        // the ground as he walks.
        const float angle = float(w + f / 60);
        body.dir = {4 * std::cos(angle), 4 * std::sin(angle), -2};
        s_COL_past_info info;
        COL_OBJ_DoTick(&body, 0.016f, nullptr, &info, 0);
      }
    }
  });
  Print("character of three spheres, one frame", ours, 15, 0, 0, 0);
}

void Shots() {
  constexpr u32 BODIES = 3000, SHOTS = 20000;
  std::vector<s_NOD*> crates;
  for (u32 i = 0; i < BODIES; i++) {
    const float x = Random(-200, 200), y = Random(-200, 200);
    crates.push_back(Crate({x, y, Height(x, y) + 0.5f}, {0.5f, 0.5f, 0.5f}, 40));
    COM_Tesmor_GoSleep(crates.back());
  }
  std::vector<s_Query> lines;
  for (u32 i = 0; i < SHOTS; i++) {
    const float x = Random(-150, 150), y = Random(-150, 150), angle = Random(0, TWO_PI);
    lines.push_back({{x, y, Height(x, y) + 1}, {100 * std::cos(angle), 100 * std::sin(angle), Random(-5, 5)}, 0});
  }
  u32 hits = 0, their_hits = 0;
  double theirs = 0;
  const double ours = Time(SHOTS, [&] {
    hits = 0;
    for (const auto& q : lines) hits += COM_Tesmor_Fire(&q.start, &q.seg, nullptr, nullptr, FIRE_OTHERS | FIRE_SYNC);
  });
  // Each run makes 100 rounds and Time divides by 100, so this is the cost of one round in which
  // all 3,000 crates sleep.
  const double asleep = Time(100, [] {
    for (int i = 0; i < 100; i++) COM_Tesmor_DoTick(TESMOR_ROUND);
  });
#ifdef COMPARE_BULLET
  for (s_NOD* n : crates) {
    c_Vector3 at;
    bullet->Add(*n->pos->GetWorldPos(&at), 40, &bullet->box);
  }
  theirs = Time(SHOTS, [&] {
    their_hits = 0;
    for (const auto& q : lines) {
      // Collects every body along the ray, so one shot can add several hits. The world holds only
      // the crates here, as the level isn't added until Boxes.
      btCollisionWorld::AllHitsRayResultCallback all(V(q.start), V(q.start + q.seg));
      bullet->world.rayTest(all.m_rayFromWorld, all.m_rayToWorld, all);
      their_hits += u32(all.m_hitFractions.size());
    }
  });
  // Boxes uses the same world and must find it empty. The bodies leave the world before clear
  // destroys them.
  for (auto& b : bullet->bodies) bullet->world.removeRigidBody(b.get());
  bullet->bodies.clear();
#endif
  Print("shot over 100 m among 3000 bodies", ours, 5, theirs, hits, their_hits);
  Print("round, 3000 bodies asleep", asleep, 10, 0, 0, 0);
  for (s_NOD* n : crates) COM_Tesmor_Del(n);
}

void Boxes() {
  constexpr int BOXES = 50, ROUNDS = 50;
  double ours = 1e9, theirs = 0;
  // Five towers that tumble against each other, so that none of them sleeps during the measurement.
  const auto place = [](int i) {
    // Five places along x, two along y and a new layer after every ten boxes, with small gaps
    // between boxes 1 m wide. Box 27 is at x 2.1 and y 1.1, in the third layer, 2.4 m above the
    // first.
    const float x = float(i % 5) * 1.05f, y = float(i / 5 % 2) * 1.1f;
    return c_Vector3(x, y, Height(2, 0) + 3 + float(i / 10) * 1.2f);
  };
  for (int run = 0; run < 3; run++) {
    std::vector<s_NOD*> crates;
    for (int i = 0; i < BOXES; i++) crates.push_back(Crate(place(i), {0.5f, 0.5f, 0.5f}, 40));
    for (s_NOD* n : crates) COM_Tesmor_EnableSleeping(n, 0);
    // Twenty rounds without the clock give the boxes time to fall, so that the measured rounds
    // have contacts to solve.
    for (int i = 0; i < 20; i++) COM_Tesmor_DoTick(TESMOR_ROUND);
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < ROUNDS; i++) COM_Tesmor_DoTick(TESMOR_ROUND);
    ours =
        std::min(ours, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count() * 1e6 / ROUNDS);
    for (s_NOD* n : crates) COM_Tesmor_Del(n);
  }
#ifdef COMPARE_BULLET
  bullet->world.setGravity(btVector3(0, 0, -9.81f));
  bullet->Add({}, 0, bullet->level.get());
  // Bullet's boxes are kept awake as ours are by EnableSleeping above, or sleeping ones would make
  // its rounds cheaper.
  for (int i = 0; i < BOXES; i++) bullet->Add(place(i), 40, &bullet->box)->setActivationState(DISABLE_DEACTIVATION);
  // Advances 0.04 s in steps of 0.01, at most four to a call.
  for (int i = 0; i < 20; i++) bullet->world.stepSimulation(0.04f, 4, 0.01f);
  const auto start = std::chrono::steady_clock::now();
  for (int i = 0; i < ROUNDS; i++) bullet->world.stepSimulation(0.04f, 4, 0.01f);
  theirs = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count() * 1e6 / ROUNDS;
#endif
  Print("round of 0.04 s with 50 awake boxes", ours, 1000, theirs, 0, 0);
}
}  // namespace

int main() {
  COM_ColMat_InitFromIni();
  MakeLevel();
  MakeQueries();
  Level();
  // Comes after Level, so the tree of the level is there before any body is added.
  COM_Tesmor_Init(nullptr, nullptr);
  Lines();
  Spheres();
  Characters();
  Shots();
  Boxes();
}

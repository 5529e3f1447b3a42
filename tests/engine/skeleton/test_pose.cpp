/*
 * Checks how a skeleton gets its pose. A test fills the list of phases with Add, Set works out the
 * world matrices from the list and the skeleton's own place, and Bone reads a joint; before the
 * first Set there is nothing to read. The list lasts from one Set to the next, so phase_count goes
 * back to 0 for a new start. Later tests turn to the files behind the pose and to lines that hit
 * the posed body.
 */
#include <gtest/gtest.h>

#include "engine/skeleton/animation_file.h"
#include "engine/skeleton/hit_volumes.h"
#include "engine/skeleton/pose.h"
#include "tests/temporary_game.h"

namespace {

void ExpectNear(const c_Vector3& a, const c_Vector3& b, float tolerance = 0.002f) {
  EXPECT_LT(a.Dist(b), tolerance) << a.x << " " << a.y << " " << a.z << " instead of " << b.x << " " << b.y << " "
                                  << b.z;
}

class Pose : public c_TemporaryGame {
 protected:
  Pose() {
    // model has its initializer at the member, so it is there before this body runs and its
    // skeleton can be copied.
    iske = ISKE_Create();
    iske->skelet = SKE_DuplicateSkeleton(model->skelet);
    ISKE_Init(iske, "head");
  }
  ~Pose() override {
    for (c_ske_stream* stream : streams) ISKE_ReleaseAnimData(stream);
    ISKE_Release(iske);
    ISKE_Release(model);
    SKE_Release();
  }
  // Remembers the stream for the destructor, which releases it. What a test loads with
  // SKE_LoadAnimData itself it has to release or put into streams.
  c_ske_stream* Load(const char* name, const std::string& text) {
    Put(Data(name), "stg 1\n" + text);
    streams.push_back(SKE_LoadAnimData(name));
    return streams.back();
  }
  // A null stream stands for the pose at rest. factor is how far the entry covers what came before
  // it in the list; pos and rot count where place asks for them.
  void Add(c_ske_stream* stream, float time = 0, float factor = 1, u32 place = 0, c_Vector3 pos = {},
           c_Vector3 rot = {}) {
    iske->phase[iske->phase_count++] = {place, stream, time, factor, pos, rot};
  }
  c_Vector3 Bone(u32 bone) {
    c_Vector3 at;
    EXPECT_TRUE(SKE_GetBoneEndLoc(iske->skelet, bone, &at));
    return at;
  }
  void Set() { ISKE_Skelet_Set(iske); }

  c_ISKE* model = PLT_SKE_LoadForModel("none.ske");
  c_ISKE* iske;
  std::vector<c_ske_stream*> streams;
};

TEST_F(Pose, StandsWhereItIsPutAndLooksAlongItsHeading) {
  c_Vector3 at;
  EXPECT_FALSE(SKE_GetBoneEndLoc(iske->skelet, SKE_HEAD, &at)) << "not posed yet";
  iske->pos = {10, 20, 5};
  iske->rot = {0, 0, 90 * DEGREE};  // looks to +x, so its right hand is at -y
  Set();
  // At rest the head is at (0, 0.02, 1.6) and the right hand at (0.23, 0.03, 0.87). Turned to +x,
  // the 0.02 forward goes into x and the 0.23 to the right into -y.
  ExpectNear(Bone(SKE_HEAD), {10.02f, 20, 6.6f});
  ExpectNear(Bone(SKE_R_HAND), {10.03f, 20 - 0.23f, 5.87f});
  const c_Matrix& head = iske->skelet->world[SKE_HEAD];
  ExpectNear(GAM_MAT_TransformVector({0, -1, 0}, head), {1, 0, 0});
  ExpectNear(GAM_MAT_TransformVector({0, 0, 1}, head), {0, 0, 1});
  EXPECT_FALSE(SKE_GetBoneEndLoc(iske->skelet, 49, &at));

  // The bone's own angle adds to the heading: 90 + 30 = 120 degrees. head is a reference into the
  // matrices, which the next Set fills again in place.
  iske->bone_angles[SKE_HEAD] = {0, 0, 30 * DEGREE};
  Set();
  ExpectNear(GAM_MAT_TransformVector({0, -1, 0}, head), {std::sin(120 * DEGREE), std::cos(120 * DEGREE), 0});
}

TEST_F(Pose, KnownPosesRestOnTheGround) {
  const struct {
    const char* keys;
    float low, high, head;  // lowest joint between, height of the head about
  } cases[] = {
      {"root 0 0 .96 0", 0.0f, 0.05f, 1.6f},
      {"root 0 0 .48 .10\nbone Spine 0 15\nbone Head 0 -15\nbone LThigh 0 -85\nbone RThigh 0 -85\nbone LCalf 0 120\n"
       "bone RCalf 0 120\nbone LFoot 0 -35\nbone RFoot 0 -35",
       -0.05f, 0.12f, 1.1f},
      {"root 0 0 .17 .30\nbone Pelvis 0 85\nbone Spine1 0 -15\nbone Head 0 -50\nbone LUpperArm 0 -145\n"
       "bone RUpperArm 0 -145\nbone LFoot 0 60\nbone RFoot 0 60",
       -0.05f, 0.15f, 0.35f},
      {"root 0 0 .12 0\nbone Pelvis 0 -90", 0.0f, 0.15f, 0.15f},
  };
  for (size_t i = 0; i < std::size(cases); i++) {
    iske->phase_count = 0;
    Add(Load(("pose" + std::to_string(i) + ".stg").c_str(), cases[i].keys));
    Set();
    float low = 9;
    for (u32 b = 0; b < SKE_HUMAN_BONES; b++) low = std::min(low, Bone(b).z);
    EXPECT_GT(low, cases[i].low - 0.001f) << cases[i].keys;
    EXPECT_LT(low, cases[i].high) << cases[i].keys;
    EXPECT_NEAR(Bone(SKE_HEAD).z, cases[i].head, 0.12f) << cases[i].keys;
  }
}

TEST_F(Pose, BlendsTheListInOrder) {
  c_ske_stream* bent = Load("bent.stg", "bone LThigh 0 -90\nbone LUpperArm 0 -90");
  c_ske_stream* arms = Load("arms.stg", "only LUpperArm\nbone LUpperArm 0 -90\nbone LThigh 0 -90");
  Add(bent);
  Add(nullptr, 0, 0.5f);  // half way back to rest
  Set();
  // The thigh goes from 0.92 down to the knee at 0.5. bent lifts it by 90 degrees and the half of
  // the rest pose brings it back to 45, so the knee is at 0.92 - 0.42 * 0.707 = 0.62.
  const float half = 0.42f * std::sqrt(0.5f);  // length of the thigh, at 45 degrees
  EXPECT_NEAR(Bone(SKE_L_CALF).z, 0.92f - half, 0.01f);
  Add(nullptr, 0, 1);  // covers what is before it
  Set();
  ExpectNear(Bone(SKE_L_CALF), {-0.1f, 0.01f, 0.5f});
  Add(arms, 0, 1);  // moves nothing but the arm
  Set();
  ExpectNear(Bone(SKE_L_CALF), {-0.1f, 0.01f, 0.5f});
  EXPECT_GT(Bone(SKE_L_FOREARM).y, 0.25f);
  iske->phase_count = 5000;  // a list that was overfilled is read as far as it goes
  Set();
}

TEST_F(Pose, PlacedMovesAreEnteredAndLeftSmoothly) {
  iske->pos = {1, 0, 0};
  iske->rot = {0, 0, 350 * DEGREE};
  Add(nullptr);
  // The headings 350 and 10 meet at 0 and not at 180, and the place goes half way from 1 to 3. In
  // the second list the entry without a place leads back to the skeleton's own: 3 - 0.75 * 2 =
  // 1.5.
  Add(nullptr, 0, 0.5f, ISKE_TAKE_POS | ISKE_TAKE_ROT, {3, 0, 0}, {0, 0, 10 * DEGREE});
  Set();
  ExpectNear(Bone(SKE_PELVIS), {2, 0, 0.96f});
  ExpectNear(GAM_MAT_TransformVector({0, -1, 0}, iske->skelet->world[0]), {0, 1, 0});  // the short way round
  iske->phase_count = 0;
  Add(nullptr, 0, 1, ISKE_TAKE_POS, {3, 0, 0});
  Add(nullptr, 0, 0.75f);
  Set();
  ExpectNear(Bone(SKE_PELVIS), {1.5f, 0, 0.96f});
}

TEST_F(Pose, CrawlingBodyFollowsItsSpheres) {
  iske->body_spheres = 3;  // crawls to +x, up a slope of 45 degrees
  // body[1] is the front and body[2] the rear, so their line gives the direction. At rest the
  // pelvis is 0.96 above the ground; the middle sphere's centre is already 0.33 above it, which
  // leaves 0.63 along the normal.
  const c_Vector3 along(std::sqrt(0.5f), 0, std::sqrt(0.5f)), normal(-along.z, 0, along.x);
  iske->body[0] = {{5, 5, 5}, 0.33f};
  iske->body[1] = {c_Vector3(5, 5, 5) + along * 0.66f, 0.33f};
  iske->body[2] = {c_Vector3(5, 5, 5) - along * 0.66f, 0.33f};
  iske->ground = normal;
  Set();
  ExpectNear(Bone(SKE_PELVIS), c_Vector3(5, 5, 5) + normal * (0.96f - 0.33f));
  ExpectNear(GAM_MAT_TransformVector({0, -1, 0}, iske->skelet->world[0]), along);
}

TEST_F(Pose, CyclesRunIntoTheirFirstFrame) {
  c_ske_stream* walk = Load("walk.stg", "fps 10\nframes 11\nroot 0 0 .96 0\nroot 10 1 .96 0");
  // Frame 10 is at 1 second, and one more frame of 0.1 leads back to the first: 1.05 is half way
  // from 1 to 0. The 1.2 is past that and gives the last frame, not another round; a negative time
  // and NAN give the first.
  const struct {
    float time, x;
  } cases[] = {{-1, 0}, {0, 0}, {0.55f, 0.55f}, {1.0f, 1}, {1.05f, 0.5f}, {1.2f, 1}, {NAN, 0}};
  for (const auto& c : cases) {
    iske->phase_count = 0;
    Add(walk, c.time);
    Set();
    EXPECT_NEAR(Bone(SKE_PELVIS).x, c.x, 0.001f) << c.time;
  }
}

TEST_F(Pose, LoadsShareKeysButNotTheirSpeed) {
  c_ske_stream* a = Load("g/run.stg", "fps 20\nframes 21\nroot 0 0 .96 0\nroot 20 0 .96 -2\nbone 31 3 10 0 0");
  c_ske_stream* b = SKE_LoadAnimData("G/Run.stg", this);
  ASSERT_TRUE(a && b);
  EXPECT_TRUE(a != b && a->data->root == b->data->root && b->events == this);
  // Both loads point to the same keys, but each has its own frame rate: 20 steps at 40 a second
  // take 0.5 seconds, at 20 still 1. With a rate of 0, or with no stream, the duration is 0.1.
  a->data->frame_rate *= 2;
  EXPECT_FLOAT_EQ(a->GetDuration(), 0.5f);
  EXPECT_FLOAT_EQ(b->GetDuration(), 1.0f);
  EXPECT_FLOAT_EQ(PLT_SKE_RootKey(b, 1).z, -2);
  a->data->frame_rate = 0;
  EXPECT_FLOAT_EQ(a->GetDuration(), 0.1f);
  EXPECT_FLOAT_EQ(PLT_SKE_Duration(nullptr), 0.1f);
  EXPECT_EQ(PLT_SKE_RootKey(nullptr, 1).z, 0);
  ISKE_ReleaseAnimData(b);
  ISKE_ReleaseAnimData(nullptr);
  EXPECT_EQ(SKE_LoadAnimData("missing.stg"), nullptr);
}

TEST_F(Pose, BrokenAnimationsAreRefused) {
  // Each text has one mistake, such as a frame below 0, a missing number or a name that is no
  // bone. A bone takes one angle or three, so two are refused.
  const char* cases[] = {
      "frames 0",       "frames 99999999", "fps 0",  "fps -5",          "fps nan",   "bone Tail 0 1",    "bone 50 0 1",
      "bone Head -1 1", "root 0 1 2",      "jump 1", "bone Head 0 1 2", "only Wing", "bone Head 0 x 0 0"};
  for (const char* text : cases) {
    Put(Data("bad.stg"), std::string("stg 1\n") + text);
    EXPECT_EQ(SKE_LoadAnimData("bad.stg"), nullptr) << text;
  }
  Put(Data("bad.stg"), "stg 2\n");
  EXPECT_EQ(SKE_LoadAnimData("bad.stg"), nullptr);
}

TEST_F(Pose, SkeletonFilesChangeTheHuman) {
  Put(Data("tall.ske"), "ske 1\nhuman\nscale 1.5\nbone Head Neck1 0 .02 1.7 ; longer neck\nbone Horn Head 0 0 2\n");
  c_ISKE* tall = PLT_SKE_LoadForModel("tall.ske");
  ISKE_Skelet_Set(tall);
  // The scale is kept apart: the matrix has the 1.7 of the file and not 1.5 times that. The
  // human's bones end at 48, so the first added one is 49.
  EXPECT_FLOAT_EQ(tall->skelet->scale, 1.5f);
  EXPECT_NEAR(tall->skelet->world[SKE_HEAD].m[3][2], 1.7f, 0.001f);
  EXPECT_EQ(PLT_SKE_FindBone(tall->skelet, "horn"), 49);
  ISKE_Release(tall);
  Put(Data("ring.ske"), "ske 1\nhuman\nbone Spine Head 0 0 1\n");  // its own descendant as parent
  c_ISKE* ring = PLT_SKE_LoadForModel("ring.ske");
  EXPECT_EQ(ring->skelet->bone_count, SKE_HUMAN_BONES);
  ISKE_Release(ring);
}

TEST_F(Pose, LinesHitPartsOnceNearestFirst) {
  COM_MSHDEF_LoadHitSpheres(iske, "none.hsp");
  iske->pos = {0, 10, 0};
  s_ISKE_LineQuery query;
  c_Vector3 start, seg;
  query.start = &start;
  query.seg = &seg;
  EXPECT_FALSE(ISKE_COL_LineCollideThru(iske, &query)) << "not posed yet";
  Set();
  // first is the share of seg that is covered at the nearest hit: 0.4955 * 20 = 9.91 is the near
  // side of a head at y = 10.02. -1 leaves it unchecked. query points to start and seg, so
  // changing these two is enough for the next case.
  const struct {
    c_Vector3 start, seg;
    float tolerance;
    std::vector<int> parts;
    float first;
  } cases[] = {
      {{0, 0, 1.7f}, {0, 20, 0}, 0, {ISKE_HEAD}, 0.4955f},
      {{0, 0, 1.2f}, {0, 20, 0}, 0, {ISKE_BODY}, 0.4915f},
      {{0, 0, 1.2f}, {0, 9, 0}, 0, {}, 0},                         // too short
      {{0.5f, 0, 1.2f}, {0, 20, 0}, 0, {}, 0},                     // past the arm
      {{0.5f, 0, 1.2f}, {0, 20, 0}, 0.25f, {ISKE_RIGHT_ARM}, -1},  // but near it
      {{5, 10, 1.2f}, {-10, 0, 0}, 0, {ISKE_RIGHT_ARM, ISKE_BODY, ISKE_LEFT_ARM}, -1},
      {{0, 10, 1.2f}, {0, 5, 0}, 0, {ISKE_BODY}, 0},               // starts inside
      {{0, 10, 1.2f}, {0, 0, 0}, 0, {ISKE_BODY}, 0},               // a point
      {{0, 10, 9}, {0, 0, -9.5f}, 0, {ISKE_HEAD, ISKE_BODY}, -1},  // from above, along the spine
  };
  for (const auto& c : cases) {
    start = c.start;
    seg = c.seg;
    query.tolerance = c.tolerance;
    EXPECT_EQ(ISKE_COL_LineCollideThru(iske, &query), !c.parts.empty());
    ASSERT_EQ(query.count, c.parts.size()) << c.start.x << " " << c.start.z;
    for (u32 i = 0; i < query.count; i++) EXPECT_EQ(query.hit[i].part, c.parts[i]);
    if (query.count && c.first >= 0) {
      EXPECT_NEAR(query.hit[0].t, c.first, 0.002f);
    }
  }
}

TEST_F(Pose, RecordedMotionBecomesAnAnimation) {
  // Twice as large as the human; the left thigh swings forward, the hips turn to the right.
  Put(Data("walk.bvh"),
      "HIERARCHY\nROOT Pelvis\n{\n OFFSET 0 0 0\n CHANNELS 6 Xposition Yposition Zposition Zrotation Xrotation "
      "Yrotation\n JOINT LThigh\n {\n OFFSET -20 0 0\n CHANNELS 3 Zrotation Xrotation Yrotation\n JOINT LCalf\n {\n"
      " OFFSET 0 -84.02 0\n CHANNELS 3 Zrotation Xrotation Yrotation\n JOINT LFoot\n {\n OFFSET 0 -82.22 0\n"
      " CHANNELS 3 Zrotation Xrotation Yrotation\n End Site\n {\n OFFSET 0 0 -20\n }\n }\n }\n }\n}\n"
      "MOTION\nFrames: 2\nFrame Time: .05\n"
      "0 192 0 0 0 0 0 0 0 0 0 0 0 0 0\n0 192 -100 0 0 -90 0 90 0 0 0 0 0 0 0\n");
  // 200 units of the recording become one metre: 192 gives a height of 0.96, and -100 gives 0.5
  // forward. The second frame turns the hips to +x and lifts the thigh level, so the knee is about
  // 0.42 ahead.
  ASSERT_TRUE(SKE_BVHtoSTG("walk.bvh", "walk.stg", nullptr));
  c_ske_stream* walk = SKE_LoadAnimData("walk.stg");
  ASSERT_TRUE(walk);
  streams.push_back(walk);
  EXPECT_FLOAT_EQ(walk->GetDuration(), 0.05f);
  Add(walk, 0.05f);
  Set();
  ExpectNear(Bone(SKE_PELVIS), {0, 0.5f, 0.96f}, 0.01f);
  ExpectNear(GAM_MAT_TransformVector({0, -1, 0}, iske->skelet->world[0]), {1, 0, 0});
  EXPECT_GT(Bone(SKE_L_CALF).x, 0.35f);  // forward is +x now
  // Nine frames are promised and two follow.
  Put(Data("cut.bvh"),
      "HIERARCHY\nROOT Pelvis\n{\n OFFSET 0 0 0\n CHANNELS 1 Xposition\n}\nMOTION\nFrames: 9\nFrame Time: 1\n0 0\n");
  EXPECT_FALSE(SKE_BVHtoSTG("cut.bvh", "cut.stg", nullptr));
}

}  // namespace

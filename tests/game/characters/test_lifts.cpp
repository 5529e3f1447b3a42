// The lift of the lookout: whoever stands on it goes along.
#include "engine/physics/bodies.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/characters/camera/camera.h"
#include "game/characters/camera/third_person.h"
#include "game/core/script/sc_records.h"
#include "game/core/view_modes.h"
#include "game/frame/save_and_load.h"
#include "game/scene/entity_list.h"
#include "game/script/functions/physics.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/vehicles/vehicle.h"
#include "tests/game/characters/course.h"

namespace {

constexpr float FLOOR = 0.14f, LOOKOUT = 5;  // heights of the lift's floor
const c_Vector3 LIFT{14, 12.36f, FLOOR};

class Lifts : public c_Course {
 protected:
  // Waits for the local character before the lift is looked up, since the tests put him on it at
  // once.
  void SetUp() override {
    ASSERT_TRUE(StartLevel("levels\\lakeside\\lakeside.sco"));
    ASSERT_TRUE(Until([] { return GNT_players->local_character != nullptr; }));
    FindLift();
  }
  // Called again after a saved game is loaded, so that no node found before the load is used after
  // it.
  void FindLift() {
    lift = BES_GetNod(BES_GetNodEntity(ED_ent_list.root_nod, "lookout"), "lift");
    ASSERT_TRUE(lift);
  }
  // The floor is 0.06 above the node's own position. `SetHeight` takes the same amount off, so a
  // height of 3 puts the node at 2.94 and `Height` gives 3 again; the two must change together.
  float Height() const { return lift->pos->GetWorldMatrixPtr()->Row(3).z + 0.06f; }
  void SetHeight(float height) const {
    s_SC_TesmorObjState state;
    // The state is read first so that only the height changes and the rest is written back as it
    // was.
    SC_Tesmor_GetState(lift, &state);
    state.pos.z = height - 0.06f;
    SC_Tesmor_SetState(lift, &state);
  }

  s_NOD* lift = nullptr;
};

}  // namespace

TEST_F(Lifts, WhoPullsTheLeverRidesUpAndDownHoweverHeStands) {
  for (const char* meanwhile : {"pause 1", "key C", "key X", "hold jump 0.1", "hold back 0.2"}) {
    // The order matters: each ride starts where the one before ended, first up, then down.
    for (const float end : {LOOKOUT, FLOOR}) {
      SCOPED_TRACE(meanwhile + std::to_string(end));
      Put({LIFT.x, LIFT.y, Height()});
      // One lever is faced from the bottom, another point from the top, chosen by where the ride
      // is to end.
      Do(end > 1 ? "face 13.06,12.5,1.2" : "face 12.9,11.52,6.1");
      Seconds(1);
      Do("hold use 0.1");
      for (u32 frame = 0; frame < 250; frame++) {
        Frames(1);
        if (frame == 20) Do(meanwhile);
        ASSERT_GT(Me().pos.z, Height() - 0.05f) << frame;
        // The two commands that begin with 'h' may lift him off the floor by up to 1.5; standing,
        // crouching or lying he must stay within 0.05 of it.
        ASSERT_LT(Me().pos.z, Height() + (*meanwhile == 'h' ? 1.5f : 0.05f)) << frame;
      }
      ASSERT_NEAR(Height(), end, 0.01f);
      ASSERT_NEAR(Me().pos.z, end, 0.05f);
    }
  }
  EXPECT_EQ(Me().health.Now(), Me().health.Full());

  Do("face 13.06,12.5,1.2");
  Seconds(1);
  Do("hold use 0.1");
  Seconds(2);
  const float height = Height();
  ASSERT_GT(height, 1.5f);
  ASSERT_TRUE(GAM_SAV_Save("Saves\\save0.k3g", nullptr));
  // The lift moves on for a second after the save, so a height near the saved one can only come
  // from the loaded game. The ride must then finish without another pull of the lever.
  Seconds(1);
  ASSERT_TRUE(GAM_SAV_Load("Saves\\save0.k3g"));
  Frames(1);
  FindLift();
  EXPECT_NEAR(Height(), height, 0.2f);
  Seconds(4);
  EXPECT_NEAR(Height(), LOOKOUT, 0.01f);
  EXPECT_NEAR(Me().pos.z, LOOKOUT, 0.05f);
}

TEST_F(Lifts, NobodyFallsThroughWhatLeapsOrComesDownOnHim) {
  Put(LIFT);
  Seconds(1);
  // The leaps go both ways, and two frames must be enough to bring him to the new floor.
  for (const float height : {0.6f, 1.5f, 4.5f, 3.0f, 1.0f}) {
    SetHeight(height);
    Frames(2);
    EXPECT_NEAR(Me().pos.z, height, 0.05f);
  }
  SetHeight(3);
  // Now he stands on the ground below the raised lift.
  Put({LIFT.x, LIFT.y, 0});
  Seconds(1);
  ASSERT_NEAR(Me().pos.z, 0, 0.05f);
  // Comes down 2 cm a frame, about 143 frames from 3 to the bottom. Where he ends up is left open,
  // as long as it isn't below the ground.
  for (float height = 3; height > FLOOR; height -= 0.02f) {
    SetHeight(height);
    Frames(1);
    ASSERT_GT(Me().pos.z, -0.05f) << height;
  }
  Seconds(1);
  EXPECT_GT(Me().pos.z, -0.05f);
  EXPECT_EQ(Me().health.Now(), Me().health.Full());
}

TEST_F(Lifts, WhatLiesOnItGoesAlong) {
  s_NOD* const crate = BES_GetNod(BES_GetNodEntity(ED_ent_list.root_nod, "crate01"), "crate");
  s_SC_TesmorObjState state;
  // The crate's position is 0.4 above its underside.
  const auto height = [crate] { return GM_PartPos(crate).z - 0.4f; };
  SC_Tesmor_GetState(crate, &state);
  // The crate starts at 0.14 + 0.45 = 0.59, while at rest it would be at 0.54, so it drops the
  // last 5 cm onto the floor by itself.
  state.pos = LIFT + c_Vector3(0.2f, 0.3f, 0.45f);
  SC_Tesmor_SetState(crate, &state);
  Seconds(1);
  for (u32 frame = 0; frame < 200; frame++) {
    if (frame < 80) SetHeight(Height() + 0.06f);  // then its script brings it down again
    Frames(1);
    ASSERT_NEAR(height(), Height(), 0.02f) << frame;
  }
}

TEST_F(Lifts, TheFallenRideOnWhatTheyLieOnAndNobodyStaysUpOnceItIsGone) {
  constexpr float ROOF = 1.13f;  // of the jeep
  c_GM_vehicle& jeep = *GM_vehicles.FindById(BES_GetNodEntity(ED_ent_list.root_nod, "jeep"));
  const auto height = [](const c_GM_player& him) {
    c_Vector3 hips;
    him.GetWorldHipsPos(&hips);
    return hips.z;
  };
  // `limp` sets both the ragdoll option and the full death flag; `coma` holds the flags that
  // decide whether he may survive as unconscious.
  const struct {
    const char* what;
    u32 limp, coma;
  } falls[] = {{"dead, limp", 3, 0}, {"dead", 0, 0}, {"in coma", 0, PL_COMA_ALLOWED | PL_NO_BLEEDING}};
  for (const auto& fall : falls) {
    SCOPED_TRACE(fall.what);
    REN_GetVideoOpt()->ragdoll = fall.limp;
    s_Tesmor_obj_state parked;
    COM_Tesmor_GetState(jeep.root, &parked);
    // Two are to fall, one on the jeep and one on the lift. The third stays alive on the roof and
    // has to come down once the jeep has left.
    c_GM_player *const on_jeep = Add({0, 0.6f, ROOF}), *const on_lift = Add(LIFT),
                       *const upright = Add({0, -1.2f, ROOF});
    for (c_GM_player* him : {on_jeep, on_lift}) {
      if (fall.limp) him->gnt_player->info.flags |= GNT_INFO_FULL_DEATH;
      // Coma is forbidden first and given back only by the row that asks for it, so the same
      // damage kills in the other two.
      him->pl_flags = (him->pl_flags & ~PL_COMA_ALLOWED) | fall.coma;
      him->Kill(nullptr, 0, him->health.Full() * 1.2f);
      ASSERT_EQ(him->IsLimp(), fall.limp != 0);
    }
    // The bodies need to come to rest, as their places are measured below and compared in each
    // frame.
    Seconds(5);
    Me().link.EnterVehicle(&jeep, 0, 1);
    Seconds(1.2f);
    GAM_options.spectator_target = on_jeep->GetNetID();
    GAM_options.SetViewMode(GAM_VIEW_SPECTATOR);
    // Without the snap the camera could still be on its way when its offset is taken.
    GAM_camera_snap = true;
    Frames(1);
    // Both offsets are along the world's axes, so the comparison holds only while the jeep drives
    // straight.
    const c_Vector3 lies = on_jeep->pos - GM_PartPos(jeep.root), seen = GAM_last_camera.pos - on_jeep->pos;
    Do("key W 2");
    for (u32 frame = 0; frame < 150; frame++) {
      // The lift rises at the same time, 6 cm a frame, and reaches 3 after about 48 frames.
      SetHeight(std::min(Height() + 0.06f, 3.0f));
      Frames(1);
      ASSERT_LT((on_jeep->pos - GM_PartPos(jeep.root)).Dist(lies), 0.25f) << frame;
      // The hips may be from 0 to 0.3 above the floor.
      ASSERT_NEAR(height(*on_lift), Height() + 0.15f, 0.15f) << frame;
      ASSERT_LT((GAM_last_camera.pos - on_jeep->pos).Dist(seen), 0.2f) << frame;
    }
    ASSERT_GT(on_jeep->pos.y, 5);
    EXPECT_NEAR(upright->pos.z, 0, 0.05f);
    // He came down where the jeep was parked, so he goes before it is put back there.
    upright->gnt_player->Derespawn();
    COM_Tesmor_SetState(jeep.root, &parked, 1);
    Seconds(2);
    // With the roof gone from under him, the body must have dropped to the ground and not hang in
    // the air.
    EXPECT_NEAR(height(*on_jeep), 0.15f, 0.1f);
    on_jeep->gnt_player->Derespawn();
    on_lift->gnt_player->Derespawn();
    SetHeight(FLOOR);
  }
}

TEST_F(Lifts, TheCameraThatWatchesTheDeadStaysOutOfTheJeepBesideThem) {
  const c_GM_vehicle& jeep = *GM_vehicles.FindById(BES_GetNodEntity(ED_ent_list.root_nod, "jeep"));
  const c_Vector3 middle = GM_PartPos(jeep.root);
  c_GM_player* const him = Add(middle + c_Vector3{1.9f, 0, -0.6f});
  him->Kill(nullptr, 0, 10000);
  Seconds(2);
  GAM_options.spectator_target = him->GetNetID();
  GAM_options.SetViewMode(GAM_VIEW_SPECTATOR);
  float lowest = 10;
  // 60 turns of 6 degrees take the camera once round the body, with four frames each to follow.
  for (int turn = 0; turn < 60; turn++) {
    GAM_options.spectator_yaw += PI / 30;
    Frames(4);
    const c_Vector3 from = GAM_last_camera.pos - middle;
    // Only a camera within the jeep's outline counts. `lowest` keeps its 10 if none gets there,
    // and the first check below then fails instead of the test passing for nothing.
    if (std::fabs(from.x) < 0.7f && std::fabs(from.y) < 1.6f) lowest = std::min(lowest, from.z);
  }
  EXPECT_LT(lowest, 10) << "it does not come there";
  EXPECT_GT(lowest, 1) << "between the seats";
}

TEST_F(Lifts, ASavedGameKeepsTheFallenAtTheirPlaceOnAVehicleThatDrives) {
  // Looked up anew at each use, since the game is loaded several times in the loop.
  const auto jeep = [] { return GM_vehicles.FindById(BES_GetNodEntity(ED_ent_list.root_nod, "jeep")); };
  const auto lies = [&] {  // along the vehicle
    c_GM_player* fallen = nullptr;
    GNT_players->ForEachGMPlayer([&](c_GM_player* p) { fallen = p->GetMember() == members ? p : fallen; });
    // If nobody is found, 1000 makes the comparison fail. The jeep drives along y, so a slip along
    // it shows in y.
    return fallen ? fallen->pos.y - GM_PartPos(jeep()->root).y : 1000;
  };
  for (const u32 limp : {3, 0}) {
    SCOPED_TRACE(limp);
    REN_GetVideoOpt()->ragdoll = limp;
    c_GM_player* const him = Add({0, 0.6f, 1.13f});
    if (limp) him->gnt_player->info.flags |= GNT_INFO_FULL_DEATH;
    him->pl_flags &= ~PL_COMA_ALLOWED;
    him->Kill(nullptr, 0, him->health.Full() * 1.2f);
    Seconds(5);
    s_Tesmor_obj_state parked;
    COM_Tesmor_GetState(jeep()->root, &parked);
    Me().link.EnterVehicle(jeep(), 0, 1);
    Seconds(1.2f);
    Do("key W 2");
    Seconds(2);
    const float before = lies();
    // Saves and loads three times in one drive. Small slips would add up, as each result is
    // compared with the place before the first save.
    for (const u32 frames : {3, 4, 3}) {
      ASSERT_TRUE(GAM_SAV_Save("Saves\\save0.k3g", nullptr) && GAM_SAV_Load("Saves\\save0.k3g"));
      const float there = GM_PartPos(jeep()->root).y;
      // Waits until the loaded jeep really moves; on a standing one the body would keep its place
      // anyway.
      ASSERT_TRUE(Until([&] { return GM_PartPos(jeep()->root).y > there + 0.01f; }));
      Frames(frames);
      EXPECT_NEAR(lies(), before, 0.05f);
    }
    COM_Tesmor_SetState(jeep()->root, &parked, 1);
    Seconds(2);
  }
}

/*
 * Checks how rooms and doors decide where a point lies, how far one can get, what the camera sees
 * and what light falls on an object. The fixture puts a small house into a world sector, and the
 * tests send a camera, lamps, objects and walkers through it and compare the answers with its
 * measurements. Sectors are state shared by the whole engine: a change to a room or door is
 * followed by the matching update call, and the answers are read after that.
 */
#include "engine/render/sectors.h"
#include "engine/render/lighting.h"
#include "engine/render/shading.h"
#include "engine/scene/node_geometry.h"
#include "engine/scene/search.h"
#include "tests/engine/render/render_fixture.h"

namespace {

// Two rooms side by side along x, a door between them (a hole in each wall) and one out of the first to the south.
constexpr const char* HOUSE =
    "bes 1\n"
    "node sector west\nbox 4 4 3 -2 0 1.5\n"
    "node portal out\nbox 1 0.1 2 -2 -2 1\nend\n"
    "node portal to_east\nbox 0.1 1 2 0 0 1\nend\n"
    "end\n"
    "node sector east\nbox 4 4 3 2 0 1.5\n"
    "node portal to_west\nbox 0.1 1 2 0 0 1\nend\n"
    "end\n";

class SectorsTest : public c_RenderTest {
 protected:
  // The model from which the house is copied is a temporary and gone after this line; the copy
  // stands without it. As world is declared before house, it is made first and released last.
  SectorsTest() : world(BES_NOD_CreateWorldSector()), house(BES_NOD_Duplicate(Model(HOUSE).get(), nullptr, 0, 1)) {
    for (const char* room : {"west", "east"}) COM_SPO_UpdateSectorDependances(BES_GetNod(house.get(), room));
  }
  c_SPO_Sector* At(c_Vector3 p) { return COM_SPO_FindSectorFromPoint(&p); }
  s_BES_Portal* Portal(const char* name) { return static_cast<s_BES_Portal*>(BES_GetNod(house.get(), name)->data); }
  void Open(const char* name, int open) {
    s_BES_Portal* p = Portal(name);
    p->flags = open ? p->flags | PF_OPEN : p->flags & ~PF_OPEN;
    COM_SPO_UpdatePortalProperties(p);
  }
  int Touchable(c_Vector3 a, c_Vector3 b, float reach) {
    return COM_SPO_IsPointTouchableFromPoint(&a, At(a), &b, At(b), reach);
  }
  t_Node world, house;
  const c_Vector3 in_west{-2, 0, 1}, in_east{2, 0, 1}, outside{-2, -6, 1};
};

TEST_F(SectorsTest, PointsLieInTheSmallestRoom) {
  EXPECT_EQ(COM_SPO_GetSPOSectorNOD(At(in_west)), BES_GetNod(house.get(), "west"));
  EXPECT_EQ(COM_SPO_GetSPOSectorNOD(At(in_east)), BES_GetNod(house.get(), "east"));
  EXPECT_EQ(COM_SPO_GetSPOSectorNOD(At(outside)), world.get());
  EXPECT_EQ(COM_SPO_GetNumberOfSectors(), 3u);

  // Turned by 45 degrees, the rooms no longer lie along the world's axes. A point 0.1 m beyond the
  // wall at y = 2 would still be inside an upright box around the turned room, but must count as
  // outside.
  house->pos->SetRot({0, 0, PI / 4});
  for (const char* room : {"west", "east"}) COM_SPO_UpdateSectorDependances(BES_GetNod(house.get(), room));
  const c_Vector3 far_corner = GAM_MAT_TransformVector({3.9f, 1.9f, 1}, *house->pos->GetWorldMatrixPtr());
  EXPECT_EQ(COM_SPO_GetSPOSectorNOD(At(far_corner)), BES_GetNod(house.get(), "east"));
  const c_Vector3 before_the_wall = GAM_MAT_TransformVector({2, 2.1f, 1}, *house->pos->GetWorldMatrixPtr());
  EXPECT_EQ(COM_SPO_GetSPOSectorNOD(At(before_the_wall)), world.get());
}

TEST_F(SectorsTest, WaysLeadThroughOpenPortals) {
  EXPECT_EQ(Portal("to_east")->twin, Portal("to_west"));
  EXPECT_TRUE(Touchable(outside, in_east, 100));
  EXPECT_FALSE(Touchable(outside, in_east, 7));  // straight 7.2 m, through the doors 8.8 m
  // The way leads from door to door: 4 m to the southern one, 2.8 m to the middle one and 2 m to
  // the goal. A reach of 8 lies between this and the straight line, so it shows which of the two
  // counts.
  EXPECT_FALSE(Touchable(outside, in_east, 8));
  EXPECT_TRUE(Touchable(outside, in_east, 9));
  Open("out", 0);
  EXPECT_FALSE(Touchable(outside, in_east, 100));
  EXPECT_TRUE(Touchable(in_west, in_east, 100));
}

TEST_F(SectorsTest, TheCameraSeesRoomsThroughOpenDoorsInView) {
  // Packs three answers into one number: hundreds for west, tens for east, ones for outside, so
  // 110 means both rooms and no outside. The camera has to be set before the update, which works
  // out what it sees.
  const auto sees = [&](c_Vector3 from, c_Vector3 dir) {
    Look(from, dir);
    COM_SPO_Update();
    return COM_SPO_SectorInteriorIsVisible(At(in_west)) * 100 + COM_SPO_SectorInteriorIsVisible(At(in_east)) * 10 +
           COM_SPO_SectorInteriorIsVisible(At(outside));
  };
  EXPECT_EQ(sees(outside, {0, 1, 0}), 111);
  EXPECT_EQ(sees(outside, {0, -1, 0}), 1);
  EXPECT_EQ(sees({3.5f, 0, 1}, {1, 0, 0}), 10);
  Open("out", 0);
  EXPECT_EQ(sees(outside, {0, 1, 0}), 1);
  EXPECT_EQ(sees(in_west, {1, 0, 0}), 110);
  COM_REN_DisableSectorOptimalizatin(1);
  EXPECT_EQ(sees(outside, {0, 1, 0}), 111);
  COM_REN_DisableSectorOptimalizatin(0);

  // What stands in a room goes with it.
  t_Node chair = Model("bes 1\nnode object chair\nbox 0.5 0.5 0.5 2 0 0.5\nend\n");
  BES_UpdateSecList(chair.get());
  Look(outside, {0.5f, 1, 0});
  EXPECT_EQ(Frame({chair.get()}), 0u);
  Open("out", 1);
  EXPECT_EQ(Frame({chair.get()}), 1u);
}

TEST_F(SectorsTest, LampsDoNotShineThroughWalls) {
  t_Node scene = Model(
      "bes 1\nnode object inside\nbox 1 1 1 -2 0 0.5\nend\nnode object behind\nbox 1 1 1 -5 0 0.5\nend\n"
      "node light lamp at -3 0 1.5\nlight 1 1 1 4\nend\n");
  const c_Vector3 centre{-3, 0, 1};
  const float radius = 9;
  COM_SPO_UpdateSectorItemsDependences(scene.get(), &centre, &radius, 1);
  Frame({scene.get()});
  const auto reached = [&](int i) {
    const s_ShadeLight* lights[4];
    const I3D_obj& obj = *scene->children[i]->obj;
    return SHD_Reaching(SHD_WorldSphere(obj, *scene->children[i]->pos->GetWorldMatrixPtr()), &obj, lights, 4);
  };
  EXPECT_EQ(reached(0), 1u);
  EXPECT_EQ(reached(1), 1u);  // out of the door, 2.2 m away
  auto* lamp = static_cast<s_lig_light*>(scene->children[2]->data);
  // Straight through the wall it is 1.5 m from the lamp to the near side of the second box, which
  // 2.1 would still cover. To the door it is 2.2 m, so the light no longer gets out.
  lamp->radius = 2.1f;
  COM_SPO_UpdateSectorItemsDependences(scene.get(), &centre, &radius, 1);
  Frame({scene.get()});
  EXPECT_EQ(reached(0), 1u);
  EXPECT_EQ(reached(1), 0u);
}

TEST_F(SectorsTest, AWallHasTheLightOfItsOwnRoom) {
  float brightness = 0.1f;
  for (const c_Vector3& room : {in_west, in_east}) {
    auto* const light = new s_GAM_SectorUserData;
    light->light_on = 1;
    light->colour1 = c_Vector3(1, 1, 1) * brightness;
    SPO_SetSectorUserData(At(room), light);
    brightness += 0.4f;
  }
  // Each touches the other one's room.
  t_Node walls =
      Model("bes 1\nnode object west\nbox 0.1 3 2 -0.05 0 1\nend\nnode object east\nbox 0.1 3 2 0.05 0 1\nend\n");
  // The walls end at x = 0 from either side, so their boxes touch both rooms. The light must come
  // from the room that holds the middle, at x = -0.05 or 0.05.
  BES_UpdateSecList(walls.get());
  const auto light_on = [&](int i) { return SHD_LightOn(*walls->children[i]->obj, SHD_SceneLight(nullptr)).colour1.x; };
  EXPECT_FLOAT_EQ(light_on(0), 0.1f);
  EXPECT_FLOAT_EQ(light_on(1), 0.5f);
}

TEST_F(SectorsTest, WhoWalksThroughADoorDarkensStepByStep) {
  for (const c_Vector3& room : {in_west, in_east}) {
    auto* const dark = new s_GAM_SectorUserData;
    dark->light_on = 1;
    SPO_SetSectorUserData(At(room), dark);
  }
  t_Node man = Model("bes 1\nnode object man\nbox 0.5 0.5 1\nend\n");
  c_SPO_Walker* const walker = SPO_WALKER_Create();
  SPO_UpdateNodSPOWalker(man.get(), walker);
  s_lig_scene_lighting day;
  day.colour1 = {1, 1, 1};
  const auto light_at = [&](float y) {
    const c_Vector3 at{-2, y, 1};
    SPO_WALKER_Teleport(walker, &at);
    return SHD_LightOn(*man->children[0]->obj, day).colour1.x;
  };
  EXPECT_EQ(light_at(-6), 1);
  EXPECT_EQ(light_at(1.9f), 0);
  // Getting from 1 to 0 with changes of about 0.05 at most takes some 20 steps of 0.1 m, so the
  // fade must stretch over about 2 m. The two calls may run in either order, as each places the
  // walker itself.
  for (float y = -6; y < 1.9f; y += 0.1f) EXPECT_NEAR(light_at(y), light_at(y + 0.1f), 0.05f) << y;
  Open("out", 0);
  EXPECT_EQ(light_at(-2.1f), 1);
  SPO_WALKER_Release(walker);
}

TEST_F(SectorsTest, ReleasedRoomsAndWalkersAreForgotten) {
  t_Node chair = Model("bes 1\nnode object chair\nbox 0.5 0.5 0.5 2 0 0.5\nend\n");
  BES_UpdateSecList(chair.get());
  c_SPO_Walker* walker = SPO_WALKER_Create();
  const c_Vector3 doorway{-0.2f, 0, 1};
  SPO_WALKER_Teleport(walker, &doorway);
  EXPECT_EQ(walker->sector, At(in_west));
  EXPECT_EQ(walker->touched.size(), 2u);
  SPO_UpdateNodSPOWalker(chair.get(), walker);
  // The house goes first, while a walker and a chair still point to its rooms. Those pointers must
  // become null, and the same holds for the chair's walker when that is released before the chair.
  house.reset();
  EXPECT_EQ(walker->sector, nullptr);
  EXPECT_EQ(chair->children[0]->obj->sectors, nullptr);
  SPO_WALKER_Release(walker);
  EXPECT_EQ(chair->children[0]->obj->walker, nullptr);
  EXPECT_EQ(Frame({chair.get()}), 0u);  // behind the camera, and nothing is read that went away
}

}  // namespace

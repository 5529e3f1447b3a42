/*
 * Draws small models through the renderer into a picture of 160 by 120 and checks single pixels
 * and the count of objects drawn. The fixture's camera stands at the origin and looks along +y
 * with a view a right angle wide, so what is d away and x to the side appears 80 * x / d columns
 * from the middle. MarkTest adds ground with its top at z = 0 and builds the collision faces for
 * the tests of projected pictures, soot, blood, flares and grass. Lighting and fog are set through
 * global functions before the frame that is to show them.
 */
#include <algorithm>

#include "base/clock.h"
#include "base/format.h"
#include "engine/files/folders.h"
#include "engine/physics/level_faces.h"
#include "engine/physics/materials.h"
#include "engine/physics/water.h"
#include "engine/render/effects.h"
#include "engine/render/lighting.h"
#include "engine/render/lightmaps.h"
#include "engine/render/movies.h"
#include "engine/render/particles.h"
#include "engine/render/plants.h"
#include "engine/render/projector.h"
#include "engine/scene/node_geometry.h"
#include "engine/skeleton/bones.h"
#include "engine/skeleton/pose.h"
#include "tests/engine/render/render_fixture.h"

namespace {

constexpr const char* WALL = "bes 1\nnode object wall\nbox 20 0.2 20\nend\n";

class SceneTest : public c_RenderTest {
 protected:
  t_Node Wall(float y) {
    t_Node nod = Model(WALL);
    nod->pos->SetPos(0, y, 0);
    return nod;
  }
};

TEST_F(SceneTest, FlagsAndDistancesDecideWhatIsDrawn) {
  t_Node wall = Wall(20);
  s_NOD* part = wall->children[0];
  EXPECT_EQ(Frame({wall.get()}), 1u);
  EXPECT_NE(Middle(), 0xFF000000u);
  EXPECT_EQ(Frame({wall.get()}, 0x2), 0u);

  for (u32 flag : {NF_NOT_RENDERED, NF_HIERARCHY_OFF, NF_INACTIVE_SHAPE}) {
    part->flags |= flag;
    EXPECT_EQ(Frame({wall.get()}), 0u) << flag;
    part->flags &= ~flag;
  }
  // clip2 is a squared distance: the wall is 20 away, and 400 is over 361.
  part->clip2 = 19 * 19;
  EXPECT_EQ(Frame({wall.get()}), 0u);
  part->flags |= NF_NO_DISTANCE_LIMIT;
  EXPECT_EQ(Frame({wall.get()}), 1u);
  wall->clip2 = 19 * 19;
  EXPECT_EQ(Frame({wall.get()}), 0u) << "what is said of a model holds for its parts";
  wall->flags |= NF_NO_DISTANCE_LIMIT;
  EXPECT_EQ(Frame({wall.get()}), 1u);
  wall->pos->SetPos(0, -20, 0);
  EXPECT_EQ(Frame({wall.get()}), 0u);
}

TEST_F(SceneTest, AModelThatTurnsToTheCameraTakesItsPartsAlong) {
  // Seen from its edge the plate is 0.02 wide and half a metre beside the line of sight, so the
  // middle stays black. A quarter turn lays its side of 8 across the view.
  const t_Node edge = Model("bes 1\nnode object plate\nnocol\nbox 0.02 8 4  0.5 0 0\nend\n");
  edge->pos->SetPos(0, 10, 0);
  Frame({edge.get()});
  EXPECT_EQ(Middle(), 0xFF000000u);
  edge->pos->SetRot({0, 0, PI / 2});
  Frame({edge.get()});
  EXPECT_NE(Middle(), 0xFF000000u);
  // The flag is on the root alone, yet the part must swing with it and miss the middle again, as
  // before the turn.
  edge->flags |= NF_BILLBOARD_Z;
  Frame({edge.get()});
  EXPECT_EQ(Middle(), 0xFF000000u);
}

TEST_F(SceneTest, ForOnePictureNoLeafHidesWhatIsLookedAt) {
  const t_Node wall = Wall(20);
  const t_Node before = Model("bes 1\nnode object leaf\nnocol\noflags 0x2000\nbox 2 0.1 2  0 3 0\nend\n");
  const t_Node beside = Model("bes 1\nnode object leaf\nnocol\noflags 0x2000\nbox 1 0.1 2  3 6 0\nend\n");
  const auto drawn = [&] { return Frame({wall.get(), before.get(), beside.get()}); };
  EXPECT_EQ(drawn(), 3u);
  // Both leaves are in view, but only the one at (0, 3, 0) lies on the line to the point looked
  // at. The request holds for one frame, so the third count is 3 again.
  REN_LookThroughLeaves(*REN_Get_REN_camera(), {0, 15, 0});
  EXPECT_EQ(drawn(), 2u);
  EXPECT_EQ(drawn(), 3u);
}

TEST_F(SceneTest, TheSkyShowsBeyondTheViewAndBehindEverything) {
  // The dome is 400 away and the camera sees to 200, so without the flag it is cut off.
  t_Node sky = Model("bes 1\nnode dummy dome\nnode object part\nbox 900 1 900  0 400 0\nend\nend\n");
  Frame({sky.get()});
  EXPECT_EQ(Middle(), 0xFF000000u);
  sky->flags |= NF_BACKGROUND;  // on the root alone, as the editor sets it
  BES_NOD_CreateStaticBounds(sky.get());
  EXPECT_EQ(Frame({sky.get()}), 1u);
  EXPECT_NE(Middle(), 0xFF000000u);

  t_Node wall = Wall(100);
  Frame({wall.get()});
  const u32 of_wall = Middle();
  // Now the sky is about 50 away, nearer than the wall at 100, and is handed over last; the wall
  // must still show.
  sky->pos->SetPos(0, -350, 0);
  Frame({wall.get(), sky.get()});
  EXPECT_EQ(Middle(), of_wall);
}

TEST_F(SceneTest, WaterAndGlassTintWhatLiesBehindThem) {
  Put(Data("g/glass.tga"), Tga(2, 2, 0x800000FF));
  const t_Node pane = Model("bes 1\nmaterial 0 glass\nnode object pane\nuse 0\nbox 5 0.1 5  0 5 0\nend\n");
  const t_Node wall = Wall(20);
  Frame({wall.get()});
  const u32 plain = Middle();
  EXPECT_EQ(Frame({pane.get(), wall.get()}), 2u);
  EXPECT_LT(Middle() >> 16 & 255, plain >> 16 & 255);
  EXPECT_GT(Middle() >> 16 & 255, 0u);
}

TEST_F(SceneTest, GlassStandsBeforeAShadeOnTheGroundWhoseMiddleIsNearer) {
  Put(Data("g/glass.tga"), Tga(2, 2, 0x800000FF));
  Put(Data("g/shade.tga"), Tga(2, 2, 0x80FF0000));
  const t_Node pane = Model("bes 1\nmaterial 0 glass\nnode object pane\nuse 0\nbox 1 30 0.1  0 14.4 1\nend\n");
  const t_Node shade = Model("bes 1\nmaterial 0 shade\nnode object shade\nuse 0\nplane 4 4\nend\n");
  // The line of sight meets the pane near (0, -0.5, 1) and the middle of the shade at (0, 0, 0).
  // The pane's middle is about 15 away and the shade's about 2.2, so sorting by middles would
  // paint the red shade over the blue glass.
  Look({0, -1, 2}, {0, 1, -2});
  Frame({pane.get(), shade.get()});
  EXPECT_GT(Middle() & 255, Middle() >> 16 & 255);
}

TEST_F(SceneTest, APatchOfEarthFadesIntoTheGroundAtItsEdge) {
  std::string earth = Tga(8, 1, 0xFFFF0000);
  // The alpha is the last byte of a texel. In eight texels, 3 and 4 from the end are the two in
  // the middle, so the centre of the picture sees the soft part.
  for (const int edge : {3, 4}) earth[earth.size() - 1 - edge * 4] = '\xA0';  // the rest of it is solid
  Put(Data("g/earth.tga"), earth);
  const t_Node patch = Model("bes 1\nmaterial 0 earth\nnode object patch at 0 0 0.002\nuse 0\nplane 4 4\nend\n");
  const t_Node ground = Model("bes 1\nnode object ground\nbox 20 20 0.2  0 0 -0.1\nend\n");
  I3D_CameraProp from_afar;  // as a map is drawn
  // From 3000 away the gap of 0.002 between patch and ground is tiny, and the patch must still
  // win. The view is 2 * 3000 * tan(0.0005) = 3 wide, within the patch of 4.
  from_afar.pos = {0, 0, 3000};
  from_afar.dir = {0, 0, -1};
  from_afar.up = {0, 1, 0};
  from_afar.near_ = 1000;
  from_afar.far_ = 5000;
  from_afar.fov = 0.001f;
  for (const bool afar : {false, true}) {
    Look({0, -1, 2}, {0, 1, -2});
    if (afar) driver.SetCamera(&from_afar);
    Frame({ground.get()});
    const u32 plain = Middle();
    EXPECT_EQ(Frame({patch.get(), ground.get()}), 2u);
    EXPECT_LT(Middle() & 255, plain & 255) << afar;
    EXPECT_GT(Middle() & 255, 0u) << afar;
  }
}

TEST_F(SceneTest, TexturesGoWithTheLastCopyOfTheirModel) {
  const auto load = [&](const char* level) {
    driver.SetLevelFolder(level);
    return Model("bes 1\nmaterial 0 ground\nnode object wall\nuse 0\nbox 20 0.2 20  0 9 0\nend\n");
  };
  Put(Data("red/ground.tga"), Tga(2, 2, 0xFFFF0000));
  Put(Data("blue/ground.tga"), Tga(2, 2, 0xFF0000FF));
  // The loaded model lives only to the end of this statement; the copy alone must keep the red
  // picture.
  t_Node wall(BES_NOD_Duplicate(load("red").get(), nullptr, 0, 0));
  Frame({wall.get()});
  EXPECT_EQ(Middle() & 0xFFFF, 0u);
  // Released before the next load. An assignment alone would load the blue level while the red
  // picture was still held under the same name.
  wall.reset();
  wall = load("blue");
  Frame({wall.get()});
  EXPECT_EQ(Middle() & 0xFFFF00, 0u) << "the next level has its own picture of that name";
  EXPECT_NE(Middle() & 0xFF, 0u);
}

TEST_F(SceneTest, CopiesOfALampKeepItsSettings) {
  const t_Node lamp(BES_NOD_CreateLight(0));
  driver.SetLightProp1(static_cast<s_lig_light*>(lamp->data), 0.25f);
  const t_Node copy(BES_NOD_Duplicate(lamp.get(), nullptr, 0, 0));
  driver.SetLightProp1(static_cast<s_lig_light*>(lamp->data), 0.5f);
  EXPECT_EQ(driver.LightProp1(static_cast<s_lig_light*>(copy->data)), 0.25f);
}

TEST_F(SceneTest, TheListOutlivesReleasedNodesAndCanBeDrawnTwice) {
  t_Node stays = Wall(20), goes = Wall(10);
  BES_REN_Clear();
  BES_RenderNOD(stays.get(), 0);
  BES_RenderNOD(goes.get(), 0);
  // Gone after it was put in the list and before the list is drawn: it must drop out, and drawing
  // must not empty the list.
  goes.reset();
  for (int i = 0; i < 2; i++) {
    BES_REN_Render();
    EXPECT_EQ(BES_REN_Stats().objects, 1u);
  }
}

TEST_F(SceneTest, LevelsOfDetailFollowTheDistance) {
  t_Node model = Model("bes 1\nnode object near\nbox 4 1 4\nlods 30 60\nnode lod far\nbox 4 1 1\nend\nend\n");
  // Counts the painted rows of the middle column, which is the height in pixels of the level that
  // was drawn.
  const auto height = [&](float y, u32 hide = 0) {
    model->pos->SetPos(0, y, 0);
    Frame({model.get()}, hide);
    u32 n = 0;
    for (u32 row = 0; row < 120; row++) n += driver.Pixel(80, row) != 0xFF000000;
    return n;
  };
  EXPECT_NEAR(height(20), 16, 1);  // 80 pixels for a metre at one metre
  EXPECT_NEAR(height(40), 2, 1);
  EXPECT_EQ(height(70), 0u);
  // At 40 the near level is drawn instead of the far one: 4 * 80 / 40 = 8 rows.
  EXPECT_NEAR(height(40, HIDE_FAR_LODS), 8, 1);
  s_I3D_LodRec* lod = model->children[0]->obj->lod;
  ASSERT_TRUE(lod);
  // Level 1 is drawn although 20 is within the first 30: 1 * 80 / 20 = 4 rows.
  lod->forced = 1;
  EXPECT_NEAR(height(20), 4, 1);
}

TEST_F(SceneTest, FogHidesWhatIsFar) {
  const s_COM_SceneLightFog fog{1, 0, 0x102030, 10, 30};
  COM_REN_SetSceneLightFog(&fog);
  t_Node wall = Wall(60);
  wall->pos->SetScale(9, 1, 9);
  Frame({wall.get()});
  EXPECT_EQ(Middle(), 0xFF102030u);
  const s_COM_SceneLightFog none;
  COM_REN_SetSceneLightFog(&none);
  Frame({wall.get()});
  EXPECT_NE(Middle(), 0xFF102030u);
}

// The wall's corners are out of the lamp's reach, its middle is not.
TEST_F(SceneTest, ALampLightsTheMiddleOfALargeWall) {
  const s_lig_scene_lighting dark{{0.1f, 0.1f, 0.1f}, {0, 0, -1}, {0, 0, 0}};
  COM_REN_SetSceneLighting(&dark);
  t_Node wall = Wall(6);
  Frame({wall.get()});
  const u32 before = Middle() & 255;
  s_lig_light lamp;
  lamp.radius = 3;
  lamp.flags = LF_OWN_POSITION;
  lamp.position = {0, 5, 0};
  const u32 id = COM_ExLight_Add(&lamp, 0.5f);
  ASSERT_NE(id, 0u);
  Frame({wall.get()});
  EXPECT_GT(Middle() & 255, before + 40);
  // Column 5 shows a point 75 / 80 * 5.9 = 5.5 to the side, outside the radius of 3.
  EXPECT_EQ(driver.Pixel(5, 60) & 255, before);

  // This leaves 0.1 of the 0.5. The update starts 0.5 anew, so the lamp outlasts the next 0.4 and
  // ends in the 0.2 after it.
  COM_ExLights_DoTick(0.4f);
  COM_ExLight_Update(id, &lamp, 0.5f);  // lives from now on
  // An unknown id must neither make a lamp nor prolong this one, or the last check would still see
  // light.
  COM_ExLight_Update(id + 9, &lamp, 50);
  COM_ExLights_DoTick(0.4f);
  Frame({wall.get()});
  EXPECT_GT(Middle() & 255, before + 40);
  COM_ExLights_DoTick(0.2f);
  Frame({wall.get()});
  EXPECT_EQ(Middle() & 255, before);
}

TEST_F(SceneTest, PartsOfABodyFollowTheirBones) {
  t_Node body = Model("bes 1\nnode object Head\nbox 0.3 0.3 0.3 0 0.02 1.7\nend\n");
  c_ISKE* loaded = PLT_SKE_LoadForModel("none.ske");
  c_ISKE* iske = ISKE_Create();
  iske->skelet = SKE_DuplicateSkeleton(loaded->skelet);
  ISKE_Init(iske, "");
  // The head sits at a height of 1.7, so -1.7 brings it level with the camera. It appears at
  // column 80 + 80 * 2 / 8 = 100.
  iske->pos = {2, 8, -1.7f};
  iske->rot = {0, 0, 1.0f};
  ISKE_Skelet_Set(iske);
  Clear();
  BES_REN_Clear();
  BES_RenderNOD_iske(body.get(), iske, nullptr, nullptr, nullptr);
  BES_REN_Render();
  EXPECT_NE(driver.Pixel(100, 60), 0xFF000000u);  // (2, 8): a quarter of the way to the edge
  EXPECT_EQ(Middle(), 0xFF000000u);
  ISKE_Release(iske);
  ISKE_Release(loaded);
}

TEST_F(SceneTest, FarBodiesShowTheirSimplerLevel) {
  t_Node body = Model(
      "bes 1\nnode object Head\nbox 0.3 0.3 0.3 0 0 1.7\nlods 5 inf\n"
      "node lod far\nbox 5 1 1 0 0 1.7\nend\nend\n");
  c_ISKE* loaded = PLT_SKE_LoadForModel("none.ske");
  c_ISKE* iske = ISKE_Create();
  iske->skelet = SKE_DuplicateSkeleton(loaded->skelet);
  ISKE_Init(iske, "");
  iske->pos = {0, 8, -1.7f};
  ISKE_Skelet_Set(iske);
  // Column 100 shows a point 2 to the side: the far box reaches 2.5, the near one 0.15, so that
  // pixel tells the levels apart. A forced level of -1 leaves the choice to the distance of 8; 0
  // and 1 override it, and 5 is past the last level and ends at it.
  const struct {
    float switches_at;
    i32 forced;
    bool simple;
  } cases[] = {{20, -1, false}, {6, -1, true}, {6, 0, false}, {20, 1, true}, {20, 5, true}};
  for (const auto& c : cases) {
    ISKE_InitLod(iske, 1, &c.switches_at);
    iske->forced_lod = c.forced;
    Clear();
    BES_REN_Clear();
    BES_RenderNOD_iske(body.get(), iske, nullptr, nullptr, nullptr);
    BES_REN_Render();
    EXPECT_NE(Middle(), 0xFF000000u);
    EXPECT_EQ(driver.Pixel(100, 60) != 0xFF000000u, c.simple) << c.switches_at << " " << c.forced;
  }
  ISKE_Release(iske);
  ISKE_Release(loaded);
}

TEST_F(SceneTest, LightFilesBelongToTheirObject) {
  u32 entity = 0;
  u64 id = 0;
  EXPECT_TRUE(LDT_TranslateFileName("levels\\a\\LDT\\0000001F_00aBcdef01234567.LDT", &entity, &id));
  EXPECT_EQ(entity, 0x1Fu);
  EXPECT_EQ(id, 0xABCDEF01234567u);
  // Nothing at all, a foreign extension, a hyphen for the underscore and a g among the hexadecimal
  // digits. In the good name the case of letters does not matter.
  for (const char* wrong :
       {"", "0000001f_00abcdef01234567.lcp", "0000001f-00abcdef01234567.ldt", "0000001g_00abcdef01234567.ldt"})
    EXPECT_FALSE(LDT_TranslateFileName(wrong, &entity, &id)) << wrong;

  t_Node wall = Wall(10), ball = Model("bes 1\nnode object ball\nball 1\nend\n");
  wall->flags |= NF_ENTITY;
  wall->entity = 7;
  s_BES_LM_calc calc;
  strcpy(calc.folder, "ldt");
  COM_CreateDirectory("ldt");
  calc.lighting = {{0, 0.5f, 0}, {0, 0, -1}, {0, 0, 0}};
  ASSERT_EQ(BES_NOD_LM_Add(wall.get(), &calc.objects, &calc.nobject, 1, 7), 1);
  EXPECT_TRUE(LMG_ComputeLightData(&calc, 0));
  BES_LM_calc_Release(&calc);
  EXPECT_EQ(BES_NOD_LM_Load("ldt", wall.get(), 7, 1), 1);
  I3D_obj* lit = wall->children[0]->obj;
  ASSERT_FALSE(lit->baked.empty());
  EXPECT_EQ(lit->baked[0] & 0xFF00FF, 0u);  // the calculation's green, not the scene's light

  const std::string file = FMT_Text("ldt\\%08x_%016x.ldt", 7, wall->children[0]->id);
  // The file is named after the wall's part, so the ball must refuse it and stay without baked
  // light.
  EXPECT_FALSE(ball->children[0]->obj->LoadLightmap(file.c_str()));
  EXPECT_TRUE(ball->children[0]->obj->baked.empty());
  EXPECT_EQ(BES_NOD_LM_Delete(wall.get(), 1, 7, "ldt"), 1);
  EXPECT_TRUE(lit->baked.empty());
  EXPECT_EQ(BES_NOD_LM_Load("ldt", wall.get(), 7, 1), 0);
}

TEST_F(SceneTest, ALampGoesOnShiningOnFacesThatAreTooLargeToHoldItsLight) {
  // The lamp stands 1.4 before the face of the wall, whose corners are some 14 away, so values
  // stored at the corners alone could not hold its bright middle.
  t_Node scene =
      Model("bes 1\nnode object wall\nbox 20 0.2 20\nend\nnode light lamp at 0 -1.5 0\nlight 0 0.6 0 4\nend\n");
  scene->pos->SetPos(0, 10, 0);
  const auto green = [&] {
    Frame({scene.get()});
    return static_cast<int>(Middle() >> 8 & 255);
  };
  const int lit = green();
  s_BES_LM_calc calc;
  strcpy(calc.folder, "ldt");
  COM_CreateDirectory("ldt");
  COM_REN_GetSceneLighting(&calc.lighting);
  ASSERT_EQ(BES_NOD_LM_Add(scene.get(), &calc.objects, &calc.nobject, 1, 7), 1);
  EXPECT_TRUE(LMG_ComputeLightData(&calc, 0));
  BES_LM_calc_Release(&calc);
  ASSERT_EQ(BES_NOD_LM_Load("ldt", scene.get(), 7, 1), 1);
  EXPECT_NEAR(green(), lit, 2);
  // Putting out the lamp after baking must darken the wall: its light is still added while drawing
  // and is not in the baked values.
  static_cast<s_lig_light*>(scene->children[1]->data)->radius = 0;
  const int unlit = green();
  EXPECT_LT(unlit, lit - 20);

  const t_Node world(BES_NOD_CreateWorldSector());
  EXPECT_EQ(green(), unlit);
  const s_lig_scene_lighting night, morning{{0, 1, 0}, {0, 0, -1}, {0, 0, 0}};  // brought by a script
  COM_REN_SetSceneLighting(&night);
  // The baked faces must still follow the lighting set now, down to less than a third and up more
  // than threefold.
  EXPECT_LT(green(), unlit / 3);
  COM_REN_SetSceneLighting(&morning);
  EXPECT_GT(green(), unlit * 3);
  COM_REN_SetSceneLighting(&calc.lighting);
}

class MarkTest : public SceneTest {
 protected:
  // The box is 1 thick with its middle at -0.5, so its top is at z = 0. The two build calls run in
  // this order wherever a test brings other models.
  MarkTest() {
    ground = Model("bes 1\nnode object ground\nbox 40 40 1 0 0 -0.5\nend\n");
    COL_Init();
    COL_BuildOCT_from_NOD_1(ground.get());
    COL_BuildOCT_from_NOD_2("level", COL_FILES_WRITTEN);
  }
  // Runs before ground is destroyed, so the collision data go first.
  ~MarkTest() override { COL_Release(); }
  t_Node ground;
};

TEST_F(MarkTest, PicturesFallOnTheFacesBelow) {
  s_TEXPROJ* t = COM_TEXPROJ_CteateTextureProjector();
  COM_TEXPROJ_EnableOrtogonalProjection(t);
  COM_TEXPROJ_SetProjectorFov(t, 0.5f, 0.25f);
  COM_TEXPROJ_SetProjectorMaxProjectionDistance(t, 2);
  c_Matrix space;
  GAM_MAT_FromAxes({1, 0, 0}, {0, -1, 0}, {0, 0, -1}, &space);
  space.SetRow(3, {3, 4, 1});
  COM_TEXPROJ_SetProjectorSpace(t, &space);
  ASSERT_TRUE(COM_TEXPROJ_Run(t));
  float area = 0;
  for (const s_TP_Tri* tri = COM_TEXPROJ_GetFirstProjectedTriangle(t); tri;
       tri = COM_TEXPROJ_GetNextProjectedTriangle(t)) {
    const c_Vector3 a = *COM_TEXPROJ_GetVertex_A(tri), b = *COM_TEXPROJ_GetVertex_B(tri),
                    c = *COM_TEXPROJ_GetVertex_C(tri);
    area += (b - a).Cross(c - a).Length() / 2;
    EXPECT_NEAR(a.z, 0, 1e-4f);
    // The sizes given are halves: the picture is 1 by 0.5, with an area of 0.5. Along x it runs
    // from 2.5 to 3.5, so x = 3 falls on texel 0.5.
    EXPECT_NEAR(COM_TEXPROJ_GetTexel_a(tri)[0], 0.5f + (a.x - 3), 1e-3f);
  }
  EXPECT_NEAR(area, 0.5f, 1e-3f);  // the rectangle, cut out of the ground
  space.SetRow(3, {3, 4, 2.5f});
  COM_TEXPROJ_SetProjectorSpace(t, &space);
  EXPECT_FALSE(COM_TEXPROJ_Run(t));  // out of reach
  COM_TEXPROJ_DestroyTextureProjector(t);
}

TEST_F(MarkTest, PicturesLieOnWaterAndNotOnItsBed) {
  COM_ColMat_InitFromIni();
  WAT_Init();
  const t_Node lake = Model("bes 1\nmaterial 0 \"\" WA\nnode object lake\nuse 0\nplane 20 20 0 0 0.5\nend\n");
  COL_BuildOCT_from_NOD_1(lake.get());
  COL_BuildOCT_from_NOD_2("level", COL_FILES_WRITTEN);
  s_TEXPROJ* t = COM_TEXPROJ_CteateTextureProjector();
  COM_TEXPROJ_EnableOrtogonalProjection(t);
  COM_TEXPROJ_SetProjectorMaxProjectionDistance(t, 2);
  c_Matrix space;
  GAM_MAT_FromAxes({1, 0, 0}, {0, -1, 0}, {0, 0, -1}, &space);
  // The bed is 1.5 below and the water 1, both within the distance of 2, so reach alone would not
  // keep the picture off the bed.
  space.SetRow(3, {3, 4, 1.5f});
  COM_TEXPROJ_SetProjectorSpace(t, &space);
  ASSERT_TRUE(COM_TEXPROJ_Run(t));
  for (const s_TP_Tri* tri = COM_TEXPROJ_GetFirstProjectedTriangle(t); tri;
       tri = COM_TEXPROJ_GetNextProjectedTriangle(t))
    EXPECT_NEAR(COM_TEXPROJ_GetVertex_A(tri)->z, 0.5f, 1e-4f);
  COM_TEXPROJ_DestroyTextureProjector(t);
  WAT_Release();
}

TEST_F(MarkTest, SootEndsWhereABankMeetsTheWaterButNotInADryPit) {
  COM_ColMat_InitFromIni();
  WAT_Init();
  const t_Node shore = Model(
      "bes 1\nmaterial 0 \"\" WA\nnode object lake\nuse 0\nplane 20 20 0 0 0.5\nend\n"
      "node object bank\nbox 4 4 1 0 0 0.5\nend\n"
      "node object pit\nplane 4 4 12 0 0\nend\n");
  COL_BuildOCT_from_NOD_1(shore.get());
  COL_BuildOCT_from_NOD_2("level", COL_FILES_WRITTEN);
  // The first blast touches the bank's side, which goes down from 1 to 0 with the water at 0.5:
  // soot ends at 0.5. The second is over the pit at z = 0, which begins at x = 10 where the lake
  // ends, so the water's level must not cut it.
  for (const auto& [blast, ends_at] : {std::pair{s_sphere{{2, 0, 1.1f}, 1.5f}, 0.5f}, {{{11, 0, 0.1f}, 1.5f}, 0}}) {
    const u32 faces = COM_ExplMapper_Init(&blast);
    ASSERT_GT(faces, 0u);
    // Three corners for each face; the count from Init sizes the buffer that FillFaces writes.
    std::vector<s_I3D_VtxMap> soot(size_t{faces} * 3);
    COM_ExplMapper_FillFaces(soot.data());
    float lowest = 1;
    for (const s_I3D_VtxMap& corner : soot) lowest = std::min(lowest, corner.p.z);
    EXPECT_NEAR(lowest, ends_at, 0.01f);
  }
  COM_ExplMapper_Release();
  WAT_Release();
}

TEST_F(MarkTest, SootCoversTheGroundBesideAPileOfThings) {
  std::string text = "bes 1\nnode object pile\n";
  for (int i = 0; i < 200; i++) text += "box 0.02 0.02 0.02 0." + std::to_string(100 + i) + " 0 0.1\n";
  const t_Node pile = Model((text + "end\nnode object ground\nplane 20 20\nend\n").c_str());
  COL_BuildOCT_from_NOD_1(pile.get());
  COL_BuildOCT_from_NOD_2("level", COL_FILES_WRITTEN);
  const s_sphere blast{{0, 0, 0.1f}, 1.5f};
  std::vector<s_I3D_VtxMap> soot(size_t{COM_ExplMapper_Init(&blast)} * 3);
  COM_ExplMapper_FillFaces(soot.data());
  // No box reaches past x = 0.31, so a corner beyond 5 belongs to the ground. Its faces must not
  // be lost among those of the 200 boxes.
  EXPECT_TRUE(std::ranges::any_of(soot, [](const s_I3D_VtxMap& corner) { return corner.p.x > 5; }));
  COM_ExplMapper_Release();
}

TEST_F(MarkTest, FlaresShineOnlyWhileNothingStandsBetween) {
  const auto shines = [&] {
    COM_FLRs_DoTick(1);
    Clear();
    COM_FLRs_Render();
    return Middle() != 0xFF000000;
  };
  s_COM_FlareInit flare;
  flare.pos = {0, 5, 3};
  const u32 id = COM_FLR_Create(&flare);
  Look({0, 0, 3}, {0, 1, 0});
  EXPECT_TRUE(shines());
  // Looks from below straight at the flare, 4 ahead and 8 up; the slab of ground lies between.
  Look({0, 1, -5}, {0, 0.447f, 0.894f});
  EXPECT_FALSE(shines()) << "from below the ground";
  Look({0, 0, 3}, {0, 1, 0});
  COM_FLR_Release(id);
  EXPECT_FALSE(shines());
}

TEST_F(MarkTest, WhoStandsBeforeAFlareHidesItButItsOwnLampDoesNot) {
  s_COM_FlareInit flare;
  flare.pos = {0, 5, 3};
  flare.size = 0.5f;
  const u32 id = COM_FLR_Create(&flare);
  Look({0, 0, 3}, {0, 1, 0});
  COM_FLRs_DoTick(1);
  const t_Node body = Model("bes 1\nnode object body\nnocol\nbox 1 0.1 1\nend\n");
  // At 2 the body is well before the flare at 5; at 4.9 its face is 0.15 from it, as the housing
  // of a lamp would be. The body itself colours the middle, so the picture is compared before and
  // after the flares.
  for (const auto& [ahead, shines] : {std::pair{2.0f, false}, {4.9f, true}}) {
    body->pos->SetPos(0, ahead, 3);
    Frame({body.get()});
    const u32 before = Middle();
    COM_FLRs_Render();
    EXPECT_EQ(Middle() != before, shines) << ahead;
  }
  COM_FLR_Release(id);
}

TEST_F(MarkTest, BloodStainsTheGroundForItsTime) {
  const auto stained = [&] {
    Clear();
    COM_BLOODMNG_Render();
    return Middle() != 0xFF000000;
  };
  Look({0, -1, 1}, {0, 0.7071f, -0.7071f});
  COM_BLOODMNG_Init(40, 60);
  const c_Vector3 wound{0, 0, 1}, down{0, 0, -1};
  // The ground is 1 below the wound: a reach of 0.5 falls short, one of 3 does not.
  COM_BLOODMNG_Add(&wound, &down, 0.3f, 0.5f, 0);
  EXPECT_FALSE(stained()) << "out of reach";
  COM_BLOODMNG_Add(&wound, &down, 0.3f, 3, 0);
  EXPECT_TRUE(stained());
  COM_BLOODMNG_DoTick(61);
  EXPECT_FALSE(stained());
}

TEST_F(MarkTest, GrassStandsOnlyWhereSomethingGrows) {
  EXPECT_EQ(COM_GRASS_Create("level", 500), nullptr);
  Put(Data("level/grass/tuft.bes"), "bes 1\nnode object tuft\nbox 0.1 0.1 0.4  0 0 0.2\nend\n");
  COM_ColMat_InitFromIni();
  // The two letters are packed with the first in the low byte. The half of the ground where y is
  // above 0 has this material, the other half does not.
  COM_COLMAT_GetFromName('G' | 'R' << 8, 1)->grow_type = 'a';
  ground = Model("bes 1\nnode object ground\nplane 20 20  0 -10 0\nmat GR\nplane 20 20  0 10 0\nend\n");
  COL_BuildOCT_from_NOD_1(ground.get());
  COL_BuildOCT_from_NOD_2("level", COL_FILES_WRITTEN);
  s_GRASS* grass = COM_GRASS_Create("level", 500);
  // The camera stands on the border of the halves, so turning round leaves just the bare one in
  // view.
  for (const float ahead : {1.0f, -1.0f}) {
    Look({0, 0, 1}, {0, ahead, 0});
    Clear();
    COM_GRASS_Render(grass);
    EXPECT_EQ(driver.Triangles() > 0, ahead > 0);
  }
  COM_GRASS_Release(grass);
  COM_ColMat_Release();
}

TEST_F(MarkTest, MarksNeverExceedTheirBuffer) {
  s_I3D_VtxWT vtx[4] = {};
  // A marker just past the room for one triangle. With two faces under the point, only one may be
  // written, and the marker must survive.
  vtx[3].u = 77;
  s_TPR_Request mark;
  mark.eye = {0, 0, 1};  // on the edge between the ground's two triangles
  mark.size = 0.2f;
  mark.facing = -0.39f;
  mark.offset = 0.001f;
  mark.limit = 1;
  mark.vtx = vtx;
  COM_TPR_calculate(&mark);
  EXPECT_EQ(mark.made, 1u);
  EXPECT_EQ(vtx[3].u, 77);
  EXPECT_NEAR(vtx[0].p.z, 0.001f, 1e-5f);
  mark.eye = {0, 0, -1};  // from below
  COM_TPR_calculate(&mark);
  EXPECT_EQ(mark.made, 0u);
}

TEST_F(SceneTest, EffectsEndAndForgetTheirNode) {
  Put(Data("ini/teff.ini"), "[effects]\n1 = dust\n2 = far blast, explosion\n");
  PTC_Init();
  EXPECT_STREQ(teff[2].name, "far blast");
  EXPECT_GT(teff[2].nsub, teff[1].nsub);
  // Effect 0, a number that has no effect and a place that is not a number: each must be ignored.
  PTC_Create_Static(0, {0, 5, 0}, 1, 1);
  PTC_Create_Static(4711, {0, 5, 0}, 1, 1);
  PTC_Create_Static(1, {NAN, 5, 0}, 1, 1);
  EXPECT_EQ(PTC_Count(), 0u);
  PTC_Create_Static(1, {0, 5, 0}, 1, 1);
  EXPECT_GT(PTC_Count(), 5u);
  for (int i = 0; i < 40; i++) PTC_DoTick(0.1f);
  EXPECT_EQ(PTC_Count(), 0u);

  t_Node nod = Wall(3);
  COM_Create_PtcExt(1, nod.get(), 10, 0.1f, 1, 1, 1, nullptr, 0);
  COM_PtcExt_DoTick(0.1f);
  const u32 n = PTC_Count();
  EXPECT_GT(n, 0u);
  nod.reset();
  COM_PtcExt_DoTick(0.1f);
  EXPECT_EQ(PTC_Count(), n);
  PTC_Release(true);
  EXPECT_EQ(teff[1].name[0], 0);
}

TEST_F(SceneTest, SmokeComesAndGoesByDegreesBeforeWhoWalksThroughIt) {
  Put(Data("ini/teff.ini"), "[effects]\n1 = smoke\n");
  const s_lig_scene_lighting day{{0.5f, 0.5f, 0.5f}, {0, 0, -1}, {0.8f, 0.8f, 0.8f}};
  COM_REN_SetSceneLighting(&day);
  PTC_Init();
  PTC_Create_Static(1, {0, 2, 0}, 4, 1);
  const t_Node wall = Wall(30);
  I3D_CameraProp camera;
  camera.dir = {0, 1, 0};
  camera.near_ = 0.1f;
  camera.far_ = 200;
  camera.fov = 1.5707963f;
  int before = -1, most = 0;
  // Walks through the cloud at y = 2 in steps of 0.04 and keeps the largest jump in green between
  // neighbouring frames; -1 marks that there is no frame before the first.
  for (; camera.pos.y < 4; camera.pos.y += 0.04f) {
    REN_SetCamera(&camera);
    driver.SetCamera(&camera);
    Frame({wall.get()});
    PTC_Render(0);
    const int green = static_cast<int>(Middle() >> 8 & 255);
    if (before >= 0) most = std::max(most, std::abs(green - before));
    before = green;
  }
  EXPECT_LT(most, 15);
  PTC_Release(true);
}

TEST_F(SceneTest, AtNightLeavesAndDustAreDarkUnlessALampIsNear) {
  Put(Data("ini/teff.ini"), "[effects]\n1 = dust\n");
  PTC_Init();
  PTC_Create_Static(1, {0, 3, 0}, 4, 0);
  PTC_DoTick(0.01f);
  const t_Node leaf = Model("bes 1\nnode object leaf\nnocol\noflags 0x6000\nbox 2 0.1 2  0 3 0\nend\n");
  for (const bool dust : {false, true}) {
    const auto seen = [&](float light) {
      const s_lig_scene_lighting scene{{light, light, light}, {0, 0, -1}, {0, 0, 0}};
      COM_REN_SetSceneLighting(&scene);
      if (dust) {
        Frame({});
        PTC_Render(0);
      } else {
        Frame({leaf.get()});
      }
      return Middle() >> 8 & 255;
    };
    const u32 by_day = seen(0.8f);
    EXPECT_GT(by_day, 50u);
    // More light than by day must not make them brighter, while 0.1 must leave less than a third.
    EXPECT_EQ(seen(2), by_day);
    EXPECT_LT(seen(0.1f), by_day / 3);
    s_lig_light lamp;
    lamp.radius = 4;
    lamp.flags = LF_OWN_POSITION;
    lamp.position = {0, 1, 0};
    COM_ExLight_Add(&lamp, 0.5f);
    EXPECT_GT(seen(0.1f), by_day / 2);
    // Otherwise the lamp would light the dust's turn as well.
    COM_ExLights_Release();
  }
  PTC_Release(true);
}

TEST_F(SceneTest, MoviesRunByTheClock) {
  Put(Data("fmv/end.txt"), "2 credits\n0.5 last\n");
  Put(Data("fmv/end.bst"), "0.5 1 Café au bord du fleuve\n");
  Put(Data("fmv/bad.txt"), "soon credits\n");
  Put(Data("fmv/places.bst"), "BST 1 2 3\n");
  clk::Manual(1);
  s_VIDEO* movie = COM_Video_Init("fmv\\end.txt");
  ASSERT_TRUE(movie);
  // In nanoseconds. The two parts last 2 + 0.5 = 2.5 seconds: 2.4 is before the end, 2.6 after it.
  clk::Advance(2'400'000'000);
  EXPECT_FALSE(COM_Video_IsFinished(movie));
  clk::Advance(200'000'000);
  EXPECT_TRUE(COM_Video_IsFinished(movie));
  COM_Video_Release(movie);
  clk::Manual(0);
  EXPECT_EQ(COM_Video_Init("fmv\\bad.txt"), nullptr);
  EXPECT_EQ(COM_Video_Init("fmv\\none.txt"), nullptr);

  s_BST* subtitles = COM_VideoBST_Init("fmv\\end.bst");
  ASSERT_TRUE(subtitles);
  // Seen at 0, 0.6 and 1.2 seconds: the text stands from 0.5 to 1, so the second number is an end
  // and not a length.
  for (int shown : {0, 1, 0}) {
    Clear();
    COM_VideoBST_Render(subtitles);
    // The file's two UTF-8 bytes for the accented letter have become the single byte E9.
    EXPECT_EQ(driver.HasText("Caf\xE9"), shown);
    EXPECT_EQ(driver.HasText("fleuve"), shown);
    EXPECT_FALSE(driver.HasText("du fleuve")) << "it is wider than the picture";
    COM_VideoBST_TimeStep(subtitles, 0.6f);
  }
  COM_VideoBST_Release(subtitles);
  EXPECT_EQ(COM_VideoBST_Init("fmv\\places.bst"), nullptr);
}

}  // namespace

/*
 * Plants, rain, light and level settings are tested in a running level, with the yard as the
 * scene. Much of this turns on data files kept beside the level: a test reads one, spoils or
 * replaces it, initialises again and looks whether the file was kept or made anew. The rest
 * changes global state such as the scene's light or a water material and checks that it returns to
 * the level's own values. The tests advance time themselves, through Seconds or by calling Tick.
 */
#include "base/random.h"
#include "engine/files/block_fields.h"
#include "engine/physics/materials.h"
#include "engine/render/scene_draw.h"
#include "game/frame/level_start.h"
#include "game/level/light_switch.h"
#include "game/level/rain.h"
#include "game/scene/level_info.h"
#include "game/scene/special_objects.h"
#include "game/scene/vegetation/vegetation.h"
#include "game/scene/water_types.h"
#include "game/script/functions/world.h"
#include "tests/game/scene/yard.h"

class Surroundings : public c_Yard {
 protected:
  void SetUp() override { ASSERT_TRUE(StartLevel(YARD)); }
  static std::string Data(const std::string& name) { return "levels\\test\\data\\yard\\" + name; }
  static void WriteText(const std::string& path, std::string_view text) { Write(path, {text.begin(), text.end()}); }

  // Lets the game run for 0.4 seconds before asking, then counts the plants' spheres met along one
  // line over the bed. The count can't exceed GROW_SPHERES.
  u32 SpheresAcrossBed() {
    Seconds(0.4f);
    s_COM_EffSph* found[GROW_SPHERES];
    return GAM_GROW_CollectSpheres({-20, 9, 0.4f}, {20, 0, 0}, found, GROW_SPHERES);
  }
};

TEST_F(Surroundings, PlantsCoverTheirGroundAndComeBackFromTheirFile) {
  const u32 spheres = SpheresAcrossBed();
  EXPECT_NEAR(spheres, 8, 2);  // one every 2 metres
  EXPECT_GT(BES_REN_Stats().specials, 0u);
  const t_Bytes good = Read(Data("grow.dat"));
  // Initialising with a good file must give the same plants and leave the file as it is.
  GAM_GROW_InitLevel();
  EXPECT_EQ(SpheresAcrossBed(), spheres);
  EXPECT_EQ(Read(Data("grow.dat")), good);

  // Whoever makes them anew has the same ones: behind a bush that only one machine has nobody is hidden.
  Write(Data("grow.dat"), WithWord(good, good.size() - 8, 1));
  // Another random seed must not matter: the file made anew has to equal the first byte for byte.
  crt_srand(5);
  GAM_GROW_InitLevel();
  EXPECT_EQ(Read(Data("grow.dat")), good) << "that was for other faces";

  // Steps over the first model's name with its closing zero and 32 more bytes, to reach places in
  // the middle of the file. Each variant below spoils one word or drops the last byte, and must
  // lead to a new file with plants in it.
  const size_t squares = Find(good, ".bes") + 5 + 32;
  for (const t_Bytes& bad :
       {WithWord(good, 0, 2), WithWord(good, 4, 133), WithWord(good, squares - 4, 9),
        WithWord(good, squares + 4, 0x10000000), WithWord(good, good.size() - 16, 1), Cut(good, good.size() - 1)}) {
    Write(Data("grow.dat"), bad);
    GAM_GROW_InitLevel();
    EXPECT_NE(Read(Data("grow.dat")), bad);
    EXPECT_GT(SpheresAcrossBed(), 0u);
  }

  Write(Data("grow\\a\\weed.bes"), Read(Data("grow\\a\\shrub.bes")));
  GAM_GROW_InitLevel();
  EXPECT_GT(Read(Data("grow.dat")).size(), good.size()) << "a newer map may have more plants";

  // An empty model file can't be read. The file written with it present must then be accepted by
  // the next start and not be made again.
  Write(Data("grow\\a\\torn.bes"), {});
  GAM_GROW_UpdateFile();
  const t_Bytes lit = Read(Data("grow.dat"));
  GAM_GROW_InitLevel();
  EXPECT_EQ(Read(Data("grow.dat")), lit) << "one that can't be read costs the others their light";
}

TEST_F(Surroundings, PlantsWhoseModelIsGoneAreMadeAnewOnlyWhenAskedFor) {
  t_Bytes bytes = Read(Data("grow.dat"));
  // The file now names a model "xhrub" that does not exist.
  bytes[Find(bytes, "shrub")] = 'x';
  Write(Data("grow.dat"), bytes);
  // No has to come first: after Yes the file is made anew and there would be nothing left to ask.
  for (const int answer : {IDNO, IDYES}) {
    desk::Answer(answer);
    GAM_GROW_InitLevel();
    EXPECT_EQ(SpheresAcrossBed() > 0, answer == IDYES);
  }
}

TEST_F(Surroundings, RainFallsAlikeAtAnyFrameRateAndSplashesOnSoftGround) {
  Seconds(0.5f);
  EXPECT_TRUE(std::ranges::any_of(Screen().Log(),
                                  [](const s_DrawRec& r) { return r.texture.find("rain") != std::string::npos; }));
  // Runs three seconds of rain in steps of one frame: 150 ticks of 0.02 s at a rate of 50, 1200
  // ticks of 0.0025 s at 400. The number of drops afterwards may differ by a fifth.
  const auto drops_at = [](int rate) {
    for (int i = 0; i < 3 * rate; i++) GAM_rain.Tick(1.0f / static_cast<float>(rate));
    return static_cast<double>(GAM_rain.GetDrops().size());
  };
  const double slow = drops_at(50);
  EXPECT_GT(slow, 500);
  EXPECT_NEAR(drops_at(400), slow, slow / 5);
  for (const s_GAM_RainDrop& drop : GAM_rain.GetDrops()) {
    // A drop knows its whole path beforehand, so the landing point can be computed while it is
    // still falling. It must lie on the ground at height 0.
    const c_Vector3 landing = drop.start + drop.direction * drop.length;
    ASSERT_NEAR(landing.z, 0, 0.1f);
    if (std::fabs(landing.x + 2) < 0.3f || std::fabs(landing.y - 2) < 0.3f) continue;  // the bed's edges
    // The bed is the corner with x below -2 and y above 2; a drop splashes there and nowhere else.
    ASSERT_EQ(drop.splash != 0, landing.x < -2 && landing.y > 2);
  }
}

TEST_F(Surroundings, ADownpourFallsWithoutBreaks) {
  constexpr int DENSITY = 6;
  Entity("shower")->special->rain.values[DENSITY] = 30;
  // Initialised again so that the new density takes effect.
  GAM_rain.Init();
  for (int i = 0; i < 200; i++) {
    GAM_rain.Tick(0.02f);
    const auto is_high = [](const s_GAM_RainDrop& drop) { return drop.travelled < 2; };
    // The first 100 ticks, 2 seconds, let the rain build up. From then on each tick needs more
    // than 200 drops near the start of their fall, so a pause shows at once even while older drops
    // are still on their way.
    if (i < 100) continue;
    ASSERT_GT(std::ranges::count_if(GAM_rain.GetDrops(), is_high), 200);
  }
}

TEST_F(Surroundings, RainKeepsItsFileUntilTheAreaMovesOrTheFileIsDamaged) {
  const std::string path = Data(FMT_Text("rain%d.dat", Entity("shower")->entity));
  const t_Bytes good = Read(path);
  GAM_rain.Init();
  EXPECT_EQ(Read(path), good);
  for (const t_Bytes& bad : {WithWord(good, 80, 0x40000000), WithWord(good, 88, 0x40000000), Cut(good, 200)}) {
    Write(path, bad);
    GAM_rain.Init();
    EXPECT_NE(Read(path), bad);
  }
  // The file on disk fits the old place. The area must follow the entity: its left edge at -10 is
  // 15 from the new x of 5.
  Entity("shower")->pos->SetPos(5, 0, 12);
  GAM_rain.Init();
  EXPECT_NEAR(GAM_rain.GetAreas().at(0).min_x, -10, 0.01f);
}

TEST_F(Surroundings, LightBlendsAndIsTheLevelsOwnAgainAtItsEnd) {
  const s_ED_SceneLight day = ED_scene_light;
  const u32 sky = COM_REN_GetBackgroudFogColor();
  s_ED_SceneLight night = day;
  night.fog.end = 0;
  night.fog.colour = 0x102030;
  GAM_light_switch.Start(night, 2);
  Seconds(1);
  // One of two seconds has passed, so the fog's end is about halfway between the day's value and
  // 0.
  EXPECT_NEAR(ED_scene_light.fog.end, day.fog.end / 2, 10);
  const u32 dusk = COM_REN_GetBackgroudFogColor();
  // Compares the lower three bytes only; the top byte of a colour does not count.
  const auto looks_like_fog = [] { return !((COM_REN_GetBackgroudFogColor() ^ ED_scene_light.fog.colour) & 0xFFFFFF); };
  EXPECT_TRUE(looks_like_fog());
  s_ByteWriter saved;
  GAM_light_switch.Save(s_SAV_Writer(saved));
  // The background is set to another colour between saving and loading, so the dusk below must
  // have been restored by Load.
  COM_REN_SetBackgroudFogColor(sky);
  s_ByteReader in(saved.bytes);
  GAM_light_switch.Load(s_SAV_Reader(in));
  EXPECT_EQ(COM_REN_GetBackgroudFogColor(), dusk);
  GAM_light_switch.Tick(0.1f);
  EXPECT_TRUE(looks_like_fog());
  GAM_ChangeEditor_Game(1, 1, 1, 0);
  // A tick after the change must not carry the blend on: the light and the background are those
  // from before Start.
  GAM_light_switch.Tick(0.5f);
  EXPECT_EQ(ED_scene_light.fog.end, day.fog.end);
  EXPECT_EQ(COM_REN_GetBackgroudFogColor(), sky);
}

TEST_F(Surroundings, WhatIsNotTheLightOfASceneChangesNone) {
  const c_Vector3 sun = ED_scene_light.light.colour2;
  // The yard's scene file exists but is not a light file, so it must be refused with a message and
  // without a partial change.
  SC_SwitchSceneSCS(YARD, 0);
  EXPECT_TRUE(Told("is not the light of a scene"));
  EXPECT_EQ(ED_scene_light.light.colour2, sun);
}

TEST_F(Surroundings, SettingsColourTheWaterAndPaintTheViewForOneLevelOnly) {
  WriteText(Data("level.ini"),
            "VIS_use = 1\nVIS_ext = 1, 0, 10\nWATER_fog = ZZ, 1, 2, 3, 0, 0, 0, 0, 9\n"
            "WATER_fog = WA, 1, 2, 3, 0, 0, 0, 0, 7\n");
  t_Bytes picture = {0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 3, 0, 1, 0, 24, 0};  // 3 by 1 pixels, the origin last
  // Three pixels in blue, green, red order. The greens 20 and 60 are read as hundredths: x = 0
  // gives 0.6, and x = -1.5, halfway between the two, gives 0.4.
  picture.insert(picture.end(), {0, 20, 0, 0, 60, 0, 255, 255, 255});
  Write(Data("level.tga"), picture);
  ASSERT_TRUE(ED_SCN_Init(YARD, 1, 0));
  // The line with the unknown material is reported and skipped; the WA line after it still takes
  // effect.
  EXPECT_TRUE(Told("material ZZ is not found"));
  // A material's name is two letters in one number, the first in the low byte. The pointer is used
  // across the level changes below, where it must show the level's own values coming back.
  const c_COM_ColMat* water = COM_COLMAT_GetFromName('W' | 'A' << 8, 1);
  EXPECT_EQ(water->fog_colour, 0x010203u);
  EXPECT_EQ(GAM_LevelWaterDepth, 7);
  EXPECT_NEAR(GAM_level_info.LookupVisibility(-1.5f, 0, 1), 0.4f, 0.001f);
  EXPECT_NEAR(GAM_level_info.LookupVisibility(0, 0, 1), 0.6f, 0.001f);
  EXPECT_EQ(GAM_level_info.LookupVisibility(0, 0, 11), 1);
  EXPECT_EQ(GAM_level_info.GetVisibility(), 1);
  ASSERT_TRUE(ED_SCN_Init(TEST_LEVEL, 1, 0));
  EXPECT_EQ(water->water[4], 5);

  GAM_LeaveGame();
  // The fifth value, 6, must arrive in water[4] when the game starts and give way to 5 when it is
  // left.
  ED_water_types = {{.material = 'W' | 'A' << 8, .values = {1, 2, 3, 4, 6}}};
  ASSERT_TRUE(GAM_StartGame(1, 1, 0));
  EXPECT_EQ(water->water[4], 6);
  GAM_LeaveGame();
  EXPECT_EQ(water->water[4], 5);
}

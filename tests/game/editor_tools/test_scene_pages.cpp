// The pages and dialogs for what holds for the whole scene, and the records that scene files bring.
#include "base/bytes.h"
#include "game/core/level_folder.h"
#include "game/editor/save_as.h"
#include "game/scene/lighting.h"
#include "game/scene/special_objects.h"
#include "tests/game/editor_tools/pages.h"

using ScenePages = c_PageUser;

// Changes the light through the page's fields and buttons, then follows it to the renderer, out to
// files and back, and through saving. The fog start is not typed, so it must stay at 0.35.
TEST_F(ScenePages, TheLightChangesWhereItIsTypedAndNowhereElse) {
  ED_scene_light.fog.start = 0.35f;
  const c_Vector3 sun = ED_scene_light.light.dir;
  ED_WIN_ShowPage(TAB_SCENE);
  Enter(1059, "0");
  Enter(1135, "51");
  EXPECT_GT(ED_scene_light.light.colour2.x, 0.5f);
  Enter(1059, "249");
  desk::Step(Page(), 1133, 1);
  // The picker's colour has red in its lowest byte, so 0x030201 is kept as 0xFF010203, with full
  // alpha.
  desk::PickColour(0x030201);
  Press(1037);
  Press(1042);
  s_lig_scene_lighting light;
  COM_REN_GetSceneLighting(&light);
  EXPECT_TRUE(IsNear(light.colour2, {0.2f, 0.7f, 0.68f}));
  EXPECT_EQ(light.dir, -sun);
  EXPECT_EQ(ED_scene_light.fog.start, 0.35f);

  Enter(1143, "77");
  desk::PickFile({"evening"});
  Press(1041);
  Enter(1059, "90");
  // The good file comes first and brings 250 back over the 90; the 80 zero bytes must then leave
  // that 250 standing. In the other order a wrong load would be hidden by the good one.
  Write("sector.scs", std::string(80, 0));
  for (const char* file : {"evening.scs", "sector.scs"}) {
    desk::PickFile({file});
    Press(1043);
  }
  EXPECT_EQ(Text(1059), "250");
  SaveAndOpen();
  EXPECT_EQ((t_Names{Text(1135), Text(1143)}), (t_Names{"51", "77"}));
  EXPECT_EQ(ED_scene_light.light.dir, -sun);
  EXPECT_EQ(ED_scene_light.far_clip, 250);
  EXPECT_EQ(ED_scene_light.aux_colour, 0xFF010203);
}

TEST_F(ScenePages, TheSceneTakesOnlyNamesAndDistancesThatItCanHave) {
  ED_WIN_ShowPage(TAB_SCENE_PROPS);
  EXPECT_FALSE(WasTold("WARNING"));
  const struct {
    int id;
    const char *typed, *shown;
  } cases[] = {{1052, "300", "300.00"}, {1052, "0", "300.00"}, {1053, "..\\up", "yard"}, {1053, "night", "night"}};
  // The rows build on each other: 0 is refused and the field goes back to the 300.00 of the row
  // before, and a path that leads upwards gives way to the current name.
  for (const auto& [id, typed, shown] : cases) {
    desk::Type(Page(), id, typed);
    SendMessage(Page(), WM_COMMAND, IDOK, 0);
    EXPECT_EQ(Text(id), shown) << typed;
  }
  // Control 1052 is the name here, unlike on the page. The name with a backslash is refused, and
  // the dialog must stay open for the second try.
  desk::OnDialog("IDD_ED_SCENEPROPS", [](s_WND* dialog) {
    for (const char* name : {"a\\b", "evening"}) {
      desk::Type(dialog, 1052, name);
      desk::Click(dialog, IDOK);
    }
  });
  ED_SceneProperties();
  Enter(1054, "By the river");
  Enter(1055, "2.5");
  EXPECT_TRUE(WasTold("WARNING"));
  Choose(1373, 2);
  SaveAndOpen();
  ED_WIN_OnSelChanged(TAB_SCENE_PROPS);
  EXPECT_EQ((t_Names{Text(1052), Text(1053), Text(1054), Text(1055), Text(1373)}),
            (t_Names{"300.00", "evening", "By the river", "2.500000", "HIGH"}));
  const std::string& script = Data<s_BES_ScrHelper>("watch").script;
  EXPECT_TRUE(script.starts_with("levels\\test\\data\\evening\\") && FS_FileExists(script.c_str())) << script;
}

// Who tries a name loses nothing by it.
TEST_F(ScenePages, ASubLevelThatHasFilesIsUsedAsItIs) {
  const auto script = [](const std::string& name) { return "levels\\test\\data\\" + name + "\\scripts\\level.scr"; };
  const std::string own = ReadFile(script("yard").c_str());
  Write(script("hill").c_str(), "the hill's");
  ED_WIN_ShowPage(TAB_SCENE_PROPS);
  for (const char* name : {"hill", "yard", "hill", "yard"}) {
    desk::Type(Page(), 1053, name);
    SendMessage(Page(), WM_COMMAND, IDOK, 0);  // nobody answers a question
    EXPECT_EQ(GAM_sub_level, name);
  }
  EXPECT_EQ(ReadFile(script("hill").c_str()), "the hill's");
  EXPECT_EQ(ReadFile(script("yard").c_str()), own);

  // The helper points into hill while the scene is in yard. The frame makes that a step of its
  // own, so the undo takes back the value typed later and must not turn the path to yard.
  Data<s_BES_ScrHelper>("watch").script = script("hill");
  ED_scene.MarkChanged();
  Frames(1);
  Enter(1055, "2");
  Frames(1);
  ED_scene.Undo();
  EXPECT_EQ(Data<s_BES_ScrHelper>("watch").script, script("hill")) << "a step that has nothing to do with it";
}

// The step undone is older than the move to another level, yet the script's path must lead into
// the folder that the scene has now.
TEST_F(ScenePages, AStepFromBeforeTwoMovesLeavesALevelItsScripts) {
  ED_WIN_ShowPage(TAB_SCENE_PROPS);
  desk::Type(Page(), 1053, "evening");
  SendMessage(Page(), WM_COMMAND, IDOK, 0);
  Frames(1);
  ASSERT_TRUE(ED_SCN_SaveAs("levels\\hill\\hill.sco"));
  ED_scene.Undo();
  const std::string& script = Data<s_BES_ScrHelper>("watch").script;
  EXPECT_TRUE(script.starts_with("levels\\hill\\data\\hill\\scripts\\")) << script;
}

TEST(SpecialObjects, AChunkIsReadByItsOwnLength) {
  // A header of two words and seven words of data make 36 bytes. Word n holds n, so the last field
  // that the reader knows is 7.
  constexpr u32 OLD_SECTOR = 36, ITS_SIZE = 8 + 28;
  // 32 bytes lack the seventh word, 40 have one more to be skipped, and 1000 exceed the 44
  // written, so that load fails and the reader stays at 0.
  for (const u32 length : {ITS_SIZE - 4, ITS_SIZE, ITS_SIZE + 4, 1000u}) {
    s_ByteWriter out;
    out.U32(OLD_SECTOR);
    out.U32(length);
    for (u32 word = 1; word <= 9; word++) out.U32(word);
    s_NOD nod;
    nod.flags = NF_SPECIAL_OBJECT;
    s_ByteReader in(out.bytes);
    const bool fits = length <= out.bytes.size();
    const auto last = length < ITS_SIZE ? s_ED_SpecialObjData().sector.preset_id : 7;  // what it lacks is as at first
    ASSERT_EQ(ED_SpecialObj_LoadData(&nod, in), fits) << length;
    EXPECT_EQ(in.position, fits ? length : 0);
    EXPECT_TRUE(!fits || (nod.special->sector.preset_id == last && !nod.special->sector.sector_switch));
    ED_SpecialObj_FreeData(&nod);
  }
}

/*
 * Saves the yard while things are moving, loads it again and checks that play goes on from the
 * same state; other tests give the loader changed, damaged and old files. The fixture leaves its
 * save in SAVE, and most tests write over that file, so the last write decides what the next load
 * sees. PlayOn() runs to a fixed count of the level script's ticks and returns where things are by
 * then, and ExpectToGoOnAs() compares two such runs. BlockAt() finds the block in which a test
 * changes a word.
 */
#include <cstring>
#include <fstream>

#include "engine/core/calling_off.h"
#include "engine/script/script.h"
#include "game/ai/hideout.h"
#include "game/characters/player.h"
#include "game/frame/frame.h"
#include "game/frame/level_start.h"
#include "game/frame/manager.h"
#include "game/frame/menu_slots.h"
#include "game/frame/save_and_load.h"
#include "game/level/physics/doors.h"
#include "game/level/save_format.h"
#include "game/menus/master_menu.h"
#include "game/players/who_plays.h"
#include "game/scene/node_kinds.h"
#include "tests/game/scene/yard.h"

class SaveGames : public c_Yard {
 protected:
  static constexpr const char* SAVE = "Saves\\save0.k3g";
  static constexpr size_t FIRST_BLOCK = SAV_HEADER_SIZE + SAV_PICTURE_SIZE;

  // The door swings, the crate is in the air, the pane has a hole.
  void SetUp() override {
    ASSERT_TRUE(StartLevel(YARD));
    Seconds(1);
    Do("key W 0.5");
    Seconds(1);
    AskToOpenDoor();
    HitPane();
    Throw(Body("crate"), {8, 8, 5}, {2, 0, 0});
    Seconds(0.2f);
    // Without a name the next free one is taken, which is SAVE as long as there are no others.
    ASSERT_TRUE(GAM_SAV_Save(nullptr, nullptr));
  }

  struct s_Outcome {
    c_Vector3 crate, player;
    float door;
    u32 ticks[3];
  };
  // Plays to the same moment by the level script's count: one that began again would take twice as long.
  s_Outcome PlayOn() {
    EXPECT_TRUE(Until([] { return !GAM_IsLevelLoading(); }));
    EXPECT_TRUE(Until([] { return GAM_script_globals[LEVEL_TICKS] >= 12; }, 3.5f));
    const c_GNT_player* player = GNT_players->GetLocalNetPlayer();
    // Without a character the place is one far from the yard, so the comparison fails instead of
    // reading through null.
    return {State(Body("crate")).pos,
            player && player->character ? player->character->GetPos() : c_Vector3(99, 99, 99),
            Door().open,
            {GAM_script_globals[LEVEL_TICKS], GAM_script_globals[CRATE_TICKS], GAM_script_globals[WATCH_TICKS]}};
  }
  void ExpectToGoOnAs(const s_Outcome& first) {
    const s_Outcome second = PlayOn();
    EXPECT_LT(second.crate.Dist(first.crate), 0.05f);
    EXPECT_LT(second.player.Dist(first.player), 0.05f);
    EXPECT_NEAR(second.door, first.door, 0.02f);
    for (int i = 0; i < 3; i++) EXPECT_NEAR(second.ticks[i], first.ticks[i], 1) << i;
    // The piece that was falling when the game was saved does not come back, while the other seven
    // still hang.
    EXPECT_EQ(Fragments(), "-HHHHHHH");
    EXPECT_EQ(GNT_doors.FindDoor(Body("door")), &Door());
    const s_sphere* known[4];
    // Goes in as the room in the array and comes back as the number found. More than one would
    // mean that loading had entered the door again beside the old entry.
    u32 count = std::size(known);
    GM_entities.GetInterestPoints({Door().GetHandlePos(), 0.1f}, known, &count);
    EXPECT_EQ(count, 1u) << "soldiers look at the door now and then";
  }
  // Steps from block to block by the length in each second word. The id must be in the file, as
  // nothing else ends the walk.
  static size_t BlockAt(const t_Bytes& bytes, u32 id) {
    size_t at = FIRST_BLOCK;
    while (Word(bytes, at) != id) at += Word(bytes, at + 4);
    return at;
  }
};

TEST_F(SaveGames, GoOnFromTheSameState) {
  const s_Outcome first = PlayOn();
  // These two make sure that the first run has something to compare: a door that has swung and a
  // player who has walked.
  ASSERT_GT(first.door, 0.3f);
  ASSERT_GT(first.player.y, 0.5f);
  Events();
  ASSERT_TRUE(GAM_SAV_Load(SAVE));
  // The running level is ended first, with the crate and the watch before the level. Then the
  // loaded one is told in the opposite order, the level first.
  EXPECT_EQ(Events(), "crate 2, watch 2, level 6, level 7, crate 3, watch 4, ");
  const c_Vector3 flying = State(Body("crate")).pos;
  ASSERT_TRUE(Until([] { return !GAM_IsLevelLoading(); }));
  EXPECT_LT(State(Body("crate")).pos.Dist(flying), 0.01f) << "nothing happens behind the loading screen";
  ExpectToGoOnAs(first);

  ASSERT_EQ(Stop(), EXIT_GOOD);
  // The globals outlive the stopped game, so they are cleared. What is found after the start can
  // then only come from the file.
  GAM_script_globals = {};
  ASSERT_TRUE(Start({"--load", SAVE}));
  ExpectToGoOnAs(first);
}

TEST_F(SaveGames, GoOnWithScriptsThatHaveChangedUnlessTheStoryIsLost) {
  // Replaces the text from the first "int g_" to the next blank line in all three scripts and
  // compiles them. The new text must itself begin with "int g_" or the next call would not find
  // its place.
  const auto compile = [](const std::string& variables) {
    for (const char* const name : {"level", "crate", "watch"}) {
      const std::string script = std::string("levels\\test\\data\\yard\\scripts\\") + name;
      t_Bytes source = Read(script + ".c");
      std::string text(source.begin(), source.end());
      const size_t at = text.find("int g_"), end = text.find("\n\n", at);
      text.replace(at, end - at, variables);
      Write(script + ".c", {text.begin(), text.end()});
      const char* const wrong = SCR_CompileScript("dev\\compiler", (script + ".c").c_str(), (script + ".scr").c_str());
      ASSERT_EQ(wrong, nullptr) << wrong;
    }
  };
  const s_Outcome first = PlayOn();
  // The variables stand in another order with a new one among them, so values have to be matched
  // by name and not by position.
  compile("int g_more = 5, g_list[3], g_ticks;");
  ASSERT_TRUE(GAM_SAV_Load(SAVE));
  ExpectToGoOnAs(first);
  EXPECT_FALSE(Screen().HasText("This mission has changed"));

  s_GNT_PlayerInfo& looks = GNT_players->GetLocalNetPlayer()->info;
  looks.definition = looks.head = "gone";
  // This save is the one that all the loads below read. It knows g_more, g_list and g_ticks,
  // whatever the scripts declare by then.
  ASSERT_TRUE(GAM_SAV_Save(SAVE, nullptr));
  compile("int g_ticks;");
  ASSERT_TRUE(GAM_SAV_Load(SAVE));
  EXPECT_TRUE(Until([] { return GAM_script_globals[LEVEL_TICKS] > 12; }, 3)) << "nobody needs the others";
  EXPECT_TRUE(GNT_players->GetLocalNetPlayer()->character->model.head);
  // The save has a g_more that the script lacks, and the script a g_other that the save lacks.
  // That could be one variable renamed, so the player is asked.
  compile("int g_other, g_list[3], g_ticks;");
  ASSERT_TRUE(GAM_SAV_Load(SAVE));
  ASSERT_TRUE(Until([] { return GM_menus.IsMainOpen(); }, 3)) << "is it g_more?";
  GMENU_GetMasterMenu()->Click("box_no");
  EXPECT_TRUE(Until([] { return GAM_script_globals[LEVEL_TICKS] > 12; }, 3));

  // The define lets the rest of the script go on saying g_ticks while the variable has another
  // name, so the saved count finds no place.
  compile("int g_ticks_of_another_name;\n#define g_ticks g_ticks_of_another_name");
  ASSERT_TRUE(GAM_SAV_Load(SAVE));
  EXPECT_TRUE(Until([this] { return Screen().HasText("has to begin anew"); }, 5));
  EXPECT_TRUE(Until([this] { return Screen().HasText("to restart"); }, 5));
  Do("key F");
  EXPECT_TRUE(Until([] { return GM_manager.end_type == GM_END_NONE && GAM_script_globals[LEVEL_TICKS] == 1; }, 5));
}

TEST_F(SaveGames, BeginObjectsThatAreNewInTheLevelAndTellOfNewPeople) {
  Events();
  Entity("bed")->text = "CurLev:crate";
  ASSERT_TRUE(GAM_SAV_Load(SAVE));
  // The bed now has a script that the save knows nothing of, so it gets event 1 as at a first
  // start, after the others have got their loading events. Once it has been saved, it gets event 3
  // like the crate.
  EXPECT_TRUE(Events().ends_with("level 7, crate 3, watch 4, crate 1, "));
  ASSERT_TRUE(GAM_SAV_Save(SAVE, nullptr));
  ASSERT_TRUE(GAM_SAV_Load(SAVE));
  EXPECT_TRUE(Events().ends_with("crate 3, crate 3, watch 4, ")) << "only once";
  s_NOD* const area = Entity("watch");
  strcpy(area->dev_name, "w\xE4tch");  // as older games have saved it
  ASSERT_TRUE(GAM_SAV_Save(SAVE, nullptr));
  // The file keeps the name with its single byte, while the node now has the form that Entity()
  // finds as "wätch". Event 4 shows that the two are taken for the same area; after the real
  // renaming below it gets event 1.
  NOD_SetName(area, "w\xE4tch");
  ASSERT_TRUE(GAM_SAV_Load(SAVE));
  EXPECT_TRUE(Events().ends_with("crate 3, crate 3, watch 4, "));
  strcpy(Entity("wätch")->dev_name, "lookout");
  ASSERT_TRUE(GAM_SAV_Load(SAVE));
  EXPECT_TRUE(Events().ends_with("crate 3, crate 3, watch 1, "));
  Seconds(1);
  EXPECT_FALSE(GM_menus.IsMainOpen());

  strcpy(static_cast<s_GAM_PlayerNod*>(Entity("player")->data)->script, "guard");
  ASSERT_TRUE(GAM_SAV_Load(SAVE));
  ASSERT_TRUE(Until([] { return GM_menus.IsMainOpen(); }, 3));
  GMENU_GetMasterMenu()->Click("box_no");
  ASSERT_TRUE(Until([] { return !GM_menus.IsMainOpen(); }, 3));
  // Saves and loads at once, then tells whether the question comes up within a second.
  const auto asks = [this] {
    EXPECT_TRUE(GAM_SAV_Save(SAVE, nullptr) && GAM_SAV_Load(SAVE));
    return Until([] { return GM_menus.IsMainOpen(); }, 1);
  };
  EXPECT_FALSE(asks()) << "he knows it";
  strcpy(Entity("crate")->dev_name, "Player");
  GAM_LeaveGame();
  ASSERT_TRUE(GAM_StartGame(true, true, false));
  Seconds(1);
  EXPECT_FALSE(asks()) << "the guard has been there all the time";
}

TEST_F(SaveGames, ThatAreDamagedAreRefusedWhileTheGameGoesOn) {
  const t_Bytes good = Read(SAVE);
  const size_t doors = BlockAt(good, SAV_DOORS);
  // Faults in the first words or a very short file count as obsolete, those among the blocks as
  // damaged. A length of 0 matters most there: a walk by lengths would never get past such a
  // block.
  const struct {
    const char* message;
    t_Bytes bytes;
  } cases[] = {
      {"obsolete", WithWord(good, 4, 195)},
      {"obsolete", WithWord(good, 0, 0xFFFFFFF0)},
      {"obsolete", Cut(good, 100)},
      {"damaged", Cut(good, good.size() - 1)},
      {"damaged", Cut(good, doors)},
      {"damaged", WithWord(good, doors + 4, 0)},
      {"damaged", WithWord(good, doors, SAV_BODIES)},
      {"damaged", WithWord(good, BlockAt(good, SAV_LEVEL_PATH), 99)},
  };
  Events();
  for (const auto& [message, bytes] : cases) {
    Write(SAVE, bytes);
    EXPECT_FALSE(GAM_SAV_Load(SAVE));
    EXPECT_TRUE(Told(message)) << message;
  }
  // No script hears anything, so a file is refused before the running level is touched.
  EXPECT_EQ(Events(), "");
}

TEST_F(SaveGames, SkipUnknownBlocksAndStopAtOneThatLies) {
  const t_Bytes good = Read(SAVE);
  // An id that nobody knows is passed over by its length, and the rest still loads.
  Write(SAVE, WithWord(good, BlockAt(good, SAV_VISIBILITY), 33));
  EXPECT_TRUE(GAM_SAV_Load(SAVE));
  constexpr size_t HEAD = 8;  // of a block, and of each field: its length is the second word
  // The first field claims to be longer than its block. This comes to light only while the blocks
  // are being read, so what happens next depends on how far the loading has got.
  Write(SAVE, WithWord(good, BlockAt(good, SAV_DETECTORS) + HEAD + 4, 1000000));
  EXPECT_FALSE(GAM_SAV_Load(SAVE));
  EXPECT_TRUE(Told("next_ptr!=ptr"));
  EXPECT_EQ(GM_manager.end_type, GM_END_NONE);
  Write(SAVE, WithWord(good, BlockAt(good, SAV_LOUD_SHOTS) + HEAD + 4, 1000000));
  EXPECT_FALSE(GAM_SAV_Load(SAVE));
  EXPECT_TRUE(Told("next_ptr!=ptr"));
  EXPECT_EQ(GM_manager.end_type, GM_END_FAILED) << "a level without its player can be begun anew";
  Write(SAVE, WithWord(good, BlockAt(good, SAV_LEVEL_PATH) + 8, 0x5C2E2E5C));
  EXPECT_FALSE(GAM_SAV_Load(SAVE));
  EXPECT_TRUE(Told("does not start"));
  EXPECT_TRUE(GAM_IsGameMode()) << "the one that runs goes on";
  Write(SAVE, WithWord(good, BlockAt(good, SAV_MANAGER) + HEAD + 4, 1000000));
  GAM_SAV_Load(SAVE);
  ASSERT_TRUE(Until([] { return GM_menus.IsMainOpen(); })) << "no level is left";
  EXPECT_NE(std::u16string(GMENU_GetMasterMenu()->Find("box_text")->GetText()).find(u"damaged"), std::u16string::npos);
}

// It was made before fields had names. Its picture is cut out.
TEST_F(SaveGames, OfTheFirstVersionLoadWithoutWhatHasComeSince) {
  std::ifstream kept("tests/game/scene/kept/yard.k3g", std::ios::binary);
  t_Bytes save{std::istreambuf_iterator<char>(kept), {}};
  // Zeros stand in for the picture, because the blocks are looked for at a fixed distance behind
  // the header.
  save.insert(save.begin() + SAV_HEADER_SIZE, SAV_PICTURE_SIZE, 0);
  Write(SAVE, save);
  ASSERT_TRUE(GAM_SAV_Load(SAVE));
  EXPECT_LT(State(Body("crate")).pos.Dist({8.4f, 8, 4.8f}), 0.02f);
  EXPECT_LT(GNT_players->GetLocalNetPlayer()->character->GetPos().Dist({0, 1.412f, 0}), 0.01f);
  EXPECT_NEAR(Door().open, 0.178f, 0.01f);
  EXPECT_EQ(GAM_script_globals[LEVEL_TICKS], 6u);
  EXPECT_EQ(Fragments(), "-HHHHHHH");
  EXPECT_GT(PlayOn().door, 0.9f);

  t_Bytes older = Cut(save, FIRST_BLOCK);  // nor had it all blocks
  for (size_t at = FIRST_BLOCK; at < save.size(); at += Word(save, at + 4))
    if (Word(save, at) <= SAV_PHYSICS_OBJECTS) older.insert(older.end(), &save[at], &save[at] + Word(save, at + 4));
  // Makes sure that some blocks really were left out, or the second load would only repeat the
  // first.
  ASSERT_LT(older.size(), save.size());
  Write(SAVE, older);
  ASSERT_TRUE(GAM_SAV_Load(SAVE));
  EXPECT_NEAR(PlayOn().ticks[0], 12, 1);
}

TEST_F(SaveGames, TakeTheNextFreeNameAndLeaveTheOldFileWhenTheyFail) {
  const t_Bytes old = Read(SAVE);
  const u32 words[3] = {3170, 3171, 0};
  ASSERT_TRUE(GAM_SAV_Save(nullptr, words));
  s_GAM_SAV_Header header;
  ASSERT_TRUE(GAM_SAV_ReadHeader("Saves\\save1.k3g", &header));
  EXPECT_EQ(header.text2, 3171u);
  // The open file stops the save from being written. Cancelling it instead of closing it leaves
  // the old contents in place.
  FILE* in_the_way = fopen_safe(SAVE, "wb");
  EXPECT_FALSE(GAM_SAV_Save(SAVE, nullptr));
  fcancel_safe(in_the_way);
  EXPECT_EQ(Read(SAVE), old);

  std::vector<u8> code;
  ASSERT_EQ(SCR_CompileText("endless.c", "int OnEvent(int *e) { while (1); }", &code), nullptr);
  const u32 endless = SCR_LoadMem(code.data(), static_cast<u32>(code.size()), "endless.c");
  int event = 0;
  SCR_SetBudget(~0u);
  // The script never ends by itself. This callback calls it off in the middle of its event, and
  // after that no save may be made.
  COM_OnLongWork([](bool) { return true; });
  SCR_ExecScript(endless, &event);
  // The callback and the budget are put back, or later scripts would be called off as well.
  COM_OnLongWork({});
  SCR_SetBudget(0);
  SCR_DeleteScript(endless);
  EXPECT_FALSE(GAM_SAV_Save(SAVE, nullptr)) << "the half of an event";
  EXPECT_EQ(Read(SAVE), old);
}

// Settings, profiles and the console.
#include "engine/core/utf8.h"
#include "engine/files/ini.h"
#include "engine/render/scene_draw.h"
#include "game/core/module.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"
#include "game/core/settings/profile_store.h"
#include "game/core/settings/profiles.h"
#include "game/frame/frame.h"
#include "game/frame/manager.h"
#include "game/frame/menu_slots.h"
#include "game/menus/options/applied.h"
#include "game/menus/options/stored.h"
#include "tests/game/frame/game_files.h"

using Settings = c_GameWithFiles;

static float Effects() { return OPT_GetFloat("opt.gfx.effects"); }

// Builds a table from one group "s" with a single parameter. A definition that is not accepted
// leaves the table empty, which the callers check by its count.
static s_OPT_Table Define(const std::string& parameter) {
  const std::string text = "[s]\nparam0 = " + parameter + "\n";
  s_COM_IFB ini;
  COM_IFB_InitText(&ini, text.data(), text.size());
  s_OPT_Table table;
  table.AddFromGroup(&ini, "s");
  return table;
}

// Finds the profile or creates it, then makes it current and prepares its folder. A failed
// assertion here only leaves this helper; the calling test goes on.
static void SwitchProfile(const char* name) {
  s_OPT_ProfileList& list = GAM_PROFILES_CurrentProfile()->list;
  const s_OPT_Profile* const profile = list.FindByName(name) ? list.FindByName(name) : list.Create(name);
  ASSERT_TRUE(profile) << name;
  GAM_PROFILES_SwitchTo(*profile);
  GAM_Manager_InitProfileFolder();
}

TEST(Setting, KeepsValuesInsideItsLimits) {
  // Numbers outside the limits end at the nearer one, even when they overflow: 150 and
  // 99999999999999 both give 100. For "nan" the lower limit is stored and not the default of 1.5.
  // A combo turns -1 into its last choice, 2 of 0 to 2. Commas in a string are escaped, since they
  // separate parameters. A definition without a default, or with its type in capitals, makes no
  // setting.
  const struct {
    const char *parameter, *typed, *stored;  // null: no setting
  } cases[] = {{"int, 0, 100, 5", "150", "100"},     {"int, 0, 100, 5", "99999999999999", "100"},
               {"float, 1, 2, 1.5", "nan", "1.000"}, {"combo, a, b, c, 0", "-1", "2"},
               {"checkbox, 0", "-1", "1"},           {"checkint, -1, 1, 8, 2", "-1", "-1"},
               {"checkint, -1, 1, 8, 2", "20", "8"}, {"str, x", "a,b", "a\\,b"},
               {"combo, a, 0", "", nullptr},         {"int, 0, 100", "", nullptr},
               {"INT, 0, 1, 0", "", nullptr}};
  for (const auto& c : cases) {
    s_OPT_Table table = Define(c.parameter);
    ASSERT_EQ(table.GetCount(), c.stored ? 1u : 0u) << c.parameter;
    if (!c.stored) continue;
    table.GetAt(0)->params[0].SetFromText(c.typed);
    EXPECT_EQ(table.GetAt(0)->params[0].Format(1), c.stored) << c.parameter;
  }
}

TEST(Setting, FilesMayStillCallItByAFormerName) {
  const std::string definition = "[speed]\nparam0 = int, 0, 100, 5\nformerly = pace, tempo\n";
  // Either former name is read, in any case of letters. When a file has both, the present name
  // wins, so "pace = 8" with "speed = 9" gives 9. An unknown name leaves the default of 5.
  const std::pair<std::string, const char*> cases[] = {
      {"tempo = 7", "7"}, {"pace = 8\nspeed = 9", "9"}, {"Pace = 8", "8"}, {"steps = 7", "5"}};
  for (const auto& [line, value] : cases) {
    const std::string text = definition + "[values]\n" + line + "\n";
    s_COM_IFB ini;
    s_OPT_Table table;
    ASSERT_TRUE(COM_IFB_InitText(&ini, text.data(), text.size()));
    ASSERT_TRUE(table.AddFromGroup(&ini, "speed"));
    table.ReadValues(&ini, "values");
    EXPECT_EQ(table.GetAt(0)->params[0].Format(true), value) << line;
  }
}

TEST(Setting, AChoiceIsFoundAgainAmongNewOnes) {
  const std::string sizes = "combo, small, large\\, wide, 0", more = "combo, small, middle, large\\, wide, 0",
                    colours = "combo, Белый, Жёлтый, Зелёный, Красный, 0", others = "combo, Đỏ, Trắng, Xanh, Vàng, 0",
                    answers = "combo, Nein, Ja, Ja, 0";
  // The file keeps the word beside the number, and the word decides: choice 1 of the sizes,
  // "large, wide", is found as 2 once "middle" stands before it. The number is used where the word
  // can't help: when the new list lacks it, as with another language, when two choices read the
  // same, as with "Ja", or when its letters were lost.
  const struct {
    const std::string &before, &now;
    const char *chosen, *found;
  } cases[] = {{sizes, more, "0", "0"},           {sizes, more, "1", "2"},      {colours, colours, "3", "3"},
               {others, colours, "1", "1"},       {answers, answers, "2", "2"}, {colours, colours, "3 ; ???????", "3"},
               {others, others, "1 ; Tr?ng", "1"}};
  for (const auto& c : cases) {
    s_OPT_Table before = Define(c.before);
    before.GetAt(0)->params[0].SetFromText(c.chosen);
    const bool is_old = std::string(c.chosen).find(';') != std::string::npos;  // of a version that kept fewer letters
    // An old entry is written just as it stands, while the others go through FormatForFile, so
    // saving and reading are tested together.
    const std::string text = "[v]\ns = " + (is_old ? c.chosen : before.GetAt(0)->params[0].FormatForFile()) + "\n";
    s_COM_IFB ini;
    ASSERT_TRUE(COM_IFB_InitText(&ini, text.data(), text.size()));
    s_OPT_Table now = Define(c.now);
    now.ReadValues(&ini, "v");
    EXPECT_EQ(now.GetAt(0)->params[0].Format(true), c.found) << text;
  }
}

TEST(Setting, MenusShowItsWordsInAllLetters) {
  std::string hint;
  for (int i = 0; i < 40; i++) hint += "Ελληνικά";  // 320 letters
  const std::string text =
      "[s]\nparam0 = combo, Мост, Trắng, 0\nmenuname = Độ sáng\nmenuhint = " + hint + "\nstatic = 1\n";
  s_COM_IFB ini;
  s_OPT_Setting setting;
  ASSERT_TRUE(COM_IFB_InitText(&ini, text.data(), text.size()));
  ASSERT_TRUE(setting.Define(&ini, "s"));
  EXPECT_EQ(setting.params[0].choices, (std::vector<std::u16string>{u"Мост", u"Trắng"}));
  EXPECT_EQ(setting.GetMenuName(), std::u16string(u"Độ sáng"));
  // The limit counts letters and not bytes: 40 times 8 letters make 320, of which 255 stay, though
  // each Greek letter takes two bytes in UTF-8.
  EXPECT_EQ(setting.GetMenuHint(), TXT_FromUtf8(hint).substr(0, 255));
}

// A number without a word follows the earlier numbering of this setting, so 2 becomes 3, which is
// "Green" in the present list. The rule hangs on the name of the setting; the other tests read
// plain numbers as they are.
TEST(Setting, AChoiceOfTheFirstFilesIsFoundByItsNumberOfThen) {
  const std::string text =
      "[opt.gen.crosshaircolor]\nparam0 = combo, White, Yellow, Orange, Green, Blue, 0\n"
      "[v]\nopt.gen.crosshaircolor = 2\n";
  s_COM_IFB ini;
  s_OPT_Table table;
  ASSERT_TRUE(COM_IFB_InitText(&ini, text.data(), text.size()));
  ASSERT_TRUE(table.AddFromGroup(&ini, "opt.gen.crosshaircolor"));
  table.ReadValues(&ini, "v");
  EXPECT_EQ(table.GetAt(0)->params[0].Format(true), "3");
}

TEST(Setting, CopiesKeepAccents) {
  s_OPT_Table copy = Define("str, x");
  // The lone byte E9 is not valid UTF-8, so the copy must carry it over as it is and not pass it
  // through a conversion that would drop or replace it.
  copy.CopyFrom(Define("str, caf\xE9"));
  EXPECT_EQ(copy.Find("s")->params[0].text, "caf\xE9");
}

TEST_F(Settings, TypedCommandsAct) {
  ASSERT_TRUE(StartLevel());
  Seconds(0.2f);
  Do("key F12");
  ASSERT_TRUE(Until(CNS_IsOpen));
  // This one goes through the keyboard and the open console; the commands further down are run by
  // TST_Command.
  TST_Type("dbg.showfps 1");
  TST_Press(KEY_ENTER);
  Frames(2);
  EXPECT_TRUE(Screen().HasText("fps: "));
  // A global of the game, put back so that the counter does not stay on after this test.
  GAM_show_fps = 0;

  // The order matters: 29 is set, -1 is refused, and the question after it must still give 29.
  // Gamma behaves otherwise: 7 is accepted but cut to its limit, so the question gives 1.000. The
  // line of 5000 letters only has to be survived.
  const std::pair<std::string, const char*> answers[] = {
      {"opt.ctrl.mousesens 29", "set to: 29"},  {"opt.ctrl.mousesens -1", "set failed"},
      {"opt.ctrl.mousesens", "mousesens = 29"}, {"opt.gfx.gamma 7", ""},
      {"opt.gfx.gamma", "gamma = 1.000"},       {"?", "mrot.changemap"},
      {"no.such.thing 1", "no.such.thing"},     {std::string(5000, 'x'), ""},
      {"cln.list", "valid on server only"},     {"dbg.statelog", "saved to: dev\\logs\\statelog-"}};
  for (const auto& [line, answer] : answers) EXPECT_PRED2(Holds, TST_Command(line.c_str()), answer);
  // Loads a second set of controls to show that the value was stored and not just applied to the
  // running game. The typed 29 is a percentage there: 0.29.
  s_OPT_Controls kept;
  kept.Load();
  EXPECT_FLOAT_EQ(kept[OPT_ITEM_SENSITIVITY].amount, 0.29f);
}

TEST_F(Settings, AClientReachesNothingThatBelongsToThisMachine) {
  ASSERT_TRUE(StartLevel());
  const float effects = Effects(), sensitivity = GAM_controls.mouse_sens;
  // The same commands that work when typed are queued here under a client's id. Both values are
  // read before this, so the test does not depend on the defaults.
  for (const char* line : {"opt.gfx.effects 0.125", "opt.ctrl.mousesens 7"})
    CNS_AddCmdTxt(line, GNT_game.client_id, "[x]=> ");
  Frames(1);
  EXPECT_EQ(Effects(), effects);
  EXPECT_EQ(GAM_controls.mouse_sens, sensitivity);
}

TEST_F(Settings, EscClosesTheConsoleBeforeItPausesTheGame) {
  ASSERT_TRUE(StartLevel());
  Seconds(0.2f);
  Do("key F12");
  ASSERT_TRUE(Until(CNS_IsOpen));
  // One key press may do one thing only: the first closes the console and leaves the menu shut,
  // and the second opens the menu.
  TST_Press(KEY_ESCAPE);
  Frames(3);
  EXPECT_FALSE(CNS_IsOpen());
  EXPECT_FALSE(GM_menus.IsMainOpen());
  TST_Press(KEY_ESCAPE);
  Frames(3);
  EXPECT_TRUE(GM_menus.IsMainOpen());
}

TEST_F(Settings, BelongToTheirProfileAndSurviveARestart) {
  ASSERT_TRUE(Start());
  TST_Command("opt.gfx.effects 0.9");
  SwitchProfile("Tom, Jr");
  TST_Command("opt.gfx.effects 0.25");
  Stop();
  // The half-written temporary file must not be taken for the settings, so 0.25 is still expected
  // after the restart.
  Put("profiles/tom,-jr/cfg/gfx.ini.tmp", "[opt]\nopt.gfx.eff");  // a later run was killed while it saved

  ASSERT_TRUE(Start());
  // The last profile in use comes back without being chosen again, and the name keeps its
  // capitals, comma and space although the folder is "tom,-jr".
  EXPECT_EQ(GAM_PROFILES_CurrentProfile()->name, "Tom, Jr");
  EXPECT_EQ(Effects(), 0.25f);
  EXPECT_FALSE(REN_GetVideoOpt()->effects_on) << "the renderer must get what was stored";
  // Back in the first profile its own 0.9 must appear, untouched by the 0.25 of the other.
  SwitchProfile("hidden");
  EXPECT_EQ(Effects(), 0.9f);
}

// A game that ends after the editor must not undo what was set there.
TEST_F(Settings, OfAnotherProgramStayInTheFile) {
  const char* const file = "profiles/hidden/cfg/gfx.ini";
  ASSERT_TRUE(Start());
  TST_Command("opt.gfx.gamma 0.25");
  // Long enough for the game to save by itself; the file is then read while the program is still
  // running.
  Seconds(1.5f);
  std::string text = Get(file);
  const size_t effects = text.find("effects = 0.700");
  ASSERT_NE(effects, text.npos);
  EXPECT_PRED2(Holds, text, "gamma = 0.250") << "while the program runs";
  // Stands for the other program. The 15 letters replaced are the whole of "effects = 0.700".
  Put(file, text.replace(effects, 15, "effects = 0.125"));
  // A further change makes the game write the file once more. It may write only what was changed
  // in the game: if it wrote its whole table, its own 0.700 would replace the 0.125.
  TST_Command("opt.gfx.shotlight 0");
  Stop();
  for (const char* const line : {"gamma = 0.250", "effects = 0.125", "shotlight = 0"})
    EXPECT_PRED2(Holds, Get(file), line);
}

TEST_F(Settings, WhoseDefinitionHasASlipKeepTheirValues) {
  const std::string shots = "[opt.gfx.shotlight]\nparam0 = checkbox, 1\n";
  const std::string chosen = "opt.gfx.ragdoll = 1 ; Всегда\n";
  // Two ways to lose a definition: a misspelt type and a group that is never closed. In both the
  // ragdoll line has no setting behind it when the file is saved.
  for (const char* const slip : {"[opt.gfx.ragdoll]\nparam0 = cmbo, Никогда, Всегда, 0\n", "[opt.gfx.ragdoll\n"}) {
    Put("profiles/hidden/cfg/gfx.ini", "[opt]\n" + chosen + "opt.gfx.shotlight = 1\n");
    Put("ini/opt_gfx.ini", shots + slip);
    ASSERT_TRUE(Start());
    // Changing the intact setting forces a save, which is when the unknown line could be lost. It
    // must come out letter for letter, with its word.
    TST_Command("opt.gfx.shotlight 0");
    Stop();
    EXPECT_PRED2(Holds, Get("profiles/hidden/cfg/gfx.ini"), chosen) << slip;
  }
}

TEST_F(Settings, OfThePictureWorkAtOnceAndOnlyThoseThatAreLeftToThePlayer) {
  // Four definitions are written but three settings come out, as the name "misspelt" belongs to
  // nothing that the game reads.
  Put("ini/opt_gfx.ini",
      "[opt.gfx.shotlight]\nparam0 = checkbox, 1\n[opt.gfx.texmanager]\nparam0 = checkbox, 1\n"
      "[opt.gfx.texscenehigh]\nparam0 = checkbox, 1\n[opt.gfx.misspelt]\nparam0 = checkbox, 1\n");
  ASSERT_TRUE(StartLevel());
  EXPECT_EQ(g_OPT_VideoSettings.GetCount(), 3u) << "what nothing reads is no setting";
  EXPECT_TRUE(REN_GetVideoOpt()->muzzle_lights);
  TST_Command("opt.gfx.shotlight 0");
  Frames(2);
  EXPECT_FALSE(REN_GetVideoOpt()->muzzle_lights);
  for (const int decides : {1, 0}) {
    TST_Command(FMT_Text("opt.gfx.texmanager %d", decides).c_str());
    // Index 2 is the third setting, texscenehigh. It is enabled just when texmanager is off, since
    // with 1 the choice is no longer the player's.
    EXPECT_NE(GAM_OPT_GetItemState(OPT_PAGE_VIDEO, g_OPT_VideoSettings, 2).enabled, decides);
  }
}

TEST_F(Settings, BrokenFilesGiveDefaultsAndStay) {
  const std::string broken = "[opt\nopt.gfx.effects = 0.1\n";
  Put("profiles/hidden/cfg/gfx.ini", broken);
  // Three more broken things at once: a name of 300 letters, an empty profile file and a current
  // profile that points out of the folder. The start must fall back to "hidden" with the default
  // of 0.7 and keep the files.
  Put("profiles/odd/profile.ini", "[PROFILE]\nName = " + std::string(300, 'x'));
  Put("profiles/tom,-jr/profile.ini", "");
  Put("cfg/current-profile.ini", "..");
  desk::TakeLog();
  ASSERT_TRUE(Start());
  EXPECT_EQ(GAM_PROFILES_CurrentProfile()->name, "hidden");
  EXPECT_EQ(Effects(), 0.7f);
  EXPECT_TRUE(GAM_PROFILES_CurrentProfile()->list.FindByName("tom,-jr")) << "with its saved games";
  Stop();
  const std::string log = Get("kren_log.txt");
  EXPECT_PRED2(Holds, log, "Error reading 'profiles\\hidden\\cfg\\gfx.ini'");
  // The first and the last find are the same place, so the error is logged once and not at each
  // read.
  EXPECT_EQ(log.find("Error reading"), log.rfind("Error reading"));
  // The unreadable file is set aside under a new name with its text unchanged, so saving the
  // defaults does not destroy it.
  EXPECT_EQ(Get("profiles/hidden/cfg/gfx.ini.broken"), broken);
  EXPECT_TRUE(Has("profiles/odd/profile.ini"));
  Put("cfg/current-profile.ini", "Tom, Jr");
  ASSERT_TRUE(Start());
  // The empty profile file gives no name, yet "Tom, Jr" is found again by the folder that this
  // name leads to.
  EXPECT_EQ(GAM_PROFILES_CurrentProfile()->folder, "profiles\\tom,-jr");
}

TEST_F(Settings, AKilledGameLosesNothingThatANewProfileWasToTakeAlong) {
  Put("profiles/hidden/profile.ini", "[PROFILE]\nName = Ann\n");  // its folder has its old name still
  Put("profiles/bob/profile.ini", "[PROFILE]\nName = hidden\n");  // its file's new text never reached the disk
  ASSERT_TRUE(Start());
  c_OPT_CurrentProfile* const current = GAM_PROFILES_CurrentProfile();
  // Where the name in the file and the folder disagree, the folder decides: "hidden" stays in its
  // own folder despite the name "Ann", and the folder "bob" is listed as "bob" although its file
  // says "hidden". "Ann" therefore remains free for a new profile.
  EXPECT_EQ(current->name + " in " + current->folder, "hidden in profiles\\hidden");
  EXPECT_TRUE(current->list.FindByName("bob"));
  EXPECT_TRUE(current->list.CanCreate("Ann"));
}

TEST_F(Settings, ProfilesNeverLeaveOrShareAFolder) {
  ASSERT_TRUE(Start());
  c_OPT_CurrentProfile* const current = GAM_PROFILES_CurrentProfile();
  const std::string long_name(25, 'n');
  SwitchProfile("Who?");
  // 25 letters are accepted the first time. The same name is refused in the list below because it
  // is then taken.
  ASSERT_TRUE(current->list.Create(long_name.c_str()));
  // Refused are names that would lead out of the profiles folder, empty and overlong ones, one
  // with a quotation mark, a duplicate, and "who2", whose folder would be that of "Who?".
  for (const std::string& name :
       std::vector<std::string>{"..", ".", "", "a\"b", "who2", long_name, std::string(900, 'x')})
    EXPECT_FALSE(current->list.Create(name.c_str())) << name;

  // The write is still waiting when its profile is deleted. Stop must not carry it out in the old
  // place, or the folder would come back.
  GMENU_SaveDir_WriteText("a", "b", "kept a little later");
  current->Delete(current->list.FindByName("Who?"));
  EXPECT_EQ(current->name, "hidden");
  Stop();
  EXPECT_FALSE(Has("profiles/who2"));
}

/*
 * Starts the game in its different ways and checks how it runs and ends: with a level, as a
 * dedicated server from a file, and as a server from settings in memory. Most tests write small
 * settings and map files first, since a start or a Load reads them as they are at that moment.
 * After map files change, GAM_BuildMpLists has to run before settings are loaded, because maps are
 * looked up in its lists. Results are read from exit codes, console lines, the log, the rotation
 * or what was drawn. The last test needs no running game.
 */
#include <unistd.h>

#include "base/codepage.h"
#include "engine/core/log.h"
#include "engine/core/utf8.h"
#include "engine/desktop/system.h"
#include "game/core/frame_time.h"
#include "game/core/module.h"
#include "game/core/running_game.h"
#include "game/frame/frame.h"
#include "game/frame/manager.h"
#include "game/frame/menu_slots.h"
#include "game/gui/text.h"
#include "game/menus/master_menu.h"
#include "game/net/core/network_game.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/server_settings.h"
#include "game/players/who_plays.h"
#include "tests/drive/user_map.h"
#include "tests/game/frame/game_files.h"

using Module = c_GameWithFiles;

TEST_F(Module, StartsAgainAfterItsRelease) {
  // Both rounds run in one process, so the second start meets whatever the first release left
  // behind.
  for (const float seconds : {12, 1}) {
    ASSERT_TRUE(StartLevel());
    Seconds(seconds);
    EXPECT_NE(GNT_players->GetLocalNetPlayer(), nullptr);
    EXPECT_EQ(Stop(), EXIT_GOOD);
  }
}

TEST_F(Module, GameTimeIsScaledLimitedAndStopsWithoutTheWindow) {
  ASSERT_TRUE(StartLevel());
  Seconds(0.2f);
  // The limit of 0.1 applies after scaling: 0.04 at scale 2 gives 0.08, but 0.06 at scale 2 would
  // be 0.12 and is cut to 0.1. Without the window the step is 0.
  const struct {
    float real, scale;
    int active;
    float dt;
  } cases[] = {{1, 1, 1, 0.1f}, {0.04f, 2, 1, 0.08f}, {0.06f, 2, 1, 0.1f}, {0.04f, 1, 0, 0}};
  for (const auto& c : cases) {
    GAM_properties.time_scale = c.scale;
    // The clock counts nanoseconds, so 0.04 seconds are 40000000.
    clk::Advance(static_cast<u64>(c.real * 1e9));
    EXPECT_EQ(GAM_DoTick(c.active, nullptr), c.active);
    // The real time is neither scaled nor limited, and it goes on without the window: a whole
    // second stays 1 while the game moves by 0.1.
    EXPECT_NEAR(GAM_time.real_dt, c.real, 1e-4);
    EXPECT_NEAR(GAM_time.dt, c.dt, 1e-4);
  }
}

TEST_F(Module, DedicatedServerStaysUpAndChangesItsMap) {
  // The address comes from the process number, so that test programs running side by side do not
  // share one. Process 12345 gets 49 and 96 as the last two parts; the added 1 keeps the last part
  // from being 0.
  const std::string ip = FMT_Text("127.11.%d.%d", getpid() / 250 % 250, getpid() % 250 + 1);
  Put("ini/mp/maps/bare.ini",
      "[MpMap]\nsco = levels\\none.sco\nname = bare\n[dm]\nscript = ini\\mp\\modes\\dm\nlimitpl = 64, 0\ndesc = "
      "12101\n");
  Put("own.srv", "[ServerSettings]\nsrv.ip = " + ip + "\nsrv.remconip = " + ip +
                     "\n[Map 1]\nmap = ford.ini, dm\n[Map 2]\nmap = ford.ini, flag\n[Map 3]\nmap = bare.ini, dm\n");
  ASSERT_TRUE(Start({"--server", "own.srv"}));
  // The rotation has three entries, and the server starts with entry 0. The first command leads to
  // 1 and the second back to 0, as the map bare at 2 is passed over.
  for (const u32 entry : {1u, 0u}) {
    Seconds(2);
    TST_Command("mrot.next");
    EXPECT_TRUE(Until([&] { return GM_manager.rotation == entry && !GAM_IsLevelLoading(); }));
  }
  EXPECT_TRUE(session->Frame());
  EXPECT_TRUE(GNT_game.IsMpServer());
}

// A server that cannot start properly must end with EXIT_LEVEL, and the list of bans must survive
// each attempt unchanged.
TEST_F(Module, DedicatedServerWithoutSettingsOrMapsEnds) {
  // Three ways to fail: none.srv is never written, lost.srv names a map that does not exist, and
  // open.srv gives a name where an address is wanted.
  Put("lost.srv", "[ServerSettings]\nsrv.ip = 127.0.0.1\nsrv.port = 0\n[Map 1]\nmap = gone.ini, dm\n");
  Put("open.srv", "[ServerSettings]\nsrv.ip = localhost\nsrv.port = 0\n[Map 1]\nmap = ford.ini, dm\n");
  // The lengths are given because these texts hold zero bytes, at which a plain C string would
  // end. Together they make 8 + 64 + 16 = 88 bytes.
  const std::string version_and_count("\2\0\0\0\1\0\0\0", 8), identity(64, 'i'),
      rest("\0\0\0\0\0\0\0\0\4\0\0\0Ben\0", 16);
  const std::string bans = version_and_count + identity + rest;
  Put("cfg/banlist.dat", bans);
  for (const char* file : {"none.srv", "lost.srv", "open.srv"}) {
    EXPECT_FALSE(Start({"--server", file})) << file;
    EXPECT_EQ(Stop(), EXIT_LEVEL) << file;
    EXPECT_EQ(Get("cfg/banlist.dat"), bans) << file;
  }
  // It would be open to everybody, or on a port that nobody knows.
  Put("good.srv", "[ServerSettings]\nsrv.ip = 127.0.0.1\nsrv.port = 0\n[Map 1]\nmap = ford.ini, dm\n");
  // Each text spoils the list of known settings in another way: a bracket is missing, an equals
  // sign is missing, a type or a name is misspelt, or a section is commented out. The server's own
  // file is good, so only the slip can stop it.
  for (const char* slip : {"[srv.port", "[srv.port]\nparam0 int, 0, 65535, 0\n", "[srv.password]\nparam0 = srt, \n",
                           "[srv.port]\nparam0 = int, 0, 65535, 0\n[srv.pasword]\nparam0 = str, \n",
                           "[srv.port]\nparam0 = int, 0, 65535, 0\n;[srv.ip]\n"}) {
    Put("ini/mp/settings/mp_server.ini", slip);
    EXPECT_FALSE(Start({"--server", "good.srv"})) << slip;
    EXPECT_EQ(Stop(), EXIT_LEVEL) << slip;
  }
}

TEST_F(Module, AServerIsFoundAndHasRoomWhereverItsSettingsAreCutOff) {
  // A process needs its own address here, since the port is the fixed 19900 and two servers could
  // not listen at the same place.
  const std::string ip = FMT_Text("127.12.%d.%d", getpid() / 250 % 250, getpid() % 250 + 1);
  Put("own.srv", "[Map 1]\nmap = ford.ini, dm\n");
  // Only the address is left of the known settings, and own.srv sets none at all. The port and the
  // number of players must then come from the program itself.
  Put("ini/mp/settings/mp_server.ini", "[srv.ip]\nparam0 = str, " + ip + "\n");
  ASSERT_TRUE(Start({"--server", "own.srv"}));
  EXPECT_TRUE(Holds(LOG_F_GetLogText(false), "MP_server is listening at " + ip + ":19900"));
  EXPECT_FALSE(GNT_main.server->IsFull());
}

// A mistake costs only the line or section it is in, and the file still loads. It fails only where
// no map is left to play. Numbers out of range go to the nearest bound: 600 becomes 64, and few,
// which is no number, becomes 1.
TEST_F(Module, MistakesInAServerFileAreNamed) {
  const std::string map = "[Map 1]\nmap = ford.ini, dm\n";
  const struct {
    std::string text;
    int loads;
    const char* told;
  } files[] = {
      {"[ServerSettings]\nsrv.pasword = a\n" + map, 1, "own.srv, [ServerSettings]: no such setting: srv.pasword"},
      {"[ServerSettings]\nsrv.password = a,b\n" + map, 1, "srv.password is ignored"},
      {"[ServerSettings]\nsrv.password = слово\n" + map, 1, "srv.password: some letters count as ?, take others"},
      {"[ServerSettings]\nsrv.password = ???\n" + map, 1, "srv.password: some letters count as ?, take others"},
      {"[Settings]\nsrv.password = a\n" + map, 1, "[Settings] is ignored"},
      {"[ServerSettings]\n" + map + "[ServerSettings]\nsrv.password = a\n", 1,
       "the second [ServerSettings] is ignored"},
      {"[ServerSettings]\nsrv.port = 5\nsrv.port = 6\n" + map, 1, "the second srv.port is ignored"},
      {"[ServerSettings]\nsrv.maxclns = 600\n" + map, 1, "srv.maxclns takes 1 to 64; it is 64 now"},
      {"[ServerSettings]\nsrv.maxclns = few\n" + map, 1, "srv.maxclns takes 1 to 64; it is 1 now"},
      {map + "mode.capturetime = 5\n", 1, "no such setting: mode.capturetime"},
      {map + "[Mutator 1]\ndeffile = fast\n", 1, "no such mutator: fast"},
      {"[Map 1]\nmap = hill.ini, dm\n", 0, "own.srv, [Map 1]: no such map: hill.ini"},
      {"[Map 2]\nmap = hill.ini, dm\n" + map, 1, "own.srv, [Map 2]: no such map: hill.ini"},
      {"[Map 1]\nmap = ford.ini, race\n", 1, "ford.ini has no mode race: it is played as dm"},
      {"[ServerSettings]\n", 0, "at least one map"},
  };
  ASSERT_TRUE(Start());
  for (const auto& file : files) {
    Put("own.srv", file.text);
    c_GM_MP_ServerSettings settings;
    EXPECT_EQ(settings.Load("own.srv"), file.loads) << file.text;
    char last[CNS_LINE_SIZE] = "";
    // The line before the end of the history is the latest one, so a file that loads must have
    // named its mistake last.
    CNS_GetHistoryline(CNS_GetHistoryEnd() - 1, last, sizeof last);
    // Where the file does not load, other lines may follow the one about the mistake, so it may
    // also have been told earlier.
    EXPECT_TRUE(Holds(last, file.told) || (!file.loads && Told(file.told))) << file.text << last;
  }
}

// A level is packed, unpacked, and packed with another number; a stranger's map has its name.
TEST_F(Module, AServerFileMeansTheMapThatBearsItsNameToday) {
  const std::string unpacked =
      "[MpMap]\nsco = levels\\ford\\ford.sco\nname = hill\n[dm]\nscript = ini\\mp\\modes\\dm\nlimitpl = 8, 0\n";
  const std::string packed = "maps/hill.jt2m", from_server = "maps/downloaded/hill.jt2m";
  // What a case finds is the user_map_id of the first entry: 0 for a map from a plain file, the
  // number of the installed map for a packed one. NONE stands for settings that do not load.
  enum { NONE = -1, UNPACKED = 0, PACKED = TST_USER_MAP_ID };
  ASSERT_TRUE(Start());
  TST_InstallUserMap();
  // The installed archive is kept in memory, and the loop puts its bytes into one folder or the
  // other as each case wants.
  const std::string archive = Get(packed);
  // A name finds the unpacked or the player's own packed map, but a downloaded one is found only
  // if the number fits. A number alone finds nothing without its package; with name = hill beside
  // it the unpacked hill is found. Number 17 with the name swamp finds nothing, as the two
  // disagree.
  const struct {
    const char* map;
    bool has_unpacked;
    std::string has_packed;
    int found;
  } cases[] = {
      {"hill.ini, dm", true, "", UNPACKED},
      {"hill.ini, dm", true, packed, PACKED},
      {"hill.ini, dm", false, packed, PACKED},
      {"hill.ini, dm", false, from_server, NONE},
      {"hill, dm", true, "", UNPACKED},
      {"17, dm", true, "", NONE},
      {"17, dm\nname = hill", true, "", UNPACKED},
      {"18, dm\nname = hill", true, packed, PACKED},
      {"17, dm\nname = hill", false, from_server, PACKED},
      {"17, dm\nname = swamp", false, from_server, NONE},
  };
  for (const auto& c : cases) {
    // Every case starts without any of the three files, or it would find what an earlier one has
    // put there. remove accepts files that do not exist.
    for (const std::string& file : {packed, from_server, std::string("ini/mp/maps/hill.ini")})
      std::filesystem::remove(written + "/" + file);
    if (c.has_unpacked) Put("ini/mp/maps/hill.ini", unpacked);
    if (!c.has_packed.empty()) Put(c.has_packed, archive);
    // The lists still describe the files of the case before.
    GAM_BuildMpLists();
    Put("own.srv", FMT_Text("[Map 1]\nmap = %s\n", c.map));
    c_GM_MP_ServerSettings settings;
    const bool loads = settings.Load("own.srv");
    // The rotation may be read only if the settings were loaded; otherwise it need not have a
    // first entry.
    EXPECT_EQ(loads ? static_cast<int>(settings.rotation[0].user_map_id) : NONE, c.found)
        << c.map << (c.has_unpacked ? ", unpacked " : ", ") << c.has_packed;
  }
}

TEST_F(Module, MapsAndModesAreToldApartInAnyLetters) {
  ASSERT_TRUE(Start());
  const std::string modes =
      "[fähnchen]\nscript = ini\\mp\\modes\\flag\nlimitpl = 8, 8\n[гонка]\n"
      "script = ini\\mp\\modes\\dm\nlimitpl = 8, 0\n";
  Put("ini/mp/maps/village.ini", "[MpMap]\nsco = levels\\ford\\ford.sco\nname = деревня\n" + modes);
  Put("ini/mp/maps/heights.ini", "[MpMap]\nsco = levels\\ford\\ford.sco\nname = высотка\n" + modes);
  Put("ini/mp/maps/size.ini", "[MpMap]\nsco = levels\\ford\\ford.sco\nname = größe?\n" + modes);
  // A comma within a name is written with a backslash where a comma would end the value. The
  // file's name and the section's head have it plain.
  Put("ini/mp/maps/hill, old.ini",
      "[MpMap]\nsco = levels\\ford\\ford.sco\nname = hill\\, old\n[dm, fast]\n"
      "script = ini\\mp\\modes\\dm\nlimitpl = 8, 0\n");
  Put("ini/mp/maps/мост.ini", "[MpMap]\n");
  GAM_BuildMpLists();
  EXPECT_TRUE(Holds(Get("maps/initlog.txt"), "мост.ini: the game has no such letters"));
  // The entries mix UTF-8 with letters of a single byte, such as E4 for ä. The name in the third
  // is seven question marks, which would fit both деревня and высотка, so the file heights.ini has
  // to decide. The literal is split after DF because the e that follows would otherwise be read as
  // part of the hex number.
  Put("own.srv",
      "[Map 1]\nmap = village.ini, fähnchen\n[Map 2]\nmap = высотка, гонка\n"
      "[Map 3]\nmap = heights.ini, f\xE4hnchen\nname = ???????\n[Map 4]\nmap = gr\xF6\xDF"
      "e?, гонка\n[Map 5]\nmap = hill\\, old.ini, dm\\, fast\n");
  // The second file exists only because the first round saves it at its end, so the round also
  // shows that saving and loading keep every name.
  for (const char* const file : {"own.srv", "kept.srv"}) {
    c_GM_MP_ServerSettings settings;
    ASSERT_TRUE(settings.Load(file));
    std::string played;
    for (const s_GM_MP_RotationEntry& entry : settings.rotation)
      played += entry.GetFile() + " " + entry.map_name + " " + entry.mode_name + "\n";
    EXPECT_EQ(played,
              "village.ini деревня fähnchen\nheights.ini высотка гонка\nheights.ini высотка fähnchen\n"
              "size.ini gr\xF6\xDF"
              "e? гонка\nhill, old.ini hill, old dm, fast\n");
    EXPECT_TRUE(settings.Save("kept.srv"));
  }
}

TEST_F(Module, AMapThatAnEarlierEditorHasWrittenAgainAndAgainIsListedOnce) {
  ASSERT_TRUE(Start());
  // All four name the same level and bear the mark of the editor. Those that differ only by a
  // number at the end count as one map, while the one with further words remains a map of its own.
  for (const char* const name : {"výšina", "výšina2", "výšina3", "výšina v noci"})
    Put(FMT_Text("ini/mp/maps/%s.ini", name),
        FMT_Text("%s[MpMap]\nsco = levels\\test\\v\xFD\x9Aina.sco\nname = %s\n\n[dm]\nscript = ini\\mp\\modes\\dm\n"
                 "limitpl = 64, 0\n",
                 MP_MAP_OF_EDITOR, name));
  GAM_BuildMpLists();
  std::string listed;
  // Leaves out the maps that the game has anyway.
  for (const auto& map : GM_MP_maps.maps)
    if (map->level.starts_with("levels\\test\\")) listed += map->name + ", ";
  EXPECT_EQ(TXT_ToUtf8(TXT_WidenText(listed)), "výšina v noci, výšina, ");
  // Settings may still name a file that is no longer listed. It must lead to the map that stands
  // for it.
  Put("own.srv", "[Map 1]\nmap = výšina3.ini, dm\n");
  c_GM_MP_ServerSettings settings;
  ASSERT_TRUE(settings.Load("own.srv"));
  EXPECT_EQ(TXT_ToUtf8(TXT_WidenText(settings.rotation[0].map_name)), "výšina");
}

TEST_F(Module, ShowsNobodysHealthOnceAMapIsOver) {
  ASSERT_TRUE(StartLevel());
  Seconds(1);
  const auto shows_health = [this] {
    // The health display is known by its picture and its corner of the screen, as other parts may
    // be drawn from the same texture.
    return std::ranges::any_of(Screen().Log(), [](const s_DrawRec& drawn) {
      return drawn.texture == "g\\hud\\hud_01" && drawn.left < 20 && drawn.top > 450;
    });
  };
  // Has to be seen first, or its absence later would prove nothing.
  ASSERT_TRUE(shows_health());
  GNT_main.client->results.on = true;  // nobody has won
  // The log must be of a frame that was drawn after the results were switched on.
  Frames(2);
  EXPECT_FALSE(shows_health());
}

TEST_F(Module, AServerStartsFromSettingsInMemory) {
  // The settings that end in gone are known to nobody. Saving must keep them, together with the
  // escaped commas and the letters of the password.
  Put("own.srv",
      "[ServerSettings]\nsrv.ip = 127.0.0.1\nsrv.port = 0\nsrv.name = a\\, b\nsrv.adminpassword = KRÍŽ\n"
      "srv.gone = 3\n"
      "[Map 1]\nmap = ford.ini, dm\n"
      "mode.gone = 7, a\\, b\n"
      "[Map 2]\nmap = ford.ini, rounds\n[Mutator 0]\ndeffile = blackdead\nblackdead.gone = 5\n");
  ASSERT_TRUE(Start());
  GM_menus.CloseMain();
  {
    // These settings are destroyed at the end of the block, while the server may still be loading.
    // It must not need them once the call has returned.
    c_GM_MP_ServerSettings settings;
    ASSERT_TRUE(settings.Load("own.srv"));
    ASSERT_TRUE(settings.Save("kept.srv"));
    EXPECT_PRED2(Holds, Get("kept.srv"), "\nmode.gone = 7, a\\, b\n") << "a slip in the mode's file costs nobody his";
    EXPECT_PRED2(Holds, Get("kept.srv"), "srv.adminpassword = KRÍŽ\n");
    EXPECT_PRED2(Holds, Get("kept.srv"), "srv.gone = 3\n");
    EXPECT_FALSE(settings.HasLostPassword());
    EXPECT_PRED2(Holds, Get("kept.srv"), "deffile = blackdead\nblackdead.gone = 5\n");
    // 0077 masks the rights of the group and of all others: a file with 0600 leaves nothing, one
    // with 0644 would leave 0044.
    const auto readers = std::filesystem::status(written + "/kept.srv").permissions() & std::filesystem::perms(0077);
    EXPECT_EQ(readers, std::filesystem::perms::none) << "it holds passwords";
    ASSERT_TRUE(GM_manager.StartDedicatedFromMenu(&settings, nullptr, 0));
  }
  EXPECT_TRUE(Until([] { return !GAM_IsLevelLoading() && GNT_players->GetLocalNetPlayer(); }));
  EXPECT_PRED2(Holds, TST_Command("list.srvset"), "srv.name = a, b");
  EXPECT_TRUE(FindFiles("__mpsrv_*").empty());

  // Spoils the scene while the server runs, so the next change of map finds nothing that can start
  // and ends in the menu with a message.
  Put("levels/ford/ford.sco", "no scene");
  GM_manager.MpSrv_RequestMapChange(nullptr, nullptr);
  ASSERT_TRUE(Until([] { return GM_menus.IsMainOpen(); }));
  const c_GUI_BasicObject* const box = GMENU_GetMasterMenu()->Find("box_text");
  ASSERT_TRUE(box);
  const std::string told = GUI_Narrow(box->GetText());
  EXPECT_PRED2(Holds, told, "ford is left out: levels\\ford\\ford.sco does not start: its file");
  // The first and the last place are the same only if the words occur once, though two entries of
  // the rotation use this scene.
  EXPECT_EQ(told.find("left out"), told.rfind("left out")) << "both modes lack the same scene";
}

TEST(CommandLine, FindsDedicatedAndAddon) {
  // Query 1 asks for the switch -dedicated and query 2 for the word after -addon. Two dashes and
  // capitals are accepted, but a switch in quotes is none. A quote that is never closed reaches to
  // the end of the line. 1234567 would fill all eight bytes of the buffer with its closing zero
  // and counts as not found.
  const struct {
    const char* line;
    int query, found;
    const char* addon;
  } cases[] = {{"-dedicated", 1, 1, ""},     {"x  --DEDICATED y", 1, 1, ""},  {"-addon a", 1, 0, ""},
               {"\"-dedicated\"", 1, 0, ""}, {"-dedicated", 2, 0, ""},        {"-addon \"a b\" -x c", 2, 1, "a b"},
               {"-addon 1234567", 2, 0, ""}, {"-addon \"open", 2, 1, "open"}, {"---", 1, 0, ""}};
  for (const auto& c : cases) {
    // Emptied for each case, so that an expected empty text shows that nothing was written.
    char addon[8] = "";
    EXPECT_EQ(GAM_DED_CheckCmdLine(c.line, c.query, addon, sizeof addon), c.found) << c.line;
    EXPECT_STREQ(addon, c.addon) << c.line;
  }
}

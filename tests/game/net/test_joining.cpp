// Who gets in over the network: players, and administrators at the remote console.
#include "engine/files/paths.h"
#include "engine/script/script.h"
#include "game/core/settings/known_settings.h"
#include "game/gui/text.h"
#include "game/level/level_script.h"
#include "game/menus/master_menu.h"
#include "game/net/core/server_log.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/remote_console.h"
#include "game/net/rules/rules.h"
#include "game/net/rules/server_settings.h"
#include "tests/drive/network_client.h"
#include "tests/drive/user_map.h"
#include "tests/game/net/network_game.h"

namespace {

std::unique_ptr<c_TestClient> caller;  // on Ben's machine
std::string heard;

void ListenToConsole() {
  constexpr u32 head = 5;
  caller->Receive([](const u8* line, u32 length) { heard.append(line + head, line + length); });
}

u32 CountPlayers() { return static_cast<u32>(GNT_players->players.size()); }

std::string FileOf(const std::string& map) { return "levels/" + map + "/" + map + ".sco"; }
std::string ReadGameFile(const std::string& path) {
  const auto game = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../run";
  std::ostringstream bytes;
  bytes << std::ifstream(game / path, std::ios::binary).rdbuf();
  return bytes.str();
}
std::string SceneOf(const std::string& map) { return ReadGameFile(FileOf(map)); }

// Call these two before the machine's start: it then has a scene of its own for this map,
void ChangeFord() { program.Put(FileOf("ford"), SceneOf("lakeside")); }
// or the ground on which this map's soldiers walk crosses itself.
void BreakGround(const std::string& map) {
  std::string scene = SceneOf(map);
  // From the ground's middle: y and z of the first two corners, behind their x.
  const float south[] = {map == "lakeside" ? -49.0f : -48.0f, 0};
  const std::string_view bytes_of_south(reinterpret_cast<const char*>(south), sizeof south);
  const size_t a = scene.find(bytes_of_south), b = scene.find(bytes_of_south, a + 1);
  if (b == scene.npos) throw std::runtime_error("the ground has other corners");
  std::swap_ranges(&scene[a - 4], &scene[a], &scene[b - 4]);
  program.Put(FileOf(map), scene);
}

}  // namespace

TEST_F(NetworkGame, AMapWithImpossibleGroundSendsThePlayerBackToTheMenu) {
  Serve("dm", "", "lakeside");
  server.Do([] {
    BreakGround("lakeside");
    const s_GM_MP_Map* const map = GM_MP_running.GetMap();
    GM_MP_running.Set(map, GM_MP_running.GetModeIndex(), map->GetSceneNumber());
  });
  ann.Do([] { BreakGround("lakeside"); });
  Connect(ann);
  Await(ann, "the error", [] { return GNT_main.GetNetError() == GNT_ERR_NO_MAP; });
  Await(ann, "the end of the attempt", [] { return GM_manager.mode == GM_MODE_IDLE && !GNT_main.client; });
  server.Do([] { GM_MP_running.Set(GM_MP_running.GetMap(), GM_MP_running.GetModeIndex()); });
  Join(ben);
}

TEST_F(NetworkGame, WhoHasChangedTheLevelPlaysTheServersOne) {
  ann.Do([] {
    ChangeFord();
    program.Put("levels/ford/data/ford/scripts/level.scr",
                ReadGameFile("levels/lakeside/data/lakeside/scripts/level.scr"));
  });
  Serve("dm");
  Join(ann);
  EXPECT_EQ(ann.Do(GAM_ED_GetNumEntities), server.Do(GAM_ED_GetNumEntities));
  EXPECT_FALSE(ann.Do([] { return GM_level_script.script; })) << "the server has none there";

  // Nor do those of the server's owner count in a user map, which all get as it is.
  server.Do([] {
    ChangeFord();
    TST_InstallUserMap();
    GM_manager.MpSrv_RequestMapChange("hill", "dm");
  });
  Await(ann, "the map", [] { return GM_MP_running.GetMap() && GM_MP_running.GetMap()->user_map_id; });
  AwaitOwnPlayer(ann);
  EXPECT_EQ(ann.Do(GAM_ED_GetNumEntities), server.Do(GAM_ED_GetNumEntities));
}

TEST_F(NetworkGame, AllPlayTheSameModeWhateverTheirOwnFilesOfTheMapOffer) {
  constexpr const char *file = "ini/mp/maps/ford.ini", *map = "[MpMap]\nsco = levels\\ford\\ford.sco\nname = ford\n",
                       *dm = "[dm]\nscript = ini\\mp\\modes\\dm\nlimitpl = 8, 0\n",
                       *flag = "[flag]\nscript = ini\\mp\\modes\\flag\nlimitpl = 8, 8\n";
  server.Do([=] { program.Put(file, std::string(map) + flag + dm); });
  ann.Do([=] { program.Put(file, std::string(map) + flag); });
  Serve("flag");
  for (s_Player* player : {&ann, &ben}) {
    Join(*player);
    EXPECT_TRUE(player->Do([] { return GM_MP_running.GetMode()->name == "flag"; }));
  }
}

// Both have added a mode to the game's map.
TEST_F(NetworkGame, AModeOfTheServersOwnIsNotTakenForAnotherOne) {
  const auto add = [](const char* mode) {
    std::string map = "[MpMap]\nsco = levels\\ford\\ford.sco\nname = брод\n";
    for (const char* const name : {"dm", "flag", "rounds", mode})
      map += FMT_Text("[%s]\nscript = ini\\mp\\modes\\dm\nlimitpl = 8, 0\n", name);
    program.Put("ini/mp/maps/ford.ini", map);
  };
  server.Do([add] { add("гонка"); });
  ann.Do([add] { add("охота"); });
  ben.Do([add] { add("гонка"); });
  Serve("гонка");
  Connect(ann);
  Await(ann, "the error", [] { return GNT_main.GetNetError() == GNT_ERR_NO_MAP; });
  Join(ben);
}

// The server plays a level as it lies in the editor's folder; Ben has packed that one, and gone on with it since.
TEST_F(NetworkGame, ALevelIsTheSameForWhoHasPackedIt) {
  const auto add = [] {
    ChangeFord();
    program.Put("ini/mp/maps/hill.ini",
                "[MpMap]\nsco = levels\\ford\\ford.sco\nname = hill\n"
                "[dm]\nscript = ini\\mp\\modes\\dm\nlimitpl = 8, 0\n");
  };
  server.Do(add);
  ben.Do(add);
  Serve("dm", "", "hill");
  Start(ben);
  ben.Do([] { TST_InstallUserMap(); });
  Join(ben);
  EXPECT_EQ(ben.Do(GAM_ED_GetNumEntities), server.Do(GAM_ED_GetNumEntities));
  EXPECT_EQ(ben.Do([] {
    GAM_LeaveGame();
    GM_manager.EndGame();
    return GM_MP_maps.FindByName("hill")->user_map_id;
  }),
            TST_USER_MAP_ID)
      << "his packed one is back in the list";
}

TEST_F(NetworkGame, ALevelThatTheServersOwnerHasChangedIsForWhoHasItToo) {
  server.Do(ChangeFord);
  ben.Do(ChangeFord);
  Serve("dm");
  Connect(ann);
  Await(ann, "the error", [] { return GNT_main.GetNetError() == GNT_ERR_OTHER_SCENE; });
  Await(ann, "the end of the attempt", [] { return GM_manager.mode == GM_MODE_IDLE && !GNT_main.client; });
  Join(ben);
  EXPECT_EQ(ben.Do(GAM_ED_GetNumEntities), server.Do(GAM_ED_GetNumEntities));

  const u32 before = server.Do(GAM_ED_GetNumEntities);
  server.Do([] { program.Put(FileOf("ford"), SceneOf("ford")); });
  Type(server, "mrot.restartmap");
  Play(3);
  EXPECT_NE(server.Do(GAM_ED_GetNumEntities), before) << "read anew";
  Join(ann);
  AwaitOwnPlayer(ben);
  EXPECT_EQ(ben.Do(GAM_ED_GetNumEntities), server.Do(GAM_ED_GetNumEntities));
}

TEST_F(NetworkGame, AServerGoesPastMapsWithImpossibleGroundAndEndsWhenNoneIsLeft) {
  server.Do([] { BreakGround("lakeside"); });
  Serve("dm", "", "lakeside");
  const auto runs_ford = [] { return GM_MP_running.GetMap() && GM_MP_running.GetMap()->name == "ford"; };
  EXPECT_TRUE(server.Do(runs_ford));
  EXPECT_TRUE(server.Do([] { return HasPrinted("The map lakeside is left out"); }));
  Join(ann);
  server.Do([] { GM_manager.MpSrv_RequestMapChange(nullptr, nullptr); });
  Play(3);
  EXPECT_TRUE(server.Do(runs_ford));
  AwaitOwnPlayer(ann);

  server.Do([] {
    BreakGround("ford");
    GM_manager.MpSrv_RequestMapChange(nullptr, nullptr);
  });
  EXPECT_FALSE(server.Do([] { return program.session->Frame() && program.session->Frame(); }));
  EXPECT_TRUE(server.Do([] { return HasPrinted("The map ford is left out"); }));
}

TEST_F(NetworkGame, AServerGoesPastModesThatHangAndEndsWhenNoMapIsLeft) {
  server.Do([] {
    const std::pair<const char*, const char*> modes[] = {
        {"dm", "while (e->code == MODE_SERVER_TICK) {}"},
        {"flag",
         "if (e->code == MODE_SERVER_TICK || e->code == MODE_MESSAGE)"
         "  for (e->w1 = 0; e->w1 < 3; e->w1++) SC_MP_MsgToCln(0xFFFF, 0, 0);"}};  // each makes three more
    for (const auto& [mode, answer] : modes)
      program.Put(FMT_Text("ini/mp/modes/%s.c", mode),
                  FMT_Text("#include \"events.h\"\nint OnEvent(s_GM_MP_ModeEvent *e) { %s return 1; }", answer));
  });
  const auto play_until_it_hangs = [&] {
    Await(server, "the end of the mode's script", [] { return !SCR_StoppedAt(GM_MP_main.mode_script.script).empty(); });
  };
  const auto get_script = [] { return GM_MP_main.mode_script.script; };
  Serve("dm");
  play_until_it_hangs();
  server.Do([] { GM_manager.MpSrv_RequestMapChange(nullptr, nullptr); });
  Play(1);
  const u32 next = server.Do(get_script);
  Play(1);
  EXPECT_EQ(server.Do(get_script), next) << "it would begin twice";
  play_until_it_hangs();
  server.Do([] { GM_manager.MpSrv_RequestMapChange("ford", "rounds"); });
  Play(5);
  EXPECT_TRUE(server.Do([] { return GM_MP_running.GetMode()->name == "rounds"; })) << "somebody has wished for it";

  server.Do([] { GM_manager.MpSrv_RequestMapChange("lakeside", "dm"); });
  Play(1);
  play_until_it_hangs();
  Play(5);
  EXPECT_TRUE(server.Do([] { return GM_MP_running.GetMode()->name == "rounds"; })) << "whose place the wish had taken";
  server.Do([] {
    program.Put("ini/mp/modes/rounds.c",
                "#include \"events.h\"\nint OnEvent(s_GM_MP_ModeEvent *e) { while (e->code == MODE_SERVER_TICK) {} }");
    GM_manager.MpSrv_RequestMapChange("ford", "rounds");
  });
  Play(1);
  play_until_it_hangs();
  EXPECT_FALSE(server.Do([] { return program.session->Frame() && program.session->Frame(); }));
  EXPECT_EQ(server.Do([] { return CountPrinted("The map lakeside is left out"); }), 1u);
}

// Nobody could enter: without its script a mode has no sides.
TEST_F(NetworkGame, AServerGoesPastModesWithoutAScriptAndEndsWhenNoMapIsLeft) {
  const auto put_map = [] {
    std::string map = "[MpMap]\nsco = levels\\ford\\ford.sco\nname = hill\n";
    for (const char* const mode : {"gone", "broken", "hunt"})
      map += FMT_Text("[%s]\nscript = ini\\mp\\modes\\%s.c\nlimitpl = 8, 0\n", mode, mode);
    program.Put("ini/mp/maps/hill.ini", map);
  };
  server.Do([=] {
    put_map();
    program.Put("ini/mp/modes/broken.scr", "no program");
    program.Put("ini/mp/modes/hunt.c", "#include \"events.h\"\nint OnEvent(s_GM_MP_ModeEvent *e) { return 1; }");
  });
  ann.Do(put_map);  // but she lacks the scripts
  const auto mode = [] { return GM_MP_running.GetMode()->name; };
  Serve("gone", "", "hill");
  EXPECT_EQ(server.Do(mode), "dm");
  EXPECT_TRUE(server.Do([] { return HasPrinted("hill is left out: ini\\mp\\modes\\gone, the script"); }));
  Join(ann);
  server.Do([] { GM_manager.MpSrv_RequestMapChange("hill", "hunt"); });
  Await(ann, "the end of her game", [] { return GM_manager.mode == GM_MODE_IDLE && GM_menus.IsMainOpen(); });
  EXPECT_TRUE(ann.Do([] {
    const c_GUI_BasicObject* const box = GMENU_GetMasterMenu()->Find("box_text");
    return box && GUI_Narrow(box->GetText()) == "ini\\mp\\modes\\hunt, the script of its game mode, is missing";
  }));
  EXPECT_EQ(server.Do(mode), "hunt") << "its source is named";

  server.Do([] { GM_manager.MpSrv_RequestMapChange("hill", "broken"); });
  Play(2);
  EXPECT_EQ(server.Do(mode), "hunt") << "whoever wishes for what can't be played ends no server";
  server.Do([] {
    for (const char* const file : {"ini\\mp\\modes\\hunt.c", "ini\\mp\\modes\\hunt.scr"}) FS_Delete(file);
    GM_manager.MpSrv_RequestMapChange("hill", "broken");
  });
  EXPECT_FALSE(server.Do([] { return program.session->Frame() && program.session->Frame(); }));
  EXPECT_TRUE(server.Do([] { return HasPrinted("hill is left out: ini\\mp\\modes\\broken, the script"); }));
}

TEST_F(NetworkGame, RefusalsNameTheirReason) {
  Serve("dm", "srv.password = мойsecret\nsrv.maxclns = 1");
  Start(ben);
  const auto refusal = [&](const char* password, u32 version) {
    ben.Do([=, ip = address] {
      caller = std::make_unique<c_TestClient>("Ben");
      caller->Join(ip, TST_GAME_PORT, password, version);
    });
    Await(ben, "an answer", [] {
      caller->Receive();
      return caller->id || caller->refusal >= 0;
    });
    return ben.Do([] { return std::exchange(caller, nullptr)->refusal; });
  };
  EXPECT_EQ(refusal("secret", GNT_GAME_VERSION - 1), GNT_REFUSED_VERSION);
  EXPECT_EQ(refusal("Secret", GNT_GAME_VERSION), GNT_REFUSED_PASSWORD);
  Join(ann, "secret");  // menus take no other letters
  EXPECT_EQ(refusal("???secret", GNT_GAME_VERSION), GNT_REFUSED_FULL) << "the server's own client takes no place";

  // The game makes its error of the answer.
  Connect(ben, "secret");
  Await(ben, "the error", [] { return GNT_main.GetNetError() == GNT_ERR_JOIN_FULL; });
  Await(ben, "the end of the attempt", [] { return GM_manager.mode == GM_MODE_IDLE; });
}

TEST_F(NetworkGame, TheRemoteConsoleServesWhoKnowsThePassword) {
  Serve("dm", "srv.adminpassword = key");
  Start(ben);
  const auto log_in = [&](const char* password) {
    ben.Do([=, ip = address] {
      const std::string request = std::string{1, static_cast<char>(strlen(password))} + password;
      caller = std::make_unique<c_TestClient>("");
      caller->Connect(ip, TST_CONSOLE_PORT, request.data(), static_cast<u32>(request.size()));
    });
    Await(ben, "an answer", [] {
      ListenToConsole();
      return caller->id || caller->refusal >= 0;
    });
    return ben.Do([] { return caller->id ? int{REMCON_OK} : caller->refusal; });
  };
  ASSERT_EQ(log_in("key"), REMCON_OK);
  ben.Do([] {
    constexpr std::string_view command = "mrot.list";
    s_GNT_Message<32> message(e_GNT_MsgType{1});
    message.WriteBits(command.size(), 32);
    message.WriteData(command.data(), command.size() * 8);
    caller->Send(message);
  });
  Await(ben, "the answer", [] {
    ListenToConsole();
    return heard.find("1) ford - flag") != std::string::npos;
  });

  for (u32 i = 0; i < GNT_REMCON_FAILURES; i++) EXPECT_EQ(log_in("kez"), REMCON_PASSWORD);
  EXPECT_EQ(log_in("key"), REMCON_LOCKED);
  EXPECT_FALSE(server.Do([] { return HasPrinted("kez"); }));
  ben.Do([] { caller.reset(); });
}

TEST_F(NetworkGame, WhoHasNoSideOrIsNobodyFindsTheWayOutAgain) {
  Serve("flag");
  Join(ann);
  for (const bool is_somebody : {true, false}) {
    if (!is_somebody) ann.Do([] { GNT_main.client->RemovePlayer(Own(), true); });  // as where the server refuses her
    ann.Do([] { GM_menus.CloseLimbo(); });
    for (const int down : {1, 0}) {
      ann.Do([down] { INP_HostKey(KEY_ESCAPE, down); });
      Play(1);
    }
    EXPECT_TRUE(ann.Do([] { return GM_menus.IsLimboOpen(); })) << is_somebody;
  }
}

// Meanwhile the others play on: several maps wait for him behind each other, some of which he has to fetch first.
TEST_F(NetworkGame, WhoLoadsSlowlyIsThereOnceHoweverOftenTheMapChanges) {
  constexpr u32 EARNED = 5;
  Serve("dm", "srv.rpg = 1");
  Join(ann);
  Join(ben);
  const auto change_maps = [&](u32 times) {
    while (times--) {
      server.Do([fetched = times % 2 == 0] { GM_manager.MpSrv_RequestMapChange(fetched ? "hill" : "lakeside", "dm"); });
      Play(10);
    }
  };
  server.Do([] { TST_InstallUserMap(); });
  const auto get_points = [&] { return server.Do([b = ben.id] { return GNT_main.server->FindSrvPlayer(b)->score; }); };
  for (const u32 changes : {2, 6}) {
    ben.started = false;
    change_maps(changes);
    ben.started = true;
    Play(RATE);
    AwaitOwnPlayer(ben);
    Play(5);
    for (s_Player* machine : {&server, &ann, &ben})
      EXPECT_EQ(machine->Do(CountPlayers), 2u) << "after " << changes << " changes";
  }
  Enter(ben, 0);
  server.Do([b = ben.id] { GNT_main.server->FindSrvPlayer(b)->AddScore(EARNED); });
  ben.Do([] { GAM_LeaveGame(); });
  Play(3);
  Join(ben);
  EXPECT_EQ(get_points().score, i32{EARNED});
  change_maps(1);
  AwaitOwnPlayer(ben);
  EXPECT_EQ(get_points().rank_points, i32{EARNED});
}

TEST_F(NetworkGame, WhoHostsIsThereOnceHoweverQuicklyHeChangesTheMap) {
  Start(server);
  server.Do([ip = address] {
    Write("evening.srv", "[ServerSettings]\nsrv.ip = " + GNT_AddressText(ip) + "\n[Map 1]\nmap = ford.ini, dm\n");
    s_GM_ServerStart start;
    start.settings = std::make_unique<c_GM_MP_ServerSettings>();
    EXPECT_TRUE(start.settings->Load("evening.srv"));
    GM_manager.StartMpServer(&start);
  });
  AwaitOwnPlayer(server);
  for (const char* const map : {"lakeside", "ford", "lakeside"}) {
    server.Do([map] { GM_manager.MpSrv_RequestMapChange(map, "dm"); });
    Play(2);
  }
  AwaitOwnPlayer(server);
  EXPECT_EQ(server.Do(CountPlayers), 1u);
}

// All three games are of one installation. The first crashes.
TEST_F(NetworkGame, WhoseGameHasCrashedComesBackInPlaceOfHisFormerSelf) {
  constexpr u32 EARNED = 5;
  const auto join = [&](s_Player& player) {
    Start(player);
    player.Do([] {
      constexpr u8 SECRET[32] = {1};
      NET_SetSecret(SECRET);
    });
    Join(player);
  };
  Serve("dm", "srv.rpg = 1\nsrv.maxclns = 2");
  join(ann);
  server.Do([a = ann.id] { GNT_main.server->FindSrvPlayer(a)->AddScore(EARNED); });
  ann.started = false;
  join(ben);
  EXPECT_EQ(server.Do(CountPlayers), 1u);
  const s_GNT_Score score = server.Do([b = ben.id] { return GNT_main.server->FindSrvPlayer(b)->score; });
  EXPECT_EQ(score.score, i32{EARNED});
  EXPECT_EQ(score.rank_points, i32{EARNED});
  EXPECT_EQ(server.Do([] { return CountPrinted("srv: Client "); }), 1u) << "her end is told once";

  ann.started = true;
  Await(ann, "why her game ends", [] { return GNT_main.GetNetError() == GNT_ERR_REPLACED; });
  Await(ann, "the end of her game", [] { return GM_manager.mode == GM_MODE_IDLE; });
  join(ann);
  Play(4 * RATE);
  EXPECT_EQ(server.Do(CountPlayers), 2u) << "both are alive";

  ann.started = false;
  Play(5 * RATE);
  ben.Do([ip = address] {
    caller = std::make_unique<c_TestClient>("Ann");
    caller->Join(ip, TST_GAME_PORT);
  });
  Await(ben, "an answer", [] {
    caller->Receive();
    return caller->id || caller->refusal >= 0;
  });
  EXPECT_TRUE(ben.Do([] { return std::exchange(caller, nullptr)->id != 0; }))
      << "the full server has her place for her";
}

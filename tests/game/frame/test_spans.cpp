// What one game leaves behind must not reach the next.
#include <cstdlib>
#include <cstring>
#include <map>
#include <random>

#include "base/random.h"
#include "engine/core/messages.h"
#include "engine/physics/bodies.h"
#include "engine/script/script.h"
#include "engine/sound/active_sounds.h"
#include "engine/sound/players.h"
#include "game/characters/anim/cutscene.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/characters/speech/generated_speech.h"
#include "game/characters/speech/speech.h"
#include "game/core/frame_time.h"
#include "game/core/level_folder.h"
#include "game/core/play_rules.h"
#include "game/core/script/globals.h"
#include "game/core/view_modes.h"
#include "game/exports.h"
#include "game/frame/frame.h"
#include "game/frame/manager.h"
#include "game/frame/menu_slots.h"
#include "game/frame/save_and_load.h"
#include "game/level/level.h"
#include "game/level/save_format.h"
#include "game/menus/screens.h"
#include "game/net/core/network_game.h"
#include "game/net/rules/server_settings.h"
#include "game/net/rules/voting.h"
#include "game/players/objects.h"
#include "game/players/who_plays.h"
#include "game/script/functions/ai.h"
#include "game/script/functions/display.h"
#include "game/script/functions/general.h"
#include "game/script/functions/nodes.h"
#include "game/script/functions/physics.h"
#include "game/script/functions/sounds.h"
#include "game/script/functions/world.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon_system.h"
#include "tests/drive/multiplayer.h"
#include "tests/drive/user_map.h"
#include "tests/game/characters/anim/key_frame_files.h"
#include "tests/game/frame/game_files.h"

// Starts games of four kinds one after another, describes each as text with See, and stirs up with
// Perform and PlayWildly whatever might outlast it. A game that follows such a one must give the
// same text as it did in a program that had just started.
class Spans : public c_GameWithFiles {
 protected:
  using t_Seen = std::map<u32, std::string>;  // blocks of a saved game, and as block 0 what was drawn and heard

  // SERVER has to stay last: random() % SERVER then picks one of the three others. Begin is for
  // those three only, while a server is started by Host. SAVED_GAME needs a kept.k3g that a
  // mission has written before.
  enum e_Game { MISSION, SAVED_GAME, TEST_GAME, SERVER };

  // Starts a game from the main menu.
  void Begin(e_Game game) {
    GM_menus.CloseMain();
    GM_rules.difficulty = 1;
    // A test game starts from the scene that is open in the editor, so the scene must be there
    // completely before the key is pressed.
    if (game == TEST_GAME) {
      EXPECT_TRUE(ED_SCN_Open("levels\\drill\\drill.sco"));
      Until([] { return !GAM_IsLevelLoading(); });
    }
    // The same seed for each start, or two runs of one game could not be compared byte by byte. It
    // is set after the scene was opened, so random numbers drawn by that do not count.
    crt_srand(1);
    if (game == TEST_GAME)
      GAM_Manager_F8pressed();
    else
      EXPECT_TRUE(game == MISSION ? GM_manager.StartCampaign("ini\\sp\\campaign1.txt", 0, 1)
                                  : GAM_SAV_Load("kept.k3g"));
    Frames(3);
    EXPECT_TRUE(Until([] { return !GAM_IsLevelLoading() && GM_LocalCharacter(); }));
    // A fixed time, so that See looks at the same moment of each game.
    Seconds(3);
  }

  void Leave(e_Game game) {
    // The key that starts a test game also ends it. That leads back to the editor, so the main
    // menu has to be opened here for the next Begin.
    if (game == TEST_GAME) {
      GAM_Manager_F8pressed();
      return GM_menus.OpenMain(GMENU_MAIN_FRONT);
    }
    // The game is left out of its pause, which must not last into the menu.
    desk::Press(VK_ESCAPE);
    Frames(3);
    GNT_main.SetNetError(GNT_ERR_LEFT, 0);
    ASSERT_TRUE(Until([] { return GM_menus.IsMainOpen() && !GAM_IsGameMode(); }));
    EXPECT_FALSE(GM_menus.IsPaused()) << "its music would stand still, too";
  }

  t_Seen See() {
    t_Seen seen;
    // Everything that shows and sounds goes into block 0 as lines of text: what was drawn, the
    // music that plays, and the gain of every sound player.
    for (const s_DrawRec& drawn : Screen().Log())
      seen[0] += FMT_Text("%s %s %x %d\n", drawn.text, drawn.texture, drawn.argb, drawn.prims);
    std::vector<s_PLT_Sound> music;
    MUS_AddPlaying(&music);
    for (const s_PLT_Sound& list : music) seen[0] += list.name + "\n";
    for (u32 player = 0; player < SND_PLAYERS; player++) seen[0] += FMT_Text("%f\n", PLT_SND_PlayerGain(player));
    EXPECT_TRUE(GAM_SAV_Save("seen.k3g", nullptr));
    const std::string bytes = Get("seen.k3g");
    // Copies the four bytes, since a block may start at an address that is not aligned for a u32.
    const auto word = [&](size_t at) {
      u32 value;
      std::memcpy(&value, &bytes[at], sizeof value);
      return value;
    };
    // Each block begins with its number and its length, four bytes each, and the length counts
    // these eight: a length of 20 means 12 bytes of content, and the next block starts 20 further
    // on. The walk ends where no whole head is left.
    for (size_t at = SAV_HEADER_SIZE + SAV_PICTURE_SIZE; at + 8 <= bytes.size(); at += word(at + 4))
      seen[word(at)] = bytes.substr(at + 8, word(at + 4) - 8);
    // Scripts hold handles, hands that were seen before keep their scripts, engines have idled while their vehicles
    // settled for the first time, and each run has a time.
    for (const u32 block : {SAV_LEVEL_SCRIPT, SAV_PLAYER_SCRIPTS, SAV_SCRIPT_NUMBERS, SAV_SCRIPT_VARIABLES,
                            SAV_VEHICLES, SAV_NODE_CHANGES, SAV_RUN})
      seen.erase(block);
    return seen;
  }

  // Music, talk and a cutscene, all of which would go on for a while.
  void Perform() {
    EXPECT_TRUE(SC_Music_Play("ini\\sp\\failedmusic.ini", nullptr));
    COM_SndExt_PlayerFade_Set(SND_WORLD, 0, 0.2f, 0);
    GM_Speech.SetProps({0, 90, 1});
    // One line is being spoken when the game ends and one still waits for its turn. The generated
    // speech below is left in the same two states.
    for (const float delay : {0.0f, 60.0f}) {
      s_SC_SpeechAdd line;
      line.player = GM_LocalPlayer();
      line.text = u"a line of the last game";
      line.duration = 60;
      line.delay = delay;
      SC_Speech_Add(&line);
    }
    EXPECT_GT(GM_GenSpeech.Play(1, GM_LocalCharacter(), nullptr, 1), 0);
    GM_GenSpeech.PlayLater(1, GM_LocalCharacter(), 60);
    // That is 288000, written over the four bytes at offset 24. The movie keeps its size and only
    // gets longer in time, so it still runs when the game is left.
    const u32 a_minute = 160 * 30 * 60;
    Put("a.ced", Movie().replace(24, 4, reinterpret_cast<const char*>(&a_minute), 4));
    Put("a.manm", Head(2, 1) + Track("cam", 0, 0, {{0, {1, 2, 3}}}));
    SC_CedMovie_Play("a.ced", "a.manm");
    EXPECT_TRUE(GAM_CED_IsRunning());
  }

  // Writes the settings file, loads it and starts a server from the menu. It returns once the
  // local player has an id, without which PlayWildly could not ask for a side. The map is the name
  // of a file or, for an installed map, its number.
  void Host(const std::string& map = "ford.ini") {
    const std::string ip = "127.0.0.1";
    Put("wild.srv", "[ServerSettings]\nsrv.ip = " + ip +
                        "\nsrv.port = 0\nsrv.rpg = 1\n[Mutator 1]\ndeffile = blackdead\n" + "[Map 1]\nmap = " + map +
                        ", dm\n");
    GM_menus.CloseMain();
    c_GM_MP_ServerSettings settings;
    ASSERT_TRUE(settings.Load("wild.srv"));
    ASSERT_TRUE(GM_manager.StartDedicatedFromMenu(&settings, nullptr, 0));
    ASSERT_TRUE(Until([] { return !GAM_IsLevelLoading() && GM_LocalPlayer() && GM_LocalPlayer()->id; }));
    GM_menus.CloseLimbo();
  }

  // Sets whatever scripts, players and the server may change.
  void PlayWildly() {
    Host();
    const s_MSG_SideClassRequest r = TST_SideRequest(GM_LocalPlayer()->id, 0);
    GNT_main.client->RequestSideClass(r.side, r.class_index, r.equipment, r.group);
    // The character comes only after the server has answered. Perform and the kill below both need
    // it.
    ASSERT_TRUE(Until([] { return GM_LocalCharacter() != nullptr; }));

    SC_sgi(900, 7);
    SC_SetMovieBorders(1, 1);
    SC_HintSet(u"a hint of the last game");
    OSI_Set("a line of the last game");
    SC_SetSceneVisibilityMult(0.3f, 0.3f, 0.3f);
    SC_SND_SetHearableRatio(0.2f);
    const s_SC_AI_props slow = {2, 2};
    SC_AI_SetProps(&slow);
    const c_Vector3 there(5, 5, 5);
    SC_Radar_SetTarget(&there);
    SC_Radar_ItemAdd(&there, 3, -1, 0);
    SC_HUD_SetLeftTopIcon(1, 2, u"an icon of the last game");
    Perform();
    GM_flow->SetShockTime(60);
    // The vote is still open when the game is left; the test looks afterwards whether it is gone.
    GM_MP_voting.Start(GNT_game.client_id, GM_LocalPlayer()->id, VOTE_RESTART, nullptr, 0);
    EXPECT_EQ(GM_MP_voting.kind, VOTE_RESTART);
    // Comes last, as the speech in Perform needs a character. The three seconds let the picture
    // fade out completely.
    GM_LocalCharacter()->Kill(nullptr, 0, 100);
    Seconds(3);
    EXPECT_EQ(GM_hud.dead_fade, 1) << "the dead see nothing";
  }
};

// The games come in any order. SPANS_GAMES tells how many for a long run.
TEST_F(Spans, EveryGameIsTheSameInAFreshProgramAndAfterAnyOther) {
  // Holds what each kind of game looked like the first time, in a program that had run nothing
  // else.
  std::map<e_Game, t_Seen> fresh;
  const auto expect_same = [&](e_Game game, const char* when) {
    t_Seen now = See();
    // try_emplace stores only the first image of a game and returns that one ever after. The first
    // time, a game is thus compared with itself.
    for (const auto& [block, bytes] : fresh.try_emplace(game, now).first->second)
      EXPECT_TRUE(now.contains(block) && now[block] == bytes) << when << ": game " << game << ", block " << block;
  };
  // Each game gets a program of its own. The mission runs twice, which shows that two fresh
  // programs agree at all, and it leaves the kept.k3g that the saved game needs.
  for (const e_Game game : {MISSION, MISSION, SAVED_GAME, TEST_GAME}) {
    ASSERT_TRUE(Start());
    Begin(game);
    expect_same(game, "later than the first time");
    // Saved after See, so that the save cannot be part of what is compared.
    ASSERT_TRUE(game != MISSION || GAM_SAV_Save("kept.k3g", nullptr));
    EXPECT_EQ(Stop(), EXIT_GOOD);
  }

  const char* const wanted = getenv("SPANS_GAMES");
  // Without the variable the seed is 5 and the order is the same in every run; with it, each run
  // draws another.
  std::mt19937 random(wanted ? std::random_device{}() : 5);
  ASSERT_TRUE(Start());
  // Counts down from 6: at 6 and 3 a server plays, at 5, 4, 2 and 1 one of the others. It stops at
  // the first failure, since later games would only repeat it.
  for (int left = wanted ? atoi(wanted) : 6; left && !HasFailure(); left--) {
    const e_Game game = left % 3 ? static_cast<e_Game>(random() % SERVER) : SERVER;
    if (game == SERVER) {
      PlayWildly();
    } else {
      Begin(game);
      expect_same(game, "after others");
      // Only after the comparison, so that its music and talk disturb the next game and not this
      // one.
      Perform();
    }
    Leave(game);
    float pause = 0;
    EXPECT_EQ(GM_MP_voting.kind, VOTE_NONE) << "it would restart the mission";
    EXPECT_TRUE(GM_MP_voting.CheckInterval(1, &pause));
    EXPECT_STREQ(OSI_Get(), "");
  }
}

TEST_F(Spans, ALevelFromTheCommandLineEndsInTheMainMenu) {
  constexpr int F8 = 0x77;
  ASSERT_TRUE(StartLevel());
  desk::Press(F8);
  Frames(3);
  ASSERT_TRUE(GAM_IsGameMode()) << "that key is the editor's";
  ASSERT_TRUE(GAM_SAV_Save("kept.k3g", nullptr));
  // The first round ends the level as the command line started it, the second after a load from
  // the menu that the first round led to.
  for (const bool loaded : {false, true}) {
    GM_menus.CloseMain();
    ASSERT_TRUE(!loaded || GAM_SAV_Load("kept.k3g"));
    Seconds(2);
    s_GM_MissionEnd won;
    won.type = GM_END_AT_ONCE;
    GM_manager.EndMission(won);
    EXPECT_TRUE(Until([] { return GM_menus.IsMainOpen() && !GAM_IsGameMode(); })) << loaded;
  }
}

// The game has neither of them.
TEST_F(Spans, WhatAMapBringsEndsWithIt) {
  constexpr u32 RIFLE = 22;
  // Tells whether the rifle has a script and whether a certain spoken line is found. The rifle is
  // preloaded each time, so the answer fits the files of the game that runs now.
  const auto see = [] {
    c_tweap* const rifle = GM_weapons.GetTweap(RIFLE);
    rifle->Preload(true);
    s_SNDS_SoundInfo line;
    return FMT_Text("%d script, %d line", rifle->weap_script != 0, SNDS_GetGenSpeechInfo("va\\001z", &line));
  };
  ASSERT_TRUE(Start());
  std::vector<u8> script;
  // One script serves both the rifle and the crate. It takes the sound away at each event, which
  // the loop below measures as a gain of 0 on the server and 1 in the mission.
  ASSERT_FALSE(
      SCR_CompileText("rifle.c", "int OnEvent(void *info) { SC_FadeSoundPlayer(0, 0, 0); return 1; }", &script));
  TST_InstallUserMap("", "",
                     {{"g\\weapons\\rifle\\rifle_weap.scr", script},
                      {"g\\objects\\crate.scr", script},
                      {"snd2\\genspeech\\va\\001z.len", {'9'}}});
  // The mission in between must find nothing of the map, and the second server must find all of it
  // again.
  for (const e_Game game : {SERVER, MISSION, SERVER}) {
    game == SERVER ? Host("17") : Begin(game);
    EXPECT_EQ(see(), game == SERVER ? "1 script, 1 line" : "0 script, 0 line");
    EXPECT_EQ(PLT_SND_PlayerGain(SND_WORLD), game == SERVER ? 0 : 1) << "scripts also hear of the map's end";
    Leave(game);
    EXPECT_FALSE(BF_FileExist("more.txt")) << "the menu reads the map's files";
  }
  Host("17");
  // This mode never returns from event 1. The server cannot go on with the map that the next
  // command asks for and has to end in the main menu.
  Put("ini/mp/modes/dm.c", "int OnEvent(int *event) { while (*event == 1); return 1; }");
  TST_Command("mrot.changemap hill dm");
  EXPECT_TRUE(Until([] { return GM_menus.IsMainOpen(); }));
  EXPECT_EQ(GAM_loaded_file, "") << "one's own saved games of a level of that name would go on in the map's";
  Begin(MISSION);
}

// What the level's bodies start with is computed once, which takes its time.
TEST_F(Spans, ANewRoundStartsWithWhatTheFirstOneDid) {
  // The file with the bodies' state that the first round computes. It must hold the start and not
  // what a round has made of it.
  const std::string kept = "levels/ford/data/ford/tesmor.mss";
  ASSERT_TRUE(Start());
  Host();
  const std::string first = Get(kept);
  ASSERT_FALSE(first.empty());
  // at is where the vehicle stands before the push, which both distances below are measured from.
  const c_Vector3 push(0, 5000, 0), at = GM_PartPos(GM_vehicles.Get(0)->root);
  COM_Tesmor_ApplyExternalImpulse(GM_vehicles.Get(0)->root, &push, &at);
  // Waits for more than 0.1, the bound that the check after the restart uses, so the vehicle has
  // certainly been away.
  ASSERT_TRUE(Until([&] { return GM_PartPos(GM_vehicles.Get(0)->root).Dist(at) > 0.1f; }));
  SC_Tesmor_Delete(SC_NOD_GetNoMessage_Entity("crate01"));
  TST_Command("mrot.restartround");
  EXPECT_LT(GM_PartPos(GM_vehicles.Get(0)->root).Dist(at), 0.1f);
  // Compared byte by byte: neither the pushed vehicle nor the deleted crate may have got into the
  // file.
  EXPECT_TRUE(Get(kept) == first);
}

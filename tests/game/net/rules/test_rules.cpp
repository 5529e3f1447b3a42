// Rules of a server that show with several players, and files that it sends.
#include "engine/core/calling_off.h"
#include "engine/core/messages.h"
#include "engine/core/texts.h"
#include "engine/files/paths.h"
#include "engine/script/script.h"
#include "game/characters/hud/notices.h"
#include "game/core/settings/known_settings.h"
#include "game/gui/texts.h"
#include "game/menus/master_menu.h"
#include "game/menus/screens.h"
#include "game/net/rules/chat_line.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/rules.h"
#include "game/net/rules/upload.h"
#include "game/net/rules/voting.h"
#include "game/players/who_plays.h"
#include "game/script/functions/nodes.h"
#include "game/script/functions/players.h"
#include "tests/drive/user_map.h"
#include "tests/game/net/network_game.h"

namespace {

// Sends the request and returns at once, so that a test can also watch it being refused or
// changed. It names group 0, which leaves the place to the server.
void Ask(u32 side, u32 class_index) {
  GNT_main.client->RequestSideClass(side, class_index, GM_MP_classes.classes[class_index].GetSlotWeapons(), 0);
}

// A missing file reads as "(none)", so that it can be told from an empty one in a comparison.
std::string Read(const char* path) {
  std::vector<u8> bytes;
  return FS_ReadAll(path, &bytes) ? std::string(bytes.begin(), bytes.end()) : "(none)";
}

std::string complaints;  // of the server

// Writes the numbers from 0 on without gaps until there are 50000 characters: 10 + 180 + 2700 +
// 36000 for those of up to four digits, and 2222 of five. It takes several pieces to send, a piece
// in the wrong place would show, and each machine can make the same text to compare with.
std::string NewMap() {
  std::string text;
  for (u32 i = 0; text.size() < 50000; i++) text += std::to_string(i);
  return text;
}

}  // namespace

TEST_F(NetworkGame, TheFlagEarnsPointsAndTheNextMapTakesEverybodyAlong) {
  Serve("flag");
  Join(ann);
  Enter(ann, 1);
  EXPECT_GT(ann.Do([] { return Own()->character->pos.x; }), 30) << "red enters in the east";
  Type(server, "mode.capturetime 1");
  Put(ann, {5, 0, 0}, 0);
  Await(ann, "a point", [] { return GM_MP_classes.GetSidePoints(1) == 1; });
  Join(ben);
  // Ben joins after the flag was taken, so he has seen none of it happen. Both the points and the
  // text that the mode's script makes must still reach him.
  Await(ben, "who holds the flag", [] {
    char16_t text[MP_TEXT_LENGTH];
    GM_MP_main.mode_script._Call_GetSide_Stats(1, text);
    return *text && GM_MP_classes.GetSidePoints(1) > 0;
  });

  // What somebody has asked for meanwhile does not happen a second time, 15 seconds later.
  const auto ask_for = [&](u32 kind) {
    server.Do([=, a = ann.id] { GM_MP_voting.Start(kind, a, kind, nullptr, 0); });
    Await(ben, "the vote", [=] { return GM_MP_voting.kind == kind; });
  };
  const auto expect_no_vote = [&] {
    for (s_Player* machine : {&server, &ann, &ben})
      EXPECT_EQ(machine->Do([] { return GM_MP_voting.kind; }), u32{VOTE_NONE});
  };
  ask_for(VOTE_RESTART);
  Type(server, "mrot.restartmap");
  // The restart shows in three things at once: her side has no points, she lives, and she is back
  // in the east where red enters.
  Await(ben, "the restart",
        [a = ann.id] { return !GM_MP_classes.GetSidePoints(1) && IsAlive(a) && Character(a)->pos.x > 30; });
  expect_no_vote();

  ask_for(VOTE_NEXT_MAP);
  Type(server, "mrot.next");
  for (s_Player* player : {&ann, &ben}) {
    // The vote was for this same change. It must be gone on the new map, or it would skip one
    // more.
    Await(*player, "the next map", [] { return GM_MP_running.GetMode()->name == "dm"; });
    AwaitOwnPlayer(*player);
    Enter(*player, 0);
  }
  Await(ann, "Ben on the next map", [b = ben.id] { return IsAlive(b); });
  expect_no_vote();
}

TEST_F(NetworkGame, WhoDoesNotAwaitTheNextMapLeavesItToTheOthers) {
  Serve("flag");
  Join(ann);
  Join(ben);
  Play(11 * RATE);  // who has just come is no news
  // Long work on these two machines is called off as if by Escape. It throws Ben back to his menu,
  // while the server must carry on, since Ann arrives on the next map.
  for (s_Player* impatient : {&server, &ben})
    impatient->Do([] { COM_OnLongWork([](e_COM_WayOut way_out) { return way_out == COM_BY_ESCAPE; }); });
  Type(server, "mrot.next");
  Await(ben, "the menu", [] { return GM_menus.IsMainOpen(); });
  // There may be no mode at all between two maps, so the pointer is tested before its name is
  // read.
  Await(ann, "the next map", [] { return GM_MP_running.GetMode() && GM_MP_running.GetMode()->name == "dm"; });
  AwaitOwnPlayer(ann);
  Await(ann, "the news", [] {
    const auto& lines = GM_notices.lists[HUD_LIST_MESSAGES].lines;
    return std::ranges::any_of(lines, [](const auto& line) { return line.text.find(u"Ben") != line.text.npos; });
  });
}

TEST_F(NetworkGame, PlayersChatVoteAndAreBanned) {
  Serve("flag", "srv.chatspectator = 0\nsrv.adminpassword = key\nsrv.voting.banplayer = 1");
  Join(ann);
  Join(ben);
  Enter(ann, 0);
  // Chat goes to the console as well, where HasPrinted() can find it.
  for (s_Player* player : {&ann, &ben}) player->Do([] { GAM_chat_to_console = 1; });
  ben.Do([] { GNT_main.client->SendChat(Own()->id, "behind the hut", false); });
  Play(5);
  // The spaces around the line are cut off and the %s must come through as written, not be taken
  // for a format.
  ann.Do([] { GNT_main.client->SendChat(Own()->id, " 100%s fair ", false); });
  Await(ben, "Ann's line", [] { return HasPrinted("*Ann : 100%s fair"); });
  EXPECT_FALSE(ann.Do([] { return HasPrinted("behind the hut"); })) << "spectators tell no tales";
  // The N goes into the line that T has opened. In play the same key would take up the binoculars,
  // and that must not happen.
  for (const char* const step : {"key T", "key N 0.2", "key Enter"}) {
    ann.Do([step] { program.session->AddStep(step); });
    Play(3);
  }
  Await(ben, "her letter", [] { return HasPrinted("*Ann : n"); });
  Play(20);
  EXPECT_FALSE(ann.Do([] { return Character(Own()->id)->binoculars.toggle; })) << "she has only typed it";

  Type(ann, "pl.ban " + std::to_string(ben.id) + " 2");
  Await(ben, "the vote", [] { return GM_MP_voting.kind == VOTE_BAN; });
  ann.Do([] {
    // Three voices from one player count once. With Ben's own answer by F2 that makes 2 cast and 1
    // for it, which is half and therefore enough.
    for (u32 i = 0; i < 3; i++) GNT_main.client->Send(CLN_VOTING, s_MSG_Byte{VOTE_YES});
  });
  ben.Do([] {
    GM_menus.OpenLimbo(1, 0);  // the sides, where he has not chosen yet
    program.session->AddStep("key F2");
  });
  Await(ann, "one choice of each", [] { return GM_MP_voting.cast == 2 && GM_MP_voting.yes == 1; });
  Await(ben, "the end of his game", [] { return !GNT_main.client; });
  // The command has asked for 2 hours, and the list counts in minutes.
  EXPECT_EQ(server.Do([] { return GNT_main.server->bans.entries.at(0).minutes_left; }), 120u);
  Connect(ben);
  Await(server, "the refusal", [] { return HasPrinted("[Ben] failed - banned"); });
  Await(ben, "its reason", [] { return GNT_main.GetNetError() == GNT_ERR_JOIN_BANNED; });
  Await(ben, "the refusal", [] { return GM_manager.mode == GM_MODE_IDLE; });

  Type(ann, "admin.start key");
  Await(ann, "her rights", [] { return GNT_main.client->admin; });
  // Clearing the entry at index 0 leaves the list empty, which is what lets Ben join once more.
  Type(ann, "ban.clear 0");
  Await(server, "the empty list", [] { return GNT_main.server->bans.entries.empty(); });
  Join(ben);

  // What the owner reads the next day, apart from dates and addresses.
  const std::string log = server.Do([] { return Read("server_log.txt"); });
  size_t at = 0;
  for (const char* const event : {"  started: ", "  map: ford, flag\n", "  came: Ann from 127.",
                                  "  came: Ben from 127.", "  chat: Ben: behind the hut\n", "  chat: Ann: 100%s fair\n",
                                  "  vote: Ann asks for banning Ben\n", "  vote: passed with 1 of 2\n",
                                  "  banned: Ben for 2 hours, by vote\n", "  left: Ben\n", "  refused: Ben from 127.",
                                  "  administrator: Ann\n", "  command: Ann: ban.clear 0\n", "  came: Ben from 127."}) {
    // Each search starts where the last one ended, so the events must stand in this order, and
    // Ben's second arrival can't be met by his first.
    at = log.find(event, at);
    ASSERT_NE(at, log.npos) << event << "\n" << log;
  }
}

TEST_F(NetworkGame, SidesAreKeptEvenAndClassesWithinTheirLimits) {
  constexpr u32 blue_rifleman = 0, blue_medic = 1, red_rifleman = 3, red_medic = 4;
  Serve("flag", "srv.autobalance = 1");
  Join(ann);
  Enter(ann, 0);
  Join(ben);
  const u32 b = ben.id;
  const auto class_of_ben = [b] { return GNT_players->FindPlayer(b)->info.class_index; };

  // Ben wants to join Ann on side 0, which would make it two against none. He is moved to side 1
  // and gets the matching class there, the red medic for the blue one.
  ben.Do([] { Ask(0, blue_medic); });
  Await(ann, "Ben", [b] { return IsAlive(b); });
  EXPECT_EQ(ann.Do(class_of_ben), red_medic);
  EXPECT_GT(ann.Do([b] { return Character(b)->pos.x; }), 30) << "among his new friends";

  server.Do([] { GM_MP_classes.classes[red_rifleman].limit = 0; });
  // Neither request may change him: the first class belongs to the other side, and the second has
  // a limit of 0. His own machine must agree with what Ann sees, or his menu would show a class
  // that he doesn't have.
  for (const u32 wanted : {blue_rifleman, red_rifleman}) {  // of the other side; full by the time that he enters
    ben.Do([wanted] { Ask(1, wanted); });
    Play(5);
    Put(ben, {20, static_cast<float>(wanted), 0}, 0);
    EXPECT_EQ(ann.Do(class_of_ben), red_medic);
    EXPECT_EQ(ben.Do([] { return GNT_main.client->local.class_index; }), red_medic);
  }
}

TEST_F(NetworkGame, TheMenuKnowsWhatHeHasChosenForHisNextLife) {
  constexpr u32 BLUE_MEDIC = 1, RED_MEDIC = 4, FORD = 3;
  Serve("flag", "srv.autobalance = 0");
  Type(server, "side.lock 1");
  Join(ann);
  Enter(ann, 0);
  // Gives the ford to her side, so that her map has a second place to choose.
  server.Do([] { SC_MP_RespawnGroup_SetSide(FORD, 0); });
  Play(2);
  // Asked on the server, because its answer decides where she enters.
  const auto get_group = [&] { return server.Do([a = ann.id] { return SC_MP_RespawnGroup_GetFromPlayer(a); }); };
  const auto choose = [&](std::initializer_list<const char*> steps) {
    ann.Do([] { GM_menus.OpenLimbo(0, 0); });  // with the map
    Play(2);
    for (const char* const step : steps) {
      ann.Do([step] { program.session->AddStep(step); });
      Play(6);
    }
    return get_group();
  };
  EXPECT_EQ(choose({"key Down", "key Enter"}), FORD);
  // Opening the map and confirming it without moving must keep the earlier choice and not go back
  // to the first place.
  EXPECT_EQ(choose({"key Enter"}), FORD) << "he has only looked at the map";

  const auto ask = [&](u32 side, u32 class_index) {
    // The request carries the group too, and it differs for the two sides. A refused request for
    // side 1 must therefore leave both her class and her group as they were.
    ann.Do([=] { GNT_main.client->RequestSideClass(side, class_index, 0, side ? 0 : FORD); });
    Play(3);
    return ann.Do([] { return GNT_main.client->local.class_index; });
  };
  EXPECT_EQ(ask(0, BLUE_MEDIC), BLUE_MEDIC);
  EXPECT_EQ(ask(1, RED_MEDIC), BLUE_MEDIC) << "the other side is locked";
  EXPECT_EQ(get_group(), FORD);
}

// The enemy has taken his camp.
TEST_F(NetworkGame, WhoseRespawnGroupBecomesTheEnemysEntersAmongHisFriends) {
  constexpr u32 WEST = 1, EAST = 2, FORD = 3;
  Serve("flag");
  Join(ann);
  Enter(ann, 0);
  EXPECT_EQ(server.Do([a = ann.id] {
    // A group that belongs to nobody gets the number 0, so that a valid group has the number which
    // elsewhere stands for no choice.
    const s_SC_MP_RespawnGroupCreate nobodys{.id = 0, .name = "west"};
    SC_MP_RespawnGroup_Create(&nobodys);
    SC_MP_RespawnGroup_SetAsDefaultForSide(WEST, 1);
    SC_MP_RespawnGroup_SetAsDefaultForSide(EAST, 0);
    return SC_MP_RespawnGroup_GetFromPlayer(a);
  }),
            EAST)
      << "the sides have changed camps";
  EXPECT_EQ(server.Do([a = ann.id] {
    SC_MP_RespawnGroup_Remove(WEST);
    // In the first pass group 0 becomes the default of side 0 and the eastern one that of side 1;
    // the second pass swaps them. She has to follow her side's default, so she ends in the east.
    for (const u32 blue : {0u, EAST}) {
      SC_MP_RespawnGroup_SetAsDefaultForSide(0, blue != 0);
      SC_MP_RespawnGroup_SetAsDefaultForSide(EAST, blue == 0);
    }
    return SC_MP_RespawnGroup_GetFromPlayer(a);
  }),
            EAST)
      << "once more, where the camps are numbered from 0";
  EXPECT_NE(server.Do([a = ann.id] {
    SC_MP_RespawnGroup_SetSide(FORD, 0);
    // She is sent to the ford herself, and then it becomes the enemy's default. Her own choice
    // must not keep her there.
    SC_MP_RespawnGroup_SetForPlayer(FORD, a);
    SC_MP_RespawnGroup_SetAsDefaultForSide(FORD, 1);
    return SC_MP_RespawnGroup_GetFromPlayer(a);
  }),
            FORD);
  EXPECT_EQ(server.Do([a = ann.id] {
    SC_MP_RespawnGroup_SetForSide(FORD, 0);
    SC_MP_RespawnGroup_SetAsDefaultForSide(FORD, 0);
    return SC_MP_RespawnGroup_GetFromPlayer(a);
  }),
            FORD)
      << "her side has taken it back, and she was sent there first";
  Play(2);
  // Her machine has to be told as well, since its menu shows the place from this copy.
  EXPECT_EQ(ann.Do([] { return Own()->wanted_respawn_group; }), FORD);
}

// Makes three soldiers of one group, numbered 0 to 2, at the same place. The name has a letter
// outside ASCII, which a later test uses to see how it arrives at the clients.
static void AddSoldiers(u32 side, const c_Vector3& place) {
  const s_SC_P_RespawnPos start{place};
  s_SC_P_Create who{};
  who.kind = 2;
  who.side = side;
  who.definition = "default_AIUS";
  who.name = "Jürgen";
  who.start = &start;
  for (who.member = 0; who.member < 3; who.member++) SC_P_Create(&who);
}

// If people alone were counted, Ben's wish would make it two against none and he would be moved to
// side 1, as in the test of even sides. The three soldiers there count, so both may stay on side
// 0.
TEST_F(NetworkGame, FriendsStayTogetherAgainstSoldiersOfScripts) {
  Serve("flag", "srv.autobalance = 1");
  server.Do([] { AddSoldiers(1, {60, 8, 0}); });
  for (s_Player* const friends : {&ann, &ben}) {
    Join(*friends);
    Enter(*friends, 0);
  }
}

TEST_F(NetworkGame, SoldiersOfScriptsTakeNobodysPlaceAndWhoFindsNoneReadsSo) {
  server.Do([] {
    program.Put("ini/mp/maps/ford.ini",
                "[MpMap]\nsco = levels\\ford\\ford.sco\nname = ford\n"
                "[flag]\nscript = ini\\mp\\modes\\flag\nlimitpl = 1, 1\n");
  });
  Serve("flag");
  server.Do([] {
    AddSoldiers(0, {-30, 8, 0});
    GM_MP_classes.classes[RIFLEMAN].limit = 1;
  });
  // Finds the first of the three by side, group and member, as the soldier's player number isn't
  // known to the test.
  const auto find = [] { return GNT_players->FindPlayerBySideGroup(0, 0, 0); };
  Await(server, "a soldier", [=] { return find() && find()->IsInPlay(); });
  // After his death he must still be found on side 0. The time played is long enough for the
  // balance to move the dead, which it does with people.
  server.Do([=] { find()->character->Kill(nullptr, 0, 1000); });
  Play(2 * RATE);
  EXPECT_TRUE(server.Do([=] { return find() && find()->IsInPlay(); })) << "he lies there: even sides are for people";
  EXPECT_EQ(server.Do([] { return GNT_main.client->local.press_fire; }), 0u) << "whoever hosts has a life of his own";
  Type(server, "srv.autobalance 0");
  Join(ann);
  // The umlaut of the script's name reaches the client as a plain letter.
  Await(ann, "his name", [=] { return find() && !strcmp(find()->GetName(), "Jurgen"); });
  Enter(ann, 0);
  // The class has a limit of 1 as well, and three soldiers don't use it up.
  EXPECT_EQ(ann.Do([] { return Own()->info.class_index; }), u32{RIFLEMAN});
  Join(ben);
  // Now Ann fills the one place on side 0, so Ben is refused and his menu has to say why.
  ben.Do([] { Ask(0, MEDIC); });
  const auto reads_why = [] {
    const c_GUI_BasicObject* const about = GMENU_GetMasterMenu()->Find("limbo_about");
    return about && std::u16string_view(about->GetText()).starts_with(WTXT_Get(TXT_SIDE_FULL));
  };
  Await(ben, "the answer", reads_why, 10);
  ben.Do([] { GM_menus.CloseLimbo(); });
  ben.Do([] { GM_menus.OpenLimbo(1, 0); });
  // The reason belongs to that one answer. Opened anew, the menu must not show it again.
  EXPECT_FALSE(ben.Do(reads_why)) << "he looks once more, later";
  ben.Do([] { GM_menus.CloseLimbo(); });
  Enter(ben, 1);
}

TEST_F(NetworkGame, BalanceMovesNobodyWhereHeCannotGoNorOutOfTheGame) {
  Serve("flag", "srv.autobalance = 1\nsrv.respinvulner = 0");
  // With side 1 locked, two against none can't be evened out, and Ben has to come back on side 0
  // in spite of the balance.
  Type(server, "side.lock 1");
  Join(ann);
  Enter(ann, 0);
  Join(ben);
  Enter(ben, 0);
  const auto die = [&] {
    server.Do([b = ben.id] { Character(b)->Kill(nullptr, 0, 1000); });
    Play(2);
  };
  die();
  Play(2 * RATE);
  Enter(ben, 0);
  // From here on side 1 takes him in. He enters there himself before the balance would move him,
  // and the move must not cost him the life that he has just begun.
  Type(server, "side.lock 2");
  die();
  Enter(ben, 1);  // he presses fire before the second is over after which the dead are moved
  Play(2 * RATE);
  EXPECT_TRUE(ben.Do([b = ben.id] { return IsAlive(b); }));
}

TEST_F(NetworkGame, OnTheNextMapHeIsWhatHeWasUnderTheNameThatHeHasChosen) {
  Serve("flag");
  Join(ann);
  Enter(ann, 1, MEDIC);
  Join(ben);
  // Kept as the machine's own number for the class, since that of the other side's medic differs.
  const u32 class_before = ann.Do([] { return GNT_main.client->local.class_index; });
  ann.Do([] {
    // The new name is chosen while she plays and is seen by Ben after the change of map. The open
    // menu must survive that change.
    GAM_MpPublic_SetNickName("Eve", "");
    GM_menus.OpenMain(GMENU_MAIN_NETGAME);
  });
  Type(server, "mrot.next");
  Await(ben, "Eve", [] {
    return std::ranges::any_of(GNT_players->players, [](const c_GNT_player* p) { return p->info.name == "Eve"; });
  });
  AwaitOwnPlayer(ann);
  EXPECT_EQ(ann.Do([] { return GNT_main.client->local.class_index; }), class_before);
  EXPECT_TRUE(ann.Do([] { return GM_menus.IsMainOpen(); })) << "she is still at her options";
  ann.Do([] { GM_menus.OpenLimbo(1, 0); });
  Play(2);
  // One Enter in the opened menu has to be enough to bring her into the game, with her old class
  // already chosen.
  ann.Do([] { program.session->AddStep("press Enter"); });
  Await(ann, "the game", [] { return !GM_menus.IsAnyOpen(); });
  EXPECT_NE(server.Do([] { return Read("server_log.txt"); }).find("  renamed: Ann is now Eve\n"), std::string::npos);
}

TEST_F(NetworkGame, AnAirStrikeKillsAndRankPointsOutlastTheVisit) {
  constexpr u32 red_radioman = 5;
  Serve("flag", "srv.respinvulner = 0\nsrv.rpg = 1");
  Join(ann);
  Enter(ann, 0);
  Join(ben);
  ben.Do([] { Ask(1, red_radioman); });
  Await(ann, "Ben", [b = ben.id] { return IsAlive(b); });
  server.Do([] {
    // A strike that falls after a second with two bombs and hardly any spread hits her for certain
    // where she stands, and keeps the test short.
    s_GM_MP_AirstrikeKind& kind = GM_MP_main.airstrike.kinds[1][0];
    kind.drop_time = 1;
    kind.spread = 1;
    kind.bombs = 2;
  });
  const c_Vector3 target = ann.Do([] { return Own()->character->pos; });
  ben.Do([target] { GM_MP_main.airstrike.Request(Own()->id, 1, 0, target); });
  Await(ann, "the warning", [b = ben.id] { return GM_MP_main.airstrike.FindRun(b) != nullptr; });
  Await(ben, "his point", [] { return Own()->score.rank_points == 1 && GM_MP_main.airstrike.runs.empty(); });
  // Reads the file with a table of its own, so that it sees what is on the disk and not what the
  // server has in memory.
  const auto stored = [] {
    c_GNT_RankDb ranks;
    ranks.Load(nullptr);
    i32 points = 0;
    for (const s_GNT_RankRecord& record : ranks.records) points += record.points;
    return FMT_Text("%d points in %d bytes", points, Read("cfg\\ranks.dat").size());
  };
  // Lets a minute of server time pass in one call, after which the points must be in the file
  // without any change of map.
  server.Do([] { GNT_main.server->DoTick(60); });
  EXPECT_EQ(server.Do(stored), "1 points in 322 bytes") << "it may crash before the map ends";

  ben.Do([] { GAM_LeaveGame(); });
  Await(ann, "Ben leaving", [b = ben.id] { return !GNT_players->FindPlayer(b); });
  Join(ben);
  // He is a new client, so both values can only come from what the server has kept of his first
  // visit.
  Await(
      ben, "his old point", [] { return Own()->score.rank_points == 1 && Own()->score.score == 1; }, 20);

  server.Do([b = ben.id] {
    GNT_main.server->FindSrvPlayer(b)->AddScore(1);
    GM_manager.MpSrv_NextMap(0);
  });
  // The points have grown from 1 to 2 but the file has not: his record was changed and no second
  // one added.
  EXPECT_EQ(server.Do(stored), "2 points in 322 bytes");

  Type(server, "srv.rpg 0");
  Play(1);
  server.Do([] {
    // With ranks off, neither the change of map nor the minute after it may write the file again
    // once it is deleted.
    GM_manager.MpSrv_NextMap(0);
    FS_Delete("cfg\\ranks.dat");
    GNT_main.server->DoTick(60);
  });
  EXPECT_FALSE(server.Do([] { return FS_FileExists("cfg\\ranks.dat"); })) << "without ranks the file is its owner's";
}

TEST_F(NetworkGame, AUserMapIsSentToWhoLacksIt) {
  Serve("dm");
  Join(ann);
  server.Do([] {
    TST_InstallUserMap(NewMap());
    GM_manager.MpSrv_RequestMapChange("hill", "dm");
  });
  // True as soon as a first piece has arrived. Waiting for it proves that the map came over the
  // network and was not found on the player's disk.
  const auto receives = [] { return GNT_uploads[0].receiving && GNT_uploads[0].receiving->offset; };
  Await(ann, "the map", receives);
  AwaitOwnPlayer(ann);
  Enter(ann, 0);
  EXPECT_EQ(ann.Do([] { return GM_MP_running.GetMap()->user_map_id; }), TST_USER_MAP_ID);
  EXPECT_TRUE(ann.Do([] {
    const s_GM_MP_Map& map = *GM_MP_running.GetMap();
    // Author and description have letters outside ASCII, which must arrive as the right UTF-16
    // characters.
    return map.author == u"Zo\xEB" && map.GetDescription() == std::u16string(u"H\xFCgel");
  }));

  Connect(ben);
  Await(ben, "the map", receives);
  ben.Do([] {
    GNT_uploads[0].OnCancelKey(1);
    GNT_uploads[0].OnCancelKey(2);
  });
  const auto is_back = [] { return GM_menus.IsMainOpen() && !GNT_main.client; };
  Await(ben, "the news that he lacks it", is_back);
  ben.Do([] {
    COM_RemoveDirectory(MP_DOWNLOADS_FOLDER);
    // A file stands where the folder should be, so the download can't be stored. It is deleted
    // further down before he joins for good.
    program.Put("maps/downloaded", "");  // as good as a folder that can't be written
  });
  Connect(ben);
  Await(ben, "the error", [] { return GNT_main.GetNetError() == GNT_ERR_NO_USER_MAP; });
  EXPECT_TRUE(ben.Do([] { return GNT_uploads[0].is_refused; })) << "he reads that the disk is to blame";
  Await(ben, "the main menu", is_back);
  ben.Do([] { FS_Delete("maps\\downloaded"); });
  Join(ben);
  Await(ben, "Ann", [a = ann.id] { return IsAlive(a); });

  // Its owner packs it anew while they play.
  server.Do([] { TST_InstallUserMap("new", "[flag]\nscript = ini\\mp\\modes\\flag\nlimitpl = 8, 8\n"); });
  Type(server, "mrot.restartmap");
  const auto mode = [] { return GM_MP_running.GetMode() ? GM_MP_running.GetMode()->name : ""; };
  const auto has_new_map = [] { return GM_MP_running.GetMap() && GM_MP_running.GetMap()->modes.size() == 2; };
  for (s_Player* machine : {&server, &ann, &ben}) {
    Await(*machine, "the new map", has_new_map);
    EXPECT_TRUE(machine->Do([=] { return mode() == "dm"; }));
  }
}

TEST_F(NetworkGame, AMapThatHasLostItsModeIsPlayedAsAnother) {
  const auto mode = [] { return GM_MP_running.GetMode() ? GM_MP_running.GetMode()->name : ""; };
  server.Do([] {
    // As a plain file the map knows flag alone. The package that is installed later takes its
    // place under the same name and offers dm.
    program.Put("ini/mp/maps/hill.ini",
                "[MpMap]\nsco = levels\\ford\\ford.sco\nname = hill\n"
                "[flag]\nscript = ini\\mp\\modes\\flag\nlimitpl = 8, 8\n");
  });
  Serve("flag", "srv.respinvulner = 0", "hill");
  ASSERT_EQ(server.Do(mode), "flag");
  server.Do([] {
    TST_InstallUserMap();  // packed, with another mode
    // The server's list still asks for flag on this map. It has to settle for a mode that exists,
    // say so, and tell the clients the same one, which Ann's machine confirms.
    GM_manager.MpSrv_NextMap(1);
  });
  EXPECT_EQ(server.Do([] { return GM_MP_running.GetMap()->user_map_id; }), TST_USER_MAP_ID);
  EXPECT_EQ(server.Do(mode), "dm");
  EXPECT_TRUE(server.Do([] { return HasPrinted("hill has no mode flag any more: it is played as dm"); }));
  Join(ann);
  EXPECT_EQ(ann.Do(mode), "dm");
}

TEST_F(NetworkGame, AUserMapBringsAModeWithSettingsAndALargeThing) {
  Serve("dm");
  server.Do([] {
    constexpr std::string_view SETTINGS = "[mode.crates]\nparam0 = int, 1, 9, 3\n";
    std::string model = "bes 1\nnode object heap\n";
    // Each line has 7 characters, so the balls alone make 28000 bytes of model.
    for (u32 ball = 0; ball < 4000; ball++) model += "ball 1\n";
    model += "end\n";
    std::vector<u8> script;
    // The script loads the model from the package and hangs it below a node of the level as
    // "heap", and in the other event it adds the mode's settings from the package too.
    SCR_CompileText("crate", R"(
      int OnEvent(s_GM_MP_ModeEvent *e) {
        if (e->code == 1) SC_Scene_InsertBES(SC_NOD_GetNoMessage_Entity("crate01"), "g\\heap.bes", 0, "heap");
        if (e->code == 13) SC_MP_ModeSettings_Add(e->w1, "ini\\mp\\modes\\crate.ini");
        return 1;
      }
    )",
                    &script);
    // Message boxes are collected instead of shown, so that the test doesn't stop at one and can
    // demand in the end that there was none.
    COM_SetMessageBox([](const char* text, bool) { return !(complaints += text).empty(); });
    TST_InstallUserMap("", "[crate]\nscript = ini\\mp\\modes\\crate\nlimitpl = 8, 0\n",
                       {{"ini\\mp\\modes\\crate.scr", script},
                        {"ini\\mp\\modes\\crate.ini", {SETTINGS.begin(), SETTINGS.end()}},
                        {"g\\heap.bes", {model.begin(), model.end()}}});
  });
  // The second change loads the same map and mode again, so the model and the script meet what the
  // first one has left behind.
  for (const char* when : {"at first", "where the same things were before"}) {
    Type(server, "mrot.changemap hill crate");
    Play(3);
    EXPECT_TRUE(server.Do([] { return SC_NOD_GetNoMessage_Entity("heap") != nullptr; })) << when;
  }
  EXPECT_TRUE(server.Do([] { return g_OPT_MpSettings.Get(1)->Find("mode.crates") != nullptr; }));
  EXPECT_EQ(server.Do([] { return complaints; }), "");
}

TEST_F(NetworkGame, WhatTheServerCantReadOfBansAndRanksIsPutAside) {
  static constexpr const char *BANS = "bans of tomorrow", *RANKS = "jtrpgdb\0\2 and ranks";
  server.Do([] {
    program.Put("cfg/banlist.dat", BANS);
    program.Put("cfg/ranks.dat", RANKS);
  });
  Serve("dm", "srv.rpg = 1");
  server.Do([] { GM_manager.MpSrv_NextMap(0); });  // which writes the ranks
  // Both old files must be found unchanged under their new names, although the change of map has
  // written new ranks by then.
  EXPECT_EQ(server.Do([] { return Read("cfg\\banlist.old.dat") + Read("cfg\\ranks.old.dat"); }),
            std::string(BANS) + RANKS);
  EXPECT_TRUE(server.Do([] { return HasPrinted("no rank points of this version; it is kept as cfg/ranks.old.dat"); }));

  server.Do([] { program.Put("cfg/full", ""); });  // below a file nothing can be written, as on a full disk
  Type(server, "srv.rpg.filename cfg/full/ranks.dat");
  Play(1);
  // A table that can't be written must lead to a message and not stop the change of map.
  server.Do([] { GM_manager.MpSrv_NextMap(0); });
  EXPECT_TRUE(server.Do([] { return HasPrinted("cfg/full/ranks.dat cannot be written"); }));
}

TEST_F(NetworkGame, RanksThatAreSwitchedOnOrNamedWhileItRunsGoOnFromTheirFile) {
  Serve("dm");
  server.Do([] {
    c_GNT_RankDb earlier;
    earlier.classes = "ini\\mp\\modes\\classes.ini";
    // One record is saved twice, with 7 points in one file and 9 in the other, so that the two
    // files can be told apart afterwards.
    earlier.Add({})->points = 7;
    earlier.Save("cfg\\ranks.dat");
    earlier.records[0].points = 9;
    earlier.Save("cfg\\summer.dat");
  });
  for (const char* command : {"srv.rpg 1", "srv.rpg.filename cfg/summer.dat"}) {
    Type(server, command);
    Play(1);
    // A change of map writes the table. If the server had not read the file first, the first
    // change would already replace it with an empty one, and the second would settle it.
    for (int map = 0; map < 2; map++) server.Do([] { GM_manager.MpSrv_NextMap(0); });
  }
  EXPECT_EQ(server.Do([] {
    c_GNT_RankDb winter, summer;
    winter.Load("cfg\\ranks.dat");
    summer.Load("cfg\\summer.dat");
    // Each file must have kept its own number: "9 9" or "7 7" would mean that the table of one was
    // written into the other.
    return winter.records.empty() || summer.records.empty()
               ? "lost"
               : FMT_Text("%d %d", winter.records[0].points, summer.records[0].points);
  }),
            "7 9");
}

TEST_F(NetworkGame, MapsLeaveRoomOnTheServersLine) {
  // The line may carry 8 KiB a second for both together, so 3 seconds give 24576 bytes. A piece of
  // 4 KiB too many or too few is allowed for each of the two. The limit for one player is set far
  // higher, and two maps of 50000 bytes can't be finished in that time, so the sum is what holds
  // them back.
  constexpr u32 all = 8 * 1024, frames = 3 * RATE, pieces = 4 * 1024;  // what each may have been sent at once
  Serve("dm", "srv.maprate = 100\nsrv.mapratesum = 8");
  Join(ann);
  Join(ben);
  server.Do([] {
    TST_InstallUserMap(NewMap());
    GM_manager.MpSrv_RequestMapChange("hill", "dm");
  });
  const auto received = [] { return GNT_uploads[0].receiving ? GNT_uploads[0].receiving->offset : 0; };
  for (s_Player* player : {&ann, &ben}) Await(*player, "the map", received);
  // What has arrived before the measured time is taken off, as the two did not start in the same
  // frame.
  const u32 before = ann.Do(received) + ben.Do(received);
  Play(frames);
  const u32 got = ann.Do(received) + ben.Do(received) - before;
  EXPECT_NEAR(got, all * frames / RATE, 2 * pieces);
}

TEST_F(NetworkGame, OnlyAdministratorsChangeSettingsAndNotAllOfThem) {
  Serve("dm", "srv.adminpassword = boss");
  Join(ann);
  // The three values are one that an administrator may change, one that he may not, and one that
  // belongs to the mode.
  const auto settings = [] {
    return FMT_Text("%d %d %d", OPT_GetInt("srv.friendlyfire"), OPT_GetInt("srv.remconport"),
                    g_OPT_MpSettings.Get(1)->Find("mode.pointlimit")->params[0].value.i);
  };
  Type(ann, "srv.friendlyfire 50");
  Await(ann, "the refusal", [] { return HasPrinted("for administrators only"); });
  EXPECT_EQ(server.Do(settings), "100 19901 30");

  Type(ann, "admin.start boss");
  Await(ann, "her rights", [] { return GNT_main.client->admin; });
  // Sent straight to the server, and ahead of the two allowed commands. When their new values are
  // there, this one has been dealt with too, and the port must still be 19901.
  ann.Do([] { GNT_main.client->SendConsoleCommand("srv.remconport 5", 1); });
  Type(ann, "srv.friendlyfire 20");
  Type(ann, "mode.pointlimit 7");
  Await(ann, "the new values", [settings] { return settings() == "20 19901 7"; });
  EXPECT_EQ(server.Do(settings), "20 19901 7");
}

TEST_F(NetworkGame, WithoutTeamsOnlyTheCallerSeesHisAirStrikeComing) {
  Serve("dm");
  for (s_Player* player : {&ann, &ben}) {
    Join(*player);
    Enter(*player, 0);
  }
  server.Do([a = ann.id] {
    // A long time until the bombs fall keeps the countdown on while both machines are looked at.
    GM_MP_main.airstrike.kinds[0][0].drop_time = 8;
    GM_MP_main.airstrike.Start(a, 0, 0, {40, 40, 0}, GNT_main.server->FindClientOfPlayer(a), 0);
  });
  const auto sees = [a = ann.id] {
    const s_GM_MP_AirstrikeRun* const run = GM_MP_main.airstrike.FindRun(a);
    return run && run->mark && GM_MP_main.airstrike.hud_icon;
  };
  Await(ann, "the countdown", sees);
  Play(5);
  // Ben's machine knows of the strike, which it needs for the bombs, but it shows neither the mark
  // nor the icon. Testing the first part keeps the second from passing just because nothing has
  // arrived yet.
  EXPECT_TRUE(ben.Do([a = ann.id] { return GM_MP_main.airstrike.FindRun(a) != nullptr; }));
  EXPECT_FALSE(ben.Do(sees));
}

TEST_F(NetworkGame, TheRadioCallsAnAirStrikeOnThePlaceThatIsPointedAt) {
  constexpr u32 red_radioman = 5;
  Serve("flag");
  Join(ben);
  ben.Do([] { Ask(1, red_radioman); });
  Await(ben, "his character", [b = ben.id] { return IsAlive(b); });
  Press(ben, CTL_WEAPON_SLOT + 3);
  const auto look = [&](float pitch) {
    ben.Do([pitch] { Own()->character->view.pitch = pitch; });
    Play(30);
  };
  // Presses and releases a button with a few frames after each, and returns the state of the radio
  // that follows from it.
  const auto press = [&](int button) {
    for (const int down : {1, 0}) {
      ben.Do([=] { INP_HostButton(button, down); });
      Play(3);
    }
    return ben.Do([] { return Own()->character->radio_call.state; });
  };
  look(-1.2f);
  EXPECT_EQ(press(0), RADIO_IDLE);  // at the sky
  look(0.2f);
  EXPECT_EQ(press(0), RADIO_MENU);
  EXPECT_TRUE(ben.Do([] { return program.session->Driver()->HasText("Air attack"); }));
  // The second button closes the menu without a call, and the radio can be used again at once.
  EXPECT_EQ(press(1), RADIO_IDLE);
  EXPECT_EQ(press(0), RADIO_MENU);
  const c_Vector3 marked = ben.Do([] { return Own()->character->radio_call.target; });
  // He looks elsewhere before he confirms. The strike must go to the place that was marked when
  // the menu opened and not to where he looks now.
  look(0.5f);
  EXPECT_EQ(press(0), RADIO_SPEAKING);
  for (const char* const line : {"We need support at the marked place.", "Understood. Keep your heads down."})
    Await(ben, line, [line] { return program.session->Driver()->HasText(line); });
  Await(server, "the call", [b = ben.id] { return GM_MP_main.airstrike.FindRun(b) != nullptr; });
  EXPECT_LT(server.Do([] { return GM_MP_main.airstrike.runs[0].target; }).Dist(marked), 0.1f);
  Play(5);
  // His strike is still under way, so the same button doesn't even open the menu.
  EXPECT_EQ(press(0), RADIO_IDLE);  // one at a time
}

TEST_F(NetworkGame, AFileThatIsSentReplacesTheOldOneOnlyWhenItIsWhole) {
  static constexpr const char *map = "maps\\hill.jt2m", *download = "maps\\downloaded\\hill.jt2m";
  Serve("dm");
  Join(ann);
  server.Do([] { Write(map, NewMap()); });
  ann.Do([] {
    Write(map, "her own");
    Write(download, "old");
  });
  // Takes Ann out of the running map, so that her machine is ready to receive files.
  server.Do([] { GNT_main.server->Send(GNT_main.server->Others(), SRV_RELEASEFORNEXTMAP); });
  Await(ann, "the next map", [] { return !GM_MP_running.GetMap(); });
  const auto send = [&](const char* target) {
    // Waits until the list is empty, so that each call starts a transfer by itself and the checks
    // below know which one they see.
    Await(server, "the last transfer's end", [] { return GNT_uploads[0].transfers.empty(); });
    server.Do([target, a = ann.id] {
      s_GNT_UploadRequest request;
      request.client = GNT_main.server->FindClientOfPlayer(a)->id;
      request.sources = {map};
      request.targets = {target};
      GNT_uploads[0].Add(request, nullptr);
    });
  };

  // A target outside the folder of maps must not be written at all: it has to read as "(none)"
  // below.
  send("ini\\weapons.jt2m");
  // The target is named as on the server, but her machine puts it into the folder for downloads.
  send(map);
  Await(ann, "a part", [] { return GNT_uploads[0].receiving && GNT_uploads[0].receiving->offset; });
  ann.Do([] {
    GNT_uploads[0].OnCancelKey(1);
    GNT_uploads[0].OnCancelKey(2);
  });
  Play(2);
  // Broken off half way, the transfer has left the old download as it was.
  EXPECT_EQ(ann.Do([] { return Read(download) + Read("ini\\weapons.jt2m"); }), "old(none)");

  send(map);
  // The part that came before the break is kept and continued. The whole text is compared
  // afterwards, so a wrong seam would show.
  Await(ann, "it to go on", [] { return GNT_uploads[0].receiving && GNT_uploads[0].receiving->resumed; });
  Await(ann, "the new file", [] { return !GNT_uploads[0].receiving && Read(download) == NewMap(); });
  send(map);  // needs no data, and ends all the same
  Await(
      server, "the end", [] { return GNT_uploads[0].transfers.empty(); }, 50);
  EXPECT_FALSE(ann.Do([] { return GNT_uploads[0].receiving != nullptr; }));
  // The map that she had herself under the same name is not touched by any of the transfers.
  EXPECT_EQ(ann.Do([] { return Read(map); }), "her own");
}

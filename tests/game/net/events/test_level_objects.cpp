// What a level's scripts and menus do reaches the other players.
#include "engine/files/block_fields.h"
#include "engine/physics/bodies.h"
#include "engine/render/saved_effects.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "engine/sound/sounds.h"
#include "game/ai/groups.h"
#include "game/characters/hud/hud.h"
#include "game/core/movie.h"
#include "game/core/script/globals.h"
#include "game/core/script/sc_records.h"
#include "game/level/inserted_objects.h"
#include "game/level/level.h"
#include "game/level/physics/glass.h"
#include "game/net/rules/map_info.h"
#include "game/net/rules/rules.h"
#include "game/scene/entity_list.h"
#include "game/script/functions/mission.h"
#include "game/script/functions/nodes.h"
#include "game/script/functions/physics.h"
#include "game/script/functions/players.h"
#include "game/script/functions/sounds.h"
#include "game/weapons/explosion.h"
#include "game/weapons/items.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/weapon_system.h"
#include "tests/game/net/network_game.h"

namespace {

// Lets something happen on one machine, such as a script's call, a shot or a restart, and waits
// until the server and the guests show the same. The small functions at the top look up nodes from
// the scene's root each time and read the state of the machine that calls them, so they are run
// through Do or Await. Where a guest changes something that is not hers to change, the tests
// expect the server's state to win. Some tests first replace scripts, which has to be done on each
// machine concerned before the game is served.
s_NOD* Drum() { return BES_GetNodEntity(ED_ent_list.root_nod, "drum"); }
s_NOD* Stage() { return Drum()->children[0]->dstr; }
c_Vector3 StagePlace() { return Stage()->pos->GetWorldMatrixPtr()->Row(3); }
s_NOD* OfHoist(const char* name) { return BES_GetNod(BES_GetNodEntity(ED_ent_list.root_nod, "hoist"), name); }

s_NOD* Pane() { return BES_GetNod(BES_GetNodEntity(ED_ent_list.root_nod, "window01"), "pane"); }

// -1: the pane is whole.
int CountHeldFragments() {
  const s_GAM_DSTR_Broken* const broken = GM_level.destructibles->FindBroken(Pane());
  if (!broken) return -1;
  // Entries can be null, and loose fragments no longer belong to the pane. So 0 means broken with
  // nothing left in the frame, at least 0 means broken, and above 0 means broken but partly
  // standing.
  return static_cast<int>(std::ranges::count_if(broken->fragments, [](const auto* f) { return f && !f->loose; }));
}

}  // namespace

TEST_F(NetworkGame, AStageFliesAndItsObjectComesBackForEverybody) {
  Serve("dm", "", "lakeside");
  Join(ann);
  const c_Vector3 stood = server.Do([] { return StagePlace(); });
  server.Do([] {
    GM_level.ObjScr_Message(Drum(), 0, 0, 0, nullptr);
    const c_Vector3 impulse(40, 0, 0), at = StagePlace();
    COM_Tesmor_ApplyExternalImpulse(Stage(), &impulse, &at);
  });
  Await(server, "rest", [] { return COM_Tesmor_IsSleeping(Stage()) != 0; });
  const c_Vector3 lies = server.Do([] { return StagePlace(); });
  // If the stage had hardly moved, Ann would have the right place without being told anything, and
  // the waiting below would prove nothing.
  ASSERT_GT(lies.DistXY(stood), 0.5f);
  Await(
      ann, "the lid's place", [lies] { return StagePlace().Dist(lies) < 0.01f; }, 50);
  // One tick of 10 takes the script past its waiting time at once, instead of playing all those
  // frames.
  server.Do([] { GM_level.ObjScr_Tick(Drum(), 10); });
  Await(
      ann, "the new drum", [stood] { return StagePlace().Dist(stood) < 0.01f; }, 50);
}

TEST_F(NetworkGame, AnObjectsScriptTalksToItselfOnTheOtherMachines) {
  Serve("dm", "", "lakeside");
  Join(ann);
  Enter(ann, 0);
  Put(ann, {-39, 42, 0}, 0);
  for (const float height : {0.3f, 4.0f}) {
    // Ann alone uses the lever, yet the server is looked at first and then she herself. The first
    // use drops the block to 0.3 and takes the rope's constraint out, the second brings it up to 4
    // and puts the constraint back.
    ann.Do([] { GM_level.UseSceneObject(OfHoist("lever"), Own()); });
    for (s_Player* machine : {&server, &ann}) {
      Await(
          *machine, "the block",
          [height] {
            return std::fabs(OfHoist("block")->pos->GetWorldMatrixPtr()->Row(3).z - height) < 0.05f &&
                   COM_Tesmor_IsConstraintInserted(OfHoist("rope")) == (height > 1);
          },
          100);
    }
  }
}

TEST_F(NetworkGame, AScriptsMarkedVariableIsTheServersOnEveryMachine) {
  Serve("dm");
  server.Do([] {
    // Marked and set before Ann is there, so she can only get the 5 by being told when she comes.
    // She marks the variable later than the server does, and it still has to arrive.
    SC_MP_Gvar_SetSynchro(7);
    SC_sgi(7, 5);
  });
  Join(ann);
  ann.Do([] { SC_MP_Gvar_SetSynchro(7); });
  Await(ann, "what was set before it came", [] { return SC_ggi(7) == 5; });
  // The same variable now holds a float where it held an integer, so the change of kind has to
  // come across as well.
  server.Do([] { SC_sgf(7, 0.5f); });
  Await(ann, "the change", [] { return SC_ggf(7) == 0.5f; });

  // All that there are, half of which the server's script marks later than hers.
  const auto mark = [](u32 first) {
    for (u32 id = first; id < SC_GLOBALS; id++) SC_MP_Gvar_SetSynchro(id);
  };
  server.Do([=] {
    // Each variable gets its number plus one, so that even the first differs from an untouched 0.
    for (u32 id = 0; id < SC_GLOBALS; id++) SC_sgi(id, static_cast<int>(id) + 1);
    mark(SC_GLOBALS / 2);
  });
  ann.Do([=] { mark(0); });
  Play(2 * RATE);
  // Marks the lower half for the first time, two seconds after Ann has marked it, and the upper
  // half once more, which must not spoil anything.
  server.Do([=] { mark(0); });
  Await(ann, "all of them", [] {
    // Counts from the start up to the first variable that is wrong, so all of them have to be
    // right in the same frame.
    u32 told = 0;
    while (told < SC_GLOBALS && SC_ggi(told) == static_cast<int>(told) + 1) told++;
    return told == SC_GLOBALS;
  });
}

// All machines empty theirs, and the server chooses the same once more.
TEST_F(NetworkGame, AfterARestartClientsHaveWhatTheModeChoosesAtOnce) {
  constexpr u32 BLOCK = 1;
  // The script sets both values to 0 on a restart and the server's next tick sets them to 5 again.
  // To a server that only compares with what it last sent, nothing would have changed, while the
  // guests have emptied theirs and need to be told anew.
  const auto put_mode = [] {
    program.Put("ini/mp/modes/dm.c", R"(
      #include "events.h"
      int g_chosen;
      int OnEvent(s_GM_MP_ModeEvent *e) {
        if (e->code == MODE_INIT) {
          SC_MP_Synch_Create(1, &g_chosen, sizeof(g_chosen));
          SC_MP_Gvar_SetSynchro(7);
        }
        if (e->code == MODE_SERVER_TICK) {
          SC_sgi(7, g_chosen = 5);
          SC_MP_Synch_SendChanges(1, 0);
        }
        if (e->code == MODE_RESTART_MAP || e->code == MODE_RESTART_ROUND) {
          SC_sgi(7, g_chosen = 0);
          e->w1 = 1;
        }
        return 1;
      })");
  };
  for (s_Player* machine : {&server, &ann, &ben}) machine->Do(put_mode);
  const auto has_both = [] {
    const s_GM_MP_SynchBlock* const block = GM_MP_main.FindSynch(BLOCK);
    // The block's memory is read as bytes; a small number such as 5 shows in the first one on a
    // little-endian machine.
    return block && *block->GetMemory() == 5 && SC_ggi(7) == 5;
  };
  Serve("dm");
  Join(ann);
  Await(ann, "what was chosen", has_both);
  for (const char* const restart : {"mrot.restartround", "mrot.restartmap"}) {
    // Ben only connects here and isn't waited for, so the first restart catches him while he
    // loads. In the second pass he has already started.
    if (!ben.started) Connect(ben);  // who still loads
    Type(server, restart);
    // Ten frames are all that the values get to come back.
    Play(10);
    EXPECT_TRUE(ann.Do(has_both)) << restart;
  }
  AwaitOwnPlayer(ben);
  Play(10);
  EXPECT_TRUE(ben.Do(has_both));
}

// They begin anew with each round, and their variables with them.
TEST_F(NetworkGame, VariablesOfObjectScriptsAreAlikeInEachRound) {
  // Has to be the number under which the script below creates its block.
  constexpr u32 BLOCK = 9;
  for (s_Player* machine : {&server, &ann})
    machine->Do([] {
      program.Put("levels/bunker/hoist.c", R"(
        #include "events.h"
        int g_told;
        int OnEvent(s_GAM_ObjScriptEvent *e) {
          if (e->code == OBJECT_INIT) SC_MP_Synch_Create(9, &g_told, sizeof(g_told));
          if (e->code == OBJECT_MESSAGE) {
            g_told = e->p1;
            SC_MP_Synch_SendChanges(9, 0);
          }
          return 1;
        })");
    });
  Serve("dm", "", "lakeside");
  Join(ann);
  // Two different values, with a restart after each: the 6 arrives only if the block belongs to
  // the new round's variable and not to that of the round before.
  for (const u32 told : {5, 6}) {
    server.Do(
        [told] { GM_level.ObjScr_Message(BES_GetNodEntity(ED_ent_list.root_nod, "hoist"), told, 0, 0, nullptr); });
    Await(ann, "what it says", [told] {
      // The block has to be there already, but its memory may still be missing, which counts as
      // not told yet.
      const u8* const memory = GM_MP_main.FindSynch(BLOCK)->GetMemory();
      return memory && *memory == told;
    });
    Type(server, "mrot.restartmap");
    Play(10);
  }
}

TEST_F(NetworkGame, WhatAScriptMovesInEveryFrameMovesOnClientsMeanwhile) {
  constexpr float STEP = 0.1f;
  const auto height = [] { return OfHoist("block")->pos->GetWorldMatrixPtr()->Row(3).z; };
  Serve("dm", "", "lakeside");
  Join(ann);
  Play(10);
  // Without mass and made static on both machines, the block moves only when the script moves it;
  // otherwise its own physics would blur what is measured.
  for (s_Player* machine : {&server, &ann})
    machine->Do([] {
      OfHoist("block")->phs->mass = 0;
      COM_Tesmor_MakeItStatic(OfHoist("block"));
    });
  const float hung = server.Do(height);
  for (u32 frame = 0; frame < 10; frame++) {
    server.Do([] {
      s_SC_TesmorObjState state;
      SC_Tesmor_GetState(OfHoist("block"), &state);
      state.pos.z -= STEP;
      SC_Tesmor_SetState(OfHoist("block"), &state);
    });
    Play(1);
  }
  // The block has gone down by 1.0 in ten frames, and Ann may lag 0.25 behind, two and a half
  // steps. If she only got the final place after the movement, she would be far outside that.
  EXPECT_NEAR(ann.Do(height), hung - 10 * STEP, 2.5f * STEP);
  Play(RATE);
  server.Do([] { SC_NOD_Restore(OfHoist("block")); });
  Play(RATE);
  EXPECT_NEAR(ann.Do(height), hung, 0.01f);
  // Hangs the block one unit above the lever, a different way of moving it. Only the agreement
  // with the server is checked, not the height itself.
  server.Do([] {
    const s_SC_Tesmor_Placement above{{0, 0, 1}, {1, 0, 0, 0}};
    SC_Tesmor_SetRelativePlacement2(OfHoist("lever"), OfHoist("block"), &above);
  });
  Play(RATE);
  EXPECT_NEAR(ann.Do(height), server.Do(height), 0.01f);
}

TEST_F(NetworkGame, CallsOfTheCommandMenuReachTheOwnSideOrAll) {
  constexpr u32 KEY_2 = 3, KEY_3 = 4;
  // Holds the key for two frames and then waits five, so that the press is noticed and the call
  // has time to travel.
  const auto choose = [this](u32 key) {
    ann.Do([key] { INP_HostKey(key, 1); });
    Play(2);
    ann.Do([key] { INP_HostKey(key, 0); });
    Play(5);
  };
  Serve("flag");
  Join(ann);
  Enter(ann, 0);
  Join(ben);
  Enter(ben, 1);
  Put(ben, {-33, 0, 0}, 0);
  Press(ann, CTL_COMMAND_MENU);
  choose(KEY_3);
  EXPECT_TRUE(ann.Do([] { return program.session->Driver()->HasText("Follow me"); }));
  // Ben is on the other side and mustn't get it. The line before shows that the call was made at
  // all, without which this one would mean little.
  EXPECT_FALSE(ben.Do([] { return program.session->Driver()->HasText("Follow me"); }));
  Play(60);
  Press(ann, CTL_COMMAND_MENU);
  Press(ann, CTL_QUICK_KEY);  // "More"
  choose(KEY_2);              // "No"
  EXPECT_TRUE(ben.Do([] { return program.session->Driver()->HasText("No"); }));
}

TEST_F(NetworkGame, WhoJoinsLateSeesThePaneThatABlastBroke) {
  Serve("dm");
  server.Do([] {
    s_GM_explosion blast;
    blast.center = {30, -13, 1.5f};
    blast.radius = 4;
    blast.impulse = 100;
    blast.budget = 10;
    GM_weapons.AddEffect(blast);
  });
  Play(3);
  Join(ben);
  Play(3);
  // Ben wasn't there for the blast. A count of 0 says that he has the pane as broken and empty; if
  // he hadn't been told, it would be -1.
  EXPECT_EQ(ben.Do([] { return CountHeldFragments(); }), 0);
}

TEST_F(NetworkGame, WhoJoinsLateSeesThePaneThatAShotBroke) {
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Put(ann, {30, -14, 0}, 0);
  Play(30);
  ann.Do([] { Trigger(1); });
  Play(1);
  ann.Do([] { Trigger(0); });
  Play(5);
  // Some glass has to be left standing, so that the comparison below is about which state Ben was
  // given and not just about broken or whole.
  ASSERT_GT(ann.Do([] { return CountHeldFragments(); }), 0);
  Join(ben);
  Play(3);
  EXPECT_EQ(ben.Do([] { return CountHeldFragments(); }), ann.Do([] { return CountHeldFragments(); }));
}

// Ben looks away from afar. What Ann breaks without the server is whole again.
TEST_F(NetworkGame, BrokenGlassIsTheSameForEverybody) {
  const auto count = [] { return CountHeldFragments(); };
  // Breaks the pane in the caller's own world only; the server never hears of a shot or a blow.
  const auto break_alone = [] { GM_level.pane_tree->BreakAlongSweep({{30, -12, 1.45f}, 0.5f}, 1, 1, {0, 1, 0}, 1); };
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Join(ben);
  Enter(ben, 0);
  Put(ann, {30, -14, 0}, 0);
  Put(ben, {-36, 0, 0}, -PI / 2);
  Play(30);
  ann.Do(break_alone);
  Play(3);
  EXPECT_GE(ann.Do(count), 0);
  // Three seconds are enough for the server's view to come back: the pane that Ann broke alone is
  // whole again, hence -1.
  Play(3 * RATE);
  EXPECT_EQ(ann.Do(count), -1);
  ann.Do([] { Trigger(1); });
  Play(1);
  ann.Do([] { Trigger(0); });
  Play(5);
  const int held = server.Do(count);
  ASSERT_GT(held, 0);
  EXPECT_EQ(ann.Do(count), held);
  EXPECT_EQ(ben.Do(count), held);
  ben.Do([] {
    s_GAM_DSTR_Event blow;
    const auto& all = GM_level.destructibles->FindBroken(Pane())->fragments;
    blow.kind = DSTR_HIT;
    // Takes the first fragment that still holds. There must be one, which is why held has to be
    // above 0 before this.
    blow.fragment = (*std::ranges::find_if(all, [](auto* f) { return f && !f->loose; }))->nod;
    GM_level.destructibles->AddEvent(blow);
  });
  Play(3);
  EXPECT_LT(ben.Do(count), held);
  Play(3 * RATE);
  // The fragment that Ben knocked out alone is back, while the damage from Ann's shot stays: a
  // broken pane is put right to the server's state, not simply made whole.
  EXPECT_EQ(ben.Do(count), held);
}

// The window stands in the open, as a glass door would.
TEST_F(NetworkGame, APaneThatAGuestWalksThroughIsBrokenForEverybody) {
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Join(ben);
  for (s_Player* machine : {&server, &ann, &ben}) {
    machine->Do([] {
      s_Tesmor_obj_state state;
      COM_Tesmor_GetState(Pane(), &state);
      state.pos = {-34, 2, 0.9f};
      COM_Tesmor_SetState(Pane(), &state, 1);
      // Has to come after the move, so that the destructible objects are set up with the pane at
      // its new place. All three machines do it alike, or they would disagree about where the
      // glass is.
      GM_level.InitDestructibles();
    });
  }
  Put(ann, {-34, 0, 0}, 0);
  ann.Do([] { Walk(1); });
  Play(3 * RATE);
  ann.Do([] { Walk(0); });
  Play(3 * RATE);
  for (s_Player* machine : {&server, &ann, &ben}) EXPECT_GE(machine->Do([] { return CountHeldFragments(); }), 0);
}

// There are more objects than one message can tell him of.
TEST_F(NetworkGame, WhoJoinsLateHearsOfEveryObject) {
  constexpr u32 ITEMS = 1200;
  const auto count = [] { return GNT_tesmor.objects.size(); };
  Serve("dm");
  const size_t before = server.Do(count);
  server.Do([] {
    // The items lie in a grid of 40 by 30: number 0 at -20, -20, number 41 at -19, -19, the last
    // one at 19, 9.
    for (u32 i = 0; i < ITEMS; i++)
      GM_items.Create({.flags = ITEM_C_SLEEPS, .type = 2, .pos = {float(i % 40) - 20, float(i / 40) - 20, 3}}, 1);
  });
  Join(ann);
  // Makes sure that each item really became one more object to tell of, before Ann's number is
  // compared with it.
  EXPECT_EQ(server.Do(count), before + ITEMS);
  EXPECT_EQ(ann.Do(count), before + ITEMS);
  EXPECT_EQ(ann.Do([] { return GM_items.Count(); }), server.Do([] { return GM_items.Count(); }));
}

// The map may have been a mission: its level's script runs on every machine.
TEST_F(NetworkGame, ScriptsOfMissionsLeavePeopleAlone) {
  constexpr u32 SOLDIERS = 5;  // their group
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Join(ben);
  Enter(ben, 0);
  Put(ann, {-30, 0, 0}, PI / 2);
  Put(ben, {-30, 4, 0}, PI / 2);
  const u32 a = ann.id, b = ben.id;
  server.Do([] { Write("ini\\players\\visitor.ini", "[Model]\nFolder = cup_sol01\n"); });  // the guests lack it
  const auto make = [] {
    u32 made = 0;
    const s_SC_P_RespawnPos start{{-30, 8, 0}};
    s_SC_P_Create who{};
    who.definition = "visitor";
    who.start = &start;
    who.group = SOLDIERS;
    // Each kind that could be made sets its own bit: kind 1 gives 2, kind 2 gives 4 and kind 3
    // gives 8. The server's 4 + 8 below therefore means that kind 1 was refused and the others
    // made; the guests make none.
    for (who.kind = 1; who.kind <= 3; who.kind++, who.member++) made += SC_P_Create(&who) << who.kind;
    return made;
  };
  const auto count_all = [] { return GNT_players->players.size(); };
  for (s_Player* machine : {&server, &ann, &ben}) {
    EXPECT_EQ(machine->Do(make), machine == &server ? 4 + 8 : 0);
    machine->Do([] {
      const s_SC_MissionSave save{1, 0, 0};
      SC_MissionSave(&save);
    });
  }
  const size_t all = server.Do(count_all);
  for (s_Player* player : {&ann, &ben}) Await(*player, "the soldiers", [=] { return count_all() == all; });
  Play(2 * RATE);
  // Two players and two soldiers make 4. The first respawn finds the soldier already in play and
  // mustn't add anybody, then he is taken out, which leaves 3, and brought back.
  for (const u32 in_play : {4, 3, 4}) {
    server.Do([=] {
      const s_SC_P_RespawnPos start{{-30, 8, 0}};
      c_GNT_player* const soldier = GNT_players->FindPlayerBySideGroup(0, SOLDIERS, 1);
      in_play == 4 ? SC_P_Respawn(soldier, &start) : SC_P_Derespawn(soldier);
    });
    Play(5);
    for (s_Player* each : {&server, &ann, &ben})
      EXPECT_EQ(each->Do([] { return GNT_players->CountPlayers().in_play; }), in_play);
  }
  // The server comes last because its call really removes the two soldiers. Before that, the same
  // calls on a guest's machine have to change nothing anywhere.
  for (s_Player* machine : {&ann, &ben, &server}) {
    machine->Do([=] {
      // Goes through a copy, since releasing a player can take him out of the list that is being
      // walked through.
      for (c_GNT_player* const p : std::vector(GNT_players->players)) {
        SC_P_Derespawn(p);
        SC_P_Release(p);
      }
    });
    Play(RATE);
    for (s_Player* each : {&server, &ann, &ben}) {
      EXPECT_TRUE(each->Do([=] { return IsAlive(a) && IsAlive(b); }));
      EXPECT_EQ(each->Do(count_all), machine == &server ? all - 2 : all);
    }
  }
}

TEST_F(NetworkGame, AFilmStopsNobodyElse) {
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Join(ben);
  Enter(ben, 0);
  Put(ann, {-30, 0, 0}, PI / 2);
  Put(ben, {-30, 4, 0}, PI / 2);
  // Ben gets no film, so he can walk while the server and Ann are both showing theirs.
  for (s_Player* machine : {&server, &ann}) machine->Do([] { SC_PlayBinkMovie("fmv/jt2_credits_kestrion.bik"); });
  static constexpr u32 SHORT = 507;
  const auto has_sound = [] { return std::ranges::count(PLT_SND_Playing(), SHORT, &s_PLT_Sound::sound) != 0; };
  ann.Do([] { SC_SND_PlaySound2D(SHORT); });
  EXPECT_TRUE(ann.Do(has_sound));
  for (s_Player* player : {&ann, &ben}) player->Do([] { Walk(1); });
  // They start at x = -30 and look along +x, so this means that the player has walked more than 4
  // m.
  const auto has_gone = [](u32 id) { return [id] { return Character(id)->pos.x > -26; }; };
  // Ann's machine has to go on following the game behind the film, and so does the server's,
  // though it shows one itself.
  for (s_Player* machine : {&server, &ann}) Await(*machine, "Ben walking", has_gone(ben.id), 100);
  EXPECT_TRUE(ann.Do([] { return GM_movie.IsPlaying(); }));
  EXPECT_FALSE(ann.Do(has_sound)) << "it would be heard after the film";
  for (s_Player* machine : {&server, &ann})
    EXPECT_FALSE(machine->Do(has_gone(ann.id))) << "she doesn't see where she goes";
  // The key is let go before the film ends, so that her walk afterwards comes from a new press and
  // not from the old one.
  ann.Do([] { Walk(0); });
  for (const int down : {1, 0}) {
    ann.Do([down] { INP_HostKey(KEY_ESCAPE, down); });
    Play(1);
  }
  // The same key press that ends the film must not also open the menu.
  EXPECT_FALSE(ann.Do([] { return GM_movie.IsPlaying() || GM_menus.IsLimboOpen(); }));
  ann.Do([] { Walk(1); });
  for (s_Player* machine : {&server, &ann, &ben}) Await(*machine, "Ann walking", has_gone(ann.id), 100);
}

// Who makes them ends with the round, but for the mode's script: it goes on with what it has made, and objects have
// the scripts that it has given them.
TEST_F(NetworkGame, EachRoundHasTheSoldiersOfItsSceneOnceForEverybody) {
  const auto put = [] {
    program.Put("ini/mp/maps/range.ini",
                "[MpMap]\nsco = levels\\range\\range.sco\nname = range\n[hunt]\nscript = ini\\mp\\modes\\hunt\n"
                "limitpl = 8, 0\n");
    // The icons tell the order of events: 4 as a round is left, 3 at the restart of a round, 5 in
    // the first server tick after that. Once a local message has set g_over, the script answers 0
    // in w1 and returns before it inserts anything for a round.
    program.Put("ini/mp/modes/hunt.c", R"(
      #include "events.h"
      int g_over, g_begun;
      void Tell(int icon) { SC_MP_MsgToCln(0xFFFF, &icon, sizeof(icon)); }
      int OnEvent(s_GM_MP_ModeEvent *e) {
        c_Vector3 place;
        if (e->code == MODE_LEFT) Tell(4);
        if (e->code == MODE_RESTART_ROUND) {
          Tell(3);
          g_begun = 1;
        }
        if (e->code == MODE_SERVER_TICK && g_begun) {
          Tell(5);
          g_begun = 0;
        }
        if (e->code == MODE_LOCAL_MESSAGE) g_over = 1;
        if (e->code == MODE_MESSAGE) SC_HUD_InfoIcon_Add(*(int *)e->w3, 0, 0);
        if (e->code == MODE_INIT) {
          SC_CreatePtcVec_Ext(5, &place, 9999, 1, 1, 1);
          SC_PlScr_Add("scripts\\visitor");
          SC_SetObjectScript(SC_NOD_GetNoMessage_Entity("ground"), "g\\objects\\crate");
          SC_MP_ActivateScenePlayersScripts();
        }
        e->w1 = !g_over;
        if (g_over) return 1;
        if (e->code == MODE_INIT || e->code == MODE_RESTART_MAP || e->code == MODE_RESTART_ROUND) {
          SC_Scene_InsertBES(SC_NOD_GetNoMessage_Entity("ground"), "g\\items\\mgun.bes", 0, "gift");
          SC_Radar_ItemAdd(&place, 7, -1, 0);
        }
        return 1;
      })");
    // Each call makes one soldier and also adds one danger to group 0 of side 1. That is why five
    // soldiers go with five perils further down.
    const std::string make = R"(
      #include "soldiers.h"
      void Make(unsigned long script) {
        s_SC_P_RespawnPos place;
        s_SC_P_Create who;
        c_Vector3 danger;
        s_SC_AI_Peril peril;
        place.pos.x = frnd(9);
        who.script = script;
        who.kind = 2;
        who.side = 1;
        who.member = 256;
        who.definition = "arv";
        who.start = &place;
        SC_P_Create(&who);
        danger.x = 99;
        peril.point = &danger;
        peril.radius = 1;
        SC_AI_Peril_Add(1, 0, &peril);
      })";
    const std::string person = "int OnEvent(s_GAM_PlScriptEvent *e) { if (e->code == 1) Make(e->script); return 1; }";
    program.Put("levels/range/data/range/scripts/trainee.c", make + person);
    program.Put("scripts/visitor.c", make + person);
    // Makes one of nearly everything that a script can leave behind, so that whatever isn't
    // cleared at a restart shows up as a higher number in look or count_effects.
    program.Put("g/objects/crate.c", make + R"(
      int OnEvent(s_GAM_ObjScriptEvent *e) {
        s_SC_Emitor_Create place;
        s_SC_FlareInfo glare;
        s_SC_light lamp;
        s_SC_MP_Map_Item sign;
        s_SC_MP_Map_Objective goal;
        s_SC_ItemCreate thing;
        if (e->code != 1) return 1;
        Make(0);
        thing.type = 1;
        SC_Item_Create(&thing);
        SC_MWP_PlaceIngame("tripod.bes", &thing.pos, 0, 0, 37);
        SC_Flare_Create(&glare);
        lamp.range = 9999;
        SC_CreateLight(&lamp);
        SC_CreatePtc_Ext(5, e->nod, 9999, 1, 1, 1);
        SC_MP_Map_AddItem(&sign);
        SC_MP_Map_AddObjective(&goal);
        SC_Scene_InsertBES(e->nod, "g\\items\\mgun.bes", 0, "own");
        SC_SND_PlaySound2D(1);
        SC_SND_Ambient_Play(1);
        SC_SND_PlaySound3Demitor(1, SC_Emitor_Create(&place));
        SC_Music_Play("ini/sp/dangermusic.ini", e->nod);
        return 1;
      })");
  };
  // Puts all counts into one text, so that a failure shows at once which of them is off. Soldiers
  // are the players who aren't human.
  constexpr auto look = [] {
    const auto soldiers = std::ranges::count(GNT_players->players, false, &c_GNT_player::IsHuman);
    const auto loops = std::ranges::count(PLT_SND_Playing(), 1u, &s_PLT_Sound::sound);
    const auto songs = std::ranges::count(PLT_SND_Playing(), u32{PLT_MUSIC}, &s_PLT_Sound::type);
    return FMT_Text("%d soldiers, %d guns, %d things, %d items, %d loops, %d songs, %d signs, %d goals, radar %d",
                    soldiers, GM_mwps.Count(), GAM_inserted_objects.All().size(), GM_items.Count(), loops, songs,
                    GM_MP_map_info.items.size(), GM_MP_map_info.objectives.size(), GM_hud.radar.items.size());
  };
  constexpr u32 GOAL = 9, ENDED_GOAL = 8;
  // Adds the goal on the calling machine and returns the status that it has right then, which
  // shows whether the machine already knew of one for this number.
  constexpr auto add_goal = [](u32 id) {
    return [id] {
      const s_SC_MP_Map_Objective goal{.id = id};
      GM_MP_map_info.AddObjective(&goal);
      return GM_MP_map_info.objectives.back().status;
    };
  };
  constexpr auto number = [] { return BES_GetNodEntity(ED_ent_list.root_nod, "gift")->entity; };
  constexpr auto count_effects = [] {  // the bytes that a saved game would need for them
    s_ByteWriter all;
    COM_FLRs_Save(s_SAV_Writer{all});
    COM_ExLights_Save(s_SAV_Writer{all});
    COM_PtcExt_Save(s_SAV_Writer{all});
    return all.bytes.size();
  };
  for (s_Player* machine : {&server, &ann, &ben}) machine->Do(put);
  Serve("hunt", "", "range");
  Join(ann);
  EXPECT_FALSE(server.Do([] { return GNT_main.server->GetDeeds(*GNT_main.server->clients.back()).presence.told; }))
      << "players read that the server's own name has joined the game";
  for (s_Player* machine : {&server, &ann}) machine->Do(add_goal(GOAL));
  server.Do([] { GM_MP_map_info.SetObjectiveStatus(GOAL, 1); });
  // Only the server has this goal, and it takes it out again after setting its status. So Ann has
  // heard of a status for a goal that she lacks. pop_back hits the right one because it was added
  // last.
  server.Do(add_goal(ENDED_GOAL));
  server.Do([] {
    GM_MP_map_info.SetObjectiveStatus(ENDED_GOAL, 1);
    GM_MP_map_info.objectives.pop_back();
  });
  // Measured once before any restart; both machines are held to it after each one, so effects may
  // neither pile up nor get lost.
  const size_t effects = server.Do(count_effects);
  // The empty command restarts nothing: the first pass checks the round as it began. A round is
  // restarted both before and after the map is.
  for (const char* const restart : {"", "mrot.restartround", "mrot.restartmap", "mrot.restartround"}) {
    Type(server, restart);
    if (restart == std::string("mrot.restartmap")) Connect(ben);  // and loads meanwhile
    Play(RATE);
    EXPECT_EQ(server.Do(look), "5 soldiers, 3 guns, 5 things, 4 items, 6 loops, 2 songs, 2 signs, 3 goals, radar 1")
        << restart;
    EXPECT_EQ(ann.Do(look), "5 soldiers, 3 guns, 5 things, 4 items, 6 loops, 2 songs, 2 signs, 3 goals, radar 1")
        << restart;
    EXPECT_EQ(server.Do(count_effects), effects) << restart;
    EXPECT_EQ(ann.Do(count_effects), effects) << restart;
    EXPECT_EQ(ann.Do(number), server.Do(number)) << "what one tells its script on the other gets lost";
    EXPECT_EQ(server.Do([] { return GM_level.GetAIGroup(1, 0)->perils.size(); }), 5u) << restart;
  }
  constexpr auto told = [] {
    std::string icons;
    for (const auto& icon : GM_hud.info_icons) icons += FMT_Text("%d ", icon.id);
    return icons;
  };
  for (s_Player* machine : {&server, &ann})
    EXPECT_EQ(machine->Do(told), "3 5 ") << "as the round began and in its first tick, not as the last one ended";
  // Sets g_over on the server alone, so that its script turns the next round down. The item on its
  // radar then has to stay, as nothing is emptied for a round that doesn't come.
  server.Do([] { SC_MP_ModeScriptLocalMsg(0, 0, 0, 0); });
  Type(server, "mrot.restartround");
  Play(1);
  EXPECT_EQ(server.Do([] { return GM_hud.radar.items.size(); }), 1u) << "no round follows";
  AwaitOwnPlayer(ben);
  Play(RATE);
  // Has to come before look: the three goals expected there include this one, which Ben gets only
  // by adding it. Its status 1 was set long before he connected.
  EXPECT_EQ(ben.Do(add_goal(GOAL)), 1u) << "a level's script adds it once it shows";
  EXPECT_EQ(ben.Do(look), "5 soldiers, 3 guns, 5 things, 4 items, 6 loops, 2 songs, 2 signs, 3 goals, radar 1");
  EXPECT_EQ(ann.Do(add_goal(ENDED_GOAL)), 0u) << "it was reached in an earlier round";
}

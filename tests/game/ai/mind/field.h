// A running level with two hostile sides of soldiers, which the human has nothing to do with.
#pragma once

#include "game/ai/agent.h"
#include "game/ai/groups.h"
#include "game/characters/player.h"
#include "game/level/level.h"
#include "game/level/save_format.h"
#include "game/players/objects.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/script/functions/players.h"
#include "tests/drive/played_game.h"

// A level has to be opened before soldiers can be made: creating one lets the game run on until he
// is in play.
class c_Field : public c_PlayedGame {
 protected:
  enum : u32 { RED = 1, BLUE = 2 };
  enum : u32 { PISTOL = 2, RIFLE = 22, GRENADE = 59, MEDKIT = 60 };
  // Headings are in radians, with north along +y and east along +x.
  static constexpr float NORTH = 0, EAST = PI / 2, SOUTH = PI, WEST = -PI / 2;

  // A failed ASSERT leaves only this function, not the test that called it. In SetSideAlly, 1
  // makes two sides hostile and 0 keeps them at peace.
  void Open(const char* level) {
    ASSERT_TRUE(StartLevel(level));
    GM_level.SetSideAlly(0, RED, 0);
    GM_level.SetSideAlly(RED, BLUE, 1);
  }

  c_GM_player* Soldier(u32 side, c_Vector3 at, float heading, u32 props = 0) {
    const u32 weapons[] = {PISTOL, RIFLE, GRENADE, MEDKIT};
    const s_SC_P_AmmoRedefine ammo[] = {{1, 24}, {2, 300}, {4, 2}, {22, 3}};
    // The request holds only pointers to this start and to the arrays above, so they must live
    // until SC_P_Create returns.
    const s_SC_P_RespawnPos start{at, heading};
    s_SC_P_Create who{};
    who.kind = static_cast<u32>(e_GM_pl_control::local_ai);
    who.flags = GNT_INFO_OBSTACLE;
    who.side = side;
    who.member = GNT_MEMBER_ANY;
    who.definition = "default_AIUS";
    who.start = &start;
    who.weapon_count = std::size(weapons);
    who.weapons = weapons;
    who.selected_weapon = RIFLE;
    who.ammo_count = std::size(ammo);
    who.ammo = ammo;
    EXPECT_TRUE(SC_P_Create(&who));
    // The newest player is at the front, so he has to be picked before anyone else is created.
    const c_GNT_player* const made = GNT_players->players.front();
    EXPECT_TRUE(Until([&] { return made->IsInPlay(); }));
    // The flags replace whatever he was created with, so passing 0 clears them all. They apply
    // only from here on, after he is already in play.
    made->character->ai->props.flags = props;
    return made->character;
  }
  // Stands where he is put and does nothing.
  c_GM_player* Dummy(u32 side, c_Vector3 at) {
    c_GM_player* const dummy = Soldier(side, at, NORTH, AI_PROP_NO_SIGHT | AI_PROP_DEAF | AI_PROP_NO_FIRE);
    dummy->ai->SetScriptMode(true);
    return dummy;
  }

  static bool Knows(const c_GM_player* who, const c_GM_player* whom) { return who->ai->situation.FindEntry(whom); }
  static bool IsHurt(const c_GM_player* who) { return who->health.Now() < who->health.Full(); }
  static bool IsDead(const c_GM_player* who) { return who->GetPhase() == e_GM_pl_phase::dead; }
  static void Send(c_GM_player* who, c_Vector3 to, float radius = 1) {
    // The id must not be 0, because tests wait for main_task.id to become 0 as the sign that the
    // task is over.
    const s_SC_P_Ai_MainTask task{.id = 7, .pos = to, .radius = radius, .percent = 100};
    who->ai->main_task.SetMainTask(&task);
  }
  // Group 0 of the side has to exist already, as the pointer is followed without a check.
  static c_GM_AiGroup& Group(u32 side) { return *GM_level.GetAIGroup(side, 0); }
};

// A hut from (-3, -6.5) to (3, -1.5), with a corner to peek around at its south-west and cover along its north wall.
class Field : public c_Field {
 protected:
  void SetUp() override { Open("levels\\field\\field.sco"); }
};

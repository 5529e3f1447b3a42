// The local player on the course: data/levels/course/ground.bes says what stands where.
#pragma once

#include "game/characters/player.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/script/functions/players.h"
#include "tests/drive/played_game.h"

// Enter comes first and its result must be checked, for Me() dereferences the local character
// without asking whether there is one. Put brings him back to a known state between the steps of a
// test, and Add places others beside him.
class c_Course : public c_PlayedGame {
 protected:
  static constexpr const char* COURSE = "levels\\course\\course.sco";
  enum : u32 { KNIFE = 41, PISTOL = 2, RIFLE = 22, MACHINE_GUN = 37 };

  bool Enter() {
    if (!StartLevel(COURSE) || !Until([] { return GNT_players->local_character != nullptr; })) return false;
    Put({0, 0, 0});
    return true;
  }
  static c_GM_player& Me() { return *GNT_players->local_character; }
  static i32 Shown() { return Me().anims.GetCurrentAnimId(); }

  // Standing there, rested and at ease; heading 0 looks north.
  void Put(const c_Vector3& at, float heading = 0) {
    const u32 stance = PL_STAND;
    Me().stance.wanted = PL_STAND;
    Me().view.pitch = 0;
    Me().stamina.Refill();
    Me().SetPos_FromScript(&at, &stance, &heading, 0);
    // The game runs on for a moment, so that the test goes on with him already in his new place
    // and stance.
    Seconds(0.6f);
  }
  void Hold(const std::string& key, float seconds) {
    Do("key " + key + " " + std::to_string(seconds));
    Seconds(seconds);
  }

  // Another character, with a pistol; null when it could not be made.
  c_GM_player* Add(const c_Vector3& at, u32 side = 0, const char* definition = "sol", const char* head = "",
                   e_GM_pl_control control = e_GM_pl_control::local_ai) {
    s_SC_P_RespawnPos start{};
    start.pos = at;
    u32 weapon = PISTOL;
    s_SC_P_Create who{};
    who.kind = static_cast<u32>(control);
    who.flags = GNT_INFO_OBSTACLE;
    who.side = side;
    // The number is new for each call, so the search below finds this very character among all. If
    // his creation failed nobody bears it, and the result stays null.
    who.member = ++members;
    who.name = "other";
    who.definition = definition;
    who.head = head;
    // The structure only points to start and weapon, so both must live until SC_P_Create has
    // returned.
    who.start = &start;
    who.weapon_count = 1;
    who.weapons = &weapon;
    SC_P_Create(&who);
    Frames(5);
    c_GM_player* made = nullptr;
    GNT_players->ForEachGMPlayer([&](c_GM_player* p) { made = p->GetMember() == members ? p : made; });
    return made;
  }

  u32 members = 0;
};

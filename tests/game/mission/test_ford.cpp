// The sample mission, from its start to its end.
#include "engine/core/log.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/characters/damage/hit.h"
#include "game/characters/player.h"
#include "game/frame/manager.h"
#include "game/level/physics/doors.h"
#include "game/players/objects.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/scene/entity_list.h"
#include "game/weapons/items.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/moving_parts.h"
#include "tests/drive/played_game.h"

namespace {

class Ford : public c_PlayedGame {
 protected:
  // Replaces the level's script by the one that plays by itself.
  bool StartAutomatic() {
    const std::string scripts = "/levels/camp/data/camp/scripts/";
    const std::string game = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../run";
    std::filesystem::create_directories(written + scripts);
    std::filesystem::copy_file(game + scripts + "autotest.scr", written + scripts + "level.scr");
    return StartCamp();
  }
  bool StartCamp() {
    log_read = Log().size();
    return Start({"--level", "levels\\camp\\camp.sco", "--rate", "20"});
  }

  static std::string Log() { return LOG_F_GetLogText(0) ? LOG_F_GetLogText(0) : ""; }
  // Answers the phases that were entered since the last call.
  std::vector<int> TakePhases() {
    const std::string log = Log(), mark = " : phase ";
    std::vector<int> phases;
    for (size_t at = log.find(mark, log_read); at != log.npos; at = log.find(mark, at + 1))
      phases.push_back(atoi(&log[at + mark.size()]));
    log_read = log.size();
    return phases;
  }
  bool Ends(e_GM_EndType how) {
    return Until([] { return GM_manager.end_type != GM_END_NONE; }, 40) && GM_manager.end_type == how;
  }

  size_t log_read = 0;
};

TEST_F(Ford, PlaysItselfThroughAllPhasesAndAgainFromEachOfItsSaves) {
  ASSERT_TRUE(StartAutomatic());
  EXPECT_TRUE(Ends(GM_END_COMPLETED));
  ASSERT_EQ(TakePhases(), (std::vector{1, 2, 3, 4, 5, 6, 7, 8, 9, 10}));
  const s_NOD* const flag = BES_GetNod(BES_GetNodEntity(ED_ent_list.root_nod, "mast01"), "cloth");
  EXPECT_NEAR(flag->pos->GetWorldMatrixPtr()->Row(3).z, 5.5f, 0.01f) << "the last scene has hoisted it";

  const std::pair<u32, std::vector<int>> saves[] = {{1, {6, 7, 8, 9, 10}}, {2, {9, 10}}};
  for (const auto& [number, rest] : saves) {
    const std::string file = GM_manager.GetMissionSavePath(number);
    ASSERT_EQ(Stop(), EXIT_GOOD);
    ASSERT_TRUE(Start({"--load", file, "--rate", "20"})) << file;
    log_read = Log().size();
    EXPECT_TRUE(Ends(GM_END_COMPLETED)) << file;
    EXPECT_EQ(TakePhases(), rest) << file;
  }
}

TEST_F(Ford, BeginsWithARifleOnTheGroundAndIsLostWithThePlayer) {
  ASSERT_TRUE(StartCamp());
  for (const char* slip : {" stands in line ", ", which is missing"}) EXPECT_EQ(Log().find(slip), std::string::npos);
  ASSERT_TRUE(Until([] { return GM_CharacterInPlay(GM_LocalPlayer()); }));
  constexpr u32 RIFLE_ITEM = 1;
  s_GM_item* rifle = nullptr;
  EXPECT_EQ(GM_items.FindInSphere({{-65, -10, 0}, 1}, &RIFLE_ITEM, 1, &rifle, 1), 1u);
  EXPECT_EQ(GNT_players->FindPlayerByName("player"), GM_LocalPlayer());  // by his place, not by the name he shows
  c_GNT_Door* const door = GNT_doors.FindDoor(BES_GetNod(BES_GetNodEntity(ED_ent_list.root_nod, "door01"), "door"));
  ASSERT_NE(door, nullptr);
  EXPECT_EQ(door->state, DOOR_LOCKED);

  // Who serves a gun leaves it when he is shot at from where it can't point.
  c_GM_player* const gunner = GNT_players->FindPlayerByName("guard04")->character;
  c_GM_mwp* const gun = GM_mwps.FindByNod(BES_GetNodEntity(ED_ent_list.root_nod, "gun01"));
  const c_Vector3 gun_at = GM_PartPos(BES_GetNodEntity(ED_ent_list.root_nod, "gun01"));
  c_Vector3 ahead = gun->GetAimDir();
  ahead.z = 0;
  for (const float distance : {15.f, -15.f}) {
    gunner->link.LinkMwp(gun, false);
    const c_Vector3 place = gun_at + ahead * distance;
    GM_LocalCharacter()->SetPos_FromScript(&place, nullptr, nullptr, false);
    Frames(2);
    const s_GM_pl_hit hit{.attacker = GM_LocalCharacter(), .damage = 1};
    gunner->ApplyDamage(&hit, PL_DAMAGE_WEAPON);
    Frames(6);
    EXPECT_EQ(gunner->link.type == PL_LINK_GUN, distance > 0);
  }
  GM_LocalCharacter()->Kill(nullptr, 0, 1000);
  EXPECT_TRUE(Ends(GM_END_FAILED));
}

}  // namespace

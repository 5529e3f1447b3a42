/*
 * Plays short cutscenes from files written on the spot and watches the camera, the actors and the
 * player's controls. While a film runs the player is held, and afterwards he must get back his
 * freedom, his weapon and a save that was waiting. Most of the checks concern what else changes
 * meanwhile: a kill, a script that gives weapons, another film. Damaged films must leave him free
 * at once.
 */
#include "engine/files/paths.h"
#include "engine/skeleton/quaternion.h"
#include "game/ai/agent.h"
#include "game/characters/anim/cutscene.h"
#include "game/core/play_rules.h"
#include "game/frame/manager.h"
#include "game/frame/quick_save.h"
#include "game/gui/texts.h"
#include "game/level/level.h"
#include "game/level/script_camera.h"
#include "game/script/functions/player_weapons.h"
#include "game/weapons/weapon.h"
#include "tests/game/characters/anim/key_frame_files.h"
#include "tests/game/characters/course.h"

namespace {

constexpr u32 CHUNK_SETTINGS = 3;

class Cutscene : public c_Course {
 protected:
  // Each call writes over the same two files before the film is started. A film of 960 ticks, with
  // 160 to a frame and 30 frames a second, lasts 0.2 s, which is why a few frames matter in the
  // tests below.
  void Play(const std::string& movie,
            const std::string& walk = Track("walk", 0, MANM_POS_LINEAR, {{0, {2, 0, 0}}, {959, {2, 2, 0}}})) {
    const auto put = [](const char* name, const std::string& bytes) {
      FILE* const file = FS_fopen(name, "wb");
      fwrite(bytes.data(), 1, bytes.size(), file);
      fclose(file);
    };
    put("a.ced", movie);
    put("a.manm", Head(2, 2) + Track("cam", 0, MANM_POS_LINEAR, {{0, {1, 2, 3}}}) + walk);
    GAM_CED_Play("a.ced", "a.manm");
  }
  static bool IsPlayerFree() { return GM_level.GetPcControl()->allowed[PC_MOVE]; }
};

TEST_F(Cutscene, MovesCameraAndActorsAndFreesThePlayerAtItsEnd) {
  ASSERT_TRUE(Enter());
  c_GM_player* const actor = Add({4, 0, 0});
  ASSERT_NE(actor, nullptr);
  Play(Movie());
  EXPECT_FALSE(IsPlayerFree());
  EXPECT_EQ(GAM_script_camera.position, c_Vector3(1, 2, 3));
  // Five frames of the game bring him near the middle of his two metres, and seven more see the
  // film out.
  Frames(5);
  EXPECT_NEAR(actor->pos.y, 1, 0.25);
  Frames(7);
  EXPECT_TRUE(IsPlayerFree());
  GAM_CED_Stop(1);  // the actor stays where the movie has left him
  EXPECT_NEAR(actor->pos.y, 2, 0.1);
  EXPECT_FALSE(actor->pl_flags & PL_HELD);
}

TEST_F(Cutscene, AnActorLooksWhereHisTrackTurnsHim) {
  ASSERT_TRUE(Enter());
  c_GM_player* const actor = Add({4, 0, 0});
  ASSERT_NE(actor, nullptr);
  for (const float degrees : {90.0f, -90.0f, 30.0f}) {
    const s_Quat turn = QUAT_FromEuler(c_Vector3(0, 0, degrees * PI / 180));
    // A single key holds the same turn for the whole film, so the frame at which he is looked at
    // doesn't matter.
    Play(Movie(), Track("walk", 1, MANM_ROT_SLERP, {{0, {turn.x, turn.y, turn.z, turn.w}}}));
    Frames(2);
    // Sines are compared because a yaw may differ by full turns and still mean the same direction.
    EXPECT_NEAR(std::sin(actor->view.yaw), std::sin(degrees * PI / 180), 0.01) << degrees;
    GAM_CED_Stop(1);
  }
}

TEST_F(Cutscene, AnActorWhoIsKilledFallsAndStaysThere) {
  ASSERT_TRUE(Enter());
  c_GM_player* const actor = Add({4, 0, 0});
  ASSERT_NE(actor, nullptr);
  Play(Movie("other", "g\\anims\\system\\a030_walk.stg"));
  Frames(2);
  actor->Kill(nullptr, 0, 1000);
  const c_Vector3 there = actor->pos;
  Seconds(2);
  EXPECT_LT(actor->pos.Dist(there), 1.2f) << "the track leads further";
  c_Vector3 head;
  EXPECT_TRUE(actor->GetWorldHeadPos(&head) && head.z < 0.6f) << head.z;
}

TEST_F(Cutscene, BringsBackTheWeaponThatWasPutAwayForPointingOrIsOnItsWay) {
  ASSERT_TRUE(Enter());
  c_GM_player* const mate = Add({3, -3, 0});
  ASSERT_NE(mate, nullptr);
  // The player needs a companion under his command to point for. Without one the key would give no
  // reason to put the weapon away.
  mate->ai->team_cmd.SetMode(AI_TEAM_JOINED);
  Do("key Left Alt 2");
  const auto held = [] { return GNT_players->GetLocalNetPlayer()->GetSelectedWeapon(); };
  const u32 weapon = held();
  ASSERT_TRUE(Until([=] { return held() != weapon; }, 1.5f));
  const u32 with_settings = 3, settings[] = {CHUNK_SETTINGS, 16, 0, 1};  // empty hands meanwhile
  // The word at byte 12 counts the chunks of the film. It becomes 3, as the settings follow the
  // two chunks that Movie writes.
  std::string movie = Movie().replace(12, 4, reinterpret_cast<const char*>(&with_settings), 4);
  Play(movie.append(reinterpret_cast<const char*>(settings), sizeof settings));
  EXPECT_FALSE(IsPlayerFree());
  Seconds(2);
  EXPECT_TRUE(IsPlayerFree());
  EXPECT_EQ(held(), weapon);

  // The steps from here to the end build on each other: what he holds and owns after one is where
  // the next begins.
  ASSERT_NE(weapon, PISTOL);
  Me().inventory.SelectWeaponOfType(PISTOL, false);
  Play(movie);
  Seconds(2);
  EXPECT_EQ(held(), PISTOL);

  Do("key Left Alt 1.5");
  ASSERT_TRUE(Until([=] { return held() != PISTOL; }, 1));
  Me().inventory.AddWeapon(MACHINE_GUN);
  Me().inventory.TakeInHand(MACHINE_GUN, false);
  Seconds(3);
  EXPECT_EQ(held(), MACHINE_GUN) << "taken up while he pointed";

  Do("key Left Alt 1.5");
  // The gun goes only when his hands are empty, so that it vanishes while it is put away and not
  // while he holds it.
  ASSERT_TRUE(Until([=] { return held() == PL_EMPTY_HANDS; }, 1));
  while (Me().inventory.RemoveWeapon(MACHINE_GUN)) continue;
  Seconds(3);
  EXPECT_EQ(held(), weapon) << "the other one was taken away while he pointed";

  Play(movie);
  // Taken up during the film, it must wait: the hands stay empty until the end and only then show
  // it.
  Me().inventory.TakeInHand(PISTOL, false);
  Frames(5);
  EXPECT_EQ(held(), PL_EMPTY_HANDS);
  Seconds(2);
  EXPECT_EQ(held(), PISTOL) << "taken up as the film began";

  // The pistol in his hand is let go almost at once, just as the film is about to remember it.
  Me().GetCurWeapon()->SetReleaseTimer(0.001f);
  Play(movie);
  Seconds(2);
  EXPECT_EQ(held(), weapon) << "the other one was taken away as the film began";

  constexpr u32 GRENADES = 59, GRENADE_AMMO = 4;
  for (const bool points : {false, true}) {
    // Without grenades and their ammo the next pick-up counts as a find, which brings the weapon
    // as well.
    Me().inventory.RemoveWeapon(GRENADES);
    Me().inventory.SetAmmo(GRENADE_AMMO, 0, false);
    points ? Do("key Left Alt 1.5") : Play(movie);
    ASSERT_TRUE(Until([=] { return held() == PL_EMPTY_HANDS; }, 1));
    Me().inventory.AddAmmo(GRENADE_AMMO, 1, true);
    EXPECT_TRUE(Me().inventory.HasWeapon(GRENADES));
    Seconds(3);
    EXPECT_EQ(held(), weapon) << "whoever finds grenades keeps a better weapon in his hands";
  }

  const u32 others[] = {PISTOL, MACHINE_GUN};
  for (const bool points : {false, true}) {
    SC_P_SetWeapons(GNT_players->GetLocalNetPlayer(), &weapon, 1, weapon);
    points ? Do("key Left Alt 1.5") : Play(movie);
    ASSERT_TRUE(Until([=] { return held() == PL_EMPTY_HANDS; }, 1));
    // The weapon that was put away is not among the new ones, so bringing it back would be wrong:
    // the script's choice has to win.
    SC_P_SetWeapons(GNT_players->GetLocalNetPlayer(), others, 2, PISTOL);
    Seconds(3);
    EXPECT_EQ(held(), PISTOL) << "as the script wants it";
  }
}

TEST_F(Cutscene, LetsASavedGameWaitForItsEndAndLeavesTheSwitchesOfOthers) {
  const auto saved = [] { return FS_FileExists(GM_manager.GetQuickSavePath(0).c_str()); };
  ASSERT_TRUE(Enter());
  GAM_QuickSave(false);
  Play(Movie());
  // Eight frames are fewer than the film lasts, so the save asked for before it is still due.
  Frames(8);
  EXPECT_FALSE(IsPlayerFree());
  EXPECT_EQ(GAM_WriteDueSave(), TXT_SAVED_AFTER_FILM) << "who leaves now knows it";
  EXPECT_FALSE(saved()) << "who loads it would be held for ever";
  EXPECT_TRUE(Until(saved, 1));

  GM_rules.quick_saves_enabled = false;
  Play(Movie());
  const s_SC_PC_Control nothing{};
  // Someone else takes the controls away during the film. At its end the film must not hand back
  // what it had found at its beginning.
  GM_level.SetPcControl(&nothing);  // as the end of the mission does
  Seconds(1);
  EXPECT_FALSE(IsPlayerFree());
  EXPECT_FALSE(GM_rules.quick_saves_enabled);
}

TEST_F(Cutscene, NeverLeavesThePlayerLocked) {
  ASSERT_TRUE(Enter());
  Play(Movie());
  // The second film begins while the first still holds the player. If it took that state for the
  // usual one, he would stay held for ever.
  Play(Movie());
  GAM_CED_Stop(1);
  EXPECT_TRUE(IsPlayerFree());
  const auto changed = [](size_t at, u32 word) {
    return Movie().replace(at, 4, reinterpret_cast<const char*>(&word), 4);
  };
  // Among the damaged words are the ticks of a frame, set to 0, and the size of the first chunk,
  // also 0, with which a reader would never move on. The cut at 150 bytes falls within the chunk
  // of the actor.
  for (const std::string& broken : {changed(0, 1), changed(4, 9999), changed(8, 2), changed(28, 0), changed(44, ~0u),
                                    changed(48, 0), Movie().substr(0, 150)}) {
    Play(broken);
    EXPECT_TRUE(IsPlayerFree());
  }
}

}  // namespace

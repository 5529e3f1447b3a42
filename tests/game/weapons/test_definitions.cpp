/*
 * Feeds short texts of weapon definitions to the compiler, then checks the records left in
 * GM_weapons and the complaints left in the log. Compile uses a fresh compiler for each text and
 * answers with its count of errors, while the records gather in the shared GM_weapons. Tests that
 * read the log call LOG_F_GetLogText once before compiling and once after it, so that order
 * matters.
 */
#include <gtest/gtest.h>

#include "engine/core/log.h"
#include "game/menus/single/campaign_pages.h"
#include "game/weapons/definition_compiler.h"
#include "game/weapons/weapon_system.h"

namespace {

class Definitions : public testing::Test {
 protected:
  // Runs also when an ASSERT has ended the test early, so no records leak into the next one.
  ~Definitions() override { GM_weapons.Release(); }
  static u32 Compile(const char* text) {
    c_GM_WeapCompiler compiler;
    compiler.CompileText(text);
    return compiler.errors;
  }
};

TEST_F(Definitions, FillTheRecordThatWasBegunLast) {
  ASSERT_EQ(Compile("`w_new 7 100 101 // a comment ends with a plain line feed too\n"
                    "`w_model RIFLE `w_slot 3 `w_animgroup c `w_aim_zoom 4 0\n"
                    "`w_b_new 0 1 `w_b_shot 0 3 0 `w_b_shot_force2_stand 1 2 3 5 70  0 0 0 0 0  0\n"
                    "`w_b_new 1 2 `w_b_repeat 10 `w_b_shot 0.5 4 0 `w_b_shot_snd 11 12 13\n"
                    "`w_new 8 0 0 `w_b_shot_snd 21 22 23\n"
                    "`m_new 3 `m_piercing 2 7 `m_damage 50 0.5 1"),
            0u);
  const c_tweap& type = *GM_weapons.GetTweap(7);
  EXPECT_EQ(type.model, "rifle");
  // Slots count from 1 in the text and from 0 in the record; the letter c likewise becomes 2.
  EXPECT_EQ(type.slot, 2u);
  EXPECT_EQ(type.anim_group, 2u);
  // A zoom of 4 is stored as 1 / 4, while the 0 given for the second value leaves it at 1.
  EXPECT_EQ(type.aim_zoom, 0.25f);
  EXPECT_EQ(type.hands_aim_zoom, 1);
  ASSERT_EQ(type.batches.size(), 2u);
  const s_GM_RecoilForce& kick = type.batches[0].shots[0].recoil[RECOIL_STAND];
  EXPECT_NEAR(kick.pitch.negative + kick.pitch.negative_range, -5 * PI / 180, 1e-6);
  EXPECT_EQ(kick.rate, 1000);
  EXPECT_EQ(type.FindShotEvent(4, true)->sounds.far, 13u);  // not what stands below the next weapon
  EXPECT_EQ(type.FindShotEvent(4, false), nullptr);
  EXPECT_FLOAT_EQ(GM_weapons.GetMissileType(3)->GetDamage(20, 0.5f), 6.25f);
}

TEST_F(Definitions, AnyNumberIsOfferedForAMissionUnlessTheGunIsMounted) {
  Compile(
      "`w_new 13 0 0 `w_slot 3 `w_new 23 0 0 `w_slot 3 `w_magazine 0 2 20 1 `w_new 63 0 0 `w_slot 3 `w_magazine 0 0 "
      "250 1");
  s_GM_WeaponChoice offered[4];
  u32 count = 4;
  EXPECT_TRUE(GM_SP_FillWeaponChoices(true, offered, &count));
  EXPECT_EQ(offered[2].weapon, 13u);
  EXPECT_EQ(offered[3].weapon, 23u);
}

TEST_F(Definitions, TellTheLineOfAFault) {
  for (const std::string end : {"\n", "\r\n"}) {
    LOG_F_GetLogText(0);
    EXPECT_EQ(Compile(("`w_new 1 0 0 // one" + end + end + "`w_nonsense" + end).c_str()), 1u);
    const char* const told = LOG_F_GetLogText(1);
    EXPECT_TRUE(told && std::string(told).find("'`w_nonsense', line 3\n") != std::string::npos);
  }
}

TEST_F(Definitions, TellWhichValueAndWhichFilesAreMissing) {
  LOG_F_GetLogText(0);
  Compile("`w_new 1 0 0 `w_model lost\n`m_new 1 `m_damage 50 1\n`m_fly 10 0\n");
  const char* const text = LOG_F_GetLogText(1);
  const std::string told = text ? text : "";
  EXPECT_TRUE(told.find("`m_damage in line 2 lacks value 3") != told.npos) << told;
  EXPECT_TRUE(told.find("line 1 wants g\\weapons\\lost\\lost_3pv.eqp") != told.npos) << told;
}

TEST_F(Definitions, ReportEachFaultAndGoOn) {
  for (const char* fault :
       {"`w_new 256 0 0 `w_b_new 0 0 `w_b_shot 0 1 0", "`w_slot 9", "`w_animgroup x", "`qf_map", "`nonsense", "stray",
        "`w_magazine 2 1 1 1", "`w_magazine 0 64 1 1", "`w_b_magazine 2 1", "`w_mag_reload -1 1 1",
        "`a_ammotype 64 0 0 0 0", "`m_new 64", "`m_trace 32", "`m_dropext 3", "`w_b_new_bayonet", "`w_new 1 3 0",
        "`a_ammotype 3 0 0 0 0 `a_ammotype 3 0 0 0 0"}) {
    // Without this, weapon 1 of the previous round would count as a duplicate, and its weapon 2
    // would hide that the compiler had stopped early.
    GM_weapons.Release();
    // Exactly one error is wanted even where more commands follow the fault, as the batch and shot
    // do after `w_new 256.
    EXPECT_EQ(Compile((std::string("`w_new 1 0 0 `w_b_new 0 0 ") + fault + " `w_new 2 55 0").c_str()), 1u) << fault;
    EXPECT_EQ(GM_weapons.GetTweap(2)->name_text, 55u) << fault;
  }
}

}  // namespace

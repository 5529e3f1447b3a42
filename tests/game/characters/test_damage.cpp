/*
 * Strikes characters with measured blows and looks at what follows: coma or death, flinching,
 * healing, dropped weapons, the mark on the screen and the way bodies come to rest. Hit turns a
 * share of the whole health into raw damage, so the cases don't depend on the factors of the
 * body's parts. The falls are tried both as animations and as ragdolls, which the video option or
 * a flag of the player chooses. The last test starts a server of its own, for the rules that hold
 * between teams.
 */
#include <algorithm>
#include <fstream>

#include "engine/render/scene_draw.h"
#include "engine/skeleton/skeleton.h"
#include "game/characters/damage/hit.h"
#include "game/core/play_rules.h"
#include "game/frame/manager.h"
#include "game/frame/save_and_load.h"
#include "game/level/save_format.h"
#include "game/players/who_plays.h"
#include "game/weapons/explosion.h"
#include "game/weapons/items.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/weapon.h"
#include "tests/game/characters/course.h"

class Damage : public c_Course {
 protected:
  void SetUp() override { ASSERT_TRUE(Enter()); }

  // `share` of his whole health arrives, whatever the part's factor.
  static void Hit(c_GM_player* victim, float share, u32 part = PL_PART_BODY, float force = 0) {
    s_GM_pl_hit hit;
    hit.dir = {1, 0, 0};
    hit.part = part;
    hit.force = force;
    // With a full health of 100 and a factor of 2, a share of 0.5 gives a damage of 25, which the
    // factor turns back into 50.
    hit.damage = share * victim->health.Full() / victim->health.GetPartFactor(part);
    victim->ApplyDamage(&hit, PL_DAMAGE_WEAPON);
  }
};

TEST_F(Damage, OnlyALightHitLeavesAComaThatCanBeHealed) {
  using enum e_GM_pl_phase;
  // The cases change one thing at a time. A coma needs the flag, no head shot, no great force and
  // little damage beyond his health; the last case shows that PL_NO_BLEEDING overrules all but the
  // flag.
  const struct {
    float share;
    u32 part;
    float force;
    u32 flags;
    e_GM_pl_phase after;
  } cases[] = {
      {0.9f, PL_PART_HEAD, 400, PL_COMA_ALLOWED, alive},
      {1.2f, PL_PART_BODY, 0, 0, dead},
      {1.2f, PL_PART_LEG, 0, PL_COMA_ALLOWED, coma},
      {1.2f, PL_PART_HEAD, 0, PL_COMA_ALLOWED, dead},
      {1.2f, PL_PART_BODY, 400, PL_COMA_ALLOWED, dead},
      {1.5f, PL_PART_BODY, 0, PL_COMA_ALLOWED, dead},
      {5, PL_PART_HEAD, 400, PL_COMA_ALLOWED | PL_NO_BLEEDING, coma},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    // The count rises with each Add, so the characters stand 3 m apart, from x = -10 on, and don't
    // get in each other's way.
    c_GM_player* const him = Add({float(members) * 3 - 10, -12, 0});
    ASSERT_TRUE(him);
    // Both flags are cleared first, so that only those of the case count.
    him->pl_flags = (him->pl_flags & ~(PL_COMA_ALLOWED | PL_NO_BLEEDING)) | c.flags;
    Hit(him, c.share, c.part, c.force);
    Frames(10);
    EXPECT_EQ(him->GetPhase(), c.after);
    // Healing succeeds for the living and for those in a coma, and fails for the dead.
    EXPECT_EQ(him->Heal(true), c.after != dead);
    Frames(2);
    EXPECT_EQ(him->health.Now() == him->health.Full(), c.after != dead);
  }
}

TEST_F(Damage, GivesUpByAKeyOnlyOnceHeLies) {
  c_GM_player& me = Me();
  me.pl_flags |= PL_COMA_ALLOWED | PL_NO_BLEEDING;
  Hit(&me, 1.2f, PL_PART_LEG);
  // The key falls together with the blow, so it must not count as giving up. Pressed again two
  // seconds later, it does.
  Do("key F");  // in this very frame he wanted something else with it
  Seconds(2);
  ASSERT_EQ(me.GetPhase(), e_GM_pl_phase::coma);
  Do("key F");
  Seconds(0.3f);
  EXPECT_EQ(me.GetPhase(), e_GM_pl_phase::dead);
}

TEST_F(Damage, WhoIsHitHardFlinches) {
  c_GM_player* const him = Add({0, -8, 0});
  ASSERT_TRUE(him);
  Hit(him, 0.05f);
  // The second scratch comes while he still flinches from the first and must not add another
  // movement.
  Hit(him, 0.05f);
  EXPECT_EQ(him->anims.overlay_count, 1u) << "the first scratch";
  Seconds(1);
  EXPECT_EQ(him->anims.overlay_count, 0u);
  // A light hit soon after a flinch passes without one, while a hard one of 0.3 always shows.
  Hit(him, 0.05f);
  EXPECT_EQ(him->anims.overlay_count, 0u);
  Hit(him, 0.3f);
  EXPECT_EQ(him->anims.overlay_count, 1u);
}

TEST_F(Damage, OnHarderLevelsMoreOfItStaysAfterHealing) {
  // The wound is half of his health, so a tenth of it stays on difficulty 1 (0.05) and a quarter
  // on 2 (0.125).
  for (const auto& [difficulty, stays] : {std::pair{0u, 0.0f}, {1u, 0.05f}, {2u, 0.125f}}) {
    GM_rules.difficulty = difficulty;
    Me().health.Restore();
    Hit(&Me(), 0.5f);
    ASSERT_TRUE(Me().Heal(false));
    EXPECT_NEAR(1 - Me().health.Share(), stays, 0.01f) << "difficulty " << difficulty;
  }
}

TEST_F(Damage, GodModeLetsHimFightOnAfterADeepFall) {
  GM_rules.god_mode = true;
  const c_Vector3 sky{0, 0, 160};
  Me().SetPos_FromScript(&sky, nullptr, nullptr, false);
  // The fall has to be noticed first: asked only for his height, the test could go on without
  // knowing that he fell hard.
  EXPECT_TRUE(Until([] { return Me().state_flags & PL_FALLEN; }, 10));
  ASSERT_TRUE(Until([] { return Me().pos.z < 0.5f; }, 10));
  Seconds(1);
  EXPECT_EQ(Me().GetPhase(), e_GM_pl_phase::alive);
  // Being alive is not enough: his weapon must still fire, which the smaller number of rounds
  // shows.
  const u32 rounds = Me().GetCurWeapon()->rounds[0];
  Do("button 1 0.2");
  Seconds(0.5f);
  EXPECT_LT(Me().GetCurWeapon()->rounds[0], rounds);
}

TEST_F(Damage, WhoDiesDropsHisWeapon) {
  c_GM_player* const enemy = Add({0, -6, 0}, 1);
  ASSERT_TRUE(enemy && enemy->inventory.HasWeapon(PISTOL));
  Hit(enemy, 2);
  Seconds(1);
  ASSERT_EQ(GM_items.Count(), 1u) << "who dies drops his weapon";
  // The weapon has to lie near the body, and he must no longer own it, or there would be two of
  // them.
  EXPECT_LT(GM_PartPos(GM_items.Get(0)->body).Dist(enemy->pos), 2);
  EXPECT_FALSE(enemy->inventory.HasWeapon(PISTOL));
}

// The vector is the way the bullet flies, not where it comes from: one that flies north has come
// from the south, which is on the right of who looks east.
TEST_F(Damage, AMarkAtThatSideOfTheScreenShowsWhereItCameFrom) {
  const struct {
    const char* from;
    c_Vector3 way;  // of the bullet, for who looks east
    float x, y;     // of the mark, from the middle of the screen; 1: to the right, below
  } hits[] = {{"the front", {-1, 0, 0}, 0, -1},
              {"the right", {0, 1, 0}, 1, 0},
              {"behind", {1, 0, 0}, 0, 1},
              {"the left", {0, -1, 0}, -1, 0}};
  for (const auto& hit : hits) {
    Put({0, 0, 0}, PI / 2);
    s_GM_pl_hit blow;
    blow.dir = hit.way;
    blow.damage = 10;
    Me().ApplyDamage(&blow, PL_DAMAGE_WEAPON);
    Frames(2);
    const auto mark = std::ranges::find_if(
        Screen().Log(), [](const s_DrawRec& drawn) { return drawn.texture.find("vysec") != std::string::npos; });
    ASSERT_NE(mark, Screen().Log().end());
    // The screen measures 800 by 600, so its middle is at 400, 300. Dividing by the distance
    // leaves the direction alone, wherever on its ring the mark is drawn.
    const float x = (mark->left + mark->right) / 2 - 400, y = (mark->top + mark->bottom) / 2 - 300;
    EXPECT_NEAR(x / std::hypot(x, y), hit.x, 0.1f) << "a hit from " << hit.from;
    EXPECT_NEAR(y / std::hypot(x, y), hit.y, 0.1f) << "a hit from " << hit.from;
  }
}

// Both stand within the radius of 5, at 1.2 m and 2 m from the blast, so it is the wall between
// them and not the distance that spares the second.
TEST_F(Damage, AWallShieldsFromABlastAndTheFallenComeToRest) {
  c_GM_player *const exposed = Add({0, 2, 0}), *const shielded = Add({0, 5.2f, 0});
  ASSERT_TRUE(exposed && shielded);
  Put({6, -6, 0});
  exposed->gnt_player->info.flags |= GNT_INFO_FULL_DEATH;
  s_GM_explosion blast;
  blast.center = {0, 3.2f, 0.5f};
  blast.radius = 5;
  blast.damage = 200;
  blast.budget = 1;
  exposed->ApplyExplosion(&blast);
  shielded->ApplyExplosion(&blast);
  EXPECT_EQ(shielded->health.Now(), shielded->health.Full());
  ASSERT_EQ(exposed->GetPhase(), e_GM_pl_phase::dead);

  // Loading makes new characters, and the old pointer must not be used after it. The number finds
  // the same one again.
  const u32 id = exposed->GetNetID();
  ASSERT_TRUE(Until([&] { return exposed->model.skel->skelet->flags & SKE_SETTLED; }, 15));
  c_Vector3 lies, later;
  exposed->GetWorldHipsPos(&lies);
  EXPECT_NEAR(lies.z, 0.2f, 0.2f);
  Seconds(1);
  exposed->GetWorldHipsPos(&later);
  EXPECT_LT(later.Dist(lies), 0.1f);

  // Taking away lies.z puts the player on the ground, 1.5 m south of the body, from where he walks
  // north across it.
  Put(lies - c_Vector3{0, 1.5f, lies.z});
  Hold("W", 1.6f);
  EXPECT_GT(Me().pos.y, lies.y + 0.5f) << "a body is no obstacle";
  ASSERT_TRUE(GAM_SAV_Save("fallen.k3g", nullptr) && GAM_SAV_LoadFresh("fallen.k3g"));
  Seconds(1.5f);
  ASSERT_TRUE(GNT_players->FindGMPlayer(id)->GetWorldHipsPos(&later));
  EXPECT_LT(later.Dist(lies), 0.5f);
}

TEST_F(Damage, WhoeverIsStruckInTheAirOrByABlastLiesOnTheGroundAndWakesThere) {
  REN_GetVideoOpt()->ragdoll = 0;  // limp bodies near the camera only
  const struct {
    const char* what;
    float height;
    u32 flags;
    float force;
    int limp;
  } cases[] = {
      {"dead in a jump", 0.9f, 0, 0, 0},
      {"in coma in a jump", 0.9f, PL_COMA_ALLOWED, 0, 0},
      {"in coma by a blast", 0, PL_COMA_ALLOWED | PL_NO_BLEEDING, 2700, 0},
      {"in coma by a blast, limp", 0, PL_COMA_ALLOWED | PL_NO_BLEEDING, 2700, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    c_GM_player* const him = Add({float(members) * 3 - 10, -12, 0});
    ASSERT_TRUE(him);
    him->pl_flags = (him->pl_flags & ~(PL_COMA_ALLOWED | PL_NO_BLEEDING)) | c.flags;
    // The option above turns ragdolls off, and this flag asks for one for this character all the
    // same.
    if (c.limp) him->gnt_player->info.flags |= GNT_INFO_FULL_DEATH;
    // Lifted by hand, he is struck without ground under his feet, as in a jump.
    him->pos.z += c.height;
    Hit(him, 1.2f, PL_PART_BODY, c.force);
    ASSERT_NE(him->GetPhase(), e_GM_pl_phase::alive);
    EXPECT_EQ(him->IsLimp(), c.limp);
    // Looked at after 3 and again after 15 seconds, since a body may seem to lie well and still
    // sink, rise or drift from his place later.
    for (const float seconds : {3, 12}) {
      Seconds(seconds);
      c_Vector3 hips;
      him->GetWorldHipsPos(&hips);
      EXPECT_LT(hips.z, 0.4f) << "after " << seconds << " s more";
      EXPECT_LT(him->pos.DistXY(hips), 0.7f);
    }
    const c_Vector3 lies = him->pos;
    him->Heal(true);
    // Waking must not move him back to where he was struck.
    EXPECT_LT(him->pos.Dist(lies), 0.3f);
  }
}

TEST_F(Damage, ARagdollKeepsItsLimbsWhileItFalls) {
  c_GM_player* const him = Add({-6, -6, 0});
  ASSERT_TRUE(him);
  him->gnt_player->info.flags |= GNT_INFO_FULL_DEATH;
  Hit(him, 1.2f, PL_PART_BODY, 200);
  const c_Matrix* const bones = him->model.skel->skelet->world;
  const auto foot_from_calf = [&] {
    c_Matrix inverse;
    c_Vector3 place;
    // The foot's place as seen from the calf stays the same however the leg turns, as long as the
    // joint holds.
    return *GAM_MAT_TransformPoint(&place, bones[SKE_L_FOOT].Row(3), *GAM_MAT_Inverse(bones[SKE_L_CALF], &inverse));
  };
  // Measured before the first frame of the fall, while the limbs are still joined as in the model.
  const c_Vector3 joined = foot_from_calf();
  for (u32 frame = 0; frame < 50; frame++) {
    Frames(1);
    ASSERT_LT(foot_from_calf().Dist(joined), 0.01f) << frame;
    ASSERT_GT(bones[SKE_L_FOOT].Row(3).z, 0) << frame;
  }
}

TEST_F(Damage, NobodyLiesThroughAWall) {
  constexpr float wall = 13.5f;  // the west side of the high block
  const struct {
    const char* what;
    u32 detail, flags;
    float force;
  } falls[] = {{"animation", 0, 0, 0},     {"animation, else ragdoll", 1, 0, 0},
               {"ragdoll", 3, 0, 0},       {"ragdoll thrown at the wall", 3, 0, 600},
               {"thrown body", 0, 0, 600}, {"coma", 0, PL_COMA_ALLOWED | PL_NO_BLEEDING, 0}};
  for (const auto& fall : falls) {
    REN_GetVideoOpt()->ragdoll = fall.detail;
    // He falls toward the wall, aslant and away from it, since an animation moves the body by his
    // heading.
    for (const float heading : {PI / 2, 0.6f, -PI / 2}) {
      c_GM_player* const him = Add({10, -10, 0});
      ASSERT_TRUE(him);
      // At 0.4 m he stands closer to the wall than a lying body is long, so a fall that ignored it
      // would end inside.
      const c_Vector3 place{wall - 0.4f, -10, 0};
      him->SetPos_FromScript(&place, nullptr, &heading, 0);
      Frames(2);
      him->pl_flags = (him->pl_flags & ~PL_COMA_ALLOWED) | fall.flags;
      Hit(him, 1.2f, PL_PART_BODY, fall.force);
      Seconds(2);
      // The wall faces west, so the bone with the greatest x is the one that would be furthest
      // inside.
      float farthest = 0;
      for (u32 bone = 0; bone < SKE_HUMAN_BONES; bone++)
        farthest = std::max(farthest, him->model.skel->skelet->world[bone].Row(3).x);
      EXPECT_LT(farthest, wall + 0.05f) << fall.what << ", heading " << heading;
      // The next one is placed on the same spot, so this one has to go.
      him->gnt_player->Derespawn();
    }
  }
}

TEST_F(Damage, ARagdollInAPassageTurnsAlongIt) {
  c_GM_player* const him = Add({15, -12, 0});
  ASSERT_TRUE(him);
  him->gnt_player->info.flags |= GNT_INFO_FULL_DEATH;
  him->Kill(nullptr, 0, 1000);  // he falls on his face, across it
  ASSERT_TRUE(Until([&] { return him->model.skel->skelet->flags & SKE_SETTLED; }));
  // The passage runs along x, so each bone must end within 0.55 m of its middle line. A body that
  // stayed across it would reach into the walls.
  for (u32 bone = 0; bone < SKE_HUMAN_BONES; bone++)
    EXPECT_NEAR(him->model.skel->skelet->world[bone].Row(3).y, -12, 0.55f) << bone;
}

// A server without clients: its own characters of two teams.
class ServerDamage : public c_Course {};

TEST_F(ServerDamage, SparesWhoHasJustEnteredAndFriendsAsTheSettingSays) {
  std::ofstream(written + "/own.srv") << "[ServerSettings]\nsrv.ip = 127.0.0.1\nsrv.port = 0\nsrv.respinvulner = 2\n"
                                         "[Map 1]\nmap = ford.ini, flag\n";
  ASSERT_TRUE(Start({"--server", "own.srv"}));
  Seconds(1);
  c_GM_player *const victim = Add({0, 0, 0}, 0), *const comrade = Add({2, 0, 0}, 0), *const enemy = Add({4, 0, 0}, 1);
  ASSERT_TRUE(victim && comrade && enemy);
  // Health is restored before each blow, so the calls don't add up and each returns the loss from
  // its own blow.
  const auto harm = [&](c_GM_player* attacker) {
    s_GM_pl_hit hit;
    hit.attacker = attacker;
    hit.damage = 10;
    victim->health.Restore();
    victim->ApplyDamage(&hit, PL_DAMAGE_WEAPON);
    return victim->health.Full() - victim->health.Now();
  };
  // The victim has been there for little more than a second's fraction, far less than the 2
  // seconds set above.
  EXPECT_EQ(harm(enemy), 0) << "who has just entered can't be hurt";
  Seconds(2);
  const float whole = harm(enemy);
  ASSERT_GT(whole, 0);
  // A setting of 200 counts as 100: a comrade never does more harm than an enemy, whose blows stay
  // the same throughout.
  for (const auto& [percent, share] : {std::pair{0, 0.0f}, {50, 0.5f}, {100, 1.0f}, {200, 1.0f}}) {
    TST_Command(FMT_Text("srv.friendlyfire %d", percent).c_str());
    EXPECT_FLOAT_EQ(harm(comrade), whole * share) << "friendly fire of " << percent << " %";
    EXPECT_FLOAT_EQ(harm(enemy), whole) << "friendly fire of " << percent << " %";
  }
  // Help adds half of the full health, 0.3 to 0.8, and stops at the top, so 0.8 becomes 1 and not
  // 1.3.
  for (const auto& [before, after] : {std::pair{0.3f, 0.8f}, {0.8f, 1.0f}}) {
    victim->health.Set(before * victim->health.Full());
    EXPECT_TRUE(victim->Heal(false));
    EXPECT_NEAR(victim->health.Share(), after, 0.01f) << "a medic helps, up to full health";
  }
  TST_Command("srv.friendlyfire 0");
  // Kill does not pass through the rule for friendly fire, so even a setting of 0 does not stop
  // it.
  victim->Kill(comrade, 0, 3 * victim->health.Full());
  EXPECT_EQ(victim->GetPhase(), e_GM_pl_phase::dead) << "no setting saves from a death that is decided";
}

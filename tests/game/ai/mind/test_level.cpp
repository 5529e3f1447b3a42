/*
 * Checks what the soldiers of a level share: suspicious places handed out within a group, areas
 * that react to loud shots, blockers on the ground and perils that move. Each test works on the
 * service itself and then asks it for its state. Time passes by a direct tick of the group or by
 * letting the game run for some seconds.
 */
#include "engine/files/block_fields.h"
#include "game/ai/level_services.h"
#include "game/ai/navigation/array.h"
#include "game/weapons/weapon.h"
#include "tests/game/ai/mind/field.h"

TEST_F(Field, SuspiciousPlacesAreSharedOutAndOthersWaitForACheck) {
  c_GM_player *const west = Dummy(RED, {6, 8, 0}), *const east = Dummy(RED, {8, 8, 0});
  const auto add = [&](c_Vector3 icon) {
    s_GM_AiFakeDanger& danger = *Group(RED).fake_dangers.emplace_back(std::make_unique<s_GM_AiFakeDanger>());
    danger = {.check_left = 2, .total_time = 2, .pos = icon};
    danger.activation.spheres = {{{7, 8, 0}, 4}};
    danger.deactivation.spheres = {{icon, 1}};
    return &danger;
  };
  // Along x, west stands at 6 and east at 8, the icons at 16 and 11. East is 3 from near and west
  // 5, so east gets near and west is left with far.
  s_GM_AiFakeDanger *const far = add({16, 8, 0}), *const near = add({11, 8, 0});
  EXPECT_TRUE(Group(RED).AssignFakeDangers(west, west->pos));
  EXPECT_EQ(east->fake_danger, near);  // he is the nearer one to both
  EXPECT_EQ(west->fake_danger, far);

  near->Activate();
  EXPECT_FALSE(Group(RED).AssignFakeDangers(west, west->pos));
  // Asked from the icon of far, the middle of its deactivation sphere, the group counts that place
  // as checked.
  EXPECT_TRUE(Group(RED).AssignFakeDangers(west, far->pos));
  EXPECT_TRUE(far->IsDone());
  Group(RED).DoTick(15);
  EXPECT_TRUE(near->IsDone());  // nobody has watched it, but nobody waits for ever
}

TEST_F(Field, LoudShotsFireOnceUnlessTheyStayOrWaitForTheHuman) {
  const s_GM_area area{{{{0, 0, 0}, 5}}, {}};
  // The flags serve as the id too, so each Remove below names its entry by the flag.
  for (const u32 flags : {0, 1, 2}) c_GM_LoudShots::Add(&area, flags, flags);
  c_GM_LoudShots::OnShot({1, 0, 0}, nullptr, 0);
  EXPECT_FALSE(c_GM_LoudShots::Remove(0));
  EXPECT_TRUE(c_GM_LoudShots::Remove(LOUD_SHOT_LOCAL_HUMAN));
  EXPECT_TRUE(c_GM_LoudShots::Remove(LOUD_SHOT_STAYS));
}

TEST_F(Field, ALoadedBlockerClosesTheGroundUntilItIsRemoved) {
  const c_Vector3 square[] = {{8, 8, 0}, {12, 8, 0}, {12, 12, 0}, {8, 12, 0}}, middle{10, 10, 0};
  s_ByteWriter saved;
  const s_SAV_Writer out{saved};
  struct s_Saved {
    u32 id;
    struct {
      std::vector<c_Vector3> points;
    } obstacle;
  };
  const s_Saved blockers[] = {{5, {{square, square + 4}}}};
  out.Each(NAMED(blockers), [&](const s_Saved& blocker) { out(NAMED(blocker.id, blocker.obstacle.points)); });
  s_ByteReader in(saved.bytes);
  c_GM_AiBlockers::Load(s_SAV_Reader{in});
  EXPECT_FALSE(AIGA_StaticArray->SetStart(middle) || AIGA_DynamicArray->SetStart(middle));
  EXPECT_TRUE(c_GM_AiBlockers::Remove(5));
  EXPECT_TRUE(AIGA_StaticArray->SetStart(middle) && AIGA_DynamicArray->SetStart(middle));
}

TEST_F(Field, AThrownGrenadeIsAPerilUntilItGoesOff) {
  c_GM_player* const thrower = Dummy(BLUE, {12, -16, 0});
  thrower->inventory.GetWeapon(GRENADE)->ScrWeap_DefaultShoot();
  Seconds(2);
  ASSERT_EQ(GM_level.moving_perils.size(), 1u);
  // The thrower stands at y -16, so above -10 the peril has travelled more than 6 with the
  // grenade.
  EXPECT_GT(GM_level.moving_perils[0].start.y, -10);
  EXPECT_TRUE(Until([] { return GM_level.moving_perils.empty(); }, 3));
}

// Eyes, heartbeat and steps.
#include "engine/skeleton/skeleton.h"
#include "engine/sound/sounds.h"
#include "game/characters/anim/events.h"
#include "game/characters/speech/heartbeat.h"
#include "tests/game/characters/course.h"

namespace {

class SignsOfLife : public c_Course {
 protected:
  void SetUp() override { ASSERT_TRUE(Enter()); }
  static long Playing(u32 sound) {
    u32 count = 0;
    const s_SNDS_BufferInfo* list = nullptr;
    SNDS_Debug_GetBufferInfo(&count, &list);
    // Counts the buffers that hold this sound at the moment, so two copies at once give 2.
    return std::ranges::count(std::span(list, count), sound, &s_SNDS_BufferInfo::sound);
  }
  // How often it begins in the next seconds.
  u32 Heard(u32 sound, u32 seconds) {
    u32 starts = 0;
    for (u32 frame = 0; frame < seconds * 50; frame++) {
      const long before = Playing(sound);
      Frames(1);
      // A rise from one frame to the next is one start, however many copies begin within those
      // 0.02 s.
      starts += Playing(sound) > before;
    }
    return starts;
  }
};

TEST_F(SignsOfLife, EyesBlinkMeetOthersAndFollowWhatIsAskedOfThem) {
  c_GM_player* const other = Add({0, 2, 0});
  ASSERT_TRUE(other);
  s_GM_pl_face& face = Me().face;
  EXPECT_TRUE(Until([&] { return face.blink.lid == 0; }, 5.2f));
  face.eyes.SeekEyeContact();
  EXPECT_EQ(face.eyes.look_at, other);
  for (const float side : {-1.0f, 1.0f}) {
    const c_Vector3 point{side, 2, 1.7f};
    face.SetLookRequest(nullptr, &point, 0.3f, 0);
    Frames(5);
    // The shift has to follow the side of the point: about -0.06 for the left one and 0.06 for the
    // right one.
    EXPECT_NEAR(face.eyes.shift[0], side * 0.06f, 0.02f);
  }
}

TEST_F(SignsOfLife, TheHeartBeatsAfterAHitUntilThePainFades) {
  constexpr u32 beat = 3000;
  s_GM_pl_hit hit;
  hit.dir = {1, 0, 0};
  hit.damage = 40;
  Me().ApplyDamage(&hit, PL_DAMAGE_WEAPON);
  EXPECT_EQ(Heard(beat, 3), 7u);  // 150 in a minute
  // The beat depends on the pain that is left, so lowering it stands in for waiting.
  GM_Heartbeat.pain = 5;
  EXPECT_EQ(Heard(beat, 1), 0u);
}

// The word of his life is told in order, that of his shots as soon as it can be.
TEST_F(SignsOfLife, AShotMayBeHeardOfBeforeTheFirstLife) {
  s_SC_P_Create who{};
  who.kind = static_cast<u32>(e_GM_pl_control::local_ai);
  who.member = 9;
  who.definition = "sol";
  ASSERT_TRUE(SC_P_Create(&who));
  c_GNT_player* const late = SC_P_Get(0, 0, 9);
  // He has a character by now but is not yet in play, which is the state this test needs.
  ASSERT_TRUE(late && Until([&] { return late->character != nullptr; }) && !late->IsInPlay());
  late->character->ApplyWeaponEvent(1, {}, true, true);
  EXPECT_FALSE(late->IsInPlay());
}

TEST_F(SignsOfLife, EachEventOfAnAnimationComesOnce) {
  constexpr u32 sound = 5001;
  // An event fires if it lies after `previous` and up to `current`: 0.1 fires in 0 to 0.1 and not
  // again in 0.1 to 0.2. One at 0 also fires when the animation starts there. Beyond 1 the time
  // begins anew, so 0.9 to 1.1 reaches 0.05, unless no_wrap is set.
  const struct {
    float time, previous, current;
    int no_wrap;
    long fired;
  } cases[] = {{0, 0, 0.1f, 0, 1},        {0.1f, 0, 0.1f, 0, 1},     {0.1f, 0.1f, 0.2f, 0, 0},
               {0.05f, 0.9f, 1.1f, 0, 1}, {0.05f, 0.9f, 1.1f, 1, 0}, {0.95f, 0.9f, 1.1f, 0, 1}};
  for (const auto& c : cases) {
    const c_ED_ANM_stg table{{{c.time, SKE_L_FOOT, sound, 0}, {c.time, 999, sound, 0}}};  // the second has no bone
    table.FireEvents(&Me(), c.previous, c.current, 1, c.no_wrap);
    EXPECT_EQ(Playing(sound), c.fired) << &c - cases;
    // Lets the sound end, or the next case would count it too.
    Seconds(0.3f);
  }
  Put({-6, -10, 0});
  Do("key W 3");
  EXPECT_NEAR(Heard(sound, 3), 9, 1) << "three steps in a second";
}

}  // namespace

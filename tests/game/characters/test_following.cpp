// A character of another machine repeats the states that the player's own moves have left.
#include "game/core/bit_stream.h"
#include "game/net/core/network_game.h"
#include "game/net/core/replication.h"
#include "game/players/messages.h"
#include "tests/game/characters/course.h"

class Following : public c_Course {
 protected:
  void SetUp() override { ASSERT_TRUE(Enter()); }

  // One state for each frame.
  std::vector<s_GNT_PlayerSnapshot> Record(float seconds) {
    // At 50 frames a second, 3 seconds give 150 states.
    std::vector<s_GNT_PlayerSnapshot> states(size_t(seconds * 50));
    for (s_GNT_PlayerSnapshot& state : states) {
      // Captured before the frame runs, so the first state is the one the recording starts from,
      // with time 0; state 75 gets 1.5.
      state.Capture(&Me());
      state.time = float(&state - states.data()) / 50;
      Frames(1);
    }
    return states;
  }

  // Where the hips are in each frame, when every `step`th state arrives.
  std::vector<c_Vector3> Replay(std::vector<s_GNT_PlayerSnapshot> states, size_t step) {
    // The recording has left the player on the path that the other is about to take, so he is
    // moved aside.
    Put({5, -5, 0});
    c_GM_player* const other = Add(states[0].position, 0, "sol", "", e_GM_pl_control::remote_ai);
    if (!other) return {};
    other->gnt_player->remote = std::make_unique<s_GNT_RemoteState>();
    std::vector<c_Vector3> hips(states.size());
    for (size_t i = 0; i < states.size(); i++) {
      // With step 5, states 0, 5, 10 and so on arrive; in the four frames between them the
      // character has to carry on by himself.
      if (i % step == 0) {
        // The state is packed and goes through the client's message handler, so packing and
        // unpacking are tested too.
        const s_GNT_BitStream message = GNT_Pack(SRV_PLSTATUS, s_MSG_Status{other->GetNetID(), states[i]});
        GNT_main.client->_ProcessMsg(message.buffer, message.GetByteLength());
      }
      Frames(1);
      other->GetWorldHipsPos(&hips[i]);
    }
    // Removed, or the next replay would find him standing in the way.
    other->gnt_player->Derespawn();
    return hips;
  }
};

TEST_F(Following, CrossesAFenceOnceHoweverLateItsEndIsTold) {
  Put({-7, 3.4f, 0});
  Do("key Space");
  const auto states = Record(3);
  for (const size_t step : {5, 9, 14, 23}) {
    const std::vector<c_Vector3> hips = Replay(states, step);
    ASSERT_FALSE(hips.empty());
    float farthest = 0, back = 0;
    for (const c_Vector3& at : hips) {
      farthest = std::max(farthest, at.y);
      // Measures the largest retreat from the farthest point so far: 3.4, 4.2, 4.1, 4.7 gives 0.1.
      // A second crossing would first take him back and exceed the limit, though the end place
      // might still be right.
      back = std::max(back, farthest - at.y);
    }
    EXPECT_LT(back, 0.15f) << step;
    EXPECT_NEAR(hips.back().y, 4.7f, 0.2f) << step;
  }
}

TEST_F(Following, ClimbsATower) {
  Put({-14, 3, 0});
  Me().view.pitch = -0.3f;
  Do("key W 10");
  // Recording starts once he is on the ladder, so the replayed character has to take up a climb
  // that has already begun.
  ASSERT_TRUE(Until([] { return Me().ladder.ladder != nullptr; }, 2));
  const std::vector<c_Vector3> hips = Replay(Record(6), 6);
  ASSERT_FALSE(hips.empty());
  // The first frames are left out; after them 0.4 a frame catches jumps from one place to another.
  for (size_t i = 10; i < hips.size(); i++) ASSERT_LT(hips[i].Dist(hips[i - 1]), 0.4f) << i;
  EXPECT_GT(hips.back().z, 4.5f);
}

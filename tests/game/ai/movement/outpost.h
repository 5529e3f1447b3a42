// The level "outpost" running, with soldiers who go where a test sends them.
#pragma once

#include "game/ai/agent.h"
#include "game/ai/level_services.h"
#include "game/characters/player.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/script/functions/players.h"
#include "tests/drive/played_game.h"

// A test makes a Soldier, gives him moves with Send and learns from Outcome how they ended; in
// between, Listen notes each end in heard.
class Outpost : public c_PlayedGame {
 protected:
  static constexpr const char* LEVEL = "levels\\outpost\\outpost.sco";
  static constexpr c_Vector3 IN_THE_HUT{0, -4, 0}, BEFORE_THE_HUT{-8, -4, 0}, ON_THE_TOWER{12, 6.2f, 4};
  static inline std::vector<std::string> heard;  // by the callbacks of the moves

  void SetUp() override {
    // The list is static, like the callback that fills it, so it outlives a test and has to be
    // emptied before the next.
    heard.clear();
    ASSERT_TRUE(StartLevel(LEVEL));
    c_GM_CallbackDB::Set(c_GM_CallbackDB::TESTER_SLOT, Listen);
  }

  // Other events are passed over. A failure of 3 is noted as "failed 3", a stop as the reason
  // given for it.
  static bool Listen(c_GM_pl_ai*, u32 event, const s_GM_pl_ai_movedata& data) {
    if (event == AI_MOVE_FINISHED) heard.push_back("arrived");
    if (event == AI_MOVE_FAILED) heard.push_back("failed " + std::to_string(data.failure));
    if (event == AI_MOVE_STOPPED) heard.push_back(data.reason);
    return true;
  }

  c_GM_player* Soldier(c_Vector3 at) {
    constexpr u32 NEXT_FREE_MEMBER = 256, OTHERS_WALK_AROUND = 2;
    s_SC_P_RespawnPos start{};
    start.pos = at;
    s_SC_P_Create who{};
    who.kind = static_cast<u32>(e_GM_pl_control::local_ai);
    who.flags = OTHERS_WALK_AROUND;
    who.member = NEXT_FREE_MEMBER;
    who.definition = "default_AIUS";
    who.start = &start;
    EXPECT_TRUE(SC_P_Create(&who));
    // Relies on the newest player being the first in the list.
    const c_GNT_player* const made = GNT_players->players.front();
    EXPECT_TRUE(Until([&] { return made->IsInPlay(); }));
    made->character->ai->SetScriptMode(true);
    return made->character;
  }

  static void Send(c_GM_player* soldier, c_Vector3 to, c_GM_Hideout* hideout = nullptr, float on_arm = -1) {
    soldier->ai->MoveTo(
        "errand", to, {.flags = hideout ? AI_MOVE_EXACT : 0, .callback = Listen, .hideout = hideout, .on_arm = on_arm});
  }

  // What was heard until so many moves had ended.
  std::string Outcome(size_t moves = 1, float seconds = 40) {
    Until([&] { return heard.size() >= moves; }, seconds);
    std::string all;
    // Takes the notes out while joining them, so the next call counts from none. An arrival and
    // then a failure of 3 give "arrived, failed 3". If the time runs out first, the text holds
    // what had come by then, perhaps nothing.
    for (const std::string& one : std::exchange(heard, {})) all += (all.empty() ? "" : ", ") + one;
    return all;
  }
};

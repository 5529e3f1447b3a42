// The squad drill, with the player at its keys: data/levels/drill/drill.scene says who stands where.
#pragma once

#include "engine/scene/search.h"
#include "game/ai/agent/measures.h"
#include "game/core/module.h"
#include "game/players/who_plays.h"
#include "game/scene/entity_list.h"
#include "tests/game/ai/mind/field.h"

// Starts the drill level and plays it by keys, for tests that give the squad orders. Person, Mind
// and Thing look up by name and check nothing, so they need a running level and a name that is in
// it. Orders go from Order through LookAt and Press to Hold, which feeds the host input, and take
// effect as frames pass.
inline c_GM_player& Person(const char* place) { return *GNT_players->FindPlayerByName(place)->character; }
inline c_GM_pl_ai& Mind(const char* place) { return *Person(place).ai; }
inline s_NOD* Thing(const char* name) { return BES_GetNodEntity(ED_ent_list.root_nod, name); }

constexpr const char* SQUAD[] = {"ben", "medic", "carrier"};
constexpr const char* ENEMIES[] = {"enemy1", "enemy2", "enemy3"};

template <class Test>
bool WholeSquad(Test test) {
  return std::ranges::all_of(SQUAD, [&](const char* place) { return test(Mind(place)); });
}
inline bool HasOrder(u32 type) {
  return WholeSquad([type](const c_GM_pl_ai& ai) { return ai.team_cmd.type == type; });
}

class Drill : public c_Field {
 public:
  void SetUp() override {
    ASSERT_TRUE(Start({"--level", "levels\\drill\\drill.sco", "--rate", "25"}));
    ASSERT_TRUE(Until([] { return GM_CharacterInPlay(GM_LocalPlayer()) && Group(RED).members.size() == 3; }));
    Wait(0.5f);
    // Replaces the enemies' flags, while the squad below keeps its own and only loses sight.
    for (const char* enemy : ENEMIES) Mind(enemy).props.flags = AI_PROP_NO_SIGHT | AI_PROP_DEAF | AI_PROP_NO_FIRE;
    for (const char* member : SQUAD) Mind(member).props.flags |= AI_PROP_NO_SIGHT;
  }

  // Rounds to whole frames at the rate of 25: 0.08 seconds are 2.
  void Wait(float seconds) { Frames(static_cast<u32>(seconds * 25 + 0.5f)); }
  bool Within(float seconds, const std::function<bool()>& done) { return Until(done, seconds / 2); }

  static void Put(const char* who, const c_Vector3& at) { Person(who).SetPos_FromScript(&at, nullptr, nullptr, 0); }
  static void LookAt(const c_Vector3& point) {
    c_GM_player& me = Person("player");
    c_Vector3 eye;
    me.GetWorldViewPos(&eye);
    // Body and legs turn along, so the view is not left twisted against them.
    me.view.yaw = me.gait.body_yaw = me.gait.leg_yaw = AI_Heading(point - eye);
    me.view.pitch = AI_Pitch(point - eye);
  }

  static void Hold(u32 control, int down) {
    const s_INP_UniControl& key = GAM_controls.ctl[control];
    // Anything not on the keyboard is taken for a mouse button, 1 for aim and 0 for the rest.
    key.device == INP_DEV_KEYBOARD ? INP_HostKey(key.code, down) : INP_HostButton(control == CTL_AIM, down);
  }
  void Press(u32 control, float seconds = 0.08f) {
    Hold(control, 1);
    Wait(seconds);
    Hold(control, 0);
    Frames(1);
  }
  // Points there, and gives the order that goes with fire or aim.
  void Order(u32 control, const c_Vector3& point) {
    Hold(CTL_TEAM_COMMAND, 1);
    Wait(0.8f);
    // Aims twice, because the angles depend on where the eye is, and three frames may have moved
    // it. The command key stays down until the order is given.
    LookAt(point);
    Frames(3);
    LookAt(point);
    Press(control);
    Hold(CTL_TEAM_COMMAND, 0);
    Frames(1);
  }
  void CallToFollow() {
    Press(CTL_TEAM_COMMAND);
    Wait(0.1f);
    Press(CTL_TEAM_COMMAND);
  }
};

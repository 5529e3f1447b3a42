// Every order and errand is saved halfway, and comes to its end in another program that has only the file.
#include "base/format.h"
#include "game/frame/save_and_load.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"
#include "tests/drive/machine.h"
#include "tests/drive/multiplayer.h"
#include "tests/game/ai/squad/drill.h"

namespace {

// Proves that a job begun in one program can be finished in another from the saved file alone.
// Each case starts a job in the drill, plays until it is halfway and saves; the other program
// loads the file, must describe the squad in the same words, and then plays until the job is done.
// The checks look people up by name through the game's globals, so the same function works in
// either program. A case's begin and halfway run here, its done only over there.
constexpr u32 RIFLE_ROUNDS = 2;
constexpr c_Vector3 BETWEEN_THE_BAGS{0, -9.5f, 0}, IN_THE_HUT{-12, -24, 0}, IN_THE_OPEN{-20, -38, 0};

c_Vector3 Chest(const char* who) { return Person(who).pos + c_Vector3{0, 0, 1.2f}; }
// The speed counts too, so that somebody who has a way but has not set off is not yet halfway.
bool Walks(const char* who) { return Mind(who).move.IsFollowingWay() && Person(who).vel.Length() > 1; }
bool HasErrand(const char* who, u32 task, u32 stage) {
  return Mind(who).errand.task == task && Mind(who).errand.stage == stage;
}
bool Suffers(const char* who) { return Person(who).health.Now() < Person(who).health.Full(); }

bool HoldsInCover() {
  return HasOrder(TEAMCMD_HOLD) &&
         WholeSquad([](const c_GM_pl_ai& ai) { return ai.move.hideout && ai.player->pos.Dist(BETWEEN_THE_BAGS) < 6; });
}

void SendToTheGun(Drill& d) {
  d.Put("ben", {12, -16, 0});
  d.Put("enemy1", {14, 8, 0});
  Mind("ben").errand.SpecTask_EnterMwp(GM_mwps.FindByNod(Thing("gun")));
  // Drill::SetUp left the squad without sight; clearing the flags lets ben see what he is to shoot
  // at.
  Mind("ben").props.flags = 0;
}
bool HasFiredTheGun() { return Suffers("enemy1") && Person("ben").link.gun; }

void SendToTheSeat(Drill& d) {
  d.Put("enemy3", {26, -22, 0});
  Mind("carrier").errand.SpecTask_EnterVehicle(GM_vehicles.FindById(Thing("jeep")), 1);
  Mind("carrier").situation.UpdateEnemy(Person("enemy3").gnt_player);
  Mind("carrier").props.flags = 0;
}
bool HasFiredFromTheSeat() { return Suffers("enemy3") && Person("carrier").link.GetSeat(); }

void CallTheMedic(Drill& d) {
  Person("player").health.Set(50);
  d.Press(CTL_MEDIC);
}
bool IsHealed() {
  return Person("player").health.Now() > 0.8f * Person("player").health.Full() &&
         Person("medic").inventory.GetAmmo(22) == 4 && !Mind("medic").errand.task;
}

void LeaveABody(Drill& d) {
  d.Put("enemy1", {-6, -18, 0});
  d.Wait(0.2f);
  Person("enemy1").Kill(nullptr, 0, 1000);
  // With no search range the other two leave the body alone, so the errand falls to ben. His
  // action can be set only once he has the errand.
  Mind("medic").props.bodySearchRange = Mind("carrier").props.bodySearchRange = 0;
  d.Within(30, [] { return Mind("ben").errand.task; });
  Mind("ben").errand.action = AI_BODY_SEARCH_AND_SHOOT;
}

// Plain function pointers: the lambdas capture nothing, so done can be handed to the other program
// without dragging along memory of this one.
const struct s_Case {
  const char* name;
  void (*begin)(Drill&);
  bool (*halfway)();
  bool (*done)();
} CASES[] = {
    {"Follow",
     [](Drill& d) {
       d.Put("player", IN_THE_OPEN);
       d.CallToFollow();
     },
     [] { return Walks("ben"); },
     [] { return WholeSquad([](const c_GM_pl_ai& ai) { return ai.player->pos.Dist(IN_THE_OPEN) < 15; }); }},
    {"Move", [](Drill& d) { d.Order(CTL_FIRE, BETWEEN_THE_BAGS); }, [] { return Walks("ben"); }, HoldsInCover},
    {"Sprint", [](Drill& d) { d.Order(CTL_AIM, BETWEEN_THE_BAGS); }, [] { return Walks("ben"); }, HoldsInCover},
    {"CoverFire",
     [](Drill& d) {
       d.Put("enemy2", {-1, -14, 0});
       d.Order(CTL_FIRE, Chest("enemy2"));
       Mind("ben").situation.UpdateEnemy(Person("enemy2").gnt_player);
       Mind("ben").props.flags = 0;
     },
     [] { return HasOrder(TEAMCMD_COVER_FIRE) && Mind("ben").team_cmd.cover_fire_mark.active; },
     [] { return Suffers("enemy2"); }},
    {"Charge",
     [](Drill& d) {
       d.Put("enemy2", {0, -6, 0});
       d.Order(CTL_AIM, Chest("enemy2"));
     },
     [] { return HasOrder(TEAMCMD_CHARGE) && Walks("ben"); },
     [] { return HasOrder(TEAMCMD_HOLD) && Person("ben").pos.y > -14; }},
    {"Door",
     [](Drill&) {
       const s_SC_P_Ai_MainTask task{.id = 7, .pos = IN_THE_HUT, .radius = 1, .percent = 100};
       Mind("ben").main_task.SetMainTask(&task);
     },
     [] { return Mind("ben").door.IsPushing(); },
     [] { return !Mind("ben").main_task.id && Person("ben").pos.Dist(IN_THE_HUT) < 1; }},
    {"OnTheWayToGunSeatAndPatient",
     [](Drill& d) {
       SendToTheGun(d);
       SendToTheSeat(d);
       CallTheMedic(d);
     },
     [] { return Walks("ben") && Walks("carrier") && Walks("medic"); },
     [] { return HasFiredTheGun() && HasFiredFromTheSeat() && IsHealed(); }},
    {"AtTheGun", SendToTheGun, [] { return Mind("ben").gunner.target != nullptr; }, HasFiredTheGun},
    {"IntoTheSeat", SendToTheSeat, [] { return Person("carrier").link.GetSeat() != nullptr; }, HasFiredFromTheSeat},
    {"InTheTurret",
     [](Drill& d) {
       d.Put("ben", {20, -24, 0});
       d.Put("enemy1", {30, 4, 0});
       Mind("ben").errand.SpecTask_EnterVehicle(GM_vehicles.FindById(Thing("tank")), 1);
       // He takes the seat and settles for 2 seconds while still without sight, so the enemy
       // becomes a target only after that.
       d.Within(20, [] { return Person("ben").link.GetSeat() != nullptr; });
       d.Wait(2);
       Mind("ben").situation.UpdateEnemy(Person("enemy1").gnt_player);
       Mind("ben").props.flags = 0;
     },
     [] { return Mind("ben").gunner.target != nullptr; },
     [] { return Suffers("enemy1") && Person("ben").link.GetSeat(); }},
    {"KitAndAmmunition",
     [](Drill& d) {
       Person("player").inventory.ammo[RIFLE_ROUNDS] = 0;
       CallTheMedic(d);
       d.Press(CTL_AMMO);
     },
     [] { return HasErrand("medic", AI_TASK_HEAL, AI_STAGE_PREPARING) && Mind("carrier").errand.task; },
     [] { return IsHealed() && Person("player").inventory.GetAmmo(RIFLE_ROUNDS) && !Mind("carrier").errand.task; }},
    {"BodySearch", LeaveABody, [] { return Mind("ben").errand.task == AI_TASK_SEARCH_BODY && Walks("ben"); },
     [] { return HasErrand("ben", AI_TASK_SEARCH_BODY, AI_STAGE_FINISHING); }},
};

// Without the 0.001, a value of -0.0004 would print as -0.0 and one of 0.0004 as 0.0, and two
// equal places would read differently.
std::string Point(const c_Vector3& p) { return FMT_Text("(%.1f %.1f %.1f)", p.x + 0.001f, p.y + 0.001f, p.z + 0.001f); }
std::string Place(const c_GM_Hideout* hideout) { return hideout ? Point(hideout->sphere.center) : "-"; }
u32 Id(const c_GM_player* who) { return who ? who->GetNetID() : 0; }

// What the squad is about.
std::string Describe() {
  // People appear by net id and hideouts by place, since pointers could not be compared between
  // two programs.
  std::string text;
  for (const char* member : SQUAD) {
    const c_GM_pl_ai& ai = Mind(member);
    const c_GM_pl_ai_teamcmd& order = ai.team_cmd;
    text += FMT_Text("%s at %s link %d mode %d knows %d, ", member, Point(ai.player->pos), ai.player->link.type,
                     ai.mode, ai.situation.known.count);
    text += FMT_Text("order %d %d %d %d %s %s, ", order.mode, order.type, order.serial, Id(order.target),
                     Point(order.pos), Place(order.hideout));
    text += FMT_Text("task %d %d %d, ", ai.main_task.id, ai.main_task.state, Id(ai.main_task.player));
    if (ai.errand.task) text += FMT_Text("errand %d %d %d, ", ai.errand.task, ai.errand.stage, Id(ai.errand.target));
    text += FMT_Text("moves %d to %s %s, door %d, aims at %d\n", !ai.move.IsIdle(), Point(ai.move.way_target),
                     Place(ai.move.hideout), ai.door.active, Id(ai.gunner.target));
  }
  return text;
}

// A global, so that functions run by the other machine reach the game loaded there without
// capturing anything.
c_TST_Program program;

class SavedTask : public Drill, public testing::WithParamInterface<s_Case> {
 protected:
  static constexpr float PATIENCE = 40;
  c_TST_Machine other;  // made before the game starts here
};

TEST_P(SavedTask, GoesOnToItsEnd) {
  const s_Case& task = GetParam();
  task.begin(*this);
  ASSERT_TRUE(Within(PATIENCE, task.halfway)) << Describe();
  ASSERT_TRUE(GAM_SAV_Save("task.k3g", nullptr));

  // Captured whole, with no pointer into this program's memory. copy writes no end mark, so the
  // zeros from {} and the limit of 99 characters supply it.
  std::array<char, 100> file{};
  (written + "/task.k3g").copy(file.data(), file.size() - 1);
  ASSERT_TRUE(other.Do([file] { return program.Load(file.data(), 25); }));
  // Neither side has played a frame since the save or the load, so any difference comes from the
  // file.
  EXPECT_EQ(other.Do([] { return Describe(); }), Describe());
  EXPECT_TRUE(other.Do([done = task.done] {
    // 25 frames a second for 40 seconds is 1000 frames at most; done is asked once more after the
    // last.
    for (u32 frames = 25 * PATIENCE; frames && !done(); frames--) program.session->Frame();
    return done();
  })) << other.Do([] { return Describe(); });
  EXPECT_TRUE(other.Do([] { return program.Stop(); }) && other.End());
}

// The names become parts of test names, so each must be unique and made of letters and digits.
INSTANTIATE_TEST_SUITE_P(Squad, SavedTask, testing::ValuesIn(CASES), [](const auto& test) { return test.param.name; });

}  // namespace

/*
 * Puts soldiers into a level, gives them tasks, errands, orders or enemies, and lets the game run
 * until the wanted state shows or the time is up. The tests reach straight into a soldier's ai:
 * they set its main_task, team_cmd, errand or props and read the same fields later to see how far
 * he has got. A main task has ended when its id is zero again, an errand when its task is. Some
 * orders are repeated or overtaken by events on purpose, and two tests go on from a saved record.
 */
#include "engine/files/block_fields.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/ai/navigation/level_arrays.h"
#include "game/frame/save_and_load.h"
#include "game/net/core/network_game.h"
#include "game/scene/ai_array_nodes.h"
#include "game/scene/entity_list.h"
#include "game/script/functions/ai.h"
#include "game/script/functions/display.h"
#include "game/script/functions/player_weapons.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"
#include "tests/game/ai/mind/field.h"

TEST_F(Field, WalksToItsGoalInStepsAndTheHindmostGoFirst) {
  c_GM_player *const front = Soldier(RED, {12, -6, 0}, SOUTH), *const rear = Soldier(RED, {12, 0, 0}, SOUTH);
  const s_SC_P_Ai_MainTask task{.id = 7, .pos = {12, -16, 0}, .stepDist = 8, .radius = 2, .waitMin = 0.1f};
  front->ai->main_task.SetMainTask(&task);
  rear->ai->main_task.SetMainTask(&task);
  // Rear is 16 from the goal and front only 10, so front has to wait until rear has gone.
  EXPECT_FALSE(GM_level.AIGroup_CanStartMove(front));
  ASSERT_TRUE(Until([&] { return rear->ai->move.IsFollowingWay(); }));
  // One step of 8 from y 0 towards the goal at -16 ends at -8, so that is where the first leg
  // leads.
  EXPECT_NEAR(rear->ai->move.way_target.y, -8, 0.3);
  EXPECT_TRUE(Until([&] { return !Group(RED).HasMainTask(7); }, 60));
  EXPECT_LT(front->pos.Dist(task.pos), 2);
}

TEST_F(Field, NobodyWaitsForAComradeWhoCannotGoNow) {
  c_GM_player *const front = Soldier(RED, {12, -6, 0}, SOUTH), *const rear = Soldier(RED, {12, 0, 0}, SOUTH);
  const s_SC_P_Ai_MainTask task{.id = 7, .pos = {12, -16, 0}, .stepDist = 8, .radius = 2};
  front->ai->main_task.SetMainTask(&task);
  rear->ai->main_task.SetMainTask(&task);
  // Each state that keeps rear from walking is set and taken back by itself. The last check shows
  // that front waits again once rear is free.
  rear->ai->SetScriptMode(true);
  EXPECT_TRUE(GM_level.AIGroup_CanStartMove(front));
  rear->ai->SetScriptMode(false);
  rear->link.type = PL_LINK_GUN;
  EXPECT_TRUE(GM_level.AIGroup_CanStartMove(front));
  rear->link.type = PL_LINK_NONE;
  EXPECT_FALSE(GM_level.AIGroup_CanStartMove(front));
}

TEST_F(Field, ArrivesAtAPointAndBesideCoverThatLiesTooFarAside) {
  c_GM_player* const guard = Soldier(RED, {12, 0, 0}, SOUTH);
  // Only the first element names its type, which fixes the type of the list; the braces after it
  // are converted to the same pair.
  for (const auto& [place, radius] : {std::pair{c_Vector3{12, -5, 0}, 0.0f}, {c_Vector3{1, 1.6f, 0}, 1.0f}}) {
    Send(guard, place, radius);
    EXPECT_TRUE(Until([&] { return !guard->ai->main_task.id; }, 30)) << radius;
    EXPECT_LT(guard->pos.Dist(place), 1);
  }
  // The goal hangs 1.7 above the height he stands at, so he cannot get right to it; the task has
  // to end all the same.
  Send(guard, {12, -5, 1.7f});  // where somebody's head was
  EXPECT_TRUE(Until([&] { return !guard->ai->main_task.id; }, 15));
}

TEST_F(Field, TellsScriptsHowFarTheNearestEnemyIs) {
  c_GM_player *const soldier = Dummy(RED, {8, 0, 0}), *const enemy = Dummy(BLUE, {8, -10, 0});
  soldier->ai->situation.UpdateEnemy(enemy->gnt_player);
  float distance = 0;
  EXPECT_EQ(SC_P_Ai_Situation_GetNearest(soldier->gnt_player, 1, 20, &distance), enemy->gnt_player);
  EXPECT_NEAR(distance, 10, 0.1f);
}

TEST_F(Field, ChecksASuspiciousPlaceOnItsWay) {
  c_GM_player* const soldier = Soldier(RED, {12, 0, 0}, SOUTH);
  s_GM_AiFakeDanger& danger = *Group(RED).fake_dangers.emplace_back(std::make_unique<s_GM_AiFakeDanger>());
  danger = {.id = 1, .name = "bush", .check_left = 2, .total_time = 2, .pos = {16, -14, 1}};
  // The first step of 6 from y 0 ends at -6, the middle of this sphere, so the check begins there.
  danger.activation.spheres = {{{12, -6, 0}, 4}};
  const s_SC_P_Ai_MainTask task{.id = 7, .pos = {12, -16, 0}, .stepDist = 6, .radius = 1, .percent = 100};
  soldier->ai->main_task.SetMainTask(&task);
  ASSERT_TRUE(Until([&] { return danger.IsChecking(); }, 20));
  EXPECT_EQ(soldier->ai->mode, AI_DANGER);
  ASSERT_TRUE(Until([&] { return danger.IsDone(); }, 4));
  // He has stood still for the check: the goal at -16 is still about 10 away.
  EXPECT_NEAR(soldier->pos.y, -6, 1);

  EXPECT_TRUE(Group(RED).FakeDanger_Remove(1));
  EXPECT_TRUE(Until([&] { return !soldier->ai->main_task.id; }, 40));
}

TEST_F(Field, AnswersAboutScriptedMovesWaitForTheEndOfTheTick) {
  c_GM_pl_ai& ai = *Dummy(RED, {8, 0, 0})->ai;
  const c_Vector3 one{8, -3, 0}, other{10, 0, 0};
  ai.script_move.FromScript_MoveAt(&one, nullptr, 11);
  // Replaces the first move before any tick has run. The answer to that one, number 11 with result
  // 3, is therefore still queued, and the queue has to be empty by the time the second move has
  // ended.
  ai.script_move.FromScript_MoveAt(&other, nullptr, 12);
  ASSERT_EQ(ai.script_move.answers.size(), 1u);
  EXPECT_EQ(ai.script_move.answers[0].number, 11u);
  EXPECT_EQ(ai.script_move.answers[0].result, 3u);
  EXPECT_TRUE(Until([&] { return !ai.script_move.callback; }));
  EXPECT_TRUE(ai.script_move.answers.empty());
  EXPECT_LT(ai.player->pos.Dist(other), 0.5f);
}

TEST_F(Field, FollowsTeamCommands) {
  c_GM_player* const soldier = Soldier(RED, {10, -12, 0}, WEST, AI_PROP_NO_FIRE | AI_PROP_NO_SIGHT);
  c_GM_pl_ai_teamcmd& command = soldier->ai->team_cmd;
  command.SetMode(AI_TEAM_JOINED);
  // A finished command turns back into TEAMCMD_HOLD, which is how the test learns that he has
  // arrived.
  const auto holds = [&] { return command.type == TEAMCMD_HOLD; };
  for (const auto& [type, spot] : {std::pair{TEAMCMD_MOVE, c_Vector3{14, -14, 0}}, {TEAMCMD_SPRINT, {6, -15, 0}}}) {
    command.SetTask(type, &spot, nullptr, 1, nullptr);
    EXPECT_TRUE(Until(holds, 20)) << type;
    EXPECT_LT(soldier->pos.Dist(spot), 2) << type;
  }
  c_GM_player* const leader = Dummy(RED, {-4, -15, 0});
  command.SetTask(TEAMCMD_CHARGE, nullptr, leader, 2, nullptr);
  EXPECT_TRUE(Until([&] { return soldier->pos.Dist(leader->pos) < 2; }, 20));

  command.SetTask(TEAMCMD_FOLLOW, nullptr, leader, 3, nullptr);
  EXPECT_EQ(soldier->ai->main_task.player, leader);
  const s_SC_P_AI_WatchShoot watch{.player = leader->gnt_player, .time = 10};
  soldier->ai->SetWatchShoot(&watch);
  // Main task and watch both point at the leader and have to let go of him when he leaves the
  // game. The watch was to last 10 seconds and only one passes, so it cannot just have run out.
  GNT_main.client->RemovePlayer(leader->gnt_player, 0);
  Seconds(1);
  EXPECT_TRUE(holds() && !soldier->ai->main_task.player && !soldier->ai->watch_shoot.player);
}

TEST_F(Field, LooksWhomHeTalksToInTheFace) {
  c_GM_player *const soldier = Soldier(RED, {10, -10, 0}, WEST), *const comrade = Soldier(RED, {10, -8, 0}, WEST);
  s_SC_SpeechAdd line{
      .player = soldier->gnt_player, .text = u"The river", .duration = 3, .to_player = comrade->gnt_player};
  SC_Speech_Add(&line);
  // The line lasts 3 seconds, so after 2 he is still speaking. The comrade stands 2 north of him
  // at the same height, hence NORTH and a level view although he started facing WEST.
  Seconds(2);
  EXPECT_NEAR(soldier->view.yaw, NORTH, 0.2);
  EXPECT_NEAR(soldier->view.pitch, 0, 0.2);
}

TEST_F(Field, HealsAComradeAndTakesItsWeaponAgain) {
  c_GM_player *const medic = Soldier(RED, {10, -12, 0}, WEST), *const patient = Dummy(RED, {14, -8, 0});
  const c_weap* const rifle = medic->GetCurWeapon();
  const u32 kits = medic->inventory.GetAmmo(22);
  patient->health.Set(patient->health.Full() / 4);
  // No errand is given here: the medic has to notice by himself the comrade who starts with a
  // quarter of his health.
  EXPECT_TRUE(Until([&] { return patient->health.Now() > patient->health.Full() / 2; }, 30));
  EXPECT_EQ(medic->inventory.GetAmmo(22), kits - 1);
  // Compares pointers, so he must hold the very rifle he had before the treatment, not just one of
  // the kind.
  EXPECT_TRUE(Until([&] { return !medic->ai->errand.task && medic->GetCurWeapon() == rifle; }));
}

TEST_F(Field, WhomAScriptTakesOutOfPlayWhileHeIsTreatedDoesNotWakeUnseen) {
  c_GM_player *const medic = Dummy(RED, {10, -12, 0}), *const patient = Dummy(RED, {12, -12, 0});
  patient->pl_flags |= PL_COMA_ALLOWED | PL_NO_BLEEDING;
  // Damage of 1.2 times full health must end in a coma and not in death. The phase is checked
  // first because without a coma there would be nobody to wake.
  patient->Kill(nullptr, 0, patient->health.Full() * 1.2f);
  ASSERT_EQ(patient->GetPhase(), e_GM_pl_phase::coma);
  SC_P_Healing(medic->gnt_player, patient->gnt_player, 1);
  // No tick runs between the healing and this call, so the healing is still under way. Two seconds
  // later it must not have given him back a collision shape.
  SC_P_Derespawn(patient->gnt_player);
  Seconds(2);
  EXPECT_FALSE(patient->collision.shape) << "he would stand in everybody's way";
}

TEST_F(Field, HealsWhoLiesBesideTheGroundFromItsEdge) {
  constexpr float EDGE = 12;
  const s_NOD* const ground = BES_GetNodEntity(ED_ent_list.root_nod, "ground");
  for (const u32 vertex : static_cast<const s_AIA_PolyData*>(ground->data)->vertices) {
    c_POS& pos = *ED_ent_list.GetNod(vertex)->pos;
    // Cuts the ground off at x 12: a corner at 20 would move to 12, one at -20 would stay. The
    // patient at 15 then lies 3 beyond the edge.
    pos.SetPos(std::min(pos.transform->position.x, EDGE), pos.transform->position.y, 0);
  }
  // The corners have moved, so the ground for walking is built again before anybody is placed on
  // it.
  ASSERT_TRUE(GM_AIGA_Init());
  c_GM_player *const medic = Soldier(RED, {5, -8, 0}, EAST), *const patient = Dummy(RED, {EDGE + 3, -8, 0});
  patient->health.Set(patient->health.Full() / 4);
  medic->ai->errand.SpecTask_GotoHeal(patient);
  EXPECT_TRUE(Until([&] { return !medic->ai->errand.task; }, 20));
  EXPECT_GT(patient->health.Now(), patient->health.Full() / 2);
}

TEST_F(Field, BringsAmmunition) {
  constexpr u32 BOX = 61, SUPPLIES = 23, RIFLE_ROUNDS = 2;
  c_GM_player *const carrier = Soldier(RED, {10, -12, 0}, WEST), *const receiver = Dummy(RED, {12, -10, 0});
  carrier->inventory.AddWeapon(BOX);
  carrier->inventory.ammo[SUPPLIES] = 2;
  receiver->inventory.ammo[RIFLE_ROUNDS] = 0;
  carrier->ai->errand.SpecTask_GiveAmmo(receiver);
  EXPECT_TRUE(Until([&] { return !carrier->ai->errand.task; }));
  EXPECT_GT(receiver->inventory.GetAmmo(RIFLE_ROUNDS), 0u);
  EXPECT_EQ(carrier->inventory.GetAmmo(SUPPLIES), 1u);
}

static std::vector<u8> RecordOf(const c_GM_pl_ai& ai) {
  s_ByteWriter record;
  ai.Save(s_SAV_Writer{record});
  return record.bytes;
}

TEST_F(Field, ARecordReadsBackAsItWasAndADamagedOneLeavesAFreshMind) {
  c_GM_pl_ai& ai = *Soldier(RED, {16, -14, 0}, WEST, AI_PROP_NO_FIRE)->ai;
  ai.props.coverSearchMax = 0;
  Dummy(BLUE, {8, -14, 0});
  ai.team_cmd.SetMode(AI_TEAM_JOINED);
  // Waits until he has an entry to fire at and an area, so that the record describes a mind at
  // work and not a fresh one.
  ASSERT_TRUE(Until([&] { return ai.battle.shooting.fire_entry && ai.main_task.area; }));
  const std::vector<u8> record = RecordOf(ai);
  // A reader has to take the whole record: bytes left over count as failure, so Skip and Load must
  // both agree with Save about its length.
  const auto read = [&](const std::vector<u8>& bytes, auto reader) {
    s_ByteReader in(bytes);
    return reader(s_SAV_Reader{in}) && !in.Left();
  };
  const auto load = [&](const s_SAV_Reader& in) { return ai.Load(in); };
  EXPECT_TRUE(read(record, c_GM_pl_ai::Skip));
  EXPECT_TRUE(read(record, load));
  EXPECT_EQ(RecordOf(ai), record);

  // Nine bytes short, the load must fail and leave no known enemy behind, even though he was busy
  // with one.
  EXPECT_FALSE(read({record.begin(), record.end() - 9}, load));
  EXPECT_EQ(ai.situation.CountEnemies(), 0u);
  for (size_t at = 0; at < record.size(); at += 4) {
    // In a record of 3000 bytes the offsets 0 to 1100 and 2600 to 2996 are damaged, and those from
    // 1104 to 2596 are left out.
    if (at > 1100 && at + 400 < record.size()) continue;  // the lines of its log
    std::vector<u8> damaged = record;
    std::fill_n(&damaged[at], 4, 0xFF);
    // The result is not looked at, as some damaged numbers may still load. What counts is that
    // neither the load nor the tick after it breaks down.
    read(damaged, load);
    ai.DoTick(0.02f);
  }
}

TEST_F(Field, AFightAndATaskGoOnAfterLoading) {
  c_GM_player* const shooter = Soldier(RED, {16, -14, 0}, WEST, AI_PROP_NO_FIRE);
  c_GM_player* const walker = Soldier(RED, {-14, 2, 0}, SOUTH, AI_PROP_NO_SIGHT | AI_PROP_NO_RECEIVE | AI_PROP_DEAF);
  const c_GM_player* const enemy = Dummy(BLUE, {8, -14, 0});
  shooter->ai->props.coverSearchMax = 0;
  // Far away from everybody, so the peril disturbs nobody and only has to turn up again after
  // loading.
  const c_Vector3 far_off{90, 90, 0};
  const s_SC_AI_Peril peril{.point = &far_off, .radius = 3};
  Group(RED).Peril_Add(&peril);
  Send(walker, {-14, -10, 0});
  ASSERT_TRUE(Until([&] { return Knows(shooter, enemy) && walker->ai->move.IsFollowingWay(); }));
  // He was barred from firing until now so that the enemy is still alive when the game is saved.
  shooter->ai->props.flags = 0;
  // Pointers from before the load are of no use after it, so the ids are kept to find the
  // characters again.
  const u32 walker_id = walker->GetNetID(), enemy_id = enemy->GetNetID();

  ASSERT_TRUE(GAM_SAV_Save("fight.k3g", nullptr));
  ASSERT_TRUE(GAM_SAV_LoadFresh("fight.k3g"));
  ASSERT_TRUE(Until([&] { return GM_CharacterById(walker_id) && !GAM_SAV_IsLoading(); }));
  EXPECT_EQ(Group(RED).members.size(), 2u);
  ASSERT_EQ(Group(RED).perils.size(), 1u);
  EXPECT_EQ(Group(RED).perils[0].point, far_off);
  EXPECT_TRUE(Until([&] { return IsDead(GM_CharacterById(enemy_id)) && !Group(RED).HasMainTask(7); }, 40));
  EXPECT_NEAR(GM_CharacterById(walker_id)->pos.y, -10, 1);
}

// A gun at (-8, 0) that looks north, and a jeep.
class Range : public c_Field {
 protected:
  void SetUp() override { Open("levels\\range\\range.sco"); }
  static s_NOD* Nod(const char* name) { return BES_GetNodEntity(ED_ent_list.root_nod, name); }
};

TEST_F(Range, TakesAGunThatCoversTheEnemyFiresItAndGivesItUp) {
  c_GM_player* const gunner = Soldier(RED, {-11, -4, 0}, NORTH, AI_PROP_NO_FIRE);
  gunner->ai->props.mwpRange = 10;
  const c_GM_player* const enemy = Dummy(BLUE, {-10, 10, 0});
  ASSERT_TRUE(Until([&] { return gunner->ai->errand.task; }, 20));
  ASSERT_TRUE(Until([&] { return !gunner->ai->errand.task; }, 20));
  gunner->ai->errand.SpecTask_EnterMwp(GM_mwps.FindByNod(Nod("gun")));  // a script that has not seen him there yet
  ASSERT_TRUE(Until([&] { return gunner->link.type == PL_LINK_GUN; }, 1));
  EXPECT_FALSE(gunner->ai->errand.task) << "he would take it again after leaving";
  gunner->ai->props.flags = 0;
  EXPECT_TRUE(Until([&] { return IsHurt(enemy); }));
  gunner->ai->gunner.GiveUpGun();
  EXPECT_TRUE(Until([&] { return gunner->link.type == PL_LINK_NONE; }, 1));
}

TEST_F(Range, LeavesAGunAloneWhenTheEnemyHasGoneRoundItMeanwhile) {
  c_GM_player* const gunner = Soldier(RED, {-11, -4, 0}, NORTH, AI_PROP_NO_FIRE);
  gunner->ai->props.mwpRange = 10;
  c_GM_player* const enemy = Dummy(BLUE, {-10, 10, 0});
  ASSERT_TRUE(Until([&] { return gunner->ai->errand.task; }, 20));
  const c_Vector3 behind{-8, -10, 0};
  // The gun looks north from y 0 and the enemy now stands at y -10, so the errand begun for his
  // old place has lost its point.
  enemy->SetPos_FromScript(&behind, nullptr, nullptr, false);
  Frames(2);
  gunner->ai->situation.UpdateEnemy(enemy->gnt_player);
  EXPECT_FALSE(Until([&] { return gunner->link.type == PL_LINK_GUN; }, 10));
}

TEST_F(Range, GivesUpOnAGunThatIsRemovedAndFiresFromASeat) {
  c_GM_player* const soldier = Soldier(RED, {20, -5, 0}, NORTH);
  soldier->ai->errand.SpecTask_EnterMwp(GM_mwps.FindByNod(Nod("gun")));
  // The gun is about 28 away, so after half a second he is still on his way and the removal hits a
  // running errand.
  Seconds(0.5f);
  ASSERT_TRUE(soldier->ai->errand.task);
  ASSERT_TRUE(GM_mwps.RemoveFromScript(Nod("gun")));
  Frames(2);
  EXPECT_FALSE(soldier->ai->errand.task);

  const auto get_in = [&] { soldier->ai->errand.SpecTask_EnterVehicle(GM_vehicles.FindById(Nod("jeep")), 1); };
  get_in();
  ASSERT_TRUE(Until([&] { return !soldier->ai->errand.task; }, 20));
  get_in();  // a script that has not seen him sit yet
  EXPECT_TRUE(Until([&] { return soldier->link.type == PL_LINK_VEHICLE && soldier->link.seat == 1; }, 1));
  EXPECT_FALSE(soldier->ai->errand.task) << "he would get in again after leaving";
  const c_GM_player* const enemy = Dummy(BLUE, {17, 9, 0});
  // The same enemy is known before and after the mode is cleared. That he is hurt only afterwards
  // shows that it was the mode that held the shots back.
  Group(RED).stealth_mode = 1;
  soldier->ai->situation.UpdateEnemy(enemy->gnt_player);
  EXPECT_FALSE(Until([&] { return IsHurt(enemy); }, 3)) << "his group waits in ambush";
  Group(RED).stealth_mode = 0;
  EXPECT_TRUE(Until([&] { return IsHurt(enemy); }, 15));
  // The enemy joins the soldier's own side. His entry has to go at once, as no tick runs before
  // the check.
  enemy->gnt_player->ChangeSideGroupMember(RED, 0, GNT_MEMBER_ANY);
  EXPECT_FALSE(soldier->ai->situation.FindEntry(enemy)) << "he would go on shooting at his new comrade";

  const c_GM_player* const other = Dummy(BLUE, {15, 9, 0});
  const s_SC_P_AI_WatchShoot order{.flags = AI_ORDER_SHOOT, .player = other->gnt_player, .time = 10};
  // Without sight he does not find the target himself, so a hit is owed to the order. The wait of
  // 9 seconds ends before the order's 10.
  soldier->ai->props.flags = AI_PROP_NO_SIGHT;
  soldier->ai->SetWatchShoot(&order);
  EXPECT_TRUE(Until([&] { return IsHurt(other); }, 9));
}

TEST_F(Range, APassengerLooksAroundSlowlyAndKeepsAnEyeOnAnEnemyWhoHides) {
  c_GM_player* const passenger = Soldier(RED, {20, -5, 0}, NORTH, AI_PROP_NO_FIRE);
  const s_GM_pl_link& link = passenger->link;
  passenger->link.EnterVehicle(GM_vehicles.FindById(Nod("jeep")), 1, false);
  ASSERT_TRUE(Until([&] { return link.state == PL_SEAT_SEATED; }));
  Seconds(1);
  // The largest turn in one frame and the sum of all turns. Over 500 frames he must turn more than
  // 0.5 in total, yet less than 0.05 at a time: sitting still fails the first check, jerking the
  // second.
  float fastest = 0, way = 0;
  for (int frame = 0; frame < 500; frame++) {
    const float before = link.yaw;
    Frames(1);
    fastest = std::max(fastest, std::fabs(link.yaw - before));
    way += std::fabs(link.yaw - before);
  }
  EXPECT_GT(way, 0.5f);
  EXPECT_LT(fastest, 0.05f);

  const c_GM_player* const enemy = Dummy(BLUE, {22, 9, 0});
  passenger->ai->situation.UpdateEnemy(enemy->gnt_player);
  s_GM_pl_ai_vehicle& mind = passenger->ai->gunner;
  ASSERT_TRUE(Until([&] { return mind.target && std::fabs(link.yaw - mind.wish_yaw) < 0.01f; }));
  const float at_him = link.yaw;
  mind.repick_timer = 1;
  Dummy(RED, passenger->pos + (enemy->pos - passenger->pos) * 0.5f);  // in the line of fire
  ASSERT_TRUE(Until([&] { return !mind.target; }, 1));
  Seconds(0.3f);
  // With the target dropped he must go on looking to where the enemy was and not let his eyes
  // wander again.
  EXPECT_NEAR(link.yaw, at_him, 0.1f);
}

class Slope : public c_Field {
  void SetUp() override { Open("levels\\course\\course.sco"); }
};

TEST_F(Slope, LyingHeFiresStraightAtWhatHeIsToldTo) {
  c_GM_player* const soldier = Soldier(RED, {32, 0, 0.1f}, WEST);
  // He faces WEST at first and none of the three ways is west, so he has to turn for each order.
  for (const c_Vector3& way : {c_Vector3{0, 1, 0}, {1, 0, 0}, {0, -1, 0}}) {
    const u32 loaded = soldier->GetCurWeapon()->rounds[0];
    const s_SC_P_AI_WatchShoot order{
        .flags = AI_ORDER_SHOOT, .point = soldier->pos + way * 10, .time = 20, .stance = PL_PRONE};
    SC_P_Ai_SetWatchShoot(soldier->gnt_player, &order);
    EXPECT_TRUE(Until([&] { return soldier->GetCurWeapon()->rounds[0] != loaded; })) << way.x << " " << way.y;
    Seconds(2);
    c_Vector3 view;
    soldier->GetViewDir(&view);
    EXPECT_GT(view.Dot(way), 0.99f) << way.x << " " << way.y;
  }
}

class Lake : public c_Field {};

TEST_F(Lake, WhoeverIsUnderWaterDrowns) {
  Open("levels\\lakeside\\lakeside.sco");
  const c_Vector3 bed{34, 8, -2.9f};
  c_GM_vehicle* const jeep = GM_vehicles.FindById(BES_GetNodEntity(ED_ent_list.root_nod, "jeep"));
  s_Tesmor_obj_state sunken;
  // Reads the whole state and changes only the position, so everything else the jeep had is
  // written back as it was.
  ASSERT_TRUE(COM_Tesmor_GetState(jeep->root, &sunken));
  sunken.pos = {35, 13, -2.3f};
  COM_Tesmor_SetState(jeep->root, &sunken, 1);

  c_GM_player *const walker = Dummy(RED, bed), *const crawler = Dummy(RED, bed + c_Vector3{0, -2, 0});
  c_GM_player *const passenger = Dummy(RED, {0, 4, 0}), *const bather = Dummy(RED, {0, 6, 0});
  crawler->ai->script_mode_props.stance = PL_PRONE;
  passenger->link.EnterVehicle(jeep, 1, 1);
  for (const c_GM_player* const drowned : {walker, crawler, passenger}) {
    EXPECT_TRUE(Until([&] { return IsDead(drowned); }, 18)) << drowned->pos.z << " stance " << drowned->stance.now;
  }
  EXPECT_FALSE(IsHurt(bather));
}

TEST_F(Lake, WhoFightsInDeepWaterKeepsHisHeadOutOfIt) {
  Open("levels\\lakeside\\lakeside.sco");
  c_GM_player* const waist_deep = Soldier(RED, {23, -20, -1.07f}, SOUTH);
  c_GM_player* const neck_deep = Soldier(RED, {24.3f, -20, -1.56f}, SOUTH);
  // Takes no damage, so the two have a living enemy for the whole test.
  Dummy(BLUE, {23.3f, -32, -1.2f})->health.SetTakenFactor(0);
  // The one at -1.07 crouches to fight. The other stands half a unit deeper, at -1.56, and has to
  // stay upright, or his head would go under.
  ASSERT_TRUE(Until([&] { return waist_deep->stance.now == PL_CROUCH && neck_deep->ai->IsFighting(); }));
  const u32 loaded = neck_deep->GetCurWeapon()->rounds[0];
  for (int i = 0; i < 10; i++) {
    Seconds(0.5f);
    EXPECT_EQ(neck_deep->stance.now, PL_STAND);
    EXPECT_EQ(neck_deep->breath.held, 0);
  }
  EXPECT_TRUE(Until([&] { return neck_deep->GetCurWeapon()->rounds[0] != loaded; })) << "he only aims";
}

TEST_F(Lake, ASoldierBoardsTheBoatFromItsShore) {
  Open("levels\\lakeside\\lakeside.sco");
  c_GM_vehicle* const boat = GM_vehicles.FindById(BES_GetNodEntity(ED_ent_list.root_nod, "boat"));
  const c_GM_player* const soldier = Soldier(RED, {5, 4, 0}, NORTH);
  soldier->ai->errand.SpecTask_EnterVehicle(boat, 1);
  EXPECT_TRUE(Until([&] { return soldier->link.vehicle == boat; }, 20));
}

// The first mission, where scripts make the soldiers and give them their tasks.
class Camp : public c_Field {};

TEST_F(Camp, GuardsPatrolUntilTheySeeThePlayerAndThenShootHim) {
  ASSERT_TRUE(StartLevel("levels\\camp\\camp.sco"));
  ASSERT_TRUE(Until([] { return GM_CharacterInPlay(GM_LocalPlayer()) && Group(RED).members.size() == 4; }));
  const auto any_guard = [](auto test) {
    return std::ranges::any_of(Group(RED).members, [&](const c_GNT_player* guard) { return test(*guard->character); });
  };
  EXPECT_TRUE(
      Until([&] { return any_guard([](const c_GM_player& guard) { return guard.ai->move.IsFollowingWay(); }); }));

  c_GM_player* const player = GM_LocalCharacter();
  const c_Vector3 bridge{47, 0, 0.5f};
  player->SetPos_FromScript(&bridge, nullptr, nullptr, 0);
  EXPECT_TRUE(Until([&] { return any_guard([&](const c_GM_player& guard) { return Knows(&guard, player); }); }, 30));
  EXPECT_TRUE(Until([&] { return IsHurt(player); }, 20));
  player->health.SetTakenFactor(0);  // who lies dead needs no gun
  EXPECT_TRUE(
      Until([&] { return any_guard([](const c_GM_player& guard) { return guard.link.type == PL_LINK_GUN; }); }, 20));
}

TEST_F(Camp, WhoIsInTheRiverFollowsThePlayerToTheLand) {
  ASSERT_TRUE(StartLevel("levels\\camp\\camp.sco"));
  ASSERT_TRUE(Until([] { return GM_CharacterInPlay(GM_LocalPlayer()) && Group(RED).members.size() == 4; }));
  c_GM_player* const buddy = GNT_players->FindPlayerByName("buddy")->character;
  const c_Vector3 bank{5, 30, 0};
  GM_LocalCharacter()->SetPos_FromScript(&bank, nullptr, nullptr, 0);
  // From x 43 he has to get more than 5 towards the player, who waits at x 5, to pass 38.
  for (const float y : {60.0f, 1.9f, -3.0f}) {  // right beside the bridge too
    const c_Vector3 bed{43, y, -1.3f};
    buddy->SetPos_FromScript(&bed, nullptr, nullptr, 0);
    EXPECT_TRUE(Until([&] { return buddy->pos.x < 38; }, 30)) << y << ": " << buddy->pos.x << " " << buddy->pos.y;
  }
}

TEST_F(Camp, GuardsGoOnFiringAtWhoSitsInAStoppedJeepAndHisComradeStaysOutOfIt) {
  ASSERT_TRUE(StartLevel("levels\\camp\\camp.sco"));
  ASSERT_TRUE(Until([] { return GM_CharacterInPlay(GM_LocalPlayer()) && Group(RED).members.size() == 4; }));
  c_GM_player *const driver = GM_LocalCharacter(), *const buddy = GNT_players->FindPlayerByName("buddy")->character;
  c_GM_vehicle* const jeep = GM_vehicles.Get(0);
  s_Tesmor_obj_state on_bridge;
  ASSERT_TRUE(COM_Tesmor_GetState(jeep->root, &on_bridge));
  on_bridge.pos = {44, 0, 1};
  COM_Tesmor_SetState(jeep->root, &on_bridge, 1);
  // Full is raised first so that Restore fills him up to the new value; he can then be shot at for
  // long without dying.
  driver->health.SetFull(1e5f);
  driver->health.Restore();
  driver->link.EnterVehicle(jeep, 0, 1);
  buddy->link.EnterVehicle(jeep, 1, 1);
  ASSERT_TRUE(Until([&] { return IsHurt(driver); }, 20));
  ASSERT_TRUE(Until([&] { return buddy->link.type == PL_LINK_NONE; }, 20));

  SC_P_Vehicle_Leave(driver->gnt_player);
  Seconds(1.5f);
  // Uses the state kept from before with x 41 instead of 44, which also undoes whatever else has
  // moved the jeep since.
  on_bridge.pos.x -= 3;  // it has rolled a little
  COM_Tesmor_SetState(jeep->root, &on_bridge, 1);
  driver->link.EnterVehicle(jeep, 0, 1);
  EXPECT_FALSE(Until([&] { return buddy->link.type == PL_LINK_VEHICLE; }, 15));

  const auto heeds_buddy = [&](const c_GNT_player* guard) { return Knows(guard->character, buddy); };
  EXPECT_TRUE(Until([&] { return std::ranges::none_of(Group(RED).members, heeds_buddy); }, 45)) << "he can't die";
  // The driver was hurt long ago, so his health is filled up again; only then does IsHurt speak of
  // new shots.
  driver->health.Restore();
  EXPECT_TRUE(Until([&] { return IsHurt(driver); }));
}

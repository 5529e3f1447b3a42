// Soldiers who are sent over stairs, hills, ditches, from crates and edges, and to where they can't get.
#include "bench/play/measure.h"

#include "game/script/functions/ai.h"

// Sends soldiers by script to a place, lets the game run, and judges by their position whether
// they got there. Sent does it for one soldier: the player is befriended first, then the soldier
// is made, put into script mode and given his order. Stairs gives such orders itself to four men,
// and Beyond uses a main task that follows the player instead. The index i seeds the game and
// picks the places.
static c_GM_player* Sent(c_Game& game, c_Vector3 from, c_Vector3 to, c_GM_Hideout* hideout = nullptr) {
  BefriendPlayer();
  c_GM_player* const soldier = Soldier(game, 1, from);
  SC_P_Ai_SetScriptMode(soldier->gnt_player, 1);
  SC_P_Ai_MoveAt(soldier->gnt_player, &to, hideout, 0);
  return soldier;
}

// Four at once, up and down again.
static void Stairs(u32 i) {
  c_Game game("roofs", i);
  BefriendPlayer();
  std::vector<c_GM_player*> men;
  for (int k = 0; k < 4; k++) men.push_back(Soldier(game, 1, {1.5f + 1.5f * k, -2 - 0.7f * (i % 3), 0}));
  for (const bool up : {true, false}) {
    // Both the order and the check take the goal from here, so they can't drift apart. Upstairs
    // the men stand 2 m from each other, below 1.5 m.
    const auto goal = [&](int k) {
      return up ? c_Vector3{1 + 2.0f * k, 1 + float(i % 3), 3} : c_Vector3{1.5f + 1.5f * k, -2.5f, 0};
    };
    for (int k = 0; k < 4; k++) {
      SC_P_Ai_SetScriptMode(men[k]->gnt_player, 1);
      const c_Vector3 to = goal(k);
      SC_P_Ai_MoveAt(men[k]->gnt_player, &to, nullptr, 0);
    }
    game.Seconds(40);
    // The distance includes height: a man right below his goal on the upper floor is 3 m off and
    // fails.
    for (int k = 0; k < 4; k++) Count("soldiers who don't get up or down stairs", men[k]->pos.Dist(goal(k)) > 1);
  }
}

static void Ceilings(u32 i) {
  c_Game game("roofs", i);
  const c_Vector3 roof = i % 2 ? c_Vector3{20, 10, 3} : c_Vector3{-9, -7, 3};
  // Starts on the ground below, 6 m off for the first four and 1 m for the rest. With i 5 that is
  // about 21.4,9,0 under the roof at 20,10,3.
  const c_Vector3 from = roof + c_Vector3{std::sin(i * 1.5f) * 1.5f, i < 4 ? -6.0f : -1.0f, -3};
  const c_GM_player* const soldier = Sent(game, from, roof, GM_entities.FindNearestHideout(roof, 0.3f));
  game.Seconds(20);
  // Here arriving is the failure: on the ground his height stays near 0, and above 1 he has come
  // up through the roof.
  Count("soldiers who get through a ceiling", soldier->pos.z > 1);
}

// The last two places lie below a bridge: nobody is sent there.
static void Hills(u32 i) {
  c_Game game("hills", i);
  static const c_Vector3 places[] = {{-17, 0, 0},    {-12, 5, 0.9f}, {-8.5f, 8, 1.8f},    {0, -6, 0},
                                     {7, -8, -1.8f}, {15, 3, 0},     {7.5f, 0.4f, -1.8f}, {8, 1.5f, -1.8f}};
  // Places 6 and 7 serve only as starts, so these two games have six walks and the others five.
  for (u32 k = 0; k < 6; k++) {
    if (k == i) continue;
    const c_GM_player* const soldier = Sent(game, places[i], places[k]);
    const bool arrives = game.Until([&] { return soldier->pos.DistXY(places[k]) < 1; }, 25);
    Count("soldiers who don't get over a hill or out of a ditch", !arrives);
    // He is done with before the next one is made; the pointer isn't used after this.
    SC_P_Release(soldier->gnt_player);
  }
}

static void Edges(u32 i) {
  c_Game game("roofs", i);
  static const c_Vector3 places[] = {{5, -5, 1},      {5.4f, -4.6f, 1}, {95.2f, 60, 0},    {96.5f, 65, 0},
                                     {98, 70, 0},     {-11.6f, -7, 0},  {9.3f, 3, 0},      {7.1f, -9, 0},
                                     {4.4f, 4.6f, 0}, {2.1f, 5.4f, 0},  {-8.2f, -9.6f, 0}, {3.5f, -3.6f, 0}};
  // Places with x above 90 are left by 10 m in x, the others by 12 m in y, and the goal is on the
  // ground: from 5,-5,1 to 5,-17,0.
  const c_Vector3 to =
      places[i] + c_Vector3{places[i].x > 90 ? -10.0f : 0, places[i].x > 90 ? 0 : -12.0f, -places[i].z};
  const c_GM_player* const soldier = Sent(game, places[i], to);
  game.Seconds(20);
  Count("soldiers on crates, at edges and walls who can't leave", soldier->pos.DistXY(to) > 1);
}

// The player goes where no soldier can walk, a river say: they come along beside it.
static void Beyond(u32 i) {
  c_Game game("roofs", i);
  BefriendPlayer();
  c_GM_player *const me = GNT_players->local_character, *const soldier = Soldier(game, 1, {85, -20, 0});
  const c_Vector3 at{97 + 2.0f * i, 40, 0};
  me->SetPos_FromScript(&at, nullptr, nullptr, 0);
  const s_SC_P_Ai_MainTask follow{
      .id = 7, .player = me->gnt_player, .pos = {}, .stepDist = 20, .arriveDist = 5, .arriveHeight = 2, .percent = 100};
  SC_P_Ai_SetMainTask(soldier->gnt_player, &follow);
  game.Seconds(60);
  // Measured from a fixed point and not from the player, who with i 9 stands 21 m beyond it.
  Count("soldiers who stay behind who leaves the walkable area", soldier->pos.DistXY({94, 40, 0}) > 8);
}

int main(int count, char** words) {
  return Measure(count, words,
                 {{"beyond", 10, Beyond},
                  {"stairs", 6, Stairs},
                  {"ceilings", 8, Ceilings},
                  {"hills", 8, Hills},
                  {"edges", 12, Edges}});
}

// Soldiers who are put where no walkable area is, or right on a slope or beside a wall: they stay, fight and get help.
#include "bench/play/measure.h"

#include <array>
#include <ctime>

#include "game/script/functions/ai.h"
#include "tests/drive/machine.h"

// Places soldiers on towers, roofs, stairs and slopes or sends them there, and counts who leaves,
// gets stuck or doesn't fire. What may show briefly is gathered once a second into one flag per
// man, and the flags are counted when the time is up. The levels name their guards "guard",
// "guard#1" and so on, which is how they are found again. Grenades is different: it counts how
// long frames take, and for that it plays the same game three times.
static std::string Guard(int number) { return number ? "guard#" + std::to_string(number) : "guard"; }

static c_GM_player* PutMe(c_Vector3 at) {
  // No time passes in here, so the caller has to play on before anybody can react to him.
  c_GM_player* const me = GNT_players->local_character;
  Toughen(*me);
  me->SetPos_FromScript(&at, nullptr, nullptr, 0);
  return me;
}

static c_GM_player* Target(c_Game& game, c_Vector3 at) {
  BefriendPlayer();
  c_GM_player* const target = Soldier(game, 2, at);
  target->ai->SetScriptMode(true);
  // He neither sees, hears nor fires, and he outlasts being shot at. If the other one doesn't
  // fire, it isn't because his target fought back, walked off or died.
  target->ai->props.flags = AI_PROP_NO_SIGHT | AI_PROP_DEAF | AI_PROP_NO_FIRE;
  Toughen(*target);
  return target;
}

// Two on towers, two on flat roofs, one on a block, with cover on the ground. The player comes from all sides.
static void Guards(u32 i) {
  c_Game game("roofs", i);
  game.Seconds(1);
  // Steps of 0.8 on a circle of 25 m around (4, 0) take nine games once round.
  c_GM_player* const me = PutMe({4 + 25 * std::sin(i * 0.8f), 25 * std::cos(i * 0.8f), 0});
  game.Do("hold fire 0.3");  // so that they look his way
  bool fires[5] = {}, leaves[5] = {};
  int sees[5] = {};  // for so many seconds
  for (int second = 0; second < 40; second++) {
    game.Seconds(1);
    for (int k = 0; k < 5; k++) {
      const c_GM_player* const guard = Person(Guard(k).c_str());
      fires[k] |= guard && HasFired(*guard);
      sees[k] += guard && SC_P_Ai_CanSeePlayer(guard->gnt_player, me->gnt_player, 100);
      // A guard who is no longer in play counts as having left, just as one who is below 2 m.
      leaves[k] |= !guard || guard->pos.z < 2;
    }
  }
  for (int k = 0; k < 5; k++) {
    Count("guards on towers and roofs who leave them in a fight", leaves[k]);
    // Whoever saw the player for 10 s or less had little chance to fire and is left out of this
    // row altogether.
    if (sees[k] > 10) Count("guards on towers and roofs who never fire at whom they see", !fires[k]);
  }
}

static void Upstairs(u32 i) {
  c_Game game("roofs", i);
  game.Seconds(1);
  PutMe({4 + i * 0.3f, 1 + i * 0.3f, 3});
  bool fires[2] = {};
  for (int second = 0; second < 15; second++) {
    game.Seconds(1);
    // These are "guard#6" and "guard#7". If one isn't in play his flag stays false, and he counts
    // as not firing.
    for (const int k : {0, 1})
      if (const c_GM_player* const guard = Person(Guard(6 + k).c_str())) fires[k] |= HasFired(*guard);
  }
  for (const bool one : fires) Count("guards upstairs who don't fire at who comes up", !one);
}

// Exactly where a level's text says, while an enemy stands in the open.
static void Slopes(u32 i) {
  // The first eight places belong to the level with hills and the others to the one with roofs.
  const bool on_hill = i < 8;
  c_Game game(on_hill ? "hills" : "roofs", i);
  BefriendPlayer();
  static const struct {
    c_Vector3 guard, enemy;
  } places[] = {{{-13, 3, 0.45f}, {-13, 14, 0.5f}}, {{-12, 3, 0.9f}, {-12, 14, 1}},
                {{-5, 3, 0.9f}, {-5, 14, 1}},       {{-4, 3, 0.45f}, {-4, 14, 0.5f}},
                {{4, 3, -0.6f}, {4, 14, -0.5f}},    {{5, 3, -1.2f}, {5, 14, -1}},
                {{10, 3, -1.2f}, {10, 14, -1}},     {{11, 3, -0.6f}, {11, 14, -0.5f}},
                {{7.2f, -10, 0}, {12, 0, 0}},       {{-11.6f, -7, 0}, {-14, 8, 0}},
                {{2.8f, -10, 0}, {0, -22, 0}},  // beside walls
                {{3, 5.4f, 0.5f}, {8, 2, 0}},       {{3.6f, 5.4f, 1}, {8, 2, 0}},
                {{5, 5.4f, 1.8f}, {8, 2, 3}}};  // on stairs
  Target(game, places[i].enemy);
  const c_Vector3 way = places[i].enemy - places[i].guard;
  // Heading 0 looks along y, hence x comes first in atan2. For i = 8 the way is (4.8, 10) and the
  // heading about 0.45. The enemy is made earlier, so he is there when the guard comes into play.
  const c_GM_player* const guard = Soldier(game, 1, places[i].guard, std::atan2(way.x, way.y));
  Count("soldiers put on slopes, stairs, by walls who never fire", !game.Until([&] { return HasFired(*guard); }, 20));
}

// Of the first guard one place lies on a roof; the second lacks his first place, the third one between.
static void Rounds(u32 i) {
  c_Game game("rounds", i);
  const c_Vector3 places[][2] = {
      {{-14, -6, 0}, {-6, -6, 0}}, {{-2, 4, 0}, {2, 4, 0}}, {{6, 4, 0}, {10, 4, 0}}, {{14, 4, 0}, {14, -4, 0}}};
  bool comes[4][2] = {};
  // The first minute isn't looked at, so that standing where he was put at the start doesn't pass
  // for a round.
  game.Seconds(60);
  for (int second = 0; second < 60; second++) {
    game.Seconds(1);
    for (int k = 0; k < 8; k++)
      if (const c_GM_player* const guard = Person(Guard(k / 2).c_str()))
        comes[k / 2][k % 2] |= guard->pos.Dist(places[k / 2][k % 2]) < 1.6f;
  }
  for (const auto& one : comes) Count("guards whose round ends or leaves places out", !one[0] || !one[1]);
}

static void Medics(u32 i) {
  c_Game game("roofs", i);
  BefriendPlayer();
  static const struct {
    c_Vector3 patient, medic;
    bool is_near;
  } places[] = {{{60, 30, 0}, {50, 30, 0}, true},      {{5.2f, -4.6f, 1}, {5, -1.5f, 0}, true},
                {{-9, -8, 0}, {-9, -15, 0}, true},     {{3, 1, 3}, {3, -6, 0}, true},
                {{96, 50, 0}, {85, 50, 0}, true},      {{97, 45, 0}, {85, 45, 0}, true},
                {{97.5f, 40, 0}, {85, 40, 0}, true},   {{98, 35, 0}, {85, 35, 0}, true},  // beside the area
                {{4, -11, 2.4f}, {4, -18, 0}, false},  {{6, -9, 2.4f}, {12, -9, 0}, false},
                {{-30, -30, 6}, {-30, -40, 0}, false}, {{-28, -32, 6}, {-20, -30, 0}, false}};
  c_GM_player* const patient = Soldier(game, 1, places[i].patient);
  c_GM_player* const medic = Soldier(game, 1, places[i].medic, 0, MEDKIT);
  SC_P_MakeDamage(patient->gnt_player, 1000);
  // The patient gets a second to go down before the medic is sent to him.
  game.Seconds(1);
  SC_P_Ai_GotoHeal(medic->gnt_player, patient->gnt_player);
  // An errand that ends is enough here, whether he has helped or given up. If it is still set
  // after 40 s, he stands about.
  game.Until([&] { return !medic->ai->errand.task; }, 40);
  Count("medics who stand about for good", medic->ai->errand.task != 0);
  // Back in the phase alive means that he was helped. Where is_near is false this isn't asked for,
  // and the medic just has to come to an end.
  if (places[i].is_near) Count("medics who don't help who lies near", patient->GetPhase() != e_GM_pl_phase::alive);
}

// He stands where nobody can get: those who follow him wait at its foot.
static void Above(u32 i) {
  c_Game game("roofs", i);
  BefriendPlayer();
  static const c_Vector3 tops[] = {{-15, 12, 4}, {20, 10, 3}, {5, -10, 2.4f}};
  const c_GM_player* const me = PutMe(tops[i % 3]);
  c_GM_player* men[3];
  for (int k = 0; k < 3; k++) {
    men[k] = Soldier(game, 0, {1.5f * static_cast<float>(k + i), -50, 0});
    SC_P_Ai_TeamCmds_Set(men[k]->gnt_player, 2);
    SC_P_Ai_TeamCmd_SetModeFollow(men[k]->gnt_player);
  }
  game.Seconds(40);
  bool leaves[3] = {};
  for (int second = 0; second < 20; second++) {
    game.Seconds(1);
    // The distance leaves height out, as they can't get up to him. They have had 40 s to come from
    // 50 m south of the middle.
    for (int k = 0; k < 3; k++) leaves[k] |= men[k]->pos.DistXY(me->pos) > 15;
  }
  for (const bool one : leaves) Count("comrades who don't stay with who stands on a tower or a roof", one);
}

// A level's script sends those of the rounds elsewhere. In each other game somebody hits them there.
static void Posts(u32 i) {
  constexpr float NEAR = 2, POSTED = 30;
  c_Game game("rounds", i);
  BefriendPlayer();
  // The guards are taken out of their rounds after 5, 8, 11 or 14 s, each time at another point of
  // the way.
  game.Seconds(5 + 3 * static_cast<float>(i));
  const c_Vector3 posts[] = {{-10, -12, 0}, {0, -10, 0}, {8, 10, 0}, {15, 0, 0}};
  c_GM_player* guards[std::size(posts)];
  for (size_t k = 0; k < std::size(posts); k++)
    Send(guards[k] = Person(Guard(static_cast<int>(k)).c_str()), posts[k], NEAR);
  game.Seconds(20);
  bool is_there[std::size(posts)];
  for (size_t k = 0; k < std::size(posts); k++) {
    // One metre more than the radius they were sent with is allowed, so 3 m, both now and after
    // the 30 s.
    is_there[k] = guards[k]->pos.Dist(posts[k]) < NEAR + 1;
    if (i % 2) SC_P_MakeDamage(guards[k]->gnt_player, 5);
  }
  game.Seconds(POSTED);
  // It counts as wrong if he hadn't arrived after 20 s, even if he is there at the end.
  for (size_t k = 0; k < std::size(posts); k++)
    Count("guards who don't stay where a level's script sends them",
          !is_there[k] || guards[k]->pos.Dist(posts[k]) > NEAR + 1);
}

using t_Frames = std::array<double, 100>;  // seconds that each has taken

static t_Frames GrenadeOnRoof(u32 i) {
  c_Game game("roofs", i);
  BefriendPlayer();
  static const c_Vector3 roofs[] = {{-9, -7, 3},   {20, 10, 3},   {5, -10, 2.4f},
                                    {-30, -30, 6}, {-28, -32, 6}, {-31, -27, 6}};
  for (int k = 0; k < 3; k++) Soldier(game, 2, roofs[i] + c_Vector3{k - 1.0f, k % 2 - 0.5f, 0});
  game.Seconds(1);
  s_SC_AI_MovingPeril grenade{
      .side = 3, .start = roofs[i] + c_Vector3{0.3f, 0.2f, 0.1f}, .velocity = {}, .radius = 7, .reach = {10, 12}};
  const float life = 4;
  // The float's bits are copied as they are; an assignment might convert the number. Its 4 s are
  // as long as the 100 frames that are timed below.
  memcpy(&grenade.values[0], &life, sizeof life);
  SC_AI_MovingPeril_Create(&grenade);
  const auto seconds = [] {  // of this process alone: others play meanwhile
    timespec now;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return now.tv_sec + now.tv_nsec * 1e-9;
  };
  t_Frames frames;
  for (double& frame : frames) {
    const double before = seconds();
    game.session->Frame();
    frame = seconds() - before;
  }
  return frames;
}

// On a busy machine any frame may take long once, but not the same one in each of three equal games.
static void Grenades(u32 i) {
  t_Frames least;
  // A second is far above the limit, so the first turn replaces it in any ordinary frame.
  least.fill(1);
  for (int turn = 0; turn < 3; turn++) {
    // A process can play one c_Game, so each turn gets a machine of its own, which hands back the
    // times.
    const t_Frames frames = c_TST_Machine().Do([i] { return GrenadeOnRoof(i); });
    std::ranges::transform(least, frames, least.begin(), [](double a, double b) { return std::min(a, b); });
  }
  // If a frame takes 35, 12 and 13 ms in the three turns, 12 remains and nothing is wrong; 25, 24
  // and 30 ms leave 24, which counts.
  for (const double frame : least) Count("frames above 20 ms at a grenade on a roof", frame > 0.02);
}

int main(int count, char** words) {
  // "slopes", "medics" and "grenades" use the game's number as an index into their tables, so 14,
  // 12 and 6 are the lengths of those and mustn't grow without them.
  return Measure(count, words,
                 {{"guards", 9, Guards},
                  {"upstairs", 6, Upstairs},
                  {"slopes", 14, Slopes},
                  {"rounds", 3, Rounds},
                  {"posts", 4, Posts},
                  {"medics", 12, Medics},
                  {"above", 12, Above},
                  {"grenades", 6, Grenades}});
}

// "Squad drill": who leads his men wins, who goes alone has a hard time.
#include "bench/play/measure.h"

class c_Drill : public c_Game {
 public:
  // The base class loads the scene first, which is why the player can be looked up by name here.
  // He must be in it, as the result is dereferenced.
  explicit c_Drill(u32 seed) : c_Game("drill", seed), me(*Person("player")) {}

  static bool IsFit(const char* who) { return IsAlive(Person(who)); }
  static bool IsWon() { return !IsFit("enemy1") && !IsFit("enemy2") && !IsFit("enemy3"); }
  // True once the player or an enemy is hurt or gone. Wounds of his comrades don't count.
  static bool HasBegun() {
    return std::ranges::any_of(std::vector{"player", "enemy1", "enemy2", "enemy3"}, [](const char* who) {
      const c_GM_player* const character = Person(who);
      return !character || character->health.Now() < character->health.Full();
    });
  }
  // False: the player has fallen before, or it takes too long.
  bool Wins(float seconds) {
    // Ends at once when either side is down. The result is asked afresh, so time running out and a
    // win in which he falls too both give false.
    Until([] { return IsWon() || !IsFit("player"); }, seconds);
    return IsWon() && IsFit("player");
  }
  // Sends the squad against the first enemy who is still up.
  const char* Attack(u32 command) {
    const char* enemy = "enemy1";
    // Moves on as long as the chosen one is down: with the first two fallen, enemy goes to enemy2
    // and then to enemy3. If all are down it stays at enemy3, so callers test IsWon before.
    for (const char* other : {"enemy2", "enemy3"})
      if (!IsFit(enemy)) enemy = other;
    me.team_cmd._Cmd(command, nullptr, Person(enemy));
    return enemy;
  }

  c_GM_player& me;
};

static void Alone(u32 i) {
  c_Drill drill(i);
  drill.Seconds(2);
  const c_Vector3 places[] = {{0, -10, 0}, {-25, -5, 0}, {25, -5, 0}, {-35, 15, 0}};
  const c_Vector3& start = places[i % std::size(places)];
  drill.Do("run " + std::to_string(start.x) + "," + std::to_string(start.y));
  drill.Until([&] { return drill.me.pos.DistXY(start) < 1; }, 30);
  drill.Do("hunt");
  bool is_told = false;
  drill.Until(
      [&] {
        // Notes the hint on each look and keeps it, as the text may vanish again. It is read
        // before HasBegun, so a hint that shows in the same look as the first hit is in time.
        is_told |= drill.session->Driver()->HasText("cover fire");
        return drill.HasBegun();
      },
      60);
  Count("players who read how to attack only after the first hit", !is_told);
  // Here a win is what counts against the drill: the squad got no order.
  Count("drills that somebody wins without an order", drill.Wins(120));
}

// As the hints have it: to the sandbags, from there cover fire, and a charge. He waits behind the hut.
static void Led(u32 i) {
  c_Drill drill(i);
  drill.Seconds(2);
  const c_Vector3 bags{i % 2 ? 4.0f : -4.0f, -9.5f, 0};
  drill.me.team_cmd._Cmd(TEAMCMD_MOVE, &bags, nullptr);
  drill.Do("walk -12,-28.5");
  drill.Seconds(12);
  // Even turns order cover fire, odd ones a charge. A turn ends when its target or the player
  // falls, or after 20 seconds, and the next Attack picks whoever is still up.
  for (u32 turn = 0; turn < 8 && !drill.IsWon() && drill.IsFit("player"); turn++) {
    const char* const enemy = drill.Attack(turn % 2 ? TEAMCMD_CHARGE : TEAMCMD_COVER_FIRE);
    drill.Until([&] { return !drill.IsFit(enemy) || !drill.IsFit("player"); }, 20);
  }
  // The fight is over by now, so Wins mainly reads the result and gives one more second.
  Count("drills that are lost although the squad attacks", !drill.Wins(1));
}

// All lessons, then with his men to the sandbags.
static void Learn(c_Drill& drill, const std::string& place_at_bags) {
  // The orders come in the sequence move, follow, medic, each with time to be carried out. The
  // squad follows before the run, so that it comes along to the sandbags.
  const c_Vector3 aside{-5, -18, 0};
  drill.Seconds(3);
  drill.me.team_cmd._Cmd(TEAMCMD_MOVE, &aside, nullptr);
  drill.Seconds(6);
  drill.me.team_cmd._Cmd(TEAMCMD_FOLLOW, nullptr, &drill.me);
  drill.Seconds(8);
  drill.Do("key J 0.1");  // calls the medic
  drill.Seconds(5);
  drill.Do("run " + place_at_bags);
  drill.Seconds(8);
}

static void Taught(u32 i) {
  c_Drill drill(i);
  // The place goes by i % 3 and his own part in the fight by i % 2, so six runs cover all pairs.
  // Run 4 stands at -4,-10.2 and doesn't shoot himself.
  Learn(drill, i % 3 == 0 ? "0,-12" : i % 3 == 1 ? "-4,-10.2" : "4,-10.2");
  drill.Do("hold crouch 0.1");
  drill.Seconds(1);
  for (u32 turn = 0; turn < 12 && !drill.IsWon() && drill.IsFit("player"); turn++) {
    drill.Attack(turn % 2 ? TEAMCMD_CHARGE : TEAMCMD_COVER_FIRE);
    if (i % 2) drill.Do("fight 15 60");
    // Unlike in Led, the fall of one enemy doesn't end the turn. The order for the next comes when
    // the 15 seconds are over, which is also how long his own fight step is set.
    drill.Until([&] { return drill.IsWon() || !drill.IsFit("player"); }, 15);
  }
  Count("drills lost by who does what he is told", !drill.Wins(1));
}

// He gives the order from behind the sandbags.
static void Cover(u32 i) {
  c_Drill drill(i);
  const char* const places[] = {"-4,-10.2", "4,-11.5", "0,-12", "-4,-13", "4,-14.5", "0,-16"};
  Learn(drill, places[i % std::size(places)]);
  drill.Do("hold crouch 0.1");
  drill.Seconds(2);
  drill.Attack(TEAMCMD_COVER_FIRE);
  // A comrade who has fallen doesn't count, even if he fired before.
  const auto has_fired = [](const char* who) { return c_Drill::IsFit(who) && HasFired(*Person(who)); };
  Count("orders for cover fire after which nobody fires for 15 s",
        !drill.Until([&] { return has_fired("ben") || has_fired("medic") || has_fired("carrier"); }, 15));
}

static void Eyes(u32 i) {
  c_Drill drill(i);
  Learn(drill, i % 2 ? "-4,-11.2" : "4,-11.2");
  drill.Do("face 0,31,1.5");
  drill.Seconds(2);
  c_Vector3 eye, view;
  drill.me.GetWorldViewPos(&eye);
  drill.me.GetViewDir(&view);
  // Height is taken out before normalizing, so that looking up or down doesn't shorten the view
  // against the flat way to a comrade.
  view.z = 0;
  view.Normalize();
  const auto is_before_eyes = [&](const char* who) {
    c_Vector3 way = Person(who)->pos - drill.me.pos;
    way.z = 0;
    // 0.94 is the cosine of about 20 degrees. Somebody 1.5 ahead and 0.5 aside is in the way,
    // since 1.5 is more than 0.94 * 1.58; at 0.6 aside he no longer is. Multiplying instead of
    // dividing also copes with a distance of 0.
    return way.Length() < 2 && way.Dot(view) > 0.94f * way.Length();
  };
  Count("players before whose eyes a comrade takes cover",
        is_before_eyes("ben") || is_before_eyes("medic") || is_before_eyes("carrier"));
}

int main(int count, char** words) {
  return Measure(
      count, words,
      {{"alone", 24, Alone}, {"led", 24, Led}, {"taught", 36, Taught}, {"cover", 24, Cover}, {"eyes", 24, Eyes}});
}

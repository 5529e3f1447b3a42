// Vehicles over what lies in their way, and people who get in, out and under them.
#include "bench/play/measure.h"

#include <cmath>

#include "engine/desktop/driver.h"
#include "game/script/functions/ai.h"
#include "game/weapons/moving_parts.h"

// The player at the wheel of a vehicle.
struct s_Driver {
  // Only a reference, as is the car: the game has to be made before the driver and outlive him.
  c_Game& game;
  c_GM_vehicle& car;

  // He gets in where the level has parked the vehicle, and only then are both put at the start.
  // The last half second lets it drop onto its wheels.
  s_Driver(c_Game& in, const char* name, c_Vector3 at, float heading) : game(in), car(Vehicle(name)) {
    GM_LocalCharacter()->link.EnterVehicle(&car, 0, false);
    game.Seconds(1.5f);
    PutVehicle(car, at, heading);
    game.Seconds(0.5f);
  }
  // On at up to that speed, until it has come so far; false: it doesn't.
  bool Drive(float metres, float speed) {
    // Progress is the straight distance from here in the plane, not the length of the track:
    // driving in a circle gets nowhere.
    const c_Vector3 start = GM_PartPos(car.root);
    const auto is_there = [&] { return GM_PartPos(car.root).DistXY(start) > metres; };
    game.Until(
        [&] {
          // The condition is the foot on the pedal too: each time it is asked, the key goes down
          // below the speed wanted along the vehicle's own axis and up above it.
          desk::Key('W', car.GetVelocity().Dot(GM_PartAxis(car.root, AXIS_Y)) < speed);
          return is_there() || !IsAlive(GM_LocalCharacter());
        },
        5 + 2 * metres / speed);
    // The last question may have left the key down, and the vehicle would drive on.
    desk::Key('W', false);
    return is_there();
  }
};

// The obstacles lie around y 0 at these x; reach is how far one stretches to each side along the
// way.
static constexpr struct {
  const char* what;
  float x, reach;
} LANES[] = {{"a log", -77, 0}, {"a dike", -52, 1}, {"a crate", 20, 1}, {"stairs", -2, 4}};

static void Obstacles(u32 seed) {
  const auto& lane = LANES[seed % 4];
  // The seed is taken apart: 47 gives lane 3, the stairs, the carrier, speed 6 and slant 0.25.
  // Four lanes, two vehicles, three speeds and three slants make 72.
  const bool tracks = seed / 4 % 2;
  const float speed = 2 + 2 * float(seed / 8 % 3), slant = 0.25f * float(seed / 24), run_up = lane.reach + 8;
  c_Game game("vehicles", seed);
  // The start lies back along the heading, so that even a slanting way crosses the middle of the
  // obstacle.
  s_Driver driver(game, tracks ? "carrier" : "jeep",
                  {lane.x - run_up * std::sin(slant), -run_up * std::cos(slant), 0.8f}, slant);
  // For the crate, with reach 1, it starts 9 m before the middle and must come 14 m, which is 5 m
  // past it.
  const bool across = driver.Drive(run_up + lane.reach + 4, speed);
  // Nobody has to get over the stairs, the one lane with a greater reach: there only the driver's
  // life counts.
  if (lane.reach < 2)
    Count((tracks ? "tracked vehicles" : "jeeps") + std::string(" that hang on ") + lane.what, !across);
  Count("drivers who die at a log, a dike, a crate or stairs", !IsAlive(GM_LocalCharacter()));
}

static void River(u32 seed) {
  const float to_east = seed % 2 ? 1 : -1, slant = 0.2f * float(seed / 2 % 4), speed = 1.5f * float(1 + seed / 8 % 3);
  c_Game game("vehicles", seed);
  // Starts 10 m to one side of x 44 and has to come 20 m, so it ends about as far on the other
  // side.
  s_Driver driver(game, "jeep", {44 - to_east * 10, 7 * float(seed / 8) - 40, 0.8f}, to_east * PI / 2 + slant);
  Count("jeeps that hang in the river of \"The ford\"", !driver.Drive(20, speed));
}

// From standstill, with a bank before it.
static void StoppedInRiver(u32 seed) {
  c_Game game("vehicles", seed);
  // Already down in the bed at -0.6, in four places across and three along the river, and turned a
  // little more at each of the three.
  s_Driver driver(game, "jeep", {42.5f + float(seed % 4), 7 * float(seed / 4) - 40, -0.6f},
                  PI / 2 + 0.25f * float(seed / 4));
  Count("jeeps that stopped in that river and don't get out", !driver.Drive(9, 5));
}

static void ManWhoLies(u32 seed) {
  c_Game game("vehicles", seed);
  // Across the jeep's line at x 0, from -0.6 to 0.6, turned by 0, 45, 90 or 135 degrees.
  c_GM_player* const man = Soldier(game, 0, {0.4f * float(seed % 4) - 0.6f, -50, 0}, float(seed / 4) * PI / 4);
  man->ai->SetScriptMode(true);
  man->ai->script_mode_props.stance = PL_PRONE;
  s_Driver driver(game, "jeep", {0, -60, 0.8f}, 0);
  // From y -60 over 14 m, so it passes the man at -50 at a speed of 2 to 3.
  driver.Drive(14, 2 + 0.5f * float(seed % 3));
  Count("men who lie before a slow jeep and die", !IsAlive(man));
}

// A comrade stands close before or behind the jeep when the player drives off.
static void AtTheBumper(u32 seed) {
  c_Game game("vehicles", seed);
  const float ahead = seed % 2 ? 1 : -1, gap = 0.4f + 0.3f * float(seed / 8 % 3);
  s_Driver driver(game, "jeep", {-40, -70, 0.8f}, 0);
  // The gap begins 2.2 m from the jeep's middle. With seed 9 it is 0.7 ahead, which puts him at
  // -40.6,-67.1.
  const c_Vector3 at{-40.6f + 0.4f * float(seed / 2 % 4), -70 + ahead * (2.2f + gap), 0};
  const c_GM_player* const man = Soldier(game, 0, at, float(seed) * 1.3f);
  game.Seconds(1);
  // Towards the man, whichever end he stands at.
  desk::Key(ahead > 0 ? 'W' : 'S', true);
  game.Seconds(2);
  Count("comrades who stand at a jeep's bumper and die as it drives off", !IsAlive(man));
}

// Full speed on flat ground, then the wheel.
static void Steering(u32 seed) {
  c_Game game("vehicles", seed);
  s_Driver driver(game, "jeep", {-40, -85, 0.8f}, 0);
  desk::Key('W', true);
  game.Seconds(3 + float(seed % 4));
  // The exclusive or yields the other key: from 'A' it leaves 'D', from 'D' it leaves 'A'.
  const int first = seed / 4 % 2 ? 'A' : 'D', then = first ^ 'A' ^ 'D';
  desk::Key(first, true);
  game.Seconds(0.6f + 0.4f * float(seed / 8));
  desk::Key(first, false);
  // Only odd seeds steer back; with even ones the wheel is let go.
  desk::Key(then, seed % 2);
  game.Seconds(2);
  // Below 0.5 the vehicle's upward axis leans more than 60 degrees from upright.
  Count("jeeps that turn over by steering alone", GM_PartAxis(driver.car.root, AXIS_Z).z < 0.5f);
}

// Onto the lake's shore, and back.
static void Landing(u32 seed) {
  c_Game game("lakeside", seed);
  s_Driver driver(game, "boat", {26 + float(seed % 4) * 2, 12 * float(seed % 5) - 24, -0.15f},
                  0.3f * float(seed % 6) - 2.3f);
  desk::Key('W', true);
  game.Seconds(2 + 0.5f * float(seed % 7));
  desk::Key('W', false);
  game.Seconds(3);
  // Taken after 3 s without the key, so that what is left of its way in doesn't count as coming
  // off.
  const c_Vector3 ashore = GM_PartPos(driver.car.root);
  desk::Key('S', true);
  Count("boats that don't come off the shore",
        !game.Until([&] { return GM_PartPos(driver.car.root).DistXY(ashore) > 4; }, 12));
}

// Somebody wades against its side.
static void Pushed(u32 seed) {
  c_Game game("lakeside", seed);
  c_GM_vehicle& boat = Vehicle("boat");
  PutVehicle(boat, {23 + 0.25f * float(seed % 8), 12 * float(seed % 5) - 24, -0.15f}, 0);
  game.Seconds(8);
  // Measured once the boat has settled for 8 s. The player is put 1.8 m to its west and faces
  // east, so walking forward pushes against its side.
  const c_Vector3 afloat = GM_PartPos(boat.root), beside = afloat + c_Vector3(-1.8f, 0, 0.5f);
  const float to_east = PI / 2;
  GM_LocalCharacter()->SetPos_FromScript(&beside, nullptr, &to_east, false);
  desk::Key('W', true);
  Count("boats afloat that don't give way to who pushes",
        !game.Until([&] { return GM_PartPos(boat.root).DistXY(afloat) > 0.5f; }, 10));
}

static void GettingOut(u32 seed) {
  c_Game game("vehicles", seed);
  s_Driver driver(game, seed % 2 ? "carrier" : "jeep", {-40, -85, 0.8f}, 0);
  desk::Key('W', true);
  // From standstill up to 5.5 s of driving. The key for forward stays down while he gets out, so
  // it happens under way.
  game.Seconds(0.5f * float(seed / 2));
  game.Do("key F");
  game.Seconds(1.5f);
  desk::Key('W', false);
  game.Seconds(2);
  const c_GM_player* const me = GM_LocalCharacter();
  Count("drivers who can't get out, or die of it", !IsAlive(me) || me->link.type != PL_LINK_NONE);
}

static void Parked(u32 seed) {
  c_Game game("vehicles", seed);
  c_GM_vehicle& car = Vehicle(seed % 2 ? "carrier" : "jeep");
  // Twelve headings, 30 degrees apart, for each of the two vehicles.
  PutVehicle(car, {-27, -5.5f, 2.4f}, float(seed / 2) * PI / 6);
  game.Seconds(3);
  const c_Vector3 at = GM_PartPos(car.root);
  game.Seconds(60);
  Count("parked vehicles that slide down a slope", GM_PartPos(car.root).Dist(at) > 0.3f);
}

static void Seats(u32 seed) {
  static constexpr const char* KINDS[] = {"jeep", "carrier"};
  c_Game game("vehicles", seed);
  const float from = float(seed / 4) * PI / 3;
  c_GM_player* const man = Soldier(game, 0, {-70 + 10 * std::sin(from), -70 + 10 * std::cos(from), 0});
  const char* const kind = KINDS[seed % 2];
  // Turned by twice the man's angle: turned by the same angle, it would show him the same side in
  // all the games.
  PutVehicle(Vehicle(kind), {-70, -70, 0.8f}, from * 2);
  game.Seconds(1);
  SC_P_Ai_EnterVehicle(man->gnt_player, Vehicle(kind).script_nod, seed / 2 % 2);
  // Being linked isn't enough, he has to have sat down as well.
  Count("soldiers who are told to take a seat and don't",
        !game.Until([&] { return man->link.type == PL_LINK_VEHICLE && man->link.state == PL_SEAT_SEATED; }, 20));
}

int main(int count, char** words) {
  return Measure(count, words,
                 {{"obstacles", 72, Obstacles},
                  {"river", 48, River},
                  {"stopped", 12, StoppedInRiver},
                  {"lying", 16, ManWhoLies},
                  {"bumper", 48, AtTheBumper},
                  {"steering", 32, Steering},
                  {"landing", 16, Landing},
                  {"pushed", 8, Pushed},
                  {"out", 24, GettingOut},
                  {"parked", 24, Parked},
                  {"seats", 24, Seats}});
}

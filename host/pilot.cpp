/*
 * Carries out scripted steps with the local character by pressing the keys and moving the mouse
 * that the profile has bound. Each verb is a goal method that Pursue calls once a frame until it
 * says done or failed; what it must remember between frames lies in `goal`, which is cleared when
 * the step ends. A method does not press keys itself: it collects the controls it wants for this
 * frame, and PressWanted sends what has changed since the last. Turning goes straight to the
 * mouse, whose settings EndFrame gives back afterwards.
 */
#include "host/pilot.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <span>
#include <utility>

#include "base/clock.h"
#include "base/format.h"
#include "engine/desktop/driver.h"
#include "engine/input/input.h"
#include "engine/input/mouse_turn.h"
#include "engine/physics/level_faces.h"
#include "engine/scene/search.h"
#include "game/ai/navigation/array.h"
#include "game/ai/navigation/way_ends.h"
#include "game/characters/commands/use_prompt.h"
#include "game/characters/player.h"
#include "game/core/module.h"
#include "game/net/core/network_game.h"
#include "game/players/objects.h"
#include "game/players/who_plays.h"
#include "game/scene/entity_list.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"

using desk::e_STEP;
using desk::s_STEP;

namespace {

constexpr float LONGEST_STEP = 120;  // seconds, then it has failed
// In metres, for a fight that names no range and for a hunt.
constexpr float USUAL_RANGE = 35;

constexpr struct {
  const char* name;
  u32 control;
} CONTROLS[] = {{"forward", CTL_FORWARD},
                {"back", CTL_BACK},
                {"left", CTL_LEFT},
                {"right", CTL_RIGHT},
                {"jump", CTL_JUMP},
                {"crouch", CTL_CROUCH},
                {"prone", CTL_PRONE},
                {"sprint", CTL_SPRINT},
                {"aim", CTL_AIM},
                {"fire", CTL_FIRE},
                {"reload", CTL_RELOAD},
                {"use", CTL_USE},
                {"command", CTL_TEAM_COMMAND},
                {"objectives", CTL_HUD_PANEL},
                {"binoculars", CTL_BINOCULARS},
                {"knife", CTL_WEAPON_SLOT},
                {"pistol", CTL_WEAPON_SLOT + 1},
                {"rifle", CTL_WEAPON_SLOT + 2},
                {"grenade", CTL_WEAPON_SLOT + 3}};

std::string NamesOfControls() {
  std::string names;
  for (const auto& row : CONTROLS) names += names.empty() ? row.name : std::string(", ") + row.name;
  return names;
}

e_STEP Fail(std::string* error, const std::string& text) {
  *error = text;
  return e_STEP::failed;
}

// A word that is missing or no number gives `otherwise`, so optional values need no check by the
// caller.
float Number(const std::string& word, float otherwise) {
  float value = 0;
  return FMT_ReadFloat(word.c_str(), &value) ? value : otherwise;
}

// Measured from +y towards +x: (0,1) is 0 and (1,0) is a quarter turn. Approach builds its
// direction with sine for x and cosine for y to match.
float Heading(const c_Vector3& way) { return std::atan2(way.x, way.y); }
float Elevation(const c_Vector3& way) { return std::atan2(way.z, std::hypot(way.x, way.y)); }
// The short way round, between -pi and pi: from 3.0 to -3.0 is about 0.28, not -6.
float AngleBetween(float from, float to) { return std::remainder(to - from, TWO_PI); }

// Presses the key or button that the profile has bound to this control.
void Press(u32 control, bool down) {
  const s_INP_UniControl& bound = GAM_controls.ctl[control];
  // A control bound to another device, or to a mouse movement, is left alone without an error.
  if (bound.device == INP_DEV_KEYBOARD) desk::Key(static_cast<int>(INP_VkFromScan(bound.code)), down);
  if (bound.device == INP_DEV_MOUSE && bound.code >= INP_MOUSE_BUTTON1 && bound.code <= INP_MOUSE_BUTTON5)
    INP_HostButton(bound.code - INP_MOUSE_BUTTON1, down);
}

// Sets its own sensitivity, so that an angle converts to counts in the same way for each profile
// and small turns are not lost in rounding. The caller must set `turned`, or EndFrame leaves this
// sensitivity in force.
void MoveMouse(float right, float up) {
  constexpr float FINEST = 0.1f, RADIANS_PER_COUNT = 0.01f * FINEST * INP_TURN_PER_COUNT;
  s_INP_MouseProp mouse;
  mouse.sensitivity = FINEST;
  INP_SetMouseProp(&mouse);
  // The profile has the mouse's up and down reversed, so the sign is turned to cancel that.
  if (GAM_controls.ctl[CTL_PITCH_PLUS].code == INP_MOUSE_BACK) up = -up;
  INP_HostMouse(static_cast<i32>(std::lround(right / RADIANS_PER_COUNT)),
                static_cast<i32>(std::lround(up / RADIANS_PER_COUNT)));
}

c_GM_mwp* ServedGun(const c_GM_player& me) { return me.link.type == PL_LINK_GUN ? me.link.gun : nullptr; }

// Where his shots start and go.
void GetAim(c_GM_player* me, c_Vector3* from, c_Vector3* along) {
  // At a mounted gun the barrel counts, not the eyes: it has its own place and may lag behind or
  // stop short of where he looks.
  if (const c_GM_mwp* gun = ServedGun(*me)) {
    *from = gun->GetMuzzlePos();
    *along = gun->GetAimDir();
    return;
  }
  c_Vector3 angles;
  me->GetWorldViewPos(from, &angles);
  c_GM_player::GetDirFromAngles(angles, along);
}

// What the use key would do now.
u32 OfferedUse(c_GM_player* me) {
  u32 icon = 0;
  s_GM_pl_prompt prompt;
  return me->FindUseActions(&icon, &prompt) ? prompt.type : PL_USE_NONE;
}

// The chest if it shows, else the head.
bool FindOpenSpot(const c_Vector3& from, const c_GM_player& enemy, c_Vector3* spot) {
  c_Vector3 hips, neck, head;
  // Without these positions the enemy counts as hidden.
  if (!enemy.GetWorldHipsPos(&hips) || !enemy.GetWorldNeckPos(&neck) || !enemy.GetWorldHeadPos(&head)) return false;
  // With hips at 1.0 m and neck at 1.5 m the first point is at 1.35 m. The second is 8 cm above
  // the head position.
  for (const c_Vector3& point : {hips * 0.3f + neck * 0.7f, head + c_Vector3(0, 0, 0.08f)})
    if (COM_COL_IsAnyVisible(&from, &point, 1)) {
      *spot = point;
      return true;
    }
  return false;
}

// `nearest` may stand behind a wall while `spot` belongs to another enemy farther off. `spot`
// means something only when `in_sight` is set.
struct s_Enemies {
  const c_GM_player* nearest = nullptr;
  bool in_sight = false;
  c_Vector3 spot;  // of the nearest one that can be shot at
};

s_Enemies LookForEnemies(c_GM_player* me, float range) {
  c_Vector3 eye, along;
  GetAim(me, &eye, &along);
  c_GM_mwp* const gun = ServedGun(*me);
  s_Enemies found;
  for (const c_GNT_player* player : GNT_players->players) {
    const c_GM_player* const other = GM_CharacterInPlay(player);
    if (!other || other == me || !me->IsEnemy(other) || other->GetPhase() != e_GM_pl_phase::alive) continue;
    const float distance = other->pos.Dist(me->pos);
    // Taken before range and sight are asked, so a hunt has somebody to go after even when nobody
    // shows.
    if (!found.nearest || distance < found.nearest->pos.Dist(me->pos)) found.nearest = other;
    c_Vector3 spot, muzzle;
    // The distance comes first, as it spares the sight test. A mounted gun must also be able to
    // point at the spot.
    if (distance > range || !FindOpenSpot(eye, *other, &spot) || (gun && !gun->AimAt(spot, &muzzle))) continue;
    found.in_sight = true;
    found.spot = spot;
    // The range shrinks to the enemy just found, so a later one must be as near or nearer: after
    // one at 20 m, one at 25 m is passed over.
    range = distance;
  }
  return found;
}

// Works on the ground plan alone, so a friend on a floor above or below counts too.
bool IsFriendInTheWay(const c_GM_player& me, const c_Vector3& point) {
  constexpr float ROOM = 0.8f;
  for (const c_GNT_player* player : GNT_players->players) {
    const c_GM_player* const other = GM_CharacterInPlay(player);
    if (!other || other == &me || me.IsEnemy(other) || other->GetPhase() != e_GM_pl_phase::alive) continue;
    const float off = AngleBetween(Heading(point - me.pos), Heading(other->pos - me.pos));
    const float distance = other->pos.DistXY(me.pos);
    // The cosine keeps those ahead, and sine times distance is how far the friend stands beside
    // the line of fire. At 0.05 rad and 10 m that is 0.5 m and in the way; at 20 m it is 1 m and
    // clear.
    if (std::cos(off) > 0 && distance < point.DistXY(me.pos) && std::abs(std::sin(off)) * distance < ROOM) return true;
  }
  return false;
}

// Follows the ways that the level's characters take; goes straight on where it has none.
c_Vector3 NextCorner(const c_Vector3& from, const c_Vector3& goal) {
  constexpr float REACHED = 0.5f;
  c_GM_AiArray* const ground = AIGA_StaticArray;
  if (!GM_AIGA_PlaceEnds(ground, from, goal) || !GM_AIGA_FindWay(ground, from, AIA_UNBOUNDED)) return goal;
  const std::span<const c_Vector3> way = ground->GetWayPoints();
  // Who has left the ground, on a lift or for a goal in the lake, would turn back.
  if (from.DistXY(goal) <= way.back().DistXY(goal)) return goal;
  // Corners within half a metre count as passed, else he would turn about on the spot for one he
  // is standing on.
  const auto corner = std::ranges::find_if(way, [&](const c_Vector3& at) { return at.DistXY(from) > REACHED; });
  return corner == way.end() ? goal : *corner;
}

}  // namespace

bool FindPlace(const std::string& word, c_Vector3* out) {
  *out = {};
  // Two numbers are enough, and z is then 0. Anything else is read as a name.
  if (sscanf(word.c_str(), "%f,%f,%f", &out->x, &out->y, &out->z) >= 2) return true;
  const size_t plus = std::min(word.find('+'), word.size());
  const std::string name = word.substr(0, plus);
  const c_GM_player* const character =
      GNT_main.client ? GM_CharacterInPlay(GNT_players->FindPlayerByName(name.c_str())) : nullptr;
  // A character of that name goes before an entity.
  const s_NOD* thing = BES_GetNodEntity(ED_ent_list.root_nod, name.c_str());
  if (thing && thing->children.size() == 1) thing = thing->children.front();  // a body moves without its entity
  if (!character && !thing) return false;
  *out = character ? character->pos : GM_PartPos(thing);
  // NAME+1.5 is a point 1.5 m above it. A height that cannot be read adds nothing.
  if (plus < word.size()) out->z += Number(word.substr(plus + 1), 0);
  return true;
}

std::vector<desk::s_VERB> c_Pilot::Verbs() {
  // Makes a verb of a goal method. The result holds `this`, so the pilot must outlive the list.
  // Verbs that share a method, such as walk and run, are told apart there by the step's first
  // word.
  const auto until = [this](t_Goal reached) {
    return [this, reached](const s_STEP& step, std::string* error) { return Pursue(reached, step, error); };
  };
  return {
      {"hold", 1, "hold CONTROL... [SECONDS]  use, fire, aim, jump, crouch, rifle ...; the next step waits",
       until(&c_Pilot::Hold)},
      {"face", 1, "face PLACE              turns to X,Y,Z, to NAME or to NAME+HEIGHT", until(&c_Pilot::Face)},
      {"walk", 1,
       "walk PLACE [NEAR]       finds the way there, to 0.4 m or NEAR; people and things need 1; \"run\" is faster",
       until(&c_Pilot::Walk)},
      {"run", 1, nullptr, until(&c_Pilot::Walk)},
      {"use", 1, "use PLACE               goes to a vehicle, a gun or a script's object and uses it",
       until(&c_Pilot::Use)},
      {"drive", 2, "drive PLACE SPEED       steers there; \"brake\" stops", until(&c_Pilot::Drive)},
      {"brake", 0, nullptr, until(&c_Pilot::Brake)},
      {"fight", 1, "fight SECONDS [RANGE]   shoots at enemies that show; \"hunt\" goes after the last one",
       until(&c_Pilot::Fight)},
      {"hunt", 0, nullptr, until(&c_Pilot::Fight)},
  };
}

// The mouse is the player's again, as fast as he likes it.
void c_Pilot::EndFrame() {
  // `pulled` holds for one frame; Shoot must set it again in the next.
  pulled = false;
  if (std::exchange(turned, false)) GAM_set_Controls_Properties(&GAM_controls);
}

// One frame of a step that takes many.
e_STEP c_Pilot::Pursue(t_Goal reached, const s_STEP& step, std::string* error) {
  const u64 now = clk::Now();
  // Zero means that no step is under way. In a step's first frame `dt` is therefore 0, and TurnTo
  // measures the angle without turning.
  if (!goal.began) {
    goal.began = now;
    goal.ticked = now;
  }
  goal.time = static_cast<float>(now - goal.began) * 1e-9f;
  goal.dt = static_cast<float>(now - goal.ticked) * 1e-9f;
  goal.ticked = now;

  c_GM_player* const me = GM_LocalCharacter();
  // Asked before each frame of a goal, so the methods may rely on `me` being there and alive, even
  // when he dies in the middle of a step.
  const e_STEP result = !me || me->GetPhase() != e_GM_pl_phase::alive ? Fail(error, "there is no living player")
                        : goal.time > LONGEST_STEP                    ? Fail(error, "it comes to no end")
                                                                      : (this->*reached)(me, step, error);
  if (result != e_STEP::later) {
    // What the last frame wanted is dropped too, so PressWanted below lets go of all keys that are
    // still down, after a failure as well.
    goal = {};
    wanted = 0;
  }
  PressWanted();
  return result;
}

void c_Pilot::PressWanted() {
  // Only bits that differ lead to a press or a release. With 0101 wanted and 0001 down, control 2
  // is pressed and control 0 simply stays down.
  for (u32 control = 0; control < std::size(GAM_controls.ctl); control++)
    if ((wanted ^ down) >> control & 1) Press(control, wanted >> control & 1);
  // The wishes are emptied each frame, so a goal must ask again for a key that is to stay down.
  down = std::exchange(wanted, 0);
}

// Gives the angle that was left before this frame's turn, which callers compare with their own
// limits.
float c_Pilot::TurnTo(c_GM_player* me, const c_Vector3& point) {
  constexpr float EAGERNESS = 14, FASTEST = 3.5f;  // per second: share of what is left, radians
  c_Vector3 from, along;
  GetAim(me, &from, &along);
  const float right = AngleBetween(Heading(along), Heading(point - from));
  const float up = Elevation(point - from) - Elevation(along);
  const float left = std::hypot(right, up);
  // The smallest of three shares. At 0.02 s a frame and 1 rad left, the speed limit allows 0.07 of
  // it; at 0.1 rad the other share, 0.28, is the smaller, so the turn slows towards its end. The
  // two meet at 0.25 rad. The 1 keeps a long frame from turning past the point, and the 0.001
  // avoids a division by zero.
  const float share = std::min({EAGERNESS * goal.dt, FASTEST * goal.dt / std::max(left, 0.001f), 1.0f});
  MoveMouse(right * share, up * share);
  turned = true;
  return left;
}

void c_Pilot::Approach(c_GM_player* me, const c_Vector3& to, bool run) {
  constexpr float FACING = 0.5f, HORIZON = 20;
  c_Vector3 eye, along;
  GetAim(me, &eye, &along);
  const float heading = Heading(NextCorner(me->pos, to) - me->pos);
  // Looks at a point 20 m off in the direction of the next corner, slightly below eye level. He
  // sets off only when less than 0.5 rad remains, so that he does not walk away sideways while
  // still turning.
  if (TurnTo(me, eye + c_Vector3(std::sin(heading), std::cos(heading), -0.03f) * HORIZON) < FACING) {
    Want(CTL_FORWARD);
    if (run) Want(CTL_SPRINT);
  }
  const u32 use = OfferedUse(me);
  // Doors on the way are opened in passing, whether or not the goal has to do with them.
  if (use == PL_USE_DOOR_PUSH || use == PL_USE_DOOR) TapUse();
  GetUnstuck(me);
}

// Crates, bodies and friends are on no map.
void c_Pilot::GetUnstuck(c_GM_player* me) {
  constexpr float PATIENCE = 1.5f, LEAST_PROGRESS = 0.4f, SIDESTEP = 0.7f;
  if (goal.time > goal.passed_at + PATIENCE) {
    // Less than 0.4 m in about 1.5 s counts as stuck and starts a sidestep of 0.7 s.
    if (me->pos.DistXY(goal.passed) < LEAST_PROGRESS) {
      goal.sidestep_until = goal.time + SIDESTEP;
      goal.sidesteps++;
    }
    goal.passed = me->pos;
    goal.passed_at = goal.time;
  }
  if (goal.time >= goal.sidestep_until) return;
  // The side changes after two tries: the first goes right, 2 and 3 left, 4 and 5 right. Each
  // third try also jumps.
  Want(goal.sidesteps & 2 ? CTL_LEFT : CTL_RIGHT);
  if (goal.sidesteps % 3 == 0) Want(CTL_JUMP);
}

void c_Pilot::TapUse() {
  constexpr float PAUSE = 2;  // a door is still swinging
  // Without the pause a door would be used again while still moving. The key is wanted for this
  // one frame and comes up in the next.
  if (goal.time < goal.next_use) return;
  goal.next_use = goal.time + PAUSE;
  Want(CTL_USE);
}

void c_Pilot::Shoot(c_GM_player* me, const c_Vector3& point) {
  constexpr float NEAR_ENOUGH = 0.3f, PAUSE = 0.7f;  // metres beside the point; seconds between single shots
  const bool mounted = ServedGun(*me) != nullptr;
  // Angle times distance is roughly how far the shot would pass beside the point: 0.01 rad at 30 m
  // is 0.3 m. A mounted gun may be off by three times as much.
  const float miss = TurnTo(me, point) * point.Dist(me->pos);
  if (!mounted) Want(CTL_AIM);
  if (miss > NEAR_ENOUGH * (mounted ? 3 : 1) || IsFriendInTheWay(*me, point)) return;
  const c_weap* const weapon = mounted ? me->link.gun->weapon : me->GetCurWeapon();
  // No shot while the weapon is busy, though the turning above goes on.
  if (!weapon || weapon->IsBusy()) return;
  // On foot he waits until the weapon is nearly raised and fires single shots, the key coming up
  // in between. A mounted gun skips both and keeps its key down.
  if (!mounted && (goal.time < goal.next_shot || me->aim.weight < 0.9f)) return;
  goal.next_shot = goal.time + PAUSE;
  Want(CTL_FIRE);
  // A mounted gun shows its flash a frame after the shot.
  pulled = !mounted || std::ranges::any_of(me->link.gun->barrels, [](const auto& b) { return b.time > 0; });
}

e_STEP c_Pilot::Hold(c_GM_player*, const s_STEP& step, std::string* error) {
  float seconds = 0.1f;
  for (size_t i = 1; i < step.words.size(); i++) {
    // The words are read afresh each frame, which is what keeps the keys down. Controls and the
    // number may come in any order, and of several numbers the last counts.
    const auto* named = std::ranges::find(CONTROLS, step.words[i], [](const auto& row) { return row.name; });
    if (named != std::end(CONTROLS))
      Want(named->control);
    else if (!FMT_ReadFloat(step.words[i].c_str(), &seconds))
      return Fail(error, "no such control: " + step.words[i] + "; there are " + NamesOfControls());
  }
  return goal.time < seconds ? e_STEP::later : e_STEP::done;
}

e_STEP c_Pilot::Face(c_GM_player* me, const s_STEP& step, std::string* error) {
  constexpr float EXACT = 0.01f, LONGEST = 2;  // a neck and a gun do not turn everywhere
  c_Vector3 point;
  if (!FindPlace(step.Word(1), &point)) return Fail(error, "no such place");
  // Running out of time counts as done, so the steps after it still run.
  return TurnTo(me, point) < EXACT || goal.time > LONGEST ? e_STEP::done : e_STEP::later;
}

e_STEP c_Pilot::Walk(c_GM_player* me, const s_STEP& step, std::string* error) {
  c_Vector3 point;
  // The place is looked up each frame, so he follows a character or thing that moves.
  if (!FindPlace(step.Word(1), &point)) return Fail(error, "no such place");
  // Height is left out: a place straight above or below him counts as reached.
  if (me->pos.DistXY(point) < Number(step.Word(2), 0.4f)) return e_STEP::done;
  constexpr float SLOWS_DOWN = 2;
  // He stops running for the last 2 m, so that he does not overshoot the small circle where the
  // step ends.
  Approach(me, point, step.Word(0) == "run" && me->pos.DistXY(point) > SLOWS_DOWN);
  return e_STEP::later;
}

e_STEP c_Pilot::Use(c_GM_player* me, const s_STEP& step, std::string* error) {
  constexpr float NEAR = 2, WITHIN_REACH = 0.9f, FACING = 0.15f;
  c_Vector3 point;
  if (!FindPlace(step.Word(1), &point)) return Fail(error, "no such place");
  // The key went down in the frame before. Ending only now gives the game a frame with it held
  // before Pursue lets go.
  if (goal.used) return e_STEP::done;
  const float distance = me->pos.DistXY(point);
  if (distance > NEAR) {
    Approach(me, point, true);
    return e_STEP::later;
  }
  // What is offered is asked only once he faces the place, within 0.15 rad.
  if (TurnTo(me, point) > FACING) return e_STEP::later;
  const u32 use = OfferedUse(me);
  // Other offers, such as a door or an item, do not fulfil the step.
  goal.used = use == PL_USE_ENTER || use == PL_USE_TAKE_GUN || use == PL_USE_SCENE_OBJECT;
  if (goal.used) {
    Want(CTL_USE);
    return e_STEP::later;
  }
  if (use == PL_USE_ITEM) TapUse();  // the item lies in the way
  // Nothing fitting is offered yet, so he edges closer, down to 0.9 m.
  if (distance > WITHIN_REACH) Want(CTL_FORWARD);
  GetUnstuck(me);
  return e_STEP::later;
}

e_STEP c_Pilot::Drive(c_GM_player* me, const s_STEP& step, std::string* error) {
  constexpr float REACHED = 3, STRAIGHT = 0.03f, FULL_LOCK = 0.5f;
  c_Vector3 point;
  if (!FindPlace(step.Word(1), &point)) return Fail(error, "no such place");
  const c_GM_vehicle* const car = me->link.type == PL_LINK_VEHICLE ? me->link.vehicle : nullptr;
  if (!car || car->GetDriver() != me) return Fail(error, "the player is at no wheel");
  const c_Vector3 way = point - GM_PartPos(car->root);
  if (std::hypot(way.x, way.y) < REACHED) return e_STEP::done;
  // The error sets how far the wheel may go: at 0.2 rad off the key is held until the steering
  // value reaches 0.4. Within 0.03 rad the wheel is left alone.
  const float off = AngleBetween(GM_PartHeading(car->root), Heading(way));
  // The wheel turns as long as its key is down, so the key is let go in time.
  if (std::abs(off) > STRAIGHT && std::abs(car->steering.value) < std::abs(off) / FULL_LOCK)
    Want(off > 0 ? CTL_RIGHT : CTL_LEFT);
  // Too much speed is not braked, the car just rolls. On arrival it is still moving, which is what
  // the brake step is for.
  if (car->engine.speed < Number(step.Word(2), 0)) Want(CTL_FORWARD);
  return e_STEP::later;
}

e_STEP c_Pilot::Brake(c_GM_player* me, const s_STEP&, std::string* error) {
  constexpr float STANDS = 0.3f;
  if (me->link.type != PL_LINK_VEHICLE) return Fail(error, "the player is at no wheel");
  Want(CTL_BACK);
  // The wish for this key is dropped with the step's end, so the car is not driven backwards once
  // it stands.
  return me->link.vehicle->engine.speed < STANDS ? e_STEP::done : e_STEP::later;
}

e_STEP c_Pilot::Fight(c_GM_player* me, const s_STEP& step, std::string*) {
  const bool hunts = step.Word(0) == "hunt";
  const s_Enemies enemies = LookForEnemies(me, Number(step.Word(2), USUAL_RANGE));
  // Both verbs end when no living enemy is left in play. The time given limits only a fight; a
  // hunt has just the limit in Pursue.
  if (!enemies.nearest || (!hunts && goal.time > Number(step.Word(1), 0))) return e_STEP::done;
  // With a friend in the line of fire a hunter walks on to get a clear one, while a fighter keeps
  // aiming and Shoot holds back the shot. When nobody shows, a fighter turns to face the nearest
  // enemy.
  if (enemies.in_sight && !(hunts && IsFriendInTheWay(*me, enemies.spot)))
    Shoot(me, enemies.spot);
  else if (hunts)
    Approach(me, enemies.nearest->pos, true);
  else
    TurnTo(me, enemies.nearest->pos + c_Vector3(0, 0, 1.2f));
  return e_STEP::later;
}

// One frame of a character: what it wants, how it moves, what it shows.
#include <algorithm>
#include <utility>

#include "engine/core/profiler.h"
#include "engine/skeleton/faces.h"
#include "game/ai/agent.h"
#include "game/characters/damage/hit.h"
#include "game/characters/moving/panes.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"
#include "game/characters/record/one_life.h"
#include "game/characters/speech/generated_speech.h"
#include "game/core/frame_time.h"
#include "game/core/measured.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/level/level.h"
#include "game/players/player.h"
#include "game/players/remote_state.h"
#include "game/weapons/vehicles/vehicle.h"

namespace {

constexpr float COMA_BLEEDING = 5;    // health per second
constexpr float SELF_HEAL_TIME = 18;  // seconds in coma until an AI with a medical kit helps itself
constexpr u32 SPEECH_COMA = 5;

}  // namespace

// The steps of its frame.
struct c_GM_player::s_Tick {
  // The frame of a life ends with it.
  static bool IsAlive(const c_GM_pl_life& life) {
    // False in two cases: the handle yields no character any more, or he is still there but in
    // another phase, such as coma.
    const c_GM_player* const p = life.Get();
    return p && p->GetPhase() == e_GM_pl_phase::alive;
  }

  // What struck it since its last tick; false when it did not survive that.
  static bool TakeObjectHits(c_GM_player* p) {
    // Emptying the record before the damage is dealt makes each blow count once; whatever is added
    // while ApplyDamage runs waits for the next tick.
    s_GM_pl_hit blows = std::exchange(p->hits->blows, {});
    if (!(blows.damage > 0)) return true;
    // Taken before the damage, because afterwards p itself may be gone and the handle has to tell.
    const c_GM_pl_life life(p);
    blows.damage *= 3;
    p->ApplyDamage(&blows, PL_DAMAGE_WEAPON);
    return IsAlive(life);
  }

  // False when its own thinking has ended its life.
  static bool FillInput(c_GM_player* p, float dt, u32 flags, s_GM_pl_input* input) {
    // NO_AI_INPUT holds back the AI's input but not its thinking; NO_CONTROLS concerns a character
    // without AI. Input that nobody fills keeps the values it was created with.
    if (p->ai) {
      const c_GM_pl_life life(p);
      if (p->fallen.stand_up_time <= 0) GAM_Measured(PROF_AI, [&] { p->ai->DoTick(dt); });
      if (!IsAlive(life)) return false;
      // Slides by 4 per second, so a full change takes a quarter of a second: from 0, a frame of
      // 0.1 s leads to 0.4.
      p->gait.way_blend = std::clamp(p->gait.way_blend + (p->IsAIOnWayObject() ? 4 * dt : -4 * dt), 0.0f, 1.0f);
      if (!p->bar_move.active && !(flags & c_GM_player::NO_AI_INPUT))
        GAM_Measured(PROF_AI_INPUT, [&] { p->ai->Fill_UserInput(input, dt); });
    } else if (!(flags & c_GM_player::NO_CONTROLS)) {
      GAM_Measured(PROF_LOCAL_PLAYER, [&] {
        p->FillInputFromControls(input);
        p->ResetIdleKick(input);
        if (const s_SC_PC_Control* const switches = GM_level.GetPcControl()) p->ApplyPcControl(input, switches);
      });
    }
    p->FilterInput(input);
    return true;
  }

  // Several steps get the input itself, not a copy, so what they change in it is what movement and
  // weapons see later in the frame.
  static void TickLocalPlayer(c_GM_player* p, float dt, s_GM_pl_input* input) {
    p->UpdateBinoculars(dt, input);
    p->team_cmd.DoTick(dt, *input);
    p->DoTick_RadioCall(dt, input);
    p->DoTick_IdleRemark(dt, *input);
    p->DoTick_CommandMenu(input);
    p->DoTick_MedicRequest(*input);
    p->fire_line.DoTick(dt);
    GAM_Measured(PROF_USE_PROMPT, [&] { p->DoTick_UsePrompt(input->use_pressed, input->use_held); });
    GAM_Measured(PROF_WATCHED_TARGET, [&] { p->UpdateWatchedTarget(); });
  }

  // --- moving. All answer whether the weapon in hand can be used in this frame. ---

  static bool TickSeat(c_GM_player* p, float dt, s_GM_pl_input* input) {
    p->FollowViewYaw(dt, true);
    p->UpdateLean(dt, 0);
    p->link.DoTick(dt);
    p->FollowBody();
    p->DriveVehicleGun(dt, *input);
    const s_GM_veh_seat* seat = p->link.GetSeat();
    const bool shoots = seat && seat->CanShoot();
    if (shoots) {
      p->inventory.DoTick_WeaponKeys(dt, input);
      p->ApplyWeaponKeys(*input);
    }
    // Looked up again, so that the test for the driver goes by the seat he has after the weapon
    // keys were handled.
    seat = p->link.GetSeat();
    if (seat && seat->kind == SEAT_DRIVER) p->link.vehicle->ApplyInput(*input, p->GetNetID());
    return shoots;
  }

  // Ticking the link may change it, so its type is tested again before the gun is driven.
  static void TickGun(c_GM_player* p, float dt, const s_GM_pl_input& input) {
    p->FollowViewYaw(dt, true);
    p->UpdateLean(dt, 0);
    p->link.DoTick(dt);
    if (p->link.type == PL_LINK_GUN) p->DriveMountedWeapon(p->link.gun, dt, input);
  }

  static void TickSurroundings(c_GM_player* p, float dt) {
    if (p->stance.now < PL_PRONE) {
      GAM_Measured(PROF_PLAYER_BODY_PUSHED, [&] { p->phys_body.PushByPhysics(); });
      p->FollowGround();
      p->TickWading(dt);
      p->CheckGround(dt);
      if (p->IsLocalHuman()) p->DoTick_Water(dt, false);
      return;
    }
    // Lying down skips the steps above, so the times in water and air are zeroed here; otherwise
    // they would keep their values from before he lay down.
    p->water.swim_time = p->water.blend = p->footing.air_time = 0;
    p->state_flags = (p->state_flags & ~PL_SWIMMING) | PL_ON_GROUND;
  }

  static void MoveUpright(c_GM_player* p, float dt, const s_GM_pl_input& input) {
    const c_GM_pl_life life(p);
    const c_Vector3 before = p->pos;
    const bool swims = p->state_flags & PL_SWIMMING;
    p->TickLook(dt, input);
    if (swims)
      p->Swim(dt, input);
    else
      p->DoTick_Walk(dt, input);
    // What the collision takes from the velocity is the impact: wanted 6 along x and left with 1,
    // he is charged with 5 along x. Hence the copy before MoveColObject.
    const c_Vector3 wanted = p->vel;
    float contact = 0;
    p->MoveColObject(dt, &contact, swims);
    p->ApplyImpactDamage(contact, wanted - p->vel);
    if (!life.GoesOn()) return;
    p->DoTick_LadderEnter(input, before);
    if (!p->bar_move.active) p->phys_body.Update(nullptr);
  }

  static void MoveCrawling(c_GM_player* p, float dt, const s_GM_pl_input& input) {
    c_Vector3 struck;
    p->DoTick_Crawl(dt, input, &struck);
    // The vertical part counts double: (1, 0, 3) is passed on as (1, 0, 6). No contact is measured
    // as in MoveUpright, so a fixed 1 is passed.
    struck.z *= 2;
    p->ApplyImpactDamage(1, struck);
    p->phys_body.Update(nullptr);
  }

  // The body that it lay on is gone: it gets up wherever there is room nearby.
  static void RiseWithoutBody(c_GM_player* p) {
    // Tried in this order, and the first that fits wins: on the spot, 0.4 straight up, then 0.4 to
    // each side at that raised height.
    constexpr c_Vector3 OFFSETS[] = {{0, 0, 0},       {0, 0, 0.4f},     {-0.4f, 0, 0.4f},
                                     {0.4f, 0, 0.4f}, {0, -0.4f, 0.4f}, {0, 0.4f, 0.4f}};
    p->stance.now = PL_CROUCH;
    p->stance.change = 0;
    for (const c_Vector3& offset : OFFSETS) {
      if (!p->CanStandAt(p->pos + offset, 0, PL_CROUCH, 0)) continue;
      p->pos += offset;
      return;
    }
    GNT_SendToServer(CLN_DAMAGEBYDROPSPEED, s_MSG_Player{u16(p->GetNetID())});
  }

  // Runs after crawling too, not just after walking or swimming.
  static void TickOnFeet(c_GM_player* p, float dt, const s_GM_pl_input& input) {
    p->LimitLean();
    if (input.drop_weapon) p->inventory.DropWeapon(0);
    p->ApplyWeaponKeys(input);
    if (!p->ai) {
      p->UpdateHideoutOccupation(dt);
      p->main_task.DoTick_PcMainTask(dt);
    }
    // The squared speed is compared, so 0.04 means a speed of 0.2. For an AI, its own movement
    // must be idle as well.
    if (p->blocker) p->blocker->DoTick(dt, p->vel.Length2() < 0.04f && (!p->ai || p->ai->move.IsIdle()));
    if (!(p->state_flags & PL_CONTACT)) return;
    c_Vector3 way{p->move_dir.x, p->move_dir.y, 0};
    way.Normalize();
    p->PushApart(p->pos, way, dt);
  }

  // The stance keys come last in the first block, so the choice between upright and crawling goes
  // by the stance of this frame. A fatal fall or getting up without a body skips TickOnFeet and
  // leaves the weapon unused.
  static bool TickFoot(c_GM_player* p, float dt, s_GM_pl_input* input) {
    GAM_Measured(PROF_PLAYER_STANCES, [&] {
      if (p->IsLocalHuman()) p->inventory.CheckPickups(dt);
      p->collision.CacheBodySpheres();
      p->inventory.DoTick_WeaponKeys(dt, input);
      p->TickAimAndLean(dt, *input);
      TickSurroundings(p, dt);
      p->DoTick_StanceInput(dt, input);
    });
    if (p->stance.now < PL_PRONE) {
      GAM_Measured(PROF_PLAYER_UPRIGHT, [&] { MoveUpright(p, dt, *input); });
    } else if (p->lying.body) {
      GAM_Measured(PROF_PLAYER_CRAWLING, [&] { MoveCrawling(p, dt, *input); });
    } else {
      RiseWithoutBody(p);
      return false;
    }
    if (p->CheckFatalFall()) return false;
    GAM_Measured(PROF_PLAYER_ON_FEET, [&] { TickOnFeet(p, dt, *input); });
    return true;
  }

  static bool TickMovement(c_GM_player* p, float dt, s_GM_pl_input* input) {
    p->TickPushes(dt);  // also in a seat or on a ladder: none waits for him to get off
    // The first of these that is under way keeps the ones after it from being ticked, and the
    // weapon in hand rests.
    if (p->DoTick_BarMove(dt, input) || p->DoTick_Ladder(dt, input) || p->DoTick_SpecialMove(dt)) return false;
    bool weapon_used = false;
    switch (p->link.type) {
      case PL_LINK_VEHICLE:
        GAM_Measured(PROF_PLAYER_IN_SEAT, [&] { weapon_used = TickSeat(p, dt, input); });
        return weapon_used;
      case PL_LINK_GUN:
        GAM_Measured(PROF_PLAYER_AT_GUN, [&] { TickGun(p, dt, *input); });
        return false;
      default:
        return TickFoot(p, dt, input);
    }
  }

  // What goes on wherever he is.
  static void TickLife(c_GM_player* p, float dt) {
    p->TickBreath(dt);
    p->DoTick_Timers(dt);
    p->speech.Tick(p, dt);
  }

  // --- what shows ---

  static void TickFace(c_GM_player* p, float dt) { XIC_DoTick(p->model.skel ? p->model.skel->xic : nullptr, dt); }

  // The legs keep step when a script has changed the pace.
  static float GetStepRate(const c_GM_player& p) {
    const u32 stance = std::min(p.stance.now, u32{PL_PRONE});
    const u32 pace = p.gait.sprinting > 0.5f ? PL_SPEED_RUN : PL_SPEED_WALK;
    // With a default of 4 and a speed of 6 set by a script, the animation runs at 1.5.
    return Ratio(p.move_props.speed[stance][pace], p.move_props.default_speed[stance][pace], 1);
  }

  static void TickAppearance(c_GM_player* p, float dt, const s_GM_pl_input& input) {
    p->view.shake.Tick(dt);
    p->view.pain_kick.Tick(dt);
    p->TickLookShock(dt);
    s_GM_pl_animinput body;
    p->FillNetAnimState(&body);
    if (input.fire_held) p->anims.ResetIdleTimers();
    // The face runs on the global frame time here, while the animations take the dt passed in.
    TickFace(p, GAM_time.dt);
    p->anims.DoTick(dt, &body, GetStepRate(*p));
    p->face.DoTick(dt);
  }

  // Giving an order takes a hand, as long as the arm is raised.
  static bool IsOrdering(const c_GM_player_pc_teamcmd& orders) {
    // Comes to 0.68: at 0.9 of the rise the factor is 1 - 0.9 * 0.4 = 0.64 and counts as pointing;
    // at half the rise it is 0.8 and does not.
    constexpr float POINTING = 1 - 0.8f * 0.4f;  // the look slows down by 0.4 while the arm rises
    return orders.gesture_time > 0 || orders.GetTurnFactor() < POINTING;
  }
};

// A character controlled elsewhere leaves after the hits and the extra collision object;
// DoTick_Remote holds the steps for him. For the others, input is gathered first, then used for
// moving, showing and weapons. The life handle is tested in between, since thinking, moving or
// damage can end the life.
void c_GM_player::DoTick(float dt, u32 flags) {
  if (!s_Tick::TakeObjectHits(this)) return;
  fallen.ReleaseExtraColObject();
  if (!GM_IsLocal(control)) return;

  const c_GM_pl_life life(this);
  s_GM_pl_input input;
  if (!s_Tick::FillInput(this, dt, flags, &input)) return;
  if (IsLocalHuman() && IsLocalPlayer()) s_Tick::TickLocalPlayer(this, dt, &input);
  const bool weapon_used = life.GoesOn() && s_Tick::TickMovement(this, dt, &input);
  if (!life.GoesOn()) return;
  // Stricter than the test above: one whose life goes on but who has left the alive phase skips
  // breath, timers and speech, yet is still shown.
  if (s_Tick::IsAlive(life)) GAM_Measured(PROF_PLAYER_LIFE, [&] { s_Tick::TickLife(this, dt); });
  GAM_Measured(PROF_PLAYER_APPEARANCE, [&] { s_Tick::TickAppearance(this, dt, input); });
  speech.TickDelayedSpeech(this, dt);
  // Weapons are ticked in any case, but get null for input on a ladder, in a seat that cannot
  // shoot or while the arm gives an order.
  GAM_Measured(PROF_WEAPONS,
               [&] { inventory.TickWeapons(dt, weapon_used && !s_Tick::IsOrdering(team_cmd) ? &input : nullptr); });
  GAM_Measured(PROF_PLAYER_REST, [&] {
    TickSpread(dt);
    DoTickUpforce(dt);
    gun_block.DoTick_GunBlock(this, dt);
    SetHealthPending();
    TickStamina(dt);
    SetAnimRequest(input);
    if (binoculars.up) sway.Tick(dt, this);
  });
}

void c_GM_player::DoTick_Timers(float dt) {
  contacts.push_pause += dt;
  busy.Tick(dt);
  walkers.seen_time += dt;
  if (GM_IsLocal(control)) phys_body.pusher_time -= dt;  // of the others, the server counts it
  // Fires once: with 0.05 left, a frame of 0.1 leads to -0.05 and a weapon is chosen; from then on
  // this line returns.
  if (!(fallen.stand_up_time > 0)) return;
  fallen.stand_up_time -= dt;
  if (fallen.stand_up_time > 0) return;
  constexpr bool NO_ANIMATION = true, ONLY_IDLE = false;
  inventory.SelectBestWeapon(NO_ANIMATION, ONLY_IDLE);
}

// True only when the AI has healed itself in this frame. Begin and End of the profiler must pair,
// so there is no return between them.
bool c_GM_player::DoTick_Coma(float dt) {
  PROF3_Begin(PROF_PLAYER_IN_COMA);
  if (IsLocalPlayer()) {
    s_GM_pl_input input;
    FillInputFromControls(&input);
    // Whoever tried to get into a seat as he was struck taps the key once more, and would give up by it.
    DoTick_UsePrompt(input.use_pressed && !anims.FallsIntoComa(), input.use_held);
  }
  bool woke = false;
  // The time counts on only under these conditions and is kept otherwise. It is cleared before
  // healing, so after a failed Heal he waits another 18 seconds.
  if (!GNT_game.IsMultiplayer() && ai && HasMedicSupplies(false)) {
    fallen.wake_time += dt;
    if (fallen.wake_time > SELF_HEAL_TIME) {
      fallen.wake_time = 0;
      woke = Heal(true);
    }
  }
  if (!woke) {
    GM_GenSpeech.Play(SPEECH_COMA, this);
    if (!(pl_flags & PL_NO_BLEEDING)) {
      // A loss that would end the coma is taken back, and death goes through Kill, on the server
      // only, with one more than full health: 101 for 100. Elsewhere the health stays at its last
      // value in coma.
      const float before = health.Now();
      health.Lose(COMA_BLEEDING * dt);
      if (GetPhase() != e_GM_pl_phase::coma) {
        health.Set(before);
        if (GNT_game.IsServer()) Kill(nullptr, 0, health.Full() + 1);
      }
    }
    if (!GNT_game.dedicated) TwitchInComa(dt);
  }
  PROF3_End(PROF_PLAYER_IN_COMA);
  return woke;
}

// The position is taken from the body after it has flown and sunk in this frame. Animations get no
// input and run at the plain rate of 1.
void c_GM_player::DoTick_Dead(float dt, u32) {
  PROF3_Begin(PROF_PLAYER_DEAD);
  DoTick_FlyAway(dt);
  fallen.Sink(dt);
  FollowBody();
  SettlePhysicsSkeleton();
  s_Tick::TickFace(this, dt);
  anims.DoTick(dt, nullptr, 1);
  face.DoTick(dt);
  // Somebody else has taken the seat.
  if (const s_GM_veh_seat* const seat = link.GetSeat(); seat && seat->GetOccupantId()) state_flags |= PL_NO_HIT_TESTS;
  PROF3_End(PROF_PLAYER_DEAD);
}

void c_GM_player::DoTick_Remote(s_GNT_RemoteState* state, float dt) {
  const c_GM_pl_life life(this);
  if (!s_Tick::TakeObjectHits(this)) return;  // only the server knows of such blows
  speech.Tick(this, dt);
  DoTick_Timers(dt);
  collision.CacheBodySpheres();
  ChangeStance(dt, state->later.stance, true);
  // Squares are compared, so a gap of up to a centimetre counts as standing still.
  const bool moving = state->received && state->later.position.Dist2(pos) > 0.01f * 0.01f;
  TickSprintWeights(dt, moving, state->running);
  const c_Vector3 left = pos;
  DoTick_RemoteMove(state, dt);
  constexpr float FARTHEST = 5;  // metres in a gap of a bad line; else his own machine has put him elsewhere
  if (GNT_game.IsMpServer() && pos.Dist(left) < FARTHEST) GM_PL_BreakPanes(*this, pos - left);
  DoTick_Water(dt, true);
  if (ladder.ladder) ladder.time = std::min(ladder.time + dt, ladder.length);
  DoTick_BarMove(dt, nullptr);
  DoTick_SpecialMove(dt);
  link.DoTick(dt);
  FollowBody();
  // In a vehicle the seat decides the place; writing it back keeps the received target from
  // differing from it.
  if (link.type == PL_LINK_VEHICLE) state->later.position = pos;
  inventory.DoTick_WeaponKeys(dt, nullptr);
  if (!life.GoesOn()) return;

  s_GM_pl_animinput body;
  FillAnimInput(&body, *state, dt);
  FollowViewYaw(dt, body.move_keys != 0);
  UpdateLean(dt, stance.now == PL_PRONE ? 0 : body.move_keys);
  s_Tick::TickFace(this, dt);
  anims.DoTick(dt, &body, state->speed);
  face.DoTick(dt);
  UpdateMoveInfo(*state, body.move_keys);
  inventory.TickWeapons(dt, nullptr);
  speech.TickDelayedSpeech(this, dt);
}

/*
 * Decides each tick which animations the player's body shows and how far along they are. DoTick
 * stores the input, lets a recent shot raise the weapon, and has _FillCurNewState build the wanted
 * state from what the player is doing. If that shows the same streams as the current state,
 * Continue moves the phases on; otherwise Change pushes the current state onto the blend stack and
 * starts the new one. Events fire last, from the span between the previous and the new phase. The
 * Fill methods only describe a state, and phases they give as shares become times in Continue or
 * Change.
 */
#include "game/characters/anim/state_machine.h"

#include <algorithm>
#include <utility>

#include "base/numbers.h"
#include "base/random.h"
#include "engine/core/messages.h"
#include "game/ai/agent.h"
#include "game/characters/anim/events.h"
#include "game/characters/player.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"

namespace {
// The low animations must lie in the same order as the upright ones, since one offset serves all
// four results. The speed is compared squared: 0.16 stands for 0.4.
u32 GetWaterAnim(const c_GM_player& player, bool has_ground) {
  const bool runs = player.gait.moving > 0.8f;
  const u32 crouched = player.stance.now == PL_CROUCH ? ANIM_WADE_LOW - ANIM_WADE : 0;
  if (player.water.depth > 0.4f || !has_ground) return ANIM_SWIM + crouched;
  if (!runs) return ANIM_WADE + crouched;
  return (player.vel.Length2() < 0.16f ? ANIM_WATER_STAND : ANIM_WADE_FAST) + crouched;
}
}  // namespace

// Phase, weight and placement are left out on purpose of the comparison: they change from tick to
// tick, and counting them would start a new blend each time. Continue copies them over instead.
bool s_GM_pl_animstate::Equals(const s_GM_pl_animstate& other) const {
  if (count != other.count) return false;
  for (u32 i = 0; i < count; i++)
    if (items[i].flags != other.items[i].flags || items[i].stream != other.items[i].stream) return false;
  return true;
}

// What a script has chosen for him before this life holds in it.
void c_GM_pl_anims::Init(c_GM_player* player) {
  s_SystemAnim chosen[SYSTEM_ANIMS];
  // The chosen animations wait in a local array while the object is wiped. Their count is zeroed
  // before ReleaseAlive runs, so that call finds none of them listed.
  const u32 count = std::exchange(sys_anim_count, 0);
  std::move(sys_anims, sys_anims + count, chosen);
  ReleaseAlive();
  *this = {};
  std::move(chosen, chosen + count, sys_anims);
  sys_anim_count = count;
  owner = player;
  walk_variant.special_time = 10 + GAM_FRandSym(5);
  idle.Restart();
}

// With the current state empty, the next Change has nothing to push, so the new animation does not
// blend out of an old one. Overlays and the stored input stay.
void c_GM_pl_anims::ResetState() {
  cur_state = {};
  stack_count = 0;
  idle = {};
}

void c_GM_pl_anims::DoTick(float dt, const s_GM_pl_animinput* input, float speed) {
  // Without new input the last one stays in force. It is a copy because RaiseAfterShot changes its
  // aim, which must happen before the wanted state is built from it.
  if (input) anim_input = *input;
  RaiseAfterShot(dt);
  DoTick_Overlays(dt, input);
  DoTick_WalkVariation(dt);
  idle.DoTick(owner, dt);
  DoTick_Coma(dt);

  s_GM_pl_animstate wanted;
  // False comes only from a vehicle link without a seat or with a seat that hides its user; the
  // current state then stands still and no events fire.
  if (!_FillCurNewState(&wanted, anim_input)) return;
  if (wanted.Equals(cur_state))
    Continue(wanted, dt, speed);
  else
    Change(std::move(wanted), dt);
  FireEvents();
  TickVariations(dt, GetCurrentAnimId());
}

// Knives and grenades have no magazine, and arms that move by themselves.
void c_GM_pl_anims::ShowShot() {
  constexpr float HELD_UP = 0.5f;  // seconds
  if (!owner) return;              // his shot may be heard of before his first life
  const c_weap* const weapon = owner->GetCurWeapon();
  if (!weapon || weapon->flags & WF_NO_AIM || !weapon->type->magazines[0].capacity) return;
  // Assigned, not added: shot_time goes on falling below zero between shots, and a new shot
  // restarts the half second.
  if (owner->stance.now < PL_PRONE) shot_time = HELD_UP;
}

// Overrides the aim of the input only while it is higher. After the half second shot_aim drops
// from 1 to 0 in a quarter of a second, and 0.1 s into that it is 0.6. Clearing `aiming` on the
// way down makes FillUpright choose the lowering animation.
void c_GM_pl_anims::RaiseAfterShot(float dt) {
  constexpr float DOWN = 4;  // per second; up at once, or the kick would have no pose to play over
  const bool up = (shot_time -= dt) > 0;
  shot_aim = up ? 1 : std::max(shot_aim - DOWN * dt, 0.0f);
  if (shot_aim <= anim_input.aim) return;
  anim_input.aim = shot_aim;
  anim_input.aiming = up;
}

// Looks at the first item only; an empty state and the poses of seats and guns give -1.
i32 c_GM_pl_anims::GetCurrentAnimId() const {
  return cur_state.count && cur_state.items[0].ref.kind == PL_ANIM_DATABASE ? i32(cur_state.items[0].ref.b) : -1;
}

// The order of the tests matters. A posed item gives its phase as a share, so 0.25 of a stream of
// 1.2 becomes 0.3, and this wins over PL_ITEM_ONCE for a death shown at its end. Items with
// neither pose nor time run on from their old phase, and walking ones scale with the speed.
static float GetNextPhase(const s_GM_pl_animitem& item, const s_GM_pl_animitem& wanted, float dt, float speed) {
  if (wanted.flags & PL_ITEM_POSED) return wanted.phase * GAM_ANIM_PlayLength(item.stream);
  if (wanted.flags & PL_ITEM_TIME) return wanted.phase;
  const float phase = item.phase + dt * (wanted.flags & PL_ITEM_WALK ? speed : 1);
  if (wanted.flags & PL_ITEM_ONCE) return std::min(phase, GAM_ANIM_PlayLength(item.stream));
  return Wrap(phase, GAM_ANIM_CycleLength(item.stream));
}

// Expects that Equals held, so items match by index and share their streams.
void c_GM_pl_anims::Continue(const s_GM_pl_animstate& wanted, float dt, float speed) {
  cur_state.blend += wanted.blend_speed * dt;
  // Once the new state is fully blended in, the older ones no longer show and are dropped
  // together.
  if (cur_state.blend > 1) {
    cur_state.blend = 1;
    stack_count = 0;
  }
  for (u32 i = 0; i < cur_state.count; i++) {
    s_GM_pl_animitem& item = cur_state.items[i];
    item.place_pos = wanted.items[i].place_pos;
    item.place_rot = wanted.items[i].place_rot;
    item.weight = wanted.items[i].weight;
    // FireEvents needs the phase from before this tick, so it is saved first.
    item.prev_phase = item.phase;
    item.phase = GetNextPhase(item, wanted.items[i], dt, speed);
  }
  AdvanceLoops(dt);
}

static float GetFootPhase(const s_GM_pl_animitem& item) {
  const s_GAM_AnimDBEntry* const entry =
      item.ref.kind == PL_ANIM_DATABASE ? GAM_AnimDB.Get(item.ref.a, item.ref.b) : nullptr;
  return entry ? entry->foot_phase : 0;
}

// A new walking cycle begins with the foot that the old one is at.
static float GetPhaseInStep(const s_GM_pl_animitem& old, const s_GM_pl_animitem& now) {
  // Both foot phases are shares of a cycle. Old phase 0.9 of 1.2 is 0.75; with foot phases 0.1 and
  // 0.5 that makes 1.15, wrapped to 0.15, and in a new cycle of 0.8 the walk begins at 0.12.
  float share = Ratio(old.phase, GAM_ANIM_CycleLength(old.stream), 0) - GetFootPhase(old) + GetFootPhase(now);
  if (share >= 1) share -= 1;
  if (share < 0) share += 1;
  return share * GAM_ANIM_CycleLength(now.stream);
}

void c_GM_pl_anims::Change(s_GM_pl_animstate&& wanted, float dt) {
  if (cur_state.count) {
    // The newest state sits at index 0. When the stack is full, the shift overwrites the oldest
    // one.
    stack_count = std::min(stack_count + 1, STACK);
    std::move_backward(blend_stack, blend_stack + stack_count - 1, blend_stack + stack_count);
    blend_stack[0] = std::move(cur_state);
  }
  // Runs after the push, so the walk that has just been replaced also gets this tick before its
  // phase is taken over below.
  AdvanceLoops(dt);

  // Searches from the newest state to the oldest, so a walk resumed after a short stop still falls
  // into step while the earlier walk is blending out. The pointer leads into the stack and so
  // outlives the overwriting of cur_state.
  const s_GM_pl_animitem* walk = nullptr;
  for (u32 s = 0; s < stack_count && !walk; s++)
    for (u32 i = 0; i < blend_stack[s].count && !walk; i++)
      if (blend_stack[s].items[i].flags & PL_ITEM_WALK) walk = &blend_stack[s].items[i];

  cur_state = std::move(wanted);
  cur_state.blend = std::min(dt * cur_state.blend_speed, 1.0f);
  for (u32 i = 0; i < cur_state.count; i++) {
    s_GM_pl_animitem& item = cur_state.items[i];
    if (item.flags & PL_ITEM_POSED)
      item.phase *= GAM_ANIM_PlayLength(item.stream);
    else if (item.flags & PL_ITEM_WALK && walk)
      item.phase = GetPhaseInStep(*walk, item);
    // Equal phases give an empty span, so a new state fires no events for what lies before its
    // starting point.
    item.prev_phase = item.phase;
  }
}

// One animation of the database, or of a more general class; the state is empty when there is none.
void c_GM_pl_anims::FillTail(s_GM_pl_animstate* out, u32 anim_class, u32 number) {
  if (!HasAnim(&anim_class, number)) {
    out->count = 0;
    return;
  }
  out->count = 1;
  s_GM_pl_animitem& item = out->items[0];
  item.weight = 1;
  item.ref.kind = PL_ANIM_DATABASE;
  item.ref.a = anim_class;
  item.ref.b = number;
  item.stream = GetAnim(anim_class, number);
}

// The order of the tests is the order of precedence: whatever comes earlier hides everything after
// it. An empty state may still return true; only the last step, for moving and standing, has a
// substitute.
bool c_GM_pl_anims::_FillCurNewState(s_GM_pl_animstate* out, const s_GM_pl_animinput& input) {
  s_GM_pl_animitem& item = out->items[0];
  // Marks the first item only; further items of a seat or gun pose do not carry the flag.
  const auto whole_body = [&] {
    item.flags |= PL_ITEM_WHOLE;
    return true;
  };
  const auto show = [&](u32 number, u32 flags) {
    item.flags = flags;
    FillTail(out, GetWeaponAnimClass(), number);
    return true;
  };

  if (owner->ai && owner->ai->hide_pose.GetHidePoseAnim(*owner, out)) return true;
  if (owner->spec_move.active) {
    FillSpecialMoveState(out);
    return whole_body();
  }
  switch (owner->link.type) {
    case PL_LINK_NONE:
      break;
    case PL_LINK_GUN:
      FillMwpLinkState(out, owner->link.gun);
      return whole_body();
    case PL_LINK_VEHICLE: {
      const s_GM_veh_seat* const seat = owner->link.GetSeat();
      if (!seat || seat->flags & SEAT_HIDES) return false;
      // A seat with a gun uses the gun's pose only once the player is seated. Getting in, getting
      // out and dying there use the seat's own animations.
      seat->gun && owner->link.state == PL_SEAT_SEATED ? FillMwpLinkState(out, seat->gun) : FillSeatState(out);
      return whole_body();
    }
    default:
      COM_message("c_GM_pl_anims::_FillCurNewState() wrong link");
      return show(ANIM_STAND, 0);
  }
  if (owner->GetPhase() == e_GM_pl_phase::coma) {
    const u32 number = GetComaAnim();
    // Drawn again on every tick in coma, so the last draw is the one that stays when the coma
    // ends.
    death_anim = crt_rand() & 1 ? ANIM_DIE_WOUNDED : ANIM_DIE_WOUNDED_808;
    return show(number, 0);
  }
  if (owner->GetPhase() == e_GM_pl_phase::dead) {
    const u32 number = GetDeathAnim();
    // Phase 1 of a posed item is the end of the stream, so the body lies in its final pose at
    // once.
    if (death_at_end) item.phase = 1;
    return show(number, death_at_end ? PL_ITEM_ONCE | PL_ITEM_POSED : PL_ITEM_ONCE);
  }
  if (owner->fallen.stand_up_time > 0) return show(ANIM_WAKE, PL_ITEM_WHOLE);
  if (FillBarrierAnimState(out)) return whole_body();
  if (owner->ladder.ladder) {
    FillLadderAnimState(out);
    return whole_body();
  }
  if (owner->water.swim_time > 0) return show(GetWaterAnim(*owner, !input.airborne), 0);
  // Players who are not human go on to moving or standing while airborne. A blend speed of 20 is a
  // change within 0.05 s.
  if (input.airborne && owner->IsHuman()) {
    out->blend_speed = 20;
    return show(ANIM_AIR, PL_ITEM_ONCE | PL_ITEM_WHOLE);
  }
  if (!input.move_keys || !FillMoveState(out, input)) FillStandState(out, input);
  // No animation for this weapon and pose: start from a clean state and try plain standing, which
  // may also turn out empty.
  if (!out->count) {
    *out = {};
    return show(ANIM_STAND, 0);
  }
  return true;
}

// Returns false when nothing can be shown, and the caller then falls back to standing. This covers
// aiming while prone as well as an animation that is not found.
bool c_GM_pl_anims::FillMoveState(s_GM_pl_animstate* out, const s_GM_pl_animinput& input) {
  *out = {};
  const u32 stance = std::min(input.stance, u32(PL_PRONE));
  if (input.aiming && stance == PL_PRONE) return false;
  // Ids lie in blocks of one stance each, and within a gait the offsets are 0 forward, 1 back, 2
  // right and 3 left.
  u32 number = stance * ANIM_PER_STANCE + (input.aiming ? ANIM_AIM_WALK : input.sprint ? ANIM_RUN : ANIM_WALK);
  if (!input.sprint) {
    const u32 keys = input.move_keys;
    // Only crouching without aiming has diagonal animations. Elsewhere back wins over the sides,
    // and a side counts only without forward: back and left together give offset 1.
    if (stance == PL_CROUCH && !input.aiming) {
      switch (keys) {
        case PL_KEY_BACK:
          number += 1;
          break;
        case PL_KEY_LEFT:
          number += 3;
          break;
        case PL_KEY_RIGHT:
          number += 2;
          break;
        case PL_KEY_FORWARD | PL_KEY_LEFT:
          number = ANIM_CROUCH_FRONT_LEFT;
          break;
        case PL_KEY_BACK | PL_KEY_LEFT:
          number = ANIM_CROUCH_BACK_LEFT;
          break;
        case PL_KEY_FORWARD | PL_KEY_RIGHT:
          number = ANIM_CROUCH_FRONT_RIGHT;
          break;
        case PL_KEY_BACK | PL_KEY_RIGHT:
          number = ANIM_CROUCH_BACK_RIGHT;
          break;
      }
    } else if (keys & PL_KEY_BACK) {
      number += 1;
    } else if (!(keys & PL_KEY_FORWARD)) {
      number += keys & PL_KEY_LEFT ? 3 : keys & PL_KEY_RIGHT ? 2 : 0;
    }
    // Relies on the diagonal ids lying together between these two; they take no walk variant.
    const bool diagonal = number >= ANIM_CROUCH_FRONT_RIGHT && number <= ANIM_CROUCH_BACK_RIGHT;
    if (!input.aiming && !diagonal && !(anim_flags & NO_WALK_VARIATIONS)) number = GetWalkVariant(number);
  }
  out->items[0].flags = PL_ITEM_WALK;
  FillTail(out, GetWeaponAnimClass(), number);
  return out->count > 0;
}

namespace {
// The animation of standing, or two that are blended as the weapon is raised.
struct s_Stand {
  u32 count = 0;
  u32 number[2] = {};
  float weight[2] = {};
  u32 flags = 0;
  float phase = 0;
  float blend_speed = 5;

  void Show(u32 n, u32 f = 0, float p = 0) {
    count = 1;
    number[0] = n;
    weight[0] = 1;
    flags = f;
    phase = p;
  }
  void ShowBoth(u32 lowered, u32 aimed, float aim, float p) {
    count = 2;
    number[0] = lowered;
    number[1] = aimed;
    weight[0] = 1 - aim;
    weight[1] = aim;
    flags = PL_ITEM_POSED;
    phase = p;
  }
};

// The old stance is in the low 16 bits and the new one in the high 16. A value of 0 counts as no
// change.
constexpr u32 FromTo(u32 from, u32 to) { return from | to << 16; }

// Changes to or from prone have one animation and ignore the aim. A pair not listed leaves the
// count at 0, and the player ends up in plain standing.
void FillStanceChange(s_Stand* s, u32 change, float progress, float aim) {
  switch (change) {
    case FromTo(PL_STAND, PL_CROUCH):
      return s->ShowBoth(ANIM_TO_CROUCH, ANIM_AIM_TO_CROUCH, aim, progress);
    case FromTo(PL_CROUCH, PL_STAND):
      return s->ShowBoth(ANIM_FROM_CROUCH, ANIM_AIM_FROM_CROUCH, aim, progress);
    case FromTo(PL_STAND, PL_PRONE):
      return s->Show(ANIM_LIE_DOWN, PL_ITEM_POSED, progress);
    case FromTo(PL_PRONE, PL_STAND):
      return s->Show(ANIM_STAND_UP, PL_ITEM_POSED, progress);
    case FromTo(PL_CROUCH, PL_PRONE):
      return s->Show(ANIM_CROUCH_TO_PRONE, PL_ITEM_POSED, progress);
    case FromTo(PL_PRONE, PL_CROUCH):
      return s->Show(ANIM_PRONE_TO_CROUCH, PL_ITEM_POSED, progress);
  }
}

void FillUpright(s_Stand* s, u32 stance, const s_GM_pl_animinput& input) {
  const u32 base = stance == PL_CROUCH ? ANIM_PER_STANCE : 0;
  // The sign of the lean picks the side and its size is the phase, so -0.4 is the left lean at
  // 0.4. Within 0.01 of upright the lean is ignored.
  if (input.lean < -0.01f) return s->ShowBoth(base + ANIM_LEAN_LEFT, base + ANIM_AIM_LEAN_LEFT, input.aim, -input.lean);
  if (input.lean > 0.01f) return s->ShowBoth(base + ANIM_LEAN_RIGHT, base + ANIM_AIM_LEAN_RIGHT, input.aim, input.lean);
  if (input.aim < 0.01f) return s->Show(base + ANIM_STAND);
  if (input.aim > 0.99f) return s->Show(base + ANIM_AIM);
  const bool crouched = stance == PL_CROUCH;
  // Raising and lowering are separate streams placed by the aim, not by time: at aim 0.7 raising
  // stands at 0.7 and lowering at 0.3. The faster blend, 0.08 s, covers the switch between them.
  if (input.aiming)
    s->Show(crouched ? ANIM_CROUCH_RAISE : ANIM_RAISE, PL_ITEM_POSED, input.aim);
  else
    s->Show(crouched ? ANIM_CROUCH_LOWER : ANIM_LOWER, PL_ITEM_POSED, 1 - input.aim);
  s->blend_speed = 12.5f;
}

// The lowered and the aimed lean share one corner pose, so a blended pair becomes the same id
// twice with weights that still sum to 1. Other ids pass unchanged.
u32 GetCornerLean(u32 number) {
  switch (number) {
    case ANIM_LEAN_LEFT:
    case ANIM_AIM_LEAN_LEFT:
      return ANIM_CORNER_LEFT;
    case ANIM_LEAN_RIGHT:
    case ANIM_AIM_LEAN_RIGHT:
      return ANIM_CORNER_RIGHT;
    case ANIM_CROUCH_LEAN_LEFT:
    case ANIM_CROUCH_AIM_LEAN_LEFT:
      return ANIM_CROUCH_CORNER_LEFT;
    case ANIM_CROUCH_LEAN_RIGHT:
    case ANIM_CROUCH_AIM_LEAN_RIGHT:
      return ANIM_CROUCH_CORNER_RIGHT;
  }
  return number;
}
}  // namespace

void c_GM_pl_anims::FillStandState(s_GM_pl_animstate* out, const s_GM_pl_animinput& input) {
  *out = {};
  s_Stand s;
  u32 stance = input.stance, change = input.stance_change;
  // Whoever leans keeps leaning while he rises or ducks.
  if (std::fabs(input.lean) > 0.01f) {
    // The change is dropped in favour of the lean, and the stance jumps halfway through it, with
    // the state blend softening the jump.
    if (change == FromTo(PL_CROUCH, PL_STAND)) {
      stance = input.stance_progress < 0.5f ? PL_CROUCH : PL_STAND;
      change = 0;
    } else if (change == FromTo(PL_STAND, PL_CROUCH)) {
      stance = input.stance_progress <= 0.5f ? PL_STAND : PL_CROUCH;
      change = 0;
    }
  }
  if (change) {
    FillStanceChange(&s, change, input.stance_progress, input.aim);
  } else if (owner->gait.turn.direction) {
    static constexpr u32 TURNS[3] = {ANIM_TURN_LEFT, ANIM_CROUCH_TURN, ANIM_PRONE_TURN};
    // Each stance has four turn ids in a row: 1 is added for a raised weapon and 2 for direction
    // 1. Crouched, direction 1 and aim 0.8 give ANIM_CROUCH_TURN + 3.
    const u32 number =
        TURNS[std::min(stance, 2u)] + (owner->gait.turn.direction == 1 ? 2 : 0) + (input.aim > 0.5f ? 1 : 0);
    s.Show(number, PL_ITEM_POSED, owner->gait.turn.phase);
  } else if (stance == PL_PRONE) {
    // The phase follows the view: a pitch of -PI / 4 gives 0, level gives 0.5 and PI / 4 gives 1.
    s.Show(input.aim > 0.5f ? ANIM_PRONE_AIM : ANIM_PRONE, PL_ITEM_POSED, 1 - (PI / 4 - owner->view.pitch) * (2 / PI));
  } else if (owner->ai && owner->ai->turn_anim.id) {
    s.Show(owner->ai->turn_anim.id, PL_ITEM_TIME, owner->ai->turn_anim.elapsed);
    idle.Reset();
  } else {
    FillUpright(&s, stance, input);
  }

  if (owner->ai) {
    // Idle variants replace only the upright, lowered stand. Any other pose resets the pause and
    // the gesture on every tick it lasts.
    if (s.count == 1 && s.number[0] == ANIM_STAND && !(anim_flags & NO_IDLE_VARIATIONS)) {
      s.number[0] = idle.GetStandId(owner, ANIM_STAND);
    } else {
      idle.pause = 1;
      idle.gesture = 0;
    }
    if (owner->ai->IsDangerWatchPose())
      for (u32& number : s.number) number = GetCornerLean(number);
  }

  out->blend_speed = s.blend_speed;
  for (u32 i = 0; i < s.count; i++) {
    // Fetched again for each item, since HasAnim may have changed the class for the one before. An
    // id without an animation is skipped and the other keeps its weight.
    u32 anim_class = GetWeaponAnimClass();
    if (!HasAnim(&anim_class, s.number[i])) continue;
    s_GM_pl_animitem& item = out->items[out->count++];
    item.flags = s.flags;
    item.phase = s.phase;
    item.weight = s.weight[i];
    item.ref.kind = PL_ANIM_DATABASE;
    item.ref.a = anim_class;
    item.ref.b = s.number[i];
    item.stream = GetAnim(anim_class, s.number[i]);
  }
}

void c_GM_pl_anims::FillSpecialMoveState(s_GM_pl_animstate* out) const {
  const s_GM_pl_specmove& move = owner->spec_move;
  s_GM_pl_animitem& item = out->items[0];
  out->count = 1;
  out->blend_speed = 10;
  item.flags = PL_ITEM_POS | PL_ITEM_ROT | PL_ITEM_TIME;
  item.ref.kind = PL_ANIM_DATABASE;
  item.ref.b = move.anim;
  item.stream = move.stream ? move.stream : GetAnim(0, move.anim);
  item.phase = move.time;
  item.weight = 1;
  item.place_pos = move.start + move.way * std::min(Ratio(move.time, move.length, 1), 1.0f);
  item.place_rot = {0, 0, move.heading};
}

// Entering, leaving and dying show one stream, while a gunner gets a base pose with two pitch
// poses on top. The caller returns this state as it is, so an empty one is not replaced by
// standing.
void c_GM_pl_anims::FillSeatState(s_GM_pl_animstate* out) const {
  constexpr u32 PLACED = PL_ITEM_POS | PL_ITEM_ROT;
  enum { ENTER, LEAVE, SIT, PITCH_DOWN, GUNNER, PITCH_UP, DEAD };
  const s_GM_pl_link& link = owner->link;
  const s_GM_veh_seat& seat = *link.GetSeat();
  const u32 weapon_class = GetWeaponAnimClass();
  s_GM_pl_animitem& item = out->items[0];
  const auto show = [&](s_GM_pl_animitem* i, u32 anim) {
    i->ref.kind = PL_ANIM_SEAT;
    i->ref.a = anim;
    i->stream = seat.GetLinkAnim(anim, weapon_class, this);
  };
  out->count = 1;
  item.weight = 1;
  seat.GetEyePos(&item.place_pos, &item.place_rot);

  switch (link.state) {
    case PL_SEAT_ENTERING:
    case PL_SEAT_LEAVING:
      show(&item, link.state == PL_SEAT_ENTERING ? ENTER : LEAVE);
      item.flags = PLACED;
      // The timer holds the time left: a stream of 2.0 with 1.5 to go starts at 0.5. Without a
      // time or pose flag this counts only when the state begins; later the phase runs on by
      // itself.
      item.phase = GAM_ANIM_PlayLength(item.stream) - link.timer;
      return;
    case PL_SEAT_DEAD:
      show(&item, DEAD);
      item.flags = PLACED | PL_ITEM_ONCE;
      if (!item.stream) out->count = 0;
      return;
  }

  const float turned = Ratio(link.yaw - seat.yaw_min, seat.yaw_max - seat.yaw_min, 0.5f);
  item.flags = PLACED | PL_ITEM_POSED;
  if (seat.kind != SEAT_GUNNER) {
    show(&item, SIT);
    if (seat.pose_plays)
      item.flags = PLACED;
    else
      item.phase = seat.kind == SEAT_DRIVER ? 0.5f - 0.5f * link.vehicle->GetSteerCurve() : turned;
    return;
  }
  show(&item, GUNNER);
  item.phase = turned;
  out->count = 3;
  // Copied once placement, flags and phase are set, so all three poses turn together and differ
  // only in stream and weight.
  out->items[1] = out->items[2] = item;
  show(&out->items[1], PITCH_DOWN);
  show(&out->items[2], PITCH_UP);
  // Pitch and limit have the same sign where this applies, so -10 against -20 gives 0.5. At most
  // one of the two pitch poses has any weight.
  const auto weight = [&](const s_GM_pl_animitem& i, float limit, bool applies) {
    return applies && i.stream ? std::min(Ratio(link.pitch, limit, 0), 1.0f) : 0;
  };
  out->items[1].weight = weight(out->items[1], seat.pitch_min, link.pitch < 0);
  out->items[2].weight = weight(out->items[2], seat.pitch_max, link.pitch > 0);
}

// Always gives three items, even with a weight of 0 or no stream, so the state stays equal as the
// pitch crosses zero and does not start a new blend.
void c_GM_pl_anims::FillMwpLinkState(s_GM_pl_animstate* out, c_GM_mwp* gun) {
  enum { UP, CENTRE, DOWN };
  out->count = 3;
  out->blend_speed = 5;
  s_GM_pl_animitem& base = out->items[0];
  base.flags = PL_ITEM_POSED;
  if (gun->GetEntryTransform(&base.place_pos, &base.place_rot)) base.flags |= PL_ITEM_POS | PL_ITEM_ROT;
  base.ref.kind = PL_ANIM_GUN;
  gun->GetLinkInfo(&base.ref.b, &base.ref.id);
  base.stream = gun->anims[CENTRE];
  base.phase = Ratio(gun->yaw - gun->yaw_min, gun->yaw_max - gun->yaw_min, 0);
  base.weight = 1;
  // Takes a full copy of the base, so the base must be complete before the first call.
  const auto bend = [&](u32 index, u32 anim, float limit, bool applies) {
    s_GM_pl_animitem& item = out->items[index] = base;
    item.ref.a = index;
    item.stream = gun->anims[anim];
    item.weight = applies && item.stream ? std::min(Ratio(gun->pitch, limit, 0), 1.0f) : 0;
  };
  bend(1, UP, gun->pitch_max, gun->pitch > 0);
  bend(2, DOWN, gun->pitch_min, gun->pitch < 0);
}

// --- what runs along ---

void c_GM_pl_anims::AdvanceLoops(float dt) {
  for (u32 s = 0; s < stack_count; s++)
    for (u32 i = 0; i < blend_stack[s].count; i++) {
      s_GM_pl_animitem& item = blend_stack[s].items[i];
      if (item.flags & PL_ITEM_WALK) item.phase = Wrap(item.phase + dt, GAM_ANIM_CycleLength(item.stream));
    }
}

// `cycle`: length of what begins again, 0 for the rest.
static void FireStreamEvents(c_GM_player* player, const c_ske_stream* stream, float previous, float current,
                             float cycle) {
  if (!stream || !stream->events) return;
  // A phase that has wrapped is unrolled: from 1.1 to 0.1 in a cycle of 1.2 becomes the span 1.1
  // to 1.3, and events at the seam are not lost.
  if (current < previous) current += cycle;
  static_cast<const c_ED_ANM_stg*>(stream->events)->FireEvents(player, previous, current, cycle, !(cycle > 0));
}

// Of the items shown together only the strongest fires, so blended poses do not double a sound or
// step; on equal weights the first wins. States that are blending out fire nothing, while each
// overlay fires on its own.
void c_GM_pl_anims::FireEvents() {
  const s_GM_pl_animitem* strongest = nullptr;
  for (u32 i = 0; i < cur_state.count; i++)
    if (cur_state.items[i].weight > (strongest ? strongest->weight : 0)) strongest = &cur_state.items[i];
  if (strongest) {
    const bool loops = !(strongest->flags & (PL_ITEM_ONCE | PL_ITEM_TIME | PL_ITEM_POSED));
    FireStreamEvents(owner, strongest->stream, strongest->prev_phase, strongest->phase,
                     loops ? GAM_ANIM_CycleLength(strongest->stream) : 0);
  }
  for (u32 i = 0; i < overlay_count; i++)
    FireStreamEvents(owner, overlays[i].stream, overlays[i].prev_time, overlays[i].time,
                     overlays[i].loop ? overlays[i].end : 0);
}

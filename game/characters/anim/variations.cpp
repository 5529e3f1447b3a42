// What keeps a body from looking like a machine: steps of its own, shifts of weight, gestures, twitches in coma.
#include <algorithm>

#include "base/random.h"
#include "game/ai/agent.h"
#include "game/characters/anim/state_machine.h"
#include "game/characters/player.h"

namespace {
// Varies walking, standing and coma with countdown timers. The tick methods move the timers and
// choose variations, while the getters turn the present choice into an animation number. Walking
// and standing variations are used only when GetAnim finds them for the weapon in hand; otherwise
// the plain number stays. The coma sequence is started by GetComaAnim, and until then DoTick_Coma
// does nothing.
enum e_Coma : u32 { COMA_NEW = 0, COMA_FALLING = 1, COMA_LYING = 2, COMA_TWITCHING = 3 };
constexpr float LONGEST_SPECIAL_START = 0.2f;  // seconds into a cycle; later the swap would show
}  // namespace

// While a special cycle plays, its number is the answer whatever was asked for. Otherwise variant
// 2 of number n is n + 8.
u32 c_GM_pl_anims::GetWalkVariant(u32 number) const {
  if (walk_variant.special_time < 0) return walk_variant.special;
  const u32 variant = number + 4 * walk_variant.variant;
  return walk_variant.variant && GetAnim(GetWeaponAnimClass(), variant) ? variant : number;
}

// At exactly 0 special_time means that a special cycle is due: each frame tries again until one
// can start or the timer is set anew.
void c_GM_pl_anims::DoTick_WalkVariation(float dt) {
  s_GM_pl_walkvariant& walk = walk_variant;
  walk.time -= dt;
  if (walk.time < 0) {
    walk.variant = u32(crt_rand() % 3);
    walk.time = 12 + GAM_FRandSym(4);
  }
  if (walk.special_time > 0) {
    // Stops at 0, because a negative rest would be taken for a special cycle that is playing.
    walk.special_time = std::max(walk.special_time - dt, 0.0f);
    return;
  }

  const u32 anim_class = GetWeaponAnimClass();
  s_GM_pl_animitem& item = cur_state.items[0];
  const bool alone = cur_state.count == 1 && item.ref.kind == PL_ANIM_DATABASE && item.ref.a == anim_class;
  if (walk.special_time < 0) {
    walk.special_time += dt;
    if (walk.special_time < 0) return;
    walk.special_time = 10 + GAM_FRandSym(5);
    // If the body has changed to something else meanwhile, there is nothing to swap back. The
    // phase is left as it is.
    if (alone && item.ref.b == walk.special) {
      item.ref.b = walk.base;
      item.stream = GetAnim(anim_class, walk.base);
    }
    return;
  }
  if (!alone || item.phase >= LONGEST_SPECIAL_START) return;
  const u32 number = item.ref.b;
  if (number != ANIM_WALK && number != ANIM_CROUCH_WALK && number != ANIM_CRAWL) {
    walk.special_time = 10 + GAM_FRandSym(5);
    return;
  }
  walk.base = number;
  // 12 to 14 further on, clear of the 4 and 8 that GetWalkVariant adds.
  walk.special = number + 12 + u32(crt_rand() % 3);
  c_ske_stream* const stream = GetAnim(anim_class, walk.special);
  if (!stream) return;
  item.ref.b = walk.special;
  item.stream = stream;
  // Minus what is left of the cycle: 0.1 into one of 1.2 seconds gives -1.1, which counts up to 0.
  walk.special_time = item.phase - GAM_ANIM_CycleLength(stream);
}

static void InitIdleTimer(s_GM_pl_animidle* idle) {
  idle->gesture = 0;
  idle->gesture_timer = 8 + GAM_FRandSym(1);
  idle->gesture_time = 5;
}

void c_GM_pl_anims::ResetIdleTimers() {
  InitIdleTimer(&idle);
  idle.variant_time = 8;
}

// --- AI characters that stand ---

void s_GM_pl_animidle::Restart() {
  // Chosen before the reset below wipes the old variant. From variant 1 or 2 it goes on to 1 or 2;
  // only Reset leads back to 0.
  const u32 next = variant ? u32(crt_rand() & 1) + 1 : u32(crt_rand() % 3);
  *this = {};
  variant = next;
  variant_time = 16 + GAM_FRandSym(4);
  gesture_timer = 4 + GAM_FRandSym(2);
}

void s_GM_pl_animidle::Reset() {
  *this = {};
  variant_time = 12 + GAM_FRandSym(2);
  gesture_timer = 4 + GAM_FRandSym(2);
}

u32 s_GM_pl_animidle::GetStandId(const c_GM_player* player, u32 number) const {
  if (gesture) return gesture;
  // Number 0 becomes 11 in variant 1 and 16 in variant 2. The gestures of these variants follow
  // directly: 12 to 14 and 17 to 19.
  const u32 varied = number + 5 * variant + 6;
  return variant && player->anims.GetAnim(player->anims.GetWeaponAnimClass(), varied) ? varied : number;
}

// The first of `count` numbers from `first` on that exists, beginning anywhere; 0 = none.
static u32 ChooseGesture(const c_GM_pl_anims& anims, const u32* numbers, u32 count) {
  const u32 start = u32(crt_rand()) % count;
  for (u32 i = 0; i < count; i++) {
    const u32 number = numbers[(start + i) % count];
    if (anims.GetAnim(anims.GetWeaponAnimClass(), number)) return number;
  }
  return 0;
}

void s_GM_pl_animidle::DoTick(c_GM_player* player, float dt) {
  const bool peace = player->ai && player->ai->mode == AI_PEACE;
  if (peace) {
    variant_time -= dt;
    if (variant_time < 0) Restart();
  } else if (variant) {
    // Peace is over, or there is no AI: the relaxed stance is dropped at once.
    Reset();
  }
  if (!player->ai) return;

  // During a pause neither a gesture nor its timer advances, and afterwards the wait starts
  // afresh.
  if (pause > 0) {
    pause -= dt;
    if (pause > 0) return;
    pause = 0;
    gesture_timer = 4 + GAM_FRandSym(2);
  }
  if (gesture) {
    gesture_time -= dt;
    if (gesture_time < 0) gesture = 0;
    return;
  }
  gesture_timer -= dt;
  if (gesture_timer >= 0) return;
  static constexpr u32 RELAXED[] = {ANIM_LOOK_ROUND, 2, 3, 4, 5, ANIM_WIPE_FACE, 7},
                       TENSE[] = {ANIM_LOOK_ROUND, ANIM_WIPE_FACE};
  const u32 of_variant[] = {5 * variant + 7, 5 * variant + 8, 5 * variant + 9};
  const c_GM_pl_anims& anims = player->anims;
  gesture = variant ? ChooseGesture(anims, of_variant, 3)
            : peace ? ChooseGesture(anims, RELAXED, 7)
                    : ChooseGesture(anims, TENSE, 2);
  if (gesture) gesture_time = GAM_ANIM_CycleLength(anims.GetAnim(anims.GetWeaponAnimClass(), gesture));
  // This wait begins only after the gesture, since the timer stands still while one plays. When no
  // gesture was found, it puts off the next search.
  gesture_timer = 6 + GAM_FRandSym(2);
}

// --- coma ---

u32 c_GM_pl_anims::GetComaAnim() {
  if (coma_state == COMA_NEW) {
    coma_state = COMA_FALLING;
    const u32 standing = owner->stance.now == PL_STAND ? ANIM_FALL_WOUNDED : ANIM_CROUCH_FALL_WOUNDED;
    // The second fall is reached by the same distance for both stances, so the crouching pair must
    // lie as far apart as the standing pair.
    coma_anim = crt_rand() & 1 ? standing : standing + ANIM_FALL_WOUNDED_806 - ANIM_FALL_WOUNDED;
    coma_time = GAM_ANIM_PlayLength(GetAnim(0, coma_anim));
  }
  return coma_state == COMA_FALLING ? coma_anim : coma_state == COMA_LYING ? ANIM_WOUNDED : ANIM_WOUNDED_TWITCH;
}

// From the first frame on, which has no animation yet. In a seat nobody falls.
bool c_GM_pl_anims::FallsIntoComa() const {
  return coma_state == COMA_FALLING || (coma_state == COMA_NEW && owner->link.type == PL_LINK_NONE);
}

// After the fall, lying and twitching take turns for as long as this is called.
void c_GM_pl_anims::DoTick_Coma(float dt) {
  if (coma_state == COMA_NEW) return;
  coma_time -= dt;
  if (coma_time > 0) return;
  if (coma_state == COMA_LYING) {
    coma_state = COMA_TWITCHING;
    coma_time = GAM_ANIM_PlayLength(GetAnim(0, ANIM_WOUNDED_TWITCH));
    return;
  }
  // Must come before the state is overwritten: the first rest after the fall varies less than
  // later ones.
  coma_time = 5 + GAM_FRandSym(coma_state == COMA_FALLING ? 1 : 1.5f);
  coma_state = COMA_LYING;
}

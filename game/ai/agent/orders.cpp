// What scripts set, order and ask of one character.
#include <cstring>

#include "base/numbers.h"
#include "game/ai/agent.h"
#include "game/characters/player.h"

// Takes in what scripts want of one character and reports back what its mind holds. Records are
// copied; a set of properties with a number that isn't finite is refused whole, while an order
// with a bad point or time becomes an empty one. SetProps also works out the derived fields, so
// the defaults go through it as well. Entering script mode clears the mind's own plans, and
// leaving it starts in peace.
static constexpr s_SC_P_AI_props DEFAULT_PROPS = {
    .sightRange = 100,
    .viewCone = {{2, 4.712389f, 3, 1}, {12, 2.9670596f, 3, 0.9f}, {50, 1.3962634f, 2.5f, 0.3f}},
    .sightMult = 2,
    .sightMultScript = 1,
    .sightMultPeace = 0.8f,
    .sightMultDanger = 1.2f,
    .sightMultAlert = 1.8f,
    .sightMultBattle = 1.5f,
    .sightMultSuspect = 4,
    .sightMultStance = {1, 0.7f, 0.4f},
    .speedSightA = 0.02f,
    .speedSightB = 0.15f,
    .speedSightC = 0.3f,
    .sightMultStanceChange = 3,
    .sightMultAiming = {1.2f, 3, 1.5f},
    .glimpseDecay = 0.05f,
    .memoryTime = 20,
    .suspectTime = 30,
    .suppressionNoFire = 25,
    .suppressionCalm = 5,
    .glimpseHearLevel = 0.3f,
    .hearGain = 4,
    .hearGainRange = 30,
    .hearGainHeight = 10,
    .watchDelayMin = 0.2f,
    .watchDelayMax = 0.7f,
    .watchTime = 1,
    .checkDelayMin = 1.5f,
    .checkDelayMax = 3,
    .glanceLevel = 0.3f,
    .coverSearchMax = 16,
    .coverSearchPerMetre = 0.7f,
    .coverSearchBase = 3,
    .coverWayFactor = 1.5f,
    .dangerSearchMax = 4,
    .dangerSearchBase = 1.5f,
    .dangerSearchGrowth = 0.7f,
    .dangerWayLimit = 6,
    .deadForgetRange = 10,
    .deadConfirmRate = 3,
    .deadDecay = 2,
    .aimErrorXY = 0.3f,
    .aimErrorZ = 0.1f,
    .aimBlendMin = 0.3f,
    .aimBlendMax = 0.6f,
    .hitReactRange = 4,
    .hitReactRangeCone = 10,
    .unsteadyMax = 0.7f,
    .unsteadyFire = 0.1f,
    .turnUnsteady = 0.5f,
    .closeRange = 8,
    .reactionPasses = 1.5f,
    .earlyShotDamage = 0.25f,
    .earlyShotScatter = 2,
    .bodySearchRange = 15,
    .besideWayLimit = 22,
    .dangerWatchChance = 1,
    .holdBreakRange = 5,
    .holdRangeScale = 2,
    .holdTimeMax = 14,
};

void c_GM_pl_ai::SetDefaultProps() { SetProps(&DEFAULT_PROPS); }

static bool AreAllFinite(s_SC_P_AI_props props) {
  // Integers are cleared in this copy because their bits may look like no finite float: 0xFFFFFFFF
  // would read as NaN.
  props.flags = props.hitReactNeedsSight = 0;  // the only words that are no floats
  float words[sizeof props / sizeof(float)];
  std::memcpy(words, &props, sizeof props);
  return std::ranges::all_of(words, [](float word) { return IsFinite(word); });
}

void c_GM_pl_ai::SetProps(const s_SC_P_AI_props* record) {
  s_SC_P_AI_props wanted = *record;
  const auto span_inverse = [&](int from) {
    // The default cones end at 2, 12 and 50 metres, so the spans 10 and 38 give 0.1 and about
    // 0.026. Distances that fall from one cone to the next give 0, not a negative slope.
    return std::max(Ratio(1, wanted.viewCone[from + 1].distance - wanted.viewCone[from].distance, 0), 0.0f);
  };
  wanted.viewConeSpan1Inv = span_inverse(0);
  wanted.viewConeSpan2Inv = span_inverse(1);
  wanted.hearRange2 = wanted.hearRange * wanted.hearRange;
  wanted.closeRange2 = wanted.closeRange * wanted.closeRange;
  // Checked after the squares, so a range whose square overflows to infinity is refused as well.
  if (AreAllFinite(wanted)) props = wanted;
}

void c_GM_pl_ai::SetScriptMode(bool on) {
  if (!on) {
    // Switching off a mode that isn't on leaves a running battle or alarm alone.
    if (IsScriptMode()) mode = AI_PEACE;
    return;
  }
  mode = AI_SCRIPT;
  move.watch = {};
  watch_shoot = {};
  watch_places.places.count = 0;
  shoot_req.kind = AI_REQ_NONE;
  errand.task = AI_TASK_NONE;
  gunner.CeaseFire();  // nothing else would take its finger off the trigger of a gun
}

void c_GM_pl_ai::SetWatchShoot(const s_SC_P_AI_WatchShoot* order) {
  watch_shoot = order && IsFinite(order->point) && !std::isnan(order->time) ? *order : s_SC_P_AI_WatchShoot{};
  // The stance is read once, now: later changes of posture don't alter the order.
  if (watch_shoot.flags & AI_ORDER_KEEP_STANCE) watch_shoot.stance = player->stance.now;
  watch_shoot.aim = watch_shoot.flags & AI_ORDER_KEEP_AIM ? player->aim.posture == 1 : watch_shoot.aim != 0;
  if (watch_shoot.flags & AI_ORDER_SHOOT && watch_shoot.stance == PL_PRONE) watch_shoot.aim = 1;  // or no weapon fires
}

int c_GM_pl_ai::GetStatus(s_SC_P_AI_status* out) const {
  // Scripts get this number for script mode; the other modes pass through with their internal
  // values.
  constexpr u32 STATUS_SCRIPT = 10;
  *out = {IsScriptMode() ? STATUS_SCRIPT : mode,
          situation.known.count,
          situation.suspects.count,
          situation.CountAlarms(),
          situation.glimpses.count,
          situation.look_points.count,
          situation.GetSuppression()};
  return 1;
}

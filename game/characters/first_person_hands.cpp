// What the hands do: actions of weapons and team commands, and how one animation fades into the next.
#include "game/characters/first_person_hands.h"

#include <algorithm>

#include "base/numbers.h"
#include "engine/core/messages.h"
#include "engine/skeleton/animation_file.h"
#include "game/characters/player.h"
#include "game/core/retire.h"
#include "game/core/view_modes.h"
#include "game/players/who_plays.h"
#include "game/weapons/weapon.h"

// Picks the animations that the local player's hands play and fades the older ones out. DoTick
// finds whose hands to show and follows a change of weapon type; Animate then counts the action
// down, builds a fresh state from it or, without one, from the player's movement, and gives it to
// Show. SetAction and PlayUserStream only record an action and its length, so what they start
// appears with the next tick. States hold streams as plain pointers, so they must be forgotten
// before the weapon or user_stream lets the data go.
c_GM_fpv GM_fpv;
u32 GM_fpv_debug_texts;

namespace {
constexpr u32 NO_SLOT = ~0u;

// The first of the animations that an action has.
u32 GetActionSlot(u32 action) {
  // Indexed by e_GM_fpv_action, so the order must follow that enum from FPV_NONE to FPV_DROP.
  static constexpr u32 SLOTS[] = {FPV_ANIM_STAND,        FPV_ANIM_RELOAD,       FPV_ANIM_HIDE,  FPV_ANIM_TAKE,
                                  FPV_ANIM_SHOOT,        FPV_ANIM_MODE1,        FPV_ANIM_MODE2, FPV_ANIM_BAYONET_TAKE,
                                  FPV_ANIM_BAYONET_HIDE, FPV_ANIM_BAYONET_STAB, FPV_ANIM_HIT,   FPV_ANIM_DROP};
  if (action < std::size(SLOTS)) return SLOTS[action];
  // Each user action takes three slots: FPV_USER + 2 gives 60 + 3 * 2 = 66. Actions 12 to 19, and
  // those from FPV_STREAM up, have none.
  return action >= FPV_USER && action < FPV_STREAM ? FPV_ANIM_USER + 3 * (action - FPV_USER) : NO_SLOT;
}

u32 GetCrawlSlot(u32 direction) {
  if (direction <= FPV_ANIM_CRAWL_RIGHT - FPV_ANIM_CRAWL) return FPV_ANIM_CRAWL + direction;
  COM_message("c_GM_fpv::_GetCurStateStativ() prone move error");
  return FPV_ANIM_CRAWL;
}
}  // namespace

void s_GM_fpv_shown::s_FreeStream::operator()(c_ske_stream* stream) const { ISKE_ReleaseAnimData(stream); }

void s_GM_fpv_shown::s_State::Add(u32 slot, float weight) {
  // Entries without weight are left out, so the count changes when a blend leaves or reaches zero,
  // and Show then starts a new fade.
  if (count < ENTRIES && weight > 0) entries[count++] = {0, nullptr, slot, 0, weight};
}

bool s_GM_fpv_shown::s_State::Shows(const s_State& other) const {
  // Weights and times are not compared. Different counts give false, which lets Show walk both
  // states with one index.
  return std::equal(entries, entries + count, other.entries, other.entries + other.count,
                    [](const s_Entry& a, const s_Entry& b) { return a.stream == b.stream; });
}

void c_GM_fpv::ForgetAnimations() {
  current = {};
  history.clear();
}

void c_GM_fpv::ShowHandsOf(c_GM_player* whose) {
  // Only the base part is reset, which also frees the user stream; the loaded models in `hands`
  // stay.
  static_cast<s_GM_fpv_shown&>(*this) = {};
  character = whose;
}

void c_GM_fpv::ForgetCharacter(const c_GM_player* player) {
  if (character == player) ShowHandsOf(nullptr);
}

void c_GM_fpv::ForgetWeapon(const c_weap* weapon) {
  if (character && character->GetCurWeapon() == weapon) ShowHandsOf(character);
}

void c_GM_fpv::GetScriptInfo(s_ScriptInfo* out) const {
  *out = {};
  if (!current.count) return;
  const s_Entry& first = current.entries[0];
  out->slot = static_cast<i32>(first.slot);
  out->time = first.time;
  if (first.stream && first.stream->data) out->frame_rate = first.stream->data->frame_rate;
}

// ---- actions ----

float c_GM_fpv::SetAction(c_GM_player* player, u32 new_action, u32* given_time, u32 flags) {
  const bool shown = player == character;
  // With FPV_ANYBODY, other players get the length of the animation, but nothing about the shown
  // hands changes for them.
  if (!shown && !(flags & FPV_ANYBODY)) return 0;
  c_weap* const weapon = player->GetCurWeapon();
  if (!weapon) return 0;
  const u32 slot = GetActionSlot(new_action);
  if (slot == NO_SLOT) {
    COM_message("c_GM_fpv::SetAction(%d) failed", new_action);
    return 0.1f;
  }
  if (shown && new_action == FPV_SHOOT) shot = true;
  const c_ske_stream* const stream = weapon->GetFpvAnimSlot(slot);
  if (!stream || !stream->data) {
    OSI_Set("missing fpv animation #%d for weap #%d", slot, weapon->type->id);
    if (shown) action = FPV_NONE;
    return 0;
  }
  float length = weapon->GetFpvAnimLength(slot);
  if (!shown) return length;
  // The script gets the length by pointer and may change it before it is stored as the action's
  // duration.
  time_is_given = static_cast<u32>(weapon->SCR_ValidateAnim(slot, &length, stream->data->frame_rate));
  // The script may have retired the weapon. The action is then not started and `given_time` stays
  // unwritten.
  if (GM_IsRetired(weapon)) return 0;
  if (given_time) *given_time = time_is_given;
  action = new_action;
  action_time = action_length = length;
  action_flags = flags;
  return length;
}

void c_GM_fpv::DropUserStream() {
  if (!user_stream) return;
  const auto uses = [&](const s_State& state) {
    return std::any_of(state.entries, state.entries + state.count,
                       [&](const s_Entry& e) { return e.stream == user_stream.get(); });
  };
  // Every state that points to the stream has to go before the reset below frees it.
  std::erase_if(history, uses);
  if (uses(current)) current = {};
  user_stream = nullptr;
}

float c_GM_fpv::PlayUserStream(c_GM_player* player, const char* file) {
  if (player != character) return 0;
  DropUserStream();
  user_stream.reset(SKE_LoadAnimData(file));
  if (!user_stream) return 0;
  action = FPV_STREAM;
  action_time = action_length = GAM_ANIM_PlayLength(user_stream.get());
  time_is_given = action_flags = 0;
  return action_length;
}

// ---- what is shown ----

void c_GM_fpv::FillShootState(s_State* out) const {
  const c_GM_player& p = *character;
  // Weights are not shares of one. Standing still gives SHOOT 1 alone; with moving at 0.4 it is
  // SHOOT 1 and SHOOT_RUN 0.4; a full aim leaves only SHOOT_AIM.
  if (p.aim.weight < 1) {
    if (p.gait.sprinting < 1) {
      if (p.gait.moving < 1) out->Add(FPV_ANIM_SHOOT, 1);
      out->Add(FPV_ANIM_SHOOT_RUN, p.gait.moving);
    }
    out->Add(FPV_ANIM_SHOOT_SPRINT, p.gait.sprinting);
  }
  out->Add(FPV_ANIM_SHOOT_AIM, p.aim.weight);
  out->blend_speed = 20;
}

void c_GM_fpv::FillActionState(s_State* out, const c_weap* weapon) const {
  out->blend_speed = action == FPV_TAKE ? 100000 : 5;
  const u32 slot = GetActionSlot(action);
  if (action == FPV_SHOOT) return FillShootState(out);
  // These two have a single slot. The next numbers belong to other animations, so they must not
  // reach the lying and wall variants below.
  if (action == FPV_BAYONET_STAB || action == FPV_HIT) return out->Add(slot, 1);
  // A variant that the weapon lacks counts as weight 0. Reloading half prone gives slot 22 at 1
  // and slot 23 at 0.5; fully at a wall only slot 24 is left.
  const float prone = weapon->GetFpvAnimSlot(slot + 1) ? character->stance.prone_blend : 0;
  const float wall = weapon->GetFpvAnimSlot(slot + 2) ? character->gun_block.Blend() : 0;
  if (wall < 1) {
    if (prone < 1) out->Add(slot, 1);
    out->Add(slot + 1, prone);
  }
  out->Add(slot + 2, wall);
}

void c_GM_fpv::FillMoveState(s_State* out) const {
  const s_GM_pl_netstate& move = character->net_state;
  u32 slot = FPV_ANIM_STAND;
  // The order is the priority: a blocked gun beats aiming, aiming beats lying, and lying beats
  // sprinting and running.
  if (character->gun_block.IsBlocked())
    slot = FPV_ANIM_WALL;
  else if (move.aiming)
    slot = move.moving && !move.prone ? FPV_ANIM_WALK_AIM : FPV_ANIM_STAND_AIM;
  else if (move.prone)
    slot = move.sprinting ? u32{FPV_ANIM_CRAWL_SPRINT}
           : move.moving  ? GetCrawlSlot(move.direction)
                          : u32{FPV_ANIM_PRONE};
  else if (move.sprinting)
    slot = FPV_ANIM_SPRINT;
  else if (move.moving)
    slot = FPV_ANIM_RUN;
  out->Add(slot, 1);
  out->entries[0].flags = LOOP;
  out->blend_speed = 5;
}

void c_GM_fpv::FillStreams(s_State* out, const c_weap* weapon) const {
  const float elapsed = action_length - action_time;
  for (u32 i = 0; i < out->count; i++) {
    s_Entry& entry = out->entries[i];
    // The weapon may be null here, but only while FPV_STREAM plays, and its single entry takes the
    // first branch.
    entry.stream = entry.slot == FPV_ANIM_STREAM ? user_stream.get() : weapon->GetFpvAnimSlot(entry.slot);
    // A state that replaces another in the middle of an action starts at the action's present
    // time, not at the beginning.
    if (action != FPV_NONE) entry.time = elapsed;
  }
}

void c_GM_fpv::Show(const s_State& state, float dt) {
  // A repeated shot has the same streams as the last one, so only the flag makes it start again.
  if (shot || !state.Shows(current)) {
    shot = false;
    if (current.count) history.insert(history.begin(), current);
    if (history.size() > HISTORY) history.pop_back();
    current = state;
    current.blend = 0;
  } else {
    for (u32 i = 0; i < current.count; i++) {
      s_Entry& now = current.entries[i];
      const s_Entry& wanted = state.entries[i];
      now.slot = wanted.slot;
      // The same streams go on with their own clock; weights still follow the player on each tick.
      now.weight = wanted.weight;
      now.flags = wanted.flags;
      const float end = GAM_ANIM_PlayLength(now.stream);
      if (now.flags & GIVEN_TIME)
        now.time = wanted.time;
      else if (now.flags & LOOP)
        now.time = Wrap(now.time + dt, end);
      else
        now.time = std::min(now.time + dt, end);
    }
  }
  // At speed 5 the older states are covered after 0.2 seconds, at 20 after 0.05. The speed of
  // FPV_TAKE passes 1 within an ordinary tick, so it cuts instead of fading.
  current.blend += dt * current.blend_speed;
  if (current.blend > 1) {
    current.blend = 1;
    history.clear();
  }
}

// False: its type has nothing to show.
bool c_GM_fpv::FollowWeapon(const c_weap& weapon) {
  weapon.type->Preload(true);
  if (!weapon.GetFpvAnimSlot(FPV_ANIM_STAND)) return false;
  if (weapon_type == weapon.type->id) return true;
  weapon_type = weapon.type->id;
  ForgetAnimations();
  // User actions belong to the weapon type that has just gone; others, such as FPV_TAKE, carry on
  // with the new one.
  if (action >= FPV_USER && action < FPV_STREAM) action = FPV_NONE;
  return true;
}

void c_GM_fpv::CountActionDown(float dt) {
  if (action == FPV_NONE) return;
  action_time = std::max(action_time - dt, 0.0f);
  // With FPV_HOLD_END the action stays at time 0, and Show keeps its animation on the last moment.
  if (action_time == 0 && !(action_flags & FPV_HOLD_END)) action = FPV_NONE;
}

// The weapon's script says how far the action has come.
void c_GM_fpv::FillGivenTime(s_State* out, c_weap* weapon) {
  const s_Entry& first = out->entries[0];
  float time = first.time;
  // Only the first entry is asked about. All entries share its time so that blended variants stay
  // in step, and 0 stands in when the script has no answer.
  if (!first.stream || !first.stream->data ||
      !weapon->SCR_GetAnimTime(first.slot, &time, first.stream->data->frame_rate))
    time = 0;
  for (u32 i = 0; i < out->count; i++) {
    out->entries[i].time = time;
    out->entries[i].flags |= GIVEN_TIME;
  }
}

// Without a weapon only the user stream plays.
void c_GM_fpv::Animate(float dt, c_weap* weapon) {
  CountActionDown(dt);
  // Tested after the countdown, which may have just ended the user stream.
  if (!weapon && action != FPV_STREAM) return;
  s_State state;
  if (action == FPV_STREAM) {
    state.Add(FPV_ANIM_STREAM, 1);
    state.blend_speed = 10;
  } else if (action != FPV_NONE) {
    FillActionState(&state, weapon);
  } else {
    FillMoveState(&state);
  }
  FillStreams(&state, weapon);
  if (action != FPV_NONE && action != FPV_STREAM && time_is_given) {
    FillGivenTime(&state, weapon);
    // The script can also lead to ForgetCharacter, and nothing may be shown for hands that are
    // gone.
    if (!character) return;
    for (u32 i = 0; i < state.count; i++)  // the script may have loaded others
      state.entries[i].stream = weapon->GetFpvAnimSlot(state.entries[i].slot);
  }
  Show(state, dt);
}

void c_GM_fpv::DoTick(float dt) {
  attach_time -= dt;
  if (character != GNT_players->local_character) ShowHandsOf(GNT_players->local_character);
  if (!character) return;
  c_weap* const weapon = character->GetCurWeapon();
  if (!weapon) {
    if (action == FPV_STREAM) Animate(dt, nullptr);
    return;
  }
  if (!FollowWeapon(*weapon) || !character) return;
  Animate(dt, weapon);
  if (character && !GM_IsRetired(weapon))
    weapon->type->SCR_DoTick(dt, weapon,
                             character->IsLocalPlayer() && GAM_options.GetViewMode() == GAM_VIEW_FIRST_PERSON);
}

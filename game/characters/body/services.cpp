// What scripts, the AI and the network game ask of a character in passing.
#include <algorithm>
#include <span>
#include <utility>

#include "base/random.h"
#include "engine/files/save_io.h"
#include "engine/physics/level_faces.h"
#include "engine/scene/node.h"
#include "game/ai/agent.h"
#include "game/ai/groups.h"
#include "game/ai/hideout.h"
#include "game/ai/level/dangers.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"
#include "game/characters/speech/generated_speech.h"
#include "game/characters/speech/speech.h"
#include "game/core/running_game.h"
#include "game/core/script/sc_records.h"
#include "game/level/level.h"
#include "game/level/physics/tesmor.h"
#include "game/players/player.h"

// ---- who is who ----

int c_GM_player::IsEnemy(const c_GM_player* other) const {
  if (!GNT_game.IsMultiplayer()) return GM_level.AreHostile(GetSide(), other->GetSide());
  // Without teams everybody is an enemy, even the character to himself.
  return !GNT_game.mp_props.team_game || GetSide() != other->GetSide();
}

c_GM_AiGroup* c_GM_player::GetAIGroup() const {
  // Null without a network player, so callers have to check.
  return gnt_player ? GM_level.GetAIGroup(GetSide(), GetGroup()) : nullptr;
}

int c_GM_player::GetStatus(s_SC_P_status* out) const {
  // On 0 the record stays untouched.
  if (!gnt_player || !gnt_player->IsInPlay()) return 0;
  *out = {};
  GetBodyPos(&out->pos);
  out->stance = stance.now, out->lean = aim.lean, out->aim = aim.weight;
  out->heading = view.yaw, out->pitch = view.pitch, out->velocity = vel;
  const e_GM_pl_phase phase = GetPhase();
  // The dead get a fixed value below zero whatever their health holds: with a full health of 100
  // it is -110.
  out->hp = phase == e_GM_pl_phase::dead ? -health.Full() - 10 : health.Now();
  out->hp_max = health.Full();
  out->is_local = GM_IsLocal(control);
  // The layout hands its seconds to this callback, and a time that has run out is reported as 0,
  // not as a negative.
  c_GM_pl_busy::Layout([out](float seconds, u32) { out->busy = std::max(seconds, 0.0f); }, busy);
  out->under_water = breath.under;
  // 0 is alive, 1 is coma, and every other phase is 2.
  out->phase = phase == e_GM_pl_phase::alive ? 0 : phase == e_GM_pl_phase::coma ? 1 : 2;
  return 1;
}

// ---- what it remembers of others ----

void c_GM_player::ForgetCharacter(const c_GM_player* other) {
  // These are plain pointers. Each one that names the other must be cleared before he is deleted,
  // or a later read would follow it into freed memory.
  if (last_attacker == other) last_attacker = nullptr;
  // The hits themselves stay, they only lose their author.
  for (s_GM_pl_hit* hit : {&contacts.blows, &contacts.touch, &pending_hit.hit})
    if (hit->attacker == other) hit->attacker = nullptr;
  if (team_cmd.target_char == other) team_cmd.target_char = nullptr;
  if (face.eyes.look_at == other) face.eyes.look_at = nullptr, face.eyes.looking = 0;
  if (ai) ai->ForgetPlayer(other);
}

void c_GM_player::ForgetObject(const s_GM_AiFakeDanger* object) {
  if (fake_danger == object) fake_danger = nullptr;
  if (ai) ai->ForgetFakeDanger(object);
}

int c_GM_player::IsAIOnWayObject() const { return ai && ai->IsOnWayObject(); }

// ---- requests ----

void c_GM_player::RequestHealth(float value) {
  // Only the living can ask, and never for more than can still be healed.
  if (GetPhase() == e_GM_pl_phase::alive) health.Request(std::min(value, GetHealableHealth()));
}

void c_GM_player::SetMainTask(const s_SC_P_PC_MainTask* record) {
  main_task.rate = record->rate, main_task.radius = record->radius;
  // Kept as a cosine, so that the test of each place needs no angle.
  main_task.cosine = std::cos(record->half_angle);
}

void c_GM_player::StoreVehicleCamera(s_NOD* node) {
  // A new matrix replaces the one stored before. The node must have a position.
  fallen.seat_place = std::make_unique<c_Matrix>();
  node->pos->ComputeWorldMatrix(fallen.seat_place.get());
}

void s_GM_pl_genspeech::Tick(c_GM_player* player, float dt) {
  busy_time -= dt;
  if (remark_time > 0) {
    const float before = remark_time;
    remark_time -= dt;
    // Plays once, on the tick in which the countdown passes 4.2 s. A countdown that starts at 4.2
    // or lower stays silent.
    if (before > 4.2f && remark_time <= 4.2f) GM_GenSpeech.Play(remark_group, player);
  }
  // Zero means that no second remark waits. Once started, this clock runs upwards.
  if (!(follow_time > 0)) return;
  follow_time += dt;
  // The follow-up waits for at least a second and for silence. If the character stays busy for
  // more than 4 s it is dropped.
  if (follow_time > 1 && busy_time <= 0 && GM_Speech.GetTalkTime(player) <= 0) {
    GM_GenSpeech.Play(remark_group == 31 ? 32 : 33, player);
    follow_time = 0;
  } else if (follow_time > 4) {
    follow_time = 0;
  }
}

// ---- hideouts: a human stands in the way of the AI's plans for his place ----

void c_GM_player::UpdateHideoutOccupation(float dt) {
  hideout.timer -= dt;
  if (hideout.timer > 0) return;
  // About twice a second, with a random part that spreads the searches of several characters over
  // different ticks.
  hideout.timer = 0.5f + GAM_FRandSym(0.1f);
  // The distance is squared: whoever moved 20 cm or less since the last search keeps his result.
  if (pos.Dist2(hideout.checked_pos) <= 0.04f) return;
  hideout.checked_pos = pos;
  c_GM_Hideout* const found = GM_entities.FindNearestHideout(pos, 0.7f);
  if (found == hideout.place) return;
  // The old place is given up before the new one is tried, so a character never holds two. A
  // refused place leaves null.
  if (hideout.place) hideout.place->Leave(this);
  hideout.place = found ? found->TryOccupy(this) : nullptr;
}

void c_GM_player::LoadHideout(const s_SAV_Reader& in) {
  // The reads must keep the order in which these values were saved.
  in(hideout.timer, hideout.checked_pos);
  c_GM_Hideout* const found = c_GM_Hideout::LoadRef(in);
  // The place is occupied anew, not just remembered, so that the hideout knows its guest after
  // loading too.
  hideout.place = found ? found->TryOccupy(this) : nullptr;
}

// ---- places that the local player checks by looking at them ----

void c_GM_player::DoTick_PcMainTask(float dt) {
  if (main_task.rate == 0) return;
  main_task.time += dt;
  if (main_task.time < 0.5f) return;
  // Time is gathered for half a second and spent at once: at rate 2, 0.52 s count as 1.04.
  const float looked = main_task.rate * std::exchange(main_task.time, 0);
  c_GM_AiGroup* const group = GetAIGroup();
  s_GM_AiFakeDanger* dangers[32];
  constexpr u32 not_done = 1;
  const u32 count = group ? group->GetFakeDangersInSphere(dangers, {pos, 0.5f}, not_done) : 0;
  // With a radius set, a member of the group must also be found near, or looking does not count.
  if (!count || (main_task.radius > 0 && !group->FindNearestMemberInSphere({pos, main_task.radius}, this))) return;
  c_Vector3 eye, view;
  GetWorldViewPos(&eye);
  GetViewDir(&view);
  for (s_GM_AiFakeDanger* danger : std::span(dangers, count)) {
    const c_Vector3 way = danger->pos - eye;
    // Compares with the cosine times the length, which saves normalizing: at a half angle of 60
    // degrees the dot must exceed half the distance. Then nothing may stand in the line from the
    // eye to the place.
    if (way.Dot(view) > main_task.cosine * way.Length() &&
        !COL_GetLineCollision(&eye, &way, 1, nullptr, nullptr, nullptr))
      danger->CountDown(looked);
  }
}

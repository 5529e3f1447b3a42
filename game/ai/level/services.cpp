// What all minds of a level share: the queues for thinking, the statistics, the numbers of callbacks.
#include "engine/core/messages.h"
#include "engine/files/block_fields.h"
#include "game/ai/agent.h"
#include "game/ai/groups.h"
#include "game/ai/level_ai.h"
#include "game/ai/level_services.h"
#include "game/characters/player.h"
#include "game/core/forget.h"
#include "game/core/running_game.h"
#include "game/level/level.h"
#include "game/level/save_format.h"
#include "game/players/who_plays.h"

GM_OfLevel<s_GM_AiTickets, GM_SavedIn<SAV_AI>> GM_ai_tickets;
GM_OfGame<s_GM_AiPace, GM_SavedIn<SAV_AI>> GM_ai_pace;
GM_OfLevel<s_GM_AiStats, GM_NotSaved<"for developers">> GM_ai_stats;

// ---- queues ----

// No credit builds up while nobody waits.
void s_GM_AiTickets::s_Channel::DoTick(float dt, float period) {
  if (served >= issued || (acc += dt) <= period) return;
  served += static_cast<u32>(std::min(acc / period, static_cast<float>(issued - served)));
  acc = Wrap(acc, period);
}

void s_GM_AiTickets::DoTick(float dt) {
  sight.DoTick(dt, GM_ai_pace.sight);
  battle.DoTick(dt, GM_ai_pace.battle);
}

static void SetPeriod(float* period, float value) {
  if (value > 0 && IsFinite(value)) *period = value;
}

void s_GM_AiTickets::GetRates(s_SC_AI_props* out) { *out = {1 / GM_ai_pace.sight, 1 / GM_ai_pace.battle}; }

void s_GM_AiTickets::SetRates(const s_SC_AI_props* props) {
  SetPeriod(&GM_ai_pace.sight, Ratio(1, props->perceptionRate, 0));
  SetPeriod(&GM_ai_pace.battle, Ratio(1, props->battleRate, 0));
}

static void Layout(const auto& io, auto& tickets, s_GM_AiPace& pace) {
  const auto channel = [&](auto& c) { io(NAMED(c.acc, c.served, c.issued)); };
  io.Record(NAMED(tickets.sight), channel);
  io.Record(NAMED(tickets.battle), channel);
  io.Record("pace", [&] { io(NAMED(pace.sight, pace.battle)); });
}

void s_GM_AiTickets::Save(const s_SAV_Writer& out) const { Layout(out, *this, GM_ai_pace); }

void s_GM_AiTickets::Load(const s_SAV_Reader& in) {
  s_GM_AiPace pace = GM_ai_pace;
  Layout(in, *this, pace);
  SetPeriod(&GM_ai_pace.sight, pace.sight);
  SetPeriod(&GM_ai_pace.battle, pace.battle);
}

// ---- statistics ----

const char* const s_GM_AiStats::names[ENTRIES] = {nullptr,         "BattleMoveToCover",
                                                  "FindHideout",   "FindHideoutBestCover",
                                                  "CanUseHideout", "IsInHideout_FillActual",
                                                  "IsInHideout",   "SeeKnownEnemy",
                                                  "VisT1",         "VisT2",
                                                  "VisT3",         "VisT4",
                                                  "LineSPO"};

void s_GM_AiStats::DoTick(float dt) {
  if ((acc += dt) > 1) {
    std::ranges::copy(current, last_second);
    std::ranges::fill(current, s_Count{});
    acc = 0;
  }
  std::ranges::copy(current, shown);
}

// ---- callbacks ----

// Saved games hold the places: new ones go to the end.
static t_GM_MoveCallback callbacks[c_GM_CallbackDB::SLOTS] = {
    nullptr,
    c_GM_pl_ai_move::DirectEventCallback,
    s_GM_pl_ai_battle::OnBattleMoveEvent,
    s_GM_pl_ai_danger::OnDangerMoveEvent,
    s_GM_pl_ai_maintask::MainTaskMoveCallback,
    s_GM_pl_ai_errand::SpecTaskMoveCallback,
    s_GM_pl_ai_door::DoorMoveCallback,
    s_GM_pl_ai_peril::OnMoveEvent,
    s_GM_pl_ai_scriptmove::ScriptMoveCallback,
};

void c_GM_CallbackDB::Set(u32 id, t_GM_MoveCallback callback) {
  if (id && id < SLOTS) callbacks[id] = callback;
}

u32 c_GM_CallbackDB::GetId(t_GM_MoveCallback callback) {
  const auto found = std::ranges::find(callbacks, callback);
  if (found != std::end(callbacks)) return static_cast<u32>(found - callbacks);
  COM_message("c_GM_CallbackDB::GetId() failed");
  return 0;
}

t_GM_MoveCallback c_GM_CallbackDB::Get(u32 id) { return id < SLOTS ? callbacks[id] : nullptr; }

// ---- the level ----

static void Forget(e_GM_Gone kind, const void* gone) {
  if (kind != e_GM_Gone::player && kind != e_GM_Gone::vehicle && kind != e_GM_Gone::gun) return;
  if (kind == e_GM_Gone::player)
    for (const s_GM_AiSide& side : GM_level.sides)
      for (const auto& group : side.groups) std::erase(group->members, gone);
  if (!GNT_game.IsRunning()) return;
  GNT_players->ForEachGMPlayer([gone](c_GM_player* character) {
    c_GM_pl_ai* const ai = character->ai.get();
    if (!ai) return;
    if (ai->watch_shoot.player == gone) ai->watch_shoot = {};
    if (ai->errand.vehicle == gone) ai->errand.vehicle = nullptr;
    if (ai->errand.gun == gone) ai->errand.gun = nullptr;
  });
}

void GM_AI_OnLevelStart() { GM_OnForget(Forget); }

void GM_AI_DoTick(float dt) {
  GM_ai_tickets.DoTick(dt);
  GM_ai_stats.DoTick(dt);
}

void GM_AI_SaveBlock(u32 block, const s_SAV_Writer& out) {
  if (block == SAV_AI_BLOCKERS) c_GM_AiBlockers::Save(out);
  if (block == SAV_LOUD_SHOTS) c_GM_LoudShots::Save(out);
  if (block == SAV_LOUD_SHOT_FLAGS) c_GM_LoudShots::SaveFlags(out);
  if (block == SAV_AI) GM_ai_tickets.Save(out);
}

void GM_AI_LoadBlock(u32 block, const s_SAV_Reader& in) {
  if (block == SAV_AI_BLOCKERS) c_GM_AiBlockers::Load(in);
  if (block == SAV_LOUD_SHOTS) c_GM_LoudShots::Load(in);
  if (block == SAV_LOUD_SHOT_FLAGS) c_GM_LoudShots::LoadFlags(in);
  if (block == SAV_AI) GM_ai_tickets.Load(in);
}

void GM_AI_OnLoudShot(const c_Vector3& at, c_GM_player* shooter, u32 kind) {
  c_GM_LoudShots::OnShot(at, shooter, kind);
}

u32 GM_AI_GetMode(const c_GM_player* player) { return player && player->ai ? player->ai->mode : 0; }

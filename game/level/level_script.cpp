/*
 * Runs the level's script and keeps its clock and message queue. Each event method ends in Raise,
 * which hands the script a record and takes the tick interval back from it. Posted messages wait
 * for DispatchMessages, which Tick calls before it looks whether the script's own tick is due.
 * Save and LoadSave must go through the fields in the same order.
 */
#include "game/level/level_script.h"

#include <algorithm>
#include <string>

#include "engine/core/breadcrumbs.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/files/block_fields.h"
#include "engine/script/script.h"
#include "game/characters/player.h"
#include "game/core/level_folder.h"
#include "game/core/running_game.h"
#include "game/core/script/failures.h"
#include "game/core/script/load.h"
#include "game/core/script/sc_records.h"
#include "game/level/save_format.h"
#include "game/level/start_options.h"

c_GM_LevelScript GM_level_script;
s_GAM_StartOptions GAM_start_options;

constexpr u32 MESSAGES_AT_ONCE = 4096;  // a script may answer each message with another
constexpr u32 MOST_MESSAGES = 4 * MESSAGES_AT_ONCE;

// ---- life ----

bool c_GM_LevelScript::Load(bool force) {
  SCR_DeleteScript(script);
  *this = {};
  // Single player with scripts off and no force: having none counts as success, and the handle
  // stays 0.
  if (!GNT_game.IsMultiplayer() && !GAM_start_options.use_scripts && !force) return true;
  script = GAM_SCR_LoadIfThere((std::string(GAM_GetLevelSubDir()) + "\\scripts\\level").c_str(), "level.c");
  return script != 0;
}

void c_GM_LevelScript::Release() {
  // Comes before the deletion, while the script can still answer.
  Raise(LEV_RELEASE);
  SCR_DeleteScript(script);
  *this = {};
}

void c_GM_LevelScript::Tick(float dt) {
  if (!script) return;
  DispatchMessages();
  elapsed += dt;
  // With interval 0.5 and dt 0.2 the third call raises the tick at 0.6; the extra 0.1 is dropped.
  // Interval 0 ticks at each call.
  if (elapsed < interval) return;
  Raise(LEV_TICK);
  elapsed = 0;
}

// ---- messages ----

void c_GM_LevelScript::PostMessage(u32 p1, u32 p2, u32 p3, const c_Vector3* vector) {
  if (!script) return;
  if (messages.size() >= MOST_MESSAGES) return GAM_SCR_TellFull("waiting messages", MOST_MESSAGES);
  messages.push_back({p1, p2, p3, vector ? *vector : c_Vector3()});
}

bool c_GM_LevelScript::DispatchMessages() {
  u32 sent = 0;
  for (; sent < messages.size() && sent < MESSAGES_AT_ONCE; sent++) {
    // A copy, since push_back may move the entries. What the script posts meanwhile still goes out
    // in this call, up to 4096 in all.
    const s_Message m = messages[sent];  // the list grows when the script posts another
    Raise(LEV_MESSAGE, m.p1, m.p2, m.p3, m.vector);
  }
  // A handler that leads to Release or Load empties the list, so `sent` can exceed its size.
  messages.erase(messages.begin(), messages.begin() + std::min<i64>(sent, static_cast<i64>(messages.size())));
  return sent != 0;
}

// ---- events ----

void c_GM_LevelScript::Raise(s_GAM_LevelScriptEvent& event) {
  if (!script) return;
  event.elapsed = elapsed;
  event.interval = interval;
  // Kept because the event may replace or drop the script; the interval it leaves must not pass to
  // the new one.
  const u32 running = script;
  COM_EXCP_SetProc(CRUMB_SCRIPT_EVENT, event.code);
  SCR_ExecScript(running, &event);
  GAM_SCR_TellFailure(running);
  COM_EXCP_SetProc(CRUMB_SCRIPT_EVENT, 0);
  if (script == running) interval = event.interval;
}

void c_GM_LevelScript::Raise(u32 code, u32 p1, u32 p2, u32 p3, const c_Vector3& vector) {
  s_GAM_LevelScriptEvent event;
  event.code = code;
  event.p1 = p1;
  event.p2 = p2;
  event.p3 = p3;
  event.vec = vector;
  Raise(event);
}

void c_GM_LevelScript::SceneInit() { Raise(LEV_SCENE_INIT); }
void c_GM_LevelScript::OnLevelShown() { Raise(LEV_SHOWN); }
void c_GM_LevelScript::RaiseSpeechEvent(u32 notice, u32 finished) { Raise(LEV_SPEECH_ENDED, notice, finished); }
void c_GM_LevelScript::OnLoudShot(u32 area, c_GM_player* shooter, const c_Vector3& position, u32 missile) {
  Raise(LEV_LOUD_SHOT, area, shooter ? SCR_H(shooter->gnt_player) : 0, missile, position);
}
void c_GM_LevelScript::OnDetector(u32 value, c_GNT_player* player, u32 detector) {
  Raise(LEV_DETECTOR, value, SCR_H(player), detector);
}
void c_GM_LevelScript::OnMainTaskFinished(u32 side, u32 group, u32 task) {
  Raise(LEV_MAIN_TASK_FINISHED, side, group, task);
}
void c_GM_LevelScript::RaiseCommandEvent(u32 choice) { Raise(LEV_COMMAND, choice); }
void c_GM_LevelScript::RaiseCedEvent(u32 kind, u32 index, u32 frame) { Raise(LEV_CUTSCENE, kind, index, frame); }
void c_GM_LevelScript::OnVehicleAnimEnd(s_NOD* vehicle) { Raise(LEV_VEHICLE_ANIM_END, SCR_H(vehicle)); }
void c_GM_LevelScript::OnSkip() { Raise(LEV_SKIP); }

bool c_GM_LevelScript::AskTeamCommand(u32 command, const c_Vector3& target) {
  if (!script) return true;
  s_GAM_LevelScriptEvent event;
  event.code = LEV_TEAM_COMMAND;
  event.p1 = command;
  // Yes is the preset: a script refuses by writing 0.
  event.p2 = 1;
  event.vec = target;
  Raise(event);
  return event.p2 != 0;
}

// ---- saved games ----

void c_GM_LevelScript::Save(const s_SAV_Writer& out) {
  out(elapsed, interval);
  out.Size(messages, sizeof(s_Message));
  for (const s_Message& message : messages) out(message);
  GAM_SAV_ExtendScript(out, script);
}

void c_GM_LevelScript::LoadSave(const s_SAV_Reader& in) {
  // Entries are read as raw blocks of 12 + 12 bytes; with another size, existing saves would no
  // longer fit.
  static_assert(sizeof(s_Message) == 24);
  in.Block(&elapsed, sizeof elapsed);
  in.Block(&interval, sizeof interval);
  messages.resize(in.Entries(sizeof(s_Message)));
  for (s_Message& message : messages) in.Block(&message, sizeof message);
  GAM_SAV_GetScript(script, in, SAV_SCRIPT_OF_STORY);
  // Last, so that the script finds clock, queue and its own state restored.
  Raise(LEV_RESTORED);
}

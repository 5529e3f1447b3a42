/*
 * Passes the events of a multiplayer game to the script of its game mode. Each event is a record
 * of words: the first says what happened, the next ones carry the arguments, and the script
 * answers by changing words or filling shared buffers. Nearly all calls go through Raise to Run,
 * which does nothing while no script is loaded and reports errors of execution. Open replaces the
 * script, and Release can raise a last event before deleting it.
 */
#include "game/net/rules/mode_script.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <string>

#include "engine/core/messages.h"
#include "engine/script/script.h"
#include "game/core/running_game.h"
#include "game/core/script/load.h"
#include "game/core/settings/settings.h"
#include "game/net/core/network_game.h"

// ---- loading ----

static u32 Load(const char* path) { return GAM_SCR_Load(path, "MP_gamemode_script"); }

std::string c_GM_MP_ModeScript::FindFlaw(const std::string& path) {
  // Loading and deleting at once is the whole test, so no script stays behind. Only after a
  // failure is it asked whether the file exists.
  if (SCR_DeleteScript(Load(path.c_str()))) return "";
  const bool is_there = SCR_ScriptExists((path + ".scr").c_str());
  return FMT_Text("%s, the script of its game mode, %s", path, is_there ? "can't be used" : "is missing");
}

void c_GM_MP_ModeScript::Open(const char* path) {
  // The old script is deleted without its release event; who wants that event calls Release(true)
  // before.
  Release(false);
  script = Load(path);
}

void c_GM_MP_ModeScript::Release(bool raise) {
  if (!script) return;
  // The event must come while `script` is still set, as Run ignores a handle of 0.
  if (raise) _Call_Release();
  SCR_DeleteScript(script);
  script = 0;
}

void c_GM_MP_ModeScript::FillModeSettings(const char* path, s_OPT_Table* table) {
  // A separate object is asked, so the script of a running game stays untouched. The table may be
  // null: GetSettingsFile in maps.cpp wants only the file name that the script leaves in
  // GM_MP_main.
  c_GM_MP_ModeScript asked;
  asked.script = Load(path);
  if (!asked.script) return;
  asked._Call_FillModeSettings(table);
  SCR_DeleteScript(asked.script);
}

// ---- events ----

void c_GM_MP_ModeScript::Run(s_GM_MP_EventRecord* record, const char* label) {
  if (!script) return;
  const u32 running = script;  // the script may be replaced meanwhile
  SCR_ExecScript(running, record);
  // The error is asked of the handle that was run, not of whatever `script` holds by now.
  if (const char* const error = SCR_GetExecError(running); *error)
    COM_message("c_GM_MP_ModeScript::%s - %s", label, error);
}

s_GM_MP_EventRecord c_GM_MP_ModeScript::Raise(u32 event, const char* label, u32 w1, u32 w2, u32 w3, u32 w4) {
  // Words not given here start at 0. The returned record has the script's changes, which is how
  // some callers get an answer.
  s_GM_MP_EventRecord record{{event, w1, w2, w3, w4}};
  Run(&record, label);
  return record;
}

void c_GM_MP_ModeScript::DoTick(float dt) {
  s_GM_MP_EventRecord record;
  // The word carries the bits of the float, not a rounded number: 0.5 travels as 0x3F000000.
  record.w[11] = std::bit_cast<u32>(dt);
  record.w[0] = MP_EV_TICK_SRV;
  // A machine that is the server gets both ticks, the server's first.
  if (GNT_game.IsMpServer()) Run(&record, "DoTick SRV");
  // Cleared so that nothing the script wrote during the server's tick reaches the client's.
  record = {};
  record.w[11] = std::bit_cast<u32>(dt);
  record.w[0] = MP_EV_TICK_CLN;
  Run(&record, "DoTick CLN");
}

// Nobody could enter a mode that has not begun.
void c_GM_MP_ModeScript::_Call_Init() {
  Raise(MP_EV_INIT, "_Call_Init", GNT_game.IsMpServer());
  // Only running too long stops the script here; other errors are just reported by Run.
  if (std::string_view(SCR_GetExecError(script)).starts_with(SCR_RAN_TOO_LONG)) SCR_Stop(script);
}
void c_GM_MP_ModeScript::_Call_Release() { Raise(MP_EV_RELEASE, "_Call_Release", GNT_game.IsMpServer()); }

void c_GM_MP_ModeScript::RaiseMessage(u32 event, const char* label, u32 player, const void* data, u32 length) {
  if (!script) return;
  // The script gets a copy of fixed size: shorter data is followed by zeros, longer data is cut at
  // 256 bytes.
  u8 bytes[256] = {};
  memcpy(bytes, data, std::min<size_t>(length, sizeof bytes));
  Raise(event, label, player, length, SCR_Share(bytes, sizeof bytes, false));
}
void c_GM_MP_ModeScript::_Call_ScriptMsgToSRV(u32 player, const void* data, u32 length) {
  RaiseMessage(MP_EV_MSG_TO_SRV, "_Call_ScriptMsgToSRV", player, data, length);
}
void c_GM_MP_ModeScript::_Call_ScriptMsgToCLN(u32 player, const void* data, u32 length) {
  RaiseMessage(MP_EV_MSG_TO_CLN, "_Call_ScriptMsgToCLN", player, data, length);
}

void c_GM_MP_ModeScript::_Call_SynchChange(u32 block) { Raise(MP_EV_SYNCH_CHANGE, "_Call_SynchChange", block); }

void c_GM_MP_ModeScript::_Call_PlReadyToRespawn(u32 player, u32 value) {
  Raise(MP_EV_READY_TO_RESPAWN, "_Call_PlReadyToRespawn", player, value);
}

void c_GM_MP_ModeScript::_Call_PlKilled(u32 victim, u32 killer, u32 damage_kind, bool in_coma, bool excused,
                                        i32* victim_points, i32* killer_points) {
  // Without a server, or for an unknown player, the side is GNT_SIDE_NONE.
  const auto side = [](u32 id) {
    const s_GNT_SrvPlayer* const player = GNT_main.server ? GNT_main.server->FindSrvPlayer(id) : nullptr;
    return player ? player->info.side : GNT_SIDE_NONE;
  };
  const bool suicide = victim == killer;
  // Outside team games nobody counts as a friend, so equal sides cost nothing.
  const bool friends = GNT_game.mp_props.team_game && side(victim) == side(killer);
  s_GM_MP_EventRecord record{{MP_EV_KILLED, victim, killer, damage_kind, u32{in_coma}, u32{excused}}};
  // Words 9 and 10 start with the usual points for victim and killer. The script may overwrite
  // them, and what stands there after Run is the result.
  record.w[9] = static_cast<u32>(suicide ? -1 : 0);
  // An enemy is worth 1, a friend costs 5, an excused friend 0. With no killer, or in a suicide,
  // the word stays 0 and only the victim's -1 counts.
  if (killer && !suicide) record.w[10] = static_cast<u32>(!friends ? 1 : excused ? 0 : -5);
  Run(&record, "_Call_PlKilled");
  *victim_points = static_cast<i32>(record.w[9]);
  *killer_points = static_cast<i32>(record.w[10]);
}

void c_GM_MP_ModeScript::_Call_PlKilledFromComa(u32 player) {
  Raise(MP_EV_KILLED_FROM_COMA, "_Call_PlKilledFromComa", player);
}
void c_GM_MP_ModeScript::_Call_PlReleased(u32 player) { Raise(MP_EV_RELEASED, "_Call_PlReleased", player); }
void c_GM_MP_ModeScript::_Call_Render() { Raise(MP_EV_RENDER, "_Call_Render"); }

void c_GM_MP_ModeScript::_Call_FillModeSettings(s_OPT_Table* table) {
  Raise(MP_EV_FILL_SETTINGS, "_Call_FillModeSettings", SCR_H(table));
  // The handle is dropped right after the event, so the script can use the table only while it
  // answers.
  SCR_Drop(table);
}

void c_GM_MP_ModeScript::_Call_GetMap_ShortInfo(u32 line, char16_t* first, char16_t* second) {
  // Lengths count 16-bit letters but sharing takes bytes, hence the 2. Both buffers must have room
  // for MP_TEXT_LENGTH letters.
  constexpr u32 BYTES = MP_TEXT_LENGTH * 2;
  *first = *second = 0;
  if (!script) return;
  Raise(MP_EV_MAP_INFO, "_Call_GetMap_ShortInfo", line, SCR_Share(first, BYTES, true), SCR_Share(second, BYTES, true));
  // The script may have filled a buffer to its end, so the last letter is overwritten with the
  // final zero.
  first[MP_TEXT_LENGTH - 1] = second[MP_TEXT_LENGTH - 1] = 0;
}

u32 c_GM_MP_ModeScript::_Call_GetPressFire_Text(u32 player, char16_t* text) {
  *text = 0;
  if (!script) return ~0u;
  const u32 buffer = SCR_Share(text, MP_TEXT_LENGTH * 2, true);
  // Word 3 starts as ~0 and comes back unchanged if the script doesn't set it, the same answer as
  // without a script.
  const s_GM_MP_EventRecord record = Raise(MP_EV_PRESS_FIRE_TEXT, "_Call_GetPressFire_Text", player, buffer, ~0u);
  text[MP_TEXT_LENGTH - 1] = 0;
  return record.w[3];
}

void c_GM_MP_ModeScript::_Call_PressFire_Pressed(u32 player) {
  Raise(MP_EV_PRESS_FIRE, "_Call_PressFire_Pressed", player);
}
void c_GM_MP_ModeScript::_Call_RestartMap() { Raise(MP_EV_RESTART_MAP, "_Call_RestartMap"); }
// Word 1 starts at 0, so the answer is false unless the script sets it, and also when there is no
// script.
bool c_GM_MP_ModeScript::_Call_RestartRound() { return Raise(MP_EV_RESTART_ROUND, "_Call_RestartRound").w[1] != 0; }

void c_GM_MP_ModeScript::_Call_LocalMsg(u32 a, u32 b, u32 c, u32 d) {
  Raise(MP_EV_LOCAL_MSG, "_Call_LocalMsg", a, b, c, d);
}
void c_GM_MP_ModeScript::_Call_PlayerCreated(u32 player) { Raise(MP_EV_PLAYER_CREATED, "_Call_PlayerCreated", player); }
void c_GM_MP_ModeScript::_Call_PlayerRemoved(u32 player) { Raise(MP_EV_PLAYER_REMOVED, "_Call_PlayerRemoved", player); }

// The text is emptied first, so without a script the caller still gets a valid empty string.
void c_GM_MP_ModeScript::_Call_GetSide_Stats(u32 side, char16_t* text) {
  *text = 0;
  if (!script) return;
  Raise(MP_EV_SIDE_STATS, "_Call_GetSide_Stats", side, SCR_Share(text, MP_TEXT_LENGTH * 2, true));
  text[MP_TEXT_LENGTH - 1] = 0;
}

void c_GM_MP_ModeScript::_Call_PlRespawned(u32 player) { Raise(MP_EV_RESPAWNED, "_Call_PlRespawned", player); }
void c_GM_MP_ModeScript::_Call_PlsStatsChanged() { Raise(MP_EV_STATS_CHANGED, "_Call_PlsStatsChanged"); }

void c_GM_MP_ModeScript::_Call_Heal(u32 healer, u32 healed, u32 missing_percent) {
  // Scripts find the arguments in this order from word 1 on: healer, healed, percentage. Changing
  // the order would break them.
  Raise(MP_EV_HEAL, "_Call_Heal", healer, healed, missing_percent);
}
void c_GM_MP_ModeScript::_Call_ComaHeal(u32 healer, u32 healed) {
  Raise(MP_EV_COMA_HEAL, "_Call_ComaHeal", healer, healed);
}
void c_GM_MP_ModeScript::_Call_AddAmmo(u32 giver, u32 receiver, u32 percent) {
  Raise(MP_EV_ADD_AMMO, "_Call_AddAmmo", giver, receiver, percent);
}

/*
 * Carries script orders to a player's character: messages, what the local player may do, movement
 * speed, animations, speech and face. Most calls turn the player into his character with
 * GM_CharacterOf and do nothing, or answer 0, when he has none. The SC_PC calls take no player and
 * work on the level's settings or on the local character. SC_P_SetMoveSpeed and SC_P_SetSystemAnim
 * also send the change to the other machines when they run on a multiplayer server; the rest send
 * nothing themselves. SC_PlayerControlRows lists the functions with their script signatures.
 */
#include "game/script/functions/player_control.h"

#include <algorithm>
#include <cstring>

#include "engine/script/script.h"
#include "engine/skeleton/animation_file.h"
#include "game/characters/anim/animation_events.h"
#include "game/characters/player.h"
#include "game/characters/player_script.h"
#include "game/characters/speech/generated_speech.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/level/level.h"
#include "game/players/objects.h"
#include "game/players/player.h"
#include "game/script/functions/path.h"
#include "game/script/functions/rows.h"
#include "game/weapons/weapon.h"

// ---- messages ----

void SC_P_ScriptMessageEx(c_GNT_player* player, u32 p1, u32 p2, u32 p3, const c_Vector3* vector) {
  // A player without a script gets no message, and the sender is not told.
  if (player && player->info.script) player->info.script->AddMessage(p1, p2, p3, vector);
}
void SC_P_ScriptMessage(c_GNT_player* player, u32 p1, u32 p2) { SC_P_ScriptMessageEx(player, p1, p2, 0, nullptr); }

// The receiver may read and write as far as the sender's memory goes: `message` need not be a length.
void SC_P_SendWeapScriptMsg(c_GNT_player* player, u32 weapon, void* data, u32 message) {
  const c_GM_player* const character = GM_CharacterOf(player);
  // The message reaches only a weapon in the character's inventory; without one it is dropped.
  c_weap* const carried = character ? character->inventory.GetWeapon(weapon) : nullptr;
  // SCR_Room is asked only about a real pointer; without data the room is 0.
  if (carried) carried->ScrWeap_Msg(message, data, data ? SCR_Room(data) : 0);
}

// ---- what the local player may do ----

void SC_PC_GetControl(s_SC_PC_Control* out) {
  // SC_PC_SetControl takes a whole record, so to change one field a script reads the record here,
  // alters it and sets it again.
  if (out) *out = GM_level.GetOwnPcControl();
}
void SC_PC_SetControl(const s_SC_PC_Control* control) {
  if (control) GM_level.SetPcControl(control);
}
void SC_PC_FillControlAllOn(s_SC_PC_Control* out) {
  // Fills only the caller's record. Nothing changes for the player until that record goes to
  // SC_PC_SetControl.
  if (out) c_GM_Level::FillPcControlAllOn(out);
}
void SC_PC_GetCommandMenu(s_SC_PC_CmdMenu* out) {
  if (out) GM_level.GetCommandMenu(out);
}
void SC_PC_SetCommandMenu(const s_SC_PC_CmdMenu* menu) {
  if (menu) GM_level.SetCommandMenu(menu);
}

void SC_PC_SetFpvCameraFrom3pvAnim(int on) {
  c_GM_player* const character = GM_LocalCharacter();
  if (!character) return;
  // The bit is cleared first and set again only when `on` is not 0, so repeated calls do no harm
  // and the other state flags stay as they are.
  character->state_flags &= ~u32{PL_HEAD_CAMERA};
  if (on) character->state_flags |= PL_HEAD_CAMERA;
}

void SC_P_PC_SetMainTask(c_GNT_player* player, const s_SC_P_PC_MainTask* task) {
  c_GM_player* const character = GM_CharacterOf(player);
  if (character && task) character->main_task.SetMainTask(task);
}
void SC_P_SetInteraction(c_GNT_player* player, const s_SC_P_Interaction* interaction) {
  if (c_GM_player* character = GM_CharacterOf(player)) character->interaction.SetInteraction(interaction);
}

// ---- moving ----

void SC_P_SetMoveSpeed(c_GNT_player* player, u32 stance, u32 field, float speed) {
  c_GM_player* const character = GM_CharacterOf(player);
  if (!character) return;
  if (GNT_game.IsMpServer())
    GNT_SendToClients(GNT_Others(), SRV_PL_SETMOVESPEED, s_MSG_MoveSpeed{player->id, stance, field, speed > 0, speed});
  character->move_props.SetSpeed(stance, field, speed);
}

// ---- animation ----

void SC_P_SetSystemAnim(c_GNT_player* player, int slot, u32 number, const char* file) {
  c_GM_player* const character = GM_CharacterOf(player);
  if (!character) return;
  // A null or empty `file` gives an empty path. The other machines then get an empty name, and the
  // local call gets a null pointer.
  const std::string path = SC_Path(file);
  if (GNT_game.IsMpServer()) {
    s_MSG_SystemAnim message{player->id, static_cast<u8>(slot), number, {}};
    // std::string::copy writes no end mark. The `{}` above has zeroed the name and the last byte
    // is left alone, so the name ends properly even when a long path is cut.
    path.copy(message.name, sizeof message.name - 1);
    GNT_SendToClients(GNT_Others(), SRV_PL_SETSYSTEMANIM, message);
  }
  c_GM_pl_anims& anims = character->anims;
  anims.SetSystemAnim(static_cast<char>(slot), number, path.empty() ? nullptr : path.c_str());
  if (!anims.owner) return;  // before his first life there is nothing to show
  // The old state goes first, then a tick far too short to move the animation on noticeably lets
  // the new one take effect at once instead of at the next regular tick.
  anims.ResetState();
  anims.DoTick(0.00001f, nullptr, 1);
}

float SC_P_Play3pvAnimLooped(c_GNT_player* player, const char* file, u32 loop) {
  c_GM_player* const character = GM_CharacterOf(player);
  if (!character) return 0;
  const std::string path = SC_Path(file);
  // The events are loaded by the same path as the animation and go into the stream with it.
  // SC_Path has already turned the slashes, so both calls see one spelling.
  c_ske_stream* const stream = SKE_LoadAnimData(path.c_str(), GAM_ANM_LoadEvents(path.c_str()));
  return character->anims.PlayUserAnim(stream, 0.1f, 0.1f, 1, 0, path.c_str(), loop, PL_OVERLAY_BODY, 0);
}
// The same as the looped call with `loop` 0.
float SC_P_Play3pvAnim(c_GNT_player* player, const char* file) { return SC_P_Play3pvAnimLooped(player, file, 0); }

void SC_P_Stop3pvAnimLooped(c_GNT_player* player, u32 loop) {
  // `loop` is the number that SC_P_Play3pvAnimLooped handed to PlayUserAnim.
  if (c_GM_player* character = GM_CharacterOf(player)) character->anims.RemoveOverlay(loop);
}
float SC_P_Play3pvAnimExt(c_GNT_player* player, const s_SC_P_Play3pvAnim* anim) {
  c_GM_player* const character = GM_CharacterOf(player);
  // Answers 0 when either the character or the record is missing.
  return character && anim ? character->anims.PlayUserAnimExt(anim) : 0;
}
void SC_P_Stop3pvAnimExt(c_GNT_player* player, u32 id) {
  if (c_GM_player* character = GM_CharacterOf(player)) character->anims.RemoveOverlayExt(id);
}

void SC_P_SetAnimsVariations(c_GNT_player* player, u32 value) {
  // Replaces the whole value. To change one bit, a script has to read it with
  // SC_P_GetAnimsVariations and put the other bits back.
  if (c_GM_player* character = GM_CharacterOf(player)) character->anims.anim_flags = value;
}
u32 SC_P_GetAnimsVariations(c_GNT_player* player) {
  const c_GM_player* const character = GM_CharacterOf(player);
  return character ? character->anims.anim_flags : 0;
}

// ---- speech and face ----

void SC_P_GenSpch_Play(c_GNT_player* player, u32 speech) {
  if (c_GM_player* character = GM_CharacterOf(player)) GM_GenSpeech.Play(speech, character);
}
void SC_P_GenSpch_Set(c_GNT_player* player, u32 set) {
  // The whole mask is replaced here too; SC_P_GenSpch_Get reads back what was set.
  if (c_GM_player* character = GM_CharacterOf(player)) character->speech.mask = set;
}
u32 SC_P_GenSpch_Get(c_GNT_player* player) {
  const c_GM_player* const character = GM_CharacterOf(player);
  return character ? character->speech.mask : 0;
}

void SC_P_Grimace_Set(c_GNT_player* player, const char* expression, float seconds, float hold) {
  c_GM_player* const character = GM_CharacterOf(player);
  // SetExpression takes the two times the other way round: `seconds` 0.5 and `hold` 2 become
  // (expression, 2, 0.5). Swapping them to match the script's order would mix up the times.
  if (character && expression) character->face.SetExpression(expression, hold, seconds);
}

// Two rows share the name SC_P_ScriptMessage and differ only in their parameters: three lead to
// the short function, five to SC_P_ScriptMessageEx. The parameter list is therefore part of what
// tells rows apart and must stay exact. Players appear as unsignedlong, and the slot of
// SC_P_SetSystemAnim as char although the function takes an int.
t_SC_Rows SC_PlayerControlRows() {
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_P_ScriptMessage(unsignedlong,unsignedlong,unsignedlong)void", SC_P_ScriptMessage),
      SCR_ROW("SC_P_ScriptMessage(unsignedlong,unsignedlong,unsignedlong,unsignedlong,*c_Vector3)void",
              SC_P_ScriptMessageEx),
      SCR_ROW("SC_PC_GetControl(*s_SC_PC_Control)void", SC_PC_GetControl),
      SCR_ROW("SC_PC_SetControl(*s_SC_PC_Control)void", SC_PC_SetControl),
      SCR_ROW("SC_PC_FillControlAllOn(*s_SC_PC_Control)void", SC_PC_FillControlAllOn),
      SCR_ROW("SC_PC_GetCommandMenu(*s_SC_PC_CmdMenu)void", SC_PC_GetCommandMenu),
      SCR_ROW("SC_PC_SetCommandMenu(*s_SC_PC_CmdMenu)void", SC_PC_SetCommandMenu),
      SCR_ROW("SC_PC_SetFpvCameraFrom3pvAnim(int)void", SC_PC_SetFpvCameraFrom3pvAnim),
      SCR_ROW("SC_P_PC_SetMainTask(unsignedlong,*s_SC_P_PC_MainTask)void", SC_P_PC_SetMainTask),
      SCR_ROW("SC_P_SetMoveSpeed(unsignedlong,unsignedlong,unsignedlong,float)void", SC_P_SetMoveSpeed),
      SCR_ROW("SC_P_SetSystemAnim(unsignedlong,char,unsignedlong,*char)void", SC_P_SetSystemAnim),
      SCR_ROW("SC_P_Play3pvAnim(unsignedlong,*char)float", SC_P_Play3pvAnim),
      SCR_ROW("SC_P_Play3pvAnimLooped(unsignedlong,*char,unsignedlong)float", SC_P_Play3pvAnimLooped),
      SCR_ROW("SC_P_Stop3pvAnimLooped(unsignedlong,unsignedlong)void", SC_P_Stop3pvAnimLooped),
      SCR_ROW("SC_P_Play3pvAnimExt(unsignedlong,*s_SC_P_Play3pvAnim)float", SC_P_Play3pvAnimExt),
      SCR_ROW("SC_P_Stop3pvAnimExt(unsignedlong,unsignedlong)void", SC_P_Stop3pvAnimExt),
      SCR_ROW("SC_P_SetAnimsVariations(unsignedlong,unsignedlong)void", SC_P_SetAnimsVariations),
      SCR_ROW("SC_P_GetAnimsVariations(unsignedlong)unsignedlong", SC_P_GetAnimsVariations),
      SCR_ROW("SC_P_SendWeapScriptMsg(unsignedlong,unsignedlong,*void,unsignedlong)void", SC_P_SendWeapScriptMsg),
      SCR_ROW("SC_P_SetInteraction(unsignedlong,*s_SC_P_Interaction)void", SC_P_SetInteraction),
      SCR_ROW("SC_P_GenSpch_Play(unsignedlong,unsignedlong)void", SC_P_GenSpch_Play),
      SCR_ROW("SC_P_GenSpch_Set(unsignedlong,unsignedlong)void", SC_P_GenSpch_Set),
      SCR_ROW("SC_P_GenSpch_Get(unsignedlong)unsignedlong", SC_P_GenSpch_Get),
      SCR_ROW("SC_P_Grimace_Set(unsignedlong,*char,float,float)void", SC_P_Grimace_Set),
  };
  return rows;
}

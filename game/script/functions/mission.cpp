/*
 * Carries out what scripts ask about the flow of the mission, the scripts of objects, areas, and
 * messages between scripts. Pointers and limits are tested here, and the work then goes to shared
 * objects of the running game, such as GM_flow, GM_level and GM_level_script. The short message
 * functions go through the longer ones, with 0 and null for the rest. Messages of nodes to other
 * machines are packed by FillMessage into one record, once the machine's role has been tested.
 * SC_MissionRows ties the functions to the signatures by which scripts know them.
 */
#include "game/script/functions/mission.h"
#include "engine/files/paths.h"

#include <algorithm>
#include <cstring>

#include "engine/core/messages.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "engine/script/script.h"
#include "game/characters/player_script.h"
#include "game/core/game_flow.h"
#include "game/core/messages/sending.h"
#include "game/core/movie.h"
#include "game/core/play_rules.h"
#include "game/core/running_game.h"
#include "game/core/script/failures.h"
#include "game/level/inserted_objects.h"
#include "game/level/level.h"
#include "game/level/level_script.h"
#include "game/level/object_scripts.h"
#include "game/level/physics/destruction.h"
#include "game/level/script_helpers.h"
#include "game/net/rules/rules.h"
#include "game/scene/entity_list.h"
#include "game/script/functions/making.h"
#include "game/script/functions/path.h"
#include "game/script/functions/rows.h"
#include "game/weapons/items.h"

// ---- flow of the mission ----

void SC_MissionSave(const s_SC_MissionSave* request) {
  if (request) GM_flow->RequestMissionSave({request->number, request->text, request->quiet});
}

void SC_MissionEnd(u32 kind) {
  s_SC_MissionEnd end;
  end.kind = kind;
  GM_flow->SetMissionEnd(&end);
}

void SC_MissionEndEx(const s_SC_MissionEnd* end) {
  if (!end) return;
  // The script's record is const, so the film's name is put in order in a copy.
  s_SC_MissionEnd copy = *end;
  // A name that fills the whole array would have no end; it loses its last character instead.
  copy.movie[sizeof copy.movie - 1] = 0;
  // Runs over the whole array, not just to the end of the text: "movies/end" becomes "movies\end".
  std::replace(std::begin(copy.movie), std::end(copy.movie), '/', '\\');
  GM_flow->SetMissionEnd(&copy);
}

void SC_QuickSaveEnable(int enable) { GM_rules.quick_saves_enabled = enable != 0; }
// The text made by SC_Path lives until the end of this statement, so its characters are there for
// the whole call of Play.
void SC_PlayBinkMovie(const char* file) { GM_movie.Play(SC_Path(file).c_str()); }
void SC_MovieSkipEnable(int enable) { GM_level.skip_enabled = enable != 0; }

// ---- scripts of objects and characters ----

void SC_SetObjectScript(s_NOD* nod, const char* name) {
  s_NOD* const root = ED_ent_list.root_nod;
  if (!root) return COM_message("SC_SetObjectScript() failed - scene not found");
  // The root may have a script too and is no child of itself, so it is let through apart.
  if (!nod || (nod != root && !BES_NOD_Is_Child(root, nod)))
    return COM_message("SC_SetObjectScript() failed - nod is not in the scene");
  if (nod->obj_script) {
    // Taken while the node surely exists: once the old script is released, the bare pointer could
    // not tell whether the node is still there.
    const u32 handle = SCR_H(nod);
    GM_level.ObjScr_Release(nod);
    if (!SCR_P<s_NOD>(handle)) return;  // the old script has removed its object
    GAM_OBJSCR_DeleteLink(nod);
  }
  // A null name skips this and goes on to the two calls below. When giving fails, the old script
  // is already gone and is not brought back.
  if (name && !GAM_OBJSCR_Give(nod, name)) return COM_message("SC_SetObjectScript(%s,%s) failed", nod->dev_name, name);
  GAM_OBJSCR_KeepGiven(nod, name);
  GM_level.ObjScr_Init(nod);
}

u32 SC_ObjScript_GetFlags(s_NOD* nod) { return nod && nod->obj_script ? nod->obj_script->flags : 0; }

void SC_ObjScript_SetFlags(s_NOD* nod, u32 flags) {
  if (nod) GAM_OBJSCR_SetFlags(nod, flags);
}

int SC_Scene_InsertBES(s_NOD* parent, const char* file, int no_entity, const char* name) {
  const std::string path = SC_Path(file);
  // The limit is asked before anything is loaded; a refusal and a null parent both give 0.
  if (!parent || !SC_MayMake("inserted models", GAM_inserted_objects.All().size(), 2000, SC_HEAVY)) return 0;
  // A file that is not found is only reported here. The insertion is still tried, and its outcome
  // decides the result.
  if (!FS_FileExists(path.c_str())) GAM_SCR_TellLost("model", path.c_str());
  // Those two go on when a server begins anew, and would not insert it once more.
  const bool lasts = SCR_Current() == GM_level_script.script || SCR_Current() == GM_MP_main.mode_script.script;
  return GAM_inserted_objects.Insert(parent, path.c_str(), no_entity, name, 0, lasts) != nullptr;
}

int SC_PlScr_Add(const char* path) {
  return SC_MayMake("scripts of people", GM_PL_scripts.scripts.size(), 1000, SC_HEAVY) &&
         GM_PL_scripts.Add(SC_Path(path).c_str(), nullptr);
}

void SC_PlScr_GetInfo(c_GM_PL_script* script, s_SC_Plscr_info* out) {
  if (script && out) script->GetInfo(out);
}

// Makes a box in the world from half lengths along the node's own axes. `center` must be the
// node's place in the world, as it is taken away from each moved end point to leave the bare
// direction. With half lengths 2, 1 and 3 the end points are (2,0,0), (0,1,0) and (0,0,3), which
// counts on a new c_Vector3 being zero.
static c_BoxOriented BoxOf(const s_NOD& nod, const c_Vector3& center, const float (&half)[3]) {
  c_Vector3 axis[3];
  float length[3];
  for (int i = 0; i < 3; i++) {
    c_Vector3 end;
    end[i] = half[i];
    nod.pos->LocalToWorld(&axis[i], end);
    axis[i] -= center;
    // Measured before normalising, which would make every length 1; so a scale in the node's
    // matrix ends up in the box's lengths.
    length[i] = axis[i].Length();
    axis[i].Normalize();
  }
  return {center, axis[0], axis[1], axis[2], length[0], length[1], length[2]};
}

u32 SC_GetScriptHelper(const char* name, s_sphere* sphere, c_BoxOriented* box) {
  s_NOD* const nod = BES_GetNodEntity(ED_ent_list.root_nod, name);
  if (!nod || nod->kind != NK_SCRIPT_HELPER || !nod->data || !nod->pos) {
    // Also reported when a node has this name but is no script helper or lacks its data or place.
    // A null name gives 0 without a report.
    if (name) GAM_SCR_TellLost("script helper", name);
    return 0;
  }
  // `data` has no type of its own; the test of `kind` above is what allows this cast.
  const auto& helper = *static_cast<const s_BES_ScrHelper*>(nod->data);
  c_Vector3 center;
  nod->pos->GetWorldPos(&center);
  // The shape alone decides the result. Either pointer may be null, so a script can ask for the
  // kind of shape only.
  if (helper.flags & SH_SPHERE) {
    if (sphere) *sphere = {center, helper.radius};
    return 1;
  }
  if (box) *box = BoxOf(*nod, center, helper.half);
  return 2;
}

// ---- messages between scripts ----

void SC_ScriptHelperMsgEx(const char* name, u32 p1, u32 p2, u32 p3, const c_Vector3* vector) {
  if (c_GAM_ScriptHelper* helper = GAM_script_helpers.Find(name)) return helper->SendMessage(p1, p2, p3, vector);
  GAM_SCR_TellLost("area", name ? name : "");
}
void SC_ScriptHelperMsg(const char* name, u32 p1, u32 p2) { SC_ScriptHelperMsgEx(name, p1, p2, 0, nullptr); }

void SC_LevelScriptMsgEx(u32 p1, u32 p2, u32 p3, const c_Vector3* vector) {
  GM_level_script.PostMessage(p1, p2, p3, vector);
}
void SC_LevelScriptMsg(u32 p1, u32 p2) { SC_LevelScriptMsgEx(p1, p2, 0, nullptr); }

void SC_ObjectScriptMessageEx(s_NOD* nod, u32 p1, u32 p2, u32 p3, const c_Vector3* vector) {
  // An object without a script drops the message, and the sender is not told.
  if (nod && nod->obj_script) GM_level.ObjScr_Message(nod, p1, p2, p3, vector);
}
void SC_ObjectScriptMessage(s_NOD* nod, u32 p1, u32 p2) { SC_ObjectScriptMessageEx(nod, p1, p2, 0, nullptr); }

// ---- messages to the same object on other machines ----

constexpr u32 LONGEST = 126;

// With 0 bytes `data` may be null, as any room is at least 0. Otherwise the script's memory must
// hold all the bytes from `data` on, or the copy would read beyond it.
static bool CanSend(const void* data, u32 bytes) {
  return bytes <= LONGEST && (!bytes || data) && SCR_Room(data) >= bytes;
}

void SC_ObjectScriptMessage_toSRV(s_GM_item* item, const void* data, u32 bytes) {
  if (item && CanSend(data, bytes)) item->SendScriptMsg(data, bytes);
}

// False: the node has no entity by which others could find it.
static bool FillMessage(s_NOD* nod, const void* data, u32 bytes, s_MSG_NodScript* out) {
  // A pointer means nothing on another machine, so the node is named by its entity's number and
  // its own id.
  const s_NOD* const entity = BES_GetParentEntity(nod);
  if (!entity || !entity->entity || !CanSend(data, bytes)) return false;
  out->entity = entity->entity;
  out->id = nod->id;
  // Loses nothing, as CanSend has let through 126 at most.
  out->length = static_cast<u8>(bytes);
  // With 0 bytes `data` may be null, which memcpy must not be given.
  if (bytes) memcpy(out->bytes, data, bytes);
  return true;
}

// The role is tested first, so on a machine that is no client of a multiplayer game the record is
// not even filled.
void SC_ObjectScriptMessage_NodToSRV(s_NOD* nod, const void* data, u32 bytes) {
  s_MSG_NodScript message;
  if (GNT_game.IsMpClient() && FillMessage(nod, data, bytes, &message)) GNT_SendToServer(CLN_NOD_SCRIPTMSG, message);
}

void SC_ObjectScriptMessage_NodToCLNs(s_NOD* nod, const void* data, u32 bytes) {
  s_MSG_NodScript message;
  if (GNT_game.IsMpServer() && FillMessage(nod, data, bytes, &message))
    GNT_SendToClients(GNT_Others(), SRV_NOD_SCRIPTMSG, message);
}

// The table is static, so it outlives the call. Two rows may share a name: SC_LevelScriptMsg with
// two numbers leads to the short function, with three numbers and a vector to the Ex one. Objects
// stand as unsignedlong in the signatures.
t_SC_Rows SC_MissionRows() {
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_MissionSave(*s_SC_MissionSave)void", SC_MissionSave),
      SCR_ROW("SC_MissionEnd(unsignedlong)void", SC_MissionEnd),
      SCR_ROW("SC_MissionEndEx(*s_SC_MissionEnd)void", SC_MissionEndEx),
      SCR_ROW("SC_QuickSaveEnable(int)void", SC_QuickSaveEnable),
      SCR_ROW("SC_SetObjectScript(unsignedlong,*char)void", SC_SetObjectScript),
      SCR_ROW("SC_ObjScript_GetFlags(unsignedlong)unsignedlong", SC_ObjScript_GetFlags),
      SCR_ROW("SC_ObjScript_SetFlags(unsignedlong,unsignedlong)void", SC_ObjScript_SetFlags),
      SCR_ROW("SC_PlayBinkMovie(*char)void", SC_PlayBinkMovie),
      SCR_ROW("SC_MovieSkipEnable(int)void", SC_MovieSkipEnable),
      SCR_ROW("SC_GetScriptHelper(*char,*s_sphere,*c_BoxOriented)unsignedlong", SC_GetScriptHelper),
      SCR_ROW("SC_ScriptHelperMsg(*char,unsignedlong,unsignedlong)void", SC_ScriptHelperMsg),
      SCR_ROW("SC_ScriptHelperMsg(*char,unsignedlong,unsignedlong,unsignedlong,*c_Vector3)void", SC_ScriptHelperMsgEx),
      SCR_ROW("SC_LevelScriptMsg(unsignedlong,unsignedlong)void", SC_LevelScriptMsg),
      SCR_ROW("SC_LevelScriptMsg(unsignedlong,unsignedlong,unsignedlong,*c_Vector3)void", SC_LevelScriptMsgEx),
      SCR_ROW("SC_ObjectScriptMessage(unsignedlong,unsignedlong,unsignedlong)void", SC_ObjectScriptMessage),
      SCR_ROW("SC_ObjectScriptMessage(unsignedlong,unsignedlong,unsignedlong,unsignedlong,*c_Vector3)void",
              SC_ObjectScriptMessageEx),
      SCR_ROW("SC_ObjectScriptMessage_toSRV(unsignedlong,*void,unsignedlong)void", SC_ObjectScriptMessage_toSRV),
      SCR_ROW("SC_ObjectScriptMessage_NodToSRV(unsignedlong,*void,unsignedlong)void", SC_ObjectScriptMessage_NodToSRV),
      SCR_ROW("SC_ObjectScriptMessage_NodToCLNs(unsignedlong,*void,unsignedlong)void",
              SC_ObjectScriptMessage_NodToCLNs),
      SCR_ROW("SC_Scene_InsertBES(unsignedlong,*char,int,*char)int", SC_Scene_InsertBES),
      SCR_ROW("SC_PlScr_Add(*char)int", SC_PlScr_Add),
      SCR_ROW("SC_PlScr_GetInfo(unsignedlong,*s_SC_Plscr_info)void", SC_PlScr_GetInfo),
  };
  return rows;
}

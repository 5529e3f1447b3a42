// Which scripts the objects of a scene have, and the events that they get.
#include "game/level/object_scripts.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <ranges>
#include <string>
#include <utility>

#include "engine/core/breadcrumbs.h"
#include "engine/core/loader.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "engine/script/script.h"
#include "game/core/level_folder.h"
#include "game/core/retire.h"
#include "game/core/script/failures.h"
#include "game/core/script/load.h"
#include "game/core/script/sc_records.h"
#include "game/level/level.h"
#include "game/level/physics/destruction.h"
#include "game/scene/entity_list.h"

// ---- which script ----

static bool BeginsWith(const std::string& text, const char* begin, std::string* rest) {
  // `rest` is written only if the text begins so; otherwise it keeps what it had.
  const size_t length = strlen(begin);
  if (!COM_TXT_strings_same_len(text.c_str(), begin, static_cast<u32>(length))) return false;
  *rest = text.substr(length);
  return true;
}

// Path without extension; empty = it is to lie beside a model, and the node has none.
static std::string ScriptPath(const s_NOD* nod) {
  std::string name;
  // The name replaces the file in the path of the model: "*this:open" in a model
  // "objs\crate\box.bes" gives "objs\crate\open". The model is that of the node's model root, not
  // of the node itself.
  if (BeginsWith(nod->text, "*this:", &name)) {
    const std::string model = nod->model_root->model ? nod->model_root->model->path : "";
    if (model.empty()) return {};
    const size_t end = model.find_last_of("\\/");
    return (end == std::string::npos ? "" : model.substr(0, end + 1)) + name;
  }
  // "CurLev:gate" leads to "scripts\gate" in the level's own folder, plain "gate" to the common
  // "scripts\gate".
  if (BeginsWith(nod->text, "CurLev:", &name)) return FMT_Text("%s\\scripts\\%s", GAM_GetLevelSubDir(), name);
  return FMT_Text("scripts\\%s", nod->text);
}

static u32 LoadNamed(const s_NOD* nod) {
  const std::string path = ScriptPath(nod);
  if (path.empty()) {
    LG(LOG_WARNING, "%s has no model to find '%s' beside", nod->dev_name, nod->text);
    return 0;
  }
  const std::string label = FMT_Text("OBJ : %s  [editor: %s.c]", nod->dev_name, path);
  COM_INFW_SetText("%s", label);
  const u32 script = GAM_SCR_Load(path.c_str(), label.c_str());
  // A script that cannot be loaded is reported, and the node simply goes without.
  if (!script) COM_message("%s: Script initialization failed.\n%s", GAM_GetLevelPath(), label);
  return script;
}

// A script beside the model's file binds to all its instances.
static u32 LoadOfModel(const s_NOD* nod) {
  s_BES_Model* model = nod->model.get();
  if (!model || model->path.empty()) return 0;
  // The model keeps one loaded script as a pattern, and each instance gets its own from it by
  // SCR_LoadScript2(). The pattern stays until GAM_OBJSCR_ReleaseModelScripts().
  if (!model->script) model->script = BES_Load_Script(model->path.c_str());
  if (!model->script) return 0;
  const std::string label = FMT_Text("OBJ : %s  [auto: %s.c]", nod->dev_name, model->path);
  COM_INFW_SetText("%s", label);
  const u32 script = SCR_LoadScript2(model->script);
  SCR_MakeException(SCR_EXC_LABEL, script, label.c_str());
  GAM_SCR_BindApi(script);
  return script;
}

static u32 LoadGiven(const s_NOD* nod, const std::string& file) {
  return GAM_SCR_Load(file.c_str(), FMT_Text("OBJ : %s [by_script: %s]", nod->dev_name, file).c_str());
}

// Remembers that a script gave a node another script or took its own away, so that LoadScriptOf()
// decides the same when the scene is bound again.
struct s_GivenScript {
  u32 nod = 0;       // a script's number of it
  std::string file;  // empty: its own was taken away
  s_SCR_Maker maker{};
};
static GM_OfLevel<std::vector<s_GivenScript>, GM_NotSaved<"for a server that begins anew">> given_scripts;

void GAM_OBJSCR_KeepGiven(const s_NOD* nod, const char* file) {
  const s_GivenScript latest{SCR_H(nod), file ? file : ""};
  // Drops entries whose node is gone and the former one by the same maker for this node. Those of
  // other makers stay, since the latest may end first and an older one then counts again.
  std::erase_if(given_scripts, [&](const s_GivenScript& former) {
    return !SCR_P<s_NOD>(former.nod) || (former.nod == latest.nod && former.maker.script == latest.maker.script);
  });
  given_scripts.push_back(latest);
}

// The latest given script comes first, and an empty file there means none at all. After that the
// node's text decides: "*disable" means none, an empty text the one beside the model, anything
// else a named one.
static u32 LoadScriptOf(const s_NOD* nod) {
  for (const s_GivenScript& given : given_scripts | std::views::reverse)
    if (SCR_P<s_NOD>(given.nod) == nod) return given.file.empty() ? 0 : LoadGiven(nod, given.file);
  std::string rest;
  if (BeginsWith(nod->text, "*disable", &rest)) return 0;
  return nod->text.empty() ? LoadOfModel(nod) : LoadNamed(nod);
}

// ---- links ----

s_GAM_ObjScript* GAM_OBJSCR_AddLink(s_NOD* nod, u32 script, u32 owner) {
  // A node has one link at most, so the former one goes together with its script.
  GAM_OBJSCR_DeleteLink(nod);
  nod->obj_script = new s_GAM_ObjScript{script, 0, -1, 0, owner, {}};
  GM_level.AddScriptedObject(nod);
  return nod->obj_script;
}

bool GAM_OBJSCR_Give(s_NOD* nod, const char* file) {
  // Loaded before the link changes, so that a failure leaves the former script running. The new
  // script is not sent OEV_INIT here; that is left to the caller.
  const u32 script = LoadGiven(nod, file);
  if (script) GAM_OBJSCR_AddLink(nod, script, 0)->given = file;
  return script != 0;
}

// Whether the level itself provides a script, bound or not. One beside a model counts only once
// its pattern is loaded.
bool GAM_OBJSCR_HasOwn(const s_NOD* nod) {
  std::string rest;
  return nod->text.empty() ? nod->model && nod->model->script : !BeginsWith(nod->text, "*disable", &rest);
}

void GAM_OBJSCR_DeleteLink(s_NOD* nod) {
  if (!nod->obj_script) return;
  // The link leaves the node first, so that nothing finds it while its script is deleted. It is
  // retired, not deleted, because ObjScr_Raise() and ObjScr_Tick() still write to it after a
  // script has removed itself. No OEV_RELEASE is sent here.
  s_GAM_ObjScript* const link = std::exchange(nod->obj_script, nullptr);
  const u32 script = link->script;
  GM_Retire(link);
  GM_level.RemoveScriptedObject(nod);
  SCR_DeleteScript(script);
}

// The physics tells only of the bodies that somebody listens to.
static void UpdateEventFlags(s_NOD* nod) {
  // Goes down through the parts of the object but stops at children that are entities themselves.
  GAM_NOD_UpdateEventFlags(nod);
  for (s_NOD* child : nod->children)
    if (!(child->flags & NF_ENTITY)) UpdateEventFlags(child);
}

void GAM_OBJSCR_SetFlags(s_NOD* nod, u32 flags) {
  if (!nod->obj_script) return;
  nod->obj_script->flags = flags;
  UpdateEventFlags(nod);
}

// Binds the node before its children; nodes that have a link already keep it. With `from_save` no
// script is told OEV_INIT: its state is loaded afterwards, and GAM_OBJSCR_BeginNew() starts those
// that the save did not know.
void GAM_OBJSCR_Bind(s_NOD* nod, bool from_save) {
  if (!nod->obj_script) {
    if (const u32 script = LoadScriptOf(nod)) {
      GAM_OBJSCR_AddLink(nod, script, 0);
      if (!from_save) GM_level.ObjScr_Init(nod);
    }
  }
  for (size_t i = 0; i < nod->children.size(); i++)
    GAM_OBJSCR_Bind(nod->children[i], from_save);  // scripts insert more
}

void GAM_OBJSCR_BindScene(bool from_save) {
  // What was given by scripts that have ended no longer counts, so this must come before binding.
  std::erase_if(given_scripts, [](const s_GivenScript& given) { return given.maker.HasEnded(); });
  GAM_OBJSCR_Bind(ED_ent_list.root_nod, from_save);
}

void GAM_OBJSCR_BeginNew(s_NOD* nod) {
  // `begun` is set by ObjScr_Init() and ObjScr_Restored(). If it is still unset after loading, the
  // save had no entry for this script.
  if (nod->obj_script && !nod->obj_script->begun) {
    LG(LOG_INFO, "Saved game: the level has changed, %s is new", nod->dev_name);
    GM_level.ObjScr_Init(nod);
  }
  for (size_t i = 0; i < nod->children.size(); i++) GAM_OBJSCR_BeginNew(nod->children[i]);
}

void GAM_OBJSCR_Release(s_NOD* nod) {
  // The script must hear of its end while the link still exists. Parents go before their children.
  GM_level.ObjScr_Release(nod);
  GAM_OBJSCR_DeleteLink(nod);
  for (size_t i = 0; i < nod->children.size(); i++) GAM_OBJSCR_Release(nod->children[i]);
}

void GAM_OBJSCR_ReleaseModelScripts(s_NOD* nod) {
  if (nod->model && nod->model->script) {
    SCR_DeleteScript(nod->model->script);
    // Several nodes may share the model; the 0 keeps the next of them from deleting the script
    // again.
    nod->model->script = 0;
  }
  for (s_NOD* child : nod->children) GAM_OBJSCR_ReleaseModelScripts(child);
}

void GAM_OBJSCR_ReleaseScene() {
  if (!ED_ent_list.root_nod) return;
  // The instances' own scripts go before the patterns that they were made from.
  GAM_OBJSCR_Release(ED_ent_list.root_nod);
  GAM_OBJSCR_ReleaseModelScripts(ED_ent_list.root_nod);
}

// ---- events ----

// Scripts may remove or replace themselves, or their whole object: what comes back goes to the link that was asked.
int c_GM_Level::ObjScr_Raise(s_NOD* nod, s_GAM_ObjScriptEvent& event) {
  // Both the link and the script's number are held from here on, as the node may have another
  // link, or none, when the script returns.
  s_GAM_ObjScript* const link = nod ? nod->obj_script : nullptr;
  if (!link || !link->script) return 0;
  event.nod = SCR_H(nod);
  event.owner = event.code == OEV_REPAIR ? 0 : link->owner;
  event.elapsed = link->elapsed;
  event.interval = link->interval;
  // Marks the event that is running, for reports of a crash; 0 afterwards means that none is.
  COM_EXCP_SetProc(CRUMB_SCRIPT_EVENT, event.code);
  const u32 script = link->script;
  const int result = SCR_ExecScript(script, &event);
  GAM_SCR_TellFailure(script);
  COM_EXCP_SetProc(CRUMB_SCRIPT_EVENT, 0);
  // Of the timer only the interval goes back to the link. Other answers stay in `event`, where
  // callers such as ObjScr_CanUse() read them.
  link->interval = event.interval;
  return result;
}

static int Raise(s_NOD* nod, s_GAM_ObjScriptEvent& event) { return GM_level.ObjScr_Raise(nod, event); }

static s_GAM_ObjScriptEvent Event(u32 code, const s_NOD* param = nullptr) {
  s_GAM_ObjScriptEvent event;
  event.code = code;
  event.param = SCR_H(param);
  return event;
}

void c_GM_Level::ObjScr_Init(s_NOD* nod) {
  if (!nod || !nod->obj_script) return;
  // Set before the script runs. The interval of -1 means no ticks unless the script answers with
  // one of 0 or more.
  nod->obj_script->begun = true;
  nod->obj_script->elapsed = 0;
  nod->obj_script->interval = -1;
  s_GAM_ObjScriptEvent event = Event(OEV_INIT);
  Raise(nod, event);
}

void c_GM_Level::ObjScr_Release(s_NOD* nod) {
  s_GAM_ObjScriptEvent event = Event(OEV_RELEASE);
  Raise(nod, event);
}

void c_GM_Level::ObjScr_Restored(s_NOD* nod) {
  // Keeps GAM_OBJSCR_BeginNew() from starting it anew; the loaded timer goes on.
  if (nod->obj_script) nod->obj_script->begun = true;
  s_GAM_ObjScriptEvent event = Event(OEV_RESTORED);
  Raise(nod, event);
}

void c_GM_Level::ObjScr_Tick(s_NOD* nod, float dt) {
  s_GAM_ObjScript* link = nod->obj_script;
  if (!link || link->interval < 0) return;
  // With an interval of 0.5 and steps of 0.2, the tick comes at 0.6, and the script is told 0.6 as
  // the time elapsed. The 0.1 beyond is dropped by the reset, which comes after the event for that
  // reason. An interval of 0 ticks at each call.
  link->elapsed += dt;
  if (link->elapsed < link->interval) return;
  s_GAM_ObjScriptEvent event = Event(OEV_TICK);
  Raise(nod, event);
  link->elapsed = 0;
}

void c_GM_Level::ObjScr_Message(s_NOD* nod, u32 p1, u32 p2, u32 p3, const c_Vector3* vector) {
  s_GAM_ObjScriptEvent event = Event(OEV_MESSAGE);
  event.p1 = p1;
  event.p2 = p2;
  event.p3 = p3;
  if (vector) event.vec = *vector;
  Raise(nod, event);
}

void c_GM_Level::ObjScr_Event(u32 code, s_NOD* changing, s_NOD* stage, u32 value, s_NOD* old_stage) {
  s_GAM_ObjScriptEvent event = Event(code, changing);
  event.p1 = SCR_H(stage);
  event.p2 = value;
  event.p3 = SCR_H(old_stage);
  // Goes to the script that FindParentScript finds for the node; if there is none, nothing
  // happens.
  Raise(BES_NOD_FindParentScript(changing), event);
}

void c_GM_Level::UseSceneObject(s_NOD* nod, c_GNT_player* player) {
  s_GAM_ObjScriptEvent event = Event(OEV_USED, nod);
  event.p1 = SCR_H(player);
  Raise(BES_NOD_FindParentScript(nod), event);
}

bool c_GM_Level::ObjScr_CanUse(s_NOD* nod, c_GNT_player* player, u32* flag, std::u16string* text) {
  s_NOD* scripted = BES_NOD_FindParentScript(nod);
  text->clear();
  // Without a script the object may be used; `flag` is then left as the caller set it.
  if (!scripted) return true;
  // Taken before the event, because the text of the answer is to be read from this script even if
  // the node has lost it meanwhile.
  const u32 script = scripted->obj_script->script;
  s_GAM_ObjScriptEvent event = Event(OEV_CAN_USE, nod);
  event.p1 = SCR_H(player);
  // Both answers begin as 1, so that a script which ignores the question allows the use.
  event.p2 = event.p3 = 1;
  Raise(scripted, event);
  *flag = event.p3;
  if (event.text) *text = SCR_Text16(script, event.text);
  return event.p2 != 0;
}

// ---- messages of the network game ----

static int RaiseData(u32 code, s_NOD* nod, const void* data, u32 size) {
  // A node without a script answers 0.
  if (!nod || !nod->obj_script) return 0;
  s_GAM_ObjScriptEvent event = Event(code);
  event.data = SCR_Share(const_cast<void*>(data), size, false);
  event.len = size;
  return Raise(nod, event);
}

int c_GM_Level::ObjScr_NetMessage(s_NOD* nod, const void* data, u32 size) {
  return RaiseData(OEV_NET_OBJECT, nod, data, size);
}
int c_GM_Level::ObjScr_DataChanged(s_NOD* item, const void* data, u32 size) {
  return RaiseData(OEV_NET_ITEM, item, data, size);
}
int c_GM_Level::ObjScr_NetMessageToServer(s_NOD* nod, const void* data, u32 size) {
  return RaiseData(OEV_NET_TO_SERVER, nod, data, size);
}
int c_GM_Level::ObjScr_Event(u32 code, s_NOD* nod, const void* data, u32 size) {
  return RaiseData(code, nod, data, size);
}

// ---- vehicles: asked many times in a second, their timers stay as they are ----

static s_GAM_ObjScriptEvent VehicleEvent(u32 code, const s_NOD* nod, const s_GM_VehicleInput& in) {
  s_GAM_ObjScriptEvent event;
  event.code = code;
  event.nod = SCR_H(nod);
  // The order is what scripts find in `control`, from 0 to 6. ObjScr_VehiclePhysics() adds the
  // wheel contacts as number 7.
  const float control[] = {in.forward, in.back, in.left, in.right, in.handbrake, in.speed, in.angular_speed};
  std::copy(std::begin(control), std::end(control), event.control);
  return event;
}

void c_GM_Level::ObjScr_VehicleWheel(s_NOD* nod, u32 wheel, const s_GM_VehicleInput& input, float* torque_share,
                                     float* brake, float* speed_limit) {
  s_GAM_ObjScriptEvent event = VehicleEvent(OEV_VEHICLE_WHEEL, nod, input);
  event.wheel = wheel;
  // Without a script the three results are the event's defaults, so they are written in any case.
  if (const u32 script = nod && nod->obj_script ? nod->obj_script->script : 0) {
    SCR_ExecScript(script, &event);
    GAM_SCR_TellFailure(script);
  }
  *torque_share = event.answer[0];
  *brake = event.answer[1];
  *speed_limit = event.answer[2];
}

void c_GM_Level::ObjScr_VehiclePhysics(s_NOD* nod, s_NOD* root, const s_GM_VehicleInput& input, u32 wheel_contacts,
                                       float* engine_ratio, u32* motor_drives, u32* count, c_Vector3* impulses,
                                       c_Vector3* points) {
  // On entry `count` is the room in both arrays, on return the number of impulses. It is 0 from
  // here, so that each early return reports none.
  const u32 room = std::exchange(*count, 0);
  if (!nod || !nod->obj_script) return;
  const u32 script = nod->obj_script->script;
  s_GAM_ObjScriptEvent event = VehicleEvent(OEV_VEHICLE, nod, input);
  event.param = SCR_H(root);
  // The contacts travel as bits in a float's place, and the engine ratio below likewise in a whole
  // number's; neither is converted.
  event.control[7] = std::bit_cast<float>(wheel_contacts);
  event.state[0] = std::bit_cast<u32>(*engine_ratio);
  event.state[1] = *motor_drives;
  event.vec_count = room;
  SCR_ExecScript(script, &event);
  GAM_SCR_TellFailure(script);
  *engine_ratio = std::bit_cast<float>(event.state[0]);
  *motor_drives = event.state[1];
  // A script may claim more than there is room for: 20 with a room of 8 is cut to 8.
  const u32 answered = std::min(event.vec_count, room), bytes = answered * static_cast<u32>(sizeof(c_Vector3));
  const void* from_impulses = answered ? SCR_Ptr(script, event.vec_from, bytes) : nullptr;
  const void* from_points = answered ? SCR_Ptr(script, event.vec_to, bytes) : nullptr;
  // Impulses and points belong together, so without either array neither is copied. The engine's
  // values above have been taken over all the same.
  if (!from_impulses || !from_points) return;
  memcpy(static_cast<void*>(impulses), from_impulses, bytes);
  memcpy(static_cast<void*>(points), from_points, bytes);
  *count = answered;
}

void c_GM_Level::ObjScr_Repair(s_NOD* nod, float amount) {
  s_GAM_ObjScriptEvent event = Event(OEV_REPAIR);
  // For this event ObjScr_Raise() gives the script 0 as the owner.
  event.value = amount;
  Raise(nod, event);
}

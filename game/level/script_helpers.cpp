/*
 * Runs the scripts attached to helper nodes of a level. Init walks the scene tree and loads a
 * script for the helper nodes that name one; from then on Tick counts the time of each and raises
 * an event when its interval is over. What a script hears goes through Raise, which also lets the
 * script set its next interval. Save writes timers and script state under the node's name. For a
 * saved game Init has to run first with from_save set, so that LoadSave finds helpers to fill.
 */
#include "game/level/script_helpers.h"

#include <bit>
#include <string>
#include <utility>

#include "engine/core/loader.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/files/block_fields.h"
#include "engine/scene/node.h"
#include "engine/script/script.h"
#include "game/core/level_folder.h"
#include "game/core/script/failures.h"
#include "game/core/script/load.h"
#include "game/core/script/sc_records.h"
#include "game/level/save_format.h"

c_GAM_ScriptHelpers GAM_script_helpers;

// ---- events ----

void c_GAM_ScriptHelper::Raise(u32 code, u32 p1, u32 p2, u32 p3, const c_Vector3& vector) {
  if (!script) return;
  s_GAM_ScriptHelperEvent event;
  event.code = code;
  if (nod->pos) nod->pos->GetWorldPos(&event.pos);
  // The radius travels as its raw bits and is not converted to a whole number: a float 1.0 arrives
  // as 0x3F800000.
  event.value = std::bit_cast<u32>(static_cast<const s_BES_ScrHelper*>(nod->data)->radius);
  event.nod = SCR_H(nod);
  event.name = SCR_Share(nod->dev_name, sizeof nod->dev_name, false);
  event.elapsed = elapsed;
  event.interval = interval;
  event.p1 = p1;
  event.p2 = p2;
  event.p3 = p3;
  event.vec = vector;
  SCR_ExecScript(script, &event);
  GAM_SCR_TellFailure(script);
  // The count starts again after whatever event was raised: a message 0.9 s into an interval of 1
  // s puts the next tick a full interval away. The script gets the event by address, and the
  // interval it leaves there becomes the new one.
  elapsed = 0;
  interval = event.interval;
}

void c_GAM_ScriptHelper::SendMessage(u32 p1, u32 p2, u32 p3, const c_Vector3* vector) {
  Raise(HEV_MESSAGE, p1, p2, p3, vector ? *vector : c_Vector3());
}

// ---- the list ----

static void Collect(s_NOD* nod, std::vector<s_NOD*>* out) {
  const auto* helper = nod->kind == NK_SCRIPT_HELPER ? static_cast<const s_BES_ScrHelper*>(nod->data) : nullptr;
  if (helper && !helper->script.empty()) out->push_back(nod);
  // Only children flagged as entities are followed, so a helper below another kind of child is not
  // found.
  for (s_NOD* child : nod->children)
    if (child->flags & NF_ENTITY) Collect(child, out);
}

void c_GAM_ScriptHelpers::Init(s_NOD* root, bool from_save) {
  COM_INFW_SetText("Init ScriptHelpers");
  Release();
  std::vector<s_NOD*> nodes;
  Collect(root, &nodes);
  // Raise still writes to its helper after the script has run, so the elements must not move
  // meanwhile. Load adds at most one per node, so this room is enough.
  helpers.reserve(nodes.size());  // scripts send each other messages while the list fills
  for (s_NOD* nod : nodes) Load(nod, from_save);
}

void c_GAM_ScriptHelpers::Load(s_NOD* nod, bool from_save) {
  COM_INFW_SetText("Init ScriptHelper: %s", nod->dev_name);
  const std::string file = static_cast<const s_BES_ScrHelper*>(nod->data)->script;
  // A name with a backslash is used as a path as it stands; a bare name is looked up for the
  // level.
  std::string path = file.find('\\') == file.npos ? GAM_SCR_FindOfLevel(file) : file;
  COM_TXT_CutFilenameExtension(path.data());
  const u32 script = GAM_SCR_Load(path.c_str(), FMT_Text("ScriptHelper %s - %s", nod->dev_name, file).c_str());
  if (!script && !file.empty())
    COM_message("%s: the area %s does nothing, its script %s is not there", GAM_GetLevelPath(), nod->dev_name, file);
  if (!script) return;
  helpers.emplace_back();
  helpers.back().nod = nod;
  helpers.back().script = script;
  // With a saved game nothing is raised yet: LoadSave later restores the helper or tells it that
  // it is loaded.
  helpers.back().begun = !from_save;
  if (!from_save) helpers.back().Raise(HEV_LOADED);
}

void c_GAM_ScriptHelpers::Tick(float dt) {
  for (size_t i = 0; i < helpers.size(); i++) {
    c_GAM_ScriptHelper& helper = helpers[i];
    if (helper.interval < 0) continue;
    helper.elapsed += dt;
    // Time beyond the interval is dropped, as Raise sets the count to 0: with 1 s and steps of 0.4
    // s it ticks after 1.2 s, then after another 1.2 s. An interval of 0 ticks at each call.
    if (helper.interval <= helper.elapsed) helper.Raise(HEV_TICK);
  }
}

void c_GAM_ScriptHelpers::Release() {
  for (size_t i = 0; i < helpers.size(); i++) {
    helpers[i].Raise(HEV_RELEASE);
    // The handle is cleared first, so a message from the release event of a later helper does
    // nothing here: Raise returns when there is no script.
    SCR_DeleteScript(std::exchange(helpers[i].script, 0));
  }
  helpers.clear();
}

c_GAM_ScriptHelper* c_GAM_ScriptHelpers::Find(const char* name) {
  const std::string wanted = NOD_ToName(name ? name : "");
  for (c_GAM_ScriptHelper& helper : helpers)
    if (COM_TXT_strings_same(helper.nod->dev_name, wanted.c_str())) return &helper;
  return nullptr;
}

// ---- saved games ----

void c_GAM_ScriptHelpers::Save(const s_SAV_Writer& out) {
  out.Each(NAMED(helpers), [&](const c_GAM_ScriptHelper& helper) {
    const std::string name = helper.nod->dev_name;
    out(NAMED(name, helper.elapsed, helper.interval));
    out.Field("script", [&] { GAM_SAV_ExtendScript(out, helper.script); });
  });
}

void c_GAM_ScriptHelpers::LoadSave(const s_SAV_Reader& in) {
  in.Each("helpers", [&] {
    std::string name;
    in(NAMED(name));
    name = NOD_ToName(name);
    // Saved entries go to helpers of the same name in the order of the list, and begun marks those
    // already taken. With two helpers called A, the first saved A fills the first one and the
    // second saved A the other.
    c_GAM_ScriptHelper unknown, *known = nullptr;
    for (c_GAM_ScriptHelper& one : helpers)  // several may share a name
      if (!known && !one.begun && COM_TXT_strings_same(one.nod->dev_name, name.c_str())) known = &one;
    c_GAM_ScriptHelper& helper = known ? *known : unknown;
    helper.begun = true;
    in(NAMED(helper.elapsed, helper.interval));
    in.Field("script",
             [&] { GAM_SAV_GetScript(helper.script, in, known ? SAV_SCRIPT_OF_STORY : SAV_SCRIPT_OF_THING); });
    // The event still carries the saved elapsed time; only afterwards does Raise start the count
    // at 0.
    helper.Raise(HEV_RESTORED);
  });
  for (size_t i = 0; i < helpers.size(); i++)  // that are new in the level
    if (!std::exchange(helpers[i].begun, true)) helpers[i].Raise(HEV_LOADED);
}

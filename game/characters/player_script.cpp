/*
 * Runs the compiled scripts of characters and tells them what happens in the game. The event
 * methods build a record and pass it through Call, which adds the player and the times and takes
 * the interval back from the script. A script starts as new, or in multiplayer as waiting until
 * ActivateAll; Tick then initialises it once and afterwards delivers messages and timed ticks. The
 * list owns the scripts, and End sends the release event before it destroys one. Saved games refer
 * to nodes by name and to players by id, so both must exist before Load can bind them again.
 */
#include "game/characters/player_script.h"

#include <algorithm>
#include <utility>

#include "base/format.h"
#include "engine/core/loader.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/core/utf8.h"
#include "engine/files/block_fields.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "engine/script/script.h"
#include "game/core/level_folder.h"
#include "game/core/run.h"
#include "game/core/running_game.h"
#include "game/core/script/load.h"
#include "game/core/script/sc_records.h"
#include "game/level/inserted_objects.h"
#include "game/level/save_format.h"
#include "game/level/script_numbers.h"
#include "game/level/start_options.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/scene/entity_list.h"
#include "game/scene/kept_scene.h"
#include "game/scene/node_kinds.h"

c_GM_PL_script_list GM_PL_scripts;

namespace {
// Seconds until the first tick, unless the script picks another interval while it handles
// PLSCR_INIT.
constexpr float FIRST_INTERVAL = 0.1f;
}  // namespace

// When the script can't be loaded, handle is 0 and name, nod and state stay as they were. Nothing
// is executed here: the first event comes later from Tick, or from Load for a saved script.
bool c_GM_PL_script::Init(const char* script, s_NOD* node) {
  if (node)
    COM_INFW_SetText("%s, %s", node->dev_name, script);
  else
    COM_INFW_SetText("%s", script);
  handle = GAM_SCR_Load(script, node ? node->dev_name : script);
  if (!handle) return false;
  name = script;
  nod = node;
  // A waiting script is passed over by Tick until ActivateAll makes it new.
  state = GNT_game.IsMultiplayer() ? PLSCR_WAITING : PLSCR_NEW;
  return true;
}

// Players point back to their script without owning it, so every such pointer has to be cleared
// before the object goes. This also runs for a script whose Init failed, with a handle of 0.
c_GM_PL_script::~c_GM_PL_script() {
  SCR_Drop(this);
  for (c_GNT_player* const each : GNT_players->players)  // it may have made several
    if (each->info.script == this) each->info.script = nullptr;
  SCR_DeleteScript(handle);
}

// The name is lent, not copied: the pointer holds only while this script lives and its name is
// unchanged.
void c_GM_PL_script::GetInfo(s_SC_Plscr_info* out) const {
  out->name = name.c_str();
  out->nod = nod;
}

// ---- what the script is told ----

// `warning`: the event concerns the player, who has to have an id by now. Answers false when the script fails.
bool c_GM_PL_script::Call(s_GAM_PlScriptEvent* event, bool warning, const char* name) {
  // These two events concern the script itself and carry no player, even when it has one. For
  // others a player without an id is left out of the event; `warning` only adds a message, and the
  // script is called all the same.
  const bool of_script = event->code == PLSCR_INIT || event->code == PLSCR_RELEASE;
  if (player && player->id && !of_script)
    event->player = SCR_H(player);
  else if (warning)
    COM_message("c_GM_PL_script::%s err", name);
  event->script = SCR_H(this);
  event->elapsed = elapsed;
  event->interval = interval;
  const bool is_message = event->code == PLSCR_MESSAGE;
  // Only a failed run that also left an error text counts as a failure. A failed run with an empty
  // text goes on as a success.
  if (!SCR_ExecScript(handle, event) && *SCR_GetExecError(handle)) {
    COM_message("c_GM_PL_script::%s: %s", is_message ? "_Call_Messagek" : name, SCR_GetExecError(handle));
    return false;
  }
  // The script answers through the event, so whatever it left there is the new interval. After a
  // failure the old one stays.
  interval = event->interval;
  return true;
}

static s_GAM_PlScriptEvent MakeEvent(e_GM_PlScriptEvent code, u32 p1 = 0, u32 p2 = 0) {
  s_GAM_PlScriptEvent event;
  event.code = code;
  event.p1 = p1;
  event.p2 = p2;
  return event;
}

// The interval is set before the call, so the script sees 0.1 and may replace it. The time is
// cleared after it, so the first tick is a whole interval away.
void c_GM_PL_script::_Call_ScriptInit() {
  interval = FIRST_INTERVAL;
  s_GAM_PlScriptEvent event = MakeEvent(PLSCR_INIT);
  Call(&event, false, "_Call_ScriptInit");
  elapsed = 0;
}

void c_GM_PL_script::_Call_ScriptRelease() {
  s_GAM_PlScriptEvent event = MakeEvent(PLSCR_RELEASE);
  Call(&event, false, "_Call_ScriptRelease");
}

void c_GM_PL_script::_Call_PlCreated() {
  s_GAM_PlScriptEvent event = MakeEvent(PLSCR_CREATED);
  Call(&event, true, "_Call_PlCreated");
}

void c_GM_PL_script::OnPlayerDeleted() {
  s_GAM_PlScriptEvent event = MakeEvent(PLSCR_DELETED);
  Call(&event, false, "OnPlayerDeleted");
}

void c_GM_PL_script::_Call_PlRespawned() {
  s_GAM_PlScriptEvent event = MakeEvent(PLSCR_RESPAWNED);
  Call(&event, true, "_Call_PlRespawned");
}

// The interval doubles as the script's answer here, and it also remains the interval between later
// ticks.
float c_GM_PL_script::_Call_PlDerespawned() {
  s_GAM_PlScriptEvent event = MakeEvent(PLSCR_DERESPAWNED);
  return Call(&event, true, "_Call_PlDerespawned") ? interval : 0;
}

void c_GM_PL_script::_Call_Pl_Hit(c_GNT_player* attacker) {
  s_GAM_PlScriptEvent event = MakeEvent(PLSCR_HIT, SCR_H(attacker));
  Call(&event, true, "_Call_Pl_Hit");
}

void c_GM_PL_script::_Call_Pl_Killed(c_GNT_player* killer) {
  s_GAM_PlScriptEvent event = MakeEvent(PLSCR_KILLED, SCR_H(killer));
  Call(&event, false, "_Call_Pl_Killed");
}

void c_GM_PL_script::_Call_Pl_HealedFromComa() {
  s_GAM_PlScriptEvent event = MakeEvent(PLSCR_HEALED_FROM_COMA);
  Call(&event, false, "_Call_Pl_HealedFromComa");
}

void c_GM_PL_script::_Call_JustLoaded() {
  s_GAM_PlScriptEvent event = MakeEvent(PLSCR_JUST_LOADED);
  Call(&event, false, "_Call_JustLoaded");
}

void c_GM_PL_script::Interact(e_GM_PlScriptEvent code, u32 p1, u32 p2) {
  s_GAM_PlScriptEvent event = MakeEvent(code, p1, p2);
  Call(&event, false, "_Call_Interaction");
  elapsed = 0;
}

void c_GM_PL_script::_Call_Interaction(c_GNT_player* other, u32 choice) {
  Interact(PLSCR_INTERACTION, SCR_H(other), choice);
}
void c_GM_PL_script::_Call_Interaction() { Interact(PLSCR_FIRE_SWALLOWED); }
void c_GM_PL_script::_Call_Interaction(u32 command) { Interact(PLSCR_COMMAND, command); }

void c_GM_PL_script::_Call_AI_MainTask_Finished(u32 task) {
  s_GAM_PlScriptEvent event = MakeEvent(PLSCR_MAIN_TASK_FINISHED, task);
  Call(&event, true, "_Call_AI_MainTask_Finished");
}

void c_GM_PL_script::_Call_AI_MoveAt_Callback(u32 number, u32 result) {
  s_GAM_PlScriptEvent event = MakeEvent(PLSCR_MOVE_ENDED, number, result);
  Call(&event, true, "_Call_AI_MoveAt_Callback");
}

void c_GM_PL_script::_Call_AI_ScriptMode_Event(u32 code, u32 value) {
  s_GAM_PlScriptEvent event = MakeEvent(PLSCR_SCRIPT_MODE, code, value);
  Call(&event, true, "_Call_AI_ScriptMode_Event");
}

// The answer comes back in p1, which starts at 0, so a script that ignores the event refuses, as
// does one that fails.
bool c_GM_PL_script::_Call_AI_TeamCmd_Validate() {
  s_GAM_PlScriptEvent event = MakeEvent(PLSCR_TEAM_COMMAND);
  return Call(&event, true, "_Call_AI_TeamCmd_Validate") && event.p1;
}

// ---- messages and time ----

void c_GM_PL_script::AddMessage(u32 a, u32 b, u32 c, const c_Vector3* vector) {
  // With 32 messages waiting the new one is lost and the older ones stay. Without a vector the
  // message carries a default one.
  if (messages.size() < MESSAGES) messages.push_back({{a, b, c}, vector ? *vector : c_Vector3()});
}

// The queue is emptied before the first call, so messages that the script sends to itself
// meanwhile wait for the next delivery and can't disturb this loop. The result tells that messages
// were waiting, even when the calls failed.
bool c_GM_PL_script::DeliverMessages() {
  const std::vector<s_Message> queue = std::exchange(messages, {});
  for (const s_Message& message : queue) {
    s_GAM_PlScriptEvent event = MakeEvent(PLSCR_MESSAGE, message.word[0], message.word[1]);
    event.p3 = message.word[2];
    event.x = message.vector.x;
    event.y = message.vector.y;
    event.z = message.vector.z;
    Call(&event, true, "_Call_Message");
  }
  return !queue.empty();
}

void c_GM_PL_script::Tick(float dt) {
  if (state == PLSCR_NEW) {
    // Initialising takes up the whole round: messages and time count from the next one.
    _Call_ScriptInit();
    state = PLSCR_RUNNING;
  } else if (state == PLSCR_RUNNING) {
    // Messages go first and may change the interval that is compared below.
    DeliverMessages();
    elapsed += dt;
    // With an interval of 0.1 and steps of 0.04 the tick comes in the third round, at 0.12. The
    // 0.02 left over are dropped, and the script is told 0.12 as elapsed.
    if (elapsed < interval) return;
    s_GAM_PlScriptEvent event = MakeEvent(PLSCR_TICK);
    Call(&event, false, "SC_PLSCR_MSG_SCRIPT_TIMETICK");
    // Cleared after a failed call too, so a failing script is tried again only after another
    // interval.
    elapsed = 0;
  }
}

// ---- the scripts of a level ----

bool c_GM_PL_script_list::Add(const char* name, s_NOD* node) {
  // A node gives a script name that is looked up for the level; without a node the name is used as
  // the path. The extension is cut inside the string's buffer, so from here on only c_str() tells
  // the true end.
  std::string path = node ? GAM_SCR_FindOfLevel(name) : name;
  COM_TXT_CutFilenameExtension(path.data());
  auto script = std::make_unique<c_GM_PL_script>();
  if (!script->Init(path.c_str(), node)) {
    // Without a node there is no place to mark, so the caller alone learns of the failure.
    if (!node) return false;
    COM_message("%s: nobody comes to %s, its script %s is not there", GAM_GetLevelPath(), node->dev_name, name);
    GAM_inserted_objects.Insert(node, GAM_MARKER, true, nullptr, 0);
    return false;
  }
  scripts.insert(scripts.begin(), std::move(script));
  return true;
}

// Scripts may add others, which wait for the next round.
template <class F>
static void ForEach(const c_GM_PL_script_list& list, F f) {
  // Adding a script shifts the vector, so the round walks a copy of the pointers. `f` must not end
  // a script of the list, because the copy would still hold it.
  std::vector<c_GM_PL_script*> present;
  for (const auto& script : list.scripts) present.push_back(script.get());
  for (c_GM_PL_script* script : present) f(*script);
}

// The count starts anew with each tick and grows while the scripts run.
u32 c_GM_PL_script_list::SendTimeTick(float dt) {
  created = 0;
  ForEach(*this, [&](c_GM_PL_script& script) { script.Tick(dt); });
  return created;
}

bool c_GM_PL_script_list::DeliverMessages() {
  bool any = false;
  // `|=` evaluates its right side even when `any` is already true, so no script's delivery is
  // skipped.
  ForEach(*this, [&](c_GM_PL_script& script) { any |= script.DeliverMessages(); });
  return any;
}

// Add doesn't look at `activated`: scripts added later in multiplayer wait until this is called
// again, as Restart does.
void c_GM_PL_script_list::ActivateAll() {
  activated = true;
  for (const auto& script : scripts)
    if (script->state == PLSCR_WAITING) script->state = PLSCR_NEW;
}

void c_GM_PL_script_list::End(c_GM_PL_script* leaving) {
  leaving->_Call_ScriptRelease();  // may add others before itself
  // Found again by its pointer, because an addition during the release would have made an index or
  // iterator stale.
  std::erase_if(scripts, [&](const auto& script) { return script.get() == leaving; });
}

void c_GM_PL_script_list::Release() {
  activated = false;  // those that are added meanwhile don't begin
  while (!scripts.empty()) End(scripts.front().get());
  *this = {};
}

// Calls `f` with each place of a person and the name of his script.
template <class F>
static void ForEachPlace(s_NOD* nod, F f) {
  // A place counts only when its node has data and names a script; its children are searched
  // either way.
  if (nod->kind == UDK_PLAYER && nod->data && static_cast<s_GAM_PlayerNod*>(nod->data)->script[0])
    f(nod, static_cast<const s_GAM_PlayerNod*>(nod->data)->script);
  for (s_NOD* child : nod->children) ForEachPlace(child, f);
}

// `force` overrides the start option only; without the server role nobody is created.
void GAM_InitScenePlayers(bool force) {
  if (!(force || GAM_start_options.create_players) || !(GNT_game.roles & GNT_ROLE_SERVER)) return;
  ForEachPlace(ED_ent_list.root_nod, [](s_NOD* nod, const char* script) { GM_PL_scripts.Add(script, nod); });
}

// Ends the scripts that belong to nodes, that have no maker or whose maker has ended, then fills
// the scene's places afresh. Scripts without a node whose maker still runs are kept, with their
// state.
void c_GM_PL_script_list::Restart() {
  const auto find_next = [this] {
    return std::ranges::find_if(
        scripts, [](const auto& script) { return script->nod || !script->maker.script || script->maker.HasEnded(); });
  };
  // Each End changes the vector, so the search starts over instead of going on from the old
  // iterator.
  for (auto next = find_next(); next != scripts.end(); next = find_next()) End(next->get());
  GAM_InitScenePlayers(true);
  if (activated) ActivateAll();
}

// ---- saved games ----

void c_GM_PL_script::Save(const s_SAV_Writer& out) const {
  // Pointers mean nothing in a later run, so an empty name stands for no node and 0 for no player.
  const std::string node = nod ? nod->dev_name : "";
  const u32 player_id = player ? player->id : 0;
  std::vector<u32> people;  // it may have made several
  for (const c_GNT_player* const each : GNT_players->players)
    if (each->info.script == this) people.push_back(each->id);
  out(NAMED(state, name, node, player_id, people, interval, elapsed));
  out.Field("globals", [&] { GAM_SAV_ExtendScript(out, handle); });
}

void c_GM_PL_script_list::Save(const s_SAV_Writer& out) const {
  out.Each(NAMED(scripts), [&](const auto& script) { script->Save(out); });
  out(NAMED(newcomers));
}

bool c_GM_PL_script::Load(const s_SAV_Reader& in) {
  u32 saved_state = 0, player_id = 0;
  std::string script, node;
  // Read into locals, because Init sets state and name itself and would overwrite them.
  in("state, name", saved_state, script);
  std::vector<u32> people;
  in(NAMED(node, player_id, people, interval, elapsed));
  if (in.Failed()) return false;
  c_GNT_player* const saved_player = GNT_players->FindPlayer(player_id);
  if (saved_player && !saved_player->info.script) {  // nobody has two, whatever a damaged save says
    player = saved_player;
    player->info.script = this;
  }
  for (const u32 id : people)
    if (c_GNT_player* const each = GNT_players->FindPlayer(id); each && !each->info.script) each->info.script = this;
  s_NOD* const owner = node.empty() ? nullptr : BES_GetNodEntity(ED_ent_list.root_nod, node.c_str());
  const bool is_there = Init(script.c_str(), owner);
  // Read even when the script wasn't found. Load then still answers true with a handle of 0, and
  // the list drops that script.
  in.Field("globals", [&] { GAM_SAV_GetScript(handle, in, SAV_SCRIPT_OF_STORY); });
  if (in.Failed()) return false;
  if (is_there) _Call_JustLoaded();
  // Put back last, over the state that Init chose, so that a running script isn't initialised a
  // second time.
  state = saved_state;
  return true;
}

bool c_GM_PL_script_list::Load(const s_SAV_Reader& in) {
  u32 place = 0;
  in.Each("scripts", [&] {
    auto script = std::make_unique<c_GM_PL_script>();
    // Numbered before its own fields are read. Scripts that are dropped below use up a number too,
    // so the others keep the place that they had in the save.
    GAM_SAV_GiveNumber(script.get(), place++);
    if (script->Load(in) && script->handle) scripts.push_back(std::move(script));  // in the order that they had
  });
  in(NAMED(newcomers));
  if (in.Failed()) return false;
  for (std::string& name : newcomers) name = TXT_AsUtf8(name);
  if (GM_run.kind != GM_RUN_TEST || GAM_start_options.create_players) LookForNewcomers();
  return true;
}

// Who has come into the scene since it was saved isn't there, and the mission may wait for him for ever.
// Whoever goes on all the same is asked once: his next saves know it.
void c_GM_PL_script_list::LookForNewcomers() {
  ForEachPlace(ED_ent_list.root_nod, [this](s_NOD* nod, const char* script) {
    // A saved place is found by its name, whatever its capitals, and may so be something else of that name.
    const auto is_his = [nod](const auto& known) {
      return known->nod && COM_TXT_strings_same(known->nod->dev_name, nod->dev_name);
    };
    if (!GAM_GetKeptNode(nod) || std::ranges::any_of(scripts, is_his)) return;
    if (std::ranges::find(newcomers, nod->dev_name) != newcomers.end()) return;
    // A trial load: the temporary script is destroyed at the end of the condition, without any
    // event.
    if (!c_GM_PL_script().Init(GAM_SCR_FindOfLevel(script).c_str(), nod)) return;  // he would not come in a new game
    LG(LOG_INFO, "Saved game: the level has changed, %s is new", nod->dev_name);
    newcomers.emplace_back(nod->dev_name);
    // The larger loss stands, so one noted earlier is not reduced.
    GM_loaded_story.loss = std::max(GM_loaded_story.loss, STORY_IN_PARTS);
  });
}

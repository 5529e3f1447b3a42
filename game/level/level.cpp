// Life of the per-level object: start, one frame, end, saved games.
#include "game/level/level.h"

#include <algorithm>

#include "engine/core/loader.h"
#include "engine/core/log.h"
#include "engine/core/text_helpers.h"
#include "engine/files/archive.h"
#include "engine/input/input.h"
#include "engine/physics/shapes.h"
#include "engine/render/effects.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "engine/script/spend.h"
#include "engine/sound/emitters.h"
#include "engine/sound/sectors.h"
#include "game/ai/agent.h"
#include "game/ai/groups.h"
#include "game/ai/level_ai.h"
#include "game/ai/level_services.h"
#include "game/characters/anim/cutscene.h"
#include "game/characters/anim/manm.h"
#include "game/characters/first_person_hands.h"
#include "game/characters/hud/command_menu.h"
#include "game/characters/player.h"
#include "game/characters/speech/generated_speech.h"
#include "game/characters/speech/speech.h"
#include "game/core/forget.h"
#include "game/core/measured.h"
#include "game/core/module.h"
#include "game/core/running_game.h"
#include "game/core/script/saved_records.h"
#include "game/core/script/sc_records.h"
#include "game/core/settings/settings.h"
#include "game/level/debug_weapon_key.h"
#include "game/level/level_script.h"
#include "game/level/node_fields.h"
#include "game/level/object_scripts.h"
#include "game/level/physics/glass.h"
#include "game/level/physics/physics_objects.h"
#include "game/level/player_detectors.h"
#include "game/level/script_helpers.h"
#include "game/net/rules/chat_line.h"
#include "game/net/rules/rules.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/scene/camera_paths/camera_paths.h"
#include "game/scene/entity_list.h"
#include "game/scene/sound/sector_sounds.h"
#include "game/weapons/items.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"

c_GM_Level GM_level;

constexpr float REQUEST_RANGE = 40;  // metres, calls for medics and ammunition

// Also sets the state between levels: Release assigns a fresh object to this one, so each level
// starts with these switches and ranges.
c_GM_Level::c_GM_Level()
    : sides(GM_SIDES),
      pc_control(std::make_unique<s_SC_PC_Control>()),
      command_menu(std::make_unique<s_SC_PC_CmdMenu>()) {
  FillPcControlAllOn(pc_control.get());
  command_menu->medic_range = command_menu->ammo_range = REQUEST_RANGE;
}
c_GM_Level::~c_GM_Level() = default;
c_GM_Level& c_GM_Level::operator=(c_GM_Level&&) = default;

// ---- start ----

void c_GM_Level::Init(bool from_save, bool force_level_script) {
  // Nodes can go at any moment of the level; this clears them from the lists here before a pointer
  // to them is used again.
  GM_OnForget([](e_GM_Gone kind, const void* gone) {
    if (kind == e_GM_Gone::node) GM_level.Forget(static_cast<const s_NOD*>(gone));
  });
  COM_BLOODMNG_Init(40, 60);
  GM_AI_OnLevelStart();
  GM_fpv.DetachWalkers();
  // A saved level gets its sides from Load instead. InitSide wipes the hostility of the side it
  // sets up, so the enmity of 0 and 1 has to be set after the loop.
  if (!from_save) {
    for (u32 side = 0; side < 3; side++) {
      const s_SC_InitSide record{side, GM_SIDE_GROUPS};
      InitSide(&record);
    }
    SetSideAlly(0, 1, 1);
  }
  if (ED_ent_list.root_nod) GAM_script_helpers.Init(ED_ent_list.root_nod, from_save);
  GM_Speech.Reset();
  COM_INFW_SetText("Init LevelScript");
  // The script is loaded in both cases, but its SceneInit runs only when the level starts afresh.
  GM_level_script.Load(force_level_script);
  if (!from_save) {
    COM_INFW_SetText("LevelScript - SceneInit");
    GM_level_script.SceneInit();
  }
  // Comes after SceneInit, so that panes the script has put below the root are found when the tree
  // is built.
  InitDestructibles();
  LoadSoundSectors();
  LoadTeamCommandIcons();
}

void c_GM_Level::LoadSoundSectors() {
  sound_sectors = COM_ISNDSEC_create();
  // A failed build may leave the object half filled, so it is thrown away for a new, empty one.
  // Later code then still has an object to work with.
  if (!GAM_SNDSEC_BuildScene(sound_sectors)) {
    LG(LOG_WARNING, "The level's sound sectors are broken, it goes without");
    COM_ISNDSEC_release(sound_sectors);
    sound_sectors = COM_ISNDSEC_create();
  }
}

void c_GM_Level::LoadTeamCommandIcons() {
  static constexpr const char* MODELS[] = {"g\\hud\\teamcmd\\icon_move.bes", "g\\hud\\teamcmd\\icon_fire.bes"};
  static constexpr const char* ANIMS[] = {"g\\hud\\teamcmd\\icon_move.manm", "g\\hud\\teamcmd\\icon_move_select.manm",
                                          "g\\hud\\teamcmd\\icon_fire.manm", "g\\hud\\teamcmd\\icon_fire_select.manm"};
  for (u32 i = 0; i < std::size(MODELS); i++) {
    // The icon is a duplicate and the loaded model is let go at once. Where a file does not load,
    // the place in icon_nodes stays null.
    s_NOD* loaded = BES_Load(MODELS[i], 0);
    if (loaded) icon_nodes[i] = BES_NOD_Duplicate(loaded, nullptr, false, 0);
    BES_ReleaseNOD(loaded);
  }
  for (u32 i = 0; i < std::size(ANIMS); i++) icon_anims[i] = new c_MANM_Animation(ANIMS[i]);
}

void c_GM_Level::ReleaseTeamCommandIcons() {
  // Each member is null before its object goes, so a second call finds nothing left to release.
  for (s_NOD*& nod : icon_nodes) BES_ReleaseNOD(std::exchange(nod, nullptr));
  for (c_MANM_Animation*& anim : icon_anims) delete std::exchange(anim, nullptr);
}

// ---- panes ----

static void AddPanes(s_NOD* nod, c_GAM_DSTR_SphTree* tree) {
  // A pane needs a physics design, glass and a placement. Its sphere lies round the centre of mass
  // with half the diagonal of the bounding box as radius: a pane of 3 by 4 by 0 has the diagonal 5
  // and so the radius 2.5.
  if (nod->phs && nod->phs->design && !nod->phs->glass.empty() && nod->pos) {
    s_sphere sphere;
    nod->pos->LocalToWorld(&sphere.center, nod->phs->com);
    c_Vector3 size;
    COM_Tesmor_GetBboxSize(nod->phs->design, &size);
    sphere.radius = size.Length() * 0.5f;
    tree->Add(nod, sphere);
  }
  // Children are visited even when the node itself is no pane, since glass may hang at any depth.
  for (s_NOD* child : nod->children) AddPanes(child, tree);
}

void c_GM_Level::InitDestructibles() {
  constexpr u32 MOST_LOOSE = 10;
  constexpr float DROP_DELAY = 0.2f, LIFETIME = 25;
  destructibles = std::make_unique<c_GAM_DSTR_Manager>(MOST_LOOSE, DROP_DELAY, LIFETIME);
  pane_tree = std::make_unique<c_GAM_DSTR_SphTree>(destructibles.get());
  if (ED_ent_list.root_nod) AddPanes(ED_ent_list.root_nod, pane_tree.get());
  // Has to follow the last Add; panes hung into the scene later are not in the tree.
  pane_tree->Build();
}

void c_GM_Level::ReleaseDestructibles() {
  // The tree was made with a pointer to the manager, so it goes first.
  pane_tree = nullptr;
  destructibles = nullptr;
}

// Walks the whole subtree and asks for a portal within a small sphere round the centre of each
// node that has a physics design. Nodes and portals are thus matched by position, not by name, and
// a node without a portal is passed over.
template <class F>
static void ForEachSoundPortal(s_NOD* nod, c_SNDEXT_SectorScene* scene, F f) {
  if (nod->phs && nod->phs->design) {
    s_sphere sphere{{}, 0.2f};
    BES_compute_nod_center_point(nod, &sphere.center);
    if (c_SNDEXT_Portal* portal = scene->FindPortal(sphere)) f(nod, portal);
  }
  for (s_NOD* child : nod->children) ForEachSoundPortal(child, scene, f);
}

void c_GM_Level::OpenSoundPortals(s_NOD* root) {
  if (sound_sector_scene)
    ForEachSoundPortal(root, sound_sector_scene, [](const s_NOD*, c_SNDEXT_Portal* portal) { portal->SetDefault(); });
}

// Sets the portals from the state the nodes have now: one with dstr gets the portal's default, any
// other openness 1. OpenSoundPortals gives the default to all of them regardless.
void c_GM_Level::SyncSoundPortals(s_NOD* root) {
  if (!sound_sector_scene) return;
  ForEachSoundPortal(root, sound_sector_scene, [](const s_NOD* nod, c_SNDEXT_Portal* portal) {
    nod->dstr ? portal->SetDefault() : portal->SetOpenness(1);
  });
}

// ---- one frame ----

void c_GM_Level::Tick(float dt) {
  GAM_Measured(PROF_GENERATED_SPEECH, [dt] { GM_GenSpeech.DoTick(dt); });
  GAM_Measured(PROF_BLOOD, [this, dt] {
    blood_pause -= dt;
    COM_BLOODMNG_DoTick(dt);
  });
  GAM_Measured(PROF_MULTIPLAYER_RULES, [dt] { GM_MP_main.Tick(dt); });
  GAM_Measured(PROF_CAMERA_EDITOR, [dt] { GAM_CED_DoTick(dt); });
  GAM_Measured(PROF_SCRIPT_HELPERS, [dt] { GAM_script_helpers.Tick(dt); });
  GAM_Measured(PROF_LEVEL_SCRIPT, [dt] { GM_level_script.Tick(dt); });
  GAM_Measured(PROF_SPEECH, [dt] {
    GM_Speech.DoTick(dt);
    GM_MP_chat_line.Tick(dt);
  });
  GAM_Measured(PROF_MOUNTED_WEAPONS, [dt] { GM_mwps.DoTick(dt); });
  GAM_Measured(PROF_PLAYER_DETECTORS, [dt] { GM_player_detectors.Tick(dt); });
  GAM_Measured(PROF_ITEMS, [dt] { GM_items.Tick(dt); });
  GAM_Measured(PROF_PHYSICS_OBJECTS, [dt] { GAM_phs_objects.Tick(dt); });
  GAM_Measured(PROF_SIDES, [this, dt] {
    // Perils age before the groups think, so no group reacts in this frame to one whose life has
    // just run out.
    TickMovingPerils(dt);
    for (s_GM_AiSide& side : sides)
      for (size_t i = 0; i < side.groups.size(); i++) side.groups[i]->DoTick(dt);
  });
  GAM_Measured(PROF_NODE_SCRIPTS, [this, dt] {
    TickScriptedObjects(dt);
    GM_debug_weapon_key.Tick();
    if (destructibles) destructibles->Tick(dt);
  });
  TickSkipKey();
}

void c_GM_Level::TickMovingPerils(float dt) {
  // The last peril takes the place of one that has ended and is looked at next, as i stays. The
  // order of the list is therefore not kept.
  for (size_t i = 0; i < moving_perils.size();) {
    moving_perils[i].life -= dt;
    if (moving_perils[i].life > 0) {
      i++;
      continue;
    }
    moving_perils[i] = moving_perils.back();
    moving_perils.pop_back();
  }
}

void c_GM_Level::TickScriptedObjects(float dt) {
  // Scripts take objects out of the list; the last one then stands in the place of the one just asked.
  for (size_t i = 0; i < scripted_objects.size();) {
    s_NOD* nod = scripted_objects[i];
    ObjScr_Tick(nod, dt);
    // Of A, B, C, if A removes itself the list becomes C, B; place 0 no longer holds A, so i stays
    // and C has its turn. If A is still there, i moves on.
    if (i < scripted_objects.size() && scripted_objects[i] == nod) i++;
  }
}

void c_GM_Level::TickSkipKey() {
  const s_INP_UniControl& use = GAM_controls.ctl[CTL_USE];
  // Space works beside the use control, and neither does anything unless skip_enabled is set.
  if (!skip_enabled || !(INP_GetKeyJustPressed(KEY_SPACE) || INP_UC_GetStatusJustPressed(&use))) return;
  INP_UC_Clear(&use);
  INP_ClearAllDevices();
  // Cleared before the script is called, so that one press skips once and OnSkip can allow a
  // further skip without having it undone here.
  skip_enabled = false;
  GM_level_script.OnSkip();
}

// ---- end ----

void c_GM_Level::Release() {
  // What plain pointers hold is released by hand, because the assignment that ends this method
  // would merely drop the pointers. That assignment then returns every remaining member to its
  // starting value.
  ReleaseTeamCommandIcons();
  COM_ISNDSEC_release(sound_sectors);
  sound_sectors = nullptr;
  COM_BLOODMNG_Release();
  ReleaseDestructibles();
  g_OPT_MpSettings.Get(1)->Release();
  GM_items.ReleaseLevel();
  GM_fpv.DetachWalkers();
  GM_Speech.Reset();
  GAM_script_helpers.Release();
  GM_level_script.Release();
  for (s_GM_AiSide& side : sides) side.Release();
  GM_mwps.ReleaseAll();
  // The release of a script may already have taken the node, or others, out of the list. So the
  // front is asked for anew each time, and RemoveScriptedObject makes sure that the loop gets on;
  // it does nothing if the node is gone.
  while (!scripted_objects.empty()) {
    s_NOD* nod = scripted_objects.front();
    ObjScr_Release(nod);
    GAM_OBJSCR_DeleteLink(nod);  // given to it in the level's last events
    RemoveScriptedObject(nod);
  }
  for (const auto& entry : anims) CAM_ANM_Free(entry->anim);  // the editor may change their files before the next start
  GM_vehicles.ReleaseAll();
  COM_ScrEmitor_ReleaseCheck();
  *this = {};
}

void GAM_LEVEL_Release() { GM_level.Release(); }

// Drops each reference to a node that is about to go. Active objects vanish with their node, while
// a moving peril stays without one until its life runs out. The destructibles and the tree exist
// only between Init and Release, hence the tests.
void c_GM_Level::Forget(const s_NOD* nod) {
  if (nod->obj_script) GAM_OBJSCR_DeleteLink(const_cast<s_NOD*>(nod));
  std::erase(scripted_objects, nod);
  std::erase_if(active_objects, [nod](const s_GM_ActiveObject& object) { return object.nod == nod; });
  for (s_GM_AiMovingPeril& peril : moving_perils)
    if (peril.nod == nod) peril.nod = nullptr;
  if (destructibles) destructibles->Forget(nod);
  if (pane_tree) pane_tree->Forget(nod);
}

// Clears what scripts have left behind once they have ended, here and in the groups, blockers,
// loud shots and player detectors.
void c_GM_Level::ForgetEndedScripts() {
  std::erase_if(active_objects, [](const s_GM_ActiveObject& object) { return object.maker.HasEnded(); });
  for (const s_GM_AiSide& side : sides)
    for (const auto& group : side.groups) group->ForgetEndedScripts();
  c_GM_AiBlockers::ForgetEndedScripts();
  c_GM_LoudShots::ForgetEndedScripts();
  GM_player_detectors.ForgetEndedScripts();
}

// ---- sides ----

u32 c_GM_Level::NewUniqueId() { return ++id_counter; }

// A number beyond the sides is hostile to nobody; Load gives such a number to the perils it reads.
bool c_GM_Level::AreHostile(u32 a, u32 b) const { return a < GM_SIDES && b < GM_SIDES && sides[a].hostile_to[b]; }

// The value goes straight into hostile_to, in both directions: 1 makes the two sides enemies, 0
// makes peace.
void c_GM_Level::SetSideAlly(u32 a, u32 b, u32 value) {
  if (a >= GM_SIDES || b >= GM_SIDES) return;
  // Has to be read before the new value is written. Only a change from enmity to peace makes the
  // characters forget; repeating a peace costs them nothing.
  const bool makes_peace = AreHostile(a, b) && !value;
  sides[a].hostile_to[b] = sides[b].hostile_to[a] = value;
  if (!makes_peace) return;
  for (const c_GNT_player* const player : GNT_players->players) {  // they would go on shooting at those they know
    const bool is_theirs = player->info.side == a || player->info.side == b;
    if (is_theirs && player->character && player->character->ai) player->character->ai->situation.Forget(~0u);
  }
}

void c_GM_Level::InitSide(const s_SC_InitSide* record) {
  constexpr u32 MOST_GROUPS = 4096, COST = 2 << 10;  // of a group, which keeps its memory until the frame ends
  // The limit comes before the multiplication: 4096 groups at 2048 bytes are 8 MiB, which still
  // fits the 32 bits.
  if (record->side >= GM_SIDES || record->groups > MOST_GROUPS) return;
  SCR_Spend(record->groups * COST);
  s_GM_AiSide& side = sides[record->side];
  side.Release();
  side.id = record->side;
  std::fill(std::begin(side.hostile_to), std::end(side.hostile_to), 0);
  for (u32 i = 0; i < record->groups; i++) {
    side.groups.push_back(std::make_unique<c_GM_AiGroup>());
    side.groups.back()->side = record->side;
    side.groups.back()->index = i;
  }
  // A side can be set up anew in the middle of a game. Its old groups are gone by now, so the
  // living players of that side are entered into the new ones.
  if (!GNT_game.IsRunning()) return;
  for (c_GNT_player* player : GNT_players->players)
    if (player->info.side == record->side && player->IsInPlay() && player->character &&
        player->character->GetPhase() == e_GM_pl_phase::alive)
      AIGroup_AddPlayer(player);
}

c_GM_AiGroup* c_GM_Level::GetAIGroup(u32 side, u32 group) {
  // Null for a side or a group that does not exist, so callers have to test the result.
  return side < GM_SIDES && group < sides[side].groups.size() ? sides[side].groups[group].get() : nullptr;
}

// ---- switches ----

s_SC_PC_Control* c_GM_Level::FillPcControlAllOn(s_SC_PC_Control* control) {
  std::fill(std::begin(control->allowed), std::end(control->allowed), 1);
  return control;
}
const s_SC_PC_Control* c_GM_Level::GetPcControl() const {
  // While the camera editor runs, callers get this record with nothing allowed. The level's own
  // switches are left as they are and count again when the editor stops.
  static const s_SC_PC_Control NOTHING{};
  return GAM_CED_IsRunning() ? &NOTHING : pc_control.get();
}
void c_GM_Level::SetPcControl(const s_SC_PC_Control* control) { *pc_control = *control; }
void c_GM_Level::GetCommandMenu(s_SC_PC_CmdMenu* out) const { *out = *command_menu; }
void c_GM_Level::SetCommandMenu(const s_SC_PC_CmdMenu* menu) { *command_menu = *menu; }

// ---- lists ----

void c_GM_Level::AddScriptedObject(s_NOD* nod) { scripted_objects.push_back(nod); }

// Gives the place the node had, or the size of the list if it was not there. The last object fills
// the gap: taking A from A, B, C returns 0 and leaves C, B.
u32 c_GM_Level::RemoveScriptedObject(s_NOD* nod) {
  const auto at = std::find(scripted_objects.begin(), scripted_objects.end(), nod);
  const u32 place = static_cast<u32>(at - scripted_objects.begin());
  if (at == scripted_objects.end()) return place;
  *at = scripted_objects.back();
  scripted_objects.pop_back();
  return place;
}

// Loads an animation on its first use and keeps whatever the load gave under that name. Entries
// are held by pointer, so one handed out earlier stays valid while the list grows; Release frees
// the animations.
s_GM_AnmEntry* c_GM_Level::GetAnm(const char* name) {
  for (auto& entry : anims)
    if (COM_TXT_strings_same(entry->name.c_str(), name)) return entry.get();
  anims.push_back(std::make_unique<s_GM_AnmEntry>());
  *anims.back() = {name, CAM_ANM_Load(name)};
  return anims.back().get();
}

// ---- saved games ----

void c_GM_Level::SnapshotGlobals() { globals_snapshot = GAM_script_globals; }
// Writes the copy taken by SnapshotGlobals, not the script globals of this moment, so the copy has
// to be made before the save.
void c_GM_Level::SaveGlobalsSnapshot(const s_SAV_Writer& out) { out("globals", globals_snapshot); }
void c_GM_Level::LoadGlobalsSnapshot(const s_SAV_Reader& in) { in("globals", globals_snapshot); }

// Shared by Save and Load, so both keep the same order of fields. The node and the side are not
// part of it; Load sets the side itself.
static void LayoutMovingPeril(const auto& io, auto& peril) {
  io(NAMED(peril.id, peril.flags, peril.start, peril.velocity, peril.radius, peril.path));
  io(NAMED(peril.reach2, peril.life, peril.speech_group, peril.speech_friendly, peril.friendly));
}

// Load reads in exactly this order, so a field added or moved here has to change there as well.
void c_GM_Level::Save(const s_SAV_Writer& out) {
  SaveGlobalsSnapshot(out);
  out.Along(NAMED(sides), [&](const s_GM_AiSide& side) { side.Save(out); });
  out(NAMED(id_counter));
  GAM_SAV_ScriptRecord(out, SCRIPT_RECORD(*pc_control));
  out.Each(NAMED(active_objects), [&](const s_GM_ActiveObject& object) {
    s_SAV_NodWriter{out}.Nod(NAMED(object.nod));
    out(NAMED(object.range, object.text, object.size));
  });
  out(NAMED(moving_peril_id));
  out.Each(NAMED(moving_perils), [&](const s_GM_AiMovingPeril& peril) { LayoutMovingPeril(out, peril); });
  GAM_SAV_ScriptRecord(out, SCRIPT_RECORD(*command_menu));
  out(NAMED(skip_enabled));
}

void c_GM_Level::Load(const s_SAV_Reader& in) {
  LoadGlobalsSnapshot(in);
  in.Along(NAMED(sides), [&](s_GM_AiSide& side) { side.Load(in); });
  // The counter goes on from its saved value, so new ids do not repeat those given out before the
  // save.
  in(NAMED(id_counter));
  GAM_SAV_ScriptRecord(in, SCRIPT_RECORD(*pc_control));
  ReleaseActiveObjects();
  in.Each(NAMED(active_objects), [&](s_GM_ActiveObject& object) {
    s_SAV_NodReader{in}.Nod(NAMED(object.nod));
    in(NAMED(object.range, object.text, object.size));
  });
  // An object whose node could not be found again has nothing to act on and is dropped.
  std::erase_if(active_objects, [](const s_GM_ActiveObject& object) { return !object.nod; });
  in.CountAhead();
  in(NAMED(moving_peril_id));
  moving_perils.clear();
  in.Each(NAMED(moving_perils), [&](s_GM_AiMovingPeril& peril) {
    LayoutMovingPeril(in, peril);
    peril.side = GM_SIDES;  // nobody's friend
  });
  // A file can list more perils than the game allows; those past the limit are cut off.
  if (moving_perils.size() > GM_MOVING_PERILS) moving_perils.resize(GM_MOVING_PERILS);
  GAM_SAV_ScriptRecord(in, SCRIPT_RECORD(*command_menu));
  in(NAMED(skip_enabled));
}

// Tells whether a sound at one point can be heard at the other, and how much of it through factor,
// which may be null. Without a sector scene everything is heard at 1. The factor also stays 1 when
// nothing is heard, so the return value has to be looked at first.
bool GAM_SNDSEC_Occlusion(c_GM_Level* level, const c_Vector3& from, c_SNDEXT_SectorPtr* from_sector,
                          const c_Vector3& to, c_SNDEXT_SectorPtr* to_sector, float max_distance, float* factor) {
  if (factor) *factor = 1;
  c_SNDEXT_SectorScene* scene = level->sound_sector_scene;
  if (!scene) return true;
  // Holds just the sector pointers created here, so that those the caller passed in are not
  // released at the end.
  c_SNDEXT_SectorPtr* made[2] = {};
  if (!from_sector) from_sector = made[0] = SNDEXT_CreateSectorPtrStatic(&from);
  if (!to_sector) to_sector = made[1] = SNDEXT_CreateSectorPtrStatic(&to);
  // The source has to be set before the trace, and the attenuation is read after it because it
  // belongs to the path just traced.
  scene->SetSource(from, from_sector);
  const bool heard = scene->TraceTo(to, to_sector, max_distance);
  if (heard && factor) *factor = scene->GetAttenuation();
  for (c_SNDEXT_SectorPtr* sector : made)
    if (sector) sector->Release();
  return heard;
}

// What moves in a frame, in its fixed order.
#include "engine/core/messages.h"
#include "engine/input/input.h"
#include "engine/physics/bodies.h"
#include "engine/render/effects.h"
#include "engine/render/lighting.h"
#include "engine/render/particles.h"
#include "engine/render/plants.h"
#include "engine/scene/scene_events.h"
#include "engine/sound/emitters.h"
#include "engine/sound/music.h"
#include "engine/sound/players.h"
#include "engine/sound/sounds.h"
#include "game/ai/level_ai.h"
#include "game/characters/first_person_hands.h"
#include "game/characters/hud/hud.h"
#include "game/characters/hud/spectator.h"
#include "game/characters/player_script.h"
#include "game/characters/speech/heartbeat.h"
#include "game/core/frame_time.h"
#include "game/core/measured.h"
#include "game/core/module.h"
#include "game/core/running_game.h"
#include "game/core/view_modes.h"
#include "game/editor/frame_calls.h"
#include "game/editor/view/host_views.h"
#include "game/editor_tools/particle_editor.h"
#include "game/editor_tools/tool_windows.h"
#include "game/frame/developer/tools.h"
#include "game/frame/frame.h"
#include "game/frame/manager.h"
#include "game/frame/menu_slots.h"
#include "game/level/ground_effects.h"
#include "game/level/level.h"
#include "game/level/light_switch.h"
#include "game/level/object_scripts.h"
#include "game/level/physics/tesmor.h"
#include "game/level/rain.h"
#include "game/net/core/network_game.h"
#include "game/net/rules/chat_line.h"
#include "game/players/classes.h"
#include "game/players/who_plays.h"
#include "game/scene/sound/sector_sounds.h"
#include "game/scene/vegetation/vegetation.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon_system.h"

namespace {

// Bodies stand still until the first tick of a level, and while the end of a round is shown.
bool RunsPhysics() { return !GAM_time.countdown && GNT_main.client && !GNT_main.client->results.on; }

// True in the very frame in which a level begins: its time and camera are still those of what ran before.
bool HasLevelJustBegun() { return GAM_time.countdown == GAM_START_COUNTDOWN; }

// The scene's share of a frame. Everything but the physics runs even when RunsPhysics says no, so
// textures, waiting object events and grass go on during the countdown of a level and while the
// results are shown.
void SimulateScene(float dt) {
  GAM_Measured(PROF_TEXTURES, [&] { I3D_driver->TickTextures(dt); });
  if (RunsPhysics()) GAM_Measured(PROF_PHYSICS, [&] { COM_Tesmor_DoTick(dt); });
  // After the physics, so that events waiting by then reach their receivers in this frame.
  // TickPlay dispatches once more after the network tick.
  GAM_Measured(PROF_OBJECT_EVENTS, [] { GAM_obj_events.Dispatch(); });
  if (GAM_camera_editor_open) GAM_Measured(PROF_CAMERA_PATHS, [&] { GAM_CAM_DoTick(dt); });
  if (GAM_level_grass) COM_GRASS_UpdateTimer(GAM_level_grass, dt);
}

// Runs one kind of simulation, chosen by the state; a state not named here has none. The particle
// editor scales its time: at a speed of 0.5 a frame of 0.02 s counts as 0.01 s.
void SimulateState(float dt) {
  switch (GAM_state) {
    case GAM_STATE_EDITOR:
    case GAM_STATE_GAME:
      return SimulateScene(dt);
    case GAM_STATE_PARTICLE_EDITOR:
      return GAM_ParticleEditor_DoTick(dt * GAM_particle_editor.speed);
    case GAM_STATE_SOUND_TEST:
      return GAM_SoundTest_DoTick();
    case GAM_STATE_ANIM_EDITOR:
      return ED_ANIMED_DoTick(dt);
    default:
      return;
  }
}

// The game has the mouse for itself exactly while it is played.
void SwitchMouse() {
  const bool exclusive = GAM_state == GAM_STATE_GAME && !GM_menus.IsAnyOpen();
  // Compared first, so that the mode is switched only when the wanted one differs from the present
  // one, not in every frame.
  if (exclusive != INP_GetMouseExclusive()) INP_MouseSwitchCoopMode(exclusive);
}

// ---- game logic ----

void ReadChatKeys() {
  // While the line is open its keys are text, so a chat key typed into it must not open it again.
  if (!GNT_game.IsMultiplayer() || GM_MP_chat_line.IsOpen()) return;
  const c_GNT_player* const player = GNT_players->GetLocalNetPlayer();
  // Chat for one side needs two teams and a local player on side 0 or 1; with any other side
  // number only the general chat opens. If both keys go down in one frame, the general chat wins.
  const bool has_side = GM_MP_classes.HasTwoTeams() && player && player->info.side < 2;
  if (INP_UC_GetStatusJustPressed(&GAM_controls.ctl[CTL_CHAT]))
    GM_MP_chat_line.Open(false);
  else if (has_side && INP_UC_GetStatusJustPressed(&GAM_controls.ctl[CTL_SIDE_CHAT]))
    GM_MP_chat_line.Open(true);
}

// Whoever types or flies the free camera does not steer his character.
u32 NetworkTickFlags() {
  const bool steers = GAM_options.GetViewMode() != GAM_VIEW_FREE && GAM_options.player_view;
  return steers && !GM_MP_chat_line.IsOpen() ? 0u : u32{GNT_TICK_NO_CONTROLS};
}

// The chat keys come first: a line that opens in this frame already takes the controls away in
// NetworkTickFlags, so the key that opened it does not also steer. The first-person view comes
// last, after the network tick and the events have had their say.
void TickPlay(float dt) {
  ReadChatKeys();
  GM_AI_DoTick(dt);
  GM_hud.DoTick(dt);
  GM_hud_spectator.Tick();
  GAM_Measured(PROF_LEVEL, [&] { GM_level.Tick(dt); });
  GNT_main.DoTick(dt, NetworkTickFlags());
  GAM_Measured(PROF_OBJECT_EVENTS, [] { GAM_obj_events.Dispatch(); });
  GM_fpv.DoTick(dt);
}

void TickSurroundings(float dt) {
  GAM_Measured(PROF_SECTOR_SOUNDS, [&] { GAM_sector_sounds.Tick(dt, GAM_options.listener); });
  GAM_Measured(PROF_PLAYER_SCRIPTS, [&] { GM_PL_scripts.SendTimeTick(dt); });
  GAM_Measured(PROF_SHOT_MARKS, [&] { GM_weapons.DoTick(dt); });
  GAM_Measured(PROF_PLANTS, [&] { GAM_GROW_Tick(dt); });
  // Rain runs on the scenery's own time, as the particles in TickEffects do; the other steps here
  // take the frame's dt.
  GAM_Measured(PROF_RAIN, [] { GAM_rain.Tick(GAM_time.scenery_dt); });
  GAM_Measured(PROF_GROUND_EFFECTS, [&] { GAM_GEFF_Tick(dt); });
  GAM_light_switch.Tick(dt);
}

// Open menus do not stop scene events in the game, but they do in the editor, where the level's
// properties must also ask for them.
bool RunsSceneEvents() {
  return GAM_state == GAM_STATE_GAME ||
         (GAM_state == GAM_STATE_EDITOR && GAM_properties.run_events && !GM_menus.IsAnyOpen());
}

void TickEffects(float dt) {
  OSI_DoTick(dt);
  GAM_Measured(PROF_PARTICLES, [&] {
    PTC_DoTick(GAM_time.scenery_dt);
    COM_PtcExt_DoTick(GAM_time.scenery_dt);
    COM_FLRs_DoTick(dt);
  });
  if (RunsSceneEvents()) GAM_Measured(PROF_SCENE_EVENTS, [&] { COM_EVLIST_DoTick(dt); });
  GAM_Measured(PROF_LIGHTS, [&] { COM_ExLights_DoTick(dt); });
  GAM_LoadAhead();
}

// Music and emitters go first, so that SNDS_DoTick finds them as they are in this frame.
void TickSounds(float dt) {
  COM_MusicMng_DoTick(dt);
  COM_ScrEmitors_DoTick();
  GAM_Measured(PROF_SOUND, [&] {
    SNDS_DoTick();
    COM_SndExt_RenderFramePlayers(dt);
  });
}

}  // namespace

// Called by the physics for its events. Only at the beginning of a round is data read, as a
// pointer to the length of that round, which need not be the length of the frame. Vehicles and
// variables advance by it.
int GAM_PhysicsTickCallback(u32 event, void* data) {
  if (event != TESMOR_ROUND_BEGINS) return 0;
  const float dt = *static_cast<const float*>(data);
  GAM_Measured(PROF_PHYSICS_ROUND, [dt] {
    // What the server tells of a vehicle would undo the pushes that drive it in this round, so it comes first.
    if (!GNT_game.IsServer()) GNT_tesmor.ClientPhysicsStep();
    GAM_Measured(PROF_VEHICLES, [dt] { GM_vehicles.DoTick(dt); });
    GAM_VAR_Run(dt);
    // The server's step comes last, when the vehicles have already been driven in this round. Of
    // the two network steps a machine takes just one.
    if (GNT_game.IsServer()) GNT_tesmor.ServerPhysicsStep();
  });
  return 0;
}

// The time is copied once, so a level that starts midway cannot give later steps another dt. The
// mouse comes last, because the steps before it may change the state or open a menu.
void GAM_Simulation_DoTick() {
  const float dt = GAM_time.dt;
  SimulateState(dt);
  GM_manager.DoTick(dt);
  GAM_GameLogic_DoTick(dt);
  GM_Heartbeat.DoTick(dt);
  SwitchMouse();
}

// Without time, or in the frame in which a level begins, only the network ticks, with a dt of 0
// and no controls. The manager runs earlier in the frame, so a level that it starts is noticed
// here at once.
void GAM_GameLogic_DoTick(float dt) {
  if (dt <= 0 || HasLevelJustBegun()) return GNT_main.DoTick(0, GNT_TICK_NO_CONTROLS);  // messages still arrive
  if (GAM_state == GAM_STATE_GAME) {
    TickPlay(dt);
    // Asked again because TickPlay may itself have begun a level. The rest of the frame, effects
    // and sounds included, would mix the old dt and camera with the new scene.
    if (HasLevelJustBegun()) return;
    TickSurroundings(dt);
  }
  TickEffects(dt);
  TickSounds(dt);
}

// The picture of a frame: scene, effects, hands, HUD.
#include "engine/core/loader.h"
#include "engine/physics/bodies.h"
#include "engine/render/effects.h"
#include "engine/render/scene_draw.h"
#include "game/characters/camera/camera.h"
#include "game/characters/first_person_hands.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/characters/speech/speech.h"
#include "game/core/frame_time.h"
#include "game/core/measured.h"
#include "game/core/module.h"
#include "game/editor/frame_calls.h"
#include "game/editor_tools/mp_helpers.h"
#include "game/frame/developer/testers.h"
#include "game/frame/frame.h"
#include "game/level/ground_effects.h"
#include "game/level/level.h"
#include "game/level/physics/glass.h"
#include "game/level/rain.h"
#include "game/net/core/network_game.h"
#include "game/net/rules/rules.h"
#include "game/net/rules/upload.h"
#include "game/players/who_plays.h"
#include "game/scene/vegetation/vegetation.h"
#include "game/weapons/items.h"
#include "game/weapons/weapon_system.h"

namespace {

// Editor and game share one path through ArrangeScene and ScenePass; this test parts them where
// they differ.
bool IsGame() { return GAM_state == GAM_STATE_GAME; }

// Queues what the scene pass draws.
void ArrangeScene() {
  // The clearing has to come first: what is queued before it would be missing when ScenePass calls
  // BES_REN_Render.
  GAM_Measured(PROF_SCENE_ARRANGEMENT, [] {
    BES_REN_Clear();
    ED_SCN_RenderEditorView(true);
    if (GM_level.destructibles) GM_level.destructibles->Render();
  });
  CAM_RenderPreviewObjects();
  GAM_Measured(PROF_CARTRIDGES_DRAWN, [] { GM_weapons.RenderCartridges(); });
  // Without a network client there are no players whose visibility could be updated.
  if (IsGame() && GNT_main.client)
    GAM_Measured(PROF_CHARACTERS_ARRANGEMENT, [] { GNT_main.client->UpdatePlayerVisibility(false); });
  GAM_Measured(PROF_PLANTS_DRAWN, GAM_GROW_Render);
  GAM_Measured(PROF_GROUND_EFFECTS_DRAWN, GAM_GEFF_Render);
  // The items tick once for each picture here, in the editor state as well.
  GAM_Measured(PROF_ITEMS_ARRANGEMENT, [] { GM_items.DoTick(); });
  // Null while the local player has no character; then there is neither gesture nor mark.
  if (c_GM_player* const own = GNT_players->local_character) {
    own->team_cmd.RenderGesture();
    own->radio_call.RenderMark();
  }
}

void DrawEffectsAndHands() {
  GAM_Measured(PROF_FLARES_DRAWN, [] {
    // Each DrawParticles(0) in this file has ParticleSwitch(false) before it; for the particles
    // below it is this one, so the flares can't simply be moved behind them.
    I3D_driver->ParticleSwitch(false);
    I3D_driver->Switch(true);
    COM_FLRs_Render();
  });
  GAM_Measured(PROF_PARTICLES_DRAWN, [] { I3D_driver->DrawParticles(0); });
  GM_fpv.Render();
}

void ScenePass() {
  // Draws what ArrangeScene has queued. What follows is drawn over it, so the order of the calls
  // is the order of the layers.
  BES_REN_Render();
  if (!IsGame()) ED_MPHELPERS_RenderPreviews();
  GAM_Measured(PROF_RAIN_DRAWN, [] { GAM_rain.Render(); });
  GAM_AITEST_DrawMarks();
  if (IsGame()) {
    GAM_Measured(PROF_TRACERS_DRAWN, [] { GM_weapons.RenderTracers(); });
    GAM_FPSTEST_DrawWedges();
  }
  // The second half of the editor view: with true it was queued before the scene was drawn, with
  // false it comes after.
  GAM_Measured(PROF_DEBUG_DRAWN, [] { ED_SCN_RenderEditorView(false); });
  DrawEffectsAndHands();
  I3D_driver->AfterScene();
}

void DrawDownload() {
  u32 index = 0;
  // The index is filled in only when an active upload is found, so it is used behind the test.
  if (GNT_UPLOAD_FindActive(&index)) COM_LDR_RenderDownload(GNT_uploads[index].GetProgress());
}

void HudPass() {
  constexpr float SUBTITLES = 0.7f;  // of the screen's height
  if (!IsGame()) return;
  c_GM_player* const player = GNT_players->local_character;
  GAM_Measured(PROF_HUD_DRAWN, [&] {
    // While a script's camera is used, the HUD gets null as if nobody played. The screen flash
    // below still asks the player himself, and comes last to lie over HUD and subtitles.
    GM_hud.Render(GAM_script_camera_used ? nullptr : player);
    DrawDownload();
    GM_Speech.DrawSubtitles(GAM_screen_height * SUBTITLES);
    GM_MP_main.mode_script._Call_Render();
    if (player) player->view.flash.DrawScreenFlash();
  });
}

void DrawParticleEditor() {
  BES_REN_Clear();
  ED_SCN_RenderEditorView(true);
  BES_REN_Render();
  I3D_driver->ParticleSwitch(false);
  I3D_driver->DrawParticles(0);
}

void DrawAnimationEditor() {
  BES_REN_Clear();
  ED_SCN_RenderEditorView(true);
  // True before the queued scene is drawn and false after it: the two calls enclose
  // BES_REN_Render.
  ED_EditorViewTick(true);
  BES_REN_Render();
  ED_EditorViewTick(false);
  I3D_driver->ParticleSwitch(false);
  I3D_driver->DrawParticles(0);  // the dust of steps and impacts
}

}  // namespace

// Game and editor get the full path, the two other editors a short one without hands and HUD. In
// any other state nothing is drawn.
void GAM_Render_DoTick() {
  switch (GAM_state) {
    case GAM_STATE_EDITOR:
    case GAM_STATE_GAME:
      ArrangeScene();
      ScenePass();
      return HudPass();
    case GAM_STATE_PARTICLE_EDITOR:
      return DrawParticleEditor();
    case GAM_STATE_ANIM_EDITOR:
      return DrawAnimationEditor();
    default:
      return;
  }
}

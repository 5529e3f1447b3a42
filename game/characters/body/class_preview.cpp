/*
 * Builds a player outside the network game, dresses and poses him as a class, and draws him. One
 * preview exists at a time: Create replaces the former one, Render advances and draws it, Release
 * deletes it. The character can also disappear from elsewhere, so Forget clears the pointer and
 * Render tests it first.
 */
#include "game/characters/body/class_preview.h"

#include "engine/render/i3d_driver.h"
#include "game/characters/anim/database.h"
#include "game/characters/player.h"
#include "game/characters/record/creation.h"
#include "game/core/forget.h"
#include "game/core/system/time.h"
#include "game/players/classes.h"
#include "game/players/player.h"

namespace {

constexpr float POSE_HOLD = 99;
constexpr u32 POSE_LOOP = 0xFFEEFFCD;

struct {
  c_GNT_player* player = nullptr;  // in no list of the network game
  u32 flags = 0;
  u32 time = 0;  // of the last drawing, milliseconds
} preview;

c_GNT_player* MakePlayer(u32 mp_class, u32 side, const s_GM_pl_previewpose* pose, u32 weapon) {
  s_GNT_PlayerInfo info;
  info.name = "classrender";
  info.control = e_GM_pl_control::remote_ai;
  if (pose) std::copy_n(pose->appearance, std::size(info.appearance), info.appearance);
  c_GNT_player::ApplySideClass(&info, side, mp_class, weapon);
  info.preferred_weapon = weapon;
  c_GNT_player* const player = new c_GNT_player;
  player->Init(info);
  // Without a character there is nothing to show, so a half-made player is deleted here and the
  // caller gets null.
  if (player->InitGMplayer() && player->character) return player;
  player->Delete();
  return nullptr;
}

// The first tick sets up the standing body, the second runs with the overlay on top. A moving
// preview loops under POSE_LOOP; a still one holds its end for POSE_HOLD seconds.
void Pose(c_GM_pl_anims* anims, const s_GM_MP_Class& shown, bool moves) {
  const s_GM_pl_animinput standing;
  anims->DoTick(0.1f, &standing, 1);
  c_ske_stream* stream = shown.idle_stream.get();
  if (moves && shown.selected_animation < ANIM_NUMBERS) stream = anims->FindAnim(shown.selected_animation);
  anims->PlayUserAnim(stream, 0, 0, 1, POSE_HOLD, nullptr, moves ? POSE_LOOP : 0, 0, 0);
  anims->DoTick(0.1f, &standing, 1);
}

// Only lets go of the pointer: the player is already on his way out and must not be deleted again.
void Forget(e_GM_Gone, const void* gone) {
  if (preview.player == gone) preview.player = nullptr;
}

}  // namespace

void GAM_PL_ClassPreview_Create(u32 mp_class, u32 flags, const s_GM_pl_previewpose* pose, u32 weapon) {
  GAM_PL_ClassPreview_Release();
  const s_GM_MP_Class* const shown = GM_MP_classes.GetClass(mp_class);
  if (!shown) return;
  preview = {MakePlayer(mp_class, shown->side, pose, weapon), flags, W_GetTime()};
  if (!preview.player) return;
  // Has to be registered before Respawn, during which the player may be removed; the test after it
  // relies on the cleared pointer.
  GM_OnForget(Forget);
  s_GM_pl_spawn request;
  request.exact = request.no_body = true;
  preview.player->character->Respawn(&request);
  if (!preview.player) return;  // the script of his weapon has removed him
  Pose(&preview.player->character->anims, *shown, !(flags & PREVIEW_STATIC));
  I3D_driver->UpdateResources(false, false);
}

void GAM_PL_ClassPreview_Render() {
  if (!preview.player) return;
  c_GM_player* const character = preview.player->character;
  if (!(preview.flags & PREVIEW_STATIC)) {
    const u32 now = W_GetTime();
    // Milliseconds to seconds: 16 become 0.016. The unsigned difference stays right when the clock
    // wraps round.
    const float dt = float(now - preview.time) * 0.001f;
    preview.time = now;
    character->anims.DoTick(dt, nullptr, 1);
    character->face.DoTick(dt);
  }
  character->UpdateSkeleton();
  character->Render(true, true);
  I3D_driver->EndScene();
}

void GAM_PL_ClassPreview_Release() {
  if (preview.player) preview.player->Delete();
  // Comes after Delete, which needs the pointer, and clears flags and time as well.
  preview = {};
}

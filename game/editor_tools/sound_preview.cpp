/*
 * Plays one sound at a time for a dialog, whose timer keeps the player going through Tick. Each
 * start gets a new turn number, and playing holds the one that may sound, or 0. A sound of an
 * older turn is refused when the player's callback asks about it.
 */
#include "game/editor_tools/sound_preview.h"

#include <utility>

#include "engine/desktop/loop.h"
#include "engine/sound/players.h"

constexpr uptr TIMER = 1;

bool c_ED_SoundPreview::Open(s_WND* dialog, t_SNDS_Callback callback) {
  constexpr u32 TICK_MS = 100;
  window = dialog;
  const s_SNDS_PlayerInit init{4, 0x80000000, callback, 0};
  if (SetTimer(window, TIMER, TICK_MS)) player = SNDS_Player_Create(&init);
  return player != nullptr;
}

void c_ED_SoundPreview::Close() {
  KillTimer(window, TIMER);
  if (player) SNDS_Player_Destroy(std::exchange(player, nullptr));
}

void c_ED_SoundPreview::Tick() {
  if (!player) return;
  SNDS_DoTick();
  SNDS_Player_RenderFrame(player);
}

bool c_ED_SoundPreview::Play(u32 sound, u32 flags) {
  playing = ++turns;
  if (!player || !SNDS_PlaySound(player, sound, this, playing, nullptr, flags, nullptr, 0)) playing = 0;
  return IsPlaying();
}

bool c_ED_SoundPreview::MayGoOn(u32 query, void* preview, uintptr_t turn) {
  uintptr_t& playing = static_cast<c_ED_SoundPreview*>(preview)->playing;
  if (!(query & SNDS_ASK_STOP)) return turn == playing;
  // Only the current turn clears the field, so a late stop of an older sound can't end the new
  // one.
  if (turn == playing) playing = 0;
  return true;
}

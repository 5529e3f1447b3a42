#include "game/editor_tools/sound_preview.h"

#include <utility>

#include "engine/desktop/loop.h"
#include "engine/sound/players.h"

constexpr uptr TIMER = 1;

bool c_ED_SoundPreview::Open(s_WND* dialog) {
  constexpr u32 TICK_MS = 100;
  window = dialog;
  const s_SNDS_PlayerInit init{4, 0x80000000, ED_SND_PlayerCallback, 0};
  if (SetTimer(window, TIMER, TICK_MS)) player = SNDS_Player_Create(&init, 0);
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

bool c_ED_SoundPreview::Play(u32 sound) {
  constexpr u32 FLAGS = SNDS_PLACED | SNDS_AT_LISTENER | 0x40;  // with that priority
  playing = ++turns;
  if (!player || !SNDS_PlaySound(player, sound, this, playing, nullptr, FLAGS, nullptr, 0)) playing = 0;
  return IsPlaying();
}

int c_ED_SoundPreview::ED_SND_PlayerCallback(u32 query, void* source, uintptr_t turn, s_SNDS_CBOut* out) {
  auto* const preview = static_cast<c_ED_SoundPreview*>(source);
  if (query & SNDS_ASK_STOP) {
    if (turn == preview->playing) preview->playing = 0;
    return 1;
  }
  if (turn != preview->playing) return 0;
  if (out) *out = {};  // at the listener, at full volume
  return 1;
}

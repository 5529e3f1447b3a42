#include "game/characters/speech/cries.h"

#include "game/characters/player.h"
#include "game/characters/speech/generated_speech.h"

void GAM_CryOut(c_GM_player* victim, float damage) {
  enum : u32 { HIT = 1, HIT_HARD = 2, NEARLY_DEAD = 4, DOWN = 6 };  // groups of the voices' calls
  const float health = victim->health.Now(), full = victim->health.Full();
  const u32 cry = health < 0 ? DOWN : health < full * 0.1f ? NEARLY_DEAD : damage < full * 0.3f ? HIT : HIT_HARD;
  GM_GenSpeech.Play(cry, victim);
}

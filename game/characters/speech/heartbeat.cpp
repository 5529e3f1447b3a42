#include "game/characters/speech/heartbeat.h"

#include <algorithm>
#include <cmath>

#include "engine/files/block_fields.h"
#include "engine/sound/controls.h"
#include "engine/sound/players.h"
#include "game/characters/player.h"
#include "game/players/who_plays.h"

GM_OfLevel<s_GM_heartbeat, GM_SavedIn<SAV_HEARTBEAT>> GM_Heartbeat;

static constexpr u32 BEAT_1 = 3001, BEAT_2 = 3000;
static constexpr float MOST_PAIN = 50, UNHEARD_PAIN = 5, FASTEST_PAIN = 40;

static void PlayBeat(u32 sound, float volume) {
  SNDS_PlaySound(COM_SndExt_GetPlayer(SND_BODY), sound, COM_SndCtrl_Create(&volume, SND_CTRL_VOLUME, 0),
                 SND_CTRL_VOLUME, nullptr, SNDS_OWN_VOLUME | SNDS_PRIO_OWN_HEAD, nullptr, 0);
}

void s_GM_heartbeat::AddPain(float amount) { pain = std::min(pain + amount, MOST_PAIN); }

void s_GM_heartbeat::DoTick(float dt) {
  const c_GM_player* const player = GNT_players->local_character;
  const bool lives = player && player->GetPhase() != e_GM_pl_phase::dead;
  pain *= std::pow(lives ? 0.95f : 0.6f, dt);
  if (pain <= UNHEARD_PAIN) return;
  const float felt = std::min(pain, FASTEST_PAIN), before = phase;
  phase += dt * (2 * felt + 70) / 60;
  const float volume = 0.2f + felt / FASTEST_PAIN * 0.7f;
  if (before < 0.4f && phase >= 0.4f) PlayBeat(BEAT_1, volume);
  if (phase <= 1) return;
  phase -= 1;
  PlayBeat(BEAT_2, volume);
}

void s_GM_heartbeat::Save(const s_SAV_Writer& out) const { out(NAMED(pain, phase)); }

void s_GM_heartbeat::Load(const s_SAV_Reader& in) {
  in(NAMED(pain, phase));
  pain = std::clamp(pain, 0.0f, MOST_PAIN);
  phase = std::clamp(phase, 0.0f, 1.0f);
}

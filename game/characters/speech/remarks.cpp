// What characters and their comrades say by themselves: after a kill, and when the player stands about.
#include <algorithm>
#include <span>
#include <utility>
#include "base/random.h"
#include "engine/scene/node.h"
#include "game/ai/agent.h"
#include "game/ai/groups.h"
#include "game/ai/hideout.h"
#include "game/ai/level/dangers.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"
#include "game/characters/speech/generated_speech.h"
#include "game/characters/speech/speech.h"
#include "game/core/script/sc_records.h"
#include "game/level/level.h"
#include "game/level/physics/tesmor.h"
#include "game/players/player.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

namespace {

enum e_Speech : u32 {
  SPEECH_OWN_BLAST = 31,
  SPEECH_PLAYERS_KILL = 50,
  SPEECH_PLAYERS_BLAST = 51,
  SPEECH_IDLE = 53,
  SPEECH_IDLE_IN_DANGER = 54,
  SPEECH_OWN_KILL = 59,
};
enum e_WeaponSpeech : u32 { KILLS_LOUDLY = 2, GROUP_OF_KILLED = 3 };  // in c_tweap::gen_speech
constexpr float IDLE_TIME = 20;

c_GM_player* FindComrade(c_GM_player* player, const s_sphere& sphere) {
  const c_GM_AiGroup* const group = player->GetAIGroup();
  return group ? group->FindNearestMember(sphere, &player, 1, nullptr, 0) : nullptr;
}

// Some victims are worth a word of their own: those at a machine gun, say.
u32 GetGroupOfKilled(const c_GM_player& victim) {
  const c_weap* const weapon = victim.link.type == PL_LINK_GUN ? victim.link.gun->weapon : victim.GetCurWeapon();
  const i32 group = weapon ? weapon->type->gen_speech[GROUP_OF_KILLED] : 0;
  return group ? u32(group) : SPEECH_OWN_KILL;
}

bool IsActive(const s_GM_pl_input& input) {
  return input.IsMoving() || input.jump_pressed || input.crouch_held || input.crouch_toggle || input.prone_held ||
         input.prone_toggle || input.lean_left || input.lean_right || input.fire_pressed;
}

}  // namespace

void c_GM_player::KillRemark(c_GM_player* victim, u32 weapon) {
  const c_tweap* const type = GM_weapons.GetTweap(weapon);
  const bool loud = type && type->gen_speech[KILLS_LOUDLY];
  if (IsLocalHuman()) {
    s_sphere near{{}, 8};
    GetBodyPos(&near.center);
    if (c_GM_player* const comrade = speech.remark_time <= 0 ? FindComrade(this, near) : nullptr)
      GM_GenSpeech.PlayLater(loud ? SPEECH_PLAYERS_BLAST : SPEECH_PLAYERS_KILL, comrade,
                             (loud ? 1.4f : 0.9f) + GAM_FRandSym(0.1f));
  } else if (speech.remark_time <= 0) {
    speech.remark_time = 5 + GAM_FRandSym(0.3f);
    speech.remark_group = loud ? u32{SPEECH_OWN_BLAST} : GetGroupOfKilled(*victim);
  } else {
    speech.remark_time = 0;
    speech.follow_time = 0.001f + 0.3f * GAM_FRand();
  }
}

void c_GM_player::DoTick_IdleRemark(float dt, const s_GM_pl_input& input) {
  speech.idle_time = IsActive(input) || link.type != PL_LINK_NONE ? 0 : speech.idle_time + dt;
  if (!(speech.idle_time > IDLE_TIME)) return;
  speech.idle_time = 0;
  if (c_GM_player* const comrade = FindComrade(this, {pos, 10}))
    GM_GenSpeech.Play(comrade->ai && !comrade->ai->situation.CountEnemies() ? SPEECH_IDLE : SPEECH_IDLE_IN_DANGER,
                      comrade, this);
}

void s_GM_pl_genspeech::Tick(c_GM_player* player, float dt) {
  busy_time -= dt;
  if (remark_time > 0) {
    const float before = remark_time;
    remark_time -= dt;
    if (before > 4.2f && remark_time <= 4.2f) GM_GenSpeech.Play(remark_group, player);
  }
  if (!(follow_time > 0)) return;
  follow_time += dt;
  if (follow_time > 1 && busy_time <= 0 && GM_Speech.GetTalkTime(player) <= 0) {
    GM_GenSpeech.Play(remark_group == 31 ? 32 : 33, player);
    follow_time = 0;
  } else if (follow_time > 4) {
    follow_time = 0;
  }
}

void s_GM_pl_genspeech::TickDelayedSpeech(c_GM_player* player, float dt) {
  if (!(delay > 0)) return;
  delay -= dt;
  if (delay <= 0) GM_GenSpeech.Play(delayed_group, player);
}

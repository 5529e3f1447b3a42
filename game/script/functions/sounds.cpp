#include "game/script/functions/sounds.h"

#include <cstring>

#include "engine/core/messages.h"
#include "engine/scene/node.h"
#include "engine/script/script.h"
#include "engine/sound/controls.h"
#include "engine/sound/emitters.h"
#include "engine/sound/music.h"
#include "engine/sound/players.h"
#include "engine/sound/sectors.h"
#include "game/characters/player.h"
#include "game/players/objects.h"
#include "game/script/functions/path.h"
#include "game/script/functions/rows.h"

// Priorities: what has the higher one keeps its channel when they are short.
constexpr u32 IMPORTANT = 0x1000, FLAT = 0xF00, AMBIENT = 0x8000;  // the last also names them as their owner

void SC_PreloadSound(u32 sound, int) { SNDS_PreloadSound(sound); }
void SC_FadeSoundPlayer(u32 player, float volume, float seconds) {
  COM_SndExt_PlayerFade_Set(player, 0, volume, seconds);
}
int SC_SND_SetEnvironment(u32 room, u32 other, float share) {
  COM_SndExt_SetRoom({room, other, share});
  return 1;
}
void SC_SND_SetHearableRatio(float ratio) { SNDS_SetHearableRatio(ratio); }

void SC_SND_Ambient_Play(u32 sound) {
  SNDS_PlaySound(COM_SndExt_GetPlayer(SND_AMBIENT), sound, COM_SndCtrl_Create(nullptr, SND_CTRL_GLOBAL, 0),
                 SND_CTRL_GLOBAL, &AMBIENT, AMBIENT, nullptr, 0);
}
void SC_SND_Ambient_Stop() { COM_SndExt_EndOwner(&AMBIENT); }

float SC_SND_GetSoundLen(u32 sound) { return static_cast<float>(SNDS_GetSoundLength(sound)) * 0.001f; }

// The script keeps a table of eight records with ten words; the third is the sound.
u32 SC_SND_GetMissileDropSound(u32 index, u32 table) {
  constexpr u32 RECORDS = 8, WORDS = 10;
  const void* const records = index < RECORDS ? SCR_Ptr(0, table, RECORDS * WORDS * 4) : nullptr;
  u32 sound = 0;
  if (records) memcpy(&sound, static_cast<const u8*>(records) + (index * WORDS + 2) * 4, sizeof sound);
  return sound;
}

// ---- at a place ----

static c_SNDS_Player* SpecialPlayer(u32 number) {
  return number == 0 ? COM_SndExt_GetPlayer(SND_SPEC1) : number == 1 ? COM_SndExt_GetPlayer(SND_SPEC2) : nullptr;
}

static void PlayAt(c_SNDS_Player* player, u32 sound, const c_Vector3* pos, const float* volume) {
  if (!pos) {
    SNDS_PlaySound(player, sound, nullptr, SND_CTRL_CAMERA, nullptr, SNDS_PLACED | SNDS_AT_LISTENER | IMPORTANT,
                   nullptr, 0);
    return;
  }
  const u32 kind = volume ? SND_CTRL_POS_VOLUME : SND_CTRL_POS;
  c_SNDEXT_SectorPtr* const sector = SNDEXT_CreateSectorPtrStatic(pos);
  SNDS_PlaySound(player, sound, COM_SndCtrl_Create(pos, kind, reinterpret_cast<uptr>(volume)), kind, nullptr,
                 SNDS_PLACED | (volume ? u32{SNDS_OWN_VOLUME} : 0) | IMPORTANT, sector, 0);
  sector->Release();
}

void SC_SND_PlaySound3D(u32 sound, const c_Vector3* pos) { PlayAt(nullptr, sound, pos, nullptr); }
void SC_SND_PlaySound3DVolume(u32 sound, const c_Vector3* pos, float volume) {
  if (pos) PlayAt(nullptr, sound, pos, &volume);
}
void SC_SND_PlaySound3DSpec(u32 sound, const c_Vector3* pos, u32 player) {
  PlayAt(SpecialPlayer(player), sound, pos, nullptr);
}

void SC_SND_PlaySound2D(u32 sound) {
  SNDS_PlaySound(nullptr, sound, nullptr, SND_CTRL_GLOBAL, nullptr, FLAT, nullptr, 0);
}
void SC_SND_PlaySound2DSpec(u32 sound, u32 player) {
  SNDS_PlaySound(SpecialPlayer(player), sound, nullptr, SND_CTRL_GLOBAL, nullptr, FLAT, nullptr, 0);
}

// ---- that moves ----

void SC_SND_PlaySound3Dpl(u32 sound, c_GNT_player* player, u32 place) {
  c_GM_player* const character = GM_CharacterOf(player);
  if (!character) return;
  SNDS_PlaySound(nullptr, sound, COM_SndCtrl_Create(character, SND_CTRL_CHARACTER_REF, place), SND_CTRL_CHARACTER_REF,
                 nullptr, SNDS_PLACED | IMPORTANT, character->walkers.heard, 0);
}

void SC_SND_PlaySound3Dlink(u32 sound, s_NOD* nod) {
  if (!nod || !nod->pos) return;
  SNDS_PlaySound(nullptr, sound, COM_SndCtrl_Create(nod->pos, SND_CTRL_PLACEMENT, 0), SND_CTRL_PLACEMENT, nullptr,
                 SNDS_PLACED | IMPORTANT, nullptr, 0);
}

void SC_SND_PlaySound3Demitor(u32 sound, u32 id) {
  c_ScrEmitor* const emitter = COM_ScrEmitor_Get(id);
  if (!emitter) return;
  if (emitter->sound) {
    return COM_message("SC_SND_PlaySound3Demitor(%d,%d) error\nSome sound is already playing from this emitor", sound,
                       id);
  }
  s_SNDS_SoundInfo info{};
  if (SNDS_GetSoundInfo(sound, &info) && info.loop) emitter->sound = sound;
  const u32 doppler = emitter->flags & SCR_EMITTER_DOPPLER ? u32{SNDS_OWN_FREQ} : 0;
  SNDS_PlaySound(nullptr, sound, COM_SndCtrl_Create(uptr{id}, SND_CTRL_EMITTER, 0), SND_CTRL_EMITTER, emitter,
                 SNDS_PLACED | doppler | IMPORTANT, emitter->sector, 0);
}

// ---- music ----

u32 SC_Music_Play(const char* name, s_NOD* nod) {
  return COM_MusicMng_Play(name ? SC_Path(name).c_str() : nullptr, nod);
}
void SC_Music_Stop(u32 id, float seconds) { COM_MusicMng_Stop(id, seconds); }
void SC_Music_ChangeVolume(u32 id, float volume, float seconds) { COM_MusicMng_ChangeVolume(id, volume, seconds); }
float SC_Music_GetUserParam(u32 id, u32 index) { return COM_MusicMng_GetUserParam(id, index); }

t_SC_Rows SC_SoundRows() {
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_PreloadSound(unsignedlong,int)void", SC_PreloadSound),
      SCR_ROW("SC_FadeSoundPlayer(unsignedlong,float,float)void", SC_FadeSoundPlayer),
      SCR_ROW("SC_SND_SetEnvironment(unsignedlong,unsignedlong,float)int", SC_SND_SetEnvironment),
      SCR_ROW("SC_SND_Ambient_Play(unsignedlong)void", SC_SND_Ambient_Play),
      SCR_ROW("SC_SND_Ambient_Stop(void)void", SC_SND_Ambient_Stop),
      SCR_ROW("SC_SND_GetSoundLen(unsignedlong)float", SC_SND_GetSoundLen),
      SCR_ROW("SC_SND_GetMissileDropSound(unsignedlong,unsignedlong)unsignedlong", SC_SND_GetMissileDropSound),
      SCR_ROW("SC_SND_PlaySound3D(unsignedlong,*c_Vector3)void", SC_SND_PlaySound3D),
      SCR_ROW("SC_SND_PlaySound3DVolume(unsignedlong,*c_Vector3,float)void", SC_SND_PlaySound3DVolume),
      SCR_ROW("SC_SND_PlaySound2D(unsignedlong)void", SC_SND_PlaySound2D),
      SCR_ROW("SC_SND_PlaySound3Dpl(unsignedlong,unsignedlong,unsignedlong)void", SC_SND_PlaySound3Dpl),
      SCR_ROW("SC_SND_PlaySound3DSpec(unsignedlong,*c_Vector3,unsignedlong)void", SC_SND_PlaySound3DSpec),
      SCR_ROW("SC_SND_PlaySound2DSpec(unsignedlong,unsignedlong)void", SC_SND_PlaySound2DSpec),
      SCR_ROW("SC_SND_PlaySound3Dlink(unsignedlong,unsignedlong)void", SC_SND_PlaySound3Dlink),
      SCR_ROW("SC_SND_PlaySound3Demitor(unsignedlong,unsignedlong)void", SC_SND_PlaySound3Demitor),
      SCR_ROW("SC_SND_SetHearableRatio(float)void", SC_SND_SetHearableRatio),
      SCR_ROW("SC_Music_Play(*char,unsignedlong)unsignedlong", SC_Music_Play),
      SCR_ROW("SC_Music_Stop(unsignedlong,float)void", SC_Music_Stop),
      SCR_ROW("SC_Music_ChangeVolume(unsignedlong,float,float)void", SC_Music_ChangeVolume),
      SCR_ROW("SC_Music_GetUserParam(unsignedlong,unsignedlong)float", SC_Music_GetUserParam),
  };
  return rows;
}

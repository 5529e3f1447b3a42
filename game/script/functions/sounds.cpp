/*
 * Plays sounds and music for scripts, and keeps looped sounds in a list so that they can be ended
 * with their script or begun again after a load. The calls that play a sound, except the one for
 * emitters, fill an s_Played and pass it to Play, which copies it into `loops` if the sound loops;
 * Start then picks the engine call that fits its e_At. The address of a kept record is the owner
 * under which its sound is ended, while all ambience shares one owner. Emitters and music are left
 * to managers of their own.
 */
#include "game/script/functions/sounds.h"

#include <cstring>
#include <list>

#include "engine/core/messages.h"
#include "engine/scene/node.h"
#include "engine/script/handles.h"
#include "engine/script/script.h"
#include "engine/sound/controls.h"
#include "engine/sound/emitters.h"
#include "engine/sound/music.h"
#include "engine/sound/players.h"
#include "engine/sound/sectors.h"
#include "game/characters/player.h"
#include "game/core/spans.h"
#include "game/players/objects.h"
#include "game/script/functions/making.h"
#include "game/script/functions/path.h"
#include "game/script/functions/rows.h"

// Priorities: what has the higher one keeps its channel when they are short.
constexpr u32 IMPORTANT = 0x1000, FLAT = 0xF00, AMBIENT = 0x8000;  // the last also names them as their owner

// ---- what plays on until the level ends ----

enum e_At : u32 {  // saved games have these numbers
  EVERYWHERE = 0,
  AT_CAMERA = 1,
  AT_PLACE = 2,
  AT_PLACE_WITH_VOLUME = 3,
  AT_NODE = 4,
  AT_CHARACTER = 5
};
// The calls below fill this with designated initializers, which C++ accepts only in the order of
// declaration, so moving a field here breaks them.
struct s_Played {
  u32 sound = 0;
  u32 player = SND_WORLD;
  e_At at = EVERYWHERE;
  u32 priority = IMPORTANT;
  c_Vector3 pos{};
  float volume = 1;
  // A number instead of a pointer, because the record is saved and outlasts the call; Start looks
  // the object up anew.
  u32 bound = 0;      // a script's number of the node or the player
  u32 also_dead = 0;  // who carries it
  s_SCR_Maker maker{};
};
struct s_Loops {               // no script begins them again after a load
  // A list, because its entries keep their addresses when others come or go. A growing vector
  // would move them, and COM_SndExt_EndOwner would no longer get the address that SNDS_PlaySound
  // was given.
  std::list<s_Played> sounds;  // each the owner of its sound
};
static GM_OfLevel<s_Loops, GM_Saved<"looped sounds of scripts">> loops;

static void PlayPlaced(const s_Played& p, u32 kind, s_SndCtrl* control, u32 flags, c_SNDEXT_SectorPtr* sector) {
  SNDS_PlaySound(COM_SndExt_GetPlayer(p.player), p.sound, control, kind, &p, SNDS_PLACED | flags | p.priority, sector,
                 0);
}

static void PlayAtPlace(const s_Played& p) {
  const bool with_volume = p.at == AT_PLACE_WITH_VOLUME;
  const u32 kind = with_volume ? SND_CTRL_POS_VOLUME : SND_CTRL_POS;
  c_SNDEXT_SectorPtr* const sector = SNDEXT_CreateSectorPtrStatic(&p.pos);
  PlayPlaced(p, kind, COM_SndCtrl_Create(&p.pos, kind, with_volume ? reinterpret_cast<uptr>(&p.volume) : 0),
             with_volume ? u32{SNDS_OWN_VOLUME} : 0, sector);
  sector->Release();
}

static void Start(const s_Played& p) {
  if (p.at == EVERYWHERE) {
    // All ambience goes under the address of AMBIENT, so that one call can end it together.
    SNDS_PlaySound(COM_SndExt_GetPlayer(p.player), p.sound, nullptr, SND_CTRL_GLOBAL,
                   p.priority == AMBIENT ? static_cast<const void*>(&AMBIENT) : &p, p.priority, nullptr, 0);
  } else if (p.at == AT_CAMERA) {
    PlayPlaced(p, SND_CTRL_CAMERA, nullptr, SNDS_AT_LISTENER, nullptr);
  } else if (p.at == AT_NODE) {
    const s_NOD* const nod = SCR_P<s_NOD>(p.bound);
    if (nod && nod->pos)
      PlayPlaced(p, SND_CTRL_PLACEMENT, COM_SndCtrl_Create(nod->pos, SND_CTRL_PLACEMENT, 0), 0, nullptr);
  } else if (p.at == AT_CHARACTER) {
    c_GM_player* const who = GM_CharacterOf(SCR_P<c_GNT_player>(p.bound));
    if (who)
      PlayPlaced(p, SND_CTRL_CHARACTER_REF, COM_SndCtrl_Create(who, SND_CTRL_CHARACTER_REF, p.also_dead), 0,
                 who->walkers.heard);
  } else {
    PlayAtPlace(p);
  }
}

static void Play(const s_Played& p) {
  constexpr size_t MOST = 1024;  // as one player of sounds can have
  s_SNDS_SoundInfo info{};
  // `info` counts only when SNDS_GetSoundInfo succeeds. With 1023 loops kept, another is recorded
  // as the 1024th; with 1024 kept, a loop is started without a record.
  const bool loops_on = loops.sounds.size() < MOST && SNDS_GetSoundInfo(p.sound, &info) && info.loop;
  // emplace_back answers the copy in the list, so Start sees the address that lasts and not that
  // of the caller's temporary.
  Start(loops_on ? loops.sounds.emplace_back(p) : p);
}

void SC_EndLoopsOfEndedScripts() {
  COM_ScrEmitor_ForgetEndedScripts();
  COM_MusicMng_ForgetEndedScripts();
  bool has_less_ambience = false;  // all of it has one owner: what stays begins anew
  std::erase_if(loops.sounds, [&](const s_Played& p) {
    const bool ends = p.maker.HasEnded(), is_ambient = p.priority == AMBIENT;
    // Has to come before the entry is erased, as its address is the key.
    if (ends) COM_SndExt_EndOwner(is_ambient ? static_cast<const void*>(&AMBIENT) : &p);
    has_less_ambience |= ends && is_ambient;
    return ends;
  });
  // Say a script that has ended and one that goes on each had an ambient loop: EndOwner silenced
  // both, the first record is gone, and the second is begun again here. Play would add a second
  // record, so Start is called directly.
  for (const s_Played& p : loops.sounds)
    if (has_less_ambience && p.priority == AMBIENT) Start(p);
}

template <class IO>
static void Layout(const IO& io, s_Loops& playing) {
  io.Each(NAMED(playing.sounds), [&](s_Played& p) {
    io(NAMED(p.sound, p.player, p.at, p.priority, p.pos, p.volume, p.bound, p.also_dead));
    // Only after the fields are read, since Start chooses by `at` and looks up `bound`.
    if (IO::reading) Start(p);
  });
}

void SC_PreloadSound(u32 sound, int) { SNDS_PreloadSound(sound); }
void SC_FadeSoundPlayer(u32 player, float volume, float seconds) {
  COM_SndExt_PlayerFade_Set(player, 0, volume, seconds);
}
int SC_SND_SetEnvironment(u32 room, u32 other, float share) {
  COM_SndExt_SetRoom({room, other, share});
  return 1;
}
void SC_SND_SetHearableRatio(float ratio) { SNDS_SetHearableRatio(ratio); }

void SC_SND_Ambient_Play(u32 sound) { Play({.sound = sound, .player = SND_AMBIENT, .priority = AMBIENT}); }
void SC_SND_Ambient_Stop() {
  // The records have to go too: otherwise a load or SC_EndLoopsOfEndedScripts could begin them
  // again. EndOwner also silences ambient sounds that don't loop and so have no record.
  std::erase_if(loops.sounds, [](const s_Played& p) { return p.priority == AMBIENT; });
  COM_SndExt_EndOwner(&AMBIENT);
}

// The engine's length is in milliseconds: 2500 becomes 2.5.
float SC_SND_GetSoundLen(u32 sound) { return static_cast<float>(SNDS_GetSoundLength(sound)) * 0.001f; }

// The script keeps a table of eight records with ten words; the third is the sound.
u32 SC_SND_GetMissileDropSound(u32 index, u32 table) {
  constexpr u32 RECORDS = 8, WORDS = 10;
  // Asks for the whole table, 8 * 10 * 4 = 320 bytes, whichever record is wanted. An index from 8
  // on, or null from SCR_Ptr, leaves the answer at 0.
  const void* const records = index < RECORDS ? SCR_Ptr(0, table, RECORDS * WORDS * 4) : nullptr;
  u32 sound = 0;
  // For index 3 the sound is word 3 * 10 + 2 = 32, at byte 128.
  if (records) memcpy(&sound, static_cast<const u8*>(records) + (index * WORDS + 2) * 4, sizeof sound);
  return sound;
}

// ---- at a place; `player` is one of two of their own ----

static u32 SpecialPlayer(u32 number) { return number == 0 ? SND_SPEC1 : number == 1 ? SND_SPEC2 : u32{SND_WORLD}; }

static void PlayAt(u32 player, u32 sound, const c_Vector3* pos) {
  if (pos)
    Play({.sound = sound, .player = player, .at = AT_PLACE, .pos = *pos});
  else
    Play({.sound = sound, .player = player, .at = AT_CAMERA});
}

void SC_SND_PlaySound3D(u32 sound, const c_Vector3* pos) { PlayAt(SND_WORLD, sound, pos); }
void SC_SND_PlaySound3DVolume(u32 sound, const c_Vector3* pos, float volume) {
  // Without a place nothing is played, while SC_SND_PlaySound3D then plays at the listener.
  if (pos) Play({.sound = sound, .at = AT_PLACE_WITH_VOLUME, .pos = *pos, .volume = volume});
}
void SC_SND_PlaySound3DSpec(u32 sound, const c_Vector3* pos, u32 player) { PlayAt(SpecialPlayer(player), sound, pos); }

void SC_SND_PlaySound2D(u32 sound) { Play({.sound = sound, .priority = FLAT}); }
void SC_SND_PlaySound2DSpec(u32 sound, u32 player) {
  Play({.sound = sound, .player = SpecialPlayer(player), .priority = FLAT});
}

// ---- that moves ----

void SC_SND_PlaySound3Dpl(u32 sound, c_GNT_player* player, u32 also_dead) {
  if (player) Play({.sound = sound, .at = AT_CHARACTER, .bound = SCR_H(player), .also_dead = also_dead});
}
void SC_SND_PlaySound3Dlink(u32 sound, s_NOD* nod) {
  if (nod) Play({.sound = sound, .at = AT_NODE, .bound = SCR_H(nod)});
}

void SC_SND_PlaySound3Demitor(u32 sound, u32 id) {
  c_ScrEmitor* const emitter = COM_ScrEmitor_Get(id);
  if (!emitter) return;
  if (emitter->sound) {
    return COM_message("SC_SND_PlaySound3Demitor(%d,%d) error\nSome sound is already playing from this emitor", sound,
                       id);
  }
  s_SNDS_SoundInfo info{};
  // Only a loop marks the emitter as busy. Other sounds may overlap on it, but while a loop is
  // noted here, further ones are refused with the message above.
  if (SNDS_GetSoundInfo(sound, &info) && info.loop) emitter->sound = sound;
  const u32 doppler = emitter->flags & SCR_EMITTER_DOPPLER ? u32{SNDS_OWN_FREQ} : 0;
  // The emitter itself is the owner, and the control gets its number. As Play is not used, `loops`
  // knows nothing of this sound.
  SNDS_PlaySound(nullptr, sound, COM_SndCtrl_Create(uptr{id}, SND_CTRL_EMITTER, 0), SND_CTRL_EMITTER, emitter,
                 SNDS_PLACED | doppler | IMPORTANT, emitter->sector, 0);
}

// ---- music ----

u32 SC_Music_Play(const char* name, s_NOD* nod) {
  // The path is a temporary that lives until this call returns; a null name is passed on as null.
  return COM_MusicMng_Play(name ? SC_Path(name).c_str() : nullptr, nod);
}
void SC_Music_Stop(u32 id, float seconds) { COM_MusicMng_Stop(id, seconds); }
void SC_Music_ChangeVolume(u32 id, float volume, float seconds) { COM_MusicMng_ChangeVolume(id, volume, seconds); }
float SC_Music_GetUserParam(u32 id, u32 index) { return COM_MusicMng_GetUserParam(id, index); }

t_SC_Rows SC_SoundRows() {
  // Static, because the returned span only points to the rows. Objects that C++ takes as pointers
  // stand as unsignedlong in the texts, since scripts hold them as numbers.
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

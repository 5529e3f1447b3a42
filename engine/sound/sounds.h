// The state of every sound: what, where, how loud, how long. It needs no device: speech, subtitles, scripts,
// engines and doors live by the lengths and ends kept here.
#pragma once

#include <string>
#include <vector>

#include "base/math.h"
#include "base/types.h"

class c_SNDEXT_SectorPtr;
struct c_SNDS_Player;  // null in any call = game player 0

enum e_SNDS_Query : u32 {  // first argument of the callback
  SNDS_ASK_POS = 0x01,
  SNDS_ASK_VOLUME = 0x08,
  SNDS_ASK_FREQ = 0x20,
  SNDS_ASK_START = 0x80,       // once, when the sound really starts; 0 = do not start
  SNDS_ASK_STOP = 0x80000000,  // once, at the end, whatever the reason
};

enum e_SNDS_PlayFlags : u32 {
  SNDS_PLACED = 0x80000000,       // asks for its position each frame
  SNDS_AT_LISTENER = 0x40000000,  // no distance damping, no sectors
  SNDS_SPEECH = 0x20000000,       // speech volume instead of the effects volume
  SNDS_OWN_FREQ = 0x04000000,     // asks for its frequency
  SNDS_OWN_VOLUME = 0x02000000,   // asks for its volume
  SNDS_PRIORITY = 0xFFFF,         // a larger value wins a channel
};

// what SNDS_PRIORITY holds; callers may have others
constexpr u32 SNDS_PRIO_AMBIENCE = 0x300;
constexpr u32 SNDS_PRIO_BODY = 0x500;
constexpr u32 SNDS_PRIO_FLYBY = 0xC00;  // this one, shots and blasts make it a fight
constexpr u32 SNDS_PRIO_SHOT = 0xD00;
constexpr u32 SNDS_PRIO_MOVING_PART = 0x1000;  // doors, and what scripts move
constexpr u32 SNDS_PRIO_OWN_HEAD = 0x2000;
constexpr u32 SNDS_PRIO_BLAST = 0x6000;
constexpr u32 SNDS_PRIO_EAR = 0x7000;
constexpr u32 SNDS_PRIO_LEVEL_LOOP = 0x7300;
constexpr u32 SNDS_PRIO_ENGINE = 0x7700;

struct s_SNDS_CBOut {   // what the callback fills
  float pos[3] = {};    // in the world
  float freq = 1.0f;    // factor
  float volume = 1.0f;  // 0..1
};
typedef bool (*t_SNDS_Callback)(u32 query, void* source, uintptr_t kind, s_SNDS_CBOut* out);

struct s_SNDS_SoundInfo {
  u32 length_ms;
  u32 loop;
};
enum e_SNDS_SoundFlags : u32 {
  SNDS_LOOPED = 0x01,
  SNDS_FIGHT_MUCH_QUIETER = 0x08,
  SNDS_FIGHT_QUIETER = 0x10,
  SNDS_PEACE_ONLY = 0x20,
  SNDS_FIGHT_ONLY = 0x80,
};
struct s_SNDS_ImportSingle {
  u32 id, flags;
  float setting1;    // hearing distance in metres, 1..100
  float frequency;   // sample rate
  float setting2;    // volume in percent, 0..150
  const char* file;  // without folder
  u32 two, two2, ten;
  float one;
};
struct s_SNDS_ImportMulti {
  u32 id, count;
  const u32* members;
  u32 one;
};
struct s_SNDS_DataDirs {
  char dir[4][256];  // sounds, music, voice-overs, generated speech; each ends in a backslash
};
struct s_SNDS_Caps {
  u32 capability;
  u32 channels;
};
struct s_SNDS_InitData {
  u32 capability, bytes, value, channels;
};
struct s_SNDS_OptionsParams {
  u32 music, sfx, speech;  // volumes in percent
  u32 quality, speakers;
};
struct s_SNDS_WorldParams {
  float v[8];
};
struct s_SNDS_Environment {
  u32 a, b;
  float blend;
};
struct s_SNDS_BufferInfo {
  u32 used;  // 0: the list ends here
  u32 playing, sound;
  char text[112];
};

// Non-zero = accepted. `source` is taken over in every case: one stop query follows, also after a refusal.
bool SNDS_PlaySound(c_SNDS_Player*, u32 sound, void* source, uintptr_t kind, const void* owner, u32 flags,
                    c_SNDEXT_SectorPtr* sector, u32 repeat);
bool SNDS_PlayGenSpeech(c_SNDS_Player*, const char* name, void* source, uintptr_t kind, const void* owner, u32 flags,
                        c_SNDEXT_SectorPtr* sector);
bool SNDS_PlayVoiceOver(c_SNDS_Player*, u32 text_id, void* source, uintptr_t kind, uintptr_t owner, u32 flags,
                        c_SNDEXT_SectorPtr* sector);

bool SNDS_GetSoundInfo(u32 sound, s_SNDS_SoundInfo*);             // false = unknown id
u32 SNDS_GetSoundLength(u32 sound);                               // ms, 0 = unknown; multisound: its longest member
bool SNDS_GetVoiceOverInfo(u32 text_id, s_SNDS_SoundInfo*);       // false = no voice-over for this text
bool SNDS_GetGenSpeechInfo(const char* name, s_SNDS_SoundInfo*);  // false = no such line
bool SNDS_PreloadSound(u32 sound);                                // unknown ids are fine
void SNDS_StopAllSounds();                                        // every player, with stop queries
void SNDS_DoTick();                                               // once per frame

bool SNDS_ImportSoundDatabase(const s_SNDS_ImportSingle*, u32 n, const s_SNDS_ImportMulti*, u32 m, const char* folder,
                              u32 slot);  // non-zero = ok; copies everything; a used slot is replaced
bool SNDS_UnloadSoundDatabase(u32 slot);  // empty slot is fine
bool SNDS_ReloadSoundDatabase();          // reads the global database again, keeps the slots
bool SNDS_GetDataDirs(s_SNDS_DataDirs*);  // true = filled
bool SNDS_TestSoundCapabilities(s_SNDS_Caps*);
bool SNDS_GetInitData(s_SNDS_InitData*);    // false = the sound system does not run
bool SNDS_Restart(const s_SNDS_InitData*);  // ends all sounds, keeps databases and players
bool SNDS_GetOptionsParams(s_SNDS_OptionsParams*);
bool SNDS_SetOptionsParams(const s_SNDS_OptionsParams*);
void SNDS_GetWorldParams(s_SNDS_WorldParams*);
void SNDS_SetWorldParams(const s_SNDS_WorldParams*);
void SNDS_GetEnvironment(s_SNDS_Environment*);
bool SNDS_SetEnvironment(u32 a, u32 b, float blend);
float SNDS_GetHearableRatio();  // scales hearing distances
void SNDS_SetHearableRatio(float);
bool SNDS_Debug_GetBufferInfo(u32* count, const s_SNDS_BufferInfo** list);  // false = none

// The rest is for the host program, other parts of the engine and tests.
bool PLT_SND_Init(const s_SNDS_InitData*);
void PLT_SND_Release();
enum e_PLT_SoundType : u32 { PLT_SOUND, PLT_GEN_SPEECH, PLT_VOICE_OVER, PLT_MUSIC };
enum e_PLT_SoundState : u32 { PLT_SOUND_WAITING, PLT_SOUND_PLAYING, PLT_SOUND_ENDED };
struct s_PLT_Sound {
  u32 sound = 0;
  std::string name;
  u32 type = PLT_SOUND;
  i32 player = 0;  // -1 = not a game player
  uintptr_t kind = 0;
  const void* owner = nullptr;
  u32 flags = 0;
  c_Vector3 pos;
  float gain = 0.0f, freq = 1.0f;
  u32 elapsed_ms = 0, length_ms = 0;
  u32 loop = 0, state = PLT_SOUND_WAITING;
};
std::vector<s_PLT_Sound> PLT_SND_Playing();
std::vector<s_PLT_Sound> PLT_SND_TakeHistory();  // every accepted sound since the last call, at most 4096
bool PLT_SND_IsOwnerPlaying(const void* owner);
float PLT_SND_PlayerGain(u32 player);

// Sound controls: what a sound of a game player hangs on. Made for each sound, released when it ends.
#pragma once

#include <type_traits>

#include "base/math.h"
#include "base/types.h"

class c_GM_player;

enum e_SND_Control : u32 {
  SND_CTRL_POS = 1,        // position, copied
  SND_CTRL_PLACEMENT = 2,  // c_POS*; holds a reference
  SND_CTRL_LIVE_POS = 3,   // const c_Vector3*, read each frame
  SND_CTRL_PATH = 4,       // s_BES_Event* with a camera path
  SND_CTRL_GLOBAL = 5,
  SND_CTRL_CHARACTER = 6,    // c_GM_player*, not referenced
  SND_CTRL_PHYSICS = 9,      // physics sound event
  SND_CTRL_VEHICLE = 11,     // script node; param: layer 0..2, 254 horn, 255 engine start and stop
  SND_CTRL_EMITTER = 12,     // emitter id
  SND_CTRL_GEN_SPEECH = 13,  // s_SND_SpeechSrc*, copied; its text and reference pass to the control
  SND_CTRL_CAMERA = 14,
  SND_CTRL_SPEECH = 15,      // speech item id
  SND_CTRL_LEVEL_LOOP = 16,  // sound id
  SND_CTRL_DOOR = 17,        // door index
  SND_CTRL_VOLUME = 18,      // const float* volume, copied
  SND_CTRL_OBJECT = 19,      // object with its own volume and placement
  SND_CTRL_EAR_WHISTLE = 22,
  SND_CTRL_GLOBAL_VOLUME = 23,  // the water around the ear
  SND_CTRL_SILENT = 24,
  SND_CTRL_POS_VOLUME = 25,     // position, copied; param: address of the volume, copied
  SND_CTRL_CHARACTER_REF = 26,  // c_GM_player*; holds a reference; param free
  SND_CTRL_SHARED = 27,         // s_SND_SharedSrc*, read each frame
};

struct s_SndCtrl {
  u32 kind = 0;           // e_SND_Control
  uintptr_t src = 0;      // pointer or number, as given
  uintptr_t param = 0;    // as given
  c_Vector3 pos;          // copied position
  float volume = 1.0f;    // copied volume; for the ear whistle and objects of their own kept up to date
  float max_dist = 0.0f;  // hearing distance of the sound
  u32 sound = 0;          // what plays on it, for paths and emitters
};
struct s_SND_SpeechSrc {
  c_GM_player* speaker;
  char* xtl;
  u32 death_cry;
  uintptr_t value;
};
struct s_SND_SharedSrc {
  i32 refs;
  c_Vector3 pos;
  float level;
};

s_SndCtrl* COM_SndCtrl_Create(uintptr_t source, u32 kind, uintptr_t param);
template <class T>
requires(std::is_pointer_v<T> || std::is_null_pointer_v<T>) s_SndCtrl* COM_SndCtrl_Create(T source, u32 kind,
                                                                                          uintptr_t param) {
  return COM_SndCtrl_Create(reinterpret_cast<uintptr_t>(source), kind, param);
}
void COM_SndCtrl_Release(void* ctrl);  // null allowed

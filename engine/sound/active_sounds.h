// Accepted sounds and their players, as the files of the sound system see them.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/sound/heard.h"
#include "engine/sound/players.h"

struct s_SND_Active {
  s_PLT_Sound info;  // what is asked from outside; position, gain and frequency are filled in on demand
  u64 number = 0;    // never given twice
  std::string file;  // its recording
  void* source = nullptr;
  c_SNDEXT_SectorPtr* sector = nullptr;
  i32 slot = -1;
  u32 reaction = 0;  // e_SNDS_SoundFlags
  float volume = 1.0f, distance = 50.0f;
  s_SNDS_CBOut answer;
  double elapsed = 0;  // seconds
  u32 repeat = 1;
  bool IsSpeech() const {
    return info.flags & SNDS_SPEECH || info.type == PLT_GEN_SPEECH || info.type == PLT_VOICE_OVER;
  }
};

enum class e_PlayerState { playing, unheard, paused, stopped };  // unheard: time goes on

struct c_SNDS_Player {
  t_SNDS_Callback callback = nullptr;
  i32 number = -1;  // of a game player
  e_PlayerState state = e_PlayerState::playing;
  std::vector<std::unique_ptr<s_SND_Active>> sounds;  // ended ones stay while the list is walked
  u32 walking = 0;
  bool gone = false;
  u64 rendered = 0;  // editor players: clock of their last frame

  void Render(float dt);
  void End(s_SND_Active*);  // with its stop query; ended ones are left alone
  void EndAll();
  void Sweep();

 private:
  bool Ask(s_SND_Active*, u32 query);
  void Tick(s_SND_Active*, float dt);
};

bool ACT_Start(c_SNDS_Player*, std::unique_ptr<s_SND_Active>);  // takes over sound and source; true = accepted
void ACT_EndSlot(i32 slot);                                     // sounds of a database that goes
void ACT_Record(const s_PLT_Sound&);                            // for the history
u64 ACT_NextNumber();
void ACT_ForgetAll();

const std::vector<c_SNDS_Player*>& PLR_GetAll();  // game players and those of editors
bool PLR_HasFight();
void PLR_NoteShot();
struct s_SND_Listener {
  c_Vector3 pos, dir = {0, 1, 0}, up = {0, 0, 1};
  c_SNDEXT_SectorPtr* sector = nullptr;
};
const s_SND_Listener& PLR_GetListener();

void WHI_Forget(const void* ctrl);  // the ear whistle's control is released
void MUS_AddPlaying(std::vector<s_PLT_Sound>*);
void MUS_AddHeard(std::vector<s_SND_Heard>*);
void SND_ForgetLengths();

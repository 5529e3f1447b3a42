// Players: groups of sounds with a common clock, volume and callback. Ten belong to the game, editors make their own.
#pragma once

#include "engine/sound/sounds.h"

struct s_SAV_Reader;
struct s_SAV_Writer;

enum e_SND_Player : u32 {
  SND_WORLD = 0,
  SND_VOICE = 1,
  SND_BODY = 4,
  SND_AMBIENT = 5,
  SND_SPEC1 = 6,
  SND_SPEC2 = 7,
  SND_PHYSICS = 8,
  SND_MUSIC = 9,
  SND_PLAYERS = 10
};

struct s_SNDS_PlayerInit {
  u32 type, flags;
  t_SNDS_Callback cb;
  u32 zero;
};
struct s_SNDS_DbgPlayer {
  u32 alarm, calm;  // is there a fight, has it been quiet for long
};

c_SNDS_Player* SNDS_Player_Create(const s_SNDS_PlayerInit*);  // null = failure
void SNDS_Player_RenderFrame(c_SNDS_Player*);  // editor players: advances by the time since its last call
void SNDS_Player_Destroy(c_SNDS_Player*);      // with stop queries
bool SNDS_Debug_GetPlayerInfo(c_SNDS_Player*, s_SNDS_DbgPlayer*);  // false = unknown

void COM_SndExt_CreatePlayers(t_SNDS_Callback);
void COM_SndExt_ReleasePlayers();
c_SNDS_Player* COM_SndExt_GetPlayer(u32 n);    // 0..9, else null
void COM_SndExt_PlayPlayers();                 // start or resume all
void COM_SndExt_PausePlayers();                // time stands still, nothing is lost
void COM_SndExt_MutePlayers();                 // time goes on, and nobody hears them until PlayPlayers
void COM_SndExt_StopPlayers();                 // ends the sounds; later ones wait for PlayPlayers
void COM_SndExt_ResetPlayers();                // stop, script fades back to 1, ear whistle off
void COM_SndExt_RenderFramePlayers(float dt);  // the only clock of the game players
void COM_SndExt_SetPlayersListener(const c_Vector3* pos, const c_Vector3* dir, const c_Vector3* up,
                                   c_SNDEXT_SectorPtr*);
void COM_SndExt_PlayerFade_All(float seconds, float target);
void COM_SndExt_PlayerFade_ZeroAll();                                                  // silent at once
void COM_SndExt_PlayerFade_Set(u32 player, u32 channel, float target, float seconds);  // channel 0 scripts, 1 game
void COM_SndExt_PlayerFade_SetInWater(float target, float seconds);
void COM_SndExt_MakeEarWheeze(float seconds, float volume, int setting);  // setting 0 = switched off
void COM_SndExt_ClearEarWheeze();
void COM_SndExt_EndOwner(const void* owner);         // all that was played with this owner
void COM_SndExt_SetRoom(const s_SNDS_Environment&);  // a script's, in place of the level's rooms; 0 and 0: theirs
bool COM_SndExt_GetRoom(s_SNDS_Environment*);        // false: the level's rooms count
void COM_SndExt_Save(const s_SAV_Writer& out);
void COM_SndExt_Load(const s_SAV_Reader& in);

// What the engine and the running game tell each other: game mode, ended sounds, references on characters.
#pragma once
#include "base/types.h"

struct s_NOD;
class c_GM_player;

void COM_fpu_set();             // the processor computes in full precision already
void COM_SetGameMode(bool on);  // true from the game's start to its release
bool COM_GetGameMode();

struct s_COM_GM_Event {
  u32 kind = 0;  // 1: a vehicle's engine sound ended; 2: a door's
  s_NOD* nod = nullptr;
  u32 index = 0;  // sound layer or door
};
void COM_GM_Event_Add(const s_COM_GM_Event& event);
bool COM_GM_Event_GetAndRemove(u32 kind, s_COM_GM_Event* out);  // the oldest of that kind; false = none

void COM_Register_GAM_PlayerAddRefRelease(void (*callback)(c_GM_player* player, int take));
void COM_PlayerAddRefRelease(c_GM_player* player, int take);  // take 1, give back 0

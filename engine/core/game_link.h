// What the engine and the running game tell each other: game mode, ended sounds, references on characters.
#pragma once
#include "base/types.h"

struct s_NOD;
class c_GM_player;

void COM_SetGameMode(bool on);  // true from the game's start to its release
bool COM_GetGameMode();

enum class e_COM_GM_Event : u8 { engine_sound_ended, door_sound_ended };
struct s_COM_GM_Event {
  e_COM_GM_Event kind = e_COM_GM_Event::engine_sound_ended;
  s_NOD* nod = nullptr;
  u32 index = 0;  // sound layer or door
};
void COM_GM_Event_Add(const s_COM_GM_Event& event);
void COM_GM_Event_ForgetAll();
bool COM_GM_Event_GetAndRemove(e_COM_GM_Event kind, s_COM_GM_Event* out);  // the oldest of that kind; false = none

void COM_Register_GAM_PlayerAddRefRelease(void (*callback)(c_GM_player* player, bool take));
void COM_PlayerAddRefRelease(c_GM_player* player, bool take);  // false: gives it back

// What the start, the frames and the end of a level ask of the AI.
#pragma once

#include "base/types.h"

struct s_NOD;
class c_GM_player;

int GM_AIGA_Init();      // the level's navigation arrays; 0 = built, else the log names the ground that crosses itself
void GM_AIGA_Release();  // with all obstacles
void GM_AI_InitEntities(s_NOD* root, int force);  // hideouts; force: what is known of them from before is out of date
void GM_AI_BuildInterestTree();                   // once the doors exist
void GM_AI_ReleaseEntities();

enum e_GM_AI_Mode : u32 { AI_MODE_PEACE = 1, AI_MODE_ALERT = 2, AI_MODE_BATTLE = 3 };
u32 GM_AI_GetMode(const c_GM_player* player);  // 0 without an AI

void GM_AI_DoTick(float dt);  // before the characters: what their thinking shares

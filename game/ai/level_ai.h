// What the start, the frames and the end of a level ask of the AI.
#pragma once

struct s_NOD;

int GM_AIGA_Init();      // the level's navigation arrays; 0 = built, else the log names the ground that crosses itself
void GM_AIGA_Release();  // with all obstacles
void GM_AI_InitEntities(s_NOD* root, int force);  // hideouts; force: what is known of them from before is out of date
void GM_AI_BuildInterestTree();                   // once the doors exist
void GM_AI_ReleaseEntities();
void GM_AI_DoTick(float dt);  // before the characters: what their thinking shares

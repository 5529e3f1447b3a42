// What the start, the frames and the end of a level ask of the AI.
#pragma once

#include "base/math.h"
#include "base/types.h"

struct s_NOD;
struct s_sphere;
class c_GM_player;

int GM_AIGA_Init();      // the level's navigation arrays; 0 = built, else the log names the ground that crosses itself
void GM_AIGA_Release();  // with all obstacles
void GM_AI_InitEntities(s_NOD* root, int force);  // hideouts; force: what is known of them from before is out of date
void GM_AI_AddInterestPoint(const s_sphere&);     // doors tell where they are
void GM_AI_BuildInterestTree();                   // once the doors exist
void GM_AI_ReleaseEntities();

enum e_GM_AI_Mode : u32 { AI_MODE_PEACE = 1, AI_MODE_ALERT = 2, AI_MODE_BATTLE = 3 };
u32 GM_AI_GetMode(const c_GM_player* player);  // 0 without an AI

void GM_AI_DoTick(float dt);  // before the characters: what their thinking shares

// The level object's own part: callbacks get their numbers, blockers their ids; what is left at the end goes.
void GM_AI_OnLevelStart();
void GM_AI_OnLevelEnd();
// Blocks of saved games: 10 blockers, 11 loud-shot areas, 21 the queue of thinkers.
void GM_AI_SaveBlock(u32 block);
void GM_AI_LoadBlock(u32 block, const u8* data, u32* position);

// A shot (0) or a blast (1), for the areas in which scripts listen. The shooter may be null.
void GM_AI_OnLoudShot(const c_Vector3& at, c_GM_player* shooter, u32 kind);

// Movable objects that stand in the way while they rest.
void GM_AI_AddObstacle(s_NOD*);
void GM_AI_RemoveObstacle(s_NOD*);
void GM_AI_OnObstacleMoves(s_NOD*);
void GM_AI_OnObstacleRests(s_NOD*);
// Told by the physics what touched the body of a character; the first node reported the contact.
void GM_PL_OnTesmorContact(u32 count, s_NOD** nodes);
// A closed area in the way of everybody, four corners. The obstacle is made and freed by the AI.
struct s_GM_AiObstaclePoly;
s_GM_AiObstaclePoly* GM_AI_AddClosedArea(const c_Vector3 corners[4]);
void GM_AI_RemoveClosedArea(s_GM_AiObstaclePoly*);

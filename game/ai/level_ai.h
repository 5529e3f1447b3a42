// What the start, the frames and the end of a level ask of the AI.
#pragma once

#include "base/math.h"
#include "base/types.h"

struct s_NOD;
struct s_SAV_Reader;
struct s_SAV_Writer;
class c_GM_player;

enum e_GM_AI_Mode : u32 { AI_MODE_PEACE = 1, AI_MODE_ALERT = 2, AI_MODE_BATTLE = 3 };
u32 GM_AI_GetMode(const c_GM_player* player);  // 0 without an AI

void GM_AI_DoTick(float dt);  // before the characters: what their thinking shares

void GM_AI_OnLevelStart();
// Blocks of saved games: 10 blockers, 11 loud-shot areas, 21 the queue of thinkers.
void GM_AI_SaveBlock(u32 block, const s_SAV_Writer& out);
void GM_AI_LoadBlock(u32 block, const s_SAV_Reader& in);

// A shot (0) or a blast (1), for the areas in which scripts listen. The shooter may be null.
void GM_AI_OnLoudShot(const c_Vector3& at, c_GM_player* shooter, u32 kind);

// The physics tells here what touched the body of a character; the first node reported the contact.
void GM_PL_OnTesmorContact(u32 count, s_NOD** nodes);

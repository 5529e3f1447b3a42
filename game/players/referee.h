// What the server of a multiplayer game makes of shots, hits and deaths: whom it protects, what counts, what the others
// hear. The network game answers; on other machines nothing happens.
#pragma once

#include "base/types.h"

class c_GM_player;
struct c_Vector3;
struct s_GM_pl_hit;
struct s_GM_pl_pendinghit;

bool GNT_IsProtected(const c_GM_player& victim);  // the victim has just come to life
void GNT_EndProtection(u32 player);
float GNT_GetFriendlyFireFactor();

void GNT_CountHit(const c_GM_player& victim, const s_GM_pl_hit& hit, float damage);
// The points that the mode's script gives: those of the victim, or else of who killed it.
i32 GNT_ScoreKill(const c_GM_player& victim, const s_GM_pl_hit& hit, u32 kind, bool in_coma);
bool GNT_CountKill(const c_GM_player& victim, const s_GM_pl_hit& hit);  // true: it was a friend's, and will be punished
void GNT_CountDeath(const c_GM_player& victim);
void GNT_OnDeathInComa(const c_GM_player& victim);
void GNT_OnPut(const c_GM_player& character);      // somewhere else, by what happens here and not by his own feet
void GNT_SendThere(const c_GM_player& character);  // his own machine puts a remote one there, or he would come back
void GNT_LayThere(const c_GM_player& dead);        // on all machines: each lets him fall in its own way
void GNT_OnRespawn(const c_GM_player& character);  // clients run the mode's script as well
void GNT_CountFor(u32 player, const char* statistic, bool humans_only);  // one more

void GNT_TellHit(const c_GM_player& victim, const s_GM_pl_pendinghit& blow);
void GNT_TellBlood(u32 shooter, u32 victim, const c_Vector3& position, const c_Vector3& direction);

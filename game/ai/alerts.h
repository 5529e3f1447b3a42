// Tells the characters that think on this machine what they hear and see of others.
#pragma once

#include "base/box.h"
#include "base/math.h"
#include "base/types.h"

class c_GM_player;
class c_SNDEXT_SectorPtr;

enum e_GNT_Noise : u32 {
  GNT_NOISE_SHOT = 1,
  GNT_NOISE_MOTION = 2,  // steps, doors, engines
  GNT_NOISE_BLAST = 3,   // its maker is elsewhere: who knows him already learns nothing from it
};

void AlertEnemiesInSphere(e_GNT_Noise noise, const s_sphere* sphere, c_GM_player* source, c_SNDEXT_SectorPtr* sector);
void AlertByShot(const c_Vector3& muzzle, float reach, c_GM_player* shooter);
void AlertNearShotLine(const c_Vector3* start, const c_Vector3* delta, c_GM_player* shooter);
void AlertNearPlayerHit(c_GM_player* victim, c_GM_player* attacker, const c_Vector3* from);

// What shots have to do with the AI that fired or hears them. None of these takes a character without AI, except as
// the shooter of a loud shot.
#pragma once

#include "base/math.h"
#include "base/types.h"

class c_GM_player;
class c_weap;

float* GAM_WEAP_GetBurstTimer(c_GM_player* shooter);  // seconds that the sound of its last burst still runs
float GAM_WEAP_GetFireTime(c_GM_player* shooter, c_weap* weapon);
float GAM_WEAP_GetDamageFactor(c_GM_player* shooter);
int GAM_WEAP_HitsFriends(c_GM_player* shooter);
void GAM_WEAP_EndStealth(c_GM_player* shooter);  // of its group; humans have one, too
enum e_GM_LoudShot : u32 { LOUD_SHOT = 0, LOUD_EXPLOSION = 1 };
void GAM_WEAP_ReportLoudShot(const c_Vector3& at, c_GM_player* shooter, u32 kind);

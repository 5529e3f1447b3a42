// How hard a character can push a body that it runs into, and how hard one runs into him.
#pragma once

struct s_NOD;

float COL_GetMostImpact(float mass);
float COM_Tesmor_GetSpeedBefore(s_NOD*);  // m/s when the last round began, before anybody stopped or pushed it

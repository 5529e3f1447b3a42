// How hard a character can push a body that it runs into, how hard one runs into him, and whether one is in him.
#pragma once

struct s_NOD;
struct s_sphere;

float COL_GetMostImpact(float mass);
float COM_Tesmor_GetSpeedBefore(s_NOD*);  // m/s when the last round began, before anybody stopped or pushed it
bool COM_Tesmor_IsObjectColliding(s_NOD*, const s_sphere*);  // by its shape, not by the box around it

// Angles in radians.
#pragma once

float COM_hlp_SetZero2Pi(float angle);                   // into [0, 2 pi), also large ones; what is no number gives 0
float COM_hlp_GetAnglesDiff(float from, float to);       // signed way from -> to in (-pi, pi]
float COM_InterpolateAngles(float a, float b, float t);  // the short way round

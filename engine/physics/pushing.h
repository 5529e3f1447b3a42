// How hard a character can push a body that it runs into.
#pragma once

float COL_GetMostImpact(float mass);

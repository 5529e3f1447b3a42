// A shot that has met nobody may still meet vehicles here. It ends at the first wall in its way, and where it turns
// although there is nothing to glance off.
#pragma once

struct s_GM_shot;

void GNT_EndAtWalls(s_GM_shot* shot);

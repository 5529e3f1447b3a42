// What a wall leaves of the speed of who runs or swims against it.
#pragma once

class c_GM_player;

// The share that he keeps in a tick that adds `gain`: so he gets along the wall only as fast as his way leads along it,
// however long he does so.
float GM_PL_KeptAtWall(const c_GM_player&, float gain, float limit);

// Tells everybody who keeps a pointer over a frame that its object goes away.
#pragma once

enum class e_GM_Gone { character, player, vehicle, gun, item, weapon, node };

// Call this in each release, behind GM_Retire (game/core/retire.h): all keepers and all scripts lose the object.
void GM_Forget(e_GM_Gone kind, const void* object);
// A keeper registers once, for the whole run, and clears what it holds.
void GM_OnForget(void (*forget)(e_GM_Gone kind, const void* object));

// Memory of released nodes, for a game whose scripts release them on the way.
#pragma once

// From the first call on, released nodes stay in memory until the next one. They are out of the scene, the renderer and
// the physics at once.
void BES_FreeReleasedNodes();

// Memory of released nodes, for a game whose scripts release them on the way.
#pragma once

// Frees the nodes that were released since the last call; until then they are only out of the scene, the renderer and
// the physics. A program that never calls this frees each node at once.
void BES_FreeReleasedNodes();

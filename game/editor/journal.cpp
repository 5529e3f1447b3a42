/*
 * Holds the one journal object and the replay counter, initially zero.
 */
#include "game/editor/journal.h"

c_ED_scene ED_scene;
u32 ED_ReplayDepth;

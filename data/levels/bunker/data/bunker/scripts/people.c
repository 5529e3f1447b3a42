// The player, and the man in the store who hears what the walls let through.
#include "../../../../drill/data/drill/scripts/squad.c"

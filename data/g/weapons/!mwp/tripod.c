// This gun is served like the one that levels place.
#include "../../mwp/mgun_tripod.c"

#define AUTOTEST
#include "level.c"

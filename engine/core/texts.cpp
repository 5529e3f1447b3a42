#include "engine/core/texts.h"

/*
 * Provides the storage for the scene's list of waters, empty at start.
 */
#include "game/scene/water_types.h"

std::vector<s_ED_WaterType> ED_water_types;

// What scripts make: each thing has its price in the budget of the run, and a level holds only so many of a kind.
#pragma once

#include <cstddef>

#include "base/types.h"

constexpr u32 SC_LIGHT = 4 << 10, SC_HEAVY = 256 << 10;  // bytes that one costs: a few numbers, or a model

// Pays for one more. False: there are `most` of them already, which the author of the script reads.
bool SC_MayMake(const char* things, size_t there_are, size_t most, u32 bytes = SC_LIGHT);

void SC_EndLoopsOfEndedScripts();  // sounds, which they begin anew in each round

// Ball joints, hinges and fixed links between two bodies or a body and the world, as rows of the solver.
#pragma once

#include "engine/physics/solver.h"

bool AddConstraintRows(c_Solver&, float dt);  // true = there are some
void KeepConstraintImpulses(c_Solver&);
std::vector<TesmorBody*> JoinedWith(const TesmorBody&);
void ForEachConstraint(void (*joined)(TesmorBody* a, TesmorBody* b));  // b null = the world

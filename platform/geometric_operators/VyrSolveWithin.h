#pragma once
#include "VyrEquations.h"

// A solution of three equations in four unknowns within the limits, from x on. Where the branch runs through no more
// than a corner of the limits, steps from their middle may end at one of them, no farther from it than the given bend.
bool VyrSolveWithin(const VyrEquations& equations, const double* low, const double* high, double exactness, double bend,
                    double* x);

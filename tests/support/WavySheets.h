#pragma once
#include "VyrForward.h"
#include "VyrMathPoint.h"

// n by n bicubic patches of one wave, each a sheet on a surface of its own, with a gap between neighbours: a panel as
// it comes from a modeller.
VyrListPtrVyrBody MakeWavySheets(VyrGeoFactory& factory, int n, double side = 10, double gap = 0);

// The part between two corners, seen from above, of a shallow dome over a rectangle with one corner in the origin.
// Parts of one dome fit each other exactly.
VyrBody* MakePartOfDome(VyrGeoFactory& factory, double length, double width, const VyrMathPoint& from,
                        const VyrMathPoint& to);

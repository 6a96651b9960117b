#pragma once
#include "VyrForward.h"

// n by n bicubic patches of one wave, each a sheet on a surface of its own, with a gap between neighbours: a panel as it
// comes from a modeller.
VyrListPtrVyrBody MakeWavySheets(VyrGeoFactory& factory, int n, double side = 10, double gap = 0);

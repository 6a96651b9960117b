#pragma once
#include "VyrForward.h"

// Area and volume by quadrature over the trimmed faces, exact to about 1e-6 of the value: for comparison with closed
// formulas and with what operators answer.

// Of all faces of a cell, domain or body.
double MeasureArea(const VyrTopology* topology);
// Of what closed shells of the body enclose; the faces' senses in them count. Positive for sound solids.
double MeasureVolume(const VyrBody* body);
// Sum of the edges' lengths, each edge once.
double MeasureLength(const VyrTopology* topology);

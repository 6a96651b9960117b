#pragma once
#include <vector>

#include "VyrMathVector.h"
#include "VyrMathVector2D.h"

// Plain vectors that run in parallel; they count from 0.
using VyrMathSetOfLongs = std::vector<long>;
using VyrMathSetOfVectors = std::vector<VyrMathVector>;
using VyrMathSetOfPoints2D = std::vector<VyrMathPoint2D>;

// Indices from 0 in rising order of their keys; equal keys keep their order.
std::vector<int> VyrMathSortedArray(const double* keys, int count);

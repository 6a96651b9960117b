#pragma once
#include <functional>
#include <vector>

#include "VyrCurve.h"

// Feet of points on curves by plain numbers. The evaluator fills the point and the derivatives up to an order; p-curves
// are searched in their parameter plane this way too.
using VyrCurveEvaluator = std::function<void(double t, int order, VyrCrvEvalLocal& result)>;

// The foot that Newton steps reach from a guess; they never leave the range. Exact down to rounding.
double VyrFindFoot(const VyrCurveEvaluator& curve, const VyrMathPoint& point, double guess, double low, double high);
// The nearest place, ends included. The knots are rising, the ends of the range among them.
double VyrFindNearest(const VyrCurveEvaluator& curve, const VyrMathPoint& point, const std::vector<double>& knots);
// The same between two parameters. A straight curve needs no search.
double VyrFindNearest(const VyrCurve& curve, const VyrMathPoint& point, double low, double high);
double VyrFindNearest(const VyrCurve& curve, const VyrMathPoint& point, const VyrCrvLimits& limits);

VyrCurveEvaluator VyrGetEvaluator(const VyrCurve& curve);
// The ends of a range and the curve's knots between them.
std::vector<double> VyrGetKnots(const VyrCurve& curve, double low, double high);

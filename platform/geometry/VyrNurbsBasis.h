#pragma once
#include <vector>

#include "VyrForward.h"

// Pole of a NURBS curve or surface: its coordinates times its weight, and the weight. Points of the parameter plane
// leave z at 0. After the division by the weight x, y and z are the point or derivative itself.
struct VyrNurbsPole {
  double x = 0, y = 0, z = 0, w = 0;

  VyrNurbsPole& operator+=(const VyrNurbsPole& o) { return x += o.x, y += o.y, z += o.z, w += o.w, *this; }
  friend VyrNurbsPole operator+(VyrNurbsPole a, const VyrNurbsPole& b) { return a += b; }
  friend VyrNurbsPole operator-(const VyrNurbsPole& a, const VyrNurbsPole& b) { return a + b * -1.0; }
  friend VyrNurbsPole operator*(const VyrNurbsPole& a, double k) { return {a.x * k, a.y * k, a.z * k, a.w * k}; }
};

using VyrNurbsPoles = std::vector<VyrNurbsPole>;

// Knots of a spline in one parameter, and all that follows from them: basis functions, parts, extensions. Poles stay
// with the curve or surface. A list of poles may hold several splines side by side: pole i of spline k then stands at
// i * (number of splines) + k, both from 0, so that the v direction of a surface needs no copy.
// The first and the last knot are always of multiplicity degree + 1. Beyond them the end polynomials go on.
class VyrNurbsBasis {
public:
  static constexpr int kMaxDegree = 24;

  VyrNurbsBasis() = default;
  // Throws a VyrKroInputError for knots that do not rise, and for multiplicities or a degree that make no spline.
  VyrNurbsBasis(int degree, const VyrRawColldouble& knots, const VyrRawCollint& multiplicities);

  int GetDegree() const { return degree_; }
  int GetNbPoles() const { return static_cast<int>(knots_.size()) - degree_ - 1; }
  double GetLow() const { return knots_.front(); }
  double GetHigh() const { return knots_.back(); }
  void GetKnots(VyrRawColldouble& knots, VyrRawCollint& multiplicities) const;
  // Distinct knots, both ends included.
  std::vector<double> GetBreaks() const;
  // Appends those strictly inside a range.
  void GetInnerKnots(double low, double high, std::vector<double>& knots) const;

  // Number of the span that a parameter belongs to: at a knot the one above it, beyond the ends the end one.
  int FindSpan(double t) const;
  // First pole of a span; degree + 1 poles count on it.
  int GetFirstPole(int span) const { return span - degree_; }
  // Basis functions and their derivatives up to an order: values[k * (degree + 1) + j] is the k-th derivative of the
  // function of pole GetFirstPole(span) + j.
  void Eval(int span, double t, int order, double* values) const;
  // Point and derivatives of one spline, already divided by the weight.
  void EvalCurve(const VyrNurbsPoles& poles, double t, int order, VyrNurbsPole* derivatives) const;

  // Stretches the knots linearly, the first one staying in place, unless their range is already within a factor of two
  // of the length.
  void FitTo(double length);
  // The same splines over a part of the range, which may reach beyond the ends. Their poles, from ConvertPoles,
  // surround the part closely.
  VyrNurbsBasis GetPart(double low, double high) const;
  VyrNurbsPoles ConvertPoles(const VyrNurbsPoles& poles, const VyrNurbsBasis& part) const;
  // The knots that a part of the range depends on; its poles are those from `firstPole` on. Only for GetPart and
  // ConvertPoles: the ends of such a basis are no ends of a spline.
  VyrNurbsBasis GetWindow(double low, double high, int& firstPole) const;
  // Lengthens the splines in place beyond their ends, with continuous curvature and no higher terms than the second, so
  // that they stay calm. Old parameters keep their points. False, and nothing changed, when a weight would lose its
  // sign.
  bool Extend(double low, double high, VyrNurbsPoles& poles);

private:
  void Reverse(VyrNurbsPoles& poles);
  void ExtendHigh(double high, bool isLevelled, VyrNurbsPoles& poles);

  int degree_ = 0;
  std::vector<double> knots_;
};

// Divides homogeneous derivatives d[0..order] of a curve by the weight, in place.
void VyrNurbsDivide(int order, VyrNurbsPole* d);

// Poles from points and their weights; null makes all weights 1. Throws a VyrKroInputError for a count, a weight or a
// coordinate that makes no sense.
VyrNurbsPoles VyrMakeNurbsPoles(const std::vector<VyrMathPoint>& points, const VyrRawColldouble* weights);

/*
 * Holds a law that varies along a wire, given by values at points on its edges. Partial lengths
 * turn a place on an edge into a fraction of the wire's length, and the radius law interpolates
 * the values over that fraction. ComputePartialLengths must run before ComputeRadiusLaw, which
 * divides by the total. The laws belong to this object until its destructor removes them from the
 * factory, except for mapping laws it was told to keep.
 */
#include "VyrVariableLaw.h"

#include <algorithm>
#include <cmath>

#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrInterpolatedLaw.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"
#include "VyrObjectRegistry.h"
#include "VyrScratch.h"

VyrVariableLaw::VyrVariableLaw(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, int edgeCount,
                               VyrListPtrVyrEdge edges, const int* orientations, int closed, int pointCount,
                               const int* pointEdges, const double* pointParameters, const double* pointValues,
                               const int* pointTypes, const double* pointDerivatives)
    : factory_(factory),
      edges_(std::move(edges)),
      orientations_(orientations, orientations + edgeCount),
      isClosed_(closed != 0),
      configuration_(configuration) {
  if (factory) factory->GetRegistry().AddWorker(this);
  for (int i = 0; i < pointCount; ++i)
    points_.push_back({pointEdges[i], pointParameters[i], pointValues[i], pointTypes[i], pointDerivatives[i]});
}

VyrVariableLaw::~VyrVariableLaw() {
  if (!factory_) return;
  factory_->Remove(radiusLaw_);
  for (VyrLaw* const law : mappingLaws_) {
    if (!keepsMappingLaws_) factory_->Remove(law);
  }
  VyrObjectRegistry::RemoveWorker(this);
}

// Counts from 0 and gives null out of range, so callers need not check the index.
VyrLaw* VyrVariableLaw::GetOneMappingLaw(int i) {
  return i >= 0 && i < static_cast<int>(mappingLaws_.size()) ? mappingLaws_[i] : nullptr;
}

// Lengths 2 and 3 give cumulated lengths 0, 2 and 5, so edge i runs from entry i to entry i + 1. A
// null edge adds no length, and the size check then throws.
void VyrVariableLaw::ComputePartialLengths() {
  partialLengths_.clear();
  cumulatedLengths_ = {0};
  for (const VyrEdge* const edge : edges_) {
    edge ? partialLengths_.push_back(edge->GetLength()) : VyrKronull();
    if (edge) cumulatedLengths_.push_back(cumulatedLengths_.back() + partialLengths_.back());
  }
  if (partialLengths_.size() != orientations_.size() || cumulatedLengths_.back() == 0)
    throw VyrGeoObIntError("GeoObNullLength_ERR_108");
}

void VyrVariableLaw::ComputeRadiusLaw() {
  if (VyrIsMissing({factory_})) return;
  const double tolerance = factory_->GetTolerance().GetParametricTolerance();
  // From here on the parameter of a point is its place along the wire.
  std::vector<Point> sorted = points_, kept;
  for (Point& point : sorted) {
    // Point parameters are fractions of the edge. With the lengths 2 and 3, a point at 0.25 on the
    // second edge, reversed, is at 0.75 along it and at (0.75 * 3 + 2) / 5 = 0.85 on the wire.
    const double along = orientations_[point.edge] > 0 ? point.parameter : 1 - point.parameter;
    point.parameter = (along * partialLengths_[point.edge] + cumulatedLengths_[point.edge]) / cumulatedLengths_.back();
  }
  std::stable_sort(sorted.begin(), sorted.end(),
                   [](const Point& a, const Point& b) { return a.parameter < b.parameter; });
  for (const Point& point : sorted) {
    // Of points in one place the first one given wins, which is why the sort has to be stable.
    if (kept.empty() || point.parameter - kept.back().parameter > tolerance) kept.push_back(point);
  }
  if (kept.empty()) return VyrKronull();
  // A periodic law needs its first value again one period later: points from 0.1 to 0.85 get
  // another at 1.1. Points at both 0 and 1 already close it.
  if (isClosed_ && std::abs(kept.back().parameter - kept.front().parameter - 1) > tolerance) {
    kept.push_back(kept.front());
    kept.back().parameter += 1;
  }
  // One point on an open wire makes the law constant, as an interpolation needs two.
  if (kept.size() == 1) kept = {{0, 0, kept[0].value, 0, 0}, {0, 1, kept[0].value, 0, 0}};

  std::vector<double> places, values;
  for (const Point& point : kept) places.push_back(point.parameter), values.push_back(point.value);
  const int last = static_cast<int>(kept.size()) - 1;
  const VyrScratch<VyrInterpolatedLaw> law(factory_,
                                           factory_->CreateInterpolatedLaw(last + 1, places.data(), values.data()));
  for (int i = 0; i <= last; ++i) {
    if (kept[i].type != 1) continue;
    law.Get()->SetFirstDerivative(i, kept[i].derivative);
    // A flat end of an open wire is also given no curvature.
    if (!isClosed_ && (i == 0 || i == last) && std::abs(kept[i].derivative) < tolerance)
      law.Get()->SetSecondDerivative(i, 0);
  }
  if (isClosed_) law.Get()->SetPeriodic(1);
  // The final law is made last, from the finished interpolation with its derivatives and period.
  radiusLaw_ = factory_->CreateLawFrom(law.Get());
}

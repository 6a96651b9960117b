/*
 * Holds the two solution points of a minimum distance together with its value, and answers queries
 * for coordinates, points or cells. Each query asks GetPlace for both sides, and the mode decides
 * which of the coincident places on a side is reported. A side without a place gives an empty or
 * null answer and leaves the other side unaffected.
 */
#include "CompositeSolution.h"

#include "VyrDistanceBodyBody.h"
#include "VyrDistanceUtilities.h"
#include "VyrKronull.h"

VyrRef<CompositeSolution> CompositeSolution::Create(double distance, CompositeSolutionPoint* point1,
                                                    CompositeSolutionPoint* point2,
                                                    VyrSoftwareConfiguration* configuration) {
  // Callers must expect null here whenever the configuration does not activate composite
  // solutions.
  if (!VyrDistanceUtilities::IsCompositeSolutionActivated(configuration)) return nullptr;
  auto solution = VyrRef<CompositeSolution>::Adopt(new CompositeSolution);
  solution->points_[0] = point1;
  solution->points_[1] = point2;
  solution->distance_ = distance;
  return solution;
}

double CompositeSolution::GetDistance(int type) const {
  // Only the minimum is stored. Any other type ends in -1.0, which no real distance can equal.
  if (type == VyrDistanceBodyBody::Minimum) return distance_;
  VyrKronull();
  return -1.0;
}

VyrRef<CompositeSolution> CompositeSolution::GetMirrored() const {
  auto mirrored = VyrRef<CompositeSolution>::Adopt(new CompositeSolution);
  // The mirrored solution refers to the same point objects, so places added to one of them later
  // show up in both.
  mirrored->points_[0] = points_[1];
  mirrored->points_[1] = points_[0];
  mirrored->distance_ = distance_;
  return mirrored;
}

void CompositeSolution::GetMathPoints(SolutionPointMode mode, std::optional<VyrMathPoint>& first,
                                      std::optional<VyrMathPoint>& second) const {
  std::optional<VyrMathPoint>* const wanted[2] = {&first, &second};
  for (int side : {0, 1}) {
    const VyrRef<SolutionPointOnCell> place = GetPlace(side, mode);
    // The coordinates belong to the place, so the reference to it is held until they have been
    // copied.
    const VyrMathPoint* const point = place ? place->GetMathPoint() : nullptr;
    *wanted[side] = point ? std::optional(*point) : std::nullopt;
  }
}

void CompositeSolution::GetPoints(SolutionPointMode mode, VyrPoint*& first, VyrPoint*& second) const {
  VyrPoint** const wanted[2] = {&first, &second};
  for (int side : {0, 1}) {
    const VyrRef<SolutionPointOnCell> place = GetPlace(side, mode);
    *wanted[side] = place ? place->NewPoint() : nullptr;
  }
}

void CompositeSolution::GetCells(SolutionPointMode mode, VyrCell*& first, VyrCell*& second) const {
  VyrCell** const wanted[2] = {&first, &second};
  for (int side : {0, 1}) {
    const VyrRef<SolutionPointOnCell> place = GetPlace(side, mode);
    *wanted[side] = place ? place->GetCell() : nullptr;
  }
}

VyrRef<SolutionPointOnCell> CompositeSolution::GetPlace(int side, SolutionPointMode mode) const {
  return points_[side] ? points_[side]->GetPoint(mode) : nullptr;
}

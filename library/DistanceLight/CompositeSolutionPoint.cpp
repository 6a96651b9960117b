/*
 * Collects the places on different cells that stand for one solution point and picks one by mode:
 * the main one, or the one on the cell of lowest or highest dimension. Coincident vertices are
 * looked up only when the lowest cell is first asked for.
 */
#include "CompositeSolutionPoint.h"

#include "SolutionPointOnVertex.h"
#include "VyrCell.h"
#include "VyrDistanceUtilities.h"

VyrRef<CompositeSolutionPoint> CompositeSolutionPoint::Create(VyrSoftwareConfiguration* configuration) {
  if (!VyrDistanceUtilities::IsCompositeSolutionActivated(configuration)) return nullptr;
  return VyrRef<CompositeSolutionPoint>::Adopt(new CompositeSolutionPoint);
}

void CompositeSolutionPoint::AddPoint(SolutionPointOnCell* point, bool isMain) {
  if (!point) return;
  points_.push_back(point);
  // Counted from 1, so that 0 means no main place. A later main place replaces an earlier one.
  if (isMain) main_ = static_cast<int>(points_.size());
}

VyrRef<SolutionPointOnCell> CompositeSolutionPoint::GetPoint(SolutionPointMode mode) {
  if (mode == SolutionPointMain) return main_ ? points_[main_ - 1] : nullptr;
  if (mode == SolutionPointLowestCell && !hasVertexPoints_) {
    // The count is fixed beforehand because AddPoint appends to the list being walked.
    const std::size_t count = points_.size();
    for (std::size_t i = 0; i < count; ++i) {
      AddPoint(points_[i]->GetCoincidentVertexPoint().get(), false);
    }
    hasVertexPoints_ = true;
  }
  // The sign turns the search for the least into one for the greatest: dimensions 1 and 2 become
  // -1 and -2, so the face wins. On a tie the place added first stays.
  const int sign = mode == SolutionPointHighestCell ? -1 : 1;
  VyrRef<SolutionPointOnCell> found;
  for (const VyrRef<SolutionPointOnCell>& point : points_) {
    if (!found || sign * point->GetCell()->GetDimension() < sign * found->GetCell()->GetDimension()) found = point;
  }
  return found;
}

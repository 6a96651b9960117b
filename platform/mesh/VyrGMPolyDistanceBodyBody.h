#pragma once
#include "VyrMathPoint.h"
#include "VyrTopOperator.h"

// Minimum distance between two bodies of either kind. Goes through the pairs of cells whose boxes are nearer than the
// best distance so far. Runs many times.
class VyrGMPolyDistanceBodyBody : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrGMPolyDistanceBodyBody, VyrTopOperator)
  VyrGMPolyDistanceBodyBody(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* first,
                            VyrBody* second, const VyrListPtrVyrCell& firstCells, const VyrListPtrVyrCell& secondCells);

  // 2 and 2: the minimum. Run throws for anything else.
  void SetDistanceType(int type) { type_ = type; }
  void SetDistanceMode(int mode) { mode_ = mode; }
  // What lies inside a solid has distance 0 with the first, minus its distance from the skin with the second.
  void SetVolumeContainment(bool on) { containment_ = on; }
  void SetSignedDistance(bool on) { signed_ = on; }
  // Of several equal places the one nearest to the point counts.
  void SetReferencePoint(const VyrMathPoint& point) { reference_ = point, hasReference_ = true; }
  // A run that finds nothing below the bound has failed.
  void SetUpperBound(double bound) { upperBound_ = bound; }
  // Change nothing: boxes are kept from run to run, and results are exact.
  void SetMultipleUse(bool) {}
  void SetAccurateMode(bool) {}
  // Side 1 or 2.
  void ReplaceBody(int side, VyrBody* body);

  // 0 is success.
  int RunOperator() override;
  double GetDistance() const { return distance_; }
  void GetSupportCells(VyrCell*& first, VyrCell*& second) const { first = supports_[0], second = supports_[1]; }
  // New objects in the factory, the caller's.
  void GetPoints(VyrPoint*& first, VyrPoint*& second) const;

private:
  VyrBody* bodies_[2];
  VyrListPtrVyrCell cells_[2];
  int type_ = 2, mode_ = 2;
  bool containment_ = false, signed_ = false, hasReference_ = false;
  VyrMathPoint reference_;
  double upperBound_, distance_ = 0;
  VyrCell* supports_[2] = {nullptr, nullptr};
  VyrMathPoint points_[2];
};

// Cells, when there are any, stand for their side. Null for a missing body.
VyrGMPolyDistanceBodyBody* VyrCreateGMPolyDistanceBodyBodyOp(VyrGeoFactory* factory,
                                                             VyrSoftwareConfiguration* configuration, VyrBody* first,
                                                             VyrBody* second, const VyrListPtrVyrCell& firstCells,
                                                             const VyrListPtrVyrCell& secondCells);

#pragma once
#include <vector>

#include "VyrHashTable.h"
#include "VyrSweepBasic.h"

// Turns a body about the third direction of an axis, from one angle to another, in radians from where the body stands.
// The second angle may be the smaller one: then the turn goes backwards. More than a full turn is one, as when degrees
// are given.
// A turn that misses its start by less than the resolution is closed. The profile may have vertices on the axis and run
// along it, and touch it, but not cross it. Call SetSurfacicResult(0) before the run, or nothing is swept.
class VyrRevolBasic : public VyrSweepBasic {
public:
  VYR_META_CLASS(VyrRevolBasic, VyrSweepBasic)
  // With shiftSeam the seam of a full turn stands half a radian further.
  VyrRevolBasic(VyrGeoFactory* factory, VyrTopData* data, VyrBody* profile, const VyrMathAxis& axis, double startAngle,
                double endAngle, unsigned char shiftSeam);

protected:
  // One that stands beside the axis by no more than the resolution, or reaches over it, is moved onto it.
  VyrBody* SweepProf(VyrGeoFactory* factory) override;
  // Also where it touches the axis.
  std::vector<VyrCrvParam> FindCuts(const VyrEdge& edge) const override;
  // Faces of a shell that meet at the axis may run on along one curve from there, each with an edge of its own.
  std::vector<std::pair<VyrEdge*, VyrEdge*>> FindDoubles() const override;
  void MakeSelfSafe() override;
  VyrBody* SweepCnt(VyrGeoFactory* factory) override;
  bool IsDegenerate(const VyrDomain* domain) const override;
  bool IsDegenerate(const VyrCell* cell) const override { return onAxis_.Contains(cell); }
  void PostGeoExtrude() override;

private:
  double GetTurn() const;
  bool IsNumericallyClosed() const;
  VyrMathVector FindWayToAxis() const;
  void CollectOnAxis(const VyrDomain& domain, double tolerance);
  bool HasChain(const VyrDomain& wire) const;
  void PairVertices();

  // What the two halves of the center make of one profile edge.
  struct Halves {
    VyrSweepBRepCell *first, *second;
  };
  // Those that are flat, and the edges between them.
  std::vector<Halves> FindFlatHalves(VyrCellHashTable& between) const;

  double start_, end_;
  bool isFull_;
  VyrCellHashTable onAxis_;
};

#pragma once
#include "VyrGeoSolutions.h"
#include "VyrSkillValue.h"

class VyrExactDouble;

// Where a curve meets a surface inside both limits, in rising parameter of the curve; its ends count when they lie on
// the surface. A part of the curve that runs in the surface is a stretch.
class VyrIntersectionCrvSur : public VyrGeoSolutions {
public:
  VYR_META_CLASS(VyrIntersectionCrvSur, VyrGeoSolutions)
  VyrIntersectionCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* curve,
                        VyrSurface* surface);
  ~VyrIntersectionCrvSur() override;

  // Another curve against the same surface, of which all that earlier runs have found out is used again.
  void SetCurve(VyrCurve* curve, const VyrCrvLimits& limits);
  // False when nothing in the box comes near the surface.
  bool MayMeet(const VyrMathBox& box);

private:
  void Solve() override;
  void FindDouble();

  // Of the surface, with its own pieces; null where it has none. Made anew with the pieces of the surface.
  std::unique_ptr<VyrExactDouble> double_;
  std::unique_ptr<VyrPieceTree> treeOfDouble_;
  std::shared_ptr<VyrPieceTree> known_;
};

VyrIntersectionCrvSur* VyrCreateIntersection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrCurve* curve, VyrSurface* surface,
                                             VyrSkillValue skill = VyrSkillAdvanced);

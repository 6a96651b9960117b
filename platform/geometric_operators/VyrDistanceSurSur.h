#pragma once
#include "VyrGeoSolutions.h"
#include "VyrSkillValue.h"

class VyrIntersectionSurSurWithInits;

// All local minima of the distance between two surfaces inside both limits and below the maximum distance: 0 where they
// cross, borders left out. Surfaces at one distance along a curve give a stretch with a p-curve on each.
class VyrDistanceSurSur : public VyrGeoSolutions {
public:
  VYR_META_CLASS(VyrDistanceSurSur, VyrGeoSolutions)
  VyrDistanceSurSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* s1, VyrSurface* s2);

  ~VyrDistanceSurSur() override;
  // The present stretch on either surface: where they cross, or touch along a line.
  VyrPCurve* GetPCurve(int which = 1) override;
  // The surfaces are at one distance along a line or all over a part: one place, or that line, answers for all, and no
  // other minima were looked for.
  bool AreSideBySide() const { return areSideBySide_; }

private:
  void Solve() override;
  bool SolveParallel();
  bool AddCrossings();

  bool areSideBySide_ = false;
  std::vector<VyrGeoPlace> touches_;                          // single places where they meet
  std::unique_ptr<VyrIntersectionSurSurWithInits> crossing_;  // the surfaces meet: their common curves
};

// Types 0 and 2 both mean minima.
VyrDistanceSurSur* VyrCreateDistance(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* s1,
                                     VyrSurface* s2, int type, VyrSkillValue skill = VyrSkillAdvanced);

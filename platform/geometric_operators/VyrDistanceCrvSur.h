#pragma once
#include "VyrGeoSolutions.h"
#include "VyrSkillValue.h"

// All local minima of the distance between a curve and a surface inside both limits and below the maximum distance: 0
// at crossings, the curve's ends included, none where the surface's border alone is nearest.
class VyrDistanceCrvSur : public VyrGeoSolutions {
public:
  VYR_META_CLASS(VyrDistanceCrvSur, VyrGeoSolutions)
  VyrDistanceCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* curve,
                    VyrSurface* surface);
  // Searches from these places only. GetDiagnostic answers 7 when none of them leads to a minimum.
  void SetInits(int count, const double* t, const double* u, const double* v);
  void ResetInits();
  int GetDiagnostic() const override;

private:
  void Solve() override;
  void FindMinima(VyrPieceTree& curve, VyrPieceTree& surface, std::vector<VyrGeoPlace>& places,
                  std::vector<VyrGeoStretch>& stretches) const;

  struct Init {
    double t, u, v;
  };
  std::vector<Init> inits_;
  bool hasInits_ = false;
  int diagnostic_ = 0;
};

// Types 0 and 2 both mean minima.
VyrDistanceCrvSur* VyrCreateDistance(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* curve,
                                     VyrSurface* surface, int type, VyrSkillValue skill = VyrSkillAdvanced);

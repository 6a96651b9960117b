#pragma once
#include "VyrNurbsBasis.h"
#include "VyrPCurve.h"

// Every other p-curve: what intersections, projections and parallels leave on a surface. The parameter runs over the
// knots.
class VyrPNurbsCurve : public VyrPCurve {
 public:
  VYR_META_CLASS(VyrPNurbsCurve, VyrPCurve)
  VyrPNurbsCurve(VyrGeoFactory* factory, VyrSurface* surface, const VyrNurbsBasis& basis, const VyrNurbsPoles& poles);
  int GetTypeId() const override { return 0x3770004; }

  const VyrNurbsBasis& GetBasis() const { return basis_; }
  const VyrNurbsPoles& GetPoles() const { return poles_; }

  void EvalUVAt(double t, int order, VyrPCrvEvalLocal& result) const override;
  bool Extend(const VyrCrvLimits& wanted) override;
  void GetBreaks(double low, double high, std::vector<double>& breaks) const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

 protected:
  void GetMaxRange(double& low, double& high) const override;
  void GetPieceBox(double low, double high, double& lowU, double& lowV, double& highU, double& highV) const override;

 private:
  VyrNurbsBasis basis_;
  VyrNurbsPoles poles_;
};

#pragma once
#include "VyrNurbsBasis.h"
#include "VyrPCurve.h"

// Every other p-curve: what intersections, projections and parallels leave on a surface. The parameter runs over the
// knots of its basis: those given to the factory, stretched to about the length of the curve in space.
class VyrPNurbsCurve : public VyrPCurve {
public:
  VYR_META_CLASS(VyrPNurbsCurve, VyrPCurve)
  VyrPNurbsCurve(VyrGeoFactory* factory, VyrSurface* surface, const VyrNurbsBasis& basis, const VyrNurbsPoles& poles);
  static constexpr int kTypeId = 0x3770004;
  int GetTypeId() const override { return kTypeId; }

  const VyrNurbsBasis& GetBasis() const { return basis_; }
  const VyrNurbsPoles& GetPoles() const { return poles_; }
  // Goes on in place along another curve, from where that one begins or ends within this one with the same derivative.
  // Old parameters keep their places. False, and nothing changed, unless both are cubics without weights.
  bool GoOnAlong(const VyrPNurbsCurve& other);

  void GetKnots(double low, double high, std::vector<double>& knots) const override;
  void EvalUVAt(double t, int order, VyrPCrvEvalLocal& result) const override;

protected:
  void GetMaxRange(double& low, double& high) const override;
  void Grow(double& low, double& high) override;
  VyrSurLimits GetPieceBox(double low, double high) const override;
  VyrPCurve* CreateMapped(VyrGeoFactory* factory, VyrSurface* target, const VyrMathTransformation2D& map,
                          double& paramScale) const override;

private:
  bool IsPlainCubic() const;

  VyrNurbsBasis basis_;
  VyrNurbsPoles poles_;
};

#pragma once
#include "VyrCurve.h"
#include "VyrNurbsBasis.h"

// Every other curve in space, ellipses included. The parameter runs over the knots of its basis: those given to the
// factory, stretched to about the length of the curve. Extended in place it gains spans outside the old knots.
class VyrNurbsCurve : public VyrCurve {
public:
  VYR_META_CLASS(VyrNurbsCurve, VyrCurve)
  VyrNurbsCurve(VyrGeoFactory* factory, const VyrNurbsBasis& basis, const VyrNurbsPoles& poles);
  static constexpr int kTypeId = 0x3600003;
  int GetTypeId() const override { return kTypeId; }

  const VyrNurbsBasis& GetBasis() const { return basis_; }
  const VyrNurbsPoles& GetPoles() const { return poles_; }

  void EvalAt(double t, int order, VyrCrvEvalLocal& result) const override;
  void GetKnots(double low, double high, std::vector<double>& knots) const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

protected:
  void GetMaxRange(double& low, double& high) const override;
  void Grow(double& low, double& high) override;
  void AddPieceTo(VyrMathBox& box, double low, double high) const override;
  bool HasSamePoles(const VyrCurve& other, const VyrMathTransformation& move) const override;

private:
  VyrNurbsBasis basis_;
  VyrNurbsPoles poles_;
};

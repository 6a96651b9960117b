#pragma once
#include <memory>

#include "VyrNurbsBasis.h"
#include "VyrSurface.h"

class VyrSplineBounds;

// Parameters are the knots. Directions count 1 for U and 2 for V, poles from 1.
class VyrNurbsSurface : public VyrSurface {
public:
  VYR_META_CLASS(VyrNurbsSurface, VyrSurface)
  // Poles with u running fastest, all weights positive.
  VyrNurbsSurface(VyrGeoFactory* factory, const VyrNurbsBasis& u, const VyrNurbsBasis& v, VyrNurbsPoles poles);
  static constexpr int kTypeId = 0x6070004;
  int GetTypeId() const override { return kTypeId; }

  int GetDegree(int direction) const { return GetBasis(direction).GetDegree(); }
  // Closes smoothly on itself.
  bool IsPeriodic(int direction) const;
  void GetKnots(int direction, VyrRawColldouble& knots, VyrRawCollint& multiplicities) const {
    GetBasis(direction).GetKnots(knots, multiplicities);
  }
  int GetNbPoles(int direction) const { return GetBasis(direction).GetNbPoles(); }
  VyrMathPoint GetPole(int i, int j) const;
  // 1 when not rational.
  double GetWeight(int i, int j) const;
  const VyrNurbsBasis& GetBasis(int direction) const;
  // Bounds of its parts and their derivatives, gathered when first asked for.
  std::shared_ptr<const VyrSplineBounds> GetBounds() const;

  void EvalAt(double u, double v, int order, VyrSurDerivatives& result) const override;
  double GetPeriod(int direction) const override;
  void GetBreaks(int direction, double low, double high, std::vector<double>& breaks) const override;
  bool GetNbArcs(int& arcsU, int& arcsV) const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

protected:
  VyrSurLimits Grow(const VyrSurLimits& wanted) override;
  void AddPieceTo(VyrMathBox& box, const VyrSurLimits& piece) const override;
  bool IsSameShape(const VyrSurface& other, const VyrMathTransformation& move,
                   VyrMathTransformation2D* paramMap) const override;

private:
  const VyrNurbsPole& At(int i, int j) const { return poles_[i + j * u_.GetNbPoles()]; }
  // From 1; throws outside the net.
  const VyrNurbsPole& FindPole(int i, int j) const;
  // Measures what follows from the poles.
  void Update();
  bool IsPointed(int direction, bool isHigh) const;
  void GrowSide(int direction, bool isHigh, double wanted);

  VyrNurbsBasis u_, v_;
  VyrNurbsPoles poles_;
  mutable std::shared_ptr<const VyrSplineBounds> bounds_;
  bool isRational_ = false, isClosed_[2] = {false, false};
};

#pragma once
#include "VyrLaw.h"

// Smooth law through points of growing parameter, exact there: pieces of degree five with continuous curvature.
// Derivatives that are not imposed come from the points around.
class VyrInterpolatedLaw : public VyrLaw {
public:
  VYR_META_CLASS(VyrInterpolatedLaw, VyrLaw)
  VyrInterpolatedLaw(VyrGeoFactory* factory, int count, const double* parameters, const double* values);
  static constexpr int kTypeId = 0x13000002;
  int GetTypeId() const override { return kTypeId; }

  // Imposed at single points, counted from 0 as created.
  void SetFirstDerivative(int point, double value);
  void SetSecondDerivative(int point, double value);
  // Law of a closed wire over [s, s + 1]: the ends join smoothly and any parameter is wrapped by 1.
  void SetPeriodic(int on);
  void Scale(double factor) override;

protected:
  VyrLaw* Copy(VyrGeoFactory* factory) const override;

private:
  struct Knot {
    double parameter, value, first, second;
    bool hasFirst = false, hasSecond = false;
  };
  void Interpolate();

  std::vector<Knot> knots_;
};

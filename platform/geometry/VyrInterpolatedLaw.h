#pragma once
#include "VyrLaw.h"

// Smooth law through points of growing parameter, exact there: pieces of degree five with continuous curvature.
// Derivatives that are not imposed make the law as calm as the points allow, and keep it monotone where the points are.
class VyrInterpolatedLaw : public VyrLaw {
public:
  VYR_META_CLASS(VyrInterpolatedLaw, VyrLaw)
  // Two or more points.
  VyrInterpolatedLaw(VyrGeoFactory* factory, int count, const double* parameters, const double* values);
  static constexpr int kTypeId = 0x13000002;
  int GetTypeId() const override { return kTypeId; }

  // Imposed at single points, counted from 0 as created.
  void SetFirstDerivative(int point, double value);
  void SetSecondDerivative(int point, double value);
  // Law of a closed wire over [s, s + 1]: the ends join smoothly and any parameter is wrapped by 1.
  void SetPeriodic(int on);
  void Scale(double factor) override;
  VyrLaw* Copy(VyrGeoFactory* factory) const override;
  VyrLaw* CopyPart(VyrGeoFactory* factory, double from, double to) const override;

private:
  struct Knot {
    double parameter, value;
    double derivatives[2] = {0, 0};
    bool isImposed[2] = {false, false};
  };
  using VyrLaw::VyrLaw;
  void Impose(int point, int derivative, double value);
  void Interpolate();
  void SolveDerivatives();
  bool IsMonotoneAt(std::size_t interval) const;
  void KeepMonotone();

  std::vector<Knot> knots_;
};

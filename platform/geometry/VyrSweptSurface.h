#pragma once
#include "VyrSurface.h"

// Common part of extrusions and revolutions: one direction of the parameter plane runs along a profile curve, with the
// curve's own parameters. The profile stays the very object that was given, and grows with the surface.
class VyrSweptSurface : public VyrSurface {
public:
  VYR_META_CLASS(VyrSweptSurface, VyrSurface)

  VyrCurve* GetProfile() const { return profile_; }

  double GetPeriod(int direction) const override;
  void GetBreaks(int direction, double low, double high, std::vector<double>& breaks) const override;
  void GetChildren(VyrListPtrVyrGeometry& children, int mask = 16) const override;

protected:
  VyrSweptSurface(VyrGeoFactory* factory, VyrCurve* profile, int profileDirection);

  // Position (from the origin of the model) and derivatives of the profile. A closed one goes round beyond its ends.
  void EvalProfile(double t, int order, VyrMathVector d[VyrSurDerivatives::kMaxOrder + 1]) const;
  VyrMathPoint EvalProfilePoint(double t) const;
  // Cuts a wanted range to what the profile reaches.
  void GrowProfile(double& low, double& high);
  // After the move the profiles run through the same places, the other one at `factor` times the parameters. That is 1,
  // or the scale of the move, as profiles count in knots or in lengths.
  bool IsSameProfile(const VyrSweptSurface& other, const VyrMathTransformation& move, double factor) const;
  void AddProfileTo(VyrMathBox& box, double low, double high) const;
  // An image comes back to its start only where the original does: that may have taken a part of a curve which has been
  // limited to its whole turn since.
  void CloseAs(const VyrSweptSurface& original) { isClosed_ = original.isClosed_; }

  VyrCurve* profile_;

private:
  int profileDirection_;
  bool isClosed_;
};

#pragma once
#include <vector>

#include "VyrGeometry.h"

// Real function of one real parameter, made of polynomial pieces that follow one another; it may jump between them.
// Beyond its range it keeps its end values. Distance laws give a length; mapping laws take an edge's curve parameter to
// the parameter of the distance law.
class VyrLaw : public VyrGeometry {
public:
  VYR_META_CLASS(VyrLaw, VyrGeometry)
  static constexpr int kTypeId = 0x10000001;
  int GetTypeId() const override { return kTypeId; }

  // Side 0 is the value from the left, 1 from the right: at a jump they differ.
  double Eval(double t, int side = 1) const;
  // True extremes over the whole range, equal for a constant law.
  void GetExtrema(double& least, double& greatest) const;
  // May be infinite.
  void GetParameterRange(double& start, double& end) const;
  // All parameters with that value within the tolerance, rising, each once; answers their number. A stretch that stays
  // at the value counts with its start.
  int Solve(double value, double tolerance, VyrRawColldouble& parameters) const;
  // Its pieces as laws, in order; a plain law gives itself.
  virtual void GetPieces(VyrRawCollPV& laws);
  // Multiplies the values.
  virtual void Scale(double factor);
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

  // Polynomial of degree five in the distance from its start.
  struct Piece {
    double start, end;
    double coefficients[6];

    double Eval(double t, int derivative = 0) const;
  };
  const std::vector<Piece>& GetPolynomials() const { return pieces_; }

protected:
  using VyrGeometry::VyrGeometry;
  // A free copy of the same kind, in a factory or outside.
  virtual VyrLaw* Copy(VyrGeoFactory* factory) const = 0;
  friend class VyrCompositeLaw;
  friend class VyrLawUtilities;
  friend class VyrGeoFactory;

  std::vector<Piece> pieces_;
  bool periodic_ = false;
};

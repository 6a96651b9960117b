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
  // Where a mapping takes t. At an end of the mapping's range a jump of this law is left to its neighbour.
  double EvalThrough(const VyrLaw& mapping, double t) const;
  // True extremes over the whole range, equal for a constant law.
  void GetExtrema(double& least, double& greatest) const;
  // May be infinite.
  void GetParameterRange(double& start, double& end) const;
  // Appends all parameters with that value within the tolerance, rising, each once, and answers their number. A stretch
  // that stays at the value counts once.
  int Solve(double value, double tolerance, VyrRawColldouble& parameters) const;
  // Its pieces as laws, in order; a plain law gives itself.
  virtual void GetPieces(VyrRawCollPV& laws) { laws.Append(this); }
  // Multiplies the values.
  virtual void Scale(double factor);
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

  // Polynomial of degree five in the distance from its start.
  struct Piece {
    double start, end;
    double coefficients[6];

    double Eval(double t) const;
    // Value of the first, second and higher derivatives.
    double EvalDerivative(int order, double t) const;
  };
  const std::vector<Piece>& GetPolynomials() const { return pieces_; }

  // Which of value and parameter are lengths, for a change of scale.
  struct ScaleOption {
    int value = 0, parameter = 0, third = 0;
  };
  void SetScaleOption(const ScaleOption& option) { scaleOption_ = option; }
  const ScaleOption& GetScaleOption() const { return scaleOption_; }

  // An independent law of the same kind, in a factory or, with null, outside any.
  virtual VyrLaw* Copy(VyrGeoFactory* factory) const = 0;
  // The same for a part of the range.
  virtual VyrLaw* CopyPart(VyrGeoFactory* factory, double from, double to) const = 0;

protected:
  using VyrGeometry::VyrGeometry;
  void CopyContent(const VyrLaw& source);

  std::vector<Piece> pieces_;
  bool isPeriodic_ = false;

private:
  const Piece& FindPiece(double& t, int side) const;

  ScaleOption scaleOption_;
};

#pragma once
#include <vector>

#include "VyrGeometry.h"
#include "VyrIsoParameter.h"
#include "VyrMathPoint.h"
#include "VyrMathVector.h"
#include "VyrSurLimits.h"

struct VyrSurEvalLocal {
  VyrMathPoint point;
  VyrMathVector du, dv, duu, duv, dvv;
};

// Partial derivatives at one place: (i, j) is the i-th one in u and the j-th in v, (0, 0) the point itself.
class VyrSurDerivatives {
public:
  static constexpr int kMaxOrder = 4;

  VyrMathVector& operator()(int i, int j) { return values_[GetIndex(i, j)]; }
  const VyrMathVector& operator()(int i, int j) const { return values_[GetIndex(i, j)]; }
  VyrMathPoint GetPoint() const { return VyrMathO + values_[0]; }

private:
  static constexpr int GetIndex(int i, int j) { return (i + j) * (i + j + 1) / 2 + j; }

  VyrMathVector values_[(kMaxOrder + 1) * (kMaxOrder + 2) / 2];
};

// Any surface. Compared by address: faces cut from one face share it. Parameters are lengths or near them. A surface
// grows in place: old parameters keep their points, limits read afterwards are larger. Directions count 1 for U and 2
// for V.
class VyrSurface : public VyrGeometry {
public:
  VYR_META_CLASS(VyrSurface, VyrGeometry)
  static constexpr int kTypeId = 0x6000002;
  int GetTypeId() const override { return kTypeId; }
  int GetDimension() const override { return 2; }

  // `command` is a sum of 1 (point), 2 (first) and 8 (second derivatives); the others stay as they were. Exact, also
  // outside the limits: canonical surfaces simply go on, NURBS continue their end polynomials.
  void Eval(const VyrSurParam& at, int command, VyrSurEvalLocal& result) const;
  VyrMathPoint EvalPoint(const VyrSurParam& at) const;
  // Not normalised; at a pole they vanish or are parallel.
  void EvalFirstDerivatives(const VyrSurParam& at, VyrMathVector& du, VyrMathVector& dv) const;
  // Unit du x dv, at a pole its limit. False where there is none (a cone's apex); the output then stays as it was.
  virtual bool EvalNormal(const VyrSurParam& at, VyrMathVector& normal) const;
  // All derivatives up to an order, by plain numbers: for engines that evaluate by the thousand. Every surface knows
  // order 3. Offsets need one more of their reference surface, which all have but sweeps of curves on offsets.
  virtual void EvalAt(double u, double v, int order, VyrSurDerivatives& result) const = 0;

  // Present domain, always finite; one period in a closed direction.
  VyrSurLimits GetLimits() const { return limits_; }
  // Largest domain without an extension.
  VyrSurLimits GetMaxLimits() const { return maxLimits_; }
  // Inside the maximal ones, else a VyrKroInputError.
  void SetLimits(const VyrSurLimits& limits);
  // Grows both domains in place, never over a seam, pole or apex. False when it fell short.
  bool Extend(const VyrSurLimits& wanted);
  // Closes on itself over its maximal limits.
  bool IsClosedU() const { return GetPeriod(1) > 0; }
  bool IsClosedV() const { return GetPeriod(2) > 0; }
  // Extent of one turn in a closed direction, else 0.
  virtual double GetPeriod(int direction) const;
  // Parameters strictly inside the range at which a derivative may jump, in order.
  virtual void GetBreaks(int direction, double low, double high, std::vector<double>& breaks) const;
  // Spans between knots; false for a surface without knots.
  virtual bool GetNbArcs(int& arcsU, int& arcsV) const;

  // Foot of a point. Planes and canonical surfaces answer for any point: 1, or 2 on a seam (the parameter then lies
  // exactly on a bound and the other side is one period away), 3 at a cone's apex or a sphere's pole, 0 beyond an apex.
  // Closed directions are brought into the limits. Other surfaces search the nearest place inside their limits and
  // answer 0 when that does not converge. Never throws.
  virtual int GetParam(const VyrMathPoint& point, VyrSurParam& param) const;
  // Inside the limits: a start for a search.
  VyrSurParam GetDefaultParam() const { return limits_.GetParam(0.5, 0.5); }
  // Expresses a parameter of the basic surface on this one; tells whether anything changed.
  bool Rebind(VyrSurParam& param) const;
  // Apart in the parameter plane: the two sides of a seam are distinct.
  bool AreDistinct(const VyrSurParam& a, const VyrSurParam& b) const;
  // Distance of the two points in space.
  double GetDistance(const VyrSurParam& a, const VyrSurParam& b) const;

  bool GetBoundingBox(VyrMathBox& box) const override;
  // Of a part; holds it wholly.
  bool GetBoundingBox(VyrMathBox& box, const VyrSurLimits* part) const;
  // The canonical surface beneath a fillet or chamfer surface, with the same parameters; else the surface itself.
  virtual VyrSurface* GetBasicSurface() const { return const_cast<VyrSurface*>(this); }
  // Same place in space after the move, whatever the limits and the parametrisation. The map leads from this surface's
  // parameters to the other's. No when in doubt.
  bool IsSameSurface(const VyrSurface* other, const VyrMathTransformation* move = nullptr,
                     VyrMathTransformation2D* paramMap = nullptr) const;
  // The move maps the whole unlimited surface onto itself. No when in doubt.
  bool IsInvariant(const VyrMathTransformation& move) const;
  // New mathematical line or circle through the parameter, deleted by the caller; null for another shape.
  virtual VyrMathCurve* CreateIsoCurve(const VyrSurParam& at, VyrIsoParameter kind) const;
  // Direction of a fillet's circular sections; none for other surfaces.
  virtual VyrIsoParameter GetIsoParameter() const { return VyrIsoNone; }

protected:
  using VyrGeometry::VyrGeometry;
  // First limits of a new surface.
  void SetDomain(const VyrSurLimits& domain);
  // Grows the shape towards a domain that contains the present one, and answers the domain that it then has.
  virtual VyrSurLimits Grow(const VyrSurLimits& wanted) = 0;
  virtual void AddPieceTo(VyrMathBox& box, const VyrSurLimits& piece) const = 0;
  // The general search for GetParam.
  int FindNearest(const VyrSurLimits& limits, const VyrMathPoint& point, VyrSurParam& param) const;
  // A parameter beyond the limits of a closed direction, whole turns back. The limits themselves stay.
  double GoRound(int direction, double t) const;
  // Brings a parameter of a closed direction into the limits. True on the seam; it is then exactly the low one.
  bool FitToPeriod(int direction, double& t, double tolerance) const;
  // For basic surfaces. No when a map is wanted and there is none, as between spheres with different poles.
  virtual bool IsSameShape(const VyrSurface& other, const VyrMathTransformation& move,
                           VyrMathTransformation2D* paramMap) const;

private:
  VyrSurLimits limits_, maxLimits_;
};

#pragma once
#include <memory>

#include "VyrForward.h"
#include "VyrGeoView.h"
#include "VyrTracer.h"

// The plane, cylinder, cone, sphere or torus that a NURBS surface draws, as solids from other systems have them: it has
// the closed forms that the spline lacks. Its lines of constant parameter are those of the spline, so that each
// parameter of the one follows from one of the other. Belongs to no factory.
class VyrExactDouble {
public:
  // Over the range of the view. Null for surfaces of another shape or kind, and for those with other lines.
  static std::unique_ptr<VyrExactDouble> Make(const VyrSurface& surface, const VyrGeoView& view, double tolerance);
  ~VyrExactDouble();

  VyrSurface* GetSurface() const { return surface_.get(); }
  std::shared_ptr<const VyrGeoView> MakeView() const;
  // Puts u and v of one in the place of those of the other; with derivatives for nodes, of which `first` is that of u.
  void LeadToSpline(double* at, double* derivatives = nullptr) const;
  void LeadToSpline(VyrTraceNode& node, int first) const { LeadToSpline(node.x + first, node.dx + first); }
  void LeadFromSpline(VyrTraceNode& node, int first) const;

private:
  class Scale;

  VyrExactDouble();

  std::unique_ptr<VyrSurface> surface_;
  VyrGeoRange range_;
  std::unique_ptr<Scale> scales_[2];  // by the direction on the double
  int onSpline_[2] = {0, 1};          // the direction there
};

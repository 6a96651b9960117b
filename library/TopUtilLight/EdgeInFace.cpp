/*
 * Decides from parameters alone whether an edge runs through the inside of a face whose border is
 * a rectangle in u and v. The ends of the edge are first placed on the face; then the parameter
 * box of the p-curve between them is held against the sides of the rectangle, and ends near a side
 * must hang on the border. A version level chooses between two sets of rules, and both answer 0
 * whenever the case cannot be settled this way, so 0 does not mean that the edge lies outside. Two
 * smaller helpers compare the ends of an edge on a face and measure how far another curve lies
 * from a point of a given one.
 */
#include "EdgeInFace.h"

#include <limits>
#include <optional>

#include "TopologicalBasic.h"
#include "VyrCrvLimits.h"
#include "VyrCylinder.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFilletSurface.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionCrvSur.h"
#include "VyrIntersectionCurve.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrMathPlane.h"
#include "VyrOffsetSurface.h"
#include "VyrPCircle.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrScratch.h"
#include "VyrTolerance.h"
#include "VyrTopologicalOperator.h"
#include "VyrTorus.h"
#include "VyrVertex.h"

namespace {

// Ends that near, in units of the resolution, have the same parameter.
constexpr double kSameParameter = 100.0;

// Looks at the basic surface, so the kind beneath a derived surface counts. A null surface is not
// simple.
bool IsSimpleSurface(const VyrSurface* surface) {
  const VyrSurface* basic = surface ? surface->GetBasicSurface() : nullptr;
  return basic && (basic->IsATypeOf(VyrPlane::kTypeId) || basic->IsATypeOf(VyrCylinder::kTypeId) ||
                   basic->IsATypeOf(VyrTorus::kTypeId));
}

// The ends of an edge on a face.
struct EndsOnFace {
  // Null marks the whole object as unusable: places and box may only be read after a test of this
  // pointer.
  VyrPCurve* pcurve = nullptr;
  VyrVertex* vertices[2] = {nullptr, nullptr};
  VyrCrvParam params[2];
  VyrSurParam places[2];

  EndsOnFace(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrFace* face) {
    edge->GetVertices(vertices[0], vertices[1]);
    for (int i = 0; i < 2; ++i) {
      if (vertices[i]) {
        TopologicalBasic::GetGeometryOn(configuration, vertices[i], edge, face, params[i], pcurve);
      }
      // One missing end is enough to give up, as the box needs both parameters.
      if (!vertices[i] || !pcurve) {
        pcurve = nullptr;
        return;
      }
      places[i] = pcurve->EvalSurParam(params[i]);
    }
  }
  // Covers the curve between the ends and not just the two places, so a bulge towards a side shows
  // up in it.
  VyrSurLimits GetBox() const {
    const VyrCrvLimits range(params[0], params[1]);
    return pcurve->GetParamBox(&range);
  }
};

// A vertex hangs on the border when it bounds the face itself or lies on a cell that does, such as
// the middle of a border edge. If the support cannot be determined, the answer is no.
bool HangsOnBorder(VyrTopologicalOperator& op, VyrVertex* vertex, VyrFace* face) {
  if (vertex->IsBounding(face)) return true;
  try {
    const VyrCell* support = op.GetCellSupport(vertex, face);
    return support && support->IsBounding(face);
  } catch (const VyrError&) {
    return false;
  }
}

struct Rectangle {
  // Index 0 is u and 1 is v, which lets the tests treat both directions in one loop.
  double low[2], high[2];  // u and v

  explicit Rectangle(const VyrSurLimits& limits) { limits.GetExtremities(low[0], low[1], high[0], high[1]); }
};

// Looks at an edge against the sides of the face's rectangle.
class InsideTest {
public:
  // Ends and limits are held by reference and have to outlive the test.
  InsideTest(VyrTopologicalOperator& op, VyrFace* face, const EndsOnFace& ends, const VyrSurLimits& limits)
      : op_(op), face_(face), ends_(ends), limits_(limits), rectangle_(limits) {}

  bool Test(const VyrEdgeCurve& curve) {
    // The order matters: the tolerances are needed to find the touched sides, and the later steps
    // read the flags set there.
    if (!SetTolerances() || !FindTouchedSides()) return false;
    // An isoparametric line from one side to the opposite one needs no look at the box.
    if (CrossesFromSideToSide()) return true;
    const VyrSurLimits box = ends_.GetBox();
    // Here the smaller of the two tolerances applies, so the box may hardly reach over a side.
    if (!limits_.IsContaining(box, paramResolution_)) return false;
    // A box that keeps clear of all sides by the larger tolerance settles the matter; only a
    // closer one needs the look at the curve's shape.
    if (limits_.IsContaining(box, -paramTolerance_)) return true;
    return HasKnownShape(curve) && KeepsOffSides(Rectangle(box));
  }

private:
  // Lengths become parameter distances by the surface's derivatives in the middle.
  bool SetTolerances() {
    VyrMathVector du, dv;
    face_->GetSurface()->EvalFirstDerivatives(limits_.GetParam(0.5, 0.5), du, dv);
    const double u = du.Norm(), v = dv.Norm();
    const VyrTolerance& tolerance = face_->GetTolerance();
    // Where a derivative nearly vanishes, a length has no usable counterpart in parameters, and
    // the division below would blow up.
    if (std::min(u, v) <= tolerance.GetSmallLength()) return false;
    // The shorter derivative gives the larger parameter distance. With a resolution of 0.001 and
    // derivatives of length 10 and 2, the tolerance is 0.0005 and the resolution 0.0001.
    paramTolerance_ = tolerance.GetResolution() / std::min(u, v);
    paramResolution_ = tolerance.GetResolution() / std::max(u, v);
    return true;
  }

  // False when an end touches a side without hanging on the face's border. Once the first end touches one, the second
  // must hang on the border too: an edge that stops inside the face does not cut it.
  bool FindTouchedSides() {
    // Not reset between the ends, which is what carries the demand from the first end over to the
    // second.
    bool touches = false;
    for (int end = 0; end < 2; ++end) {
      const double place[2] = {ends_.places[end].GetU(), ends_.places[end].GetV()};
      for (int d = 0; d < 2; ++d) {
        // A place beyond the side counts as touching too. An end in a corner sets a flag in both
        // directions.
        if (place[d] < rectangle_.low[d] + paramTolerance_) touches = atLow_[d] = true;
        if (place[d] > rectangle_.high[d] - paramTolerance_) touches = atHigh_[d] = true;
      }
      if (touches && !HangsOnBorder(op_, ends_.vertices[end], face_)) return false;
    }
    return true;
  }

  bool CrossesFromSideToSide() const {
    if (!ends_.pcurve->IsATypeOf(VyrPLine::kTypeId) || ends_.pcurve->GetIsoParameter() == VyrIsoNone) return false;
    for (int d = 0; d < 2; ++d) {
      // In a rectangle of 0 to 10 by 0 to 5, a line at v = 3 from u = 0 to u = 10 touches both u
      // sides and no v side. At v = 0 it would run along the border, and the flag in the other
      // direction rules it out.
      if (atLow_[d] && atHigh_[d] && !atLow_[1 - d] && !atHigh_[1 - d]) return true;
    }
    return false;
  }

  // Only for simple curves does the box tell where they run.
  bool HasKnownShape(const VyrEdgeCurve& curve) const {
    const VyrPCurve* other = nullptr;
    for (int i = 1; i <= curve.GetNbCurves(); ++i) {
      const VyrCurve* member = curve.GetCurve(i);
      if (member == ends_.pcurve || !member->IsATypeOf(VyrPCurve::kTypeId)) continue;
      // Exactly one p-curve besides the one on this face is wanted; with none or with several the
      // shape counts as unknown.
      if (other) return false;
      other = static_cast<const VyrPCurve*>(member);
    }
    const bool isSimple = ends_.pcurve->IsATypeOf(VyrPLine::kTypeId) || ends_.pcurve->IsATypeOf(VyrPCircle::kTypeId);
    return other && (isSimple || IsSimpleSurface(other->GetSurface()));
  }

  bool KeepsOffSides(const Rectangle& box) const {
    for (int d = 0; d < 2; ++d) {
      // A side that no end touches must not be reached by the box either: with ends at u = 2 and 3
      // and a tolerance of 0.0005, a curve that bulges to u = 0.0001 comes too near to a side at
      // 0.
      if (!atLow_[d] && std::abs(rectangle_.low[d] - box.low[d]) < paramTolerance_) return false;
      if (!atHigh_[d] && std::abs(rectangle_.high[d] - box.high[d]) < paramTolerance_) return false;
      // A box this thin at a touched side means that the edge runs along the side instead of
      // leading away from it.
      if ((atLow_[d] || atHigh_[d]) && box.high[d] - box.low[d] < paramTolerance_) return false;
    }
    return true;
  }

  VyrTopologicalOperator& op_;
  VyrFace* face_;
  const EndsOnFace& ends_;
  const VyrSurLimits& limits_;
  Rectangle rectangle_;
  double paramTolerance_ = 0.0, paramResolution_ = 0.0;
  // Collected over both ends, by direction; they do not tell which end touches.
  bool atLow_[2] = {false, false}, atHigh_[2] = {false, false};
};

// The edge lies between a plane and the fillet or offset surface that carries the face.
bool JoinsFilletAndPlane(const VyrEdgeCurve& curve, const VyrFace& face) {
  if (!curve.IsATypeOf(VyrIntersectionCurve::kTypeId) || curve.GetNbCurves() != 2) return false;
  const VyrSurface* surfaces[2];
  for (int i = 0; i < 2; ++i) {
    const VyrCurve* member = curve.GetCurve(i + 1);
    if (!member->IsATypeOf(VyrPCurve::kTypeId)) return false;
    surfaces[i] = static_cast<const VyrPCurve*>(member)->GetSurface();
  }
  // If the first surface is not the face's, the second is assumed to be, and the return below
  // checks that.
  const int own = surfaces[0] == face.GetSurface() ? 0 : 1;
  const bool isBlend =
      surfaces[own]->IsATypeOf(VyrFilletSurface::kTypeId) || surfaces[own]->IsATypeOf(VyrOffsetSurface::kTypeId);
  return surfaces[own] == face.GetSurface() && isBlend && surfaces[1 - own]->IsATypeOf(VyrPlane::kTypeId);
}

}  // namespace

unsigned char IsEdgeInsideFace(VyrSoftwareConfiguration* configuration, VyrTopologicalOperator& op, VyrEdge* edge,
                               VyrFace* face) {
  // Missing arguments take this way as well; the older rules answer them with 0.
  if (!configuration || !edge || !face || !VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_FastSplitEdge)) {
    return IsEdgeInsideFacePreviousVersion(configuration, op, edge, face);
  }
  VyrSurLimits limits;
  if (!IsSimpleSurface(face->GetSurface()) || !TopologicalBasic::IsRectangularShape(configuration, face, limits)) {
    return 0;
  }
  // Named objects, because the test only refers to them.
  const EndsOnFace ends(configuration, edge, face);
  return ends.pcurve && InsideTest(op, face, ends, limits).Test(*edge->GetCurve());
}

unsigned char IsEdgeInsideFacePreviousVersion(VyrSoftwareConfiguration* configuration, VyrTopologicalOperator& op,
                                              VyrEdge* edge, VyrFace* face) {
  VyrSurLimits limits;
  if (!edge || !face || !TopologicalBasic::IsRectangularShape(configuration, face, limits)) return 0;
  const EndsOnFace ends(configuration, edge, face);
  if (!ends.pcurve) return 0;
  const double tolerance = kSameParameter * edge->GetTolerance().GetResolution();
  const Rectangle rectangle(limits);
  const double places[2][2] = {{ends.places[0].GetU(), ends.places[0].GetV()},
                               {ends.places[1].GetU(), ends.places[1].GetV()}};
  // Both ends at the same u or v on a side suggest an edge along the border. The first direction
  // in which the ends agree decides, and the other is then not looked at.
  for (int d = 0; d < 2; ++d) {
    if (std::abs(places[0][d] - places[1][d]) >= tolerance) continue;
    const bool isOnSide =
        std::abs(places[0][d] - rectangle.low[d]) < tolerance || std::abs(places[0][d] - rectangle.high[d]) < tolerance;
    if (isOnSide) return 0;
    break;
  }
  // Unlike the newer rules, these do not accept isoparametric lines.
  if (ends.pcurve->IsATypeOf(VyrPLine::kTypeId) && ends.pcurve->GetIsoParameter() != VyrIsoNone) return 0;
  if (!JoinsFilletAndPlane(*edge->GetCurve(), *face)) return 0;
  if (!limits.IsContaining(ends.GetBox())) return 0;
  for (int d = 0; d < 2; ++d) {
    // The next step draws the rectangle in by the tolerance on each side: with a tolerance of
    // 0.01, a width of 0.02 would leave nothing inside.
    if (rectangle.high[d] - rectangle.low[d] <= 2.0 * tolerance) return 0;
  }
  for (int i = 0; i < 2; ++i) {
    // An end well inside may stand free; one near a side has to hang on the border.
    if (!limits.IsContaining(ends.places[i], -tolerance) && !HangsOnBorder(op, ends.vertices[i], face)) return 0;
  }
  return 1;
}

// Compares only the two ends, so a curve that bows out between them is flagged too. At most one
// flag is set, and u goes first when the ends agree in both directions.
void CheckVtxIsopar(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrFace* face, unsigned char& uIso,
                    unsigned char& vIso) {
  uIso = vIso = 0;
  if (VyrIsMissing({configuration, edge, face})) return;
  const EndsOnFace ends(configuration, edge, face);
  if (!ends.pcurve) return;
  const double tolerance = kSameParameter * edge->GetTolerance().GetResolution();
  if (std::abs(ends.places[0].GetU() - ends.places[1].GetU()) < tolerance) {
    uIso = 1;
  } else if (std::abs(ends.places[0].GetV() - ends.places[1].GetV()) < tolerance) {
    vIso = 1;
  }
}

unsigned char EdgeMatchingWithX(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* curve,
                                VyrCrvParam& first, VyrCrvParam& second, double ratio, VyrCurve* other,
                                VyrCrvLimits& otherLimits, int& count, double& distance) {
  count = 0;
  // Keeps this value when there is no crossing, so the distance means something only if the count
  // is at least 1.
  distance = std::numeric_limits<double>::max();
  if (VyrIsMissing({factory, configuration, curve, other})) return 0;
  VyrCrvParam at;
  at.SetParam(ratio, first, second);
  const VyrMathPoint point = curve->EvalPoint(at);
  // The plane stands square to the curve at the chosen point, so the other curve is measured
  // straight across and not along the curve.
  const VyrScratch<VyrPlane> square(factory, factory->CreatePlane(VyrMathPlane(point, curve->EvalFirstDerivative(at))));
  VyrIntersectionCrvSur crossings(factory, configuration, other, square.Get());
  crossings.SetLimits(otherLimits, 1);
  crossings.Run();
  // Within its limits the other curve may cross the plane several times; the loop keeps the
  // distance of the nearest crossing, and the count reports them all.
  count = crossings.GetNumberOfPoints();
  crossings.BeginningPoint();
  while (crossings.NextPoint()) distance = std::min(distance, crossings.GetMathPoint(1).DistanceTo(point));
  return count >= 1;
}

/*
 * Finds where one end of an edge goes when its curve is prolonged to a plane, a target wire or a
 * length, and registers that new end. Reach searches the curve, extends it where needed and sets
 * newEnd_, or returns the key of an error. Run relies on that value, so it may follow only a Reach
 * that returned null. Ways are measured from from_ in the sense of direction_, and on a closed
 * curve they continue past its ends.
 */
#include "VyrxtEdgeCurveExtOp.h"

#include <optional>

#include "VyrBody.h"
#include "VyrCurveClosure.h"
#include "VyrDomain.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrExtrapolCurve.h"
#include "VyrHomotopyCrvSur.h"
#include "VyrIntersectionCrvCrv.h"
#include "VyrIntersectionCrvSur.h"
#include "VyrIsAtLevel.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathCircle.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrScratch.h"
#include "VyrVertex.h"
#include "VyrWithReason.h"
#include "VyrxtContext.h"
#include "VyrxtEdgeCurveRep.h"
#include "VyrxtPoecRep.h"
#include "VyrxtVertexRep.h"

namespace {
[[noreturn]] void ThrowSelfIntersection(std::source_location place = std::source_location::current()) {
  throw VyrTopOpInError("TopOpInExtrapolWireSelfIntersection_ERR_6055", "VyrQuillon", place);
}
}  // namespace

// With edge ends at 0 and 5, growing at end 1 gives direction 1, at end 0 it gives -1. The value
// is computed from from_ and farEnd_, so the class has to declare these two before direction_.
VyrxtEdgeCurveExtOp::VyrxtEdgeCurveExtOp(VyrxtContext* context, VyrxtEdgeCurveRep* curve, const VyrEdge& edge,
                                         const VyrCrvParam (&places)[2], int end, double length,
                                         VyrSoftwareConfiguration* configuration)
    : VyrxtOp(context, context->GetOperations()),
      curveRep_(curve),
      curve_(curve->GetEdgeCurve()),
      edge_(edge),
      extremity_(end == 0 ? edge.GetStartVertex() : edge.GetEndVertex()),
      from_(places[end]),
      farEnd_(places[1 - end]),
      direction_(farEnd_ < from_ ? 1 : -1),
      length_(length),
      configuration_(configuration) {}

void VyrxtEdgeCurveExtOp::SetWireTarget(const VyrBody* wire) {
  for (const VyrDomain* const domain : VyrDomainsOf(wire)) {
    for (int k = 1; domain->GetDimension() == 1 && k <= domain->GetNbCells(); ++k) {
      const auto* const edge = static_cast<const VyrEdge*>(domain->GetCell(k));
      // The limits go along, so that a hit on the target's curve outside its edge does not count.
      targets_.push_back({edge->GetCurve(), edge->GetLimits()});
    }
  }
  if (targets_.empty()) throw VyrWithReason(VyrTopOpInError("TopOpInInvalidDimension"), "the target has no wire");
}

const char* VyrxtEdgeCurveExtOp::Reach() {
  std::optional<VyrScratch<VyrPlane>> made;
  if (!plane_ && targets_.empty()) {
    const VyrMathVector way = GetWayOut();
    VyrGeoFactory* const factory = GetContext()->GetFactory();
    // A length becomes a plane square to the tangent, so it is measured straight ahead and not
    // along the curve. On a circle of radius 10, length 6 ends at an angle of 0.6435, an arc of
    // about 6.44.
    made.emplace(factory, factory->CreatePlane(VyrMathPlane(curve_->EvalPoint(from_) + way * length_, way)));
    plane_ = made->Get();
  }
  const bool isHomotopy = plane_ && VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_ExtrapG2OfWire_Homotopy);
  return isHomotopy ? ExtendByHomotopy() : ExtendUpToTarget();
}

void VyrxtEdgeCurveExtOp::Run() {
  if (closes_) CreateClosurePoint();
  // Checked before the new vertex is registered, so a refused way adds no grown end.
  RefuseSelfIntersection();

  auto* const end = new VyrxtVertexRep(GetContext(), nullptr);
  // The replaced vertex marks this end as grown; RefuseSelfIntersection looks for it when another
  // end is run.
  end->SetReplacedVertex(extremity_);
  new VyrxtPoecRep(GetContext(), newEnd_, nullptr, curveRep_, end, extremity_);
}

const char* VyrxtEdgeCurveExtOp::ExtendByHomotopy() {
  const auto reach = [this](const VyrCrvParam& from) {
    VyrHomotopyCrvSur homotopy(GetContext()->GetFactory(), configuration_.get(), plane_, curve_, from, direction_);
    homotopy.Run();
    if (homotopy.GetDiagnostic() == 0) homotopy.GetResultParam(newEnd_);
    return homotopy.GetDiagnostic();
  };
  constexpr int kCloses = 4, kEnds = 16;
  int diagnostic = reach(from_);
  if (diagnostic == 0) {
    // From the end of a closed curve the way has gone on at its other end.
    closes_ = direction_ * (newEnd_.GetParam() - from_.GetParam()) < 0;
    return nullptr;
  }
  // A mark with a plane has length 0 and skips the circle; its plane is fixed.
  if (length_ > GetContext()->GetResolution() && ExtendAlongCircle()) return nullptr;
  if (diagnostic & kCloses) {
    const VyrCrvLimits whole = curve_->GetLimits();
    // Starts again from the limit to which the way leads. Success there means that the way passes
    // the closure point.
    diagnostic = reach(direction_ == 1 ? whole.GetHigh() : whole.GetLow());
    closes_ = diagnostic == 0;
    if (closes_) return nullptr;
  } else if (IntersectPlane(plane_, Part::kAhead)) {
    return nullptr;
  }
  return diagnostic & kEnds ? "TopOpInExtrapolWire_ERR_7111" : "TopOpInExtrapolUpTo_ERR_7106";
}

const char* VyrxtEdgeCurveExtOp::ExtendUpToTarget() {
  // The edge may use only part of its curve, so the target can lie on what is already there.
  if (FindTarget(Part::kAhead)) return nullptr;
  double length = length_;
  if (length == 0) {
    const VyrMathVector normal = plane_->GetNormal();
    // Distance to the plane over the slope of the way out: 10 at slope 0.5 gives 20. Length 0
    // comes from a mark with a plane, so plane_ is set here.
    length = (plane_->GetOrigin() - curve_->EvalPoint(from_)) * normal / (GetWayOut() * normal);
  }
  // A circle bends away from the plane: up to a quarter turn for the length of its radius.
  const double reach = length * (plane_ && GetCircleData() ? VyrPIBY2 : 1.05);
  VyrExtrapolCurve(GetContext()->GetFactory(), curve_, from_, reach, direction_, configuration_.get())
      .RunAsFarAsItGoes();
  if (FindTarget(Part::kAhead)) return nullptr;
  if (plane_ && ExtendAlongCircle()) return nullptr;
  const VyrCurveClosure closure(curve_, curve_->GetLimits());
  // Past the closure comes last, after the way ahead has failed even on the extended curve. Going
  // on there demands a G2 closure.
  if (closure.IsG0() && FindTarget(Part::kRound)) {
    if (!closure.IsG2()) throw VyrTopOpInError("TopOpInExtrapolWireNonIsotopology_ERR_6053");
    closes_ = true;
    return nullptr;
  }
  return VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_ExtrapUpTo_CircleTreatment)
             ? "TopOpInExtrapolUpTo_ERR_7106"
             : "TopOpInExtrapolWireCurvatureProblem_ERR_6054";
}

bool VyrxtEdgeCurveExtOp::ExtendAlongCircle() {
  const std::unique_ptr<VyrMathCircle> circle = GetCircleData();
  // Below a radius, a plane at that distance still cuts the circle, so the plain search can deal
  // with it.
  if (!circle || length_ < circle->GetRadius()) return false;
  // A quarter turn is as far as a plane at the distance of a radius leads; from there on the length counts.
  const double beyond = length_ / circle->GetRadius() - 1;
  // The turn and the edge's own angle together must stay below a full circle, or the end would run
  // into the edge.
  if (beyond + VyrPIBY2 >= Vyr2PI - edge_.GetLength() / circle->GetRadius()) ThrowSelfIntersection();
  VyrMathVector inwards = circle->GetCenter() - curve_->EvalPoint(from_);
  inwards.Normalize();
  // This is the direction of travel at the wanted point, and the plane goes through the centre. It
  // cuts the circle at the opposite point too, but there the travel is against the normal and
  // IntersectPlane drops it.
  const VyrMathVector normal = inwards * std::cos(beyond) - GetWayOut() * std::sin(beyond);
  VyrGeoFactory* const factory = GetContext()->GetFactory();
  const VyrScratch<VyrPlane> plane(factory, factory->CreatePlane(VyrMathPlane(circle->GetCenter(), normal)));
  if (IntersectPlane(plane.Get(), Part::kAhead)) return true;
  if (!IntersectPlane(plane.Get(), Part::kRound)) return false;
  closes_ = true;
  return true;
}

// Both limits of the curve get the same new vertex, so the edges before and after the closure join
// there. It replaces no vertex and so does not count as a grown end.
void VyrxtEdgeCurveExtOp::CreateClosurePoint() {
  auto* const vertex = new VyrxtVertexRep(GetContext(), nullptr);
  const VyrCrvLimits whole = curve_->GetLimits();
  for (const VyrCrvParam& end : {whole.GetLow(), whole.GetHigh()})
    new VyrxtPoecRep(GetContext(), end, nullptr, curveRep_, vertex, extremity_);
}

// The way to the new end must not lead over an edge of the wire on the same curve, nor over what another end has grown.
// Arcs of one circle may have a curve each.
void VyrxtEdgeCurveExtOp::RefuseSelfIntersection() const {
  const VyrBody* const body = GetContext()->GetBody();
  const double way = GetWayTo(newEnd_), small = curve_->GetTolerance().GetParametricTolerance();
  const VyrCrvParam halfway = GetParamAhead(way / 2);
  const auto isSame = [&](const VyrEdgeCurve* curve) {
    return curve == curve_ || curve == edge_.GetCurve() || curve_->IsSameCurve(curve);
  };
  const auto refuse = [&](const VyrEdgeCurve* curve, VyrCrvParam end) {
    // A place on another curve is first carried over to this one; if it does not lie on it, it
    // cannot be in the way.
    if (curve != curve_ && !curve_->GetParam(curve->EvalPoint(end), end)) return;
    const double there = GetWayTo(end), least = curve == curve_ ? small : GetContext()->GetResolution();
    // Touching at the start or at the new end is allowed. With a way of 5 and a margin of 0.01,
    // places between 0.01 and 4.99 are refused.
    if (there > least && there < way - least) ThrowSelfIntersection();
  };
  const VyrxtChainMaster* const curves = GetContext()->GetEdgeCurveReps();
  for (VyrxtAlgoElt* it = PrevElt(curves, nullptr); it; it = PrevElt(curves, it)) {
    const auto* const curve = static_cast<const VyrxtEdgeCurveRep*>(it);
    if (!isSame(curve->GetEdgeCurve())) continue;
    for (const VyrxtPoecRep* const other : curve->GetPoecReps()) {
      if (other->GetVertexRep()->GetReplacedVertex()) refuse(curve->GetEdgeCurve(), other->GetParam());
    }
  }
  for (const VyrDomain* const domain : VyrDomainsOf(body)) {
    for (int k = 1; domain->GetDimension() == 1 && k <= domain->GetNbCells(); ++k) {
      const auto* const edge = static_cast<const VyrEdge*>(domain->GetCell(k));
      if (!isSame(edge->GetCurve())) continue;
      VyrCrvParam ends[2];
      edge->GetEndParams(ends[0], ends[1]);
      for (const VyrCrvParam& end : ends) refuse(edge->GetCurve(), end);
      // One that runs along the whole way ends nowhere on it.
      VyrCrvParam at = halfway;
      const bool isThere = edge->GetCurve() == curve_ || edge->GetCurve()->GetParam(curve_->EvalPoint(halfway), at);
      // A way of almost no length has its middle at the edge's own end and would be refused
      // without the test against small.
      if (isThere && way / 2 > small && edge->GetLimits().IsContaining(at)) ThrowSelfIntersection();
    }
  }
}

// ---- What is met first

bool VyrxtEdgeCurveExtOp::FindTarget(Part part) {
  return plane_ ? IntersectPlane(plane_, part) : IntersectTargetCurves(part);
}

// On a closed curve from 0 to 10, going up from 6, ahead is 6 to 10 and round is 0 to 6; going
// down they change places. An open curve has no part round.
bool VyrxtEdgeCurveExtOp::GetLimitsOf(Part part, VyrCrvLimits& limits) const {
  const VyrCrvLimits whole = curve_->GetLimits();
  if (part == Part::kRound && !IsClosed()) return false;
  const bool isUp = (direction_ == 1) == (part == Part::kAhead);
  limits = isUp ? VyrCrvLimits(from_, whole.GetHigh()) : VyrCrvLimits(whole.GetLow(), from_);
  return true;
}

// The wire has to leave by the side to which the normal points.
bool VyrxtEdgeCurveExtOp::IntersectPlane(VyrPlane* plane, Part part) {
  VyrCrvLimits limits;
  if (!GetLimitsOf(part, limits)) return false;
  const std::unique_ptr<VyrIntersectionCrvSur> crossing(
      VyrCreateIntersection(GetContext()->GetFactory(), configuration_.get(), curve_, plane, VyrSkillAdvanced));
  crossing->SetLimits(limits);
  crossing->Run();
  std::vector<VyrCrvParam> met;
  crossing->BeginningPoint();
  while (crossing->NextPoint()) {
    const VyrCrvParam at = crossing->GetCurveParam();
    const double passage = curve_->EvalFirstDerivative(at) * plane->GetNormal() * direction_;
    // The small negative margin lets in a place where the curve merely touches the plane.
    if (passage > -curve_->GetTolerance().GetSmallLength()) met.push_back(at);
  }
  return TakeFirst(met);
}

bool VyrxtEdgeCurveExtOp::IntersectTargetCurves(Part part) {
  VyrCrvLimits limits;
  if (!GetLimitsOf(part, limits)) return false;
  // On a closed curve the edge itself comes last. A target that meets it at its far end was a stop once.
  const double small = curve_->GetTolerance().GetParametricTolerance();
  const bool stopsAtFarEnd = !VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_ExtrapG2OfWire_CheckIntersection);
  // On a closed curve from 0 to 10 with an edge from 2 to 6, growing up from 6 reaches the far end
  // after a way of 6. Hits beyond that lie on the edge itself.
  const double most = IsClosed() ? GetWayTo(farEnd_) + (stopsAtFarEnd ? small : -small) : VyrMathInfinite;
  std::vector<VyrCrvParam> met;
  for (const Target& target : targets_) {
    const std::unique_ptr<VyrIntersectionCrvCrv> crossing(
        VyrCreateIntersection(GetContext()->GetFactory(), configuration_.get(), curve_, target.curve));
    crossing->SetLimits(limits, 1);
    crossing->SetLimits(target.limits, 2);
    crossing->Run();
    crossing->BeginningPoint();
    while (crossing->NextPoint()) {
      if (GetWayTo(crossing->GetCurveParam()) < most) met.push_back(crossing->GetCurveParam());
    }
  }
  return TakeFirst(met);
}

// Nearest by way, not by parameter, as the two differ going down or past the closure. With nothing
// met, newEnd_ keeps its value.
bool VyrxtEdgeCurveExtOp::TakeFirst(const std::vector<VyrCrvParam>& met) {
  if (met.empty()) return false;
  newEnd_ = *std::min_element(met.begin(), met.end(),
                              [this](const VyrCrvParam& a, const VyrCrvParam& b) { return GetWayTo(a) < GetWayTo(b); });
  return true;
}

double VyrxtEdgeCurveExtOp::GetWayTo(const VyrCrvParam& param) const {
  const double way = direction_ * (param.GetParam() - from_.GetParam());
  // A slightly negative way counts as the start itself, not as a full turn. On a closed curve from
  // 0 to 10, going up from 9 to 2 gives -7, and adding 10 makes 3.
  if (way > -curve_->GetTolerance().GetParametricTolerance() || !IsClosed()) return way;
  const VyrCrvLimits whole = curve_->GetLimits();
  return way + whole.GetHigh().GetParam() - whole.GetLow().GetParam();
}

// The reverse of GetWayTo: from 9 upwards by 3 gives 12, which is outside 0 to 10 and becomes 2.
VyrCrvParam VyrxtEdgeCurveExtOp::GetParamAhead(double way) const {
  const VyrCrvLimits whole = curve_->GetLimits();
  VyrCrvParam param = from_;
  param.SetParam(from_.GetParam() + direction_ * way);
  const double round = whole.GetHigh().GetParam() - whole.GetLow().GetParam();
  if (IsClosed() && !whole.IsContaining(param)) param.SetParam(param.GetParam() - direction_ * round);
  return param;
}

// ---- What kind of curve it is

bool VyrxtEdgeCurveExtOp::IsClosed() const {
  return VyrCurveClosure(curve_, curve_->GetLimits()).IsG0();
}

std::unique_ptr<VyrMathCircle> VyrxtEdgeCurveExtOp::GetCircleData() const {
  std::unique_ptr<VyrMathCurve> shape(curve_->GetMathCurve());
  // A curve of another kind is deleted with shape on return; a circle passes to the caller.
  if (!dynamic_cast<VyrMathCircle*>(shape.get())) return nullptr;
  return std::unique_ptr<VyrMathCircle>(static_cast<VyrMathCircle*>(shape.release()));
}

VyrMathVector VyrxtEdgeCurveExtOp::GetWayOut() const {
  VyrMathVector way = curve_->EvalFirstDerivative(from_) * direction_;
  // Callers multiply the result by lengths, so it has to be a unit vector; a zero derivative gives
  // no direction and throws.
  if (way.Normalize() == 0) throw VyrTopOpIntError(13, "TopOpIntShell");
  return way;
}

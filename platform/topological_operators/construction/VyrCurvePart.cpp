/*
 * Prepares pieces of curves, each with limits and a sense, for making edges, and makes the edges.
 * VyrSettleCurveParts rejects unusable parts and halves those that end where they start, so that
 * each part left runs between two separate places. VyrWriteCurveParts puts parts on a stream, and
 * VyrMakeEdge turns one into an edge between two given vertices.
 */
#include "VyrCurvePart.h"

#include "TopoDebugTools.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrVertex.h"
#include "VyrWithReason.h"

VyrMathPoint VyrCurvePart::GetEnd(bool last) const {
  // With sense 1 the last end is the high limit. With sense -1 the part runs backwards, so its
  // last end is the low limit and its first the high one.
  return curve->EvalPoint(last == (sense == 1) ? limits.GetHigh() : limits.GetLow());
}

// ---- Parts that edges can be made from

namespace {

bool AreOnePlace(const VyrCurve& curve, const VyrCrvParam& a, const VyrCrvParam& b, double tolerance) {
  return curve.EvalPoint(a).DistanceTo(curve.EvalPoint(b)) <= tolerance;
}

bool IsInside(const VyrCurvePart& part, const VyrCrvParam& at, double tolerance) {
  // Comparing with the low end is enough, because this is asked only of parts whose two ends are
  // one place.
  return part.limits.IsContaining(at) && !AreOnePlace(*part.curve, at, part.limits.GetLow(), tolerance);
}

}  // namespace

void VyrSettleCurveParts(std::vector<VyrCurvePart>& parts, double tolerance, const VyrCrvParam& cut) {
  // The new list replaces the old one only at the end, so a throw on the way leaves the caller's
  // parts unchanged.
  std::vector<VyrCurvePart> settled;
  for (const VyrCurvePart& part : parts) {
    const VyrCrvParam low = part.limits.GetLow(), high = part.limits.GetHigh();
    if (part.limits.GetState() != 0 || !part.curve->GetMaxLimits().IsContaining(part.limits, tolerance)) {
      throw VyrWithReason(VyrTopOpInError(10, "TopOpInInvalidGeometry"), "limits reach beyond their curve");
    }
    if (!AreOnePlace(*part.curve, low, high, tolerance)) {
      settled.push_back(part);
      continue;
    }
    VyrCrvParam at;
    at.SetParam(0.5, part.limits);
    // Equal ends mean either a closed curve or a tiny one, and the middle tells which. On a full
    // circle of radius 5 it lies 10 from the start; if it too falls on the start, the part is
    // rejected.
    if (AreOnePlace(*part.curve, low, at, tolerance))
      throw VyrWithReason(VyrTopOpInError(10, "TopOpInInvalidGeometry"), "a curve is shorter than the resolution");
    if (IsInside(part, cut, tolerance)) at = cut;
    // The halves keep the running order of the part. Limits 0 to 10 cut at 3 give 0 to 3, then 3
    // to 10 for sense 1, but 3 to 10, then 0 to 3 for sense -1, where the part starts at 10.
    VyrCurvePart first = part, second = part;
    (part.sense == 1 ? first : second).limits = VyrCrvLimits(low, at);
    (part.sense == 1 ? second : first).limits = VyrCrvLimits(at, high);
    settled.insert(settled.end(), {first, second});
  }
  parts = std::move(settled);
}

// ---- Records and edges

void VyrWriteCurveParts(VyrKroStream& stream, const std::vector<VyrCurvePart>& parts) {
  // The writer takes separate arrays, so entry i of all three must describe the same part.
  std::vector<VyrCurve*> curves;
  std::vector<VyrCrvLimits> limits;
  std::vector<short> senses;
  for (const VyrCurvePart& part : parts) {
    curves.push_back(part.curve);
    limits.push_back(part.limits);
    senses.push_back(part.sense);
  }
  TopoDebugTools::WriteCurvesToStream(stream, static_cast<int>(parts.size()), curves.data(), limits.data(),
                                      senses.data());
}

VyrEdge* VyrMakeEdge(VyrBody* into, const VyrCurvePart& part, VyrVertex* start, VyrVertex* end) {
  VyrGeoFactory* const factory = into->GetFactory();
  const bool isEdgeCurve = part.curve->IsATypeOf(VyrEdgeCurve::kTypeId);
  VyrEdgeCurve* const curve = isEdgeCurve ? static_cast<VyrEdgeCurve*>(part.curve)
                                          : factory->CreateEdgeCurve({part.curve}, &part.limits, nullptr);
  if (!curve)
    throw VyrWithReason(VyrTopOpInError(10, "TopOpInInvalidGeometry"),
                        "a curve has no part between the ends of its edge");
  // A newly made edge curve has limits of its own, and the end points below must be given in its
  // parameters, not in those of the curve it was made from.
  const VyrCrvLimits limits = isEdgeCurve ? part.limits : curve->GetLimits();
  VyrEdge* const edge = into->CreateEdge(curve, part.sense);
  const bool runsUp = part.sense == 1;
  // The start vertex goes where the edge begins in its running direction: the low limit for sense
  // 1, the high limit for sense -1. This agrees with GetEnd, so vertices placed at those ends fit.
  edge->AddBoundingCell(start, 1,
                        factory->CreatePointOnEdgeCurve(curve, curve, runsUp ? limits.GetLow() : limits.GetHigh()));
  edge->AddBoundingCell(end, -1,
                        factory->CreatePointOnEdgeCurve(curve, curve, runsUp ? limits.GetHigh() : limits.GetLow()));
  return edge;
}

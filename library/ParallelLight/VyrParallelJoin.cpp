#include "VyrParallelJoin.h"

#include <algorithm>

#include "ParallelJunction.h"
#include "PlaceOnWire.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCurveLength.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrScratch.h"
#include "VyrSelectCurveParallelTool.h"
#include "VyrShellGaps.h"
#include "VyrTopDistanceTool.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// Unit tangent along the guide at the corner, of the curve from which its parallel was taken; without a tool that of
// the edge.
VyrMathVector EvalCornerTangent(VyrTopData& topData, VyrDistanceTool* tool, VyrBody* support, VyrBody* guide,
                                int side) {
  short sense = 1;
  VyrEdge* const edge = GetJunctionEdge(guide, side, &sense);
  VyrCrvParam start, end;
  edge->GetEndParams(start, end);
  const VyrCrvParam at = (side == 1) == (sense == 1) ? start : end;
  VyrMathVector tangent;
  if (tool) {
    VyrCurve* curve = nullptr;
    short orientation = 1;
    VyrSelectCurveParallelTool(support->GetFactory(), &topData, guide, support, tool)
        .GetCurve(edge, curve, orientation);
    if (curve) tangent = curve->EvalFirstDerivative(edge->GetCurve()->ConvertParam(at, curve)) * orientation;
  }
  if (tangent.Normalize() == 0 && edge->GetTangent(at, tangent)) tangent *= sense;
  return tangent;
}

// A vertex that has no link to the wire counts where the wire is nearest.
PlaceOnWire FindNearestPlace(VyrGeoFactory* factory, VyrTopData& topData, VyrVertex* vertex, VyrBody* body) {
  PlaceOnWire nearest = FindPlaceOnWire(vertex, body);
  if (nearest.edge && !nearest.at.IsUnset()) return nearest;
  const VyrDomain* const wire = body->GetDomain(1);
  double least = factory->GetInfinite();
  for (int i = 1; i <= wire->GetNbCells(); ++i) {
    PlaceOnWire place;
    place.position = i;
    place.edge = static_cast<VyrEdge*>(wire->GetCell(i, &place.orientation));
    const std::unique_ptr<VyrDistanceMinPtCrv> measure(
        VyrCreateDistanceMinLim(factory, topData.GetSoftwareConfiguration(), vertex->GetMathPoint(),
                                place.edge->GetCurve(), place.edge->GetLimits(), VyrSkillBasic));
    if (!measure || measure->GetDistance() < 0 || measure->GetDistance() >= least) continue;
    least = measure->GetDistance();
    place.at = measure->GetCurveParam();
    nearest = place;
  }
  return nearest;
}

// Along the first wire of the body from the given end; negative when there is no answer.
double MeasureAlongWire(VyrGeoFactory* factory, VyrTopData& topData, VyrVertex* vertex, VyrBody* body, int end) {
  const auto* const wire = VyrAs<VyrWire>(body->GetDomain(1));
  if (!wire) return -1;
  const PlaceOnWire place = FindNearestPlace(factory, topData, vertex, body);
  if (!place.edge || place.at.IsUnset()) return -1;
  const bool fromStart = end == 1;
  VyrCrvParam first, last;
  place.edge->GetEndParams(first, last);
  const VyrCrvParam from = (place.orientation == 1) == fromStart ? first : last;
  double length = VyrGetCurveLength(*place.edge->GetCurve(), from.GetParam(), place.at.GetParam());
  for (int i = 1; i <= wire->GetNbCells(); ++i) {
    if (fromStart ? i < place.position : i > place.position)
      length += static_cast<VyrEdge*>(wire->GetCell(i))->GetLength();
  }
  return length;
}

}  // namespace

ConvexValue Convexity(VyrTopData* topData, VyrDistanceTool* tool, VyrBody* support, VyrBody* guide0, VyrBody* guide1,
                      VyrBody* piece0, VyrBody* piece1, int, int mode) {
  constexpr int kThickWire = 3, kTangency = 4;
  if (VyrIsMissing({topData, support, guide0, guide1, piece0 ? piece0 : piece1})) return ConvexJunction;
  if (!support->GetFactory()) throw VyrTopOpInError("TopOpInNULL", "VyrQuillon");
  const VyrEdge *const edge0 = GetJunctionEdge(guide0, 0), *const edge1 = GetJunctionEdge(guide1, 1);
  const VyrVertex* const end0 = piece0 ? GetJunctionVertex(piece0, 0) : nullptr;
  const VyrVertex* const end1 = piece1 ? GetJunctionVertex(piece1, 1) : nullptr;
  if (VyrIsMissing({edge0, edge1}) || (piece0 && !end0) || (piece1 && !end1)) return ConvexJunction;
  if (edge0->GetCurve() == edge1->GetCurve()) return ConvexJunction;

  VyrTopData silent(topData->GetSoftwareConfiguration());
  const auto isAtLevel = [&](int level) { return VyrIsAtLevel(silent.GetSoftwareConfiguration(), level); };
  if (!isAtLevel(VyrKroVersionLevel_Parallel_CurveConsistency)) tool = nullptr;
  const VyrMathVector arriving = EvalCornerTangent(silent, tool, support, guide0, 0);
  const VyrMathVector leaving = EvalCornerTangent(silent, tool, support, guide1, 1);
  // In the gap of an edge the guides end on both sides of it, and so do their parallels: only how they turn counts, and
  // what opens no farther than the gap is wide is no corner.
  VyrVertex *const corner0 = GetJunctionVertex(guide0, 0), *const corner1 = GetJunctionVertex(guide1, 1);
  const VyrMathPoint place1 = GetJunctionPlace(guide1, 1);
  const VyrMathVector jump = corner0 == corner1 ? place1 - GetJunctionPlace(guide0, 0) : VyrMathVector();
  const VyrMathPoint place0 = GetJunctionPlace(guide0, 0) + jump;
  const double resolution = support->GetFactory()->GetResolution();
  if (end0 && end1 && end0->GetMathPoint().DistanceTo(end1->GetMathPoint()) < resolution) return ConcaveJunction;
  const VyrMathPoint image0 = end0 ? end0->GetMathPoint() + jump : end1->GetMathPoint();
  const VyrMathPoint image1 = end1 ? end1->GetMathPoint() : image0;
  if (const VyrTopDistanceTool* const onShell = VyrTopDistanceTool::CastToTopDistanceTool(tool)) {
    const auto turn = onShell->FindTurn(support, corner1, arriving, leaving);
    // Straight on, as over a fold, the pieces meet by themselves, but for those at the foot of a round wall.
    if (turn && std::abs(*turn) > support->GetTolerance().GetAngularTolerance())
      return *turn > 0 ? ConvexJunction : ConcaveJunction;
  }
  // How far each piece reaches over the square end of the other guide.
  const double over0 = (place0 - image1) * arriving, over1 = (image0 - place1) * leaving;
  const double least =
      jump.Norm() > resolution ? -std::min(jump.Norm(), VyrGetGapUnder(corner0, support)) : -jump.Norm();
  const bool isShort0 = over0 < least, isShort1 = over1 < least;
  // The line leaves the shell's side there, as at the foot of a block: what has ended goes on about the corner.
  const bool isFolded = jump.Norm() <= resolution && std::abs(end0 ? over1 : over0) < resolution;
  if (!end0 || !end1) return isFolded || (end0 ? isShort1 : isShort0) ? ConvexJunction : ConcaveJunction;
  if (isShort0 && isShort1) return ConvexJunction;
  // Half a turn, as at the foot of a wall: both end square to both guides, on opposite sides of the corner.
  const bool areSquare = std::abs(over0) < resolution && std::abs(over1) < resolution;
  if (areSquare && (image0 - place0) * (image1 - place1) < 0) return ConvexJunction;
  const bool isMixed = isShort0 || isShort1;
  if (isMixed && mode == kTangency && isAtLevel(VyrKroVersionLevel_Parallel_IR_817153_Fixes)) return MixedJunction;
  if (mode != kThickWire) return isMixed ? ConvexJunction : ConcaveJunction;
  // Where the wire turns back, both end square to it but for rounding.
  const bool reachesOver = (over0 > resolution && over1 > resolution) || (image0 - image1) * leaving > resolution;
  return reachesOver ? ConcaveJunction : ConvexJunction;
}

void SearchFirstSolution(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* candidates, VyrBody* wireA,
                         VyrBody* wireB, int endA, int endB, VyrBody*& solution) {
  enum Nearer : int { kUnknown = 0, kBest = 1, kNew = 2, kBoth = 3 };
  solution = candidates;
  if (!candidates || !candidates->GetNbDomains()) return;
  solution = nullptr;
  if (VyrIsMissing({factory, topData, VyrAs<VyrWire>(wireA ? wireA->GetDomain(1) : nullptr),
                    VyrAs<VyrWire>(wireB ? wireB->GetDomain(1) : nullptr)})) {
    return;
  }
  const bool firstWireDecides = VyrIsAtLevel(topData->GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_R20SP2);
  VyrBody* const wires[] = {wireA, wireB};
  const int ends[] = {endA, endB};
  VyrVertex* best[] = {nullptr, nullptr};
  for (VyrDomain* const candidate : VyrDomainsOf(candidates)) {
    VyrVertex* found[] = {nullptr, nullptr};
    int nearer[] = {kNew, kNew};
    if (candidate->GetDimension() == 1) {
      VyrVertex *first = nullptr, *last = nullptr;
      candidate->GetExtremities(first, last);
      // A closed one has no end at which the wires could first meet.
      if (candidate->IsClosed()) continue;
      for (const int k : {0, 1}) {
        auto* const wire = static_cast<VyrWire*>(wires[k]->GetDomain(1));
        const int which = CompareLengthsToVertices(factory, topData, wire, ends[k], first, last);
        if (which != 1 && which != 2) return;
        found[k] = which == 1 ? first : last;
      }
    } else {
      found[0] = found[1] = VyrAs<VyrVertex>(candidate->GetCell(1));
      if (!found[0]) return;
    }
    for (const int k : {0, 1}) {
      auto* const wire = static_cast<VyrWire*>(wires[k]->GetDomain(1));
      if (best[k]) nearer[k] = CompareLengthsToVertices(factory, topData, wire, ends[k], best[k], found[k]);
    }
    if (nearer[0] == kBoth) nearer[0] = nearer[1] == kBoth ? kBest : nearer[1];
    if (nearer[1] == kBoth) nearer[1] = nearer[0];
    const bool agree = nearer[0] == nearer[1];
    if (nearer[0] == kNew && (agree || firstWireDecides)) {
      best[0] = found[0], best[1] = found[1];
    } else if (!agree || nearer[0] == kUnknown) {
      return;
    }
  }
  if (best[0]) solution = MakeVertexBody(factory, best[0]);
}

int CompareLengthsToVertices(VyrGeoFactory* factory, VyrTopData* topData, VyrWire* wire, int end, VyrVertex* first,
                             VyrVertex* second) {
  if (VyrIsMissing({factory, topData, wire, first, second})) return 0;
  VyrTopData silent(topData->GetSoftwareConfiguration());
  const VyrScratch<VyrBody> body(factory, factory->CreateBody());
  body.Get()->AddDomain(wire, 3);
  const double toFirst = MeasureAlongWire(factory, silent, first, body.Get(), end);
  const double toSecond = MeasureAlongWire(factory, silent, second, body.Get(), end);
  if (toFirst < 0 || toSecond < 0) return 0;
  if (std::abs(toFirst - toSecond) < factory->GetResolution()) return 3;
  return toFirst < toSecond ? 1 : 2;
}

double ComputeLength(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* vertex, VyrBody* wire, int end) {
  VyrVertex* const place = GetJunctionVertex(vertex, 0);
  if (VyrIsMissing({factory, topData, wire, place})) return -1;
  VyrTopData silent(topData->GetSoftwareConfiguration());
  return MeasureAlongWire(factory, silent, place, wire, end);
}

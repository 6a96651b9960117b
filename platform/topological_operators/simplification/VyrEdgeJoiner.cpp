/*
 * Removes a vertex at which exactly two edges meet smoothly and puts one edge in their place.
 * Remove first tests the vertex, then tries to stretch the first edge along the curve that both
 * share, and failing that builds a new curve of the same shape: a line, a circle, or the
 * intersection of the two adjoining surfaces. The joined edge runs in the direction of the first
 * one, and Ends carries that direction through all steps. Loops and journals change only in
 * Replace, which runs once the joined edge exists.
 */
#include "VyrEdgeJoiner.h"

#include <array>

#include "VyrBody.h"
#include "VyrCircle.h"
#include "VyrCurveLength.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionExtension.h"
#include "VyrKroJournalList.h"
#include "VyrLine.h"
#include "VyrLyingLinks.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrResultCurves.h"
#include "VyrSubstitution.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

// Without a domain the whole body counts. joinsLines matters only for straight edges on different
// curves; those that share a curve are joined either way.
VyrEdgeJoiner::VyrEdgeJoiner(VyrBody* body, VyrDomain* only, bool joinsLines, VyrKroJournalList* journal,
                             VyrKroJournalList* edgeJournal)
    : body_(body),
      within_(only ? static_cast<VyrTopology*>(only) : body),
      joinsLines_(joinsLines),
      journal_(journal),
      edgeJournal_(edgeJournal) {}

bool VyrEdgeJoiner::GetEdges(const VyrVertex* vertex, const VyrTopology* within, VyrEdge*& a, VyrEdge*& b) {
  VyrListPtrVyrCell edges;
  vertex->GetBoundedCells(within, edges);
  // These lists count from 1, unlike the vectors and arrays used elsewhere here. On failure a and
  // b stay unset, so callers must look at the result first.
  if (edges.Size() != 2) return false;
  a = static_cast<VyrEdge*>(edges[1]);
  b = static_cast<VyrEdge*>(edges[2]);
  return true;
}

bool VyrEdgeJoiner::Remove(VyrVertex* vertex) {
  VyrEdge *a, *b;
  if (!GetEdges(vertex, within_, a, b) || !a->GetCurve() || !b->GetCurve()) return false;
  // An edge that closes in one vertex has no other end for the joined edge to reach.
  if (a->GetStartVertex() == a->GetEndVertex() || b->GetStartVertex() == b->GetEndVertex()) return false;
  const bool startsAtVertex = a->GetStartVertex() == vertex;
  VyrVertex* const endOfA = startsAtVertex ? a->GetEndVertex() : a->GetStartVertex();
  VyrVertex* const endOfB = b->GetStartVertex() == vertex ? b->GetEndVertex() : b->GetStartVertex();
  constexpr int kSmooth = 2;
  // With a common far end the two edges form a ring, and the joined edge would start and end in
  // one vertex.
  if (endOfA == endOfB || vertex->GetContinuity(a, b) != kSmooth) return false;

  // The order follows a. If a runs from the vertex to P and b lies between Q and the vertex, the
  // joined edge runs from Q to P.
  const Ends ends = {startsAtVertex ? endOfB : endOfA, startsAtVertex ? endOfA : endOfB, startsAtVertex};
  std::vector<Link> links;
  VyrEdge* joined = JoinOnSameCurve(a, b, ends);
  // links is filled only here. After a join on the same curve it stays empty, and Replace then
  // sets no p-curves.
  if (!joined && (joinsLines_ || !a->GetCurve()->IsStraight())) joined = JoinOnSameShape(a, b, ends, links);
  if (!joined) return false;
  Replace(vertex, a, b, joined, links);
  return true;
}

VyrEdge* VyrEdgeJoiner::JoinOnSameCurve(VyrEdge* a, VyrEdge* b, const Ends& ends) const {
  if (a->GetCurve() != b->GetCurve()) return nullptr;
  // Where a closed curve starts, its two ends are far apart, and what lies between them is not the joined edge.
  VyrCrvParam startOfA, endOfA, startOfB, endOfB;
  a->GetEndParams(startOfA, endOfA);
  b->GetEndParams(startOfB, endOfB);
  // True when b starts at the vertex that goes, since its start is neither of the ends that stay.
  const bool bGoesOn = b->GetStartVertex() != ends.first && b->GetStartVertex() != ends.last;
  // Compares the parameters that the two edges have at their common vertex. On a closed curve from
  // 0 to 10, with a from 6 to 10 and b from 0 to 3, the gap is 10 against an extent of 4 for a, so
  // the join is refused. With a from 2 to 6 and b from 6 to 9 it is 0.
  const double gap = (ends.startsAtVertex ? startOfA : endOfA).GetParam() - (bGoesOn ? startOfB : endOfB).GetParam();
  if (std::abs(gap) >= std::abs(endOfA.GetParam() - startOfA.GetParam())) return nullptr;
  VyrPointOnEdgeCurve *pointsOfA[2], *pointsOfB[2];
  a->GetEndPoints(pointsOfA[0], pointsOfA[1]);
  b->GetEndPoints(pointsOfB[0], pointsOfB[1]);
  VyrPointOnEdgeCurve* const far =
      pointsOfB[b->GetStartVertex() == ends.first || b->GetStartVertex() == ends.last ? 0 : 1];
  // The end that a keeps retains its own point; only the end at the vertex moves on to the far
  // point of b.
  return ends.startsAtVertex ? VyrMakeEdgeOnSameCurve(body_, a, ends.first, far, ends.last, pointsOfA[1])
                             : VyrMakeEdgeOnSameCurve(body_, a, ends.first, pointsOfA[0], ends.last, far);
}

namespace {
constexpr double kNearby = 10;  // resolutions

// A curve along an edge, from one of its vertices to the other.
struct Run {
  VyrCurve* curve;
  // In parameters of curve, not of the edge. from is the larger one where the curve runs against
  // the way from vertex to vertex.
  double from, to;

  Run(const VyrEdge& edge, VyrCurve* along, const VyrVertex* first) : curve(along) {
    VyrCrvParam start, end;
    edge.GetEndParams(start, end);
    if (edge.GetStartVertex() != first) std::swap(start, end);
    from = edge.GetCurve()->ConvertParam(start, curve).GetParam();
    to = edge.GetCurve()->ConvertParam(end, curve).GetParam();
  }
  VyrMathPoint EvalPoint(double t) const {
    VyrCrvEvalLocal local;
    curve->EvalAt(t, 0, local);
    return local.point;
  }
  // Only for runs along a p-curve: the cast is not checked.
  VyrMathPoint2D EvalUV(double t) const {
    VyrPCrvEvalLocal local;
    static_cast<VyrPCurve*>(curve)->EvalUVAt(t, 0, local);
    return local.uv;
  }
};

// What is left between two places of a surface beside whole turns.
VyrMathVector2D GetWithinTurn(const VyrSurface& surface, const VyrMathVector2D& gap) {
  const double across[2] = {surface.GetPeriod(1), surface.GetPeriod(2)};
  // std::remainder gives the nearest whole turn, so the rest may be negative: with a period of 6,
  // a gap of 5.9 becomes -0.1. A direction without a period keeps its gap as it is.
  return {across[0] > 0 ? std::remainder(gap.GetX(), across[0]) : gap.GetX(),
          across[1] > 0 ? std::remainder(gap.GetY(), across[1]) : gap.GetY()};
}

// Signed, from minus half a turn to half a turn; the vectors need not have unit length.
double GetAngle(const VyrMathVector2D& from, const VyrMathVector2D& to) {
  return std::atan2(from ^ to, from * to);
}

// One curve along both runs; null when they do not go on in one shape.
class ShapeJoiner {
public:
  ShapeJoiner(VyrGeoFactory* factory, const Run& first, const Run& second)
      : factory_(factory), first_(first), second_(second) {}

  VyrCurve* Run() const {
    // One p-curve can lie on one surface only, so runs on different surfaces are refused before
    // their shapes are compared.
    if (Are(VyrPCurve::kTypeId) && static_cast<VyrPCurve*>(second_.curve)->GetSurface() != GetSurface()) return nullptr;
    if (Are(VyrPLine::kTypeId)) return JoinPLines();
    if (Are(VyrPCircle::kTypeId)) return JoinPCircles();
    if (Are(VyrLine::kTypeId)) {
      // Two lines that pass smoothly through a common vertex lie on one line, so the outer ends
      // are enough.
      return factory_->CreateLine(first_.EvalPoint(first_.from), second_.EvalPoint(second_.to));
    }
    return Are(VyrCircle::kTypeId) ? JoinCircles() : nullptr;
  }

private:
  bool Are(int typeId) const { return first_.curve->IsATypeOf(typeId) && second_.curve->IsATypeOf(typeId); }

  VyrCurve* JoinPLines() const {
    const VyrMathPoint2D start = first_.EvalUV(first_.from), middle = first_.EvalUV(first_.to);
    // The second one may go on whole turns of the surface away.
    const VyrMathVector2D gap = middle - second_.EvalUV(second_.from);
    // Adds just the whole turns. With a period of 6, if the first line ends at 6 and the second
    // runs from 0 to 2, the gap is 6 and the end becomes 8, not 2.
    const VyrMathPoint2D end = second_.EvalUV(second_.to) + (gap - GetWithinTurn(*GetSurface(), gap));
    const VyrMathVector2D way = end - start;
    // Distance of the middle from the line between the ends, in surface parameters: for (0, 0) to
    // (8, 0) with the middle at (4, 0.1) it is 0.8 / 8 = 0.1. The lower bound avoids a division by
    // zero when the ends coincide.
    const double aside = std::abs(way ^ (middle - start)) / std::max(way.Norm(), 1e-100);
    if (aside > factory_->GetTolerance().GetLengthTolerance()) return nullptr;
    return factory_->CreatePLine(GetSurface(), {start.GetX(), start.GetY()}, {end.GetX(), end.GetY()});
  }

  VyrCurve* JoinPCircles() const {
    const auto *a = static_cast<const VyrPCircle*>(first_.curve), *b = static_cast<const VyrPCircle*>(second_.curve);
    const double tolerance = factory_->GetTolerance().GetLengthTolerance();
    if (a->GetCentre().DistanceTo(b->GetCentre()) > tolerance ||
        std::abs(a->GetRadius() - b->GetRadius()) > tolerance) {
      return nullptr;
    }
    const VyrMathPoint2D centre(a->GetCentre().GetU(), a->GetCentre().GetV());
    const VyrMathVector2D start = first_.EvalUV(first_.from) - centre;
    double sweep = 0;
    for (const ::Run* const run : {&first_, &second_}) {
      // Half the way is less than half a turn.
      const VyrMathVector2D halfway = run->EvalUV((run->from + run->to) / 2) - centre;
      // A run of 270 degrees measured from end to end would come out as -90; half of it is 135,
      // which doubles to the right value. Clockwise runs count as negative.
      sweep += 2 * GetAngle(run->EvalUV(run->from) - centre, halfway);
    }
    const double angle = std::atan2(start.GetY(), start.GetX());
    return factory_->CreatePCircle(static_cast<VyrPlane*>(GetSurface()), a->GetCentre(), a->GetRadius(), angle,
                                   angle + sweep);
  }

  VyrCurve* JoinCircles() const {
    const VyrMathCircle a = static_cast<const VyrCircle*>(first_.curve)->GetMathCircle();
    const VyrMathCircle b = static_cast<const VyrCircle*>(second_.curve)->GetMathCircle();
    const double tolerance = factory_->GetTolerance().GetLengthTolerance();
    const bool isOne = a.GetCenter().DistanceTo(b.GetCenter()) <= tolerance &&
                       std::abs(a.GetRadius() - b.GetRadius()) <= tolerance &&
                       a.GetPlane().GetNormal().IsParallel(b.GetPlane().GetNormal());
    if (!isOne) return nullptr;
    VyrCrvEvalLocal local;
    first_.curve->EvalAt(first_.from, 1, local);
    // The first axis points to the start and the second one along the way of travel, reversed when
    // the parameter falls. So angle 0 is the start and the angle grows towards the second run.
    const VyrMathPlane plane(a.GetCenter(), local.point - a.GetCenter(), local.d1 * (first_.to - first_.from));
    // Parameters are arc lengths.
    const double length = std::abs(first_.to - first_.from) + std::abs(second_.to - second_.from);
    // Arc length over radius is the angle: runs of 3 and 1 on a radius of 2 sweep 2 radians.
    return factory_->CreateCircle(plane, a.GetRadius(), 0, length / a.GetRadius());
  }

  VyrSurface* GetSurface() const { return static_cast<VyrPCurve*>(first_.curve)->GetSurface(); }

  VyrGeoFactory* factory_;
  // References only, so the joiner must be used while both runs still live, as within the single
  // expression in JoinOnSameShape.
  const ::Run &first_, &second_;
};

// Two edges between the same two faces that follow one another where the surfaces meet. The p-curves of each are given
// in the order of the faces.
VyrEdgeCurve* JoinIntersections(const std::array<const VyrEdge*, 2>& edges, const std::array<const VyrVertex*, 2>& from,
                                const std::array<std::array<VyrCurve*, 2>, 2>& pcurves) {
  VyrSurface* surfaces[2];
  for (const int face : {0, 1}) {
    for (const int i : {0, 1}) {
      if (!pcurves[i][face] || !pcurves[i][face]->IsATypeOf(VyrPCurve::kTypeId)) return nullptr;
    }
    surfaces[face] = static_cast<VyrPCurve*>(pcurves[0][face])->GetSurface();
    if (static_cast<VyrPCurve*>(pcurves[1][face])->GetSurface() != surfaces[face]) return nullptr;
    // Behind a pole the second one goes on elsewhere: no curve of the surface runs over it.
    const Run first(*edges[0], pcurves[0][face], from[0]), second(*edges[1], pcurves[1][face], from[1]);
    const VyrMathVector2D gap = second.EvalUV(second.from) - first.EvalUV(first.to);
    const double room = kNearby * surfaces[face]->GetTolerance().GetResolution();
    // The p-curves must meet at the common vertex, apart from whole turns of the surface.
    if (GetWithinTurn(*surfaces[face], gap).Norm() > room) return nullptr;
  }
  // A surface has no intersection curve with itself. This also turns away a seam, whose two sides
  // lie on one face.
  if (surfaces[0]->IsSameSurface(surfaces[1])) return nullptr;
  constexpr int kSteps = 4;  // on each edge
  std::vector<VyrPlaceOnBoth> places;
  for (const int i : {0, 1}) {
    const Run runs[] = {{*edges[i], pcurves[i][0], from[i]}, {*edges[i], pcurves[i][1], from[i]}};
    // Their parameters are tied by the edge.
    VyrCrvParam start, end;
    edges[i]->GetEndParams(start, end);
    if (edges[i]->GetStartVertex() != from[i]) std::swap(start, end);
    // The second edge skips step 0, its start, because the last step of the first edge is already
    // that place. This gives 5 + 4 = 9 places.
    for (int step = i; step <= kSteps; ++step) {
      const VyrEdgeCurve* const curve = edges[i]->GetCurve();
      const VyrCrvParam at(std::lerp(start.GetParam(), end.GetParam(), double(step) / kSteps), curve);
      VyrPlaceOnBoth& place = places.emplace_back();
      for (const int face : {0, 1}) {
        const auto* const pcurve = static_cast<VyrPCurve*>(pcurves[i][face]);
        const double there = curve->ConvertParam(at, pcurve).GetParam();
        VyrPCrvEvalLocal local;
        VyrCrvEvalLocal inSpace;
        pcurve->EvalUVAt(there, 1, local);
        pcurve->EvalAt(there, 1, inSpace);
        place.at[face] = local.uv;
        // Dividing by the speed in space gives the change of parameters per unit of length, so the
        // directions on both surfaces fit together. The sign turns it along the run: (2, 0) at
        // speed 4, run backwards, becomes (-0.5, 0).
        place.way[face] = local.d1 * ((runs[face].to < runs[face].from ? -1 : 1) / inSpace.d1.Norm());
      }
    }
  }
  return VyrMakeIntersectionThrough(surfaces[0], surfaces[1], places);
}
}  // namespace

// A new curve from the p-curves on the faces, or from the curves in space of edges without a face.
VyrEdge* VyrEdgeJoiner::JoinOnSameShape(VyrEdge* a, VyrEdge* b, const Ends& ends, std::vector<Link>& links) const {
  VyrGeoFactory* const factory = body_->GetFactory();
  // one leads from ends.first to the vertex that goes, and other from there to ends.last.
  VyrEdge* const one = ends.startsAtVertex ? b : a;
  VyrEdge* const other = ends.startsAtVertex ? a : b;
  VyrVertex* const middle = one->GetStartVertex() == ends.first ? one->GetEndVertex() : one->GetStartVertex();
  std::vector<std::pair<VyrCurve*, VyrCurve*>> pairs;
  VyrListPtrVyrCell faces;
  a->GetBoundedCells(within_, faces);
  for (VyrCell* const cell : faces) {
    auto* const face = static_cast<VyrFace*>(cell);
    for (const short side : {1, -1}) {
      // A side of 2 means that the face uses the edge on both sides, as at a seam; it then yields
      // two pairs and two links.
      const bool isUsed = one->GetSideInFace(face) == side || one->GetSideInFace(face) == 2;
      if (!isUsed) continue;
      // The edges may run against each other.
      const short otherSide = (one->GetEndVertex() == middle) == (other->GetStartVertex() == middle) ? side : -side;
      // pairs and links grow together, so the same index means the same side of the same face in
      // both.
      pairs.push_back({one->GetPCurve(face, side), other->GetPCurve(face, otherSide)});
      // The joined edge runs from its first vertex on.
      links.push_back({face, one->GetStartVertex() == ends.first ? side : static_cast<short>(-side), nullptr});
    }
  }
  if (pairs.empty()) pairs.push_back({one->GetCurve()->GetReferenceCurve(), other->GetCurve()->GetReferenceCurve()});

  const auto isSpline = [](const auto& pair) {
    return pair.first && pair.second && pair.first->IsATypeOf(VyrPNurbsCurve::kTypeId);
  };
  // An intersection needs two surfaces. Splines with any other number of links go on to
  // ShapeJoiner, which has no case for them.
  if (links.size() == 2 && std::ranges::any_of(pairs, isSpline)) {
    // pairs is ordered by face and then edge, JoinIntersections wants edge and then face, so the
    // indices are swapped here.
    VyrEdgeCurve* const curve = JoinIntersections(
        {one, other}, {ends.first, middle}, {{{pairs[0].first, pairs[1].first}, {pairs[0].second, pairs[1].second}}});
    if (!curve) return nullptr;
    const VyrCrvLimits limits = curve->GetLimits();
    const double length = VyrGetCurveLength(*curve, limits.GetLow().GetParam(), limits.GetHigh().GetParam());
    // The surfaces may meet along another branch between the same ends. Only a curve as long as
    // both edges together is taken.
    if (std::abs(length - a->GetLength() - b->GetLength()) > kNearby * body_->GetTolerance().GetResolution()) {
      VyrRemoveScratch(factory, curve);  // it went another way
      return nullptr;
    }
    for (Link& link : links) link.pcurve = curve->GetPCurve(link.face->GetSurface());
    return MakeEdge(curve, ends);
  }
  VyrListPtrVyrCurve curves;
  for (const auto& [first, second] : pairs) {
    const bool areComparable = first && second;
    VyrCurve* const joined =
        areComparable ? ShapeJoiner(factory, Run(*one, first, ends.first), Run(*other, second, middle)).Run() : nullptr;
    if (!joined) {
      // A failure on a later face must not leave the curves of earlier ones in the factory.
      for (VyrCurve* const made : curves) factory->Remove(made);
      return nullptr;
    }
    // The size before Append is the index of the current pair, so this must come first. Edges
    // without a face have no links to fill.
    if (!links.empty()) links[curves.Size()].pcurve = static_cast<VyrPCurve*>(joined);
    curves.Append(joined);
  }
  return MakeEdge(factory->CreateEdgeCurve(curves), ends);
}

VyrEdge* VyrEdgeJoiner::MakeEdge(VyrEdgeCurve* curve, const Ends& ends) const {
  VyrGeoFactory* const factory = body_->GetFactory();
  const VyrCrvLimits limits = curve->GetLimits();
  VyrEdge* const edge = body_->CreateEdge(curve);
  // The curve must already run from ends.first to ends.last, since its low limit goes to the first
  // vertex and its high limit to the last.
  edge->SetVertex(ends.first, 1, factory->CreatePointOnEdgeCurve(curve, curve, limits.GetLow()));
  edge->SetVertex(ends.last, -1, factory->CreatePointOnEdgeCurve(curve, curve, limits.GetHigh()));
  return edge;
}

void VyrEdgeJoiner::Replace(VyrVertex* vertex, VyrEdge* a, VyrEdge* b, VyrEdge* by, const std::vector<Link>& links) {
  VyrEdgeChain chain;
  chain.edges.Append(by);
  // Sense 1, because the joined edge runs the same way as a.
  chain.senses.Append(1);
  VyrListPtrVyrCell faces;
  // Collected before the substitution, after which a no longer leads to these faces.
  a->GetBoundedCells(within_, faces);
  // First: a frozen face gives way to a copy, which takes its loops whole.
  VyrSubstitution substitution(body_);
  substitution.ReplaceEdge(a, chain);
  VyrListPtrVyrDomain domains;
  // The domains are gathered first because RemoveCell changes the holders that this loop walks
  // over.
  for (const VyrUse& use : b->GetHolders()) {
    if (use.holder->GetRole() == VyrTopology::kDomain) domains.AppendIfAbsent(static_cast<VyrDomain*>(use.holder));
  }
  for (VyrDomain* const domain : domains) {
    // Only b has to be taken out: the joined edge already stands in the place of a. Frozen domains
    // and those outside the range keep b.
    if (!domain->IsFrozen() && domain->IsIn(within_)) domain->RemoveCell(b);
  }
  // The face may have given way to a copy, and the p-curve belongs to the one present now.
  for (const Link& link : links) by->SetPCurve(substitution.GetPresent(link.face), link.pcurve, link.side);
  for (VyrCell* const face : faces) {
    VyrFace* const present = substitution.GetPresent(static_cast<VyrFace*>(face));
    if (journal_ && present != face) journal_->ReportModification({face}, {present});
  }
  VyrCarryLinksToSurvivor(b, by);
  VyrGeoFactory* const factory = body_->GetFactory();
  // b goes only when nothing holds it any more; its links have moved to the joined edge before
  // that.
  if (b->GetHolders().Size() == 0 && !b->IsProtected()) factory->GiveUp(b);
  // Either journal may be null. Both learn of the absorbed edges, but the vertex is reported to
  // the main one alone.
  for (VyrKroJournalList* const journal : {journal_, edgeJournal_}) {
    if (journal) journal->Report(VyrKroJournal::Absorption, {a, b}, {by});
  }
  if (journal_) journal_->ReportDeletion({vertex});
}

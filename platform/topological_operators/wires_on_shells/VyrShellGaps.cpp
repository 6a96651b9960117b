/*
 * Judges whether points, ways and images lie in the gaps that edges leave between the curves of
 * their faces, and measures how wide such gaps are. VyrRunsInGaps probes a path, and the tests for
 * segments, arcs and single points rest on it. VyrFindPlaceInGap takes a point away from the
 * shell, finds the nearest place on an edge and accepts it if the point stands over the gap;
 * VyrIsBesidePlaceInGap then compares an image on a face with that place. The functions for
 * corners measure how far the ends of edges lie apart round a vertex.
 */
#include "VyrShellGaps.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrContactNodes.h"
#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrEdgeNormals.h"
#include "VyrEdgesAt.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceTree.h"
#include "VyrMathConstants.h"
#include "VyrMathDirection.h"
#include "VyrMathLine.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTangentSine.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

// The way is asked at ratios 0, 0.25, 0.5, 0.75 and 1. Each probe may lie in another gap, so a
// path can pass from one to the next. Without gaps the first probe fails.
bool VyrRunsInGaps(const VyrListPtrVyrEdge& gaps, const std::function<VyrMathPoint(double)>& way, double tolerance) {
  constexpr int kProbes = 4;
  // In gaps: what is as near to either face as the gap is wide belongs to it.
  constexpr double kReach = 2;
  for (int i = 0; i <= kProbes; ++i) {
    const VyrMathPoint place = way(double(i) / kProbes);
    const bool isInOne = std::ranges::any_of(gaps, [&](const VyrEdge* edge) {
      return VyrGetDistanceFrom(*edge, place) <= kReach * edge->GetCurve()->GetGap() + tolerance;
    });
    if (!isInOne) return false;
  }
  return true;
}

bool VyrIsAcrossGaps(const VyrListPtrVyrEdge& gaps, const VyrMathPoint& from, const VyrMathPoint& to, bool isFlat) {
  const double length = from.DistanceTo(to);
  VyrListPtrVyrEdge wide;
  for (VyrEdge* const edge : gaps) {
    // A narrow gap does not count for a long way, which would rather run along it than across. A
    // way of no length keeps the gaps, so the same test serves for a single point.
    if (isFlat || length <= kVyrLongestWayAcross * edge->GetCurve()->GetGap()) wide.Append(edge);
  }
  return VyrRunsInGaps(wide, [&](double ratio) { return from + (to - from) * ratio; });
}

bool VyrIsAcrossGaps(const VyrFaceTree& shell, const VyrMathPoint& from, const VyrMathPoint& to, bool isFlat) {
  return VyrIsAcrossGaps(shell.FindGapsNear({from, to}), from, to, isFlat);
}

bool VyrIsArcInGaps(const VyrListPtrVyrEdge& gaps, const VyrMathPoint& centre, const VyrMathPoint& from,
                    const VyrMathPoint& to) {
  const double radius = centre.DistanceTo(from);
  // Places on the chord are pushed out to the circle round the centre. A chord no longer than the
  // radius spans at most 60 degrees, which keeps it well away from the centre, where there is no
  // direction to push in.
  return from.DistanceTo(to) <= radius && VyrRunsInGaps(gaps, [&](double ratio) {
           VyrMathVector way = from + (to - from) * ratio - centre;
           way.Normalize();
           return centre + way * radius;
         });
}

VyrListPtrVyrEdge VyrFindGapsBeside(const VyrFace* face, const VyrMathPoint& place) {
  VyrListPtrVyrEdge gaps;
  // At a flat angle the ends part by more than the resolution over far smaller gaps, too.
  constexpr double kFlattest = 1e-4;  // sine
  // With a resolution of 0.001 gaps up to 1e-7 are passed over.
  const double least = kFlattest * face->GetTolerance().GetResolution();
  const auto border = VyrFaceBorder::Get(face);
  if (border->GetGap() <= least) return gaps;
  // Twice the gap, like kReach in VyrRunsInGaps: a nearer search would miss edges that the test
  // below accepts.
  for (const int use : border->FindUsesNear({place, place}, 2 * border->GetGap())) {
    VyrEdge* const edge = border->GetUses()[use].edge;
    const bool hasGap = edge && edge->GetCurve()->GetGap() > least;
    if (hasGap && VyrIsAcrossGaps(VyrListPtrVyrEdge{edge}, place, place)) gaps.AppendIfAbsent(edge);
  }
  return gaps;
}

namespace {

bool IsSmooth(const VyrMathLine& first, const VyrMathLine& second, const VyrEdge& edge) {
  // The cross product of the two directions is as long as the sine of their angle, which for small
  // angles is nearly the angle itself.
  return (first.GetDirection() ^ second.GetDirection()).Norm() < edge.GetTolerance().GetSharpnessAngle();
}

// Of such a wall nothing is seen along the direction, and its sheets go on over the joint.
bool IsInWallAlong(const VyrMathDirection& direction, const VyrEdge& edge, const VyrCrvParam& at) {
  const std::vector<VyrMathLine> normals = VyrGetNormalLines(edge, at);
  return normals.size() == 2 && IsSmooth(normals[0], normals[1], edge) &&
         std::ranges::all_of(normals, [&](const VyrMathLine& normal) {
           return std::abs(normal.GetDirection() * direction) < kVyrTangentSine;
         });
}

// Square to the edge, too, which over a gap does not quite run on the surfaces.
std::vector<VyrMathLine> GetNormals(const VyrEdge& edge, const VyrCrvParam& at) {
  VyrMathVector along = edge.GetCurve()->EvalFirstDerivative(at);
  along.Normalize();
  std::vector<VyrMathLine> normals = VyrGetNormalLines(edge, at);
  for (VyrMathLine& normal : normals) {
    const VyrMathVector up = normal.GetDirection();
    // Takes away the part along the edge, so that what is measured from these lines is measured
    // across the edge.
    normal.Set(normal.GetOrigin(), up - along * (up * along));
  }
  return normals;
}

// Of the origin.
double GetDistanceToSegment(const VyrMathVector& from, const VyrMathVector& to) {
  const VyrMathVector way = to - from;
  const double length = way.SquareNorm();
  // The foot is held between the ends: from (1, 1) to (3, 1) the ratio is -2 / 4, held at 0, so
  // the distance is that of (1, 1). Ends that coincide would divide by zero and are taken as a
  // point.
  return length > 0 ? (from + way * std::clamp(-(from * way) / length, 0.0, 1.0)).Norm() : from.Norm();
}

// How far a point lies beside the normals of faces that meet smoothly. Between these there is room above their edge or
// vertex, or all faces see what is there.
double GetDistanceToNormals(const VyrMathPoint& point, const std::vector<VyrMathLine>& normals) {
  // Where they pass, seen from the point.
  const VyrMathVector up = normals.front().GetDirection();
  std::vector<VyrMathVector> passes;
  for (const VyrMathLine& normal : normals) {
    const VyrMathVector way = normal.Project(point) - point;
    passes.push_back(way - up * (way * up));
  }
  const bool isOnOneSide = std::ranges::any_of(passes, [&](const VyrMathVector& first) {
    return std::ranges::all_of(passes, [&](const VyrMathVector& other) { return (first ^ other) * up >= 0; });
  });
  if (!isOnOneSide) return 0;
  double distance = VyrMathInfinite;
  for (const VyrMathVector& from : passes) {
    for (const VyrMathVector& to : passes) distance = std::min(distance, GetDistanceToSegment(from, to));
  }
  return distance;
}

VyrListPtrVyrEdge GetEdgesAt(const VyrVertex& corner, const VyrEdge& edge) {
  VyrListPtrVyrEdge edges;
  for (VyrEdge* const other : VyrEdgesAt(corner, edge.GetBody())) {
    // Callers evaluate the curves, so edges without one are left out.
    if (other->GetCurve()) edges.Append(other);
  }
  return edges;
}

// Of the faces that go on smoothly round the end of an edge, from those beside it.
std::vector<VyrMathLine> GetNormalsAround(const VyrVertex& end, const VyrEdge& edge, const VyrCrvParam& there) {
  std::vector<VyrMathLine> normals = VyrGetNormalLines(edge, there);
  const VyrMathLine own = normals.front();
  for (const VyrEdge* const other : GetEdgesAt(end, edge)) {
    VyrCrvParam at;
    if (other == &edge || !end.GetParamOnEdge(other, at)) continue;
    // Compared with the first normal of the edge itself, so a face beyond a sharp edge adds
    // nothing.
    std::ranges::copy_if(VyrGetNormalLines(*other, at), std::back_inserter(normals),
                         [&](const VyrMathLine& normal) { return IsSmooth(own, normal, edge); });
  }
  return normals;
}

// Measured at the point the vertex has on this very edge, since round a gap the ends of different
// edges lie apart. Null means that the place is not at an end.
const VyrVertex* FindEnd(const VyrEdge& edge, const VyrCrvParam& at) {
  VyrVertex* ends[2];
  edge.GetVertices(ends[0], ends[1]);
  const double resolution = edge.GetTolerance().GetResolution();
  const VyrMathPoint place = edge.GetCurve()->EvalPoint(at);
  for (const VyrVertex* const end : ends) {
    if (end && end->GetPointOnEdge(&edge)->GetMathPoint().DistanceTo(place) < resolution) return end;
  }
  return nullptr;
}

}  // namespace

VyrCrvParam VyrFindNearestSeen(const VyrEdgeCurve& curve, const VyrCrvLimits& limits, const VyrMathPoint& point,
                               const VyrMathDirection* direction) {
  VyrCurveEvaluator evaluate = VyrGetEvaluator(curve);
  if (direction) {
    const VyrMathVector way = *direction;
    // Flattens the curve into the plane through the point and square to the direction, so that the
    // nearest place is the nearest as seen along it. With the direction along z and the point at
    // the origin, (3, 4, 7) becomes (3, 4, 0), 5 away. The derivatives are flattened alike to fit
    // the points. The evaluator is captured as a copy because the variable is overwritten by this
    // very function.
    evaluate = [whole = evaluate, way, point](double t, int order, VyrCrvEvalLocal& at) {
      whole(t, order, at);
      at.point = at.point - way * ((at.point - point) * way);
      for (VyrMathVector* const derivative : {&at.d1, &at.d2, &at.d3}) *derivative -= way * (*derivative * way);
    };
  }
  const std::vector<double> knots = VyrGetKnots(curve, limits.GetLow().GetParam(), limits.GetHigh().GetParam());
  return {VyrFindNearest(evaluate, point, knots), &curve};
}

// With a direction, what counts is how far the point lies beside the line of sight through the
// place; without one, how far beside the normals of the two faces. Either may be as much as the
// gap plus the resolution. A place at the end of an edge gets a second chance with the wider gap
// of its corner.
std::optional<VyrPlaceInGap> VyrFindPlaceInGap(const VyrEdge& edge, const VyrMathPoint& point,
                                               const VyrMathDirection* direction) {
  const VyrEdgeCurve& curve = *edge.GetCurve();
  const VyrCrvParam at = VyrFindNearestSeen(curve, edge.GetLimits(), point, direction);
  const VyrMathVector way = point - curve.EvalPoint(at);
  const double resolution = edge.GetTolerance().GetResolution(), reach = curve.GetGap() + resolution;
  double beside = 0;
  if (direction) {
    const double height = way * VyrMathVector(*direction);
    // Rounding can bring the difference just below zero, where the root would fail.
    beside = std::sqrt(std::max(0.0, way.SquareNorm() - height * height));
  } else {
    const std::vector<VyrMathLine> normals = GetNormals(edge, at);
    if (normals.size() < 2) return std::nullopt;
    const bool isSmooth = IsSmooth(normals[0], normals[1], edge);
    // A sharp edge without a gap leaves no opening between its faces, and with fewer than two
    // normals there is no joint at all.
    if (!isSmooth && curve.GetGap() <= resolution) return std::nullopt;
    beside = isSmooth ? GetDistanceToNormals(point, normals)
                      : std::min(normals[0].DistanceTo(point), normals[1].DistanceTo(point));
    // At a vertex the faces further round it may go on smoothly, so their normals widen the room
    // in which the point may stand.
    const VyrVertex* const end = isSmooth && beside > reach ? FindEnd(edge, at) : nullptr;
    if (end) beside = GetDistanceToNormals(point, GetNormalsAround(*end, edge, at));
  }
  if (beside > reach) {
    // In a wide corner no edge has its end near every place.
    const VyrVertex* const corner = FindEnd(edge, at);
    if (!corner || beside > VyrGetGapAround(*corner, GetEdgesAt(*corner, edge), curve.EvalPoint(at)) + resolution)
      return std::nullopt;
  }
  if (direction && IsInWallAlong(*direction, edge, at)) return std::nullopt;
  // The distance is the full one in space, also when the place was sought along a direction.
  return VyrPlaceInGap{at, way.Norm()};
}

namespace {
// Near the centre of round faces images run ten times as fast as what they show. They leave the edge sideways.
constexpr double kFastest = 10, kSlope = 0.1;

double GetWidthBesideGap(double gap, const VyrTolerance& tolerance) {
  return 4 * gap + VyrContactNodes::kReach * tolerance.GetResolution();
}
}  // namespace

// Splits the way from the place to the image into a part along the line to the point and a part
// aside. The part aside may grow with the height, as a small turn of the normal moves the image
// farther the higher the point is. Images on faces that touch neither the edge nor its ends are
// refused.
bool VyrIsBesidePlaceInGap(const VyrEdge& edge, const VyrPlaceInGap& place, const VyrMathPoint& point,
                           const VyrFace& face, const VyrMathPoint& image) {
  VyrVertex* ends[2];
  edge.GetVertices(ends[0], ends[1]);
  const bool isAtFace = edge.IsBounding(&face) ||
                        std::ranges::any_of(ends, [&](const VyrVertex* end) { return end && end->IsBounding(&face); });
  if (!isAtFace) return false;
  const double width = GetWidthBesideGap(edge.GetCurve()->GetGap(), edge.GetTolerance());
  const VyrMathPoint there = edge.GetCurve()->EvalPoint(place.onEdge);
  VyrMathVector up = point - there;
  const double height = up.Normalize();
  const double above = std::abs((image - there) * up),
               aside = std::sqrt(std::max(0.0, there.SquareDistanceTo(image) - above * above));
  return aside <= kFastest * (width + edge.GetTolerance().GetSharpnessAngle() * height) &&
         above <= width + kSlope * aside;
}

// The place is as far from the point as the image, or farther by what is sought here.
double VyrGetReachBesideGap(double gap, double height, const VyrTolerance& tolerance) {
  const double width = GetWidthBesideGap(gap, tolerance), aside = (1 + kSlope) * kFastest;
  const double turn = aside * tolerance.GetSharpnessAngle();
  // Adds the two limits of VyrIsBesidePlaceInGap: 12 widths plus 11 sharpness angles times the
  // height. The image may itself be farther by the reach, so the reach stands on both sides and is
  // solved for. With width 0.01, angle 0.01 and height 1 this is (0.12 + 0.11) / 0.89, about 0.26.
  // The turn must stay below 1.
  return ((1 + aside) * width + turn * height) / (1 - turn);
}

// The farthest end of any curve that the edges hold for their faces, from the place given. Edges
// on which the corner has no parameter do not count.
double VyrGetGapAround(const VyrVertex& corner, const VyrListPtrVyrEdge& edges, const VyrMathPoint& place) {
  double gap = 0;
  for (const VyrEdge* const edge : edges) {
    VyrCrvParam at;
    if (!corner.GetParamOnEdge(edge, at)) continue;
    const VyrEdgeCurve* const curve = edge->GetCurve();
    for (int i = 1; const VyrCurve* const side = curve->GetCurve(i); ++i) {
      const VyrMathPoint end = side->EvalPoint(curve->ConvertParam(at, side));
      gap = std::max(gap, end.DistanceTo(place));
    }
  }
  return gap;
}

// What the vertex lies on decides: a face gives the gaps of its border that reach the vertex, an
// edge gives itself, and a vertex gives the edges it bounds. An edge reached by several ways is
// listed once.
VyrListPtrVyrEdge VyrFindGapsUnder(VyrVertex* vertex, VyrBody* shell) {
  VyrListPtrVyrCell cells;
  vertex->GetLyingOnCells(shell, cells);
  VyrListPtrVyrEdge gaps;
  for (VyrCell* const cell : cells) {
    // Where faces overlap a wire passes from one to the next inside both.
    if (const auto* const face = VyrAs<VyrFace>(cell)) {
      for (VyrEdge* const edge : VyrFindGapsBeside(face, vertex->GetMathPoint())) gaps.AppendIfAbsent(edge);
      continue;
    }
    if (cell->GetDimension() > 1) continue;
    VyrListPtrVyrCell edges{cell};
    // Cells that are not edges, such as this vertex itself, drop out in the loop below.
    if (VyrAs<VyrVertex>(cell)) cell->GetBoundedCells(shell, edges);
    for (VyrCell* const around : edges) {
      auto* const edge = VyrAs<VyrEdge>(around);
      if (edge && edge->GetCurve() && edge->GetCurve()->GetGap() > 0) gaps.AppendIfAbsent(edge);
    }
  }
  return gaps;
}

double VyrGetGapUnder(VyrVertex* vertex, VyrBody* shell) {
  double gap = 0;
  for (const VyrEdge* const edge : VyrFindGapsUnder(vertex, shell)) gap = std::max(gap, edge->GetCurve()->GetGap());
  return gap;
}

double VyrGetWidthOf(const VyrVertex& corner) {
  return VyrGetGapAround(corner, VyrEdgesAt(corner), corner.GetMathPoint());
}

double VyrGetSpreadOf(const VyrVertex& corner) {
  const VyrPoint* const points = corner.GetPoint();
  const VyrMathPoint middle = points->GetMathPoint();
  double reach = 0;
  for (int i = 1; i <= points->GetNbPoints(); ++i) {
    reach = std::max(reach, points->GetPoint(i)->GetMathPoint().DistanceTo(middle));
  }
  return reach;
}

// Prolongs the ends of the edges as straight lines and takes the farthest place where two of them
// pass each other, or the spread of the corner if that is more. A corner narrower than the
// resolution needs no such search.
double VyrGetCornerReach(const VyrVertex& corner) {
  // What leaves the corner at a smaller angle counts as if it did at this one.
  constexpr double kLeastSine = 0.1;
  double reach = VyrGetSpreadOf(corner);
  if (reach < corner.GetTolerance().GetResolution()) return reach;
  const VyrMathPoint middle = corner.GetMathPoint();
  std::vector<std::pair<VyrMathPoint, VyrMathVector>> ends;
  for (const VyrEdge* const edge : VyrEdgesAt(corner)) {
    VyrCrvParam start, end;
    VyrMathVector tangent;
    edge->GetEndParams(start, end);
    const VyrCrvParam& at = edge->GetStartVertex() == &corner ? start : end;
    if (!edge->GetTangent(at, tangent)) continue;
    const VyrEdgeCurve& curve = *edge->GetCurve();
    if (curve.GetGap() < corner.GetTolerance().GetResolution()) {
      ends.emplace_back(curve.EvalPoint(at), tangent);
      continue;
    }
    // Over a gap the curves of the faces end at different places, so each gives an end of its own,
    // with the tangent of the edge.
    for (int i = 1; i <= curve.GetNbCurves(); ++i) {
      const VyrCurve* const own = curve.GetCurve(i);
      ends.emplace_back(own->EvalPoint(curve.ConvertParam(at, own)), tangent);
    }
  }
  for (const auto& [point, way] : ends) {
    for (const auto& [other, otherWay] : ends) {
      const double cosine = way * otherWay, sineSquared = 1 - cosine * cosine;
      // Leaves out an end paired with itself and lines within about 5.7 degrees of parallel, for
      // which the division below would throw the place far off or fail.
      if (sineSquared < kLeastSine * kLeastSine) continue;
      // The place on the first line nearest to the second. From (0, 0) along x and from (2, 1)
      // along y the cosine is 0 and this is 2, so the lines meet at (2, 0).
      const double along = (other - point) * (way - otherWay * cosine) / sineSquared;
      reach = std::max(reach, (point + way * along).DistanceTo(middle));
    }
  }
  return reach;
}

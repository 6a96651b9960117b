#include "VyrCellCrossings.h"

#include <array>
#include <cmath>
#include <memory>
#include <set>

#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrContactFinder.h"
#include "VyrCrossingDepth.h"
#include "VyrCurveFoot.h"
#include "VyrCylinder.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrEdgesAt.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceLocator.h"
#include "VyrFlatTips.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionPCrvPCrv.h"
#include "VyrJointSides.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrPoint.h"
#include "VyrSelfCrossing.h"
#include "VyrSheetCrossing.h"
#include "VyrSideBySide.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrTopCutting.h"
#include "VyrVertex.h"

namespace {

using ScratchBody = std::unique_ptr<VyrBody, void (*)(VyrBody*)>;
ScratchBody MakeScratchBody(const VyrCell& beside) {
  return {beside.GetFactory()->CreateBody(), [](VyrBody* body) { body->GetFactory()->Remove(body); }};
}

// How far the points of a vertex lie from its own place.
double GetReach(const VyrCell* vertex) {
  const VyrPoint* const points = static_cast<const VyrVertex*>(vertex)->GetPoint();
  const VyrMathPoint middle = points->GetMathPoint();
  double reach = 0;
  for (int i = 1; i <= points->GetNbPoints(); ++i) {
    reach = std::max(reach, points->GetPoint(i)->GetMathPoint().DistanceTo(middle));
  }
  return reach;
}

// What leaves a place at a smaller angle counts as if it did at this one.
constexpr double kLeastSine = 0.1;

// Edges whose ends lie apart pass each other some way from the vertex, the farther the smaller the angle between them;
// their faces reach through each other as far. On each face a joined edge has an end of its own.
double GetCornerReach(const VyrCell* vertex) {
  double reach = GetReach(vertex);
  if (reach < vertex->GetTolerance().GetResolution()) return reach;
  const auto& corner = static_cast<const VyrVertex&>(*vertex);
  const VyrMathPoint middle = corner.GetMathPoint();
  std::vector<std::pair<VyrMathPoint, VyrMathVector>> ends;
  for (const VyrEdge* const edge : VyrEdgesAt(corner)) {
    VyrCrvParam start, end;
    VyrMathVector tangent;
    edge->GetEndParams(start, end);
    const VyrCrvParam& at = edge->GetStartVertex() == vertex ? start : end;
    if (!edge->GetTangent(at, tangent)) continue;
    const VyrEdgeCurve& curve = *edge->GetCurve();
    if (curve.GetGap() < vertex->GetTolerance().GetResolution()) {
      ends.emplace_back(curve.EvalPoint(at), tangent);
      continue;
    }
    for (int i = 1; i <= curve.GetNbCurves(); ++i) {
      const VyrCurve* const own = curve.GetCurve(i);
      ends.emplace_back(own->EvalPoint(curve.ConvertParam(at, own)), tangent);
    }
  }
  for (const auto& [point, way] : ends) {
    for (const auto& [other, otherWay] : ends) {
      const double cosine = way * otherWay, sineSquared = 1 - cosine * cosine;
      if (sineSquared < kLeastSine * kLeastSine) continue;
      const double along = (other - point) * (way - otherWay * cosine) / sineSquared;
      reach = std::max(reach, (point + way * along).DistanceTo(middle));
    }
  }
  return reach;
}

// Around a vertex everything is one place as far as its points lie apart. Faces that meet there at a slant reach
// through each other the farther: what lies beside one of them shifts the line in which it meets the other.
bool Covers(const VyrCell* vertex, const VyrMathPoint& place, double tolerance, double sine = 1) {
  const double slant = std::max(sine, kLeastSine), cotangent = std::sqrt(std::max(1 - slant * slant, 0.0)) / slant;
  const double reach = GetCornerReach(vertex) * (1 + cotangent);
  return place.DistanceTo(static_cast<const VyrVertex*>(vertex)->GetMathPoint()) < reach + tolerance;
}

// The sine of the angle at which two faces meet beside a place; 1 for other cells.
double FindSine(const VyrCell* a, const VyrCell* b, const VyrMathPoint& place) {
  if (a->GetDimension() != 2 || b->GetDimension() != 2) return 1;
  VyrMathVector normals[2];
  for (const int k : {0, 1}) {
    const auto* const face = static_cast<const VyrFace*>(k == 0 ? a : b);
    VyrSurParam at;
    if (face->GetSurface()->GetParam(place, at) == 0 || !face->EvalNormal(at, normals[k])) return 1;
  }
  return (normals[0] ^ normals[1]).Norm();
}

// The same along an edge, as far as its curves lie apart.
bool RunsBy(const VyrEdge& edge, const VyrMathPoint& place, double tolerance, double sine) {
  return VyrGetDistanceFrom(edge, place) < edge.GetCurve()->GetGap() / std::max(sine, kLeastSine) + tolerance;
}

bool AreOnOneSurface(const VyrFace& a, const VyrFace& b) {
  return a.GetSurface()->IsSameSurface(b.GetSurface());
}

// Two faces that touch where they meet part slowly. The gap there may let them cross far away, but no deeper than it
// is.
bool StayTogether(const VyrFace& a, const VyrFace& b, const VyrMathPoint& from, const VyrMathPoint& to, double gap) {
  constexpr int kSteps = 8;
  for (int i = 1; i < kSteps; ++i) {
    const VyrMathPoint between = from + (to - from) * (static_cast<double>(i) / kSteps);
    VyrSurParam at, beside;
    if (a.GetSurface()->GetParam(between, at) == 0) return false;
    const VyrMathPoint place = a.GetSurface()->EvalPoint(at);
    if (b.GetSurface()->GetParam(place, beside) == 0) return false;
    if (b.GetSurface()->EvalPoint(beside).DistanceTo(place) > gap) return false;
  }
  return true;
}

// The places that two cells share anyhow.
class CommonPlaces {
public:
  CommonPlaces(const VyrCell* a, const VyrCell* b) : a_(a), b_(b), tolerance_(2 * a->GetTolerance().GetResolution()) {
    for (const int dimension : {0, 1}) {
      VyrListPtrVyrCell cells;
      a->GetAllCells(cells, dimension);
      for (VyrCell* const cell : cells) {
        if (cell->IsIn(b)) common_.push_back(cell);
      }
    }
    AddGapsAtCorners();
  }

  bool Hold(const VyrMathPoint& place) const {
    const double sine = FindSine(a_, b_, place);
    const auto isNear = [&](const VyrCell* cell) {
      return cell->GetDimension() == 0 ? Covers(cell, place, tolerance_, sine)
                                       : RunsBy(static_cast<const VyrEdge&>(*cell), place, tolerance_, sine);
    };
    const auto isWithinGap = [&](const VyrCell* cell) { return IsWithinGap(*cell, place); };
    return std::ranges::any_of(common_, isNear) || std::ranges::any_of(common_, isWithinGap);
  }

private:
  bool IsWithinGap(const VyrCell& cell, const VyrMathPoint& place) const {
    if (a_->GetDimension() != 2 || b_->GetDimension() != 2) return false;
    const auto &a = static_cast<const VyrFace&>(*a_), &b = static_cast<const VyrFace&>(*b_);
    if (AreOnOneSurface(a, b)) return false;
    double gap = 0;
    VyrMathPoint from;
    if (cell.GetDimension() == 0) {
      gap = GetReach(&cell);
      from = static_cast<const VyrVertex&>(cell).GetMathPoint();
    } else {
      const auto& edge = static_cast<const VyrEdge&>(cell);
      gap = edge.GetCurve()->GetGap();
      from = VyrGetFootOn(edge, place);
    }
    return StayTogether(a, b, from, place, gap + tolerance_);
  }

  // A face between the two that is narrower at the common corner than the gap of its joined edge keeps them apart no
  // more than that edge would.
  void AddGapsAtCorners() {
    VyrListPtrVyrCell edges;
    for (const VyrCell* const cell : common_) {
      if (cell->GetDimension() == 0) cell->GetBoundedCells(nullptr, edges);
    }
    for (const VyrCell* const cell : edges) {
      if (cell->GetDimension() != 1 || !(cell->IsIn(a_) || cell->IsIn(b_))) continue;
      const VyrEdgeCurve* const curve = static_cast<const VyrEdge*>(cell)->GetCurve();
      if (curve && 2 * curve->GetGap() > tolerance_) common_.push_back(cell);
    }
  }

  const VyrCell *a_, *b_;
  double tolerance_;
  std::vector<const VyrCell*> common_;
};

VyrMathPoint GetMiddle(const VyrEdge& edge) {
  VyrCrvParam middle;
  middle.SetParam(0.5, edge.GetLimits());
  return edge.GetCurve()->EvalPoint(middle);
}

// Whether a curve stays with another one all the way between two of its parameters.
bool RunTogether(const VyrBorderUse& a, const VyrBorderUse& b, double from, double to, double tolerance) {
  const double low = std::min(b.start, b.end).GetParam(), high = std::max(b.start, b.end).GetParam();
  for (const double ratio : {0.25, 0.5, 0.75}) {
    const VyrMathPoint point = a.pcurve->EvalPoint({std::lerp(from, to, ratio), a.pcurve});
    const double foot = VyrFindNearest(*b.pcurve, point, low, high);
    if (b.pcurve->EvalPoint({foot, b.pcurve}).DistanceTo(point) > tolerance) return false;
  }
  return true;
}

double GetRoom(const VyrBorderUse& a, const VyrBorderUse& b) {
  return 2 *
         std::max({a.edge->GetTolerance().GetResolution(), a.edge->GetCurve()->GetGap(), b.edge->GetCurve()->GetGap()});
}

// Whether one use passes another one inside the face, hardly nearer than the resolution: either may lie beside its
// place.
bool PassesInside(const VyrFace& face, const VyrBorderUse& a, const VyrBorderUse& b, const VyrCrvParam& from,
                  const VyrCrvParam& to) {
  const double low = std::min(b.start, b.end).GetParam(), high = std::max(b.start, b.end).GetParam();
  const double least = face.GetTolerance().GetResolution() / 2;
  return std::ranges::all_of(std::array{0.0, 0.25, 0.5, 0.75, 1.0}, [&](double ratio) {
    const VyrMathPoint place = a.pcurve->EvalPoint({std::lerp(from.GetParam(), to.GetParam(), ratio), a.pcurve});
    const VyrMathVector way = place - b.pcurve->EvalPoint({VyrFindNearest(*b.pcurve, place, low, high), b.pcurve});
    if (way.Norm() <= least) return false;
    const std::optional<VyrMathVector> inwards = VyrJointSides::FindWayInto(face, *b.edge, place);
    return inwards && *inwards * way > 0;
  });
}

// How two uses of a face's border meet away from the vertices that their edges have in common, and from further ones.
// Edges that leave one tangentially part some way behind it.
std::optional<VyrCheckDiagnosis::Contact> FindContactBeside(const VyrFace& face, const VyrListPtrVyrCell& further,
                                                            const VyrBorderUse& a, const VyrBorderUse& b) {
  const std::unique_ptr<VyrIntersectionPCrvPCrv> crossing(
      VyrCreateIntersection(a.edge->GetFactory(), nullptr, a.pcurve, {a.start, a.end}, b.pcurve, {b.start, b.end}));
  crossing->Run();
  if (!crossing->HasSolution()) return std::nullopt;
  const double tolerance = GetRoom(a, b);
  VyrListPtrVyrCell common = VyrFindCommonCorners(*a.edge, *b.edge, tolerance);
  common.Append(further);
  const auto isAtCommon = [&](const VyrMathPoint& point) {
    return std::any_of(common.begin(), common.end(),
                       [&](const VyrCell* vertex) { return Covers(vertex, point, tolerance); });
  };
  const auto isAtEnd = [&](const VyrMathPoint& point) {
    for (const VyrBorderUse* const use : {&a, &b}) {
      for (const VyrCrvParam& end : {use->start, use->end}) {
        if (use->pcurve->EvalPoint(end).DistanceTo(point) < tolerance) return true;
      }
    }
    return false;
  };
  crossing->BeginningCurve();
  while (crossing->NextCurve()) {
    VyrCrvParam from, to;
    crossing->GetCurveParams(1, from, to);
    const VyrMathPoint ends[2] = {a.pcurve->EvalPoint(from), a.pcurve->EvalPoint(to)};
    const bool staysAtVertex = std::any_of(common.begin(), common.end(), [&](const VyrCell* vertex) {
      return Covers(vertex, ends[0], tolerance) && Covers(vertex, ends[1], tolerance);
    });
    if (staysAtVertex || PassesInside(face, a, b, from, to)) continue;
    // From a common corner on they part before both end, or hardly farther than the resolution.
    const auto partsBehind = [&](int corner) {
      const VyrCrvParam& other = corner == 0 ? to : from;
      return isAtCommon(ends[corner]) && (!isAtEnd(ends[1 - corner]) || PassesInside(face, a, b, other, other));
    };
    if (!partsBehind(0) && !partsBehind(1)) return VyrCheckDiagnosis::kCommonStretch;
  }
  crossing->BeginningPoint();
  while (crossing->NextPoint()) {
    const VyrCrvParam place = crossing->GetCurveParam(1);
    if (isAtCommon(crossing->GetMathPoint(1)) || PassesInside(face, a, b, place, place)) continue;
    // Their ends may lie apart at the vertex: one of them stays with the other from there.
    const auto parts = [&](const VyrBorderUse& own, const VyrBorderUse& other, int number) {
      const double at = crossing->GetCurveParam(number).GetParam();
      return std::ranges::any_of(std::array{own.start, own.end}, [&](const VyrCrvParam& end) {
        return isAtCommon(own.pcurve->EvalPoint(end)) && RunTogether(own, other, end.GetParam(), at, tolerance);
      });
    };
    if (!parts(a, b, 1) && !parts(b, a, 2)) return VyrCheckDiagnosis::kCrossing;
  }
  return std::nullopt;
}

std::optional<VyrCheckDiagnosis::Contact> FindBorderContact(const VyrFace& face, const VyrBorderUse& a,
                                                            const VyrBorderUse& b) {
  if (a.edge == b.edge) return std::nullopt;
  const auto contact = FindContactBeside(face, {}, a, b);
  if (!contact) return std::nullopt;
  const double tolerance = GetRoom(a, b);
  const VyrFlatTips besideFirst(face, *a.edge, tolerance), besideSecond(face, *b.edge, tolerance);
  if (besideFirst.Hold(b.edge) || besideSecond.Hold(a.edge)) return std::nullopt;
  VyrListPtrVyrCell ends = besideFirst.FindEndsOn(b.edge);
  ends.Append(besideSecond.FindEndsOn(a.edge));
  return ends.Size() ? FindContactBeside(face, ends, a, b) : contact;
}

bool LiesOn(VyrVertex* vertex, const VyrListPtrVyrCell& cells) {
  VyrListPtrVyrCell supports;
  vertex->GetLyingOnCells(nullptr, supports);
  return std::any_of(supports.begin(), supports.end(), [&](const VyrCell* support) {
    return std::any_of(cells.begin(), cells.end(), [&](const VyrCell* cell) { return support->IsIn(cell); });
  });
}

bool Holds(const VyrFace& face, const VyrMathPoint& point, double tolerance = -1.0) {
  VyrSurParam at;
  face.GetSurface()->GetParam(point, at);
  return VyrLocateInFace(&face, at, tolerance).position == -1;
}

// One of two faces on one surface covers the middle of the other.
bool CoverMiddle(const VyrFace& a, const VyrFace& b, double tolerance = -1.0) {
  const auto holdsInnerPlace = [tolerance](const VyrFace& face, const VyrFace& other) {
    VyrSurParam inner;
    return other.GetInnerParam(inner) && Holds(face, other.GetSurface()->EvalPoint(inner), tolerance);
  };
  return holdsInnerPlace(a, b) || holdsInnerPlace(b, a);
}

// How far two faces may reach into each other through the gaps of their edges and of their common vertices.
double GetPlay(const VyrFace& a, const VyrFace& b) {
  double gap = std::max(VyrFaceBorder::Get(&a)->GetGap(), VyrFaceBorder::Get(&b)->GetGap());
  VyrListPtrVyrCell vertices;
  a.GetAllCells(vertices, 0);
  for (const VyrCell* const vertex : vertices) {
    if (vertex->IsIn(&b)) gap = std::max(gap, GetReach(vertex));
  }
  return gap + a.GetTolerance().GetResolution();
}

// Faces on one surface share more than their borders when the border of one runs inside the other, or else when they
// are one region. The contacts are cut at the edges of both, so each piece lies inside all the way or not at all.
bool Overlap(const VyrFace& a, const VyrFace& b, const VyrBody& contacts) {
  VyrListPtrVyrCell pieces;
  contacts.GetAllCells(pieces, 1);
  if (!pieces.Size() || !AreOnOneSurface(a, b)) return false;
  const double play = GetPlay(a, b);
  const auto liesInside = [&](const VyrCell* piece) {
    const VyrMathPoint middle = GetMiddle(static_cast<const VyrEdge&>(*piece));
    return Holds(a, middle, play) || Holds(b, middle, play);
  };
  return std::any_of(pieces.begin(), pieces.end(), liesInside) || CoverMiddle(a, b, play);
}

// Faces that touch along an edge stay on one side of each other, or one of them ends there.
bool CrossAlong(VyrEdge* edge, const VyrFace& a, const VyrFace& b) {
  constexpr double kTangent = 1e-4;
  // At a corner the gaps of its edges may add up to so much.
  if (edge->GetLength() < 4 * edge->GetTolerance().GetResolution()) return false;
  VyrListPtrVyrCell supports;
  edge->GetLyingOnCells(nullptr, supports);
  const bool isInside = std::all_of(supports.begin(), supports.end(),
                                    [](const VyrCell* support) { return support->GetDimension() == 2; });
  VyrCrvParam middle;
  middle.SetParam(0.5, edge->GetLimits());
  const VyrMathPoint point = edge->GetCurve()->EvalPoint(middle);
  VyrMathVector normals[2], along;
  for (const int k : {0, 1}) {
    VyrSurParam at;
    const VyrFace& face = k == 0 ? a : b;
    face.GetSurface()->GetParam(point, at);
    if (!face.EvalNormal(at, normals[k])) return true;
  }
  // On a touch they may part along the edge, as far as the resolution, but not across it.
  if (!edge->GetTangent(middle, along) || along.Normalize() == 0) return true;
  return isInside && std::abs((normals[0] ^ normals[1]) * along) > kTangent;
}

// Faces may lie as far beside their places as the resolution and their gaps are: where they reach no deeper through
// each other, they touch.
bool CrossWithinGaps(const VyrFace& a, const VyrFace& b, const VyrBody& contacts) {
  return !AreOnOneSurface(a, b) && VyrCrossWithin(a, b, contacts, GetPlay(a, b));
}

// ---- Pieces of a flat border that come near each other

using Chord = VyrFlatChain::Chord;
using Piece = VyrFlatChain::Piece;

// How far one chord lies beyond the other one, across the way of either and along it; negative where they are beside
// each other.
double MeasureApart(const Chord& a, const Chord& b, const VyrMathVector2D& shift) {
  double apart = -VyrMathInfinite;
  const auto look = [&](const Chord& on, const Chord& other, const VyrMathVector2D& moved) {
    const VyrMathVector2D way = on.end - on.start, first = other.start + moved - on.start,
                          last = other.end + moved - on.start;
    const double length = way.Norm();
    if (length == 0) return;
    const double heights[] = {(way ^ first) / length, (way ^ last) / length};
    const double places[] = {way * first / length, way * last / length};
    apart = std::max({apart, std::min(heights[0], heights[1]), -std::max(heights[0], heights[1]),
                      std::min(places[0], places[1]) - length, -std::max(places[0], places[1])});
  };
  look(a, b, shift);
  look(b, a, -shift);
  return apart;
}

// The largest sine between a part of a curve and its chord.
double MeasureBend(const Piece& piece, const Chord& chord) {
  const VyrMathVector2D way = chord.end - chord.start;
  double bend = 0;
  for (const double at : {chord.from, chord.to}) {
    VyrMathVector2D tangent;
    piece.Eval(at, &tangent);
    bend = std::max(bend, std::abs(way ^ tangent) / (way.Norm() * tangent.Norm()));
  }
  return bend;
}

// Two parts of curves that leave a common place in ways so different that they do not meet again, and get out of each
// other's reach.
bool PartAtOnce(const Piece& piece, const Chord& a, const Piece& other, const Chord& b, const VyrMathVector2D& shift,
                double room, double reach) {
  constexpr double kWideCosine = 0.9;  // no part bends by more than half as much
  const VyrMathVector2D ways[] = {a.end - a.start, b.end - b.start};
  // Inside of both they may as well cross where two chords end.
  const auto isEnd = [](const Piece& of, double at) {
    return std::min(std::abs(at - of.from), std::abs(at - of.to)) <= 1e-9 * std::abs(of.to - of.from);
  };
  for (const int i : {0, 1}) {
    for (const int j : {0, 1}) {
      const bool isJoint = isEnd(piece, i == 0 ? a.from : a.to) && isEnd(other, j == 0 ? b.from : b.to);
      if (&piece != &other && !isJoint) continue;
      const VyrMathVector2D between = (j == 0 ? b.start : b.end) + shift - (i == 0 ? a.start : a.end);
      if (between.SquareNorm() > room * room) continue;
      const double lengths = std::sqrt(ways[0].SquareNorm() * ways[1].SquareNorm());
      const double product = ways[0] * ways[1] * (i == j ? 1 : -1);
      if (product < kWideCosine * lengths) return true;
      constexpr double kMargin = 1.1, kLeast = 1e-3;
      const double across = std::abs(ways[0] ^ ways[1]);
      return across > (kMargin * (MeasureBend(piece, a) + MeasureBend(other, b)) + kLeast) * lengths &&
             across >= reach * std::max(ways[0].Norm(), ways[1].Norm());
    }
  }
  return false;
}

// Whether two parts of curves come within reach of each other elsewhere than where they join; halved as long as that
// tells more.
bool MayMeet(const Piece& piece, const Chord& a, const Piece& other, const Chord& b, const VyrMathVector2D& shift,
             double room, double reach, int halvings = 4) {
  if (PartAtOnce(piece, a, other, b, shift, room, reach)) return false;
  if (MeasureApart(a, b, shift) > a.room + b.room + reach) return false;
  if (halvings == 0) return true;
  const bool isFirst = (a.end - a.start).SquareNorm() > (b.end - b.start).SquareNorm();
  Chord halves[] = {isFirst ? a : b, isFirst ? a : b};
  halves[0].to = halves[1].from = 0.5 * (halves[0].from + halves[0].to);
  halves[0].end = halves[1].start = (isFirst ? piece : other).Eval(halves[0].to);
  return std::ranges::any_of(halves, [&](Chord& half) {
    half.room *= 0.3;  // a quarter of the bow is left
    return isFirst ? MayMeet(piece, half, other, b, shift, room, reach, halvings - 1)
                   : MayMeet(piece, a, other, half, shift, room, reach, halvings - 1);
  });
}

bool AreNear(const VyrEdge& a, const VyrEdge& b) {
  VyrMathBox boxes[2];
  const double resolution = a.GetTolerance().GetResolution();
  return a.GetBoundingBox(boxes[0]) && b.GetBoundingBox(boxes[1]) && boxes[0].IsIntersecting(boxes[1], resolution);
}

// Numbers, among all uses of the border, of the edges that do not lie inside the face, and which of these edges are
// meant. Faster than to read the uses where most edges are old.
std::pair<std::vector<int>, std::vector<bool>> NumberOuterUses(const VyrFace& face,
                                                               const std::function<bool(const VyrEdge*)>& isMeant) {
  std::vector<int> numbers;
  std::vector<bool> areMeant;
  int number = 0;
  for (const VyrUse& loop : face.GetUses()) {
    const bool isInside = VyrFaceBorder::GetLocation(loop) == 2;
    for (const VyrUse& use : loop.held->GetUses()) {
      if (!isInside && use.held->GetDimension() == 1) {
        numbers.push_back(number);
        areMeant.push_back(isMeant(static_cast<const VyrEdge*>(use.held)));
      }
      ++number;
    }
  }
  return {std::move(numbers), std::move(areMeant)};
}

// The pieces of a flat border, counted through all chains without the sides of poles, and which of them may meet
// elsewhere than where they join.
class NearPieces {
public:
  NearPieces(const VyrFlatBorder& border, const std::vector<bool>& isNew, double room, double reach = 0)
      : border_(border), isNew_(isNew), room_(room), reach_(reach) {
    constexpr std::size_t kFewChains = 8;
    const auto& chains = border.GetChains();
    const VyrSurface* const surface = border.GetSurface();
    const bool isMany = chains.size() > kFewChains && surface->GetPeriod(1) <= 0 && surface->GetPeriod(2) <= 0;
    std::vector<VyrMathBox> boxes;
    int first = 0;
    for (const auto& chain : chains) {
      firsts_.push_back(first);
      first += CountCurves(*chain);
      if (isMany) boxes.push_back(chain->GetBox());
    }
    if (isMany) tree_ = VyrBoxTree(boxes);
  }

  // Until `visit` answers true.
  bool Visit(const std::function<bool(int, int)>& visit) const {
    for (std::size_t i = 0; i < firsts_.size(); ++i) {
      const VyrFlatChain& chain = *border_.GetChains()[i];
      const auto first = isNew_.begin() + firsts_[i], end = first + CountCurves(chain);
      if (std::find(first, end, true) == end) continue;  // most holes of a face that was cut
      for (const Chord& chord : chain.GetChords()) {
        const Piece& own = chain.GetPieces()[chord.piece];
        const int piece = firsts_[i] + chord.piece;
        if (!chord.isBridge && own.curve && isNew_[piece] && VisitNear(own, chord, piece, visit)) return true;
      }
    }
    return false;
  }

private:
  static int CountCurves(const VyrFlatChain& chain) {
    const auto& pieces = chain.GetPieces();
    return static_cast<int>(std::ranges::count_if(pieces, [](const auto& piece) { return piece.curve != nullptr; }));
  }

  bool VisitNear(const Piece& own, const Chord& chord, int piece, const std::function<bool(int, int)>& visit) const {
    const auto [left, right] = std::minmax({chord.start.GetX(), chord.end.GetX()});
    const auto [bottom, top] = std::minmax({chord.start.GetY(), chord.end.GetY()});
    const double room = chord.room + room_;
    const VyrMathPoint2D low(left - room, bottom - room), high(right + room, top + room);
    bool isDone = false;
    const auto visitChain = [&](int number) {
      if (!isDone) isDone = VisitChain(number, low, high, own, chord, piece, visit);
    };
    if (tree_.GetBox().IsEmpty()) {
      for (int i = 0; i < static_cast<int>(firsts_.size()); ++i) visitChain(i);
    } else {
      for (const int i : tree_.Find({{low.GetX(), low.GetY(), 0}, {high.GetX(), high.GetY(), 0}})) visitChain(i);
    }
    return isDone;
  }

  bool VisitChain(int chainNumber, const VyrMathPoint2D& low, const VyrMathPoint2D& high, const Piece& own,
                  const Chord& chord, int piece, const std::function<bool(int, int)>& visit) const {
    const VyrFlatChain& chain = *border_.GetChains()[chainNumber];
    const int first = firsts_[chainNumber];
    bool isDone = false;
    VisitImages(chain, low, high, [&](const VyrMathVector2D& shift) {
      const auto look = [&](const Chord& other) {
        if (isDone || &other == &chord || other.isBridge) return;
        const Piece& near = chain.GetPieces()[other.piece];
        const int number = first + other.piece;
        if (!near.curve) {
          const bool isPassed = MeasureApart(chord, other, shift) <= chord.room + room_;
          isDone = isPassed && VisitPole(chain, other, first, piece, visit);
        } else if (!isNew_[number] || number >= piece) {
          isDone = MayMeet(own, chord, near, other, shift, room_, reach_) && visit(piece, number);
        }
      };
      constexpr std::size_t kFewChords = 256;  // a tree over them takes longer than the look itself
      if (chain.GetChords().size() > kFewChords) return chain.VisitChords(low - shift, high - shift, look);
      for (const Chord& other : chain.GetChords()) {
        if (!other.IsApartFrom(low - shift, high - shift)) look(other);
      }
    });
    return isDone;
  }

  // What passes a pole so closely meets all that ends there, wherever they lie round it.
  bool VisitPole(const VyrFlatChain& chain, const Chord& side, int first, int piece,
                 const std::function<bool(int, int)>& visit) const {
    const VyrMathVector2D way = side.end - side.start;
    const int across = std::abs(way.GetX()) > std::abs(way.GetY()) ? 1 : 0;
    const double level = VyrFlatChain::GetCoordinate(side.start, across);
    const auto endsThere = [&](const Piece& one) {
      return std::min(std::abs(VyrFlatChain::GetCoordinate(one.Eval(one.from), across) - level),
                      std::abs(VyrFlatChain::GetCoordinate(one.Eval(one.to), across) - level)) < 0.1 * room_;
    };
    const auto& pieces = chain.GetPieces();
    for (int i = 0; i < static_cast<int>(pieces.size()) && pieces[i].curve; ++i) {
      if (first + i != piece && endsThere(pieces[i]) && visit(piece, first + i)) return true;
    }
    return false;
  }

  // In closed directions, with the whole periods that bring the chain to a place.
  template <class Visit>
  void VisitImages(const VyrFlatChain& chain, const VyrMathPoint2D& low, const VyrMathPoint2D& high,
                   Visit visit) const {
    VyrMathPoint start, end;
    if (!chain.GetBox().GetExtremities(start, end)) return;
    const double period[] = {border_.GetSurface()->GetPeriod(1), border_.GetSurface()->GetPeriod(2)};
    const double from[] = {start.GetX(), start.GetY()}, to[] = {end.GetX(), end.GetY()};
    int first[2] = {0, 0}, last[2] = {0, 0};
    for (const int k : {0, 1}) {
      const double least = VyrFlatChain::GetCoordinate(low, k) - to[k];
      const double greatest = VyrFlatChain::GetCoordinate(high, k) - from[k];
      if (period[k] <= 0 && (least > 0 || greatest < 0)) return;
      if (period[k] <= 0) continue;
      first[k] = static_cast<int>(std::ceil(least / period[k]));
      last[k] = static_cast<int>(std::floor(greatest / period[k]));
    }
    for (int i = first[0]; i <= last[0]; ++i) {
      for (int j = first[1]; j <= last[1]; ++j) visit(VyrMathVector2D(i * period[0], j * period[1]));
    }
  }

  const VyrFlatBorder& border_;
  const std::vector<bool>& isNew_;
  double room_, reach_;
  std::vector<int> firsts_;  // the number of each chain's first piece
  VyrBoxTree tree_;          // over many chains
};

// Tells edges apart that have at most a common vertex, as nearly all of a border do: by their flat images, where
// parameters are lengths.
class Corners {
public:
  explicit Corners(const VyrFace& face) {
    const int type = face.GetSurface()->GetBasicSurface()->GetTypeId();
    if (type != VyrPlane::kTypeId && type != VyrCylinder::kTypeId) return;
    isKnown_ = true;
    const auto border = VyrFaceBorder::Get(&face);
    std::vector<int> numbers;
    for (int i = 0; const VyrBorderUse use : border->GetUses()) {
      if (use.edge && use.side != 2) numbers.push_back(i);
      ++i;
    }
    room_ = 2 * std::max(face.GetTolerance().GetResolution(), border->GetGap());
    const std::vector<bool> all(numbers.size(), true);
    NearPieces(border->GetFlatBorder(), all, room_, room_).Visit([&](int a, int b) {
      near_.insert(std::minmax(numbers[a], numbers[b]));
      return false;
    });
  }

  // Whether an edge is seen not to come back to itself.
  bool RunsClear(const VyrBorderUse& use, int number) const {
    return isKnown_ && use.side != 2 && !near_.contains({number, number});
  }
  // Of two uses, the first one with the lower number.
  bool Part(const VyrBorderUse& a, int first, const VyrBorderUse& b, int second) const {
    return isKnown_ && a.side != 2 && b.side != 2 && !near_.contains({first, second}) &&
           HaveClearEnds(*a.edge, *b.edge);
  }

private:
  // But for common vertices no ends lie near each other.
  bool HaveClearEnds(const VyrEdge& a, const VyrEdge& b) const {
    for (const VyrVertex* const own : {a.GetStartVertex(), a.GetEndVertex()}) {
      for (const VyrVertex* const other : {b.GetStartVertex(), b.GetEndVertex()}) {
        if (!own || !other) return false;
        if (own != other && own->GetMathPoint().DistanceTo(other->GetMathPoint()) < 2 * room_) return false;
      }
    }
    return true;
  }

  bool isKnown_ = false;
  double room_ = 0;
  std::set<std::pair<int, int>> near_;  // uses
};

}  // namespace

std::optional<std::pair<VyrEdge*, VyrEdge*>> VyrFindNewBorderCrossing(
    const VyrFace* face, const std::function<bool(const VyrEdge*)>& isNew) {
  const auto [numbers, areNew] = NumberOuterUses(*face, isNew);
  if (std::ranges::find(areNew, true) == areNew.end()) return std::nullopt;
  const auto border = VyrFaceBorder::Get(face);
  std::optional<std::pair<VyrEdge*, VyrEdge*>> found;
  std::set<std::pair<int, int>> known;
  const double resolution = face->GetTolerance().GetResolution(), room = 2 * std::max(resolution, border->GetGap());
  NearPieces(border->GetFlatBorder(), areNew, room, resolution).Visit([&](int a, int b) {
    const std::pair<int, int> pair = std::minmax(a, b);
    if (!known.insert(pair).second) return false;
    const VyrBorderUse first = border->GetUses()[numbers[pair.first]], second = border->GetUses()[numbers[pair.second]];
    if (a != b && (first.edge == second.edge || !AreNear(*first.edge, *second.edge))) return false;
    const bool cross =
        a == b ? VyrFindSelfCrossing(first.edge).has_value() : FindBorderContact(*face, first, second).has_value();
    if (cross) found.emplace(first.edge, second.edge);
    return cross;
  });
  return found;
}

bool VyrVisitBorderCrossings(VyrFace* face,
                             const std::function<bool(VyrEdge*, VyrEdge*, VyrCheckDiagnosis::Contact)>& visit) {
  const auto border = VyrFaceBorder::Get(face);
  const VyrFaceBorder::Uses uses = border->GetUses();
  const Corners corners(*face);
  const double resolution = face->GetTolerance().GetResolution();
  for (int i = 0; i < static_cast<int>(uses.size()); ++i) {
    VyrMathBox box;
    const VyrBorderUse use = uses[i];
    if (!use.edge || !use.edge->GetBoundingBox(box)) continue;
    const bool crossesItself = !corners.RunsClear(use, i) && VyrFindSelfCrossing(use.edge);
    if (crossesItself && visit(use.edge, use.edge, VyrCheckDiagnosis::kSelfCrossing)) return true;
    for (const int near : border->FindUsesNear(box, resolution)) {
      if (near <= i) continue;
      const VyrBorderUse other = uses[near];
      if (!other.edge || corners.Part(use, i, other, near)) continue;
      const auto contact = FindBorderContact(*face, use, other);
      if (contact && visit(use.edge, other.edge, *contact)) return true;
    }
  }
  return false;
}

std::optional<VyrCheckDiagnosis::Contact> VyrFindContact(VyrCell* a, VyrCell* b, VyrBody* places) {
  const ScratchBody found = MakeScratchBody(*a);
  VyrContactFinder finder(found.get(), nullptr);
  finder.SetOperand(0, a);
  finder.SetOperand(1, b);
  finder.SetIgnoreSharedVertices();
  if (!finder.FillBody()) return std::nullopt;
  VyrListPtrVyrCell common;
  a->GetCommonCells(b, common);
  std::optional<VyrCheckDiagnosis::Contact> contact;
  VyrTopCutting::DesactivateCutting(found.get());
  const bool overlap = a->GetDimension() == 2 && b->GetDimension() == 2 &&
                       Overlap(static_cast<VyrFace&>(*a), static_cast<VyrFace&>(*b), *found);
  const auto classify = [&](VyrCell* cell) {
    const bool isStretch = cell->GetDimension() == 1;
    if (a->GetDimension() == 1 && b->GetDimension() == 1) {
      return isStretch ? VyrCheckDiagnosis::kCommonStretch : VyrCheckDiagnosis::kCrossing;
    }
    if (a->GetDimension() != 2 || b->GetDimension() != 2) return VyrCheckDiagnosis::kCrossing;
    const auto &first = static_cast<VyrFace&>(*a), &second = static_cast<VyrFace&>(*b);
    const bool cross = isStretch && (CrossAlong(static_cast<VyrEdge*>(cell), first, second) ||
                                     (AreOnOneSurface(first, second) && CoverMiddle(first, second)));
    return cross ? VyrCheckDiagnosis::kCrossing : VyrCheckDiagnosis::kTouch;
  };
  const CommonPlaces shared(a, b);
  const auto isShared = [&](const VyrCell* piece) {
    return shared.Hold(piece->GetDimension() == 0 ? static_cast<const VyrVertex*>(piece)->GetMathPoint()
                                                  : GetMiddle(static_cast<const VyrEdge&>(*piece)));
  };
  for (int i = 1; VyrDomain* const domain = found->GetDomain(i); ++i) {
    VyrCell* const cell = domain->GetCell(1);
    VyrListPtrVyrCell pieces;
    domain->GetAllCells(pieces);
    const bool isRim = overlap && cell->GetDimension() == 1;
    if (!isRim && std::all_of(pieces.begin(), pieces.end(), isShared)) continue;
    if (cell->GetDimension() == 0 && LiesOn(static_cast<VyrVertex*>(cell), common)) continue;
    // A string that begins along a border may go on through both.
    for (int k = 1; VyrCell* const piece = domain->GetCell(k); ++k) {
      if (k > 1 && isShared(piece)) continue;
      const VyrCheckDiagnosis::Contact present = isRim ? VyrCheckDiagnosis::kCrossing : classify(piece);
      if (!contact || *contact == VyrCheckDiagnosis::kTouch || present == VyrCheckDiagnosis::kCommonStretch) {
        contact = present;
      }
    }
    if (places) places->AddDomain(domain);
  }
  return contact;
}

bool VyrDoFacesCross(VyrFace* a, VyrFace* b, VyrSideBySide* views) {
  std::optional<CommonPlaces> shared;
  const auto isShared = [&](const VyrMathPoint& place) {
    if (!shared) shared.emplace(a, b);
    return shared->Hold(place);
  };
  VyrSideBySide own;
  if ((views ? views : &own)->Shows(*a, *b, isShared)) return false;
  const ScratchBody places = MakeScratchBody(*a);
  const auto contact = VyrFindContact(a, b, places.get());
  if (contact && *contact != VyrCheckDiagnosis::kTouch && !CrossWithinGaps(*a, *b, *places)) return true;
  return VyrFindSheetCrossing(*a, *b, isShared).has_value();
}

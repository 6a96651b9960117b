#include "VyrBorderCrossings.h"

#include <array>
#include <cmath>
#include <memory>
#include <set>

#include "VyrBoxTree.h"
#include "VyrCurveFoot.h"
#include "VyrCylinder.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFlatTips.h"
#include "VyrHostedRun.h"
#include "VyrIntersectionPCrvPCrv.h"
#include "VyrJointSides.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrSelfCrossing.h"
#include "VyrShellGaps.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {

// Around a vertex everything is one place as far as its edges pass each other.
bool Covers(const VyrCell& cell, const VyrMathPoint& place, double tolerance) {
  const auto& vertex = static_cast<const VyrVertex&>(cell);
  return place.DistanceTo(vertex.GetMathPoint()) < VyrGetCornerReach(vertex) + tolerance;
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

// One for all neighbours of a use of a border: it keeps what it knows of that.
using BorderCrossing = std::unique_ptr<VyrIntersectionPCrvPCrv>;

// How two uses of a face's border meet away from the vertices that their edges have in common, and from further ones.
// Edges that leave one tangentially part some way behind it.
std::optional<VyrCheckDiagnosis::Contact> FindContactBeside(const VyrFace& face, const VyrListPtrVyrCell& further,
                                                            const VyrBorderUse& a, const VyrBorderUse& b,
                                                            BorderCrossing& crossing) {
  if (crossing) {
    crossing->SetOther(b.pcurve, {b.start, b.end});
  } else {
    crossing.reset(
        VyrCreateIntersection(a.edge->GetFactory(), nullptr, a.pcurve, {a.start, a.end}, b.pcurve, {b.start, b.end}));
  }
  crossing->Run();
  if (!crossing->HasSolution()) return std::nullopt;
  const double tolerance = GetRoom(a, b);
  VyrListPtrVyrCell common = VyrFindCommonCorners(*a.edge, *b.edge, tolerance);
  common.Append(further);
  const auto isAtCommon = [&](const VyrMathPoint& point) {
    return std::any_of(common.begin(), common.end(),
                       [&](const VyrCell* vertex) { return Covers(*vertex, point, tolerance); });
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
      return Covers(*vertex, ends[0], tolerance) && Covers(*vertex, ends[1], tolerance);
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
                                                            const VyrBorderUse& b, BorderCrossing& crossing) {
  if (a.edge == b.edge) return std::nullopt;
  const auto contact = FindContactBeside(face, {}, a, b, crossing);
  if (!contact) return std::nullopt;
  const double tolerance = GetRoom(a, b);
  const VyrFlatTips besideFirst(face, *a.edge, tolerance), besideSecond(face, *b.edge, tolerance);
  if (besideFirst.Hold(b.edge) || besideSecond.Hold(a.edge)) return std::nullopt;
  VyrListPtrVyrCell ends = besideFirst.FindEndsOn(b.edge);
  ends.Append(besideSecond.FindEndsOn(a.edge));
  return ends.Size() ? FindContactBeside(face, ends, a, b, crossing) : contact;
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
    BorderCrossing crossing;
    const bool cross = a == b ? VyrFindSelfCrossing(first.edge).has_value()
                              : FindBorderContact(*face, first, second, crossing).has_value();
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
    VyrHostedRun::Ask();
    VyrMathBox box;
    const VyrBorderUse use = uses[i];
    if (!use.edge || !use.edge->GetBoundingBox(box)) continue;
    const bool crossesItself = !corners.RunsClear(use, i) && VyrFindSelfCrossing(use.edge);
    if (crossesItself && visit(use.edge, use.edge, VyrCheckDiagnosis::kSelfCrossing)) return true;
    BorderCrossing crossing;
    for (const int near : border->FindUsesNear(box, resolution)) {
      if (near <= i) continue;
      const VyrBorderUse other = uses[near];
      if (!other.edge || corners.Part(use, i, other, near)) continue;
      const auto contact = FindBorderContact(*face, use, other, crossing);
      if (contact && visit(use.edge, other.edge, *contact)) return true;
    }
  }
  return false;
}

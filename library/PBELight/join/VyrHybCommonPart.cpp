#include <algorithm>
#include <cmath>

#include "JoinCells.h"
#include "VyrConfusionCrvCrv.h"
#include "VyrEdgeCurve.h"
#include "VyrExtHybAssemble.h"
#include "VyrFewList.h"
#include "VyrGeoFactory.h"
#include "VyrGeoFactoryProtected.h"
#include "VyrHybMergeFilters.h"
#include "VyrHybNewEdge.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewVertex.h"
#include "VyrInclusionPtCrv.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrMergedCurve.h"
#include "VyrSimCurve.h"
#include "VyrTolerance.h"

namespace {

// An end that is met from beyond makes no overlap: cosine between the way to it and the edge there.
constexpr double kBeyondEnd = 0.17;

// One of the two edges, on the curve on which they are compared.
struct Side : VyrHybNewEdge::Span {
  VyrHybNewEdge* edge;
  VyrCrvLimits limits;

  Side(VyrHybNewEdge* own, int index) : edge(own) {
    if (index == 0) {
      static_cast<Span&>(*this) = own->GetSpan();
    } else {
      curve = edge->GetCurveAndLimits(index, &sense, &params[0], &params[1]);
      for (int end = 0; curve && end < 2; ++end) points[end] = edge->GetFaceBorders()[index - 1]->GetPoint(end + 1);
    }
    limits = VyrCrvLimits(params[0], params[1]);
  }
  VyrHybNewVertex* GetVertex(int end) const { return end == 0 ? edge->GetStartVertex() : edge->GetEndVertex(); }
};

constexpr int kInner = 2;

// A place of one edge with the place of the other that lies beside it. Ends are 0 start, 1 end, or inner.
struct Pair {
  VyrCrvParam params[2];
  VyrMathPoint points[2];
  int ends[2];
};

// Finds how far two edges run together: from places that belong together, met at common vertices, at ends that lie on
// one another, and at the feet of ends on the other edge.
class CommonPartFinder {
public:
  CommonPartFinder(JoinCells& cells, VyrHybNewEdge* edge1, int curve1, VyrHybNewEdge* edge2, int curve2,
                   double tolerance, bool exact, bool strong, bool refusesGaps)
      : cells_(cells),
        join_(cells.GetJoin()),
        sides_{Side(edge1, curve1), Side(edge2, curve2)},
        tolerance_(tolerance),
        exact_(exact),
        strong_(strong && join_.IsAtLevel(VyrKroVersionLevel_NewJoin_StrongCurvature)),
        refusesGaps_(refusesGaps && !join_.IsAtLevel(VyrKroVersionLevel_Join_HybEdge_GetBoundingBox_New)),
        resolution_(cells.GetResolution()) {}

  bool Find(VyrHybCommonPart& part) {
    if (!sides_[0].curve || !sides_[1].curve) return false;
    for (const Side& side : sides_) {
      if (!side.GetVertex(0) || !side.GetVertex(1)) {
        VyrKronull();
        return false;
      }
    }
    FindCommonVertices();
    PairNearEnds(resolution_, GetEndsWithPartner());
    FindEndsInReach();
    if (MeetAtOnePlace() || !ProjectEnds()) return false;
    if (!exact_ && pairs_.size() < 2 && join_.IsAtLevel(VyrKroVersionLevel_Join_VtxDistanceIfNoProjection)) {
      // The ends are free again, but for a single pair and what belongs to it.
      Ends taken{};
      if (!pairs_.empty()) {
        taken = GetEndsWithPartner();
        for (int s = 0; s < 2; ++s) {
          if (pairs_[0].ends[s] != kInner) taken[s][pairs_[0].ends[s]] = true;
        }
      }
      PairNearEnds(tolerance_, taken);
    }
    if (pairs_.size() < 2) return false;
    std::ranges::stable_sort(pairs_, {}, [](const Pair& pair) { return pair.params[0].GetParam(); });
    if (join_.IsDumpLongActive()) DumpPairs();
    const auto isPart = [&] { return SpanPart(part) && DoEndsAnswer(); };
    return ((Walk(part) && isPart()) || (WalkPastBends(part) && isPart())) && MakeCurve(part);
  }

private:
  using Ends = std::array<std::array<bool, 2>, 2>;  // by edge, then start and end

  void Add(int end1, int end2) {
    pairs_.push_back({{sides_[0].params[end1], sides_[1].params[end2]},
                      {sides_[0].points[end1], sides_[1].points[end2]},
                      {end1, end2}});
    isPaired_[0][end1] = isPaired_[1][end2] = true;
  }

  void FindCommonVertices() {
    for (int i = 0; i < 2; ++i) {
      for (int j = 0; j < 2; ++j) {
        if (sides_[0].GetVertex(i) != sides_[1].GetVertex(j)) continue;
        partner_[0][i] = j, partner_[1][j] = i;
        const bool isNear = (sides_[0].points[i] - sides_[1].points[j]).SquareNorm() <= resolution_ * resolution_;
        const bool isOpposite = strong_ && sides_[0].edge->GetTangent(i) * sides_[1].edge->GetTangent(j) < 0;
        if (isNear && !isOpposite) Add(i, j);
        break;
      }
    }
  }

  Ends GetEndsWithPartner() const {
    Ends ends;
    for (int s = 0; s < 2; ++s) ends[s] = {partner_[s][0] >= 0, partner_[s][1] >= 0};
    return ends;
  }

  void PairNearEnds(double tolerance, const Ends& taken) {
    for (int i = 0; i < 2; ++i) {
      for (int j = 0; j < 2 && !taken[0][i]; ++j) {
        if (taken[1][j] || (sides_[0].points[i] - sides_[1].points[j]).SquareNorm() > tolerance * tolerance) continue;
        Add(i, j);
        break;
      }
    }
  }

  void FindEndsInReach() {
    const bool looksAtBoxes = join_.IsAtLevel(VyrKroVersionLevel_Join_HybEdge_GetBoundingBox_New);
    for (int s = 0; s < 2; ++s) {
      const VyrMathBox* const box = looksAtBoxes ? sides_[1 - s].edge->GetBoundingBox() : nullptr;
      for (int end = 0; end < 2; ++end) {
        isInReach_[s][end] = !looksAtBoxes || (box && box->IsContaining(sides_[s].points[end], tolerance_));
      }
    }
  }

  // At most corners two edges only touch: wherever ends are projected, all places on one of the edges are its end
  // there.
  bool MeetAtOnePlace() {
    for (int s = 0; s < 2; ++s) {
      int places = 0, end = 0, feet = 0, foot = 0;
      for (int i = 0; i < 2; ++i) {
        if (isPaired_[s][i] || isInReach_[s][i]) ++places, end = i;
        if (!isPaired_[1 - s][i] && isInReach_[1 - s][i]) ++feet, foot = i;
      }
      if (places > 1 || feet > 1) continue;
      if (feet == 0 || (places == 1 && IsFootAtEnd(s, end, sides_[1 - s].points[foot]))) return true;
    }
    return false;
  }

  bool IsFootAtEnd(int s, int end, const VyrMathPoint& point) const {
    const Side& side = sides_[s];
    return side.edge->GetBend(side.curve, side.limits)
        .KeepsFeetAt(side.points[end], side.edge->GetTangentOn(side.curve, side.sense, side.params[end], end), point,
                     0.5 * resolution_);
  }

  bool ProjectEnds() {
    int projected[2] = {0, 0};
    for (int a = 0; a < 2; ++a) {
      for (int end = 0; end < 2; ++end) {
        if (isPaired_[a][end]) continue;
        if (a == 1 && end == 1 && pairs_.empty() && join_.IsAtLevel(VyrKroVersionLevel_Join_EdgeMerging_Perfos)) {
          continue;  // one pair more would not do
        }
        const std::size_t before = pairs_.size();
        if (!ProjectEnd(a, end)) return false;
        projected[a] += static_cast<int>(pairs_.size() - before);
      }
    }
    if (join_.IsAtLevel(VyrKroVersionLevel_Join_TestConfusionPourrie)) {
      judges_[0] = projected[0] >= projected[1];
      judges_[1] = projected[1] >= projected[0];
    }
    return true;
  }

  bool ProjectEnd(int a, int end) {
    if (!isInReach_[a][end]) return true;
    const Side &from = sides_[a], &on = sides_[1 - a];
    VyrInclusionPtCrv* const inclusion = on.edge->GetInclusion(on.curve);
    if (VyrIsMissing({inclusion})) return false;
    // Other pairs ask for it when the search, which knows it now, has been forgotten.
    on.edge->GetBend(on.curve, on.limits);
    inclusion->SetPoint(from.points[end]);
    inclusion->SetTolerance(tolerance_);
    inclusion->SetLimits(on.limits);
    inclusion->Run();

    double nearest = tolerance_;
    for (inclusion->BeginningPoint(); inclusion->NextPoint();) nearest = std::min(nearest, inclusion->GetDistance());
    const double same = join_.GetFactory()->GetTolerance().GetLengthTolerance();
    for (inclusion->BeginningPoint(); inclusion->NextPoint();) {
      if (inclusion->GetDistance() - nearest < same) AddFoot(a, end, inclusion->GetCurveParam());
    }
    return true;
  }

  void AddFoot(int a, int end, const VyrCrvParam& foot) {
    const Side &from = sides_[a], &on = sides_[1 - a];
    int at = kInner;
    for (int i = 0; i < 2 && at == kInner; ++i) {
      if (std::abs(foot.GetParam() - on.params[i].GetParam()) <= cells_.GetParametricTolerance()) at = i;
    }
    const VyrMathPoint point = at == kInner ? on.curve->EvalPoint(foot) : on.points[at];
    if (at != kInner) {
      VyrMathVector way = point - from.points[end];
      if (way.Normalize() > 0 && std::abs(way * on.edge->GetTangent(at)) >= kBeyondEnd) return;
    }
    const auto isAt = [&](int i) { return at == i || (point - on.points[i]).Norm() <= resolution_; };
    const int code = isAt(0) == isAt(1) ? kInner : isAt(0) ? 0 : 1;
    // What has a common vertex elsewhere does not belong here.
    if (partner_[a][end] < 0) {
      if (code != kInner && partner_[a][1 - end] == code) return;
    } else if (code != kInner && partner_[a][end] != code) {
      return;
    }
    Pair pair;
    pair.params[a] = from.params[end], pair.params[1 - a] = foot;
    pair.points[a] = from.points[end], pair.points[1 - a] = point;
    pair.ends[a] = end, pair.ends[1 - a] = code;
    pairs_.push_back(pair);
  }

  // Tangent into the edge at a pair's end, and whether the curve runs with it.
  struct Heading {
    VyrMathVector tangent;
    int sign;
  };
  Heading GetHeading(const Pair& pair, int s) const {
    const Side& side = sides_[s];
    const int end = pair.ends[s];
    const int sign = (end == 0) == (side.sense == 1) ? 1 : -1;
    if (looksPastBends_) return {GetWayAhead(side, pair.params[s], sign), sign};
    const bool isMoved =
        std::abs(pair.params[s].GetParam() - side.params[end].GetParam()) > cells_.GetParametricTolerance();
    return {strong_ && isMoved ? side.edge->GetTangentOn(side.curve, side.sense, pair.params[s], end)
                               : side.edge->GetTangent(end),
            sign};
  }

  // Of the curve at an inner place.
  VyrMathVector GetWayAt(const Pair& pair, int s) const {
    if (!looksPastBends_) return sides_[s].curve->EvalFirstDerivative(pair.params[s]);
    return GetWayAhead(sides_[s], pair.params[s], 1) - GetWayAhead(sides_[s], pair.params[s], -1);
  }

  // Along the curve as far as the tolerance, or to its end.
  VyrMathVector GetWayAhead(const Side& side, const VyrCrvParam& from, int sign) const {
    const double speed = side.curve->EvalFirstDerivative(from).Norm();
    const double low = side.limits.GetLow().GetParam(), high = side.limits.GetHigh().GetParam();
    const double to = speed > 0 ? std::clamp(from.GetParam() + sign * tolerance_ / speed, low, high) : from.GetParam();
    return side.curve->EvalPoint({to, side.curve}) - side.curve->EvalPoint(from);
  }

  // An end may lie in a bend narrower than the tolerance, where its tangent tells nothing.
  bool WalkPastBends(VyrHybCommonPart& part) {
    part = VyrHybCommonPart();
    first_ = last_ = nullptr;
    looksPastBends_ = true;
    return Walk(part);
  }

  // Follows the pairs as long as the edges keep running the same way.
  bool Walk(VyrHybCommonPart& part) {
    int signs[2] = {0, 0}, changes[2] = {0, 0};
    for (const Pair& pair : pairs_) {
      const bool known[2] = {pair.ends[0] != kInner, pair.ends[1] != kInner};
      if (!known[0] && !known[1]) {
        VyrKronull();
        return false;
      }
      Heading headings[2];
      for (int s = 0; s < 2; ++s) {
        if (known[s]) headings[s] = GetHeading(pair, s);
      }
      if (known[0] && known[1]) {
        if (headings[0].tangent * headings[1].tangent < 0) {
          if (partner_[0][pair.ends[0]] < 0 || !join_.IsAtLevel(VyrKroVersionLevel_Join_SolveAllAutoMerging)) continue;
          if (join_.IsDumpLongActive()) VyrKroOutput::GetOut() << "Opposite tangent on common vertex\n";
        }
      } else {
        const int s = known[0] ? 1 : 0;
        headings[s].sign = GetWayAt(pair, s) * headings[1 - s].tangent < 0 ? -1 : 1;
      }
      for (int s = 0; s < 2; ++s) {
        if (signs[s] && headings[s].sign != signs[s]) ++changes[s];
      }
      if (changes[0] >= 2 || changes[1] >= 2) break;
      for (int s = 0; s < 2; ++s) {
        signs[s] = headings[s].sign;
        part.limits[s].AddInside(pair.params[s]);
        if (!known[s]) continue;
        part.ends[2 * s + pair.ends[s]] = true;
        if (const int partner = partner_[s][pair.ends[s]]; partner >= 0) part.ends[2 * (1 - s) + partner] = true;
      }
      if (!first_) first_ = &pair;
      last_ = &pair;
    }
    if (!first_ || first_ == last_) return false;
    // Edges that only touch have no common part.
    for (int s = 0; s < 2; ++s) {
      if ((first_->points[s] - last_->points[s]).Norm() <= resolution_) return false;
    }
    return true;
  }

  // Round a corner within the tolerance, places on one edge may go out and back on the other.
  bool SpanPart(const VyrHybCommonPart& part) const {
    for (int s = 0; s < 2; ++s) {
      const double span = std::abs(last_->params[s].GetParam() - first_->params[s].GetParam());
      const double whole = part.limits[s].GetHigh().GetParam() - part.limits[s].GetLow().GetParam();
      if (span < 0.5 * whole) return false;
    }
    return true;
  }

  // The edge of which more ends were projected judges, or either of two alike: whichever comes first.
  bool DoEndsAnswer() const { return (judges_[0] && DoEndsAnswer(0)) || (judges_[1] && DoEndsAnswer(1)); }

  // The first place on one edge answers to the first or the last one on the other, and the last place to the other end.
  bool DoEndsAnswer(int i) const {
    const int j = 1 - i;
    const auto distance = [](const VyrMathPoint& a, const VyrMathPoint& b) { return (a - b).SquareNorm(); };
    const VyrMathPoint &f = first_->points[i], &l = last_->points[i];
    const VyrMathPoint &otherF = first_->points[j], &otherL = last_->points[j];
    if (distance(f, otherF) <= distance(f, otherL)) return distance(l, otherL) <= distance(l, otherF);
    return distance(l, otherF) <= distance(l, otherL);
  }

  // What is left of two edges lies farther apart than it runs together: by chance, where corners are near each other.
  bool ArePassing(double gap) const {
    const auto isLeft = [](const Side& side) { return !side.edge->IsInitialEdge(); };
    return std::ranges::all_of(sides_, isLeft) && (first_->points[0] - last_->points[0]).Norm() < gap;
  }

  // All that is merged of an edge, from the side of the first pair on. Beside a skew edge other pairs reach farther.
  std::pair<VyrCrvParam, VyrCrvParam> GetRange(const VyrHybCommonPart& part, int s) const {
    const VyrCrvParam low = part.limits[s].GetLow(), high = part.limits[s].GetHigh();
    return first_->params[s] < last_->params[s] ? std::pair(low, high) : std::pair(high, low);
  }

  bool MakeCurve(VyrHybCommonPart& part) const {
    auto* const maker = VyrGeoFactoryProtected::GetFactoryProtectedInterface(join_.GetFactory());
    if (sides_[0].curve == sides_[1].curve) {
      VyrCrvLimits common = part.limits[0];
      if (common.SetToIntersection(part.limits[1]) <= cells_.GetParametricTolerance()) return false;
      part.limits[0] = part.limits[1] = common;
      part.curve.reset(maker->CreateSimCurve(sides_[0].curve, &common));
    } else {
      // A cut in the gap of a joined corner leaves edges that reach a little past their curves.
      for (int s = 0; s < 2; ++s) {
        VyrCrvLimits onCurve = sides_[s].curve->GetLimits();
        if (onCurve.SetToIntersection(part.limits[s]) > 0) part.limits[s] = onCurve;
      }
      // The older edge gives the parametrisation.
      const int a = sides_[0].edge->GetTag() <= sides_[1].edge->GetTag() ? 0 : 1, b = 1 - a;
      const auto [startA, endA] = GetRange(part, a);
      const auto [startB, endB] = GetRange(part, b);
      const std::unique_ptr<VyrConfusionCrvCrv> confusion(
          VyrCreateConfusion(join_.GetFactory(), join_.GetSoftwareConfiguration(), sides_[a].curve, sides_[b].curve,
                             tolerance_, startA, endA, startB, endB));
      VyrMathSetOfPointsND places(2);
      confusion->SetPointSet(&places);
      confusion->SetOnlyWhole();
      confusion->Run();
      if (!confusion->IsConfused() || (refusesGaps_ && confusion->GetGap() > resolution_)) return false;
      if (ArePassing(confusion->GetGap())) return false;
      part.curve.reset(maker->CreateMergedCurve(sides_[a].curve, part.limits[a], sides_[b].curve, part.limits[b],
                                                &places, confusion->GetGap()));
    }
    part.curves[0] = sides_[0].curve, part.curves[1] = sides_[1].curve;
    return part.curve != nullptr;
  }

  void DumpPairs() const {
    VyrKroOutput& out = VyrKroOutput::GetOut();
    for (int s = 0; s < 2; ++s) {
      if (s == 0) {
        out << " HE::CreateMergeEcrv(";
        sides_[0].edge->DumpShortTag(out);
        out << ",";
        sides_[1].edge->DumpShortTag(out);
        out << "), pts projetes/tries sur ";
      } else {
        out << "                             pts projetes/tries sur ";
      }
      sides_[s].edge->DumpShortTag(out);
      out << " : ";
      for (const Pair& pair : pairs_) out << " / " << pair.params[s].GetParam();
      out << "\n";
    }
  }

  JoinCells& cells_;
  VyrExtHybAssemble& join_;
  Side sides_[2];
  double tolerance_;
  bool exact_, strong_, refusesGaps_;
  double resolution_;
  VyrFewList<Pair, 4> pairs_;
  int partner_[2][2] = {{-1, -1}, {-1, -1}};  // end of the other edge with the same vertex
  bool isPaired_[2][2] = {};
  bool isInReach_[2][2] = {};  // of the other edge
  bool looksPastBends_ = false;
  bool judges_[2] = {true, false};  // whether the ends answer to each other
  const Pair *first_ = nullptr, *last_ = nullptr;
};

}  // namespace

void VyrHybCommonPart::Discard::operator()(VyrEdgeCurve* unused) const {
  if (VyrGeoFactory* factory = unused->GetFactory()) factory->Remove(unused);
}

bool VyrHybNewEdge::CreateMergeEcrv(VyrHybMergeFilters& filter, VyrHybNewEdge* edge1, int curve1, VyrHybNewEdge* edge2,
                                    int curve2, VyrHybCommonPart& part, bool strong) {
  part = VyrHybCommonPart();
  if (VyrIsMissing({edge1, edge2})) return false;
  double tolerance = 0;
  bool severalFaces = false;
  if (filter.RefusesPair(edge1, edge2, tolerance, severalFaces)) return false;
  VyrExtHybAssemble& join = *edge1->GetJoin();
  JoinCells& cells = edge1->GetCells();
  cells.GetMerges().AddMergeAttempt(edge1, edge2);

  const auto choose = [&join](const VyrHybNewEdge* edge, int curve) {
    if (join.GetUseEdgeCurveForMerge() == 1) return 0;
    return curve >= 0 ? curve : edge->GetFaceBorders().size() <= 1 ? 1 : 0;
  };
  CommonPartFinder finder(cells, edge1, choose(edge1, curve1), edge2, choose(edge2, curve2), tolerance,
                          filter.IsAtReferenceTolerance(), strong, filter.GetMoreTest() && severalFaces);
  VyrHybCommonPart found;
  if (!finder.Find(found)) return false;
  if (found.IsWhole()) edge1->ForgetInclusions(), edge2->ForgetInclusions();
  part = std::move(found);
  return true;
}

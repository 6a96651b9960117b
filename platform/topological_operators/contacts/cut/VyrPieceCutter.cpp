#include "VyrPieceCutter.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <optional>

#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceTree.h"
#include "VyrIntersectionPCrvPCrv.h"
#include "VyrPCurve.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

namespace {
// Of a place from a way. Where one face holds both they count as they are drawn there: either may lie as far beside it
// as the resolution, and on different sides.
double GetDistanceInFaces(const VyrContactNode& node, const VyrContactPiece& piece, const VyrCrvParam& at) {
  double distance = piece.curve->EvalPoint(at).DistanceTo(node.point);
  for (const int k : {0, 1}) {
    const VyrContactSide& side = node.sides[k];
    const VyrPCurve* const pcurve = piece.pcurves[k];
    if (!pcurve || piece.supports[k]->GetDimension() != 2) continue;
    const VyrCell* const cell = side.GetCell();
    if (!cell || (cell != piece.supports[k] && !cell->IsBounding(piece.supports[k]))) continue;
    const VyrMathPoint foot = pcurve->EvalPoint(piece.curve->ConvertParam(at, pcurve));
    VyrSurParam place = side.onFace;
    if (cell != piece.supports[k]) pcurve->GetSurface()->GetParam(node.point, place);
    distance = std::min(distance, foot.DistanceTo(pcurve->GetSurface()->EvalPoint(place)));
  }
  return distance;
}
}  // namespace

// A piece along an edge has all nodes of that edge, though its own curve may pass them at some distance, however far
// that is in the gap of joints. And its nodes lie on that edge.
std::optional<double> VyrPieceCutter::FindOnPiece(int number, const Piece& piece) {
  if (piece.nodes[0] == number || piece.nodes[1] == number) return std::nullopt;
  VyrContactNode& node = nodes_[number];
  const double at = VyrFindNearest(*piece.curve, node.point, piece.from, piece.to);
  const auto endsAtEdge = [&](int k) {
    return node.sides[k].edge && node.sides[k].edge->IsBounding(piece.supports[k]);
  };
  const auto isOnSameEdge = [&](int k) { return node.sides[k].edge == piece.supports[k]; };
  const bool isOnEdge = isOnSameEdge(0) || isOnSameEdge(1) || (endsAtEdge(0) && endsAtEdge(1));
  const double onePlace = kVyrOnePlace * resolution_, room = isOnEdge ? GetRoomBesideEdges(node, piece) : onePlace;
  const VyrMathPoint foot = piece.curve->EvalPoint({at, piece.curve});
  const double distance = GetDistanceInFaces(node, piece, {at, piece.curve});
  const bool cutsEdge = operands_.HasGaps() && (isOnSameEdge(0) || isOnSameEdge(1));
  if (at <= piece.from || at >= piece.to || (distance > room && !cutsEdge)) return std::nullopt;
  // Within a gap it may also be a place on another sheet, unless it cuts the edge along which the piece runs.
  const auto isElsewhere = [&](int k) {
    const VyrCell *const cell = node.sides[k].GetCell(), *const support = piece.supports[k];
    return cell && support->GetDimension() == 2 && cell != support && !cell->IsBounding(support);
  };
  if (distance > onePlace && !cutsEdge && (isElsewhere(0) || isElsewhere(1))) return std::nullopt;
  // Across a gap it may lie beside the end; or across a narrow face: the way there parts that, not this piece.
  const auto isAcross = [&](int end) {
    const double away = piece.GetEnd(end).DistanceTo(foot);
    return away < distance && (away < resolution_ || operands_.LieAcrossFace(node, nodes_[end]));
  };
  if (std::ranges::any_of(piece.nodes, isAcross)) return std::nullopt;
  // Where an operand touches itself, a corner of one sheet may lie beside that of another one in which the piece ends.
  // Those that are not joined are two places as soon as the piece leads from one to the other.
  const auto isOtherCorner = [&](int end) {
    const bool isBeside =
        operands_.HasGaps() ? nodes_.Covers(end, node.point) : piece.GetEnd(end).DistanceTo(foot) < onePlace;
    return isBeside && (node.sides[0].IsCornerApartFrom(nodes_[end].sides[0]) ||
                        node.sides[1].IsCornerApartFrom(nodes_[end].sides[1]));
  };
  if (std::ranges::any_of(piece.nodes, isOtherCorner)) return std::nullopt;
  for (const int k : {0, 1}) {
    if (piece.supports[k]->GetDimension() != 1) continue;
    nodes_.Join(number, k, operands_.MakeSide(piece.supports[k], node.point));
  }
  return at;
}

double VyrPieceCutter::GetRoomBesideEdges(const VyrContactNode& node, const Piece& piece) const {
  double gap = std::max(VyrGetGapOf(piece.supports[0]), VyrGetGapOf(piece.supports[1]));
  for (const VyrContactSide& side : node.sides) {
    if (side.edge) gap = std::max(gap, VyrGetGapOf(side.edge));
  }
  return gap > resolution_ ? nodes_.GetRoomInGap(gap) : VyrContactNodes::kReach * resolution_;
}

namespace {

// Curves that touch each other are nearest anywhere within their accuracy, or even cross beside the place. Where they
// run the same way it is sharp.
double FindSharpTouch(const VyrPCurve& curve, const VyrCrvLimits& limits, const VyrPCurve& other,
                      const VyrCrvLimits& otherLimits, double at, double resolution) {
  constexpr int kHalvings = 30;
  VyrMathVector normal;
  if (!curve.GetSurface()->EvalNormal(curve.EvalSurParam({at, &curve}), normal)) return at;
  double apart = 0;
  const auto getTurn = [&](double here) {
    const VyrCrvParam own(here, &curve);
    const VyrMathPoint point = curve.EvalPoint(own);
    const VyrCrvParam foot(VyrFindNearest(other, point, otherLimits), &other);
    apart = other.EvalPoint(foot).DistanceTo(point);
    VyrMathVector ways[] = {curve.EvalFirstDerivative(own), other.EvalFirstDerivative(foot)};
    for (VyrMathVector& way : ways) way.Normalize();
    return (ways[0] ^ ways[1]) * normal * (ways[0] * ways[1] < 0 ? -1 : 1);
  };
  const double low = limits.GetLow().GetParam(), high = limits.GetHigh().GetParam();
  const double speed = curve.EvalFirstDerivative({at, &curve}).Norm();
  for (double room = 10 * resolution / speed; room < high - low; room *= 2) {
    double from = std::max(at - room, low), to = std::min(at + room, high);
    const double start = getTurn(from), end = getTurn(to);
    if (start * end > 0) continue;
    for (int i = 0; i < kHalvings; ++i) {
      const double middle = 0.5 * (from + to);
      (getTurn(middle) * start > 0 ? from : to) = middle;
    }
    return apart < resolution ? from : at;
  }
  return at;
}

bool IsOfClosedShell(const VyrCell& face) {
  for (const VyrUse& use : face.GetHolders()) {
    if (use.holder->GetTypeId() != VyrShell::kTypeId) continue;
    if (!VyrFaceTree::GetFreeBorder(static_cast<const VyrShell&>(*use.holder)).Size()) return true;
  }
  return false;
}

// Of straight pieces in one plane, where each has both its ends farther than that from the other one.
std::optional<VyrMathPoint> FindCrossing(const VyrContactPiece& piece, const VyrContactPiece& other, double room) {
  const VyrMathPoint start = piece.GetEnd(piece.nodes[0]), otherStart = other.GetEnd(other.nodes[0]);
  const VyrMathVector way = piece.GetEnd(piece.nodes[1]) - start, otherWay = other.GetEnd(other.nodes[1]) - otherStart;
  const VyrMathVector normal = way ^ otherWay, between = otherStart - start;
  const double area = normal.Norm();
  if (area == 0) return std::nullopt;
  const double at = (between ^ otherWay) * normal / (area * area), there = (between ^ way) * normal / (area * area);
  const double aside = std::min(at, 1 - at) * area / otherWay.Norm();
  const double otherAside = std::min(there, 1 - there) * area / way.Norm();
  return std::min(aside, otherAside) > room ? std::optional(start + way * at) : std::nullopt;
}

}  // namespace

std::vector<VyrMathPoint> VyrPieceCutter::FindTouches(const Piece& piece, const Piece& other, int number) const {
  constexpr double kFlattest = 0.1;  // sine; where there are gaps, what crosses at more is on sheets that overlap
  VyrPCurve* const pcurves[] = {piece.pcurves[number], other.pcurves[number]};
  if (pcurves[0]->IsStraight() && pcurves[1]->IsStraight()) {
    const std::optional<VyrMathPoint> crossing = FindCrossing(piece, other, VyrContactNodes::kReach * resolution_);
    // Between open sheets that cross, pieces have no side.
    const bool isKnown = crossing && !operands_.HasGaps() && IsOfClosedShell(*piece.supports[1 - number]) &&
                         IsOfClosedShell(*other.supports[1 - number]);
    return isKnown ? std::vector{*crossing} : std::vector<VyrMathPoint>();
  }
  VyrCrvLimits limits[2];
  for (const int i : {0, 1}) {
    const Piece& one = i == 0 ? piece : other;
    limits[i] = one.curve->ConvertLimits({{one.from, one.curve}, {one.to, one.curve}}, pcurves[i]);
  }
  const std::unique_ptr<VyrIntersectionPCrvPCrv> meeting(
      VyrCreateIntersection(factory_, configuration_, pcurves[0], limits[0], pcurves[1], limits[1]));
  meeting->Run();
  std::vector<VyrMathPoint> places;
  const auto addTouch = [&](double at) {
    const double sharp = FindSharpTouch(*pcurves[0], limits[0], *pcurves[1], limits[1], at, resolution_);
    places.push_back(pcurves[0]->EvalPoint({sharp, pcurves[0]}));
  };
  meeting->BeginningPoint();
  while (meeting->NextPoint()) {
    const VyrCrvParam at = meeting->GetCurveParam(1);
    VyrMathVector ways[] = {pcurves[0]->EvalFirstDerivative(at),
                            pcurves[1]->EvalFirstDerivative(meeting->GetCurveParam(2))};
    for (VyrMathVector& way : ways) way.Normalize();
    if ((ways[0] ^ ways[1]).Norm() < kFlattest) {
      addTouch(at.GetParam());
    } else if (!operands_.HasGaps()) {
      places.push_back(pcurves[0]->EvalPoint(at));
    }
  }
  // Mostly they stay together for a while.
  meeting->BeginningCurve();
  while (meeting->NextCurve()) {
    VyrCrvParam from, to;
    meeting->GetCurveParams(1, from, to);
    addTouch(0.5 * (from.GetParam() + to.GetParam()));
  }
  std::erase_if(places, [&](const VyrMathPoint& place) {
    const auto isEnd = [&](int node) { return nodes_.Covers(node, place); };
    return std::ranges::any_of(piece.nodes, isEnd) || std::ranges::any_of(other.nodes, isEnd);
  });
  return places;
}

// An operand that touches itself has pieces on different faces that meet on one face of the other operand.
void VyrPieceCutter::MakeNodesOfTouches() {
  const VyrBoxTree tree = pieces_.MakeTree();
  for (const auto& [i, j] : tree.FindPairs(tree, resolution_)) {
    const Piece &piece = pieces_[i], &other = pieces_[j];
    if (j <= i || std::ranges::find_first_of(piece.nodes, other.nodes) != std::end(piece.nodes)) continue;
    for (const int k : {0, 1}) {
      if (piece.supports[k] != other.supports[k] || piece.supports[k]->GetDimension() != 2) continue;
      for (const VyrMathPoint& place : FindTouches(piece, other, k)) {
        const int node = nodes_.Add(place, operands_.MakeSide(piece.supports[0], place),
                                    operands_.MakeSide(piece.supports[1], place));
        nodes_.Join(node, 1 - k, operands_.MakeSide(other.supports[1 - k], place));
      }
    }
  }
}

// Around a node that stands for a gap pieces end beside it. Where one ends on another piece, that one ends there, too.
void VyrPieceCutter::CutAtEnds(const VyrBoxTree& tree, VyrContactPieces::Cuts& cuts) const {
  constexpr double kOn = 0.01;  // in resolutions
  for (const Piece& ending : pieces_) {
    for (const int node : ending.nodes) {
      const VyrMathPoint end = ending.GetEnd(node);
      if (ending.isDropped || end.DistanceTo(nodes_[node].point) < resolution_) continue;
      for (const int i : tree.Find({end, end}, resolution_)) {
        const Piece& piece = pieces_[i];
        const auto isAtEnd = [&](int other) {
          return other == node || piece.GetEnd(other).DistanceTo(end) < resolution_;
        };
        const auto isKnown = [node](const std::pair<double, int>& cut) { return cut.second == node; };
        const std::optional<double> at = piece.isDropped ? std::nullopt : piece.FindBeside(end);
        if (!at || piece.curve->EvalPoint({*at, piece.curve}).DistanceTo(end) > kOn * resolution_) continue;
        if (std::ranges::any_of(piece.nodes, isAtEnd) || std::ranges::any_of(cuts[i], isKnown)) continue;
        cuts[i].emplace_back(*at, node);
      }
    }
  }
}

bool VyrPieceCutter::PassesBeforeEnd(const Piece& piece, int node, const Piece& other) const {
  const auto areInOneFace = [&](int k) {
    return piece.supports[k] == other.supports[k] && piece.supports[k]->GetDimension() == 2;
  };
  if (!areInOneFace(0) && !areInOneFace(1)) return false;
  const double end = piece.nodes[0] == node ? piece.from : piece.to, length = piece.GetLength();
  const double share = std::min(2 * VyrContactNodes::kReach * resolution_ / length, 0.5);
  const auto getAside = [&](double at) {
    const VyrMathPoint point = piece.curve->EvalPoint({at, piece.curve});
    const std::optional<double> foot = other.FindBeside(point);
    return foot ? point - other.curve->EvalPoint({*foot, other.curve}) : VyrMathVector();
  };
  return getAside(end) * getAside(std::lerp(end, piece.from + piece.to - end, share)) < 0;
}

void VyrPieceCutter::CutWherePassed(const VyrBoxTree& tree, VyrContactPieces::Cuts& cuts) {
  for (const Piece& piece : pieces_) {
    for (const int node : piece.nodes) {
      if (piece.isDropped || piece.nodes[0] == piece.nodes[1]) break;
      const VyrMathPoint end = piece.GetEnd(node);
      for (const int i : tree.Find({end, end}, VyrContactNodes::kReach * resolution_)) {
        const Piece& other = pieces_[i];
        const auto isKnown = [node](const std::pair<double, int>& cut) { return cut.second == node; };
        if (other.isDropped || std::ranges::count(other.nodes, node) || std::ranges::any_of(cuts[i], isKnown)) continue;
        // Away from the other one, at the centre of an arc, its foot jumps from side to side.
        if (!other.Passes(end, VyrContactNodes::kReach * resolution_)) continue;
        if (!PassesBeforeEnd(piece, node, other)) continue;
        cuts[i].emplace_back(*other.FindBeside(end), node);
        for (const int k : {0, 1}) {
          if (other.supports[k]->GetDimension() == 1)
            nodes_.Join(node, k, operands_.MakeSide(other.supports[k], nodes_[node].point));
        }
      }
    }
  }
}

void VyrPieceCutter::SplitAtNodes() {
  bool haveMoved = pieces_.UseMainNodes();
  MakeNodesOfTouches();
  const VyrBoxTree tree = pieces_.MakeTree();
  haveMoved |= pieces_.UseMainNodes();
  VyrContactPieces::Cuts cuts;
  const double room = nodes_.GetRoomInGap(operands_.HasGaps() ? operands_.GetWidestGap() : 0);
  for (int node = 0; node < nodes_.Size(); ++node) {
    if (nodes_[node].main >= 0) continue;
    const VyrMathPoint& point = nodes_[node].point;
    for (const int i : tree.Find({point, point}, room)) {
      if (const std::optional<double> at = FindOnPiece(node, pieces_[i])) cuts[i].emplace_back(*at, node);
    }
  }
  CutAtEnds(tree, cuts);
  if (!operands_.HasGaps()) CutWherePassed(tree, cuts);
  std::erase_if(cuts, [](const auto& one) { return one.second.empty(); });
  if (!cuts.empty() || haveMoved) pieces_.Cut(cuts);
  if (!cuts.empty() && !operands_.HasGaps()) DropBesideFaces();
}

void VyrPieceCutter::DropBesideFaces() {
  const auto isBeside = [](const Piece& piece, int k) {
    if (piece.supports[k]->GetDimension() < 2 || piece.supports[1 - k]->GetDimension() != 1) return false;
    const VyrCrvParam middle(0.5 * (piece.from + piece.to), piece.curve);
    const VyrPCurve* const pcurve = piece.pcurves[k];
    const VyrSurParam place = pcurve->EvalSurParam(piece.curve->ConvertParam(middle, pcurve));
    return VyrLocateInFace(static_cast<const VyrFace*>(piece.supports[k]), place).position == 1;
  };
  for (Piece& piece : pieces_) piece.isDropped |= piece.branches > 0 && (isBeside(piece, 0) || isBeside(piece, 1));
  pieces_.Settle();
}

bool VyrPieceCutter::LayAlongTips() {
  // What lies in the gap of a joint is laid by that.
  if (operands_.HasGaps()) return false;
  bool hasLaid = false;
  const auto isShort = [&](const Piece& piece) { return piece.GetLength() < VyrContactNodes::kReach * resolution_; };
  // From a node on one edge to one on another edge.
  const auto lay = [&](Piece& piece, int k, int start, int end) {
    const VyrContactSide &from = nodes_[start].sides[k], &to = nodes_[end].sides[k];
    if (from.vertex || to.vertex || !from.edge || !to.edge || from.edge == to.edge) return false;
    if (!to.edge->IsBounding(piece.supports[k]) || !piece.StaysOnEdge(*to.edge, resolution_)) return false;
    piece.supports[k] = to.edge;
    nodes_.Join(start, k, operands_.MakeSide(to.edge, nodes_[start].point));
    return true;
  };
  for (Piece& piece : pieces_) {
    for (const int k : {0, 1}) {
      if (piece.isDropped || piece.supports[k]->GetDimension() != 2 || isShort(piece)) continue;
      hasLaid |= lay(piece, k, piece.nodes[0], piece.nodes[1]) || lay(piece, k, piece.nodes[1], piece.nodes[0]);
    }
  }
  VyrContactPieces::Cuts none;
  if (hasLaid) pieces_.Cut(none);
  return hasLaid;
}

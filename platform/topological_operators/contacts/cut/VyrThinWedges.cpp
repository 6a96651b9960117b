#include "VyrThinWedges.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <utility>

#include "VyrAs.h"
#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceTree.h"
#include "VyrPCurve.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

namespace {

bool IsBetweenFaces(const VyrContactPiece& piece) {
  return std::ranges::all_of(piece.supports, [](const VyrCell* cell) { return cell->GetDimension() == 2; });
}

bool IsOnEdges(const VyrContactNode& node) {
  return std::ranges::all_of(node.sides, [](const VyrContactSide& side) { return side.vertex || side.edge; });
}

// Whether one place on an operand is in the border of what the other one lies in, or as far inside.
bool IsCornerOf(const VyrContactSide& corner, const VyrContactSide& side) {
  const VyrCell *const there = corner.GetCell(), *const own = side.GetCell();
  return there && own && (there == own || there->IsBounding(own));
}

// Also on one operand only.
bool IsCornerOf(const VyrContactNode& corner, const VyrContactNode& node) {
  return IsCornerOf(corner.sides[0], node.sides[0]) && IsCornerOf(corner.sides[1], node.sides[1]) &&
         (corner.sides[0].GetCell() != node.sides[0].GetCell() || corner.sides[1].GetCell() != node.sides[1].GetCell());
}

// In resolutions: from a crossing to what it all but touches, and from its end to a corner.
constexpr double kFarthest = 1000, kFarthestCorner = 100;

VyrMathPoint GetFoot(const VyrSurface& surface, const VyrMathPoint& point) {
  VyrSurParam at;
  surface.GetParam(point, at);
  return surface.EvalPoint(at);
}

double GetDistance(const VyrSurface& surface, const VyrMathPoint& point) {
  return GetFoot(surface, point).DistanceTo(point);
}

// At places of theirs.
bool RunAlongEachOther(const VyrContactPiece& piece, double at, const VyrContactPiece& other, double there) {
  constexpr double kAlong = 0.7;  // cosine
  VyrMathVector way = piece.curve->EvalFirstDerivative({at, piece.curve}),
                next = other.curve->EvalFirstDerivative({there, other.curve});
  way.Normalize();
  next.Normalize();
  return std::abs(way * next) > kAlong;
}

// Where an edge lies beside a place. A short one may end just before its foot, as both sides of a wedge lean.
std::optional<double> FindBeside(const VyrContactPiece& edge, const VyrMathPoint& point) {
  constexpr double kLeaning = 0.3;  // sine
  if (const std::optional<double> foot = edge.FindBeside(point)) return foot;
  const VyrCrvParam at(VyrFindNearest(*edge.curve, point, edge.from, edge.to), edge.curve);
  const VyrMathVector way = edge.curve->EvalPoint(at) - point;
  VyrMathVector along = edge.curve->EvalFirstDerivative(at);
  along.Normalize();
  return std::abs(way * along) < kLeaning * way.Norm() ? std::optional(at.GetParam()) : std::nullopt;
}

}  // namespace

void VyrThinWedges::Close() {
  if (operands_.HasGaps() || HasTightJoint(0) || HasTightJoint(1)) return;
  DropCaps();
  PartWhereWedgesOpen();
  CloseBesideEdges();
  const bool hasLed = LeadToCorners();
  // What ends in the corners of an edge then may run beside it.
  if (hasLed) CloseBesideEdges();
  // Or along it.
  if (hasLed) UniteWhatIsOne();
  EndAtNodes();
  pieces_.Settle();
}

void VyrThinWedges::UniteWhatIsOne() {
  VyrContactPieces::Cuts none;
  pieces_.UseMainNodes();
  pieces_.Cut(none);
}

// Beside a joint, however tight, open sheets end apart. Edges of solids have no joints, but may be as inexact.
bool VyrThinWedges::HasTightJoint(int operand) const {
  return operands_[operand].gap > VyrContactOperands::kTightGap * resolution_ &&
         std::ranges::any_of(operands_[operand].shells, [](const VyrDomain* domain) {
           const auto* const shell = VyrAs<VyrShell>(domain);
           return shell && VyrFaceTree::GetFreeBorder(*shell).Size() > 0;
         });
}

void VyrThinWedges::DropCaps() {
  const std::vector<VyrFewList<int>> around = pieces_.FindAtNodes();
  std::map<int, std::vector<int>> rings;  // by the corner inside
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
    if (pieces_[i].isDropped || pieces_[i].branches <= 0 || !IsFlat(pieces_[i])) continue;
    for (int node = 0; node < static_cast<int>(around.size()); ++node) {
      // What ends in a corner does not run round it.
      const bool endsThere = std::ranges::count(pieces_[i].nodes, node) > 0;
      if (!around[node].empty() && !endsThere && IsCapThin(pieces_[i], node)) rings[node].push_back(i);
    }
  }
  for (const auto& [corner, ring] : rings) {
    const auto isInRing = [&](int i) { return std::ranges::find(ring, i) != ring.end(); };
    const auto leadsToCorner = [&](int i) { return std::ranges::count(pieces_[i].nodes, corner) > 0; };
    const auto isWithin = [&](int node) {
      return (std::ranges::count_if(around[node], isInRing) == 2 || LeadsTo(node, corner)) &&
             std::ranges::all_of(around[node], [&](int i) { return isInRing(i) || leadsToCorner(i); });
    };
    if (!std::ranges::all_of(ring, [&](int i) { return std::ranges::all_of(pieces_[i].nodes, isWithin); })) continue;
    for (const int i : ring) {
      for (const int node : pieces_[i].nodes) {
        for (const int one : around[node]) pieces_[one].isDropped = true;
        detours_.GiveUp(node, corner);
      }
    }
  }
}

bool VyrThinWedges::LeadsTo(int node, int corner) const {
  return std::ranges::any_of(std::array{0, 1}, [&](int k) {
    const VyrContactSide &own = nodes_[node].sides[k], &there = nodes_[corner].sides[k];
    return own.edge && (there.vertex ? there.vertex->IsBounding(own.edge) : there.edge == own.edge);
  });
}

bool VyrThinWedges::IsCapThin(const Piece& crossing, int corner) const {
  const VyrContactNode& node = nodes_[corner];
  if (!node.sides[0].vertex && !node.sides[1].vertex) return false;
  const double farthest = node.sides[0].vertex && node.sides[1].vertex ? kFarthest : kFarthestCorner;
  const VyrSurface &own = *crossing.pcurves[0]->GetSurface(), &other = *crossing.pcurves[1]->GetSurface();
  return std::ranges::all_of(std::array{0.25, 0.5, 0.75}, [&](double ratio) {
    const VyrMathPoint point =
        crossing.curve->EvalPoint({std::lerp(crossing.from, crossing.to, ratio), crossing.curve});
    const VyrMathVector way = node.point - point;
    return way.Norm() < farthest * resolution_ && std::ranges::all_of(std::array{0.5, 1.0}, [&](double across) {
             const VyrMathPoint between = point + way * across, foot = GetFoot(own, between);
             return foot.DistanceTo(between) < resolution_ && GetDistance(other, foot) < resolution_;
           });
  });
}

void VyrThinWedges::PartWhereWedgesOpen() {
  std::optional<VyrBoxTree> tree;
  VyrContactPieces::Cuts cuts;
  const int count = static_cast<int>(pieces_.size());
  for (int i = 0; i < count; ++i) {
    if (pieces_[i].isDropped || pieces_[i].branches <= 0 || !IsFlat(pieces_[i])) continue;
    if (!tree) tree = pieces_.MakeTree();
    for (const int end : {0, 1}) {
      const std::optional<Parting> parting = FindParting(pieces_[i], end, *tree);
      if (!parting) continue;
      const Piece& edge = pieces_[parting->edge];
      const VyrMathPoint point = edge.curve->EvalPoint({parting->onEdge, edge.curve});
      const int node =
          nodes_.Add(point, operands_.MakeSide(edge.supports[0], point), operands_.MakeSide(edge.supports[1], point));
      if (std::ranges::count(pieces_[i].nodes, node) || std::ranges::count(edge.nodes, node)) continue;
      cuts[i].emplace_back(parting->at, node);
      cuts[parting->edge].emplace_back(parting->onEdge, node);
      break;
    }
  }
  if (!cuts.empty()) pieces_.Cut(cuts);
}

std::optional<VyrThinWedges::Parting> VyrThinWedges::FindParting(const Piece& crossing, int end,
                                                                 const VyrBoxTree& tree) const {
  constexpr int kSteps = 64, kHalvings = 20;
  const double from = end == 0 ? crossing.from : crossing.to, to = end == 0 ? crossing.to : crossing.from;
  std::vector<Parting> beside;
  for (int i = 1; i <= kSteps; ++i) {
    const std::optional<Parting> next = FindThinBeside(crossing, std::lerp(from, to, double(i) / kSteps), tree);
    if (!next) break;
    beside.push_back(*next);
  }
  if (beside.empty() || beside.size() == kSteps) return std::nullopt;
  // Where both come nearest before they part for good.
  std::size_t last = beside.size() - 1;
  while (last > 0 && beside[last - 1].distance < beside[last].distance) --last;
  const Piece& first = pieces_[beside.front().edge];
  const int start = crossing.nodes[end];
  const bool beginsThere = std::ranges::count(first.nodes, start) > 0 || first.Passes(nodes_[start].point, resolution_);
  if (!beginsThere || last == 0 || beside[last].distance > kFarthestCorner * resolution_) return std::nullopt;
  Parting nearest = beside[last];
  double step = (to - from) / kSteps;
  for (int i = 0; i < kHalvings; ++i) {
    step /= 2;
    for (const double at : {nearest.at - step, nearest.at + step}) {
      const std::optional<Parting> there = FindThinBeside(crossing, at, tree);
      if (there && there->distance < nearest.distance) nearest = *there;
    }
  }
  return nearest;
}

std::optional<VyrThinWedges::Parting> VyrThinWedges::FindThinBeside(const Piece& crossing, double at,
                                                                    const VyrBoxTree& tree) const {
  const VyrMathPoint point = crossing.curve->EvalPoint({at, crossing.curve});
  std::optional<Parting> nearest;
  for (const int i : tree.Find({point, point}, kFarthest * resolution_)) {
    const Piece& piece = pieces_[i];
    const std::optional<double> foot =
        piece.isDropped || IsBetweenFaces(piece) ? std::nullopt : FindBeside(piece, point);
    if (!foot) continue;
    const double distance = piece.curve->EvalPoint({*foot, piece.curve}).DistanceTo(point);
    if (nearest && distance >= nearest->distance) continue;
    const auto isThin = [&](int k) {
      return piece.supports[k]->GetDimension() == 1 && IsThinBetween(crossing, at, piece, k);
    };
    if (isThin(0) || isThin(1)) nearest = {at, i, *foot, distance};
  }
  return nearest;
}

void VyrThinWedges::CloseBesideEdges() {
  std::optional<VyrBoxTree> tree;
  const int count = static_cast<int>(pieces_.size());
  for (int i = 0; i < count; ++i) {
    if (pieces_[i].isDropped || pieces_[i].branches <= 0 || !IsFlat(pieces_[i])) continue;
    if (!tree) tree = pieces_.MakeTree();
    const Piece* const edge = FindEdgeBeside(pieces_[i], *tree);
    if (!edge) continue;
    const std::optional<Closing> closing = FindClosing(i, *edge, *tree);
    if (!closing) continue;
    Take(*closing);
    GiveUpEndsOf(pieces_[i], *edge);
  }
}

void VyrThinWedges::GiveUpEndsOf(const Piece& crossing, const Piece& edge) {
  for (const int node : crossing.nodes) {
    const auto endsThere = [&](const Piece& one) { return !one.isDropped && std::ranges::count(one.nodes, node) > 0; };
    if (std::ranges::any_of(pieces_, endsThere)) continue;
    const auto getDistance = [&](int end) { return nodes_[end].point.DistanceTo(nodes_[node].point); };
    const int nearest = *std::ranges::min_element(edge.nodes, {}, getDistance);
    if (getDistance(nearest) < kFarthestCorner * resolution_) detours_.GiveUp(node, nearest);
  }
}

bool VyrThinWedges::LeadToCorners() {
  bool hasLed = false;
  std::vector<VyrFewList<int>> around = pieces_.FindAtNodes();
  for (int node = 0; node < static_cast<int>(around.size()); ++node) {
    if (around[node].empty() || nodes_[node].main >= 0) continue;
    for (const int corner : FindCornersNear(node)) {
      if (around[corner].empty()) continue;
      const std::optional<Closing> closing = FindWayTo(corner, node, around);
      if (!closing) continue;
      Take(*closing);
      detours_.GiveUp(node, corner);
      around = pieces_.FindAtNodes();
      hasLed = true;
      break;
    }
  }
  return hasLed;
}

std::vector<int> VyrThinWedges::FindCornersNear(int node) const {
  const VyrContactNode& own = nodes_[node];
  std::vector<int> corners;
  for (const int k : {0, 1}) {
    const VyrEdge* const edge = own.sides[k].edge;
    if (own.sides[k].vertex || !edge) continue;
    for (const VyrCell* const cell :
         std::array<const VyrCell*, 3>{edge, edge->GetStartVertex(), edge->GetEndVertex()}) {
      for (const int other : nodes_.FindOnNear(k, cell, own.point, kFarthestCorner * resolution_)) {
        if (other != node && nodes_[other].main < 0 && IsOnEdges(nodes_[other]) && IsCornerOf(nodes_[other], own))
          corners.push_back(other);
      }
    }
  }
  std::ranges::stable_sort(corners, {}, [&](int other) { return nodes_[other].point.DistanceTo(own.point); });
  return corners;
}

std::optional<VyrThinWedges::Closing> VyrThinWedges::FindWayTo(int corner, int node,
                                                               const std::vector<VyrFewList<int>>& around) const {
  constexpr double kFarthestAround = 3;  // in distances between both nodes
  const double apart = nodes_[node].point.DistanceTo(nodes_[corner].point);
  Closing closing;
  for (const int i : around[node]) {
    const Piece& piece = pieces_[i];
    if (piece.nodes[0] == piece.nodes[1]) return std::nullopt;
    if (std::ranges::count(piece.nodes, corner)) {
      if (piece.GetLength() > std::max(kFarthestAround * apart, resolution_)) return std::nullopt;
      closing.dropped.push_back(i);
      continue;
    }
    // Both sides of a strip are no corner.
    const auto isOtherSide = [&](int other) {
      return pieces_[other].branches > 0 && std::ranges::equal(pieces_[other].supports, piece.supports);
    };
    if (std::ranges::any_of(around[corner], isOtherSide)) return std::nullopt;
    const std::optional<VyrDetours::Detour> detour = detours_.Find(i, piece.nodes[1] == node, corner);
    if (!detour) return std::nullopt;
    closing.detours.push_back(*detour);
  }
  return closing;
}

void VyrThinWedges::Take(const Closing& closing) {
  for (const int one : closing.dropped) pieces_[one].isDropped = true;
  for (const VyrDetours::Detour& detour : closing.detours) detours_.Take(detour);
  for (const auto& [node, other] : closing.united) nodes_.UniteFar(node, other);
}

void VyrThinWedges::EndAtNodes() {
  if (operands_.HasGaps()) return;
  bool hasLed = false;
  const int count = static_cast<int>(pieces_.size());
  for (int i = 0; i < count; ++i) {
    for (const int end : {0, 1}) {
      const int node = pieces_[i].nodes[end];
      const auto isAlongEdge = [&](int k) { return nodes_[node].sides[k].edge == pieces_[i].supports[k]; };
      const bool isCorner = IsOnEdges(nodes_[node]) || nodes_[node].sides[0].vertex || nodes_[node].sides[1].vertex;
      const bool isMeant = isCorner || isAlongEdge(0) || isAlongEdge(1);
      if (pieces_[i].isDropped || !isMeant || pieces_[i].GetEnd(node).DistanceTo(nodes_[node].point) < resolution_) {
        continue;
      }
      const std::optional<VyrDetours::Detour> detour = detours_.Find(i, end, node);
      if (!detour) continue;
      detours_.Take(*detour);
      hasLed = true;
    }
  }
  if (hasLed) UniteWhatIsOne();
}

bool VyrThinWedges::IsFlat(const Piece& crossing) const {
  constexpr double kFlattest = 0.25;  // sine
  if (!IsBetweenFaces(crossing)) return false;
  VyrMathVector normals[2];
  for (const int k : {0, 1}) {
    VyrSurParam at;
    const VyrSurface* const surface = crossing.pcurves[k]->GetSurface();
    if (!surface->GetParam(crossing.GetMiddle(), at) || !surface->EvalNormal(at, normals[k])) return false;
  }
  return (normals[0] ^ normals[1]).Norm() < kFlattest;
}

const VyrContactPiece* VyrThinWedges::FindEdgeBeside(const Piece& crossing, const VyrBoxTree& tree) const {
  const Piece* beside = nullptr;
  // The touch may go on along the next edge.
  for (const double ratio : {0.25, 0.75, 0.5}) {
    beside = FindEdgeBeside(crossing, std::lerp(crossing.from, crossing.to, ratio), tree);
    if (!beside) return nullptr;
  }
  return beside;
}

const VyrContactPiece* VyrThinWedges::FindEdgeBeside(const Piece& crossing, double at, const VyrBoxTree& tree) const {
  const VyrMathPoint point = crossing.curve->EvalPoint({at, crossing.curve});
  for (const int i : tree.Find({point, point}, kFarthest * resolution_)) {
    const Piece& piece = pieces_[i];
    if (piece.isDropped) continue;
    for (const int k : {0, 1}) {
      if (piece.supports[k]->GetDimension() == 1 && IsWedgeThin(crossing, at, piece, k)) return &piece;
    }
  }
  return nullptr;
}

bool VyrThinWedges::IsThinBetween(const Piece& crossing, double at, const Piece& piece, int number) const {
  const auto* const edge = static_cast<const VyrEdge*>(piece.supports[number]);
  const VyrListPtrVyrFace own = operands_.GetFacesBeside(number, edge),
                          others = operands_.GetFacesAt(1 - number, piece.supports[1 - number]);
  auto *const face = static_cast<VyrFace*>(crossing.supports[number]), *const other = static_cast<VyrFace*>(
                                                                           crossing.supports[1 - number]);
  if (!own.Locate(face) || !others.Locate(other)) return false;
  const VyrMathPoint point = crossing.curve->EvalPoint({at, crossing.curve});
  const std::optional<double> there = FindBeside(piece, point);
  if (!there || !RunAlongEachOther(crossing, at, piece, *there)) return false;
  const VyrMathVector way = piece.curve->EvalPoint({*there, piece.curve}) - point;
  return way.Norm() <= kFarthest * resolution_ && IsNearAcross(*face, *other, point, way * 0.5) &&
         IsNearAcross(*face, *other, point, way);
}

bool VyrThinWedges::IsWedgeThin(const Piece& crossing, double at, const Piece& piece, int number) const {
  if (!IsThinBetween(crossing, at, piece, number)) return false;
  const VyrMathPoint point = crossing.curve->EvalPoint({at, crossing.curve});
  const VyrMathVector way = piece.curve->EvalPoint({*FindBeside(piece, point), piece.curve}) - point;
  // An operand that touches itself there has more than two faces at the edge.
  const auto& other = *static_cast<const VyrFace*>(crossing.supports[1 - number]);
  const auto goesOnIn = [&](const VyrFace* next) {
    return next != crossing.supports[number] && IsNearAcross(*next, other, point, way) &&
           IsNearAcross(*next, other, point, way * 2);
  };
  const auto* const edge = static_cast<const VyrEdge*>(piece.supports[number]);
  return std::ranges::any_of(operands_.GetFacesBeside(number, edge), goesOnIn) || LeadEdgesBetweenEndsOf(crossing);
}

bool VyrThinWedges::IsNearAcross(const VyrFace& sheet, const VyrFace& other, const VyrMathPoint& point,
                                 const VyrMathVector& way) const {
  return GetDistance(*other.GetSurface(), GetFoot(*sheet.GetSurface(), point + way)) < resolution_;
}

std::optional<VyrThinWedges::Closing> VyrThinWedges::FindClosing(int number, const Piece& edge,
                                                                 const VyrBoxTree& tree) const {
  constexpr double kAway = 3;  // in distances between two ends
  const Piece& crossing = pieces_[number];
  Closing closing{{number}, {}, {}};
  const auto edgeLeadsTo = [&](int node) {
    const VyrMathPoint& point = nodes_[node].point;
    return edge.Passes(point, resolution_) ||
           std::ranges::any_of(edge.nodes, [&](int end) { return FollowEdges(end, point) == node; });
  };
  for (const int node : crossing.nodes) {
    // What is left of a wedge that ended freely leads nowhere.
    const bool isEnd = std::ranges::count(edge.nodes, node) > 0;
    if (isEnd && BreaksOffAt(node, closing)) closing.dropped.push_back(static_cast<int>(&edge - &*pieces_.begin()));
    if (edge.Passes(nodes_[node].point, resolution_)) continue;
    const auto getDistance = [&](int end) { return nodes_[end].point.DistanceTo(nodes_[node].point); };
    const int to = FollowEdges(*std::ranges::min_element(edge.nodes, {}, getDistance), nodes_[node].point);
    for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
      const Piece& piece = pieces_[i];
      const auto endsInside = [&](int k) {
        const VyrContactSide& side = nodes_[node].sides[k];
        return !side.vertex && !side.edge && piece.supports[k] == crossing.supports[k];
      };
      if (i == number || piece.isDropped || node == to || !(endsInside(0) || endsInside(1))) continue;
      for (const int end : {0, 1}) {
        if (piece.nodes[end] != node) continue;
        if (piece.nodes[1 - end] == to) {
          closing.dropped.push_back(i);
          continue;
        }
        // The other side of a sliver that lies beside the edge as a whole goes, too.
        const int start = piece.nodes[1 - end];
        if (piece.branches > 0 && IsFlat(piece) && edgeLeadsTo(start) && FindEdgeBeside(piece, tree)) {
          closing.dropped.push_back(i);
          continue;
        }
        // What is short may be the next side of a strip.
        const bool isClear = IsOnEdges(nodes_[to]) || piece.GetLength() > kAway * getDistance(to);
        const bool leadsAlready = std::ranges::count(closing.detours, i, &VyrDetours::Detour::piece) > 0;
        const std::optional<VyrDetours::Detour> detour =
            isClear && !leadsAlready && IsBetweenFaces(piece) ? detours_.Find(i, end, to) : std::nullopt;
        if (!detour) return std::nullopt;
        closing.detours.push_back(*detour);
      }
    }
    if (node == to || !BreaksOffAt(node, closing)) continue;
    if (!nodes_.Covers(to, nodes_[node].point)) return std::nullopt;
    closing.united.emplace_back(to, node);
  }
  return closing;
}

bool VyrThinWedges::BreaksOffAt(int node, const Closing& closing) const {
  int left = 0;
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
    const bool isLed =
        std::ranges::count(closing.dropped, i) || std::ranges::count(closing.detours, i, &VyrDetours::Detour::piece);
    if (!pieces_[i].isDropped && !isLed) left += static_cast<int>(std::ranges::count(pieces_[i].nodes, node));
  }
  return left == 1;
}

bool VyrThinWedges::LeadEdgesBetweenEndsOf(const Piece& crossing) const {
  return FollowEdges(crossing.nodes[0], nodes_[crossing.nodes[1]].point) == crossing.nodes[1];
}

int VyrThinWedges::FollowEdges(int from, const VyrMathPoint& target) const {
  const auto getDistance = [&](int node) { return nodes_[node].point.DistanceTo(target); };
  int last = -1, nearest = from;
  while (last != nearest) {
    last = nearest;
    for (const Piece& piece : pieces_) {
      if (piece.isDropped || IsBetweenFaces(piece) || !std::ranges::count(piece.nodes, last)) continue;
      nearest = std::min({nearest, piece.nodes[0], piece.nodes[1]},
                         [&](int a, int b) { return getDistance(a) < getDistance(b); });
    }
  }
  return nearest;
}

/*
 * Draws together the nodes and pieces of a contact that were found separately on sheets joined
 * with a gap between them. Pieces refer to nodes by index, so uniting two nodes makes the pieces
 * that end there end in one place. The attempts look first for a shared vertex, then for pieces
 * running side by side from one node, then for loose ends near each other, and they are repeated
 * until none changes anything. Operands are numbered 0 and 1, and 1 - k is the one opposite k.
 */
#include <algorithm>
#include <array>

#include "VyrContactFinder.h"
#include "VyrCurveFoot.h"
#include "VyrCurveLength.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrVertex.h"

// Joined sheets end apart, and what crosses them or runs along their joint is found once for each. Within a gap it is
// one piece all the same, and ends in one place.

void VyrContactFinder::UniteInGaps() {
  if (HasGaps()) {
    DropBesideJoints();
    SettlePieces();
    // Ends get their vertices before the loop because UniteAtVertices groups nodes by vertex. In
    // the loop the first attempt that changes something keeps the later ones from running, so each
    // works on settled pieces.
    BeginAtJoinedVertices(0);
    while (UniteAtVertices() || UniteSideBySide() || UniteFreeEnds() || CutPastEnds()) SettlePieces();
  }
  // Closed pieces are split whether or not there are gaps, and after the uniting, which may close
  // a piece.
  SplitClosedPieces();
}

// Gives a node its vertex where a piece runs along an edge but was found to end beside the corner.
// Pieces before the index first are left alone.
void VyrContactFinder::BeginAtJoinedVertices(std::size_t first) {
  for (std::size_t i = first; i < pieces_.size(); ++i) {
    const Piece& piece = pieces_[i];
    if (piece.isDropped || piece.nodes[0] == piece.nodes[1]) continue;
    for (const int k : {0, 1}) {
      VyrVertex* corners[2];
      VyrListPtrVyrEdge around[2];
      for (const int end : {0, 1}) {
        const VyrContactSide& side = nodes_[piece.nodes[end]].sides[k];
        corners[end] =
            side.vertex ? side.vertex : FindJoinedVertexAt(k, piece.nodes[end], GetGapOf(piece.supports[1 - k]));
        // With a corner known, the piece may run along whichever edge meets there. Without one,
        // the edge the node lies on is the only candidate.
        if (corners[end]) around[end] = GetEdgesAround(k, *corners[end]);
        if (!corners[end] && side.edge) around[end].Append(side.edge);
      }
      // An edge counts if both ends are at it. A support that is itself an edge must be that edge,
      // while a face must have it on its border and the piece must stay within its room.
      const auto runsAlong = [&](VyrEdge* edge) {
        if (!around[1].Locate(edge)) return false;
        if (piece.supports[k]->GetDimension() == 1) return piece.supports[k] == edge;
        return edge->IsBounding(piece.supports[k]) &&
               RunsAlongEdge(piece, k, *edge, GetRoomAlong(*edge, piece.supports[1 - k]));
      };
      // With the same corner at both ends the piece would shrink to a point, so nothing is joined.
      if ((corners[0] && corners[0] == corners[1]) || std::ranges::none_of(around[0], runsAlong)) continue;
      for (const int end : {0, 1}) {
        if (!corners[end] || nodes_[piece.nodes[end]].sides[k].vertex) continue;
        VyrContactSide side;
        side.vertex = corners[end];
        nodes_.Join(piece.nodes[end], k, side);
      }
    }
  }
}

// Returns the nearest vertex whose own gap explains the distance, or null. Candidates are the ends
// of the node's edge, or of the border edges close to it if it lies inside a face.
VyrVertex* VyrContactFinder::FindJoinedVertexAt(int number, int node, double gapThere) const {
  const VyrContactSide& side = nodes_[node].sides[number];
  const VyrMathPoint& point = nodes_[node].point;
  // Around a vertex curves may end farther apart than the sheets beside any edge.
  const double farthest = nodes_.GetReachAcross(std::max(operands_[number].gap, gapThere));
  VyrListPtrVyrVertex vertices;
  const auto addEnds = [&](const VyrEdge* edge) {
    for (VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      if (end && end->GetMathPoint().DistanceTo(point) < farthest) vertices.AppendIfAbsent(end);
    }
  };
  if (side.edge) {
    addEnds(side.edge);
  } else if (side.face) {
    const auto border = VyrFaceBorder::Get(side.face);
    for (const int use : border->FindUsesNear({point, point}, farthest)) {
      if (const VyrEdge* const edge = border->GetUses()[use].edge) addEnds(edge);
    }
  }
  VyrVertex* nearest = nullptr;
  double reach = farthest;
  for (VyrVertex* const vertex : vertices) {
    const double distance = vertex->GetMathPoint().DistanceTo(point);
    if (distance >= reach) continue;
    const double gap = std::max(GetGapAround(number, *vertex), gapThere);
    // The first search used one generous distance; here each vertex is measured by its own gap. A
    // rejected vertex doesn't shorten the reach, so one farther away with a wider gap can still be
    // found.
    if (gap <= resolution_ || distance >= nodes_.GetRoomInGap(gap)) continue;
    nearest = vertex;
    reach = distance;
  }
  return nearest;
}

std::optional<VyrContactSide> VyrContactFinder::FindCommonSide(int node, int other, int number) const {
  VyrCell *const cell = nodes_[node].sides[number].GetCell(), *const there = nodes_[other].sides[number].GetCell();
  if (!cell || !there) return std::nullopt;
  const VyrMathPoint& point = nodes_[node].point;
  // The common place is measured from the first node alone, so the distance to the second one is
  // added to the reach.
  const double reach = point.DistanceTo(nodes_[other].point) + nodes_.GetReachAcross(GetWidestGap());
  return VyrFindCommonPlace({cell, there}, point, reach);
}

// Nodes at one vertex are united only if they also share a place on the other operand. If they
// don't, both stay in the list for that vertex, as when the other operand passes it in two places.
bool VyrContactFinder::UniteAtVertices() {
  const std::vector<int> degrees = CountPiecesAtNodes();
  bool hasUnited = false;
  for (const int k : {0, 1}) {
    std::unordered_map<const VyrVertex*, std::vector<int>> atVertices;  // only looked up
    for (int i = 0; i < nodes_.Size(); ++i) {
      const VyrVertex* const vertex = nodes_[i].sides[k].vertex;
      if ((degrees[i] == 0 && !nodes_[i].isCorner) || nodes_[i].main >= 0 || !vertex) continue;
      std::vector<int>& known = atVertices[vertex];
      const auto one =
          std::ranges::find_if(known, [&](int other) { return FindCommonSide(i, other, 1 - k).has_value(); });
      if (one == known.end()) {
        known.push_back(i);
        continue;
      }
      // What is only there for what may pass gives way.
      const bool isPlace = nodes_[i].isPlace || nodes_[*one].isPlace;
      // The node that has pieces stays the main one. It also replaces the other one in the list,
      // so that later nodes are compared with it.
      if (degrees[*one] == 0 && degrees[i] > 0) {
        UniteFar(i, *one);
        *one = i;
      } else {
        UniteFar(*one, i);
      }
      // Uniting doesn't carry this flag over, so it is read from both beforehand and set on the
      // one that stays.
      nodes_[*one].isPlace = isPlace;
      hasUnited = true;
    }
  }
  return hasUnited;
}

// Only the first piece is sampled, at five points, and compared with the nearest points of the
// other. The first should therefore be the shorter one: it can lie along a part of a longer piece,
// but not the other way round.
bool VyrContactFinder::AreSideBySide(const Piece& piece, const Piece& other, int node) const {
  const auto getPoint = [](const Piece& one, double ratio) {
    return one.curve->EvalPoint({std::lerp(one.from, one.to, ratio), one.curve});
  };
  // The chord points away from the node whichever end is there. Pieces that leave in opposite
  // directions or at a right angle are not side by side.
  const auto getWay = [&](const Piece& one) {
    const VyrMathVector way = getPoint(one, 1) - getPoint(one, 0);
    return one.nodes[0] == node ? way : -way;
  };
  if (getWay(piece) * getWay(other) <= 0) return false;
  const double gap = GetGapBetween(piece, other);
  if (gap <= 0) return false;
  // At the node they may begin as far apart as that reaches.
  const double room = nodes_.GetRoomInGap(gap), roomAtNode = std::max(room, nodes_[node].reach);
  const double start = piece.nodes[0] == node ? 0 : 1;
  return std::ranges::all_of(std::array{0.0, 0.25, 0.5, 0.75, 1.0}, [&](double ratio) {
    const VyrMathPoint point = getPoint(piece, ratio);
    const double at = VyrFindNearest(*other.curve, point, other.from, other.to);
    return other.curve->EvalPoint({at, other.curve}).DistanceTo(point) < (ratio == start ? roomAtNode : room);
  });
}

// Null if the nearest point is an end of the piece, as the point may then lie beyond it.
std::optional<double> VyrContactFinder::FindBeside(const VyrMathPoint& point, const Piece& piece) {
  const double at = VyrFindNearest(*piece.curve, point, piece.from, piece.to);
  return at > piece.from && at < piece.to ? std::optional(at) : std::nullopt;
}

bool VyrContactFinder::UniteSideBySide() {
  std::vector<VyrFewList<int>> around(nodes_.Size());
  std::vector<double> lengths;
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
    const Piece& piece = pieces_[i];
    // Dropped pieces get a length as well, so that the indices of lengths and pieces_ agree.
    lengths.push_back(VyrGetCurveLength(*piece.curve, piece.from, piece.to));
    if (piece.isDropped || piece.nodes[0] == piece.nodes[1]) continue;
    for (const int node : piece.nodes) around[node].push_back(i);
  }
  // A node that has moved is left out for the rest of the round, since lengths and ends around it
  // no longer hold. The caller settles the pieces and tries again.
  std::vector<bool> hasMoved(nodes_.Size(), false);
  bool hasUnited = false;
  Cuts cuts;
  for (int node = 0; node < static_cast<int>(around.size()); ++node) {
    for (const int i : around[node]) {
      for (const int j : around[node]) {
        const Piece &piece = pieces_[i], &other = pieces_[j];
        // The comparison picks the far end: for nodes {7, 9} and node 7 it is true, so index 1
        // gives 9; for node 9 it is false and gives 7.
        const int end = piece.nodes[piece.nodes[0] == node], last = other.nodes[other.nodes[0] == node];
        if (lengths[i] > lengths[j] || hasMoved[node] || hasMoved[end] || hasMoved[last]) continue;
        // A corner that hardly reaches into a joined one cuts nothing off.
        if (i != j && end == last && node != end &&
            lengths[i] + lengths[j] < nodes_.GetReachAcross(GetGapAtCorner(node))) {
          UniteFar(node, end);
          hasMoved[node] = hasMoved[end] = hasUnited = true;
        }
        if (end == last) continue;
        if (!AreSideBySide(piece, other, node)) continue;
        const double gap = GetGapBetween(piece, other);
        if (nodes_[end].point.DistanceTo(nodes_[last].point) > nodes_.GetReachAcross(gap)) {
          // At a flat angle the sheets are crossed far apart: the longer one is the same as far as the shorter one
          // goes.
          const std::optional<double> at = FindBeside(piece.GetEnd(end), other);
          // The cut must lie more than half the shorter length away from the node. For a shorter
          // piece of length 4, a foot 1.5 away is refused and one 3 away is taken.
          const auto hasGoneAlong = [&] {
            return other.curve->EvalPoint({*at, other.curve}).DistanceTo(other.GetEnd(node)) > lengths[i] / 2;
          };
          if (!at || !hasGoneAlong()) continue;
          cuts[j].emplace_back(*at, end);
          hasMoved[node] = hasMoved[end] = hasMoved[last] = hasUnited = true;
          continue;
        }
        // What overlaps where sheets end leads to no other place.
        if (lengths[j] < nodes_.GetRoomInGap(gap)) {
          UniteFar(node, last);
          hasMoved[node] = true;
        }
        // This works even if last has just been united with node, because UniteFar goes on to the
        // main nodes.
        UniteFar(last, end);
        hasMoved[end] = hasMoved[last] = hasUnited = true;
      }
    }
  }
  if (!cuts.empty()) {
    UseMainNodes();
    CutPieces(cuts);
  }
  return hasUnited;
}

double VyrContactFinder::GetGapAtCorner(int node) const {
  double widest = 0;
  for (const int k : {0, 1}) {
    const VyrVertex* const corner = nodes_[node].sides[k].vertex;
    if (corner) widest = std::max(widest, GetGapAround(k, *corner));
  }
  return widest > resolution_ ? widest : 0;
}

// Returns 0 if the nodes share no place on one of the operands, and also if they share nothing but
// faces, since those have no gap to bridge.
double VyrContactFinder::GetGapAt(int node, int other) const {
  double widest = 0;
  for (const int k : {0, 1}) {
    const std::optional<VyrContactSide> common = FindCommonSide(node, other, k);
    if (!common) return 0;
    if (common->edge) widest = std::max(widest, common->edge->GetCurve()->GetGap());
    if (common->vertex) widest = std::max(widest, GetGapAround(k, *common->vertex));
  }
  return widest;
}

bool VyrContactFinder::UniteFreeEnds() {
  const std::vector<int> degrees = CountUsualPieces();
  std::vector<int> ends;
  std::vector<VyrMathBox> boxes;
  for (int i = 0; i < nodes_.Size(); ++i) {
    if (degrees[i] != 1) continue;
    ends.push_back(i);
    boxes.emplace_back(nodes_[i].point, nodes_[i].point);
  }
  const VyrBoxTree tree(boxes);
  bool hasUnited = false;
  // A bound for the search alone; each pair is then held to the gap that really lies between its
  // two ends.
  const double farthest = nodes_.GetReachAcross(2 * GetWidestGap());
  for (const auto& [i, j] : tree.FindPairs(tree, farthest)) {
    // The tree is paired with itself, so a pair comes up in both orders and each end with itself.
    // An end already united in this round is passed over.
    if (j <= i || nodes_[ends[i]].main >= 0 || nodes_[ends[j]].main >= 0) continue;
    const double gap = GetGapAt(ends[i], ends[j]);
    if (gap <= resolution_ || nodes_[ends[i]].point.DistanceTo(nodes_[ends[j]].point) >= nodes_.GetReachAcross(gap))
      continue;
    UniteFar(ends[i], ends[j]);
    hasUnited = true;
  }
  return hasUnited;
}

/*
 * Deals with places where cells of one operand meet with a gap wider than the resolution, so that
 * a contact there gets one node instead of several. One half gives a vertex with such a gap a
 * corner node for the other operand's faces near it and unites the nodes around into that corner.
 * The other half needs pieces_ filled: it moves node sides onto edges and vertices that suit the
 * pieces' supports and drops pieces that merely cross a joint. Both work on the shared nodes_,
 * where a united node stays in the list with main at zero or above.
 */
#include <algorithm>
#include <array>
#include <optional>

#include "VyrContactFinder.h"
#include "VyrCurveLength.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

// Vertices that several sheets share within a gap. What crosses the sheets ends there at as many places.

VyrListPtrVyrEdge VyrContactFinder::GetEdgesAround(int number, const VyrVertex& vertex) const {
  // Takes an edge if it belongs to the operand itself or borders a face that does, since a vertex
  // may also bound cells outside the operand. Edges without a curve are left out, which lets
  // GetGapAround use GetCurve unchecked.
  VyrListPtrVyrCell cells;
  vertex.GetBoundedCells(nullptr, cells);
  VyrListPtrVyrEdge edges;
  for (VyrCell* const cell : cells) {
    if (cell->GetDimension() != 1) continue;
    auto* const edge = static_cast<VyrEdge*>(cell);
    const bool isOwn = FindSense(number, edge) || GetFacesBeside(number, edge).Size();
    if (isOwn && edge->GetCurve()) edges.AppendIfAbsent(edge);
  }
  return edges;
}

// The vertex goes before the edge because a side can hold both, as LayNodesOnVertices leaves it.
// Inside a face the list is empty.
VyrListPtrVyrEdge VyrContactFinder::GetEdgesAt(int number, int node) const {
  const VyrContactSide& side = nodes_[node].sides[number];
  if (side.vertex) return GetEdgesAround(number, *side.vertex);
  return side.edge ? VyrListPtrVyrEdge{side.edge} : VyrListPtrVyrEdge();
}

// An edge curve holds several curves, counted from 1 up to the first null, and the farthest end
// may be on whichever of them. Ends 0.02 and 0.05 away from the vertex give 0.05; with no edges
// around the gap is 0.
double VyrContactFinder::GetGapAround(int number, const VyrVertex& vertex) const {
  double gap = 0;
  for (const VyrEdge* const edge : GetEdgesAround(number, vertex)) {
    VyrCrvParam at;
    if (!vertex.GetParamOnEdge(edge, at)) continue;
    const VyrEdgeCurve* const curve = edge->GetCurve();
    for (int i = 1; const VyrCurve* const side = curve->GetCurve(i); ++i) {
      const VyrMathPoint end = side->EvalPoint(curve->ConvertParam(at, side));
      gap = std::max(gap, end.DistanceTo(vertex.GetMathPoint()));
    }
  }
  return gap;
}

// Both operands are gone through before anything is united by vertex pair, because a corner with a
// joined vertex on either side can be made from operand 0 and again from operand 1.
void VyrContactFinder::MakeNodesOfJoinedVertices() {
  for (const int k : {0, 1}) {
    const double widest = operands_[k].gap;
    if (widest <= resolution_) continue;
    VyrListPtrVyrVertex vertices;
    for (const VyrEdge* const edge : operands_[k].edges) {
      for (VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
        if (!end) continue;
        const VyrMathPoint point = end->GetMathPoint();
        // A box of the vertex point alone, looked up with the reach across the widest gap, sorts
        // out vertices far from the other operand before the costlier work per vertex.
        const bool isNear = !operands_[1 - k].faceTree.Find({point, point}, nodes_.GetReachAcross(widest)).empty();
        if (isNear) vertices.Append(end);
      }
    }
    // A vertex was added once for each edge that ends at it; left so, it would get its corners
    // several times.
    vertices.RemoveDuplicates();
    for (VyrVertex* const vertex : vertices) MakeNodesOfJoinedVertex(k, vertex);
  }
  // Where two joined vertices meet, each has told of it for some of the faces around.
  std::map<std::pair<const VyrVertex*, const VyrVertex*>, int> met;  // only looked up
  for (int i = 0; i < nodes_.Size(); ++i) {
    const VyrVertex *const own = nodes_[i].sides[0].vertex, *const other = nodes_[i].sides[1].vertex;
    // United nodes are passed over, so the node kept in met for a pair is still a main one when a
    // later node joins it.
    if (nodes_[i].main >= 0 || !nodes_[i].isCorner || !own || !other) continue;
    const auto [known, isFirst] = met.emplace(std::pair(own, other), i);
    if (isFirst) continue;
    nodes_.Unite(known->second, i);
    nodes_[known->second].isPlace |= nodes_[i].isPlace;
  }
}

// Searches the other operand's faces within the gap and adds a corner for a face that no earlier
// corner passes through. The corner is filed under the pairs of surfaces that meet there, operand
// 0's surface first, and then joined to an earlier corner if both have a common place on the other
// operand.
void VyrContactFinder::MakeNodesOfJoinedVertex(int number, VyrVertex* vertex) {
  const VyrListPtrVyrEdge around = GetEdgesAround(number, *vertex);
  const double gap = GetGapAround(number, *vertex);
  // The operand's widest gap may belong to another vertex, so this one is measured by itself. With
  // a gap of 0.05 and a resolution of 0.001, faces up to 0.051 away are looked at below.
  if (gap <= resolution_) return;
  // The farthest curve ends a gap away. What passes nearer may miss the edges around, all else crosses them.
  const double near = gap + resolution_;
  VyrListPtrVyrFace own;
  for (const VyrEdge* const edge : around) own.Append(GetFacesBeside(number, edge));
  own.RemoveDuplicates();
  const VyrMathPoint point = vertex->GetMathPoint();
  const Operand& other = operands_[1 - number];
  const bool isPole = std::ranges::any_of(around, [&](const VyrEdge* edge) { return IsAtPole(number, edge, *vertex); });
  // Round a pole the sheets are hardly wider than the gap a way off.
  const double reach = isPole ? nodes_.GetReachAcross(gap) : nodes_.GetRoomInGap(gap);
  VyrListPtrVyrFace known;
  std::vector<int> corners;
  for (const int i : other.faceTree.Find({point, point}, near)) {
    VyrFace* const face = other.faces[i + 1];
    VyrContactSide sides[2];
    sides[number].vertex = vertex;
    sides[1 - number] = MakeSide(face, point);
    const VyrMathPoint foot = face->GetSurface()->EvalPoint(sides[1 - number].onFace);
    // A hit in the tree only compares boxes, so the foot on the surface is measured too. Faces in
    // known already have a corner here and must not get a second one.
    if (known.Locate(face) || foot.DistanceTo(point) > near) continue;
    if (VyrLocateInFace(face, sides[1 - number].onFace, near).position == 1) continue;
    VyrListPtrVyrFace passing{face};
    if (VyrEdge* const joint = sides[1 - number].edge) passing.Append(GetFacesBeside(1 - number, joint));
    passing.RemoveDuplicates();
    // AddCorner may lengthen passing, so the surface pairs are noted and known is filled after it.
    const int node = AddCorner(point, sides, number, around, passing, reach);
    for (const VyrFace* const one : own) {
      for (const VyrFace* const there : passing) {
        const Surfaces surfaces(one->GetSurface(), there->GetSurface());
        nodesOfSurfaces_[number == 0 ? surfaces : Surfaces(surfaces.second, surfaces.first)].push_back(node);
      }
    }
    known.Append(passing);
    if (!JoinToCorner(corners, number, node, reach)) corners.push_back(node);
  }
}

// Unites the new corner with the first earlier one whose cell on the other operand has a place in
// common with its own within reach, as with two faces that meet in an edge there. The earlier node
// stays and its side moves to that place. On false the caller keeps the node for later ones to
// join.
bool VyrContactFinder::JoinToCorner(const std::vector<int>& corners, int number, int node, double reach) {
  VyrCell* const cell = nodes_[node].sides[1 - number].GetCell();
  for (const int corner : corners) {
    const int main = nodes_.GetMain(corner);
    VyrCell* const other = nodes_[main].sides[1 - number].GetCell();
    // AddCorner may already have taken the earlier corner into the new node; main then equals node
    // and nothing is left to join.
    if (main == node || !cell || !other) continue;
    const std::optional<VyrContactSide> common = VyrFindCommonPlace({cell, other}, nodes_[node].point, reach);
    if (!common) continue;
    nodes_[main].isPlace |= nodes_[node].isPlace;
    nodes_.Unite(main, node);
    nodes_.Join(main, 1 - number, *common);
    return true;
  }
  return false;
}

std::vector<int> VyrContactFinder::FindNodesAround(int number, const VyrVertex& vertex, const VyrListPtrVyrEdge& around,
                                                   const VyrFace* face, double reach) const {
  // Three sources are searched: the vertex, the edges around it, and those border edges of the
  // other operand's face that come within reach.
  std::vector<int> nodes = nodes_.FindOn(number, &vertex);
  for (const VyrEdge* const edge : around) std::ranges::copy(nodes_.FindOn(number, edge), std::back_inserter(nodes));
  const auto border = VyrFaceBorder::Get(face);
  const VyrMathPoint point = vertex.GetMathPoint();
  for (const int use : border->FindUsesNear({point, point}, reach))
    std::ranges::copy(nodes_.FindOn(1 - number, border->GetUses()[use].edge), std::back_inserter(nodes));
  // A united node is left out since its main node stands for it. One node can come from two
  // sources, hence the sort and the removal of equals, which also gives the caller a fixed order.
  std::erase_if(nodes, [&](int i) { return nodes_[i].main >= 0 || nodes_[i].point.DistanceTo(point) > reach; });
  std::ranges::sort(nodes);
  nodes.erase(std::ranges::unique(nodes).begin(), nodes.end());
  return nodes;
}

// Puts a new node at the vertex and unites the nodes around into it, going from face to face over
// the other operand's edges. isPlace starts as false and turns true once a node has been taken in.
int VyrContactFinder::AddCorner(const VyrMathPoint& point, const VyrContactSide (&sides)[2], int number,
                                const VyrListPtrVyrEdge& around, VyrListPtrVyrFace& passing, double reach) {
  const int corner = nodes_.AddApart(point, sides[0], sides[1]);
  nodes_[corner].reach = reach;
  nodes_[corner].isCorner = true;
  nodes_[corner].isPlace = false;
  const auto isAround = [&](const VyrContactNode& node) {
    const VyrContactSide &own = node.sides[number], &there = node.sides[1 - number];
    if (own.vertex) return own.vertex == sides[number].vertex;
    // An edge of the other operand may pass beside the gap as closely as the gap is wide.
    if (there.edge && !own.edge && own.face) return sides[number].vertex->IsBounding(own.face);
    return own.edge && around.Locate(own.edge);
  };
  // Where an edge passes, the faces on both sides of it do.
  for (int k = 1; k <= passing.Size(); ++k) {
    // passing grows inside the loop, so it is walked by index and appended faces get their turn.
    // If it holds face A and a node lies on A's edge to B, B is appended and searched as well.
    const VyrFace* const face = passing[k];
    for (const int i : FindNodesAround(number, *sides[number].vertex, around, face, reach)) {
      const VyrContactSide& there = nodes_[i].sides[1 - number];
      if (i == corner || !there.IsOn(face) || !isAround(nodes_[i])) continue;
      if (there.edge) passing.Append(GetFacesBeside(1 - number, there.edge));
      passing.RemoveDuplicates();
      nodes_.Unite(corner, i);
      nodes_[corner].isPlace = true;
    }
  }
  return corner;
}

void VyrContactFinder::LayNodesBetweenCells() {
  if (!HasGaps()) return;
  // around points into pieces_, so no piece may be added while it is in use.
  std::vector<std::vector<PieceEnd>> around(nodes_.Size());
  for (const Piece& piece : pieces_) {
    if (piece.isDropped) continue;
    for (const int end : {0, 1}) around[piece.nodes[end]].push_back({&piece, end});
  }
  for (int i = 0; i < nodes_.Size(); ++i) {
    if (around[i].empty()) continue;
    for (const int k : {0, 1}) {
      VyrContactSide& own = nodes_[i].sides[k];
      if (const std::optional<VyrContactSide> side = FindSideBetween(around[i], i, k)) own = *side;
      // Several nodes of a joint may have been taken for one place on it.
      if (own.edge && !own.vertex && GetGapOf(own.edge) > resolution_)
        own.onEdge = VyrFindFootOn(*own.edge, nodes_[i].point);
    }
  }
  // The order counts: LayNodesOnJoints gives further sides an edge, which LayNodesOnVertices and
  // DropPiecesAcrossJoints then read. LayAlongEdges comes last, for the pieces that are left.
  LayNodesOnJoints();
  LayNodesOnVertices();
  DropPiecesAcrossJoints();
  for (Piece& piece : pieces_) {
    if (!piece.isDropped) LayAlongEdges(piece);
  }
}

// An empty result leaves the side as it is. If the pieces run on faces A and B while the node is
// known on A, then A neither equals nor bounds B, and a place common to both is sought.
std::optional<VyrContactSide> VyrContactFinder::FindSideBetween(const std::vector<PieceEnd>& ends, int node,
                                                                int number) const {
  const VyrCell* const known = nodes_[node].sides[number].GetCell();
  if (!known) return std::nullopt;
  VyrListPtrVyrCell cells;
  for (const PieceEnd& end : ends) cells.AppendIfAbsent(end.piece->supports[number]);
  if (cells.Size() == 1 && cells[1]->GetDimension() == 2) {
    return known == cells[1] || ends.size() < 2 ? std::nullopt : FindSideInside(ends, number);
  }
  const auto liesIn = [&](const VyrCell* one) { return one == known || known->IsBounding(one); };
  if (std::ranges::all_of(cells, liesIn)) return std::nullopt;
  double reach = GetReach(node);
  for (const VyrCell* const cell : cells) {
    // Curves of a gapped cell can lie farther off than the node's own reach, so the widest gap
    // among the cells sets the search distance.
    const double gap =
        cell->GetDimension() == 1 ? GetGapOf(cell) : VyrFaceBorder::Get(static_cast<const VyrFace*>(cell))->GetGap();
    if (gap > resolution_) reach = std::max(reach, nodes_.GetReachAcross(gap));
  }
  return VyrFindCommonPlace(cells, nodes_[node].point, reach);
}

// Expects ends that run on one and the same face. The first end gives the new place and the others
// confirm it: a single end that is not at position -1, inside the face and away from its border,
// empties the result.
std::optional<VyrContactSide> VyrContactFinder::FindSideInside(const std::vector<PieceEnd>& ends, int number) const {
  std::optional<VyrContactSide> first;
  for (const PieceEnd& end : ends) {
    const Piece& piece = *end.piece;
    const VyrCrvParam at(end.number == 0 ? piece.from : piece.to, piece.curve);
    const VyrPCurve* const pcurve = piece.pcurves[number];
    const VyrSurParam there = pcurve->EvalSurParam(piece.curve->ConvertParam(at, pcurve));
    auto* const face = static_cast<VyrFace*>(piece.supports[number]);
    const VyrFacePlace place = VyrLocateBesideGaps(face, there);
    if (place.position != -1) return std::nullopt;
    if (!first) first = MakeSide(face, place, there);
  }
  return first;
}

void VyrContactFinder::DropPiecesAcrossJoints() {
  for (Piece& piece : pieces_) {
    const int start = nodes_.GetMain(piece.nodes[0]), end = nodes_.GetMain(piece.nodes[1]);
    const auto isAcross = [&](int k) {
      // Both ends must lie on the same gapped edge with feet closer than the resolution. The
      // length is tested too, since a long piece can leave the joint and come back to the same
      // spot.
      const VyrContactSide &own = nodes_[start].sides[k], &other = nodes_[end].sides[k];
      if (!own.edge || own.edge != other.edge || own.vertex || other.vertex || GetGapOf(own.edge) <= resolution_)
        return false;
      const VyrMathPoint feet[] = {VyrGetFootOn(*own.edge, nodes_[start].point),
                                   VyrGetFootOn(*own.edge, nodes_[end].point)};
      return feet[0].DistanceTo(feet[1]) < resolution_ &&
             VyrGetCurveLength(*piece.curve, piece.from, piece.to) < nodes_.GetRoomInGap(GetGapOf(own.edge));
    };
    if (piece.isDropped || start == end || !(isAcross(0) || isAcross(1))) continue;
    piece.isDropped = true;
    UniteFar(start, end);
  }
  UseMainNodes();
}

void VyrContactFinder::LayNodesOnVertices() {
  for (int i = 0; i < nodes_.Size(); ++i) {
    if (nodes_[i].main >= 0 || nodes_[i].reach <= 0) continue;
    for (const int k : {0, 1}) {
      VyrContactSide& side = nodes_[i].sides[k];
      if (!side.edge || side.vertex) continue;
      const VyrMathPoint foot = VyrGetFootOn(*side.edge, nodes_[i].point);
      for (VyrVertex* const end : {side.edge->GetStartVertex(), side.edge->GetEndVertex()}) {
        // The end is taken on the edge's curve, as the vertex itself may lie a gap away. With a
        // resolution of 0.001 a foot 0.0015 off gets the vertex, one 0.003 off stays on the edge.
        if (!end || end->GetPointOnEdge(side.edge)->GetMathPoint().DistanceTo(foot) > 2 * resolution_) continue;
        const auto isThere = [&](int node) { return nodes_[node].main < 0 && node != i; };
        if (std::ranges::none_of(nodes_.FindOn(k, end), isThere)) side.vertex = end;
      }
    }
  }
}

// Spreads from nodes on gapped edges along the pieces to nodes still inside a face. A side enters
// open again only when it has just got its edge, and a side with an edge is skipped, so the loop
// ends.
void VyrContactFinder::LayNodesOnJoints() {
  std::vector<VyrFewList<int>> around(nodes_.Size());
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
    if (pieces_[i].isDropped) continue;
    for (const int node : pieces_[i].nodes) around[node].push_back(i);
  }
  const auto runsAlong = [&](const Piece& piece, int k, const VyrEdge& joint) {
    const VyrCell* const support = piece.supports[k];
    if (support->GetDimension() == 1) return support == &joint;
    return joint.IsBounding(support) && RunsAlongEdge(piece, k, joint, GetRoomAlong(joint, piece.supports[1 - k]));
  };
  std::vector<std::pair<int, int>> open;  // nodes on joints, with the operand
  for (int i = 0; i < nodes_.Size(); ++i) {
    for (const int k : {0, 1}) {
      if (!around[i].empty() && GetGapsAt(k, i).Size()) open.emplace_back(i, k);
    }
  }
  while (!open.empty()) {
    const auto [node, k] = open.back();
    open.pop_back();
    for (const int i : around[node]) {
      // The comparison gives index 1 if node is the start of the piece and 0 otherwise, which is
      // the far end.
      const int next = pieces_[i].nodes[pieces_[i].nodes[0] == node];
      VyrContactSide& side = nodes_[next].sides[k];
      if (side.edge || side.vertex) continue;
      for (VyrEdge* const joint : GetGapsAt(k, node)) {
        // What only reaches a little over it has a place of its own.
        const auto getFoot = [&](int one) { return VyrGetFootOn(*joint, nodes_[one].point); };
        const auto goesOn = [&](int one) {
          const auto& nodes = pieces_[one].nodes;
          return getFoot(nodes[0]).DistanceTo(getFoot(nodes[1])) > VyrContactNodes::kReach * resolution_ &&
                 runsAlong(pieces_[one], k, *joint);
        };
        const auto isLong = [&](int one) {
          return VyrGetCurveLength(*pieces_[one].curve, pieces_[one].from, pieces_[one].to) >
                 nodes_.GetReachAcross(GetGapOf(joint));
        };
        const bool isBeside = getFoot(next).DistanceTo(nodes_[next].point) < nodes_.GetRoomInGap(GetGapOf(joint));
        // The next node moves onto the joint if it lies within the gap's room, its pieces all go
        // along the joint and at least one is longer than the reach across. A single piece that
        // leaves the joint keeps the node in the face.
        if (!isBeside || std::ranges::none_of(around[next], isLong) || !std::ranges::all_of(around[next], goesOn)) {
          continue;
        }
        side.edge = joint;
        side.onEdge = VyrFindFootOn(*joint, nodes_[next].point);
        open.emplace_back(next, k);
        break;
      }
    }
  }
}

/*
 * Makes one contact out of the several that arise where sheets meet with a gap between them. Run
 * first drops what merely runs beside a joint, then unites nodes at crossings of joints, at
 * vertices, between pieces side by side and at free ends. Uniting marks one node as standing for
 * another through its main node, and the pieces are settled after each step that changed
 * something. Within a step, then, numbers, degrees and lists describe the state before it, and
 * nodes that have a main one already are mostly passed over.
 */
#include "VyrPieceUniter.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <optional>

#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFewList.h"
#include "VyrJointSides.h"
#include "VyrMathConstants.h"
#include "VyrNodeLayer.h"
#include "VyrOpenEnds.h"
#include "VyrVertex.h"

void VyrPieceUniter::Run() {
  if (operands_.HasGaps()) {
    DropBesideJoints();
    pieces_.Settle();
    VyrNodeLayer(contacts_).BeginAtJoinedVertices(0);
    VyrOpenEnds openEnds(contacts_);
    // The order counts: a step runs only if those before it found nothing, and after any change
    // all begins again with the first. So free ends are united only when crossings, vertices and
    // neighbours are done.
    while (UniteWhereJointsCross() || UniteAtVertices() || UniteSideBySide() || UniteFreeEnds() ||
           openEnds.CutPastEnds())
      pieces_.Settle();
  }
  pieces_.SplitClosed();
}

void VyrPieceUniter::DropBesideJoints() {
  const VyrJointSides sides(contacts_);
  std::vector<int> degrees = pieces_.CountAtNodes();
  for (Piece& piece : pieces_) {
    // One operand whose sheets both stay on one side is enough, as the piece then parts nothing
    // there.
    if (piece.isDropped || (!sides.AreSheetsOnOneSide(piece, 0) && !sides.AreSheetsOnOneSide(piece, 1))) continue;
    pieces_.DropWithPlaces(piece, degrees);
  }
}

bool VyrPieceUniter::UniteWhereJointsCross() {
  bool hasUnited = UniteNodesOfCrossings();
  // What is left of a crossing joins its node before the pieces are settled: else it would go, and leave open ends.
  for (bool goesOn = true; goesOn;) {
    goesOn = false;
    for (Piece& piece : pieces_) {
      if (piece.isDropped || !StaysInCrossing(piece)) continue;
      piece.isDropped = goesOn = hasUnited = true;
      nodes_.UniteFar(piece.nodes[0], piece.nodes[1]);
    }
  }
  return hasUnited;
}

// Tells whether a piece is so short that it lies within the crossing of two joints. Ends on
// different corners or across a narrow face keep it, since uniting them would lose that corner or
// face.
bool VyrPieceUniter::StaysInCrossing(const Piece& piece) const {
  const int start = nodes_.GetMain(piece.nodes[0]), end = nodes_.GetMain(piece.nodes[1]);
  // It may end beside its nodes, or past them, as far as these stand for the gap.
  const auto [shorter, longer] = std::minmax({nodes_[start].point.DistanceTo(nodes_[end].point), piece.GetLength()});
  // Nodes 0.1 apart with a piece 0.5 long give 0.25: half the longer one keeps a long piece with
  // near nodes from passing as short.
  const double length = std::max(shorter, longer / 2);
  if (start == end || length >= operands_.GetWidestCrossing() || nodes_[start].IsOnOtherCornerThan(nodes_[end]))
    return false;
  const VyrCell* const along[] = {FindEdgeAlong(piece, 0), FindEdgeAlong(piece, 1)};
  return length < operands_.FindReachOfCrossing(along, piece.GetMiddle()) &&
         !operands_.LieAcrossFace(nodes_[start], nodes_[end]);
}

// Gives the edge the node is on. For an open end within a face it looks for the nearest border
// edge instead, whose gap, together with that of the edge opposite, reaches the node; null if none
// does.
VyrEdge* VyrPieceUniter::FindEdgeAt(int node, int k, bool isEnd) const {
  const VyrContactSide& side = nodes_[node].sides[k];
  if (side.edge || !isEnd || !side.face) return side.edge;
  const VyrMathPoint& point = nodes_[node].point;
  const double widest = VyrGetWidestGapAround(side.face);
  if (widest <= resolution_) return nullptr;
  const VyrEdge* const other = nodes_[node].sides[1 - k].edge;
  const double room = (other ? VyrGetGapOf(other) : 0) + resolution_;
  const auto border = VyrFaceBorder::Get(side.face);
  VyrEdge* nearest = nullptr;
  double least = VyrMathInfinite;
  for (const int use : border->FindUsesNear({point, point}, widest + room)) {
    VyrEdge* const joint = border->GetUses()[use].edge;
    const double distance = joint ? VyrGetDistanceFrom(*joint, point) : VyrMathInfinite;
    // Uses without an edge have an infinite distance and leave at the first test, before their gap
    // is asked for.
    if (distance >= least || distance > VyrGetGapOf(joint) + room) continue;
    least = distance;
    nearest = joint;
  }
  return nearest;
}

// Unites nodes that lie on the same two edges, one of each operand, within reach of their
// crossing. Nodes at a vertex are left to UniteAtVertices.
bool VyrPieceUniter::UniteNodesOfCrossings() {
  const std::vector<int> degrees = pieces_.CountAtNodes();
  bool hasUnited = false;
  std::map<std::pair<VyrEdge*, VyrEdge*>, std::vector<int>> known;  // only looked up
  // Taken beforehand: nodes added below are not visited, and have no entry in the degrees.
  const int count = nodes_.Size();
  for (int node = 0; node < count; ++node) {
    const auto& sides = nodes_[node].sides;
    if (nodes_[node].main >= 0 || sides[0].vertex || sides[1].vertex) continue;
    const bool isEnd = degrees[node] == 1;
    VyrEdge* const edges[] = {FindEdgeAt(node, 0, isEnd), FindEdgeAt(node, 1, isEnd)};
    if (!edges[0] || !edges[1]) continue;
    const VyrMathPoint& point = nodes_[node].point;
    std::vector<int>& ofBoth = known[{edges[0], edges[1]}];
    const auto one = std::ranges::find_if(ofBoth, [&](int other) {
      return nodes_[other].point.DistanceTo(point) < operands_.FindReachOfCrossing({edges[0], edges[1]}, point);
    });
    if (one == ofBoth.end()) {
      ofBoth.push_back(node);
      continue;
    }
    // In the middle, so that what ends at either is as near as can be.
    const VyrMathPoint middle = nodes_[*one].point + (point - nodes_[*one].point) * 0.5;
    // Nodes at 0 and 1 give a new one at 0.5. It takes their place in the list, so a third node is
    // measured from there.
    const int both =
        nodes_.AddApart(middle, operands_.MakeSide(edges[0], middle), operands_.MakeSide(edges[1], middle));
    for (const int other : {*one, node}) nodes_.UniteFar(both, other);
    *one = both;
    hasUnited = true;
  }
  return hasUnited;
}

// The edge at either end counts only if the piece really runs along it; otherwise the support
// stands for itself.
const VyrCell* VyrPieceUniter::FindEdgeAlong(const Piece& piece, int k) const {
  for (const int node : piece.nodes) {
    const VyrEdge* const edge = nodes_[nodes_.GetMain(node)].sides[k].edge;
    if (edge && pieces_.RunsAlongEdge(piece, k, *edge)) return edge;
  }
  return piece.supports[k];
}

// Unites nodes at the same vertex of one operand if they also share a side on the other one.
// Without the second test, places far apart on the other operand would fall together.
bool VyrPieceUniter::UniteAtVertices() {
  const std::vector<int> degrees = pieces_.CountAtNodes();
  bool hasUnited = false;
  for (const int k : {0, 1}) {
    std::unordered_map<const VyrVertex*, std::vector<int>> atVertices;  // only looked up
    for (int i = 0; i < nodes_.Size(); ++i) {
      // Nodes without pieces matter only as corners.
      if (degrees[i] == 0 && !nodes_[i].isCorner) continue;
      for (const VyrVertex* const vertex : FindVerticesAt(i, k)) {
        // Uniting at one vertex may have given the node a main one, so its next vertex is not
        // tried.
        if (nodes_[i].main >= 0) break;
        std::vector<int>& known = atVertices[vertex];
        // The node may be in the list already, or stand for one that is, and must not be united
        // with itself.
        const auto one = std::ranges::find_if(known, [&](int other) {
          return nodes_.GetMain(other) != i &&
                 nodes_.FindCommonSide(i, other, 1 - k, operands_.GetWidestGap()).has_value();
        });
        if (one == known.end()) {
          known.push_back(i);
          continue;
        }
        // What is only there for what may pass gives way.
        const bool isPlace = nodes_[i].isPlace || nodes_[*one].isPlace;
        // The node kept is the one with pieces: if the known one has none and this one has two,
        // this one takes its place in the list.
        if (degrees[*one] == 0 && degrees[i] > 0) {
          nodes_.UniteFar(i, *one);
          *one = i;
        } else {
          nodes_.UniteFar(*one, i);
        }
        nodes_[*one].isPlace = isPlace;
        hasUnited = true;
      }
    }
  }
  return hasUnited;
}

VyrFewList<const VyrVertex*, 2> VyrPieceUniter::FindVerticesAt(int node, int k) const {
  VyrFewList<const VyrVertex*, 2> vertices;
  if (const VyrVertex* const vertex = nodes_[node].sides[k].vertex) vertices.push_back(vertex);
  for (const VyrContactSide& pass : nodes_[node].passes) {
    const VyrVertex* const corner = pass.vertex ? pass.vertex
                                    : pass.edge ? nodes_.FindJoinedCorner(pass.edge, nodes_[node].point)
                                                : nullptr;
    // A pass does not say which operand it belongs to; edges around the corner in operand k show
    // that it is one of its vertices.
    if (corner && operands_.GetEdgesAround(k, *corner).Size()) vertices.push_back(corner);
  }
  return vertices;
}

// Measures from the first piece to the second, so the shorter one has to come first: a longer one
// would run past the end of the other and seem to part from it. Both must leave the node in about
// the same direction, and stay near one another at the start, the end and three places between.
bool VyrPieceUniter::AreSideBySide(const Piece& piece, const Piece& other, int node) const {
  const auto getPoint = [](const Piece& one, double ratio) {
    return one.curve->EvalPoint({std::lerp(one.from, one.to, ratio), one.curve});
  };
  const auto getWay = [&](const Piece& one) {
    const VyrMathVector way = getPoint(one, 1) - getPoint(one, 0);
    return one.nodes[0] == node ? way : -way;
  };
  if (getWay(piece) * getWay(other) <= 0) return false;
  const double gap = pieces_.GetGapBetween(piece, other);
  if (gap <= 0) return false;
  // At the node they may begin as far apart as that reaches.
  const double room = nodes_.GetRoomInGap(gap), roomAtNode = std::max(room, nodes_[node].reach);
  const double start = piece.nodes[0] == node ? 0 : 1;
  const auto getDistance = [&](double ratio) {
    const VyrMathPoint point = getPoint(piece, ratio);
    const double at = VyrFindNearest(*other.curve, point, other.from, other.to);
    return other.curve->EvalPoint({at, other.curve}).DistanceTo(point);
  };
  // What is hardly longer than that is beside all that begins there, but it may part a narrow face, or its tip.
  const double length = piece.GetLength();
  const auto leadsAway = [&] { return length < room || getDistance(1 - start) > gap + resolution_; };
  if (length < 2 * room && leadsAway() && operands_.LieAcrossFace(nodes_[piece.nodes[0]], nodes_[piece.nodes[1]]))
    return false;
  // Where they come to the next edge at a slant, one may go on past the end of the other one.
  const double roomAtEnd = nodes_.GetReachAcross(gap);
  return getDistance(start) < roomAtNode && getDistance(1 - start) < roomAtEnd &&
         std::ranges::all_of(std::array{0.25, 0.5, 0.75}, [&](double ratio) { return getDistance(ratio) < room; });
}

// Treats each two pieces that leave a node, the shorter one first; with equal lengths both orders
// are tried. They are joined at their far ends, or the longer one is cut where the shorter one
// stops.
bool VyrPieceUniter::UniteSideBySide() {
  std::vector<VyrFewList<int>> around(nodes_.Size());
  std::vector<double> lengths;
  for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
    const Piece& piece = pieces_[i];
    lengths.push_back(piece.GetLength());
    if (piece.isDropped || piece.nodes[0] == piece.nodes[1]) continue;
    for (const int node : piece.nodes) around[node].push_back(i);
  }
  // A node is moved once per call at most, as lengths and neighbours are those from before; what
  // is left comes up in the next round.
  std::vector<bool> hasMoved(nodes_.Size(), false);
  bool hasUnited = false;
  VyrContactPieces::Cuts cuts;
  for (int node = 0; node < static_cast<int>(around.size()); ++node) {
    for (const int i : around[node]) {
      for (const int j : around[node]) {
        const Piece &piece = pieces_[i], &other = pieces_[j];
        // The comparison yields 1 if the piece begins at the node and 0 if it ends there, which
        // picks the node at its far end.
        const int end = piece.nodes[piece.nodes[0] == node], last = other.nodes[other.nodes[0] == node];
        if (lengths[i] > lengths[j] || hasMoved[node] || hasMoved[end] || hasMoved[last]) continue;
        // A corner that hardly reaches into a joined one cuts nothing off.
        if (i != j && end == last && node != end &&
            lengths[i] + lengths[j] < nodes_.GetReachAcross(GetGapAtCorner(node))) {
          nodes_.UniteFar(node, end);
          hasMoved[node] = hasMoved[end] = hasUnited = true;
        }
        if (end == last) continue;
        if (!AreSideBySide(piece, other, node)) continue;
        const double gap = pieces_.GetGapBetween(piece, other);
        if (nodes_[end].point.DistanceTo(nodes_[last].point) > nodes_.GetReachAcross(gap)) {
          // At a flat angle the sheets are crossed far apart: the longer one is the same as far as the shorter one
          // goes.
          const std::optional<double> at = other.FindBeside(piece.GetEnd(end));
          const auto hasGoneAlong = [&] {
            return other.curve->EvalPoint({*at, other.curve}).DistanceTo(other.GetEnd(node)) > lengths[i] / 2;
          };
          // A foot close to the node means that the longer one does not go along: for a shorter
          // piece of length 2 the cut has to be more than 1 away.
          if (!at || !hasGoneAlong()) continue;
          // Only noted, since cutting now would upset the numbers of pieces that the lists go by.
          cuts[j].emplace_back(*at, end);
          hasMoved[node] = hasMoved[end] = hasMoved[last] = hasUnited = true;
          continue;
        }
        // What overlaps where sheets end leads to no other place.
        if (lengths[j] < nodes_.GetRoomInGap(gap)) {
          nodes_.UniteFar(node, last);
          hasMoved[node] = true;
        }
        nodes_.UniteFar(last, end);
        hasMoved[end] = hasMoved[last] = hasUnited = true;
      }
    }
  }
  if (!cuts.empty()) {
    pieces_.UseMainNodes();
    pieces_.Cut(cuts);
  }
  return hasUnited;
}

double VyrPieceUniter::GetGapAtCorner(int node) const {
  double widest = 0;
  for (const int k : {0, 1}) {
    const VyrVertex* const corner = nodes_[node].sides[k].vertex;
    if (corner) widest = std::max(widest, operands_.GetGapAround(k, *corner));
  }
  return widest > resolution_ ? widest : 0;
}

// The widest gap of the sides that both ends share. If they share none on either operand it is 0,
// which the caller takes as not to be united.
double VyrPieceUniter::GetGapAt(const End& end, const End& other) const {
  double widest = 0;
  for (const int k : {0, 1}) {
    const std::optional<VyrContactSide> common =
        nodes_.FindCommonSide(end.node, end.cells[k], other.node, other.cells[k], operands_.GetWidestGap());
    if (!common) return 0;
    if (common->edge) widest = std::max(widest, VyrGetGapOf(common->edge));
    if (common->vertex) widest = std::max(widest, operands_.GetGapAround(k, *common->vertex));
  }
  return widest;
}

// Collects nodes where a piece ends alone, or where a single piece goes past an edge. The latter
// are entered a second time with the supports of that piece, so that they can also match an end in
// the face beyond the edge.
std::vector<VyrPieceUniter::End> VyrPieceUniter::FindFreeEnds() const {
  const std::vector<int> degrees = pieces_.CountUsualAtNodes();
  std::vector<VyrFewList<const Piece*>> passing(degrees.size());
  for (const Piece& piece : pieces_) {
    for (const int node : piece.nodes) {
      if (!piece.isDropped && pieces_.PassesEdgeAt(piece, node)) passing[node].push_back(&piece);
    }
  }
  std::vector<End> ends;
  for (int node = 0; node < nodes_.Size(); ++node) {
    const End end{node, {nodes_[node].sides[0].GetCell(), nodes_[node].sides[1].GetCell()}};
    // One piece that passes an edge breaks off there, whatever ends on that.
    const bool breaksOffBesideEdge = passing[node].size() == 1;
    // With one piece passing the edge and another ending on it the count is 2, yet the passing one
    // is still open.
    if (degrees[node] == 1 || (breaksOffBesideEdge && degrees[node] == 2)) ends.push_back(end);
    if (!breaksOffBesideEdge) continue;
    End& beside = ends.emplace_back(end);
    for (const int k : {0, 1}) {
      VyrCell* const support = passing[node][0]->supports[k];
      if (end.cells[k] && end.cells[k] != support && !end.cells[k]->IsBounding(support)) beside.cells[k] = support;
    }
  }
  return ends;
}

bool VyrPieceUniter::UniteFreeEnds() {
  const std::vector<End> ends = FindFreeEnds();
  std::vector<VyrMathBox> boxes;
  for (const End& end : ends) boxes.emplace_back(nodes_[end.node].point, nodes_[end.node].point);
  const VyrBoxTree tree(boxes);
  bool hasUnited = false;
  const double farthest = nodes_.GetReachAcross(2 * operands_.GetWidestGap());
  for (const auto& [i, j] : tree.FindPairs(tree, farthest)) {
    const VyrContactNode &node = nodes_[ends[i].node], &other = nodes_[ends[j].node];
    // The same node can be in the list twice, so different numbers do not yet mean different
    // nodes.
    if (j <= i || &node == &other || node.main >= 0 || other.main >= 0) continue;
    const double gap = GetGapAt(ends[i], ends[j]);
    // The tree searched with twice the widest gap of all; here the gap that these two really share
    // decides.
    if (gap <= resolution_ || node.point.DistanceTo(other.point) >= nodes_.GetReachAcross(gap)) continue;
    nodes_.UniteFar(ends[i].node, ends[j].node);
    hasUnited = true;
  }
  return hasUnited;
}

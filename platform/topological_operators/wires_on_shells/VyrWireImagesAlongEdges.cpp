/*
 * Brings images of the wire onto edges of the shell. FollowEdges looks for stretches of the wire
 * without a piece and fills them with chains of edges that run beside it, for which layDown_ must
 * be set and the pieces must be in the order of the steps. LeaveBordersOfTips and LayAlongJoints
 * add nothing but move existing pieces onto a better edge through ways_.
 */
#include "VyrWireImagesAlongEdges.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "VyrCellsOf.h"
#include "VyrContactNodes.h"
#include "VyrCurveConfusion.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrEdgesAt.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrGeoViews.h"
#include "VyrVertex.h"

void VyrWireImagesAlongEdges::FollowEdges() {
  std::vector<Piece> found;
  auto piece = pieces_.begin();  // in the order of the steps
  // Matches no node, so the stretch before the first piece is searched too. Later it carries over
  // from step to step, and a piece that starts at the node where the last one ended leaves nothing
  // to fill.
  int node = -1;
  for (int i = 0; i < wire_.Size(); ++i) {
    double reached = wire_[i].start;
    for (; piece != pieces_.end() && piece->step == i; ++piece) {
      // On a step from 0 to 1 with pieces at 0.2 to 0.5 and 0.7 to 1, the searches cover 0 to 0.2
      // and 0.5 to 0.7. What is found waits in its own list, as inserting it now would upset the
      // iterator.
      if (piece->nodes[0] != node) FollowEdges(i, reached, piece->from, found);
      reached = piece->to;
      node = piece->nodes[1];
    }
    if (piece == pieces_.end() || piece->nodes[0] != node) FollowEdges(i, reached, wire_[i].end, found);
  }
  if (found.empty()) return;
  Insert(found);
}

void VyrWireImagesAlongEdges::FollowEdges(int number, double from, double to, std::vector<Piece>& found) {
  const bool rises = wire_[number].start < wire_[number].end;
  const auto isNear = [&](double a, double b) {
    return wire_.GetPoint(number, a).DistanceTo(wire_.GetPoint(number, b)) < 2 * resolution_;
  };
  // Turns away stretches that run against the step or are too short. The middle is tested as well
  // because a full circle has its ends together and is still long.
  if ((to > from) != rises || (isNear(from, to) && isNear(from, 0.5 * (from + to)))) return;

  // Each stretch goes on where the last one has ended, round the corners of the faces.
  const double low = std::min(from, to), high = std::max(from, to);
  std::vector<Piece> chain;
  double reached = low;
  for (const Beside& beside : FindEdgesBeside(number, low, high)) {
    // An edge that overlaps the chain is cut: if 0.4 is reached and the edge lies beside 0.3 to
    // 0.7, the piece covers 0.4 to 0.7.
    const double start = std::max(reached, beside.ties.GetFirst().first), end = beside.ties.GetLast().first;
    if (end <= reached || isNear(reached, end)) continue;
    VyrEdgeCurve* const curve = beside.edge->GetCurve();
    const Piece piece{number,
                      start,
                      end,
                      beside.face,
                      beside.edge,
                      curve->GetPCurve(beside.face->GetSurface()),
                      curve,
                      beside.ties.ConvertForth(start),
                      beside.ties.ConvertForth(end),
                      {},
                      beside.distance};
    // The first edge must begin where the stretch does. Later ones must begin in space where the
    // last piece ended, so a nearby edge elsewhere on the shell is passed over.
    const bool goesOn =
        chain.empty() ? isNear(start, low) : chain.back().GetPoint(1).DistanceTo(piece.GetPoint(0)) < 2 * resolution_;
    if (!goesOn || !piece.pcurve) continue;
    chain.push_back(piece);
    reached = end;
  }
  // All or nothing: a chain that stops short is given up before it has added any node.
  if (chain.empty() || !isNear(reached, high)) return;
  for (Piece& piece : chain) {
    // The chain was built with rising parameters. Pieces of a falling step are turned before
    // EndOnEdge, which reads the start and end of each.
    if (!rises) {
      std::swap(piece.from, piece.to);
      std::swap(piece.start, piece.end);
    }
    ways_.EndOnEdge(piece);
    found.push_back(piece);
  }
}

// A piece along an edge with one side moves to a neighbouring edge with two sides, if that bounds
// the same face and is within the resolution at five places along the piece.
void VyrWireImagesAlongEdges::LeaveBordersOfTips() {
  for (Piece& piece : pieces_) {
    if (!piece.along || faces_.CountSides(*piece.along) != 1) continue;
    const auto isBeside = [&](const VyrEdge& edge) {
      return std::ranges::all_of(std::array{0.0, 0.25, 0.5, 0.75, 1.0}, [&](double ratio) {
        return VyrGetDistanceFrom(edge, piece.GetPoint(ratio)) < resolution_;
      });
    };
    VyrListPtrVyrEdge around;
    for (const VyrVertex* const corner : VyrCellsOf<VyrVertex>(piece.along)) around.Append(VyrEdgesAt(*corner));
    for (VyrEdge* const edge : around) {
      if (edge == piece.along || !edge->IsBounding(piece.face)) continue;
      // LayAlong has to be the last test, because it changes the piece when it succeeds.
      if (faces_.CountSides(*edge) != 2 || !isBeside(*edge) || !ways_.LayAlong(piece, *edge)) continue;
      for (const int node : piece.nodes) {
        VyrContactSide& side = nodes_[node].sides[1];
        // A node at a corner keeps it; others must name the new edge, or they would still point to
        // the border.
        if (!side.vertex) side.edge = edge, side.onEdge = VyrFindFootOn(*edge, nodes_[node].point);
      }
      break;
    }
  }
}

void VyrWireImagesAlongEdges::LayAlongJoints() {
  for (Piece& piece : pieces_) {
    if (piece.along || LayBetweenCorners(piece)) continue;
    // Looking near the start is enough, since both ends have to be on the joint.
    for (VyrEdge* const joint : faces_.FindGapsNear(piece, 0)) {
      const double gap = joint->GetCurve()->GetGap();
      const auto isOnJoint = [&](int node) {
        const VyrContactSide& side = nodes_[node].sides[1];
        return side.vertex ? side.vertex->IsBounding(joint) : side.edge == joint;
      };
      const auto isInGap = [&](double ratio) { return VyrGetDistanceFrom(*joint, piece.GetPoint(ratio)) <= gap; };
      if (gap <= resolution_ || !isOnJoint(piece.nodes[0]) || !isOnJoint(piece.nodes[1])) continue;
      // The ends are left out here because their nodes have been tested already.
      if (std::ranges::all_of(std::array{0.1, 0.25, 0.5, 0.75, 0.9}, isInGap) && ways_.LayAlong(piece, *joint)) break;
    }
  }
}

// In the order of their starts.
std::vector<VyrWireImagesAlongEdges::Beside> VyrWireImagesAlongEdges::FindEdgesBeside(int step, double low,
                                                                                      double high) const {
  // Only the searched part of the curve counts for the box, so that a long edge does not bring in
  // faces far from the stretch.
  VyrEdgeCurve* const source = wire_[step].edge->GetCurve();
  const VyrCrvLimits part({low, source}, {high, source});
  VyrMathBox box;
  source->GetBoundingBox(box, &part);
  std::vector<Beside> found;
  VyrCellHashTable known;
  for (const int face : faces_.GetTree().GetTree().Find(box, *layDown_)) {
    const auto border = VyrFaceBorder::Get(faces_.GetAll()[face + 1]);
    for (const int use : border->FindUsesNear(box, *layDown_)) {
      VyrEdge* const edge = border->GetUses()[use].edge;
      VyrMathBox around;
      // An edge between two faces comes up with both; it is taken once, with the face that is met
      // first.
      if (!edge || !known.Insert(edge) || !edge->GetBoundingBox(around)) continue;
      if (around.SquareDistanceTo(box) > *layDown_ * *layDown_) continue;
      const VyrCrvLimits limits = edge->GetLimits();
      for (const VyrCurveConfusion& common : VyrFindConfusions(
               VyrMakeView(source, &part), VyrMakeView(edge->GetCurve(), &limits), *layDown_, resolution_)) {
        // A single pair is a touch and gives no stretch to follow. One edge may still yield
        // several stretches.
        if (common.stretch.pairs.size() < 2) continue;
        Beside& beside = found.emplace_back(Beside{edge, faces_.GetAll()[face + 1], {}, common.stretch.distance});
        for (const VyrGeoPlace& pair : common.stretch.pairs) beside.ties.Add(pair.a[0], pair.b[0]);
      }
    }
  }
  std::stable_sort(found.begin(), found.end(),
                   [](const Beside& a, const Beside& b) { return a.ties.GetFirst().first < b.ties.GetFirst().first; });
  return found;
}

// Looks for an edge of the piece's face that joins its two corners and stays beside it. With a
// resolution of 0.001 and a gap of 0.02 the piece may lie up to 0.021 away.
bool VyrWireImagesAlongEdges::LayBetweenCorners(Piece& piece) const {
  const VyrVertex *const from = nodes_[piece.nodes[0]].sides[1].vertex, *const to =
                                                                            nodes_[piece.nodes[1]].sides[1].vertex;
  if (!from || !to || from == to) return false;
  return std::ranges::any_of(VyrEdgesAt(*from), [&](VyrEdge* edge) {
    if (!to->IsBounding(edge) || !edge->IsBounding(piece.face)) return false;
    // The curve of a joined edge may be that of the next sheet.
    const double room = resolution_ + edge->GetCurve()->GetGap();
    const auto isBeside = [&](double ratio) { return VyrGetDistanceFrom(*edge, piece.GetPoint(ratio)) < room; };
    return std::ranges::all_of(std::array{0.0, 0.25, 0.5, 0.75, 1.0}, isBeside) && ways_.LayAlong(piece, *edge);
  });
}

/*
 * Finds where the edges of two operands meet, and records the meetings as nodes and the stretches
 * they share as pieces between two nodes. CrossWires pairs edges whose boxes come near each other
 * and hands them to CrossWireEdges, which intersects their curves. CrossWireGaps does the like for
 * the short lines that bridge the space between an edge's end and its vertex, against faces, edges
 * and the bridges of the other operand. Both use LieOnTwoCorners as a filter and write into
 * nodes_.
 */
#include "VyrWireCrossings.h"

#include <algorithm>
#include <array>
#include <memory>
#include <utility>

#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeCurveComputation.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionCrvCrv.h"
#include "VyrIntersectionCrvSur.h"
#include "VyrLine.h"
#include "VyrLyingLinks.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

void VyrWireCrossings::CrossWires() {
  // The box trees number from 0 and the edge lists from 1, hence the + 1. Where both operands hold
  // the same edges at places i and j, the pairs (2, 5) and (5, 2) name the same two edges, so the
  // one with j < i is skipped.
  const auto isShared = [&](int i) { return operands_[0].edges[i + 1] == operands_[1].edges[i + 1]; };
  for (const auto& [i, j] : operands_[0].edgeTree.FindPairs(operands_[1].edgeTree, resolution_)) {
    if (j < i && isShared(i) && isShared(j)) continue;  // met already, the other way round
    VyrEdge *const first = operands_[0].edges[i + 1], *const second = operands_[1].edges[j + 1];
    if (first != second && first->GetCurve() && second->GetCurve()) CrossWireEdges(first, second);
  }
}

// A face of the common shell on whose surface both edges have a p-curve.
VyrFace* VyrWireCrossings::FindCommonFace(VyrEdge* first, VyrEdge* second, VyrPCurve*& onFirst,
                                          VyrPCurve*& onSecond) const {
  for (VyrFace* const face : options_.commonFaces) {
    // When no face fits, the two references keep what the last face gave, and onFirst may even be
    // set. Callers must go by the returned face before they read them.
    onFirst = first->GetCurve()->GetPCurve(face->GetSurface());
    onSecond = onFirst ? second->GetCurve()->GetPCurve(face->GetSurface()) : nullptr;
    if (onSecond) return face;
  }
  return nullptr;
}

// Edges that leave a common vertex the same way are met once more where they part.
bool VyrWireCrossings::IsContactOfSharedVertex(VyrEdge* const (&edges)[2], const VyrMathPoint& point) const {
  return std::ranges::any_of(std::array{edges[0]->GetStartVertex(), edges[0]->GetEndVertex()}, [&](VyrVertex* vertex) {
    return vertex && vertex->IsBounding(edges[1]) &&
           VyrRunTogether(*edges[0], *edges[1], vertex->GetMathPoint(), point, resolution_);
  });
}

bool VyrWireCrossings::IsInGapOfSharedVertex(VyrEdge* const (&edges)[2], const VyrMathPoint& point) const {
  return std::ranges::any_of(std::array{edges[0]->GetStartVertex(), edges[0]->GetEndVertex()}, [&](VyrVertex* vertex) {
    if (!vertex || !vertex->IsBounding(edges[1])) return false;
    const VyrMathPoint corner = vertex->GetMathPoint();
    // The widest distance counts: from the vertex to either edge's own end, or the gap of either
    // edge. With ends 0.02 and 0.05 off and edge gaps of 0.03, the gap is 0.05.
    double gap = 0;
    for (const VyrEdge* const edge : edges) {
      if (const VyrPointOnEdgeCurve* const end = vertex->GetPointOnEdge(edge))
        gap = std::max(gap, end->GetMathPoint().DistanceTo(corner));
      // On each sheet of a joint the edge begins somewhere else.
      gap = std::max(gap, VyrGetGapOf(edge));
    }
    return corner.DistanceTo(point) < nodes_.GetRoomInGap(gap);
  });
}

bool VyrWireCrossings::LieOnTwoCorners(const VyrMathPoint& point, const VyrContactSide& first,
                                       const VyrContactSide& second) const {
  // A side on an edge counts as being at a vertex when the point falls into the room around it,
  // measured from the vertex and not from the edge's own end. A side on a face alone yields null
  // and so no corners.
  const auto findEnd = [&](const VyrContactSide& side) -> VyrVertex* {
    if (side.vertex || !side.edge) return side.vertex;
    for (VyrVertex* const end : {side.edge->GetStartVertex(), side.edge->GetEndVertex()}) {
      const VyrPointOnEdgeCurve* const own = end ? end->GetPointOnEdge(side.edge) : nullptr;
      const double gap = own ? own->GetMathPoint().DistanceTo(end->GetMathPoint()) : 0;
      if (own && end->GetMathPoint().DistanceTo(point) < nodes_.GetRoomInGap(gap)) return end;
    }
    return nullptr;
  };
  const auto getCorners = [&](const VyrContactSide& side) {
    VyrVertex* const end = findEnd(side);
    VyrListPtrVyrCell corners;
    for (int i = 1; end && end->HasLyingLinks(); ++i) {
      const VyrLyingLink* const link = end->GetLyingLinks().GetLink(i);
      if (!link) break;
      if (link->support->GetDimension() == 0) corners.Append(link->support);
    }
    return corners;
  };
  const VyrListPtrVyrCell others = getCorners(second);
  // True needs two different support vertices of one body and none in common. Corners {A} and {B}
  // in the same body give true, {A, B} and {B} give false, and so does a side without corners.
  bool areTwo = false;
  for (VyrCell* const corner : getCorners(first)) {
    if (others.Locate(corner)) return false;
    areTwo |= std::ranges::any_of(others, [&](const VyrCell* other) { return other->GetBody() == corner->GetBody(); });
  }
  return areTwo;
}

void VyrWireCrossings::CrossWireEdges(VyrEdge* first, VyrEdge* second) {
  VyrEdge* const edges[2] = {first, second};
  VyrEdgeCurve* const curves[2] = {first->GetCurve(), second->GetCurve()};
  VyrPCurve* pcurves[2] = {nullptr, nullptr};
  // With a common face the p-curves on its surface are intersected in place of the edge curves.
  // The limits are converted to whichever curve is used, because its parameters need not agree
  // with those of the edge curve.
  VyrFace* const face = FindCommonFace(first, second, pcurves[0], pcurves[1]);
  VyrCurve* used[2];
  VyrCrvLimits limits[2];
  for (const int k : {0, 1}) {
    used[k] = face ? static_cast<VyrCurve*>(pcurves[k]) : curves[k];
    limits[k] = curves[k]->ConvertLimits(edges[k]->GetLimits(), used[k]);
  }
  // Returns -1 when the place is to make no node. With ignoresShared a contact at a shared vertex
  // is left out, except as the end of a kept stretch, which would otherwise lose its node and with
  // it the piece.
  const auto addNode = [&](const VyrCrvParam(&at)[2], bool endsStretch) {
    const VyrMathPoint point = used[0]->EvalPoint(at[0]);
    VyrContactSide sides[2];
    for (const int k : {0, 1})
      sides[k] = operands_.MakeSide(edges[k], point, curves[k]->ConvertParam(at[k], curves[k]));
    const bool isShared = sides[0].vertex ? sides[0].vertex == sides[1].vertex : IsContactOfSharedVertex(edges, point);
    if (LieOnTwoCorners(point, sides[0], sides[1])) return -1;
    if (options_.ignoresShared && !endsStretch && (isShared || IsInGapOfSharedVertex(edges, point))) return -1;
    const int node = nodes_.Add(point, sides[0], sides[1]);
    if (face && options_.linksToFaces) nodes_[node].common = face;
    return node;
  };

  const std::unique_ptr<VyrIntersectionCrvCrv> crossing(
      VyrCreateIntersection(factory_, configuration_, used[0], used[1]));
  for (const int k : {0, 1}) crossing->SetLimits(limits[k], k + 1);
  crossing->Run();
  crossing->BeginningPoint();
  while (crossing->NextPoint()) addNode({crossing->GetCurveParam(1), crossing->GetCurveParam(2)}, false);
  crossing->BeginningCurve();
  while (crossing->NextCurve()) {
    VyrCrvParam from[2], to[2];
    for (const int k : {0, 1}) crossing->GetCurveParams(k + 1, from[k], to[k]);
    // The tie builds one edge curve for the stretch from both curves. If it yields none there is
    // no piece, though the ends may still become nodes.
    const std::unique_ptr<VyrEdgeCurveComputation> tie(
        VyrCreateEdgeCurveComputation(factory_, configuration_, curves[0], curves[1]));
    tie->SetLimits(curves[0]->ConvertParam(from[0], curves[0]), curves[0]->ConvertParam(to[0], curves[0]),
                   curves[1]->ConvertParam(from[1], curves[1]), curves[1]->ConvertParam(to[1], curves[1]));
    tie->SetTolerance(2 * resolution_);
    tie->Run();
    VyrEdgeCurve* const common = tie->GetEdgeCurve();
    const bool isKept = common && options_.keepsStretches;
    const int start = addNode(from, isKept), end = addNode(to, isKept);
    if (!common || start < 0 || end < 0) continue;
    Piece piece{common,
                common->ConvertParam(from[0], common).GetParam(),
                common->ConvertParam(to[0], common).GetParam(),
                {start, end},
                {first, second},
                {}};
    // The parameters follow the first curve, and the common curve may run against it. 7 and 3 with
    // nodes {4, 5} become 3 and 7 with {5, 4}, so that nodes[0] still stands at from.
    if (piece.from > piece.to) {
      std::swap(piece.from, piece.to);
      std::swap(piece.nodes[0], piece.nodes[1]);
    }
    pieces_.Add(piece);
  }
}

// ---- The edges of a joined wire may end beside their vertex. What passes between both crosses the wire at the vertex.

std::vector<VyrWireCrossings::WireGap> VyrWireCrossings::FindWireGaps(int number) const {
  std::vector<WireGap> gaps;
  const VyrContactOperands::Operand& operand = operands_[number];
  if (operand.senses.empty()) return gaps;
  for (VyrEdge* const edge : operand.edges) {
    if (!edge->GetCurve() || !operand.senses.contains(edge)) continue;
    for (const short side : {1, -1}) {
      VyrVertex* const vertex = side == 1 ? edge->GetStartVertex() : edge->GetEndVertex();
      VyrCrvParam at;
      if (!vertex || !vertex->GetParamOnEdge(edge, at, side)) continue;
      const VyrMathPoint end = edge->GetCurve()->EvalPoint(at), corner = vertex->GetMathPoint();
      // An end within the resolution of its vertex needs no bridge, and the line made below always
      // has some length.
      if (end.DistanceTo(corner) <= resolution_) continue;
      gaps.push_back({vertex, factory_->CreateLine(end, corner), {end, corner}, end.DistanceTo(corner)});
    }
  }
  return gaps;
}

void VyrWireCrossings::CrossWireGaps() {
  const std::vector<WireGap> gaps[2] = {FindWireGaps(0), FindWireGaps(1)};
  for (const int k : {0, 1}) {
    const VyrContactOperands::Operand& other = operands_[1 - k];
    for (const WireGap& gap : gaps[k]) {
      for (const int i : other.faceTree.Find(gap.box, resolution_)) CrossWireGap(k, gap, other.faces[i + 1]);
      for (const int i : other.edgeTree.Find(gap.box, resolution_)) {
        VyrEdge* const edge = other.edges[i + 1];
        if (edge->GetCurve() && other.senses.contains(edge))
          CrossWireGap(k, gap, edge->GetCurve(), edge->GetLimits(), edge, nullptr);
      }
    }
  }
  // The boxes stand in the same order as the gaps, so that i and j serve for both. One pass is
  // enough here, since a gap meeting a gap is the same meeting seen from either operand.
  std::vector<VyrMathBox> boxes[2];
  for (const int k : {0, 1}) {
    for (const WireGap& gap : gaps[k]) boxes[k].push_back(gap.box);
  }
  for (const auto& [i, j] : VyrBoxTree(boxes[0]).FindPairs(VyrBoxTree(boxes[1]), resolution_)) {
    const WireGap& there = gaps[1][j];
    CrossWireGap(0, gaps[0][i], there.line, there.line->GetLimits(), nullptr, there.vertex);
  }
}

void VyrWireCrossings::CrossWireGap(int number, const WireGap& gap, VyrFace* face) {
  const std::unique_ptr<VyrIntersectionCrvSur> crossing(
      VyrCreateIntersection(factory_, configuration_, gap.line, face->GetSurface()));
  crossing->SetCurve(gap.line, gap.line->GetLimits());
  crossing->BeginningPoint();
  while (crossing->NextPoint()) {
    const VyrSurParam at = crossing->GetSurParam();
    // A hit on the surface may still miss the face, so its place is looked up, and position 1
    // makes no node.
    const VyrFacePlace place = VyrLocateBesideGaps(face, at);
    if (place.position != 1)
      AddNodeInWireGap(number, gap, crossing->GetMathPoint(1), operands_.MakeSide(face, place, at));
  }
}

void VyrWireCrossings::CrossWireGap(int number, const WireGap& gap, VyrCurve* curve, const VyrCrvLimits& limits,
                                    VyrEdge* edge, VyrVertex* vertex) {
  if (options_.ignoresShared && (edge ? gap.vertex->IsBounding(edge) : gap.vertex == vertex)) return;
  const std::unique_ptr<VyrIntersectionCrvCrv> crossing(
      VyrCreateIntersection(factory_, configuration_, gap.line, curve));
  crossing->SetLimits(gap.line->GetLimits(), 1);
  crossing->SetLimits(limits, 2);
  crossing->Run();
  crossing->BeginningPoint();
  while (crossing->NextPoint()) {
    const VyrMathPoint point = crossing->GetMathPoint(1);
    VyrContactSide there;
    if (edge) {
      there = operands_.MakeSide(edge, point, crossing->GetCurveParam(2));
    } else {
      there.vertex = vertex;
    }
    AddNodeInWireGap(number, gap, point, there);
  }
}

// Edges that reach past their vertex are crossed, too, all in one place.
void VyrWireCrossings::AddNodeInWireGap(int number, const WireGap& gap, const VyrMathPoint& point,
                                        const VyrContactSide& there) {
  VyrContactSide sides[2];
  sides[number].vertex = gap.vertex;
  sides[1 - number] = there;
  if (LieOnTwoCorners(point, sides[0], sides[1])) return;
  // Collected before the new node is added, from the vertex and from the edges around it, since an
  // edge crossed close to its vertex may already have given a node for the same place.
  std::vector<int> known = nodes_.FindOn(number, gap.vertex);
  for (const VyrEdge* const edge : operands_.GetEdgesAround(number, *gap.vertex))
    std::ranges::copy(nodes_.FindOn(number, edge), std::back_inserter(known));
  const int node = nodes_.AddApart(point, sides[0], sides[1]);
  const double reach = nodes_.GetRoomInGap(gap.width);
  for (const int i : known) {
    // The main node is asked for anew each time, because uniting may have changed it since the
    // list was made. A known node that already leads to the new one is skipped.
    const int main = nodes_.GetMain(i);
    if (main != node && nodes_[main].point.DistanceTo(point) < reach) nodes_.Unite(node, main);
  }
}

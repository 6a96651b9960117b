/*
 * Finds where the other operand passes through the space between the end of a wire's edge and the
 * vertex it belongs to. Each such space is bridged by a line, which is crossed with the faces, the
 * wire edges and the bridging lines of the other operand. Each hit becomes a node at the vertex,
 * whatever point of the line was hit, and is united with nodes already known close by.
 */
#include <memory>

#include "VyrBody.h"
#include "VyrContactFinder.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionCrvCrv.h"
#include "VyrIntersectionCrvSur.h"
#include "VyrLine.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

// The edges of a joined wire may end beside their vertex. What passes between both crosses the wire at the vertex.

std::vector<VyrContactFinder::WireGap> VyrContactFinder::FindWireGaps(int number) const {
  std::vector<WireGap> gaps;
  const Operand& operand = operands_[number];
  // An edge takes part only if it is listed in senses, so an empty list leaves nothing to look at.
  if (operand.senses.empty()) return gaps;
  for (VyrEdge* const edge : operand.edges) {
    if (!edge->GetCurve() || !operand.senses.contains(edge)) continue;
    for (const short side : {1, -1}) {
      VyrVertex* const vertex = side == 1 ? edge->GetStartVertex() : edge->GetEndVertex();
      VyrCrvParam at;
      if (!vertex || !vertex->GetParamOnEdge(edge, at, side)) continue;
      const VyrMathPoint end = edge->GetCurve()->EvalPoint(at), corner = vertex->GetMathPoint();
      if (end.DistanceTo(corner) <= resolution_) continue;
      gaps.push_back({vertex, into_->GetFactory()->CreateLine(end, corner), {end, corner}, end.DistanceTo(corner)});
    }
  }
  return gaps;
}

void VyrContactFinder::CrossWireGaps() {
  const std::vector<WireGap> gaps[2] = {FindWireGaps(0), FindWireGaps(1)};
  for (const int k : {0, 1}) {
    const Operand& other = operands_[1 - k];
    for (const WireGap& gap : gaps[k]) {
      // Hits in the trees count from 0 and the operand's lists from 1, so hit 0 is faces[1].
      for (const int i : other.faceTree.Find(gap.box, resolution_)) CrossWireGap(k, gap, other.faces[i + 1]);
      for (const int i : other.edgeTree.Find(gap.box, resolution_)) {
        VyrEdge* const edge = other.edges[i + 1];
        if (edge->GetCurve() && other.senses.contains(edge))
          CrossWireGap(k, gap, edge->GetCurve(), edge->GetLimits(), edge, nullptr);
      }
    }
  }
  std::vector<VyrMathBox> boxes[2];
  for (const int k : {0, 1}) {
    for (const WireGap& gap : gaps[k]) boxes[k].push_back(gap.box);
  }
  // Bridges of both operands are paired once, outside the loop over k, which would have found each
  // crossing twice.
  for (const auto& [i, j] : VyrBoxTree(boxes[0]).FindPairs(VyrBoxTree(boxes[1]), resolution_)) {
    const WireGap& there = gaps[1][j];
    CrossWireGap(0, gaps[0][i], there.line, there.line->GetLimits(), nullptr, there.vertex);
  }
}

void VyrContactFinder::CrossWireGap(int number, const WireGap& gap, VyrFace* face) {
  // The line is crossed with the whole surface, so each hit still has to be located in the face.
  const std::unique_ptr<VyrIntersectionCrvSur> crossing(
      VyrCreateIntersection(into_->GetFactory(), configuration_, gap.line, face->GetSurface()));
  crossing->SetCurve(gap.line, gap.line->GetLimits());
  crossing->BeginningPoint();
  while (crossing->NextPoint()) {
    const VyrSurParam at = crossing->GetSurParam();
    const VyrFacePlace place = VyrLocateBesideGaps(face, at);
    if (place.position != 1) AddNodeInWireGap(number, gap, crossing->GetMathPoint(1), MakeSide(face, place, at));
  }
}

void VyrContactFinder::CrossWireGap(int number, const WireGap& gap, VyrCurve* curve, const VyrCrvLimits& limits,
                                    VyrEdge* edge, VyrVertex* vertex) {
  // Either an edge or a vertex is given. If shared cells are ignored, a bridge doesn't cross an
  // edge that its own vertex bounds, nor another bridge to the same vertex.
  if (ignoresShared_ && (edge ? gap.vertex->IsBounding(edge) : gap.vertex == vertex)) return;
  const std::unique_ptr<VyrIntersectionCrvCrv> crossing(
      VyrCreateIntersection(into_->GetFactory(), configuration_, gap.line, curve));
  crossing->SetLimits(gap.line->GetLimits(), 1);
  crossing->SetLimits(limits, 2);
  crossing->Run();
  crossing->BeginningPoint();
  while (crossing->NextPoint()) {
    const VyrMathPoint point = crossing->GetMathPoint(1);
    VyrContactSide there;
    if (edge) {
      there = MakeSide(edge, point, crossing->GetCurveParam(2));
    } else {
      there.vertex = vertex;
    }
    AddNodeInWireGap(number, gap, point, there);
  }
}

// Edges that reach past their vertex are crossed, too, all in one place.
void VyrContactFinder::AddNodeInWireGap(int number, const WireGap& gap, const VyrMathPoint& point,
                                        const VyrContactSide& there) {
  VyrContactSide sides[2];
  sides[number].vertex = gap.vertex;
  sides[1 - number] = there;
  // Gathered before the new node is registered, so the list holds earlier nodes only. Some may
  // have been united since, hence GetMain below.
  std::vector<int> known = nodes_.FindOn(number, gap.vertex);
  for (const VyrEdge* const edge : GetEdgesAround(number, *gap.vertex))
    std::ranges::copy(nodes_.FindOn(number, edge), std::back_inserter(known));
  const int node = nodes_.AddApart(point, sides[0], sides[1]);
  const double reach = nodes_.GetRoomInGap(gap.width);
  for (const int i : known) {
    const int main = nodes_.GetMain(i);
    // Once a known node is united, its main node is the new one, so a second entry leading to it
    // is skipped.
    if (main != node && nodes_[main].point.DistanceTo(point) < reach) nodes_.Unite(node, main);
  }
}

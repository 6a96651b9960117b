/*
 * Cuts wires where they meet on the shells, and where two edges run together leaves one of them
 * lying there. VyrLetWiresMeet first cuts the wires by themselves, then cuts pairs with near boxes
 * by each other, shell by shell. After the cuts come the doubled edges: they stay in their wires
 * but lose their links to the shells. These links are the state that the passes share, so an edge
 * lifted in one pass is skipped as a keeper in later ones.
 */
#include "VyrMeetingWires.h"

#include "VyrAllDomainsOf.h"
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrLyingLinks.h"
#include "VyrMathBox.h"
#include "VyrShell.h"
#include "VyrTolerance.h"
#include "VyrTopBooleanOperator.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// Common vertices are not enough: two halves of a circle share both. So the middle of one edge
// must also lie on the curve of the other and within its limits, which fails for the halves. Edges
// that overlap in part do not match before cuts have given them the same vertices.
bool DoRunTogether(const VyrEdge* a, const VyrEdge* b) {
  if (a == b) return false;
  VyrVertex *ends[2], *others[2];
  a->GetVertices(ends[0], ends[1]);
  b->GetVertices(others[0], others[1]);
  const bool areSame = ends[0] == others[0] && ends[1] == others[1];
  if (!areSame && (ends[0] != others[1] || ends[1] != others[0])) return false;
  VyrCrvParam middle, there;
  middle.SetParam(0.5, a->GetLimits());
  return b->GetCurve()->GetParam(a->GetCurve()->EvalPoint(middle), there) && b->GetLimits().IsContaining(there);
}

void CutByEachOther(VyrWire* first, VyrWire* second, VyrBody* wires, VyrShell* shell, VyrTopData* data) {
  VyrTopBooleanOperator cutter(wires->GetFactory(), data, wires);
  VyrBody* const common = cutter.IntersectWiresOnShell(shell, first, second, wires, wires, 1);
  if (!common) return;
  // Both wires are split before the information of either is cleaned, and the body of the
  // intersection goes last.
  for (VyrWire* const wire : {first, second}) cutter.DisconnectWire(wire);
  for (VyrWire* const wire : {first, second}) cutter.CleanDisconnectInfo(wire);
  cutter.RemoveBody(common);
}

VyrListPtrVyrCell GetCarriers(VyrCell* cell, VyrBody* shells) {
  VyrListPtrVyrCell carriers;
  cell->GetLyingOnCells(shells, carriers);
  return carriers;
}

// Of the edge alone: vertices may be shared with edges that stay.
void Lift(VyrCell* edge, const VyrBody* shells) {
  VyrLyingLinks& links = edge->GetLyingLinks();
  // Counted down, so that a removal does not shift links still to be visited.
  for (int i = links.GetNbLinks(); i > 0; --i) {
    const VyrLyingLink* const link = links.GetLink(i);
    if (link->support->IsIn(shells)) links.Remove(link->support, link->seenFrom);
  }
}

// Reads the links as they are: a question to the edge would find it on the shells again.
bool IsLifted(VyrCell* edge, const VyrBody* shells) {
  const VyrLyingLinks& links = edge->GetLyingLinks();
  for (int i = 1; const VyrLyingLink* const link = links.GetLink(i); ++i) {
    if (link->support->IsIn(shells)) return false;
  }
  return true;
}

void LeaveOneOfEachPair(const VyrWire* first, const VyrWire* second, VyrBody* shells) {
  for (int i = 1; i <= first->GetNbCells(); ++i) {
    auto* const edge = static_cast<VyrEdge*>(first->GetCell(i));
    // Without this a wire compared with itself would lose both edges of a pair: the first lifts
    // the second, and the second would then lift the first.
    if (IsLifted(edge, shells)) continue;
    VyrListPtrVyrCell neighbours;
    edge->GetStartVertex()->GetBoundedCells(nullptr, neighbours);
    for (VyrCell* const cell : neighbours) {
      if (cell->IsIn(second) && DoRunTogether(edge, static_cast<VyrEdge*>(cell))) Lift(cell, shells);
    }
  }
}

// An edge that runs along an edge of the shell belongs to the faces beside it, so it can share a
// face with an edge that lies inside one of them. Gives null when there is no common face.
VyrFace* FindCommonFace(VyrCell* a, VyrCell* b, VyrBody* shells) {
  const auto getFaces = [&](VyrCell* edge) {
    VyrListPtrVyrCell faces;
    for (VyrCell* const carrier : GetCarriers(edge, shells)) {
      if (carrier->GetDimension() == 2) {
        faces.Append(carrier);
      } else {
        carrier->GetBoundedCells(shells, faces);
      }
    }
    return faces;
  };
  const VyrListPtrVyrCell others = getFaces(b);
  for (VyrCell* const face : getFaces(a)) {
    if (others.Locate(face)) return static_cast<VyrFace*>(face);
  }
  return nullptr;
}

// Edges that follow each other only share their vertex.
void CutByItself(VyrWire* wire, VyrBody* wires, VyrBody* shells, VyrTopData* data) {
  const double resolution = wires->GetTolerance().GetResolution();
  VyrTopologicalOperator cutter(wires->GetFactory(), data, wires);
  VyrListPtrVyrEdge edges;
  std::vector<VyrMathBox> boxes(wire->GetNbCells());
  for (int i = 1; i <= wire->GetNbCells(); ++i) {
    edges.Append(static_cast<VyrEdge*>(wire->GetCell(i)));
    edges[i]->GetBoundingBox(boxes[i - 1]);
  }
  bool meets = false;
  const VyrBoxTree tree(boxes);
  for (const auto& [here, there] : tree.FindPairs(tree, resolution)) {
    // The tree is paired with itself. This drops a box met with itself and keeps one order of two
    // boxes, so an edge is cut by an earlier one once. Boxes count from 0 and edges from 1, hence
    // the + 1 below.
    if (there >= here) continue;
    VyrEdge *const edge = edges[here + 1], *const earlier = edges[there + 1];
    if (earlier->GetStartVertex()->IsBounding(edge) || earlier->GetEndVertex()->IsBounding(edge)) continue;
    VyrFace* const face = FindCommonFace(edge, earlier, shells);
    int count = 0;
    if (face) cutter.IntersectCuttingEdges(face, earlier, edge, count, nullptr, 0, 1);
    meets = meets || count > 0;
  }
  if (meets) {
    cutter.DisconnectWire(wire);
    cutter.CleanDisconnectInfo(wire);
  }
  // Needed even if nothing met: edges with common vertices were passed over above, and those are
  // the ones that can run together.
  LeaveOneOfEachPair(wire, wire, shells);
}

}  // namespace

void VyrLetWiresMeet(VyrBody* wires, VyrBody* shells, VyrTopData* data) {
  const VyrListPtrVyrWire all = VyrAllDomainsOf<VyrWire>(wires);
  const VyrListPtrVyrShell supports = VyrAllDomainsOf<VyrShell>(shells);
  // The answer is not used. As noted at IsLifted, such a question finds cells on the shells, so it
  // must come before any edge is lifted.
  wires->IsLyingOn(shells);
  std::vector<VyrMathBox> boxes(all.Size());
  for (int i = 1; i <= all.Size(); ++i) all[i]->GetBoundingBox(boxes[i - 1]);
  for (VyrWire* const wire : all) CutByItself(wire, wires, shells, data);
  const VyrBoxTree tree(boxes);
  for (const auto& [here, there] : tree.FindPairs(tree, wires->GetTolerance().GetResolution())) {
    if (there >= here) continue;
    // The wire earlier in the list is the first, whose edges stay on the shells; doubled edges of
    // the later one are lifted.
    VyrWire *const first = all[there + 1], *const second = all[here + 1];
    for (VyrShell* const shell : supports) CutByEachOther(first, second, wires, shell, data);
    LeaveOneOfEachPair(first, second, shells);
  }
}

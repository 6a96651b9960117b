/*
 * Works out how the edges consumed by the old run, the edges it left and the edges of the changed
 * input hang together. ComputeConnexions sorts edges by curve, then bridges, splits or simply
 * keeps each consumed edge, and Connect links what is left over shared vertices. The two sets
 * resultEdges_ and otherEdges_ carry the state between these steps, so Connect has to come last.
 * New edges and vertices are made through a body of the manager's own and are recorded, so that
 * those nobody uses can be removed at the end.
 */
#include "VyrEdgeManagerForFastRun.h"

#include "EdgeSpan.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdgeCurve.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"
#include "VyrPAD.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrVertex.h"

namespace {

// What the old result has in place of an input edge: one piece, or several of which none stands for the whole.
struct Rests {
  // Goes through the result edges on the same curve. An edge that merely shares an end can become
  // `first` but is not counted as a piece. If the whole holds two of the edges, nbPieces is 2 and
  // the caller cannot tell which one to use.
  Rests(const VyrEdge* input, const VyrKroHashTable* resultEdges) {
    const EdgeSpan whole(input);
    for (int i = 1; resultEdges && i <= resultEdges->Size(); ++i) {
      auto* const edge = static_cast<VyrEdge*>(resultEdges->Get(i));
      const EdgeSpan rest(edge);
      const bool isPiece = whole.IsHolding(rest);
      if (!first && (isPiece || whole.IsSharingEndWith(rest))) first = edge;
      nbPieces += isPiece;
    }
  }

  VyrEdge* first = nullptr;
  int nbPieces = 0;
};

// The point of a vertex can consist of several points, one for each curve it lies on. Returns the
// one on this curve, or null when there is none or no vertex.
VyrPointOnEdgeCurve* FindPointOn(const VyrEdgeCurve* curve, const VyrVertex* vertex) {
  const VyrPoint* const points = vertex ? vertex->GetPoint() : nullptr;
  for (int i = 1; points && i <= points->GetNbPoints(); ++i) {
    auto* const point = VyrAs<VyrPointOnEdgeCurve>(points->GetPoint(i));
    if (point && point->GetEdgeCurve() == curve) return point;
  }
  return nullptr;
}

}  // namespace

VyrEdgeManagerForFastRun::VyrEdgeManagerForFastRun(VyrGeoFactory* factory) : maker_(factory, factory->CreateBody()) {}

// Edges before the vertices that they rest on.
VyrEdgeManagerForFastRun::~VyrEdgeManagerForFastRun() {
  for (; !made_.empty(); made_.pop_back()) {
    VyrGeometry* const cell = made_.back().get();
    // A cell that has been taken up in a result is in use and stays. Going from the back removes
    // edges first, because a vertex is recorded before the edges that are cut at it.
    if (cell->GetFactory() && !cell->IsUsed()) cell->GetFactory()->Remove(cell);
  }
}

// A piece of an input edge gives null, so that the answer is never a result piece.
VyrEdge* VyrEdgeManagerForFastRun::GetInputPieceOfResultPiece(const VyrEdge* piece) const {
  return inputPieces_.Contains(piece) ? nullptr : GetCounterpartPiece(piece);
}

// ---- New edges

VyrEdge* VyrEdgeManagerForFastRun::CreateEdgeOnCurve(VyrEdgeCurve* curve, short sense, VyrVertex* vertex1,
                                                     VyrVertex* vertex2) {
  VyrPointOnEdgeCurve *point1 = FindPointOn(curve, vertex1), *point2 = FindPointOn(curve, vertex2);
  VyrCrvParam param1, param2;
  // Both vertices need a point on the curve with a parameter, otherwise no edge is made and the
  // callers get null.
  if (!point1 || !point2 || !point1->GetCrvParamOn(curve, param1) || !point2->GetCrvParamOn(curve, param2)) {
    return nullptr;
  }
  // Callers may pass the vertices in either order. With sense 1 the parameter has to rise from
  // start to end, with the opposite sense it has to fall: vertices at 2 and 5 with sense -1 are
  // swapped, so that the edge starts at 5. The points go with their vertices.
  if (sense == 1 ? param2 < param1 : param1 < param2) std::swap(vertex1, vertex2), std::swap(point1, point2);
  VyrEdge* const edge = maker_.Get()->CreateEdge(curve, sense);
  made_.emplace_back(edge);
  edge->SetVertex(vertex1, 1, point1);
  edge->SetVertex(vertex2, -1, point2);
  return edge;
}

// Makes one edge from two that share a vertex, on the curve and in the sense of the first. Both
// inputs stay as they are.
VyrEdge* VyrEdgeManagerForFastRun::JoinEdges(const VyrEdge* edge1, const VyrEdge* edge2) {
  if (VyrIsMissing({edge1, edge2})) return nullptr;
  short sense = 1;
  VyrEdgeCurve* const curve = edge1->GetCurve(&sense);
  VyrVertex* const ends1[] = {edge1->GetStartVertex(), edge1->GetEndVertex()};
  VyrVertex* const ends2[] = {edge2->GetStartVertex(), edge2->GetEndVertex()};
  // Head to tail before any other way.
  for (const auto& [i, j] : {std::pair(1, 0), {0, 1}, {0, 0}, {1, 1}}) {
    // The common vertex drops out and the two opposite ends remain: A-B and B-C match with i = 1
    // and j = 0 and give A-C.
    if (ends1[i] == ends2[j]) return CreateEdgeOnCurve(curve, sense, ends1[1 - i], ends2[1 - j]);
  }
  VyrKronull();
  return nullptr;
}

// Cuts the result edge and the input edge at one common vertex, so that a half of one can later be
// joined to the other half of the other.
int VyrEdgeManagerForFastRun::SplitCommonEdges(VyrEdge* inputEdge, VyrEdge* resultEdge, VyrEdge*& resultStart,
                                               VyrEdge*& resultEnd, VyrEdge*& inputStart, VyrEdge*& inputEnd) {
  if (VyrIsMissing({inputEdge, resultEdge})) return 0;
  VyrCrvParam start, end, middle;
  resultEdge->GetEndParams(start, end);
  // The middle of the result edge is used, not of the input edge: if the input runs from 0 to 10
  // and the result from 2 to 6, both are cut at 4. The middle of the input would be 5.
  middle.SetParam(0.5, start, end);
  VyrVertex* const vertex = TopologicalBasic::CreateVertexOnEdge(maker_.Get(), resultEdge, middle);
  made_.emplace_back(vertex);
  // Connect passes over these vertices. Without that the two halves would be linked again and the
  // cut would have no effect.
  splitVertices_.Insert(vertex);
  const auto cut = [&](const VyrEdge* edge, VyrEdge*& before, VyrEdge*& behind) {
    short sense = 1;
    VyrEdgeCurve* const curve = edge->GetCurve(&sense);
    before = CreateEdgeOnCurve(curve, sense, edge->GetStartVertex(), vertex);
    behind = CreateEdgeOnCurve(curve, sense, vertex, edge->GetEndVertex());
  };
  cut(resultEdge, resultStart, resultEnd);
  cut(inputEdge, inputStart, inputEnd);
  return 0;
}

void VyrEdgeManagerForFastRun::Split(VyrEdge* inputEdge, VyrEdge* resultEdge) {
  VyrEdge *ofResult[2] = {}, *ofInput[2] = {};
  SplitCommonEdges(inputEdge, resultEdge, ofResult[0], ofResult[1], ofInput[0], ofInput[1]);
  // The whole gives way to its halves, so that each half can fall into a component of its own.
  resultEdges_.Remove(resultEdge);
  for (int i : {0, 1}) {
    resultEdges_.Insert(ofResult[i]);
    otherEdges_.Insert(ofInput[i]);
    inputPieces_.Insert(ofInput[i]);
    // Start half first, end half second. FindPartitionOfEdge and GetNewEdges read them as items 1
    // and 2.
    piecesOfEdge_[resultEdge].Insert(ofResult[i]);
    piecesOfEdge_[inputEdge].Insert(ofInput[i]);
    originOfPiece_[ofResult[i]] = resultEdge;
    originOfPiece_[ofInput[i]] = inputEdge;
    // Recorded both ways: GetNewEdges goes from a lost result half to the input half that replaces
    // it, and Connect links the two.
    counterparts_[ofResult[i]] = ofInput[i];
    counterparts_[ofInput[i]] = ofResult[i];
  }
}

// The old run has moved the ends that the input edge had, the change all others.
bool VyrEdgeManagerForFastRun::Bridge(const VyrEdge* inputEdge, VyrEdge* resultEdge, const VyrKroHashTable& newEdges) {
  // Combines both changes in new edges on the curve of the result edge. Returns false when the
  // combined edge has no length or cannot be made.
  short sense = 1;
  VyrEdgeCurve* const curve = resultEdge->GetCurve(&sense);
  const EdgeSpan input(inputEdge), result(resultEdge);
  for (void* item : newEdges) {
    auto* const newEdge = static_cast<VyrEdge*>(item);
    const EdgeSpan now(newEdge);
    EdgeSpan bridge = now;
    for (int i : {0, 1}) {
      // An end is taken from the old result when the change has left it alone and the old run has
      // moved it. With input 0 to 10, result 2 to 10 and new edge 0 to 8, the start becomes 2, the
      // end stays 8, and the bridge runs from 2 to 8.
      if (now.vertices[i] != input.vertices[i] || result.vertices[i] == input.vertices[i]) continue;
      bridge.vertices[i] = result.vertices[i];
      bridge.params[i] = result.params[i];
    }
    const bool isMoved[] = {bridge.vertices[0] != now.vertices[0], bridge.vertices[1] != now.vertices[1]};
    // The old run has moved neither end that this new edge kept, so there is nothing to combine.
    if (!isMoved[0] && !isMoved[1]) continue;
    otherEdges_.Insert(newEdge);
    if (isMoved[0] && isMoved[1]) continue;  // the old result holds
    // The two changes have met or passed each other, as with a start moved to 9 and a new end at
    // 8; nothing of the edge would be left.
    if (bridge.params[1] <= bridge.params[0]) return false;
    VyrEdge* const made = CreateEdgeOnCurve(curve, sense, bridge.vertices[0], bridge.vertices[1]);
    if (!made) return false;
    TopologicalBasic::DuplicateSharpnessDataForEdgeAndVertices(resultEdge, made);
    bridgeEdges_[resultEdge].Insert(made);
    // The bridge takes the place of the result edge in the components. Several new edges may each
    // add one.
    resultEdges_.Remove(resultEdge);
    resultEdges_.Insert(made);
  }
  return true;
}

// ---- Connexions

std::unique_ptr<VyrDrawerCollector> VyrEdgeManagerForFastRun::ComputeConnexions(
    const VyrDrawerCollector* criticalVertices, const VyrPAD* inputToResult, const VyrPAD* oldToNewInput) {
  // Returns null whenever the old run and the change cannot be reconciled edge by edge.
  if (VyrIsMissing({criticalVertices, inputToResult, oldToNewInput})) return nullptr;
  const VyrListPtrVyrCell& created = inputToResult->GetElements(VyrPAD::kAppeared, VyrPAD::kEdges);
  const VyrDrawerCollector resultsOn = SortByCurve(created);
  const VyrDrawerCollector newOn = SortByCurve(oldToNewInput->GetElements(VyrPAD::kAppeared, VyrPAD::kEdges));
  for (VyrCell* edge : created) resultEdges_.Insert(edge);
  for (VyrCell* cell : inputToResult->GetElements(VyrPAD::kDisappeared, VyrPAD::kEdges)) {
    auto* const edge = static_cast<VyrEdge*>(cell);
    const Rests rests(edge, resultsOn.Find(edge->GetCurve()));
    VyrEdge* const rest = rests.first;
    if (oldToNewInput->Is(edge, VyrPAD::kDisappeared)) {
      const VyrKroHashTable* const newEdges = newOn.Find(edge->GetCurve());
      // The change has consumed the edge too. That works only with a single remaining piece, new
      // edges on the same curve and a bridge for them.
      if (!rest || rests.nbPieces > 1 || !newEdges || !Bridge(edge, rest, *newEdges)) return nullptr;
    } else if (rest && criticalVertices->Find(edge->GetStartVertex()) && criticalVertices->Find(edge->GetEndVertex())) {
      Split(edge, rest);  // its ends may belong to different components
    } else {
      // The edge has left nothing behind or is critical at one end at most, so it can stay in one
      // component as a whole.
      otherEdges_.Insert(edge);
    }
  }
  // The old run has not seen what begins at its vertices now.
  for (VyrCell* cell : oldToNewInput->GetElements(VyrPAD::kAppeared, VyrPAD::kEdges)) {
    const auto* const edge = static_cast<const VyrEdge*>(cell);
    const bool isAtWork =
        criticalVertices->Find(edge->GetStartVertex()) || criticalVertices->Find(edge->GetEndVertex());
    // Bridge has put the new edges that it handled into otherEdges_. Any other new edge at a
    // critical vertex was unknown to the old run, and its effect there cannot be derived.
    if (isAtWork && !otherEdges_.Contains(edge)) return nullptr;
  }
  return Connect(*criticalVertices, *inputToResult, *oldToNewInput);
}

// Where neither run has done anything, only edges on one curve go on into each other.
std::unique_ptr<VyrDrawerCollector> VyrEdgeManagerForFastRun::Connect(const VyrDrawerCollector& criticalVertices,
                                                                      const VyrPAD& inputToResult,
                                                                      const VyrPAD& oldToNewInput) const {
  // First every vertex gets the edges that end at it, then each edge is linked to the others at
  // its vertices.
  VyrDrawerCollector edgesAt;
  VyrKroHashTable all = resultEdges_;
  all.Insert(otherEdges_);
  for (void* item : all) {
    auto* const edge = static_cast<VyrEdge*>(item);
    for (VyrVertex* vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) edgesAt[vertex].Insert(edge);
  }
  auto connexions = std::make_unique<VyrDrawerCollector>();
  for (void* item : all) {
    auto* const edge = static_cast<VyrEdge*>(item);
    VyrKroHashTable& connected = (*connexions)[edge];
    for (const VyrVertex* vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      if (splitVertices_.Contains(vertex)) continue;
      // At such a vertex either run has done something, so all edges that meet there belong
      // together, whatever their curves.
      const bool isChanged = criticalVertices.Find(vertex) || inputToResult.Is(vertex, VyrPAD::kAppeared) ||
                             oldToNewInput.Is(vertex, VyrPAD::kAppeared);
      // Find cannot fail here, as the loop above has entered the edge at both of its vertices.
      for (void* other : *edgesAt.Find(vertex)) {
        if (isChanged || static_cast<VyrEdge*>(other)->GetCurve() == edge->GetCurve()) connected.Insert(other);
      }
    }
    // A result half and the input half at the same end stand or fall together, although they need
    // not share an outer vertex.
    if (VyrEdge* const counterpart = GetCounterpartPiece(edge)) connected.Insert(counterpart);
  }
  return connexions;
}

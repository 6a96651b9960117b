/*
 * Turns a chain of edges that run end to end between two faces into one edge. CheckSimplifiable
 * finds the two ends, puts the chain in order and marks it; the healed curve is then computed once
 * on endEdge1_ and copied to endEdge2_. Finish lets the result edge of endEdge1_ reach to
 * endVertex2_ and takes the other edges and the inner vertices out, first from the result body and
 * then from the healing model. Both the curve step and Finish throw unless CheckSimplifiable has
 * succeeded. The MF variant at the end serves chains beside merged faces, where surfaces are
 * compared in place of faces.
 */
#include "VyrTopHealEdgeSimplifier.h"

#include <algorithm>
#include <unordered_map>

#include "VyrBody.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrLoop.h"
#include "VyrTopData.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealEdgeSimplifierMF.h"
#include "VyrTopHealEndRecord.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"
#include "VyrVertex.h"

namespace {
// Answers the loops that held the edge.
VyrListPtrVyrLoop RemoveFromLoops(VyrFace* face, VyrEdge* edge) {
  VyrListPtrVyrLoop loops;
  for (VyrLoop* const loop : VyrDomainsOf(face)) {
    // Position 0 means that the loop does not hold the edge. Such loops stay out of the answer, so
    // that the caller completes just those it has opened.
    if (loop->GetPosition(edge) == 0) continue;
    loop->RemoveCell(edge);
    loops.Append(loop);
  }
  return loops;
}
}  // namespace

// errorMode_ is read through context_, so context_ has to be declared before it in the class.
VyrTopHealEdgeSimplifier::VyrTopHealEdgeSimplifier(VyrTopHealContainer* container, VyrTopHealFace* first,
                                                   VyrTopHealFace* second, VyrTopHealEdge* edge)
    : container_(container),
      chainFace1_(first),
      chainFace2_(second),
      context_(container->GetContext()),
      errorMode_(context_->GetModes().errorDiagnosisLevel) {
  AddEdge(edge);
}

// The shared curve is that of the first edge.
VyrTopHealEdgeSimplifier::~VyrTopHealEdgeSimplifier() {
  // endEdge2_ stays null until FindEnds has met both ends, so a ring or a chain that was not
  // checked has nothing to clear.
  if (endEdge2_) endEdge2_->ClearHealedCurve();
}

// ---- The chain

bool VyrTopHealEdgeSimplifier::IsCandidate(VyrTopHealFace* first, VyrTopHealFace* second, VyrTopHealEdge* edge) {
  // The two faces may come in either order, but the edge must already be in the chain.
  if (VyrIsMissing({first, second, edge})) return false;
  const auto isGiven = [&](const VyrTopHealFace* face) { return face == first || face == second; };
  return isGiven(chainFace1_) && isGiven(chainFace2_) && edges_.Locate(edge) != 0;
}

// Duplicates are dropped here, so edges_.Size() counts distinct edges; the size checks in
// CheckSimplifiable and Finish rely on that.
void VyrTopHealEdgeSimplifier::AddEdge(VyrTopHealEdge* edge) {
  if (!VyrIsMissing({edge})) edges_.AppendIfAbsent(edge);
}

// Usable just for a vertex where exactly two edges meet. One that is in the chain already does no
// harm, as AddEdge skips it.
void VyrTopHealEdgeSimplifier::AddEdgesOfVertex(VyrTopHealVertex* vertex) {
  if (VyrIsMissing({vertex})) return;
  VyrListPtrVyrTopHealEdge edges;
  vertex->GetEdges(edges);
  if (edges.Size() != 2) ThrowBadTopology();
  for (VyrTopHealEdge* const edge : edges) AddEdge(edge);
}

void VyrTopHealEdgeSimplifier::SetXSimplifMode(int mode) {
  mode_ = mode;
  reportsGap_ = VyrIsAtLevel(container_->GetSoftwareConfiguration(), VyrKroVersionLevel_XSimplif_R28SP1_ReportGap);
}

// An early return leaves isSimplifiable_ false without an exception: the chain is a ring, lacks a
// vertex or runs on smoothly. Broken topology throws instead. ChooseKeptEnd may swap the ends, so
// it must run before OrderChain, which starts at endVertex1_.
void VyrTopHealEdgeSimplifier::CheckSimplifiable() {
  if (edges_.Size() < 2 || isSimplifiable_) ThrowInvalidInput();
  if (!FindEnds()) return;
  ChooseKeptEnd();
  OrderChain();
  if (!TakesOtherEdges()) {
    // Finish gives the inner vertices up, so a further edge that ends on one of them would lose
    // its end.
    for (VyrTopHealVertex* const vertex : innerVertices_) {
      if (vertex->GetNbEdges() != 2) ThrowBadTopology("other edges end on a border that is to become one edge");
    }
  }
  if (RunsSmoothlyIntoNeighbours()) return;
  ComputeEndGaps();
  for (VyrTopHealEdge* const edge : edges_) {
    // Puts the same side first on all edges of the chain, taking endEdge1_ as the measure. No
    // state is changed before this loop, so a chain refused above keeps its edges and vertices
    // unmarked.
    if (edge != endEdge1_ && IsTurnedAgainstFirst(edge)) edge->SwapFaces();
    container_->Change(edge, VyrTopHealSimplified);
  }
  for (VyrTopHealVertex* const vertex : innerVertices_) container_->Change(vertex, VyrTopHealSimplified);
  isSimplifiable_ = true;
}

// Two edges of the chain meet at an inner vertex. A ring has no ends.
bool VyrTopHealEdgeSimplifier::FindEnds() {
  // Counts how many edges of the chain end at each vertex: 2 makes it an inner vertex, 1 a free
  // end. For A-B, B-C, C-D the counts are A 1, B 2, C 2, D 1, so A-B and C-D become the end edges
  // and B and C the inner vertices.
  std::unordered_map<const VyrTopOpVertex*, int> nbEdges;
  for (const VyrTopHealEdge* const edge : edges_) {
    if (VyrIsMissing({edge->GetStartVertex(), edge->GetEndVertex()})) return false;
    ++nbEdges[edge->GetStartVertex()];
    ++nbEdges[edge->GetEndVertex()];
  }
  for (VyrTopHealEdge* const edge : edges_) {
    VyrTopHealVertex* free = nullptr;
    int nbFree = 0;
    for (VyrTopOpVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      if (nbEdges[end] > 2) ThrowBadTopology();
      if (nbEdges[end] == 2) {
        innerVertices_.AppendIfAbsent(VyrCastToHealObject(end));
      } else {
        free = VyrCastToHealObject(end);
        ++nbFree;
      }
    }
    if (nbFree == 0) continue;
    // An edge with two free ends touches no other edge of the chain, and a third free end means
    // more than one chain. Otherwise the first end met fills endEdge1_ and endVertex1_, the second
    // endEdge2_ and endVertex2_.
    if (nbFree == 2 || endEdge2_) ThrowBadTopology();
    (endEdge1_ ? endEdge2_ : endEdge1_) = edge;
    (endVertex1_ ? endVertex2_ : endVertex1_) = free;
  }
  return endEdge2_ != nullptr;
}

// Walks from endVertex1_ from edge to edge, each time going on from the other vertex of the edge
// just taken. With endVertex1_ = A, the edges B-C, A-B, C-D come out as A-B, B-C, C-D.
void VyrTopHealEdgeSimplifier::OrderChain() {
  VyrListPtrVyrTopHealEdge left = edges_, chain;
  VyrTopOpVertex* vertex = endVertex1_;
  while (left.Size() != 0) {
    const auto next =
        std::find_if(left.begin(), left.end(), [&](const VyrTopHealEdge* edge) { return edge->IsBoundedBy(vertex); });
    // The rest is a ring of its own.
    if (next == left.end()) ThrowBadTopology();
    VyrTopHealEdge* const edge = *next;
    left.Remove(edge);
    chain.Append(edge);
    vertex = edge->GetOtherVertex(vertex);
  }
  edges_ = chain;
}

// Such a chain would end in the middle of a smooth line.
bool VyrTopHealEdgeSimplifier::RunsSmoothlyIntoNeighbours() {
  // Modes 0 and 2 accept smooth ends, and so does a configuration without this version level.
  // Elsewhere one smooth end is enough to refuse the chain.
  if (mode_ == 0 || mode_ == 2 ||
      !VyrIsAtLevel(container_->GetSoftwareConfiguration(), VyrKroVersionLevel_XSimplif_R28SP1))
    return false;
  return endEdge1_->IsLocallySmoothAt(endVertex1_) || endEdge2_->IsLocallySmoothAt(endVertex2_);
}

void VyrTopHealEdgeSimplifier::ComputeEndGaps() {
  // Mode 0 computes the gaps at the two ends for a chain of any length, the other modes just for a
  // chain of two edges.
  if (mode_ == 0 || edges_.Size() == 2) {
    for (VyrTopHealVertex* const vertex : {endVertex1_, endVertex2_}) vertex->ComputeGap(true, mode_ != 0);
  }
  if (!reportsGap_) return;
  double largest = 0.0;
  // The inner vertices will vanish, so their largest gap is recorded at both ends. With inner gaps
  // of 0.002 and 0.005, each end is updated with 0.005.
  for (VyrTopHealVertex* const vertex : innerVertices_) {
    vertex->ComputeGap(true, true);
    largest = std::max(largest, vertex->GetGap());
  }
  endVertex1_->UpdateRecordedMaxGap(largest);
  endVertex2_->UpdateRecordedMaxGap(largest);
}

bool VyrTopHealEdgeSimplifier::IsTurnedAgainstFirst(VyrTopHealEdge* edge) {
  return edge->GetFace1() != endEdge1_->GetFace1();
}

bool VyrTopHealEdgeSimplifier::HasUnsolvedEdge() {
  // Once an unsolved edge has been found the answer stays true, and the edges are not searched
  // again.
  hasUnsolved_ = hasUnsolved_ || std::any_of(edges_.begin(), edges_.end(),
                                             [](const VyrTopHealEdge* edge) { return edge->IsUnsolved(); });
  return hasUnsolved_;
}

// ---- Its curve

bool VyrTopHealEdgeSimplifier::RunComputeHealedCurve() {
  // Mode 0 lets an exception pass with the edges untouched. In the other modes the whole chain is
  // marked unsolved first; then modes 2 and 3 answer false, while the rest throw the exception on.
  if (errorMode_ == 0) return ComputeMergedCurve();
  try {
    return ComputeMergedCurve();
  } catch (const VyrError&) {
    MakeUnsolved();
    if (errorMode_ != 2 && errorMode_ != 3) throw;
  }
  return false;
}

void VyrTopHealEdgeSimplifier::MakeUnsolved() {
  for (VyrTopHealEdge* const edge : edges_) {
    // Skipping edges that are already unsolved keeps their cells from being added a second time.
    if (edge->IsUnsolved()) continue;
    container_->AddUnsolvedCell(edge->GetEdge());
    container_->Change(edge, VyrTopHealUnsolved);
  }
}

bool VyrTopHealEdgeSimplifier::ComputeMergedCurve() {
  // The flag is set before the work starts, so a failed attempt cannot be repeated either.
  if (!isSimplifiable_ || curveIsComputed_) ThrowBadTopology();
  curveIsComputed_ = true;
  // Smooth healing follows the guide points of two edges at most.
  if (mode_ == 2 && edges_.Size() == 2) {
    endEdge1_->AddChain(edges_);
  } else {
    // The first edge takes the guide points of the far end.
    endEdge1_->SetEndSurParams(endEdge1_->GetOtherVertex(endVertex1_), endEdge2_->ClearEndSurParams(endVertex2_));
  }
  // One curve is computed for the whole chain, on the first edge; of the others, just the last
  // edge receives a copy. If it fails, all edges of the chain become unsolved together.
  endEdge1_->RunComputeHealedCurve();
  if (endEdge1_->IsUnsolved() || !endEdge1_->IsHealed()) {
    MakeUnsolved();
    return false;
  }
  // The corners at the far end are those of the last edge.
  const bool runAlike = endEdge1_->IsStartVertex(endVertex1_) != endEdge2_->IsStartVertex(endVertex2_);
  // runAlike is true if both end edges run the same way along the chain. For A to B and C to D,
  // with ends A and D, the first starts at its end and the last does not, so the values differ and
  // the result is true. With D to C it is false.
  endEdge2_->CopyHealedCurveFrom(endEdge1_, runAlike);
  container_->Change(endEdge1_, VyrTopHealScar);
  container_->Change(endEdge2_, VyrTopHealScar);
  return true;
}

// ---- The result

void VyrTopHealEdgeSimplifier::Simplify() {
  if (edges_.Size() < 2) ThrowInvalidInput();
  // endEdge1_ is marked with the rest and then gets the merged type, so the ends must have been
  // found before.
  for (VyrTopHealEdge* const edge : edges_) container_->Change(edge, VyrTopHealSimplified);
  endEdge1_->SetCellType(VyrTopHealMerged);
}

// The result body must be updated before the model. UpdateModel puts endVertex2_ in the place of
// inner and hands the kept result edge to the absorbed edges, while UpdateResultBody still needs
// the former vertex and the former result edges.
void VyrTopHealEdgeSimplifier::Finish() {
  if (!isSimplifiable_) ThrowInvalidInput();
  VyrListPtrVyrTopHealEdge absorbed = edges_;
  absorbed.Remove(endEdge1_);
  VyrTopHealVertex* const inner = VyrCastToHealObject(endEdge1_->GetOtherVertex(endVertex1_));
  // An open chain of n edges has n - 1 inner vertices, as many as it has absorbed edges: three
  // edges give two of each.
  if (!inner || absorbed.Size() != innerVertices_.Size()) ThrowBadTopology();
  UpdateResultBody(absorbed, *inner);
  UpdateModel(absorbed, *inner);
  context_->SetEdgeSimplifDone();
}

void VyrTopHealEdgeSimplifier::UpdateResultBody(const VyrListPtrVyrTopHealEdge& absorbed, VyrTopHealVertex& inner) {
  VyrEdge* const kept = endEdge1_->GetResultEdge();
  VyrVertex* const end = endVertex2_->GetNewVertex();
  if (!kept || !end) ThrowBadTopology();
  VyrGeoFactory* const factory = kept->GetFactory();
  // The side on which the kept edge touches inner, 1 for its start and -1 for its end. There the
  // far vertex takes over below.
  const short side = endEdge1_->IsStartVertex(&inner) ? 1 : -1;
  if (VyrKroJournalList* const journal = container_->GetTopData()->GetJournal()) {
    // The kept edge is listed among the former ones too, so a chain of three is reported as three
    // edges absorbed into one, and its two inner vertices as deleted.
    VyrListPtrVyrGeometry former{kept}, gone;
    for (VyrTopHealEdge* const edge : absorbed) former.Append(edge->GetResultEdge());
    for (const VyrTopHealVertex* const vertex : innerVertices_) gone.Append(vertex->GetNewVertex());
    journal->Report(VyrKroJournal::Absorption, former, {kept});
    journal->Report(VyrKroJournal::Deletion, gone, {});
  }
  VyrListPtrVyrLoop loops;
  for (VyrTopHealEdge* const edge : absorbed) {
    VyrEdge* const gone = edge->GetResultEdge();
    if (!gone) ThrowBadTopology();
    for (int i = 1; i <= 2; ++i) {
      const VyrTopHealFace* const face = edge->GetFaceAt(i);
      if (face && face->GetNewFace()) loops.Append(RemoveFromLoops(face->GetNewFace(), gone));
    }
    // An edge lets go of its vertices before it is given up. The vertices themselves follow at the
    // end, when the kept edge has also moved off inner.
    for (VyrVertex* const vertex : {gone->GetStartVertex(), gone->GetEndVertex()}) gone->RemoveVertex(vertex);
    factory->GiveUp(gone);
  }
  kept->SetVertex(end, side);
  // Borders of faces that are merged stay open until then.
  if (!TakesOtherEdges()) {
    // One loop usually held several of the absorbed edges and is then listed once for each, but it
    // is to be completed once.
    loops.RemoveDuplicates();
    for (VyrLoop* const loop : loops) loop->Completed();
  }
  for (const VyrTopHealVertex* const vertex : innerVertices_) factory->GiveUp(vertex->GetNewVertex());
}

void VyrTopHealEdgeSimplifier::UpdateModel(const VyrListPtrVyrTopHealEdge& absorbed, VyrTopHealVertex& inner) {
  endEdge1_->ShareHealedPoec(endEdge2_, endVertex2_, &inner);
  endVertex2_->ReplaceEdge(endEdge1_, endEdge2_, !TakesOtherEdges());
  endEdge1_->SetEndObject(&inner, endVertex2_);
  // The absorbed edges leave their faces and vertices but take the result edge of the first, so
  // that asking any of them for its result still leads to the edge that replaced it.
  for (VyrTopHealEdge* const edge : absorbed) {
    for (int i = 1; i <= 2; ++i) {
      if (VyrTopHealFace* const face = edge->GetFaceAt(i)) face->RemoveEdge(edge);
    }
    edge->SetStartVertex(nullptr, false);
    edge->SetEndVertex(nullptr, false);
    edge->TakeResultEdgeFrom(endEdge1_);
    container_->Change(edge, VyrTopHealRemoved);
  }
  for (VyrTopHealVertex* const vertex : innerVertices_) container_->Change(vertex, VyrTopHealRemoved);
}

// ---- Beside merged faces

VyrTopHealEdgeSimplifierMF::~VyrTopHealEdgeSimplifierMF() = default;

// The faces are ignored, because on the merged side they may change from edge to edge; belonging
// to the chain decides.
bool VyrTopHealEdgeSimplifierMF::IsCandidate(VyrTopHealFace*, VyrTopHealFace*, VyrTopHealEdge* edge) {
  return edges_.Locate(edge) != 0;
}

bool VyrTopHealEdgeSimplifierMF::IsTurnedAgainstFirst(VyrTopHealEdge* edge) {
  // Faces may differ along this chain, so the surfaces are compared. With S and T wanted, an edge
  // with T and S is turned, one with S and T is not, and one that matches on neither side throws.
  const VyrSurface* const wanted[2] = {endEdge1_->GetFaceAt(1)->GetSurface(), endEdge1_->GetFaceAt(2)->GetSurface()};
  const VyrSurface* const present[2] = {edge->GetFaceAt(1)->GetSurface(), edge->GetFaceAt(2)->GetSurface()};
  if (wanted[0] == present[1] || wanted[1] == present[0]) return true;
  if (wanted[0] != present[0] && wanted[1] != present[1]) ThrowBadTopology();
  return false;
}

// The edge that is kept must have a special face. If just the second has one, edge and vertex are
// swapped together, so that endVertex1_ stays the free end of endEdge1_. If neither has one, the
// first is kept just for longer chains at the version level asked for here.
void VyrTopHealEdgeSimplifierMF::ChooseKeptEnd() {
  if (endEdge1_->HasSpecialFace()) return;
  if (endEdge2_->HasSpecialFace()) {
    std::swap(endEdge1_, endEdge2_);
    std::swap(endVertex1_, endVertex2_);
  } else if (edges_.Size() == 2 ||
             !VyrIsAtLevel(container_->GetSoftwareConfiguration(), VyrKroVersionLevel_FlexPlus_R26SP4_SmoothReplace)) {
    ThrowBadTopology();
  }
}

/*
 * Builds the surroundings of a vertex where several shells may meet, and gives its edges the
 * surface parameters from which healing starts. Complete turns the input cells into healing faces
 * and edges, choosing for each edge between the ordinary and the non-manifold kind. For a free
 * vertex, one parameter per face is then found, kept in the order of faces_ and handed to the
 * edges, so the lists must be complete first.
 */
#include "VyrTopMHealVertex.h"

#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrPCurve.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEndRecord.h"
#include "VyrTopHealFace.h"
#include "VyrTopMHealEdge.h"
#include "VyrTopOpDump.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"

VyrTopMHealVertex::VyrTopMHealVertex(VyrVertex* vertex, VyrTopHealContainer* container, VyrTopHealState state)
    : VyrTopHealUnorderedVertex(vertex, container, state) {
  SetVariant(VyrTopOpNonManifold);
}

VyrTopMHealVertex::~VyrTopMHealVertex() = default;

void VyrTopMHealVertex::Dump() {
  VyrTopHealVertex::Dump();
  VyrTopOpDump out(dumpLevel_, GetDumpStream());
  if (out) out << "\n" << std::string(47, ' ') << "--- MHealVertex ---";
}

void VyrTopMHealVertex::GenerateSmoothSectors() {
  ThrowBadTopology();
}

bool VyrTopMHealVertex::IsMixed() {
  ThrowBadTopology();
  return false;
}

void VyrTopMHealVertex::GetEdgeCounts(int&, int&, int&) {
  ThrowBadTopology();
}

void VyrTopMHealVertex::GetEdgeEndPoints(VyrListValVyrMathPoint&) {
  ThrowBadTopology();
}

// ---- The cells around the vertex

void VyrTopMHealVertex::Complete() {
  if (isComplete_) return;
  edges_.RemoveAll();
  faces_.RemoveAll();
  VyrListPtrVyrCell edgeCells, faceCells;
  VyrListPtr<VyrDomain> unused;
  CollectCells(edgeCells, faceCells, unused);
  if (edgeCells.Size() < 2 || faceCells.Size() == 0) ThrowBadTopology();
  // The lists are built aside and stored after both conversions have succeeded.
  VyrListPtrVyrTopOpFace faces;
  VyrListPtrVyrTopOpEdge edges;
  ConvertFaces(faceCells, faces);
  ConvertEdges(edgeCells, edges);
  faces_ = faces;
  edges_ = edges;
  ForgetAnswers();
  isComplete_ = isReady_ = true;
}

void VyrTopMHealVertex::ConvertEdges(const VyrListPtrVyrCell& cells, VyrListPtrVyrTopOpEdge& edges) {
  edges.RemoveAll();
  if (stateForCreation_ < VyrTopHealFree || stateForCreation_ > VyrTopHealNtrl) ThrowBadTopology();
  VyrTopHealContainer* const container = VyrGetHealContainer(this);
  for (VyrCell* const cell : cells) {
    auto* const edgeCell = static_cast<VyrEdge*>(cell);
    VyrListPtrVyrFace faceCells;
    TopologicalBasic::GetBnddFaces(edgeCell, GetBody(), faceCells);
    VyrListPtrVyrTopOpFace faces;
    // shells has one entry per face, as SetNonManifoldFaces requires, while distinct holds each
    // shell once and decides the kind of edge. Four faces in shells A, A, B, B give four entries
    // and two distinct shells, hence a non-manifold edge.
    VyrListPtrVyrShell shells, distinct;
    for (VyrFace* const face : faceCells) {
      VyrShell* const shell = VyrTopTools::GetShell(GetBody(), face);
      faces.Append(container->GetOrCreateHealFace(face));
      shells.Append(shell);
      distinct.AppendIfAbsent(shell);
    }
    if (distinct.Size() == 0) ThrowBadTopology();
    if (distinct.Size() == 1) {
      // Within one shell an edge may have one or two faces; a single face leaves the second null.
      if (faces.Size() > 2) ThrowBadTopology();
      VyrTopHealEdge* const edge = container->GetOrCreateHealEdge(edgeCell, stateForCreation_);
      edge->SetShell(distinct[1]);
      edge->SetFaces(faces[1], faces.Size() == 2 ? faces[2] : nullptr);
      edges.Append(edge);
      // The far vertex follows the kind of the edge: an ordinary one here, a non-manifold one in
      // the other branch.
      Link(edge, [&](VyrVertex* other) { return container->GetOrCreateHealVertex(other, stateForCreation_, nullptr); });
    } else {
      VyrTopMHealEdge* const edge = container->GetOrCreateMHealEdge(edgeCell, stateForCreation_);
      if (!edge) ThrowBadTopology();  // it has two faces only
      edge->SetNonManifoldFaces(faces, shells);
      edges.Append(edge);
      Link(edge, [&](VyrVertex* other) { return container->GetOrCreateMHealVertex(other, stateForCreation_); });
    }
  }
}

// Pairs the edge with each other edge at the vertex that shares a face with it and asks for a loop
// corner there. Two shared faces would leave the corner's face ambiguous, so they throw.
void VyrTopMHealVertex::GenLoopCorners(VyrTopHealEdge* edge) {
  if (!edge) return VyrKronull();
  for (VyrTopHealEdge* const other : GetHealEdges()) {
    if (other == edge) continue;
    VyrListPtrVyrTopHealFace shared;
    edge->GetAllCommonFaces(other, shared);
    if (shared.Size() > 1) ThrowBadTopology();
    if (shared.Size() == 1) VyrGetHealContainer(this)->GetOrCreateLoopCorner(this, edge, other, shared[1]);
  }
}

// ---- Guide points

void VyrTopMHealVertex::ComputeGuidesByCase() {
  if (IsFrozen()) return;
  if (IsFree()) return ComputeGuidesForFreeVertex();
  if (!given_.target) ThrowBadTopology();
  if (run_.isDebug) GetTrace() << "\nMHVtx::ComputeGuides - Cas _InputTPGiven";
  ComputeGuidesForInputTargetPoint();
}

void VyrTopMHealVertex::ComputeGuidesForFreeVertex() {
  if (!IsFree()) ThrowBadTopology();
  if (!isComplete_) CompleteAsNeutral();
  // surParams_ must still be empty, so a second run on the filled list throws.
  if (TouchesGivenGeometry() || !surParams_.empty()) ThrowBadTopology();
  surParams_.resize(static_cast<std::size_t>(faces_.Size()));
  VyrMathPoint sum;
  for (int i = 1; i <= faces_.Size(); ++i) {
    VyrTopOpFace* const face = faces_[i];
    VyrSurParam& param = surParams_[static_cast<std::size_t>(i - 1)];
    bool isFound = false;
    for (VyrTopHealEdge* const edge : GetHealEdges()) {
      // The first edge that yields a p-curve and a parameter for this face settles the matter;
      // later edges are passed over.
      if (isFound || !edge->IsFaceOf(face)) continue;
      VyrCrvParam at;
      VyrPCurve* pcurve = nullptr;
      isFound = TopologicalBasic::GetGeometryOn(GetSoftwareConfiguration(), GetVertex(), edge->GetEdge(),
                                                face->GetFace(), at, pcurve);
      if (isFound) param = pcurve->EvalSurParam(at);
    }
    if (!isFound) ThrowBadTopology();
    // The target becomes the mean of the surface points, one per face: x values 0, 0 and 0.3 give
    // 0.1.
    sum = sum + face->GetSurface()->EvalPoint(param);
  }
  SendSurParamsToEdges();
  SetComputedTargetPoint(sum * (1.0 / faces_.Size()));
}

void VyrTopMHealVertex::SendSurParamsToEdges() {
  const auto getParam = [this](VyrTopOpFace* face) {
    const int position = faces_.Locate(face);
    if (position == 0) ThrowBadTopology();
    return surParams_[static_cast<std::size_t>(position - 1)];
  };
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    if (edge->IsNonManifold()) {
      // The capacity equals the face count, so the guide holds one parameter for each face of the
      // edge. Ownership then passes to the edge.
      auto guide = std::make_unique<VyrTopMHealGuidePoint>(edge->GetNbFaces());
      for (int i = 1; i <= edge->GetNbFaces(); ++i) guide->AddFacePoint(edge->GetFace(i), getParam(edge->GetFace(i)));
      VyrCastToMHealObject(static_cast<VyrTopOpEdge*>(edge))->SetGuidePoint(this, std::move(guide));
      continue;
    }
    VyrTopOpFace* const first = edge->GetFace1();
    // A free border has one face, which fills both places of the record.
    VyrTopOpFace* const second = edge->IsFreeBorder() ? first : edge->GetFace2();
    edge->SetEndSurParams(this, std::make_unique<VyrTopHealEndRecord>(VyrTopHealEndRecord{
                                    first->GetSurface(), second->GetSurface(), getParam(first), getParam(second)}));
  }
}

#include "Unmerging.h"

#include <memory>
#include <unordered_map>

#include "CreateBorder.h"
#include "RibVersionSwitches.h"
#include "TopoUtilitiesForLight.h"
#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrLoop.h"
#include "VyrMacroPoint.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrScratch.h"
#include "VyrShell.h"
#include "VyrSimCurve.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopData.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"
#include "VyrVertexIterator.h"

namespace {

// Throws away what nothing uses any more; a cell in use stays.
void RemoveUnused(VyrCell* cell) {
  if (cell->GetFactory() && !cell->IsUsed()) cell->GetFactory()->Remove(cell, 1);
}

VyrLoop* FindLoop(const VyrFace* face, const VyrEdge* edge) {
  for (int i = 1; i <= face->GetNbDomains(); ++i) {
    if (face->GetDomain(i)->GetPosition(edge)) return face->GetDomain(i);
  }
  throw QuillonInternalError(QuillonFault::BadStructure);
}

// A vertex of its own for some of the edges at an old one.
VyrVertex* GiveOwnVertex(VyrBody* body, VyrVertex* old, const VyrListPtrVyrEdge& edges) {
  VyrMacroPoint* place = body->GetFactory()->CreateMacroPoint();
  VyrVertex* own = body->CreateVertex(place);
  for (VyrEdge* edge : edges) {
    const short side = edge->GetStartVertex() == old ? 1 : edge->GetEndVertex() == old ? -1 : 0;
    if (side == 0) throw QuillonInternalError(QuillonFault::BadStructure);
    VyrPointOnEdgeCurve* point = old->GetPointOnEdge(edge, side);
    if (point) place->AddPoint(point);
    edge->RemoveBoundingCell(old, side);
    edge->AddBoundingCell(own, side, point);
  }
  return own;
}

// Edges and faces around a vertex, and who bounds whom.
struct Surroundings {
  VyrListPtrVyrEdge edges;
  VyrListPtrVyrFace faces;
  std::unordered_map<const VyrCell*, VyrListPtrVyrCell> neighbours;

  Surroundings(VyrVertex* vertex, VyrBody* body) {
    VyrRawCollint sides;
    TopologicalBasic::GetAllBnddCell(vertex, body, edges, sides, faces);
    if (!faces.Size()) VyrKronull();
    for (VyrEdge* edge : edges) {
      for (VyrFace* face : faces) {
        if (!edge->IsBounding(face)) continue;
        neighbours[edge].Append(face);
        neighbours[face].Append(edge);
      }
    }
  }
  VyrCell* GetOther(const VyrCell* at, const VyrCell* from) const {
    const auto found = neighbours.find(at);
    if (found == neighbours.end() || (from && !found->second.Locate(const_cast<VyrCell*>(from)))) {
      throw QuillonInternalError(QuillonFault::NoLink);
    }
    for (VyrCell* cell : found->second) {
      if (cell != from) return cell;
    }
    return nullptr;
  }
};

// The edges of the fan that begins at a free edge, to the next free one.
VyrListPtrVyrEdge WalkFan(const Surroundings& around, VyrEdge* first) {
  VyrListPtrVyrEdge fan{first};
  const VyrCell* from = nullptr;
  for (VyrEdge* edge = first;;) {
    const VyrCell* face = around.GetOther(edge, from);
    if (!face) return fan;
    edge = static_cast<VyrEdge*>(around.GetOther(face, edge));
    if (!edge || fan.Locate(edge)) throw QuillonInternalError(QuillonFault::NoLink);
    fan.Append(edge);
    from = face;
  }
}

std::vector<VyrListPtrVyrEdge> FindFans(const Surroundings& around) {
  VyrListPtrVyrEdge free;
  bool isManifold = true;
  for (VyrEdge* edge : around.edges) {
    const auto found = around.neighbours.find(edge);
    const int count = found == around.neighbours.end() ? 0 : found->second.Size();
    if (count == 1) free.Append(edge);
    if (count > 2) isManifold = false;
  }
  if (free.Size() % 2) throw QuillonInternalError(QuillonFault::NoLink);
  if (!isManifold) throw VyrTopOpInError(6, "TopOpInNonManifold");
  std::vector<VyrListPtrVyrEdge> fans;
  const std::size_t expected = free.Size() / 2;
  while (free.Size()) {
    fans.push_back(WalkFan(around, free[1]));
    free.Remove(fans.back());
  }
  if (fans.size() != expected) throw QuillonInternalError(QuillonFault::NoLink);
  return fans;
}

}  // namespace

void UnMergeEdge(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrEdge* edge, VyrListPtrVyrDomain* loops,
                 VyrListPtrVyrCell* faces, VyrListPtrVyrCell* newEdges) {
  if (!body || !edge) return;
  VyrListPtrVyrFace bounded;
  TopologicalBasic::GetBnddFaces(edge, body, bounded);
  if (bounded.Size() < 2) return;
  const VyrRef<VyrEdge> held(edge);
  for (VyrFace* face : bounded) {
    short sense = 1;
    VyrCrvParam start, end;
    VyrPCurve* pcurve = edge->GetPCurve(face, 2, &sense, &start, &end);
    VyrLoop* loop = FindLoop(face, edge);
    if (!pcurve) throw QuillonInternalError(QuillonFault::BadStructure);
    // An edge that finds no place in the loop, as in a frozen body, goes again.
    VyrScratch<VyrEdge> made(body->GetFactory(), body->CreateEdge(body->GetFactory()->CreateSimCurve(pcurve), sense));
    VyrEdge* own = made.Get();
    VyrEdgeBorder border{&start, &end, nullptr, nullptr, edge->GetStartVertex(), edge->GetEndVertex()};
    CreateBorder(body, configuration, own, border);
    short side = 1;
    const int position = loop->GetPosition(edge, &side);
    loop->RemoveCell(position);
    loop->AddCell(own, side, position, pcurve);
    made.Keep();
    if (loops) loops->AppendIfAbsent(loop);
    if (faces) faces->AppendIfAbsent(face);
    if (newEdges) newEdges->AppendIfAbsent(own);
  }
  RemoveUnused(edge);
}

void UnMergeVertex(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrVertex* vertex) {
  if (!body || !vertex) return;
  VyrListPtrVyrEdge edges;
  GetBorderEdgesOnVertex(configuration, vertex, body, edges, 0);
  if (edges.Size() != 4) throw QuillonInternalError(QuillonFault::BadStructure);
  VyrListPtrVyrFace faces;
  VyrListPtrVyrEdge groups[2];
  for (VyrEdge* edge : edges) {
    VyrListPtrVyrFace own;
    TopologicalBasic::GetBnddFaces(edge, body, own);
    if (own.Size() != 1) throw QuillonInternalError(QuillonFault::BadStructure);
    faces.AppendIfAbsent(own[1]);
    if (faces.Size() > 2) throw QuillonInternalError(QuillonFault::BadStructure);
    groups[faces.Locate(own[1]) - 1].Append(edge);
  }
  if (faces.Size() != 2) throw QuillonInternalError(QuillonFault::BadStructure);
  const VyrRef<VyrVertex> held(vertex);
  for (const VyrListPtrVyrEdge& group : groups) GiveOwnVertex(body, vertex, group);
  RemoveUnused(vertex);
}

void UnMergeVertex2(VyrSoftwareConfiguration*, VyrBody* body, VyrVertex* vertex, VyrListPtrVyrCell* newVertices) {
  if (!body || !vertex) return;
  const VyrRef<VyrVertex> held(vertex);
  const std::vector<VyrListPtrVyrEdge> fans = FindFans(Surroundings(vertex, body));
  if (fans.size() < 2) return;
  for (const VyrListPtrVyrEdge& fan : fans) {
    VyrVertex* own = GiveOwnVertex(body, vertex, fan);
    if (newVertices) newVertices->AppendIfAbsent(own);
  }
  RemoveUnused(vertex);
}

void SeparateShells(VyrBody* body, VyrShell* shell, VyrKroJournalList* journal, VyrSoftwareConfiguration* configuration,
                    VyrShell*& separated) {
  VyrListPtrVyrCell shared;
  if (VyrTopTools::IsSharingTopology(separated, shell, shared) != 1) return;
  if (!body || !body->GetFactory()) {
    VyrKronull();
    return;
  }
  VyrGeoFactory* factory = body->GetFactory();
  const auto report = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration));
  VyrTopData data(configuration, report.get());
  const VyrScratch<VyrBody> scratch(factory, VyrTopTools::CreateBodyWithTheSameTypeOf(separated, factory, 1));
  scratch.Get()->AddDomain(separated, 3);
  const std::unique_ptr<VyrSmartBodyDuplicator> copies(scratch.Get()->CreateSmartDuplicator(scratch.Get(), &data));
  copies->TransferTouch(1);
  const bool withVertices = VyrTopCheckRibVersion(VyrKroVersionLevel_Fillet_R17SP1, configuration,
                                                  "TopologicalUtilities::SeparateShells according to Fillet_R17SP1");
  for (int i = 1; i <= shared.Size(); ++i) {
    shared[i]->Touch(scratch.Get());
    if (!withVertices || !shared[i]->IsATypeOf(VyrEdge::kTypeId)) continue;
    const auto* edge = static_cast<VyrEdge*>(shared[i]);
    shared.AppendIfAbsent(edge->GetStartVertex());
    shared.AppendIfAbsent(edge->GetEndVertex());
  }
  copies->SetFullDuplication(1);
  copies->Run();
  VyrDomain* copy = scratch.Get()->GetDomain(1);
  if (!copy || !copy->IsATypeOf(VyrShell::kTypeId)) {
    VyrKronull();
    return;
  }
  body->RemoveDomain(separated, 1);
  body->AddDomain(copy, 3);
  separated = static_cast<VyrShell*>(copy);

  VyrListPtrVyrKroJournal edgeReports;
  report->SearchReportsAbout(VyrEdge::kTypeId, edgeReports);
  for (VyrKroJournal* item : edgeReports) item->SetActiveMode(0);
  if (journal) {
    journal->InsertJournal(report.get());
  } else {
    VyrKronull();
  }
}

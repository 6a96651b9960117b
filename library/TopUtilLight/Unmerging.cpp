/*
 * Parts topology that faces or shells share, by putting new cells in the place of the shared ones
 * within the same body. Edges are replaced face by face inside their loops; vertices are replaced
 * by sorting the edges around them into groups and hanging each group on a vertex of its own; a
 * whole shell is copied through a scratch body. The functions for vertices finish their checks
 * before the first change. Those for edges and vertices hold the old cell while its users are
 * taken away, and RemoveUnused then decides whether it leaves the factory.
 */
#include "Unmerging.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "CreateBorder.h"
#include "TopoUtilitiesForLight.h"
#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrKroJournalList.h"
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
    // Positions count from 1, so 0 means that the edge is not in this loop.
    if (face->GetDomain(i)->GetPosition(edge)) return face->GetDomain(i);
  }
  throw QuillonInternalError(QuillonFault::BadStructure);
}

using Steps = std::vector<VyrVertexIterator::Step>;

// A vertex of its own for some of the edges at an old one.
VyrVertex* GiveOwnVertex(VyrBody* body, VyrVertex* old, const Steps& around) {
  VyrMacroPoint* place = body->GetFactory()->CreateMacroPoint();
  VyrVertex* own = body->CreateVertex(place);
  for (const auto& [cell, side] : around) {
    if (cell->GetDimension() != 1) continue;
    auto* const edge = static_cast<VyrEdge*>(cell);
    // The point is looked up before the edge lets go of the old vertex. The side names the end
    // that is meant, so an edge that starts and ends here can have each end moved by itself.
    // Without a point the edge still gets the new vertex, with null for the point.
    VyrPointOnEdgeCurve* point = old->GetPointOnEdge(edge, side);
    if (point) place->AddPoint(point);
    edge->RemoveBoundingCell(old, side);
    edge->AddBoundingCell(own, side, point);
  }
  return own;
}

using Fan = VyrVertexIterator::Fan;

bool HaveCommonFace(const Fan& fan, const Fan& other) {
  return std::ranges::any_of(fan.steps, [&](const auto& step) {
    return step.cell->GetDimension() == 2 && std::ranges::count(other.steps, step.cell, &VyrVertexIterator::Step::cell);
  });
}

// The edges and faces of each fan that has borders; edges of wires have no faces and stay. Fans in which a face passes
// the vertex again are one: its border would touch itself without a vertex.
std::vector<Fan> FindOpenFans(VyrVertex* vertex, VyrBody* body) {
  VyrListPtrVyrCell edges;
  vertex->GetBoundedCells(body, edges);
  int free = 0;
  bool isManifold = true;
  for (const VyrCell* edge : edges) {
    const int faces = edge->GetNbBoundedCells(body);
    if (faces == 1) ++free;
    if (faces > 2) isManifold = false;
  }
  // An open fan has a free border at both ends, so the number has to be even: two fans that touch
  // in the vertex give 4, while 3 means that a link is broken. Edges of wires have no face and do
  // not count.
  if (free % 2) throw QuillonInternalError(QuillonFault::NoLink);
  if (!isManifold) throw VyrTopOpInError(6, "TopOpInNonManifold");
  const VyrVertexIterator around(vertex, body, nullptr);
  std::vector<Fan> fans;
  for (Fan fan : around.GetFans()) {
    // Fans already in the list have no face in common with each other, so one pass is enough: each
    // one that shares a face with the new fan is absorbed and erased. The joined fan is closed
    // only when all its parts are.
    std::erase_if(fans, [&](const Fan& other) {
      if (!HaveCommonFace(fan, other)) return false;
      fan.steps.insert(fan.steps.end(), other.steps.begin(), other.steps.end());
      fan.isClosed = fan.isClosed && other.isClosed;
      return true;
    });
    fans.push_back(fan);
  }
  // What is dropped here keeps the old vertex: closed fans have no border, and a single step is
  // the edge of a wire.
  std::erase_if(fans, [](const Fan& fan) { return fan.isClosed || fan.steps.size() == 1; });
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
    // The new edge runs between the same two vertices as the old one, so its neighbours in the
    // loop still meet it. Its parameters are those on this face's p-curve.
    VyrEdgeBorder border{&start, &end, nullptr, nullptr, edge->GetStartVertex(), edge->GetEndVertex()};
    CreateBorder(body, configuration, own, border);
    short side = 1;
    // Position and side are read before the removal, and the new edge takes over both, so that the
    // loop keeps its order and direction. Keep comes last, once the loop has the edge.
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
  Steps groups[2];
  for (VyrEdge* edge : edges) {
    VyrListPtrVyrFace own;
    TopologicalBasic::GetBnddFaces(edge, body, own);
    if (own.Size() != 1) throw QuillonInternalError(QuillonFault::BadStructure);
    faces.AppendIfAbsent(own[1]);
    // Has to come before the next line: a third face would be located at 3 and lead to groups[2],
    // past the end of the array.
    if (faces.Size() > 2) throw QuillonInternalError(QuillonFault::BadStructure);
    groups[faces.Locate(own[1]) - 1].push_back({edge, vertex->GetSide(edge)});
  }
  if (faces.Size() != 2) throw QuillonInternalError(QuillonFault::BadStructure);
  const VyrRef<VyrVertex> held(vertex);
  for (const Steps& group : groups) GiveOwnVertex(body, vertex, group);
  RemoveUnused(vertex);
}

void UnMergeVertex2(VyrSoftwareConfiguration*, VyrBody* body, VyrVertex* vertex, VyrListPtrVyrCell* newVertices) {
  if (!body || !vertex) return;
  const VyrRef<VyrVertex> held(vertex);
  const std::vector<Fan> fans = FindOpenFans(vertex, body);
  if (fans.size() < 2) return;
  // A vertex that is parted from some of its edges only would leave loops open.
  for (const Fan& fan : fans) {
    // All fans are searched for frozen cells before the first one is changed.
    if (std::ranges::any_of(fan.steps, [](const auto& step) { return step.cell->IsFrozen(); })) {
      throw VyrTopOpIntError(15, "TopOpIntFrozenObject");
    }
  }
  for (const Fan& fan : fans) {
    VyrVertex* own = GiveOwnVertex(body, vertex, fan.steps);
    if (newVertices) newVertices->AppendIfAbsent(own);
  }
  // A closed fan or a wire may still hang on the old vertex, which then stays.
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
  // Declared after the scratch body and the data that it works with, so it is destroyed before
  // them.
  const std::unique_ptr<VyrSmartBodyDuplicator> copies(scratch.Get()->CreateSmartDuplicator(scratch.Get(), &data));
  copies->TransferTouch(1);
  const bool withVertices = VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R17SP1);
  // The list grows while it is walked: the end vertices of a shared edge are appended, and since
  // the size is read again in each pass, they are touched in their turn. A vertex between two
  // shared edges is listed once.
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
  // The copy replaces the shell in the body, and the caller's pointer moves to the copy.
  body->RemoveDomain(separated, 1);
  body->AddDomain(copy, 3);
  separated = static_cast<VyrShell*>(copy);

  VyrListPtrVyrKroJournal edgeReports;
  report->SearchReportsAbout(VyrEdge::kTypeId, edgeReports);
  // Reports about edges are made inactive before the caller's journal receives the collected ones.
  for (VyrKroJournal* item : edgeReports) item->SetActiveMode(0);
  if (journal) {
    journal->InsertJournal(report.get());
  } else {
    VyrKronull();
  }
}

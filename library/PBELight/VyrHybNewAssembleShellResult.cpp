/*
 * Turns the working copies of a shell join into the result. Faces that have shrunk to nothing go,
 * the remaining copies get their cells in MakeTopology, and MakeDomains gathers those cells into a
 * body, so it has to come after it. The methods hand work on through shared members: rebuiltFaces_
 * tells Simplify what is new, targetBodies_ holds the bodies that the finishing steps change or
 * replace, and ListMergedEdges fills the list that Simplify and SplitByConvexity work on. A face
 * that cannot be built stops the join with an error or, in suppress mode, is recorded and left
 * out.
 */
#include <algorithm>

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeConvexitySplitter.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybNewAssembleShell.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewShell.h"
#include "VyrHybNewVertex.h"
#include "VyrJoinDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrLoop.h"
#include "VyrLoopOrientation.h"
#include "VyrPCurve.h"
#include "VyrShell.h"
#include "VyrSimplifyOperator.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopHiddenSeamCellDecorator.h"
#include "VyrTopLumpFromShells.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrWire.h"

namespace {

// In radians: 0.5 * pi / 180.
constexpr double kHalfDegree = 0.0087266463;

// The face's border still turns the right way round.
bool TurnsPositively(const VyrHybNewFace& face) {
  // Parallel arrays, one entry per border in border order, since the orientation loop takes them
  // as raw pointers with one count.
  std::vector<VyrPCurve*> curves;
  std::vector<VyrCrvLimits> limits;
  for (const VyrHybNewFaceBounding* border : face.GetBorders()) {
    // The reference is used up within this pass; the next emplace_back may move the elements.
    VyrCrvLimits& range = limits.emplace_back();
    curves.push_back(static_cast<VyrPCurve*>(border->GetCurveAndLimits(nullptr, nullptr, nullptr, &range)));
  }
  VyrHybNewAssembleShell& join = *face.GetJoin();
  const std::unique_ptr<VyrLoopOrientation> turn(
      VyrCreateOrientationLoop(join.GetFactory(), join.GetSoftwareConfiguration(), static_cast<int>(curves.size()),
                               curves.data(), limits.data()));
  turn->Run();
  // A result of 0 counts as not positive, so RemoveTinyFaces drops a face whose turn stays
  // undecided.
  return turn->GetResult() > 0;
}

}  // namespace

// A face goes when it needs a new cell, its box is at most twice the tolerance in x, y and z, its
// border differs from the input's, and that border no longer turns positively. With a tolerance of
// 0.001, a box of 0.0015 by 0.002 is examined further, one 0.003 long stays. The costly turning
// test comes last.
void VyrHybNewAssembleShell::RemoveTinyFaces() {
  const double most = 2 * GetTolerance();
  // Removal waits until the walk is over, because it also reaches neighbours and would change the
  // borders of faces still to be judged.
  std::vector<VyrHybNewFace*> gone;
  for (const auto& face : faces_) {
    if (face->IsRemoved() || !face->IsDetached()) continue;
    const VyrMathVector size = face->GetBoundingBox()->GetSize();
    if (std::max({size.GetX(), size.GetY(), size.GetZ()}) > most) continue;
    const auto* const input = static_cast<const VyrFace*>(face->GetOriginCell());
    // One loop with as many edges as the copy has borders counts as unchanged, and the face stays
    // however small it is. An input loop of 4 edges with 3 borders left goes on to the turning
    // test.
    if (input->GetNbDomains() == 1 && input->GetDomain(1)->GetNbCells() == face->GetNbBorders()) continue;
    if (!TurnsPositively(*face)) gone.push_back(face.get());
  }
  for (VyrHybNewFace* face : gone) face->Remove(1);
}

void VyrHybNewAssembleShell::MakeTopology() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (IsDumpActive()) out << "\nVyrHybNewAssembleShell::MakeTopology\n";
  // One failing face does not end the loop, so that a diagnosis can show the failures together.
  std::vector<VyrHybNewFace*> failed;
  for (const auto& face : faces_) {
    if (face->IsRemoved()) continue;
    try {
      face->MakeTopology(workingShell_);
      // Faces that kept their input cell are not listed here; Simplify reaches some of them
      // through their shared edges.
      if (face->IsDetached() && face->GetCell()) rebuiltFaces_.Append(face->GetCell());
    } catch (const VyrError&) {
      out << "VyrHybNewAssembleShell::MakeTopology :Erreur sur HybFace = ";
      face->DumpTags(out);
      out << "\n";
      failed.push_back(face.get());
    }
  }
  if (!failed.empty()) {
    if (!GetSuppressMode()) {
      constexpr const char* kKey = "TopOpIntHybOpErrorFace_ERR_6617";
      VyrListPtrVyrCell faces;
      // The input face is shown, as a copy that failed may have no cell of its own.
      for (const VyrHybNewFace* face : failed) faces.Append(face->GetOriginCell());
      VyrThrowDiagnosis(kKey, VyrMakeDiagnosis(kKey, {MakeBodyOfCells(faces)}));
    }
    for (VyrHybNewFace* face : failed) {
      StoreSuppressedFaces(static_cast<VyrFace*>(face->GetOriginCell()));
      face->Remove(1);
    }
  }
  Advance(1);
}

void VyrHybNewAssembleShell::MakeDomains() {
  if (IsDumpActive()) VyrKroOutput::GetOut() << "\nVyrHybNewAssembleShell::MakeDomains\n";
  VyrBody* const result = GetFactory()->CreateBody();
  targetBodies_.Append(result);
  VyrListPtrVyrCell faces;
  for (const auto& face : faces_) {
    if (!face->IsRemoved() && face->GetCell()) faces.Append(face->GetCell());
  }
  AddFacesToBody(faces, result);
  for (int i = 1; i <= result->GetNbDomains(); ++i) KeepOrientation(static_cast<VyrShell*>(result->GetDomain(i)));
}

// The list is taken by value because a second attempt strikes the guilty faces from it. That
// attempt happens in suppress mode alone, and then only if guilty faces were found.
void VyrHybNewAssembleShell::AddFacesToBody(VyrListPtrVyrCell faces, VyrBody* body) {
  // Captures by reference, so a second run sees the shortened list and sizes the senses to match
  // it.
  const auto build = [&] {
    VyrRawCollint senses;
    senses.Size(faces.Size());
    for (int& sense : senses) sense = 2;
    VyrListPtrVyrDomain domains;
    VyrTopData data(GetSoftwareConfiguration());
    const std::unique_ptr<VyrTopToolsCreateDomains> builder(
        VyrCreateTopCreateDomains(body, faces, senses, domains, &data));
    builder->Run();
  };
  try {
    build();
    return;
  } catch (const VyrTopOpInError& caught) {
    // An error that already carries something is passed on as it is; an empty one is worth the
    // search for the faces behind it.
    if (!caught.IsEmpty() && !GetSuppressMode()) throw;
    std::vector<VyrHybNewFace*> guilty;
    const std::unique_ptr<VyrError> error = FindGuiltyFaces(guilty);
    if (!GetSuppressMode() || guilty.empty()) {
      // The error from the search takes precedence over the caught one.
      if (error) error->Raise();
      throw;
    }
    for (VyrHybNewFace* face : guilty) {
      faces.Remove(face->GetCell());
      StoreSuppressedFaces(static_cast<VyrFace*>(face->GetOriginCell()));
      // Marked as removed, the face is later told as a deletion by MakeReport.
      face->Remove(1);
    }
  }
  while (body->GetNbDomains()) body->RemoveDomain(body->GetDomain(1), 1);
  // Starts from a body without domains, since the first attempt may have left some. It stands
  // outside the try, so a second failure reaches the caller.
  build();
}

// Tags follow the order of creation, so the lowest one marks the earliest face. Of tags 7, 3 and
// 5, face 3 decides: if its sense in the shell is -1 and its copy wants 1, the whole shell is
// reversed.
void VyrHybNewAssembleShell::KeepOrientation(VyrShell* shell) {
  // The earliest input face decides.
  const VyrHybNewFace* first = nullptr;
  short orientation = 1;
  for (int i = 1; i <= shell->GetNbCells(); ++i) {
    short sense = 1;
    const VyrHybNewFace* const face = GetHFace(static_cast<const VyrFace*>(shell->GetCell(i, &sense)));
    if (!face || (first && first->GetTag() < face->GetTag())) continue;
    first = face;
    orientation = sense;
  }
  // No cell of the shell has a copy, so there is nothing to compare with and the shell keeps its
  // sense.
  if (!first) {
    VyrKronull();
    return;
  }
  if (orientation != first->GetOrientationInShell()) shell->Reverse();
}

void VyrHybNewAssembleShell::CreateVolumesFromClosedShells() {
  VyrTopData data(GetSoftwareConfiguration(), GetReport());
  // By reference, because the solid takes the place of its shell body in the list and later steps
  // must find it there.
  for (VyrBody*& body : targetBodies_) {
    if (!body) continue;
    const std::unique_ptr<VyrTopLumpFromShells> lump(VyrCreateTopLumpFromShells(GetFactory(), &data, body));
    if (!lump) continue;
    lump->SetFreezeMode(VyrBodyFreezeOff);
    lump->Run();
    VyrBody* const solid = lump->GetResult();
    // Where no solid comes out, the shell body stays as the result.
    if (!solid) continue;
    GetFactory()->Remove(body);
    body = solid;
  }
}

void VyrHybNewAssembleShell::MarkCellsForHiddenSeam() {
  if (!VyrTopHiddenSeamCellDecorator::IsActive(GetFactory())) return;
  for (const auto& edge : edges_) {
    if (edge->IsRemoved() || !edge->IsShared() || edge->GetFaceBorders().size() != 2 || !edge->IsHiddenSeam()) continue;
    VyrTopHiddenSeamCellDecorator::SetHiddenSeamCell(edge->GetCell(), edge->GetHFace(1)->GetCell(),
                                                     edge->GetHFace(2)->GetCell(), GetSoftwareConfiguration());
    edge->SetHiddenSeamState(1);
  }
}

// ---------------------------------------------------------------------------------------------------- Report

void VyrHybNewAssembleShell::MakeReport() {
  VyrKroJournalList* const report = GetReport();
  const bool reportsAll = GetIsCVMFullReportingRequired();
  for (const auto& edge : edges_) {
    // Relies on the order of edges_: an input edge behind a new one would go untold.
    if (!edge->IsInitialEdge()) break;  // those of the inputs come first
    VyrCell* const origin = edge->GetOriginCell();
    // Images with a cell, and among them those that still border a single face.
    VyrListPtrVyrGeometry free, all;
    for (const VyrHybNewEdge* image : edge->GetImages()) {
      if (!image->GetCell()) continue;
      all.Append(image->GetCell());
      if (image->GetFaceBorders().size() == 1) free.Append(image->GetCell());
    }
    if (!edge->IsInitialBorder()) {
      // An inner edge of an input is only told where it has become a border.
      for (const VyrHybNewEdge* image : edge->GetImages()) {
        if (!image->GetCell()) continue;
        if (image->GetFaceBorders().size() == 1) {
          VyrListPtrVyrGeometry around;
          for (const VyrBody* body : edge->GetBodies()) {
            VyrListPtrVyrCell faces;
            origin->GetBoundedCells(body, faces);
            // Several bodies may name the same face, which is told once.
            for (VyrCell* face : faces) around.AppendIfAbsent(face);
          }
          report->Report(VyrKroJournal::Creation, around, {image->GetCell()});
        } else if (reportsAll && image->GetCell() != origin) {
          report->Report(VyrKroJournal::Modification, {origin}, {image->GetCell()});
        }
      }
      continue;
    }
    if (!edge->IsRemoved() && edge->GetCell() == origin && !edge->IsShared()) continue;  // unchanged
    // Without full reporting just the free images count. A border edge whose one image now lies
    // between two faces is then told as deleted; with full reporting it is a modification if its
    // cell is new. Two images make a subdivision, and a single one that is still the input cell is
    // not told.
    const VyrListPtrVyrGeometry& lasts = reportsAll ? all : free;
    if (!lasts.Size()) {
      report->ReportDeletion({origin});
    } else if (lasts.Size() > 1 || lasts[1] != origin) {
      report->Report(lasts.Size() > 1 ? VyrKroJournal::Subdivision : VyrKroJournal::Modification, {origin}, lasts);
    }
  }
  for (const auto& face : faces_) {
    if (face->IsRemoved()) report->ReportDeletion({face->GetOriginCell()});
  }
  Advance(2);
}

// Sorts the shared edges by whether merging gave them another curve: a new cell, and at least one
// border whose input edge lay on a different curve. Both lists are emptied first, so a repeated
// call does not double them.
void VyrHybNewAssembleShell::ListMergedEdges() {
  mergedEdges_.RemoveAll();
  keptCurveEdges_.RemoveAll();
  for (const auto& edge : edges_) {
    if (edge->IsRemoved() || !edge->IsShared() || edge->GetFaceBorders().size() < 2 || !edge->GetCell()) continue;
    auto* const cell = static_cast<VyrEdge*>(edge->GetCell());
    const bool hasNewCurve =
        cell != edge->GetOriginCell() && std::ranges::any_of(edge->GetFaceBorders(), [&](const auto* border) {
          VyrEdgeCurve* input = nullptr;
          return border->GetOriginInputEdge(&input) && input != edge->GetEdgeCurve();
        });
    (hasNewCurve ? mergedEdges_ : keptCurveEdges_).Append(cell);
  }
}

VyrBody* VyrHybNewAssembleShell::GetAllMergedEdges() {
  VyrExtHybAssemble::GetAllMergedEdges();
  if (!mergedEdges_.Size() && !keptCurveEdges_.Size()) return nullptr;
  VyrBody* const body = GetFactory()->CreateBody();
  for (const VyrListPtrVyrEdge* edges : {&mergedEdges_, &keptCurveEdges_}) {
    for (VyrEdge* edge : *edges) {
      // A wire for each edge, so that edges which touch are not chained together.
      VyrWire* const wire = body->CreateWire();
      wire->AddCell(edge);
      body->AddDomain(wire);
    }
  }
  return body;
}

// Goes by the edge on which a border began, so an image is found even when a merged edge carries
// that border now. A null face admits any face of the body.
void VyrHybNewAssembleShell::GetImageEdgesFromInitialEdge(VyrEdge* edge, VyrBody* body, VyrFace* face,
                                                          VyrListPtrVyrEdge& images) {
  images.RemoveAll();
  if (!edge || !body || edges_.empty()) {
    VyrKronull();
    return;
  }
  for (const auto& carrier : edges_) {
    for (const VyrHybNewFaceBounding* border : carrier->GetFaceBorders()) {
      const VyrHybNewFace* const own = border->GetFace();
      if (border->GetOrigin()->GetOriginCell() != edge || !own->GetBodies().Locate(body)) continue;
      if ((face && own->GetOriginCell() != face) || !carrier->GetCell()) continue;
      auto* const cell = static_cast<VyrEdge*>(carrier->GetCell());
      // The copy still holds the edge from before SplitByConvexity, so its pieces stand in for it.
      const auto pieces = convexityPieces_.find(cell);
      if (pieces == convexityPieces_.end()) {
        images.AppendIfAbsent(cell);
      } else {
        for (VyrEdge* piece : pieces->second) images.AppendIfAbsent(piece);
      }
    }
  }
}

// ---------------------------------------------------------------------------------------------------- Finish

void VyrHybNewAssembleShell::Simplify() {
  if (GetUseEdgeCurveForMerge() == 1) {
    for (VyrBody* body : targetBodies_) {
      if (body) GetTopoOperator()->SimplifyECrvs(mergedEdges_, body, 0);
    }
  }
  // Mode 0 skips the cell simplification below, but not the curve simplification above.
  const int mode = GetSimplifyModeForNoChange();
  if (!mode) {
    SetNoRattrapJournalInGetResult();
    return;
  }
  for (VyrBody* body : targetBodies_) {
    if (!body) continue;
    VyrCellHashTable faces;
    for (VyrCell* face : rebuiltFaces_) {
      if (face->IsIn(body)) faces.Insert(face);
    }
    for (const auto& edge : edges_) {
      // Adds the faces along input edges that became shared without needing a new cell; such faces
      // may be missing from rebuiltFaces_.
      if (edge->IsRemoved() || !edge->IsInitialEdge() || !edge->IsShared() || edge->IsDetached()) continue;
      for (const VyrHybNewFaceBounding* border : edge->GetFaceBorders()) {
        VyrCell* const face = border->GetFace()->GetCell();
        if (face && face->IsIn(body)) faces.Insert(face);
      }
    }
    if (!faces.Size()) continue;
    VyrTopData data(GetSoftwareConfiguration(), GetReport());
    VyrSimplifyOperator simplify(GetFactory(), &data);
    simplify.SetBody(body, nullptr);
    simplify.SimplifyCells(faces);
    simplify.Run();
  }
}

void VyrHybNewAssembleShell::SplitByConvexity() {
  if (!mergedEdges_.Size()) return;
  VyrTopData data(GetSoftwareConfiguration(), GetReport());
  for (VyrBody* body : targetBodies_) {
    if (!body) continue;
    const std::unique_ptr<VyrEdgeConvexitySplitter> splitter(
        VyrCreateEdgeConvexitySplitter(GetFactory(), &data, body, kHalfDegree));
    splitter->SetFreezeMode(VyrBodyFreezeOff);
    // A copy, since the loop below takes edges out of mergedEdges_ and adds their pieces.
    const VyrListPtrVyrEdge edges = mergedEdges_;
    splitter->SetEdges(edges);
    splitter->Run();
    for (VyrEdge* edge : edges) {
      VyrListPtrVyrEdge pieces;
      splitter->GetPieces(edge, pieces);
      // An edge without pieces was not split and stays in the list.
      if (!pieces.Size()) continue;
      mergedEdges_.Remove(edge);
      mergedEdges_.Append(pieces);
      if (VyrHybNewEdge* copy = GetHEdge(edge)) copy->SetConvexityEdge();
      // Keyed by the edge before the split, which is how GetImageEdgesFromInitialEdge looks it up.
      convexityPieces_[edge] = pieces;
    }
  }
  Advance(40);
}

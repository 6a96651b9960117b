/*
 * Finds and removes cells that a body can do without. DetectThinFaces learns from the journal of a
 * trial join which faces vanish at a given tolerance. SimplifyCells asks GetSimplifiableCells for
 * superfluous edges and vertices, copies the body, and lets the simplify operator work on the
 * images of those cells, so the input body is not the one simplified.
 */
#include "VyrTBHUtilities.h"

#include "CellHashTableAssocList.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCreateTopAssemble.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrExtHybAssemble.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrHybAssemble.h"
#include "VyrIsMissing.h"
#include "VyrKroCheckBehavior.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrScratch.h"
#include "VyrSimplifyManager.h"
#include "VyrSimplifyOperator.h"
#include "VyrTopData.h"
#include "VyrVertex.h"

// The joined body is of no interest here; the answer is in the private journal, whose deletion
// entries are searched for faces. Found faces are appended to what the list already holds.
void VyrTBHUtilities::DetectThinFaces(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* body,
                                      double tolerance, VyrListPtrVyrFace& faces) {
  if (VyrIsMissing({factory, body})) return;
  const VyrKroCheckBehavior lighterChecks(3);
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration));
  VyrTopData data(configuration, journal.get());
  VyrListPtrVyrBody bodies{body};
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateNewTopAssemble(factory, &data, &bodies));
  if (VyrIsMissing({join.get()})) return;
  auto& extension = static_cast<VyrExtHybAssemble&>(*join->GetExtensible());
  extension.SetDoRegularization(1);
  extension.SetUseEdgeCurveForMerge(1);
  join->SetTolerance(tolerance);
  join->SetCheckReport(0);
  join->Run();
  const VyrScratch<VyrBody> joined(factory, join->GetResult());
  journal->Tass();
  // Next starts from null at the first entry and returns null after the last.
  for (VyrKroJournal* entry = nullptr; (entry = journal->Next(entry));) {
    if (entry->GetItem()->GetType() != VyrKroJournal::Deletion) continue;
    VyrListPtrVyrGeometry deleted;
    entry->GetItem()->GetFirstObjs(deleted);
    for (VyrGeometry* const object : deleted) {
      if (auto* const face = VyrAs<VyrFace>(object)) faces.Append(face);
    }
  }
}

// Selects edges between two different faces on one surface, and vertices where exactly two edges
// meet that are both free. The table must link vertices to edges and edges to faces; a cell
// without an entry counts as bounding nothing and is not selected.
void VyrTBHUtilities::GetSimplifiableCells(VyrBody* body, CellHashTableAssocList* links, VyrListPtrVyrCell& cells) {
  if (VyrIsMissing({body, links})) return;
  const auto getBounded = [&](const VyrCell* cell) {
    const VyrListPtrVyrCell* const bounded = links->GetAssociated(cell);
    return bounded ? *bounded : VyrListPtrVyrCell();
  };
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(body)) {
    const VyrListPtrVyrCell faces = getBounded(edge);
    // An edge with the same face on both sides, such as the seam of a cylinder, separates no two
    // faces that could merge.
    if (faces.Size() != 2 || faces[1] == faces[2]) continue;
    const VyrSurface* const surface = static_cast<VyrFace*>(faces[1])->GetSurface();
    // Surfaces are compared by pointer, so two equal planes stored as separate objects do not
    // match.
    if (surface && surface == static_cast<VyrFace*>(faces[2])->GetSurface()) cells.Append(edge);
  }
  for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(body)) {
    const VyrListPtrVyrCell edges = getBounded(vertex);
    const auto isFree = [&](const VyrCell* edge) { return getBounded(edge).Size() == 1; };
    // A third edge at the vertex, or one between two faces, keeps the vertex.
    if (edges.Size() == 2 && std::all_of(edges.begin(), edges.end(), isFree)) cells.Append(vertex);
  }
}

void VyrTBHUtilities::SimplifyCells(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* body,
                                    VyrBody*& simplified, VyrKroJournalList* journal) {
  if (VyrIsMissing({factory, body, journal})) return;
  const std::unique_ptr<CellHashTableAssocList> links(
      CellHashTableAssocList::CreateFromTopology(body, true, true, true, true, false));
  VyrListPtrVyrCell cells;
  // The table describes the original body, so the cells are chosen before copying and translated
  // into images later.
  GetSimplifiableCells(body, links.get(), cells);
  VyrSimplifyManager copies(configuration);
  copies.Add(body);
  for (VyrCell* const cell : cells) {
    copies.Add(cell);
    const auto* const edge = VyrAs<VyrEdge>(cell);
    // Selected vertices need no more than their own entry; for edges the curve and the ends are
    // added too.
    if (!edge) continue;
    copies.Add(edge->GetCurve());
    // Where two other edges are left at its ends, these merge as well.
    for (VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      if (end) copies.Add(end);
    }
  }
  copies.SetResultStatus(1, 1);
  if (copies.Run()) VyrKronull();
  copies.WriteReport(journal);
  simplified = static_cast<VyrBody*>(copies.ReadImage(body));
  if (VyrIsMissing({simplified})) return;

  VyrCellHashTable images;
  // The operator is set on the copied body and would not find the original cells there.
  for (const VyrCell* const cell : cells) images.Insert(static_cast<VyrCell*>(copies.ReadImage(cell)));
  VyrTopData data(configuration, journal);
  VyrSimplifyOperator simplify(factory, &data);
  simplify.SetBody(simplified);
  simplify.SimplifyByCells(images);
  if (simplify.Run()) VyrKronull();
}

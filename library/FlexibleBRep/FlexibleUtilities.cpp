/*
 * Serves the steps of the flexible BRep operator with geometry lists, vertex searches, error
 * conversion and journal clean-up. Both forms of DelAndCreatePurgedJournal hand a test to the
 * shared Purge, which walks the journal once to mark items and a second time to remove them. The
 * tests decide by the dimension of a cell and by how many cells it bounds in the result body, so
 * the result must already be built when they run.
 */
#include "FlexibleUtilities.h"

#include <algorithm>

#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrHashTable.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealInputs.h"
#include "VyrTopJournalTools.h"
#include "VyrVertex.h"

// The order is fixed: flexible surfaces, new surfaces, each resulting curve followed by its start
// and end, then the laydown curves. Entries are appended as they come, so an object that is given
// twice is listed twice.
VyrListPtrVyrGeometry GetNewGeometry(const VyrTopHealInputs& given) {
  VyrListPtrVyrGeometry geometry(given.flexibleSurfaces);
  for (const VyrTopHealNewSurface& it : given.newSurfaces) geometry.Append(it.surface);
  for (const VyrTopHealResCurve& it : given.resCurves) {
    geometry.Append(it.curve);
    geometry.Append(it.start);
    geometry.Append(it.end);
  }
  for (const VyrTopHealLaydown& it : given.laydowns) geometry.Append(it.curve);
  return geometry;
}

// A vertex may carry several points, for instance one on each of its edges, and the answer is
// their average. When the answer is false, x, y and z keep what the caller had in them.
bool VyrTopFlexGetVertexMeanPoint(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, double& x, double& y,
                                  double& z) {
  if (VyrIsMissing({configuration, vertex})) return false;
  const VyrPoint* const points = vertex->GetPoint();
  const int count = points ? points->GetNbPoints() : 0;
  if (count == 0) return false;
  x = y = z = 0.0;
  for (int i = 1; i <= count; ++i) {
    const VyrMathPoint point = points->GetPoint(i)->GetMathPoint();
    // Each point is divided by the count before it is added: with two points at x = 2 and x = 4,
    // the sum runs 1, then 3.
    x += point.GetX() / count;
    y += point.GetY() / count;
    z += point.GetZ() / count;
  }
  return true;
}

// A vertex is inner when it is met a second time as an end of the given edges. For the edges a-b
// and b-c that is b alone. An edge that closes on itself meets its vertex twice, so that vertex
// counts as inner, too.
void VyrTopFlexGetInnerVertices(VyrListPtrVyrEdge& edges, VyrListPtrVyrVertex& vertices) {
  vertices.RemoveAll();
  VyrListPtrVyrEdge given;
  for (VyrEdge* const edge : edges) {
    if (edge) given.Append(edge);
  }
  // The caller's list is changed as well: it comes back without its null entries.
  edges = given;
  if (!edges.Size()) return VyrKronull();
  VyrHashTable<VyrVertex> seen, inner;
  for (const VyrEdge* const edge : edges) {
    for (VyrVertex* const vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      // The first table tells a repeated vertex from a new one; the second keeps a vertex where
      // three or more edges meet from being listed twice.
      if (vertex && !seen.Insert(vertex) && inner.Insert(vertex)) vertices.Append(vertex);
    }
  }
}

// Errors of the kernel's own kinds are replaced by one bad-topology error, and the former object
// is destroyed with its text. An error of another kind passes through unchanged.
void VyrTopFlexConvertToBadTopology(std::unique_ptr<VyrError>& error) {
  if (VyrIsMissing({error.get()})) return;
  constexpr const char* kKernelErrors[] = {"QuillonInternalError",
                                           "VyrTopObjInternalError",
                                           "VyrTopObjInputError",
                                           "VyrHybInputError",
                                           "VyrHybInternalError",
                                           "VyrSubdInternalError",
                                           "VyrGeometricObjectsInternalError",
                                           "VyrMathIntError",
                                           "VyrMathInputError"};
  if (std::ranges::any_of(kKernelErrors, [&](const char* name) { return error->IsAKindOf(name); })) {
    error = std::make_unique<VyrTopOpIntError>(15, "TopOpIntBadTopology", "VyrQuillon");
  }
}

// ---- Journals

namespace {
// Takes out the items of new cells for which `isOut` says so of one of their last objects, from the last on.
template <class IsOut>
void Purge(VyrKroJournalList* journal, IsOut isOut) {
  // The items are first marked and then removed, so the journal does not change while its entries
  // are being read. A test that throws in the first pass therefore leaves this journal as it was.
  VyrListPtrVyrKroJournal items;
  VyrTopJournalTools::GetAllItemsWithoutTass(journal, items);
  std::vector<VyrKroJournalItem*> marked;
  for (VyrKroJournal* const entry : items) {
    VyrKroJournalItem* const item = entry->GetItem();
    const VyrKroJournal::Type type = entry->GetType();
    const bool isUnexpected =
        type == VyrKroJournal::Creation || type == VyrKroJournal::Subdivision || type == VyrKroJournal::Absorption;
    // Creation, subdivision and absorption are traced as unexpected but still go through the test;
    // entries of other types than these and modification are left alone.
    if (!item || (!isUnexpected && type != VyrKroJournal::Modification)) continue;
    if (isUnexpected) VyrKroOutput::GetOut() << "\nDelAndCreatePurgedJournal avec un ordre inattendu!!\n";
    VyrListPtrVyrGeometry lasts;
    item->GetLastObjs(lasts);
    bool isMarked = false;
    for (int i = lasts.Size(); i >= 1; --i) {
      VyrCell* const cell = VyrAs<VyrCell>(lasts[i]);
      if (!cell) ThrowInvalidInput();
      // The test stands on the left of the or, so it also runs for the remaining cells of an item
      // that is already marked. It may have work to do besides answering, such as reporting to the
      // follow journal.
      isMarked = isOut(*item, cell) || isMarked;
    }
    if (isMarked) marked.push_back(item);
  }
  for (VyrKroJournalItem* const item : marked) {
    journal->RemoveReport(item);
    item->Release();
  }
}

// For an edge this counts the faces around it in the body, for a vertex the edges that end there.
int CountBoundedCells(VyrCell* cell, VyrBody* body) {
  VyrListPtrVyrCell cells;
  TopologicalBasic::GetBnddCells(cell, body, cells);
  return cells.Size();
}
}  // namespace

void DelAndCreatePurgedJournal(VyrKroJournalList* journal, VyrBody* result, VyrWire* healedWire) {
  if (VyrIsMissing({journal, result, healedWire})) return;
  // For a wire: edge items stay, and a vertex item goes when two edges of the result meet there. A
  // vertex with one edge is an end of the wire and stays. Another count, or a cell of higher
  // dimension, whose count is left at 0, is invalid input.
  Purge(journal, [result](const VyrKroJournalItem&, VyrCell* cell) {
    if (cell->GetDimension() == 1) return false;
    const int nbEdges = cell->GetDimension() == 0 ? CountBoundedCells(cell, result) : 0;
    if (nbEdges != 1 && nbEdges != 2) ThrowInvalidInput();
    return nbEdges == 2;
  });
}

void DelAndCreatePurgedJournal(VyrKroJournalList* journal, VyrSoftwareConfiguration* configuration, VyrBody* result,
                               bool purgeVertices, bool purgeEdges, VyrKroJournalList* followJournal) {
  if (!purgeVertices && !purgeEdges) ThrowInvalidInput();
  if (VyrIsMissing({journal, result})) return;
  const bool takesNonManifold = VyrIsAtLevel(configuration, VyrKroVersionLevel_FlexBRep_R27SP3_JournalNMF);
  // Vertices go whenever purgeVertices is set, and faces stay. An edge is looked at when it may be
  // purged or when a follow journal wants to hear of it.
  Purge(journal, [&](const VyrKroJournalItem& item, VyrCell* cell) {
    if (cell->GetDimension() == 0) return purgeVertices;
    if (cell->GetDimension() != 1 || (!purgeEdges && !followJournal)) return false;
    const int nbFaces = CountBoundedCells(cell, result);
    // Before this level an edge had to bound one or two faces. From it on, an edge with three
    // faces is treated like an inner one, and an edge without faces stays.
    if (!takesNonManifold && nbFaces != 1 && nbFaces != 2) ThrowInvalidInput();
    if (nbFaces < 2) return false;
    // The report is made here because a purged item is released afterwards. With purgeEdges off,
    // the inner edge is reported and its item stays in the first journal, too.
    if (followJournal) {
      VyrListPtrVyrGeometry firsts, lasts;
      item.GetFirstObjs(firsts);
      item.GetLastObjs(lasts);
      followJournal->Report(item.GetType(), firsts, lasts);
    }
    return purgeEdges;
  });
}

// Journal items and small topology that the hybrid algorithms ask of their base.
#include "VyrAssocTable.h"
#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrExtHybOperatorImp.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalList.h"
#include "VyrLoop.h"
#include "VyrMacroPoint.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopJournalTools.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// Each report method passes one of these as the item type. The code compares with kCreation alone;
// deletions and keeps share the other branch, so a further type added here would be treated as
// they are.
constexpr int kCreation = 21, kDeletion = 26, kKeeping = 27;

// A null cell gives an empty list, not a list that holds null, so an item with a single side
// reaches the journal with its other side empty.
VyrListPtrVyrGeometry ListOf(VyrCell* cell) {
  VyrListPtrVyrGeometry list;
  if (cell) list.Append(cell);
  return list;
}

}  // namespace

// A null cell or a null body passes: an item with one empty side is judged by its other side, and
// a null body switches the filter off. Otherwise the cell has to be in the body and bound fewer
// than two cells of it. An edge between two faces of the body bounds two and is left out; an edge
// on its border bounds one and is reported.
int VyrExtHybOperatorImp::IsCellToReport(VyrCell* cell, VyrBody* body) {
  if (!cell || !body) return 1;
  VyrTopJournalTools tools(internalReport_.get(), body, nullptr);
  return tools.IsInBody(cell, body) && cell->GetNbBoundedCells(body) < 2;
}

// Callers pass info with new and must not touch it afterwards: it goes to the report with the
// item, or is deleted here when there is no report.
void VyrExtHybOperatorImp::Report(int type, VyrCell* first, VyrCell* last, VyrKroJournalInfo* info) {
  if (VyrKroJournalList* report = GetReport()) {
    report->Report(type, ListOf(first), ListOf(last), info);
  } else {
    delete info;
  }
}

// Both cells must pass the filter, so a parent that fails it suppresses the item even if the other
// cell would pass. Info is used up on either path, as in Report.
void VyrExtHybOperatorImp::HybOpeReport(int type, VyrCell* first, VyrCell* last, VyrKroJournalInfo* info,
                                        VyrBody* body) {
  if (IsCellToReport(first, body) && IsCellToReport(last, body)) {
    Report(type, first, last, info);
  } else {
    delete info;
  }
}

// With a body given, the parent is filtered against that same body. To report a parent that lies
// elsewhere, pass a null body.
void VyrExtHybOperatorImp::ReportCreationOnElem(VyrCell* parent, VyrCell* cell, VyrBody* body) {
  HybOpeReport(kCreation, parent, cell, nullptr, body);
}
void VyrExtHybOperatorImp::ReportDeletionOnElem(VyrCell* cell, VyrBody* body) {
  HybOpeReport(kDeletion, cell, nullptr, nullptr, body);
}
void VyrExtHybOperatorImp::ReportKeepOnElem(VyrCell* cell, VyrBody* body) {
  HybOpeReport(kKeeping, cell, nullptr, nullptr, body);
}

void VyrExtHybOperatorImp::ReportCreationOnDomain(VyrDomain* domain, VyrBody* body) {
  ReportOnDomain(kCreation, domain, body);
}
void VyrExtHybOperatorImp::ReportDeletionOnDomain(VyrDomain* domain, VyrBody* body) {
  ReportOnDomain(kDeletion, domain, body);
}
void VyrExtHybOperatorImp::ReportKeepOnDomain(VyrDomain* domain, VyrBody* body) {
  ReportOnDomain(kKeeping, domain, body);
}

void VyrExtHybOperatorImp::ReportCreationOnDomainBoundary(VyrDomain* domain, VyrBody* body) {
  ComputeBoundaryOnJournal(kCreation, domain, body);
}
void VyrExtHybOperatorImp::ReportDeletionOnDomainBoundary(VyrDomain* domain, VyrBody* body) {
  ComputeBoundaryOnJournal(kDeletion, domain, body);
}
void VyrExtHybOperatorImp::ReportKeepOnDomainBoundary(VyrDomain* domain, VyrBody* body) {
  ComputeBoundaryOnJournal(kKeeping, domain, body);
}

// A created cell stands among the last objects, a deleted or kept one among the first.
void VyrExtHybOperatorImp::ReportOnCell(int type, VyrCell* cell, VyrBody* body) {
  if (type == kCreation) {
    HybOpeReport(type, nullptr, cell, nullptr, body);
  } else {
    HybOpeReport(type, cell, nullptr, nullptr, body);
  }
}

// Cells go first, each as an item of its own without a parent; the boundary follows. A created
// wire of three edges gives three items for its edges and then up to two for its ends.
void VyrExtHybOperatorImp::ReportOnDomain(int type, VyrDomain* domain, VyrBody* body) {
  if (VyrIsMissing({domain})) return;
  for (int i = 1; i <= domain->GetNbCells(); ++i) ReportOnCell(type, domain->GetCell(i), body);
  ComputeBoundaryOnJournal(type, domain, body);
}

void VyrExtHybOperatorImp::ComputeBoundaryOnJournal(int type, VyrDomain* domain, VyrBody* body) {
  if (VyrIsMissing({domain})) return;
  // Without a report there is nothing to fill, so the walk over faces and loops is spared.
  if (!GetReport()) return;
  // The dimension decides the casts in the two helpers: cells of a domain of dimension 1 are taken
  // as edges, those of dimension 2 as faces. Other dimensions report no boundary.
  if (domain->GetDimension() == 1) ReportWireEnds(type, domain, body);
  if (domain->GetDimension() == 2) ReportShellBorder(type, domain, body);
}

void VyrExtHybOperatorImp::ReportWireEnds(int type, VyrDomain* domain, VyrBody* body) {
  const int count = domain->GetNbCells();
  // A closed wire has no ends, and an empty one has no first cell to ask for.
  if (count == 0 || domain->IsClosed()) return;
  short firstSense = 1, lastSense = 1;
  auto* first = static_cast<VyrEdge*>(domain->GetCell(1, &firstSense));
  auto* last = static_cast<VyrEdge*>(domain->GetCell(count, &lastSense));
  // The ends follow the direction of the wire, not that of its edges. With two edges of senses 1
  // and -1, the wire starts at the start vertex of the first and ends at the start vertex of the
  // second, which is run through backwards.
  VyrVertex* start = firstSense == 1 ? first->GetStartVertex() : first->GetEndVertex();
  VyrVertex* end = lastSense == 1 ? last->GetEndVertex() : last->GetStartVertex();
  if (type == kCreation) {
    // The numbers 1 and 2 tell start from end. On a wire of one edge both items have the same
    // parent, so the number is what separates them.
    HybOpeReport(type, first, start, new VyrKroJournalInfo(1), body);
    HybOpeReport(type, last, end, new VyrKroJournalInfo(2), body);
  } else {
    ReportOnCell(type, start, body);
    ReportOnCell(type, end, body);
  }
}

// The border are the edges that the faces meet an odd number of times.
void VyrExtHybOperatorImp::ReportShellBorder(int type, VyrDomain* shell, VyrBody* body) {
  // Holds the edges met an odd number of times so far, each with the face that inserted it last.
  VyrAssocTable<VyrFace*> faceOfEdge;
  for (int i = 1; i <= shell->GetNbCells(); ++i) {
    auto* face = static_cast<VyrFace*>(shell->GetCell(i));
    for (VyrLoop* const loop : VyrDomainsOf(face)) {
      if (loop->GetDimension() != 1) continue;
      for (int e = 1; e <= loop->GetNbCells(); ++e) {
        VyrCell* edge = loop->GetCell(e);
        // Remove tells whether the edge was there, so each meeting switches its state. Met once,
        // the edge stays; a second meeting takes it out; a third puts it back with the third face.
        // Two meetings within one face cancel out too.
        if (!faceOfEdge.Remove(edge)) faceOfEdge.Insert(edge, face);
      }
    }
  }
  for (int i = 1; i <= faceOfEdge.Size(); ++i) {
    auto* edge = static_cast<VyrCell*>(faceOfEdge.GetKey(i));
    if (type == kCreation) {
      // The face left in the table is the parent of the border edge. Other types need no parent
      // and go through ReportOnCell.
      HybOpeReport(type, faceOfEdge.Get(i), edge, nullptr, body);
    } else {
      ReportOnCell(type, edge, body);
    }
  }
}

// ---- Topology

VyrVertex* VyrExtHybOperatorImp::TryToMergeVertices(VyrVertex* vertex, VyrCell* cell) {
  VyrGeoFactory* const factory = GetFactory();
  if (VyrIsMissing({vertex, cell, factory})) return nullptr;
  // A vertex offers itself and an edge its two ends. For a cell of another dimension the list
  // stays empty and the result is null.
  VyrListPtrVyrVertex candidates;
  if (cell->GetDimension() == 0) candidates = {static_cast<VyrVertex*>(cell)};
  if (cell->GetDimension() == 1) {
    auto* edge = static_cast<VyrEdge*>(cell);
    candidates = {edge->GetStartVertex(), edge->GetEndVertex()};
  }
  const VyrMathPoint at = vertex->GetPoint()->GetMathPoint();
  for (VyrVertex* candidate : candidates) {
    // An edge may lack an end, hence the test for null. The factory decides whether two points are
    // distinct, and the first candidate that is not wins: if both ends match, the start is taken.
    if (!candidate || factory->AreDistinct(at, candidate->GetPoint()->GetMathPoint())) continue;
    // The journal has not heard of the one that goes.
    VyrTopologicalOperator(factory, nullptr).MergeVertices(candidate, vertex, 1, nullptr, nullptr);
    // The candidate stays and the vertex passed in is merged into it, so the caller has to go on
    // with the returned one. Null means that nothing was merged.
    return candidate;
  }
  return nullptr;
}

VyrVertex* VyrExtHybOperatorImp::MakeIsolateVertex(VyrBody* body, VyrPoint* point) {
  if (VyrIsMissing({body, GetFactory()})) return nullptr;
  // The vertex gets a macro point made around the given point, not the point itself.
  return body->CreateVertex(GetFactory()->CreateMacroPoint({point}));
}

VyrEdge* VyrExtHybOperatorImp::MakeIsolateEdge(VyrBody* body, VyrCurve* curve, const VyrCrvLimits* limits) {
  VyrGeoFactory* const factory = GetFactory();
  if (VyrIsMissing({body, curve, factory})) return nullptr;
  // Without limits the edge covers the whole range of the curve.
  const VyrCrvLimits range = limits ? *limits : curve->GetLimits();
  // An edge curve is used as it is. Another curve is first wrapped in a new edge curve over the
  // range, with the same orientation.
  const bool isEdgeCurve = curve->IsATypeOf(VyrEdgeCurve::kTypeId);
  const short same = 1;
  VyrEdgeCurve* edgeCurve =
      isEdgeCurve ? static_cast<VyrEdgeCurve*>(curve) : factory->CreateEdgeCurve({curve}, &range, &same);
  // Both ends are placed by parameters of the given curve. With limits from 0 to 5 the start lies
  // at 0 and the end at 5.
  VyrPointOnEdgeCurve* start = factory->CreatePointOnEdgeCurve(edgeCurve, curve, range.GetLow());
  VyrPointOnEdgeCurve* end = factory->CreatePointOnEdgeCurve(edgeCurve, curve, range.GetHigh());
  VyrVertex* startVertex = MakeIsolateVertex(body, start);
  VyrVertex* endVertex = MakeIsolateVertex(body, end);
  VyrEdge* edge = body->CreateEdge(edgeCurve, 1);
  // The signs must agree with the order of the points: 1 for the low end, -1 for the high end.
  // Each vertex is tied to the edge through its point on the edge curve.
  edge->AddBoundingCell(startVertex, 1, start);
  edge->AddBoundingCell(endVertex, -1, end);
  return edge;
}

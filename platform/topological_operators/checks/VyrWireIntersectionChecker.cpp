/*
 * Finds edges of wires that cross themselves or each other. FindCrossings gathers the edges of all
 * wires of the body, or of the one or two wires given, finds close pairs through a box tree and
 * reports the contacts; a true answer from Report ends the search. MakePlaces follows once the
 * search is over. VyrHasCrossing wraps one such run for callers who need only a yes or no.
 */
#include "VyrWireIntersectionChecker.h"

#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCellCrossings.h"
#include "VyrEdge.h"
#include "VyrMathBox.h"
#include "VyrSelfCrossing.h"
#include "VyrTolerance.h"
#include "VyrWire.h"

int VyrWireIntersectionChecker::RunOperator() {
  diagnoses_.clear();
  FindCrossings();
  MakePlaces();
  return 0;
}

void VyrWireIntersectionChecker::FindCrossings() {
  VyrListPtrVyrDomain wires{first_};
  if (second_) wires.Append(second_);
  // Without a first wire the list is rebuilt from the whole body, and a second wire given alone is
  // ignored.
  if (!first_) {
    wires.RemoveAll();
    body_->GetAllDomains(wires, 1, 1);
  }
  VyrListPtrVyrCell edges;
  // Runs parallel to edges, but edges counts from 1 while owners and boxes count from 0, hence the
  // shifts by one below.
  std::vector<const VyrDomain*> owners;
  for (const VyrDomain* const wire : wires) {
    for (int i = 1; i <= wire->GetNbCells(); ++i) {
      edges.Append(wire->GetCell(i));
      owners.push_back(wire);
    }
  }
  std::vector<VyrMathBox> boxes(edges.Size());
  for (int i = 1; i <= edges.Size(); ++i) edges[i]->GetBoundingBox(boxes[i - 1]);
  const VyrBoxTree tree(boxes);
  // With two different wires only crossings between them matter, so self-crossings and pairs
  // within one wire are skipped.
  const bool asksBetween = first_ && second_ && first_ != second_;
  for (int i = 0; i < edges.Size(); ++i) {
    VyrCell* const edge = edges[i + 1];
    if (!asksBetween && VyrFindSelfCrossing(static_cast<VyrEdge*>(edge)) &&
        Report(VyrCheckDiagnosis::kCrossingEdges, edge, edge, "edge that crosses itself",
               VyrCheckDiagnosis::kSelfCrossing)) {
      return;
    }
    for (const int near : tree.Find(boxes[i], edge->GetTolerance().GetResolution())) {
      VyrCell* const other = edges[near + 1];
      // Each pair is looked at once: 2 and 5 are compared when i is 2 and passed over when i is 5.
      // An edge gathered twice is not compared with itself.
      if (near <= i || other == edge || (asksBetween && owners[i] == owners[near])) continue;
      const auto contact = VyrFindContact(edge, other);
      if (contact && Report(VyrCheckDiagnosis::kCrossingEdges, edge, other, "edges that cross", *contact)) return;
    }
  }
}

VyrWireIntersectionChecker* VyrCreateWireIntersectionChecker(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wires) {
  return wires ? new VyrWireIntersectionChecker(factory, data, wires) : nullptr;
}

bool VyrHasCrossing(VyrBody* wires, VyrSoftwareConfiguration* configuration, VyrDomain* wire) {
  // Built without a journal, so the check leaves no record with the caller.
  VyrTopData silent(configuration);
  VyrWireIntersectionChecker checker(wires->GetFactory(), &silent, wires);
  checker.SetWiresToCheck(wire, nullptr);
  checker.Run();
  return checker.GetLogicalResult();
}

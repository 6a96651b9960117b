/*
 * Makes a copy of a body that is split along a cutting body, and clears the records of the split
 * again. The links from cutting to body are active just while the duplicator runs; after that the
 * shells of the copy are disconnected. The copy keeps its disconnect records until it is passed to
 * VyrForgetParting.
 */
#include "VyrPartedCopy.h"

#include "VyrAllDomainsOf.h"
#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopCutting.h"
#include "VyrTopData.h"
#include "VyrTopologicalOperator.h"

VyrBody* VyrMakePartedCopy(VyrBody* body, VyrBody* cutting, VyrTopData* data) {
  VyrGeoFactory* const factory = body->GetFactory();
  VyrBody* const copy = factory->CreateBody();
  // Mode 0 switches the links to this body on; the 1 passed further down switches them off, on the
  // normal path and after an exception.
  VyrTopCutting::ActivateCutting(cutting, body, 0);
  try {
    const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(copy->CreateSmartDuplicator(body, data));
    duplicator->TransferTouch(1);
    duplicator->Run();
    VyrTopCutting::ActivateCutting(cutting, body, 1);
    VyrTopologicalOperator cutter(factory, data, copy);
    for (VyrShell* const shell : VyrAllDomainsOf<VyrShell>(copy)) cutter.DisconnectShell(shell);
  } catch (...) {
    VyrTopCutting::ActivateCutting(cutting, body, 1);
    factory->Remove(copy);
    throw;
  }
  return copy;
}

void VyrForgetParting(VyrBody* parted) {
  VyrTopologicalOperator cleaner(parted->GetFactory(), nullptr, parted);
  for (VyrShell* const shell : VyrAllDomainsOf<VyrShell>(parted)) cleaner.CleanDisconnectInfo(shell);
}

void VyrReportMeeting(const VyrListPtrVyrCell& cells, const VyrListPtrVyrBody& bodies, VyrKroJournalList& journal) {
  for (VyrCell* const cell : cells) {
    VyrListPtrVyrGeometry origins;
    journal.FindFirsts(cell, origins, 1);
    const bool wasThere = std::ranges::any_of(bodies, [&](const VyrBody* body) { return cell->IsIn(body); });
    // A cell that the journal can trace, or that one of the bodies held already, needs no creation
    // record.
    if (origins.Size() || wasThere) continue;
    VyrListPtrVyrCell carriers;
    for (VyrBody* const body : bodies) cell->GetLyingOnCells(body, carriers);
    journal.ReportCreation(VyrListPtrVyrGeometry(carriers), cell);
  }
}

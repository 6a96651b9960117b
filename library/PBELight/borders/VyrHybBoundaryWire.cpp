/*
 * Reduces an open wire to its end vertices, each placed in a vertex domain of its own in the
 * target body. Without a chosen vertex both ends stay; with one, only the end nearer to it does.
 * The edges of the wire and an end that is not kept are reported as deleted, so the journal
 * accounts for both ends either way.
 */
#include "VyrHybBoundaryWire.h"

#include "NewTopoProtectedUtilities.h"
#include "VyrBody.h"
#include "VyrHybErrors.h"
#include "VyrKroOutput.h"
#include "VyrOperatorIds.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

VyrHybBoundaryWire::VyrHybBoundaryWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body, VyrDomain* wire,
                                       VyrCell* vertex, VyrHybPropagateMode mode)
    : VyrExtHybBoundary(factory, topData, body, wire, vertex, mode) {
  SetOperatorId(VyrOperatorId_TopBoundaryWire.c_str());
  DumpInputBody(" --- Dump Input Body in VyrHybBoundaryWire ---");
}

const VyrString* VyrHybBoundaryWire::GetOperatorId() {
  return &VyrOperatorId_TopBoundaryWire;
}

int VyrHybBoundaryWire::RunOperator() {
  RefuseAfterRun();
  VyrDomain* const wire = GetDomainToProceed();
  if (!wire || wire->GetDimension() != 1) throw VyrUnexpectedHybInput("the domain must be a wire");
  VyrVertex *start = nullptr, *end = nullptr;
  wire->GetExtremities(start, end);
  VyrCell* const selecting = GetCellToPropagate();
  if (!start || !end || (selecting && selecting->GetDimension() != 0)) {
    throw VyrUnexpectedHybInput("the wire is closed, or the chosen cell is no vertex");
  }
  bool keepsStart = true, keepsEnd = true;
  if (selecting) {
    const VyrMathPoint at = static_cast<VyrVertex*>(selecting)->GetMathPoint();
    // The comparison is strict, so a tie keeps the end vertex. With the chosen point 0 from the
    // start and 5 from the end, 5 > 0 keeps the start.
    keepsStart = end->GetMathPoint().DistanceTo(at) > start->GetMathPoint().DistanceTo(at);
    keepsEnd = !keepsStart;
  }

  for (int i = 1; i <= wire->GetNbCells(); ++i) ReportDeletionOnElem(wire->GetCell(i), nullptr);
  keepsStart ? KeepEnd(start) : ReportDeletionOnElem(start, nullptr);
  keepsEnd ? KeepEnd(end) : ReportDeletionOnElem(end, nullptr);
  if (IsDumpLongActive()) {
    VyrKroOutput::GetOut() << " --- Dump Target Body avant sortie du Run() ---\n";
    NewTopoProtectedUtilities::HomeMadeDump(GetTargetBody());
  }
  FinishRun();
  return 0;
}

// Builds the domain and reports the vertex as kept in one step, so that body and journal agree.
void VyrHybBoundaryWire::KeepEnd(VyrVertex* end) {
  VyrDomain* const domain = GetTargetBody()->CreateVertexDomain();
  domain->AddCell(end);
  GetTargetBody()->AddDomain(domain);
  ReportKeepOnElem(end, nullptr);
}

/*
 * Gives modelling code a common way to run topological operators, to remember the last error with
 * its cells, and to show where an error lies. For the last, it wraps cells in small bodies that a
 * diagnosis can hold as its location.
 */
#include "VyrGMBaseInfra.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrDomain.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroDiagnosis.h"
#include "VyrTopOperator.h"

VyrGMBaseInfra::VyrGMBaseInfra(VyrGeoFactory& factory, VyrSoftwareConfiguration* configuration)
    : factory_(factory), configuration_(configuration) {}

VyrGMBaseInfra::~VyrGMBaseInfra() = default;

void VyrGMBaseInfra::RunTopOperator(VyrTopOperator* op, VyrBody*& result, VyrqmoContext*, bool, bool) {
  result = nullptr;
  if (VyrIsMissing({op})) return;
  op->Run();
  result = op->GetResult();
}

void VyrGMBaseInfra::RunTopOperatorWithoutResult(VyrTopOperator* op, VyrqmoContext*, bool) {
  if (!VyrIsMissing({op})) op->Run();
}

void VyrGMBaseInfra::SetLastError(const VyrError& error, const VyrListPtrVyrCell& cells, int) {
  // A clone is kept because the caller's error may end with its catch block.
  lastError_ = error.Clone();
  cellsOfLastError_ = cells;
}

// Returns 0 once the location is set and 1 otherwise. Each usable cell gets a body of its own: of
// three cells with one deleted, two bodies result.
int VyrGMBaseInfra::SetLocationToError(VyrSoftwareConfiguration*, VyrGeoFactory* factory, VyrKroDiagnosis* diagnosis,
                                       const VyrListPtrVyrCell& cells, void*, void*) {
  if (VyrIsMissing({factory, diagnosis}) || !cells.Size()) return 1;
  VyrListPtrVyrBody bodies;
  try {
    for (VyrCell* const cell : cells) {
      if (!cell || cell->IsDeleted()) continue;
      VyrBody* const body = factory->CreateBody();
      // Listed before it is filled, so the handler below also removes a body whose filling failed
      // halfway.
      bodies.Append(body);
      VyrDomain* const domain = body->CreateDomain(cell->GetDimension());
      body->AddDomain(domain);
      domain->AddCell(cell);
      body->Completed();
    }
  } catch (const VyrError&) {
    for (VyrBody* const body : bodies) factory->Remove(body);
    return 1;
  }
  if (!bodies.Size()) return 1;
  diagnosis->SetLocation(bodies);
  return 0;
}

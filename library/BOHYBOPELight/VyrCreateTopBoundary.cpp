/*
 * Builds the operator for the border of one domain. The domain is given or taken from the body,
 * and its own dimension, not that of the whole body, selects the shell or wire extension.
 */
#include "VyrCreateTopBoundary.h"
#include "HybridFactoryFrame.h"
#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrErrors.h"
#include "VyrHybBoundary.h"
#include "VyrHybBoundaryShell.h"
#include "VyrHybBoundaryWire.h"
#include "VyrWithReason.h"

VyrHybBoundary* VyrCreateTopBoundary(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body, VyrDomain* domain,
                                     VyrCell* cell, VyrHybPropagateMode mode) {
  if (!factory || !topData || !body) throw VyrTopOpInError(1, "TopOpInNullProfileBody");
  VyrCheckHybridInputs("VyrCreateTopBoundary", {body});
  // Without a given domain the choice must be unambiguous: a body with 0 or 2 domains is refused,
  // one with a single domain passes.
  if (!domain && body->GetNbDomains() != 1) {
    throw VyrWithReason(VyrTopOpInError(23, "TopOpInInvalidBodySize"),
                        "the body has not just one domain: say which one's border is meant");
  }
  // Domains are counted from 1.
  if (!domain) domain = body->GetDomain(1);
  std::unique_ptr<VyrExtHybBoundary> extension;
  if (domain->GetDimension() == 2) {
    extension = std::make_unique<VyrHybBoundaryShell>(factory, topData, body, domain, cell, mode);
  } else if (domain->GetDimension() == 1) {
    extension = std::make_unique<VyrHybBoundaryWire>(factory, topData, body, domain, cell, mode);
  } else {
    // Dimensions 0 and 3 both end here.
    VyrTopOpInError error(7, "TopOpInInvalidDimension");
    error.SetNLSParameters(2, "1 / 2", "only wires and shells have a border, volumes have none");
    throw error;
  }
  return new VyrHybBoundary(factory, topData, extension.release());
}

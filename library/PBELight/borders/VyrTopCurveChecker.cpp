/*
 * Creates the curve checker and hands its run over to the extension, which holds the topologies.
 */
#include "VyrTopCurveChecker.h"

#include "VyrExtTopCurveChecker.h"
#include "VyrKronull.h"

VyrTopCurveChecker* VyrTopCurveChecker::Create(VyrGeoFactory* factory, VyrTopData* topData,
                                               const VyrListPtrVyrTopology& topologies) {
  auto extension = std::make_unique<VyrExtTopCurveChecker>(topologies);
  // On refusal the unique_ptr frees the extension; release passes it on only after this test.
  if (!factory || !topData || !extension->HasTopologies()) return VyrKronull(), nullptr;
  return new VyrTopCurveChecker(factory, topData, 0, extension.release());
}

int VyrTopCurveChecker::RunOperator() {
  return RequireExtensible()->RunOperator();
}

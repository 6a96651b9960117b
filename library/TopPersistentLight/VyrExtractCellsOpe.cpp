/*
 * Forwards the calls on the public operator to its VyrExtractCellsImpl and holds no state of its
 * own, so options set here wait in the implementation until the run. The three makers share one
 * template, which checks the factory and the configuration, builds the implementation and wraps
 * the operator around it.
 */
#include "VyrExtractCellsOpe.h"

#include "VyrErrors.h"
#include "VyrExtractCellsImpl.h"

VyrExtractCellsOpe::VyrExtractCellsOpe(VyrGeoFactory* factory, const VyrTopData* data,
                                       VyrExtractCellsImpl* implementation)
    : VyrPersistentOperator(factory, data, implementation) {}

VyrExtractCellsImpl& VyrExtractCellsOpe::GetExtractCellsImpl() const {
  // The cast is not checked. It holds because the constructor accepts no other kind of
  // implementation.
  return static_cast<VyrExtractCellsImpl&>(*GetPersistentOperatorImpl());
}

void VyrExtractCellsOpe::SetComplementaryMode(unsigned char on) {
  GetExtractCellsImpl().SetComplementaryMode(on);
}
void VyrExtractCellsOpe::SetDomainsOrientationPriority(const VyrListPtrVyrDomain& domains) {
  GetExtractCellsImpl().SetDomainsOrientationPriority(domains);
}
void VyrExtractCellsOpe::SetVolumicResult(unsigned char on) {
  GetExtractCellsImpl().SetVolumicResult(on);
}

int VyrExtractCellsOpe::Append(VyrBody* body, const VyrCellHashTable* cells, unsigned char complementary) {
  return GetExtractCellsImpl().Append(body, cells, complementary);
}
int VyrExtractCellsOpe::Append(VyrPersistentBody* body, const VyrCellHashTable* cells, unsigned char complementary) {
  return GetExtractCellsImpl().Append(body, cells, complementary);
}

int VyrExtractCellsOpe::GetInvertedCells(VyrListPtrVyrCell& cells) const {
  return GetExtractCellsImpl().GetInvertedCells(cells);
}

VyrExtKroReplay* VyrExtractCellsOpe::IsRecordable(short& major, short& minor) {
  return GetExtractCellsImpl().IsRecordable(major, minor);
}

// ---- Makers

namespace {

template <class... Inputs>
VyrExtractCellsOpe* Make(VyrGeoFactory* factory, const VyrTopData* topData, Inputs&&... inputs) {
  if (!factory || !topData || !topData->GetSoftwareConfiguration()) throw VyrqmoCreateInvalidInternalDataError();
  // The types of the inputs choose the constructor: a body with a table, a body with a list, or a
  // mode with an infrastructure.
  auto implementation = std::make_unique<VyrExtractCellsImpl>(factory, topData->GetSoftwareConfiguration(), inputs...);
  // With release the implementation passes to the operator, and the local pointer no longer
  // deletes it.
  return new VyrExtractCellsOpe(factory, topData, implementation.release());
}

}  // namespace

// A maker that takes a body always means the basic mode.
VyrExtractCellsOpe* VyrCreateExtractCellsOpe(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                             const VyrCellHashTableKro& cells) {
  return Make(factory, topData, body, cells);
}

VyrExtractCellsOpe* VyrCreateExtractCellsOpe(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                             const VyrListPtrVyrCell& cells) {
  return Make(factory, topData, body, cells);
}

// In the basic mode an operator made this way still needs one Append, with a body and its cells,
// before it can run.
VyrExtractCellsOpe* VyrCreateExtractCellsOpe(VyrGeoFactory* factory, VyrTopData* topData, EfficiencyMode mode,
                                             VyrPersistentCellInfra* infra) {
  return Make(factory, topData, mode, infra);
}

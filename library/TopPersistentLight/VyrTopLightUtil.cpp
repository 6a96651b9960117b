#include "VyrTopLightUtil.h"

#include "VyrCreateTopAssemble.h"
#include "VyrErrors.h"
#include "VyrExtHybAssemble.h"
#include "VyrGMMorphantUtilities.h"
#include "VyrHashTable.h"
#include "VyrHybAssemble.h"
#include "VyrKroJournalList.h"
#include "VyrPersistentCellInfra.h"
#include "VyrqmoPersistentContext.h"

namespace {

VyrGeoFactory* GetFactory(const VyrqmoPersistentContext& context) {
  VyrGeoFactory* const factory = context.GetFactory(1);
  if (!factory) throw VyrqmoCreateInvalidInternalDataError();
  return factory;
}

}  // namespace

VyrPersistentBody* VyrTopLightUtil::CallAssembleShell(const VyrListPtrVyrPersistentBody& bodies,
                                                      VyrqmoPersistentContext& context, unsigned char simplifies,
                                                      const double* tolerance, unsigned char volumeCreation,
                                                      unsigned char allowsNonManifold) {
  if (!bodies.Size()) return nullptr;
  VyrGeoFactory* const factory = GetFactory(context);
  VyrPersistentCellInfra& infrastructure = context.GetPersistentCellInfra();
  VyrListPtrVyrBody plain;
  for (const VyrPersistentBody* const body : bodies) {
    plain.Append(infrastructure.GetBodyFromPersistentBody(body));
    if (!plain[plain.Size()]) throw VyrqmoCreateInvalidInternalDataError();
  }
  VyrKroJournalList journal(context.GetSoftwareConfiguration());
  VyrTopData data(context.GetSoftwareConfiguration(), &journal);
  try {
    const std::unique_ptr<VyrHybAssemble> join(VyrCreateNewTopAssemble(factory, &data, &plain));
    if (!join) return nullptr;
    if (simplifies) join->SetSimplifyMode(1);
    if (tolerance) join->SetTolerance(*tolerance);
    if (volumeCreation) join->SetVolumeCreationMode(volumeCreation);
    if (allowsNonManifold) SetNonManifoldAllowed(join.get(), 2);
    return infrastructure.RunTopOperator(join.get(), bodies, context, nullptr, false, false, false);
  } catch (const VyrError&) {
    return nullptr;
  }
}

int VyrTopLightUtil::AddToHashTable(const VyrListPtrVyrCell& cells, VyrCellHashTable& table) {
  const int before = table.Size();
  table.Insert(cells);
  return table.Size() - before;
}

VyrPersistentBody* VyrTopLightUtil::CreatePersistentBodyByMergingPersistentBodyList(
    const VyrListPtrVyrPersistentBody& bodies, VyrqmoPersistentContext& context, unsigned char merge,
    const VyrPGMDRepBehavior* behavior) {
  if (bodies.Size() < 2) return bodies[1];
  VyrPersistentCellInfra& infrastructure = context.GetPersistentCellInfra();
  VyrListPtrVyrBody plain;
  VyrRawCollint numbers;
  for (const VyrPersistentBody* const body : bodies) {
    plain.Append(infrastructure.GetBodyFromPersistentBody(body));
    numbers.Append(1);
  }
  VyrSoftwareConfiguration* const configuration = context.GetSoftwareConfiguration();
  VyrBody* const merged = VyrGMMorphantUtilities::CreateNewBodyByMergingBodyList(plain, configuration, merge, behavior);
  if (!merged) return nullptr;
  VyrKroJournalList journal(configuration);
  return infrastructure.CreatePersistentBodyFromJournal(merged, bodies, numbers, &journal, true, false, true);
}

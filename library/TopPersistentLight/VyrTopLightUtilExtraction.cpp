#include "VyrBody.h"
#include "VyrExtractCellsOpe.h"
#include "VyrPersistentRunner.h"
#include "VyrTopLightUtil.h"

// Runners that take cells out of bodies.

namespace {

void SetOptions(VyrExtractCellsOpe& extraction, unsigned char complementary, const VyrListPtrVyrDomain* priority) {
  extraction.SetComplementaryMode(complementary);
  if (priority) extraction.SetDomainsOrientationPriority(*priority);
}

// The cells are a table or a list.
template <class Cells>
VyrPersistentBody* Extract(VyrPersistentBody* body, const Cells& cells, VyrqmoPersistentContext& context,
                           unsigned char complementary, const VyrListPtrVyrDomain* priority,
                           VyrKroJournalList* journal) {
  if (!body) return nullptr;
  VyrPersistentRunner runner(context, {body});
  runner.RequireFactory();
  VyrPersistentBody* const result = runner.Run([&] {
    VyrExtractCellsOpe* const extraction =
        runner.Own(VyrCreateExtractCellsOpe(runner.GetFactory(), runner.GetData(), runner.GetBody(1), cells));
    SetOptions(*extraction, complementary, priority);
    return runner.MakePersistent(extraction);
  });
  if (result) runner.GiveJournal(journal);
  return result;
}

template <class Cells>
VyrBody* Extract(VyrBody* body, const Cells& cells, VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                 unsigned char complementary, const VyrListPtrVyrDomain* priority, VyrKroJournalList* journal) {
  VyrRequire({factory});
  VyrRunnerFrame frame(configuration);
  VyrBody* const result = frame.Run([&] {
    VyrExtractCellsOpe* const extraction = frame.Own(VyrCreateExtractCellsOpe(factory, frame.GetData(), body, cells));
    SetOptions(*extraction, complementary, priority);
    return extraction->Run() == 0 ? extraction->GetResult(&frame.GetJournal()) : nullptr;
  });
  if (result) frame.GiveJournal(journal);
  return result;
}

}  // namespace

VyrPersistentBody* VyrTopLightUtil::CallExtractCells(VyrPersistentBody* body, const VyrCellHashTableKro& cells,
                                                     VyrqmoPersistentContext& context, unsigned char complementary,
                                                     const VyrListPtrVyrDomain* priority, VyrKroJournalList* journal) {
  return Extract(body, cells, context, complementary, priority, journal);
}

VyrPersistentBody* VyrTopLightUtil::CallExtractCells(VyrPersistentBody* body, const VyrListPtrVyrCell& cells,
                                                     VyrqmoPersistentContext& context, unsigned char complementary,
                                                     const VyrListPtrVyrDomain* priority, VyrKroJournalList* journal) {
  return Extract(body, cells, context, complementary, priority, journal);
}

VyrPersistentBody* VyrTopLightUtil::CallFastExtractCells(VyrPersistentBody* body, const VyrCellHashTable& cells,
                                                         VyrqmoPersistentContext& context, unsigned char,
                                                         unsigned char complementary, VyrKroJournalList* journal) {
  if (!body) return nullptr;
  VyrPersistentRunner runner(context, {body});
  runner.RequireFactory();
  VyrPersistentBody* const result = runner.Run([&] {
    VyrExtractCellsOpe* const extraction =
        runner.Own(VyrCreateExtractCellsOpe(runner.GetFactory(), runner.GetData(), FAST_EXTRACT, &runner.GetInfra()));
    extraction->Append(body, &cells, complementary);
    VyrPersistentBody* extracted = nullptr;
    runner.GetInfra().RunSameInfraOperator(extraction, extracted, context, false);
    return extracted;
  });
  if (result) runner.GiveJournal(journal);
  return result;
}

VyrBody* VyrTopLightUtil::CallExtractCells(VyrBody* body, const VyrListPtrVyrCell& cells, const VyrqmoContext& context,
                                           unsigned char complementary, const VyrListPtrVyrDomain* priority,
                                           VyrKroJournalList* journal) {
  if (!body) return nullptr;
  return Extract(body, cells, context.GetFactory(1), context.GetSoftwareConfiguration(), complementary, priority,
                 journal);
}

VyrBody* VyrTopLightUtil::CallExtractCells(VyrSoftwareConfiguration* configuration, VyrBody* body,
                                           const VyrCellHashTableKro& cells, unsigned char complementary,
                                           const VyrListPtrVyrDomain* priority, VyrKroJournalList* journal) {
  if (!body || !configuration) return nullptr;
  return Extract(body, cells, body->GetFactory(), configuration, complementary, priority, journal);
}

VyrBody* VyrTopLightUtil::CallFastAssemble(VyrListPtrVyrBody& bodies, VyrqmoPersistentContext& context) {
  if (!bodies.Size()) return nullptr;
  VyrRequire({context.GetFactory(1)});
  VyrPersistentCellInfra& infrastructure = context.GetPersistentCellInfra();
  VyrRunnerFrame frame(context.GetSoftwareConfiguration());
  return frame.Run([&] {
    VyrExtractCellsOpe* const extraction =
        frame.Own(VyrCreateExtractCellsOpe(context.GetFactory(1), frame.GetData(), FAST_EXTRACT, &infrastructure));
    std::vector<std::unique_ptr<VyrCellHashTable>> faces;  // read by the run
    for (VyrBody* const body : bodies) {
      VyrRequire({body});
      faces.emplace_back(body->CreateCellTable(2));
      extraction->Append(body, faces.back().get(), false);
    }
    VyrPersistentBody* all = nullptr;
    infrastructure.RunSameInfraOperator(extraction, all, context, false);
    return infrastructure.GetBodyFromPersistentBody(all);
  });
}

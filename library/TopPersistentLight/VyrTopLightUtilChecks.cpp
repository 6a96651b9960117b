#include <list>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCheckerBody.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGMMorphantUtilities.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrKroJournalList.h"
#include "VyrPersistentCellInfra.h"
#include "VyrTopLightUtil.h"
#include "VyrqmoJournalUtil.h"
#include "VyrqmoPersistentContext.h"

namespace {

enum Mode : int { kExhaustive = 1, kCylindersOnly = 2 };

std::unique_ptr<VyrCheckerBody> MakeChecker(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                            VyrBody* body) {
  if (!factory || !configuration || !body) throw VyrqmoCreateInvalidInternalDataError();
  VyrTopData data(configuration);
  return std::unique_ptr<VyrCheckerBody>(VyrCreateBodyChecker(factory, &data, body, nullptr));
}

enum class Answer { kUnsound, kSound, kInterrupted };

template <class Run>
Answer Check(VyrCheckerBody& checker, VyrListPtrVyrCell* invalid, const Run& run) {
  try {
    run();
  } catch (const VyrError& error) {
    const bool isInterrupted = error.GetMsgId() == std::string("MathInteruptedOperator_ERR_110");
    return isInterrupted ? Answer::kInterrupted : Answer::kUnsound;
  }
  if (checker.GetLogicalResult()) return Answer::kSound;
  if (invalid) checker.GetInvalidIntersections(*invalid);
  return Answer::kUnsound;
}

// What a journal reports as created or modified; at today's level only the faces.
VyrListPtrVyrCell FindChangedCells(VyrKroJournalList* journal, const VyrSoftwareConfiguration* configuration) {
  VyrListPtrVyrCell cells;
  VyrqmoJournalUtil::ResultCellListFromCreationOrModification(journal, cells);
  if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_AreGeometricalyEqual_Level2)) return cells;
  VyrListPtrVyrFace faces;
  VyrGMMorphantUtilities::GetFaces(cells, faces);
  return faces;
}

void RemoveAllButCylinders(VyrListPtrVyrCell& cells) {
  VyrListPtrVyrCell others;
  for (VyrCell* const cell : cells) {
    const auto* const face = VyrAs<VyrFace>(cell);
    const VyrSurface* const surface = face ? face->GetBasicSurface() : nullptr;
    if (surface && !surface->IsATypeOf(VyrCylinder::kTypeId)) others.Append(cell);
  }
  cells.Remove(others);
}

}  // namespace

unsigned char VyrTopLightUtil::CallBodyChecker(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                               VyrBody* body, VyrBody* previous, VyrKroJournalList* journal,
                                               VyrListPtrVyrCell* invalid) {
  const std::unique_ptr<VyrCheckerBody> checker = MakeChecker(factory, configuration, body);
  VyrListPtrVyrCell changed;
  if (previous) {
    checker->SetPreviousValidBody(previous);
  } else if (journal) {
    VyrqmoJournalUtil::ResultCellListFromCreationOrModification(journal, changed);
    checker->SetCellsToCheck(&changed);
  } else {
    throw VyrqmoCreateInvalidInternalDataError();
  }
  checker->SetExhaustiveCheck(invalid != nullptr);
  return Check(*checker, invalid, [&] { checker->Run(); }) != Answer::kUnsound;
}

unsigned char VyrTopLightUtil::CallBodyChecker_DebugMode(VyrGeoFactory* factory,
                                                         VyrSoftwareConfiguration* configuration, VyrBody* body) {
  const std::unique_ptr<VyrCheckerBody> checker = MakeChecker(factory, configuration, body);
  return Check(*checker, nullptr, [&] { checker->Run(); }) != Answer::kUnsound;
}

unsigned char VyrTopLightUtil::CheckResultWithAutoCheck(VyrPersistentBody* result, VyrPersistentBody* input,
                                                        VyrqmoPersistentContext& context, VyrListPtrVyrCell& cells,
                                                        VyrListPtrVyrCell* invalid) {
  if (!result || !input || !cells.Size()) return 1;
  const VyrPersistentCellInfra& infrastructure = context.GetPersistentCellInfra();
  const std::unique_ptr<VyrCheckerBody> checker = MakeChecker(context.GetFactory(1), context.GetSoftwareConfiguration(),
                                                              infrastructure.GetBodyFromPersistentBody(result));
  checker->SetCellsToCheck(&cells);
  checker->SetExhaustiveCheck(invalid != nullptr);
  const auto run = [&] { context.GetPersistentCellInfra().RunTopOperatorWithoutResult(checker.get(), &context, true); };
  return Check(*checker, invalid, run) != Answer::kUnsound;
}

unsigned char VyrTopLightUtil::CheckResultWithAutoCheck(VyrPersistentBody* result, VyrPersistentBody* input,
                                                        VyrqmoPersistentContext& context, VyrListPtrVyrCell* invalid,
                                                        int mode, VyrListPtrVyrFace* onlyFaces) {
  if (!result) return 1;
  VyrSoftwareConfiguration* const configuration = context.GetSoftwareConfiguration();
  const bool isConfigured = VyrIsAtLevel(configuration, VyrKroVersionLevel_AllKro_DeploySoftwareConfigurationV2);
  VyrKroJournalList journal(isConfigured ? configuration : nullptr);
  VyrListPtrVyrPersistentBody inputs{input};
  context.GetPersistentCellInfra().FillKroJournal(result, &journal, &inputs, nullptr, false);
  return CheckResultWithAutoCheck(result, input, &journal, context, invalid, mode, onlyFaces);
}

unsigned char VyrTopLightUtil::CheckResultWithAutoCheck(VyrPersistentBody* result, VyrPersistentBody* input,
                                                        VyrKroJournalList* journal, VyrqmoPersistentContext& context,
                                                        VyrListPtrVyrCell*& invalid, int mode,
                                                        VyrListPtrVyrFace* onlyFaces) {
  if (!result || !input) throw VyrqmoCreateInvalidInternalDataError();
  VyrSoftwareConfiguration* const configuration = context.GetSoftwareConfiguration();
  VyrListPtrVyrCell cells = FindChangedCells(journal, configuration);
  if (mode == kCylindersOnly) RemoveAllButCylinders(cells);
  if (onlyFaces) cells.Intersection(*onlyFaces, cells);
  VyrListPtrVyrFace faces;
  VyrGMMorphantUtilities::GetFaces(cells, faces);
  if (!faces.Size()) return 1;

  VyrPersistentCellInfra& infrastructure = context.GetPersistentCellInfra();
  const std::unique_ptr<VyrCheckerBody> checker =
      MakeChecker(context.GetFactory(1), configuration, infrastructure.GetBodyFromPersistentBody(result));
  checker->SetPreviousValidBody(infrastructure.GetBodyFromPersistentBody(input));

  VyrListPtrVyrPersistentFace identities;
  infrastructure.GetListOfPersistentFacesInContainer(faces, identities, result);
  VyrListPtrVyrCell unchanged;
  std::list<VyrListPtrVyrCell> told;  // lives until the check has run
  for (VyrPersistentFace* const identity : identities) {
    VyrListPtrVyrFace before, after;
    infrastructure.GetListOfPersistentFacesRepresentationByModificationAncestors(input, {identity}, before);
    infrastructure.GetPersistentFaceRepresentation(result, identity, after);
    if (!before.Size() || !after.Size()) continue;
    // One face that stands for several counts as often.
    if (before.Size() == 1 || after.Size() == 1) {
      if (VyrqmoJournalUtil::AreGeometricalyEqual(before[1], after[1], context.GetFactory(1), configuration)) {
        unchanged.Append(after[1]);
        continue;
      }
      while (before.Size() < after.Size()) before.Append(before[1]);
      while (after.Size() < before.Size()) after.Append(after[1]);
    }
    told.emplace_back(before);
    told.emplace_back(after);
    checker->AddCorrespondenceOldCellsNewCells(&*std::prev(told.end(), 2), &told.back());
  }
  cells.Remove(unchanged);
  if (!cells.Size()) return 1;

  checker->SetCellsToCheck(&cells);
  checker->SetExhaustiveCheck(mode == kExhaustive);
  checker->RequireExtensible()->SetParentProgressBar(context.CreateAChildProgressBar(0, 100));
  const auto run = [&] { infrastructure.RunTopOperatorWithoutResult(checker.get(), &context, true); };
  const Answer answer = Check(*checker, invalid, run);
  if (answer == Answer::kInterrupted) context.SetInterruptionRequested(true);
  return answer != Answer::kUnsound;
}

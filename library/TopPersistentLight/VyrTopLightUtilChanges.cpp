#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCreateFlexibleOperators.h"
#include "VyrCreateTopHealOperator.h"
#include "VyrFace.h"
#include "VyrGMMorphantUtilities.h"
#include "VyrIPGMTopExtractFace.h"
#include "VyrIsAtLevel.h"
#include "VyrKroOutput.h"
#include "VyrPersistentRunner.h"
#include "VyrRemoveFacesInShell.h"
#include "VyrShell.h"
#include "VyrTopFlexiblePlus.h"
#include "VyrTopGeoSimplify.h"
#include "VyrTopHealOperator.h"
#include "VyrTopLightUtil.h"
#include "VyrTopSewSkin.h"
#include "VyrTransfoManager.h"
#include "VyrqmoJournalUtil.h"

// Runners that change persistent bodies, or copy them.

VyrPersistentBody* VyrTopLightUtil::CallSew(VyrPersistentBody* body, VyrPersistentBody* skin, unsigned char,
                                            VyrqmoPersistentContext& context) {
  VyrRequire({body, skin});
  VyrPersistentRunner runner(context, {body, skin});
  return runner.Run([&]() -> VyrPersistentBody* {
    VyrTopSewSkin* const sewing =
        runner.Own(VyrCreateSewSkin(runner.GetFactory(), runner.GetData(), runner.GetBody(1), runner.GetBody(2)));
    if (!VyrIsAtLevel(context.GetSoftwareConfiguration(), VyrKroVersionLevel_GMMorphant_R419_05)) {
      return runner.MakePersistent(sewing);
    }
    VyrBody* sewn = nullptr;
    runner.GetInfra().RunTopOperatorWithoutCreatePersistentBody(sewing, sewn, context, false, false);
    if (!sewn) return nullptr;
    VyrGMMorphantUtilities::ChangeJournalInputBodyToCopyInput(runner.GetJournal(), skin, runner.GetInfra());
    return runner.GetInfra().CreatePersistentBodyFromJournalReportingCreationOrders({body, skin}, {1, 1},
                                                                                    &runner.GetJournal(), sewn, false);
  });
}

VyrPersistentBody* VyrTopLightUtil::CallFlexiblePlus(VyrPersistentBody* body, VyrListPtrVyrPersistentFace& faces,
                                                     VyrMathTransformation& transformation,
                                                     VyrqmoPersistentContext& context, VyrListPtrVyrFace* plainFaces) {
  if (!body) return nullptr;
  VyrPersistentRunner runner(context, {body});
  VyrListPtrVyrFace moved;
  if (faces.Size()) {
    runner.GetInfra().GetListOfPersistentFacesRepresentation(body, faces, moved);
  } else if (plainFaces) {
    moved = *plainFaces;
  }
  if (!moved.Size() || !runner.HasBodies()) return nullptr;
  VyrPersistentBody* const result = runner.Run([&] {
    VyrTopFlexiblePlus* const flexible =
        runner.Own(VyrCreateFlexiblePlusOperator(runner.GetFactory(), runner.GetData(), runner.GetBody(1)));
    flexible->SetFacesTransfo(moved, transformation, nullptr);
    return runner.MakePersistent(flexible);
  });
  if (runner.HasFailed()) VyrKroOutput::GetOut() << "QMO ERROR : VyrTopFlexiblePlus failed\n";
  return result;
}

VyrPersistentBody* VyrTopLightUtil::CallGeoSimplify(VyrPersistentBody* body, VyrqmoPersistentContext& context) {
  VyrPersistentRunner runner(context, {body});
  if (!runner.HasBodies() || !runner.GetFactory()) return nullptr;
  VyrPersistentBody* const result = runner.Run([&] {
    return runner.MakePersistent(
        runner.Own(VyrCreateTopGeoSimplify(runner.GetFactory(), runner.GetData(), runner.GetBody(1))));
  });
  if (runner.HasFailed()) VyrKroOutput::GetOut() << "QMO ERROR : VyrTopGeoSimplify failed\n";
  return result;
}

VyrPersistentBody* VyrTopLightUtil::CallHealingTopo(VyrPersistentBody* body, VyrqmoPersistentContext& context,
                                                    VyrKroJournalList* journal, VyrTopHealOperator** healing) {
  VyrPersistentRunner runner(context, {body});
  runner.RequireFactory();
  VyrTopHealOperator* heal = nullptr;
  VyrPersistentBody* const result = runner.Run(
      [&] {
        runner.RequireBodies();
        VyrBody* const plain = runner.GetBody(1);
        VyrListPtrVyrDomain domains;
        plain->GetAllDomains(domains);
        VyrShell* const only = domains.Size() == 1 ? VyrAs<VyrShell>(domains[1]) : nullptr;
        heal = runner.Own(only ? VyrCreateTopologicalHealing(runner.GetFactory(), runner.GetData(), plain, only)
                               : VyrCreateTopHealOperator(runner.GetFactory(), runner.GetData(), plain));
        heal->SetGlobalHealing(false);
        heal->SetSharpAndSmoothMode();
        heal->SetExternalDataMode();
        heal->SetFrsLevel(1);
        return runner.MakePersistent(heal);
      },
      journal);
  if (healing) {
    *healing = heal;
    runner.Release();
    // The journal ends here.
    if (heal) heal->SetJournal(nullptr);
  }
  return result;
}

VyrPersistentBody* VyrTopLightUtil::CallRemoveFacesInShell(VyrPersistentBody* body, VyrListPtrVyrPersistentFace& faces,
                                                           VyrqmoPersistentContext& context,
                                                           VyrListPtrVyrFace* plainFaces,
                                                           unsigned char skipsManifoldCheck) {
  VyrPersistentRunner runner(context, {body});
  if (!runner.HasBodies()) return nullptr;
  VyrListPtrVyrFace removed;
  runner.GetInfra().GetListOfPersistentFacesRepresentation(body, faces, removed);
  if (plainFaces) removed.Append(*plainFaces);
  if (!removed.Size()) return body;
  runner.RequireFactory();
  const VyrListPtrVyrCell cells = removed;
  auto* const removal =
      runner.Own(new VyrRemoveFacesInShell(runner.GetFactory(), runner.GetData(), runner.GetBody(1), &cells));
  if (skipsManifoldCheck) removal->SetCheckManifold(0);
  return runner.MakePersistent(removal);
}

VyrPersistentBody* VyrTopLightUtil::CallTopExtractFace(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                       VyrqmoPersistentContext& context,
                                                       const VyrListPtrVyrPersistentBody& inputs,
                                                       VyrListPtrVyrCell* faces, unsigned char keepsIdentities,
                                                       VyrBodyFreezeMode freezeMode) {
  VyrRequire({factory, configuration});
  if (!faces || !faces->Size()) return nullptr;
  VyrRunnerFrame frame(configuration);
  return frame.Run([&]() -> VyrPersistentBody* {
    const auto release = [](VyrIPGMTopExtractFace* itf) { itf->Release(); };
    const std::unique_ptr<VyrIPGMTopExtractFace, decltype(release)> extraction(
        VyrPGMCreateTopExtractFace(factory, frame.GetData(), faces, freezeMode), release);
    if (!extraction) return nullptr;
    if (faces->Size() > 1) extraction->OneBody();
    extraction->Run();
    VyrBody* const skin = extraction->GetResult();
    if (!skin) return nullptr;
    VyrRawCollint orders;
    for (int i = 1; i <= inputs.Size(); ++i) orders.Append(0);
    VyrKroJournalList changed(configuration);
    if (keepsIdentities) {
      VyrqmoJournalUtil::ChangeJournalType1ToType2(&frame.GetJournal(), VyrKroJournal::Creation,
                                                   VyrKroJournal::Modification, &changed, true);
    }
    return context.GetPersistentCellInfra().CreatePersistentBodyFromJournalReportingCreationOrders(
        inputs, orders, keepsIdentities ? &changed : &frame.GetJournal(), skin, false);
  });
}

VyrPersistentBody* VyrTopLightUtil::CallTopExtractFace(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                       VyrqmoPersistentContext& context, VyrPersistentBody* input,
                                                       VyrFace* face, unsigned char keepsIdentities,
                                                       VyrBodyFreezeMode freezeMode) {
  if (!face) return nullptr;
  VyrListPtrVyrCell faces{face};
  return CallTopExtractFace(factory, configuration, context, {input}, &faces, keepsIdentities, freezeMode);
}

int VyrTopLightUtil::CallTransfoManager(const VyrListPtrVyrPersistentBody& inputs,
                                        const VyrMathTransformation& transformation,
                                        const VyrqmoPersistentContext& context, VyrListPtrVyrPersistentBody& results,
                                        unsigned char reportsCreations, VyrKroJournalList** journals) {
  results.RemoveAll();
  if (journals) std::fill_n(journals + 1, inputs.Size(), nullptr);
  if (!inputs.Size()) return 0;
  constexpr int kFullCopies = 10;
  VyrPersistentCellInfra& infrastructure = context.GetPersistentCellInfra();
  VyrSoftwareConfiguration* const configuration = context.GetSoftwareConfiguration();
  VyrRunnerFrame frame(configuration);
  VyrTransfoManager manager(transformation, context.GetFactory(1), kFullCopies, configuration);
  frame.Run([&] {
    for (const VyrPersistentBody* const input : inputs) {
      if (VyrBody* const body = infrastructure.GetBodyFromPersistentBody(input)) manager.Add(body);
    }
    manager.Run();
    for (int i = 1; i <= inputs.Size(); ++i) {
      const VyrBody* const body = infrastructure.GetBodyFromPersistentBody(inputs[i]);
      if (!body) continue;
      auto* const image = VyrAs<VyrBody>(manager.ReadImage(body));
      VyrRequire({image});
      VyrKroJournalList journal(configuration);
      VyrListPtrVyrCell cells;
      infrastructure.GetExpectedCellsForReporting(inputs[i], cells);
      for (VyrCell* const cell : cells) {
        manager.WriteReport(cell, &journal, reportsCreations ? VyrKroJournal::Creation : VyrKroJournal::Modification);
      }
      journal.Tass();
      if (journals) journals[i] = journal.Duplicate(new VyrKroJournalList(configuration), 1);
      results.Append(infrastructure.CreatePersistentBodyFromJournalReportingCreationOrders({inputs[i]}, {1}, &journal,
                                                                                           image, false));
      VyrRequire({results[results.Size()]});
    }
    return 0;
  });
  if (!frame.HasFailed()) return 0;
  for (VyrPersistentBody* const result : results) infrastructure.RemovePersistentBody(result);
  results.RemoveAll();
  for (int i = 1; journals && i <= inputs.Size(); ++i) {
    if (journals[i]) journals[i]->Release();
    journals[i] = nullptr;
  }
  return 1;
}

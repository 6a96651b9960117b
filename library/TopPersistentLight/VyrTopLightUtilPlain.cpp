#include "SplitFactories.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCreateTopBoundary.h"
#include "VyrCreateTopIntersect.h"
#include "VyrCreateTopProject.h"
#include "VyrDistanceBodyBody.h"
#include "VyrFace.h"
#include "VyrHybAssemble.h"
#include "VyrHybBoundary.h"
#include "VyrHybIntersect.h"
#include "VyrHybProject.h"
#include "VyrHybSplit.h"
#include "VyrIsMissing.h"
#include "VyrPersistentRunner.h"
#include "VyrRemoveFacesInShell.h"
#include "VyrTopClashOperator.h"
#include "VyrTopLightUtil.h"
#include "VyrTopologicalOperator.h"

// Runners on plain bodies.

namespace {

VyrBody* RunOperator(VyrTopOperator* op) {
  op->Run();
  return op->GetResult();
}

// The inputs are two lists of cells or two bodies.
template <class Input>
double MeasureDistance(const Input& first, const Input& second, const VyrqmoContext& context) {
  VyrRequire({context.GetFactory(1)});
  VyrRunnerFrame frame(context.GetSoftwareConfiguration());
  const auto measure = [&] {
    auto* const distance = VyrCreateDistanceBodyBodyOp(context.GetFactory(1), frame.GetData(), first, second);
    if (!distance) return -1.0;
    frame.Own(distance)->Run();
    return distance->GetDistance();
  };
  return frame.Run(measure, nullptr, -5.0);
}

}  // namespace

VyrBody* VyrTopLightUtil::CallAssembleShell(const VyrListPtrVyrBody& bodies, VyrqmoPersistentContext& context,
                                            unsigned char simplifies, unsigned char volumeMode,
                                            VyrKroJournalList* journal) {
  if (!bodies.Size()) return nullptr;
  VyrRequire({context.GetFactory(1), context.GetSoftwareConfiguration()});
  VyrRunnerFrame frame(context.GetSoftwareConfiguration());
  return frame.Run(
      [&] {
        VyrListPtrVyrBody copy = bodies;
        VyrHybAssemble* const join = frame.Own(VyrCreateNewTopAssemble(context.GetFactory(1), frame.GetData(), &copy));
        if (simplifies) join->SetSimplifyMode(1);
        join->SetVolumeCreationMode(volumeMode);
        VyrBody* result = nullptr;
        context.GetPersistentCellInfra().RunTopOperatorWithoutCreatePersistentBody(join, result, context, false, false);
        return result;
      },
      journal);
}

unsigned char VyrTopLightUtil::CallClashFound(VyrBody* first, VyrBody* second, VyrqmoPersistentContext& context,
                                              VyrKroJournalList* journal) {
  if (!first || !second) return false;
  if (VyrIsMissing({context.GetFactory(1)})) return true;
  VyrRunnerFrame frame(context.GetSoftwareConfiguration());
  VyrTopClashOperator* const clash = VyrCreateTopClashOperator(context.GetFactory(1), frame.GetData(), first, second);
  if (!clash) return false;
  frame.Own(clash);
  clash->SetQuickAnswer(!journal);
  if (journal) clash->SetFreezeMode(0);
  context.GetPersistentCellInfra().RunTopOperatorWithoutResult(clash, &context, false);
  frame.GiveJournal(journal);
  return clash->IsClashing();
}

unsigned char VyrTopLightUtil::CallClashFound(const VyrPersistentBody* first, const VyrPersistentBody* second,
                                              VyrqmoPersistentContext& context) {
  const VyrPersistentCellInfra& infrastructure = context.GetPersistentCellInfra();
  return CallClashFound(infrastructure.GetBodyFromPersistentBody(first),
                        infrastructure.GetBodyFromPersistentBody(second), context, nullptr);
}

double VyrTopLightUtil::CallDistanceMin(const VyrListPtrVyrCell& first, const VyrListPtrVyrCell& second,
                                        const VyrqmoContext& context) {
  return first.Size() && second.Size() ? MeasureDistance(first, second, context) : -1;
}

double VyrTopLightUtil::CallDistanceMin(VyrBody* first, VyrBody* second, const VyrqmoContext& context) {
  return first && second ? MeasureDistance(first, second, context) : -1;
}

VyrBody* VyrTopLightUtil::CallHybBoundary(VyrBody* body, VyrqmoContext& context) {
  if (!body) return nullptr;
  VyrRequire({context.GetFactory(1), context.GetSoftwareConfiguration()});
  VyrRunnerFrame frame(context.GetSoftwareConfiguration());
  VyrHybBoundary* const boundary =
      frame.Own(VyrCreateTopBoundary(context.GetFactory(1), frame.GetData(), body, nullptr, nullptr, NO_CONTINUITY));
  return frame.Run([&] { return RunOperator(boundary); });
}

VyrBody* VyrTopLightUtil::CallHybProject(VyrBody* projected, VyrBody* support, VyrGeoFactory* factory,
                                         VyrSoftwareConfiguration* configuration, VyrMathDirection* direction,
                                         VyrKroJournalList* journal, const double* tolerance) {
  if (!projected || !support) return nullptr;
  VyrRunnerFrame frame(configuration);
  VyrHybProject* project = nullptr;
  frame.Run(
      [&] {
        project = frame.Own(VyrCreateTopProject(factory, frame.GetData(), projected, support, direction));
        if (tolerance) project->SetTolerance(*tolerance);
        return project->Run();
      },
      journal);
  return project ? project->GetResult() : nullptr;
}

VyrBody* VyrTopLightUtil::CallIntersect(VyrBody* first, VyrBody* second, VyrqmoContext* context,
                                        VyrGMBaseInfra& infrastructure, VyrKroJournalList* journal, unsigned char) {
  if (!first || !second) return nullptr;
  VyrRunnerFrame frame(infrastructure.GetSoftwareConfiguration());
  VyrBody* const result = frame.Run([&] {
    VyrBody* common = nullptr;
    infrastructure.RunTopOperator(
        frame.Own(VyrCreateTopIntersect(&infrastructure.GetFactory(1), frame.GetData(), first, second)), common,
        context, false, false);
    return common;
  });
  if (result) frame.GiveJournal(journal);
  return result;
}

unsigned char VyrTopLightUtil::CallIsIntersecting(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                  VyrBody* first, VyrBody* second) {
  if (!first || !second) return false;
  VyrRequire({factory, configuration});
  VyrRunnerFrame frame(configuration);
  return frame.Run([&] { return VyrTopologicalOperator(factory, frame.GetData()).IsIntersecting(first, second) != 0; });
}

VyrBody* VyrTopLightUtil::CallRemoveFacesInShell(VyrBody* body, VyrListPtrVyrFace& faces, VyrGeoFactory* factory,
                                                 VyrSoftwareConfiguration* configuration,
                                                 unsigned char skipsManifoldCheck) {
  if (!faces.Size()) return body;
  if (!body || !factory || !configuration) return nullptr;
  VyrRunnerFrame frame(configuration);
  return frame.Run([&] {
    const VyrListPtrVyrCell cells = faces;
    auto* const removal = frame.Own(new VyrRemoveFacesInShell(factory, frame.GetData(), body, &cells));
    if (skipsManifoldCheck) removal->SetCheckManifold(0);
    return RunOperator(removal);
  });
}

VyrBody* VyrTopLightUtil::CallSplitShell(VyrBody* shell, VyrBody* cutter, VyrGeoFactory* factory,
                                         VyrSoftwareConfiguration* configuration, VyrHybSelectionMode selection,
                                         VyrHybExtrapolationMode extrapolation, const double* tolerance,
                                         VyrKroJournalList* journal) {
  if (!shell || !cutter) return nullptr;
  VyrRequire({factory, configuration});
  VyrRunnerFrame frame(configuration);
  return frame.Run(
      [&] {
        return RunOperator(frame.Own(
            tolerance
                ? VyrCreateTopSplitShell(factory, frame.GetData(), shell, cutter, selection, extrapolation, *tolerance)
                : VyrCreateTopSplitShell(factory, frame.GetData(), shell, cutter, selection, extrapolation)));
      },
      journal);
}

/*
 * Runs topological operators on persistent bodies, as a rule in the same steps: check the inputs,
 * set up a VyrPersistentRunner, make the operator inside Run, set its options and let
 * MakePersistent run it. The runner owns the journal and data that the operator works with and
 * destroys the operator before them. Checks ahead of Run throw to the caller, whereas a VyrError
 * inside the block turns into null, or false for the intersection test. Bodies are counted from 1
 * in the order in which the runner got them.
 */
#include "VyrTopLightUtil.h"

#include "SplitFactories.h"
#include "TrimFactories.h"
#include "VyrCellsOf.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCreateTopDisconnect.h"
#include "VyrCreateTopIntersect.h"
#include "VyrCreateTopProject.h"
#include "VyrCreateTopSplit.h"
#include "VyrExtHybAssemble.h"
#include "VyrFace.h"
#include "VyrHybAssemble.h"
#include "VyrHybDisconnect.h"
#include "VyrHybIntersect.h"
#include "VyrHybProject.h"
#include "VyrHybSplit.h"
#include "VyrHybTrim.h"
#include "VyrLayDownOperator.h"
#include "VyrPersistentRunner.h"
#include "VyrTopRelimitByVolume.h"
#include "VyrTopologicalOperator.h"

// Runners that join and cut persistent bodies.

VyrPersistentBody* VyrTopLightUtil::CallAssembleShell(const VyrListPtrVyrPersistentBody& bodies,
                                                      VyrqmoPersistentContext& context, unsigned char simplifies,
                                                      const double* tolerance, unsigned char volumeMode,
                                                      unsigned char allowsNonManifold) {
  // An empty list is an ordinary case with no result, not an error; it is settled before the
  // context is touched.
  if (!bodies.Size()) return nullptr;
  VyrPersistentRunner runner(context, bodies);
  // Both checks stand outside Run on purpose of their effect: their errors reach the caller, while
  // inside the block a VyrError would end as null.
  runner.RequireFactory();
  runner.RequireBodies();
  return runner.Run([&] {
    // A copy, because the factory takes a pointer to a list that it may change and GetBodies gives
    // a const one.
    VyrListPtrVyrBody plain = runner.GetBodies();
    VyrHybAssemble* const join = runner.Own(VyrCreateNewTopAssemble(runner.GetFactory(), runner.GetData(), &plain));
    if (simplifies) join->SetSimplifyMode(1);
    // Without a tolerance the operator keeps its own. The same holds for the other runners that
    // take a tolerance by pointer.
    if (tolerance) join->SetTolerance(*tolerance);
    if (volumeMode) join->SetVolumeCreationMode(volumeMode);
    if (allowsNonManifold) {
      // The cast is unchecked: it holds only as long as VyrCreateNewTopAssemble puts a
      // VyrExtHybAssemble behind the operator.
      static_cast<VyrExtHybAssemble*>(join->GetExtensible())->SetNonManifoldAllowed_InternalValue(2);
    }
    return runner.MakePersistent(join);
  });
}

VyrPersistentBody* VyrTopLightUtil::CallAssembleShell(VyrPersistentBody* first, VyrPersistentBody* second,
                                                      VyrqmoPersistentContext& context, unsigned char simplifies,
                                                      const double* tolerance) {
  // The list has two entries even if one is null, so the way out for an empty list is not taken
  // here. Volume creation and non-manifold results keep the operator's defaults.
  return CallAssembleShell({first, second}, context, simplifies, tolerance, 0, 0);
}

namespace {

// `sort` is called for each face of the result.
template <class Sort>
VyrPersistentBody* Disconnect(VyrPersistentBody* shell, VyrPersistentBody* cutter, VyrqmoPersistentContext& context,
                              VyrKroJournalList* journal, int queryMode, bool reportsInternalEdges, const Sort& sort) {
  // A null argument quietly gives null, but a persistent body whose plain body is missing makes
  // RequireBodies throw.
  if (!shell || !cutter) return nullptr;
  VyrPersistentRunner runner(context, {shell, cutter}, context.GetPersistentCellInfra().GetSoftwareConfiguration());
  runner.RequireBodies();
  return runner.Run(
      [&] {
        VyrHybDisconnect* const disconnect = runner.Own(VyrCreateTopDisconnect(
            runner.GetFactory(), runner.GetData(), runner.GetBody(1), runner.GetBody(2), nullptr));
        // The query mode has to be set before MakePersistent runs the operator, as `sort` asks the
        // operator about its result afterwards.
        if (queryMode) disconnect->SetQueryMode(queryMode);
        if (reportsInternalEdges) disconnect->ReportInternalEdges();
        VyrPersistentBody* const result = runner.MakePersistent(disconnect);
        // Sorting happens inside the block, while the runner still owns the operator. A VyrError
        // from `sort` therefore makes the answer null although the result was built, and the
        // caller's lists may already hold some faces.
        if (queryMode && result) {
          // The operator is asked about plain faces, so the persistent result is first turned back
          // into its plain body.
          const VyrBody* const plain = context.GetPersistentCellInfra().GetBodyFromPersistentBody(result);
          for (VyrFace* const face : VyrCellsOf<VyrFace>(plain)) sort(*disconnect, face);
        }
        return result;
      },
      journal);
}

}  // namespace

VyrPersistentBody* VyrTopLightUtil::CallDisconnect(VyrPersistentBody* shell, VyrPersistentBody* cutter,
                                                   VyrqmoPersistentContext& context, VyrKroJournalList* journal,
                                                   VyrListPtrListPOfVyrCell* packs, short reportsInternalEdges) {
  // Without packs the query mode is 0 and the lambda is never called, so it may use the pointer
  // unchecked.
  return Disconnect(shell, cutter, context, journal, packs ? 2 : 0, reportsInternalEdges != 0,
                    [&](VyrHybDisconnect& disconnect, VyrFace* face) {
                      const int pack = disconnect.GetCorrespondingPackNumber(face);
                      // Numbers below 1 stand for no pack, and such a face is left out. Otherwise
                      // the list grows up to the number: with packs empty and a first face in pack
                      // 3, three lists are appended and the face goes into the third. The first
                      // two stay empty until a face of theirs comes. The new lists are left to the
                      // caller, and lists already there are added to.
                      if (pack < 1) return;
                      while (packs->Size() < pack) packs->Append(new VyrListPtrVyrCell);
                      (*packs)[pack]->Append(face);
                    });
}

VyrPersistentBody* VyrTopLightUtil::CallDisconnect(VyrPersistentBody* shell, VyrPersistentBody* cutter,
                                                   VyrqmoPersistentContext& context, VyrListPtrVyrCell* minusSide,
                                                   VyrListPtrVyrCell* plusSide) {
  // Sorting needs both lists; if just one is given, the query mode is 0 and that list stays
  // untouched. No journal is handed out here.
  return Disconnect(shell, cutter, context, nullptr, minusSide && plusSide ? 1 : 0, false,
                    [&](VyrHybDisconnect& disconnect, VyrFace* face) {
                      const int side = disconnect.GetCorrespondingSide(face);
                      // A face with any other answer than 1 or -1 goes into neither list. Both
                      // lists are added to, not emptied first.
                      if (side == 1) plusSide->Append(face);
                      if (side == -1) minusSide->Append(face);
                    });
}

VyrPersistentBody* VyrTopLightUtil::CallHybProject(VyrPersistentBody* projected, VyrPersistentBody* support,
                                                   VyrqmoPersistentContext& context, VyrMathDirection* direction,
                                                   VyrKroJournalList* journal, const double* tolerance) {
  // Null arguments end here, before a runner exists, so the caller's journal gets nothing. Once
  // Run has begun, the journal is filled even if the projection fails with a VyrError.
  if (!projected || !support) return nullptr;
  VyrPersistentRunner runner(context, {projected, support},
                             context.GetPersistentCellInfra().GetSoftwareConfiguration());
  runner.RequireBodies();
  return runner.Run(
      [&] {
        // Body 1 is the projected one and body 2 the support. The direction is passed on as it is,
        // null included.
        VyrHybProject* const project = runner.Own(VyrCreateTopProject(runner.GetFactory(), runner.GetData(),
                                                                      runner.GetBody(1), runner.GetBody(2), direction));
        if (tolerance) project->SetTolerance(*tolerance);
        return runner.MakePersistent(project);
      },
      journal);
}

VyrPersistentBody* VyrTopLightUtil::CallHybSplit(VyrPersistentBody* body, VyrPersistentBody* cutter,
                                                 VyrqmoPersistentContext& context,
                                                 const VyrListPtrVyrCell& cellsToRemove,
                                                 const VyrListPtrVyrCell& cellsToKeep, const double* tolerance,
                                                 VyrKroJournalList* journal) {
  if (!body || !cutter) return nullptr;
  VyrPersistentRunner runner(context, {body, cutter});
  runner.RequireBodies();
  // With nothing to remove and nothing to keep there is no choice to make, and the answer is null
  // without a journal. One filled list is enough to go on. The check comes after RequireBodies, so
  // a missing plain body throws even when both lists are empty.
  if (!cellsToRemove.Size() && !cellsToKeep.Size()) return nullptr;
  return runner.Run(
      [&] {
        VyrHybSplit* const split = runner.Own(
            VyrCreateTopSplit(runner.GetFactory(), runner.GetData(), runner.GetBody(1), runner.GetBody(2), nullptr));
        // The selection has to be known before MakePersistent runs the split.
        split->SetSelectedCells(cellsToRemove, cellsToKeep);
        if (tolerance) split->SetTolerance(*tolerance);
        return runner.MakePersistent(split);
      },
      journal);
}

VyrPersistentBody* VyrTopLightUtil::CallIntersect(VyrPersistentBody* first, VyrPersistentBody* second,
                                                  VyrqmoPersistentContext& context, VyrKroJournalList* journal,
                                                  unsigned char) {
  VyrPersistentRunner runner(context, {first, second});
  // A missing plain body gives null here, whereas the projection and the lay-down throw for it.
  if (!runner.HasBodies()) return nullptr;
  runner.RequireFactory();
  // Run gets no journal, because it would hand one out after a failure too.
  VyrPersistentBody* const result = runner.Run([&] {
    return runner.MakePersistent(
        runner.Own(VyrCreateTopIntersect(runner.GetFactory(), runner.GetData(), runner.GetBody(1), runner.GetBody(2))));
  });
  // The journal reaches the caller only together with a result; when the intersection fails, the
  // caller's journal stays as it was.
  if (result) runner.GiveJournal(journal);
  return result;
}

unsigned char VyrTopLightUtil::CallIsIntersecting(VyrPersistentBody* first, VyrPersistentBody* second,
                                                  VyrqmoPersistentContext& context) {
  VyrPersistentRunner runner(context, {first, second});
  // False also covers a missing plain body and a VyrError during the test, so it does not prove
  // that the bodies are apart.
  if (!runner.HasBodies()) return false;
  runner.RequireFactory();
  return runner.Run([&] {
    // This operator makes no body and lives on the stack instead of being handed to Own. It ends
    // with the block, before the runner's data that it was given.
    VyrTopologicalOperator op(runner.GetFactory(), runner.GetData());
    return op.IsIntersecting(runner.GetBody(1), runner.GetBody(2)) != 0;
  });
}

VyrPersistentBody* VyrTopLightUtil::CallLayDown(VyrPersistentBody* wire, VyrPersistentBody* support,
                                                VyrqmoPersistentContext& context, VyrKroJournalList* journal,
                                                const double* tolerance) {
  // Null arguments give null, while a missing plain body throws in the check below.
  if (!wire || !support) return nullptr;
  VyrPersistentRunner runner(context, {wire, support}, context.GetPersistentCellInfra().GetSoftwareConfiguration());
  runner.RequireBodies();
  return runner.Run(
      [&] {
        // Body 1 is the wire and body 2 the support, in the order given to the runner.
        VyrLayDownOperator* const layDown = runner.Own(
            VyrCreateTopLayDown(runner.GetFactory(), runner.GetData(), runner.GetBody(1), runner.GetBody(2)));
        if (tolerance) layDown->SetTolerance(*tolerance);
        return runner.MakePersistent(layDown);
      },
      journal);
}

VyrPersistentBody* VyrTopLightUtil::CallRelimitByVolume(VyrPersistentBody* first, VyrPersistentBody* second, int mode,
                                                        VyrqmoPersistentContext& context, VyrKroJournalList* journal) {
  // Unlike most runners here, this one throws for a null argument instead of answering null.
  VyrRequire({first, second});
  VyrPersistentRunner runner(context, {first, second});
  return runner.Run(
      [&] {
        // The factory takes the bodies in reverse, the second one first. The runner's list keeps
        // the caller's order, and MakePersistent passes that list on as the inputs, so swapping
        // the list instead would change both.
        VyrTopRelimitByVolume* const relimit = runner.Own(
            VyrCreateRelimitByVolume(runner.GetFactory(), runner.GetData(), runner.GetBody(2), runner.GetBody(1)));
        relimit->SetMode(mode);
        return runner.MakePersistent(relimit);
      },
      journal);
}

VyrPersistentBody* VyrTopLightUtil::CallSplitShell(VyrPersistentBody* shell, VyrPersistentBody* cutter,
                                                   VyrHybSelectionMode selection, VyrqmoPersistentContext& context,
                                                   unsigned char, VyrHybExtrapolationMode extrapolation,
                                                   const double* tolerance, VyrKroJournalList* journal) {
  VyrPersistentRunner runner(context, {shell, cutter});
  // A missing plain body gives null, but a missing factory throws in the next line.
  if (!runner.HasBodies()) return nullptr;
  runner.RequireFactory();
  return runner.Run(
      [&] {
        VyrGeoFactory* const factory = runner.GetFactory();
        VyrBody *const plain = runner.GetBody(1), *const by = runner.GetBody(2);
        // The tolerance is an argument of the creation here, not a setting made afterwards, so its
        // presence picks the overload. Both ways end in Own, which throws for a null operator; Run
        // turns that into null if it is a VyrError.
        return runner.MakePersistent(runner.Own(
            tolerance
                ? VyrCreateTopSplitShell(factory, runner.GetData(), plain, by, selection, extrapolation, *tolerance)
                : VyrCreateTopSplitShell(factory, runner.GetData(), plain, by, selection, extrapolation)));
      },
      journal);
}

VyrPersistentBody* VyrTopLightUtil::CallTrimShell(VyrPersistentBody* shell, VyrPersistentBody* trimming,
                                                  VyrqmoPersistentContext& context, unsigned char simplifies,
                                                  VyrHybSelectionMode selection) {
  // Null arguments give null before the context is asked for anything.
  if (!shell || !trimming) return nullptr;
  VyrPersistentRunner runner(context, {shell, trimming});
  runner.RequireFactory();
  return runner.Run([&] {
    // The selection is the caller's choice, whereas TANGENT_DIRECTION is fixed.
    VyrHybTrim* const trim = runner.Own(VyrCreateTopTrimShell(runner.GetFactory(), runner.GetData(), runner.GetBody(1),
                                                              runner.GetBody(2), selection, TANGENT_DIRECTION));
    // Any value but 0 turns simplification on with mode 1; the number itself is not passed on.
    if (simplifies) trim->SetSimplifyMode(1);
    return runner.MakePersistent(trim);
  });
}

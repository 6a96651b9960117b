/*
 * Turns the raw parallels of a run into one body, run.relimited, by one of three ways that
 * RelimitParallels picks: gathering them untouched, trimming neighbours pair by pair, or cutting
 * them all in one relimitation. The cutting way heals the raw wires first, may run a second time
 * with arcs around the ends of an open wire, and finally drops the wires that lie in matter. Steps
 * that replace run.relimited also remove the former body. It can be null after a relimitation, so
 * later steps test it first.
 */
#include "ParallelCuts.h"

#include <algorithm>

#include "EndCuts.h"
#include "ExecuteParallel.h"
#include "FaceSupports.h"
#include "ParallelEnds.h"
#include "ParallelFilters.h"
#include "ParallelJunction.h"
#include "SaveForDebug.h"
#include "TrimParallel.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCloneManager.h"
#include "VyrCompositeLaw.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrExtremityCode.h"
#include "VyrGeoFactory.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroVersionLevels.h"
#include "VyrParallelRelimitOpe.h"
#include "VyrParallelRun.h"
#include "VyrParallelSolver.h"
#include "VyrScratch.h"
#include "VyrTopDistanceTool.h"
#include "VyrVertex.h"
#include "VyrWarnIfAsked.h"
#include "VyrWire.h"

namespace {

VyrListPtrVyrGeometry ListSupportFirst(const VyrParallelRun& run, VyrBody* support, VyrBody* wire) {
  VyrListPtrVyrGeometry objects{support, wire};
  for (const VyrG1Parallel& parallel : run.parallels) objects.Append(parallel.raw);
  return objects;
}

// The body's wires without the edges that come from the given pieces. Each run of other edges is a wire of its own.
VyrBody* LeaveOut(VyrGeoFactory* factory, VyrBody* wires, VyrBody* const (&pieces)[2], VyrKroJournalList* journal) {
  VyrListPtrVyrGeometry dropped;
  const auto isOfPiece = [&](VyrGeometry* edge) {
    VyrListPtrVyrGeometry origins;
    journal->FindFirsts(edge, origins, 1);
    // The edge itself counts among its origins, so an edge taken over unchanged from a piece is
    // recognised as well.
    origins.Append(edge);
    return std::any_of(origins.begin(), origins.end(), [&](VyrGeometry* origin) {
      return std::any_of(std::begin(pieces), std::end(pieces),
                         [&](const VyrBody* piece) { return piece && static_cast<VyrTopology*>(origin)->IsIn(piece); });
    });
  };
  VyrBody* const rest = factory->CreateBody();
  for (const VyrDomain* const wire : VyrDomainsOf(wires)) {
    const int count = wire->GetNbCells();
    int first = 1;
    // A closed wire is walked from a dropped edge, so that a run passing its first cell is not
    // torn in two. With five edges and the third dropped, the order is 3, 4, 5, 1, 2, and edges 4,
    // 5, 1, 2 form one wire.
    if (wire->IsClosed()) {
      while (first <= count && !isOfPiece(wire->GetCell(first))) ++first;
      if (first > count) first = 1;
    }
    VyrWire* part = nullptr;
    for (int k = 0; k < count; ++k) {
      short orientation = 1;
      VyrCell* const edge = wire->GetCell((first - 1 + k) % count + 1, &orientation);
      if (isOfPiece(edge)) {
        dropped.Append(edge);
        part = nullptr;
        continue;
      }
      // The wire is made only when a kept edge needs it, so neighbouring dropped edges leave no
      // empty wire behind.
      if (!part) rest->AddDomain(part = rest->CreateWire(), 3);
      part->AddCell(edge, orientation);
    }
  }
  for (const VyrBody* const piece : pieces) {
    if (!piece) continue;
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(piece)) {
      // The edges of the pieces are reported as created from nothing before they are reported as
      // deleted, so the journal holds both events for them.
      journal->ReportCreation({}, edge);
      dropped.Append(edge);
    }
  }
  // Deletions are reported only here, after the last look-up of origins in the same journal.
  journal->ReportDeletion(dropped);
  return rest;
}

VyrBody* RunRelimitation(VyrParallelRun& run, VyrBody* const (&arcs)[2], VyrKroJournalList* journal) {
  // This data carries no journal. What happens to the cells is reported through GetResult instead,
  // and only if the caller gave a journal.
  VyrTopData silent(run.configuration);
  const std::unique_ptr<VyrParallelRelimitOpe> op(
      VyrCreateParallelRelimitOpe(run.factory, &silent, run.support, run.side));
  op->SetThickWireMode(run.working.isThick);
  op->SetReporting(journal != nullptr);
  std::vector<int> places;  // of the parallels among the given bodies
  int nbGiven = 0;
  for (const VyrG1Parallel& parallel : run.parallels) {
    // Connections name bodies by their place among those given, not by their index in the run. Raw
    // bodies A, none, C get the places 0, -1, 1.
    places.push_back(parallel.raw ? nbGiven++ : -1);
    op->SetWire(parallel.raw, parallel.startCodes, parallel.endCodes);
  }
  // The arcs come after the parallels and so do not shift the places noted above.
  for (VyrBody* const arc : arcs) {
    if (!arc) continue;
    const std::vector<int> codes(arc->GetNbDomains(), VyrExtremityImage);
    op->SetWire(arc, codes, codes);
  }
  for (std::size_t i = 0; i < run.parallels.size(); ++i) {
    const VyrG1Parallel& parallel = run.parallels[i];
    const int target = parallel.joinTarget;
    // A junction is set only if both of its parallels have a raw body; a negative target means
    // there is none.
    if (target >= 0 && places[i] >= 0 && places[target] >= 0)
      op->SetConnection(places[i], parallel.end, places[target], run.parallels[target].start, parallel.joinReach);
  }
  op->Run();
  return op->GetResult(journal);
}

// Folds the parallels into one result: it starts with the wires of the first, and each round trims
// what has been reached so far against the next.
void TrimParallels(VyrParallelRun& run) {
  run.relimited = run.factory->CreateBody();
  const VyrG1Parallel& first = run.parallels.front();
  for (VyrDomain* const domain : VyrDomainsOf(first.raw)) run.relimited->AddDomain(domain, 3);

  const bool isClosed = run.wire->GetDomain(1)->IsClosed();
  VyrTopData data(run.configuration, run.journal.get());
  const auto trim = [&](VyrBody* guide0, VyrBody* guide1, bool closes, VyrBody* second) {
    VyrBody* trimmed = nullptr;
    TrimParallel(run.factory, &data, run.support, guide0, guide1, run.law, run.side, closes, run.relimited, second,
                 trimmed, run.cornerStatus);
    // TrimParallel may hand back the body it was given. Erasing that one would destroy the result.
    if (trimmed == run.relimited) return;
    VyrTopParallelErase(run.factory, &data, 1, &run.relimited);
    run.relimited = trimmed;
  };
  for (std::size_t i = 1; i < run.parallels.size() && run.relimited; ++i) {
    // Only the last pair of a closed wire closes the ring: with three parallels, the round for i =
    // 1 passes false and the one for i = 2 true.
    const bool closes = isClosed && i + 1 == run.parallels.size();
    trim(run.parallels[i - 1].guide, run.parallels[i].guide, closes, run.parallels[i].raw);
  }
  // A single parallel has no neighbour, so the loop above did not run. If its closed wire has a
  // corner at the seam, it is trimmed against itself.
  if (run.parallels.size() == 1 && isClosed && !run.working.isClosedG1)
    trim(first.guide, first.guide, false, run.relimited);
}

// Again, with what keeps lines from passing round the ends of the wire.
void RelimitWithArcs(VyrParallelRun& run, const int (&found)[2]) {
  if (run.relimited) run.factory->Remove(run.relimited);
  run.relimited = nullptr;
  VyrBody *arcs[2] = {nullptr, nullptr}, *vertexBodies[2] = {nullptr, nullptr};
  const bool cutsEnds = run.IsAtLevel(VyrKroVersionLevel_Parallel_CutBySphere) && run.distanceTool->MeasuresInSpace();
  bool wantsArcs = !cutsEnds;
  if (cutsEnds) {
    for (VyrG1Parallel& parallel : run.parallels) {
      // The call stands on the left and |= does not short-circuit, so it is made for every
      // parallel, even once arcs are known to be wanted.
      wantsArcs |=
          CornerOffsetAtExtremities(run, parallel) && run.IsAtLevel(VyrKroVersionLevel_Parallel_RoundConfusion);
    }
  }
  if (wantsArcs) BuildArcsAroundEnds(run, run.working.body, run.working.GetMappings(), found, arcs, vertexBodies);
  // The arcs are held to the end of the function because LeaveOut still compares edges with them
  // after the relimitation.
  const VyrScratch<VyrBody> held[] = {
      {run.factory, arcs[0]}, {run.factory, arcs[1]}, {run.factory, vertexBodies[0]}, {run.factory, vertexBodies[1]}};

  // It tells the edges of the arcs from the others.
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(run.configuration));
  run.relimited = RunRelimitation(run, arcs, journal.get());
  VyrListPtrVyrGeometry saved = ListSupportFirst(run, run.support, run.wire);
  saved.Append(run.relimited);
  SaveForDebug("ParallelRelimitOpeRattrapage", saved);
  if (!run.relimited && run.IsAtLevel(VyrKroVersionLevel_Fillet_R19SP1)) WarnThatNothingIsLeft(run);
  journal->Tass();
  if (run.relimited && (arcs[0] || arcs[1])) {
    VyrScratch<VyrBody> rest(run.factory, LeaveOut(run.factory, run.relimited, arcs, journal.get()));
    run.factory->Remove(run.relimited);
    // If nothing but arc edges came out, the result becomes null rather than an empty body, as
    // callers test the pointer.
    run.relimited = rest.Get()->GetNbDomains() ? rest.Keep() : nullptr;
  }
  // The journal is passed on last, so that it already contains the deletion of the arc edges.
  if (run.journal) run.journal->InsertJournal(journal.get());
}

// The cleaning in space leaves the places where sharp lines were cut.
void KeepCuts(VyrParallelRun& run, VyrKroJournalList* journal) {
  if (!run.relimited || run.cleaning.in3D != 1 || run.cornerStatus != VyrExtrapolTangency) return;
  FindIntersectionVertices(run.relimited, journal, run.cleaning.keptCells);
}

// What is left is chained anew where something went.
void DropWiresInMatter(VyrParallelRun& run) {
  VyrBody* const outside = SelectWiresOutOfMatter(run, run.relimited);
  // The counts are compared before the old body is removed. If they are equal, nothing went and
  // the chaining below is not needed.
  const bool hasDropped = outside->GetNbDomains() < run.relimited->GetNbDomains();
  run.factory->Remove(run.relimited);
  run.relimited = outside;
  if (!hasDropped || !run.IsForcedOrAtLevel(VyrKroVersionLevel_Parallel_VertexOfDomain)) return;

  VyrListPtrVyrVertex ends;
  for (VyrDomain* const domain : VyrDomainsOf(run.relimited)) {
    VyrVertex *first = nullptr, *last = nullptr;
    domain->GetExtremities(first, last);
    if (first && last) ends.Append(first), ends.Append(last);
  }
  VyrTopData data(run.configuration, run.journal.get());
  VyrScratch<VyrBody> solved(run.factory, run.factory->CreateBody());
  // The solver gets the extremities of the remaining wires as its vertices; a wire without both
  // ends adds none.
  VyrParallelSolver(run.factory, &data, run.relimited, run.support, run.side, &ends, solved.Get(), nullptr,
                    run.working.isThick);
  run.factory->Remove(run.relimited);
  run.relimited = solved.Keep();
  // The solver made a new body, so the vertices to keep are looked up again in it.
  KeepCuts(run, run.journal.get());
}

void CutParallels(VyrParallelRun& run) {
  VyrTopData data(run.configuration, run.journal.get());
  for (VyrG1Parallel& parallel : run.parallels)
    HealParallelWire(run.factory, &data, parallel.guide, parallel.raw, parallel.startCodes, parallel.endCodes);
  SaveForDebug("ParallelRelimitOpe_Cx2", ListSupportFirst(run, run.support, run.wire));

  // The first attempt writes to a journal of its own. It goes into the run's journal only if that
  // attempt stands; when the relimitation is repeated with arcs, it is left out.
  const auto journal =
      VyrRef<VyrKroJournalList>::Adopt(run.journal ? new VyrKroJournalList(run.configuration) : nullptr);
  run.relimited = RunRelimitation(run, {nullptr, nullptr}, journal.get());
  KeepCuts(run, journal.get());
  const bool isClosed = run.wire->GetDomain(1)->IsClosed();
  if (!run.relimited && isClosed && run.IsAtLevel(VyrKroVersionLevel_Parallel_Relimit_NullResultWarning))
    WarnThatNothingIsLeft(run);
  // Newer models try again instead.
  const bool triesAgain = run.IsAtLevel(VyrKroVersionLevel_Parallel_CasDeLaMarche);
  if (!run.relimited && !triesAgain) {
    if (const VyrG1Parallel* const inMatter = CasDeLaMarche(run)) {
      ThrowLocated(run.factory, VyrTopOpInError("TopOpInParallelExtInMatter_ERR_6306"),
                   {inMatter->guide, inMatter->raw});
    }
  }

  int found[2] = {0, 0};
  FindImagesOfEnds(run, run.relimited, found);
  // One missing end is enough for a second attempt: found = {3, 0} leads to it, {3, 5} does not.
  // Closed wires have no ends to look for and never get here.
  if (!isClosed && run.distanceTool->IsOfLibrary() && triesAgain && !(found[0] && found[1])) {
    RelimitWithArcs(run, found);
    KeepCuts(run, run.journal.get());
  } else if (run.journal) {
    run.journal->InsertJournal(journal.get());
  }
  // This reports straight to the run's journal, so it has to follow the insertion of the
  // relimitation's own journal.
  if (run.relimited) DropWiresInMatter(run);
}

}  // namespace

// A closed wire gets a plain warning. For an open one the warning also shows clones of the raw
// parallels, which are made only if warnings are on.
void WarnThatNothingIsLeft(const VyrParallelRun& run) {
  if (run.wire->GetDomain(1)->IsClosed()) {
    return VyrWarnIfAsked(*run.op, "TopOpInParallelRelimitationNullSolution_WNG_8980");
  }
  if (run.op->GetWarningMode() != VyrKroWarningOn) return;
  const auto warning = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis("TopOpInParallelReorderingPb_WNG_6327"));
  VyrListPtrVyrBody shown;
  for (const VyrG1Parallel& parallel : run.parallels) {
    VyrCloneManager copier(run.factory);
    copier.Add(parallel.raw);
    copier.Run();
    shown.Append(static_cast<VyrBody*>(copier.ReadImage(parallel.raw)));
  }
  if (shown.Size()) warning->SetLocation(shown);
  run.op->AppendWarning(warning.get());
}

void RelimitParallels(VyrParallelRun& run) {
  const auto isEmpty = [](const VyrG1Parallel& parallel) { return parallel.raw->GetNbDomains() == 0; };
  // With nothing to relimit, run.relimited is left as it was. An empty list counts as all empty
  // too, so the steps below can rely on a first parallel.
  if (std::ranges::all_of(run.parallels, isEmpty)) return;
  // This option goes first: with noTrim set, allowsTwists has no effect and the wires are gathered
  // without any cut.
  if (run.options.noTrim) {
    run.relimited = run.factory->CreateBody();
    for (const VyrG1Parallel& parallel : run.parallels) {
      for (VyrDomain* const domain : VyrDomainsOf(parallel.raw)) run.relimited->AddDomain(domain, 3);
    }
  } else if (run.options.allowsTwists) {
    CutParallels(run);
  } else {
    TrimParallels(run);
  }
}

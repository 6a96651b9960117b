#include "ParallelCuts.h"

#include <algorithm>

#include "ExecuteParallel.h"
#include "FaceSupports.h"
#include "ParallelChecks.h"
#include "ParallelCleaning.h"
#include "ParallelEnds.h"
#include "ParallelFilters.h"
#include "ParallelFront.h"
#include "ParallelJunction.h"
#include "SaveForDebug.h"
#include "TrimParallel.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCloneManager.h"
#include "VyrCompositeLaw.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEnvironment.h"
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
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopDistanceTool.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

bool IsForcedOrAtLevel(const VyrParallelRun& run, short level) {
  return run.level >= level || VyrGetEnv("TarsenGI01");
}

VyrListPtrVyrGeometry ListSupportFirst(const VyrParallelRun& run, VyrBody* support, VyrBody* wire) {
  VyrListPtrVyrGeometry objects{support, wire};
  for (const VyrG1Parallel& parallel : run.parallels) objects.Append(parallel.raw);
  return objects;
}

void Warn(VyrTopOperator& op, const char* key, const VyrListPtrVyrBody& located = {}) {
  if (op.GetWarningMode() != VyrKroWarningOn) return;
  const auto warning = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis(key));
  VyrListPtrVyrBody shown;
  for (VyrBody* const body : located) {
    VyrCloneManager copier(op.GetFactory());
    copier.Add(body);
    copier.Run();
    shown.Append(static_cast<VyrBody*>(copier.ReadImage(body)));
  }
  if (shown.Size()) warning->SetLocation(shown);
  op.AppendWarning(warning.get());
}

// The body's wires without the edges that come from the given pieces. Each run of other edges is a wire of its own.
VyrBody* LeaveOut(VyrGeoFactory* factory, VyrBody* wires, VyrBody* const (&pieces)[2], VyrKroJournalList* journal) {
  VyrListPtrVyrGeometry dropped;
  const auto isOfPiece = [&](VyrGeometry* edge) {
    VyrListPtrVyrGeometry origins;
    journal->FindFirsts(edge, origins, 1);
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
      if (!part) rest->AddDomain(part = rest->CreateWire(), 3);
      part->AddCell(edge, orientation);
    }
  }
  for (const VyrBody* const piece : pieces) {
    if (!piece) continue;
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(piece)) {
      journal->ReportCreation({}, edge);
      dropped.Append(edge);
    }
  }
  journal->ReportDeletion(dropped);
  return rest;
}

VyrBody* RunRelimitation(VyrParallelRun& run, VyrBody* const (&arcs)[2], VyrKroJournalList* journal) {
  const std::unique_ptr<VyrParallelRelimitOpe> op(
      VyrCreateParallelRelimitOpe(run.factory, &run.data, run.support, run.side));
  op->SetThickWireMode(run.working.isThick);
  op->SetReporting(journal != nullptr);
  std::vector<int> places;  // of the parallels among the given bodies
  int nbGiven = 0;
  for (const VyrG1Parallel& parallel : run.parallels) {
    places.push_back(parallel.raw ? nbGiven++ : -1);
    op->SetWire(parallel.raw, parallel.startCodes, parallel.endCodes);
  }
  for (VyrBody* const arc : arcs) {
    if (!arc) continue;
    const std::vector<int> codes(arc->GetNbDomains(), VyrExtremityImage);
    op->SetWire(arc, codes, codes);
  }
  for (std::size_t i = 0; i < run.parallels.size(); ++i) {
    const VyrG1Parallel& parallel = run.parallels[i];
    const int target = parallel.joinTarget;
    if (target >= 0 && places[i] >= 0 && places[target] >= 0)
      op->SetConnection(places[i], parallel.end, places[target], run.parallels[target].start, parallel.joinReach);
  }
  op->Run();
  return op->GetResult(journal);
}

void TrimParallels(VyrParallelRun& run) {
  run.relimited = run.factory->CreateBody();
  const VyrG1Parallel& first = run.parallels.front();
  for (VyrDomain* const domain : VyrDomainsOf(first.raw)) run.relimited->AddDomain(domain, 3);

  const bool isClosed = run.wire->GetDomain(1)->IsClosed();
  const auto trim = [&](VyrBody* guide0, VyrBody* guide1, bool closes, VyrBody* second) {
    VyrBody* trimmed = nullptr;
    TrimParallel(run.factory, &run.data, run.support, guide0, guide1, run.law, run.side, closes, run.relimited, second,
                 trimmed, run.extrapolationStatus);
    if (trimmed == run.relimited) return;
    VyrTopParallelErase(run.factory, &run.data, 1, &run.relimited);
    run.relimited = trimmed;
  };
  run.data.SetJournal(run.journal.get());
  for (std::size_t i = 1; i < run.parallels.size() && run.relimited; ++i) {
    const bool closes = isClosed && i + 1 == run.parallels.size();
    trim(run.parallels[i - 1].guide, run.parallels[i].guide, closes, run.parallels[i].raw);
  }
  if (run.parallels.size() == 1 && isClosed && !run.working.isClosedG1)
    trim(first.guide, first.guide, false, run.relimited);
  run.data.SetJournal(nullptr);
}

// Those of the lines that start and end at the images of the open working wire's ends; 0 none, -1 several.
void FindImagesOfEnds(VyrParallelRun& run, const VyrBody* lines, int (&wires)[2]) {
  VyrTopDistanceTool* const tool = VyrTopDistanceTool::CastToTopDistanceTool(run.distanceTool);
  if (!lines || !tool || run.working.GetWire()->IsClosed()) return;
  VyrVertex* guideEnds[2] = {nullptr, nullptr};
  run.working.GetWire()->GetExtremities(guideEnds[0], guideEnds[1]);
  try {
    for (int i = 1; i <= lines->GetNbDomains(); ++i) {
      VyrVertex* ends[2] = {nullptr, nullptr};
      lines->GetDomain(i)->GetExtremities(ends[0], ends[1]);
      for (const int side : {0, 1}) {
        if (!ends[side] || tool->IsParallelImage(run.factory, &run.data, run.support, run.working.body,
                                                 run.working.GetMappings(), ends[side], guideEnds[side]) != 1) {
          continue;
        }
        const bool isInMatter = IsForcedOrAtLevel(run, VyrKroVersionLevel_Parallel_DistanceOfExtremTwist) &&
                                ComputeInMatterAtVertex(run, ends[side]).isInMatter;
        if (!isInMatter) wires[side] = wires[side] ? -1 : i;
      }
    }
  } catch (const VyrError&) {
    wires[0] = wires[1] = 0;
  }
}

void RelimitWithArcs(VyrParallelRun& run, const int (&found)[2]) {
  if (run.relimited) run.factory->Remove(run.relimited);
  run.relimited = nullptr;
  VyrBody *arcs[2] = {nullptr, nullptr}, *vertexBodies[2] = {nullptr, nullptr};
  const bool cutsEnds = run.level >= VyrKroVersionLevel_Parallel_CutBySphere && run.distanceTool->MeasuresInSpace();
  bool wantsArcs = !cutsEnds;
  if (cutsEnds) {
    for (VyrG1Parallel& parallel : run.parallels) {
      wantsArcs |= CornerOffsetAtExtremities(run, parallel) && run.level >= VyrKroVersionLevel_Parallel_RoundConfusion;
    }
  }
  if (wantsArcs) BuildArcsAroundEnds(run, run.working.body, run.working.GetMappings(), found, arcs, vertexBodies);
  const VyrScratch<VyrBody> held[] = {
      {run.factory, arcs[0]}, {run.factory, arcs[1]}, {run.factory, vertexBodies[0]}, {run.factory, vertexBodies[1]}};

  // It tells the edges of the arcs from the others.
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(run.configuration));
  run.relimited = RunRelimitation(run, arcs, journal.get());
  SaveForDebug("ParallelRelimitOpeRattrapage", ListSupportFirst(run, run.support, run.wire));
  if (!run.relimited && run.level >= VyrKroVersionLevel_Fillet_R19SP1) {
    VyrListPtrVyrBody raws;
    for (const VyrG1Parallel& parallel : run.parallels) raws.Append(parallel.raw);
    Warn(*run.op, "TopOpInParallelReorderingPb_WNG_6327", raws);
  }
  journal->Tass();
  if (run.relimited && (arcs[0] || arcs[1])) {
    VyrScratch<VyrBody> rest(run.factory, LeaveOut(run.factory, run.relimited, arcs, journal.get()));
    run.factory->Remove(run.relimited);
    run.relimited = rest.Get()->GetNbDomains() ? rest.Keep() : nullptr;
  }
  if (run.journal) run.journal->InsertJournal(journal.get());
}

void CutParallels(VyrParallelRun& run) {
  run.data.SetJournal(run.journal.get());
  for (VyrG1Parallel& parallel : run.parallels)
    HealParallelWire(run.factory, &run.data, parallel.guide, parallel.raw, parallel.startCodes, parallel.endCodes);
  run.data.SetJournal(nullptr);
  SaveForDebug("ParallelRelimitOpe_Cx2", ListSupportFirst(run, run.support, run.wire));

  const auto journal =
      VyrRef<VyrKroJournalList>::Adopt(run.journal ? new VyrKroJournalList(run.configuration) : nullptr);
  run.relimited = RunRelimitation(run, {nullptr, nullptr}, journal.get());
  const bool keepsCuts = run.cleaning.in3D == 1 && run.extrapolationStatus == 1;
  if (keepsCuts && run.relimited) FindIntersectionVertices(run.relimited, journal.get(), run.cleaning.keptCells);
  const bool isClosed = run.wire->GetDomain(1)->IsClosed();
  if (!run.relimited && isClosed && run.level >= VyrKroVersionLevel_Parallel_Relimit_NullResultWarning)
    Warn(*run.op, "TopOpInParallelRelimitationNullSolution_WNG_8980");
  // Newer models try again instead.
  if (!run.relimited && run.level < VyrKroVersionLevel_Parallel_CasDeLaMarche) {
    if (const VyrG1Parallel* const inMatter = CasDeLaMarche(run)) {
      ThrowLocated(run.factory, VyrTopOpInError("TopOpInParallelExtInMatter_ERR_6306"),
                   {inMatter->guide, inMatter->raw});
    }
  }

  int found[2] = {0, 0};
  FindImagesOfEnds(run, run.relimited, found);
  if (!isClosed && run.distanceTool->IsOfLibrary() && run.level >= VyrKroVersionLevel_Parallel_CasDeLaMarche &&
      !(found[0] && found[1])) {
    RelimitWithArcs(run, found);
    if (keepsCuts && run.relimited) FindIntersectionVertices(run.relimited, run.journal.get(), run.cleaning.keptCells);
  } else if (run.journal) {
    run.journal->InsertJournal(journal.get());
  }
  if (!run.relimited) return;

  VyrBody* const outside = SelectWiresOutOfMatter(run, run.relimited);
  const bool hasDropped = outside->GetNbDomains() < run.relimited->GetNbDomains();
  run.factory->Remove(run.relimited);
  run.relimited = outside;
  if (!hasDropped || !IsForcedOrAtLevel(run, VyrKroVersionLevel_Parallel_VertexOfDomain)) return;

  // What is left may be chained anew.
  VyrListPtrVyrVertex ends;
  for (VyrDomain* const domain : VyrDomainsOf(run.relimited)) {
    VyrVertex *first = nullptr, *last = nullptr;
    domain->GetExtremities(first, last);
    if (first && last) ends.Append(first), ends.Append(last);
  }
  VyrScratch<VyrBody> solved(run.factory, run.factory->CreateBody());
  run.data.SetJournal(run.journal.get());
  VyrParallelSolver(run.factory, &run.data, run.relimited, run.support, run.side, &ends, solved.Get(), nullptr,
                    run.working.isThick);
  run.data.SetJournal(nullptr);
  run.factory->Remove(run.relimited);
  run.relimited = solved.Keep();
  if (keepsCuts) FindIntersectionVertices(run.relimited, run.journal.get(), run.cleaning.keptCells);
}

// Whether the ends of a parallel at a distance in space lie where they may. Models of one old level refuse what newer
// ones only warn of.
bool CheckEndsInSpace(VyrParallelRun& run) {
  const bool refuses = run.level >= VyrKroVersionLevel_EuclidianParallel_CheckRelimitation &&
                       run.level < VyrKroVersionLevel_EuclidianParallel_CheckRelimitation_BackToOldBehavior;
  const bool isAsked = refuses || run.level >= VyrKroVersionLevel_ParallelMaintenance_R26;
  if (!run.relimited || !run.distanceTool->MeasuresInSpace() || !isAsked) return true;
  const bool isValid = CheckEuclParallelExtremities(run, run.working.body, run.relimited);
  if (!isValid && refuses) {
    run.factory->Remove(run.relimited);
    run.relimited = nullptr;
  }
  return isValid;
}

// Only the ends of the wire have images inside the shell. Those at a distance in space have been checked.
bool HasNoOpenEnds(VyrParallelRun& run) {
  if (!run.relimited || run.options.noTrim || run.level < VyrKroVersionLevel_ParallelMaintenance_R26) return true;
  int images[2] = {1, 1};
  if (!run.distanceTool->MeasuresInSpace()) {
    images[0] = images[1] = 0;
    FindImagesOfEnds(run, run.relimited, images);
  }
  const int mostInside = run.wire->GetDomain(1)->IsClosed() ? 0 : (images[0] != 0) + (images[1] != 0);
  return VyrCountEndsInside(run.relimited, run.support) <= mostInside;
}

// What passes the start of an open wire may come nearer to it, and over folds what leads about a corner.
bool LeadsTooNear(VyrParallelRun& run) {
  if (run.level < VyrNewestKroLevel || run.options.noTrim) return false;
  return ComesNearAlongShell(run) || ComesNear(run, true);
}

// Only rings are left, though a line to the image of an end was drawn: where the wire passes its own start that line
// crosses it.
bool LacksEnds(VyrParallelRun& run) {
  if (run.level < VyrNewestKroLevel || run.options.noTrim) return false;
  for (const VyrDomain* const wire : VyrDomainsOf(run.relimited)) {
    if (!wire->IsClosed()) return false;
  }
  int images[2] = {0, 0};
  FindImagesOfEnds(run, run.parallels.front().raw, images);
  FindImagesOfEnds(run, run.parallels.back().raw, images);
  return images[0] || images[1];
}

// Hardly anything is left of the pieces of a ring, as when its inset has collapsed, or when they missed one another.
bool LacksMost(const VyrParallelRun& run) {
  if (run.distanceTool->MeasuresInSpace() || !run.wire->GetDomain(1)->IsClosed()) return false;
  const auto measure = [](const VyrBody* wires) {
    double length = 0;
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(wires)) length += edge->GetLength();
    return length;
  };
  constexpr double kLeast = 0.1;
  double drawn = 0;
  for (const VyrG1Parallel& parallel : run.parallels) drawn += measure(parallel.raw);
  return (run.relimited ? measure(run.relimited) : 0) < kLeast * drawn;
}

// In space the pieces of an open wire may, and those that the border parts.
bool MayLieApart(const VyrParallelRun& run) {
  return run.isParted && run.distanceTool->MeasuresInSpace() && (run.boundary || !run.wire->GetDomain(1)->IsClosed());
}

void RefuseWrongResult(VyrParallelRun& run) {
  if (run.level < VyrNewestKroLevel) return;
  const bool isLost = !run.relimited || !run.relimited->GetNbDomains();
  if (isLost ? !HasParallel(run) : run.options.noTrim || !(run.isSwept || ComesNear(run, false))) return;
  VyrListPtrVyrBody raws;
  for (const VyrG1Parallel& parallel : run.parallels) raws.Append(parallel.raw);
  ThrowLocated(run.factory, VyrTopOpInError("TopOpInParallelInvalidSol_ERR_6308"), raws);
}

}  // namespace

void RelimitParallels(VyrParallelRun& run) {
  const auto isEmpty = [](const VyrG1Parallel& parallel) { return parallel.raw->GetNbDomains() == 0; };
  if (std::ranges::all_of(run.parallels, isEmpty)) return;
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
  const bool isBroken = run.isBroken && !run.distanceTool->MeasuresInSpace();
  bool isWhole = CheckEndsInSpace(run) && !run.isParted && !isBroken && HasNoOpenEnds(run);
  const bool isDoubtful = run.relimited && (LeadsTooNear(run) || !isWhole || LacksEnds(run));
  // What is left of a front has been cut where that crosses itself.
  const bool isTraced = (isDoubtful || LacksMost(run)) && !MayLieApart(run) && TraceFront(run, false);
  if (isTraced) {
    isWhole = true;
  } else if (run.relimited && run.hasOpenCorner) {
    TraceOpenCorners(run);
  }
  if (run.relimited && !isWhole) Warn(*run.op, "TopOpInParallelIncompleteSolution_WNG_6328");
  RefuseWrongResult(run);
  const bool mayLoop = !isTraced && run.parallels.size() == 1 && !run.working.isClosedG1 && !run.options.noTrim;
  if (mayLoop && run.relimited) ThrowIfLooped(run, run.relimited);
  TakeResult(run);
}

void TakeResult(VyrParallelRun& run) {
  if (!run.relimited || !run.relimited->GetNbDomains()) return;
  run.data.SetJournal(run.journal.get());
  if (run.op->GetFreezeMode() == VyrBodyFreezeOn) {
    run.result = std::exchange(run.relimited, nullptr);
    run.result->Freeze(run.op);
  } else {
    // The caller wants to go on with cells of its own.
    VyrScratch<VyrBody> copy(run.factory, run.factory->CreateBody());
    const std::unique_ptr<VyrSmartBodyDuplicator> copier(copy.Get()->CreateSmartDuplicator(run.relimited, &run.data));
    copier->SetFullDuplication(1);
    copier->TransferTouch(1);
    copier->Run();
    run.result = copy.Keep();
  }
  run.data.SetJournal(nullptr);
  if (run.cleaning.in3D == 1) UpdateCellsThroughJournal(run.result, run.journal.get(), run.cleaning.keptCells);
}

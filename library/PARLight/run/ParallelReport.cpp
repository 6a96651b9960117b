/*
 * Brings the journal of a parallel into the form in which it tells where the result's edges and
 * wire ends come from, and judges whether an empty result is acceptable. The functions work on
 * run.journal in turn: MakeReport closes inner vertices before it reports the ends, adds sharpness
 * and then settles what is said of vertices. CompleteJournal ties edges to their support and
 * guide. Reports that should no longer count are set inactive, and objects without a known origin
 * get a creation from nothing.
 */
#include "ParallelReport.h"

#include <algorithm>

#include "ParallelJunction.h"
#include "SaveForDebug.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCompositeLaw.h"
#include "VyrCreateSharpnessJournalInfoBuilder.h"
#include "VyrCrvLimits.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalItem.h"
#include "VyrParallelRun.h"
#include "VyrScratch.h"
#include "VyrTopJournalTools.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// The entries are gathered in a list of their own, so a caller may add reports or switch some off
// while it loops.
VyrListPtr<VyrKroJournal> GetItems(VyrKroJournalList* journal) {
  VyrListPtr<VyrKroJournal> items;
  VyrTopJournalTools::GetAllItemsWithoutTass(journal, items);
  return items;
}

bool Has(const VyrListPtrVyrGeometry& objects, const VyrGeometry* object) {
  return std::find(objects.begin(), objects.end(), object) != objects.end();
}

// Number that tells start, end and kinds of corners apart, 0 for none.
int GetInfo(const VyrKroJournalItem& item) {
  return item.GetAssociatedInfo() ? item.GetAssociatedInfo()->GetNumber() : 0;
}

// The last images of what is said to be sharp keep saying so. The numbers of the offset wire's pieces tell only their
// order.
void CarrySharpness(VyrKroJournalList* journal, const VyrBody* wire) {
  // Numbers 3 to 5 are the ones carried on; 1 and 2 tell the start and end of a wire.
  constexpr int kSmooth = 3, kConcave = 5;
  struct Image {
    VyrGeometry* object;
    int info;
  };
  std::vector<Image> images;
  for (VyrKroJournal* const entry : GetItems(journal)) {
    const VyrKroJournalItem& item = *entry->GetItem();
    const int info = GetInfo(item);
    const auto* const made = VyrAs<VyrCell>(item.GetConstructedObject());
    // Cells of the offset wire are left out, since their numbers mean only an order.
    if (info < kSmooth || info > kConcave || !made || made->IsIn(wire)) continue;
    VyrListPtrVyrGeometry lasts;
    journal->FindLasts(item.GetConstructedObject(), lasts, 1);
    for (VyrGeometry* const last : lasts) images.push_back({last, info});
  }
  // The images were looked up before this and get their numbers after it, so that the numbers land
  // on the reports that remain.
  journal->Tass();
  for (const Image& image : images) {
    VyrListPtrVyrKroJournal reports;
    journal->SearchReportsAbout(image.object, reports);
    for (VyrKroJournal* const report : reports) {
      // A report that already has a number from 3 on keeps it. With 4 carried, a report with 0, 1
      // or 2 becomes 4, and one with 5 stays.
      if (GetInfo(*report->GetItem()) < kSmooth)
        report->GetItem()->SetAssociatedInfo(new VyrKroJournalInfo(image.info));
    }
  }
}

// An edge comes from the one face on which it lies, not from those that its guide lay on. On an inner edge of the shell
// no face is the right one.
void KeepOnlyOwnFace(VyrEdge* edge, VyrBody* support, VyrKroJournalList* journal) {
  VyrListPtrVyrCell carriers, faces;
  edge->GetLyingOnCells(support, carriers);
  for (VyrCell* const carrier : carriers) {
    if (carrier->GetDimension() == 2) faces.Append(carrier);
  }
  // With no face or several, the parents stay as they are.
  if (faces.Size() != 1) return;
  VyrListPtrVyrKroJournal reports;
  journal->SearchReportsAbout(edge, reports);
  for (VyrKroJournal* const report : reports) {
    VyrListPtrVyrGeometry parents, kept;
    report->GetItem()->GetConstructionObjects(parents);
    for (VyrGeometry* const parent : parents) {
      // Parents that are no faces are all kept. From a guide edge and faces A and B, an edge lying
      // on A alone keeps the guide edge and A.
      if (!VyrAs<VyrFace>(parent) || parent == faces[1]) kept.Append(parent);
    }
    if (kept.Size() != parents.Size()) report->GetItem()->SetFirstObjs(kept);
  }
}

}  // namespace

// Adds two things that do not depend on each other: creations from support and guide at the newer
// level, and sharpness with the own face for round and thick wire corners.
void CompleteJournal(VyrParallelRun& run) {
  const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(run.result);
  if (run.IsAtLevel(VyrKroVersionLevel_Parallel_WithoutLayDownReport)) {
    // Collected apart, because run.journal is still searched for origins in the loop. Its operands
    // are replaced before it is inserted.
    const auto creations = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(run.configuration));
    for (VyrEdge* const edge : edges) {
      VyrListPtrVyrCell carriers;
      edge->GetLyingOnCells(run.support, carriers);
      // With its guide: what is all that is said of a guide would read as if that had become the parallel.
      VyrListPtrVyrGeometry parents(carriers), origins;
      // Of the origins only cells of the input wire become parents, beside the support's cells
      // that carry the edge.
      run.journal->FindFirsts(edge, origins, 1);
      for (VyrGeometry* const origin : origins) {
        const auto* const cell = VyrAs<VyrCell>(origin);
        if (cell && cell->IsIn(run.wire)) parents.AppendIfAbsent(origin);
      }
      // An edge that lies on no cell of the support gets no report, even if its guide was found.
      if (carriers.Size()) creations->ReportCreation(parents, edge);
    }
    VyrTopJournalTools tools(creations.get(), run.result);
    tools.AddInputBody(run.support);
    tools.ReplaceOperandes();
    run.journal->InsertJournal(creations.get());
  }
  if (run.cornerStatus != VyrExtrapolCorner && run.cornerStatus != VyrExtrapolThickWireCorner) return;
  CarrySharpness(run.journal.get(), run.working.body);
  for (VyrEdge* const edge : edges) KeepOnlyOwnFace(edge, run.support, run.journal.get());
}

// ---- Reports

void UpdateVerticesInReport(VyrParallelRun& run, VyrKroJournalList& ofRibs, const VyrG1Parallel& piece) {
  // Works in three steps: it silences empty reports of the ribs and takes over the rest, opens the
  // ends of the raw piece, and closes those of its guide.
  ofRibs.Tass();
  for (VyrKroJournal* entry = ofRibs.Next(nullptr); entry; entry = ofRibs.Next(entry)) {
    const VyrKroJournalItem* const item = entry->GetItem();
    if (!item || item->GetType() != VyrKroJournal::Creation) continue;
    VyrListPtrVyrGeometry parents;
    item->GetConstructionObjects(parents);
    // A creation of an object from itself alone tells nothing about its origin.
    if (parents.Size() == 1 && parents[1] == item->GetConstructedObject()) entry->SetActiveMode(0);
  }
  const VyrRef<VyrKroJournalList>& journal = run.journal;
  journal->InsertJournal(&ofRibs);
  if (!piece.raw || !piece.raw->GetNbDomains()) return;

  // Without cleaning of the input only the first domain is looked at.
  for (int i = 1; i <= (run.cleaning.cleansInput ? piece.raw->GetNbDomains() : 1); ++i) {
    VyrDomain* const domain = piece.raw->GetDomain(i);
    if (domain->GetDimension() == 0) {
      // A domain that is a mere point does not live on as a wire, so its vertex is closed.
      journal->ReportDeletion({domain->GetCell(1)});
      continue;
    }
    VyrVertex *first = nullptr, *last = nullptr;
    domain->GetExtremities(first, last);
    if (!first || first == last) continue;
    // Ends of an open raw wire start here without a parent.
    journal->ReportCreation({}, first);
    journal->ReportCreation({}, last);
  }
  VyrVertex *first = nullptr, *last = nullptr;
  piece.guide->GetDomain(1)->GetExtremities(first, last);
  if (!first || first == last) return;
  VyrListPtrVyrGeometry gone;
  const bool isAlone = run.parallels.size() == 1;
  // The input's own ends stay open if there is just one parallel, as MakeReport may name them as
  // parents of the result's ends. With two or more parallels both ends of the guide are closed,
  // even where they are the input's.
  if (!isAlone || first != run.inputStart) gone.Append(first);
  if (!isAlone || last != run.inputEnd) gone.Append(last);
  journal->ReportDeletion(gone);
}

// No edges are accepted only if both ends of the guide lie within the offset of the boundary. The
// first end out of reach throws a located error. Without a boundary, or if the guide is no wire,
// nothing is checked.
void ManageNoSolution(const ParallelTask& task, VyrBody* guide, VyrLaw* const* mappings, VyrBody* boundary) {
  auto* const wire = VyrAs<VyrWire>(guide->GetDomain(1));
  if (!wire || !boundary) return;
  const int count = wire->GetNbCells();
  VyrTopData silent(task.configuration);
  for (const bool isStart : {true, false}) {
    // The greatest distance holds for both ends unless mappings allow the law to be evaluated at
    // each.
    double offset = task.greatestDistance;
    if (mappings) {
      VyrCrvParam low, high;
      static_cast<VyrEdge*>(wire->GetCell(isStart ? 1 : count))->GetLimits().GetExtremities(low, high);
      const VyrLaw& mapping = *mappings[isStart ? 0 : count - 1];
      const bool isRising = mapping.Eval(low.GetParam()) < mapping.Eval(high.GetParam());
      // A mapping may fall along its edge, so the smaller value tells which limit belongs to the
      // wire's end. The start takes the low limit if the mapping rises and the high one if it
      // falls; the end takes the opposite.
      offset = task.law->EvalThrough(mapping, (isStart == isRising ? low : high).GetParam());
    }
    const VyrScratch<VyrBody> end(task.factory, MakeVertexBody(task.factory, wire->GetVertex(isStart ? 0 : count)));
    const std::unique_ptr<VyrDistanceMinBodyBody> measure(
        VyrCreateDistanceMinTopo(task.factory, &silent, end.Get(), boundary, VyrSkillAdvanced));
    // Stays negative if no measure could be created, which counts as out of reach.
    double distance = -1;
    if (measure) {
      measure->SetDistanceMax(std::abs(offset) + task.resolution);
      measure->Run();
      distance = measure->GetDistance();
    }
    // The sign of the offset does not matter. With an offset of -5 and a resolution of 0.001, a
    // distance of 5.0005 passes and 5.01 throws.
    if (distance >= 0 && distance <= std::abs(offset) + task.resolution) continue;
    ThrowLocated(task.factory, VyrTopOpInError("TopOpInParallelNoEdgeSolution_ERR_6305"), {guide});
  }
  SaveForDebug("ParalleleNBRNoResult", {guide, task.support});
}

// Closes cells that the journal names but nothing uses any more. One that is its own first image
// gets a creation from nothing, one that is its own last image gets a deletion, and a cell may
// need both.
void CloseRemoved(VyrKroJournalList& journal) {
  VyrListPtrVyrGeometry named, unknown, gone;
  for (VyrKroJournal* const entry : GetItems(&journal)) {
    entry->GetItem()->GetFirstObjs(named);
    entry->GetItem()->GetLastObjs(named);
    const VyrKroJournal::Type type = entry->GetType();
    // These copies are silenced, but the objects they name were gathered above and are checked all
    // the same.
    if (type == VyrKroJournal::CopyOfCutBody || type == VyrKroJournal::CopyOfOtherBody) entry->SetActiveMode(0);
  }
  // A cell named in several reports must be closed only once.
  named.RemoveDuplicates();
  for (VyrGeometry* const object : named) {
    if (!VyrAs<VyrCell>(object) || object->IsUsed()) continue;
    VyrListPtrVyrGeometry firsts, lasts;
    journal.FindFirsts(object, firsts);
    journal.FindLasts(object, lasts);
    if (Has(firsts, object)) unknown.Append(object);
    if (Has(lasts, object)) gone.Append(object);
  }
  // Reported only after the loop, since new reports would change what FindFirsts and FindLasts
  // answer for the cells still to come.
  for (VyrGeometry* const cell : unknown) journal.ReportCreation({}, cell);
  journal.ReportDeletion(gone);
}

// ---- The report of the result

namespace {

// An end of an open wire of the result.
struct ReportedEnd {
  VyrVertex* vertex;
  // The first or last edge of the wire, whose origins SettleEnds looks up.
  VyrEdge* edge;
  VyrCell* border;  // of the support, on which it lies; null inside
  int info;         // 1 start, 2 end
};

// Gives two entries per open wire, start before end. Closed wires and domains without ends give
// none, so four entries mean two open wires.
std::vector<ReportedEnd> FindWireEnds(const VyrBody* result, VyrBody* support, const VyrBody* boundary) {
  std::vector<ReportedEnd> ends;
  for (const VyrDomain* const wire : VyrDomainsOf(result)) {
    VyrVertex* vertices[2] = {nullptr, nullptr};
    wire->GetExtremities(vertices[0], vertices[1]);
    if (!vertices[0] || vertices[0] == vertices[1]) continue;
    for (const int side : {0, 1}) {
      ReportedEnd end{vertices[side], static_cast<VyrEdge*>(wire->GetCell(side ? wire->GetNbCells() : 1)), nullptr,
                      side + 1};
      VyrListPtrVyrCell carriers;
      end.vertex->GetLyingOnCells(support, carriers);
      for (VyrCell* const carrier : carriers) {
        // The first carrier on the boundary is taken, but not the vertex itself if it is a cell of
        // the support. Without a boundary the end counts as inside.
        if (!end.border && boundary && carrier != end.vertex && carrier->IsIn(boundary)) end.border = carrier;
      }
      ends.push_back(end);
    }
  }
  return ends;
}

// Inner vertices of the result are no news for the caller: what the journal says of them is closed with a deletion.
void CloseInnerVertices(VyrBody* result, VyrKroJournalList* journal) {
  VyrListPtrVyrGeometry gone;
  for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(result)) {
    // A vertex that bounds fewer than two cells of the result is an end, not an inner one.
    if (vertex->GetNbBoundedCells(result) < 2) continue;
    VyrListPtrVyrKroJournal reports;
    journal->SearchReportsAbout(vertex, reports);
    bool isMade = false, isOther = false, isDeleted = false;
    for (VyrKroJournal* const report : reports) {
      const VyrKroJournalItem& item = *report->GetItem();
      VyrListPtrVyrGeometry made;
      item.GetNewObjects(made);
      if (item.GetType() == VyrKroJournal::Deletion) {
        isDeleted = true;
      } else if (item.GetType() == VyrKroJournal::Keeping || Has(made, vertex)) {
        isMade = true;
        break;
      } else {
        isOther = true;
      }
    }
    // Completes the pair of creation and deletion. A vertex known only as a parent gets both, one
    // that is only deleted gets the creation, one that is only made gets the deletion, and one
    // never mentioned gets nothing.
    if ((isOther || isDeleted) && !isMade) journal->ReportCreation({}, vertex);
    if ((isOther || isMade) && !isDeleted) gone.Append(vertex);
  }
  journal->ReportDeletion(gone);
}

void AddSharpness(VyrRef<VyrKroJournalList>& journal, VyrBody* result) {
  // In radians, as 0.5 times pi over 180 is about 0.0087266.
  constexpr double kHalfDegree = 0.0087266463;
  // The builder writes into the journal itself, so a copy is needed to undo half-done work.
  const auto kept = VyrRef<VyrKroJournalList>::Adopt(journal->Duplicate());
  try {
    VyrTopData data(journal->GetConfiguration(), journal.get());
    const std::unique_ptr<VyrTopOperator> builder(
        VyrCreateSharpnessJournalInfoBuilder(&data, result, 0, 0, 1, kHalfDegree));
    if (builder) builder->Run();
  } catch (const VyrError&) {
    // An error here costs only the sharpness. The reference handed in now holds the copy, so plain
    // pointers to the former journal must not be used after this call.
    journal = kept;
  }
}

void SilenceDeletions(VyrKroJournalList* journal) {
  for (VyrKroJournal* const entry : GetItems(journal)) {
    if (entry->GetType() == VyrKroJournal::Deletion) entry->SetActiveMode(0);
  }
  journal->Tass();
}

// Of all vertices only the ends of wires are left in the journal. An end inside the shell comes from edges and faces,
// one on its border from the offset wire's end too, or from the border where the wires say which end is which.
void SettleEnds(VyrKroJournalList* journal, const std::vector<ReportedEnd>& ends, const VyrBody* wire,
                bool hasShellEnds) {
  const auto nbInside = std::count_if(ends.begin(), ends.end(), [](const ReportedEnd& end) { return !end.border; });
  const bool isClosed = wire->GetDomain(1)->IsClosed();
  // The border counts only with at least two open wires and few ends inside: two at most for an
  // open input, none for a closed one. An open input whose result is two wires with two ends
  // inside and two on the border qualifies; with three inside it does not.
  const bool countsBorder = hasShellEnds && ends.size() >= 4 && nbInside <= (isClosed ? 0 : 2);
  // Made only for an open input. For a closed one countsBorder still decides which parents are
  // kept, but no creations are added.
  const auto borderEnds = countsBorder && !isClosed
                              ? VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(journal->GetConfiguration()))
                              : nullptr;
  VyrVertex *wireStart = nullptr, *wireEnd = nullptr;
  wire->GetDomain(1)->GetExtremities(wireStart, wireEnd);

  VyrListPtrVyrGeometry gone;
  const auto findEnd = [&](const VyrGeometry* vertex) {
    return std::find_if(ends.begin(), ends.end(), [&](const ReportedEnd& end) { return end.vertex == vertex; });
  };
  for (VyrKroJournal* const entry : GetItems(journal)) {
    VyrKroJournalItem& item = *entry->GetItem();
    if (item.GetType() == VyrKroJournal::Deletion) {
      entry->SetActiveMode(0);
    } else if (item.GetType() == VyrKroJournal::Modification) {
      VyrListPtrVyrGeometry made;
      item.GetNewObjects(made);
      for (VyrGeometry* const object : made) {
        // An image that is a vertex but no end is closed after the loop, while the modification
        // itself stays active.
        if (VyrAs<VyrVertex>(object) && findEnd(object) == ends.end()) gone.Append(object);
      }
    } else if (item.GetType() == VyrKroJournal::Creation && VyrAs<VyrVertex>(item.GetConstructedObject())) {
      const auto end = findEnd(item.GetConstructedObject());
      if (end == ends.end()) {
        entry->SetActiveMode(0);
        continue;
      }
      const bool isOnBorder = countsBorder && end->border;
      bool isFromWireEnd = false, namesBorder = false;
      VyrListPtrVyrGeometry parents, kept;
      item.GetConstructionObjects(parents);
      for (VyrGeometry* const parent : parents) {
        if (!parent) continue;
        if (VyrAs<VyrVertex>(parent)) {
          // Other vertices are left out of the kept parents. The input's own end is kept only for
          // an end on the border; inside, edges and faces have to be enough.
          if (parent != wireStart && parent != wireEnd) continue;
          isFromWireEnd = true;
          if (isOnBorder) kept.Append(parent);
        } else if (isOnBorder && parent == end->border) {
          // The border is noted but not kept here. As namesBorder is then set, no second creation
          // is made from it.
          namesBorder = true;
        } else {
          kept.Append(parent);
        }
      }
      // The parents are replaced only if the input's end was among them; otherwise the report
      // stays whole.
      if (isFromWireEnd) item.SetFirstObjs(kept);
      if (!isOnBorder || namesBorder || !borderEnds) continue;
      // An end on the border whose report does not name it gets a further creation, from the
      // border cell and the edges from which its own edge came.
      VyrListPtrVyrGeometry sources{end->border}, firsts;
      journal->FindFirsts(end->edge, firsts, 1);
      for (VyrGeometry* const first : firsts) {
        // The search may return the edge itself, which is no origin.
        if (VyrAs<VyrEdge>(first) && first != end->edge) sources.Append(first);
      }
      borderEnds->ReportCreation(sources, end->vertex, new VyrKroJournalInfo(end->info));
    }
  }
  journal->ReportDeletion(gone);
  // Inserted after the loop, so that the searches for origins above do not meet these new reports.
  if (borderEnds) journal->InsertJournal(borderEnds.get());
  journal->Tass();
}

// Where pieces met, an end also comes from vertices that were made on the way, of which nothing else is said.
void CloseStages(VyrVertex* end, const VyrListPtrVyrBody& inputs, VyrKroJournalList* journal) {
  VyrListPtrVyrGeometry origins;
  journal->FindFirsts(end, origins, 1);
  for (VyrGeometry* const origin : origins) {
    // Called only once the origin has proved to be a vertex, which makes the cast valid.
    const auto holds = [&](const VyrBody* input) { return static_cast<const VyrCell*>(origin)->IsIn(input); };
    // Vertices of the inputs are true origins and stay as they are; the others get a creation from
    // nothing.
    if (VyrAs<VyrVertex>(origin) && std::ranges::none_of(inputs, holds)) journal->ReportCreation({}, origin);
  }
}

}  // namespace

// Needs the extrapolation tool, the inputs and the finished result in the run. Below the level of
// the cut by a sphere it ends after sharpness, so vertices are not settled and deletions stay
// active.
void MakeReport(VyrParallelRun& run) {
  VyrRef<VyrKroJournalList>& journal = run.journal;
  VyrBody* const result = run.result;
  CloseInnerVertices(result, journal.get());

  const int kind = run.extrapolationTool->GetExtrapInfo();
  const bool hasCorners = kind == VyrExtrapolCorner || kind == VyrExtrapolThickWireCorner;
  for (VyrDomain* const domain : VyrDomainsOf(result)) {
    VyrVertex *first = nullptr, *last = nullptr;
    domain->GetExtremities(first, last);
    if (!first || first == last) continue;
    for (VyrVertex* const end : {first, last}) CloseStages(end, {run.wire, run.support}, journal.get());
    // With corners the ends carry a number, 1 for the start and 2 for the end, and no parent.
    // Otherwise they name the input's ends, or nothing where the input has none.
    if (hasCorners) {
      journal->ReportCreation({}, first, new VyrKroJournalInfo(1));
      journal->ReportCreation({}, last, new VyrKroJournalInfo(2));
    } else {
      journal->ReportCreation(run.inputStart ? VyrListPtrVyrGeometry{run.inputStart} : VyrListPtrVyrGeometry(), first);
      journal->ReportCreation(run.inputEnd ? VyrListPtrVyrGeometry{run.inputEnd} : VyrListPtrVyrGeometry(), last);
    }
  }
  journal->Tass();
  // Takes the reference itself, as it may exchange the journal. The plain pointers below are
  // therefore fetched anew.
  AddSharpness(journal, result);
  if (!VyrIsAtLevel(run.configuration, VyrKroVersionLevel_Parallel_CutBySphere)) return;
  SettleEnds(journal.get(), FindWireEnds(result, run.support, run.boundary), run.wire,
             VyrIsAtLevel(run.configuration, VyrKroVersionLevel_Parallel_ShellBoundary));
  // Comes last, because SettleEnds adds deletions of its own that must be silenced too.
  SilenceDeletions(journal.get());
}

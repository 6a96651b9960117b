/*
 * Simplifies the wires of a parallel's result and replaces the body only if every step succeeds.
 * CleanOutputWire takes the wires one by one, splits each where it crosses itself, simplifies the
 * parts, joins them again and restores the order of the domains. It writes to a journal of its
 * own, which goes into the caller's once the result is complete. The two functions at the end keep
 * lists of protected cells up to date: one follows cells through a journal, the other collects
 * those at the ends of open wires.
 */
#include "ParallelCleaning.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "ParallelTask.h"
#include "SimplifyReport.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCreateTopAssemble.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrIsBetweenLevels.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrLayDownOperator.h"
#include "VyrMathConstants.h"
#include "VyrScratch.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopJournalTools.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "VyrWireIntersectionChecker.h"

namespace {

// The caller takes over the body, here mostly by putting it into a scratch.
VyrBody* MakeBodyOf(VyrGeoFactory* factory, VyrDomain* domain) {
  VyrUnfinishedBody body(factory);
  body.Get()->AddDomain(domain, 3);
  return body.Keep();
}

// A part of one wire, simplified or not.
struct Piece {
  std::unique_ptr<VyrScratch<VyrBody>> body;
  int origin;  // domain that it comes from
};

// Edges and vertices that belong to a body, out of a list.
VyrListPtrVyrCell SelectCellsOf(const VyrBody* body, const VyrListPtrVyrCell& cells) {
  VyrListPtrVyrCell own;
  for (VyrCell* const cell : cells) {
    if (cell && cell->GetDimension() <= 1 && body->Owns(cell)) own.Append(cell);
  }
  return own;
}

// Protected edges become the new ones between the images of their ends, and count again as what fills a gap.
void CarryOver(VyrListPtrVyrCell& cells, const VyrListPtrVyrEdge& images, const VyrListPtrVyrVertex& vertices,
               const VyrListPtrVyrVertex& vertexImages, VyrTopData* topData) {
  // By reference, so that an image takes the place of the old edge within the list itself.
  for (VyrCell*& cell : cells) {
    const auto* const edge = VyrAs<VyrEdge>(cell);
    if (!edge) continue;
    // Locate counts from 1 and gives 0 for a vertex that is not listed. The same position in
    // vertexImages holds the image.
    const int start = vertices.Locate(edge->GetStartVertex()), end = vertices.Locate(edge->GetEndVertex());
    if (!start || !end) continue;
    const VyrVertex *const newStart = vertexImages[start], *const newEnd = vertexImages[end];
    for (VyrEdge* const image : images) {
      // The right edge is the first that both new end vertices bound.
      if (!image || !newStart || !newEnd || !newStart->IsBounding(image) || !newEnd->IsBounding(image)) continue;
      cell = image;
      break;
    }
    // ListEndCellsOfOpenWires has set this mark to 0. It is set again even when no image was found
    // and the old edge stays.
    cell->SetClosingMark(topData, 1);
  }
}

// Joined pieces come in any order. The new body has a domain for each origin, in their order; null when an edge has
// not exactly one image or a wire fell apart.
VyrBody* RestoreOrder(VyrGeoFactory* factory, const std::vector<Piece>& pieces, const VyrBody* joined,
                      const VyrKroJournalList& journal) {
  VyrUnfinishedBody ordered(factory);
  VyrDomain* domain = nullptr;
  const VyrDomain* from = nullptr;
  for (std::size_t i = 0; i < pieces.size(); ++i) {
    const VyrBody* const piece = pieces[i].body->Get();
    if (i == 0 || pieces[i].origin != pieces[i - 1].origin) {
      // A domain is added once its last piece is done, so the final one follows after the loop.
      if (domain) ordered.Get()->AddDomain(domain, 3);
      domain = ordered.Get()->CreateDomain(piece->GetDimension(), 3, 3);
      from = nullptr;
    }
    if (piece->GetDimension() == 0) {
      domain->AddCell(piece->GetDomain(1)->GetCell(1));
      continue;
    }
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(piece)) {
      VyrListPtrVyrGeometry images;
      journal.FindLasts(edge, images, 1);
      images.RemoveNulls();
      images.RemoveDuplicates();
      auto* const image = images.Size() == 1 ? VyrAs<VyrEdge>(images[1]) : nullptr;
      if (!image) return nullptr;
      // The first image fixes the joined domain. All further edges of this origin must lie in it,
      // or the wire fell apart; it also gives their orientation.
      if (!from) from = image->GetBoundedDomain(joined);
      short orientation = 1;
      if (!from || !from->GetPosition(image, &orientation)) return nullptr;
      // Several edges may have been merged into one image, which must be added only once.
      if (!domain->GetPosition(image)) domain->AddCell(image, orientation);
    }
  }
  if (domain) ordered.Get()->AddDomain(domain, 3);
  return ordered.Keep();
}

// Runs of a wire's edges, by their positions, none of which crosses itself.
std::vector<std::vector<int>> FindRuns(const VyrDomain* wire, VyrBody* body, const VyrBody* crossings) {
  std::vector<VyrListPtrVyrCell> around;  // edges that meet at each crossing
  for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(crossings)) {
    VyrListPtrVyrCell supports{vertex}, edges;
    vertex->GetLyingOnCells(body, supports);
    for (VyrCell* const support : supports) {
      if (support->GetDimension() == 0)
        support->GetBoundedCells(body, edges);
      else
        edges.Append(support);
    }
    edges.RemoveDuplicates();
    around.push_back(edges);
  }
  std::vector<std::vector<int>> runs(1);
  VyrListPtrVyrCell pending;  // must not follow in the present run
  for (int i = 1; i <= wire->GetNbCells(); ++i) {
    VyrCell* const edge = wire->GetCell(i);
    if (pending.Locate(edge)) {
      runs.emplace_back();
      // The new run has not met any crossing so far, so it starts with nothing to avoid.
      pending.RemoveAll();
    }
    runs.back().push_back(i);
    for (VyrListPtrVyrCell& edges : around) {
      // An edge is taken out before the others are put on the list, so it never bars itself.
      if (edges.Remove(edge)) pending.Append(edges);
    }
  }
  return runs;
}

// How far the simplification may go, as the distance tool tells it.
struct Cleaning {
  double angle = 0, tolerance = 0, ratios[2] = {0, 0};
  // Protected cells live on in their images, and only what was replaced is reported gone: since two levels.
  bool carriesOver = false, sparesOthers = false;
};

// Nothing is answered when no cleaning is wanted. Without a tool the mode stays 0, so the calls
// after that check have one.
std::optional<Cleaning> ReadCleaning(const VyrTopDistanceTool* tool, VyrSoftwareConfiguration* configuration,
                                     bool in3D) {
  int mode = 0;
  Cleaning cleaning;
  if (tool) tool->GetCleaningMode(mode, &cleaning.angle);
  if (mode < 1) return std::nullopt;
  // In modes 1 and 2 the angle comes in radians: 0.1 becomes about 5.73 degrees. Higher modes
  // leave it as it is.
  if (mode <= 2) cleaning.angle *= VyrRadianToDegree;
  if (mode == 2) tool->GetCurvatureRatio(cleaning.ratios[0], cleaning.ratios[1]);
  tool->GetCleanOutputWireTolerance(cleaning.tolerance);
  // Carrying over needs a support, so a cleaning in space leaves it out.
  cleaning.carriesOver = !in3D && VyrIsAtLevel(configuration, VyrKroVersionLevel_Parallel_MissingSolTask);
  cleaning.sparesOthers =
      VyrIsAtLevel(configuration, VyrKroVersionLevel_EuclideanParallel_CleaningErrorJournalUpdate) ||
      VyrIsBetweenLevels(configuration, VyrKroVersionLevel_KroR420FD05HF8, VyrKroVersionLevel_KroR420FD05HF20);
  return cleaning;
}

// Null when the part stays as it is. The support is null for a cleaning in space.
VyrBody* Simplify(VyrSimplifyParallelTool& tool, Cleaning cleaning, VyrBody* part, VyrBody* support,
                  VyrListPtrVyrCell& carried, VyrTopData& data) {
  VyrListPtrVyrCell fixed = SelectCellsOf(part, carried);
  VyrListPtrVyrEdge images;
  VyrListPtrVyrVertex vertices, vertexImages;
  double deformation = 0;
  const bool carries = cleaning.carriesOver;
  VyrBody* const simple = tool.Simplify(part, support, fixed.Size() ? &fixed : nullptr, cleaning.tolerance,
                                        cleaning.angle, cleaning.ratios, deformation, carries ? &images : nullptr,
                                        carries ? &vertices : nullptr, carries ? &vertexImages : nullptr);
  // Getting the same part back counts as no change; otherwise the caller would replace a body by
  // itself and report it as replaced.
  if (!simple || simple == part) return nullptr;
  // Only after success, so that a part that stays keeps its protected cells in the list.
  if (carries) CarryOver(carried, images, vertices, vertexImages, &data);
  return simple;
}

// One domain for each origin; null when that fails.
VyrBody* JoinPieces(VyrGeoFactory* factory, const std::vector<Piece>& pieces, double tolerance, VyrTopData& data) {
  if (pieces.empty()) return nullptr;
  if (pieces.size() == 1) return pieces[0].body->Keep();
  VyrListPtrVyrBody bodies;
  for (const Piece& piece : pieces) bodies.Append(piece.body->Get());
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory, &data, &bodies));
  join->SetFreezeMode(VyrBodyFreezeOff);
  // The tolerance may be 0, so the resolution serves as the least value.
  join->SetTolerance(std::max(tolerance, factory->GetResolution()));
  join->Run();
  VyrScratch<VyrBody> joined(factory, join->GetResult());
  if (!joined.Get() || !data.GetJournal()) return joined.Keep();
  return RestoreOrder(factory, pieces, joined.Get(), *data.GetJournal());
}

// Leads from the cells of the inputs to those of the result, and says no more.
void CompleteReport(VyrKroJournalList* journal, VyrBody* result, VyrListPtrVyrBody inputs) {
  VyrTopJournalTools tools(journal, result);
  inputs.RemoveNulls();
  tools.AddInputBodies(inputs);
  tools.ReplaceOperandes();
  VyrListPtr<VyrKroJournal> items;
  VyrTopJournalTools::GetAllItemsWithoutTass(journal, items);
  for (VyrKroJournal* const item : items) static_cast<VyrKroJournalItem*>(item)->SetAssociatedInfo(nullptr);
}

// The cells of the old wires are gone; of those that are spared only the domains that were replaced.
void ReportOldCells(const VyrBody& wires, bool sparesOthers, const VyrRawCollint& replaced,
                    VyrKroJournalList& journal) {
  VyrListPtrVyrGeometry deleted;
  for (int i = 1; i <= wires.GetNbDomains(); ++i) {
    const VyrDomain* const domain = wires.GetDomain(i);
    // A spared wire that was not simplified still has its edges in the result, so they must not be
    // reported as gone. Single points are reported in any case.
    if (domain->GetDimension() == 1 && sparesOthers && !replaced.Locate(i)) continue;
    for (int k = 1; k <= domain->GetNbCells(); ++k) deleted.Append(domain->GetCell(k));
    VyrVertex *first = nullptr, *last = nullptr;
    // For a wire the two end vertices are added to its edges; the vertices between them are not
    // listed.
    if (domain->GetDimension() == 1) domain->GetExtremities(first, last);
    if (first) deleted.Append(first);
    if (last) deleted.Append(last);
  }
  // A closed wire has the same vertex at both ends, and wires may share cells, so each is reported
  // once.
  deleted.RemoveDuplicates();
  journal.ReportDeletion(deleted);
}

}  // namespace

// Answers true only if wire was replaced. On false the caller's body, list and pointer are as
// before, because the work is done on copies and scratch bodies.
bool CleanOutputWire(const ParallelTask& task, VyrBody*& wire, VyrKroJournalList* journal, int startWire, int endWire,
                     VyrListPtrVyrCell* protectedCells, bool in3D) {
  VyrGeoFactory* const factory = task.factory;
  VyrSoftwareConfiguration* const configuration = task.configuration;
  if (!wire || !task.simplifyTool) return false;
  const std::optional<Cleaning> cleaning =
      ReadCleaning(VyrTopDistanceTool::CastToTopDistanceTool(task.distanceTool), configuration, in3D);
  if (!cleaning) return false;

  VyrRef<VyrKroJournalList> own;
  // A separate journal keeps the traces of a failed attempt out of the caller's.
  if (journal) own = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration));
  const SimplifyReport report(*task.simplifyTool, own.get());
  VyrTopData data(configuration, own.get());
  VyrListPtrVyrCell carried;
  if (protectedCells) carried = *protectedCells;
  // May hold the same domain several times, once for each simplified part; it is only searched, so
  // that does no harm.
  VyrRawCollint replaced;
  VyrScratch<VyrBody> result(factory, nullptr);
  try {
    std::vector<Piece> pieces;
    const auto keep = [&](VyrBody* body, int origin) {
      pieces.push_back({std::make_unique<VyrScratch<VyrBody>>(factory, body), origin});
    };
    for (int i = 1; i <= wire->GetNbDomains(); ++i) {
      VyrScratch<VyrBody> whole(factory, MakeBodyOf(factory, wire->GetDomain(i)));
      // Points have nothing to simplify. The two wire numbers count when negative: -3 leaves
      // domain 3 as it is, while a positive number matches none.
      if (wire->GetDomain(i)->GetDimension() == 0 || i == -startWire || i == -endWire) {
        keep(whole.Keep(), i);
        continue;
      }
      // A wire that does not cross itself gives null here and goes on as one part.
      if (VyrBody* const parts = SplitAtSelfIntersections(task, whole.Get())) whole.Replace(parts);
      for (int k = 1; k <= whole.Get()->GetNbDomains(); ++k) {
        VyrScratch<VyrBody> part(factory, MakeBodyOf(factory, whole.Get()->GetDomain(k)));
        if (VyrBody* const simple =
                Simplify(*task.simplifyTool, *cleaning, part.Get(), in3D ? nullptr : task.support, carried, data)) {
          part.Replace(simple);
          replaced.Append(i);
        }
        // Parts that could not be simplified are kept as well, or the joined wire would have
        // holes.
        keep(part.Keep(), i);
      }
    }
    result.Replace(JoinPieces(factory, pieces, cleaning->tolerance, data));
    // Each old domain needs exactly one new one, since callers may go by their numbers.
    if (!result.Get() || result.Get()->GetNbDomains() != wire->GetNbDomains()) return false;
    if (journal) {
      CompleteReport(own.get(), result.Get(), {task.wire, task.support});
      journal->InsertJournal(own.get());
    }
  } catch (const VyrError&) {
    return false;
  }

  // The old cells are read here, so this has to come before the old body is removed.
  if (journal) ReportOldCells(*wire, cleaning->sparesOthers, replaced, *journal);
  factory->Remove(wire);
  wire = result.Keep();
  if (protectedCells) *protectedCells = carried;
  return true;
}

// Null means that there is nothing to split. Only the first domain is looked at, so the body
// should hold a single wire. The parts take over the edges with their orientation, in the order of
// the wire.
VyrBody* SplitAtSelfIntersections(const ParallelTask& task, VyrBody* wire) {
  VyrGeoFactory* const factory = task.factory;
  VyrTopData silent(task.configuration);
  const std::unique_ptr<VyrWireIntersectionChecker> checker(VyrCreateWireIntersectionChecker(factory, &silent, wire));
  VyrDomain* const domain = wire->GetDomain(1);
  // With no second wire given, the first is checked against itself.
  checker->SetWiresToCheck(domain, nullptr);
  checker->SetTopologicalResultMode(1);
  checker->Run();
  const VyrScratch<VyrBody> found(factory, checker->GetResult());
  if (!checker->GetLogicalResult() || !found.Get()) return nullptr;
  VyrScratch<VyrBody> places(factory, factory->CreateBody());
  for (VyrDomain* const place : VyrDomainsOf(found.Get())) {
    // Only points can part a wire into runs; results of a higher dimension are left out.
    if (place->GetDimension() == 0) places.Get()->AddDomain(place, 3);
  }
  if (!places.Get()->GetNbDomains()) return nullptr;
  const std::unique_ptr<VyrLayDownOperator> layDown(VyrCreateTopLayDown(factory, &silent, places.Get(), wire));
  layDown->Run();
  VyrBody* const laid = layDown->GetResult();
  // The operator may answer the very body it was given. That one already belongs to places, and a
  // second owner would remove it twice.
  const VyrScratch<VyrBody> own(factory, laid == places.Get() ? nullptr : laid);
  if (!laid) return nullptr;

  VyrUnfinishedBody parts(factory);
  for (const std::vector<int>& run : FindRuns(domain, wire, laid)) {
    VyrWire* const part = parts.Get()->CreateWire();
    for (const int at : run) {
      short orientation = 1;
      VyrCell* const edge = domain->GetCell(at, &orientation);
      part->AddCell(edge, orientation);
    }
    parts.Get()->AddDomain(part, 3);
  }
  return parts.Get()->GetNbDomains() ? parts.Keep() : nullptr;
}

// An edge that was split brings in all its parts, while one that shrank to a vertex drops out, as
// the dimension must stay the same.
void UpdateCellsThroughJournal(VyrBody* body, VyrKroJournalList* journal, VyrListPtrVyrCell& cells) {
  VyrListPtrVyrCell kept;
  for (VyrCell* const cell : cells) {
    VyrListPtrVyrGeometry images;
    if (journal) journal->FindLasts(cell, images, 0);
    // No entry in the journal means that the cell was not touched, so it stands for itself.
    if (!images.Size()) images.Append(cell);
    // Leaves the whole list as it was, since cells is only assigned at the end.
    if (images.Locate(nullptr)) return;
    for (VyrGeometry* const image : images) {
      auto* const own = VyrAs<VyrCell>(image);
      if (own && own->GetDimension() == cell->GetDimension() && own->GetDimension() <= 1 && body->Owns(own))
        kept.Append(own);
    }
  }
  cells = kept;
}

// Finds the first and last edge of each open wire that carry the closing mark, and lists them with
// their vertices. Two such edges at separate places give six cells; if they share a vertex, five
// remain after the duplicates are gone.
VyrListPtrVyrCell ListEndCellsOfOpenWires(const ParallelTask& task, const VyrBody* wires) {
  VyrListPtrVyrCell cells;
  VyrTopData data(task.configuration);
  for (VyrDomain* const domain : VyrDomainsOf(wires)) {
    const auto* const wire = VyrAs<VyrWire>(domain);
    // With a single edge the first and last would be the same one, so such wires are passed over.
    if (!wire || wire->IsClosed() || wire->GetNbCells() < 2) continue;
    for (const int position : {1, wire->GetNbCells()}) {
      auto* const edge = static_cast<VyrEdge*>(wire->GetCell(position));
      if (edge->GetClosingMark() != 1 || VyrIsMissing({edge->GetStartVertex(), edge->GetEndVertex()})) continue;
      cells.Append(edge->GetStartVertex());
      cells.Append(edge->GetEndVertex());
      // Taken back while the edge is on the list; CarryOver sets it again on the edge that follows
      // from it.
      edge->SetClosingMark(&data, 0);
      cells.Append(edge);
    }
  }
  cells.RemoveDuplicates();
  return cells;
}

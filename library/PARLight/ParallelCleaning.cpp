// Cleaning of a parallel: each wire is parted where it crosses itself, simplified, and put together again.
#include <algorithm>
#include <cmath>

#include "SimplifyReport.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCreateTopAssemble.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrLayDownOperator.h"
#include "VyrMathConstants.h"
#include "VyrScratch.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopJournalTools.h"
#include "VyrTopParallelCx2.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "VyrWireIntersectionChecker.h"

namespace {

// Wraps one domain in a body of its own, because both the split and the simplification below take
// bodies. The caller owns the new body, and puts it into a scratch at once.
VyrBody* MakeBodyOf(VyrGeoFactory* factory, VyrDomain* domain) {
  VyrUnfinishedBody body(factory);
  body.Get()->AddDomain(domain, 3);
  return body.Keep();
}

// A part of one wire, simplified or not.
struct Piece {
  // A vector moves its elements as it grows. With the pointer between, the scratch that owns the
  // body stays where it is.
  std::unique_ptr<VyrScratch<VyrBody>> body;
  // Counted from 1. `CleanOutputWire` adds pieces with rising origins, so those of one wire are
  // neighbours in the list, and `RestoreOrder` relies on that.
  int origin;  // domain that it comes from
};

// Edges and vertices that belong to a body, out of a list.
VyrListPtrVyrCell SelectCellsOf(const VyrBody* body, const VyrListPtrVyrCell& cells) {
  VyrListPtrVyrCell own;
  for (VyrCell* const cell : cells) {
    // Edges have dimension 1 and vertices 0. A part that holds none of the listed cells gets an
    // empty list, for which the caller hands null to the simplification.
    if (cell && cell->GetDimension() <= 1 && body->Owns(cell)) own.Append(cell);
  }
  return own;
}

// Protected edges become the new ones between the images of their ends, and count again as what fills a gap.
void CarryOver(VyrListPtrVyrCell& cells, const VyrListPtrVyrEdge& images, const VyrListPtrVyrVertex& vertices,
               const VyrListPtrVyrVertex& vertexImages, VyrTopData* topData) {
  for (VyrCell*& cell : cells) {
    const auto* const edge = VyrAs<VyrEdge>(cell);
    if (!edge) continue;
    // Positions start at 1, so 0 means that an end is not among the vertices that were told. Such
    // an edge stays in the list as it is, without a new mark.
    const int start = vertices.Locate(edge->GetStartVertex()), end = vertices.Locate(edge->GetEndVertex());
    if (!start || !end) continue;
    const VyrVertex *const newStart = vertexImages[start], *const newEnd = vertexImages[end];
    for (VyrEdge* const image : images) {
      // An image is taken when it touches the new vertices of both ends; one shared end would also
      // fit the edge beside it.
      if (!image || !newStart || !newEnd || !newStart->IsBounding(image) || !newEnd->IsBounding(image)) continue;
      cell = image;
      break;
    }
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
    // A new origin closes the domain under way and opens the next. With origins 1, 1, 2 the first
    // two pieces fill one domain, and the third starts another.
    if (i == 0 || pieces[i].origin != pieces[i - 1].origin) {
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
      // The same image may be told twice. Without this the size would be 2, the edge would pass
      // for a divided one, and the whole cleaning would be given up.
      images.RemoveDuplicates();
      auto* const image = images.Size() == 1 ? VyrAs<VyrEdge>(images[1]) : nullptr;
      if (!image) return nullptr;
      // The first image chooses the joined domain for this origin. Later ones are looked up in the
      // same domain, so an edge that landed in another one has no position there, and the
      // orientations fit one direction.
      if (!from) from = image->GetBoundedDomain(joined);
      short orientation = 1;
      if (!from || !from->GetPosition(image, &orientation)) return nullptr;
      // Two edges may have one image in common, which must stand in the wire once.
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
    // A crossing may lie on a vertex of the wire or inside an edge. In the first case the edges
    // that the vertex bounds meet there, in the second the edge itself is noted.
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
    // Example: edges 2, 3, 7 and 8 meet at one crossing. Passing 2 makes 3, 7 and 8 pending, so 3
    // starts a run; it leaves 7 and 8 pending, and each of these starts one, too. The runs are
    // 1-2, 3-6, 7 and 8 onwards, and the loop 3-7 does not close within a run.
    if (pending.Locate(edge)) {
      runs.emplace_back();
      pending.RemoveAll();
    }
    runs.back().push_back(i);
    for (VyrListPtrVyrCell& edges : around) {
      if (edges.Remove(edge)) pending.Append(edges);
    }
  }
  return runs;
}

}  // namespace

// Works in scratch bodies and a journal of its own, and hands over at the end. On false, `wire`,
// the caller's list of protected cells and the caller's journal are therefore as they were.
bool VyrTopParallelCx2::CleanOutputWire(VyrBody*& wire, short, VyrKroJournalList* journal, int startWire, int endWire,
                                        VyrListPtrVyrCell* protectedCells, bool in3D) {
  VyrGeoFactory* const factory = GetFactory();
  const VyrTopDistanceTool* const distanceTool = VyrTopDistanceTool::CastToTopDistanceTool(distanceTool_);
  if (!wire || !simplifyTool_ || !factory || !distanceTool) return false;
  int mode = 0;
  double angle = 0, tolerance = 0, ratios[2] = {0, 0};
  distanceTool->GetCleaningMode(mode, &angle);
  if (mode < 1) return false;
  if (mode <= 2) angle *= VyrRadianToDegree;
  if (mode == 2) distanceTool->GetCurvatureRatio(ratios[0], ratios[1]);
  distanceTool->GetCleanOutputWireTolerance(tolerance);
  VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  const short level = GetKroLevel(configuration, "VyrTopParallelCx2::CleanOutputWire");
  const bool carriesOver = !in3D && level >= VyrKroVersionLevel_Parallel_MissingSolTask;
  // Decides whether wires that the simplification left alone are spared when deletions are
  // reported at the end.
  const bool sparesOthers = level >= VyrKroVersionLevel_EuclideanParallel_CleaningErrorJournalUpdate ||
                            (level >= VyrKroVersionLevel_KroR420FD05HF8 && level <= VyrKroVersionLevel_KroR420FD05HF20);

  VyrRef<VyrKroJournalList> own;
  if (journal) own = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration));
  const SimplifyReport report(*simplifyTool_, own.get());
  VyrTopData data(configuration, own.get());
  VyrListPtrVyrCell carried;
  if (protectedCells) carried = *protectedCells;
  VyrRawCollint replaced;
  VyrScratch<VyrBody> result(factory, nullptr);
  try {
    std::vector<Piece> pieces;
    const auto keep = [&](VyrBody* body, int origin) {
      pieces.push_back({std::make_unique<VyrScratch<VyrBody>>(factory, body), origin});
    };
    for (int i = 1; i <= wire->GetNbDomains(); ++i) {
      VyrScratch<VyrBody> whole(factory, MakeBodyOf(factory, wire->GetDomain(i)));
      // A point has nothing to simplify, and a negative position marks a wire that must stay: with
      // `startWire` -2 the second one is kept. They still become pieces, so that the number and
      // order of domains hold.
      if (wire->GetDomain(i)->GetDimension() == 0 || i == -startWire || i == -endWire) {
        keep(whole.Keep(), i);
        continue;
      }
      // Null means that there is nothing to part; the wire then goes on as its own single part.
      if (VyrBody* const parts = SplitAtSelfIntersections(whole.Get())) whole.Replace(parts);
      for (int k = 1; k <= whole.Get()->GetNbDomains(); ++k) {
        VyrScratch<VyrBody> part(factory, MakeBodyOf(factory, whole.Get()->GetDomain(k)));
        VyrListPtrVyrCell fixed = SelectCellsOf(part.Get(), carried);
        VyrListPtrVyrEdge images;
        VyrListPtrVyrVertex vertices, vertexImages;
        double deformation = 0;
        VyrBody* const simple =
            simplifyTool_->Simplify(part.Get(), in3D ? nullptr : support_, fixed.Size() ? &fixed : nullptr, tolerance,
                                    angle, ratios, deformation, carriesOver ? &images : nullptr,
                                    carriesOver ? &vertices : nullptr, carriesOver ? &vertexImages : nullptr);
        // Null or the part itself means that nothing was simplified, and the part is kept as it
        // is.
        if (simple && simple != part.Get()) {
          if (carriesOver) CarryOver(carried, images, vertices, vertexImages, &data);
          part.Replace(simple);
          if (sparesOthers) replaced.Append(i);
        }
        keep(part.Keep(), i);
      }
    }

    if (pieces.size() == 1) {
      result.Replace(pieces[0].body->Keep());
    } else if (pieces.size() > 1) {
      VyrListPtrVyrBody bodies;
      for (const Piece& piece : pieces) bodies.Append(piece.body->Get());
      const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory, &data, &bodies));
      join->SetFreezeMode(VyrBodyFreezeOff);
      // The join bridges what the simplification was allowed to move, and at least the resolution
      // of the factory.
      join->SetTolerance(std::max(tolerance, factory->GetResolution()));
      join->Run();
      result.Replace(join->GetResult());
      // Images are found through the journal, so the order is restored where there is one. If that
      // fails the result becomes null, and the check below gives up.
      if (result.Get() && own) result.Replace(RestoreOrder(factory, pieces, result.Get(), *own));
    }
    // Callers refer to wires by position, so a result with more or fewer domains than before is
    // refused.
    if (!result.Get() || result.Get()->GetNbDomains() != wire->GetNbDomains()) return false;
    if (journal) {
      VyrTopJournalTools tools(own.get(), result.Get());
      VyrListPtrVyrBody inputs{wire_, support_};
      inputs.RemoveNulls();
      tools.AddInputBodies(inputs);
      tools.ReplaceOperandes();
      VyrListPtr<VyrKroJournal> items;
      VyrTopJournalTools::GetAllItemsWithoutTass(own.get(), items);
      for (VyrKroJournal* const item : items) static_cast<VyrKroJournalItem*>(item)->SetAssociatedInfo(nullptr);
      // The last step that can end in the handler: an error further up leaves the caller's journal
      // without any entry of this run.
      journal->InsertJournal(own.get());
    }
  } catch (const VyrError&) {
    return false;
  }

  if (journal) {
    VyrListPtrVyrGeometry deleted;
    for (int i = 1; i <= wire->GetNbDomains(); ++i) {
      const VyrDomain* const domain = wire->GetDomain(i);
      // A wire of which no part was replaced is not reported as deleted. Points are reported in
      // any case.
      if (domain->GetDimension() == 1 && sparesOthers && !replaced.Locate(i)) continue;
      for (int k = 1; k <= domain->GetNbCells(); ++k) deleted.Append(domain->GetCell(k));
      VyrVertex *first = nullptr, *last = nullptr;
      if (domain->GetDimension() == 1) domain->GetExtremities(first, last);
      if (first) deleted.Append(first);
      if (last) deleted.Append(last);
    }
    deleted.RemoveDuplicates();
    journal->ReportDeletion(deleted);
  }
  // The list of deleted cells points into the old body, so that goes after the report.
  factory->Remove(wire);
  wire = result.Keep();
  if (protectedCells) *protectedCells = carried;
  return true;
}

// Finds the places first, lays them on the wire to learn which edges they touch, and then builds
// the runs between them. The tools work on data without the caller's journal.
VyrBody* VyrTopParallelCx2::SplitAtSelfIntersections(VyrBody* wire) {
  VyrGeoFactory* const factory = GetFactory();
  if (!wire || wire->GetNbDomains() != 1 || VyrIsMissing({factory})) return nullptr;
  VyrTopData silent(GetSoftwareConfiguration());
  const std::unique_ptr<VyrWireIntersectionChecker> checker(VyrCreateWireIntersectionChecker(factory, &silent, wire));
  VyrDomain* const domain = wire->GetDomain(1);
  checker->SetWiresToCheck(domain, nullptr);
  checker->SetTopologicalResultMode(1);
  checker->Run();
  const VyrScratch<VyrBody> found(factory, checker->GetResult());
  if (!checker->GetLogicalResult() || !found.Get()) return nullptr;
  VyrScratch<VyrBody> places(factory, factory->CreateBody());
  for (int i = 1; i <= found.Get()->GetNbDomains(); ++i) {
    VyrDomain* const place = found.Get()->GetDomain(i);
    // Single points count as crossings. A stretch along which the wire covers itself is passed
    // over, so a wire with nothing else comes back as null.
    if (place->GetDimension() == 0) places.Get()->AddDomain(place, 3);
  }
  if (!places.Get()->GetNbDomains()) return nullptr;
  const std::unique_ptr<VyrLayDownOperator> layDown(VyrCreateTopLayDown(factory, &silent, places.Get(), wire));
  layDown->Run();
  VyrBody* const laid = layDown->GetResult();
  // The operator may hand back the very body that it was given. `places` owns that already, and a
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

// Returns 1 when the list was replaced, even by an empty one, and 0 when it stays untouched, since
// images are gathered in a second list first.
int VyrTopParallelCx2::UpdateCellsThroughJournal(VyrBody* body, VyrKroJournalList* journal, VyrListPtrVyrCell& cells) {
  if (!body) return 0;
  VyrListPtrVyrCell kept;
  for (VyrCell* const cell : cells) {
    VyrListPtrVyrGeometry images;
    if (journal) journal->FindLasts(cell, images, 0);
    // The journal tells nothing of a cell that did not change. It stands for itself then, and is
    // kept if the body still owns it.
    if (!images.Size()) images.Append(cell);
    if (images.Locate(nullptr)) return 0;
    for (VyrGeometry* const image : images) {
      auto* const own = VyrAs<VyrCell>(image);
      // An edge that shrank to a vertex is not taken for the edge, nor is an image that ended in
      // another body.
      if (own && own->GetDimension() == cell->GetDimension() && own->GetDimension() <= 1 && body->Owns(own))
        kept.Append(own);
    }
  }
  cells = kept;
  return 1;
}

/*
 * Copies the wires of several pieces into one body and works on those copies. Looped edges are
 * split, the places where copies meet are computed and cut in, chosen ends are merged, and edges
 * that start and end at one vertex are dropped. Copy has to run first, because it fills copies_,
 * which the later steps read. The indices in contacts_ and those given to Connect are positions in
 * that list, in the order of the pieces.
 */
#include "ParallelCrossings.h"

#include <cstdlib>
#include <memory>
#include <numeric>

#include "SaveForDebug.h"
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrIsBetweenLevels.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroTouchedGarbageCollector.h"
#include "VyrLoadTimeSwitches.h"
#include "VyrMathBox.h"
#include "VyrScratch.h"
#include "VyrSelfCrossing.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopBooleanOperator.h"
#include "VyrVertex.h"
#include "VyrWire.h"

ParallelCrossings::ParallelCrossings(VyrGeoFactory* factory, const VyrTopData& data)
    : factory_(factory), data_(data), silent_(data.GetSoftwareConfiguration()), body_(factory) {}

bool ParallelCrossings::IsAtLevel(int level) const {
  return VyrIsAtLevel(data_.GetSoftwareConfiguration(), level);
}

void ParallelCrossings::Copy(const std::vector<VyrRelimitPiece>& pieces) {
  VyrListPtrVyrGeometry inner;
  for (const VyrRelimitPiece& piece : pieces) {
    const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(body_.Get()->CreateSmartDuplicator(piece.body, &data_));
    duplicator->SetFullDuplication(1);
    duplicator->Run();
    auto* const copy = static_cast<VyrWire*>(duplicator->GetImage(piece.domain));
    copies_.push_back(copy);
    // Vertex 0 of an open wire is a free end and is left out, as is the last one. With three
    // cells, an open wire gives vertices 1 and 2, a closed one 0, 1 and 2.
    for (int i = copy->IsClosed() ? 0 : 1; i < copy->GetNbCells(); ++i) {
      inner.Append(piece.domain->GetVertex(i));
      inner.Append(copy->GetVertex(i));
    }
  }
  // The raw parallels are made on the way: of their vertices only the ends are known outside.
  if (data_.GetJournal() && IsAtLevel(VyrKroVersionLevel_Parallel_Journal_UnknownCells)) {
    data_.GetJournal()->ForgetObjects(inner);
  }
}

void ParallelCrossings::PartLoopedEdges() {
  VyrTopologicalOperator op(factory_, &data_, body_.Get());
  for (const VyrWire* const copy : copies_) {
    // The index stays put after a split, so the piece now at that place is tested too, and the
    // cell count is read again on each pass.
    for (int i = 1; i <= copy->GetNbCells();) {
      auto* const edge = static_cast<VyrEdge*>(copy->GetCell(i));
      const auto crossing = VyrFindSelfCrossing(edge);
      if (!crossing) {
        ++i;
        continue;
      }
      // Splitting halfway between the two passages puts them on different pieces: a crossing at
      // parameters 2 and 6 splits the edge at 4.
      const VyrCrvParam between(std::midpoint(crossing->first.GetParam(), crossing->second.GetParam()),
                                crossing->first.GetCurve());
      int count = 0;
      std::free(op.SplitEdge(edge, between, count));
    }
  }
}

void ParallelCrossings::CutAtContacts() {
  PartLoopedEdges();
  VyrKroTouchedGarbageCollector leftovers(body_.Get());
  VyrTopBooleanOperator finder(factory_, &silent_, body_.Get());
  std::vector<VyrMathBox> boxes(copies_.size());
  for (std::size_t i = 0; i < copies_.size(); ++i) copies_[i]->GetBoundingBox(boxes[i]);
  const VyrBoxTree tree(boxes);
  for (const auto& [i, j] : tree.FindPairs(tree, factory_->GetResolution())) {
    // The tree is matched against itself. Of (1, 2) and (2, 1) only the first is used, while a
    // pair (1, 1) passes and intersects a copy with itself.
    if (j < i) continue;
    SaveForDebug("ParallelRelimit_Intersection2a2", {copies_[i], copies_[j]});
    const VyrScratch<VyrBody> common(
        factory_, finder.IntersectWires(copies_[i], copies_[j], body_.Get(), body_.Get(), 0, 0, 0, 0));
    if (common.Get()) SaveForDebug("ParallelRelimit_IntersectionRes", {common.Get(), copies_[i], copies_[j]});
    for (VyrDomain* const domain : VyrDomainsOf(common.Get())) {
      if (domain->GetDimension() > 1) throw VyrTopOpInError("TopOpInNull");
      body_.Get()->AddDomain(domain);
      contacts_.push_back({{i, j}, domain});
    }
  }
  // Cutting waits until the pairs are done, so the intersections see uncut copies that still match
  // their boxes. Unlike the finder, the cutter works with the caller's data.
  VyrTopBooleanOperator cutter(factory_, &data_, body_.Get());
  for (VyrWire* const copy : copies_) {
    cutter.DisconnectWire(copy);
    cutter.CleanDisconnectInfo(copy);
    cutter.RecalculateTouched(copy);
  }
  leftovers.Run();
}

void ParallelCrossings::Connect(int from, int to, double reach) {
  VyrVertex *end = nullptr, *start = nullptr, *other = nullptr;
  copies_[from]->GetExtremities(other, end);
  copies_[to]->GetExtremities(start, other);
  // A wire is not closed on itself here, and ends that already share a vertex need no merge.
  if (from == to || !end || !start || end == start) return;
  const bool checksGap = IsAtLevel(VyrKroVersionLevel_ParallelRelimitation_FixMergeVertices) ||
                         VyrIsBetweenLevels(data_.GetSoftwareConfiguration(), VyrKroVersionLevel_KroR23SP2HF1,
                                            VyrKroVersionLevel_KroR23SP2HF10);
  const double gap = end->GetMathPoint().DistanceTo(start->GetMathPoint());
  // A gap equal to the reach still merges. Where checksGap is false, the ends are merged however
  // far apart they are.
  if (checksGap && gap > reach) return;
  VyrTopologicalOperator(factory_, &data_, body_.Get()).MergeVertices(end, start, 0, body_.Get());
  VyrKroOutput::GetOut() << (copies_[to]->GetVertex(0) == end ? "MergeVertices OK\n" : "MergeVertices KO\n");
}

void ParallelCrossings::RemoveStrayLoops() {
  if (!IsAtLevel(VyrKroVersionLevel_Parallel_KeepTwistForLaw) && VyrGetLoadTimeSwitches().tarsenGI01.empty()) return;
  VyrListPtrVyrGeometry removed;
  for (VyrWire* const copy : copies_) {
    // Going backwards keeps the indices of the cells still to be visited valid after a removal.
    for (int i = copy->GetNbCells(); i > 0; --i) {
      auto* const edge = static_cast<VyrEdge*>(copy->GetCell(i));
      // A lone edge longer than the resolution is a real closed wire and stays. The count is read
      // anew, so an edge left alone by earlier removals is spared too.
      const bool isAlone = copy->GetNbCells() == 1 && edge->GetLength() > factory_->GetResolution();
      if (edge->GetStartVertex() != edge->GetEndVertex() || isAlone) continue;
      copy->RemoveCell(i);
      removed.Append(edge);
    }
  }
  if (data_.GetJournal()) data_.GetJournal()->ReportDeletion(removed);
}

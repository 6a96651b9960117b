/*
 * Weighs up and carries out the merging of two edges along a part their curves have in common.
 * Create tries the common curve and gives nothing when that fails, Sort puts the candidates in
 * order of GetRank, and Merge or one of the Fill methods uses the result. Merge and
 * FillCoincidentEdges use up the common curve, after which the candidate is spent. Edges may be
 * removed while a candidate waits, so these methods ask HasEdges first, and Renew looks for what
 * is left of the edges.
 */
#include "VyrHybPotentialMerge.h"

#include <algorithm>
#include <cmath>

#include "JoinCells.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrExtHybAssemble.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybMergeFilters.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrPCurve.h"
#include "VyrTBHCoincidence.h"
#include "VyrTolerance.h"

std::unique_ptr<VyrHybPotentialMerge> VyrHybPotentialMerge::Create(VyrHybNewEdge* edge1, int side1,
                                                                   VyrHybNewEdge* edge2, int side2,
                                                                   VyrHybMergeFilters& filter) {
  VyrHybCommonPart part;
  if (!VyrHybNewEdge::CreateMergeEcrv(filter, edge1, side1, edge2, side2, part, true)) return nullptr;
  return std::unique_ptr<VyrHybPotentialMerge>(
      new VyrHybPotentialMerge(edge1->GetCells(), edge1, edge2, std::move(part)));
}

bool VyrHybPotentialMerge::HasEdges() const {
  return edges_[0] && edges_[1] && !edges_[0]->IsRemoved() && !edges_[1]->IsRemoved();
}

double VyrHybPotentialMerge::GetGap() const {
  if (part_.curve) return part_.curve->GetGap();
  VyrKronull();
  return 0;
}

VyrMathPoint VyrHybPotentialMerge::GetMiddle() const {
  VyrCrvParam middle;
  middle.SetParam(0.5, part_.limits[0]);
  return part_.curves[0]->EvalPoint(middle);
}

// Straight distance between the two ends of the common part, not the length along the curve. It is
// cached until Renew brings another part.
double VyrHybPotentialMerge::GetCommonLength() {
  if (commonLength_) return *commonLength_;
  const VyrHybNewEdge& edge = *edges_[0];
  short sense = 1;
  VyrCrvParam ends[2];
  const int index = part_.curves[0] == edge.GetEdgeCurve() ? 0 : 1;
  edge.GetCurveAndLimits(index, &sense, &ends[0], &ends[1]);
  // Brings the ends into rising order to match low and high of the common part.
  if (sense == -1) std::swap(ends[0], ends[1]);
  // Where the common part reaches an end of the edge, that end is the vertex.
  const VyrCrvParam reached[2] = {part_.limits[0].GetLow(), part_.limits[0].GetHigh()};
  VyrMathPoint points[2];
  for (int i = 0; i < 2; ++i) {
    const bool isEnd = std::abs(reached[i].GetParam() - ends[i].GetParam()) < cells_.GetParametricTolerance();
    // With sense -1 the low end is where the border ends, so i = 0 takes point 2.
    points[i] = isEnd ? edge.GetFaceBorders()[0]->GetPoint((i == 0) == (sense == 1) ? 1 : 2)
                      : part_.curves[0]->EvalPoint(reached[i]);
  }
  commonLength_ = (points[1] - points[0]).Norm();
  return *commonLength_;
}

int VyrHybPotentialMerge::GetNbSharedEdges() const {
  return (edges_[0]->GetFaceBorders().size() > 1) + (edges_[1]->GetFaceBorders().size() > 1);
}

int VyrHybPotentialMerge::GetNbCommonVertices() const {
  return edges_[0]->GetNbCommonVertices(edges_[1]);
}

bool VyrHybPotentialMerge::IsCommonLengthOverResolution() {
  return GetCommonLength() > cells_.GetResolution();
}

// Needs some length and a common surface: that of the two curves if both lie on surfaces,
// otherwise that of a pair of faces, one from each edge.
bool VyrHybPotentialMerge::IsRealCoincidence() {
  if (!IsCommonLengthOverResolution()) return false;
  const auto isOnSurface = [](const VyrCurve* curve) { return curve->IsATypeOf(VyrPCurve::kTypeId); };
  if (isOnSurface(part_.curves[0]) && isOnSurface(part_.curves[1])) {
    return static_cast<const VyrPCurve*>(part_.curves[0])->GetSurface() ==
           static_cast<const VyrPCurve*>(part_.curves[1])->GetSurface();
  }
  for (const VyrHybNewFaceBounding* a : edges_[0]->GetFaceBorders()) {
    for (const VyrHybNewFaceBounding* b : edges_[1]->GetFaceBorders()) {
      if (a->GetFace()->GetSurface() == b->GetFace()->GetSurface()) return true;
    }
  }
  return false;
}

void VyrHybPotentialMerge::FillCoincidentEdges(VyrListPtrVyrCEFCoincidentEdges& records,
                                               VyrHashTable<VyrEdgeCurve>& keptCurves) {
  if (!HasEdges() || !part_.curve) {
    VyrKronull();
    return;
  }
  std::vector<VyrCEFCoincidentEdges::Side> sides[2];
  for (int k = 0; k < 2; ++k) {
    for (const VyrHybNewFaceBounding* border : edges_[k]->GetFaceBorders()) {
      auto* const pcurve = static_cast<VyrPCurve*>(border->GetCurveAndLimits());
      // The common part is known on one curve of each edge; for the others its limits are
      // converted.
      const VyrCrvLimits limits = pcurve == part_.curves[k]
                                      ? part_.limits[k]
                                      : edges_[k]->GetEdgeCurve()->ConvertLimits(part_.limits[k], pcurve);
      for (VyrBody* body : edges_[k]->GetBodiesWithOneBorder(border)) {
        sides[k].push_back({static_cast<VyrEdge*>(edges_[k]->GetOriginCell()), pcurve, limits,
                            static_cast<VyrFace*>(border->GetFace()->GetOriginCell()), body});
      }
    }
  }
  for (const auto& first : sides[0]) {
    for (const auto& second : sides[1]) {
      // A body is not recorded against itself: first sides in bodies 1 and 2 and a second side in
      // body 2 give one record.
      if (first.body != second.body) records.Append(new VyrCEFCoincidentEdges(first, second, part_.curve.get()));
    }
  }
  // The records were given the plain pointer, so the curve passes to the table instead of going
  // with this candidate.
  keptCurves.Insert(part_.curve.release());
}

int VyrHybPotentialMerge::FillCoincidenceRecord(VyrTBHCoincidence& record) {
  if (!HasEdges() || !part_.curve) return VyrKronull(), 0;
  short curveSense = 1;
  for (int k = 0; k < 2; ++k) {
    record.SetSide(k + 1, static_cast<VyrEdge*>(edges_[k]->GetOriginCell()), part_.curves[k], part_.limits[k],
                   part_.ends[2 * k], part_.ends[2 * k + 1]);
    // Two reversed curves give -1 * -1 = 1: they run the same way.
    curveSense = static_cast<short>(curveSense * part_.curve->GetOrientation(part_.curves[k]));
  }
  record.commonLength = GetCommonLength();
  record.gap = GetGap();
  return record.ComputeSigns(curveSense);
}

VyrHybPotentialMerge::Rank VyrHybPotentialMerge::GetRank() {
  // Candidates whose edges are gone sort last.
  if (!HasEdges()) return {true, {}, {}, {}, {}, {}, {}};
  const double gap = GetGap();
  const int shared = GetNbSharedEdges(), apart = -GetNbCommonVertices();
  if (gap <= cells_.GetResolution()) {
    // Gaps within the resolution come first, with fewer shared edges and more common vertices
    // ahead. Rounding the gap to length tolerances makes near equal gaps alike: at 0.001, gaps of
    // 0.0021 and 0.0024 both give 2.
    return {false,
            false,
            shared,
            apart,
            std::round(gap / cells_.GetJoin().GetFactory()->GetTolerance().GetLengthTolerance()),
            {},
            {}};
  }
  const double length = GetCommonLength();
  // Long overlaps with a small gap lead: length 10 over gap 0.1 gives -100, before 5 over 0.1 with
  // -50. The gap is above the resolution here, so the division does not meet a zero.
  return {false, true, shared, apart, 0, length < cells_.GetJoin().GetTolerance(), static_cast<float>(-length / gap)};
}

int VyrHybPotentialMerge::Compare(VyrHybPotentialMerge& a, VyrHybPotentialMerge& b) {
  const Rank first = a.GetRank(), second = b.GetRank();
  return first < second ? -1 : second < first ? 1 : 0;
}

// Takes the remaining pieces of both edges as the new pair. Members change once the tests are
// passed, so a failure leaves the candidate as it was.
bool VyrHybPotentialMerge::Renew(VyrHybMergeFilters& filter) {
  VyrHybNewEdge* rests[2];
  for (int k = 0; k < 2; ++k) {
    rests[k] = edges_[k]->FindRest(part_.curves[k], part_.limits[k]);
    if (!filter.AcceptsEdge(rests[k])) return false;
  }
  VyrHybCommonPart part;
  if (rests[0]->SharesFaceWith(rests[1]) ||
      !VyrHybNewEdge::CreateMergeEcrv(filter, rests[0], -1, rests[1], -1, part, true)) {
    return false;
  }
  part_ = std::move(part);
  std::ranges::copy(rests, edges_);
  commonLength_.reset();
  return true;
}

VyrHybNewEdge* VyrHybPotentialMerge::Merge() {
  if (!HasEdges() || !part_.curve) return nullptr;
  VyrHybNewEdge* const merged = edges_[0]->MergeWith(edges_[1], part_);
  // Emptied so that a second call returns null and GetRank puts the candidate last.
  part_.curve.reset();
  edges_[0] = edges_[1] = nullptr;
  return merged;
}

void VyrHybPotentialMerge::Sort(List& list, bool dump) {
  // Alike ones keep their order, which goes through the model from neighbour to neighbour.
  std::vector<std::pair<Rank, std::unique_ptr<VyrHybPotentialMerge>>> sorted;
  sorted.reserve(list.size());
  for (auto& merge : list) {
    // Ranks are worked out once before sorting, not at each comparison; this must precede the
    // move, which empties merge.
    const Rank rank = merge->GetRank();
    sorted.emplace_back(rank, std::move(merge));
  }
  std::ranges::stable_sort(sorted, {}, &std::pair<Rank, std::unique_ptr<VyrHybPotentialMerge>>::first);
  if (dump) {
    VyrKroOutput& out = VyrKroOutput::GetOut();
    out << "\nSorted potential merges:\n";
    // The list holds emptied pointers at this point, so the dump goes over sorted.
    for (const auto& [rank, merge] : sorted) merge->Dump(out);
    out << "\n";
  }
  std::ranges::transform(sorted, list.begin(), [](auto& entry) { return std::move(entry.second); });
}

void VyrHybPotentialMerge::Dump(VyrKroOutput& out) const {
  if (!part_.curve || !edges_[0] || !edges_[1]) return;
  for (int k = 0; k < 2; ++k) {
    edges_[k]->DumpHTagAndOrigCellTags(out);
    out << " curve " << part_.curves[k]->GetTag() << "  limits " << part_.limits[k].GetLow().GetParam() << " <> "
        << part_.limits[k].GetHigh().GetParam() << " ### ";
  }
  out << " ExtAdmissible: ";
  for (const bool end : part_.ends) out << static_cast<int>(end) << " ";
  out << "\n";
}

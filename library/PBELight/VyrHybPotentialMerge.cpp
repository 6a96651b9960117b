/*
 * Takes a pair of edges that run together from candidate to merged edge. Create stores the common
 * curve and its limits in part_, and the object holds that curve until Execute passes it to the
 * merged edge or part_ is discarded. SortAndExecute puts the list in the order of Compare and runs
 * through it once. A merge may remove edges that later entries name, so Execute asks HasEdges
 * first and skips those.
 */
#include "VyrHybPotentialMerge.h"

#include <algorithm>

#include "VyrEdgeCurve.h"
#include "VyrHybNewAssembleShell.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrPCurve.h"

std::unique_ptr<VyrHybPotentialMerge> VyrHybPotentialMerge::Create(VyrHybNewAssembleShell& join, VyrHybNewEdge* edge1,
                                                                   int side1, VyrHybNewEdge* edge2, int side2,
                                                                   VyrHybMergeFilters& filter) {
  // Made before the test, so that on failure the destructor discards what was already put into
  // part_.
  std::unique_ptr<VyrHybPotentialMerge> merge(new VyrHybPotentialMerge(join, edge1, edge2));
  if (!VyrHybNewEdge::CreateMergeEcrv(filter, edge1, side1, edge2, side2, merge->part_, true)) return nullptr;
  return merge;
}

VyrHybPotentialMerge::~VyrHybPotentialMerge() {
  part_.Discard(join_);
}

bool VyrHybPotentialMerge::HasEdges() const {
  // The pointers are null after this object's own Execute; IsRemoved tells of an edge that went
  // elsewhere. It is asked of the edge itself, so a removed edge must stay allocated while a
  // candidate names it.
  return edges_[0] && edges_[1] && !edges_[0]->IsRemoved() && !edges_[1]->IsRemoved();
}

double VyrHybPotentialMerge::GetGap() const {
  if (part_.curve) return part_.curve->GetGap();
  VyrKronull();
  return 0;
}

double VyrHybPotentialMerge::GetCommonLength() {
  if (!commonLength_) {
    // This is the straight distance, not the arc length: a half circle of radius 5 gives 10, a
    // closed piece about 0.
    const VyrCurve& curve = *part_.curves[0];
    commonLength_ = (curve.EvalPoint(part_.limits[0].GetHigh()) - curve.EvalPoint(part_.limits[0].GetLow())).Norm();
  }
  return *commonLength_;
}

int VyrHybPotentialMerge::GetNbSharedEdges() const {
  return (edges_[0]->GetFaceBorders().size() > 1) + (edges_[1]->GetFaceBorders().size() > 1);
}

int VyrHybPotentialMerge::GetNbCommonVertices() const {
  return edges_[0]->GetNbCommonVertices(edges_[1]);
}

bool VyrHybPotentialMerge::IsCommonLengthOverResolution() {
  return GetCommonLength() > join_.GetResolution();
}

bool VyrHybPotentialMerge::IsRealCoincidence() {
  if (!IsCommonLengthOverResolution()) return false;
  const auto isOnSurface = [](const VyrCurve* curve) { return curve->IsATypeOf(VyrPCurve::kTypeId); };
  // For two curves on surfaces this alone decides, and the faces are not looked at even when the
  // surfaces differ. Surfaces are compared by pointer.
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

int VyrHybPotentialMerge::Compare(VyrHybPotentialMerge& a, VyrHybPotentialMerge& b) {
  // Candidates without edges go last. Two of them give 1 either way round, which the sort takes as
  // equal since it only asks for values below 0.
  if (!a.HasEdges()) return 1;
  if (!b.HasEdges()) return -1;
  const auto first = [](auto x, auto y) { return x < y ? -1 : y < x ? 1 : 0; };
  const double resolution = a.join_.GetResolution(), tolerance = a.join_.GetTolerance();
  const double gapA = a.GetGap(), gapB = b.GetGap();
  const bool looseA = gapA > resolution, looseB = gapB > resolution;
  if (const int order = first(looseA, looseB)) return order;
  if (const int order = first(a.GetNbSharedEdges(), b.GetNbSharedEdges())) return order;
  // The arguments are swapped because more common vertices go first.
  if (const int order = first(b.GetNbCommonVertices(), a.GetNbCommonVertices())) return order;
  if (!looseA) return first(gapA, gapB);
  const double lengthA = a.GetCommonLength(), lengthB = b.GetCommonLength();
  if (const int order = first(lengthA < tolerance, lengthB < tolerance)) return order;
  // Both gaps exceed the resolution here. Length 10 with gap 0.02 gives 500 and goes before length
  // 30 with gap 0.1, which gives 300.
  return first(lengthB / gapB, lengthA / gapA);
}

VyrHybNewEdge* VyrHybPotentialMerge::Execute(VyrHybMergeFilters& filter) {
  if (!HasEdges() || !part_.curve) return nullptr;
  VyrHybNewEdge* const merged = edges_[0]->MergeWith(edges_[1], part_);
  if (merged) {
    // Otherwise the destructor would discard a curve that is in use.
    part_.curve = nullptr;  // now the merged edge's
    join_.PropagateMergeFromVertices(*merged, filter);
  } else {
    part_.Discard(join_);
  }
  edges_[0] = edges_[1] = nullptr;
  return merged;
}

void VyrHybPotentialMerge::SortAndExecute(List& list, VyrHybMergeFilters& filter, bool dump) {
  std::ranges::stable_sort(list, [](const auto& a, const auto& b) { return Compare(*a, *b) < 0; });
  if (dump) {
    VyrKroOutput& out = VyrKroOutput::GetOut();
    out << "\nSorted potential merges:\n";
    for (const auto& merge : list) merge->Dump(out);
    out << "\n";
  }
  for (const auto& merge : list) merge->Execute(filter);
  list.clear();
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

/*
 * Sorts edges around the vertex they share and keeps the result as zero-based positions in the
 * list of appended edges. Edges and options go in before Run, which hands the edges as spokes to
 * VyrSpokes. GetNbEdges, GetList and DumpObj read the order that Run stores, so an edge appended
 * later does not show until Run is called again.
 */
#include "VyrRadialSortOperator.h"

#include <numeric>

#include "VyrEdge.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrSpokes.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

VyrRadialSortOperator::VyrRadialSortOperator(VyrSoftwareConfiguration* configuration, VyrSurface* surface)
    : VyrGeoOperator(surface ? surface->GetFactory() : nullptr, configuration), surface_(surface) {}

VyrRadialSortOperator::~VyrRadialSortOperator() = default;

void VyrRadialSortOperator::AppendEdge(VyrEdge* edge, int side, int& index) {
  if (VyrIsMissing({edge})) return;
  constexpr int kFindOut = 2;
  // Side 1 is stored as end 0, side 2 as a mark for Run to find the end, and any other value, such
  // as -1, as end 1.
  entries_.push_back({edge, side == kFindOut ? kFindOut : side == 1 ? 0 : 1});
  index = static_cast<int>(entries_.size());
}

void VyrRadialSortOperator::SetCCW(short sense) {
  isClockwise_ = sense < 0;
}

void VyrRadialSortOperator::SetCheckTangency() {
  byCurvature_ = true;
}

int VyrRadialSortOperator::Run() {
  order_.resize(entries_.size());
  std::iota(order_.begin(), order_.end(), 0);
  // With no surface or fewer than two edges the order of appending stands, and a clockwise sense
  // is not applied to it.
  if (!surface_ || entries_.size() < 2) return 0;
  // Ends that are not known lie at the vertex that the other edges share.
  const auto isShared = [&](const VyrVertex* vertex) {
    return std::all_of(entries_.begin(), entries_.end(), [&](const Entry& entry) {
      return entry.edge->GetStartVertex() == vertex || entry.edge->GetEndVertex() == vertex;
    });
  };
  VyrSpokes spokes(surface_);
  for (const Entry& entry : entries_) {
    // An edge that both starts and ends at the shared vertex gets end 0, because its start is
    // asked first.
    const int end = entry.end < 2 ? entry.end : isShared(entry.edge->GetStartVertex()) ? 0 : 1;
    spokes.Add(entry.edge, end);
  }
  order_ = spokes.Sort(byCurvature_);
  if (isClockwise_) std::reverse(order_.begin(), order_.end());
  return 0;
}

int VyrRadialSortOperator::GetNbEdges() const {
  return static_cast<int>(order_.size());
}

void VyrRadialSortOperator::GetList(VyrRawCollint& order) const {
  for (const int i : order_) order.Append(i + 1);
}

void VyrRadialSortOperator::DumpObj(VyrKroOutput& output) const {
  output << "Radial sort:";
  for (const int i : order_) output << " " << i + 1 << " (edge " << static_cast<int>(entries_[i].edge->GetTag()) << ")";
  output << "\n";
}

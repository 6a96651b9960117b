/*
 * Gathers the ends of the wires in a body and returns those where no other wire goes on. The
 * records are sorted by their distance from the origin, so that each is compared only with the few
 * that follow closely. They are gathered once and kept, so later changes to the body go unseen. A
 * separate comparison orders reported wires.
 */
#include "VyrWireEndsOperator.h"

#include <algorithm>

#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrVertex.h"

namespace {

// A vertex without a point counts as lying at the origin.
VyrMathPoint GetPlace(const VyrWireEndRecord& end) {
  return end.vertex->GetPoint() ? end.vertex->GetMathPoint() : VyrMathO;
}

double GetDistance(const VyrWireEndRecord& end) {
  return GetPlace(end).DistanceTo(VyrMathO);
}

}  // namespace

VyrWireEndsOperator::VyrWireEndsOperator(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body)
    : VyrTopOperator(factory, topData), body_(body) {}

void VyrWireEndsOperator::SortEnds() {
  if (isSorted_) return;
  for (int i = 1; i <= body_->GetNbDomains(); ++i) {
    const VyrDomain* const wire = body_->GetDomain(i);
    if (wire->GetDimension() != 1) continue;
    VyrVertex *start = nullptr, *end = nullptr;
    wire->GetExtremities(start, end);
    if (start) ends_.push_back({start, i, 0});
    if (end) ends_.push_back({end, i, 1});
  }
  std::stable_sort(ends_.begin(), ends_.end(), [](const VyrWireEndRecord& a, const VyrWireEndRecord& b) {
    return GetDistance(a) < GetDistance(b);
  });
  isSorted_ = true;
}

void VyrWireEndsOperator::GetFreeEnds(std::vector<VyrWireEndRecord>& ends) {
  if (VyrIsMissing({GetFactory(), body_})) return;
  SortEnds();
  const double resolution = GetFactory()->GetResolution();
  std::vector<bool> goesOn(ends_.size());
  for (std::size_t i = 0; i < ends_.size(); ++i) {
    // Points farther from the origin by the resolution are farther from each other, too.
    for (std::size_t j = i + 1; j < ends_.size() && GetDistance(ends_[j]) - GetDistance(ends_[i]) < resolution; ++j) {
      // Only a start and an end pair up, also those of one wire; two starts at one place both stay
      // free.
      if (ends_[i].end != ends_[j].end && GetPlace(ends_[i]).DistanceTo(GetPlace(ends_[j])) < resolution)
        goesOn[i] = goesOn[j] = true;
    }
  }
  for (std::size_t i = 0; i < ends_.size(); ++i) {
    if (!goesOn[i]) ends.push_back(ends_[i]);
  }
}

// Null comes last, then the greater startEdge comes first, then the greater parameter: 5 stands
// before 2.
int CompareRankThenParameter(const VyrReportedWire* a, const VyrReportedWire* b) {
  if (!a || !b) return !a - !b;
  if (a->startEdge != b->startEdge) return a->startEdge > b->startEdge ? -1 : 1;
  const double first = a->startParameter.GetParam(), second = b->startParameter.GetParam();
  return first > second ? -1 : first < second;
}

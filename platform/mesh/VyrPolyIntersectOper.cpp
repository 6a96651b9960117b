/*
 * Offers two operators, one for what two bodies have in common and one for the free border of a
 * domain. Each builds a new body in Work, where the inputs count from 1. The border operator
 * collects the bounding cells, narrows them down if a cell to start from is given, has domains
 * built from the rest and reports the cells as kept. The functions at the end choose the operator
 * and return null if a pointer they need is null.
 */
#include <algorithm>
#include <ranges>

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrDomain.h"
#include "VyrDomainBorders.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrKroJournalList.h"
#include "VyrPolyCuttingBody.h"
#include "VyrPolyTopOper.h"
#include "VyrReportedCells.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrUnexpectedHybInput.h"
#include "VyrVertex.h"

namespace {
class IntersectOper : public VyrPolyTopOper {
public:
  IntersectOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* first, VyrBody* second)
      : VyrPolyTopOper(factory, data, {first, second}) {}

protected:
  VyrBody* Work(const VyrListPtrVyrBody& inputs, VyrTopData& data) override {
    VyrPolyCuttingBody common(GetFactory(), data, inputs[1], inputs[2], tolerance_);
    // Without the release, the destructor of common would remove the result on return.
    VyrBody* const made = common.Release();
    // Bodies that do not meet give an empty body, not null.
    return made ? made : GetFactory()->CreateBody();
  }
};

// The free border of one domain; with a cell, only what goes on from it.
class BoundaryOper : public VyrPolyTopOper {
public:
  BoundaryOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body, VyrDomain* domain, VyrCell* from, int mode)
      : VyrPolyTopOper(factory, data, {body}), domain_(domain), from_(from), mode_(mode) {}

protected:
  VyrBody* Work(const VyrListPtrVyrBody& inputs, VyrTopData& data) override {
    VyrListPtrVyrCell border;
    // The border is one dimension below the domain: edges for a shell, vertices for a wire.
    VyrTopDomainBoundingCells(inputs[1], border, domain_->GetDimension() - 1, domain_);
    // A closed domain has no border. Throwing here also means that FindNearest gets at least one
    // end.
    if (border.Size() == 0) throw VyrTopOpInError(33, "TopOpInBoundaryClosedBody");
    // On a wire the given cell need not belong to the border, since the nearest end is taken
    // whatever the mode. On a shell it has to be one of the border edges, unless the mode asks for
    // the whole border.
    if (from_ && domain_->GetDimension() == 1) {
      border = {FindNearest(border)};
    } else if (from_ && mode_ != kAll) {
      if (!border.Locate(from_)) throw VyrUnexpectedHybInput("no edge of the border is given to start from");
      border = Propagate(border);
    }
    VyrBody* const result = GetFactory()->CreateBody();
    VyrRawCollint senses;
    senses.Size(border.Size());
    VyrListPtrVyrDomain made;
    const std::unique_ptr<VyrTopToolsCreateDomains> builder(
        VyrCreateTopCreateDomains(result, border, senses, made, &data));
    builder->Run();
    VyrListPtrVyrCell kept;
    VyrGetReportedCells(result, kept);
    // The journal is used without a test, so data has to carry one.
    for (VyrCell* cell : kept) data.GetJournal()->ReportKeeping(cell);
    return result;
  }

private:
  // kTangent follows the same edges as kPoint but also stops where the continuity breaks.
  enum { kAll = 0, kPoint = 1, kTangent = 2 };

  // Of two that are as near the last one, as on exact wires.
  VyrCell* FindNearest(const VyrListPtrVyrCell& ends) const {
    const VyrMathPoint place = from_->GetRepresentativePoint();
    // min_element returns the first of equal values, so the list is walked backwards to get the
    // last. Distances of 0.5, 0.2 and 0.2 give the third end.
    return *std::ranges::min_element(ends | std::views::reverse, {}, [&](const VyrCell* end) {
      return end->GetRepresentativePoint().DistanceTo(place);
    });
  }

  // Both ways along the border, as long as exactly one edge goes on.
  VyrListPtrVyrCell Propagate(const VyrListPtrVyrCell& border) const {
    VyrCellHashTable free, taken;
    free.Insert(border);
    taken.Insert(from_);
    auto* const start = static_cast<VyrEdge*>(from_);
    // One walk from each end of the start edge; vertex is the end at which the walk goes on.
    for (VyrVertex* vertex : {start->GetStartVertex(), start->GetEndVertex()}) {
      VyrEdge* edge = start;
      while (VyrEdge* next = FindNext(*vertex, *edge, free)) {
        // An edge already taken means that the border has closed on itself. Without this stop the
        // walk would go round for ever; the second walk then ends at its first step.
        if (!taken.Insert(next)) break;
        vertex = next->GetStartVertex() == vertex ? next->GetEndVertex() : next->GetStartVertex();
        edge = next;
      }
    }
    VyrListPtrVyrCell found;
    for (VyrCell* cell : taken) found.Append(cell);
    return found;
  }

  VyrEdge* FindNext(const VyrVertex& vertex, VyrEdge& edge, const VyrCellHashTable& free) const {
    VyrListPtrVyrCell around;
    vertex.GetBoundedCells(domain_, around);
    VyrEdge* next = nullptr;
    for (VyrCell* cell : around) {
      if (cell == &edge || !free.Contains(cell)) continue;
      // A second free edge makes a fork, where no way is preferred, so the chain ends as it does
      // when there is none.
      if (next) return nullptr;
      next = static_cast<VyrEdge*>(cell);
    }
    constexpr int kGoesOn = 2;
    return next && mode_ == kTangent && vertex.GetContinuity(&edge, next) != kGoesOn ? nullptr : next;
  }

  VyrDomain* domain_;
  VyrCell* from_;
  int mode_;
};
}  // namespace

VyrPolyTopOper* VyrCreatePolyBodyIntersectTopOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* first,
                                                  VyrBody* second) {
  return factory && first && second ? new IntersectOper(factory, data, first, second) : nullptr;
}

VyrPolyTopOper* VyrCreatePolyBodyIntersectWireTopOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wire,
                                                      VyrBody* other) {
  // The dimensions of the bodies decide how they are intersected, so wires need no operator of
  // their own.
  return VyrCreatePolyBodyIntersectTopOper(factory, data, wire, other);
}

VyrPolyTopOper* VyrCreatePolyBoundaryTopOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body, VyrDomain* domain,
                                             VyrCell* from, int mode) {
  return factory && body && domain ? new BoundaryOper(factory, data, body, domain, from, mode) : nullptr;
}

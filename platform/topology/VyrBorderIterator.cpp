/*
 * Steps through the cells that bound a cell and keeps the last one, with its side, for GetLink to
 * describe. An edge gives its vertices straight from its uses; other cells are read domain by
 * domain, with domain and position both counted from 1.
 */
#include "VyrBorderIterator.h"

#include "VyrCrvParam.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrVertex.h"

VyrBorderIterator::VyrBorderIterator(const VyrCell* cell) : cell_(cell) {}

VyrCell* VyrBorderIterator::Next(short* orientation, VyrDomain** domain, bool* newDomain) {
  ++position_;
  VyrDomain* holder = nullptr;
  const VyrUse* use = nullptr;
  if (cell_->GetDimension() == 1) {
    use = cell_->GetUses().Get(position_);
  } else {
    while (!use && (holder = cell_->GetDomain(domain_))) {
      use = holder->GetUses().Get(position_);
      if (!use) {
        ++domain_;
        position_ = 1;
      } else if (IsRepeatedInside(*holder, *use)) {
        ++position_;
        use = nullptr;
      }
    }
  }
  // At the end the caller's variables stay as they were, and GetLink answers null.
  if (!use) return border_ = nullptr;
  border_ = static_cast<VyrCell*>(use->held);
  side_ = holder && holder->GetLocation() == 2 ? 2 : use->sense == -1 ? -1 : 1;
  if (orientation) *orientation = side_;
  if (domain) *domain = holder;
  if (newDomain) *newDomain = position_ == 1;
  return border_;
}

// An edge inside a face comes once, also when its loop runs back along it.
bool VyrBorderIterator::IsRepeatedInside(const VyrDomain& holder, const VyrUse& use) const {
  // An edge at positions 1 and 2 of an inner loop is skipped at 2, since its first position, 1, is
  // lower.
  return holder.GetLocation() == 2 && holder.GetPosition(static_cast<VyrCell*>(use.held)) < position_;
}

VyrGeometry* VyrBorderIterator::GetLink(short* sense, VyrCrvParam* start, VyrCrvParam* end) const {
  if (!border_) return nullptr;
  if (border_->GetDimension() == 1) {
    return static_cast<VyrEdge*>(border_)->GetPCurve(static_cast<const VyrFace*>(cell_), side_, sense, start, end);
  }
  if (cell_->GetDimension() != 1) return border_->GetLink(cell_);
  VyrPointOnEdgeCurve* const point =
      static_cast<VyrVertex*>(border_)->GetPointOnEdge(static_cast<const VyrEdge*>(cell_), side_);
  // A vertex is a single point on the curve, so start and end get the same parameter.
  if (point && sense) *sense = side_;
  if (point && start) *start = point->GetParam();
  if (point && end) *end = point->GetParam();
  return point;
}

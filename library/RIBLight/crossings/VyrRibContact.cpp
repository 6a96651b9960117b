/*
 * Ties a contact to the nuplet of a rib where it lies, and from that gives its vertex, face, point
 * and parameter, its order along the rib, and a merge with another contact's vertex. Missing
 * objects mostly lead to null, 0 or an untouched output, while missing geometry and bad arguments
 * throw. The contact is held as a copy, so changes to it stay here.
 */
#include "VyrRibContact.h"

#include "VyrAs.h"
#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsMissing.h"
#include "VyrMathPoint.h"
#include "VyrPoint.h"
#include "VyrTopRib.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {
// Bad state or missing geometry.
QuillonInternalError BadContact() {
  return QuillonInternalError(QuillonFault::BadState);
}

// Zero counts as negative, so callers have to rule out equal values first.
int Sign(double value) {
  return value > 0 ? 1 : -1;
}

// The track is read on support 1, whatever support the contact itself has.
VyrEdge* GetTrackOfFirst(const VyrTopRibNuplet& nuplet, int* sense = nullptr) {
  auto* const track = VyrAs<VyrEdge>(nuplet.GetTrack(1, sense));
  if (!track) throw BadContact();
  return track;
}
}  // namespace

VyrRibContact::VyrRibContact(VyrTopRib* rib, int nupletIndex, const VyrSupContact& contact, int support)
    : rib_(rib), nupletIndex_(nupletIndex), contact_(contact), support_(support) {}

VyrVertex* VyrRibContact::GetVertex() const {
  VyrVertex* const vertex = contact_.GetEndVertex();
  // The result of the check isn't used: a missing vertex is returned as null and callers test it
  // themselves.
  VyrIsMissing({vertex});
  return vertex;
}

VyrTopRibNuplet* VyrRibContact::GetNuplet() const {
  return VyrIsMissing({rib_}) ? nullptr : rib_->GetNuplet(nupletIndex_);
}

VyrFace* VyrRibContact::GetFace(int support) const {
  VyrTopRibNuplet* const nuplet = GetNuplet();
  if (!nuplet) return nullptr;
  auto* const face = VyrAs<VyrFace>(nuplet->GetSupp(support)->GetSuppCell());
  if (!face) throw BadContact();
  return face;
}

void VyrRibContact::GetMathPoint(VyrMathPoint& point) const {
  const VyrVertex* const vertex = GetVertex();
  if (VyrIsMissing({vertex})) return;
  if (!vertex->GetPoint()) throw BadContact();
  point = vertex->GetMathPoint();
}

void VyrRibContact::GetParam(VyrCrvParam& parameter) const {
  const VyrTopRibNuplet* const nuplet = GetNuplet();
  if (VyrIsMissing({nuplet, GetVertex()})) return;
  if (!GetVertex()->GetParamOnEdge(GetTrackOfFirst(*nuplet), parameter)) throw BadContact();
}

// Gives 1 when the other contact lies ahead in the given direction, -1 when it lies behind, and 0
// when both are within tolerance or a vertex is missing. From nuplet 2 to nuplet 5, direction 1
// gives 1 and direction -1 gives -1.
int VyrRibContact::CompareWithContact(const VyrRibContact* other, int direction, double tolerance) const {
  if (!other || !rib_ || other->rib_ != rib_ || std::abs(direction) != 1) throw BadContact();
  if (VyrIsMissing({GetVertex(), other->GetVertex()})) return 0;
  VyrMathPoint point, otherPoint;
  GetMathPoint(point);
  other->GetMathPoint(otherPoint);
  if (point.SquareDistanceTo(otherPoint) <= tolerance * tolerance) return 0;
  if (nupletIndex_ != other->nupletIndex_) return direction * Sign(other->nupletIndex_ - nupletIndex_);

  int alongRib = 1;
  short alongCurve = 1;
  VyrEdge* const track = GetTrackOfFirst(*GetNuplet(), &alongRib);
  track->GetCurve(&alongCurve);
  VyrCrvParam at, otherAt;
  GetParam(at);
  other->GetParam(otherAt);
  const double ahead = otherAt.GetParam() - at.GetParam();
  if (ahead == 0) throw BadContact();
  // Parameters grow along the curve, so both orientations are needed to reach the sense of the
  // rib: direction 1, alongRib -1, alongCurve 1 and ahead 0.3 give -1.
  return direction * alongRib * alongCurve * Sign(ahead);
}

void VyrRibContact::MergeInto(VyrRibContact* other, VyrTopologicalOperator* op) {
  VyrVertex* const kept = other ? other->GetVertex() : nullptr;
  if (VyrIsMissing({kept, GetVertex(), op})) return;
  if (kept == GetVertex()) return;
  VyrVertex* const gone = GetVertex();
  // The contact moves to the kept vertex before the operator merges the other one away.
  contact_.SetEndVertex(kept);
  op->MergeVertices(kept, gone, 1);
}

// How far the exact cells may lie from the elements that stand for them.
#include <algorithm>

#include "VyrDistanceBarElements.h"
#include "VyrDistanceEdgeTess.h"
#include "VyrDistanceElementAccessor.h"
#include "VyrDistancePointElements.h"
#include "VyrDistanceTriangleElements.h"
#include "VyrDistanceUnboundedElements.h"
#include "VyrLoadTimeSwitches.h"
#include "VyrStatus.h"
#include "VyrTolerance.h"

namespace {

bool UsesDerivatives() {
  return VyrGetLoadTimeSwitches().distBBUseLocalDerivsToEstimateSag;
}

// Over one side of a triangle, by both directions of the surface at its ends.
double EstimateFromDerivatives(const VyrDistanceFaceElementAccessor& accessor, const VyrMathPoint& start,
                               const VyrMathPoint& end, int startVertex, int endVertex) {
  VyrMathVector atStart[2], atEnd[2];
  // Zero is a neutral answer here, since the callers take the larger of this and the estimate from
  // the chord.
  if (accessor.GetVertexDerivatives(startVertex, atStart[0], atStart[1]) != S_OK ||
      accessor.GetVertexDerivatives(endVertex, atEnd[0], atEnd[1]) != S_OK) {
    return 0.0;
  }
  const double shortest =
      std::min({atStart[0].SquareNorm(), atStart[1].SquareNorm(), atEnd[0].SquareNorm(), atEnd[1].SquareNorm()});
  // A derivative of nearly no length has no usable direction, so a single one among the four
  // cancels the estimate for this side.
  if (shortest <= VyrGetDefaultTolerance().GetSquareSmallLength()) return 0.0;
  // The derivatives at the end are reversed so that, where the surface direction follows the side,
  // the tangents at both ends point into it. The larger of the two estimates counts.
  return std::max(accessor.EstimateSagFromTangents(start, end, atStart[0], -atEnd[0]),
                  accessor.EstimateSagFromTangents(start, end, atStart[1], -atEnd[1]));
}

}  // namespace

// A point or an unbounded element is taken as exact up to the resolution, unlike the bars and
// triangles below, which estimate their sag.
double VyrDistancePointElement::GetSag(const VyrTolerance& tolerance) const {
  return tolerance.GetResolution();
}
// A plain point has no angle to allow for. Points, bars and triangles of a tessellated edge or
// face answer with the largest angle of their tessellation instead.
double VyrDistancePointElement::GetAngularTolerance(const VyrTolerance&) const {
  return 0.0;
}
double EdgePoint::GetAngularTolerance(const VyrTolerance&) const {
  return accessor_->GetMaxAngle();
}
double FacePoint::GetAngularTolerance(const VyrTolerance&) const {
  return accessor_->GetMaxAngle();
}
double EdgeBar::GetAngularTolerance(const VyrTolerance&) const {
  return accessor_->GetMaxAngle();
}
double FaceBar::GetAngularTolerance(const VyrTolerance&) const {
  return accessor_->GetMaxAngle();
}
double FaceTriangle::GetAngularTolerance(const VyrTolerance&) const {
  return accessor_->GetMaxAngle();
}
double VyrDistanceLineElement::GetSag(const VyrTolerance& tolerance) const {
  return tolerance.GetResolution();
}
double VyrDistanceLineElement::GetAngularTolerance(const VyrTolerance& tolerance) const {
  return tolerance.GetAngularTolerance();
}
double VyrDistancePlaneElement::GetSag(const VyrTolerance& tolerance) const {
  return tolerance.GetResolution();
}
double VyrDistancePlaneElement::GetAngularTolerance(const VyrTolerance& tolerance) const {
  return tolerance.GetAngularTolerance();
}

double EdgeBar::GetSag(const VyrTolerance&) const {
  // A negative value means not yet computed. The result is kept after the first call and does not
  // depend on the tolerance passed in.
  if (sag_ >= 0) return sag_;
  sag_ = accessor_->EstimateSagFromChord(GetGeometry().GetScale());
  if (UsesDerivatives()) {
    // The cast relies on the accessor of an edge bar holding the tessellation of an edge. Segment
    // n runs from vertex n to vertex n + 1.
    auto* const edge = static_cast<VyrDistanceEdgeTess*>(accessor_->GetTessellation());
    VyrMathDirection start, end;
    if (edge->GetVertexTangent(segment_, start) && edge->GetVertexTangent(segment_ + 1, end)) {
      sag_ =
          std::max(sag_, accessor_->EstimateSagFromTangents(GetGeometry().Eval(0), GetGeometry().Eval(1), start, -end));
    }
  }
  // The cap comes last, after the estimates have been raised. A chord estimate of 0.02, a tangent
  // estimate of 0.05 and an effective sag of 0.04 give 0.04.
  sag_ = std::min(sag_, accessor_->GetEffectiveSag());
  return sag_;
}

double FaceBar::GetSag(const VyrTolerance&) const {
  if (sag_ >= 0) return sag_;
  sag_ = accessor_->EstimateSagFromChord(GetGeometry().GetScale());
  int vertices[3];
  if (UsesDerivatives() && accessor_->GetTriangleVertices(triangle_, vertices) == S_OK) {
    // The corner positions are translated into vertex numbers in the same order as the ends of the
    // bar, so each derivative meets its own end.
    sag_ = std::max(sag_, EstimateFromDerivatives(*accessor_, GetGeometry().Eval(0), GetGeometry().Eval(1),
                                                  vertices[corners_[0]], vertices[corners_[1]]));
  }
  sag_ = std::min(sag_, accessor_->GetEffectiveSag());
  return sag_;
}

double FaceTriangle::GetSag(const VyrTolerance&) const {
  if (sag_ >= 0) return sag_;
  VyrMathPoint corners[3];
  GetCorners(corners);
  int vertices[3];
  // The vertices are filled in only when this becomes true, and the loop below reads them only
  // then.
  const bool usesDerivatives = UsesDerivatives() && accessor_->GetTriangleVertices(triangle_, vertices) == S_OK;
  for (int i : {0, 1, 2}) {
    const int next = (i + 1) % 3;
    // The stored value starts out negative, so the first estimate that is not negative replaces
    // it. Over the three sides the worst one counts, before the cap below.
    sag_ = std::max(sag_, accessor_->EstimateSagFromChord(corners[i].DistanceTo(corners[next])));
    if (!usesDerivatives) continue;
    sag_ = std::max(sag_, EstimateFromDerivatives(*accessor_, corners[i], corners[next], vertices[i], vertices[next]));
  }
  sag_ = std::min(sag_, accessor_->GetEffectiveSag());
  return sag_;
}

void FaceTriangle::GetCorners(VyrMathPoint corners[3]) const {
  accessor_->GetTrianglePoints(triangle_, corners);
}

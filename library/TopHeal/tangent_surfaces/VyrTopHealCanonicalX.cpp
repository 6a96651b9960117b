/*
 * Finds the curve along which the surfaces of an edge's two canonical faces touch: a p-curve on
 * each surface and one curve that ties the two. Run fills both sides, then copies the result of a
 * computed reference or sorts the pair by kind and passes it to one case. Straight lines go
 * through TakeLine, which orients the line, locates it on both surfaces, brings it onto a seam
 * where needed and ends in TieCurves. A surface that is still mobile may be replaced by a turned
 * copy, which the face and the manager are told about. The result getters depend on isComputed_.
 */
#include "VyrTopHealCanonicalX.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VyrBody.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrMathBox.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrSimCurve.h"
#include "VyrSphere.h"
#include "VyrTopHealCanonicalXMgr.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"
#include "VyrTorus.h"

namespace {
// In the order in which a pair is named.
enum class SurfaceKind { kPlane, kCylinder, kCone, kSphere, kTorus };

// Whatever is none of the first four counts as a torus, so the face must have passed the
// IsCanonical check in TakeFaces.
SurfaceKind GetSurfaceKind(VyrTopHealFace& face) {
  if (face.IsPlane()) return SurfaceKind::kPlane;
  if (face.IsCylinder()) return SurfaceKind::kCylinder;
  if (face.IsCone()) return SurfaceKind::kCone;
  return face.IsSphere() ? SurfaceKind::kSphere : SurfaceKind::kTorus;
}

// The cast is unchecked and holds only where the basic surface is canonical.
const VyrCanonicalSurface& GetCanonical(const VyrSurface* surface) {
  return static_cast<const VyrCanonicalSurface&>(*surface->GetBasicSurface());
}
}  // namespace

VyrTopHealCanonicalX::VyrTopHealCanonicalX(VyrTopHealCanonicalXMgr* manager, VyrTopHealEdge* edge)
    : edge_(edge), manager_(manager) {
  VyrIsMissing({manager, edge});
}

VyrTopHealCanonicalX::~VyrTopHealCanonicalX() = default;

// ---- Run

int VyrTopHealCanonicalX::Run() {
  // Returns 0 when a curve was computed and 1 otherwise. Broken preconditions and geometry that
  // does not fit leave through Require or a throw instead.
  if (VyrIsMissing({edge_, manager_})) return 1;
  Require(edge_->GetNbFaces() == 2);
  // The reference has to run first. There is no fallback to a computation of its own.
  if (reference_ && !reference_->isComputed_) {
    VyrKronull();
    return 1;
  }
  TakeFaces();
  if (reference_) {
    TakeFromReference();
  } else {
    RunCase();
  }
  return isComputed_ ? 0 : 1;
}

void VyrTopHealCanonicalX::TakeFaces() {
  factory_ = VyrGetHealContainer(edge_)->GetFactory();
  resolution_ = factory_->GetResolution();
  // The edge counts its faces from 1, sides_ from 0.
  for (int i : {0, 1}) {
    VyrTopHealFace* const face = edge_->GetFaceAt(i + 1);
    Require(face && face->IsCanonical());
    // A part of a cylinder or cone has no seam that the line could need.
    const bool isOpen = (face->IsCylinder() || face->IsCone()) && !face->IsNotOfKind1();
    sides_[i].face = face;
    sides_[i].surface = face->GetSurface();
    // Mobile means that the seam may still be turned. A closed cylinder whose surface is not fixed
    // is mobile. A plane, an open cylinder or cone and a fixed surface are not.
    sides_[i].isMobile = !face->IsPlane() && !isOpen && !face->IsSurfaceFixed();
  }
}

// The other edge may have the two surfaces the other way round.
void VyrTopHealCanonicalX::TakeFromReference() {
  const std::array<Side, 2>& given = reference_->sides_;
  // Two faces on one surface cannot be told apart by the surface, so the faces decide. If the
  // reference holds surfaces A, B and this object B, A, side 0 takes its values from given[1].
  const bool isSwapped =
      sides_[0].surface == sides_[1].surface ? sides_[0].face == given[1].face : sides_[0].surface == given[1].surface;
  for (int i : {0, 1}) {
    const Side& from = given[isSwapped ? 1 - i : i];
    sides_[i].isOnSeam = from.isOnSeam;
    sides_[i].pcurve = from.pcurve;
    sides_[i].isoU = from.isoU;
    sides_[i].isoV = from.isoV;
  }
  // The curve is shared with the reference, not made again. The orientation is not taken over.
  resultCurve_ = reference_->resultCurve_;
  surfaceIsReplaced_ = reference_->surfaceIsReplaced_;
  isComputed_ = true;
}

void VyrTopHealCanonicalX::RunCase() {
  Side *first = &sides_[0], *second = &sides_[1];
  // Puts the lower kind first, so that a cylinder beside a plane arrives as plane, cylinder and
  // each pair needs one case. Only the pointers change places; sides_ keeps the order of the
  // edge's faces.
  if (GetSurfaceKind(*first->face) > GetSurfaceKind(*second->face)) std::swap(first, second);
  const SurfaceKind kind = GetSurfaceKind(*first->face), other = GetSurfaceKind(*second->face);
  const bool isOneSurface = first->surface == second->surface;
  const auto isPair = [&](SurfaceKind a, SurfaceKind b) { return kind == a && other == b; };
  if (isPair(SurfaceKind::kPlane, SurfaceKind::kCylinder)) return RunPlaneCylinder(*first, *second);
  if (isPair(SurfaceKind::kPlane, SurfaceKind::kCone)) return RunPlaneCone(*first, *second);
  if (isPair(SurfaceKind::kPlane, SurfaceKind::kTorus)) return RunPlaneTorus(*first, *second);
  if (isPair(SurfaceKind::kCylinder, SurfaceKind::kCylinder))
    return isOneSurface ? RunOnOneSurface() : RunCylinderCylinder();
  if (isPair(SurfaceKind::kCone, SurfaceKind::kCone)) return isOneSurface ? RunOnOneSurface() : RunConeCone();
  if (isPair(SurfaceKind::kTorus, SurfaceKind::kTorus)) return RunTorusTorus();
  if (isPair(SurfaceKind::kCylinder, SurfaceKind::kSphere)) return RunCylinderSphere(*first, *second);
  if (isPair(SurfaceKind::kCylinder, SurfaceKind::kTorus)) return RunCylinderTorus(*first, *second);
  if (isPair(SurfaceKind::kCone, SurfaceKind::kTorus)) return RunRoundTorus(*first, *second);
  // Pairs without a case end here, such as cylinder with cone or plane with sphere.
  ThrowInvalidInput();
}

// ---- Results

short VyrTopHealCanonicalX::GetOrientation() const {
  // Zero means that ComputeOrientation has not run; otherwise the value is 1 or -1.
  if (orientation_ == 0) VyrKronull();
  return orientation_;
}

// Has to come before Run, which reads the reference to decide whether to compute at all.
void VyrTopHealCanonicalX::SetReference(VyrTopHealCanonicalX* reference) {
  if (!reference || reference_) VyrKronull();
  reference_ = reference;
}

const VyrTopHealCanonicalX::Side& VyrTopHealCanonicalX::GetSide(const VyrTopOpFace* face) const {
  Require(face && (face == sides_[0].face || face == sides_[1].face));
  // The comparison serves as index: false gives side 0, true side 1.
  return sides_[face != sides_[0].face];
}

bool VyrTopHealCanonicalX::GetSeamFlagOfFace(const VyrTopOpFace* face) const {
  if (isComputed_) return GetSide(face).isOnSeam;
  VyrKronull();
  return false;
}

// The pointer leads into the side's own optional, so it must not outlive this object. A null
// result after a computed run means that U is not constant along the curve.
const double* VyrTopHealCanonicalX::GetIsoUOfSurface(const VyrSurface* surface) const {
  if (!surface || !isComputed_) {
    VyrKronull();
    return nullptr;
  }
  Require(surface == sides_[0].surface || surface == sides_[1].surface);
  const std::optional<double>& u = sides_[surface != sides_[0].surface].isoU;
  return u ? &*u : nullptr;
}

const double* VyrTopHealCanonicalX::GetIsoUOfFace(const VyrTopOpFace* face) const {
  // With one surface on both sides no U is given per face. GetIsoVOfFace makes no such exception.
  if (!isComputed_ || sides_[0].surface == sides_[1].surface) return nullptr;
  const std::optional<double>& u = GetSide(face).isoU;
  return u ? &*u : nullptr;
}

const double* VyrTopHealCanonicalX::GetIsoVOfFace(const VyrTopOpFace* face) const {
  if (!isComputed_) return nullptr;
  const std::optional<double>& v = GetSide(face).isoV;
  return v ? &*v : nullptr;
}

// ---- Straight lines

VyrTopHealCanonicalX::Ends VyrTopHealCanonicalX::GetReachAlong(const VyrMathAxis& axis) const {
  // The whole body's box is enlarged by this factor, so that the segment reaches beyond the edge.
  constexpr double kReach = 4;
  VyrMathBox box;
  edge_->GetBody()->GetBoundingBox(box);
  box.LocalScale(kReach);
  VyrMathPoint corners[8];
  if (!box.GetExtremities(corners)) ThrowBadTopology();
  double low = 0, high = 0;
  for (const VyrMathPoint& corner : corners) {
    const double height = axis.ToFrame(corner).GetZ();
    // The first corner sets both bounds, so the initial zeros never count: heights from 5 to 9
    // give 5 and 9, not 0 and 9.
    low = &corner == corners ? height : std::min(low, height);
    high = &corner == corners ? height : std::max(high, height);
  }
  if (high - low > factory_->GetInfinite()) ThrowBadTopology();
  return {axis.FromFrame(0, 0, low), axis.FromFrame(0, 0, high)};
}

VyrTopHealCanonicalX::Ends VyrTopHealCanonicalX::GetReachFromApex(const VyrCone& cone) const {
  const Ends reach = GetReachAlong(cone.GetAxis());
  const VyrMathPoint apex = cone.GetApex();
  Require((reach[1] - apex) * cone.GetAxis().GetThirdDirection() > resolution_);
  // The feet of the axis on the rulings lie nearer to the apex, the more so the wider the cone is.
  const double cosine = std::cos(cone.GetHalfAngle());
  // A point of the axis at distance d from the apex has its foot on a ruling at height d times the
  // squared cosine, so dividing by that restores the height. At a half angle of 45 degrees a reach
  // of 10 becomes 20, whose foot is again at height 10.
  return {apex, apex + (reach[1] - apex) / (cosine * cosine)};
}

// Both p-curves run from ends[0] to ends[1], which is why they are tied with sense 1. The edge may
// run the other way; orientation_ keeps that.
void VyrTopHealCanonicalX::TakeLine(const Ends& ends) {
  ComputeOrientation(ends);
  for (Side& side : sides_) {
    Params params = LocateLine(side, ends);
    if (!side.face->IsPlane()) AlignOnSeam(side, ends, params);
    side.pcurve = CreatePLine(side, params);
  }
  TieCurves(1);
}

void VyrTopHealCanonicalX::ComputeOrientation(const Ends& ends) {
  Require(orientation_ == 0);
  const double angle = edge_->GetMiddleTangent().GetAngleTo(ends[1] - ends[0]);
  // Within 45 degrees of the line the edge runs with it, beyond 135 degrees against it: 170
  // degrees gives -1. In between the line cannot belong to the edge.
  if (angle >= VyrPI / 4 && angle <= 3 * VyrPI / 4) ThrowBadTopology();
  orientation_ = angle < VyrPI / 4 ? 1 : -1;
}

// Passes on the code of GetParam, which the callers read as 2 for a place on the seam and 3 for an
// apex or pole. The parameter is bound to the side's own surface and must lead back to the point
// within resolution_.
int VyrTopHealCanonicalX::Locate(const Side& side, const VyrMathPoint& point, VyrSurParam& param) const {
  const int found = side.surface->GetBasicSurface()->GetParam(point, param);
  Require(found >= 1 && found <= 3);
  side.surface->Rebind(param);
  Require(side.surface->EvalPoint(param).DistanceTo(point) <= resolution_);
  return found;
}

VyrTopHealCanonicalX::Params VyrTopHealCanonicalX::LocateLine(Side& side, const Ends& ends) const {
  Params params;
  int found[2];
  for (int i : {0, 1}) found[i] = Locate(side, ends[i], params[i]);
  if (side.face->IsPlane()) return params;
  side.isOnSeam = found[0] == 2 || found[1] == 2;
  // Any U leads to an apex.
  const int lead = found[0] == 3 ? 1 : 0;
  // The U values are not compared when an end is an apex, which has no U of its own, or lies on
  // the seam, where the same ruling can be found at either limit.
  const bool isRuling =
      found[1 - lead] == 3 || side.isOnSeam ||
      std::abs(params[0].GetU() - params[1].GetU()) <= std::max(side.surface->GetPeriod(1) / 2, resolution_);
  if (!isRuling) ThrowBadTopology();
  params[1 - lead].SetU(params[lead].GetU());
  return params;
}

void VyrTopHealCanonicalX::AlignOnSeam(Side& side, const Ends& ends, Params& params) {
  if (side.isOnSeam) {
    // The line already lies on the seam, so the surface is fixed to keep later edges from turning
    // it away.
    if (side.isMobile) side.face->SetSurfaceFixed();
  } else {
    if (!side.isMobile) return;
    // Turning puts the seam through the line. The old parameters belong to the former surface,
    // hence the second LocateLine.
    TurnSurface(side, VyrMathPoint::Middle(ends[0], ends[1]));
    params = LocateLine(side, ends);
    if (!side.isOnSeam) ThrowBadTopology();
  }
  const VyrSurLimits limits = side.surface->GetLimits();
  // At a cone's apex the U derivative vanishes and could not tell the side, so the test uses the
  // end of greater V. The factor orientation_ makes the tangent follow the edge.
  const bool isLow = IsAtLowSide(side, VyrIsoU, params[0].GetV() > params[1].GetV() ? params[0] : params[1],
                                 (ends[1] - ends[0]) * orientation_);
  // Both ends get the same limit, so the p-curve stays on one border of the domain and does not
  // cross it from 0 to a full turn.
  for (VyrSurParam& param : params) param.SetU((isLow ? limits.GetLow() : limits.GetHigh()).GetU());
  for (VyrTopOpVertex* const vertex : {edge_->GetStartVertex(), edge_->GetEndVertex()}) {
    // TurnSphere later asks for these vertices through IsSeamVertex to find where the pole goes.
    manager_->AddSeamVertex(vertex, side.face);
  }
}

// The face lies to the left of the edge, seen from the tip of its normal, or to the right.
bool VyrTopHealCanonicalX::IsAtLowSide(const Side& side, VyrIsoParameter kind, const VyrSurParam& at,
                                       const VyrMathVector& tangent) const {
  const short sideInFace = edge_->GetSideInFace(side.face);
  short orientation = 0;
  // After a replacement only the healing face knows the orientation that goes with the new
  // surface.
  if (side.face->HasReplacedSurface()) {
    orientation = side.face->GetSurfaceOrientation();
  } else {
    side.face->GetFace()->GetSurface(&orientation);
  }
  VyrMathVector normal, du, dv;
  if (std::abs(sideInFace) != 1 || orientation == 0 || !side.surface->EvalNormal(at, normal)) ThrowBadTopology();
  side.surface->EvalFirstDerivatives(at, du, dv);
  // Normal times tangent points to the left of the edge. With normal z and tangent y that is -x;
  // if U grows along x and both factors are 1, the product is negative, the face lies towards
  // smaller U and the curve takes the high limit.
  return (normal ^ tangent) * (kind == VyrIsoU ? du : dv) * (sideInFace * orientation) > 0;
}

VyrPCurve* VyrTopHealCanonicalX::CreatePLine(const Side& side, const Params& params) const {
  VyrSurLimits wanted = side.surface->GetLimits();
  for (const VyrSurParam& param : params) wanted.AddInside(param);
  // Comes before the line is made, so that the limits take in both of its ends.
  side.surface->Extend(wanted);
  VyrPCurve* const line = factory_->CreatePLine(side.surface, params[0], params[1]);
  if (!line) ThrowBadTopology();
  return line;
}

void VyrTopHealCanonicalX::TieCurves(short sense) {
  VyrListPtrVyrCurve curves;
  VyrRawCollint senses;
  curves.Append(sides_[0].pcurve);
  senses.Append(1);
  // One p-curve that serves both sides is entered once only.
  if (sides_[1].pcurve != sides_[0].pcurve) {
    curves.Append(sides_[1].pcurve);
    senses.Append(sense);
  }
  resultCurve_ = factory_->CreateSimCurve(curves, senses, 0.0);
  // A larger gap means that the two p-curves do not describe the same curve in space.
  if (!resultCurve_ || resultCurve_->GetGap() > resolution_) ThrowBadTopology();
  for (Side& side : sides_) {
    // A p-curve that is constant in neither direction leaves both values empty, and the getters
    // then give null.
    const VyrIsoParameter kind = side.pcurve->GetIsoParameter();
    const VyrSurParam start = side.pcurve->EvalSurParam(side.pcurve->GetLimits().GetLow());
    if (kind == VyrIsoU) side.isoU = start.GetU();
    if (kind == VyrIsoV) side.isoV = start.GetV();
  }
  isComputed_ = true;
}

// ---- Turned surfaces

void VyrTopHealCanonicalX::TurnSurface(Side& side, const VyrMathPoint& point) {
  const VyrCanonicalSurface& former = GetCanonical(side.surface);
  const VyrMathPoint origin = former.GetAxis().GetOrigin();
  const VyrMathVector third = former.GetAxis().GetThirdDirection();
  // Drops the part along the axis, which leaves the direction in which the seam has to lie: with
  // the axis z through the origin, the point (3, 4, 7) gives (3, 4, 0). The point must not lie on
  // the axis.
  const VyrMathVector outwards = (point - origin) - third * ((point - origin) * third);
  const VyrMathAxis axis(origin, outwards, third ^ outwards, third);
  double lowU, lowV, highU, highV;
  side.surface->GetLimits().GetExtremities(lowU, lowV, highU, highV);
  VyrSurface* turned = nullptr;
  if (side.face->IsCylinder()) {
    turned = factory_->CreateCylinder(axis, side.face->GetCylinder()->GetRadius(), 0, Vyr2PI, lowV, highV);
  } else if (side.face->IsCone()) {
    const VyrCone& cone = *side.face->GetCone();
    turned = factory_->CreateCone(axis, cone.GetRadius(), cone.GetHalfAngle(), 0, Vyr2PI, lowV, highV);
  } else {
    const VyrTorus& torus = *side.face->GetTorus();
    VyrSurParam at;
    former.GetParam(point, at);
    // V is a length along the tube, so the minor radius turns it into an angle: V 3 at radius 2
    // starts the range at 1.5. Both seams of the torus then pass through the point.
    const double start = at.GetV() / torus.GetMinorRadius();
    turned =
        factory_->CreateTorus(axis, torus.GetMajorRadius(), torus.GetMinorRadius(), 0, Vyr2PI, start, start + Vyr2PI);
  }
  ReplaceSurface(side, turned, point);
}

void VyrTopHealCanonicalX::ReplaceSurface(Side& side, VyrSurface* surface, const VyrMathPoint& point) {
  VyrMathVector normals[2];
  const VyrSurface* const surfaces[2] = {GetCanonical(side.surface).GetBasicSurface(), surface};
  for (int i : {0, 1}) {
    VyrSurParam at;
    surfaces[i]->GetParam(point, at);
    if (!surfaces[i]->EvalNormal(at, normals[i])) ThrowBadTopology();
  }
  // If the normals oppose each other at the same point, the orientation is reversed too, so that
  // the face keeps its outer side.
  const short turn = normals[0] * normals[1] > 0 ? 1 : -1;
  VyrSurface* const former = side.surface;
  side.face->SetCanonicalSurface(surface, static_cast<short>(side.face->GetSurfaceOrientation() * turn));
  manager_->ReplaceSurface(former, surface);
  side.surface = surface;
  // A surface is turned once at most; from here on the other side has to follow it.
  side.isMobile = false;
  surfaceIsReplaced_ = true;
}

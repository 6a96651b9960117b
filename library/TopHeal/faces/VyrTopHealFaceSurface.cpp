/*
 * Gives a healed face its new surface, finds the side on which the face lies, works out how far
 * healing may use that surface, and finally puts it on the result face. SetNewSurface keeps the
 * former surface in initialSurface_, against which sides are compared later. During the run a
 * surface may be exchanged again, and then for other flexible faces on it as well, with domain and
 * side carried along. A surfaceOrientation_ of 0 means not known yet; what is still open at the
 * end is settled from the healed border edges.
 */
#include <algorithm>

#include "CommonTurn.h"
#include "HealReasons.h"
#include "VyrAs.h"
#include "VyrCanonicalSurface.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrMathBox.h"
#include "VyrMathTransformation.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealFaceSimplifier.h"
#include "VyrTopHealUtilities.h"

// The surface of a healed face, the part of it that healing may use, and the result face that takes it.

namespace {
struct Range {
  double low, high;

  double GetSize() const { return high - low; }
  // On each side. More than the model is no use.
  void Grow(double length, double modelSize) {
    // In a model of size 1000, a growth of 1200 is cut to 500 on each side.
    if (length > modelSize) length = modelSize / 2;
    low -= length;
    high += length;
  }
  void Clamp(const Range& to) {
    // The target must have its low end below its high end. A range wholly outside it shrinks to
    // the nearest end: 5 to 7, clamped to 0 to 4, becomes 4 to 4.
    low = std::clamp(low, to.low, to.high);
    high = std::clamp(high, to.low, to.high);
  }
  void Add(double value) {
    low = std::min(low, value);
    high = std::max(high, value);
  }
};

// Limits as a range for each direction.
struct Domain {
  Range u, v;

  // The limits name the low corner first and then the high one, so u and v alternate in the calls.
  explicit Domain(const VyrSurLimits& limits) { limits.GetExtremities(u.low, v.low, u.high, v.high); }
  VyrSurLimits GetLimits(const VyrSurface* surface) const {
    VyrSurLimits limits;
    limits.SetExtremities(u.low, v.low, u.high, v.high, surface);
    return limits;
  }
};
}  // namespace

// ---- Given surfaces

void VyrTopHealFace::SetNewSurface(VyrSurface* surface, const VyrSurLimits* domain, short orientation) {
  if (VyrIsMissing({surface, surface_})) return;
  if (initialSurface_) return VyrKronull();
  // Giving a face the surface it already has makes sense only at isoparametric level 1 or with a
  // crtLevel_ other than 0.
  if ((surface == surface_ && isoParametricLevel_ != 1 && crtLevel_ == 0) || isVanished_) ThrowInvalidInput();
  // Former surface and kind have to be saved before TakeSurface overwrites the one and clears the
  // other.
  initialSurface_ = surface_;
  initialSurfaceKind_ = surfaceType_;
  TakeSurface(surface);
  if (domain) domain_ = *domain;
  surfaceOrientation_ = orientation;
  hasNewSurface_ = isFlexible_ = true;
  // The kind is that of the new surface by now. Cylinders, cones, spheres and tori may still be
  // exchanged for another one; planes keep their mark.
  if (IsCanonical() && !IsPlane()) surfaceIsFixed_ = false;
}

void VyrTopHealFace::TakeSurface(VyrSurface* surface) {
  surface_ = surface;
  basicSurface_ = surface->GetBasicSurface();
  // Kind and closure belong to the former surface and are marked as unknown, so that they are
  // found anew.
  surfaceType_ = kUnknownType;
  closureKind_ = 0;
}

// Round surfaces are turned about their axes before the borders are known, so a side that nobody gave is told at once.
void VyrTopHealFace::FindOrientationOnRoundSurface() {
  // The side of the input face is the starting point. All that follows decides whether to turn it.
  GetFace()->GetSurface(&surfaceOrientation_);
  const auto* const former = VyrAs<VyrCanonicalSurface>(initialSurface_->GetBasicSurface());
  if (former && former->GetTypeId() == basicSurface_->GetTypeId()) {
    // What bulges goes on bulging, also where a rounding shrinks so far that the old one lies behind its axis.
    const auto* const present = static_cast<const VyrCanonicalSurface*>(basicSurface_);
    if (former->IsLeftHanded() != present->IsLeftHanded()) surfaceOrientation_ *= -1;
    return;
  }
  VyrSurLimits limits;
  GetFace()->GetParamLimits(limits);
  // For surfaces of different kinds, the normals are compared at the middle of the old face and at
  // the parameter that its point has on the new surface.
  const VyrSurParam before = limits.GetParam(0.5, 0.5);
  VyrSurParam after;
  VyrMathVector normalBefore, normalAfter;
  if (surface_->GetParam(initialSurface_->EvalPoint(before), after) == 0 ||
      !initialSurface_->EvalNormal(before, normalBefore) || !surface_->EvalNormal(after, normalAfter)) {
    // If the point or a normal cannot be had, the side stays open and is left to the healed edges.
    surfaceOrientation_ = 0;
  } else if (normalBefore * normalAfter < 0) {
    surfaceOrientation_ *= -1;
  }
}

void VyrTopHealFace::UpdateSurfaceOrientation() {
  if (surfaceOrientation_ == 0 && IsCanonical() && !IsPlane()) return FindOrientationOnRoundSurface();
  // An open side on other surfaces cannot be told yet and waits for FindOrientationOnSurface.
  if (surfaceOrientation_ == 0 || isoParametricLevel_ == 1) return;
  if (isoParametricLevel_ == 2) {
    GetFace()->GetSurface(&surfaceOrientation_);
    return;
  }
  const VyrShell* const shell = VyrGetHealContainer(this)->GetShell();
  short inShell = 0;
  if (!shell || !shell->GetPosition(GetFace(), &inShell)) ThrowBadTopology();
  const short location = shell->GetLocation();
  if (location != 3 && location != 1 && location != -1) ThrowBadTopology();
  // The caller's side becomes that of the face by multiplying signs. With 1 given, -1 in the shell
  // and location -1 the result is 1; location 3 leaves the sign as it is.
  surfaceOrientation_ = static_cast<short>(surfaceOrientation_ * inShell * (location == 3 ? 1 : location));
}

void VyrTopHealFace::TakeSideAfter(const VyrMathTransformation& turn) {
  // A side that is known already has precedence over the comparison.
  if (surfaceOrientation_ != 0) return;
  GetFace()->GetSurface(&surfaceOrientation_);
  // Read from the input face first, then turned if the two surfaces face opposite ways once the
  // movement is taken into account.
  surfaceOrientation_ *= CompareSides(*initialSurface_, turn, *surface_);
}

void VyrTopHealFace::SetTransfo(const VyrMathTransformation* transformation, short kind) {
  if (!transformation) return VyrKronull();
  const bool isMovedOnly = kind == 1;
  // A face that is just moved must still have its initial surface and no crtLevel_, because its
  // surface may not be changed as well.
  if (isVanished_ || (isMovedOnly && (crtLevel_ != 0 || surface_ != initialSurface_))) ThrowInvalidInput();
  transformation_ = transformation;
  transformationKind_ = kind;
  if (crtLevel_ != 0) {
    isoParametricLevel_ = VyrGetHealContainer(this)->GetContext()->GetModes().isoParametricLevel;
  } else if (isMovedOnly) {
    // The face goes along as a whole, so it is no longer treated as one whose surface may be
    // adapted.
    isFlexible_ = false;
    isTransformed_ = true;
  }
}

// ---- Surfaces that the run exchanges

template <class Step>
void VyrTopHealFace::ForFlexibleFacesOn(const VyrSurface* surface, Step step) {
  VyrTopHealContainer* const container = VyrGetHealContainer(this);
  for (int i = 1; i <= container->GetNbHealFaces(); ++i) {
    VyrTopHealFace* const face = container->GetHealFace(i);
    // Faces share a surface if they hold the same pointer. The face that started the exchange is
    // left out and must be treated by the caller.
    if (face != this && face->isFlexible_ && face->surface_ == surface) step(*face);
  }
}

// Turned for another face, it would leave the curves that this one has on it.
void VyrTopHealFace::SetSurfaceFixed() {
  if (surfaceIsFixed_) return;
  surfaceIsFixed_ = true;
  ForFlexibleFacesOn(surface_, [](VyrTopHealFace& face) { face.surfaceIsFixed_ = true; });
}

void VyrTopHealFace::SetCanonicalSurface(VyrSurface* surface, short orientation) {
  if (VyrIsMissing({surface})) return;
  // The exchange happens once, and only for a canonical surface that was given and is not fixed
  // yet.
  if ((orientation != 1 && orientation != -1) || !hasNewSurface_ || hasCanonicalSurface_ || surfaceIsFixed_ ||
      !IsCanonical() || isVanished_) {
    ThrowInvalidInput();
  }
  // Kept apart because surface_ changes before the other faces on the former surface are looked
  // for.
  VyrSurface* const former = surface_;
  VyrGetHealContainer(this)->GetContext()->ReplaceSurface(former, surface);
  const auto take = [=](VyrTopHealFace& face, short side) {
    if (side == 0) VyrKronull();
    // The domain is stated in the parameters of the former surface, so it moves along with the
    // exchange.
    if (face.domain_) face.TransferDomain(former, surface);
    face.preCanonicalSurface_ = former;
    face.TakeSurface(surface);
    face.surfaceOrientation_ = side;
    face.hasCanonicalSurface_ = face.surfaceIsFixed_ = true;
  };
  take(*this, orientation);
  // The caller names the side of this face alone. The others keep their own, turned if the two
  // surfaces face opposite ways: -1 times -1 gives 1.
  const short turn = VyrTopHealIsSameSurfaceOrientation(surface, former) ? 1 : -1;
  ForFlexibleFacesOn(former,
                     [&](VyrTopHealFace& face) { take(face, static_cast<short>(face.surfaceOrientation_ * turn)); });
}

void VyrTopHealFace::CheckAndReplaceEqvSurfaces(VyrTopHealFace* face) {
  if (isVanished_ || !face) ThrowInvalidInput();
  const bool isSameKind =
      (IsCylinder() && face->IsCylinder()) || (IsCone() && face->IsCone()) || (IsTorus() && face->IsTorus());
  VyrSurface* const former = face->surface_;
  // Nothing to do if both faces hold the same object already, or if the two surfaces differ in
  // shape.
  if (!isSameKind || !surface_ || surface_ == former || !surface_->IsSameSurface(former)) return;
  // Half a round surface does not carry the other half.
  if (!IsNotOfKind1()) return;
  const short turn = VyrTopHealIsSameSurfaceOrientation(surface_, former) ? 1 : -1;
  const auto take = [&](VyrTopHealFace& other) {
    if (other.surfaceOrientation_ == 0) VyrKronull();
    other.ReplaceSurface(surface_, static_cast<short>(other.surfaceOrientation_ * turn));
    // This mark tells the edges, in CheckAndReplaceEqvSurface, to read the surface of the face
    // again.
    other.equivalentSurfaceSource_ = this;
  };
  // Once the given face has been changed it no longer lies on the former surface, so the loop over
  // the other faces does not meet it again.
  take(*face);
  VyrGetHealContainer(this)->GetContext()->ReplaceSurface(former, surface_);
  ForFlexibleFacesOn(former, take);
}

void VyrTopHealFace::ReplaceSurface(VyrSurface* surface, short orientation) {
  if (VyrIsMissing({surface, surface_, initialSurface_})) return;
  if (surface == surface_ || !isFlexible_ || !hasNewSurface_ || !IsCanonical()) return VyrKronull();
  if (isVanished_) ThrowInvalidInput();
  // Has to come before TakeSurface, while surface_ is still the one the domain refers to.
  if (domain_) TransferDomain(surface_, surface);
  TakeSurface(surface);
  surfaceOrientation_ = orientation;
}

// ---- Domain

void VyrTopHealFace::GenInputDomain() {
  if (isVanished_) return;
  if (!isFlexible_) return GenDomainOfFixedFace();
  if (!domain_) {
    // A cylinder or cone that was turned about its axis goes on as far along it as before.
    const bool isTurned = hasCanonicalSurface_ && (IsCylinder() || IsCone());
    // These surfaces have been exchanged, so the limits of the old face do not describe them.
    const bool hasOtherLimits = (hasCanonicalSurface_ && !isTurned) || equivalentSurfaceSource_;
    if (isoParametricLevel_ == 2 || (hasOtherLimits && isoParametricLevel_ != 1)) {
      ThrowInvalidInput(equivalentSurfaceSource_ ? kOneSurface : kNoLimits);
    }
    // Without given limits, the domain stays empty except for canonical surfaces at isoparametric
    // level 1, which start from the limits of the old face.
    if (isoParametricLevel_ != 1 || !IsCanonical()) return;
    GetFace()->GetParamLimits(domain_.emplace());
  }
  if (IsPlane()) {
    GrowOnPlane();
  } else if (IsCylinder() || IsCone()) {
    GrowAlongAxis();
  } else if (IsCanonical()) {
    // Spheres and tori are used whole.
    domain_ = surface_->GetMaxLimits();
  } else if (isoParametricLevel_ == 2) {
    Domain domain(*domain_);
    // A fifth on each side: 0 to 10 becomes -2 to 12, before the limits of the surface cut it
    // back. At other levels, surfaces that are not canonical keep the domain they were given.
    for (Range* const range : {&domain.u, &domain.v}) range->Grow(0.2 * range->GetSize(), GetModelSize());
    domain_ = domain.GetLimits(surface_);
    ClipDomainToSurface();
  }
}

double VyrTopHealFace::GetModelSize() const {
  return GetContainer()->GetFactory()->GetModelSize();
}

void VyrTopHealFace::GetScaledCorners(VyrMathPoint& low, VyrMathPoint& high) const {
  VyrMathBox box;
  GetFace()->GetBoundingBox(box);
  box.LocalScale(4.0);
  box.GetExtremities(low, high);
}

// The new surface may lie far from the old face: room for the corners of a box around it.
void VyrTopHealFace::GrowOnPlane() {
  const double modelSize = GetModelSize();
  Domain domain(*domain_);
  // In a model of size 1000, a range from 0 to 10 grows by 25 on each side, to -25 to 35. The
  // fixed part gives room even to a range of almost no size.
  for (Range* const range : {&domain.u, &domain.v}) range->Grow(2 * range->GetSize() + modelSize / 200, modelSize);
  VyrMathPoint corners[2];
  GetScaledCorners(corners[0], corners[1]);
  for (const VyrMathPoint& corner : corners) {
    VyrSurParam param;
    // Each corner must have parameters on a plane; a failure means that something is wrong with
    // the surface.
    if (!surface_->GetParam(corner, param)) ThrowBadTopology();
    domain.u.Add(param.GetU());
    domain.v.Add(param.GetV());
  }
  domain_ = domain.GetLimits(surface_);
  // Comes last, because both the growth and the corners may lead past the limits of the surface.
  ClipDomainToSurface();
}

// Rulings end where somebody stopped them; a slanted section needs more of them than its ends tell.
void VyrTopHealFace::ExtendAlongAxis(const VyrSurLimits& used) {
  Domain room(used);
  // All around the axis; along it, five times the used length is added on each side, so 0 to 10
  // becomes -50 to 60.
  room.u = Domain(surface_->GetMaxLimits()).u;
  room.v.Grow(5 * room.v.GetSize(), GetModelSize());
  surface_->Extend(room.GetLimits(surface_));
}

void VyrTopHealFace::GrowAlongAxis() {
  const double modelSize = GetModelSize();
  // Must come before the limits are read below, since it changes the surface itself and with it
  // how far the rulings reach.
  ExtendAlongAxis(*domain_);
  const Domain whole(surface_->GetMaxLimits());
  Domain domain(*domain_);
  domain.u = whole.u;
  domain.v.Grow(2 * domain.v.GetSize() + modelSize / 200, modelSize);
  // A cone is held to its limits before the corners are added; a cylinder is clipped at the end
  // alone.
  if (IsCone()) domain.v.Clamp(whole.v);
  const VyrMathAxis& axis = VyrAs<VyrCanonicalSurface>(basicSurface_)->GetAxis();
  const VyrMathVector direction = axis.GetThirdDirection();
  VyrMathPoint corners[2];
  GetScaledCorners(corners[0], corners[1]);
  for (const VyrMathPoint& corner : corners) {
    VyrSurParam param;
    // The corner is dropped onto the axis. With the origin at zero and the axis along z, the
    // corner (3,4,7) becomes (0,0,7). Its parameter tells how far along the axis the surface is
    // needed.
    const VyrMathPoint onAxis = axis.GetOrigin() + direction * ((corner - axis.GetOrigin()) * direction);
    if (surface_->GetParam(onAxis, param)) {
      // Only the position along the axis is used, since u covers the full turn already. A cone may
      // have no answer for a point and then keeps the range it has.
      domain.v.Add(param.GetV());
    } else if (IsCylinder()) {
      ThrowBadTopology();
    }
  }
  domain_ = domain.GetLimits(surface_);
  ClipDomainToSurface();
}

void VyrTopHealFace::GenDomainOfFixedFace() {
  if (isFlexible_ || domain_) ThrowInvalidInput();
  const double modelSize = GetModelSize();
  VyrSurLimits limits;
  GetFace()->GetParamLimits(limits);
  // Extended before the limits are read, as in GrowAlongAxis.
  if (IsCylinder() || IsCone()) ExtendAlongAxis(limits);
  const Domain whole(surface_->GetMaxLimits());
  Domain domain(limits);
  if (IsCanonical()) {
    // A used length of 10 in a model of size 1000 grows by 55 on each side.
    const auto grow = [modelSize](Range& range) { range.Grow(5 * range.GetSize() + modelSize / 200, modelSize); };
    if (IsPlane()) {
      grow(domain.u);
      grow(domain.v);
    } else if (IsCylinder() || IsCone()) {
      domain.u = whole.u;
      grow(domain.v);
      domain.v.Clamp(whole.v);
    } else {
      domain = whole;
    }
    domain_ = domain.GetLimits(surface_);
    // The other kinds were clamped above or taken whole.
    if (IsPlane()) ClipDomainToSurface();
    return;
  }
  bool hasGrown = false;
  const auto grow = [&](Range& range, const Range& ofSurface) {
    // In a direction where the surface is very short, just over 1 in a model of size 1000, it is
    // used whole. In a longer one the used range grows, but not past the surface.
    if (ofSurface.GetSize() > GetResolution() + modelSize / 1000) {
      range.Grow(2 * range.GetSize() + modelSize / 10000, modelSize);
      range.Clamp(ofSurface);
      hasGrown = true;
    } else {
      range = ofSurface;
    }
  };
  grow(domain.u, whole.u);
  grow(domain.v, whole.v);
  // If neither direction has grown, the domain stays empty.
  if (hasGrown) domain_ = domain.GetLimits(surface_);
}

void VyrTopHealFace::ClipDomainToSurface() {
  const Domain whole(surface_->GetMaxLimits());
  Domain domain(*domain_);
  domain.u.Clamp(whole.u);
  domain.v.Clamp(whole.v);
  domain_ = domain.GetLimits(surface_);
}

void VyrTopHealFace::TransferDomain(VyrSurface* former, VyrSurface* surface) {
  if (!IsCanonical()) ThrowInvalidInput();
  VyrSurParam low, high;
  // The two surfaces have parameters of their own, so the corners of the domain go through space:
  // to a point on the former surface, and from there to its parameters on the new one.
  if (!surface->GetParam(former->EvalPoint(domain_->GetLow()), low) ||
      !surface->GetParam(former->EvalPoint(domain_->GetHigh()), high)) {
    ThrowBadTopology();
  }
  domain_ = VyrSurLimits(low, high);
}

// ---- Result face

bool VyrTopHealFace::SwitchToGivenSurface() {
  if (!initialSurface_) return false;
  // The same rule as in SetNewSurface, tested again because surface_ may have been exchanged
  // since.
  if (surface_ == initialSurface_ && isoParametricLevel_ != 1 && crtLevel_ == 0) ThrowInvalidInput();
  if (VyrIsMissing({GetFace(), resultFace_, surface_})) return false;
  // A side that is known is used as it is. What follows deals with an open one.
  if (surfaceOrientation_ != 0) return resultFace_->SetSurface(surface_, surfaceOrientation_);
  if (IsInFaceMerge() && resultFace_->GetSurface() != surface_) {
    // For a merged face, the simplifier may put the surface on the shared result face itself; if
    // it does not, the side is found from the edges.
    VyrTopHealFaceSimplifier* const simplifier = VyrGetHealContainer(this)->GetFaceSimplifierOfFace(this);
    if (simplifier && simplifier->SetSurfaceOnResultFace(this)) return true;
  }
  // Needs healed edges, so the edges of this face must be solved before this call.
  return resultFace_->SetSurface(surface_, FindOrientationOnSurface());
}

// The normals at the start of a border edge, before and after healing, look to the same side.
short VyrTopHealFace::FindOrientationOnSurface() {
  short orientation = 1;
  // Starts from the side of the input face, which is also the answer if no edge can be used.
  GetFace()->GetSurface(&orientation);
  VyrTopHealContainer* const container = VyrGetHealContainer(this);
  for (int i = 1; i <= container->GetNbHealEdges(); ++i) {
    VyrTopHealEdge* const edge = container->GetHealEdge(i);
    if (edge->IsVanished() || !edge->IsFaceOf(this)) continue;
    if (edge->IsUnsolved()) ThrowInvalidInput();
    const VyrPointOnEdgeCurve* const point = edge->GetStartHealedPoec();
    const VyrPCurve* const pcurve = edge->GetHealedPCurve(this);
    VyrCrvParam at;
    // An edge without a healed start point or p-curve on this face tells nothing, and the next one
    // is tried.
    if (!point || !pcurve || !point->GetCrvParamOn(pcurve, at)) continue;
    VyrSurParam before;
    // The old normal is taken at the start vertex on the initial surface, the new one at the
    // healed start point on the new surface, so both belong to the same end of the edge.
    edge->GetParamOnFaceAt(edge->GetStartVertex(), this, before);
    VyrMathVector normalBefore, normalAfter;
    if (!initialSurface_->EvalNormal(before, normalBefore)) continue;
    if (!surface_->EvalNormal(pcurve->EvalSurParam(at), normalAfter)) continue;
    // Normals (0,0,1) and (0,0,-1) give -1 and turn the side. A product close to 0 is no evidence
    // and keeps it. The first edge that yields both normals decides.
    return static_cast<short>(normalBefore * normalAfter < -GetResolution() ? -orientation : orientation);
  }
  return orientation;
}

/*
 * Makes the healed curve of an edge by laying a given curve on the surfaces of its faces and tying
 * the p-curves that result. The route depends on the surfaces: a common surface gets one p-curve
 * for both sides, or two along a seam, a plane beside a cylinder has its own choice between two
 * images, and other pairs get one p-curve per surface. Outside the seam, a p-curve that the
 * lay-down curve already holds is preferred to a projection. The line variant stores no curve and
 * works on the surface of the one flexible face instead. Both entries first pass the same check of
 * the edge's state.
 */
#include <algorithm>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCylinder.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrExtrapolAndReconvergeSharpCrvSur.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrInclusionPtSur.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrPCurve.h"
#include "VyrProjectionCrvSur.h"
#include "VyrSimCurve.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealUtilities.h"
#include "VyrTryConfusionCrvCrv.h"

// Healed curves that come from a curve laid on the new surfaces.

namespace {
constexpr int kLowU = 1;
constexpr int kHighU = 2;

// Which side of the seam the place lies on, 0 for none. The surface may end there in the other direction.
int GetSeamSide(const VyrSurParam& at, VyrSurface* surface, double tolerance) {
  int code = 0;
  VyrTopHealLocateParamOnSurfaceBorders(at, surface, tolerance, code, false);
  // The code is a set of bits, and the mask drops those of the other direction: 5 & 3 gives 1.
  // Both u borders at once give 3, which IsSeamSide refuses.
  return code & (kLowU | kHighU);
}

bool IsSeamSide(int code) {
  return code == kLowU || code == kHighU;
}

VyrSurParam GetMiddleOf(const VyrPCurve& pcurve, const VyrCrvLimits& limits) {
  VyrCrvParam middle;
  middle.SetParam(0.5, limits);
  return pcurve.EvalSurParam(middle);
}
}  // namespace

void VyrTopHealEdge::RunComputeLaydownLine() {
  RunGuarded(&VyrTopHealEdge::ComputeLaydownLine);
}

void VyrTopHealEdge::RunComputeLaydownCurve() {
  RunGuarded(&VyrTopHealEdge::ComputeLaydownCurve);
}

bool VyrTopHealEdge::CanBeLaidDown() {
  // The limits are optional, so their address or null goes into the list to be checked like the
  // pointers. Missing input ends in false and the callers return without a curve, while an edge in
  // the wrong state throws.
  if (VyrIsMissing({laydownCurve_, laydownLimits_ ? &*laydownLimits_ : nullptr, GetEdge(), edgeCurve_})) return false;
  const bool isHealed = healedCurve_ || healedPCurve1_ || healedPCurve2_;
  if (!IsInitialized() || IsNonManifold() || !HasSpecialFace() || isHealed) ThrowInvalidInput();
  return true;
}

void VyrTopHealEdge::ComputeLaydownCurve() {
  if (!CanBeLaidDown()) return;
  const bool takesOneSurface = level_ >= VyrKroVersionLevel_FlexPlus_R26SP4_SmoothReplace;
  // Below this level a free border or a common surface is invalid input, so the seam and the
  // single p-curve are reached from this level on.
  if (!takesOneSurface && (IsFreeBorder() || surface1_ == surface2_)) ThrowInvalidInput();
  const bool isOnSeam = surface1_ == surface2_ && !IsFreeBorder() &&
                        (face1_->IsNotOfKind1() || face2_->IsNotOfKind1()) &&
                        level_ >= VyrKroVersionLevel_FlexiblePlus_R30SP2_Laydown;
  if (surface1_ == surface2_ && !isOnSeam) return ComputeLaydownSimCurve();
  const bool isPlaneWithCylinder =
      (face1_->IsPlane() && face2_->IsCylinder()) || (face1_->IsCylinder() && face2_->IsPlane());
  if (crtLevel_ != 0 && level_ >= VyrKroVersionLevel_FlexPlus_R31SP2_ConfLaydownCRT && isPlaneWithCylinder) {
    return ComputeLaydownConfusion();
  }

  LaidCurve laid[2];
  if (isOnSeam) {
    if (!LayOnClosedSurface(laid)) return;
  } else {
    for (int i : {0, 1}) {
      VyrSurface* const surface = i == 0 ? surface1_ : surface2_;
      laid[i] = GetGivenLaidCurve(surface);
      // Taking the front needs no test, because LaydownOnSurface throws rather than return an
      // empty list.
      if (!laid[i].pcurve) laid[i] = LaydownOnSurface(surface, 1).front();
    }
  }
  // With a tolerance of 0.002 and a resolution of 0.001 the curves are tied within 0.01.
  TieLaidCurves(laid, std::max(gapCreationTolerance_, 10 * resolution_));
  // On a seam both p-curves lie on one surface, and asking the curve by surface could not tell
  // them apart. The ordered pair stored by TieLaidCurves has to stand.
  if (isOnSeam || !healedCurve_) return;
  healedPCurve1_ = healedCurve_->GetPCurve(surface1_);
  healedPCurve2_ = healedCurve_->GetPCurve(surface2_);
}

// What the lay-down curve already holds on the surface.
VyrTopHealEdge::LaidCurve VyrTopHealEdge::GetGivenLaidCurve(VyrSurface* surface) const {
  if (auto* const pcurve = VyrAs<VyrPCurve>(laydownCurve_)) {
    // A p-curve on another surface yields an empty result, which tells the caller to project.
    return pcurve->GetSurface() == surface ? LaidCurve{pcurve, *laydownLimits_} : LaidCurve{};
  }
  if (auto* const curve = VyrAs<VyrEdgeCurve>(laydownCurve_)) {
    if (VyrPCurve* const pcurve = curve->GetPCurve(surface)) {
      return {pcurve, curve->ConvertLimits(*laydownLimits_, pcurve)};
    }
  }
  return {};
}

// False when the edge has one p-curve for both sides, and is done. What the lay-down curve holds on the surface does
// not tell whether it lies on the seam, nor on which side.
bool VyrTopHealEdge::LayOnClosedSurface(LaidCurve (&laid)[2]) {
  const std::vector<LaidCurve> found = LaydownOnSurface(surface1_, 2);
  // Set before the count is looked at, so it also holds for an edge that ends up with a single
  // p-curve.
  isSeamLaydown_ = true;
  if (found.size() == 1) {
    TakeSinglePCurve(found.front().pcurve);
    return false;
  }
  std::copy(found.begin(), found.end(), laid);
  OrderSeamLaydownCurves(laid);
  return true;
}

void VyrTopHealEdge::TakeSinglePCurve(VyrPCurve* pcurve) {
  healedPCurve1_ = healedPCurve2_ = pcurve;
  healedCurve_ =
      VyrGeoFactoryProtected::GetFactoryProtectedInterface(GetContainer()->GetFactory())->CreateSimCurve(pcurve);
  if (!healedCurve_) ThrowBadTopology();
}

void VyrTopHealEdge::TieLaidCurves(const LaidCurve (&laid)[2], double tolerance) {
  healedPCurve1_ = laid[0].pcurve;
  healedPCurve2_ = laid[1].pcurve;
  confusion_.reset(VyrCreateTryConfusionCrvCrv(GetContainer()->GetFactory(), GetSoftwareConfiguration(), laid[0].pcurve,
                                               laid[0].limits, laid[1].pcurve, laid[1].limits, tolerance));
  if (VyrIsMissing({confusion_.get()})) return;
  confusion_->Run();
  // More than one stretch means that the p-curves run together just in pieces, and no single edge
  // curve could cover the edge.
  if (confusion_->GetNumberOfConfusions() > 1) ThrowBadTopology();
  confusion_->BeginningConfusion();
  if (confusion_->NextConfusion()) healedCurve_ = confusion_->GetEdgeCurve();
  if (!healedCurve_) VyrKronull();
}

// For a free border, or two faces on one surface.
void VyrTopHealEdge::ComputeLaydownSimCurve() {
  const LaidCurve given = GetGivenLaidCurve(surface1_);
  TakeSinglePCurve(given.pcurve ? given.pcurve : LaydownOnSurface(surface1_, 1).front().pcurve);
}

std::vector<VyrTopHealEdge::LaidCurve> VyrTopHealEdge::LaydownOnSurface(VyrSurface* surface, std::size_t most) {
  std::vector<LaidCurve> laid;
  if (VyrIsMissing({surface})) ThrowBadTopology();
  try {
    projection_.reset(VyrCreateProjection(GetContainer()->GetFactory(), GetSoftwareConfiguration(), laydownCurve_,
                                          *laydownLimits_, surface, surface->GetLimits()));
    // When two images are allowed the gap tolerance is left out and ten resolutions apply, however
    // large the gap tolerance is.
    projection_->SetTolerance(most > 1 ? 10 * resolution_ : std::max(gapCreationTolerance_, 10 * resolution_));
    // Else a closed surface has an image on its far side too.
    projection_->SetLayDownMode(1);
    projection_->Run();
    for (projection_->BeginningCurve(); projection_->NextCurve();) {
      VyrPCurve* const pcurve = projection_->GetPCurve();
      // One image more than the caller can take is an error. No choice is made here, and the
      // callers that can choose ask for two.
      if (!pcurve || laid.size() == most) ThrowBadTopology();
      laid.push_back({pcurve, pcurve->GetLimits()});
    }
  } catch (const VyrError&) {
    // A partial list must not get out: after a failure midway, the p-curves found so far are
    // dropped and the test below throws.
    laid.clear();
  }
  if (laid.empty()) ThrowBadTopology();
  return laid;
}

// ---- On a seam

// The border of the seam at which the edge's face begins: from the low one it goes on along u. The place is on the
// seam.
int VyrTopHealEdge::GetSeamSideOfFace(VyrTopHealFace* face, const VyrSurface& surface, const VyrSurParam& place) {
  VyrSurParam at;
  GetMidParamOnFace(face, at);
  VyrMathVector normal(1, 0, 0);
  face->GetFace()->EvalNormal(at, normal);
  // Normal and tangent span a vector that points sideways from the edge, and the side's sign turns
  // it into the face.
  VyrMathVector way = (normal ^ GetMiddleTangent()) * GetEdge()->GetSideInFace(face->GetFace());
  const VyrMathTransformation* move = nullptr;
  short kind = 0;
  face->GetTransfo(move, kind);
  // The vector was built on the face as it came in. It has to follow the face's motion before it
  // can be compared with the derivatives of the new surface.
  if (move) way = *move * way;
  VyrMathVector alongU, alongV;
  surface.EvalFirstDerivatives(place, alongU, alongV);
  return way * alongU > 0 ? kLowU : kHighU;
}

// The p-curve of each side lies on the border where the side's face is.
void VyrTopHealEdge::OrderSeamLaydownCurves(LaidCurve (&laid)[2]) {
  // In an apex or a pole the seam has no sides.
  const VyrSurParam place = GetMiddleOf(*laid[0].pcurve, laid[0].limits);
  const int codes[2] = {GetSeamSide(place, surface1_, resolution_),
                        GetSeamSide(GetMiddleOf(*laid[1].pcurve, laid[1].limits), surface1_, resolution_)};
  // The two images must lie on opposite borders. One face on both sides is refused as well, since
  // its middle would give the same answer twice.
  if (!IsSeamSide(codes[0]) || !IsSeamSide(codes[1]) || codes[0] == codes[1] || face1_ == face2_) ThrowInvalidInput();

  const int sides[2] = {GetSeamSideOfFace(GetFaceAt(1), *surface1_, place),
                        GetSeamSideOfFace(GetFaceAt(2), *surface1_, place)};
  if (sides[0] == sides[1]) ThrowBadTopology();
  // With codes 1 and 2 and sides 2 and 1 the images are swapped, and the first face gets the one
  // on the high border.
  if (sides[0] != codes[0]) std::swap(laid[0], laid[1]);
}

// ---- Between a plane and a cylinder, beside vanished faces

void VyrTopHealEdge::ComputeLaydownConfusion() {
  if (crtLevel_ == 0) ThrowInvalidInput();
  // An index from 0, so 1 - plane is the cylinder. The sides passed on count from 1: index 1
  // becomes side 2, and 3 - 2 leads back to the cylinder's face.
  const int plane = face1_->IsPlane() ? 0 : 1;
  VyrSurface* const surfaces[2] = {surface1_, surface2_};
  LaidCurve laid[2] = {GetGivenLaidCurve(surface1_), GetGivenLaidCurve(surface2_)};
  if (!laid[plane].pcurve) laid[plane] = LaydownOnSurface(surfaces[plane], 1).front();
  if (!laid[1 - plane].pcurve) {
    const std::vector<LaidCurve> found = LaydownOnSurface(surfaces[1 - plane], 2);
    laid[1 - plane] = found.size() == 1 ? found.front() : ChooseCylinderLaydown(found[0], found[1], plane + 1);
  }
  TieLaidCurves(laid, 10 * resolution_);
}

VyrTopHealEdge::LaidCurve VyrTopHealEdge::ChooseCylinderLaydown(const LaidCurve& first, const LaidCurve& second,
                                                                int planeSide) {
  VyrSurface* const planeSurface = planeSide == 1 ? surface1_ : surface2_;
  VyrSurface* const surface = planeSide == 1 ? surface2_ : surface1_;
  const auto* const cylinder = VyrAs<VyrCylinder>(surface->GetBasicSurface());
  if (VyrIsMissing({cylinder})) ThrowBadTopology();
  VyrGeoFactory* const factory = GetContainer()->GetFactory();
  const auto keep = [&](bool isFirst) {
    // The image not chosen is removed from the factory, so keep may run just once, as the last
    // step.
    factory->Remove((isFirst ? second : first).pcurve);
    return isFirst ? first : second;
  };

  const double radius = cylinder->GetRadius();
  if (radius < 0.5 * resolution_) ThrowInvalidInput();
  const bool isSmall = radius < 10 * resolution_ && level_ >= VyrKroVersionLevel_FlexPlus_R31SP2_CylMinRad;
  const VyrSurParam middles[2] = {GetMiddleOf(*first.pcurve, first.limits), GetMiddleOf(*second.pcurve, second.limits)};
  if (isSmall) {
    double distances[2];
    for (int i : {0, 1}) {
      inclusion_.reset(VyrCreateInclusion(factory, GetSoftwareConfiguration(), surface->EvalPoint(middles[i]),
                                          planeSurface, radius / 10));
      inclusion_->Run();
      distances[i] = inclusion_->GetNumberOfPoints() == 1 ? inclusion_->GetDistance() : VyrMathInfinite;
    }
    const auto [smaller, larger] = std::minmax(distances[0], distances[1]);
    // Distance to the plane decides just when it is clear. With radius 0.008 the bound is 0.0008:
    // distances 0.0002 and 0.0015 settle it, 0.0002 and 0.0006 leave it to the seam.
    if (larger - smaller > radius / 10 && smaller < radius / 10) return keep(distances[0] < distances[1]);
  }

  int codes[2];
  // For a small radius the second tolerance is the tighter one: radius 0.008 and resolution 0.001
  // give 0.0008. Where the first finds both borders at one place, the second may still find a
  // single one.
  for (const double tolerance : {resolution_, radius / 10}) {
    for (int i : {0, 1}) codes[i] = GetSeamSide(middles[i], surface, tolerance);
    if (!isSmall) break;
    if (IsSeamSide(codes[0]) && IsSeamSide(codes[1]) && codes[0] != codes[1]) break;
  }
  if (!IsSeamSide(codes[0]) || !IsSeamSide(codes[1]) || codes[0] == codes[1]) ThrowBadTopology();

  return keep(GetSeamSideOfFace(GetFaceAt(3 - planeSide), *surface, middles[0]) == codes[0]);
}

// ---- The input curve itself, beside one flexible face

// The new surface grows until the input edge lies above or below it.
void VyrTopHealEdge::ComputeLaydownLine() {
  if (!CanBeLaidDown()) return;
  if (IsFreeBorder()) ThrowInvalidInput();
  // This way is meant for the input curve itself; another lay-down curve is left untouched.
  if (laydownCurve_ != edgeCurve_) return;
  const bool isFirst = face1_->IsFlexible();
  if (isFirst && face2_->IsFlexible()) return;
  if (!isFirst && !face2_->IsFlexible()) return VyrKronull();
  VyrTopHealFace* const face = GetFaceAt(isFirst ? 1 : 2);
  const VyrSurLimits* const domain = face->GetDomain();
  if (!domain) return;

  VyrMathPoint middle;
  VyrCrvLimits limits;
  GetMidPoint(middle, limits);
  VyrSurParam at;
  GetMidParamOnFace(face, at);
  VyrMathVector normal(1, 0, 0);
  const VyrSurface* const before = face->GetInitialSurface();
  if (VyrIsMissing({before})) return;
  // The direction comes from the surface before the change, at the face's middle, while the line
  // passes through the middle of the edge.
  before->EvalNormal(at, normal);
  extrapolation_.reset(VyrCreateExtrapolAndReconvergeSharpCrvSur(
      GetContainer()->GetFactory(), GetSoftwareConfiguration(), isFirst ? surface1_ : surface2_,
      domain->GetParam(0.5, 0.5), VyrMathLine(middle, normal), 50 * resolution_));
  if (VyrIsMissing({extrapolation_.get()})) return;
  extrapolation_->AvoidExtrapolatationOnSingularity();
  extrapolation_->Run();
  extrapolation_.reset();
}

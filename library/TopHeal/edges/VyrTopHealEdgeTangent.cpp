#include <algorithm>
#include <cmath>

#include "MovedParameters.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrIsMissing.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathTransformation.h"
#include "VyrMathTransformation2D.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrTopHealCanonicalX.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealUtilities.h"
#include "VyrTorus.h"
#include "VyrTransfoManager.h"
#include "VyrTryConfusionCrvCrv.h"

// Edges along which two canonical surfaces touch.

namespace {
enum class Kind { kPlane, kCylinder, kCone, kSphere, kTorus };

Kind GetKind(VyrTopOpFace& face) {
  return face.IsPlane()      ? Kind::kPlane
         : face.IsCylinder() ? Kind::kCylinder
         : face.IsCone()     ? Kind::kCone
         : face.IsSphere()   ? Kind::kSphere
                             : Kind::kTorus;
}

bool HaveParallelAxes(VyrSurface* first, VyrSurface* second, double tolerance) {
  const auto* const a = VyrAs<VyrCanonicalSurface>(first->GetBasicSurface());
  const auto* const b = VyrAs<VyrCanonicalSurface>(second->GetBasicSurface());
  if (VyrIsMissing({a, b})) return false;
  const double angle = a->GetAxis().GetThirdDirection().GetAngleTo(b->GetAxis().GetThirdDirection());
  return angle < tolerance || angle > VyrPI - tolerance;
}
}  // namespace

// ---- Surfaces that the run has exchanged

void VyrTopHealEdge::GetCanonicalFaceSurfaces() {
  if (GetNbFaces() != 2) return;
  if (GetFaceAt(1)->HasCanonicalSurface()) surface1_ = face1_->GetSurface();
  if (GetFaceAt(2)->HasCanonicalSurface()) surface2_ = face2_->GetSurface();
}

void VyrTopHealEdge::CheckAndReplaceEqvSurface() {
  if (GetNbFaces() != 2) return;
  if (GetFaceAt(1)->GetEqvSurfaceSource()) surface1_ = face1_->GetSurface();
  if (GetFaceAt(2)->GetEqvSurfaceSource()) surface2_ = face2_->GetSurface();
}

// ---- Given curves

// The plane touches the cylinder as far as the body reaches.
bool VyrTopHealEdge::PreproTangentCurve_Transfo() {
  Require(isComputeModeFree_);
  if (GetNbFaces() != 2) return false;
  VyrTopOpFace* const planeFace = face1_->IsPlane() ? face1_ : face2_;
  VyrTopOpFace* const cylinderFace = face1_->IsCylinder() ? face1_ : face2_;
  if (!planeFace->IsPlane() || !cylinderFace->IsCylinder()) return false;
  const VyrMathPlane& plane = planeFace->GetPlane()->GetMathPlane();
  const VyrCylinder& cylinder = *cylinderFace->GetCylinder();
  const VyrMathLine axis(cylinder.GetAxis().GetOrigin(), cylinder.GetAxis().GetThirdDirection());
  VyrMathPoint corners[2];
  VyrTopHealGetScaledBox(GetBody(), GetContainer()->GetFactory(), corners[0], corners[1]);
  const auto isTouching = [&](const VyrMathPoint& corner) {
    const double distance = plane.DistanceTo(axis.Project(corner)), radius = cylinder.GetRadius();
    return std::abs(radius * radius - distance * distance) <= resolution_ * resolution_;
  };
  return isTouching(corners[0]) && isTouching(corners[1]);
}

// The given curve follows the face to the canonical surface that has taken the place of its own.
void VyrTopHealEdge::UpdateInputCurve() {
  Require(!IsNonManifold() && resCurve_);
  const bool isFirst = face1_ && GetFaceAt(1)->HasCanonicalSurface();
  const bool isSecond = !IsFreeBorder() && GetFaceAt(2)->HasCanonicalSurface();
  if (!isFirst && !isSecond) return;
  if (isFirst && isSecond) ThrowBadTopology();
  VyrTopHealFace* const face = GetFaceAt(isFirst ? 1 : 2);
  VyrSurface* const former = face->GetPreCanonicalSurface();
  VyrSurface* const surface = face->GetSurface();
  VyrPCurve* const formerPCurve = resCurve_->GetPCurve(former);
  VyrPCurve* const otherPCurve = resCurve_->GetPCurve(isFirst ? surface2_ : surface1_);
  if (VyrIsMissing({former, surface, formerPCurve, otherPCurve})) return;

  VyrGeoFactory* const factory = GetContainer()->GetFactory();
  int shape = 0;
  ClassifyEdgeCurveShape(resCurve_, &shape);
  VyrMathTransformation2D map;
  if (BuildUVTransformationFromPCurve(GetSoftwareConfiguration(), factory, former, surface, formerPCurve,
                                      VyrMathTransformation(), map, shape) != 0) {
    ThrowBadTopology();
  }
  transfoManager_ =
      std::make_unique<VyrTransfoManager>(VyrMathTransformation(), factory, 10, GetSoftwareConfiguration());
  transfoManager_->Add(former, surface);
  transfoManager_->SetTransfoUV(former, map);
  transfoManager_->Add(formerPCurve);
  transfoManager_->Run();
  auto* const pcurve = VyrAs<VyrPCurve>(transfoManager_->ReadImage(formerPCurve));
  if (!pcurve) ThrowBadTopology();

  confusion_.reset(VyrCreateTryConfusionCrvCrv(factory, GetSoftwareConfiguration(), pcurve, pcurve->GetLimits(),
                                               otherPCurve, otherPCurve->GetLimits(), resolution_));
  confusion_->Run();
  if (confusion_->GetNumberOfConfusions() != 1) ThrowBadTopology();
  confusion_->BeginningConfusion();
  confusion_->NextConfusion();
  VyrEdgeCurve* const curve = confusion_->GetEdgeCurve();
  if (!curve) ThrowBadTopology();
  resCurve_ = healedCurve_ = curve;
  healedPCurve1_ = curve->GetPCurve(surface1_);
  healedPCurve2_ = curve->GetPCurve(surface2_);
  inputStartPoec_ = inputEndPoec_ = nullptr;
  healedPCurveLimits1_.reset();
  healedPCurveLimits2_.reset();
  resCurveLimits_.reset();
  resCurveOrientation_ = 0;
}

// ---- Curves of tangency

// Edges whose surfaces are settled come first: what is found for them settles the surfaces of others.
int VyrTopHealEdge::GetTangentRank() {
  int a = 1, b = 2;
  if (GetKind(*face1_) > GetKind(*face2_)) std::swap(a, b);
  VyrTopHealFace &first = *GetFaceAt(a), &second = *GetFaceAt(b);
  const Kind kind1 = GetKind(first), kind2 = GetKind(second);
  const auto isPair = [&](Kind k1, Kind k2) { return kind1 == k1 && kind2 == k2; };
  Require(!isPair(Kind::kPlane, Kind::kPlane) && !isPair(Kind::kSphere, Kind::kSphere) &&
          !isPair(Kind::kPlane, Kind::kSphere));

  const bool isFixed1 = first.IsSurfaceFixed(), isFixed2 = second.IsSurfaceFixed();
  const bool isTwin = isPair(Kind::kCylinder, Kind::kCylinder) || isPair(Kind::kCone, Kind::kCone);
  if (isFixed1 && isFixed2 && kind2 != Kind::kTorus) return isTwin ? 200 : 1;
  if (!isFixed1 && !isFixed2) return isTwin ? 990 : 1000;
  if (isTwin) return 80;
  if (isPair(Kind::kPlane, Kind::kCylinder) && !isFixed2) return 10;
  if (isPair(Kind::kPlane, Kind::kCone) && !isFixed2) return 15;
  if (isPair(Kind::kCylinder, Kind::kSphere)) return first.HasCanonicalSurface() ? 20 : isFixed1 ? 30 : 40;
  if (isPair(Kind::kCylinder, Kind::kTorus) && isFixed1) {
    return HaveParallelAxes(surface1_, surface2_, resolution_) ? 100 : 150;
  }
  if (isPair(Kind::kPlane, Kind::kTorus)) return isFixed2 ? 110 : 2000;
  if (isPair(Kind::kCone, Kind::kTorus) && isFixed1) return 105;
  if (!isPair(Kind::kTorus, Kind::kTorus)) ThrowBadTopology();
  return 205;
}

int VyrTopHealEdge::ComputeTangentCurve(int maxCode, bool compute, bool& surfaceReplaced) {
  surfaceReplaced = false;
  Require(isCanonicalTangent_ && IsInitialized() && !IsNonManifold() && HasSpecialFace() && GetNbFaces() == 2 &&
          face1_->IsCanonical() && face2_->IsCanonical());
  const int rank = GetTangentRank();
  if (!compute || rank > maxCode) return rank;
  if (!canonicalX_) ThrowBadTopology();
  const VyrTopHealCanonicalX* const reference = canonicalX_->GetReference();
  if (reference && !reference->IsComputed()) return rank + 1;
  if (canonicalX_->Run() != 0) ThrowBadTopology();

  if (!healedCurve_ && !healedPCurve1_ && !healedPCurve2_) {
    TakeTangencyCurve();
  } else {
    const bool isRoundPair =
        (face1_->IsCylinder() && face2_->IsSphere()) || (face1_->IsSphere() && face2_->IsCylinder());
    if (!isRoundPair || !healedCurve_ || !healedPCurve1_ || !healedPCurve2_) ThrowBadTopology();
  }
  surfaceReplaced = canonicalX_->IsSurfaceReplaced();
  nbInterCurves_ = 1;
  return 0;
}

void VyrTopHealEdge::TakeTangencyCurve() {
  VyrEdgeCurve* const curve = canonicalX_->GetFirstResult();
  VyrPCurve* const pcurves[2] = {canonicalX_->GetSecondResult(), canonicalX_->GetThirdResult()};
  if (!curve || !pcurves[0] || !pcurves[1]) ThrowBadTopology();
  VyrCrvParam at;
  at.SetParam(0.4, curve->GetLimits());
  const auto getPoint = [&](const VyrPCurve* pcurve) { return pcurve->EvalPoint(curve->ConvertParam(at, pcurve)); };
  if (getPoint(pcurves[0]).DistanceTo(getPoint(pcurves[1])) > resolution_) ThrowBadTopology();
  healedCurve_ = curve;
  healedPCurve1_ = pcurves[0];
  healedPCurve2_ = pcurves[1];
  if (canonicalX_->HasOrientation()) SetHealedOrientation(canonicalX_->GetOrientation());
}

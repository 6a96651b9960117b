/*
 * Settles edges between canonical surfaces: it picks up surfaces that the run has exchanged,
 * carries a given curve over to such a surface, and takes curves of tangency from canonicalX_.
 * Tangency goes in turns. GetTangentRank says how early an edge can be solved, and
 * ComputeTangentCurve solves it once maxCode reaches that rank, or else returns a rank to wait
 * for. Results go to healed_. Because faces may change surface in between, the pointers in sides_
 * have to be refreshed from the faces.
 */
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
// The order matters: GetTangentRank sorts the two faces by it and tests pairs in this order only.
// Torus beside plane is looked up as plane beside torus.
enum class Kind { kPlane, kCylinder, kCone, kSphere, kTorus };

// Whatever is none of the first four counts as a torus, so the face must be known to be canonical.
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
  // Axes that point against each other are parallel too. With a tolerance of 0.01, an angle of
  // 3.14 passes because it exceeds 3.1316.
  const double angle = a->GetAxis().GetThirdDirection().GetAngleTo(b->GetAxis().GetThirdDirection());
  return angle < tolerance || angle > VyrPI - tolerance;
}
}  // namespace

// ---- Surfaces that the run has exchanged

void VyrTopHealEdge::GetCanonicalFaceSurfaces() {
  if (GetNbFaces() != 2) return;
  // The face already has its new surface while sides_ still holds the former pointer. A side whose
  // face was not exchanged is left as it is.
  if (GetFaceAt(1)->HasCanonicalSurface()) sides_[0].surface = sides_[0].face->GetSurface();
  if (GetFaceAt(2)->HasCanonicalSurface()) sides_[1].surface = sides_[1].face->GetSurface();
}

void VyrTopHealEdge::CheckAndReplaceEqvSurface() {
  if (GetNbFaces() != 2) return;
  if (GetFaceAt(1)->GetEqvSurfaceSource()) sides_[0].surface = sides_[0].face->GetSurface();
  if (GetFaceAt(2)->GetEqvSurfaceSource()) sides_[1].surface = sides_[1].face->GetSurface();
}

// ---- Given curves

// The plane touches the cylinder as far as the body reaches.
bool VyrTopHealEdge::PreproTangentCurve_Transfo() {
  Require(given_.isFree);
  if (GetNbFaces() != 2) return false;
  // The index is 0 if the first face is a plane and 1 otherwise. The second face is merely assumed
  // to be the plane then, which is why both kinds are tested afterwards.
  VyrTopOpFace* const planeFace = sides_[!sides_[0].face->IsPlane()].face;
  VyrTopOpFace* const cylinderFace = sides_[!sides_[0].face->IsCylinder()].face;
  if (!planeFace->IsPlane() || !cylinderFace->IsCylinder()) return false;
  const VyrMathPlane& plane = planeFace->GetPlane()->GetMathPlane();
  const VyrCylinder& cylinder = *cylinderFace->GetCylinder();
  const VyrMathLine axis(cylinder.GetAxis().GetOrigin(), cylinder.GetAxis().GetThirdDirection());
  VyrMathPoint corners[2];
  VyrTopHealGetScaledBox(GetBody(), GetContainer()->GetFactory(), corners[0], corners[1]);
  const auto isTouching = [&](const VyrMathPoint& corner) {
    const double distance = plane.DistanceTo(axis.Project(corner)), radius = cylinder.GetRadius();
    // Comparing squares makes the sign of the distance irrelevant, but is much stricter than
    // comparing lengths. With radius 10 and resolution 0.001, the distance may be off by about
    // 0.00000005.
    return std::abs(radius * radius - distance * distance) <= run_.resolution * run_.resolution;
  };
  // One point would also pass for an axis that slants towards the plane, so the distance is
  // measured at two places along it.
  return isTouching(corners[0]) && isTouching(corners[1]);
}

// The given curve follows the face to the canonical surface that has taken the place of its own.
void VyrTopHealEdge::UpdateInputCurve() {
  Require(!IsNonManifold() && given_.curve);
  const bool isFirst = sides_[0].face && GetFaceAt(1)->HasCanonicalSurface();
  const bool isSecond = !IsFreeBorder() && GetFaceAt(2)->HasCanonicalSurface();
  if (!isFirst && !isSecond) return;
  // One side has to stay as it was, because its p-curve is what the moved one is matched against.
  if (isFirst && isSecond) ThrowBadTopology();
  VyrTopHealFace* const face = GetFaceAt(isFirst ? 1 : 2);
  VyrSurface* const former = face->GetPreCanonicalSurface();
  VyrSurface* const surface = face->GetSurface();
  VyrPCurve* const formerPCurve = given_.curve->GetPCurve(former);
  // The flag serves as index of the other side: if the first face was exchanged, it reads
  // sides_[1].
  VyrPCurve* const otherPCurve = given_.curve->GetPCurve(sides_[isFirst].surface);
  if (VyrIsMissing({former, surface, formerPCurve, otherPCurve})) return;

  VyrGeoFactory* const factory = GetContainer()->GetFactory();
  int shape = 0;
  ClassifyEdgeCurveShape(given_.curve, &shape);
  VyrMathTransformation2D map;
  // The map leads from the parameters of the former surface to those of the new one. No movement
  // in space is involved, hence the identity transformation.
  if (BuildUVTransformationFromPCurve(GetSoftwareConfiguration(), factory, former, surface, formerPCurve,
                                      VyrMathTransformation(), map, shape) != 0) {
    ThrowBadTopology();
  }
  VyrTransfoManager manager(VyrMathTransformation(), factory, 10, GetSoftwareConfiguration());
  manager.Add(former, surface);
  manager.SetTransfoUV(former, map);
  manager.Add(formerPCurve);
  manager.Run();
  auto* const pcurve = VyrAs<VyrPCurve>(manager.ReadImage(formerPCurve));
  if (!pcurve) ThrowBadTopology();

  // The carried p-curve and the one on the other face are still two separate curves. Finding where
  // they coincide within the resolution yields one edge curve for both.
  const std::unique_ptr<VyrTryConfusionCrvCrv> confusion(
      VyrCreateTryConfusionCrvCrv(factory, GetSoftwareConfiguration(), pcurve, pcurve->GetLimits(), otherPCurve,
                                  otherPCurve->GetLimits(), run_.resolution));
  confusion->Run();
  // No common stretch means that the curves do not fit, several would leave open which one the
  // edge should take.
  if (confusion->GetNumberOfConfusions() != 1) ThrowBadTopology();
  confusion->BeginningConfusion();
  confusion->NextConfusion();
  VyrEdgeCurve* const curve = confusion->GetEdgeCurve();
  if (!curve) ThrowBadTopology();
  given_.curve = healed_.curve = curve;
  // The lookup goes by the surfaces in sides_, so the exchanged side must already hold its new
  // surface.
  healed_.pcurves[0] = curve->GetPCurve(sides_[0].surface);
  healed_.pcurves[1] = curve->GetPCurve(sides_[1].surface);
  // Points and limits were stated on the former curve and mean nothing on the new one. Orientation
  // 0 lets SettleHealedOrientation accept the direction it finds.
  given_.poecs[0] = given_.poecs[1] = nullptr;
  healed_.limits[0].reset();
  healed_.limits[1].reset();
  given_.limits.reset();
  given_.orientation = 0;
}

// ---- Curves of tangency

// Edges whose surfaces are settled come first: what is found for them settles the surfaces of others.
int VyrTopHealEdge::GetTangentRank() {
  int a = 1, b = 2;
  if (GetKind(*sides_[0].face) > GetKind(*sides_[1].face)) std::swap(a, b);
  VyrTopHealFace &first = *GetFaceAt(a), &second = *GetFaceAt(b);
  const Kind kind1 = GetKind(first), kind2 = GetKind(second);
  const auto isPair = [&](Kind k1, Kind k2) { return kind1 == k1 && kind2 == k2; };
  Require(!isPair(Kind::kPlane, Kind::kPlane) && !isPair(Kind::kSphere, Kind::kSphere) &&
              !isPair(Kind::kPlane, Kind::kSphere),
          "planes and spheres touch each other in no curve: give an edge between them a curve");

  // Lower ranks go first. Where both surfaces are fixed, nothing has to be waited for unless a
  // torus is involved.
  const bool isFixed1 = first.IsSurfaceFixed(), isFixed2 = second.IsSurfaceFixed();
  const bool isTwin = isPair(Kind::kCylinder, Kind::kCylinder) || isPair(Kind::kCone, Kind::kCone);
  if (isFixed1 && isFixed2 && kind2 != Kind::kTorus) return isTwin ? 200 : 1;
  // The halves of a torus wait for the wall that settles it.
  if (!isFixed1 && !isFixed2) return isTwin ? 990 : isPair(Kind::kTorus, Kind::kTorus) ? 2000 : 1000;
  // From here on one surface is fixed and the other is not, except for pairs with a torus, which
  // may have both fixed.
  if (isTwin) return 80;
  // The first surface must be the fixed one here, since two open ones have returned above. The
  // curve then settles the cylinder, which other edges may wait for.
  if (isPair(Kind::kPlane, Kind::kCylinder) && !isFixed2) return 10;
  if (isPair(Kind::kPlane, Kind::kCone) && !isFixed2) return 15;
  if (isPair(Kind::kCylinder, Kind::kSphere)) return first.HasCanonicalSurface() ? 20 : isFixed1 ? 30 : 40;
  if (isPair(Kind::kCylinder, Kind::kTorus) && isFixed1) {
    return HaveParallelAxes(sides_[0].surface, sides_[1].surface, run_.resolution) ? 100 : 150;
  }
  if (isPair(Kind::kPlane, Kind::kTorus)) return isFixed2 ? 110 : 2000;
  if (isPair(Kind::kCone, Kind::kTorus) && isFixed1) return 105;
  // Pairs that match no case above, such as an open plane beside a fixed cylinder, are refused.
  if (!isPair(Kind::kTorus, Kind::kTorus)) ThrowBadTopology();
  return 205;
}

int VyrTopHealEdge::ComputeTangentCurve(int maxCode, bool compute, bool& surfaceReplaced) {
  surfaceReplaced = false;
  Require(given_.isTangent && IsInitialized() && !IsNonManifold() && HasSpecialFace() && GetNbFaces() == 2 &&
          sides_[0].face->IsCanonical() && sides_[1].face->IsCanonical());
  const int rank = GetTangentRank();
  // Without compute this is a mere question. With maxCode 100, an edge of rank 80 is solved and
  // one of rank 105 returns 105. Solved edges return 0.
  if (!compute || rank > maxCode) return rank;
  if (!canonicalX_) ThrowBadTopology();
  const VyrTopHealCanonicalX* const reference = canonicalX_->GetReference();
  // The reference must be computed first, so the edge moves behind both: its own rank 10 and a
  // reference of rank 80 give 81.
  if (reference && !reference->IsComputed()) return std::max(rank, reference->GetEdge()->GetTangentRank()) + 1;
  if (canonicalX_->Run() != 0) ThrowBadTopology();

  if (!healed_.curve && !healed_.pcurves[0] && !healed_.pcurves[1]) {
    TakeTangencyCurve();
  } else {
    // A curve that exists beforehand is accepted for a cylinder and a sphere alone, and just with
    // both p-curves. A partial set is an error.
    const bool isRoundPair = (sides_[0].face->IsCylinder() && sides_[1].face->IsSphere()) ||
                             (sides_[0].face->IsSphere() && sides_[1].face->IsCylinder());
    if (!isRoundPair || !healed_.curve || !healed_.pcurves[0] || !healed_.pcurves[1]) ThrowBadTopology();
  }
  surfaceReplaced = canonicalX_->IsSurfaceReplaced();
  trials_.nbCurves = 1;
  return 0;
}

void VyrTopHealEdge::TakeTangencyCurve() {
  VyrEdgeCurve* const curve = canonicalX_->GetFirstResult();
  VyrPCurve* const pcurves[2] = {canonicalX_->GetSecondResult(), canonicalX_->GetThirdResult()};
  if (!curve || !pcurves[0] || !pcurves[1]) ThrowBadTopology();
  VyrCrvParam at;
  // One sample inside the limits is enough to notice p-curves that do not belong together.
  at.SetParam(0.4, curve->GetLimits());
  const auto getPoint = [&](const VyrPCurve* pcurve) { return pcurve->EvalPoint(curve->ConvertParam(at, pcurve)); };
  if (getPoint(pcurves[0]).DistanceTo(getPoint(pcurves[1])) > run_.resolution) ThrowBadTopology();
  // Written after every check, so a refused result leaves healed_ as it was.
  healed_.curve = curve;
  healed_.pcurves[0] = pcurves[0];
  healed_.pcurves[1] = pcurves[1];
  if (canonicalX_->HasOrientation()) SetHealedOrientation(canonicalX_->GetOrientation());
}

/*
 * Projects a given curve onto the surfaces at the two sides of an edge, or takes the p-curves it
 * already holds there, and ties the two results into one healed edge curve. ComputeLaydownCurve
 * picks the path: one shared p-curve, two images on the seam of a closed surface, a plane beside a
 * cylinder, or the general case. Where a projection leaves two images, the side on which the face
 * lies decides. Results go straight into the edge's healed state, and projected images that ended
 * up unused are removed on destruction. ComputeLaydownLine stands apart: it extends a surface and
 * sets no healed curve.
 */
#include <algorithm>
#include <optional>

#include "EdgeLaydown.h"
#include "HealReasons.h"
#include "VyrAs.h"
#include "VyrCylinder.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrExtrapolAndReconvergeSharpCrvSur.h"
#include "VyrGeoFactory.h"
#include "VyrInclusionPtSur.h"
#include "VyrIsMissing.h"
#include "VyrIsoParameter.h"
#include "VyrKroVersionLevels.h"
#include "VyrPCurve.h"
#include "VyrProjectionCrvSur.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealUtilities.h"
#include "VyrTryConfusionCrvCrv.h"

// Healed curves that come from a curve laid on the new surfaces.

namespace {
// Two images of a curve on the two borders at which a closed surface meets itself.
struct Seam {
  // The parameter that jumps across the seam: VyrIsoU when the images lie on the low and high U
  // borders.
  VyrIsoParameter kind;
  bool firstIsLow;  // the first image lies where the surface begins
};

// Returns nothing when the places do not lie on opposite borders. U is tried before V.
std::optional<Seam> FindSeam(const VyrSurParam (&places)[2], VyrSurface* surface, double tolerance) {
  int codes[2];
  for (int i : {0, 1}) VyrTopHealLocateParamOnSurfaceBorders(places[i], surface, tolerance, codes[i], false);
  // Beside the seam both may lie on one border in the other direction.
  const auto areOnEitherSide = [&](int low, int high) {
    // The exclusive or keeps the borders on which just one of the places lies. If low were bit 1
    // and high bit 2, codes 1 and 2 would give 3 and match, while 1 and 1 would give 0. A border
    // in the other direction that both share cancels out.
    return ((codes[0] ^ codes[1]) & (low | high)) == (low | high);
  };
  if (areOnEitherSide(VyrTopHealLowU, VyrTopHealHighU)) return Seam{VyrIsoU, (codes[0] & VyrTopHealLowU) != 0};
  if (areOnEitherSide(VyrTopHealLowV, VyrTopHealHighV)) return Seam{VyrIsoV, (codes[0] & VyrTopHealLowV) != 0};
  return {};
}

// The middle stands for the whole curve, since its ends may touch other borders.
VyrSurParam GetMiddleOf(const VyrPCurve& pcurve, const VyrCrvLimits& limits) {
  VyrCrvParam middle;
  middle.SetParam(0.5, limits);
  return pcurve.EvalSurParam(middle);
}
}  // namespace

// The members are references into the edge, so whatever is written to healed_ is at once the
// edge's result, and the edge must outlive this object.
EdgeLaydown::EdgeLaydown(VyrTopHealEdge& edge)
    : edge_(edge), run_(edge.run_), given_(edge.given_), sides_(edge.sides_), healed_(edge.healed_) {}

// An image is kept if it became a healed p-curve or something else uses it. The rest, such as the
// image not chosen at a seam, would otherwise stay behind in the factory.
EdgeLaydown::~EdgeLaydown() {
  for (VyrPCurve* const image : images_) {
    const bool isTaken = image == healed_.pcurves[0] || image == healed_.pcurves[1] || image->IsUsed();
    if (!isTaken) edge_.GetContainer()->GetFactory()->Remove(image, 0);
  }
}

// False means there is nothing to work with and the caller simply returns. An edge in the wrong
// state, such as one that already has a healed curve or p-curve, throws instead.
bool EdgeLaydown::CanBeLaidDown() {
  if (VyrIsMissing({given_.laydownCurve, given_.laydownLimits ? &*given_.laydownLimits : nullptr, edge_.GetEdge(),
                    edge_.edgeCurve_}))
    return false;
  const bool isHealed = healed_.curve || healed_.pcurves[0] || healed_.pcurves[1];
  if (!edge_.IsInitialized() || edge_.IsNonManifold() || !edge_.HasSpecialFace() || isHealed) edge_.ThrowInvalidInput();
  return true;
}

void EdgeLaydown::ComputeLaydownCurve() {
  if (!CanBeLaidDown()) return;
  const bool takesOneSurface = run_.IsAtLevel(VyrKroVersionLevel_FlexPlus_R26SP4_SmoothReplace);
  // Older levels accept neither a free border nor two sides on one surface.
  if (!takesOneSurface && (edge_.IsFreeBorder() || sides_[0].surface == sides_[1].surface)) edge_.ThrowInvalidInput();
  // Both sides on one surface is not enough for a seam: at least one face must also pass
  // IsNotOfKind1, at a recent level. Otherwise one p-curve serves both sides.
  const bool isOnSeam = sides_[0].surface == sides_[1].surface && !edge_.IsFreeBorder() &&
                        (sides_[0].face->IsNotOfKind1() || sides_[1].face->IsNotOfKind1()) &&
                        run_.IsAtLevel(VyrKroVersionLevel_FlexiblePlus_R30SP2_Laydown);
  if (sides_[0].surface == sides_[1].surface && !isOnSeam) return ComputeLaydownSimCurve();
  const bool isPlaneWithCylinder = (sides_[0].face->IsPlane() && sides_[1].face->IsCylinder()) ||
                                   (sides_[0].face->IsCylinder() && sides_[1].face->IsPlane());
  if (run_.crt != 0 && run_.IsAtLevel(VyrKroVersionLevel_FlexPlus_R31SP2_ConfLaydownCRT) && isPlaneWithCylinder) {
    return ComputeLaydownConfusion();
  }

  LaidCurve laid[2];
  if (isOnSeam) {
    if (!LayOnClosedSurface(laid)) return;
  } else {
    for (int i : {0, 1}) {
      // A p-curve that the given curve already has on the surface comes first; projection is for
      // the sides without one.
      laid[i] = GetGivenLaidCurve(sides_[i].surface);
      if (!laid[i].pcurve) laid[i] = LaydownOnSide(i);
    }
  }
  TieLaidCurves(laid, GetTolerance());
  // On a seam both sides share one surface, so asking the curve by surface could not tell them
  // apart. The p-curves ordered by LayOnClosedSurface are kept there.
  if (isOnSeam || !healed_.curve) return;
  healed_.pcurves[0] = healed_.curve->GetPCurve(sides_[0].surface);
  healed_.pcurves[1] = healed_.curve->GetPCurve(sides_[1].surface);
}

// What the lay-down curve already holds on the surface.
EdgeLaydown::LaidCurve EdgeLaydown::GetGivenLaidCurve(VyrSurface* surface) const {
  if (auto* const pcurve = VyrAs<VyrPCurve>(given_.laydownCurve)) {
    // A p-curve given on another surface is of no use here, and the empty result makes the caller
    // project it.
    return pcurve->GetSurface() == surface ? LaidCurve{pcurve, *given_.laydownLimits} : LaidCurve{};
  }
  if (auto* const curve = VyrAs<VyrEdgeCurve>(given_.laydownCurve)) {
    if (VyrPCurve* const pcurve = curve->GetPCurve(surface)) {
      // The limits belong to the parameters of the edge curve and have to be converted to those of
      // its p-curve.
      return {pcurve, curve->ConvertLimits(*given_.laydownLimits, pcurve)};
    }
  }
  return {};
}

// False when the edge has one p-curve for both sides, and is done. What the lay-down curve holds on the surface does
// not tell whether it lies on the seam, nor on which side.
bool EdgeLaydown::LayOnClosedSurface(LaidCurve (&laid)[2]) {
  const std::vector<LaidCurve> found = LaydownOnSurface(sides_[0].surface, 2, 10 * run_.resolution);
  healed_.isOnSeam = true;
  if (found.size() == 1) {
    edge_.TakeSinglePCurve(found.front().pcurve);
    return false;
  }
  // Exactly two images are left here: LaydownOnSurface throws on none and on more than two, and a
  // single one has returned above.
  std::copy(found.begin(), found.end(), laid);
  OrderSeamLaydownCurves(laid);
  return true;
}

// The p-curves are stored first, so they remain even if no edge curve can be built. A single
// common stretch is expected: several throw, and none ends in VyrKronull.
void EdgeLaydown::TieLaidCurves(const LaidCurve (&laid)[2], double tolerance) {
  healed_.pcurves[0] = laid[0].pcurve;
  healed_.pcurves[1] = laid[1].pcurve;
  const std::unique_ptr<VyrTryConfusionCrvCrv> confusion(
      VyrCreateTryConfusionCrvCrv(edge_.GetContainer()->GetFactory(), edge_.GetSoftwareConfiguration(), laid[0].pcurve,
                                  laid[0].limits, laid[1].pcurve, laid[1].limits, tolerance));
  if (VyrIsMissing({confusion.get()})) return;
  confusion->Run();
  if (confusion->GetNumberOfConfusions() > 1) edge_.ThrowBadTopology();
  confusion->BeginningConfusion();
  if (confusion->NextConfusion()) healed_.curve = confusion->GetEdgeCurve();
  if (!healed_.curve) VyrKronull();
}

// For a free border, or two faces on one surface.
void EdgeLaydown::ComputeLaydownSimCurve() {
  // Projection may give one image at most here, because both sides are to share it.
  const LaidCurve given = GetGivenLaidCurve(sides_[0].surface);
  edge_.TakeSinglePCurve(given.pcurve ? given.pcurve
                                      : LaydownOnSurface(sides_[0].surface, 1, GetTolerance()).front().pcurve);
}

double EdgeLaydown::GetTolerance() const {
  // With a resolution of 0.001, a gap tolerance of 0.005 yields 0.01 and one of 0.02 stays 0.02.
  return std::max(run_.gapCreationTolerance, 10 * run_.resolution);
}

// Returns between one and most curves and throws otherwise, so callers may take the first without
// checking. A limit of 2 leaves room for both images at a seam.
std::vector<EdgeLaydown::LaidCurve> EdgeLaydown::LaydownOnSurface(VyrSurface* surface, std::size_t most,
                                                                  double tolerance) {
  std::vector<LaidCurve> laid;
  if (VyrIsMissing({surface})) edge_.ThrowBadTopology();
  try {
    const std::unique_ptr<VyrProjectionCrvSur> projection(
        VyrCreateProjection(edge_.GetContainer()->GetFactory(), edge_.GetSoftwareConfiguration(), given_.laydownCurve,
                            *given_.laydownLimits, surface, surface->GetLimits()));
    projection->SetTolerance(tolerance);
    // Else a closed surface has an image on its far side too.
    projection->SetLayDownMode(1);
    projection->Run();
    for (projection->BeginningCurve(); projection->NextCurve();) {
      VyrPCurve* const pcurve = projection->GetPCurve();
      if (!pcurve) edge_.ThrowBadTopology();
      // Noted at once, so that the destructor can remove the image even if a later step fails.
      images_.push_back(pcurve);
      laid.push_back({pcurve, pcurve->GetLimits()});
    }
  } catch (const VyrError&) {
    // Images found before the error are not used. An error and an empty projection are then
    // reported alike, as a curve off the face.
    laid.clear();
  }
  if (laid.empty()) edge_.ThrowBadTopology(kCurveOffFace);
  if (laid.size() > most) edge_.ThrowBadTopology();
  return laid;
}

EdgeLaydown::LaidCurve EdgeLaydown::LaydownOnSide(int side) {
  const std::vector<LaidCurve> found = LaydownOnSurface(sides_[side].surface, 2, GetTolerance());
  // Two images mean that the curve runs along the seam of this side's surface, and the position of
  // the face settles which one counts.
  return found.size() == 1 ? found.front() : ChooseAtSeam(side, found[0], found[1], run_.resolution);
}

// ---- On a seam

// Whether the edge's face begins at the low border of the surface, and goes on from there. The place is on the seam.
bool EdgeLaydown::BeginsAtLowBorder(VyrTopHealFace* face, const VyrSurface& surface, const VyrSurParam& place,
                                    VyrIsoParameter kind) {
  VyrSurParam at;
  edge_.GetMidParamOnFace(face, at);
  VyrMathVector normal(1, 0, 0);
  face->GetFace()->EvalNormal(at, normal);
  // Normal and tangent give a direction across the edge; the side of the edge in the face turns it
  // towards the face's inside.
  VyrMathVector way = (normal ^ edge_.GetMiddleTangent()) * edge_.GetEdge()->GetSideInFace(face->GetFace());
  const VyrMathTransformation* move = nullptr;
  short kindOfMove = 0;
  face->GetTransfo(move, kindOfMove);
  // The direction was measured on the face before its move, while the surface is the new one, so
  // it has to be moved along.
  if (move) way = *move * way;
  VyrMathVector alongU, alongV;
  surface.EvalFirstDerivatives(place, alongU, alongV);
  return way * (kind == VyrIsoU ? alongU : alongV) > 0;
}

// The strict resolution is tried first, and the wider tolerance only if no seam is found with it.
// Failing both, it throws, as there is no ground for a choice.
EdgeLaydown::LaidCurve EdgeLaydown::ChooseAtSeam(int side, const LaidCurve& first, const LaidCurve& second,
                                                 double leastTolerance) {
  VyrSurface* const surface = sides_[side].surface;
  const VyrSurParam middles[2] = {GetMiddleOf(*first.pcurve, first.limits), GetMiddleOf(*second.pcurve, second.limits)};
  for (const double tolerance : {run_.resolution, leastTolerance}) {
    const std::optional<Seam> seam = FindSeam(middles, surface, tolerance);
    if (!seam) continue;
    // The first image fits when face and image agree on the border. A face that begins at the high
    // border, with the first image there too, compares false with false and takes the first.
    const bool isFirst =
        BeginsAtLowBorder(edge_.GetFaceAt(side + 1), *surface, middles[0], seam->kind) == seam->firstIsLow;
    return isFirst ? first : second;
  }
  edge_.ThrowBadTopology();
}

// The p-curve of each side lies on the border where the side's face is.
void EdgeLaydown::OrderSeamLaydownCurves(LaidCurve (&laid)[2]) {
  VyrSurface* const surface = sides_[0].surface;
  const VyrSurParam middles[2] = {GetMiddleOf(*laid[0].pcurve, laid[0].limits),
                                  GetMiddleOf(*laid[1].pcurve, laid[1].limits)};
  // In an apex or a pole the seam has no sides.
  const std::optional<Seam> seam = FindSeam(middles, surface, run_.resolution);
  // One face on both sides would give the same answer twice, so the order could not be decided.
  if (!seam || sides_[0].face == sides_[1].face) edge_.ThrowInvalidInput();

  const bool begins[2] = {BeginsAtLowBorder(edge_.GetFaceAt(1), *surface, middles[0], seam->kind),
                          BeginsAtLowBorder(edge_.GetFaceAt(2), *surface, middles[0], seam->kind)};
  // The faces must lie on opposite sides of the seam. If both begin at the same border, the
  // topology is wrong.
  if (begins[0] == begins[1]) edge_.ThrowBadTopology();
  // If the first face begins at the low border but the first image lies on the high one, the
  // images change places.
  if (begins[0] != seam->firstIsLow) std::swap(laid[0], laid[1]);
}

// ---- Between a plane and a cylinder, beside vanished faces

void EdgeLaydown::ComputeLaydownConfusion() {
  if (run_.crt == 0) edge_.ThrowInvalidInput();
  // The index of the plane's side; the cylinder is at 1 - plane.
  const int plane = sides_[0].face->IsPlane() ? 0 : 1;
  VyrSurface* const surfaces[2] = {sides_[0].surface, sides_[1].surface};
  LaidCurve laid[2] = {GetGivenLaidCurve(sides_[0].surface), GetGivenLaidCurve(sides_[1].surface)};
  // A plane does not close on itself, so one image is the most allowed, while the cylinder below
  // may give two at its seam.
  if (!laid[plane].pcurve) laid[plane] = LaydownOnSurface(surfaces[plane], 1, GetTolerance()).front();
  if (!laid[1 - plane].pcurve) {
    const std::vector<LaidCurve> found = LaydownOnSurface(surfaces[1 - plane], 2, 10 * run_.resolution);
    // The side is passed counted from 1, as planeSide expects.
    laid[1 - plane] = found.size() == 1 ? found.front() : ChooseCylinderLaydown(found[0], found[1], plane + 1);
  }
  TieLaidCurves(laid, 10 * run_.resolution);
}

EdgeLaydown::LaidCurve EdgeLaydown::ChooseCylinderLaydown(const LaidCurve& first, const LaidCurve& second,
                                                          int planeSide) {
  // The comparisons serve as indices: with planeSide 1 the plane is side 0 and the cylinder side
  // 1, with planeSide 2 the other way round.
  VyrSurface* const planeSurface = sides_[planeSide != 1].surface;
  VyrSurface* const surface = sides_[planeSide == 1].surface;
  const auto* const cylinder = VyrAs<VyrCylinder>(surface->GetBasicSurface());
  if (VyrIsMissing({cylinder})) edge_.ThrowBadTopology();
  VyrGeoFactory* const factory = edge_.GetContainer()->GetFactory();
  const double radius = cylinder->GetRadius();
  if (radius < 0.5 * run_.resolution) edge_.ThrowInvalidInput();
  // On so thin a cylinder the usual seam test may not separate the images, so their distance to
  // the plane is tried first.
  const bool isSmall = radius < 10 * run_.resolution && run_.IsAtLevel(VyrKroVersionLevel_FlexPlus_R31SP2_CylMinRad);
  if (isSmall) {
    const VyrSurParam middles[2] = {GetMiddleOf(*first.pcurve, first.limits),
                                    GetMiddleOf(*second.pcurve, second.limits)};
    double distances[2];
    for (int i : {0, 1}) {
      const std::unique_ptr<VyrInclusionPtSur> inclusion(VyrCreateInclusion(
          factory, edge_.GetSoftwareConfiguration(), surface->EvalPoint(middles[i]), planeSurface, radius / 10));
      inclusion->Run();
      // Without exactly one foot point on the plane, the image counts as infinitely far away.
      distances[i] = inclusion->GetNumberOfPoints() == 1 ? inclusion->GetDistance() : VyrMathInfinite;
    }
    const auto [smaller, larger] = std::minmax(distances[0], distances[1]);
    // The nearer image wins only if it is close to the plane and clearly nearer than the other.
    // With a radius of 0.005 the threshold is 0.0005: distances of 0.0001 and infinity decide,
    // while 0.0001 and 0.0003 do not and leave the choice to the seam.
    if (larger - smaller > radius / 10 && smaller < radius / 10) {
      return distances[0] < distances[1] ? first : second;
    }
  }
  // Converts planeSide into the index of the cylinder's side, 1 for 1 and 0 for 2.
  return ChooseAtSeam(2 - planeSide, first, second, isSmall ? radius / 10 : run_.resolution);
}

// ---- The input curve itself, beside one flexible face

// The new surface grows until the input edge lies above or below it.
void EdgeLaydown::ComputeLaydownLine() {
  if (!CanBeLaidDown()) return;
  if (edge_.IsFreeBorder()) edge_.ThrowInvalidInput();
  // Any other curve needs no growth here; the method serves edges that keep their own input curve.
  if (given_.laydownCurve != edge_.edgeCurve_) return;
  const bool isFirst = sides_[0].face->IsFlexible();
  // Exactly one side must be flexible. With two there is nothing to do, with none the call ends in
  // VyrKronull.
  if (isFirst && sides_[1].face->IsFlexible()) return;
  if (!isFirst && !sides_[1].face->IsFlexible()) return VyrKronull();
  VyrTopHealFace* const face = edge_.GetFaceAt(isFirst ? 1 : 2);
  const VyrSurLimits* const domain = face->GetDomain();
  if (!domain) return;

  VyrMathPoint middle;
  VyrCrvLimits limits;
  edge_.GetMidPoint(middle, limits);
  VyrSurParam at;
  edge_.GetMidParamOnFace(face, at);
  VyrMathVector normal(1, 0, 0);
  // The normal comes from the surface the face had at first, because the parameters found on the
  // face belong to that one.
  const VyrSurface* const before = face->GetInitialSurface();
  if (VyrIsMissing({before})) return;
  before->EvalNormal(at, normal);
  // The extension starts from the middle of the domain and heads for the line through the edge's
  // midpoint along the old normal. The index !isFirst selects the surface of the flexible side.
  const std::unique_ptr<VyrExtrapolAndReconvergeSharpCrvSur> extrapolation(VyrCreateExtrapolAndReconvergeSharpCrvSur(
      edge_.GetContainer()->GetFactory(), edge_.GetSoftwareConfiguration(), sides_[!isFirst].surface,
      domain->GetParam(0.5, 0.5), VyrMathLine(middle, normal), 50 * run_.resolution));
  if (VyrIsMissing({extrapolation.get()})) return;
  extrapolation->AvoidExtrapolatationOnSingularity();
  extrapolation->Run();
}

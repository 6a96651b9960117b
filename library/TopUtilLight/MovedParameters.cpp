/*
 * Works out how curve and surface parameters change when geometry is moved, by sampling a few
 * places, moving them in space and finding them again on the target. The class of the curve,
 * straight, circular or other, and the kind of the source surface pick a recipe, which fixes how
 * many places are sampled and how the map is fitted. UVTransformation carries out the recipe for
 * both surface builders, which differ in where they sample and in how they treat a tie.
 */
#include "MovedParameters.h"

#include <memory>
#include <optional>

#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeCurveIterator.h"
#include "VyrErrors.h"
#include "VyrExtrusionSurface.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrInclusionPtCrv.h"
#include "VyrInclusionPtSur.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"
#include "VyrMathAxis2D.h"
#include "VyrMathCurve.h"
#include "VyrMathTransformation.h"
#include "VyrMathTransformation1D.h"
#include "VyrMathTransformation2D.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrRevolutionSurface.h"
#include "VyrSphere.h"
#include "VyrStatus.h"
#include "VyrTolerance.h"
#include "VyrTorus.h"

namespace {

constexpr unsigned int kFailure = static_cast<unsigned int>(E_FAIL);

// Round stands for spheres, tori and revolution surfaces together, which share one recipe for each
// curve shape.
enum class Kind { Plane, Cylinder, Cone, Round, Extrusion, Other };

// The kind is taken from the basic surface. What passes no test is Other, for which FindRecipe has
// no recipe.
Kind GetKind(const VyrSurface* surface) {
  const VyrSurface* basic = surface->GetBasicSurface();
  if (basic->IsATypeOf(VyrPlane::kTypeId)) return Kind::Plane;
  if (basic->IsATypeOf(VyrCylinder::kTypeId)) return Kind::Cylinder;
  if (basic->IsATypeOf(VyrCone::kTypeId)) return Kind::Cone;
  for (const int round : {VyrSphere::kTypeId, VyrTorus::kTypeId, VyrRevolutionSurface::kTypeId}) {
    if (basic->IsATypeOf(round)) return Kind::Round;
  }
  return basic->IsATypeOf(VyrExtrusionSurface::kTypeId) ? Kind::Extrusion : Kind::Other;
}

// How the map is made: from so many places, each direction for itself, with places off the ends.
struct Recipe {
  int count;
  // perAxis fits U and V apart and lifts the similitude test. inner calls for MoveInwards, which
  // changes only the first two samples, so it goes with counts of 1 or 2.
  bool perAxis = false, inner = false;
};

// Straight lines turn into straight lines and circles into circles, so that a surface with its own axis or rulings
// needs few places.
std::optional<Recipe> FindRecipe(int shape, Kind kind) {
  if (kind == Kind::Other) return {};
  if (shape == kStraightShape) {
    switch (kind) {
      case Kind::Plane:
        return Recipe{2};
      case Kind::Cylinder:
      case Kind::Extrusion:
        // One place is enough because Fit then takes the map as a pure shift.
        return Recipe{1};
      case Kind::Cone:
        return Recipe{2, true, true};
      default:
        return {};
    }
  }
  if (shape == kCircularShape) {
    switch (kind) {
      case Kind::Plane:
        // Three places on a circle are not in line, so they fix the map even when it mirrors,
        // which the fit from two places cannot show.
        return Recipe{3};
      case Kind::Cylinder:
        return Recipe{1, false, true};
      case Kind::Cone:
        return Recipe{2, true};
      case Kind::Round:
        return Recipe{2, true, true};
      default:
        return {};
    }
  }
  // Extrusion is accepted here as well. BuildUVTransformationFromEdge drops that case again,
  // BuildUVTransformationFromPCurve does not.
  if (shape == kOtherShape) return Recipe{2, false, true};
  return {};
}

// The first two places move inwards, off poles and seams.
void MoveInwards(double samples[3]) {
  // The second step builds on the new first place: 0 and 1 become 0.2 and then 0.2 + 0.75 * 0.8 =
  // 0.8.
  samples[0] += 0.2 * (samples[1] - samples[0]);
  samples[1] = samples[0] + 0.75 * (samples[1] - samples[0]);
}

// Samples stop at two thirds of the range, so that on a closed curve none falls on the start
// again: limits 0 and 360 give 0, 120.06 and 240.12. The third is set before the second, which
// lies half way to it.
void SpreadAlong(const VyrPCurve& pcurve, double samples[3]) {
  const VyrCrvLimits limits = pcurve.GetLimits();
  const double low = limits.GetLow().GetParam(), high = limits.GetHigh().GetParam();
  samples[0] = low;
  samples[2] = low + 0.667 * (high - low);
  samples[1] = low + 0.5 * (samples[2] - low);
}

// Finds the sampled places on the target and fits a map through the pairs. Its pointers are
// borrowed, so the factory and both surfaces must outlive it.
class UVTransformation {
public:
  // Of two places as near as each other in all directions the first one stays, or neither is believed.
  enum class Tie { KeepFirst, Undecided };

  UVTransformation(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory, VyrSurface* source,
                   VyrSurface* target, double tolerance, Tie tie)
      : configuration_(configuration),
        factory_(factory),
        source_(source),
        target_(target),
        tolerance_(tolerance),
        tie_(tie) {}

  // Each place is evaluated on the pcurve in the parameter plane and in space, and the spatial
  // point is moved and sought on the target. The pcurve must lie on the source surface, since
  // GetReference compares its parameters with the limits of that surface. One place that is not
  // found fails the whole map.
  unsigned int Build(const VyrPCurve& pcurve, const double samples[3], const Recipe& recipe,
                     const VyrMathTransformation& move, VyrMathTransformation2D& result) const {
    VyrMathPoint2D from[3], to[3];
    for (int i = 0; i < recipe.count; ++i) {
      const VyrCrvParam at(samples[i], &pcurve);
      const VyrSurParam uv = pcurve.EvalSurParam(at);
      from[i] = {uv.GetU(), uv.GetV()};
      if (!FindOnTarget(move * pcurve.EvalPoint(at), uv, to[i])) return kFailure;
    }
    try {
      const VyrMathTransformation2D map = Fit(recipe, from, to);
      const bool mayDistort = recipe.perAxis;
      // Scales that differ between U and V are let through only for a fit per direction. All other
      // fits must be similitudes.
      if (!mayDistort && !map.IsSimilitude()) return kFailure;
      result = map;
    } catch (const VyrMathInputError&) {
      return kFailure;  // places on one another
    }
    return 0;
  }

private:
  // -1 farther, 1 nearer, 2 undecided.
  int Compare(bool isClosed, double found, double taken, double wanted) const {
    // An open direction offers no choice between places, so it stays undecided and leaves the
    // answer to the other direction.
    if (!isClosed) return 2;
    // With 0 wanted, 0 found and 360 taken, the distances are 0 and 360, so the found place is
    // nearer.
    const double a = std::abs(found - wanted), b = std::abs(taken - wanted);
    if (a < b) return 1;
    return a == b ? 2 : -1;
  }

  // The corner of the target that answers to the nearest corner of the source.
  VyrSurParam GetReference(const VyrSurParam& uv) const {
    // With source U from 0 to 10 and target U from 5 to 15, a U of 2 is nearer to 0 and gives 5.
    // Half way between, the high end is taken, as the test is strict.
    const VyrSurLimits from = source_->GetLimits(), to = target_->GetLimits();
    const bool lowU = std::abs(uv.GetU() - from.GetLow().GetU()) < std::abs(uv.GetU() - from.GetHigh().GetU());
    const bool lowV = std::abs(uv.GetV() - from.GetLow().GetV()) < std::abs(uv.GetV() - from.GetHigh().GetV());
    return {(lowU ? to.GetLow() : to.GetHigh()).GetU(), (lowV ? to.GetLow() : to.GetHigh()).GetV(), target_};
  }

  bool FindOnTarget(const VyrMathPoint& point, const VyrSurParam& uv, VyrMathPoint2D& found) const {
    const bool closedU = target_->IsClosedU(), closedV = target_->IsClosedV();
    // A place on a seam can be found at both ends of a closed direction: one closed direction
    // allows 2 places, two allow 4. More than that means the point is not settled by its corner.
    const int most = (closedU ? 2 : 1) * (closedV ? 2 : 1);
    const std::unique_ptr<VyrInclusionPtSur> inclusion(
        VyrCreateInclusion(factory_, configuration_, point, target_, tolerance_, 1, VyrSkillAdvanced));
    inclusion->SetLimits(target_->GetLimits());
    inclusion->Run();
    const int count = inclusion->GetNumberOfPoints();
    if (count < 1 || count > most) return false;

    const VyrSurParam wanted = GetReference(uv);
    inclusion->BeginningPoint();
    inclusion->NextPoint();
    VyrSurParam taken = inclusion->GetSurParam();
    while (inclusion->NextPoint()) {
      const VyrSurParam next = inclusion->GetSurParam();
      const int u = Compare(closedU, next.GetU(), taken.GetU(), wanted.GetU());
      const int v = Compare(closedV, next.GetV(), taken.GetV(), wanted.GetV());
      const bool isTie = u == 2 && v == 2;
      // Nearer in one direction but farther in the other names no winner, so the search fails
      // rather than choose.
      if ((u == 1 && v == -1) || (u == -1 && v == 1) || (isTie && tie_ == Tie::Undecided)) return false;
      if (u == 1 || v == 1) taken = next;
    }
    found = {taken.GetU(), taken.GetV()};
    return true;
  }

  // The count picks the fit. With one pair, (1, 2) found at (4, 2) gives the identity with a shift
  // of (3, 0).
  VyrMathTransformation2D Fit(const Recipe& recipe, const VyrMathPoint2D from[3], const VyrMathPoint2D to[3]) const {
    if (recipe.count == 3) return {from, to};
    if (recipe.count == 1) {
      const double identity[4] = {1, 0, 0, 1};
      return {identity, to[0] - from[0]};
    }
    if (recipe.perAxis) return FitPerAxis(from, to);
    const VyrMathVector2D a = from[1] - from[0], b = to[1] - to[0];
    // Both second axes are the first one turned by the same quarter turn, (x, y) to (-y, x), so
    // this map never mirrors. Places on one another leave an axis without a direction.
    return {VyrMathAxis2D(from[0], a, {-a.GetY(), a.GetX()}), VyrMathAxis2D(to[0], b, {-b.GetY(), b.GetX()})};
  }

  // Fits target = scale * source + offset for U and V apart. U values 2 and 4 found at 5 and 9
  // give the scale 4 / 2 = 2 and the offset (5 * 4 - 9 * 2) / 2 = 1.
  VyrMathTransformation2D FitPerAxis(const VyrMathPoint2D from[3], const VyrMathPoint2D to[3]) const {
    const double small = factory_->GetTolerance().GetSmallLength();
    const auto fit = [small](double s1, double s2, double t1, double t2, double& scale, double& offset) {
      const double d = s2 - s1;
      // Along an isoparametric line one parameter does not change. Dividing by that difference
      // would fail, so the scale stays 1 and the offset is a plain shift.
      const bool isApart = std::abs(d) >= small;
      scale = isApart ? (t2 - t1) / d : 1.0;
      offset = isApart ? (t1 * s2 - t2 * s1) / d : t1 - s1;
    };
    double matrix[4] = {1, 0, 0, 1}, offsetU, offsetV;
    fit(from[0].GetX(), from[1].GetX(), to[0].GetX(), to[1].GetX(), matrix[0], offsetU);
    fit(from[0].GetY(), from[1].GetY(), to[0].GetY(), to[1].GetY(), matrix[3], offsetV);
    return {matrix, {offsetU, offsetV}};
  }

  VyrSoftwareConfiguration* configuration_;
  VyrGeoFactory* factory_;
  VyrSurface *source_, *target_;
  double tolerance_;
  Tie tie_;
};

// Whether a curve of a shape, on a surface that gives no simple map, may be treated like any other.
bool AcceptsGeneric(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrEdge* edge, int shape, Kind kind) {
  // Until the first level nothing is accepted, and until the second only an edge that bounds a
  // single cell of the body. After that the kind of surface decides, and a straight or circular
  // curve needs the third level too.
  if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_FlexPlus_R25SP1)) return false;
  if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_FlexPlus_R25SP3)) {
    VyrListPtrVyrCell faces;
    edge->GetBoundedCells(body, faces);
    return faces.Size() == 1;
  }
  if (shape != kOtherShape && !VyrIsAtLevel(configuration, VyrKroVersionLevel_FlexPlus_R25SP4)) return false;
  return kind != Kind::Cylinder && kind != Kind::Cone && kind != Kind::Round;
}

}  // namespace

// Only on a plane do circles and lines of the parameter plane keep their shape in space. Elsewhere
// just an isoparametric line can be told.
void ClassifyPCurveShape(VyrPCurve* curve, int* shape) {
  *shape = kOtherShape;
  if (!curve || !curve->GetSurface()) {
    VyrKronull();
    return;
  }
  const VyrSurface* surface = curve->GetSurface()->GetBasicSurface();
  const Kind kind = GetKind(surface);
  if (curve->IsATypeOf(VyrPCircle::kTypeId)) {
    if (kind == Kind::Plane) *shape = kCircularShape;
    return;
  }
  // Revolution surfaces are left out although they count as Round, because a line on them may
  // follow the profile, which can have any form.
  if (!curve->IsATypeOf(VyrPLine::kTypeId) || surface->IsATypeOf(VyrRevolutionSurface::kTypeId)) return;
  // On a cylinder or cone VyrIsoU marks a ruling and the other direction a circle. On a sphere or
  // torus both are circles, and on an extrusion the shape stays kOtherShape.
  const VyrIsoParameter iso = curve->GetIsoParameter();
  if (kind == Kind::Plane) {
    *shape = kStraightShape;
  } else if (iso == VyrIsoNone) {
    return;
  } else if (kind == Kind::Cylinder || kind == Kind::Cone) {
    *shape = iso == VyrIsoU ? kStraightShape : kCircularShape;
  } else if (kind == Kind::Round) {
    *shape = kCircularShape;
  }
}

// The first member with a definite shape decides. A line in a parameter plane may leave it open,
// and then the next member is tried. Other pcurves are passed over.
void ClassifyEdgeCurveShape(VyrEdgeCurve* curve, int* shape) {
  *shape = kOtherShape;
  if (VyrIsMissing({curve})) return;
  VyrEdgeCurveIterator members(curve);
  while (VyrCurve* member = members.Next()) {
    if (member->IsATypeOf(VyrPLine::kTypeId)) {
      ClassifyPCurveShape(static_cast<VyrPCurve*>(member), shape);
      if (*shape != kOtherShape) return;
    } else if (!member->IsATypeOf(VyrPCurve::kTypeId)) {
      // The form is owned here and only its presence counts. A curve that has one and is not
      // straight is taken as circular.
      const std::unique_ptr<VyrMathCurve> form(member->GetMathCurve());
      if (!form) continue;
      *shape = member->IsStraight() ? kStraightShape : kCircularShape;
      return;
    }
  }
}

void FindNearestParamOfPointOnCurve(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory, double tolerance,
                                    VyrCurve* curve, const VyrMathPoint& point, VyrCrvParam& result,
                                    const VyrCrvParam& reference) {
  if (VyrIsMissing({configuration, factory, curve})) return;
  const VyrCrvLimits limits = curve->GetLimits();
  std::unique_ptr<VyrInclusionPtCrv> inclusion;
  // An edge curve is passed twice and gets its limits by a separate call, which must come before
  // Run.
  if (curve->IsATypeOf(VyrEdgeCurve::kTypeId)) {
    inclusion.reset(VyrCreateInclusion(factory, configuration, point, curve, curve, tolerance, VyrSkillAdvanced));
    inclusion->SetLimits(limits);
  } else {
    inclusion.reset(VyrCreateInclusion(factory, configuration, point, curve, tolerance, limits));
  }
  inclusion->Run();
  const int count = inclusion->GetNumberOfPoints();
  if (count < 1 || count > 2) {
    VyrKronull();
    return;
  }
  inclusion->BeginningPoint();
  inclusion->NextPoint();
  result = inclusion->GetCurveParam();
  // With reference 9 and places 0 and 10 the misses are 9 and 1, so 10 wins. Equal misses keep the
  // first place.
  const auto miss = [&reference](const VyrCrvParam& param) {
    return std::abs(param.GetParam() - reference.GetParam());
  };
  while (inclusion->NextPoint()) {
    const VyrCrvParam next = inclusion->GetCurveParam();
    if (miss(next) < miss(result)) result = next;
  }
}

void BuildParamTransformation1D(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory, VyrCurve* from,
                                VyrCurve* to, VyrEdge* edge, const VyrMathTransformation& move,
                                VyrMathTransformation1D& result, double* tolerance) {
  const VyrEdgeCurve* curve = edge ? edge->GetCurve() : nullptr;
  if (VyrIsMissing({configuration, factory, from, to, curve})) return;
  const double resolution = factory->GetTolerance().GetResolution();
  VyrCrvParam ends[2];
  edge->GetEndParams(ends[0], ends[1]);
  double q[2], r[2];
  for (int i = 0; i < 2; ++i) {
    const VyrCrvParam on = curve->ConvertParam(ends[i], from);
    VyrCrvParam found;
    // A failed search leaves found unset, so the one test below covers it together with a failed
    // conversion. The old parameter serves as the reference on the new curve.
    if (!on.IsUnset()) {
      FindNearestParamOfPointOnCurve(configuration, factory, tolerance ? std::max(resolution, *tolerance) : resolution,
                                     to, move * from->EvalPoint(on), found, on);
    }
    if (found.IsUnset()) {
      VyrKronull();
      return;
    }
    q[i] = on.GetParam(), r[i] = found.GetParam();
  }
  result = VyrMathTransformation1D(q[0], r[0], q[1], r[1]);
}

unsigned int BuildUVTransformationFromPCurve(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory,
                                             VyrSurface* source, VyrSurface* target, VyrPCurve* pcurve,
                                             const VyrMathTransformation& move, VyrMathTransformation2D& result,
                                             int mode) {
  // GetKind reads the source, so nulls are ruled out first. An incomplete call ends up without a
  // recipe, like an unsuitable surface. The mode is one of the curve shapes.
  const bool isComplete = configuration && factory && source && target && pcurve;
  const Kind kind = isComplete ? GetKind(source) : Kind::Other;
  const std::optional<Recipe> recipe = isComplete ? FindRecipe(mode, kind) : std::nullopt;
  if (!recipe) return VyrKronull(), kFailure;
  double samples[3];
  SpreadAlong(*pcurve, samples);
  if (recipe->inner) MoveInwards(samples);
  const UVTransformation map(configuration, factory, source, target, factory->GetTolerance().GetResolution(),
                             UVTransformation::Tie::KeepFirst);
  return map.Build(*pcurve, samples, *recipe, move, result);
}

unsigned int BuildUVTransformationFromEdge(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory,
                                           VyrBody* body, VyrSurface* source, VyrSurface* target, VyrFace* face,
                                           VyrEdge* edge, const VyrMathTransformation& move,
                                           VyrMathTransformation2D& result, int* shape, unsigned char* generic,
                                           double* tolerance) {
  // Cleared before any return, so that the caller does not read an old answer after a failure.
  if (generic) *generic = 0;
  short orientation = 1;
  VyrPCurve* pcurve = face && edge ? TopologicalBasic::GetGeometryOn(configuration, edge, face, orientation) : nullptr;
  if (VyrIsMissing({configuration, factory, body, source, target, pcurve})) return kFailure;
  int kindOfCurve = kOtherShape;
  // The shape is only read: a given one spares the classification, and a computed one is not
  // written back.
  if (shape) {
    kindOfCurve = *shape;
  } else {
    ClassifyEdgeCurveShape(edge->GetCurve(), &kindOfCurve);
  }

  const Kind kind = GetKind(source);
  std::optional<Recipe> recipe = FindRecipe(kindOfCurve, kind);
  // This sends an extrusion with such a curve down the generic path, with its level checks and
  // samples that are not moved inwards.
  if (kindOfCurve == kOtherShape && kind == Kind::Extrusion) recipe.reset();
  if (!recipe) {
    if (!generic || !AcceptsGeneric(configuration, body, edge, kindOfCurve, kind)) {
      VyrKronull();
      return kFailure;
    }
    *generic = 1;
    recipe = Recipe{2};
  }

  double samples[3];
  if (recipe->count == 3) {
    SpreadAlong(*pcurve, samples);
  } else {
    // Start and middle are sampled because start and end would coincide on a closed edge. Both are
    // filled even for a count of 1, since MoveInwards needs the second to shift the first: 0 and 5
    // give 1.
    VyrCrvParam start, end, middle;
    edge->GetEndParams(start, end);
    middle.SetParam(0.5, start, end);
    samples[0] = edge->GetCurve()->ConvertParam(start, pcurve).GetParam();
    samples[1] = edge->GetCurve()->ConvertParam(middle, pcurve).GetParam();
  }
  if (recipe->inner) MoveInwards(samples);
  // A given tolerance can widen the search but not bring it below the resolution of the factory.
  const double resolution = factory->GetTolerance().GetResolution();
  const UVTransformation map(configuration, factory, source, target,
                             tolerance ? std::max(resolution, *tolerance) : resolution,
                             UVTransformation::Tie::Undecided);
  return map.Build(*pcurve, samples, *recipe, move, result);
}

// The key must point to a VyrMathTransformation, as nothing here can check its type.
unsigned char AskCurveOrSurface(void* key, VyrGeometry* geometry) {
  if (!geometry || !key) return 0;
  const auto& move = *static_cast<const VyrMathTransformation*>(key);
  if (geometry->IsATypeOf(VyrSurface::kTypeId)) {
    return static_cast<const VyrSurface*>(geometry)->GetBasicSurface()->IsInvariant(move);
  }
  if (!geometry->IsATypeOf(VyrEdgeCurve::kTypeId)) return 0;
  VyrEdgeCurveIterator members(static_cast<VyrEdgeCurve*>(geometry));
  // One invariant member is enough for the whole edge curve. A member without an underlying curve
  // is asked itself.
  while (const VyrCurve* member = members.Next()) {
    VyrCrvLimits limits = member->GetLimits();
    const VyrCurve* shape = member->GetUnderlyingCurve(limits);
    if ((shape ? shape : member)->IsInvariant(move)) return 1;
  }
  return 0;
}

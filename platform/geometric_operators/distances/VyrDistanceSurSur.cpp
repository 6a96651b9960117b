/*
 * Finds where two surfaces are near each other, and the points and curves where they meet. Solve
 * tries the cases in order: offsets of one surface, surfaces that meet, a nearest place that is
 * not regular, and at last a search for feet. Surfaces found side by side set areSideBySide_ and
 * end the run early. The intersection made on the way stays in crossing_, because GetPCurve reads
 * its curves later.
 */
#include "VyrDistanceSurSur.h"

#include "VyrIntersectionSurSurWithInits.h"
#include "VyrMakeOperator.h"
#include "VyrOffsetSurface.h"
#include "VyrPlaceFinder.h"
#include "VyrSearchSides.h"
#include "VyrSurface.h"

VyrDistanceSurSur::VyrDistanceSurSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* s1,
                                     VyrSurface* s2)
    : VyrGeoSolutions(factory, configuration) {
  AddInput(s1);
  AddInput(s2);
}

VyrDistanceSurSur::~VyrDistanceSurSur() = default;

void VyrDistanceSurSur::Solve() {
  // What an earlier run left has to go first: touches_ is handed to VyrFindFeet, and AddCrossings
  // appends to it.
  crossing_.reset();
  touches_.clear();
  areSideBySide_ = SolveParallel();
  if (areSideBySide_) return;
  VyrPieceTree &a = GetTree(0), &b = GetTree(1);
  VyrGeoPlace nearest;
  if (!VyrFindNearest(a, b, maxDistance_, nearest)) return;
  const bool meets = nearest.distance <= GetResolution();
  // Where they touch along a curve they are side by side, and as near as anywhere.
  areSideBySide_ = meets && AddCrossings();
  if (areSideBySide_) return;
  if (places_.empty() && !VyrPlaceFinder(a.GetView(), b.GetView()).IsRegular(nearest)) {
    // Side by side, as parallel planes are, or patches that go on into one another: one of the endless places answers.
    areSideBySide_ = true;
    AddPlaces({nearest}, 0, 1);
    return;
  }
  std::vector<VyrGeoPlace> places;
  std::vector<VyrGeoStretch> stretches;
  VyrFindFeet(a, b, maxDistance_, VyrFeetKind::NearFeet, GetResolution(), places, stretches, touches_);
  for (const VyrGeoPlace& place : places) {
    // AddCrossings has already given the places where the surfaces meet, so a foot within the
    // resolution would repeat one of them. Feet farther apart are kept.
    const bool isKnown = meets && place.distance <= GetResolution() && !places_.empty();
    if (!isKnown) AddPlaces({place}, 0, 1);
  }
}

// Offsets of one surface, the two sides of a thick wall, are at one distance wherever they lie opposite each other.
bool VyrDistanceSurSur::SolveParallel() {
  double offsets[2];
  // Both calls also fill offsets, which the next step reads. Surfaces with different origins are
  // left to the general search.
  if (VyrOffsetSurface::GetOrigin(inputs_[0].surface, offsets[0]) !=
      VyrOffsetSurface::GetOrigin(inputs_[1].surface, offsets[1])) {
    return false;
  }
  // Offsets of -3 and 2 lie 5 apart. Equal offsets give 0, and such surfaces go on to the search
  // for crossings.
  const double distance = std::abs(offsets[1] - offsets[0]);
  if (distance == 0) return false;
  const VyrGeoRange &a = GetTree(0).GetView().GetRange(), &b = GetTree(1).GetView().GetRange();
  VyrGeoPlace place;
  for (int k = 0; k < 2; ++k) {
    // The middle of the shared range serves both surfaces: 0 to 4 and 2 to 10 share 2 to 4, so
    // both are read at 3. With nothing shared in one direction there is no such pair, and the
    // general search takes over.
    const double low = std::max(a.low[k], b.low[k]), high = std::min(a.high[k], b.high[k]);
    if (low > high) return false;
    place.a[k] = place.b[k] = 0.5 * (low + high);
  }
  place.onA = GetTree(0).GetView().EvalPoint(place.a);
  place.onB = GetTree(1).GetView().EvalPoint(place.b);
  place.distance = place.onA.DistanceTo(place.onB);
  // Beyond maxDistance_ no place is added, yet the answer stays true and Solve ends.
  if (place.distance <= maxDistance_) AddPlaces({place}, 0, 1);
  return true;
}

// Each common curve is a stretch, and its middle a place. Answers whether the surfaces only touch along one of them.
bool VyrDistanceSurSur::AddCrossings() {
  crossing_.reset(VyrCreateIntersection(GetFactory(), GetSoftwareConfiguration(), inputs_[0].surface,
                                        inputs_[1].surface, VyrSkillAdvanced));
  for (int i = 0; i < 2; ++i) {
    // The intersection counts its surfaces from 1, the inputs here from 0.
    if (inputs_[i].surfaceLimits.GetState() == 0) crossing_->SetLimits(inputs_[i].surfaceLimits, i + 1);
  }
  crossing_->Run();
  const auto add = [&](const VyrSurParam& on1, const VyrSurParam& on2) {
    VyrGeoPlace place{{on1.GetU(), on1.GetV()}, {on2.GetU(), on2.GetV()}, {}, {}, 0};
    place.onA = inputs_[0].surface->EvalPoint(on1);
    place.onB = inputs_[1].surface->EvalPoint(on2);
    place.distance = place.onA.DistanceTo(place.onB);
    return place;
  };
  for (crossing_->BeginningPoint(); crossing_->NextPoint();) {
    // A single meeting point goes both into touches_, for the search for feet, and into the
    // solutions.
    touches_.push_back(add(crossing_->GetSurParam(1), crossing_->GetSurParam(2)));
    AddPlaces({touches_.back()}, 0, 1);
  }
  constexpr double kSlight = 0.01;  // the angle of surfaces that cross within the resolution
  bool touches = false;
  for (crossing_->BeginningCurve(); crossing_->NextCurve();) {
    VyrSurParam middle[2];
    for (int i = 0; i < 2; ++i) middle[i] = crossing_->GetMiddleParam(i + 1);
    Stretch stretch;
    // Counts the curves from 0 in the order of this walk, which GetPCurve repeats to find the
    // curve again.
    stretch.number = static_cast<int>(stretches_.size());
    AddPlaces({add(middle[0], middle[1])}, 0, 1);
    stretch.start = stretch.end = stretch.closest = places_.back();
    stretches_.push_back(stretch);
    VyrMathVector normals[2];
    const bool haveNormals =
        inputs_[0].surface->EvalNormal(middle[0], normals[0]) && inputs_[1].surface->EvalNormal(middle[1], normals[1]);
    // One curve along which the normals are parallel within kSlight is enough. Where a normal
    // cannot be evaluated, the curve does not count as a touch.
    touches = touches || (haveNormals && normals[0].IsParallel(normals[1], kSlight));
  }
  return touches;
}

// Walks crossing_ from its beginning to the curve of the present stretch: number 2 takes three
// steps. The test for no curves comes first because crossing_ is empty unless AddCrossings ran.
VyrPCurve* VyrDistanceSurSur::GetPCurve(int which) {
  if (GetNumberOfCurves() == 0) return nullptr;
  crossing_->BeginningCurve();
  for (int i = 0; i <= GetStretch().number; ++i) crossing_->NextCurve();
  return crossing_->GetPCurve(which);
}

VyrDistanceSurSur* VyrCreateDistance(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* s1,
                                     VyrSurface* s2, int, VyrSkillValue skill) {
  return VyrMakeOperator<VyrDistanceSurSur>(skill, {s1, s2}, factory, configuration, s1, s2);
}

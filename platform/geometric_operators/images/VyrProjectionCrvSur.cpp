/*
 * Projects a curve onto a surface, along a given direction or else along the surface normal, and
 * hands out the images as p-curves. Solve turns what the search finds into stretches and single
 * places and keeps the nodes of each image. GetPCurve builds a curve from these nodes and records
 * it with its image. The curve map and the distance check later rely on that record to relate
 * parameters of the p-curve to those of the source.
 */
#include "VyrProjectionCrvSur.h"

#include <algorithm>

#include "VyrCurve.h"
#include "VyrCurveImages.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrGeoSearch.h"
#include "VyrGeoViews.h"
#include "VyrIsMissing.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrResultCurves.h"
#include "VyrSurface.h"

VyrProjectionCrvSur::VyrProjectionCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                         VyrCurve* curve, const VyrCrvLimits& curveLimits, VyrSurface* surface,
                                         const VyrSurLimits& surfaceLimits, const VyrMathDirection* direction)
    : VyrGeoSolutions(factory, configuration) {
  // The order matters: Solve and the others read the curve from input 0 and the surface from input
  // 1. Limits are passed on only in state 0, else Solve takes those of the geometry itself.
  AddInput(curve);
  AddInput(surface);
  if (curveLimits.GetState() == 0) SetLimits(curveLimits);
  if (surfaceLimits.GetState() == 0) SetLimits(surfaceLimits);
  // A copy, so the caller's direction need not outlive the operation.
  if (direction) direction_ = std::make_unique<VyrMathDirection>(*direction);
}

void VyrProjectionCrvSur::SetLayDownMode(int mode) {
  isLaidDown_ = mode == 1;
  ForgetRun();
}

void VyrProjectionCrvSur::Solve() {
  // This also drops the record of p-curves made before, so GetDistanceOf no longer accepts them.
  images_.clear();
  isWholeCurve_ = false;
  const Input &source = inputs_[0], &target = inputs_[1];
  // A curve exactly as far away as the bound counts.
  const double reach = (isLaidDown_ ? tolerance_ : maxDistance_) + GetResolution() / 100;
  const VyrCurveImages found = VyrFindCurveImages(
      source.curve, source.curveLimits.GetState() == 0 ? source.curveLimits : source.curve->GetLimits(), target.surface,
      target.surfaceLimits.GetState() == 0 ? target.surfaceLimits : target.surface->GetLimits(), direction_.get(),
      reach, GetResolution(), isLaidDown_);
  const auto makePlace = [&](const VyrTraceNode& node) {
    Place place;
    place.at[0][0] = node.x[0];
    place.at[1][0] = node.x[1];
    place.at[1][1] = node.x[2];
    place.points[0] = source.curve->EvalPoint({node.x[0], source.curve->GetParamOwner()});
    place.points[1] = node.point;
    place.distance = place.points[0].DistanceTo(place.points[1]);
    return place;
  };
  for (const VyrCurveProjector::Image& image : found.images) {
    // The number is the index that the image gets by the push below, so the stretch has to be
    // added first: 0 for the first image, 1 for the second.
    stretches_.push_back({makePlace(image.nodes.front()), makePlace(image.nodes.back()), image.distance,
                          static_cast<int>(images_.size())});
    images_.push_back({image.nodes, {}, 0, 0});
  }
  for (const VyrCurveProjector::Point& point : found.points) {
    places_.push_back(makePlace(point.at));
    isWholeCurve_ = isWholeCurve_ || point.isWholeCurve;
  }
}

VyrPCurve* VyrProjectionCrvSur::GetPCurve(int) {
  if (GetNumberOfCurves() == 0) return nullptr;
  if (!GetFactory()) return VyrKronull(), nullptr;
  Image& image = images_[GetStretch().number];
  VyrPCurve* const made =
      VyrMakePCurve(GetFactory(), inputs_[1].surface, VyrGetTrack(image.nodes, inputs_[1].surface, 1));
  if (made) {
    // GetDistanceOf finds the image of a p-curve by this list, and FillMap scales the track to
    // these limits.
    image.made.push_back(made);
    image.low = made->GetLimits().GetLow().GetParam();
    image.high = made->GetLimits().GetHigh().GetParam();
  }
  return made;
}

// The pairs of an image: parameters on the source and on its p-curves.
void VyrProjectionCrvSur::FillMap(const Image& image) {
  // Track parameters are scaled linearly to the limits of the p-curve: with a track from 0 to 4
  // and limits 0 and 8, a node at 1 gets 2. Before a p-curve is made the track's own parameters
  // are used.
  const VyrTrack track = VyrGetTrack(image.nodes, inputs_[1].surface, 1);
  const double start = track.places.front().t, length = track.places.back().t - start;
  const double low = image.made.empty() ? start : image.low, high = image.made.empty() ? start + length : image.high;
  map_.Reset();
  for (std::size_t i = 0; i < image.nodes.size(); ++i) {
    const double pair[2] = {image.nodes[i].x[0], low + (high - low) * (track.places[i].t - start) / length};
    const double* const last = map_.GetPoint(map_.GetNumberOfPoints() - 1);
    // Both parameters have to grow strictly from pair to pair. GetDistanceOf divides by the
    // difference of the second ones, which would otherwise be zero.
    if (!last || (pair[0] > last[0] && pair[1] > last[1])) map_.AddPoint(pair);
  }
}

// The result points to a member that the next call of this method or of GetDistanceOf fills anew.
VyrMathSetOfPointsND* VyrProjectionCrvSur::GetCurveMap() {
  if (GetNumberOfCurves() == 0) return nullptr;
  FillMap(images_[GetStretch().number]);
  return &map_;
}

// Distance of a place of the solution from the one on the source that it is the image of, sought between two parameters
// from a first guess.
double VyrProjectionCrvSur::MeasureAt(const VyrGeoView& source, VyrPCurve* solution, double at, double low, double high,
                                      double guess) const {
  const VyrCrvParam param(at, solution);
  const VyrMathPoint image = solution->EvalPoint(param);
  VyrMathVector along;
  if (direction_) {
    along = *direction_;
  } else {
    inputs_[1].surface->EvalNormal(solution->EvalSurParam(param), along);
  }
  VyrGeoJet jet;
  constexpr int kSteps = 5;
  for (int i = 0; i <= kSteps; ++i) {
    source.Eval(&guess, 1, jet);
    // Only the part of the way across the projection line counts as a miss, and a Newton step
    // reduces it. With a miss of 0.2 and a slope of 2 in the same sense, the guess goes down by
    // 0.4 / 4 = 0.1. The clamp keeps it between the two pairs, so it can't slip to another part of
    // the curve.
    const VyrMathVector way = jet.point - image;
    const VyrMathVector miss = way - along * (way * along), slope = jet.d[0] - along * (jet.d[0] * along);
    // Here the source runs along the projection line or stands still, so no step would lessen the
    // miss, and the division would fail.
    if (slope.SquareNorm() == 0) break;
    guess = std::clamp(guess - (miss * slope) / slope.SquareNorm(), low, high);
  }
  return image.DistanceTo(source.EvalPoint(&guess));
}

// Samples the distance between each two pairs of the map and returns the largest. It is 0 if the
// limits share nothing with the p-curve.
double VyrProjectionCrvSur::GetDistanceOf(VyrPCurve* solution, const VyrCrvLimits& limits) {
  const auto image = std::find_if(images_.begin(), images_.end(), [&](const Image& one) {
    return std::find(one.made.begin(), one.made.end(), solution) != one.made.end();
  });
  if (!solution || image == images_.end()) throw VyrKroInputError("GeoOpInputForeignCurve_ERR_107");
  FillMap(*image);
  const double low = limits.GetLow().GetParam(), high = limits.GetHigh().GetParam();
  constexpr int kSteps = 4;  // between two pairs of the map
  const std::shared_ptr<const VyrGeoView> source = VyrMakeView(inputs_[0].curve);
  double largest = 0;
  for (int i = 0; i + 1 < map_.GetNumberOfPoints(); ++i) {
    const double *from = map_.GetPoint(i), *to = map_.GetPoint(i + 1);
    // Each span is cut to the limits: for p-curve parameters 2 to 4 and limits 3 to 10 the places
    // are 3, 3.25, 3.5, 3.75 and 4. A span outside has its start beyond its end and is passed
    // over.
    const double start = std::max(from[1], low), end = std::min(to[1], high);
    for (int k = 0; start <= end && k <= kSteps; ++k) {
      const double at = std::lerp(start, end, double(k) / kSteps);
      const double guess = std::lerp(from[0], to[0], (at - from[1]) / (to[1] - from[1]));
      largest = std::max(largest, MeasureAt(*source, solution, at, from[0], to[0], guess));
    }
  }
  return largest;
}

// Tells whether the image of the whole curve is a single point, as Solve noted it for at least one
// of the points found.
int VyrProjectionCrvSur::GetPointFlag() {
  return GetNumberOfPoints() > 0 && isWholeCurve_ ? 1 : 0;
}

VyrProjectionCrvSur* VyrCreateProjection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                         VyrCurve* curve, const VyrCrvLimits& curveLimits, VyrSurface* surface,
                                         const VyrSurLimits& surfaceLimits, const VyrMathDirection* direction,
                                         VyrSkillValue skill) {
  // The caller owns the result. It has been run only for the basic skill.
  if (VyrIsMissing({factory, curve, surface})) return nullptr;
  auto operation = std::make_unique<VyrProjectionCrvSur>(factory, configuration, curve, curveLimits, surface,
                                                         surfaceLimits, direction);
  if (skill == VyrSkillBasic) operation->Run();
  return operation.release();
}

VyrProjectionCrvSur* CreateProjection(VyrGeoFactory* factory, VyrCurve* curve, const VyrCrvLimits& curveLimits,
                                      VyrSurface* surface, const VyrSurLimits& surfaceLimits,
                                      const VyrMathDirection* direction, VyrSkillValue skill) {
  return VyrCreateProjection(factory, nullptr, curve, curveLimits, surface, surfaceLimits, direction, skill);
}

/*
 * Holds one solution of a parallel as two tracks, the guide at 0 and the parallel at 1, and
 * carries places from one to the other. Tracks are fetched on first use, track 1 from the connect
 * solution, and kept as either a curve or a point. Methods that read the stored curves directly
 * therefore call GetTrackDimension or GetTrack first. Without a connect solution, only the
 * recorded ends link the two tracks. Sides are -1 for the start and 1 for the end, and parameters
 * are converted whenever they pass from one curve to another.
 */
#include "VyrParallelGeoNuplet.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "TrackParams.h"
#include "VyrAs.h"
#include "VyrConnectSolution.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrInclusionPtCrv.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrPCurve.h"
#include "VyrPoint.h"
#include "VyrProjectionPtCrv.h"
#include "VyrSurface.h"
#include "VyrXParam.h"

namespace {

// Index into a pair of end parameters: side 1 gives 1, any other value gives 0.
int GetPosition(int side) {
  return side == 1 ? 1 : 0;
}

// An edge curve is asked for its curve on the surface. A plain parameter curve is accepted only if
// it already lies on that surface, or if no surface is required; otherwise the result is null.
VyrPCurve* FindPCurve(VyrCurve* curve, const VyrSurface* surface = nullptr) {
  if (auto* const edgeCurve = VyrAs<VyrEdgeCurve>(curve)) return edgeCurve->GetPCurve(surface);
  auto* const pcurve = VyrAs<VyrPCurve>(curve);
  return pcurve && (!surface || pcurve->GetSurface() == surface) ? pcurve : nullptr;
}

// A reported place, projected back on the track that it came from.
void CheckReport(VyrGeoFactory* factory, VyrCurve* from, const VyrCrvParam& fromParam, VyrCurve* to,
                 const VyrCrvParam& toParam) {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << "CheckReport\n";
  const VyrMathPoint reported = to->EvalPoint(toParam);
  // A place can have several feet on the curve, so one within the resolution of the reported point
  // is enough. No foot at all counts as a failure.
  VyrProjectionPtCrv feet(factory, nullptr, from->EvalPoint(fromParam), to);
  bool isFound = false;
  for (feet.BeginningPoint(); feet.NextPoint();) {
    const double distance = to->EvalPoint(feet.GetCurveParam()).DistanceTo(reported);
    out << "distance entre point projete et point reporte=" << distance << "\n";
    isFound |= distance <= factory->GetResolution();
  }
  out << (isFound ? "Report OK\n" : "Report Failure\n");
}
}  // namespace

// A curve as guide makes a parallel, a point makes a corner. Track 1 is not filled here but on the
// first request.
VyrParallelGeoNuplet::VyrParallelGeoNuplet(VyrConnectSolution* result, VyrGeoFactory* factory, VyrCurve* guide,
                                           int orientation)
    : kind_(kParallel), result_(result), factory_(factory), orientation_(orientation) {
  curveTracks_[0] = guide;
}

VyrParallelGeoNuplet::VyrParallelGeoNuplet(VyrConnectSolution* result, VyrGeoFactory* factory, VyrPoint* guide,
                                           int orientation)
    : kind_(kCorner), result_(result), factory_(factory), orientation_(orientation) {
  pointTracks_[0] = guide;
}

// Tracks and connect solution are shared with the other nuplet. ownTrack_ is left out, so the
// original alone keeps hold of a curve given to SetOwnTrack.
VyrParallelGeoNuplet::VyrParallelGeoNuplet(const VyrParallelGeoNuplet& other)
    : VyrTopRibGeoNuplet(other),
      kind_(other.kind_),
      curveTracks_(other.curveTracks_),
      pointTracks_(other.pointTracks_),
      result_(other.result_),
      factory_(other.factory_),
      orientation_(other.orientation_) {}

VyrParallelGeoNuplet::~VyrParallelGeoNuplet() = default;

// ---- Tracks

VyrGeometry* VyrParallelGeoNuplet::GetRawTrack(int track) {
  // Track 1 comes from the connect solution and is null without one; track 0 is whatever guide the
  // constructor received.
  if (track == 1) {
    if (VyrIsMissing({result_.get()})) return nullptr;
    return result_->GetTrack(1);
  }
  return kind_ == kParallel ? curveTracks_[0].get() : pointTracks_[0].get();
}

VyrGeometry* VyrParallelGeoNuplet::GetTrack(int track) {
  if (track < 0 || track > 1) throw QuillonInternalError(QuillonFault::BadSupport);
  // A stored track takes precedence over the connect solution, so one given to SetTrack stays in
  // force until it is replaced.
  if (curveTracks_[track]) return curveTracks_[track].get();
  if (pointTracks_[track]) return pointTracks_[track].get();
  VyrGeometry* const raw = GetRawTrack(track);
  if (VyrIsMissing({raw})) return nullptr;
  if (VyrAs<VyrCurve>(raw)) curveTracks_[track] = raw;
  if (VyrAs<VyrPoint>(raw)) pointTracks_[track] = raw;
  return raw;
}

// A track is a curve or a point, never both, so storing one clears the other. Null clears both,
// after which GetTrack turns to the connect solution again for track 1. Other geometry is refused
// before anything changes.
void VyrParallelGeoNuplet::SetTrack(int track, VyrGeometry* geometry) {
  if (track < 0 || track > 1) throw QuillonInternalError(QuillonFault::BadSupport);
  const bool isCurve = VyrAs<VyrCurve>(geometry), isPoint = VyrAs<VyrPoint>(geometry);
  if (geometry && !isCurve && !isPoint) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  curveTracks_[track] = isCurve ? geometry : nullptr;
  pointTracks_[track] = isPoint ? geometry : nullptr;
}

void VyrParallelGeoNuplet::SetOwnTrack(VyrCurve* curve) {
  // The new curve is stored before ownTrack_ is replaced, so the track no longer refers to the
  // previous curve when its holder is destroyed.
  SetTrack(1, curve);
  ownTrack_ = std::make_unique<VyrScratch<VyrGeometry>>(factory_, curve);
}

// Fetches a track not yet known, track 1 only if there is a connect solution to ask. The result 0
// stands for a point as well as for no track, so callers must not read it as proof of a point.
short VyrParallelGeoNuplet::GetTrackDimension(int track) {
  if (!curveTracks_[track] && !pointTracks_[track] && (track == 0 || result_)) GetTrack(track);
  return curveTracks_[track] ? 1 : 0;
}

VyrPCurve* VyrParallelGeoNuplet::GetReference(int track) {
  if (kind_ != kParallel || GetTrackDimension(track) != 1) return nullptr;
  VyrPCurve* const reference = FindPCurve(VyrAs<VyrCurve>(curveTracks_[track].get()));
  // The bridge reference stands in for the track's own only on track 1 of a coupled nuplet, and
  // only where the track has a reference of its own.
  return reference && track == 1 && coupled_ && bridgeReference_ ? bridgeReference_ : reference;
}

void VyrParallelGeoNuplet::SetBridgeReference(VyrPCurve* reference) {
  // The first reference that is not null stays; later ones are ignored.
  if (!bridgeReference_) bridgeReference_ = reference;
}

int VyrParallelGeoNuplet::GetSide(int) {
  return orientation_ == 1 ? -1 : 1;
}

short VyrParallelGeoNuplet::GetTrackOrientation(int track) {
  // Turned means that both ends are recorded and the end has the lower parameter. With one end
  // unknown the track counts as not turned.
  const auto isTurned = [&](int k) {
    const auto& [start, end] = endParams_[k];
    return start && end && *end < *start;
  };
  if (track == 0) return isTurned(0) ? -1 : 1;
  // Without a connect solution only a coupled nuplet can have a turned parallel, judged by its
  // recorded ends.
  if (!result_) return coupled_ && isTurned(1) ? -1 : 1;
  short orientation = result_->GetOrientation(track);
  auto* const guide = VyrAs<VyrCurve>(curveTracks_[0].get());
  const auto* const solved = VyrAs<VyrCurve>(result_->GetGeometry(0));
  short relative = 1;
  // The orientation refers to the curve that was solved. If the guide is another curve running the
  // opposite way, the sign changes: -1 with a relative -1 gives 1.
  if (guide && solved && solved != guide && guide->IsContaining(solved, &relative)) orientation *= relative;
  return orientation < 0 ? -1 : 1;
}

// ---- Places on the tracks

VyrCrvParam* VyrParallelGeoNuplet::GetEndParam(int track, int side) {
  // The pointer returned leads into givenParams_. IsParamOnTrack holds two of them at once, so
  // that container must keep the addresses of its elements when more are added.
  if (kind_ != kParallel) return nullptr;
  // On a turned track the start lies at the higher parameter, so side -1 has to ask for the end.
  // Coupled nuplets record their ends by side and need no exchange.
  const int s = !coupled_ && GetTrackOrientation(1) == -1 ? -side : side;
  VyrCrvParam found;
  if (GetTrackDimension(1) == 1) {
    if (result_) {
      VyrCrvParam start, end;
      result_->GetEndParams(1, start, end);
      found = s == 1 ? end : start;
    } else if (coupled_) {
      // Both tracks know their own ends.
      const std::optional<VyrCrvParam>& known = endParams_[track][GetPosition(side)];
      if (!known) return nullptr;
      return &givenParams_.emplace_back(*known);
    } else {
      const VyrCrvLimits limits = static_cast<VyrCurve*>(curveTracks_[1].get())->GetLimits();
      found = s == 1 ? limits.GetHigh() : limits.GetLow();
    }
    VyrCrvParam& given = givenParams_.emplace_back(found);
    // For the guide, the end is found on the parallel first and then carried over, so both tracks
    // end at matching places.
    if (track == 0) GetPointOnTrack(1, found, 0, given);
    return &given;
  }
  // Here the parallel is not a curve, so only the guide can have ends. They come from the connect
  // solution and are converted to the stored guide curve.
  if (track != 0 || !result_) return nullptr;
  VyrCrvParam start, end;
  result_->GetEndParams(0, start, end);
  auto* const guide = VyrAs<VyrCurve>(curveTracks_[0].get());
  return &givenParams_.emplace_back(
      ConvertTrackParam(s == 1 ? end : start, VyrAs<VyrCurve>(result_->GetGeometry(0)), guide));
}

void VyrParallelGeoNuplet::SetEndParam(int track, int side, const VyrCrvParam& param) {
  // The guide and coupled tracks only record the end; their curves keep their limits. In the other
  // cases the curve itself is cut.
  if (track == 0 || coupled_) {
    endParams_[track][GetPosition(side)] = param;
    return;
  }
  if (GetTrackDimension(track) != 1) return;
  auto* const curve = static_cast<VyrCurve*>(curveTracks_[track].get());
  // On a turned track the sides change places: orientation -1 and side 1 give -1, so the low limit
  // moves.
  const bool isStart = GetTrackOrientation(track) * side == -1;
  const auto cut = [&](VyrCurve* cutCurve) {
    VyrCrvLimits limits = cutCurve->GetLimits();
    const VyrCrvParam at = ConvertTrackParam(param, curve, cutCurve);
    isStart ? limits.SetLow(at) : limits.SetHigh(at);
    cutCurve->SetLimits(limits);
  };
  cut(curve);
}

void VyrParallelGeoNuplet::GetPointOnTrack(int fromTrack, VyrCrvParam& from, int toTrack, VyrCrvParam& to) {
  if (!factory_) VyrKronull();
  if (fromTrack == toTrack) {
    to = from;
    return;
  }
  // Points have no parameter to carry over, and the target is left as it was.
  if (GetTrackDimension(fromTrack) != 1 || GetTrackDimension(toTrack) != 1) return;
  auto *const source = static_cast<VyrCurve*>(curveTracks_[fromTrack].get()), *const target = static_cast<VyrCurve*>(
                                                                                  curveTracks_[toTrack].get());
  if (!result_) {
    // Only the ends are known to belong together.
    const auto getEnd = [&](int track, const VyrCurve& curve, int side) {
      const auto& known = endParams_[track][GetPosition(side)];
      if (known) return *known;
      return side == 1 ? curve.GetLimits().GetHigh() : curve.GetLimits().GetLow();
    };
    // The nearer end is taken, by parameter. With ends at 0 and 10, a place at 7 is 7 from the
    // start and 3 from the end, so it goes to the end of the other track; a tie at 5 goes there
    // too.
    const double toStart = std::abs(from.GetParam() - getEnd(fromTrack, *source, -1).GetParam());
    const double toEnd = std::abs(from.GetParam() - getEnd(fromTrack, *source, 1).GetParam());
    to = getEnd(toTrack, *target, toEnd <= toStart ? 1 : -1);
  } else {
    // The guide may have been solved by another curve of its edge.
    const auto getSolved = [&](int track, VyrCurve* curve) {
      auto* const solved = track == 0 ? VyrAs<VyrCurve>(result_->GetGeometry(0)) : nullptr;
      return solved ? solved : curve;
    };
    VyrCrvParam solved;
    // Three steps: onto the solved curve of the first track, across with the connect solution,
    // then from the solved curve of the other track onto the stored one.
    result_->ReportParam(fromTrack, ConvertTrackParam(from, source, getSolved(fromTrack, source)), toTrack, solved);
    to = ConvertTrackParam(solved, getSolved(toTrack, target), target);
  }
  // The check only prints, and it runs only in a debug session with the environment variable set.
  if (factory_ && VyrKroDebugAvailable() && VyrGetEnv("VyrParallelCheckReport")) {
    CheckReport(factory_, source, from, target, to);
  }
}

// Tells whether a parameter lies between the ends of the track, within a tolerance in length.
// onTrack receives the parameter held within the ends, even when the answer is false.
bool VyrParallelGeoNuplet::IsParamOnTrack(const VyrCrvParam& param, VyrCurve* curve, int track, double tolerance,
                                          VyrCrvParam& onTrack) {
  auto* const own = VyrAs<VyrCurve>(GetTrack(track));
  if (VyrIsMissing({own, curve})) return false;
  const VyrCrvParam *const start = GetEndParam(track, -1), *const end = GetEndParam(track, 1);
  if (VyrIsMissing({start, end})) return false;
  VyrCrvParam low = ConvertTrackParam(*start, own, curve), high = ConvertTrackParam(*end, own, curve);
  // Converting to a curve that runs the other way exchanges the two ends.
  if (high < low) std::swap(low, high);
  // The speed turns an excess in parameter into a length. With a high end of 10 and a parameter of
  // 10.02, a speed of 5 gives 0.1, which fails a tolerance of 0.01; a speed of 0.1 gives 0.002,
  // which passes and yields 10.
  const double speed = curve->EvalFirstDerivative(param).Norm();
  const double below = (low.GetParam() - param.GetParam()) * speed,
               beyond = (param.GetParam() - high.GetParam()) * speed;
  onTrack = below > 0 ? low : beyond > 0 ? high : param;
  return below <= tolerance && beyond <= tolerance;
}

int VyrParallelGeoNuplet::IsPointOnTrack(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                         VyrXParam& point, int track, double tolerance,
                                         std::vector<VyrCrvParam>* params, double* distance) {
  if (track < 0 || track > 1) throw QuillonInternalError(QuillonFault::BadSupport);
  // The outputs are reset first, so a return of 0 leaves an infinite distance and no parameters.
  double nearest = VyrGetDefaultTolerance().GetInfinite();
  if (distance) *distance = nearest;
  if (params) params->clear();
  VyrGeometry* const geometry = GetTrack(track);
  if (VyrIsMissing({geometry})) return 0;

  // Where the point is: on the surface of the solution, or on the guide.
  VyrMathPoint place;
  const VyrSurface* surface = nullptr;
  if (point.GetDimension() == 2) {
    const VyrSurParam at = *point.GetSurParam();
    surface = at.GetReference();
    if (VyrIsMissing({surface})) return 0;
    place = surface->EvalPoint(at);
  } else if (point.GetDimension() == 1) {
    const VyrCrvParam at = *point.GetCrvParam();
    if (VyrIsMissing({at.GetCurve()})) return 0;
    place = at.GetCurve()->EvalPoint(at);
  } else {
    return 0;
  }

  if (GetTrackDimension(track) == 0) {
    const auto* const end = VyrAs<VyrPoint>(geometry);
    // Squares are compared here, and the root is taken only if the distance is wanted. A hit on a
    // point track returns 1 but leaves the parameters empty.
    if (!end || place.SquareDistanceTo(end->GetMathPoint()) > tolerance * tolerance) return 0;
    if (distance) *distance = place.DistanceTo(end->GetMathPoint());
    return 1;
  }

  auto* const curve = static_cast<VyrCurve*>(geometry);
  std::vector<VyrCrvParam> found;
  if (surface) {
    VyrPCurve* const pcurve = FindPCurve(curve, surface);
    // A point on a surface can be sought only on a track that has a curve on that same surface.
    if (!pcurve) throw QuillonInternalError(QuillonFault::NoSolution);
    const std::unique_ptr<VyrInclusionPtCrv> inclusion(
        VyrCreateInclusion(factory, configuration, *point.GetSurParam(), pcurve, tolerance));
    // The search runs on the parameter curve, so the limits of the track are converted to it and
    // the places found are converted back.
    VyrCrvParam low, high;
    GetParamsForInclusionTest(track, low, high);
    inclusion->SetLimits({ConvertTrackParam(low, curve, pcurve), ConvertTrackParam(high, curve, pcurve)});
    inclusion->Run();
    for (inclusion->BeginningPoint(); inclusion->NextPoint();) {
      found.push_back(ConvertTrackParam(inclusion->GetCurveParam(), pcurve, curve));
    }
  } else {
    VyrCrvParam at = *point.GetCrvParam();
    // A parameter that already belongs to the curve is used as it is. Otherwise the first
    // inclusion found is taken, and it still has to lie between the ends of the track.
    if (!at.IsOnCurve(curve)) {
      const std::unique_ptr<VyrInclusionPtCrv> inclusion(
          VyrCreateInclusion(factory, configuration, place, curve, tolerance));
      inclusion->Run();
      inclusion->BeginningPoint();
      if (!inclusion->NextPoint()) return 0;
      at = inclusion->GetCurveParam();
    }
    VyrCrvParam onTrack;
    if (!IsParamOnTrack(at, curve, track, tolerance, onTrack)) return 0;
    found.push_back(onTrack);
  }
  for (const VyrCrvParam& at : found) nearest = std::min(nearest, curve->EvalPoint(at).DistanceTo(place));
  if (distance) *distance = nearest;
  if (params) *params = found;
  return static_cast<int>(found.size());
}

bool VyrParallelGeoNuplet::RunsAgainstGuide() const {
  return result_ && result_->RunsAgainstGuide();
}

// Moves one end of the parallel. Without a connect solution only the end parameter changes, and
// the new surface place and the tangent are not used.
void VyrParallelGeoNuplet::DeformEnd(int side, const VyrCrvParam& end, const VyrSurParam& newEnd,
                                     VyrMathVector2D* tangent) {
  if (VyrIsMissing({result_.get()})) return SetEndParam(1, side, end);
  // The connect solution expects a side along its own curve, so the side is multiplied by the
  // orientation of the track.
  result_->DeformEnd(end, newEnd, tangent, GetTrackOrientation(1) * side);
  // GetTrack prefers the stored curve, so it has to be fetched again or the track from before the
  // deformation would stay in use.
  curveTracks_[1] = result_->GetTrack(1);
}

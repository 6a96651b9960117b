/*
 * Computes the gap allowed at the end of a parallel nuplet, decides whether its solution holds a
 * contact, and moves an end of it. GetGapMax starts from the gap measured by the base class and
 * corrects it in steps, some of which add and some of which scale, so their order shapes the
 * result. IncludeContact compares the solutions of a linked chain before it leaves the decision to
 * the base class. Deform changes the solution first and then fits the track edge to the solution's
 * new curve.
 */
#include <algorithm>
#include <cmath>
#include <vector>

#include "ParallelNuplets.h"
#include "TrackParams.h"
#include "VyrCompositeLaw.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrLocalAnalysis1D.h"
#include "VyrPCurve.h"
#include "VyrParallelGeoNuplet.h"
#include "VyrParallelMacroTool.h"
#include "VyrParallelNuplet.h"
#include "VyrParallelTool.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrTopDistanceTool.h"
#include "VyrXParam.h"

// Gaps between parallel nuplets, contacts that they hold, and ends that move.

namespace {

constexpr int kPoint = 1, kPointAndDirection = 3;

VyrTopDistanceTool* GetDistanceTool(const VyrTopRibNuplet& nuplet) {
  VyrTopDistanceTool* tool = nullptr;
  nuplet.GetMacroTool()->GetAsParallelMacroTool()->GetDistanceTool(tool);
  return tool;
}

bool IsConstant(const VyrLaw* law, double tolerance) {
  if (!law) return false;
  double least = 0, greatest = 0;
  law->GetExtrema(least, greatest);
  // A law with an extremum of exactly 0 does not count as constant, not even one that is 0
  // throughout.
  return least != 0 && greatest != 0 && greatest - least <= tolerance;
}

// The parallel of a bent guide is longer or shorter than it, and so is its gap.
double GetStretch(double curvature, double distance, const VyrTolerance& lengths) {
  // A guide bent no more than one over the model size counts as straight. With radius 10, distance
  // 8 leaves 2 and gives 5; distance 9.5 leaves 0.5, and 20 is cut to 10; distance -10 leaves 20,
  // and 0.5 is raised to 1. The factor thus never shrinks a gap.
  if (curvature <= 1 / lengths.GetModelSize()) return 1;
  const double radius = 1 / curvature, left = std::abs(radius - distance);
  return left > lengths.GetSmallLength() ? std::clamp(radius / left, 1.0, 10.0) : 1;
}

}  // namespace

bool VyrParallelNuplet::GetGapMax(int side, double& gap) {
  gap = 0;
  const auto* const tool = static_cast<VyrParallelTool*>(GetTool());
  if (!tool || !tool->GetMacroTool()) return VyrKronull(), false;
  const auto isNearGap = [](const VyrParallelNuplet& nuplet) {
    return nuplet.reportedByEdge_ || nuplet.supportCandidateAdded_;
  };
  const auto* const previous = static_cast<VyrParallelNuplet*>(tool->GetPrevNuplet());
  // Beside a gap of the shell, on this nuplet or the previous one, the base class's answer is
  // taken without the corrections below.
  if (isNearGap(*this) || GetSupp(kRolling)->GetDimension() == 1 || (previous && isNearGap(*previous))) {
    return VyrTopRibNuplet::GetGapMax(side, gap);
  }

  VyrTopDistanceTool* const distanceTool = GetDistanceTool(*this);
  auto* const guide = VyrAs<VyrEdge>(GetSupp(kGuide)->GetSuppCell());
  const VyrPointOnEdgeCurve* const end = GetEndPointOnEdgeCurve(side, kGuide);
  bool isMeasured = false;
  if (distanceTool && distanceTool->MeasuresInSpace()) {
    for (const int support : {kGuide, kRolling}) {
      double distance = 0, sine = 0;
      // Where its faces fold the shell has no gap.
      const int mode = support == kGuide ? kPointAndDirection : kPoint;
      if (!VyrTopRibNuplet::GetGapMax(side, support, mode, distance, sine, nullptr, nullptr)) continue;
      isMeasured = true;
      if (support == kGuide && guide && end) {
        // The angle between the directions becomes a length at the guide's radius: a sine of 0.01
        // at radius 100 adds about 1. The cap at 1 keeps the arcsine defined when rounding lifts
        // the sine above it.
        distance += std::asin(std::min(sine, 1.0)) * std::abs(GetLocalRadius(guide, end->GetParam()));
      }
      // The larger of the two supports' distances counts, not their sum.
      gap = std::max(gap, distance);
    }
  } else {
    isMeasured = VyrTopRibNuplet::GetGapMax(side, gap);
  }

  const double resolution = GetFactory()->GetResolution();
  double tolerance = 0;
  if (distanceTool && distanceTool->IsOfLibrary()) distanceTool->GetComputeParallelTolerance(tolerance);
  gap = std::max(gap, tolerance);
  VyrSupContact contact;
  GetSupContact(side, VyrTopRibPropagationNormal, kRolling, &contact);
  // Obliqueness scales the measured gap and the tolerance, but not the false gap, which is added
  // later.
  gap *= contact.EvalObliqueness();

  const auto* const track = VyrAs<VyrEdge>(GetTrack(kGuide));
  // No track at all is a failure. A track that is not an edge has no curve to correct by, so the
  // gap stands as it is.
  if (!GetTrack(kGuide)) return VyrKronull(), false;
  if (!track) return isMeasured;
  const VyrPointOnEdgeCurve* const otherEnd = GetEndPointOnEdgeCurve(-side, kGuide);
  if (!end || !otherEnd) return false;
  VyrEdgeCurve* const curve = track->GetCurve();
  VyrCrvParam at, middle;
  if (!end->GetCrvParamOn(curve, at) || !otherEnd->GetCrvParamOn(curve, middle)) return false;
  // The variable holds the other end's parameter until now: with the ends at 2 and 6 it becomes 4.
  middle.SetParam(0.5, at, middle);
  // Older models ask at a distance that changes, too.
  const bool isForAll = !VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_GetGapMaxFix);
  if (distanceTool && (isForAll || IsConstant(distanceTool->GetLaw(), resolution))) {
    VyrTopData data(GetSoftwareConfiguration(), nullptr);
    gap += distanceTool->FindFalseGap(GetFactory(), &data, curve, at, middle);
  }

  if (guide) {
    const double curvature = VyrLocalAnalysis1D(curve, at).GetCurvature();
    gap *= GetStretch(curvature, GetLocalRadius(guide, at), GetFactory()->GetTolerance());
  }
  return isMeasured;
}

namespace {

// How well a solution holds the contact parameters, on each of its two tracks.
struct ContactFit {
  // A place that is missing or empty is skipped and does not count against the solution.
  bool isHeld = true;
  double distances[2] = {0, 0};
  double gaps[2] = {0, 0};  // between the place found on the track and the one reported from the other
};

ContactFit MeasureFit(VyrParallelGeoNuplet& solution, VyrXParam* const (&places)[2], VyrGeoFactory* factory,
                      VyrSoftwareConfiguration* configuration, double tolerance) {
  ContactFit fit;
  VyrCrvParam found[2], reported[2];
  for (const int i : {0, 1}) {
    if (!places[i] || places[i]->IsEmpty()) continue;
    std::vector<VyrCrvParam> params;
    int count = 0;
    try {
      // The parameter found on one track is carried to the other: the place on track 0 gives
      // reported[1], to be compared with found[1]. If the search throws, the count stays 0 and the
      // place is not held; if only the carrying over throws, it still counts as held.
      count = solution.IsPointOnTrack(factory, configuration, *places[i], i, tolerance, &params, &fit.distances[i]);
      if (!params.empty()) {
        found[i] = params.front();
        solution.GetPointOnTrack(i, found[i], 1 - i, reported[1 - i]);
      }
    } catch (const VyrError&) {
    }
    fit.isHeld &= count > 0;
  }
  for (const int i : {0, 1}) {
    // A gap that cannot be measured stays 0 and so reads as a perfect match.
    if (solution.GetTrackDimension(i) != 1 || found[i].IsUnset() || reported[i].IsUnset()) continue;
    const auto& curve = static_cast<VyrCurve&>(*solution.GetTrack(i));
    fit.gaps[i] = curve.EvalPoint(found[i]).DistanceTo(curve.EvalPoint(reported[i]));
  }
  return fit;
}

// The solution and all that are linked with it.
std::vector<VyrParallelGeoNuplet*> GetChain(VyrTopRibGeoNuplet* solution) {
  // The solution itself stays in front, as IncludeContact takes the first entry for its own.
  std::vector<VyrParallelGeoNuplet*> chain{static_cast<VyrParallelGeoNuplet*>(solution)};
  for (const bool atEnd : {false, true}) {
    VyrTopRibGeoNuplet* next = solution;
    int side = 0;
    while ((next = atEnd ? next->GetEndLink(side) : next->GetStartLink(side))) {
      // Linked solutions may form a ring; meeting one that is already listed ends the walk.
      if (std::find(chain.begin(), chain.end(), next) != chain.end()) break;
      chain.push_back(static_cast<VyrParallelGeoNuplet*>(next));
    }
  }
  return chain;
}

}  // namespace

bool VyrParallelNuplet::IncludeContact(int side, int contact, VyrSupContact* contacts, double tolerance) {
  VyrTopRibGeoNuplet* const own = ReadGeoNuplet();
  if (!own) return false;
  const std::vector<VyrParallelGeoNuplet*> chain = GetChain(own);
  if (chain.size() > 1) {
    VyrXParam* const places[2] = {GetTool()->GetContactXParam(contact, kGuide),
                                  GetTool()->GetContactXParam(contact, kRolling)};
    const double resolution = GetFactory()->GetResolution();
    const auto measure = [&](VyrParallelGeoNuplet* solution) {
      return MeasureFit(*solution, places, GetFactory(), GetSoftwareConfiguration(), tolerance);
    };
    const ContactFit ownFit = measure(chain.front());
    // The own solution is questioned only if it holds the contact while its tracks disagree by
    // more than the resolution.
    if (ownFit.isHeld && std::max(ownFit.gaps[0], ownFit.gaps[1]) > resolution) {
      const bool isHeldBetter = std::any_of(chain.begin() + 1, chain.end(), [&](VyrParallelGeoNuplet* other) {
        const ContactFit fit = measure(other);
        // The other one must be more than twice as near on both tracks: own distances of 0.05 and
        // 0.05 lose to 0.02 and 0.02, but not to 0.02 and 0.03. An own distance of 0 cannot lose.
        return fit.isHeld && ownFit.distances[0] > 2 * fit.distances[0] && ownFit.distances[1] > 2 * fit.distances[1] &&
               fit.gaps[0] < resolution && fit.gaps[1] < resolution;
      });
      if (isHeldBetter) return false;
    }
  }
  return VyrTopRibNuplet::IncludeContact(side, contact, contacts, tolerance);
}

void VyrParallelNuplet::Deform(int side, const VyrSurParam& newEnd, VyrMathVector2D* tangent) {
  auto* const solution = static_cast<VyrParallelGeoNuplet*>(ReadGeoNuplet());
  if (VyrIsMissing({solution})) return;
  // Where the common track runs against the solution, side and tangent are both turned: side 1 is
  // then the solution's end -1.
  const int along = solution->GetCommonTrackOrientation() == -1 ? -1 : 1;
  VyrCrvParam end;
  VyrCurve* on = nullptr;
  if (!GetEndParam(side, kRolling, end, &on)) return VyrKronull();
  VyrMathVector2D turned;
  if (tangent) turned = along == -1 ? -*tangent : *tangent;
  solution->DeformEnd(along * side, end, newEnd, tangent ? &turned : nullptr);

  // The track follows the solution's new curve, with its vertices.
  auto* const track = VyrAs<VyrEdge>(GetTrack(kRolling));
  auto* const curve = VyrAs<VyrEdgeCurve>(solution->GetTrack(1));
  // If the solution still uses the track's curve, the edge needs no new points.
  if (!track || !curve || curve == track->GetCurve()) return;
  VyrPointOnEdgeCurve* ends[2] = {nullptr, nullptr};
  track->GetEndPoints(ends[0], ends[1]);
  if (VyrIsMissing({ends[0], ends[1], newEnd.GetReference()})) return;
  // Side 1 with orientation 1, or -1 with -1, moves the second point; the mixed cases move the
  // first.
  const int moved = side * GetOrientation() == 1 ? 1 : 0;
  for (const int k : {0, 1}) {
    const VyrMathPoint place = k == moved ? newEnd.GetReference()->EvalPoint(newEnd) : ends[k]->GetMathPoint();
    VyrDistanceMinPtCrv nearest(nullptr, nullptr, place, curve);
    // The end that does not move needs a new point too, because its old one belongs to the old
    // curve. Both take the nearest parameter on the new curve.
    ends[k] = GetFactory()->CreatePointOnEdgeCurve(curve, curve, nearest.GetCurveParam());
  }
  short onCurve = 1;
  // The sense must be read before the curve is replaced, so that the edge keeps it.
  track->GetCurve(&onCurve);
  track->SetCurve(curve, onCurve, ends[0], ends[1]);
}

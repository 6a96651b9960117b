// Shoots at the place where the first path leaves the border, and from there on towards the target.
#include "GeodesicInitialPath.h"
#include "HybridFactories.h"
#include "SaveForDebug.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybIntersect.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrTopGeodesicPtPtCx8.h"
#include "VyrVertex.h"

namespace {

// Bounds a counter in TurnToAim that begins at 2 and grows once a round; a round fires up to two
// shots, so at most 2 + 48 * 2 = 98 are fired.
constexpr int kMostAimedShots = 50;

// Null when they do not meet.
VyrBody* Intersect(const VyrGeodesicPtPtRun& run, VyrBody* first, VyrBody* second) {
  const std::unique_ptr<VyrHybIntersect> op(VyrCreateTopIntersect(run.factory, run.topData, first, second));
  if (VyrIsMissing({op.get()})) return nullptr;
  op->Run();
  VyrScratch<VyrBody> common(run.factory, op->GetResult());
  // A result without domains counts as no meeting, so callers need only test for null.
  return common.Get() && common.Get()->GetNbDomains() ? common.Keep() : nullptr;
}

}  // namespace

// Fires one shot and measures by how much it misses the aim. An empty return means that the miss
// could not be measured, which is not the same as a large miss.
std::optional<double> VyrTopGeodesicPtPtCx8::NewComputeGeodesic(const VyrGeodesicPtPtRun& run,
                                                                const VyrMathVector& direction,
                                                                const VyrPlaceOnFace& start, const Aim& aim) const {
  const VyrScratch<VyrBody> line(run.factory, Shoot(run, direction, start));
  if (!line.Get()) {
    TraceGeodesic("GeodesicPtPt->New Geodesic PtPt:line pt dir failed");
    return {};
  }
  SaveForDebug("GeodesicPtPt_PtDirWithNewAlgo", {run.shell, aim.point, line.Get()});
  if (aim.firstTarget) {
    const VyrScratch<VyrBody> hit(run.factory, Intersect(run, aim.firstTarget, line.Get()));
    SaveForDebug("GeodesicPtPt_IntersectionWithSecondPiece", {run.shell, aim.firstTarget, line.Get(), hit.Get()});
    // One common point with the first target is a full hit, and the wire is not looked at any
    // more.
    if (hit.Get() && hit.Get()->GetNbDomains() == 1 && hit.Get()->GetDimension() == 0) return 0.0;
    // Several common points, or a common stretch, give no single place to measure from.
    if (hit.Get()) return {};
  }
  const VyrScratch<VyrBody> common(run.factory, Intersect(run, aim.wire, line.Get()));
  SaveForDebug("GeodesicPtPt->Intersection_BoundWirePiece", {run.shell, aim.wire, line.Get(), common.Get()});
  if (!common.Get()) return {};
  if (common.Get()->GetNbDomains() == 1) {
    // Beyond the tolerance this distance is dropped and SearchBestPoints measures instead, as it
    // does for several common points.
    const std::unique_ptr<VyrDistanceMinBodyBody> distance(
        VyrCreateDistanceMinTopo(run.factory, run.topData, aim.point, common.Get(), VyrSkillBasic));
    if (distance && distance->GetDistance() >= 0 && distance->GetDistance() <= run.tolerance) {
      return distance->GetDistance();
    }
  }
  VyrDomain *aimed = nullptr, *met = nullptr;
  double length = 0.0;
  if (!SearchBestPoints(run, aim.point, common.Get(), aim.wire, aimed, met, length)) return {};
  return length;
}

// Turns the direction about the normal by the secant method until the miss is at most a tenth of
// the tolerance. True does not promise that: the loop may also have run out, so the caller has to
// look at `distance`. On false `direction` is unchanged, though `distance` may not be.
bool VyrTopGeodesicPtPtCx8::TurnToAim(const VyrGeodesicPtPtRun& run, const VyrMathVector& normal,
                                      const VyrPlaceOnFace& start, const Aim& aim, VyrMathVector& direction,
                                      double& distance) {
  struct Shot {
    double angle, distance;
  };
  const VyrTurnedDirection turned(normal, direction);
  if (!turned.IsSound()) return false;
  const bool isRecent =
      VyrIsAtLevel(run.topData->GetSoftwareConfiguration(), VyrKroVersionLevel_ParallelMaintenance_R26);
  // Turning by `step` moves the far end of a line by about `goal`: with tolerance 0.001 and length
  // 100, goal is 0.0001 and step 0.000001. Lengths below 1 count as 1, which keeps the step from
  // growing.
  const double goal = 0.1 * run.tolerance, step = goal / std::max(length_, 1.0);
  double bestAngle = 0.0;
  int nearShots = 0;
  const auto shoot = [&](double angle, Shot& shot) {
    const std::optional<double> measured = NewComputeGeodesic(run, turned.At(angle), start, aim);
    if (!measured) return false;
    shot = {angle, *measured};
    TraceGeodesic("GeodesicPtPt->alpha= ", angle);
    TraceGeodesic("GeodesicPtPt->Distance= ", *measured);
    return true;
  };
  // Keeps the best shot, since a later one may be worse, and counts how many in a row came within
  // the tolerance.
  const auto take = [&](const Shot& shot) {
    nearShots = shot.distance < run.tolerance ? nearShots + 1 : 0;
    if (shot.distance >= distance) return;
    distance = shot.distance;
    bestAngle = shot.angle;
  };

  Shot previous, current;
  if (!shoot(0.0, previous)) return false;
  distance = previous.distance;
  if (distance <= goal) return true;
  // Equal distances would make the secant below divide by zero.
  if (!shoot(isRecent ? 0.0001 : 0.001, current) || current.distance == previous.distance) return false;
  take(current);
  for (int count = 2; count < kMostAimedShots && current.distance > goal && nearShots < 10; ++count) {
    // Where the line through both shots reaches zero: angle 0 with miss 5 and angle 0.001 with
    // miss 4 give 0.001 + 0.001 * 4 = 0.005.
    const double angle =
        current.angle - (current.angle - previous.angle) * current.distance / (current.distance - previous.distance);
    // A smaller turn would be lost in rounding.
    if (std::abs(angle - current.angle) <= (std::abs(angle) + 1) * run.factory->GetTolerance().GetAngularEpsilon()) {
      break;
    }
    if (!shoot(angle, current)) return false;
    take(current);
    if (current.distance <= goal) break;
    // Fired close beside the current shot just to give the slope for the next round; it is not
    // offered to `take`.
    if (!shoot(angle + step, previous)) return false;
    if (previous.distance == current.distance) {
      TraceGeodesic("GeodesicPtPt->D1=D2!!");
      // Only the second step, which has no first target, reports this to the callers through
      // converged_.
      if (!aim.firstTarget) converged_ = false;
      return false;
    }
  }
  // The best angle, not the last one; it stays 0 if no later shot beat the first.
  direction = turned.At(bestAngle);
  return true;
}

// Looks for a first direction and leaves it in foundDirection_; the line itself is shot by the
// caller. Whether there was a path at all is told by initialPathFound_.
void VyrTopGeodesicPtPtCx8::NewAlgoGeodesicPtPt(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd& origin,
                                                const VyrGeodesicEnd& target, double& distance) {
  try {
    VyrMathVector normal;
    // The section alone gives nothing to aim at: then only direction and length come out.
    if (!ComputeNormalOnShell(run, origin.laid, normal) || parametersGiven_) return;
    VyrPathThroughBoundary found;
    // The way round a boundary is only looked for when neither end yields a path.
    found.path = ComputeInit(run, origin, target);
    if (!found.path) found.path = ComputeInit(run, target, origin);
    if (!found.path) found = CompleteIntersectionByBoundary(run, origin, target);
    VyrScratch<VyrBody> path(run.factory, found.path);
    const VyrScratch<VyrBody> targetPoint(run.factory, found.targetPoint), wire(run.factory, found.boundaryWire),
        secondPiece(run.factory, found.secondPiece);
    initialPathFound_ = path.Get();
    if (!initialPathFound_) return VyrKronull();
    if (!wire.Get()) {
      if (VyrBody* const back = ComputeInit(run, target, origin)) path.Replace(back);
    }
    SaveForDebug("CompleteIntersectionByBoundary_NewAlgo",
                 {path.Get(), targetPoint.Get(), secondPiece.Get(), run.shell});
    StartAlong(run, path, origin, target);
    const std::vector<VyrPlaceOnFace> places =
        VyrSearchPlacesOnFaces(run.factory, run.topData, VyrCellsOf<VyrFace>(run.shell), GetFirstVertex(origin.point));
    // A path from ComputeInit brings no boundary pieces, so foundDirection_ is left as the caller
    // set it.
    if (places.empty() || !targetPoint.Get() || !wire.Get() || !secondPiece.Get()) return;

    TraceGeodesic("NEW ALGO STEP1");
    VyrMathVector direction = initialDirection_;
    const Aim border{wire.Get(), targetPoint.Get(), secondPiece.Get()};
    if (!TurnToAim(run, normal, places[0], border, direction, distance)) return;
    if (distance > 0.1 * run.tolerance) return TraceGeodesic("GeodesicPtPt->Divergence!!");
    // Stored before the second step, so that it remains if that step fails.
    foundDirection_ = direction;

    TraceGeodesic("NEW ALGO STEP2");
    const VyrLaidBody onPiece(run, target.laid, secondPiece.Get());
    // The second piece, a first target until now, becomes the wire on which the miss is measured.
    // The turning goes on from the direction just found.
    const Aim end{secondPiece.Get(), onPiece.Require(), nullptr};
    if (TurnToAim(run, normal, places[0], end, direction, distance)) foundDirection_ = direction;
  } catch (const VyrError& error) {
    // An error ends this attempt only; the caller still has other ways to try.
    TraceGeodesic(error.what());
  }
}

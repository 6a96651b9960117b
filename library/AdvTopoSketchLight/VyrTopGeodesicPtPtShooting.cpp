// Shoots at the target itself.
#include "GeodesicFan.h"
#include "GeodesicInitialPath.h"
#include "HybridFactories.h"
#include "SaveForDebug.h"
#include "UnrolledWay.h"
#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrCellsOf.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrDomainsOf.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrGetBoundingWires.h"
#include "VyrHybProject.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrShellGaps.h"
#include "VyrSketchGeodesicCx2.h"
#include "VyrTopGeodesicPtPtCx8.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

constexpr int kMaxShots = 50;

bool IsAtLevel(const VyrGeodesicPtPtRun& run, int level) {
  return VyrIsAtLevel(run.topData->GetSoftwareConfiguration(), level);
}

// A point of the line is the vertex itself.
bool IsAt(const VyrGeodesicPtPtRun& run, const VyrPoint* point, const VyrBody* vertexBody) {
  return point->GetMathPoint().DistanceTo(GetFirstVertex(vertexBody)->GetMathPoint()) < 0.1 * run.tolerance;
}

std::unique_ptr<VyrDistanceMinBodyBody> Measure(const VyrGeodesicPtPtRun& run, VyrBody* first, VyrBody* second) {
  VyrTopData silent(*run.topData);
  std::unique_ptr<VyrDistanceMinBodyBody> op(
      VyrCreateDistanceMinTopo(run.factory, &silent, first, second, VyrSkillAdvanced));
  if (VyrIsMissing({op.get()})) return op;
  op->SetPointComputationMode(1);
  op->Run();
  return op;
}

// A closed shell has no border.
bool IsOnBorder(const VyrGeodesicPtPtRun& run, VyrBody* point) {
  VyrBody* wires = nullptr;
  VyrGetBoundingWires(run.factory, run.topData, run.shell, wires);
  const VyrScratch<VyrBody> border(run.factory, wires);
  if (!wires) return false;
  const std::unique_ptr<VyrDistanceMinBodyBody> distance(
      VyrCreateDistanceMinTopo(run.factory, run.topData, point, wires, VyrSkillBasic));
  return distance && distance->GetDistance() <= run.tolerance;
}

// Another foot of the target on the line than the line's own start.
void TakeOtherFoot(const VyrGeodesicPtPtRun& run, VyrBody* target, VyrGeodesicShot& shot) {
  const std::unique_ptr<VyrHybProject> op(
      VyrCreateTopProject(run.factory, run.topData, target, shot.line->Get(), nullptr));
  if (!op) return;
  op->Run();
  const VyrScratch<VyrBody> feet(run.factory, op->GetResult());
  SaveForDebug("GeodesicPtPt_ProjEndPointOnPtDir", {target, shot.line->Get(), feet.Get()});
  const double known = shot.distance;
  double least = run.factory->GetInfinite();
  const VyrVertex* foot = nullptr;
  for (VyrDomain* const domain : VyrDomainsOf(feet.Get())) {
    const double distance = op->GetDistance(domain);
    if (domain->GetDimension() > 0 || distance >= least || std::abs(distance - known) <= run.tolerance) continue;
    least = distance;
    foot = static_cast<VyrVertex*>(domain->GetCell(1));
  }
  if (!foot) return;
  shot.nearest =
      std::make_unique<VyrScratch<VyrPoint>>(run.factory, run.factory->CreateCartesianPoint(foot->GetMathPoint()));
  shot.distance = least;
}

}  // namespace

VyrBody* VyrTopGeodesicPtPtCx8::Shoot(const VyrGeodesicPtPtRun& run, const VyrMathVector& direction,
                                      const VyrPlaceOnFace& start) const {
  VyrMathVector way = direction;
  VyrSurParam at = start.at;
  VyrSketchGeodesicCx2 op(run.factory, run.topData, shell_, nullptr, &way, length_, nullptr, 0);
  if (measureCrossedGaps_) {
    op.SetMeasureCrossedGaps(measureCrossedGaps_);
    op.SetCrossedGaps(crossedGaps_);
  }
  op.ChangePoint(start.face, &at);
  op.Run();
  VyrBody* line = nullptr;
  op.GetResult(line);
  return line;
}

VyrGeodesicShot VyrTopGeodesicPtPtCx8::ComputeGeodesic(const VyrGeodesicPtPtRun& run, const VyrMathVector& direction,
                                                       const VyrPlaceOnFace& start, VyrBody* target,
                                                       VyrBody* origin) const {
  VyrGeodesicShot shot;
  shot.direction = direction;
  shot.distance = run.factory->GetInfinite();
  try {
    VyrBody* const line = Shoot(run, direction, start);
    if (VyrIsMissing({line})) return shot;
    shot.line = std::make_unique<VyrScratch<VyrBody>>(run.factory, line);
    const auto distance = Measure(run, target, line);
    if (!distance || distance->GetDistance() < 0) return shot;
    VyrPoint *onTarget = nullptr, *onLine = nullptr;
    distance->GetPoints(onTarget, onLine);
    const VyrScratch<VyrPoint> heldTarget(run.factory, onTarget);
    auto nearest = std::make_unique<VyrScratch<VyrPoint>>(run.factory, onLine);
    if (VyrIsMissing({onTarget, onLine})) return shot;
    shot.distance = distance->GetDistance();
    if (!IsAt(run, onTarget, target)) return VyrKronull(), std::move(shot);
    shot.nearest = std::move(nearest);
    if (IsAt(run, onLine, origin) && IsAtLevel(run, VyrKroVersionLevel_GeodesicPtPt_CheckProjIfBestSolIsOrig)) {
      TakeOtherFoot(run, target, shot);
    }
  } catch (const VyrError& error) {
    TraceGeodesic(error.what());
  }
  return shot;
}

void VyrTopGeodesicPtPtCx8::StartAlong(const VyrGeodesicPtPtRun& run, VyrScratch<VyrBody>& path,
                                       const VyrGeodesicEnd& origin, const VyrGeodesicEnd& target) {
  path.Replace(OrientFromPoint(run, path.Keep(), origin.point));
  VyrWire* const wire = GetFirstWire(path.Get());
  ComputeTangentOfWire(run, wire, origin.point, target.point, initialDirection_);
  const VyrMathVector direction = UnrollAlong(shell_, *wire).direction;
  if (direction.Norm() > 0) initialDirection_ = direction;
  length_ = pathLength_ = ComputeLengthWire(run.topData, wire);
}

bool VyrTopGeodesicPtPtCx8::StartOverGaps(const VyrGeodesicEnd& origin, const VyrGeodesicEnd& target,
                                          const VyrMathVector& normal) {
  VyrVertex *const from = GetFirstVertex(origin.laid), *const to = GetFirstVertex(target.laid);
  if (VyrGetGapUnder(from, shell_) == 0 && VyrGetGapUnder(to, shell_) == 0) return false;
  const VyrMathVector chord = to->GetMathPoint() - from->GetMathPoint();
  initialDirection_ = chord - normal * (chord * normal);
  length_ = pathLength_ = chord.Norm();
  return true;
}

void VyrTopGeodesicPtPtCx8::AddSpareLength(const VyrGeodesicPtPtRun& run) {
  const bool isScaled = IsAtLevel(run, VyrKroVersionLevel_Sweep_XScaleR24SP1);
  length_ += std::min(length_, isScaled ? run.factory->GetTolerance().GetScale() : 1.0);
}

bool VyrTopGeodesicPtPtCx8::StartBackwards(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd& origin,
                                           const VyrGeodesicEnd& target) {
  VyrScratch<VyrBody> path(run.factory, ComputeInit(run, target, origin));
  if (!path.Get()) return false;
  StartAlong(run, path, origin, target);
  AddSpareLength(run);
  return true;
}

std::optional<VyrGeodesicShot> VyrTopGeodesicPtPtCx8::AlgoNewton(const VyrGeodesicPtPtRun& run,
                                                                 const VyrGeodesicEnd& origin,
                                                                 const VyrGeodesicEnd& target,
                                                                 const VyrMathVector& normal,
                                                                 const VyrPlaceOnFace& start, bool initFromOrigin) {
  const auto giveUp = [&] {
    converged_ = false;
    VyrKronull();
    return std::nullopt;
  };
  const double goal = 0.1 * run.tolerance;
  int shots = 0;
  const auto shoot = [&](const VyrMathVector& direction) {
    VyrGeodesicShot shot = ComputeGeodesic(run, direction, start, target.point, origin.point);
    TraceGeodesic("GeodesicPtPt->Iteration ", ++shots);
    TraceGeodesic("GeodesicPtPt->Distance= ", shot.distance);
    return shot;
  };

  VyrGeodesicShot best = shoot(initialDirection_);
  if (!best.nearest) return giveUp();
  // A line that only moves away from the target starts again the other way.
  bool flips = IsAt(run, best.nearest->Get(), origin.point);
  if (flips && IsOnBorder(run, origin.point)) {
    if (!initFromOrigin || !StartBackwards(run, origin, target)) return giveUp();
    best = shoot(initialDirection_);
    if (!best.nearest || IsAt(run, best.nearest->Get(), origin.point)) return giveUp();
    flips = false;
  }
  foundDirection_ = best.direction;
  if (best.distance <= (IsAtLevel(run, VyrKroVersionLevel_GeodesicPtPt_BugTol) ? goal : run.tolerance)) return best;

  const VyrTurnedDirection turned(normal, initialDirection_);
  if (!turned.IsSound()) return VyrKronull(), std::nullopt;
  double angle = 0;  // of the best shot
  if (flips) {
    angle = VyrPI;
    best = shoot(turned.At(angle));
    if (!best.nearest) return giveUp();
  }
  // Each turn follows from how the last one has moved the foot of the target on the line. One that led away was too
  // large.
  constexpr double kMostTurn = 0.2;
  const VyrMathPoint aim = GetFirstVertex(target.point)->GetMathPoint();
  const double leastTurn = run.factory->GetTolerance().GetAngularEpsilon();
  double turn = IsAtLevel(run, VyrKroVersionLevel_ParallelMaintenance_R26) ? 0.0001 : 0.001, most = kMostTurn;
  for (bool isProbe = true; best.distance > goal && shots < kMaxShots; isProbe = false) {
    TraceGeodesic("GeodesicPtPt->alpha= ", angle + turn);
    VyrGeodesicShot next = shoot(turned.At(angle + turn));
    if (!next.nearest) return giveUp();
    const VyrMathVector drift = (next.nearest->Get()->GetMathPoint() - best.nearest->Get()->GetMathPoint()) / turn;
    if (drift.SquareNorm() == 0) {
      if (best.distance < run.tolerance) break;
      TraceGeodesic("GeodesicPtPt->D1=D2!");
      return giveUp();
    }
    if (next.distance < best.distance) {
      best = std::move(next);
      angle += turn;
      most = kMostTurn;
    } else if (!isProbe) {
      most = std::abs(turn) / 2;
    }
    turn = std::clamp((aim - best.nearest->Get()->GetMathPoint()) * drift / drift.SquareNorm(), -most, most);
    // Beside the target it may come to rest as well.
    const bool isAtRest = best.distance > run.tolerance && std::abs(turn) * length_ < goal;
    if (isAtRest || std::abs(turn) <= (std::abs(angle) + 1) * leastTurn) break;
  }
  foundDirection_ = best.direction;
  return best;
}

std::vector<VyrMathVector> VyrTopGeodesicPtPtCx8::LookAlongEdges(const VyrGeodesicPtPtRun& run,
                                                                 const VyrGeodesicEnd& origin,
                                                                 const VyrGeodesicEnd& target) const {
  const VyrVertex* const start = GetFirstVertex(origin.laid);
  const GeodesicFan fan(run.factory, run.shell, start,
                        GetFirstVertex(target.point)->GetMathPoint() - start->GetMathPoint(), 1);
  std::vector<VyrMathVector> aims;
  const std::vector<VyrPlaceOnFace> places =
      VyrSearchPlacesOnFaces(run.factory, run.topData, VyrCellsOf<VyrFace>(run.shell), GetFirstVertex(origin.point));
  for (const double fold : fan.GetFolds()) {
    const VyrMathVector direction = fan.GetRay(fold).direction;
    if (direction.Norm() == 0) continue;
    const bool isHit = std::ranges::any_of(places, [&](const VyrPlaceOnFace& place) {
      return ComputeGeodesic(run, direction, place, target.point, origin.point).distance < run.tolerance;
    });
    if (isHit) aims.push_back(direction);
  }
  return aims;
}

std::vector<VyrMathVector> VyrTopGeodesicPtPtCx8::LookAround(const VyrGeodesicPtPtRun& run,
                                                             const VyrGeodesicEnd& origin,
                                                             const VyrGeodesicEnd& target) const {
  constexpr int kRays = 48, kMostAims = 4;
  VyrMathVector normal;
  const std::vector<VyrPlaceOnFace> places =
      VyrSearchPlacesOnFaces(run.factory, run.topData, VyrCellsOf<VyrFace>(run.shell), GetFirstVertex(origin.point));
  if (places.empty() || !ComputeNormalOnShell(run, origin.laid, normal)) return {};
  const VyrTurnedDirection turned(normal, VyrMathPlane(VyrMathO, normal).GetFirstDirection());
  std::vector<VyrGeodesicShot> rays(kRays);
  for (int i = 0; i < kRays; ++i) {
    rays[i] = ComputeGeodesic(run, turned.At(i * Vyr2PI / kRays), places[0], target.point, origin.point);
  }
  std::vector<const VyrGeodesicShot*> nearest;
  for (int i = 0; i < kRays; ++i) {
    const double distance = rays[i].distance;
    if (distance <= rays[(i + 1) % kRays].distance && distance < rays[(i + kRays - 1) % kRays].distance) {
      nearest.push_back(&rays[i]);
    }
  }
  std::ranges::stable_sort(nearest, {}, &VyrGeodesicShot::distance);
  std::vector<VyrMathVector> aims;
  for (const VyrGeodesicShot* const ray : nearest) {
    if (aims.size() < kMostAims) aims.push_back(ray->direction);
  }
  return aims;
}

void VyrTopGeodesicPtPtCx8::AlgoGeodesicPtPt(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd& origin,
                                             const VyrGeodesicEnd& target, VyrGeodesicShot& best) {
  try {
    VyrMathVector normal;
    ComputeNormalOnShell(run, origin.laid, normal);
    bool initFromOrigin = false;
    if (!parametersGiven_) {
      VyrScratch<VyrBody> path(run.factory, ComputeInit(run, origin, target));
      initFromOrigin = path.Get();
      if (!path.Get()) path.Replace(ComputeInit(run, target, origin));
      if (!path.Get()) {
        const VyrPathThroughBoundary found = CompleteIntersectionByBoundary(run, origin, target);
        path.Replace(found.path);
        for (VyrBody* const body : {found.targetPoint, found.boundaryWire, found.secondPiece}) {
          run.factory->Remove(body);
        }
      }
      if (path.Get()) StartAlong(run, path, origin, target);
      initialPathFound_ = path.Get() || StartOverGaps(origin, target, normal);
      if (!initialPathFound_) return VyrKronull();
      if (IsAtLevel(run, VyrKroVersionLevel_GeodesicPtPt_EdgeConfusion)) AddSpareLength(run);
    }
    for (const VyrPlaceOnFace& start : VyrSearchPlacesOnFaces(run.factory, run.topData, VyrCellsOf<VyrFace>(run.shell),
                                                              GetFirstVertex(origin.point))) {
      std::optional<VyrGeodesicShot> shot = AlgoNewton(run, origin, target, normal, start, initFromOrigin);
      if (shot && (!best.line || shot->distance <= best.distance)) best = std::move(*shot);
      if (best.line && best.distance <= 0.1 * run.tolerance) return;
    }
  } catch (const VyrError& error) {
    TraceGeodesic(error.what());
    if (IsAtLevel(run, VyrKroVersionLevel_GeodesicPtPt_NoConvergence)) converged_ = false;
  }
}

// Shoots at the target itself.
#include "GeodesicFan.h"
#include "GeodesicInitialPath.h"
#include "HybridFactories.h"
#include "NormalInShell.h"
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

// Counts every shot of one AlgoNewton call, the first one, a backward start and a half turn
// included. Turns are in radians, so kMostTurn is about 11 degrees.
constexpr int kMaxShots = 50;
constexpr double kMostTurn = 0.2;

bool IsAtLevel(const VyrGeodesicPtPtRun& run, int level) {
  return VyrIsAtLevel(run.topData->GetSoftwareConfiguration(), level);
}

// A point of the line is the vertex itself.
bool IsAt(const VyrGeodesicPtPtRun& run, const VyrPoint* point, const VyrBody* vertexBody) {
  // A tenth of the tolerance is also the goal of AlgoNewton, so a point taken for the vertex here
  // is as near as a hit has to be.
  return point->GetMathPoint().DistanceTo(GetFirstVertex(vertexBody)->GetMathPoint()) < 0.1 * run.tolerance;
}

// Works on its own copy of the run's top data. The result may be null, so the caller has to test
// it before asking for a distance.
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
  // Without bounding wires the origin counts as inside, and AlgoNewton may then turn a wrong line
  // round by half a turn.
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
  // The distance already measured marks the foot to leave out. With a tolerance of 0.001, a known
  // distance of 5 and feet at 5 and 8, the first is skipped and the one at 8 is taken, although it
  // is farther.
  const double known = shot.distance;
  double least = run.factory->GetInfinite();
  const VyrVertex* foot = nullptr;
  for (VyrDomain* const domain : VyrDomainsOf(feet.Get())) {
    const double distance = op->GetDistance(domain);
    if (domain->GetDimension() > 0 || distance >= least || std::abs(distance - known) <= run.tolerance) continue;
    least = distance;
    foot = static_cast<VyrVertex*>(domain->GetCell(1));
  }
  // The shot then keeps its nearest point at the origin, which AlgoNewton reads as a line leading
  // away from the target.
  if (!foot) return;
  // A new point is made because the foot belongs to the projection's result, whose holder ends
  // with this function.
  shot.nearest =
      std::make_unique<VyrScratch<VyrPoint>>(run.factory, run.factory->CreateCartesianPoint(foot->GetMathPoint()));
  shot.distance = least;
}

// How a line that leaves at an angle passes the target.
struct Miss {
  // Measured from the initial direction, so the angles of different shots can be compared.
  double angle;
  VyrMathVector off;  // from the line to the target
};

// How far to turn from the best line, as those to both sides of it tell, which pass the target farther away. Zero when
// it is out of reach: past an edge or a hole lines lead elsewhere, and come no nearer however little they are turned.
// Between two lines the smallest turn may count, as past a corner they spread.
double FindTurn(const Miss& best, const std::optional<Miss> (&beside)[2], double length, double leastTurn,
                double leastAside) {
  // A turn of four times the room or more on the side it leads to is refused. So is a pair of
  // lines whose feet lie more than 1000 times as far apart as their angle accounts for at this
  // length: they jump over the target rather than sweep across it.
  constexpr double kFarBeyond = 4, kSteepest = 1000;
  const auto getRoom = [&](int side) {
    return beside[side] ? std::abs(beside[side]->angle - best.angle) : VyrMathInfinite;
  };
  const double near = best.off.Norm();
  double found = 0, least = kFarBeyond;
  const int closer = getRoom(0) <= getRoom(1) ? 0 : 1;  // tells more
  for (const int side : {closer, 1 - closer}) {
    if (!beside[side]) continue;
    const double width = getRoom(side), far = beside[side]->off.Norm();
    // Opposite offsets give a negative product: the target lies between the two lines.
    const bool isBetween = best.off * beside[side]->off < 0;
    if (isBetween && near + far > kSteepest * length * width) continue;
    const int towards = isBetween ? side : 1 - side;
    const double turn = width * near / (isBetween ? far + near : far - near), room = getRoom(towards);
    // Half the room at most, so the next line stays clear of the neighbour already shot and the
    // order of the angles holds.
    const double next = std::min({turn, kMostTurn, room / 2});
    // The second neighbour replaces the first one's proposal if its turn takes a smaller share of
    // its room and leads the other way. Where both propose the same way, the closer one has the
    // say.
    if (turn >= least * room || next <= (isBetween ? leastTurn : leastAside) || (towards == 1 ? found > 0 : found < 0))
      continue;
    least = turn / room;
    found = towards == 1 ? next : -next;
  }
  return found;
}

// How a line that starts along a ray passes the target.
struct Look {
  GeodesicFan::Ray ray;
  double distance;
  VyrMathVector off;  // from the line to the target
};

// Of rays side by side, which go all round unless they end at the border.
std::vector<GeodesicFan::Ray> ChooseAims(const std::vector<Look>& looks, bool isOpen, int most) {
  const int count = static_cast<int>(looks.size());
  std::vector<const Look*> chosen;
  for (int i = 0; i < count; ++i) {
    // The indices wrap, so the first and last rays are neighbours on a full round. At a border,
    // isFirst and isLast stand in for the distance comparison.
    const Look &before = looks[(i + count - 1) % count], &look = looks[i], &after = looks[(i + 1) % count];
    const bool isFirst = isOpen && i == 0, isLast = isOpen && i == count - 1;
    const bool isNearerThere = isFirst || look.distance < before.distance;
    // Strict before and loose after: of distances 3, 2, 2, 4 just the first 2 is chosen, not both.
    const bool isNearerHere = isLast || look.distance <= after.distance;
    // A change of side between two rays means that the target was passed between them. The nearer
    // ray is then worth an aim even if it is no minimum, as the next one may come nearer still.
    const bool isBetween = (isNearerThere && look.off * before.off < 0) || (isNearerHere && look.off * after.off < 0);
    if ((isNearerThere && isNearerHere) || isBetween) chosen.push_back(&look);
  }
  // Nearest first, so that the cut to the wanted number drops the least promising rays.
  std::ranges::stable_sort(chosen, {}, &Look::distance);
  std::vector<GeodesicFan::Ray> aims;
  for (const Look* const look : chosen) {
    if (static_cast<int>(aims.size()) < most) aims.push_back(look->ray);
  }
  return aims;
}

}  // namespace

VyrBody* VyrTopGeodesicPtPtCx8::Shoot(const VyrGeodesicPtPtRun& run, const VyrMathVector& direction,
                                      const VyrPlaceOnFace& start) const {
  // The operator takes pointers to the direction and the place, so it gets local copies that
  // outlive its run and leave the caller's values alone.
  VyrMathVector way = direction;
  VyrSurParam at = start.at;
  VyrSketchGeodesicCx2 op(run.factory, run.topData, shell_, nullptr, &way, length_, nullptr, 0);
  if (measureCrossedGaps_) {
    op.SetMeasureCrossedGaps(measureCrossedGaps_);
    op.SetCrossedGaps(crossedGaps_);
  }
  // The start is given as a face and a parameter on it, and has to be set before the run. At a
  // corner this decides over which face the line leaves.
  op.ChangePoint(start.face, &at);
  op.Run();
  VyrBody* line = nullptr;
  op.GetResult(line);
  return line;
}

// The shot is filled in stages, and callers read how far it got: an infinite distance means that
// nothing was measured, a null nearest point that there is no foot to steer by. A failed shot
// therefore loses comparisons by distance without a special case.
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
    // Both points get their holders before the test, so that neither is left without one if the
    // other is missing.
    auto nearest = std::make_unique<VyrScratch<VyrPoint>>(run.factory, onLine);
    if (VyrIsMissing({onTarget, onLine})) return shot;
    shot.distance = distance->GetDistance();
    if (!IsAt(run, onTarget, target)) return VyrKronull(), std::move(shot);
    shot.nearest = std::move(nearest);
    // The nearest point being the start says nothing about where the line goes later. A second
    // foot farther along gives the search something to steer by.
    if (IsAt(run, onLine, origin) && IsAtLevel(run, VyrKroVersionLevel_GeodesicPtPt_CheckProjIfBestSolIsOrig)) {
      TakeOtherFoot(run, target, shot);
    }
  } catch (const VyrError& error) {
    // The shot is returned as far as it was filled before the error.
    TraceGeodesic(error.what());
  }
  return shot;
}

void VyrTopGeodesicPtPtCx8::StartAlong(const VyrGeodesicPtPtRun& run, VyrScratch<VyrBody>& path,
                                       const VyrGeodesicEnd& origin, const VyrGeodesicEnd& target) {
  // Has to come first: the tangent and the unrolled direction are both taken from the wire as it
  // runs from the origin.
  path.Replace(OrientFromPoint(run, path.Keep(), origin.point));
  VyrWire* const wire = GetFirstWire(path.Get());
  ComputeTangentOfWire(run, wire, origin.point, target.point, initialDirection_);
  const VyrMathVector direction = UnrollAlong(shell_, *wire).direction;
  // The unrolled direction is preferred; the tangent at the origin remains where unrolling yields
  // a zero vector.
  if (direction.Norm() > 0) initialDirection_ = direction;
  // The two lengths start out equal. AddSpareLength later extends length_ alone, so pathLength_
  // keeps the length of the path itself.
  length_ = pathLength_ = ComputeLengthWire(run.topData, wire);
}

// The last resort when no initial path was found, and taken only if at least one end lies over a
// gap. The straight chord then supplies both direction and length.
bool VyrTopGeodesicPtPtCx8::StartOverGaps(const VyrGeodesicEnd& origin, const VyrGeodesicEnd& target,
                                          const VyrMathVector& normal) {
  VyrVertex *const from = GetFirstVertex(origin.laid), *const to = GetFirstVertex(target.laid);
  if (VyrGetGapUnder(from, shell_) == 0 && VyrGetGapUnder(to, shell_) == 0) return false;
  const VyrMathVector chord = to->GetMathPoint() - from->GetMathPoint();
  // Takes the part along the normal out of the chord, which needs a unit normal: a chord (3, 0, 4)
  // with normal (0, 0, 1) gives the direction (3, 0, 0), while the length stays 5.
  initialDirection_ = chord - normal * (chord * normal);
  length_ = pathLength_ = chord.Norm();
  return true;
}

void VyrTopGeodesicPtPtCx8::AddSpareLength(const VyrGeodesicPtPtRun& run) {
  const bool isScaled = IsAtLevel(run, VyrKroVersionLevel_Sweep_XScaleR24SP1);
  // At most doubles the length: with a limit of 1, a length of 0.4 becomes 0.8 and one of 30
  // becomes 31.
  length_ += std::min(length_, isScaled ? run.factory->GetTolerance().GetScale() : 1.0);
}

// The path is sought from the target, but StartAlong turns it to run from the origin, so the shots
// still leave there. Overwrites the initial direction and both lengths.
bool VyrTopGeodesicPtPtCx8::StartBackwards(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd& origin,
                                           const VyrGeodesicEnd& target) {
  VyrScratch<VyrBody> path(run.factory, ComputeInit(run, target, origin));
  if (!path.Get()) return false;
  StartAlong(run, path, origin, target);
  AddSpareLength(run);
  return true;
}

// Turns the direction about the normal until the line passes within a tenth of the tolerance, or
// no useful turn is left. An empty result means that this start failed. A returned shot may still
// miss, so the caller has to check its distance.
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
    nearestShot_ = std::min(nearestShot_, shot.distance);
    TraceGeodesic("GeodesicPtPt->Iteration ", ++shots);
    TraceGeodesic("GeodesicPtPt->Distance= ", shot.distance);
    SaveForDebug(shots == 1   ? "GeodesicPtPt_FirstIteration"
                 : shots == 2 ? "GeodesicPtPt_Iteration1PtDir"
                              : "GeodesicPtPt_IterationPtDir",
                 {run.shell, shot.line ? shot.line->Get() : nullptr, origin.point, target.point});
    return shot;
  };

  VyrGeodesicShot best = shoot(initialDirection_);
  if (!best.nearest) return giveUp();
  // A line that only moves away from the target starts again the other way.
  bool flips = IsAt(run, best.nearest->Get(), origin.point);
  // From a border the opposite direction may leave the shell, so a path sought from the target is
  // tried instead of a half turn. That makes sense only if the first path was sought from the
  // origin, and it is tried once.
  if (flips && IsOnBorder(run, origin.point)) {
    if (!initFromOrigin || !StartBackwards(run, origin, target)) return giveUp();
    best = shoot(initialDirection_);
    if (!best.nearest || IsAt(run, best.nearest->Get(), origin.point)) return giveUp();
    flips = false;
  }
  foundDirection_ = best.direction;
  if (best.distance <= (IsAtLevel(run, VyrKroVersionLevel_GeodesicPtPt_BugTol) ? goal : run.tolerance)) return best;

  // Built after a possible backward start, since that replaces the direction from which the angles
  // are counted.
  const VyrTurnedDirection turned(normal, initialDirection_);
  if (!turned.IsSound()) return VyrKronull(), std::nullopt;
  double angle = 0;  // of the best shot
  if (flips) {
    angle = VyrPI;
    best = shoot(turned.At(angle));
    if (!best.nearest) return giveUp();
  }
  const VyrMathPoint aim = GetFirstVertex(target.point)->GetMathPoint();
  const auto getMiss = [&](const VyrGeodesicShot& shot) { return aim - shot.nearest->Get()->GetMathPoint(); };
  const double leastTurn = run.factory->GetTolerance().GetAngularEpsilon();
  // The first turn is a small probe that serves to measure how the foot moves with the angle.
  double turn = IsAtLevel(run, VyrKroVersionLevel_ParallelMaintenance_R26) ? 0.0001 : 0.001, most = kMostTurn;
  std::optional<Miss> beside[2];
  for (bool isProbe = true; best.distance > goal && shots < kMaxShots; isProbe = false) {
    TraceGeodesic("GeodesicPtPt->alpha= ", angle + turn);
    VyrGeodesicShot next = shoot(turned.At(angle + turn));
    if (!next.nearest) return giveUp();
    // A miss is the aim minus the foot, so this difference is the way the foot went, per radian.
    // It has to be taken before the better line replaces the best one.
    const VyrMathVector drift = (getMiss(best) - getMiss(next)) / turn;  // of the foot
    // The foot stood still, so there is no slope to divide by. The line is kept if it is within
    // tolerance.
    if (drift.SquareNorm() == 0) {
      if (best.distance < run.tolerance) break;
      TraceGeodesic("GeodesicPtPt->D1=D2!");
      return giveUp();
    }
    if (next.distance < best.distance) {
      // Index 0 holds the neighbour at the smaller angle, index 1 the one at the larger. After a
      // positive turn the former best lies below the new one, hence index 0.
      beside[turn < 0] = {angle, getMiss(best)};
      best = std::move(next);
      angle += turn;
      most = kMostTurn;
    } else {
      beside[turn > 0] = {angle + turn, getMiss(next)};
      // A leap that ended farther away went too far: after one of 0.2, the next is held to 0.1. A
      // probe is exempt, being no estimate of the target.
      if (!isProbe) most = std::abs(turn) / 2;
    }
    // Grows with the angle, as the rounding of the sum does; after a half turn it is about four
    // times as large.
    const double least = (std::abs(angle) + 1) * leastTurn;
    // Beside the target it may come to rest as well.
    const double leastAside = best.distance > run.tolerance ? std::max(least, goal / length_) : least;
    // Least squares: the angle at which the foot, moving on straight, comes nearest to the target.
    // A miss of 0.3 along a drift of 200 per radian gives 0.0015.
    const double leap = std::clamp(getMiss(best) * drift / drift.SquareNorm(), -most, most);
    if (TurnsBetweenMisses(run)) {
      turn = FindTurn({angle, getMiss(best)}, beside, length_, least, leastAside);
      if (turn == 0) break;
      // Stays set once the plain leap differs from the chosen turn by more than a factor of two or
      // in sign, such as 0.03 against 0.01.
      wouldLeap_ |= leap / turn < 0.5 || leap / turn > 2;
    } else {
      turn = leap;
      if (std::abs(turn) <= leastAside) break;
    }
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
    // The origin may lie on several faces, and a hit from one of them is enough for the fold to
    // count.
    const bool isHit = std::ranges::any_of(places, [&](const VyrPlaceOnFace& place) {
      return ComputeGeodesic(run, direction, place, target.point, origin.point).distance < run.tolerance;
    });
    if (isHit) aims.push_back(direction);
  }
  return aims;
}

std::vector<GeodesicFan::Ray> VyrTopGeodesicPtPtCx8::LookAroundInPlane(const VyrGeodesicPtPtRun& run,
                                                                       const VyrGeodesicEnd& origin,
                                                                       const VyrGeodesicEnd& target, int count) const {
  constexpr int kMostAims = 4;
  VyrMathVector normal;
  const std::vector<VyrPlaceOnFace> places =
      VyrSearchPlacesOnFaces(run.factory, run.topData, VyrCellsOf<VyrFace>(run.shell), GetFirstVertex(origin.point));
  // Both a place to start from and a normal to turn about are needed; otherwise there are no aims.
  if (places.empty() || !ComputeNormalOnShell(run, origin.laid, normal)) return {};
  const VyrTurnedDirection turned(normal, VyrMathPlane(VyrMathO, normal).GetFirstDirection());
  std::vector<Look> looks;
  for (int i = 0; i < count; ++i) {
    const VyrMathVector direction = turned.At(i * Vyr2PI / count);
    const double distance = ComputeGeodesic(run, direction, places[0], target.point, origin.point).distance;
    // The offset stays zero, so ChooseAims finds no change of side here and goes by the distances
    // alone.
    looks.push_back({{places[0].face, places[0].at, direction}, distance, {}});
  }
  return ChooseAims(looks, false, kMostAims);
}

std::vector<GeodesicFan::Ray> VyrTopGeodesicPtPtCx8::LookAround(const VyrGeodesicPtPtRun& run,
                                                                const VyrGeodesicEnd& origin,
                                                                const VyrGeodesicEnd& target) const {
  constexpr int kRays = 48, kMostAims = 8;
  constexpr double kClose = 1e-6;
  if (!TurnsBetweenMisses(run)) return LookAroundInPlane(run, origin, target, kRays);
  const VyrVertex* const start = GetFirstVertex(origin.laid);
  const VyrMathPoint aim = GetFirstVertex(target.point)->GetMathPoint();
  const VyrMathVector chord = aim - start->GetMathPoint();
  const GeodesicFan left(run.factory, run.shell, start, chord, 1), right(run.factory, run.shell, start, chord, -1);
  // A left fan that stops short of the whole round has met a border, and the right fan has to
  // cover the rest. Otherwise the left one goes all round.
  const bool isOpen = left.GetReach() < left.GetWhole() - kClose;
  const double reach = left.GetReach() + (isOpen ? right.GetReach() : 0);
  std::vector<Look> looks;
  for (int i = 0; i < kRays; ++i) {
    // Takes the middles of equal parts, from the far left to the far right. With reaches of 3 and
    // 1.8 the step is 0.1, from 2.95 down to -1.75, which is the right fan's ray at 1.75.
    const double angle = left.GetReach() - (i + 0.5) * reach / kRays;
    const GeodesicFan::Ray ray = angle < 0 ? right.GetRay(-angle) : left.GetRay(angle);
    if (!ray.face) continue;
    const VyrGeodesicShot shot = ComputeGeodesic(run, ray.direction, {ray.face, ray.at}, target.point, origin.point);
    // Without a foot the offset is zero, which never counts as lying on the other side.
    looks.push_back({ray, shot.distance, shot.nearest ? aim - shot.nearest->Get()->GetMathPoint() : VyrMathVector()});
  }
  return ChooseAims(looks, isOpen, kMostAims);
}

// Finds a first direction and length unless they were given, then runs AlgoNewton from the places
// of the origin on the faces and keeps the best line.
void VyrTopGeodesicPtPtCx8::AlgoGeodesicPtPt(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd& origin,
                                             const VyrGeodesicEnd& target, VyrGeodesicShot& best, bool isKnownLine) {
  try {
    VyrMathVector normal;
    ComputeNormalOnShell(run, origin.laid, normal);
    bool initFromOrigin = false;
    if (!parametersGiven_) {
      VyrScratch<VyrBody> path(run.factory, ComputeInit(run, origin, target));
      // Remembered because AlgoNewton may start backwards only if the path was sought from the
      // origin.
      initFromOrigin = path.Get();
      if (!path.Get()) path.Replace(ComputeInit(run, target, origin));
      if (!path.Get()) {
        const VyrPathThroughBoundary found = CompleteIntersectionByBoundary(run, origin, target);
        path.Replace(found.path);
        // Only the path is kept; the other bodies of the result have to be removed here.
        for (VyrBody* const body : {found.targetPoint, found.boundaryWire, found.secondPiece}) {
          run.factory->Remove(body);
        }
      }
      if (path.Get()) StartAlong(run, path, origin, target);
      initialPathFound_ = path.Get() || StartOverGaps(origin, target, normal);
      if (!initialPathFound_) return VyrKronull();
      if (IsAtLevel(run, VyrKroVersionLevel_GeodesicPtPt_EdgeConfusion)) AddSpareLength(run);
    }
    const double chord =
        GetFirstVertex(origin.point)->GetMathPoint().DistanceTo(GetFirstVertex(target.point)->GetMathPoint());
    // Infinite also means that no hit has been measured yet, which the steps below rely on.
    double length = VyrMathInfinite;  // of the best line up to the target, when it hits
    std::vector<VyrPlaceOnFace> starts =
        VyrSearchPlacesOnFaces(run.factory, run.topData, VyrCellsOf<VyrFace>(run.shell), GetFirstVertex(origin.point));
    // It leaves on the face in which its direction lies.
    const auto getLean = [&](const VyrPlaceOnFace& start) {
      return std::abs(initialDirection_ * EvalNormalInShell(run.shell, start.face, start.at));
    };
    // The product with the normal is zero for a direction lying in the face, so the best fitting
    // face is tried first.
    if (isKnownLine) std::ranges::stable_sort(starts, {}, getLean);
    for (const VyrPlaceOnFace& start : starts) {
      std::optional<VyrGeodesicShot> shot = AlgoNewton(run, origin, target, normal, start, initFromOrigin);
      if (!shot) continue;
      const bool isHit = shot->distance <= 0.1 * run.tolerance;
      if (isHit && !parametersGiven_ && TurnsBetweenMisses(run)) {
        // From a corner one line may lead over each face.
        const VyrScratch<VyrBody> piece(run.factory, starts.size() > 1 ? Cut(run, origin, target, *shot) : nullptr);
        // The piece up to the target is cut out only where several starts compete; a single start
        // needs no comparison.
        const double own = piece.Get() ? ComputeLengthWire(run.topData, piece.Get()->GetDomain(1)) : length_;
        if (own < length) best = std::move(*shot), length = own;
        // No line is shorter than the straight chord, so further starts could gain no more than
        // the tolerance.
        if (length < chord + run.tolerance) break;
        continue;
      }
      // Near misses compete by distance until a hit has been measured, and any such hit then
      // replaces them.
      if (length == VyrMathInfinite && (!best.line || shot->distance <= best.distance)) best = std::move(*shot);
      if (isHit) return;
    }
    if (length == VyrMathInfinite) return;
    // A later start may have failed or found a longer line and left its own direction and state
    // behind, so both are set again for the line kept.
    foundDirection_ = best.direction;
    converged_ = true;
  } catch (const VyrError& error) {
    TraceGeodesic(error.what());
    if (IsAtLevel(run, VyrKroVersionLevel_GeodesicPtPt_NoConvergence)) converged_ = false;
  }
}

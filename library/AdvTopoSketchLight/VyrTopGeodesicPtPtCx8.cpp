// How a geodesic between two points runs. Both are laid down on the shell, then `Solve` *shoots*: geodesics by
// direction (VyrSketchGeodesicCx2.cpp) leave one of them, the *origin*, and are turned until one passes the other, the
// *target*.
//   AlgoGeodesicPtPt     takes the first direction from a rough path, the section of the shell by a plane through both
//                        points, then corrects it by how far each shot has missed (…Shooting.cpp).
//   NewAlgoGeodesicPtPt  aims at the place where the path round a hole or along the border leaves that border, and goes
//                        on from there (…Aiming.cpp).
// When one way fails the other end shoots. A straight way over the planes and cylinders of the shell (StraightWay.h)
// that is shorter takes the place of what was found. Without any line the other algorithm follows, then shots all
// round. For a line much longer than the chord, or none, shots that turn more freely are tried, too; on a small shell
// wherever they would have gone elsewhere.
// What has hit is cut at the target and lies on the shell as one wire.

#include "VyrTopGeodesicPtPtCx8.h"

#include "GeodesicInitialPath.h"
#include "NormalInShell.h"
#include "PrimitiveFactories.h"
#include "SaveForDebug.h"
#include "StraightWay.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrCellsOf.h"
#include "VyrCreateTopAssemble.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrLoadTimeSwitches.h"
#include "VyrMacroPoint.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrShellGaps.h"
#include "VyrTopJournalTools.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "VyrWithReason.h"

namespace {

// How far the points of a vertex lie apart.
double GetGap(const VyrBody* pointBody) {
  const VyrVertex* const vertex = GetFirstVertex(pointBody);
  const auto* const macro = vertex ? VyrAs<VyrMacroPoint>(vertex->GetPoint()) : nullptr;
  // Stays 0 without a vertex, or when its point is not a macro point.
  double gap = 0.0;
  for (int i = 1; macro && i <= macro->GetNbPoints(); ++i) {
    // Measured from the place of the macro point itself: points 0.002 and 0.003 away from it give
    // 0.003.
    gap = std::max(gap, macro->GetMathPoint().DistanceTo(macro->GetPoint(i)->GetMathPoint()));
  }
  return gap;
}

// The diagonal of the bounding box, 13 for one of 3 by 4 by 12. Search uses it as the limit for a
// straight way when there is still no line.
double GetSize(const VyrBody& shell) {
  VyrMathBox box;
  shell.GetBoundingBox(box);
  return box.GetSize().Norm();
}

// The wire's end carries the place of the point as well.
void CloseSmallGap(const VyrWire& wire, bool atStart, const VyrBody* pointBody) {
  VyrVertex* ends[2];
  wire.GetExtremities(ends[0], ends[1]);
  VyrVertex *const end = ends[atStart ? 0 : 1], *const point = GetFirstVertex(pointBody);
  if (!VyrIsMissing({end, point})) end->JoinPoint(point->GetPoint()->GetPoint(1));
}

}  // namespace

// False while turnsFreely_ is set, so during SearchFreely the ShootAround method goes back to its
// plainer way of shooting.
bool VyrTopGeodesicPtPtCx8::TurnsBetweenMisses(const VyrGeodesicPtPtRun& run) const {
  return !turnsFreely_ &&
         VyrIsAtLevel(run.topData->GetSoftwareConfiguration(), VyrKroVersionLevel_GeodesicPtPt_TurnsBetweenMisses);
}

VyrTopGeodesicPtPtCx8::VyrTopGeodesicPtPtCx8(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* startPoint,
                                             VyrBody* endPoint, VyrBody* shell)
    : VyrTopGeodesicPtPt(factory, topData), startPoint_(startPoint), endPoint_(endPoint), shell_(shell) {}

void VyrTopGeodesicPtPtCx8::RequireDefinitionOfInputAndOutputObjects() {
  for (VyrBody* const point : {startPoint_, endPoint_}) {
    // A missing point is passed over here, because RunOperator answers it with 99.
    if (point) AddInputBody(point, VyrTopCheckJournalInputBody);
  }
  if (shell_) AddInputBody(shell_, VyrTopCheckJournalInputObject);
  VyrTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

// Makes the first shot leave in this direction. `fromEnd` is the index of the origin: 0 shoots
// from the start point, 1 from the end point.
int VyrTopGeodesicPtPtCx8::SetParam(VyrMathVector& direction, double length, int fromEnd) {
  parametersGiven_ = true;
  initialDirection_ = direction;
  length_ = length;
  direction_ = fromEnd;
  return 0;
}

// Gives what the run has found, in the form that SetParam takes for a later run. The direction
// belongs to the origin told by `fromEnd`, so the values must be passed on together.
int VyrTopGeodesicPtPtCx8::GetParam(VyrMathVector& direction, double& length, int& fromEnd) {
  direction = foundDirection_;
  length = length_;
  fromEnd = direction_;
  return 0;
}

// ---- Run

void VyrTopGeodesicPtPtCx8::Forget() {
  // Lets the operator run again without traces of the last result. What SetParam has stored is
  // left alone.
  SetResult(nullptr);
  journal_ = nullptr;
  journalInserted_ = false;
  turnsFreely_ = false;
}

int VyrTopGeodesicPtPtCx8::RunOperator() {
  // Missing input is answered by a return code, whereas failures of the search further down are
  // raised as errors.
  if (VyrIsMissing({startPoint_, endPoint_, GetFactory()})) return 99;
  Forget();
  if (shell_ && shell_->IsPolyhedral()) {
    throw VyrWithReason(VyrTopOpInError("TopOpInLineGeodesicPtPt_ERR_7100"), "the shell is polyhedral");
  }
  SaveForDebug("GeodesicPtPt_Inputs", {shell_, startPoint_, endPoint_});
  // The helper operations work with this data, which is made from the configuration alone; the
  // journal of the result is written separately by BuildJourn.
  VyrTopData silent(GetSoftwareConfiguration());
  if (VyrIsMissing({silent.GetSoftwareConfiguration()})) return 99;
  VyrGeodesicPtPtRun run{GetFactory(), &silent, shell_, GetFactory()->GetResolution()};
  if (VyrIsAtLevel(silent.GetSoftwareConfiguration(), VyrKroVersionLevel_Topo_Journal_Integrity_For_Infra)) {
    // With a resolution of 0.001 and gaps of 0.002 and 0.004 the tolerance becomes 0.005, as a
    // line may pass any of the points of a vertex.
    run.tolerance += std::max(GetGap(startPoint_), GetGap(endPoint_));
  }
  try {
    VyrGeodesicEnd ends[2] = {{startPoint_, nullptr}, {endPoint_, nullptr}};
    VyrScratch<VyrBody> laid[2] = {{run.factory, nullptr}, {run.factory, nullptr}};
    for (const int end : {0, 1}) {
      ends[end].laid = LayDownPointOnShell(run, ends[end].point);
      // When the point comes back itself it is the caller's input and must not be held as a
      // scratch body.
      if (ends[end].laid != ends[end].point) laid[end].Replace(ends[end].laid);
    }
    CheckPointsAreDistinct(run, startPoint_, endPoint_);

    double distance = 0.0;
    VyrScratch<VyrBody> result(run.factory, SolveOverGaps(run, ends, distance));
    // A line shot from the end point runs backwards; the result has to run from start to end.
    if (direction_ == 1) result.Replace(ReverseWires(run, result.Get()));
    VyrLaidBody onShell(run, result.Get(), shell_);
    onShell.Require();
    // Keep is called in either case, so that from here on `result` alone holds the body.
    if (onShell.Keep() != result.Get()) result.Replace(onShell.Get());
    VyrWire* const wire = GetFirstWire(result.Get());
    if (!wire) throw VyrTopOpIntError(0, "TopOpInNull");
    // Below a tenth of the tolerance Cut has split at the target itself and nothing is left to
    // close. With tolerance 0.001, a miss of 0.0004 is joined and one of 0.00005 is not.
    if (distance > 0.1 * run.tolerance && distance < run.tolerance) {
      TraceGeodesic("GeodesicPtPt->Small gap between line and end point");
      // The gap lies at the target. For a line from the end point that is the start point, which
      // after the reversal is where the wire begins.
      CloseSmallGap(*wire, direction_ == 1, ends[direction_ == 1 ? 0 : 1].point);
    }
    // From here on length_ is the true length of the result, which GetParam hands out.
    length_ = ComputeLengthWire(&silent, wire);
    TraceGeodesic("GeodesicPtPt-> Longueur de la geodesique = ", length_);
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
    BuildJourn(*journal, result.Get());
    // Kept until GetResult is asked for the result, which then inserts it.
    journal_ = journal;
    SetResult(result.Keep());
  } catch (const VyrError& error) {
    VyrTopOpErrorConverter(error)->Raise();
  }
  return 0;
}

// Solves once with the tolerance as it is and, if that fails, once more with the gap in the shell
// under the points added. A second failure goes to the caller.
VyrBody* VyrTopGeodesicPtPtCx8::SolveOverGaps(VyrGeodesicPtPtRun& run, const VyrGeodesicEnd (&ends)[2],
                                              double& distance) {
  // Solve changes these four members on its way, so the second attempt needs them back as they
  // were given.
  const bool wereGiven = parametersGiven_;
  const VyrMathVector direction = initialDirection_;
  const double length = length_;
  const int from = direction_;
  nearestShot_ = VyrMathInfinite;
  try {
    return Solve(run, ends, distance);
  } catch (const VyrTopOpInError&) {
    double gap = 0;
    for (const VyrGeodesicEnd& end : ends) gap = std::max(gap, VyrGetGapUnder(GetFirstVertex(end.laid), shell_));
    // Lines that all pass farther away will do so again.
    const bool isFar = TurnsBetweenMisses(run) && nearestShot_ < VyrMathInfinite && nearestShot_ > run.tolerance + gap;
    // Without a gap above the resolution a second attempt would gain nothing. With tolerance 0.001
    // and gap 0.01, a nearest miss of 0.5 is beyond 0.011 and ends the search, too.
    if (gap <= run.factory->GetResolution() || isFar) throw;
    // `run` is the caller's own, so RunOperator closes the small gap by the wider tolerance as
    // well.
    run.tolerance += gap;
    // What the first attempt has stored must not be used with the new tolerance.
    run.paths.clear();
  }
  parametersGiven_ = wereGiven;
  initialDirection_ = direction;
  length_ = length;
  direction_ = from;
  return Solve(run, ends, distance);
}

// Takes over `other` if it is shorter than the line held. Origin and direction are read from `op`,
// so the call must come before another shot changes them.
void VyrTopGeodesicPtPtCx8::Line::TakeShorter(const VyrGeodesicPtPtRun& run, VyrBody* other, double distanceOfOther,
                                              const VyrTopGeodesicPtPtCx8& op) {
  VyrScratch<VyrBody> held(run.factory, other);
  const double own = other ? ComputeLengthWire(run.topData, other->GetDomain(1)) : VyrMathInfinite;
  // Null counts as infinitely long and is turned away here; of two equally long lines the first
  // stays.
  if (own >= length) return;
  body.Replace(held.Keep());
  length = own;
  distance = distanceOfOther;
  direction = op.foundDirection_;
  origin = op.direction_;
  if (op.crossedGaps_) crossedGaps = *op.crossedGaps_;
}

// Moves the body out of `other`, which afterwards no longer holds a line although its length still
// stands.
void VyrTopGeodesicPtPtCx8::Line::TakeShorter(Line& other) {
  if (other.length >= length) return;
  body.Replace(other.body.Keep());
  length = other.length;
  distance = other.distance;
  crossedGaps = other.crossedGaps;
  direction = other.direction;
  origin = other.origin;
}

// Searches in the usual way first, then with freely turning shots if the line seems too long or
// none was found. The best line is gathered in `best`, and the members are set from it at the end.
// If both ways fail, the first error leaves the method.
VyrBody* VyrTopGeodesicPtPtCx8::Solve(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd (&ends)[2],
                                      double& distance) {
  constexpr double kLong = 1.15, kClose = 1e-4;
  constexpr int kFewFaces = 12;
  Line best{{run.factory, nullptr}};
  const VyrMathPoint from = GetFirstVertex(ends[0].point)->GetMathPoint(),
                     to = GetFirstVertex(ends[1].point)->GetMathPoint();
  const double chord = from.DistanceTo(to);
  // A given direction is not to be replaced, and the parts of a line through corners are kept to
  // the usual search.
  const auto mayTurnFreely = [&] { return TurnsBetweenMisses(run) && !parametersGiven_ && !isPart_; };
  try {
    const bool mayMiss = Search(run, ends, chord, best);
    const bool leaps = wouldLeap_ && shell_->GetNbCells(2) <= kFewFaces;  // on large shells it takes too long
    // With a chord of 100 a line of 110 is good enough, being below 115. Where shots would have
    // leapt on a small shell, anything longer than the chord plus the tolerance is tried again,
    // unless it runs straight.
    const bool mayBeLonger =
        best.length > (leaps ? chord + run.tolerance : kLong * chord) && !RunsStraight(shell_, from, to, best.length);
    if (mayBeLonger && mayTurnFreely()) SearchFreely(run, ends, mayMiss || leaps, best);
  } catch (const VyrTopOpInError&) {
    if (!mayTurnFreely()) throw;
    // Shots all round take long: where none has come close, others will not either. Without a path there are few.
    const bool mayMiss = !initialPathFound_ || nearestShot_ < kClose * chord;
    // With a chord of 100 the limit is 0.01: after a nearest miss of 0.02 only the section is
    // tried again, not all directions.
    SearchFreely(run, ends, mayMiss, best);
    // SearchFreely swallows its own failure, so this passes on the error of the first search.
    if (!best.body.Get()) throw;
  }
  // Later attempts have overwritten the members; they must tell of the line that is returned.
  // direction_ also has to be right before it is used as an index below.
  distance = best.distance;
  foundDirection_ = best.direction;
  direction_ = best.origin;
  // A shot may have been given a direction that leans out of the face on which it has left.
  constexpr double kLean = 1e-3;
  // Starts as the direction of the shot, and replaces it only if the difference is above 0.001,
  // about 0.06 degrees between unit vectors.
  VyrMathVector own = best.direction;
  ComputeTangentOfWire(run, GetFirstWire(best.body.Get()), ends[direction_].point, ends[1 - direction_].point, own);
  if ((own - best.direction).Norm() > kLean) foundDirection_ = own;
  if (crossedGaps_) *crossedGaps_ = best.crossedGaps;
  return best.body.Keep();
}

// Goes from the cheap ways to the costly ones and stops once the line is short enough against the
// chord. Returns whether shots all round are worth trying in SearchFreely; throws through
// ShootAround if there is no line at all.
bool VyrTopGeodesicPtPtCx8::Search(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd (&ends)[2], double chord,
                                   Line& best) {
  wouldLeap_ = false;
  ShootAlongSection(run, ends, best);
  // A given line stays.
  const bool isHit = best.body.Get();
  wouldLeap_ |= !isHit;
  // ShootAlongSection clears parametersGiven_ when the given direction misses, so if it is still
  // set the given line has hit.
  if (isHit && parametersGiven_) return false;
  // For a chord of 10, a line up to 15 is accepted, edges are followed up to 30 and straight ways
  // up to 40; a line above 30 from ShootAround asks for a further search.
  constexpr double kFar = 1.5, kFarther = 3, kVeryFar = 4;
  ShootStraight(run, ends, best, kVeryFar * chord);
  // Lines that lead far round may be longer than one that follows the foot of a boss for a while.
  if (best.length > kFar * chord) ShootAlongEdges(run, ends, best, 2 * kFar * chord);
  // Between points that lie close together the chord is too small a measure for a way round the
  // shell.
  if (!best.body.Get()) ShootStraight(run, ends, best, GetSize(*shell_));
  // Without a line the length is infinite, so ShootAround is reached.
  if (isHit || best.length <= kFar * chord) return isHit;
  ShootAround(run, ends, best);
  return best.length > kFarther * chord;
}

// Repeats the search with turnsFreely_ set, into a line of its own, so that `best` changes only if
// the new one is shorter. The length and origin of the earlier search are put back at the end.
void VyrTopGeodesicPtPtCx8::SearchFreely(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd (&ends)[2], bool allRound,
                                         Line& best) {
  const double length = length_;
  // Starts from the start point, whichever end the search before has stopped at.
  const int from = std::exchange(direction_, 0);
  Line line{{run.factory, nullptr}};
  turnsFreely_ = true;
  try {
    ShootAlongSection(run, ends, line);
    length_ = length;  // as far as before, when there is no path to tell
    if (allRound && !line.body.Get()) ShootAround(run, ends, line);
  } catch (const VyrTopOpInError& error) {
    // Not passed on, because `best` may already hold a line and the members below must be
    // restored.
    TraceGeodesic(error.what());
  }
  turnsFreely_ = false;
  best.TakeShorter(line);
  length_ = length;
  direction_ = from;
}

// Shoots from the given origin and, if that misses, from the other end. A given direction that
// misses is dropped first and the start point shoots along the section instead. A hit goes into
// `best`; finding none is not an error here.
void VyrTopGeodesicPtPtCx8::ShootAlongSection(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd (&ends)[2],
                                              Line& best) {
  VyrGeodesicShot shot;
  const auto shootFrom = [&](int origin) {
    shot = {};
    // Set afresh before each shot, since hasMissed would otherwise judge by the one before.
    initialPathFound_ = converged_ = true;
    AlgoGeodesicPtPt(run, ends[origin], ends[1 - origin], shot, parametersGiven_);
  };
  const auto hasMissed = [&] { return !initialPathFound_ || shot.distance > run.tolerance || !converged_; };
  // The target may have moved since the given line was found.
  if (parametersGiven_) AddSpareLength(run);
  if (direction_ == 0 || direction_ == 1) {
    shootFrom(direction_);
    // The exchange runs only after a miss: it tells whether a direction was given and at the same
    // time makes the next shot do without it.
    if (hasMissed() && std::exchange(parametersGiven_, false)) shootFrom(direction_ = 0);
    if (hasMissed()) {
      TraceGeodesic("GeodesicPtPt->DIVERGENCE dans le sens ", direction_);
      TraceGeodesic("GeodesicPtPt->Tentative dans l'autre sens");
      direction_ = 1;
      shootFrom(1);
    }
  }
  // Up to the target.
  const auto takeHit = [&](int origin) {
    if (!shot.nearest || shot.distance >= run.tolerance) return;
    TraceGeodesic("GeodesicPtPt->La meilleure solution trouvee est a : ", shot.distance);
    const VyrMathPoint start = GetFirstVertex(ends[origin].point)->GetMathPoint();
    // The nearest place is the origin itself, so the line would have no length. That is an error
    // only while there is no other line.
    if (shot.nearest->Get()->GetMathPoint().DistanceTo(start) < 0.1 * run.tolerance) {
      TraceGeodesic("GeodesicPtPt->Solution en extremite");
      if (best.body.Get()) return;
      throw VyrTopOpInError("TopOpInLineGeodesicPtPt_ERR_7100");
    }
    const double distance = shot.distance;
    if (VyrBody* const piece = Cut(run, ends[origin], ends[1 - origin], shot)) {
      return best.TakeShorter(run, piece, distance, *this);
    }
    // A line that could not be cut may already end at the target; then it is taken whole, provided
    // its last vertex is within the tolerance.
    const VyrWire& line = *GetFirstWire(shot.line->Get());
    const VyrMathPoint end = line.GetVertex(line.GetNbCells())->GetMathPoint();
    const bool isThere = end.DistanceTo(GetFirstVertex(ends[1 - origin].point)->GetMathPoint()) < run.tolerance;
    if (isThere) best.TakeShorter(run, shot.line->Keep(), distance, *this);
  };
  takeHit(direction_ == 0 ? 0 : 1);
  // The path from which it started can be made shorter until it is a geodesic: one that is longer leads elsewhere.
  if (best.body.Get() && direction_ == 0 && !parametersGiven_ && best.length > pathLength_ + run.tolerance) {
    // takeHit stores direction_ with the line, so it has to name the end that shoots. The first
    // line stays unless this one is shorter.
    direction_ = 1;
    shootFrom(1);
    takeHit(1);
  }
}

// Shoots from the end named by direction_, as if `direction` had been given through SetParam.
// Returns the line cut at the target, or null for a miss; `distance` is set in both cases.
VyrBody* VyrTopGeodesicPtPtCx8::ShootTowards(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd (&ends)[2],
                                             const VyrMathVector& direction, double& distance) {
  // Lent for this one shot and put back after it, so that callers can try many directions without
  // losing their own.
  const bool wereGiven = std::exchange(parametersGiven_, true);
  const VyrMathVector initialDirection = std::exchange(initialDirection_, direction);
  VyrGeodesicShot shot;
  initialPathFound_ = converged_ = true;
  AlgoGeodesicPtPt(run, ends[direction_], ends[1 - direction_], shot);
  distance = shot.distance;
  parametersGiven_ = wereGiven;
  initialDirection_ = initialDirection;
  const bool isHit = shot.nearest && distance < run.tolerance;
  return isHit ? Cut(run, ends[direction_], ends[1 - direction_], shot) : nullptr;
}

// Like ShootTowards, but starts at the face and place of the ray, with the normal taken there.
// `distance` is written only on a hit.
VyrBody* VyrTopGeodesicPtPtCx8::ShootAlong(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd (&ends)[2],
                                           const GeodesicFan::Ray& ray, double& distance) {
  const VyrMathVector initialDirection = std::exchange(initialDirection_, ray.direction);
  std::optional<VyrGeodesicShot> shot =
      AlgoNewton(run, ends[direction_], ends[1 - direction_], EvalNormalInShell(run.shell, ray.face, ray.at),
                 {ray.face, ray.at}, false);
  initialDirection_ = initialDirection;
  if (!shot || !shot->nearest || shot->distance >= run.tolerance) return nullptr;
  distance = shot->distance;
  return Cut(run, ends[direction_], ends[1 - direction_], *shot);
}

void VyrTopGeodesicPtPtCx8::ShootStraight(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd (&ends)[2], Line& best,
                                          double longest) {
  for (const bool alongBorders : {false, true}) {
    if (alongBorders && isPart_) return;
    // Worked out again for each round, so a way along borders must beat what the first round has
    // found. With a best of 50 and a limit of 40 the bound is 40.
    const double shorter = std::min(best.length - run.tolerance, longest);
    Follow(run, ends, FindStraightWay(run, ends[0], ends[1], shorter, alongBorders), best);
  }
}

// Turns a way into a real line: through its corners piece by piece, or by shots from either end
// when it has none.
void VyrTopGeodesicPtPtCx8::Follow(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd (&ends)[2],
                                   const StraightWay& way, Line& best) {
  if (way.length >= best.length) return;
  if (!way.corners.empty()) {
    direction_ = 0;
    VyrScratch<VyrBody> line(run.factory, GoThrough(run, ends, way.corners));
    // Where a part has found another way the line would bend.
    const double allowed = 2 * run.tolerance * (way.corners.size() + 1);
    // Each part may add its share of error: two corners make three parts and, at tolerance 0.001,
    // allow a difference of 0.006.
    if (!line.Get() || std::abs(ComputeLengthWire(run.topData, line.Get()->GetDomain(1)) - way.length) > allowed)
      return;
    return best.TakeShorter(run, line.Keep(), 0, *this);
  }
  // The second end shoots only if the first has not brought a line about as short as the way. The
  // member itself counts, because ShootTowards reads the origin from it.
  for (direction_ = 0; direction_ <= 1 && best.length > way.length + run.tolerance; ++direction_) {
    length_ = way.length;
    AddSpareLength(run);
    double distance = 0;
    VyrBody* const line = ShootTowards(run, ends, way.directions[direction_], distance);
    best.TakeShorter(run, line, distance, *this);
  }
}

// Tries the directions found along the edges from both ends, without stopping at the first hit,
// since a later one may be shorter.
void VyrTopGeodesicPtPtCx8::ShootAlongEdges(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd (&ends)[2], Line& best,
                                            double longest) {
  for (direction_ = 0; direction_ <= 1; ++direction_) {
    // Set again for each end: a line longer than the best so far would be of no use.
    length_ = std::min(best.length, longest);
    for (const VyrMathVector& direction : LookAlongEdges(run, ends[direction_], ends[1 - direction_])) {
      double distance = 0;
      VyrBody* const line = ShootTowards(run, ends, direction, distance);
      best.TakeShorter(run, line, distance, *this);
    }
  }
}

// First lets NewAlgoGeodesicPtPt find a direction for each end, then shoots in all directions from
// each. It returns with a line in `best` or throws.
void VyrTopGeodesicPtPtCx8::ShootAround(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd (&ends)[2], Line& best) {
  double distance = 1;
  const auto aim = [&](const VyrMathVector& direction) {
    VyrBody* const line = ShootTowards(run, ends, direction, distance);
    best.TakeShorter(run, line, distance, *this);
    return line != nullptr;
  };
  // Another first direction for each end.
  bool hasPath = false;
  for (direction_ = 0;; direction_ = 1) {
    TraceGeodesic(direction_ ? "GeodesicPtPt->Nouvelle Methode sens Fin->Orig"
                             : "GeodesicPtPt->Nouvelle Methode sens Orig->Fin");
    initialPathFound_ = true;
    distance = 1.0;
    // Cleared on newer levels so that a direction left from before is not mistaken for a new one,
    // and put back if none comes.
    const VyrMathVector known = foundDirection_;
    if (TurnsBetweenMisses(run)) foundDirection_ = {};
    NewAlgoGeodesicPtPt(run, ends[direction_], ends[1 - direction_], distance);
    hasPath |= initialPathFound_;
    if (foundDirection_.Norm() <= run.factory->GetTolerance().GetSmallLength()) {
      foundDirection_ = known;  // from there a line was looked for already
    } else if (aim(foundDirection_)) {
      return;
    }
    // Left by hand, so that direction_ does not run past the last end.
    if (direction_ == 1) break;
  }

  // All round, and farther.
  const double pathLength = length_;
  // A path of 10 lets the shots run as far as 15, for a geodesic may lead farther round than the
  // rough path.
  length_ *= 1.5;
  // Without a path from either end there is no length to shoot by, and the rays are left out.
  for (direction_ = 0; hasPath && direction_ <= 1; ++direction_) {
    for (const GeodesicFan::Ray& ray : LookAround(run, ends[direction_], ends[1 - direction_])) {
      // Here the first hit ends the search, while ShootAlong below tries every ray of this end and
      // keeps the shortest line.
      if (!TurnsBetweenMisses(run)) {
        if (aim(ray.direction)) return;
        continue;
      }
      VyrBody* const line = ShootAlong(run, ends, ray, distance);
      best.TakeShorter(run, line, distance, *this);
    }
    // The other end has its turn only if this one has hit nothing.
    if (best.body.Get()) return;
  }
  if (best.body.Get()) return;
  direction_ = 1;
  length_ = pathLength;
  TraceGeodesic(hasPath ? "GeodesicPtPt->No Solution Found" : "GeodesicPtPt->No Init found");
  // Two errors tell the cases apart: 7101 when no path was found to start from, 7100 when there
  // was one but no shot has hit.
  if (!hasPath) throw VyrTopOpInError("TopOpInLineGeodesicPtPt_ERR_7101");
  throw VyrWithReason(VyrTopOpInError("TopOpInLineGeodesicPtPt_ERR_7100"),
                      "no straightest line that stays on the shell joins the points");
}

// Runs an operator of its own for each stretch between neighbouring corners and joins the results.
// Two corners make three parts. If any of them fails the whole way is given up with null.
VyrBody* VyrTopGeodesicPtPtCx8::GoThrough(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd (&ends)[2],
                                          const std::vector<VyrMathPoint>& corners) {
  std::vector<std::unique_ptr<VyrScratch<VyrBody>>> held;
  const auto hold = [&](VyrBody* body) {
    // Holds vertices and parts until the joined line is made, also when an error ends the loop
    // early.
    held.push_back(std::make_unique<VyrScratch<VyrBody>>(run.factory, body));
    return body;
  };
  try {
    VyrListPtrVyrBody parts;
    VyrBody* from = ends[0].point;
    for (std::size_t i = 0; i <= corners.size(); ++i) {
      VyrBody* to = ends[1].point;
      if (i < corners.size()) {
        VyrPoint* const corner = run.factory->CreateCartesianPoint(corners[i]);
        to = hold(VyrCreateVertex(run.factory, run.topData, corner));
      }
      VyrTopGeodesicPtPtCx8 part(run.factory, run.topData, from, to, shell_);
      // Set before Run: it keeps the part from going along borders and from turning freely.
      part.isPart_ = true;
      part.Run();
      parts.Append(hold(part.GetResult()));
      // The whole line leaves the start point in the direction of its first part.
      if (i == 0) foundDirection_ = part.foundDirection_;
      from = to;
    }
    const std::unique_ptr<VyrHybAssemble> op(VyrCreateTopAssemble(run.factory, run.topData, &parts));
    op->Run();
    // The joined wire may run either way, but callers count on it leaving the start point.
    return OrientFromPoint(run, op->GetResult(), ends[0].point);
  } catch (const VyrError& error) {
    TraceGeodesic(error.what());
    return nullptr;
  }
}

// Shortens the shot to the piece between origin and target. A null result is possible, and
// ShootAlongSection then looks at the uncut line.
VyrBody* VyrTopGeodesicPtPtCx8::Cut(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd& origin,
                                    const VyrGeodesicEnd& target, VyrGeodesicShot& shot) const {
  // Below a tenth of the tolerance the laid point itself can split the line; farther off, a vertex
  // is made at the nearest place on the line.
  if (shot.distance < 0.1 * run.tolerance) return SplitGeodesic(run, origin.point, target.laid, shot.line->Get());
  // Keep gives the point over to the new vertex, so the shot no longer holds it.
  const VyrScratch<VyrBody> vertex(run.factory, VyrCreateVertex(run.factory, run.topData, shot.nearest->Keep()));
  return SplitGeodesic(run, origin.point, vertex.Get(), shot.line->Get());
}

// ---- Result

void VyrTopGeodesicPtPtCx8::BuildJourn(VyrKroJournalList& journal, VyrBody* result) const {
  VyrVertex* ends[2];
  result->GetDomain(1)->GetExtremities(ends[0], ends[1]);
  for (const int end : {0, 1}) {
    // The start vertex is marked 1 and the end vertex 2, which relies on the result running from
    // start to end.
    if (ends[end]) journal.ReportCreation({}, ends[end], new VyrKroJournalInfo(end + 1));
  }
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(result)) {
    VyrListPtrVyrCell carriers;
    edge->GetLyingOnCells(shell_, carriers);
    // Made of a border edge alone, it would pass for what has become of that edge.
    if (carriers.Size() == 1 && carriers[1]->GetDimension() == 1) carriers[1]->GetBoundedCells(shell_, carriers);
    // Each edge is reported as created from the cells of the shell on which it lies.
    journal.ReportCreation(VyrListPtrVyrGeometry(carriers), edge);
  }
  VyrTopJournalTools tools(&journal, result);
  tools.AddInputBody(shell_);
  tools.ReplaceOperandes();
  if (VyrGetLoadTimeSwitches().debugGeodesicPtPtOp) journal.Dump(VyrKroOutput::GetOut());
}

// Also hands over the journal kept by RunOperator, into the given one or else the operator's own.
// It goes into one of them and only once, until Forget clears the flag for another run.
VyrBody* VyrTopGeodesicPtPtCx8::GetResult(VyrKroJournalList* journal) {
  VyrBody* const result = VyrTopOperator::GetResult();
  for (VyrKroJournalList* const into : {journal, GetJournal()}) {
    if (!into || !journal_ || journalInserted_) continue;
    into->InsertJournal(journal_.get());
    journalInserted_ = true;
  }
  return result;
}

/*
 * Computes the least distance between two bodies from rough starting pairs that are then refined.
 * Run checks the bodies, meshes the finite ones and lets CalculateGenMinDistance collect
 * candidates from the meshes; each chosen candidate goes through a numerical convergence and then
 * a search between its two faces. Two infinite bodies skip the meshes and go straight to the body
 * driver. The members isInfinite_ and meshes_ must be filled by Run before the calculation reads
 * them. Run answers 0 with a result set and 1 without, and throws for bodies it does not handle.
 */
#include "VyrDistanceMinBodyBodyR17Driver.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "BodiesFromCells.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDistanceBodyBodyConvergeGen.h"
#include "VyrDistanceInitCandidates.h"
#include "VyrDistanceMinBodyBodyDriver.h"
#include "VyrDistanceR17Trace.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrPlane.h"
#include "VyrScratch.h"
#include "VyrStatus.h"
#include "VyrTopoEvalKro.h"

namespace {

// Capacity of the first candidate lists; the further searches take theirs from GetCapacity.
constexpr int kUsualCandidates = 20;

// Without debugging support the environment is not read and each switch is 0, so tests for 0 take
// the usual path and tests for 1 stay off.
int GetSwitch(const char* name) {
  return VyrKroDebugAvailable() ? VyrMathDebug::_integerGetEnv(name) : 0;
}

// Of a further search.
int GetCapacity(const char* name) {
  // An unset switch reads as 0 and gives 5; a value of 8 gives 8.
  constexpr int kDefault = 5;
  const int wanted = GetSwitch(name);
  return wanted == 0 ? kDefault : wanted;
}

// One plane or one line.
bool IsSimple(const VyrBody& body) {
  // These lists count from 1, so index 1 is the single element that the size test has just
  // confirmed. Bodies of other dimensions than 1 and 2 are not simple.
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(&body);
  const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(&body);
  if (body.GetDimension() == 2) return faces.Size() == 1 && VyrAs<VyrPlane>(faces[1]->GetBasicSurface());
  return body.GetDimension() == 1 && edges.Size() == 1 && edges[1]->GetCurve() && edges[1]->GetCurve()->IsStraight();
}

bool IsSound(const VyrBody& body) {
  return body.IsHomogeneous() && body.IsManifold();
}

// Both callers stand outside the try blocks of this driver, so the error leaves Run instead of
// becoming the answer 1.
[[noreturn]] void Refuse() {
  throw VyrTopOpIntError(14, "TopOpIntNotImplemented");
}

}  // namespace

VyrDistanceMinBodyBodyR17Driver::VyrDistanceMinBodyBodyR17Driver(VyrGeoFactory* factory, VyrTopData* topData,
                                                                 VyrBody* body1, VyrBody* body2,
                                                                 const VyrMathPoint& referencePoint)
    : VyrDistanceBodyBody17DriverBase(factory, topData, body1, body2), referencePoint_(referencePoint) {}

int VyrDistanceMinBodyBodyR17Driver::Run() {
  if (VyrIsMissing({GetFactory(), bodies_[0], bodies_[1]}) || !ownTopData_) return 1;
  for (int side : {0, 1}) isInfinite_[side] = bodies_[side]->IsInfinite();
  // Comes before the test of dimensions, so two infinite lines are accepted here although bodies
  // below dimension 2 are refused further down.
  if (isInfinite_[0] && isInfinite_[1]) return CalculateGenMinDistanceInfiniteInfinite() ? 0 : 1;
  for (const VyrBody* const body : bodies_) {
    if (body->GetDimension() < 2 || !IsSound(*body)) Refuse();
  }
  const VyrDistanceR17Trace trace;
  for (int side : {0, 1}) {
    if (isInfinite_[side]) {
      // An infinite body is not tessellated; its mesh gets just a length, and
      // CalculateGenMinDistance treats it separately.
      meshes_[side].SetTessellationLength(GetFactory()->GetResolution());
    } else {
      meshes_[side].Tessellate();
    }
  }
  trace.PrintTimes("Tessellate              computation");
  return CalculateGenMinDistance() ? 0 : 1;
}

bool VyrDistanceMinBodyBodyR17Driver::CalculateGenMinDistanceInfiniteInfinite() {
  VyrDistanceR17Trace::PrintTitle("CalculateGenMinDistanceInfiniteInfinite");
  const VyrDistanceR17Trace trace;
  for (const VyrBody* const body : bodies_) {
    if (!IsSound(*body) || !IsSimple(*body)) Refuse();
  }
  VyrDistanceMinBodyBodyDriver formulas(GetFactory(), &*ownTopData_, false);
  // Has to be set before RunOnBodies, which builds the kernels that receive the point.
  formulas.SetInitialPoint(referencePoint_);
  std::unique_ptr<VyrDistanceDriverResult> result;
  const bool isFound = formulas.RunOnBodies(bodies_[0], bodies_[1], result) == S_OK;
  if (isFound) SetResult(*result);
  trace.PrintTimes("ExactProcessInfiniteInfinite computation");
  return isFound;
}

bool VyrDistanceMinBodyBodyR17Driver::CalculateGenMinDistance() {
  VyrDistanceR17Trace::PrintTitle("CalculateGenMinDistance");
  const VyrDistanceR17Trace trace;
  const double resolution = GetFactory()->GetResolution();
  // At most one body is infinite here, since Run sends two infinite ones elsewhere.
  const bool areFinite = !isInfinite_[0] && !isInfinite_[1];
  VyrDistanceDriverResult best = MakeEmptyResult();
  try {
    // Has the greatest capacity because it gathers the lists found below, main and extra ones
    // alike.
    VyrDistanceInitCandidates candidates(VyrDistanceInitCandidates::kMaxCapacity);
    if (!areFinite) {
      VyrDistanceInitCandidates found(kUsualCandidates);
      if (!CalculateGenMinDistanceDiscreteInfinitePlanePt(found)) return false;
      candidates.AppendCandidates(found, found.Size());
    } else if (GetSwitch("DWQ_DISABLE_PTPT_INITS") == 0) {
      VyrDistanceInitCandidatesPair found(kUsualCandidates, GetSwitch("DWQ_MaxExtraInits"));
      if (!CalculateGenMinDistanceDiscretePtPt(found)) return false;
      candidates.AppendCandidates(found.main, found.main.Size());
      candidates.AppendCandidates(found.extra, found.extra.Size());
    }
    // Puts the nearest candidate first, which the contact case below takes as candidates[0] and
    // which lets ConvergeCandidates lower its bound early.
    candidates.SortCandidates();
    const double squaredStart = candidates.GetBestSquaredDistance(), start = std::sqrt(squaredStart);
    // A start below the resolution is already contact, so its mesh points are taken as the answer
    // without refinement.
    if (start < resolution) {
      const VyrDistanceInitCandidate& contact = candidates[0];
      best = VyrDistanceDriverResult(start, contact.cells[0], contact.cells[1], true, contact.points[0],
                                     contact.points[1], &GetFactory()->GetTolerance(), GetFactory(), true, true);
    } else {
      // Mesh distances may be off by the tolerance, so a pair slightly farther on the mesh can
      // still converge to the nearest place. With a start of 10 and a tolerance of 0.5, candidates
      // up to 10.5 are tried.
      best = ConvergeCandidates(candidates, start + GetMeshTolerance());
      const auto improve = [&](auto compute) {
        // Further starts are sought just for two finite bodies that do not touch yet. As best is
        // captured by reference, the second call sees what the first one improved.
        if (!areFinite || best.distance <= resolution) return;
        // The first value is the refined distance so far, the second the squared distance of the
        // first mesh start.
        VyrDistanceDriverResult other = (this->*compute)(best.distance, squaredStart);
        if (VyrDistanceCompareCandidates(other, best)) best = std::move(other);
      };
      if (GetSwitch("DWQ_ENABLE_EXTRA_TRITRI_INITS") == 1) {
        improve(&VyrDistanceMinBodyBodyR17Driver::ComputeTriTriInits);
      }
      if (GetSwitch("DWQ_DISABLE_PTTRI_INITS") == 0 &&
          VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_DistanceBodyBody_AdditionalInits)) {
        improve(&VyrDistanceMinBodyBodyR17Driver::ComputePtTriInits);
      }
    }
  } catch (const VyrError&) {
    // An error discards what was found before it as well, so Run then answers 1.
    best = MakeEmptyResult();
  }
  const bool isFound = best.cells[0] && best.cells[1];
  if (isFound) SetResult(best);
  trace.PrintTimes("ExactProcess            computation");
  return isFound;
}

VyrDistanceDriverResult VyrDistanceMinBodyBodyR17Driver::MakeEmptyResult() const {
  return VyrDistanceDriverResult(&GetFactory()->GetTolerance(), GetFactory(), true, true);
}

VyrDistanceDriverResult VyrDistanceMinBodyBodyR17Driver::ConvergeCandidates(const VyrDistanceInitCandidates& candidates,
                                                                            double upperBound) {
  // Starts empty, so if no candidate converges the caller gets a result without cells.
  VyrDistanceDriverResult best = MakeEmptyResult();
  std::set<std::pair<const VyrCell*, const VyrCell*>> known;  // each pair of faces is searched wholly
  for (int i = 0; i < candidates.Size() && best.distance > GetFactory()->GetResolution(); ++i) {
    // The bound is plain and the candidate squared: with a bound of 10.5, a candidate at 121
    // exceeds 110.25 and is skipped. This test comes first, so a skipped candidate does not mark
    // its faces as known.
    if (candidates[i].squaredDistance > upperBound * upperBound) continue;
    if (!known.emplace(candidates[i].cells[0], candidates[i].cells[1]).second) continue;
    VyrDistanceDriverResult found = ConvergeCandidate(candidates[i]);
    // Of equally near results the earlier one stays.
    if (found.distance >= best.distance) continue;
    best = std::move(found);
    // The minimum lets the bound shrink but not grow: from 10.5, a result at 9.8 with a tolerance
    // of 0.5 gives 10.3, while one at 10.2 leaves 10.5.
    upperBound = std::min(upperBound, best.distance + GetMeshTolerance());
  }
  return best;
}

VyrDistanceDriverResult VyrDistanceMinBodyBodyR17Driver::ConvergeCandidate(const VyrDistanceInitCandidate& candidate) {
  VyrDistanceDriverResult result = MakeEmptyResult();
  // Unchecked casts: the cells of a candidate must be faces.
  VyrFace* const faces[2] = {static_cast<VyrFace*>(candidate.cells[0]), static_cast<VyrFace*>(candidate.cells[1])};
  VyrTopoEvalKro evaluators[2] = {{faces[0], GetFactory(), &*ownTopData_, true},
                                  {faces[1], GetFactory(), &*ownTopData_, true}};
  VyrTopoParam* params[2];
  // Each parameter comes from the evaluator of its own side, and the refinement below uses both
  // together, so the evaluators have to live as long as it does.
  for (int side : {0, 1}) params[side] = evaluators[side].CreateFaceParam(faces[side], candidate.params[side]);
  try {
    VyrDistanceBodyBodyConvergeGen refinement(&evaluators[0], &evaluators[1], candidate.points[0], candidate.points[1],
                                              GetFactory(), &*ownTopData_, params[0], params[1]);
    refinement.Run();
    VyrMathPoint points[2];
    VyrCell* cells[2] = {};
    const double distance = refinement.GetBestPointsAndCells(points[0], points[1], cells[0], cells[1]);
    // A negative distance or a missing cell means that no place was found, and the empty result
    // goes back.
    if (distance < 0 || !cells[0] || !cells[1]) return result;
    result = VyrDistanceDriverResult(distance, cells[0], cells[1], true, points[0], points[1],
                                     &GetFactory()->GetTolerance(), GetFactory(), true, true);
    // Result is set before this call, so an error in the finer search still leaves the converged
    // place as the answer. Contact needs no finer search.
    if (distance > GetFactory()->GetResolution()) FineMinDistanceConvergence(faces[0], faces[1], result);
  } catch (const VyrError&) {
    // Other candidates may lead to an answer.
  }
  return result;
}

// Wraps each face in a temporary body of its own, so the body driver measures just these two faces
// with their edges and vertices.
void VyrDistanceMinBodyBodyR17Driver::FineMinDistanceConvergence(VyrFace* face1, VyrFace* face2,
                                                                 VyrDistanceDriverResult& result) {
  const VyrDistanceR17Trace trace;
  const VyrScratch<VyrBody> body1(GetFactory(), CreateBodyMonoShellMonoFace(face1, GetFactory(), nullptr, 0));
  const VyrScratch<VyrBody> body2(GetFactory(), CreateBodyMonoShellMonoFace(face2, GetFactory(), nullptr, 0));
  if (VyrIsMissing({body1.Get(), body2.Get()})) return;
  VyrDistanceMinBodyBodyDriver search(GetFactory(), &*ownTopData_, false);
  // Limits the search to places nearer than the converged one: from a distance of 2 the bound is
  // 4. If nothing lies below it, the status is not S_OK and the result stays as it was.
  search.SetSquaredBound(result.distance * result.distance);
  std::unique_ptr<VyrDistanceDriverResult> found;
  if (search.RunOnBodies(body1.Get(), body2.Get(), found) == S_OK) result = std::move(*found);
  trace.PrintTimes("FineMinDistanceConvergence computation");
}

// The capacity limits how many triangle pairs are kept as starts. The bound for converging them is
// the refined distance plus the mesh tolerance, not the first mesh distance.
VyrDistanceDriverResult VyrDistanceMinBodyBodyR17Driver::ComputeTriTriInits(double distance, double squaredDistance) {
  VyrDistanceInitCandidates candidates(GetCapacity("DWQ_MaxTriTriInits"));
  if (!CalculateGenMinDistanceDiscreteTriTri(candidates, distance, squaredDistance)) return MakeEmptyResult();
  return ConvergeCandidates(candidates, distance + GetMeshTolerance());
}

VyrDistanceDriverResult VyrDistanceMinBodyBodyR17Driver::ComputePtTriInits(double distance, double squaredDistance) {
  // The extra list has capacity 0, and just the main list is converged.
  VyrDistanceInitCandidatesPair candidates(GetCapacity("DWQ_MaxPtTriInits"), 0);
  // The triangles are those of the larger body.
  const VyrDistanceSide pointSide =
      VyrDistanceCompareBodyMeshSizes(meshes_[1], meshes_[0]) ? VyrDistanceSide2 : VyrDistanceSide1;
  if (!CalculateGenMinDistanceDiscretePtTri(pointSide, candidates, distance, squaredDistance)) return MakeEmptyResult();
  return ConvergeCandidates(candidates.main, distance + GetMeshTolerance());
}

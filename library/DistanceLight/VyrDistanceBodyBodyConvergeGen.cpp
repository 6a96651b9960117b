/*
 * Supplies the Newton steps that bring two places on vertices, edges or faces nearer to each
 * other. TryStep evaluates both places as a Side, solves one linear system for all their variables
 * and gives the solution to Move, which shortens it until it stays in the domains and does not
 * lengthen the distance. When the system is singular, StepFromSingularPlace projects, uses the
 * common line of two planes, or calls PerturbAndTry, which leads back into TryStep. The result
 * travels in a Step, and distance_ must still hold the distance of the current places while a step
 * is sought, since Move compares against it.
 */
#include "VyrDistanceBodyBodyConvergeGen.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

#include "VyrAs.h"
#include "VyrDistanceUtilities.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrMathConstants.h"
#include "VyrMathDiagnostic.h"
#include "VyrMathLine.h"
#include "VyrMathNxNMatrix.h"
#include "VyrPlane.h"
#include "VyrStatus.h"
#include "VyrTopoEval.h"
#include "VyrTopoParam.h"

namespace {

constexpr int kMostPerturbations = 1;
constexpr double kParallelAngle = 1e-6;

void PrintStep(const char* text) {
  VyrKroOutput::GetOut() << text << "\n";
}

}  // namespace

// One place with the derivatives of its point by its variables: two on a face, one on an edge, none at a vertex.
struct VyrDistanceBodyBodyConvergeGen::Side {
  int dimension = 0;
  VyrMathPoint point;
  VyrMathVector first[2];
  VyrMathVector second[2][2];

  bool Evaluate(VyrTopoEval& evaluator, const VyrTopoParam* param) {
    dimension = evaluator.GetParamDimension(param);
    if (dimension == 2) {
      const bool done =
          evaluator.EvalSurfaceDerivatives(param, point, first[0], first[1], second[0][0], second[0][1], second[1][1]);
      // The mixed derivative does not depend on the order of the variables, so one value fills
      // both entries and TryStep can index the table freely.
      second[1][0] = second[0][1];
      return done;
    }
    if (dimension == 1) {
      VyrCrvEvalLocal result;
      if (!evaluator.EvalCurve(param, VyrCrvEvalCommand::EvalUpToSecondDerivative, result)) return false;
      point = result.point, first[0] = result.d1, second[0][0] = result.d2;
      return true;
    }
    VyrCell* cell = nullptr;
    return evaluator.EvalPoint(param, point, cell) != 0;
  }
  // Has a meaning for a face alone: on an edge or at a vertex first[1] is not filled.
  VyrMathVector GetNormal() const { return first[0] ^ first[1]; }
};

struct VyrDistanceBodyBodyConvergeGen::Step {
  VyrTopoParam* to[2] = {};
  double distance = 0;
  bool landed = false;
};

int VyrDistanceBodyBodyConvergeGen::InitNewton() {
  if (VyrIsMissing({GetFactory(), evaluators_[0], evaluators_[1], params_[0], params_[1]})) return E_FAIL;
  VyrMathPoint points[2];
  VyrCell* cells[2] = {};
  distance_ = EvalDistance(params_[0], params_[1], points[0], points[1], cells[0], cells[1]);
  // RunOperator has just set bestDistance_ to this same start, so an unchanged distance leaves the
  // best places as they are.
  UpdateBest();
  if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_DistanceBodyBody_FpControlForTessMaxAngle)) {
    for (VyrTopoParam* const param : params_) param->ClearSubCells();
  }
  return S_OK;
}

// With a distance of 5 before, 4 gives 2 and the search goes on, while 6 gives 0 and the step is
// dropped. A change within the tolerance gives 1 even when it is a slight rise, because that test
// comes first.
int VyrDistanceBodyBodyConvergeGen::StopIt(double distance, double before, double tolerance) {
  if (std::abs(distance - before) <= tolerance || std::abs(distance) <= tolerance) {
    PrintStep("---> StopIt CONVERGE OK VyrFabs(iNewDistance - iOlddistance) <= iTolConv");
    return 1;
  }
  if (distance <= before) return 2;
  VyrKroOutput::GetOut() << "---> StopIt : Decreasing distance: New = " << distance << " > Old = " << before << "\n";
  return 0;
}

int VyrDistanceBodyBodyConvergeGen::UpdateBest() {
  // Without a gain the best places stay. Ending up to the small length above the best still counts
  // as success, so a search that could not leave its start succeeds too.
  if (bestDistance_ <= distance_) {
    const double tolerance = GetFactory()->GetTolerance().GetSmallLength();
    return distance_ - bestDistance_ > tolerance ? VyrMathFailure : VyrMathSuccess;
  }
  for (int side : {0, 1}) evaluators_[side]->CopyParam(bestParams_[side], params_[side]);
  bestDistance_ = distance_;
  return VyrMathSuccess;
}

int VyrDistanceBodyBodyConvergeGen::NewtonStep(VyrTopoParam* param1, VyrTopoParam* param2, VyrTopoParam*& new1,
                                               VyrTopoParam*& new2, double& distance, bool& landed) {
  if (VyrIsMissing({evaluators_[0], evaluators_[1]})) return VyrMathFailure;
  // The count starts anew with each step, so each one may perturb its places once.
  perturbations_ = 0;
  VyrTopoParam* const from[2] = {param1, param2};
  Step step;
  const int status = TryStep(from, step);
  new1 = step.to[0], new2 = step.to[1];
  distance = step.distance;
  landed = step.landed;
  return status;
}

// The squared distance is least where its derivatives vanish. Newton's method solves for that with all variables of
// both places at once.
int VyrDistanceBodyBodyConvergeGen::TryStep(VyrTopoParam* const from[2], Step& step) {
  Side sides[2];
  for (int side : {0, 1}) {
    // These clones are the places Move works on; from keeps the start, to which Move returns for
    // each attempt.
    step.to[side] = evaluators_[side]->CloneParam(from[side]);
    if (!sides[side].Evaluate(*evaluators_[side], from[side])) return VyrMathFailure;
  }
  static constexpr const char* kNames[] = {"PT", "CRV", "SUR"};
  const auto [low, high] = std::minmax(sides[0].dimension, sides[1].dimension);
  VyrKroOutput::GetOut() << " >>> " << kNames[low] << "-" << kNames[high] << " case <<< \n";

  // The variables of the first place come first, then those of the second. For a face and an edge
  // count1 is 2 and count is 3, so row 2 belongs to side 1 with index 0.
  const int count1 = sides[0].dimension, count = count1 + sides[1].dimension;
  double variables[4] = {};
  if (count > 0) {
    const VyrMathVector between = sides[1].point - sides[0].point;
    VyrMathNxNMatrix matrix(count);
    for (int row = 0; row < count; ++row) {
      const int a = row >= count1, i = row - a * count1;
      const double signA = a ? 1 : -1;
      // This is the negative gradient of half the squared distance. For an edge point (0, 0, 0)
      // with derivative (1, 0, 0) and a vertex at (3, 4, 0), it is 3. With no second derivative
      // the matrix holds 1, so the step is 3 and leads to (3, 0, 0), at distance 4.
      variables[row] = -signA * (between * sides[a].first[i]);
      for (int column = 0; column < count; ++column) {
        const int b = column >= count1, j = column - b * count1;
        const double product = sides[a].first[i] * sides[b].first[j];
        // Second derivatives of a place enter where row and column belong to the same side. Across
        // the sides only the product of first derivatives remains, negated because the two points
        // enter the difference with opposite signs.
        matrix.Set(row, column, a == b ? product + signA * (between * sides[a].second[i][j]) : -product);
      }
    }
    // Solve replaces the right-hand side by the solution, so the downhill direction is kept here
    // for the test below.
    const std::vector<double> downhill(variables, variables + count);
    const VyrMathDiagnostic solved = matrix.Solve(variables);
    if (solved == VyrMathSingularSystem) return StepFromSingularPlace(from, sides, step);
    if (solved != VyrMathSuccess) return solved;
    // Far from a minimum the step may lead to a maximum.
    if (std::inner_product(downhill.begin(), downhill.end(), variables, 0.0) < 0) {
      // With a downhill value of 3 and a curvature of -1, the solution is -3 and the product -9.
      // Turned round, the step of 3 leads downhill again.
      for (double& variable : variables) variable = -variable;
    }
  }
  return Move(from, sides, variables, step);
}

int VyrDistanceBodyBodyConvergeGen::StepFromSingularPlace(VyrTopoParam* const from[2], const Side sides[2],
                                                          Step& step) {
  PrintStep("---> VyrMathSingularSystem !!! ");
  // The place on the smaller cell stays, the other one is sought anew.
  const int larger = sides[0].dimension > sides[1].dimension ? 0 : 1, smaller = 1 - larger;
  // For equal dimensions the first place stays and the second one is sought anew.
  const int least = sides[smaller].dimension, greatest = sides[larger].dimension;
  if (least == 0) return VyrMathSingularSystem;
  bool isParallel;
  // Two curves are parallel by their tangents, a curve and a surface when the tangent is
  // orthogonal to the normal, and two surfaces by their normals.
  if (greatest == 1) {
    isParallel = sides[0].first[0].IsParallel(sides[1].first[0], kParallelAngle);
  } else if (least == 1) {
    isParallel = sides[smaller].first[0].IsOrthogonal(sides[larger].GetNormal(), kParallelAngle);
  } else {
    isParallel = sides[0].GetNormal().IsParallel(sides[1].GetNormal(), kParallelAngle);
  }
  if (isParallel) {
    PrintStep("---> Parallelism !!! ");
    const VyrTopoParam* const found = evaluators_[larger]->CreateParamFromPoint(sides[smaller].point, 1);
    if (!found || !evaluators_[larger]->CopyParam(step.to[larger], found)) return VyrMathSingularSystem;
    VyrMathPoint points[2];
    VyrCell* cells[2] = {};
    // The distance is not compared with the former one here; Converge does that through StopIt.
    step.distance = EvalDistance(step.to[0], step.to[1], points[0], points[1], cells[0], cells[1]);
    return VyrMathSuccess;
  }
  // Past this point both places are on edges or both on faces. Edges have no plane to offer and go
  // on to PerturbAndTry.
  if (least != greatest) return VyrMathSingularSystem;

  // Two planes: their common line is near both places.
  const auto getPlane = [&](int side) {
    const auto* const param = dynamic_cast<const VyrTopoParamKro*>(from[side]);
    return VyrAs<VyrPlane>(param && sides[side].dimension == 2 ? param->data.surface : nullptr);
  };
  const VyrPlane* const planes[2] = {getPlane(0), getPlane(1)};
  VyrMathLine line;
  if (planes[0] && planes[1] && planes[0]->GetMathPlane().Intersect(planes[1]->GetMathPlane(), line) == 1) {
    // For the planes z = 0 and y = 0 the common line is the x axis. The points (0, 2, 0) and (4,
    // 0, 3) project to (0, 0, 0) and (4, 0, 0), so both places head for (2, 0, 0).
    const VyrMathPoint common = VyrMathPoint::Middle(line.Project(sides[0].point), line.Project(sides[1].point));
    double variables[4];
    for (int side : {0, 1}) {
      double u, v, newU, newV;
      planes[side]->GetMathPlane().Project(sides[side].point, u, v);
      planes[side]->GetMathPlane().Project(common, newU, newV);
      variables[2 * side] = newU - u, variables[2 * side + 1] = newV - v;
    }
    return Move(from, sides, variables, step);
  }
  return PerturbAndTry(from, step);
}

int VyrDistanceBodyBodyConvergeGen::PerturbAndTry(VyrTopoParam* const from[2], Step& step) {
  // TryStep may end up here again after the perturbation, and this count is what ends the
  // recursion.
  if (perturbations_ == kMostPerturbations) return VyrMathFailure;
  ++perturbations_;
  PrintStep("---> VyrMathSingularSystem, PerturbParam !!! ");
  VyrTopoParam* moved[2];
  for (int side : {0, 1}) {
    // Clones are perturbed, so the caller's places stay as they were.
    moved[side] = evaluators_[side]->CloneParam(from[side]);
    if (!evaluators_[side]->PerturbParam(moved[side])) return VyrMathSingularSystem;
  }
  return TryStep(moved, step);
}

int VyrDistanceBodyBodyConvergeGen::Move(VyrTopoParam* const from[2], const Side sides[2], double variables[4],
                                         Step& step) {
  const VyrTolerance& tolerance = GetFactory()->GetTolerance();
  const double least = tolerance.GetSmallLength(), threshold = tolerance.GetThreshold();
  const int count1 = sides[0].dimension, count = count1 + sides[1].dimension;
  const auto scale = [&](double factor) {
    // One factor for all variables shortens the step but keeps its direction.
    std::for_each(variables, variables + count, [factor](double& variable) { variable *= factor; });
  };
  VyrMathPoint points[2];
  VyrCell* cells[2] = {};
  int status = VyrMathSuccess;
  double before = -1;
  for (;;) {
    bool refused = false;
    double reach = 1, reaches[2] = {1, 1};
    step.landed = false;
    for (int side : {0, 1}) {
      // Each pass starts again from the original places; otherwise the shortened moves would add
      // up.
      evaluators_[side]->CopyParam(step.to[side], from[side]);
      const double* const own = variables + side * count1;
      bool outOfDomain = false, landed = false;
      if (sides[side].dimension == 2 &&
          !evaluators_[side]->MoveSurfaceParam(step.to[side], own[0], own[1], outOfDomain, reaches[side], landed)) {
        return VyrMathFailure;
      }
      if (sides[side].dimension == 1 &&
          !evaluators_[side]->MoveCurveParam(step.to[side], own[0], outOfDomain, reaches[side], landed)) {
        return VyrMathFailure;
      }
      refused |= outOfDomain;
      step.landed |= landed;
      // The place that can go the smaller part of its way sets the pace for both. With reaches of
      // 0.5 and 1, a step of (4, 2) becomes (2, 1).
      if (outOfDomain) reach = std::min(reach, reaches[side]);
    }
    if (count == 2 && count1 == 1 && reaches[0] < least && reaches[1] < least) {
      PrintStep("--->Init points exactly on vertices... PerturbParam !!! ");
      return PerturbAndTry(from, step);
    }
    if (!step.landed && refused) {
      // A reach near 0 is tried once as a step of zero length. If that is refused too, before is
      // already 0 and the loop ends instead of repeating itself.
      if (reach < threshold) reach = 0;
      if (reach < 1 - threshold && (reach > 0 || before != 0)) {
        scale(reach);
        before = reach;
        continue;
      }
      for (int side : {0, 1}) evaluators_[side]->CopyParam(step.to[side], from[side]);
      status = VyrMathFailure;
      break;
    }
    step.distance = EvalDistance(step.to[0], step.to[1], points[0], points[1], cells[0], cells[1]);
    if (step.distance - distance_ <= least) return VyrMathSuccess;
    // The step overshot. If 8 leads from a distance of 5 to 6, then 4 is tried next, and so on
    // until the sum of the moves falls below the small length.
    scale(0.5);
    if (std::accumulate(variables, variables + count, 0.0, [](double sum, double v) { return sum + std::abs(v); }) <
        least) {
      status = VyrMathFailure;
      break;
    }
    PrintStep("Looping again");
  }
  step.distance = EvalDistance(step.to[0], step.to[1], points[0], points[1], cells[0], cells[1]);
  return status;
}

/*
 * Refines two starting places, one per evaluator, until the distance between them stops falling.
 * RunOperator measures the start, keeps a clone of it as the best answer so far, lets InitNewton
 * prepare, and goes on to Converge unless the places already lie within the length tolerance of
 * each other. Converge repeats NewtonStep and StopIt on params_ and distance_, after which
 * UpdateBest settles bestParams_ and bestDistance_. NewtonStep, StopIt and UpdateBest are
 * placeholders here, so a derived class must supply them before anything can converge.
 */
#include "VyrDistanceBodyBodyConverge.h"

#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrMathDiagnostic.h"
#include "VyrStatus.h"
#include "VyrTopoEval.h"
#include "VyrTopoParam.h"
#include "VyrWarnIfAsked.h"

namespace {

constexpr int kMostSteps = 20;
constexpr double kConverged = 1e-10;

void Print(const char* text) {
  VyrKroOutput::GetOut() << text << "\n";
}

}  // namespace

VyrDistanceBodyBodyConverge::VyrDistanceBodyBodyConverge(VyrTopoEval* evaluator1, VyrTopoEval* evaluator2,
                                                         const VyrMathPoint& point1, const VyrMathPoint& point2,
                                                         VyrGeoFactory* factory, VyrTopData* topData,
                                                         VyrTopoParam* param1, VyrTopoParam* param2)
    : VyrTopOperator(factory, topData), evaluators_{evaluator1, evaluator2}, params_{param1, param2} {
  // A place the caller leaves out is made from its point. Without an evaluator it stays null, and
  // RunOperator then returns before it measures anything.
  if (!params_[0] && evaluator1) {
    Print("Creating Param1 in VyrDistanceBodyBodyConverge::VyrDistanceBodyBodyConverge");
    params_[0] = evaluator1->CreateParamFromPoint(point1, 0);
  }
  if (!params_[1] && evaluator2) {
    params_[1] = evaluator2->CreateParamFromPoint(point2, 0);
    Print("Creating Param2 in VyrDistanceBodyBodyConverge::VyrDistanceBodyBodyConverge");
  }
}

// Returns S_OK on every path. A failed InitNewton or Converge is told by a warning, and the best
// places then still hold an answer to read.
int VyrDistanceBodyBodyConverge::RunOperator() {
  if (VyrIsMissing({evaluators_[0], evaluators_[1], params_[0], params_[1]})) return S_OK;
  VyrMathPoint points[2];
  VyrCell* cells[2] = {};
  distance_ = bestDistance_ = EvalDistance(params_[0], params_[1], points[0], points[1], cells[0], cells[1]);
  // The best places are clones, so that moving params_ later cannot change them.
  for (int side : {0, 1}) bestParams_[side] = evaluators_[side]->CloneParam(params_[side]);

  Print("======================================================\n---> InitNewton ");
  const int started = InitNewton();
  Print(
      "-----------------------------------------\nResults after exacting (InitNewton):\n"
      "-----------------------------------------");
  if (started < 0) {
    Print("InitNewton Exacting Failed!!");
    VyrWarnIfAsked(*this, "TopOpInDistanceCalcWarningFailed_ERR_5024");
    return S_OK;
  }
  VyrKroOutput::GetOut() << "InitNewton Exacting OK!!   _Distance:" << distance_
                         << "\n======================================================\n";
  const VyrTolerance& tolerance = GetFactory()->GetTolerance();
  if (tolerance.GetLengthTolerance() > distance_) {
    Print("---> Distance is NULL, no need to Run converge ");
    return S_OK;
  }
  Print("---> Converge ");
  const int converged = Converge();
  Print(converged == VyrMathSuccess ? "Convergence OK!!" : "Convergence Failed!!");
  if (converged != VyrMathSuccess) VyrWarnIfAsked(*this, "TopOpInDistanceCalcWarningOnlyProjectedSol_ERR_5026");
  return S_OK;
}

double VyrDistanceBodyBodyConverge::GetResult(VyrTopoParam*& param1, VyrTopoParam*& param2) {
  VyrMathPoint points[2];
  VyrCell* cells[2] = {};
  param1 = bestParams_[0], param2 = bestParams_[1];
  return GetBestPointsAndCells(points[0], points[1], cells[0], cells[1]);
}

double VyrDistanceBodyBodyConverge::GetBestPointsAndCells(VyrMathPoint& point1, VyrMathPoint& point2, VyrCell*& cell1,
                                                          VyrCell*& cell2) {
  return EvalDistance(bestParams_[0], bestParams_[1], point1, point2, cell1, cell2);
}

double VyrDistanceBodyBodyConverge::EvalDistance(const VyrTopoParam* param1, const VyrTopoParam* param2,
                                                 VyrMathPoint& point1, VyrMathPoint& point2, VyrCell*& cell1,
                                                 VyrCell*& cell2) {
  if (VyrIsMissing({evaluators_[0], evaluators_[1]})) return 0.0;
  if (evaluators_[0]->EvalPoint(param1, point1, cell1) && evaluators_[1]->EvalPoint(param2, point2, cell2)) {
    return point1.DistanceTo(point2);
  }
  VyrKronull();
  return 0.0;
}

int VyrDistanceBodyBodyConverge::InitNewton() {
  return VyrIsMissing({GetFactory(), evaluators_[0], evaluators_[1]}) ? E_FAIL : S_OK;
}

int VyrDistanceBodyBodyConverge::Converge() {
  // The pair tells what kind of cell each place is on, such as (2, 1) for a face and an edge.
  const auto getDimensions = [this](VyrTopoParam* const params[2]) {
    return std::pair(evaluators_[0]->GetParamDimension(params[0]), evaluators_[1]->GetParamDimension(params[1]));
  };
  auto dimensions = getDimensions(params_);
  for (int i = 0; i < kMostSteps; ++i) {
    VyrTopoParam* next[2] = {};
    double distance = 0;
    bool landed = false;
    if (NewtonStep(params_[0], params_[1], next[0], next[1], distance, landed) != VyrMathSuccess) break;
    // The answers are 0 to drop the step and stop, 1 to take it and stop, and 2 to take it and go
    // on.
    int answer = 2;
    if (landed) {
      // A landed step is judged by its cells and not by StopIt. Going from (2, 2) to (1, 2) is
      // taken and the loop goes on with fewer variables; if the pair stays the same, the step is
      // dropped and the loop ends.
      const auto reached = getDimensions(next);
      if (reached == dimensions) break;
      dimensions = reached;
    } else {
      answer = StopIt(distance, distance_, kConverged);
      if (answer == 0) break;
    }
    params_[0] = next[0], params_[1] = next[1];
    distance_ = distance;
    if (answer == 1) break;
  }
  return UpdateBest();
}

// This default fails at once, so Converge leaves its loop in the first pass and returns what
// UpdateBest says.
int VyrDistanceBodyBodyConverge::NewtonStep(VyrTopoParam*, VyrTopoParam*, VyrTopoParam*&, VyrTopoParam*&, double&,
                                            bool&) {
  return VyrMathFailure;
}

int VyrDistanceBodyBodyConverge::StopIt(double, double, double) {
  return 0;
}

int VyrDistanceBodyBodyConverge::UpdateBest() {
  return VyrMathFailure;
}

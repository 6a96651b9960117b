/*
 * Runs the classic minimum distance operator and copies its distance, support cells and points
 * into this driver, answering 1 when an input, the operator or a point is missing.
 */
#include "VyrDistanceMinBodyBodyR16Driver.h"

#include "VyrDistanceMinBodyBody.h"
#include "VyrIsMissing.h"

int VyrDistanceMinBodyBodyR16Driver::Run() {
  if (VyrIsMissing({GetFactory(), bodies_[0], bodies_[1]}) || !ownTopData_) return 1;
  const std::unique_ptr<VyrDistanceMinBodyBody> classic(
      VyrCreateDistanceMinBodyBodyImpl(GetFactory(), &*ownTopData_, bodies_[0], bodies_[1], VyrSkillAdvanced));
  if (VyrIsMissing({classic.get()})) return 1;
  // Set before Run, because a null point afterwards turns the answer into 1.
  classic->SetPointComputationMode(1);
  const int answer = classic->Run();
  distance_ = classic->GetDistance();
  classic->GetSupportCells(cells_[0], cells_[1]);
  VyrPoint* points[2] = {};
  classic->GetPoints(points[0], points[1]);
  SetResultPoint1(points[0]);
  SetResultPoint2(points[1]);
  return points[0] && points[1] ? answer : 1;
}

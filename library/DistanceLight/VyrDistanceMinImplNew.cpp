/*
 * Puts the newer engine, held in distance_, behind the interface of the older operator: bodies,
 * bound, run and results are passed on to it. When a load-time switch is set, a run is followed by
 * a run of a second engine on the same bodies, and both answers are written as one comma-separated
 * line for comparison. The second run does not alter the answer returned.
 */
#include "VyrDistanceMinImplNew.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrDistanceComparisonFile.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrErrors.h"
#include "VyrExactText.h"
#include "VyrGeoFactory.h"
#include "VyrKroOutput.h"
#include "VyrLoadTimeSwitches.h"
#include "VyrPoint.h"
#include "VyrWithReason.h"

namespace {

// Null bodies pass, even two of them; what throws is one body standing on both sides.
void RequireTwoBodies(const VyrBody* body1, const VyrBody* body2) {
  if (body1 && body1 == body2) throw VyrWithReason(VyrTopOpInError("TopOpInNull"), "the same body is given twice");
}

// ---- The line of a comparison: values that each end with a comma

std::string ToField(double value) {
  return VyrToExactText(value) + ",";
}

// Gives four fields, the infinite flag and the numbers of cells of dimension 0, 1 and 2. A null
// body gives four zeros, so the later columns keep their places.
std::string DescribeBody(VyrBody* body) {
  std::string fields = std::to_string(body && body->IsInfinite()) + ",";
  for (int dimension : {0, 1, 2}) fields += std::to_string(body ? body->GetNbCells(dimension) : 0) + ",";
  return fields;
}

// A template so that both engines, which need to share just these getters, write the same 14
// fields: answer, distance, six coordinates, two cell kinds, two tags and two point kinds.
template <class Distance>
std::string DescribeRun(int answer, Distance& distance) {
  VyrPoint* points[2] = {};
  VyrCell* cells[2] = {};
  // GetPoints may hand the points over to the caller, as it does in VyrDistanceMinImplOld, where
  // this getter leaves the ownership as it was.
  distance.GetPoints_forDebug(points[0], points[1]);
  distance.GetSupportCells(cells[0], cells[1]);
  std::string fields = std::to_string(answer) + "," + ToField(distance.GetDistance());
  for (const VyrPoint* const point : points) {
    // A null point is written with the coordinates of VyrMathO; its kind field, "null", tells it
    // from a real point there.
    const VyrMathPoint at = point ? point->GetMathPoint() : VyrMathO;
    fields += ToField(at.GetX()) + ToField(at.GetY()) + ToField(at.GetZ());
  }
  const auto addKind = [&fields](const VyrGeometry* object) {
    fields += std::string(object ? object->GetTypeName() : "null") + ",";
  };
  for (const VyrCell* const cell : cells) addKind(cell);
  for (const VyrCell* const cell : cells) fields += std::to_string(cell ? cell->GetPersistentTag() : 0) + ",";
  for (const VyrPoint* const point : points) addKind(point);
  return fields;
}

}  // namespace

VyrDistanceMinImpl* CreateNewerDistanceMinImpl(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1,
                                               VyrBody* body2) {
  RequireTwoBodies(body1, body2);
  return new VyrDistanceMinImplNew(factory, topData, body1, body2);
}

VyrDistanceMinImplNew::VyrDistanceMinImplNew(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1,
                                             VyrBody* body2)
    : distance_(factory, topData, body1, body2, VyrDistanceBodyBody::Minimum, VyrDistanceBodyBody::General) {
  distance_.SetIsCalledFromOldOpe(true);
}

void VyrDistanceMinImplNew::RequireDefinitionOfInputAndOutputObjects() {
  for (VyrBody* const body : {GetBody1(), GetBody2()}) {
    if (body) AddInputBody(body, VyrTopCheckJournalInputObject);
  }
  VyrDistanceMinImpl::RequireDefinitionOfInputAndOutputObjects();
}

double VyrDistanceMinImplNew::GetDistanceMax() {
  return distance_.GetDistanceUpperBound();
}

void VyrDistanceMinImplNew::SetDistanceMax(double distance) {
  distance_.SetDistanceUpperBound(distance);
}

int VyrDistanceMinImplNew::Run() {
  const int answer = distance_.Run();
  if (VyrGetLoadTimeSwitches().dumpOldVsNewDistTraces) CompareOldVsNewDist(answer);
  return answer;
}

void VyrDistanceMinImplNew::ReplaceBody(VyrBody* old, VyrBody* now) {
  // A null replacement, or an old body that is on neither side, is ignored without a sign.
  if (!now || (old != GetBody1() && old != GetBody2())) return;
  // The new body is checked against the one that stays before anything changes, so a throw leaves
  // the old pair in place.
  RequireTwoBodies(old == GetBody1() ? GetBody2() : GetBody1(), now);
  distance_.ReplaceBody(old, now);
  CleanDefinedInputAndOutputForMultiRun();
}

// Without a result the answer is -1.0, which a caller must tell apart before comparing distances.
double VyrDistanceMinImplNew::GetDistance() {
  return distance_.HasResult() ? distance_.GetDistance() : -1.0;
}

void VyrDistanceMinImplNew::GetPoints(VyrPoint*& first, VyrPoint*& second) {
  distance_.GetPoints(first, second);
}

void VyrDistanceMinImplNew::GetSupportCells(VyrCell*& first, VyrCell*& second) {
  distance_.GetSupportCells(first, second);
}

// On 0 both points are left as the caller had them.
unsigned char VyrDistanceMinImplNew::GetMathPoints(VyrMathPoint& first, VyrMathPoint& second) {
  if (!distance_.HasPoints()) return 0;
  distance_.GetPoints(first, second);
  return 1;
}

VyrBody* VyrDistanceMinImplNew::GetBody1() {
  VyrBody* body;
  distance_.GetBody(1, body);
  return body;
}

VyrBody* VyrDistanceMinImplNew::GetBody2() {
  VyrBody* body;
  distance_.GetBody(2, body);
  return body;
}

void VyrDistanceMinImplNew::GetBody(int index, VyrBody*& body) {
  distance_.GetBody(index, body);
}

// Clearing the caller's pointer makes a second call on it do nothing.
void VyrDistanceMinImplNew::ErasePoint(VyrPoint*& point) {
  if (!point) return;
  distance_.GetFactory()->Remove(point);
  point = nullptr;
}

void VyrDistanceMinImplNew::GetPoints_forDebug(VyrPoint*& first, VyrPoint*& second) {
  distance_.GetPoints_forDebug(first, second);
}

void VyrDistanceMinImplNew::CompareOldVsNewDist(int answer) {
  // Shared by all objects in the process, and raised just when a second engine exists, so the
  // numbers in the lines skip no value.
  static unsigned long long count = 0;
  VyrBody *const body1 = GetBody1(), *const body2 = GetBody2();
  VyrTopData data;
  distance_.GetTopData(data);
  const std::unique_ptr<VyrDistanceMinBodyBody> old(
      VyrCreateDistanceMinBodyBodyImpl(distance_.GetFactory(), &data, body1, body2, VyrSkillAdvanced));
  if (!old) return;
  // Both engines must search under the same bound for their answers to compare.
  old->SetDistanceMax(GetDistanceMax());
  old->SetPointComputationMode(1);
  const int oldAnswer = old->Run();
  const auto getTag = [](const VyrBody* body) { return std::to_string(body ? body->GetPersistentTag() : 0) + ","; };
  const std::string line = "newOldDistOpe," + VyrGetLoadTimeSwitches().logName + "," + std::to_string(++count) + "," +
                           ToField(distance_.GetFactory()->GetResolution()) + getTag(body1) + getTag(body2) +
                           DescribeBody(body1) + DescribeBody(body2) + ToField(GetDistanceMax()) +
                           DescribeRun(answer, *this) + DescribeRun(oldAnswer, *old) + "\n";
  VyrKroOutput::GetOut() << line << "\n";
  VyrDistanceComparisonFile::Append(line);
}

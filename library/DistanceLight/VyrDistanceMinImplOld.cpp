/*
 * Computes the smallest distance between two bodies by searching over elements made from each of
 * them. Run builds the elements once per body and keeps them, then stores distance, support cells
 * and, if asked, points, which the getters read. The points belong to this object until GetPoints
 * hands them to the caller. Run, ReplaceBody and the destructor drop old results through
 * ForgetResults, which respects that ownership.
 */
#include "VyrDistanceMinImplOld.h"

#include "BodyFDM.h"
#include "SaveForDebug.h"
#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrDistanceMinBodyFDM.h"
#include "VyrDistanceMinCellFDM.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKronull.h"
#include "VyrPoint.h"
#include "VyrTopOpEnvironment.h"
#include "VyrWithReason.h"

VyrDistanceMinImplOld::VyrDistanceMinImplOld(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1,
                                             VyrBody* body2)
    : bodies_{body1, body2} {
  SetFactory(factory);
  SetTopData(topData);
  RequireTwoBodies();
}

VyrDistanceMinImplOld::~VyrDistanceMinImplOld() {
  ForgetResults();
}

void VyrDistanceMinImplOld::RequireTwoBodies() {
  if (!bodies_[0] || bodies_[0] != bodies_[1]) return;
  // Makes a later Run return at once, should the caller catch the exception and go on; ReplaceBody
  // lifts it.
  isDone_ = 1;
  throw VyrWithReason(VyrTopOpInError("TopOpInNull"), "the same body is given twice");
}

void VyrDistanceMinImplOld::ForgetResults() {
  for (VyrPoint*& point : points_) {
    if (!pointsAreTaken_) ErasePoint(point);
    // Taken points are not erased, but must be forgotten here as well.
    point = nullptr;
  }
  pointsAreTaken_ = false;
  supports_[0] = supports_[1] = nullptr;
  distance_ = -1.0;
}

int VyrDistanceMinImplOld::Run() {
  // Answers 0 here as after a real search, and leaves the stored results as they are.
  if (isDone_ || !bodies_[0] || !bodies_[1] || !GetFactory()) return 0;
  SaveForDebug("DistanceMinBodyBody", {bodies_[0], bodies_[1]});
  for (int i : {0, 1}) {
    if (!elements_[i]) elements_[i] = std::make_unique<BodyFDM>(bodies_[i]);
  }
  VyrTopOpEnvironment ownEnvironment(50);
  VyrDistanceMinCellFDM kernel(*GetFactory(), GetSoftwareConfiguration(),
                               environment_ ? *environment_ : ownEnvironment);
  // The smaller side leads, and of two equal ones the older: exchanged bodies answer alike.
  const auto getRank = [this](int i) { return std::pair(elements_[i]->GetNbElems(), bodies_[i]->GetTag()); };
  // With 120 and 80 elements lead is 1 and the second body goes first; with 80 on both sides the
  // lower tag decides.
  const int lead = getRank(1) < getRank(0) ? 1 : 0;
  VyrDistanceMinBodyFDM search(kernel, *elements_[lead], *elements_[1 - lead]);
  search.SetMaxNumberOfTests(maxNumberOfTests_);
  // What lies just at the bound still counts.
  const double room = 0.05 * GetFactory()->GetResolution();
  // A negative bound goes on as -1.0, without the room. With a resolution of 0.001 a bound of 10
  // becomes 10.00005.
  VyrNearestPlaces found = search.Run(distanceMax_ < 0 ? -1.0 : distanceMax_ + room);
  // Puts the places back in the order of bodies_, which the loop below relies on.
  if (lead == 1) found.Exchange();

  // Old results go after the search has returned, so one that throws leaves them in place.
  ForgetResults();
  distance_ = found.distance;
  for (int i : {0, 1}) {
    supports_[i] = found.places[i].support;
    if (computesPoints_ && supports_[i]) points_[i] = found.places[i].CreatePoint(*GetFactory());
  }
  return 0;
}

void VyrDistanceMinImplOld::ReplaceBody(VyrBody* old, VyrBody* now) {
  if (!now || (old != bodies_[0] && old != bodies_[1])) return;
  ForgetResults();
  isDone_ = 0;
  const int side = old == bodies_[0] ? 0 : 1;
  bodies_[side] = now;
  // The other side keeps its elements, which still fit its body.
  elements_[side].reset();
  RequireTwoBodies();
  CleanDefinedInputAndOutputForMultiRun();
}

void VyrDistanceMinImplOld::GetPoints(VyrPoint*& first, VyrPoint*& second) {
  GetPoints_forDebug(first, second);
  pointsAreTaken_ = true;
}

void VyrDistanceMinImplOld::GetPoints_forDebug(VyrPoint*& first, VyrPoint*& second) {
  first = points_[0];
  second = points_[1];
}

void VyrDistanceMinImplOld::GetSupportCells(VyrCell*& first, VyrCell*& second) {
  first = supports_[0];
  second = supports_[1];
}

unsigned char VyrDistanceMinImplOld::GetMathPoints(VyrMathPoint& first, VyrMathPoint& second) {
  if (!points_[0] || !points_[1]) return 0;
  first = points_[0]->GetMathPoint();
  second = points_[1]->GetMathPoint();
  return 1;
}

void VyrDistanceMinImplOld::GetBody(int index, VyrBody*& body) {
  const bool isSide = index == 1 || index == 2;
  if (!isSide) VyrKronull();
  body = isSide ? bodies_[index - 1] : nullptr;
}

void VyrDistanceMinImplOld::ErasePoint(VyrPoint*& point) {
  if (!point || !GetFactory()) return;
  GetFactory()->Remove(point);
  point = nullptr;
}

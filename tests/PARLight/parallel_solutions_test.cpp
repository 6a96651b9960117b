/*
 * Checks two helpers of parallels on their own: the object that holds the tracks of a rib, and the
 * test that curves end on the border of a shell. The first is built by hand from lines and a
 * point, without a search. The second gets polylines laid down on a square sheet.
 */
#include "CellsTest.h"
#include "ParallelChecks.h"
#include "TestBodies.h"
#include "VyrCartesianPoint.h"
#include "VyrErrors.h"
#include "VyrLine.h"
#include "VyrPCurve.h"
#include "VyrParallelGeoNuplet.h"
#include "VyrPlane.h"

namespace {
class ParallelSolutions : public CellsTest {};
}  // namespace

TEST_F(ParallelSolutions, KeepTheirTracks) {
  VyrCurve* const guide = Keep(factory_->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(10, 0, 0)));
  VyrCurve* const track = Keep(factory_->CreateLine(VyrMathPoint(0, 2, 0), VyrMathPoint(10, 2, 0)));
  VyrPoint* const centre = Keep(factory_->CreateCartesianPoint({0, 0, 0}));

  const VyrRef<VyrTopRibGeoNuplet> corner(new VyrParallelGeoNuplet(nullptr, factory_, centre, 1));
  EXPECT_EQ(corner->GetTrack(0), centre);
  EXPECT_EQ(corner->GetEndParam(0, 1), nullptr);

  VyrRef<VyrTopRibGeoNuplet> first(new VyrParallelGeoNuplet(nullptr, factory_, guide, 1));
  first->SetTrack(1, track);
  // The guide is track 0 and the line track 1. Index 2 is out of range, and a plane is refused
  // even at a valid index.
  EXPECT_THROW(first->SetTrack(2, track), QuillonInternalError);
  EXPECT_THROW(first->SetTrack(1, Keep(factory_->CreatePlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}))), VyrTopOpIntError);
  // A copy lives on without its source.
  const VyrRef<VyrTopRibGeoNuplet> copy(new VyrParallelGeoNuplet(static_cast<const VyrParallelGeoNuplet&>(*first)));
  first = nullptr;
  EXPECT_EQ(copy->GetTrack(0), guide);
  EXPECT_EQ(copy->GetTrack(1), track);
}

TEST_F(ParallelSolutions, EndsOnTheBorderOfAShell) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  const auto lay = [&](const std::vector<VyrMathPoint>& points) {
    return LayDown(Keep(MakePolyline(*factory_, points)), sheet)->GetDomain(1);
  };
  // On this sheet of 10 by 10, the first two have both ends on the border, while the third stops
  // at x = 8. One such end is enough for a refusal.
  VyrDomain *const across = lay({{0, 2, 0}, {10, 2, 0}}), *const other = lay({{3, 0, 0}, {10, 10, 0}}),
                   *const inside = lay({{0, 5, 0}, {8, 5, 0}});
  EXPECT_TRUE(VyrCheckExtremitiesOnDomain(across, other, sheet));
  EXPECT_FALSE(VyrCheckExtremitiesOnDomain(across, inside, sheet));
  EXPECT_FALSE(VyrCheckExtremitiesOnDomain(across, nullptr, sheet));
}

#include <gtest/gtest.h>

#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrCreatePolyBody.h"
#include "VyrDomain.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrKroJournalList.h"
#include "VyrMathConstants.h"
#include "VyrPolyJoinOper.h"
#include "VyrTessSettings.h"

namespace {
class Polyhedral : public testing::Test {
protected:
  ~Polyhedral() override { VyrCloseKroContainer(&factory_); }

  VyrBody* MakePoly(VyrBody* exact, double sag = 0.1, VyrKroJournalList* journal = nullptr) {
    VyrTopData data(nullptr, journal);
    return VyrCreatePolyBody(&factory_, &data, exact, VyrTessSettings(sag, VyrMathInfinite, VyrPIBY4));
  }
  // Vertices, edges, faces, volumes.
  static std::vector<int> Count(const VyrBody* body) {
    std::vector<int> counts(4);
    body->CountCells(counts[0], counts[1], counts[2], counts[3]);
    return counts;
  }

  VyrGeoFactory& factory_ = *VyrCreateKroContainer();
};
}  // namespace

TEST_F(Polyhedral, CopyOfASolidHasItsDomainsAndReportsEachCell) {
  VyrBody* box = MakeBox(factory_, VyrMathO, 10, 20, 30);
  VyrRef<VyrKroJournalList> journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList);
  VyrBody* poly = MakePoly(box, 0.1, journal.get());
  EXPECT_TRUE(poly->IsPolyhedral());
  EXPECT_EQ(Count(poly), (std::vector<int>{8, 18, 12, 1}));
  VyrListPtrVyrCell cells;
  box->GetAllCells(cells);
  for (VyrCell* cell : cells) {
    VyrListPtrVyrGeometry lasts;
    journal->FindLasts(cell, lasts);
    EXPECT_EQ(lasts.Size(), cell->GetDimension() == 2 ? 2 : 1);
    for (VyrGeometry* last : lasts) EXPECT_EQ(poly->Owns(static_cast<VyrCell*>(last)), 1);
  }
  const std::vector<int> sphere = Count(MakePoly(MakeSphere(factory_, VyrMathAxis(), 50)));
  EXPECT_EQ(sphere[0] - sphere[1] + sphere[2], 2);
  EXPECT_EQ(sphere[3], 1);
}

TEST_F(Polyhedral, CopyOfWiresIsAPolyline) {
  VyrBody* circle = MakePoly(MakeArcs(factory_, VyrMathAxis(), 10, 0, Vyr2PI), 0.05);
  const std::vector<int> counts = Count(circle);
  EXPECT_EQ(circle->GetNbDomains(), 1);
  EXPECT_TRUE(circle->GetDomain(1)->IsClosed());
  EXPECT_EQ(counts[0], counts[1]);
  EXPECT_GE(counts[1], 16);
}
TEST_F(Polyhedral, JoinOfWiresChainsThem) {
  const VyrListPtrVyrBody lines = {MakePoly(MakePolyline(factory_, {{0, 0, 0}, {10, 0, 0}})),
                                   MakePoly(MakePolyline(factory_, {{10, 0, 0}, {10, 10, 0}, {0, 10, 0}}))};
  VyrTopData data;
  const std::unique_ptr<VyrPolyJoinOper> join(VyrCreatePolyBodyJoinWiresTopOper(&factory_, &data, lines));
  EXPECT_EQ(join->Run(), 0);
  VyrBody* result = join->GetResult();
  ASSERT_EQ(result->GetNbDomains(), 1);
  EXPECT_EQ(Count(result), (std::vector<int>{4, 3, 0, 0}));
  EXPECT_EQ(VyrCreatePolyBodyJoinWiresTopOper(&factory_, &data, {lines[1], nullptr}), nullptr);
}

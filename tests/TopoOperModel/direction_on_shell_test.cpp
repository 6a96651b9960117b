#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrExtrapDirOnShell.h"
#include "VyrKroJournalList.h"
#include "VyrMathConstants.h"

// From a point on the floor of a bend. Floor, wall and roof are 10 long, with a quarter cylinder of radius 5 between
// the first two.
class DirectionOnShell : public CellsTest {};

TEST_F(DirectionOnShell, LeadsToTheBorderOrAsFarAsWanted) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  const double quarter = 2.5 * VyrPI;
  const VyrMathPoint inside(4, 3, 0);
  const struct {
    VyrMathPoint from;
    VyrMathVector way;
    double length, expected;
  } cases[] = {{inside, {0, 2, 0}, -0.5, 5},
               {inside, {-1, 0, 0}, -1, 4},
               // Only the way along the floor counts.
               {inside, {-1, 0, 3}, -1, 4},
               {inside, {1, 0, 0}, -1, 26 + quarter},
               {inside, {1, 0, 0}, 2.5, 6},
               {inside, {1, 0, 0}, 10, 6 + quarter},
               // Along the edge between two faces, and from a sharp one along each of its faces.
               {{10, 3, 0}, {0, 1, 0}, -1, 5},
               {{15, 3, 15}, {0, 0, -1}, 2, 10},
               {{15, 3, 15}, {-1, 0, 0}, 2, 10},
               // From the border inwards, and along it.
               {{0, 3, 0}, {1, 0, 0}, 2.5, 10},
               {{0, 3, 0}, {0, 1, 0}, -1, 5},
               {{0, 3, 0}, {1e-9, -1, 0}, -1, 3},
               // From corners of the shell and of its faces.
               {{0, 0, 0}, {1, 2, 0}, -1, 4 * std::sqrt(5)},
               {{15, 0, 15}, {-1, 0, 0}, 2, 10},
               {{15, 8, 15}, {0, -1, 0}, -1, 8},
               // Over the edge: the direction lies in the face behind the point.
               {{15, 3, 15}, {1, 0, 1}, 2, 10}};
  for (const auto& it : cases) {
    VyrBody* const point = Keep(MakePointBody(*factory_, it.from));
    const std::unique_ptr<VyrExtrapDirOnShell> op(VyrCreateExtrapDirOnShell(factory_, &data_, point, &it.way, bend));
    op->SetLength(it.length);
    for (int run = 0; run < 2; ++run) op->Run();
    VyrKroJournalList journal(level_);
    VyrBody* const result = Keep(op->GetResult(nullptr));
    ASSERT_NE(result, nullptr);
    EXPECT_EQ(op->GetResult(&journal), result);
    EXPECT_TRUE(journal.HasItems()) << "asked for later";
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_NEAR(MeasureLength(result), it.expected, 1e-4);
    EXPECT_EQ(result->IsLyingOn(bend), 2);
    VyrVertex* ends[2];
    result->GetDomain(1)->GetExtremities(ends[0], ends[1]);
    EXPECT_LT(ends[1]->GetMathPoint().DistanceTo(it.from), 1e-3);
  }
}

TEST_F(DirectionOnShell, HasNoResultBesideTheShell) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrBody* const point = Keep(MakePointBody(*factory_, {4, 3, 1}));
  const VyrMathVector way(1, 0, 0);
  const std::unique_ptr<VyrExtrapDirOnShell> op(VyrCreateExtrapDirOnShell(factory_, &data_, point, &way, bend));
  op->Run();
  EXPECT_EQ(op->GetResult(nullptr), nullptr);
  VyrBody* const border = Keep(MakePointBody(*factory_, {0, 3, 0}));
  for (const VyrMathVector& nowhere : {VyrMathVector(-1, 0, 0), VyrMathVector(std::nan(""), 0, 0)}) {
    const std::unique_ptr<VyrExtrapDirOnShell> none(
        VyrCreateExtrapDirOnShell(factory_, &data_, border, &nowhere, bend));
    EXPECT_THROW(none->Run(), VyrTopOpInError);
  }
  EXPECT_THROW(VyrCreateExtrapDirOnShell(factory_, &data_, bend, &way, bend), VyrTopOpInError);
}

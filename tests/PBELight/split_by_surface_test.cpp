/*
 * Splits solid bodies by surfaces and measures what comes out: area, faults, volumes, and the
 * journal's record of which input cell became which output cell. A table takes a box through a
 * plane, a cylinder and a plane that misses it, where the area of the new wall also tells whether
 * a result is expected at all. The journal is attached to data_ before an operator is made from
 * it. A second test splits the result of a split again.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrCylinder.h"
#include "VyrKroJournalList.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrSplitBySurfaceOperator.h"
#include "VyrVolume.h"

namespace {

class SplitBySurface : public CellsTest {};

}  // namespace

TEST_F(SplitBySurface, DividesAVolume) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  const VyrMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VyrSurface* const plane = Keep(factory_->CreatePlane(VyrMathPlane({3, 3, 4}, x, y)));
  VyrSurface* const tube = Keep(factory_->CreateCylinder(VyrMathAxis({5, 5, 0}, x, y, z), 2, 0, 2 * VyrPI, -5, 15));
  VyrSurface* const outside = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 20}, x, y)));
  const struct {
    const char* name;
    VyrSurface* surface;
    // The box is 10 high, so the tube of radius 2 leaves a wall of 2 * pi * 2 * 10 = 40 * pi.
    double cut;  // area of the cut, 0 without one
  } cases[] = {{"a plane", plane, 100}, {"a cylinder", tube, 40 * VyrPI}, {"a plane that misses", outside, 0}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    data_.SetJournal(journal.get());
    const std::unique_ptr<VyrSplitBySurfaceOperator> op(
        VyrCreateSplitBySurfaceOperator(factory_, &data_, it.surface, box));
    EXPECT_EQ(op->Run() == 0, it.cut > 0);
    op->Run();  // the first result goes
    VyrBody* const result = op->GetResult(nullptr);
    ASSERT_EQ(result != nullptr, it.cut > 0);
    if (!result) continue;
    // Asking again must give the same body, not a second one.
    EXPECT_EQ(op->GetResult(nullptr), Keep(result));
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_NEAR(MeasureArea(result), 600 + it.cut, 1e-3);
    VyrListPtrVyrGeometry pieces;
    journal->FindLasts(CellAt<VyrFace>(box, {5, 5, 0}), pieces);
    // The tube cuts a disc out of the bottom face, which makes two pieces; the plane at z = 4 does
    // not reach it.
    EXPECT_EQ(pieces.Size(), it.surface == tube ? 2 : 1);
    journal->FindLasts(CellsOf<VyrVolume>(box)[1], pieces);
    for (VyrGeometry* const piece : pieces) EXPECT_TRUE(static_cast<VyrCell*>(piece)->IsIn(result));
    // The new faces come from nothing, their borders from the cells that the surface meets.
    VyrListPtrVyrCell cells;
    result->GetAllCells(cells);
    for (VyrCell* const cell : cells) {
      VyrListPtrVyrGeometry origins;
      journal->FindFirsts(cell, origins);
      for (VyrGeometry* const origin : origins) EXPECT_TRUE(static_cast<VyrCell*>(origin)->IsIn(box));
    }
  }
}

// Seen from the core, the wall to the rest of the block is all there is.
TEST_F(SplitBySurface, DividesABlockWithACore) {
  VyrBody* const block = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrSurface* const ball = Keep(factory_->CreateSphere(VyrMathAxis({5, 5, 5}), 3));
  VyrSurface* const plane = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 4}, {1, 0, 0}, {0, 1, 0})));
  const auto split = [&](VyrBody* body, VyrSurface* surface) {
    const std::unique_ptr<VyrSplitBySurfaceOperator> op(
        VyrCreateSplitBySurfaceOperator(factory_, &data_, surface, body));
    op->Run();
    return Keep(op->GetResult(nullptr));
  };
  VyrBody* const result = split(split(block, ball), plane);
  EXPECT_EQ(FindFaults(result), "");
  // The ball spans z = 2 to z = 8, so the plane at z = 4 divides both the core and the block
  // around it: two volumes become four.
  EXPECT_EQ(result->GetNbCells(3), 4);
  EXPECT_NEAR(MeasureArea(result), 600 + 100 + 36 * VyrPI, 1e-3);
}

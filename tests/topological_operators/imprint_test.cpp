/*
 * Runs the operators that imprint bodies on each other and compares the outcome with areas,
 * volumes and counts worked out by hand. An operator comes from a VyrCreate function, is given its
 * options, then Run is called, and after that its result is fetched with GetResult, or one by one
 * with NextResult where there are several. Most of this happens in the factory of the fixture; one
 * test brings in a second factory. Further tests follow the journal between inputs and pieces, ask
 * for clashes, and check that the inputs come out as they went in or that a removed one is
 * refused.
 */
#include <memory>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "FactoryGuard.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrCellsOf.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceOrder.h"
#include "VyrKroContainer.h"
#include "VyrKroJournalList.h"
#include "VyrKroRunScope.h"
#include "VyrMathConstants.h"
#include "VyrReportedCells.h"
#include "VyrShell.h"
#include "VyrTopClashOperator.h"
#include "VyrTopCompatible.h"
#include "VyrTopPositionPtFaceOperator.h"
#include "VyrTopRelimitByVolume.h"
#include "VyrTopSplitShellByWires.h"
#include "VyrVolume.h"

namespace {

// Relimit and Unite check their result with FindFaults and hand it to Keep, so a test that goes
// through them has just the numbers left to check.
class Imprint : public FactoryTest {
protected:
  // The plate is centred on the z axis, as the sphere around the origin is in the tests below.
  VyrBody* MakePlate(double z, double size = 20) {
    return Keep(MakeSheet(*factory_, {-size / 2, -size / 2, z}, {size, 0, 0}, {0, size, 0}));
  }
  // Returns null if nothing of the shell is left, which is an expected outcome and not a failure.
  // A caller who measures the result must be sure that something remains.
  VyrBody* Relimit(VyrBody* shell, VyrBody* volume, int mode = 1) {
    const std::unique_ptr<VyrTopRelimitByVolume> relimit(VyrCreateRelimitByVolume(factory_, nullptr, shell, volume));
    relimit->SetMode(mode);
    relimit->Run();
    VyrBody* const result = relimit->GetResult();
    if (!result) return nullptr;
    EXPECT_EQ(FindFaults(Keep(result)), "");
    return result;
  }
  VyrBody* Unite(VyrBody* a, VyrBody* b) {
    const std::unique_ptr<VyrTopCompatible> compatible(VyrCreateCompatibleFull(factory_, nullptr, a, b));
    compatible->Run();
    VyrBody* const result = Keep(compatible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    return result;
  }

  VyrMathAxis axis_{{0, 0, 0}, VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0), VyrMathVector(0, 0, 1)};
};

}  // namespace

TEST_F(Imprint, AShellKeepsWhatLiesInsideAVolume) {
  VyrBody* const sphere = Keep(MakeSphere(*factory_, axis_, 5));
  VyrBody* const plate = MakePlate(3);
  // At height 3 a sphere of radius 5 has a circle of radius 4, so the inside is 16 pi. Mode 2
  // leaves the rest of the 20 by 20 plate, 400 - 16 pi, though the arguments are swapped.
  EXPECT_NEAR(MeasureArea(Relimit(plate, sphere)), 16 * VyrPI, 1e-3);
  EXPECT_NEAR(MeasureArea(Relimit(sphere, plate, 2)), 400 - 16 * VyrPI, 1e-3);  // in either order
  // The corners of this plate are about 2.83 from the middle, so it lies wholly in the sphere and
  // meets no skin. The one at 9 lies wholly outside, and null comes back.
  EXPECT_NEAR(MeasureArea(Relimit(MakePlate(0, 4), sphere)), 16, 1e-6);
  EXPECT_EQ(Relimit(MakePlate(9), sphere), nullptr);
  EXPECT_NEAR(MeasureArea(sphere), 100 * VyrPI, 1e-3);
}

TEST_F(Imprint, AShellIsKeptThoughItsFirstFaceInsideHardlyLeavesTheSkin) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, -1, 0}, 10, 10, 10));
  // The box begins at z = 0, so the first face of the strip gets 0.0015 into it. An area of 40
  // over a height of 5 means a width of 8. Losing that sliver would cost 0.012, more than the 0.01
  // allowed below.
  VyrBody* const strip = Keep(MakeStrip(*factory_, {{5, 0, -3}, {5, 0, 0.0015}, {5, 0, 5}}));
  const VyrBody* const inside = Relimit(strip, box);
  ASSERT_TRUE(inside);
  EXPECT_NEAR(MeasureArea(inside), 40, 1e-2);
}

TEST_F(Imprint, AVolumeFallsIntoTheRegionsThatFacesPart) {
  VyrBody* const sphere = Keep(MakeSphere(*factory_, axis_, 5));
  // The plate is first trimmed to the disc inside the sphere, so that nothing of it sticks out of
  // the united body. The disc parts the ball in two, and their volumes add up to that of the
  // whole.
  VyrBody* const parted = Unite(Relimit(MakePlate(3), sphere), sphere);
  EXPECT_EQ(parted->GetNbCells(3), 2);
  EXPECT_NEAR(MeasureVolume(parted), 500 * VyrPI / 3, 1e-3);

  // A box in a box leaves a region with a void.
  VyrBody* const big = Keep(MakeBox(*factory_, {-9, -9, -9}, 18, 18, 18));
  VyrBody* const nested = Unite(big, sphere);
  EXPECT_EQ(nested->GetNbCells(3), 2);
  EXPECT_NEAR(MeasureVolume(nested), 5832, 1e-2);

  // A sheet that ends inside parts nothing.
  VyrBody* const half = Keep(MakeSheet(*factory_, {0, -5, 0}, {20, 0, 0}, {0, 10, 0}));
  EXPECT_EQ(Unite(big, half)->GetNbCells(3), 1);

  // Corner in corner: both rests and the common part.
  VyrBody* const other = Keep(MakeBox(*factory_, {0, 0, 0}, 18, 18, 18));
  VyrBody* const corners = Unite(big, other);
  // The boxes share the cube from 0 to 9, which is 729. It belongs to both but is one region, so
  // it is taken off once from the sum of the volumes.
  EXPECT_EQ(corners->GetNbCells(3), 3);
  EXPECT_NEAR(MeasureVolume(corners), 2 * 5832 - 729, 1e-2);
}

// The wall around the inner solid is a region of its own, however thin.
TEST_F(Imprint, ASolidInAThinWallIsAHollowInIt) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 18, 18, 18));
  for (const double wall : {0.015, 0.008, 0.004}) {
    SCOPED_TRACE(wall);
    // Even at 0.004 the wall holds about 6 * 18 * 18 * 0.004 = 7.8, so a lost wall would show in
    // the volume as well as in the count of regions.
    const double size = 18 - 2 * wall;
    const VyrBody* const parted = Unite(box, Keep(MakeBox(*factory_, {wall, wall, wall}, size, size, size)));
    EXPECT_EQ(parted->GetNbCells(3), 2);
    EXPECT_NEAR(MeasureVolume(parted), 5832, 1e-6);
  }
}

TEST_F(Imprint, TheJournalLeadsFromSolidsToTheirPiecesAndBack) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  // ofBox and ofOther count the regions each input ends up in. The common part of two overlapping
  // boxes counts for both. An enclosed box stays whole, while the outer one falls into it and the
  // wall around it. A plate has no solid, hence 0.
  const struct {
    const char* name;
    VyrBody* other;
    int ofBox, ofOther;
  } cases[] = {{"overlapping", MakeBox(*factory_, {5, 5, 5}, 10, 10, 10), 2, 2},
               {"one in the other", MakeBox(*factory_, {3, 3, 3}, 2, 2, 2), 2, 1},
               {"parted by a plate", MakePlate(4, 60), 2, 0}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    // MakePlate has already handed the plate to Keep, and 0 pieces marks that case, so it is not
    // handed over a second time.
    if (it.ofOther) Keep(it.other);
    // Adopt takes over the reference that comes with new. The journal is declared before data,
    // which holds just a plain pointer to it, and so is destroyed after it.
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList);
    VyrTopData data(nullptr, journal.get());
    const std::unique_ptr<VyrTopCompatible> compatible(VyrCreateCompatibleFull(factory_, &data, box, it.other));
    compatible->Run();
    VyrBody* const result = Keep(compatible->GetResult());
    for (const auto& [input, pieces] : {std::pair(box, it.ofBox), {it.other, it.ofOther}}) {
      VyrListPtrVyrGeometry images;
      for (VyrVolume* const volume : VyrCellsOf<VyrVolume>(input)) journal->FindLasts(volume, images);
      EXPECT_EQ(images.Size(), pieces);
      for (const VyrGeometry* const image : images) EXPECT_TRUE(static_cast<const VyrCell*>(image)->IsIn(result));
    }
    VyrListPtrVyrCell told;
    // The way back: each cell reported for the result must have at least one origin, and each
    // origin must lie in one of the two inputs.
    VyrGetReportedCells(result, told);
    for (VyrCell* const cell : told) {
      VyrListPtrVyrGeometry origins;
      journal->FindFirsts(cell, origins);
      EXPECT_GT(origins.Size(), 0);
      for (const VyrGeometry* const origin : origins) {
        const auto* const from = static_cast<const VyrCell*>(origin);
        EXPECT_TRUE(from->IsIn(box) || from->IsIn(it.other));
      }
    }
  }
}

TEST_F(Imprint, NeighboursShareWhatTheyHaveInCommon) {
  const VyrListPtrVyrBody boxes{Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)),
                                Keep(MakeBox(*factory_, {10, 5, 0}, 10, 10, 10)),
                                Keep(MakeBox(*factory_, {5, 2, 10}, 10, 5, 5))};
  // The operator takes a pointer to a list that is not const. Handing it a copy leaves boxes as
  // the reference for the volumes below.
  VyrListPtrVyrBody inputs = boxes;
  const std::unique_ptr<VyrTopCompatible> compatible(VyrCreateCompatibleForKro(factory_, nullptr, &inputs));
  compatible->Run();
  ASSERT_EQ(compatible->GetNumberOfResults(), 3);
  VyrListPtrVyrCell faces[3];
  // The results come in the order of the inputs. The array faces counts from 0 and the list boxes
  // from 1, hence i + 1.
  for (int i = 0; compatible->NextResult(); ++i) {
    VyrBody* const result = Keep(compatible->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_NEAR(MeasureVolume(result), MeasureVolume(boxes[i + 1]), 1e-6);
    result->GetAllCells(faces[i], 2);
  }
  // Counts a face only if the same cell is in both results. Two faces that merely lie in the same
  // place would add nothing.
  const auto measureCommon = [&](int a, int b) {
    double area = 0;
    for (VyrCell* const face : faces[a]) area += faces[b].Locate(face) ? MeasureArea(face) : 0;
    return area;
  };
  // The first two boxes meet at x = 10 over 5 by 10. The third stands on both at z = 10, over 5 by
  // 5 of the first and 2 by 5 of the second.
  EXPECT_NEAR(measureCommon(0, 1), 50, 1e-6);
  EXPECT_NEAR(measureCommon(0, 2), 25, 1e-6);
  EXPECT_NEAR(measureCommon(1, 2), 10, 1e-6);
}

TEST_F(Imprint, BodiesOfAnotherFactoryArePartedThere) {
  VyrGeoFactory* const other = VyrCreateKroContainer();
  VyrListPtrVyrBody boxes{MakeBox(*other, {0, 0, 0}, 10, 10, 10), MakeBox(*other, {10, 5, 0}, 10, 10, 10),
                          MakeBox(*other, {5, 2, 10}, 10, 5, 5)};
  {
    // The operator is made with factory_, but its inputs belong to the other factory, and the
    // results have to come out there.
    const std::unique_ptr<VyrTopCompatible> compatible(VyrCreateCompatibleForKro(factory_, nullptr, &boxes));
    compatible->Run();
    for (int i = 1; compatible->NextResult(); ++i) {
      VyrBody* const result = compatible->GetResult();
      EXPECT_EQ(result->GetFactory(), other);
      EXPECT_EQ(FindFaults(result), "");
      EXPECT_NEAR(MeasureVolume(result), MeasureVolume(boxes[i]), 1e-6);
    }
    // With the middle box from factory_ the list mixes two factories, and Run must refuse it.
    boxes[2] = Keep(MakeBox(*factory_, {10, 5, 0}, 10, 10, 10));
    const std::unique_ptr<VyrTopCompatible> mixed(VyrCreateCompatibleForKro(factory_, nullptr, &boxes));
    EXPECT_THROW(mixed->Run(), VyrTopOpIntError);
  }
  // This comes after the block, where both operators have been destroyed, as they were given
  // bodies of this factory.
  CloseFactoryOfBodies(other);
}

TEST_F(Imprint, WiresPartAShellOneAfterTheOther) {
  VyrBody* const shell = Keep(MakeGridShell(*factory_, 2));
  // The lines at x = 5 and y = 5 join those of the grid at 10, which makes 3 by 3 faces. The third
  // wire floats 50 above the shell and must leave no trace.
  VyrListPtrVyrBody wires{Keep(MakePolyline(*factory_, {{5, 0, 0}, {5, 20, 0}})),
                          Keep(MakePolyline(*factory_, {{0, 5, 0}, {20, 5, 0}})),
                          Keep(MakePolyline(*factory_, {{0, 0, 50}, {5, 5, 50}}))};
  const std::unique_ptr<VyrTopSplitShellByWires> split(VyrCreateSplitShellByWires(factory_, nullptr, &wires, shell));
  split->Run();
  VyrBody* const result = Keep(split->GetResult());
  EXPECT_EQ(FindFaults(result), "");
  EXPECT_EQ(result->GetNbCells(2), 9);
  EXPECT_NEAR(MeasureArea(result), 400, 1e-6);
  EXPECT_EQ(shell->GetNbCells(2), 4);
}

TEST_F(Imprint, ResultFacesStandInTheOrderOfTheInputs) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 1, 2, 3));
  VyrFaceOrder order(nullptr);
  order.AddInputBody(box);
  // The inputs are indexed before the output is named, and Run then sorts the output by that
  // index.
  order.Run_IndexingOfInputs();
  VyrBody* const copy = Keep(VyrFaceOrder::DuplicateAllShells(box));
  VyrListPtrVyrDomain shells[2];
  box->GetAllDomains(shells[0], 2, 2);
  copy->GetAllDomains(shells[1], 2, 2);
  // Reversing upsets the order, so that Run has something to put right. The comparison below is by
  // pointer: the copy has shells of its own, but they hold the box's faces.
  shells[1][1]->Reverse();
  order.SetOutputBody(copy);
  order.Run();
  for (int i = 1; i <= 6; ++i) EXPECT_EQ(shells[0][1]->GetCell(i), shells[1][1]->GetCell(i));
}

TEST_F(Imprint, BodiesClashWhenTheyTouchOrOverlap) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  // touches is the answer expected with the option for contact on, overlaps the one with it off.
  // Mere contact, as along an edge, gives true and false.
  struct Case {
    const char* name;
    VyrBody* other;
    bool touches, overlaps;
  };
  const Case cases[] = {
      {"apart", MakeBox(*factory_, {11, 0, 0}, 5, 5, 5), false, false},
      {"boxes that meet only as boxes",
       MakeSphere(*factory_, VyrMathAxis({12, 12, 12}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 3), false, false},
      {"neighbour", MakeBox(*factory_, {10, 0, 0}, 5, 5, 5), true, false},
      {"inside", MakeBox(*factory_, {2, 2, 2}, 5, 5, 5), true, true},
      {"around", MakeBox(*factory_, {-2, -2, -2}, 20, 20, 20), true, true},
      {"the same", MakeBox(*factory_, {0, 0, 0}, 10, 10, 10), true, true},
      {"bar through it", MakeBox(*factory_, {-5, 4, 4}, 20, 2, 2), true, true},
      {"ball through a face", MakeSphere(*factory_, VyrMathAxis({5, 5, 12}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 3), true,
       true},
      {"wire through it", MakePolyline(*factory_, {{-5, 5, 5}, {45, 5, 5}}), true, true},
      {"wire along an edge", MakePolyline(*factory_, {{-5, 0, 0}, {15, 0, 0}}), true, false},
      {"point on a face", MakePointBody(*factory_, {5, 5, 10}), true, false},
      {"point beside", MakePointBody(*factory_, {5, 5, 10.1}), false, false},
      {"point inside", MakePointBody(*factory_, {5, 5, 5}), true, true},
  };
  for (const Case& it : cases) {
    Keep(it.other);
    for (const bool contact : {true, false}) {
      const std::unique_ptr<VyrTopClashOperator> clash(VyrCreateTopClashOperator(factory_, nullptr, it.other, box));
      clash->SetQuickAnswer(true);
      clash->SetOption(contact);
      clash->Run();
      EXPECT_EQ(clash->IsClashing(), contact ? it.touches : it.overlaps) << it.name << contact;
    }
  }
  // All runs share this box, 26 of them, and none may leave it marked as touched.
  EXPECT_FALSE(box->IsTouched());
}

// Another body may stand in its memory by then.
TEST_F(Imprint, ABodyThatWentBeforeTheRunIsRefused) {
  VyrBody* const plate = MakePlate(0);
  const auto split = [&](VyrBody* wire, VyrBody* shell) {
    VyrListPtrVyrBody wires{wire};
    return VyrCreateSplitShellByWires(factory_, nullptr, &wires, shell);
  };
  // Each maker puts the doomed body in another place: as second operand, as wire, as shell, or
  // just as the owner of a face that is passed on.
  const std::function<VyrTopOperator*(VyrBody*)> makers[] = {
      [&](VyrBody* gone) { return VyrCreateTopClashOperator(factory_, nullptr, plate, gone); },
      [&](VyrBody* gone) { return VyrCreateCompatibleFull(factory_, nullptr, plate, gone); },
      [&](VyrBody* gone) { return split(gone, plate); }, [&](VyrBody* gone) { return split(plate, gone); },
      [&](VyrBody* gone) {
        VyrSurParam at;
        return VyrCreateTopPositionPtFaceOperator(factory_, nullptr, 1, &at, VyrCellsOf<VyrFace>(gone)[1]);
      }};
  for (const auto& make : makers) {
    // This body is not handed to Keep, because the test removes it itself, after the operator is
    // made and before it runs.
    VyrBody* const gone = MakeSheet(*factory_, {0, -1, -1}, {0, 2, 0}, {0, 0, 2});
    const std::unique_ptr<VyrTopOperator> op(make(gone));
    factory_->Remove(gone);
    // Opens and closes three run scopes, in place of other operators that run in between. The
    // operator must still notice that its input has gone.
    for (int i = 0; i < 3; ++i) VyrKroRunScope anyOtherRun;
    // The difference of the pointers is the index of the maker, which tells in a failure message
    // which operator it was.
    EXPECT_THROW(op->Run(), VyrTopOpIntError) << &make - makers;
  }
}

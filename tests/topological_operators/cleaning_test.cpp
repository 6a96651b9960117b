/*
 * Checks that topological operators leave no marks on their inputs, give unchanged faces back, and
 * take apart, turn or simplify what they are given. The tests build small bodies with the
 * fixture's factory, run an operator, and look at touched marks, counts, sizes and FindFaults.
 * Where journals take part, the order matters: a face is touched, the duplicator runs with a
 * journal, the mark is reset, and the smartify step then gets the same journal.
 */
#include <memory>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "NewTopoProtectedUtilities.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrKroJournalList.h"
#include "VyrKroRunScope.h"
#include "VyrLoop.h"
#include "VyrPCurve.h"
#include "VyrPartedCopy.h"
#include "VyrSetOfCrvParams.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrSmartifyBody.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopLayDownWiresOnShell.h"
#include "VyrTopSmallBodies.h"
#include "VyrTopToolsDuplicateDomains.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {
class Cleaning : public FactoryTest {};
}  // namespace

// A cut that is given up half-way leaves nothing on its inputs.
TEST_F(Cleaning, EndsWhatACutHasLeft) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const plate = Keep(MakeSheet(*factory_, {-5, -5, 5}, {20, 0, 0}, {0, 20, 0}));
  // Taken before the intersection, this 0 shows that the marks found below come from the
  // intersection and not from building the bodies.
  EXPECT_EQ(NewTopoProtectedUtilities::CheckResidualTouchedInFactory(factory_), 0);
  VyrTopBooleanOperator intersect(factory_);
  VyrBody* const cutting = Keep(intersect.IntersectShells(box, plate, nullptr, nullptr, 0, nullptr));
  EXPECT_NE(NewTopoProtectedUtilities::CheckResidualTouchedInFactory(factory_), 0);
  EXPECT_TRUE(box->IsTouched());
  // Cleaning works on one body at a time: the plate keeps its marks while the box has lost them,
  // so both calls are needed before the count is 0 again.
  NewTopoProtectedUtilities::CleanTemporaryBoolean(box);
  EXPECT_FALSE(box->IsTouched());
  EXPECT_TRUE(plate->IsTouched());
  NewTopoProtectedUtilities::CleanTemporaryBoolean(plate);
  EXPECT_EQ(NewTopoProtectedUtilities::CheckResidualTouchedInFactory(factory_), 0);
  // The places are still known.
  VyrListPtrVyrCell supports;
  // The two supports are the box and the plate's cells under the first cutting edge; cleaning
  // takes the marks away but must leave these relations.
  cutting->GetDomain(1)->GetCell(1)->GetLyingOnCells(nullptr, supports);
  EXPECT_EQ(supports.Size(), 2);
}

// Two cuts that cross without a common vertex are refused when the sheet has been copied already.
TEST_F(Cleaning, ACutThatFailsHalfWayLeavesNothing) {
  VyrBody* const sheet = Keep(MakeGridShell(*factory_, 2));
  // The first stretch runs along y = 3 and the last along x = 3, so the wire crosses itself at (3,
  // 3, 0), where neither stretch has a vertex.
  VyrBody* const wires = Keep(MakePolyline(*factory_, {{-1, 3, 0}, {8, 3, 0}, {8, 6, 0}, {3, 6, 0}, {3, -1, 0}}));
  VyrTopLayDownWiresOnShell lay(factory_, nullptr, nullptr, wires, sheet);
  lay.Run();
  VyrBody* const cutting = Keep(lay.GetResult());
  {
    // Guard and run end with this block, so the checks below see what is left after the failure.
    const FactoryGuard guard(factory_);
    const VyrKroRunScope run;
    EXPECT_THROW(VyrMakePartedCopy(sheet, cutting, nullptr), VyrSubdPropagatePositionIntError);
  }
  EXPECT_EQ(NewTopoProtectedUtilities::CheckResidualTouchedInFactory(factory_), 0);
  EXPECT_EQ(sheet->GetNbCells(2), 4);
  EXPECT_EQ(FindFaults(sheet), "");
}

// A face that was copied in case it would be cut, and was not, is the input's own again.
TEST_F(Cleaning, UnchangedFacesComeBackIntoAResult) {
  for (const bool isFrozen : {false, true}) {
    VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
    VyrCell* const top = CellAt<VyrFace>(box, {5, 5, 10});
    // The mark makes the duplicator copy this face, so that the result does not hold the face
    // itself until it has been smartified.
    top->Touch(box);
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList());
    VyrTopData data(nullptr, journal.get());
    VyrBody* result = factory_->CreateBody();
    const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(result->CreateSmartDuplicator(box, &data));
    duplicator->Run();
    top->ResetTouched();
    ASSERT_FALSE(top->IsIn(result));
    // In the second round the result is frozen: it must still take the face back, and still be
    // frozen afterwards.
    if (isFrozen) result->Freeze();
    VyrSmartifyBody::SmartifyAfterOperationAndUpdateJournal(factory_, nullptr, result, journal.get(), {box});
    Keep(result);
    EXPECT_TRUE(top->IsIn(result));
    EXPECT_EQ(result->IsFrozen(), isFrozen);
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_NEAR(MeasureVolume(result), 1000, 1e-6);
    VyrListPtrVyrGeometry lasts;
    journal->FindLasts(top, lasts);
    // The dropped copy must not stay in the journal as a successor: the last form of the top is
    // the top itself.
    EXPECT_EQ(lasts, VyrListPtrVyrGeometry{top});
  }
}

TEST_F(Cleaning, LoopsComeApartInTheirOrder) {
  VyrBody* const sheet = Keep(MakeHoledSheet(*factory_, 20, 10, 3));
  auto* const face = static_cast<VyrFace*>(sheet->GetDomain(1)->GetCell(1));
  for (int i = 1; i <= 2; ++i) {
    VyrListPtrVyrEdge edges;
    VyrListPtrVyrPCurve pcurves;
    VyrRawColl<VyrCrvLimits> limits;
    VyrRawCollint orientations;
    NewTopoProtectedUtilities::DismantleLoop(face->GetDomain(i), edges, pcurves, limits, orientations);
    ASSERT_EQ(edges.Size(), i == 1 ? 4 : 2);
    for (int k = 1; k <= edges.Size(); ++k) {
      // Indices count from 1, so the last edge is followed by the first: with four edges, 4 % 4 +
      // 1 = 1. An edge with orientation 1 ends at its high limit, otherwise at its low one. The
      // ends are compared on the pcurves, so the loop has to close in the surface's parameters.
      const int next = k % edges.Size() + 1;
      const VyrCrvParam end = orientations[k] == 1 ? limits[k].GetHigh() : limits[k].GetLow();
      const VyrCrvParam start = orientations[next] == 1 ? limits[next].GetLow() : limits[next].GetHigh();
      EXPECT_LT(pcurves[k]->EvalPoint(end).DistanceTo(pcurves[next]->EvalPoint(start)), 1e-6);
    }
  }
}

TEST_F(Cleaning, WiresTurnRoundAndEdgesComeInPieces) {
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 6, 0}}));
  VyrBody* const turned = Keep(factory_->CreateBody());
  const std::unique_ptr<VyrTopToolsDuplicateDomains> duplicator(
      VyrCreateTopToolsDuplicateDomains(wire, 1, 3, {}, nullptr, turned, 1));
  duplicator->Run();
  EXPECT_EQ(FindFaults(turned), "");
  VyrVertex *start = nullptr, *end = nullptr;
  static_cast<VyrWire*>(turned->GetDomain(1))->GetExtremities(start, end);
  // The input goes from (0, 0, 0) to (10, 6, 0), so y = 6 at the start and x = 0 at the end show
  // that the copy runs backwards.
  EXPECT_NEAR(start->GetMathPoint().GetY(), 6, 1e-9);
  EXPECT_NEAR(end->GetMathPoint().GetX(), 0, 1e-9);

  auto* const edge = static_cast<VyrEdge*>(turned->GetDomain(1)->GetCell(2));
  VyrSetOfCrvParams places;
  places.SetNumberOfPoints(1);
  VyrCrvParam at;
  // The edge is 10 long and 0.3 counts from its low limit, which gives pieces of 3 and 7. Points
  // in this set are numbered from 0, unlike domains and cells.
  at.SetParam(0.3, edge->GetLimits());
  places.SetPoint(0, at);
  VyrBody* pieces = nullptr;
  VyrTopSplitEdge(factory_, nullptr, turned, edge, places, pieces);
  Keep(pieces);
  EXPECT_EQ(FindFaults(pieces), "");
  ASSERT_EQ(pieces->GetDomain(1)->GetNbCells(), 2);
  // Along the wire, which runs against the edge.
  EXPECT_NEAR(static_cast<VyrEdge*>(pieces->GetDomain(1)->GetCell(1))->GetLength(), 7, 1e-6);
}

TEST_F(Cleaning, CompositeCurvesBecomeSimple) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const small = Keep(MakeBox(*factory_, {0, 0, 0}, 5, 5, 5));
  VyrTopBooleanOperator intersect(factory_);
  VyrBody* const cutting = Keep(intersect.IntersectShells(box, small, nullptr, nullptr, 0, nullptr));
  VyrListPtrVyrCell cells;
  cutting->GetAllCells(cells, 1);
  VyrListPtrVyrEdge edges;
  for (VyrCell* const cell : cells) edges.Append(static_cast<VyrEdge*>(cell));
  const double length = MeasureLength(cutting);
  // The edges are changed in place: the pointers gathered before are read again below, and the
  // total length must be the old one.
  NewTopoProtectedUtilities::MergedCurvesSimplification(cutting, edges, nullptr, nullptr);
  for (const VyrEdge* const edge : edges) EXPECT_STREQ(edge->GetCurve()->GetTypeName(), "VyrSimCurve");
  EXPECT_NEAR(MeasureLength(cutting), length, 1e-6);
  EXPECT_EQ(FindFaults(cutting), "");
}

TEST_F(Cleaning, ClosedShellsKnowWhichWayTheyLook) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 1, 1, 1));
  VyrListPtrVyrDomain shells;
  box->GetAllDomains(shells, 2, 2);
  // The box's shell gives 1; the copy below is made from the same shells turned round, so its sign
  // must be the opposite.
  EXPECT_EQ(VyrTopOriShellVsVolume(factory_, static_cast<VyrShell*>(shells[1]), nullptr), 1);
  VyrBody* const turned = Keep(factory_->CreateBody());
  const std::unique_ptr<VyrTopToolsDuplicateDomains> duplicator(
      VyrCreateTopToolsDuplicateDomains(box, 1, 3, shells, nullptr, turned, 1));
  duplicator->Run();
  EXPECT_EQ(VyrTopOriShellVsVolume(factory_, static_cast<VyrShell*>(turned->GetDomain(1)), nullptr), -1);
}

// Two results of one input, each with a copy of its top.
TEST_F(Cleaning, AResultTakesUnchangedFacesFromAnother) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrCell* const top = CellAt<VyrFace>(box, {5, 5, 10});
  VyrBody* results[2];
  VyrRef<VyrKroJournalList> journals[3];
  for (auto& journal : journals) journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList());
  // The mark is reset at the end of a round and has to be set anew for the next duplicator. Each
  // result thus gets its own copy of the top, tied to the box by the journal of the same index.
  for (const int i : {0, 1}) {
    top->Touch(box);
    VyrTopData data(nullptr, journals[i].get());
    results[i] = Keep(factory_->CreateBody());
    const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(results[i]->CreateSmartDuplicator(box, &data));
    duplicator->Run();
    top->ResetTouched();
  }
  VyrFace *const old = CellAt<VyrFace>(results[0], {5, 5, 10}), *const model = CellAt<VyrFace>(results[1], {5, 5, 10});
  ASSERT_NE(old, model);

  VyrTopData data(nullptr, journals[2].get());
  // Without the first journal nothing tells that old and model stem from one face, so old stays.
  // With both, they can be traced back to the box's top and model takes the place of old. The
  // result is a separate body, so results[0] serves both rounds and still holds old at the end.
  for (const bool hasJournals : {false, true}) {
    const std::unique_ptr<VyrSmartifyBody> smartify(VyrCreateSmartifyBodyUsingJournals(
        factory_, &data, results[0], results[1], hasJournals ? journals[0].get() : nullptr, journals[1].get()));
    smartify->Run();
    VyrListValVyrUnicodeString faults, shared;
    EXPECT_EQ(smartify->CheckAfterRun(faults, shared), 1);
    EXPECT_EQ(faults.Size(), 0);
    EXPECT_EQ(shared.Size(), hasJournals ? 1 : 0);
    VyrBody* const result = Keep(smartify->GetResult());
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_NEAR(MeasureVolume(result), 1000, 1e-6);
    EXPECT_TRUE((hasJournals ? model : old)->IsIn(result));
  }
  EXPECT_TRUE(old->IsIn(results[0]));
  VyrListPtrVyrGeometry lasts;
  journals[2]->FindLasts(old, lasts);
  EXPECT_EQ(lasts, VyrListPtrVyrGeometry{model});
}

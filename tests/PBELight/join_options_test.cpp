/*
 * Runs joins of small flat sheets under one option after another and compares the result with
 * counts, lengths, areas and volumes that can be worked out by hand. MakeJoin takes the bodies, a
 * tolerance and a callback that sets options; the test then calls Run and fetches the body with
 * GetResult, while Join does it all in one call. Counts holds domains, faces, edges and vertices,
 * in this order, so a closed box is {1, 6, 12, 8}. The factory, the configuration and the journal
 * come from the fixture, and a level set on the configuration holds for joins made after it.
 */
#include <gtest/gtest.h>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "JoinTest.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "VyrCreateTopAssemble.h"
#include "VyrErrors.h"
#include "VyrExtHybAssemble.h"
#include "VyrGeoFactory.h"
#include "VyrNurbsSurface.h"
#include "VyrPlane.h"
#include "VyrRemoveLocated.h"

namespace {

constexpr short kClassicLevel = 8000;

class JoinOptions : public JoinTest {
protected:
  VyrBody* MakeRectangle(const VyrMathPoint& corner, double x, double y) {
    return Keep(MakeSheet(*factory_, corner, {x, 0, 0}, {0, y, 0}));
  }
};

TEST_F(JoinOptions, ALocalJoinLeavesTheOtherEdgesAlone) {
  VyrBody* const corner = MakeRectangle({0, 0, 0}, 10, 10);
  VyrBody* const right = MakeRectangle({10, 0, 0}, 10, 10);
  // This sheet lies 0.0005 above the upper edge of the corner sheet, within the tolerance of
  // 0.001, so it is the list of cells that must keep it apart.
  VyrBody* const above = MakeRectangle({0, 10, 0.0005}, 10, 10);
  for (const short level : {VyrNewestKroLevel, kClassicLevel}) {
    configuration_->SetLevel(level);
    const auto join = MakeJoin({corner, right, above}, 0.001, [&](VyrHybAssemble& it) {
      it.SetBorderMode(0);
      it.SetCellsToMerge({CellAt<VyrEdge>(corner, {10, 5, 0}), CellAt<VyrEdge>(right, {10, 5, 0})});
    });
    join->Run();
    // Three sheets bring 12 edges and 12 vertices. The one joint takes away 1 edge and 2 vertices,
    // and the sheet above stays a domain of its own.
    EXPECT_EQ(Count(Keep(join->GetResult())), (Counts{2, 3, 11, 10}));
  }
}

// The edges of a slit have the same ends as soon as their neighbours are joined.
TEST_F(JoinOptions, ALocalJoinLeavesASlitOpen) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}));
  VyrListPtrVyrBody sheets;
  VyrListPtrVyrCell edges;
  for (const double k : {1, -1}) {  // the second sheet is the first one, turned round
    PatchBody parts(*factory_);
    // The side at x = 0 consists of three edges with their middles at y = -4, 0 and 4, and both
    // sheets have the same three.
    parts.AddFace(plane,
                  {parts.MakePolygon(
                      plane, {{0, -6 * k}, {0, -2 * k}, {0, 2 * k}, {0, 6 * k}, {-10 * k, 6 * k}, {-10 * k, -6 * k}})});
    sheets.Append(Keep(parts.MakeShell()));
    // Lists count from 1, so sheets[sheets.Size()] is the sheet just appended. The edge at y = 0
    // is not listed and has to stay open.
    for (const double y : {-4, 4}) edges.Append(CellAt<VyrEdge>(sheets[sheets.Size()], {0, y, 0}));
  }
  const VyrBody* const joined = Join(sheets, 0.001, [&](VyrHybAssemble& join) { join.SetCellsToMerge(edges); });
  // The 2 joints leave 10 of 12 edges and 8 of 12 vertices. The two middle edges now run between
  // the same two vertices and are still two edges.
  EXPECT_EQ(Count(joined), (Counts{1, 2, 10, 8}));
}

TEST_F(JoinOptions, MatchingVerticesMeetBeyondTheTolerance) {
  VyrBody* const left = MakeRectangle({0, 0, 0}, 10, 10);
  VyrBody* const right = MakeRectangle({10.02, 0, 0}, 10, 10);
  const auto match = [&](VyrCell* a, VyrCell* b) {
    const auto join = MakeJoin({left, right}, 0.01, [&](VyrHybAssemble& it) { it.SetMatchingCells({a, b}); });
    join->Run();
    return Count(Keep(join->GetResult()));
  };
  VyrCell* const vertices[] = {CellAt<VyrVertex>(left, {10, 0, 0}), CellAt<VyrVertex>(right, {10.02, 0, 0})};
  // The gap of 0.02 is twice the tolerance, so all 8 edges and both domains remain, and only one
  // of the 8 vertices goes.
  EXPECT_EQ(match(vertices[0], vertices[1]), (Counts{2, 2, 8, 7}));
  // A vertex cannot be matched with an edge. The exception may come from Run or from GetResult, as
  // match calls both.
  EXPECT_THROW(match(vertices[0], CellAt<VyrEdge>(right, {10.02, 5, 0})), VyrTopOpIntError);
}

TEST_F(JoinOptions, ResultsMayComeApart) {
  // The sheet that touches nothing stands between the two that belong together, so the results
  // cannot simply follow the order of the inputs.
  const VyrListPtrVyrBody sheets{MakeRectangle({0, 0, 0}, 10, 10), MakeRectangle({30, 0, 0}, 10, 10),
                                 MakeRectangle({10, 0, 0}, 10, 10)};
  const auto join = MakeJoin(sheets, 0.001, [](VyrHybAssemble& it) { it.SetReturnSeparateBodies(1); });
  join->Run();
  std::vector<int> faces;
  // NextResult comes before each GetResult, the first one included, and ends the loop when it
  // returns false.
  while (join->NextResult()) {
    const VyrBody* const result = Keep(join->GetResult(journal_.get()));
    faces.push_back(result->GetNbCells(2));
  }
  EXPECT_EQ(faces, (std::vector<int>{2, 1}));
}

TEST_F(JoinOptions, SeamsHaveNamesWhereSeveralResultsAreExpected) {
  const Options cases[] = {[](VyrHybAssemble& join) { join.SetReturnSeparateBodies(1); },
                           [](VyrHybAssemble& join) { SetMergeInternalEdges(&join, 1); }};
  for (const Options& setOptions : cases) {
    // The 16 edges of four sheets lose one at each of 4 joints, and their 16 corners fall together
    // in 9 points.
    EXPECT_EQ(Count(Join(KeepAll(MakeGridOfSheets(*factory_, 2)), 0.001, setOptions)), (Counts{1, 4, 12, 9}));
  }
}

// Only what the join has touched is simplified: the other faces of an input keep their borders.
TEST_F(JoinOptions, SimplificationStaysWithWhatWasJoined) {
  VyrBody* const strip = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}, {30, 0, 0}}));
  VyrBody* const end = Keep(MakeSheet(*factory_, {30, 0, 0}, {10, 0, 0}, {0, 8, 0}));
  const VyrBody* const joined = Join({strip, end}, 0.001, [](VyrHybAssemble& join) { join.SetSimplifyMode(1); });
  ASSERT_TRUE(joined);
  // Four faces go in. The last one of the strip becomes one with the end sheet, while the two
  // joints inside the strip stay. The area is 40 * 8 = 320.
  EXPECT_EQ(joined->GetNbCells(2), 3);
  EXPECT_NEAR(MeasureArea(joined), 320, 1e-9);
}

// A joint that stays open between two of four sheets round a point: no face may lie on both sides of it.
TEST_F(JoinOptions, SimplificationKeepsTheSlitOfALocalJoin) {
  const VyrMathPoint corners[] = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}};
  const VyrMathPoint joints[] = {{10, 5, 0}, {15, 10, 0}, {10, 15, 0}};
  VyrListPtrVyrBody sheets;
  for (const VyrMathPoint& corner : corners) sheets.Append(MakeRectangle(corner, 10, 10));
  VyrListPtrVyrCell edges;
  for (int i = 0; i < 3; ++i) {
    // Joint i lies between sheets i + 1 and i + 2: (10, 5) between the first and the second, and
    // so on. The joint at (5, 10), between the fourth and the first, is not listed and stays open.
    for (const int sheet : {i + 1, i + 2}) edges.Append(CellAt<VyrEdge>(sheets[sheet], joints[i]));
  }
  const VyrBody* const joined = Join(sheets, 0.001, [&](VyrHybAssemble& join) {
    join.SetCellsToMerge(edges);
    join.SetSimplifyMode(1);
  });
  ASSERT_TRUE(joined);
  // A single face over all four sheets would have itself on both sides of the slit, so two faces
  // are the fewest possible.
  EXPECT_EQ(joined->GetNbCells(2), 2);
  EXPECT_NEAR(MeasureArea(joined), 400, 1e-9);
}

// Its edges are shared with the result, and one of them moves to the surface of the first sheet.
TEST_F(JoinOptions, AJoinedShellIsSimplifiedWithItsNeighbour) {
  VyrBody* const wall = Keep(MakeSheet(*factory_, {10, 0, 0}, {0, 10, 0}, {0, 0, 10}));
  VyrBody* const corner = Join({MakeRectangle({0, 0, 0}, 10, 10), wall});
  const VyrBody* const joined =
      Join({MakeRectangle({-10, 0, 0}, 10, 10), corner}, 0.001, [](VyrHybAssemble& join) { join.SetSimplifyMode(1); });
  // The flat sheets become one face of 20 by 10, but its long sides keep their vertices at x = 0.
  // It therefore has 6 edges and 6 vertices, to which the wall adds 3 edges and 2 vertices.
  EXPECT_EQ(Count(joined), (Counts{1, 2, 9, 8}));
  EXPECT_NEAR(MeasureArea(joined), 300, 1e-9);
}

// They enclose nothing, and no border between them may go.
TEST_F(JoinOptions, SheetsOnOneAnotherStayTwoFaces) {
  const VyrListPtrVyrBody sheets{MakeRectangle({0, 0, 0}, 10, 10), MakeRectangle({0, 0, 0}, 10, 10)};
  const VyrBody* const joined = Join(sheets, 0.001, [](VyrHybAssemble& join) {
    join.SetVolumeCreationMode(1);
    join.SetSimplifyMode(1);
  });
  ASSERT_TRUE(joined);
  // The edges merge in pairs, so each has a face on either side as in a closed shell. Even so, no
  // cell of dimension 3 may come of it.
  EXPECT_EQ(Count(joined), (Counts{1, 2, 4, 4}));
  EXPECT_EQ(joined->GetNbCells(3), 0);
}

TEST_F(JoinOptions, RegularisationTakesNeedlesOff) {
  PatchBody patch(*factory_);
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  // A square of 10 with a spike on its upper side, 4 high and 0.005 wide, which is half the
  // tolerance used below. The flanks of the spike lengthen the border from 40 to 48.
  patch.AddFace(plane, {patch.MakePolygon(
                           plane, {{0, 0}, {10, 0}, {10, 10}, {5.005, 10}, {5.005, 14}, {5, 14}, {5, 10}, {0, 10}})});
  VyrListPtrVyrBody sheets{Keep(patch.MakeShell())};
  EXPECT_NEAR(MeasureLength(Join(sheets, 0.01)), 48, 1e-9) << "a join alone leaves the border";

  VyrTopData data(configuration_.get(), journal_.get());
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssembleForRegularize(factory_, &data, &sheets));
  // This operator does not come from MakeJoin, which is otherwise given the tolerance, so it has
  // to be set here before the run.
  join->SetTolerance(0.01);
  const VyrBody* const regular = RunJoin(*join, sheets);
  // The upper side stays divided where the spike stood, hence 5 edges and not 4.
  EXPECT_EQ(Count(regular), (Counts{1, 1, 5, 5}));
  EXPECT_NEAR(MeasureLength(regular), 40, 0.01);
}

// The extension counts them from 0, as records do.
TEST_F(JoinOptions, AnInputGivesWayToAnother) {
  VyrBody *const sheet = MakeRectangle({0, 0, 0}, 10, 10), *const beside = MakeRectangle({10, 0, 0}, 10, 10);
  VyrBody* const far = MakeRectangle({50, 0, 0}, 10, 10);
  const auto join = MakeJoin({sheet, far}, 0.001);
  auto& extension = static_cast<VyrExtHybAssemble&>(*join->RequireExtensible());
  EXPECT_EQ(extension.GetInputBody(1), far);
  // With two inputs the valid numbers are 0 and 1. The first one past the end gives a null pointer
  // and no exception.
  EXPECT_EQ(extension.GetInputBody(2), nullptr);
  extension.SetInputBody(beside, 1);
  EXPECT_EQ(Count(RunJoin(*join, {sheet, beside})), (Counts{1, 2, 7, 6}));
}

TEST_F(JoinOptions, EdgesAreFollowedAfterTheRun) {
  VyrBody* const wide = MakeRectangle({0, 0, 0}, 20, 10);
  VyrBody* const left = MakeRectangle({0, -10, 0}, 10, 10);
  VyrBody* const right = MakeRectangle({10, -10, 0}, 10, 10);
  const auto join = MakeJoin({wide, left, right}, 0.001, [](VyrHybAssemble& it) { KeepInformationClasses(&it); });
  const VyrBody* const joined = RunJoin(*join, {wide, left, right});
  const VyrBody* const merged = Keep(join->GetAllMergedEdges());
  // The long edge of the wide sheet is cut at x = 10 into two pieces of 10, and the joint between
  // the two lower sheets is the third edge.
  EXPECT_EQ(merged->GetNbCells(1), 3);
  EXPECT_NEAR(MeasureLength(merged), 30, 1e-9);

  VyrListPtrVyrEdge images, others;
  GetImageEdgesFromInitialEdge(join.get(), CellAt<VyrEdge>(wide, {10, 0, 0}), wide, nullptr, images);
  EXPECT_EQ(images.Size(), 2);
  // Seen from the left sheet the edge has one image, which must be the very same object as one of
  // the two found from the wide sheet.
  GetImageEdgesFromInitialEdge(join.get(), CellAt<VyrEdge>(left, {5, 0, 0}), left, VyrCellsOf<VyrFace>(left)[1],
                               others);
  ASSERT_EQ(others.Size(), 1);
  EXPECT_TRUE(images.Locate(others[1]));
  EXPECT_TRUE(others[1]->IsIn(joined));

  // Where its faces go over from convex to concave it has become several.
  VyrBody* const twisted = Keep(
      MakeSurfaceBody(*factory_, factory_->CreateNurbsSurface(1, {0, 20}, {2, 2}, 1, {0, 10}, {2, 2},
                                                              {{0, 0, 0}, {20, 0, 0}, {0, -10, -5}, {20, -10, 5}})));
  const auto cut = MakeJoin({wide, twisted}, 0.001, [](VyrHybAssemble& it) { KeepInformationClasses(&it); });
  const VyrBody* const ridge = RunJoin(*cut, {wide, twisted});
  GetImageEdgesFromInitialEdge(cut.get(), CellAt<VyrEdge>(wide, {10, 0, 0}), wide, nullptr, images);
  ASSERT_EQ(images.Size(), 3);
  double length = 0;
  for (const VyrEdge* const piece : images) length += piece->IsIn(ridge) ? piece->GetLength() : 0;
  EXPECT_NEAR(length, 20, 1e-6);

  // Between faces that have become one there is none left.
  const auto flat = MakeJoin({wide, left}, 0.001, [](VyrHybAssemble& it) {
    KeepInformationClasses(&it);
    it.SetSimplifyMode(1);
  });
  EXPECT_EQ(RunJoin(*flat, {wide, left})->GetNbCells(2), 1);
  GetImageEdgesFromInitialEdge(flat.get(), CellAt<VyrEdge>(left, {5, 0, 0}), left, nullptr, images);
  // The list still held three edges from the call before, so the search must empty it even when it
  // finds nothing.
  EXPECT_EQ(images.Size(), 0);
}

// From outside, a gap between two sides may open the way to the side behind them.
TEST_F(JoinOptions, ASolidWithGapsHasItsMatterInside) {
  for (const double height : {5.0, 10.0, 20.0}) {
    for (const VyrMathVector& off : {VyrMathVector(0.01, 0, 0), {0, 0.01, 0}, {0, 0, 0.01}}) {
      SCOPED_TRACE(height);
      VyrListPtrVyrBody sheets;
      for (VyrBody* const sheet : TakeApart(Keep(MakeBox(*factory_, {0, 0, 0}, 5, 5, height)))) {
        VyrMathBox extent;
        sheet->GetBoundingBox(extent);
        // With off along x, the side at x = 5 gives 2.5 * 0.01 = 0.025 and is dropped. The
        // opposite side gives -0.025 and the other four give 0, so five sheets stay.
        if ((extent.GetCenter() - VyrMathPoint(2.5, 2.5, height / 2)) * off < 0.01) sheets.Append(sheet);
      }
      const VyrMathVector u = off.GetX() ? VyrMathVector(0, 5, 0) : VyrMathVector(5, 0, 0);
      const VyrMathVector v = off.GetZ() ? VyrMathVector(0, 5, 0) : VyrMathVector(0, 0, height);
      // Dividing by 0.01 makes off a unit step: 501 * 0.01 = 5.01. The new side thus stands 0.01
      // outside the old one, within the tolerance of 0.05.
      const VyrMathPoint corner = VyrMathO + off * ((off.GetZ() ? height : 5) / 0.01 + 1);
      sheets.Append(Keep(MakeSheet(*factory_, corner, u, v)));
      const VyrBody* const solid = Join(sheets, 0.05, [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); });
      EXPECT_NEAR(MeasureVolume(solid), 25 * height, 1);
    }
  }
}

// Wherever the host stops the join, nothing of it is left, and the inputs can be joined again.
TEST_F(JoinOptions, AStoppedJoinLeavesNothingBehind) {
  // Static, so that the callback can use it without a capture.
  static int stepsLeft;
  const VyrListPtrVyrBody sheets = TakeApart(Keep(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30)));
  for (const short level : {VyrNewestKroLevel, kClassicLevel}) {
    configuration_->SetLevel(level);
    int stops = 0;
    // Pass n lets n calls of the callback go by and stops the join at the next one. If a join asks
    // 3 times, passes 0 to 2 are stopped, pass 3 runs through, and stops ends at 4.
    for (bool wasStopped = true; wasStopped; ++stops) {
      SCOPED_TRACE(stops);
      // Declared before the join and so destroyed after it, once the operator of this pass is
      // gone.
      const FactoryGuard guard(factory_);
      stepsLeft = stops;
      const auto join = MakeJoin(sheets, 0.01, [](VyrHybAssemble& it) {
        it.EnableInterrupt([](int, int) -> unsigned char { return stepsLeft-- == 0; });
      });
      wasStopped = false;
      try {
        join->Run();
        factory_->Remove(join->GetResult());
      } catch (const VyrError&) {
        wasStopped = true;
      }
    }
    EXPECT_GT(stops, level == kClassicLevel ? 20 : 5) << "both passes can be stopped";
  }
}

TEST_F(JoinOptions, PolyhedralSheetsAreJoinedToo) {
  VyrListPtrVyrBody sheets = TakeApart(Keep(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30)));
  for (VyrBody* sheet : sheets) sheet->MarkPolyhedral();
  const auto makeSolid = [](VyrHybAssemble& join) { join.SetVolumeCreationMode(1); };
  const VyrBody* const solid = Join(sheets, 0.001, makeSolid);
  EXPECT_EQ(Count(solid), (Counts{1, 6, 12, 8}));
  EXPECT_NEAR(MeasureVolume(solid), 6000, 1e-6);
}

TEST_F(JoinOptions, CountForPolyhedralSheetsToo) {
  const std::pair<const char*, Options> cases[] = {
      {"none", {}},
      {"simplified", [](VyrHybAssemble& join) { join.SetSimplifyMode(1); }},
      {"separate bodies", [](VyrHybAssemble& join) { join.SetReturnSeparateBodies(1); }},
      {"flat joints only",
       [](VyrHybAssemble& join) {
         // The joint at x = 10 is flat and the one at x = 20 is a right angle, so a limit of 30
         // parts the two.
         join.SetAngleMode(1);
         join.SetAngleValue(30);
       }},
  };
  for (const auto& [name, setOptions] : cases) {
    // One text for exact sheets and one for polyhedral ones, with arePolyhedral as the index.
    // Comparing them whole covers the bodies, the merged edges and a possible error at once.
    std::ostringstream results[2];
    for (const bool arePolyhedral : {false, true}) {
      // Made anew in each pass, because the mark is set on the body itself.
      const VyrListPtrVyrBody sheets{MakeRectangle({0, 0, 0}, 10, 10), MakeRectangle({10, 0, 0}, 10, 10),
                                     Keep(MakeSheet(*factory_, {20, 0, 0}, {0, 10, 0}, {0, 0, 10})),
                                     MakeRectangle({50, 0, 0}, 10, 10)};
      for (VyrBody* const sheet : sheets) {
        if (arePolyhedral) sheet->MarkPolyhedral();
      }
      std::ostringstream& result = results[arePolyhedral];
      const auto join = MakeJoin(sheets, 0.001, setOptions);
      try {
        join->Run();
      } catch (const VyrError& error) {
        result << error.GetMsgId();
        VyrRemoveLocated(error);
        // The id of the error is then the whole text of this pass, so both kinds of sheets have to
        // fail alike or not at all.
        continue;
      }
      while (join->NextResult()) {
        const VyrBody* const body = Keep(join->GetResult(journal_.get()));
        result << Count(body) << "; ";
        EXPECT_EQ(body->IsPolyhedral(), arePolyhedral);
      }
      result << Keep(join->GetAllMergedEdges())->GetNbCells(1) << " merged";
    }
    EXPECT_EQ(results[0].str(), results[1].str()) << name;
  }
}

TEST_F(JoinOptions, PolyhedralSheetsAreNotJoinedWithExactOnes) {
  VyrListPtrVyrBody sheets = KeepAll(MakeGridOfSheets(*factory_, 2));
  sheets[1]->MarkPolyhedral();
  const auto join = MakeJoin(sheets, 0.01);
  // Run reports the mixture by its return value and does not throw; the exception comes when the
  // result is asked for.
  EXPECT_EQ(join->Run(), 1);
  try {
    join->GetResult();
    ADD_FAILURE() << "no error";
  } catch (const VyrError& error) {
    EXPECT_TRUE(std::string(error.what()).ends_with("'the bodies must all be polyhedral, or none of them'"));
  }
}

}  // namespace

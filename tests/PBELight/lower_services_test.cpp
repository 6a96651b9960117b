/*
 * Small flat bodies of known size are put through topology services, and the answers are compared
 * with values worked out by hand. Some services are reached through an interface object looked up
 * by symbol name at run time, others through the static functions of QlmLightProtectedUtilities.
 * Where a question has several typical answers, a table of rows lists the input and the expected
 * outcome, and one loop puts each row to the same service. Operators that are objects have to be
 * run before their result is taken.
 */
#include <dlfcn.h>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "QlmLightProtectedUtilities.h"
#include "TestBodies.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrTopOperItf.h"
#include "VyrTopSplitShellByWires.h"

namespace {

// Reached as lower libraries reach them, by name.
class LowerServices : public CellsTest {
protected:
  // The symbol is looked up on the first call, and the static pointer serves the later ones.
  // RTLD_DEFAULT searches the global scope of the process, so the library that exports the name
  // must be loaded by then.
  static VyrTopOperItf& GetServices() {
    using Getter = VyrTopOperItf* (*)();
    static const auto get = reinterpret_cast<Getter>(dlsym(RTLD_DEFAULT, "GetTopOperItfQlmLight"));
    return *get();
  }
  // Each face comes from a sheet of its own, so two faces made here share no edge or vertex, even
  // where they lie in the same place. The lists of cells count from one.
  VyrFace* MakeFace(const VyrMathPoint& corner, const VyrMathVector& u, const VyrMathVector& v) {
    return CellsOf<VyrFace>(Keep(MakeSheet(*factory_, corner, u, v)))[1];
  }
};

TEST_F(LowerServices, TellFacesThatCoverEachOther) {
  const VyrMathVector x(10, 0, 0), y(0, 10, 0);
  VyrFace* const face = MakeFace({0, 0, 0}, x, y);
  const struct {
    const char* name;
    VyrCell* other;
    double tolerance;
    // A shift of 0.005 passes under a tolerance of 0.01 and one of 0.05 does not. The outline has
    // to agree as well, so 15 against 10 in length fails, while a hole inside an equal outline
    // does not matter.
    bool areCoincident;
  } rows[] = {
      {"itself, turned round", MakeFace({0, 0, 0}, y, x), 0, true},
      {"a little above", MakeFace({0, 0, 0.005}, x, y), 0.01, true},
      {"too far above", MakeFace({0, 0, 0.05}, x, y), 0.01, false},
      {"longer", MakeFace({0, 0, 0}, x * 1.5, y), 0.01, false},
      {"beside", MakeFace({10, 0, 0}, x, y), 0.01, false},
      {"with a hole", CellsOf<VyrFace>(Keep(MakeHoledSheet(*factory_, 10, 10, 2)))[1], 0.01, true},
      {"an edge", CellsOf<VyrEdge>(face)[1], 0.01, false},
  };
  for (const auto& row : rows) {
    EXPECT_EQ(GetServices().AreFacesCoincident(factory_, level_, face, row.other, row.tolerance), row.areCoincident)
        << row.name;
    // Asked the other way round, the answer must be the same. The edge row thus puts a cell that
    // is no face in either place, which has to give false.
    EXPECT_EQ(GetServices().AreFacesCoincident(factory_, level_, row.other, face, row.tolerance), row.areCoincident)
        << row.name;
  }
}

TEST_F(LowerServices, FindThinFaces) {
  // The profile has three pieces, so the strip has three faces. The middle one is only 0.002 wide,
  // from x = 10 to x = 10.002, and lies below the tolerance of 0.01.
  VyrBody* const strip = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {10.002, 0, 0}, {20, 0, 5}}));
  VyrListPtrVyrFace thin;
  QlmLightProtectedUtilities::DetectThinFaces(factory_, level_, strip, 0.01, thin);
  ASSERT_EQ(thin.Size(), 1);
  EXPECT_EQ(thin[1], CellAt<VyrFace>(strip, {10.001, 4, 0}));
  for (VyrFace* const face : CellsOf<VyrFace>(strip)) {
    // The question about a single face must agree with the search through the whole body.
    EXPECT_EQ(GetServices().IsAThinFace(face, factory_, level_, 0.01), face == thin[1]);
  }
  EXPECT_FALSE(GetServices().IsAThinFace(CellsOf<VyrVertex>(strip)[1], factory_, level_, 0.01));
}

TEST_F(LowerServices, FindTheCellUnderAPoint) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  const struct {
    const char* name;
    VyrBody* body;
    // The expected cell is the one of lowest dimension at the point: a border point gives the edge
    // and not the face, a corner gives the vertex. A point off the sheet gives null, and so does a
    // wire, although it lies on the sheet.
    const VyrCell* cell;
  } rows[] = {
      {"inside", MakePointBody(*factory_, {5, 4, 0}), CellsOf<VyrFace>(sheet)[1]},
      {"on the border", MakePointBody(*factory_, {5, 0, 0}), CellAt<VyrEdge>(sheet, {5, 0, 0})},
      {"at a corner", MakePointBody(*factory_, {10, 10, 0}), CellAt<VyrVertex>(sheet, {10, 10, 0})},
      {"above", MakePointBody(*factory_, {5, 4, 1}), nullptr},
      {"a wire", MakePolyline(*factory_, {{1, 1, 0}, {5, 5, 0}}), nullptr},
  };
  for (const auto& row : rows) {
    EXPECT_EQ(QlmLightProtectedUtilities::GetCellThroughLayDown(Keep(row.body), sheet, factory_, level_), row.cell)
        << row.name;
  }
}

TEST_F(LowerServices, DisconnectAShellInPacks) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  // The wire runs from border to border at x = 3 and so parts the sheet completely, into 3 by 10
  // and 7 by 10.
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{3, 0, 0}, {3, 10, 0}}));
  VyrListPtrListPOfVyrCell packs;
  VyrBody* const result =
      Keep(QlmLightProtectedUtilities::DisconnectShell(factory_, level_, sheet, wire, nullptr, &packs));
  EXPECT_EQ(result->GetNbCells(2), 2);
  ASSERT_EQ(packs.Size(), 2);
  for (const VyrListPtrVyrCell* const pack : packs) {
    ASSERT_EQ(pack->Size(), 1);
    EXPECT_TRUE((*pack)[1]->IsIn(result));
    // The lists in packs belong to the caller, who has to delete each of them. The cells in them
    // belong to the result.
    delete pack;
  }
}

TEST_F(LowerServices, SplitAShellByAWireThatStopsShort) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  // The wire ends 2 short of one border and 3 short of the other. Only when it is prolonged at
  // both ends does it cut off the face from x = 0 to x = 3, with an area of 3 * 10 = 30.
  VyrListPtrVyrBody wires{Keep(MakePolyline(*factory_, {{3, 2, 0}, {3, 7, 0}}))};
  const std::unique_ptr<VyrTopSplitShellByWires> split(
      GetServices().CreateSplitShellByWiresBasicExtrapol(factory_, &data_, &wires, sheet));
  split->Run();
  EXPECT_NEAR(MeasureArea(CellAt<VyrFace>(Keep(split->GetResult()), {1.5, 5, 0})), 30, 1e-6);
}

TEST_F(LowerServices, TakeTheFacesAroundABorder) {
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}));
  // The limits must be set before the body is made, as they give it its size: 40 by 40 in 4 by 4
  // faces of 10 by 10 each.
  plane->SetLimits({{0, 0, plane}, {40, 40, plane}});
  VyrBody* const grid = Keep(MakeSurfaceBody(*factory_, plane, 4, 4));
  VyrBody* const holed = Keep(MakeHoledSheet(*factory_, 20, 20, 2));
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {5, 5, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrListPtrVyrCell hole;
  for (VyrEdge* const edge : CellsOf<VyrEdge>(holed)) {
    // The edges of the hole are told from the outer ones by distance: they lie 2 from the centre,
    // the middles of the outer edges 10.
    if (edge->GetRepresentativePoint().DistanceTo({10, 10, 0}) < 3) hole.Append(edge);
  }
  const struct {
    const char* name;
    VyrBody* untrim;
    VyrListPtrVyrCell cells;
    VyrMathPoint centre;
    // Four grid faces make 400. In the second row they are those round the edge at x = 20, from x
    // = 10 to x = 30; the hole is not to be untrimmed there, so the half of it beyond x = 10 is
    // missing, 4 * pi / 2. In the third row the edge touches two grid faces only, but the sheet
    // reaches over four.
    double area;
  } rows[] = {
      {"a hole", holed, hole, {10, 10, 0}, 400},
      {"an edge along edges", holed, {CellAt<VyrEdge>(holed, {20, 10, 0})}, {20, 10, 0}, 400 - 2 * VyrPI},
      {"an edge that parts no face alone", sheet, {CellAt<VyrEdge>(sheet, {10, 5, 0})}, {10, 10, 0}, 400},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    VyrBody* const local = Keep(
        QlmLightProtectedUtilities::CreateLocalUntrimFromGlobalUntrim(factory_, level_, row.untrim, grid, row.cells));
    ASSERT_TRUE(local);
    EXPECT_EQ(FindFaults(local), "");
    EXPECT_EQ(local->GetNbCells(2), 1);
    EXPECT_NEAR(MeasureArea(local), row.area, 1e-3);
    VyrMathBox box;
    local->GetBoundingBox(box);
    // The area alone would not tell which four grid faces were taken; the centre of the box does.
    EXPECT_LT(box.GetCenter().DistanceTo(row.centre), 1e-6);
    // The grid serves the next row too, so it must come out of the call as it went in.
    EXPECT_NEAR(MeasureArea(grid), 1600, 1e-6);
    EXPECT_EQ(FindFaults(grid), "");
  }
}

}  // namespace

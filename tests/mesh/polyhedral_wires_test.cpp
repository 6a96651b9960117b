/*
 * Checks operators on faceted bodies that cut, join, lay down or project wires and sheets. The
 * tests build small bodies in the fixture's factory_, get an operator from its create function,
 * set its modes, call Run and only then read the result. The bodies are placed so that the
 * expected lengths, areas and counts follow from plain sums. The operators belong to a unique_ptr,
 * while result bodies are used on after their operator is gone in places.
 */
#include "BodyMeasures.h"
#include "PolyhedralCutTest.h"
#include "StoppedRuns.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrBody.h"
#include "VyrCreatePolyBody.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrHybTrim.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrPolyCutOper.h"
#include "VyrPolyDisconnectShellOper.h"
#include "VyrPolyDisconnectWireOper.h"
#include "VyrPolyJoinOper.h"
#include "VyrPolyLayDownOper.h"
#include "VyrPolyProjectOper.h"
#include "VyrTessSettings.h"
#include "VyrVertex.h"

// The wire is 20 long and crosses the wall at x = 4, so 4 lies before it and 6 + 10 = 16 beyond.
// Side 1 keeps the part towards the cross product of the wall's two spans, here +x.
TEST_F(PolyhedralCut, SplitWireKeepsOneEnd) {
  VyrBody* wire = MakePoly(MakePolyline(factory_, {{0, 5, 0}, {10, 5, 0}, {10, 15, 0}}));
  VyrBody* wall = MakePolySheet({4, 0, -5}, {0, 10, 0}, {0, 0, 15});
  for (const int side : {1, -1}) {
    const std::unique_ptr<VyrPolyCutOper> split(VyrCreatePolySplitWireTopOper(&factory_, &data_, wire, wall, side));
    split->Run();
    ASSERT_NE(split->GetResult(), nullptr);
    EXPECT_NEAR(MeasureLength(split->GetResult()), side == 1 ? 16 : 4, 1e-3);
  }
}

TEST_F(PolyhedralCut, DisconnectionTellsPacksAndSides) {
  VyrBody* sheet = MakePolySheet(VyrMathO, {10, 0, 0}, {0, 10, 0});
  VyrBody* wall = MakePolySheet({4, -5, -5}, {0, 20, 0}, {0, 0, 20});
  const std::unique_ptr<VyrPolyDisconnectShellOper> cut(
      VyrCreatePolyDisconnectShellTopOper(&factory_, &data_, sheet, wall));
  cut->ActivateCellPacks(true);
  cut->Run();
  VyrListPtrVyrCell faces;
  VyrRawCollint senses, packs, sides;
  cut->GetSeparateLists(faces, senses, packs, &sides);
  ASSERT_GT(faces.Size(), 0);
  // These are counts of faces: index 1 for the pack of the first face, index 0 for other packs.
  // Their product is above 0 only if the cut gave at least two packs.
  double areas[2] = {};
  for (int i = 1; i <= faces.Size(); ++i) {
    ASSERT_TRUE(sides[i] == 1 || sides[i] == -1);
    VyrMathBox box;
    faces[i]->GetBoundingBox(box);
    // Faces beyond x = 4 carry -1 here, while side 1 keeps that part in the wire split above.
    EXPECT_EQ(box.GetCenter().GetX() > 4, sides[i] == -1);
    areas[packs[i] == packs[1]] += 1;
  }
  EXPECT_GT(areas[0] * areas[1], 0);
}

TEST_F(PolyhedralCut, WiresAreCutAtVertices) {
  VyrBody* wire = MakePoly(MakePolyline(factory_, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}}));
  const std::unique_ptr<VyrPolyDisconnectWireOper> cut(
      VyrCreatePolyDisconnectWireByVtx(&factory_, &data_, wire, MakePointBody(factory_, {4, 0, 0})));
  cut->ActivateCellPacks(false);
  cut->Run();
  VyrListPtrVyrCell edges;
  VyrRawCollint packs, sides, senses;
  // The arguments come in another order than for the shell operator. Three of the lists have the
  // same type, so a swap would compile.
  cut->GetSeparateLists(packs, sides, edges, senses);
  // The point divides the first leg into 4 and 6, which makes three edges with the second leg.
  // Edges 2 and 3 still meet at the corner (10, 0, 0) and share a pack. Nothing is removed, so the
  // length stays 20.
  ASSERT_EQ(edges.Size(), 3);
  EXPECT_EQ(packs[2], packs[3]);
  EXPECT_NE(packs[1], packs[2]);
  EXPECT_NEAR(MeasureLength(cut->GetResult()), 20, 1e-6);
}

TEST_F(PolyhedralCut, IntersectionAndBorderAreWires) {
  VyrBody* sheet = MakePolySheet(VyrMathO, {10, 0, 0}, {0, 10, 0});
  VyrBody* wall = MakePolySheet({4, 5, -5}, {0, 20, 0}, {0, 0, 20});
  const std::unique_ptr<VyrPolyTopOper> cross(VyrCreatePolyBodyIntersectTopOper(&factory_, &data_, sheet, wall));
  cross->Run();
  ASSERT_NE(cross->GetResult(), nullptr);
  EXPECT_EQ(cross->GetResult()->GetNbDomains(), 1);
  // The wall starts at y = 5 and the sheet ends at y = 10, so they share 5.
  EXPECT_NEAR(MeasureLength(cross->GetResult()), 5, 1e-3);

  const std::unique_ptr<VyrPolyTopOper> border(
      VyrCreatePolyBoundaryTopOper(&factory_, &data_, sheet, sheet->GetDomain(1), nullptr, 0));
  border->Run();
  ASSERT_NE(border->GetResult(), nullptr);
  EXPECT_TRUE(border->GetResult()->GetDomain(1)->IsClosed());
  EXPECT_NEAR(MeasureLength(border->GetResult()), 40, 1e-6);
}

TEST_F(PolyhedralCut, WiresAreLaidDown) {
  VyrBody* sheet = MakePolySheet(VyrMathO, {10, 0, 0}, {0, 10, 0});
  const struct {
    double endX;
    int diagnostic;
  } cases[] = {{8, 303}, {18, 304}};
  // The wire starts at x = 2 and the sheet ends at x = 10. With its end at 8 the whole wire, 6
  // long, is laid down; with its end at 18 only 8 of its 16 are, and the other diagnostic is due.
  for (const auto& [endX, diagnostic] : cases) {
    VyrBody* wire = MakePoly(MakePolyline(factory_, {{2, 3, 0}, {endX, 3, 0}}));
    const std::unique_ptr<VyrPolyLayDownOper> lay(VyrCreatePolyLayDownTopOper(&factory_, &data_, wire, sheet));
    lay->Run();
    EXPECT_EQ(lay->GetDiagnostic(), diagnostic);
    ASSERT_NE(lay->GetResult(), nullptr);
    EXPECT_NEAR(MeasureLength(lay->GetResult()), std::min(endX, 10.0) - 2, 1e-3);
  }
}

TEST_F(PolyhedralCut, PointsAndWiresAreProjected) {
  VyrBody* box = MakePoly(MakeBox(factory_, VyrMathO, 10, 10, 10));
  const VyrMathDirection down(0, 0, -1);
  // Going down from z = 20, a source meets the top of the box at z = 10 and the bottom at z = 0.
  // Nearest mode keeps the first image only, so the least distance is 10 either way.
  for (const bool nearest : {false, true}) {
    VyrBody* const sources[] = {MakePointBody(factory_, {5, 4, 20}),
                                MakePoly(MakePolyline(factory_, {{2, 3, 20}, {8, 4, 20}}))};
    for (VyrBody* source : sources) {
      const std::unique_ptr<VyrPolyProjectOper> project(
          VyrCreatePolyDirectionalProjectionTopOper(&factory_, &data_, source, box, &down));
      project->SetNearestMode(nearest);
      // The journal must be set before Run to record it. The first cell of the result has to lead
      // back to the cell of the source.
      const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList);
      project->SetJournal(journal.get());
      project->Run();
      ASSERT_NE(project->GetResult(), nullptr);
      VyrListPtrVyrGeometry origins;
      journal->FindFirsts(project->GetResult()->GetDomain(1)->GetCell(1), origins, 1);
      EXPECT_TRUE(origins.Locate(source->GetDomain(1)->GetCell(1)));
      EXPECT_EQ(project->GetResult()->GetNbDomains(), nearest ? 1 : 2);
      VyrListPtrVyrDomain domains;
      VyrRawColldouble distances;
      project->GetResultDomainsAndDistances(domains, distances);
      ASSERT_EQ(domains.Size(), nearest ? 1 : 2);
      EXPECT_NEAR(*std::min_element(distances.begin(), distances.end()), 10, 1e-6);
    }
  }
}

// Facets of an upright round wall lean this way and that where its ends are cut into different chords. Those of a slim
// cone all lean one way.
TEST_F(PolyhedralCut, WiresHaveNoImageOnUprightRoundWalls) {
  // At y = 1 the pin is 2 * sqrt(24) = 9.8 across. The notch takes away x > 2 above z = 3, so the
  // upper chord comes in two images, at z = 6 and z = 3, and the bottom gives the third: 2 * chord
  // in all.
  const double radius = 5, height = 6, chord = 2 * std::sqrt(radius * radius - 1), slim = 60;
  const VyrMathAxis axis({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
  const auto trim = [&](VyrBody* body, VyrBody* tool, VyrHybSelectionMode side) {
    const std::unique_ptr<VyrHybTrim> op(VyrCreateTopTrimShell(&factory_, &data_, body, tool, side, NO_EXTRAPOLATION));
    op->Run();
    return op->GetResult();
  };
  VyrBody* const pin = MakeFreeShells(MakeCylinder(factory_, axis, radius, height));
  VyrBody* const notch = MakeFreeShells(MakeBox(factory_, {2, -2, 3}, 20, 20, 20));
  VyrBody* const cone = MakeFreeShells(MakeCone(factory_, axis, radius, slim));
  // With the y span first, the cross product points down, so the positive side is the cone below
  // the lid.
  VyrBody* const lid = MakeSheet(factory_, {-20, -20, height}, {0, 40, 0}, {40, 0, 0});
  // The cone narrows from 5 to 0 over 60, so at z = 6 it has lost 6 * 5 / 60 = 0.5. The length is
  // then 10 at the bottom, 9 at the top and 2 * 6.02 on the flanks, 31.04 together.
  const double drawnIn = height * radius / slim;
  const struct {
    const char* name;
    VyrBody* body;
    double y, length;
    int images;
  } cases[] = {{"notched pin", trim(pin, notch, NEGATIVE_POSITIVE_SIDE), 1, 2 * chord, 3},
               {"frustum", trim(cone, lid, POSITIVE_POSITIVE_SIDE), 0,
                2 * radius + 2 * (radius - drawnIn) + 2 * std::hypot(height, drawnIn), 2}};
  const VyrMathDirection down(0, 0, -1);
  for (const auto& [name, body, y, length, images] : cases) {
    SCOPED_TRACE(name);
    VyrBody* const facets = VyrCreatePolyBody(&factory_, &data_, body, VyrTessSettings(0.005, VyrMathInfinite, 0.5));
    VyrBody* const line = MakePoly(MakePolyline(factory_, {{-20, y, 20}, {20, y, 20}}));
    const std::unique_ptr<VyrPolyProjectOper> project(
        VyrCreatePolyDirectionalProjectionTopOper(&factory_, &data_, line, facets, &down));
    project->Run();
    ASSERT_NE(project->GetResult(), nullptr);
    EXPECT_EQ(project->GetResult()->GetNbDomains(), images);
    EXPECT_NEAR(MeasureLength(project->GetResult()), length, 0.1);
  }
}

// The wall ends inside the floor, which is folded up at x = 10.
TEST_F(PolyhedralCut, AShortCutGoesOnToTheBorder) {
  VyrBody* floor = MakePolySheet(VyrMathO, {10, 0, 0}, {0, 10, 0});
  VyrBody* slope = MakePolySheet({10, 0, 0}, {6, 0, 8}, {0, 10, 0});
  const std::unique_ptr<VyrPolyJoinOper> join(VyrCreatePolyBodyJoinTopOper(&factory_, &data_, {floor, slope}));
  join->Run();
  VyrBody* folded = join->GetResult();
  ASSERT_EQ(folded->GetNbDomains(), 1);
  // Looks along y.
  VyrBody* wall = MakePolySheet({-1, 4, -5}, {0, 0, 10}, {6, 0, 0});
  const auto make = [&](int side) {
    std::unique_ptr<VyrPolyCutOper> split(VyrCreatePolySplitShellTopOper(&factory_, &data_, folded, wall, side));
    split->SetExtrapolationMode(1);
    return split;
  };
  // Floor and slope are both 10 by 10, as (6, 0, 8) is 10 long. The wall stands at y = 4 and ends
  // at x = 5, so the cut must run on over the fold to the far border: 6 * 20 = 120 on one side and
  // 4 * 20 = 80 on the other.
  for (const int side : {1, -1}) {
    const std::unique_ptr<VyrPolyCutOper> split = make(side);
    split->Run();
    ASSERT_NE(split->GetResult(), nullptr);
    EXPECT_NEAR(MeasureArea(split->GetResult()), side == 1 ? 120 : 80, 1e-3);
  }
  EXPECT_GT(RunWithStops(&factory_, [&] { return make(1); }), 2);
}

TEST_F(PolyhedralCut, AShortWireGoesOnToTheBorder) {
  VyrBody* sheet = MakePolySheet(VyrMathO, {10, 0, 0}, {0, 10, 0});
  VyrBody* onSheet = MakePoly(MakePolyline(factory_, {{3, 4, 0}, {6, 4, 0}}));
  const std::unique_ptr<VyrPolyCutOper> split(VyrCreatePolySplitShellTopOper(&factory_, &data_, sheet, onSheet, 1));
  split->SetExtrapolationMode(1);
  split->Run();
  // The wire covers only x = 3 to 6. Carried on to both borders at y = 4 it leaves 10 * 6 = 60 on
  // its left.
  EXPECT_NEAR(MeasureArea(split->GetResult()), 60, 1e-3);

  VyrBody* above = MakePoly(MakePolyline(factory_, {{3, 4, 5}, {6, 4, 5}}));
  const VyrMathDirection down(0, 0, -1);
  const auto make = [&] {
    std::unique_ptr<VyrPolyProjectOper> project(
        VyrCreatePolyDirectionalProjectionTopOper(&factory_, &data_, above, sheet, &down));
    project->SetExtrapolationMode(1);
    return project;
  };
  EXPECT_GT(RunWithStops(&factory_, make), 10);
  const std::unique_ptr<VyrPolyProjectOper> project = make();
  project->Run();
  // The image alone would be 3 long; carried on to the borders it spans the whole sheet.
  EXPECT_NEAR(MeasureLength(project->GetResult()), 10, 1e-3);
}

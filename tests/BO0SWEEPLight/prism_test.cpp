#include <array>
#include <set>

#include "JoinedSheets.h"
#include "SurfaceSamples.h"
#include "SweepTest.h"
#include "VyrAs.h"
#include "VyrCartesianPoint.h"
#include "VyrCylinder.h"
#include "VyrEdgeCurve.h"
#include "VyrNurbsSurface.h"

using Prism = SweepTest;

TEST_F(Prism, MeasuresAreThoseOfTheClosedForms) {
  const double hole = 4 * VyrPI;
  const SweepCase cases[] = {
      {"open wire", MakePolyline(*factory_, {{0, 0, 0}, {3, 0, 0}, {3, 4, 0}}), {6, 7, 2}, 7 * 10},
      {"closed wire", MakePolyline(*factory_, {{0, 0, 0}, {3, 0, 0}, {3, 4, 0}}, true), {6, 9, 3}, 12 * 10},
      {"circle", MakeArcs(*factory_, VyrMathAxis(), 2, 0, Vyr2PI), {4, 6, 2}, 4 * VyrPI * 10},
      {"sheet", MakeSheet(*factory_, {0, 0, 0}, {3, 0, 0}, {0, 4, 0}), {8, 12, 6}, 14 * 10 + 24, 120},
      {"sheet seen from below", MakeSheet(*factory_, {0, 0, 0}, {0, 4, 0}, {3, 0, 0}), {8, 12, 6}, 164, 120},
      {"sheet with a hole",
       MakeHoledSheet(*factory_, 6, 5, 2),
       {12, 18, 8},
       220 + 10 * hole + 2 * (30 - hole),
       10 * (30 - hole)},
  };
  for (const SweepCase& it : cases) {
    SCOPED_TRACE(it.what);
    Keep(it.profile);
    for (const bool isDownwards : {false, true}) {
      VyrBody* const body = Run(*MakePrism(it.profile, isDownwards ? 6 : -4, isDownwards ? -4 : 6));
      Check(it, body);
      VyrMathBox box;
      ASSERT_TRUE(body->GetBoundingBox(box));
      EXPECT_NEAR(box.GetCenter().GetZ(), 1, 1e-2);
    }
  }
}

TEST_F(Prism, SlantedAndCurvedProfiles) {
  const VyrMathDirection slanted(0, 3, 4);
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {3, 0, 0}, {0, 4, 0}));
  Check({"", nullptr, {8, 12, 6}, 24 + 60 + 64, 96}, Run(*MakePrism(sheet, 0, 10, slanted)));
  // A quarter of a pipe, from its axis outwards: the lid moves along the rulings of none of its faces.
  VyrBody* const shell =
      Keep(MakeSurfaceBody(*factory_, factory_->CreateCylinder(VyrMathAxis(), 5, 0, VyrPIBY2, 0, 8), 2, 1));
  VyrBody* const thick = Run(*MakePrism(shell, 0, 2, {1, 1, 0}));
  EXPECT_EQ(FindFaults(thick), "");
  EXPECT_NEAR(MeasureVolume(thick), 2 * 8 * 5 * std::sqrt(2.0), 1e-4);
  // A zigzag that keeps its way sweeps one plane without folding; a hairpin folds, but on two planes.
  VyrBody* const zigzag = Keep(MakePolyline(*factory_, {{0, 0, 0}, {1, 0, 4}, {3, 0, -2}}));
  Check({"", nullptr, {6, 7, 2}, 3 * 5}, Run(*MakePrism(zigzag, 0, 5)));
  VyrBody* const hairpin = Keep(MakePolyline(*factory_, {{0, 0, 0}, {24, 0, 0}, {0, 7, 1}}));
  Check({"", nullptr, {6, 7, 2}, (24 + 25) * 5}, Run(*MakePrism(hairpin, 0, 5)));
  // Half a pipe, whose straight edges run off along the way: its flat sides end in tips.
  VyrBody* const half = Keep(MakeSurfaceBody(*factory_, factory_->CreateCylinder(VyrMathAxis(), 5, 0, VyrPI, 0, 8)));
  Check({"", nullptr, {8, 12, 6}, 2 * (5 * VyrPI * 8 + 2 * 10 + 2 * 8), 2 * 10 * 8},
        Run(*MakePrism(half, 0, 2, {0, 1, 0})));
}

// The wall between two shells stands once, in both solids; a vertex inside a face sweeps a wire.
TEST_F(Prism, PartsOfAProfileShareWhatTheyHaveInCommon) {
  VyrBody* const strip = Keep(MakeStrip(*factory_, {{0, 0, 0}, {4, 0, 0}, {9, 0, 0}}));
  VyrBody* const profile = Keep(factory_->CreateBody());
  for (VyrFace* const face : VyrCellsOf<VyrFace>(strip)) {
    VyrShell* const shell = profile->CreateShell();
    shell->AddCell(face);
    profile->AddDomain(shell);
  }
  VyrFace* const face = VyrCellsOf<VyrFace>(strip)[1];
  VyrDomain* const inside = profile->CreateDomain(0, 2, 2);
  inside->AddCell(profile->CreateVertex(factory_->CreateCartesianPoint({1, 1, 0})));
  face->AddDomain(inside);
  VyrBody* const body = Run(*MakePrism(profile, 0, 4));
  Check({"", nullptr, {12 + 2, 20 + 1, 11}, 2 * 72 + 4 * (18 + 24), 72 * 4}, body);
  EXPECT_EQ(body->GetNbDomains(), 3);
  EXPECT_NEAR(MeasureLength(body->GetDomain(1)), 4, 1e-9);
}

// One for the four faces below and one for those above.
TEST_F(Prism, FacesOnOneSurfaceStayOnOne) {
  VyrBody* const solid = Run(*MakePrism(Keep(MakeSurfaceBody(*factory_, MakeWavySurface(*factory_), 2, 2)), 1, 20));
  std::set<const VyrSurface*> surfaces;
  for (const VyrFace* const face : CellsOf<VyrFace>(solid)) {
    if (VyrAs<VyrNurbsSurface>(face->GetSurface())) surfaces.insert(face->GetSurface());
  }
  EXPECT_EQ(surfaces.size(), 2u);
}

// A joined edge runs as one of its two faces has it, and across a gap from the other.
TEST_F(Prism, JoinedSheetsAreSweptWholeInAnyOrder) {
  VyrBody* const sheets[] = {Keep(MakeSheet(*factory_, {0, 0, 0}, {20, 0, 0}, {0, 10, 0})),
                             Keep(MakeSheet(*factory_, {0, -10, 0}, {10, 0, 0}, {0, 10, 0})),
                             Keep(MakeSheet(*factory_, {10, -10, 0.002}, {10, 0, 0}, {0, 10, 0}))};
  for (const std::array<int, 3>& order : {std::array{0, 1, 2}, {2, 1, 0}}) {
    VyrListPtrVyrBody list;
    for (const int i : order) list.Append(sheets[i]);
    VyrBody* const body = Run(*MakePrism(Keep(JoinSheets(list, 0.01)), 0, 5));
    EXPECT_NEAR(MeasureVolume(body), 2000, 1);
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(body)) {
      VyrCrvParam start, end;
      edge->GetEndParams(start, end);
      EXPECT_LT(edge->GetStartVertex()->GetMathPoint().DistanceTo(edge->GetCurve()->EvalPoint(start)), 0.01);
      EXPECT_LT(edge->GetEndVertex()->GetMathPoint().DistanceTo(edge->GetCurve()->EvalPoint(end)), 0.01);
    }
  }
}

// Walls that go on from each other smoothly are together all along their edge, which is long against the resolution.
TEST_F(Prism, AFreeFormProfileMayBeLarge) {
  VyrBody* const sheet = Keep(MakeSurfaceBody(*factory_, MakeWavySurface(*factory_, 2, 4000, 200), 2, 1));
  VyrBody* const body = Run(*MakePrism(sheet, 0, 500));
  EXPECT_EQ(FindFaults(body), "");
  EXPECT_NEAR(MeasureVolume(body), 4000. * 4000 * 500, 1e5);
}

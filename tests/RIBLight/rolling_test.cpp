// Ribs of a ball that rolls between a floor and walls on it.
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrCircle.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrKroJournalList.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrPrismBasic.h"
#include "VyrWire.h"

namespace {

// A ball of radius 1 rolls along the corner between floor faces and walls, and the tracks of its
// two contacts are measured. The macro tool supplies one tool, the tool makes nuplets with two
// supports, and a nuplet finds its tracks by cutting each surface with the offset of the other.
// RollingSolution then pairs places on the two tracks. The test starts a rib from each face pair
// that has a solution, continues it until it closes, and compares the lengths of the exported
// wires with known values.
constexpr double kRadius = 1;

// A place of one track belongs to the nearest one of the other.
class RollingSolution : public LineGeoNuplet {
public:
  VYR_META_CLASS(RollingSolution, LineGeoNuplet)
  RollingSolution(VyrSoftwareConfiguration* configuration, const std::vector<VyrGeometry*>& tracks, int side)
      : LineGeoNuplet(tracks, side), configuration_(configuration) {
    auto *const first = static_cast<VyrCurve*>(tracks[0]), *const second = static_cast<VyrCurve*>(tracks[1]);
    VyrCrvParam middle, opposite;
    middle.SetParam(0.5, first->GetLimits());
    // The tracks come from separate intersections and may run in opposite directions. The middle
    // of the first is matched with its nearest place on the second, and a negative product of the
    // tangents there means that the second is turned.
    GetPointOnTrack(0, middle, 1, opposite);
    isTurned_ = first->EvalFirstDerivative(middle) * second->EvalFirstDerivative(opposite) < 0;
  }
  short GetTrackOrientation(int track) override { return track == 1 && isTurned_ ? -1 : 1; }
  void GetPointOnTrack(int from, VyrCrvParam& param, int to, VyrCrvParam& result) override {
    auto *const source = static_cast<VyrCurve*>(GetTrack(from)), *const target = static_cast<VyrCurve*>(GetTrack(to));
    VyrDistanceMinPtCrv nearest(target->GetFactory(), configuration_, source->EvalPoint(param), target);
    nearest.Run();
    // On the same track the parameter is kept exactly, not replaced by a computed nearest place.
    result = from == to ? param : nearest.GetCurveParam();
  }

private:
  VyrSoftwareConfiguration* configuration_;
  bool isTurned_ = false;
};

class RollingNuplet : public LineNuplet {
public:
  VYR_META_CLASS(RollingNuplet, LineNuplet)
  using LineNuplet::LineNuplet;
  // Each face is touched as far from the other one as the ball's centre lies.
  void ComputeSolutions(int direction, VyrListPtrVyrTopRibNuplet& solutions, int& usedInit, int&) override {
    VyrSupContact starts[2];
    PlaceStart(*this, direction, starts);
    usedInit = -1;
    VyrSurface *surfaces[2], *beside[2];
    int sides[2];
    for (const int i : {0, 1}) {
      const auto* const face = static_cast<VyrFace*>(GetSupp(i + 1)->GetSuppCell());
      surfaces[i] = face->GetSurface();
      // Both signs count: a face turned against its surface, with a reversed support, gives -1 *
      // -1 = 1 and so an offset of 1 along the surface normal.
      sides[i] = face->GetGeometryOrientation() * GetSupp(i + 1)->GetOrientation();
      beside[i] = GetFactory()->CreateOffsetSurface(surfaces[i], kRadius * sides[i]);
    }
    std::vector<VyrGeometry*> tracks;
    for (const int i : {0, 1}) {
      // For a floor and an upright wall, the floor's offset cuts the wall at height 1, and the
      // wall's offset cuts the floor at distance 1. Only the first curve of each section is used.
      const std::unique_ptr<VyrIntersectionSurSur> section(
          VyrCreateIntersection(GetFactory(), GetSoftwareConfiguration(), surfaces[i], beside[1 - i]));
      section->Run();
      section->BeginningCurve();
      if (section->NextCurve()) tracks.push_back(section->GetEdgeCurve());
    }
    for (VyrSurface* const surface : beside) GetFactory()->Remove(surface, 0);  // the tracks still need it
    ASSERT_EQ(tracks.size(), 2u);
    auto* const first = static_cast<VyrCurve*>(tracks[0]);
    VyrCrvParam middle;
    middle.SetParam(0.5, first->GetLimits());
    VyrMathVector normals[2];
    for (const int i : {0, 1}) {
      VyrSurParam at;
      surfaces[i]->GetParam(first->EvalPoint(middle), at);
      surfaces[i]->EvalNormal(at, normals[i]);
    }
    // The cross product of the two normals points along the corner. With (0, 0, 1) and (1, 0, 0)
    // it is (0, 1, 0), so a first track that runs towards +y gives a positive value and side -1.
    // The inner parentheses are needed because ^ binds more loosely than *.
    const double along = (normals[0] * sides[0] ^ normals[1] * sides[1]) * first->EvalFirstDerivative(middle);
    SetGeoNuplet(new RollingSolution(GetSoftwareConfiguration(), tracks, along > 0 ? -1 : 1));
    solutions.Append(this);
  }
};

class RollingTool : public LineRibTool {
public:
  VYR_META_CLASS(RollingTool, LineRibTool)
  using LineRibTool::LineRibTool;
  VyrTopRibNuplet* CreateEmptyNuplet() override { return new RollingNuplet(2); }
};

class RollingMacroTool : public LineMacroTool {
public:
  VYR_META_CLASS(RollingMacroTool, LineMacroTool)
  using LineMacroTool::LineMacroTool;
  VyrTopRibTool* GetTool(VyrTopRibSupport** = nullptr, int = 0) override { return GetOnlyTool<RollingTool>(); }
};

class Rolling : public CellsTest {
protected:
  VyrBody* RaiseWalls(VyrBody* wire) {
    VyrPrismBasic prism(factory_, &data_, Keep(wire), VyrMathDirection(0, 0, 1), 0, 6);
    prism.SetSurfacicResult(1);
    prism.Run();
    return Keep(prism.GetResult());
  }
  // A square of side 10 with corners of radius 2.
  VyrBody* MakeRoundedSquare(const VyrMathPoint& centre) {
    VyrListPtrVyrCurve curves;
    VyrMathVector x(1, 0, 0), y(0, 1, 0);
    for (int i = 0; i < 4; ++i) {
      curves.Append(factory_->CreateLine(centre + 5 * x - 3 * y, centre + 5 * x + 3 * y));
      curves.Append(factory_->CreateCircle(VyrMathPlane(centre + 3 * x + 3 * y, x, y), 2, 0, VyrPIBY2));
      // A quarter turn: x takes the old y, and y becomes the old -x. The next line then starts
      // where this arc ends, the first time at centre + (3, 5).
      x = std::exchange(y, -1 * x);
    }
    return MakeWireBody(*factory_, curves);
  }
};

}  // namespace

// From every pair of faces, outside and inside the walls.
TEST_F(Rolling, GoesRoundWalls) {
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {30, 0, 0}, {0, 30, 0}));
  VyrBody* const grid = Keep(MakeGridShell(*factory_, 3));
  // With the ball outside, the floor track has radius 6 and reaches x = 20; inside it has radius 4
  // and reaches x = 10.
  VyrBody* const pipe = RaiseWalls(MakeArcs(*factory_, VyrMathAxis({14, 13, 0}), 5, 0.3, 0.3 + Vyr2PI, 1));
  VyrBody* const room = RaiseWalls(MakeRoundedSquare({14.5, 12.5, 0}));
  const struct {
    const char* what;
    VyrBody *floor, *walls;
    // The length of the track on the wall: 2 * pi * 5 for the pipe, and four straight sides of 6
    // plus a full circle of radius 2 for the room.
    double length;
  } cases[] = {{"pipe on a sheet", sheet, pipe, 10 * VyrPI},
               {"pipe on a grid, touching an edge of it", grid, pipe, 10 * VyrPI},
               {"room on a grid", grid, room, 24 + 4 * VyrPI}};
  for (const auto& c : cases) {
    for (const int side : {1, -1}) {
      int found = 0;
      for (VyrFace* const onFloor : CellsOf<VyrFace>(c.floor)) {
        for (VyrFace* const onWall : CellsOf<VyrFace>(c.walls)) {
          SCOPED_TRACE(testing::Message() << c.what << (side == 1 ? ", outside" : ", inside"));
          VyrListPtrVyrBody bodies{c.floor, c.walls};
          VyrListPtrVyrDomain shells{ShellOf(c.floor), ShellOf(c.walls)};
          RollingMacroTool macroTool(level_);
          macroTool.Set(Keep(factory_->CreateBody()), 2, &bodies, &shells, nullptr, nullptr, nullptr);
          VyrTopRib rib;
          rib.SetMacroTool(&macroTool);
          VyrListPtrVyrCell first{onFloor}, second{onWall};
          VyrArrayOfNupletsLists solutions;
          VyrRawCollint firsts, lasts;
          rib.FindInitialNuplet({&first, &second}, {1, side}, nullptr, 0, solutions, firsts, lasts, 0,
                                VyrTopRib::kCells, nullptr);
          // The entry in firsts is read only once a list is known to exist; pairs without a start
          // are skipped below.
          const int start = solutions.GetNbLists() && firsts[1] ? 1 : 0;
          if (start) {
            rib.SetList(solutions.GetList(1), firsts[1], lasts[1], 1);
            // The rib holds these nuplets now, so the list lets go of them before CleanNuplets
            // clears what is left.
            solutions.GetList(1).RemoveAll();
          }
          solutions.CleanNuplets(0, false);
          if (!start) continue;
          ++found;
          // Starts alternate between the two directions. As at least two must be found, both get
          // tried.
          const int direction = found % 2 ? 1 : -1;
          rib.SetDirection(direction, false);
          EXPECT_TRUE(rib.ContinueRibbon(direction, VyrTopRibPropagationNormal));
          EXPECT_EQ(rib.GetType(), VyrTopRib::kClosed);

          rib.RemoveUnusedNuplets(0, false, true);
          EXPECT_TRUE(rib.SplitTracksForExport(nullptr));
          VyrKroJournalList journal(level_);
          VyrListPtrVyrDomain* wires = nullptr;
          rib.ExportRibbonTracks(&journal, wires, -1, 0, 0, nullptr, true, 0, false);
          // The export sets the pointer to a list that the caller has to delete.
          const std::unique_ptr<VyrListPtrVyrDomain> held(wires);
          ASSERT_EQ(wires->Size(), 2);
          for (const int i : {1, 2}) {
            double length = 0;
            for (const VyrEdge* const edge : CellsOf<VyrEdge>((*wires)[i])) length += edge->GetLength();
            // Outside the pipe the floor track measures 10 * pi + 2 * pi = 12 * pi, a circle of
            // radius 6, while the wall's track is as long as the wall itself.
            EXPECT_NEAR(length, c.length + (i == 1 ? side * Vyr2PI * kRadius : 0), 1e-5);
            EXPECT_TRUE((*wires)[i]->IsClosed());
          }
        }
      }
      EXPECT_GE(found, 2);
    }
  }
}

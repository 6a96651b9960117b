/*
 * Drives the operators for parallels, circles, geodesics, wires, skins and face removal over small
 * bodies whose sizes are easy to work out by hand. Compare gets the expected length, area or
 * distance and a function that finds the real one in a HostRun. Inside it, With takes two ways to
 * create the operator, one direct and one through a Builder, and a generic function that sets
 * options, runs and measures; BOTH takes the place of the pair. That function is compiled for
 * either type, so the methods it calls need the same names in both. Tell notes options and results
 * along the way.
 */
#include "HostRuns.h"
#include "QuillonConstruction.h"
#include "QuillonGeodesic.h"
#include "QuillonParallel.h"
#include "TestBodies.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrPCircle.h"
#include "VyrPlane.h"
#include "VyrSkinOperator.h"
#include "VyrTopDistanceTool.h"
#include "VyrTorus.h"
#include "VyrWireOperator.h"

using DrivenDrawingsTest = HostRunsTest;

namespace {

// The value is the same at both ends of the law, 0 and 1, so it gives one constant distance. Both
// tests that call this take the law out of the factory with Remove when they are done.
VyrLaw* MakeLaw(VyrGeoFactory& f, double distance) {
  const double at[2] = {0, 1}, value[2] = {distance, distance};
  return f.CreateInterpolatedLaw(2, at, value);
}

}  // namespace

// Of a line with a corner, 2 beside it on a floor and up to its border.
TEST_F(DrivenDrawingsTest, Parallels) {
  // The line runs 8 along y = 1, turns at (8, 1) and ends at (8, 5). At a distance of 2 on its
  // inner side lie y = 3 and x = 6, which meet in (6, 3). That gives 6 up to the corner and then 5
  // up to the border of the floor at y = 8. Without the extension the second part would stop at y
  // = 5 and be only 2 long.
  Compare(6 + 5, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const floor = MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 8, 0});
    VyrBody* const line = MakePolyline(f, {{0, 1, 0}, {8, 1, 0}, {8, 5, 0}});
    VyrLaw* const law = MakeLaw(f, 2);
    // Both tools live outside the creating function, because the operator still works with them in
    // the run. corners is built on distance, so it is declared after it and thus destroyed before
    // it.
    std::unique_ptr<VyrDistanceTool> distance;
    std::unique_ptr<VyrExtrapolParallelTool> corners;
    const double length = run.With(
        [&] {
          distance.reset(VyrCreateTopEuclidianDistanceTool(&f, &run.data, 1, law));
          corners.reset(CreateExtrapolParallelTool(&f, &run.data, distance.get(), floor, VyrExtrapolCorner));
          return CreateNONL1Parallel(corners.get(), line);
        },
        [&](Builder& builder) {
          // The parallel holds its tools.
          const auto held =
              VyrRef<VyrIKroDistanceTool>::Adopt(builder.VyrKroCreateTopEuclidianDistanceTool(&f, &run.data, 1, law));
          const auto tool = VyrRef<VyrIKroExtrapolParallelTool>::Adopt(
              builder.VyrKroCreateExtrapolParallelTool(&f, &run.data, held.get(), floor, VyrExtrapolCorner));
          return builder.VyrPGMCreateNONL1Parallel(tool.get(), line);
        },
        [&](auto& op) {
          // All options are told again after a setter, so one that also changes another option
          // shows in the notes. The starting values would be told if a getter left its argument
          // alone.
          const auto tellOptions = [&] {
            short side = 0, extrapolation = -1;
            int simplifies = -1;
            double tolerance = -1;
            op.GetSide(side), op.GetExtrapolationMode(extrapolation), op.GetPLineSimplif(simplifies);
            op.GetLayDownTolerance(tolerance);
            run.Tell("options", side, extrapolation, simplifies, tolerance, op.GetUseG0LawAuthorized(),
                     op.GetFreezeMode());
          };
          tellOptions();
          op.SetSide(-1), tellOptions();
          op.SetExtrapolationMode(1), tellOptions();
          op.SetPLineSimplif(1), tellOptions();
          op.SetLayDownTolerance(0.01), tellOptions();
          op.UseG0LawAuthorized(1), tellOptions();
          op.Freeze(0), tellOptions();
          op.SetNoTrim(0);
          op.TwistedAuthorized(1);
          op.SetSimplifOn(1);
          return run.Run(op);
        });
    // The law may go only after With has returned, since the distance tools are built on it.
    f.Remove(law);
    return length;
  });
}

TEST_F(DrivenDrawingsTest, DistanceTools) {
  Compare(2, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const floor = MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 8, 0});
    VyrBody* const line = MakePolyline(f, {{0, 1, 0}, {8, 1, 0}});
    VyrLaw* const law = MakeLaw(f, 2);
    const double distance = run.With(
        [&] {
          return VyrTopDistanceTool::CastToTopDistanceTool(VyrCreateTopEuclidianDistanceTool(&f, &run.data, 1, law));
        },
        [&](Builder& builder) {
          const auto tool =
              VyrRef<VyrIKroDistanceTool>::Adopt(builder.VyrKroCreateTopEuclidianDistanceTool(&f, &run.data, 1, law));
          void* found = nullptr;
          // QueryInterface puts a reference of its own into found. The one in tool is dropped when
          // this function ends, so the object lives on through found alone.
          tool->QueryInterface(IID_VyrIPGMTopDistanceTool, &found);
          return static_cast<VyrIPGMTopDistanceTool*>(found);
        },
        [&](auto& tool) {
          const auto tellOptions = [&](auto& its) {
            double tolerance = -1, angle = -1, ratio1 = -1, ratio2 = -1, input = -1, step = -1, output = -1;
            int smoothing = -1, newSmoothing = -1, cleaning = -1;
            its.GetSmoothing(smoothing), its.GetNewSmoothing(newSmoothing), its.GetOutputWireCleaning3DMode(cleaning);
            run.Tell("known", its.GetTolerance(tolerance), its.GetAngleTolerance(angle),
                     its.GetCurvatureRatio(ratio1, ratio2), its.GetCleanInputWireTolerance(input),
                     its.GetComputeParallelTolerance(step), its.GetCleanOutputWireTolerance(output));
            // The values follow in a second call, after the getters above have returned, so they
            // are filled whatever the order in which arguments are evaluated.
            run.Tell("options", tolerance, angle, ratio1, ratio2, input, step, output, smoothing, newSmoothing,
                     cleaning, its.GetSide(), its.GetSign(), its.GetType(), its.IsConstantLaw(), its.IsVariableLaw(),
                     its.GetApproxDiagnostic(), its.GetApproxDeviation());
          };
          tellOptions(tool);
          tool.SetTolerance(0.02), tellOptions(tool);
          tool.SetAngleTolerance(0.1), tellOptions(tool);
          tool.SetCurvatureRatio(0.8, 0.5), tellOptions(tool);
          tool.SetToleranceDistribution(1, 0.005), tellOptions(tool);
          tool.SetSmoothing(0), tellOptions(tool);
          tool.SetNewSmoothing(2), tellOptions(tool);
          tool.SetOutputWireCleaning3DMode(1), tellOptions(tool);
          tool.SetApproxDeviation(0.3), tellOptions(tool);
          tool.SetNumberOfAutoParallels(0);

          VyrGeometry* image = nullptr;
          tool.ComputeParallelImage(&f, &run.data, floor, line, nullptr, image, CellAt<VyrVertex>(line, {8, 1, 0}));
          auto* const made = static_cast<VyrBody*>(image);
          // Lists of cells count from 1, so this is the first vertex of the image, the one made
          // from the line's end at (8, 1, 0).
          const VyrMathPoint place = CellsOf<VyrVertex>(made)[1]->GetMathPoint();
          run.Tell(
              "image", place,
              tool.IsParallelImage(&f, &run.data, floor, line, nullptr, image, CellAt<VyrVertex>(line, {8, 1, 0})));

          // The copy is the caller's.
          if constexpr (std::is_base_of_v<VyrTopDistanceTool, std::remove_reference_t<decltype(tool)>>) {
            // The type of tool decides how the copy is given back: the class through delete, the
            // interface by dropping the adopted reference. Either holder is a temporary that lasts
            // to the end of its statement, so tellOptions still reads a living copy.
            VyrTopDistanceTool* copy = nullptr;
            tool.DuplicateTool(copy);
            tellOptions(*std::unique_ptr<VyrTopDistanceTool>(copy));
          } else {
            VyrIPGMTopDistanceTool* copy = nullptr;
            tool.DuplicateTool(copy);
            tellOptions(*VyrRef<VyrIPGMTopDistanceTool>::Adopt(copy));
          }
          // The line lies at y = 1 and the image of its end at y = 3, so 3 - 1 = 2 is the distance
          // that the law asked for.
          return place.GetY() - 1;
        });
    f.Remove(law);
    return distance;
  });
}

TEST_F(DrivenDrawingsTest, Circles) {
  // The circle has radius 2 around (5, 3) and stays within the floor. From the east point (7, 3)
  // to the north point (5, 5) it makes a quarter turn, 2 * pi / 2 = pi; the other way round would
  // give 3 * pi.
  Compare(VyrPI, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const floor = MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 6, 0});
    VyrBody* const middle = MakePointBody(f, {5, 3, 0});
    VyrBody *const east = MakePointBody(f, {7, 3, 0}), *const north = MakePointBody(f, {5, 5, 0});
    return run.With(BOTH(TopCircle, &f, &run.data, middle, floor, 2.0), [&](auto& op) {
      op.SetStartingPoint(east, nullptr);
      op.SetEndingPoint(north, nullptr);
      run.Tell("from", op.GetStartingPoint(), op.GetEndingPoint(), op.CheckInputs());
      return run.Run(op);
    });
  });
}

// From one point to another, and from a point along a direction.
TEST_F(DrivenDrawingsTest, Geodesics) {
  // The points are 3 apart in x and 4 in y, so the straight way on the flat floor is 5 long. The
  // direction set below, (0.6, 0.8), is (3, 4) / 5 and so agrees with them.
  Compare(5, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const floor = MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 6, 0});
    VyrBody *const start = MakePointBody(f, {1, 1, 0}), *const end = MakePointBody(f, {4, 5, 0});
    return run.With(BOTH(TopGeodesicPtPt, &f, &run.data, start, end, floor), [&](auto& op) {
      VyrMathVector direction(0.6, 0.8, 0);
      op.SetParam(direction, 5, 0);
      op.SetLength(1, 9);
      op.SetTolerance(0.01);
      const double length = run.Run(op);
      double found = -1;
      int fromEnd = -1;
      run.Tell("known", op.GetParam(direction, found, fromEnd));
      run.Tell("way", direction.GetX(), direction.GetY(), found, fromEnd);
      return length;
    });
  });
  // One operator runs twice. The first run goes 3 along x on the lower floor and is only told.
  // Then the wire is removed and support, point, tangent and length are replaced, so that the
  // second goes 2 along y on the floor at z = 3; its length is the one returned.
  Compare(2, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const floor = MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 6, 0});
    VyrBody* const other = MakeSheet(f, {0, 0, 3}, {10, 0, 0}, {0, 6, 0});
    VyrFace *const face = CellsOf<VyrFace>(floor)[1], *const higher = CellsOf<VyrFace>(other)[1];
    VyrSurParam inside;
    face->GetInnerParam(inside);
    VyrMathVector along(1, 0, 0), across(0, 1, 0);
    return run.With(
        BOTH(GeodesicPointDir, &f, &run.data, floor, face, &inside, &along, 3, VyrSkillAdvanced), [&](auto& op) {
          op.Run();
          VyrBody* first = nullptr;
          op.GetResult(first);
          run.Tell("first", first, MeasureLength(first), op.GetNumberOfResults());
          op.RemoveWire();
          op.ChangeSupport(other);
          // A surface parameter means a place on its own face, so inside is filled again from
          // higher before ChangePoint takes it.
          higher->GetInnerParam(inside);
          op.ChangePoint(higher, &inside);
          op.ChangeTangent(&across);
          op.ChangeLength(2);
          op.Run();
          VyrBody* result = nullptr;
          op.GetResult(result);
          // BeginningResult sets the walk over the results to its start; NextResult has to step
          // onto a wire before GetWire can fetch it.
          op.BeginningResult();
          VyrWire* wire = nullptr;
          run.Tell("next", op.NextResult());
          op.GetWire(wire);
          run.Tell("second", result, wire, CellsOf<VyrEdge>(result), CellsOf<VyrVertex>(result)[1]->GetMathPoint(),
                   CellsOf<VyrVertex>(result)[2]->GetMathPoint());
          return MeasureLength(result);
        });
  });
}

TEST_F(DrivenDrawingsTest, WiresAndSkins) {
  // The lines are 10 and 7 long, and the second starts 0.02 beyond the end of the first. The
  // tolerance of 0.1 set below is wider than that gap, so they can join into one wire.
  Compare(17, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrCurve* curves[] = {f.CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(10, 0, 0)),
                          f.CreateLine(VyrMathPoint(10.02, 0, 0), VyrMathPoint(10.02, 7, 0))};
    VyrCrvLimits whole[] = {curves[0]->GetLimits(), curves[1]->GetLimits()};
    short senses[] = {1, 1};
    return run.With(BOTH(TopWire, &f, &run.data, 2, curves, whole, senses), [&](auto& op) {
      run.Tell("tolerance", op.GetTolerance());
      op.SetTolerance(0.1);
      run.Tell("tolerance", op.GetTolerance());
      const double length = run.Run(op);
      run.Tell("wire", op.GetWire(), op.GetReport() != nullptr);
      return length;
    });
  });
  // Into a body of the host; the closed curve gets its second vertex where he says.
  Compare(6 * VyrPI, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrCurve* circle = f.CreateCircle(VyrMathPlane(VyrMathO), 3);
    VyrCrvLimits whole = circle->GetLimits();
    short sense = 1;
    VyrBody* const mine = f.CreateBody();
    return run.With(
        [&] { return new VyrWireOperator(&f, &run.data, 1, &circle, &whole, &sense); },
        [&](Builder& builder) { return builder.VyrPGMCreateWireOperator(&f, &run.data, 1, &circle, &whole, &sense); },
        [&](auto& op) {
          op.ForceWireClosure();
          op.SetResultInTargetBody(mine);
          // The circle of radius 3 closes on itself and is 6 * pi long. The parameter pi / 2 lies
          // a quarter turn from its start, and the loop over the vertices tells where they really
          // are.
          op.SetSemiClosureParam(VyrCrvParam(VyrPI / 2, circle));
          VyrCrvParam semi;
          op.GetSemiClosureParam(semi);
          run.Tell("parameter", semi.GetParam());
          const double length = run.Run(op);
          run.Tell("into", mine, run.result == mine);
          for (const VyrVertex* const vertex : CellsOf<VyrVertex>(mine)) run.Tell("at", vertex->GetMathPoint());
          return length;
        });
  });
  // A quarter of a ring along its round way, closed across.
  Compare(VyrPI * VyrPI * 10 * 2, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrTorus* const ring = f.CreateTorus(VyrMathAxis(), 10, 2, 0, Vyr2PI, 0, Vyr2PI);
    const VyrSurLimits quarter(ring->GetLimits().GetParam(0, 0), ring->GetLimits().GetParam(0.25, 0.25));
    VyrBody* const mine = f.CreateBody();
    return run.With([&] { return new VyrSkinOperator(&f, &run.data, ring); },
                    [&](Builder& builder) { return builder.VyrPGMCreateSkinOperator(&f, &run.data, ring); },
                    [&](auto& op) {
                      int checks = -1, usesLimits = -1;
                      op.SetCheck(1), op.SetUseLims(1);
                      op.GetCheck(checks), op.GetUseLims(usesLimits);
                      op.SetLimits(quarter);
                      // The limits take a quarter of the range both ways. Closing the skin in V
                      // brings back the full turn around the tube, so the area is pi / 2 * 10
                      // along the ring times 2 * pi * 2 around it, which is 20 * pi * pi. The
                      // whole ring would have four times as much.
                      op.ForceSkinClosureInV();
                      op.SetResultInTargetBody(mine);
                      const double area = run.Run(op);
                      run.Tell("skin", checks, usesLimits, op.GetShell(), run.result == mine);
                      return area;
                    });
  });
  Compare(500 - 100, [](HostRun& run) {
    VyrGeoFactory& f = *run.factory;
    VyrBody* const box = MakeFreeShells(MakeBox(f, {0, 0, 0}, 10, 10, 10));
    VyrListPtrVyrCell lid{CellAt<VyrFace>(box, {5, 5, 10})};
    return run.With(BOTH(RemoveFacesInShell, &f, &run.data, box, &lid), [&](auto& op) {
      VyrListPtrVyrCell bottom{CellAt<VyrFace>(box, {5, 5, 0})};
      op.SetInitialBody(box);
      // The bottom comes in addition to the lid given at creation. Of the 600 of the box, 500 are
      // left without the lid and 400 without both; if this list replaced the first one, 500 would
      // remain.
      op.SetFacesToRemove(bottom);
      return run.Run(op);
    });
  });
}

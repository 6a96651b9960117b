/*
 * Feeds the factory and its objects input they must refuse, and checks that a refusal leaves
 * nothing behind. Refusals come in two kinds: creators of points and curves return null, while
 * creators of surfaces, laws' methods and changes to existing objects throw a VyrError with a
 * given key. ExpectNull and ExpectError cover one kind each, and both compare the state of the
 * factory before and after the call. The tests share two sound models, own and twin, so that in a
 * call usually a single argument is at fault.
 */
#include <gtest/gtest.h>

#include "FactoryGuard.h"
#include "VyrChamferSurface.h"
#include "VyrCircle.h"
#include "VyrComputeUVTolerance.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrFilletSurface.h"
#include "VyrGeoFactory.h"
#include "VyrInterpolatedLaw.h"
#include "VyrIntersectionCurve.h"
#include "VyrKroContainer.h"
#include "VyrKroSpecialAccess.h"
#include "VyrLawUtilities.h"
#include "VyrLine.h"
#include "VyrMacroPoint.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrMergedCurve.h"
#include "VyrNurbsSurface.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSetOfSurParams.h"
#include "VyrSimCurve.h"
#include "VyrSurfaceShape.h"

namespace {

// Values refused wherever any finite number will do, such as a coordinate or an angle.
const std::vector<double> kNoNumbers{std::nan(""), INFINITY, -INFINITY};
// For gaps, tolerances and radii that may be zero: 0 is left out of the list because it is allowed
// there.
const std::vector<double> kNoDistances{std::nan(""), INFINITY, -1};
// For radii that must be truly positive. 1e-300 is above zero, but its square underflows to 0, so
// a test for "greater than zero" alone would let it through.
const std::vector<double> kNoLengths{std::nan(""), INFINITY, -1, 0, 1e-300};

// One object of each family, all along the x axis.
struct Model {
  // Each object is built on those before it, and members are initialised in the order of their
  // declaration below, not in the order of this list. Moving a declaration would hand an unset
  // pointer to the factory. The model holds plain pointers and removes nothing itself.
  explicit Model(VyrGeoFactory* in)
      : plane(in->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}))),
        line(in->CreatePLine(plane, {0, 0}, {10, 0})),
        edgeCurve(in->CreateSimCurve(line)),
        point(in->CreatePointOnEdgeCurve(edgeCurve, line, {2, line})) {}

  VyrPlane* plane;
  VyrPLine* line;
  VyrSimCurve* edgeCurve;
  VyrPointOnEdgeCurve* point;
};

class BadInput : public FactoryTest {
protected:
  // The members are complete before this body runs, so both models exist here.
  BadInput() {
    Keep(own.point);
    Keep(twin.point);
  }

  // Every live object with its uses, and where the edge curve and the point are.
  std::vector<double> ReadState() const {
    // Tags and use counts reveal an object left over, one that is gone, or a use not given back.
    // The two leading numbers reveal a change that leaves the counts alone. A NaN that slipped
    // into them would fail as well, since it is unequal even to itself.
    std::vector<double> state{own.point->GetMathPoint().GetX(), own.edgeCurve->GetLimits().GetHigh().GetParam()};
    for (const VyrGeometry* object = nullptr; (object = factory_->Next(object));) {
      state.insert(state.end(), {double(object->GetTag()), double(VyrKroSpecialAccess::GetUseCount(object))});
    }
    return state;
  }
  void ExpectNull(const std::string& name, const std::function<const void*()>& make) {
    const std::vector<double> before = ReadState();
    EXPECT_EQ(make(), nullptr) << name;
    EXPECT_EQ(ReadState(), before) << name;
  }
  // Only VyrError is caught; any other exception leaves the helper and fails the test. The state
  // is compared after the catch, so also when the call was wrongly accepted.
  void ExpectError(const std::string& name, const char* key, const std::function<void()>& call) {
    const std::vector<double> before = ReadState();
    try {
      call();
      ADD_FAILURE() << name << " is accepted";
    } catch (const VyrError& error) {
      EXPECT_STREQ(error.GetMsgId(), key) << name;
    }
    EXPECT_EQ(ReadState(), before) << name;
  }
  // Places on the diagonal: (0, 0), (middle, middle) and (10, 10). The array lives only until the
  // end of the AddPoint statement, so the set cannot hold on to its address.
  static VyrMathSetOfPointsND MakePairs(double middle, int dimension = 2) {
    VyrMathSetOfPointsND pairs(dimension);
    for (const double t : {0.0, middle, 10.0}) pairs.AddPoint(std::array{t, t}.data());
    return pairs;
  }

  // The ranges and pairs below are read from these models, so the models have to be declared
  // first.
  const Model own{factory_}, twin{factory_};
  const VyrCrvLimits whole = own.line->GetLimits(), twinWhole = twin.line->GetLimits();
  const VyrMathSetOfPointsND pairs = MakePairs(5);
};

}  // namespace

TEST_F(BadInput, NothingComesToRestOnForeignOrRemovedGeometry) {
  VyrGeoFactory* const elsewhere = VyrCreateKroContainer();
  // Two ways to be unfit: foreign is alive but belongs to another container, removed belongs to
  // this factory but has been taken out. Only the point is removed by name; the loop counts on its
  // edge curve, line and plane going with it.
  const Model foreign(elsewhere), removed(factory_);
  factory_->Remove(removed.point);
  // Made before the loop, because they are sound objects to be changed with bad parts, and their
  // tags and uses then belong to the state read before each call.
  VyrMacroPoint* const vertex = Keep(factory_->CreateMacroPoint());
  VyrMergedCurve* const merged = Keep(factory_->CreateMergedCurve(own.line, twin.line));
  // The braces copy the two models, which copies pointers and not geometry.
  for (const Model& bad : {foreign, removed}) {
    const VyrCrvParam at(1, bad.line);
    const VyrCrvLimits limits = bad.line->GetLimits();
    ExpectNull("point on curve", [&] { return factory_->CreatePointOnCurve(bad.line, at); });
    ExpectNull("point on surface", [&] { return factory_->CreatePointOnSurface(bad.plane, {0, 0}); });
    ExpectNull("point on edge curve", [&] { return factory_->CreatePointOnEdgeCurve(bad.edgeCurve, bad.line, at); });
    ExpectNull("macro point", [&] { return factory_->CreateMacroPoint({own.point, bad.point}); });
    ExpectNull("p-line", [&] { return factory_->CreatePLine(bad.plane, {0, 0}, {1, 1}); });
    ExpectNull("p-circle", [&] { return factory_->CreatePCircle(bad.plane, {0, 0}, 1, 0, 1); });
    ExpectNull("iso-line", [&] { return factory_->CreateIsoparametric(bad.plane, 1, {0, 0}); });
    // The plane itself is sound here; the fault is in the parameter, which names another surface.
    ExpectNull("its place", [&] { return factory_->CreateIsoparametric(own.plane, 1, {0, 0, bad.plane}); });
    // Two poles suit degree 1 with two double knots (4 - 1 - 1 = 2), so the plane is the only
    // reason to refuse.
    ExpectNull("p-spline", [&] { return factory_->CreatePNurbsCurve(bad.plane, 1, {0, 1}, {2, 2}, {{0, 0}, {1, 1}}); });
    ExpectNull("edge curve", [&] { return factory_->CreateEdgeCurve({own.line, bad.line}); });
    ExpectNull("merged curve", [&] { return factory_->CreateMergedCurve(own.edgeCurve, bad.edgeCurve); });
    ExpectNull("intersection",
               [&] { return factory_->CreateIntersectionCurve(own.line, whole, bad.line, limits, pairs, 0); });
    // From here on the calls throw. ExpectNull would not do for them, as the exception would pass
    // through it.
    ExpectError("offset", "SurfaceInForeignGeometry", [&] { factory_->CreateOffsetSurface(bad.plane, 1); });
    ExpectError("extrusion", "SurfaceInForeignGeometry", [&] {
      factory_->CreateExtrusionSurface(bad.line, {0, 0, 1}, 0, 1);
    });
    ExpectError("revolution", "SurfaceInForeignGeometry",
                [&] { factory_->CreateRevolutionSurface(bad.line, {}, 0, 1); });
    ExpectError("chamfer", "SurfaceInForeignGeometry", [&] { factory_->CreateChamferSurface(bad.plane, {}); });
    ExpectError("member", "EdgeCurveInCurve", [&] { own.edgeCurve->AddCurve(bad.line); });
    ExpectError("rebuilding", "EdgeCurveInCurve", [&] { merged->Rebuild(own.line, whole, bad.line, limits); });
    ExpectError("vertex", "MacroPointInPoint", [&] { vertex->AddPoint(bad.point); });
    ExpectError("pair", "PointOnEdgeCurveInCurve", [&] { own.point->SetParam(bad.line, at); });
    ExpectError("pairs", "PointOnEdgeCurveInCurve", [&] { own.point->SetPairs({bad.line}, {at}, bad.edgeCurve); });
  }
  // Closed only now, since foreign points into this container throughout the loop.
  VyrCloseKroContainer(elsewhere);
}

TEST_F(BadInput, NothingComesToRestOnItself) {
  VyrMacroPoint* const inner = Keep(factory_->CreateMacroPoint({own.point}));
  // outer already holds inner, so adding outer to inner would close a ring.
  VyrMacroPoint* const outer = Keep(factory_->CreateMacroPoint({inner}));
  VyrMergedCurve* const merged = Keep(factory_->CreateMergedCurve(own.edgeCurve, twin.line));
  // The ring can also be longer than one step: around rests on merged, so rebuilding merged on
  // around would lead back to merged by way of another curve.
  VyrSimCurve* const around = Keep(factory_->CreateSimCurve(merged));
  ExpectError("point", "MacroPointInPoint", [&] { inner->AddPoint(outer); });
  ExpectError("member", "EdgeCurveInCurve", [&] { own.edgeCurve->AddCurve(merged); });
  ExpectError("rebuilding", "EdgeCurveInCurve", [&] { merged->Rebuild(around, whole, twin.line, twinWhole); });
}

TEST_F(BadInput, NumbersThatMakeNoPointOrCurveGiveNull) {
  // The second list is finite on purpose: such limits are proper numbers and must be refused for
  // where they lie.
  const std::vector<double> noSenses{0, 2}, offSurface{-2e7, 2e7};
  const auto intersect = [&](const VyrMathSetOfPointsND& places, double gap) {
    return factory_->CreateIntersectionCurve(own.line, whole, twin.line, twinWhole, places, gap);
  };
  // The lists are held by reference and stand outside the table. The functions return const void*
  // so that creators of different types fit into one table.
  struct Case {
    const char* name;
    const std::vector<double>& values;
    std::function<const void*(double)> make;
  };
  const Case cases[] = {
      {"point", kNoNumbers,
       [&](double x) {
         return factory_->CreateCartesianPoint({0, x, 0});
       }},
      {"point on curve", kNoNumbers,
       [&](double x) {
         return factory_->CreatePointOnCurve(own.line, {x, own.line});
       }},
      {"point on edge curve", kNoNumbers,
       [&](double x) {
         return factory_->CreatePointOnEdgeCurve(own.edgeCurve, own.line, {x, own.line});
       }},
      {"point on surface", kNoNumbers,
       [&](double x) {
         return factory_->CreatePointOnSurface(own.plane, {0, x});
       }},
      {"line", kNoNumbers,
       [&](double x) {
         return factory_->CreateLine({x, 0, 0}, VyrMathDirection(0, 0, 1));
       }},
      {"centre", kNoNumbers,
       [&](double x) {
         return factory_->CreateCircle(VyrMathPlane({x, 0, 0}), 1);
       }},
      {"angle", kNoNumbers, [&](double x) { return factory_->CreateCircle(VyrMathPlane(), 1, x, 1); }},
      {"p-line", kNoNumbers,
       [&](double x) {
         return factory_->CreatePLine(own.plane, {0, 0}, {x, 1});
       }},
      {"p-circle", kNoLengths,
       [&](double x) {
         // A radius takes the strict list, so 0 and 1e-300 must give null too.
         return factory_->CreatePCircle(own.plane, {0, 0}, x, 0, 1);
       }},
      {"its angle", kNoNumbers,
       [&](double x) {
         return factory_->CreatePCircle(own.plane, {0, 0}, 1, 0, x);
       }},
      {"gap", kNoDistances, [&](double x) { return factory_->CreateEdgeCurve({own.line}, nullptr, nullptr, x); }},
      {"tolerance", kNoDistances, [&](double x) { return factory_->CreateSimCurve({own.line}, {1}, x); }},
      {"sense", noSenses,
       [&](double x) {
         return factory_->CreateSimCurve({own.line, twin.line}, {1, int(x)});
       }},
      {"limit", offSurface,
       [&](double x) {
         // Limits put their ends in order, so -2e7 becomes the low end with 5 above it, and 2e7
         // the high end. Both sides are tried this way.
         const VyrCrvLimits limits({5, own.line}, {x, own.line});
         return factory_->CreateSimCurve(own.line, &limits);
       }},
      {"limit of a second curve", offSurface,
       [&](double x) {
         // The first entry is sound, so a check that looks at the first curve alone would miss the
         // fault.
         const VyrCrvLimits limits[] = {whole, {{5, twin.line}, {x, twin.line}}};
         return factory_->CreateEdgeCurve({own.line, twin.line}, limits);
       }},
      {"limit of a merge", offSurface,
       [&](double x) {
         return factory_->CreateMergedCurve(own.line, {{5, own.line}, {x, own.line}}, twin.line, twinWhole);
       }},
      {"gap of a merge", kNoDistances,
       [&](double x) { return factory_->CreateMergedCurve(own.line, whole, twin.line, twinWhole, nullptr, x); }},
      {"gap of an intersection", kNoDistances, [&](double x) { return intersect(pairs, x); }},
      {"pair", kNoNumbers, [&](double x) { return intersect(MakePairs(x), 0); }}};
  for (const Case& c : cases) {
    for (const double x : c.values) ExpectNull(c.name + (" " + std::to_string(x)), [&] { return c.make(x); });
  }
  // The numbers are good, but with one number to a place the parameter on the second curve is
  // lacking.
  ExpectNull("pairs of one number", [&] { return intersect(MakePairs(5, 1), 0); });
}

TEST_F(BadInput, NumbersThatMakeNoSurfaceOrChangeThrow) {
  // Used both as places and as values, so the law gives back its own argument between 0 and 10.
  const double ends[] = {0, 10};
  VyrLaw *const law = Keep(factory_->CreateInterpolatedLaw(2, ends, ends)), *part = nullptr;
  // One bilinear patch with two poles each way. Index 3 is therefore too high for its poles, and
  // also for a direction, which is 1 or 2.
  const VyrNurbsSurface* const patch = Keep(
      factory_->CreateNurbsSurface(1, {0, 1}, {2, 2}, 1, {0, 1}, {2, 2}, {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 1}}));
  const auto at = [](double x) { return VyrMathAxis({0, x, 0}); };
  const auto blend = [](double radius) {
    VyrBlendData data;
    data.radius = radius;
    return data;
  };
  // On the cone below, radius 1 and a half angle of 30 degrees put the apex at 1 / sin 30 = 2 down
  // the slant. The range tried, from -2.0002 to -2.0001, lies wholly beyond it, if only just.
  const std::vector<double> notANumber{std::nan("")}, noIndexes{-1, 3}, pastApex{-2.0001};
  VyrRawColldouble found;
  double tolerance;
  bool isFlat;
  struct Case {
    const char *name, *key;
    const std::vector<double>& values;
    std::function<void(double)> call;
  };
  const Case cases[] = {
      {"plane", "SurfaceInFrame", kNoNumbers,
       [&](double x) {
         factory_->CreatePlane(VyrMathPlane({x, 0, 0}));
       }},
      {"cylinder", "SurfaceInFrame", kNoNumbers, [&](double x) { factory_->CreateCylinder(at(x), 1, 0, 1, 0, 1); }},
      {"cone", "SurfaceInFrame", kNoNumbers, [&](double x) { factory_->CreateCone(at(x), 1, 1, 0, 1, 0, 1); }},
      {"sphere", "SurfaceInFrame", kNoNumbers, [&](double x) { factory_->CreateSphere(at(x), 1); }},
      {"torus", "SurfaceInFrame", kNoNumbers, [&](double x) { factory_->CreateTorus(at(x), 2, 1, 0, 1, 0, 1); }},
      {"revolution", "SurfaceInFrame", kNoNumbers,
       [&](double x) { factory_->CreateRevolutionSurface(own.line, at(x), 0, 1); }},
      {"cylinder", "SurfaceInRadius", kNoLengths, [&](double x) { factory_->CreateCylinder({}, x, 0, 1, 0, 1); }},
      {"cone", "SurfaceInRadius", kNoDistances, [&](double x) { factory_->CreateCone({}, x, 1, 0, 1, 0, 1); }},
      {"sphere", "SurfaceInRadius", kNoLengths, [&](double x) { factory_->CreateSphere({}, x); }},
      {"torus", "SurfaceInRadius", kNoLengths, [&](double x) { factory_->CreateTorus({}, x, 1, 0, 1, 0, 1); }},
      {"fillet", "SurfaceInRadius", kNoDistances,
       [&](double x) { factory_->CreateFilletSurface(own.plane, blend(x)); }},
      {"cone", "SurfaceInPastApex", pastApex,
       [&](double x) { factory_->CreateCone({}, 1, VyrPI / 6, 0, 1, x - 1e-4, x); }},
      {"offset", "SurfaceInOffset", kNoNumbers, [&](double x) { factory_->CreateOffsetSurface(own.plane, x); }},
      {"extrusion", "SurfaceInRange", kNoNumbers,
       [&](double x) {
         factory_->CreateExtrusionSurface(own.line, {0, 0, 1}, 0, x);
       }},
      {"knot", "NurbsInKnotOrder", kNoNumbers,
       [&](double x) {
         // Infinity does stand in order after 0, so comparing neighbours is not enough to refuse
         // it; NaN fails every such comparison.
         factory_->CreateNurbsCurve(1, {0, x}, {2, 2}, {{}, {1, 0, 0}});
       }},
      {"pole", "NurbsInPole", kNoNumbers,
       [&](double x) {
         factory_->CreateNurbsCurve(1, {0, 1}, {2, 2}, {{}, {x, 0, 0}});
       }},
      {"index", "NurbsInPoleIndex", noIndexes, [&](double x) { patch->GetPole(1, int(x)); }},
      {"direction", "NurbsInDirection", noIndexes, [&](double x) { patch->IsPeriodic(int(x)); }},
      {"set", "SetOfSurParamsInIndex", noIndexes,
       [&](double x) { VyrSetOfSurParams(own.plane, 3).SetPoint(int(x), {}); }},
      {"extension", "SurfaceInLimitsNotUsable", notANumber,
       [&](double x) {
         own.plane->Extend({{0, 0}, {1, x}});
       }},
      {"limits", "CurveInLimitsState", kNoNumbers,
       [&](double x) {
         own.edgeCurve->SetLimits({whole.GetLow(), {x, own.line}});
       }},
      {"member", "EdgeCurveInGap", kNoDistances, [&](double x) { own.edgeCurve->AddCurve(twin.line, x); }},
      {"pair", "PointOnEdgeCurveInPair", kNoNumbers,
       [&](double x) {
         own.point->SetParam(own.line, {x, own.line});
       }},
      {"scale", "LawInFactor", kNoNumbers, [&](double x) { law->Scale(x); }},
      {"solving", "LawInTolerance", kNoDistances, [&](double x) { law->Solve(5, x, found); }},
      {"split", "LawInTolerance", kNoDistances,
       [&](double x) { VyrLawUtilities(factory_).SplitALaw(law, 10.5, x, part, part); }},
      {"tolerance in parameters", "SurfaceInTolerance", kNoDistances, [&](double x) {
         VyrComputeUVTolerance::VyrGetUVTolerance(nullptr, own.plane, {}, x, tolerance, isFlat, isFlat);
       }}};
  for (const Case& c : cases) {
    for (const double x : c.values) ExpectError(c.name + (" " + std::to_string(x)), c.key, [&] { c.call(x); });
  }
  // The state read by ExpectError does not include the values of a law, so this shows that the
  // refused scalings did not touch it.
  EXPECT_EQ(law->Eval(10), 10);
  // twin.line covers the same stretch of the x axis as own.line, yet it is no curve of
  // own.edgeCurve. What counts is which curve is named, not where it runs.
  ExpectError("a place on another edge", "PointOnEdgeCurveInPairs",
              [&] { own.point->SetPairs({twin.line}, {VyrCrvParam(7, twin.line)}, own.edgeCurve); });
}

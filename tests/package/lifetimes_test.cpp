/*
 * Takes a table of operators, each with small inputs, through the awkward ends a host can bring
 * about: a stop during the run, a factory closed first, a result nobody takes, an input removed
 * before its use. The entries hand out operators that have not run yet, so each test decides the
 * order in which it runs, destroys and closes. What a run leaves behind is found by tag: a marker
 * body is created after the inputs, and objects with a higher tag are counted once the operator is
 * gone. The last tests build their operators by hand, because they need setters or getters of one
 * class.
 */
#include <optional>

#include "CellsTest.h"
#include "QuillonAnalysis.h"
#include "QuillonBodies.h"
#include "QuillonConstruction.h"
#include "QuillonCuts.h"
#include "QuillonExtrapolation.h"
#include "QuillonFlexible.h"
#include "QuillonGeodesic.h"
#include "QuillonHealing.h"
#include "QuillonJoin.h"
#include "QuillonParallel.h"
#include "QuillonProjection.h"
#include "QuillonSweep.h"
#include "TestBodies.h"
#include "VyrAs.h"
#include "VyrCreateTopCircle.h"
#include "VyrInterpolatedLaw.h"
#include "VyrKroContainer.h"
#include "VyrKroRunScope.h"
#include "VyrLocationVertexOnWire.h"
#include "VyrPrismBasic.h"
#include "VyrRevolBasic.h"
#include "VyrTopCircle.h"
#include "VyrTopTearEdges.h"
#include "VyrVertexInVolume.h"

namespace {

struct Made {
  // Not explicit, so that most entries of the table can simply return a pointer to their operator.
  Made(VyrTopOperator* made, VyrDistanceTool* helper = nullptr) : tool(helper), op(made) {}
  // Declared before the operator and therefore destroyed after it: the parallel operator is given
  // a pointer to this tool. Do not swap the two members.
  std::unique_ptr<VyrDistanceTool> tool;
  std::unique_ptr<VyrTopOperator> op;
};

struct Family {
  const char* name;
  // Creates the inputs in the given factory and returns the operator without running it. Helper
  // operators that prepare an input do run in here, so their objects are older than any marker a
  // test creates afterwards.
  std::function<Made(VyrGeoFactory&, VyrTopData&)> make;
};

VyrBody* Sheet(VyrGeoFactory& f) {
  return MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 10, 0});
}
// Stands at x = 5 and reaches from y = -5 to 15 and z = -5 to 25, so it crosses the whole sheet
// above with 5 to spare at either end.
VyrBody* Wall(VyrGeoFactory& f) {
  return MakeSheet(f, {5, -5, -5}, {0, 20, 0}, {0, 0, 30});
}
// Reaches from the origin to (10, 20, 30), so (5, 10, 30) in the entries below is the middle of
// its top face.
VyrBody* Box(VyrGeoFactory& f) {
  VyrBody* const box = MakeBox(f, {0, 0, 0}, 10, 20, 30);
  box->Freeze();
  return box;
}

// Built once and shared by the tests. The entries capture nothing and create their inputs anew on
// each call, so nothing in the table depends on a factory that has been closed.
const std::vector<Family>& GetFamilies() {
  static const std::vector<Family> families = {
      {"join",
       [](auto& f, auto& data) {
         VyrListPtrVyrBody sheets = MakeGridOfSheets(f, 2, 10);
         return VyrCreateTopAssemble(&f, &data, &sheets);
       }},
      {"trim",
       [](auto& f, auto& data) {
         return VyrCreateTopTrimShell(&f, &data, Sheet(f), Wall(f), POSITIVE_POSITIVE_SIDE, TANGENT_DIRECTION);
       }},
      {"trim of wires",
       [](auto& f, auto& data) {
         return VyrCreateTopTrimWire(&f, &data, MakePolyline(f, {{0, 0, 0}, {10, 0, 0}}),
                                     MakePolyline(f, {{4, -5, 0}, {4, 5, 0}}), POSITIVE_POSITIVE_SIDE);
       }},
      {"split",
       [](auto& f, auto& data) {
         return VyrCreateTopSplitShell(&f, &data, Sheet(f), Wall(f), POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION);
       }},
      {"disconnect",
       [](auto& f, auto& data) {
         return VyrCreateTopDisconnectShell(&f, &data, Sheet(f), MakePolyline(f, {{4, 0, 0}, {4, 10, 0}}));
       }},
      {"intersect", [](auto& f, auto& data) { return VyrCreateTopIntersect(&f, &data, Sheet(f), Wall(f)); }},
      {"border",
       [](auto& f, auto& data) {
         return VyrCreateTopBoundary(&f, &data, Sheet(f), nullptr, nullptr, static_cast<VyrHybPropagateMode>(0));
       }},
      {"project",
       [](auto& f, auto& data) {
         VyrMathDirection down(0, 0, -1);
         return VyrCreateTopProject(&f, &data, MakePolyline(f, {{2, 2, 20}, {8, 5, 20}}), Sheet(f), &down);
       }},
      {"lay down",
       [](auto& f, auto& data) {
         return VyrCreateTopLayDown(&f, &data, MakePolyline(f, {{2, 2, 0}, {8, 5, 0}}), Sheet(f));
       }},
      {"carry on",
       [](auto& f, auto& data) {
         VyrBody* const sheet = Sheet(f);
         VyrMathDirection down(0, 0, -1);
         // Only a helper that prepares the wire. Its result is asked for before the helper goes at
         // the end of the entry; a result that nobody asked for would go with it.
         const std::unique_ptr<VyrHybProject> wire(
             VyrCreateTopProject(&f, &data, MakePolyline(f, {{2, 2, 20}, {8, 5, 20}}), sheet, &down));
         wire->Run();
         return VyrCreateExtrapolOpWireOnShell(&f, &data, wire->GetResult(), sheet);
       }},
      {"parallel",
       [](auto& f, auto& data) {
         // The law has the value 2 at both ends, so the distance is the same all along the line.
         const double at[] = {0, 1}, distances[] = {2, 2};
         VyrDistanceTool* const tool =
             VyrCreateTopEuclidianDistanceTool(&f, &data, 1, f.CreateInterpolatedLaw(2, at, distances));
         return Made(VyrCreateTopParallel(&f, &data, MakePolyline(f, {{5, 1, 0}, {5, 7, 0}}), Sheet(f), tool), tool);
       }},
      {"geodesic along a direction",
       [](auto& f, auto& data) {
         VyrBody* const sheet = Sheet(f);
         VyrFace* const face = CellsOf<VyrFace>(sheet)[1];
         VyrSurParam start;
         face->GetInnerParam(start);
         VyrMathVector along(1, 0.1, 0);
         return VyrCreateGeodesicPointDir(&f, &data, sheet, face, &start, &along, 2, VyrSkillAdvanced);
       }},
      {"geodesic between points",
       [](auto& f, auto& data) {
         return VyrCreateTopGeodesicPtPt(&f, &data, MakePointBody(f, {2, 2, 0}), MakePointBody(f, {8, 7, 0}), Sheet(f));
       }},
      {"heal",
       [](auto& f, auto& data) {
         // The second sheet starts 0.03 above the border of the first. The join accepts that gap,
         // as its tolerance is 0.1, and so hands the healing a shell with a gap to work on.
         VyrListPtrVyrBody sheets{Sheet(f), MakeSheet(f, {10, 0, 0.03}, {0, 0, 10}, {0, 10, 0})};
         const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(&f, &data, &sheets));
         join->SetTolerance(0.1);
         join->Run();
         VyrTopHealOperator* const op = VyrCreateTopHealOperator(&f, &data, join->GetResult());
         op->SetGlobalHealing(1);
         return op;
       }},
      {"move faces",
       [](auto& f, auto& data) {
         VyrBody* const box = Box(f);
         VyrTopFlexiblePlus* const op = VyrCreateFlexiblePlusOperator(&f, &data, box);
         VyrListPtrVyrFace lid{CellAt<VyrFace>(box, {5, 10, 30})};
         op->SetFacesTransfo(lid, VyrMathTransformation({}, {0, 0, 2}));
         return op;
       }},
      {"replace surfaces",
       [](auto& f, auto& data) {
         VyrBody* const box = Box(f);
         VyrTopFlexibleBRep* const op = VyrCreateFlexibleBRepOperator(&f, &data, box);
         // The new plane lies at 32, 2 above the top face at 30, so this entry makes the same
         // change as the one before by another way.
         op->SetNewSurface(CellAt<VyrFace>(box, {5, 10, 30}),
                           f.CreatePlane(VyrMathPlane({0, 0, 32}, {1, 0, 0}, {0, 1, 0})));
         return op;
       }},
      {"prism",
       [](auto& f, auto& data) {
         auto* const op = new VyrPrismBasic(&f, &data, Sheet(f), {0, 0, 1}, 0, 5);
         op->SetSurfacicResult(0);
         return op;
       }},
      {"revolution",
       [](auto& f, auto& data) {
         auto* const op =
             new VyrRevolBasic(&f, &data, MakeSheet(f, {2, 0, 0}, {5, 0, 0}, {0, 0, 4}), VyrMathAxis(), 0, 4, 0);
         op->SetSurfacicResult(0);
         return op;
       }},
      {"remove faces",
       [](auto& f, auto& data) {
         VyrBody* const bend = MakeBend(f);
         VyrListPtrVyrCell faces{CellsOf<VyrFace>(bend)[1]};
         return VyrCreateRemoveFacesInShell(&f, &data, bend, &faces);
       }},
      {"sphere", [](auto& f, auto& data) { return new VyrSolidSphere(&f, &data, {}, 5); }},
      {"distance",
       [](auto& f, auto& data) {
         return VyrCreateDistanceBodyBodyOp(&f, &data, Box(f), MakePointBody(f, {20, 5, 3}));
       }},
      {"check", [](auto& f, auto& data) { return VyrCreateBodyChecker(&f, &data, Box(f), nullptr); }},
      {"split by a surface",
       [](auto& f, auto& data) {
         return VyrCreateSplitBySurfaceOperator(&f, &data, f.CreatePlane(VyrMathPlane({0, 0, 4})), Box(f));
       }},
      {"tear edges", [](auto& f, auto& data) { return new VyrTopTearEdges(&f, &data, MakeBend(f), nullptr); }},
      {"locate a vertex",
       [](auto& f, auto& data) {
         // The point is the start of the line. The casts are unchecked and rely on the first
         // domain of a point body being a vertex in volume and that of a polyline being a wire.
         VyrBody *const point = MakePointBody(f, {2, 2, 0}), *const line = MakePolyline(f, {{2, 2, 0}, {5, 2, 0}});
         return new VyrLocationVertexOnWire(&f, &data, point, static_cast<VyrVertexInVolume*>(point->GetDomain(1)),
                                            line, static_cast<VyrWire*>(line->GetDomain(1)));
       }},
  };
  return families;
}

// Counts the objects with a tag above the given one; the marker itself is left out. With a marker
// of 40 and objects 38, 40, 41 and 45 the answer is 2. This relies on newer objects having higher
// tags.
int CountObjectsAfter(const VyrGeoFactory& factory, unsigned int tag) {
  { const VyrKroRunScope run; }  // what was given up goes when a run ends
  int count = 0;
  for (const VyrGeometry* it = factory.Next(nullptr); it; it = factory.Next(it)) count += it->GetTag() > tag;
  return count;
}

}  // namespace

// Wherever a host stops an operator, the stop comes out as one, and nothing of the run is left.
TEST(Lifetimes, AHostStopsAnyOperator) {
  // Static because the callback below captures nothing and can reach the count in no other way.
  static int questionsLeft;
  for (const Family& family : GetFamilies()) {
    int stops = 0;
    // Stops at a later question each time until a run gets through without being stopped. The
    // steps grow with the count, 0, 1, 2, 3, 4, 6, 8, 11, 14, 18, so early questions are tried one
    // by one and long runs do not take a turn for each question.
    for (bool isStopped = true; isStopped; stops += 1 + stops / 4) {
      SCOPED_TRACE(family.name + std::to_string(stops));
      VyrGeoFactory* const factory = VyrCreateKroContainer();
      VyrTopData data;
      std::optional<Made> made(family.make(*factory, data));
      // The marker: the inputs are older, so whatever has a higher tag comes from the run.
      const unsigned int last = factory->CreateBody()->GetTag();
      questionsLeft = stops;
      // Says yes exactly once. With stops = 2 the first two questions find 2 and 1 and get a no,
      // the third finds 0 and gets a yes, and the count is left at -1.
      made->op->EnableInterrupt([](int, int) -> unsigned char { return questionsLeft-- == 0; });
      isStopped = false;
      try {
        made->op->Run();
      } catch (const VyrError& error) {
        EXPECT_STREQ(error.GetMsgId(), "MathInteruptedOperator_ERR_110");
        isStopped = true;
      }
      // The operator has to go before the count, or objects it still holds would be taken for
      // leftovers.
      made.reset();
      // Only stopped runs are counted here. AResultThatNobodyTakesGoesWithItsOperator looks at
      // those that finish.
      EXPECT_EQ(isStopped ? CountObjectsAfter(*factory, last) : 0, 0);
      // The count is below zero only if the callback said yes. This catches both a stop that was
      // swallowed and an error that came without one.
      EXPECT_EQ(isStopped, questionsLeft < 0);
      VyrCloseKroContainer(factory);
    }
  }
}

// A host may show what there is so far before it answers.
TEST(Lifetimes, AHostRunsOperatorsWhileItIsAsked) {
  // The factory, the count and the lambda below are static for the same reason as above: the
  // callback captures nothing.
  static VyrGeoFactory* factory;
  static int questions;
  factory = VyrCreateKroContainer();
  questions = 0;
  static const auto intersect = [] {
    VyrTopData data;
    return std::unique_ptr<VyrTopOperator>(VyrCreateTopIntersect(factory, &data, Sheet(*factory), Wall(*factory)));
  };
  const std::unique_ptr<VyrTopOperator> op = intersect();
  op->EnableInterrupt([](int, int) -> unsigned char {
    // Each question before the hundredth runs a whole second intersection in the same factory.
    // Those have no callback of their own, so they do not nest any further. The hundredth question
    // would be answered with a stop, which fails the test, so the outer run must ask fewer than
    // 100.
    constexpr int kMost = 100;
    if (++questions < kMost) intersect()->Run();
    return questions >= kMost;
  });
  EXPECT_NO_THROW(op->Run());
  // Without a single question the test would pass and show nothing.
  EXPECT_GT(questions, 0);
  VyrCloseKroContainer(factory);
}

// Hosts keep operators in their main function, where they go last: each then cleans up in its factory.
TEST(Lifetimes, OperatorsMayGoAfterTheirFactory) {
  for (const Family& family : GetFamilies()) {
    SCOPED_TRACE(family.name);
    VyrGeoFactory* const factory = VyrCreateKroContainer();
    // The reference keeps the body within reach, so that it can still be asked whether it was
    // deleted after the factory is closed.
    const VyrRef<VyrBody> body(factory->CreateBody());
    VyrTopData data;
    std::optional<Made> made(family.make(*factory, data));
    made->op->Run();
    VyrCloseKroContainer(factory);
    // Closing alone must not delete the objects while an operator still lives. They go when the
    // operator does, two lines down.
    EXPECT_FALSE(body->IsDeleted());
    made.reset();
    EXPECT_TRUE(body->IsDeleted());
  }
}

TEST(Lifetimes, AResultThatNobodyTakesGoesWithItsOperator) {
  for (const Family& family : GetFamilies()) {
    SCOPED_TRACE(family.name);
    VyrGeoFactory* const factory = VyrCreateKroContainer();
    VyrTopData data;
    // Both turns share one factory. Each creates its own marker, so what the first turn left would
    // not be counted in the second.
    for (const bool isTaken : {false, true}) {
      std::optional<Made> made(family.make(*factory, data));
      const unsigned int last = factory->CreateBody()->GetTag();
      made->op->Run();
      VyrBody* const result = isTaken ? made->op->GetResult() : nullptr;
      // Asking a second time must give the same body and not a new one.
      EXPECT_EQ(isTaken ? made->op->GetResult() : nullptr, result);
      made.reset();
      // A result that was taken stays in the factory with its cells, so there the count says
      // nothing and only the body itself is checked.
      EXPECT_TRUE(isTaken || CountObjectsAfter(*factory, last) == 0);
      // Some operators may have no body to give, so null is let through.
      EXPECT_FALSE(result && result->IsDeleted());
    }
    VyrCloseKroContainer(factory);
  }
}

TEST(Lifetimes, AnInputThatWentBeforeTheFirstRunIsRefused) {
  for (const Family& family : GetFamilies()) {
    if (family.name == std::string("sphere")) continue;  // it has none
    SCOPED_TRACE(family.name);
    VyrGeoFactory* const factory = VyrCreateKroContainer();
    VyrTopData data;
    std::optional<Made> made(family.make(*factory, data));
    VyrListPtrVyrBody inputs;
    // The inputs are gathered first and removed afterwards, because the walk needs the current
    // object to find the next one. Bodies without domains are passed over.
    for (VyrGeometry* it = factory->Next(nullptr); it; it = factory->Next(it)) {
      VyrBody* const body = VyrAs<VyrBody>(it);
      if (body && body->GetNbDomains()) inputs.Append(body);
    }
    for (VyrBody* const input : inputs) factory->Remove(input);
    // Each turn opens and closes an empty run, which gives the removed inputs the chance to go for
    // good before the operator looks for them.
    for (int turn = 0; turn < 3; ++turn) const VyrKroRunScope others;
    EXPECT_THROW(made->op->Run(), VyrTopOpIntError);
    made.reset();
    VyrCloseKroContainer(factory);
  }
}

TEST(Lifetimes, AParallelWhoseLawWentIsRefused) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrTopData data;
  // The std::string makes this a comparison of letters; two plain pointers would be compared by
  // address. The result is used unchecked, so the name has to stay the same as in the table.
  const auto parallel = std::ranges::find(GetFamilies(), std::string("parallel"), &Family::name);
  std::optional<Made> made(parallel->make(*factory, data));
  // Only the law goes. The line, the sheet and the tool are still there, so the refusal must come
  // from the law.
  factory->Remove(made->tool->GetGivenLaw());
  for (int turn = 0; turn < 3; ++turn) const VyrKroRunScope others;
  EXPECT_THROW(made->op->Run(), VyrTopOpIntError);
  made.reset();
  VyrCloseKroContainer(factory);
}

TEST(Lifetimes, AnInputThatWentBetweenTwoRunsIsRefused) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrTopData data;
  VyrBody* const line = MakePolyline(*factory, {{2, 2, 0}, {8, 5, 0}});
  const std::unique_ptr<VyrTopOperator> op(VyrCreateTopLayDown(factory, &data, line, Sheet(*factory)));
  // This run succeeds, so an operator that looked at its inputs only the first time would miss the
  // removal that follows.
  op->Run();
  factory->Remove(line);
  for (int turn = 0; turn < 3; ++turn) const VyrKroRunScope others;
  EXPECT_THROW(op->Run(), VyrTopOpIntError);
  VyrCloseKroContainer(factory);
}

// What a host sets in place of an input that went is taken after the refusal.
TEST(Lifetimes, AnInputThatWentCanBeExchanged) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrTopData data;
  // Removes the input, expects the refusal, exchanges the input and runs the same operator again.
  // The last call is outside any expectation, so an error there ends the test.
  const auto run = [&](VyrTopOperator& op, VyrBody* input, const std::function<void()>& exchange) {
    factory->Remove(input);
    for (int turn = 0; turn < 3; ++turn) const VyrKroRunScope others;
    EXPECT_THROW(op.Run(), VyrTopOpIntError);
    exchange();
    op.Run();
  };
  // The box ends at x = 10, so the first point is 10 away from it and the other 13 - 10 = 3. The 3
  // below shows that the second run used the new point.
  VyrBody *const point = MakePointBody(*factory, {20, 5, 3}), *const other = MakePointBody(*factory, {13, 5, 3});
  const std::unique_ptr<VyrDistanceBodyBody> distance(
      VyrCreateDistanceBodyBodyOp(factory, &data, Box(*factory), point));
  run(*distance, point, [&] { distance->ReplaceBody(point, other); });
  EXPECT_NEAR(distance->GetDistance(), 3, 1e-9);
  VyrBody* const reference = Sheet(*factory);
  const std::unique_ptr<VyrHybIntersect> section(
      VyrCreateTopIntersect(factory, &data, Sheet(*factory), Wall(*factory)));
  section->SetSingleSupportMode(1, reference);
  // Here the input is not replaced but given up. The sheet and the wall still cross along x = 5,
  // which gives the one edge.
  run(*section, reference, [&] { section->SetSingleSupportMode(0, nullptr); });
  EXPECT_EQ(CellsOf<VyrEdge>(section->GetResult()).Size(), 1);
  VyrBody* const support = Sheet(*factory);
  const std::unique_ptr<VyrTopCircle> corner(
      VyrCreateTopCircle(factory, &data, MakePointBody(*factory, {5, 5, 0}), support, 2));
  // The start lies 2 from the centre (5, 5, 0), which fits the 2 given to the maker. So does its
  // replacement at (5, 7, 0).
  VyrBody* const start = MakePointBody(*factory, {7, 5, 0});
  corner->SetStartingPoint(start);
  run(*corner, start, [&] { corner->SetStartingPoint(MakePointBody(*factory, {5, 7, 0})); });
  VyrCloseKroContainer(factory);
}

// Whoever asks for the wire or shell itself has taken the result with it.
TEST(Lifetimes, ADomainThatWasTakenOutlivesItsOperator) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrTopData data;
  VyrCurve* line = factory->CreateLine(VyrMathO, VyrMathPoint(10, 0, 0));
  std::unique_ptr<VyrTopWire> wires(VyrCreateTopWire(factory, &data, 1, &line, nullptr, nullptr));
  wires->Run();
  // GetResult is not called here. Asking for the wire has to count as taking the result, or the
  // reset below would delete the wire with its body.
  const VyrRef<VyrWire> wire(wires->GetWire());
  wires.reset();
  EXPECT_FALSE(wire->IsDeleted());
  VyrPlane* const plane = factory->CreatePlane(VyrMathPlane(VyrMathO));
  const VyrSurLimits limits({0, 0, plane}, {10, 10, plane});
  std::unique_ptr<VyrTopSkin> skins(VyrCreateTopSkin(factory, &data, plane, &limits));
  skins->Run();
  const VyrRef<VyrShell> shell(skins->GetShell());
  skins.reset();
  EXPECT_FALSE(shell->IsDeleted());
  VyrCloseKroContainer(factory);
}

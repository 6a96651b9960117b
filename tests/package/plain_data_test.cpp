/*
 * Compares operators run with a default VyrTopData against the same ones run with a configuration
 * created on the spot. Each row of the table builds its inputs, runs its operator and reduces the
 * result to one number, such as an area, a length or a count. Each measurement has a new factory
 * that is closed afterwards, so the two runs of a row share no objects. The helpers at the top
 * also supply the inputs of later operators, so some rows depend on several families.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "QuillonAnalysis.h"
#include "QuillonConstruction.h"
#include "QuillonCuts.h"
#include "QuillonExtrapolation.h"
#include "QuillonFlexible.h"
#include "QuillonGeodesic.h"
#include "QuillonHealing.h"
#include "QuillonJoin.h"
#include "QuillonParallel.h"
#include "QuillonPersistent.h"
#include "QuillonProjection.h"
#include "QuillonSweep.h"
#include "TestBodies.h"
#include "VyrInterpolatedLaw.h"
#include "VyrKroContainer.h"

namespace {

// Takes over the operator and deletes it on return. The result is asked for before that, which is
// what lets it outlive the operator.
VyrBody* RunNew(VyrTopOperator* made) {
  const std::unique_ptr<VyrTopOperator> op(made);
  op->Run();
  return op->GetResult();
}

// A missing body counts as 0, so the row fails at the check for a positive value instead of
// reading through null.
double GetLength(const VyrBody* body) {
  return body ? MeasureLength(body) : 0;
}

// Two sheets that continue one another but for a step.
VyrBody* JoinSheets(VyrGeoFactory& f, VyrTopData& data, double step) {
  VyrListPtrVyrBody sheets{MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}),
                           MakeSheet(f, {10, 0, step}, {0, 0, 10}, {0, 10, 0})};
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(&f, &data, &sheets));
  // The tolerance follows the step and stays above it: 0.05 for a step of 0.02, and 0.11 for one
  // of 0.05.
  join->SetTolerance(2 * step + 0.01);
  join->Run();
  return join->GetResult();
}

VyrBody* ProjectLine(VyrGeoFactory& f, VyrTopData& data, VyrBody* shell) {
  VyrMathDirection down(0, 0, -1);
  return RunNew(VyrCreateTopProject(&f, &data, MakePolyline(f, {{2, 2, 20}, {4, 5, 20}}), shell, &down));
}

// Gives a box of 10 by 10 by 10 from the origin. The rows below rely on this when they look for
// its top face at (5, 5, 10) and an edge at (5, 0, 10).
VyrBody* PushSheet(VyrGeoFactory& f, VyrTopData& data) {
  VyrPrismBasic prism(&f, &data, MakeSheet(f, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}), {0, 0, 1}, 0, 10);
  prism.SetSurfacicResult(0);
  prism.Run();
  return prism.GetResult();
}

}  // namespace

// Hosts that name no configuration get the newest level from every family of operators.
TEST(PlainData, StandForTheNewestLevel) {
  struct Row {
    const char* family;
    // Returns a plain number because the factory and its bodies are closed before the two values
    // are compared.
    std::function<double(VyrGeoFactory&, VyrTopData&)> measure;
  };
  const Row rows[] = {
      {"construction", [](auto& f, auto& data) { return MeasureArea(VyrSolidSphere(&f, &data, {}, 5).GetResult()); }},
      {"sweep", [](auto& f, auto& data) { return MeasureArea(PushSheet(f, data)); }},
      {"join", [](auto& f, auto& data) { return GetLength(JoinSheets(f, data, 0.02)); }},
      {"cuts",
       [](auto& f, auto& data) {
         return MeasureArea(
             RunNew(VyrCreateTopTrimShell(&f, &data, MakeBend(f), MakeSheet(f, {5, 1, -5}, {0, 5, 0}, {0, 0, 30}),
                                          POSITIVE_POSITIVE_SIDE, TANGENT_DIRECTION)));
       }},
      {"projection", [](auto& f, auto& data) { return GetLength(ProjectLine(f, data, MakeBend(f))); }},
      {"extrapolation",
       [](auto& f, auto& data) {
         VyrBody* const shell = MakeBend(f);
         return GetLength(RunNew(VyrCreateExtrapolOpWireOnShell(&f, &data, ProjectLine(f, data, shell), shell)));
       }},
      {"parallel",
       [](auto& f, auto& data) {
         const double at[] = {0, 1}, distances[] = {2, 2};
         // Held here beyond the call of RunNew, since the operator made there is given a pointer
         // to it.
         const std::unique_ptr<VyrDistanceTool> tool(
             VyrCreateTopEuclidianDistanceTool(&f, &data, 1, f.CreateInterpolatedLaw(2, at, distances)));
         return GetLength(
             RunNew(VyrCreateTopParallel(&f, &data, MakePolyline(f, {{5, 1, 0}, {5, 7, 0}}), MakeBend(f), tool.get())));
       }},
      {"geodesic along a direction",
       [](auto& f, auto& data) {
         VyrBody* const shell = MakeBend(f);
         VyrFace* const floor = CellAt<VyrFace>(shell, {5, 4, 0});
         VyrSurParam start;
         floor->GetInnerParam(start);
         VyrMathVector along(1, 0.1, 0);
         return GetLength(
             RunNew(VyrCreateGeodesicPointDir(&f, &data, shell, floor, &start, &along, 9, VyrSkillAdvanced)));
       }},
      {"geodesic between points",
       [](auto& f, auto& data) {
         return GetLength(RunNew(VyrCreateTopGeodesicPtPt(&f, &data, MakePointBody(f, {2, 2, 0}),
                                                          MakePointBody(f, {15, 6, 10}), MakeBend(f))));
       }},
      {"healing",
       [](auto& f, auto& data) {
         const std::unique_ptr<VyrTopHealOperator> heal(VyrCreateTopHealOperator(&f, &data, JoinSheets(f, data, 0.05)));
         heal->SetGlobalHealing(1);
         heal->Run();
         unsigned char isKnown = 0;
         VyrListPtrVyrEdge edges;
         heal->GetRecomputedEdges(isKnown, edges);
         // The number of recomputed edges is weighted so that it shows beside the length: a length
         // of 60 with 2 edges gives 2060. A change in either one changes the sum.
         return GetLength(heal->GetResult()) + 1000 * edges.Size();
       }},
      {"flexible",
       [](auto& f, auto& data) {
         VyrBody* const box = PushSheet(f, data);
         const std::unique_ptr<VyrTopFlexiblePlus> move(VyrCreateFlexiblePlusOperator(&f, &data, box));
         VyrListPtrVyrFace lid{CellAt<VyrFace>(box, {5, 5, 10})};
         move->SetFacesTransfo(lid, VyrMathTransformation({}, {0, 0, 2}));
         move->Run();
         return MeasureArea(move->GetResult());
       }},
      {"persistent",
       [](auto& f, auto& data) {
         VyrBody* const box = PushSheet(f, data);
         // The list first names the edge to start from and is then handed over again to receive
         // the selection, whose size is the measure.
         VyrListPtrVyrEdge edges{CellAt<VyrEdge>(box, {5, 0, 10})};
         const std::unique_ptr<VyrSelectEdgeOpe> selection(
             VyrCreateSelectEdgeOpe(&data, box, edges, static_cast<VyrSelectEdgePropagateMode>(1), nullptr, nullptr));
         selection->Run();
         selection->GetSelectedResult(edges);
         return edges.Size();
       }},
      {"analysis",
       [](auto& f, auto& data) {
         const std::unique_ptr<VyrDistanceMinBodyBody> distance(
             VyrCreateDistanceMinTopo(&f, &data, MakeBend(f), MakePointBody(f, {5, 5, 3}), VyrSkillBasic));
         return distance->GetDistance();
       }},
  };
  // Has to live until the last row is measured, as the data are given only its plain pointer.
  const auto newest = VyrRef<VyrSoftwareConfiguration>::Adopt(VyrCreateSoftwareConfiguration());
  for (const Row& row : rows) {
    SCOPED_TRACE(row.family);
    // Takes the data by value, so that a configuration pointer and empty braces can both be passed
    // and each measurement starts with data of its own.
    const auto measure = [&](VyrTopData data) {
      VyrGeoFactory* const factory = VyrCreateKroContainer();
      const double found = row.measure(*factory, data);
      VyrCloseKroContainer(factory);
      return found;
    };
    const double expected = measure(newest.get());
    // Without this, two runs that both gave nothing would agree at 0 and pass.
    EXPECT_GT(expected, 0);
    // Compared without a tolerance on purpose: the same level must take the same steps and give
    // the same number to the last digit.
    EXPECT_EQ(measure({}), expected);
  }
}

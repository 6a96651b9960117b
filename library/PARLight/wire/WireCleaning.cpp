// The given wire is simplified before the offset. The distance tool is told what each part was made from, and so finds
// the faces under it.
#include <algorithm>

#include "CleanCurveEdgeMap.h"
#include "LawBreaks.h"
#include "ParallelCleaning.h"
#include "SimplifyReport.h"
#include "TrimParallel.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrGeoFactory.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathConstants.h"
#include "VyrParallelRun.h"
#include "VyrScratch.h"
#include "VyrTopDistanceTool.h"
#include "VyrWarnIfAsked.h"
#include "WireEdgeMaps.h"
#include "WirePreparation.h"

namespace {

// The maps follow the wire after it was cut.
void CutMaps(std::vector<std::unique_ptr<CleanCurveEdgeMap>>& maps, const std::vector<VyrCrvParam>& cuts,
             VyrBody* cutWire, double tolerance) {
  for (const VyrCrvParam& at : cuts) {
    // The size is read afresh for each cut, so an upper part appended by one cut can be split by
    // the next. Leaving the loop after a hit keeps a cut from being applied twice.
    for (std::size_t i = 0; i < maps.size(); ++i) {
      VyrCrvLimits limits;
      VyrEdge* const edge = maps[i]->GetEdge3D(&limits);
      const VyrEdgeCurve* const curve = edge->GetCurve();
      // The cut must lie on the same curve and strictly between the limits, or one of the two
      // parts would be empty.
      if (!at.IsOnCurve(limits.GetLow().GetCurve()) || !limits.IsContaining(at, tolerance) ||
          curve->IsEqualForCrvParam(limits.GetLow(), at) || curve->IsEqualForCrvParam(limits.GetHigh(), at))
        continue;
      VyrListPtrVyrCell faces;
      const VyrRawCollint orientations = maps[i]->GetFaces(faces);
      maps[i]->SetEdge3D(edge, VyrCrvLimits(limits.GetLow(), at));
      // The upper part takes over the 2D edge, the faces and their orientations, since a cut along
      // the edge does not change what it was made from.
      maps.push_back(std::make_unique<CleanCurveEdgeMap>(edge, VyrCrvLimits(at, limits.GetHigh()), maps[i]->GetEdge2D(),
                                                         faces, orientations, nullptr));
      break;
    }
  }
  const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(cutWire);
  for (const std::unique_ptr<CleanCurveEdgeMap>& map : maps) {
    VyrCrvLimits limits;
    map->GetEdge3D(&limits);
    const auto holds = [&](const VyrEdge* edge) { return edge->GetLimits().IsContaining(limits, tolerance); };
    const auto found = std::find_if(edges.begin(), edges.end(), holds);
    // The limits stay and only the edge changes, from the one before the cut to the one that now
    // covers them.
    if (found != edges.end()) map->SetEdge3D(*found, limits);
  }
}

// Edges at the free ends that only fill a gap count as others while the wire is cleaned.
class UnmarkedEnds {
public:
  UnmarkedEnds(VyrTopData* topData, const VyrListPtrVyrCell& cells) : topData_(topData), cells_(cells) {}
  ~UnmarkedEnds() {
    for (VyrCell* const cell : cells_) {
      // End cells can be vertices too, and only edges carry the closing mark.
      if (cell->GetDimension() == 1) cell->SetClosingMark(topData_, 1);
    }
  }
  UnmarkedEnds(const UnmarkedEnds&) = delete;
  UnmarkedEnds& operator=(const UnmarkedEnds&) = delete;

private:
  VyrTopData* topData_;
  const VyrListPtrVyrCell& cells_;
};

// Made by the simplification tool, if the distance tool asks for it.
struct SimplerWire {
  // A run can be passed as the task. If nothing is simplified, the null wire and the resolution
  // are what the edge maps are made with.
  explicit SimplerWire(const ParallelTask& task) : wire(task.factory, nullptr), tolerance(task.resolution) {}

  VyrScratch<VyrBody> wire;  // null when it stays as it is
  double tolerance;
  VyrListPtrVyrEdge edges;  // what has become of them, and of the vertices
  VyrListPtrVyrVertex vertices, vertexImages;
};

void Simplify(const ParallelTask& task, VyrBody* wire, VyrTopDistanceTool& tool, VyrTopData& topData,
              SimplerWire& simpler) {
  int mode = 0;
  double angle = 0;
  tool.GetCleaningMode(mode, &angle);
  if (mode != 1 && mode != 2) return;
  double ratios[2] = {0, 0}, cleaningTolerance = 0, deformation = 0;
  // The ratios stay zero in mode 1.
  if (mode == 2) tool.GetCurvatureRatio(ratios[0], ratios[1]);
  tool.GetCleanInputWireTolerance(cleaningTolerance);
  if (task.simplifyTool) {
    VyrListPtrVyrCell ends;
    // Below this level the list stays empty: the tool then gets a null pointer for the ends, and
    // no mark is set afterwards.
    if (task.IsAtLevel(VyrKroVersionLevel_Parallel_MissingSolTask)) ends = ListEndCellsOfOpenWires(task, wire);
    const UnmarkedEnds unmarked(&topData, ends);
    const SimplifyReport report(*task.simplifyTool, topData.GetJournal());
    VyrBody* const made = task.simplifyTool->Simplify(wire, nullptr, ends.Size() ? &ends : nullptr, cleaningTolerance,
                                                      angle * VyrRadianToDegree, ratios, deformation, &simpler.edges,
                                                      &simpler.vertices, &simpler.vertexImages);
    // Holding the given wire here would make CleanInputWire replace the working wire by itself and
    // erase it.
    if (made != wire) simpler.wire.Replace(made);
  }
  if (deformation > cleaningTolerance) VyrWarnIfAsked(*task.op, "TopOpInParallelDeviationDueToGap_WNG_6320");
  if (VyrGetEnv("Parallel_PrintTolOfClean")) VyrKroOutput::GetOut() << "Deformation max=" << deformation << "\n";
  // Also told when there is no simplification tool; the deformation is then 0.
  tool.SetToleranceDistribution(1, deformation);
  simpler.tolerance = std::max(simpler.tolerance, 1.01 * deformation);
}

// The former one leaves the factory, unless it is the input; the one that was laid down only at the end of the run.
void ReplaceWorkingWire(VyrParallelRun& run, VyrBody* wire, VyrBody* laidWire, VyrTopData& topData) {
  // A reference into the run, so the assignment at the end changes the working wire for all later
  // steps.
  VyrBody*& present = run.working.body;
  // The distance tool still has the laid down wire as its 2D body, so it must last beyond this
  // call. If it is the input, neither branch touches it.
  if (present == laidWire && laidWire != run.wire) {
    run.cleaning.bodies.Append(present);
  } else if (present != run.wire) {
    VyrTopParallelErase(run.factory, &topData, 1, &present);
  }
  present = wire;
}

}  // namespace

// Works in a fixed order: simplify, map the new edges to the old ones, cut at the breaks of the
// law, then hand the maps to the tool. The run must carry a VyrTopDistanceTool, as the cast is
// used without a test.
void CleanInputWire(VyrParallelRun& run) {
  VyrTopDistanceTool& tool = *VyrTopDistanceTool::CastToTopDistanceTool(run.distanceTool);
  // Kept apart because run.working.body changes below, while the maps and the replacements still
  // need the wire that came in.
  VyrBody* const laidWire = run.working.body;
  tool.SetBody2D(laidWire);
  VyrTopData data(run.configuration, run.journal.get());
  SimplerWire simpler(run);
  Simplify(run, laidWire, tool, data, simpler);
  std::vector<std::unique_ptr<CleanCurveEdgeMap>> maps = MakeCleanCurveEdgeMaps(
      run, laidWire, simpler.wire.Get(), simpler.edges, simpler.vertices, simpler.vertexImages, simpler.tolerance);
  // Only after the maps are made, which compare both wires.
  if (simpler.wire.Get()) ReplaceWorkingWire(run, simpler.wire.Keep(), laidWire, data);

  MappedWire mapped = CutOnLawDiscontinuity(run, run.working.body, run.journal.get());
  // Taken over whether or not there was a cut, so the mappings match the wire that stays in
  // run.working.
  run.working.mappings = std::move(mapped.mappings);
  if (mapped.cut) {
    // The maps must move to the edges of the cut wire before the next line can erase the
    // simplified one.
    CutMaps(maps, mapped.places, mapped.cut, run.factory->GetTolerance().GetParametricTolerance());
    ReplaceWorkingWire(run, mapped.cut, laidWire, data);
  }
  std::vector<CleanCurveEdgeMap*> given;
  // The tool receives raw pointers, and nothing here deletes the maps after this.
  for (std::unique_ptr<CleanCurveEdgeMap>& map : maps) given.push_back(map.release());
  tool.SetEdgeMaps(static_cast<int>(given.size()), given.data());
  // Set last, when the working wire has its final edges, the same ones that the maps now name.
  tool.SetBody3D(run.working.body, 0);
}

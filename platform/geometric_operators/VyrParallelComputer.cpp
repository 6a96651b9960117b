/*
 * Checks and completes the inputs that parallel computers share, and gives them a working
 * tolerance and a numbering of solution ends. Equal numbers mark ends that meet, which is how
 * separate solutions can be joined afterwards.
 */
#include "VyrParallelComputer.h"

#include "VyrConnectSolution.h"
#include "VyrCurve.h"
#include "VyrErrors.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

VyrParallelComputer::VyrParallelComputer(VyrGeoFactory* factory, VyrCurve* guide, const VyrCrvLimits& guideLimits,
                                         VyrSurface* surface, const VyrSurLimits& surfaceLimits)
    : factory_(factory), guide_(guide), guideLimits_(guideLimits), surface_(surface), surfaceLimits_(surfaceLimits) {
  if (!factory || !guide || !surface) throw VyrKroInputError("GeoOpInputMissing_ERR_110");
  // Limits whose state is not 0 are replaced by those of the whole guide or surface, after the
  // null check because both are dereferenced.
  if (guideLimits_.GetState() != 0) guideLimits_ = guide->GetLimits();
  if (surfaceLimits_.GetState() != 0) surfaceLimits_ = surface->GetLimits();
}

double VyrParallelComputer::GetTolerance() const {
  // Zero counts as unset too; a resolution of 0.001 then gives 0.0001.
  return tolerance_ > 0 ? tolerance_ : surface_->GetTolerance().GetResolution() / 10;
}

// Numbers start at 1 and follow the order of the list: open solutions A-B and B-C get 1, 2 and 2,
// 3. Each solution needs at least one node.
void VyrParallelComputer::NumberEnds(const VyrListPtr<VyrConnectSolution>& solutions, double resolution) {
  std::vector<VyrMathPoint> places;
  const auto getNumber = [&](const VyrMathPoint& place) {
    for (std::size_t i = 0; i < places.size(); ++i) {
      if (places[i].DistanceTo(place) < resolution) return static_cast<int>(i) + 1;
    }
    places.push_back(place);
    return static_cast<int>(places.size());
  };
  for (VyrConnectSolution* solution : solutions) {
    const std::vector<VyrTraceNode>& nodes = solution->GetNodes();
    int start = getNumber(nodes.front().point), end = getNumber(nodes.back().point);
    // A closed one was not cut: its ends are free.
    if (start == end) {
      // The same point is entered twice, so a first closed solution gets 1 and 2; a later end
      // there finds the earlier entry, 1.
      places.push_back(nodes.back().point);
      end = static_cast<int>(places.size());
    }
    solution->SetCuttingIndexes(start, end);
  }
}

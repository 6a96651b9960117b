#include "VyrParallelComputer.h"

#include <algorithm>

#include "VyrConnectSolution.h"
#include "VyrCurve.h"
#include "VyrErrors.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

VyrParallelComputer::VyrParallelComputer(VyrGeoFactory* factory, VyrCurve* guide, const VyrCrvLimits& guideLimits,
                                         VyrSurface* surface, const VyrSurLimits& surfaceLimits)
    : factory_(factory), guide_(guide), guideLimits_(guideLimits), surface_(surface), surfaceLimits_(surfaceLimits) {
  if (!factory || !guide || !surface) throw VyrKroInputError("GeoOpInputMissing_ERR_110");
  if (guideLimits_.GetState() != 0) guideLimits_ = guide->GetLimits();
  if (surfaceLimits_.GetState() != 0) surfaceLimits_ = surface->GetLimits();
}

VyrParallelComputer::Solutions::~Solutions() {
  for (VyrConnectSolution* const solution : list) solution->Release();
}

void VyrParallelComputer::Solutions::HandOver(VyrListPtr<VyrConnectSolution>& to) {
  to.Append(list);
  list.RemoveAll();
}

double VyrParallelComputer::GetTolerance() const {
  return tolerance_ > 0 ? tolerance_ : surface_->GetTolerance().GetResolution() / 10;
}

// Both nodes of a corner become one with the mean direction, which turns the pieces beside it by half the bend.
void VyrParallelComputer::SmoothCorners(std::vector<VyrTraceNode>& nodes, double tolerance) {
  constexpr double kShare = 4 / 27.;  // of a cubic piece turned at one end
  for (std::size_t i = 1; i + 2 < nodes.size(); ++i) {
    VyrTraceNode &before = nodes[i], &behind = nodes[i + 1];
    if (before.point.DistanceTo(behind.point) > 0) continue;
    const double longest =
        std::max(before.point.DistanceTo(nodes[i - 1].point), behind.point.DistanceTo(nodes[i + 2].point));
    const double bend = (before.tangent - behind.tangent).Norm();
    if (bend / 2 * longest * kShare > tolerance) continue;
    before.tangent = (before.tangent + behind.tangent) / 2;
    for (int k = 0; k < 3; ++k) before.dx[k] = (before.dx[k] + behind.dx[k]) / 2;
    nodes.erase(nodes.begin() + i + 1);
  }
}

void VyrParallelComputer::NumberEnds(const VyrListPtr<VyrConnectSolution>& solutions, double resolution) {
  constexpr double kSame = 10;  // the parallel may stand still there
  // Where a parallel crosses itself, ends may meet that belong to other places of the guide.
  struct End {
    VyrMathPoint place, onGuide;
  };
  std::vector<End> ends;
  const auto getNumber = [&](const VyrConnectSolution& solution, const VyrTraceNode& node) {
    const auto* const guide = dynamic_cast<const VyrCurve*>(solution.GetGeometry(0));
    const End end{node.point, guide ? guide->EvalPoint(VyrCrvParam(node.x[0], guide->GetParamOwner())) : node.point};
    for (std::size_t i = 0; i < ends.size(); ++i) {
      if (ends[i].place.DistanceTo(end.place) < resolution &&
          ends[i].onGuide.DistanceTo(end.onGuide) < kSame * resolution)
        return static_cast<int>(i) + 1;
    }
    ends.push_back(end);
    return static_cast<int>(ends.size());
  };
  for (VyrConnectSolution* solution : solutions) {
    const std::vector<VyrTraceNode>& nodes = solution->GetNodes();
    int start = getNumber(*solution, nodes.front()), end = getNumber(*solution, nodes.back());
    // A closed one was not cut: its ends are free.
    if (start == end) {
      ends.push_back(ends[start - 1]);
      end = static_cast<int>(ends.size());
    }
    solution->SetCuttingIndexes(start, end);
  }
}

/*
 * Tells whether a loop is an outer or an inner border of its face, as 1 or -1, with 0 for
 * undecided. The factory functions turn the loop into pieces of curves on the surface, each
 * running in the sense of the loop. Run then takes the sign of the enclosed area, or for a loop
 * right round the surface its place among the other loops. SetLoop has to come before Run, and
 * GetResult after it.
 */
#include "VyrLoopOrientation.h"

#include <algorithm>
#include <memory>

#include "VyrCrvLimits.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsMissing.h"
#include "VyrLoop.h"
#include "VyrMakeOperator.h"
#include "VyrPCurve.h"
#include "VyrTolerance.h"

namespace {

VyrLoopOrientation::Pieces GetPieces(const VyrFace& face, const VyrLoop& loop) {
  VyrLoopOrientation::Pieces pieces;
  for (int i = 1; i <= loop.GetNbCells(); ++i) {
    short side = 1;
    const VyrCell* const cell = loop.GetCell(i, &side);
    // Cells that are not edges have no curve to contribute.
    if (cell->GetDimension() != 1) continue;
    VyrCrvParam start, end;
    const VyrPCurve* const curve = static_cast<const VyrEdge*>(cell)->GetPCurve(&face, side, nullptr, &start, &end);
    if (!curve) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
    // The pieces have to follow the loop: an edge used backwards from 0 to 5 is entered as 5 to 0.
    if (side == -1) std::swap(start, end);
    pieces.push_back({curve, start.GetParam(), end.GetParam()});
  }
  return pieces;
}

}  // namespace

VyrLoopOrientation::VyrLoopOrientation(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration)
    : VyrGeoOperator(factory, configuration) {}

void VyrLoopOrientation::SetLoop(const Pieces& pieces, const std::vector<Pieces>& others, short side) {
  pieces_ = pieces;
  others_ = others;
  side_ = side;
}

int VyrLoopOrientation::Run() {
  result_ = 0;
  // Without pieces there is no surface to ask; this returns 1 and leaves the result at 0.
  if (pieces_.empty()) return 1;
  VyrFlatBorder border(pieces_.front().curve->GetSurface(), side_);
  const VyrFlatChain& chain = border.AddChain(pieces_);
  if (!chain.IsRound()) {
    VyrMathPoint2D low, high;
    border.GetExtremities(low, high);
    // An area smaller than a strip of one tolerance along the diagonal has no reliable sign. With
    // extremities 3 by 4 apart and a tolerance of 0.001 the bound is 0.005: an area of 12 gives 1,
    // one of 0.004 gives 0.
    const double least = (high - low).Norm() * pieces_.front().curve->GetTolerance().GetLengthTolerance();
    result_ = chain.GetArea() > least ? 1 : chain.GetArea() < -least ? -1 : 0;
    return 0;
  }
  // A loop right round the surface has no area of its own: the first one of the region is the outer one.
  for (const Pieces& other : others_) border.AddChain(other);
  for (const std::vector<int>& region : border.GroupRegions()) {
    // Chain 0 is the loop itself, because it was added before the others.
    if (std::ranges::find(region, 0) != region.end()) result_ = region.front() == 0 ? 1 : -1;
  }
  return 0;
}

int VyrLoopOrientation::GetResult() {
  return result_;
}

VyrLoopOrientation* CreateLoopOrientationOperator(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                  VyrFace* face, VyrLoop* loop) {
  if (VyrIsMissing({face, loop})) return nullptr;
  short side = 1;
  face->GetSurface(&side);
  std::vector<VyrLoopOrientation::Pieces> others;
  for (const VyrLoop* const other : VyrDomainsOf(face)) {
    // The loop itself is left out, as it is handed over separately and would otherwise be counted
    // twice.
    if (other != loop && other->GetLocation() != 2) others.push_back(GetPieces(*face, *other));
  }
  auto made = std::make_unique<VyrLoopOrientation>(factory, configuration);
  made->SetLoop(GetPieces(*face, *loop), others, side);
  // The caller takes over the operator.
  return made.release();
}

VyrLoopOrientation* CreateLoopOrientationOperator(VyrLoop* loop, VyrSoftwareConfiguration* configuration) {
  // The cell that the loop bounds has to be a face, as the cast does not check it.
  auto* const face = loop ? static_cast<VyrFace*>(loop->GetBoundedCell(nullptr)) : nullptr;
  if (VyrIsMissing({face})) return nullptr;
  return CreateLoopOrientationOperator(face->GetFactory(), configuration, face, loop);
}

VyrLoopOrientation* VyrCreateOrientationLoop(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, int n,
                                             VyrPCurve** pcurves, VyrCrvLimits* limits) {
  auto made = std::make_unique<VyrLoopOrientation>(factory, configuration);
  VyrLoopOrientation::Pieces pieces;
  // Limits tell no sense: each curve begins where the one before it ends, the first one away from the second.
  VyrMathPoint last;
  for (int i = 0; i < n; ++i) {
    VyrCrvParam from = limits[i].GetLow(), to = limits[i].GetHigh();
    const VyrMathPoint low = pcurves[i]->EvalPoint(from), high = pcurves[i]->EvalPoint(to);
    if (i == 0 && n > 1) {
      const VyrMathPoint nextLow = pcurves[1]->EvalPoint(limits[1].GetLow());
      const VyrMathPoint nextHigh = pcurves[1]->EvalPoint(limits[1].GetHigh());
      const auto reach = [&](const VyrMathPoint& p) { return std::min(p.DistanceTo(nextLow), p.DistanceTo(nextHigh)); };
      // If the first curve ends at (0,0) and (1,0) and the second starts at (1,0), the high end is
      // nearer and the order stays; with the second at (0,0) it is reversed. A single curve runs
      // from low to high.
      if (reach(low) < reach(high)) std::swap(from, to);
    } else if (i > 0 && high.DistanceTo(last) < low.DistanceTo(last)) {
      std::swap(from, to);
    }
    // Taken after the swap, since the next curve has to join the end that is really reached.
    last = pcurves[i]->EvalPoint(to);
    pieces.push_back({pcurves[i], from.GetParam(), to.GetParam()});
  }
  made->SetLoop(pieces);
  return made.release();
}

/*
 * Keeps what a distance search asks about one cell: its box, its geometry as piece trees, its
 * boundary elements and, for a volume, a point locator. Each is made on first request and reused
 * for later pairs, so the cell must not change while the element lives. The cell itself is not
 * owned.
 */
#include "CellFDM.h"

#include "BodyFDM.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoViews.h"
#include "VyrMatterLocator.h"
#include "VyrPieceTree.h"
#include "VyrPoint.h"
#include "VyrShell.h"
#include "VyrSurLimits.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"
#include "VyrVolume.h"

CellFDM::CellFDM(VyrCell* cell) : cell_(cell) {}
// Defined here because the owned types have to be complete where they are destroyed.
CellFDM::~CellFDM() = default;

const VyrMathBox& CellFDM::GetBox() {
  if (!box_) cell_->GetBoundingBox(box_.emplace());
  return *box_;
}

const std::vector<std::unique_ptr<VyrPieceTree>>& CellFDM::GetGeometry() {
  if (!geometry_.empty()) return geometry_;
  const auto add = [this](std::shared_ptr<const VyrGeoView> view) {
    geometry_.push_back(std::make_unique<VyrPieceTree>(std::move(view)));
  };
  if (cell_->GetDimension() == 0) {
    const double resolution = cell_->GetTolerance().GetResolution();
    const VyrPoint* const all = static_cast<const VyrVertex*>(cell_)->GetPoint();
    std::vector<VyrMathPoint> points;
    for (int i = 1; all && i <= all->GetNbPoints(); ++i) {
      const VyrMathPoint point = all->GetPoint(i)->GetMathPoint();
      // Points closer than the resolution to one already kept are skipped. With a resolution of
      // 0.001, points at 0, 0.0004 and 0.002 along a line give two views.
      const auto isSame = [&](const VyrMathPoint& known) { return known.DistanceTo(point) < resolution; };
      if (std::any_of(points.begin(), points.end(), isSame)) continue;
      points.push_back(point);
      add(VyrMakeView(point));
    }
  } else if (cell_->GetDimension() == 1) {
    const auto* const edge = static_cast<const VyrEdge*>(cell_);
    const VyrCrvLimits limits = edge->GetLimits();
    add(VyrMakeView(edge->GetCurve(), &limits));
  } else {
    // Whatever is neither vertex nor edge is taken for a face, so a volume must not get here; the
    // distance kernel sends volumes another way first.
    const auto* const face = static_cast<const VyrFace*>(cell_);
    VyrSurLimits limits;
    face->GetParamLimits(limits);
    add(VyrMakeView(face->GetSurface(), &limits));
  }
  return geometry_;
}

BodyFDM& CellFDM::GetBoundaryElems() {
  if (!boundary_) boundary_ = std::make_unique<BodyFDM>(cell_);
  return *boundary_;
}

// Valid for a volume cell only, because of the cast below. The box turns distant points away
// before the costlier locator has to be built.
bool CellFDM::IsHolding(const VyrMathPoint& point) {
  if (!GetBox().IsContaining(point)) return false;
  if (!matter_) {
    const auto* const volume = static_cast<const VyrVolume*>(cell_);
    VyrListPtrVyrShell shells;
    for (VyrShell* const shell : VyrDomainsOf(volume)) shells.Append(shell);
    matter_ = std::make_unique<VyrMatterLocator>(shells);
  }
  return matter_->Locate(point) < 0;
}

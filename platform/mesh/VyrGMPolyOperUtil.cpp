/*
 * Measures a topology through a throwaway tessellation whose sag is derived from the size of the
 * topology itself. Both entry points stop when that sag is 0. The box path gathers points from the
 * cells, turns a frame in ever smaller steps while the surface of the box around them shrinks, and
 * fills a box in the best frame. The orientation path goes down the uses to the faces, adds up
 * triangle areas as vectors and takes the sign of the sum along the given direction.
 */
#include "VyrGMPolyOperUtil.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrFaceMesher.h"
#include "VyrMathConstants.h"
#include "VyrMathDirection.h"
#include "VyrMathOBB.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"
#include "VyrVolume.h"

namespace {
// Divides the diagonal of the bounding box: a diagonal of 50 gives a sag of 0.25.
constexpr double kPartOfSize = 200;

// The sag of a tessellation that shows the shape of a topology as a whole; 0 when it has no end.
double GetSag(const VyrTopology& topology) {
  VyrMathBox box;
  if (!topology.GetBoundingBox(box)) return 0;
  // The resolution is the lower limit, so a lone vertex, whose box has no extent, does not yield
  // the 0 that callers read as failure.
  return std::max(box.GetSize().Norm() / kPartOfSize, topology.GetTolerance().GetResolution());
}

// The points of a tessellation of all cells: faces, edges beside them, lone vertices.
class PointCollector {
public:
  // Members are initialised in the order of their declaration, and cuts_ is built from settings_,
  // so settings_ has to stay declared before it.
  PointCollector(const VyrTopology& topology, double sag)
      : topology_(topology), settings_(sag, VyrMathInfinite, VyrPIBY4), cuts_(nullptr, settings_) {}

  bool Run() {
    VyrListPtrVyrCell cells;
    topology_.GetAllCells(cells);
    // Stops at the first cell that cannot be tessellated. With no cells at all it succeeds without
    // points, which the caller has to test for.
    return std::all_of(cells.begin(), cells.end(), [this](VyrCell* cell) { return Add(cell); });
  }
  const std::vector<VyrMathPoint>& GetPoints() const { return points_; }

private:
  // Cells of dimension 3 add no points and count as success; their faces come as cells of their
  // own.
  bool Add(VyrCell* cell) {
    if (cell->GetDimension() == 0) {
      points_.push_back(static_cast<VyrVertex*>(cell)->GetMathPoint());
    } else if (cell->GetDimension() == 1) {
      const VyrKroEdgeTess* tess = cuts_.Get(static_cast<VyrEdge*>(cell));
      for (int i = 0; tess && i < tess->GetNbPoints(); ++i) points_.push_back(tess->GetPoint(i));
      return tess;
    } else if (cell->GetDimension() == 2) {
      VyrFaceMesher mesher(static_cast<VyrFace*>(cell), cuts_, settings_);
      if (!mesher.Run()) return false;
      for (const VyrFaceMesher::Node& node : mesher.GetNodes()) points_.push_back(node.point);
    }
    return true;
  }

  const VyrTopology& topology_;
  VyrTessSettings settings_;
  VyrEdgeCuts cuts_;
  std::vector<VyrMathPoint> points_;
};

// Turns a frame about one of its directions while the box around the points gets smaller.
VyrMathAxis Tighten(const VyrMathAxis& start, const std::vector<VyrMathPoint>& points) {
  // Half the surface of the box in a frame: 4 by 2 by 0 gives 8 + 0 + 0 = 8.
  const auto measure = [&](const VyrMathAxis& frame) {
    VyrMathBox box;
    for (const VyrMathPoint& point : points) box.AddInside(VyrMathO + frame.ToFrame(point));
    const VyrMathVector size = box.GetSize();
    // The surface, since flat things have no volume.
    return size.GetX() * size.GetY() + size.GetY() * size.GetZ() + size.GetZ() * size.GetX();
  };
  VyrMathAxis best = start;
  double least = measure(best);
  // Eight rounds, from 22.5 degrees halved down to about 0.18. Each tries both senses about three
  // directions, and a gain is the start for the very next try.
  for (double step = VyrPI / 8; step > VyrPI / 2000; step /= 2) {
    for (int turn = 0; turn < 6; ++turn) {
      const double cosine = std::cos(step), sine = turn % 2 ? std::sin(step) : -std::sin(step);
      // Copies, because the references below must outlive the change of best. The candidate lists
      // its directions in another order, which does not matter to the surface of the box.
      const VyrMathVector axes[3] = {best.GetFirstDirection(), best.GetSecondDirection(), best.GetThirdDirection()};
      const VyrMathVector &about = axes[turn / 2], &a = axes[(turn / 2 + 1) % 3], &b = axes[(turn / 2 + 2) % 3];
      const VyrMathAxis candidate(start.GetOrigin(), about, a * cosine + b * sine, b * cosine - a * sine);
      const double size = measure(candidate);
      // The small relative margin keeps rounding noise from passing as a gain.
      if (size >= least * (1 - 1e-9)) continue;
      least = size;
      best = candidate;
    }
  }
  return best;
}
}  // namespace

VyrMathAdvancedBox* VyrGMPolyOperUtil::ComputeTopMathAdvancedBox(VyrSoftwareConfiguration*, VyrTopology* topology) {
  const double sag = topology ? GetSag(*topology) : 0;
  if (sag == 0) return nullptr;
  PointCollector collector(*topology, sag);
  if (!collector.Run() || collector.GetPoints().empty()) return nullptr;
  const std::vector<VyrMathPoint>& points = collector.GetPoints();
  auto* box = new VyrMathAdvancedBox(Tighten(VyrMathAxis(points.front()), points));
  for (const VyrMathPoint& point : points) box->AddInside(point);
  // Curved cells may bulge beyond the chords of their tessellation by up to the sag.
  box->Inflate(sag);
  return box;
}

namespace {
// Sum of the areas times their normals, each face as it is turned in its domain.
bool AddAreas(const VyrTopology& topology, short sense, double sag, VyrMathVector& sum) {
  if (topology.GetRole() == VyrTopology::kCell && topology.GetDimension() == 2) {
    auto* face = const_cast<VyrFace*>(static_cast<const VyrFace*>(&topology));
    const VyrTessSettings settings(sag, VyrMathInfinite, VyrPIBY4);
    VyrEdgeCuts cuts(nullptr, settings);
    VyrFaceMesher mesher(face, cuts, settings);
    if (!mesher.Run()) return false;
    VyrMathVector area;
    for (const auto& [a, b, c] : mesher.GetTriangles()) {
      const VyrMathPoint& corner = mesher.GetNodes()[a].point;
      // Half the cross product: corners (0,0,0), (2,0,0) and (0,2,0) give (0,0,2), an area of 2
      // along the normal.
      area += ((mesher.GetNodes()[b].point - corner) ^ (mesher.GetNodes()[c].point - corner)) / 2;
    }
    sum += area * (sense * face->GetGeometryOrientation());
    return true;
  }
  for (const VyrUse& use : topology.GetUses()) {
    // Only the use of a face in a domain hands its sense down. Other uses pass 1, so senses do not
    // multiply up from level to level, and a face given alone counts with 1.
    const bool isFaceInShell = topology.GetRole() == VyrTopology::kDomain && use.held->GetDimension() == 2;
    if (!AddAreas(*use.held, isFaceInShell ? use.sense : 1, sag, sum)) return false;
  }
  return true;
}
}  // namespace

long VyrGMPolyOperUtil::EstimateTopoAreaOrientation(VyrSoftwareConfiguration*, VyrTopology* topology,
                                                    const VyrMathDirection& direction, short& orientation) {
  constexpr long kFailed = 1;
  const double sag = topology ? GetSag(*topology) : 0;
  VyrMathVector sum;
  if (sag == 0 || !AddAreas(*topology, 1, sag, sum)) return kFailed;
  const double along = sum * direction;
  // The sum is an area, hence the square resolution. Faces turned alike around a closed skin
  // cancel out and end here, as does a direction lying in a flat face; orientation is then left
  // unwritten.
  if (std::abs(along) <= topology->GetTolerance().GetSquareResolution()) return kFailed;
  orientation = along > 0 ? 1 : -1;
  return 0;
}

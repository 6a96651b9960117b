#include "VyrAlignment.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCellsOf.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrMathBox.h"
#include "VyrPlane.h"
#include "VyrTolerance.h"

namespace {
// In resolutions.
constexpr double kQuiet = 0.5;  // nearer faces are one for all that meets there
constexpr double kNear = 3;     // farther ones are two for all

// Pairs of parallel faces side by side: how far the tool's one would have to go along the normal.
struct Direction {
  VyrMathVector normal;
  std::vector<double> ways;
};

struct PlaneFaces {
  explicit PlaneFaces(const VyrBody& body) {
    for (VyrFace* const face : VyrCellsOf<VyrFace>(&body)) {
      if (!VyrAs<VyrPlane>(face->GetSurface())) continue;
      faces.push_back(face);
      boxes.push_back(face->GetLooseBox());
    }
  }
  std::vector<VyrFace*> faces;
  std::vector<VyrMathBox> boxes;
};

// How far a face lies beside the plane of another one, along that one's normal. None where it does not stay parallel.
std::optional<double> FindWay(const VyrFace& face, const VyrMathBox& box, const VyrPlane& plane, double resolution) {
  constexpr double kParallel = 0.1;  // resolutions from one end of the face to the other
  const VyrPlane& own = *VyrAs<VyrPlane>(face.GetSurface());
  const VyrMathVector &normal = plane.GetNormal(), &other = own.GetNormal();
  const double size = box.GetSize().Norm();
  if ((normal ^ other).Norm() * size > kParallel * resolution) return std::nullopt;
  const VyrMathPoint middle = box.GetCenter();
  const VyrMathPoint on = middle - other * ((middle - own.GetOrigin()) * other);
  return (plane.GetOrigin() - on) * normal;
}

std::vector<Direction> FindDirections(const VyrBody& tool, const VyrBody& body, double resolution) {
  std::vector<Direction> directions;
  const PlaneFaces own(tool), others(body);
  if (own.faces.empty() || others.faces.empty()) return directions;
  const VyrBoxTree tree(others.boxes);
  for (std::size_t i = 0; i < own.faces.size(); ++i) {
    for (const int k : tree.Find(own.boxes[i], kNear * resolution)) {
      const VyrPlane& plane = *VyrAs<VyrPlane>(others.faces[k]->GetSurface());
      const std::optional<double> way = FindWay(*own.faces[i], own.boxes[i], plane, resolution);
      if (!way || std::abs(*way) > kNear * resolution) continue;
      const VyrMathVector& normal = plane.GetNormal();
      constexpr double kSame = 1e-6;
      const auto known =
          std::ranges::find_if(directions, [&](const Direction& one) { return (one.normal ^ normal).Norm() < kSame; });
      if (known == directions.end()) {
        directions.push_back({normal, {*way}});
      } else {
        known->ways.push_back(known->normal * normal > 0 ? *way : -*way);
      }
    }
  }
  return directions;
}

// After it fewest faces lie so far beside each other that they may be one or two. No farther than the resolution.
double FindBestWay(const std::vector<double>& ways, double resolution) {
  const auto countDoubts = [&](double by) {
    return std::ranges::count_if(ways, [&](double way) {
      const double beside = std::abs(way - by);
      return beside > kQuiet * resolution && beside <= resolution;
    });
  };
  double best = 0;
  auto least = countDoubts(0);
  for (const double way : ways) {
    if (std::abs(way) > resolution) continue;
    const auto doubts = countDoubts(way);
    if (doubts < least || (doubts == least && best != 0 && std::abs(way) < std::abs(best))) best = way, least = doubts;
  }
  return best;
}
}  // namespace

std::optional<VyrMathVector> VyrFindAlignment(const VyrBody& tool, const VyrBody& body) {
  constexpr double kAcross = 0.3;  // sine between directions that are independent
  const double resolution = tool.GetFactory()->GetTolerance().GetResolution();
  VyrMathVector way;
  std::vector<VyrMathVector> used;
  bool isMoved = false;
  for (const Direction& direction : FindDirections(tool, body, resolution)) {
    VyrMathVector across = direction.normal;
    for (const VyrMathVector& one : used) across = across - one * (across * one);
    const double sine = across.Norm();
    if (sine < kAcross) continue;
    const double by = FindBestWay(direction.ways, resolution);
    across = across * (1 / sine);
    way = way + across * ((by - way * direction.normal) / sine);
    used.push_back(across);
    isMoved |= by != 0;
  }
  if (!isMoved || way.Norm() > 2 * resolution) return std::nullopt;
  return way;
}

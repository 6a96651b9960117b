#pragma once
#include <array>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "Search.h"

// A scan of triangles, cut through its own points, sectioned and projected on, and judged by its triangles. Who derives
// from it makes the scan. Each check answers what is wrong, or nothing.
class ScanScene : protected SearchScene {
public:
  using Triangle = std::array<VyrMathPoint, 3>;
  // How far a place lies on the side of a tool to which its normals point.
  using Height = std::function<double(const VyrMathPoint&)>;

  std::string CutByLevel();
  std::string CutByWall();
  std::string CutByTiltedPlane();
  std::string CheckSection();
  std::string CutByPin();
  std::string CutByBall();
  std::string CheckProjection();

protected:
  using SearchScene::SearchScene;

  const VyrMathPoint& Pick() { return points_[dice_.Below(static_cast<int>(points_.size()))]; }
  double PickRadius();
  VyrBody* MakeTriangles(VyrBody* exact);

  std::vector<VyrMathPoint> points_;
  std::vector<Triangle> triangles_;  // what the scan shows, by which it is judged
  VyrBody* scan_ = nullptr;

private:
  double MeasureContour(double level) const;
  std::optional<VyrMathPoint> DropOnScan(const VyrMathPoint& place) const;
  std::optional<double> MeasureHalf(VyrBody* tool, VyrHybSelectionMode side);
  std::string CutByPlane(const VyrMathPoint& through, VyrMathVector x, VyrMathVector y);
  std::string CheckCurvedHalves(VyrBody* solid, const Height& height);
  std::string CheckHalves(VyrBody* tool, const Height& height, double room = 1.5e-3, int divisions = 0);
};

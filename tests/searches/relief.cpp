// Open scans of triangles over a grid, with heights in steps and holes, cut through their own points and judged by
// their triangles. KIND picks 0 a level, 1 a wall, 2 a tilted plane, 3 the section with a level, 4 a pin, 5 a ball, 6 a
// line projected on the scan. N=20 is the number of squares along a side.
#include <cmath>

#include "ScanScene.h"
#include "VyrGeoFactory.h"

namespace {
constexpr double kSquare = 0.5;

class Scene : public ScanScene {
public:
  explicit Scene(int seed) : ScanScene(seed), count_(static_cast<int>(GetSetting("N", 20))) {
    MakePoints();
    const std::vector<std::vector<int>> faces = PickFaces();
    for (const std::vector<int>& face : faces) {
      triangles_.push_back({points_[face[0]], points_[face[1]], points_[face[2]]});
    }
    scan_ = factory_->CreatePolyBody(points_, faces);
  }

private:
  void MakePoints() {
    constexpr double kSteps[] = {0, 0.1, 0.01, 0.001};
    const double step = kSteps[dice_.Below(4)];
    const double noise = dice_.Chance(0.5) ? 0 : dice_.Between(0, 0.02);
    const double waveX = dice_.Between(0.2, 1.5), waveY = dice_.Between(0.2, 1.5), high = dice_.Between(0.2, 2);
    const double aside = dice_.Chance(0.5) ? 0 : 0.2 * kSquare;
    for (int i = 0; i <= count_; ++i) {
      for (int k = 0; k <= count_; ++k) {
        double z = high * std::sin(waveX * i * kSquare) * std::cos(waveY * k * kSquare) + dice_.Between(-noise, noise);
        if (step > 0) z = std::round(z / step) * step;
        const double y = k * kSquare + dice_.Between(-aside, aside);
        const double x = i * kSquare + dice_.Between(-aside, aside);
        points_.emplace_back(x, y, z);
      }
    }
  }

  // Two triangles of each square, by either diagonal, but for the holes.
  std::vector<std::vector<int>> PickFaces() {
    using Faces = std::vector<std::vector<int>>;
    const double holes = dice_.Chance(0.4) ? 0 : 0.03;
    Faces faces;
    for (int i = 0; i < count_; ++i) {
      for (int k = 0; k < count_; ++k) {
        const int a = i * (count_ + 1) + k, b = a + count_ + 1, c = b + 1, d = a + 1;
        const Faces halves = dice_.Chance(0.5) ? Faces{{a, b, c}, {a, c, d}} : Faces{{a, b, d}, {b, c, d}};
        for (const std::vector<int>& half : halves) {
          if (!dice_.Chance(holes)) faces.push_back(half);
        }
      }
    }
    return faces;
  }

  const int count_;
};
}  // namespace

int main(int argc, char** argv) {
  return SearchScenes<Scene>(argc, argv,
                             {&Scene::CutByLevel, &Scene::CutByWall, &Scene::CutByTiltedPlane, &Scene::CheckSection,
                              &Scene::CutByPin, &Scene::CutByBall, &Scene::CheckProjection});
}

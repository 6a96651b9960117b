// Scans as they come from scanners and files: closed and open ones with triangles twice, turned over, narrow as needles
// or without area, with points of their own nearer than the resolution, corners on foreign edges, holes and loose bits.
// Read in as a host does it, maybe joined, then cut, sectioned and projected on. What the body check passes must come
// out right. KIND picks the check as for relief, DIRT one kind of dirt, SHAPE 0 a stone, 1 a block, 2 an open relief.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <map>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "ScanScene.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrBody.h"
#include "VyrCreateTopAssemble.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrDomain.h"
#include "VyrError.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrHybTrim.h"
#include "VyrMathConstants.h"
#include "VyrPolyPointTriangleDistance.h"
#include "VyrSkillValue.h"

namespace {
// The yardstick for the whole scene. Points up to this far apart may be made one in Read,
// DivideEdge keeps new corners at least this far from the ends, and the checks allow errors of
// twice this length.
constexpr double kResolution = 1e-3;

// The constructor does all the building, so that each check finds a finished scan_. Corners live
// in points_, which is appended to and never shortened here, so the numbers held in the three face
// lists stay valid throughout.
class Scene : public ScanScene {
public:
  explicit Scene(int seed) : ScanScene(seed) {
    MakeShape();
    constexpr int kKinds = 8;
    const int only = static_cast<int>(GetSetting("DIRT", -1));
    std::array<int, 2> kinds;
    for (int& kind : kinds) kind = only < 0 ? dice_.Below(kKinds) : only;
    // Descending order makes kind 6 run before kinds 3 and 0. The other way round, a face could be
    // taken out after its copy went to doubles_, and that copy would then be the one thing left
    // there, though doubles_ is left out of triangles_.
    std::ranges::sort(kinds, std::greater());  // no holes where a triangle stands twice
    for (const int kind : kinds) {
      for (int count = 1 + dice_.Below(6); count > 0; --count) Soil(kind);
      dirt_ += std::to_string(kind);
    }
    // These are the exact triangles that CheckDistance measures against, taken before corners
    // drift apart as soup and before Read merges or drops anything. The doubles are left out, as
    // they cover places that other faces cover already.
    for (const std::vector<Face>* const faces : {&faces_, &loose_}) {
      for (const Face& face : *faces) triangles_.push_back({points_[face[0]], points_[face[1]], points_[face[2]]});
    }
    const bool isSoup = dice_.Chance(0.2);
    // As soup, no two triangles of faces_ share a corner any more. Read may make the corners one
    // again, and Join follows in each such case.
    if (isSoup) {
      for (Face& face : faces_) GiveOwnPoints(face);
    }
    // Turn needs a body to measure, but it swaps corners in the lists and not in the body, so the
    // scan is read again afterwards. Each reading throws its own dice and may go the other way.
    Read();
    Turn();
    Read();
    if (isSoup || dice_.Chance(0.5)) Join();
    isSound_ = FindFaults(scan_).empty();
  }

  // By an exact tool: what is left and what is taken out are the whole.
  std::string CutSolid() {
    const double volume = MeasureVolume(scan_);
    // An open scan has no volume to share out, and a tiny one tells nothing, so there is no
    // verdict on either.
    if (!IsClosed(*scan_) || volume < 0.1) return "";
    const VyrMathPoint at = dice_.Chance(0.5) ? Pick() : VyrMathPoint::Middle(Pick(), Pick());
    const double size = PickRadius();
    const VyrMathVector x(size, 0, 0), y(0, size, 0), z(0, 0, size);
    const VyrMathAxis axis(at, x, y, z);
    VyrBody* const tools[] = {MakeBox(*factory_, at, size, size, size),
                              MakeCylinder(*factory_, axis, size / 2, 2 * size), MakeSphere(*factory_, axis, size / 2)};
    VyrBody* const tool = MakeFreeShells(tools[dice_.Below(3)]);
    const std::optional<double> rest = MeasureTrim(tool, NEGATIVE_POSITIVE_SIDE);
    const std::optional<double> common = MeasureTrim(tool, POSITIVE_POSITIVE_SIDE);
    // Where one of the two is missing it counts as zero, and the other must then hold the whole
    // volume.
    if (!rest && !common) return "";
    // The allowed error is a layer of two resolutions over both surfaces. A scan with area 96 and
    // a tool with area 24 give 2 * 0.001 * 120 = 0.24.
    const double sum = rest.value_or(0) + common.value_or(0),
                 room = 2 * kResolution * (MeasureArea(scan_) + MeasureArea(tool));
    if (std::abs(sum - volume) < room) return "";
    return "rest and common part: " + std::to_string(sum) + ", not " + std::to_string(volume);
  }

  std::string CheckDistance() {
    const VyrMathPoint from = VyrMathPoint::Middle(Pick(), Pick()) + VyrMathVector(0, 0, dice_.Between(-1, 5));
    const std::unique_ptr<VyrDistanceMinBodyBody> op(
        VyrCreateDistanceMinTopo(factory_, &data_, scan_, MakePointBody(*factory_, from), VyrSkillAdvanced));
    op->Run();
    // The expected distance comes from trying each triangle in turn. One for which the tool gives
    // no distance, with a result other than 0, is passed over.
    double nearest = VyrMathInfinite;
    for (const auto& [a, b, c] : triangles_) {
      VyrPolyPointTriangleDistance distance(kResolution, 1e-9);
      if (distance.Run(from, a, b, c) == 0) nearest = std::min(nearest, std::sqrt(distance.GetSquaredDistance()));
    }
    if (std::abs(op->GetDistance() - nearest) < 2 * kResolution) return "";
    return "distance: " + std::to_string(op->GetDistance()) + ", not " + std::to_string(nearest);
  }

  // What is wrong with the answer of a check. Of a scan with faults any answer will do.
  template <class Check>
  std::string Judge(Check check) {
    // Errors become words like any other fault, those of the library marked with "R". The check
    // runs on a faulty scan too, and its words go to the log under VERBOSE before they are
    // dropped, so a crash there would still end the run.
    std::string fault;
    try {
      fault = (this->*check)();
    } catch (const VyrError& error) {
      fault = std::string("R ") + error.what();
    } catch (const std::exception& error) {
      fault = error.what();
    }
    if (std::getenv("VERBOSE"))
      std::fprintf(stderr, "dirt %s, %s: %s\n", dirt_.c_str(), isSound_ ? "sound" : "faulty", fault.c_str());
    return isSound_ ? fault : "";
  }

private:
  using Face = std::vector<int>;

  // A body without shells counts as closed, since all_of holds for an empty list.
  static bool IsClosed(const VyrBody& body) {
    VyrListPtrVyrDomain shells;
    body.GetAllDomains(shells, 2, 2);
    return std::ranges::all_of(shells, [](const VyrDomain* shell) { return shell->IsClosed(); });
  }

  // None when the tool does not cut the scan.
  std::optional<double> MeasureTrim(VyrBody* tool, VyrHybSelectionMode sides) {
    const std::unique_ptr<VyrHybTrim> op(VyrCreateTopTrimShell(factory_, &data_, scan_, tool, sides, NO_EXTRAPOLATION));
    try {
      op->Run();
    } catch (const VyrError& error) {
      // This one error is an answer: the tool and the scan do not meet. Any other goes on to Judge
      // and counts as a fault.
      if (!std::string(error.GetMsgId()).ends_with("7550")) throw;
      return {};
    }
    VyrBody* const result = op->GetResult();
    // The empty return value already means that nothing was cut, so a bad result has to leave as
    // an exception, which Judge turns into words.
    if (const std::string faults = FindFaults(result); !faults.empty()) throw std::runtime_error(faults);
    if (!IsClosed(*result)) throw std::runtime_error("open");
    return MeasureVolume(result);
  }

  void MakeShape() {
    // The dice are thrown even where SHAPE is set, as the default is worked out before the call.
    // What a seed draws afterwards thus starts from the same state.
    const int shape = static_cast<int>(GetSetting("SHAPE", dice_.Below(3)));
    shape == 2 ? MakeRelief() : MakeStone(shape == 1);
  }

  int AddPoint(const VyrMathPoint& point) {
    points_.push_back(point);
    return static_cast<int>(points_.size()) - 1;
  }

  void MakeRelief() {
    const int count = 6 + dice_.Below(8);
    const double wave = dice_.Between(0.2, 1.5), high = dice_.Between(0.2, 2);
    for (int i = 0; i <= count; ++i) {
      for (int k = 0; k <= count; ++k) AddPoint({i / 2., k / 2., high * std::sin(wave * i) * std::cos(wave * k)});
    }
    for (int i = 0; i < count; ++i) {
      for (int k = 0; k < count; ++k) {
        // Points are numbered row by row. With 6 squares to a side, i = 1 and k = 2 give a = 9 and
        // b = 16, and the square becomes 9, 16, 17 and 9, 17, 10.
        const int a = i * (count + 1) + k, b = a + count + 1;
        faces_.push_back({a, b, b + 1});
        faces_.push_back({a, b + 1, a + 1});
      }
    }
  }

  // The sides of a cube in squares, drawn out to a block or a bumpy ball.
  void MakeStone(bool isBlock) {
    const int count = 3 + dice_.Below(5);
    const double bumps = dice_.Between(0, 0.15), radius = dice_.Between(1.5, 5);
    // Maps a place on the cube's grid to its point, so that squares meeting at an edge of the cube
    // share corners and the body is closed. It also keeps each bump to one draw; drawn per square,
    // the sides would gape.
    std::map<std::array<int, 3>, int> numbers;
    const auto getPoint = [&](const std::array<int, 3>& at) {
      const auto [found, isNew] = numbers.try_emplace(at, static_cast<int>(points_.size()));
      if (isNew) {
        // Grid steps from 0 to count become -1 to 1: of 4 steps, the first lies at -0.5.
        VyrMathVector to(at[0] * 2. / count - 1, at[1] * 2. / count - 1, at[2] * 2. / count - 1);
        if (!isBlock) to.Normalize();
        AddPoint(VyrMathPoint(0, 0, 0) + to * (radius * (isBlock ? 1 : 1 + dice_.Between(-bumps, bumps))));
      }
      return found->second;
    };
    for (int side = 0; side < 6; ++side) {
      const int x = side % 3, y = (x + 1) % 3, z = (x + 2) % 3;
      for (int i = 0; i < count; ++i) {
        for (int k = 0; k < count; ++k) {
          std::array<int, 4> corners;
          for (int corner = 0; corner < 4; ++corner) {
            std::array<int, 3> at;
            at[x] = i + (corner == 1 || corner == 2);
            at[y] = k + (corner > 1);
            at[z] = side < 3 ? count : 0;
            corners[corner] = getPoint(at);
          }
          // The corners run from x to y, which by the right-hand rule faces along z: outwards on
          // the far side, inwards on the side at 0. Swapping two opposite corners turns the latter
          // round, so that all six agree.
          if (side > 2) std::swap(corners[1], corners[3]);
          const auto& [a, b, c, d] = corners;
          faces_.push_back({a, b, c});
          faces_.push_back({a, c, d});
        }
      }
    }
  }

  // Kinds: 0 a second copy, 1 turned over, 2 needles, 3 a triangle without area, 4 own corners, 5
  // a corner on a neighbour's edge, 6 a hole, 7 a loose bit.
  void Soil(int kind) {
    const int picked = dice_.Below(static_cast<int>(faces_.size()));
    Face& face = faces_[picked];
    if (kind == 0) {
      Face again = face;
      if (dice_.Chance(0.5)) std::swap(again[0], again[1]);
      const bool isLoose = dice_.Chance(0.3);
      if (isLoose) GiveOwnPoints(again);
      (isLoose ? loose_ : doubles_).push_back(again);
    }
    if (kind == 1) std::swap(face[0], face[1]);
    // The new corner lies 0.0012 to 0.02 from one end, so one half of each face is a needle. The
    // neighbour is divided as well, so no gap opens.
    if (kind == 2) DivideEdge(picked, dice_.Between(1.2, 20) * kResolution, true);
    if (kind == 3) {
      // A copy is needed: DivideEdge changes this face and appends to faces_, which may move the
      // vector and leave the reference dangling.
      const Face before = face;
      const int middle = DivideEdge(picked, dice_.Between(0.1, 0.9) * GetLength(before), false);
      // The neighbour keeps its whole side, while this face now has a corner in the middle of it.
      // The flat triangle between the three points links the two.
      if (middle >= 0) doubles_.push_back({before[0], middle, before[1]});
    }
    if (kind == 4) GiveOwnPoints(face);
    if (kind == 5) DivideEdge(picked, dice_.Between(0.1, 0.9) * GetLength(face), false);
    if (kind == 6) faces_.erase(faces_.begin() + picked);
    if (kind == 7) AddBit();
  }

  double GetLength(const Face& face) const { return points_[face[0]].DistanceTo(points_[face[1]]); }

  void GiveOwnPoints(Face& face) {
    // Copies lie either exactly on the old corner or up to 0.3 resolutions off along each axis, at
    // most 0.52 in all, so each stays within the resolution of its original.
    const double off = dice_.Chance(0.5) ? 0 : 0.3 * kResolution;
    for (int& corner : face) {
      const double x = dice_.Between(-off, off), y = dice_.Between(-off, off), z = dice_.Between(-off, off);
      corner = AddPoint(points_[corner] + VyrMathVector(x, y, z));
    }
  }

  // A corner on the first side of a face, and of its neighbour there if both are asked for.
  int DivideEdge(int picked, double along, bool both) {
    const Face face = faces_[picked];
    // AddPoint may move points_ in memory, so these references hold until that call and are not
    // used after it. What follows works with the numbers in the copied face.
    const VyrMathPoint &from = points_[face[0]], &to = points_[face[1]];
    const double length = from.DistanceTo(to);
    // Both parts must be at least a resolution long. On a side of 0.005, a place at 0.9 of it is
    // 0.0045, beyond 0.004, and is refused with -1.
    if (along < kResolution || along > length - kResolution) return -1;
    const int middle = AddPoint(from + (to - from) * (along / length));
    // With side 0 to 1 and new corner 9, face 0, 1, 2 becomes 9, 1, 2 and 0, 9, 2, both turned as
    // before. The second half is copied before push_back, which may invalidate the reference.
    const auto divide = [&](int number, int a, int b) {
      Face& old = faces_[number];
      Face other = old;
      std::ranges::replace(old, a, middle);
      std::ranges::replace(other, b, middle);
      faces_.push_back(other);
    };
    const auto hasSide = [&](const Face& other) {
      return std::ranges::count(other, face[0]) > 0 && std::ranges::count(other, face[1]) > 0;
    };
    // The count is taken beforehand, as the halves that are appended must not be visited.
    const int count = static_cast<int>(faces_.size());
    for (int i = 0; i < count; ++i) {
      if (i == picked || (both && hasSide(faces_[i]))) divide(i, face[0], face[1]);
    }
    return middle;
  }

  // A loose triangle, somewhere.
  void AddBit() {
    const VyrMathPoint at = VyrMathPoint::Middle(Pick(), Pick());
    const double size = dice_.Between(0.01, 0.3);
    const int a = AddPoint(at), b = AddPoint(at + VyrMathVector(size, 0, size / 3));
    faces_.push_back({a, b, AddPoint(at + VyrMathVector(0, size, size / 2))});
  }

  // As it stands; where that is refused, with points nearer than the resolution as one and without what has no area.
  void Read() {
    std::vector<Face> faces = faces_;
    faces.insert(faces.end(), doubles_.begin(), doubles_.end());
    faces.insert(faces.end(), loose_.begin(), loose_.end());
    if (dice_.Chance(0.5)) {
      try {
        scan_ = factory_->CreatePolyBody(points_, faces);
        return;
      } catch (const VyrError&) {
      }
    }
    std::vector<int> firsts;
    for (int i = 0; i < static_cast<int>(points_.size()); ++i) {
      firsts.push_back(i);
      for (int k = 0; k < i; ++k) {
        // Only points that stand for themselves are merged into, so no chains form. Of three in a
        // row 0.8 resolutions apart, the second becomes the first and the third stays.
        if (firsts[k] == k && points_[k].DistanceTo(points_[i]) <= kResolution) firsts[i] = k;
      }
    }
    std::erase_if(faces, [&](Face& face) {
      // The corners are renumbered before the test, so a face that the merging has collapsed is
      // found to have no area. This is a local copy; faces_ keeps its own numbers for the next
      // reading.
      for (int& corner : face) corner = firsts[corner];
      const VyrMathPoint &a = points_[face[0]], &b = points_[face[1]], &c = points_[face[2]];
      const double longest = std::max({a.DistanceTo(b), b.DistanceTo(c), c.DistanceTo(a)});
      // The cross product is the longest side times the height over it, so this drops faces no
      // higher than the resolution. Length 2 and height 0.0005 give 0.001, below 0.002. A face
      // shrunk to a point gives 0 on both sides and goes too.
      return ((b - a) ^ (c - a)).Norm() <= longest * kResolution;
    });
    scan_ = factory_->CreatePolyBody(points_, faces);
  }

  // Shells of solids look into the matter.
  void Turn() {
    if (!IsClosed(*scan_) || MeasureVolume(scan_) > 0) return;
    // Swapping two corners turns a triangle over. All three lists are turned, so faces that were
    // wrong relative to the others stay so.
    for (Face& face : faces_) std::swap(face[0], face[1]);
    for (Face& face : doubles_) std::swap(face[0], face[1]);
    for (Face& face : loose_) std::swap(face[0], face[1]);
  }

  void Join() {
    VyrListPtrVyrBody bodies{scan_};
    const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data_, &bodies));
    join->SetTolerance(dice_.Chance(0.5) ? 2 * kResolution : 0.01);
    join->Run();
    scan_ = join->GetResult();
    dirt_ += " joined";
  }

  std::vector<Face> faces_;
  std::vector<Face> doubles_;  // add nothing to what the scan shows
  std::vector<Face> loose_;    // the same as shells of their own, which count by themselves
  std::string dirt_;
  bool isSound_ = true;
};

// Makes a plain function of a pointer to member, so that each check goes through Judge. As the
// parameter is auto, it takes the checks inherited from ScanScene as well as those of Scene.
template <auto check>
std::string Check(Scene& scene) {
  return scene.Judge(check);
}
}  // namespace

int main(int argc, char** argv) {
  return SearchScenes<Scene>(argc, argv,
                             {Check<&Scene::CutByLevel>, Check<&Scene::CutByWall>, Check<&Scene::CutByTiltedPlane>,
                              Check<&Scene::CheckSection>, Check<&Scene::CutByPin>, Check<&Scene::CutByBall>,
                              Check<&Scene::CutSolid>, Check<&Scene::CheckDistance>});
}

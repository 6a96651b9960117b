/*
 * Looks for a small shift of the tool after which faces that nearly coincide with those of the
 * body either fall together or are clearly apart. VyrFindAlignment pairs nearby faces by their
 * boxes, first by shell and then by face. AddPair turns parallel planes into signed distances,
 * gathered by direction, and keeps the offsets of matching cylinders until the directions of the
 * planes are known. Find then chooses a distance for up to three independent directions, heaviest
 * first, and joins them into one vector, or gives none.
 */
#include "VyrAlignment.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <memory>
#include <vector>

#include "VyrAllDomainsOf.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCylinder.h"
#include "VyrDomain.h"
#include "VyrFace.h"
#include "VyrFaceTree.h"
#include "VyrGeoFactory.h"
#include "VyrMathAxis.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrShell.h"
#include "VyrTolerance.h"

namespace {
// In resolutions.
constexpr double kQuiet = 0.5;  // nearer faces are one for all that meets there
// Shifts of up to 1 are tried, and doubts are counted up to 1 around each, so distances beyond 2
// have no effect on the choice.
constexpr double kNear = 3;     // farther ones are two for all

// Faces side by side that look along one line: how far those of the tool would have to go there, each in its turn.
class Direction {
public:
  explicit Direction(const VyrMathVector& normal) : normal_(normal) {}
  const VyrMathVector& GetNormal() const { return normal_; }
  double GetWeight() const { return weight_; }
  void Add(double way, double weight) {
    ways_.push_back(way);
    weight_ += weight;
  }
  // After it fewest faces lie so far beside each other that they may be one or two. No farther than the resolution.
  double FindBestWay(double resolution) {
    // CountBetween searches by halves and needs this order; it also brings equal distances next to
    // each other.
    std::ranges::sort(ways_);
    double best = 0;
    // Staying in place is the first candidate. With resolution 1 and distances 0.1, 0.8 and 0.8 it
    // has two doubts, as has 0.1. At 0.8 only the first face is in doubt, 0.7 away, so 0.8 is
    // chosen.
    long least = CountDoubts(0, resolution);
    double last = VyrMathInfinite;
    for (const double way : ways_) {
      if (std::abs(way) > resolution || std::abs(way - last) < kSame * resolution) continue;
      last = way;
      const long doubts = CountDoubts(way, resolution);
      // On a tie no shift wins over any shift, and a shorter one over a longer one.
      if (doubts > least || (doubts == least && (best == 0 || std::abs(way) >= std::abs(best)))) continue;
      best = way;
      least = doubts;
    }
    return best;
  }

private:
  static constexpr double kSame = 1e-3;
  long CountBetween(double low, double high) const {
    return std::ranges::upper_bound(ways_, high) - std::ranges::lower_bound(ways_, low);
  }
  // Counts faces that would be farther than the quiet distance but still within the resolution
  // after a shift by `by`.
  long CountDoubts(double by, double resolution) const {
    return CountBetween(by - resolution, by + resolution) -
           CountBetween(by - kQuiet * resolution, by + kQuiet * resolution);
  }

  VyrMathVector normal_;
  std::vector<double> ways_;
  double weight_ = 0;
};

class Alignment {
public:
  explicit Alignment(double resolution) : resolution_(resolution) {}

  void AddPair(const VyrFace& own, const VyrFace& other) {
    // The smaller of the two box diagonals, used as weight, so that large pairs of faces decide
    // first.
    const double size = std::min(own.GetLooseBox().GetSize().Norm(), other.GetLooseBox().GetSize().Norm());
    if (const auto* const plane = VyrAs<VyrPlane>(own.GetSurface()), * const there =
                                                                         VyrAs<VyrPlane>(other.GetSurface());
        plane && there) {
      if (!AreParallel(plane->GetNormal(), there->GetNormal(), own)) return;
      const VyrMathPoint middle = own.GetLooseBox().GetCenter();
      const VyrMathVector& normal = plane->GetNormal();
      // The middle of the box, dropped onto the face's own plane. Measured there, a slight tilt
      // counts for little, whereas the origin of the plane may be far from the face.
      const VyrMathPoint on = middle - normal * ((middle - plane->GetOrigin()) * normal);
      Add(there->GetNormal(), (there->GetOrigin() - on) * there->GetNormal(), size);
    }
    if (const auto* const pin = VyrAs<VyrCylinder>(own.GetSurface()), * const bore =
                                                                          VyrAs<VyrCylinder>(other.GetSurface());
        pin && bore) {
      const VyrMathVector& along = pin->GetAxis().GetThirdDirection();
      if (std::abs(pin->GetRadius() - bore->GetRadius()) > resolution_) return;
      if (!AreParallel(along, bore->GetAxis().GetThirdDirection(), own)) return;
      VyrMathVector aside = bore->GetAxis().GetOrigin() - pin->GetAxis().GetOrigin();
      // The origins may be anywhere along their axes, so only the part square to the axis counts.
      aside = aside - along * (aside * along);
      if (aside.Norm() <= kNear * resolution_) asides_.push_back({along, aside, size});
    }
  }

  std::optional<VyrMathVector> Find() {
    // Has to come first, since it adds to the directions that are sorted below.
    AddAsides();
    constexpr double kAcross = 0.3;  // sine between directions that are independent
    std::vector<Direction*> byWeight;
    for (auto& [key, direction] : directions_) byWeight.push_back(&direction);
    // Stable, so equal weights stay in the order of the map and the result is repeatable.
    std::ranges::stable_sort(byWeight, std::greater(), &Direction::GetWeight);
    VyrMathVector way;
    std::vector<VyrMathVector> used;
    bool isMoved = false;
    for (Direction* const direction : byWeight) {
      VyrMathVector across = direction->GetNormal();
      // Leaves only what is square to the directions already served, so that the steps taken for
      // those are kept.
      for (const VyrMathVector& one : used) across = across - one * (across * one);
      const double sine = across.Norm();
      if (sine < kAcross) continue;
      const double by = direction->FindBestWay(resolution_);
      across = across * (1 / sine);
      // A step along `across` counts only by the sine along the normal. After 0.4 along (1, 0, 0),
      // a distance of 0.8 along (0.6, 0.8, 0) has 0.24 already; the missing 0.56 over 0.8 gives
      // 0.7, and the way becomes (0.4, 0.7, 0).
      way = way + across * ((by - way * direction->GetNormal()) / sine);
      // Also done for a distance of 0: later directions then cannot move these faces.
      used.push_back(across);
      isMoved |= by != 0;
      if (used.size() == 3) break;
    }
    // Three shifts square to each other come to at most 1.73 resolutions, but oblique directions
    // can add up to more.
    if (!isMoved || way.Norm() > 2 * resolution_) return std::nullopt;
    return way;
  }

private:
  struct Aside {
    VyrMathVector along, way;
    double weight;
  };

  using Line = std::array<long, 3>;
  static Line Round(const VyrMathVector& way) {
    constexpr double kRounding = 1e5;
    return {std::lround(way.GetX() * kRounding), std::lround(way.GetY() * kRounding),
            std::lround(way.GetZ() * kRounding)};
  }
  // One of the two ways along a line, always the same.
  static VyrMathVector Lead(const VyrMathVector& way) { return Round(way) < Line{} ? -way : way; }

  // From one end of the face to the other.
  bool AreParallel(const VyrMathVector& one, const VyrMathVector& other, const VyrFace& face) const {
    constexpr double kParallel = 0.1;  // in resolutions
    // The sine times the diagonal is how far the two part over the face: for a diagonal of 100 and
    // a resolution of 0.01 it may be up to 1e-5. Opposite directions pass, too.
    return (one ^ other).Norm() * face.GetLooseBox().GetSize().Norm() <= kParallel * resolution_;
  }

  void Add(const VyrMathVector& normal, double way, double weight) {
    if (std::abs(way) > kNear * resolution_) return;
    const VyrMathVector line = Lead(normal);
    // If the line is turned against the normal, the distance changes its sign with it: 0.3 along
    // (0, 0, -1) is stored as -0.3 along (0, 0, 1).
    directions_.try_emplace(Round(line), line).first->second.Add(line * normal > 0 ? way : -way, weight);
  }

  // Pins come to lie in their bores along the directions that are there, or else straight.
  void AddAsides() {
    constexpr double kSquare = 1e-5;
    // Copied before anything is added, so the directions made for one pin do not steer the next.
    std::vector<VyrMathVector> known;
    for (const auto& [key, direction] : directions_) known.push_back(direction.GetNormal());
    // Thousands of pins mostly stand along few lines.
    std::map<Line, std::vector<VyrMathVector>> acrossOf;
    for (const Aside& aside : asides_) {
      std::vector<VyrMathVector>& across = acrossOf[Round(Lead(aside.along))];
      if (across.empty()) {
        const auto isAcross = [&](const VyrMathVector& normal) { return std::abs(normal * aside.along) < kSquare; };
        std::ranges::copy_if(known, std::back_inserter(across), isAcross);
        if (across.empty()) across.push_back(VyrMathAxis::FromNormal(VyrMathO, aside.along).GetFirstDirection());
        // With one known direction the axis gives the other one square to both, so the offset is
        // covered completely.
        if (across.size() == 1) across.push_back(aside.along ^ across.front());
      }
      for (const VyrMathVector& normal : across) Add(normal, normal * aside.way, aside.weight);
    }
  }

  const double resolution_;
  std::map<Line, Direction> directions_;
  std::vector<Aside> asides_;
};

// Those of a body, to be found by their place.
struct Shells {
  // Box and faces of a shell share one index, by which a pair found in the tree leads back to its
  // faces.
  explicit Shells(const VyrBody& body) {
    std::vector<VyrMathBox> boxes;
    for (const VyrShell* const shell : VyrAllDomainsOf<VyrShell>(&body)) {
      faces.push_back(VyrFaceTree::Get(*shell));
      boxes.push_back(faces.back()->GetTree().GetBox());
    }
    tree = VyrBoxTree(boxes);
  }

  std::vector<std::shared_ptr<const VyrFaceTree>> faces;
  VyrBoxTree tree;
};
}  // namespace

std::optional<VyrMathVector> VyrFindAlignment(const VyrBody& tool, const VyrBody& body) {
  // The resolution of the tool serves for both bodies. The search reaches as far as Add accepts
  // distances.
  const double resolution = tool.GetFactory()->GetTolerance().GetResolution(), reach = kNear * resolution;
  const Shells own(tool), others(body);
  Alignment alignment(resolution);
  for (const auto& [ownShell, other] : own.tree.FindPairs(others.tree, reach)) {
    const VyrFaceTree &ownFaces = *own.faces[ownShell], &faces = *others.faces[other];
    for (const auto& [i, k] : ownFaces.GetTree().FindPairs(faces.GetTree(), reach)) {
      alignment.AddPair(*ownFaces.GetFace(i), *faces.GetFace(k));
    }
  }
  return alignment.Find();
}

#include "VyrGeoSearch.h"

#include <queue>

#include "VyrMathConstants.h"
#include "VyrPlaceFinder.h"
#include "VyrTolerance.h"

namespace {

// An input, or one of the borders below it, with the way back to the parameters of the input.
struct Side {
  VyrPieceTree* tree;
  std::vector<const VyrBorder*> held;  // from the input downwards

  void Lift(double* at) const {
    for (auto border = held.rbegin(); border != held.rend(); ++border) {
      if ((*border)->direction == 0) at[1] = at[0];
      at[(*border)->direction] = (*border)->constant;
    }
  }
};

void AddSides(VyrPieceTree& tree, const std::vector<const VyrBorder*>& held, std::vector<Side>& sides) {
  sides.push_back({&tree, held});
  for (const VyrBorder& border : tree.GetBorders()) {
    std::vector<const VyrBorder*> next = held;
    next.push_back(&border);
    AddSides(*border.tree, next, sides);
  }
}

std::vector<Side> GetSides(VyrPieceTree& tree) {
  std::vector<Side> sides;
  AddSides(tree, {}, sides);
  return sides;
}

// Pieces bent by less are left to the finder.
constexpr double kFlat = 0.8;

bool IsReady(const VyrPiece& a, const VyrPiece& b) {
  return a.smooth && b.smooth && a.turn <= kFlat && b.turn <= kFlat;
}

// ---- The nearest place

class NearestSearch {
public:
  NearestSearch(VyrPieceTree& a, VyrPieceTree& b, double maxDistance)
      : a_(GetSides(a)), b_(GetSides(b)), bound_(maxDistance) {}

  bool Run(VyrGeoPlace& place) {
    for (int i = 0; i < static_cast<int>(a_.size()); ++i) {
      for (int j = 0; j < static_cast<int>(b_.size()); ++j) Push({0, i, j, VyrPieceTree::kWhole, VyrPieceTree::kWhole});
    }
    while (!open_.empty()) {
      const Pair pair = open_.top();
      open_.pop();
      if (IsBeaten(pair.lower)) break;
      Look(pair);
    }
    place = best_;
    return found_;
  }

private:
  struct Pair {
    double lower;
    int sideA, sideB, i, j;
    // Nearest first; the other numbers only settle the order.
    bool operator<(const Pair& o) const {
      return std::tie(lower, sideA, sideB, i, j) > std::tie(o.lower, o.sideA, o.sideB, o.i, o.j);
    }
  };

  // Places that are nearer by less than this are not looked for any more.
  bool IsBeaten(double lower) const {
    const double same = found_ ? 1e-2 * VyrGetDefaultTolerance().GetLengthTolerance() : 0;
    return lower > bound_ || (found_ && lower >= best_.distance - same);
  }

  void Push(Pair pair) {
    const VyrPiece &a = (*a_[pair.sideA].tree)[pair.i], &b = (*b_[pair.sideB].tree)[pair.j];
    pair.lower = VyrLowerDistance(a, b);
    if (IsBeaten(pair.lower)) return;
    // The middle of the pair is a place of the inputs, so nothing farther apart can be the nearest.
    if (a.smooth && b.smooth) {
      const double sample = a.middle.point.DistanceTo(b.middle.point);
      bound_ = std::min(bound_, sample * (1 + 1e-12) + 1e-12);
    }
    open_.push(pair);
  }

  void Keep(const VyrGeoPlace& place, const Side& sideA, const Side& sideB) {
    if (place.distance > bound_ * (1 + 1e-9) + 1e-9 || (found_ && place.distance >= best_.distance)) return;
    found_ = true;
    best_ = place;
    sideA.Lift(best_.a);
    sideB.Lift(best_.b);
    bound_ = std::min(bound_, place.distance);
  }

  void Look(const Pair& pair) {
    const Side &sideA = a_[pair.sideA], &sideB = b_[pair.sideB];
    VyrPieceTree &treeA = *sideA.tree, &treeB = *sideB.tree;
    const VyrPiece &a = treeA[pair.i], &b = treeB[pair.j];
    const int dimensions = treeA.GetView().GetDimension() + treeB.GetView().GetDimension();
    if (dimensions == 0) {
      VyrGeoPlace place;
      place.onA = a.middle.point;
      place.onB = b.middle.point;
      place.distance = place.onA.DistanceTo(place.onB);
      Keep(place, sideA, sideB);
      return;
    }
    if (IsReady(a, b)) {
      VyrPlaceFinder finder(treeA.GetView(), treeB.GetView());
      VyrPlaceFinder::Wishes wishes;
      wishes.bound = &bound_;
      wishes.found = [&](const VyrPlaceFinder::Found& found) { Keep(found.place, sideA, sideB); };
      finder.Find(a, b, wishes);
      return;
    }
    const int halved = VyrSplitPair(treeA, pair.i, treeB, pair.j);
    if (halved == 1) {
      Push({0, pair.sideA, pair.sideB, a.firstHalf, pair.j});
      Push({0, pair.sideA, pair.sideB, a.secondHalf, pair.j});
    } else if (halved == 2) {
      Push({0, pair.sideA, pair.sideB, pair.i, b.firstHalf});
      Push({0, pair.sideA, pair.sideB, pair.i, b.secondHalf});
    }
  }

  std::vector<Side> a_, b_;
  std::priority_queue<Pair> open_;
  double bound_;
  VyrGeoPlace best_;
  bool found_ = false;
};

}  // namespace

int VyrSplitPair(VyrPieceTree& a, int i, VyrPieceTree& b, int j) {
  const auto measure = [](const VyrPieceTree& tree, const VyrPiece& piece) {
    if (tree.GetView().GetDimension() == 0) return -1.0;
    if (!piece.smooth) return 1e30 + piece.box.GetSize().Norm();
    // A piece that is flat already is only halved to follow the other one.
    return piece.box.GetSize().Norm() * (piece.turn > kFlat ? 1e3 : 1);
  };
  const bool first = measure(a, a[i]) >= measure(b, b[j]);
  if (first ? a.Split(i) : b.Split(j)) return first ? 1 : 2;
  if (first ? b.Split(j) : a.Split(i)) return first ? 2 : 1;
  return 0;
}

bool VyrFindNearest(VyrPieceTree& a, VyrPieceTree& b, double maxDistance, VyrGeoPlace& place) {
  return NearestSearch(a, b, maxDistance).Run(place);
}

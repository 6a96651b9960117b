#include "VyrPlaceFinder.h"

#include "VyrEquations.h"
#include "VyrMathConstants.h"
#include "VyrTolerance.h"

namespace {

constexpr int kMost = 4;
constexpr int kMostTurns = 30;
// Parts of the greatest second derivative: below the one there is nothing but rounding, below the other nothing that
// leads to a place.
constexpr double kRounding = 1e-13, kSingular = 1e-9;
// Angle to a right one that says nothing.
constexpr double kSquare = 1e-6;

// Where places lie side by side they count as one as long as their distances differ by less than this.
double SameDistance() {
  return 0.1 * VyrGetDefaultTolerance().GetLengthTolerance();
}

// Room for rounding in a parameter.
double Slack(double parameter) {
  return 1e-10 * (1 + std::abs(parameter));
}

// Inverse by elimination with full pivoting; false when a pivot is less than this part of the entries and the scale.
bool Invert(int n, const double (&matrix)[kMost][kMost], double (&inverse)[kMost][kMost], double least = kRounding,
            double scale = 0) {
  double work[kMost][2 * kMost], greatest = scale;
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) {
      work[i][j] = matrix[i][j];
      work[i][n + j] = i == j;
      greatest = std::max(greatest, std::abs(matrix[i][j]));
    }
  }
  int order[kMost] = {0, 1, 2, 3};
  for (int p = 0; p < n; ++p) {
    int row = p, column = p;
    for (int i = p; i < n; ++i) {
      for (int j = p; j < n; ++j) {
        if (std::abs(work[i][j]) > std::abs(work[row][column])) row = i, column = j;
      }
    }
    if (!(std::abs(work[row][column]) > least * greatest)) return false;
    std::swap_ranges(work[p], work[p] + 2 * n, work[row]);
    for (int i = 0; i < n; ++i) std::swap(work[i][p], work[i][column]);
    std::swap(order[p], order[column]);
    const double pivot = 1 / work[p][p];
    for (int j = p; j < 2 * n; ++j) work[p][j] *= pivot;
    for (int i = 0; i < n; ++i) {
      const double factor = work[i][p];
      if (i == p || factor == 0) continue;
      for (int j = p; j < 2 * n; ++j) work[i][j] -= factor * work[p][j];
    }
  }
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) inverse[order[i]][j] = work[i][n + j];
  }
  return true;
}

// No eigenvalue below zero but for what counts as nothing.
bool IsNonNegative(int n, double (&matrix)[kMost][kMost], double zero) {
  for (int p = 0; p < n; ++p) {
    // The greatest first: small ones are only known once all others are taken out of them.
    int greatest = p;
    for (int i = p + 1; i < n; ++i) {
      if (matrix[i][i] > matrix[greatest][greatest]) greatest = i;
    }
    std::swap(matrix[p], matrix[greatest]);
    for (int i = 0; i < n; ++i) std::swap(matrix[i][p], matrix[i][greatest]);
    if (matrix[p][p] <= zero) {
      for (int i = p; i < n; ++i) {
        for (int j = p; j < n; ++j) {
          if (i == j ? matrix[i][i] < -zero : std::abs(matrix[i][j]) > zero) return false;
        }
      }
      return true;
    }
    for (int i = p + 1; i < n; ++i) {
      const double factor = matrix[i][p] / matrix[p][p];
      for (int j = p + 1; j < n; ++j) matrix[i][j] -= factor * matrix[p][j];
    }
  }
  return true;
}

}  // namespace

// Everything about the difference of the two points around the middle of a range. The function that is made stationary
// is half its square.
struct VyrPlaceFinder::Local {
  double middle[kMost], half[kMost];
  VyrMathPoint onA, onB;
  VyrMathVector between;           // A - B
  VyrMathVector d[kMost];          // its derivatives
  VyrMathVector dd[kMost][kMost];  // and second ones
  double gradient[kMost];
  double hessian[kMost][kMost];
  double third[kMost][kMost][kMost];  // bounds over the range of the function's third derivatives
  double noise;                       // rounding in the difference
  double bend;                        // how far the difference may be off its linear form in the range
  double least;                       // no distance in the range is below
  double turns[kMost];                // how far each first derivative may be off the one in the middle
  double change[kMost][kMost];        // how far the second derivatives of the function may be off those in the middle
  double rest[kMost];                 // how far the gradient may be off its linear form
  bool isCrossing = false;            // the inputs nowhere run the same way
  // What is left of the range, from the middle.
  double low[kMost], high[kMost];

  bool Narrow(int i, double center, double radius) {
    low[i] = std::max(low[i], center - radius);
    high[i] = std::min(high[i], center + radius);
    return low[i] <= high[i];
  }
};

// Bounds over a range of the difference's derivatives: the sizes in the middle grown by what the next order may add.
struct VyrPlaceFinder::Sizes {
  double first[kMost], second[kMost][kMost], third[kMost][kMost][kMost];
  double farthest;  // of the difference itself
};

void VyrPlaceFinder::Look(const VyrPairRange& range, Local& l) const {
  for (int k = 0; k < n_; ++k) {
    l.middle[k] = 0.5 * (range.low[k] + range.high[k]);
    l.half[k] = 0.5 * (range.high[k] - range.low[k]) + 1e-15 * std::abs(l.middle[k]);
  }
  VyrGeoJet jetA, jetB;
  a_.Eval(l.middle, 2, jetA);
  b_.Eval(l.middle + na_, 2, jetB);
  l.onA = jetA.point;
  l.onB = jetB.point;
  l.between = l.onA - l.onB;
  l.noise = 4e-16 * (1 + (l.onA - VyrMathO).Norm() + (l.onB - VyrMathO).Norm());

  Sizes sizes;
  FindSizes(jetA, jetB, l, sizes);
  sizes.farthest = l.between.Norm();
  l.bend = l.noise;
  for (int i = 0; i < n_; ++i) {
    sizes.farthest += sizes.first[i] * l.half[i];
    for (int j = 0; j < n_; ++j) l.bend += 0.5 * sizes.second[i][j] * l.half[i] * l.half[j];
  }
  // Inputs that run side by side for long are apart across their way, wherever their middles lie along it.
  const VyrMathVector& way = l.d[FindLongest(l)];
  const VyrMathVector across = l.between - way * (way * l.between / (way.SquareNorm() + 1e-300));
  l.least = std::max(GetLeastAlong(l.between, l), GetLeastAlong(across, l));
  Expand(sizes, l);
}

// How far apart all places of the range are at least, seen in a direction.
double VyrPlaceFinder::GetLeastAlong(const VyrMathVector& direction, const Local& l) const {
  const double length = direction.Norm();
  if (length == 0) return 0;
  double least = l.between * direction;
  for (int i = 0; i < n_; ++i) least -= std::abs(l.d[i] * direction) * l.half[i];
  return least / length - l.bend;
}

void VyrPlaceFinder::FindSizes(const VyrGeoJet& jetA, const VyrGeoJet& jetB, Local& l, Sizes& sizes) const {
  auto& [first, second, ddd, farthest] = sizes;
  for (int i = 0; i < n_; ++i) {
    const bool inA = i < na_;
    const VyrGeoJet& jet = inA ? jetA : jetB;
    const VyrGeoBounds& most = inA ? boundsA_ : boundsB_;
    const double sign = inA ? 1 : -1;
    const int from = inA ? 0 : na_, to = inA ? na_ : n_;
    l.d[i] = sign * jet.d[i - from];
    for (int j = 0; j < n_; ++j) {
      const bool together = j >= from && j < to;
      l.dd[i][j] = together ? sign * jet.dd[i + j - 2 * from] : VyrMathVector();
      for (int k = 0; k < n_; ++k) ddd[i][j][k] = together && k >= from && k < to ? most.ddd[i + j + k - 3 * from] : 0;
    }
    for (int j = 0; j < n_; ++j) {
      double grown = l.dd[i][j].Norm();
      for (int k = from; k < to; ++k) grown += ddd[i][j][k] * l.half[k];
      second[i][j] = j >= from && j < to ? std::min(grown, most.dd[i + j - 2 * from]) : 0;
    }
    l.turns[i] = 0;
    for (int j = from; j < to; ++j) l.turns[i] += second[i][j] * l.half[j];
    first[i] = std::min(l.d[i].Norm() + l.turns[i], most.d[i - from]);
  }
}

void VyrPlaceFinder::Expand(const Sizes& sizes, Local& l) const {
  const auto& [first, second, ddd, farthest] = sizes;
  for (int i = 0; i < n_; ++i) {
    l.gradient[i] = l.between * l.d[i];
    for (int j = 0; j < n_; ++j) {
      l.hessian[i][j] = l.d[i] * l.d[j] + l.between * l.dd[i][j];
      for (int k = 0; k < n_; ++k) {
        l.third[i][j][k] =
            first[i] * second[j][k] + first[j] * second[i][k] + first[k] * second[i][j] + farthest * ddd[i][j][k];
      }
    }
  }
  for (int i = 0; i < n_; ++i) {
    l.rest[i] = 4 * l.noise * l.d[i].Norm();
    for (int j = 0; j < n_; ++j) {
      l.change[i][j] = 0;
      for (int k = 0; k < n_; ++k) l.change[i][j] += l.third[i][j][k] * l.half[k];
      l.rest[i] += 0.5 * l.change[i][j] * l.half[j];
    }
    l.low[i] = -l.half[i];
    l.high[i] = l.half[i];
  }
}

// Every stationary place makes each component of the gradient vanish: its linear form cuts the range down. False when
// nothing is left; so below.
bool VyrPlaceFinder::CutByGradient(Local& l) const {
  for (int i = 0; i < n_; ++i) {
    double others = l.rest[i], center = -l.gradient[i];
    for (int j = 0; j < n_; ++j) {
      if (j == i) continue;
      center -= l.hessian[i][j] * 0.5 * (l.low[j] + l.high[j]);
      others += std::abs(l.hessian[i][j]) * 0.5 * (l.high[j] - l.low[j]);
    }
    const double slope = l.hessian[i][i];
    if (std::abs(center) > std::abs(slope) * l.half[i] + others) return false;
    if (std::abs(slope) * l.half[i] > 1e-12 * others && !l.Narrow(i, center / slope, others / std::abs(slope))) {
      return false;
    }
  }
  return true;
}

// Where the difference itself has to be small its linear form tells more. It also tells whether the inputs may run the
// same way.
bool VyrPlaceFinder::CutByDifference(Local& l, double bound) const {
  double squares[kMost][kMost], inverse[kMost][kMost], turned = 0;
  for (int i = 0; i < n_; ++i) {
    for (int j = 0; j < n_; ++j) squares[i][j] = l.d[i] * l.d[j];
  }
  if (!Invert(n_, squares, inverse)) return true;
  for (int i = 0; i < n_; ++i) {
    double center = 0;
    for (int j = 0; j < n_; ++j) center -= inverse[i][j] * l.gradient[j];
    const double size = std::sqrt(std::max(inverse[i][i], 0.0));
    if (bound < l.bend && !l.Narrow(i, center, size * (l.bend + bound))) return false;
    for (int j = 0; j < n_; ++j) turned += size * l.turns[j];
  }
  l.isCrossing = turned < 1;
  return true;
}

// All components of the gradient together.
bool VyrPlaceFinder::CutBySolution(Local& l, const double (&inverse)[4][4]) const {
  for (int i = 0; i < n_; ++i) {
    double center = 0, radius = 0;
    for (int j = 0; j < n_; ++j) {
      center -= inverse[i][j] * l.gradient[j];
      radius += std::abs(inverse[i][j]) * l.rest[j];
    }
    if (!l.Narrow(i, center, radius)) return false;
  }
  return true;
}

// The distance bends down in one direction all over the range, so that it is nowhere least. The directions looked at
// are conjugate: the way along each of them is the one that the others make shortest. Those that do not bend by
// themselves come last, or they would learn nothing from the others.
bool VyrPlaceFinder::FallsAllOver(const Local& l) const {
  double ways[kMost][kMost], bends[kMost];
  int order[kMost] = {0, 1, 2, 3};
  const auto rise = [&](int p) { return l.hessian[p][p] * l.half[p] * l.half[p]; };
  for (int i = 1; i < n_; ++i) {
    for (int j = i; j > 0 && rise(order[j]) > rise(order[j - 1]); --j) std::swap(order[j], order[j - 1]);
  }
  for (int step = 0; step < n_; ++step) {
    const int p = order[step];
    double* const way = ways[step];
    std::fill(way, way + n_, 0.0);
    way[p] = 1;
    for (int k = 0; k < step; ++k) {
      double mixed = 0;
      for (int i = 0; i < n_; ++i) mixed += ways[k][i] * l.hessian[i][p];
      for (int i = 0; bends[k] > 0 && i < n_; ++i) way[i] -= mixed / bends[k] * ways[k][i];
    }
    double bend = 0, change = 0;
    for (int i = 0; i < n_; ++i) {
      for (int j = 0; j < n_; ++j) {
        bend += way[i] * way[j] * l.hessian[i][j];
        change += std::abs(way[i] * way[j]) * l.change[i][j];
      }
    }
    if (bend + change < 0) return true;
    bends[step] = bend > 1e-9 * l.hessian[p][p] ? bend : 0;
  }
  return false;
}

// The second derivatives stay regular in the whole range, so that it holds at most one stationary place: that is so
// when some positive vector is stretched by no more than a part of itself.
bool VyrPlaceFinder::StaysRegular(const Local& l, const double (&inverse)[4][4]) const {
  constexpr double kPart = 0.25;
  double reach[kMost];
  for (int i = 0; i < n_; ++i) reach[i] = l.half[i] + 1e-300;
  for (int turn = 0; turn < 3; ++turn) {
    double next[kMost], most = 0;
    for (int i = 0; i < n_; ++i) {
      next[i] = 0;
      for (int j = 0; j < n_; ++j) {
        double row = 0;
        for (int k = 0; k < n_; ++k) row += l.change[j][k] * reach[k];
        next[i] += std::abs(inverse[i][j]) * row;
      }
      most = std::max(most, next[i] / reach[i]);
    }
    if (most <= kPart) return true;
    for (int i = 0; i < n_; ++i) reach[i] = next[i] + 1e-3 * most * reach[i] + 1e-300;
  }
  return false;
}

VyrPlaceFinder::Verdict VyrPlaceFinder::Judge(VyrPairRange& range, Local& l, const Wishes& wishes) const {
  Look(range, l);
  const double bound = wishes.bound ? *wishes.bound : VyrMathInfinite;
  if (std::max(l.least, 0.0) > bound) return Verdict::kEmpty;
  if (wishes.minimaOnly && FallsAllOver(l)) return Verdict::kEmpty;
  if (!CutByGradient(l)) return Verdict::kEmpty;
  if (wishes.bound && n_ < 4 && !CutByDifference(l, bound)) return Verdict::kEmpty;
  double inverse[kMost][kMost];
  if (Invert(n_, l.hessian, inverse)) {
    if (!CutBySolution(l, inverse)) return Verdict::kEmpty;
    if (StaysRegular(l, inverse)) return Verdict::kOne;
  }

  bool narrowed = false;
  double rise = 0;
  for (int i = 0; i < n_; ++i) {
    if (l.high[i] - l.low[i] < 1.2 * l.half[i]) narrowed = true;
    range.low[i] = std::max(range.low[i], l.middle[i] + l.low[i] - Slack(l.middle[i]));
    range.high[i] = std::min(range.high[i], l.middle[i] + l.high[i] + Slack(l.middle[i]));
    if (range.low[i] > range.high[i]) return Verdict::kEmpty;
    for (int j = 0; j < n_; ++j) rise += 2.0 / 3 * l.change[i][j] * l.half[i] * l.half[j];
  }
  // Between two stationary places in the range the function changes by less than the rise.
  const double same = SameDistance();
  if (2 * rise <= same * (same + 2 * std::max(l.least, 0.0))) return Verdict::kSame;
  return narrowed ? Verdict::kNarrowed : Verdict::kOpen;
}

VyrPairRange VyrPlaceFinder::Join(const VyrGeoRange& a, const VyrGeoRange& b) const {
  VyrPairRange both;
  for (int k = 0; k < n_; ++k) {
    const VyrGeoRange& range = k < na_ ? a : b;
    both.low[k] = range.low[k < na_ ? k : k - na_];
    both.high[k] = range.high[k < na_ ? k : k - na_];
  }
  return both;
}

void VyrPlaceFinder::Find(const VyrPiece& a, const VyrPiece& b, const Wishes& wishes) {
  // Next to a pole or tip derivatives are far smaller than on the whole piece: after some halvings they are asked for
  // once more.
  constexpr int kHalvingsOfBounds = 6;
  struct Part {
    VyrPairRange range;
    VyrGeoBounds a, b;
    int halvings;
  };
  std::vector<Part> open{{Join(a.range, b.range), a.bounds, b.bounds, 0}};
  VyrSearchLimit own(na_, n_ - na_);
  VyrSearchLimit& limit = wishes.limit ? *wishes.limit : own;
  while (!open.empty()) {
    limit.CountStep();
    const Part part = open.back();
    open.pop_back();
    VyrPairRange range = part.range;
    boundsA_ = part.a;
    boundsB_ = part.b;
    if (part.halvings > 0 && part.halvings % kHalvingsOfBounds == 0) LookAtBounds(range);
    Local l;
    Verdict verdict = Judge(range, l, wishes);
    for (int turn = 0; verdict == Verdict::kNarrowed && turn < 20; ++turn) verdict = Judge(range, l, wishes);
    if (verdict == Verdict::kEmpty) continue;

    Found found;
    double x[kMost];
    std::copy(l.middle, l.middle + n_, x);
    const bool decided = verdict == Verdict::kOne || verdict == Verdict::kSame;
    const bool worth =
        wishes.tried && (!wishes.bound || (wishes.tryParallel && !l.isCrossing) || l.between.Norm() <= *wishes.bound);
    // Places where curves touch each other look like ones side by side, but are sharp.
    const bool sideBySide = verdict == Verdict::kSame && !wishes.tryParallel;
    const bool settled = (decided || worth) && Settle(range, x, found.place, sideBySide);
    bool wanted = settled && (!decided || !wishes.minimaOnly || IsMinimum(found.place));
    if (verdict == Verdict::kSame && !wanted && IsSquare(l)) {
      // As for a point next to the axis of a circle: Newton leads far away, to a place that is no better.
      found.place = MakePlace(l.middle);
      wanted = !wishes.minimaOnly || IsMinimum(found.place, 10 * kSquare);
    }
    // Where the answer is not sharp Newton may miss it, or come to another place beside it: halve on.
    if (verdict == Verdict::kOne || (verdict == Verdict::kSame && (wanted || IsTiny(l)))) {
      if (!wanted || (wishes.bound && found.place.distance > *wishes.bound)) continue;
      found.isolated = verdict == Verdict::kOne || IsRegular(found.place);
      found.range = range;
      wishes.found(found);
      continue;
    }
    if (verdict == Verdict::kSame && RunsBeyond(range, wishes)) continue;
    if (!decided && settled) wishes.tried(found.place);
    if (wishes.isKnown && wishes.isKnown(range)) continue;

    const int widest = verdict == Verdict::kSame ? FindLongest(l) : FindWidest(l);
    VyrPairRange second = range;
    second.low[widest] = range.high[widest] = 0.5 * (range.low[widest] + range.high[widest]);
    open.push_back({second, boundsA_, boundsB_, part.halvings + 1});
    open.push_back({range, boundsA_, boundsB_, part.halvings + 1});
  }
}

void VyrPlaceFinder::LookAtBounds(const VyrPairRange& range) {
  VyrGeoRange onA, onB;
  for (int k = 0; k < n_; ++k) {
    VyrGeoRange& on = k < na_ ? onA : onB;
    const int direction = k < na_ ? k : k - na_;
    on.low[direction] = range.low[k], on.high[direction] = range.high[k];
  }
  if (na_ > 0) boundsA_ = a_.GetBounds(onA);
  if (n_ > na_) boundsB_ = b_.GetBounds(onB);
}

// A curve that runs beside the other input, hardly farther from it than the bound, has no sharp place, and only tiny
// ranges would tell that nothing is within the bound. Where the function is as good as quadratic three places tell it.
bool VyrPlaceFinder::RunsBeyond(const VyrPairRange& range, const Wishes& wishes) const {
  if (na_ != 1 || !wishes.bound || !wishes.tryParallel) return false;
  double squares[3];
  for (int i = 0; i < 3; ++i) {
    const double at = std::lerp(range.low[0], range.high[0], 0.5 * i);
    double foot[2];
    for (int k = 0; k < n_ - 1; ++k) foot[k] = 0.5 * (range.low[k + 1] + range.high[k + 1]);
    const double distance = VyrFindNear(b_, a_.EvalPoint(&at), foot);
    squares[i] = distance * distance;
  }
  const double slope = squares[2] - squares[0], bend = squares[0] - 2 * squares[1] + squares[2];
  const bool hasLowest = std::abs(slope) < 2 * bend;
  const double least = hasLowest ? squares[1] - slope * slope / (8 * bend) : std::min(squares[0], squares[2]);
  return least > *wishes.bound * *wishes.bound;
}

// The parameter that keeps the function from being quadratic more than the others do.
int VyrPlaceFinder::FindWidest(const Local& l) const {
  int widest = 0;
  double most = -1;
  for (int i = 0; i < n_; ++i) {
    double weight = 0;
    for (int j = 0; j < n_; ++j) weight += l.change[i][j] * l.half[i] * l.half[j];
    if (weight > most) most = weight, widest = i;
  }
  return widest;
}

// The parameter that moves its point farthest. Where the function hardly changes any more, this is what still tells
// minima from other places.
int VyrPlaceFinder::FindLongest(const Local& l) const {
  int longest = 0;
  for (int i = 1; i < n_; ++i) {
    if (l.half[i] * l.d[i].Norm() > l.half[longest] * l.d[longest].Norm()) longest = i;
  }
  return longest;
}

// The middle is as good as a place that is square to both inputs.
bool VyrPlaceFinder::IsSquare(const Local& l) const {
  const double distance = l.between.Norm();
  for (int i = 0; i < n_; ++i) {
    if (std::abs(l.gradient[i]) > kSquare * distance * l.d[i].Norm()) return false;
  }
  return true;
}

bool VyrPlaceFinder::IsTiny(const Local& l) const {
  double length = 0;
  for (int i = 0; i < n_; ++i) length += l.half[i] * l.d[i].Norm();
  return length <= SameDistance();
}

// Newton on the gradient inside the range; the place has to lie in it. Where places lie side by side rounding must not
// lead far away along them.
bool VyrPlaceFinder::Settle(const VyrPairRange& range, double* x, VyrGeoPlace& place, bool sideBySide) const {
  double low[kMost], high[kMost];
  for (int i = 0; i < n_; ++i) {
    const double room = 0.1 * (range.high[i] - range.low[i]) + 2 * Slack(x[i]);
    low[i] = range.low[i] - room;
    high[i] = range.high[i] + room;
  }
  double last = VyrMathInfinite;
  int stalls = 0;
  for (int turn = 0; turn < kMostTurns; ++turn) {
    double gradient[kMost], hessian[kMost][kMost], inverse[kMost][kMost], step[kMost], speeds[kMost];
    Expand(x, gradient, hessian, speeds);
    if (Invert(n_, hessian, inverse, sideBySide ? kSingular : kRounding)) {
      for (int i = 0; i < n_; ++i) {
        step[i] = 0;
        for (int j = 0; j < n_; ++j) step[i] -= inverse[i][j] * gradient[j];
      }
    } else {
      double matrix[kMost * kMost];
      for (int i = 0; i < n_; ++i) std::copy(hessian[i], hessian[i] + n_, matrix + i * n_);
      VyrSolveLeast(n_, n_, matrix, gradient, step, 1e-9);
      for (int i = 0; i < n_; ++i) step[i] = -step[i];
    }
    double length = 0, scale = 1;
    for (int i = 0; i < n_; ++i) {
      const double next = std::clamp(x[i] + step[i], low[i], high[i]);
      // Near a pole a parameter moves the point by next to nothing, and is known no better.
      length = std::max(length, std::abs(next - x[i]) * std::min(speeds[i], 1.0));
      scale = std::max(scale, std::abs(next));
      x[i] = next;
      // Far beyond its ends an input may have no point.
      if (!std::isfinite(next)) return false;
    }
    if (!std::isfinite(length)) return false;
    // At rounding the steps no longer shrink.
    if (length <= 1e-15 * scale || (length <= 1e-8 * scale && length >= 0.5 * last)) break;
    if (length >= last && ++stalls == 3) return false;
    last = length;
    if (turn == kMostTurns - 1 && length > 1e-6 * scale) return false;
  }
  for (int i = 0; i < n_; ++i) {
    if (x[i] < range.low[i] - Slack(x[i]) || x[i] > range.high[i] + Slack(x[i])) return false;
  }
  place = MakePlace(x);
  return true;
}

VyrGeoPlace VyrPlaceFinder::MakePlace(const double* x) const {
  VyrGeoPlace place;
  std::copy(x, x + na_, place.a);
  std::copy(x + na_, x + n_, place.b);
  place.onA = a_.EvalPoint(place.a);
  place.onB = b_.EvalPoint(place.b);
  place.distance = place.onA.DistanceTo(place.onB);
  return place;
}

bool VyrPlaceFinder::Refine(VyrGeoPlace& place) const {
  VyrPairRange range;
  double x[kMost];
  for (int k = 0; k < n_; ++k) {
    const VyrGeoView& view = k < na_ ? a_ : b_;
    const int direction = k < na_ ? k : k - na_;
    x[k] = k < na_ ? place.a[direction] : place.b[direction];
    range.low[k] = view.GetRange().low[direction];
    range.high[k] = view.GetRange().high[direction];
  }
  return Settle(range, x, place);
}

void VyrPlaceFinder::GetHessian(const VyrGeoPlace& place, double (&hessian)[4][4], double* speeds) const {
  double x[kMost], gradient[kMost];
  std::copy(place.a, place.a + na_, x);
  std::copy(place.b, place.b + n_ - na_, x + na_);
  Expand(x, gradient, hessian, speeds);
}

bool VyrPlaceFinder::IsMinimum(const VyrGeoPlace& place, double rounding) const {
  double hessian[kMost][kMost], speeds[kMost], greatest = 0;
  GetHessian(place, hessian, speeds);
  for (int i = 0; i < n_; ++i) greatest = std::max({greatest, std::abs(hessian[i][i]), speeds[i] * speeds[i]});
  return IsNonNegative(n_, hessian, rounding * greatest);
}

bool VyrPlaceFinder::IsRegular(const VyrGeoPlace& place) const {
  double hessian[kMost][kMost], inverse[kMost][kMost], speeds[kMost], greatest = 0;
  GetHessian(place, hessian, speeds);
  const auto square = [&](int i) { return speeds[i] * speeds[i]; };
  for (int i = 0; i < n_; ++i) greatest = std::max(greatest, square(i));
  // A parameter that does not move the point, as at a pole, leads nowhere.
  for (int i = 0; i < n_; ++i) {
    if (square(i) > 1e-12 * greatest) continue;
    for (int j = 0; j < n_; ++j) hessian[i][j] = hessian[j][i] = 0;
    hessian[i][i] = greatest;
  }
  return Invert(n_, hessian, inverse, kSingular, greatest);
}

// First and second derivatives of half the squared distance.
void VyrPlaceFinder::Expand(const double* x, double (&gradient)[4], double (&hessian)[4][4], double* speeds) const {
  VyrGeoJet jetA, jetB;
  a_.Eval(x, 2, jetA);
  b_.Eval(x + na_, 2, jetB);
  const VyrMathVector between = jetA.point - jetB.point;
  for (int i = 0; i < n_; ++i) {
    const VyrMathVector di = i < na_ ? jetA.d[i] : -jetB.d[i - na_];
    gradient[i] = between * di;
    if (speeds) speeds[i] = di.Norm();
    for (int j = 0; j < n_; ++j) {
      const VyrMathVector dj = j < na_ ? jetA.d[j] : -jetB.d[j - na_];
      hessian[i][j] = di * dj;
      if (i < na_ && j < na_) hessian[i][j] += between * jetA.dd[i + j];
      if (i >= na_ && j >= na_) hessian[i][j] -= between * jetB.dd[i + j - 2 * na_];
    }
  }
}

#include "VyrSurSurSearch.h"

#include <algorithm>
#include <cmath>

#include "VyrContactCurveNodes.h"
#include "VyrContactValley.h"
#include "VyrGeoViews.h"
#include "VyrMathConstants.h"
#include "VyrSearchSides.h"
#include "VyrSolveWithin.h"
#include "VyrTouchGrowth.h"

namespace {

constexpr int kNodesOfBox = 8;
// Pieces whose directions differ by less are refined.
const double kFlat = VyrPI / 6;
// Surfaces that meet at a smaller angle are measured against each other.
constexpr double kShallow = 0.1;
// In resolutions, of pieces between which a touch is sought.
constexpr double kLargestSpread = 5;

// Where a function of one parameter is zero or changes its sign, and its greatest size at the steps.
template <class Function>
std::vector<double> FindZeros(const VyrGeoRange& range, int direction, const Function& evaluate, double& greatest) {
  std::vector<double> zeros;
  greatest = 0;
  constexpr int kSteps = 32;
  for (int i = 0; i < kSteps; ++i) {
    double low = std::lerp(range.low[direction], range.high[direction], double(i) / kSteps);
    double high = std::lerp(range.low[direction], range.high[direction], double(i + 1) / kSteps);
    const double from = evaluate(low), to = evaluate(high);
    greatest = std::max(greatest, std::abs(from));
    if (from == 0) zeros.push_back(low);
    if (!(from * to < 0)) continue;
    for (int halving = 0; halving < 60; ++halving) {
      const double middle = (low + high) / 2;
      (evaluate(middle) * from > 0 ? low : high) = middle;
    }
    zeros.push_back(low);
  }
  return zeros;
}

// Null where there is none.
const VyrPole* FindPoleAt(VyrPieceTree& tree, const double* x, double resolution) {
  double farthest = 0;
  const VyrPole* const pole = tree.FindPole(x, x, farthest);
  return pole && farthest <= resolution ? pole : nullptr;
}

bool IsTip(const VyrPole* pole) {
  return pole && pole->normal.SquareNorm() == 0;
}

// The parameters with which a branch leaves a place on a surface one way, and how they change. The place may be a pole.
void LeaveOn(const VyrGeoView& view, const VyrPole* pole, const VyrGeoJet& jet, const VyrMathVector& way, double* x,
             double* dx) {
  if (!pole) {
    VyrSolveInTangentPlane(jet, way, dx[0], dx[1]);
    return;
  }
  double speed = 0;
  x[pole->direction] = pole->constant;
  x[1 - pole->direction] = VyrFindWayFromPole(view, *pole, way, speed);
  dx[pole->direction] = 1 / speed;
}
}  // namespace

VyrSurSurSearch::VyrSurSurSearch(VyrPieceTree& a, VyrPieceTree& b, double resolution)
    : a_(a),
      b_(b),
      resolution_(resolution),
      size_(std::min(a[VyrPieceTree::kWhole].GetDiagonal(), b[VyrPieceTree::kWhole].GetDiagonal())),
      meeting_(a.GetView(), b.GetView()),
      contact_(a.GetView(), b.GetView(), resolution, size_),
      area_(a.GetView(), b.GetView(), size_, resolution) {}

void VyrSurSurSearch::Run() {
  contactTracer_ =
      std::make_unique<VyrTracer>(contact_, VyrGetAxes({&a_.GetView(), &b_.GetView()}), resolution_, size_ / 20);
  FindPoles();
  CollectPairs();
  if (commonArea_) return;
  FindContactCurveNodes();
  TraceFromTouches();
  for (const Crossing& crossing : crossing_) StartIn(crossing);
  TracePassing();
  for (VyrSurSurBranch& branch : branches_) {
    for (int end = 0; end < 2 && !branch.closed && !branch.touches; ++end) {
      EndOnLimit(branch.nodes);
      VyrReverse(branch.nodes);
    }
  }
  // A branch may pass tips that are a little apart.
  for (const VyrTraceNode& tip : tips_) {
    bool isPassed = false;
    for (std::size_t i = 0; i < branches_.size(); ++i)
      isPassed |= IsBeside(branches_[i], indexes_[i], tip.point, 2 * resolution_);
    if (!isPassed) contacts_.push_back(tip);
  }
  std::erase_if(contacts_, [&](const VyrTraceNode& contact) {
    return std::any_of(branches_.begin(), branches_.end(), [&](const VyrSurSurBranch& branch) {
      return std::min(branch.nodes.front().point.DistanceTo(contact.point),
                      branch.nodes.back().point.DistanceTo(contact.point)) < resolution_ / 10;
    });
  });
}

// A side of a range that is one point in space: a pole or an apex.
void VyrSurSurSearch::FindPoles() {
  for (int surface = 0; surface < 2; ++surface) {
    const VyrGeoView& view = (surface == 0 ? a_ : b_).GetView();
    const VyrGeoRange& range = view.GetRange();
    for (int held = 0; held < 2; ++held) {
      if (view.IsWholeTurn(held)) continue;
      for (const double value : {range.low[held], range.high[held]}) {
        double longest = 0;
        for (const double ratio : {0.2, 0.5, 0.9}) {
          double at[2] = {value, value};
          at[1 - held] = std::lerp(range.low[1 - held], range.high[1 - held], ratio);
          VyrGeoJet jet;
          view.Eval(at, 1, jet);
          longest = std::max(longest, jet.d[1 - held].Norm());
        }
        if (longest * range.Size(1 - held) < resolution_ / 100) StartAtPole(surface, held, value);
      }
    }
  }
}

// Where the other surface runs through a pole, branches leave along the lines of constant parameter that lie in its
// tangent plane.
void VyrSurSurSearch::StartAtPole(int surface, int held, double value) {
  const VyrGeoView &own = (surface == 0 ? a_ : b_).GetView(), &other = (surface == 0 ? b_ : a_).GetView();
  const int free = 1 - held;
  const VyrGeoRange& range = own.GetRange();
  double at[2] = {value, value};
  at[free] = range.Middle(free);
  VyrGeoPlace place;
  VyrPieceTree point(VyrMakeView(own.EvalPoint(at)));
  if (!VyrFindNearest(point, surface == 0 ? b_ : a_, resolution_, place)) return;

  VyrTraceNode pole;
  pole.point = place.onA;
  std::copy(at, at + 2, pole.x + 2 * surface);
  std::copy(place.b, place.b + 2, pole.x + 2 - 2 * surface);
  VyrGeoJet across;
  VyrEvalTurned(other, place.b, 1, across);
  // Both surfaces may have a pole there.
  const VyrPole* const facing = FindPoleAt(surface == 0 ? b_ : a_, place.b, resolution_);
  if (IsTip(facing) && IsTip(FindPoleAt(surface == 0 ? a_ : b_, at, resolution_))) {
    // Around them all pieces lie within the resolution of each other. Branches come there from outside.
    if (IsInTouch(pole.point, 0)) return;
    tips_.push_back(pole);
    touches_.push_back({pole, size_ / 100, {}});
    return;
  }
  VyrMathVector normal = facing ? facing->normal : across.d[0] ^ across.d[1];
  if (normal.Normalize() == 0) return;
  const double inwards = value == range.low[held] ? 1 : -1;
  const auto getWay = [&](double parameter) {
    at[free] = parameter;
    VyrGeoJet jet;
    own.Eval(at, 1, jet);
    VyrMathVector way = jet.d[held] * inwards;
    way.Normalize();
    return way;
  };
  // On a seam rounding may give either side another sign, and hide the change between them.
  const auto getHeight = [&](double parameter) {
    constexpr double kRoundingOfSine = 1e-13;
    const double height = getWay(parameter) * normal;
    return std::abs(height) < kRoundingOfSine ? 0 : height;
  };

  double highest = 0;
  const std::vector<double> params = FindZeros(range, free, getHeight, highest);

  // Close by there is nothing but these branches.
  touches_.push_back({pole, size_ / 100, {}});
  if (params.empty() || highest < std::sqrt(2 * resolution_ / size_)) {
    contacts_.push_back(pole);
    return;
  }
  // A curve that passes beside the pole turns round it, and is found elsewhere.
  if (place.distance > resolution_ / 10) return;
  for (const double parameter : params) {
    VyrTraceNode start = pole;
    start.x[2 * surface + free] = parameter;
    start.tangent = getWay(parameter);
    VyrGeoJet jet;
    own.Eval(start.x + 2 * surface, 1, jet);
    start.dx[2 * surface + held] = inwards / jet.d[held].Norm();
    LeaveOn(other, facing, across, start.tangent, start.x + 2 - 2 * surface, start.dx + 2 - 2 * surface);
    atPoles_.push_back(start);
  }
}

// Flat pairs of pieces that can only cross are kept for later; where the normals may be parallel, the search goes on
// until the pieces are apart or a touch is found.
void VyrSurSurSearch::CollectPairs() {
  VyrSearchLimit limit(2, 2);
  VyrVisitPairs(a_, b_, resolution_, limit, [&](int i, int j) {
    const VyrPiece &a = a_[i], &b = b_[j];
    if (commonArea_) return VyrPairFate::Drop;
    if (!a.smooth || !b.smooth) return VyrPairFate::Split;
    if (BelongsToTip(a) || BelongsToTip(b) || LiesInTouch(a, b)) return VyrPairFate::Drop;
    return a.turn < kFlat && b.turn < kFlat ? JudgeFlatPair(i, j) : VyrPairFate::Split;
  });
  double sum = 0, squares = 0;
  for (const Crossing& crossing : crossing_) {
    // Where the branch may turn it has shorter steps.
    const double part = crossing.shallow && crossing.shallow->bend > kFlat ? 0.5 : 1;
    const double size = part * std::min(a_[crossing.a].GetDiagonal(), b_[crossing.b].GetDiagonal());
    sum += size;
    squares += size * size;
  }
  // As long as the flat pieces are, by their share of the whole.
  const double longestStep = crossing_.empty() ? size_ / 20 : 2 * squares / sum;
  tracer_ = std::make_unique<VyrTracer>(meeting_, VyrGetAxes({&a_.GetView(), &b_.GetView()}), resolution_, longestStep);
}

// The tip of a cone never gets flat: a small piece there belongs to the branches around it.
bool VyrSurSurSearch::BelongsToTip(const VyrPiece& piece) const {
  if (piece.turn < VyrPI) return false;
  const double radius = piece.GetDiagonal() / 2;
  return radius < resolution_ / 20 || (radius < size_ / 100 && IsInTouch(piece.middle.point, radius));
}

// What crosses there would be left out later. Where branches only pass one another, they are still to be found.
bool VyrSurSurSearch::LiesInTouch(const VyrPiece& a, const VyrPiece& b) const {
  const VyrPiece& smaller = a.GetDiagonal() < b.GetDiagonal() ? a : b;
  const VyrMathPoint& place = smaller.middle.point;
  const double radius = smaller.GetDiagonal() / 2;
  return IsInTouch(place, radius) && std::ranges::none_of(touches_, [&](const Touch& touch) {
           return touch.isPassed && touch.Holds(place, -radius);
         });
}

VyrPairFate VyrSurSurSearch::JudgeFlatPair(int i, int j) {
  const VyrPiece &a = a_[i], &b = b_[j];
  const VyrMathVector n = a.middle.d[0] ^ a.middle.d[1], m = b.middle.d[0] ^ b.middle.d[1];
  const double angle = n.GetAngleTo(m), between = std::min(angle, VyrPI - angle), turn = a.turn + b.turn;
  // The directions in which a branch may run then differ by less than 30 degrees: there is one at most.
  const bool canOnlyCross = turn < between / 2;
  if (!canOnlyCross) {
    VyrShallowPair shallow;
    if (between < kShallow) {
      shallow = VyrMeasureShallowPair(a_.GetView(), a, b_.GetView(), b, resolution_);
      if (const std::optional<VyrPairFate> fate = JudgeShallowPair(i, j, shallow)) return *fate;
    }
    if (IsNoMoreThanTouch(a, b)) return VyrPairFate::Drop;
    // Of pieces that are at one distance all over, smaller ones tell no more.
    const bool isLevel = shallow.fate == VyrShallowPair::Together && a.spread + b.spread < resolution_;
    if (!isLevel && !AreFinest(a, b)) return VyrPairFate::Split;
  }
  // The margin is for touches: here the surfaces have to meet.
  if (VyrAreApart(a, b, resolution_ / 1000)) return VyrPairFate::Drop;
  const bool mayComeBack = MayComeBack(a, b, n ^ m, turn / std::sin(between));
  if (mayComeBack && !IsShort(a, b)) return VyrPairFate::Split;
  crossing_.push_back({i, j, std::nullopt, mayComeBack});
  return VyrPairFate::Drop;
}

// Pieces that are nearly parallel are measured against each other. None when that leaves open what they have in common.
std::optional<VyrPairFate> VyrSurSurSearch::JudgeShallowPair(int i, int j, const VyrShallowPair& shallow) {
  const VyrPiece &a = a_[i], &b = b_[j];
  if (shallow.IsSettled() && shallow.mayHoldValley && !IsClearOfValleys(a, b)) return std::nullopt;
  VyrTraceNode at;
  std::copy(shallow.at, shallow.at + 4, at.x);
  const auto isKnownToPart = [&] {
    return std::ranges::any_of(
        partings_, [&](const VyrMathPoint& known) { return known.DistanceTo(a.middle.point) < size_ / 100; });
  };
  if (shallow.fate == VyrShallowPair::Together && !isKnownToPart()) {
    commonArea_ = area_.HoldsAt(at);
    if (!commonArea_) partings_.push_back(a.middle.point);
  }
  if (shallow.fate == VyrShallowPair::CrossesOnce) {
    // Where the gap grows as slowly as this, it may never leave the resolution.
    const double radius = size_ / 4;
    if (shallow.slope * radius < 2 * resolution_ && area_.HoldsAround(at, radius)) commonArea_ = true;
    const bool mayComeBack = MayComeBack(a, b, shallow.way, shallow.bend);
    if (!commonArea_ && mayComeBack && !IsShort(a, b)) return VyrPairFate::Split;
    crossing_.push_back({i, j, shallow, mayComeBack});
  }
  if (commonArea_ || shallow.IsSettled()) return VyrPairFate::Drop;
  return std::nullopt;
}

bool VyrSurSurSearch::IsClearOfValleys(const VyrPiece& a, const VyrPiece& b) {
  const VyrPiece& smaller = a.GetDiagonal() < b.GetDiagonal() ? a : b;
  const VyrMathPoint& place = smaller.middle.point;
  const double radius = smaller.GetDiagonal() / 2;
  if (IsInTouch(place, -radius)) return false;
  for (std::size_t i = 0; i < partedValleys_.size(); ++i) {
    if (IsBeside(partedValleys_[i], partedIndexes_[i], place, partedIndexes_[i].reach + radius)) return true;
  }
  if (a.spread + b.spread >= kLargestSpread * resolution_) return false;
  VyrTraceNode at;
  VyrTouchGrowth growth;
  double apart = 0;
  return !FindCommonNormal(a, b, at, apart) || apart > resolution_ ||
         !VyrGetTouchGrowth(a_.GetView(), b_.GetView(), at.x, growth) ||
         (!TakeArea(at, growth) && !TakeValley(at, growth, GetChangeOfBend(a, b)));
}

// Small pieces that may be parallel: a touch is sought between them, unless they lie in a known one.
bool VyrSurSurSearch::IsNoMoreThanTouch(const VyrPiece& a, const VyrPiece& b) {
  const double spread = a.spread + b.spread;
  if (spread >= kLargestSpread * resolution_) return false;
  const VyrPiece& smaller = a.GetDiagonal() < b.GetDiagonal() ? a : b;
  const VyrMathPoint& place = smaller.middle.point;
  const double radius = smaller.GetDiagonal() / 2;
  // Beside a known touch nothing new is sought before the pieces are clear of it, and in the finest ones nothing that
  // the larger ones did not show.
  const bool isLarge = spread > resolution_ || radius > size_ / 50;
  if (isLarge && !IsInTouch(place, -radius)) FindTouch(a, b);
  return commonArea_ || LiesInTouch(a, b);
}

// What nearly parallel pieces hide when they are as flat as this is no more than a touch.
bool VyrSurSurSearch::AreFinest(const VyrPiece& a, const VyrPiece& b) const {
  return a.spread + b.spread < resolution_ / 20;
}

// Many branches run all along a limit: short pieces are taken as they are.
bool VyrSurSurSearch::IsShort(const VyrPiece& a, const VyrPiece& b) const {
  return AreFinest(a, b) || std::min(a.GetDiagonal(), b.GetDiagonal()) <= size_ / 40;
}

// Beside a limit there may still be two pieces of a branch.
bool VyrSurSurSearch::MayComeBack(const VyrPiece& a, const VyrPiece& b, const VyrMathVector& way, double bend) const {
  return MayComeBack(a_, a, b, way, bend) || MayComeBack(b_, b, a, way, bend);
}

// Whether the branch with a facing piece, which runs this way and bends by an angle there, may leave the range over one
// of its sides and enter it again.
bool VyrSurSurSearch::MayComeBack(const VyrPieceTree& tree, const VyrPiece& piece, const VyrPiece& facing,
                                  const VyrMathVector& way, double bend) {
  const VyrGeoRange& range = tree.GetView().GetRange();
  const VyrMathVector* const d = piece.middle.d;
  VyrMathVector normal = facing.middle.d[0] ^ facing.middle.d[1];
  normal.Normalize();
  const double height = (piece.middle.point - facing.middle.point) * normal, room = piece.spread + facing.spread;
  for (const int k : {0, 1}) {
    const double angle = way.GetAngleTo(d[1 - k]), half = piece.range.Size(k) / 2;
    if (tree.GetView().IsWholeTurn(k) || std::min(angle, VyrPI - angle) > bend + piece.turn) continue;
    const double rise = std::abs(d[1 - k] * normal) * piece.range.Size(1 - k) / 2;
    const auto isMet = [&](double aside) { return std::abs(height + d[k] * normal * aside) <= rise + room; };
    if (piece.range.low[k] <= range.low[k] && isMet(-half)) return true;
    if (piece.range.high[k] >= range.high[k] && isMet(half)) return true;
  }
  return false;
}

bool VyrSurSurSearch::IsInTouch(const VyrMathPoint& point, double radius) const {
  for (const Touch& touch : touches_) {
    if (touch.Holds(point, radius)) return true;
  }
  for (std::size_t i = 0; i < branches_.size(); ++i) {
    const double room = indexes_[i].reach - radius;
    if (room > 0 && IsBeside(branches_[i], indexes_[i], point, room)) return true;
  }
  return false;
}

bool VyrSurSurSearch::IsBeside(const VyrSurSurBranch& branch, const Index& index, const VyrMathPoint& point,
                               double room) {
  const std::vector<VyrTraceNode>& nodes = branch.nodes;
  for (std::size_t k = 0; k < index.boxes.size(); ++k) {
    if (!index.boxes[k].IsContaining(point, room)) continue;
    for (std::size_t n = k * kNodesOfBox; n < std::min((k + 1) * kNodesOfBox, nodes.size() - 1); ++n) {
      const VyrMathVector chord = nodes[n + 1].point - nodes[n].point, way = point - nodes[n].point;
      const double length = chord.SquareNorm();
      const double ratio = length > 0 ? std::clamp(way * chord / length, 0.0, 1.0) : 0;
      VyrTraceNode nearest;
      VyrInterpolate(nodes[n], nodes[n + 1], ratio, nearest);
      if (nearest.point.DistanceTo(point) < room) return true;
    }
  }
  return false;
}

// The place near two small pieces where one line is square to both surfaces, and how far they are apart on it.
bool VyrSurSurSearch::FindCommonNormal(const VyrPiece& a, const VyrPiece& b, VyrTraceNode& at, double& apart) const {
  double low[4], high[4];
  for (int i = 0; i < 2; ++i) {
    at.x[i] = a.range.Middle(i);
    at.x[2 + i] = b.range.Middle(i);
    low[i] = a.range.low[i], high[i] = a.range.high[i];
    low[2 + i] = b.range.low[i], high[2 + i] = b.range.high[i];
  }
  const VyrRefinement refined = VyrRefine(VyrCommonNormalEquations(a_.GetView(), b_.GetView()), at.x, low, high);
  if (!refined.converged || refined.residual > resolution_ / 100) return false;
  SettleBeyondPieces(at);
  VyrGeoJet ofA, ofB;
  VyrEvalTurned(a_.GetView(), at.x, 1, ofA);
  VyrEvalTurned(b_.GetView(), at.x + 2, 1, ofB);
  at.point = ofA.point;
  apart = ofA.point.DistanceTo(ofB.point);
  return true;
}

// How far surfaces that part with this curvature stay within the resolution.
double VyrSurSurSearch::GetTogether(double curvature) const {
  return 1.5 * std::sqrt(2 * resolution_ / curvature);
}

// Nothing else is common as far as that, nor as far as the curvatures, which change by so much, cannot become equal.
double VyrSurSurSearch::GetReach(double curvature, double change) const {
  return std::max(GetTogether(curvature), std::min(size_ / 8, curvature / (8 * change)));
}

bool VyrSurSurSearch::TakeValley(const VyrTraceNode& at, const VyrTouchGrowth& growth, double change) {
  VyrContactValley valley(a_.GetView(), b_.GetView(), *contactTracer_, resolution_);
  if (!valley.Trace(at, growth)) return false;
  const double steep = std::abs(valley.growth.curvature[0]), slight = std::abs(valley.growth.curvature[1]);
  const bool parts = valley.parting > 0 && !valley.isLevel;
  if (parts && valley.together > 0 && slight * valley.parting * valley.parting < resolution_ / 2) {
    // They part by a higher power than their curvatures tell: one place, however long they stay near each other.
    contacts_.push_back(at);
    const VyrMathVector& way = valley.growth.direction[1];
    touches_.push_back({at, std::max(valley.together, valley.parting / 4), {way, -way}, true});
    return true;
  }
  // Where they go on into each other, branches run on both sides of the valley.
  const bool isContact = !valley.penetrates || (valley.isLevel && !valley.PenetratesAt(at));
  if (!isContact) {
    partedIndexes_.push_back(MakeIndex(valley.curve, GetTogether(steep)));
    partedValleys_.push_back(std::move(valley.curve));
    return false;
  }
  valley.EndWherePenetrating();
  // Limits may leave little of it. Where it does not part at all it is one all the same.
  const bool isExact = valley.parting == 0 && slight * size_ * size_ < resolution_;
  const double least = std::max(steep, 8 * resolution_ / (size_ * size_));
  if (VyrGetLength(valley.curve.nodes) < 10 * (isExact ? resolution_ : GetTogether(least))) return false;
  AddBranch(std::move(valley.curve), GetReach(least, change));
  return true;
}

// Farther apart than that at a saddle, branches do not cross but bend past one another: far off where the surfaces
// hardly part one way, within the resolution where they part fast.
double VyrSurSurSearch::GetGapOfCrossing(const VyrTouchGrowth& growth) const {
  const double steep = std::abs(growth.curvature[0]), slight = std::abs(growth.curvature[1]);
  return std::max((slight < steep / kMuchSteeper ? kNoGap : kTogether) * resolution_,
                  steep * resolution_ * resolution_);
}

void VyrSurSurSearch::FindTouch(const VyrPiece& a, const VyrPiece& b) {
  VyrTraceNode at;
  VyrTouchGrowth growth;
  double apart = 0;
  if (!FindCommonNormal(a, b, at, apart) || apart > resolution_ || IsInTouch(at.point, 0) ||
      !VyrGetTouchGrowth(a_.GetView(), b_.GetView(), at.x, growth)) {
    return;
  }
  const double steep = std::abs(growth.curvature[0]), slight = std::abs(growth.curvature[1]);
  const double change = GetChangeOfBend(a, b);
  if (TakeArea(at, growth) || TakeValley(at, growth, change) || !SettleBeyondPieces(at)) return;
  // Without any difference of curvature the place tells nothing of what is around it. Where the difference changes its
  // sign, along a contact that another branch crosses, there is hardly any.
  if (steep < 2 * resolution_ / (size_ * size_) || MeasureChange(at, growth) * GetTogether(steep) > steep) {
    touches_.push_back({at, std::min(size_ / 8, std::cbrt(6 * resolution_ / change)), {}});
    return;
  }

  const double least = std::max(slight, steep / kMuchSteeper);
  Touch touch{at, GetReach(least, change), {}};
  if (!growth.IsSaddle()) {
    contacts_.push_back(at);
  } else if (apart < GetGapOfCrossing(growth)) {
    touch.beside = std::sqrt(2 * apart / least);
    VyrMathVector ways[2];
    growth.GetCrossing(ways);
    for (const VyrMathVector& way : ways) {
      touch.ways.push_back(way);
      touch.ways.push_back(-way);
    }
  } else {
    touch.reach = GetTogether(steep);
    touch.isPassed = true;
  }
  touches_.push_back(touch);
}

// Where the surfaces stay together across a good part of them they are taken for one.
bool VyrSurSurSearch::TakeArea(const VyrTraceNode& at, const VyrTouchGrowth& growth) {
  commonArea_ = std::abs(growth.curvature[0]) * size_ * size_ < 1000 * resolution_ && area_.HoldsAt(at);
  return commonArea_;
}

double VyrSurSurSearch::GetChangeOfBend(const VyrPiece& a, const VyrPiece& b) {
  return std::max(std::ranges::max(a.bounds.ddd), std::ranges::max(b.bounds.ddd));
}

// How fast the greater difference of the curvatures changes around a place.
double VyrSurSurSearch::MeasureChange(const VyrTraceNode& at, const VyrTouchGrowth& growth) const {
  const double distance = size_ / 1000;
  double greatest = 0;
  for (const VyrMathVector& way : growth.direction) {
    VyrTraceNode beside = at;
    VyrTouchGrowth there;
    if (!SetDerivatives(beside, way)) continue;
    for (int i = 0; i < 4; ++i) beside.x[i] += distance * beside.dx[i];
    if (!VyrGetTouchGrowth(a_.GetView(), b_.GetView(), beside.x, there)) continue;
    greatest = std::max(greatest, std::abs(there.GetAlong(growth.direction[0]) - growth.curvature[0]));
  }
  return greatest / distance;
}

// A place just beyond a side of its piece was found on that side: so near to a crossing, the surfaces seem to pass each
// other there. False where it lies farther on: surfaces that are nearly parallel for long are so on that side too.
bool VyrSurSurSearch::SettleBeyondPieces(VyrTraceNode& at) const {
  const VyrGeoRange &a = a_.GetView().GetRange(), &b = b_.GetView().GetRange();
  const double low[4] = {a.low[0], a.low[1], b.low[0], b.low[1]},
               high[4] = {a.high[0], a.high[1], b.high[0], b.high[1]};
  VyrTraceNode settled = at;
  const VyrRefinement refined = VyrRefine(VyrCommonNormalEquations(a_.GetView(), b_.GetView()), settled.x, low, high);
  const auto getPoint = [this](const VyrTraceNode& node) {
    VyrGeoJet jet;
    VyrEvalTurned(a_.GetView(), node.x, 0, jet);
    return jet.point;
  };
  if (getPoint(settled).DistanceTo(getPoint(at)) >= resolution_) return false;
  if (refined.converged) at = settled;
  return true;
}

// A branch that runs through a curve along which the surfaces touch is cut there.
void VyrSurSurSearch::FindContactCurveNodes() {
  for (VyrSurSurBranch& branch : branches_) {
    for (VyrContactCurveNode& node :
         VyrFindContactCurveNodes(a_.GetView(), b_.GetView(), *contactTracer_, size_, resolution_, branch)) {
      touches_.push_back({node.at, 0, std::move(node.ways)});
    }
  }
}

// Branches that leave the places where they cross.
void VyrSurSurSearch::TraceFromTouches() {
  std::vector<VyrTraceNode> starts = atPoles_;
  for (const VyrTraceNode& start : starts) tracer_->AddStop(start);
  for (const Touch& touch : touches_) {
    for (const VyrMathVector& way : touch.ways) {
      VyrTraceNode start = touch.at;
      if (!SetDerivatives(start, way)) continue;
      tracer_->AddStop(start, touch.beside);
      if (!touch.isFlat) starts.push_back(start);
    }
  }
  for (const VyrTraceNode& start : starts) {
    VyrSurSurBranch branch;
    tracer_->Trace(start, branch.nodes);
    if (VyrGetLength(branch.nodes) < 2 * resolution_) continue;
    VyrTraceNode inside;
    const std::size_t middle = branch.nodes.size() / 2;
    const bool found = tracer_->FindBetween(branch.nodes[middle - 1], branch.nodes[middle], 0.5, inside);
    if (!found || !IsKnown(inside)) AddBranch(std::move(branch), 0);
  }
}

// Unknowns along a direction that lies in both tangent planes.
bool VyrSurSurSearch::SetDerivatives(VyrTraceNode& node, const VyrMathVector& way) const {
  VyrGeoJet a, b;
  VyrEvalTurned(a_.GetView(), node.x, 1, a);
  VyrEvalTurned(b_.GetView(), node.x + 2, 1, b);
  node.tangent = way;
  return VyrSolveInTangentPlane(a, way, node.dx[0], node.dx[1]) &&
         VyrSolveInTangentPlane(b, way, node.dx[2], node.dx[3]);
}

// What only dips into the limits begins where it crosses them.
bool VyrSurSurSearch::FindOnLimit(const double* low, const double* high, double exactness, double bend,
                                  double* x) const {
  for (int i = 0; i < 4; ++i) {
    const VyrGeoView& view = (i < 2 ? a_ : b_).GetView();
    if (view.IsWholeTurn(i % 2)) continue;
    for (const double limit : {view.GetRange().low[i % 2], view.GetRange().high[i % 2]}) {
      if (limit < low[i] || limit > high[i]) continue;
      double heldLow[4], heldHigh[4];
      for (int n = 0; n < 4; ++n) {
        heldLow[n] = n == i ? limit : low[n];
        heldHigh[n] = n == i ? limit : high[n];
        x[n] = 0.5 * (heldLow[n] + heldHigh[n]);
      }
      if (VyrSolveWithin(meeting_, heldLow, heldHigh, exactness, bend, x)) return true;
    }
  }
  return false;
}

// Deeper than the resolution, from a limit and back.
bool VyrSurSurSearch::DipsIntoLimits(const VyrSurSurBranch& branch) const {
  const auto isClear = [&](const VyrTraceNode& node, int axis, double limit) {
    const VyrGeoView& view = (axis < 2 ? a_ : b_).GetView();
    double at[] = {node.x[axis < 2 ? 0 : 2], node.x[axis < 2 ? 1 : 3]};
    const VyrMathPoint point = view.EvalPoint(at);
    at[axis % 2] = limit;
    return view.EvalPoint(at).DistanceTo(point) > resolution_;
  };
  for (int i = 0; i < 4; ++i) {
    const VyrGeoRange& range = (i < 2 ? a_ : b_).GetView().GetRange();
    for (const double limit : {range.low[i % 2], range.high[i % 2]}) {
      const auto isThere = [&](const VyrTraceNode& node) { return std::abs(node.x[i] - limit) < resolution_ / 1000; };
      if (!isThere(branch.nodes.front()) || !isThere(branch.nodes.back())) continue;
      for (std::size_t k = 1; k < branch.nodes.size(); ++k) {
        VyrTraceNode middle;
        VyrInterpolate(branch.nodes[k - 1], branch.nodes[k], 0.5, middle);
        if (isClear(middle, i, limit) || isClear(branch.nodes[k], i, limit)) return true;
      }
    }
  }
  return false;
}

// From a limit one step may lead over a whole branch and out again.
void VyrSurSurSearch::TraceShort(const VyrTraceNode& start, double step, VyrSurSurBranch& branch) const {
  const std::vector<VyrTraceAxis> axes = VyrGetAxes({&a_.GetView(), &b_.GetView()});
  for (; step > 4 * resolution_; step /= 4) {
    VyrSurSurBranch found;
    VyrTracer(meeting_, axes, resolution_, step).TraceBothWays(start, found.nodes);
    if (VyrGetLength(found.nodes) < 2 * resolution_) continue;
    if (DipsIntoLimits(found)) branch = std::move(found);
    return;
  }
}

// The one place of a crossing pair that is not known yet starts a new branch.
void VyrSurSurSearch::StartIn(const Crossing& crossing) {
  const VyrPiece &a = a_[crossing.a], &b = b_[crossing.b];
  VyrTraceNode start;
  double low[4], high[4];
  for (int i = 0; i < 2; ++i) {
    start.x[i] = a.range.Middle(i);
    start.x[2 + i] = b.range.Middle(i);
    low[i] = a.range.low[i], high[i] = a.range.high[i];
    low[2 + i] = b.range.low[i], high[2 + i] = b.range.high[i];
  }
  double exactness = resolution_ / 1000;
  if (crossing.shallow) {
    for (int i = 0; i < 4; ++i) start.x[i] = std::clamp(crossing.shallow->at[i], low[i], high[i]);
    // The smaller the angle, the farther a small gap is from the branch.
    exactness *= crossing.shallow->slope;
  }
  const double bend = a.spread + b.spread;
  const bool isInside = VyrSolveWithin(meeting_, low, high, exactness, bend, start.x);
  if (!isInside && !(crossing.mayComeBack && FindOnLimit(low, high, exactness, bend, start.x))) return;
  // A seam or break is met exactly, so that the branch goes on in the cell behind it.
  for (int i = 0; i < 4; ++i) {
    for (const double end : {low[i], high[i]}) {
      if (std::abs(start.x[i] - end) < resolution_ / 1000) start.x[i] = end;
    }
  }
  if (!tracer_->SetTangent(start)) return;  // which tells the point, too
  const bool isPassing =
      std::ranges::any_of(touches_, [&](const Touch& touch) { return touch.isPassed && touch.Holds(start.point, 0); });
  if ((!isPassing && IsInTouch(start.point, 0)) || IsKnown(start)) return;
  VyrSurSurBranch branch;
  branch.closed = tracer_->TraceBothWays(start, branch.nodes);
  if (crossing.mayComeBack && !branch.closed && VyrGetLength(branch.nodes) < 2 * resolution_)
    TraceShort(start, std::min(a.GetDiagonal(), b.GetDiagonal()), branch);
  if (!isInside && !DipsIntoLimits(branch)) return;
  if (!branch.closed) {
    for (int end = 0; end < 2; ++end) {
      EndInContact(branch.nodes);
      EndInTouch(branch.nodes);
      VyrReverse(branch.nodes);
    }
  }
  const bool isPoint = VyrGetLength(branch.nodes) < 2 * resolution_;
  if (isPoint || OnlyTouchesLimit(branch, start)) {
    contacts_.push_back(start);  // a border that touches the other surface in one place
    touches_.push_back({start, std::max(resolution_, VyrGetLength(branch.nodes)), {}});
  } else {
    AddBranch(std::move(branch), 0);
  }
}

bool VyrSurSurSearch::IsKnown(const VyrTraceNode& place) const {
  for (std::size_t i = 0; i < branches_.size(); ++i) {
    const std::vector<VyrTraceNode>& nodes = branches_[i].nodes;
    for (std::size_t k = 0; k < indexes_[i].boxes.size(); ++k) {
      if (!indexes_[i].boxes[k].IsContaining(place.point)) continue;
      VyrTraceNode end;
      for (std::size_t n = k * kNodesOfBox; n < std::min((k + 1) * kNodesOfBox, nodes.size() - 1); ++n) {
        if (tracer_->Passes(nodes[n], nodes[n + 1], place, end)) return true;
      }
    }
  }
  return false;
}

void VyrSurSurSearch::AddBranch(VyrSurSurBranch branch, double reach) {
  VyrDropEndCorners(branch.nodes);
  BeginInRange(branch);
  indexes_.push_back(MakeIndex(branch, reach));
  branches_.push_back(std::move(branch));
}

VyrSurSurSearch::Index VyrSurSurSearch::MakeIndex(const VyrSurSurBranch& branch, double reach) const {
  Index index;
  index.reach = reach;
  for (std::size_t k = 0; k + 1 < branch.nodes.size(); k += kNodesOfBox) {
    VyrMathBox box;
    double longest = 0;
    for (std::size_t n = k; n <= std::min(k + kNodesOfBox, branch.nodes.size() - 1); ++n) {
      box.AddInside(branch.nodes[n].point);
      if (n > k) longest = std::max(longest, branch.nodes[n].point.DistanceTo(branch.nodes[n - 1].point));
    }
    // A step turns by little, so the curve keeps near to the chords.
    box.Inflate(0.1 * longest + resolution_);
    index.boxes.push_back(box);
  }
  return index;
}

// A closed branch that runs through a seam begins there. Every branch begins inside the ranges.
void VyrSurSurSearch::BeginInRange(VyrSurSurBranch& branch) const {
  const std::vector<VyrTraceAxis> axes = VyrGetAxes({&a_.GetView(), &b_.GetView()});
  std::vector<VyrTraceNode>& nodes = branch.nodes;
  const auto isOnSeam = [&](const VyrTraceNode& node, int i) {
    const double turns = (node.x[i] - axes[i].low) / axes[i].period;
    return std::abs(turns - std::round(turns)) * axes[i].period < resolution_ / 1000;
  };
  for (int i = 0; branch.closed && i < 4; ++i) {
    if (axes[i].period == 0) continue;
    const auto first = std::find_if(nodes.begin(), nodes.end(), [&](const auto& node) { return isOnSeam(node, i); });
    if (first == nodes.end()) continue;
    if (first == nodes.begin()) break;
    // What came before the seam follows now, one turn farther where the branch runs round.
    std::vector<VyrTraceNode> turned(first, nodes.end());
    for (auto node = nodes.begin() + 1; node <= first; ++node) {
      turned.push_back(*node);
      for (int k = 0; k < 4; ++k) turned.back().x[k] += nodes.back().x[k] - nodes.front().x[k];
    }
    nodes = std::move(turned);
    break;
  }
  for (int i = 0; i < 4; ++i) {
    if (axes[i].period == 0) continue;
    const double low = std::min(nodes.front().x[i], nodes.back().x[i]);
    const double shift = -axes[i].period * std::floor((low - axes[i].low) / axes[i].period + VyrMathh2);
    for (VyrTraceNode& node : nodes) node.x[i] += shift;
  }
}

bool VyrSurSurSearch::FindBetween(const VyrSurSurBranch& branch, const VyrTraceNode& a, const VyrTraceNode& b,
                                  double ratio, VyrTraceNode& between) const {
  return (branch.touches ? contactTracer_ : tracer_)->FindBetween(a, b, ratio, between);
}

/*
 * Cuts the parameter range of a view into a binary tree of pieces, made on demand, and bounds
 * where each piece lies and how far it turns. A smooth piece is enclosed by the tangent
 * parallelogram at its middle, widened by what the second derivatives allow; one with breaks
 * inside takes its box from the view or from its halves. The distance tests at the end compare two
 * such pieces, first by box and then by parallelogram. Queries split pieces and fill caches as
 * they go, so even looking something up changes the tree.
 */
#include "VyrPieceTree.h"

#include "VyrGeoViews.h"
#include "VyrMathConstants.h"
#include "VyrTolerance.h"

namespace {

// Angle by which a vector may turn that changes by at most `change`.
double LargestTurn(double length, double change) {
  // Tested first, so that a vanishing vector that does not change counts as not turning. A length
  // of 2 and a change of 1 give asin(0.5), 30 degrees; a change as long as the vector may turn it
  // anywhere.
  if (change == 0) return 0;
  return change < length ? std::asin(change / length) : VyrPI;
}

double LargestTurn(const VyrPiece& piece, int dimension) {
  if (dimension == 0) return 0;
  const VyrGeoBounds& most = piece.bounds;
  const double hu = piece.range.Size(0) / 2, hv = dimension == 2 ? piece.range.Size(1) / 2 : 0;
  // Farthest that the first tangent can move from its value at the middle, as the middle is at
  // most hu and hv away from any place in the piece.
  const double changeU = most.dd[0] * hu + most.dd[1] * hv;
  if (dimension == 1) return LargestTurn(piece.middle.d[0].Norm(), changeU);
  const double changeV = most.dd[1] * hu + most.dd[2] * hv;
  const VyrMathVector &du = piece.middle.d[0], &dv = piece.middle.d[1];
  // The normal is du ^ dv. With both tangents changed, the product gains three terms, and the
  // second argument adds up the largest length of each.
  return LargestTurn((du ^ dv).Norm(), du.Norm() * changeV + dv.Norm() * changeU + changeU * changeV);
}

void AddSides(VyrPiece& piece, int dimension) {
  for (int k = 0; k < dimension; ++k) {
    piece.sides[k] = piece.middle.d[k] * (piece.range.Size(k) / 2);
    const double square = piece.sides[k].SquareNorm();
    // Zero marks a side without length, which MeasureAcross then skips instead of dividing by it.
    piece.ofSquares[k] = square > 0 ? 1 / square : 0;
  }
}

VyrMathBox BoxOfParallelogram(const VyrPiece& piece) {
  // Sides of (2, 0, 0) and (0, 1, 0) with a spread of 0.1 reach 2.1, 1.1 and 0.1 from the middle.
  double half[3] = {piece.spread, piece.spread, piece.spread};
  for (const VyrMathVector& side : piece.sides) {
    half[0] += std::abs(side.GetX());
    half[1] += std::abs(side.GetY());
    half[2] += std::abs(side.GetZ());
  }
  const VyrMathVector reach(half[0], half[1], half[2]);
  return VyrMathBox(piece.middle.point - reach, piece.middle.point + reach);
}

}  // namespace

VyrPieceTree::VyrPieceTree(std::shared_ptr<const VyrGeoView> view, Halving halving)
    : view_(std::move(view)), halving_(halving) {
  // It lets firstHalf == 0 mean that a piece is not split yet; the whole range becomes piece 1.
  pieces_.emplace_back();  // index 0 names no piece
  Add(view_->GetRange());
}

int VyrPieceTree::Add(const VyrGeoRange& range) {
  const int index = static_cast<int>(pieces_.size());
  // This reference is used again after Split has appended more pieces, so pieces_ has to be a
  // container that leaves its elements in place when it grows.
  VyrPiece& piece = pieces_.emplace_back();
  piece.range = range;
  const int dimension = view_->GetDimension();
  double place = 0;
  int direction = 0;
  piece.smooth = !FindBreak(range, direction, place);
  if (piece.smooth) {
    const double middle[2] = {range.Middle(0), range.Middle(1)};
    view_->Eval(middle, 2, piece.middle);
    piece.bounds = view_->GetBounds(range);
    const double hu = range.Size(0) / 2, hv = range.Size(1) / 2;
    // Remainder of the Taylor expansion at the middle: no point of the piece is farther than this
    // from its tangent parallelogram. With all three bounds 1 and hu = hv = 0.1 it is 0.5 * (0.01
    // + 0.02 + 0.01) = 0.02.
    piece.spread =
        0.5 * (piece.bounds.dd[0] * hu * hu + 2 * piece.bounds.dd[1] * hu * hv + piece.bounds.dd[2] * hv * hv);
    piece.turn = LargestTurn(piece, dimension);
    AddSides(piece, dimension);
    piece.box = BoxOfParallelogram(piece);
  } else {
    piece.turn = VyrPI;
    if (!view_->GetBox(range, piece.box)) {
      // This succeeds because a break lies inside the range, and the recursion ends because each
      // half has fewer breaks inside than the whole.
      Split(index);
      piece.box = pieces_[piece.firstHalf].box;
      piece.box.AddInside(pieces_[piece.secondHalf].box);
    }
  }
  return index;
}

// The break nearest to the middle of those in the direction that has most of them.
bool VyrPieceTree::FindBreak(const VyrGeoRange& range, int& direction, double& place) const {
  std::ptrdiff_t most = 0;
  for (int k = 0; k < view_->GetDimension(); ++k) {
    const std::vector<double>& breaks = view_->GetBreaks(k);
    // Only breaks strictly inside count, else a piece cut at a break would find it again at its
    // edge. Breaks 0, 1, 2, 3, 4 in the range 0 to 4 leave three, and first[1] is 2. The list has
    // to be sorted.
    const auto first = std::upper_bound(breaks.begin(), breaks.end(), range.low[k]);
    const auto last = std::lower_bound(first, breaks.end(), range.high[k]);
    if (last - first <= most) continue;
    most = last - first;
    direction = k;
    place = first[most / 2];
  }
  return most > 0;
}

// A piece that bends is halved where that straightens it most, a straight one across its length.
int VyrPieceTree::FindLongest(const VyrPiece& piece) const {
  if (view_->GetDimension() < 2) return 0;
  const double hu = piece.range.Size(0) / 2, hv = piece.range.Size(1) / 2;
  // The lower limit keeps a length from vanishing where just the tangent at the middle does, as
  // the lengths are divided by below.
  const double lengthU = hu * std::max(piece.middle.d[0].Norm(), 1e-3 * piece.bounds.d[0]);
  const double lengthV = hv * std::max(piece.middle.d[1].Norm(), 1e-3 * piece.bounds.d[1]);
  constexpr double kTurned = VyrPI / 6;
  if (halving_ == kByTurn && piece.smooth && piece.turn > kTurned) {
    const double* const dd = piece.bounds.dd;
    // Share of the turning of both tangents that comes from the extent in u, the part that halving
    // u reduces. Shares of 0.9 and 0.3 decide for u; 0.5 and 0.3 are too close and leave the
    // choice to the rules below.
    const double turnU = dd[0] * hu * hu / lengthU + dd[1] * hu * hv / lengthV,
                 turnV = dd[1] * hu * hv / lengthU + dd[2] * hv * hv / lengthV;
    if (std::max(turnU, turnV) > 2 * std::min(turnU, turnV)) return turnU > turnV ? 0 : 1;
  }
  // The mixed term is left out because halving either direction halves it alike, while the square
  // terms fall to a quarter only in their own direction.
  const double bendU = piece.bounds.dd[0] * hu * hu, bendV = piece.bounds.dd[2] * hv * hv;
  if (piece.spread > 0.2 * std::max(lengthU, lengthV) && bendU != bendV) return bendU > bendV ? 0 : 1;
  return lengthU >= lengthV ? 0 : 1;
}

// Can be called again at no cost, since halves once made are kept. False means that the piece is a
// point or too short to halve: around 9 the limit is a size of 1e-11.
bool VyrPieceTree::Split(int index) {
  VyrPiece& piece = pieces_[index];
  if (piece.firstHalf) return true;
  int direction = 0;
  double place = 0;
  if (!FindBreak(piece.range, direction, place)) {
    direction = FindLongest(piece);
    place = piece.range.Middle(direction);
    if (view_->GetDimension() == 0 || piece.range.Size(direction) <= 1e-12 * (1 + std::abs(place))) return false;
  }
  VyrGeoRange first = piece.range, second = piece.range;
  first.high[direction] = second.low[direction] = place;
  const int a = Add(first), b = Add(second);
  piece.firstHalf = a;
  piece.secondHalf = b;
  return true;
}

// False is certain, true only says that a meeting could not be ruled out: the search stops at the
// first piece that is near and either no larger than the box or not divisible.
bool VyrPieceTree::MayMeet(const VyrMathBox& box, double room) {
  const double size = box.GetSize().SquareNorm();
  std::vector<int> open{kWhole};
  while (!open.empty()) {
    const int at = open.back();
    open.pop_back();
    if (!pieces_[at].box.IsIntersecting(box, room)) continue;
    if (pieces_[at].box.GetSize().SquareNorm() <= size || !Split(at)) return true;
    open.push_back(pieces_[at].firstHalf);
    open.push_back(pieces_[at].secondHalf);
  }
  return false;
}

const VyrMathBox& VyrPieceTree::GetSlopes(int index, int direction) {
  VyrPiece& piece = pieces_[index];
  VyrMathBox& slopes = piece.slopes[direction];
  // An empty box means not computed yet.
  if (!slopes.IsEmpty()) return slopes;
  if (piece.smooth) {
    // Entries direction and direction + 1 are uu and uv for the first tangent, uv and vv for the
    // second. Half the sizes are the greatest distances from the middle.
    const double change =
        0.5 * (piece.bounds.dd[direction] * piece.range.Size(0) + piece.bounds.dd[direction + 1] * piece.range.Size(1));
    const VyrMathPoint middle = VyrMathO + piece.middle.d[direction];
    slopes = VyrMathBox(middle, middle);
    slopes.Inflate(change);
  } else {
    // A piece with breaks may have got its box from the view and so have no halves yet.
    Split(index);
    slopes.AddInside(GetSlopes(piece.firstHalf, direction));
    slopes.AddInside(GetSlopes(piece.secondHalf, direction));
  }
  return slopes;
}

// Looks along the border whether it is one point, and which way the surface leaves it.
bool VyrPieceTree::AddPole(int direction, double constant) {
  constexpr int kPlaces = 8;
  const int round = 1 - direction;
  const double small = VyrGetDefaultTolerance().GetSmallLength();
  VyrPole pole{direction, constant, {}, 0, {}, 0, {0, 0}};
  VyrMathVector ways[kPlaces + 1], bends[kPlaces + 1];
  for (int i = 0; i <= kPlaces; ++i) {
    double at[2] = {constant, constant};
    at[round] = std::lerp(view_->GetRange().low[round], view_->GetRange().high[round], double(i) / kPlaces);
    VyrGeoJet jet;
    view_->Eval(at, 2, jet);
    if (i == 0) pole.point = jet.point;
    // One place off the first point is enough to rule out a pole, and nothing is added then.
    if (jet.point.DistanceTo(pole.point) > small) return false;
    ways[i] = jet.d[direction];
    pole.speed = std::max(pole.speed, ways[i].Norm());
    if (ways[i].SquareNorm() > 0) {
      // Dividing by the squared speed makes the bend independent of how fast the parameter runs.
      bends[i] = jet.dd[2 * direction] / ways[i].SquareNorm();
      pole.curvature = std::max(pole.curvature, bends[i].Norm());
    }
  }
  // All ways square to one normal, or a peak.
  for (int i = 1; i <= kPlaces; ++i) {
    // The longest product gives the steadiest normal. On a full round the last way equals the
    // first and gives nothing, while the one a quarter turn on gives the full length.
    const VyrMathVector normal = ways[0] ^ ways[i];
    if (normal.SquareNorm() > pole.normal.SquareNorm()) pole.normal = normal;
  }
  pole.normal.Normalize();
  const auto across = [&](const VyrMathVector& a, const VyrMathVector& b) { return a * pole.normal < b * pole.normal; };
  const auto [least, greatest] = std::minmax_element(bends, bends + kPlaces + 1, across);
  pole.bends[0] = *least * pole.normal;
  pole.bends[1] = *greatest * pole.normal;
  for (const VyrMathVector& way : ways) {
    // A way that leaves the common plane shows a peak, which has no single normal.
    if (std::abs(way * pole.normal) > 1e-6 * pole.speed) pole.normal = VyrMathVector();
  }
  poles_.push_back(pole);
  return true;
}

const VyrPole* VyrPieceTree::FindPole(const double* low, const double* high, double& farthest) {
  if (view_->GetDimension() < 2) return nullptr;
  // Has to come first, since poles_ is filled while the borders are made.
  GetBorders();
  for (const VyrPole& pole : poles_) {
    const int k = pole.direction;
    // Bounds how far the given range reaches from the pole. Speed 2 and a parameter distance of
    // 0.01 give 0.02, which passes at a curvature of 1 but not at 2.
    farthest = pole.speed * std::max(std::abs(low[k] - pole.constant), std::abs(high[k] - pole.constant));
    if (farthest * pole.curvature <= 0.03) return &pole;
  }
  return nullptr;
}

const std::vector<VyrBorder>& VyrPieceTree::GetBorders() {
  if (hasBorders_) return borders_;
  hasBorders_ = true;
  for (int k = 0; k < view_->GetDimension(); ++k) {
    const auto add = [&](double constant, int side) {
      std::shared_ptr<const VyrGeoView> line = VyrMakeIsoView(view_, k, constant);
      // AddPole also records the pole, so the tests before it keep corners and the ends of curves
      // out of poles_.
      const bool isPole = view_->GetDimension() == 2 && side != 0 && AddPole(k, constant);
      const double place = isPole ? view_->GetRange().low[1 - k] : 0;
      // The border has one parameter left, now number 0; fixing that too makes the line a single
      // point.
      if (isPole) line = VyrMakeIsoView(std::move(line), 0, place);
      borders_.push_back({k, constant, side, isPole, place, std::make_unique<VyrPieceTree>(std::move(line))});
    };
    if (!view_->IsWholeTurn(k)) {
      add(view_->GetRange().low[k], -1);
      add(view_->GetRange().high[k], 1);
    }
    // Corners are added for a closed direction as well, with side 0 since the surface goes on
    // beyond them.
    for (double corner : view_->GetCorners(k)) add(corner, 0);
  }
  return borders_;
}

namespace {
// No smooth piece has a point nearer to the other one than this. The tangent parallelograms come close to each other
// somewhere; whatever that is, no point of either piece lies beyond the two planes across the way from one to the
// other.
double MeasureAcross(const VyrPiece& a, const VyrPiece& b, const VyrMathVector& between) {
  VyrMathVector way = between;
  double shift[2][2] = {};
  const auto bringNearer = [&](const VyrPiece& piece, int k, double& of) {
    if (piece.ofSquares[k] == 0) return;
    // Best place along this side with the others fixed, kept within the parallelogram. Adding for
    // b too is right, as its shifts run from -1 to 1 and the sign does not matter.
    const double next = std::clamp(of - way * piece.sides[k] * piece.ofSquares[k], -1.0, 1.0);
    way += piece.sides[k] * (next - of);
    of = next;
  };
  for (int turn = 0; turn < 3; ++turn) {
    for (int k = 0; k < 2; ++k) {
      bringNearer(a, k, shift[0][k]);
      bringNearer(b, k, shift[1][k]);
    }
  }
  const double length = way.Norm();
  if (length == 0) return 0;
  // Any direction gives a valid bound, so three rounds suffice without reaching the least
  // distance. Middles 5 apart with sides of 1 along the same line give way = 3, gap = 15 - 3 - 3 =
  // 9 and 9 / 3 = 3, less both spreads.
  double gap = between * way;
  for (int k = 0; k < 2; ++k) gap -= std::abs(a.sides[k] * way) + std::abs(b.sides[k] * way);
  return gap / length - a.spread - b.spread - 1e-14 * (1 + length);
}

// The middles are no farther apart than the pieces and what these may leave their parallelograms by.
bool MayBeApart(const VyrPiece& a, const VyrPiece& b, const VyrMathVector& between, double margin) {
  // The measure across cannot exceed the distance of the middles less both spreads, so below this
  // limit it could not beat the margin and is not worth computing.
  const double most = margin + a.spread + b.spread;
  return a.smooth && b.smooth && between.SquareNorm() > most * most;
}
}  // namespace

double VyrLowerDistance(const VyrPiece& a, const VyrPiece& b) {
  const double apart = std::sqrt(a.box.SquareDistanceTo(b.box));
  const VyrMathVector between = a.middle.point - b.middle.point;
  return MayBeApart(a, b, between, apart) ? std::max(apart, MeasureAcross(a, b, between)) : apart;
}

// True is proof that the pieces are farther apart than margin, false only that neither test showed
// it. The margin must not be negative, as it is squared.
bool VyrAreApart(const VyrPiece& a, const VyrPiece& b, double margin) {
  if (a.box.SquareDistanceTo(b.box) > margin * margin) return true;
  const VyrMathVector between = a.middle.point - b.middle.point;
  return MayBeApart(a, b, between, margin) && MeasureAcross(a, b, between) > margin;
}

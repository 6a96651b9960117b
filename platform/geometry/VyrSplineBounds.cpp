/*
 * Bounds the derivatives and the extent of a spline curve or surface over a parameter range, using
 * that a spline stays within the hull of its poles. Construction writes out the knots and derives
 * a net of poles for each partial derivative up to the third order. A query finds the spans that
 * the range touches and, for a narrow range, the shares that turn their poles into those of just
 * that part. The poles are then visited, and for rational splines the quotient rule joins the
 * results. Queries keep their working data in a Reach and leave the nets alone.
 */
#include "VyrSplineBounds.h"

#include <algorithm>
#include <cmath>

namespace {

// Of one coordinate, or of the whole vector.
double MeasureSquare(const VyrNurbsPole& pole, int coordinate) {
  // Squares are compared while searching for the largest; the callers take the root once at the
  // end.
  if (coordinate == 0) return pole.x * pole.x;
  if (coordinate == 1) return pole.y * pole.y;
  if (coordinate == 2) return pole.z * pole.z;
  return pole.x * pole.x + pole.y * pole.y + pole.z * pole.z;
}

}  // namespace

VyrSplineBounds::Direction VyrSplineBounds::ReadBasis(const VyrNurbsBasis& basis, bool isClosed) {
  Direction direction;
  direction.degree = basis.GetDegree();
  direction.isClosed = isClosed;
  VyrRawColldouble knots;
  VyrRawCollint multiplicities;
  basis.GetKnots(knots, multiplicities);
  for (int i = 1; i <= knots.Size(); ++i) {
    // Each knot is repeated by its multiplicity: 0 and 1, three times each, become 0 0 0 1 1 1, so
    // that indices can be computed directly.
    direction.knots.insert(direction.knots.end(), multiplicities[i], knots[i]);
  }
  return direction;
}

VyrSplineBounds::VyrSplineBounds(const VyrNurbsBasis& basis, const VyrNurbsPoles& poles, bool isClosed) {
  directions_[0] = ReadBasis(basis, isClosed);
  // A curve is treated as a surface with a single row of poles: two knots at degree 0 leave 2 - 0
  // - 1 = 1.
  directions_[1].knots = {0, 1};  // one constant span
  Fill(poles);
}

VyrSplineBounds::VyrSplineBounds(const VyrNurbsBasis& u, const VyrNurbsBasis& v, const VyrNurbsPoles& poles,
                                 bool isClosedU, bool isClosedV) {
  directions_[0] = ReadBasis(u, isClosedU);
  directions_[1] = ReadBasis(v, isClosedV);
  Fill(poles);
}

void VyrSplineBounds::Fill(const VyrNurbsPoles& poles) {
  const auto count = [](const Direction& d) { return static_cast<int>(d.knots.size()) - d.degree - 1; };
  const int counts[2] = {count(directions_[0]), count(directions_[1])};
  nets_[0] = {0, 0, counts[0], poles};
  // Weights that agree up to rounding cancel, so the spline counts as polynomial and the quotient
  // rules fall away.
  for (const VyrNurbsPole& pole : poles) rational_ = rational_ || std::abs(pole.w - poles[0].w) > 1e-14 * poles[0].w;

  // The orders rise because each net is made from one of the order below.
  for (int order = 1; order <= kMostOrder; ++order) {
    for (int j = 0; j <= order; ++j) {
      const int i = order - j, k = j > 0 ? 1 : 0;  // the direction of the last derivation
      const Direction& direction = directions_[k];
      const int done = k ? j : i;
      Net& net = nets_[GetIndex(i, j)];
      net.i = i;
      net.j = j;
      // Derived more often than its degree, a polynomial vanishes. The net stays empty, and its
      // bound stays 0.
      if (i > directions_[0].degree || j > directions_[1].degree) continue;
      const Net& from = k ? nets_[GetIndex(i, j - 1)] : nets_[GetIndex(i - 1, j)];
      const int countU = counts[0] - i, countV = counts[1] - j;
      net.countU = countU;
      net.poles.reserve(countU * countV);
      for (int b = 0; b < countV; ++b) {
        for (int a = 0; a < countU; ++a) {
          const int place = k ? b : a;
          // The knots are those of the undivided basis, which is why the lower index moves up with
          // `done`. For degree 2 on 0 0 0 1 1 1 the first derivation has span 1 and factor 2, so
          // poles 0 and 1 give 2.
          const double span = direction.knots[place + direction.degree + 1] - direction.knots[place + done];
          const VyrNurbsPole& low = from.poles[a + b * from.countU];
          const VyrNurbsPole& high = from.poles[(a + (k ? 0 : 1)) + (b + (k ? 1 : 0)) * from.countU];
          // A function without extent carries nothing.
          net.poles.push_back(span > 0 ? (high - low) * ((direction.degree - done + 1) / span) : VyrNurbsPole());
        }
      }
    }
  }
}

void VyrSplineBounds::Direction::GoRound(double& low, double& high) const {
  const double first = knots[degree], last = knots[knots.size() - degree - 1];
  // A range already inside is left as it is; otherwise an upper end on the last knot could be
  // carried round.
  if (!isClosed || (low >= first && high <= last)) return;
  const double turns = std::floor((low - first) / (last - first)) * (last - first);
  low -= turns, high -= turns;
  // A range across the seam would need two pieces, so the whole period is taken instead. With
  // knots from 0 to 10, 12 to 14 becomes 2 to 4, but 8 to 13 becomes 0 to 10.
  if (high > last) low = first, high = last;
}

void VyrSplineBounds::Direction::FindSpans(double low, double high, int& first, int& last) const {
  const auto begin = knots.begin() + degree, end = knots.end() - degree - 1;  // end: the last knot itself
  // A lower end on a knot belongs to the span after it, an upper end to the span before it, so a
  // range from knot to knot touches no neighbour. The clamps keep values outside the knots in the
  // first or last span.
  first = static_cast<int>(std::clamp(std::upper_bound(begin, end, low), begin + 1, end) - knots.begin()) - 1;
  last = static_cast<int>(std::clamp(std::lower_bound(begin, end, high), begin + 1, end) - knots.begin()) - 1;
  // For a range that is a single point on an inner knot the two rules cross, and the later span is
  // used.
  last = std::max(first, last);
}

// Each pole over a part is the polar form of the polynomial at the part's ends: so many times at the upper one.
void VyrSplineBounds::Direction::AddShares(int order, int span, double low, double high,
                                           std::vector<double>& shares) const {
  constexpr int kMost = VyrNurbsBasis::kMaxDegree + 1;
  const int n = degree - order;
  double atLow[kMost][kMost], atHigh[kMost][kMost];
  for (int r = 1; r <= n; ++r) {
    for (int j = r; j <= n; ++j) {
      // The interval contains the span itself, so `whole` is positive as long as the span has an
      // extent.
      const double left = knots[span - n + j], whole = knots[span + 1 + j - r] - left;
      atLow[r][j] = (low - left) / whole;
      atHigh[r][j] = (high - left) / whole;
    }
  }
  const std::size_t first = shares.size();
  shares.resize(first + (n + 1) * (n + 1));
  for (int k = 0; k <= n; ++k) {
    double* const row = &shares[first + k * (n + 1)];
    // The evaluation by repeated interpolation is run backwards: the result is wholly the last
    // pole of the last stage, and each stage hands its share down to the two poles it came from.
    row[n] = 1;
    for (int r = n; r >= 1; --r) {
      // Row k takes the upper end k times and the lower end n - k times. For degree 1 on a span
      // from 0 to 1, the part 0.25 to 0.75 gets the rows 0.75, 0.25 and 0.25, 0.75; poles 0 and 10
      // become 2.5 and 7.5.
      const double* const ratios = r <= k ? atHigh[r] : atLow[r];
      for (int j = r; j <= n; ++j) {
        // Must come before row[j] is scaled, as both poles share its old value.
        row[j - 1] += row[j] * (1 - ratios[j]);
        row[j] *= ratios[j];
      }
    }
  }
}

VyrSplineBounds::Reach VyrSplineBounds::GetReach(const VyrGeoRange& range, int mostOrder) const {
  constexpr double kMuchSmaller = 0.6;
  Reach reach{range, {}, false, {}, {}, {}};
  bool isInOneSpan = true;
  for (int k = 0; k < 2; ++k) {
    const Direction& direction = directions_[k];
    int(&spans)[2] = reach.spans[k];
    direction.GoRound(reach.range.low[k], reach.range.high[k]);
    direction.FindSpans(reach.range.low[k], reach.range.high[k], spans[0], spans[1]);
    isInOneSpan = isInOneSpan && spans[0] == spans[1];
    if (direction.degree == 0) continue;
    const double whole = direction.knots[spans[0] + 1] - direction.knots[spans[0]];
    // One direction that is clearly shorter than its span is enough to make new poles worthwhile.
    // On a span of length 1 a range of 0.3 qualifies and one of 0.8 does not.
    reach.isNarrow = reach.isNarrow || reach.range.Size(k) < kMuchSmaller * whole;
  }
  // The shares describe one polynomial piece, so a range over several spans has to use the poles
  // as they stand.
  reach.isNarrow = reach.isNarrow && isInOneSpan;
  if (!reach.isNarrow) return reach;
  for (int k = 0; k < 2; ++k) {
    for (int order = 0; order <= std::min(mostOrder, directions_[k].degree); ++order) {
      // An index rather than a pointer, since the vector moves as it grows.
      reach.firstShares[k][order] = static_cast<int>(reach.shares.size());
      directions_[k].AddShares(order, reach.spans[k][0], reach.range.low[k], reach.range.high[k], reach.shares);
    }
  }
  // Room for the largest net, the underived one; each visit overwrites it.
  reach.part.resize((directions_[0].degree + 1) * (directions_[1].degree + 1));
  return reach;
}

template <class Visit>
void VyrSplineBounds::VisitPoles(const Net& net, Reach& reach, Visit visit) const {
  if (net.poles.empty()) return;
  const Direction &u = directions_[0], &v = directions_[1];
  // Span s of degree p depends on poles s - p to s, and each derivation drops the last one: for
  // degree 3 and span 3 these are 0 to 3, then 0 to 2.
  const int firstU = reach.spans[0][0] - u.degree, lastU = reach.spans[0][1] - net.i;
  const int firstV = reach.spans[1][0] - v.degree, lastV = reach.spans[1][1] - net.j;
  if (!reach.isNarrow) {
    for (int b = firstV; b <= lastV; ++b) {
      for (int a = firstU; a <= lastU; ++a) visit(net.poles[a + b * net.countU]);
    }
    return;
  }
  const int countU = lastU - firstU + 1, countV = lastV - firstV + 1;
  const auto sum = [](const double* shares, int count, const VyrNurbsPole* from, int stride) {
    VyrNurbsPole pole = *from * *shares;
    for (int i = 1; i < count; ++i) pole += from[i * stride] * shares[i];
    return pole;
  };
  const double* const sharesU = &reach.shares[reach.firstShares[0][net.i]];
  const double* const sharesV = &reach.shares[reach.firstShares[1][net.j]];
  VyrNurbsPole* const alongU = reach.part.data();
  // The shares are applied along U first and then along V, which costs far less than weighting the
  // whole block for each new pole.
  for (int b = 0; b < countV; ++b) {
    const VyrNurbsPole* const row = &net.poles[firstU + (firstV + b) * net.countU];
    for (int a = 0; a < countU; ++a) alongU[a + b * countU] = sum(sharesU + a * countU, countU, row, 1);
  }
  for (int b = 0; b < countV; ++b) {
    for (int a = 0; a < countU; ++a) visit(sum(sharesV + b * countV, countV, alongU + a, countU));
  }
}

VyrGeoBounds VyrSplineBounds::GetBounds(const VyrGeoRange& range, int coordinate) const {
  Reach reach = GetReach(range, kMostOrder);

  // The weights of all quotient rules below are measured about one of the points, so that they count for little.
  const Net& points = nets_[0];
  VyrNurbsPole centre;
  double size = 0, leastWeight = points.poles[0].w;
  if (rational_) {
    VisitPoles(points, reach, [&](const VyrNurbsPole& pole) {
      // A pole divided by its weight has weight 1, so weight 0 marks that no centre is chosen yet.
      // leastWeight starts again here, from the poles of this range.
      if (centre.w == 0) centre = pole * (1 / pole.w), leastWeight = pole.w;
      size = std::max(size, MeasureSquare(pole * (1 / pole.w) - centre, coordinate));
      leastWeight = std::min(leastWeight, pole.w);
    });
    size = std::sqrt(size);
  }
  double values[10] = {}, weights[10] = {};
  for (int n = 1; n < 10; ++n) {
    VisitPoles(nets_[n], reach, [&](const VyrNurbsPole& pole) {
      // Subtracting the centre times the weight gives the derivative of the numerator for a spline
      // moved to the centre, whose own derivatives are the same.
      values[n] = std::max(values[n], MeasureSquare(rational_ ? pole - centre * pole.w : pole, coordinate));
      weights[n] = std::max(weights[n], std::abs(pole.w));
    });
    values[n] = std::sqrt(values[n]);
  }

  const auto value = [&](int i, int j) { return values[GetIndex(i, j)]; };
  const auto weight = [&](int i, int j) { return rational_ ? weights[GetIndex(i, j)] : 0.0; };
  VyrGeoBounds most;
  // From S = A / w follows S' = (A' - w' S) / w, bounded by the largest numerator over the least
  // weight. With value 4, weight 0.5, size 2 and least weight 0.5 this is (4 + 1) / 0.5 = 10.
  const double u = (value(1, 0) + weight(1, 0) * size) / leastWeight;
  const double v = (value(0, 1) + weight(0, 1) * size) / leastWeight;
  // The higher rules use the bounds found just before, so first, second and third derivatives have
  // to be computed in this order.
  const double uu = (value(2, 0) + 2 * weight(1, 0) * u + weight(2, 0) * size) / leastWeight;
  const double uv = (value(1, 1) + weight(1, 0) * v + weight(0, 1) * u + weight(1, 1) * size) / leastWeight;
  const double vv = (value(0, 2) + 2 * weight(0, 1) * v + weight(0, 2) * size) / leastWeight;
  most.d[0] = u, most.d[1] = v;
  most.dd[0] = uu, most.dd[1] = uv, most.dd[2] = vv;
  most.ddd[0] = (value(3, 0) + 3 * weight(1, 0) * uu + 3 * weight(2, 0) * u + weight(3, 0) * size) / leastWeight;
  most.ddd[1] = (value(2, 1) + weight(2, 0) * v + 2 * weight(1, 1) * u + 2 * weight(1, 0) * uv + weight(0, 1) * uu +
                 weight(2, 1) * size) /
                leastWeight;
  most.ddd[2] = (value(1, 2) + weight(0, 2) * u + 2 * weight(1, 1) * v + 2 * weight(0, 1) * uv + weight(1, 0) * vv +
                 weight(1, 2) * size) /
                leastWeight;
  most.ddd[3] = (value(0, 3) + 3 * weight(0, 1) * vv + 3 * weight(0, 2) * v + weight(0, 3) * size) / leastWeight;
  return most;
}

VyrMathBox VyrSplineBounds::GetBox(const VyrGeoRange& range) const {
  VyrMathBox box;
  // Only positions are needed, so no shares are made for derivatives.
  Reach reach = GetReach(range, 0);
  VisitPoles(nets_[0], reach, [&](const VyrNurbsPole& pole) {
    // With positive weights the spline lies in the hull of its poles once these are divided by
    // their weights, so their box holds it.
    box.AddInside(VyrMathPoint(pole.x / pole.w, pole.y / pole.w, pole.z / pole.w));
  });
  return box;
}

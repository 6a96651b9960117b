/*
 * Keeps a triangulation of points on an integer grid, with border lines laid into it as chains of
 * fixed sides. A new point is found by a walk through neighbours, splits what it falls on, and has
 * the sides round it flipped where a circle holds the apex across. A segment flips away free sides
 * in its way, or is bent together with a fixed one at their crossing. Corners run
 * counterclockwise, side i goes from corner i to the next, and passes other than 0 occur at fixed
 * sides only. FindWindings belongs after the last segment.
 */
#include "VyrPlanarTriangulation.h"

#include <cmath>
#include <deque>

namespace {
// The circle test adds products of four coordinate differences, which need more room than those of
// two in GetTurn.
__extension__ using Wide = __int128;
// Outer sides are fixed, so a check of isFixed also keeps flips from reaching for the neighbour
// -1.
constexpr VyrPlanarTriangulation::Triangle::Side kOutside = {-1, true, 0};

int Sign(std::int64_t value) {
  return (value > 0) - (value < 0);
}
}  // namespace

// The corners of an outer square take the numbers 0 to 3, so the first point added gets 4. Both
// triangles share the diagonal from 0 to 2.
VyrPlanarTriangulation::VyrPlanarTriangulation() {
  constexpr std::int64_t low = -kRange, high = 2ll * kRange;
  points_ = {{low, low, 0}, {high, low, 0}, {high, high, 0}, {low, high, 0}};
  triangles_.resize(2);
  Set(0, 0, 1, 2, kOutside, kOutside, {1, false, 0}, 0);
  Set(1, 0, 2, 3, {0, false, 0}, kOutside, kOutside, 0);
}

// 1 when c lies left of the line from a to b, -1 right, 0 on it.
int VyrPlanarTriangulation::GetTurn(int a, int b, int c) const {
  const Point &pa = points_[a], &pb = points_[b], &pc = points_[c];
  return Sign((pb.x - pa.x) * (pc.y - pa.y) - (pb.y - pa.y) * (pc.x - pa.x));
}

// True when d lies strictly inside the circle through a, b and c, which must run counterclockwise.
// With d at (0,0) and the others at (1,0), (0,1) and (-1,-1) the sum is 1 + 1 + 2 = 4. Four points
// on one circle give 0, so that Legalise does not flip them to and fro.
bool VyrPlanarTriangulation::IsInCircle(int a, int b, int c, int d) const {
  const auto from = [&](int point) {
    return std::pair(points_[point].x - points_[d].x, points_[point].y - points_[d].y);
  };
  const auto [ax, ay] = from(a);
  const auto [bx, by] = from(b);
  const auto [cx, cy] = from(c);
  return Wide(ax * ax + ay * ay) * (bx * cy - by * cx) + Wide(bx * bx + by * by) * (cx * ay - cy * ax) +
             Wide(cx * cx + cy * cy) * (ax * by - ay * bx) >
         0;
}

// The point must be a corner of the triangle: 2 is answered without a look.
int VyrPlanarTriangulation::FindCorner(int triangle, int point) const {
  const int* corners = triangles_[triangle].corners;
  return corners[0] == point ? 0 : corners[1] == point ? 1 : 2;
}

// Step 2 leads counterclockwise round the point. At the rim of the outer square it goes back to
// the first triangle and on clockwise with step 0. False once the round is complete.
bool VyrPlanarTriangulation::GoOn(Round& round) const {
  const auto getNext = [&](int triangle) {
    return triangles_[triangle].sides[(FindCorner(triangle, round.point) + round.step) % 3].neighbour;
  };
  round.triangle = getNext(round.triangle);
  if (round.triangle < 0 && round.step == 2) {
    round.step = 0;
    round.triangle = getNext(round.first);
  }
  return round.triangle >= 0 && round.triangle != round.first;
}

// Finds the triangle left of the way from one point to the other. As soon as either round is
// complete the side cannot exist, and triangle and side then mean nothing.
bool VyrPlanarTriangulation::FindSide(int from, int to, int& triangle, int& side) const {
  // Round both ends by turns: one point may have thousands of triangles, two beside each other hardly ever.
  const auto begin = [&](int point) { return Round{point, points_[point].triangle, points_[point].triangle}; };
  Round start = begin(from), end = begin(to);
  do {
    for (const Round& round : {start, end}) {
      triangle = round.triangle;
      side = (FindCorner(triangle, round.point) + (round.point == from ? 0 : 2)) % 3;
      const int* const corners = triangles_[triangle].corners;
      if (corners[side] == from && corners[(side + 1) % 3] == to) return true;
    }
  } while (GoOn(start) && GoOn(end));
  return false;
}

// For a taken place at is the corner there, for one on a side it is that side. The point must lie
// within the outer square, as beyond its sides there is no triangle to step into.
int VyrPlanarTriangulation::FindPlace(int point, int start, int& triangle, int& at) const {
  triangle = start;
  // The walk heads for the point; were it ever to go in circles, looking at all triangles still finds the place.
  const int limit = 3 * static_cast<int>(triangles_.size());
  for (int step = 0; step < 2 * limit; ++step) {
    const Triangle& here = triangles_[triangle];
    int turns[3], leave = -1;
    for (int k = 0; k < 3 && leave < 0; ++k) {
      // The side looked at first changes with each step, so that the walk does not prefer one way
      // out.
      const int i = (k + step) % 3;
      turns[i] = GetTurn(here.corners[i], here.corners[(i + 1) % 3], point);
      if (turns[i] < 0) leave = i;
    }
    if (leave < 0) {
      for (at = 0; at < 3; ++at) {
        // On both sides that meet at a corner means on the corner itself, so this comes before the
        // test for one side.
        if (turns[at] == 0 && turns[(at + 2) % 3] == 0) return kTaken;
      }
      for (at = 0; at < 3; ++at) {
        if (turns[at] == 0) return kOnSide;
      }
      return kFree;
    }
    // After the limit each triangle is visited for three steps: with 2 triangles the limit is 6,
    // and steps 6 to 8 lead to triangle 0.
    triangle = step < limit ? here.sides[leave].neighbour : (step - limit) / 3;
  }
  return kTaken;
}

// Writes a triangle and tells its neighbours and corners.
void VyrPlanarTriangulation::Set(int triangle, int a, int b, int c, const Triangle::Side& ab, const Triangle::Side& bc,
                                 const Triangle::Side& ca, int winding) {
  triangles_[triangle] = {{a, b, c}, {ab, bc, ca}, winding};
  for (int i = 0; i < 3; ++i) {
    const int from = triangles_[triangle].corners[i], to = triangles_[triangle].corners[(i + 1) % 3];
    points_[from].triangle = triangle;
    const int neighbour = triangles_[triangle].sides[i].neighbour;
    if (neighbour < 0) continue;
    // The neighbour is linked back by the shared side, which it runs the other way. Its isFixed
    // and passes are not touched; callers must hand matching values to both.
    for (int k = 0; k < 3; ++k) {
      Triangle& other = triangles_[neighbour];
      if (other.corners[k] == to && other.corners[(k + 1) % 3] == from) other.sides[k].neighbour = triangle;
    }
  }
  changed_.push_back(triangle);
}

void VyrPlanarTriangulation::SplitTriangle(int triangle, int point) {
  // A copy, as the resize may move the triangles and the first Set overwrites this one.
  const Triangle old = triangles_[triangle];
  const int second = static_cast<int>(triangles_.size()), third = second + 1;
  triangles_.resize(third + 1);
  const auto [a, b, c] = old.corners;
  Set(triangle, a, b, point, old.sides[0], {second, false, 0}, {third, false, 0}, old.winding);
  Set(second, b, c, point, old.sides[1], {third, false, 0}, {triangle, false, 0}, old.winding);
  Set(third, c, a, point, old.sides[2], {triangle, false, 0}, {second, false, 0}, old.winding);
  // In all three the new point is corner 2, so side 0 is the one opposite to it, and only these
  // can fail the circle test.
  Legalise({{triangle, 0}, {second, 0}, {third, 0}});
}

// The side needs a neighbour, since the triangles on both of its sides are halved. Again the new
// point becomes corner 2 of all four.
void VyrPlanarTriangulation::SplitSide(int triangle, int side, int point) {
  const Triangle old = triangles_[triangle];
  const int a = old.corners[side], b = old.corners[(side + 1) % 3], c = old.corners[(side + 2) % 3];
  const int other = old.sides[side].neighbour;
  const Triangle across = triangles_[other];
  int back = 0;
  while (across.corners[back] != b || across.corners[(back + 1) % 3] != a) ++back;
  const int d = across.corners[(back + 2) % 3];

  const int second = static_cast<int>(triangles_.size()), third = second + 1;
  triangles_.resize(third + 1);
  // Both halves inherit isFixed and passes, so a border cut by a point remains a border with the
  // same count.
  const auto half = [&](int neighbour, const Triangle::Side& whole) {
    return Triangle::Side{neighbour, whole.isFixed, whole.passes};
  };
  Set(triangle, c, a, point, old.sides[(side + 2) % 3], half(third, old.sides[side]), {second, false, 0}, old.winding);
  Set(second, b, c, point, old.sides[(side + 1) % 3], {triangle, false, 0}, half(other, old.sides[side]), old.winding);
  Set(other, d, b, point, across.sides[(back + 2) % 3], half(second, across.sides[back]), {third, false, 0},
      across.winding);
  Set(third, a, d, point, across.sides[(back + 1) % 3], {other, false, 0}, half(triangle, across.sides[back]),
      across.winding);
  Legalise({{triangle, 0}, {second, 0}, {other, 0}, {third, 0}});
}

// Puts the other diagonal into the two triangles at a side.
void VyrPlanarTriangulation::Flip(int triangle, int side) {
  const Triangle here = triangles_[triangle];
  const int other = here.sides[side].neighbour;
  const Triangle there = triangles_[other];
  const int a = here.corners[side], b = here.corners[(side + 1) % 3], p = here.corners[(side + 2) % 3];
  int back = 0;
  while (there.corners[back] != b || there.corners[(back + 1) % 3] != a) ++back;
  const int q = there.corners[(back + 2) % 3];
  // The shared side becomes the one from q to p, with no passes. It must have been free and the
  // quadrangle convex, or a border would vanish or triangles overlap.
  Set(triangle, a, q, p, there.sides[(back + 1) % 3], {other, false, 0}, here.sides[(side + 2) % 3], here.winding);
  Set(other, q, b, p, there.sides[(back + 2) % 3], here.sides[(side + 1) % 3], {triangle, false, 0}, here.winding);
}

bool VyrPlanarTriangulation::ChangeDiagonal(int triangle, int side) {
  const Triangle& here = triangles_[triangle];
  if (here.sides[side].isFixed) return false;
  const int a = here.corners[side], b = here.corners[(side + 1) % 3], p = here.corners[(side + 2) % 3];
  int other, back;
  FindSide(b, a, other, back);
  const int q = triangles_[other].corners[(back + 2) % 3];
  // Both ends of the old diagonal must lie strictly on opposite sides of the new one. With a
  // (0,0), b (2,0), p (1,1) and q (1,-1) the turns are -1 and 1, and it flips; with p (3,1) and q
  // (3,-1) both are -1, and it stays.
  if (GetTurn(p, q, a) * GetTurn(p, q, b) >= 0) return false;
  Flip(triangle, side);
  return true;
}

// Works off a stack of sides. An apex strictly inside the circle also means a convex quadrangle,
// so Flip needs no further test here.
void VyrPlanarTriangulation::Legalise(std::vector<std::pair<int, int>> sides) {
  while (!sides.empty()) {
    const auto [triangle, side] = sides.back();
    sides.pop_back();
    const Triangle& here = triangles_[triangle];
    if (here.sides[side].isFixed) continue;
    const int other = here.sides[side].neighbour;
    const Triangle& there = triangles_[other];
    int apex = 0;
    while (there.corners[apex] == here.corners[0] || there.corners[apex] == here.corners[1] ||
           there.corners[apex] == here.corners[2]) {
      ++apex;
    }
    if (!IsInCircle(here.corners[0], here.corners[1], here.corners[2], there.corners[apex])) continue;
    Flip(triangle, side);
    // The four outer sides of the quadrangle have new triangles beside them and must be tested
    // again; side 1 of the first and side 2 of the other are the new diagonal.
    for (int i : {0, 2}) sides.push_back({triangle, i});
    for (int i : {0, 1}) sides.push_back({other, i});
  }
}

// Answers the point itself, the older point at the same place, or -1 when it lies on a fixed side
// that may not be cut. The caller has already put it into points_, where the turns are read, and
// must take it out again in the last two cases.
int VyrPlanarTriangulation::Place(int point, int start, bool mayCutSegments) {
  int triangle, at;
  const int kind = FindPlace(point, start, triangle, at);
  last_ = triangle;
  if (kind == kTaken) return triangles_[triangle].corners[at];
  if (kind == kFree) {
    SplitTriangle(triangle, point);
  } else if (mayCutSegments || !triangles_[triangle].sides[at].isFixed) {
    SplitSide(triangle, at, point);
  } else {
    return -1;
  }
  return point;
}

int VyrPlanarTriangulation::AddPoint(int x, int y) {
  const int point = static_cast<int>(points_.size());
  points_.push_back({x, y, -1});
  const int placed = Place(point, last_, true);
  if (placed != point) points_.pop_back();
  return placed;
}

// Here a taken place gives -1 too, so a number answered is that of a new point.
int VyrPlanarTriangulation::AddInnerPoint(int x, int y, int triangle) {
  const int point = static_cast<int>(points_.size());
  points_.push_back({x, y, -1});
  if (Place(point, triangle, false) == point) return point;
  points_.pop_back();
  return -1;
}

// Passes count along the side as its own triangle runs it, and negative for the neighbour. A line
// that comes back the same way brings both to 0, yet the side stays fixed.
void VyrPlanarTriangulation::Fix(int triangle, int side, int passes) {
  Triangle& here = triangles_[triangle];
  here.sides[side].isFixed = true;
  here.sides[side].passes += passes;
  const int a = here.corners[side], b = here.corners[(side + 1) % 3];
  Triangle& there = triangles_[here.sides[side].neighbour];
  for (int k = 0; k < 3; ++k) {
    if (there.corners[k] != b || there.corners[(k + 1) % 3] != a) continue;
    there.sides[k].isFixed = true;
    there.sides[k].passes -= passes;
  }
}

// Goes from point to point along the line and moves from with it. On false, from is the last point
// reached, and triangle and side name the fixed side in the way, as Cross needs them.
bool VyrPlanarTriangulation::FixWay(int& from, int to, int passes, int& triangle, int& side) {
  while (from != to) {
    int through = to;
    if (!FindSide(from, to, triangle, side)) {
      if (!ClearWay(from, to, through, triangle, side)) return false;
      // ClearWay leaves other values in triangle and side, so the new side is looked up afresh.
      FindSide(from, through, triangle, side);
    }
    Fix(triangle, side, passes);
    from = through;
  }
  return true;
}

void VyrPlanarTriangulation::AddSegment(int from, int to, int passes) {
  int triangle, side;
  if (!FixWay(from, to, passes, triangle, side)) Cross(from, to, passes, triangle, side);
}

// With 0 passes the windings do not change. It ends at the first fixed side in its way, and what
// was fixed before that remains.
void VyrPlanarTriangulation::AddInnerSegment(int from, int to) {
  int triangle, side;
  FixWay(from, to, 0, triangle, side);
}

// Bends both sides to the place of the grid nearest to their crossing.
void VyrPlanarTriangulation::Cross(int from, int to, int passes, int triangle, int side) {
  Triangle& here = triangles_[triangle];
  const int p = here.corners[side], q = here.corners[(side + 1) % 3], others = here.sides[side].passes;
  Triangle& there = triangles_[here.sides[side].neighbour];
  for (int k = 0; k < 3; ++k) {
    if (there.corners[k] == q && there.corners[(k + 1) % 3] == p)
      there.sides[k].isFixed = false, there.sides[k].passes = 0;
  }
  // The old side must be free before its parts are laid again with their passes, or these would be
  // counted twice.
  here.sides[side].isFixed = false;
  here.sides[side].passes = 0;

  const Point &a = points_[from], &b = points_[to], &c = points_[p], &d = points_[q];
  // From (0,0) to (3,3) across the side from (0,3) to (3,0) this is -9 / -18 = 0.5; (1.5,1.5) is
  // rounded to (2,2). The places are read before AddPoint, which may move points_.
  const double along = static_cast<double>((c.x - a.x) * (d.y - c.y) - (c.y - a.y) * (d.x - c.x)) /
                       static_cast<double>((b.x - a.x) * (d.y - c.y) - (b.y - a.y) * (d.x - c.x));
  const int x = static_cast<int>(std::lround(std::lerp(1.0 * a.x, 1.0 * b.x, along)));
  const int y = static_cast<int>(std::lround(std::lerp(1.0 * a.y, 1.0 * b.y, along)));
  const int crossing = AddPoint(x, y);
  // A part whose ends have fallen together adds nothing. The bent parts may meet further fixed
  // sides, which are then crossed in turn.
  AddSegment(p, crossing, others);
  AddSegment(crossing, q, others);
  AddSegment(from, crossing, passes);
  AddSegment(crossing, to, passes);
}

void VyrPlanarTriangulation::GetPlace(int point, int& x, int& y) const {
  x = static_cast<int>(points_[point].x);
  y = static_cast<int>(points_[point].y);
}

bool VyrPlanarTriangulation::LeadsAlongSide(int from, int to, int& right, int& left) const {
  int triangle = points_[from].triangle;
  while (true) {
    const int corner = FindCorner(triangle, from);
    right = triangles_[triangle].corners[(corner + 1) % 3];
    left = triangles_[triangle].corners[(corner + 2) % 3];
    const int turn = GetTurn(from, to, right);
    const Point &a = points_[from], &b = points_[to], &c = points_[right];
    // A turn of 0 also holds for a point behind: from (0,0) to (4,0), (-2,0) gives the product -8
    // and is passed over, (1,0) gives 4.
    if (turn == 0 && (b.x - a.x) * (c.x - a.x) + (b.y - a.y) * (c.y - a.y) > 0) return true;
    if (turn < 0 && GetTurn(from, to, left) > 0) return false;
    triangle = triangles_[triangle].sides[(corner + 2) % 3].neighbour;
  }
}

// Makes a side from the first point to the next one on the line, which is answered in through and
// may come before the end. On false nothing has been flipped yet.
bool VyrPlanarTriangulation::ClearWay(int from, int to, int& through, int& triangle, int& side) {
  int right, left;
  if (LeadsAlongSide(from, to, right, left)) {
    through = right;
    return true;
  }
  Sides crossing;
  while (true) {
    FindSide(right, left, triangle, side);
    if (triangles_[triangle].sides[side].isFixed) return false;
    crossing.push_back({right, left});
    // The same side the other way round gives the triangle beyond it, whose third corner decides
    // which side the line crosses next.
    FindSide(left, right, triangle, side);
    const int next = triangles_[triangle].corners[(side + 2) % 3];
    const int turn = next == to ? 0 : GetTurn(from, to, next);
    if (turn == 0) {
      through = next;
      break;
    }
    (turn > 0 ? left : right) = next;
  }
  const Sides made = FlipAway(std::move(crossing), from, through);
  // The new side itself must stay, whatever its circle holds.
  FindSide(from, through, triangle, side);
  Fix(triangle, side, 0);
  for (const auto& [r, s] : made) {
    if (FindSide(r, s, triangle, side)) Legalise({{triangle, side}});
  }
  return true;
}

VyrPlanarTriangulation::Sides VyrPlanarTriangulation::FlipAway(Sides crossing, int from, int through) {
  Sides made;
  while (!crossing.empty()) {
    const auto [p, q] = crossing.front();
    crossing.pop_front();
    int triangle, side, other, back;
    FindSide(p, q, triangle, side);
    const int r = triangles_[triangle].corners[(side + 2) % 3];
    FindSide(q, p, other, back);
    const int s = triangles_[other].corners[(back + 2) % 3];
    // The side goes to the back of the queue; flips of its neighbours change the quadrangle until
    // it can be turned.
    if (GetTurn(r, s, p) * GetTurn(r, s, q) >= 0) {
      crossing.push_back({p, q});  // no convex quadrangle before others are gone
      continue;
    }
    Flip(triangle, side);
    const bool isStillCrossing = r != from && r != through && s != from && s != through &&
                                 GetTurn(from, through, r) * GetTurn(from, through, s) < 0;
    if (isStillCrossing) {
      crossing.push_back({r, s});
    } else {
      made.push_back({r, s});
    }
  }
  return made;
}

// Spreads from a corner of the outer square, which no line goes round. The result does not depend
// on the way taken as long as the lines are closed.
void VyrPlanarTriangulation::FindWindings() {
  std::vector<bool> isKnown(triangles_.size());
  std::vector<int> waiting = {points_[0].triangle};
  triangles_[waiting[0]].winding = 0;
  isKnown[waiting[0]] = true;
  while (!waiting.empty()) {
    const int triangle = waiting.back();
    waiting.pop_back();
    for (const Triangle::Side& side : triangles_[triangle].sides) {
      if (side.neighbour < 0 || isKnown[side.neighbour]) continue;
      isKnown[side.neighbour] = true;
      // Passes count for the triangle on the left, so one counterclockwise line has -1 seen from
      // outside, and inside becomes 0 - (-1) = 1.
      triangles_[side.neighbour].winding = triangles_[triangle].winding - side.passes;
      waiting.push_back(side.neighbour);
    }
  }
}

#pragma once
#include <cstdint>
#include <deque>
#include <utility>
#include <vector>

// Triangulation of points in a plane with sides that are forced, as near to Delaunay's as those allow. Places are whole
// numbers from 0 to kRange: all tests are exact, and no input makes it loop.
class VyrPlanarTriangulation {
public:
  static constexpr int kRange = 1 << 28;
  struct Triangle {
    int corners[3];  // counter-clockwise
    struct Side {    // from corner i to the next one
      int neighbour;
      bool isFixed;
      int passes;  // borders along this side, less those against it
    } sides[3];
    int winding;  // of the borders around the triangle
  };

  VyrPlanarTriangulation();

  // Answers the point's number, which is that of an earlier point in the same place.
  int AddPoint(int x, int y);
  // The same near a triangle, for refining: -1 when the place is taken or lies on a forced side.
  int AddInnerPoint(int x, int y, int triangle);
  // Forces the sides from one point to another. A border counts its passes, with the area to its left; what is no
  // border passes 0 times. Where an earlier forced side stands in the way, both get a new common point.
  void AddSegment(int from, int to, int passes);
  // Forces the sides from one point to another, for refining, up to where a forced side stands in the way.
  void AddInnerSegment(int from, int to);
  // Puts the other diagonal into the two triangles at a side, for refining: false where the side is forced or the two
  // make no convex quadrangle.
  bool ChangeDiagonal(int triangle, int side);
  // Gives all triangles their winding; from then on new ones have that of the triangles that they replace.
  void FindWindings();

  const std::vector<Triangle>& GetTriangles() const { return triangles_; }
  int GetNbPoints() const { return static_cast<int>(points_.size()); }
  void GetPlace(int point, int& x, int& y) const;
  // Triangles that were made or changed since the last call, some more than once.
  std::vector<int> TakeChanged() { return std::exchange(changed_, {}); }

private:
  struct Point {
    std::int64_t x, y;
    int triangle;  // one of those around it
  };
  enum { kFree, kOnSide, kTaken };

  int GetTurn(int a, int b, int c) const;
  bool IsInCircle(int a, int b, int c, int d) const;
  int FindCorner(int triangle, int point) const;
  // A walk round a point from triangle to triangle, on from the start the other way where the frame ends it.
  struct Round {
    int point, first, triangle, step = 2;
  };
  // False when all triangles were met.
  bool GoOn(Round& round) const;
  bool FindSide(int from, int to, int& triangle, int& side) const;
  // Position of a new point: its triangle, and the side or corner on which it lies.
  int FindPlace(int point, int start, int& triangle, int& at) const;

  void Set(int triangle, int a, int b, int c, const Triangle::Side& ab, const Triangle::Side& bc,
           const Triangle::Side& ca, int winding);
  int Place(int point, int start, bool mayCutSegments);
  void SplitTriangle(int triangle, int point);
  void SplitSide(int triangle, int side, int point);
  void Flip(int triangle, int side);
  void Legalise(std::vector<std::pair<int, int>> sides);
  void Fix(int triangle, int side, int passes);
  using Sides = std::deque<std::pair<int, int>>;
  // Whether a side at the start leads on the way, up to `right`; else the way leaves between the two.
  bool LeadsAlongSide(int from, int to, int& right, int& left) const;
  // Flips these away from between two points; answers the new ones.
  Sides FlipAway(Sides crossing, int from, int through);
  // Flips away all sides between the two points, or up to `through`, a point on the way. False when one of them is
  // fixed; it is then told.
  bool ClearWay(int from, int to, int& through, int& triangle, int& side);
  // Forces the sides up to where a forced one stands in the way: false then, with that side and the point before it.
  bool FixWay(int& from, int to, int passes, int& triangle, int& side);
  void Cross(int from, int to, int passes, int triangle, int side);

  std::vector<Point> points_;
  std::vector<Triangle> triangles_;
  std::vector<int> changed_;
  int last_ = 0;
};

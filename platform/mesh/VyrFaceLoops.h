#pragma once
#include <vector>

#include "VyrEdgeCuts.h"
#include "VyrMathVector2D.h"

// A point on the border of a face, laid into the parameter plane.
struct VyrFaceBorderPoint {
  VyrMathPoint2D uv;
  VyrMathPoint point;
  VyrVertex* vertex = nullptr;  // or the edge with its cut
  VyrEdge* edge = nullptr;
  int cut = 0;
  int freeDirection = 0;  // 1 or 2 at a pole: the parameter that may take any value there
  int seam = 0;           // above 0 where the face was cut open: points with the same number are one in space
};

// The borders of a face as lines in the parameter plane: continuous over the closed directions of the surface, all
// within one turn, with further points along the sides that are a single point in space.
class VyrFaceLoops {
public:
  struct Line {
    std::vector<VyrFaceBorderPoint> points;
    bool isBorder;          // a closed line around the face or a hole, else one that lies inside
    VyrMathVector2D turns;  // round the surface, from its end to its start; none once it was read
  };

  // False when an edge has no end, or a border goes round the surface and nothing can close it.
  bool Read(VyrFace* face, VyrEdgeCuts& cuts, const VyrTessSettings& settings);
  const std::vector<Line>& GetLines() const { return lines_; }

private:
  using Points = std::vector<VyrFaceBorderPoint>;
  // With the whole turns that join each edge to the one before it, where the face itself knows them.
  bool ReadDomain(VyrDomain* domain, const std::vector<VyrMathVector2D>& shifts, VyrEdgeCuts& cuts);
  // The points of one edge in the parameter plane, as its own p-curve gives them.
  bool ReadEdge(VyrEdge* edge, short sense, VyrEdgeCuts& cuts, Points& points) const;
  // Appends the next edge where the line ends: over a seam or along a pole.
  void Append(Points next, Points& line, VyrMathVector2D& turns, bool areTurnsKnown) const;
  bool Close(Points& line, VyrMathVector2D& turns) const;

  bool IsPole(const VyrFaceBorderPoint& end, const VyrMathPoint2D& start) const;
  bool IsOnPole(const VyrMathPoint2D& uv) const;
  void LeavePole(VyrFaceBorderPoint& end, const VyrFaceBorderPoint& next) const;
  VyrMathVector2D GetTurnsAround(const VyrMathPoint2D& end, const VyrMathPoint2D& start) const;
  int GetSenseAtPole(bool isAlongU, const VyrMathPoint2D& pole) const;
  VyrMathVector2D GetTurnsAtPole(const VyrMathVector2D& way, const VyrMathPoint2D& pole) const;
  void AppendPole(VyrMathPoint2D start, Points& line) const;
  VyrMathVector2D GetWholeTurns(const VyrMathVector2D& way) const;
  void BringTogether();
  void CloseTouches();

  VyrFace* face_ = nullptr;
  VyrSurface* surface_ = nullptr;
  double maxAngle_ = 0, resolution_ = 0;
  double periods_[2] = {0, 0};
  std::vector<Line> lines_;
};

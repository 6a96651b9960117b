#pragma once
#include <array>
#include <deque>
#include <vector>

#include "VyrFaceLoops.h"
#include "VyrPlanarTriangulation.h"
#include "VyrTessSettings.h"

class VyrSurDerivatives;

// Triangles of one face. Border nodes are the cuts of the edges; the sag, angle and step hold inside. All triangles are
// turned the way of the surface's normal. Both sides of a seam have nodes of their own, a pole is one node.
class VyrFaceMesher {
public:
  struct Node {
    VyrMathPoint point;
    std::vector<VyrMathPoint2D> uvs;  // one; at a pole one for each triangle there
    VyrVertex* vertex = nullptr;      // on the border either the vertex, or the edge with its cut
    VyrEdge* edge = nullptr;
    int cut = 0;
  };

  VyrFaceMesher(VyrFace* face, VyrEdgeCuts& cuts, const VyrTessSettings& settings);
  // False for a face that has no end, or no border in its parameter plane; nothing is then made.
  bool Run();

  const std::vector<Node>& GetNodes() const { return nodes_; }
  const std::vector<std::array<int, 3>>& GetTriangles() const { return triangles_; }

private:
  // A point of the triangulation with what the limits need to know.
  struct Place {
    VyrFaceBorderPoint at;
    VyrMathPoint onSurface;  // beside the point itself where that was fitted to another mesh
    VyrMathVector normal;    // null where there is none
  };
  struct Split {
    double excess = 0;  // how many times a limit is exceeded, 1 at the limit
    VyrMathPoint2D uv;
  };

  double GetChord(const VyrMathVector& first, const VyrMathVector& second, const VyrMathVector& normal, double length,
                  std::size_t spans) const;
  void ShortenLonger(const VyrSurDerivatives& d, const VyrMathVector& normal, double& chordU, double& chordV) const;
  void ChooseScale();
  void Triangulate();
  void FitSides(const std::vector<VyrFittingSides::Side>& sides);
  int AddFittingCorner(const VyrMathPoint& corner);
  void Refine();
  void Collect();

  int AddPlace(const VyrFaceBorderPoint& at);
  // -1 where there is no room for it.
  int AddInnerPlace(const VyrMathPoint2D& uv, int triangle);
  bool IsInside(int triangle) const { return triangulation_.GetTriangles()[triangle].winding != 0; }
  Split Judge(int triangle);
  bool IsFitting(const VyrPlanarTriangulation::Triangle& triangle) const;
  VyrMathPoint2D GetMiddle(const int corners[3]) const;
  double GetDistanceBeside(const VyrMathPoint2D& uv, const VyrMathPoint& point, const VyrMathPoint& place) const;
  Split JudgeSide(int a, int b);
  Split JudgeMiddle(const int corners[3]);
  int FindSideOfFold(const std::array<int, 3>& corners) const;
  bool OpenFoldAtPole(int triangle);
  void AppendChanged(std::deque<int>& waiting);
  bool IsTooNearToBorder(int triangle, const VyrMathPoint2D& uv) const;
  std::pair<int, int> ToGrid(const VyrMathPoint2D& uv) const;
  VyrMathPoint2D GetUVTowards(int place, const VyrMathPoint2D& other) const;
  int CountBreaks(const VyrMathPoint2D& a, const VyrMathPoint2D& b) const;
  double GetTurn(int a, int b, const VyrMathPoint2D& start, const VyrMathVector2D& way, double beside,
                 bool isBeyondHalf) const;
  double FindCrossedCrease(const VyrMathPoint2D& start, const VyrMathVector2D& way, double beside) const;

  VyrFace* face_;
  VyrSurface* surface_;
  VyrEdgeCuts& cuts_;
  const VyrTessSettings settings_;
  double resolution_;
  bool isPlane_, isRuled_ = false;  // ruled: straight along one parameter

  VyrFaceLoops loops_;
  VyrMathPoint2D origin_;
  double unitU_ = 1, unitV_ = 1;  // grid units for one unit of the parameter
  std::vector<double> breaks_[2];
  std::vector<double> creases_[2];  // those of them at which the normal jumps

  VyrPlanarTriangulation triangulation_;
  std::vector<Place> places_;  // by point of the triangulation
  bool isFitted_ = false;      // to another mesh
  std::vector<Node> nodes_;
  std::vector<std::array<int, 3>> triangles_;
};

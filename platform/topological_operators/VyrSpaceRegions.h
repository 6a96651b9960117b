#pragma once
#include <vector>

#include "VyrForward.h"
#include "VyrMathPoint.h"
#include "VyrMathVector.h"
#include "VyrMatterLocator.h"
#include "VyrSurParam.h"

// The regions of space that faces bound together. The faces share their edges, in any number and sense. Each connected
// skin of a region is told by the sides that look at it; a region with voids has several. A face with one region on
// both sides parts nothing.
class VyrSpaceRegions {
public:
  // Sense 1: the face's own normal looks into the region.
  struct Side {
    VyrFace* face;
    short sense;
  };
  using Skin = std::vector<Side>;

  explicit VyrSpaceRegions(const VyrListPtrVyrFace& faces);

  // In the order of their first faces.
  const std::vector<Skin>& GetSkins() const { return skins_; }
  // A point of the region close to a face that looks at it; false when none has an inner place.
  bool GetPointBeside(const Skin& skin, VyrMathPoint& point) const;

private:
  // A face where it leaves an edge, by its angle round the edge.
  struct Blade {
    int face;
    short side;    // the edge's in the face
    double angle;  // of the tangent plane
    const VyrSurface* surface;
    VyrSurParam at;
    VyrMathVector inwards, turn;  // square to the edge, and to both as the angle grows

    VyrMathPoint StepInside(double length) const;
  };
  static bool CurvesBefore(const Blade& a, const Blade& b, double reach);
  // Faces that leave in one direction are told apart within the reach.
  void JoinAround(std::vector<Blade>& blades, double reach);
  static bool GetPointInThinRegion(const Skin& skin, VyrMathPoint& point);
  int FindRoot(int side);
  static int GetSide(int face, int sense) { return 2 * face + (sense == 1 ? 0 : 1); }

  std::vector<int> parents_;
  std::vector<Skin> skins_;
  VyrMatterLocator all_;
};

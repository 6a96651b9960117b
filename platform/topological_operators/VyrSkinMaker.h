#pragma once
#include <map>
#include <vector>

#include "VyrCrvLimits.h"
#include "VyrErrors.h"
#include "VyrForward.h"
#include "VyrMathPoint.h"
#include "VyrSpatialHashTable.h"
#include "VyrSurLimits.h"

// Part of a curve, and 1 or -1 for the sense in which it is run.
struct VyrCurvePart {
  VyrCurve* curve;
  VyrCrvLimits limits;
  short sense = 1;

  VyrMathPoint GetEnd(bool last) const;
};

// Parts from arrays of n entries. Null limits mean the curves' own, null orientations all 1.
template <class Curve>
std::vector<VyrCurvePart> VyrMakeCurveParts(int n, Curve* const* curves, const VyrCrvLimits* limits = nullptr,
                                            const short* orientations = nullptr) {
  std::vector<VyrCurvePart> parts;
  for (int i = 0; i < n; ++i) {
    if (!curves[i]) throw VyrTopOpInError("TopOpInNull");
    const short sense = orientations && orientations[i] < 0 ? -1 : 1;
    parts.push_back({curves[i], limits ? limits[i] : curves[i]->GetLimits(), sense});
  }
  return parts;
}

void VyrWriteCurveParts(VyrKroStream& stream, const std::vector<VyrCurvePart>& parts);

// An edge along the part, with its two vertices. An edge curve is used as it stands, any other is wrapped.
VyrEdge* VyrMakeEdge(VyrBody* into, const VyrCurvePart& part, VyrVertex* start, VyrVertex* end);

// Puts a shell together from faces that are given by their borders in the parameter planes. Sides that run through the
// same places become one edge, corners within the tolerance one vertex.
class VyrSkinMaker {
public:
  using Border = std::vector<VyrCurvePart>;

  VyrSkinMaker(VyrBody* into, double tolerance) : into_(into), tolerance_(tolerance), vertices_(tolerance) {}

  // The whole rectangle. A closed direction that it spans is cut at its start and middle, so that no face is closed on
  // itself; a pole or apex is a vertex without edge. Each hole goes to the face that it begins in.
  void AddSurface(VyrSurface* surface, const VyrSurLimits& limits, const std::vector<Border>& holes = {});
  // The outer border comes first. One that has the face on its wrong side is turned round; one that does not hold
  // together throws.
  void AddFace(VyrSurface* surface, std::vector<Border> borders);
  VyrShell* MakeShell();

  // The curve that a new edge got first.
  VyrCurve* GetSource(const VyrCell* edge) const;

private:
  struct Side {
    VyrVertex *start, *end;
    VyrMathPoint middle;
    VyrListPtrVyrCurve curves;
    std::vector<VyrCrvLimits> limits;
    std::vector<short> senses;
    VyrEdge* edge = nullptr;
  };
  struct Use {
    int side;
    short sense;
    VyrCurve* curve;
  };
  struct Face {
    VyrSurface* surface;
    std::vector<std::vector<Use>> loops;
  };

  VyrVertex* RequireVertex(const VyrMathPoint& point);
  Use AddSide(const VyrCurvePart& part);
  static void TurnTowardsFace(const VyrSurface* surface, Border& border, bool isOuter);
  void CheckChain(const Border& border) const;
  void MakeEdge(Side& side) const;
  VyrFace* MakeFace(const Face& face) const;

  VyrBody* into_;
  double tolerance_;
  VyrSpatialHashTable<VyrVertex> vertices_;
  std::vector<Side> sides_;
  std::map<std::pair<unsigned, unsigned>, std::vector<int>> sidesBetween_;  // by the tags of their vertices
  std::vector<Face> faces_;
};

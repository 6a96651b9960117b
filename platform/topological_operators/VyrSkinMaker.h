#pragma once
#include <map>
#include <unordered_map>
#include <vector>

#include "VyrCurvePart.h"
#include "VyrFaceArrangement.h"
#include "VyrSpatialHashTable.h"
#include "VyrSurLimits.h"

// Puts a shell together from faces that are given by their borders in the parameter planes. Sides that run through the
// same places become one edge, corners within the tolerance one vertex.
class VyrSkinMaker {
public:
  using Border = std::vector<VyrCurvePart>;

  VyrSkinMaker(VyrBody* into, double tolerance) : into_(into), tolerance_(tolerance), vertices_(tolerance) {}

  // The whole rectangle. A closed direction that it spans is cut at its start and middle, so that no face is closed on
  // itself; a pole or apex is a vertex without edge. Limits that the surface cannot fill throw, and so does a hole that
  // leaves them.
  void AddSurface(VyrSurface* surface, const VyrSurLimits& limits, const std::vector<Border>& holes = {});
  // The outer border comes first. One that has the face on its wrong side is turned round; one that does not hold
  // together throws. A face that reaches all round a closed surface is cut like a whole one. It may have a ring as its
  // outer border, and another one among the others.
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
    std::vector<Use> cuts;
  };

  void AddHoledSurface(VyrSurface* surface, const VyrSurLimits& limits, const bool closes[2],
                       const std::vector<Border>& holes);
  Border DrawSides(VyrSurface* surface, const VyrSurLimits& limits, const std::vector<int>& sides) const;
  // Turned, with parts that edges can be made from. Holes come after the outer borders.
  void Settle(const VyrSurface* surface, std::vector<Border>& borders, std::size_t outer) const;
  void AddSides(VyrSurface* surface, const std::vector<Border>& borders, const Border& cuts = {});
  VyrVertex* RequireVertex(const VyrMathPoint& point);
  Use AddSide(const VyrCurvePart& part);
  void TurnTowardsFace(const VyrSurface* surface, std::vector<Border>& borders, std::size_t outer) const;
  void CheckChain(const Border& border) const;
  void MakeEdge(Side& side) const;
  VyrFace* MakeFace(const Face& face) const;
  std::vector<VyrFaceArrangement::Region> FindPieces(const Face& face) const;

  VyrBody* into_;
  double tolerance_;
  VyrSpatialHashTable<VyrVertex> vertices_;
  std::vector<Side> sides_;
  std::map<std::pair<unsigned, unsigned>, std::vector<int>> sidesBetween_;  // by the tags of their vertices
  std::vector<Face> faces_;
  std::unordered_map<const VyrCell*, VyrCurve*> sources_;
};

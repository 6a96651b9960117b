#pragma once
#include <unordered_map>
#include <vector>

#include "VyrForward.h"
#include "VyrMathPoint.h"

// Where triangles of another body stand for cylinders and cones of an exact body. Its mesh takes over their corners
// there, and sides that leave the surface by little more than the sag: two meshes of one surface, each with corners of
// its own, cross again and again at flat angles.
class VyrFittingSides {
public:
  VyrFittingSides(const VyrBody& exact, const VyrBody& triangles, double sag);

  // Parameters on its curve, in rising order.
  const std::vector<double>& GetCuts(const VyrEdge* edge) const;
  // Both ends of a corner by itself are one.
  struct Side {
    VyrMathPoint start, end;
  };
  // What lies in the face, up to its border.
  const std::vector<Side>& GetSides(const VyrFace* face) const;
  // Chords between what was taken over may be as far from their curve.
  double GetRoom() const { return room_; }

private:
  class Reader;

  double room_;
  std::unordered_map<const VyrEdge*, std::vector<double>> cuts_;
  std::unordered_map<const VyrFace*, std::vector<Side>> sides_;
};

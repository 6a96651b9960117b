#pragma once
#include <vector>

#include "VyrTopHealForward.h"

// How two faces meet along an edge: the distance between their borders, split into the part along the surfaces and the
// part along the normals.
struct ConnectionGaps {
  // A face with the edge's curve on it. Side 1: the face lies to the left of that curve, seen against the normal of its
  // surface.
  struct Side {
    VyrFace* face = nullptr;
    VyrPCurve* pcurve = nullptr;
    short side = 1;
  };
  // Of the two faces; the same face twice stands for the two sides of a seam. False when a curve is missing.
  static bool GetSides(const VyrEdge& edge, VyrFace* const (&faces)[2], Side (&sides)[2]);

  ConnectionGaps(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrEdge& edge,
                 const Side (&sides)[2], bool isSmooth, bool optimalSampling);

  double GetTangent() const;
  double GetNormal() const;
  double GetGap() const;
  void Write(VyrKroOutput& out) const;

  // One entry for a smooth edge, one for each side of a sharp one. The first two are signed across the edge.
  std::vector<double> greatest, least, normals;
  // Between the two ends of the borders.
  double start = 0.0, end = 0.0;
};

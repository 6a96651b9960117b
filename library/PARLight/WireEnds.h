#pragma once
#include "VyrDomain.h"
#include "VyrMathPoint.h"
#include "VyrMathVector.h"
#include "VyrVertex.h"

// Start and end of a wire with the tangents there; none of a closed one.
struct WireEnds {
  VyrVertex* vertices[2] = {nullptr, nullptr};
  VyrMathVector tangents[2];

  explicit WireEnds(const VyrDomain* domain) {
    if (domain) domain->GetExtremities(vertices[0], vertices[1], &tangents[0], &tangents[1]);
  }
  static bool AreNear(const VyrVertex* a, const VyrVertex* b, double resolution) {
    return a && b && a->GetPoint() && b->GetPoint() && a->GetMathPoint().DistanceTo(b->GetMathPoint()) < resolution;
  }
};

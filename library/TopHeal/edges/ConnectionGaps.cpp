/*
 * Measures how well two faces fit together along an edge. GetSides first collects for each face
 * its p-curve and a sign for its side; the constructor hands both sides to a connect checker, runs
 * it and copies the gaps out, so the checker is gone when the getters are called. The getters then
 * reduce the stored values to a single tangent, normal or combined gap.
 */
#include "ConnectionGaps.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VyrConnectCheckerInterfaceOfSurfaces.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"

bool ConnectionGaps::GetSides(const VyrEdge& edge, VyrFace* const (&faces)[2], Side (&sides)[2]) {
  // On a seam both sides are the same face, which cannot tell them apart, so they get 1 and -1 by
  // their place.
  const bool isSeam = faces[0] == faces[1];
  for (int i = 0; i < 2; ++i) {
    const short sideInFace = isSeam ? short(i == 0 ? 1 : -1) : edge.GetSideInFace(faces[i]);
    short sense = 1, orientation = 1;
    faces[i]->GetSurface(&orientation);
    sides[i].face = faces[i];
    sides[i].pcurve = edge.GetPCurve(faces[i], sideInFace, &sense);
    sides[i].side = sideInFace * sense * orientation;
    // After false the array is filled only in part and must not be used.
    if (VyrIsMissing({sides[i].pcurve})) return false;
  }
  return true;
}

ConnectionGaps::ConnectionGaps(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrEdge& edge,
                               const Side (&sides)[2], bool isSmooth, bool optimalSampling) {
  VyrPointOnEdgeCurve *first = nullptr, *last = nullptr;
  edge.GetEndPoints(first, last);
  VyrSurLimits limits[2];
  for (int i = 0; i < 2; ++i) sides[i].face->GetParamLimits(limits[i]);
  const std::unique_ptr<VyrConnectCheckerInterfaceOfSurfaces> checker(VyrCreateConnectChecker(
      factory, configuration, edge.GetCurve(), sides[0].face->GetSurface(), sides[1].face->GetSurface(), limits[0],
      limits[1], first, last, sides[0].pcurve, sides[1].pcurve, sides[0].side, sides[1].side, isSmooth));
  if (optimalSampling) checker->SetOptimalSamplingMode();
  checker->Run();
  // A smooth connection is read at index 0 alone, any other at 1 and 2, so the vectors hold one
  // entry or two.
  for (int i = isSmooth ? 0 : 1; i <= (isSmooth ? 0 : 2); ++i) {
    greatest.push_back(checker->GetMaxTgtGap(i));
    least.push_back(checker->GetMinTgtGap(i));
    normals.push_back(checker->GetMaxNoGap(i));
  }
  checker->GetSnapping(start, end);
}

double ConnectionGaps::GetTangent() const {
  double gap = 0.0;
  for (const double value : greatest) gap = std::max(gap, value);
  // The least gap may be negative, so its size counts: greatest 0.02 and least -0.05 give 0.05.
  for (const double value : least) gap = std::max(gap, std::abs(value));
  return gap;
}

double ConnectionGaps::GetNormal() const {
  // Dereferencing needs an entry, and the constructor stores at least one.
  return *std::max_element(normals.begin(), normals.end());
}

double ConnectionGaps::GetGap() const {
  return std::hypot(GetTangent(), GetNormal());
}

void ConnectionGaps::Write(VyrKroOutput& out) const {
  for (std::size_t i = 0; i < normals.size(); ++i) {
    const char* const number = normals.size() == 1 ? "" : i == 0 ? "1" : "2";
    out << " TgtGapMax" << number << " = " << greatest[i] << " TgtGapMin" << number << " = " << least[i] << " NorGapMax"
        << number << " = " << normals[i];
  }
}

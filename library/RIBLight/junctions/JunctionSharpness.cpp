/*
 * Decides whether two edges that meet at a vertex of a body continue each other smoothly. The
 * vertex is asked first, and its answer stands if it is smooth. Otherwise the cells around the
 * vertex are walked, and the edges still count as smooth if both are met and no other edge on the
 * walk is sharp. A distance overload without a configuration is forwarded from here as well.
 */
#include "JunctionSharpness.h"

#include "RibCodes.h"
#include "TopoUtilitiesForLight.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCrvLimits.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrMathConstants.h"
#include "VyrShell.h"
#include "VyrTolerance.h"
#include "VyrTopData.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"
#include "VyrVertexIterator.h"

unsigned char VyrTopRibDistanceMin(VyrGeoFactory* factory, const VyrMathPoint& point, VyrCurve* curve,
                                   VyrCrvParam& parameter, const VyrCrvLimits* limits, double* distance) {
  return VyrTopRibDistanceMin(factory, nullptr, point, curve, parameter, limits, distance);
}

namespace {

// Every face is left smoothly on the way between the two edges.
bool IsSmooth(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrShell* shell, VyrBody* body) {
  VyrFace* faces[2];
  VyrTopTools::GetBnddFacesOnShell(edge, shell, body, faces, 2);
  // An edge without two faces in this shell has no sharpness to measure, so it does not stop the
  // walk.
  if (!faces[0] || !faces[1]) return true;
  VyrTopSharpness sharpness;
  TopologicalBasic::GetGlobalSharpness(configuration, edge, faces[0], faces[1], sharpness, nullptr, shell);
  return sharpness.sharpness == kSmooth;
}
}  // namespace

short VyrTopRibEvalSharpness(VyrSoftwareConfiguration* configuration, VyrEdge* edge1, VyrVertex* vertex, VyrEdge* edge2,
                             VyrBody* body, int& side) {
  // 0 means that nothing could be decided, here or when no iterator can be made.
  if (VyrIsMissing({vertex, edge1, edge2, body})) return 0;
  const double tolerance = vertex->GetTolerance().GetSharpnessAngle();
  double angle = 0;
  const auto state = static_cast<short>(vertex->GetContinuity(edge1, edge2, tolerance, &angle, &side));
  if (state == kSmooth) return state;
  // From this level on, an angle within the tolerance of pi keeps the vertex's own answer and
  // skips the walk.
  if (std::abs(angle - VyrPI) < tolerance && VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R16SP2)) {
    return state;
  }

  // Declared before the iterator that receives its address, so that it is destroyed after it.
  VyrTopData data(configuration);
  const std::unique_ptr<VyrVertexIterator> around(CreateRadialIterator(vertex, body, &data));
  if (!around) return 0;
  // 2 marks an edge that has not been met yet.
  short side1 = 2, side2 = 2, atCell = 2;
  bool isStopped = false;
  VyrDomain* domain = nullptr;
  while (VyrCell* const cell = isStopped ? nullptr : around->Next(&domain, &atCell)) {
    auto* const edge = VyrAs<VyrEdge>(cell);
    auto* const shell = VyrAs<VyrShell>(domain);
    if (!edge || !shell) continue;
    if (edge == edge1) {
      side1 = atCell;
    } else if (edge == edge2) {
      side2 = atCell;
    } else {
      isStopped = !IsSmooth(configuration, edge, shell, body);
    }
  }
  const bool areMet = side1 != 2 && side2 != 2;
  // Replaces the side given by the vertex: equal sides give -1, different ones 1. If either edge
  // was not met, the vertex's value stays.
  if (areMet) side = side1 == side2 ? -1 : 1;
  return areMet && !isStopped ? kSmooth : kSharp;
}

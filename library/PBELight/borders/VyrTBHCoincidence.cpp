/*
 * Describes how two edges coincide on their curves. SetSide has to fill side 1 and side 2 first,
 * because ComputeSigns and ReachNearEnds read both.
 */
#include "VyrTBHCoincidence.h"

#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrTBHUtilities.h"

VyrCrvParam VyrTBHCoincidence::Side::GetParamOfEnd(int end) const {
  VyrCrvParam params[2];
  edge->GetEndParams(params[0], params[1]);
  return edge->GetCurve()->ConvertParam(params[end], curve);
}

void VyrTBHCoincidence::SetSide(int side, VyrEdge* edge, VyrCurve* curve, const VyrCrvLimits& limits, bool reachesStart,
                                bool reachesEnd) {
  short orientation = 1;
  const VyrEdgeCurve* const edgeCurve = edge->GetCurve(&orientation);
  // A curve other than the edge's own may run against it; -1 on -1 gives 1.
  if (curve != edgeCurve) orientation = static_cast<short>(orientation * edgeCurve->GetOrientation(curve));
  sides[side - 1] = {edge, curve, orientation, limits, {reachesStart, reachesEnd}};
}

int VyrTBHCoincidence::ComputeSigns(short curveSense) {
  return sense = static_cast<short>(curveSense * sides[0].sense * sides[1].sense);
}

void VyrTBHCoincidence::ReachNearEnds(double distance) {
  for (Side& side : sides) {
    for (const int end : {0, 1}) {
      // Flags are only ever raised here: an end already reached stays so, without evaluating
      // points.
      side.reaches[end] = side.reaches[end] || VyrTBHUtilities::ArePointsConfused(
                                                   side.GetLimit(end), side.GetParamOfEnd(end), side.curve, distance);
    }
  }
}

#pragma once
#include "VyrForward.h"
#include "VyrKroUseCounted.h"
#include "VyrRawColl.h"

// One branch of a parallel; support 0 is the guide, 1 the surface. Holds a use on its curves and outlives the operator.
class VyrConnectSolution : public VyrKroUseCounted {
public:
  VYR_META_CLASS(VyrConnectSolution, VyrKroUseCounted)

  // The input: curve, point or surface.
  VyrGeometry* GetGeometry(int support) const;
  // Edge curve with a p-curve on the surface, limited to the solution, or a point; its parameter rises with the
  // guide's.
  VyrGeometry* GetTrack(int support) const;
  short GetOrientation(int support) const;
  // Start at the guide's low end; the ends of guide and track match in pairs.
  void GetEndParams(int support, VyrCrvParam& start, VyrCrvParam& end) const;
  // Matching parameter, along the whole solution and both ways.
  void ReportParam(int from, const VyrCrvParam& param, int to, VyrCrvParam& out) const;
  // Moves one end of the track, with a tangent there when given; the rest follows smoothly.
  void DeformEnd(const VyrCrvParam& end, const VyrSurParam& newEnd, const VyrMathVector2D* tangent, int side);
  int GetNumberOfPieces() const;
  // Two lists of equal size for the curve on the surface; equal first values mark a suspect orientation.
  int GetParamLists(VyrRawColldouble& first, VyrRawColldouble& second) const;
  // Numbers, from 1, of the places where the solution begins and ends; two that were cut apart share one.
  void GetCuttingIndexes(int& start, int& end) const;
};

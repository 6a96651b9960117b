/*
 * Builds an edge on a face from two points and hangs it in the face as a loop of its own. The
 * points become surface parameters, a line between these carries the edge curve, and a vertex is
 * set at each end before the loop takes the edge.
 */
#include "InnerEdge.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrGeoFactoryProtected.h"
#include "VyrLoop.h"
#include "VyrPLine.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSimCurve.h"
#include "VyrSurParam.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

VyrEdge* AddInnerEdge(VyrBody* body, VyrFace* face, const VyrMathPoint& from, const VyrMathPoint& to) {
  VyrGeoFactory* const factory = body->GetFactory();
  VyrSurParam ends[2];
  face->GetSurface()->GetParam(from, ends[0]);
  face->GetSurface()->GetParam(to, ends[1]);
  // Straight in the parameters of the surface, so on a curved surface the edge bends with it.
  VyrPLine* const line = factory->CreatePLine(face->GetSurface(), ends[0], ends[1]);
  VyrEdgeCurve* const curve =
      VyrGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateSimCurve(line, nullptr);
  VyrEdge* const edge = body->CreateEdge(curve, 1);
  for (const int end : {0, 1}) {
    VyrPointOnEdgeCurve* const point = factory->CreatePointOnEdgeCurve(
        curve, line, end == 0 ? line->GetLimits().GetLow() : line->GetLimits().GetHigh());
    VyrVertex* const vertex = body->CreateVertex();
    vertex->JoinPoint(point);
    edge->SetVertex(vertex, end == 0 ? 1 : -1, point);
  }
  // Location 2 sets this loop apart from the first and further loops that PatchBody makes with 1
  // and -1.
  VyrLoop* const loop = body->CreateLoop(2);
  loop->AddCell(edge, 1, 0, line);
  face->AddDomain(loop, 2);
  return edge;
}

/*
 * Measures convexity at a vertex between two edges of a face and along an edge from the face's
 * curvature, and collects the edges common to two sets of faces with their sharpness. The vertex
 * test works on unit directions taken from the cells at the vertex; its High form first finds the
 * two edges in the face's border. The edge test samples the curvature at several parameters and
 * keeps a sign only when the samples agree. Signs are 1, -1 or 0 within the limit.
 */
#include "Convexity.h"

#include <functional>
#include <memory>

#include "EvalAndDebug.h"
#include "TopoErrors.h"
#include "TopoUtilitiesForLight.h"
#include "TopologicalBasic.h"
#include "VyrAssocTable.h"
#include "VyrBorderIterator.h"
#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrLoop.h"
#include "VyrMathDirection.h"
#include "VyrMathPoint.h"
#include "VyrShell.h"
#include "VyrTolerance.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"

namespace {

short SignBeyond(double value, double limit) {
  return value > limit ? 1 : value < -limit ? -1 : 0;
}

// Length between the ends against the gap of the vertex.
bool IsLostInGap(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, const VyrEdge* edge, double resolution) {
  // This is the straight distance between the end points. With a resolution of 0.001 and a length
  // of 0.0015, the edge is lost once the gap exceeds 0.0005; from a length of 0.002 on the gap is
  // not computed.
  const double length = edge->GetStartVertex()->GetMathPoint().DistanceTo(edge->GetEndVertex()->GetMathPoint());
  if (length >= 2.0 * resolution) return false;
  double gap = 0.0;
  ComputeGapOnVertex(configuration, vertex, nullptr, gap, nullptr, nullptr);
  return 3.0 * gap > length;
}

bool HasEnds(const VyrEdge* edge) {
  return edge && edge->GetStartVertex() && edge->GetEndVertex();
}

// Gives a unit direction, reversed on request. A null cell or a failed evaluation throws, so
// callers need not test the result.
VyrMathVector EvalDirection(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrCell* cell, bool turn) {
  VyrMathVector direction;
  if (!cell || !EvalOnCell(configuration, vertex, cell, cell, kEvalDirection, nullptr, &direction, 1)) {
    throw QuillonInternalError(QuillonFault::BadState);
  }
  return VyrMathDirection(turn ? -direction : direction);
}

void Visit(const VyrListPtrVyrFace& faces, const std::function<void(VyrFace*, VyrEdge*)>& visit) {
  for (VyrFace* face : faces) {
    const std::unique_ptr<VyrBorderIterator> border(face ? face->CreateBorderIterator() : nullptr);
    while (VyrCell* cell = border ? border->Next() : nullptr) visit(face, static_cast<VyrEdge*>(cell));
  }
}

}  // namespace

short ComputeVertexConvexityInFace(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrEdge* edge1,
                                   VyrEdge* edge2, VyrLoop* loop, VyrFace* face, bool& degenerate, bool orderEdges) {
  // Below this level the flag starts as true and stays so, even for a clear turn.
  degenerate = !VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R20SP2);
  if (!vertex || !edge1 || !loop || !face) return Missing();
  if (VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R19SP6)) {
    if (!HasEnds(edge1) || !HasEnds(edge2)) return Missing();
    const double resolution = edge1->GetTolerance().GetResolution();
    if (IsLostInGap(configuration, vertex, edge1, resolution)) {
      degenerate = true;
      return 0;
    }
    if (IsLostInGap(configuration, vertex, edge2, resolution)) return 0;
  }
  if (orderEdges) {
    // The first edge arrives at the vertex in the face's sense, the second leaves it.
    const short side = edge1->GetSideInFace(face);
    // The edge leaves when it starts at the vertex and runs with the face, or ends there and runs
    // against it.
    const bool leaves =
        (edge1->GetStartVertex() == vertex && side == 1) || (edge1->GetEndVertex() == vertex && side == -1);
    if (leaves) std::swap(edge1, edge2);
  }
  const VyrMathVector normal = EvalDirection(configuration, vertex, face, false);
  // Below the R19SP6 level the second edge has not been tested, and the exchange above may have
  // put it first. The null tests keep these lines from reading it, and EvalDirection then throws.
  const VyrMathVector arriving =
      EvalDirection(configuration, vertex, edge1, edge1 && edge1->GetStartVertex() == vertex);
  const VyrMathVector leaving = EvalDirection(configuration, vertex, edge2, edge2 && edge2->GetEndVertex() == vertex);
  const double limit = std::sin(VyrGetDefaultTolerance().GetSharpnessAngle());
  // This is the sine of the turn as seen along the normal. With normal z, arriving along x and
  // leaving along y it is 1; leaving along -y gives -1.
  double turn = (arriving ^ leaving) * normal;
  if (std::abs(turn) < limit) {
    // A small sine means straight on or straight back. Straight on gives a back of -1 and ends as
    // 0; straight back gives 1, so the result is 1 and the corner is marked degenerate.
    const double back = -(leaving * arriving);
    turn = back > 1.0 - limit ? back : 0.0;
    if (turn != 0.0) degenerate = true;
  }
  return SignBeyond(turn, limit);
}

short ComputeVertexConvexityInFaceHigh(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrVertex* vertex,
                                       VyrFace* face, bool& degenerate) {
  const std::unique_ptr<VyrBorderIterator> border(body && vertex && face ? face->CreateBorderIterator() : nullptr);
  if (!border) return Missing();
  VyrListPtrVyrEdge edges;
  VyrDomain *loop = nullptr, *holder = nullptr;
  while (VyrCell* cell = border->Next(nullptr, &holder)) {
    auto* edge = static_cast<VyrEdge*>(cell);
    if (edge->GetStartVertex() != vertex && edge->GetEndVertex() != vertex) continue;
    // The cast to VyrLoop below depends on this test of the holder's type.
    if (!holder || !holder->IsATypeOf(VyrLoop::kTypeId)) return Missing();
    edges.Append(edge);
    loop = holder;
  }
  if (edges.Size() < 2) return Missing();
  // The order in which the border yields the two edges need not be right, since the last argument
  // has them put in order. Further edges at the vertex are ignored.
  return ComputeVertexConvexityInFace(configuration, vertex, edges[2], edges[1], static_cast<VyrLoop*>(loop), face,
                                      degenerate, true);
}

void EvalConvexityOnFace(VyrSoftwareConfiguration* configuration, const VyrCrvParam& parameter, VyrEdge* edge,
                         VyrFace* face, short& convexity, VyrShell* shell) {
  convexity = 0;
  bool isGood = false;
  double curvature = VyrTopTools::EvalTransversalCurvature(configuration, parameter, edge, face, isGood);
  if (!isGood) return;
  short side = 1;
  // A face that the shell uses with side -1 is seen from its other side, which reverses the sign
  // of the curvature.
  if (shell && shell->Owns(face, &side) && side == -1) curvature = -curvature;
  const VyrTolerance& tolerance = edge->GetTolerance();
  convexity = SignBeyond(curvature, tolerance.GetThreshold() / tolerance.GetScale());
}

void EvalGlobalConvexityOnFace(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrFace* face, short& convexity,
                               VyrShell* shell) {
  convexity = 0;
  if (VyrIsMissing({edge})) return;
  VyrCrvParam start, end, at;
  edge->GetEndParams(start, end);
  EvalConvexityOnFace(configuration, start, edge, face, convexity, shell);
  // With the start this makes five samples, at 0, 0.25, 0.5, 0.75 and 1 of the range. One
  // differing sign gives 0 and ends the loop.
  for (int i = 1; i <= 4 && convexity != 0; ++i) {
    at.SetParam(0.25 * i, start, end);
    short here = 0;
    EvalConvexityOnFace(configuration, at, edge, face, here, shell);
    if (here != convexity) convexity = 0;
  }
}

VyrTopSharpness GetCommonEdgesAndSharpnesses(VyrSoftwareConfiguration* configuration, VyrBody*, VyrShell* shell,
                                             VyrListPtrVyrFace& faces1, VyrListPtrVyrFace& faces2,
                                             VyrListPtrVyrEdge* commonEdges, VyrRawCollPV* sharpnesses) {
  VyrAssocTable<VyrFace*> firstFaces;
  Visit(faces1, [&](VyrFace* face, VyrEdge* edge) { firstFaces.Insert(edge, face); });
  VyrTopSharpness common;
  bool isFirst = true;
  Visit(faces2, [&](VyrFace* face, VyrEdge* edge) {
    VyrFace** other = firstFaces.Find(edge);
    if (!other) return;
    VyrTopSharpness own;
    TopologicalBasic::GetGlobalSharpness(configuration, edge, *other, face, own, nullptr, shell);
    // The first common edge sets the values and later ones can only clear them: sharpnesses 1, 2,
    // 1 end as 0. Without a common edge the default value is returned.
    if (isFirst) common = own;
    if (common.sharpness != own.sharpness) common.sharpness = 0;
    if (common.convexity != own.convexity) common.convexity = 0;
    isFirst = false;
    if (commonEdges) commonEdges->Append(edge);
    // The entries are made with new and not deleted here, so they pass to the caller. When both
    // lists are given, they grow in step, one entry for each edge appended.
    if (sharpnesses) sharpnesses->Append(new VyrTopSharpness(own));
  });
  return common;
}

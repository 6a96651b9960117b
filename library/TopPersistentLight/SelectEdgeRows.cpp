/*
 * Grows a selection of sharp edges by walking from edge to edge across faces. Run takes the inputs
 * in turn, and SpreadFrom walks breadth first from one of them: an edge leads to its two faces, a
 * face to the straight edges parallel to that edge, and those that pass the likeness test join the
 * queue. Sharp edges go into selected_, the caller's table, which the walks share, so a later walk
 * neither starts from nor enters what an earlier one selected. Faces are crossed in their order in
 * the body.
 */
#include "SelectEdgeRows.h"

#include "VyrBody.h"
#include "VyrCrvParam.h"
#include "VyrCurveAffineSupport.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGMMorphantUtilities.h"
#include "VyrGMTopoUtilities.h"
#include "VyrGeoFactory.h"
#include "VyrMathConstants.h"
#include "VyrMathVector.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrTolerance.h"
#include "VyrTopData.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"
#include "VyrqmoBodyUtil.h"

namespace {

// An edge that does not lie between two faces gets 0 in SpreadFrom, which is neither of these.
enum Sharpness : short { kSharp = 1, kSmooth = 2 };

VyrListPtrVyrFace GetFaces(VyrEdge* edge, VyrBody* body) {
  VyrListPtrVyrFace faces;
  VyrGMTopoUtilities::GetBoundedCells(edge, body, faces);
  return faces;
}

// False where the tangent vanishes.
bool GetStartTangent(const VyrEdge& edge, VyrMathVector& tangent) {
  VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
  edge.GetEndPoints(start, end);
  if (!start) throw VyrqmoCreateInvalidInternalDataError();
  // The tangent is taken at the first parameter alone, so an edge is judged by its direction at
  // the start.
  VyrCrvParam first, last;
  edge.GetEndParams(first, last);
  return edge.GetTangent(first, tangent);
}

}  // namespace

SelectEdgeRows::SelectEdgeRows(VyrBody* body, VyrSoftwareConfiguration* configuration, const VyrEdgeHashTable& inputs,
                               VyrCellHashTable& selected)
    : body_(body), configuration_(configuration), inputs_(inputs), selected_(selected) {
  VyrListPtrVyrCell faces;
  // Dimension 2 means faces. Their places in this table are the sort key in SpreadFrom.
  body->GetAllCells(faces, 2);
  facesOfBody_.Insert(faces);
}

VyrEdge* SelectEdgeRows::Run() {
  for (int i = 1; i <= inputs_.Size(); ++i) {
    if (selected_.Contains(inputs_.Get(i))) continue;
    // A refusal stops the run at once, and edges selected until then stay in the table.
    if (VyrEdge* const refused = SpreadFrom(inputs_.Get(i))) return refused;
  }
  return nullptr;
}

VyrEdge* SelectEdgeRows::SpreadFrom(VyrEdge* seed) {
  // Queue and memory in one: the loop below reads the table while it grows, and an edge already
  // met is not queued again.
  VyrEdgeHashTable met(20);
  VyrFaceHashTable visited(100);
  met.Insert(seed);
  for (int i = 1; i <= met.Size(); ++i) {
    VyrEdge* const edge = met.Get(i);
    VyrListPtrVyrFace faces = GetFaces(edge, body_);
    // An edge names them as they were made, which is another order in each copy of the body.
    std::ranges::sort(faces, {}, [this](VyrFace* face) { return facesOfBody_.Locate(face); });
    // A border edge, or one where three or more faces meet, is not selected and the walk does not
    // go on from it.
    const short sharpness = faces.Size() == 2 ? GetSharpness(*edge, faces) : 0;
    if (sharpness == kSharp) {
      selected_.Insert(edge);
    } else if (inputs_.Contains(edge)) {
      return edge;
    }
    if (faces.Size() != 2) continue;
    for (VyrFace* const face : faces) {
      // A face is crossed once in a walk, from the first edge that reaches it. This is why the
      // order of the faces can change the outcome.
      if (!visited.Insert(face)) continue;
      const VyrListPtrVyrEdge parallels = FindParallels(*edge, face, met);
      // From a smooth edge the walk takes the parallels as they are; otherwise they must resemble
      // the edge at its corners.
      met.Insert(sharpness == kSmooth ? parallels : KeepAlike(*edge, faces, parallels));
    }
  }
  return nullptr;
}

short SelectEdgeRows::GetSharpness(const VyrEdge& edge, const VyrListPtrVyrFace& faces) const {
  VyrTopData data(configuration_);
  // Lists count from 1. The caller has made sure that there are two faces.
  return edge.GetSharpness(&data, faces[1], faces[2], nullptr, edge.GetTolerance().GetSharpnessAngle()).sharpness;
}

VyrListPtrVyrEdge SelectEdgeRows::FindParallels(VyrEdge& edge, VyrFace* face, const VyrEdgeHashTable& met) const {
  const VyrTolerance& tolerance = edge.GetTolerance();
  // Far wider than the sharpness angle itself: with a sharpness angle of 0.01 and an angular
  // tolerance of 0.001, edges up to 0.149 apart pass as parallel.
  const double angle = 15 * tolerance.GetSharpnessAngle() - tolerance.GetAngularTolerance();
  VyrMathVector direction;
  VyrListPtrVyrEdge around, parallels;
  if (!GetStartTangent(edge, direction)) return parallels;
  VyrGMTopoUtilities::GetBoundaryCells(face, around);
  for (VyrEdge* const other : around) {
    if (other == &edge || selected_.Contains(other) || met.Contains(other)) continue;
    VyrListPtrVyrVertex common;
    VyrGMMorphantUtilities::GetCommonVerticeFromEdges({&edge, other}, common);
    VyrMathVector along;
    if (common.Size() || !GetStartTangent(*other, along) || !direction.IsParallel(along, angle)) continue;
    // Tested last because it builds a curve support. A straight candidate has one direction
    // throughout, so comparing its start tangent is enough; the edge it is compared with need not
    // be straight.
    if (IsStraight(*other)) parallels.Append(other);
  }
  return parallels;
}

bool SelectEdgeRows::IsStraight(const VyrEdge& edge) const {
  VyrEdgeCurve* const curve = edge.GetCurve();
  if (!curve) return false;
  // A curve for which no support can be made counts as not straight, and the walk goes on without
  // it.
  try {
    const std::unique_ptr<VyrCurveAffineSupport> support(
        VyrCreateCurveAffineSupport(body_->GetFactory(), configuration_, curve, VyrSkillAdvanced));
    return support->IsStraight();
  } catch (const VyrError&) {
    return false;
  }
}

VyrListPtrVyrEdge SelectEdgeRows::KeepAlike(const VyrEdge& edge, const VyrListPtrVyrFace& faces,
                                            const VyrListPtrVyrEdge& candidates) const {
  if (VyrKroDebugAvailable() && VyrMathDebug::_integerGetEnv("VyrQMO_SelectEdgeEnhancement")) {
    return KeepAlikeByConvexity(edge, candidates);
  }
  // A lone candidate is taken without a test, since there is nothing to choose between.
  if (candidates.Size() < 2) return candidates;
  const VyrListPtrVyrFace corners = GetCornerFaces(edge, faces);
  VyrListPtrVyrEdge alike;
  for (VyrEdge* const other : candidates) {
    VyrListPtrVyrFace common;
    // Example: an edge between faces A and B that ends at corners with C and D has the corner
    // faces C and D. A candidate between B and E that ends at a corner with C shares C and is
    // kept.
    corners.Intersection(GetCornerFaces(*other, GetFaces(other, body_)), common);
    if (common.Size()) alike.Append(other);
  }
  return alike;
}

VyrListPtrVyrFace SelectEdgeRows::GetCornerFaces(const VyrEdge& edge, const VyrListPtrVyrFace& faces) const {
  VyrListPtrVyrFace corners;
  if (faces.Size() != 2) return corners;
  for (VyrVertex* const vertex : {edge.GetStartVertex(), edge.GetEndVertex()}) {
    if (!vertex) throw VyrqmoCreateInvalidInternalDataError();
    VyrListPtrVyrFace around;
    VyrGMTopoUtilities::GetAdjacentFaces(configuration_, vertex, body_, around);
    // With more or fewer than three faces at the vertex no single face would stand for the corner,
    // so that end adds nothing.
    if (around.Size() != 3) continue;
    around.Remove(faces);
    if (around.Size() == 1) corners.Append(around);
  }
  return corners;
}

// ---- Likeness by convexity

VyrListPtrVyrEdge SelectEdgeRows::KeepAlikeByConvexity(const VyrEdge& edge, const VyrListPtrVyrEdge& candidates) const {
  // The signature of an edge that is concave at both ends, 1 + 1. It accepts the candidates
  // without looking at theirs.
  constexpr int kAlikeToAll = 2;
  if (candidates.Size() < 2) return candidates;
  VyrListPtrVyrEdge alike;
  const int signature = GetSignature(edge);
  if (!signature) return alike;
  for (VyrEdge* const other : candidates) {
    if (signature == kAlikeToAll || GetSignature(*other) == signature) alike.Append(other);
  }
  return alike;
}

int SelectEdgeRows::GetSignature(const VyrEdge& edge) const {
  VyrVertex *start = nullptr, *end = nullptr;
  edge.GetVertices(start, end);
  const int atStart = start ? GetSignature(start, edge) : 0;
  const int atEnd = end ? GetSignature(end, edge) : 0;
  // The values 1, 3 and 7 give a different sum for each pair, and the sum does not depend on which
  // end is the start: concave and convex give 4 either way.
  return atStart && atEnd ? atStart + atEnd : 0;
}

int SelectEdgeRows::GetSignature(VyrVertex* vertex, const VyrEdge& edge) const {
  constexpr int kConcave = 1, kConvex = 3, kBoth = 7;
  constexpr double kHalfDegree = 0.0087266463;
  VyrListPtrVyrDomain shells;
  VyrqmoBodyUtil::GetDomainsFromDimension(body_, 2, shells);
  // With one shell in the body the lookup for each edge is spared.
  VyrShell* const only = shells.Size() == 1 ? static_cast<VyrShell*>(shells[1]) : nullptr;
  VyrListPtrVyrEdge around;
  VyrGMTopoUtilities::GetBoundedCells(vertex, body_, around);
  VyrTopData data(configuration_);
  int convexity = 0;
  for (VyrEdge* const other : around) {
    const VyrListPtrVyrFace faces = GetFaces(other, body_);
    if (other == &edge || faces.Size() != 2) continue;
    VyrShell* const shell = only ? only : VyrTopTools::GetShell(body_, faces[1]);
    if (!shell) throw VyrqmoCreateInvalidInternalDataError();
    const VyrTopSharpness here = other->GetSharpness(&data, faces[1], faces[2], shell, kHalfDegree);
    // A sharp edge whose convexity is unknown leaves the vertex undecided, while a smooth one
    // without convexity is passed over.
    if (!here.convexity && here.sharpness == kSharp) return 0;
    // Two opposite signs settle the vertex, so the edges that remain are not looked at.
    if (here.convexity && convexity && here.convexity != convexity) return kBoth;
    if (here.convexity) convexity = here.convexity;
  }
  return convexity < 0 ? kConcave : convexity > 0 ? kConvex : 0;
}

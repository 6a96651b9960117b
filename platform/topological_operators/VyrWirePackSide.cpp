/*
 * Tells on which side of its cutters a chain of edges in a wire lies, as -1 or 1, or 10 when that
 * stays open. Each end of the chain is judged by itself: the direction in which the chain leaves
 * the vertex is compared with what the vertex lies on, as its lying links tell. A crossed wire
 * decides before a shell normal, and that before a bare vertex. The links must therefore be in
 * place before the call.
 */
#include "VyrWirePackSide.h"

#include <optional>

#include "VyrBody.h"
#include "VyrBoundedDomainIterator.h"
#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrLyingLinks.h"
#include "VyrMathConstants.h"
#include "VyrMathPoint.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// Serves as an angle in radians and as a bound for products of directions; below it two directions
// count as parallel, or one as lying in the face.
constexpr double kTangent = 1e-4;

// Direction in which an edge leaves one of its vertices.
bool EvalDirection(const VyrVertex* vertex, VyrEdge* edge, short side, VyrMathVector& direction) {
  VyrCrvParam at;
  if (!vertex->GetParamOnEdge(edge, at, side) || !edge->GetTangent(at, direction)) return false;
  // At the end vertex (side -1) the edge is entered against its tangent.
  if (side == -1) direction = -direction;
  return true;
}

// The oriented normal of a shell where the point lies on one of its faces.
bool EvalShellNormal(VyrFace* face, const VyrMathPoint& point, VyrMathVector& normal) {
  VyrSurParam at;
  short sense = 1;
  if (face->GetSurface()->GetParam(point, at) == 0 || !face->EvalNormal(at, normal)) return false;
  VyrBoundedDomainIterator domains(face, nullptr);
  // The sense of the first domain around the face orients the normal; a face without one keeps its
  // own.
  if (domains.Next(&sense) && sense == -1) normal = -normal;
  return true;
}

// Directions in which a wire goes on from a place (0) and back from it (1); null where it ends.
struct Crossed {
  VyrMathVector ways[2];
};

std::optional<Crossed> FindWireAt(VyrCell* support, const VyrMathPoint& point) {
  Crossed crossed;
  // An edge is examined by itself, a vertex through all the edges that it bounds.
  VyrListPtrVyrCell edges{support};
  if (support->GetDimension() == 0) {
    edges.RemoveAll();
    support->GetBoundedCells(nullptr, edges);
  }
  bool any = false;
  for (VyrCell* const cell : edges) {
    auto* const edge = static_cast<VyrEdge*>(cell);
    short sense = 1;
    VyrBoundedDomainIterator domains(edge, nullptr);
    const VyrDomain* const domain = domains.Next(&sense);
    if (!domain || !domain->IsATypeOf(VyrWire::kTypeId)) continue;
    if (support->GetDimension() == 1) {
      VyrCrvParam at;
      VyrMathVector along;
      if (!edge->GetCurve()->GetParam(point, at) || !edge->GetTangent(at, along)) continue;
      // Inside an edge the wire passes straight through, so both ways come from one tangent.
      crossed.ways[0] = along * sense;
      crossed.ways[1] = -crossed.ways[0];
      any = true;
      continue;
    }
    auto* const vertex = static_cast<VyrVertex*>(support);
    for (const short side : {1, -1}) {
      const VyrVertex* const end = side == 1 ? edge->GetStartVertex() : edge->GetEndVertex();
      // The product tells way on from way back: an edge used with sense -1 is left at its start
      // vertex, so there (side 1) its direction fills the way back.
      if (end == vertex && EvalDirection(vertex, edge, side, crossed.ways[side * sense == 1 ? 0 : 1])) any = true;
    }
  }
  if (!any) return std::nullopt;
  // Where the wire ends only one way was found; the other becomes its reverse, as if the wire ran
  // straight on.
  for (const int way : {0, 1}) {
    if (crossed.ways[way].Norm() == 0) crossed.ways[way] = -crossed.ways[1 - way];
  }
  return crossed;
}

// Left of a wire is what comes first when one turns from its way on to its way back.
std::optional<short> CompareWithWire(const VyrMathVector& leaves, const Crossed& crossed, VyrMathVector up) {
  // Without a shell the plane of both tangents gives the normal. Its sign is fixed by its first
  // coordinate that is not nearly zero, so that the answer does not depend on the order of the
  // product.
  if (up.Norm() == 0) {
    up = crossed.ways[0] ^ leaves;
    if (up.Normalize() < kTangent) return std::nullopt;
    const double first = std::abs(up.GetX()) > kTangent   ? up.GetX()
                         : std::abs(up.GetY()) > kTangent ? up.GetY()
                                                          : up.GetZ();
    if (first < 0) up = -up;
  }
  const VyrMathVector left = up ^ crossed.ways[0];
  const auto turn = [&](const VyrMathVector& way) {
    const double angle = std::atan2(way * left, way * crossed.ways[0]);
    return angle < 0 ? angle + Vyr2PI : angle;
  };
  // Angles count from the way on, around up, from 0 to a full turn. With up along z and a straight
  // wire along x the way back is at pi: leaving along y gives pi/2 and so -1, leaving against y
  // gives 3pi/2 and so 1.
  const double at = turn(leaves), back = turn(crossed.ways[1]);
  // Leaving along the wire itself, either way, tells no side; an angle just under a full turn is
  // also near the way on.
  if (std::min({at, Vyr2PI - at, std::abs(at - back)}) < kTangent) return std::nullopt;
  return at < back ? -1 : 1;
}

// The wire that is cut may be a copy: the vertex still lies on the original, which has the same curves.
bool IsOnSameCurve(VyrCell* support, const VyrEdge* edge) {
  VyrListPtrVyrCell edges{support};
  if (support->GetDimension() == 0) {
    edges.RemoveAll();
    support->GetBoundedCells(nullptr, edges);
  }
  return std::any_of(edges.begin(), edges.end(), [&](const VyrCell* cell) {
    return cell->GetDimension() == 1 && static_cast<const VyrEdge*>(cell)->GetCurve() == edge->GetCurve();
  });
}

std::optional<short> FindSideAtVertex(VyrVertex* vertex, const VyrEdge* edge, const VyrMathVector& leaves, bool isStart,
                                      const VyrWire* wire) {
  if (!vertex->HasLyingLinks()) return std::nullopt;
  const VyrMathPoint point = vertex->GetMathPoint();
  VyrMathVector up;
  std::optional<Crossed> crossed;
  bool onVertex = false;
  for (int i = 1; const VyrLyingLink* const link = vertex->GetLyingLinks().GetLink(i); ++i) {
    VyrCell* const support = link->support;
    // Links to the cut wire or to the one it was copied from say nothing about a cutter.
    if (support->IsIn(wire) || IsOnSameCurve(support, edge)) continue;
    if (support->GetDimension() == 2) {
      EvalShellNormal(static_cast<VyrFace*>(support), point, up);
      continue;
    }
    if (!crossed) crossed = FindWireAt(support, point);
    VyrListPtrVyrCell faces;
    if (support->GetDimension() == 1) support->GetBoundedCells(nullptr, faces);
    if (faces.Size() && up.Norm() == 0) EvalShellNormal(static_cast<VyrFace*>(faces[1]), point, up);
    onVertex = onVertex || support->GetDimension() == 0;
  }
  if (crossed) return CompareWithWire(leaves, *crossed, up);
  if (up.Norm() > 0) {
    // Leaving towards the normal gives -1, against it 1.
    const double rise = up * leaves;
    return std::abs(rise) < kTangent ? std::nullopt : std::optional<short>(rise > 0 ? -1 : 1);
  }
  // The chain comes after a vertex at its start, hence -1, and before one at its end, hence 1.
  return onVertex ? std::optional<short>(isStart ? -1 : 1) : std::nullopt;
}

}  // namespace

short VyrFindWirePackSide(const VyrWire* wire, int first, int last) {
  const int count = wire->GetNbCells();
  std::optional<short> answer;
  for (const bool isStart : {true, false}) {
    // Numbers wrap round the wire: of 4 edges, 5 becomes 1 and 0 becomes 4.
    const int number = ((isStart ? first : last) - 1 + count) % count + 1;
    short sense = 1;
    auto* const edge = static_cast<VyrEdge*>(wire->GetCell(number, &sense));
    VyrVertex* const vertex = wire->GetVertex(isStart ? number - 1 : number);
    VyrMathVector leaves;
    // The sense is reversed at the last edge, so that the direction points into the chain at both
    // ends.
    if (!EvalDirection(vertex, edge, isStart ? sense : -sense, leaves)) continue;
    const std::optional<short> side = FindSideAtVertex(vertex, edge, leaves, isStart, wire);
    if (!side) continue;
    if (answer && *answer != *side) return 10;
    answer = side;
  }
  return answer.value_or(10);
}

/*
 * Answers local questions about faces, edges and vertices: which cells bound which, what geometry
 * one has on another, how smoothly two meet and how their senses compare. A few small edits at the
 * end create vertices and copy sharpness. The geometric checks build on the helpers above them,
 * which find a face normal or a p-curve first from stored links and then from the geometry itself.
 * Most queries answer missing input with null, zero or false, and list results are appended to
 * what the caller already has.
 */
#include "TopologicalBasic.h"

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrBorderIterator.h"
#include "VyrBoundedIterator.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrLoop.h"
#include "VyrLyingLinks.h"
#include "VyrMacroPoint.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrVertex.h"

namespace {

// In radians, about half a degree; it serves normals and tangents alike, so both kinds of check
// agree on what is smooth.
constexpr double kSmoothAngle = 0.0087266463;

// The p-curve of an edge that lies in a face without bounding it.
VyrPCurve* FindLyingPCurve(VyrEdge* edge, VyrFace* face) {
  // The link's own p-curve wins; otherwise the edge's curve is asked for one on the surface of the
  // face.
  const VyrLyingLink* const link = edge->GetLyingLinks().Find(face);
  if (VyrPCurve* const pcurve = link ? VyrAs<VyrPCurve>(link->place) : nullptr) return pcurve;
  VyrEdgeCurve* const curve = edge->GetCurve();
  return curve ? curve->GetPCurve(face->GetSurface()) : nullptr;
}

// The product of the two vectors is zero when the tangent lies exactly in the tangent plane, and
// the sine of the deviation scales the limit. Both lengths are on the right side, so neither
// vector has to be a unit vector.
bool IsTangentTo(const VyrMathVector& tangent, const VyrMathVector& normal) {
  return std::abs(tangent * normal) <= std::sin(kSmoothAngle) * tangent.Norm() * normal.Norm();
}

bool EvalNormalAt(VyrFace* face, VyrVertex* vertex, VyrMathVector& normal) {
  VyrSurParam at;
  // A parameter stored with the vertex's point is preferred; without it the position is projected
  // onto the surface, and false is returned if that fails too.
  if (!vertex->GetPoint() || !vertex->GetPoint()->GetSurParamOn(face->GetSurface(), at)) {
    if (face->GetSurface()->GetParam(vertex->GetMathPoint(), at) == 0) return false;
  }
  return face->EvalNormal(at, normal);
}

}  // namespace

// ---- Neighbours

void TopologicalBasic::GetBnddFaces(VyrEdge* edge, VyrBody* body, VyrListPtrVyrFace& faces) {
  if (VyrIsMissing({edge})) return;
  VyrListPtrVyrCell cells;
  edge->GetBoundedCells(body, cells);
  // The cast relies on an edge bounding nothing but faces.
  for (VyrCell* const cell : cells) faces.Append(static_cast<VyrFace*>(cell));
}

void TopologicalBasic::GetBnddCells(VyrCell* cell, VyrBody* body, VyrListPtrVyrCell& cells) {
  if (VyrIsMissing({cell})) return;
  cell->GetBoundedCells(body, cells);
}

// Edges and sides are filled in step, so the same index belongs to the same edge. Faces form a
// list of their own without repeats, because two edges at the vertex usually share a face.
void TopologicalBasic::GetAllBnddCell(VyrVertex* vertex, VyrBody* body, VyrListPtrVyrEdge& edges, VyrRawCollint& sides,
                                      VyrListPtrVyrFace& faces) {
  if (VyrIsMissing({vertex})) return;
  VyrListPtrVyrCell around;
  vertex->GetBoundedCells(body, around);
  for (VyrCell* const cell : around) {
    VyrEdge* const edge = static_cast<VyrEdge*>(cell);
    edges.Append(edge);
    sides.Append(vertex->GetSide(edge));
    VyrListPtrVyrFace beside;
    GetBnddFaces(edge, body, beside);
    for (VyrFace* const face : beside) faces.AppendIfAbsent(face);
  }
}

void TopologicalBasic::GetBoundedCellsOnSide(VyrCell* cell, short side, VyrBody* body, VyrListPtrVyrCell& cells) {
  if (VyrIsMissing({cell})) return;
  VyrBoundedIterator uses(cell, body);
  short sense = 0;
  while (VyrCell* const bounded = uses.Next(&sense)) {
    // The sense of a use is the opposite of the side asked for: side 1 picks the uses with sense
    // -1. A cell used twice on that side is listed once.
    if (sense == -side) cells.AppendIfAbsent(bounded);
  }
}

void TopologicalBasic::GetCommonBorderCells(VyrCell* a, VyrCell* b, int, VyrListPtrVyrCell& cells) {
  if (VyrIsMissing({a, b})) return;
  // The border is one dimension below the smaller cell: two faces share edges (2 - 1 = 1), a face
  // and an edge share vertices (1 - 1 = 0).
  a->GetCommonCells(b, cells, std::min(a->GetDimension(), b->GetDimension()) - 1);
}

VyrDomain* TopologicalBasic::GetDomain(VyrFace* face, VyrBody* body) {
  return face ? face->GetBoundedDomain(body) : nullptr;
}

// Returns the first loop of the face that owns the border cell, or null if none does; the body
// plays no part.
VyrLoop* TopologicalBasic::GetDomainOfBorderCell(VyrBody*, VyrCell* border, VyrFace* face) {
  if (!border || !face) return nullptr;
  for (int i = 1; VyrLoop* const loop = face->GetDomain(i); ++i) {
    if (loop->Owns(border)) return loop;
  }
  return nullptr;
}

// ---- Geometry of one cell on another

VyrPCurve* TopologicalBasic::GetGeometryOn(VyrSoftwareConfiguration*, VyrEdge* edge, VyrFace* face,
                                           short& orientation) {
  if (VyrIsMissing({edge, face})) return nullptr;
  short sense = 1;
  // The orientation works both ways: on entry it is part of the request for a p-curve, on success
  // it receives the sense of the one found. On failure it keeps the caller's value.
  VyrPCurve* pcurve = edge->GetPCurve(face, orientation, &sense);
  if (!pcurve) {
    pcurve = FindLyingPCurve(edge, face);
    if (!pcurve) return nullptr;
    // For an edge that merely lies in the face, the sense is the edge's orientation on its curve
    // times that of the p-curve in the curve, so two reversals, -1 and -1, give 1.
    edge->GetCurve(&sense);
    sense *= edge->GetCurve()->GetOrientation(pcurve);
  }
  orientation = sense;
  return pcurve;
}

bool TopologicalBasic::GetGeometryOn(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrEdge* edge,
                                     VyrFace* face, VyrCrvParam& param, VyrPCurve*& pcurve) {
  short orientation = 2;
  pcurve = edge && face ? GetGeometryOn(configuration, edge, face, orientation) : nullptr;
  VyrPointOnEdgeCurve* const point = pcurve ? GetGeometryOn(vertex, edge) : nullptr;
  // The parameter is valid only when this returns true; pcurve can be set even when the vertex has
  // no point on it.
  return point && point->GetCrvParamOn(pcurve, param);
}

VyrPointOnEdgeCurve* TopologicalBasic::GetGeometryOn(VyrVertex* vertex, VyrEdge* edge) {
  if (VyrIsMissing({vertex, edge})) return nullptr;
  return vertex->GetPointOnEdge(edge);
}

// Unlike its neighbours, this overload never returns false: a null cell, or a vertex without a
// parameter on the edge, throws.
bool TopologicalBasic::GetGeometryOn(VyrVertex* vertex, VyrEdge* edge, VyrCrvParam& param) {
  if (!vertex || !edge || !vertex->GetParamOnEdge(edge, param)) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  return true;
}

// Handles an edge on a face and a vertex on an edge; other pairs of dimensions give null.
VyrGeometry* TopologicalBasic::GetGeometryOn(VyrSoftwareConfiguration* configuration, VyrCell* cell, VyrCell* support) {
  if (VyrIsMissing({cell, support})) return nullptr;
  if (cell->GetDimension() == 1 && support->GetDimension() == 2) {
    short orientation = 2;
    return GetGeometryOn(configuration, static_cast<VyrEdge*>(cell), static_cast<VyrFace*>(support), orientation);
  }
  if (cell->GetDimension() != 0 || support->GetDimension() != 1) return nullptr;
  VyrVertex* const vertex = static_cast<VyrVertex*>(cell);
  VyrEdge* const edge = static_cast<VyrEdge*>(support);
  VyrPointOnEdgeCurve* const own = vertex->GetPointOnEdge(edge);
  if (own) return own;
  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrCrvParam at;
  // A vertex without its own point on the edge is placed by position. Success then creates a new
  // point in the edge's factory, so this query can add an object to it.
  if (!curve || !curve->GetParam(vertex->GetMathPoint(), at)) return nullptr;
  return edge->GetFactory()->CreatePointOnEdgeCurve(curve, curve, at);
}

// A face counts as rectangular when it has a single loop and each border p-curve runs along one
// side of its parameter box. The rectangle is written only on success.
bool TopologicalBasic::IsRectangularShape(VyrSoftwareConfiguration*, VyrFace* face, VyrSurLimits& rectangle) {
  if (VyrIsMissing({face})) return false;
  if (face->GetNbDomains() != 1) return false;
  VyrSurLimits box;
  face->GetParamLimits(box);
  double low[2], high[2];
  box.GetExtremities(low[0], low[1], high[0], high[1]);
  const double tolerance = face->GetTolerance().GetResolution();
  VyrBorderIterator border(face);
  while (border.Next()) {
    VyrPCurve* const pcurve = static_cast<VyrPCurve*>(border.GetLink());
    const VyrIsoParameter kept = pcurve ? pcurve->GetIsoParameter() : VyrIsoNone;
    if (kept == VyrIsoNone) return false;
    // One point is enough, since the tested parameter is constant along the curve.
    const VyrSurParam at = pcurve->EvalSurParam(pcurve->GetLimits().GetLow());
    const int direction = kept == VyrIsoU ? 0 : 1;
    const double constant = direction == 0 ? at.GetU() : at.GetV();
    // With U running from 0 to 10, a curve at U = 10 lies on a side, while one at U = 4 is 4 away
    // from the nearest and fails.
    if (std::min(std::abs(constant - low[direction]), std::abs(constant - high[direction])) > tolerance) return false;
  }
  rectangle = box;
  return true;
}

// ---- Continuity and senses

int TopologicalBasic::CheckNormalContinuity(VyrSoftwareConfiguration*, VyrFace* a, VyrFace* b, VyrVertex* vertex,
                                            int* orientation) {
  if (VyrIsMissing({a, b, vertex})) return 0;
  VyrMathVector first, second;
  // Zero means that the question could not be answered, 1 a sharp meeting and 2 a smooth one.
  if (!EvalNormalAt(a, vertex, first) || !EvalNormalAt(b, vertex, second)) return 0;
  // For unit normals the length of the cross product is the sine of their angle, which is small
  // for opposite normals too. The sign of the dot product then tells whether they agree (1) or
  // oppose each other (-1).
  if ((first ^ second).Norm() > std::sin(kSmoothAngle)) return 1;
  if (orientation) *orientation = first * second > 0 ? 1 : -1;
  return 2;
}

// A tolerance of zero or less stands for the default smooth angle. The angle returned is the
// supplement of the measured one, so a measured 0 becomes VyrPI, and it stays unset when the
// result is 0.
int TopologicalBasic::CheckTangencyContinuity(VyrEdge* edge, VyrEdge* next, VyrVertex* vertex, double tolerance,
                                              double* angle) {
  if (VyrIsMissing({edge, next, vertex})) return 0;
  double between = 0;
  const int continuity = vertex->GetContinuity(edge, next, tolerance > 0 ? tolerance : kSmoothAngle, &between);
  if (angle && continuity) *angle = VyrPI - between;
  return continuity;
}

int TopologicalBasic::CheckTangencyContinuity(VyrSoftwareConfiguration*, VyrCell* base, VyrCell* candidate, VyrBody*,
                                              VyrVertex* vertex) {
  if (VyrIsMissing({base, candidate, vertex})) return 0;
  if (base->GetDimension() == 1 && candidate->GetDimension() == 1) {
    return CheckTangencyContinuity(static_cast<VyrEdge*>(base), static_cast<VyrEdge*>(candidate), vertex);
  }
  // Face and edge may come in either order; after the swap the face is the base. Two faces fail
  // the next test and give 0.
  if (base->GetDimension() != 2) std::swap(base, candidate);
  if (base->GetDimension() != 2 || candidate->GetDimension() != 1) return 0;
  VyrEdge* const edge = static_cast<VyrEdge*>(candidate);
  VyrMathVector normal, tangent;
  VyrCrvParam at;
  if (!vertex->GetParamOnEdge(edge, at) || !edge->GetTangent(at, tangent)) return 0;
  if (!EvalNormalAt(static_cast<VyrFace*>(base), vertex, normal)) return 0;
  return IsTangentTo(tangent, normal) ? 2 : 1;
}

void TopologicalBasic::GetGlobalSharpness(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrCell* first,
                                          VyrCell* second, VyrTopSharpness& sharpness, short* convexity,
                                          VyrShell* shell) {
  if (VyrIsMissing({edge, first, second})) return;
  VyrTopData data(configuration);
  // Both cells are cast unchecked, so they must be faces; with an input missing, sharpness and
  // convexity keep their values.
  sharpness = edge->GetSharpness(&data, static_cast<VyrFace*>(first), static_cast<VyrFace*>(second), shell);
  if (convexity) *convexity = sharpness.convexity;
}

// Tells whether two faces are oriented alike across a common edge: 1 for alike, -1 for opposed, 0
// when it cannot be decided.
int TopologicalBasic::GetGoodOrientation(VyrCell* from, VyrCell* to, VyrCell* link) {
  if (!from || !to || !link || from->GetDimension() != 2 || to->GetDimension() != 2 || link->GetDimension() != 1) {
    return 0;
  }
  if (from == to) return 1;
  const VyrEdge* const edge = static_cast<VyrEdge*>(link);
  const short a = edge->GetSideInFace(static_cast<VyrFace*>(from));
  const short b = edge->GetSideInFace(static_cast<VyrFace*>(to));
  // Faces oriented alike see the edge from opposite sides: sides 1 and -1 give 1, sides 1 and 1
  // give -1. Any side value other than 1 or -1 is no clear side, hence 0.
  return std::abs(a) == 1 && std::abs(b) == 1 ? -a * b : 0;
}

short TopologicalBasic::GetSideEdgeVsShell(VyrBody*, VyrDomain* domain, VyrEdge* edge) {
  if (VyrIsMissing({domain, edge})) return 0;
  VyrListPtrVyrCell faces;
  edge->GetBoundedCells(domain, faces);
  // The side is defined only on a free border, where exactly one face of the domain uses the edge.
  if (faces.Size() != 1) return 0;
  short orientation = 1;
  domain->GetPosition(faces[1], &orientation);
  const short side = edge->GetSideInFace(static_cast<VyrFace*>(faces[1]));
  // The side in the face is turned by the face's orientation in the domain: side 1 in a reversed
  // face gives -1.
  return std::abs(side) == 1 ? side * orientation : 0;
}

// ---- Small edits

void TopologicalBasic::CreateBorder(VyrBody* body, VyrEdge* edge, VyrPointOnEdgeCurve* start, VyrPointOnEdgeCurve* end,
                                    VyrVertex** startVertex, VyrVertex** endVertex) {
  if (VyrIsMissing({body, edge})) return;
  // A vertex passed in is reused; a null one is created in the body and handed back. Passing the
  // same pointer for both ends therefore closes the edge on one vertex.
  const auto bound = [&](VyrVertex** vertex, VyrPointOnEdgeCurve* point, short side) {
    VyrVertex* const given = vertex ? *vertex : nullptr;
    VyrVertex* const used = given ? given : body->CreateVertex();
    edge->AddBoundingCell(used, side, point);
    if (vertex) *vertex = used;
  };
  bound(startVertex, start, 1);
  bound(endVertex, end, -1);
}

VyrVertex* TopologicalBasic::CreateVertexOnEdge(VyrBody* body, VyrEdge* edge, const VyrCrvParam& at) {
  VyrEdgeCurve* const curve = edge ? edge->GetCurve() : nullptr;
  if (VyrIsMissing({body, curve})) return nullptr;
  VyrGeoFactory* const factory = body->GetFactory();
  // The parameter may refer to another curve and is first converted to the edge's own. The new
  // vertex gets its place from this point, but the edge is not split or bounded by it.
  VyrPoint* const point = factory->CreatePointOnEdgeCurve(curve, curve, curve->ConvertParam(at, curve));
  return body->CreateVertex(factory->CreateMacroPoint({point}));
}

void TopologicalBasic::DuplicateSharpnessDataForEdgeAndVertices(VyrEdge* from, VyrEdge* to) {
  if (VyrIsMissing({from, to})) return;
  const VyrTopSharpness stored = from->GetStoredSharpness();
  // A zero value means nothing is stored, and copying it would wipe what the target edge has.
  if (stored.sharpness) to->SetStoredSharpness(stored);
}

/*
 * Wraps single cells into bodies and joins edges to bodies and loops. The body makers for shells,
 * faces and vertices first settle on a body through FindOrMakeBody, add a new or given domain to
 * it and put the cell into a new one. Edges take a second path: CreateBodyFromEdges makes one body
 * and lets AddWire give it a wire per edge. CreateEdge and InsertEdgeInLoop build no body; they
 * bound a new edge by its vertices, or fit an edge into a loop by the vertices the two share.
 */
#include "BodiesFromCells.h"

#include "TopoErrors.h"
#include "VyrBody.h"
#include "VyrCloneManager.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"
#include "VyrLoop.h"
#include "VyrMacroPoint.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

namespace {

constexpr int kStandsFree = 3;

// A given body wins even without a factory. With neither, the result is null, and the callers
// return that null without having changed anything.
VyrBody* FindOrMakeBody(VyrTopology* model, VyrGeoFactory* factory, VyrBody* body) {
  if (body || !factory) return body;
  return VyrTopTools::CreateBodyWithTheSameTypeOf(model, factory, 1);
}

}  // namespace

VyrBody* CreateBodyMonoShell(VyrShell* shell, VyrGeoFactory* factory, VyrBody* body) {
  if (!shell) return nullptr;
  body = FindOrMakeBody(shell, factory, body);
  if (body) body->AddDomain(shell, kStandsFree);
  return body;
}

VyrBody* CreateBodyMonoShellMonoFace(VyrFace* face, VyrGeoFactory* factory, VyrBody* body, unsigned char duplicate) {
  return CreateBodyMonoShellMonoFace(factory, nullptr, face, body, duplicate);
}

// Null when the face is missing, or when there is neither a body nor a factory to make one.
VyrBody* CreateBodyMonoShellMonoFace(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrFace* face,
                                     VyrBody* given, unsigned char duplicate) {
  VyrBody* body = face ? FindOrMakeBody(face, factory, given) : nullptr;
  if (!body) return nullptr;
  VyrShell* shell = body->CreateShell(kStandsFree);
  body->AddDomain(shell, kStandsFree);
  if (!duplicate) {
    // Without a copy the face itself becomes a cell of the new shell.
    shell->AddCell(face, 1);
    return body;
  }
  try {
    VyrCloneManager copies(factory, 100, configuration);
    copies.Add(face, nullptr);
    copies.Run();
    shell->AddCell(static_cast<VyrFace*>(copies.ReadImage(face)), 1);
  } catch (...) {
    // The shell already hangs in the body here, so it is detached before it is removed from the
    // factory. The body goes only when it was made in this call; a given one stays with the
    // caller.
    body->RemoveDomain(shell);
    VyrGeoFactory* owner = body->GetFactory();
    owner->Remove(shell, 1);
    if (body != given) owner->Remove(body, 1);
    throw;
  }
  return body;
}

VyrBody* CreateBodyMonoShellMultiFace(VyrListPtrVyrFace& faces, VyrRawCollint& orientations, VyrGeoFactory* factory,
                                      VyrBody* body) {
  // Both lists are read with the same index, counted from 1, so they must be equally long.
  if (faces.Size() != orientations.Size()) return nullptr;
  const auto isUsable = [&](int i) { return faces[i] && (orientations[i] == 1 || orientations[i] == -1); };
  // The last usable face is the model for a new body. With orientations 1, 0, -1 the first and
  // third face are taken and the third is the model. With no usable face a given body stays
  // untouched and the result is null.
  VyrFace* last = nullptr;
  for (int i = 1; i <= faces.Size(); ++i) {
    if (isUsable(i)) last = faces[i];
  }
  body = last ? FindOrMakeBody(last, factory, body) : nullptr;
  if (!body) return nullptr;
  VyrShell* shell = body->CreateShell(kStandsFree);
  body->AddDomain(shell, kStandsFree);
  for (int i = 1; i <= faces.Size(); ++i) {
    if (isUsable(i)) shell->AddCell(faces[i], static_cast<short>(orientations[i]));
  }
  return body;
}

VyrBody* CreateBodyMonoVertex(VyrVertex* vertex, VyrGeoFactory* factory, VyrBody* body, unsigned char duplicate) {
  if (!vertex) return nullptr;
  // A copy needs the factory for its new point, even when a body is given.
  if (duplicate && !factory) {
    VyrKronull();
    return nullptr;
  }
  body = FindOrMakeBody(vertex, factory, body);
  if (!body) return nullptr;
  VyrVertexInVolume* domain = body->CreateVertexDomain();
  body->AddDomain(domain, kStandsFree);
  if (duplicate) vertex = body->CreateVertex(factory->CreateMacroPoint({vertex->GetPoint()}));
  domain->AddCell(vertex, 1);
  return body;
}

VyrBody* CreateBodyMonoWireMonoEdge(VyrEdge* edge, VyrGeoFactory* factory, VyrBody* body, unsigned char duplicate) {
  return VyrTopTools::CreateBodyMonoWireMonoEdge(edge, factory, body, duplicate);
}

// A missing edge adds nothing. The wire gets its edge before it joins the body.
VyrWire* AddWire(VyrBody& body, VyrEdge* edge) {
  if (VyrIsMissing({edge})) return nullptr;
  VyrWire* wire = body.CreateWire();
  wire->AddCell(edge, 1);
  body.AddDomain(wire, kStandsFree);
  return wire;
}

// The list must hold at least one edge, since the first is the model for the body.
VyrBody* CreateBodyFromEdges(VyrGeoFactory* factory, VyrListPtrVyrEdge& edges) {
  VyrBody* body = factory ? VyrTopTools::CreateBodyWithTheSameTypeOf(edges[1], factory, 1) : nullptr;
  if (VyrIsMissing({body})) return nullptr;
  for (VyrEdge* edge : edges) AddWire(*body, edge);
  return body;
}

VyrEdge* CreateEdge(VyrBody* body, VyrEdgeCurve* edgeCurve, short orientation, VyrPointOnEdgeCurve* startPoint,
                    VyrVertex* startVertex, VyrPointOnEdgeCurve* endPoint, VyrVertex* endVertex, VyrFace* face) {
  if (VyrIsMissing({body, edgeCurve, startPoint, startVertex, endPoint, endVertex})) return nullptr;
  // Looked up before the edge is made, so that the throw below leaves no new edge in the body.
  VyrPCurve* pcurve = face ? edgeCurve->GetPCurve(face->GetSurface()) : nullptr;
  if (face && !pcurve) throw QuillonInternalError(QuillonFault::NoOrientation);
  VyrEdge* edge = body->CreateEdge(edgeCurve, orientation);
  edge->AddBoundingCell(startVertex, 1, startPoint);
  edge->AddBoundingCell(endVertex, -1, endPoint);
  if (face) {
    // Only the p-curve swaps its two points with the orientation; the vertices keep their sides 1
    // and -1.
    const bool isAgainst = orientation == -1;
    edge->AddPCurve(pcurve, orientation, isAgainst ? endPoint : startPoint, isAgainst ? startPoint : endPoint);
  }
  return edge;
}

void InsertEdgeInLoop(VyrLoop* loop, VyrEdge* edge, int position, VyrSoftwareConfiguration* configuration) {
  if (VyrIsMissing({loop, edge, configuration})) return;
  if (position < 1) throw BadTopology();
  short sense = 1;
  const auto* next = static_cast<VyrEdge*>(loop->GetCell(position, &sense));
  if (VyrIsMissing({next})) return;
  // The vertices in the order in which the loop passes them: an edge from A to B with sense -1
  // begins at B and ends at A.
  const VyrVertex* begin = sense == 1 ? next->GetStartVertex() : next->GetEndVertex();
  const VyrVertex* end = sense == 1 ? next->GetEndVertex() : next->GetStartVertex();
  const VyrVertex* start = edge->GetStartVertex();
  const VyrVertex* stop = edge->GetEndVertex();

  short orientation = 0;
  // If the next edge runs from B to C, an edge from A to B gets 1 and one from B to A gets -1. A
  // closed edge at B meets both tests and gets 1.
  if (stop == begin) {
    orientation = 1;
  } else if (start == begin) {
    orientation = -1;
  } else if (VyrIsAtLevel(configuration, VyrKroVersionLevel_TopHeal_R22SP1)) {
    // From this level on, an edge that touches only the far vertex is taken too: with C as that
    // vertex, C to D gets 1 and D to C gets -1.
    orientation = start == end ? 1 : stop == end ? -1 : 0;
  }
  if (orientation == 0) throw BadTopology();
  loop->AddCell(edge, orientation, position);
}

// Wires projected edge by edge and face by face, as older levels do it.
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybErrors.h"
#include "VyrHybProjectWireOnShell.h"
#include "VyrIsMissing.h"
#include "VyrLyingOn.h"
#include "VyrPCurve.h"
#include "VyrProjectionCrvSur.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopBooleanOperator.h"
#include "VyrVertex.h"
#include "VyrWire.h"

// Hands wires and shells pair by pair to ProjectPair; the casts rest on the dimensions 1 and 2
// asked of ProjectDomains. The wires of the target body are reported in a second pass, once the
// pairs have put in what they found.
void VyrHybProjectWireOnShell::ProjectEdgeByEdge() {
  ProjectDomains(1, 2, [this](VyrDomain* wire, VyrDomain* shell) {
    ProjectPair(static_cast<VyrWire*>(wire), static_cast<VyrShell*>(shell));
  });
  for (VyrDomain* const domain : VyrDomainsOf(GetTargetBody())) {
    if (domain->GetDimension() == 1) ReportCreationOnDomainBoundary(domain, nullptr);
  }
}

void VyrHybProjectWireOnShell::ProjectPair(VyrWire* wire, VyrShell* shell) {
  // A wire that lies wholly on the shell is its own image, so it goes into the target body as it
  // stands and no edge is projected. The shortcut is taken only while coveredFaces_ is empty;
  // otherwise the edges are looked at one by one.
  if (!coveredFaces_.Size() && wire->IsLyingOn(shell) == VyrLiesWholly) {
    GetTargetBody()->AddDomain(wire);
    ReportCreationOnDomain(wire, nullptr);
    return;
  }
  VyrListPtrVyrEdge edges;
  // The cell lists grow from pair to pair, so the size before the call marks where the entries of
  // this pair begin. With 4 cells present and 2 added, the loop reports 5 and 6 and leaves the
  // earlier ones alone.
  const int before = resultCells_.Size();
  GetTopoOperator()->DuplicateLyingEdges(wire, shell, 1, coveredFaces_, edges, referenceCells_, resultCells_,
                                         supportCells_, distances_);
  for (int i = before + 1; i <= resultCells_.Size(); ++i) {
    ReportCreationOnElem(referenceCells_[i], resultCells_[i], nullptr);
  }
  const VyrListPtrVyrFace faces = GetFaces(shell);
  for (VyrEdge* const edge : edges) {
    // One edge can have images on several faces, so it is tried against each face of the shell.
    for (VyrFace* const face : faces) ProjectEdge(wire, edge, face);
  }
}

void VyrHybProjectWireOnShell::ProjectEdge(VyrWire* wire, VyrEdge* edge, VyrFace* face) {
  VyrSurface* const surface = face->GetSurface();
  VyrEdgeCurve* const curve = edge->GetCurve();
  if (context_ == POSAGE) {
    // An edge that already has a p-curve on this surface needs no projection: that p-curve is only
    // cut to the face, between the edge's own end parameters.
    if (VyrPCurve* const own = curve->GetPCurve(surface)) {
      VyrCrvParam start, end;
      edge->GetEndParams(start, end);
      VyrListPtrVyrEdge edges;
      VyrListPtrVyrVertex vertices;
      VyrRawColldouble distances;
      GetTopoOperator()->RelimitWireProjection(edge, wire, face, own, curve, start, end, direction_.get(), 1, nullptr,
                                               edges, vertices, distances);
      return StoreEdges(edges, distances, edge, face);
    }
    VyrMathBox ofEdge, ofFace;
    edge->GetBoundingBox(ofEdge);
    face->GetBoundingBox(ofFace);
    // Where the boxes stay apart by more than the tolerance, the projection is spared.
    if (!ofFace.IsIntersecting(ofEdge, GetTolerance())) return;
  }
  VyrSurLimits limits;
  face->GetParamLimits(limits);
  const std::unique_ptr<VyrProjectionCrvSur> projection(VyrCreateProjection(
      GetFactory(), GetSoftwareConfiguration(), curve, edge->GetLimits(), surface, limits, direction_.get()));
  if (context_ == POSAGE) {
    projection->SetLayDownMode(1);
    projection->SetTolerance(GetTolerance());
  } else if (maxDistance_) {
    projection->SetMaxDistance(*maxDistance_);
  }
  projection->Run();
  projection->BeginningCurve();
  while (projection->NextCurve()) TakeCurve(wire, edge, face, *projection);
  // In this context only curves count, so an edge that shrinks to a point leaves nothing.
  if (context_ == POSAGE) return;
  projection->BeginningPoint();
  while (projection->NextPoint()) TakePoint(wire, edge, face, *projection);
}

void VyrHybProjectWireOnShell::TakeCurve(VyrWire* wire, VyrEdge* edge, VyrFace* face, VyrProjectionCrvSur& projection) {
  VyrPCurve* const image = projection.GetPCurve();
  VyrMathSetOfPointsND* map = projection.GetCurveMap();
  // RelimitWireProjection takes an edge curve beside the p-curve. This one is made for that call
  // and removed right after it.
  VyrEdgeCurve* const carrier = GetFactory()->CreateEdgeCurve({image});
  const VyrCrvLimits range = image->GetLimits();
  VyrListPtrVyrEdge edges;
  VyrListPtrVyrVertex vertices;
  VyrRawColldouble distances;
  GetTopoOperator()->RelimitWireProjection(edge, wire, face, image, carrier, range.GetLow(), range.GetHigh(),
                                           direction_.get(), 1, &map, edges, vertices, distances);
  GetFactory()->Remove(carrier);
  StoreEdges(edges, distances, edge, face);
}

void VyrHybProjectWireOnShell::StoreEdges(const VyrListPtrVyrEdge& edges, const VyrRawColldouble& distances,
                                          VyrEdge* edge, VyrFace* face) {
  // Edges and distances run in parallel from 1: distances[i] belongs to edges[i].
  for (int i = 1; i <= edges.Size(); ++i) StoreAndReport(edges[i], edge, face, distances[i]);
}

// A single point counts where the whole edge shrinks to it; any other one is only where the edge looks on the surface.
void VyrHybProjectWireOnShell::TakePoint(VyrWire* wire, VyrEdge* edge, VyrFace* face, VyrProjectionCrvSur& projection) {
  if (projection.GetPointFlag() != 1) return;
  VyrPoint* const point = projection.CreatePoint(2);
  VyrVertex* const vertex = MakeIsolateVertex(GetStockBody(), point);
  short status = 0;
  GetTopoOperator()->SplitVertex(GetTargetBody(), face, vertex, point, &status);
  // With status 1 the vertex is taken out again and nothing is recorded of it, so inserting and
  // storing must come after this test.
  if (status == 1) {
    GetFactory()->Remove(vertex);
    return;
  }
  GetTopoOperator()->InsertDegenerateWireProjection(edge, wire, face, vertex, direction_.get());
  StoreAndReport(vertex, edge, face, projection.GetDistance());
}

// The images run as their wires do. A closed one also begins where its wire begins.
int VyrHybProjectWireOnShell::StabilizeOrientation(VyrBody* from, VyrBody* to) {
  if (VyrIsMissing({from, to})) return 0;
  VyrListPtrVyrDomain wires;
  bodyToProject_->GetAllDomains(wires, 1, 1);
  for (VyrDomain* const image : VyrDomainsOf(from)) {
    if (image->GetDimension() == 1 && image->IsClosed()) {
      for (const VyrDomain* const wire : wires) {
        // A wire can be the origin of the image only if it is closed too and has as many cells.
        if (wire->GetNbCells() != image->GetNbCells() || !wire->IsClosed()) continue;
        const auto* const first = static_cast<VyrEdge*>(FindCorrespondingCellInDomain(image, wire->GetCell(1)));
        if (!first) continue;
        short sense = 1;
        image->GetPosition(first, &sense);
        // The image may run against this edge. With sense 1 it begins at the edge's start vertex,
        // with -1 at its end vertex. The search goes on, so the last wire that fits decides.
        static_cast<VyrWire*>(image)->SetStartVertex(sense == 1 ? first->GetStartVertex() : first->GetEndVertex());
      }
    }
    to->AddDomain(image);
  }
  return 0;
}

/*
 * Sorts the edges of a face set by how often face borders meet them, and turns lists of cells into
 * wires and boundary bodies. Domains are built through BuildDomains, whose empty result stands for
 * failure. For connected faces the path runs from the faces to a shell in a scratch body, on to
 * the edges met once, then to the closed chains, of which the one with the largest box stays. A
 * body made on the way is removed again when it yields no result, so a returned wire lives in the
 * returned body.
 */
#include "EdgeSets.h"

#include <memory>

#include "VyrAssocTable.h"
#include "VyrBody.h"
#include "VyrBorderIterator.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"
#include "VyrLoop.h"
#include "VyrMathBox.h"
#include "VyrShell.h"
#include "VyrTopData.h"
#include "VyrTopTools.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

constexpr int kInnerLoop = -1;

// Empty when the cells do not fit together.
VyrListPtrVyrDomain BuildDomains(VyrBody* into, const VyrListPtrVyrCell& cells, const VyrRawCollint& orientations,
                                 VyrTopData* data) {
  // The builder gets this list on creation, so the list is declared outside the try block and
  // outlives it.
  VyrListPtrVyrDomain made;
  try {
    const std::unique_ptr<VyrTopToolsCreateDomains> builder(
        VyrCreateTopCreateDomains(into, cells, orientations, made, data));
    builder->Run();
  } catch (const VyrError&) {
    // A throw halfway may leave some domains listed; emptying the list lets callers test its size
    // alone.
    made.RemoveAll();
  }
  return made;
}

// Compares position by position, so the same closed chain begun elsewhere does not pass: for edges
// A, B, C a wire B, C, A fails at the first cell.
bool RunsAsGiven(const VyrWire& wire, const VyrListPtrVyrEdge& edges, const VyrRawCollint& orientations) {
  if (wire.GetNbCells() != edges.Size()) return false;
  for (int i = 1; i <= edges.Size(); ++i) {
    short orientation = 1;
    if (wire.GetCell(i, &orientation) != edges[i] || orientation != orientations[i]) return false;
  }
  return true;
}

// How often the shell's faces meet an edge, and whether on a hole.
struct BorderUse {
  int count = 0;
  bool isOnHole = false;
};

// Edges met once, holes left out. A seam is met twice in one face.
VyrListPtrVyrCell FindOuterEdges(const VyrShell& shell) {
  // Two squares with one common edge give that edge a count of 2 and the other six a count of 1;
  // those six are the result.
  VyrAssocTable<BorderUse> uses;
  for (int i = 1; i <= shell.GetNbCells(); ++i) {
    const std::unique_ptr<VyrBorderIterator> border(shell.GetCell(i)->CreateBorderIterator());
    VyrDomain* loop = nullptr;
    while (VyrCell* edge = border ? border->Next(nullptr, &loop) : nullptr) {
      BorderUse& use = uses[edge];
      ++use.count;
      // Overwritten at each use, which does no harm because the flag is read just for edges with a
      // single use.
      use.isOnHole = loop && loop->GetLocation() == kInnerLoop;
    }
  }
  VyrListPtrVyrCell outer;
  for (int i = 1; i <= uses.Size(); ++i) {
    if (uses.Get(i).count == 1 && !uses.Get(i).isOnHole) outer.Append(static_cast<VyrCell*>(uses.GetKey(i)));
  }
  return outer;
}

// Closed chains have as many vertices as edges.
bool IsClosedChains(const VyrListPtrVyrCell& edges) {
  // A square has 4 edges and 4 vertices and passes; an open chain of 3 edges has 4 vertices and
  // fails. Two squares touching at a corner have 8 edges but 7 vertices, so they fail as well.
  VyrListPtrVyrVertex vertices;
  for (VyrCell* cell : edges) {
    vertices.Append(static_cast<VyrEdge*>(cell)->GetStartVertex());
    vertices.Append(static_cast<VyrEdge*>(cell)->GetEndVertex());
  }
  vertices.RemoveDuplicates();
  return vertices.Size() == edges.Size();
}

// The flat boundaries of planar shells have boxes without volume: the diagonal then decides.
VyrDomain* FindLargest(const VyrListPtrVyrDomain& domains) {
  VyrDomain* largest = nullptr;
  double volume = 0.0, diagonal = 0.0;
  for (VyrDomain* domain : domains) {
    if (!domain || domain->GetDimension() != 1) continue;
    VyrMathBox box;
    domain->GetBoundingBox(box);
    const double ownVolume = box.Volume(), ownDiagonal = box.GetSize().Norm();
    // With two flat chains both volumes are 0, so a diagonal of 5 beats one of 3. On a full tie
    // the earlier domain stays.
    if (largest && (ownVolume < volume || (ownVolume == volume && ownDiagonal <= diagonal))) continue;
    largest = domain;
    volume = ownVolume;
    diagonal = ownDiagonal;
  }
  return largest;
}

}  // namespace

void GetInternalAndBorderEdge(VyrBody* body, VyrListPtrVyrFace& faces, VyrListPtrVyrEdge& internal,
                              VyrListPtrVyrEdge& border) {
  // Emptied before the input is checked, so a caller finds no old edges after an early return.
  // Nulls are also taken out of the caller's own face list.
  internal.RemoveAll();
  border.RemoveAll();
  faces.RemoveNulls();
  if (!faces.Size() || !body) {
    VyrKronull();
    return;
  }
  // Every second use of an edge makes it internal; where an odd number of faces meet it is border as well.
  VyrAssocTable<int> counts;
  for (const VyrFace* face : faces) {
    const std::unique_ptr<VyrBorderIterator> cells(face->CreateBorderIterator());
    if (!cells) VyrKronull();
    while (VyrCell* edge = cells ? cells->Next() : nullptr) {
      // An edge met by three faces lands in both lists; one met by four is appended here twice, at
      // its second and fourth use.
      if (++counts[edge] % 2 == 0) internal.Append(static_cast<VyrEdge*>(edge));
    }
  }
  for (int i = 1; i <= counts.Size(); ++i) {
    if (counts.Get(i) % 2 == 1) border.Append(static_cast<VyrEdge*>(counts.GetKey(i)));
  }
}

unsigned char GetInternalEdgesOfShellBody(VyrBody* body, VyrListPtrVyrEdge& edges, VyrShell** shell) {
  if (VyrIsMissing({body})) return 0;
  edges.RemoveAll();
  VyrDomain* domain = body->GetNbDomains() == 1 ? body->GetDomain(1) : nullptr;
  if (!domain || !domain->IsATypeOf(VyrShell::kTypeId)) return 0;
  auto* only = static_cast<VyrShell*>(domain);
  if (shell) *shell = only;
  VyrListPtrVyrCell all;
  body->GetAllCells(all, 1);
  for (VyrCell* cell : all) {
    // Both slots must be filled for an internal edge; a free edge leaves one null.
    VyrFace* beside[2] = {nullptr, nullptr};
    VyrTopTools::GetBnddFacesOnShell(static_cast<VyrEdge*>(cell), only, body, beside, 2);
    if (beside[0] && beside[1]) edges.Append(static_cast<VyrEdge*>(cell));
  }
  return 1;
}

unsigned char CreateSingleWireFromEdges(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                        const VyrListPtrVyrEdge& edges, VyrBody*& body, VyrWire*& wire,
                                        VyrRawCollint* orientations) {
  wire = nullptr;
  if (VyrIsMissing({factory, configuration})) return 0;
  // RunsAsGiven reads one orientation per edge, so the two lists must have equal length.
  if (!edges.Size() || (orientations && orientations->Size() != edges.Size())) return 0;
  VyrTopData data(configuration);
  VyrBody* const into = body ? body : factory->CreateBody();
  const VyrListPtrVyrDomain made = BuildDomains(into, edges, orientations ? *orientations : VyrRawCollint(), &data);
  // Edges that fall into two separate chains give two domains and count as failure.
  if (made.Size() == 1 && made[1] && made[1]->IsATypeOf(VyrWire::kTypeId)) wire = static_cast<VyrWire*>(made[1]);
  if (wire && orientations && !RunsAsGiven(*wire, edges, *orientations)) wire = nullptr;
  if (wire) {
    body = into;
    return 1;
  }
  // The two differ just when the caller gave no body and one was created here. A body of the
  // caller's stays and loses the new domains alone.
  if (into != body) {
    factory->Remove(into);
  } else {
    for (VyrDomain* domain : made) into->RemoveDomain(domain, 1);
  }
  return 0;
}

VyrBody* GetOuterBoundaryOfShell(VyrTopData& topData, VyrBody* body, VyrShell* shell, VyrWire*& wire) {
  wire = nullptr;
  if (!body || !shell || !shell->IsIn(body) || !body->GetFactory()) {
    VyrKronull();
    return nullptr;
  }
  if (shell->IsClosed()) return nullptr;
  const VyrListPtrVyrCell edges = FindOuterEdges(*shell);
  // Fails before a body is created, so there is nothing to clean up yet.
  if (!edges.Size() || !IsClosedChains(edges)) return nullptr;
  VyrGeoFactory* factory = body->GetFactory();
  VyrBody* boundary = factory->CreateBody();
  const VyrListPtrVyrDomain made = BuildDomains(boundary, edges, {}, &topData);
  VyrDomain* outer = FindLargest(made);
  if (!outer) {
    factory->Remove(boundary);
    return nullptr;
  }
  for (VyrDomain* domain : made) {
    if (domain != outer) boundary->RemoveDomain(domain, 1);
  }
  wire = static_cast<VyrWire*>(outer);
  return boundary;
}

VyrBody* GetOuterBoundaryOfConnexFaces(VyrTopData& topData, VyrBody* body, VyrListPtrVyrFace& faces, VyrWire*& wire) {
  wire = nullptr;
  // Null entries are tolerated here and dropped below from a copy, which leaves the caller's list
  // as it was.
  const bool areInside =
      body && std::all_of(faces.begin(), faces.end(), [&](const VyrFace* face) { return !face || face->IsIn(body); });
  if (!areInside || !faces.Size() || !body->GetFactory()) {
    VyrKronull();
    return nullptr;
  }
  VyrListPtrVyrCell cells(faces);
  cells.RemoveNulls();
  VyrGeoFactory* factory = body->GetFactory();
  VyrBody* scratch = factory->CreateBody();
  VyrTopData data(topData.GetSoftwareConfiguration());
  const VyrListPtrVyrDomain made = BuildDomains(scratch, cells, {}, &data);
  VyrBody* boundary = nullptr;
  // Faces that do not hang together give more than one domain and so no boundary.
  if (made.Size() == 1 && made[1]->IsATypeOf(VyrShell::kTypeId) && !made[1]->IsClosed()) {
    boundary = GetOuterBoundaryOfShell(topData, scratch, static_cast<VyrShell*>(made[1]), wire);
  }
  // Must come after the boundary is built, since the shell being read lives in the scratch body;
  // the boundary has a body of its own.
  factory->Remove(scratch);
  return boundary;
}

/*
 * Intersects shells and wires and gives what they have in common as a new body. The Intersect
 * methods share one path: they turn down null operands, create the result body, give the domains
 * of both operands to a VyrContactFinder that works on that body, and leave the rest to
 * FillResult. That runs the finder and builds domains from its strings and isolated vertices, or
 * removes the body when there are none. All settings of the finder have to be made before
 * FillResult. The methods after these throw through VyrThrowNotImplemented.
 */
#include "VyrTopBooleanOperator.h"

#include "VyrBody.h"
#include "VyrContactFinder.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKronull.h"
#include "VyrLyingLinks.h"
#include "VyrMacroPoint.h"
#include "VyrShell.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

namespace {

// Domains of a dimension: the one that is given, else all of the body.
VyrListPtrVyrDomain GetOperand(const VyrBody* body, VyrDomain* only, int dimension) {
  VyrListPtrVyrDomain domains;
  // A given domain is taken as it is: neither its dimension nor whether it belongs to the body is
  // checked.
  if (only) {
    domains.Append(only);
  } else {
    // The dimension is passed for both bounds, so no other kind of domain gets in: the callers ask
    // for 2 to get shells and for 1 to get wires.
    body->GetAllDomains(domains, dimension, dimension);
  }
  return domains;
}

// One wire for each string, one vertex domain for each isolated vertex. Null, and no body, when nothing was found.
VyrBody* FillResult(VyrContactFinder& finder, VyrBody* into) {
  // The strings and vertices read below are the outcome of this run, so operands and options must
  // be set by now.
  finder.Run();
  for (const VyrContactFinder::String& string : finder.GetStrings()) {
    VyrWire* const wire = into->CreateWire();
    for (VyrEdge* const edge : string.edges) wire->AddCell(edge);
    into->AddDomain(wire);
  }
  for (VyrVertex* const vertex : finder.GetIsolatedVertices()) {
    VyrVertexInVolume* const domain = into->CreateVertexDomain();
    domain->AddCell(vertex);
    into->AddDomain(domain);
  }
  // The count of domains tells whether anything was found: two strings and one isolated vertex
  // give three, and the body is kept. With zero the body is taken out of its factory again, so the
  // caller has nothing to clean up.
  if (into->GetNbDomains()) return into;
  // From here on the caller's own pointer to this body must not be used either, only the returned
  // one.
  into->GetFactory()->Remove(into);
  return nullptr;
}

}  // namespace

VyrTopBooleanOperator::VyrTopBooleanOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body)
    : VyrTopologicalOperator(factory, data, body) {}

VyrTopBooleanOperator::~VyrTopBooleanOperator() = default;

VyrTopBooleanOperator* VyrCreateTopBooleanOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body) {
  return new VyrTopBooleanOperator(factory, data, body);
}

VyrBody* VyrTopBooleanOperator::IntersectShells(VyrBody* a, VyrBody* b, VyrShell* onlyA, VyrShell* onlyB, int,
                                                VyrListPtrKroVoidP* confusionBorders) {
  // Comes before the factory is taken from the first body. Null is also the answer when nothing is
  // found, so the return value alone does not tell the two cases apart.
  if (!a || !b) {
    VyrKronull();
    return nullptr;
  }
  // The result lives in the factory of the first operand, which need not be the one this operator
  // was created with.
  VyrBody* const result = a->GetFactory()->CreateBody();
  VyrContactFinder finder(result, GetSoftwareConfiguration());
  finder.SetOperand(0, GetOperand(a, onlyA, 2));
  finder.SetOperand(1, GetOperand(b, onlyB, 2));
  VyrBody* const filled = FillResult(finder, result);
  // Tests the returned pointer, not `result`, which has been removed when nothing was found. In
  // that case the caller's list stays as it was.
  if (filled && confusionBorders) {
    // The finder ends with this method, so each rim is copied to the heap to outlive it. Nothing
    // here deletes the copies: that falls to whoever holds the list, after a cast back to
    // VyrListPtrVyrEdge*.
    for (const VyrListPtrVyrEdge& rim : finder.GetRims()) confusionBorders->Append(new VyrListPtrVyrEdge(rim));
  }
  return filled;
}

VyrBody* VyrTopBooleanOperator::IntersectWiresShells(VyrBody* wires, VyrBody* shells, VyrWire* onlyWire,
                                                     VyrShell* onlyShell) {
  if (!wires || !shells) {
    VyrKronull();
    return nullptr;
  }
  VyrBody* const result = wires->GetFactory()->CreateBody();
  VyrContactFinder finder(result, GetSoftwareConfiguration());
  // The operands differ in dimension: wires go in as operand 0 and shells as operand 1.
  finder.SetOperand(0, GetOperand(wires, onlyWire, 1));
  finder.SetOperand(1, GetOperand(shells, onlyShell, 2));
  return FillResult(finder, result);
}

// A member of the base class, which VyrTopBooleanOperator brings in with a using declaration
// beside its own intersections.
VyrBody* VyrTopologicalOperator::IntersectWires(VyrWire* first, VyrWire* second, VyrBody* firstBody,
                                                VyrBody* secondBody, int, int, unsigned char, int) {
  if (!first || !second) {
    VyrKronull();
    return nullptr;
  }
  VyrBody* const result = first->GetFactory()->CreateBody();
  VyrContactFinder finder(result, GetSoftwareConfiguration());
  finder.SetOperand(0, VyrListPtrVyrDomain{first});
  finder.SetOperand(1, VyrListPtrVyrDomain{second});
  // Wires of one body may be joined at a vertex, which is no crossing between them. The bodies are
  // only compared, never read, so two null pointers count as the same body.
  if (firstBody == secondBody) finder.SetIgnoreSharedVertices();
  return FillResult(finder, result);
}

VyrBody* VyrTopBooleanOperator::IntersectWiresOnShell(VyrShell* support, VyrWire* first, VyrWire* second,
                                                      VyrBody* firstBody, VyrBody* secondBody, unsigned char) {
  if (!support || !first || !second) {
    VyrKronull();
    return nullptr;
  }
  VyrBody* const result = first->GetFactory()->CreateBody();
  VyrContactFinder finder(result, GetSoftwareConfiguration());
  finder.SetOperand(0, VyrListPtrVyrDomain{first});
  finder.SetOperand(1, VyrListPtrVyrDomain{second});
  VyrListPtrVyrFace faces;
  // Cells are counted from 1, the last one included: a shell of three faces is read at 1, 2 and 3.
  // The cast is unchecked and relies on a shell having only faces as its cells.
  for (int i = 1; i <= support->GetNbCells(); ++i) faces.Append(static_cast<VyrFace*>(support->GetCell(i)));
  finder.SetCommonShell(faces);
  if (firstBody == secondBody) finder.SetIgnoreSharedVertices();
  return FillResult(finder, result);
}

int VyrTopBooleanOperator::BodyDisconnectable(VyrBody*, VyrBody*) {
  VyrThrowNotImplemented();
}

void VyrTopBooleanOperator::FlattenVertexInFace(VyrVertex*, VyrFace*) {
  VyrThrowNotImplemented();
}

void VyrTopBooleanOperator::TransferConfusedIEFromFace(VyrEdge*, VyrFace*, VyrFace*) {
  VyrThrowNotImplemented();
}

void VyrTopBooleanOperator::RetrieveLyingOnOrCuttingPoint(VyrVertex*, VyrListPtrVyrPoint&) {
  VyrThrowNotImplemented();
}

VyrTopLyingOnDiagnostic VyrTopBooleanOperator::DuplicateLyingEdges(VyrWire*, VyrShell*, int, VyrListPtrVyrFace&,
                                                                   VyrListPtrVyrEdge&, VyrListPtrVyrCell&,
                                                                   VyrListPtrVyrCell&, VyrListPtrVyrCell&,
                                                                   VyrRawColldouble&) {
  VyrThrowNotImplemented();
}

void VyrTopBooleanOperator::RelimitWireProjection(VyrEdge*, VyrWire*, VyrFace*, VyrPCurve*, VyrEdgeCurve*,
                                                  const VyrCrvParam&, const VyrCrvParam&, VyrMathDirection*, short,
                                                  VyrMathSetOfPointsND**, VyrListPtrVyrEdge&, VyrListPtrVyrVertex&,
                                                  VyrRawColldouble&) {
  VyrThrowNotImplemented();
}

void VyrTopBooleanOperator::InsertDegenerateWireProjection(VyrEdge*, VyrWire*, VyrFace*, VyrVertex*,
                                                           VyrMathDirection*) {
  VyrThrowNotImplemented();
}

/*
 * Crosses shells and wires and returns their meeting as a new body, or null when there is none.
 * The crossing methods share one path: they make an empty body, hand two operands to a contact
 * finder and let FillResult run it, report origins and remove the body on failure.
 * BodyDisconnectable tries a cut on copies and compares the number of connected parts. The
 * remaining methods rearrange the lying links of single cells or collect projected edges and
 * vertices in the wire solutions.
 */
#include "VyrTopBooleanOperator.h"

#include <algorithm>
#include <array>

#include "NewTopoProtectedUtilities.h"
#include "VyrAllDomainsOf.h"
#include "VyrBody.h"
#include "VyrBodyOwner.h"
#include "VyrCellGroups.h"
#include "VyrContactFinder.h"
#include "VyrDomainCuts.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroAttribute.h"
#include "VyrKroJournalList.h"
#include "VyrLyingLinks.h"
#include "VyrMacroPoint.h"
#include "VyrMeetingWires.h"
#include "VyrPCurve.h"
#include "VyrPartedCopy.h"
#include "VyrReportedCells.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopData.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "VyrWireSolutions.h"

namespace {

// Domains of a dimension: the one that is given, else all of the body.
VyrListPtrVyrDomain GetOperand(const VyrBody* body, VyrDomain* only, int dimension) {
  VyrListPtrVyrDomain domains;
  // The given domain is taken without a look at its dimension or its owner, so the caller must
  // pass one that fits.
  if (only) {
    domains.Append(only);
  } else {
    body->GetAllDomains(domains, dimension, dimension);
  }
  return domains;
}

VyrListPtrVyrCell GetCells(const VyrDomain* domain) {
  VyrListPtrVyrCell cells;
  for (int i = 1; i <= domain->GetNbCells(); ++i) cells.Append(domain->GetCell(i));
  return cells;
}

// Edges, free vertices and the ends of wires come from the nearest cells of both operands on which they lie.
void ReportOrigins(const VyrBody& found, VyrKroJournalList& journal) {
  // Must run after the finder has filled the body, because it reads the finished cells and their
  // containers.
  VyrListPtrVyrCell cells;
  VyrGetReportedCells(&found, cells);
  for (VyrCell* const cell : cells) {
    VyrListPtrVyrCell supports;
    NewTopoProtectedUtilities::RetrieveContainers(cell, supports);
    journal.ReportCreation(supports, cell);
  }
}

// Null, and no body, when nothing was found.
VyrBody* FillResult(VyrContactFinder& finder, VyrBody* into, VyrKroJournalList* journal) {
  // The body changes hands here: it goes back to the caller when something was found and is
  // removed otherwise. An exception while origins are reported removes it as well, so no
  // half-finished result stays in the factory.
  try {
    if (finder.FillBody()) {
      if (journal) ReportOrigins(*into, *journal);
      return into;
    }
  } catch (...) {
    into->GetFactory()->Remove(into);
    throw;
  }
  into->GetFactory()->Remove(into);
  return nullptr;
}

// Directions in which a wire runs where a vertex lies on it.
std::vector<VyrMathVector> GetTangents(VyrVertex& vertex, const VyrWire& wire) {
  std::vector<VyrMathVector> tangents;
  VyrListPtrVyrCell supports, edges;
  // The supports are fetched without naming a body, so the ones outside the wire have to be
  // dropped in the loop.
  vertex.GetLyingOnCells(nullptr, supports);
  for (VyrCell* const support : supports) {
    if (!support->IsIn(&wire)) continue;
    // On a corner of the wire the vertex collects the edges that meet there, so it can yield two
    // tangents; inside an edge it yields that edge alone.
    if (support->GetDimension() == 0) support->GetBoundedCells(&wire, edges);
    if (support->GetDimension() == 1) edges.Append(support);
  }
  // An edge can be reached both directly and through its end vertex, and would then be evaluated
  // twice.
  edges.RemoveDuplicates();
  for (VyrCell* const cell : edges) {
    const auto* const edge = static_cast<VyrEdge*>(cell);
    VyrCrvParam at;
    VyrMathVector tangent;
    // An edge without a parameter at the point, or without a tangent there, adds nothing. The list
    // may thus be empty, and the caller then finds no tangency.
    if (edge->GetCurve()->GetParam(vertex.GetMathPoint(), at) && edge->GetTangent(at, tangent)) {
      tangents.push_back(tangent);
    }
  }
  return tangents;
}

// Marks the curves along which two wires run together, and the points where they touch.
void MarkTangency(const VyrBody& found, const VyrWire& first, const VyrWire& second) {
  // Bound for the length of the cross product of two tangents. For unit vectors this is the sine
  // of the angle, so 1e-4 means about 0.006 degrees.
  constexpr double kTangent = 1e-4;
  VyrListPtrVyrCell edges;
  found.GetAllCells(edges, 1);
  for (VyrCell* const edge : edges) edge->GetGeometry()->PutAttribute(new VyrKroAttrTangentCrvCrvWarning);
  for (const VyrDomain* const domain : VyrDomainsOf(&found)) {
    // Free points are looked at here; the ends of the found edges belong to domains of dimension 1
    // and are passed over.
    if (domain->GetDimension() != 0) continue;
    auto& vertex = static_cast<VyrVertex&>(*domain->GetCell(1));
    bool isTangent = false;
    for (const VyrMathVector& a : GetTangents(vertex, first)) {
      // The cross product vanishes for parallel and for opposite vectors, so it makes no
      // difference in which sense the wires run. One matching pair of tangents is enough.
      for (const VyrMathVector& b : GetTangents(vertex, second)) isTangent |= (a ^ b).Norm() < kTangent;
    }
    if (isTangent) vertex.GetPoint()->GetPoint(1)->PutAttribute(new VyrKroAttrTangentCrvCrvWarning);
  }
}

}  // namespace

VyrTopBooleanOperator::VyrTopBooleanOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body)
    : VyrTopologicalOperator(factory, data, body) {}

VyrTopBooleanOperator::~VyrTopBooleanOperator() = default;

VyrTopBooleanOperator* VyrCreateTopBooleanOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body) {
  return new VyrTopBooleanOperator(factory, data, body);
}

// Crosses all shells of both bodies, or just the given one on either side. A nonzero cutFollows
// asks the finder for a contact that is to serve as a cut instead of a plain section.
VyrBody* VyrTopBooleanOperator::IntersectShells(VyrBody* a, VyrBody* b, VyrShell* onlyA, VyrShell* onlyB,
                                                int cutFollows, VyrListPtrKroVoidP* confusionBorders) {
  // Null input gives the same answer as bodies that do not meet, so callers cannot tell the two
  // apart by the result.
  if (VyrIsMissing({a, b})) return nullptr;
  VyrBody* const result = a->GetFactory()->CreateBody();
  VyrContactFinder finder(result, GetSoftwareConfiguration(), room_);
  finder.SetOperand(0, GetOperand(a, onlyA, 2));
  finder.SetOperand(1, GetOperand(b, onlyB, 2));
  finder.SetPurpose(cutFollows ? VyrContactFinder::Purpose::Cut : VyrContactFinder::Purpose::Section);
  VyrBody* const filled = FillResult(finder, result, GetJournal());
  if (filled && confusionBorders) {
    // The finder ends with this method, so each rim is copied to a list on the heap. The receiver
    // sees untyped pointers and has to delete them as VyrListPtrVyrEdge.
    for (const VyrListPtrVyrEdge& rim : finder.GetRims()) confusionBorders->Append(new VyrListPtrVyrEdge(rim));
  }
  return filled;
}

VyrBody* VyrTopBooleanOperator::IntersectWiresShells(VyrBody* wires, VyrBody* shells, VyrWire* onlyWire,
                                                     VyrShell* onlyShell) {
  if (VyrIsMissing({wires, shells})) return nullptr;
  VyrBody* const result = wires->GetFactory()->CreateBody();
  VyrContactFinder finder(result, GetSoftwareConfiguration());
  // The operands differ in dimension: wires are domains of dimension 1 and go first, shells are of
  // dimension 2 and go second.
  finder.SetOperand(0, GetOperand(wires, onlyWire, 1));
  finder.SetOperand(1, GetOperand(shells, onlyShell, 2));
  return FillResult(finder, result, GetJournal());
}

namespace {
// Straight edges that all lead forward meet nowhere but at their common ends.
bool LeadsForward(const VyrWire& wire) {
  // An edge must be at least this many resolutions long: with a resolution of 0.001, one of 0.009
  // makes the test fail. Shorter edges have no dependable direction.
  constexpr double kLeastLength = 10;  // in resolutions
  const double resolution = wire.GetTolerance().GetResolution();
  std::vector<std::array<VyrMathPoint, 2>> edges;
  for (int i = 1; i <= wire.GetNbCells(); ++i) {
    short sense = 1;
    const auto* const edge = static_cast<VyrEdge*>(wire.GetCell(i, &sense));
    const VyrEdgeCurve* const curve = edge->GetCurve();
    if (!curve || !curve->IsStraight()) return false;
    VyrCrvParam start, end;
    edge->GetEndParams(start, end);
    // Start and end are put in the order in which the wire runs, since the chain test and the
    // directions below depend on it.
    if (sense < 0) std::swap(start, end);
    edges.push_back({curve->EvalPoint(start), curve->EvalPoint(end)});
    // The wire counts from 1 and the vector from 0, so edges[i - 1] is the current edge. For i = 3
    // the end of edges[1] must coincide with the start of edges[2]; a gap makes the answer false.
    const bool goesOn = i == 1 || edges[i - 2][1].DistanceTo(edges[i - 1][0]) <= resolution;
    if (!goesOn || edges.back()[0].DistanceTo(edges.back()[1]) < kLeastLength * resolution) return false;
  }
  // Overall direction, from the start of the first edge to the end of the last.
  VyrMathVector forward = edges.back()[1] - edges.front()[0];
  forward.Normalize();
  return std::ranges::all_of(edges, [&](const auto& edge) {
    const VyrMathVector along = edge[1] - edge[0];
    // Each edge may deviate by up to 60 degrees, as the cosine of that is 1/2. It then advances by
    // at least half its length, so a later edge cannot come back to an earlier one. With forward
    // (1, 0, 0), the edge (3, 4, 0) passes with 3 >= 2.5, while (2, 4, 0) fails with 2 < 2.24.
    return along * forward >= along.Norm() / 2;
  });
}
}  // namespace

// A wire may be crossed with itself; its edges must not cross themselves then.
VyrBody* VyrTopologicalOperator::IntersectWires(VyrWire* first, VyrWire* second, VyrBody* firstBody,
                                                VyrBody* secondBody, int, int tangentMarks, unsigned char, int) {
  if (VyrIsMissing({first, second})) return nullptr;
  // A wire of one edge has no other edge to meet. The straight-line test spares the finder a
  // search whose outcome is known, and applies just when both sides are in the same body.
  if (first == second && (first->GetNbCells() == 1 || (firstBody == secondBody && LeadsForward(*first))))
    return nullptr;
  // Made after the early returns, so that none of them leaves an empty body in the factory.
  VyrBody* const result = first->GetFactory()->CreateBody();
  VyrContactFinder finder(result, GetSoftwareConfiguration());
  finder.SetOperand(0, VyrListPtrVyrDomain{first});
  finder.SetOperand(1, VyrListPtrVyrDomain{second});
  // Within one body, neighbouring edges meet in vertices they share, which is how they are
  // connected and not a contact.
  if (firstBody == secondBody) finder.SetIgnoreSharedVertices();
  VyrBody* const filled = FillResult(finder, result, GetJournal());
  if (filled && tangentMarks) MarkTangency(*filled, *first, *second);
  return filled;
}

// Works like IntersectWires, but tells the finder on which faces to look for the meeting. The
// support itself is not an operand, and a wire crossed with itself gets no shortcut here.
VyrBody* VyrTopBooleanOperator::IntersectWiresOnShell(VyrShell* support, VyrWire* first, VyrWire* second,
                                                      VyrBody* firstBody, VyrBody* secondBody, unsigned char,
                                                      int tangentMarks) {
  if (VyrIsMissing({support, first, second})) return nullptr;
  VyrBody* const result = first->GetFactory()->CreateBody();
  VyrContactFinder finder(result, GetSoftwareConfiguration());
  finder.SetOperand(0, VyrListPtrVyrDomain{first});
  finder.SetOperand(1, VyrListPtrVyrDomain{second});
  VyrListPtrVyrFace faces;
  // The cells of the shell are cast to faces unchecked, so the support must be a shell of faces.
  for (int i = 1; i <= support->GetNbCells(); ++i) faces.Append(static_cast<VyrFace*>(support->GetCell(i)));
  finder.SetCommonFaces(faces, true);
  if (firstBody == secondBody) finder.SetIgnoreSharedVertices();
  VyrBody* const filled = FillResult(finder, result, GetJournal());
  if (filled && tangentMarks) MarkTangency(*filled, *first, *second);
  return filled;
}

namespace {
VyrBody* CopyWhole(VyrBody* body, VyrTopData& data) {
  VyrBody* const copy = body->GetFactory()->CreateBody();
  const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(copy->CreateSmartDuplicator(body, &data));
  duplicator->SetFullDuplication(1);
  duplicator->Run();
  return copy;
}
}  // namespace

// The cut is tried on a copy. Its links are put back to what they were.
int VyrTopBooleanOperator::BodyDisconnectable(VyrBody* shell, VyrBody* wire) {
  if (VyrIsMissing({shell, wire})) return 0;
  // Local data without the journal of this operator, so the trial leaves no records in the
  // caller's journal.
  VyrTopData data(GetSoftwareConfiguration());
  // The wires are made to meet the shell on a full copy, which its owner removes at the end; the
  // caller's wire body is not handed to that step.
  const VyrBodyOwner meeting(CopyWhole(wire, data));
  VyrLetWiresMeet(meeting.get(), shell, &data);
  VyrBodyOwner trial(VyrMakePartedCopy(shell, meeting.get(), &data));
  // Packs are the groups of connected cells when the cuts act as barriers. A shell without cut
  // records is grouped with an empty list of barriers, that is, by its connections alone.
  int packs = 0;
  for (const VyrShell* const copy : VyrAllDomainsOf<VyrShell>(trial.get())) {
    const VyrDomainCuts* const cuts = VyrDomainCuts::Get(copy);
    packs += VyrCellGroups(GetCells(copy), cuts ? cuts->GetBarriers() : VyrListPtrVyrCell()).Size();
  }
  // Has to come before the reset, as it works on the shells of the trial body.
  VyrForgetParting(trial.get());
  trial.reset();
  int parts = 0;
  for (const VyrShell* const part : VyrAllDomainsOf<VyrShell>(shell)) parts += VyrCellGroups(GetCells(part)).Size();
  // More groups than before means that the wire separates something. A connected shell has 1 part:
  // a wire right across it gives 2 packs and the answer 1, a wire that ends inside it leaves 1
  // pack and gives 0.
  return packs > parts;
}

// Of several border cells at one place the one of the lowest dimension stays.
void VyrTopBooleanOperator::FlattenVertexInFace(VyrVertex* vertex, VyrFace* face) {
  if (VyrIsMissing({vertex, face})) return;
  if (!vertex->HasLyingLinks()) return;
  VyrLyingLinks& links = vertex->GetLyingLinks();
  const VyrCell* kept = nullptr;
  // GetLink counts from 1 and returns null past the last link, which ends the loop.
  for (int i = 1; const VyrLyingLink* const link = links.GetLink(i); ++i) {
    const bool isOnBorder = link->support->IsBounding(face);
    // A vertex that lies on both an edge and a vertex of the border keeps the latter, since 0 < 1.
    // Among equal dimensions the first link wins because the comparison is strict.
    if (isOnBorder && (!kept || link->support->GetDimension() < kept->GetDimension())) kept = link->support;
  }
  // Goes backwards, so that a removal does not shift the links still to be visited. Links to cells
  // that do not bound the face stay, and without a border link nothing is removed.
  for (int i = links.GetNbLinks(); i > 0; --i) {
    const VyrLyingLink* const link = links.GetLink(i);
    if (link->support != kept && link->support->IsBounding(face)) links.Remove(link->support, link->seenFrom);
  }
}

// Moves the links that the edge has to border cells of one face, as seen from that face, so that
// they are seen from the other. Support and place are kept.
void VyrTopBooleanOperator::TransferConfusedIEFromFace(VyrEdge* edge, VyrFace* from, VyrFace* to) {
  if (VyrIsMissing({edge, from, to})) return;
  if (!edge->HasLyingLinks()) return;
  VyrLyingLinks& links = edge->GetLyingLinks();
  for (int i = links.GetNbLinks(); i > 0; --i) {
    // Copied by value, because the entry in the list is gone after Remove and is still needed for
    // Add.
    VyrLyingLink link = *links.GetLink(i);
    if (link.seenFrom != from || !link.support->IsBounding(from)) continue;
    links.Remove(link.support, from);
    // With another face entered here, a link that was added again fails the test above and is not
    // moved twice.
    link.seenFrom = to;
    links.Add(link);
  }
}

void VyrTopBooleanOperator::RetrieveLyingOnOrCuttingPoint(VyrVertex* vertex, VyrListPtrVyrPoint& points) {
  if (VyrIsMissing({vertex})) return;
  if (!vertex->HasLyingLinks() || !vertex->GetPoint()) return;
  for (int i = 1; const VyrLyingLink* const link = vertex->GetLyingLinks().GetLink(i); ++i) {
    for (int k = 1; k <= vertex->GetPoint()->GetNbPoints(); ++k) {
      // Compared by identity, not by position: a point counts if it is the very object a link
      // names as its place. A point named by two links is added once, and what the list held
      // before stays.
      if (vertex->GetPoint()->GetPoint(k) == link->place) points.AppendIfAbsent(static_cast<VyrPoint*>(link->place));
    }
  }
}

// ---- Wires projected edge by edge and face by face

VyrTopLyingOnDiagnostic VyrTopBooleanOperator::DuplicateLyingEdges(
    VyrWire* wire, VyrShell* shell, int, VyrListPtrVyrFace& covered, VyrListPtrVyrEdge& toProject,
    VyrListPtrVyrCell& references, VyrListPtrVyrCell& results, VyrListPtrVyrCell& supports,
    VyrRawColldouble& distances) {
  if (VyrIsMissing({wire, shell})) return VyrTopLyingOnNone;
  // Finds a face of the shell that carries the edge, directly or through an edge of that face. The
  // first match is returned.
  const auto findFace = [&](VyrEdge* edge) -> VyrCell* {
    VyrListPtrVyrCell carriers;
    GetAllCellSupports(edge, carriers);
    for (VyrCell* const carrier : carriers) {
      VyrListPtrVyrCell faces{carrier};
      // For an edge as carrier, the carrier itself is replaced by the faces it bounds in the
      // shell; the comma ties both calls to the condition.
      if (carrier->GetDimension() == 1) faces.RemoveAll(), carrier->GetBoundedCells(shell, faces);
      for (VyrCell* const face : faces) {
        // An empty list of covered faces means no restriction.
        const bool isWanted = !covered.Size() || covered.Locate(static_cast<VyrFace*>(face));
        if (face->IsIn(shell) && isWanted) return face;
      }
    }
    return nullptr;
  };
  int lying = 0;
  for (int i = 1; i <= wire->GetNbCells(); ++i) {
    auto* const edge = static_cast<VyrEdge*>(wire->GetCell(i));
    VyrCell* const face = findFace(edge);
    if (!face) {
      toProject.Append(edge);
      continue;
    }
    ++lying;
    // The four lists run in parallel: one index gives the edge, its copy, its face and the
    // distance, which is 0 because the edge lies on the face.
    references.Append(edge);
    results.Append(GetWireSolutions().AddCopy(edge, wire));
    supports.Append(face);
    distances.Append(0);
  }
  // Of three edges, none lying gives None, two give Some and three give All. toProject has to be
  // empty on entry, since earlier entries would turn All into Some.
  return lying == 0 ? VyrTopLyingOnNone : toProject.Size() ? VyrTopLyingOnSome : VyrTopLyingOnAll;
}

void VyrTopBooleanOperator::RelimitWireProjection(VyrEdge* edge, VyrWire* wire, VyrFace* face, VyrPCurve* pcurve,
                                                  VyrEdgeCurve* curve, const VyrCrvParam& start, const VyrCrvParam& end,
                                                  VyrMathDirection*, short sense, VyrMathSetOfPointsND** map,
                                                  VyrListPtrVyrEdge& edges, VyrListPtrVyrVertex& vertices,
                                                  VyrRawColldouble& distances) {
  if (VyrIsMissing({edge, wire, face, pcurve, curve})) return;
  // The limits come as parameters of the edge curve and are stored as parameters of the pcurve.
  double from = curve->ConvertParam(start, pcurve).GetParam(), to = curve->ConvertParam(end, pcurve).GetParam();
  // The limits are ordered to run in the given sense. From 2 to 5 with sense -1 the product is -3,
  // so they are swapped to run from 5 to 2.
  if ((to - from) * sense < 0) std::swap(from, to);
  GetWireSolutions().Add({edge, wire, face, pcurve, from, to, map ? *map : nullptr}, edges, vertices, distances);
}

void VyrTopBooleanOperator::InsertDegenerateWireProjection(VyrEdge* edge, VyrWire* wire, VyrFace*, VyrVertex* vertex,
                                                           VyrMathDirection*) {
  // Edge and wire are just checked for null; the vertex alone goes into the solutions. The face
  // may be null.
  if (VyrIsMissing({edge, wire, vertex})) return;
  GetWireSolutions().Add(vertex);
}

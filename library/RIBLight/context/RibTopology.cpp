/*
 * Builds, edits and removes shells, faces, edges and vertices of a body for the rib code. Most
 * functions stand alone, but GetShellEdges gathers its edges through GetFaceEdges. Missing input
 * mostly ends a function early with an empty, null or false result, while a few inconsistent
 * states throw. Removal works from the inside out: edges that nobody asked to keep go first, then
 * the face. Where orientation matters, 1 and -1 are the two senses and 2 is the starting value
 * before one is read.
 */
#include "RibTopology.h"

#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrBorderIterator.h"
#include "VyrBoundedDomainIterator.h"
#include "VyrBoundedIterator.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrGeoTools.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrMacroPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrTopTools.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"

// ---- Domains and removal

void BuildDomains(VyrBody* body, VyrSoftwareConfiguration* configuration, VyrDomain* domain,
                  VyrListPtrVyrDomain& domains) {
  if (VyrIsMissing({body, domain})) return;
  VyrListPtrVyrCell cells;
  VyrRawCollint orientations;
  // Cells and orientations are copied out first, because the domain is emptied before the builder
  // sorts the same cells into new domains.
  for (int i = 1; i <= domain->GetNbCells(); ++i) {
    short orientation = 2;
    cells.Append(domain->GetCell(i, &orientation));
    orientations.Append(orientation);
  }
  domain->RemoveAllCells();
  VyrTopData data(configuration);
  const std::unique_ptr<VyrTopToolsCreateDomains> builder(
      VyrCreateTopCreateDomains(body, cells, orientations, domains, &data));
  if (!builder) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  try {
    builder->Run();
  } catch (const VyrError&) {
    // The list holds what was made before.
  }
}

void CleanAndRemove(VyrBody* body, VyrShell* shell) {
  VyrGeoFactory* const factory = body ? body->GetFactory() : nullptr;
  // A missing body or factory throws, whereas a missing shell merely ends the call, so a caller
  // may pass a null shell.
  if (!factory) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  if (VyrIsMissing({shell})) return;
  // The shell leaves the body before the factory removes it, so the body does not go on holding a
  // removed object.
  body->RemoveDomain(shell);
  factory->Remove(shell, 1);
}

namespace {
// Withdraws what the journal says of the face's modification, which is told with its edges.
void WithdrawReports(VyrKroJournalList& journal, const VyrFace& face) {
  VyrListPtrVyrKroJournal reports;
  journal.SearchReportsAbout(&face, reports);
  for (VyrKroJournal* report : reports) {
    VyrKroJournalItem* const item = report->GetItem();
    const VyrKroJournalInfo* const info = item ? item->GetAssociatedInfo() : nullptr;
    // Only modification items whose info has a number above 0 are switched off; the other reports
    // stay active.
    if (item && item->GetType() == VyrKroJournal::Modification && info && info->GetNumber() > 0) item->SetActiveMode(0);
  }
}
}  // namespace

void CleanAndRemove(VyrBody* body, VyrSoftwareConfiguration* configuration, VyrFace* face,
                    VyrListPtrVyrEdge* keptEdges1, VyrListPtrVyrEdge* keptEdges2, VyrKroJournalList* journal,
                    bool report1, bool report2, VyrListPtrVyrFace* facesToRemove) {
  if (VyrIsMissing({body, face})) return;
  // The operator gets the journal only if at least one kind of report is wanted, so both flags
  // false means a silent removal.
  const bool isReported = journal && (report1 || report2);
  VyrTopData data(configuration, isReported ? journal : nullptr);
  VyrTopologicalOperator op(body->GetFactory(), &data, body);
  if (isReported) op.SetReporting(report1, report2);

  VyrListPtrVyrEdge edges;
  // The edges are collected into a separate list, since destroying them while walking the face
  // would change what is being walked.
  VyrTopTools::GetAllEdges(face, edges);
  for (VyrEdge* edge : edges) {
    // An edge found in either list survives, and both lists are optional.
    const bool isKept = (keptEdges1 && keptEdges1->Locate(edge)) || (keptEdges2 && keptEdges2->Locate(edge));
    if (!isKept) op.DestroyEdge(edge, 0, nullptr, false, false);
  }
  // This comes after the edges are destroyed, so their reports are made with the flags as given.
  // From here on the second kind of report is off, and the removal of the face itself does not use
  // it.
  if (journal && report2 && VyrIsAtLevel(configuration, VyrKroVersionLevel_Draft_PbJournal_RI0345467)) {
    WithdrawReports(*journal, *face);
    op.SetReporting(report1, false);
  }
  // With a list given, the face is only noted for the caller to remove later, yet its edges that
  // were not kept are already destroyed.
  facesToRemove ? facesToRemove->Append(face) : op.RemoveCell(face);
}

// ---- Edges

void GetFaceEdges(VyrFace* face, VyrListPtrVyrEdge& edges) {
  // The output is cleared before the input is tested, so a missing face leaves an empty list and
  // not the caller's old edges.
  edges.RemoveAll();
  if (VyrIsMissing({face})) return;
  const std::unique_ptr<VyrBorderIterator> border(face->CreateBorderIterator());
  if (VyrIsMissing({border.get()})) return;
  while (VyrCell* const cell = border->Next()) {
    auto* const edge = VyrAs<VyrEdge>(cell);
    edge ? edges.Append(edge) : VyrKronull();
  }
}

void GetShellEdges(VyrShell* shell, VyrListPtrVyrEdge& edges) {
  edges.RemoveAll();
  if (VyrIsMissing({shell})) return;
  for (int i = 1; i <= shell->GetNbCells(); ++i) {
    VyrListPtrVyrEdge ofFace;
    GetFaceEdges(VyrAs<VyrFace>(shell->GetCell(i)), ofFace);
    edges.Append(ofFace);
  }
  // An edge between two faces of the shell has been appended once for each of them, so the repeats
  // are dropped here.
  edges.RemoveDuplicates();
}

// ---- New bodies, edges

VyrBody* CreateBodyFromVertices(VyrGeoFactory* factory, VyrListPtrVyrVertex& vertices) {
  if (VyrIsMissing({factory})) return nullptr;
  // All vertices are tested before the body is created, so a null one in the list does not leave a
  // half-filled body in the factory.
  for (VyrVertex* vertex : vertices) {
    if (VyrIsMissing({vertex})) return nullptr;
  }
  VyrBody* const body = factory->CreateBody(1, "Unknown");
  for (VyrVertex* vertex : vertices) {
    // Each vertex gets a domain of its own, so three vertices give a body with three domains.
    VyrDomain* const domain = body->CreateVertexDomain();
    domain->AddCell(vertex, 1);
    body->AddDomain(domain, 3);
  }
  return body;
}

// Works upwards from the geometry: the curve gives an edge curve, the two parameters give points
// on it, the points give vertices, and the edge joins them. A missing edge curve or point returns
// null before any vertex or edge is made in the body.
VyrEdge* CreateEdgeFromGeometry(VyrBody* body, VyrCurve* curve, const VyrCrvParam& start, const VyrCrvParam& end) {
  if (VyrIsMissing({body, curve})) return nullptr;
  VyrGeoFactory* const factory = body->GetFactory();
  const VyrCrvLimits limits(start, end, 1);
  const short orientation = 1;
  VyrEdgeCurve* const edgeCurve = factory->CreateEdgeCurve({curve}, &limits, &orientation, 0.0);
  if (VyrIsMissing({edgeCurve})) return nullptr;
  VyrPointOnEdgeCurve* const startPoint = factory->CreatePointOnEdgeCurve(edgeCurve, curve, start);
  VyrPointOnEdgeCurve* const endPoint = factory->CreatePointOnEdgeCurve(edgeCurve, curve, end);
  if (VyrIsMissing({startPoint, endPoint})) return nullptr;
  VyrVertex* const startVertex = body->CreateVertex(factory->CreateMacroPoint({startPoint}));
  VyrVertex* const endVertex = body->CreateVertex(factory->CreateMacroPoint({endPoint}));
  VyrEdge* const edge = body->CreateEdge(edgeCurve, 1);
  // Side 1 takes the start of the edge and side -1 its end, each with the point that lies on the
  // new edge curve.
  edge->SetVertex(startVertex, 1, startPoint);
  edge->SetVertex(endVertex, -1, endPoint);
  return edge;
}

// Makes a second edge on the same edge curve, with new vertices that reuse the points of vertexA
// and vertexB. The outputs are not written when something is missing, so callers should set them
// to null beforehand.
void CreateTrackAndVertices(VyrBody* body, VyrEdge* edge, VyrVertex* vertexA, VyrVertex* vertexB, VyrEdge*& newEdge,
                            VyrVertex*& newVertexA, VyrVertex*& newVertexB) {
  if (VyrIsMissing({body, edge, vertexA, vertexB})) return;
  VyrPointOnEdgeCurve *startPoint = nullptr, *endPoint = nullptr;
  edge->GetEndPoints(startPoint, endPoint);
  short orientation = 0;
  VyrEdgeCurve* const curve = edge->GetCurve(&orientation);
  if (VyrIsMissing({startPoint, endPoint, curve})) return;
  newEdge = body->CreateEdge(curve, orientation);
  newVertexA = body->CreateVertex(vertexA->GetPoint());
  newVertexB = body->CreateVertex(vertexB->GetPoint());

  VyrCrvParam startParam, endParam;
  edge->GetEndParams(startParam, endParam);
  const bool isForward = startParam < endParam;
  // vertexA stays paired with the start point and vertexB with the end point; only the sides they
  // take can swap. With parameters 0 and 5, orientation 1 puts A on side 1, while orientation -1
  // puts B there. Parameters in falling order reverse both cases.
  const bool aStarts = orientation >= 1 ? isForward : !isForward;
  newEdge->SetVertex(aStarts ? newVertexA : newVertexB, 1, aStarts ? startPoint : endPoint);
  newEdge->SetVertex(aStarts ? newVertexB : newVertexA, -1, aStarts ? endPoint : startPoint);
}

// ---- Orientation

bool AddFaceIntoShellWithCorrectOri(VyrCell* face, VyrShell* shell, VyrBody* body) {
  if (VyrIsMissing({face, shell, body})) return false;
  const std::unique_ptr<VyrBorderIterator> border(face->CreateBorderIterator());
  if (VyrIsMissing({border.get()})) return false;
  // The first border edge that already has a neighbour in the shell decides the orientation; the
  // edges after it are not looked at. Without such an edge the face is not added and the result is
  // false.
  short side = 2;
  while (VyrCell* const edge = border->Next(&side)) {
    VyrRawCollint sides;  // on which the neighbours lie, as the shell sees them
    VyrBoundedIterator neighbours(edge, body);
    short neighbourSide = 2;
    while (VyrCell* const neighbour = neighbours.Next(&neighbourSide)) {
      short orientation = 2;
      // The side in the neighbour times the neighbour's orientation in the shell gives the side
      // the shell sees: side 1 in a face held with -1 counts as -1.
      if (shell->GetPosition(neighbour, &orientation)) sides.AppendIfAbsent(neighbourSide * orientation);
    }
    if (!sides.Size()) continue;
    // Two different values mean that the shell already has faces on both sides of this edge, so no
    // orientation of the new face would fit.
    if (sides.Size() > 1) return false;
    // The new face must lie opposite its neighbour. If the shell sees the neighbour on 1 and this
    // face has the edge on 1, it goes in with -1, which makes its own side -1.
    shell->AddCell(face, side == sides[1] ? -1 : 1);
    return true;
  }
  return false;
}

// Tells whether the cell is held by the domain in the wanted sense: 1 if so, -1 if reversed, 0
// without a cell. A domain that does not hold the cell, or holds it with neither 1 nor -1, counts
// as agreeing, and found then takes the wanted value.
int GetGoodOrientation(VyrCell* cell, VyrBody* body, VyrDomain* domain, short wanted, short& found) {
  if (wanted != 1 && wanted != -1) throw QuillonInternalError(QuillonFault::Inconsistent);
  found = 2;
  if (VyrIsMissing({cell})) return 0;
  VyrBoundedDomainIterator holders(cell, body);
  short orientation = 2;
  while (VyrDomain* const holder = holders.Next(&orientation)) {
    if (holder != domain) continue;
    found = orientation;
    break;
  }
  if (found == 1 || found == -1) return found == wanted ? 1 : -1;
  found = wanted;
  return 1;
}

// ---- Vertices

bool MergeVerticesIfYouCan(VyrTopologicalOperator* op, VyrVertex* vertexA, VyrVertex* vertexB, double tolerance,
                           int mode) {
  if (VyrIsMissing({op, vertexA, vertexB})) return false;
  if (VyrIsMissing({vertexA->GetPoint(), vertexB->GetPoint()})) return false;
  // The limit is the given tolerance widened by the resolution of vertexA's tolerance. A distance
  // equal to the limit still merges.
  const double limit = tolerance + vertexA->GetTolerance().GetResolution();
  if (vertexA->GetMathPoint().DistanceTo(vertexB->GetMathPoint()) > limit) return false;
  op->MergeVertices(vertexA, vertexB, mode);
  return true;
}

namespace {
struct Candidate {
  VyrVertex* vertex;
  int index;
  VyrCrvParam param;
  VyrPointOnEdgeCurve* point;
};
}  // namespace

// Picks from a range of candidates the vertex that lies furthest out on the given side of the
// edge, together with those confused with it if the caller asks for a count. Results come back
// through the optional arrays, and rejected vertices are destroyed on request.
void KeepOnlyBestVertexOnEdge(VyrBody* body, VyrSoftwareConfiguration* configuration, VyrFace*, VyrEdge* edge,
                              VyrListPtrVyrVertex& candidates, int side, VyrVertex** keptVertices, int first, int last,
                              int* keptIndices, int* keptCount, bool destroyRejected) {
  if (keptCount) *keptCount = 0;
  if (VyrIsMissing({body, edge})) return;
  const int count = candidates.Size();
  // A bound outside the list falls back to that end of it, so 0 and 0 mean the whole list.
  if (first < 1 || first > count) first = 1;
  if (last < 1 || last > count) last = count;
  // The arrays need room for the whole range when a count is asked for: first 2 and last 5 clear
  // four entries. Without a count, at most one vertex can be kept, so one entry is enough.
  const int cleared = keptCount ? last - first + 1 : 1;
  if (keptIndices) std::fill_n(keptIndices, cleared, 0);
  if (keptVertices) std::fill_n(keptVertices, cleared, nullptr);

  if (!(side == -1 ? edge->GetStartVertex() : edge->GetEndVertex())) {
    throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  }
  VyrGeoFactory* const factory = body->GetFactory();
  VyrTopData data(configuration);
  VyrTopologicalOperator op(factory, &data, body);
  short orientation = 1;
  VyrEdgeCurve* const curve = edge->GetCurve(&orientation);
  // The parameter runs with the edge when the orientation is 1. The start side (-1) then wants the
  // smallest parameter and the end side the largest; with orientation -1 the two are exchanged.
  const bool wantsSmallest = (orientation == 1) == (side == -1);

  std::vector<Candidate> kept;
  for (int i = first; i <= last; ++i) {
    VyrVertex* const vertex = candidates[i];
    if (VyrIsMissing({vertex})) continue;
    Candidate next{vertex, i, {}, vertex->GetPointOnEdge(edge)};
    if (!next.point) VyrKronull();
    // A candidate without a parameter on this edge cannot be compared, so it is passed over and
    // not destroyed either.
    if (!TopologicalBasic::GetGeometryOn(vertex, edge, next.param)) continue;
    // The first one kept is the reference for the whole group; confused ones that join later do
    // not replace it.
    const Candidate* const best = kept.empty() ? nullptr : &kept.front();
    const bool isConfused =
        best && keptCount && best->point && next.point &&
        VyrGeoTools::VyrGetConfusion(factory, configuration, best->point, next.point, curve, factory->GetResolution());
    const double difference = best ? next.param.GetParam() - best->param.GetParam() : 0;
    const bool isBetter = wantsSmallest ? difference < 0 : difference > 0;
    // Confusion is tested before position, so a confused candidate joins the group even if its
    // parameter is slightly better.
    if (isConfused || !best) {
      kept.push_back(next);
    } else if (isBetter) {
      // A better candidate displaces the whole group. If the smallest is wanted and the group
      // stands at 3, a candidate at 2 that is not confused with it rejects all of them.
      for (const Candidate& rejected : kept) {
        if (destroyRejected) op.DestroyVertex(rejected.vertex);
      }
      // One that is equal but not confused is not better, so the earlier candidate wins a tie.
      kept = {next};
    } else if (destroyRejected) {
      op.DestroyVertex(vertex);
    }
  }
  if (keptCount) *keptCount = static_cast<int>(kept.size());
  for (std::size_t i = 0; i < kept.size(); ++i) {
    if (keptIndices) keptIndices[i] = kept[i].index;
    if (keptVertices) keptVertices[i] = kept[i].vertex;
  }
}

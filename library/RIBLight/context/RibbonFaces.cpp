/*
 * Chooses one face among several candidates in a repeatable way, and removes from a shell the
 * faces on the wrong side of edge chains. The choice is a series of filters, each of which keeps
 * the best of what the one before has left. The removal first collects the bad faces, then works
 * out which edges must survive them, and only then changes the shell. That order matters, because
 * the neighbours of an edge can no longer be read once its faces are gone. Journal reports are
 * adjusted before a face is taken apart.
 */
#include "RibbonFaces.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <vector>

#include "FaceBorders.h"
#include "RibCodes.h"
#include "RibTopology.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrExtrusionSurface.h"
#include "VyrFace.h"
#include "VyrFilletSurface.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroVersionLevels.h"
#include "VyrLoop.h"
#include "VyrMathPoint.h"
#include "VyrNurbsSurface.h"
#include "VyrPCircle.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrRevolutionSurface.h"
#include "VyrShell.h"
#include "VyrSphere.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrTopTools.h"
#include "VyrTopologicalOperator.h"
#include "VyrTorus.h"

// ---- The same face always

namespace {

// Kinds of surfaces and of p-curves, the preferred ones first.
constexpr int kSurfaceKinds[] = {VyrPlane::kTypeId,
                                 VyrSphere::kTypeId,
                                 VyrCone::kTypeId,
                                 VyrCylinder::kTypeId,
                                 VyrExtrusionSurface::kTypeId,
                                 VyrFilletSurface::kTypeId,
                                 VyrTorus::kTypeId,
                                 VyrRevolutionSurface::kTypeId,
                                 VyrNurbsSurface::kTypeId};
// The position in the list is the rank: a line has 0, a circle 1 and any other p-curve 2.
constexpr int kCurveKinds[] = {VyrPLine::kTypeId, VyrPCircle::kTypeId};

// Gives the position of the first kind that matches, or N if none does, so an unlisted kind ranks
// behind all listed ones. A lower rank is better.
template <int N>
int GetRank(const VyrGeometry& geometry, const int (&kinds)[N]) {
  const auto* const found = std::ranges::find_if(kinds, [&](int kind) { return geometry.IsATypeOf(kind); });
  return static_cast<int>(found - kinds);
}

// Those with the largest value, or within the tolerance of it.
template <class T, class Value>
void KeepLargest(std::vector<T>& items, Value getValue, double tolerance = 0) {
  // With a tolerance of 0.01, the lengths 10, 9.995 and 8 leave the first two, as the bound is
  // 9.99. An empty list stays empty.
  double largest = -HUGE_VAL;
  for (const T& item : items) largest = std::max<double>(largest, getValue(item));
  std::erase_if(items, [&](const T& item) { return getValue(item) < largest - tolerance; });
}

// But those of inner loops.
std::vector<VyrEdge*> GetOuterEdges(VyrFace* face) {
  std::vector<VyrEdge*> edges;
  for (int i = 1; i <= face->GetNbDomains(); ++i) {
    short location = 0;
    const VyrDomain* const loop = face->GetDomain(i, &location);
    // A location of -1 marks an inner loop, which this condition skips as a whole.
    for (int k = 1; location != -1 && k <= loop->GetNbCells(); ++k) {
      if (VyrEdge* const edge = VyrAs<VyrEdge>(loop->GetCell(k))) edges.push_back(edge);
    }
  }
  return edges;
}

// The face is the candidate whose border holds the edge, and it is the one chosen if this edge
// wins. The length and the representative point serve only to break ties.
struct FreeEdge {
  VyrEdge* edge;
  VyrFace* face;
  VyrPCurve* curve;
  double length;
  VyrMathPoint place;
};

// Edges between a candidate and what is none.
std::vector<FreeEdge> GetFreeEdges(VyrSoftwareConfiguration* configuration, VyrBody* body,
                                   const std::vector<VyrFace*>& faces) {
  std::vector<FreeEdge> freeEdges;
  for (VyrFace* const face : faces) {
    for (VyrEdge* const edge : GetOuterEdges(face)) {
      VyrListPtrVyrCell around;
      edge->GetBoundedCells(body, around);
      // An edge with fewer than two cells around it is free too, since no second candidate can lie
      // beyond it.
      const bool isFree = around.Size() < 2 || std::any_of(around.begin(), around.end(), [&](const VyrCell* cell) {
                            return std::find(faces.begin(), faces.end(), cell) == faces.end();
                          });
      if (!isFree) continue;
      double length = 0;
      VyrTopTools::CalcLength(configuration, edge, 1, length);
      freeEdges.push_back({edge, face, edge->GetPCurve(face), length, edge->GetRepresentativePoint()});
    }
  }
  return freeEdges;
}

}  // namespace

// Narrows the candidates by number of outer edges, then by kind of surface, and then compares
// their free edges. It relies on geometry rather than on list order, so that the same model gives
// the same face. A face already chosen is left alone.
void StabilizeFacePropagation(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrListPtrVyrFace& candidates,
                              VyrFace*& chosen) {
  if (chosen || !body) return;
  std::vector<VyrFace*> faces;
  for (VyrFace* const face : candidates) {
    // Nulls and repeats are dropped. Faces outside the body are dropped too, unless there is just
    // one candidate, which is taken without that test.
    const bool isKnown = std::find(faces.begin(), faces.end(), face) != faces.end();
    if (face && !isKnown && (candidates.Size() == 1 || face->IsIn(body))) faces.push_back(face);
  }
  if (faces.size() > 1) KeepLargest(faces, [](VyrFace* face) { return GetOuterEdges(face).size(); });
  if (faces.size() > 1) {
    // The rank is negated because KeepLargest looks for the largest value while the best rank is
    // the lowest: a plane gives 0 and a sphere -1.
    KeepLargest(faces, [](VyrFace* face) { return -GetRank(*face->GetSurface()->GetBasicSurface(), kSurfaceKinds); });
  }
  // The free edges, which cost more to compute, are needed only if several faces are still equal.
  if (faces.size() < 2) {
    if (!faces.empty()) chosen = faces.front();
    return;
  }
  std::vector<FreeEdge> edges = GetFreeEdges(configuration, body, faces);
  if (edges.empty()) return VyrKronull();
  const double tolerance = body->GetFactory()->GetTolerance().GetLengthTolerance();
  // An edge without a p-curve gets -2, the same as one of an unlisted kind.
  KeepLargest(edges, [](const FreeEdge& one) {
    return -(one.curve ? GetRank(*one.curve, kCurveKinds) : static_cast<int>(std::size(kCurveKinds)));
  });
  // Lengths and coordinates are compared within the length tolerance, so numerical noise does not
  // decide. Longest comes first, then largest X, Y and Z, each among what is left.
  KeepLargest(
      edges, [](const FreeEdge& one) { return one.length; }, tolerance);
  KeepLargest(
      edges, [](const FreeEdge& one) { return one.place.GetX(); }, tolerance);
  KeepLargest(
      edges, [](const FreeEdge& one) { return one.place.GetY(); }, tolerance);
  KeepLargest(
      edges, [](const FreeEdge& one) { return one.place.GetZ(); }, tolerance);
  // Edges that are still equal after all filters keep their collected order, so the first
  // candidate wins.
  chosen = edges.front().face;
}

// ---- Bad faces

namespace {

using Edges = VyrHashTable<VyrEdge>;

// Returns the faces of the shell at this edge. More than the caller's limit means a non-manifold
// edge and throws, and so does a null among them; the count is tested before the list is cut to
// it.
std::vector<VyrFace*> GetFacesAround(VyrEdge* edge, VyrShell* shell, VyrBody* body, int most) {
  std::vector<VyrFace*> faces(most);
  const int count = VyrTopTools::GetBnddFacesOnShell(edge, shell, body, faces.data(), most);
  if (count > most) throw VyrTopOpInError("TopOpInNonManifold", "VyrQuillon");
  faces.resize(count);
  if (std::find(faces.begin(), faces.end(), nullptr) != faces.end()) throw QuillonInternalError(QuillonFault::BadState);
  return faces;
}

// The faces beside a chain on the side that the orientation names; 0 names both.
void CollectBadFaces(VyrBody* body, VyrShell* shell, const VyrListPtrVyrEdge& chain, short orientation,
                     const VyrRawCollint* sides, VyrListPtrVyrFace& bad) {
  for (int i = 1; i <= chain.Size(); ++i) {
    if (!chain[i]) continue;
    const int side = sides ? (*sides)[i] : kNoSide;
    for (VyrFace* const face : GetFacesAround(chain[i], shell, body, 3)) {
      // If a side is given for this edge and the face lies on the other side of the shell, the
      // sense is reversed. An edge on side 1 of such a face counts as -1, so the face is bad for
      // orientation -1.
      const bool isTurned = side != kNoSide && side != GetSideFaceVsShell(shell, face);
      const int sense = chain[i]->GetSideInFace(face) * (isTurned ? -1 : 1);
      if (!orientation || sense == orientation) bad.AppendIfAbsent(face);
    }
  }
}

void AddReachedFaces(VyrTopologicalOperator& disconnected, VyrShell* shell, VyrSoftwareConfiguration* configuration,
                     VyrListPtrVyrFace& bad) {
  // The seeds are a copy, because the loop appends to the bad list and faces it reaches must not
  // become seeds themselves.
  const VyrListPtrVyrFace seeds = bad;
  for (VyrFace* const seed : seeds) {
    int count = 0;
    VyrFace** const reached = disconnected.PropagatePositionVsDisconnector(seed, count, shell);
    for (int i = 0; i < count; ++i) bad.AppendIfAbsent(reached[i]);
    // The array belongs to the caller and is released with free, not delete.
    std::free(reached);
  }
  // The disconnect marks are cleared only after the last seed, because every propagation above
  // still depends on them.
  disconnected.CleanDisconnectInfo(
      shell, 0, configuration && VyrIsAtLevel(configuration, VyrKroVersionLevel_TopOp_CleanDisconnectInfoOption));
}

void AddEdgesOf(VyrFace* face, Edges& edges) {
  VyrListPtrVyrEdge own;
  GetFaceEdges(face, own);
  edges.Insert(own);
}

// A face that only came of another one leaves the journal; of any other its end is told.
void ReportRemoval(VyrKroJournalList& journal, VyrSoftwareConfiguration* configuration, VyrFace* face) {
  VyrListPtrVyrKroJournal reports;
  if (VyrIsAtLevel(configuration, VyrKroVersionLevel_Draft_R16SP4)) journal.SearchReportsAbout(face, reports);
  // Without any report the face does not count as merely modified, so its deletion is reported.
  // This is also the case below the first version level, where no search is made.
  bool isOnlyModified = reports.Size() > 0;
  // The list can grow inside the loop, so its size is read again at each turn. Only absent reports
  // are appended, which keeps a cycle of origins from running forever.
  for (int i = 1; i <= reports.Size(); ++i) {
    const VyrKroJournalItem* const item = reports[i]->GetItem();
    if (!item || item->GetType() != VyrKroJournal::Modification) {
      isOnlyModified = false;
      continue;
    }
    reports[i]->SetActiveMode(0);
    // The search goes back to the origins only if the item has no info and the level allows it;
    // otherwise switching off this report is enough.
    if (item->GetAssociatedInfo() || !VyrIsAtLevel(configuration, VyrKroVersionLevel_Ribbon_UpdateJournalIfNoInfo)) {
      continue;
    }
    VyrListPtrVyrGeometry origins;
    item->GetFirstObjs(origins);
    for (const VyrGeometry* const origin : origins) {
      VyrListPtrVyrKroJournal earlier;
      journal.SearchReportsAbout(origin, earlier);
      for (VyrKroJournal* const report : earlier) reports.AppendIfAbsent(report);
    }
  }
  if (!isOnlyModified) journal.ReportDeletion({face});
}

}  // namespace

// Takes the bad faces out of the shell and destroys the edges that nothing else needs. Bad are the
// faces beside the chains on the named side, those listed by the caller and, with a disconnector,
// those reached from them.
void RemoveBadFaces(VyrBody* body, VyrSoftwareConfiguration* configuration, VyrShell* shell,
                    VyrListPtrVyrEdge** edgeLists, const short* orientations, int count, VyrKroJournalList* journal,
                    VyrListPtrVyrEdge* edgesToKeep, VyrTopologicalOperator* disconnected,
                    VyrListPtrVyrFace* facesToRemove, bool report, unsigned char* allBad,
                    VyrListPtrVyrShell* otherShells, VyrShell* secondShell, VyrListPtrVyrEdge* openedEdges,
                    VyrRawCollint* openedCodes, VyrRawCollint* sides1, VyrRawCollint* sides2, VyrRawCollint* sides3,
                    bool useSides, VyrListPtrVyrFace* deferred) {
  if (VyrIsMissing({body, shell})) return;
  const VyrRawCollint* const sides[] = {sides1, sides2, sides3};
  VyrListPtrVyrFace bad;
  Edges chains;
  for (int i = 0; i < count; ++i) {
    // A chain with orientation 0 has both sides removed, so its edges get no special protection
    // below.
    if (orientations[i]) chains.Insert(*edgeLists[i]);
    // Side lists exist for the first three chains only, and the test on i keeps the index inside
    // the array.
    CollectBadFaces(body, shell, *edgeLists[i], orientations[i], useSides && i < 3 ? sides[i] : nullptr, bad);
  }
  // These join before the propagation, so they serve as seeds as well.
  if (facesToRemove) {
    for (VyrFace* const face : *facesToRemove) bad.AppendIfAbsent(face);
  }
  if (disconnected) AddReachedFaces(*disconnected, shell, configuration, bad);

  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(shell);
  if (allBad) {
    *allBad = bad.Size() == faces.Size();
    // If the whole shell is bad, nothing has been changed yet and the caller decides what to do
    // with it.
    if (*allBad) return;
  }
  // Edges in this set must outlive the bad faces: those of the remaining faces, of the other
  // shells and of the caller's list, then some of the chain edges.
  Edges kept;
  for (VyrFace* const face : faces) {
    if (!bad.Locate(face)) AddEdgesOf(face, kept);
  }
  if (otherShells) {
    for (VyrShell* const other : *otherShells) {
      for (VyrFace* const face : VyrCellsOf<VyrFace>(other)) AddEdgesOf(face, kept);
    }
  }
  if (edgesToKeep) kept.Insert(*edgesToKeep);
  for (int i = 1; i <= chains.Size(); ++i) {
    VyrEdge* const edge = chains.Get(i);
    const std::vector<VyrFace*> around = GetFacesAround(edge, shell, body, 2);
    // An opened edge has a single face in this shell, and that face is going. It is kept although
    // no face of the shell will hold it. With two faces that are both bad, the edge is not kept on
    // account of this loop.
    const bool isOpened = around.size() == 1 && bad.Locate(around.front());
    if (isOpened || std::any_of(around.begin(), around.end(), [&](VyrFace* face) { return !bad.Locate(face); })) {
      kept.Insert(edge);
    }
    // Opened edges are handed back with code 2, except for those in the second shell. Both lists
    // must be given, as their entries match by position.
    if (isOpened && openedEdges && openedCodes && !(secondShell && edge->IsIn(secondShell))) {
      openedEdges->Append(edge);
      openedCodes->Append(2);
    }
  }

  VyrTopData data(configuration, report ? journal : nullptr);
  VyrTopologicalOperator op(body->GetFactory(), &data, body);
  op.SetReporting(true, false);
  for (VyrFace* const face : bad) {
    if (journal && !deferred) ReportRemoval(*journal, configuration, face);
    VyrListPtrVyrEdge edges;
    // The edges are listed while the face is still whole, since the steps below take it apart.
    GetFaceEdges(face, edges);
    shell->RemoveCell(face);
    for (VyrEdge* const edge : edges) {
      if (!kept.Contains(edge)) op.DestroyEdge(edge, 0, nullptr, false, false);
    }
    // A deferred face has left the shell and lost the edges that were not kept, but the face
    // itself still exists for the caller to remove. Its removal is not reported here.
    if (deferred) {
      deferred->Append(face);
      continue;
    }
    // Edges go with the last face that holds them.
    if (!face->IsUsed()) {
      // Kept edges are detached from the loops first, so that removing the face does not take them
      // along. A face still used elsewhere keeps its loops.
      for (VyrDomain* const loop : VyrDomainsOf(face)) {
        for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(loop)) {
          if (kept.Contains(edge)) loop->RemoveCell(edge);
        }
      }
    }
    op.RemoveCell(face);
  }
}

/*
 * Finds the faces of a shell that carry an edge or a vertex, together with the curve's pcurves on
 * them and the orientations, and adds a few helpers for vertices and coupling limits. Carrier
 * first reduces a cell to an edge curve with a range, or to a surface; the searches then walk the
 * shell and let Carrier test which pcurves run within a face's parameter limits. FindFacesSupport
 * asks the topology of the body first and falls back on this geometric search when that yields
 * nothing. Result arrays come from std::malloc and pass to the caller.
 */
#include "FaceSupports.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "VyrBody.h"
#include "VyrCouplingParallel.h"
#include "VyrCrvLimits.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrGeoTools.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKronull.h"
#include "VyrPCurve.h"
#include "VyrPointOnCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPointOnSurface.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrTopTools.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {

// What carries a cell: an edge curve with the cell's range on it, or only a surface.
struct Carrier {
  VyrEdgeCurve* curve = nullptr;
  VyrCrvLimits range;
  short orientation = 1;
  const VyrSurface* surface = nullptr;

  // A cell that is neither edge nor vertex leaves curve and surface null, so it matches no face.
  explicit Carrier(VyrCell* cell) {
    if (cell->GetDimension() == 1) {
      auto* edge = static_cast<VyrEdge*>(cell);
      curve = edge->GetCurve(&orientation);
      range = edge->GetLimits();
    } else if (cell->GetDimension() == 0) {
      ReadVertex(static_cast<VyrVertex*>(cell));
    }
  }

  // The face's own part of the surface counts: neighbours may share the surface.
  bool IsHeldBy(const VyrPCurve* pcurve, const VyrFace& within) const {
    // The range is given in the edge curve's parameters, and the pcurve may run through others.
    const VyrCrvLimits onPCurve = curve->ConvertLimits(range, pcurve);
    VyrSurLimits limits;
    within.GetParamLimits(limits);
    // A curve that runs on over a seam lies in the next turn of the surface. The seam itself has one for each side.
    VyrSurface* const shared = within.GetSurface();
    // Asking for the pcurve after the first one tells whether the curve has two or more on this
    // surface, as a seam does. Those must not be shifted, or both sides of the seam would fall
    // onto the same place.
    const bool hasOthers = curve->GetPCurve(shared, curve->GetPCurve(shared)) != nullptr;
    double low[2], high[2], first[2], last[2], shift[2];
    limits.GetExtremities(low[0], low[1], high[0], high[1]);
    pcurve->GetParamBox(&onPCurve).GetExtremities(first[0], first[1], last[0], last[1]);
    for (const int k : {0, 1}) {
      const double period = hasOthers ? 0 : shared->GetPeriod(k + 1);
      // Moves the pcurve by whole periods so that its middle comes nearest to that of the face.
      // With a period of 360, a face from 0 to 90 and a pcurve from 370 to 380, the middles differ
      // by 330, which rounds to one period, and the pcurve lands on 10 to 20.
      shift[k] = period > 0 ? period * std::round((first[k] + last[k] - low[k] - high[k]) / 2 / period) : 0;
      first[k] -= shift[k], last[k] -= shift[k];
    }
    const double close = within.GetTolerance().GetResolution();
    if (limits.IsContaining(VyrSurLimits({first[0], first[1]}, {last[0], last[1]}), close)) return true;
    for (const int k : {0, 1}) {
      // A box wholly beside the face in one direction cannot reach it, so sampling is spared.
      if (last[k] < low[k] - close || first[k] > high[k] + close) return false;
    }
    // The box of a spline is that of its poles: the spline itself may be inside.
    constexpr int kPlaces = 16;
    // Takes 17 places, both ends included. For a vertex the range has no length, and they all fall
    // on the same point.
    for (int i = 0; i <= kPlaces; ++i) {
      VyrCrvParam at;
      at.SetParam(double(i) / kPlaces, onPCurve);
      const VyrSurParam place = pcurve->EvalSurParam(at);
      const double own[2] = {place.GetU() - shift[0], place.GetV() - shift[1]};
      // Measured in space: beside a pole little leads far in the parameters.
      const VyrSurParam inside(std::clamp(own[0], low[0], high[0]), std::clamp(own[1], low[1], high[1]), shared);
      if (shared->EvalPoint(inside).DistanceTo(shared->EvalPoint({own[0], own[1], shared})) > close) return false;
    }
    return true;
  }

private:
  void ReadVertex(VyrVertex* vertex) {
    const VyrPoint* points = vertex->GetPoint();
    // A surface ends the search, but an edge curve does not: a later point may still supply the
    // surface, and a later edge curve replaces an earlier one.
    for (int i = 1; points && !surface && i <= points->GetNbPoints(); ++i) {
      VyrPoint* point = points->GetPoint(i);
      if (point->IsATypeOf(VyrPointOnSurface::kTypeId)) {
        surface = static_cast<VyrPointOnSurface*>(point)->GetSurface();
      } else if (point->IsATypeOf(VyrPointOnEdgeCurve::kTypeId)) {
        const auto* place = static_cast<VyrPointOnEdgeCurve*>(point);
        curve = place->GetEdgeCurve();
        // Both ends get the same parameter, so the vertex can pass through the same test as an
        // edge.
        range.SetExtremities(place->GetParam(), place->GetParam());
      } else if (point->IsATypeOf(VyrPointOnCurve::kTypeId)) {
        VyrCurve* on = static_cast<VyrPointOnCurve*>(point)->GetCurve();
        if (on->IsATypeOf(VyrPCurve::kTypeId)) surface = static_cast<VyrPCurve*>(on)->GetSurface();
      }
    }
  }
};

// Combines the face's sense on its surface with its sense in the shell: -1 and 1 give -1, while -1
// and -1 give 1.
short GetOrientationInShell(const VyrFace* face, const VyrShell* shell) {
  short onSurface = 1, inShell = 1;
  face->GetSurface(&onSurface);
  shell->Owns(face, &inShell);
  return onSurface * inShell;
}

// Visits the faces of a shell until the visitor answers true.
template <class Visit>
void ForEachFace(const VyrShell& shell, Visit visit) {
  for (int i = 1; i <= shell.GetNbCells(); ++i) {
    VyrCell* cell = shell.GetCell(i);
    if (!cell) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
    if (cell->IsATypeOf(VyrFace::kTypeId) && visit(static_cast<VyrFace*>(cell))) return;
  }
}

bool AreGiven(const VyrCell* cell, const VyrShell* shell) {
  if (cell && shell) return true;
  VyrKronull();
  return false;
}

template <class T>
T* MakeArray(int size) {
  return static_cast<T*>(std::malloc(size * sizeof(T)));
}

bool IsEndOf(const VyrVertex* vertex, const VyrEdge* edge) {
  return edge->GetStartVertex() == vertex || edge->GetEndVertex() == vertex;
}

}  // namespace

// Works for edges only. The lists run in parallel with the arrays, but lists count from 1 and
// arrays from 0. A face appears once for each of its pcurves that it holds, so a seam edge can
// bring the same face twice. When nothing is found the lists are empty and the arrays null.
void FindAllFacesSupportInShell(VyrCell* cell, VyrShell* shell, VyrListPtrVyrFace& faces,
                                VyrListPtrVyrGeometry& pcurves, short*& cellOrientations, short*& faceOrientations) {
  faces.RemoveAll();
  pcurves.RemoveAll();
  cellOrientations = faceOrientations = nullptr;
  if (!AreGiven(cell, shell) || cell->GetDimension() != 1) return;
  const Carrier carrier(cell);
  ForEachFace(*shell, [&](VyrFace* face) {
    const VyrSurface* surface = face->GetSurface();
    for (VyrPCurve* pcurve = carrier.curve->GetPCurve(surface); pcurve;
         pcurve = carrier.curve->GetPCurve(surface, pcurve)) {
      if (!carrier.IsHeldBy(pcurve, *face)) continue;
      faces.Append(face);
      pcurves.Append(pcurve);
    }
    // Answering false keeps the walk going, since all faces are wanted.
    return false;
  });
  if (!faces.Size()) return;
  cellOrientations = MakeArray<short>(faces.Size());
  faceOrientations = MakeArray<short>(faces.Size());
  for (int i = 0; i < faces.Size(); ++i) {
    cellOrientations[i] = carrier.orientation;
    faceOrientations[i] = GetOrientationInShell(faces[i + 1], shell);
  }
}

// Returns the first face that holds the cell, or else a face whose surface merely has a pcurve of
// it. Orientations of 0 mean that no face was found.
VyrFace* FindFaceSupportInShell(VyrCell* cell, VyrShell* shell, VyrPCurve*& pcurve, short* cellOrientation,
                                short* faceOrientation, VyrFace* excludedFace) {
  pcurve = nullptr;
  if (cellOrientation) *cellOrientation = 0;
  if (faceOrientation) *faceOrientation = 0;
  if (!AreGiven(cell, shell)) return nullptr;
  const Carrier carrier(cell);
  // A vertex lying on a surface brings its support along; for a curve it stays null until a pcurve
  // proves to be held.
  const VyrSurface* support = carrier.surface;
  VyrPCurve *chosen = nullptr, *outside = nullptr;
  VyrFace *found = nullptr, *fallback = nullptr;
  ForEachFace(*shell, [&](VyrFace* face) {
    const VyrSurface* surface = face->GetSurface();
    VyrPCurve* own = carrier.curve ? carrier.curve->GetPCurve(surface) : nullptr;
    for (; own; own = carrier.curve->GetPCurve(surface, own)) {
      if (carrier.IsHeldBy(own, *face)) {
        support = surface;
        chosen = own;
        break;
      }
      // Remembered in case no face holds the curve. Later candidates overwrite earlier ones, so
      // the last one tried wins.
      fallback = face;
      outside = own;
    }
    // An excluded face is passed over, but its surface remains the support, so another face on
    // that same surface can still be taken.
    if (surface == support && face != excludedFace) found = face;
    return found != nullptr;
  });
  pcurve = found ? chosen : outside;
  VyrFace* const face = found ? found : fallback;
  if (face && cellOrientation) *cellOrientation = carrier.orientation;
  if (face && faceOrientation) *faceOrientation = GetOrientationInShell(face, shell);
  return face;
}

void FindFacesSupport(VyrCell* cell, VyrBody* body, VyrShell* shell, VyrListPtrVyrCell& faces, VyrGeometry**& pcurves,
                      short*& cellOrientations, short*& faceOrientations) {
  faces.RemoveAll();
  pcurves = nullptr;
  cellOrientations = faceOrientations = nullptr;
  if (!cell || !shell || !body || !body->GetNbDomains()) {
    VyrKronull();
    return;
  }
  // The body knows which of its cells this one lies on: a face counts directly, while an edge
  // stands for the faces it bounds in the shell, two at most.
  VyrListPtrVyrCell carriers;
  cell->GetLyingOnCells(body, carriers);
  for (VyrCell* carrier : carriers) {
    if (carrier->GetDimension() == 2) faces.Append(carrier);
    if (carrier->GetDimension() != 1) continue;
    VyrFace* beside[2] = {nullptr, nullptr};
    VyrTopTools::GetBnddFacesOnShell(static_cast<VyrEdge*>(carrier), shell, body, beside, 2);
    for (VyrFace* face : beside) {
      if (face) faces.Append(face);
    }
  }
  // Without an answer from the topology, two geometric searches follow, the second one excluding
  // the face found by the first.
  if (!faces.Size()) {
    VyrPCurve* unused = nullptr;
    VyrFace* first = FindFaceSupportInShell(cell, shell, unused, nullptr, nullptr, nullptr);
    VyrFace* second = first ? FindFaceSupportInShell(cell, shell, unused, nullptr, nullptr, first) : nullptr;
    if (first) faces.Append(first);
    if (second) faces.Append(second);
  }
  // Two carrying edges may bound the same face, and the second search can fall back on the face it
  // was to exclude. Duplicates must go before the arrays are sized.
  faces.RemoveDuplicates();
  const Carrier carrier(cell);
  const int count = faces.Size();
  // A vertex known only by a surface ends here with its faces listed but the arrays null.
  if (!carrier.curve || !count) return;
  pcurves = MakeArray<VyrGeometry*>(count);
  cellOrientations = MakeArray<short>(count);
  faceOrientations = MakeArray<short>(count);
  for (int i = 0; i < count; ++i) {
    auto* face = static_cast<VyrFace*>(faces[i + 1]);
    // Takes the first pcurve on the surface without testing the face's limits; the entry is null
    // when the curve has none there.
    pcurves[i] = carrier.curve->GetPCurve(face->GetSurface());
    cellOrientations[i] = carrier.orientation;
    faceOrientations[i] = GetOrientationInShell(face, shell);
  }
}

bool AreSameVerticesOnEdge(VyrGeoFactory* factory, VyrVertex* vertex1, VyrEdge* edge1, VyrVertex* vertex2,
                           VyrEdge* edge2, VyrSoftwareConfiguration* configuration) {
  if (VyrIsMissing({factory, vertex1, edge1, vertex2, edge2})) return false;
  VyrEdgeCurve* curve = edge1->GetCurve();
  if (!curve || edge2->GetCurve() != curve || !IsEndOf(vertex1, edge1) || !IsEndOf(vertex2, edge2)) return false;
  // On one closed edge both vertices may be the same: then its two ends are meant.
  VyrPointOnEdgeCurve* point1 = vertex1->GetPointOnEdge(edge1, edge1->GetStartVertex() == vertex1 ? 1 : -1);
  VyrPointOnEdgeCurve* point2 = vertex2->GetPointOnEdge(edge2, edge2->GetEndVertex() == vertex2 ? -1 : 1);
  return point1 && point2 &&
         VyrGeoTools::VyrGetConfusion(factory, configuration, point1, point2, curve, factory->GetResolution());
}

// Intersection vertices are recognised by their journal entry: a creation with exactly two
// origins. A vertex made from a single origin is skipped.
bool FindIntersectionVertices(VyrBody* body, VyrKroJournalList* journal, VyrListPtrVyrCell& vertices) {
  vertices.RemoveAll();
  if (!body || !journal) return false;
  VyrListPtrVyrKroJournal reports;
  journal->SearchReportsAbout(VyrVertex::kTypeId, reports);
  for (VyrKroJournal* report : reports) {
    const VyrKroJournalItem* item = report->GetItem();
    if (!item || item->GetType() != VyrKroJournal::Creation) continue;
    VyrListPtrVyrGeometry origins;
    item->GetConstructionObjects(origins);
    VyrGeometry* made = item->GetConstructedObject();
    if (origins.Size() != 2 || !made || !made->IsATypeOf(VyrVertex::kTypeId)) continue;
    auto* vertex = static_cast<VyrVertex*>(made);
    // The journal may also name vertices that are not in this body.
    if (vertex->IsIn(body)) vertices.Append(vertex);
  }
  return vertices.Size() > 0;
}

void SetLimitsInCouplingParallel(VyrGeoFactory* factory, VyrEdgeCurve* curve1, VyrEdgeCurve* curve2,
                                 VyrEdgeCurve* curve3, VyrCouplingParallel* coupling,
                                 VyrListPtrVyrPointOnEdgeCurve* points) {
  if (VyrIsMissing({factory, curve1, curve2, curve3, coupling, points})) return;
  // The third curve goes under index 0, not 3.
  const std::pair<VyrEdgeCurve*, int> curves[] = {{curve1, 1}, {curve2, 2}, {curve3, 0}};
  for (const auto& [curve, index] : curves) {
    const VyrCrvLimits limits = curve->GetLimits();
    VyrPointOnEdgeCurve* start = factory->CreatePointOnEdgeCurve(curve, curve, limits.GetLow());
    VyrPointOnEdgeCurve* end = factory->CreatePointOnEdgeCurve(curve, curve, limits.GetHigh());
    // Start and end follow each other in the order of the curves, so a list that was empty holds
    // six points, with those of the second curve at places 3 and 4.
    points->Append(start);
    points->Append(end);
    coupling->SetLimits(start, end, index);
  }
}

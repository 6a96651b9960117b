/*
 * Gives the result copies of curves and surfaces of which it needs more than they had before the
 * run. FindGrownGeometry extends surfaces where needed and collects what has grown in two sets,
 * and TouchCellsOnGrownGeometry reads the sets to touch vertices ahead of the duplication. After
 * it, LieOnCopies clones the collected geometry and moves the result's vertices, edges and loops
 * onto the clones. With both sets empty, the last two do nothing.
 */
#include <algorithm>
#include <cmath>

#include "HealedTopology.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCloneManager.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrGrownShapes.h"
#include "VyrLoop.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrVertex.h"

// The run enlarges surfaces and curves in place, and the input gets its own back in the end. What the result needs
// larger it takes along as copies.

namespace {
// A closed direction reaches everywhere, unless it has closed in the run only; places there may lie a turn away.
bool IsBeyond(const VyrSurface& surface, const VyrSurLimits& box, const VyrSurLimits& former, double tolerance) {
  double low[2], high[2], formerLow[2], formerHigh[2];
  box.GetExtremities(low[0], low[1], high[0], high[1]);
  former.GetExtremities(formerLow[0], formerLow[1], formerHigh[0], formerHigh[1]);
  const auto isBeyond = [&](int i) {
    const double period = surface.GetPeriod(i + 1);
    if (period > 0 && formerHigh[i] - formerLow[i] > period - tolerance) return false;
    // The box is moved by whole periods until its middle is nearest to that of the former range.
    // With a period of 6.28, a former range of 0 to 3 and a box of 6.5 to 7, it moves to 0.22 to
    // 0.72 and is not beyond.
    const double away = (formerLow[i] + formerHigh[i] - low[i] - high[i]) / 2;
    const double turns = period > 0 ? period * std::round(away / period) : 0;
    return low[i] + turns < formerLow[i] - tolerance || high[i] + turns > formerHigh[i] + tolerance;
  };
  return isBeyond(0) || isBeyond(1);
}

// Where the result's edge will lie; false when it does not lie on one curve.
bool GetResultPlace(VyrTopHealEdge& edge, VyrEdgeCurve*& curve, VyrCrvLimits& limits) {
  // Both ends are told on the curve of the first end's point, so an edge whose second point has no
  // parameter there is refused. The curve may already be set when false is returned; callers must
  // not use it then.
  VyrTopOpVertex* const vertices[2] = {edge.GetStartVertex(), edge.GetEndVertex()};
  if (edge.IsVanished() || edge.IsUnsolved() || !vertices[0] || !vertices[1]) return false;
  VyrCrvParam ends[2];
  for (const int i : {0, 1}) {
    const VyrPointOnEdgeCurve* point = i == 0 ? edge.GetStartHealedPoec() : edge.GetEndHealedPoec();
    if (!point) point = edge.GetPoecAtVertex(vertices[i]);
    if (!point) return false;
    if (i == 0) curve = point->GetEdgeCurve();
    if (!point->GetCrvParamOn(curve, ends[i])) return false;
  }
  // Sorted, because an edge may run against its curve: ends at 5 and 2 give the limits 2 to 5.
  limits = {std::min(ends[0], ends[1]), std::max(ends[0], ends[1])};
  return true;
}

// The object itself when it was not copied.
template <class T>
T* GetImage(const VyrCloneManager& copies, T* object) {
  VyrGeometry* const image = object ? copies.ReadImage(object) : nullptr;
  return image ? static_cast<T*>(image) : object;
}

void LieOnImages(const VyrListPtrVyrEdge& edges, const VyrCloneManager& copies) {
  for (VyrEdge* const edge : edges) {
    VyrPointOnEdgeCurve* ends[2];
    edge->GetEndPoints(ends[0], ends[1]);
    // Curve and end points go in together, so the edge does not lie on one curve with its points
    // on another.
    edge->SetCurve(GetImage(copies, edge->GetCurve()), edge->GetGeometryOrientation(), GetImage(copies, ends[0]),
                   GetImage(copies, ends[1]));
  }
}

void LieOnImages(const VyrListPtrVyrFace& faces, const VyrCloneManager& copies) {
  // Two edge curves may share a p-curve, and only one of them be copied.
  const auto liesOnImage = [&copies](const VyrUse& use) {
    VyrGeometry* const image = GetImage(copies, use.GetLink());
    if (use.held->IsFrozen() || image == use.GetLink()) return false;
    if (use.held->GetDimension() == 0) return true;
    // The edge has to lie on its copied curve already, since the image is accepted only when that
    // curve contains it; LieOnCopies therefore handles edges before faces.
    return static_cast<const VyrEdge*>(use.held)->GetCurve()->IsContaining(static_cast<const VyrCurve*>(image));
  };
  for (VyrFace* const face : faces) {
    if (face->IsFrozen()) continue;
    face->SetSurface(GetImage(copies, face->GetSurface()), face->GetGeometryOrientation());
    for (int i = 1; i <= face->GetNbDomains(); ++i) {
      VyrLoop* const loop = face->GetDomain(i);
      for (VyrUse& use : loop->GetUses()) {
        if (liesOnImage(use)) loop->SetLink(&use, GetImage(copies, use.GetLink()));
      }
    }
  }
}

// A merged curve takes copies of its parts along, with the points on them. Other edges still lie on such a part.
void KeepEnds(const VyrListPtrVyrEdge& edges, const VyrCloneManager& copies) {
  for (VyrEdge* const edge : edges) {
    VyrPointOnEdgeCurve* ends[2];
    edge->GetEndPoints(ends[0], ends[1]);
    VyrVertex* const vertices[2] = {edge->GetStartVertex(), edge->GetEndVertex()};
    for (const int i : {0, 1}) {
      VyrPointOnEdgeCurve* const image = GetImage(copies, ends[i]);
      if (image == ends[i] || vertices[i]->IsFrozen() || vertices[i]->HasPoint(ends[i])) continue;
      // The old point joins the vertex before the image leaves it, and the image is removed once
      // nothing else uses it.
      vertices[i]->JoinPoint(ends[i]);
      vertices[i]->WithdrawPoint(image, edge);
      if (!image->IsUsed()) edge->GetFactory()->Remove(image);
    }
  }
}
}  // namespace

void HealedTopology::FindGrownGeometry() {
  const double tolerance = 0.1 * resolution_;  // what stops on either side of an edge still meets
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) {
    VyrTopHealEdge& edge = *container_->GetHealEdge(i);
    VyrEdgeCurve* curve = nullptr;
    VyrCrvLimits place;
    if (!GetResultPlace(edge, curve, place)) continue;
    // A new curve may have been made of old ones, which must reach as far as it does.
    const VyrCrvLimits needed = heal_.grownShapes_->IsNew(curve) ? curve->GetLimits() : place;
    const auto isTooShort = [&](const VyrCurve* member) {
      // A curve with no former limits on record does not count as grown. With a former range of 0
      // to 10, a need of 2 to 12 makes it too short, one of 2 to 9 does not.
      const VyrCrvLimits* const former = heal_.grownShapes_->GetFormerLimits(member);
      return former && !former->IsContaining(curve->ConvertLimits(needed, member), tolerance);
    };
    bool isGrown = isTooShort(curve);
    for (int k = 1; k <= curve->GetNbCurves(); ++k) isGrown = isGrown || isTooShort(curve->GetCurve(k));
    if (isGrown) grownCurves_.insert(curve);
    for (VyrPCurve* on = curve->GetPCurve(nullptr); on; on = curve->GetPCurve(nullptr, on)) {
      VyrSurface* const surface = on->GetSurface();
      const VyrCrvLimits piece = curve->ConvertLimits(place, on);
      const VyrSurLimits box = on->GetParamBox(&piece);
      // A p-curve is told beyond its surface, too, but nothing else would reach it there.
      if (IsBeyond(*surface, box, surface->GetLimits(), tolerance)) surface->Extend(box);
      // Compared with the limits from before the run, as the present ones may just have been
      // extended.
      const VyrSurLimits* const former = heal_.grownShapes_->GetFormerLimits(surface);
      if (former && IsBeyond(*surface, box, *former, tolerance)) grownSurfaces_.insert(surface);
    }
  }
}

void HealedTopology::TouchCellsOnGrownGeometry() {
  const auto touchVertices = [this](const VyrCell* cell) {
    // The vertices are touched rather than the edge or face itself, and one already touched is
    // passed over.
    for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(cell)) {
      if (!vertex->IsTouched(body_)) vertex->Touch(body_);
    }
  };
  if (!grownCurves_.empty()) {
    for (int i = 1; i <= container_->GetNbHealEdges(); ++i) {
      VyrTopHealEdge& edge = *container_->GetHealEdge(i);
      VyrEdgeCurve* curve = nullptr;
      VyrCrvLimits place;
      if (GetResultPlace(edge, curve, place) && grownCurves_.contains(curve)) touchVertices(edge.GetEdge());
    }
  }
  if (grownSurfaces_.empty()) return;
  for (const VyrFace* const face : VyrCellsOf<VyrFace>(body_)) {
    if (grownSurfaces_.contains(face->GetSurface())) touchVertices(face);
  }
  // A heal face may have another surface than the input face it stands for, so this walk can find
  // faces that the first did not.
  for (int i = 1; i <= container_->GetNbHealFaces(); ++i) {
    const VyrTopHealFace* const face = container_->GetHealFace(i);
    if (grownSurfaces_.contains(face->GetSurface())) touchVertices(face->GetFace());
  }
}

void HealedTopology::LieOnCopies(VyrBody* result) {
  if (grownSurfaces_.empty() && grownCurves_.empty()) return;
  VyrCloneManager copies(factory_, 1, configuration_);
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(result);
  for (const VyrFace* const face : faces) {
    if (!grownSurfaces_.contains(face->GetSurface())) continue;
    copies.Add(face->GetSurface());
    // An edge's curve has a p-curve on the surface of the face, so it is copied along with the
    // surface even if it is long enough itself.
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(face)) grownCurves_.insert(edge->GetCurve());
    for (VyrDomain* const domain : VyrDomainsOf(face)) {
      for (const VyrUse& use : domain->GetUses()) {
        if (use.held->GetDimension() == 0) copies.Add(use.GetLink());
      }
    }
  }
  VyrListPtrVyrEdge edges, others;
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(result)) {
    // Edges whose curves are to be copied go to one list. The rest may share points with them,
    // which KeepEnds looks after; frozen edges are in neither.
    if (!edge->IsFrozen()) (grownCurves_.contains(edge->GetCurve()) ? edges : others).Append(edge);
  }
  VyrCellHashTable vertices;
  VyrListPtrVyrGeometry former;
  for (const VyrEdge* const edge : edges) {
    copies.Add(edge->GetCurve());
    former.Append(edge->GetCurve());
    edge->GetCurve()->GetChildren(former);
    VyrPointOnEdgeCurve* ends[2];
    edge->GetEndPoints(ends[0], ends[1]);
    for (VyrPointOnEdgeCurve* const end : ends) copies.Add(end);
    for (VyrVertex* const vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      // Insert is true at the first meeting, so a vertex shared by several edges is added once.
      if (vertex && !vertex->IsFrozen() && vertices.Insert(vertex)) copies.Add(vertex->GetPoint());
    }
  }
  copies.Run();

  for (VyrCell* const vertex : vertices) {
    static_cast<VyrVertex*>(vertex)->SetPoint(GetImage(copies, static_cast<VyrVertex*>(vertex)->GetPoint()));
  }
  LieOnImages(edges, copies);
  LieOnImages(faces, copies);
  KeepEnds(others, copies);
  for (VyrGeometry* const object : former) {
    // What was made in the run and has no user left after the move is removed; geometry of the
    // input is kept. IsDeleted is asked first, as removing one object may have taken another in
    // the list with it.
    if (!object->IsDeleted() && !object->IsUsed() && heal_.grownShapes_->IsNew(object)) factory_->Remove(object, 0);
  }
}

/*
 * Works out where the requested motions take the geometry: surfaces, curves, end points and the
 * places of vertices. ComputeImages treats the face sets first, because an edge later looks up the
 * moved surfaces beside it, then the active edge sets, and last the vertices on the borders of
 * face sets. Edges of wires and a body that moves as a whole have shorter ways of their own. Cells
 * are moved by a VyrTransfoManager that is loaded, run and then asked for the images. Lists that
 * belong together are filled in step and read with one index, which starts at 1.
 */
#include <algorithm>
#include <cmath>
#include <memory>

#include "EdgeSets.h"
#include "FlexiblePlusSupport.h"
#include "FlexibleUtilities.h"
#include "MovedParameters.h"
#include "TopoUtilitiesForLight.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCanonicalSurface.h"
#include "VyrCellsOf.h"
#include "VyrCheckCurve.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathLine.h"
#include "VyrMathTransformation2D.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopFlexiblePlusLoc.h"
#include "VyrTopTools.h"
#include "VyrTransfoManager.h"
#include "VyrVertex.h"

// What the moved cells look like after their motion. Cells are gathered in bodies of their own, so the input stays as
// it is.

namespace {
// kHalfTurn is handed over for face sets that IsHalfTurn recognises, kAnyMove in all other runs of
// the manager.
constexpr int kAnyMove = 10, kHalfTurn = 90;

// A canonical surface may end before the place to which the edge goes.
void ExtendAlongMotion(VyrSurface& surface, const VyrEdge& edge, const VyrMathTransformation& transfo,
                       double resolution) {
  // Surfaces of other kinds keep their limits.
  if (!VyrAs<VyrCanonicalSurface>(surface.GetBasicSurface())) return;
  VyrSurLimits wanted = surface.GetLimits();
  const VyrSurParam middle = wanted.GetParam(0.5, 0.5);
  // On a periodic surface one place has many parameters, so the one nearest to the middle of the
  // present limits is taken. With period 6.28, found 0.1 and middle 6.0, the rounded quotient is
  // -1 and the result 6.38; with 0.1 itself the limits would grow the wrong way round.
  const auto getNearest = [&](int direction, double found, double to) {
    const double period = surface.GetPeriod(direction);
    return period > 0 ? found - period * std::round((found - to) / period) : found;
  };
  VyrCrvParam ends[3];
  edge.GetEndParams(ends[0], ends[1]);
  ends[2].SetParam(0.5, ends[0], ends[1]);
  for (const VyrCrvParam& at : ends) {
    const VyrMathPoint place = transfo * edge.GetCurve()->EvalPoint(at);
    VyrSurParam found;
    // One sample that has no parameters or lies off the surface by more than the resolution ends
    // the function before Extend, so the surface is never widened for a part of the edge.
    if (!surface.GetParam(place, found) || surface.EvalPoint(found).DistanceTo(place) > resolution) return;
    wanted.AddInside(
        {getNearest(1, found.GetU(), middle.GetU()), getNearest(2, found.GetV(), middle.GetV()), &surface});
  }
  surface.Extend(wanted);
}

template <class T>
T* ReadImage(const VyrTransfoManager& manager, const T* object) {
  // Callers use the result unchecked, so an absent image or one of another type has to throw here.
  T* const image = VyrAs<T>(manager.ReadImage(object));
  if (!image) ThrowBadTopology();
  return image;
}
}  // namespace

bool VyrTopFlexiblePlusLoc::IsHalfTurn(const VyrMathTransformation& transfo) const {
  double angle = 0;
  VyrMathLine axis;
  // IsRotation fills in the angle, so the comparison has to stand behind it.
  return transfo.IsRotation(resolution_, angle, axis) && std::abs(angle - VyrPI) < factory_->GetResolution(1);
}

// Neighbours of moved edges and vertices that stay themselves.
void VyrTopFlexiblePlusLoc::CollectBorderFaces() {
  if (!IsAtLevel(VyrKroVersionLevel_FlexPlus_R28SP1_BrdEdgCheck)) return;
  VyrListPtrVyrEdge edges = GetMovedEdges();
  // A vertex with a given point takes along the edges that it bounds, so these are treated like
  // moved ones here.
  for (const VyrFlexibleVertexPoint& given : newPoints_) {
    VyrListPtrVyrCell around;
    TopologicalBasic::GetBnddCells(given.vertex, body_, around);
    for (VyrCell* const cell : around) {
      if (auto* const edge = VyrAs<VyrEdge>(cell)) edges.AppendIfAbsent(edge);
    }
  }
  for (VyrEdge* const edge : edges) {
    VyrShell* const shell = VyrTopTools::GetShell(body_, edge);
    VyrFace* faces[2] = {nullptr, nullptr};
    if (!shell) continue;
    VyrTopTools::GetBnddFacesOnShell(edge, shell, body_, faces, 2);
    // An edge with a moved face on either side adds neither of its faces.
    if ((faces[0] && FindFaceSet(faces[0])) || (faces[1] && FindFaceSet(faces[1]))) continue;
    for (VyrFace* const face : faces) {
      if (face) borderFaces_.AppendIfAbsent(face);
    }
  }
}

void VyrTopFlexiblePlusLoc::ComputeImages() {
  ComputeFaceImages();
  for (EdgeSet& set : edgeSets_) {
    if (!set.isActive) continue;
    for (VyrEdge* const edge : set.edges) ComputeEdgeImage(set, edge);
  }
  // The slots are filled by the face set whose border holds the edge. One that is still null
  // belongs to an edge that lies on the border of no moved set, and so has no image.
  if (borderBlocImages_.Locate(nullptr)) ThrowBadTopology();
  if (!vertexTransfos_.empty() && given_.tangentEdges.Size()) ThrowBadTopology();
  ComputeBorderVertexImages();
}

// ---- Face sets

void VyrTopFlexiblePlusLoc::ComputeFaceImages() {
  borderBlocImages_.Size(borderBlocEdges_.Size());
  for (FaceSet& set : faceSets_) {
    // The first face names the shell for the whole set; a face that lies elsewhere makes
    // GetPosition fail below.
    const VyrShell* const shell = VyrTopTools::GetShell(body_, set.faces[1]);
    if (!shell) ThrowInvalidInput();
    VyrBody* const holder = factory_->CreateBody();
    intermediates_.Append(holder);
    VyrShell* const moved = holder->CreateShell();
    holder->AddDomain(moved);
    for (VyrFace* const face : set.faces) {
      short orientation = 1;
      if (!shell->GetPosition(face, &orientation)) ThrowInvalidInput();
      moved->AddCell(face, orientation);
    }
    VyrTransfoManager manager(set.transfo, factory_, IsHalfTurn(set.transfo) ? kHalfTurn : kAnyMove, configuration_);
    // These slide on their own surfaces.
    for (const VyrFace* const face : addedFaces_) {
      // The motion must map such a surface onto itself, as a turn about its axis does with a
      // cylinder. The surface is then entered as its own image, and the 2D map carries the change
      // of its parameters.
      VyrSurface* const surface = face->GetSurface();
      VyrMathTransformation2D map;
      if (!surface->IsSameSurface(surface, &set.transfo, &map)) ThrowBadTopology();
      manager.Add(surface, surface);
      manager.SetTransfoUV(surface, map);
    }
    manager.Add(moved);
    manager.Run();
    // Appended in the order of set.faces, so surfaces[i] belongs to faces[i]; findTarget in
    // ComputeEdgeImage depends on this.
    for (const VyrFace* const face : set.faces) set.surfaces.Append(ReadImage(manager, face)->GetSurface());
    ComputeSetCells(set, manager);
  }
}

void VyrTopFlexiblePlusLoc::ComputeSetCells(FaceSet& set, const VyrTransfoManager& manager) {
  VyrListPtrVyrEdge border, freeEdges;
  GetInternalAndBorderEdge(body_, set.faces, set.edges, border);
  for (int i = 1; i <= borderBlocEdges_.Size(); ++i) {
    if (!border.Locate(borderBlocEdges_[i])) continue;
    // A slot filled before means that two sets have this edge on their border, and it can take its
    // image from one motion only.
    if (borderBlocImages_[i]) ThrowBadTopology();
    borderBlocImages_[i] = ReadImage(manager, borderBlocEdges_[i]);
  }
  GetAdjFaces(body_, set.faces, border, set.adjacentFaces, freeEdges);
  set.edges.Append(freeEdges);

  const VyrListPtrVyrEdge movedEdges = GetMovedEdges();
  // Edges with a motion of their own are left to their edge set; the motion of the faces must not
  // decide their image.
  set.edges.Remove(movedEdges);
  for (const VyrEdge* const edge : set.edges) set.edgeImages.Append(ReadImage(manager, edge));
  VyrListPtrVyrEdge stillBorder = border;
  stillBorder.Remove(movedEdges);
  VyrTopFlexGetInnerVertices(stillBorder, set.borderVertices);

  // What remains are the faces that touch neither the border nor a moved edge. Of a patch of 3 by
  // 3 faces without moved edges, the one in the middle is left.
  set.invariantBlock = set.faces;
  border.Append(movedEdges);
  for (VyrEdge* const edge : border) {
    VyrListPtrVyrFace faces;
    TopologicalBasic::GetBnddFaces(edge, body_, faces);
    set.invariantBlock.Remove(faces);
  }
}

// A vertex between several sets goes with the last one.
void VyrTopFlexiblePlusLoc::ComputeBorderVertexImages() {
  for (std::size_t i = 0; i < faceSets_.size(); ++i) {
    // This is a copy, so the set keeps its full list. With three sets, a vertex on the borders of
    // the first and the third is struck from the first list by the inner loop and moves with the
    // third.
    VyrListPtrVyrVertex vertices = faceSets_[i].borderVertices;
    for (std::size_t j = i + 1; j < faceSets_.size(); ++j) vertices.Remove(faceSets_[j].borderVertices);
    for (VyrVertex* const vertex : vertices) {
      // A point given by the caller wins over the one that the set would yield.
      if (!HasNewPoint(vertex)) given_.approxPoints.push_back({vertex, faceSets_[i].transfo * vertex->GetMathPoint()});
    }
  }
}

// ---- Edges

// The edge moves, and the surfaces beside it are what its faces will have.
void VyrTopFlexiblePlusLoc::ComputeEdgeImage(EdgeSet& set, VyrEdge* edge) {
  if (!set.transfo.IsSimilitude()) ThrowInvalidInput();
  VyrListPtrVyrFace faces;
  TopologicalBasic::GetBnddFaces(edge, body_, faces);
  if (faces.Size() < 1 || faces.Size() > 2) ThrowInvalidInput();
  // A moved face answers with its moved surface, else a given new surface counts, else the present
  // one stays.
  const auto findTarget = [&](const VyrFace* face) {
    if (const FaceSet* const moved = FindFaceSet(face)) return moved->surfaces[moved->faces.Locate(face)];
    for (const VyrTopHealNewSurface& given : given_.newSurfaces) {
      if (given.face == face) return given.surface;
    }
    return face->GetSurface();
  };

  double* const tolerance = options_.gapCreationTolerance > 0 ? &options_.gapCreationTolerance : nullptr;
  VyrTransfoManager manager(set.transfo, factory_, kAnyMove, configuration_);
  manager.SetNoCheckInAdd();
  bool needsCheck = false;
  for (int i = 1; i <= faces.Size(); ++i) {
    VyrSurface *const surface = faces[i]->GetSurface(), *const target = findTarget(faces[i]);
    // Both faces may lie on one surface, which is entered once and so can have a single target.
    if (i == 2 && surface == faces[1]->GetSurface()) {
      // One p-curve, or the two sides of a seam.
      if (target != findTarget(faces[1])) ThrowBadTopology();
      continue;
    }
    ExtendAlongMotion(*target, *edge, set.transfo, resolution_);
    VyrMathTransformation2D map;
    unsigned char isGeneral = 0;
    // Source and target surface may differ, so the 2D map is sought for this edge between the two.
    // If isGeneral is raised on one side, that is enough to have the finished curve checked below.
    if (BuildUVTransformationFromEdge(configuration_, factory_, body_, surface, target, faces[i], edge, set.transfo,
                                      map, nullptr, &isGeneral, tolerance) != 0) {
      ThrowBadTopology();
    }
    manager.Add(surface, target);
    manager.SetTransfoUV(surface, map);
    needsCheck = needsCheck || isGeneral;
  }
  manager.Add(edge->GetCurve());
  // Where the edge goes on in its chain, its end is known.
  const auto getInnerEnd = [&](VyrVertex* end, short side) {
    return set.innerVertices.Locate(end) ? end->GetPointOnEdge(edge, side) : nullptr;
  };
  // Null stands for an end that is not an inner vertex of the set. It is neither entered nor read
  // back, but it takes its place in starts or ends, so that these stay in step with images.
  VyrPointOnEdgeCurve* const ends[] = {getInnerEnd(edge->GetStartVertex(), 1), getInnerEnd(edge->GetEndVertex(), -1)};
  for (VyrPointOnEdgeCurve* const end : ends) {
    if (end) manager.Add(end);
  }
  manager.Run();
  VyrEdgeCurve* const image = ReadImage(manager, edge->GetCurve());
  set.images.Append(image);
  set.starts.Append(ends[0] ? ReadImage(manager, ends[0]) : nullptr);
  set.ends.Append(ends[1] ? ReadImage(manager, ends[1]) : nullptr);
  if (ends[0]) intermediates_.Append(set.starts[set.starts.Size()]);
  if (ends[1]) intermediates_.Append(set.ends[set.ends.Size()]);
  intermediates_.Append(image);
  if (!needsCheck) return;
  const std::unique_ptr<VyrCheckCurve> checker(VyrCreateCheckCurve(factory_, configuration_, image));
  checker->SetLimits(image->GetLimits());
  checker->Run();
  // Warnings refuse the curve just as errors do.
  if (checker->GetNumberOfErrors() || checker->GetNumberOfWarnings()) ThrowBadTopology();
}

void VyrTopFlexiblePlusLoc::ComputeImagesWire() {
  if (!vertexTransfos_.empty() || !IsAtLevel(VyrKroVersionLevel_FlexPlus_Wire_R25SP3)) ThrowInvalidInput();
  for (EdgeSet& set : edgeSets_) {
    if (!set.isActive) continue;
    VyrTransfoManager manager(set.transfo, factory_, kAnyMove, configuration_);
    for (const VyrEdge* const edge : set.edges) {
      // Unless the transformation is the identity, each edge of the set needs a new point at one
      // end at least.
      const bool hasEnd = HasNewPoint(edge->GetStartVertex()) || HasNewPoint(edge->GetEndVertex());
      if (!set.transfo.IsIdentity() && !hasEnd) ThrowInvalidInput();
      manager.Add(edge->GetCurve());
    }
    manager.Run();
    for (const VyrEdge* const edge : set.edges) {
      set.images.Append(ReadImage(manager, edge->GetCurve()));
      // Edges that share a curve share its image too, which is listed once.
      intermediates_.AppendIfAbsent(set.images[set.images.Size()]);
    }
  }
}

// ---- The whole body

void VyrTopFlexiblePlusLoc::ComputeFullMove() {
  if (!body_->IsFrozen()) ThrowInvalidInput();
  // This way is meant for a pass with exactly one face set, as FindFullyMovedShell demands, so the
  // first set holds the motion of everything.
  VyrTransfoManager manager(faceSets_.front().transfo, factory_, kAnyMove, configuration_);
  manager.Add(body_);
  manager.Run();
  resultBody_ = ReadImage(manager, body_);
  if (journal_) {
    const auto report = [&](VyrCell* cell) { journal_->ReportModification({cell}, {ReadImage(manager, cell)}); };
    for (VyrFace* const face : faceSets_.front().faces) report(face);
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(fullMoveShell_)) {
      // An edge with one face in the shell lies on its free border; edges between two faces go
      // unreported.
      if (edge->GetNbBoundedCells(fullMoveShell_) == 1) report(edge);
    }
  }
  RunFlexiblePlus(1);
}

/*
 * Builds the moved surfaces, curves and points that a pass needs, by running transformation
 * managers on the cells of its sets. ComputeImages takes the face sets first, because the edges
 * then look up the surfaces that their faces will have. Edges with a motion of their own follow,
 * and the border vertices of the face sets come last. ComputeImagesWire moves curves alone, and
 * MoveWholeBody transforms the body in one go. Images are stored in the order of their edges or
 * faces, and later lookups count on that.
 */
#include <algorithm>
#include <memory>

#include "EdgeSets.h"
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
#include "VyrFlexiblePass.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathTransformation2D.h"
#include "VyrNearestTurn.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopHealErrors.h"
#include "VyrTopTools.h"
#include "VyrTransfoManager.h"
#include "VyrVertex.h"

// What the moved cells look like after their motion. Cells are gathered in bodies of their own, so the input stays as
// it is.

namespace {
constexpr int kAnyMove = 10, kHalfTurn = 90;

// A canonical surface may end before the place to which the edge goes.
void ExtendAlongMotion(VyrSurface& surface, const VyrEdge& edge, const VyrMathTransformation& transfo,
                       double resolution) {
  // Surfaces that are not canonical are left with the limits they have.
  if (!VyrAs<VyrCanonicalSurface>(surface.GetBasicSurface())) return;
  VyrSurLimits wanted = surface.GetLimits();
  // The middle of the present limits decides which turn of a periodic surface is meant. With
  // limits from 300 to 400 degrees, a place found at 10 is taken as 370; taken as 10, it would
  // stretch the range to 390 degrees.
  const VyrSurParam middle = wanted.GetParam(0.5, 0.5);
  // The middle of the edge is tried besides its ends, since a bent or closed edge may reach
  // further there.
  VyrCrvParam ends[3];
  edge.GetEndParams(ends[0], ends[1]);
  ends[2].SetParam(0.5, ends[0], ends[1]);
  for (const VyrCrvParam& at : ends) {
    const VyrMathPoint place = transfo * edge.GetCurve()->EvalPoint(at);
    VyrSurParam found;
    // If one of the three places is off the surface, nothing is extended. Whether the edge fits at
    // all is settled afterwards in AddSurface.
    if (!surface.GetParam(place, found) || surface.EvalPoint(found).DistanceTo(place) > resolution) return;
    wanted.AddInside(VyrGetNearestTurn(surface, found, middle));
  }
  // The surface is changed once, after the three places have passed.
  surface.Extend(wanted);
}

template <class T>
T* ReadImage(const VyrTransfoManager& manager, const T* object) {
  T* const image = VyrAs<T>(manager.ReadImage(object));
  // An image that is missing or of another type ends the run here, so callers use the result
  // without a test.
  if (!image) ThrowBadTopology();
  return image;
}

// ---- Face sets

void ComputeSetCells(VyrFlexiblePass& pass, VyrFlexiblePass::FaceSet& set, const VyrTransfoManager& manager) {
  VyrListPtrVyrEdge border, freeEdges;
  // This fills set.edges with the edges between the faces of the set; the ones around the set go
  // to the border list.
  GetInternalAndBorderEdge(pass.body, set.faces, set.edges, border);
  for (int i = 1; i <= pass.borderBlocEdges.Size(); ++i) {
    if (!border.Locate(pass.borderBlocEdges[i])) continue;
    // An image that is already there means that the edge also lies on the border of an earlier
    // set, and it cannot follow two motions.
    if (pass.borderBlocImages[i]) ThrowBadTopology();
    pass.borderBlocImages[i] = ReadImage(manager, pass.borderBlocEdges[i]);
  }
  GetAdjFaces(pass.body, set.faces, border, set.adjacentFaces, freeEdges);
  set.edges.Append(freeEdges);

  const VyrListPtrVyrEdge movedEdges = pass.GetMovedEdges();
  // Edges with a motion of their own get their images in ComputeEdgeImage. They must be gone
  // before the next loop, or they would get a second image here.
  set.edges.Remove(movedEdges);
  for (const VyrEdge* const edge : set.edges) set.edgeImages.Append(ReadImage(manager, edge));
  // The border is copied because the full list is still needed below. A vertex goes with the set
  // when two border edges without a motion of their own meet there.
  VyrListPtrVyrEdge stillBorder = border;
  stillBorder.Remove(movedEdges);
  VyrTopFlexGetInnerVertices(stillBorder, set.borderVertices);

  // Starts with the whole set and loses the faces beside a border edge or a separately moved edge.
  // What is left is surrounded by edges that simply follow the set.
  set.invariantBlock = set.faces;
  border.Append(movedEdges);
  for (VyrEdge* const edge : border) {
    VyrListPtrVyrFace faces;
    TopologicalBasic::GetBnddFaces(edge, pass.body, faces);
    set.invariantBlock.Remove(faces);
  }
}

void ComputeFaceImages(VyrFlexiblePass& pass) {
  // The list gets its full length before the first set runs. An entry that is still null after the
  // last set belongs to an edge on no border, which ComputeImages rejects.
  pass.borderBlocImages.Size(pass.borderBlocEdges.Size());
  for (VyrFlexiblePass::FaceSet& set : pass.faceSets) {
    // The shell of the first face stands for the whole set: a face that has no position in it is
    // refused below.
    const VyrShell* const shell = VyrTopTools::GetShell(pass.body, set.faces[1]);
    if (!shell) ThrowInvalidInput("a face to move is not in a shell of the body");
    VyrBody* const holder = pass.factory->CreateBody();
    pass.intermediates.Append(holder);
    VyrShell* const moved = holder->CreateShell();
    holder->AddDomain(moved);
    for (VyrFace* const face : set.faces) {
      // The copy takes each face with the orientation it has in its shell, so the moved shell has
      // the same sides.
      short orientation = 1;
      Require(shell->GetPosition(face, &orientation), kSeveralShells);
      moved->AddCell(face, orientation);
    }
    VyrTransfoManager manager(set.transfo, pass.factory, pass.IsHalfTurn(set.transfo) ? kHalfTurn : kAnyMove,
                              pass.configuration);
    // These slide on their own surfaces.
    for (const VyrFace* const face : pass.addedFaces) {
      VyrSurface* const surface = face->GetSurface();
      VyrMathTransformation2D map;
      // The motion must map the surface onto itself, as a turn about its axis does for a cylinder.
      // The map then tells how the parameters shift, here by the angle of the turn. The check runs
      // for each set, so an added face has to fit the motions of them all.
      if (!surface->IsSameSurface(surface, &set.transfo, &map)) ThrowBadTopology();
      // Pairing the surface with itself keeps it in place while the curves on it move. This is
      // done before the shell that uses it is added.
      manager.Add(surface, surface);
      manager.SetTransfoUV(surface, map);
    }
    manager.Add(moved);
    manager.Run();
    // The surfaces stand at the positions of their faces; FindTarget uses the position of a face
    // to pick its surface.
    for (const VyrFace* const face : set.faces) set.surfaces.Append(ReadImage(manager, face)->GetSurface());
    ComputeSetCells(pass, set, manager);
  }
}

// A vertex between several sets goes with the last one.
void ComputeBorderVertexImages(VyrFlexiblePass& pass) {
  for (std::size_t i = 0; i < pass.faceSets.size(); ++i) {
    VyrListPtrVyrVertex vertices = pass.faceSets[i].borderVertices;
    // A vertex is taken from a set when a later set has it, too. If sets 0 and 1 share a vertex,
    // it drops out of set 0 and gets the motion of set 1, so it is listed once.
    for (std::size_t j = i + 1; j < pass.faceSets.size(); ++j) vertices.Remove(pass.faceSets[j].borderVertices);
    for (VyrVertex* const vertex : vertices) {
      // A point that was given for the vertex comes before the one that the motion would yield.
      if (!pass.FindNewPoint(vertex))
        pass.given.approxPoints.push_back({vertex, pass.faceSets[i].transfo * vertex->GetMathPoint()});
    }
  }
}

// ---- Edges

VyrSurface* FindTarget(const VyrFlexiblePass& pass, const VyrFace* face) {
  // The order of the cases matters: the image from a moved set comes before a given new surface,
  // and a face with neither keeps its own. The face sets must have their surfaces by now.
  if (const VyrFlexiblePass::FaceSet* const moved = pass.FindFaceSet(face))
    return moved->surfaces[moved->faces.Locate(face)];
  for (const VyrTopHealNewSurface& given : pass.given.newSurfaces) {
    if (given.face == face) return given.surface;
  }
  return face->GetSurface();
}

// Curves on the surface of the face go over to the one that it will have. True when they need a check then.
bool AddSurface(VyrFlexiblePass& pass, const VyrMathTransformation& transfo, VyrEdge* edge, VyrFace* face,
                VyrTransfoManager& manager) {
  VyrSurface *const surface = face->GetSurface(), *const target = FindTarget(pass, face);
  // The target is extended before the map is built, so that the moved edge finds room on it.
  ExtendAlongMotion(*target, *edge, transfo, pass.resolution);
  // Null unless the option is positive; the default of -1 thus passes no tolerance.
  double* const tolerance = pass.options.gapCreationTolerance > 0 ? &pass.options.gapCreationTolerance : nullptr;
  VyrMathTransformation2D map;
  unsigned char isGeneral = 0;
  if (BuildUVTransformationFromEdge(pass.configuration, pass.factory, pass.body, surface, target, face, edge, transfo,
                                    map, nullptr, &isGeneral, tolerance) != 0) {
    ThrowBadTopology("a moved edge leaves the surface of a face beside it: move that face, too");
  }
  manager.Add(surface, target);
  manager.SetTransfoUV(surface, map);
  // The flag goes back to the caller, which runs a curve check on the image when it is set.
  return isGeneral != 0;
}

// One surface becomes two: each side of the edge gets a p-curve of its own.
VyrEdgeCurve* PartSurface(VyrFlexiblePass& pass, const VyrMathTransformation& transfo, VyrEdge* edge,
                          const VyrListPtrVyrFace& faces, bool& needsCheck) {
  // Needed when two faces share a surface now but will lie on different ones. The images are
  // joined to one edge curve at the end.
  VyrListPtrVyrCurve sides;
  short senses[2];
  for (VyrFace* const face : faces) {
    VyrPCurve* const pcurve = edge->GetPCurve(face);
    // Each side has its own manager, since the same surface has to be paired with a different
    // target in each.
    VyrTransfoManager manager(transfo, pass.factory, kAnyMove, pass.configuration);
    manager.SetNoCheckInAdd();
    needsCheck |= AddSurface(pass, transfo, edge, face, manager);
    manager.Add(pcurve);
    manager.Run();
    // Size is still the number of sides before this one, so the senses go to places 0 and 1. After
    // the append, the same call gives the position of the new side, counted from 1.
    senses[sides.Size()] = edge->GetCurve()->GetOrientation(pcurve);
    sides.Append(ReadImage(manager, pcurve));
    pass.intermediates.Append(sides[sides.Size()]);
  }
  VyrEdgeCurve* const image = pass.factory->CreateEdgeCurve(sides, nullptr, senses);
  if (!image) ThrowBadTopology();
  return image;
}

// The edge moves, and the surfaces beside it are what its faces will have.
void ComputeEdgeImage(VyrFlexiblePass& pass, VyrFlexiblePass::EdgeSet& set, VyrEdge* edge) {
  // Motions that change the shape are refused, as are edges that bound no face or more than two.
  if (!set.transfo.IsSimilitude()) ThrowInvalidInput();
  VyrListPtrVyrFace faces;
  TopologicalBasic::GetBnddFaces(edge, pass.body, faces);
  if (faces.Size() < 1 || faces.Size() > 2) ThrowInvalidInput();
  // The surface objects themselves are compared, not their shape.
  const bool isOneSurface = faces.Size() == 2 && faces[1]->GetSurface() == faces[2]->GetSurface();
  bool needsCheck = false;
  VyrEdgeCurve* image = nullptr;
  VyrPointOnEdgeCurve* ends[2] = {};
  // This case leaves both end points null, as PartSurface moves the p-curves alone.
  if (isOneSurface && FindTarget(pass, faces[1]) != FindTarget(pass, faces[2])) {
    image = PartSurface(pass, set.transfo, edge, faces, needsCheck);
  } else {
    VyrTransfoManager manager(set.transfo, pass.factory, kAnyMove, pass.configuration);
    manager.SetNoCheckInAdd();
    // Both faces have the same surface and the same target here, so one pairing is enough.
    if (isOneSurface) faces.Size(1);  // one p-curve, or the two sides of a seam
    for (VyrFace* const face : faces) needsCheck |= AddSurface(pass, set.transfo, edge, face, manager);
    manager.Add(edge->GetCurve());
    // Where the edge goes on in its chain, its end is known.
    if (set.innerVertices.Locate(edge->GetStartVertex())) ends[0] = edge->GetStartVertex()->GetPointOnEdge(edge, 1);
    // The start is asked for with sense 1 and the end with -1, so a closed edge with one vertex
    // can still tell its two ends apart.
    if (set.innerVertices.Locate(edge->GetEndVertex())) ends[1] = edge->GetEndVertex()->GetPointOnEdge(edge, -1);
    for (VyrPointOnEdgeCurve* const end : ends) {
      if (end) manager.Add(end);
    }
    manager.Run();
    image = ReadImage(manager, edge->GetCurve());
    // Taken by reference, so that the former point is replaced by its image. A null entry stays
    // null.
    for (VyrPointOnEdgeCurve*& end : ends) {
      if (!end) continue;
      end = ReadImage(manager, end);
      pass.intermediates.Append(end);
    }
  }
  set.images.Append(image);
  // Null ends are appended as well; otherwise the starts and ends would no longer stand beside
  // their edges.
  set.starts.Append(ends[0]);
  set.ends.Append(ends[1]);
  pass.intermediates.Append(image);
  if (!needsCheck) return;
  const std::unique_ptr<VyrCheckCurve> checker(VyrCreateCheckCurve(pass.factory, pass.configuration, image));
  checker->SetLimits(image->GetLimits());
  checker->Run();
  // A warning counts as much as an error: a curve that needed the check must pass it without
  // remarks.
  if (checker->GetNumberOfErrors() || checker->GetNumberOfWarnings()) ThrowBadTopology();
}
}  // namespace

void ComputeImages(VyrFlexiblePass& pass) {
  // Must come before the edges, since FindTarget reads the surfaces that this step stores.
  ComputeFaceImages(pass);
  for (VyrFlexiblePass::EdgeSet& set : pass.edgeSets) {
    // Sets that were switched off get no images, so their image lists do not match their edges.
    if (!set.isActive) continue;
    for (VyrEdge* const edge : set.edges) ComputeEdgeImage(pass, set, edge);
  }
  if (pass.borderBlocImages.Locate(nullptr))
    ThrowBadTopology("only an edge on the border of moved faces is laid down with them");
  if (!pass.vertexTransfos.empty() && pass.given.tangentEdges.Size()) ThrowBadTopology();
  ComputeBorderVertexImages(pass);
}

// A wire has no surfaces to follow, so its curves are transformed directly. Motions for single
// vertices are refused; new points for the ends are given instead.
void ComputeImagesWire(VyrFlexiblePass& pass) {
  if (!pass.vertexTransfos.empty() || !pass.IsAtLevel(VyrKroVersionLevel_FlexPlus_Wire_R25SP3)) ThrowInvalidInput();
  for (VyrFlexiblePass::EdgeSet& set : pass.edgeSets) {
    if (!set.isActive) continue;
    VyrTransfoManager manager(set.transfo, pass.factory, kAnyMove, pass.configuration);
    for (const VyrEdge* const edge : set.edges) {
      // A new point for one of the two ends is enough to pass. With an identity motion none is
      // needed.
      const bool hasEnd = pass.FindNewPoint(edge->GetStartVertex()) || pass.FindNewPoint(edge->GetEndVertex());
      Require(set.transfo.IsIdentity() || hasEnd,
              "a moved edge of a wire takes its ends along: give their motion, too");
      manager.Add(edge->GetCurve());
    }
    manager.Run();
    for (const VyrEdge* const edge : set.edges) {
      set.images.Append(ReadImage(manager, edge->GetCurve()));
      // Two edges may lie on one curve. Its image then appears twice among the images, which
      // follow the edges, but once among the intermediates.
      pass.intermediates.AppendIfAbsent(set.images[set.images.Size()]);
    }
  }
}

// ---- The whole body

void MoveWholeBody(const VyrFlexiblePass& pass, const VyrShell* shell, VyrKroJournalList* journal, VyrBody*& moved) {
  // Expects at least one face set and takes the motion of the first one for the whole body.
  if (!pass.body->IsFrozen()) ThrowInvalidInput("an open body does not move as a whole: call its Completed(1) first");
  const VyrFlexiblePass::FaceSet& set = pass.faceSets.front();
  VyrTransfoManager manager(set.transfo, pass.factory, kAnyMove, pass.configuration);
  manager.Add(pass.body);
  manager.Run();
  moved = ReadImage(manager, pass.body);
  if (!journal) return;
  // The manager has run by now, so the image of a cell can be read from it while the report is
  // written.
  const auto report = [&](VyrCell* cell) { journal->ReportModification({cell}, {ReadImage(manager, cell)}); };
  for (VyrFace* const face : set.faces) report(face);
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(shell)) {
    // An edge with one face in the shell is a free border and is reported; inner edges are left
    // out of the journal.
    if (edge->GetNbBoundedCells(shell) == 1) report(edge);
  }
}

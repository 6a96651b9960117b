/*
 * Prepares the search for the circle of a given radius about a vertex on a shell. Given points are
 * collected first and must be there before Init, which hands them to the macro tool it creates.
 * Init settles the first face and its orientation, then tries that face, its neighbours at the
 * starting points and finally the other faces, stopping at the first success.
 */
#include "VyrCornerInit.h"

#include <memory>

#include "EdgeCrossing.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrParallelMacroTool.h"
#include "VyrSetOfSurParams.h"
#include "VyrShell.h"
#include "VyrVertexInVolume.h"

VyrCornerInit::VyrCornerInit(VyrKroJournalList* journal, VyrBody* creationBody, VyrBody* vertexBody,
                             VyrVertexInVolume* vertex, VyrBody* shellBody, VyrShell* shell, double radius)
    : VyrParallelInitBase(journal, creationBody, vertexBody, vertex, shellBody, shell),
      radius_(radius),
      vertex_(vertex) {}

// ---- Given points

void VyrCornerInit::SetStartingPoints(const VyrSetOfSurParams& points, VyrFace* face, const int* intersectionSigns) {
  // Init takes this face as its first one if it belongs to the shell and at least one starting
  // point was given.
  currentFace_ = face;
  SetStartingPoints(points, intersectionSigns);
  explorationFinished_ = true;
}

void VyrCornerInit::SetStartingPoints(const VyrSetOfSurParams& points, const int*) {
  // Points are appended, so a second call adds to those already given.
  for (int i = 0; i < points.GetNumberOfPoints(); ++i) {
    const double uv[2] = {points.GetPoint(i).GetU(), points.GetPoint(i).GetV()};
    startingPoints_.AddPoint(uv);
  }
}

void VyrCornerInit::SetEndingPoints(const VyrSetOfSurParams& points, VyrFace** faces, const int* intersectionSigns) {
  std::vector<VyrSurParam> params;
  for (int i = 0; i < points.GetNumberOfPoints(); ++i) params.push_back(points.GetPoint(i));
  SetEndingPoints(static_cast<int>(params.size()), params.data(), faces, intersectionSigns);
}

// The array of faces needs one entry per point; points and faces are stored in the same order and
// later passed on together.
void VyrCornerInit::SetEndingPoints(int count, const VyrSurParam* points, VyrFace** faces, const int*) {
  for (int i = 0; i < count; ++i) {
    const double uv[2] = {points[i].GetU(), points[i].GetV()};
    endingPoints_.AddPoint(uv);
    endingFaces_.Append(faces[i]);
  }
  explorationFinished_ = true;
}

// ---- Start

bool VyrCornerInit::Init() {
  if (VyrIsMissing({vertex_, supportShell2_})) return false;
  short orientation = 2, onVertex = 2, onFace = 2;
  currentCell_ = vertex_->GetCell(1, &orientation);
  short inShell = 1;
  VyrFace* face = currentFace_;
  // A given face is used only with starting points and as a member of the shell. Otherwise a face
  // is searched for, and the given one stays in place only if that search finds none.
  if (face && startingPoints_.GetNumberOfPoints() && supportShell2_->GetPosition(face, &inShell)) {
    onVertex = 1;
    // Both orientations multiply: a face reversed in its geometry and again in the shell counts as
    // -1 * -1 = 1.
    onFace = static_cast<short>(face->GetGeometryOrientation() * inShell);
  } else {
    VyrFace* const found = FindFaceSupport(&onVertex, &onFace);
    if (found) face = found;
  }
  if (!face) return false;
  currentFace_ = face;

  VyrListPtrVyrBody bodies{wireBody_, supportBody2_};
  VyrListPtrVyrDomain domains{vertex_, supportShell2_};
  VyrRawCollint orientations, flags;
  for (const int sense : {onVertex * orientation, static_cast<int>(onFace)}) orientations.Append(sense);
  for (const int flag : {0, -1}) flags.Append(flag);
  macroTool_ = std::make_unique<VyrParallelMacroTool>(GetSoftwareConfiguration(), GetFactory(), radius_, cornerOption_,
                                                      GetWorkingBody(), bodies, domains, orientations, &flags, false);
  // To begin with, all starting points are taken to lie on the first face; StartOnNeighbours
  // revises that point by point.
  GivePoints(std::vector<VyrFace*>(startingPoints_.GetNumberOfPoints(), currentFace_));
  AddRib();
  // The order matters: each attempt runs only if the one before has failed.
  return FirstFaceInit() || StartOnNeighbours() || OtherFacesInit();
}

void VyrCornerInit::GivePoints(std::vector<VyrFace*> faces) {
  auto& macroTool = static_cast<VyrParallelMacroTool&>(*macroTool_);
  if (!startingPoints_.GetNumberOfPoints()) return;
  macroTool.SetStartingPoints(&startingPoints_, faces.data());
  if (endingPoints_.GetNumberOfPoints()) {
    std::vector<VyrFace*> ends(endingFaces_.begin(), endingFaces_.end());
    macroTool.SetEndingPoints(&endingPoints_, ends.data());
  } else {
    // Without ending points the way ends where it started.
    macroTool.SetEndingPoints(&startingPoints_, faces.data());
  }
}

// A starting point on the border of its face also lies on the faces beyond; there it has other parameters.
bool VyrCornerInit::StartOnNeighbours() {
  VyrFace* const firstFace = currentFace_;
  VyrGeoFactory* const factory = GetFactory();
  const int count = startingPoints_.GetNumberOfPoints();
  VyrListPtrVyrSurParam params;
  // The search for neighbours fills the list with parameters that are owned here, so each way out
  // of the loop has to delete them.
  const auto clear = [&] {
    for (VyrSurParam* const param : params) delete param;
    params.RemoveAll();
  };
  for (int i = 0; i < count; ++i) {
    const double own[2] = {startingPoints_.GetPoint(i)[0], startingPoints_.GetPoint(i)[1]};
    VyrSurParam at(own[0], own[1], firstFace->GetSurface());
    VyrListPtrVyrFace faces;
    FindAdjacentFaceFromParam(factory, GetSoftwareConfiguration(), supportBody1_, firstFace, &at, faces, params,
                              factory->GetResolution(), nullptr, supportShell1_, nullptr, nullptr);
    // Faces and parameters belong together by position. A face without parameters ends the whole
    // attempt.
    for (int k = faces.Size(); k >= 1; --k) {
      if (k > params.Size() || !params[k]) return clear(), VyrKronull(), false;
      const double uv[2] = {params[k]->GetU(), params[k]->GetV()};
      startingPoints_.SetPoint(i, uv);
      currentFace_ = faces[k];
      std::vector<VyrFace*> starts(count, firstFace);
      // Only this point moves to the neighbour. With 3 points and i = 1 the faces are first,
      // neighbour, first.
      starts[i] = currentFace_;
      GivePoints(starts);
      // On success the new parameters and the neighbour stay in force as the state from which the
      // search goes on.
      if (FirstFaceInit()) return clear(), true;
    }
    // Puts back the point's own parameters before the next one is tried.
    startingPoints_.SetPoint(i, own);
    clear();
  }
  // OtherFacesInit comes next and must find the original first face.
  currentFace_ = firstFace;
  return false;
}

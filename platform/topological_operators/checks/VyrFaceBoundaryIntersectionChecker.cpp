/*
 * Looks for places where the border of a face crosses itself, on one given face or else on all
 * faces of the shell or body. What it finds goes through `Report` into `diagnoses_`; the returned
 * 0 says nothing about it.
 */
#include "VyrFaceBoundaryIntersectionChecker.h"

#include "VyrBody.h"
#include "VyrBorderCrossings.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrShell.h"

int VyrFaceBoundaryIntersectionChecker::RunOperator() {
  diagnoses_.clear();
  VyrListPtrVyrCell faces{face_};
  if (!face_) {
    // The list was made with the null face in it, which must go before the real ones come in.
    faces.RemoveAll();
    (shell_ ? static_cast<VyrTopology*>(shell_) : body_)->GetAllCells(faces, 2);
  }
  const auto tell = [this](VyrEdge* a, VyrEdge* b, VyrCheckDiagnosis::Contact contact) {
    return Report(VyrCheckDiagnosis::kCrossingEdges, a, b, "border that crosses itself", contact);
  };
  for (VyrCell* const face : faces) {
    if (VyrVisitBorderCrossings(static_cast<VyrFace*>(face), tell)) break;
  }
  MakePlaces();
  return 0;
}

VyrFaceBoundaryIntersectionChecker* VyrCreateFaceBoundaryIntersectionChecker(VyrGeoFactory* factory, VyrTopData* data,
                                                                             VyrBody* body) {
  return body ? new VyrFaceBoundaryIntersectionChecker(factory, data, body) : nullptr;
}

/*
 * Checks the faces of each shell against one another and reports the pairs that cross. A tree of
 * bounding boxes picks the candidates, so the costly test runs just on faces whose boxes are near;
 * what it learns about faces is kept in one set of views for the whole run.
 */
#include "VyrShellIntersectionChecker.h"

#include "VyrAllDomainsOf.h"
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCellCrossings.h"
#include "VyrFace.h"
#include "VyrMathBox.h"
#include "VyrShell.h"
#include "VyrSideBySide.h"

int VyrShellIntersectionChecker::RunOperator() {
  diagnoses_.clear();
  FindCrossings();
  MakePlaces();
  return 0;
}

void VyrShellIntersectionChecker::FindCrossings() {
  VyrSideBySide views;
  for (const VyrShell* const shell : VyrAllDomainsOf<VyrShell>(body_)) {
    VyrListPtrVyrCell faces;
    shell->GetAllCells(faces, 2);
    std::vector<VyrMathBox> boxes(faces.Size());
    for (int i = 1; i <= faces.Size(); ++i) faces[i]->GetBoundingBox(boxes[i - 1]);
    const VyrBoxTree tree(boxes);
    for (int i = 1; i <= faces.Size(); ++i) {
      for (const int near : tree.Find(boxes[i - 1])) {
        // The tree counts from 0 and the list from 1. This skips the face itself and pairs already
        // met from the other side.
        if (near + 1 <= i) continue;
        auto *const a = static_cast<VyrFace*>(faces[i]), *const b = static_cast<VyrFace*>(faces[near + 1]);
        VyrListPtrVyrCell common;
        // Without this option the list stays empty, so neighbours are tested too.
        if (onlyDisjoint_) a->GetCommonCells(b, common);
        if (common.Size() || !VyrDoFacesCross(a, b, &views)) continue;
        if (Report(VyrCheckDiagnosis::kCrossingCells, a, b, "faces that cross")) return;
      }
    }
  }
}

VyrShellIntersectionChecker* VyrCreateShellIntersectionChecker(VyrGeoFactory* factory, VyrTopData* data,
                                                               VyrBody* body) {
  return body ? new VyrShellIntersectionChecker(factory, data, body) : nullptr;
}

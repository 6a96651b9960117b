/*
 * Checks whether a result obtained earlier still fits after the input body has changed, and
 * collects in invalidComponents_ the connected parts that do not. The first check looks for
 * created faces that touch new geometry of the input, using a box tree to choose the pairs whose
 * distance is measured. The second compares the faces that came from one old face in the changed
 * input with its images in the old journal. Both work on curves: an edge counts as new when its
 * curve is not among the old ones.
 */
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCellsOf.h"
#include "VyrContextForFastRunBoxSolutionExt.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrKronull.h"
#include "VyrMathBox.h"
#include "VyrPAD.h"
#include "VyrSurface.h"

namespace {

// Cells, and whether another one meets any of them.
class Obstacles {
public:
  Obstacles(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrListPtrVyrCell& cells)
      : factory_(factory), data_(configuration), cells_(cells), tree_(GetBoxes(cells)) {}

  bool AreMetBy(VyrCell* cell) {
    VyrMathBox box;
    // A cell without a bounding box counts as meeting nothing.
    if (!cell->GetBoundingBox(box)) return false;
    const double resolution = factory_->GetResolution();
    bool areMet = false;
    // Compares squares, so boxes up to one resolution apart still pass. Once a hit is found it
    // refuses every further box, which cuts the rest of the walk short.
    const auto isNear = [&](const VyrMathBox& other) {
      return !areMet && box.SquareDistanceTo(other) <= resolution * resolution;
    };
    tree_.Walk(isNear, [&](int i) {
      if (areMet) return;
      const std::unique_ptr<VyrDistanceMinBodyBody> distance(
          VyrCreateDistanceMinTopo(factory_, &data_, cell, cells_[i + 1], VyrSkillAdvanced));
      distance->SetDistanceMax(resolution);
      distance->Run();
      // The search is limited to the resolution, and a negative distance is read as nothing found
      // in that range. Exactly 0, a touch, is a hit.
      areMet = distance->GetDistance() >= 0;
    });
    return areMet;
  }

private:
  static std::vector<VyrMathBox> GetBoxes(const VyrListPtrVyrCell& cells) {
    std::vector<VyrMathBox> boxes(cells.Size());
    // Boxes keep the order of the cells, shifted by one: box 0 belongs to cells[1], which is why
    // the walk looks up cells_[i + 1].
    for (int i = 0; i < cells.Size(); ++i) cells[i + 1]->GetBoundingBox(boxes[i]);
    return boxes;
  }

  VyrGeoFactory* factory_;
  VyrTopData data_;
  VyrListPtrVyrCell cells_;
  VyrBoxTree tree_;
};

VyrKroHashTable GetCurves(const VyrTopology* within) {
  VyrKroHashTable curves;
  for (const VyrEdge* edge : VyrCellsOf<VyrEdge>(within)) curves.Insert(edge->GetCurve());
  return curves;
}

// The edges of a face that run where the other one has no edge lie on one of the given faces.
bool AreNewEdgesOn(const VyrFace* face, const VyrFace* other, const VyrListPtrVyrFace& faces) {
  const VyrKroHashTable curves = GetCurves(other);
  for (const VyrEdge* edge : VyrCellsOf<VyrEdge>(face)) {
    // Identity of the curve decides, not its extent: an edge that was merely shortened or split on
    // its old curve is not new.
    if (curves.Contains(edge->GetCurve())) continue;
    // One representative point stands for the whole edge. A position of 0 or below counts as on
    // the face, above 0 as outside.
    const auto holds = [&](const VyrFace* support) {
      VyrSurParam at;
      return support->GetSurface()->GetParam(edge->GetRepresentativePoint(), at) &&
             VyrLocateInFace(support, at).position <= 0;
    };
    // With an empty list of faces this fails at the first new edge, yet a face without new edges
    // still passes.
    if (std::none_of(faces.begin(), faces.end(), holds)) return false;
  }
  return true;
}

}  // namespace

int VyrContextForFastRunBoxSolutionExt::CheckIntersectionWithCreatedFaces() {
  const VyrFaceHashTable* const created = GetCreatedFacesFromJournal();
  if (!oldToNewInputPAD_ || !created || !factory_) {
    VyrKronull();
    return 0;
  }
  MatchFacesRetainingGeometry();
  const VyrKroHashTable oldCurves = GetCurves(oldToNewInputPAD_->GetBody(1));
  VyrListPtrVyrCell changes;
  for (VyrCell* face : oldToNewInputPAD_->GetElements(VyrPAD::kAppeared, VyrPAD::kFaces)) {
    auto* const newFace = static_cast<VyrFace*>(face);
    // A face that has an old counterpart in either table is no obstacle; its new edges may still
    // become obstacles in the next loop.
    if (!oldFaceOfNewFace_.Find(newFace) && !secondaryOldFaceOfNewFace_.Find(newFace)) changes.Append(face);
  }
  for (VyrCell* edge : oldToNewInputPAD_->GetElements(VyrPAD::kAppeared, VyrPAD::kEdges)) {
    if (!oldCurves.Contains(static_cast<VyrEdge*>(edge)->GetCurve())) changes.Append(edge);
  }
  Obstacles obstacles(factory_, GetSoftwareConfiguration(), changes);
  int answer = 0;
  for (VyrCell* face : *created) {
    VyrConnexComponent* const component = components_.GetComponentOf(face);
    // One hit condemns a whole component, so its other faces need no distance run. The answer is
    // therefore 1 only when this call finds a hit outside the components that were already
    // invalid.
    if (component && invalidComponents_.Contains(component)) continue;
    if (!obstacles.AreMetBy(face)) continue;
    invalidComponents_.Add(component);
    answer = 1;
  }
  return answer;
}

int VyrContextForFastRunBoxSolutionExt::CheckNewEdgesPositionInModifiedFaces() {
  VyrKroJournalList* const journal = GetOldJournal(1);
  if (!journal) {
    VyrKronull();
    return 0;
  }
  for (const auto [key, related] : newFacesOfOldFace_) {
    auto* const oldFace = static_cast<VyrFace*>(key);
    VyrListPtrVyrGeometry lasts;
    journal->FindLasts(oldFace, lasts);
    // An old face without any image in the journal ends the check at once with 1. Misplaced edges
    // do not change the return value; they show only in invalidComponents_.
    if (lasts.Size() == 0) return 1;
    VyrListPtrVyrFace images, newFaces;
    for (VyrGeometry* last : lasts) images.Append(static_cast<VyrFace*>(last));
    for (void* face : related) newFaces.Append(static_cast<VyrFace*>(face));
    const auto isChangeOnResult = [&](const VyrFace* face) { return AreNewEdgesOn(face, oldFace, images); };
    const auto isResultOnChange = [&](const VyrFace* face) { return AreNewEdgesOn(face, oldFace, newFaces); };
    // Both directions are needed: a new edge of the changed input may lie off the old images, and
    // an edge that the old result cut into the face may lie where the changed face no longer
    // reaches.
    if (std::all_of(newFaces.begin(), newFaces.end(), isChangeOnResult) &&
        std::all_of(images.begin(), images.end(), isResultOnChange)) {
      continue;
    }
    for (VyrFace* image : images) components_.GetTouchedComponents(image, invalidComponents_);
  }
  return 0;
}

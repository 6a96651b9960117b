/*
 * Tests whether a change of the input disturbs what an earlier run created, by comparing old
 * input, new input and old result. Two of the checks report trouble by adding connected components
 * to invalidComponents_, so that just those parts lose their old result; the third gives a plain
 * yes or no. They work on comparisons and journals prepared beforehand and return 0 when these are
 * missing.
 */
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrContextForFastRunBoxSolutionExt.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrFastRunObstacles.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrPAD.h"
#include "VyrPCurve.h"
#include "VyrSurLimits.h"
#include "VyrSurface.h"

namespace {

// Curves are compared by identity, so an edge that was shortened or split but keeps its curve
// counts as known.
VyrKroHashTable GetCurves(const VyrTopology* within) {
  VyrKroHashTable curves;
  for (const VyrEdge* edge : VyrCellsOf<VyrEdge>(within)) curves.Insert(edge->GetCurve());
  return curves;
}

// The edges of a face that run where the other one has no edge lie on one of the given faces.
bool AreNewEdgesOn(const VyrFace* face, const VyrFace* other, const VyrListPtrVyrFace& faces) {
  // With an empty list of faces the answer is false as soon as one edge lies on a new curve, and
  // true if there is none.
  const VyrKroHashTable curves = GetCurves(other);
  for (const VyrEdge* edge : VyrCellsOf<VyrEdge>(face)) {
    if (curves.Contains(edge->GetCurve())) continue;
    const auto holds = [&](const VyrFace* support) {
      VyrSurParam at;
      // One point stands for the whole edge. The parameter is meaningful only after GetParam
      // succeeds, so the location test has to come second.
      return support->GetSurface()->GetParam(edge->GetRepresentativePoint(), at) &&
             VyrLocateInFace(support, at).position <= 0;
    };
    if (std::none_of(faces.begin(), faces.end(), holds)) return false;
  }
  return true;
}

std::vector<VyrSurLimits> GetArcBoxes(const VyrPCurve& curve) {
  const VyrCrvLimits limits = curve.GetLimits();
  std::vector<VyrSurLimits> boxes;
  // Both end arcs are included: limits lying in arcs 1 and 3 give three boxes.
  for (int arc = curve.GetArc(limits.GetLow()); arc <= curve.GetArc(limits.GetHigh()); ++arc) {
    boxes.push_back(curve.GetArcBox(arc));
  }
  return boxes;
}

}  // namespace

int VyrContextForFastRunBoxSolutionExt::CheckIntersectionWithCreatedFaces() {
  const VyrFaceHashTable* const created = GetCreatedFacesFromJournal();
  if (VyrIsMissing({oldToNewInputPAD_.get(), created, factory_})) return 0;
  // Comes before the loop that consults the two maps of old faces, so that a new face paired with
  // an old one is not taken for a change.
  MatchFacesRetainingGeometry();
  const VyrKroHashTable oldCurves = GetCurves(oldToNewInputPAD_->GetBody(1));
  VyrListPtrVyrCell changes;
  for (VyrCell* face : oldToNewInputPAD_->GetElements(VyrPAD::kAppeared, VyrPAD::kFaces)) {
    auto* const newFace = static_cast<VyrFace*>(face);
    if (!oldFaceOfNewFace_.Find(newFace) && !secondaryOldFaceOfNewFace_.Find(newFace)) changes.Append(face);
  }
  for (VyrCell* edge : oldToNewInputPAD_->GetElements(VyrPAD::kAppeared, VyrPAD::kEdges)) {
    // An edge that appeared on a curve of the old input is not an obstacle.
    if (!oldCurves.Contains(static_cast<VyrEdge*>(edge)->GetCurve())) changes.Append(edge);
  }
  VyrFastRunObstacles obstacles(factory_, GetSoftwareConfiguration(), changes, factory_->GetResolution());
  int answer = 0;
  for (VyrCell* face : *created) {
    VyrConnexComponent* const component = components_.GetComponentOf(face);
    // A component already marked needs no further geometric test. The answer is therefore 1 only
    // if this call finds trouble outside the components marked before.
    if (component && invalidComponents_.Contains(component)) continue;
    if (!obstacles.AreMetBy(face)) continue;
    invalidComponents_.Add(component);
    answer = 1;
  }
  return answer;
}

// True when an arc box of one curve meets an arc box of the other, which shows nearness in
// parameter space and not a real crossing. A null curve or a different number of arcs gives false.
bool VyrContextForFastRunBoxSolutionExt::CompareUVLimits(const VyrPCurve* curve1, const VyrPCurve* curve2) {
  if (!curve1 || !curve2 || curve1->GetNbArcs() != curve2->GetNbArcs()) return false;
  const std::vector<VyrSurLimits> boxes1 = GetArcBoxes(*curve1), boxes2 = GetArcBoxes(*curve2);
  return std::any_of(boxes1.begin(), boxes1.end(), [&](const VyrSurLimits& box) {
    return std::any_of(boxes2.begin(), boxes2.end(),
                       [&](const VyrSurLimits& other) { return box.IsIntersecting(other); });
  });
}

int VyrContextForFastRunBoxSolutionExt::CheckIntersectionWithExtLoopOfCreatedFaces() {
  const VyrKroJournalList* const journal = GetOldJournal(1);
  if (VyrIsMissing({oldToNewInputPAD_.get(), inputToResultPAD_.get(), journal})) return 0;
  constexpr int kCreated = 4;
  VyrKroHashTable changed, created, related;
  for (void* const key : rejectedOldFaces_) {
    auto* const oldFace = static_cast<VyrFace*>(key);
    VyrListPtrVyrGeometry images, made;
    journal->FindLasts(oldFace, images);
    journal->FindLasts(oldFace, made, kCreated);
    // A face is used only when its image is unique; with two or more images it is left out of the
    // set.
    if (images.Size() == 1) changed.Insert(images[1]);
    if (made.Size() == 1) created.Insert(made[1]);
    if (const VyrKroHashTable* const newFaces = GetRelatedNIFaces(oldFace)) {
      for (void* const face : *newFaces) related.Insert(face);
    }
  }

  VyrDrawerCollector borders;  // p-curves by surface
  for (VyrCell* const cell : inputToResultPAD_->GetElements(VyrPAD::kAppeared, VyrPAD::kEdges)) {
    const auto* const edge = static_cast<VyrEdge*>(cell);
    VyrListPtrVyrCell faces;
    edge->GetBoundedCells(inputToResultPAD_->GetBody(2), faces);
    // Keeps the edges of the old result that part a modified image of a rejected face from a face
    // created out of one, in either order.
    const bool isBorder = faces.Size() == 2 && ((changed.Contains(faces[1]) && created.Contains(faces[2])) ||
                                                (changed.Contains(faces[2]) && created.Contains(faces[1])));
    if (!isBorder) continue;
    for (const VyrCell* const face : faces) {
      const auto* const side = static_cast<const VyrFace*>(face);
      // Grouped by surface because parameter boxes can be compared only within the parameter space
      // of the same surface.
      borders[side->GetSurface()].Insert(edge->GetPCurve(side, edge->GetSideInFace(side)));
    }
  }

  for (VyrCell* const cell : oldToNewInputPAD_->GetElements(VyrPAD::kAppeared, VyrPAD::kEdges)) {
    const auto* const edge = static_cast<VyrEdge*>(cell);
    VyrListPtrVyrCell faces;
    edge->GetBoundedCells(oldToNewInputPAD_->GetBody(2), faces);
    // On the side of the new input, only edges between two faces related to rejected ones matter.
    if (faces.Size() != 2 || !related.Contains(faces[1]) || !related.Contains(faces[2])) continue;
    for (const VyrCell* const face : faces) {
      const auto* const side = static_cast<const VyrFace*>(face);
      const VyrKroHashTable* const old = borders.Find(side->GetSurface());
      if (!old) continue;
      const VyrPCurve* const own = edge->GetPCurve(side, edge->GetSideInFace(side));
      const auto isNear = [&](void* curve) { return CompareUVLimits(static_cast<VyrPCurve*>(curve), own); };
      // One close pair settles the answer. Unlike the other two checks, this one marks no
      // component.
      if (std::any_of(old->begin(), old->end(), isNear)) return 1;
    }
  }
  return 0;
}

int VyrContextForFastRunBoxSolutionExt::CheckNewEdgesPositionInModifiedFaces() {
  VyrKroJournalList* const journal = GetOldJournal(1);
  if (VyrIsMissing({journal})) return 0;
  for (const auto [key, related] : newFacesOfOldFace_) {
    auto* const oldFace = static_cast<VyrFace*>(key);
    VyrListPtrVyrGeometry lasts;
    journal->FindLasts(oldFace, lasts);
    // An old face of which the journal knows no final image leaves nothing to compare with, so the
    // check fails at once.
    if (lasts.Size() == 0) return 1;
    VyrListPtrVyrFace images, newFaces;
    for (VyrGeometry* last : lasts) images.Append(static_cast<VyrFace*>(last));
    for (void* face : related) newFaces.Append(static_cast<VyrFace*>(face));
    // The comparison goes both ways: new edges of the changed faces must lie on the images in the
    // result, and new edges of those images on the changed faces.
    const auto isChangeOnResult = [&](const VyrFace* face) { return AreNewEdgesOn(face, oldFace, images); };
    const auto isResultOnChange = [&](const VyrFace* face) { return AreNewEdgesOn(face, oldFace, newFaces); };
    if (std::all_of(newFaces.begin(), newFaces.end(), isChangeOnResult) &&
        std::all_of(images.begin(), images.end(), isResultOnChange)) {
      continue;
    }
    // A mismatch is not returned but marks the components the images touch, so a result of 0 can
    // come with newly invalid components.
    for (VyrFace* image : images) components_.GetTouchedComponents(image, invalidComponents_);
  }
  return 0;
}

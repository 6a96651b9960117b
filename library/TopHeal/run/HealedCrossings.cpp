/*
 * Finds borders and faces that cross in the healed body though their inputs did not. The
 * constructor leads result edges and new faces back to the input cells, and the searches use this
 * to drop crossings that were there before. FindEdges answers with input edges whose healing may
 * be to blame, while IsAnyBorderCrossed and IsAnyFaceCrossed just say yes or no.
 */
#include "HealedCrossings.h"

#include <algorithm>
#include <vector>

#include "VyrBody.h"
#include "VyrBorderCrossings.h"
#include "VyrBoxTree.h"
#include "VyrCellCrossings.h"
#include "VyrCellsOf.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrScratch.h"
#include "VyrSideBySide.h"
#include "VyrSurface.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"

namespace {
// Neighbours on different surfaces leave each other at the cells that they share. It takes long to see that of
// free-form ones.
bool PartAtBorder(VyrFace& a, VyrFace& b) {
  // Both conditions are needed: neighbours on the same surface may overlap beyond their common
  // cells, so they still go to the full test.
  VyrListPtrVyrCell common;
  a.GetCommonCells(&b, common);
  return common.Size() && !a.GetSurface()->IsSameSurface(b.GetSurface());
}

// In a corner at least.
bool Touch(const VyrFace& a, const VyrFace& b) {
  // Walks over the corners of the face with fewer domains, to ask the other one less often.
  const bool isSmaller = a.GetNbDomains() < b.GetNbDomains();
  const VyrListPtrVyrVertex corners = VyrCellsOf<VyrVertex>(isSmaller ? &a : &b);
  const VyrFace* const other = isSmaller ? &b : &a;
  return std::any_of(corners.begin(), corners.end(), [other](const VyrVertex* corner) { return corner->IsIn(other); });
}
}  // namespace

HealedCrossings::HealedCrossings(const VyrTopHealContainer& container, double resolution)
    : result_(container.GetResultBody()), resolution_(resolution) {
  for (int i = 1; i <= container.GetNbHealEdges(); ++i) {
    VyrTopHealEdge* const edge = container.GetHealEdge(i);
    if (edge->IsHealed()) edges_.emplace(edge->GetResultEdge(), edge->GetEdge());
  }
  for (int i = 1; i <= container.GetNbHealFaces(); ++i) {
    VyrTopHealFace* const face = container.GetHealFace(i);
    // The last condition inserts and tests at once, so a new face that several heal faces share is
    // listed once and keeps the first input. The tests before it make sure that a new face exists.
    if (!face->IsVanished() && face->HasNewFace() && faces_.emplace(face->GetNewFace(), face->GetFace()).second) {
      newFaces_.Append(face->GetNewFace());
      if (face->IsFlexible()) facesOnNewSurfaces_.Append(face->GetNewFace());
    }
  }
}

VyrListPtrVyrEdge HealedCrossings::FindEdges(const VyrTopHealNamedCells& named) const {
  VyrListPtrVyrEdge found;
  FindBorders(found);
  FindFaces(named, found);
  found.RemoveDuplicates();
  return found;
}

// Takes an edge of the result but measures the curve of its input. An edge that was not healed is
// not in the map and counts as having had no gap.
bool HealedCrossings::HadGap(const VyrEdge* edge) const {
  const auto known = edges_.find(edge);
  return known != edges_.end() && known->second->GetCurve()->GetGap() > resolution_;
}

bool HealedCrossings::HadGaps(const VyrFace* face) const {
  const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(face);
  return std::any_of(edges.begin(), edges.end(), [this](const VyrEdge* edge) { return HadGap(edge); });
}

VyrFace* HealedCrossings::GetInput(VyrFace* face) const {
  const auto known = faces_.find(face);
  // A face that the healing did not replace is its own input, so callers can compare before and
  // after without asking.
  return known == faces_.end() ? face : known->second;
}

bool HealedCrossings::IsAnyBorderCrossed() const {
  VyrListPtrVyrEdge found;
  FindBorders(found);
  return found.Size() != 0;
}

bool HealedCrossings::IsAnyFaceCrossed() const {
  // A face that keeps its surface has changed between its former border and the present one only.
  std::unordered_map<const VyrCell*, VyrMathBox> changes;
  VyrMathBox box;
  for (const VyrFace* const face : facesOnNewSurfaces_) {
    face->GetBoundingBox(box);
    changes[face].AddInside(box);
  }
  for (const auto& [edge, input] : edges_) {
    VyrListPtrVyrCell beside;
    edge->GetBoundedCells(result_, beside);
    for (const VyrCell* const face : beside) {
      // Both the present and the former edge go in, so the box covers the strip between them. If a
      // border moved from 0 to 3, faces between these places are found as well.
      for (const VyrEdge* const border : {edge, static_cast<const VyrEdge*>(input)}) {
        border->GetBoundingBox(box);
        changes[face].AddInside(box);
      }
    }
  }
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(result_);
  std::vector<VyrMathBox> boxes;
  for (const VyrFace* const face : faces) face->GetBoundingBox(boxes.emplace_back());
  const VyrBoxTree tree(boxes);
  VyrSideBySide views;
  for (VyrFace* const face : faces) {
    const auto change = changes.find(face);
    if (change == changes.end()) continue;
    for (const int i : tree.Find(change->second)) {
      // The tree counts from 0 as the vector of boxes does, the list of faces from 1.
      VyrFace* const other = faces[i + 1];
      if (other == face || Touch(*face, *other)) continue;
      if (VyrDoFacesCross(face, other, &views) && !VyrDoFacesCross(GetInput(face), GetInput(other))) return true;
    }
  }
  return false;
}

void HealedCrossings::FindBorders(VyrListPtrVyrEdge& found) const {
  for (VyrFace* const face : newFaces_) {
    const auto crossing = VyrFindNewBorderCrossing(face, [this](const VyrEdge* edge) { return IsHealed(edge); });
    // A face whose input border crossed already is passed over. There any edge may take part,
    // since the input has no healed ones.
    if (!crossing || VyrFindNewBorderCrossing(GetInput(face), [](const VyrEdge*) { return true; })) continue;
    for (const VyrEdge* const edge : {crossing->first, crossing->second}) {
      if (IsHealed(edge)) found.Append(edges_.at(edge));
    }
  }
}

void HealedCrossings::FindFaces(const VyrTopHealNamedCells& named, VyrListPtrVyrEdge& found) const {
  const VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(result_);
  std::vector<VyrMathBox> boxes;
  std::vector<bool> hadGaps;
  for (const VyrFace* const face : faces) {
    face->GetBoundingBox(boxes.emplace_back());
    hadGaps.push_back(HadGaps(face));
  }
  const VyrBoxTree tree(boxes);
  VyrSideBySide views;
  for (int i = 0; i < faces.Size(); ++i) {
    if (!hadGaps[i]) continue;
    for (const int k : tree.Find(boxes[i])) {
      // A pair in which both had gaps is tested once, from the lower index. If just face 5 had
      // gaps, its pair with face 2 is tested from 5, because 2 was skipped as a start.
      if (k == i || (k < i && hadGaps[k])) continue;
      VyrFace *const a = faces[i + 1], *const b = faces[k + 1];
      if (PartAtBorder(*a, *b)) continue;
      if (VyrDoFacesCross(a, b, &views) && !VyrDoFacesCross(GetInput(a), GetInput(b))) {
        found.Append(ChooseEdges(*a, *b, named));
      }
    }
  }
}

// Gives for each face the input edge nearest to the contact, among those that had a gap. If the
// contact has no place, or the nearest edges are all named already, it gives every such edge of
// both faces, as the nearest would tell the caller nothing new.
VyrListPtrVyrEdge HealedCrossings::ChooseEdges(VyrFace& a, VyrFace& b, const VyrTopHealNamedCells& named) const {
  const VyrScratch<VyrBody> places(result_->GetFactory(), result_->GetFactory()->CreateBody());
  VyrFindContact(&a, &b, places.Get());
  VyrMathBox box;
  const bool isPlaced = places.Get()->GetBoundingBox(box);
  VyrListPtrVyrEdge all, nearest;
  for (const VyrFace* const face : {&a, &b}) {
    VyrEdge* best = nullptr;
    double least = 0;
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(face)) {
      if (!HadGap(edge)) continue;
      all.Append(edges_.at(edge));
      const double distance = isPlaced ? VyrGetDistanceFrom(*edge, box.GetCenter()) : 0;
      // The last entry of the list is the input edge just appended, while the distance was
      // measured from its healed counterpart. Of two equally near edges the first one stays.
      if (!best || distance < least) best = all[all.Size()], least = distance;
    }
    if (best) nearest.Append(best);
  }
  const auto isNamed = [&named](VyrEdge* edge) { return named.Has(edge); };
  return !isPlaced || std::all_of(nearest.begin(), nearest.end(), isNamed) ? all : nearest;
}

/*
 * Narrows a support down to the faces whose boxes come within reach of the box of a wire, as a
 * list or as a shell of their own. The tree of boxes exists only for a support of one domain.
 */
#include "NearFaces.h"

#include "VyrBody.h"
#include "VyrCellGroups.h"
#include "VyrCellsOf.h"
#include "VyrGeoFactory.h"
#include "VyrShell.h"

NearFaces::NearFaces(VyrBody* support, double reach) : support_(support), reach_(reach) {
  if (support->GetNbDomains() != 1) return;
  faces_ = VyrCellsOf<VyrFace>(support);
  tree_ = VyrFaceTree::Get(faces_);
}

VyrListPtrVyrFace NearFaces::Find(const VyrTopology* wire) const {
  VyrMathBox box;
  if (!tree_ || !wire->GetBoundingBox(box)) return faces_;
  VyrListPtrVyrFace near;
  // The tree counts from 0, the list from 1.
  for (const int i : tree_->GetTree().Find(box, reach_)) near.Append(faces_[i + 1]);
  return near;
}

VyrBody* NearFaces::MakeShell(const VyrBody* wire) const {
  VyrMathBox box;
  if (!tree_ || !wire->GetBoundingBox(box)) return nullptr;
  const std::vector<int> found = tree_->GetTree().Find(box, reach_);
  // Of 10 faces 5 still make a shell, 6 do not.
  if (found.empty() || 2 * static_cast<int>(found.size()) > faces_.Size()) return nullptr;
  VyrListPtrVyrCell near;
  for (const int i : found) near.Append(faces_[i + 1]);
  if (VyrCellGroups(near).Size() != 1) return nullptr;
  VyrBody* const body = support_->GetFactory()->CreateBody();
  VyrShell* const shell = body->CreateShell();
  const VyrDomain* const whole = support_->GetDomain(1);
  for (VyrCell* const face : near) {
    short sense = 1;
    // Each face keeps the sense it has in the support.
    whole->GetPosition(face, &sense);
    shell->AddCell(face, sense);
  }
  body->AddDomain(shell, 3);
  return body;
}

#include "VyrDiffMathBoxForFaces.h"

#include "VyrFace.h"
#include "VyrIsMissing.h"

VyrDiffMathBoxForFaces::VyrDiffMathBoxForFaces(VyrGeoFactory*, VyrFace* old, VyrFace* now) : old_(old), now_(now) {}

// What one face has more than the other one may bulge out of the box of its border, but not out of its own box.
void VyrDiffMathBoxForFaces::Run() {
  box_.SetEmpty();
  if (VyrIsMissing({old_, now_})) return;
  VyrListPtrVyrCell edges[2];
  old_->GetAllCells(edges[0], 1);
  now_->GetAllCells(edges[1], 1);
  const bool isSame =
      edges[0].Size() == edges[1].Size() &&
      std::all_of(edges[0].begin(), edges[0].end(), [&](VyrCell* const edge) { return edges[1].Locate(edge) != 0; });
  if (isSame) return;
  for (const VyrFace* const face : {old_, now_}) {
    VyrMathBox own;
    if (face->GetBoundingBox(own)) box_.AddInside(own);
  }
}

void VyrDiffMathBoxForFaces::GetBox(VyrMathBox& box) const {
  box = box_;
}

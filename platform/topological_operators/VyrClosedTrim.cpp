/*
 * Decides which regions common to two bodies stay in a trim, and on which side of the other body a
 * shell lies. AddCommon gathers the senses and open edges that KeepsCommon judges by, so all
 * regions must be added before the first question. Closedness and the matter of each body are
 * worked out once, when first needed.
 */
#include "VyrClosedTrim.h"

#include <algorithm>

#include "VyrBody.h"
#include "VyrDomainCuts.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrFaceTree.h"
#include "VyrPackSide.h"
#include "VyrShell.h"
#include "VyrTouchMarks.h"

namespace {
VyrListPtrVyrShell GetShells(const VyrBody& body) {
  VyrListPtrVyrShell shells;
  for (int i = 1; i <= body.GetNbDomains(); ++i) {
    VyrDomain* const domain = body.GetDomain(i);
    if (domain->GetTypeId() == VyrShell::kTypeId) shells.Append(static_cast<VyrShell*>(domain));
  }
  return shells;
}

bool IsClosed(const VyrBody& body) {
  const VyrListPtrVyrShell shells = GetShells(body);
  // A body without domains is not closed, nor is one with a wire or a lone vertex beside its
  // shells.
  return shells.Size() > 0 && shells.Size() == body.GetNbDomains() &&
         std::ranges::all_of(shells, [](VyrShell* shell) { return !VyrFaceTree::GetFreeBorder(*shell).Size(); });
}
}  // namespace

VyrClosedTrim::VyrClosedTrim(const VyrBody* first, const VyrBody* second, int side1, int side2, bool keepsCommon)
    : bodies_{first, second}, sides_(side1 == side2 ? 1 : -1), keepsCommon_(keepsCommon) {}

bool VyrClosedTrim::AreClosed() {
  if (!areClosed_) areClosed_ = IsClosed(*bodies_[0]) && IsClosed(*bodies_[1]);
  return *areClosed_;
}

void VyrClosedTrim::AddCommon(const VyrListPtrVyrCell& faces, short sense) {
  if (std::abs(sense) != 1) return;
  (BoundsResult(sense) ? hasBounding_ : hasInner_) = true;
  if (BoundsResult(sense) == keepsCommon_ || !AreClosed()) return;
  for (const VyrCell* const face : faces) {
    VyrListPtrVyrCell edges;
    face->GetAllCells(edges, 1);
    for (const VyrCell* const edge : edges) {
      const bool isSeam = static_cast<const VyrEdge*>(edge)->GetSideInFace(static_cast<const VyrFace*>(face)) == 2;
      // An edge met a second time is taken out again, so edges between two added faces cancel and
      // only the outline stays. A seam would count once for its face and never cancel.
      if (!isSeam && !openEdges_.insert(edge).second) openEdges_.erase(edge);
    }
  }
}

bool VyrClosedTrim::KeepsCommon(short sense) const {
  // With one sense only, or with no open edge left, the caller's wish stands.
  const bool isJudged = hasBounding_ && hasInner_ && !openEdges_.empty() && std::abs(sense) == 1;
  return isJudged ? BoundsResult(sense) : keepsCommon_;
}

bool VyrClosedTrim::IsReached(const VyrShell& shell) {
  const VyrDomainCuts* const cuts = VyrDomainCuts::Get(&shell);
  const VyrTouchMarks* const marks = VyrTouchMarks::Get(shell.GetFactory());
  return (cuts && cuts->GetBarriers().Size() > 0) || (marks && marks->GetCarriersIn(&shell).Size() > 0);
}

short VyrClosedTrim::FindSide(const VyrListPtrVyrCell& shell, int operand) {
  if (!AreClosed()) return 10;
  // Operands count from 1 and the array from 0: operand 1 gives index 1, the second body, and
  // operand 2 gives index 0.
  const int other = 2 - operand;
  if (!matter_[other]) matter_[other].emplace(GetShells(*bodies_[other]));
  return VyrPackSide::FindAgainst(*matter_[other], shell);
}

#include <cstring>
#include <memory>

#include "FlexiblePlusSupport.h"
#include "VyrBody.h"
#include "VyrCheckerBody.h"
#include "VyrFace.h"
#include "VyrFaceBoundaryIntersectionChecker.h"
#include "VyrIsMissing.h"
#include "VyrKroProgressBar.h"
#include "VyrTopData.h"
#include "VyrTopFlexibleBRep.h"
#include "VyrTopFlexibleBRepImp.h"
#include "VyrTopFlexiblePlusLoc.h"
#include "VyrWire.h"
#include "VyrWireIntersectionChecker.h"

// Is the result fit to be handed out? Only an accepted one brings its history into the caller's journal.

bool VyrTopFlexiblePlusLoc::HandOverJournal() {
  if (VyrIsMissing({journal_, flexJournal_.get()})) return false;
  flexJournal_->Duplicate(journal_);
  flexJournal_ = nullptr;
  return true;
}

bool VyrTopFlexiblePlusLoc::CheckResult() {
  if (options_.checkResultMode == 0) return HandOverJournal();
  VyrTopFlexibleBRepImp& flexible = *flexOperator_->GetImplementation();
  if (!flexible.GetAutoLightResult()) ThrowInvalidInput();
  // Faces that slide along with a set have a new border, too.
  VyrListPtrVyrFace newFaces;
  flexible.GetNewFaces(addedFaces_, newFaces);
  for (const FaceSet& set : faceSets_) {
    VyrListPtrVyrFace faces;
    flexible.GetNewFaces(set.adjacentFaces, faces);
    newFaces.Append(faces);
  }
  if (options_.checkResultMode == 1 && borderFaces_.Size()) {
    VyrListPtrVyrFace bordered = borderFaces_, faces;
    flexible.GetNewFaces_wp(bordered, faces);
    newFaces.Append(faces);
  }
  newFaces.RemoveNulls();
  newFaces.RemoveDuplicates();
  const bool isSound = options_.checkResultMode == 1 ? CheckNewFaces(newFaces) : CheckBody(newFaces);
  if (isSound) return HandOverJournal();
  outcome_.isRejected = true;
  if (!options_.keepsRejectedResult && !outcome_.isInterrupted) flexJournal_ = nullptr;
  return false;
}

bool VyrTopFlexiblePlusLoc::CheckNewFaces(const VyrListPtrVyrFace& newFaces) {
  const VyrFlexibleTimer timer(times_.crossings, dbgMode_);
  VyrTopData data(configuration_);
  for (VyrFace* const face : newFaces) {
    const std::unique_ptr<VyrFaceBoundaryIntersectionChecker> checker(
        VyrCreateFaceBoundaryIntersectionChecker(factory_, &data, resultBody_));
    checker->SetFaceToCheck(face);
    checker->SetCheckOnlySelfIntersection();
    try {
      checker->Run();
    } catch (const VyrError&) {
      ThrowInvalidInput();
    }
    if (checker->GetLogicalResult()) return false;
  }
  return true;
}

bool VyrTopFlexiblePlusLoc::CheckBody(const VyrListPtrVyrFace& newFaces) {
  const VyrFlexibleTimer timer(times_.bodies, dbgMode_);
  VyrTopFlexibleBRepImp& flexible = *flexOperator_->GetImplementation();
  VyrListPtrVyrFace flexibleFaces, oldFaces, facesNow;
  flexible.GetFlexibleFaces(flexibleFaces, oldFaces);
  for (const FaceSet& set : faceSets_) oldFaces.Append(set.adjacentFaces);
  oldFaces.Append(borderFaces_);
  oldFaces.RemoveDuplicates();
  borderFaces_.Size() ? flexible.GetNewFaces_wp(oldFaces, facesNow) : flexible.GetNewFaces(oldFaces, facesNow);
  VyrListPtrVyrCell cells = newFaces;
  cells.Append(flexibleFaces);
  cells.Append(facesNow);
  cells.RemoveNulls();
  cells.RemoveDuplicates();

  VyrTopData data(configuration_);
  const std::unique_ptr<VyrCheckerBody> checker(VyrCreateBodyChecker(factory_, &data, resultBody_, &cells));
  try {
    VyrKroProgressBar::SetProgress(progressBar_, 0);
    checker->RequireExtensible()->SetParentProgressBar(progressBar_, 0, 100);
    checker->SetPreviousValidBody(body_);
    for (int i = 1; i <= oldFaces.Size(); ++i) {
      VyrListPtrVyrCell before{oldFaces[i]}, now{facesNow[i]};
      checker->AddCorrespondenceOldCellsNewCells(&before, &now);
    }
    for (const FaceSet& set : faceSets_) {
      VyrListPtrVyrFace faces;
      flexible.GetNewFaces(set.invariantBlock, faces);
      VyrListPtrVyrCell block = faces;
      if (block.Size()) checker->AddInvariantSolidBlock(&block);
    }
    checker->Run();
    return checker->GetLogicalResult();
  } catch (const VyrError& error) {
    outcome_.isInterrupted = std::strcmp(error.GetMsgId(), "MathInteruptedOperator_ERR_110") == 0;
    return false;
  }
}

bool VyrTopFlexiblePlusLoc::CheckWireResult() {
  if (options_.checkResultMode == 0) return HandOverJournal();
  if (options_.checkResultMode != 2) ThrowInvalidInput();
  const VyrFlexibleTimer timer(times_.bodies, dbgMode_);
  VyrTopFlexibleBRepImp& flexible = *flexOperator_->GetImplementation();
  VyrWire* const healed = flexible.GetHealedWire();
  if (VyrIsMissing({healed}) || !flexible.GetAutoLightResult()) return false;
  VyrTopData data(configuration_);
  const std::unique_ptr<VyrWireIntersectionChecker> checker(
      VyrCreateWireIntersectionChecker(factory_, &data, resultBody_));
  try {
    checker->SetWiresToCheck(healed, nullptr);
    checker->Run();
  } catch (const VyrError&) {
    return false;
  }
  return !checker->GetLogicalResult() && HandOverJournal();
}

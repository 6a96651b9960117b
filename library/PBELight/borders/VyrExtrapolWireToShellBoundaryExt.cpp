/*
 * Lengthens an open wire on a shell until its ends reach the free border of the shell. RunOperator
 * checks the two bodies and sets the input wire as the result, then may lay the wire on the shell,
 * and calls Extend. Extend finds the ends that stop short, runs the extrapolation for them, joins
 * the new parts to the wire and checks the outcome. Only when it returns a body does RunOperator
 * replace the result and set extrapolationDone_.
 */
#include "VyrExtrapolWireToShellBoundaryExt.h"

#include "LaidWires.h"
#include "VyrAs.h"
#include "VyrAtLeastResolution.h"
#include "VyrCheckerBody.h"
#include "VyrErrors.h"
#include "VyrExtrapolOpWireOnShell.h"
#include "VyrGeoFactory.h"
#include "VyrIsOnFreeBorder.h"
#include "VyrKroJournalList.h"
#include "VyrKronull.h"
#include "VyrLyingOn.h"
#include "VyrOperatorIds.h"
#include "VyrScratch.h"
#include "VyrShell.h"
#include "VyrUnexpectedHybInput.h"
#include "VyrVertex.h"
#include "VyrWire.h"

VyrExtrapolWireToShellBoundaryExt::VyrExtrapolWireToShellBoundaryExt(VyrGeoFactory* factory, VyrTopData* topData,
                                                                     VyrBody* wireBody, VyrBody* shellBody,
                                                                     VyrDynExtrapolationMode mode)
    : wireBody_(wireBody), shellBody_(shellBody) {
  SetFactory(factory);
  SetTopData(topData);
  SetOperatorId(VyrOperatorId_ExtrapolWireToShellBoundary.c_str());
  // Any other mode is ignored and leaves options_ at its default.
  if (mode == DYN_TANGENT_DIRECTION || mode == DYN_CURVATURE_EXTRAPOLATION) options_.mode = mode;
  options_.toleranceForLayDown = factory->GetResolution();
}

void VyrExtrapolWireToShellBoundaryExt::SetToleranceForLayDown(double tolerance) {
  options_.toleranceForLayDown = VyrAtLeastResolution(*GetFactory(), tolerance);
}

void VyrExtrapolWireToShellBoundaryExt::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(wireBody_.get(), VyrTopCheckJournalInputBody);
  AddInputBody(shellBody_.get(), VyrTopCheckJournalInputObject);
  VyrExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

int VyrExtrapolWireToShellBoundaryExt::RunOperator() {
  const auto isOne = [](const VyrBody* body, int dimension) {
    return body->GetNbDomains() == 1 && body->GetDomain(1)->GetDimension() == dimension;
  };
  const bool isWire = isOne(wireBody_.get(), 1);
  // A closed wire has no ends to extend, so the shell is then not even checked and the wire itself
  // is the result.
  const bool hasEnds = isWire && !wireBody_->GetDomain(1)->IsClosed();
  if (!isWire || (hasEnds && !isOne(shellBody_.get(), 2))) {
    throw VyrUnexpectedHybInput("one wire and one shell are needed, in this order");
  }
  extrapolationDone_ = false;
  SetResult(wireBody_.get());
  if (!hasEnds) return 0;
  const VyrDomain* const shell = shellBody_->GetDomain(1);
  if (shell->GetNbCells() == 1 && shell->GetCell(1)->IsInfinite()) {
    throw VyrTopOpIntError("TopOpInSmartProjectWithExtrapolationInfiniteSurface_ERR_6631");
  }
  if (shell->IsClosed()) throw VyrTopOpInError(33, "TopOpInBoundaryClosedBody");
  VyrTopData* const data = CreateLocalTopData();
  const bool goesOn = options_.mode != DYN_NO_EXTRAPOLATION;
  const VyrScratch<VyrBody> laid(GetFactory(), goesOn ? LayWiresDown(GetFactory(), data, wireBody_.get(),
                                                                     shellBody_.get(), options_.toleranceForLayDown)
                                                      : nullptr);
  // Laying down may give no body; the input wire then serves as it is.
  VyrBody* const wire = laid.Get() ? laid.Get() : wireBody_.get();
  VyrBody* const extended = Extend(GetFactory(), data, wire, shellBody_.get(), options_.mode, {true, true});
  if (!extended) return 0;
  SetResult(extended);
  extrapolationDone_ = true;
  // The same local data went into both steps, so this journal covers laying down and extending
  // together.
  if (data->GetJournal()) data->GetJournal()->Tass();
  InsertLocalJournalInMasterJournal();
  return 0;
}

namespace {

// Null where the wire reaches the border already.
void FindShortEnds(VyrDomain* wire, VyrShell* shell, VyrVertex* (&ends)[2]) {
  // On the early returns ends keeps the nulls set by Extend, which then finds nothing to do.
  if (!shell || wire->GetDimension() != 1) return;
  // This also tells the ends on what they lie.
  if (wire->IsLyingOn(shell) != VyrLiesWholly) return VyrKronull();
  wire->GetExtremities(ends[0], ends[1]);
  for (VyrVertex*& end : ends) {
    if (end && VyrIsOnFreeBorder(end, shell)) end = nullptr;
  }
}

// Puts the cells of an extension before or behind those of the wire.
void Join(VyrWire* wire, const VyrWire* extension) {
  const int count = extension->GetNbCells();
  // Decided once before the loop, as adding at the front changes vertex 0 of the wire. Cells for
  // the front are taken backwards: of e1, e2, e3 the loop adds e3, then e2, then e1, so the wire
  // starts with e1, e2, e3.
  const bool isBefore = extension->GetVertex(count) == wire->GetVertex(0);
  for (int i = 1; i <= count; ++i) {
    short orientation = 1;
    VyrCell* const edge = extension->GetCell(isBefore ? count + 1 - i : i, &orientation);
    wire->AddCell(edge, orientation, isBefore ? 1 : 0);
  }
}

}  // namespace

// Returns null when no wanted end stops short or the extrapolation adds no part, and otherwise a
// new body with a single wire.
VyrBody* VyrExtrapolWireToShellBoundaryExt::Extend(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wireBody,
                                                   VyrBody* shellBody, int mode, const bool (&wanted)[2]) {
  VyrVertex* ends[2] = {nullptr, nullptr};
  if (mode != DYN_NO_EXTRAPOLATION)
    FindShortEnds(wireBody->GetDomain(1), VyrAs<VyrShell>(shellBody->GetDomain(1)), ends);
  for (int i = 0; i < 2; ++i) {
    if (!wanted[i]) ends[i] = nullptr;
  }
  if (!ends[0] && !ends[1]) return nullptr;
  VyrExtrapolOpWireOnShell extension(factory, data, wireBody, shellBody);
  extension.SetFreezeMode(0);
  extension.SetNoSelfIntersectionCheck();
  extension.SetUseExistingGeometry(mode == DYN_CURVATURE_EXTRAPOLATION ? 2 : 0);
  for (VyrVertex* const end : ends) {
    if (end) extension.Append(end, 0);
  }
  extension.Run();
  VyrScratch<VyrBody> result(factory, extension.GetResult());
  if (!result.Get() || result.Get()->GetNbDomains() == 1) return nullptr;
  auto* const wire = static_cast<VyrWire*>(result.Get()->GetDomain(1));
  VyrListPtrVyrCell made;
  // Domain 1 is the wire and each further one an extension. Removing domain 2 moves the next one
  // into its place, so three domains take two rounds. The new edges are noted in made for the
  // checker.
  while (result.Get()->GetNbDomains() > 1) {
    auto* const part = static_cast<VyrWire*>(result.Get()->GetDomain(2));
    part->GetAllCells(made, 1);
    Join(wire, part);
    result.Get()->RemoveDomain(part, 1);
  }
  // The checker gets top data of its own, so the caller's data and journal are not handed to it.
  VyrTopData silent(data->GetSoftwareConfiguration());
  const std::unique_ptr<VyrCheckerBody> checker(VyrCreateBodyChecker(factory, &silent, result.Get(), &made));
  checker->Run();
  if (!checker->GetLogicalResult()) {
    throw VyrTopOpIntError("TopOpInSmartProjectWithExtrapolationInfiniteSurface_ERR_6632");
  }
  // Given up by the scratch holder only after the check has passed.
  return result.Keep();
}

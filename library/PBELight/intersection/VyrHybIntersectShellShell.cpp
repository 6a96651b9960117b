/*
 * Intersects two bodies shell by shell and takes the outcome as the target body. RunOperator
 * drives the run: on the activated bodies it computes the intersection, gathers faces that touch
 * along the result, cleans up and reports, then merges flat cells and corrects the journal where
 * the inputs call for it. ComputeIntersection also collects border lists from the boolean
 * operator; they are kept here and handed out as copies. Polyhedral bodies have their own entry,
 * with a test for mixing one with an exact plane.
 */
#include "VyrHybIntersectShellShell.h"

#include "PBELightLocalUtilities.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrOperatorIds.h"
#include "VyrOperatorRecord.h"
#include "VyrPlane.h"
#include "VyrPolyTopOper.h"
#include "VyrShell.h"
#include "VyrTopBodyTools.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCutting.h"
#include "VyrTopJournalTools.h"
#include "VyrTopSmallBodies.h"
#include "VyrTopTools.h"

VyrHybIntersectShellShell::VyrHybIntersectShellShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1,
                                                     VyrBody* body2)
    : VyrExtHybIntersect(factory, topData, body1, body2) {
  SetOperatorId(VyrOperatorId_IntersectShellShell.c_str());
}

const VyrString* VyrHybIntersectShellShell::GetOperatorId() {
  return &VyrOperatorId_IntersectShellShell;
}

int VyrHybIntersectShellShell::RunOperator() {
  RefuseAfterRun();
  // Settled before the run and used twice after it, for the journal and for FinishRun. The null
  // tests come first because IsFrozen is called on both inputs.
  const bool correctsJournal = body1Input_ && body2Input_ && body1Input_->IsFrozen() && body2Input_->IsFrozen() &&
                               IsAtLevel(VyrKroVersionLevel_Intersect_NewReplaceOperands);
  try {
    RunOnActivatedBodies([this] {
      ComputeIntersection();
      // This looks faces up among the activated cells, so it stands before CleanActivateBodies.
      if (options_.tangentDesignMode || GetWarningMode() == VyrKroWarningOn) CheckTangentDesignShell();
      CleanActivateBodies();
      MakeReport();
      ComputeWarningTangentDesignCells();
    });
  } catch (const VyrError& error) {
    // The state is set before Raise, since a throw from there would skip it.
    SetRunDone(1);
    VyrTopOpErrorConverter(error)->Raise();
  }
  const auto isPolyhedral = [](const VyrBody* input) { return input && input->IsPolyhedral(); };
  // One polyhedral input is enough, and a missing input counts as not polyhedral. Without a target
  // body there is nothing to merge.
  if (GetTargetBody() && (isPolyhedral(body1Input_) || isPolyhedral(body2Input_))) {
    VyrTopData data(GetSoftwareConfiguration(), GetInternalReport());
    VyrPolyTopOper::MergeFlatCells(GetTargetBody(), data);
  }
  if (correctsJournal) {
    VyrTopJournalTools tools(GetInternalReport(), GetTargetBody());
    tools.AddInputNoCopyBody(body1Input_);
    tools.AddInputNoCopyBody(body2Input_);
    tools.CorrectOutputs({.reportsKept = true, .reportsLost = true});
  }
  FinishRun(correctsJournal);
  return 0;
}

void VyrHybIntersectShellShell::ComputeIntersection() {
  // The static_cast checks nothing itself; asking for dimension 2 first is what makes the domain
  // fit a shell.
  auto* const shell1 = static_cast<VyrShell*>(RequireDimension(domain1ToIntersect_, 2));
  auto* const shell2 = static_cast<VyrShell*>(RequireDimension(domain2ToIntersect_, 2));
  const int cutFollows = options_.booleanWillFollow != 0;
  VyrTopBooleanOperator& builder = *GetTopoOperator();
  VyrListPtrKroVoidP borders;
  // The operator gets the list only when borders are wanted. Otherwise it gets null, and the loop
  // below runs over an empty list.
  VyrBody* const found = builder.IntersectShells(body1ToIntersect_, body2ToIntersect_, shell1, shell2, cutFollows,
                                                 fillConfusionBorders_ ? &borders : nullptr);
  // The pointers come untyped. The cast back to an edge list lets the owning unique_ptr delete
  // them as what they are.
  for (void* const border : borders) confusionBorders_.emplace_back(static_cast<VyrListPtrVyrEdge*>(border));
  // Curves are filtered before TakeIntersection, so the body that is taken over already has its
  // final geometry.
  if (found && options_.singleSupportMode == 1 && singleSupportReferenceBody_) {
    FilterCurveGeometry(found, singleSupportReferenceBody_);
  }
  extrapolationMode_ = 0;
  TakeIntersection(found);
}

// The faces in which an edge of the result lies, where these touch along it.
void VyrHybIntersectShellShell::CheckTangentDesignShell() {
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(GetTargetBody())) {
    VyrSurface* surfaces[2] = {nullptr, nullptr};
    if (!VyrFindTangentSurfaces(GetFactory(), GetSoftwareConfiguration(), edge, surfaces)) continue;
    for (VyrBody* const body : {body1ToIntersect_, body2ToIntersect_}) {
      VyrListPtrVyrCell carriers;
      edge->GetLyingOnCells(body, carriers);
      for (VyrCell* const carrier : carriers) {
        if (carrier->GetDimension() != 2) continue;
        VyrSurface* const surface = static_cast<VyrFace*>(carrier)->GetSurface();
        // Surfaces are compared by pointer: a face counts only if it carries one of the two
        // surfaces found for this edge, not one of equal shape.
        if (surface != surfaces[0] && surface != surfaces[1]) continue;
        // Only faces of the first body are looked up among the activated cells. A hit at place 3
        // reports initialCells_[3], so the two lists must stay in step. Place 0 means not found,
        // and the carrier itself is reported.
        const int copied = body == body1ToIntersect_ ? activatedCells_.Locate(carrier) : 0;
        tangentDesignCells_.Append(copied ? initialCells_[copied] : carrier);
      }
    }
  }
}

void VyrHybIntersectShellShell::FilterCurveGeometry(VyrBody* intersection, VyrBody* reference) {
  VyrListPtrVyrCell faces;
  reference->GetAllCells(faces, 2);
  // Lists count from 1, so this is the first face, and its surface alone serves for all edges. A
  // reference without faces leaves the intersection as it is.
  VyrSurface* const surface = faces.Size() ? static_cast<VyrFace*>(faces[1])->GetSurface() : nullptr;
  if (VyrIsMissing({surface})) return;
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(intersection)) {
    FilterAndReplaceGeometryOnEdge(GetFactory(), GetSoftwareConfiguration(), edge, surface);
    VyrTopCutting::DestroyCutting(edge, {body1ToIntersect_, body2ToIntersect_});
  }
}

void VyrHybIntersectShellShell::GetConfusionBordersList(VyrListPtrKroVoidP& lists) const {
  for (const std::unique_ptr<VyrListPtrVyrEdge>& border : confusionBorders_) {
    // The caller gets lists of its own and has to delete them. Nulls are dropped from the copy
    // only, so the kept list stays unchanged.
    auto* const copy = new VyrListPtrVyrEdge(*border);
    copy->RemoveNulls();
    lists.Append(copy);
  }
}

// ---- Polyhedral bodies

unsigned char VyrHybIntersectShellShell::Is_MixedPolyExactInputs_Allowed() {
  // One body must be polyhedral and the other an exact infinite plane. The test is asked in both
  // roles, so the order of the inputs does not matter. The orientation is filled in but not used.
  const auto isPlaneFor = [](VyrBody* exact, VyrBody* poly) {
    short orientation = 2;
    return VyrTopTools::IsAKroPolyhedralTopology(poly) && VyrTopTools::IsAKroExactTopology(exact) &&
           VyrTopBodyTools::GetInfinitePlanarBodySurface(exact, &orientation);
  };
  return isPlaneFor(body1ToIntersect_, body2ToIntersect_) || isPlaneFor(body2ToIntersect_, body1ToIntersect_);
}

int VyrHybIntersectShellShell::RunPolyOperator() {
  return RunPolyIntersection(&VyrCreatePolyBodyIntersectTopOper,
                             [](VyrPolyTopOper& poly) { poly.EnablePlanarModeling(); });
}

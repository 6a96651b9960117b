/*
 * Admits or turns down the inputs of a parallel on polyhedral data: the distance tool has to be
 * directional or the support an infinite plane, and the distance has to be constant. Queries and
 * run read the same stored inputs, so these have to be set first.
 */
#include "VyrExtTopParallel.h"

#include "VyrBody.h"
#include "VyrCompositeLaw.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrGMPolyDirectionalParallelTopOper.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrTopBodyTools.h"
#include "VyrTopDirectionalDistanceTool.h"
#include "VyrTopTools.h"

void VyrExtTopParallel::SetInputs(VyrBody* wire, VyrBody* support, VyrDistanceTool* distanceTool,
                                  VyrExtrapolParallelTool* extrapolationTool) {
  wire_ = wire;
  support_ = support;
  distanceTool_ = distanceTool;
  extrapolationTool_ = extrapolationTool;
}

unsigned char VyrExtTopParallel::Is_PolyInputs_Allowed() {
  return VyrTopDirectionalDistanceTool::CastToDirectionalDistanceTool(distanceTool_) ||
         VyrTopBodyTools::GetInfinitePlanarBodySurface(support_);
}

// Stricter than the query above: the wire itself must be polyhedral, and a directional tool does
// not make up for a support that is no plane.
unsigned char VyrExtTopParallel::Is_MixedPolyExactInputs_Allowed() {
  return VyrTopTools::IsAKroPolyhedralTopology(wire_) && VyrTopBodyTools::GetInfinitePlanarBodySurface(support_);
}

int VyrExtTopParallel::RunPolyOperator() {
  // -1 means not run yet. Setting inputs again does not reset it, so a later run repeats the first
  // answer.
  if (status_ != -1) return status_;
  status_ = 1;
  if (!wire_ || !support_ || !distanceTool_ || !extrapolationTool_) return status_;
  const auto* const directional = VyrTopDirectionalDistanceTool::CastToDirectionalDistanceTool(distanceTool_);
  const VyrCompositeLaw* const law = distanceTool_->GetLaw();
  if (!law || (!directional && !VyrTopBodyTools::GetInfinitePlanarBodySurface(support_))) return status_;
  double least, greatest;
  law->GetExtrema(least, greatest);
  // With a resolution of 0.001 a law from 5 to 5.0004 counts as constant, one from 5 to 5.01 does
  // not.
  if (greatest - least >= GetFactory()->GetResolution()) return status_;

  VyrKroJournalList* journal =
      GetTopData()->GetJournal() ? new VyrKroJournalList(GetSoftwareConfiguration()) : nullptr;
  const VyrRef<VyrKroJournalList> held(journal);
  if (journal) journal->Release();  // the holder keeps the other reference
  return status_;
}

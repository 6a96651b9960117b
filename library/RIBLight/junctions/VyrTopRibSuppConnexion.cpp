/*
 * Records what two nuplets share on one support: a common cell or geometry with its orientation,
 * and optional data for hermetisation and deformation at the start and the end. The public setters
 * for either end go through one shared helper per kind of data, which stores the values and traces
 * them if tracing is on.
 */
#include "VyrTopRibSuppConnexion.h"

#include "VyrCell.h"
#include "VyrKroOutput.h"

namespace {
enum End { kStart, kEnd };

// Prints the heading as a side effect and returns nullptr when tracing is off, so callers test the
// result before adding lines.
VyrKroOutput* GetTrace(const char* operation, End end) {
  if (!VyrTopRibObject::GetTraceOption(0)) return nullptr;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << "VyrTopRibSuppConnexion::" << operation << (end == kStart ? "Start" : "End") << "\n";
  return &out;
}

void SetDeformation(std::optional<VyrTopRibSuppConnexion::Deformation>& deformation, End end, VyrCrvParam& onTrack,
                    VyrSurParam& target, VyrCrvParam* onEC) {
  // Created once and then overwritten in place: a later call without onEC leaves an earlier
  // paramOnEC standing.
  if (!deformation) deformation.emplace();
  deformation->paramOnTrack = onTrack;
  deformation->targetParam = target;
  if (onEC) deformation->paramOnEC = *onEC;
  if (VyrKroOutput* const out = GetTrace("SetDataForDeformation", end)) {
    *out << "   iParamOnTrack : " << onTrack.GetParam() << "\n   iTargetParam   : " << target.GetU() << "  ,  "
         << target.GetV() << "\n";
    if (onEC) {
      *out << "   iParamOnEC    : " << onEC->GetParam() << "\n";
    } else {
      *out << "   Pas de iParamOnEC\n";
    }
  }
}

void SetHermetisation(std::optional<VyrCrvParam>& hermetisation, End end, const VyrCrvParam& onTrack) {
  hermetisation = onTrack;
  if (VyrKroOutput* const out = GetTrace("SetDataForHermetisation", end)) {
    *out << "   iParamHermOnTrack : " << onTrack.GetParam() << "\n";
  }
}
}  // namespace

VyrTopRibSuppConnexion::VyrTopRibSuppConnexion(VyrCell* commonCell, VyrVertex* vertex)
    : commonCell_(commonCell), vertex_(vertex) {
  // GetGeometry also writes orientation_. Being in the body, this runs after the member
  // initialisers, which therefore can't undo it. Without a cell both members keep their initial
  // values.
  if (commonCell) commonGeometry_ = commonCell->GetGeometry(&orientation_);
}

// No common cell is recorded here, just its geometry; the two support pointers are copied out of
// the caller's array.
VyrTopRibSuppConnexion::VyrTopRibSuppConnexion(VyrGeometry* commonGeometry, short orientation,
                                               VyrTopRibSupport* const supports[2])
    : commonGeometry_(commonGeometry), orientation_(orientation), supports_{supports[0], supports[1]} {}

VyrTopRibSuppConnexion::~VyrTopRibSuppConnexion() = default;

void VyrTopRibSuppConnexion::SetCommonCell(VyrCell* cell) {
  // Geometry and orientation are not derived anew from the cell; they stay as the constructor set
  // them.
  commonCell_ = cell;
}

void VyrTopRibSuppConnexion::UnsetCommonCell() {
  commonCell_ = nullptr;
}

VyrGeometry* VyrTopRibSuppConnexion::GetCommonGeometry(short* orientation) const {
  if (orientation) *orientation = orientation_;
  return commonGeometry_;
}

void VyrTopRibSuppConnexion::GetSupports(VyrTopRibSupport* supports[2]) const {
  supports[0] = supports_[0];
  supports[1] = supports_[1];
}

void VyrTopRibSuppConnexion::SetDataForHermetisationStart(const VyrCrvParam& paramOnTrack) {
  SetHermetisation(hermetisation_[kStart], kStart, paramOnTrack);
}

void VyrTopRibSuppConnexion::SetDataForHermetisationEnd(const VyrCrvParam& paramOnTrack) {
  SetHermetisation(hermetisation_[kEnd], kEnd, paramOnTrack);
}

void VyrTopRibSuppConnexion::SetDataForDeformationStart(VyrCrvParam& paramOnTrack, VyrSurParam& targetParam,
                                                        VyrCrvParam* paramOnEC) {
  SetDeformation(deformation_[kStart], kStart, paramOnTrack, targetParam, paramOnEC);
}

void VyrTopRibSuppConnexion::SetDataForDeformationEnd(VyrCrvParam& paramOnTrack, VyrSurParam& targetParam,
                                                      VyrCrvParam* paramOnEC) {
  SetDeformation(deformation_[kEnd], kEnd, paramOnTrack, targetParam, paramOnEC);
}

void VyrTopRibSuppConnexion::RemoveDataForDeformationStart() {
  // Called for its heading alone; there are no values to print.
  GetTrace("RemoveDataForDeformation", kStart);
  deformation_[kStart].reset();
}

void VyrTopRibSuppConnexion::RemoveDataForDeformationEnd() {
  GetTrace("RemoveDataForDeformation", kEnd);
  deformation_[kEnd].reset();
}

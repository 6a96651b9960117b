#include "CuttingWires.h"

#include "HybridFactories.h"
#include "HybridFactoryFrame.h"
#include "PBELightLocalUtilities.h"
#include "VyrBody.h"
#include "VyrCX_NKro.h"
#include "VyrDomain.h"
#include "VyrHybIntersect.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroDiagnosis.h"
#include "VyrOperatorRecord.h"
#include "VyrScratch.h"
#include "VyrTopBooleanOperator.h"

namespace {

constexpr char kUnexpectedInput[] = "TopOpIntHybOpUnexpectedOperatorInput_ERR_7550";
constexpr char kNothingToCutWith[] = "TopOpIntHybOpInvalidSplitTrimInput_ERR_7560";

void Save(const char* name, VyrBody* first, VyrBody* second) {
  if (VyrCX_NKro* const saver = VyrCX_NKro::GetDebug(name)) saver->Save({first, second});
}

VyrBody* Intersect(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell, VyrBody* splittingBody, short side,
                   std::unique_ptr<VyrTopOpInError>& warnings) {
  const std::unique_ptr<VyrHybIntersect> intersect(VyrCreateTopIntersect(factory, topData, shell, splittingBody));
  intersect->SetFreezeMode(0);
  intersect->SetCheckReport(0);
  intersect->SetWarningMode(VyrKroWarningOn);
  intersect->SetBooleanOperationWillFollow(std::abs(side) == 2 ? 2 : 1);
  intersect->Run();
  warnings.reset(intersect->GetWarning());
  return intersect->GetResult();
}

// Points part no shell.
void RemovePoints(VyrBody* wire) {
  for (int i = wire->GetNbDomains(); i > 0; --i) {
    if (wire->GetDomain(i)->GetDimension() == 0) wire->RemoveDomain(wire->GetDomain(i), 1);
  }
  if (!wire->GetNbDomains()) throw VyrTopOpInError(kNothingToCutWith);
}

void RequireThatItParts(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell, VyrScratch<VyrBody>& wire) {
  if (!wire.Get()) return;
  VyrBody* shown = wire.Get();
  const std::unique_ptr<VyrError> error = CheckCicatriceCompletude(factory, topData, shell, shown);
  if (!error) return;
  wire.Keep();  // goes with the error
  error->Raise();
}

}  // namespace

VyrBody* VyrHybSplitShellInitial(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell, VyrBody* splittingBody,
                                 short side, VyrHybExtrapolationMode mode, double tolerance,
                                 std::unique_ptr<VyrTopOpInError>& warnings, unsigned char keepHalfSpace,
                                 unsigned char) try {
  if (VyrIsMissing({factory, topData, shell, splittingBody})) return nullptr;
  Save("VyrCreateTopSplitShellInitial", shell, splittingBody);
  const int dimension = VyrGetFirstDimension(splittingBody);
  if (VyrGetFirstDimension(shell) != 2 || (dimension != 1 && dimension != 2)) throw VyrTopOpInError(kUnexpectedInput);
  VyrScratch<VyrBody> wire(factory, dimension == 2
                                        ? Intersect(factory, topData, shell, splittingBody, side, warnings)
                                        : VyrLayDownForCut(factory, topData, splittingBody, shell, tolerance));
  if (mode == TANGENT_DIRECTION) {
    if (!wire.Get()) {
      if (keepHalfSpace) return nullptr;
      throw VyrTopOpInError(kNothingToCutWith);
    }
    RemovePoints(wire.Get());
  }
  if (mode == TANGENT_DIRECTION || dimension == 1 || side == 0) RequireThatItParts(factory, topData, shell, wire);
  Save("VyrCreateTopSplitShellInitialResult", shell, wire.Get());
  return wire.Keep();
} catch (const VyrSubdPropagatePositionIntError& error) {
  constexpr int kWiresDoNotMeet = 0x20008;
  if (error.GetIdentifier() != kWiresDoNotMeet) throw;
  throw VyrTopOpInError("TopOpInSplitShellByMultiWires_ERR_6250");
}

std::unique_ptr<VyrError> CheckCicatriceCompletude(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell,
                                                   VyrBody*& wire) {
  if (!wire || VyrTopBooleanOperator(factory, topData).BodyDisconnectable(shell, wire)) return nullptr;
  constexpr char kKey[] = "TopOpInHybOpInvalidPosition_ERR_6605";
  const auto diagnosis = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis(kKey));
  diagnosis->SetLocation({wire});
  wire = nullptr;
  auto error = std::make_unique<VyrTopOpInError>(kKey);
  error->AppendDiagnosis(diagnosis.get());
  return error;
}

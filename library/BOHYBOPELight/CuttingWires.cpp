#include "CuttingWires.h"

#include "HybridFactories.h"
#include "HybridFactoryFrame.h"
#include "NewTopoProtectedUtilities.h"
#include "PBELightLocalUtilities.h"
#include "VyrBody.h"
#include "VyrCX_NKro.h"
#include "VyrDomain.h"
#include "VyrExtHybBoolean.h"
#include "VyrHybErrors.h"
#include "VyrHybIntersect.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrOperatorRecord.h"
#include "VyrScratch.h"
#include "VyrTopBooleanOperator.h"

namespace {

constexpr char kUnexpectedInput[] = "TopOpIntHybOpUnexpectedOperatorInput_ERR_7550";
constexpr char kNothingToCutWith[] = "TopOpIntHybOpInvalidSplitTrimInput_ERR_7560";

void Save(const char* name, VyrBody* first, VyrBody* second) {
  if (VyrCX_NKro* const saver = VyrCX_NKro::GetDebug(name)) saver->Save({first, second});
}

VyrBody* Intersect(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* first, VyrBody* second, int booleanFollows,
                   std::unique_ptr<VyrTopOpInError>& warnings) {
  const std::unique_ptr<VyrHybIntersect> intersect(VyrCreateTopIntersect(factory, topData, first, second));
  intersect->SetFreezeMode(0);
  intersect->SetCheckReport(0);
  intersect->SetWarningMode(VyrKroWarningOn);
  intersect->SetBooleanOperationWillFollow(booleanFollows);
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

void TellOfWiresThatDoNotMeet(const VyrError& error) {
  constexpr int kWiresDoNotMeet = 0x20008;
  if (error.GetIdentifier() == kWiresDoNotMeet) throw VyrTopOpInError("TopOpInSplitShellByMultiWires_ERR_6250");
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
  VyrScratch<VyrBody> wire(
      factory, dimension == 2 ? Intersect(factory, topData, shell, splittingBody, std::abs(side) == 2 ? 2 : 1, warnings)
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
  TellOfWiresThatDoNotMeet(error);
  throw;
}

VyrBody* VyrExtHybBoolean::VyrHybTrimShellInitial(VyrGeoFactory* factory, VyrTopData* topData, VyrBody*& body1,
                                                  VyrBody* body2, VyrHybExtrapolationMode mode, VyrBody* cuttingBody,
                                                  std::unique_ptr<VyrTopOpInError>& warnings,
                                                  int booleanOperationWillFollow) try {
  if (VyrIsMissing({factory, topData, body1, body2})) return nullptr;
  // Cells that both bodies use would lie on themselves.
  if (VyrTopBooleanOperator(factory, topData).ActivateBodies(body1, body2)) SetRemoveBody(body1);
  if (VyrGetHybridDimension(body1) != 2 || VyrGetHybridDimension(body2) != 2) throw VyrUnexpectedHybInput();
  const auto tellOrigins = [&](VyrBody* wire) {
    VyrKroJournalList* const journal = topData->GetJournal();
    if (!journal) return;
    NewTopoProtectedUtilities::CreateOrdersFromCuttingBody(topData->GetSoftwareConfiguration(), body1, body2, wire,
                                                           journal, 1);
  };
  if (cuttingBody) {
    tellOrigins(cuttingBody);
    return cuttingBody;
  }
  VyrTopData silent(topData->GetSoftwareConfiguration());
  VyrScratch<VyrBody> wire(factory, Intersect(factory, &silent, body1, body2, booleanOperationWillFollow, warnings));
  if (mode == TANGENT_DIRECTION) {
    if (!wire.Get()) throw VyrTopOpIntError(kNothingToCutWith);
    RemovePoints(wire.Get());
    for (VyrBody* const body : {body1, body2}) RequireThatItParts(factory, topData, body, wire);
  }
  if (!wire.Get()) throw VyrUnexpectedHybInput();
  tellOrigins(wire.Get());
  return wire.Keep();
} catch (const VyrSubdPropagatePositionIntError& error) {
  TellOfWiresThatDoNotMeet(error);
  throw;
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

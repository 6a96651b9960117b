#include "VyrTopFlexiblePlusLoc.h"

#include "FlexiblePlusSupport.h"
#include "SaveForDebug.h"
#include "VyrBody.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrShell.h"
#include "VyrTopData.h"
#include "VyrTopFlexibleBRep.h"
#include "VyrTopHealRunTimes.h"
#include "VyrTopHealSwitch.h"

VyrTopFlexiblePlusLoc::VyrTopFlexiblePlusLoc(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body)
    : body_(body), factory_(factory) {
  if (!VyrIsMissing({factory})) resolution_ = factory->GetResolution();
  if (!VyrIsMissing({topData})) {
    configuration_ = topData->GetSoftwareConfiguration();
    journal_ = topData->GetJournal();
  }
  level_ = static_cast<short>(GetKroLevel(configuration_, ""));
  dbgMode_ = VyrTopHealIsSwitched("FlexPlus_DbgMode");
  if (dbgMode_) p_Total_.Start();
}

VyrTopFlexiblePlusLoc::~VyrTopFlexiblePlusLoc() {
  flexOperator_.reset();
  RemoveIntermediates();
  if (resultBody_) factory_->Remove(resultBody_);
  if (dbgMode_) {
    p_Total_.Stop();
    VyrKroOutput::GetOut() << " Perfs p_Total : ";
    p_Total_.WriteResults();
  }
}

int VyrTopFlexiblePlusLoc::Run(short& state) {
  if (VyrIsMissing({factory_, body_})) ThrowInvalidInput();
  state_ = state;
  if (dbgMode_) SaveForDebug("FlexiblePlus", {body_});
  try {
    const VyrFlexibleTimer run(p_Run_, dbgMode_);
    CollectBorderFaces();
    {
      const VyrFlexibleTimer timer(p_Init_, dbgMode_);
      Init();
    }
    if (fullMove_) {
      const VyrFlexibleTimer timer(p_CptFullM_, dbgMode_);
      ComputeFullMove();
    } else {
      {
        const VyrFlexibleTimer timer(p_CptImg_, dbgMode_);
        wireMode_ ? ComputeImagesWire() : ComputeImages();
      }
      FlexAndCheck();
    }
  } catch (...) {
    RemoveIntermediates();
    state = state_;
    throw;
  }
  state = state_;
  if (dbgMode_) WriteTimes();
  return 0;
}

void VyrTopFlexiblePlusLoc::FlexAndCheck() {
  {
    const VyrFlexibleTimer timer(p_Flex_, dbgMode_);
    wireMode_ ? FlexWire() : Flex();
  }
  if (!flexOK_) {
    state_ = invariantCandidates_.Size() ? VyrFlxLR_KO_Inv : VyrFlxLR_KO_Flex;
    if (flexError_) flexError_->Raise();
    ThrowBadTopology();
  }
  bool isAccepted = false;
  {
    const VyrFlexibleTimer timer(p_Check_, dbgMode_);
    isAccepted = wireMode_ ? CheckWireResult() : CheckResult();
  }
  if (!isAccepted) {
    if (!keepsRejectedResult_ && !interrupted_) {
      factory_->Remove(resultBody_);
      resultBody_ = nullptr;
    }
    state_ = VyrFlxLR_KO_Check;
    if (interrupted_) throw VyrKroInputError("MathInteruptedOperator_ERR_110", "VyrMathematics");
    ThrowBadTopology("a changed face crosses cells that it did not meet before: the topology would change");
  }
  RunFlexiblePlus(2);
  state_ = VyrFlxLR_OK;
}

void VyrTopFlexiblePlusLoc::RunFlexiblePlus(int mode) {
  const VyrFlexibleTimer timer(p_CptNTopo_, dbgMode_);
  if (!VyrIsMissing({resultBody_})) {
    VyrTopData data(configuration_);
    resultBody_->Completed(1, "VyrTopFlexiblePlusLoc::RunFlexiblePlus", &data);
  }
  (mode == 1 ? fullMoveDone_ : flexDone_) = true;
}

void VyrTopFlexiblePlusLoc::RemoveIntermediates() {
  for (VyrGeometry* const object : intermediates_) factory_->Remove(object);
  intermediates_.RemoveAll();
}

void VyrTopFlexiblePlusLoc::WriteTimes() {
  const unsigned int total = VyrWriteRunTimes(p_Run_,
                                              {{" Perfs p_Init    : ", p_Init_},
                                               {" Perfs p_CptImg  : ", p_CptImg_},
                                               {" Perfs p_Flex    : ", p_Flex_},
                                               {" Perfs p_Check   : ", p_Check_},
                                               {" Perfs p_Study   : ", p_Study_},
                                               {" Perfs p_CptNTopo: ", p_CptNTopo_},
                                               {" Perfs p_CptFullM: ", p_CptFullM_}},
                                              VyrTopHealSum::kElapsed);
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << "\n\n\nDetail du temps passe dans le check (les pourcentages sont donnes par rapport au tps total)\n";
  const int checkShares = VyrWriteShares(
      {{"Perfs p_Check_SelfX   : ", p_Check_SelfX_}, {"Perfs p_Check_Auto    : ", p_Check_Auto_}}, total);
  const VyrString line(91, '=');
  out << "\nSomme des % dans le check = " << checkShares
      << "\n\n\n\n\n                          FlexiblePlus :  Fin du Run\n"
      << line << "\n"
      << line << "\n";
}

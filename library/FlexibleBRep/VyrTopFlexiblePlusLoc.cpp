/*
 * Carries out one pass on a body whose inputs have been collected in pass_. Run prepares them,
 * then either moves the whole body at once or computes images of the moved cells, lets the
 * flexible operator follow them, checks the result and completes it. outcome_.state records how
 * far this came and reaches the caller even when an error is thrown. Intermediate geometry and a
 * result that is still held are removed from the factory by the destructor at the latest.
 */
#include "VyrTopFlexiblePlusLoc.h"

#include <map>

#include "FlexiblePlusSupport.h"
#include "SaveForDebug.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrGrownShapes.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrShell.h"
#include "VyrTopData.h"
#include "VyrTopFlexibleBRep.h"
#include "VyrTopHealRunTimes.h"
#include "VyrTopHealSwitch.h"

namespace {
// The curves of an arc that was led on part beyond it, and their gap would count as the tolerance of its edge.
void CutNewCurvesToEdges(VyrGeoFactory* factory, VyrBody* body) {
  const VyrGrownShapes shapes(factory);
  const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(body);
  // Gathers for each new curve with a gap above the resolution the range that all its edges use
  // together. Two edges on 0 to 2 and 2 to 5 give 0 to 5, so a curve that runs from 0 to 8 loses
  // only the part beyond 5.
  std::map<const VyrEdgeCurve*, VyrCrvLimits> used;
  for (const VyrEdge* const edge : edges) {
    const VyrEdgeCurve* const curve = edge->GetCurve();
    if (!curve || !shapes.IsNew(curve) || curve->GetGap() <= factory->GetResolution()) continue;
    VyrCrvParam start, end;
    edge->GetEndParams(start, end);
    VyrCrvLimits& limits = used.try_emplace(curve, start, end).first->second;
    limits.AddInside(start);
    limits.AddInside(end);
  }
  for (const VyrEdge* const edge : edges) {
    VyrEdgeCurve* const curve = edge->GetCurve();
    // Taking the entry out of the map means that a curve shared by several edges is cut once. A
    // null curve was never entered, so the test fails before the curve is used. Limits are only
    // narrowed: a range that reaches beyond the present ones changes nothing.
    const auto found = used.extract(curve);
    if (found && curve->GetLimits().IsContaining(found.mapped())) curve->SetLimits(found.mapped());
  }
}
}  // namespace

VyrTopFlexiblePlusLoc::VyrTopFlexiblePlusLoc(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body) {
  pass_.factory = factory;
  pass_.body = body;
  // A missing factory is tolerated here and refused in Run.
  if (!VyrIsMissing({factory})) pass_.resolution = factory->GetResolution();
  if (!VyrIsMissing({topData})) {
    pass_.configuration = topData->GetSoftwareConfiguration();
    journal_ = topData->GetJournal();
  }
  dbgMode_ = VyrTopHealIsSwitched("FlexPlus_DbgMode");
  if (dbgMode_) times_.total.Start();
}

VyrTopFlexiblePlusLoc::~VyrTopFlexiblePlusLoc() {
  // The operator goes first, because it may hold geometry that is removed next.
  flexOperator_.reset();
  RemoveIntermediates();
  if (resultBody_) pass_.factory->Remove(resultBody_);
  if (dbgMode_) {
    times_.total.Stop();
    VyrKroOutput::GetOut() << " Perfs p_Total : ";
    times_.total.WriteResults();
  }
}

int VyrTopFlexiblePlusLoc::Run(short& state) {
  if (VyrIsMissing({pass_.factory, pass_.body})) ThrowInvalidInput();
  outcome_.state = state;
  if (dbgMode_) SaveForDebug("FlexiblePlus", {pass_.body});
  try {
    const VyrFlexibleTimer run(times_.run, dbgMode_);
    CollectBorderFaces();
    {
      const VyrFlexibleTimer timer(times_.inputs, dbgMode_);
      Init();
    }
    if (fullMoveShell_) {
      const VyrFlexibleTimer timer(times_.fullMove, dbgMode_);
      // This way hands the caller's journal straight on and skips FlexAndCheck, so the moved body
      // gets no check here.
      MoveWholeBody(pass_, fullMoveShell_, journal_, resultBody_);
      RunFlexiblePlus(1);
    } else {
      {
        const VyrFlexibleTimer timer(times_.images, dbgMode_);
        wireMode_ ? ComputeImagesWire(pass_) : ComputeImages(pass_);
      }
      FlexAndCheck();
    }
  } catch (...) {
    // The caller reads the state in its own handler to decide on another pass, so it has to be
    // written before the error goes on.
    RemoveIntermediates();
    state = outcome_.state;
    throw;
  }
  state = outcome_.state;
  if (dbgMode_) WriteTimes();
  return 0;
}

void VyrTopFlexiblePlusLoc::FlexAndCheck() {
  {
    const VyrFlexibleTimer timer(times_.flexing, dbgMode_);
    wireMode_ ? FlexWire() : Flex();
  }
  if (!outcome_.isFlexed) {
    // VyrFlxLR_KO_Inv lets the caller try another invariant mode, VyrFlxLR_KO_Flex does not.
    // Without a flexError_ the operator gave no body but did not throw either, and the general
    // error below is used.
    outcome_.state = pass_.invariantCandidates.Size() ? VyrFlxLR_KO_Inv : VyrFlxLR_KO_Flex;
    if (flexError_) flexError_->Raise();
    ThrowBadTopology();
  }
  // The cut has to come before the check, which would otherwise meet the curves at full length.
  if (resultBody_ && VyrIsAtLevel(pass_.configuration, VyrKroVersionLevel_TopHeal_RoundEdges)) {
    CutNewCurvesToEdges(pass_.factory, resultBody_);
  }
  bool isAccepted = false;
  {
    const VyrFlexibleTimer timer(times_.check, dbgMode_);
    isAccepted = wireMode_ ? CheckWireResult() : CheckResult();
  }
  if (!isAccepted) {
    // A kept or interrupted result stays in resultBody_. A removed one must be set to null, or the
    // destructor would remove it a second time.
    if (!pass_.options.keepsRejectedResult && !outcome_.isInterrupted) {
      pass_.factory->Remove(resultBody_);
      resultBody_ = nullptr;
    }
    outcome_.state = VyrFlxLR_KO_Check;
    if (outcome_.isInterrupted) throw VyrKroInputError("MathInteruptedOperator_ERR_110", "VyrMathematics");
    ThrowBadTopology(
        "a changed face crosses cells that it did not meet before: edges would come or go, so make the cut anew");
  }
  RunFlexiblePlus(2);
  outcome_.state = VyrFlxLR_OK;
}

// Mode 1 marks a full move, any other value a flexed body. The freezeBody option is applied only
// here, after the curves have been cut.
void VyrTopFlexiblePlusLoc::RunFlexiblePlus(int mode) {
  const VyrFlexibleTimer timer(times_.completion, dbgMode_);
  if (!VyrIsMissing({resultBody_})) {
    VyrTopData data(pass_.configuration);
    resultBody_->Completed(pass_.options.freezeBody, "VyrTopFlexiblePlusLoc::RunFlexiblePlus", &data);
  }
  (mode == 1 ? outcome_.fullMoveDone : outcome_.flexDone) = true;
}

// The list is emptied so that a later call finds nothing to remove: RunFlexibleOperator calls this
// at its end, and the destructor calls it again.
void VyrTopFlexiblePlusLoc::RemoveIntermediates() {
  for (VyrGeometry* const object : pass_.intermediates) pass_.factory->Remove(object);
  pass_.intermediates.RemoveAll();
}

void VyrTopFlexiblePlusLoc::WriteTimes() {
  // This total of the whole run is also the base for the shares of the check further down.
  const unsigned int total = VyrWriteRunTimes(times_.run,
                                              {{" Perfs p_Init    : ", times_.inputs},
                                               {" Perfs p_CptImg  : ", times_.images},
                                               {" Perfs p_Flex    : ", times_.flexing},
                                               {" Perfs p_Check   : ", times_.check},
                                               {" Perfs p_Study   : ", times_.study},
                                               {" Perfs p_CptNTopo: ", times_.completion},
                                               {" Perfs p_CptFullM: ", times_.fullMove}},
                                              VyrTopHealSum::kElapsed);
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << "\n\n\nDetail du temps passe dans le check (les pourcentages sont donnes par rapport au tps total)\n";
  const int checkShares = VyrWriteShares(
      {{"Perfs p_Check_SelfX   : ", times_.crossings}, {"Perfs p_Check_Auto    : ", times_.bodies}}, total);
  const VyrString line(91, '=');
  out << "\nSomme des % dans le check = " << checkShares
      << "\n\n\n\n\n                          FlexiblePlus :  Fin du Run\n"
      << line << "\n"
      << line << "\n";
}

// How a join runs. Sheets that a user sees as one shell meet only nearly: their edges run side by side, with gaps up to
// the tolerance. No input changes. Each face, edge and vertex gets a working copy, and all happens on the copies: one
// value, JoinCells, that the phases hand on.
//   JoinInputs    makes it. An edge has one *border* for each use by a face: a free edge has one, a seam two.
//   JoinMerger    Vertices within the tolerance become one, and edges that leave them side by side are merged. Then it
//                 merges the other edges, the safest pairs first. The borders of both move to one new edge over their
//                 *common part*; the rests stay edges. Where the borders of an input edge end up are its *images*. At
//                 last it shrinks to points what keeps nothing apart, such as the edges of *scraps*, faces that are too
//                 small to be meant.
//   JoinTouches   pairs faces anew where a closed shell would pass through itself along an edge.
//   JoinOrienter  sees to it that the faces can be turned to fit each other, and takes merges apart that prevent it.
//   JoinResult    builds the result. A face that nothing has touched is the input's own, any other is a new one.
//   JoinReport    tells the journal of it, from the images.
//   JoinSeams     follows the merged edges while needless borders go.
// JoinFindings holds what is told of doubtful places.
// A *fast run* takes over the result of an earlier join on nearly the same inputs instead. VyrHybAssembleWire joins
// wires, VyrHybAssembleShell the shells of older models.

#include "VyrHybNewAssembleShell.h"

#include <algorithm>

#include "JoinCells.h"
#include "JoinInputs.h"
#include "JoinMerger.h"
#include "JoinOrienter.h"
#include "JoinReport.h"
#include "JoinResult.h"
#include "JoinSeams.h"
#include "JoinTouches.h"
#include "VyrBody.h"
#include "VyrContextForFastRunExt.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFeatureLevel.h"
#include "VyrGeoFactory.h"
#include "VyrHybErrors.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrOperatorIds.h"
#include "VyrPolyJoinOper.h"
#include "VyrShell.h"
#include "VyrTimer.h"
#include "VyrTopCheckJournal.h"
#include "VyrTopJoinContextForFastRunExt.h"
#include "VyrTopLumpFromShells.h"
#include "VyrTopOperator.h"

VyrHybNewAssembleShell::VyrHybNewAssembleShell(VyrGeoFactory* factory, VyrTopData* topData, VyrListPtrVyrBody* bodies,
                                               unsigned char fullAuthorised)
    : VyrExtHybAssemble(factory, topData, bodies, nullptr, fullAuthorised, NewShellStitching),
      cells_(std::make_unique<JoinCells>(*this)),
      seams_(std::make_unique<JoinSeams>(*this)) {}

VyrHybNewAssembleShell::~VyrHybNewAssembleShell() {
  CleanUp();
}

const VyrString* VyrHybNewAssembleShell::GetOperatorId() {
  return &VyrOperatorId_TopNewJoinShell;
}

// ---- Run

int VyrHybNewAssembleShell::RunOperator() {
  RefuseAfterRun();
  SetUnsetOptions();
  const bool hasResultList = IsAtLevel(VyrKroVersionLevel_Assemble_MultipleTargetBodies);
  if (GetFailsafeMode() && (!hasResultList || GetSuppressMode() == 1)) VyrKronull();
  if (hasResultList) RemoveTargetBody();
  const int timer = IsHybTimeActive() ? VyrResetTimes(-1) : -1;

  std::unique_ptr<VyrError> error;
  try {
    if (GetCoincidenceDetection() == 1) {
      IdentifyCoincidentEdges();
    } else {
      RunSteps();
    }
  } catch (const VyrError& caught) {
    error = caught.Clone();
    for (VyrBody* body : targetBodies_) {
      if (body) GetFactory()->Remove(body);
    }
    targetBodies_.RemoveAll();
  }
  if (error || (GetKeepElemTillDelete() == 0 && GetCoincidenceDetection() != 1)) CleanUp();

  const bool severalAreExpected = GetReturnSeparateBodies() || GetFailsafeMode() || GetMergeInternalEdges() == 1;
  // A replayed scenario asks for no check of a journal that tells of every cell.
  if (!severalAreExpected && GetIsCVMFullReportingRequired() && IsRunningInYrk() && !VyrTopCheckJournal::CheckOn() &&
      !IsCheckJournalActive()) {
    SetCheckReport(0);
  }
  SetRunDone(1);
  if (timer != -1) {
    unsigned cpu = 0, elapsed = 0;
    VyrGetTimes(timer, cpu, elapsed);
    VyrReleaseTimes(timer);
    VyrKroOutput::GetOut() << "Total New Join Operation :\t " << elapsed << "\n";
  }
  if (error) VyrTopOpErrorConverter(*error)->Raise();
  VyrTopJoinContextForFastRunExt ownOptions;
  ownOptions.SetOperator(GetTopOperator());
  ownOptions.TransferFastRunAttribute(targetBodies_[1]);
  HandOverResults(severalAreExpected);
  return 0;
}

void VyrHybNewAssembleShell::SetUnsetOptions() {
  if (GetDoRegularization() == -1) SetDoRegularization(0);
  if (GetKeepElemTillDelete() == -1) SetKeepElemTillDelete(0);
  if (GetUseEdgeCurveForMerge() == -1) SetUseEdgeCurveForMerge(0);
  if (GetCleanBorderMode() == -1) SetCleanBorderMode(0);
  if (GetMergeEdgesFromSameShell() == -1) SetMergeEdgesFromSameShell(1);
  if (GetCoincidenceDetection() == -1) SetCoincidenceDetection(0);
  if (GetNonManifoldAllowed_InternalValue() == -1) {
    joinsWalls_ = GetVolumeCreationMode() == 1;
    SetNonManifoldAllowed_InternalValue(IsAtLevel(VyrKroVersionLevel_Assemble_NonManifold));
  }
  // Left to the environment; the first question settles them.
  GetMakeConvexity();
  GetCorrectTargetJournals();
  GetAllMergedEdgesRequired();
}

void VyrHybNewAssembleShell::RunSteps() {
  const bool cleansBorders = GetCleanBorderMode() == 1;
  if (!cleansBorders) JoinInputs::CheckMatchingCells(*this);
  VyrContextForFastRun* const fastRun = cleansBorders ? nullptr : GetContextForFastRun();
  if (fastRun && fastRun->GetExtensible()->GetStatus() != VyrFastRunImpossible && PrepareOrExecuteFastRun()) {
    if (GetVolumeCreationMode() == 1) CreateVolumesFromClosedShells();
    AddLowerDomains(*targetBodies_[1]);
    resultToList_ = targetBodies_[1];
    return;
  }
  FreezeInputs();
  std::unique_ptr<JoinResult> result = MakeResult(true);
  if (!result) {
    // Nothing of the first trial stays, also not in the journal.
    if (GetInternalReport()) VyrKroJournalList().TakeEntries(*GetInternalReport());
    if (VyrBody* const suppressed = GetSuppressBody()) GetFactory()->Remove(suppressed);
    GetFactory()->Remove(targetBodies_[1]);
    targetBodies_.RemoveAll();
    cells_->Clear();
    result = MakeResult(false);
  }
  MakeJoinReport(*cells_);
  cells_->Dump();
  result->MarkCellsForHiddenSeam();
  if (GetUseEdgeCurveForMerge() == 1 || GetSimplifyMode() || GetMakeConvexity() || GetAllMergedEdgesRequired()) {
    seams_->List(*cells_);
  }
  seams_->Simplify(*cells_, targetBodies_, result->GetRebuiltFaces());
  if (!cleansBorders && GetMakeConvexity() && !GetIsCVMFullReportingRequired()) {
    seams_->SplitByConvexity(*cells_, targetBodies_);
  }
  if (targetBodies_.Size()) AddLowerDomains(*targetBodies_[1]);
  targetBodies_.Append(cells_->GetFindings().TakeBodiesOfDiscardedFaces());
}

// Null where solids that are held together, since they have slipped into each other, would be lost.
std::unique_ptr<JoinResult> VyrHybNewAssembleShell::MakeResult(bool holdsSunk) {
  const bool cleansBorders = GetCleanBorderMode() == 1;
  JoinInputs inputs(*cells_);
  inputs.MakeHybTopo();
  cells_->SetComplete(true);
  if (!cleansBorders) inputs.CheckHybTopo();
  VyrShell* const workingShell = CreateWorkingShell();
  VyrHashTable<VyrHybNewFace> atJunctions;
  if (cleansBorders) {
    JoinMerger(*cells_).CleanBorders();
  } else {
    atJunctions = MergeCells(holdsSunk);
  }
  cells_->SetComplete(false);

  auto result = std::make_unique<JoinResult>(*cells_, workingShell);
  static const int tinyFacesLevel =
      VyrGetFeatureLevel("Assemble_RemoveTinyFacesWithWrongOuterLocation",
                         VyrKroVersionLevel_Assemble_RemoveTinyFacesWithWrongOuterLocation);
  if (IsAtLevel(tinyFacesLevel)) result->RemoveTinyFaces(atJunctions);
  // Whoever regularizes asks for what is thin to go.
  if (GetDoRegularization() != 1 && !cells_->GetNbRemainingFaces()) {
    throw VyrUnexpectedHybInput("all faces are smaller than the tolerance of the join");
  }
  result->MakeTopology();
  targetBodies_.Append(GetFactory()->CreateBody());
  result->MakeDomains(*targetBodies_[1]);
  const bool makesVolumes = !cleansBorders && GetVolumeCreationMode() == 1;
  if (makesVolumes && !CreateVolumesFromClosedShells()) return nullptr;
  return result;
}

VyrHashTable<VyrHybNewFace> VyrHybNewAssembleShell::MergeCells(bool holdsSunk) {
  JoinMerger merger(*cells_);
  // A face alone has only itself to merge with.
  const bool isAlone = GetDoRegularization() == 1 && cells_->GetNbRemainingFaces() == 1 &&
                       IsAtLevel(VyrKroVersionLevel_Regularize_PerfoImprovement);
  if (!isAlone) {
    merger.MergeVertices(cells_->GetMerges().GetOrCreateMergeFilter(0, GetMergeInternalEdges() == 1 ? 0 : 1));
    merger.MergeEdges();
  }
  if (GetDoRegularization() == 1) merger.Regularize();
  cells_->GetFindings().CheckUnmergedEdges();
  merger.CollapseShortEdges();
  if (cells_->LeavesProblemsToTheEnd()) {
    merger.RemovePassedFaces();
    if (!isAlone && joinsWalls_ && merger.MergeWalls(holdsSunk)) {
      merger.CollapseShortEdges();
      merger.RemovePassedFaces();
    }
    JoinTouches(*cells_).Run();
  }
  cells_->GetFindings().WarnOfJunctions();
  for (const auto& edge : cells_->GetEdges()) edge->ForgetMeasures();
  JoinOrienter orienter(*cells_);
  if (IsAtLevel(VyrKroVersionLevel_Assemble_OneShot)) orienter.AnalyzeOrientation();
  cells_->GetFindings().WarnOfDoubleFaces();
  cells_->CreateHybShells();  // the faces of each group, turned to fit
  if (cells_->LeavesProblemsToTheEnd()) {
    for (std::size_t i = 0, count = cells_->GetFaces().size(); i < count; ++i) {
      VyrHybNewFace& face = *cells_->GetFaces()[i];
      if (!face.IsRemoved() && face.IsDetached()) face.SplitStrangled();
    }
  }
  return orienter.GetFacesAtJunctions();
}

VyrShell* VyrHybNewAssembleShell::CreateWorkingShell() {
  VyrShell* const shell = GetWorkingBodyOp()->CreateShell();
  GetWorkingBodyOp()->AddDomain(shell);
  return shell;
}

namespace {
int CountSkins(const VyrBody* solids) {
  VyrListPtrVyrCell volumes;
  if (solids) solids->GetAllCells(volumes, 3);
  int count = 0;
  for (const VyrCell* const volume : volumes) {
    for (int i = 1; volume->GetDomain(i); ++i) ++count;
  }
  return count;
}
}  // namespace

// False, and nothing has changed, when solids that are held together would be lost.
bool VyrHybNewAssembleShell::CreateVolumesFromClosedShells() {
  VyrTopData data(GetSoftwareConfiguration(), GetReport());
  for (VyrBody*& body : targetBodies_) {
    if (!body) continue;
    const std::unique_ptr<VyrTopLumpFromShells> lump(VyrCreateTopLumpFromShells(GetFactory(), &data, body));
    if (!lump) continue;
    lump->SetFreezeMode(VyrBodyFreezeOff);
    lump->Run();
    VyrBody* const solid = lump->GetResult();
    if (CountSkins(solid) < cells_->GetMerges().GetNbSunkSolids()) {
      if (solid) GetFactory()->Remove(solid);
      return false;
    }
    if (!solid) continue;
    // Of a wall that is there twice one is enough.
    if (GetReport() && solid->GetNbCells(2) < body->GetNbCells(2)) {
      VyrListPtrVyrGeometry lost;
      for (const int dimension : {1, 2}) {
        VyrListPtrVyrCell cells;
        body->GetAllCells(cells, dimension);
        for (VyrCell* const cell : cells) {
          if (!cell->IsIn(solid)) lost.Append(cell);
        }
      }
      GetReport()->ReportDeletion(lost);
    }
    GetFactory()->Remove(body);
    body = solid;
  }
  return true;
}

void VyrHybNewAssembleShell::CleanUp() {
  coincidentEdges_.clear();
  cells_->Clear();
  seams_->ForgetPieces();
}

int VyrHybNewAssembleShell::RunPolyOperator() {
  if (IsRunDone()) throw VyrTopOpInError("TopOpIntHybOpInvalidRunManagement_ERR_7551");
  VyrTopOperator* const front = GetTopOperator();
  if (!front || !front->GetSoftwareConfiguration() || !GetFactory() || !GetInputBodies().Size()) return 1;
  if (GetInputsDefinitionType() != VyrTopInputPolyhedral) {
    return Refuse("the bodies must all be polyhedral, or none of them");
  }
  if (CountsForPolyhedral(HasOptionsOfExactJoin())) return RunAsExact();
  const int code = RunPolyJoin(VyrCreatePolyBodyJoinTopOper);
  if (code == 0) resultToList_ = GetStoredResult();
  return code;
}

// All but the tolerance and the volumes; those that change nothing on facets do not count.
bool VyrHybNewAssembleShell::HasOptionsOfExactJoin() {
  const VyrHybAssembleOptions& options = GetOptions();
  return options.simplifyMode || options.simplifyModeForNoChange || options.returnSeparateBodies || options.angleMode ||
         options.suppressMode || options.nonManifoldAllowed != -1 || options.mergeEdgesFromSameShell == false ||
         options.keepElemTillDelete == true || options.doRegularization == true || options.cleanBorderMode == true ||
         options.mergeInternalEdges == true || GetCellsToMergeMode() || GetCellsToMatchMode();
}

// ---- Answers

VyrBody* VyrHybNewAssembleShell::GetAllMergedEdges() {
  if (IsDumpActive()) VyrKroOutput::GetOut() << "VyrHybNewAssembleShell::GetAllMergedEdges";
  VyrExtHybAssemble::GetAllMergedEdges();
  if (resultToList_) seams_->ListThoseOf(std::exchange(resultToList_, nullptr).get());
  const VyrListPtrVyrCell edges = seams_->GetAll();
  return edges.Size() ? MakeBodyOfSeparateCells(edges) : nullptr;
}

void VyrHybNewAssembleShell::GetImageEdgesFromInitialEdge(VyrEdge* edge, VyrBody* body, VyrFace* face,
                                                          VyrListPtrVyrEdge& images) {
  images.RemoveAll();
  if (!edge || !body || cells_->GetEdges().empty()) {
    VyrKronull();
    return;
  }
  if (face && !CheckInputFace(face, body)) return;
  const VyrCell* seenFrom = face;
  for (const auto& initial : cells_->GetEdges()) {
    if (!initial->IsInitialEdge()) break;
    if (initial->GetOriginCell() != edge) continue;
    for (const VyrHybNewEdge* image : initial->GetImages()) {
      for (const VyrHybNewFaceBounding* border : image->GetFaceBorders()) {
        const VyrHybNewFace& own = *border->GetFace();
        if (border->GetOrigin() != initial.get() || !image->GetCell()) continue;
        if (!seenFrom && own.IsOf(body)) seenFrom = own.GetOriginCell();
        if (own.GetOriginCell() != seenFrom) continue;
        seams_->AppendPieces(static_cast<VyrEdge*>(image->GetCell()), images);
      }
    }
  }
}

// False, and a report, for a face that was not joined. The wrong body is only reported.
bool VyrHybNewAssembleShell::CheckInputFace(const VyrFace* face, const VyrBody* body) const {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  const auto copy =
      std::ranges::find_if(cells_->GetFaces(), [face](const auto& own) { return own->GetOriginCell() == face; });
  if (copy == cells_->GetFaces().end()) {
    out << " iInitFace#" << face->GetTag() << " is not in input faces of this Join operation, check your cell! \n";
    VyrKronull();
    return false;
  }
  if (!(*copy)->IsOf(body)) {
    out << " iInitFace#" << face->GetTag() << " body is not iInitBody#" << body->GetTag() << "\n";
    VyrKronull();
  }
  return true;
}

void VyrHybNewAssembleShell::DumpAllKeptHEdges() {
  cells_->DumpAllKeptHEdges();
}

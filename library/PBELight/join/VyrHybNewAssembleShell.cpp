// How a join runs. Sheets that a user sees as one shell meet only nearly: their edges run side by side, with gaps up to
// the tolerance. No input changes. Each face, edge and vertex gets a working copy, and all happens on the copies:
//   MakeHybTopo         makes them. An edge has one *border* for each use by a face: a free edge has one, a seam two.
//   MergeVertices       Vertices within the tolerance become one, and edges that leave them side by side are merged.
//   MergeEdges          merges the other edges, the safest pairs first. The borders of both move to one new edge over
//                       their *common part*; the rests stay edges. Where the borders of an input edge end up are its
//                       *images*.
//   CollapseShortEdges  shrinks to points what keeps nothing apart, such as the edges of *scraps*, faces that are too
//                       small to be meant.
//   AnalyzeOrientation  turns the faces to fit each other, and takes merges apart that make it impossible.
//   MakeTopology        builds the result. A face that nothing has touched is the input's own, any other is a new one.
//   MakeReport          tells the journal of it, from the images. Then needless borders go (Simplify).
// A *fast run* takes over the result of an earlier join on nearly the same inputs instead. VyrHybAssembleWire joins
// wires, VyrHybAssembleShell the shells of older models.

#include "VyrHybNewAssembleShell.h"

#include <algorithm>

#include "VyrBody.h"
#include "VyrContextForFastRunExt.h"
#include "VyrDevelopmentStage.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFeatureLevel.h"
#include "VyrGeoFactory.h"
#include "VyrHybErrors.h"
#include "VyrHybMergeFilterKinds.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewShell.h"
#include "VyrHybNewVertex.h"
#include "VyrInclusionPtCrv.h"
#include "VyrKroAttribute.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrOperatorIds.h"
#include "VyrPolyJoinOper.h"
#include "VyrShell.h"
#include "VyrTimer.h"
#include "VyrTolerance.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCheckJournal.h"
#include "VyrTopJoinContextForFastRunExt.h"
#include "VyrTopOperator.h"
#include "VyrTrace.h"
#include "VyrVertex.h"

VyrHybNewAssembleShell::VyrHybNewAssembleShell(VyrGeoFactory* factory, VyrTopData* topData, VyrListPtrVyrBody* bodies,
                                               unsigned char fullAuthorised)
    : VyrExtHybAssemble(factory, topData, bodies, nullptr, fullAuthorised, NewShellStitching),
      attributeKey_(VyrGiveUniqueAttributeKey()) {
  if (VyrKroDebugAvailable() && VyrTrace("HybAssVisu", "Join : Merge visuel").IsActive()) {
    debug_ = std::make_unique<VyrHybAssembleShellDebug>(this);
  }
  if (!factory) return;
  resolution_ = factory->GetResolution();
  parametricTolerance_ = factory->GetTolerance().GetParametricTolerance();
}

VyrHybNewAssembleShell::~VyrHybNewAssembleShell() {
  CleanUp();
}

const VyrString* VyrHybNewAssembleShell::GetOperatorId() {
  return &VyrOperatorId_TopNewJoinShell;
}

// ---------------------------------------------------------------------------------------------------- Run

int VyrHybNewAssembleShell::RunOperator() {
  if (IsRunDone()) throw VyrTopOpIntError("TopOpIntHybOpInvalidRunManagement_ERR_7551");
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
    SetNonManifoldAllowed_InternalValue(IsAtLevel(VyrKroVersionLevel_Assemble_NonManifold));
  }
  // Left to the environment; the first question settles them.
  GetMakeConvexity();
  GetCorrectTargetJournals();
  GetAllMergedEdgesRequired();
}

void VyrHybNewAssembleShell::RunSteps() {
  const bool cleansBorders = GetCleanBorderMode() == 1;
  if (!cleansBorders) CheckMatchingCells();
  VyrContextForFastRun* const fastRun = cleansBorders ? nullptr : GetContextForFastRun();
  if (fastRun && fastRun->GetExtensible()->GetStatus() != VyrFastRunImpossible && PrepareOrExecuteFastRun()) {
    if (GetVolumeCreationMode() == 1) CreateVolumesFromClosedShells();
    AddLowerDomains(*targetBodies_[1]);
    merged_.fastResult = targetBodies_[1];
    return;
  }
  MakeHybTopo();
  copiesAreComplete_ = true;
  if (!cleansBorders) CheckHybTopo();
  workingShell_ = GetWorkingBodyOp()->CreateShell();
  GetWorkingBodyOp()->AddDomain(workingShell_);
  if (cleansBorders) {
    CleanBorders();
  } else {
    MergeCells();
  }
  copiesAreComplete_ = false;

  static const int tinyFacesLevel =
      VyrGetFeatureLevel("Assemble_RemoveTinyFacesWithWrongOuterLocation",
                         VyrKroVersionLevel_Assemble_RemoveTinyFacesWithWrongOuterLocation);
  if (IsAtLevel(tinyFacesLevel)) RemoveTinyFaces();
  // Whoever regularizes asks for what is thin to go.
  if (GetDoRegularization() != 1 && !GetNbRemainingFaces()) {
    throw VyrUnexpectedHybInput("all faces are smaller than the tolerance of the join");
  }
  MakeTopology();
  MakeDomains();
  if (!cleansBorders && GetVolumeCreationMode() == 1) CreateVolumesFromClosedShells();
  MakeReport();
  DumpFaces();
  MarkCellsForHiddenSeam();
  if (GetUseEdgeCurveForMerge() == 1 || GetSimplifyMode() || GetMakeConvexity() || GetAllMergedEdgesRequired()) {
    ListMergedEdges();
  }
  Simplify();
  if (!cleansBorders && GetMakeConvexity() && !GetIsCVMFullReportingRequired()) SplitByConvexity();
  if (targetBodies_.Size()) AddLowerDomains(*targetBodies_[1]);
  targetBodies_.Append(bodiesOfSuppressedFaces_);
  bodiesOfSuppressedFaces_.RemoveAll();
}

void VyrHybNewAssembleShell::MergeCells() {
  // A face alone has only itself to merge with.
  const bool isAlone = GetDoRegularization() == 1 && GetNbRemainingFaces() == 1 &&
                       IsAtLevel(VyrKroVersionLevel_Regularize_PerfoImprovement);
  if (!isAlone) {
    MergeVertices(GetOrCreateMergeFilter(0, GetMergeInternalEdges() == 1 ? 0 : 1));
    MergeEdges();
  }
  if (GetDoRegularization() == 1) Regularize();
  CheckUnmergedEdges();
  CollapseShortEdges();
  for (const auto& edge : edges_) edge->ForgetMeasures();
  if (IsAtLevel(VyrKroVersionLevel_Assemble_OneShot)) AnalyzeOrientation();
  CreateHybShells();  // the faces of each group, turned to fit
  if (!LeavesProblemsToTheEnd()) return;
  for (std::size_t i = 0, count = faces_.size(); i < count; ++i) {
    if (!faces_[i]->IsRemoved() && faces_[i]->IsDetached()) faces_[i]->SplitStrangled();
  }
}

int VyrHybNewAssembleShell::GetNbRemainingFaces() const {
  return static_cast<int>(std::ranges::count_if(faces_, [](const auto& face) { return !face->IsRemoved(); }));
}

void VyrHybNewAssembleShell::CleanUp() {
  coincidentEdges_.clear();
  for (const auto& vertex : vertices_) DeleteAttribute(vertex->GetCell());
  for (const auto& edge : edges_) DeleteAttribute(edge->GetCell());
  for (const auto& face : faces_) DeleteAttribute(face->GetCell());
  borders_.clear();
  vertices_.clear();
  edges_.clear();
  faces_.clear();
  shells_.clear();
  for (const VyrRef<VyrEdgeCurve>& curve : mergedCurves_) {
    if (!curve->IsDeleted() && !curve->IsUsed()) GetFactory()->Remove(curve.get());
  }
  mergedCurves_.clear();
  for (VyrBody* body : bodiesOfSuppressedFaces_) GetFactory()->Remove(body);
  bodiesOfSuppressedFaces_.RemoveAll();
  for (auto& filter : filters_) filter.reset();
  misfits_ = Misfits();
  facesToSearch_.RemoveAll();
  facesAtJunctions_.RemoveAll();
  convexityPieces_.clear();
  attempts_.RemoveAll();
  disassembled_.RemoveAll();
  ambiguousVertexMet_ = false;
}

void VyrHybNewAssembleShell::Advance(int progress) {
  progress_ += progress;
  MustInterruptExecution(progress_, 100);
}

int VyrHybNewAssembleShell::RunPolyOperator() {
  if (IsRunDone()) throw VyrTopOpInError("TopOpIntHybOpInvalidRunManagement_ERR_7551");
  VyrTopOperator* const front = GetTopOperator();
  if (!front || !front->GetSoftwareConfiguration() || !GetFactory() || !GetInputBodies().Size() ||
      GetInputsDefinitionType() != VyrTopInputPolyhedral) {
    return 1;
  }
  return RunPolyJoin(VyrCreatePolyBodyJoinTopOper);
}

// ---------------------------------------------------------------------------------------------------- Working copies

VyrHybNewVertex* VyrHybNewAssembleShell::CreateHVertex(VyrVertex* vertex) {
  vertices_.push_back(std::make_unique<VyrHybNewVertex>(this, vertex));
  vertices_.back()->tag_ = static_cast<int>(vertices_.size());
  return vertices_.back().get();
}

VyrHybNewEdge* VyrHybNewAssembleShell::CreateHEdge(VyrEdge* edge) {
  edges_.push_back(std::make_unique<VyrHybNewEdge>(this, edge));
  edges_.back()->tag_ = static_cast<int>(edges_.size());
  return edges_.back().get();
}

VyrHybNewFace* VyrHybNewAssembleShell::CreateHFace(VyrFace* face, short orientation) {
  faces_.push_back(std::make_unique<VyrHybNewFace>(this, face, orientation));
  faces_.back()->tag_ = static_cast<int>(faces_.size());
  return faces_.back().get();
}

VyrHybNewFace* VyrHybNewAssembleShell::CreateHFaceLike(const VyrHybNewFace& face) {
  faces_.push_back(std::make_unique<VyrHybNewFace>(face));
  faces_.back()->tag_ = static_cast<int>(faces_.size());
  return faces_.back().get();
}

void VyrHybNewAssembleShell::AddHFaceBounding(std::unique_ptr<VyrHybNewFaceBounding> border) {
  borders_.push_back(std::move(border));
}

namespace {

VyrHybNewCell* GetCopy(const VyrCell* cell, int key) {
  VyrHybNewCell* copy = nullptr;
  return cell && cell->GetAttribute(key, sizeof(copy), &copy) ? copy : nullptr;
}

}  // namespace

void VyrHybNewAssembleShell::PutAttribute(VyrCell* cell, VyrHybNewCell* copy) {
  if (GetCopy(cell, attributeKey_)) {
    VyrKroOutput::GetErr() << "error GetAttribute key " << attributeKey_ << " sur :" << cell << "\n";
  }
  cell->PutAttribute(attributeKey_, sizeof(copy), &copy);
}

void VyrHybNewAssembleShell::DeleteAttribute(VyrCell* cell) {
  if (cell) cell->RemoveAttribute(attributeKey_);
}

VyrHybNewVertex* VyrHybNewAssembleShell::GetHVtx(const VyrVertex* vertex) const {
  VyrHybNewCell* const copy = GetCopy(vertex, attributeKey_);
  return copy ? copy->AsVertex() : nullptr;
}

VyrHybNewEdge* VyrHybNewAssembleShell::GetHEdge(const VyrEdge* edge) const {
  VyrHybNewCell* const copy = GetCopy(edge, attributeKey_);
  return copy ? copy->AsEdge() : nullptr;
}

VyrHybNewFace* VyrHybNewAssembleShell::GetHFace(const VyrFace* face) const {
  VyrHybNewCell* const copy = GetCopy(face, attributeKey_);
  return copy ? copy->AsFace() : nullptr;
}

VyrHybNewVertex* VyrHybNewAssembleShell::GetOrCreateHVtx(VyrVertex* vertex) {
  VyrHybNewVertex* const known = GetHVtx(vertex);
  return known ? known : CreateHVertex(vertex);
}

void VyrHybNewAssembleShell::LogFaceDestruction(VyrHybNewFace* face) {
  if (face && copiesAreComplete_ && face->GetNbBorders()) IncreaseNbDiscardedCells();
}

VyrHybMergeFilters& VyrHybNewAssembleShell::GetOrCreateMergeFilter(short atTolerance, short moreTest) {
  std::unique_ptr<VyrHybMergeFilters>& filter = filters_[2 * moreTest + atTolerance];
  if (!filter) {
    filter = std::make_unique<VyrHybJoinMergeFilter>(atTolerance ? GetTolerance() : resolution_, GetTolerance(),
                                                     resolution_, moreTest);
    filter->SetNonManifoldAllowed(GetNonManifoldAllowed_InternalValue());
  }
  return *filter;
}

void VyrHybNewAssembleShell::DumpFaces() {
  if (!IsDumpActive()) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  for (const auto& face : faces_) {
    face->DumpTags(out);
    if (face->GetShell()) {
      out << " (_NumShell=" << face->GetShell()->GetTag() << ")\n";
    } else {
      out << " (Pas de Shell associe a la face)\n";
    }
    for (const VyrHybNewFaceBounding* border : face->GetBorders()) {
      out << "   ";
      border->GetEdge()->DumpTags(out);
      out << " :  ";
      border->GetEdge()->GetStartVertex()->DumpTags(out);
      out << " -> ";
      border->GetEdge()->GetEndVertex()->DumpTags(out);
      out << "\n";
    }
  }
  if (!IsDumpLongActive() || faces_.empty()) return;
  out << " For coverage, dump of first face : \n";
  faces_.front()->Dump();
}

void VyrHybNewAssembleShell::DumpAllKeptHEdges() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  VyrHashTable<VyrHybNewVertex> vertices;
  for (const auto& edge : edges_) {
    if (edge->IsRemoved()) continue;
    edge->DumpHTagAndOrigCellTags(out);
    out << "     DegenerateStatus: " << edge->GetDegeneracy() << "\nVertices:";
    edge->GetStartVertex()->DumpHTagAndOrigCellTags(out);
    out << "; ";
    edge->GetEndVertex()->DumpHTagAndOrigCellTags(out);
    out << "\n";
    vertices.Insert(edge->GetStartVertex());
    vertices.Insert(edge->GetEndVertex());
  }
  for (const VyrHybNewVertex* vertex : vertices) {
    if (vertex->HasFaceThreeTimes(nullptr)) out << "Vertex strangles face. HTag: " << vertex->GetTag();
  }
}

/*
 * Joins the faces of several bodies into one shell. RunOperator wraps RunSteps, which takes
 * working copies of the faces, edges and vertices through a fixed order: first pass, copying,
 * checks, merges of vertices, edges and borders, then the making of topology and reports. The
 * copies are held in chains that DeleteHybTopo empties after success, after failure and in the
 * destructor. The other methods answer questions about the first pass and the software level, or
 * keep the journal and the body of rejected faces in step with the faces that are dropped.
 */
#include "VyrHybAssembleShell.h"

#include <algorithm>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceBoundaryIntersectionChecker.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrJoinDiagnosis.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrOperatorIds.h"
#include "VyrShell.h"
#include "VyrTimer.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrWire.h"

VyrHybAssembleShell::VyrHybAssembleShell(VyrGeoFactory* factory, VyrTopData* topData, VyrListPtrVyrBody* bodies)
    : VyrExtHybAssemble(factory, topData, bodies, nullptr, 0, ShellStitching),
      resolution_(factory ? factory->GetResolution() : 0) {}

// The copies go first because they may refer to cells of the first pass result, which this
// operator keeps as an intermediate body until its own end.
VyrHybAssembleShell::~VyrHybAssembleShell() {
  DeleteHybTopo();
  if (firstPassResult_) GetFactory()->Remove(firstPassResult_);
}

const VyrString* VyrHybAssembleShell::GetOperatorId() {
  return &VyrOperatorId_TopAssembleShell;
}

// ---- Run

int VyrHybAssembleShell::RunOperator() {
  const VyrTimer timer;
  RefuseAfterRun();
  // After a throw the working body must not keep a half-built shell, so it is emptied before the
  // exception goes on to the caller. The run is marked as done further down, on success alone.
  try {
    RunSteps();
  } catch (...) {
    DeleteHybTopo();
    EmptyWorkingBody();
    throw;
  }
  DeleteHybTopo();
  SetWorkingBodyOp(nullptr, 1);
  SetRunDone(1);
  if (IsHybTimeActive()) {
    VyrKroOutput::GetOut() << "Total Old Join Operation :\t " << timer.GetElapsedTime() << "\n";
  }
  if (IsDumpReportActive()) {
    if (VyrKroJournalList* journal = GetReport()) {
      journal->Dump(VyrKroOutput::GetOut());
    } else {
      VyrKroOutput::GetOut() << "pas de journal aremplir ";
    }
  }
  if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_HybOperator_GetResultGetSlim)) {
    EventuallyCallRattrapJournal();
    FinalTreatmentOnTargetBody();
    DeclareTargetBodyAsResult();
  }
  return 0;
}

void VyrHybAssembleShell::RunSteps() {
  // MakeHybTopo copies the first pass result if there is one, so the first pass has to come before
  // it. CheckLocalJoin needs the edge copies and must mark the edges that take no part before
  // CheckHybTopo asks which ones are active.
  MakeJoinFirstPass();
  MakeHybTopo();
  CheckLocalJoin();
  CheckHybTopo();
  // The shell joins the working body before the merges start, so that EmptyWorkingBody finds and
  // removes it if a later step throws.
  if (VyrBody* body = GetWorkingBodyOp()) {
    resultShell_ = body->CreateShell();
    body->AddDomain(resultShell_);
  }
  MergeVertices();
  // Changed this late because RunFirstPass hands the caller's value to its delegate and
  // MergeVertices still runs under it.
  SetKeepSmallEdges(0);
  MakeMergesAroundVx();
  LinkRemainingFaces();
  MergeBorders();
  CheckResultingHybTopo();
  MakeTopology();
  MakeDomains();
  MakeReport();
  ListMergedEdges();
  if (IsDumpActive()) VyrKroOutput::GetOut() << "\nVyrHybAssembleShell::MakeSimplifyEcrvs\n";
  if (VyrFatEdgeFixed(GetSoftwareConfiguration(), 1) == 1 && GetTargetBody()) {
    GetTopoOperator()->SimplifyECrvs(mergedEdges_, GetTargetBody(), 0);
  }
  MakeSimplify();
  MakeConvexity();
  // A join that runs as the first pass of another one leaves the lower domains to that outer join.
  if (!GetFirstPassIsRunningStatus() && GetTargetBody()) AddLowerDomains(*GetTargetBody());
}

// Takes the first domain until none is left, detaching it before it is removed from the factory.
// The shell of the result is one of these domains, hence the reset of its pointer at the end.
void VyrHybAssembleShell::EmptyWorkingBody() {
  VyrBody* const body = GetWorkingBodyOp();
  while (body && body->GetNbDomains()) {
    VyrDomain* const domain = body->GetDomain(1);
    body->RemoveDomain(domain);
    GetFactory()->Remove(domain);
  }
  resultShell_ = nullptr;
}

// Lists that merely point to copies are emptied before the chains that own them. Made geometry
// goes from newest to oldest, so that an object used by a later one can be free when its turn
// comes; what is still used or already deleted is just forgotten. A second call finds everything
// empty and does nothing.
void VyrHybAssembleShell::DeleteHybTopo() {
  faces_.RemoveAll();
  isolatedFaces_.RemoveAll();
  facesWithRepeatedVertex_.clear();
  faceChain_.clear();
  edgeChain_.clear();
  vertexChain_.clear();
  for (; !made_.empty(); made_.pop_back()) {
    VyrGeometry* const made = made_.back().get();
    if (!made->IsDeleted() && !made->IsUsed()) GetFactory()->Remove(made);
  }
}

void VyrHybAssembleShell::KeepMade(VyrGeometry* made) {
  if (made) made_.emplace_back(made);
}

// True both in a join that runs as a first pass and in the outer join that starts one. The second
// half repeats the condition in MakeJoinFirstPass, and the two must stay the same.
bool VyrHybAssembleShell::IsFirstPassContext() {
  return GetFirstPassIsRunningStatus() == 1 ||
         (GetFirstPassMode() && GetTolerance() > resolution_ && !GetCellsToMergeMode());
}

// Two passes share the progress of one. With the values 2 and 4, each of two passes adds 2 where a
// single run adds 4.
void VyrHybAssembleShell::Advance(int inFirstPass, int otherwise) {
  VyrExtHybAssemble::Advance(IsFirstPassContext() ? inFirstPass : otherwise);
}

// ---- Questions

bool VyrHybAssembleShell::IsWithNewAlgoFirstStep() {
  // A negative value means that the level has not been asked yet; afterwards the answer is kept.
  if (newFirstStep_ < 0) {
    newFirstStep_ =
        VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Join_SharedCells_CorrectionShellAndJournal);
  }
  return newFirstStep_;
}

bool VyrHybAssembleShell::IsWithWarningOnMergeVertices() {
  if (warnsOnMergedVertices_ < 0) {
    warnsOnMergedVertices_ = VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Join_WarningOnSharedCells);
  }
  return warnsOnMergedVertices_;
}

VyrFace* VyrHybAssembleShell::GetCurrentFace(const VyrHybFace* face) {
  if (VyrIsMissing({face})) return nullptr;
  VyrCell* const cell = face->GetOriginalCell();
  VyrListPtrVyrGeometry images;
  // The first pass may have replaced the face, so the journal is asked for its last images. No
  // image means that the face itself still stands; several images, or one that is missing or no
  // face, give null, which callers must expect.
  if (IsWithNewAlgoFirstStep() && firstPassDone_ && GetReport()) GetReport()->FindLasts(cell, images);
  if (!images.Size()) return static_cast<VyrFace*>(cell);
  VyrFace* const image = images.Size() == 1 ? VyrAs<VyrFace>(images[1]) : nullptr;
  return VyrIsMissing({image}) ? nullptr : image;
}

VyrBody* VyrHybAssembleShell::GetAllMergedEdges() {
  VyrExtHybAssemble::GetAllMergedEdges();
  if (IsDumpActive()) VyrKroOutput::GetOut() << "VyrHybAssembleShell::GetAllMergedEdges";
  if (!mergedEdges_.Size()) return nullptr;
  return MakeBodyOfSeparateCells(mergedEdges_);
}

// ---- Bodies and reports

void VyrHybAssembleShell::ThrowAutoIntersection(VyrBody* faces) {
  VyrListPtrVyrBody places;
  // The checker looks for the places where the faces cross, so that the diagnosis can show them
  // beside the faces. Without a body both lists stay empty.
  if (faces) {
    VyrTopData data(GetSoftwareConfiguration());
    const std::unique_ptr<VyrFaceBoundaryIntersectionChecker> checker(
        VyrCreateFaceBoundaryIntersectionChecker(GetFactory(), &data, faces));
    checker->SetDiagnosisMode(1);
    checker->SetTopologicalResultMode(1);
    checker->Run();
    if (VyrBody* place = checker->GetResult()) places.Append(place);
  }
  constexpr const char* kKey = "TopOpIntHybOpInvalidAutoIntersectFace_ERR_7555";
  VyrListPtrVyrBody shown;
  if (faces) shown.Append(faces);
  VyrThrowDiagnosis(kKey, VyrMakeDiagnosis(kKey, shown, places));
}

// Takes the body over, so the caller must not use it afterwards. The first one becomes the
// suppress body; later ones hand their domains to it and are removed. Faces rejected in the first
// pass and in this one thus end up together.
void VyrHybAssembleShell::AddToSuppressBody(VyrBody* body) {
  if (!body) return;
  if (!suppressBody_) {
    suppressBody_ = body;
    return;
  }
  for (VyrDomain* const domain : VyrDomainsOf(body)) suppressBody_->AddDomain(domain);
  GetFactory()->Remove(body);
}

void VyrHybAssembleShell::SuppressInListFace(VyrHybFace* face) {
  faces_.Remove(face);
  if (!IsDumpLongActive()) return;
  VyrKroOutput::GetOut() << "\n SuppressInListFace : HFace = " << face->GetNumber() << "(" << face->GetTag() << ")";
}

void VyrHybAssembleShell::ReportFace(const VyrHybFace* face, short current) {
  VyrKroJournalList* const journal = GetReport();
  if (!face || !journal) return;
  for (int i = 1; i <= face->GetNbEdges(); ++i) {
    const VyrHybEdge* const edge = face->GetEdge(i);
    VyrCell* const cell = edge->GetOriginalCell();
    if (!cell) continue;
    // No other face uses the edge, so it disappears with this one. The count is right only while
    // the face is not yet discarded.
    if (edge->GetNbFaces() == 1) {
      journal->ReportDeletion({cell});
      continue;
    }
    // The edge stays in other faces and becomes their border: that of an input where the first pass has merged it.
    if (!firstPassEdges_.contains(cell)) ReportCreationOnElem(face->GetOriginalCell(), cell, nullptr);
  }
  if (VyrCell* cell = current ? face->GetCell() : face->GetOriginalCell()) journal->ReportDeletion({cell});
}

void VyrHybAssembleShell::Dump() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << "=========== Dump VyrHybAssembleShell ==============";
  for (VyrHybCell* face : faces_) face->Dump();
  out << "===========    END  Dump VyrHybAssembleShell   ==============";
}

/*
 * Trims two shells against each other and joins the kept sides into one result. An attempt indexes
 * the input faces, tries a fast update, and otherwise cuts copies of the shells along a wire,
 * places their faces on sides and builds the body from the chosen cells and senses. Cut, Select
 * and the checks after them share the duplicated cutting wire and must run in that order. For
 * closed bodies a doubtful result is judged by its matter, and a refused attempt can be followed
 * by one with another operator. Polyhedral shells take a route of their own.
 */
#include "VyrHybTrimShell.h"

#include <set>
#include <string_view>

#include "NewTopoProtectedUtilities.h"
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCellCrossings.h"
#include "VyrCellsOf.h"
#include "VyrCheckerBody.h"
#include "VyrClosedTrim.h"
#include "VyrCreateTopTrim.h"
#include "VyrCutErrors.h"
#include "VyrDomainBorders.h"
#include "VyrDomainCuts.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceOrder.h"
#include "VyrGeoFactory.h"
#include "VyrHasMatterOfTrim.h"
#include "VyrHashTable.h"
#include "VyrHostedRun.h"
#include "VyrHybErrors.h"
#include "VyrHybTrim.h"
#include "VyrHybTrimContextForFastRunImpl.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathBox.h"
#include "VyrOperatorIds.h"
#include "VyrOperatorRecord.h"
#include "VyrPolyCutOper.h"
#include "VyrShell.h"
#include "VyrSideBySide.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrSmartifyBody.h"
#include "VyrStaysNear.h"
#include "VyrTolerance.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCutting.h"
#include "VyrTopJournalTools.h"

// Both sides stay 0 here: the cells to keep or remove decide instead, so that mode is switched on.
VyrHybTrimShell::VyrHybTrimShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1, VyrBody* body2,
                                 VyrBody* cuttingBody)
    : VyrHybTrimShell(factory, topData, body1, 0, body2, 0, cuttingBody) {
  SetKeepRemoveActive(1);
}

VyrHybTrimShell::VyrHybTrimShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1, short side1,
                                 VyrBody* body2, short side2, VyrBody* cuttingBody)
    : VyrExtHybTrim(factory, topData, body1, side1, body2, side2, cuttingBody, nullptr) {
  SetOperatorId(VyrOperatorId_TrimShell.c_str());
  // The run takes it from the caller's one.
  cuttingBody_ = nullptr;
}

VyrHybTrimShell::~VyrHybTrimShell() = default;

const VyrString* VyrHybTrimShell::GetOperatorId() {
  return &VyrOperatorId_TrimShell;
}

VyrHybTrimContextForFastRun* VyrHybTrimShell::GetNoCreateHybTrimContextForFastRun() {
  return static_cast<VyrHybTrimContextForFastRun*>(GetContextForFastRun());
}

// Later calls return the stored context. Creating one changes the run, too: RunOperator then makes
// a single attempt and does not judge its result.
VyrHybTrimContextForFastRun* VyrHybTrimShell::GetOrCreateHybTrimContextForFastRun() {
  if (!GetContextForFastRun()) {
    const auto context = VyrRef<VyrHybTrimContextForFastRunImpl>::Adopt(
        new VyrHybTrimContextForFastRunImpl(new VyrHybTrimShellContextForFastRunExt, GetTopOperator()));
    SetContextForFastRun(context.get());
  }
  return GetNoCreateHybTrimContextForFastRun();
}

// Takes over the pointer. RunOnce puts an operator of its own in this place when an attempt
// starts.
void VyrHybTrimShell::SetFaceOrderOperator(VyrFaceOrder* faceOrder) {
  faceOrder_.reset(faceOrder);
}

// Gives the shells that the cut really works on: the duplicator's image where there is a
// duplicator, else the shell itself. Operand 1 stands for the working copy and not for the
// caller's body, and a number other than 1 or 2 adds nothing. Shells without an image are left
// out, so the list may be shorter than the body's own.
void VyrHybTrimShell::RetrieveShellsConsideringDuplication(short operand, VyrListPtrVyrShell& shells) {
  const VyrBody* const body = operand == 1 ? body1ToCutCopy_ : operand == 2 ? body2ToCut_ : nullptr;
  if (VyrIsMissing({body})) return;
  for (VyrShell* const shell : GetShells(GetNearPart(const_cast<VyrBody*>(body)))) {
    VyrDomain* const copy =
        operandesDuplicator_ ? operandesDuplicator_->GetImage(static_cast<VyrDomain*>(shell)) : shell;
    if (!VyrIsMissing({copy})) shells.Append(static_cast<VyrShell*>(copy));
  }
}

// ---- Run

void VyrHybTrimShell::AlignTool(std::optional<VyrAlignedTool>& aligned, VyrKroJournalList* journal) {
  // What the caller has drawn or chosen lies on the bodies as they are.
  if (!userCuttingBody_ && !IsKeepRemoveActive()) {
    // The optional belongs to the caller, so the aligned tool lasts as long as the cut and does
    // not end with this call.
    aligned.emplace(body2ToCut_, *body1ToCut_, journal, attempt_.aside);
  }
}

// Prepares a further attempt on the same bodies. The sides come from askedSides_, because the
// current ones may have been halved by DrawCuttingWire, and they are set after the options so that
// they are what stands. The operator returned is the front one, which has been given the new trim.
std::unique_ptr<VyrTopOperator> VyrHybTrimShell::MakeAnother(VyrTopData& data) const {
  auto* const another = new VyrHybTrimShell(GetFactory(), &data, body1ToCut_, 0, body2ToCut_, 0, nullptr);
  std::unique_ptr<VyrTopOperator> front(VyrNewHybTrim(GetFactory(), &data, another));
  another->TakeOptionsOf(*this);
  another->SetSideToKeep1(askedSides_[0]);
  another->SetSideToKeep2(askedSides_[1]);
  return front;
}

namespace {
// A null body passes, so a run that stored no result is not refused for that reason.
bool IsSound(VyrBody* body) {
  if (!body) return true;
  VyrCheckerBody checker(body->GetFactory(), nullptr, body, nullptr);
  checker.Run();
  return checker.GetLogicalResult();
}

// Looks at faces of different shells only, as slots in one tool are: within a shell it would take longer than the cut.
// Those that lie on each other may count, too.
bool DoShellsCross(const VyrBody* body, bool orTouch = true) try {
  if (!body || body->GetNbDomains() < 2 || body->IsPolyhedral()) return false;
  std::vector<std::pair<VyrFace*, const VyrDomain*>> faces;
  std::vector<VyrMathBox> boxes;
  for (const VyrDomain* const shell : VyrDomainsOf(body)) {
    if (shell->GetDimension() != 2) continue;
    for (int i = 1; i <= shell->GetNbCells(); ++i) {
      faces.emplace_back(static_cast<VyrFace*>(shell->GetCell(i)), shell);
      faces.back().first->GetBoundingBox(boxes.emplace_back());
    }
  }
  // Boxes and faces were filled in step, so an index found in the tree is also the index of the
  // face.
  const VyrBoxTree tree(boxes);
  VyrSideBySide views;
  for (int i = 0; i < static_cast<int>(faces.size()); ++i) {
    const auto& [face, shell] = faces[i];
    for (const int near : tree.Find(boxes[i])) {
      const auto& [other, otherShell] = faces[near];
      // Takes each pair once and leaves out the face itself: if faces 0 and 3 lie near each other,
      // the test is made for i = 0 and near = 3, and not again for i = 3.
      if (near <= i || otherShell == shell) continue;
      // When touching does not count, a face that stays within its own resolution of the other's
      // surface is passed over before the crossing test, which would otherwise report it.
      if (!orTouch && VyrStaysNear(*face, *other->GetSurface(), face->GetTolerance().GetResolution())) continue;
      if (VyrDoFacesCross(face, other, &views)) return true;
    }
  }
  return false;
} catch (const VyrError&) {
  // An error in the search counts as no crossing, so that this diagnosis does not put an error of
  // its own in place of the run's outcome.
  return false;
}

// The tests go from cheap to costly: a body with one domain is done at once, and faces are
// compared only if the body is closed.
bool OverlapsItself(const VyrBody& body) {
  return body.GetNbDomains() > 1 && VyrClosedTrim::AreClosed(body, body) && DoShellsCross(&body, false);
}
}  // namespace

int VyrHybTrimShell::RunOperator() try {
  RefuseAfterRun();
  if (!body1ToCut_ || !body1ToCutCopy_ || !body2ToCut_) throw VyrUnexpectedHybInput("a body is missing");
  // A wire or cells chosen by the caller, or a context for the fast run, allow one attempt, and
  // its result is taken without being judged.
  if (userCuttingBody_ || IsKeepRemoveActive() || GetContextForFastRun()) return RunOnce();
  // Of closed bodies a result can be judged. With an open one any cut will do, and shells that overlap cross in it.
  if (!VyrClosedTrim::AreClosed(*body1ToCut_, *body2ToCut_)) {
    const int answer = RunOnce();
    // The checker goes over the whole result, so it comes last and runs only when the shells of an
    // input are found to cross.
    if ((OverlapsItself(*body1ToCut_) || OverlapsItself(*body2ToCut_)) && !IsSound(GetStoredResult())) {
      throw VyrInvalidPosition(kVyrCrossedBody);
    }
    return answer;
  }
  const auto run = [this] {
    const int answer = RunOnce();
    // Of later attempts more are wrong.
    if (attempt_.isFirst && !isDoubtful_) return answer;
    // A first attempt gets here only when it was doubtful, and then its matter alone is judged. A
    // later one must pass the body checker as well. The asked sides are used because the current
    // ones may have changed during the cut. Throwing instead of returning marks the attempt as
    // refused.
    VyrBody* const made = GetStoredResult();
    if (!VyrHasMatterOfTrim(made, *body1ToCut_, askedSides_[0], *body2ToCut_, askedSides_[1]) ||
        (!attempt_.isFirst && !IsSound(made))) {
      throw VyrInvalidPosition(kVyrOpenSide);
    }
    return answer;
  };
  return RunAgainWhenRefused(run, [this](VyrTopData& data) { return MakeAnother(data); });
} catch (VyrTopOpInError& refusal) {
  // The kind of refusal is told by its message id, which a throwaway object supplies. Only the
  // first attempt looks for crossing shells, so further ones do not repeat that search. The error
  // is caught by reference and thrown on with a bare throw, so the changed parameter travels with
  // it.
  const bool isOfCut = std::string_view(refusal.GetMsgId()) == VyrInvalidPosition(nullptr).GetMsgId();
  if (attempt_.isFirst && isOfCut && (DoShellsCross(body1ToCut_) || DoShellsCross(body2ToCut_))) {
    refusal.SetNLSParameters(1, kVyrCrossedBody);
  }
  throw;
}

// Makes one attempt, from indexing the inputs to the sorted result. The asked sides are saved
// before DrawCuttingWire can change them, and a successful fast run ends the attempt before a tool
// is aligned or a wire drawn.
int VyrHybTrimShell::RunOnce() {
  const VyrListPtrVyrBody inputs{body1ToCut_, body2ToCut_};
  faceOrder_ = std::make_unique<VyrFaceOrder>(GetSoftwareConfiguration());
  for (VyrBody* const body : inputs) faceOrder_->AddInputBody(body);
  faceOrder_->Run_IndexingOfInputs();
  askedSides_ = {GetSideToKeep1(), GetSideToKeep2()};
  if (RunFast()) return 0;
  std::optional<VyrAlignedTool> aligned;
  AlignTool(aligned, GetReport());
  if (!cuttingBody_) DrawCuttingWire();
  const auto steps = [this] {
    CollectTangentDesignFaces(cuttingBody_, body1ToCutCopy_, body2ToCut_);
    Cut();
    const Choices choices = Select();
    CheckUncutCrossings(choices);
    BuildResult(choices);
    // DrawCuttingWire sets this flag, so the cutting edges are reported here only when the wire
    // was not drawn by this operator.
    if (!ownsCuttingBody_) MakeReport();
    if (VyrFatEdgeFixed(GetSoftwareConfiguration())) MakeSimplifEcrvs();
    MakeSimplify();
  };
  // Sorting works on the target body as built; sharing may put another body in its place and
  // therefore comes second.
  const auto finish = [&] {
    SortFaces();
    ShareInputFaces(inputs);
  };
  return RunCut({.inputs = inputs, .steps = steps, .finish = finish});
}

// Completes the operator that RunOnce gave the inputs to. The journal and the output body exist
// only after the cut, and both must be set before it runs.
void VyrHybTrimShell::SortFaces() {
  faceOrder_->SetJournal(GetInternalReport());
  faceOrder_->SetOutputBody(GetTargetBody());
  faceOrder_->Run();
}

// Updates from the context instead of cutting again. False asks for the full cut: there is no
// context, it is ruled out, it gives no journal, or its cells build no result. After true the body
// is finished and RunOnce returns at once.
bool VyrHybTrimShell::RunFast() {
  VyrContextForFastRun* const front = GetContextForFastRun();
  if (!front) return false;
  auto& context = static_cast<VyrHybTrimShellContextForFastRunExt&>(*front->GetExtensible());
  // The next line reads this status, so shells that share cells leave by the same way as a context
  // that was ruled out before.
  if (body1ToCutCopy_ != body1ToCut_) context.SetFastRunStatusImpossible("The shells share cells.");
  if (context.GetStatus() == VyrFastRunImpossible) return false;
  Choice choice;
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(context.RunFastUpdate(choice.cells, choice.senses));
  if (!journal) return false;
  try {
    BuildTargetDomains(choice);
  } catch (const VyrError&) {
    // Domains built before the error are taken off again, so that the full cut starts with an
    // empty target. The first one is removed each time, as the count shrinks with every step.
    VyrBody* const body = GetTargetBody();
    while (body->GetNbDomains() > 0) body->RemoveDomain(body->GetDomain(1), 1);
    context.SetFastRunStatusImpossible("The faces make no result.");
    return false;
  }
  // The journal goes in only once the domains stand; a failed update thus leaves no records in the
  // report.
  if (GetReport()) GetReport()->InsertJournal(journal.get());
  RemoveWorkingCopies();
  // This way does not pass through RunCut, so the copies, the journal and the finishing are seen
  // to here.
  CorrectInternalJournal({body1ToCut_, body2ToCut_}, [&] { SortFaces(); });
  FinishCut();
  return true;
}

// Puts back the sides the caller asked for before the context is saved, since drawing the wire may
// have halved them.
void VyrHybTrimShell::FinishCut() {
  if (VyrContextForFastRun* const front = GetContextForFastRun()) {
    SetSideToKeep1(askedSides_[0]);
    SetSideToKeep2(askedSides_[1]);
    auto& context = static_cast<VyrHybTrimShellContextForFastRunExt&>(*front->GetExtensible());
    context.TransferFastRunAttributeToResult();
    context.EventuallySaveForYrk();
  }
  VyrExtHybTrim::FinishCut();
}

// Errors are those of the step that finds the wire; the run can then be tried again with other options.
void VyrHybTrimShell::DrawCuttingWire() {
  // A side of magnitude 2 asks to drop what both shells have in common, and its sign still tells
  // the side. If either side does so, the wire is drawn in mode 2, otherwise in mode 1.
  constexpr short kWithoutCommon = 2;
  const auto dropsCommon = [](short side) { return std::abs(side) == kWithoutCommon; };
  VyrTopData data(GetSoftwareConfiguration(), GetReport());
  Doubts doubts(*this);
  cuttingBody_ =
      VyrHybTrimShellInitial(GetFactory(), &data, body1ToCutCopy_, body2ToCut_, GetExtrapolHybMode(), userCuttingBody_,
                             doubts.found, dropsCommon(GetSideToKeep1()) || dropsCommon(GetSideToKeep2()) ? 2 : 1);
  ownsCuttingBody_ = true;
  SetErrorBody(cuttingBody_);
  // The wire has taken this wish into account, so the later steps get plain sides: 2 becomes 1 and
  // -2 becomes -1, while 1, -1 and 0 stay as they are. Halving must wait until the wire is drawn,
  // because the mode is read from the same values.
  if (dropsCommon(GetSideToKeep1())) SetSideToKeep1(GetSideToKeep1() / 2);
  if (dropsCommon(GetSideToKeep2())) SetSideToKeep2(GetSideToKeep2() / 2);
}

// Cuts copies along a duplicate of the wire. Far faces are left out before the shells are
// duplicated, so they are not copied for nothing; Select joins them again.
void VyrHybTrimShell::Cut() {
  SmartDuplicateCutting(cuttingBody_);
  if (VyrIsMissing({duplicatedCuttingBody_})) throw VyrUnexpectedHybInput("there is nothing to cut with");
  for (VyrBody* const body : {body1ToCutCopy_, body2ToCut_}) ActivateCuttings(body);
  LeaveOutFarFaces({body1ToCutCopy_, body2ToCut_});
  SmartDuplicateOperandes(GetNearPart(body1ToCutCopy_), GetNearPart(body2ToCut_));
  for (VyrBody* const body : {body1ToCutCopy_, body2ToCut_}) {
    for (VyrShell* const shell : GetShells(GetNearPart(body))) MakeDisconnection(body, shell);
  }
}

// Turns the disconnected copies into one choice for each operand, index 0 being the first. The
// copies are cleaned only after both operands have been separated. Far faces join after that, and
// before the criteria for kept and removed cells are applied, so those see the complete lists.
VyrHybTrimShell::Choices VyrHybTrimShell::Select() {
  Choices choices;
  if (IsKeepRemoveActive()) {
    SeparateByCells(choices);
  } else {
    choices = PlaceAndSelect();
  }
  // The section of open shells may end inside them unless it was carried on.
  const bool mustPart = !IsKeepRemoveActive() && (GetExtrapolHybMode() == TANGENT_DIRECTION ||
                                                  VyrClosedTrim::AreClosed(*body1ToCutCopy_, *body2ToCut_));
  for (const short operand : {1, 2}) {
    for (VyrShell* const copy : GetCopies(operand)) {
      VyrHostedRun::Ask();
      if (mustPart) RequireSides(copy);
      GetTopoOperator()->CleanDisconnectInfo(copy, 0, 0);
    }
  }
  VyrTopCutting::DesactivateCutting(duplicatedCuttingBody_);
  for (VyrBody* const body : {body1ToCutCopy_, body2ToCut_}) GetTopoOperator()->RecalculateTouched(body);
  JoinFarFaces(body1ToCutCopy_, choices[0]);
  JoinFarFaces(body2ToCut_, choices[1]);
  closedTrim_.reset();
  for (const int operand : {1, 2}) {
    Choice& choice = choices[operand - 1];
    if (IsKeepRemoveActive()) SelectWithKeepRemoveCriteria(operand, choice.cells, choice.senses);
  }
  return choices;
}

VyrListPtrVyrShell VyrHybTrimShell::GetCopies(short operand) {
  VyrListPtrVyrShell copies;
  RetrieveShellsConsideringDuplication(operand, copies);
  return copies;
}

void VyrHybTrimShell::SeparateByCells(Choices& choices) {
  for (const short operand : {1, 2}) {
    Choice& choice = choices[operand - 1];
    for (VyrShell* const shell : GetCopies(operand)) {
      SeparateDomainsWithKeepRemove(shell, operand, choice.cells, choice.senses);
    }
  }
}

// What both have in common comes from the first one.
VyrHybTrimShell::Choices VyrHybTrimShell::PlaceAndSelect() {
  // Places the faces of both operands before it selects from either, because the closed trim looks
  // at both lists of shells together. Seeds that cannot be selected at once are put off to the
  // end.
  VyrBody* const reference = GetWirePositionningMode() ? duplicatedCuttingBody_ : nullptr;
  // The journals of others are corrected in the end.
  const bool reports = !ownsCuttingBody_ ||
                       !VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_TrimShell_NullJournalForIntersect);
  const std::array<VyrListPtrVyrShell, 2> shells{GetCopies(1), GetCopies(2)};
  int faces = 0;
  for (const VyrListPtrVyrShell& ofOperand : shells) {
    for (const VyrShell* const shell : ofOperand) faces += shell->GetNbCells();
  }
  // Sized for both operands together: shells with 6 and 4 faces need room for 10. It is needed
  // from the positioning until the deferred faces are done.
  CreateInitialFlattenedFacesTable(faces);
  for (const int i : {0, 1}) {
    PlaceAgainstAllBut(i == 0 ? body1ToCutCopy_ : body2ToCut_);
    for (VyrShell* const shell : shells[i]) {
      FinalizePositioningOfShell(shell, reference);
    }
  }
  PlaceAgainstAllBut(nullptr);
  const std::array<short, 2> sides{GetSideToKeep1(), GetSideToKeep2()};
  closedTrim_ =
      std::make_unique<VyrClosedTrim>(body1ToCutCopy_, body2ToCut_, sides[0], sides[1], GetKeepConfusion() != 0);
  // Faces that still have no side refuse the run here, before a single cell has been selected.
  if (!closedTrim_->PlaceRest(shells[0], shells[1])) RefuseSides();
  // Common faces placed in this way make the result doubtful, and RunOperator then judges even a
  // first attempt.
  isDoubtful_ = closedTrim_->HasPlacedCommon();
  Choices choices;
  std::array<Deferred, 2> deferred;
  for (const int i : {0, 1}) {
    for (VyrShell* const shell : shells[i]) {
      // One call may put off no seed, one or several. The loop below gives each new seed the shell
      // it came from: if there were 2 seeds and 3 are added, the list of shells grows from 2 to 5,
      // and all three new entries name this shell.
      SelectShell(shell, sides[i], i == 0, choices[i].cells, choices[i].senses, deferred[i].seeds, deferred[i].packs,
                  reports);
      while (deferred[i].shells.Size() < deferred[i].seeds.Size()) deferred[i].shells.Append(shell);
    }
  }
  for (const int i : {0, 1}) SelectDeferred(deferred[i], choices[i]);
  RemoveInitialFlattenedFacesTable();
  return choices;
}

// From PlaceAndSelect until Select resets it, closedTrim_ decides about common faces; at other
// times the base class does.
bool VyrHybTrimShell::KeepsCommon(short sense) const {
  return closedTrim_ ? closedTrim_->KeepsCommon(sense) : VyrExtHybTrim::KeepsCommon(sense);
}

// Widens each seed to the faces that propagation reaches from it and takes them all. Seeds, shells
// and packs run in parallel, so entry i of one belongs to entry i of the others. These lists count
// from 1, the returned array from 0.
void VyrHybTrimShell::SelectDeferred(const Deferred& deferred, Choice& choice) {
  for (int i = 1; i <= deferred.seeds.Size(); ++i) {
    int count = 0;
    short position = 0;
    // The array is allocated for the caller and has to be released with std::free, not with
    // delete.
    VyrFace** const pack =
        GetTopoOperator()->GetPropagationResult(static_cast<VyrFace*>(deferred.seeds[i]), count, &position);
    for (int k = 0; k < count; ++k) {
      // Set anew for each face, so the sense of the one before cannot carry over.
      short sense = 1;
      deferred.shells[i]->GetPosition(pack[k], &sense);
      choice.cells.Append(pack[k]);
      choice.senses.Append(sense);
      StoreCell(pack[k], position, deferred.packs[i]);
    }
    std::free(pack);
  }
}

// Looks for cutting edges that have parted nothing. If kept faces of both operands still cross
// near such an edge, building the result would give a body that runs through itself, so the run is
// refused.
void VyrHybTrimShell::CheckUncutCrossings(const Choices& choices) {
  std::optional<VyrBoxTree> trees[2];  // once they are needed
  const auto findNear = [&](int side, const VyrMathBox& place) {
    if (!trees[side]) {
      std::vector<VyrMathBox> boxes;
      for (const VyrCell* const cell : choices[side].cells) cell->GetBoundingBox(boxes.emplace_back());
      trees[side].emplace(boxes);
    }
    return trees[side]->Find(place);
  };
  std::set<std::pair<int, int>> asked;  // several edges may lie near the same faces
  for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(duplicatedCuttingBody_)) {
    // An edge that bounds disconnected cells has done its part, and the faces near it need no
    // test.
    if (edge->GetNbBoundedCells(disconnectBody_) > 0) continue;
    VyrMathBox place;
    edge->GetBoundingBox(place);
    const std::vector<int> others = findNear(1, place);
    for (const int face : findNear(0, place)) {
      for (const int other : others) {
        if (!asked.emplace(face, other).second) continue;
        // The trees count boxes from 0 and the lists count cells from 1: box 0 belongs to cell 1.
        if (VyrDoFacesCross(static_cast<VyrFace*>(choices[0].cells[face + 1]),
                            static_cast<VyrFace*>(choices[1].cells[other + 1]))) {
          throw VyrInvalidPosition("the cut ends inside both shells and parts neither: make one of them larger");
        }
      }
    }
  }
}

// The borders of both operands go into one table first, because each cutting edge is reported
// against the two together.
void VyrHybTrimShell::MakeReport() {
  VyrListPtrVyrCell border;
  for (VyrBody* const body : {body1ToCutCopy_, body2ToCut_}) VyrTopDomainBoundingCells(body, border, 1);
  VyrCellHashTable inputBorder;
  inputBorder.Insert(border);
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(duplicatedCuttingBody_)) {
    ReportCuttingCell(edge, GetExternalReport(), &inputBorder);
  }
}

void VyrHybTrimShell::MakeSimplify() {
  if (!GetSimplifyMode()) return;
  // The version level decides where the edges come from: the journal's changed edges, or those
  // collected from the cut.
  const bool goesByJournal =
      VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_TrimShell_NewSimplificationAlgorithm);
  const VyrCellHashTable edges =
      goesByJournal ? VyrTopJournalTools(GetReport(), GetTargetBody()).GetChangedEdges() : CollectCellsToSimplify();
  // Leaving here also spares the inputs from being frozen when there is nothing to merge.
  if (!edges.Size()) return;
  // At its ends a merged face changes others that no cut has touched, and those are still the inputs' own: what is
  // frozen gives way to copies.
  for (VyrBody* const input : {body1ToCut_, body2ToCut_}) {
    if (!input->IsFrozen()) input->Freeze();
  }
  SimplifyTargetBody(edges);
}

bool VyrHybTrimShell::SharesUntouchedCells() {
  return VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_SmartificationFromInputs);
}

// Puts the inputs' own cells back where the result holds mere copies of them, and then moves the
// stored cells along.
void VyrHybTrimShell::ShareInputFaces(const VyrListPtrVyrBody& inputs) {
  if (!SharesUntouchedCells()) return;
  // Frozen cells are those of the inputs already.
  std::vector<std::pair<StoredCell*, VyrRef<VyrCell>>> copies;
  for (StoredCell& stored : separateCells_) {
    if (stored.cell->IsFrozen() || stored.cell->IsDeleted()) continue;
    VyrListPtrVyrGeometry firsts;
    // Origins are looked up before the sharing step, which updates this same journal. Only a copy
    // with exactly one origin can be exchanged: with none there is nothing to put in its place,
    // and with two it would be unclear which to take.
    GetInternalReport()->FindFirsts(stored.cell.get(), firsts, 1);
    if (firsts.Size() == 1) copies.emplace_back(&stored, static_cast<VyrCell*>(firsts[1]));
  }
  VyrBody* result = GetTargetBody();
  VyrSmartifyBody::SmartifyAfterOperationAndUpdateJournal(GetFactory(), GetSoftwareConfiguration(), result,
                                                          GetInternalReport(), inputs);
  SetTargetBody(result, 0);
  // Answers after the run speak of the faces that are there now.
  for (const auto& [stored, origin] : copies) {
    // The entry moves only if the copy has left the result and its origin has come in; otherwise
    // it already names the right cell.
    if (origin && !stored->cell->IsIn(result) && origin->IsIn(result)) stored->cell = origin;
  }
}

// ---- Polyhedral bodies

int VyrHybTrimShell::RunPolyOperator() {
  RefuseAfterRun();
  // Marked before the early returns, so the context is ruled out however this run ends.
  if (GetContextForFastRun()) GetContextForFastRun()->SetFastRunStatusImpossible("The shells are polyhedral.");
  const int side1 = GetPolySide(GetSideToKeep1()), side2 = GetPolySide(GetSideToKeep2());
  if (!body1ToCut_ || !body2ToCut_) return 1;
  // A side of 0 leaves nothing to cut, yet the run counts as done. A missing body gives the same
  // answer without that mark.
  if (!side1 || !side2) {
    SetRunDone(1);
    return 1;
  }
  // The polyhedral operator is not given the caller's wire. Two polyhedral shells are therefore
  // cut the exact way, and a mixed pair is refused.
  if (CountsForPolyhedral(userCuttingBody_)) {
    const bool areBoth = body1ToCut_->IsPolyhedral() && body2ToCut_->IsPolyhedral();
    return areBoth ? RunAsExact() : Refuse("along a given wire both shells must be polyhedral, or none of them");
  }
  // Declared outside the lambda, so that the aligned tool is still there while RunPolyCut works
  // with the operator made inside.
  std::optional<VyrAlignedTool> aligned;
  return RunPolyCut([&](VyrTopData& data) {
    AlignTool(aligned, data.GetJournal());
    // Each option is guarded, so a null from the factory is handed on to RunPolyCut as it is.
    std::unique_ptr<VyrPolyCutOper> poly(
        VyrCreatePolyTrimShellsTopOper(GetFactory(), &data, body1ToCut_, body2ToCut_, side1, side2));
    if (poly && IsKeepRemoveActive()) poly->SetSelectedCells(removeCells_, keepCells_);
    if (poly && GetExtrapolHybMode() != NO_EXTRAPOLATION) poly->SetExtrapolationMode(1);
    if (poly) poly->SetKeepConfusion(GetKeepConfusion());
    if (poly) poly->SetSimplifyMode(CountsForPolyhedral(GetSimplifyMode()));
    return poly;
  });
}

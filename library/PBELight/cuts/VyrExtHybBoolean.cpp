// How a cut runs. The cutting wire is what both bodies have in common, or is given (`CuttingWires.cpp` draws it). Its
// edges lie on the faces that they cut: the links that say so are active only during the run. Then, on working copies:
//   disconnect  the copy of each shell or wire falls apart along the cutting wire
//   separate    into packs, the connected cells between cuts. Each has a position against the other body: -1 where its
//               normals point to, 1 behind it, 0 on it (in confusion), 10 where nothing tells
//   select      packs of the wanted side stay, or those whose cells the caller has chosen
//   build       the cells that stay become the domains of the target body, a trim's with the sense of the first body
// What stays goes from step to step as a `Choice`. In the end the journal is made to lead from the cells of the inputs
// to those of the result, and the copies go. `RunCut` is the frame around all this; `RunOperator` of each kind hands it
// the steps of its own (`VyrHybSplitShell.cpp` is the plainest). A trim of closed bodies that is refused runs
// again in other ways (`VyrExtHybBooleanAgain.cpp`).
//
// The geometry is done in the kernel layer. `GetTopoOperator` gives its operator on bodies, which asks
// `VyrContactFinder` what two bodies have in common, parts domains by `VyrDisconnector` and places packs by
// `VyrPackSide`.
//
// An option is a member of `Options`, a line at the end of `kOptions`, which records it from the next version on, and a
// setter: in `VyrExtHybSplit` for splits, in `VyrExtHybTrim` for trims, here for what both share, though the records of
// splits leave that out. Hosts reach it by a forwarding line in `VyrHybSplit`, `VyrHybTrim` or `VyrHybBoolean`.

#include "VyrExtHybBoolean.h"

#include "NewTopoProtectedUtilities.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFarFaces.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrHybBoolean.h"
#include "VyrIsAtLevel.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroOutput.h"
#include "VyrKroStream.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrQuillonLightFactory.h"
#include "VyrReportedCells.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTagTable.h"
#include "VyrTopBooleanOperator.h"
#include "VyrVertex.h"

namespace {

// Stands at the head of each record. Reading accepts 1 up to this number and hands the number
// found to the reader of the options, so it has to grow when the table of options does.
constexpr short kRecordVersion = 1;

void RemoveFromItsFactory(VyrBody* body, VyrKroJournalList* journal = nullptr) {
  if (body && body->GetFactory()) body->GetFactory()->Remove(body, 1, journal);
}

// Null entries, which ReadCells can leave in the lists, are not written again. A record made from
// a replayed operator may thus hold fewer cells than the lists.
VyrListPtrVyrGeometry GetCellsToRecord(const VyrListPtrVyrCell& cells) {
  VyrListPtrVyrGeometry recorded;
  for (VyrCell* const cell : cells) {
    if (cell) recorded.Append(cell);
  }
  return recorded;
}

// What is no cell leaves a null entry.
void ReadCells(VyrKroStream& stream, VyrListPtrVyrCell& cells) {
  VyrListPtrVyrGeometry objects;
  stream.ReadLinkedObjects(objects);
  for (VyrGeometry* const object : objects) {
    VyrCell* const cell = VyrAs<VyrCell>(object);
    if (!cell) VyrKronull();
    cells.Append(cell);
  }
}

}  // namespace

// Writing and reading both go through this table, which keeps the two in step. The entries are
// member pointers, so they apply to whichever Options object is passed along with them.
const VyrOption<VyrExtHybBoolean::Options> VyrExtHybBoolean::kOptions[] = {{"", &Options::selectedCellsByLayDownMode},
                                                                           {"", &Options::wirePositionningMode},
                                                                           {"", &Options::keepRemoveActive},
                                                                           {"", &Options::extrapolMode},
                                                                           {"", &Options::tangentDesignMode},
                                                                           {"", &Options::isECSimplificationAuthorized},
                                                                           {"", &Options::keepConfusion},
                                                                           {"", &Options::sewingSelection}};

VyrExtHybBoolean::VyrExtHybBoolean(VyrGeoFactory* factory, VyrTopData* topData, VyrHybBoolean* front)
    : VyrExtHybOperatorImp(factory, topData, front) {}

// The duplicators go first, while the bodies that they copy into still exist, and the kernel
// operator lets go of its journal before bodies are removed.
VyrExtHybBoolean::~VyrExtHybBoolean() {
  CleanUp_1();
  CleanUp_2();
  operandesDuplicator_.reset();
  cuttingDuplicator_.reset();
  if (VyrTopBooleanOperator* const builder = GetTopoOperator()) builder->SetJournal(nullptr);
  for (VyrBody* const body : bodiesToRemove_) {
    if (!body || !body->GetFactory()) continue;
    // Clears the members that point to this body. Without it the removals at the end would touch a
    // body that is already gone.
    BodyWillBeDeleted(body);
    RemoveFromItsFactory(body);
  }
  for (VyrBody* const body : errorBodies_) RemoveFromItsFactory(body);
  RemoveFromItsFactory(duplicatedCuttingBody_);
  RemoveFromItsFactory(disconnectBody_);
}

int VyrExtHybBoolean::Run() {
  VyrKronull();
  return 0;
}

VyrExtKroReplay* VyrExtHybBoolean::IsRecordable(short& major, short& minor) {
  major = 1, minor = 2;
  return new VyrQuillonLightFactory;
}

void VyrExtHybBoolean::BodyWillBeDeleted(VyrBody* body) {
  // One body may be known under more than one of these names, so the loop goes through all three.
  for (VyrBody** const known : {&cuttingBody_, &duplicatedCuttingBody_, &disconnectBody_}) {
    if (*known == body) *known = nullptr;
  }
}

int VyrExtHybBoolean::CheckCellVsKeepRemove(VyrCell*) {
  return 1;
}

// The base does no lay-down: the cell comes back as it was given and the body is ignored.
VyrCell* VyrExtHybBoolean::GetCellVsKeepRemoveAndLayDown(VyrCell* cell, VyrBody*) {
  return cell;
}

// ---- Options

void VyrExtHybBoolean::SetExtrapolMode(int on) {
  RefuseAfterRun();
  options_.extrapolMode = on != 0;
}

void VyrExtHybBoolean::SetWirePositionningMode(int on) {
  RefuseAfterRun();
  options_.wirePositionningMode = on != 0;
}

void VyrExtHybBoolean::SetWarningOnTangentDesign(int on) {
  RefuseAfterRun();
  options_.tangentDesignMode = on != 0;
}

void VyrExtHybBoolean::SetIsECSimplificationAuthorized(short mode) {
  RefuseAfterRun();
  options_.isECSimplificationAuthorized = mode;
}

// How cells are chosen has to be settled before the first one is. A single cell in either list is
// enough to throw, as is a selection that was not switched on. CleanSelectedCells empties the
// lists and so lifts the first obstacle.
void VyrExtHybBoolean::RefuseSelection() const {
  if (!options_.keepRemoveActive || keepCells_.Size() || removeCells_.Size()) {
    throw VyrTopOpIntError("TopOpIntHybOpInvalidRunManagement_ERR_7551");
  }
  RefuseAfterRun();
}

void VyrExtHybBoolean::SetSelectedCellsByLayDownMode(int on) {
  RefuseSelection();
  options_.selectedCellsByLayDownMode = on != 0;
}

// Appends to the lists of the caller without clearing them, and leaves out null entries.
void VyrExtHybBoolean::GetSelectedCells(VyrListPtrVyrCell& cellsToRemove, VyrListPtrVyrCell& cellsToKeep) const {
  for (VyrCell* const cell : removeCells_) {
    if (cell) cellsToRemove.Append(cell);
  }
  for (VyrCell* const cell : keepCells_) {
    if (cell) cellsToKeep.Append(cell);
  }
}

// The choice by cells stays switched on; just the lists are emptied.
void VyrExtHybBoolean::CleanSelectedCells() {
  keepCells_.RemoveAll();
  removeCells_.RemoveAll();
}

// The order is that of ReadNonBodyInputs: version, the part of the base class, cells to keep,
// cells to remove, options. A change on one side needs the same change on the other, or every
// later value is read from the wrong place.
void VyrExtHybBoolean::WriteNonBodyInputs(VyrKroStream& stream) {
  stream.WriteShort(kRecordVersion);
  VyrExtHybOperatorImp::WriteNonBodyInputs(stream);
  // Linked objects are written between the opening and the closing of the factory, and read in the
  // same way.
  stream.OpenFactoryForWrite(GetFactory());
  stream.WriteLinkedObjects(GetCellsToRecord(keepCells_));
  stream.WriteLinkedObjects(GetCellsToRecord(removeCells_));
  VyrWriteOptions(stream, options_, kOptions);
  stream.CloseFactoryForWrite(GetFactory());
}

void VyrExtHybBoolean::ReadNonBodyInputs(VyrKroStream& stream) {
  short version = 0;
  stream.ReadShort(version);
  if (version < 1 || version > kRecordVersion) VyrKronull();
  VyrExtHybOperatorImp::ReadNonBodyInputs(stream);
  stream.OpenFactoryForRead(GetFactory());
  // Cells are appended, so an operator that already holds chosen cells would keep them beside
  // those of the record.
  ReadCells(stream, keepCells_);
  ReadCells(stream, removeCells_);
  VyrReadOptions(stream, options_, kOptions, version);
  stream.CloseFactoryForRead(GetFactory());
}

// ---- Separated cells

void VyrExtHybBoolean::StoreCell(VyrCell* cell, int side, int pack) {
  separateCells_.push_back({cell, kFreeOrientation, side, pack});
}

// For cells that the caller has chosen: they carry operand and choice, and their side says that no
// position was computed.
void VyrExtHybBoolean::StoreCell(VyrCell* cell, int orientation, int pack, int operand, KeepRemove choice) {
  separateCells_.push_back({cell, orientation, kNotPositioned, pack, operand, choice});
}

// Chosen cells have no position to doubt.
VyrListPtrVyrCell VyrExtHybBoolean::FindResultCells(int side) {
  VyrListPtrVyrCell cells;
  // Once there is a target body it is the one searched; before that, the stored result is.
  const VyrBody* const result = GetTargetBody() ? GetTargetBody() : GetStoredResult();
  if (options_.keepRemoveActive || !result) return cells;
  for (const StoredCell& stored : separateCells_) {
    // Stored cells may have been deleted by later steps or have been left out of the result. The
    // test for deletion comes first, so that a deleted cell is not asked where it lies.
    if (stored.side == side && !stored.cell->IsDeleted() && stored.cell->IsIn(result)) cells.Append(stored.cell.get());
  }
  return cells;
}

namespace {
// Returns how many cells were found, not the length of the list: two found cells appended to a
// list of three give 2, while the list holds five. The lines are printed whether or not dumps are
// active.
int AppendAndTell(const VyrListPtrVyrCell& found, const char* what, VyrListPtrVyrCell& cells) {
  for (VyrCell* const cell : found) {
    VyrKroOutput::GetOut() << "      ---> Cell(" << cell->GetPersistentTag() << ") " << what << "\n";
    cells.Append(cell);
  }
  return found.Size();
}
}  // namespace

int VyrExtHybBoolean::GetAmbiguousCells(VyrListPtrVyrCell& cells) {
  return AppendAndTell(FindResultCells(VyrSideUnknown), "has Ambiguous Positionning", cells);
}
// Does the same search as GetAmbiguousCells, but prints nothing and so can be called freely to
// count.
int VyrExtHybBoolean::GetNbAmbiguousCells() {
  return FindResultCells(VyrSideUnknown).Size();
}
int VyrExtHybBoolean::GetConfusionCells(VyrListPtrVyrCell& cells) {
  return AppendAndTell(FindResultCells(VyrSideOn), "has Confusion Positionning", cells);
}
int VyrExtHybBoolean::GetNbConfusionCells() {
  return FindResultCells(VyrSideOn).Size();
}
int VyrExtHybBoolean::GetTangentDesignCells(VyrListPtrVyrCell& cells) {
  return AppendAndTell(tangentDesignCells_, "is a Tangent Design", cells);
}

// Appends one list for each pack, in the order of pack numbers; a pack without living cells gets
// an empty list, so that positions still match numbers. The lists are allocated here and not freed
// here.
void VyrExtHybBoolean::GetCellPacks(VyrListPtrListPOfVyrCell& packs) {
  // Gives access by pack number even if the list of the caller was not empty at the start.
  std::vector<VyrListPtrVyrCell*> made;
  for (int i = 0; i < nbPacks_; ++i) packs.Append(made.emplace_back(new VyrListPtrVyrCell));
  for (const StoredCell& stored : separateCells_) {
    // Packs count from 1 and the vector from 0: with three packs, pack 3 goes to made[2], while 0
    // and 4 are passed over.
    const bool isThere = stored.pack >= 1 && stored.pack <= nbPacks_ && !stored.cell->IsDeleted();
    if (isThere) made[stored.pack - 1]->Append(stored.cell.get());
  }
}

// A linear search that gives the first match. The pointer leads into separateCells_, so it must
// not be kept across a call of StoreCell, which may move the elements.
const VyrExtHybBoolean::StoredCell* VyrExtHybBoolean::FindStored(const VyrCell* cell) const {
  const auto found = std::find_if(separateCells_.begin(), separateCells_.end(),
                                  [&](const StoredCell& stored) { return stored.cell.get() == cell; });
  return found == separateCells_.end() ? nullptr : &*found;
}

// Since packs count from 1, the 0 for an unknown cell cannot be mistaken for a pack.
int VyrExtHybBoolean::FindCorrespondingPackNumber(VyrCell* cell) const {
  const StoredCell* const stored = FindStored(cell);
  return stored ? stored->pack : 0;
}

// An unknown cell gives 0, which is also the side of a cell in confusion. Where the difference
// matters, ask FindCorrespondingPackNumber as well.
int VyrExtHybBoolean::FindCorrespondingSide(VyrCell* cell) const {
  const StoredCell* const stored = FindStored(cell);
  return stored ? stored->side : 0;
}

// ---- Working copies

void VyrExtHybBoolean::SetCurrentOperandeNumber(int operand) {
  if (operand == 1 || operand == 2) {
    currentOperandeNumber_ = operand;
  } else {
    VyrKroOutput::GetOut() << " ---> Invalid Operande Number = " << operand << "\n";
  }
}

VyrSmartBodyDuplicator* VyrExtHybBoolean::GetCurrentOpDuplicator() const {
  return currentOperandeNumber_ == 1   ? operande1Duplicator_.get()
         : currentOperandeNumber_ == 2 ? operande2Duplicator_.get()
                                       : nullptr;
}

// Takes ownership. A null leaves the present duplicator in place, and if the current number is
// neither 1 nor 2 the one passed in is destroyed on return.
void VyrExtHybBoolean::SetCurrentOpDuplicator(std::unique_ptr<VyrSmartBodyDuplicator> duplicator) {
  if (!duplicator) return;
  if (currentOperandeNumber_ == 1) operande1Duplicator_ = std::move(duplicator);
  if (currentOperandeNumber_ == 2) operande2Duplicator_ = std::move(duplicator);
}

// An operand without a report of its own writes to the internal one.
VyrKroJournalList* VyrExtHybBoolean::GetCurrentOpReport() const {
  const VyrKroJournalList* const own = currentOperandeNumber_ == 1   ? operande1Report_.get()
                                       : currentOperandeNumber_ == 2 ? operande2Report_.get()
                                                                     : nullptr;
  return own ? const_cast<VyrKroJournalList*>(own) : GetInternalReport();
}

int VyrExtHybBoolean::CheckCuttingBodyValidity(VyrBody* cuttingBody) {
  if (!cuttingBody) VyrKronull();
  return cuttingBody != nullptr;
}

// Operand 0 means that the copy belongs to no single operand, and no number is printed.
void VyrExtHybBoolean::DumpCopy(const char* title, VyrBody* copy, const char* name, int operand) {
  if (!IsDumpLongActive()) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << " --- " << title << " --- ";
  if (operand) out << operand;
  out << "\n       --> " << name << "\n";
  NewTopoProtectedUtilities::HomeMadeDump(copy);
}

// Creates the target body if the caller has none yet, and otherwise copies into the one given; in
// this way both operands can end up in one body. The duplicator is returned before its run, so
// that the caller can still add bodies or change settings.
std::unique_ptr<VyrSmartBodyDuplicator> VyrExtHybBoolean::MakeDuplicator(VyrBody* from, VyrBody*& into,
                                                                         VyrKroJournalList* journal) {
  VyrTopData data(GetSoftwareConfiguration(), journal);
  if (!into) into = GetFactory()->CreateBody();
  std::unique_ptr<VyrSmartBodyDuplicator> duplicator(into->CreateSmartDuplicator(from, &data));
  if (duplicator) {
    duplicator->TransferTouch(1);
  } else {
    VyrKronull();
  }
  return duplicator;
}

void VyrExtHybBoolean::SmartDuplicateCutting(VyrBody* cuttingBody) {
  if (!CheckCuttingBodyValidity(cuttingBody)) return;
  // The vertices have to be marked before the duplicator runs, as it passes such marks on.
  for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(cuttingBody)) vertex->Touch(cuttingBody);
  cuttingDuplicator_ = MakeDuplicator(cuttingBody, duplicatedCuttingBody_, GetReport());
  if (!cuttingDuplicator_) return;
  cuttingDuplicator_->Run();
  DumpCopy("Dump apres SmartDuplication du CuttingBody", duplicatedCuttingBody_, "_DuplicatedCuttingBody");
}

// Call SetCurrentOperandeNumber first: the number decides which journal the copy is written to and
// where the duplicator is kept. Calls for operands 1 and 2 fill the same working body.
void VyrExtHybBoolean::SmartDuplicateOperande(VyrBody* operand) {
  std::unique_ptr<VyrSmartBodyDuplicator> duplicator = MakeDuplicator(operand, disconnectBody_, GetCurrentOpReport());
  if (!duplicator) return;
  duplicator->Run();
  SetCurrentOpDuplicator(std::move(duplicator));
  DumpCopy("Dump apres SmartDuplication du Body Operande", disconnectBody_, "_DisconnectBody", currentOperandeNumber_);
  DumpOperandReport();
  WorkOnCopies();
}

// Copies both operands with one duplicator into one working body; second may be null. If a
// duplicator is there already, first is added to it instead of starting another.
void VyrExtHybBoolean::SmartDuplicateOperandes(VyrBody* first, VyrBody* second) {
  const bool reportsCellByCell = VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_LayDown_EqualDuplicated);
  if (operandesDuplicator_) {
    operandesDuplicator_->AddInitialBody(first);
  } else {
    // When ReportCopies is to tell the copies cell by cell, the duplicator gets no journal;
    // otherwise the same copies would be told twice.
    operandesDuplicator_ = MakeDuplicator(first, disconnectBody_, reportsCellByCell ? nullptr : GetReport());
  }
  if (!operandesDuplicator_) return;
  if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_SplitTrim_FullSmartDuplicate)) {
    operandesDuplicator_->SetFullDuplication(1);
    operandesDuplicator_->SetOptimizedInCaseOfNoTouch(SharesUntouchedCells());
  }
  if (second) operandesDuplicator_->AddInitialBody(second);
  operandesDuplicator_->Run();
  DumpCopy("Dump apres SmartDuplication des Bodies operandes", disconnectBody_, "_DisconnectBody");

  // Has to follow the run, because the images that it reports exist only then.
  if (reportsCellByCell && GetReport()) ReportCopies(first, second);
  WorkOnCopies();
}

void VyrExtHybBoolean::WorkOnCopies() {
  GetTopoOperator()->SetWorkingBody(disconnectBody_);
  PlaceAgainstAllBut(nullptr);
}

// Tells the kernel operator which bodies count as operands. With an input given, that one is left
// out; with null, all are passed and the last argument is true. Without operands the operator
// keeps what it had.
void VyrExtHybBoolean::PlaceAgainstAllBut(const VyrBody* input) {
  const VyrListPtrVyrBody all = GetOperands();
  if (!all.Size()) return;
  VyrListPtrVyrBody operands;
  for (VyrBody* const body : all) {
    if (body != input) operands.Append(body);
  }
  operands.Append(duplicatedCuttingBody_);
  operands.Append(disconnectBody_);
  // The copies of the cutting body and of the operands may not have been made yet, in which case
  // null was appended.
  operands.RemoveNulls();
  GetTopoOperator()->SetOperands(operands, !input);
}

// Faces are set aside if no cells are chosen, untouched cells may be shared and there is no
// context for a fast run. An operand from which nothing was left out gets no entry, and
// GetNearPart then returns it whole.
void VyrExtHybBoolean::LeaveOutFarFaces(const VyrListPtrVyrBody& operands) {
  if (IsKeepRemoveActive() || !SharesUntouchedCells() || GetContextForFastRun()) return;
  for (VyrBody* const operand : operands) {
    if (auto far = VyrFarFaces::LeaveOut(operand)) farFaces_[operand] = std::move(far);
  }
}

VyrBody* VyrExtHybBoolean::GetNearPart(VyrBody* operand) const {
  const auto far = farFaces_.find(operand);
  return far == farFaces_.end() ? operand : far->second->GetNearBody();
}

// Brings the faces set aside by LeaveOutFarFaces back into the choice, once packs have been placed
// and selected. It works from the stored packs and sides, so it needs separateCells_ and nbPacks_
// to be complete.
void VyrExtHybBoolean::JoinFarFaces(VyrBody* operand, Choice& choice) {
  const auto far = farFaces_.find(operand);
  if (far == farFaces_.end()) return;
  VyrObjectTable<int> packs;
  // Indexed by pack number, which starts at 1: three packs need the indices 0 to 3.
  std::vector<int> sides(nbPacks_ + 1);
  for (const StoredCell& stored : separateCells_) {
    packs[stored.cell.get()] = stored.pack;
    sides[stored.pack] = stored.side;
  }
  VyrRawCollint packsOfCells;
  // Runs parallel to the cells and senses of the choice: entry i of all three describes the same
  // cell.
  for (const VyrCell* const cell : choice.cells) packsOfCells.Append(packs.Get(cell));
  const auto findOrigin = [&](const VyrCell* cell) {
    VyrListPtrVyrGeometry origins;
    if (GetReport()) GetReport()->FindFirsts(const_cast<VyrCell*>(cell), origins);
    return VyrAs<VyrCell>(origins[1]);
  };
  const std::vector<VyrFarFaces::Piece> pieces =
      far->second->Join(choice.cells, choice.senses, packsOfCells, findOrigin);
  // The old choice may be emptied only now, as Join reads its lists.
  choice = {};
  for (const VyrFarFaces::Piece& piece : pieces) {
    choice.cells.Append(piece.cells);
    choice.senses.Append(piece.senses);
    // A far face takes the side and number of the pack that it joined, so that later questions
    // about packs or positions find it like any other cell.
    for (VyrCell* const face : piece.far) StoreCell(face, sides[piece.number], piece.number);
  }
  // The entry has served its purpose: a second call for this operand does nothing, and GetNearPart
  // returns the whole operand again.
  farFaces_.erase(far);
}

// The journal tells the fate of cells that a complete one must name. What lies inside names its copies: a piece of it
// may bound the result.
void VyrExtHybBoolean::ReportCopies(const VyrBody* first, const VyrBody* second) {
  const bool withInnerEdges =
      GetReportInternalEdges() &&
      VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Disconnect_ReportMoreInternalEdges2);
  VyrListPtrVyrCell copied;
  operandesDuplicator_->GetCopiedCells(copied);
  // Faces are told before edges and edges before vertices. The stable sort keeps the order of the
  // duplicator within a dimension, so the journal does not vary from run to run on that account.
  std::stable_sort(copied.begin(), copied.end(),
                   [](const VyrCell* a, const VyrCell* b) { return a->GetDimension() > b->GetDimension(); });
  for (VyrCell* const cell : copied) {
    const int dimension = cell->GetDimension();
    const auto isToldOf = [&](const VyrBody* body) { return body && VyrIsReportedCell(body, cell); };
    const auto isInside = [&](const VyrBody* body) {
      // Inside means of lower dimension than the body: in a shell, of dimension 2, an edge or a
      // vertex can be inside, but a face cannot.
      return body && dimension < body->GetDimension() && cell->IsIn(body);
    };
    // This test goes first, so a cell that is reported for one operand and inside the other counts
    // as modified. A cell that meets neither test leaves no entry.
    if (isToldOf(first) || isToldOf(second) || (withInnerEdges && dimension == 1)) {
      GetReport()->Report(VyrKroJournal::Modification, {cell}, {operandesDuplicator_->GetImage(cell)});
    } else if (isInside(first) || isInside(second)) {
      GetReport()->ReportCreation({cell}, operandesDuplicator_->GetImage(cell));
    }
  }
}

void VyrExtHybBoolean::CleanUp_1() {
  // The duplicator goes before the report, since it may have been made with that report as its
  // journal.
  operande1Duplicator_.reset();
  operande1Report_ = nullptr;
}

void VyrExtHybBoolean::CleanUp_2() {
  operande2Duplicator_.reset();
  operande2Report_ = nullptr;
}

// ---- Removal, errors

void VyrExtHybBoolean::RemoveBodies() {
  // Below this level the removals are written to the external journal; from it on they leave no
  // trace there.
  const bool reports = !VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_HybBoo_CorrectJournals);
  // The member is emptied before the first removal, so that the destructor finds none of these
  // bodies again.
  const VyrListPtrVyrBody bodies(bodiesToRemove_);
  bodiesToRemove_.RemoveAll();
  for (VyrBody* const body : bodies) {
    if (!body || !body->GetFactory()) continue;
    BodyWillBeDeleted(body);
    RemoveFromItsFactory(body, reports ? GetExternalReport() : nullptr);
  }
}

// Keeps a copy, so that the body shown with an error does not depend on what becomes of the
// original. The copy is not journaled. A null body adds nothing.
void VyrExtHybBoolean::SetErrorBody(VyrBody* body) {
  VyrBody* copy = nullptr;
  if (const auto duplicator = body ? MakeDuplicator(body, copy, nullptr) : nullptr) duplicator->Run();
  if (copy) errorBodies_.Append(copy);
}

void VyrExtHybBoolean::RemoveErrorBodies() {
  const VyrListPtrVyrBody bodies(errorBodies_);
  errorBodies_.RemoveAll();
  for (VyrBody* const body : bodies) {
    if (!body) continue;
    BodyWillBeDeleted(body);
    RemoveFromItsFactory(body);
  }
}

// Throws in every case. The three errors about chosen cells pass unchanged; for the others, the
// kept error bodies and the locations of earlier diagnoses are merged into one new diagnosis under
// the same key. As the parameter is taken by value, the changes do not reach the error object of
// the caller.
void VyrExtHybBoolean::ThrowWithErrorBodies(VyrTopOpInError located) {
  const std::string key = located.GetMsgId();
  // These show the chosen cells already.
  const bool isLocated = key == "TopOpInHybOpInvalidKeepRemoveInput_ERR_6606" ||
                         key == "TopOpInHybOpInvalidKeepRemoveConflict_ERR_6607" ||
                         key == "TopOpInHybOpInvalidKeepRemoveAmbiguous_ERR_6608";
  if (!isLocated) {
    VyrListPtr<VyrKroDiagnosis> known;
    located.GetDiagnosisList(known, 1);
    VyrListPtrVyrBody bodies, others;
    for (VyrBody* const body : errorBodies_) {
      if (body) bodies.Append(body);
    }
    for (const VyrKroDiagnosis* const diagnosis : known) diagnosis->GetLocation(bodies, others);
    // Bodies still in this list would be removed by the destructor while the thrown error points
    // to them.
    errorBodies_.RemoveAll();  // the reader's from now on
    const auto diagnosis = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis(key.c_str(), located.GetCatalogue()));
    diagnosis->SetLocation(bodies);
    located.SetDiagnosisList({diagnosis.get()});
  }
  throw located;
}

// ---- Flat faces

void VyrExtHybBoolean::CreateInitialFlattenedFacesTable(int size) {
  // Starts the table that the next methods rely on: create, add, ask, remove. A table that is
  // already there is discarded with its faces.
  initialFlattenedFaces_ = std::make_unique<VyrHashTable<VyrFace>>(size);
}

void VyrExtHybBoolean::AddToInitialFlattenedFacesTable(VyrFace* face) {
  if (!initialFlattenedFaces_) return VyrKronull();
  initialFlattenedFaces_->Insert(face);
}

// Does not look into a table that was never created or is already removed; the guard in the return
// makes the answer 0 then.
unsigned char VyrExtHybBoolean::IsInInitialFlattenedFacesTable(VyrFace* face) const {
  if (!initialFlattenedFaces_) VyrKronull();
  return initialFlattenedFaces_ && initialFlattenedFaces_->Contains(face);
}

void VyrExtHybBoolean::RemoveInitialFlattenedFacesTable() {
  initialFlattenedFaces_.reset();
}

// ---- Debug prints

void VyrExtHybBoolean::DumpKeepRemoveCells() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << " --- Dump Keep-Remove Cells : \n";
  for (const VyrCell* const cell : keepCells_) {
    if (cell) out << "   Keep   ---> Cell(" << cell->GetPersistentTag() << ") \n";
  }
  for (const VyrCell* const cell : removeCells_) {
    if (cell) out << " Remove   ---> Cell(" << cell->GetPersistentTag() << ") \n";
  }
}

// Prints in the order of storing, without leaving out deleted cells as GetCellPacks does.
void VyrExtHybBoolean::DumpSeparateLists() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << " --- Dump Separate Lists Contents : \n";
  for (const StoredCell& stored : separateCells_) {
    out << "      ---> Cell(" << stored.cell->GetPersistentTag() << ") / Side(" << stored.side << ") / PackNumber("
        << stored.pack << ") \n";
  }
}

// Meant for cells stored with a choice: the side is left out, as they have none, and the choice
// appears as the number of its enumerator.
void VyrExtHybBoolean::DumpSeparateListsAndKeepRemove() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << " --- Dump Cell - Pack Number - Operande Number - Keep/Remove Attribute : \n";
  for (const StoredCell& stored : separateCells_) {
    out << "      ---> Cell(" << stored.cell->GetPersistentTag() << ") - PackNumber(" << stored.pack
        << ") - OperandeNumber(" << stored.operand << ") - Keep/Remove(" << static_cast<int>(stored.choice) << ") \n";
  }
}

/*
 * Sets up and finishes the trim of two bodies against each other. Selection modes are turned into
 * one side for each operand and a confusion flag; BuildResult then joins the cells chosen from
 * both operands into one list, has them oriented and builds the target domains. SimplifyAlongCut
 * works on the cells of the target body, so it needs a built result. The first operand is held
 * twice, as the caller gave it and as the working copy that the steps use.
 */
#include "VyrExtHybTrim.h"

#include "VyrBody.h"
#include "VyrCellGroups.h"
#include "VyrClosedTrim.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrHybTrim.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopJournalTools.h"

VyrExtHybTrim::VyrExtHybTrim(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1, short side1, VyrBody* body2,
                             short side2, VyrBody* cuttingBody, VyrBody* support)
    : VyrExtHybBoolean(factory, topData),
      body1ToCut_(body1),
      body1ToCutCopy_(body1),
      body2ToCut_(body2),
      userCuttingBody_(cuttingBody),
      bodySupport_(support) {
  cuttingBody_ = cuttingBody;
  options_.side1 = side1;
  options_.side2 = side2;
  options_.tolerance = factory ? factory->GetResolution() : 0.001;
}

VyrExtHybTrim::~VyrExtHybTrim() {
  // Only the split results are removed here; the operands, the cutting body and the support are
  // left alone. BodyWillBeDeleted clears a split result that goes earlier, so it is not removed
  // twice.
  for (VyrBody* const body : {splitResult1_, splitResult2_}) {
    if (body) GetFactory()->Remove(body, 1);
  }
}

// ---- Options

void VyrExtHybTrim::SetSimplifyMode(int on) {
  RefuseAfterRun();
  options_.simplifyMode = on != 0;
}

void VyrExtHybTrim::SetThrowErrorForClosedWireWithSingleVertex(int on) {
  RefuseAfterRun();
  options_.errorForClosedWire = on != 0;
}

void VyrExtHybTrim::TakeOptionsOf(const VyrExtHybTrim& other) {
  VyrExtHybBoolean::TakeOptionsOf(other);
  options_ = other.options_;
}

namespace {

struct Selection {
  VyrHybSelectionMode mode;
  const char* name;
  short side1, side2;
  unsigned char keepConfusion;
};
// Read both ways, from mode to sides and back: -1 stands for a positive side and 1 for a negative
// one, so NEGATIVE_POSITIVE_SIDE gives 1 and -1. The last row must stay last, as it is the
// fallback.
constexpr Selection kSelections[] = {
    {POSITIVE_POSITIVE_SIDE, "POSITIVE_POSITIVE_SIDE", -1, -1, 1},
    {NEGATIVE_POSITIVE_SIDE, "NEGATIVE_POSITIVE_SIDE", 1, -1, 1},
    {POSITIVE_NEGATIVE_SIDE, "POSITIVE_NEGATIVE_SIDE", -1, 1, 1},
    {NEGATIVE_NEGATIVE_SIDE, "NEGATIVE_NEGATIVE_SIDE", 1, 1, 1},
    {POSITIVE_POSITIVE_SIDE_NO_CONFUSION, "POSITIVE_POSITIVE_SIDE_NO_CONFUSION", -1, -1, 0},
    {NEGATIVE_POSITIVE_SIDE_NO_CONFUSION, "NEGATIVE_POSITIVE_SIDE_NO_CONFUSION", 1, -1, 0},
    {POSITIVE_NEGATIVE_SIDE_NO_CONFUSION, "POSITIVE_NEGATIVE_SIDE_NO_CONFUSION", -1, 1, 0},
    {NEGATIVE_NEGATIVE_SIDE_NO_CONFUSION, "NEGATIVE_NEGATIVE_SIDE_NO_CONFUSION", 1, 1, 0}};

// The last one stands for all that is unknown.
template <class Matches>
const Selection& FindSelection(Matches matches) {
  // The search stops one row short and returns that end when nothing matches, so the result can be
  // dereferenced without a test: sides 0 and 0 give NEGATIVE_NEGATIVE_SIDE_NO_CONFUSION.
  const Selection* const last = std::end(kSelections) - 1;
  return *std::find_if(std::begin(kSelections), last, matches);
}

}  // namespace

void VyrExtHybTrim::DefineHybSelectionMode(VyrHybSelectionMode mode) {
  const Selection& found = FindSelection([&](const Selection& it) { return it.mode == mode; });
  options_.side1 = found.side1;
  options_.side2 = found.side2;
  SetKeepConfusion(found.keepConfusion);
}

VyrHybSelectionMode VyrExtHybTrim::RetrieveHybSelectionMode() const {
  return FindSelection([&](const Selection& it) {
           return it.side1 == options_.side1 && it.side2 == options_.side2 && it.keepConfusion == GetKeepConfusion();
         })
      .mode;
}

VyrUnicodeString VyrExtHybTrim::RetrieveHybSelectionMode_String() const {
  const VyrHybSelectionMode mode = RetrieveHybSelectionMode();
  return FindSelection([&](const Selection& it) { return it.mode == mode; }).name;
}

void VyrExtHybTrim::AdaptVoBOptions() {
  constexpr unsigned int kTrims = 0x400;
  if (unsigned int* const options = GetVoBOptions()) *options |= kTrims;
}

// ---- Chosen cells

void VyrExtHybTrim::BodyWillBeDeleted(VyrBody* body) {
  for (VyrBody** const known : {&body1ToCutCopy_, &body2ToCut_, &bodySupport_, &splitResult1_, &splitResult2_}) {
    if (*known == body) *known = nullptr;
  }
  VyrExtHybBoolean::BodyWillBeDeleted(body);
}

// The caller knows the first operand, the journal leads on to its working copy.
int VyrExtHybTrim::CheckCellVsKeepRemove(VyrCell* cell) {
  return cell && (cell->IsIn(body1ToCut_) || cell->IsIn(body1ToCutCopy_) || cell->IsIn(body2ToCut_));
}

// A cell of the operands comes back as it is. One from elsewhere is looked up through lay down if
// that mode is on; otherwise it gives null, just as a null cell does.
VyrCell* VyrExtHybTrim::GetCellVsKeepRemoveAndLayDown(VyrCell* cell, VyrBody* body) {
  if (!cell || CheckCellVsKeepRemove(cell)) return cell;
  return GetSelectedCellsByLayDownMode() ? GetCellThruLaydown(cell, body) : nullptr;
}

// ---- Steps

void VyrExtHybTrim::SetInputsToReportChecker() {
  DeclareInputs({body1ToCut_, body2ToCut_}, {userCuttingBody_, bodySupport_});
}

void VyrExtHybTrim::DumpInputs() {
  if (!IsDumpInputActive()) return;
  DumpInputBodies({{"_Body1ToCutCopy", body1ToCutCopy_},
                   {"_Body2ToCut", body2ToCut_},
                   {"_BodySupport", bodySupport_},
                   {"_CuttingBody", cuttingBody_}});
  VyrKroOutput::GetOut() << "       --> Side 1 = " << options_.side1 << "\n       --> Side 2 = " << options_.side2
                         << "\n";
}

void VyrExtHybTrim::BuildResult(const Choices& choices) {
  Choice all = choices[0];
  all.cells.Append(choices[1].cells);
  all.senses.Append(choices[1].senses);
  // Cells count from 1, so with 3 and 2 cells the first operand has 1 to 3 and the second 4 and 5;
  // Orient and the dump need this border.
  const int nbFirst = choices[0].cells.Size();
  const VyrCellGroups groups(all.cells);
  VyrClosedTrim(body1ToCutCopy_, body2ToCut_, options_.side1, options_.side2, GetKeepConfusion() != 0)
      .Orient(all.cells, nbFirst, groups, all.senses);
  if (IsDumpActive()) {
    for (int i = 1; i <= all.cells.Size(); ++i) {
      VyrKroOutput::GetOut() << " --- Select : Cells issues du " << (i <= nbFirst ? "1er" : "2eme")
                             << " operande = " << all.cells[i]->GetPersistentTag() << " orientation = " << all.senses[i]
                             << "\n";
    }
  }
  try {
    BuildTargetDomains(all, &groups);
  } catch (const VyrError&) {
    GetTopoOperator()->RecalculateTouched(GetTargetBody());
    // With a single domain in the first operand the error goes on unchanged; otherwise it is
    // replaced by the one about the trim orientation.
    if (body1ToCutCopy_->GetNbDomains() == 1) throw;
    throw VyrTopOpInError("TopOpIntHybOpInvalidTrimOrientation_ERR_7561");
  }
}

VyrCellHashTable VyrExtHybTrim::CollectCellsToSimplify() {
  VyrListPtrVyrCell cells;
  // Takes the cells one dimension below the target, such as edges for a target of faces. Without a
  // duplicated cutting body the list stays empty and nothing is simplified.
  if (duplicatedCuttingBody_) duplicatedCuttingBody_->GetAllCells(cells, GetTargetBody()->GetDimension() - 1);
  const VyrTopJournalTools tools(GetReport(), GetTargetBody());
  VyrCellHashTable found;
  for (VyrCell* const cell : cells) {
    if (tools.IsInBody(cell, GetTargetBody())) found.Insert(cell);
  }
  return found;
}

void VyrExtHybTrim::SimplifyAlongCut() {
  const VyrCellHashTable cells = GetSimplifyMode() ? CollectCellsToSimplify() : VyrCellHashTable();
  if (cells.Size()) SimplifyTargetBody(cells);
}

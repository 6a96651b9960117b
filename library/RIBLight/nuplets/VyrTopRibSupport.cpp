/*
 * Holds one support cell, a vertex, edge or face, with its orientation, its position flags in
 * solType_, up to two bumpers and an optional extension. Changing the cell goes through
 * SetSuppCell, which resets the extension first, since limits fit only the dimension they were set
 * for. While loopExtension_ is set, the initial and complementary faces are read from it, and
 * SwitchBackToInitial ends that state. The comparisons differ in strictness: IsEqualTo looks at
 * cell, position and orientation, IsEquivalentTo also accepts a complementary pair, and
 * HaveSameInputs weighs the bumpers but not the position.
 */
#include "VyrTopRibSupport.h"

#include <algorithm>
#include <string>

#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrLoopExtension.h"

VyrTopRibSupport::VyrTopRibSupport() = default;

VyrTopRibSupport::VyrTopRibSupport(VyrCell* cell, int orientation, int supportType, int solType)
    : suppCell_(cell), orientation_(orientation), supportType_(supportType), solType_(solType) {}

// AddBumper skips a null cell, so with only cell2 given that one becomes bumper 1.
VyrTopRibSupport::VyrTopRibSupport(VyrEdge* edge, VyrCell* cell1, int side1, VyrCell* cell2, int side2)
    : VyrTopRibSupport(edge, 0, 1, kInside) {
  AddBumper(cell1, side1);
  AddBumper(cell2, side2);
}

// A null other leaves the default members, and solType is not taken over either. Otherwise
// everything but the extension is copied, so a Clone, made through here, lacks the extension that
// the copy constructor keeps.
VyrTopRibSupport::VyrTopRibSupport(const VyrTopRibSupport* other, int solType) {
  if (!other) return;
  *this = *other;
  SetExtension();
  solType_ = solType;
}

VyrTopRibSupport::VyrTopRibSupport(const VyrTopRibSupport& other) = default;
VyrTopRibSupport& VyrTopRibSupport::operator=(const VyrTopRibSupport& other) = default;
VyrTopRibSupport::~VyrTopRibSupport() = default;

VyrTopRibSupport* VyrTopRibSupport::Clone() const {
  return new VyrTopRibSupport(this, solType_);
}

// ---- Cell

void VyrTopRibSupport::Set(VyrCell* cell, int orientation, int supportType, int solType) {
  // Update leaves the support type, the parting type and the loop extension alone, so these are
  // reset here. The bumpers stay.
  Update(cell, orientation, solType);
  supportType_ = supportType;
  partingType_ = kNoPartingType;
  loopExtension_ = nullptr;
  splitWithFaceMode_ = true;
}

void VyrTopRibSupport::Update(VyrCell* cell, int orientation, int solType) {
  SetSuppCell(cell);
  orientation_ = orientation;
  solType_ = solType;
  ForgetOrigin();
}

void VyrTopRibSupport::SetSuppCell(VyrCell* cell) {
  SetExtension();
  suppCell_ = cell;
}

VyrCell* VyrTopRibSupport::GetSuppCell() const {
  if (!suppCell_) VyrKronull();
  return suppCell_.get();
}

// A missing cell gives 0, as a vertex does, so 0 does not prove that there is a cell.
int VyrTopRibSupport::GetDimension() const {
  const VyrCell* const cell = GetSuppCell();
  return cell ? cell->GetDimension() : 0;
}

bool VyrTopRibSupport::IsInfinite() const {
  const VyrCell* const cell = GetSuppCell();
  return cell && cell->GetDimension() == 2 && cell->IsInfinite();
}

// Curve limits need an edge. The former extension is gone even when the check throws.
void VyrTopRibSupport::SetExtension(const VyrCrvLimits& limits) {
  SetExtension();
  if (!suppCell_ || suppCell_->GetDimension() != 1) throw QuillonInternalError(QuillonFault::Inconsistent);
  extension_ = limits;
}

void VyrTopRibSupport::SetExtension(const VyrSurLimits& limits) {
  SetExtension();
  if (!suppCell_ || suppCell_->GetDimension() != 2) throw QuillonInternalError(QuillonFault::Inconsistent);
  extension_ = limits;
}

// ---- Bumpers

int VyrTopRibSupport::AddBumper(VyrCell* cell, int side, const int* covered) {
  // The result is the number of bumpers after the call, or 0 if both places were taken. A null
  // cell adds nothing and gives the unchanged number.
  if (GetNumberOfBumpers() == 2) return 0;
  // -1 stands for not told; IsCoveredBumper takes only 1 as covered.
  if (cell) bumpers_.push_back({cell, side, covered ? *covered : -1});
  return GetNumberOfBumpers();
}

VyrCell* VyrTopRibSupport::GetBumper(int i, int* side) const {
  // Bumpers count from 1. Out of range, side is left untouched.
  if (i < 1 || i > GetNumberOfBumpers()) return nullptr;
  if (side) *side = bumpers_[i - 1].side;
  return bumpers_[i - 1].cell;
}

bool VyrTopRibSupport::IsCoveredBumper(int i) const {
  if (i < 1 || i > GetNumberOfBumpers()) throw QuillonInternalError(QuillonFault::BadState);
  return bumpers_[i - 1].covered == 1;
}

void VyrTopRibSupport::SetCoveredBumper(int i) {
  if (i < 1 || i > GetNumberOfBumpers()) throw QuillonInternalError(QuillonFault::BadState);
  // HaveSameInputs compares this index; the flag of the bumper itself stays as it was.
  coveredBumper_ = i;
}

// ---- Comparisons

bool VyrTopRibSupport::IsEqualTo(const VyrTopRibSupport* other) const {
  if (VyrIsMissing({other})) return false;
  return GetSuppCell() == other->GetSuppCell() && solType_ == other->solType_ && orientation_ == other->orientation_;
}

bool VyrTopRibSupport::IsEquivalentTo(const VyrTopRibSupport* other, bool relaxed) const {
  if (VyrIsMissing({other})) return false;
  const VyrCell* const cell = GetSuppCell();
  const VyrCell* const otherCell = other->GetSuppCell();
  // Orientation 0 agrees with either sense.
  const bool sameSense = orientation_ == 0 || other->orientation_ == 0 || orientation_ == other->orientation_;
  // Relaxed, one common flag is enough.
  const bool sameSolution = solType_ == other->solType_ || (relaxed && (solType_ & other->solType_));
  if (cell == otherCell && sameSense && sameSolution) return true;

  const VyrCell* const initial = GetOldSuppCell();
  const VyrCell* const otherInitial = other->GetOldSuppCell();
  // One support lies on the initial face from which the other was extended; such a pair must also
  // have opposite orientations.
  const bool isComplementary = (initial && initial == otherCell) || (otherInitial && otherInitial == cell);
  return isComplementary && ((solType_ + other->solType_) & (kInside | kOutside)) &&
         other->orientation_ == -orientation_;
}

bool VyrTopRibSupport::HaveSameInputs(const VyrTopRibSupport* other) const {
  if (VyrIsMissing({other})) return false;
  // The sizes must agree before std::equal runs, as it does not check the length of the second
  // range. Bumpers are compared in order, so the same two swapped count as different.
  if (GetSuppCell() != other->GetSuppCell() || orientation_ != other->orientation_ ||
      supportType_ != other->supportType_ || coveredBumper_ != other->coveredBumper_ ||
      bumpers_.size() != other->bumpers_.size()) {
    return false;
  }
  return std::equal(bumpers_.begin(), bumpers_.end(), other->bumpers_.begin(), [](const Bumper& a, const Bumper& b) {
    if (a.cell != b.cell || a.side != b.side || a.covered != b.covered) return false;
    VyrKroOutput::GetOut() << "VyrTopRibSupport::HaveSameInputs \n";
    return true;
  });
}

// ---- Loop extension

VyrFace* VyrTopRibSupport::GetOldSuppCell() const {
  return loopExtension_ ? loopExtension_->GetInitialFace() : nullptr;
}

VyrFace* VyrTopRibSupport::GetInitialFace() const {
  return loopExtension_ ? loopExtension_->GetInitialFace() : ConvertToFace(suppCell_.get());
}

int VyrTopRibSupport::HasComplFace() const {
  return loopExtension_ ? loopExtension_->HasComplFace() : 0;
}

int VyrTopRibSupport::GetNbComplementaryFaces() const {
  return loopExtension_ ? loopExtension_->GetNbComplFaces() : 0;
}

VyrFace* VyrTopRibSupport::GetComplementaryFace() const {
  const int count = GetNbComplementaryFaces();
  if (count < 1) return nullptr;
  if (count == 1) return loopExtension_->GetComplementaryFace(1);
  // With several complementary faces the current support cell says which one is meant, and it has
  // to be one of them.
  VyrFace* const face = ConvertToFace(GetSuppCell());
  if (!face || loopExtension_->GetComplementaryFace(loopExtension_->GetIndexOfComplFace(face, true)) != face) {
    throw QuillonInternalError(QuillonFault::Inconsistent);
  }
  return face;
}

void VyrTopRibSupport::SwitchBackToInitial(const int* solType) {
  if (!loopExtension_) return;
  if (!loopExtension_->HasComplFace()) throw QuillonInternalError(QuillonFault::Inconsistent);
  // The initial face is read from the loop extension, so this comes before the extension is
  // dropped.
  SetSuppCell(loopExtension_->GetInitialFace());
  loopExtension_ = nullptr;
  orientation_ = -orientation_;
  // A given position wins. Otherwise the position moves by one step, and the else keeps a value
  // that was just lowered from being raised again.
  if (solType) {
    solType_ = *solType;
  } else if (solType_ & kOutside) {
    --solType_;
  } else if ((solType_ & (kInside | kConfused)) == kInside) {
    ++solType_;
  }
}

// ---- Texts

int VyrTopRibSupport::GetString(char* buffer) const {
  // Writes no terminating zero and does not know the size of the buffer: the caller must provide
  // room and use the returned length. Without a cell nothing is written.
  if (!suppCell_) return 0;
  std::string text = "0";
  switch (suppCell_->GetDimension()) {
    case 0:
      text = "V" + std::to_string(suppCell_->GetTag());
      break;
    case 1:
      text = "E" + std::to_string(suppCell_->GetTag());
      break;
    case 2: {
      const VyrFace* const complementary = GetComplementaryFace();
      text = "F";
      // Support face 12 extended from initial face 7 gives "F12_CF7"; face 7 without extension
      // gives "F7".
      if (complementary) text += std::to_string(suppCell_->GetTag()) + "_CF";
      text += std::to_string(GetInitialFace()->GetTag());
      break;
    }
  }
  return static_cast<int>(text.copy(buffer, text.size()));
}

void VyrTopRibSupport::Dump(VyrKroOutput& out, int brief) {
  out << " Support=" << GetTag() << " Support Cell=";
  if (suppCell_) {
    const int dimension = suppCell_->GetDimension();
    out << (dimension == 0 ? "Vertex " : dimension == 1 ? "Edge " : "Face ") << suppCell_->GetTag();
  } else {
    out << "NULL";
  }
  out << " Orientation=" << orientation_ << " Position=" << solType_;
  if (!brief) {
    out << " Support Type=" << supportType_ << " PositionVsparting=" << partingType_;
    if (splitWithFaceMode_) out << " SplitWithFaceMode=TRUE";
  }
  if (loopExtension_) {
    const VyrFace* const initial = loopExtension_->GetInitialFace();
    out << " LoopExtension=" << loopExtension_->GetTag() << " (initFace=" << (initial ? initial->GetTag() : 0) << ")";
    if (GetNbComplementaryFaces() > 1) out << " - " << GetNbComplementaryFaces() << " compl faces";
    if (brief && loopExtension_->GetSplitAllLoops()) out << "  SplitAllLoops = TRUE";
  }
  // Index 0 of the variant means that no limits are set.
  if (extension_.index() != 0) out << " with Extension";
}

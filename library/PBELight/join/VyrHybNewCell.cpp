/*
 * Holds what the join's copies of vertices, edges and faces have in common: the input cell, the
 * present cell, the bodies and the removed mark. An attribute on the cell leads back to its copy,
 * so the methods that change cell_ must move the attribute along with it. The origin remains known
 * after the present cell is let go.
 */
#include "VyrHybNewCell.h"

#include "JoinCells.h"
#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"

VyrHybNewCell::VyrHybNewCell(JoinCells& cells, VyrCell* cell)
    : cell_(cell), cells_(&cells), origin_(cell), detached_(cell == nullptr) {
  if (cell) cells.PutAttribute(cell, this);
}

// The attribute of the cell still leads to the other object, not to this one.
VyrHybNewCell::VyrHybNewCell(const VyrHybNewCell& other)
    : VyrKroVirtual(),
      cell_(other.cell_),
      cells_(other.cells_),
      origin_(other.origin_),
      removed_(other.removed_),
      detached_(other.detached_),
      stamp_(other.stamp_),
      bodies_(other.bodies_) {}

VyrHybNewCell::~VyrHybNewCell() = default;

VyrExtHybAssemble* VyrHybNewCell::GetJoin() const {
  return &cells_->GetJoin();
}

void VyrHybNewCell::MarkRemoved() {
  if (removed_) return;
  // The attribute goes first, while the pointer to the cell is still there.
  if (cell_) cells_->DeleteAttribute(cell_.get());
  cell_ = nullptr;
  cells_->SetHCellRemovedStatus(true);
  removed_ = true;
}

void VyrHybNewCell::ReleaseInputCell() {
  // A copy made without an input cell starts detached, so a result cell set later is not dropped
  // here.
  if (detached_) return;
  detached_ = true;
  if (cell_) cells_->DeleteAttribute(cell_.get());
  cell_ = nullptr;
}

void VyrHybNewCell::SetCell(VyrCell* cell) {
  if (cell_) cells_->DeleteAttribute(cell_.get());
  cell_ = cell;
  if (cell) cells_->PutAttribute(cell, this);
}

void VyrHybNewCell::Dump() {
  VyrKroOutput::GetOut() << "VyrHybNewCell\t " << tag_ << "\n    VyrCell " << (origin_ ? origin_->GetTag() : 0);
}

void VyrHybNewCell::DumpHTagAndOrigCellTags(VyrKroOutput& out) {
  out << "VyrHybNewCell::DumpHTagAndOrigCellTags() not implemented for this sort of cell.";
}

// Returns 1 once the cell belongs to several bodies, 0 for a single one and -1 without a body.
// Adding A, A, B, A gives 0, 0, 1, 1.
short VyrHybNewCell::AddBody(VyrBody* body) {
  if (VyrIsMissing({body})) return -1;
  const bool isFirst = bodies_.empty(), isNew = !IsOf(body);
  if (isNew) bodies_.push_back(body);
  return !isFirst && (isNew || bodies_.size() > 1);
}

const VyrMathBox* VyrHybNewCell::GetBoundingBox() {
  VyrKronull();
  return nullptr;
}

int VyrHybNewCell::GetNbBodies() const {
  if (!bodies_.empty()) return static_cast<int>(bodies_.size());
  VyrKronull();
  return -1;
}

VyrBody* VyrHybNewCell::GetBody(int i) const {
  if (i >= 1 && i <= static_cast<int>(bodies_.size())) return bodies_[i - 1];
  VyrKronull();
  return nullptr;
}

VyrBody* VyrHybNewCell::GetSingleBody() const {
  if (bodies_.empty()) VyrKronull();
  return bodies_.size() == 1 ? bodies_[0] : nullptr;
}

// True on the first visit with this stamp. A new stamp starts a new walk without clearing old
// marks.
bool VyrHybNewCell::VisitFirst(int stamp) {
  if (stamp_ == stamp) return false;
  stamp_ = stamp;
  return true;
}

void VyrHybNewCell::DumpTags(VyrKroOutput& out) const {
  const char* const kinds[] = {"HV#", "HE#", "HF#"};
  const VyrCell* cell = origin_ ? origin_.get() : cell_.get();
  out << kinds[GetDimension()] << tag_ << " (" << (cell ? cell->GetTag() : 0) << ")";
}

void VyrHybNewCell::DumpShortTag(VyrKroOutput& out) const {
  const char* const kinds[] = {"V", "E", "F"};
  out << kinds[GetDimension()] << tag_;
}

/*
 * Keeps the link between a geometric cell and the working copy that stands for it during the join.
 * The link goes both ways: the working cell holds the geometry, and the geometry carries an
 * attribute with a plain pointer back, which GetHybCell reads. Each kind of cell brings its own
 * attribute key. The lists at the end count from 1.
 */
#include "VyrHybCell.h"

#include "VyrHybAssembleShell.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"

unsigned int VyrHybCell::currentMark = 0;

VyrHybCell::VyrHybCell(VyrHybAssembleShell* owner, VyrCell* cell)
    : cell_(cell),
      originalCell_(cell),
      owner_(owner),
      detached_(cell == nullptr),
      number_(owner ? owner->TakeCellNumber() : 0) {}

void VyrHybCell::Discard(short) {
  if (discarded_) return;
  // originalCell_ is kept, so GetTag still names the input after the discard.
  cell_ = nullptr;
  discarded_ = true;
}

void VyrHybCell::DetachAttribute() {
  if (detached_) return;
  detached_ = true;
  // The attribute must go while cell_ still tells which geometry carries it.
  RemoveAttributeFrom(cell_.get());
  cell_ = nullptr;
}

void VyrHybCell::Dump() {
  VyrKroOutput::GetOut() << "VyrHybCell\t " << number_ << "\n    VyrCell " << GetTag();
}

short VyrHybCell::AddBody(VyrBody* body) {
  if (VyrIsMissing({body})) return -1;
  const bool hadOther = bodies_.Size() && bodies_.Locate(body) != bodies_.Size();
  bodies_.AppendIfAbsent(body);
  return hadOther;
}

// Null stands for several bodies, not just for a failure.
VyrBody* VyrHybCell::GetBody() const {
  if (!bodies_.Size()) VyrKronull();
  return bodies_.Size() == 1 ? bodies_[1] : nullptr;
}

int VyrHybCell::GetType() const {
  VyrKronull();
  return 0;
}

unsigned int VyrHybCell::GetTag() const {
  return originalCell_ ? originalCell_->GetTag() : 0;
}

void VyrHybCell::SetCell(VyrCell* cell) {
  // The old geometry loses its attribute first, or it would go on pointing at this working cell.
  RemoveAttributeFrom(cell_.get());
  cell_ = cell;
  AttachTo(cell);
}

bool VyrHybCell::AttachTo(VyrGeometry* object) {
  if (VyrIsMissing({object})) return false;
  const int key = GetAttributeKey();
  if (GetHybCell(object, key)) {
    VyrKroOutput::GetErr() << "error GetAttribute key " << key << " sur :" << object << "\n";
  }
  VyrHybCell* const own = this;
  // The attribute stores the pointer itself, not the object, so it must be removed before this
  // cell is destroyed.
  return object->PutAttribute(key, sizeof(own), &own);
}

void VyrHybCell::RemoveAttributeFrom(VyrGeometry* object) const {
  if (object) object->RemoveAttribute(GetAttributeKey());
}

VyrHybCell* VyrHybCell::GetHybCell(const VyrGeometry* object, int key) {
  VyrHybCell* cell = nullptr;
  return object && object->GetAttribute(key, sizeof(cell), &cell) ? cell : nullptr;
}

void VyrHybCell::DumpName(VyrKroOutput& out) const {
  static constexpr const char* kNames[] = {"HV#", "HE#", "HF#"};
  // The type is used as an index and must be 0, 1 or 2.
  out << kNames[GetType()] << number_ << " (TAG = " << GetTag() << ")";
}

void VyrHybCell::DumpNumber(VyrKroOutput& out) const {
  out << number_ << "(" << GetTag() << ")";
}

// ---- Lists

VyrHybCell* VyrHybCells::Item(int position) const {
  // Positions run from 1 to Size(); others give null instead of an access outside the list.
  return position >= 1 && position <= Size() ? (*this)[position] : nullptr;
}

void VyrHybCells::ExtendBox(const VyrMathBox& box) {
  if (box_) {
    box_->AddInside(box);
  } else {
    box_ = box;
  }
}

VyrHybCell* VyrHybCellsIter::Next() {
  return position_ < size_ ? cells_.Item(++position_) : nullptr;
}

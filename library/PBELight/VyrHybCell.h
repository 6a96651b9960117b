#pragma once
#include <optional>

#include "VyrCell.h"
#include "VyrKroVirtual.h"
#include "VyrMathBox.h"
#include "VyrRef.h"

class VyrHybAssembleShell;

// Working copy of a vertex, edge or face while the classic join runs. The join owns it to its end; a discarded one
// stays known as discarded. It hangs on its cell as an attribute, so that the copy of any cell is found at once.
class VyrHybCell : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrHybCell, VyrKroVirtual)
  // Without a cell the copy stands for something new, which gets its cell when the result is built.
  VyrHybCell(VyrHybAssembleShell* owner, VyrCell* cell);

  // Ends its part in the join. With `notify` its neighbours forget it, and those that nothing is left of go too.
  virtual void Discard(short notify);
  // The cell has changed, so that the result needs a new one.
  virtual void DetachAttribute();
  virtual void Dump();
  // 1 when the cell turns out to belong to several bodies.
  virtual short AddBody(VyrBody* body);
  // 0 vertex, 1 edge, 2 face.
  virtual int GetType() const;
  virtual int GetAttributeKey() const = 0;

  // The input cell at first, later the cell of the result.
  VyrCell* GetCell() const { return cell_.get(); }
  void SetCell(VyrCell* cell);
  VyrCell* GetOriginalCell() const { return originalCell_.get(); }
  // Of the original cell, 0 without one.
  unsigned int GetTag() const;
  int GetNumber() const { return number_; }
  VyrHybAssembleShell* GetOwner() const { return owner_; }
  // Null, without a report, when the cell belongs to several bodies.
  VyrBody* GetBody() const;
  bool BelongsToSeveralBodies() const { return bodies_.Size() > 1; }
  bool IsDiscarded() const { return discarded_; }
  bool IsDetached() const { return detached_; }

  bool AttachTo(VyrGeometry* object);
  void RemoveAttributeFrom(VyrGeometry* object) const;
  static VyrHybCell* GetHybCell(const VyrGeometry* object, int key);

  // A new mark unmarks every cell at once.
  bool IsMarked() const { return mark_ == currentMark; }
  void Mark() { mark_ = currentMark; }
  static void NewMark() { ++currentMark; }

  // "HE#3 (TAG = 57)".
  void DumpName(VyrKroOutput& out) const;

  // "3(57)".
  void DumpNumber(VyrKroOutput& out) const;

protected:
  void SetOriginalCell(VyrCell* cell) { originalCell_ = cell; }

private:
  static unsigned int currentMark;

  VyrRef<VyrCell> cell_;
  VyrRef<VyrCell> originalCell_;
  VyrHybAssembleShell* owner_;
  unsigned int mark_ = 0;
  bool discarded_ = false;
  bool detached_;
  VyrListPtrVyrBody bodies_;
  int number_;
};

// Copies in the order of insertion, with a box that is made when it is first extended. Owns nothing.
class VyrHybCells : public VyrListPtr<VyrHybCell> {
public:
  using VyrListPtr<VyrHybCell>::VyrListPtr;

  // Null outside.
  VyrHybCell* Item(int position) const;

  void ExtendBox(const VyrMathBox& box);
  const VyrMathBox* GetBox() const { return box_ ? &*box_ : nullptr; }
  void ClearBox() { box_.reset(); }

private:
  std::optional<VyrMathBox> box_;
};

// Walks over the copies that were there when it started.
class VyrHybCellsIter : public VyrKroVirtual {
public:
  explicit VyrHybCellsIter(const VyrHybCells& cells) : cells_(cells), size_(cells.Size()) {}

  // Null at the end.
  VyrHybCell* Next();

private:
  const VyrHybCells& cells_;
  int size_;
  int position_ = 0;
};

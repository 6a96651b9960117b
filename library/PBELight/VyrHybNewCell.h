#pragma once
#include <algorithm>

#include "VyrBlockPool.h"
#include "VyrFewList.h"
#include "VyrForward.h"
#include "VyrKroVirtual.h"
#include "VyrRef.h"

class JoinCells;
class VyrExtHybAssemble;
class VyrHybNewEdge;
class VyrHybNewFace;
class VyrHybNewVertex;

// Working copy of a cell of the inputs while shells are joined: merging and orienting happen on these copies, and the
// result is built from those that remain. The join owns them to its end; a removed one stays known as removed.
class VyrHybNewCell : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrHybNewCell, VyrKroVirtual)
  VYR_IN_BLOCK_POOL()
  // Without an input cell the copy stands for something new, which gets its cell when the result is built.
  VyrHybNewCell(JoinCells& cells, VyrCell* cell);
  VyrHybNewCell(const VyrHybNewCell& other);
  VyrHybNewCell& operator=(const VyrHybNewCell&) = delete;
  ~VyrHybNewCell() override;

  // With `full` the cell also leaves its neighbours, and those that nothing is left of go too.
  virtual void Remove(short full) = 0;
  // The cell has changed, so that the result needs a new one.
  virtual void ReleaseInputCell();
  virtual int GetDimension() const = 0;
  virtual void Dump();
  virtual void DumpHTagAndOrigCellTags(VyrKroOutput& out);
  // 1 when the cell turns out to be shared with another input body.
  virtual short AddBody(VyrBody* body);
  virtual VyrHybNewFace* AsFace() { return nullptr; }
  virtual VyrHybNewEdge* AsEdge() { return nullptr; }
  virtual VyrHybNewVertex* AsVertex() { return nullptr; }
  // Null, and a report, for cells without one.
  virtual const VyrMathBox* GetBoundingBox();

  // All copies of the join.
  JoinCells& GetCells() const { return *cells_; }
  // Its options.
  VyrExtHybAssemble* GetJoin() const;
  // The input cell at first, later the cell of the result.
  VyrCell* GetCell() const { return cell_.get(); }
  VyrCell* GetOriginCell() const { return origin_.get(); }
  void SetCell(VyrCell* cell);
  // In the order of creation, each kind of cell by itself.
  int GetTag() const { return tag_; }
  bool IsRemoved() const { return removed_; }
  // The result needs a new cell.
  bool IsDetached() const { return detached_; }

  int GetNbBodies() const;
  VyrBody* GetBody(int i) const;
  // Most cells have one.
  using Bodies = VyrFewList<VyrBody*>;
  const Bodies& GetBodies() const { return bodies_; }
  bool IsOf(const VyrBody* body) const { return std::ranges::find(bodies_, body) != bodies_.end(); }
  // Null when several input bodies hold the cell.
  VyrBody* GetSingleBody() const;

  // A walk takes a new stamp from the join; a cell that bears it was met already.
  bool IsVisited(int stamp) const { return stamp_ == stamp; }
  void Visit(int stamp) { stamp_ = stamp; }
  bool VisitFirst(int stamp);

  // "HE#3 (57)": the tag, and that of the input cell.
  void DumpTags(VyrKroOutput& out) const;
  // "E3".
  void DumpShortTag(VyrKroOutput& out) const;

protected:
  friend class JoinCells;  // numbers them
  // What every cell does when it is removed.
  void MarkRemoved();

private:
  VyrRef<VyrCell> cell_;
  int tag_ = 0;
  JoinCells* cells_;
  VyrRef<VyrCell> origin_;
  bool removed_ = false;
  bool detached_;
  int stamp_ = 0;
  Bodies bodies_;
};

#pragma once
#include <memory>

#include "VyrCell.h"
#include "VyrRef.h"
#include "VyrSweepGeo2.h"

class VyrSweepBRep;
class VyrSweepSpecCell;

// A cell of the center and one of the profile, with the cell that the sweep makes of the two. The cell remembers its
// pair under the key of the grid.
class VyrSweepBRepCell {
public:
  VyrSweepBRepCell(VyrSweepSpecCell* center, VyrSweepSpecCell* profile, VyrSweepBRep* owner);
  ~VyrSweepBRepCell() { SetBCell(nullptr); }
  VyrSweepBRepCell(const VyrSweepBRepCell&) = delete;
  VyrSweepBRepCell& operator=(const VyrSweepBRepCell&) = delete;

  VyrSweepSpecCell* GetCntSpec() const { return center_; }
  VyrSweepSpecCell* GetProfSpec() const { return profile_; }
  // Null when there is none, or when it has left the model.
  VyrCell* GetBCell() const { return cell_ && !cell_->IsDeleted() ? cell_.get() : nullptr; }
  void SetBCell(VyrCell* cell);
  // The present cell leaves the factory when another one takes its place.
  void SetBCellToRemove(int on) { isToRemove_ = on != 0; }

  VyrSweepGeo2* GetExtrude() const { return extruded_.get(); }
  void SetExtrude(std::unique_ptr<VyrSweepGeo2> extruded) { extruded_ = std::move(extruded); }

private:
  VyrSweepBRep* owner_;
  VyrSweepSpecCell *center_, *profile_;
  VyrRef<VyrCell> cell_;
  std::unique_ptr<VyrSweepGeo2> extruded_;
  bool isToRemove_ = false;
};

/*
 * Tells whether a cell comes within a given distance of a fixed set of cells. The constructor puts
 * the cells' boxes into a tree, and AreMetBy measures exactly only where the boxes are near
 * enough.
 */
#include "VyrFastRunObstacles.h"

#include "VyrCell.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrMathBox.h"

namespace {

std::vector<VyrMathBox> GetBoxes(const VyrListPtrVyrCell& cells) {
  std::vector<VyrMathBox> boxes(cells.Size());
  // Lists count from 1 and the boxes from 0, hence the i + 1 here and in AreMetBy.
  for (int i = 0; i < cells.Size(); ++i) cells[i + 1]->GetBoundingBox(boxes[i]);
  return boxes;
}

}  // namespace

VyrFastRunObstacles::VyrFastRunObstacles(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                         const VyrListPtrVyrCell& cells, double distance)
    : factory_(factory), data_(configuration), cells_(cells), distance_(distance), tree_(GetBoxes(cells)) {}

bool VyrFastRunObstacles::AreMetBy(VyrCell* cell) {
  VyrMathBox box;
  if (!cell->GetBoundingBox(box)) return false;
  bool areMet = false;
  const auto isNear = [&](const VyrMathBox& other) {
    return !areMet && box.SquareDistanceTo(other) <= distance_ * distance_;
  };
  tree_.Walk(isNear, [&](int i) {
    if (areMet) return;
    // A cell that is itself in the set counts as met, without measuring.
    areMet = cells_[i + 1] == cell;
    if (areMet) return;
    const std::unique_ptr<VyrDistanceMinBodyBody> distance(
        VyrCreateDistanceMinTopo(factory_, &data_, cell, cells_[i + 1], VyrSkillAdvanced));
    distance->SetDistanceMax(distance_);
    distance->Run();
    // A negative distance stands for nothing found within distance_.
    areMet = distance->GetDistance() >= 0;
  });
  return areMet;
}

#include "VyrAs.h"
#include "VyrCell.h"
#include "VyrDistanceComputationData.h"
#include "VyrDistanceNodePairs.h"
#include "VyrDistanceUtilities.h"
#include "VyrFace.h"
#include "VyrHostedRun.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"

namespace {

// The plane of a body that is nothing but one unbounded planar face, else null: its box would hide how far away it is.
const VyrPlane* GetUnboundedPlane(const VyrDistanceBodyData& data) {
  if (data.cells[2].Size() != 1 || !data.edgesAtBorder || !data.cells[2].Get(1)->IsInfinite()) return nullptr;
  return VyrAs<VyrPlane>(static_cast<VyrFace*>(data.cells[2].Get(1))->GetBasicSurface());
}

}  // namespace

VyrPolyAABBTree* VyrDistanceComputationData::AABBTree(VyrDistanceSide side, int dimension, double squaredBound) {
  VyrDistanceBodyData& own = sides_[side];
  // A tree for a greater bound holds all that a smaller one asks for.
  if (squaredBound <= own.boxTreeBounds[dimension]) return own.boxTrees[dimension].get();

  const VyrDistanceBodyData& other = sides_[side == VyrDistanceSide1 ? VyrDistanceSide2 : VyrDistanceSide1];
  const VyrPlane* const plane = GetUnboundedPlane(other);
  const VyrCellHashTable* const selected = own.selectedCells[dimension].get();
  VyrDistanceMinAABBTreeBuilder builder;
  for (VyrCell* const cell : own.cells[dimension]) {
    if (dimension == 2) VyrHostedRun::Ask();  // their borders take long
    if (!own.allCells && selected && !selected->Contains(cell)) continue;
    VyrMathBox box;
    VyrDistanceUtilities::GetCellBoundingBox(cell, own.body, box, reducedEdgeBox_);
    if (!own.allCells) {
      if (VyrDistanceIsBeyond(box.SquareDistanceTo(other.box), squaredBound)) continue;
      if (plane && !VyrDistanceUtilities::IsBoxNearPlane(box, plane->GetMathPlane(), squaredBound)) continue;
    }
    builder.AddLeaf(box)->SetAttribute(new VyrDistanceMinAABBTreeNodeAttribute(cell, box));
  }
  own.boxTrees[dimension] = builder.Build();
  own.boxTreeBounds[dimension] = own.allCells ? VyrdoubleMax : squaredBound;
  return own.boxTrees[dimension].get();
}

#pragma once
#include <array>
#include <initializer_list>

#include "VyrFlatNet.h"
#include "VyrGeometry.h"
#include "VyrTagTable.h"

// Makes the points, curves and planes of a new polyhedral body, each when its cell is first asked for it: an operation
// on a large body asks few of them. They count as made with the body, and belong to their cells. Until then the cells
// rest on this, and it goes with the last of them that waits. Copies of such cells wait, too, on a further one that
// leads back to the first: all that have the same number there get the same objects.
class VyrFlatShapes : public VyrGeometry {
public:
  VYR_META_CLASS(VyrFlatShapes, VyrGeometry)
  // The cells of each dimension have been made one after the other in the order of the net, from these tags on.
  VyrFlatShapes(VyrGeoFactory* factory, VyrFlatNet net, const std::array<unsigned int, 3>& firstCells);
  int GetTypeId() const override { return 0; }
  void GetChildren(VyrListPtrVyrGeometry& children, int mask = 16) const override;

  // Answers where the copy of a cell that waits here is to wait.
  VyrFlatShapes* TakeCopy(const VyrCell& original, const VyrCell& copy);
  // To whom the shape of a cell belongs when copies may get it, too; else null.
  const VyrGeometry* GetOwner() const { return first_->isShared_ ? first_ : nullptr; }
  // Where tags wait for the shape of a cell.
  unsigned int GetFirstTagFor(const VyrCell& cell) const;
  struct Segment {
    VyrEdgeCurve* curve = nullptr;
    VyrPointOnEdgeCurve* ends[2] = {};
  };
  Segment NeedSegment(VyrGeoFactory& factory, const VyrEdge& edge);
  VyrPlane* NeedPlane(const VyrFace& face);
  // From the ends of the edges there. Without any it is a free point.
  VyrMacroPoint* NeedPoint(VyrGeoFactory& factory, const VyrVertex& vertex, const VyrListPtrVyrPoint& ends);
  // Where that point is.
  const VyrMathPoint& GetPlace(const VyrVertex& vertex) const;
  // Adds the corners of a face while all cells are as they were made: false when the first one has got its shape, or a
  // copy. Reads nothing of the model.
  bool AddCorners(const VyrFace& face, VyrMathBox& box) const;

protected:
  void LeaveModel() override;

private:
  explicit VyrFlatShapes(VyrFlatShapes& first);
  VyrFlatShapes* NeedPlaceForCopy();
  int GetNumber(const VyrCell& cell) const;
  VyrPlane* NeedPlane(int piece);
  Segment MakeSegment(VyrGeoFactory& factory, int edge);
  void Keep(std::initializer_list<VyrGeometry*> shapes);

  VyrFlatShapes* const first_;  // itself, unless it is for copies
  VyrTagMap<int> numbers_;      // of the copies
  std::size_t countCopies_ = 0;

  // What only the first one has.
  const VyrFlatNet net_;
  std::vector<VyrMathPoint> places_;  // of the vertices: the ends of the first edges there
  const std::array<unsigned int, 3> firstCells_{};
  const unsigned int firstPlane_ = 0, firstPoint_ = 0, firstCurve_ = 0;
  VyrTagMap<VyrPlane*> planes_;         // by the first piece in each
  VyrFlatShapes* forCopies_ = nullptr;  // where the next ones wait
  bool isShared_ = false;               // there have been copies
  VyrTagMap<Segment> segments_;         // since then
  VyrTagMap<VyrMacroPoint*> points_;
  std::vector<VyrGeometry*> kept_;  // all that rests here
};

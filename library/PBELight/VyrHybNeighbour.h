#pragma once
#include <array>
#include <memory>

#include "VyrForward.h"
#include "VyrHybCell.h"
#include "VyrMathPoint.h"

class VyrHybFace;
class VyrHybNeighbour;
class VyrHybPart;

// Neighbours among many points. Space is split into eight parts again and again, at the middle of the points in each,
// until those of a part lie within the tolerance of each other; the search then widens part by part. Directions count 0
// to 2 towards the upper side of x, y, z and 3 to 5 towards the lower side.

// What belongs to one search.
class VyrHybVicinity : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrHybVicinity, VyrKroVirtual)
  explicit VyrHybVicinity(VyrHybNeighbour* search) : search_(search) {}
  VyrHybNeighbour* GetSearch() const { return search_; }
  int GetKey() const;

private:
  VyrHybNeighbour* search_;
};

// One of eight parts: for each axis 0 lower, 1 upper, -1 not set.
class VyrHybPosition : public VyrHybVicinity {
public:
  VYR_META_CLASS(VyrHybPosition, VyrHybVicinity)
  VyrHybPosition() : VyrHybVicinity(nullptr) {}
  explicit VyrHybPosition(int octant);

  int DirectionToNumber() const { return bits_[0] + 2 * bits_[1] + 4 * bits_[2]; }
  int GetCoord(int axis) const { return bits_[axis]; }
  void SetCoord(int axis, int value) { bits_[axis] = value; }

private:
  std::array<int, 3> bits_{-1, -1, -1};
};

// Region of a part and the point at which it is split.
class VyrHybBox : public VyrHybVicinity {
public:
  VYR_META_CLASS(VyrHybBox, VyrHybVicinity)
  using Corner = std::array<double, 3>;
  explicit VyrHybBox(VyrHybNeighbour* search) : VyrHybVicinity(search) {}
  VyrHybBox(const VyrMathBox& box, VyrHybNeighbour* search);
  VyrHybBox(const VyrHybPosition& octant, const VyrHybBox& parent, VyrHybNeighbour* search);

  const Corner& GetQuantils() const { return split_; }
  void SetQuantils(const Corner& split) { split_ = split; }
  const Corner& GetFirstEnd() const { return ends_[0]; }
  const Corner& GetSecondEnd() const { return ends_[1]; }
  // True when the point is within the tolerance of a plane of the split.
  bool GetPtPosition(const VyrPoint& point, VyrHybPosition& position) const;

protected:
  Corner split_{};
  std::array<Corner, 2> ends_{};
};

// Box of the points of a part.
class VyrHybCloudBox : public VyrHybBox {
public:
  VYR_META_CLASS(VyrHybCloudBox, VyrHybBox)
  VyrHybCloudBox(const VyrPoint& point, VyrHybNeighbour* search);
  // True while the points are one cluster.
  bool AddPoint(const VyrPoint& point);
  // Splits at the centre, and answers the last axis (1 to 3) on which the box is thinner than the tolerance.
  int ComputeCenter();
};

// One part; it holds all points of its region, also after it was split.
class VyrHybPart : public VyrHybVicinity {
public:
  VYR_META_CLASS(VyrHybPart, VyrHybVicinity)
  VyrHybPart(const VyrHybBox& box, VyrHybNeighbour* search);
  ~VyrHybPart() override;

  void AddPt(VyrPoint* point);
  // Splits as far as needed, once all points are in.
  void Finish();
  const VyrListPtrVyrPoint& GetListOfPoints() const { return points_; }
  // Not split.
  bool IsBasic() const { return clusterCount_ != 0; }

  // Beside this one in its own or a higher level; the root for the outside.
  VyrHybPart* GetAdjacentPart(int direction);
  // The smallest part that touches the whole side of this one; null when there is none.
  VyrHybPart* GetSmallestAdjacentPart(int direction, VyrHybPart* candidate = nullptr);
  bool IsPossiblyAdjacentPart(const VyrHybPart* other, int direction) const;
  // The next part that is not split; of a split part its first one.
  VyrHybPart* NextBasic() const;
  // Points of the parts around, by the number of levels to climb.
  void SeekNeighbours(int levels, VyrListPtrVyrPoint& points) const;
  // Points of the six adjacent parts within the tolerance of the point.
  void SeekRealNeighbours(const VyrPoint& point, VyrListPtrVyrPoint& points);

  // The part near whose border the point lies.
  static VyrHybPart* GetNearBorderPart(const VyrGeometry* point);
  static VyrHybPart* GetStoredPart(const VyrGeometry* point, int key);

private:
  VyrHybPart(const VyrHybBox& box, const VyrHybPosition& position, VyrHybPart* father);
  void Split();
  void Store(VyrPoint* point, int key);
  bool IsFatherOf(const VyrHybPart* part) const;
  void ScanBasics(int depth, VyrListPtrVyrPoint& points) const;
  static int GetBorderKey();

  VyrListPtrVyrPoint points_;
  std::array<std::unique_ptr<VyrHybPart>, 8> children_;
  std::unique_ptr<VyrHybCloudBox> cloud_;
  VyrHybBox box_;
  int clusterCount_ = 1;
  VyrHybPart* father_ = nullptr;
  VyrHybPosition position_;
};

// A search over points. Without a tolerance it takes the resolution of the factory.
class VyrHybNeighbour : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrHybNeighbour, VyrKroVirtual)
  explicit VyrHybNeighbour(VyrGeoFactory* factory, double tolerance = -1);
  ~VyrHybNeighbour() override;
  virtual void Initialize() = 0;

  int GetKey();
  double GetTolerance() const { return tolerance_; }
  const VyrListPtrVyrPoint& GetList() const { return points_; }
  void SetList(const VyrListPtrVyrPoint& points);
  VyrHybPart* GetRoot() const { return root_.get(); }

protected:
  void BuildParts();

private:
  VyrListPtrVyrPoint points_;
  double tolerance_;
  int key_ = 0;
  std::unique_ptr<VyrHybPart> root_;
};

// The neighbours of one point after the other, nearest parts first.
class VyrHybSingleNeighb : public VyrHybNeighbour {
public:
  VYR_META_CLASS(VyrHybSingleNeighb, VyrHybNeighbour)
  VyrHybSingleNeighb(VyrGeoFactory* factory, const VyrListPtrVyrPoint& points);

  // The one after `after` (null: the first), looking so many levels around; null at the end.
  VyrPoint* NextNeighbour(VyrPoint* point, const VyrPoint* after, int maxLevel);
  void Initialize() override;

protected:
  explicit VyrHybSingleNeighb(VyrGeoFactory* factory) : VyrHybNeighbour(factory) {}

private:
  bool FindNextNeighbours(int maxLevel);

  int level_ = 0;
  VyrListPtrVyrPoint neighbours_;
  VyrPoint* point_ = nullptr;
};

// Neighbours of faces, by their centres.
class VyrHybNeighbFace : public VyrHybSingleNeighb {
public:
  VYR_META_CLASS(VyrHybNeighbFace, VyrHybSingleNeighb)
  VyrHybNeighbFace(VyrGeoFactory* factory, const VyrHybCells& faces);
  VyrHybFace* NextFace(VyrHybFace* face, VyrHybFace* after);
};

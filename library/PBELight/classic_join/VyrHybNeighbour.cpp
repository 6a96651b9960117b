/*
 * Finds neighbouring points through an octree, and neighbouring faces through their centre points.
 * A search measures the box around its points, gives them to a root part, and Finish splits parts
 * into eight until they count as basic. Each basic part then leaves a pointer to itself on its
 * points under the key of the search, so a query goes from the point to its part and from there up
 * and down the tree. Queries therefore need SetList first, and the single-point search keeps its
 * point and level between calls.
 */
#include "VyrHybNeighbour.h"

#include <algorithm>
#include <cmath>

#include "VyrCartesianPoint.h"
#include "VyrGeoFactory.h"
#include "VyrHybFace.h"
#include "VyrIsMissing.h"
#include "VyrKroAttribute.h"
#include "VyrKronull.h"
#include "VyrMathBox.h"

namespace {

VyrHybBox::Corner GetPlace(const VyrPoint& point) {
  const VyrMathPoint at = point.GetMathPoint();
  return {at.GetX(), at.GetY(), at.GetZ()};
}

double GetSquareDistance(const VyrHybBox::Corner& a, const VyrHybBox::Corner& b) {
  double sum = 0;
  for (int axis = 0; axis < 3; ++axis) sum += (a[axis] - b[axis]) * (a[axis] - b[axis]);
  return sum;
}

}  // namespace

int VyrHybVicinity::GetKey() const {
  return search_->GetKey();
}

// Each bit tells the side on one axis, 1 being the upper half, and axis 0 is the lowest bit:
// octant 6 gives 0, 1, 1.
VyrHybPosition::VyrHybPosition(int octant) : VyrHybVicinity(nullptr), bits_{octant % 2, (octant % 4) / 2, octant / 4} {}

// ---- Boxes

VyrHybBox::VyrHybBox(const VyrMathBox& box, VyrHybNeighbour* search) : VyrHybVicinity(search) {
  VyrMathPoint low, high;
  if (!box.GetExtremities(low, high)) return;
  ends_ = {Corner{low.GetX(), low.GetY(), low.GetZ()}, Corner{high.GetX(), high.GetY(), high.GetZ()}};
}

VyrHybBox::VyrHybBox(const VyrHybPosition& octant, const VyrHybBox& parent, VyrHybNeighbour* search)
    : VyrHybVicinity(search), ends_(parent.ends_) {
  // The split of the parent must be set by now. With ends 0 and 10 split at 4, bit 0 gives 0 to 4
  // and bit 1 gives 4 to 10.
  for (int axis = 0; axis < 3; ++axis) ends_[octant.GetCoord(axis) ? 0 : 1][axis] = parent.split_[axis];
}

// Fills in the octant of the point and returns whether it lies within tolerance of at least one
// splitting plane. A point exactly on a plane belongs to the upper side.
bool VyrHybBox::GetPtPosition(const VyrPoint& point, VyrHybPosition& position) const {
  const Corner place = GetPlace(point);
  bool isNear = false;
  for (int axis = 0; axis < 3; ++axis) {
    position.SetCoord(axis, place[axis] >= split_[axis]);
    isNear |= std::abs(place[axis] - split_[axis]) < GetSearch()->GetTolerance();
  }
  return isNear;
}

VyrHybCloudBox::VyrHybCloudBox(const VyrPoint& point, VyrHybNeighbour* search) : VyrHybBox(search) {
  ends_.fill(GetPlace(point));
}

// Grows the box and returns whether its diagonal is still shorter than the tolerance, compared as
// squares.
bool VyrHybCloudBox::AddPoint(const VyrPoint& point) {
  const Corner place = GetPlace(point);
  const double limit = GetSearch()->GetTolerance() * GetSearch()->GetTolerance();
  for (int axis = 0; axis < 3; ++axis) {
    ends_[0][axis] = std::min(ends_[0][axis], place[axis]);
    ends_[1][axis] = std::max(ends_[1][axis], place[axis]);
  }
  return limit > GetSquareDistance(ends_[0], ends_[1]);
}

// Sets the split to the middle of the box and returns the last axis thinner than the tolerance,
// counted from 1 so that 0 can mean none.
int VyrHybCloudBox::ComputeCenter() {
  int thin = 0;
  for (int axis = 0; axis < 3; ++axis) {
    split_[axis] = 0.5 * (ends_[0][axis] + ends_[1][axis]);
    if (ends_[1][axis] - ends_[0][axis] < GetSearch()->GetTolerance()) thin = axis + 1;
  }
  return thin;
}

// ---- Parts

VyrHybPart::VyrHybPart(const VyrHybBox& box, VyrHybNeighbour* search) : VyrHybVicinity(search), box_(box) {}

VyrHybPart::VyrHybPart(const VyrHybBox& box, const VyrHybPosition& position, VyrHybPart* father)
    : VyrHybVicinity(father->GetSearch()), box_(box), father_(father), position_(position) {}

// Gives back the reference taken in AddPt. GetKey goes through the search, which must therefore
// outlive its parts.
VyrHybPart::~VyrHybPart() {
  for (VyrPoint* point : points_) {
    point->RemoveAttribute(GetKey());
    point->RemoveAttribute(GetBorderKey());
    point->Release();
  }
}

// One key serves the parts of all searches, unlike GetKey, which belongs to one search.
int VyrHybPart::GetBorderKey() {
  static const int key = VyrGiveUniqueAttributeKey();
  return key;
}

void VyrHybPart::Store(VyrPoint* point, int key) {
  VyrHybPart* const own = this;
  point->PutAttribute(key, sizeof(own), &own);
}

// Returns null for a point that carries no part under this key. The size read must match the one
// written by Store.
VyrHybPart* VyrHybPart::GetStoredPart(const VyrGeometry* point, int key) {
  if (!point) VyrKronull();
  VyrHybPart* part = nullptr;
  return point && point->GetAttribute(key, sizeof(part), &part) ? part : nullptr;
}

VyrHybPart* VyrHybPart::GetNearBorderPart(const VyrGeometry* point) {
  return GetStoredPart(point, GetBorderKey());
}

void VyrHybPart::AddPt(VyrPoint* point) {
  if (VyrIsMissing({point})) return;
  if (!cloud_) {
    cloud_ = std::make_unique<VyrHybCloudBox>(*point, GetSearch());
  } else {
    // Once a point makes the cloud too large the count drops to 0 and stays there, so a count
    // above 0 means that the whole cloud is within tolerance.
    clusterCount_ = cloud_->AddPoint(*point) && clusterCount_ ? clusterCount_ + 1 : 0;
  }
  point->AddRef();
  points_.Append(point);
}

void VyrHybPart::Finish() {
  if (IsBasic()) {
    for (VyrPoint* point : points_) Store(point, GetKey());
    return;
  }
  const int thin = cloud_->ComputeCenter();
  VyrHybBox::Corner split = cloud_->GetQuantils();
  // On a thin axis the middle would cut through a flat cloud, so the plane moves a third of the
  // way to the low end of the part: middle 3 and low end 0 give 2.
  if (thin) split[thin - 1] = (2 * split[thin - 1] + box_.GetFirstEnd()[thin - 1]) / 3;
  box_.SetQuantils(split);
  Split();
}

// The split of box_ must be set before this call, because the child boxes are cut from it. The
// part keeps its own points as well, so inner parts list everything below them.
void VyrHybPart::Split() {
  for (int octant = 0; octant < 8; ++octant) {
    const VyrHybPosition position(octant);
    children_[octant].reset(new VyrHybPart(VyrHybBox(position, box_, GetSearch()), position, this));
  }
  for (VyrPoint* point : points_) {
    VyrHybPosition position;
    const bool isNear = box_.GetPtPosition(*point, position);
    VyrHybPart& child = *children_[position.DirectionToNumber()];
    if (isNear) child.Store(point, GetBorderKey());
    child.AddPt(point);
  }
  // Children are finished only after all points are handed out, since Finish decides from the
  // complete cloud whether to split again.
  for (const auto& child : children_) child->Finish();
}

// Directions 0 to 2 go up their axis, 3 to 5 go down. If the part already lies on that side of its
// father, the father is asked; otherwise it is the sibling with that bit flipped. For bits 1, 0,
// 0, direction 3 gives octant 0, and direction 0 asks the father. The root answers with itself.
VyrHybPart* VyrHybPart::GetAdjacentPart(int direction) {
  if (!father_) return this;
  const int axis = direction % 3, bit = position_.GetCoord(axis);
  if (bit == (direction < 3)) return father_->GetAdjacentPart(direction);
  VyrHybPosition beside(position_);
  beside.SetCoord(axis, 1 - bit);
  return father_->children_[beside.DirectionToNumber()].get();
}

// Checks that other covers this part on the two axes across the direction. The distance along the
// direction is not tested.
bool VyrHybPart::IsPossiblyAdjacentPart(const VyrHybPart* other, int direction) const {
  if (!other) return false;
  for (int axis = 0; axis < 3; ++axis) {
    if (axis == direction % 3) continue;
    const double low = other->box_.GetFirstEnd()[axis], high = other->box_.GetSecondEnd()[axis];
    if (box_.GetFirstEnd()[axis] < low || box_.GetSecondEnd()[axis] > high) return false;
  }
  return true;
}

VyrHybPart* VyrHybPart::GetSmallestAdjacentPart(int direction, VyrHybPart* candidate) {
  if (!candidate) candidate = GetAdjacentPart(direction);
  while (IsPossiblyAdjacentPart(candidate, direction)) {
    // Down into the one child on the near side that still touches all of this part.
    VyrHybPart* within = nullptr;
    int count = 0;
    for (const auto& child : candidate->children_) {
      // Going down an axis, the touching children are the upper ones (bit 1); going up, the lower
      // ones.
      if (!child || child->position_.GetCoord(direction % 3) != (direction >= 3)) continue;
      if (child.get() == this || !IsPossiblyAdjacentPart(child.get(), direction)) continue;
      within = child.get();
      ++count;
    }
    // No single child covers this part, so the candidate is the smallest that does. It may be an
    // inner part.
    if (count != 1) return candidate;
    candidate = within;
  }
  return nullptr;
}

// True for an ancestor at any height, but not for the part itself.
bool VyrHybPart::IsFatherOf(const VyrHybPart* part) const {
  for (const VyrHybPart* above = part ? part->father_ : nullptr; above; above = above->father_) {
    if (above == this) return true;
  }
  return false;
}

// Walks the basic parts in octant order. An inner part gives its first basic descendant; after
// octant 7 the walk climbs until a later sibling exists, and null ends it.
VyrHybPart* VyrHybPart::NextBasic() const {
  const auto goDown = [](VyrHybPart* part) {
    while (part && !part->IsBasic()) part = part->children_[0].get();
    return part;
  };
  if (!IsBasic()) return goDown(children_[0].get());
  for (const VyrHybPart* part = this; part->father_; part = part->father_) {
    const int octant = part->position_.DirectionToNumber();
    if (octant < 7) return goDown(part->father_->children_[octant + 1].get());
  }
  return nullptr;
}

// Collects only basic parts exactly depth levels down. One met earlier has no children and adds
// nothing.
void VyrHybPart::ScanBasics(int depth, VyrListPtrVyrPoint& points) const {
  if (depth < 1) {
    if (IsBasic()) points.Append(points_);
    return;
  }
  for (const auto& child : children_) {
    if (child) child->ScanBasics(depth - 1, points);
  }
}

// Climbs 1 to levels steps and descends the rest beside the own branch. With levels 2 it scans the
// children of the siblings, then the siblings of the father. With levels 1 the part itself is
// included.
void VyrHybPart::SeekNeighbours(int levels, VyrListPtrVyrPoint& points) const {
  for (int up = 1; up <= levels; ++up) {
    const VyrHybPart* above = this;
    int climbed = 0;
    // Near the root the climb stops early, so the same ancestor can be scanned again; the caller
    // removes the duplicates.
    for (; climbed < up && above->father_; ++climbed) above = above->father_;
    for (const auto& child : above->children_) {
      if (child && !child->IsFatherOf(this)) child->ScanBasics(levels - climbed, points);
    }
  }
}

// Appends the points strictly closer than the tolerance from the parts adjacent in the six
// directions. Points of this part itself are not searched unless an adjacent part contains them.
void VyrHybPart::SeekRealNeighbours(const VyrPoint& point, VyrListPtrVyrPoint& points) {
  if (!father_) return;
  const double limit = GetSearch()->GetTolerance() * GetSearch()->GetTolerance();
  const VyrMathPoint place = point.GetMathPoint();
  for (int direction = 0; direction < 6; ++direction) {
    const VyrHybPart* const part = GetSmallestAdjacentPart(direction);
    if (!part) continue;
    for (VyrPoint* other : part->points_) {
      if (other->GetMathPoint().SquareDistanceTo(place) < limit) points.Append(other);
    }
  }
}

// ---- Searches

VyrHybNeighbour::VyrHybNeighbour(VyrGeoFactory* factory, double tolerance)
    : tolerance_(tolerance < 0 ? factory->GetResolution() : tolerance) {}

VyrHybNeighbour::~VyrHybNeighbour() = default;

int VyrHybNeighbour::GetKey() {
  if (!key_) key_ = VyrGiveUniqueAttributeKey();
  return key_;
}

void VyrHybNeighbour::SetList(const VyrListPtrVyrPoint& points) {
  points_ = points;
  Initialize();
}

void VyrHybNeighbour::BuildParts() {
  VyrMathBox box;
  for (const VyrPoint* point : points_) box.AddInside(point->GetMathPoint());
  // Replacing the root destroys the previous tree, which strips its keys from the points. This has
  // to come before Finish stores the new ones.
  root_ = std::make_unique<VyrHybPart>(VyrHybBox(box, this), this);
  for (VyrPoint* point : points_) root_->AddPt(point);
  root_->Finish();
}

VyrHybSingleNeighb::VyrHybSingleNeighb(VyrGeoFactory* factory, const VyrListPtrVyrPoint& points)
    : VyrHybNeighbour(factory) {
  SetList(points);
}

void VyrHybSingleNeighb::Initialize() {
  BuildParts();
  point_ = nullptr;
}

// Replaces the list by that of the next level. True only means that the level was within maxLevel;
// the list may be empty.
bool VyrHybSingleNeighb::FindNextNeighbours(int maxLevel) {
  neighbours_.RemoveAll();
  if (++level_ > maxLevel) return false;
  if (const VyrHybPart* part = VyrHybPart::GetStoredPart(point_, GetKey())) {
    part->SeekNeighbours(level_, neighbours_);
    neighbours_.RemoveDuplicates();
  }
  return true;
}

// Pass the previous result as after to continue. The level restarts only when the point changes,
// so the same point with a null after goes on from the current level.
VyrPoint* VyrHybSingleNeighb::NextNeighbour(VyrPoint* point, const VyrPoint* after, int maxLevel) {
  if (point != point_) {
    point_ = point;
    level_ = 0;
    if (!FindNextNeighbours(maxLevel)) return nullptr;
  }
  do {
    for (int i = neighbours_.Locate(after) + 1; i <= neighbours_.Size(); ++i) {
      if (neighbours_[i] != point) return neighbours_[i];
    }
    // The next level has a new list, which is read from its beginning.
    after = nullptr;
  } while (FindNextNeighbours(maxLevel));
  return nullptr;
}

VyrHybNeighbFace::VyrHybNeighbFace(VyrGeoFactory* factory, const VyrHybCells& faces) : VyrHybSingleNeighb(factory) {
  VyrListPtrVyrPoint centers;
  VyrHybCellsIter walk(faces);
  while (VyrHybCell* cell = walk.Next()) {
    auto* const face = static_cast<VyrHybFace*>(cell);
    VyrPoint* const center = face->GetCenterPoint();
    if (!center) continue;
    // Faces sharing a centre point do not replace each other: the one already attached stays.
    if (!VyrHybCell::GetHybCell(center, VyrHybFace::GetKey())) face->AttachTo(center);
    centers.Append(center);
  }
  SetList(centers);
}

VyrHybFace* VyrHybNeighbFace::NextFace(VyrHybFace* face, VyrHybFace* after) {
  constexpr int kLevels = 3;
  if (VyrIsMissing({face})) return nullptr;
  const VyrPoint* const start = after ? after->GetCenterPoint() : nullptr;
  const VyrPoint* const next = NextNeighbour(face->GetCenterPoint(), start, kLevels);
  return next ? static_cast<VyrHybFace*>(VyrHybCell::GetHybCell(next, VyrHybFace::GetKey())) : nullptr;
}

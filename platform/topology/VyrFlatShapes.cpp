#include "VyrFlatShapes.h"

#include "VyrCartesianPoint.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroSpecialAccess.h"
#include "VyrLateMaking.h"
#include "VyrLine.h"
#include "VyrMacroPoint.h"
#include "VyrMathBox.h"
#include "VyrObjectRegistry.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrVertex.h"

// ---- The net

VyrMathVector VyrFlatNet::FindNormal(int piece) const {
  const std::span<const int> around = corners[piece];
  const VyrMathPoint& origin = points[around[0]];
  VyrMathVector normal;
  for (std::size_t i = 1; i + 1 < around.size(); ++i) {
    normal += (points[around[i]] - origin) ^ (points[around[i + 1]] - origin);
  }
  return normal;
}

VyrMathPlane VyrFlatNet::FindPlane(int piece) const {
  const std::span<const int> around = corners[piece];
  const VyrMathPoint& origin = points[around[0]];
  const VyrMathVector along = points[around[1]] - origin;
  return {origin, along, FindNormal(piece) ^ along};
}

// ---- The shapes

namespace {
// Of a vertex: its macro point, and a free point when it has no edges any more.
constexpr int kTagsOfPoint = 2;
// Of an edge, beside its p-curves: line, edge curve and the ends on it.
constexpr int kTagsOfCurve = 4;

// As the edge's curve has it.
VyrMathPoint EvalEnd(const VyrMathPoint& from, const VyrMathPoint& to) {
  const VyrMathLine line(from, to);
  return VyrMathLine(from, line.GetDirection()).Eval(from.DistanceTo(to));
}
}  // namespace

VyrFlatShapes::VyrFlatShapes(VyrGeoFactory* factory, VyrFlatNet net, const std::array<unsigned int, 3>& firstCells)
    : VyrGeometry(factory),
      first_(this),
      net_(std::move(net)),
      places_(net_.points),
      firstCells_(firstCells),
      firstPlane_(factory->GetRegistry().Reserve(net_.planes.size())),
      firstPoint_(factory->GetRegistry().Reserve(kTagsOfPoint * net_.points.size())),
      firstCurve_(factory->GetRegistry().Reserve(kTagsOfCurve * net_.edges.size() + net_.piecesAt.items.size())) {
  std::vector<bool> isKnown(net_.points.size());
  for (const auto& [start, end] : net_.edges) {
    if (!isKnown[end]) places_[end] = EvalEnd(net_.points[start], net_.points[end]);
    isKnown[start] = isKnown[end] = true;
  }
}

void VyrFlatShapes::GetChildren(VyrListPtrVyrGeometry& children, int) const {
  if (first_ != this) children.Append(first_);
  for (VyrGeometry* const shape : kept_) children.Append(shape);
}

// ---- Copies

VyrFlatShapes::VyrFlatShapes(VyrFlatShapes& first) : VyrGeometry(first.GetFactory()), first_(&first) {
  AddUse(&first);
}

void VyrFlatShapes::LeaveModel() {
  if (first_->forCopies_ == this) first_->forCopies_ = nullptr;
}

VyrFlatShapes* VyrFlatShapes::TakeCopy(const VyrCell& original, const VyrCell& copy) {
  VyrFlatShapes* const place = first_->NeedPlaceForCopy();
  place->numbers_[copy.GetTag()] = GetNumber(original);
  ++place->countCopies_;
  return place;
}

// As many as there are cells wait together at most: the numbers of those that have gone stay until the last one goes.
VyrFlatShapes* VyrFlatShapes::NeedPlaceForCopy() {
  const std::size_t most = net_.points.size() + net_.edges.size() + net_.planes.size();
  if (!forCopies_ || forCopies_->countCopies_ == most) {
    forCopies_ = new VyrFlatShapes(*this);
    GetFactory()->GiveUp(forCopies_);  // it goes also when memory ends before the first copy waits there
  }
  isShared_ = true;
  return forCopies_;
}

int VyrFlatShapes::GetNumber(const VyrCell& cell) const {
  return first_ == this ? static_cast<int>(cell.GetTag() - firstCells_[cell.GetDimension()])
                        : numbers_.Get(cell.GetTag());
}

// ---- What cells ask for

unsigned int VyrFlatShapes::GetFirstTagFor(const VyrCell& cell) const {
  const int number = GetNumber(cell);
  if (cell.GetDimension() == 0) return first_->firstPoint_ + kTagsOfPoint * number;
  if (cell.GetDimension() == 1) {
    return first_->firstCurve_ + kTagsOfCurve * number + first_->net_.piecesAt.ends[number];
  }
  return first_->firstPlane_ + first_->net_.planes[number];
}

// All or none.
void VyrFlatShapes::Keep(std::initializer_list<VyrGeometry*> shapes) {
  kept_.insert(kept_.end(), shapes);
  for (VyrGeometry* const shape : shapes) AddUse(shape);
}

VyrPlane* VyrFlatShapes::NeedPlane(const VyrFace& face) {
  return first_->NeedPlane(GetNumber(face));
}

// It may be needed for an edge before its faces ask, and all must get the same.
VyrPlane* VyrFlatShapes::NeedPlane(int piece) {
  const int first = net_.planes[piece];
  VyrPlane*& plane = planes_[first];
  if (plane) return plane;
  VyrLateMaking making(*this, firstPlane_ + first);
  VyrPlane* const made = making.GetFactory().CreatePlane(net_.FindPlane(first));
  Keep({made});
  plane = made;
  making.Keep();
  return plane;
}

VyrFlatShapes::Segment VyrFlatShapes::NeedSegment(VyrGeoFactory& factory, const VyrEdge& edge) {
  const int number = GetNumber(edge);
  if (!first_->isShared_) return MakeSegment(factory, number);
  Segment& known = first_->segments_[number];
  if (known.curve) return known;
  const Segment made = first_->MakeSegment(factory, number);
  first_->Keep({made.curve, made.ends[0], made.ends[1]});
  return known = made;
}

VyrFlatShapes::Segment VyrFlatShapes::MakeSegment(VyrGeoFactory& factory, int edge) {
  const auto [start, end] = net_.edges[edge];
  VyrFewList<VyrPlane*, 2> planes;
  for (const int piece : net_.piecesAt[edge]) {
    VyrPlane* const plane = NeedPlane(piece);
    if (std::find(planes.begin(), planes.end(), plane) == planes.end()) planes.push_back(plane);
  }
  VyrLine* const line = factory.CreateLine(net_.points[start], net_.points[end]);
  VyrListPtrVyrCurve curves{line};
  for (VyrPlane* const plane : planes) {
    VyrSurParam from, to;
    plane->GetParam(net_.points[start], from);
    plane->GetParam(net_.points[end], to);
    curves.Append(new VyrPLine(&factory, plane, from, to));
  }
  const VyrCrvLimits limits = line->GetLimits();
  Segment made{factory.CreateEdgeCurve(curves), {}};
  made.ends[0] = factory.CreatePointOnEdgeCurve(made.curve, line, limits.GetLow());
  made.ends[1] = factory.CreatePointOnEdgeCurve(made.curve, line, limits.GetHigh());
  return made;
}

// The edges at a copy may have become others than those at the original: then it gets a point of its own. So does a
// removed vertex, whose edges may have no ends yet.
VyrMacroPoint* VyrFlatShapes::NeedPoint(VyrGeoFactory& factory, const VyrVertex& vertex,
                                        const VyrListPtrVyrPoint& ends) {
  const auto make = [&] {
    return factory.CreateMacroPoint(ends.Size() ? ends
                                                : VyrListPtrVyrPoint{factory.CreateCartesianPoint(GetPlace(vertex))});
  };
  if (!first_->isShared_) return make();
  if (!vertex.IsDeleted()) {
    VyrMacroPoint*& known = first_->points_[GetNumber(vertex)];
    if (!known) {
      VyrMacroPoint* const made = make();
      first_->Keep({made});
      return known = made;
    }
    const auto isThere = [&](const VyrPoint* end) { return known->IsContaining(end); };
    if (known->GetNbPoints() == std::max(ends.Size(), 1) && std::ranges::all_of(ends, isThere)) return known;
  }
  VyrLateMaking making(vertex, factory.GetRegistry().Reserve(kTagsOfPoint));
  VyrMacroPoint* const own = make();
  making.Keep();
  return own;
}

const VyrMathPoint& VyrFlatShapes::GetPlace(const VyrVertex& vertex) const {
  return first_->places_[GetNumber(vertex)];
}

// Edits ask for the shapes of what they change.
bool VyrFlatShapes::AddCorners(const VyrFace& face, VyrMathBox& box) const {
  const std::size_t count = net_.points.size() + net_.edges.size() + net_.planes.size();
  if (isShared_ || first_ != this || VyrKroSpecialAccess::GetUseCount(this) != static_cast<int>(count)) return false;
  for (const int corner : net_.corners[GetNumber(face)]) box.AddInside(places_[corner]);
  return true;
}

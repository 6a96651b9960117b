#include "VyrFlatShapes.h"

#include "VyrCartesianPoint.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrLateMaking.h"
#include "VyrLine.h"
#include "VyrMacroPoint.h"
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
      net_(std::move(net)),
      places_(net_.points),
      planes_(net_.planes.size()),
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
  for (VyrPlane* const plane : planes_) {
    if (plane) children.Append(plane);
  }
}

int VyrFlatShapes::GetNumber(const VyrCell& cell) const {
  return static_cast<int>(cell.GetTag() - firstCells_[cell.GetDimension()]);
}

unsigned int VyrFlatShapes::GetFirstTagFor(const VyrCell& cell) const {
  const int number = GetNumber(cell);
  if (cell.GetDimension() == 0) return firstPoint_ + kTagsOfPoint * number;
  if (cell.GetDimension() == 1) return firstCurve_ + kTagsOfCurve * number + net_.piecesAt.ends[number];
  return firstPlane_ + net_.planes[number];
}

// It may be needed for an edge before its faces ask, and all must get the same.
VyrPlane* VyrFlatShapes::NeedPlane(int piece) {
  const int first = net_.planes[piece];
  VyrPlane*& plane = planes_[first];
  if (plane) return plane;
  VyrLateMaking making(*this, firstPlane_ + first);
  VyrPlane* const made = making.GetFactory().CreatePlane(net_.FindPlane(first));
  AddUse(made);
  plane = made;
  making.Keep();
  return plane;
}

VyrPlane* VyrFlatShapes::NeedPlane(const VyrFace& face) {
  return NeedPlane(GetNumber(face));
}

VyrFlatShapes::Segment VyrFlatShapes::MakeSegment(VyrGeoFactory& factory, const VyrEdge& edge) {
  const int number = GetNumber(edge);
  const auto [start, end] = net_.edges[number];
  VyrFewList<VyrPlane*, 2> planes;
  for (const int piece : net_.piecesAt[number]) {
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

VyrMacroPoint* VyrFlatShapes::MakePoint(VyrGeoFactory& factory, const VyrVertex& vertex,
                                        const VyrListPtrVyrPoint& ends) const {
  return factory.CreateMacroPoint(ends.Size() ? ends
                                              : VyrListPtrVyrPoint{factory.CreateCartesianPoint(GetPlace(vertex))});
}

VyrMathPoint VyrFlatShapes::GetPlace(const VyrVertex& vertex) const {
  return places_[GetNumber(vertex)];
}

/*
 * Presents a single vertex as a tessellation, so that code written for meshes can treat it like an
 * edge or a face. The mesh has one point, with index 0, and one point element. Iterator,
 * converter, box and elements describe that same point, and what reads its coordinates goes
 * through GetVertexPoint, where a vertex without a point fails.
 */
#include "VyrDistanceVertexTess.h"

#include "VyrDistanceElementVisitor.h"
#include "VyrDistancePointConverter.h"
#include "VyrDistancePointElements.h"
#include "VyrKronull.h"
#include "VyrPoint.h"
#include "VyrStatus.h"
#include "VyrVertex.h"

namespace {

// Runs over index 0 alone: one Next puts it at the end, and Begin makes it usable again.
class OnlyVertex : public VyrDistanceVertexIterator {
public:
  int GetIndex() const override { return index_; }
  void Begin() override { index_ = 0; }
  void Next() override { ++index_; }
  bool IsAtEnd() const override { return index_ > 0; }

private:
  int index_ = 0;
};

class VertexConverter : public VyrDistancePointConverter {
public:
  explicit VertexConverter(VyrDistanceVertexTess& tessellation) : tessellation_(tessellation) {}
  // The element is ignored, as there is only one point it can be. The result is left in place_,
  // with the vertex as its support.
  int VisitPoint(VyrDistancePointElement&) override { return tessellation_.GetVertexPointOnCell(0, place_); }

private:
  VyrDistanceVertexTess& tessellation_;
};

}  // namespace

std::unique_ptr<VyrDistanceVertexIterator> VyrDistanceVertexTess::CreateVertexIterator(bool) {
  return std::make_unique<OnlyVertex>();
}

VyrCell* VyrDistanceVertexTess::GetCell() const {
  return vertex_;
}

int VyrDistanceVertexTess::GetVertexPoint(int vertex, VyrMathPoint& point) {
  if (vertex != 0 || !vertex_->GetPoint()) return E_FAIL;
  point = vertex_->GetMathPoint();
  return S_OK;
}

int VyrDistanceVertexTess::GetVertexPointOnCell(int vertex, PointOnCellTess& place) {
  VyrMathPoint point;
  if (GetVertexPoint(vertex, point) != S_OK) return E_FAIL;
  place.SetOnVertex(vertex_, point);
  return S_OK;
}

// Not meant to be called: it raises a fatal error and sets neither the distance nor the place.
bool VyrDistanceVertexTess::DistanceFrom(const VyrMathPoint&, double, double, bool, double&, PointOnCellTess&) {
  VyrFatalError("AssertionFailed:FALSE");
}

std::unique_ptr<VyrDistancePointConverter> VyrDistanceVertexTess::CreatePointConverter() {
  return std::make_unique<VertexConverter>(*this);
}

void VyrDistanceVertexTess::ComputeBox(VyrMathBox& box) {
  VyrMathPoint point;
  // Without a point the box stays as it came in.
  if (GetVertexPoint(0, point) == S_OK) box.AddInside(point);
}

std::unique_ptr<VyrDistanceElementList> VyrDistanceVertexTess::CreateElements(bool) {
  VyrMathPoint point;
  // The caller gets null here, not an empty list.
  if (GetVertexPoint(0, point) != S_OK) return nullptr;
  auto elements = std::make_unique<VyrDistanceElementList>();
  elements->Add(std::make_unique<VyrDistancePointElement>(point));
  return elements;
}

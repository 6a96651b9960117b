/*
 * Runs the geodesic by direction for callers that want its raw outcome instead of a body. Without
 * point sets, Run builds a tree of results, which GetResultTree hands over. With a first point
 * set, the line goes into the sets and no tree is made. Changing the start, direction or length
 * drops the tree, because Run does nothing while one is there.
 */
#include "VyrSketchGeodesicNewCx2.h"

#include "SketchErrors.h"
#include "VyrAs.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrSketchResultIteratorCx2.h"
#include "VyrVertexInFace.h"

VyrSketchGeodesicNewCx2::VyrSketchGeodesicNewCx2(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                 VyrBody* body, VyrGeometry* support, VyrGeometry* startPoint,
                                                 VyrMathVector* direction, double length)
    : factory_(factory), configuration_(configuration) {
  if (direction) input_.direction = *direction;
  input_.length = length;
  input_.tolerance = 1e-4;
  const bool isRefused = VyrAs<VyrVertexInFace>(startPoint) != nullptr;
  // Errors are dropped here, but they leave the support or start empty, so Run raises one from
  // ValidGeometry. A vertex in a face ends the same way.
  if (!input_.InitSupportGeometry(support, body) && !isRefused) input_.InitPointGeometry(startPoint);
}

VyrSketchGeodesicNewCx2::~VyrSketchGeodesicNewCx2() = default;

void VyrSketchGeodesicNewCx2::ChangePoint(VyrGeometry* carrier, VyrSurParam* parameter) {
  tree_.reset();
  RaiseSketchError(input_.InitPointGeometry(carrier, parameter));
}

void VyrSketchGeodesicNewCx2::ChangeTangent(VyrMathVector* direction) {
  tree_.reset();
  input_.direction.reset();
  if (direction) input_.direction = *direction;
}

void VyrSketchGeodesicNewCx2::ChangeLength(double length) {
  tree_.reset();
  input_.length = length;
}

void VyrSketchGeodesicNewCx2::SetPointSets(std::unique_ptr<VyrMathSetOfPointsND> first,
                                           std::unique_ptr<VyrMathSetOfPointsND> second) {
  firstSet_ = std::move(first);
  secondSet_ = std::move(second);
  // Plain pointers into the sets owned above, so they must be renewed whenever the sets are. A
  // null first set brings Run back to the tree.
  points_.points = firstSet_.get();
  points_.records = secondSet_.get();
}

void VyrSketchGeodesicNewCx2::AddFaces(const VyrListPtrVyrFace& faces) {
  points_.faces.Append(faces);
}

void VyrSketchGeodesicNewCx2::Run() {
  if (VyrIsMissing({factory_}) || tree_) return;
  RaiseSketchError(input_.ValidGeometry(factory_));
  if (points_.points) {
    TopoGeodesicPtDirSafe(factory_, configuration_, input_, points_, enhancement_);
    return;
  }
  auto tree =
      std::make_unique<VyrSketchResultIteratorCx2>(factory_, configuration_, input_.supportBody, input_.supportShell);
  TopoGeodesicPtDirSafe(factory_, configuration_, input_, *tree, enhancement_);
  tree->GoToRoot();
  if (tree->GetCurrent()) tree->ConnectVertices();
  // Stored only when complete: if a step above throws, tree_ stays empty and Run can be tried
  // again.
  tree_ = std::move(tree);
}

std::unique_ptr<VyrSketchResultIteratorCx2> VyrSketchGeodesicNewCx2::GetResultTree() {
  // Leaves tree_ empty, so a second call gives null and the next Run computes afresh.
  return std::move(tree_);
}

/*
 * Finds the least distance between two bodies by measuring pairs of vertices, edges and faces, one
 * pair of dimensions after another, then optionally looking whether one body lies inside a volume
 * of the other. RunOnBodies orders the bodies and prepares the shared data_, and Dispatch walks
 * the pairs of dimensions. What is found so far becomes the bound for later steps, so a later find
 * replaces it only by being nearer. Kernels want the cell of higher dimension first, hence mixed
 * pairs run a second time with the bodies exchanged in data_ and the result mirrored along. Bounds
 * and the stop threshold are squared, whereas a driver result holds the plain distance. Negative
 * statuses are failures, and S_FALSE means that nothing nearer was found.
 */
#include "VyrDistanceMinBodyBodyDriver.h"

#include <algorithm>
#include <utility>

#include "VyrBody.h"
#include "VyrCanonicalDistanceMinCellCell.h"
#include "VyrDistanceComputationData.h"
#include "VyrDistanceMinEdgeEdgeKernel.h"
#include "VyrDistanceMinEdgeVertexKernel.h"
#include "VyrDistanceMinFaceEdgeKernel.h"
#include "VyrDistanceMinFaceFaceKernel.h"
#include "VyrDistanceMinFaceVertexKernel.h"
#include "VyrDistanceMinVertexVertexKernel.h"
#include "VyrDistanceMinVolumeBodyKernel.h"
#include "VyrDistanceNodePairs.h"
#include "VyrDistanceTraceSwitch.h"
#include "VyrDistanceUtilities.h"
#include "VyrDistanceVertexPairTess.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrKroOutput.h"
#include "VyrPolyAABBTree.h"
#include "VyrStatus.h"
#include "VyrVertex.h"

namespace {

using KernelResult = std::unique_ptr<VyrDistanceMinKernelResult>;

// Indexed by cell dimension, 0 to 2. Volumes have no entry, so Keep must get cells of lower
// dimension; LookIntoVolume traces with a label of its own.
const char* const kKinds[] = {"Vertex", "Edge", "Face"};

// The first body takes the place of the second one and back.
class Exchange {
public:
  // The destructor swaps back on each way out of the scope, so code after it sees the sides in
  // their usual order again.
  explicit Exchange(VyrDistanceComputationData& data) : data_(data) { data_.SwapBodies(); }
  ~Exchange() { data_.SwapBodies(); }
  // A copy would swap back a second time and leave the bodies exchanged.
  Exchange(const Exchange&) = delete;

private:
  VyrDistanceComputationData& data_;
};

// The distance comes as a separate argument because signed mode traces the negated value while the
// result keeps the positive one.
void TraceResult(const std::string& label, const VyrDistanceDriverResult& result, double distance) {
  if (!VyrDistanceComputationData::IsOutputEnabled(1)) return;
  VyrKroOutput::GetOut() << label << " (" << result.cells[0]->GetTag() << "-" << result.cells[1]->GetTag()
                         << ") Kernel returned Dist = " << distance << "\n";
}

// A cell with its position in its body's list.
struct Place {
  VyrCell* cell;
  int position;
};

// The position is looked up in the table of the cell's own dimension. The side must be the one the
// cell has at this moment, which during an exchange is the swapped one.
Place GetPlace(const VyrDistanceComputationData& data, VyrDistanceSide side, VyrCell* cell) {
  return {cell, data.GetBodyData(side).cells[cell->GetDimension()].Locate(cell)};
}

// ---- Each kernel with the cells that it measures
int RunKernel(VyrDistanceMinEdgeVertexKernel& kernel, const Place (&at)[2], VyrDistanceComputationData* data,
              KernelResult& found) {
  // The casts in these overloads are unchecked: they rely on ChooseMeasure pairing the kernel with
  // the dimensions of the tables that the cells come from.
  return kernel.Run(static_cast<VyrEdge*>(at[0].cell), static_cast<VyrVertex*>(at[1].cell), found, data);
}
int RunKernel(VyrDistanceMinEdgeEdgeKernel& kernel, const Place (&at)[2], VyrDistanceComputationData* data,
              KernelResult& found) {
  return kernel.Run(static_cast<VyrEdge*>(at[0].cell), static_cast<VyrEdge*>(at[1].cell), at[0].position,
                    at[1].position, data, found);
}
int RunKernel(VyrDistanceMinFaceVertexKernel& kernel, const Place (&at)[2], VyrDistanceComputationData* data,
              KernelResult& found) {
  // A vertex goes without its position; just the face's position is handed on.
  return kernel.Run(static_cast<VyrFace*>(at[0].cell), static_cast<VyrVertex*>(at[1].cell), found, data,
                    at[0].position);
}
int RunKernel(VyrDistanceMinFaceEdgeKernel& kernel, const Place (&at)[2], VyrDistanceComputationData* data,
              KernelResult& found) {
  return kernel.Run(static_cast<VyrFace*>(at[0].cell), static_cast<VyrEdge*>(at[1].cell), found, data, at[0].position,
                    at[1].position);
}
int RunKernel(VyrDistanceMinFaceFaceKernel& kernel, const Place (&at)[2], VyrDistanceComputationData* data,
              KernelResult& found) {
  return kernel.Run(static_cast<VyrFace*>(at[0].cell), static_cast<VyrFace*>(at[1].cell), found, data, at[0].position,
                    at[1].position);
}

// Dimension 2 yields false, so face-face pairs are not skipped on this account.
bool IsAtBorder(const VyrDistanceBodyData& data, int dimension) {
  return (dimension == 0 && data.verticesAtBorder) || (dimension == 1 && data.edgesAtBorder);
}

// Without box trees.
int MeasureAllPairs(const VyrCellHashTable& cells1, const VyrCellHashTable& cells2, double bound, double stopThreshold,
                    const VyrDistanceCellMeasure& measure, KernelResult& best) {
  // Each find lowers the bound that the next pair gets. With a bound of 100 and a pair at squared
  // distance 25, the bound becomes 25; a later pair at 25 is passed over, so the first of equally
  // near pairs stays.
  for (VyrCell* const cell1 : cells1) {
    for (VyrCell* const cell2 : cells2) {
      KernelResult found;
      const int status = measure(cell1, cell2, bound, found);
      if (status < 0) return status;
      if (!found || found->squaredDistance >= bound) continue;
      bound = found->squaredDistance;
      best = std::move(found);
      // Both values are squared. Below the threshold the bodies count as touching, and the
      // remaining pairs are not measured.
      if (bound < stopThreshold) return S_OK;
    }
  }
  return best ? S_OK : S_FALSE;
}

// Exchanges the ends, and keeps what encloses a body.
void Mirror(std::unique_ptr<VyrDistanceDriverResult>& result) {
  // Swapping twice restores the order, which RunOnBodies and RunExchanged rely on when they mirror
  // before and after a step.
  if (!result) return;
  std::swap(result->points[0], result->points[1]);
  std::swap(result->cells[0], result->cells[1]);
  std::swap(result->onBoundary[0], result->onBoundary[1]);
  if (result->solution) result->solution = result->solution->GetMirrored();
}

}  // namespace

// The factor 0.05 applies to a square: with a squared resolution of 1e-6 the threshold is 5e-8, so
// contact then means a distance below about 0.00022 instead of 0.001. The bound starts at the
// square of the infinite size until a caller sets a smaller one.
VyrDistanceMinBodyBodyDriver::VyrDistanceMinBodyBodyDriver(VyrGeoFactory* factory, VyrTopData* topData,
                                                           bool isCalledFromOldOpe)
    : VyrDistanceBodyBodyDriverBase(factory, topData, nullptr, nullptr),
      stopThreshold_(factory->GetTolerance().GetSquareResolution() * (isCalledFromOldOpe ? 0.05 : 1.0)),
      squaredBound_(factory->GetInfinite() * factory->GetInfinite()),
      isNaive_(VyrDistanceUtilities::GetDebugSwitch(VyrDistanceUseNaiveDriver)),
      isCalledFromOldOpe_(isCalledFromOldOpe) {}

VyrDistanceMinBodyBodyDriver::~VyrDistanceMinBodyBodyDriver() = default;

// The flag is handed to data_ when that is constructed, so a change drops the data and the next
// RunOnBodies builds it anew.
void VyrDistanceMinBodyBodyDriver::SetMultipleUse(bool on) {
  if (on != multipleUse_) data_ = nullptr;
  multipleUse_ = on;
}

void VyrDistanceMinBodyBodyDriver::ResetBody(VyrBody* body) {
  if (data_) data_->ResetBody(body);
}

// The result goes in as well as out: one that is passed in, in the order of the caller's bodies,
// serves as a bound and stays if nothing nearer is found, still with S_OK when it passes
// validation. Without a result at the end the status is S_FALSE, and a result that fails
// validation gives E_FAIL.
int VyrDistanceMinBodyBodyDriver::RunOnBodies(VyrBody* body1, VyrBody* body2, Result& result) {
  // The older body leads: exchanged bodies answer alike, also where several places are equally near.
  const bool isExchanged = body2->GetTag() < body1->GetTag();
  // Tags 12 and 7 are exchanged, 7 and 12 are not. A result passed in must follow the same order.
  if (isExchanged) std::swap(body1, body2), Mirror(result);
  if (!data_) {
    data_ = std::make_unique<VyrDistanceComputationData>(body1, body2, multipleUse_, isCalledFromOldOpe_,
                                                         GetSoftwareConfiguration(), GetFactory());
  } else {
    // The data object is reused with new bodies; Initialize below runs on this path too.
    data_->SetBodies(body1, body2);
  }
  VyrCanonicalDistanceMinCellCell::ResetDumpCounter();
  int status = data_->Initialize();
  if (status == S_OK) status = Dispatch(result);
  // Done before the status is looked at, so the caller gets the original order back after a
  // failure as well.
  if (isExchanged) Mirror(result);
  if (status != S_OK) return status;
  return VyrDistanceValidateResult(result.get(), GetFactory()) ? S_OK : E_FAIL;
}

int VyrDistanceMinBodyBodyDriver::Dispatch(Result& result) {
  // Cheap pairs first: contact found there spares the others. Faces come last because the others have their borders.
  struct Kinds {
    int a, b;
  };
  // The first dimension is at least the second in each entry. {2, 1} measures faces of body 1
  // against edges of body 2, and the exchanged run then covers the edges of body 1 against the
  // faces of body 2.
  constexpr Kinds kInTreeOrder[] = {{0, 0}, {1, 0}, {2, 0}, {1, 1}, {2, 1}, {2, 2}};
  constexpr Kinds kNaiveOrder[] = {{0, 0}, {1, 0}, {1, 1}, {2, 0}, {2, 1}, {2, 2}};
  // The result holds a plain distance and the threshold is squared, hence the product.
  const auto isTouching = [&] { return result && result->distance * result->distance < stopThreshold_; };
  // Others can only be as near, and an earlier one goes before them.
  constexpr double kRounding = 1e-12;
  // The range gives a lower limit for the distance. With a limit of 10, a result at
  // 10.000000000005 shrinks to just under 10 and ends the search; without the rounding factor it
  // would go on for nothing.
  const auto isNearest = [&] { return result && result->distance * (1 - kRounding) <= data_->GetRange().least; };
  for (const auto& [a, b] : isNaive_ ? kNaiveOrder : kInTreeOrder) {
    if (isNearest()) break;
    // The minimum keeps a negative status and turns S_FALSE into S_OK, as contact may come from an
    // earlier step or from the result passed in.
    if (const int status = MeasureCells(a, b, result); status < 0 || isTouching()) return std::min(status, S_OK);
    // Equal dimensions are covered by one run, because exchanging the bodies would measure the
    // same pairs again.
    if (a == b || isNearest()) continue;
    const int status = RunExchanged(result, [&] { return MeasureCells(a, b, result); });
    if (status < 0 || isTouching()) return std::min(status, S_OK);
  }
  // Reached also after the loop ended early at the lower limit, but not after contact, which
  // returns directly.
  if (volumeStep_) {
    if (const int status = LookIntoVolume(result); status < 0 || isTouching()) return std::min(status, S_OK);
    if (const int status = RunExchanged(result, [&] { return LookIntoVolume(result); }); status < 0) return status;
  }
  return result ? S_OK : S_FALSE;
}

// The step reads the result as its bound, and LookIntoVolume also reads its points and cells, so
// the result has to be mirrored together with the bodies. The second mirroring applies to
// whichever result the step leaves.
template <class Step>
int VyrDistanceMinBodyBodyDriver::RunExchanged(Result& result, Step step) {
  const Exchange exchange(*data_);
  Mirror(result);
  const int status = step();
  Mirror(result);
  return status;
}

// One kernel serves all calls of the returned function and its copies. The function reads data_
// through this, so it must not outlive the driver and sees the sides as they stand at the time of
// the call.
template <class Kernel>
VyrDistanceCellMeasure VyrDistanceMinBodyBodyDriver::MakeMeasure(VyrDistanceKernelOptions options) {
  const VyrMathPoint* const initialPoint = initialPoint_ ? &*initialPoint_ : nullptr;
  auto kernel = std::make_shared<Kernel>(GetFactory(), GetSoftwareConfiguration(), initialPoint, options);
  return [this, kernel](VyrCell* cell1, VyrCell* cell2, double bound, KernelResult& found) {
    const Place places[2] = {GetPlace(*data_, VyrDistanceSide1, cell1), GetPlace(*data_, VyrDistanceSide2, cell2)};
    // Set before each run because the search lowers the bound from pair to pair.
    kernel->SetDistanceBound(bound);
    return RunKernel(*kernel, places, data_.get(), found);
  };
}

// The order of the tests matters: after the first two, dimension1 is 2, and (2, 0) falls through
// to the face-vertex kernel with its options. Vertex-vertex must not come here; MeasureCells takes
// it off before.
VyrDistanceCellMeasure VyrDistanceMinBodyBodyDriver::ChooseMeasure(int dimension1, int dimension2) {
  if (dimension1 == 1 && dimension2 == 0) return MakeMeasure<VyrDistanceMinEdgeVertexKernel>();
  if (dimension1 == 1) return MakeMeasure<VyrDistanceMinEdgeEdgeKernel>();
  if (dimension2 == 1) return MakeMeasure<VyrDistanceMinFaceEdgeKernel>();
  if (dimension2 == 2) return MakeMeasure<VyrDistanceMinFaceFaceKernel>();
  VyrDistanceKernelOptions options;
  options.allowNurbsWithoutInits = isCalledFromOldOpe_;
  options.boundedSearch = VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_DistanceBodyBody_FaceFaceNewImpl);
  return MakeMeasure<VyrDistanceMinFaceVertexKernel>(options);
}

// Takes the smaller of two squares: a result at 3 with a range up to 5 gives min(9, 25) = 9.
// Without a result squaredBound_ stands in for it.
double VyrDistanceMinBodyBodyDriver::GetBound(const VyrDistanceDriverResult* result) const {
  const double greatest = data_->GetRange().greatest;
  return std::min(result ? result->distance * result->distance : squaredBound_, greatest * greatest);
}

int VyrDistanceMinBodyBodyDriver::MeasureCells(int dimension1, int dimension2, Result& result) {
  if (dimension1 == 0) return MeasureVertices(result);
  const VyrDistanceBodyData &own = data_->GetBodyData(VyrDistanceSide1), &other = data_->GetBodyData(VyrDistanceSide2);
  if (own.cells[dimension1].Size() == 0 || other.cells[dimension2].Size() == 0) return S_FALSE;
  const VyrDistanceCellMeasure measure = ChooseMeasure(dimension1, dimension2);
  const double bound = GetBound(result.get());
  KernelResult found;
  int status;
  if (isNaive_) {
    status = MeasureAllPairs(own.cells[dimension1], other.cells[dimension2], bound, stopThreshold_, measure, found);
  } else {
    // Applies to the tree search alone; the naive search above measures these cells too.
    if (IsAtBorder(own, dimension1) || IsAtBorder(other, dimension2)) return S_FALSE;
    VyrPolyAABBTree* const tree1 = data_->AABBTree(VyrDistanceSide1, dimension1, bound);
    VyrPolyAABBTree* const tree2 = data_->AABBTree(VyrDistanceSide2, dimension2, bound);
    // A missing tree counts as nothing to find here, not as a failure.
    if (!tree1 || !tree2) return S_FALSE;
    auto* const search =
        VyrDistanceUtilities::GetDebugSwitch(VyrDistanceCallBPGMethod) ? ExploreNodePairs : FindNearestCells;
    status = search(tree1->GetRoot(), tree2->GetRoot(), bound, stopThreshold_, measure, found);
  }
  return status == S_OK ? Keep(found->MakeDriverResult(GetFactory()), result) : status;
}

// Chooses between a plain double loop and the search object kept with data_. Multiple use takes
// the latter even for few vertices.
int VyrDistanceMinBodyBodyDriver::MeasureVertices(Result& result) {
  const VyrCellHashTable& vertices1 = data_->GetBodyData(VyrDistanceSide1).cells[0];
  const VyrCellHashTable& vertices2 = data_->GetBodyData(VyrDistanceSide2).cells[0];
  if (vertices1.Size() == 0 || vertices2.Size() == 0) return S_FALSE;
  const bool isSingle = std::min(vertices1.Size(), vertices2.Size()) == 1 &&
                        VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_DistBB_NewImplInOldDistanceOpe);
  // At the given level, 1 vertex against 500 counts as few, whatever IsManyVertexPairs says of the
  // product.
  const bool isFew = isSingle || !VyrDistanceUtilities::IsManyVertexPairs(vertices1.Size(), vertices2.Size());
  if (isNaive_ || (isFew && !multipleUse_)) return MeasureFewVertices(result);

  bool hasNoVertex;
  VyrDistanceVertexPairTess* const search = data_->GetVertexPairTess(stopThreshold_, hasNoVertex);
  // A null search has two meanings: a body without usable vertices, which is no error, or a
  // failure.
  if (!search) return hasNoVertex ? S_FALSE : E_FAIL;
  Result found;
  const int status = VyrDistanceGetTessInits(*search, GetBound(result.get()), found);
  return found ? Keep(std::move(found), result) : std::min(status, S_FALSE);
}

int VyrDistanceMinBodyBodyDriver::MeasureFewVertices(Result& result) {
  std::vector<VyrDistanceCellElement> vertices[2];
  for (const VyrDistanceSide side : {VyrDistanceSide1, VyrDistanceSide2}) {
    const VyrDistanceBodyData& data = data_->GetBodyData(side);
    for (VyrCell* const vertex : data.cells[0]) {
      if (!data_->IsCellInTable(static_cast<VyrVertex*>(vertex), side)) continue;
      // Infinite vertices take part only where the body data asks for all cells.
      if (data.allCells || !vertex->IsInfinite()) vertices[side].emplace_back(vertex);
    }
  }
  VyrDistanceMinVertexVertexKernel kernel(GetFactory(), GetSoftwareConfiguration(), stopThreshold_, true);
  double bound = GetBound(result.get());
  KernelResult best;
  for (const VyrDistanceCellElement& a : vertices[0]) {
    VyrMathBox boxA;
    if (!a.GetBox(boxA)) continue;
    for (const VyrDistanceCellElement& b : vertices[1]) {
      // The distance to the box is a lower limit for the pair: with a bound of 4 and a squared box
      // distance of 9 the kernel need not run.
      if (bound <= b.GetSquaredDistanceToBox(boxA)) continue;
      const double sizes[2] = {a.GetSquaredBoxSize(), b.GetSquaredBoxSize()};
      KernelResult found;
      kernel.SetDistanceBound(bound);
      const int status = kernel.Run(static_cast<VyrVertex*>(a.GetCell()), static_cast<VyrVertex*>(b.GetCell()),
                                    &sizes[0], &sizes[1], found);
      if (status < 0) return status;
      if (!found || found->squaredDistance >= bound) continue;
      bound = found->squaredDistance;
      best = std::move(found);
    }
  }
  return best ? Keep(best->MakeDriverResult(GetFactory()), result) : S_FALSE;
}

// Replaces the result without comparing, so callers must have searched below GetBound of the old
// one.
int VyrDistanceMinBodyBodyDriver::Keep(Result found, Result& result) {
  result = std::move(found);
  const VyrCell *const cell1 = result->cells[0], *const cell2 = result->cells[1];
  TraceResult(std::string(kKinds[cell1->GetDimension()]) + "-" + kKinds[cell2->GetDimension()], *result,
              result->distance);
  return S_OK;
}

// Looks for the second body inside volumes of the first; Dispatch calls it again exchanged for the
// other way round.
int VyrDistanceMinBodyBodyDriver::LookIntoVolume(Result& result) {
  const VyrDistanceBodyData &own = data_->GetBodyData(VyrDistanceSide1), &other = data_->GetBodyData(VyrDistanceSide2);
  if (own.dimension < 3) return S_FALSE;
  VyrDistanceMinVolumeBodyKernel kernel(GetFactory(), GetSoftwareConfiguration());
  KernelResult found;
  // The nearest place is asked first, as that spares the search through the domains; without one
  // the status stays S_FALSE.
  int status = result ? kernel.Run(*result, own.body, found) : S_FALSE;
  // The nearest place tells nothing of other domains, and what lies deeper than the bound has none.
  const bool isTold = result && own.body->GetNbDomains() == 1 && other.body->GetNbDomains() == 1;
  if (status == S_FALSE && !signedMode_ && !isTold) status = kernel.RunOnDomains(own, other.body, found);
  if (status != S_OK) return status;
  // Signed mode keeps the nearest points and distance and adds just the enclosure. The result is
  // set there, since without one the domains are not searched and the status above is S_FALSE.
  if (!signedMode_) result = found->MakeDriverResult(GetFactory());
  result->enclosedBody = other.body;
  result->enclosingVolume = found->cells[0];
  TraceResult("Volume-Body", *result, signedMode_ ? -result->distance : result->distance);
  return S_OK;
}

/*
 * Holds the steps that the kernels for pairs of cells share. A kernel rejects hopeless pairs,
 * tries a closed formula, gathers starts from tessellations with FindInits, and then either
 * refines them with RefineInits or runs a geometric search through ScanSolutions; Report makes the
 * result. The state that links the calls is distanceBound_, the square of the best distance so
 * far: MakeResult lowers it, so the next pair given to the same kernel has to beat it. Nearest
 * holds plain distances, so passing between the two needs a root or a square.
 */
#include "VyrDistanceMinKernel.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string>

#include "DistanceTraces.h"
#include "SolutionPointOnEdge.h"
#include "SolutionPointOnFace.h"
#include "SolutionPointOnVertex.h"
#include "VyrAs.h"
#include "VyrCanonicalDistanceMinCellCell.h"
#include "VyrDistanceBodyBodyConvergeGen.h"
#include "VyrDistanceCanonicalSurfaceMesh.h"
#include "VyrDistanceComputationData.h"
#include "VyrDistanceEdgeTess.h"
#include "VyrDistanceFaceMesh.h"
#include "VyrDistanceInitList.h"
#include "VyrDistanceTessTessInitCalculator.h"
#include "VyrDistanceTraceSwitch.h"
#include "VyrDistanceUtilities.h"
#include "VyrDistanceVertexTess.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrGeoFactory.h"
#include "VyrGeoSolutions.h"
#include "VyrKroOutput.h"
#include "VyrPlane.h"
#include "VyrPoint.h"
#include "VyrStatus.h"
#include "VyrTopoEvalKro.h"
#include "VyrVertex.h"

namespace {

double GetSquaredSize(const VyrCell* cell) {
  VyrMathBox box;
  return cell->GetBoundingBox(box) ? box.GetSize().SquareNorm() : 0.0;
}

// Unbounded beside a bounded cell: a tessellation would be coarse.
bool IsUnboundedBeside(const VyrCell* cell, const VyrCell* other) {
  return cell->GetDimension() == 2 && cell->IsInfinite() && !other->IsInfinite();
}

// The point object of a vertex that lies there.
VyrPoint* FindPoint(const VyrVertex* vertex, const VyrMathPoint& place) {
  // Point objects are numbered from 1. The nearest one is returned, however far it is, and null if
  // the vertex has none.
  VyrPoint *const all = vertex->GetPoint(), *found = nullptr;
  for (int i = 1; all && i <= all->GetNbPoints(); ++i) {
    VyrPoint* const point = all->GetPoint(i);
    if (!found || point->GetMathPoint().SquareDistanceTo(place) < found->GetMathPoint().SquareDistanceTo(place)) {
      found = point;
    }
  }
  return found;
}

// The dimension of the cell fixes what a place holds: surface parameters for 2, a curve parameter
// for 1, a point for 0. IsOnCell and MakeSolutionPoint read it back with std::get, which throws if
// the two do not match.
VyrDistancePlace GetPlaceOn(VyrCell* cell, const VyrTopoParamData& data) {
  if (cell->GetDimension() == 2) return data.surParam;
  if (cell->GetDimension() == 1) return data.paramA;
  return static_cast<VyrVertex*>(cell)->GetMathPoint();
}

bool IsOnCell(const VyrCell* cell, const VyrDistancePlace& place) {
  if (cell->GetDimension() == 2) {
    return VyrLocateInFace(static_cast<const VyrFace*>(cell), std::get<VyrSurParam>(place)).position <= 0;
  }
  return cell->GetDimension() == 0 ||
         static_cast<const VyrEdge*>(cell)->GetLimits().IsContaining(std::get<VyrCrvParam>(place));
}

// The place on the cell and, on the border of a face, on the edge there.
VyrRef<CompositeSolutionPoint> MakeSolutionPoint(VyrGeoFactory* factory, VyrCell* cell, const VyrDistancePlace& place,
                                                 const VyrFacePlace& onFace, VyrSoftwareConfiguration* configuration) {
  // The cell's own point goes in with true; the edge that a face's place lies on follows with
  // false.
  VyrRef<CompositeSolutionPoint> made = CompositeSolutionPoint::Create(configuration);
  if (!made) return made;
  made->SetFlag(false);
  if (cell->GetDimension() == 2) {
    auto* const face = static_cast<VyrFace*>(cell);
    made->AddPoint(SolutionPointOnFace::Create(factory, face, std::get<VyrSurParam>(place), configuration).get(), true);
    if (onFace.edge) {
      made->AddPoint(SolutionPointOnEdge::Create(factory, onFace.edge, onFace.onEdge, configuration).get(), false);
    }
  } else if (cell->GetDimension() == 1) {
    auto* const edge = static_cast<VyrEdge*>(cell);
    made->AddPoint(SolutionPointOnEdge::Create(factory, edge, std::get<VyrCrvParam>(place), configuration).get(), true);
  } else {
    auto* const vertex = static_cast<VyrVertex*>(cell);
    VyrPoint* const point = FindPoint(vertex, std::get<VyrMathPoint>(place));
    made->AddPoint(SolutionPointOnVertex::Create(factory, vertex, point, configuration).get(), true);
  }
  return made;
}

}  // namespace

// The bound starts at the square of the factory's infinite, so a first find within that range
// beats it. The initial point is copied, so the caller's need not live on.
VyrDistanceMinKernel::VyrDistanceMinKernel(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                           const VyrMathPoint* initialPoint, VyrDistanceKernelOptions options)
    : factory_(factory),
      configuration_(configuration),
      distanceBound_(factory->GetInfinite() * factory->GetInfinite()),
      options_(options) {
  if (initialPoint) initialPoint_ = *initialPoint;
}

bool VyrDistanceMinKernel::UseConvergeGen() {
  return !options_.boundedSearch || VyrDistanceUtilities::GetDebugSwitch(VyrDistanceUseConvergeGen);
}

bool VyrDistanceMinKernel::UseGeomOpeWithInits() {
  return VyrDistanceUtilities::GetDebugSwitch(VyrDistanceGeomOpeWithInits);
}

bool VyrDistanceMinKernel::QuickRejectCellPair(VyrCell* cell1, VyrCell* cell2, VyrDistanceComputationData* data) {
  double offset = 0;
  // A pair must come nearer by more than the small length to be worth computing. With a bound of
  // 100 and a small length of 0.001, a known offset of 9.999 or more is rejected.
  const double worthwhile = std::sqrt(distanceBound_) - factory_->GetTolerance().GetSmallLength();
  if (data && data->GetOffsetFacePairs(cell1, cell2, offset) && offset >= worthwhile) return true;
  const bool firstIsUnbounded = IsUnboundedBeside(cell1, cell2);
  if (!firstIsUnbounded && !IsUnboundedBeside(cell2, cell1)) return false;
  const auto* const face = static_cast<VyrFace*>(firstIsUnbounded ? cell1 : cell2);
  const auto* const plane = VyrAs<VyrPlane>(face->GetBasicSurface());
  VyrMathBox box;
  // Rejects an unbounded plane when the other cell's box is not near it. If the face is no plane
  // or the cell has no box, nothing is known and the pair stays.
  return plane && (firstIsUnbounded ? cell2 : cell1)->GetBoundingBox(box) &&
         !VyrDistanceUtilities::IsBoxNearPlane(box, plane->GetMathPlane(), distanceBound_);
}

// An empty answer tells the kernel to go on with its other steps; a status is final for this pair.
std::optional<int> VyrDistanceMinKernel::RunFormula(VyrCanonicalDistanceMinCellCell& formula, VyrCell* cell1,
                                                    VyrCell* cell2,
                                                    std::unique_ptr<VyrDistanceMinKernelResult>& result) {
  switch (formula.Run()) {
    case VyrCanonicalDistanceMinCellCell::Solved: {
      const Nearest found{formula.GetDistance(),
                          {formula.GetPlace(VyrDistanceSide1), formula.GetPlace(VyrDistanceSide2)}};
      // A solved formula can still yield S_FALSE, when its distance does not beat the bound.
      return Report(cell1, cell2, found, result, formula.IsValid());
    }
    case VyrCanonicalDistanceMinCellCell::NotHandled:
    case VyrCanonicalDistanceMinCellCell::GeometryMissing:
      return std::nullopt;
    default:
      return S_FALSE;
  }
}

// S_OK does not promise starts: without data, with a face that may go without them, or with a
// tessellation missing, the list stays as it was and the kernel searches without.
int VyrDistanceMinKernel::FindInits(const Input (&inputs)[2], VyrDistanceComputationData* data,
                                    VyrDistanceInitList* inits) {
  if (!data) return S_OK;
  for (const Input& input : inputs) {
    if (input.cell->GetDimension() == 2 &&
        VyrDistanceUtilities::AllowFaceWithoutInits(static_cast<VyrFace*>(input.cell), configuration_.get(),
                                                    options_.allowNurbsWithoutInits)) {
      return S_OK;
    }
  }

  // The vertices of the smaller cell are walked. An unbounded one has none, a vertex is nothing else.
  const bool isFaceWithEdge = inputs[0].cell->GetDimension() == 2 && inputs[1].cell->GetDimension() == 1;
  const double sizes[2] = {GetSquaredSize(inputs[0].cell), GetSquaredSize(inputs[1].cell)};
  // Picks the side whose vertices are walked. Squared sizes 4 and 9 give 0, 9 and 4 give 1; equal
  // sizes give 0, but 1 for a face with an edge, so that the edge is walked.
  int dense = sizes[0] < sizes[1] || (sizes[0] == sizes[1] && !isFaceWithEdge) ? 0 : 1;
  // This line and the next overrule the sizes and cannot both apply: this one needs the second
  // cell to be a vertex or bounded, the next needs it to be an unbounded face.
  if (inputs[1].cell->GetDimension() == 0 || IsUnboundedBeside(inputs[0].cell, inputs[1].cell)) dense = 1;
  if (IsUnboundedBeside(inputs[1].cell, inputs[0].cell)) dense = 0;

  // Owns the tessellations built here, which must outlive the calculator that gets them as plain
  // pointers; those that data hands out are not freed here.
  std::unique_ptr<VyrDistanceCellTess> made[2];
  VyrDistanceCellTess* tessellations[2] = {};
  for (int i : {0, 1}) {
    const auto [cell, position] = inputs[i];
    const VyrDistanceSide side = i == 0 ? VyrDistanceSide1 : VyrDistanceSide2;
    VyrBody* const body = data->GetBodyData(side).body;
    if (cell->GetDimension() == 1) {
      tessellations[i] = data->GetEdgeTess(static_cast<VyrEdge*>(cell), position, side);
    } else if (cell->GetDimension() == 0) {
      made[i] = std::make_unique<VyrDistanceVertexTess>(static_cast<VyrVertex*>(cell), body, configuration_.get());
    } else if (IsUnboundedBeside(cell, inputs[1 - i].cell)) {
      made[i] =
          std::make_unique<VyrDistanceCanonicalSurfaceMesh>(static_cast<VyrFace*>(cell), body, configuration_.get());
    } else {
      // The walked face asks for a mesh made for its vertices; under the newer algorithm neither
      // side does.
      const bool isWalked = i == dense && !VyrDistanceUtilities::DoUseNewInitsAlgo(configuration_.get());
      tessellations[i] = data->GetFaceMesh(static_cast<VyrFace*>(cell), position, side, distanceBound_,
                                           isWalked ? VyrDistanceMeshForVertices : VyrDistanceMeshForPoints);
    }
    if (made[i]) tessellations[i] = made[i].get();
  }
  // The search then does without starts.
  if (!tessellations[0] || !tessellations[1]) return S_OK;
  VyrDistanceTessTessInitCalculator calculator(tessellations[dense], tessellations[1 - dense], distanceBound_,
                                               options_.boundedSearch, configuration_.get(), factory_->GetTolerance());
  // The calculator got the walked side first, so dense == 0 tells it whether that is also the
  // order of the inputs. Without a list the question is just whether a start exists.
  return inits ? calculator.GetInits(dense == 0, inits) : calculator.HasInit();
}

int VyrDistanceMinKernel::RefineInits(const Input (&inputs)[2], VyrDistanceInitList& inits, Nearest& nearest) {
  VyrTopoEvalKro* evaluators[2] = {};
  inits.GetEvaluators(evaluators[0], evaluators[1]);
  VyrTopData topData(configuration_.get());
  int status = S_FALSE, failure = S_FALSE;
  constexpr const char* kKinds[] = {"Vertex", "Edge", "Face"};
  const std::string name = std::string("ExactDistance ") + kKinds[inputs[0].cell->GetDimension()] + "-" +
                           kKinds[inputs[1].cell->GetDimension()];
  TraceKernel(name, " NbInits() = ", inits.Size());
  // The best distance so far goes back, squared, into GetInit, so a good early start can spare
  // later ones. Once it is within the resolution the remaining starts are left out.
  for (int i = 0; i < inits.Size() && nearest.distance > factory_->GetResolution(); ++i) {
    VyrTopoParam* params[2] = {};
    if (!inits.GetInit(i, params[0], params[1], nearest.distance * nearest.distance)) continue;
    try {
      VyrDistanceBodyBodyConvergeGen refinement(evaluators[0], evaluators[1], VyrMathO, VyrMathO, factory_, &topData,
                                                params[0], params[1]);
      refinement.Run();
      const double distance = refinement.GetResult(params[0], params[1]);
      TraceKernel(name, " Converged to Distance = ", distance);
      // GetResult writes params anew; a null one must be caught before the evaluators are asked
      // about it below.
      if (distance >= nearest.distance || !params[0] || !params[1]) continue;
      const Nearest found{distance,
                          {GetPlaceOn(inputs[0].cell, *evaluators[0]->GetParamData(params[0])),
                           GetPlaceOn(inputs[1].cell, *evaluators[1]->GetParamData(params[1]))}};
      // A nearer place that lies off either cell is dropped, and the previous best stands.
      if (!IsOnCell(inputs[0].cell, found.places[0]) || !IsOnCell(inputs[1].cell, found.places[1])) continue;
      nearest = found;
      status = S_OK;
      TraceKernel("BestSoFar Distance = ", distance);
    } catch (const VyrError&) {
      // What other starts lead to still counts.
      failure = E_FAIL;
    }
  }
  // A failure shows just when no start succeeded: if the second of three throws and the third
  // finds a nearer place, the answer is S_OK.
  return status == S_OK ? S_OK : failure;
}

// Runs a search whose limits the caller has set, and moves nearest on to solutions that are nearer
// and lie on both cells.
int VyrDistanceMinKernel::ScanSolutions(VyrGeoSolutions& search, const Input (&inputs)[2], Nearest& nearest) {
  const char* const name = search.GetMetaClass()->GetName();
  const bool bothAreAlike = inputs[0].cell->GetDimension() == inputs[1].cell->GetDimension();
  search.SetMaxDistance(nearest.distance);
  search.Run();
  if (search.GetNumberOfPoints() == 0) TraceKernel(name, " returned nothing!");
  int status = S_FALSE;
  for (search.BeginningPoint(); search.NextPoint();) {
    const double distance = search.GetDistance();
    // An equal distance is rejected too, so of two equal solutions the first stays.
    if (distance < 0 || distance >= nearest.distance) {
      TraceKernel(name, " returned ", distance, " : rejected (prev dist=", nearest.distance,
                  ", diff=", distance - nearest.distance, ")");
      continue;
    }
    // Begins with the old places because no parameter is read for a vertex, whose place the caller
    // has filled in.
    Nearest found{distance, {nearest.places[0], nearest.places[1]}};
    bool isOnCells = true;
    for (int i : {0, 1}) {
      // Two faces or two edges are told apart by 1 and 2. With a face and an edge each kind of
      // parameter occurs once, so both are read with 1.
      const int which = bothAreAlike ? i + 1 : 1;
      if (inputs[i].cell->GetDimension() == 2) found.places[i] = search.GetSurParam(which);
      if (inputs[i].cell->GetDimension() == 1) found.places[i] = search.GetCurveParam(which);
      isOnCells = isOnCells && IsOnCell(inputs[i].cell, found.places[i]);
    }
    TraceKernel(name, " returned ", distance,
                isOnCells ? " : accepted, diff=" : " : rejected (outside bounds), diff=", distance - nearest.distance);
    if (!isOnCells) continue;
    nearest = found;
    status = S_OK;
    if (distance < factory_->GetResolution()) break;
  }
  return status;
}

int VyrDistanceMinKernel::Report(VyrCell* cell1, VyrCell* cell2, const Nearest& nearest,
                                 std::unique_ptr<VyrDistanceMinKernelResult>& result, bool hasParameters) {
  // A tie is no gain: with a bound of 25 a distance of 5 is refused and result stays as it was,
  // while 4.9 gives 24.01 and passes.
  if (nearest.distance * nearest.distance >= distanceBound_) return S_FALSE;
  result = MakeResult(cell1, cell2, nearest);
  result->hasParameters = hasParameters;
  return S_OK;
}

std::unique_ptr<VyrDistanceMinKernelResult> VyrDistanceMinKernel::MakeResult(VyrCell* cell1, VyrCell* cell2,
                                                                             const Nearest& nearest) {
  auto result = std::make_unique<VyrDistanceMinKernelResult>();
  result->squaredDistance = distanceBound_ = nearest.distance * nearest.distance;
  result->cells[0] = cell1, result->cells[1] = cell2;
  result->hasParameters = true;
  VyrRef<CompositeSolutionPoint> solutionPoints[2];
  for (int side : {0, 1}) {
    VyrCell* const cell = result->cells[side];
    const VyrDistancePlace& place = result->places[side] = nearest.places[side];
    VyrFacePlace onFace;
    if (cell->GetDimension() == 2) onFace = VyrLocateInFace(static_cast<VyrFace*>(cell), std::get<VyrSurParam>(place));
    // An edge or a vertex counts as boundary by itself; a face does so if its place lies on one of
    // its edges, which the line above has looked up.
    result->onBoundary[side] = cell->GetDimension() < 2 || onFace.edge;
    solutionPoints[side] = MakeSolutionPoint(factory_, cell, place, onFace, configuration_.get());
  }
  result->solution = CompositeSolution::Create(nearest.distance, solutionPoints[0].get(), solutionPoints[1].get(),
                                               configuration_.get());
  return result;
}

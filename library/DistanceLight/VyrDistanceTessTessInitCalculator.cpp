/*
 * Finds start points for a distance search between two tessellated cells, one dense and one
 * sparse, or just tells whether there is one when no list is given. GetInits first drops hopeless
 * pairs by boxes and directions, then either matches elements from two voxel trees or walks the
 * dense vertices. The walk caches its results in elements_, where they serve a vertex and its
 * neighbours alike. Both ways end in ReportInit, which restores the caller's order; inside, index
 * 0 is the dense place and 1 the sparse one.
 */
#include "VyrDistanceTessTessInitCalculator.h"

#include <algorithm>
#include <cmath>

#include "DistanceTraces.h"
#include "VyrBody.h"
#include "VyrDistanceComputationData.h"
#include "VyrDistanceElementsInVoxelTree.h"
#include "VyrDistanceInitList.h"
#include "VyrDistancePointConverter.h"
#include "VyrDistanceTessPairEvaluator.h"
#include "VyrDistanceUtilities.h"
#include "VyrEdge.h"
#include "VyrIsAtLevel.h"
#include "VyrIsBetweenLevels.h"
#include "VyrKroOutput.h"
#include "VyrStatus.h"
#include "VyrTolerance.h"

namespace {

// From that many vertices on the test of the distance vector costs more than it saves.
constexpr int kManyVertices = 100;

// A few levels judge edges by their tangents.
bool DoCompareTangents(VyrSoftwareConfiguration* configuration) {
  return VyrIsBetweenLevels(configuration, VyrKroVersionLevel_KroR214FD00HF6, VyrKroVersionLevel_KroR214FD00HF10);
}

bool IsInsideEdge(const VyrDistanceCellTess::PointOnCellTess& place) {
  if (place.kind != VyrDistanceCellTess::PointOnCellTess::OnEdge) return false;
  VyrCrvParam start, end;
  static_cast<VyrEdge*>(place.cell)->GetEndParams(start, end);
  return !(place.crvParam == start) && !(place.crvParam == end);
}

double GetSags(const VyrDistanceCellTess& a, const VyrDistanceCellTess& b) {
  return a.GetSag() + b.GetSag();
}

}  // namespace

VyrDistanceTessTessInitCalculator::VyrDistanceTessTessInitCalculator(VyrDistanceCellTess* dense,
                                                                     VyrDistanceCellTess* sparse, double squaredBound,
                                                                     bool boundedSearch,
                                                                     VyrSoftwareConfiguration* configuration,
                                                                     const VyrTolerance& tolerance)
    : configuration_(configuration),
      tolerance_(tolerance),
      dense_(dense),
      sparse_(sparse),
      squaredBound_(squaredBound),
      boundedSearch_(boundedSearch) {}

// S_OK means a start was found, S_FALSE that there is none. With a null list no points are handed
// out, and the walk stops at its first hit.
int VyrDistanceTessTessInitCalculator::GetInits(bool denseIsFirst, VyrDistanceInitList* inits) {
  if (IsPairRejected()) return S_FALSE;
  if (inits) inits->SetMargin(InitReportTol());
  const int status = VyrDistanceUtilities::DoUseNewInitsAlgo(configuration_) ? PairElements(denseIsFirst, inits)
                                                                             : WalkVertices(denseIsFirst, inits);
  TraceResult(status);
  return status;
}

// The bound is widened by the sags before squaring: a squared bound of 25 and sags of 0.5 give
// 5.5, so boxes more than 5.5 apart, 30.25 squared, drop the pair.
bool VyrDistanceTessTessInitCalculator::IsPairRejected() {
  const VyrMathBox &denseBox = dense_->GetBox(), &sparseBox = sparse_->GetBox();
  if (denseBox.IsEmpty() || sparseBox.IsEmpty()) return true;
  const double squaredDistance = denseBox.SquareDistanceTo(sparseBox), sags = GetSags(*dense_, *sparse_);
  const double most = std::sqrt(squaredBound_) + sags;
  if (squaredDistance > most * most) return true;
  const double angle = GetAngleTolerance();
  // Two edges add up to 2 and skip the test on directions, an edge and a face add up to 3 and take
  // it. Boxes within the sags of one another skip it as well, since cells that touch need not face
  // each other.
  if (dense_->GetDimension() + sparse_->GetDimension() > 2 && squaredDistance > sags * sags &&
      dense_->GetDirSetSeparation(*sparse_, angle) > angle) {
    TraceKernel("Cell-Pair rejected based on DirSet Check");
    return true;
  }
  if (DistVectorAngleLimit() > angle) {
    TraceKernel("Cell-Pair rejected based on DistVectorAngle Check");
    return true;
  }
  return false;
}

double VyrDistanceTessTessInitCalculator::GetAngleTolerance() const {
  return std::max(dense_->GetMaxAngle(), sparse_->GetMaxAngle());
}

// A start may lie beside the true nearest point: the sparse side can be off by its sag, the dense
// side by a share of its step, as the walk measures from its vertices. ComputeDistanceElement
// takes this off a distance before it rejects a vertex.
double VyrDistanceTessTessInitCalculator::InitReportTol() const {
  return sparse_->GetSag() + dense_->GetStep() * VyrINVSQRT2 + tolerance_.GetResolution();
}

// A result of 0 means that nothing can be said, which keeps the pair in IsPairRejected.
double VyrDistanceTessTessInitCalculator::DistVectorAngleLimit() {
  const VyrMathBox &denseBox = dense_->GetBox(), &sparseBox = sparse_->GetBox();
  const double sags = GetSags(*dense_, *sparse_);
  if (denseBox.IsIntersecting(sparseBox, sags)) return 0.0;
  const VyrMathVector way = sparseBox.GetCenter() - denseBox.GetCenter();
  const double radii = (denseBox.GetSize().Norm() + sparseBox.GetSize().Norm()) / 2;
  // Spheres around the boxes that overlap leave the direction open. The test also keeps radii at
  // or below the length of the way, which asin below needs.
  if (sags + radii > way.Norm()) return 0.0;
  if (VyrIsAtLevel(configuration_, VyrKroVersionLevel_DistBB_MiscPerfoImprove) &&
      std::max(dense_->GetVertexCount(), sparse_->GetVertexCount()) >= kManyVertices) {
    return 0.0;
  }
  // No line between the cells leans more than that against the line between the middles.
  const double lean = std::asin(radii / way.Norm());
  const double separation = std::max(dense_->GetDirSetSeparationFromDirection(way, false, lean),
                                     sparse_->GetDirSetSeparationFromDirection(way, false, lean));
  const bool isCorrected =
      VyrIsAtLevel(configuration_, VyrKroVersionLevel_DistanceBodyBody_DistVectorAngleLimitCorrection);
  // Radii of 3 on a way of 6 give a lean of 30 degrees. With a separation of 50 degrees the
  // corrected levels then return 20, the others 50.
  return isCorrected ? std::max(0.0, separation - lean) : separation;
}

// The arrays here follow the caller's order, first cell at index 0, while the places of an Element
// stay dense first.
int VyrDistanceTessTessInitCalculator::PairElements(bool denseIsFirst, VyrDistanceInitList* inits) {
  VyrDistanceCellTess* const tessellations[2] = {denseIsFirst ? dense_ : sparse_, denseIsFirst ? sparse_ : dense_};
  VyrDistanceElementsInVoxelTree* const trees[2] = {tessellations[0]->GetVoxelTree(), tessellations[1]->GetVoxelTree()};
  if (!trees[0] || !trees[1] || trees[0]->GetCount() == 0 || trees[1]->GetCount() == 0) return S_FALSE;
  VyrDistanceTessPairEvaluator evaluator(tolerance_, trees[0], trees[1], std::sqrt(squaredBound_),
                                         dense_->GetEffectiveSag() + sparse_->GetEffectiveSag(), inits != nullptr);
  const int status = evaluator.Run();
  if (status != S_OK || !inits) return status;

  const std::unique_ptr<VyrDistancePointConverter> converters[2] = {tessellations[0]->CreatePointConverter(),
                                                                    tessellations[1]->CreatePointConverter()};
  bool isFound = false;
  for (const VyrDistanceTessPairEvaluator::Pair& pair : evaluator.GetPairs()) {
    Element element;
    bool isConverted = true;
    for (int i : {0, 1}) {
      // With the sparse cell first, index 0 goes to places[1] and index 1 to places[0]. Once the
      // first side fails, the second is not tried.
      isConverted =
          isConverted && converters[i]->Convert(*pair.elements[i], pair.result.points[i], pair.result.params[i],
                                                element.places[denseIsFirst ? i : 1 - i]);
    }
    if (!isConverted) continue;
    element.distance = pair.result.distance;
    if (ReportInit(element, denseIsFirst, inits) != S_OK) return E_FAIL;
    isFound = true;
  }
  // Pairs that could not be converted do not count, so a successful evaluator can still end in
  // S_FALSE.
  return isFound ? S_OK : S_FALSE;
}

int VyrDistanceTessTessInitCalculator::WalkVertices(bool denseIsFirst, VyrDistanceInitList* inits) {
  const auto vertices = dense_->CreateVertexIterator(true);
  if (!vertices) return E_OUTOFMEMORY;
  // Indexed by vertex, so it needs its full size before the first ComputeDistanceElement;
  // neighbours are filled ahead of their turn.
  elements_.assign(dense_->GetVertexCount(), {});
  int status = S_FALSE;
  for (vertices->Begin(); !vertices->IsAtEnd(); vertices->Next()) {
    const int vertex = vertices->GetIndex();
    // The test for a local minimum thins out a list. For a plain yes, a vertex within the bound
    // will do even if a neighbour is nearer.
    if (!ComputeDistanceElement(vertex, squaredBound_) || (inits && !IsLocalMinimum(vertex))) continue;
    if (!CloseToCovergenceCriteria(vertex) && !CheckNeighbourSolutions(vertex)) continue;
    status = ReportInit(elements_[vertex], denseIsFirst, inits);
    if (status < 0 || !inits) return status;
  }
  return status;
}

// A neighbour has to be nearer by more than the sparse sag. With a sag of 0.1 a vertex at 5 holds
// against 4.95 and loses to 4.8. The vertex itself must have a solution, which WalkVertices
// ensures.
bool VyrDistanceTessTessInitCalculator::IsLocalMinimum(int vertex) {
  VyrRawCollint neighbours;
  dense_->GetNeighbourVertices(vertex, neighbours);
  return std::none_of(neighbours.begin(), neighbours.end(), [&](int neighbour) {
    return ComputeDistanceElement(neighbour, squaredBound_) &&
           elements_[vertex].distance - elements_[neighbour].distance > sparse_->GetSag();
  });
}

// Works once per vertex and walk. The flag is set before the work, so a rejection is remembered
// like a solution, and a later call with another bound would get the first answer.
bool VyrDistanceTessTessInitCalculator::ComputeDistanceElement(int vertex, double squaredBound) {
  Element& element = elements_[vertex];
  if (element.isComputed) return element.hasSolution;
  element.isComputed = true;
  VyrDistanceCellTess::PointOnCellTess& place = element.places[0];
  // Set ahead of the rejections by distance because CheckNeighbourSolutions reads the direction
  // here even for a neighbour without a solution.
  if (dense_->GetVertexPointOnCell(vertex, place) != S_OK) {
    TraceKernel("Some serious problem in VyrDistanceTessTessInitCalculator::ComputeDistanceElement");
    return false;
  }
  const double room = InitReportTol();
  // With a room of 1.5 and a squared bound of 25, a distance of 6.5 leaves 5 and is too far, 6.4
  // leaves 4.9 and stays. The floor at 0 keeps a negative rest from growing large when squared.
  const auto isTooFar = [&](double distance) {
    const double least = std::max(0.0, distance - room);
    return squaredBound <= least * least;
  };
  // The sphere is taken to hold nothing of the sparse cell. By the triangle inequality a place 2
  // from the centre of a sphere of radius 10 is then at least 8 away from that cell.
  if (fruitless_ && isTooFar(fruitless_->radius - place.point.DistanceTo(fruitless_->center))) {
    TraceKernel("Element rejected based on Sphere Bulk Elimination Check");
    return false;
  }
  const double toBox = sparse_->GetBox().DistanceTo(place.point);
  if (isTooFar(toBox)) {
    TraceKernel("Element rejected based on TessBox Dist Check");
    return false;
  }
  // Close to the box these tests are left out and the vertex goes straight to DistanceFrom. A
  // place without a direction skips just the second one.
  if (toBox > room) {
    if (!place.IsProjectable(sparse_->GetBox(), room, dense_->GetBody())) {
      TraceKernel("Element rejected based on Projectability Check");
      return false;
    }
    VyrMathDirection direction;
    const double angle = GetAngleTolerance();
    if (place.EvalDirection(direction) &&
        sparse_->GetDirSetSeparationFromDirection(direction, dense_->GetDimension() == 1, angle) >= angle) {
      TraceKernel("Element rejected based on DirSet Check");
      return false;
    }
  }

  ++nbCallsToDistanceFrom_;
  double distance = VyrdoubleMax;
  element.hasSolution =
      sparse_->DistanceFrom(place.point, squaredBound, room, boundedSearch_, distance, element.places[1]);
  if (element.hasSolution) {
    element.distance = distance;
  } else {
    ++nbFruitlessCallsToDistanceFrom_;
    // Without a distance nothing is known of the neighbourhood.
    if (distance < VyrdoubleMax && (!fruitless_ || distance > fruitless_->radius)) {
      // The largest sphere so far replaces a smaller one, as it can rule out more of the later
      // vertices.
      fruitless_ = Sphere{place.point, distance};
    }
  }
  return element.hasSolution;
}

// True when the vertex can serve as a start by itself: the search is unbounded, the points are
// within the tolerance, or the way between them is orthogonal to both cells within the angle.
bool VyrDistanceTessTessInitCalculator::CloseToCovergenceCriteria(int vertex) {
  if (!ComputeDistanceElement(vertex, squaredBound_)) return false;
  Element& element = elements_[vertex];
  if (!boundedSearch_ || InitReportTol() > element.distance) return true;
  auto& [onDense, onSparse] = element.places;
  const VyrMathVector way = onSparse.point - onDense.point;
  const double angle = GetAngleTolerance();
  if (!onDense.IsOrthogonal(way, angle, false)) return false;
  // On these levels a place strictly between the ends of a sparse edge passes without the test for
  // orthogonality.
  if (DoCompareTangents(configuration_) && sparse_->GetDimension() == 1 && IsInsideEdge(onSparse)) return true;
  return onSparse.IsOrthogonal(way, angle,
                               VyrIsAtLevel(configuration_, VyrKroVersionLevel_DistBB_SkipOrthoCheckForInterior));
}

bool VyrDistanceTessTessInitCalculator::CheckNeighbourSolutions(int vertex) {
  if (!ComputeDistanceElement(vertex, squaredBound_)) return false;
  const double angle = GetAngleTolerance();
  const bool comparesTangents = DoCompareTangents(configuration_) && dense_->GetDimension() == 1;
  VyrMathDirection tangent;
  // Without a tangent there is nothing to compare, and the vertex is kept rather than lost.
  if (comparesTangents && !elements_[vertex].places[0].EvalDirection(tangent)) return true;
  VyrRawCollint neighbours;
  dense_->GetNeighbourVertices(vertex, neighbours);
  return std::any_of(neighbours.begin(), neighbours.end(), [&](int neighbour) {
    // Called first even where tangents decide, since it fills the place that EvalDirection reads.
    // A sharp turn of the tangent accepts the vertex even if the neighbour has no solution.
    const bool isWithin = ComputeDistanceElement(neighbour, squaredBound_);
    VyrMathDirection next;
    if (comparesTangents && (!elements_[neighbour].places[0].EvalDirection(next) || next.GetAngleTo(tangent) > angle)) {
      return true;
    }
    return isWithin && IsPossibleSolutionSkip(elements_[vertex], elements_[neighbour], angle, configuration_);
  });
}

// Asks whether a start lies between two neighbouring vertices. Both vectors run from the dense to
// the sparse cell; unless the sign test settles it, the solution has to be bracketed on both
// cells.
bool VyrDistanceTessTessInitCalculator::IsPossibleSolutionSkip(Element& a, Element& b, double angleTolerance,
                                                               VyrSoftwareConfiguration* configuration) {
  using Place = VyrDistanceCellTess::PointOnCellTess;
  const VyrMathVector fromA = a.places[1].point - a.places[0].point, fromB = b.places[1].point - b.places[0].point;
  if (DoCompareTangents(configuration) && a.places[0].kind == Place::OnEdge &&
      Place::IsSignChanging(a.places[0], b.places[0], fromA, fromB)) {
    return true;
  }
  return Place::IsBisecting(a.places[0], b.places[0], fromB, fromA, angleTolerance) &&
         Place::IsBisecting(a.places[1], b.places[1], fromA, fromB, angleTolerance);
}

// The distance is squared for the list, so 3 goes in as 9. Without a list S_OK alone tells that a
// start was found.
int VyrDistanceTessTessInitCalculator::ReportInit(const Element& element, bool denseIsFirst,
                                                  VyrDistanceInitList* inits) {
  TraceKernel("Init Distance: ", element.distance);
  if (!inits) return S_OK;
  using Place = VyrDistanceCellTess::PointOnCellTess;
  const Place &first = element.places[denseIsFirst ? 0 : 1], &second = element.places[denseIsFirst ? 1 : 0];
  // The pointers lead into element, which in PairElements lives for one pass of the loop.
  const auto onCurve = [](const Place& place) { return place.kind == Place::OnEdge ? &place.crvParam : nullptr; };
  const auto onSurface = [](const Place& place) { return place.kind == Place::OnFace ? &place.surParam : nullptr; };
  return inits->AddInit(first.point, second.point, first.cell, second.cell, element.distance * element.distance,
                        onCurve(first), onCurve(second), onSurface(first), onSurface(second))
             ? S_OK
             : E_OUTOFMEMORY;
}

// Failures are traced as no init found too, and the counters stay at 0 unless vertices were
// walked.
void VyrDistanceTessTessInitCalculator::TraceResult(int status) const {
  if (!VyrDistanceComputationData::IsOutputEnabled(3)) return;
  const std::string name = "VyrDistanceTessTessInitCalculator";
  TraceKernel(name, status == S_OK ? ": Init(s) found" : ": No Init found");
  TraceKernel(name, "::InitReportTol() = ", InitReportTol());
  const auto traceCell = [&](const char* which, const VyrDistanceCellTess& tessellation) {
    TraceKernel(name, "::", which, " Cell Tag: ", tessellation.GetCell()->GetTag(), ", MaxLen:", tessellation.GetStep(),
                ", Sag:", tessellation.GetSag());
  };
  traceCell("Dense", *dense_);
  traceCell("Sparse", *sparse_);
  TraceKernel(name, ": NbCallsToDistanceFrom = ", nbCallsToDistanceFrom_,
              ", NbFruitlessCallsToDistanceFrom = ", nbFruitlessCallsToDistanceFrom_);
}

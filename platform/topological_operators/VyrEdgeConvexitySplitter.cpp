/*
 * Samples the convexity along each given edge that has exactly two faces in the body, narrows down
 * where it changes, and splits the edge there in place. RunOperator hands the edges from SetEdges
 * to Cut, which records the pieces under the old edge. GetSplitEdges and GetPieces read only that
 * record, so they have nothing to tell before a run or about an edge left whole.
 */
#include "VyrEdgeConvexitySplitter.h"

#include <cstdlib>
#include <memory>
#include <vector>

#include "VyrBody.h"
#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrTolerance.h"
#include "VyrTopSharpness.h"
#include "VyrTopologicalOperator.h"

namespace {

// Samples lie at 1/32, 3/32 and so on up to 31/32 of the edge. A change is noticed only where two
// neighbours differ.
constexpr int kSamples = 16;

VyrCrvParam GetPlace(const VyrEdge& edge, double ratio) {
  VyrCrvParam start, end, place;
  edge.GetEndParams(start, end);
  place.SetParam(ratio, start, end);
  return place;
}

// Two places of an edge lie apart on each of its curves. Across a gap an edge may be far shorter on one of its faces.
bool AreApart(const VyrEdge& edge, double fromRatio, double toRatio) {
  const VyrEdgeCurve& curve = *edge.GetCurve();
  const VyrCrvParam from = GetPlace(edge, fromRatio), to = GetPlace(edge, toRatio);
  // Curves are numbered from 1, and null ends the loop. One curve on which the places fall
  // together is enough to refuse.
  for (int i = 1; const VyrCurve* const own = curve.GetCurve(i); ++i) {
    const VyrMathPoint start = own->EvalPoint(curve.ConvertParam(from, own));
    const VyrMathPoint end = own->EvalPoint(curve.ConvertParam(to, own));
    if (start.DistanceTo(end) <= edge.GetTolerance().GetResolution()) return false;
  }
  return true;
}

}  // namespace

VyrEdgeConvexitySplitter::VyrEdgeConvexitySplitter(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body,
                                                   double angle)
    : VyrTopOperator(factory, data), body_(body), angle_(angle) {}

void VyrEdgeConvexitySplitter::SetEdges(const VyrListPtrVyrEdge& edges) {
  edges_ = edges;
}

int VyrEdgeConvexitySplitter::RunOperator() {
  for (VyrEdge* edge : edges_) {
    if (edge && edge->IsIn(body_)) Cut(edge);
  }
  return 0;
}

int VyrEdgeConvexitySplitter::GetConvexity(const VyrEdge& edge, double ratio, VyrFace* first, VyrFace* second) const {
  VyrTopSharpness sharpness;
  edge.EvalSharpness(nullptr, GetPlace(edge, ratio), first, second, &sharpness, angle_);
  return sharpness.convexity;
}

void VyrEdgeConvexitySplitter::Cut(VyrEdge* edge) {
  VyrListPtrVyrCell faces;
  edge->GetBoundedCells(body_, faces);
  if (faces.Size() != 2) return;
  auto *const first = static_cast<VyrFace*>(faces[1]), *const second = static_cast<VyrFace*>(faces[2]);

  // The ends themselves may have no normal; just beside them the edge has its shape.
  const auto getRatio = [](int i) { return (i + 0.5) / kSamples; };
  std::vector<VyrCrvParam> changes;
  double lastCut = 0;
  int before = GetConvexity(*edge, getRatio(0), first, second);
  for (int i = 1; i < kSamples; ++i) {
    const int now = GetConvexity(*edge, getRatio(i), first, second);
    if (now == before) continue;
    double low = getRatio(i - 1), high = getRatio(i);
    // The convexity at low stays the one before, at high it differs. From a width of 1/16, 26
    // halvings bring the gap below 1e-9.
    while (high - low > 1e-9) {
      const double middle = 0.5 * (low + high);
      (GetConvexity(*edge, middle, first, second) == before ? low : high) = middle;
    }
    // Taken over even when the cut is refused below, so that the next samples are compared with
    // the shape that holds here.
    before = now;
    // A piece without length would be no edge.
    if (!AreApart(*edge, lastCut, high) || !AreApart(*edge, high, 1)) continue;
    // Kept as a parameter of the whole edge: on the shorter rest the same ratio would mean another
    // place.
    changes.push_back(GetPlace(*edge, high));
    lastCut = high;
  }
  if (changes.empty()) return;

  VyrTopologicalOperator tool(body_->GetFactory(), GetTopData(), body_);
  VyrListPtrVyrEdge pieces;
  VyrEdge* rest = edge;
  for (const VyrCrvParam& change : changes) {
    int count = 0;
    const std::unique_ptr<VyrEdge*[], decltype(&std::free)> parts(tool.SplitEdge(rest, change, count), &std::free);
    if (count != 2) continue;
    pieces.Append(parts[0]);
    // Changes rise along the edge, so the next one lies in the second part. When a split does not
    // give two parts, the rest stays as it was and the next change is tried on it.
    rest = parts[1];
  }
  if (!pieces.Size()) return;
  // What remains after the last cut closes the list: two cuts give three pieces, in running order.
  pieces.Append(rest);
  pieces_[edge] = pieces;
}

void VyrEdgeConvexitySplitter::GetSplitEdges(VyrListPtrVyrEdge& edges) {
  for (const auto [edge, pieces] : pieces_) edges.Append(edge);
}

void VyrEdgeConvexitySplitter::GetPieces(VyrEdge* edge, VyrListPtrVyrEdge& pieces) {
  if (const VyrListPtrVyrEdge* found = pieces_.Find(edge)) pieces.Append(*found);
}

VyrEdgeConvexitySplitter* VyrCreateEdgeConvexitySplitter(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body,
                                                         double angle) {
  return new VyrEdgeConvexitySplitter(factory, data, body, angle);
}

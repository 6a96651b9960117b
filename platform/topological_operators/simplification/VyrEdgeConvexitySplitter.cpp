/*
 * Splits edges of a body where the signed angle between their two faces passes angle_ or -angle_.
 * RunOperator hands the edges from SetEdges to Cut, which asks FindChanges for the places, as
 * ratios along the edge, and splits there from start to end. The results gather in pieces_, so
 * GetSplitEdges and GetPieces have something to give only after the run.
 */
#include "VyrEdgeConvexitySplitter.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <memory>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrPlane.h"
#include "VyrTolerance.h"
#include "VyrTopSharpness.h"
#include "VyrTopologicalOperator.h"

namespace {

// The samples lie in the middle of equal stretches, at 1/32, 3/32 and so on to 31/32. These places
// are the same when counted from the other end.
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
  // Curves count from 1 until GetCurve gives null. One curve on which the places fall together is
  // enough to refuse them.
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

double VyrEdgeConvexitySplitter::GetAngle(const VyrEdge& edge, double ratio, VyrFace* first, VyrFace* second) const {
  VyrTopSharpness side;
  const double angle = edge.EvalSharpness(nullptr, GetPlace(edge, ratio), first, second, &side, 0);
  // The factor from the sharpness record gives the angle its sign, so that one number can be held
  // against both limits.
  return side.convexity * angle;
}

// The answer must not depend on the way in which the edge runs, nor on how evenly.
std::vector<double> VyrEdgeConvexitySplitter::FindChanges(const VyrEdge& edge, VyrFace* first, VyrFace* second) const {
  struct Sample {
    double ratio, angle;
  };
  const auto take = [&](double ratio) { return Sample{ratio, GetAngle(edge, ratio, first, second)}; };
  const auto getConvexity = [this](const Sample& at) { return at.angle > angle_ ? 1 : at.angle < -angle_ ? -1 : 0; };

  // The ends themselves may have no normal; just beside them the edge has its shape.
  std::vector<Sample> even, samples;
  for (int i = 0; i < kSamples; ++i) even.push_back(take((i + 0.5) / kSamples));
  for (int i = 0; i < kSamples; ++i) {
    samples.push_back(even[i]);
    if (i == 0 || i + 1 == kSamples) continue;
    // Between the samples the angle may pass a limit and come back.
    const double before = even[i].angle - even[i - 1].angle, after = even[i].angle - even[i + 1].angle;
    const double toLimit = std::min(std::abs(even[i].angle - angle_), std::abs(even[i].angle + angle_));
    // Only a peak or a dip is looked at, where both differences have the same sign, and only if a
    // limit is within reach. With a limit of 0.1 and angles 0.02, 0.08, 0.03, the differences are
    // 0.06 and 0.05 and the limit is 0.02 away, so the search goes on.
    if (before * after <= 0 || toLimit > std::max(std::abs(before), std::abs(after))) continue;
    Sample low = even[i - 1], high = even[i + 1], top = even[i];
    for (int step = 0; step < 20; ++step) {
      const Sample left = take(0.5 * (low.ratio + top.ratio)), right = take(0.5 * (top.ratio + high.ratio));
      // The sign of before makes this mean higher at a peak and lower at a dip.
      const auto isBeyond = [&](const Sample& at) { return (at.angle - top.angle) * before > 0; };
      if (isBeyond(left)) {
        high = top, top = left;
      } else if (isBeyond(right)) {
        low = top, top = right;
      } else {
        // Each of the three cases halves the bracket and keeps top in its middle. It begins 1/8
        // wide, so 20 steps leave about 1.2e-7.
        low = left, high = right;
      }
    }
    // The last sample is even[i] itself, so a top on its near side has to go in before it.
    if (top.ratio < even[i].ratio) samples.insert(samples.end() - 1, top);
    if (top.ratio > even[i].ratio) samples.push_back(top);
  }

  std::vector<double> changes;
  const std::function<void(const Sample&, const Sample&)> search = [&](const Sample& low, const Sample& high) {
    // Ends of equal convexity end the search, which is why the peaks and dips had to be added as
    // samples. A passage from 1 to -1 may give two changes, with a stretch of 0 between them.
    if (getConvexity(low) == getConvexity(high)) return;
    const Sample middle = take(0.5 * (low.ratio + high.ratio));
    if (high.ratio - low.ratio < 1e-9) return changes.push_back(middle.ratio);
    // The lower half goes first, so that the changes come out in rising order. A stretch of 1/16
    // takes 26 halvings to fall below 1e-9.
    search(low, middle);
    search(middle, high);
  };
  for (std::size_t i = 1; i < samples.size(); ++i) search(samples[i - 1], samples[i]);

  // A piece without length would be no edge: the changes at its ends count as one in their middle, or as none.
  std::vector<double> cuts;
  for (std::size_t i = 0, next; i < changes.size(); i = next) {
    // Gathers the changes that lie too close to their neighbours. For 0.3, 0.5 and 0.5000002, with
    // the last two not apart, the second group is cut at 0.5000001 and compared at 0.4 and about
    // 0.75.
    for (next = i + 1; next < changes.size() && !AreApart(edge, changes[next - 1], changes[next]);) ++next;
    const double cut = 0.5 * (changes[i] + changes[next - 1]);
    const double before = i ? 0.5 * (changes[i - 1] + changes[i]) : 0.5 * changes[i];
    const double after = 0.5 * (changes[next - 1] + (next < changes.size() ? changes[next] : 1));
    // A group that leads back to the convexity it came from, such as a short dip, needs no cut.
    if (getConvexity(take(before)) == getConvexity(take(after))) continue;
    if (AreApart(edge, cuts.empty() ? 0 : cuts.back(), cut) && AreApart(edge, cut, 1)) cuts.push_back(cut);
  }
  return cuts;
}

void VyrEdgeConvexitySplitter::Cut(VyrEdge* edge) {
  VyrListPtrVyrCell faces;
  edge->GetBoundedCells(body_, faces);
  // An angle needs exactly two faces, so an edge with one face or with more than two stays whole.
  if (faces.Size() != 2) return;
  // Between two planes the angle is the same all along.
  const auto isFlat = [](const VyrCell* face) {
    return VyrAs<VyrPlane>(static_cast<const VyrFace*>(face)->GetSurface());
  };
  if (isFlat(faces[1]) && isFlat(faces[2])) return;
  std::vector<VyrCrvParam> changes;
  // Ratios count from the ends of the whole edge, so they become parameters before the first split
  // changes those ends.
  for (const double ratio : FindChanges(*edge, static_cast<VyrFace*>(faces[1]), static_cast<VyrFace*>(faces[2]))) {
    changes.push_back(GetPlace(*edge, ratio));
  }
  if (changes.empty()) return;

  VyrTopologicalOperator tool(body_->GetFactory(), GetTopData(), body_);
  VyrListPtrVyrEdge pieces;
  VyrEdge* rest = edge;
  for (const VyrCrvParam& change : changes) {
    int count = 0;
    const std::unique_ptr<VyrEdge*[], decltype(&std::free)> parts(tool.SplitEdge(rest, change, count), &std::free);
    // If the split does not give two parts, this place is passed over and rest stays as it is for
    // the next one.
    if (count != 2) continue;
    pieces.Append(parts[0]);
    // The places rise along the edge, so the next one lies in the second part.
    rest = parts[1];
  }
  // An edge that was never split gets no entry, so an entry has at least two pieces.
  if (!pieces.Size()) return;
  // The part behind the last cut is still missing: n cuts give n + 1 pieces, in their order along
  // the edge.
  pieces.Append(rest);
  pieces_[edge] = pieces;
}

void VyrEdgeConvexitySplitter::GetSplitEdges(VyrListPtrVyrEdge& edges) {
  for (const auto [edge, pieces] : pieces_) edges.Append(edge);
}

void VyrEdgeConvexitySplitter::GetPieces(VyrEdge* edge, VyrListPtrVyrEdge& pieces) {
  // For an edge that was not split the list stays as it was.
  if (const VyrListPtrVyrEdge* found = pieces_.Find(edge)) pieces.Append(*found);
}

VyrEdgeConvexitySplitter* VyrCreateEdgeConvexitySplitter(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body,
                                                         double angle) {
  return new VyrEdgeConvexitySplitter(factory, data, body, angle);
}

/*
 * Finds the images of a limited curve on a limited surface, along a direction or, without one,
 * square to the surface. A plane has its own method, and what that leaves unanswered goes the
 * general way. There a projector traces images on a slightly widened surface, Trimmer cuts them
 * back to the limits, nodes are added, and AddToTurns brings them into the range of periodic
 * parameters. The projector must run first, as trimming and adding nodes both ask it for places
 * between known ones.
 */
#include "VyrCurveImages.h"

#include <algorithm>
#include <cmath>

#include "VyrAs.h"
#include "VyrCrvLimits.h"
#include "VyrCurve.h"
#include "VyrCylinder.h"
#include "VyrGeoViews.h"
#include "VyrImagesOnPlane.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrResultCurves.h"
#include "VyrSphere.h"
#include "VyrSurface.h"

namespace {

using Image = VyrCurveProjector::Image;

// The side of a range at a pole, where there is nothing beyond.
bool IsPole(const VyrGeoView& view, int held, double value) {
  double at[2] = {value, value};
  at[1 - held] = view.GetRange().Middle(1 - held);
  VyrGeoJet jet;
  view.Eval(at, 1, jet);
  // At a pole a change of the other parameter leaves the point where it is, so that derivative
  // vanishes. On a sphere of radius 10 its length is 10 times the cosine of the latitude, 0 at 90
  // degrees.
  return jet.d[1 - held].Norm() < VyrMathh2;
}

// Beyond a pole the surface would cover itself once more.
std::shared_ptr<const VyrGeoView> MakeViewUpToPoles(VyrSurface* surface, const VyrSurLimits& limits) {
  const std::shared_ptr<const VyrGeoView> view = VyrMakeView(surface, &limits);
  VyrGeoRange range = view->GetRange(), most;
  surface->GetMaxLimits().GetExtremities(most.low[0], most.low[1], most.high[0], most.high[1]);
  for (int i = 0; i < 2; ++i) {
    // Limits that reach past the surface's largest ones are cut back only at a pole; elsewhere
    // they stay as given.
    if (range.low[i] < most.low[i] && IsPole(*view, i, most.low[i])) range.low[i] = most.low[i];
    if (range.high[i] > most.high[i] && IsPole(*view, i, most.high[i])) range.high[i] = most.high[i];
  }
  return VyrMakeView(surface, range);
}

// The limits with a margin on each side that is neither a seam nor a pole.
VyrSurLimits Widen(const VyrGeoView& view, const VyrSurface* surface, double margin) {
  VyrGeoRange range = view.GetRange();
  for (int i = 0; i < 2; ++i) {
    if (view.IsWholeTurn(i)) continue;
    if (!IsPole(view, i, range.low[i])) range.low[i] -= margin;
    if (!IsPole(view, i, range.high[i])) range.high[i] += margin;
  }
  VyrSurLimits limits;
  limits.SetExtremities(range.low[0], range.low[1], range.high[0], range.high[1], surface);
  return limits;
}

// Cuts images back to the limits of the surface. It holds references only, so the projector and
// the view must outlive it. In a node x[0] belongs to the curve, x[1] and x[2] to the surface.
class Trimmer {
public:
  Trimmer(const VyrCurveProjector& projector, const VyrGeoView& surface, double resolution)
      : projector_(projector), surface_(surface), resolution_(resolution) {}

  // Ends an image at the limits where it leaves them for good. One that covers the whole curve only wavers about them.
  void Trim(const VyrGeoRange& curve, std::vector<VyrTraceNode>& nodes) const {
    // The nodes must not be empty and must run with rising curve parameter.
    const bool isWhole = nodes.front().x[0] <= curve.low[0] && nodes.back().x[0] >= curve.high[0];
    const auto isInside = [&](const VyrTraceNode& node) { return GetExcess(node) <= resolution_ / 1000; };
    if (!isWhole) {
      const auto first = std::find_if(nodes.begin(), nodes.end(), isInside);
      if (first != nodes.end()) {
        // Only what lies before the first and after the last inside node goes. Of nodes out, in,
        // out, in, out the middle three stay, including the one outside. The base of a reverse
        // iterator is one past its node, hence the step back.
        const auto last = std::find_if(nodes.rbegin(), nodes.rend(), isInside).base() - 1;
        std::vector<VyrTraceNode> part(first, last + 1);
        const auto isApart = [&](const VyrTraceNode& side, const VyrTraceNode& end) {
          // A crossing that practically coincides with the end node would only double it.
          return side.point.DistanceTo(end.point) > resolution_ / 100;
        };
        if (first != nodes.begin()) {
          std::vector<VyrTraceNode> side{FindSide(*first, *(first - 1))};
          VyrReverse(side);  // it was found on the way out
          if (isApart(side.front(), part.front())) part.insert(part.begin(), side.front());
        }
        if (last + 1 != nodes.end()) {
          const VyrTraceNode side = FindSide(*last, *(last + 1));
          if (isApart(side, part.back())) part.push_back(side);
        }
        // Both iterators point into the old nodes, so these may be replaced only now.
        nodes = std::move(part);
      }
    }
    for (VyrTraceNode& node : nodes) {
      for (int i = 0; i < 2; ++i) {
        if (surface_.IsWholeTurn(i)) continue;
        node.x[1 + i] = std::clamp(node.x[1 + i], surface_.GetRange().low[i], surface_.GetRange().high[i]);
      }
    }
  }

private:
  double GetExcess(const VyrTraceNode& node) const {
    double excess = 0;
    for (int i = 0; i < 2; ++i) {
      if (surface_.IsWholeTurn(i)) continue;
      // The larger overshoot of the two parameters, 0 inside: for a range from 0 to 2, a value of
      // 2.3 gives 0.3.
      excess =
          std::max({excess, surface_.GetRange().low[i] - node.x[1 + i], node.x[1 + i] - surface_.GetRange().high[i]});
    }
    return excess;
  }
  VyrTraceNode FindSide(const VyrTraceNode& inside, const VyrTraceNode& outside) const {
    double low = 0, high = 1;
    VyrTraceNode side = inside, middle;
    // The ratio is 0 at the inside node and 1 at the outside one; 50 halvings narrow it to about
    // 1e-15. If the projector finds no place, the last one found stands, at first the inside node
    // itself.
    for (int halving = 0; halving < 50; ++halving) {
      if (!projector_.FindBetween(inside, outside, (low + high) / 2, middle)) break;
      side = middle;
      (GetExcess(middle) > 0 ? high : low) = (low + high) / 2;
    }
    return side;
  }

  const VyrCurveProjector& projector_;
  const VyrGeoView& surface_;
  double resolution_;
};

// Every image begins inside the limits. One that lies on a seam all along is followed by its copy on the other side.
void AddToTurns(const VyrGeoView& surface, double resolution, const Image& image, std::vector<Image>& images) {
  std::vector<Image> copies{image};
  for (int i = 0; i < 2; ++i) {
    const double period = surface.GetPeriod(i), low = surface.GetRange().low[i], high = surface.GetRange().high[i];
    if (period == 0) continue;
    const auto move = [&](Image& one, double shift) {
      for (VyrTraceNode& node : one.nodes) node.x[1 + i] += shift;
    };
    for (Image& copy : copies) {
      const double least = std::min(copy.nodes.front().x[1 + i], copy.nodes.back().x[1 + i]);
      // The lower end comes into the first turn: with period 360 and low 0, an end at 370 moves by
      // -360 to 10. The small addition keeps an end that rounding put just below low from being
      // moved up a whole turn.
      move(copy, -period * std::floor((least - low) / period + VyrMathh2));
    }
    const auto isOn = [&](double seam) {
      return std::all_of(image.nodes.begin(), image.nodes.end(), [&](const VyrTraceNode& node) {
        // The remainder measures to the nearest copy of the seam, so with period 360 a value of
        // 359.9 is 0.1 away from a seam at 0.
        return std::abs(std::remainder(node.x[1 + i] - seam, period)) < resolution;
      });
    };
    if (!surface.IsWholeTurn(i) || !isOn(low)) continue;
    // The count is taken before copies are added, or the loop would go on over its own results. An
    // image on the seams of both parameters ends up as four.
    const std::size_t count = copies.size();
    for (std::size_t k = 0; k < count; ++k) {
      for (VyrTraceNode& node : copies[k].nodes) node.x[1 + i] = low;
      copies.push_back(copies[k]);
      for (VyrTraceNode& node : copies.back().nodes) node.x[1 + i] = high;
    }
  }
  images.insert(images.end(), copies.begin(), copies.end());
}

}  // namespace

// Gives the part of the straight way from start to end inside the range widened by room, as ratios
// from 0 to 1; from > to means none. Going from 0 to 10 with range 2 to 4 and room 1 gives 0.1 to
// 0.5, if the other parameter allows it.
std::pair<double, double> VyrFindPartInside(const double (&start)[2], const double (&end)[2], const VyrGeoRange& range,
                                            double room) {
  double from = 0, to = 1;
  for (int k = 0; k < 2; ++k) {
    const double low = range.low[k] - room - start[k], high = range.high[k] + room - start[k], way = end[k] - start[k];
    // Without any way in this parameter there is nothing to divide by: it is inside throughout or
    // nowhere. As from is at least 0, -1 makes the result empty, and the later minimum cannot undo
    // that.
    if (way == 0) {
      if (low > 0 || high < 0) to = -1;
      continue;
    }
    // On a way that runs backwards the high side is met first, so the ratios are sorted.
    from = std::max(from, std::min(low / way, high / way));
    to = std::min(to, std::max(low / way, high / way));
  }
  return {from, to};
}

VyrCurveImages VyrFindCurveImages(VyrCurve* curve, const VyrCrvLimits& curveLimits, VyrSurface* surface,
                                  const VyrSurLimits& surfaceLimits, const VyrMathDirection* direction, double bound,
                                  double resolution, bool isLayDown) {
  if (const auto* const plane = VyrAs<VyrPlane>(surface)) {
    auto found =
        VyrFindImagesOnPlane(curve, curveLimits, plane, surfaceLimits, direction, bound, resolution, isLayDown);
    if (found) return std::move(*found);
  }
  const std::shared_ptr<const VyrGeoView> onCurve = VyrMakeView(curve, &curveLimits);
  const std::shared_ptr<const VyrGeoView> onSurface = MakeViewUpToPoles(surface, surfaceLimits);
  // With this margin an image can run a little past the limits, which gives the trimmer a node
  // outside to search towards.
  const VyrSurLimits wide = Widen(*onSurface, surface, resolution);
  VyrCurveProjector projector(onCurve, VyrMakeView(surface, &wide), resolution, direction, bound, isLayDown);
  // Square to a sphere or cylinder, feet lie on the line through the centre or axis, one on either
  // side, so the projector can look there directly. The empty axis marks a centre that is a point.
  if (const auto* const sphere = VyrAs<VyrSphere>(surface); sphere && !direction) {
    projector.SetCentre({sphere->GetCentre(), {}});
  }
  if (const auto* const cylinder = VyrAs<VyrCylinder>(surface); cylinder && !direction) {
    projector.SetCentre({cylinder->GetAxis().GetOrigin(), cylinder->GetAxis().GetThirdDirection()});
  }
  projector.Run();

  VyrCurveImages found;
  found.points = projector.GetPoints();
  const Trimmer trimmer(projector, *onSurface, resolution);
  for (Image image : projector.GetImages()) {
    trimmer.Trim(onCurve->GetRange(), image.nodes);
    if (VyrGetLength(image.nodes) < resolution) continue;  // it only touches the limits from outside
    // Added nodes come from the projector, not from interpolation, so they lie on the image
    // itself. Trimming comes first, so none are spent on parts cut away.
    VyrAddNodes(image.nodes, {surface}, 1, resolution / 20,
                [&](const VyrTraceNode& a, const VyrTraceNode& b, double ratio, VyrTraceNode& between) {
                  return projector.FindBetween(a, b, ratio, between);
                });
    AddToTurns(*onSurface, resolution, image, found.images);
  }
  return found;
}

/*
 * Decides whether a point lies nearer to a wire along its support than a fixed width. FindWidth
 * works out that width, or refuses one; the constructor then sets up the tools, and Holds goes
 * from cheap tests to costly ones and leaves at the first that settles the answer. The ways along
 * the shell are built at the first need and shared by later calls.
 */
#include "OffsetBand.h"

#include <algorithm>
#include <cmath>

#include "CreateExtrapolParallelTool.h"
#include "ParallelChecks.h"
#include "ParallelJunction.h"
#include "PlanarSupports.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCompositeLaw.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrGeoFactory.h"
#include "VyrRemoveLocated.h"
#include "VyrScratch.h"
#include "VyrTopDistanceTool.h"
#include "VyrWire.h"
#include "WaysAlongShell.h"

// A band needs one constant offset, so a law whose extrema differ gives no width. The tolerance,
// or three resolutions if that is more, and twice the widest gap are taken off: offset 10,
// tolerance 0.01, resolution 0.001 and gap 0.02 give 10 - 0.01 - 0.04 = 9.95. The result can be
// zero or less, and Holds then refuses every point.
std::optional<double> OffsetBand::FindWidth(VyrExtrapolParallelTool& tool) {
  VyrDistanceTool* distanceTool = nullptr;
  VyrGeoFactory* factory = nullptr;
  VyrBody* support = nullptr;
  tool.GetDistanceTool(distanceTool);
  tool.GetFactory(factory);
  tool.GetSupport(support);
  const VyrLaw* const law = distanceTool ? distanceTool->GetLaw() : nullptr;
  double least = 0, greatest = 0, tolerance = 0;
  if (law) law->GetExtrema(least, greatest);
  if (least != greatest || tool.GetExtrapInfo() == VyrExtrapolThickWireStraight) return std::nullopt;
  if (const auto* const own = VyrTopDistanceTool::CastToTopDistanceTool(distanceTool)) own->GetTolerance(tolerance);
  return std::abs(least) - std::max(tolerance, 3 * factory->GetResolution()) - 2 * GetWidestGap(support);
}

std::vector<VyrMathPoint> OffsetBand::GetPlacesInside(const VyrEdge& edge) {
  std::vector<VyrMathPoint> places;
  for (const double ratio : {0.25, 0.5, 0.75}) {
    VyrCrvParam at;
    at.SetParam(ratio, edge.GetLimits());
    places.push_back(edge.GetCurve()->EvalPoint(at));
  }
  return places;
}

// A tool that already measures in space is used as given. Otherwise a second one is made with the
// same side and law but measuring in space; distanceTool_ still points to the given tool, which
// Holds asks for geodesics.
OffsetBand::OffsetBand(VyrExtrapolParallelTool& tool, VyrBody* wire, VyrLaw** mappings, double width)
    : tool_(&tool), wire_(wire), mappings_(mappings), width_(width), places_(wire) {
  wire->GetBoundingBox(box_);
  tool.GetDistanceTool(distanceTool_);
  tool.GetSupport(support_);
  if (distanceTool_->MeasuresInSpace()) return;
  VyrGeoFactory* factory = nullptr;
  VyrTopData* data = nullptr;
  tool.GetFactory(factory);
  tool.GetData(data);
  VyrTopData silent(data->GetSoftwareConfiguration());
  distanceInSpace_.reset(
      VyrCreateTopEuclidianDistanceTool(factory, &silent, distanceTool_->GetSide(), distanceTool_->GetGivenLaw()));
  ownTool_.reset(CreateExtrapolParallelTool(factory, &silent, distanceInSpace_.get(), support_, tool.GetExtrapInfo()));
  tool_ = ownTool_.get();
  isOnPlane_ = VyrIsShellOnOnePlane(support_);
}

// After a move tool_ may still point into ownTool_, because the owned tool itself keeps its
// address.
OffsetBand::OffsetBand(OffsetBand&&) noexcept = default;
OffsetBand::~OffsetBand() = default;

const WaysAlongShell* OffsetBand::GetWays() const {
  if (ways_) return ways_->get();
  // Set to an empty entry before the attempt, so that a failure is remembered as null and not
  // tried again.
  ways_.emplace();
  if (const auto* const line = VyrAs<VyrWire>(wire_->GetDomain(1))) {
    try {
      *ways_ = std::make_unique<const WaysAlongShell>(support_, *line, width_);
    } catch (const VyrError& error) {
      VyrRemoveLocated(error);
    }
  }
  return ways_->get();
}

bool OffsetBand::Holds(const VyrMathPoint& place) const {
  // No point of the wire is nearer than its box, so this needs no search along the wire.
  if (box_.DistanceTo(place) >= width_) return false;
  const WirePlaces::Way way = places_.FindWay(place);
  if (way.length >= width_) return false;
  if (isOnPlane_ && GetWays() && !GetWays()->HasShorter(place, width_)) return false;
  VyrGeoFactory* factory = nullptr;
  VyrTopData* data = nullptr;
  tool_->GetFactory(factory);
  tool_->GetData(data);
  VyrTopData silent(data->GetSoftwareConfiguration());
  const VyrScratch<VyrBody> point(factory, MakeBodyAt(factory, place, &silent));
  double offset = 0, nearest = 0;
  if (tool_->ComputeInMatter(wire_, mappings_, point.Get(), offset, nearest) < 1) return false;
  if (!ownTool_ || isOnPlane_) return true;
  // A geodesic takes long to find, or to miss, where a hole lies in its way.
  if (GetWays() && GetWays()->HasShorter(place, width_ - GetWays()->GetSlack())) return true;
  const auto* const own = VyrTopDistanceTool::CastToTopDistanceTool(distanceTool_);
  const std::optional<double> length = own ? own->FindWay(support_, way.from, way.to) : std::nullopt;
  // A length that could not be found does not refuse the point; only a known one of at least the
  // width does.
  return !length || *length < width_;
}

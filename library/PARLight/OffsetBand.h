#pragma once
#include <memory>
#include <optional>

#include "VyrMathBox.h"
#include "WirePlaces.h"

class VyrDistanceTool;
class VyrExtrapolParallelTool;
class WaysAlongShell;

// The band between a wire and its parallel, without what gaps and tolerances may take from it. No parallel of any wire
// of the same run lies there.
class OffsetBand {
public:
  // How wide it is at a distance that does not vary. The parallel of a thick wire with straight ends has none: these
  // run through those of the wire.
  static std::optional<double> FindWidth(VyrExtrapolParallelTool& tool);
  // Where an edge is looked at.
  static std::vector<VyrMathPoint> GetPlacesInside(const VyrEdge& edge);

  // The width is measured in space, where no way is longer than along the shell. The mappings, one for each edge, are
  // null where the distance does not vary. All of them stay the caller's.
  OffsetBand(VyrExtrapolParallelTool& tool, VyrBody* wire, VyrLaw** mappings, double width);
  OffsetBand(OffsetBand&&) noexcept;
  ~OffsetBand();
  bool Holds(const VyrMathPoint& place) const;

private:
  // Null where there are too many holes: on a plane these count as filled.
  const WaysAlongShell* GetWays() const;

  VyrDistanceTool* distanceTool_ = nullptr;
  VyrBody* support_ = nullptr;
  // Tools that measure along the shell can't tell on which side of the wire a place lies: then these do.
  std::unique_ptr<VyrDistanceTool> distanceInSpace_;
  std::unique_ptr<VyrExtrapolParallelTool> ownTool_;
  VyrExtrapolParallelTool* tool_;
  bool isOnPlane_ = false;                                             // all of the shell
  mutable std::optional<std::unique_ptr<const WaysAlongShell>> ways_;  // made when they are first asked for
  VyrBody* wire_;
  VyrLaw** mappings_;
  double width_;
  VyrMathBox box_;
  WirePlaces places_;
};

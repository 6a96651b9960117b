#pragma once
#include <optional>
#include <vector>

#include "VyrGeoSearch.h"

// The surroundings of a common place of a curve and another input: how far the two stay within a tolerance of each
// other, and whether that is one point (a crossing, a touch, an end) or a stretch on which they run together.
class VyrCommonStretch {
public:
  // Without a shortest length it is a stretch in any case, and where the other input stops within the tolerance of the
  // curve's end the two end together.
  VyrCommonStretch(const VyrGeoView& curve, const VyrGeoView& other, const VyrGeoPlace& seed, double tolerance,
                   double resolution, std::optional<double> shortest = std::nullopt);

  bool IsPoint() const { return isPoint_; }
  // The closest pair on it.
  VyrGeoPlace GetClosest() const;
  // That one, and where both cross once more without having left the tolerance.
  std::vector<VyrGeoPlace> FindPlaces() const;
  // The closest place between the pairs beside that one, for a seed that was only near it.
  VyrGeoPlace FindClosest() const { return FindClosest(closest_); }
  // Both ends, moved onto the ends of the inputs where these are near.
  VyrGeoStretch GetStretch() const;

  // Whether the common places in these ranges of parameters are all known by this one.
  bool Covers(double lowA, double highA, const double* lowB, const double* highB) const;

private:
  // One end: where the inputs part, or where one of them stops.
  struct End {
    VyrGeoPlace place;
    bool cut = false;
  };

  bool TakeCrossing(const VyrGeoPlace& seed);
  VyrGeoPlace FindClosest(const VyrGeoPlace& pair) const;
  void Foresee(double t, const VyrGeoPlace& from, double* b) const;
  VyrGeoPlace Follow(double t, const VyrGeoPlace& from, bool& beyond) const;
  double GetStep(const VyrGeoPlace& from) const;
  std::optional<double> FindParting(const VyrGeoPlace& from, const VyrGeoPlace& to) const;
  End Walk(const VyrGeoPlace& seed, int sense, std::vector<VyrGeoPlace>& pairs) const;
  void Judge(double shortest);
  bool RisesTowards(const End& end) const;
  void MoveOntoEnds(End& end) const;
  void TakeWholeTurn();
  void Unwind(VyrGeoPlace& place, VyrGeoPlace* together) const;
  bool CoversTurn(double lowA, double highA, const double* lowB, const double* highB) const;

  const VyrGeoView &curve_, &other_;
  const double tolerance_, resolution_;
  const bool endsTogether_;
  std::vector<VyrGeoPlace> pairs_;
  VyrGeoPlace closest_;
  End low_, high_;
  bool isPoint_ = false;
};

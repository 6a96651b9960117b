#pragma once
#include <functional>
#include <optional>
#include <string>

#include "FactoryGuard.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCrvLimits.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrMathBox.h"
#include "VyrRef.h"
#include "VyrShell.h"
#include "VyrSoftwareConfiguration.h"
#include "VyrSurParam.h"
#include "VyrTopData.h"
#include "VyrVertex.h"
#include "VyrWire.h"

// The same under a shorter name.
template <class T>
VyrListPtr<T> CellsOf(const VyrTopology* within) {
  return VyrCellsOf<T>(within);
}

// The cell of a kind whose box is centred nearest to a place.
template <class T>
T* CellAt(const VyrTopology* within, const VyrMathPoint& place) {
  T* nearest = nullptr;
  double least = 0;
  for (T* cell : VyrCellsOf<T>(within)) {
    VyrMathBox box;
    cell->GetBoundingBox(box);
    const double distance = box.GetCenter().SquareDistanceTo(place);
    if (!nearest || distance < least) nearest = cell, least = distance;
  }
  return nearest;
}

inline VyrShell* ShellOf(VyrBody* body) {
  VyrListPtrVyrDomain domains;
  body->GetAllDomains(domains, 2, 2);
  return static_cast<VyrShell*>(domains[1]);
}

// Four faces, 8 wide along y: a floor (z = 0, x 0 to 10), a quarter cylinder of radius 5 that joins it smoothly to a
// wall (x = 15, z 5 to 15), and a roof (z = 15, x 15 to 5) that meets the wall at a right angle. Their normals look out
// of the bend.
VyrBody* MakeBend(VyrGeoFactory& factory);
// Flat faces, 8 wide along y, that follow a profile in the plane y = 0.
VyrBody* MakeStrip(VyrGeoFactory& factory, const std::vector<VyrMathPoint>& profile);
// Flat faces, 8 wide, from the y-axis to each point of the plane y = 0. More than two are no manifold.
VyrBody* MakeFan(VyrGeoFactory& factory, const std::vector<VyrMathPoint>& ends);
// The saddle 2 * radius * z = x * x - y * y over a square, cut into four faces along its axes.
VyrBody* MakeSaddle(VyrGeoFactory& factory, double radius, double halfSide);

// Test of functions on cells, with the configuration that they ask for.
class CellsTest : public FactoryTest {
protected:
  VyrRef<VyrSoftwareConfiguration> held_ = VyrRef<VyrSoftwareConfiguration>::Adopt(VyrCreateSoftwareConfiguration());
  VyrSoftwareConfiguration* const level_ = held_.get();
  VyrTopData data_{level_};

  // New vertices at the places of the edge's curve.
  void BoundEdge(VyrBody* body, VyrEdge* edge, const VyrCrvParam& start, const VyrCrvParam& end);
  // The wire as it lies on the shell. Without a tolerance it takes that of the operator.
  VyrBody* LayDown(VyrBody* wire, VyrBody* shell, std::optional<double> tolerance = {});
  // Key of the error that the call throws, empty without one.
  static std::string GetErrorOf(const std::function<void()>& call);
};

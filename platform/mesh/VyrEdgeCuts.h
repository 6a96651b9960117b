#pragma once
#include <memory>
#include <unordered_map>

#include "VyrFittingSides.h"
#include "VyrKroEdgeTess.h"
#include "VyrTessSettings.h"

// Cuts each edge of a body once, so that all faces at the edge take the same points and their meshes fit. Chords stay
// within the sag, or half of it beside faces other than planes and cylinders, and are shorter where a face turns beside
// the edge.
class VyrEdgeCuts {
public:
  // Without a body each edge is cut for the curve alone.
  VyrEdgeCuts(const VyrBody* body, const VyrTessSettings& settings, const VyrFittingSides* fitting = nullptr)
      : body_(body), settings_(settings), fitting_(fitting) {}

  // Null for an unbounded edge.
  const VyrKroEdgeTess* Get(VyrEdge* edge);
  // Null when the mesh is to fit no other one.
  const VyrFittingSides* GetFitting() const { return fitting_; }

private:
  std::unique_ptr<VyrKroEdgeTess> Cut(VyrEdge* edge) const;
  double GetEdgeSag(const VyrEdge* edge) const;
  std::vector<double> FindFittingPlaces(VyrEdge* edge) const;
  std::vector<double> CutForFaces(const VyrEdge* edge, const VyrEdgeCurve& curve, std::vector<double> places) const;

  const VyrBody* body_;
  VyrTessSettings settings_;
  const VyrFittingSides* fitting_;
  std::unordered_map<const VyrEdge*, std::unique_ptr<VyrKroEdgeTess>> cuts_;
};

#pragma once
#include <memory>
#include <unordered_map>
#include <vector>

#include "VyrFaceBorder.h"
#include "VyrFittingSides.h"
#include "VyrKroEdgeTess.h"
#include "VyrTessSettings.h"

// Cuts each edge of a body once, so that all faces at the edge take the same points and their meshes fit. Chords stay
// within the sag, or half of it beside faces other than planes and cylinders, and are shorter where a face turns beside
// the edge, or is so narrow that they would cut through its other border.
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
  using Places = std::vector<double>;  // on the curve of an edge, rising

  std::unique_ptr<VyrKroEdgeTess> Cut(VyrEdge* edge);
  // As the edge and its faces ask for, whatever else is near.
  const Places& GetPlaces(VyrEdge* edge);
  // Whether the other mesh gives its places.
  bool IsFitted(const VyrEdge* edge) const { return fitting_ && !fitting_->GetCuts(edge).empty(); }
  Places FindFittingPlaces(VyrEdge* edge) const;
  double GetEdgeSag(const VyrEdge* edge) const;
  Places CutForFaces(const VyrEdge* edge, const VyrEdgeCurve& curve, Places places) const;
  Places CutForBorders(VyrEdge* edge, const VyrEdgeCurve& curve, Places places);
  bool IsPastBorder(VyrEdge* edge, VyrFace* face, double from, double to);

  const VyrBody* body_;
  VyrTessSettings settings_;
  const VyrFittingSides* fitting_;
  std::unordered_map<const VyrEdge*, std::unique_ptr<VyrKroEdgeTess>> cuts_;
  std::unordered_map<const VyrEdge*, Places> places_;                                 // only looked up
  std::unordered_map<const VyrFace*, std::shared_ptr<const VyrFaceBorder>> borders_;  // null without p-curves
};

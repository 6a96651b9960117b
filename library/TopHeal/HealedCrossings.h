#pragma once
#include <unordered_map>

#include "VyrTopHealForward.h"
#include "VyrTopHealInputs.h"

// Finds where the result of a healing crosses itself although the input did not. Surfaces that touched may no longer
// meet, or reach through each other a little, once the gaps around them are closed: borders cross then, or faces do.
class HealedCrossings {
public:
  HealedCrossings(const VyrTopHealContainer& container, double resolution);

  // Edges of the input that should keep their gaps. For faces that cross these are the nearest ones, or all when the
  // nearest are named already.
  VyrListPtrVyrEdge FindEdges(const VyrTopHealNamedCells& named) const;
  // The border of a face crosses itself at a healed edge, as it did not before.
  bool IsAnyBorderCrossed() const;
  // A changed face passes through one that it does not touch, as it did not before.
  bool IsAnyFaceCrossed() const;

private:
  bool IsHealed(const VyrEdge* edge) const { return edges_.contains(edge); }
  // Healing has closed a gap there.
  bool HadGap(const VyrEdge* edge) const;
  bool HadGaps(const VyrFace* face) const;
  VyrFace* GetInput(VyrFace* face) const;
  void FindBorders(VyrListPtrVyrEdge& found) const;
  void FindFaces(const VyrTopHealNamedCells& named, VyrListPtrVyrEdge& found) const;
  VyrListPtrVyrEdge ChooseEdges(VyrFace& a, VyrFace& b, const VyrTopHealNamedCells& named) const;

  VyrBody* result_;
  double resolution_;
  // Of the result, with those of the input.
  std::unordered_map<const VyrEdge*, VyrEdge*> edges_;
  std::unordered_map<const VyrFace*, VyrFace*> faces_;
  VyrListPtrVyrFace newFaces_, facesOnNewSurfaces_;
};

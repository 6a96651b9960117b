#pragma once
#include <vector>

#include "VyrTopHealEdge.h"

// Makes the healed curve of an edge from a given curve that is laid on the new surfaces of its faces. Surfaces on which
// it does not lie throw.
class EdgeLaydown {
public:
  explicit EdgeLaydown(VyrTopHealEdge& edge);
  // Images that the edge has not taken go.
  ~EdgeLaydown();
  EdgeLaydown(const EdgeLaydown&) = delete;
  EdgeLaydown& operator=(const EdgeLaydown&) = delete;

  void ComputeLaydownCurve();
  // For the edge's own curve beside one flexible face: that face's surface grows until it reaches under the curve.
  void ComputeLaydownLine();

private:
  // A p-curve that a curve has on a surface, as far as the curve counts.
  struct LaidCurve {
    VyrPCurve* pcurve = nullptr;
    VyrCrvLimits limits;
  };
  // False when there is nothing to lay down.
  bool CanBeLaidDown();
  void ComputeLaydownSimCurve();
  void ComputeLaydownConfusion();
  LaidCurve GetGivenLaidCurve(VyrSurface* surface) const;
  double GetTolerance() const;
  // At least one image and at most so many, else it throws.
  std::vector<LaidCurve> LaydownOnSurface(VyrSurface* surface, std::size_t most, double tolerance);
  // Where the surface of a side closes, the image at the end where the side's face is.
  LaidCurve LaydownOnSide(int side);
  // Of two images on the ends of a closed surface.
  LaidCurve ChooseAtSeam(int side, const LaidCurve& first, const LaidCurve& second, double leastTolerance);
  bool LayOnClosedSurface(LaidCurve (&laid)[2]);
  LaidCurve ChooseCylinderLaydown(const LaidCurve& first, const LaidCurve& second, int planeSide);
  void OrderSeamLaydownCurves(LaidCurve (&laid)[2]);
  bool BeginsAtLowBorder(VyrTopHealFace* face, const VyrSurface& surface, const VyrSurParam& place,
                         VyrIsoParameter kind);
  void TieLaidCurves(const LaidCurve (&laid)[2], double tolerance);

  VyrTopHealEdge& edge_;
  const VyrTopHealRun& run_;
  const VyrTopHealEdge::Given& given_;
  // Those of the edge.
  VyrTopHealEdge::Side (&sides_)[2];
  VyrTopHealEdge::HealedCurve& healed_;
  std::vector<VyrPCurve*> images_;
};

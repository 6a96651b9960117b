#pragma once
#include <vector>

#include "VyrFlatBorder.h"
#include "VyrGeoOperator.h"

// Tells an outer loop (1: matter on its left) from a hole (-1), on closed surfaces too. A loop that goes out and back
// along one way is neither (0).
class VyrLoopOrientation : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrLoopOrientation, VyrGeoOperator)
  VyrLoopOrientation(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration);
  using Pieces = std::vector<VyrFlatBorder::Piece>;
  // The loop's p-curves in walking order, those of the other loops of its face, and the face's side on the surface.
  void SetLoop(const Pieces& pieces, const std::vector<Pieces>& others = {}, short side = 1);
  int Run() override;
  int GetResult();

private:
  Pieces pieces_;
  std::vector<Pieces> others_;
  short side_ = 1;
  int result_ = 0;
};

VyrLoopOrientation* CreateLoopOrientationOperator(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                  VyrFace* face, VyrLoop* loop);
VyrLoopOrientation* CreateLoopOrientationOperator(VyrLoop* loop, VyrSoftwareConfiguration* configuration);
// For a closed chain of p-curves: above 0 when it turns positively.
VyrLoopOrientation* VyrCreateOrientationLoop(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, int n,
                                             VyrPCurve** pcurves, VyrCrvLimits* limits);

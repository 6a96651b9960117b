#pragma once
#include "VyrGeoToTopOperatorExt.h"

// Makes a face from boundary p-curves, or a whole surface within its limits.
class VyrFaceOperatorExt : public VyrGeoToTopOperatorExt {
public:
  VYR_META_CLASS(VyrFaceOperatorExt, VyrGeoToTopOperatorExt)
  VyrFaceOperatorExt(VyrGeoFactory* factory, int n, VyrPCurve* const* pcurves, VyrBody* body, VyrBodyFreezeMode mode,
                     VyrKroJournalList* journal);
  VyrFaceOperatorExt(VyrGeoFactory* factory, VyrSurface* surface, VyrBody* body, VyrBodyFreezeMode mode,
                     VyrKroJournalList* journal);
  VyrFaceOperatorExt(VyrGeoFactory* factory, VyrTopData* data, int n, VyrPCurve* const* pcurves);
  VyrFaceOperatorExt(VyrGeoFactory* factory, VyrTopData* data, VyrSurface* surface);

  void AddInternalLoop(int n, VyrPCurve** pcurves);
  VyrFace* GetFace() const;
  int RunOperator() override;
};

#pragma once
#include "VyrGeoToTopOperatorExt.h"
#include "VyrSkinMaker.h"

// Makes a face from boundary p-curves, or a whole surface within its limits, in a shell. A closed surface takes several
// faces, of which this gives the first.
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

protected:
  VyrDomain* Build(VyrBody* into) override;
  void WriteBlock(VyrKroStream& stream) const override;

private:
  void AddBorder(int n, VyrPCurve* const* pcurves);

  VyrSurface* surface_ = nullptr;
  std::vector<VyrSkinMaker::Border> borders_;  // the outer one first; holes alone cut a whole surface
};

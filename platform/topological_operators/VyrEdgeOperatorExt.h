#pragma once
#include "VyrCurvePart.h"
#include "VyrGeoToTopOperatorExt.h"

// Makes an edge on a curve within limits, with its end vertices, in a wire. A closed curve is cut into two edges, of
// which this gives the first.
class VyrEdgeOperatorExt : public VyrGeoToTopOperatorExt {
public:
  VYR_META_CLASS(VyrEdgeOperatorExt, VyrGeoToTopOperatorExt)
  VyrEdgeOperatorExt(VyrGeoFactory* factory, VyrCurve* curve, VyrBody* body, VyrBodyFreezeMode mode,
                     VyrKroJournalList* journal);
  VyrEdgeOperatorExt(VyrGeoFactory* factory, VyrTopData* data, VyrCurve* curve, const VyrCrvLimits& limits);
  VyrEdgeOperatorExt(VyrGeoFactory* factory, VyrTopData* data, VyrCurve* curve, VyrBody* body);

  VyrEdge* GetEdge() const;

protected:
  VyrDomain* Build(VyrBody* into) override;
  void WriteBlock(VyrKroStream& stream) const override;

private:
  VyrCurvePart part_;
};

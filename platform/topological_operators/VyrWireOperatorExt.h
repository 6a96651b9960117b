#pragma once
#include "VyrGeoToTopOperatorExt.h"

// Chains curves in order into a wire. An edge curve is used as it stands, any other is wrapped; ends that meet within
// the tolerance share one vertex. Null limits mean the curves' own, null orientations all 1.
class VyrWireOperatorExt : public VyrGeoToTopOperatorExt {
public:
  VYR_META_CLASS(VyrWireOperatorExt, VyrGeoToTopOperatorExt)
  VyrWireOperatorExt(VyrGeoFactory* factory, int n, VyrCurve** curves, short* orientations, VyrBody* body,
                     VyrBodyFreezeMode mode, VyrKroJournalList* journal);
  VyrWireOperatorExt(VyrGeoFactory* factory, int n, VyrCurve** curves, VyrBody* body, VyrBodyFreezeMode mode,
                     VyrKroJournalList* journal);
  VyrWireOperatorExt(VyrGeoFactory* factory, int n, VyrCurve** curves, VyrCrvLimits* limits, short* orientations,
                     VyrBody* body, VyrBodyFreezeMode mode, VyrKroJournalList* journal);
  VyrWireOperatorExt(VyrGeoFactory* factory, VyrBody* body, VyrCurve* curve, short orientation, VyrBodyFreezeMode mode,
                     VyrKroJournalList* journal);
  VyrWireOperatorExt(VyrGeoFactory* factory, VyrBody* body, VyrVertex* vertex, VyrCurve* curve, VyrBodyFreezeMode mode,
                     VyrKroJournalList* journal);
  VyrWireOperatorExt(VyrGeoFactory* factory, VyrCurve* curve, const VyrCrvLimits& limits, short orientation,
                     VyrBody* body, VyrBodyFreezeMode mode, VyrKroJournalList* journal);
  VyrWireOperatorExt(VyrGeoFactory* factory, VyrCurve* curve, VyrBody* body, VyrBodyFreezeMode mode,
                     VyrKroJournalList* journal);
  VyrWireOperatorExt(VyrGeoFactory* factory, VyrTopData* data, int n, VyrCurve** curves, VyrCrvLimits* limits,
                     short* orientations);
  VyrWireOperatorExt(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body, VyrVertex* vertex, VyrCurve* curve);

  VyrWire* GetWire() const;
  void ForceWireClosure();
  void MakeWireInfinite();
  // Where a closed curve gets its second vertex.
  void GetSemiClosureParam(VyrCrvParam& param);
  void SetSemiClosureParam(const VyrCrvParam& param);
  void SetResultInTargetBody(VyrBody* body);
  // Takes a body that was built elsewhere; the run returns it.
  void StoneAgeCode(VyrBody* body);
  int RunOperator() override;
};

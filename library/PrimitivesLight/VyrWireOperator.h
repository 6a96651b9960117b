#pragma once
#include "VyrGeoToTopFront.h"
#include "VyrQuillonLightFactory.h"
#include "VyrTopWireExtr.h"
#include "VyrWireOperatorExt.h"

// The maker of wires behind VyrCreateTopWire and VyrCreateTopOldWire. It always leaves a record.
class VyrWireOperator : public VyrGeoToTopFront<VyrTopWireExtr, VyrWireOperatorExt, VyrOperatorId_VyrTopWire> {
public:
  VYR_META_CLASS(VyrWireOperator, VyrTopWireExtr)
  using VyrGeoToTopFront::VyrGeoToTopFront;
  // Goes on from an end vertex of a wire along a curve. The new body is built at once, and the run gives it out;
  // without a run it goes with the operator.
  VyrWireOperator(VyrGeoFactory* factory, VyrBody* wire, VyrVertex* vertex, VyrCurve* curve, VyrBodyFreezeMode mode,
                  VyrKroJournalList* journal);
  VyrWireOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wire, VyrVertex* vertex, VyrCurve* curve);
  ~VyrWireOperator() override;

  VyrExtKroReplay* IsRecordable(short& major, short& minor) override {
    major = 1, minor = 2;
    return new VyrQuillonLightFactory;
  }
  void ForceWireClosure() override { Forward().ForceWireClosure(); }
  void MakeWireInfinite() override { Forward().MakeWireInfinite(); }
  VyrWire* GetWire() const override { return Forward().GetWire(); }
  void SetResultInTargetBody(VyrBody* target) override { Forward().SetResultInTargetBody(target); }
  void GetSemiClosureParam(VyrCrvParam& param) override { Forward().GetSemiClosureParam(param); }
  void SetSemiClosureParam(const VyrCrvParam& param) override { Forward().SetSemiClosureParam(param); }

private:
  void Extend(VyrBody* wire, VyrVertex* vertex, VyrCurve* curve);

  VyrBody* extended_ = nullptr;
  VyrCurve* along_ = nullptr;
};

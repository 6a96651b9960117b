#pragma once
#include <optional>

#include "VyrCurvePart.h"
#include "VyrGeoToTopOperatorExt.h"

class VyrWireMaker;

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
  VyrWireOperatorExt(VyrGeoFactory* factory, VyrCurve* curve, const VyrCrvLimits& limits, short orientation,
                     VyrBody* body, VyrBodyFreezeMode mode, VyrKroJournalList* journal);
  VyrWireOperatorExt(VyrGeoFactory* factory, VyrCurve* curve, VyrBody* body, VyrBodyFreezeMode mode,
                     VyrKroJournalList* journal);
  VyrWireOperatorExt(VyrGeoFactory* factory, VyrTopData* data, int n, VyrCurve** curves, VyrCrvLimits* limits,
                     short* orientations);

  ~VyrWireOperatorExt() override;

  VyrWire* GetWire() const;
  // The run fails when the ends do not meet.
  void ForceWireClosure() { mustClose_ = true; }
  // Takes the curves as far as they go, whatever the limits.
  void MakeWireInfinite() { isInfinite_ = true; }
  // Where a closed curve gets its second vertex; unset by default.
  void GetSemiClosureParam(VyrCrvParam& param) { param = cut_.value_or(VyrCrvParam()); }
  void SetSemiClosureParam(const VyrCrvParam& param) { cut_ = param; }
  void SetResultInTargetBody(VyrBody* body) { SetTarget(body); }
  // Takes a body with one wire that was built elsewhere; the run returns it.
  void StoneAgeCode(VyrBody* body);
  int RunOperator() override;

protected:
  VyrDomain* Build(VyrBody* into) override;
  VyrGeometry* FindSource(const VyrCell* cell) const override;
  void WriteBlock(VyrKroStream& stream) const override;

private:
  void SetParts(std::vector<VyrCurvePart> parts);
  std::vector<VyrCurvePart> GetParts() const;

  std::vector<VyrCurvePart> parts_;
  bool mustClose_ = false, isInfinite_ = false;
  std::optional<VyrCrvParam> cut_;
  std::unique_ptr<VyrWireMaker> maker_;
  VyrBody* given_ = nullptr;
};

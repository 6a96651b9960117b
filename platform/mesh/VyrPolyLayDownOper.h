#pragma once
#include "VyrPolyTopOper.h"

// Lays a wire down on a shell or another support.
class VyrPolyLayDownOper : public VyrPolyTopOper {
public:
  VYR_META_CLASS(VyrPolyLayDownOper, VyrPolyTopOper)
  VyrPolyLayDownOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wire, VyrBody* support);
  // 21 or 23, from wire to result.
  void SetJournalType(int type) { journalType_ = type; }
  // Planar modelling.
  void SetSimplificationMode(bool on) { planarModeling_ = on; }
  // 301 to 304 and 401 to 407, as the exact lay-down means them.
  int GetDiagnostic() const { return diagnostic_; }
  int GetAnalysis() const { return analysis_; }

protected:
  VyrBody* Work(const VyrListPtrVyrBody& inputs, VyrTopData& data) override;

private:
  void Diagnose(const VyrBody& wire, VyrBody* laid, VyrBody* support);

  int journalType_ = 21, diagnostic_ = 301, analysis_ = 401;
};

VyrPolyLayDownOper* VyrCreatePolyLayDownTopOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wire,
                                                VyrBody* support);

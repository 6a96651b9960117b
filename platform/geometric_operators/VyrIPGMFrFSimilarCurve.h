#pragma once
#include "VyrCrvLimits.h"
#include "VyrGeoOperator.h"
#include "VyrSurParam.h"

// Deforms a chain of p-curves on one surface so that it starts and ends at given places and keeps its shape. Counted:
// the maker holds the first reference. The result curves stay in the factory.
class VyrIPGMFrFSimilarCurve : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrIPGMFrFSimilarCurve, VyrGeoOperator)
  VyrIPGMFrFSimilarCurve(const VyrListPtr<VyrPCurve>& curves, const VyrListPtr<VyrCrvLimits>& limits,
                         const VyrRawCollint& orientations, int option);
  int AddRef() { return ++references_; }
  int Release();
  void SetTargetEnds(const VyrSurParam& start, const VyrSurParam& end);
  int Run() override;
  // One p-curve for each given one. The limits are heap copies that the caller deletes.
  void GetResult(VyrListPtr<VyrPCurve>& curves, VyrListPtr<VyrCrvLimits>& limits);

private:
  VyrListPtr<VyrPCurve> curves_, results_;
  std::vector<VyrCrvLimits> limits_, resultLimits_;
  VyrRawCollint orientations_;
  VyrSurParam start_, end_, newStart_, newEnd_;
  int references_ = 1;
  bool done_ = false;
};

VyrIPGMFrFSimilarCurve* VyrPGMCreateFrFSimilarCurve(const VyrListPtr<VyrPCurve>& curves,
                                                    const VyrListPtr<VyrCrvLimits>& limits,
                                                    const VyrRawCollint& orientations, int option = 1);

/*
 * Provides the fixture for cuts of polyhedral bodies: a factory and operation data that live for
 * one test, helpers that turn exact bodies into facets, and a runner for cuts that may be refused.
 * Bodies come from the factory, so they are usable until the destructor closes it.
 */
#pragma once
#include <gtest/gtest.h>

#include "FactoryGuard.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCreatePolyBody.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrKroDiagnosis.h"
#include "VyrMathConstants.h"
#include "VyrPolyCutOper.h"
#include "VyrTessSettings.h"

// Polyhedral bodies and their cuts.
class PolyhedralCut : public testing::Test {
protected:
  ~PolyhedralCut() override { CloseFactoryOfBodies(&factory_); }

  VyrBody* MakePoly(VyrBody* exact) {
    return VyrCreatePolyBody(&factory_, &data_, exact, VyrTessSettings(0.1, VyrMathInfinite, VyrPIBY4));
  }
  VyrBody* MakePolySheet(const VyrMathPoint& corner, const VyrMathVector& u, const VyrMathVector& v) {
    return MakePoly(MakeSheet(factory_, corner, u, v));
  }
  // Null when the run succeeds.
  static VyrBody* RunAndGetPlaceOfError(VyrPolyCutOper& op, const char* key) try {
    op.Run();
    return nullptr;
  } catch (const VyrTopOpInError& error) {
    EXPECT_STREQ(error.GetMsgId(), key);
    // The lists count from 1, hence places[1]. Locations gather over the diagnoses, and exactly
    // one is expected. Exceptions of other types are not caught here.
    VyrListPtr<VyrKroDiagnosis> diagnoses;
    error.GetDiagnosisList(diagnoses, 1);
    VyrListPtrVyrBody places, others;
    for (const VyrKroDiagnosis* const diagnosis : diagnoses) diagnosis->GetLocation(places, others);
    EXPECT_EQ(places.Size(), 1);
    return places.Size() ? places[1] : nullptr;
  }
  VyrGeoFactory& factory_ = *VyrCreateKroContainer();
  VyrTopData data_;
};

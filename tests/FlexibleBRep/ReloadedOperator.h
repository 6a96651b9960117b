#pragma once
#include <gtest/gtest.h>

#include <memory>

#include "VyrErrors.h"
#include "VyrKroOperator.h"
#include "VyrKroStream.h"
#include "VyrReplay.h"

// The operator that comes back from the record of a run, whether or not the run succeeds.
template <class Run>
std::unique_ptr<VyrKroOperator> ReloadFromRecord(VyrGeoFactory* factory, const Run& run) {
  VyrKroStream record;
  VyrKroOperator::SetRecordStream(&record);
  try {
    run();
  } catch (const VyrError&) {
  }
  VyrKroOperator::SetRecordStream(nullptr);
  VyrKroReplayContext context(factory);
  record.Rewind(&context);
  std::unique_ptr<VyrKroOperator> loaded(VyrReplayOperator(record));
  EXPECT_EQ(record.GetNbValuesLeft(), 0);
  return loaded;
}

/*
 * Sends an operator's record or output through a stream in memory, so that a test can compare a
 * run with its replay. Each stream is written, rewound with a context on the factory and then
 * read, and values left unread count as a failure.
 */
#include "Replays.h"

#include <sstream>

#include "VyrKroOutput.h"
#include "VyrKroReplayContext.h"
#include "VyrKroStream.h"
#include "VyrReplay.h"

std::unique_ptr<VyrKroOperator> ReloadFromRecord(VyrGeoFactory* factory, const std::function<void()>& run) {
  VyrKroStream record;
  VyrKroOperator::SetRecordStream(&record);
  run();
  // The record is a local, so it must not stay registered after the return.
  VyrKroOperator::SetRecordStream(nullptr);
  VyrKroReplayContext context(factory);
  record.Rewind(&context);
  std::unique_ptr<VyrKroOperator> loaded(VyrReplayOperator(record));
  EXPECT_TRUE(loaded);
  EXPECT_EQ(record.GetNbValuesLeft(), 0);
  return loaded;
}

testing::AssertionResult HasOutputOf(VyrGeoFactory* factory, VyrKroOperator& recorded, VyrKroOperator& replayed,
                                     int version) {
  VyrKroStream output;
  recorded.WriteOutput(output);
  VyrKroReplayContext context(factory);
  output.Rewind(&context);
  std::ostringstream text;
  VyrKroOutput out(text);
  if (!replayed.ValidateOutput(output, out, version)) return testing::AssertionFailure() << text.str();
  if (output.GetNbValuesLeft() != 0) return testing::AssertionFailure() << output.GetNbValuesLeft() << " values left";
  return testing::AssertionSuccess();
}

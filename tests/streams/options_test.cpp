/*
 * Writes blocks of options to a stream and reads them back through one table that ties keys to
 * members and versions. A block comes either from VyrWriteOptions or from calls that imitate
 * version 1 by hand; ReadBack then opens it, has VyrReadOptions fill a fresh Options, and checks
 * that no value is left over.
 */
#include <gtest/gtest.h>

#include "VyrRecordWriter.h"

namespace {

// A member that the block does not hold keeps its default, so comparing all members also shows
// what was not read.
struct Options {
  bool keepsAll = true;
  short side = 1;
  int smallEdges = 0;
  double tolerance = 0.1, angle = 180;
  std::optional<bool> simplifies;
  bool operator==(const Options&) const = default;
};

// The rows follow the order of the values in a block. The first number after a member is the
// version that brought it, so a block of version 1 ends after SmallEdges. A row with true in place
// of a member keeps a place for a value that Options does not store.
constexpr VyrOption<Options> kOptions[] = {{"Tolerance", VyrLength{&Options::tolerance}},
                                           {"Angle", &Options::angle},
                                           {"BuildBodyMode", true},
                                           {"SmallEdges", &Options::smallEdges},
                                           {"", &Options::side, 2},
                                           {"NewOperator", true, 2, 3},
                                           {"KeepAll", &Options::keepsAll, 3},
                                           {"Simplify", &Options::simplifies, 4}};

// Differs from the defaults in every member, so that an option lost on the way is noticed.
const Options kChosen{false, -1, 2, 0.5, 90, false};

// What a replay in twice the size reads of a block.
template <class Write>
std::optional<Options> ReadBack(short version, Write write) {
  VyrMathStream stream;
  write(stream);
  long position = 0;
  short header = 0;
  stream.OpenReadStreamHeader(position, header);
  Options options;
  // The scale of 2 touches lengths alone: a tolerance of 0.5 comes back as 1.0, while the angle
  // stays 90.
  if (!VyrReadOptions(stream, options, kOptions, version, 2)) return std::nullopt;
  EXPECT_EQ(stream.GetNbValuesLeft(), 0);
  return options;
}

}  // namespace

TEST(Options, ComeBackFromRecordsOfEveryVersion) {
  EXPECT_EQ(ReadBack(4,
                     [](VyrMathStream& stream) {
                       long position = 0;
                       short header = 4;
                       stream.OpenWriteStreamHeader(position, header);
                       VyrWriteOptions(stream, kChosen, kOptions);
                       stream.CloseWriteStreamHeader(position, header);
                     }),
            (Options{false, -1, 2, 1.0, 90, false}));
  // The first version kept the small edges as a boolean, and knew neither the side nor what stands below it.
  const auto writeFirst = [](VyrMathStream& stream, bool isWhole) {
    long position = 0;
    short header = 1;
    stream.OpenWriteStreamHeader(position, header);
    stream.WriteDouble(0.5, "Tolerance");
    stream.WriteDouble(90, "Angle");
    stream.WriteBoolean(true, "BuildBodyMode");
    // Without this value the block is one short, and the reader has to refuse it instead of
    // falling back on the default.
    if (isWhole) stream.WriteBoolean(true, "SmallEdges");
    stream.CloseWriteStreamHeader(position, header);
  };
  EXPECT_EQ(ReadBack(1, [&](VyrMathStream& stream) { writeFirst(stream, true); }),
            (Options{true, 1, 1, 1.0, 90, std::nullopt}));
  EXPECT_EQ(ReadBack(1, [&](VyrMathStream& stream) { writeFirst(stream, false); }), std::nullopt);
}

#include <gtest/gtest.h>

#include "VyrKroStream.h"

namespace {
// One block with the values that the tests read back.
void WriteBlock(VyrKroStream& stream, short version) {
  long position = 0;
  stream.OpenWriteStreamHeader(position, version);
  stream.WriteShort(-1, "Mode");
  stream.WriteDouble(0.1, "Gap");
  stream.WriteUnsignedLong(4000000000u);
  stream.WriteBoolean(true, "First");
  stream.WriteBoolean(false, "Second");
  stream.WritePoint({1.0 / 3, 1e-300, -0.0}, "Place");
  stream.CloseWriteStreamHeader(position, version);
}
}  // namespace

TEST(Records, AreReadInOrderWhateverTheKeys) {
  VyrKroStream stream;
  WriteBlock(stream, 4);
  stream.WriteLong(77, "After");
  for (int pass = 0; pass < 2; ++pass) {
    stream.Rewind();
    long position = 0;
    short version = 0;
    stream.OpenReadStreamHeader(position, version);
    EXPECT_EQ(version, 4);
    EXPECT_EQ(stream.GetNbValuesLeft(), 6);
    unsigned short mode = 0;
    double gap = 0;
    int tag = 0;
    bool first = false, second = true;
    VyrMathPoint place;
    EXPECT_TRUE(stream.ReadUnsignedShort(mode, "mode, spelt otherwise"));
    EXPECT_EQ(mode, 65535);
    EXPECT_TRUE(stream.ReadDouble(gap));
    EXPECT_EQ(gap, 0.1);
    EXPECT_TRUE(stream.ReadLong(tag, "Tag"));
    EXPECT_EQ(static_cast<unsigned>(tag), 4000000000u);
    // The other way round: the keys decide.
    EXPECT_TRUE(stream.ReadBoolean(second, "Second"));
    EXPECT_TRUE(stream.ReadBoolean(first, "First"));
    EXPECT_TRUE(first && !second);
    EXPECT_TRUE(stream.ReadPoint(place, "Place"));
    EXPECT_EQ(place, VyrMathPoint(1.0 / 3, 1e-300, -0.0));
    EXPECT_EQ(stream.GetNbValuesLeft(), 0);
    stream.CloseReadStreamHeader(position, version);
    EXPECT_TRUE(stream.ReadLong(tag));
    EXPECT_EQ(tag, 77);
  }
}

TEST(Records, LeaveTheCallersValueWhereNothingFits) {
  VyrKroStream stream;
  WriteBlock(stream, 1);
  WriteBlock(stream, 2);
  stream.Rewind();
  long outer = 0, position = 0;
  short version = -1;
  double gap = 7;
  stream.OpenReadStreamHeader(position, version);
  EXPECT_FALSE(stream.ReadDouble(gap, "Missing"));  // the next value is no double
  EXPECT_EQ(gap, 7);
  EXPECT_EQ(stream.GetNbValuesLeft(), 6);
  stream.CloseReadStreamHeader(position, version);  // skips the rest
  stream.OpenReadStreamHeader(position, version);
  EXPECT_EQ(version, 2);
  stream.CloseReadStreamHeader(position, version);

  // A record that ends early: the block is missing, and so is all inside.
  stream.OpenReadStreamHeader(outer, version);
  stream.OpenReadStreamHeader(position, version);
  EXPECT_EQ(version, 2);
  EXPECT_EQ(stream.GetNbValuesLeft(), 0);
  EXPECT_FALSE(stream.ReadDouble(gap));
  stream.Rewind();  // closes what a loader left open
  stream.OpenReadStreamHeader(position, version);
  EXPECT_EQ(version, 1);
}

// Keys that the record does not hold must not make each read search the whole rest.
TEST(Records, StayQuickWithStrangeKeys) {
  VyrKroStream stream;
  constexpr int kCount = 200000;
  for (int i = 0; i < kCount; ++i) stream.WriteLong(i, i % 2 ? "a" : "b");
  stream.Rewind();
  int value = 0;
  for (int i = 0; i < kCount; ++i) ASSERT_TRUE(stream.ReadLong(value, "c") && value == i);
}

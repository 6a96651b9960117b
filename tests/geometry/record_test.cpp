/*
 * Checks that what is written to a stream can be read back in order, with links to objects found
 * again and values kept to the last bit. A test writes through the fixture's one stream, calls
 * Rewind, and reads with the matching calls; a read that does not fit what stands next returns
 * false. Links are resolved through the container or, when a replay context is given, through its
 * map.
 */
#include <gtest/gtest.h>

#include "FactoryGuard.h"
#include "VyrCrvLimits.h"
#include "VyrGeoFactory.h"
#include "VyrKroReplayContext.h"
#include "VyrKroStream.h"
#include "VyrKroYrkScaleManager.h"
#include "VyrLine.h"
#include "VyrSurLimits.h"
#include "linked_object.h"

namespace {

class RecordTest : public FactoryTest {
protected:
  LinkedObject* Make() { return Keep(new LinkedObject(factory_)); }
  // Next starts at the first object when given null and returns null behind the last, which ends
  // the loop.
  int Count() const {
    int count = 0;
    for (VyrGeometry* object = nullptr; (object = factory_->Next(object));) ++count;
    return count;
  }

  VyrKroStream stream_;
};

TEST_F(RecordTest, LinksComeBackAsTheirTwins) {
  LinkedObject *const a = Make(), *const b = Make(), *const gone = Make(), *const twin = Make();
  stream_.WriteObject(a, "Face");
  stream_.WriteLinkedObjects({b, nullptr, gone, a}, "Cells");
  // Removed after it was written, so its link stays in the stream and reads back as null in its
  // old place.
  factory_->Remove(gone);

  VyrGeometry* object = nullptr;
  VyrListPtrVyrGeometry objects;
  stream_.Rewind();
  EXPECT_FALSE(stream_.ReadLinkedObjects(objects));  // another type stands first
  EXPECT_TRUE(stream_.ReadObject(object));
  EXPECT_EQ(a, object);
  EXPECT_TRUE(stream_.ReadLinkedObjects(objects));
  EXPECT_EQ((VyrListPtrVyrGeometry{b, nullptr, nullptr, a}), objects);
  // Nothing is left to read here, and a failed read leaves the pointer as it was.
  EXPECT_FALSE(stream_.ReadObject(object));
  EXPECT_EQ(a, object);

  VyrKroReplayContext context(factory_);
  // With a context the map alone counts: a becomes twin, while b reads as null although it still
  // exists in the container.
  context.MapObject(a->GetTag(), twin);
  stream_.Rewind(&context);
  objects.RemoveAll();
  // The name lets the read pass over "Face", which stands first and stopped the unnamed read
  // above.
  EXPECT_TRUE(stream_.ReadLinkedObjects(objects, "Cells"));
  EXPECT_EQ((VyrListPtrVyrGeometry{nullptr, nullptr, nullptr, twin}), objects);

  VyrKroYrkScaleManager scale;
  scale.SetReadingContainer(factory_);
  EXPECT_EQ(b, scale.FindObjectFromTag(b->GetTag()));
  scale.SetReplayContext(context);
  EXPECT_EQ(nullptr, scale.FindObjectFromTag(b->GetTag()));
  EXPECT_EQ(twin, scale.MapObject(a));
}

TEST_F(RecordTest, EmbeddedObjectsAreCopiesForEachReader) {
  VyrGeometry* written[] = {Make(), nullptr};
  stream_.WriteGeometryW8(written, 2, "Law");
  // The object itself goes into the stream, not a link, so it can be read twice after its removal.
  // The copies live in a factory other than factory_, and the test removes each of them there.
  factory_->Remove(written[0]);
  for (int reading = 0; reading < 2; ++reading) {
    stream_.Rewind();
    VyrGeometry* read[3] = {};
    ASSERT_TRUE(stream_.ReadGeometryW8(read, 3));
    ASSERT_NE(nullptr, read[0]);
    EXPECT_EQ(nullptr, read[1]);
    EXPECT_EQ(nullptr, read[2]);
    EXPECT_NE(factory_, read[0]->GetFactory());
    read[0]->GetFactory()->Remove(read[0]);
  }
  EXPECT_EQ(0, Count());
}

TEST_F(RecordTest, ParametersAreMadeAgainOnTheGivenCurve) {
  VyrLine* const curve = Keep(factory_->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(1, 0, 0)));
  const VyrCrvParam low(0.1, nullptr), high(1e9 / 3, nullptr);
  VyrSurLimits rectangle, readRectangle;
  // The high V of 1e-300 lies below the low V and must come back so, whereas the curve limits,
  // given as high and low, come back in rising order.
  rectangle.SetExtremities(-1, 2, 3, 1e-300);
  stream_.WriteCrvParam(high);
  stream_.WriteCrvParam(VyrCrvParam());
  stream_.WriteCrvLimits(VyrCrvLimits(high, low));
  stream_.WriteSurLimits(rectangle);
  stream_.Rewind();
  VyrCrvParam param;
  VyrCrvLimits limits;
  EXPECT_TRUE(stream_.ReadCrvParam(param, curve));
  // Exact equality is meant: 1e9 / 3 has no short decimal form, so a rounded text would fail here.
  EXPECT_EQ(high.GetParam(), param.GetParam());
  EXPECT_TRUE(param.IsOnCurve(curve));
  EXPECT_TRUE(stream_.ReadCrvParam(param, nullptr));
  EXPECT_TRUE(param.IsUnset());
  EXPECT_TRUE(stream_.ReadCrvLimits(limits, nullptr));
  EXPECT_EQ(low.GetParam(), limits.GetLow().GetParam());
  EXPECT_TRUE(stream_.ReadSurLimits(readRectangle, nullptr));
  EXPECT_EQ(1e-300, readRectangle.GetHigh().GetV());
  EXPECT_FALSE(stream_.ReadSurLimits(readRectangle, nullptr));
}

}  // namespace

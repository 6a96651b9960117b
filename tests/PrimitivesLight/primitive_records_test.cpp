/*
 * Checks that operators can be written to a stream, read back and run again with an equal result.
 * An operator either records its inputs during Run, on the stream set for that, or a test writes
 * the blocks by hand: the head, the common part, then the operator's own block. Replay rewinds the
 * stream and builds a new operator from it on the same factory, where the recorded objects still
 * exist. A damaged stream must give no operator.
 */
#include <sstream>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "PrimitiveFactories.h"
#include "TestBodies.h"
#include "VyrCartesianPoint.h"
#include "VyrCircle.h"
#include "VyrCylinder.h"
#include "VyrEntryPoint.h"
#include "VyrFaceOperator.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrKroOutput.h"
#include "VyrKroReplayContext.h"
#include "VyrKroStream.h"
#include "VyrLine.h"
#include "VyrMathAxis.h"
#include "VyrMathConstants.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrRemoveFacesInShell.h"
#include "VyrReplay.h"
#include "VyrSolidSphere.h"
#include "VyrTopSkin.h"
#include "VyrTopVertex.h"
#include "VyrTopWireExtr.h"

namespace {

class PrimitiveRecords : public CellsTest {
protected:
  // Writes the head that comes before the inputs, for streams that no run has recorded. The values
  // are read back in the order of writing, so these calls can't be swapped.
  static void WriteHead(VyrKroStream& stream, const std::string& id) {
    stream.Write(std::string("VyrQuillonLight"), "Library");
    stream.Write(id, "Operator");
    stream.WriteShort(1, "Major");
    stream.WriteShort(2, "Minor");
    stream.WriteLong(0, "WarningMode");
    stream.WriteBoolean(false, "Failsafe");
  }
  // Gives null when nothing could be loaded. The context serves just for the reading; the returned
  // operator outlasts it and belongs to the caller.
  std::unique_ptr<VyrTopOperator> Replay(VyrKroStream& stream) {
    VyrKroReplayContext context(factory_);
    stream.Rewind(&context);
    VyrKroOperator* const loaded = VyrReplayOperator(stream);
    return std::unique_ptr<VyrTopOperator>(loaded ? loaded->IsTopological() : nullptr);
  }

  VyrMathAxis axis_{{1, 2, 3}, VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0), VyrMathVector(0, 0, 1)};
};

}  // namespace

TEST_F(PrimitiveRecords, GiveAnEqualBody) {
  VyrCurve* curves[] = {factory_->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(10, 0, 0)),
                        factory_->CreateLine(VyrMathPoint(10, 20, 0), VyrMathPoint(10, 0, 0))};
  // With limits from the middle to the high end, the first line covers (5, 0, 0) to (10, 0, 0) and
  // the second (10, 10, 0) to (10, 0, 0). Both end at the same point, so the second has to be used
  // backwards for the two to chain.
  short senses[] = {1, -1};
  VyrCrvLimits limits[2];
  for (int i : {0, 1}) {
    VyrCrvParam half;
    half.SetParam(0.5, curves[i]->GetLimits());
    limits[i] = VyrCrvLimits(half, curves[i]->GetLimits().GetHigh());
  }
  VyrCurve* circle = factory_->CreateCircle(VyrMathPlane(VyrMathO), 4);
  VyrCrvParam quarter;
  quarter.SetParam(0.25, circle->GetLimits());
  VyrSurface* const cylinder = factory_->CreateCylinder(axis_, 5, 0, Vyr2PI, 0, 20);
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  const VyrSurParam corners[] = {{0, 0, plane}, {30, 0, plane}, {0, 30, plane}};
  VyrPCurve* border[3];
  // The index wraps round, so the third line leads from (0, 30) back to (0, 0).
  for (int i = 0; i < 3; ++i) border[i] = factory_->CreatePLine(plane, corners[i], corners[(i + 1) % 3]);
  // The centre is 8 away from two sides of the triangle and about 9.9 from the slanted one, so a
  // radius of 3 stays clear of the border.
  VyrPCurve* hole = factory_->CreatePCircle(plane, {8, 8, plane}, 3, 0, Vyr2PI);
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const path = Keep(MakePolyline(*factory_, {{0, 0, 0}, {0, 10, 0}, {0, 10, 10}}));
  // Ends at (0, 0, 0), the vertex of the path at which the wire is to be continued.
  VyrCurve* const further = factory_->CreateLine(VyrMathPoint(5, 5, 0), VyrMathPoint(0, 0, 0));
  VyrListPtrVyrCell lid{VyrCellsOf<VyrFace>(box)[2]};

  auto* const round = VyrCreateTopOldWire(factory_, &data_, 1, &circle, nullptr, nullptr);
  // The settings are made before the run in the loop below, so that the run finds them in place.
  round->SetSemiClosureParam(quarter);
  round->ForceWireClosure();
  VyrCurve* arc = factory_->CreateCircle(VyrMathPlane(VyrMathO), 7, 0.3, 2);
  auto* const ring = VyrCreateTopWire(factory_, &data_, 1, &arc, nullptr, nullptr);
  ring->MakeWireInfinite();
  auto* const plate = VyrCreateTopSkin(factory_, &data_, nullptr, 3, border, nullptr, nullptr);
  plate->SetInternalLoop(1, &hole, nullptr, nullptr);
  auto* const face = new VyrFaceOperator(factory_, &data_, 3, border);
  face->AddInternalLoop(1, &hole);
  // GetParam takes fractions of the cylinder's own limits: half the way round, and from 0.1 to 0.9
  // of the height of 20, that is from 2 to 18.
  VyrSurLimits half(cylinder->GetLimits().GetParam(0, 0.1), cylinder->GetLimits().GetParam(0.5, 0.9));
  // The array takes over the operators made above. Their plain pointers stay valid as long as it
  // lives, which the comparison with face in the loop relies on.
  const std::unique_ptr<VyrTopOperator> operators[] = {
      std::unique_ptr<VyrTopOperator>(VyrCreateTopVertex(factory_, &data_, factory_->CreateCartesianPoint({1, 2, 3}))),
      std::unique_ptr<VyrTopOperator>(VyrCreateTopWire(factory_, &data_, 2, curves, limits, senses)),
      std::unique_ptr<VyrTopOperator>(round),
      std::unique_ptr<VyrTopOperator>(ring),
      std::unique_ptr<VyrTopOperator>(
          VyrCreateTopWire(factory_, &data_, path, CellAt<VyrVertex>(path, {0, 0, 0}), further)),
      std::unique_ptr<VyrTopOperator>(VyrCreateTopSkin(factory_, &data_, cylinder, &half)),
      std::unique_ptr<VyrTopOperator>(VyrCreateTopSkin(factory_, &data_, cylinder, nullptr)),
      std::unique_ptr<VyrTopOperator>(plate),
      std::unique_ptr<VyrTopOperator>(face),
      std::unique_ptr<VyrTopOperator>(VyrTopCreateSolidSphere(factory_, &data_, {1, 2, 3}, 5)),
      std::unique_ptr<VyrTopOperator>(VyrCreateRemoveFacesInShell(factory_, &data_, box, &lid)),
  };
  for (const auto& op : operators) {
    const std::string id = *op->GetOperatorId();
    SCOPED_TRACE(id);
    VyrKroStream input, output;
    // The stream is set by a static call and lives for one pass of the loop, so it has to be set
    // anew before the next operator runs.
    VyrKroOperator::SetRecordStream(&input);
    op->Run();
    if (op.get() == face) {  // not recorded by itself
      // Recording is switched off first; then the head and the inputs are written by hand, in the
      // place of what a recorded run would have left.
      VyrKroOperator::SetRecordStream(nullptr);
      WriteHead(input, id);
      op->WriteInput(input);
    }
    VyrBody* const body = Keep(op->GetResult());
    op->WriteOutput(output);

    const std::unique_ptr<VyrTopOperator> replayed = Replay(input);
    ASSERT_NE(replayed, nullptr);
    // Values left over would mean that the reader and the writer disagree about the layout.
    EXPECT_EQ(input.GetNbValuesLeft(), 0);
    EXPECT_EQ(*replayed->GetOperatorId(), id);
    replayed->Run();
    VyrBody* const again = Keep(replayed->GetResult());
    ASSERT_NE(again, nullptr);
    // The replay has to build a body of its own. If it handed back the first one, the comparisons
    // below would prove nothing.
    EXPECT_NE(again, body);
    output.Rewind();
    std::ostringstream told;
    VyrKroOutput out(told);
    // Compares the new result with the output written after the first run. What differs is told in
    // the failure message.
    EXPECT_TRUE(replayed->ValidateOutput(output, out)) << told.str();
    EXPECT_NEAR(MeasureArea(again), MeasureArea(body), 1e-9);
    EXPECT_NEAR(MeasureLength(again), MeasureLength(body), 1e-9);
  }
}

// A sphere that was recorded after its run stands already built.
TEST_F(PrimitiveRecords, ASphereRemembersItsRun) {
  const std::unique_ptr<VyrSolidSphere> sphere(VyrCreateSolidSphere(factory_, &data_, {1, 2, 3}, 5));
  Keep(sphere->GetResult());
  VyrKroStream stream;
  WriteHead(stream, "SolidSphere");
  sphere->WriteInput(stream);
  VyrKroReplayContext context(factory_);
  // The scale turns the radius of 5 into 50, whose cube is the 125000 in the expected volume.
  context.SetScale(10, VyrMathTransformation());
  stream.Rewind(&context);
  const std::unique_ptr<VyrKroOperator> replayed(VyrReplayOperator(stream));
  ASSERT_NE(replayed, nullptr);
  VyrBody* const body = Keep(replayed->IsTopological()->GetResult());
  EXPECT_NEAR(MeasureVolume(body), 4 * VyrPI * 125000 / 3, 10);
}

// Each block ends too early, or names something that is not there or of another kind.
TEST_F(PrimitiveRecords, DamagedOnesAreRefused) {
  VyrCurve* const line = Keep(factory_->CreateLine(VyrMathPoint(0, 0, 0), VyrMathPoint(10, 0, 0)));
  // The line exists in the factory, so its tag can be found, but it is of the wrong kind where a
  // point, a surface or a body is wanted.
  const int tag = static_cast<int>(line->GetTag());
  using Writer = std::function<void(VyrKroStream&)>;
  const auto shortly = [](short value) { return [value](VyrKroStream& stream) { stream.WriteShort(value); }; };
  const auto whole = [](int value) { return [value](VyrKroStream& stream) { stream.WriteLong(value); }; };
  const auto real = [](double value) { return [value](VyrKroStream& stream) { stream.WriteDouble(value); }; };
  // One curve as the wire and skin blocks hold it: the object, its limits, its sense.
  const auto curve = [line](VyrKroStream& stream) {
    stream.WriteObject(line);
    stream.WriteCrvLimits(line->GetLimits());
    stream.WriteShort(1);
  };
  // The writers follow the order in which the operator reads its block. Among the damaged ones are
  // an empty block, a curve count of -1, and a count of 2000000000 with a single curve behind it.
  const std::pair<const char*, std::vector<Writer>> records[] = {
      {"VyrTopVertex", {}},
      {"VyrTopVertex", {shortly(7), whole(1), real(0.001), shortly(0)}},
      {"VyrTopVertex", {shortly(2), whole(1), real(0.001), shortly(1)}},
      {"VyrTopVertex", {shortly(2), whole(1), real(0.001), shortly(1), whole(tag)}},
      {"VyrTopWire", {shortly(2), whole(1), real(0.001), whole(-1), whole(0), shortly(0)}},
      {"VyrTopWire", {shortly(2), whole(1), real(0.001), whole(2000000000), curve, whole(0), shortly(0)}},
      {"VyrTopWire", {shortly(2), whole(1), real(0.001), whole(1), curve, whole(0), shortly(1)}},
      {"VyrTopSkin",
       {shortly(2), whole(1), real(0.001), shortly(1), shortly(1), whole(tag), shortly(0), whole(0), whole(0), whole(0),
        whole(0)}},
      {"VyrTopSkin",
       {shortly(2), whole(1), real(0.001), shortly(2), shortly(0), shortly(0), whole(1), curve, whole(0), whole(0),
        whole(0)}},
      {"VyrTopSkin",
       {shortly(2), whole(1), real(0.001), shortly(0), shortly(0), shortly(0), whole(0), whole(0), whole(0), whole(0)}},
      {"FaceOperator", {shortly(1), real(0.001), whole(0)}},
      {"SolidSphere", {shortly(2), real(5)}},
      {"SolidSphere", {shortly(1), real(5)}},
      {"VyrRemoveFacesInShell", {shortly(3), whole(tag), whole(5)}},
  };
  for (const auto& [id, writers] : records) {
    SCOPED_TRACE(id);
    VyrKroStream stream;
    WriteHead(stream, id);
    // A plain operator writes the part that comes before the operator's own block.
    VyrTopOperator(factory_, &data_).WriteInput(stream);
    long position = 0;
    short version = 1;
    // Opening and closing share position and version, and the values of the block have to be
    // written between the two calls.
    stream.OpenWriteStreamHeader(position, version);
    for (const Writer& write : writers) write(stream);
    stream.CloseWriteStreamHeader(position, version);
    EXPECT_EQ(Replay(stream), nullptr) << &writers - &records[0].second;
  }
}

TEST_F(PrimitiveRecords, AFaceWhoseBorderIsNoCurveIsRefused) {
  VyrKroStream stream;
  WriteHead(stream, "FaceOperator");
  VyrTopOperator generic(factory_, &data_);
  // The point is the one input object, while the block below announces one p-curve. The object can
  // be found, so the refusal has to come from its kind.
  generic.DefineInputAndOutputObjects({Keep(factory_->CreateCartesianPoint({1, 2, 3}))}, {});
  generic.WriteInput(stream);
  long position = 0;
  short version = 1;
  stream.OpenWriteStreamHeader(position, version);
  stream.WriteShort(1, "iVersion");
  stream.WriteDouble(0.001, "Tolerance");
  stream.WriteLong(0);
  stream.WriteBoolean(false, "SurfaceDefined");
  stream.WriteShort(1, "NbPCurves");
  stream.WriteShort(0, "NbInternalLoops");
  stream.CloseWriteStreamHeader(position, version);
  EXPECT_EQ(Replay(stream), nullptr);
}

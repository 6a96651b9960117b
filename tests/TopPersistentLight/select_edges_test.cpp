/*
 * Tests the operator that widens a few given edges to a whole selection, in one mode along chains
 * of edges that meet end to end, in the other to rows of like edges. The fixture raises solids
 * from plane borders, names edges by places on them, runs the operator and reads back the edges
 * that a warning or an error points at. One test records runs and replays them on a copy of the
 * body, another records a mode that cannot be replayed.
 */
#include <sstream>

#include "CellsTest.h"
#include "PatchBody.h"
#include "QuillonPersistent.h"
#include "TestBodies.h"
#include "TrimFactories.h"
#include "VyrError.h"
#include "VyrHybTrim.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroOutput.h"
#include "VyrKroReplayContext.h"
#include "VyrKroStream.h"
#include "VyrMathConstants.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPrismBasic.h"
#include "VyrReplay.h"
#include "VyrTransfoManager.h"

namespace {

using Places = std::vector<VyrMathPoint>;

class SelectEdges : public CellsTest {
protected:
  // Solid from z = 0 to 10 over a border in the plane z = 0.
  VyrBody* Raise(const std::function<std::vector<PatchBody::Loop>(PatchBody&, VyrPlane*)>& draw) {
    PatchBody parts(*factory_);
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}));
    parts.AddFace(plane, draw(parts, plane));
    VyrPrismBasic prism(factory_, &data_, Keep(parts.MakeShell()), {0, 0, 1}, 0, 10);
    prism.SetSurfacicResult(0);
    EXPECT_EQ(prism.Run(), 0);
    return Keep(prism.GetResult());
  }
  // The first border is the outer one and runs counterclockwise; a further one is a hole and runs
  // the other way, as in the tunnel below. Only x and y of the corners count.
  VyrBody* RaisePolygon(const std::vector<std::vector<VyrMathPoint>>& borders) {
    return Raise([&](const PatchBody& parts, VyrPlane* plane) {
      std::vector<PatchBody::Loop> loops;
      for (const auto& border : borders) {
        std::vector<VyrSurParam> corners;
        for (const VyrMathPoint& corner : border) corners.emplace_back(corner.GetX(), corner.GetY(), plane);
        loops.push_back(parts.MakePolygon(plane, corners));
      }
      return loops;
    });
  }
  // 20 long with half a disc of radius 5 at each end.
  VyrBody* RaiseSlot() {
    // The sides run counterclockwise, each from where the last one ended: along y = -5, round the
    // end at x = 20, back along y = 5, round the other end. The direction does not jump at the
    // four joints, which gives the solid its smooth upright edges.
    return Raise([&](const PatchBody&, VyrPlane* plane) {
      const auto line = [&](double x1, double x2, double y) {
        return PatchBody::Side{factory_->CreatePLine(plane, {x1, y, plane}, {x2, y, plane})};
      };
      return std::vector<PatchBody::Loop>{
          PatchBody::Loop{line(0, 20, -5),
                          {factory_->CreatePCircle(plane, {20, 0, plane}, 5, -VyrPIBY2, VyrPIBY2)},
                          line(20, 0, 5),
                          {factory_->CreatePCircle(plane, {0, 0, plane}, 5, VyrPIBY2, 3 * VyrPIBY2)}}};
    });
  }

  static VyrListPtrVyrEdge EdgesAt(const VyrBody* body, const Places& places) {
    VyrListPtrVyrEdge edges;
    for (const VyrMathPoint& place : places) edges.Append(CellAt<VyrEdge>(body, place));
    return edges;
  }
  // The default lists, and those that the tests build in the call, end with the statement that
  // calls Make. The operator therefore has to take what it needs from them at creation, not at a
  // later run.
  std::unique_ptr<VyrSelectEdgeOpe> Make(VyrBody* body, const VyrListPtrVyrEdge& edges, VyrSelectEdgePropagateMode mode,
                                         const VyrListPtrVyrEdge& guides = {}, const VyrListPtrVyrEdge& stops = {}) {
    return std::unique_ptr<VyrSelectEdgeOpe>(VyrCreateSelectEdgeOpe(&data_, body, edges, mode, &guides, &stops));
  }
  static VyrListPtrVyrEdge Run(VyrSelectEdgeOpe& op) {
    VyrListPtrVyrEdge edges;
    EXPECT_EQ(op.Run(), 0);
    op.GetSelectedResult(edges);
    return edges;
  }
  // The edges that an error or a warning shows; null for none.
  VyrListPtrVyrEdge GetShown(const VyrError* error) {
    VyrListPtrVyrKroDiagnosis diagnoses;
    if (error) error->GetDiagnosisList(diagnoses, 1);
    VyrListPtrVyrEdge shown;
    for (const VyrKroDiagnosis* const diagnosis : diagnoses) {
      VyrListPtrVyrBody located, others;
      diagnosis->GetLocation(located, others);
      // Takes the first edge of each located body, which the tests compare with the edges of the
      // examined body itself. The located bodies go to Keep, as the caller has to look after them.
      for (VyrBody* const body : located) shown.Append(CellsOf<VyrEdge>(Keep(body))[1]);
    }
    return shown;
  }
};

}  // namespace

TEST_F(SelectEdges, AlongChains) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const slot = RaiseSlot();
  VyrBody* const bend = Keep(MakeBend(*factory_));
  std::vector<VyrMathPoint> corners;
  // The border turns by 30 degrees, about 0.52, at each of the twelve corners. That is a corner by
  // default, but counts as tangent under the limit of 0.6 that one case sets.
  for (int i = 0; i < 12; ++i) corners.emplace_back(10 * std::cos(i * VyrPI / 6), 10 * std::sin(i * VyrPI / 6), 0);
  VyrBody* const column = RaisePolygon({corners});
  // The middle of the side from corner i to the next; i has to stay below 11, since the corners do
  // not wrap round.
  const auto middle = [&](int i, double z) {
    return VyrMathPoint((corners[i].GetX() + corners[i + 1].GetX()) / 2,
                        (corners[i].GetY() + corners[i + 1].GetY()) / 2, z);
  };
  const VyrMathPoint rise(corners[1].GetX(), corners[1].GetY(), 5);
  // Two edges of one face send the chain round that face, 4 edges on a box. The guide that leads
  // down from the top makes it 5, the stop on the third side of the top makes it 3. In the last
  // two cases the edge and its guide lead to the corner (10, 10, 10), where two edges go on and
  // neither is preferred: the warning shows both and the selection stays at 1.
  const struct {
    const char* name;
    VyrBody* body;
    Places edges, guides, stops;
    double tangencyAngle;  // none below 0
    int count;
    Places tied = {};
  } cases[] = {
      {"round the face of both edges", box, {{5, 0, 10}, {10, 5, 10}}, {}, {}, -1, 4},
      {"round a side of a box", box, {{0, 0, 5}, {5, 0, 10}}, {}, {}, -1, 4},
      {"tangentially from a side onto the top", slot, {{0, -5, 5}, {10, -5, 10}}, {}, {}, -1, 1 + 4},
      {"round a side of a column", column, {rise, middle(1, 10)}, {}, {}, -1, 4},
      {"round the top, when its corners count as tangent", column, {rise, middle(1, 10)}, {}, {}, 0.6, 1 + 12},
      {"along the border of a sheet", bend, {{0, 4, 0}, {5, 0, 0}}, {}, {}, -1, 10},
      {"down a guide", box, {{5, 0, 10}, {10, 5, 10}}, {{10, 10, 5}}, {}, -1, 5},
      {"up to a stopping edge", box, {{5, 0, 10}, {10, 5, 10}}, {}, {{5, 10, 10}}, -1, 3},
      {"nothing decides", box, {{5, 0, 10}}, {{10, 5, 10}}, {}, -1, 1, {{5, 10, 10}, {10, 10, 5}}},
      {"the first guide lies apart",
       box,
       {{5, 0, 10}},
       {{0, 10, 5}, {10, 5, 10}},
       {},
       -1,
       1,
       {{5, 10, 10}, {10, 10, 5}}},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    const auto op = Make(it.body, EdgesAt(it.body, it.edges), CSE_CHAIN_EDGE, EdgesAt(it.body, it.guides),
                         EdgesAt(it.body, it.stops));
    if (it.tangencyAngle >= 0) op->SetTangencyMaxAngle(it.tangencyAngle);
    // A second run of the same operator has to start afresh: neither edges nor warnings may pile
    // up.
    for (int run = 0; run < 2; ++run) {
      EXPECT_EQ(Run(*op).Size(), it.count);
      const std::unique_ptr<VyrError> warning(op->GetWarning());
      const VyrListPtrVyrEdge shown = GetShown(warning.get()), tied = EdgesAt(it.body, it.tied);
      EXPECT_EQ(shown.Size(), tied.Size());
      for (VyrEdge* const edge : tied) EXPECT_TRUE(shown.Locate(edge));
    }
    // Neither unwanted warnings leave bodies behind nor those that nobody takes.
    op->SetWarningMode(702);
    op->Run();
    EXPECT_EQ(op->GetWarning(), nullptr);
    op->SetWarningMode(703);
    op->Run();
  }
}

TEST_F(SelectEdges, InRows) {
  // Three ribs, 2 wide and 3 high, on a plate.
  std::vector<VyrMathPoint> profile{{0, 0, 0}, {14, 0, 0}, {14, 2, 0}};
  // Each rib adds four corners, from its right foot over the top to its left foot: for x = 12
  // these are (12, 2), (12, 5), (10, 5), (10, 2). With the four of the plate that makes 16
  // corners, hence the 16 upright edges in the row along the ribs.
  for (const double x : {12., 8., 4.}) {
    for (const auto& [dx, y] : {std::pair(0, 2), {0, 5}, {-2, 5}, {-2, 2}}) profile.emplace_back(x + dx, y, 0);
  }
  profile.emplace_back(0, 2, 0);
  VyrBody* const ribs = RaisePolygon({profile});
  VyrBody* const tunnel =
      RaisePolygon({{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}, {{2, 2, 0}, {2, 8, 0}, {8, 8, 0}, {8, 2, 0}}});
  VyrBody* const slot = RaiseSlot();
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  // A box has 4 edges in each direction. The hole of the tunnel has 4 parallel ones of its own,
  // but a row stays on the border, inner or outer, where it began. On the slot it gets past the
  // round ends to the other straight edges.
  const struct {
    const char* name;
    VyrBody* body;
    Places edges;
    int count;
  } cases[] = {
      {"edges of a box", box, {{5, 0, 10}}, 4},   {"of a box in two directions", box, {{5, 0, 10}, {0, 0, 5}}, 8},
      {"along ribs", ribs, {{12, 5, 5}}, 16},     {"not across to a hole", tunnel, {{5, 0, 10}}, 4},
      {"nor out of it", tunnel, {{5, 2, 10}}, 4}, {"past smooth edges", slot, {{10, -5, 10}}, 4},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    EXPECT_EQ(Run(*Make(it.body, EdgesAt(it.body, it.edges), CSE_FILLET_LIKE_EDGE)).Size(), it.count);
    // The other way to tell alike edges says the same of these.
    setenv("VyrDevelopmentStage", "TRUE", 1);
    setenv("VyrQMO_SelectEdgeEnhancement", "1", 1);
    setenv("QMOTrace", "7", 1);
    // The captured text is compared as a whole, so the run may print this line and nothing else.
    testing::internal::CaptureStdout();
    EXPECT_EQ(Run(*Make(it.body, EdgesAt(it.body, it.edges), CSE_FILLET_LIKE_EDGE)).Size(), it.count);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "_ResultFaceList.Size() = " + std::to_string(it.count) + "\n");
    // The environment belongs to the whole process; left set, it would make the next case start
    // with the second way.
    for (const char* name : {"VyrDevelopmentStage", "VyrQMO_SelectEdgeEnhancement", "QMOTrace"}) unsetenv(name);
  }
}

TEST_F(SelectEdges, TheSameRowsOnAMovedCopy) {
  VyrBody* const slab = Keep(MakeFreeShells(MakeBox(*factory_, {0, 0, 0}, 20, 20, 5)));
  VyrBody* const bar = Keep(MakeFreeShells(MakeBox(*factory_, {-10, 5, 5}, 30, 5, 5)));
  const std::unique_ptr<VyrHybTrim> trim(
      VyrCreateTopTrimShell(factory_, &data_, slab, bar, NEGATIVE_NEGATIVE_SIDE, NO_EXTRAPOLATION));
  trim->Run();
  VyrBody* const part = Keep(trim->GetResult());
  // A turn of 1.1 about a slanting axis takes the edges off the coordinate axes, so a test for
  // like edges has to bear rounding.
  VyrTransfoManager mover(VyrMathTransformation(1.1, VyrMathLine({3, 4, 5}, VyrMathVector(0.36, 0.48, 0.8))), factory_);
  mover.Add(part);
  mover.Run();
  auto* const copy = Keep(static_cast<VyrBody*>(mover.ReadImage(part)));
  const auto getImages = [&](VyrListPtrVyrEdge edges) {
    for (VyrEdge*& edge : edges) edge = static_cast<VyrEdge*>(mover.ReadImage(edge));
    return edges;
  };
  // The row found on the part, carried over to the copy edge by edge, has to equal the row found
  // from the image of the starting edge.
  const VyrListPtrVyrEdge start = EdgesAt(part, {{20, 15, 5}}), row = Run(*Make(part, start, CSE_FILLET_LIKE_EDGE));
  EXPECT_EQ(getImages(row), Run(*Make(copy, getImages(start), CSE_FILLET_LIKE_EDGE)));
}

TEST_F(SelectEdges, RefuseWhatCannotBeContinued) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const other = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const slot = RaiseSlot();
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {0, 10, 0}));
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}}));
  // The edges of other lie at the same places as those of box, yet are refused: what counts is the
  // body they belong to. A chain needs two edges that meet, or a guide, to know its direction. A
  // row needs a sharp edge between two faces; only where this fails does the error show the edge.
  const struct {
    const char* name;
    VyrBody* body;
    VyrListPtrVyrEdge edges;
    VyrSelectEdgePropagateMode mode;
    const char* key;
    bool isShown = false;
  } cases[] = {
      {"no edges", box, {}, CSE_CHAIN_EDGE, "TopOpInSelectEdgeInvalidInput_ERR_8940"},
      {"a missing edge", box, {nullptr}, CSE_CHAIN_EDGE, "TopOpInSelectEdgeInvalidInput_ERR_8940"},
      {"edges of another body", box, EdgesAt(other, {{5, 0, 10}, {10, 5, 10}}), CSE_CHAIN_EDGE,
       "TopOpInSelectEdgeInvalidInput_ERR_8940"},
      {"a wire", wire, CellsOf<VyrEdge>(wire), CSE_CHAIN_EDGE, "TopOpInSelectEdgeInvalidDimension_ERR_8942"},
      {"one edge without a guide", box, EdgesAt(box, {{5, 0, 10}}), CSE_CHAIN_EDGE,
       "TopOpInSelectEdgeInvalidInput_ERR_8940"},
      {"edges apart", box, EdgesAt(box, {{5, 0, 10}, {5, 10, 10}}), CSE_CHAIN_EDGE,
       "TopOpInSelectEdgeInvalidInput_ERR_8940"},
      {"a smooth edge", slot, EdgesAt(slot, {{0, 5, 5}}), CSE_FILLET_LIKE_EDGE,
       "TopOpInSelectEdgeInvalidInput_ERR_8940", true},
      {"a border edge", sheet, EdgesAt(sheet, {{5, 0, 0}}), CSE_FILLET_LIKE_EDGE,
       "TopOpInSelectEdgeInvalidInput_ERR_8940", true},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    const auto op = Make(it.body, it.edges, it.mode);
    try {
      op->Run();
      ADD_FAILURE() << "no error";
    } catch (const VyrTopOpInError& error) {
      EXPECT_STREQ(error.GetMsgId(), it.key);
      EXPECT_EQ(GetShown(&error), it.isShown ? it.edges : VyrListPtrVyrEdge());
    }
    // After a failed run the two ways to ask differ: the one that returns a pointer gives null,
    // the one that fills a table throws.
    EXPECT_EQ(op->GetSelectedResult(), nullptr);
    VyrEdgeHashTable edges;
    EXPECT_THROW(op->GetSelectedResult(edges), VyrTopOpInError);
  }
  // A missing body is refused at creation already, not at the run.
  EXPECT_THROW(VyrCreateSelectEdgeOpe(&data_, nullptr, VyrListPtrVyrEdge(), CSE_CHAIN_EDGE, nullptr, nullptr),
               VyrTopOpInError);
}

TEST_F(SelectEdges, TheSameFromTheirRecords) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const copy = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  const auto chain = Make(box, EdgesAt(box, {{5, 0, 10}, {10, 5, 10}}), CSE_CHAIN_EDGE, EdgesAt(box, {{10, 10, 5}}),
                          EdgesAt(box, {{5, 10, 0}}));
  chain->SetTangencyMaxAngle(0.1);
  const auto rows = Make(box, EdgesAt(box, {{5, 0, 10}}), CSE_FILLET_LIKE_EDGE);
  for (VyrSelectEdgeOpe* const op : {chain.get(), rows.get()}) {
    VyrKroStream record, output;
    // The stream has to be set before the run, which fills it. The operator was set up earlier, so
    // its edges and settings have to reach the record from what it holds.
    VyrKroOperator::SetRecordStream(&record);
    const int count = Run(*op).Size();
    EXPECT_EQ(count, 4);
    op->WriteOutput(output);

    // On a copy of the body, whose cells stand for those that were recorded.
    VyrKroReplayContext context(factory_);
    context.MapObject(box->GetPersistentTag(), copy);
    const VyrListPtrVyrEdge edges = CellsOf<VyrEdge>(box), twins = CellsOf<VyrEdge>(copy);
    // Both boxes are built alike, so edges at the same position in the two lists match. Mapping
    // them all covers the given edges, the guide, the stop and the result.
    for (int i = 1; i <= edges.Size(); ++i) context.MapObject(edges[i]->GetPersistentTag(), twins[i]);
    record.Rewind(&context);
    const std::unique_ptr<VyrKroOperator> loaded(VyrReplayOperator(record));
    ASSERT_TRUE(loaded);
    // Reading has to use up exactly what was written; a value left over means that writer and
    // reader disagree.
    EXPECT_EQ(record.GetNbValuesLeft(), 0);
    auto& replayed = dynamic_cast<VyrSelectEdgeOpe&>(*loaded);
    const VyrListPtrVyrEdge selected = Run(replayed);
    ASSERT_EQ(selected.Size(), count);
    for (const VyrEdge* const edge : selected) EXPECT_TRUE(edge->IsIn(copy));

    // The output was written for the original and names its edges, so it needs the same mapping
    // before the results can be compared.
    output.Rewind(&context);
    std::ostringstream text;
    VyrKroOutput out(text);
    EXPECT_TRUE(replayed.ValidateOutput(output, out));
    replayed.Dump(out);
    replayed.DumpOutput(out);
    EXPECT_NE(text.str().find(op == rows.get() ? "CSE_FILLET_LIKE_EDGE" : "CSE_CHAIN_EDGE"), std::string::npos);
    EXPECT_NE(text.str().find("_ResultEdgeList 4:"), std::string::npos);
  }
}

TEST_F(SelectEdges, ARecordWithAnUnknownModeIsRefused) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  const auto op = Make(box, EdgesAt(box, {{5, 0, 10}}), static_cast<VyrSelectEdgePropagateMode>(2));
  VyrKroStream record;
  VyrKroOperator::SetRecordStream(&record);
  // The run itself has to get through, as an exception would end the test before there is a
  // record. The mode is refused on reading, with null in place of an operator.
  op->Run();
  VyrKroReplayContext context(factory_);
  record.Rewind(&context);
  EXPECT_EQ(VyrReplayOperator(record), nullptr);
}

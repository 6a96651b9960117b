/*
 * Finds the cells on which the edges and vertices of a body lie, on a shell or on a wire, and
 * checks the answers. A floor with a wall on it is the shell for many of the tests. Locate runs a
 * location, walks its edges with Next and reads the answers with GetResult, and Tell turns the
 * cells into words that the tables can hold. Run comes before the answers are read, and a second
 * Run returns 0 and leaves them in place. The last tests cover refused input and operators
 * reloaded from their records.
 */
#include "CellsTest.h"
#include "PatchBody.h"
#include "Replays.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrLine.h"
#include "VyrLocationVertexOnShell.h"
#include "VyrLocationVertexOnWire.h"
#include "VyrLocationWireOnShell.h"
#include "VyrLoop.h"
#include "VyrMathConstants.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrPointOnSurface.h"
#include "VyrTopTopOperator.h"
#include "VyrVertexInVolume.h"

namespace {

class Location : public CellsTest {
protected:
  // Where a place lies, told by the shell: "face 2", "edge", "vertex", or nothing.
  struct Answer {
    // Holds the support of an edge and those of its start and end. The defaulted == lets vectors
    // of answers be compared, and << makes a mismatch readable in the test output.
    std::string edge, ends[2];
    friend bool operator==(const Answer&, const Answer&) = default;
    friend std::ostream& operator<<(std::ostream& out, const Answer& it) {
      return out << "'" << it.edge << "' from '" << it.ends[0] << "' to '" << it.ends[1] << "'";
    }
  };
  // Works for cells of shell_ alone; tests with a shell of their own compare the cells themselves.
  std::string Tell(const VyrCell* cell) const {
    if (!cell) return "";
    EXPECT_TRUE(cell->IsIn(shell_));
    if (cell->GetDimension() == 2) return "face " + std::to_string(shell_->GetPosition(cell));
    return cell->GetDimension() == 1 ? "edge" : "vertex";
  }
  std::vector<Answer> Locate(VyrLocationWireOnShell& location, int expected) const {
    EXPECT_EQ(location.Run(), expected);
    EXPECT_EQ(location.Run(), 0);
    std::vector<Answer> answers;
    short orientation = 0;
    // Next begins with null and goes on from the edge it is given. GetResult names no edge: it
    // answers for the one Next gave last, so the two calls have to alternate.
    for (VyrEdge* edge = location.Next(nullptr, &orientation); edge; edge = location.Next(edge, &orientation)) {
      VyrCell* cells[3] = {nullptr, nullptr, nullptr};
      VyrVertex* ends[2] = {nullptr, nullptr};
      location.GetResult(&cells[0], &ends[0], &cells[1], &ends[1], &cells[2]);
      answers.push_back({Tell(cells[0]), {Tell(cells[1]), Tell(cells[2])}});
      EXPECT_EQ(ends[0], cells[0] ? edge->GetStartVertex() : nullptr);
    }
    return answers;
  }
  VyrLocationWireOnShell MakeLocation(VyrBody* wire, int skipsCheck = 0) {
    return VyrLocationWireOnShell(factory_, &data_, wire, wire->GetDomain(1), bend_, shell_, skipsCheck);
  }

  VyrSurface* GetSurface(int face) const { return static_cast<VyrFace*>(shell_->GetCell(face))->GetSurface(); }
  VyrSurParam At(int face, const VyrMathPoint& point) const {
    VyrSurParam at;
    GetSurface(face)->GetParam(point, at);
    return at;
  }
  // Runs on the face's surface, not within its border, so a line may leave the face: (5, 12, 0)
  // has parameters on the plane of the floor, which ends at y = 8.
  VyrCurve* Line(int face, const VyrMathPoint& from, const VyrMathPoint& to) {
    return factory_->CreatePLine(GetSurface(face), At(face, from), At(face, to));
  }

  // A floor, x from 0 to 10 and y from 0 to 8, and a wall on it at x = 10.
  VyrBody* const bend_ = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 0, 10}}));
  VyrShell* const shell_ = ShellOf(bend_);
};

}  // namespace

TEST_F(Location, OfWiresOnAShell) {
  VyrCurve* const circle =
      factory_->CreatePCircle(static_cast<VyrPlane*>(GetSurface(1)), At(1, {5, 4, 0}), 2, 0, Vyr2PI);
  const Answer nowhere;
  // The field answers belongs to a plain run, ofInnerPart to one after IgnoreOutsidePart. Where
  // isLocated is true both runs have to agree, and ofInnerPart is left empty. An edge without a
  // support is still listed, with a blank answer, so none has one entry.
  struct Case {
    const char* name;
    VyrListPtrVyrCurve curves;
    bool isLocated;
    std::vector<Answer> answers, ofInnerPart;
  };
  const std::vector<Answer> none{nowhere};
  // In "partly outside" the line leaves the floor at y = 8: the plain run finds no support, the
  // inner one gives face 1 with no support at the end. In "out at last" the wall ends at z = 10,
  // so the second edge fails the plain run although the first is located.
  const Case cases[] = {
      {"inside", {Line(1, {2, 2, 0}, {8, 6, 0})}, true, {{"face 1", {"face 1", "face 1"}}}, {}},
      {"to the border", {Line(1, {0, 4, 0}, {5, 4, 0})}, true, {{"face 1", {"edge", "face 1"}}}, {}},
      {"from corner to corner", {Line(1, {0, 0, 0}, {10, 8, 0})}, true, {{"face 1", {"vertex", "vertex"}}}, {}},
      {"along the border", {Line(1, {7, 0, 0}, {2, 0, 0})}, true, {{"edge", {"edge", "edge"}}}, {}},
      {"around", {circle}, true, {{"face 1", {"face 1", "face 1"}}}, {}},
      {"partly outside", {Line(1, {5, 4, 0}, {5, 12, 0})}, false, none, {{"face 1", {"face 1", ""}}}},
      {"across", {Line(1, {5, -4, 0}, {5, 12, 0})}, false, none, {{"face 1", {"", ""}}}},
      {"outside", {Line(1, {5, 10, 0}, {5, 12, 0})}, false, none, none},
      {"beside an edge", {Line(1, {-5, 0, 0}, {-1, 0, 0})}, false, none, none},
      {"over two faces",
       {Line(1, {5, 4, 0}, {10, 4, 0}), Line(2, {10, 4, 0}, {10, 6, 5})},
       true,
       {{"face 1", {"face 1", "edge"}}, {"face 2", {"edge", "face 2"}}},
       {}},
      {"out at last",
       {Line(2, {10, 4, 5}, {10, 4, 8}), Line(2, {10, 4, 8}, {10, 4, 12})},
       false,
       {{"face 2", {"face 2", "face 2"}}, nowhere},
       {{"face 2", {"face 2", "face 2"}}, {"face 2", {"face 2", ""}}}},
  };
  for (const Case& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* const wire = Keep(MakeWireBody(*factory_, it.curves));
    VyrLocationWireOnShell location = MakeLocation(wire);
    EXPECT_EQ(Locate(location, it.isLocated), it.answers);
    VyrLocationWireOnShell ofInnerPart = MakeLocation(wire);
    ofInnerPart.IgnoreOutsidePart();
    // An inner part counts as success even if both ends are outside, as in "across"; a wire with
    // nothing on the shell still gives 0.
    EXPECT_EQ(Locate(ofInnerPart, it.isLocated || it.ofInnerPart != none), it.isLocated ? it.answers : it.ofInnerPart);
  }
  EXPECT_EQ(bend_->IsTouched(), 0);
  for (VyrFace* const face : CellsOf<VyrFace>(bend_)) EXPECT_EQ(face->IsTouched(), 0);
}

// The loop of a face is a wire of the shell's own edges, and an edge too short to be cut is told by its ends.
TEST_F(Location, OfOwnAndOfShortEdges) {
  // The shell's body is also the body of the wire here, since the loop belongs to the wall, which
  // has four edges.
  auto* const loop = static_cast<VyrFace*>(shell_->GetCell(2))->GetDomain(1);
  VyrLocationWireOnShell own(factory_, &data_, bend_, loop, bend_, shell_, 0);
  EXPECT_EQ(Locate(own, 1), std::vector<Answer>(4, {"edge", {"vertex", "vertex"}}));

  VyrBody* const speck = Keep(MakePolyline(*factory_, {{5, 5, 0}, {5.0005, 5, 0}}));
  // The constructor itself refuses this edge, before any run.
  EXPECT_THROW(MakeLocation(speck), VyrTopOpInError);
  VyrBody* const laid = Keep(MakeWireBody(*factory_, {Line(1, {5, 5, 0}, {5.0005, 5, 0})}));
  VyrLocationWireOnShell location = MakeLocation(laid, 1);
  EXPECT_EQ(Locate(location, 1), std::vector<Answer>(1, {"face 1", {"face 1", "face 1"}}));

  // Of two faces on one plane.
  PatchBody parts(*factory_);
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}));
  for (const double x : {0.0, 5.0}) {
    parts.AddFace(plane, {parts.MakePolygon(plane, {{x, 0}, {x + 5, 0}, {x + 5, 10}, {x, 10}})});
  }
  VyrBody* const pair = Keep(parts.MakeShell());
  // Face 0 stands for none: the faces cover x from 0 to 5 and from 5 to 10, so 12 lies beside
  // both.
  for (const auto& [x, face] : {std::pair(2.0, 1), {7.0, 2}, {12.0, 0}}) {
    VyrBody* const wire = Keep(MakeWireBody(*factory_, {factory_->CreatePLine(plane, {x, 5}, {x + 5e-4, 5})}));
    VyrLocationWireOnShell onPair(factory_, &data_, wire, wire->GetDomain(1), pair, ShellOf(pair), 1);
    EXPECT_EQ(onPair.Run(), face > 0);
    VyrCell* found = nullptr;
    if (onPair.Next(nullptr, nullptr)) onPair.GetResult(&found, nullptr, nullptr, nullptr, nullptr);
    EXPECT_EQ(found, face ? ShellOf(pair)->GetCell(face) : nullptr);
  }
}

// The corners at (5, 0) and (5, 5) part an edge that runs through them, but it does not leave the face.
TEST_F(Location, OfEdgesInSeveralPieces) {
  PatchBody parts(*factory_);
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO, {1, 0, 0}, {0, 1, 0}));
  parts.AddFace(plane, {parts.MakePolygon(plane, {{0, 0}, {5, 0}, {10, 0}, {10, 5}, {5, 5}, {5, 10}, {0, 10}})});
  VyrBody* const corner = Keep(parts.MakeShell());
  // The first line follows the border from x = 8 to the inner corner at (5, 5) and then crosses
  // the face, so the face supports it. The second stays on the border over two edges, and the one
  // at its start is told.
  const std::tuple<VyrSurParam, VyrSurParam, VyrCell*> cases[] = {
      {{8, 5}, {2, 5}, CellsOf<VyrFace>(corner)[1]}, {{1, 0}, {9, 0}, CellAt<VyrEdge>(corner, {2.5, 0, 0})}};
  for (const auto& [from, to, expected] : cases) {
    VyrBody* const wire = Keep(MakeWireBody(*factory_, {factory_->CreatePLine(plane, from, to)}));
    VyrLocationWireOnShell location(factory_, &data_, wire, wire->GetDomain(1), corner, ShellOf(corner), 0);
    EXPECT_EQ(location.Run(), 1);
    EXPECT_NE(location.Next(nullptr, nullptr), nullptr);
    VyrCell* support = nullptr;
    location.GetResult(&support, nullptr, nullptr, nullptr, nullptr);
    EXPECT_EQ(support, expected);
  }
}

TEST_F(Location, OfVertices) {
  const std::pair<VyrMathPoint, const char*> onShell[] = {
      {{5, 5, 0}, "face 1"}, {{10, 5, 0}, "edge"}, {{10, 8, 0}, "vertex"}, {{5, 9, 0}, ""}};
  for (const auto& [point, expected] : onShell) {
    VyrBody* const body = Keep(factory_->CreateBody());
    VyrVertexInVolume* const domain = body->CreateVertexDomain();
    domain->AddCell(body->CreateVertex(factory_->CreatePointOnSurface(GetSurface(1), At(1, point))));
    body->AddDomain(domain);
    VyrLocationVertexOnShell location(factory_, &data_, body, domain, bend_, shell_);
    EXPECT_EQ(location.Next(nullptr), domain->GetCell(1));
    EXPECT_EQ(location.Run(), *expected != '\0');
    VyrCell* support = nullptr;
    location.GetResult(&support);
    EXPECT_EQ(Tell(support), expected);
    EXPECT_EQ(location.Run(), 0);
  }

  VyrBody* const wire = Keep(MakeArcs(*factory_, VyrMathAxis(), 10, 0, VyrPI));
  const VyrCell* const first = wire->GetDomain(1)->GetCell(1);
  // (6, 8, 0) lies on the half circle, as 36 + 64 = 100. (6, -8, 0) is on the other half and (6,
  // 8, 1) one above, so neither has a support.
  const std::pair<VyrMathPoint, const VyrCell*> onWire[] = {
      {{10, 0, 0}, static_cast<const VyrEdge*>(first)->GetStartVertex()},
      {{6, 8, 0}, first},
      {{6, -8, 0}, nullptr},
      {{6, 8, 1}, nullptr}};
  for (const auto& [point, expected] : onWire) {
    VyrBody* const body = Keep(MakePointBody(*factory_, point));
    VyrLocationVertexOnWire location(factory_, &data_, body, static_cast<VyrVertexInVolume*>(body->GetDomain(1)), wire,
                                     static_cast<VyrWire*>(wire->GetDomain(1)));
    EXPECT_EQ(location.Run(), expected != nullptr);
    VyrCell* support = nullptr;
    location.GetResult(&support);
    EXPECT_EQ(support, expected);
  }
}

TEST_F(Location, RefusesWhatIsNotThere) {
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {1, 0, 0}}));
  VyrBody* const other = Keep(MakePolyline(*factory_, {{0, 0, 0}, {1, 0, 0}}));
  // The bodies wire and other have the same shape, so in the last case the fault is that the
  // domain belongs to another body.
  const struct {
    VyrBody* body;
    VyrDomain* domain;
    const char* fault;
  } cases[] = {{nullptr, wire->GetDomain(1), "TopOpInNullProfileBody"},
               {wire, nullptr, "TopOpInNullProfileBody"},
               {wire, other->GetDomain(1), "TopOpInInvalidProfileBody"}};
  for (const auto& it : cases) {
    try {
      VyrLocationWireOnShell(factory_, &data_, it.body, it.domain, bend_, shell_, 0);
      ADD_FAILURE() << it.fault;
    } catch (const VyrTopOpInError& error) {
      EXPECT_STREQ(error.GetMsgId(), it.fault);
    }
  }
}

TEST_F(Location, IsMadeAgainFromItsRecord) {
  VyrBody* const wire = Keep(MakeWireBody(*factory_, {Line(1, {5, 4, 0}, {5, 12, 0})}));
  for (const bool ignoresOutside : {false, true}) {
    VyrLocationWireOnShell location = MakeLocation(wire);
    // Set before the recorded run, so that the reloaded location has it too; it decides whether
    // the part up to y = 8 is found on face 1.
    if (ignoresOutside) location.IgnoreOutsidePart();
    const auto again = ReloadFromRecord<VyrLocationWireOnShell>(factory_, [&] { location.Run(); });
    ASSERT_TRUE(again);
    EXPECT_EQ(Locate(*again, ignoresOutside)[0].edge, ignoresOutside ? "face 1" : "");
  }

  VyrBody* const cut = Keep(MakeWireBody(*factory_, {Line(1, {5, 1, 0}, {5, 6, 0})}));
  VyrTopTopOperator empty(factory_, &data_, cut), split(factory_, &data_, cut);
  split.SetSplitEdge(CellsOf<VyrEdge>(cut)[1], CellsOf<VyrFace>(bend_)[1]);
  // The two operators differ in the split edge alone, so the -1 in the positions stems from
  // SetSplitEdge and has to survive the record.
  for (VyrTopTopOperator* const op : {&empty, &split}) {
    const auto again = ReloadFromRecord<VyrTopTopOperator>(factory_, [&] { op->Run(); });
    ASSERT_TRUE(again);
    again->Run();
    EXPECT_EQ(again->GetPositions(), op == &split ? VyrRawCollint{-1} : VyrRawCollint{});
  }
}

/*
 * Lengthens wires at their ends by a distance, up to a plane or up to another body, and compares
 * the length of the result with a closed form. The work goes through Extend, which sets up the
 * operator, lets a test mark the ends, runs it and returns either the rounded length or the key of
 * the error, so a table can expect both in one string. On the way it also checks the journal, the
 * direction of the result and a second run. Several tests lower the model level to cover the older
 * way of extrapolating, which has to give the same lengths.
 */
#include "BodyMeasures.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "TestBodies.h"
#include "VyrCircle.h"
#include "VyrCurvePart.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrKroJournalList.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrTopLayDownWiresOnShell.h"
#include "VyrWireExtrapolationOpImpl.h"

namespace {

class WireExtrapolation : public CellsTest {
protected:
  using Marks = std::function<void(VyrWireExtrapolationOpImpl&, VyrVertex* start, VyrVertex* end)>;

  // Length of the result, which must be sound; or the key of the error.
  std::string Extend(VyrBody* wire, const Marks& mark, VyrBody* support = nullptr) {
    // A journal of its own for each call, so the lookups below see nothing but this operation.
    VyrKroJournalList journal(level_);
    VyrTopData data(level_, &journal);
    VyrWireExtrapolationOpImpl op(wire, &data, support, factory_);
    VyrVertex* ends[2];
    wire->GetDomain(1)->GetExtremities(ends[0], ends[1]);
    mark(op, ends[0], ends[1]);
    try {
      EXPECT_EQ(op.Run(), 1);
      // A second operator runs without its result being fetched and is gone at the end of this
      // block. The first result, read only afterwards, must not suffer from that. Since it runs
      // inside the try, an error of its own would also be returned as the key.
      VyrWireExtrapolationOpImpl untaken(wire, &data_, support, factory_);
      mark(untaken, ends[0], ends[1]);
      untaken.Run();
    } catch (const VyrError& error) {
      return error.GetMsgId();
    }
    VyrBody* const result = Keep(op.GetResult());
    // Asking again gives the same body, not a copy.
    EXPECT_EQ(op.GetResult(), result);
    // An input cell leads to itself or to the result, not to what was only there on the way.
    VyrListPtrVyrCell cells;
    wire->GetAllCells(cells);
    for (VyrCell* const cell : cells) {
      VyrListPtrVyrGeometry images;
      // A cell without images passes, as the loop below then has nothing to check.
      journal.FindLasts(cell, images);
      for (const VyrGeometry* const image : images) {
        EXPECT_TRUE(image == cell || static_cast<const VyrCell*>(image)->IsIn(result)) << cell->GetDimension();
      }
    }
    const std::string length = Round(MeasureLength(result));
    // The operator can be run again after its result was taken. The second result must have the
    // same length, and the first one, checked for faults below, must survive the second run.
    op.Run();
    EXPECT_EQ(Round(MeasureLength(Keep(op.GetResult()))), length) << "run again";
    EXPECT_EQ(FindFaults(result), "");
    EXPECT_EQ(result->GetNbDomains(), 1);
    // It runs the same way, and each new cell comes from the input.
    const auto* const first = static_cast<const VyrEdge*>(wire->GetDomain(1)->GetCell(1));
    VyrCrvParam middle;
    // The middle of the first edge is used because it stays part of the result even when the
    // wire's ends move.
    middle.SetParam(0.5, first->GetLimits());
    const VyrMathPoint inside = first->GetCurve()->EvalPoint(middle);
    // Both tangents have unit length, so their product is 1 for the same direction and -1 for a
    // reversed wire. If the point is not found, the zero vector makes it 0, which fails as well.
    EXPECT_NEAR(GetWayThrough(inside, result) * GetWayThrough(inside, wire), 1, 1e-9);
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(result)) {
      VyrListPtrVyrGeometry origins;
      journal.FindFirsts(edge, origins, 1);
      const bool isTold = std::any_of(origins.begin(), origins.end(), [&](const VyrGeometry* origin) {
        return static_cast<const VyrCell*>(origin)->IsIn(wire);
      });
      EXPECT_TRUE(edge->IsIn(wire) || isTold) << origins.Size();
    }
    return length;
  }
  // Four decimals absorb numerical noise, and as text a length can stand in the same column as an
  // error key: 18 becomes 18.0000.
  static std::string Round(double length) {
    char text[32];
    std::snprintf(text, sizeof text, "%.4f", length);
    return text;
  }
  // In the middle of the first input edge, which all results keep.
  static VyrMathVector GetWayThrough(const VyrMathPoint& point, const VyrBody* wire) {
    for (int i = 1; i <= wire->GetDomain(1)->GetNbCells(); ++i) {
      short sense = 1;
      const auto* const edge = static_cast<const VyrEdge*>(wire->GetDomain(1)->GetCell(i, &sense));
      VyrCrvParam at;
      VyrMathVector way;
      // The order matters: the first call fills the parameter that the other two use. The limits
      // are tested because a curve can go on beyond its edge.
      if (edge->GetCurve()->GetParam(point, at) && edge->GetLimits().IsContaining(at) && edge->GetTangent(at, way)) {
        // An edge may be used backwards in the wire, so its sense turns the tangent into the
        // direction of the wire.
        return way * sense;
      }
    }
    return {};
  }
  // The border of a surface that begins at its low corner and runs towards high u.
  VyrBody* MakeBorder(VyrSurface* surface) {
    const VyrBody* const face = Keep(MakeSurfaceBody(*factory_, surface));
    VyrBody* const body = factory_->CreateBody();
    VyrWire* const wire = body->CreateWire();
    // The edge at the middle of u and the low end of v is taken over from the face, so its curve
    // is tied to the surface. The new body is not kept here; callers do that.
    wire->AddCell(CellAt<VyrEdge>(face, surface->EvalPoint(surface->GetLimits().GetParam(0.5, 0))));
    body->AddDomain(wire);
    return body;
  }
  VyrPlane* Plane(const VyrMathPoint& origin, const VyrMathVector& normal) {
    return Keep(factory_->CreatePlane(VyrMathPlane(origin, normal)));
  }
};

TEST_F(WireExtrapolation, HasTheLengthOfItsClosedForm) {
  const auto line = [&] { return MakePolyline(*factory_, {{0, 0, 0}, {4, 0, 0}, {10, 0, 0}}); };
  const auto segment = [&] { return MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}}); };
  const auto arc = [&] { return MakeArcs(*factory_, VyrMathAxis(), 10, 0, 1, 1); };
  const auto arcs = [&] { return MakeArcs(*factory_, VyrMathAxis(), 10, 0, 3, 3); };
  // Wires of one edge on one curve, each between two parameters.
  const auto onOneCurve = [&](VyrCurve* shape, const std::vector<std::pair<double, double>>& ranges) {
    VyrBody* const body = factory_->CreateBody();
    VyrEdgeCurve* const curve = factory_->CreateEdgeCurve({shape}, nullptr, nullptr);
    for (const auto& [low, high] : ranges) {
      VyrWire* const wire = body->CreateWire();
      const VyrCrvLimits range({low, curve->GetParamOwner()}, {high, curve->GetParamOwner()});
      wire->AddCell(VyrMakeEdge(body, {curve, range}, body->CreateVertex(), body->CreateVertex()));
      body->AddDomain(wire);
    }
    return body;
  };
  // Parameters here are lengths along the circle of radius 10: a full turn is 20 pi, and 10 to 20
  // is the arc from 1 to 2 radians.
  const auto onCircle = [&](double low, double high) {
    return [=, this] { return onOneCurve(factory_->CreateCircle(VyrMathPlane(), 10), {{low, high}}); };
  };
  const auto partOfCircle = onCircle(10, 20), circle = onCircle(0, 20 * VyrPI);
  // The first wire covers 10 to 14. Going on by 3 enters the neighbour at 14 to 20, and going back
  // by 6 covers the whole one at 4 to 10.
  const auto touching = [&] {
    return onOneCurve(factory_->CreateLine(VyrMathO, VyrMathPoint(30, 0, 0)), {{10, 14}, {14, 20}, {4, 10}});
  };
  const auto rim = [&] { return MakeBorder(factory_->CreateCylinder(VyrMathAxis(), 10, 0, 1, 0, 20)); };
  const auto byLength = [](double before, double behind) {
    return [=](VyrWireExtrapolationOpImpl& op, VyrVertex* start, VyrVertex* end) {
      op.SetExtrapolation(start, before);
      op.SetExtrapolation(end, behind);
    };
  };
  // On radius 10, a distance of 5 adds an angle of asin(0.5), pi / 6. A distance of 15 adds a
  // quarter turn for the first 10 and 0.5 radians for the other 5. From an arc of 1 radian, 45
  // gives 1 + pi / 2 + 3.5, about 6.07, just below a full turn of 6.28, while 50 gives 6.57 and
  // meets itself.
  const struct {
    const char* name;
    std::function<VyrBody*()> make;
    Marks mark;
    std::string expected;
  } cases[] = {
      {"nothing", line, byLength(0, 0), Round(10)},
      {"one end", line, byLength(0, 5), Round(15)},
      {"both ends", line, byLength(3, 5), Round(18)},
      {"both ends of one edge", segment, byLength(3, 5), Round(18)},
      // The new end of an arc has the distance along the tangent; from the radius on the length counts.
      {"arc", arc, byLength(0, 5), Round(10 * (1 + VyrPI / 6))},
      {"arc by more than its radius", arc, byLength(15, 0), Round(10 * (1.5 + VyrPIBY2))},
      {"arc over itself", arc, byLength(0, 50), "TopOpInExtrapolWireSelfIntersection_ERR_6055"},
      {"arc whose ends meet", arc, byLength(30, 30), "TopOpInExtrapolWireSelfIntersection_ERR_6055"},
      {"arcs over one another", arcs, byLength(0, 30), "TopOpInExtrapolWireSelfIntersection_ERR_6055"},
      {"arcs whose ends meet", arcs, byLength(20, 20), "TopOpInExtrapolWireSelfIntersection_ERR_6055"},
      {"circle", circle, byLength(0, 5), "TopOpInExtrapolWireSelfIntersection_ERR_6055"},
      {"over a part of the next wire", touching, byLength(0, 3), "TopOpInExtrapolWireSelfIntersection_ERR_6055"},
      {"over the whole next wire", touching, byLength(6, 0), "TopOpInExtrapolWireSelfIntersection_ERR_6055"},
      {"over the start of a circle", partOfCircle, byLength(0, 45), Round(10 * (4.5 + VyrPIBY2))},
      {"back over the start of a circle", partOfCircle, byLength(5, 0), Round(10 * (1 + VyrPI / 6))},
      {"arc beyond its surface", rim, byLength(5, 15), Round(10 * (1.5 + VyrPI / 6 + VyrPIBY2))},
  };
  // Older models lengthen the curves first.
  for (const int level : {32000, 7000}) {
    // Both levels must give the same lengths and the same errors, so the table has one expected
    // value for them.
    level_->SetLevel(level);
    for (const auto& it : cases) {
      for (const bool isTurned : {false, true}) {
        SCOPED_TRACE(std::string(it.name) + (isTurned ? ", turned, " : ", ") + std::to_string(level));
        VyrBody* const wire = Keep(it.make());
        // Reversing swaps start and end, so the marks are swapped too. Each distance then still
        // applies to the same place in space and the expected length holds.
        if (isTurned) wire->GetDomain(1)->Reverse();
        EXPECT_EQ(Extend(wire, [&](auto& op, VyrVertex* start,
                                   VyrVertex* end) { isTurned ? it.mark(op, end, start) : it.mark(op, start, end); }),
                  it.expected);
      }
    }
  }
}

// A spline goes on beyond its surface as it does by itself.
TEST_F(WireExtrapolation, LeavesItsSurfaceWhereThatEnds) {
  const auto makeSpline = [&]() -> VyrCurve* {
    return factory_->CreateNurbsCurve(3, {0, 1, 2}, {4, 1, 4},
                                      {{0, 0, 0}, {10, 8, 0}, {20, -4, 0}, {32, 6, 0}, {45, 0, 0}});
  };
  const Marks mark = [](auto& op, auto* start, auto* end) {
    op.SetExtrapolation(start, 5);
    op.SetExtrapolation(end, 10);
  };
  // No number is written down for the spline: its length when extended without a surface is the
  // measure for the wire on the wall. The curve is created anew for each, since an extension could
  // change it.
  const std::string free = Extend(Keep(MakeWireBody(*factory_, {makeSpline()})), mark);
  VyrSurface* const wall = factory_->CreateExtrusionSurface(makeSpline(), VyrMathDirection(0, 0, 1), 0, 30);
  EXPECT_EQ(Extend(Keep(MakeBorder(wall)), mark), free);
}

TEST_F(WireExtrapolation, StopsAtItsTarget) {
  // Crosses the wire's line at x = 16 and then at x = 13. The nearer crossing has to win, although
  // it comes later in the fence.
  VyrBody* const fence = Keep(MakePolyline(*factory_, {{16, -5, 0}, {16, 5, 0}, {13, 5, 0}, {13, -5, 0}}));
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {13, -5, -5}, {0, 10, 0}, {0, 0, 10}));
  const struct {
    const char* name;
    Marks mark;
    std::string expected;
  } cases[] = {
      {"plane",
       [&](auto& op, auto*, auto* end) {
         // The plane is slanted but meets the x axis at 20, so the length is that of a wire from 0
         // to 20.
         op.SetExtrapolation(end, Plane({20, 0, 0}, {1, 1, 0}));
       },
       Round(20)},
      {"two planes",
       [&](auto& op, auto* start, auto* end) {
         op.SetExtrapolation(start, Plane({-2, 0, 0}, {1, 0, 0}));
         op.SetExtrapolation(end, Plane({20, 0, 0}, {1, 0, 0}));
       },
       Round(22)},
      {"plane behind",
       [&](auto& op, auto*, auto* end) {
         // This plane cuts the wire at x = 5, before its end at 10; a target does not shorten a
         // wire.
         op.SetExtrapolation(end, Plane({5, 0, 0}, {1, 0, 0}));
       },
       "TopOpInExtrapolUpTo_ERR_7110"},
      {"wire",
       [&](auto& op, auto*, auto* end) {
         // With a wire as target the distance is an upper limit: up to 20 may be added, but the
         // end stops after 3.
         op.SetExtrapolation(end, 20);
         op.SetWireTarget(fence);
       },
       Round(13)},
      {"wire out of reach",
       [&](auto& op, auto*, auto* end) {
         // One more unit ends at x = 11, short of the fence at 13, and that is an error rather
         // than a shorter extension.
         op.SetExtrapolation(end, 1);
         op.SetWireTarget(fence);
       },
       "TopOpInExtrapolUpTo_ERR_7106"},
      {"a sheet in place of a wire",
       [&](auto& op, auto*, auto* end) {
         op.SetExtrapolation(end, 20);
         op.SetWireTarget(sheet);
       },
       "TopOpInInvalidDimension"},
      {"the plane of a sheet",
       [&](auto& op, auto*, auto* end) {
         // The same sheet that was refused together with a distance is accepted together with a
         // plane.
         op.SetExtrapolation(end, Plane({13, 0, 0}, {1, 0, 0}));
         op.SetWireTarget(sheet);
       },
       Round(13)},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    EXPECT_EQ(Extend(Keep(MakePolyline(*factory_, {{0, 0, 0}, {4, 0, 0}, {10, 0, 0}})), it.mark), it.expected);
  }
  // Older models look for planes along the curve as it was lengthened.
  level_->SetLevel(7000);
  EXPECT_EQ(Extend(Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}})), cases[0].mark), cases[0].expected);
}

TEST_F(WireExtrapolation, RefusesInnerVertices) {
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {4, 0, 0}, {10, 0, 0}}));
  // The vertex between the two edges. Only the extremities of a wire can be extended, so marking
  // this one must end in an error.
  VyrVertex* const inner = CellAt<VyrVertex>(wire, {4, 0, 0});
  EXPECT_EQ(Extend(wire, [&](auto& op, auto*, auto*) { op.SetExtrapolation(inner, 5); }), "TopOpIntShell");
}

TEST_F(WireExtrapolation, LeavesTheCurveAsItWasWhenItRefuses) {
  VyrBody* const wire = Keep(MakeArcs(*factory_, VyrMathAxis(), 10, 0, 1, 1));
  const VyrEdgeCurve* const curve = CellsOf<VyrEdge>(wire)[1]->GetCurve();
  // A copy taken before the run, to compare with the curve's limits afterwards.
  const VyrCrvLimits before = curve->GetLimits();
  EXPECT_EQ(Extend(wire, [](auto& op, auto*, auto* end) { op.SetExtrapolation(end, 50); }),
            "TopOpInExtrapolWireSelfIntersection_ERR_6055");
  // Holds as long as the limits have not grown, so a refused extension leaves no lengthened curve
  // behind in the input.
  EXPECT_TRUE(before.IsContaining(curve->GetLimits()));
}

// Over two faces of one plane, and beyond their border. The wire may be known to lie there, or not.
TEST_F(WireExtrapolation, LiesOnItsSupport) {
  VyrBody* const strip = Keep(MakeStrip(*factory_, {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}}));
  // The wire ends at x = 5. Adding 10 leads to 15, across the border between the faces at 10, and
  // gives a length of 13. Adding 18 would lead to 23, beyond the end of the strip at 20, and is
  // refused.
  for (const double length : {10.0, 18.0}) {
    for (const bool isLaid : {false, true}) {
      VyrBody* wire = Keep(MakePolyline(*factory_, {{2, 4, 0}, {5, 4, 0}}));
      if (isLaid) {
        // Laying the wire down yields a new body that lies on the strip; it takes the place of the
        // input for this round.
        VyrTopLayDownWiresOnShell lay(factory_, nullptr, nullptr, wire, strip);
        lay.Run();
        wire = Keep(lay.GetResult());
      }
      EXPECT_EQ(Extend(
                    wire, [=](auto& op, auto*, auto* end) { op.SetExtrapolation(end, length); }, strip),
                length == 10 ? Round(13) : "TopOpInExtrapolWireCurvatureProblem_ERR_6056");
    }
  }
  // Older models take a wire that lies beside the support.
  level_->SetLevel(7000);
  // The wire runs 3 above the strip. Its new end at x = 15 stays short of the strip's end, so the
  // height is what this case tests.
  EXPECT_EQ(Extend(
                Keep(MakePolyline(*factory_, {{2, 4, 3}, {5, 4, 3}})),
                [](auto& op, auto*, auto* end) { op.SetExtrapolation(end, 10); }, strip),
            Round(13));
}

}  // namespace

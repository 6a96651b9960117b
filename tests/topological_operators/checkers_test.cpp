/*
 * Checks the checkers of whole bodies, wires, face borders and shells, and the searches for
 * contacts and border crossings beneath them. Sound bodies must give an empty report, and bodies
 * spoilt in a known way must give one that names the flaw. Many tests run the same shape twice,
 * once just within a tolerance and once beyond it, so that a limit is held from both sides. The
 * last tests interrupt the operators while they work and look at the result they leave behind.
 */
#include <functional>
#include <memory>

#include "CheckerTest.h"
#include "Cutting.h"
#include "MovedBody.h"
#include "PatchBody.h"
#include "StoppedRuns.h"
#include "SurfaceSamples.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrBorderCrossings.h"
#include "VyrCartesianPoint.h"
#include "VyrCellCrossings.h"
#include "VyrCellsOf.h"
#include "VyrCheckerBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceBoundaryIntersectionChecker.h"
#include "VyrLine.h"
#include "VyrLoop.h"
#include "VyrLump.h"
#include "VyrMacroPoint.h"
#include "VyrMathLine.h"
#include "VyrNurbsCurve.h"
#include "VyrNurbsSurface.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrShellIntersectionChecker.h"
#include "VyrSimCurve.h"
#include "VyrSphere.h"
#include "VyrTopVoBOperator.h"
#include "VyrTorus.h"
#include "VyrVertex.h"
#include "VyrVolume.h"
#include "VyrWireIntersectionChecker.h"

namespace {

// Shares the cells rather than copying them: the same edges then bound both domains, with their
// senses kept. Several tests use this to add a second loop that fits its neighbours exactly.
void AddCells(const VyrDomain& from, VyrDomain& to) {
  for (int i = 1; i <= from.GetNbCells(); ++i) {
    short sense = 1;
    VyrCell* const cell = from.GetCell(i, &sense);
    to.AddCell(cell, sense);
  }
}

class Checkers : public CheckerTest {};

}  // namespace

TEST_F(Checkers, SoundBodiesPass) {
  const VyrMathAxis axis({1, 2, 3}, VyrMathVector(1, 0, 0), VyrMathVector(0, 1, 0), VyrMathVector(0, 0, 1));
  // The list runs from sheets and shells over solids to wires and a single point, so the checks
  // also meet bodies without faces or without edges.
  for (VyrBody* const body :
       {MakeSheet(*factory_, {0, 0, 0}, {10, 0, 0}, {2, 10, 0}), MakeHoledSheet(*factory_, 20, 10, 3),
        MakeGridShell(*factory_, 4), MakeSurfaceBody(*factory_, MakeWavySurface(*factory_), 3, 3),
        MakeBox(*factory_, {0, 0, 0}, 1, 2, 3), MakeCylinder(*factory_, axis, 2, 5), MakeCone(*factory_, axis, 2, 5),
        MakeSphere(*factory_, axis, 2), MakeTorus(*factory_, axis, 5, 2),
        MakeSurfaceBody(*factory_, factory_->CreateTorus(axis, 5, 2, 0, Vyr2PI, 0, Vyr2PI), 1, 2),
        MakePolyline(*factory_, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}, true), MakeArcs(*factory_, axis, 3, 0, 2 * VyrPI, 3),
        MakePointBody(*factory_, {1, 1, 1})}) {
    EXPECT_EQ(FindFaults(Keep(body)), "");
  }
}

// Turned like this, a glance from far away at the middle of the only face just touches the ball.
TEST_F(Checkers, ABallOfOneFaceIsSound) {
  const double turn = 2.46;
  // The x and y axes are turned together about z, which keeps the frame right-handed.
  const VyrMathAxis axis({}, {std::cos(turn), std::sin(turn), 0}, {-std::sin(turn), std::cos(turn), 0}, {0, 0, 1});
  PatchBody ball(*factory_);
  ball.AddPatches(factory_->CreateSphere(axis, 8), 1, 1);
  EXPECT_EQ(FindFaults(Keep(ball.MakeSolid())), "");
}

// Here that glance just touches the ring from inside its hole, and others near it pass through the hole.
TEST_F(Checkers, ARingOfOneFaceIsSound) {
  const double turn = 0.76, tilt = 0.48;
  // The ring's axis z leans by the tilt away from the vertical, and x is level and square to it:
  // the two products in x * z cancel. The cross product z ^ x completes the frame.
  const VyrMathVector x(-std::sin(turn), std::cos(turn), 0),
      z(std::sin(tilt) * std::cos(turn), std::sin(tilt) * std::sin(turn), std::cos(tilt));
  PatchBody ring(*factory_);
  ring.AddPatches(factory_->CreateTorus({{}, x, z ^ x, z}, 12, 5, 0, Vyr2PI, 0, Vyr2PI), 1, 1);
  EXPECT_EQ(FindFaults(Keep(ring.MakeSolid())), "");
}

TEST_F(Checkers, EachFlawOfABodyIsNamed) {
  // The expected text need only occur somewhere in the report, since one flaw may bring others
  // with it. The function gets the body, its first shell and the first face of that shell.
  struct Flaw {
    const char* expected;
    std::function<void(VyrBody*, VyrShell*, VyrFace*)> spoil;
  };
  const Flaw flaws[] = {
      {"loop that is open", [](VyrBody*, VyrShell*, VyrFace* face) { face->GetDomain(1)->RemoveCell(1); }},
      {"neighbours with opposite normals",
       [](VyrBody*, VyrShell* shell, VyrFace* face) {
         short sense = 1;
         shell->GetPosition(face, &sense);
         // The face goes back in with the opposite sense while its neighbours keep theirs, so the
         // normals clash along its edges.
         shell->RemoveCell(face);
         shell->AddCell(face, static_cast<short>(-sense));
       }},
      {"skin with its matter on the wrong side",
       [](VyrBody*, VyrShell* shell, VyrFace*) {
         // Takes the first face out and adds it again turned, once per face. This turns each face
         // once as long as AddCell appends. As the whole skin is turned, neighbours still agree
         // with each other and the fault lies in the side of the matter.
         for (int i = shell->GetNbCells(); i > 0; --i) {
           short sense = 1;
           VyrCell* const turned = shell->GetCell(1, &sense);
           shell->RemoveCell(turned);
           shell->AddCell(turned, static_cast<short>(-sense));
         }
       }},
      {"open border of a volume", [this](VyrBody*, VyrShell* shell, VyrFace* face) { shell->RemoveCell(Keep(face)); }},
      {"gap between an edge and its end vertex",
       [this](VyrBody* body, VyrShell*, VyrFace*) {
         VyrListPtrVyrCell vertices;
         body->GetAllCells(vertices, 0);
         auto* const vertex = static_cast<VyrVertex*>(vertices[1]);
         // The nearest corner of the box, (0, 0, 0), is 0.1 away from this point, so there is a
         // gap whichever vertex comes first in the list.
         VyrMacroPoint* const moved = factory_->CreateMacroPoint({factory_->CreateCartesianPoint({0.1, 0, 0})});
         vertex->SetPoint(moved);
       }},
      {"vertex without a point",
       [this](VyrBody* body, VyrShell*, VyrFace*) {
         VyrListPtrVyrCell vertices;
         body->GetAllCells(vertices, 0);
         static_cast<VyrVertex*>(vertices[1])->SetPoint(factory_->CreateMacroPoint({}));
       }},
      {"edge without an end vertex",
       [](VyrBody*, VyrShell*, VyrFace* face) {
         auto* const edge = static_cast<VyrEdge*>(face->GetDomain(1)->GetCell(1));
         // Side 1 is the start of an edge and -1 its end; losing either one counts as this flaw.
         edge->RemoveVertex(edge->GetStartVertex(), 1);
       }},
      {"edge without a p-curve on its face",
       [this](VyrBody* body, VyrShell* shell, VyrFace* face) {
         // Another plane object, to which no edge has been fitted.
         VyrFace* const bare = body->CreateFace(factory_->CreatePlane(VyrMathPlane(VyrMathO)));
         VyrLoop* const loop = body->CreateLoop();
         // The bare face borrows the edges of the one it replaces, so the shell still closes and
         // what is missing is the p-curves.
         AddCells(*face->GetDomain(1), *loop);
         bare->AddDomain(loop);
         shell->RemoveCell(Keep(face));
         shell->AddCell(bare);
       }},
      {"edge longer than its curve",
       [this](VyrBody*, VyrShell*, VyrFace* face) {
         auto* const edge = static_cast<VyrEdge*>(face->GetDomain(1)->GetCell(1));
         VyrEdgeCurve* const curve = edge->GetCurve();
         // The vertex stays where it was, but the edge's end point now sits 5 beyond the upper
         // limit of the curve's parameter.
         const VyrCrvParam beyond(curve->GetLimits().GetHigh().GetParam() + 5, curve);
         edge->SetVertex(edge->GetEndVertex(), -1, factory_->CreatePointOnEdgeCurve(curve, curve, beyond));
       }},
      {"open border of a volume",
       [](VyrBody* body, VyrShell* shell, VyrFace* face) {
         VyrFace* const twin = body->CreateFace(face->GetSurface());
         VyrLoop* const loop = body->CreateLoop();
         // The twin takes the same edges with the same senses, so each of them now bounds three
         // faces instead of two.
         AddCells(*face->GetDomain(1), *loop);
         twin->AddDomain(loop);
         short sense = 1;
         shell->GetPosition(face, &sense);
         shell->AddCell(twin, sense);
       }},
  };
  for (const Flaw& flaw : flaws) {
    // The flaws change the body in place, so each one needs a fresh box.
    VyrBody* const body = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
    VyrListPtrVyrDomain shells;
    body->GetAllDomains(shells, 2, 2);
    auto* const shell = static_cast<VyrShell*>(shells[1]);
    flaw.spoil(body, shell, static_cast<VyrFace*>(shell->GetCell(1)));
    EXPECT_NE(FindFaults(body).find(flaw.expected), std::string::npos) << flaw.expected << " in: " << FindFaults(body);
  }
}

TEST_F(Checkers, AVertexBridgesTheGapBetweenItsPoints) {
  VyrBody* const body = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrListPtrVyrCell vertices;
  body->GetAllCells(vertices, 0);
  auto* const vertex = static_cast<VyrVertex*>(vertices[1]);
  const VyrMathPoint place = vertex->GetMathPoint();
  // The old place stays among the vertex's points, so the edges still end on one of them, and the
  // second point 0.02 away does no harm.
  vertex->SetPoint(factory_->CreateMacroPoint(
      {factory_->CreateCartesianPoint(place), factory_->CreateCartesianPoint(place + VyrMathVector(0.02, 0, 0))}));
  EXPECT_EQ(FindFaults(body), "");
}

TEST_F(Checkers, AVertexGathersNoPointsFarApart) {
  VyrBody* const body = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrListPtrVyrCell edges;
  auto* const vertex = static_cast<VyrVertex*>(VyrCellsOf<VyrVertex>(body)[1]);
  vertex->GetBoundedCells(nullptr, edges);
  for (const double apart : {0.02, 5.0}) {
    // A stray point comes first, and the loop then adds the points at which the edges really end.
    // No edge misses its vertex point that way, so a report can come only from how far the stray
    // one lies.
    VyrListPtrVyrPoint points{factory_->CreateCartesianPoint(vertex->GetMathPoint() + VyrMathVector(apart, 0, 0))};
    for (VyrCell* const cell : edges) {
      VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
      auto* const edge = static_cast<VyrEdge*>(cell);
      edge->GetEndPoints(start, end);
      // An edge may leave the vertex or arrive at it, so its end point is taken from the matching
      // side.
      points.Append(edge->GetStartVertex() == vertex ? start : end);
    }
    vertex->SetPoint(factory_->CreateMacroPoint(points));
    EXPECT_EQ(FindFaults(body).find("gap between an edge") != std::string::npos, apart > 1) << FindFaults(body);
  }
}

// Where rims were joined, the curves of a crumb may run square to each other.
TEST_F(Checkers, CurvesOfACrumbMayRunAnyWay) {
  for (const double length : {0.002, 1.0}) {
    VyrBody* const sheet = MakePolygonSheet({{0, 0}, {length, 0}, {length, 5}, {0, 5}});
    VyrEdge* const edge = VyrCellsOf<VyrEdge>(sheet)[1];
    // This line rises out of the sheet's plane. With a length of 1 it ends at (-0.1, 0, 1), far
    // from the sheet; with 0.002 it gets no further than about 0.002 away, which is let pass.
    const VyrListPtrVyrCurve curves{factory_->CreateLine(VyrMathO, VyrMathPoint(-0.1 * length, 0, length)),
                                    edge->GetCurve()->GetCurve(1)};
    VyrEdgeCurve* const curve = factory_->CreateSimCurve(curves, {1, 1});
    const VyrCrvLimits range = curve->GetLimits();
    // The old end points belong to the old curve, so both ends are set anew at the limits of the
    // new one.
    edge->SetCurve(curve, 1, factory_->CreatePointOnEdgeCurve(curve, curve, range.GetLow()),
                   factory_->CreatePointOnEdgeCurve(curve, curve, range.GetHigh()));
    EXPECT_EQ(FindFaults(sheet).find("p-curve away") != std::string::npos, length > 0.5) << FindFaults(sheet);
  }
}

// The last side was moved to a neighbour's, nearly a resolution away. Where it ends the tip is narrower again.
TEST_F(Checkers, ATipMayBeWiderAtItsCornerThanBehind) {
  PatchBody patch(*factory_);
  VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
  const auto makeSide = [&](const VyrMathPoint2D& from, const VyrMathPoint2D& to) -> PatchBody::Side {
    return {factory_->CreatePLine(plane, {from.GetX(), from.GetY(), plane}, {to.GetX(), to.GetY(), plane})};
  };
  // The third side ends at (1, 0.0002) and the fourth starts at (1, 0.0011), a jump of 0.0009. The
  // tip is 0.0009 wide at its corner but only 0.0002 where the third side stops.
  patch.AddFace(plane, {{makeSide({0, 0}, {10, 0}), makeSide({10, 0}, {10, 0.5}), makeSide({10, 0.5}, {1, 0.0002}),
                         makeSide({1, 0.0011}, {0, 0.0009})}});
  EXPECT_EQ(FindFaults(Keep(patch.MakeShell())), "");
}

// Each box is a skin: that of a solid of its own, or a hollow in the solid before it.
TEST_F(Checkers, SkinsLieInEachOtherAsMatterCan) {
  // The box is a cube of this size, centred at this place on the x axis.
  struct Skin {
    double at, size;
    bool isHollow;
  };
  // The fault is the start of the report up to its first colon, and is empty for a sound body.
  const struct {
    const char* name;
    std::vector<Skin> skins;
    const char* fault;
  } rows[] = {{"a solid in a hollow", {{0, 90, false}, {0, 50, true}, {0, 10, false}}, ""},
              {"a hollow in a core", {{0, 90, false}, {0, 50, true}, {0, 50, false}, {0, 10, true}}, ""},
              {"hollows side by side", {{0, 90, false}, {-20, 10, true}, {20, 10, true}}, ""},
              {"a hollow outside", {{0, 10, false}, {50, 10, true}}, "hollow outside its solid"},
              {"a hollow around its solid", {{0, 10, false}, {0, 50, true}}, "hollow outside its solid"},
              {"a hollow in a hollow", {{0, 90, false}, {0, 50, true}, {0, 10, true}}, "hollow outside its solid"},
              {"a solid in a solid", {{0, 10, false}, {0, 50, false}}, "solid inside the matter of another one"}};
  for (const auto& row : rows) {
    VyrBody* const body = Keep(factory_->CreateBody());
    VyrVolume* volume = nullptr;
    VyrBody* box = nullptr;
    double size = 0;
    for (const Skin& skin : row.skins) {
      const double low = -skin.size / 2;
      // Only the size is compared, so a solid that fills a hollow must come right after it and at
      // the same place. In "a hollow in a core" the third skin, of size 50, takes over the box of
      // the second. The size starts at 0, so the first skin gets a box of its own.
      const bool fillsHollow = !skin.isHollow && skin.size == size;  // and shares its faces
      if (!fillsHollow) box = Keep(MakeBox(*factory_, {skin.at + low, low, low}, skin.size, skin.size, skin.size));
      size = skin.size;
      // A solid skin opens a new lump and volume, while a hollow joins the volume made last. The
      // first skin of a row must therefore be solid, or there is no volume to add the hollow to.
      if (!skin.isHollow) {
        VyrLump* const lump = body->CreateLump();
        volume = body->CreateVolume();
        lump->AddCell(volume);
        body->AddDomain(lump);
      }
      VyrShell* const shell = body->CreateShell(skin.isHollow ? -1 : 1);
      VyrListPtrVyrDomain sides;
      box->GetAllDomains(sides, 2, 2);
      for (int i = 1; i <= sides[1]->GetNbCells(); ++i) {
        short sense = 1;
        VyrCell* const face = sides[1]->GetCell(i, &sense);
        // The skin of a hollow faces inwards to the empty space, so its faces are turned, in line
        // with the -1 given to its shell.
        shell->AddCell(face, static_cast<short>(skin.isHollow ? -sense : sense));
      }
      volume->AddDomain(shell);
    }
    body->Completed();
    const std::string faults = FindFaults(body);
    // Without a colon the whole report is taken, so an empty one stays empty.
    EXPECT_EQ(faults.substr(0, faults.find(':')), row.fault) << row.name;
  }
}

TEST_F(Checkers, AHoleIsThereOnce) {
  VyrBody* const sheet = Keep(MakeHoledSheet(*factory_, 20, 10, 3));
  VyrFace* const face = VyrCellsOf<VyrFace>(sheet)[1];
  VyrLoop* const copy = sheet->CreateLoop(-1);
  // The copy has the very edges of the first hole, so the two loops coincide.
  AddCells(*face->GetDomain(2), *copy);
  face->AddDomain(copy);
  EXPECT_NE(FindFaults(sheet), "");
}

TEST_F(Checkers, AHoleMayNotLieInAHole) {
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane(VyrMathO)));
  // The first hole is centred at 5 and has a radius of 3. At 5 the small one lies inside it; at 15
  // it spans 14 to 16, clear of the first, which ends at 8.
  for (const double at : {5.0, 15.0}) {
    PatchBody patch(*factory_);
    const auto makeHole = [&](double u, double radius) {
      // Both arcs are taken backwards, from 2 pi down to pi and then from pi down to 0, so the
      // hole runs clockwise, against the outer polygon.
      return PatchBody::Loop{{factory_->CreatePCircle(plane, {u, 5, plane}, radius, VyrPI, Vyr2PI), -1},
                             {factory_->CreatePCircle(plane, {u, 5, plane}, radius, 0, VyrPI), -1}};
    };
    patch.AddFace(plane,
                  {patch.MakePolygon(plane, {{0, 0}, {20, 0}, {20, 10}, {0, 10}}), makeHole(5, 3), makeHole(at, 1)});
    EXPECT_EQ(FindFaults(Keep(patch.MakeShell())).empty(), at == 15) << at;
  }
}

TEST_F(Checkers, ChosenEdgesOfAWireMustNotCrossItsOthers) {
  VyrBody* const bow = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {0, 10, 0}, {10, 10, 0}}, true));
  VyrListPtrVyrCell edges;
  bow->GetAllCells(edges, 1);
  int crossing = 0;
  for (VyrCell* const edge : edges) {
    // With one edge chosen at a time, the check fails for the second and the fourth, which cross
    // at (5, 5), and passes for the two level ones. Hence the count of 2 below.
    VyrListPtrVyrCell chosen{edge};
    const std::unique_ptr<VyrCheckerBody> checker(VyrCreateBodyChecker(factory_, nullptr, bow, &chosen));
    checker->Run();
    crossing += !checker->GetLogicalResult();
  }
  EXPECT_EQ(crossing, 2);
}

TEST_F(Checkers, WiresCrossAndOverlap) {
  struct Case {
    const char* name;
    std::vector<VyrMathPoint> points;
    bool isClosed;
    // How many single points of contact are expected, then how many common stretches.
    std::pair<int, int> places;
  };
  // In "back over itself" the last edge lies on the first from 6 to 2, which is the stretch, and
  // the slanting edge before it comes down on the first at (6, 0, 0), which is the point.
  // Neighbours that meet at their shared vertex do not count.
  const Case cases[] = {
      {"closed square", {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}, true, {0, 0}},
      {"bow", {{0, 0, 0}, {10, 0, 0}, {0, 10, 0}, {10, 10, 0}}, true, {1, 0}},
      {"back over itself", {{0, 0, 0}, {10, 0, 0}, {10, 5, 0}, {6, 0, 0}, {2, 0, 0}}, false, {1, 1}},
      {"corner on an edge", {{0, 0, 0}, {10, 0, 0}, {10, 5, 0}, {5, 0, 0}}, false, {1, 0}},
  };
  for (const Case& it : cases) {
    VyrBody* const body = Keep(MakePolyline(*factory_, it.points, it.isClosed));
    EXPECT_EQ(FindPlaces(VyrCreateWireIntersectionChecker(factory_, nullptr, body)), it.places) << it.name;
  }
}

TEST_F(Checkers, EdgesNeedNoPointOfTheirOwnAtAVertex) {
  const auto getEdge = [](VyrBody* body) {
    VyrListPtrVyrCell edges;
    body->GetAllCells(edges, 1);
    return static_cast<VyrEdge*>(edges[1]);
  };
  VyrBody* const body = Keep(factory_->CreateBody());
  VyrBody* const line = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}}));
  VyrEdge* const edge = Keep(body->CreateEdge(getEdge(line)->GetCurve()));
  for (const short side : {1, -1}) {
    VyrCartesianPoint* const point = factory_->CreateCartesianPoint({side == 1 ? 0.0 : 10.0, 0, 0});
    // No point on the edge's curve is given here, so the end has to be found from the vertex's own
    // point.
    edge->SetVertex(body->CreateVertex(factory_->CreateMacroPoint({point})), side, nullptr);
  }
  // This one passes through (5, 0, 0), the middle of the other edge and far from both of its
  // vertices.
  VyrEdge* const across = getEdge(Keep(MakePolyline(*factory_, {{5, -5, 0}, {5, 5, 0}})));
  EXPECT_TRUE(VyrFindContact(edge, across));
}

TEST_F(Checkers, OneEdgeCanCrossItself) {
  // With 30 the inner control points are (40, 20) and (-30, 20), and the cubic makes a loop. With
  // 0 its x never runs back: the curve comes to a cusp halfway and does not cross itself.
  for (const double width : {30.0, 0.0}) {
    VyrNurbsCurve* const curve =
        factory_->CreateNurbsCurve(3, {0, 1}, {4, 4}, {{0, 0, 0}, {10 + width, 20, 0}, {-width, 20, 0}, {10, 0, 0}});
    VyrBody* const body = Keep(MakeWireBody(*factory_, {curve}));
    const std::pair<int, int> expected(width > 0 ? 1 : 0, 0);
    EXPECT_EQ(FindPlaces(VyrCreateWireIntersectionChecker(factory_, nullptr, body)), expected) << width;
  }
}

TEST_F(Checkers, BordersAndFacesCross) {
  VyrBody* const sound = MakePolygonSheet({{0, 0}, {10, 0}, {10, 10}, {0, 10}});
  EXPECT_EQ(FindPlaces(VyrCreateFaceBoundaryIntersectionChecker(factory_, nullptr, sound)), std::pair(0, 0));
  // The corner at (5, -5) reaches below the bottom side, so the two sides leading to it each cross
  // that side once.
  VyrBody* const notched = MakePolygonSheet({{0, 0}, {10, 0}, {10, 10}, {5, -5}, {0, 10}});
  EXPECT_EQ(FindPlaces(VyrCreateFaceBoundaryIntersectionChecker(factory_, nullptr, notched)), std::pair(2, 0));

  PatchBody patches(*factory_);
  // The first square lies at z = 0, the second at x = 5 with z from -5 to 5. They meet along the
  // line from (5, 0, 0) to (5, 10, 0), which is one stretch and no single point.
  for (const VyrMathPlane& plane :
       {VyrMathPlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}), VyrMathPlane({5, 0, -5}, {0, 1, 0}, {0, 0, 1})}) {
    VyrPlane* const surface = factory_->CreatePlane(plane);
    patches.AddFace(surface, {patches.MakePolygon(surface, {{0, 0}, {10, 0}, {10, 10}, {0, 10}})});
  }
  VyrBody* const crossing = Keep(patches.MakeShell());
  EXPECT_EQ(FindPlaces(VyrCreateShellIntersectionChecker(factory_, nullptr, crossing)), std::pair(0, 1));
  EXPECT_NE(FindFaults(crossing), "");
}

// A hook whose tip comes back to its stem, within the resolution or not, with an edge or with a corner.
TEST_F(Checkers, ABorderMeetsItselfHoweverTheBodyLies) {
  for (const double apart : {0.0004, 0.0025}) {
    // In the hook the sides at these two heights face each other from x = 6 to x = 10, with the
    // given distance between them.
    const double low = 5 - apart / 2, high = 5 + apart / 2;
    VyrBody* const hook = MakePolygonSheet({{0, 0},
                                            {10, 0},
                                            {10, low},
                                            {6, low},
                                            {6, 3},
                                            {3, 3},
                                            {3, 7},
                                            {6, 7},
                                            {6, high},
                                            {12, high},
                                            {12, 10},
                                            {0, 10}});
    VyrBody* const horn =
        MakePolygonSheet({{0, 0}, {10, 0}, {6, 9 - apart}, {2, 2}, {2, 9}, {10, 9}, {10, 12}, {0, 12}});
    // Turned about a slanting axis, the sheet lies along none of the coordinate planes, and the
    // answer must stay the same.
    const VyrMathTransformation turn(0.7, VyrMathLine(VyrMathO, VyrMathPoint(1, 2, 3)));
    for (VyrBody* const bent : {hook, horn}) {
      for (VyrBody* const body : {bent, Keep(MakeMoved(bent, turn))}) {
        EXPECT_EQ(FindFaults(body).find("crosses itself") != std::string::npos, apart < 0.001) << apart;
      }
    }
  }
}

// Edges that cross in their middles, and short ones that leave a corner within each other's reach.
TEST_F(Checkers, BordersMeetInTheMiddleAndBesideACorner) {
  const auto find = [&](const std::vector<std::pair<double, double>>& corners) {
    VyrListPtrVyrCell faces;
    MakePolygonSheet(corners)->GetAllCells(faces, 2);
    auto* const face = static_cast<VyrFace*>(faces[1]);
    // Every edge counts as new here, so a crossing of any two of them is found.
    const bool isCrossed = VyrFindNewBorderCrossing(face, [](const VyrEdge*) { return true; }).has_value();
    std::vector<VyrCheckDiagnosis::Contact> contacts;
    VyrVisitBorderCrossings(face, [&](VyrEdge*, VyrEdge*, VyrCheckDiagnosis::Contact contact) {
      contacts.push_back(contact);
      return false;
    });
    return std::pair(isCrossed, contacts);
  };
  using Contacts = std::vector<VyrCheckDiagnosis::Contact>;
  // The first and the third side are the diagonals of a square and cross at (2, 2).
  EXPECT_EQ(find({{0, 0}, {4, 4}, {4, 0}, {0, 4}}), std::pair(true, Contacts{VyrCheckDiagnosis::kCrossing}));
  // A side that ends within the resolution of the other side of a slit.
  EXPECT_TRUE(find({{0, 0}, {10, 0}, {10, 10}, {5.0006, 10}, {5, 4}, {5, 9.998}, {0, 9.998}}).first);
  // The sides of a notch may have corners before they part.
  EXPECT_EQ(find({{0, 0}, {10, 0}, {10, 4.9}, {6, 4.9996}, {2, 5}, {6.01, 5.0004}, {10, 5.1}, {10, 10}, {0, 10}}),
            std::pair(false, Contacts{}));
  // The fourth side runs back along the third: where it ends, at (0.05, 0.08), the third passes at
  // a height of 0.08025. The two must be reported as one stretch, not once for each end.
  const Contacts contacts = find({{0.0793, 0.08}, {0, 0.06}, {0.04, 0.05}, {0.06, 0.1105}, {0.05, 0.08}}).second;
  EXPECT_EQ(std::ranges::count(contacts, VyrCheckDiagnosis::kCommonStretch), 1);
}

TEST_F(Checkers, AFlatTipMayHaveVerticesWhereItHasNoWidth) {
  using Corners = std::vector<std::pair<double, double>>;
  // In the first shape the closing side climbs 0.4 over 100, so at the vertex at 0.2 the tip is
  // only 0.0008 wide. The last shape is at most 0.002 wide over its whole length of 3.5.
  for (const Corners& corners : {Corners{{0, 0}, {0.2, 0}, {100, 0}, {100, 0.4}},
                                 {{0, 0}, {0.1, 0}, {0.2, 0}, {100, 0}, {100, 0.4}},
                                 {{0, 0}, {0.2, 0}, {100, -10}, {100, 0.4}},
                                 // A notch touches the border from inside.
                                 {{0, 0}, {50, 0}, {60, 10}, {50.1, 0.0005}, {50, 0}, {100, 0}, {100, 50}, {0, 50}},
                                 {{0, 0}, {0.5, -0.0006}, {3.5, -0.002}, {3.5, 0}}}) {  // a strip as a whole
    EXPECT_EQ(FindFaults(MakePolygonSheet(corners)), "");
  }
  // The sides change places in it.
  for (const double far : {0.5, 50.0}) {
    // At 0.2 the closing side still lies 0.0004 above the vertex, but at 100 the other side has
    // risen above 0.2. For 0.5 they cross near x = 0.33, where the tip has hardly any width yet.
    EXPECT_NE(FindFaults(MakePolygonSheet({{0, 0}, {0.2, 0}, {100, far}, {100, 0.2}})), "");
  }
}

TEST_F(Checkers, ABorderWithALoopCrossesItself) {
  for (const double width : {0.0, 30.0}) {
    VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(VyrMathO));
    PatchBody patch(*factory_);
    const PatchBody::Side bow{
        factory_->CreatePNurbsCurve(plane, 3, {0, 1}, {4, 4},
                                    {{0, 0, plane}, {10 + width, 20, plane}, {-width, 20, plane}, {10, 0, plane}}),
        1};
    const PatchBody::Side back{factory_->CreatePLine(plane, {10, 0, plane}, {0, 0, plane}), 1};
    patch.AddFace(plane, {{bow, back}});
    const std::string faults = FindFaults(Keep(patch.MakeShell()));
    EXPECT_EQ(faults.find("border that crosses itself") != std::string::npos, width > 0) << faults;
  }
}

// A pole is one place however far round it a border passes.
TEST_F(Checkers, NewEdgesAreSeenToCrossTheBorder) {
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane(VyrMathO)));
  VyrSphere* const sphere = Keep(factory_->CreateSphere(VyrMathAxis(), 10));
  // Heights on the sphere are lengths along it, so the pole lies at the radius times a quarter
  // turn.
  const double pole = 10 * VyrPIBY2, resolution = factory_->GetResolution();
  // A hole under an arc that reaches up to a height.
  const auto makeHole = [&](VyrSurface* surface, double top) {
    const double foot = top - 3;
    // The inner control point lies as far above the top as the feet lie below it, so the arc peaks
    // at the top itself. For a top of 10 the heights are 7, 13 and 7, and halfway the arc is at (7
    // + 2 * 13 + 7) / 4 = 10.
    VyrPCurve* const arc = factory_->CreatePNurbsCurve(surface, 2, {0, 1}, {3, 3},
                                                       {{4, foot, surface}, {6, top + 3, surface}, {8, foot, surface}});
    VyrPCurve* const base = factory_->CreatePLine(surface, {4, foot, surface}, {8, foot, surface});
    return PatchBody::Loop{{arc}, {base, -1}};
  };
  // Near a plain side 0.8 of the resolution still counts as clear, whereas half a resolution from
  // the pole does not.
  const struct {
    const char* name;
    VyrSurface* surface;
    double height, top;
    bool crosses;
  } cases[] = {{"clear of the border", plane, 10, 9.99, false},
               {"beside the border, hardly nearer than the resolution", plane, 10, 10 - 0.8 * resolution, false},
               {"on the border", plane, 10, 10, true},
               {"through it for a moment", plane, 10, 10.002, true},
               {"clear of the pole", sphere, pole, pole - 0.1, false},
               {"past the pole within the resolution", sphere, pole, pole - 0.5 * resolution, true}};
  for (const auto& it : cases) {
    PatchBody patch(*factory_);
    // On the sphere the upper side lies wholly at the pole, so its length of 12 shrinks to one
    // point there.
    const PatchBody::Loop outside = patch.MakePolygon(it.surface, {{0, 0}, {12, 0}, {12, it.height}, {0, it.height}});
    patch.AddFace(it.surface, {outside, makeHole(it.surface, it.top)});
    const VyrBody* const body = Keep(patch.MakeShell());
    const VyrFace* const face = *VyrCellsOf<VyrFace>(body).begin();
    const VyrDomain* const hole = face->GetDomain(2);
    const auto isOfHole = [&](const VyrEdge* edge) { return edge == hole->GetCell(1) || edge == hole->GetCell(2); };
    EXPECT_EQ(VyrFindNewBorderCrossing(face, isOfHole).has_value(), it.crosses) << it.name;
    // With no edge called new nothing is found, even in the rows where the hole does cross the
    // border.
    EXPECT_FALSE(VyrFindNewBorderCrossing(face, [](const VyrEdge*) { return false; })) << it.name;
  }
}

// In the midst of their work, also where one runs within another operator.
TEST_F(Checkers, CanBeStopped) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  VyrBody* const square = Keep(MakePolyline(*factory_, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}, true));
  VyrTopData data;
  const struct {
    const char* name;
    std::function<VyrKroOperator*()> make;
    int questions;
  } cases[] = {{"body", [&] { return VyrCreateBodyChecker(factory_, nullptr, box, nullptr); }, 48},
               {"body, within another operator", [&] { return VyrCreateTopVoBOperator(factory_, &data, box, {}); }, 48},
               {"faces", [&] { return VyrCreateShellIntersectionChecker(factory_, nullptr, box); }, 12},
               {"borders", [&] { return VyrCreateFaceBoundaryIntersectionChecker(factory_, nullptr, box); }, 24},
               {"wires", [&] { return VyrCreateWireIntersectionChecker(factory_, nullptr, square); }, 4}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    // The helper gets a function instead of an operator, so it can make a new one for each run.
    // The number it returns must be more than twice that of the row.
    EXPECT_GT(RunWithStops(factory_, [&] { return std::unique_ptr<VyrKroOperator>(it.make()); }), 2 * it.questions);
  }
}

TEST_F(Checkers, CallNoBodySoundWhenStopped) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  VyrTopData data;
  const std::unique_ptr<VyrCheckerBody> checker(VyrCreateBodyChecker(factory_, nullptr, box, nullptr));
  const std::unique_ptr<VyrTopVoBOperator> whole(VyrCreateTopVoBOperator(factory_, &data, box, {}));
  // The interrupt function captures nothing, so it can read this flag only because the flag is
  // static.
  static bool mustStop;
  // The same two operators run to their end first and are stopped in the second pass, so a good
  // result left over from the first pass would show up below.
  for (const bool stops : {false, true}) {
    mustStop = stops;
    for (VyrKroOperator* const op :
         {static_cast<VyrKroOperator*>(checker.get()), static_cast<VyrKroOperator*>(whole.get())}) {
      // Stops once more than half of the steps are done: with 10 steps in all, from the sixth on.
      op->EnableInterrupt([](int step, int total) -> unsigned char { return mustStop && 2 * step > total; });
      if (stops) {
        EXPECT_THROW(op->Run(), VyrKroInputError);
      } else {
        op->Run();
      }
    }
    EXPECT_EQ(checker->GetLogicalResult(), !stops);
    EXPECT_EQ(whole->IsSound(), !stops);
  }
}

/*
 * Heals single edges of small bodies by hand and checks where the new curves run and end.
 * StartHealing makes the heal edges and vertices of a body and links them; a test then exchanges a
 * surface or places the ends, has the edge compute its curve and compares points on it with the
 * expected place. Settings on the context or the configuration have to be made before
 * StartHealing, which reads the software level. Tests that build several models drop the container
 * between them, because the context is shared.
 */
#include "CellsTest.h"
#include "JoinTest.h"
#include "TestBodies.h"
#include "VyrCircle.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathAxis.h"
#include "VyrMathPlane.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSimCurve.h"
#include "VyrSphere.h"
#include "VyrSurface.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealLoopCorner.h"
#include "VyrTopHealUtilities.h"
#include "VyrTopHealVertex.h"

namespace {
// The healed model of a solid, in which every edge is to be healed.
class HealedEdges : public JoinTest {
protected:
  // Links come first, then the order round the vertices, then the gaps. The order needs the vertex
  // to know its edges, and an edge only reaches its vertices in the first loop.
  void StartHealing(VyrBody* body) {
    context_.SetSmoothOnly(false);
    context_.SetSoftwareLevel(GetKroLevel(configuration_.get(), ""));
    VyrShell* const shell = ShellOf(body);
    // The new container is built before the assignment deletes the old one. A test that calls this
    // twice therefore resets container_ first, or two containers would share the context for a
    // moment.
    container_ = std::make_unique<VyrTopHealContainer>(factory_, &data_, body, shell, false, &context_);
    context_.SetContainer(container_.get());
    for (VyrEdge* const cell : CellsOf<VyrEdge>(body)) {
      VyrTopHealEdge* const edge = container_->GetOrCreateHealEdge(cell, VyrTopHealScar, shell);
      edge->Prepare();
      VyrVertex *start, *end;
      cell->GetVertices(start, end);
      VyrTopHealVertex* const ends[2] = {container_->GetOrCreateHealVertex(start, VyrTopHealScar, nullptr, shell),
                                         container_->GetOrCreateHealVertex(end, VyrTopHealScar, nullptr, shell)};
      edge->SetStartVertex(ends[0], true);
      edge->SetEndVertex(ends[1], true);
      // Neighbouring edges get the same vertex object from the container, so each vertex gathers
      // its edges over several passes.
      for (VyrTopHealVertex* const vertex : ends) vertex->AddEdgeIfAbsent(edge);
    }
    for (int i = 1; i <= container_->GetNbHealVertices(); ++i) {
      container_->GetHealVertex(i)->EnsureRadialOrder();
      container_->GetHealVertex(i)->GenerateSmoothSectors();
    }
    for (int i = 1; i <= container_->GetNbHealEdges(); ++i) container_->GetHealEdge(i)->ComputeGaps();
  }

  // The face beside the edge gets another surface, and the ends go where the vertices are when moved.
  void SetGuides(VyrTopHealEdge* edge, VyrTopOpFace* face, VyrSurface* surface, const VyrMathVector& move) {
    // Has to come first: GetSurface1 and GetSurface2 below must already give the new surface, or
    // the end parameters would belong to the old one.
    edge->SetSurfaceOfFace(face, surface);
    for (VyrTopOpVertex* const vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      const VyrMathPoint target = vertex->GetVertex()->GetMathPoint() + move;
      VyrSurParam params[2];
      edge->GetSurface1()->GetParam(target, params[0]);
      edge->GetSurface2()->GetParam(target, params[1]);
      edge->SetEndSurParamsOnSurfaces(vertex, edge->GetSurface1(), edge->GetSurface2(), params[0], params[1]);
    }
  }

  VyrTopData data_{configuration_.get()};
  VyrTopHealContext context_;
  // Destroyed before the context and the data, which it was given pointers to.
  std::unique_ptr<VyrTopHealContainer> container_;
};

// A half circle about the z-axis gets a curve that runs against it.
void TurnCurve(VyrGeoFactory& factory, VyrEdge* edge) {
  const VyrEdgeCurve* const curve = edge->GetCurve();
  VyrCrvParam start, end, middle;
  edge->GetEndParams(start, end);
  middle.SetParam(0.5, start, end);
  // The centre is put at the height of the arc. The edge must be a half circle of radius 5 about
  // the z-axis, as the radius below is fixed.
  const VyrMathPoint last = curve->EvalPoint(end), centre(0, 0, last.GetZ());
  VyrListPtrVyrCurve curves;
  VyrRawCollint senses;
  // The first direction points to the old end and the second to the old middle, so the circle runs
  // from the old end at 0 through the middle at pi/2 to the old start at pi.
  curves.Append(
      factory.CreateCircle(VyrMathPlane(centre, last - centre, curve->EvalPoint(middle) - centre), 5, 0, VyrPI));
  senses.Append(1);
  for (int i = 1; i <= curve->GetNbCurves(); ++i) {
    curves.Append(curve->GetCurve(i));
    // The former curves stay, with their sense reversed because they run against the new circle.
    senses.Append(-curve->GetOrientation(curve->GetCurve(i)));
  }
  // The sense -1 makes up for the turned curve: the edge still runs from the same start to the
  // same end.
  edge->SetCurve(factory.CreateSimCurve(curves, senses), -1);
}

// The two arcs of a round border end in the same places: only the sides of the faces tell them apart.
TEST_F(HealedEdges, AHalfCircleStaysOnItsSideOfTheCylinder) {
  for (const bool isTurned : {false, true}) {
    SCOPED_TRACE(isTurned ? "against their curves" : "with their curves");
    VyrBody* const body = Keep(MakeCylinder(*factory_, VyrMathAxis(), 5, 10));
    for (VyrEdge* const cell : CellsOf<VyrEdge>(body)) {
      // A half circle of radius 5 is 15.7 long and the straight lines between the halves are 10,
      // so 11 tells them apart.
      if (isTurned && cell->GetLength() > 11) TurnCurve(*factory_, cell);
    }
    StartHealing(body);
    int count = 0;
    for (VyrEdge* const cell : CellsOf<VyrEdge>(body)) {
      auto* const edge = static_cast<VyrTopHealEdge*>(container_->GetObjectOfCell(cell));
      short sense = 0;
      edge->GetEdgeCurve(&sense);
      if (cell->GetLength() < 11) continue;
      EXPECT_EQ(sense, isTurned ? -1 : 1);
      VyrMathPoint middle;
      VyrCrvLimits limits;
      edge->GetMidPoint(middle, limits);
      // Each cap moves outwards: the upper one up, the lower one down.
      const VyrMathVector move(0, 0, middle.GetZ() > 5 ? 0.01 : -0.01);
      VyrPlane* const cap =
          Keep(factory_->CreatePlane(VyrMathPlane(VyrMathPoint(0, 0, middle.GetZ()) + move, {1, 0, 0}, {0, 1, 0})));
      // Only the flat face gets the new plane; the cylinder stays.
      SetGuides(edge, edge->GetFace1()->IsPlane() ? edge->GetFace1() : edge->GetFace2(), cap, move);

      edge->HealSharp();
      ASSERT_TRUE(edge->IsFullyHealed());
      const VyrEdgeCurve* const healed = Keep(edge->GetHealedCurve());
      VyrCrvParam ends[2], halfWay;
      edge->GetEndParam(edge->GetStartVertex(), ends[0]);
      edge->GetEndParam(edge->GetEndVertex(), ends[1]);
      halfWay.SetParam(0.5, ends[0], ends[1]);
      // The middle of the other arc would satisfy both ends too, but lies 10 away.
      EXPECT_LT(healed->EvalPoint(halfWay).DistanceTo(middle + move), 1e-6);
      // The orientation has to agree with the order of the end parameters, whichever way the curve
      // runs.
      EXPECT_EQ(edge->GetHealedOrientation(), ends[0] < ends[1] ? 1 : -1);
      ++count;
    }
    // Two halves on each of the two borders. Without the count a loop that skipped every edge
    // would pass.
    EXPECT_EQ(count, 4);
    container_.reset();
  }
}

// A cylinder whose upper cap lies 0.01 too high: the healed edges end in the loop corners of the closed body.
TEST_F(HealedEdges, HealedEdgesEndWhereTheirNeighboursDo) {
  VyrListPtrVyrBody parts;
  for (const double height : {10.0, 10.01}) {
    for (VyrBody* const part : TakeApart(Keep(MakeCylinder(*factory_, VyrMathAxis(), 5, height)))) {
      VyrMathBox extent;
      part->GetBoundingBox(extent);
      const bool isLid = extent.GetCenter().GetZ() > 9;
      // From the pin of height 10 all but the lid is taken, from the one of 10.01 the lid alone.
      if (isLid == (height > 10)) parts.Append(part);
    }
  }
  VyrBody* const body = Join(parts, 0.1);
  ASSERT_TRUE(body);
  StartHealing(body);
  // The guides of all vertices are ready before the first edge is healed, as an edge has two ends.
  for (int i = 1; i <= container_->GetNbHealVertices(); ++i) container_->GetHealVertex(i)->ComputeGuides();
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) {
    VyrTopHealEdge* const edge = container_->GetHealEdge(i);
    // The smooth lines between the halves reach the lid when they grow.
    EXPECT_EQ(edge->IsFrozen(), edge->IsSmooth());
    if (!edge->IsFrozen()) edge->ComputeHealedCurve();
    EXPECT_EQ(edge->IsHealed(), !edge->IsFrozen());
  }
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) container_->GetHealEdge(i)->UpdateEndVertices();
  // The corners run after the edges have updated their end vertices, and the end points below are
  // asked for last.
  for (int i = 1; i <= container_->GetNbLoopCorners(); ++i) container_->GetLoopCorner(i)->Run();
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) {
    VyrTopHealEdge* const edge = container_->GetHealEdge(i);
    for (VyrTopOpVertex* const vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      edge->ComputeHealedPoec(vertex);
      VyrPointOnEdgeCurve* const end = edge->GetHealedPoecAtVertex(vertex);
      ASSERT_TRUE(end);
      Keep(end);
      const VyrMathPoint place = end->GetMathPoint();
      // Frozen lines and healed borders must name the same place: 10.01 above, where the lid is,
      // and 0 below.
      EXPECT_NEAR(place.GetZ(), vertex->GetVertex()->GetMathPoint().GetZ() > 5 ? 10.01 : 0, 1e-6);
      EXPECT_NEAR(std::abs(place.GetX()), 5, 1e-6);
      EXPECT_NEAR(place.GetY(), 0, 1e-6);
    }
  }
}

// In flexible mode a border that only its ends tell where to go keeps its shape.
TEST_F(HealedEdges, AFreeBorderFollowsItsEnds) {
  VyrBody* const body = Keep(MakeHoledSheet(*factory_, 40, 20, 4));
  context_.SetFlexibleMode(true);
  context_.SetHealFreeBorders(true);
  const VyrMathPoint centre(20, 10, 0);
  // Stretches by 1.25 about the centre, then shifts. The point (0, 0, 0) goes to (-4, -0.5, 0),
  // and a hole of radius 4 becomes one of 5, still round.
  const auto move = [&](const VyrMathPoint& point) {
    return centre + (point - centre) * 1.25 + VyrMathVector(1, 2, 0);
  };
  // The newest level and the last one before the free border change: both have to give the same
  // shape here.
  for (const int level : {int(VyrNewestKroLevel), VyrKroVersionLevel_FlexPlus_R26SP3_FreeBorder - 1}) {
    SCOPED_TRACE(level);
    configuration_->SetLevel(level);
    StartHealing(body);
    for (int i = 1; i <= container_->GetNbHealEdges(); ++i) {
      VyrTopHealEdge* const edge = container_->GetHealEdge(i);
      VyrMathPoint middle;
      VyrCrvLimits limits;
      edge->GetMidPoint(middle, limits);
      for (VyrTopOpVertex* const vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
        const VyrMathPoint target = move(vertex->GetVertex()->GetMathPoint());
        auto* const end = static_cast<VyrTopHealVertex*>(vertex);
        // A vertex belongs to two borders and is met twice, but gets its border point only once.
        if (!end->HasBorderPoint()) end->SetBorderPoint(target, 0);
        VyrSurParam at;
        edge->GetSurface1()->GetParam(target, at);
        // A free border has one face, so its surface and parameters stand for both sides.
        edge->SetEndSurParamsOnSurfaces(vertex, edge->GetSurface1(), edge->GetSurface1(), at, at);
      }
      edge->ComputeHealedCurve();
      ASSERT_TRUE(edge->IsHealed());
      const VyrEdgeCurve* const healed = Keep(edge->GetHealedCurve());
      VyrCrvParam halfWay;
      halfWay.SetParam(0.5, healed->GetLimits());
      EXPECT_LT(healed->EvalPoint(halfWay).DistanceTo(move(middle)), 1e-6) << i;
      // The edge starts at the high end of its curve if it runs against it.
      const VyrMathPoint start = healed->EvalPoint(edge->GetHealedOrientation() == 1 ? healed->GetLimits().GetLow()
                                                                                     : healed->GetLimits().GetHigh());
      EXPECT_LT(start.DistanceTo(move(edge->GetStartVertex()->GetVertex()->GetMathPoint())), 1e-6) << i;
      for (VyrPointOnEdgeCurve* const end : {edge->GetStartHealedPoec(), edge->GetEndHealedPoec()}) {
        if (end) Keep(end);
      }
    }
    // Four sides and two halves of the hole.
    EXPECT_EQ(container_->GetNbHealEdges(), 6);
    container_.reset();
  }
}

// The whole line in which the faces meet, for a caller who does not know the ends.
TEST_F(HealedEdges, AnEdgeWithoutGuidesTakesTheWholeIntersection) {
  VyrBody* const body = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  // The plane z = 28 + 0.1 y, which cuts the side x = 10 between the heights 28 and 30.
  VyrPlane* const lid = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 28}, {1, 0, 0}, {0, 1, 0.1})));
  context_.SetFlexibleMode(true);
  StartHealing(body);
  auto* const edge = VyrCastToHealEdge(container_->GetObjectOfCell(CellAt<VyrEdge>(body, {10, 10, 30})));
  edge->SetSurfaceOfFace(container_->GetOrCreateHealFace(CellAt<VyrFace>(body, {5, 10, 30})), lid);
  edge->HealRaw();
  ASSERT_TRUE(edge->IsFullyHealed());
  const VyrEdgeCurve* const healed = Keep(edge->GetHealedCurve());
  // The points (10, 0, 28), (10, 10, 29) and (10, 20, 30) span the whole width of the box, and
  // each must be found on the curve once.
  for (const double y : {0, 10, 20}) {
    VyrCrvParam at;
    EXPECT_EQ(healed->GetParam({10, y, 28 + 0.1 * y}, at), 1) << y;
  }
}

TEST_F(HealedEdges, AChainIsPutInOrder) {
  VyrBody* const body = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
  StartHealing(body);
  VyrListPtrVyrTopHealEdge chain;
  // The first two edges lie opposite each other and share no vertex, so the list is out of order
  // on purpose.
  for (const VyrMathPoint& middle :
       {VyrMathPoint(5, 0, 30), VyrMathPoint(5, 20, 30), VyrMathPoint(10, 10, 30), VyrMathPoint(0, 10, 30)}) {
    chain.Append(VyrCastToHealEdge(container_->GetObjectOfCell(CellAt<VyrEdge>(body, middle))));
  }
  const VyrTopHealEdge* const first = chain[1];
  VyrTopHealOrderEdgeChain(chain, CellAt<VyrFace>(body, {5, 10, 30})->GetSurface());
  ASSERT_EQ(chain.Size(), 4);
  // The first edge keeps its place and the others are arranged after it.
  EXPECT_EQ(chain[1], first);
  for (int i = 1; i < 4; ++i) EXPECT_EQ(chain[i]->GetNbCommonVertices(chain[i + 1]), 1);
}

// A dome of radius 5 on the cylinder touches it along a circle, which no intersection of the two finds: the plane of
// the circle stands in for the dome.
TEST_F(HealedEdges, AHalfCircleUnderADomeIsFoundThroughItsPlane) {
  VyrBody* const body = Keep(MakeCylinder(*factory_, VyrMathAxis(), 5, 10));
  // Its centre lies in the plane of the upper border, so the circle of contact is the equator of
  // the sphere.
  VyrSphere* const dome = Keep(factory_->CreateSphere(VyrMathAxis({0, 0, 10}), 5));
  VyrPlane* const plane = Keep(factory_->CreatePlane(VyrMathPlane({0, 0, 10}, {1, 0, 0}, {0, 1, 0})));
  StartHealing(body);
  int count = 0;
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) {
    VyrTopHealEdge* const edge = container_->GetHealEdge(i);
    VyrMathPoint middle;
    VyrCrvLimits limits;
    edge->GetMidPoint(middle, limits);
    // Leaves the two halves of the upper border; the straight lines have their middle at 5, the
    // lower border at 0.
    if (middle.GetZ() < 9) continue;
    ++count;
    // Tells which side of the edge the dome takes; the cylinder is then on the other. The edge
    // needs it again when it computes the curve.
    const bool isFirst = edge->GetFace1()->IsPlane();
    edge->SetSurfaceOfFace(isFirst ? edge->GetFace1() : edge->GetFace2(), dome);
    VyrSurface* const side = isFirst ? edge->GetSurface2() : edge->GetSurface1();
    VyrSurParam onDome[3], onSide[2];
    VyrTopOpVertex* const ends[2] = {edge->GetStartVertex(), edge->GetEndVertex()};
    for (int k = 0; k < 2; ++k) {
      dome->GetParam(ends[k]->GetVertex()->GetMathPoint(), onDome[k]);
      side->GetParam(ends[k]->GetVertex()->GetMathPoint(), onSide[k]);
    }
    dome->GetParam(middle, onDome[2]);
    // The end on the seam lies on the side of the middle.
    const double half = dome->GetPeriod(1) / 2;
    for (int k = 0; k < 2; ++k) {
      // For the half from pi to 2 pi the middle has u = 4.71. An end found at u = 0 is 4.71 behind
      // it, more than pi, and becomes 2 pi. Otherwise the line below would run round the wrong
      // half.
      if (onDome[2].GetU() - onDome[k].GetU() > half) onDome[k].SetU(onDome[k].GetU() + 2 * half);
    }
    VyrPLine* const line = Keep(factory_->CreatePLine(dome, onDome[0], onDome[1]));
    edge->ComputeCanonicalCircleCurve(dome, side, onDome[0], onDome[1], onSide[0], onSide[1], plane, line, isFirst);
    const VyrEdgeCurve* const healed = Keep(edge->GetHealedCurve());
    VyrCrvParam halfWay;
    halfWay.SetParam(0.5, healed->GetLimits());
    EXPECT_LT(healed->EvalPoint(halfWay).DistanceTo(middle), 1e-6);
    // The plane helps to find the circle but leaves no pcurve in the result.
    EXPECT_TRUE(healed->GetPCurve(dome) && healed->GetPCurve(side) && !healed->GetPCurve(plane));
    EXPECT_LT(healed->GetGap(), 1e-6);
  }
  EXPECT_EQ(count, 2);
}
}  // namespace

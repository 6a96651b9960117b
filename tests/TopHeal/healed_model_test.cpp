/*
 * Checks the network of heal vertices, edges and faces that healing works on, mostly without
 * computing any new geometry. MakeContainer starts a fresh model for a body, and MakeVertexAt
 * orders a vertex, after which the heal objects of the cells around it can be looked up. The first
 * tests ask for turning order, end points, states and loops. The last ones make a face vanish
 * between two smooth borders and check that the edges round the remaining vertices still form
 * closed rings.
 */
#include "CellsTest.h"
#include "HTLpVyrTopOpObj.h"
#include "JoinTest.h"
#include "PatchBody.h"
#include "TestBodies.h"
#include "VyrErrors.h"
#include "VyrLine.h"
#include "VyrMathPlane.h"
#include "VyrNurbsSurface.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSimCurve.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"
#include "VyrTopMHealVertex.h"

namespace {
// Heal objects for a body, made as a healing run makes them.
class HealedModelTest : public JoinTest {
protected:
  // A box of 10 x 20 x 30 whose lid lies 0.01 above it.
  VyrBody* MakeGapedBox() {
    VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 20, 30));
    VyrListPtrVyrBody parts = TakeApart(box);
    // Runs backwards, because removing a position moves the later parts down.
    for (int i = parts.Size(); i >= 1; --i) {
      VyrMathBox bounds;
      parts[i]->GetBoundingBox(bounds);
      // The lid has its centre at 30, the sides at 15 and the bottom at 0.
      if (bounds.GetCenter().GetZ() > 29) parts.RemovePosition(i);
    }
    parts.Append(Keep(MakeSheet(*factory_, {0, 0, 30.01}, {10, 0, 0}, {0, 20, 0})));
    return Join(parts, 0.1);
  }

  VyrTopHealContainer& MakeContainer(VyrBody* body) {
    // The old container goes first, since it points to the context that is replaced next. Heal
    // objects and references from an earlier call are not to be used afterwards.
    container_.reset();
    context_ = std::make_unique<VyrTopHealContext>();
    container_ = std::make_unique<VyrTopHealContainer>(factory_, &data_, body, ShellOf(body), false, context_.get());
    context_->SetContainer(container_.get());
    return *container_;
  }

  // A vertex of the body must lie at the place. Tests call this before they look up edges or faces
  // round it with GetObjectOfCell.
  VyrTopHealVertex* MakeVertexAt(const VyrMathPoint& place) {
    auto* const vertex =
        container_->GetOrCreateHealVertex(CellAt<VyrVertex>(container_->GetBody(), place), VyrTopHealScar);
    vertex->Order();
    return vertex;
  }

  VyrTopData data_{configuration_.get()};
  std::unique_ptr<VyrTopHealContext> context_;
  // Declared last and so destroyed first, before the context and the data it points to.
  std::unique_ptr<VyrTopHealContainer> container_;
};

// Edges and faces follow each other in turning order, and the neighbours' questions say the same.
void ExpectTurningOrder(VyrTopHealVertex* vertex, int nbEdges, int nbFaces) {
  ASSERT_EQ(vertex->GetNbEdges(), nbEdges);
  // The position of the walk is kept in the vertex, so it has to be set back before each new one.
  vertex->ResetIterator();
  VyrTopOpFace* face = nullptr;
  VyrTopOpEdge* following = nullptr;
  int count = 0;
  while (VyrTopOpEdge* const edge = vertex->NextEdge(&face, &following)) {
    ++count;
    // On a border the last free edge has no face after it, and so no neighbour to compare.
    if (!face) continue;
    EXPECT_TRUE(edge->IsFaceOf(face) && following->IsFaceOf(face));
    EXPECT_EQ(vertex->GetNextEdge(edge), following);
    EXPECT_EQ(vertex->GetPreviousEdge(following), edge);
    // A free border has no face on its other side. For any other edge the face before it must lead
    // to this one and back.
    if (!edge->IsFreeBorder()) {
      VyrTopOpFace* const before = edge->GetOtherFace(face);
      EXPECT_EQ(vertex->GetNextFace(before), face);
      EXPECT_EQ(vertex->GetPreviousFace(face), before);
      EXPECT_EQ(vertex->GetCommonEdge(before, face), edge);
    }
    // The edge arrives at the vertex and the next one leaves it, as the oriented face runs.
    short orientation = 1;
    // The orientation of the face in the shell is needed, as the next edge depends on which way
    // round the face is run.
    ShellOf(vertex->GetBody())->GetPosition(face->GetFace(), &orientation);
    EXPECT_EQ(face->GetFace()->GetNeighbourEdge(edge->GetEdge(), 2, orientation), following->GetEdge());
  }
  EXPECT_EQ(count, nbEdges);
  // An open fan has one edge more than it has faces, a closed ring as many: 3 edges and 2 faces on
  // a border, 3 and 3 at the corner of a box.
  EXPECT_EQ(vertex->IsFreeLinked(), nbEdges > nbFaces);
}

TEST_F(HealedModelTest, VerticesOfAClosedBodyAreOrderedAllTheWayRound) {
  VyrTopHealContainer& container = MakeContainer(MakeGapedBox());
  for (VyrVertex* const cell : CellsOf<VyrVertex>(container.GetBody())) {
    VyrTopHealVertex* const vertex = container.GetOrCreateHealVertex(cell, VyrTopHealScar);
    vertex->Order();
    ExpectTurningOrder(vertex, 3, 3);
    int smooth = 0, sharp = 0, free = 0;
    vertex->GetEdgeCounts(smooth, sharp, free);
    EXPECT_EQ(sharp, 3);
    EXPECT_TRUE(vertex->IsLocallyFullSharp() && !vertex->IsLocallyFullSmooth() && !vertex->IsMixed());
  }
}

TEST_F(HealedModelTest, VerticesOnABorderStartAndEndWithTheirFreeEdges) {
  MakeContainer(Keep(MakeBend(*factory_)));
  // A corner with one face, two places where a smooth edge meets the border, and one where a sharp
  // edge does.
  struct {
    VyrMathPoint place;
    int nbFaces, nbSmooth, nbSharp;
  } const cases[] = {{{0, 0, 0}, 1, 0, 0}, {{10, 0, 0}, 2, 1, 0}, {{15, 8, 5}, 2, 1, 0}, {{15, 0, 15}, 2, 0, 1}};
  for (const auto& [place, nbFaces, nbSmooth, nbSharp] : cases) {
    SCOPED_TRACE(testing::Message() << place.GetX() << " " << place.GetZ());
    VyrTopHealVertex* const vertex = MakeVertexAt(place);
    // With n faces in an open fan there are n + 1 edges, the two outer ones free.
    ExpectTurningOrder(vertex, nbFaces + 1, nbFaces);
    int smooth = 0, sharp = 0, free = 0;
    vertex->GetEdgeCounts(smooth, sharp, free);
    EXPECT_EQ(free, 2);
    EXPECT_EQ(smooth, nbSmooth);
    EXPECT_EQ(sharp, nbSharp);
    // Free edges beside a smooth one do not make a vertex mixed, but beside a sharp one they do.
    EXPECT_EQ(vertex->IsMixed(), nbSharp != 0);
    vertex->ResetIterator();
    // The walk has to begin at one end of the fan, not at an edge inside it.
    EXPECT_TRUE(vertex->NextEdge()->IsFreeBorder());
  }
}

TEST_F(HealedModelTest, AVertexWithinABorderHasTwinEdges) {
  // Both faces have an extra corner at (10, 5), which cuts their common side into two edges
  // between the same two faces.
  MakeContainer(Join({MakeFlatFace({{0, 0}, {10, 0}, {10, 5}, {10, 10}, {0, 10}}),
                      MakeFlatFace({{10, 0}, {20, 0}, {20, 10}, {10, 10}, {10, 5}})}));
  VyrTopHealVertex* const vertex = MakeVertexAt({10, 5, 0});
  VyrTopHealEdge* const edges[] = {
      VyrCastToHealEdge(container_->GetObjectOfCell(CellAt<VyrEdge>(container_->GetBody(), {10, 2.5, 0}))),
      VyrCastToHealEdge(container_->GetObjectOfCell(CellAt<VyrEdge>(container_->GetBody(), {10, 7.5, 0})))};
  for (const int i : {0, 1}) {
    // Each half must name the other, so the question is asked from both sides.
    EXPECT_EQ(vertex->GetTwinEdge(edges[i], edges[i]->GetFace1(), edges[i]->GetFace2()), edges[1 - i]);
  }
}

TEST_F(HealedModelTest, EndsOfAnEdgeLieOnBothItsFaces) {
  VyrTopHealContainer& container = MakeContainer(MakeGapedBox());
  VyrTopHealVertex* const vertex = MakeVertexAt({0, 0, 30});
  VyrTopOpEdge* const edge =
      VyrCastToHealEdge(container.GetObjectOfCell(CellAt<VyrEdge>(container.GetBody(), {5, 0, 30})));
  int count = 0;
  VyrMathPoint first, second, middle;
  edge->GetEndPointsAt(vertex, count, first, second);
  // The front face ends at 30 and the lid lies at 30.01, so the one vertex has two end points 0.01
  // apart. The single end point is their mean, 30.005.
  ASSERT_EQ(count, 2);
  EXPECT_NEAR(first.DistanceTo(second), 0.01, 1e-9);
  edge->GetEndPointAt(vertex, middle);
  EXPECT_NEAR(middle.GetZ(), 30.005, 1e-9);
  EXPECT_NEAR(edge->GetVertexDistance(), 10, 1e-9);
  EXPECT_NEAR(edge->GetLength(), 10, 1e-9);

  const VyrMathVector out = edge->GetTangentAtVertex(vertex);
  // The tangent at a vertex points out of the edge: the edge goes to x = 10, so at x = 0 it is -1.
  EXPECT_NEAR(out.GetX(), -1, 1e-9);
  // Both tangents point outwards, so on a straight edge they cancel.
  EXPECT_NEAR((edge->GetStartTangent() + edge->GetEndTangent()).Norm(), 0, 1e-9);
}

// The same edge, but running against its curve.
void TurnCurve(VyrGeoFactory& factory, VyrEdge* edge) {
  VyrEdgeCurve* const former = edge->GetCurve();
  const VyrCrvLimits limits = former->GetLimits();
  // The new line runs from the old high end to the old low one, which is right for a straight edge
  // only.
  VyrListPtrVyrCurve curves = {
      factory.CreateLine(former->EvalPoint(limits.GetHigh()), former->EvalPoint(limits.GetLow()))};
  VyrRawCollint senses = {1};
  for (int i = 1; i <= former->GetNbCurves(); ++i) {
    curves.Append(former->GetCurve(i));
    // The former curves run against the new line, so each sense is reversed.
    senses.Append(-former->GetOrientation(former->GetCurve(i)));
  }
  VyrEdgeCurve* const turned = factory.CreateSimCurve(curves, senses);
  const VyrCrvLimits range = turned->GetLimits();
  // The edge now runs against its curve and therefore starts at the high end of the range. Its two
  // end points are given in that order, so its vertices stay where they are.
  edge->SetCurve(turned, -1, factory.CreatePointOnEdgeCurve(turned, turned, range.GetHigh()),
                 factory.CreatePointOnEdgeCurve(turned, turned, range.GetLow()));
}

// A flat face and one that turns away from it along their common edge, by 45 degrees at its right end.
TEST_F(HealedModelTest, AnEdgeIsSmoothAtTheVertexWhereItsFacesAreTangent) {
  for (const bool isTurned : {false, true}) {
    SCOPED_TRACE(isTurned);
    // Four corners joined by straight lines. At y = 8 the height is 0.8 x, so the slope away from
    // the edge is x / 10: 0 at the left end and 1, or 45 degrees, at the right.
    VyrNurbsSurface* const turning = factory_->CreateNurbsSurface(
        1, {0, 10}, {2, 2}, 1, {0, 8}, {2, 2},
        {VyrMathPoint(0, 0, 0), VyrMathPoint(10, 0, 0), VyrMathPoint(0, 8, 0), VyrMathPoint(10, 8, 8)});
    // Starts at y = -8, so v = 8 is the common edge y = 0.
    VyrSurface* const flat = factory_->CreatePlane(VyrMathPlane({0, -8, 0}, {1, 0, 0}, {0, 1, 0}));
    PatchBody parts(*factory_);
    parts.AddPatches(turning, 1, 1);
    parts.AddFace(flat, {parts.MakePolygon(flat, {{0, 0, flat}, {10, 0, flat}, {10, 8, flat}, {0, 8, flat}})});
    VyrBody* const body = Keep(parts.MakeShell());
    VyrEdge* const cell = CellAt<VyrEdge>(body, {5, 0, 0});
    if (isTurned) TurnCurve(*factory_, cell);

    MakeContainer(body);
    VyrTopHealVertex* const left = MakeVertexAt({0, 0, 0});
    VyrTopHealVertex* const right = MakeVertexAt({10, 0, 0});
    VyrTopOpEdge* const edge = VyrCastToHealEdge(container_->GetObjectOfCell(cell));
    // The same edge is smooth at one end and sharp at the other, so the answer must come from the
    // vertex asked about.
    EXPECT_TRUE(edge->IsLocallySmoothAt(left));
    EXPECT_FALSE(edge->IsLocallySmoothAt(right));
    EXPECT_NEAR(edge->GetAngleAt(right), std::atan(1), 1e-6);
    // Points out of the edge in both passes, whichever way the curve runs.
    EXPECT_NEAR(edge->GetTangentAtVertex(right).GetX(), 1, 1e-9);
    VyrSurParam onFlat;
    // The face is found by its middle. The origin of its plane has x = 0, so u is the x of the
    // vertex.
    edge->GetParamOnFaceAt(right, VyrCastToHealFace(container_->GetObjectOfCell(CellAt<VyrFace>(body, {5, -4, 0}))),
                           onFlat);
    EXPECT_NEAR(onFlat.GetU(), 10, 1e-9);
  }
}

TEST_F(HealedModelTest, ObjectsChangeTheirStateAsAllowed) {
  VyrTopHealContainer& container = MakeContainer(MakeGapedBox());
  const VyrListPtrVyrEdge cells = CellsOf<VyrEdge>(container.GetBody());
  VyrTopHealEdge* const edge = container.CreateHealEdge(cells[1], VyrTopHealScar);
  // A cell has one heal object; a second one is refused, as is a change to the state the edge
  // already has.
  EXPECT_THROW(container.CreateHealEdge(cells[1], VyrTopHealScar), VyrTopOpIntError);
  EXPECT_THROW(container.Change(edge, VyrTopHealScar), VyrTopOpIntError);
  container.Change(edge, VyrTopHealFree);
  EXPECT_EQ(container.GetNbScarEdges(), 0);
  EXPECT_EQ(container.GetFreeEdge(1), edge);

  // Both changes wait; then the first one is made, and the second one is not allowed any more.
  container.SetEdgeListsActive(false);
  container.Change(edge, VyrTopHealFrozen);
  container.Change(edge, VyrTopHealRemoved);
  // While the lists are inactive the edge keeps its old state, although two changes were accepted.
  EXPECT_TRUE(edge->IsFree());
  // The waiting changes are made in their order. Free to frozen succeeds, then frozen to removed
  // throws, and the edge stays frozen.
  EXPECT_THROW(container.SetEdgeListsActive(true), VyrTopOpIntError);
  EXPECT_TRUE(edge->IsFrozen());
  EXPECT_EQ(container.GetFrozenEdge(1), edge);
  EXPECT_EQ(container.GetNbFreeEdges(), 0);

  bool isNew = false;
  VyrVertex* const cell = cells[1]->GetStartVertex();
  VyrTopHealVertex* const vertex = container.GetOrCreateHealVertex(cell, VyrTopHealBorder, &isNew);
  EXPECT_TRUE(isNew);
  // The vertex exists already, so the other state asked for does not lead to a second object, and
  // isNew is set to false.
  EXPECT_EQ(container.GetOrCreateHealVertex(cell, VyrTopHealScar, &isNew), vertex);
  EXPECT_FALSE(isNew);
  container.Change(vertex, VyrTopHealFrozen);
  EXPECT_EQ(container.GetNbBorderVertices(), 0);
  EXPECT_TRUE(vertex->IsFrozen());
}

TEST_F(HealedModelTest, FreeBordersAreFrozenUnlessTheyAreHealed) {
  VyrBody* const bend = Keep(MakeBend(*factory_));
  VyrEdge* const border = CellAt<VyrEdge>(bend, {0, 4, 0});
  for (const bool heals : {false, true}) {
    VyrTopHealContainer& container = MakeContainer(bend);
    // Has to follow MakeContainer, which makes a new context, and to come before the edge is
    // created, when the setting is looked at.
    context_->SetHealFreeBorders(heals);
    // A scar is asked for in both passes. Without healing of free borders the edge is frozen
    // instead.
    EXPECT_EQ(container.CreateHealEdge(border, VyrTopHealScar)->IsScar(), heals);
    EXPECT_EQ(container.GetNbFrozenEdges(), heals ? 0 : 1);
  }
}

// The objects of a plate with a hole follow the loops of their face.
TEST_F(HealedModelTest, FacesOrderTheirEdgesByLoops) {
  VyrBody* const plate = Keep(MakeHoledSheet(*factory_, 40, 20, 5));
  VyrTopHealContainer& container = MakeContainer(plate);
  VyrTopHealFace* const face = container.GetOrCreateHealFace(CellsOf<VyrFace>(plate)[1]);
  VyrListPtrVyrEdge cells = CellsOf<VyrEdge>(plate);
  // Turned round so that the edges do not arrive in the order in which the body lists them.
  cells.Reverse();
  for (VyrEdge* const cell : cells) face->Append(container.GetOrCreateHealEdge(cell, VyrTopHealFree));
  face->OrderEdges();
  EXPECT_EQ(face->GetNbLoops(), 2);
  VyrListPtrVyrTopOpEdge edges;
  face->GetEdges(edges);
  for (VyrTopOpEdge* const edge : edges) {
    VyrMathPoint middle;
    // Points of the hole are 5 from its centre, while the sides of the plate are at least 10 away.
    // The outer loop has to be number 1.
    const bool isInHole = edge->GetEdge()->GetRepresentativePoint().DistanceTo({20, 10, 0}) < 6;
    EXPECT_EQ(face->GetLoopIndexOfEdge(edge), isInHole ? 2 : 1);
  }
  face->RemoveEdge(edges[1]);
  // The loops were made for the edges the face had, so after a removal the question is refused.
  EXPECT_THROW(face->GetNbLoops(), VyrTopOpIntError);
}
TEST_F(HealedModelTest, ACollectionKeepsItsOrderWhenItGrows) {
  VyrTopHealContainer& container = MakeContainer(MakeGapedBox());
  HTLpVyrTopOpObj collection(3, 10);
  // The second round appends the same twelve edges of the box again, and the size must not change.
  for (const int round : {1, 2}) {
    for (VyrEdge* const cell : CellsOf<VyrEdge>(container.GetBody())) {
      collection.Append(container.GetOrCreateHealEdge(cell, VyrTopHealFree));
    }
    EXPECT_EQ(collection.Size(), 12) << round;
  }
  for (int i = 1; i <= 12; ++i) {
    // The collection must follow the order in which the container made the edges, counted from 1.
    EXPECT_EQ(collection.Get(i), container.GetHealEdge(i));
    EXPECT_EQ(collection.Locate(container.GetHealEdge(i)), i);
  }
  EXPECT_THROW(collection.Get(13), VyrTopOpIntError);
}

// A triangle in a plane, between two large faces.
TEST_F(HealedModelTest, ATriangleIsASliverWhenItIsThin) {
  // The third corner is 0.05 or 40 away from a side 100 long.
  for (const double height : {0.05, 40.0}) {
    SCOPED_TRACE(height);
    VyrSurface* const plane = factory_->CreatePlane(VyrMathPlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}));
    PatchBody parts(*factory_);
    const auto add = [&](const std::vector<VyrSurParam>& corners) {
      parts.AddFace(plane, {parts.MakePolygon(plane, corners)});
    };
    // The lower face shares the side y = 0 with the triangle, the upper one the slanted side. The
    // side x = 100 of the triangle stays free.
    add({{0, -80, plane}, {100, -80, plane}, {100, 0, plane}, {0, 0, plane}});
    add({{0, 0, plane}, {100, 0, plane}, {100, height, plane}});
    add({{0, 0, plane}, {100, height, plane}, {100, 80, plane}, {0, 80, plane}});
    VyrBody* const body = Keep(parts.MakeShell());
    VyrTopHealContainer& container = MakeContainer(body);
    for (const VyrMathPoint& corner : {VyrMathPoint(0, 0, 0), VyrMathPoint(100, 0, 0), VyrMathPoint(100, height, 0)}) {
      // The edges of the triangle need heal objects before they can be looked up and appended
      // below.
      MakeVertexAt(corner);
    }
    // The triangle was added second, and this relies on the body listing its faces in that order.
    VyrTopHealFace* const triangle = container.GetOrCreateHealFace(CellsOf<VyrFace>(body)[2]);
    for (VyrEdge* const cell : CellsOf<VyrEdge>(triangle->GetFace())) {
      triangle->Append(VyrCastToHealEdge(container.GetObjectOfCell(cell)));
    }
    triangle->OrderEdges();
    VyrListPtrVyrTopHealEdge flattened;
    triangle->FreezeForFlattenedFaces(flattened);
    // The thin triangle gives up all three edges, the large one none.
    EXPECT_EQ(flattened.Size(), height < 1 ? 3 : 0);
  }
}
// Nine faces, three in a row smooth, the rows sharp against each other. The middle face vanishes between its smooth
// borders, and one of them stays.
class VanishingFaceTest : public HealedModelTest {
protected:
  void SetUp() override { Prepare(false); }

  // A further edge may come from below to the middle of the first short side.
  void Prepare(bool isSplit) {
    // Heights at y = 0, 10, 20 and 30: the first row rises, the second is flat at 3 and the third
    // falls. Sheets within a row lie in one plane, which makes their common edges smooth.
    const double heights[] = {0, 3, 3, 0};
    VyrListPtrVyrBody sheets;
    for (int row = 0; row < 3; ++row) {
      const VyrMathVector across{0, 10, heights[row + 1] - heights[row]};
      for (int i = 0; i < 3; ++i) {
        // The middle sheet of the first row becomes two sheets 5 wide. The edge between them ends
        // at (15, 10, 3) and cuts the side of the middle face in two.
        const bool isHalved = isSplit && row == 0 && i == 1;
        const VyrMathVector along{isHalved ? 5.0 : 10.0, 0, 0};
        sheets.Append(Keep(MakeSheet(*factory_, {10.0 * i, 10.0 * row, heights[row]}, along, across)));
        if (isHalved) sheets.Append(Keep(MakeSheet(*factory_, {15, 0, 0}, along, across)));
      }
    }
    // Makes a new context, so the settings follow it. Prepare may be called again, but edges,
    // faces and vertices found before are then gone.
    MakeContainer(Join(sheets));
    context_->SetFlexibleMode(true);
    context_->SetCRT(200);
    face_ = FaceAt(15);
    // The four corners of the middle face, so that its borders and their neighbours have heal
    // objects.
    for (const double x : {10, 20}) {
      for (const double y : {10, 20}) MakeVertexAt({x, y, 3});
    }
    if (isSplit) MakeVertexAt({15, 10, 3});
    face_->CompleteForCRT(VyrTopHealNtrl);
    container_->AddFaceToVanish(face_);
    for (VyrTopHealEdge* const border : {EdgeAt(10, 15), EdgeAt(20, 15)}) {
      // Each smooth border is given its own present curve over its whole length, as either of them
      // may be the one that stays.
      border->SetLaydownCurve(border->GetEdgeCurve(), border->GetEdge()->GetLimits());
    }
  }

  // In the middle row x = 5, 15 and 25 give the left, the vanishing and the right face.
  VyrTopHealFace* FaceAt(double x) {
    return container_->GetOrCreateHealFace(CellAt<VyrFace>(container_->GetBody(), {x, 15, 3}));
  }
  VyrTopHealEdge* EdgeAt(double x, double y) {
    return VyrCastToHealEdge(container_->GetObjectOfCell(CellAt<VyrEdge>(container_->GetBody(), {x, y, 3})));
  }

  // The border that stays lies between the faces on both sides.
  VyrTopHealEdge* GetKeptBorder() {
    VyrTopHealEdge *const left = EdgeAt(10, 15), *const right = EdgeAt(20, 15);
    // Exactly one of the two borders must have vanished; which one is left open.
    EXPECT_NE(left->IsVanished(), right->IsVanished());
    VyrTopHealEdge* const kept = left->IsVanished() ? right : left;
    EXPECT_TRUE(kept->IsFaceOf(FaceAt(5)) && kept->IsFaceOf(FaceAt(25)));
    return kept;
  }

  // Each edge ends at the vertex, and the face between it and the next one belongs to both.
  static void ExpectRing(VyrTopOpVertex* vertex, int nbEdges) {
    EXPECT_EQ(vertex->GetNbEdges(), nbEdges);
    vertex->ResetIterator();
    VyrTopOpFace* between = nullptr;
    VyrTopOpEdge* following = nullptr;
    // The face is used unchecked, so the vertex has to lie inside the sheet, where each edge has a
    // face after it.
    while (VyrTopOpEdge* const edge = vertex->NextEdge(&between, &following)) {
      EXPECT_TRUE(edge->IsBoundedBy(vertex) && edge->IsFaceOf(between) && following->IsFaceOf(between));
    }
  }

  VyrTopHealFace* face_ = nullptr;
};

TEST_F(VanishingFaceTest, VerticesOfShortSidesThatVanishFallTogether) {
  // Nothing has been said yet about the short sides, so the face cannot vanish.
  EXPECT_FALSE(face_->IsVanishModelValid());
  for (const double y : {10, 20}) container_->AddEdgeToVanish(EdgeAt(15, y));
  ASSERT_TRUE(face_->IsVanishModelValid());
  face_->OrderPlis();
  face_->ChangeHealModel_Vans();

  VyrTopHealEdge* const kept = GetKeptBorder();
  // Four corners fall together in pairs, so two of them go.
  EXPECT_EQ(container_->GetNbRemovedVertices(), 2);
  // Two corners with 4 edges each make 8. The short side between them was counted twice and goes,
  // which leaves 6, and the vanished border leaves 5.
  ExpectRing(kept->GetStartVertex(), 5);
  ExpectRing(kept->GetEndVertex(), 5);
}

TEST_F(VanishingFaceTest, ShortSidesGoToTheFaceBesideIt) {
  for (const double x : {5, 25}) {
    SCOPED_TRACE(x);
    // The model was changed in the first pass, so the second one starts from a new one.
    if (x > 5) SetUp();
    for (const double y : {10, 20}) EdgeAt(15, y)->SetReplacingFace(face_, FaceAt(x));
    ASSERT_TRUE(face_->IsVanishModelValid());
    face_->OrderPlis();
    face_->ChangeHealModel_Chgf();

    VyrTopHealEdge* const kept = GetKeptBorder();
    for (const double y : {10, 20}) {
      VyrTopHealEdge* const side = EdgeAt(15, y);
      EXPECT_TRUE(side->IsFaceOf(FaceAt(x)) && !side->IsFaceOf(face_));
      VyrTopOpVertex* const end = side->GetSharedVertexWith(kept);
      // The kept border still ends here with the short side and the two edges beyond, 4 in all. At
      // the other end the border has vanished, and 4 becomes 3.
      ExpectRing(end, 4);
      ExpectRing(side->GetOtherVertex(end), 3);
    }
  }
}
// What becomes of the two edges of a side: 0 vanishes, else the x of the face that takes it.
TEST_F(VanishingFaceTest, SidesOfTwoEdgesEndInSoundRings) {
  // The middle vertex starts with 3 edges. If both halves vanish it joins two corners: 4 + 4 + 3 =
  // 11, less 2 halves counted twice, less the vanished border, is 6. If the halves go to different
  // faces, the kept border ends at the middle and makes 4.
  struct {
    const char* name;
    double first, second;
    int nbEdgesInMiddle;
  } const cases[] = {{"both vanish", 0, 0, 6},
                     {"both to one face", 5, 5, 3},
                     {"each to its own", 5, 25, 4},
                     {"vanishes beside one to its own", 0, 25, 5},
                     {"vanishes beside one to the other", 0, 5, 4}};
  for (const auto& [name, first, second, nbEdgesInMiddle] : cases) {
    SCOPED_TRACE(name);
    Prepare(true);
    VyrTopHealEdge* const sides[] = {EdgeAt(12.5, 10), EdgeAt(17.5, 10)};
    // Found before the model changes, since the halves may vanish. Where vertices fall together,
    // this one is expected to carry the joined ring.
    VyrTopOpVertex* const middle = sides[0]->GetSharedVertexWith(sides[1]);
    const double takes[] = {first, second};
    for (int i : {0, 1}) {
      if (takes[i] == 0) {
        container_->AddEdgeToVanish(sides[i]);
      } else {
        sides[i]->SetReplacingFace(face_, FaceAt(takes[i]));
      }
    }
    // The opposite side vanishes in each case, so only the divided side differs.
    container_->AddEdgeToVanish(EdgeAt(15, 20));
    ASSERT_TRUE(face_->IsVanishModelValid());
    face_->OrderPlis();
    face_->ChangeHealModel_Chgf();

    VyrTopHealEdge* const kept = GetKeptBorder();
    ExpectRing(middle, nbEdgesInMiddle);
    // The number of edges is compared with itself here: only the links round the ring are tested
    // at these ends.
    for (VyrTopOpVertex* const end : {kept->GetStartVertex(), kept->GetEndVertex()}) ExpectRing(end, end->GetNbEdges());
  }
}
}  // namespace

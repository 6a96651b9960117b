// What operators ask beside the cells themselves: tables of links, answers about wires, rewritten journals.
#include <gtest/gtest.h>

#include <sstream>

#include "BareCells.h"
#include "BodyMeasures.h"
#include "CellHashTableAssocList.h"
#include "CellsTest.h"
#include "TestBodies.h"
#include "VyrBodyInputElementAttribute.h"
#include "VyrCartesianPoint.h"
#include "VyrCellHashTableKro.h"
#include "VyrDomainBorders.h"
#include "VyrErrors.h"
#include "VyrExtTopOperator.h"
#include "VyrKroCheckBehavior.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroStream.h"
#include "VyrKroTouchedGarbageCollector.h"
#include "VyrLoop.h"
#include "VyrLyingLinks.h"
#include "VyrMacroPoint.h"
#include "VyrPlane.h"
#include "VyrReverseTopology.h"
#include "VyrSimplifyManager.h"
#include "VyrSpatialHashTable.h"
#include "VyrTopJournalScanner.h"
#include "VyrTopJournalTools.h"
#include "VyrTopJournalUtilities.h"
#include "VyrTopOperator.h"
#include "VyrTopResultNotes.h"
#include "VyrTopUpwardLinksManager.h"
#include "VyrWireStatusExt.h"
#include "VyrqmoBodyUtil.h"
#include "VyrqmoJournalUtil.h"

namespace {
// The arc test expects the wire to begin on X and to pass through Y, so this default axis has to
// be the plain XY frame at the origin.
const VyrMathAxis kAxis;
using Services = CellsTest;
using Links = std::unique_ptr<CellHashTableAssocList>;

// How many edges bound one face, two faces and so on.
std::vector<int> CountFacesOfEdges(CellHashTableAssocList& links) {
  // The index is the number of faces, so four slots serve edges with 0 to 3 faces. A body whose
  // edges have more needs a longer vector here.
  std::vector<int> counts(4);
  for (const auto& [key, faces] : links) {
    // A table may have vertices or faces among its keys as well, hence the test of the dimension
    // before counting.
    if (static_cast<VyrCell*>(key)->GetDimension() == 1) ++counts[faces.Size()];
  }
  return counts;
}
}  // namespace

TEST_F(Services, UpwardLinksCountTheUsesOfEachCell) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 3, 4, 5));
  VyrBody* const sheet = Keep(MakeHoledSheet(*factory_, 100, 60, 10));
  const Links all(CellHashTableAssocList::CreateFromTopology(box, true, true, true, true, false));
  const Links faces(CellHashTableAssocList::CreateFromTopology(box, false, true, true, false, false));
  // Each of the 12 edges of a box lies between two faces, so the whole count falls into slot 2.
  EXPECT_EQ(CountFacesOfEdges(*all), (std::vector{0, 0, 12, 0}));
  EXPECT_EQ(CountFacesOfEdges(*faces), (std::vector{0, 0, 12, 0}));
  VyrVertex* const corner = VyrCellsOf<VyrVertex>(box)[1];
  // Three edges meet in a corner. The table filled without the vertex level has no entry for it at
  // all, which reads as null and not as an empty list.
  EXPECT_EQ(all->GetAssociated(corner)->Size(), 3);
  EXPECT_EQ(faces->GetAssociated(corner), nullptr);
  // Of two neighbours taken out of the box one edge is inside.
  VyrCellHashTable two;
  VyrListPtrVyrFace beside;
  two.Insert(VyrCellsOf<VyrFace>(box)[1]);
  VyrCellsOf<VyrFace>(box)[1]->GetAdjacentFaces(box, beside);
  // Lists count from 1, so this is the first neighbour found.
  two.Insert(beside[1]);
  const Links pair(CellHashTableAssocList::CreateFromTopology(two, false, true, true, false, false));
  // Two rectangles have 4 + 4 edges and share one: 6 edges see one face and 1 sees two. The other
  // faces of the box do not count, because the table was made from these two cells and not from
  // the body.
  EXPECT_EQ(CountFacesOfEdges(*pair), (std::vector{0, 6, 1, 0}));

  VyrTopUpwardLinksManager manager({box, sheet});
  VyrListPtrVyrBody bodies;
  EXPECT_TRUE(manager.IsFreeEdge(VyrCellsOf<VyrEdge>(sheet)[1], &bodies));
  EXPECT_FALSE(manager.IsFreeEdge(VyrCellsOf<VyrEdge>(box)[1], &bodies));
  // The second call appends to the list and does not clear it, so the sheet found by the first
  // call stays in front of the box.
  EXPECT_EQ(bodies, (VyrListPtrVyrBody{sheet, box}));
  // The manager keeps a separate table for each body, so an edge of the sheet is unknown to the
  // links of the box.
  EXPECT_EQ(manager.GetBodyLinks(box)->Find(VyrCellsOf<VyrEdge>(sheet)[1]), nullptr);
}

TEST_F(Services, AJournalIsReadAndRewrittenCellByCell) {
  const VyrListPtrVyrCell cells = VyrCellsOf<VyrFace>(Keep(MakeGridShell(*factory_, 3)));
  const auto face = [&](int i) { return cells[i]; };
  VyrEdge* const edge = Keep(face(1)->GetBody()->CreateEdge());
  // The history used below: 1 becomes 2, 2 becomes 3 and 4, 5 is deleted, and an edge is created
  // from 1 and 6.
  VyrKroJournalList journal;
  journal.ReportModification({face(1)}, {face(2)});
  journal.ReportModification({face(2)}, {face(3), face(4)});
  journal.ReportDeletion({face(5)});
  journal.ReportCreation({face(1), face(6)}, edge);

  CellHashTableAssocList forward, backward;
  CellHashTableAssocList::FillFromJournal(&journal, &forward, &backward);
  // The chain is followed to its end: 1 goes through 2 to 3 and 4, and the face in between does
  // not show. An empty list below means that nothing is left of a cell, while null means that the
  // journal tells of no successor.
  EXPECT_EQ(*forward.GetAssociated(face(1)), (VyrListPtrVyrCell{face(3), face(4)}));
  EXPECT_EQ(forward.GetAssociated(face(5))->Size(), 0) << "deleted";
  EXPECT_EQ(forward.GetAssociated(face(6)), nullptr) << "untouched";
  // The way back also skips face 2 and ends at the first ancestor.
  EXPECT_EQ(*backward.GetAssociated(face(4)), (VyrListPtrVyrCell{face(1)}));
  EXPECT_EQ(backward.GetAssociated(edge)->Size(), 0) << "made from cells of another dimension";

  VyrListPtrVyrKroJournal reports;
  journal.SearchReportsAbout(face(1), reports);
  // Starts as null so that the call makes the table itself; the caller then owns it, hence the
  // holder two lines below.
  CellHashTableAssocList* next = nullptr;
  CellHashTableAssocList::FillFromJournalItems(reports, next, false, false, false, false);
  const Links held(next);
  // Filled from single reports, the table takes one step only: face 1 leads to 2 and not on to 3
  // and 4.
  EXPECT_EQ(*next->GetAssociated(face(1)), (VyrListPtrVyrCell{face(2)}));

  VyrAdaptiveHashTable named;
  const std::unique_ptr<VyrTopJournalScanner> scanner(
      CreateTopJournalScanner(0, 1, 0, 0, 0, &named, &named, &named, &named, nullptr, &named));
  scanner->GetAllGeometriesInJournal(&journal);
  // Six faces and the edge. The same table stands in several places of the scanner, and a cell
  // named more than once, such as face 2, which is both a result and a source, counts once.
  EXPECT_EQ(named.Size(), 7);

  VyrKroJournalList changed, changes;
  SuppressDeleteInJournal(&journal, &changed);
  VyrListPtrVyrGeometry lasts;
  changed.FindLasts(face(5), lasts);
  // Without its deletion, face 5 has no report left, and a cell without a successor is its own
  // last state.
  EXPECT_EQ(lasts, (VyrListPtrVyrGeometry{face(5)}));
  VyrqmoJournalUtil::ChangeJournalType1ToType2(&journal, VyrKroJournal::Creation, VyrKroJournal::Absorption, &changes,
                                               0);
  // Emptied before it is used again, so that the comparison sees the new answer alone.
  lasts.RemoveAll();
  changes.FindLasts(face(6), lasts);
  // As an absorption, the old creation leads from face 6 to the edge, even though their dimensions
  // differ.
  EXPECT_EQ(lasts, (VyrListPtrVyrGeometry{edge}));
  VyrListPtrVyrCell results;
  VyrqmoJournalUtil::ResultCellListFromCreationOrModification(&journal, results, 2);
  // Face 2 is a result too, but it was modified in turn, so the ends 3 and 4 remain. The created
  // edge is not among them.
  EXPECT_EQ(results, (VyrListPtrVyrCell{face(3), face(4)}));

  VyrCellHashTable two;
  two.Insert(face(2));
  two.Insert(face(1));
  // The report from 1 to 2 names nothing outside the table and goes. The one from 2 to 3 and 4
  // names other cells too, but face 1 no longer reaches it, so it is its own last state again.
  VyrTopJournalUtilities::RemoveJournalsWhollyAboutCells(&journal, &two);
  lasts.RemoveAll();
  journal.FindLasts(face(1), lasts);
  EXPECT_EQ(lasts, (VyrListPtrVyrGeometry{face(1)}));
}

// The wire is a half circle of radius 20 in two quarter arcs. The same questions are asked before
// and after it is reversed: ends and senses must swap, while length and size stay.
TEST_F(Services, AWireAnswersAlongItsSense) {
  VyrBody* const body = Keep(MakeArcs(*factory_, kAxis, 20, 0, VyrPI));
  auto* const wire = static_cast<VyrWire*>(body->GetDomain(1));
  for (const int way : {1, -1}) {
    // Made anew in each pass, after the wire was turned, so that no answer can come from the
    // earlier sense.
    const VyrWireStatusExt status(wire);
    EXPECT_NEAR(status.GetLength(), 20 * VyrPI, 1e-6);
    // The diameter from (20, 0, 0) to (-20, 0, 0), not the length of the arc.
    EXPECT_NEAR(status.GetMaxDimension(), 40, 1e-6);
    // One quarter arc spans 20 along X, whichever of the two comes first.
    EXPECT_NEAR(status.GetBoundingBox(1).GetSize().GetX(), 20, 1e-6);
    EXPECT_LT(status.GetFirstCoord().DistanceTo({20.0 * way, 0, 0}), 1e-6);
    EXPECT_LT(status.GetVertexCoord(1).DistanceTo({0, 20, 0}), 1e-6);
    EXPECT_LT(status.GetLastCoord().DistanceTo({-20.0 * way, 0, 0}), 1e-6);
    VyrMathVector after;
    // The same for both senses: a half circle above the X axis is entered upwards and left
    // downwards from either end. Only the tangent at the top changes its sign with the sense.
    EXPECT_LT((status.GetFirstTangent() - VyrMathVector(0, 1, 0)).Norm(), 1e-6);
    EXPECT_LT((status.GetTangent(1, &after) - VyrMathVector(-way, 0, 0)).Norm(), 1e-6);
    // The returned tangent belongs to the arc before the vertex and this one to the arc after it.
    // They agree because both lie on one circle.
    EXPECT_LT((after - VyrMathVector(-way, 0, 0)).Norm(), 1e-6);
    EXPECT_LT((status.GetLastTangent() - VyrMathVector(0, -1, 0)).Norm(), 1e-6);
    short sense = 0;
    const VyrEdgeCurve* const curve = status.GetLastEdge(&sense)->GetCurve();
    EXPECT_EQ(sense, way);
    // The parameter is that of the curve, which does not turn with the wire. Reversed, the last
    // edge ends where its curve runs in, so the point is compared and not the number.
    EXPECT_LT(curve->EvalPoint(status.GetLastParamOnEdgeCurve()).DistanceTo(status.GetLastCoord()), 1e-6);
    wire->Reverse();
  }
  EXPECT_THROW(VyrWireStatusExt(nullptr), VyrError);
}

// A working shell over the faces of a frozen body.
TEST_F(Services, OnlyASharedFaceIsCopiedBeforeItIsChanged) {
  VyrBody* const input = Keep(MakeHoledSheet(*factory_, 100, 60, 10));
  VyrFace* const face = VyrCellsOf<VyrFace>(input)[1];
  VyrEdge* const track = Keep(input->CreateEdge());
  track->GetLyingLinks().Add({.support = face, .active = true});
  // The link of the track is added before this, while the input is still open. Being frozen, the
  // face can't be altered in place and must be copied.
  input->Freeze();
  VyrBody* const working = Keep(factory_->CreateBody());
  VyrShell* const shell = working->CreateShell();
  working->AddDomain(shell);
  shell->AddCell(VyrCellsOf<VyrFace>(Keep(MakeSheet(*factory_, {0, 0, 9}, {9, 0, 0}, {0, 8, 0})))[1]);
  // The face goes in reversed and at the first place, before the sheet that is already there. The
  // copy has to take over both the place and the sense.
  shell->AddCell(face, -1, 1);
  const double area = MeasureArea(working);

  VyrKroJournalList journal;
  VyrFace* const copy = face->SmartDuplicate(working, shell, &journal);
  short orientation = 0;
  ASSERT_NE(copy, face);
  EXPECT_EQ(shell->GetCell(1, &orientation), copy);
  EXPECT_EQ(orientation, -1);
  EXPECT_EQ(shell->GetNbCells(), 2);
  // The copy is a new face over the same edges; these are not duplicated with it.
  EXPECT_EQ(VyrCellsOf<VyrEdge>(copy), VyrCellsOf<VyrEdge>(face));
  EXPECT_NEAR(MeasureArea(working), area, 1e-6);
  EXPECT_EQ(copy->IsTouched(), 2) << "the track cuts the copy too";
  VyrListPtrVyrGeometry lasts;
  journal.FindLasts(face, lasts);
  EXPECT_EQ(lasts, VyrListPtrVyrGeometry{copy});
  // The copy belongs to the working body already, so a second call hands it back and makes nothing
  // new.
  EXPECT_EQ(copy->SmartDuplicate(working, shell, &journal), copy);
  // Taking the hole out of the copy must leave the input face with both of its loops.
  copy->RemoveDomain(copy->GetDomain(2), 1);
  EXPECT_EQ(face->GetNbDomains(), 2);
}

// Only what was named comes out new, with all that it bounds; the rest is shared.
TEST_F(Services, NamedCellsOfACopyCanBeChanged) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 3, 4, 5));
  VyrEdge* const edge = VyrCellsOf<VyrEdge>(box)[1];
  VyrFace* const face = VyrCellsOf<VyrFace>(box)[1];
  const VyrMathPlane plane = static_cast<VyrPlane*>(face->GetSurface())->GetMathPlane();
  struct Case {
    const char* what;
    VyrGeometry* object;
    std::vector<int> changed;  // vertices, edges, faces, volumes
  };
  // A new cell makes new whatever it bounds. An edge brings along its 2 faces and the volume, but
  // not its vertices. A new surface renews the 4 corners of its face, the 8 edges that touch them,
  // the 5 faces on those edges and the volume; the opposite face stays shared.
  for (const Case& it :
       {Case{"nothing", nullptr, {0, 0, 0, 0}}, Case{"an edge", edge, {0, 1, 2, 1}},
        Case{"a curve", edge->GetCurve(), {0, 1, 2, 1}}, Case{"a surface", face->GetSurface(), {4, 8, 5, 1}}}) {
    SCOPED_TRACE(it.what);
    const FactoryGuard guard(factory_);
    VyrSurface* other = nullptr;
    if (it.object == face->GetSurface()) {
      other =
          factory_->CreatePlane(VyrMathPlane(plane.GetOrigin(), plane.GetSecondDirection(), plane.GetFirstDirection()));
    }
    VyrSimplifyManager manager(level_);
    manager.Add(box);
    // The first case passes null, which must count as naming nothing. Where a second object is
    // given, it is used in place of the first.
    manager.Add(it.object, other);
    ASSERT_EQ(manager.Run(), 0);
    auto* const copy = static_cast<VyrBody*>(manager.ReadImage(box));
    VyrListPtrVyrCell cells;
    box->GetAllCells(cells);
    std::vector<int> changed(4);
    for (VyrCell* const cell : cells) {
      auto* const image = static_cast<VyrCell*>(manager.ReadImage(cell));
      // Cells that are kept are their own image and add 0; new ones add 1 in the slot of their
      // dimension.
      changed[cell->GetDimension()] += image != cell;
      EXPECT_TRUE(copy->Owns(image));
    }
    EXPECT_EQ(changed, it.changed);
    VyrKroJournalList journal;
    VyrListPtrVyrKroJournal reports;
    manager.WriteReport(&journal);
    // One report for each new cell and none for shared ones: 0 + 1 + 2 + 1 = 4 for a named edge,
    // 18 for a surface.
    EXPECT_EQ(journal.SearchReportsAbout(VyrCell::kTypeId, reports), changed[0] + changed[1] + changed[2] + changed[3]);
    const Links edges(CellHashTableAssocList::CreateFromTopology(box, false, true, true, false, false));
    VyrKroJournalList ofEdges;
    VyrTopJournalTools(&journal, copy).FillJournalForCloneManager(1, edges.get(), 0, &manager, &ofEdges);
    // The links have edges as keys, so the journal narrowed by them tells of the new edges alone.
    EXPECT_EQ(ofEdges.SearchReportsAbout(VyrCell::kTypeId, reports), changed[1]);
    // Four edges of each size: 4 * (3 + 4 + 5).
    EXPECT_NEAR(MeasureLength(copy), 48, 1e-6);
    auto* const edgeImage = static_cast<VyrEdge*>(manager.ReadImage(edge));
    // Naming the edge renews the edge but leaves it on its old curve; a new curve comes only when
    // the curve itself is named.
    EXPECT_EQ(edgeImage->GetCurve() == edge->GetCurve(), it.object != edge->GetCurve());
    EXPECT_EQ(edgeImage->GetStartVertex(), manager.ReadImage(edge->GetStartVertex()));
    if (other) {
      EXPECT_EQ(static_cast<VyrFace*>(manager.ReadImage(face))->GetSurface(), other);
    } else {
      EXPECT_NEAR(MeasureVolume(copy), 60, 1e-6);
    }
    copy->Freeze();
    factory_->Remove(copy);
  }
  // The box shared cells with the copies that were removed, and it must have come through whole.
  EXPECT_NEAR(MeasureVolume(box), 60, 1e-6);
}

// An edge gives its place in a wire to another one, and the wire leaves the body.
TEST_F(Services, WhatWasReplacedGoesWithItsLinks) {
  VyrBody* const wires = Keep(MakePolyline(*factory_, {{0, 0, 0}, {9, 0, 0}, {9, 9, 0}}));
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {9, 0, 0}, {0, 8, 0}));
  auto* const wire = static_cast<VyrWire*>(wires->GetDomain(1));
  VyrEdge* const edge = VyrCellsOf<VyrEdge>(wires)[1];
  VyrVertex* const vertex = VyrCellsOf<VyrVertex>(wires)[1];
  edge->GetLyingLinks().Add({.support = VyrCellsOf<VyrFace>(sheet)[1], .active = true});
  // The links and the collector are set up while the wire still holds the edge, before the change
  // they have to deal with.
  const std::unique_ptr<VyrReverseTopology> links(VyrReverseTopology::Create(wires));
  VyrKroTouchedGarbageCollector garbage(wires);
  wire->RemoveCell(edge);
  links->Run();
  EXPECT_EQ(sheet->IsTouched(), 0);
  // Out of the wire, the edge still exists; it is the run of the collector that deletes it,
  // together with the vertex that no other edge uses.
  EXPECT_FALSE(edge->IsDeleted());
  garbage.Run();
  EXPECT_TRUE(edge->IsDeleted() && vertex->IsDeleted());
  // Of the two edges of length 9 the second one stays.
  EXPECT_NEAR(MeasureLength(wires), 9, 1e-6);
}

TEST_F(Services, WarningsTellOfEdgesWithThreeFaces) {
  for (const bool isManifold : {true, false}) {
    VyrBody* const body = Keep(factory_->CreateBody());
    BareCells cells(body);
    VyrShell* const shell = body->CreateShell();
    // Every face has the edge between points 0 and 1 and two points of its own: {0, 1, 2, 3}, {0,
    // 1, 4, 5}, {0, 1, 6, 7}. Two faces make it an ordinary inner edge, the third one makes it
    // non-manifold.
    for (int i = 0; i < (isManifold ? 2 : 3); ++i) shell->AddCell(cells.Face({0, 1, 2 * i + 2, 2 * i + 3}));
    body->AddDomain(shell);
    auto* const extension = new VyrExtTopOperator;
    VyrTopOperator front(factory_, &data_, 1, extension);
    extension->SetResult(body);
    CreateVoBForNonManifoldWarning(extension, {});
    // The warning passes to the caller, who has to delete it; null means that there is nothing to
    // tell.
    const std::unique_ptr<VyrTopOpInError> warning(front.GetWarning());
    EXPECT_EQ(warning == nullptr, isManifold);
    if (!warning) continue;
    VyrListPtr<VyrKroDiagnosis> diagnoses;
    warning->GetDiagnosisList(diagnoses, 1);
    VyrListPtrVyrBody shown, others;
    diagnoses[1]->GetLocation(shown, others);
    // The diagnosis shows its place as a body of its own, holding just the one edge that the three
    // faces share.
    EXPECT_EQ(Keep(shown[1])->GetNbCells(1), 1);
  }
}

TEST_F(Services, SmallQuestions) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 3, 4, 5));
  VyrBody* const wire = Keep(MakePolyline(*factory_, {{0, 0, 0}, {9, 0, 0}, {9, 0.01, 0}}));
  VyrEdge* const edge = VyrCellsOf<VyrEdge>(wire)[2];
  double length = 0;
  // The second edge is 0.01 long: below a tolerance of 0.1, above one of 0.001.
  EXPECT_TRUE(IsEdgeDegenerate(level_, edge, 0.1, &length));
  EXPECT_NEAR(length, 0.01, 1e-9);
  EXPECT_FALSE(IsEdgeDegenerate(level_, edge, 0.001));

  const std::unique_ptr<VyrSpatialHashTable<VyrVertex>> near(
      CreateAndFillSpatialTableFromVertexList(VyrCellsOf<VyrVertex>(wire), 0.1));
  VyrListPtrVyrVertex found;
  near->RetrieveNeighbours({9, 0, 0}, found);
  // The vertices at (9, 0, 0) and (9, 0.01, 0) are both within reach, the one at the origin is
  // not.
  EXPECT_EQ(found.Size(), 2);

  EXPECT_TRUE(BodyCheckDomainDimension(wire, 0, 0, 1, 0));
  EXPECT_FALSE(BodyCheckDomainDimension(wire, 0, 1, 0, 0));
  // The first vertex is an end of the wire; the second joins its two edges and so does not border
  // it.
  EXPECT_TRUE(VyrTopJournalUtilities::IsABordingTopology(VyrCellsOf<VyrVertex>(wire)[1], wire));
  EXPECT_FALSE(VyrTopJournalUtilities::IsABordingTopology(VyrCellsOf<VyrVertex>(wire)[2], wire));
  EXPECT_EQ(ToKernelObject(edge), edge);
  EXPECT_EQ(ToKernelObject(level_), nullptr);
  VyrBodyPutName(box, "_Body1");
  VyrBodyPutName(box, "_Body2");
  EXPECT_STREQ(VyrBodyGetName(box), "_Body2");
  EXPECT_EQ(VyrBodyInputElementAttribute::GetInputElementAttribute(box), nullptr);

  // A vertex that stands on a border edge of a sheet, and one inside it.
  VyrBody* const sheet = Keep(MakeSheet(*factory_, {0, 0, 0}, {9, 0, 0}, {0, 8, 0}));
  // Neither vertex is given a point, so the answers below rest on the links alone: a support that
  // is a border edge against one that is the face.
  VyrVertex *const onBorder = Keep(wire->CreateVertex()), *const inside = Keep(wire->CreateVertex());
  onBorder->GetLyingLinks().Add({.support = VyrCellsOf<VyrEdge>(sheet)[1]});
  inside->GetLyingLinks().Add({.support = VyrCellsOf<VyrFace>(sheet)[1]});
  EXPECT_TRUE(onBorder->IsOnBorderOfSupport());
  EXPECT_FALSE(inside->IsOnBorderOfSupport());

  // Starts at the opposite corner and runs backwards, yet covers the same 9 by 8 rectangle, so
  // neither the origin nor the directions may matter.
  VyrBody* const twin = Keep(MakeSheet(*factory_, {9, 8, 0}, {-9, 0, 0}, {0, -8, 0}));
  VyrBody* const smaller = Keep(MakeSheet(*factory_, {0, 0, 0}, {9, 0, 0}, {0, 7, 0}));
  const auto isLike = [&](VyrBody* other) {
    return VyrqmoJournalUtil::AreGeometricalyEqual(VyrCellsOf<VyrFace>(sheet)[1], VyrCellsOf<VyrFace>(other)[1],
                                                   factory_, level_);
  };
  EXPECT_TRUE(isLike(twin));
  EXPECT_FALSE(isLike(smaller));
}

TEST_F(Services, TheChecksOfABodyCanBeRelaxed) {
  VyrBody* const body = Keep(MakeSheet(*factory_, {0, 0, 0}, {9, 0, 0}, {0, 8, 0}));
  // The edges' own points are not among those of their common vertex any more.
  VyrCellsOf<VyrVertex>(body)[1]->SetPoint(factory_->CreateMacroPoint({factory_->CreateCartesianPoint({0, 0, 0})}));
  EXPECT_THROW(body->Freeze(), VyrError);
  // A freeze that fails leaves the body open, so it can be tried again.
  EXPECT_FALSE(body->IsFrozen());
  // Takes effect by being alive: the same body, still with the foreign point, now passes.
  const VyrKroCheckBehavior light(3);
  body->Freeze();
  EXPECT_TRUE(body->IsFrozen());
}

TEST_F(Services, BodiesComeBackFromRecordsAsFarAsTheyAreThere) {
  VyrBody* const box = MakeBox(*factory_, {0, 0, 0}, 3, 4, 5);
  VyrGeometry* point = Keep(factory_->CreateCartesianPoint({1, 2, 3}));
  VyrKroStream stream;
  stream.WriteGeometryW8(&point, 1);
  stream.WriteGeometry({nullptr, box});
  // With the box gone, reading has to build a new one; it can't find the old one in the factory.
  factory_->Remove(box);
  // Pairs of the count asked for and the bodies expected. The record holds two entries, null and
  // the box, so a count beyond that gives just these two, and a negative one gives none.
  for (const auto& [count, expected] : {std::pair(-1, 0), std::pair(1, 1), std::pair(2, 2), std::pair(1000000, 2)}) {
    stream.Rewind();
    VyrListPtrVyrBody noBody, bodies;
    stream.ReadGeometry(1, noBody);
    // The record holds a point, which is no body: its slot is filled with null, and the stream
    // still moves on to the next record.
    EXPECT_EQ(noBody[1], nullptr);
    EXPECT_TRUE(stream.ReadGeometry(count, bodies));
    EXPECT_EQ(bodies.Size(), expected);
    // Holds for the empty list as well, where an index past the end reads as null.
    EXPECT_EQ(bodies[1], nullptr);
    if (expected == 2) {
      EXPECT_NEAR(MeasureVolume(bodies[2]), 60, 1e-9);
    }
  }
}

TEST_F(Services, CellsComeBackFromRecordsByTheirTags) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 3, 4, 5));
  const VyrListPtrVyrCell edges = VyrCellsOf<VyrEdge>(box);
  VyrKroStream stream;
  VyrqmoBodyUtil::StreamBody(stream, box);
  VyrqmoBodyUtil::StreamCell(stream, nullptr);
  // Written twice because it is read back twice, once as cells and once as edges. Records have to
  // be read in the order in which they were written.
  for (int i = 0; i < 2; ++i) VyrqmoBodyUtil::StreamCellList(stream, edges);
  stream.WriteLong(1000000000);  // a damaged count
  stream.Rewind();
  // The box still lives in the factory, so its tag leads back to the same object and not to a
  // copy.
  EXPECT_EQ(VyrqmoBodyUtil::UnStreamBody(stream, factory_), box);
  EXPECT_EQ(VyrqmoBodyUtil::UnStreamCell(stream, factory_), nullptr);
  VyrListPtrVyrCell read;
  VyrqmoBodyUtil::UnStreamCellList(stream, factory_, read);
  EXPECT_EQ(read, edges);
  VyrListPtrVyrEdge again;
  VyrqmoEdgeUtil::UnStreamEdgeList(stream, factory_, again);
  EXPECT_EQ(again, edges);
  VyrListPtrVyrFace none;
  VyrqmoFaceUtil::UnStreamFaceList(stream, factory_, none);
  // No cells follow the count, so the list stays empty.
  EXPECT_EQ(none.Size(), 0);

  std::ostringstream text;
  VyrKroOutput out(text);
  VyrqmoUtilDebug::DumpList(out, edges, "Edges");
  // Searching backwards from position 0 can match at the very start only. The text is compared up
  // to the tag, whose number is not fixed.
  EXPECT_EQ(text.str().rfind("Edges 12: VyrEdge#", 0), 0u);
}

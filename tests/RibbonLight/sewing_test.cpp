// Bands of faces are sewn into solids, as chamfers are: what they cut off goes, and the solid stays closed.
#include <functional>

#include "BodiesFromCells.h"
#include "BodyMeasures.h"
#include "BoundingOfDomain.h"
#include "CellsTest.h"
#include "Cutting.h"
#include "PatchBody.h"
#include "SmallRib.h"
#include "TestBodies.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrLoop.h"
#include "VyrLoopExtension.h"
#include "VyrNurbsCurve.h"
#include "VyrPNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrRibTopOp.h"
#include "VyrScratch.h"
#include "VyrSewing.h"
#include "VyrSewingCompl.h"
#include "VyrSewingOpt.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrSphere.h"
#include "VyrSurface.h"
#include "VyrTopLayDownWiresOnShell.h"
#include "VyrTopologicalOperator.h"

namespace {
// Copies the source into the body and returns the first shell of the copy. The copy arrives as the
// domain after those counted before. A solid should go into an empty body, because its shell is
// looked up among those of the whole body and the first one is taken; a band, being a shell
// itself, may join others.
VyrShell* CopyInto(VyrBody* body, VyrBody* source, bool isFull) {
  const int before = body->GetNbDomains();
  const std::unique_ptr<VyrSmartBodyDuplicator> copier(body->CreateSmartDuplicator(source, nullptr));
  copier->SetFullDuplication(isFull);
  copier->Run();
  VyrListPtrVyrDomain shells;
  body->GetDomain(before + 1)->GetDimension() == 3 ? body->GetAllDomains(shells, 2, 2)
                                                   : shells.Append(body->GetDomain(before + 1));
  return static_cast<VyrShell*>(shells[1]);
}

class SkinRibbon : public VyrRibTopOp {
public:
  // The initial shell is looked up here, before a derived class adds its skin to the same body.
  // Once the skin is in, the body holds two shells and the lookup could no longer tell which one
  // is meant.
  SkinRibbon(VyrSoftwareConfiguration* level, VyrKroJournalList* journal, VyrBody* body, int side)
      : VyrRibTopOp(level, journal, body), side_(side), initial_(ShellOf(body)) {
    SetNoTrim(false);
    // Called while the skin is not yet in the body, so the domains registered are those of the
    // solid.
    AddDomainsToKeep();
  }
  void CreateRibbon() override {
    // Both shells must already be in the body. The last flag before the null arguments follows the
    // list of faces to remove, so an empty list asks for no removal.
    Sewing(skin_, initial_, side_, nullptr, &complements_[0], &complements_[1], &facesToRemove, false, false, false,
           false, false, false, false, false, facesToRemove.Size() > 0, nullptr, nullptr, nullptr, nullptr, nullptr);
  }

  using VyrRibTopOp::trackedEdges_;
  // To be filled between construction and Run, with faces of the working copy and not of the
  // original solid.
  VyrListPtrVyrFace facesToRemove;

protected:
  // Either 1 or -1, which chooses the part of the solid that stays. The value 0 makes the operator
  // fail with an internal error.
  int side_;
  // The skin is null until a derived class sets it: a band does so in its constructor, a section
  // while computing. It must be there before CreateRibbon.
  VyrShell *skin_ = nullptr, *initial_;
  // Faces that must grow to meet the skin are entered here while computing. Both remain empty when
  // the skin's border lies wholly on the initial shell.
  VyrSewingCompl complements_[2];
};

// Its skin is one face on the surface of a section, inside a rib that goes round the solid.
class SectionRibbon : public SkinRibbon {
public:
  // The rib and the cutter are held by reference and pointer, so they must outlive the ribbon. The
  // rib must have been grown on the same body.
  SectionRibbon(VyrSoftwareConfiguration* level, VyrKroJournalList* journal, VyrBody* body, VyrTopRib& rib,
                VyrSurface* cutter)
      : SkinRibbon(level, journal, body, 1), rib_(rib), cutter_(cutter) {}
  // Turns the tracks of the rib into the border of one new face. Each solution from start to end,
  // both included, gives one edge, in the order of the rib. The edges close the loop only if the
  // rib itself is closed, which the tests assert before they come here.
  void ComputeRibbon() override {
    // Solutions that were not taken must cut nothing.
    rib_.RemoveUnusedNuplets(0, true, true);
    for (const int direction : {1, -1}) rib_.RemoveLastSolNuplet(direction);
    VyrFace* const face = body_->CreateFace(cutter_);
    VyrLoop* const loop = body_->CreateLoop(1);
    face->AddDomain(loop);
    for (int i = rib_.GetStartOfRib(); i <= rib_.GetEndOfRib(); ++i) {
      int sense = 1;
      auto* const edge = static_cast<VyrEdge*>(rib_.GetNuplet(i)->GetTrack(1, &sense));
      // GetTrack tells through sense how the edge runs along the rib. The edge's curve already has
      // a description on the cutter, which the loop takes, so edge and new face agree without
      // another projection.
      loop->AddCell(edge, static_cast<short>(sense), 0, edge->GetCurve()->GetPCurve(cutter_));
    }
    skin_ = body_->CreateShell();
    skin_->AddCell(face);
    // The finished skin becomes a domain of the body beside the solid's shell, which is where the
    // sewing expects both.
    body_->AddDomain(skin_);
  }

private:
  VyrTopRib& rib_;
  VyrSurface* cutter_;
};

// Its faces are given. It declares where they cut the initial shell, as ribs do.
class BandRibbon : public SkinRibbon {
public:
  // The base constructor runs first and notes the solid's shell; then the band is copied in. The
  // band given by the test stays as it was, and it can serve for another run.
  BandRibbon(VyrSoftwareConfiguration* level, VyrKroJournalList* journal, VyrBody* body, VyrBody* band, int side)
      : SkinRibbon(level, journal, body, side) {
    skin_ = CopyInto(body, band, true);
  }
  bool isExtendedTwice = false;  // beside a face that grows there are two complementary faces
  bool isBlend = false;
  bool tellsFaces = false;  // what runs along a border cuts it for each face beside

  VyrBlendTopOp* GetAsBlendTopOp() override { return isBlend ? reinterpret_cast<VyrBlendTopOp*>(this) : nullptr; }

  // Finds out where the skin meets the solid. The border edges of the skin are laid down as wires
  // on the initial shell, and each one is then declared to the topological operator together with
  // the cells on which its image came to lie. The sewing relies on these records, so this has to
  // run before CreateRibbon.
  void ComputeRibbon() override {
    BoundingOfDomain border(skin_);
    border.Run();
    VyrListPtrVyrCell cells;
    border.GetCells(cells);
    VyrListPtrVyrEdge edges;
    // The border of a shell consists of edges, which makes the cast valid.
    for (VyrCell* const cell : cells) edges.Append(static_cast<VyrEdge*>(cell));
    VyrTopData data(GetSoftwareConfiguration());
    const VyrScratch<VyrBody> wires(GetFactory(), CreateBodyFromEdges(GetFactory(), edges));
    VyrTopLayDownWiresOnShell lay(GetFactory(), &data, nullptr, wires.Get(), body_);
    // The body also holds the skin, on which its own border would lie perfectly. Limiting the
    // search to the initial shell keeps the wires off it.
    lay.SetDomainSupport(initial_);
    lay.SetFreezeMode(0);
    lay.Run();
    const VyrScratch<VyrBody> laid(GetFactory(), lay.GetResult());
    // Without a result of the laying, nothing is declared. Edges are numbered from 1.
    for (int i = 1; laid.Get() && i <= edges.Size(); ++i) Declare(*edges[i], laid.Get());
  }

private:
  // Looks for the image of an edge among the laid ones and records what it cuts: a border edge, a
  // face, or a face that first has to grow. The laid body must contain at least one edge, since
  // the nearest is read without a further check.
  void Declare(VyrEdge& edge, VyrBody* laid) {
    const VyrMathPoint middle = edge.GetRepresentativePoint();
    const auto getDistance = [&](const VyrEdge* other) { return other->GetRepresentativePoint().DistanceTo(middle); };
    const VyrListPtrVyrEdge edges = CellsOf<VyrEdge>(laid);
    VyrEdge* const image = *std::min_element(edges.begin(), edges.end(), [&](const VyrEdge* a, const VyrEdge* b) {
      return getDistance(a) < getDistance(b);
    });
    // An image further off than 0.01 belongs to another edge. Take the L-shaped profile with a
    // band from (4, 0, 6) to (6, 0, 4): the middle of that edge, (5, 0, 5), is in the open notch,
    // so it has no image and the end face must grow.
    if (getDistance(image) > 0.01) return DeclareBeyond(edge);
    VyrTopologicalOperator& op = *GetVyrTopologicalOperator();
    VyrListPtrVyrCell supports;
    VyrTopologicalOperator::GetAllCellSupports(image, supports);
    for (VyrCell* const support : supports) {
      if (support->GetDimension() == 1) {
        auto* const border = static_cast<VyrEdge*>(support);
        // One record for the border without a face. When faces are told, the loop below writes one
        // for each adjoining face instead, so the same cut is not declared twice.
        if (!tellsFaces) op.SetCutting(nullptr, nullptr, border, 2, &edge, nullptr, nullptr, nullptr, nullptr);
        for (VyrFace* const face : CellsOf<VyrFace>(initial_)) {
          // The side is 0 for a face that the border does not bound, and such faces get no record.
          const short side = tellsFaces ? border->GetSideInFace(face) : 0;
          if (side) op.SetCutting(initial_, face, border, side, &edge, nullptr, nullptr, nullptr, nullptr);
        }
      }
      if (support->GetDimension() != 2) continue;
      auto* const face = static_cast<VyrFace*>(support);
      VyrPCurve* const pcurve = image->GetCurve()->GetPCurve(face->GetSurface());
      // The skin's edge receives the image's curve on the cut face before the cut is declared, so
      // that both are described on the same surface.
      edge.TakeMember(reinterpret_cast<VyrCurve*>(pcurve));
      op.SetCutting(face, &edge, pcurve);
    }
    // The ends follow once the edge itself is declared. Edges beside the solid return earlier and
    // declare no ends.
    DeclareEnds(edge, laid);
  }
  // The edge runs beside a flat face, which shall grow up to it. Both records may name one face.
  void DeclareBeyond(VyrEdge& edge) {
    VyrMathBox box;
    edge.GetBoundingBox(box);
    // Takes the first face whose surface passes through both ends and stops there. An edge that
    // fits no surface is left undeclared. For flat faces and straight edges two ends are enough:
    // what lies between them is in the plane too.
    for (VyrFace* const face : CellsOf<VyrFace>(initial_)) {
      VyrSurface* const surface = face->GetSurface();
      // Goes from the point to parameters and back. A point on the surface returns to itself
      // within 1e-6. The borders of the face do not matter, because the edge is expected to lie
      // outside them.
      const auto isThere = [&](const VyrVertex* end) {
        VyrSurParam at;
        surface->GetParam(end->GetMathPoint(), at);
        return surface->EvalPoint(at).DistanceTo(end->GetMathPoint()) < 1e-6;
      };
      if (!isThere(edge.GetStartVertex()) || !isThere(edge.GetEndVertex())) continue;
      VyrSurLimits limits, outer;
      // Both ranges are counted from the face's own limits: a face from 0 to 10 gets -5 to 15 for
      // the first and -8 to 18 for the second. Without this option the limits keep their initial
      // state.
      if (isExtendedTwice) {
        double lowU, lowV, highU, highV;
        face->GetParamLimits(limits);
        limits.GetExtremities(lowU, lowV, highU, highV);
        limits.SetExtremities(lowU - 5, lowV - 5, highU + 5, highV + 5, surface);
        outer.SetExtremities(lowU - 8, lowV - 8, highU + 8, highV + 8, surface);
      }
      VyrLoop* const loop = face->GetDomain(face->GetNbDomains());  // a hole, if there is one
      // A result of 0 means that this loop has no extension yet. Reusing a known one lets several
      // edges beside the same face cut a single complementary face.
      const int known = LocateLoopExtension(face, loop);
      VyrLoopExtension& extension = *GetLoopExtension(known ? known : CreateLoopExtension(face, loop, false, limits));
      const unsigned char upwards[] = {0, 0, 0, 1};
      if (isExtendedTwice) extension.AddSupplementaryFace(upwards, limits, outer, limits.GetLow());
      VyrSurParam start, end;
      surface->GetParam(edge.GetStartVertex()->GetMathPoint(), start);
      surface->GetParam(edge.GetEndVertex()->GetMathPoint(), end);
      // A straight line between the two parameter points describes the edge correctly only because
      // the edge is straight and the surface a plane.
      VyrPLine* const pcurve = GetFactory()->CreatePLine(surface, start, end);
      edge.TakeMember(pcurve);
      GetVyrTopologicalOperator()->SetCutting(extension.GetComplementaryFace(1), &edge, pcurve);
      // Takes the two records in turn. The band in a notch has one such edge at y = 0 and one at y
      // = 10, so they go to the first and the second record; a third would go to the first again.
      complements_[nbBeyond_++ % 2].AddComplFace(extension, 1, &edge, 2);
      return;
    }
  }
  // Declares both ends of an edge on whatever carries them. A corner shared by two edges comes by
  // once for each of them. The laid body must have a vertex at the end's position.
  void DeclareEnds(VyrEdge& edge, VyrBody* laid) {
    VyrTopologicalOperator& op = *GetVyrTopologicalOperator();
    for (VyrVertex* const end : {edge.GetStartVertex(), edge.GetEndVertex()}) {
      VyrListPtrVyrCell carriers;
      VyrTopologicalOperator::GetAllCellSupports(CellAt<VyrVertex>(laid, end->GetMathPoint()), carriers);
      for (VyrCell* const carrier : carriers) {
        // An end that falls on a vertex of the solid is tied to that vertex. One inside a border
        // edge cuts it at a point.
        if (carrier->GetDimension() == 0) op.SetCutting(nullptr, static_cast<VyrVertex*>(carrier), end);
        if (carrier->GetDimension() != 1) continue;
        auto* const border = static_cast<VyrEdge*>(carrier);
        VyrEdgeCurve* const curve = border->GetCurve();
        VyrCrvParam at;
        // The position is turned into a parameter of the border's own curve, and the new point is
        // made from that, so it lies on the curve exactly.
        curve->GetParam(end->GetMathPoint(), at);
        op.SetCutting(nullptr, border, 2, end, GetFactory()->CreatePointOnEdgeCurve(curve, curve, at), &edge);
      }
    }
  }

  // Counts the edges declared beside the solid, over the whole life of the ribbon.
  int nbBeyond_ = 0;
};

// It finds out late that an edge does not cut a face that grows.
class RueingRibbon : public BandRibbon {
public:
  using BandRibbon::BandRibbon;
  // Adds an edge that cuts nothing to the first record and takes it back, once by each of the two
  // ways, then sews as usual. It works on extension number 1, so the band must have an edge beside
  // the solid, or there would be none to use.
  void CreateRibbon() override {
    VyrSewingCompl& complement = complements_[0];
    const int count = complement.GetNbCompl();
    VyrEdge* const wrong = CellsOf<VyrEdge>(initial_)[1];
    for (const bool isByExtension : {false, true}) {
      complement.AddComplFace(*GetLoopExtension(1), 1, wrong, 1);
      EXPECT_TRUE(complement.IsSharedByCuttingEdges(wrong));
      VyrListPtrVyrEdge edges{wrong};
      // The two ways answer differently. Removing an edge from its extension says whether the face
      // has lost its last cutter, and here the band's own edge still cuts it. Removing edges that
      // are shared once says that something was removed.
      if (isByExtension) {
        EXPECT_FALSE(complement.RemoveEdge(wrong, *GetLoopExtension(1), 1)) << "others cut the face";
      } else {
        EXPECT_TRUE(complement.RemoveCuttingEdgesIfSharedOnce(&edges));
      }
      EXPECT_FALSE(complement.IsSharedByCuttingEdges(&edges));
      // After each pass the record must be as long as before, or the sewing would go on with a
      // face that nobody asked for.
      EXPECT_EQ(complement.GetNbCompl(), count);
    }
    BandRibbon::CreateRibbon();
  }
};

// The owner prepares the sewing, and may say that it is a draft.
class PreparedRibbon : public BandRibbon {
public:
  using BandRibbon::BandRibbon;
  // Must be set before Run: it is called without a test, and an empty std::function throws. It
  // receives the shells of the working body, not those of the test's own band.
  std::function<void(VyrSewing&, VyrShell* skin, VyrShell* initial)> prepare;
  bool isDraft = false;

  VyrDraft* GetAsDraft() override { return isDraft ? reinterpret_cast<VyrDraft*>(this) : nullptr; }
  // Builds its own sewing, so the test can change its settings between construction and Run. The
  // lists of complementary faces and of faces to remove are not passed on here, so they have no
  // effect in this class.
  void CreateRibbon() override {
    VyrSewing sewing(skin_, initial_, body_, body_, GetSoftwareConfiguration(), GetJournal());
    prepare(sewing, skin_, initial_);
    sewing.Run(side_, this);
    // The skin served as input and would otherwise remain as a second domain beside the result.
    body_->RemoveDomain(skin_, 1);
  }
};

// Sewn with all that an owner may ask for. It answers as a blend and as a draft do.
class CheckedRibbon : public BandRibbon {
public:
  using BandRibbon::BandRibbon;
  VyrBlendTopOp* GetAsBlendTopOp() override { return reinterpret_cast<VyrBlendTopOp*>(this); }
  VyrDraft* GetAsDraft() override { return reinterpret_cast<VyrDraft*>(this); }
  // Switches on the optional checks and reports together, to show that they do not disturb a
  // sewing that is otherwise the usual one. Like the prepared ribbon it passes on neither
  // complementary faces nor faces to remove.
  void CreateRibbon() override {
    VyrSewing sewing(skin_, initial_, body_, body_, GetSoftwareConfiguration(), GetJournal());
    VyrSewingOpt options;
    options.SetAngleTypeForAddRemCase(2);
    sewing.SetOptions(&options);
    // Options can be given to a sewing once. The second call must throw, and the test then goes on
    // with the first ones.
    EXPECT_THROW(sewing.SetOptions(&options), VyrTopOpIntError);
    sewing.SetEdgeReporting(GetJournal());
    sewing._CheckSplittingEdges = true;
    sewing.ActivateSplitEdgesForConvexityChange();
    sewing.AddListOfEdgeToCleanAndDisconnect(CellsOf<VyrEdge>(skin_));
    sewing.SetAlignMode();
    sewing.Run(side_, this);
    body_->RemoveDomain(skin_, 1);
  }
};
}  // namespace

// The usual course of a test: build a solid and a band, copy the solid with a fresh journal, run a
// ribbon on the copy, then let Check compare the result with the untouched solid. Expected volumes
// and areas are worked out by hand from the corners.
class Sewings : public SectionRibTest {
protected:
  using Corners = std::vector<VyrMathPoint>;

  // Through the corners; the normal sees them run round to the left. Further loops are holes.
  void AddFlatFace(PatchBody& parts, const std::vector<Corners>& loops) {
    // The first three corners span the plane, so they must not lie in one line, and their turn
    // decides where the normal points. (0, 0, 10), (10, 0, 10), (10, 10, 10) gives a face that
    // looks up; a hole in it has to run the other way round.
    VyrPlane* const plane = factory_->CreatePlane(loops[0][0], loops[0][1], loops[0][2]);
    std::vector<PatchBody::Loop> borders;
    for (const Corners& corners : loops) {
      std::vector<VyrSurParam> places(corners.size());
      for (std::size_t i = 0; i < corners.size(); ++i) plane->GetParam(corners[i], places[i]);
      borders.push_back(parts.MakePolygon(plane, places));
    }
    parts.AddFace(plane, borders);
  }
  // Each list of corners becomes one face without holes. The result is a shell that may be open.
  VyrBody* MakeBand(const std::vector<Corners>& faces) {
    PatchBody parts(*factory_);
    for (const Corners& corners : faces) AddFlatFace(parts, {corners});
    return Keep(parts.MakeShell());
  }
  // A ring around the cylinder's upper edge, from one angle on.
  VyrBody* MakeRing(double start, int count) {
    // The axis points down, so y is reversed to keep the system right-handed. The cone has radius
    // 5 at z = 9 and opens at 45 degrees; going back by the root of 2 along its side gives radius
    // 4 at z = 10. The ring thus cuts 1 off both the top and the wall. The start angle turns its
    // seam.
    const VyrMathVector x(std::cos(start), std::sin(start), 0), y(std::sin(start), -std::cos(start), 0);
    const VyrMathAxis down({0, 0, 9}, x, y, {0, 0, -1});
    PatchBody parts(*factory_);
    parts.AddPatches(factory_->CreateCone(down, 5, VyrPI / 4, 0, Vyr2PI, -std::sqrt(2), 0), count, 1);
    return Keep(parts.MakeShell());
  }
  // Three edges of the cube rounded with radius 2, and a ball where they meet, all tangent to the cube.
  VyrBody* MakeRounding() {
    const VyrMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
    PatchBody parts(*factory_);
    // Each axis runs 2 inside two faces of the cube and ends at (8, 8, 8), where the ball has its
    // centre. With radius 2 the surfaces just touch the planes at 10. The order of the directions
    // goes round in a cycle, which keeps each system right-handed.
    for (const auto& [origin, first, second, along] : {std::tuple(VyrMathPoint(8, 8, 0), x, y, z),
                                                       {VyrMathPoint(0, 8, 8), y, z, x},
                                                       {VyrMathPoint(8, 0, 8), z, x, y}}) {
      parts.AddPatches(factory_->CreateCylinder(VyrMathAxis(origin, first, second, along), 2, 0, VyrPIBY2, 0, 8), 1, 1);
    }
    parts.AddPatches(factory_->CreateSphere(VyrMathAxis({8, 8, 8}, x, y, z), 2, 0, VyrPIBY2, 0, VyrPIBY2), 1, 1);
    return Keep(parts.MakeShell());
  }
  // A cube of 10 with a square hole from above, 6 wide and deep.
  VyrBody* MakePocket() {
    PatchBody parts(*factory_);
    AddFlatFace(parts, {{{0, 0, 10}, {10, 0, 10}, {10, 10, 10}, {0, 10, 10}},
                        {{2, 2, 10}, {2, 8, 10}, {8, 8, 10}, {8, 2, 10}}});
    AddFlatFace(parts, {{{0, 0, 0}, {0, 10, 0}, {10, 10, 0}, {10, 0, 0}}});
    AddFlatFace(parts, {{{2, 2, 4}, {8, 2, 4}, {8, 8, 4}, {2, 8, 4}}});
    // The first corner is repeated at the end, so that i + 1 needs no wrap. The inner corners run
    // the opposite way, which makes the walls of the hole look into the hole, away from the
    // material.
    const VyrMathPoint outer[] = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {0, 0, 0}};
    const VyrMathPoint inner[] = {{2, 2, 4}, {2, 8, 4}, {8, 8, 4}, {8, 2, 4}, {2, 2, 4}};
    for (int i = 0; i < 4; ++i) {
      const VyrMathVector up(0, 0, 10), upInside(0, 0, 6);
      AddFlatFace(parts, {{outer[i], outer[i + 1], outer[i + 1] + up, outer[i] + up}});
      AddFlatFace(parts, {{inner[i], inner[i + 1], inner[i + 1] + upInside, inner[i] + upInside}});
    }
    return Keep(parts.MakeSolid());
  }

  // A block, 10 by 10 wide, under a wave that runs along y, and the band that cuts off its edge over y = 0, 2 high and
  // deep.
  std::pair<VyrBody*, VyrBody*> MakeWave() {
    // A cubic with four poles and full multiplicity at both ends: one arc that starts at the first
    // pole and ends at the last. The wave therefore begins at height 10 and ends at height 9.
    const VyrRawColldouble knots{0, 10};
    const VyrRawCollint multiplicities{4, 4};
    const std::vector<VyrMathPoint> poles{{0, 0, 10}, {3, 0, 14}, {7, 0, 5}, {10, 0, 9}};
    // Moves the poles along y and draws the curve in a given direction. The roof runs 10 along y.
    // The band starts on the roof at y = 2 and goes 2 times the root of 2 diagonally, so it ends
    // at y = 0 and 2 below the wave.
    const auto sweep = [&](double y, const VyrMathVector& way, double length) {
      std::vector<VyrMathPoint> moved;
      for (const VyrMathPoint& pole : poles) moved.push_back(pole + VyrMathVector(0, y, 0));
      return factory_->CreateExtrusionSurface(factory_->CreateNurbsCurve(3, knots, multiplicities, moved),
                                              VyrMathDirection(way), 0, length);
    };
    PatchBody parts(*factory_);
    parts.AddPatches(sweep(0, {0, 1, 0}, 10), 1, 1);
    AddFlatFace(parts, {{{0, 0, 0}, {0, 10, 0}, {10, 10, 0}, {10, 0, 0}}});
    AddFlatFace(parts, {{{0, 0, 0}, {0, 0, 10}, {0, 10, 10}, {0, 10, 0}}});
    AddFlatFace(parts, {{{10, 0, 0}, {10, 10, 0}, {10, 10, 9}, {10, 0, 9}}});
    for (const double y : {0.0, 10.0}) {
      const VyrMathVector x(1, 0, 0), z(0, 0, 1);
      // The two walls swap their plane directions so that each normal points out of the block: x
      // and z give -y for the wall at y = 0, z and x give +y for the one at y = 10.
      VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane({0, y, 0}, y ? z : x, y ? x : z));
      const auto place = [&](const VyrMathPoint& point) {
        VyrSurParam at;
        plane->GetParam(point + VyrMathVector(0, y, 0), at);
        return at;
      };
      // The poles are carried over into plane parameters. With the same knots, these poles give
      // the same curve on the plane as on the roof, so the faces share their upper edge.
      std::vector<VyrSurParam> wave;
      for (const VyrMathPoint& pole : poles) wave.push_back(place(pole));
      const VyrSurParam left = place({0, 0, 0}), right = place({10, 0, 0});
      // Each line is drawn once in a fixed direction, and the sign tells whether the loop follows
      // it. At y = 0 the loop goes right along the floor, up, back along the wave and down. At y =
      // 10 it goes the opposite way, starting with the wave.
      PatchBody::Side top{factory_->CreatePNurbsCurve(plane, 3, knots, multiplicities, wave), y ? short(1) : short(-1)};
      PatchBody::Side floor{factory_->CreatePLine(plane, left, right), y ? short(-1) : short(1)};
      PatchBody::Side rise{factory_->CreatePLine(plane, right, wave.back()), y ? short(-1) : short(1)};
      PatchBody::Side fall{factory_->CreatePLine(plane, wave.front(), left), y ? short(-1) : short(1)};
      parts.AddFace(plane, {y ? PatchBody::Loop{top, rise, floor, fall} : PatchBody::Loop{floor, rise, top, fall}});
    }
    PatchBody band(*factory_);
    band.AddPatches(sweep(2, {0, -1, -1}, 2 * std::sqrt(2)), 1, 1);
    return {Keep(parts.MakeSolid()), Keep(band.MakeShell())};
  }

  // A cube of 10 with a square hole right through, 6 wide.
  VyrBody* MakeTunnel() {
    PatchBody parts(*factory_);
    const Corners top{{0, 0, 10}, {10, 0, 10}, {10, 10, 10}, {0, 10, 10}};
    const VyrMathVector down(0, 0, -10);
    AddFlatFace(parts, {top, hole_});
    // The reversed order makes the lower face look down. The hole is turned in the same way and so
    // remains a hole.
    const auto turn = [&](const Corners& corners) {
      Corners turned;
      for (std::size_t i = corners.size(); i-- > 0;) turned.push_back(corners[i] + down);
      return turned;
    };
    AddFlatFace(parts, {turn(top), turn(hole_)});
    for (const Corners& corners : {top, hole_}) {
      // One rule serves both loops: since the hole runs opposite to the outer border, its walls
      // come out looking into the hole.
      for (int i = 0; i < 4; ++i) {
        const VyrMathPoint &from = corners[i], &to = corners[(i + 1) % 4];
        AddFlatFace(parts, {{from, from + down, to + down, to}});
      }
    }
    return Keep(parts.MakeSolid());
  }
  // A profile in the plane y = 0, 10 deep.
  VyrBody* MakeProfile(const Corners& profile) {
    // The corners must run so that the first face looks towards -y, as (0, 0, 0), (10, 0, 0), (10,
    // 0, 4) do. The back is the same outline reversed and shifted by 10. The first three and the
    // last three corners must not lie in line, since they span the planes.
    const VyrMathVector deep(0, 10, 0);
    PatchBody parts(*factory_);
    AddFlatFace(parts, {profile});
    Corners back;
    for (std::size_t i = profile.size(); i-- > 0;) back.push_back(profile[i] + deep);
    AddFlatFace(parts, {back});
    for (std::size_t i = 0; i < profile.size(); ++i) {
      const VyrMathPoint &from = profile[i], &to = profile[(i + 1) % profile.size()];
      AddFlatFace(parts, {{from, from + deep, to + deep, to}});
    }
    return Keep(parts.MakeSolid());
  }

  // Copies, sews and checks in one go, and leaves the result in the working body. The volume is
  // taken before the run, so that Check can notice a change to the input. Errors of the ribbon
  // pass through to the caller, in which case Check is not reached.
  VyrBody* Sew(VyrBody* solid, VyrBody* band, int side = 1) {
    const double volume = MeasureVolume(solid);
    VyrBody* const body = CopyToWorkOn(solid);
    BandRibbon(level_, journal_.get(), body, band, side).Run(1);
    Check(solid, volume, body);
    return body;
  }
  VyrBody* CopyToWorkOn(VyrBody* solid) {
    // Each working copy gets a new journal, so journal_.get() must be asked after this call. The
    // copy is not a full one: Check recognises faces by the identity of their surface, which needs
    // the copy to share surfaces with the solid.
    journal_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
    VyrBody* const body = Keep(factory_->CreateBody());
    CopyInto(body, solid, false);
    return body;
  }
  // Looks at the journal in both directions. What an input face has become must be in the result,
  // and a result face on a surface of the input must lead back to an input face on that surface.
  // The caller measures the volume, at best before the ribbon runs.
  void Check(VyrBody* solid, double volume, VyrBody* body) {
    EXPECT_EQ(FindFaults(body), "");
    EXPECT_EQ(MeasureVolume(solid), volume) << "the input has changed";
    EXPECT_EQ(FindFaults(solid), "");
    for (VyrFace* const face : CellsOf<VyrFace>(solid)) {
      VyrListPtrVyrGeometry lasts;
      journal_->FindLasts(face, lasts);
      // A face that has gone may have no successor, and then there is nothing to check.
      for (VyrGeometry* const last : lasts) {
        EXPECT_TRUE(static_cast<VyrCell*>(last)->IsIn(body)) << "a face is lost on its way";
      }
    }
    const VyrListPtrVyrFace faces = CellsOf<VyrFace>(solid);
    for (VyrFace* const face : CellsOf<VyrFace>(body)) {
      const auto isOrigin = [&](const VyrFace* origin) { return origin->GetSurface() == face->GetSurface(); };
      const auto origin = std::find_if(faces.begin(), faces.end(), isOrigin);
      if (origin == faces.end()) continue;  // of the skin
      VyrListPtrVyrGeometry firsts;
      journal_->FindFirsts(face, firsts);
      EXPECT_TRUE(firsts.Size() && std::any_of(firsts.begin(), firsts.end(),
                                               [&](VyrGeometry* first) {
                                                 // The search comes first on purpose: only an object
                                                 // found among the input faces is then treated as a
                                                 // face and asked for its surface.
                                                 return faces.Locate(static_cast<VyrFace*>(first)) &&
                                                        isOrigin(static_cast<VyrFace*>(first));
                                               }))
          << "a face comes from nowhere";
    }
    // Neither the skin nor a cut-off piece may remain beside the result.
    EXPECT_EQ(body->GetNbDomains(), 1);
  }

  // Of the cells that the error shows.
  double GetShownArea(const VyrError& error) {
    // Wires add no area, so an error that shows edges alone gives 0, as does one without
    // diagnoses.
    double area = 0;
    VyrListPtr<VyrKroDiagnosis> diagnoses;
    error.GetDiagnosisList(diagnoses, 1);
    for (const VyrKroDiagnosis* const diagnosis : diagnoses) {
      VyrListPtrVyrBody located, others;
      diagnosis->GetLocation(located, others);
      for (VyrBody* const body : located) area += MeasureArea(Keep(body));
    }
    return area;
  }

  // Runs clockwise seen from above, as a hole in the upper face must. Tests that build a band on
  // this hole reverse the corners to get faces that look up.
  const Corners hole_{{2, 2, 10}, {2, 8, 10}, {8, 8, 10}, {8, 2, 10}};
  VyrRef<VyrKroJournalList> journal_;
};

// The second one finds nothing left of the first, and tracked edges have become what is left of them.
TEST_F(Sewings, FollowOneAnotherInOneBody) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const right = MakeBand({{{8, 0, 10}, {10, 0, 8}, {10, 10, 8}, {8, 10, 10}}});
  VyrBody* const left = MakeBand({{{0, 0, 8}, {2, 0, 10}, {2, 10, 10}, {0, 10, 8}}});
  for (const bool sharesShells : {false, true}) {
    VyrBody* body = CopyToWorkOn(box);
    if (sharesShells) {
      body = Keep(factory_->CreateBody());
      // Here the working body holds the box's own domain instead of a copy. The box must stay
      // unchanged all the same, which Check confirms at the end.
      body->AddDomain(box->GetDomain(1));
    }
    BandRibbon first(level_, journal_.get(), body, right, 1);
    first.SetNoTrim(true);  // only what is to be kept stays
    // The upper edge at y = 0 is 10 long. The first band takes 2 from its right end and leaves 8,
    // whose middle is at x = 4. The second takes 2 from the left and leaves 6.
    first.trackedEdges_.emplace_back(CellAt<VyrEdge>(body, {5, 0, 10}));
    first.Run(0);
    ASSERT_EQ(first.trackedEdges_.size(), 1u);
    EXPECT_NEAR(first.trackedEdges_[0]->GetLength(), 8, 1e-6);
    BandRibbon ribbon(level_, journal_.get(), body, left, 1);
    ribbon.trackedEdges_.emplace_back(CellAt<VyrEdge>(body, {4, 0, 10}));
    // Equal tags show that the first ribbon's tracked edge is the very cell now in the body, not a
    // stale one.
    EXPECT_EQ(ribbon.trackedEdges_[0]->GetTag(), first.trackedEdges_[0]->GetTag());
    ribbon.Run(1);
    Check(box, MeasureVolume(box), body);
    // Six faces of the box and two bevels. Each bevel removes a prism of 2 * 2 / 2 * 10 = 20,
    // which leaves 960.
    EXPECT_EQ(body->GetNbCells(2), 8);
    EXPECT_NEAR(MeasureVolume(body), 960, 1e-6);
    ASSERT_EQ(ribbon.trackedEdges_.size(), 1u);
    EXPECT_TRUE(ribbon.trackedEdges_[0]->IsIn(body));
    EXPECT_NEAR(ribbon.trackedEdges_[0]->GetLength(), 6, 1e-6);
  }
}

// The hole goes right through. What stands around it goes without what lies beyond.
TEST_F(Sewings, CloseAHoleWithADent) {
  VyrBody* const solid = MakeTunnel();
  const double volume = MeasureVolume(solid);
  EXPECT_NEAR(volume, 640, 1e-6);
  const VyrMathPoint middle(5, 5, 8);
  std::vector<Corners> dent;
  // Four triangles from the rim down to one point, taken against the direction of the hole so that
  // they look up.
  for (int i = 0; i < 4; ++i) dent.push_back({hole_[(i + 1) % 4], hole_[i], middle});
  VyrBody* const body = CopyToWorkOn(solid);
  CheckedRibbon(level_, journal_.get(), body, MakeBand(dent), 1).Run(1);
  Check(solid, volume, body);
  EXPECT_EQ(body->GetNbCells(2), 10);
  // The hole is filled except for a pyramid on a base of 6 by 6 and 2 deep: 1000 - 36 * 2 / 3 =
  // 976. The faces are the six of the cube and the four triangles.
  EXPECT_NEAR(MeasureVolume(body), 976, 1e-6);
}

// The walls of the hole go only when neither of its ends is at a face from which the draft starts.
TEST_F(Sewings, LeaveAHoleBetweenTheFacesOfADraft) {
  std::vector<Corners> dent;
  for (int i = 0; i < 4; ++i) dent.push_back({hole_[(i + 1) % 4], hole_[i], {5, 5, 8}});
  for (const bool isBetween : {false, true}) {
    VyrBody* const body = CopyToWorkOn(MakeTunnel());
    PreparedRibbon ribbon(level_, journal_.get(), body, MakeBand(dent), 1);
    ribbon.isDraft = true;
    // The point is in the middle of the hole, not on the material; it finds the floor as the
    // centre of its outline. The list lives until the end of the pass, as the sewing gets its
    // address.
    VyrListPtrVyrFace floor{CellAt<VyrFace>(body, {5, 5, 0})};
    ribbon.prepare = [&](VyrSewing& sewing, VyrShell*, VyrShell*) {
      if (isBetween) sewing.SetDrftInitFaces(&floor);
    };
    EXPECT_EQ(GetErrorOf([&] { ribbon.Run(1); }), isBetween ? "TopOpIntTopRibSewing_ERR_6104" : "");
    // After an error the state of the body is not part of the expectation, so the volume counts
    // only for the run that succeeds.
    EXPECT_TRUE(isBetween || std::abs(MeasureVolume(body) - 976) < 1e-6);
  }
}

// Of a band along an edge the box, or the piece that is cut off, stays.
TEST_F(Sewings, KeepTheSideThatTheirOwnerNames) {
  for (const int side : {1, -1}) {
    VyrBody* const body = CopyToWorkOn(Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
    VyrBody* const band = MakeBand({{{8, 0, 10}, {10, 0, 8}, {10, 10, 8}, {8, 10, 10}}});
    PreparedRibbon ribbon(level_, journal_.get(), body, band, side);
    ribbon.prepare = [&](VyrSewing& sewing, VyrShell* skin, VyrShell*) {
      VyrListPtrVyrEdge edges = CellsOf<VyrEdge>(skin);
      VyrRawCollint sides;
      // The signs follow the chosen side. For -1 each edge names its other side, so the added
      // edges agree with the side passed to Run.
      for (VyrEdge* const edge : edges) sides.Append(side * edge->GetSideInFace(CellsOf<VyrFace>(skin)[1]));
      sewing.SetAdditionalSplittingEdges(&edges, &sides);
    };
    ribbon.Run(1);
    EXPECT_EQ(FindFaults(body), "");
    // The band separates a prism of 20 from the box of 1000, and one or the other is what stays.
    EXPECT_NEAR(MeasureVolume(body), side == 1 ? 980 : 20, 1e-6);
  }
}

// The band comes in two pieces.
TEST_F(Sewings, MergeInTheSkinWhatTheirOwnerNames) {
  const struct {
    const char* name;
    // The first flag decides whether the skin's mergeable edges are limited to a list at all; the
    // second whether that list holds the dividing edge or is empty. The third names the edge
    // through the other setter. One bevel gives 7 faces, two pieces give 8.
    bool limitsSkin, namesInSkin, namesBeside;
    int faces;
  } cases[] = {{"all", false, false, false, 7},
               {"nothing", true, false, false, 8},
               {"the edge between them", true, true, false, 7},
               {"the same edge beside the skin's", true, false, true, 7}};
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    VyrBody* const body = CopyToWorkOn(Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10)));
    VyrBody* const band = MakeBand(
        {{{8, 0, 10}, {10, 0, 8}, {10, 4, 8}, {8, 4, 10}}, {{8, 4, 10}, {10, 4, 8}, {10, 10, 8}, {8, 10, 10}}});
    PreparedRibbon ribbon(level_, journal_.get(), body, band, 1);
    ribbon.prepare = [&](VyrSewing& sewing, VyrShell* skin, VyrShell*) {
      VyrListPtrVyrEdge between{CellAt<VyrEdge>(skin, {9, 4, 9})}, none;
      // Merging is switched on in every case. Without a list it covers the whole skin, with an
      // empty list it merges nothing.
      sewing.SetSimplifOfSkin();
      if (it.limitsSkin) sewing.SetSkinEdgesToSimplify(it.namesInSkin ? &between : &none);
      if (it.namesBeside) sewing.SetRlmBodyEdgesToSimplify(&between);
    };
    ribbon.Run(1);
    EXPECT_EQ(FindFaults(body), "");
    EXPECT_EQ(body->GetNbCells(2), it.faces);
    EXPECT_NEAR(MeasureVolume(body), 980, 1e-6);
  }
}

// The bevel of the solid vanishes under a wider one. Its owner has told already what stands for it.
TEST_F(Sewings, TellOnceWhatBecomesOfCoveredFaces) {
  for (const bool isTold : {false, true}) {
    VyrBody* const body = CopyToWorkOn(MakeProfile({{0, 0, 0}, {10, 0, 0}, {10, 0, 9}, {9, 0, 10}, {0, 0, 10}}));
    // Both faces are looked up in the working copy before the run, because the bevel will no
    // longer be in the body afterwards.
    VyrFace *const bevel = CellAt<VyrFace>(body, {9.5, 5, 9.5}), *const roof = CellAt<VyrFace>(body, {5, 5, 10});
    VyrBody* const band = MakeBand({{{8, 0, 10}, {10, 0, 8}, {10, 10, 8}, {8, 10, 10}}});
    PreparedRibbon ribbon(level_, journal_.get(), body, band, 1);
    ribbon.prepare = [&](VyrSewing& sewing, VyrShell*, VyrShell*) {
      if (isTold) sewing.KeepCoveredFaces();
      // The owner's report is written before the sewing runs. With KeepCoveredFaces the sewing
      // must not add a deletion for the same face, or the journal would say two things about it.
      journal_->Report(VyrKroJournal::Modification, {bevel}, {roof}, new VyrKroJournalInfo(1));
    };
    ribbon.Run(1);
    EXPECT_NEAR(MeasureVolume(body), 980, 1e-6);
    bool isDeleted = false;
    // Walks through the whole journal. Old objects are read for deletions alone, so for other
    // entries the list stays empty and the search finds nothing.
    for (VyrKroJournal* entry = journal_->Next(nullptr); entry; entry = journal_->Next(entry)) {
      VyrListPtrVyrGeometry old;
      const VyrKroJournalItem* const item = entry->GetItem();
      if (item && item->GetType() == VyrKroJournal::Deletion) item->GetOldObjects(old);
      isDeleted |= old.Locate(bevel) != 0;
    }
    EXPECT_EQ(isDeleted, !isTold);
  }
}

// Blends look for a seam there first.
TEST_F(Sewings, AddPiecesBesideAFaceThatIsExtendedTwice) {
  VyrBody* const solid = MakeProfile({{0, 0, 0}, {10, 0, 0}, {10, 0, 4}, {4, 0, 4}, {4, 0, 10}, {0, 0, 10}});
  const double volume = MeasureVolume(solid);
  for (const bool isBlend : {false, true}) {
    VyrBody* const body = CopyToWorkOn(solid);
    BandRibbon ribbon(level_, journal_.get(), body, MakeBand({{{4, 0, 6}, {6, 0, 4}, {6, 10, 4}, {4, 10, 6}}}), 1);
    ribbon.isExtendedTwice = true;
    ribbon.isBlend = isBlend;
    ribbon.Run(1);
    Check(solid, volume, body);
    EXPECT_EQ(body->GetNbCells(2), 9);
    // The profile has an area of 10 * 4 + 4 * 6 = 64, so the solid measures 640. The band fills a
    // prism of 2 * 10 = 20 in the notch. It adds one face to the eight, whether the ribbon answers
    // as a blend or not.
    EXPECT_NEAR(MeasureVolume(body), 660, 1e-6);
  }
}

// The wall at x = 0 turns about its edge at y = 0, where two pieces of the skin run along the border of a face that
// grows elsewhere.
TEST_F(Sewings, TurnAWallAboutAnEdgeOfAFaceThatGrows) {
  VyrBody* const solid = MakeProfile({{0, 0, 0}, {10, 0, 0}, {10, 0, 4}, {4, 0, 4}, {4, 0, 10}, {0, 0, 10}});
  const std::vector<Corners> band{{{4, 0, 6}, {6, 0, 4}, {6, 10, 4}, {4, 10, 6}},
                                  {{0, 0, 0}, {0, 0, 5}, {1, 10, 5}, {1, 10, 0}},
                                  {{0, 0, 5}, {0, 0, 10}, {1, 10, 10}, {1, 10, 5}}};
  const double volume = MeasureVolume(solid);
  VyrBody* const body = CopyToWorkOn(solid);
  BandRibbon ribbon(level_, journal_.get(), body, MakeBand(band), 1);
  // The border between the turning wall and the end face at y = 0 must be cut separately for each
  // of the two, because that end face also grows in the notch.
  ribbon.tellsFaces = true;
  ribbon.Run(1);
  Check(solid, volume, body);
  EXPECT_EQ(body->GetNbCells(2), 9);
  // The notch gains 20. The turned wall goes from x = 0 to x = 1 over a depth of 10 and so removes
  // a wedge of 1 * 10 / 2 * 10 = 50. The two pieces of the wall lie in one plane and count as one
  // face in the end.
  EXPECT_NEAR(MeasureVolume(body), 640 + 20 - 50, 1e-6);
}

// A collar, 5 wide and 2 high, whose upper side lies in that of the cube. It may have a hole.
TEST_F(Sewings, ExtendAFaceWithAHoleInTheNewPart) {
  const VyrMathVector up(0, 0, 2);
  const Corners rim{{-5, -5, 8}, {-5, 15, 8}, {15, 15, 8}, {15, -5, 8}},
      cube{{0, 0, 8}, {10, 0, 8}, {10, 10, 8}, {0, 10, 8}}, hole{{12, 4, 8}, {14, 4, 8}, {14, 6, 8}, {12, 6, 8}};
  for (const bool hasHole : {false, true}) {
    PatchBody parts(*factory_);
    // The cube's outline is a hole in the collar's floor but gets no walls, since the cube itself
    // stands there. The collar has no upper face either: the roof of the cube has to grow out to
    // the rim.
    std::vector<Corners> walls{rim}, floor{rim, cube};
    if (hasHole) walls.push_back(hole), floor.push_back(hole);
    AddFlatFace(parts, floor);
    for (const Corners& corners : walls) {
      for (int i = 0; i < 4; ++i) {
        const VyrMathPoint &from = corners[i], &to = corners[(i + 1) % 4];
        AddFlatFace(parts, {{to, from, from + up, to + up}});
      }
    }
    VyrBody* const solid = Keep(MakeBox(*factory_, VyrMathO, 10, 10, 10));
    const double volume = MeasureVolume(solid);
    VyrBody* const body = CopyToWorkOn(solid);
    BandRibbon(level_, journal_.get(), body, Keep(parts.MakeShell()), 1).Run(1);
    Check(solid, volume, body);
    EXPECT_EQ(body->GetNbCells(2), hasHole ? 15 : 11);
    // The collar adds (400 - 100) * 2 = 600, less 2 * 2 * 2 = 8 for the hole. To the six faces of
    // the cube come one floor and four walls, and four more walls with the hole.
    EXPECT_NEAR(MeasureVolume(body), hasHole ? 1592 : 1600, 1e-6);
  }
}

TEST_F(Sewings, ForgetEdgesThatWereWithdrawn) {
  VyrBody* const solid = MakeProfile({{0, 0, 0}, {10, 0, 0}, {10, 0, 4}, {4, 0, 4}, {4, 0, 10}, {0, 0, 10}});
  VyrBody* const body = CopyToWorkOn(solid);
  RueingRibbon(level_, journal_.get(), body, MakeBand({{{4, 0, 6}, {6, 0, 4}, {6, 10, 4}, {4, 10, 6}}}), 1).Run(1);
  Check(solid, MeasureVolume(solid), body);
  // The sewing must end as if the wrong edge had never been entered: 640 and the 20 that fill the
  // notch.
  EXPECT_NEAR(MeasureVolume(body), 660, 1e-6);
}

TEST_F(Sewings, RefuseBandsThatCross) {
  const Corners along{{8, 0, 10}, {10, 0, 8}, {10, 10, 8}, {8, 10, 10}},
      across{{0, 2, 10}, {0, 0, 9}, {10, 0, 9}, {10, 2, 10}};
  const Corners opposite{{0, 0, 8}, {2, 0, 10}, {2, 10, 10}, {0, 10, 8}};
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  for (const bool isCrossing : {false, true}) {
    // Both bands are single shells with two faces. Along the opposite edge the second does not
    // meet the first, and each cuts off 20. Across, they run into each other at the corner (10, 0,
    // 10).
    VyrBody* const band = MakeBand({along, isCrossing ? across : opposite});
    VyrBody* const body = CopyToWorkOn(box);
    CheckedRibbon ribbon(level_, journal_.get(), body, band, 1);
    try {
      ribbon.Run(1);
      // Reached when nothing was thrown, which is right for the separate bands alone.
      EXPECT_FALSE(isCrossing);
      Check(box, MeasureVolume(box), body);
      EXPECT_NEAR(MeasureVolume(body), 960, 1e-6);
    } catch (const VyrError& error) {
      EXPECT_TRUE(isCrossing);
      EXPECT_STREQ(error.GetMsgId(), "TopOpInVertexBlendSurfaceSewing_ERR_6132");
      EXPECT_EQ(GetShownArea(error), 0);  // two wires
    }
  }
}

TEST_F(Sewings, CutOffAFreeFormEdge) {
  const auto [solid, band] = MakeWave();
  const double volume = MeasureVolume(solid);
  VyrBody* const result = Sew(solid, band, -1);  // its normals look into the block
  EXPECT_EQ(result->GetNbCells(2), 7);
  // At every x the band cuts a triangle 2 high and 2 deep below the wave, so 2 * 10 = 20 goes
  // whatever the shape of the curve. The wider tolerance allows for measuring free-form faces.
  EXPECT_NEAR(MeasureVolume(result), volume - 20, 1e-3);
}

TEST_F(Sewings, KeepVolumesClosed) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const body = CopyToWorkOn(box);
  BandRibbon ribbon(level_, journal_.get(), body, MakeBand({{{8, 0, 10}, {10, 0, 8}, {10, 10, 8}, {8, 10, 10}}}), 1);
  // With the floor taken away the result cannot enclose a volume, so the ribbon must throw instead
  // of leaving an open solid.
  ribbon.facesToRemove.Append(CellAt<VyrFace>(body, {5, 5, 0}));
  try {
    ribbon.Run(1);
    ADD_FAILURE() << "a face is missing";
  } catch (const VyrError& error) {
    EXPECT_STREQ(error.GetMsgId(), "TopOpInDraftRelimitation_ERR_6156");
  }
}

// Faces of the skin that hang on nothing go, also closed ones.
TEST_F(Sewings, RemoveFacesThatHangInTheAir) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  PatchBody parts(*factory_);
  AddFlatFace(parts, {{{8, 0, 10}, {10, 0, 8}, {10, 10, 8}, {8, 10, 10}}});
  AddFlatFace(parts, {{{4, 4, 3}, {5, 4, 3}, {5, 5, 3}, {4, 5, 3}}});
  // A tube without ends floats inside the box, as does a small square below it. Neither touches
  // the solid, so the result is the same as for the bevel alone.
  parts.AddPatches(factory_->CreateCylinder(VyrMathAxis({4, 4, 5}, {1, 0, 0}, {0, 1, 0}), 1, 0, Vyr2PI, 0, 2), 1, 1);
  VyrBody* const body = CopyToWorkOn(box);
  CheckedRibbon ribbon(level_, journal_.get(), body, Keep(parts.MakeShell()), 1);
  // The skin is the second domain, which exists only once the ribbon has been constructed, so this
  // loop cannot move up. It gives the skin's faces an entry in the journal before the sewing
  // removes some of them.
  for (VyrFace* const face : CellsOf<VyrFace>(body->GetDomain(2))) journal_->ReportCreation({}, face);
  ribbon.Run(1);
  Check(box, MeasureVolume(box), body);
  EXPECT_EQ(body->GetNbCells(2), 7);
  EXPECT_NEAR(MeasureVolume(body), 980, 1e-6);
}

TEST_F(Sewings, CutASolidAlongARibAroundIt) {
  const VyrMathAxis upright({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
  const double root = std::sqrt(2);
  struct {
    const char* name;
    VyrBody* solid;
    VyrMathPoint point;
    VyrMathVector normal;
    VyrMathPoint start;
    // Checked by hand, for the ball: the plane is the root of 3 from the centre, so the larger
    // part has height h = 5 + root 3 and volume pi * h * h * (5 - h / 3). Its round area is 10 *
    // pi * h, and the new disc adds pi * (25 - 3).
    int faces;
    double volume, area;
  } const cases[] = {
      {"a corner line",
       MakeBox(*factory_, VyrMathO, 10, 10, 10),
       {8, 0, 10},
       {1, 0, 1},
       {8, 5, 10},
       7,
       980,
       600 - 40 - 4 + 20 * root},
      {"half a cube",
       MakeBox(*factory_, VyrMathO, 10, 10, 10),
       {5, 5, 5},
       {1, 1, 1},
       {5, 0, 5},
       7,
       500,
       300 + 75 * std::sqrt(3)},
      {"a ball",
       MakeSphere(*factory_, upright, 5),
       {1, 1, 1},
       {1, 1, 1},
       {0, 5, 0},
       3,
       VyrPI * (250 / 3.0 + 24 * std::sqrt(3)),
       VyrPI * (50 + 10 * std::sqrt(3) + 22)},
      {"a slanted cut",
       MakeCylinder(*factory_, upright, 5, 20),
       {0, 0, 10},
       {1, 0, 1},
       {0, 5, 10},
       4,
       250 * VyrPI,
       25 * VyrPI * (1 + root) + 100 * VyrPI},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const double volume = MeasureVolume(Keep(c.solid));
    VyrBody* const body = CopyToWorkOn(c.solid);
    // The axis supplies two directions at right angles to the normal, so three points give a plane
    // with that normal. The part towards which the normal points is cut off, as the corner in the
    // first case shows.
    const VyrMathAxis axis = VyrMathAxis::FromNormal(c.point, c.normal);
    VyrSurface* const cutter =
        factory_->CreatePlane(c.point, c.point + axis.GetFirstDirection(), c.point + axis.GetSecondDirection());
    SetShell(body, cutter);
    macroTool_->SetSuppPropagType(1, 1);
    StartAt(c.start);
    Grow(1);
    // An open rib would give the skin an open border, so the test stops here instead of sewing it.
    ASSERT_EQ(rib_->GetType(), VyrTopRib::kClosed);
    SectionRibbon(level_, journal_.get(), body, *rib_, cutter).Run(1);
    Check(c.solid, volume, body);
    EXPECT_EQ(body->GetNbCells(2), c.faces);
    EXPECT_NEAR(MeasureVolume(body), c.volume, 1e-6 * c.volume);
    EXPECT_NEAR(MeasureArea(body), c.area, 1e-6 * c.area);
  }
}

// It keeps what lies above the plane, whose distance from an edge of the box or from the pole is near the resolution.
TEST_F(Sewings, CutBesideAnEdgeOrAPole) {
  for (const double beside : {0.0003, 0.0007, 0.00095, -0.0007, 0.0012}) {
    for (const bool isBall : {false, true}) {
      SCOPED_TRACE(beside);
      VyrBody* const solid =
          Keep(isBall ? MakeSphere(*factory_, VyrMathAxis(), 5) : MakeBox(*factory_, VyrMathO, 10, 10, 10));
      const double volume = MeasureVolume(solid);
      VyrBody* const body = CopyToWorkOn(solid);
      // The plane climbs at 45 degrees along x, so a shift by beside times the root of 2 along x
      // puts it exactly beside away from the edge or the pole.
      const VyrMathPoint at(beside * std::sqrt(2), 0, isBall ? -5 : 0);
      VyrSurface* const cutter = factory_->CreatePlane(at, at + VyrMathVector(1, 0.3, 1), at + VyrMathVector(0, 1, 0));
      SetShell(body, cutter);
      macroTool_->SetSuppPropagType(1, 1);
      // The start need not be exact: for the ball 2.5, 3.5 and -2.5 give a squared distance of
      // 24.75 instead of 25.
      StartAt(isBall ? VyrMathPoint(2.5, 3.5, -2.5) : VyrMathPoint(5, 0, 5));
      Grow(1);
      ASSERT_EQ(rib_->GetType(), VyrTopRib::kClosed);
      SectionRibbon(level_, journal_.get(), body, *rib_, cutter).Run(1);
      Check(solid, volume, body);
      const double height = 5 - 5 / std::sqrt(2);
      // The expected values ignore the small shift. For the box it moves a section of 141 by at
      // most 0.0012, about 0.17, which is within 0.2. The ball keeps a cap of height 5 - 5 / root
      // 2, about 1.46, with a volume near 30.4.
      EXPECT_NEAR(MeasureVolume(body), isBall ? VyrPI * height * height * (5 - height / 3) : 500, 0.2);
    }
  }
}

TEST_F(Sewings, FailWhereTheBandDoesNotFit) {
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  struct {
    const char* name;
    Corners band;
    // Normally 1 or -1. The band that is too short begins at y = 2, so its end edge runs through
    // the inside of the box and meets no face.
    int side;
    const char* error;
    double shownArea;
  } const cases[] = {
      {"an unknown side", {{8, 0, 10}, {10, 0, 8}, {10, 10, 8}, {8, 10, 10}}, 0, "TopOpIntRibbonInternalError", 0},
      {"beside the solid", {{18, 0, 10}, {20, 0, 8}, {20, 10, 8}, {18, 10, 10}}, 1, "TopOpIntTopRibSewing_ERR_6146", 0},
      {"upside down on a face",
       {{8, 0, 10}, {10, 0, 10}, {10, 10, 10}, {8, 10, 10}},
       -1,
       "TopOpInTrimSewFaceToReplaceInResult_ERR_6179",
       0},
      {"too short", {{8, 2, 10}, {10, 2, 8}, {10, 10, 8}, {8, 10, 10}}, 1, "TopOpIntTopRibSewing_ERR_6104", 200},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    try {
      Sew(box, MakeBand({c.band}), c.side);
      // Reached only if nothing was thrown; the failure then names the case through the trace.
      ADD_FAILURE() << "it has been sewn";
    } catch (const VyrError& error) {
      EXPECT_STREQ(error.GetMsgId(), c.error);
      EXPECT_NEAR(GetShownArea(error), c.shownArea, 1e-6);
    }
    // Sew checks the input after a success, so after an error the box is examined here. All cases
    // share it, and damage would spoil the next ones.
    EXPECT_EQ(FindFaults(box), "");
  }
}

TEST_F(Sewings, CutOffOrFillEdges) {
  const VyrMathAxis upright({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
  VyrBody* const box = Keep(MakeBox(*factory_, {0, 0, 0}, 10, 10, 10));
  VyrBody* const cylinder = Keep(MakeCylinder(*factory_, upright, 5, 10));
  const double root = std::sqrt(2);
  struct {
    const char* name;
    // The box and the cylinder serve several cases, which is possible because Sew works on a copy.
    // The other solids are built for one case each.
    VyrBody *solid, *band;
    int faces;
    // For the four edges: 800 up to z = 8, then a frustum between squares of 10 and 6, 2 * (100 +
    // 60 + 36) / 3 = 392 / 3. The area is the floor 100, walls 4 * 80, roof 36 and four slopes of
    // 16 * root 2. The narrowing hole gains the 36 * 4 that was open there, less a frustum of 4 *
    // (36 + 12 + 4) / 3 = 208 / 3.
    double volume, area;
  } const cases[] = {
      {"one edge", box, MakeBand({{{8, 0, 10}, {10, 0, 8}, {10, 10, 8}, {8, 10, 10}}}), 7, 980,
       600 - 40 - 4 + 20 * root},
      {"one edge of a free shell", Keep(MakeFreeShells(MakeBox(*factory_, VyrMathO, 10, 10, 10))),
       MakeBand({{{8, 0, 10}, {10, 0, 8}, {10, 10, 8}, {8, 10, 10}}}), 7, 980, 600 - 40 - 4 + 20 * root},
      {"nothing, with a band on a face", box, MakeBand({{{8, 0, 10}, {10, 0, 10}, {10, 10, 10}, {8, 10, 10}}}), 6, 1000,
       600},
      {"four edges that meet in corners", box,
       MakeBand({{{2, 2, 10}, {0, 0, 8}, {10, 0, 8}, {8, 2, 10}},
                 {{8, 2, 10}, {10, 0, 8}, {10, 10, 8}, {8, 8, 10}},
                 {{8, 8, 10}, {10, 10, 8}, {0, 10, 8}, {2, 8, 10}},
                 {{2, 8, 10}, {0, 10, 8}, {0, 0, 8}, {2, 2, 10}}}),
       10, 800 + 392 / 3.0, 100 + 320 + 36 + 64 * root},
      {"three rounded edges that meet in a corner", box, MakeRounding(), 10, 896 + 76 * VyrPI / 3, 480 + 29 * VyrPI},
      {"a concave edge between walls", MakePocket(), MakeBand({{{2, 2, 6}, {4, 2, 4}, {4, 8, 4}, {2, 8, 6}}}), 12,
       1000 - 216 + 12, 744 - 24 - 4 + 12 * root},
      {"a hole that gets narrower", MakeTunnel(),
       MakeBand({{{8, 2, 6}, {2, 2, 6}, {4, 4, 10}, {6, 4, 10}},
                 {{8, 8, 6}, {8, 2, 6}, {6, 4, 10}, {6, 6, 10}},
                 {{2, 8, 6}, {8, 8, 6}, {6, 6, 10}, {4, 6, 10}},
                 {{2, 2, 6}, {2, 8, 6}, {4, 6, 10}, {4, 4, 10}}}),
       14, 640 + 144 - 208 / 3.0, 400 + 64 + 96 + 144 + 32 * std::sqrt(5)},
      {"a concave edge between growing faces",
       MakeProfile({{0, 0, 0}, {10, 0, 0}, {10, 0, 4}, {4, 0, 4}, {4, 0, 10}, {0, 0, 10}}),
       MakeBand({{{4, 0, 6}, {6, 0, 4}, {6, 10, 4}, {4, 10, 6}}}), 9, 660, 2 * 66 + 400 - 40 + 20 * root},
      {"faces that grow here and shrink there",
       MakeProfile({{0, 0, 0}, {10, 0, 0}, {10, 0, 4}, {4, 0, 4}, {4, 0, 10}, {0, 0, 10}}),
       MakeBand({{{4, 0, 6}, {6, 0, 4}, {6, 10, 4}, {4, 10, 6}}, {{9, 0, 4}, {10, 0, 3}, {10, 10, 3}, {9, 10, 4}}}), 10,
       655, 2 * 65.5 + 400 - 60 + 30 * root},
      {"two of them in a groove",
       MakeProfile({{0, 0, 0}, {10, 0, 0}, {10, 0, 10}, {8, 0, 10}, {8, 0, 4}, {2, 0, 4}, {2, 0, 10}, {0, 0, 10}}),
       MakeBand({{{2, 0, 6}, {4, 0, 4}, {4, 10, 4}, {2, 10, 6}}, {{6, 0, 4}, {8, 0, 6}, {8, 10, 6}, {6, 10, 4}}}), 12,
       680, 2 * 68 + 520 - 80 + 40 * root},
      {"a round edge", cylinder, MakeRing(0, 2), 6, VyrPI * (225 + 61 / 3.0), VyrPI * (25 + 90 + 16 + 9 * root)},
      {"a round edge, with the seam elsewhere", cylinder, MakeRing(VyrPI / 2, 4), 6, VyrPI * (225 + 61 / 3.0),
       VyrPI * (25 + 90 + 16 + 9 * root)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Declared outside the try block so that the counts below can use it. It stays null after an
    // error, which is why that case is left at once and the next one still runs.
    VyrBody* result = nullptr;
    try {
      result = Sew(c.solid, c.band);
    } catch (const VyrError& error) {
      ADD_FAILURE() << error.GetMsgId();
      continue;
    }
    EXPECT_EQ(result->GetNbCells(2), c.faces);
    // The tolerance grows with the expected value, so small and large solids are held to the same
    // relative accuracy.
    EXPECT_NEAR(MeasureVolume(result), c.volume, 1e-6 * c.volume);
    EXPECT_NEAR(MeasureArea(result), c.area, 1e-6 * c.area);
  }
}

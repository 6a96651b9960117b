/*
 * Checks that a flexible operator can let narrow roof faces, the bands, disappear while the
 * neighbouring faces close over the gap. Half-spaces are turned into two solids: one with the
 * band, and one without it that shows what should come out. Each test takes surfaces, curves and
 * points from the second solid as targets for cells of the first, runs an operator and compares
 * volume, area and cell counts. Sides are addressed by their index in the list, and taking the
 * band out shifts these indexes between the two solids. The houses must therefore be built before
 * any operator is set up.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "BodyMeasures.h"
#include "CellsTest.h"
#include "PatchBody.h"
#include "VyrAs.h"
#include "VyrCheckerBody.h"
#include "VyrCreateFlexibleOperators.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrPlane.h"
#include "VyrTopFlexibleBRep.h"
#include "VyrTopFlexibleBRepImp.h"
#include "VyrTopFlexiblePlus.h"

namespace {
// A half-space: the points whose height is zero or less belong to the body. The normal need not
// have unit length, so a height is a distance multiplied by that length. A side made by Wall has a
// normal of length sqrt(1 + 0.12 * 0.12), about 1.007.
struct Side {
  VyrMathPoint through;
  VyrMathVector outwards;

  double GetHeight(const VyrMathPoint& point) const { return (point - through) * outwards; }
};

// False for sides without one common corner.
bool Meet(const Side& a, const Side& b, const Side& c, VyrMathPoint& corner) {
  // The triple product of the normals. It vanishes when two sides are parallel, and also when all
  // three are parallel to one line, as three upright walls are. In both cases corner keeps its old
  // value.
  const double volume = (a.outwards ^ b.outwards) * c.outwards;
  if (std::abs(volume) < 1e-9) return false;
  const auto height = [](const Side& side) { return (side.through - VyrMathO) * side.outwards; };
  // Cramer's rule for three planes: each cross product is perpendicular to two of the normals, so
  // it changes the height over the third side only. Dividing by the volume scales that change to
  // the height wanted.
  corner = VyrMathO + ((b.outwards ^ c.outwards) * height(a) + (c.outwards ^ a.outwards) * height(b) +
                       (a.outwards ^ b.outwards) * height(c)) /
                          volume;
  return true;
}

// The convex body inside all its sides, of which many may meet in one corner.
class Polytope {
public:
  // The corners of the whole body must be known before the first face is made, because AddFace
  // picks its own from them. Every side has to bound a real face, with three corners or more.
  Polytope(VyrGeoFactory& factory, const std::vector<Side>& sides) : sides_(sides) {
    FindCorners();
    PatchBody parts(factory);
    for (const Side& side : sides_) AddFace(factory, parts, side);
    body_ = parts.MakeSolid();
  }

  VyrBody* GetBody() const { return body_; }
  // One that has another surface on some side.
  void SetBody(VyrBody* body) { body_ = body; }
  VyrSurface* GetSurface(std::size_t side) const { return surfaces_[side]; }
  void SetSurface(std::size_t side, VyrSurface* surface) { surfaces_[side] = surface; }
  // Finds the face by the identity of its surface, so surfaces_ and body_ have to change together.
  // After SetSurface alone the lookup finds nothing until SetBody brings a body that uses the new
  // surface.
  VyrFace* GetFace(std::size_t side) const {
    for (VyrFace* const face : VyrCellsOf<VyrFace>(body_)) {
      if (face->GetSurface() == surfaces_[side]) return face;
    }
    return nullptr;
  }
  // Both sides need a face in the current body. Two flat sides of a convex body share at most one
  // edge, so the first match is the only one.
  VyrEdge* GetEdge(std::size_t first, std::size_t second) const {
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(GetFace(first))) {
      if (edge->IsIn(GetFace(second))) return edge;
    }
    return nullptr;
  }
  // The first two sides must share an edge; the third tells which of its ends is meant.
  VyrVertex* GetCorner(std::size_t first, std::size_t second, std::size_t third) const {
    for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(GetEdge(first, second))) {
      if (vertex->IsIn(GetFace(third))) return vertex;
    }
    return nullptr;
  }

private:
  // Tries each set of three sides once, so the work grows with the cube of their number. That is
  // fine for the few sides used here.
  void FindCorners() {
    const std::size_t count = sides_.size();
    for (std::size_t i = 0; i < count; ++i) {
      for (std::size_t j = i + 1; j < count; ++j) {
        for (std::size_t k = j + 1; k < count; ++k) AddCorner(sides_[i], sides_[j], sides_[k]);
      }
    }
  }
  void AddCorner(const Side& a, const Side& b, const Side& c) {
    VyrMathPoint corner;
    if (!Meet(a, b, c, corner)) return;
    // A point where three planes meet is a corner of the body only if no other side cuts it off.
    // The tolerance keeps corners that lie on further sides in spite of rounding.
    const auto isOutside = [&](const Side& side) { return side.GetHeight(corner) > 1e-6; };
    // Sides that share a corner find it several times: four sides in general position give four
    // triples, five give ten. Only the first hit is kept, otherwise a face would get edges of
    // almost no length.
    const auto isHere = [&](const VyrMathPoint& other) { return other.DistanceTo(corner) < 1e-4; };
    if (std::ranges::any_of(sides_, isOutside) || std::ranges::any_of(corners_, isHere)) return;
    corners_.push_back(corner);
  }

  // Round the middle, seen from outside.
  void AddFace(VyrGeoFactory& factory, PatchBody& parts, const Side& side) {
    std::vector<VyrMathPoint> corners;
    VyrMathVector sum;
    for (const VyrMathPoint& corner : corners_) {
      if (std::abs(side.GetHeight(corner)) > 1e-6) continue;
      corners.push_back(corner);
      sum += corner - VyrMathO;
    }
    const VyrMathPoint middle = VyrMathO + sum / static_cast<double>(corners.size());
    // The middle lies inside the convex face, so the corners have distinct angles around it. Since
    // second is outwards ^ first, growing angles run counterclockwise for someone who looks at the
    // face from outside.
    const VyrMathVector first = corners[0] - middle, second = side.outwards ^ first;
    const auto turn = [&](const VyrMathPoint& corner) {
      return std::atan2((corner - middle) * second / second.Norm(), (corner - middle) * first / first.Norm());
    };
    std::ranges::sort(corners, {}, turn);
    // The cross product of first and second points along outwards, so the two directions given to
    // the plane carry the orientation of the side.
    VyrPlane* const plane = factory.CreatePlane(middle, middle + first, middle + second);
    std::vector<VyrSurParam> places(corners.size());
    for (std::size_t i = 0; i < corners.size(); ++i) plane->GetParam(corners[i], places[i]);
    parts.AddFace(plane, {parts.MakePolygon(plane, places)});
    // One surface per side, in the order of sides_, which is what makes the index of a side valid
    // for GetSurface and GetFace.
    surfaces_.push_back(plane);
  }

  std::vector<Side> sides_;
  std::vector<VyrMathPoint> corners_;
  std::vector<VyrSurface*> surfaces_;
  VyrBody* body_ = nullptr;
};

// Positions in the list that House::GetSides returns. Indexes 3 to 5 are the floor and the two far
// walls; the front walls start at kFront and the back walls follow directly after them.
constexpr std::size_t kBand = 0, kLeft = 1, kRight = 2, kFront = 6;

// A house whose roof is two halves with a band between them. The walls at both ends stand on the band's corners.
struct House {
  std::vector<Side> front;  // walls from left to right, the outer two beside the band
  Side left, right;         // of the roof

  std::vector<Side> GetSides() const {
    // The order here must agree with kBand, kLeft, kRight and kFront.
    std::vector<Side> sides = {{{0, 0, 10}, {0, 0, 1}}, left, right, {{0, 0, 0}, {0, 0, -1}}, {{-12, 0, 0}, {-1, 0, 0}},
                               {{12, 0, 0}, {1, 0, 0}}};
    sides.insert(sides.end(), front.begin(), front.end());
    // The back is the front mirrored in the plane y = 10, so y = -0.4 becomes 20.4. Front wall i
    // has index kFront + i, and its mirror image has kFront + front.size() + i.
    for (const Side& wall : front) {
      const VyrMathPoint& at = wall.through;
      const VyrMathVector& out = wall.outwards;
      sides.push_back({{at.GetX(), 20 - at.GetY(), at.GetZ()}, {out.GetX(), -out.GetY(), out.GetZ()}});
    }
    return sides;
  }
};

// The point is given at the height of the band, z = 10. As the normal rises by 0.12, the wall
// leans inwards towards the top: at z = 0 it stands 1.2 further out than at z = 10.
Side Wall(double x, double y, double headingX, double headingY) {
  const double length = std::hypot(headingX, headingY);
  return {{x, y, 10}, {headingX / length, headingY / length, 0.12}};
}

// One way for a band to vanish. Walls are numbered from 0 within front, and the tests add the
// start of the front or back walls, so one entry serves both ends. A side in moved is a full index
// instead: kLeft, kRight, or kFront plus a wall.
struct Band {
  const char* name;
  std::vector<Side> front;
  double ridge;  // where the halves of the roof meet when the band has gone
  std::function<void(House& house)> change;
  std::vector<std::size_t> vanishing;                      // walls whose edges with the band go
  std::vector<std::pair<std::size_t, std::size_t>> moved;  // walls whose edges with the band pass to another side
  int nbFlatCorners = 0;                                   // that stay between two walls
  bool hasRoundWall = false;                               // the first one at each end
};

// For cases where only the roof changes and the walls keep their planes.
void Stay(House&) {}
// Keeps the directions of the walls but leads them all through the end of a ridge at x = 0, so the
// inner walls reach the roof in a single point.
void Gather(House& house) {
  for (Side& wall : house.front) wall.through = {0, 0, 10};
}
// Needs four walls or more. The first two already pass through (-2, 0, 10), so afterwards all four
// do, together with both halves of the roof when the ridge is at -2.
void GatherRightWalls(House& house) {
  house.front[2].through = house.front[3].through = {-2, 0, 10};
}

// At z = 10 the middle wall runs from (-2, 0) to (2, 0) and carries the whole end of the band. The
// outer walls touch the band only in its corners, which is why vanishing and moved name inner
// walls only.
const std::vector<Side> kOneWall = {Wall(-2, 0, -0.3, -1), Wall(0, 0, 0, -1), Wall(2, 0, 0.3, -1)};
// At z = 10 the inner walls run from (-2, 0) over (0, -0.4) to (2, 0), so the band has an
// additional corner in the middle of each end.
const std::vector<Side> kTwoWalls = {Wall(-2, 0, -0.5, -1), Wall(0, -0.4, -0.2, -1), Wall(0, -0.4, 0.2, -1),
                                     Wall(2, 0, 0.5, -1)};
const std::vector<Side> kThreeWalls = {Wall(-2, 0, -0.5, -1), Wall(-1, -0.3, -0.3, -1), Wall(0, -0.3, 0, -1),
                                       Wall(1, -0.3, 0.3, -1), Wall(2, 0, 0.5, -1)};
// Five edges end in the left corner of the band.
const std::vector<Side> kTwoWallsAndHip = {
    kTwoWalls[0], kTwoWalls[1], kTwoWalls[2], kTwoWalls[3], {{-2, 0, 10}, {-1, -0.5, 1}}};
const Band kOneGoes = {"OneGoes", kOneWall, 0, Gather, {1}, {}};

// Also serves the tests without a parameter. These pass kOneGoes or build their own sides, and
// must not call GetParam.
class VanishingBandTest : public CellsTest, public testing::WithParamInterface<Band> {
protected:
  // The roof is almost flat before, and steeper afterwards.
  void MakeHouses(const Band& band) {
    // With a slope of 0.004 the left half falls from z = 10 at x = -2 to 9.96 at x = -12. That is
    // enough for the band to have real borders.
    before_.emplace(*factory_,
                    House{band.front, {{-2, 0, 10}, {-0.004, 0, 1}}, {{2, 0, 10}, {0.004, 0, 1}}}.GetSides());
    solid_ = Keep(before_->GetBody());
    if (band.hasRoundWall) solid_ = BendFirstWalls(*before_, kFront, band.front);
    House house{band.front, {{band.ridge, 0, 10}, {-0.25, 0, 1}}, {{band.ridge, 0, 10}, {0.25, 0, 1}}};
    band.change(house);
    std::vector<Side> sides = house.GetSides();
    // Without the band every other side moves down by one, so side i of before_ is side i - 1 of
    // after_. All lookups that pair the two houses depend on this.
    sides.erase(sides.begin());
    after_.emplace(*factory_, sides);
    wanted_ = Keep(after_->GetBody());
    if (band.hasRoundWall) wanted_ = BendFirstWalls(*after_, kFront - 1, band.front);
    // Looked up last, because BendFirstWalls replaces the body in which GetEdge searches.
    ridge_ = after_->GetEdge(kLeft - 1, kRight - 1);
  }

  // The corners of the roof stay where they are.
  VyrBody* BendFirstWalls(Polytope& house, std::size_t first, const std::vector<Side>& front) {
    constexpr double kRadius = 60;
    const std::unique_ptr<VyrTopFlexibleBRep> flexible(
        VyrCreateFlexibleBRepOperator(factory_, &data_, house.GetBody()));
    for (const bool isBack : {false, true}) {
      // The first wall passes through this point in both houses, so the bent wall can touch the
      // flat one there.
      const VyrMathPoint corner(-2, isBack ? 20 : 0, 10);
      const VyrMathVector& heading = front[0].outwards;
      const VyrMathDirection out(heading.GetX(), isBack ? -heading.GetY() : heading.GetY(), heading.GetZ());
      const VyrMathDirection along(VyrMathVector(0, 0, 1) ^ out);
      const std::size_t wall = isBack ? first + front.size() : first;
      // Must come before SetSurface: from then on GetFace looks for the cylinder, which no face of
      // the present body has yet.
      VyrFace* const face = house.GetFace(wall);
      // The axis lies one radius behind the corner, and out ^ along is the steepest line in the
      // wall. The cylinder thus touches the old plane along the line through the corner and leaves
      // the corner on the surface.
      house.SetSurface(wall, factory_->CreateCylinder(VyrMathAxis(corner - kRadius * out, out, along, out ^ along),
                                                      kRadius, -1, 1, -50, 50));
      flexible->SetNewSurface(face, house.GetSurface(wall));
      flexible->SetTargetPoint(CellAt<VyrVertex>(house.GetBody(), corner), corner);
    }
    flexible->Run();
    // Gives the house the body that matches its new surfaces, so that GetFace, GetEdge and
    // GetCorner work again.
    house.SetBody(Keep(flexible->GetResult()));
    return house.GetBody();
  }

  void ExpectWanted(VyrBody* body, int nbFlatCorners = 0) {
    ASSERT_TRUE(body);
    const std::unique_ptr<VyrCheckerBody> checker(VyrCreateBodyChecker(factory_, &data_, body, nullptr));
    checker->SetExhaustiveCheck(1);
    checker->Run();
    EXPECT_TRUE(checker->GetLogicalResult());
    // Equal counts alone would not notice a face in the wrong place; volume and area tie the
    // result to the wanted geometry as well.
    EXPECT_NEAR(MeasureVolume(body), MeasureVolume(wanted_), 1e-3);
    EXPECT_NEAR(MeasureArea(body), MeasureArea(wanted_), 1e-3);
    EXPECT_EQ(CellsOf<VyrFace>(body).Size(), CellsOf<VyrFace>(wanted_).Size());
    // A flat corner splits an edge that is whole in the wanted body. Each one adds one vertex and
    // one edge, but no face.
    EXPECT_EQ(CellsOf<VyrEdge>(body).Size(), CellsOf<VyrEdge>(wanted_).Size() + nbFlatCorners);
    EXPECT_EQ(CellsOf<VyrVertex>(body).Size(), CellsOf<VyrVertex>(wanted_).Size() + nbFlatCorners);
  }

  // The same for the operator that takes sets of moved cells.
  std::unique_ptr<VyrTopFlexiblePlus> MakeOperatorOnSets() {
    // Fits kOneGoes only, whose band ends on the walls 7 and 10. The operator is returned before
    // it runs, so a test can still add to it.
    std::unique_ptr<VyrTopFlexiblePlus> flexible(VyrCreateFlexiblePlusOperator(factory_, &data_, solid_));
    flexible->SetCRTLevel(100);
    flexible->SetCheckResultMode(0);
    VyrFace* const band = before_->GetFace(kBand);
    flexible->VanishFace(band);
    for (const std::size_t end : {7, 10}) flexible->VanishEdge(before_->GetEdge(kBand, end));
    // Both borders of the band get the same curve and limits, and so come to lie on each other as
    // the new ridge.
    for (const std::size_t half : {kLeft, kRight}) {
      flexible->SetLaydownEdge(before_->GetEdge(kBand, half), ridge_->GetCurve(), ridge_->GetLimits());
    }
    // The floor and the far walls, 3 to 5, are left out since they are the same in both houses.
    for (const std::size_t side : {1, 2, 6, 7, 8, 9, 10, 11}) {
      VyrSurface* const surface = after_->GetSurface(side - 1);
      const VyrSurLimits limits = surface->GetLimits();
      flexible->SetFaceSurface(before_->GetFace(side), surface, &limits, -1);
    }
    for (VyrVertex* const corner : CellsOf<VyrVertex>(band)) {
      flexible->SetVertexPoint(corner, CellAt<VyrVertex>(wanted_, corner->GetMathPoint())->GetMathPoint(), 0);
    }
    return flexible;
  }

  std::optional<Polytope> before_, after_;
  VyrBody *solid_ = nullptr, *wanted_ = nullptr;
  VyrEdge* ridge_ = nullptr;
};

TEST_P(VanishingBandTest, RoofClosesOverIt) {
  const Band& it = GetParam();
  MakeHouses(it);
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(level_));
  // The journal has to be in place before the run, for it is asked afterwards what became of each
  // cell.
  data_.SetJournal(journal.get());
  const std::unique_ptr<VyrTopFlexibleBRep> flexible(VyrCreateFlexibleBRepOperator(factory_, &data_, solid_));
  VyrTopFlexibleBRepImp& options = *flexible->GetImplementation();
  options.SetCRT(100);
  VyrFace* const band = before_->GetFace(kBand);
  options.Vanish(band);
  for (const std::size_t half : {kLeft, kRight}) {
    flexible->SetLaydownEdge(before_->GetEdge(kBand, half), ridge_->GetCurve(), ridge_->GetLimits());
    flexible->SetNewSurface(before_->GetFace(half), after_->GetSurface(half - 1));
  }
  for (const std::size_t end : {kFront, kFront + it.front.size()}) {
    for (std::size_t wall = end; wall < end + it.front.size(); ++wall) {
      flexible->SetNewSurface(before_->GetFace(wall), after_->GetSurface(wall - 1));
    }
    for (const std::size_t wall : it.vanishing) options.Vanish(before_->GetEdge(kBand, end + wall));
    // An edge between a wall and the band survives by getting another neighbour in place of the
    // band. A wall as new neighbour is shifted to the end at hand: with four walls, kFront + 2
    // stays 8 at the front and becomes 8 - 6 + 10 = 12 at the back. A half of the roof keeps its
    // index.
    for (const auto& [wall, side] : it.moved) {
      options.ChangeAdjFace(before_->GetEdge(kBand, end + wall), band,
                            before_->GetFace(side < kFront ? side : side - kFront + end));
    }
    if (it.nbFlatCorners == 0) continue;
    // The corner between the two inner walls stays on their common edge, where the surfaces do not
    // determine its position. Any point inside the edge would do, so one is taken from the wanted
    // body, whose indexes are one lower.
    flexible->SetTargetPoint(before_->GetCorner(kBand, end + 1, end + 2),
                             after_->GetEdge(end, end + 1)->GetRepresentativePoint());
  }
  for (VyrVertex* const corner : CellsOf<VyrVertex>(band)) {
    // Three faces find their corner by themselves.
    const VyrVertex* const place = CellAt<VyrVertex>(wanted_, corner->GetMathPoint());
    // The middle corner at x = 0 already has its target from the loop above; the outer corners are
    // at x = -2 and 2.
    if (it.nbFlatCorners != 0 && std::abs(corner->GetMathPoint().GetX()) < 1) continue;
    if (place->GetNbBoundedCells(wanted_) > 3) flexible->SetTargetPoint(corner, place->GetMathPoint());
  }
  flexible->Run();

  VyrBody* const body = Keep(flexible->GetResult());
  ExpectWanted(body, it.nbFlatCorners);

  VyrListPtrVyrCell gone{band};
  for (const std::size_t wall : it.vanishing) {
    gone.Append(before_->GetEdge(kBand, kFront + wall));
    gone.Append(before_->GetEdge(kBand, kFront + it.front.size() + wall));
  }
  // Each face, edge and vertex must end in exactly one cell of the result, except the band and its
  // vanishing edges, which end in none. Cells that merge, like the two borders of the band, still
  // have one successor each.
  for (VyrCell* const cell : CellsOf<VyrCell>(solid_)) {
    if (cell->GetDimension() == 3) continue;
    VyrListPtrVyrGeometry lasts;
    journal->FindLasts(cell, lasts);
    // Stops before lasts[1], the first entry of a list that counts from 1, is read from an empty
    // one.
    ASSERT_EQ(lasts.Size(), gone.Locate(cell) ? 0 : 1);
    EXPECT_TRUE(lasts.Size() == 0 || static_cast<VyrCell*>(lasts[1])->IsIn(body));
  }
}

TEST_F(VanishingBandTest, SetsOfCellsTakeVanishingOnesToo) {
  MakeHouses(kOneGoes);
  const auto flexible = MakeOperatorOnSets();
  flexible->Run();
  ExpectWanted(Keep(flexible->GetResult()));
}

// Behind a switch the run is tried on a copy in a model of its own. It gives no result but tells whether it succeeds.
TEST_F(VanishingBandTest, IsTriedOnACopy) {
  MakeHouses(kOneGoes);
  const auto tryIt = [&] {
    // EXPECT_EXIT runs this in a child process, so the variables do not reach the other tests.
    setenv("VyrDevelopmentStage", "TRUE", 1);
    setenv("FlexPlus_DbgSimCRT", "Yes", 1);
    const auto flexible = MakeOperatorOnSets();
    const auto hopeless = MakeOperatorOnSets();
    // This edge, between the left half and the outer front wall, is still there in the wanted
    // house. Asking for its removal as well gives a run that has to fail, which shows that the
    // returned code tells both outcomes apart.
    hopeless->VanishEdge(before_->GetEdge(kLeft, kFront));
    const bool isDone = flexible->Run() == 0 && hopeless->Run() == 1;
    // Leaves the child at once, without destructors or exit handlers, and hands the outcome to the
    // parent as exit code.
    std::_Exit(isDone && !flexible->GetResult() ? 0 : 1);
  };
  EXPECT_EXIT(tryIt(), testing::ExitedWithCode(0), "");
}

// Behind another one only the faces that are to vanish are shown, among their neighbours.
TEST_F(VanishingBandTest, IsShownInPlaceOfARun) {
  MakeHouses(kOneGoes);
  const auto show = [&] {
    setenv("VyrDevelopmentStage", "TRUE", 1);
    setenv("VyrTopHeal_DbgVisuCRT", "Yes", 1);
    std::ostringstream out;
    VyrKroOutput::GetOut().ChangeOstream(&out);
    try {
      MakeOperatorOnSets()->Run();
    } catch (const VyrError&) {
      // There is no result.
    }
    const std::size_t at = out.str().find("\nBody_");
    if (at == std::string::npos) std::_Exit(1);
    // The searched text has six characters with its line break, so the number starts at + 6:
    // "\nBody_57" gives the tag 57.
    const auto* const shown = VyrAs<VyrBody>(factory_->FindObjectFromTag(std::stoul(out.str().substr(at + 6))));
    // Five faces are the band and the four that share an edge with it: both halves and the walls 7
    // and 10. Code 1 means that no body was printed, code 2 that it was not the expected one.
    std::_Exit(shown && shown->GetNbCells(2) == 5 ? 0 : 2);
  };
  EXPECT_EXIT(show(), testing::ExitedWithCode(0), "");
}

// Round halves that touch the band touch each other when it has gone.
TEST_F(VanishingBandTest, RoundHalvesStaySmooth) {
  MakeHouses(kOneGoes);
  // Filled by makeRound and overwritten by each call. The call for after_ must come last, because
  // its surfaces are the targets further down.
  VyrSurface* round[2] = {};
  // Puts round halves on a house, which touch the horizon in lines at a distance from the middle.
  const auto makeRound = [&](const Polytope& house, std::size_t left, double distance) {
    const std::unique_ptr<VyrTopFlexibleBRep> flexible(
        VyrCreateFlexibleBRepOperator(factory_, &data_, house.GetBody()));
    VyrListPtrVyrVertex corners;
    VyrListPtrVyrEdge borders;
    for (const int i : {0, 1}) {
      const double radius = i == 0 ? 40 : 60;
      // The axis runs along y, one radius below z = 10, so each cylinder touches the horizontal
      // plane in one line. At distance 2 these are the borders of the band; at distance 0 both
      // lines are the ridge, where the halves touch each other.
      const VyrMathAxis axis({i == 0 ? -distance : distance, 0, 10 - radius}, {0, 0, 1}, {1, 0, 0}, {0, 1, 0});
      VyrFace* const half = house.GetFace(left + i);
      flexible->SetNewSurface(half, round[i] = factory_->CreateCylinder(axis, radius, -1, 1, -50, 50));
      // On the house without a band both passes find the same ridge, which must be laid down only
      // once.
      borders.AppendIfAbsent(distance == 0 ? house.GetEdge(left, left + 1) : house.GetEdge(kBand, left + i));
    }
    for (VyrEdge* const border : borders) {
      // Surfaces that touch do not cross in a clear line, so the borders are told to stay on their
      // present curves, and their ends on their present points.
      flexible->SetLaydownEdge(border, border->GetCurve(), border->GetLimits());
      for (VyrVertex* const end : CellsOf<VyrVertex>(border)) flexible->SetTargetPoint(end, end->GetMathPoint());
    }
    flexible->Run();
    return Keep(flexible->GetResult());
  };
  VyrBody* const solid = makeRound(*before_, kLeft, 2);
  wanted_ = makeRound(*after_, kLeft - 1, 0);
  ASSERT_TRUE(solid && wanted_);

  const std::unique_ptr<VyrTopFlexibleBRep> flexible(VyrCreateFlexibleBRepOperator(factory_, &data_, solid));
  VyrTopFlexibleBRepImp& options = *flexible->GetImplementation();
  options.SetCRT(100);
  // The round solid is not stored in before_, which still describes the flat one. Its cells are
  // therefore found by position.
  options.Vanish(CellAt<VyrFace>(solid, {0, 10, 10}));
  for (const double y : {0, 20}) options.Vanish(CellAt<VyrEdge>(solid, {0, y, 10}));
  for (const int i : {0, 1}) {
    const double x = i == 0 ? -2 : 2;
    flexible->SetLaydownEdge(CellAt<VyrEdge>(solid, {x, 10, 10}), ridge_->GetCurve(), ridge_->GetLimits());
    VyrFace* const half = CellAt<VyrFace>(solid, {3.5 * x, 10, 9.5});
    flexible->SetNewSurface(half, round[i]);
    // Shifts the half towards the middle: for x = -2 it moves by +2, which takes the line where it
    // touches the band from x = -2 to the ridge at x = 0.
    options.SetTransfo(half, VyrMathTransformation(VyrMath3x3Matrix(), {-x, 0, 0}), 0);
    for (const double y : {0, 20}) {
      flexible->SetTargetPoint(CellAt<VyrVertex>(solid, {x, y, 10}), {0, y, 10});
    }
  }
  for (std::size_t wall = kFront; wall < kFront + 2 * kOneWall.size(); ++wall) {
    VyrMathBox box;
    // The flat house provides a point near each wall, by which the same wall is found in the round
    // solid.
    before_->GetFace(wall)->GetBoundingBox(box);
    flexible->SetNewSurface(CellAt<VyrFace>(solid, box.GetCenter()), after_->GetSurface(wall - 1));
  }
  // A trace only tells what the run finds.
  const auto trace = [&] {
    setenv("VyrDevelopmentStage", "TRUE", 1);
    setenv("VyrTopHeal_DbgMode", "Yes", 1);
    std::ostringstream out;
    VyrKroOutput::GetOut().ChangeOstream(&out);
    const bool isDone = flexible->Run() == 0;
    std::_Exit(isDone && out.str().find("HVtx::ComputeGuides") != std::string::npos ? 0 : 1);
  };
  EXPECT_EXIT(trace(), testing::ExitedWithCode(0), "");
  // The traced run happened in the child process, so this operator has not run yet here.
  flexible->Run();
  ExpectWanted(Keep(flexible->GetResult()));
}

// A wedge of the roof ends where two bands meet.
TEST_F(VanishingBandTest, TwoThatMeetInACornerGoTogether) {
  constexpr double kFlat = 0.004, kSteep = 0.25;
  const VyrMathPoint tip(0, 0, 10);
  // The slope along y makes the borders fan out. A band and the wedge meet where x = -0.15 * y or
  // x = 0.15 * y, which gives x = -3 and 3 at y = 20 and a single point at the tip.
  const auto slope = [](const VyrMathPoint& through, double by) -> Side {
    return {through, {by, -0.15 * std::abs(by), 1}};
  };
  const auto wall = [](double x, double y, double headingX, double headingY) -> Side {
    return {{x, y, 0}, {headingX, headingY, 0}};
  };
  // Two bands, left half, wedge, right half. The wanted list lacks the bands, so its indexes are
  // lower by two.
  std::vector<Side> sides = {slope(tip, -kFlat), slope(tip, kFlat), slope({-2, 0, 10 - 2 * kFlat}, -2 * kFlat),
                             slope(tip, 0), slope({2, 0, 10 - 2 * kFlat}, 2 * kFlat)};
  std::vector<Side> wantedSides = {slope(tip, -kSteep), slope(tip, 0), slope(tip, kSteep)};
  // Those on which the bands end come first.
  for (const Side& side : {wall(0, 0, 0, -1), wall(-3, 20, -1, 1.85), wall(3, 20, 1, 1.85), wall(0, 20, 0, 1),
                           wall(-2, 0, -0.3, -1), wall(2, 0, 0.3, -1), wall(-4.85, 19, -1, 1), wall(4.85, 19, 1, 1),
                           wall(-12, 0, -1, 0), wall(12, 0, 1, 0), Side{{0, 0, 0}, {0, 0, -1}}}) {
    sides.push_back(side);
    wantedSides.push_back(side);
  }
  before_.emplace(*factory_, sides);
  after_.emplace(*factory_, wantedSides);
  solid_ = Keep(before_->GetBody());
  wanted_ = Keep(after_->GetBody());

  const std::unique_ptr<VyrTopFlexibleBRep> flexible(VyrCreateFlexibleBRepOperator(factory_, &data_, solid_));
  VyrTopFlexibleBRepImp& options = *flexible->GetImplementation();
  options.SetCRT(100);
  for (std::size_t side = 2; side < sides.size(); ++side) {
    flexible->SetNewSurface(before_->GetFace(side), after_->GetSurface(side - 2));
  }
  constexpr std::size_t kWedge = 3, kUnderTip = 5;
  // Band 0 lies between the left half and the wedge, band 1 between the wedge and the right half.
  // Both borders of a band go to the line between its half and the wedge.
  for (const std::size_t band : {0, 1}) {
    const std::size_t half = band == 0 ? 2 : 4;
    const VyrEdge* const ridge = after_->GetEdge(half - 2, kWedge - 2);
    options.Vanish(before_->GetFace(band));
    for (const std::size_t border : {half, kWedge}) {
      flexible->SetLaydownEdge(before_->GetEdge(band, border), ridge->GetCurve(), ridge->GetLimits());
    }
    // Both bands end on the wall under the tip, and each on a back wall of its own: side 6 for
    // band 0, side 7 for band 1. These edges remain and get the half as neighbour.
    for (const std::size_t end : {kUnderTip, kUnderTip + 1 + band}) {
      options.ChangeAdjFace(before_->GetEdge(band, end), before_->GetFace(band), before_->GetFace(half));
    }
  }
  // These points are the same before and after, but more than three faces meet in them, so they
  // are given explicitly.
  for (const VyrMathPoint& corner : {tip, VyrMathPoint(-3, 20, 10), VyrMathPoint(3, 20, 10)}) {
    flexible->SetTargetPoint(CellAt<VyrVertex>(solid_, corner), corner);
  }
  flexible->Run();
  ExpectWanted(Keep(flexible->GetResult()));
}

// The name of each band becomes part of the test's name, so it must be unique and made of letters
// and digits.
INSTANTIATE_TEST_SUITE_P(
    Ends, VanishingBandTest,
    testing::Values(
        kOneGoes, Band{"TwoGo", kTwoWalls, 0, Gather, {1, 2}, {}},
        Band{"OneToTheRoof", kOneWall, 2, Stay, {}, {{1, kLeft}}},
        Band{"TwoToOneHalf", kTwoWalls, 2, Stay, {}, {{1, kLeft}, {2, kLeft}}},
        Band{"TwoToBothHalves", kTwoWalls, 0, Stay, {}, {{1, kLeft}, {2, kRight}}},
        Band{"OneToAWallOneToTheRoof",
             kTwoWalls,
             2,
             [](House& house) {
               house.front[1].through = {-2, 0, 10};
               house.front[2] = Wall(2, 0, 0, -1);
               // Reads the two inner walls, so it has to follow their changes. The outer wall is
               // then led through the corner that they form with the left half.
               Meet(house.front[1], house.front[2], house.left, house.front[0].through);
             },
             {},
             {{1, kFront + 2}, {2, kLeft}},
             2},
        Band{"OneToAWall", kTwoWalls, -2, GatherRightWalls, {2}, {{1, kFront + 2}}, 2},
        Band{"OneToAWallFromACornerOfFive", kTwoWallsAndHip, -2, GatherRightWalls, {2}, {{1, kFront + 2}}, 2, true},
        Band{"OneToAWallInACornerOfFive", kTwoWallsAndHip, -2, GatherRightWalls, {1}, {{2, kFront + 1}}, 2, true},
        Band{"OneToItsHalf",
             kTwoWalls,
             0,
             [](House& house) { house.front[3].through = house.front[2].through; },
             {2},
             {{1, kLeft}}},
        Band{"OneToTheOtherHalf",
             kTwoWalls,
             -2,
             [](House& house) { Meet(house.front[1], house.front[2], house.right, house.front[3].through); },
             {2},
             {{1, kRight}}},
        Band{"MiddleOfThreeToTheRoof",
             kThreeWalls,
             1,
             [](House& house) {
               // The outer left wall now passes through the corner of walls 1 and 2 with the left
               // half, so wall 1 reaches the roof only in that point.
               Meet(house.front[1], house.front[2], house.left, house.front[0].through);
               // Wall 3 passes through (1, -0.3, 10), and so does wall 2. With the ridge at x = 1,
               // the last three walls and both halves meet there, and wall 3 loses its edge with
               // the roof.
               house.front[4].through = house.front[3].through;
             },
             {1, 3},
             {{2, kLeft}}}),
    [](const auto& test) { return test.param.name; });
}  // namespace

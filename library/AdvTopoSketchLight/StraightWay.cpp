/*
 * Looks for a short straight way between two points of a shell by sending rays over its planes and
 * cylinders. FlatFace finds where a ray leaves a face in the parameters, and StraightWayFinder
 * carries it over the edge into the next face. A ray that passes near the aim is corrected by
 * turning it, or by halving between two rays that see the aim on opposite sides. The length found
 * so far bounds the later rays. FindStraightWay searches from both ends and gives the result in
 * the direction of the caller.
 */
#include "StraightWay.h"

#include <algorithm>
#include <map>

#include "GeodesicFan.h"
#include "NormalInShell.h"
#include "SmoothBorder.h"
#include "TopoGeodesicChangeFace.h"
#include "VyrAs.h"
#include "VyrCellsOf.h"
#include "VyrCylinder.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceTree.h"
#include "VyrGeoFactory.h"
#include "VyrMathBox.h"
#include "VyrSearchPointOnFaces.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

namespace {

// On a plane or a cylinder, where a straight way is straight in the parameters.
bool IsUnrollable(const VyrFace& face) {
  return face.IsFlat() || VyrAs<VyrCylinder>(face.GetBasicSurface());
}

class FlatFace {
public:
  FlatFace(VyrFace* face, VyrBody* shell)
      : face_(face), shell_(shell), surface_(face->GetSurface()), border_(VyrFaceBorder::Get(face)) {
    isFlat_ = IsUnrollable(*face);
    for (const int i : {0, 1}) periods_[i] = surface_->GetPeriod(i + 1);
    for (const VyrBorderUse use : border_->GetUses()) edges_[use.pcurve] = use.edge;
  }
  bool IsFlat() const { return isFlat_; }

  // What changes in the parameters along a direction.
  VyrMathVector2D Flatten(const VyrMathPoint2D& at, const VyrMathVector& direction) const {
    // Projects on the two derivatives, which works where they are perpendicular. Where `du` has
    // length 2, a direction of length 4 along it gives 4 * 2 / 4 = 2.
    VyrMathVector du, dv;
    surface_->EvalFirstDerivatives({at.GetX(), at.GetY()}, du, dv);
    return {direction * du / du.SquareNorm(), direction * dv / dv.SquareNorm()};
  }
  VyrMathVector Unflatten(const VyrMathPoint2D& at, const VyrMathVector2D& way) const {
    VyrMathVector du, dv;
    surface_->EvalFirstDerivatives({at.GetX(), at.GetY()}, du, dv);
    return du * way.GetX() + dv * way.GetY();
  }
  VyrMathPoint EvalPoint(const VyrMathPoint2D& at) const { return surface_->EvalPoint({at.GetX(), at.GetY()}); }

  struct Exit {
    double share = 1;  // of the way
    VyrEdge* edge = nullptr;
    VyrFace* next = nullptr;
  };
  // Where a way leaves the face.
  Exit FindExit(const VyrMathPoint2D& from, const VyrMathVector2D& way) const {
    // Solves start + share * way = chord.start + place * along with cross products. For a start at
    // 0, way (4, 0) and a chord from (1, -1) to (1, 1), `way ^ along` is 8, so the share is 2 / 8
    // = 0.25 and the place 4 / 8 = 0.5.
    Exit exit;
    VisitTurns([&](const VyrMathVector2D& turn) {
      const VyrMathPoint2D start = from - turn;
      for (const auto& chain : border_->GetFlatBorder().GetChains()) {
        chain->VisitChords(start, start + way, [&](const VyrFlatChain::Chord& chord) {
          const VyrMathVector2D along = chord.end - chord.start, out = chord.start - start;
          const double sense = (way ^ along) * border_->GetFlatBorder().GetSide();
          // Only chords crossed from inside to outside count. This keeps a ray from being stopped
          // by the edge over which it has just come in, and keeps the divisors below from being 0.
          if (sense <= 0) return;
          const double share = (out ^ along) / (way ^ along), place = (out ^ way) / (way ^ along);
          // The share starts at 1, so hits beyond the way drop out and the nearest one remains.
          if (share < 0 || share >= exit.share || place < 0 || place > 1) return;
          const auto found = edges_.find(chain->GetPieces()[chord.piece].curve);
          VyrEdge* const edge = found == edges_.end() ? nullptr : found->second;
          // A seam has the face itself on both sides, so the way runs on over it into another
          // turn.
          const bool isSeam = edge && edge->GetSideInFace(face_) == 2;
          if (!isSeam) exit = {share, edge};
        });
      }
    });
    if (exit.edge) GetAdjFace(shell_, face_, exit.edge, exit.next);
    return exit;
  }
  // Calls `visit` with the whole turns by which a place may lie elsewhere.
  template <class Visit>
  void VisitTurns(Visit visit) const {
    // One turn back, none and one turn on for each periodic parameter; a face without periods gets
    // a single visit with no shift.
    const int most[2] = {periods_[0] > 0 ? 1 : 0, periods_[1] > 0 ? 1 : 0};
    for (int u = -most[0]; u <= most[0]; ++u) {
      for (int v = -most[1]; v <= most[1]; ++v) visit(VyrMathVector2D(u * periods_[0], v * periods_[1]));
    }
  }

private:
  VyrFace* face_;
  VyrBody* shell_;
  const VyrSurface* surface_;
  std::shared_ptr<const VyrFaceBorder> border_;
  std::map<const VyrPCurve*, VyrEdge*> edges_;
  double periods_[2];
  bool isFlat_;
};

class StraightWayFinder {
public:
  StraightWayFinder(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd& first, const VyrGeodesicEnd& second,
                    double longest)
      : run_(run), start_(GetFirstVertex(first.laid)), aim_(GetFirstVertex(second.laid)->GetMathPoint()) {
    const VyrMathVector chord = aim_ - start_->GetMathPoint();
    found_.length = longest;
    places_ =
        VyrSearchPlacesOnFaces(run.factory, run.topData, VyrCellsOf<VyrFace>(run.shell), GetFirstVertex(second.laid));
    for (const int sense : {1, -1}) fans_.emplace_back(run.factory, run.shell, start_, chord, sense);
  }

  StraightWay Find(bool alongBorders) {
    const double longest = found_.length;
    alongBorders ? SearchAlongBorders() : SearchAllRound();
    return found_.length < longest ? found_ : StraightWay();
  }

private:
  void SearchAllRound() {
    constexpr int kRays = 180, kMostHalvings = 3;
    bool isOpen = false;  // the first fan ends at the border of the shell
    for (const GeodesicFan& fan : fans_) {
      if (&fan != &fans_[0] && !isOpen) break;
      View before;
      for (int i = 0; i < kRays; ++i) {
        // Rays stand in the middle of their steps: over a whole of 360 degrees they leave at 1, 3,
        // 5 degrees and so on.
        const double angle = (i + 0.5) * fan.GetWhole() / kRays;
        isOpen |= !fan.GetRay(angle).face;
        if (isOpen && !fan.GetRay(angle).face) break;
        View view = Look({&fan}, angle);
        SearchBetween({&fan}, before, view, i == 0 ? 0 : kMostHalvings);
        before = std::move(view);
      }
    }
  }

  // Round walls stand in the way of what lies behind them. A line may follow their foot, and leave it anywhere.
  void SearchAlongBorders() {
    constexpr int kRays = 60;
    const VyrMathPoint start = start_->GetMathPoint();
    for (const VyrPlaceOnFace& place :
         VyrSearchPlacesOnFaces(run_.factory, run_.topData, VyrCellsOf<VyrFace>(run_.shell), start_)) {
      if (!GetFlat(place.face).IsFlat()) continue;
      for (const SmoothBorder& border : SmoothBorder::FindAt(place.face, start, run_.tolerance)) {
        View before;
        for (int i = 0; i < kRays; ++i) {
          const double length = i * border.GetLength() / kRays;
          if (length >= found_.length) break;
          View view = Look({nullptr, &border}, length);
          for (const Sight& sight : view.sights) {
            if (const Sight* const same = FindSame(before, view, sight)) {
              Close({nullptr, &border}, before, *same, view, sight);
            }
          }
          before = std::move(view);
        }
      }
    }
  }

  // What rays leave: the start at an angle, or a border that runs on from it after a length.
  struct Source {
    // Exactly one of the two is set. `at` is an angle for the fan and a length for the border.
    const GeodesicFan* fan = nullptr;
    const SmoothBorder* border = nullptr;

    GeodesicFan::Ray GetRay(double at) const { return fan ? fan->GetRay(at) : border->GetRay(at); }
  };
  // The aim as it is seen from a ray, laid out flat.
  struct Sight {
    // `ahead` counts from the start of the way, over the faces passed; `aside` is signed, and its
    // change of sign tells that the aim lies between two rays.
    double ahead, aside;
    bool isReached;              // the ray comes as far in that face
    VyrMathVector arriving;      // at the aim
    VyrMathVector2D turn;        // by which the aim is seen elsewhere in the face
    std::size_t edges, corners;  // passed before
  };
  struct View {
    double at = 0;  // the source
    std::vector<Sight> sights = {};
    std::vector<const VyrEdge*> edges = {};
    std::vector<VyrMathPoint> corners = {};
  };

  // The sight over the same edges.
  static const Sight* FindSame(const View& other, const View& view, const Sight& sight) {
    for (const Sight& own : other.sights) {
      // Comparing the counts first makes sure that `other.edges` is long enough for std::equal.
      if (own.edges == sight.edges && own.turn == sight.turn &&
          std::equal(view.edges.begin(), view.edges.begin() + sight.edges, other.edges.begin())) {
        return &own;
      }
    }
    return nullptr;
  }

  // Made once for each face. References stay valid while others are added, because std::map does
  // not move its entries.
  const FlatFace& GetFlat(VyrFace* face) { return flat_.try_emplace(face, face, run_.shell).first->second; }

  View Look(const Source& source, double from) {
    constexpr int kMostFaces = 64;
    View view{from};
    const GeodesicFan::Ray ray = source.GetRay(from);
    VyrFace* face = ray.face;
    VyrMathPoint2D at(ray.at.GetU(), ray.at.GetV());
    VyrMathVector direction = ray.direction;
    double walked = 0;
    // The length along the border counts as walked, and the place where the ray leaves it becomes
    // a corner of the way.
    if (source.border) {
      walked = from;
      view.corners.push_back(ray.face->GetSurface()->EvalPoint(ray.at));
    }
    for (int i = 0; face && i < kMostFaces && walked < found_.length; ++i) {
      const FlatFace& flat = GetFlat(face);
      if (!flat.IsFlat()) break;
      const double rest = found_.length - walked;
      // The way is as long as the bound still allows. With 20 left and an exit at a share of 0.25,
      // 5 are walked in this face.
      const VyrMathVector2D way = flat.Flatten(at, direction) * rest;
      const FlatFace::Exit exit = flat.FindExit(at, way);
      const double length = exit.share * rest;
      const VyrMathVector normal = EvalNormalInShell(run_.shell, face, {at.GetX(), at.GetY()});
      const VyrMathPoint2D end = at + way * exit.share;
      VyrMathVector arriving = flat.Unflatten(end, way);
      arriving.Normalize();
      for (const VyrPlaceOnFace& place : places_) {
        if (place.face != face) continue;
        const VyrMathPoint2D aim(place.at.GetU(), place.at.GetV());
        flat.VisitTurns([&](const VyrMathVector2D& turn) {
          const VyrMathVector off = flat.Unflatten(at, aim + turn - at);
          const double ahead = off * direction;
          if (walked + ahead <= run_.tolerance) return;
          // An aim beyond the reach of the ray in this face is still kept as a sight: it shows
          // where to turn, but Take refuses it.
          const bool isReached = ahead > -run_.tolerance && ahead < length + run_.tolerance;
          view.sights.push_back({walked + ahead, off * (normal ^ direction), isReached, flat.Unflatten(aim, way), turn,
                                 view.edges.size(), view.corners.size()});
        });
      }
      if (!exit.next) break;
      // Comes after the sights of this face, whose counts must leave out the edge over which the
      // ray goes on.
      view.edges.push_back(exit.edge);
      walked += length;
      const VyrMathPoint point = flat.EvalPoint(end);
      for (VyrVertex* const corner : {exit.edge->GetStartVertex(), exit.edge->GetEndVertex()}) {
        const VyrMathPoint place = corner->GetMathPoint();
        const double close = 2 * run_.tolerance;
        const bool isPassed = place.DistanceTo(point) < close && place.DistanceTo(aim_) > close &&
                              place.DistanceTo(start_->GetMathPoint()) > close;
        const auto isSame = [&](const VyrMathPoint& known) { return known.DistanceTo(place) < close; };
        if (isPassed && std::ranges::none_of(view.corners, isSame)) view.corners.push_back(place);
      }
      VyrSurParam entered;
      exit.next->GetSurface()->GetParam(point, entered);
      const VyrMathVector before = EvalNormalInShell(run_.shell, face, {end.GetX(), end.GetY()});
      direction = GoOverFold(arriving, before, EvalNormalInShell(run_.shell, exit.next, entered));
      direction.Normalize();
      face = exit.next;
      at = {entered.GetU(), entered.GetV()};
    }
    return view;
  }

  // Where the second ray leads, and between the two: more closely where they part.
  void SearchBetween(const Source& source, const View& one, const View& other, int halvings) {
    // Views over different edges may hide a narrow strip of faces between them. Three halvings
    // make up to 8 steps out of one, with 7 more rays.
    if (halvings > 0 && one.edges != other.edges) {
      const View middle = Look(source, (one.at + other.at) / 2);
      SearchBetween(source, one, middle, halvings - 1);
      SearchBetween(source, middle, other, halvings - 1);
      return;
    }
    for (const Sight& sight : other.sights) {
      TurnTo(*source.fan, other.at, sight);
      if (const Sight* const same = FindSame(one, other, sight)) Close(source, one, *same, other, sight);
    }
  }

  // Over straight edges the aim lies where it is seen. A ray that leads exactly through a corner does so on one side of
  // it.
  void TurnTo(const GeodesicFan& fan, double angle, const Sight& sight) {
    constexpr double kMostTurn = 0.2;
    // With 10 ahead and 1 aside, the ray turns by about 0.0997. Look leaves out sights within the
    // tolerance of the start, so the length is not 0.
    const double length = std::hypot(sight.ahead, sight.aside), turn = std::atan2(sight.aside, sight.ahead);
    if (length >= found_.length - run_.tolerance || std::abs(turn) > kMostTurn) return;
    // Moves the arrival by a tenth of the tolerance, within the half that Take allows to a fan.
    const double beside = 0.1 * run_.tolerance / length;
    for (const double off : {0.0, beside, -beside}) {
      const double own = angle + turn + off;
      if (own >= 0 && fan.GetRay(own).face && Take({&fan}, Look({&fan}, own))) return;
    }
  }

  // The aim lies between two rays over the same edges.
  void Close(const Source& source, const View& one, const Sight& oneSight, const View& other, const Sight& otherSight) {
    constexpr int kMostSteps = 50;
    // The aim lies between the rays only if it is seen on opposite sides.
    if (oneSight.aside * otherSight.aside >= 0) return;
    if (std::min(oneSight.ahead, otherSight.ahead) >= found_.length - run_.tolerance) return;
    double low = one.at, high = other.at;
    for (int i = 0; i < kMostSteps; ++i) {
      const View middle = Look(source, (low + high) / 2);
      const Sight* const sight = FindSame(middle, other, otherSight);
      // Stops as well when the middle ray takes other edges, as its `aside` can no longer be
      // compared. Otherwise the half with the change of sign remains: asides 3 and -1 at 0.2 and
      // 0.4, with 1 at 0.3, leave 0.3 to 0.4.
      if (!sight || Take(source, middle)) return;
      (sight->aside * oneSight.aside > 0 ? low : high) = middle.at;
    }
  }

  // False when the ray does not come to the aim, or not on a shorter way.
  bool Take(const Source& source, const View& view) {
    const double most = (source.fan ? 0.5 : 0.01) * run_.tolerance;
    for (const Sight& sight : view.sights) {
      if (!sight.isReached || std::abs(sight.aside) > most || sight.ahead >= found_.length) continue;
      found_.length = sight.ahead;
      // A way along a border starts out at length 0 and not where the ray leaves it.
      found_.directions[0] = source.GetRay(source.fan ? view.at : 0).direction;
      // Points from the aim back into the way, so that both directions lead away from their
      // points.
      found_.directions[1] = -sight.arriving;
      found_.directions[1].Normalize();
      found_.corners.assign(view.corners.begin(), view.corners.begin() + sight.corners);
      return true;
    }
    return false;
  }

  const VyrGeodesicPtPtRun& run_;
  VyrVertex* start_;
  VyrMathPoint aim_;
  std::vector<VyrPlaceOnFace> places_;
  std::vector<GeodesicFan> fans_;
  std::map<VyrFace*, FlatFace> flat_;
  StraightWay found_;
};

}  // namespace

// A path of this length between the points stays within half of it from their middle. For points 6
// apart and a length of 10 the box reaches 5 from the middle, and each face it finds has to be a
// plane or a cylinder.
bool RunsStraight(const VyrBody* shell, const VyrMathPoint& first, const VyrMathPoint& second, double length) {
  VyrMathBox around(first + (second - first) * 0.5, first + (second - first) * 0.5);
  around.Inflate(length / 2);
  const std::shared_ptr<const VyrFaceTree> tree = VyrFaceTree::Get(VyrCellsOf<VyrFace>(shell));
  return std::ranges::all_of(tree->GetTree().Find(around), [&](int i) { return IsUnrollable(*tree->GetFace(i)); });
}

StraightWay FindStraightWay(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd& first, const VyrGeodesicEnd& second,
                            double longest, bool alongBorders) {
  const double chord =
      GetFirstVertex(first.laid)->GetMathPoint().DistanceTo(GetFirstVertex(second.laid)->GetMathPoint());
  if (chord >= longest) return {};
  const StraightWay there = StraightWayFinder(run, first, second, longest).Find(alongBorders);
  // The way back has to win by more than the tolerance.
  const double shorter = std::min(longest, there.length - run.tolerance);
  // Borders are followed only from the start, so the second search also covers those at the other
  // point.
  StraightWay back = StraightWayFinder(run, second, first, shorter).Find(alongBorders);
  if (back.length >= there.length) return there;
  // Found from the second point, so directions and corners are turned round for the caller.
  std::swap(back.directions[0], back.directions[1]);
  std::ranges::reverse(back.corners);
  return back;
}

// Wires and points in special places of solids whose distances are known in closed form: cut, projected, located,
// measured. Wires are carried on in space, and to the borders of sheets that unroll and of balls; pieces of one are
// joined again. KIND=2 runs one of the checks only, HAIR puts all places a little off.
#include <algorithm>
#include <cmath>
#include <memory>
#include <numeric>
#include <set>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "JoinedSolids.h"
#include "KnownSolid.h"
#include "PatchBody.h"
#include "SplitFactories.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCylinder.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrDistancePointBody.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrError.h"
#include "VyrExtrapolOpWireOnShell.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrHybProject.h"
#include "VyrHybSplit.h"
#include "VyrMathConstants.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrPositionPtVolOperator.h"
#include "VyrSphere.h"
#include "VyrVertex.h"
#include "VyrVolume.h"
#include "VyrWireExtrapolationOpImpl.h"

namespace {
// kRoom is how far measured lengths may be off, kHair a shift far below the resolution.
constexpr double kResolution = 1e-3, kRoom = 5e-3, kHair = 1e-8;

using Field = std::function<double(const VyrMathPoint&)>;

// The ratio runs from 0 to 1 between the limits of the edge, whatever its parameters are.
VyrMathPoint At(const VyrEdge* edge, double ratio) {
  VyrCrvParam at;
  at.SetParam(ratio, edge->GetLimits());
  return edge->GetCurve()->EvalPoint(at);
}

// Length of the part of an edge where a distance is below 0.
double MeasureBelow(const VyrEdge* edge, const Field& distance, double from, double to, double length) {
  constexpr double kShortest = 1e-4;
  const double middle = (from + to) / 2, value = distance(At(edge, middle));
  // A distance changes by no more than the way one goes. If its value in the middle is greater
  // than half the length, its sign is the same all along: 1.5 on a piece of length 2 settles it.
  // Otherwise both halves are looked at, until a piece is so short that its middle decides.
  // Halving the length with the ratio needs edges that run evenly, as lines and arcs do.
  if (length < kShortest || std::abs(value) > length / 2) return value < 0 ? length : 0;
  return MeasureBelow(edge, distance, from, middle, length / 2) + MeasureBelow(edge, distance, middle, to, length / 2);
}
double MeasureBelow(const VyrBody* wire, const Field& distance, double most) {
  // Taking off the limit turns "nearer than most" into "below 0", which the search on an edge asks
  // for.
  const Field above = [&](const VyrMathPoint& at) { return distance(at) - most; };
  double length = 0;
  for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(wire)) {
    length += MeasureBelow(edge, above, 0, 1, edge->GetLength());
  }
  return length;
}

void FindLeast(const VyrEdge* edge, const Field& distance, double from, double to, double length, double& least) {
  constexpr double kExact = 1e-4;
  const double middle = (from + to) / 2, value = distance(At(edge, middle));
  least = std::min(least, value);
  // Nothing on the piece can be less than its middle value without half the length. With 1 as the
  // least so far, a piece of length 2 with 2.5 in the middle reaches 1.5 at best and is dropped.
  if (length < kExact || value - length / 2 > least - kExact) return;
  FindLeast(edge, distance, from, middle, length / 2, least);
  FindLeast(edge, distance, middle, to, length / 2, least);
}
double FindLeast(const VyrBody* wire, const Field& distance) {
  // Handed from edge to edge, so what one has found spares work on the next. Without any edge it
  // stays infinite.
  double least = VyrMathInfinite;
  for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(wire)) {
    FindLeast(edge, distance, 0, 1, edge->GetLength(), least);
  }
  return least;
}

// Empty text means that all is well, here as in all the checks. The limits themselves are not
// allowed, and a value that is no number fails as well.
std::string Tell(const std::string& what, double value, double low, double high) {
  if (value > low && value < high) return "";
  return what + ": " + std::to_string(value) + ", not " + std::to_string(low) + " to " + std::to_string(high);
}

// Where the points of an edge come down, if anywhere.
using Track = std::function<std::optional<VyrMathPoint>(const VyrMathPoint&)>;

double MeasureTrack(const VyrEdge* edge, const Track& track, double from, double to, int depth = 0) {
  // Pieces are halved at least eight times, into 256, before any is trusted, so that a short image
  // between two samples is not missed. The last depth bounds the work at jumps and ends: a line of
  // length 100 is then down to pieces of 4e-7.
  constexpr int kCoarse = 7, kDeepest = 28;
  constexpr double kExact = 1e-6;
  const double half = (from + to) / 2;
  const auto a = track(At(edge, from)), middle = track(At(edge, half)), b = track(At(edge, to));
  // Less than this is a jump, or an end.
  if (depth == kDeepest || (depth > kCoarse && !a && !middle && !b)) return 0;
  if (depth > kCoarse && a && middle && b) {
    const double length = a->DistanceTo(*middle) + middle->DistanceTo(*b);
    if (length < kExact) return length;
    // Nearly straight, and with the middle near the half. The second test finds jumps: halves of
    // 0.001 and 5 also add up to a straight way, but differ by more than half of it, so the search
    // goes on.
    if (length - a->DistanceTo(*b) < kExact && std::abs(a->DistanceTo(*middle) - middle->DistanceTo(*b)) < length / 2) {
      return length;
    }
  }
  return MeasureTrack(edge, track, from, half, depth + 1) + MeasureTrack(edge, track, half, to, depth + 1);
}

// Flat and round faces that follow one another, smoothly or not.
struct Strip {
  Strip(VyrGeoFactory& factory, Dice& dice) : width(dice.Chance(0.5) ? 20 : dice.Between(5, 60)) {
    PatchBody parts(factory);
    VyrMathPoint at;
    // The angle of the way in the plane of x and z. The width lies along y all the time, so the
    // strip unrolls without stretching.
    double heading = 0;
    const int count = 1 + dice.Below(4);
    for (int i = 0; i < count; ++i) {
      const double length = dice.Chance(0.5) ? 10 : dice.Between(4, 30);
      const VyrMathVector way(std::cos(heading), 0, std::sin(heading)), side(0, 1, 0);
      if (dice.Chance(0.5)) {
        VyrPlane* const plane = factory.CreatePlane(VyrMathPlane(at, way, side));
        plane->SetLimits({{0, 0, plane}, {length, width, plane}});
        faces.push_back({plane, 1});
        at += way * length;
      } else {
        // The radius follows from the angle so that the arc is as long as planned: length 10 and
        // angle 0.5 give radius 20.
        const double angle = dice.Between(0.2, 1.2), radius = length / angle;
        const int turn = dice.Chance(0.5) ? 1 : -1;
        // From the axis to the strip. With the way along x and turn 1 it points to -z, so the axis
        // lies above and the strip bends upwards, as the heading does below.
        const VyrMathVector out = (way ^ side) * -turn;
        const VyrMathPoint centre = at - out * radius;
        const VyrMathVector along = out ^ way;  // the width, or against it
        // The axis of the cylinder follows from the other two directions and may point against the
        // width. Then v runs from -width to 0, and Draw has to turn the sign of y.
        const int sense = along * side > 0 ? 1 : -1;
        faces.push_back({factory.CreateCylinder(VyrMathAxis(centre, out, way, along), radius, 0, angle,
                                                sense > 0 ? 0 : -width, sense > 0 ? width : 0),
                         sense});
        // The end of the arc, still reckoned with the old way, so the heading may change only
        // after it.
        at = centre + (out * std::cos(angle) + way * std::sin(angle)) * radius;
        heading += turn * angle;
      }
      parts.AddPatches(faces.back().surface, columns, rows, static_cast<short>(faces.back().sense));
      // Where each face begins on the unrolled strip, with the end of the last: lengths of 10 and
      // 4 give 0, 10, 14. CheckExtension takes a face's range from two neighbours in this list.
      borders.push_back(borders.back() + length);
      // In three of ten cases the next face starts at a kink. The last face has none after it, so
      // isSmooth tells of joints that are really there.
      if (i + 1 == count || !dice.Chance(0.3)) continue;
      heading += dice.Between(-1, 1);
      isSmooth = false;
    }
    shell = parts.MakeShell();
  }

  // Between two places of the unrolled strip on one face.
  VyrCurve* Draw(VyrGeoFactory& factory, int face, const double (&s)[2], const double (&y)[2]) const {
    VyrSurface* const surface = faces[face].surface;
    // Along the strip s counts from its very beginning, so the start of the face is taken off.
    const auto place = [&](int i) { return VyrSurParam(s[i] - borders[face], y[i] * faces[face].sense, surface); };
    return factory.CreatePLine(surface, place(0), place(1));
  }

  struct Face {
    VyrSurface* surface;
    int sense;  // of v along the width
  };
  std::vector<Face> faces;
  std::vector<double> borders{0};
  double width;
  int columns = 2, rows = 2;
  bool isSmooth = true;
  VyrBody* shell = nullptr;
};

// Each check builds something whose measures are known, runs an operator on it and returns empty
// text or the fault. It also returns empty text where the dice give a case without one clear
// answer, so such a seed proves nothing.
class Scene : SearchScene {
public:
  explicit Scene(int seed) : SearchScene(seed) {}

  std::string CheckCut() {
    const KnownSolid solid = MakeSolid(5);
    VyrBody *const shell = MakeFreeShells(solid.Make(*factory_)), *const wire = MakeWire(solid);
    return CheckSides(
        wire, shell, [&](const VyrMathPoint& at) { return solid.GetDistance(at); }, true);
  }

  std::string CheckDistances() {
    const KnownSolid solid = MakeSolid(5);
    VyrBody *const body = solid.Make(*factory_), *const wire = MakeWire(solid);
    const Field distance = [&](const VyrMathPoint& at) { return solid.GetDistance(at); };
    // The distance is negative inside the solid. A wire that enters it is at distance 0 for the
    // operator.
    const double least = std::max(FindLeast(wire, distance), 0.0);
    // The answer must not depend on which body comes first.
    for (const bool isTurned : {false, true}) {
      for (const VyrSkillValue skill : {VyrSkillAdvanced, VyrSkillBasic}) {
        const std::unique_ptr<VyrDistanceMinBodyBody> op(
            VyrCreateDistanceMinTopo(factory_, &data_, isTurned ? wire : body, isTurned ? body : wire, skill));
        // With the basic skill the distance is read right after creation.
        if (skill == VyrSkillAdvanced) op->Run();
        const std::string fault = Tell("wire to solid", op->GetDistance(), least - kRoom, least + kRoom);
        if (!fault.empty()) return fault + (isTurned ? ", turned" : "") + (skill == VyrSkillBasic ? ", basic" : "");
      }
    }
    return "";
  }

  std::string CheckPoints() {
    const KnownSolid solid = MakeSolid(5);
    VyrBody* const body = solid.Make(*factory_);
    VyrVolume* const volume = VyrCellsOf<VyrVolume>(body)[1];
    const std::unique_ptr<VyrDistancePointBody> op(VyrCreateDistancePointBody(body, &data_));
    // One distance operator serves all the points and is run again for each, so this also shows
    // whether it keeps anything from the last one.
    for (int i = 0; i < 20; ++i) {
      const VyrMathPoint at = solid.Pick(dice_);
      const double expected = solid.GetDistance(at);
      const std::string place =
          " of " + std::to_string(at.GetX()) + " " + std::to_string(at.GetY()) + " " + std::to_string(at.GetZ());
      const std::unique_ptr<VyrPositionPtVolOperator> position(VyrCreatePositionPtVolOperator(factory_, at, volume));
      position->Run();
      // On the skin is 0, inside -1, outside 1.
      const int side = std::abs(expected) < kResolution / 2 ? 0 : expected < 0 ? -1 : 1;
      // Close to the resolution either answer will do: at 0.0008 outside, 0 passes as well as 1.
      // At 0.0003 or at 0.002 the side must be right.
      if (position->GetPosition() != side && std::abs(std::abs(expected) - kResolution) > kResolution / 2)
        return "position" + place + " is " + std::to_string(position->GetPosition()) + ", not " + std::to_string(side);
      // What is nearer than the resolution is there.
      const double room = std::abs(expected) < 2 * kResolution ? 2 * kResolution : 1e-4;
      // The distance is compared with its sign, so inside the solid a negative one is expected.
      op->SetPoint(at);
      op->Run();
      const std::string fault = Tell("distance" + place, op->GetDistance(), expected - room, expected + room);
      if (!fault.empty()) return fault;
      if (side == 0)
        if (const std::string lost = CheckPlaceInFaces(body, at); !lost.empty()) return lost + place;
    }
    return "";
  }

  std::string CheckProjection(bool hasDirection) {
    // With a direction the last kind of solid is left out.
    const KnownSolid solid = MakeSolid(hasDirection ? 4 : 5);
    VyrBody *const body = MakeFreeShells(solid.Make(*factory_)), *const wire = MakeWire(solid);
    const VyrMathPoint from = solid.Pick(dice_), to = solid.Pick(dice_);
    VyrMathDirection way(to - from);
    // Where all ways are square to a round face, or a whole line of a cone lies in the direction, there is no one
    // image.
    const Field fromMiddle = [&](const VyrMathPoint& at) { return solid.GetDistanceFromMiddle(at); };
    if (hasDirection ? solid.HasLineAlong(way) : FindLeast(wire, fromMiddle) < 0.01) return "";
    const bool isBounded = dice_.Chance(0.3);
    // Without a bound the reach is infinite, and the operator is not told of any.
    const double reach = isBounded ? solid.GetSize() * dice_.Between(0.05, 0.8) : VyrMathInfinite;
    double low = VyrMathInfinite, high = 0;
    // At an outline a shift far below the resolution can add or remove a whole piece of image. So
    // the length is taken for solids a little smaller and larger, and for a reach a little shorter
    // and longer. Any result between the least and the greatest is right.
    for (const double by : {-2 * kResolution, -kHair, kHair, 2 * kResolution}) {
      for (const double more : {-2 * kResolution, 2 * kResolution}) {
        const double length = MeasureImages(wire, solid.Grown(by), hasDirection ? &way : nullptr, reach + more);
        low = std::min(low, length), high = std::max(high, length);
        // An infinite reach stays the same whatever is added.
        if (!isBounded) break;
      }
    }
    const std::unique_ptr<VyrHybProject> project(
        VyrCreateTopProject(factory_, &data_, wire, body, hasDirection ? &way : nullptr));
    if (isBounded) project->SetMaxDistanceValue(reach);
    project->Run();
    VyrBody* const images = project->GetResult();
    // No result is not a fault here. It counts as length 0, which the limits below accept only if
    // the wire may miss the solid.
    if (const std::string faults = images ? FindFaults(images) : ""; !faults.empty()) return "image: " + faults;
    // Beside the outline of a round face the length changes fast.
    constexpr double kRoomOfImages = 0.03;
    return Tell(isBounded ? "bounded image" : "image", images ? MeasureLength(images) : 0, low - kRoomOfImages,
                high * 1.0001 + kRoomOfImages);
  }

  // Along a great circle of a ball that lacks a part.
  std::string CheckGreatCircle() {
    // The piece of the ball is 60 to 270 degrees wide. It reaches to both poles, or only 30 or 60
    // degrees up and down.
    const double radius = dice_.Chance(0.5) ? 10 : dice_.Between(2, 100), width = VyrPI / 6 * (2 + dice_.Below(8)),
                 half = dice_.Chance(0.4) ? VyrPI / 2 : VyrPI / 6 * (1 + dice_.Below(2));
    PatchBody parts(*factory_);
    parts.AddPatches(factory_->CreateSphere({}, radius, 0, width, -half, half), 1 + dice_.Below(3), 1 + dice_.Below(3));
    VyrBody* const shell = parts.MakeShell();
    // Mostly sixths of the range, which include its ends, so the wire often starts at a border or
    // a pole.
    const auto part = [&](double most) {
      return dice_.Chance(0.3) ? dice_.Between(0, most) : most / 6 * dice_.Below(7);
    };
    const double around = part(width), up = part(2 * half) - half, heading = part(Vyr2PI);
    // The start of the circle as seen from the middle, and the direction to the east there. The
    // heading turns the way from east towards north, and the point at an angle is out times its
    // cosine plus way times its sine.
    const VyrMathVector east(-std::sin(around), std::cos(around), 0),
        out(std::cos(around) * std::cos(up), std::sin(around) * std::cos(up), std::sin(up));
    const VyrMathVector way = east * std::cos(heading) + (out ^ east) * std::sin(heading);
    // Within the border, or by some room beyond it.
    const auto isWithin = [&](double angle, double room) {
      const VyrMathVector at = out * std::cos(angle) + way * std::sin(angle);
      const double flat = std::hypot(at.GetX(), at.GetY());
      double turn = std::atan2(at.GetY(), at.GetX());
      // atan2 gives -180 to 180 degrees, the piece counts from 0 upwards. A turn just below 0
      // stays as it is, so that it still counts as near the first border.
      if (turn < -std::abs(room)) turn += Vyr2PI;
      // At a pole all the meridians meet and the turn means nothing, so there any turn will do.
      // With a negative room this exception falls away, and a pole counts as border.
      return std::abs(std::atan2(at.GetZ(), flat)) < half + room &&
             ((turn > -room && turn < width + room) || flat < room);
    };
    constexpr double kStep = 1e-4, kRound = 1e-7;
    const auto isOn = [&](double angle) { return isWithin(angle, kRound); };
    const double length = dice_.Between(0.05, 0.3);
    double ends[2] = {0, length};
    // The wire given to the operator must lie wholly on the shell, or there is nothing to carry
    // on.
    for (double at = 0; at < length; at += kStep) {
      if (!isOn(at)) return "";
    }
    // What runs along the border follows that; else an end that is there stays.
    if (!isWithin(0, -kRound) && !isWithin(length, -kRound)) return "";
    for (const int side : {0, 1}) {
      // An end on the border stays where it is, the other one is moved out step by step until the
      // next step would leave the shell.
      if (!isWithin(ends[side], -kRound)) continue;
      while (isOn(ends[side] + (side == 0 ? -kStep : kStep)) && ends[1] - ends[0] < 6) {
        ends[side] += side == 0 ? -kStep : kStep;
      }
    }
    // Nearly the full circle: the ends would meet, and the length would not be clear.
    if (ends[1] - ends[0] > 6) return "";
    VyrBody* const wire = MakeArcs(*factory_, VyrMathAxis(VyrMathO, out, way, out ^ way), radius, 0, length, 1);
    const std::unique_ptr<VyrExtrapolOpWireOnShell> op(VyrCreateExtrapolOpWireOnShell(factory_, &data_, wire, shell));
    op->Run();
    VyrBody* const result = op->GetResult();
    if (const std::string faults = result ? FindFaults(result) : "nothing"; !faults.empty()) return "round: " + faults;
    // Each end is found to a step only, so the room grows with the radius: at 100 it is 0.045.
    const double expected = radius * (ends[1] - ends[0]), room = kRoom + 4 * kStep * radius;
    return Tell("round", MeasureLength(result), expected - room, expected + room);
  }

  // Lines go on straight, arcs on their circle: up to the radius by the distance along their tangent, then by length.
  std::string CheckInSpace() {
    const double radius = dice_.Chance(0.5) ? 10 : dice_.Between(1, 50), turn = VyrPI / 12 * (1 + dice_.Below(12));
    const bool isArc = dice_.Chance(0.5);
    const KnownSolid frame = MakeSolid(5);
    const VyrMathAxis& axis = frame.GetAxis();
    // An arc in one to three pieces, or two lines at a right angle, each as long as the radius.
    VyrBody* const wire =
        isArc ? MakeArcs(*factory_, axis, radius, 0, turn, 1 + dice_.Below(3))
              : MakePolyline(*factory_, {axis.GetOrigin(), axis.FromFrame(radius, 0), axis.FromFrame(radius, radius)});
    VyrWireExtrapolationOpImpl op(wire, &data_, nullptr, factory_);
    VyrVertex* ends[2];
    wire->GetDomain(1)->GetExtremities(ends[0], ends[1]);
    double expected = MeasureLength(wire);
    for (VyrVertex* const end : ends) {
      // In three of ten cases an end is left alone, so often only one is carried on.
      if (dice_.Chance(0.3)) continue;
      const double by = radius * (dice_.Chance(0.5) ? 0.25 * (1 + dice_.Below(6)) : dice_.Between(0.01, 2));
      op.SetExtrapolation(end, by);
      // A way along the tangent shorter than the radius gives the angle by its sine: 5 at radius
      // 10 adds 5.24. At the radius a quarter of the circle is reached, and the rest counts as
      // length: 15 adds 15.71 + 5.
      expected += !isArc ? by : by < radius ? radius * std::asin(by / radius) : radius * VyrPI / 2 + by - radius;
    }
    // The arc would run into its own beginning.
    if (isArc && expected > Vyr2PI * radius - kRoom) return "";
    op.Run();
    VyrBody* const result = op.GetResult();
    if (const std::string faults = result ? FindFaults(result) : "nothing"; !faults.empty()) return "space: " + faults;
    return Tell("space", MeasureLength(result), expected - kRoom, expected + kRoom);
  }

  // Of a point: no place is missing where the skin may be a hair off, and none is told twice.
  std::string CheckPointImages(bool hasDirection) {
    const KnownSolid solid = MakeSolid(hasDirection ? 4 : 5);
    VyrBody* const body = MakeFreeShells(solid.Make(*factory_));
    for (int i = 0; i < 10; ++i) {
      const VyrMathPoint from = solid.Pick(dice_), to = solid.Pick(dice_);
      VyrMathDirection way(to - from);
      // From the middle many places of the skin are equally near, so there is no list of images to
      // compare with.
      if (!hasDirection && solid.GetDistanceFromMiddle(from) < 0.01) continue;
      const std::unique_ptr<VyrHybProject> project(
          VyrCreateTopProject(factory_, &data_, MakePointBody(*factory_, from), body, hasDirection ? &way : nullptr));
      project->Run();
      const VyrBody* const result = project->GetResult();
      const VyrListPtrVyrVertex images = result ? VyrCellsOf<VyrVertex>(result) : VyrListPtrVyrVertex();
      const std::string what = "images of point " + std::to_string(i) + ": ";
      for (const VyrVertex* const image : images) {
        const VyrMathPoint at = image->GetMathPoint();
        if (std::abs(solid.GetDistance(at)) > kResolution) return what + "one lies beside the solid";
        const auto isThere = [&](const VyrVertex* other) {
          return other != image && other->GetMathPoint().DistanceTo(at) < kResolution;
        };
        if (std::ranges::any_of(images, isThere)) return what + "one is there twice";
        // The way has length 1, so the norm of the product is the distance from the line. Images
        // behind the point pass too, as a projection looks both ways.
        if (hasDirection && ((at - from) ^ way).Norm() > kResolution) return what + "one lies beside the way";
      }
      // Between a slightly smaller and a slightly larger solid lies all that the operator may take
      // for the skin.
      const KnownSolid small = solid.Grown(-2 * kResolution), large = solid.Grown(2 * kResolution);
      for (int k = 0; k < (hasDirection ? 2 : solid.CountFeet()); ++k) {
        const auto find = [&](const KnownSolid& one) {
          return hasDirection ? one.FindHit(from, way, k == 1) : one.FindFoot(from, k);
        };
        const auto inner = find(small), outer = find(large);
        // If only one of the two is hit, the way just grazes the solid. Then an image may be there
        // or not.
        if (!inner || !outer) continue;
        // On a slanted hit the two places are far apart, so the room grows with the distance
        // between them.
        const double room = inner->DistanceTo(*outer) + kResolution;
        const auto isImage = [&](const VyrVertex* one) { return one->GetMathPoint().DistanceTo(*inner) < room; };
        if (std::ranges::none_of(images, isImage)) return what + "one is missing";
      }
    }
    return "";
  }

  // A block, or a ball, beside another solid.
  std::string CheckNeighbours() {
    const KnownSolid solid = MakeSolid(4);
    // Pushed outwards by half of another place's offset from the origin, so that many stand clear
    // of the solid while some touch or overlap it.
    const VyrMathPoint corner = solid.Pick(dice_) + (solid.Pick(dice_) - solid.GetAxis().GetOrigin()) * 0.5;
    const double size = solid.GetSize() * (dice_.Chance(0.5) ? 0.25 : dice_.Between(0.05, 0.5));
    const VyrMathAxis& axis = solid.GetAxis();
    const VyrMathVector x = axis.GetFirstDirection() * size, y = axis.GetSecondDirection() * size,
                        z = axis.GetThirdDirection() * size;
    const bool isBall = dice_.Chance(0.4);
    double least = 0;
    VyrBody* other = nullptr;
    if (isBall) {
      // The nearest point of a ball lies towards the solid, by its radius nearer than its middle.
      least = solid.GetDistance(corner) - size;
      other = MakeSphere(*factory_, VyrMathAxis(corner, x, y, z), size);
    } else {
      PatchBody parts(*factory_);
      // The product of u and v is the outer normal, so the order of the two differs between
      // opposite faces: y, x at the bottom, x, y at the top.
      const auto add = [&](const VyrMathPoint& at, const VyrMathVector& u, const VyrMathVector& v) {
        VyrPlane* const plane = factory_->CreatePlane(VyrMathPlane(at, u, v));
        plane->SetLimits({{0, 0, plane}, {u.Norm(), v.Norm(), plane}});
        parts.AddPatches(plane, 1, 1);
      };
      add(corner, y, x), add(corner, z, y), add(corner, x, z);
      add(corner + z, x, y), add(corner + x, y, z), add(corner + y, z, x);
      other = parts.MakeSolid();
      // The distance from a convex solid has one valley along each way.
      const auto lead = [](const auto& f) {
        double low = 0, high = 1;
        for (int i = 0; i < 34; ++i) {
          const double third = (high - low) / 3;
          // If the value still falls from the first third to the second, the least one lies above
          // the first, else below the second. 34 rounds, each keeping two thirds, leave a
          // millionth of the side.
          const bool falls = f(low + third) > f(high - third);
          (falls ? low : high) += falls ? third : -third;
        }
        return f((low + high) / 2);
      };
      // The least over c is again a function with one valley in b, and so on, thus three searches
      // in one another do. They take 69 values each, some 330000 in all, so the distance must stay
      // cheap.
      least = lead([&](double a) {
        return lead([&](double b) {
          return lead([&](double c) { return solid.GetDistance(corner + x * a + y * b + z * c); });
        });
      });
    }
    // Bodies that overlap are at distance 0.
    least = std::max(least, 0.0);
    VyrBody* const body = solid.Make(*factory_);
    for (const bool isTurned : {false, true}) {
      const std::unique_ptr<VyrDistanceMinBodyBody> op(VyrCreateDistanceMinTopo(
          factory_, &data_, isTurned ? other : body, isTurned ? body : other, VyrSkillAdvanced));
      op->Run();
      const std::string fault =
          Tell(isBall ? "to a ball" : "to a block", op->GetDistance(), least - kRoom / 10, least + kRoom / 10);
      if (!fault.empty()) return fault + (isTurned ? ", turned" : "");
    }
    return "";
  }

  // Lines and arcs between places of a grid, whose ends lie a little beside them.
  std::string CheckJoin() {
    constexpr int kPlaces = 9;
    // Two ends at one place differ by up to twice the gap in each coordinate, which is 0.87 of the
    // tolerance. So they must always be joined.
    const double tolerance = dice_.Chance(0.5) ? 0.1 : 0.005, gap = dice_.Chance(0.3) ? 0 : tolerance / 4;
    int degree[kPlaces] = {}, edges = 0, inner = 0;
    // Places that are linked carry the same number. At first each is alone.
    std::vector<int> group(kPlaces);
    std::iota(group.begin(), group.end(), 0);
    double length = 0;
    VyrListPtrVyrBody pieces;
    const bool mayBranch = dice_.Chance(0.5);
    std::set<std::pair<int, int>> met;
    for (int count = 1 + dice_.Below(8); count > 0; --count) {
      const int ends[] = {dice_.Below(kPlaces), dice_.Below(kPlaces)};
      // The smaller place comes first, so a pair is met only once, whichever way it runs. Two
      // pieces between the same places would make the outcome harder to foretell.
      if (!met.insert(std::minmax(ends[0], ends[1])).second) continue;
      // Without branches a place takes two ends at most, which leaves open or closed chains.
      if (ends[0] == ends[1] || (!mayBranch && (degree[ends[0]] > 1 || degree[ends[1]] > 1))) continue;
      VyrMathPoint at[2];
      for (const int i : {0, 1}) {
        at[i] = {4. * (ends[i] % 3), 4. * (ends[i] / 3), 0};
        at[i] += VyrMathVector(dice_.Between(-gap, gap), dice_.Between(-gap, gap), dice_.Between(-gap, gap));
        ++degree[ends[i]];
      }
      const int parts = 1 + dice_.Below(3);
      pieces.Append(MakeArc(at[0], at[1], parts));
      // A piece in three parts brings three edges and two vertices between them. Those are counted
      // apart from the places of the grid.
      edges += parts, inner += parts - 1, length += MeasureLength(pieces[pieces.Size()]);
      const int a = group[ends[0]], b = group[ends[1]];
      // The whole group of the first end takes the number of the second, so both are one from now
      // on.
      std::ranges::replace(group, a, b);
    }
    if (!pieces.Size()) return "";
    // A wire can run through a group in one go only if no more than two of its places have an odd
    // number of ends. Three pieces that meet in one place give 3, 1, 1, 1: four odd ones, thus no
    // wire. Two closed loops that share a place have none and are allowed.
    std::map<int, int> odd;  // of each group
    for (int i = 0; i < kPlaces; ++i) {
      if (degree[i]) odd[group[i]] += degree[i] % 2;
    }
    const bool isWire = std::ranges::all_of(odd, [](const auto& it) { return it.second <= 2; });
    const int used = kPlaces - static_cast<int>(std::ranges::count(degree, 0));
    // Two pieces in a chain, of two and three parts, have 5 edges and 3 places with 3 inner
    // vertices, so 6 vertices in one wire.
    return CheckJoined(pieces, tolerance, isWire, {edges, used + inner, static_cast<int>(odd.size())}, length);
  }

  // By a rectangle or a circle in its plane.
  std::string CheckFlatCut() {
    const bool isRound = dice_.Chance(0.5);
    const double a = dice_.Chance(0.5) ? 10 : dice_.Between(2, 80), b = isRound ? a : a * dice_.Between(0.3, 2);
    const KnownSolid frame = MakeSolid(5);
    const VyrMathAxis& axis = frame.GetAxis();
    const VyrMathVector &x = axis.GetFirstDirection(), &y = axis.GetSecondDirection(), z = x ^ y;
    const Field distance = [&](const VyrMathPoint& point) {
      const VyrMathVector at = axis.ToFrame(point);
      if (isRound) return std::hypot(at.GetX(), at.GetY()) - a;
      // Outside a corner both are positive and the distance is slanted, inside the nearer side
      // counts. With a = 10 and b = 5, (13, 9) gives 3 and 4, thus 5; (4, 2) gives -6 and -3, thus
      // -3.
      const double u = std::abs(at.GetX()) - a, v = std::abs(at.GetY()) - b;
      return std::min(std::max(u, v), 0.0) + std::hypot(std::max(u, 0.0), std::max(v, 0.0));
    };
    VyrBody* const cutter =
        isRound
            ? MakeArcs(*factory_, axis, a, 0, Vyr2PI, 2 + dice_.Below(3))
            : MakePolyline(*factory_,
                           {axis.FromFrame(-a, -b), axis.FromFrame(a, -b), axis.FromFrame(a, b), axis.FromFrame(-a, b)},
                           true);
    // Mostly halves from -1.5 to 1.5, so that corners of the wire lie on the border of the cutter,
    // at its middle or clearly beside it.
    const auto part = [&] { return dice_.Chance(0.25) ? dice_.Between(-2, 2) : (dice_.Below(7) - 3) / 2.0; };
    VyrBody* const wire = MakeWire([&] { return axis.FromFrame(a * part(), b * part()); });
    // Left of the way round is inside, seen from where its normal's first coordinate is positive.
    const double up = std::abs(z.GetX()) > 1e-9 ? z.GetX() : std::abs(z.GetY()) > 1e-9 ? z.GetY() : z.GetZ();
    return CheckSides(wire, cutter, distance, up > 0);
  }

  // Over flat and round faces side by side, on which a straight line stays one.
  std::string CheckExtension() {
    const Strip strip(*factory_, dice_);
    const int first = dice_.Below(static_cast<int>(strip.faces.size()));
    const double low = strip.borders[first], high = strip.borders[first + 1];
    const auto pick = [&](double from, double to, int parts) {
      // Mostly at the borders between patches, or across the strip also halfway between them,
      // where a wire runs along edges or through vertices.
      return from + (to - from) * (dice_.Chance(0.3) ? dice_.Between(0, 1) : 1.0 * dice_.Below(parts + 1) / parts);
    };
    double s[2], y[2];
    // Equal places are frequent, and a line between them would have no direction to go on in.
    do {
      for (int i = 0; i < 2; ++i) s[i] = pick(low, high, strip.columns), y[i] = pick(0, strip.width, 2 * strip.rows);
    } while (std::hypot(s[1] - s[0], y[1] - y[0]) < 0.1);
    // What lies on the border ends where that turns.
    if (!strip.isSmooth && y[0] == y[1] && (y[0] == 0 || y[0] == strip.width)) return "";
    VyrBody* const wire = MakeWireBody(*factory_, {strip.Draw(*factory_, first, s, y)});
    const std::unique_ptr<VyrExtrapolOpWireOnShell> op(
        VyrCreateExtrapolOpWireOnShell(factory_, &data_, wire, strip.shell));
    // The outcome must be the same with each of the three settings. The fault names the one in
    // use.
    const int usesCurves = dice_.Below(3);
    op->SetUseExistingGeometry(static_cast<short>(usesCurves));
    op->Run();
    VyrBody* const result = op->GetResult();
    if (const std::string faults = result ? FindFaults(result) : "nothing"; !faults.empty()) return "on: " + faults;
    // As far as to the border of the unrolled strip.
    double from = -VyrMathInfinite, to = VyrMathInfinite;
    // The line is at + t * step, and the wire has t from 0 to 1. This keeps the t for which a
    // coordinate stays between 0 and most: from 5 with step 10 and most 40, t runs from -0.5 to
    // 3.5. Both coordinates narrow the same range.
    const auto bound = [&](double at, double step, double most) {
      // A line that does not move in this coordinate never meets its borders, so it sets no bound.
      if (std::abs(step) < 1e-9) return;
      from = std::max(from, std::min(-at / step, (most - at) / step));
      to = std::min(to, std::max(-at / step, (most - at) / step));
    };
    bound(s[0], s[1] - s[0], strip.borders.back()), bound(y[0], y[1] - y[0], strip.width);
    const double expected = (to - from) * std::hypot(s[1] - s[0], y[1] - y[0]);
    return Tell("on with " + std::to_string(usesCurves), MeasureLength(result), expected - kRoom, expected + kRoom);
  }

private:
  struct Counts {
    int edges, vertices, wires;
  };
  std::string CheckJoined(const VyrListPtrVyrBody& pieces, double tolerance, bool isWire, const Counts& counts,
                          double length) {
    const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList());
    VyrTopData data(nullptr, journal.get());
    // The operator gets a pointer to its list, so it is given a copy. The pieces are still needed
    // for the journal below.
    VyrListPtrVyrBody inputs = pieces;
    const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory_, &data, &inputs));
    join->SetTolerance(tolerance);
    try {
      join->Run();
    } catch (const VyrError&) {
      // A refusal is right where the pieces branch, and only there.
      if (!isWire) return "";
      throw;
    }
    VyrBody* const joined = join->GetResult();
    // Getting here with branches means that the operator has accepted what it should refuse.
    if (!isWire) return "join: branches are one wire";
    if (const std::string faults = FindFaults(joined); !faults.empty()) return "join: " + faults;
    if (!IsComplete(*journal, pieces, joined)) return "join: the journal has lost a cell";
    // Cells of dimension 1 and 0, then the domains, of which there must be one for each group.
    const int found[] = {joined->GetNbCells(1), joined->GetNbCells(0), joined->GetNbDomains()};
    if (found[0] != counts.edges || found[1] != counts.vertices || found[2] != counts.wires) {
      return "join: " + std::to_string(found[0]) + " edges, " + std::to_string(found[1]) + " vertices, " +
             std::to_string(found[2]) + " wires";
    }
    return Tell("join", MeasureLength(joined), length - kRoom, length + kRoom);
  }

  VyrBody* MakeArc(const VyrMathPoint& from, const VyrMathPoint& to, int parts) {
    const VyrMathPoint centre = VyrMathPoint::Middle(from, to);
    // Half a circle over the line between both points, so it starts at the one and ends at the
    // other. The side always leans upwards, while the points lie nearly flat, so it is never
    // parallel to x.
    const VyrMathVector x = from - centre, side(dice_.Between(-1, 1), dice_.Between(-1, 1), dice_.Between(1, 2));
    return MakeArcs(*factory_, VyrMathAxis(centre, x, side, x ^ side), x.Norm(), 0, VyrPI, parts);
  }

  // The parts of a wire inside and outside of what cuts it.
  std::string CheckSides(VyrBody* wire, VyrBody* cutter, const Field& distance, bool isInsidePositive) {
    // Within two resolutions of the skin a piece may go to either side. So most counts that band
    // as inside and least does not, and the true length lies between them.
    const double whole = MeasureLength(wire), most = MeasureBelow(wire, distance, 2 * kResolution),
                 least = MeasureBelow(wire, distance, -2 * kResolution);
    for (const bool isInside : {true, false}) {
      const std::unique_ptr<VyrHybSplit> split(
          VyrCreateTopSplitWire(factory_, &data_, wire, cutter,
                                isInside == isInsidePositive ? POSITIVE_POSITIVE_SIDE : NEGATIVE_POSITIVE_SIDE));
      try {
        split->Run();
      } catch (const VyrError& error) {
        // This refusal is accepted only if one side may be empty: nearly all of the wire outside,
        // or nearly all inside. In all other cases it is passed on as a fault.
        if (!std::string(error.GetMsgId()).ends_with("7560") || (least > kRoom && most < whole - kRoom)) throw;
        continue;
      }
      VyrBody* const part = split->GetResult();
      const std::string side = isInside ? "inside" : "outside";
      if (const std::string faults = part ? FindFaults(part) : ""; !faults.empty()) return side + ": " + faults;
      const double length = part ? MeasureLength(part) : 0;
      // The outside is the rest of the wire, so the limits change places. With 10 in all and 3.9
      // to 4.1 inside, 5.9 to 6.1 must be outside, each with kRoom to spare.
      const std::string fault = isInside ? Tell(side, length, least - kRoom, most + kRoom)
                                         : Tell(side, length, whole - most - kRoom, whole - least + kRoom);
      if (!fault.empty()) return fault;
    }
    return "";
  }

  // Takes one of the first so many kinds, so callers that pass 4 never get the fifth.
  KnownSolid MakeSolid(int kinds) { return {static_cast<KnownSolid::Kind>(dice_.Below(kinds)), dice_}; }

  // Of lines through special places, or of arcs about the axis.
  VyrBody* MakeWire(const KnownSolid& solid) {
    if (dice_.Chance(0.3)) {
      const VyrMathVector first = solid.GetAxis().ToFrame(solid.Pick(dice_));
      const double radius = std::hypot(first.GetX(), first.GetY());
      // Too close to the axis for an arc, so lines are made instead.
      if (radius > 0.1) {
        const VyrMathAxis axis(solid.GetAxis().FromFrame(0, 0, first.GetZ()), solid.GetAxis().GetFirstDirection(),
                               solid.GetAxis().GetSecondDirection(), solid.GetAxis().GetThirdDirection());
        const double start = VyrPI / 6 * dice_.Below(12), turn = VyrPI / 6 * (1 + dice_.Below(12));
        // Only a full circle, 6.28, is above 6. It gets one part more, so it never consists of a
        // single closed edge.
        return MakeArcs(*factory_, axis, radius, start, start + turn, 1 + dice_.Below(2) + (turn > 6 ? 1 : 0));
      }
    }
    return MakeWire([&] { return solid.Pick(dice_); });
  }
  // Two to four corners. Places are picked again until one fits, so the pick must be able to give
  // enough different ones.
  VyrBody* MakeWire(const std::function<VyrMathPoint()>& pick) {
    std::vector<VyrMathPoint> corners{pick()};
    const std::size_t count = 2 + dice_.Below(3);
    while (corners.size() < count) {
      const VyrMathPoint next = pick();
      // No way back along itself.
      const bool isFree = std::ranges::all_of(corners, [&](const VyrMathPoint& corner) {
        // Far enough from all earlier corners, and not on a line through the last corner and one
        // before it, where the wire could run back over itself.
        return corner.DistanceTo(next) > 0.1 &&
               (&corner == &corners.back() || !(next - corner).IsParallel(corners.back() - corner, 0.05));
      });
      if (isFree) corners.push_back(next);
    }
    return MakePolyline(*factory_, corners);
  }

  static double MeasureImages(const VyrBody* wire, const KnownSolid& solid, const VyrMathDirection* way, double reach) {
    double length = 0;
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(wire)) {
      // With a direction there are two hits, where the line enters and where it leaves; else as
      // many feet as the solid has. Each is followed on its own, so the track does not jump from
      // one to the other.
      for (int i = 0; i < (way ? 2 : solid.CountFeet()); ++i) {
        const Track track = [&](const VyrMathPoint& at) {
          const auto image = way ? solid.FindHit(at, *way, i == 1) : solid.FindFoot(at, i);
          // An image out of reach counts as none, which ends the track there.
          return image && image->DistanceTo(at) < reach ? image : std::nullopt;
        };
        length += MeasureTrack(edge, track, 0, 1);
      }
    }
    return length;
  }

  // A place on a closed shell lies inside one face, or on the borders of several.
  static std::string CheckPlaceInFaces(const VyrBody* body, const VyrMathPoint& at) {
    int inside = 0, onBorder = 0;
    bool hasFoot = false;  // just beyond its tip a cone has none
    for (const VyrFace* const face : VyrCellsOf<VyrFace>(body)) {
      VyrSurParam place;
      if (!face->GetSurface()->GetParam(at, place)) continue;
      // The point lies on the surface of another face.
      if (face->GetSurface()->EvalPoint(place).DistanceTo(at) > kResolution) continue;
      hasFoot = true;
      const int position = VyrLocateInFace(face, place).position;
      inside += position < 0, onBorder += position == 0;
    }
    // Inside one face, or on the borders of at least two, as each edge of a closed shell has two
    // faces. Inside one and on the border of another passes too, since a place may be off by the
    // resolution. On a single border and inside none is a fault: a neighbour has lost the place.
    if (!hasFoot || inside + (onBorder > 1) == 1) return "";
    return "inside " + std::to_string(inside) + " faces, on " + std::to_string(onBorder) + " borders";
  }
};
}  // namespace

int main(int argc, char** argv) {
  // The checks that take a flag stand here twice, once with a direction and once without, so each
  // form counts as a kind of its own.
  return SearchScenes<Scene>(
      argc, argv,
      {&Scene::CheckCut, &Scene::CheckDistances, &Scene::CheckPoints,
       [](Scene& scene) { return scene.CheckProjection(true); },
       [](Scene& scene) { return scene.CheckProjection(false); }, &Scene::CheckJoin, &Scene::CheckExtension,
       &Scene::CheckFlatCut, [](Scene& scene) { return scene.CheckPointImages(true); },
       [](Scene& scene) { return scene.CheckPointImages(false); }, &Scene::CheckNeighbours, &Scene::CheckGreatCircle,
       &Scene::CheckInSpace});
}

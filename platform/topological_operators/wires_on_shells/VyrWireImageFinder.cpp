/*
 * Finds where the steps of a wire lie on the faces of a shell. Each step is matched with the
 * surfaces near it, by p-curves its edge already has or by projection, and the resulting tracks
 * are cut at the borders of the faces into pieces between numbered nodes. Run then unites nodes
 * that are one place, in corners of the faces and over gaps of the wire, and drops the pieces that
 * shrink to nothing. Pieces must stay ordered by step throughout, as they are looked up by binary
 * search.
 */
#include "VyrWireImageFinder.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "VyrBody.h"
#include "VyrContactNodes.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrError.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrGeoFactory.h"
#include "VyrHostedRun.h"
#include "VyrMacroPoint.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathPlane.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrPCurve.h"
#include "VyrProjectionCrvSur.h"
#include "VyrShellGaps.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"
#include "VyrWiden.h"

void VyrWireImageFinder::Run() {
  std::vector<int> steps(wire_.Size());
  std::iota(steps.begin(), steps.end(), 0);
  FindImages(steps);
  if (parts_.isForCut) FollowStairs();
  UniteEndsInCorners();
  UniteOverGapsOfWire();
  // Places may have turned out to be one since.
  std::erase_if(pieces_, [this](Piece& piece) {
    // Uniting leaves old numbers in the pieces, so both ends are brought to their main node before
    // they are compared. A closed piece also has equal ends, but it stays as long as its middle is
    // not covered by the node.
    for (int& node : piece.nodes) node = nodes_.GetMain(node);
    return piece.nodes[0] == piece.nodes[1] && nodes_.Covers(piece.nodes[0], piece.GetPoint(0.5));
  });
  Insert({});
}

void VyrWireImageFinder::FindImages(const std::vector<int>& steps) {
  for (const int step : steps) FindImages(step);
}

// Steps that are not fully covered are searched again with a wider reach, until a round finds no
// further face. With a stair of 2 and a reach of 1 the rounds search within 3, 5, 7 and so on. The
// wider reach remains in force afterwards.
void VyrWireImageFinder::FollowStairs() {
  const double stair = faces_.GetTree().GetWidestGap();
  const auto countFaces = [this] {
    std::unordered_set<const VyrFace*> faces;
    for (const Piece& piece : pieces_) faces.insert(piece.face);
    return faces.size();
  };
  std::size_t known = 0;
  for (bool goesOn = stair > 0; goesOn; goesOn = countFaces() > known) {
    known = countFaces();
    std::vector<int> open;
    for (int step = 0; step < wire_.Size(); ++step) {
      if (!IsOnFaces(step)) open.push_back(step);
    }
    if (open.empty()) return;
    reach_ += stair;
    std::erase_if(pieces_, [&](const Piece& piece) { return std::ranges::binary_search(open, piece.step); });
    // AddPiece looks up pieces by step and needs them in order. Finding an early step again behind
    // the pieces of later ones would break that, so the others are set aside and put back by
    // Insert.
    const std::vector<Piece> others = std::exchange(pieces_, {});
    FindImages(open);
    Insert(others);
  }
}

bool VyrWireImageFinder::IsOnFaces(int step) const {
  std::vector<std::pair<double, double>> stretches;
  for (const Piece& piece : std::ranges::equal_range(pieces_, step, {}, &Piece::step)) {
    stretches.emplace_back(std::minmax(piece.from, piece.to));
  }
  std::ranges::sort(stretches);
  const auto [start, end] = std::minmax(wire_[step].start, wire_[step].end);
  // An empty stretch at the end makes the loop test the last gap like the others. For a step from
  // 0 to 10 with pieces over 0 to 4 and 6 to 10, the gap from 4 to 6 may be as wide as a joint.
  // Had the last piece ended at 9, the gap from 9 to 10 would have to be within the small reach of
  // a contact.
  stretches.emplace_back(end, end);
  double reached = start;
  for (const auto& [from, to] : stretches) {
    // Between two pieces there may be the gap of a joint, but where a short line ends it may miss its sheet.
    const double most = reached > start && from < end ? GetWidestReach() : VyrContactNodes::kReach * resolution_;
    if (from > reached && wire_.GetPoint(step, reached).DistanceTo(wire_.GetPoint(step, from)) > most) return false;
    reached = std::max(reached, to);
  }
  return true;
}

void VyrWireImageFinder::FindImages(int step) {
  if (!wire_[step].edge->GetCurve()) return;
  std::vector<Target> targets;
  std::unordered_map<const VyrSurface*, std::size_t> places;
  for (const int number : FindFacesNear(wire_[step].edge)) {
    // The tree numbers faces from 0, the list from 1.
    VyrFace* const face = faces_.GetAll()[number + 1];
    if (!face->GetSurface() || (parts_.getSight && parts_.getSight(face) == VyrSight::kNone)) continue;
    // Faces on the same surface share one target, so that a curve is projected only once for them.
    // The map holds indices because the vector may move its elements as it grows.
    const auto [place, isNew] = places.try_emplace(face->GetSurface(), targets.size());
    if (isNew) targets.push_back({face->GetSurface(), {}});
    targets[place->second].faces.push_back(face);
  }
  for (const Target& target : targets) {
    // Stands outside the try block, so that an error thrown here would not be trapped with those
    // of the geometry.
    VyrHostedRun::Ask();
    try {
      FindImages(step, target);
    } catch (const VyrError&) {
      // Only the rest of this surface is given up for the step; pieces found before the error
      // remain.
      if (!parts_.trapsErrors) throw;
    }
  }
}

void VyrWireImageFinder::FindImages(int step, const Target& target) {
  std::vector<Track> tracks;
  AddOwnTracks(wire_[step], target.surface, tracks);
  // When laying down, a p-curve on the surface is answer enough. Otherwise the edge may have
  // further images there besides itself, so the projection runs as well.
  if (tracks.empty() || !layDown_) AddProjections(step, target, tracks);
  for (Track& track : tracks) {
    for (VyrFace* const face : target.faces) CutTrack(step, face, track);
    // Comes after the cutting, because SetCurve creates the curve of a projected track only once a
    // piece needs it.
    if (track.projection) parts_.drawings.push_back({track.pcurve, track.curve});
  }
}

namespace {
// None for a curved edge, and for one that runs along the direction.
std::optional<VyrMathPlane> FindPlaneOfWay(const VyrEdge& edge, const VyrMathDirection& direction) {
  constexpr double kLeastSine = 1e-4;
  const VyrEdgeCurve* const curve = edge.GetCurve();
  if (!curve || !curve->IsStraight()) return std::nullopt;
  const VyrCrvLimits limits = edge.GetLimits();
  const VyrMathPoint start = curve->EvalPoint(limits.GetLow());
  const VyrMathVector along = curve->EvalPoint(limits.GetHigh()) - start;
  // The length of the cross product is that of the edge times the sine of the angle, so angles
  // under about 0.006 degrees count as parallel. An edge whose ends coincide is caught here, too,
  // as both sides are zero.
  if ((along ^ direction).Norm() <= kLeastSine * along.Norm()) return std::nullopt;
  return VyrMathPlane(start, along, direction);
}
}  // namespace

std::vector<int> VyrWireImageFinder::FindFacesNear(const VyrEdge* edge) const {
  VyrMathBox box;
  edge->GetBoundingBox(box);
  if (layDown_) return faces_.GetTree().GetTree().Find(box, reach_ + resolution_);
  if (!direction_) return faces_.GetTree().FindFacing(box, reach_);
  // What the box meets on its way along the direction. A straight edge stays in a plane there.
  const std::optional<VyrMathPlane> plane = FindPlaneOfWay(*edge, *direction_);
  const VyrMathLine way(box.GetCenter(), *direction_);
  const VyrMathVector half = box.GetSize() * 0.5 + VyrMathVector(1, 1, 1) * resolution_;
  std::vector<int> found;
  faces_.GetTree().GetTree().Walk(
      [&](const VyrMathBox& other) {
        VyrMathPoint low, high;
        // Widening the other box by half the size of this one and testing it against a line
        // through the center is the same as moving the whole box along that line. With a half size
        // of 1, a face from 5 to 6 is met by lines from 4 to 7. The reach plays no part here;
        // AddProjections limits the distance.
        if (!other.GetExtremities(low, high) || !VyrMathBox(low - half, high + half).IsIntersecting(way)) return false;
        VyrMathBox around = other;
        around.Inflate(resolution_);
        // The box of a long slanted edge sweeps over many faces that the edge itself passes by;
        // the plane sorts those out.
        return !plane || around.IsIntersecting(*plane);
      },
      [&](int face) { found.push_back(face); });
  // Puts the faces in the order of their numbers, which the order of the targets and so of the
  // pieces follows.
  std::sort(found.begin(), found.end());
  return found;
}

void VyrWireImageFinder::AddOwnTracks(const Step& step, VyrSurface* surface, std::vector<Track>& tracks) const {
  constexpr int kTies = 16;
  VyrEdgeCurve* const curve = step.edge->GetCurve();
  const double low = std::min(step.start, step.end), high = std::max(step.start, step.end);
  VyrPCurve* pcurve = nullptr;
  // An edge can have more than one p-curve on a surface, as along a seam, and each becomes a track
  // of its own.
  while ((pcurve = curve->GetPCurve(surface, pcurve))) {
    Track& track = tracks.emplace_back(Track{pcurve, curve, {}});
    // Seventeen pairs tie the parameter of the edge to that of the p-curve, from low to high
    // whichever way the step runs. For a step between 0 and 8 they are 0.5 apart.
    for (int i = 0; i <= kTies; ++i) {
      const double at = std::lerp(low, high, double(i) / kTies);
      track.ties.Add(at, curve->ConvertParam({at, curve}, pcurve).GetParam());
    }
  }
}

void VyrWireImageFinder::AddProjections(int number, const Target& target, std::vector<Track>& tracks) {
  const Step& step = wire_[number];
  VyrSurLimits around;
  for (const VyrFace* const face : target.faces) {
    VyrSurLimits limits;
    face->GetParamLimits(limits);
    // The first face sets the limits, since a union with limits not yet set would have no meaning.
    if (face == target.faces.front())
      around = limits;
    else
      around.SetToUnion(limits);
  }
  // Shared with the tracks, which ask it for distances when they are cut, long after this method
  // has returned.
  const std::shared_ptr<VyrProjectionCrvSur> projection(
      VyrCreateProjection(parts_.into->GetFactory(), parts_.configuration, step.edge->GetCurve(),
                          step.edge->GetLimits(), target.surface, VyrWiden(*target.surface, around), direction_));
  if (layDown_) {
    projection->SetLayDownMode(1);
    projection->SetTolerance(reach_);
  } else if (reach_ < VyrMathInfinite) {
    projection->SetMaxDistance(reach_);
  }
  projection->Run();
  const bool hasOwn = !tracks.empty();
  projection->BeginningCurve();
  while (projection->NextCurve()) {
    // The edge's own p-curve stands for the image that is the edge itself.
    if (hasOwn && projection->GetCurveDistance() < 2 * resolution_) continue;
    Track track{projection->GetPCurve(), nullptr, {}, projection};
    if (!track.pcurve) continue;
    const VyrMathSetOfPointsND* const map = projection->GetCurveMap();
    // Each point of the map holds the parameter on the edge first and the one on the p-curve
    // second, the same order as in AddOwnTracks.
    for (int i = 0; i < map->GetNumberOfPoints(); ++i) track.ties.Add(map->GetPoint(i)[0], map->GetPoint(i)[1]);
    tracks.push_back(std::move(track));
  }
  // Laying down takes no images that are mere points.
  if (layDown_ || !projection->GetPointFlag()) return;
  projection->BeginningPoint();
  while (projection->NextPoint()) {
    for (VyrFace* const face : target.faces)
      AddPoint(number, face, projection->GetSurParam(), projection->GetDistance());
  }
}

void VyrWireImageFinder::AddPoint(int step, VyrFace* face, const VyrSurParam& at, double distance) {
  const VyrFacePlace place = VyrLocateInFace(face, at);
  if (place.position == 1) return;
  const int node = AddNode(step, wire_[step].start, face, place, at);
  // A point on a common border is offered by each face there. When they lead to the same node it
  // is kept once, with the face that came first.
  const bool isKnown = std::any_of(parts_.points.begin(), parts_.points.end(),
                                   [&](const VyrWireImageParts::Point& p) { return p.node == node; });
  if (!isKnown) parts_.points.push_back({step, node, face, distance});
}

void VyrWireImageFinder::CutTrack(int step, VyrFace* face, Track& track) {
  if (!track.ties.HasRange()) return;
  const bool rises = wire_[step].start < wire_[step].end;
  // The ties rise with the parameter of the edge, while the piece is to run with the wire. If a
  // step goes from 10 down to 4 and the ties are 4 to 0.2 and 10 to 0.8, the track is cut from 0.8
  // to 0.2.
  const double from = rises ? track.ties.GetFirst().second : track.ties.GetLast().second,
               to = rises ? track.ties.GetLast().second : track.ties.GetFirst().second;
  for (const VyrFaceTrimmer::Piece& part : VyrFaceTrimmer(face).KeepInside().Trim(track.pcurve, from, to)) {
    if (part.position == 1) continue;
    const auto getPoint = [&](double at) { return track.pcurve->EvalPoint({at, track.pcurve}); };
    const VyrMathPoint middle = getPoint(0.5 * (part.start.at + part.end.at));
    // Measured by way of the middle, because a closed part has its ends in one place and would
    // otherwise be taken for an empty one.
    if (getPoint(part.start.at).DistanceTo(middle) + middle.DistanceTo(getPoint(part.end.at)) < resolution_) continue;
    Piece piece{};
    piece.step = step;
    piece.from = track.ties.ConvertBack(part.start.at);
    piece.to = track.ties.ConvertBack(part.end.at);
    piece.face = face;
    for (const int end : {0, 1}) {
      const VyrFaceTrimmer::Stop& stop = end == 0 ? part.start : part.end;
      const VyrSurParam at = track.pcurve->EvalSurParam({stop.at, track.pcurve});
      // The comparison is exact: just a stop at the very end of the track counts as an end of the
      // step, one close to it as a cut by the face.
      const bool isOfWire = stop.at == (end == 0 ? from : to);
      const bool isOnBorder = stop.place.edge || stop.place.vertex;
      const VyrFacePlace place = isOnBorder ? stop.place : LocateInCorner(face, stop.place, at, isOfWire);
      piece.nodes[end] = AddNode(step, end == 0 ? piece.from : piece.to, face, place, at);
    }
    if (track.projection) {
      // The range must rise, though the part may run against the p-curve.
      const VyrCrvParam low(std::min(part.start.at, part.end.at), track.pcurve),
          high(std::max(part.start.at, part.end.at), track.pcurve);
      piece.distance = track.projection->GetDistanceOf(track.pcurve, {low, high});
    }
    SetCurve(piece, track, part);
    AddPiece(piece);
  }
}

namespace {
// Between the ends of two edges there.
bool IsWithin(const VyrVertex& corner, const VyrMathPoint& place) {
  const VyrPoint& all = *corner.GetPoint();
  const double resolution = corner.GetTolerance().GetResolution();
  for (int i = 1; i <= all.GetNbPoints(); ++i) {
    const VyrMathPoint end = all.GetPoint(i)->GetMathPoint();
    for (int k = 1; k < i; ++k) {
      const VyrMathPoint other = all.GetPoint(k)->GetMathPoint();
      // The way over the place is hardly longer than the straight one when it lies between the
      // ends. For ends 10 apart, a place on the line gives 10, but one 4 along and 3 aside gives
      // about 11.7 and fails. A vertex with a single point holds nothing.
      if (end.DistanceTo(place) + place.DistanceTo(other) < end.DistanceTo(other) + resolution) return true;
    }
  }
  return false;
}
}  // namespace

// Between the ends of two joined edges the border has none: that is their corner. The wire itself may also end inside
// the face beside it.
VyrFacePlace VyrWireImageFinder::LocateInCorner(const VyrFace* face, const VyrFacePlace& known, const VyrSurParam& at,
                                                bool isEndOfWire) const {
  const double gap = VyrFaceBorder::Get(face)->GetGap();
  const VyrFacePlace place = VyrLocateInFace(face, at, nodes_.GetRoomInGap(gap));
  // Where a face cut the track, the place found with the wider room counts. An end of the step may
  // simply lie near the corner, so it goes there only when it is really between the edge ends, and
  // otherwise keeps the place it had.
  const bool isThere = !isEndOfWire || (place.vertex && IsWithin(*place.vertex, face->GetSurface()->EvalPoint(at)));
  return isThere ? place : known;
}

// Along a border edge the piece takes the curve of that edge, which lies on all its faces.
void VyrWireImageFinder::SetCurve(Piece& piece, Track& track, const VyrFaceTrimmer::Piece& part) const {
  piece.along = part.along;
  piece.pcurve = track.pcurve;
  VyrVertex* ends[2] = {};
  if (part.along) part.along->GetVertices(ends[0], ends[1]);
  // Equal ends mean either no edge, with both null, or a closed one, where the parameter of the
  // vertex would not tell start from end. Both take the curve of the track instead.
  if (ends[0] != ends[1]) {
    piece.curve = part.along->GetCurve();
    const auto getParam = [&](const VyrFacePlace& place, double at) {
      VyrCrvParam onEdge = place.onEdge;
      // The vertex comes first, so that pieces meeting there get the very same parameter; a foot
      // is sought only when nothing is known.
      if (place.vertex && place.vertex->GetParamOnEdge(part.along, onEdge)) return onEdge.GetParam();
      if (place.edge == part.along && !onEdge.IsUnset()) return onEdge.GetParam();
      return VyrFindFootOn(*part.along, track.pcurve->EvalPoint({at, track.pcurve})).GetParam();
    };
    piece.start = getParam(part.start.place, part.start.at);
    piece.end = getParam(part.end.place, part.end.at);
    // Equal parameters would leave the piece without length on the edge, so it falls back on the
    // track, which overwrites start and end.
    if (piece.start != piece.end) {
      piece.pcurve = piece.curve->GetPCurve(piece.face->GetSurface());
      return;
    }
  }
  // Made once and shared by all pieces of the track.
  if (!track.curve) track.curve = parts_.into->GetFactory()->CreateEdgeCurve({track.pcurve});
  piece.curve = track.curve;
  piece.start = piece.curve->ConvertParam({part.start.at, track.pcurve}, piece.curve).GetParam();
  piece.end = piece.curve->ConvertParam({part.end.at, track.pcurve}, piece.curve).GetParam();
}

// A piece along an edge of two faces is found on both. What follows that edge knows more, but faces that do not end
// there are noted, too.
void VyrWireImageFinder::AddPiece(const Piece& piece) {
  const VyrMathPoint middle = piece.GetPoint(0.5);
  if (piece.nodes[0] == piece.nodes[1] && nodes_.Covers(piece.nodes[0], middle)) return;
  // They are found step by step.
  for (Piece& known : std::ranges::equal_range(pieces_, piece.step, {}, &Piece::step)) {
    if (known.nodes[0] != piece.nodes[0] || known.nodes[1] != piece.nodes[1]) continue;
    VyrCrvParam at;
    // Equal nodes are not enough, as two arcs may join the same ends. The middles must meet as
    // well, or the new one must lie on the known curve.
    if (known.GetPoint(0.5).DistanceTo(middle) > 2 * resolution_ && !known.curve->GetParam(middle, at)) continue;
    Piece other = piece;
    if (piece.along && !known.along) {
      std::swap(known, other);
      // After the swap the piece along the edge is the known one and takes over the faces noted so
      // far; the former one is then noted below as a further face.
      known.others = other.others;
    }
    if (!other.along) {
      const auto [low, high] = std::minmax(other.start, other.end);
      const VyrCrvLimits limits({low, other.curve}, {high, other.curve});
      known.others.push_back({other.face, other.pcurve, other.curve->ConvertLimits(limits, other.pcurve)});
    }
    return;
  }
  pieces_.push_back(piece);
}

void VyrWireImageFinder::UniteEndsInCorners() {
  // Beside an edge a wire may begin or bend so near to where it crosses that, too.
  const auto staysAtPlaceOfEdge = [this](const Piece& piece) {
    const VyrContactSide &from = nodes_[piece.nodes[0]].sides[1], &to = nodes_[piece.nodes[1]].sides[1];
    // The feet on the edge must nearly coincide, so a short piece that runs along the edge keeps
    // its two ends.
    return from.edge && from.edge == to.edge && !from.vertex && !to.vertex &&
           piece.GetLength() < VyrContactNodes::kReach * resolution_ &&
           VyrGetFootOn(*from.edge, piece.GetPoint(0)).DistanceTo(VyrGetFootOn(*from.edge, piece.GetPoint(1))) <
               resolution_;
  };
  for (const Piece& piece : pieces_) {
    if (StaysInCorner(piece) || staysAtPlaceOfEdge(piece)) nodes_.UniteFar(piece.nodes[0], piece.nodes[1]);
  }
}

bool VyrWireImageFinder::StaysInCorner(const Piece& piece) const {
  const VyrVertex* const corner = nodes_[piece.nodes[0]].sides[1].vertex;
  if (!corner || corner != nodes_[piece.nodes[1]].sides[1].vertex) return false;
  // The corner may be wider than half the reach, and then its own width decides. The distances are
  // taken from the middle, so a piece that leaves the corner and returns is not swallowed.
  const double reach = std::max(GetWidestReach() / 2, VyrGetWidthOf(*corner));
  const VyrMathPoint middle = piece.GetPoint(0.5);
  return std::max(middle.DistanceTo(piece.GetPoint(0)), middle.DistanceTo(piece.GetPoint(1))) < reach;
}

void VyrWireImageFinder::UniteOverGapsOfWire() {
  for (const Piece& piece : pieces_) {
    const int step = wire_.GetNext(piece.step);
    // After the last step comes step 0, which is a neighbor only in a closed wire.
    const Piece* const next = step > 0 || wire_.IsClosed() ? FindAtCorner(step, 0, piece) : nullptr;
    // Both must choose each other. If another piece is nearer to the next one, that pair is
    // handled on its own turn.
    if (!next || FindAtCorner(piece.step, 1, *next) != &piece) continue;
    // This is the gap in the wire itself; the distance of the images is compared with the reach it
    // allows further down.
    const double gap = wire_.GetPoint(piece.step, piece.to).DistanceTo(wire_.GetPoint(step, next->from));
    const int node = nodes_.GetMain(piece.nodes[1]), other = nodes_.GetMain(next->nodes[0]);
    if (gap <= resolution_ || node == other) continue;
    if (piece.GetPoint(1).DistanceTo(next->GetPoint(0)) >= nodes_.GetReachAcross(gap)) continue;
    // The nodes may be united only if there is one place on the faces that suits both; the united
    // node then takes it.
    const std::optional<VyrContactSide> common = nodes_.FindCommonSide(node, other, 1, gap);
    if (!common) continue;
    nodes_.UniteFar(node, other);
    nodes_.Join(node, 1, *common);
    // What crosses an edge of the faces within the gap comes back to it, or came from there.
    for (const Piece* const stump : {&piece, next}) {
      const VyrEdge* const edge = nodes_[node].sides[1].edge;
      // Looked up anew, since the union above may have changed the main node of either end.
      const int start = nodes_.GetMain(stump->nodes[0]), end = nodes_.GetMain(stump->nodes[1]);
      const bool staysThere = edge && nodes_[start].sides[1].edge == edge && nodes_[end].sides[1].edge == edge;
      if (staysThere && stump->GetLength() < nodes_.GetReachAcross(gap)) nodes_.UniteFar(start, end);
    }
  }
}

// Gives the piece of the step whose image is nearest to the other piece at their common corner, or
// null when either does not get within twice the resolution of it. The end is 0 for the start and
// 1 for the end of a step, and the other piece is asked at its opposite end. The result points
// into pieces_, so it holds only while these do not change.
const VyrWireImagePiece* VyrWireImageFinder::FindAtCorner(int step, int end, const Piece& other) const {
  const auto isAtCorner = [this](const Piece& piece, int at) {
    const Step& whole = wire_[piece.step];
    return wire_.GetPoint(piece.step, at == 0 ? piece.from : piece.to)
               .DistanceTo(wire_.GetPoint(piece.step, at == 0 ? whole.start : whole.end)) < 2 * resolution_;
  };
  const auto measure = [&](const Piece& piece) { return piece.GetPoint(end).DistanceTo(other.GetPoint(1 - end)); };
  const Piece* nearest = nullptr;
  if (!isAtCorner(other, 1 - end)) return nearest;
  for (const Piece& piece : std::ranges::equal_range(pieces_, step, {}, &Piece::step)) {
    if (isAtCorner(piece, end) && (!nearest || measure(piece) < measure(*nearest))) nearest = &piece;
  }
  return nearest;
}

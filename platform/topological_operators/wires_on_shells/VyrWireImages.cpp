#include "VyrWireImages.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrError.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrHostedRun.h"
#include "VyrKroJournalList.h"
#include "VyrLyingLinks.h"
#include "VyrMacroPoint.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrMathPlane.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrProjectionCrvSur.h"
#include "VyrShellGaps.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"
#include "VyrWiden.h"

namespace {

// Places at which an edge's own p-curve is tied to the edge.
constexpr int kTies = 16;

}  // namespace

double VyrWireImages::ConvertForth(const Pairs& pairs, double x) {
  const auto next = std::lower_bound(pairs.begin() + 1, pairs.end() - 1, x,
                                     [](const std::pair<double, double>& pair, double at) { return pair.first < at; });
  const auto& [x0, y0] = *(next - 1);
  return std::lerp(y0, next->second, std::clamp((x - x0) / (next->first - x0), 0.0, 1.0));
}

double VyrWireImages::ConvertBack(const Pairs& pairs, double y) {
  Pairs turned;
  for (const auto& [first, second] : pairs) turned.emplace_back(second, first);
  if (turned.front().first > turned.back().first) std::reverse(turned.begin(), turned.end());
  return ConvertForth(turned, y);
}

VyrWireImages::VyrWireImages(VyrBody* into, VyrSoftwareConfiguration* configuration, const VyrListPtrVyrFace& faces)
    : into_(into),
      configuration_(configuration),
      resolution_(into->GetTolerance().GetResolution()),
      faces_(faces),
      tree_(VyrFaceTree::Get(faces)),
      maxDistance_(VyrMathInfinite),
      nodes_(resolution_) {}

void VyrWireImages::SetLayDown(double tolerance) {
  layDown_ = maxDistance_ = std::max(tolerance, resolution_);
}

std::vector<VyrWireImages::String> VyrWireImages::Run(VyrDomain* wire) {
  TakeSteps(wire);
  FindPieces();
  std::vector<std::vector<int>> chains = ChainPieces();
  DropWithinGaps(chains);
  if (getSight_) {
    std::erase_if(chains, [this](const std::vector<int>& chain) {
      return std::ranges::all_of(chain, [this](int i) { return getSight_(pieces_[i].face) == VyrSight::kInPassing; });
    });
  }
  for (std::vector<int>& chain : chains) DropStandstills(chain);
  std::erase_if(chains, [](const std::vector<int>& chain) { return chain.empty(); });
  std::erase_if(points_, [&](const Point& point) {
    return std::any_of(pieces_.begin(), pieces_.end(), [&](const Piece& piece) {
      return piece.nodes[0] == point.node || piece.nodes[1] == point.node;
    });
  });
  if (onlyNearest_ && chains.size() + points_.size() > 1) KeepNearest(chains);
  return MakeStrings(chains);
}

void VyrWireImages::TakeSteps(VyrDomain* wire) {
  steps_.clear();
  projections_.clear();
  pieces_.clear();
  points_.clear();
  isClosed_ = wire->IsClosed();
  for (int i = 1; i <= wire->GetNbCells(); ++i) {
    short sense = 1;
    auto* const edge = static_cast<VyrEdge*>(wire->GetCell(i, &sense));
    VyrCrvParam start, end;
    edge->GetEndParams(start, end);
    if (sense < 0) std::swap(start, end);
    steps_.push_back({edge, start.GetParam(), end.GetParam()});
  }
}

void VyrWireImages::FindPieces() {
  if (layDown_ && TakeOverLinks()) return;
  for (int step = 0; step < static_cast<int>(steps_.size()); ++step) FindImages(step);
  UniteEndsInCorners();
  // Places may have turned out to be one since.
  std::erase_if(pieces_, [this](Piece& piece) {
    for (int& node : piece.nodes) node = nodes_.GetMain(node);
    return piece.nodes[0] == piece.nodes[1] && nodes_.Covers(piece.nodes[0], GetPoint(piece, 0.5));
  });
  std::stable_sort(pieces_.begin(), pieces_.end(), [&](const Piece& a, const Piece& b) { return IsInOrder(a, b); });
  LeaveBordersOfTips();
  DropSeenInParts();
  DropWithinGaps();
  if (layDown_) {
    DropFarther();
    JoinEnds();
    FollowEdges();
  } else {
    FollowGaps();
  }
  GoOnOverGaps();
  if (layDown_) LayNodesBetweenFaces();
  DropWaysAcrossGaps();
  MeetBesideCorners();
  DropWithinCorners();
  DropStumps();
  EndBesideBorder();
  DropWithinCorners();  // what has come back to the corner where it began
  if (layDown_) {
    if (endsOnBorders_) LayAlongJoints();
    FindLosses();
  } else {
    EndAtCorners();
    LayAlongJoints();
  }
}

std::vector<VyrWireImages::String> VyrWireImages::MakeStrings(std::vector<std::vector<int>>& chains) {
  std::vector<String> strings;
  for (std::vector<int>& chain : chains) {
    const bool isOpen = pieces_[chain.front()].nodes[0] != pieces_[chain.back()].nodes[1];
    String& string = strings.emplace_back();
    const int first = chain.front(), last = chain.back();
    std::erase_if(chain, [&](int i) {
      const int count = string.edges.Size();
      MakeEdges(pieces_[i], isOpen && i == first, isOpen && i == last, string);
      return string.edges.Size() == count;
    });
    if (chain.empty()) strings.pop_back();
  }
  RemoveUnusedCurves(chains);
  for (const Point& point : points_) {
    VyrVertex* const vertex = RequireVertex(point.node, 0);
    strings.emplace_back().point = vertex;
    images_.push_back(
        {vertex, steps_[point.step].edge, point.face, nodes_[point.node].sides[1].GetCell(), point.distance});
  }
  return strings;
}

void VyrWireImages::ForgetRemoved() {
  std::erase_if(images_, [](const Image& image) { return image.cell->IsDeleted(); });
  std::erase_if(ends_, [](const End& end) { return end.vertex->IsDeleted(); });
}

void VyrWireImages::Follow(const VyrKroJournalList& journal) {
  std::vector<Image> followed;
  for (const Image& image : images_) {
    VyrListPtrVyrGeometry lasts;
    journal.FindLasts(image.cell, lasts);
    if (!lasts.Size()) continue;
    auto* const cell = static_cast<VyrCell*>(lasts[1]);
    const auto known = std::find_if(followed.begin(), followed.end(), [&](const Image& i) { return i.cell == cell; });
    if (known == followed.end()) {
      followed.push_back(image);
      followed.back().cell = cell;
    } else {
      known->distance = std::max(known->distance, image.distance);
    }
  }
  images_ = std::move(followed);
  ForgetRemoved();
}

// ---- Finding

namespace {
// None for a curved edge, and for one that runs along the direction.
std::optional<VyrMathPlane> FindPlaneOfWay(const VyrEdge& edge, const VyrMathDirection& direction) {
  constexpr double kLeastSine = 1e-4;
  const VyrEdgeCurve* const curve = edge.GetCurve();
  if (!curve || !curve->IsStraight()) return std::nullopt;
  const VyrCrvLimits limits = edge.GetLimits();
  const VyrMathPoint start = curve->EvalPoint(limits.GetLow());
  const VyrMathVector along = curve->EvalPoint(limits.GetHigh()) - start;
  if ((along ^ direction).Norm() <= kLeastSine * along.Norm()) return std::nullopt;
  return VyrMathPlane(start, along, direction);
}
}  // namespace

std::vector<int> VyrWireImages::FindFacesNear(const VyrEdge* edge) const {
  VyrMathBox box;
  edge->GetBoundingBox(box);
  if (layDown_) return tree_->GetTree().Find(box, maxDistance_ + resolution_);
  if (!direction_) return tree_->FindFacing(box, maxDistance_);
  // What the box meets on its way along the direction. A straight edge stays in a plane there.
  const std::optional<VyrMathPlane> plane = FindPlaneOfWay(*edge, *direction_);
  const VyrMathLine way(box.GetCenter(), *direction_);
  const VyrMathVector half = box.GetSize() * 0.5 + VyrMathVector(1, 1, 1) * resolution_;
  std::vector<int> found;
  tree_->GetTree().Walk(
      [&](const VyrMathBox& other) {
        VyrMathPoint low, high;
        if (!other.GetExtremities(low, high) || !VyrMathBox(low - half, high + half).IsIntersecting(way)) return false;
        VyrMathBox around = other;
        around.Inflate(resolution_);
        return !plane || around.IsIntersecting(*plane);
      },
      [&](int face) { found.push_back(face); });
  std::sort(found.begin(), found.end());
  return found;
}

void VyrWireImages::FindImages(int step) {
  if (!steps_[step].edge->GetCurve()) return;
  std::vector<Target> targets;
  std::unordered_map<const VyrSurface*, std::size_t> places;
  for (const int number : FindFacesNear(steps_[step].edge)) {
    VyrFace* const face = faces_[number + 1];
    if (!face->GetSurface() || (getSight_ && getSight_(face) == VyrSight::kNone)) continue;
    const auto [place, isNew] = places.try_emplace(face->GetSurface(), targets.size());
    if (isNew) targets.push_back({face->GetSurface(), {}});
    targets[place->second].faces.push_back(face);
  }
  for (const Target& target : targets) {
    VyrHostedRun::Ask();
    try {
      FindImages(step, target);
    } catch (const VyrError&) {
      if (!trapsErrors_) throw;
    }
  }
}

void VyrWireImages::FindImages(int step, const Target& target) {
  std::vector<Track> tracks;
  AddOwnTracks(steps_[step], target.surface, tracks);
  if (tracks.empty() || !layDown_) AddProjections(step, target, tracks);
  for (Track& track : tracks) {
    for (VyrFace* const face : target.faces) CutTrack(step, face, track);
    if (track.projection) projections_.push_back(track);
  }
}

void VyrWireImages::AddOwnTracks(const Step& step, VyrSurface* surface, std::vector<Track>& tracks) const {
  VyrEdgeCurve* const curve = step.edge->GetCurve();
  const double low = std::min(step.start, step.end), high = std::max(step.start, step.end);
  VyrPCurve* pcurve = nullptr;
  while ((pcurve = curve->GetPCurve(surface, pcurve))) {
    Track& track = tracks.emplace_back(Track{pcurve, curve, {}});
    for (int i = 0; i <= kTies; ++i) {
      const double at = std::lerp(low, high, double(i) / kTies);
      track.pairs.emplace_back(at, curve->ConvertParam({at, curve}, pcurve).GetParam());
    }
  }
}

void VyrWireImages::AddProjections(int number, const Target& target, std::vector<Track>& tracks) {
  const Step& step = steps_[number];
  VyrSurLimits around;
  for (const VyrFace* const face : target.faces) {
    VyrSurLimits limits;
    face->GetParamLimits(limits);
    if (face == target.faces.front())
      around = limits;
    else
      around.SetToUnion(limits);
  }
  const std::shared_ptr<VyrProjectionCrvSur> projection(
      VyrCreateProjection(into_->GetFactory(), configuration_, step.edge->GetCurve(), step.edge->GetLimits(),
                          target.surface, VyrWiden(*target.surface, around), direction_ ? &*direction_ : nullptr));
  if (layDown_) {
    projection->SetLayDownMode(1);
    projection->SetTolerance(*layDown_);
  } else if (maxDistance_ < VyrMathInfinite) {
    projection->SetMaxDistance(maxDistance_);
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
    for (int i = 0; i < map->GetNumberOfPoints(); ++i)
      track.pairs.emplace_back(map->GetPoint(i)[0], map->GetPoint(i)[1]);
    tracks.push_back(std::move(track));
  }
  if (layDown_ || !projection->GetPointFlag()) return;
  projection->BeginningPoint();
  while (projection->NextPoint()) {
    for (VyrFace* const face : target.faces)
      AddPoint(number, face, projection->GetSurParam(), projection->GetDistance());
  }
}

void VyrWireImages::AddPoint(int step, VyrFace* face, const VyrSurParam& at, double distance) {
  const VyrFacePlace place = VyrLocateInFace(face, at);
  if (place.position == 1) return;
  const int node = AddNode(step, steps_[step].start, face, place, at);
  const bool isKnown = std::any_of(points_.begin(), points_.end(), [&](const Point& p) { return p.node == node; });
  if (!isKnown) points_.push_back({step, node, face, distance});
}

void VyrWireImages::CutTrack(int step, VyrFace* face, Track& track) {
  if (track.pairs.size() < 2) return;
  const bool rises = steps_[step].start < steps_[step].end;
  const double from = rises ? track.pairs.front().second : track.pairs.back().second,
               to = rises ? track.pairs.back().second : track.pairs.front().second;
  for (const VyrFaceTrimmer::Piece& part : VyrFaceTrimmer(face).KeepInside().Trim(track.pcurve, from, to)) {
    if (part.position == 1) continue;
    const auto getPoint = [&](double at) { return track.pcurve->EvalPoint({at, track.pcurve}); };
    const VyrMathPoint middle = getPoint(0.5 * (part.start.at + part.end.at));
    if (getPoint(part.start.at).DistanceTo(middle) + middle.DistanceTo(getPoint(part.end.at)) < resolution_) continue;
    Piece piece{};
    piece.step = step;
    piece.from = ConvertBack(track.pairs, part.start.at);
    piece.to = ConvertBack(track.pairs, part.end.at);
    piece.face = face;
    for (const int end : {0, 1}) {
      const VyrFaceTrimmer::Stop& stop = end == 0 ? part.start : part.end;
      const VyrSurParam at = track.pcurve->EvalSurParam({stop.at, track.pcurve});
      const bool isOfWire = stop.at == (end == 0 ? from : to);
      const bool isOnBorder = stop.place.edge || stop.place.vertex;
      const VyrFacePlace place = isOnBorder ? stop.place : LocateInCorner(face, stop.place, at, isOfWire);
      piece.nodes[end] = AddNode(step, end == 0 ? piece.from : piece.to, face, place, at);
    }
    if (track.projection) {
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
      if (end.DistanceTo(place) + place.DistanceTo(other) < end.DistanceTo(other) + resolution) return true;
    }
  }
  return false;
}
}  // namespace

// Between the ends of two joined edges the border has none: that is their corner. The wire itself may also end inside
// the face beside it.
VyrFacePlace VyrWireImages::LocateInCorner(const VyrFace* face, const VyrFacePlace& known, const VyrSurParam& at,
                                           bool isEndOfWire) const {
  const double gap = VyrFaceBorder::Get(face)->GetGap();
  const VyrFacePlace place = VyrLocateInFace(face, at, nodes_.GetRoomInGap(gap));
  const bool isThere = !isEndOfWire || (place.vertex && IsWithin(*place.vertex, face->GetSurface()->EvalPoint(at)));
  return isThere ? place : known;
}

int VyrWireImages::AddNode(int step, double onSource, VyrFace* face, const VyrFacePlace& place, const VyrSurParam& at,
                           bool isApart) {
  VyrContactSide source, carrier;
  VyrEdge* const edge = steps_[step].edge;
  source.edge = edge;
  source.onEdge = {onSource, edge->GetCurve()};
  VyrVertex* ends[2];
  edge->GetVertices(ends[0], ends[1]);
  // In the gap of a joined edge each edge of a wire has an end of its own.
  const auto getPlace = [edge](const VyrVertex* end) {
    const VyrPointOnEdgeCurve* const own = end->GetPointOnEdge(edge);
    return own ? own->GetMathPoint() : end->GetMathPoint();
  };
  for (VyrVertex* const end : ends) {
    if (end && getPlace(end).DistanceTo(GetSourcePoint(step, onSource)) < resolution_) source.vertex = end;
  }
  carrier.vertex = place.vertex;
  carrier.edge = place.edge;
  carrier.onEdge = place.onEdge;
  carrier.face = face;
  carrier.onFace = at;
  // The faces of a joined edge may lie apart; both sides of the gap are one place.
  const bool isAtGap = place.edge && !place.onEdge.IsUnset() && place.edge->GetCurve()->GetGap() > resolution_;
  const VyrMathPoint point =
      isAtGap ? place.edge->GetCurve()->EvalPoint(place.onEdge) : face->GetSurface()->EvalPoint(at);
  if (place.edge && !place.vertex) carrier.vertex = VyrFindEndAt(*place.edge, point);
  if (isApart) return nodes_.AddApart(point, source, carrier);
  // Around a joined corner edges that meet in one vertex come down apart.
  if (source.vertex && carrier.vertex) {
    for (const int node : nodes_.FindOn(1, carrier.vertex)) {
      if (nodes_[node].main < 0 && nodes_[node].sides[0].vertex == source.vertex) return node;
    }
  }
  return nodes_.Add(point, source, carrier);
}

// Along a border edge the piece takes the curve of that edge, which lies on all its faces.
void VyrWireImages::SetCurve(Piece& piece, Track& track, const VyrFaceTrimmer::Piece& part) const {
  piece.along = part.along;
  piece.pcurve = track.pcurve;
  VyrVertex* ends[2] = {};
  if (part.along) part.along->GetVertices(ends[0], ends[1]);
  if (ends[0] != ends[1]) {
    piece.curve = part.along->GetCurve();
    const auto getParam = [&](const VyrFacePlace& place, double at) {
      VyrCrvParam onEdge = place.onEdge;
      if (place.vertex && place.vertex->GetParamOnEdge(part.along, onEdge)) return onEdge.GetParam();
      if (place.edge == part.along && !onEdge.IsUnset()) return onEdge.GetParam();
      return VyrFindFootOn(*part.along, track.pcurve->EvalPoint({at, track.pcurve})).GetParam();
    };
    piece.start = getParam(part.start.place, part.start.at);
    piece.end = getParam(part.end.place, part.end.at);
    if (piece.start != piece.end) {
      piece.pcurve = piece.curve->GetPCurve(piece.face->GetSurface());
      return;
    }
  }
  if (!track.curve) track.curve = into_->GetFactory()->CreateEdgeCurve({track.pcurve});
  piece.curve = track.curve;
  piece.start = piece.curve->ConvertParam({part.start.at, track.pcurve}, piece.curve).GetParam();
  piece.end = piece.curve->ConvertParam({part.end.at, track.pcurve}, piece.curve).GetParam();
}

// A piece along an edge of two faces is found on both. What follows that edge knows more, but faces that do not end
// there are noted, too.
void VyrWireImages::AddPiece(const Piece& piece) {
  const VyrMathPoint middle = GetPoint(piece, 0.5);
  if (piece.nodes[0] == piece.nodes[1] && nodes_.Covers(piece.nodes[0], middle)) return;
  // They are found step by step.
  for (Piece& known : std::ranges::equal_range(pieces_, piece.step, {}, &Piece::step)) {
    if (known.nodes[0] != piece.nodes[0] || known.nodes[1] != piece.nodes[1]) continue;
    VyrCrvParam at;
    if (GetPoint(known, 0.5).DistanceTo(middle) > 2 * resolution_ && !known.curve->GetParam(middle, at)) continue;
    Piece other = piece;
    if (piece.along && !known.along) {
      std::swap(known, other);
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

// ---- Stringing

void VyrWireImages::UniteEndsInCorners() {
  // Beside an edge a wire may begin or bend so near to where it crosses that, too.
  const auto staysAtPlaceOfEdge = [this](const Piece& piece) {
    const VyrContactSide &from = nodes_[piece.nodes[0]].sides[1], &to = nodes_[piece.nodes[1]].sides[1];
    return from.edge && from.edge == to.edge && !from.vertex && !to.vertex &&
           IsShorter(piece, VyrContactNodes::kReach * resolution_) &&
           VyrGetFootOn(*from.edge, GetPoint(piece, 0)).DistanceTo(VyrGetFootOn(*from.edge, GetPoint(piece, 1))) <
               resolution_;
  };
  for (const Piece& piece : pieces_) {
    if (StaysInCorner(piece) || staysAtPlaceOfEdge(piece)) nodes_.UniteFar(piece.nodes[0], piece.nodes[1]);
  }
}

bool VyrWireImages::StaysInCorner(const Piece& piece) const {
  const VyrVertex* const corner = nodes_[piece.nodes[0]].sides[1].vertex;
  if (!corner || corner != nodes_[piece.nodes[1]].sides[1].vertex) return false;
  const double reach = std::max(GetWidestReach() / 2, GetWidthOf(*corner));
  const VyrMathPoint middle = GetPoint(piece, 0.5);
  return std::max(middle.DistanceTo(GetPoint(piece, 0)), middle.DistanceTo(GetPoint(piece, 1))) < reach;
}

bool VyrWireImages::IsInOrder(const Piece& a, const Piece& b) const {
  if (a.step != b.step) return a.step < b.step;
  // Sheets may overlap, and one begin before the other one ends.
  const double first = a.from + a.to, second = b.from + b.to;
  return steps_[a.step].start < steps_[a.step].end ? first < second : first > second;
}

// Close to an edge the wire may cross it: then one face has the whole way beside the edge, and the other one its parts.
// What follows the edge stays: the parts would cut a strip off their face that has no width.
void VyrWireImages::DropSeenInParts() {
  const auto findParts = [&](const Piece& whole) {
    std::vector<const Piece*> parts;
    int reached = whole.nodes[0];
    for (const Piece& part : std::ranges::equal_range(pieces_, whole.step, {}, &Piece::step)) {
      if (&part == &whole || part.nodes[0] != reached) continue;
      if (part.nodes[1] == whole.nodes[1]) {
        if (!parts.empty()) parts.push_back(&part);
        return parts;
      }
      const double ratio = (part.to - whole.from) / (whole.to - whole.from);
      if (ratio > 0 && ratio < 1 && GetPoint(whole, ratio).DistanceTo(GetPoint(part, 1)) < 2 * resolution_) {
        reached = part.nodes[1];
        parts.push_back(&part);
      }
    }
    return std::vector<const Piece*>();
  };
  std::unordered_set<const Piece*> dropped;
  for (const Piece& piece : pieces_) {
    const std::vector<const Piece*> parts = findParts(piece);
    if (parts.empty()) continue;
    if (piece.along) {
      dropped.insert(parts.begin(), parts.end());
    } else {
      dropped.insert(&piece);
    }
  }
  std::vector<Piece> kept;
  std::ranges::copy_if(pieces_, std::back_inserter(kept),
                       [&](const Piece& piece) { return !dropped.contains(&piece); });
  pieces_ = std::move(kept);
}

void VyrWireImages::DropFarther() {
  const auto isHidden = [&](const Piece& piece) {
    const double low = std::min(piece.from, piece.to), high = std::max(piece.from, piece.to);
    return std::ranges::any_of(
        std::ranges::equal_range(pieces_, piece.step, {}, &Piece::step), [&](const Piece& other) {
          if (other.face == piece.face || other.distance >= piece.distance) return false;
          const double common =
              std::min(high, std::max(other.from, other.to)) - std::max(low, std::min(other.from, other.to));
          return common > 0.5 * (high - low);
        });
  };
  std::vector<Piece> kept;
  std::copy_if(pieces_.begin(), pieces_.end(), std::back_inserter(kept), [&](const Piece& p) { return !isHidden(p); });
  pieces_ = std::move(kept);
}

// Where the faces are folded the two sides of a fold may be met at different places of the edge between them: the way
// there is a piece too. Other ends that lie near each other, or come from one vertex, become one vertex, on the border
// where one of them lies there.
void VyrWireImages::JoinEnds() {
  const auto isWithinReach = [this](const Piece& piece, const Piece& next) {
    const VyrMathPoint end = GetSourcePoint(piece.step, piece.to), start = GetSourcePoint(next.step, next.from);
    return end.DistanceTo(start) < 2 * *layDown_;
  };
  const auto isAtCorner = [this](const Piece& piece, const Piece& next) {
    const Step &before = steps_[piece.step], &after = steps_[next.step];
    const auto isThere = [this](int step, double a, double b) {
      return GetSourcePoint(step, a).DistanceTo(GetSourcePoint(step, b)) < resolution_;
    };
    return next.step == (piece.step + 1) % static_cast<int>(steps_.size()) &&
           isThere(piece.step, piece.to, before.end) && isThere(next.step, next.from, after.start);
  };
  LeaveGapsToFaces();
  std::vector<Piece> joined;
  const int count = static_cast<int>(pieces_.size());
  for (int i = 0; i < count; ++i) {
    joined.push_back(pieces_[i]);
    const bool isLast = i + 1 == count;
    if (isLast && !isClosed_) break;
    const Piece& piece = joined.back();
    Piece& next = isLast ? joined.front() : pieces_[i + 1];
    if (piece.nodes[1] == next.nodes[0]) {
      MeetInGap(joined.back(), next);
      continue;
    }
    if (VyrVertex* const corner = FindCornerPassed(piece, next)) {
      std::vector<Piece> between;
      LeadRound(*corner, joined.back(), next, between);
      joined.insert(joined.end(), between.begin(), between.end());
      continue;
    }
    if (const std::optional<Piece> way = FindWayLeftInGap(piece, next)) {
      joined.push_back(*way);
      continue;
    }
    const VyrContactNode &from = nodes_[piece.nodes[1]], &to = nodes_[next.nodes[0]];
    const bool isNear = from.point.DistanceTo(to.point) <= 2 * *layDown_ + resolution_;
    VyrEdge* const fold = from.sides[1].edge;
    const bool isParted = fold && fold == to.sides[1].edge && from.sides[1].onEdge != to.sides[1].onEdge &&
                          !OnlyCrosses(*fold, from.point, to.point);
    // Along the edge only where the wire itself jumps there, or folds.
    const bool isOverGap =
        isParted && isNear &&
        (piece.step == next.step || piece.to != steps_[piece.step].end || next.from != steps_[next.step].start);
    if (EndInOverlap(joined.back(), next) || (isOverGap && ExtendOverGap(joined.back(), next))) {
      ShareNode(joined.back(), next);
    } else if (isParted && isNear) {
      joined.push_back(LeadAlong(joined.back(), next));
    } else if ((isNear && isWithinReach(piece, next)) || isAtCorner(piece, next)) {
      const bool isToOnBorder = to.sides[1].GetCell()->GetDimension() < from.sides[1].GetCell()->GetDimension();
      (isToOnBorder ? joined.back().nodes[1] : next.nodes[0]) = isToOnBorder ? next.nodes[0] : piece.nodes[1];
    } else if (ExtendOverGap(joined.back(), next)) {
      ShareNode(joined.back(), next);
    }
  }
  pieces_ = std::move(joined);
  if (isClosed_ || pieces_.empty() || endsOnBorders_) return;
  if (pieces_.front().step == 0) ExtendToEnd(pieces_.front(), 0);
  if (pieces_.back().step + 1 == static_cast<int>(steps_.size())) ExtendToEnd(pieces_.back(), 1);
}

// What lies between two pieces is lost unless they are joined.
void VyrWireImages::FindLosses() {
  if (steps_.empty()) return;
  const bool isRing = isClosed_ && !pieces_.empty() && pieces_.back().nodes[1] == pieces_.front().nodes[0];
  Place reached{0, steps_.front().start};
  int node = isRing ? pieces_.front().nodes[0] : -1;
  for (const Piece& piece : pieces_) {
    if (piece.nodes[0] != node) AddLosses(reached, {piece.step, piece.from});
    reached = {piece.step, piece.to};
    node = piece.nodes[1];
  }
  if (!isRing) AddLosses(reached, {static_cast<int>(steps_.size()) - 1, steps_.back().end});
}

void VyrWireImages::AddLosses(const Place& from, const Place& to) {
  for (int i = from.step; i <= to.step; ++i) {
    const Step& step = steps_[i];
    const double start = i == from.step ? from.at : step.start, end = i == to.step ? to.at : step.end;
    const VyrMathPoint middle = GetSourcePoint(i, 0.5 * (start + end));
    const double length = GetSourcePoint(i, start).DistanceTo(middle) + middle.DistanceTo(GetSourcePoint(i, end));
    // What is shorter than the tolerance is still near the end of the image.
    if ((end - start) * (step.end - step.start) <= 0 || length < std::max(2 * resolution_, *layDown_)) continue;
    const auto add = [&](double at) { losses_.push_back({step.edge, {at, step.edge->GetCurve()}}); };
    if (start != step.start || end == step.end) add(start);
    if (end != step.end) add(end);
  }
}

VyrMathPoint VyrWireImages::GetSourcePoint(int step, double at) const {
  VyrEdgeCurve* const curve = steps_[step].edge->GetCurve();
  return curve->EvalPoint({at, curve});
}

VyrMathPoint VyrWireImages::GetPoint(const Piece& piece, double ratio) const {
  return piece.curve->EvalPoint({std::lerp(piece.start, piece.end, ratio), piece.curve});
}

// ---- Making

void VyrWireImages::RemoveUnusedCurves(const std::vector<std::vector<int>>& chains) {
  std::unordered_set<const VyrEdgeCurve*> used;
  for (const std::vector<int>& chain : chains) {
    for (const int i : chain) used.insert(pieces_[i].curve);
  }
  for (const Track& track : projections_) {
    if (used.contains(track.curve)) continue;
    if (track.curve) into_->GetFactory()->Remove(track.curve);
    into_->GetFactory()->Remove(track.pcurve);
  }
}

VyrVertex* VyrWireImages::RequireVertex(int number, int side) {
  VyrContactNode& node = nodes_[number];
  if (!node.vertex) {
    node.vertex = into_->CreateVertex(into_->GetFactory()->CreateMacroPoint());
    VyrLayVertexOn(node.vertex, node.sides[1], false);
    ends_.push_back({node.vertex, node.sides[0].GetCell(), node.sides[1].GetCell(), node.sides[0].vertex ? 0 : side});
  }
  // Where the shell touches itself a later wire may come by on the other side.
  for (const VyrContactSide& pass : std::exchange(node.passes, {})) VyrLayVertexOn(node.vertex, pass, false);
  return node.vertex;
}

void VyrWireImages::MakeEdges(const Piece& piece, bool isFirst, bool isLast, String& string) {
  // An image that closes on itself, though its edge does not, is made of two.
  VyrVertex* ends[2];
  steps_[piece.step].edge->GetVertices(ends[0], ends[1]);
  if (piece.nodes[0] == piece.nodes[1] && ends[0] != ends[1]) {
    const double middle = 0.5 * (piece.start + piece.end), onSource = 0.5 * (piece.from + piece.to);
    VyrSurParam at;
    piece.face->GetSurface()->GetParam(GetPoint(piece, 0.5), at);
    const int halfway = AddNode(piece.step, onSource, piece.face, VyrLocateInFace(piece.face, at), at);
    if (halfway == piece.nodes[0]) return;  // within the gap of one vertex
    Piece first = piece, second = piece;
    first.end = second.start = middle;
    first.to = second.from = onSource;
    first.nodes[1] = second.nodes[0] = halfway;
    MakeEdges(first, false, false, string);
    return MakeEdges(second, false, false, string);
  }

  VyrEdge* const edge = into_->CreateEdge(piece.curve, piece.start < piece.end ? 1 : -1);
  for (const int end : {0, 1}) {
    VyrPointOnEdgeCurve* const point = into_->GetFactory()->CreatePointOnEdgeCurve(
        piece.curve, piece.curve, {end == 0 ? piece.start : piece.end, piece.curve});
    const int side = end == 0 ? (isFirst ? 1 : 0) : (isLast ? 2 : 0);
    edge->AddBoundingCell(RequireVertex(piece.nodes[end], side), end == 0 ? 1 : -1, point);
  }
  VyrLyingLink link;
  link.cell = edge;
  link.support = piece.along ? static_cast<VyrCell*>(piece.along) : piece.face;
  if (!piece.along) link.place = piece.pcurve;
  edge->GetLyingLinks().Add(link);
  for (const VyrWayInFace& way : piece.others) {
    if (way.face != link.support && !link.support->IsBounding(way.face)) VyrLayEdgeIn(edge, way, false);
  }
  string.edges.Append(edge);
  images_.push_back({edge, steps_[piece.step].edge, piece.face, link.support, piece.distance});
}

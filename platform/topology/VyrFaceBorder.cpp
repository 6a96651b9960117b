#include "VyrFaceBorder.h"

#include <bit>
#include <utility>

#include "VyrBlockPool.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrLoop.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrSignature.h"
#include "VyrSphere.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrTorus.h"
#include "VyrVertex.h"

// ---- Borders that stand ready

namespace {
constexpr int kReadyAtLeast = 256;
constexpr int kFacesForEach = 64;  // beyond that: a cut across a large shell meets more faces, but few of all
int faces = 0;

struct Place {
  std::shared_ptr<VyrFaceBorder> border;
  const VyrFace* face = nullptr;
  bool isAsked = false;  // since the last turn through all places
};

// Never destroyed: faces may be released by global objects at the end of the process.
std::vector<Place>& GetPlaces() {
  static auto* const places = new std::vector<Place>(kReadyAtLeast);
  return *places;
}

// A new place where there are many faces, else the next one whose border was not asked for a whole turn.
int FindPlace() {
  static int next = 0;
  std::vector<Place>& places = GetPlaces();
  const int count = static_cast<int>(places.size());
  if (count < faces / kFacesForEach) {
    places.emplace_back();
    return count;
  }
  do {
    next = (next + 1) % count;
  } while (std::exchange(places[next].isAsked, false));
  return next;
}
}  // namespace

std::shared_ptr<const VyrFaceBorder> VyrFaceBorder::Get(const VyrFace* face) {
  if (face->borderPlace_ >= 0) {
    Place& own = GetPlaces()[face->borderPlace_];
    own.isAsked = true;
    if (own.border->IsUpToDate(face)) return own.border;
  }
  const std::shared_ptr<const VyrFaceBorder> known = FindKnown(face);
  auto border = std::allocate_shared<VyrFaceBorder>(VyrBlockAllocator<VyrFaceBorder>(), face, known.get());
  if (face->borderPlace_ < 0) {
    const int place = FindPlace();
    if (const VyrFace* const former = GetPlaces()[place].face) Forget(*former);
    GetPlaces()[place].face = face;
    face->borderPlace_ = place;
  }
  GetPlaces()[face->borderPlace_].border = border;
  return border;
}

// The one with most loops that stands ready on the same surface: when the face was cut, it has nearly all of them.
std::shared_ptr<const VyrFaceBorder> VyrFaceBorder::FindKnown(const VyrFace* face) {
  constexpr std::size_t kFewLoops = 4;
  if (static_cast<std::size_t>(face->GetNbDomains()) <= kFewLoops) return nullptr;
  const Place* best = nullptr;
  std::size_t most = kFewLoops;
  for (const Place& place : GetPlaces()) {
    if (!place.border || place.face == face || place.border->flat_.GetSurface() != face->GetSurface()) continue;
    const std::size_t count = place.border->flat_.GetChains().size();
    if (count > most && place.face->GetSurface() == face->GetSurface()) best = &place, most = count;
  }
  return best && best->border->IsUpToDate(best->face) ? best->border : nullptr;
}

void VyrFaceBorder::Expect() {
  ++faces;
}

void VyrFaceBorder::Forget(const VyrFace& face) {
  --faces;
  if (face.borderPlace_ >= 0) GetPlaces()[face.borderPlace_] = Place();
  face.borderPlace_ = -1;
}

bool VyrFaceBorder::IsUpToDate(const VyrFace* face) {
  if (isFinal_ || checkedAt_ == VyrGeometry::GetLastChange()) return true;
  if (signature_ != Sign(face)) return false;
  checkedAt_ = VyrGeometry::GetLastChange();
  isFinal_ = face->IsFrozen();
  return true;
}

// From everything that can change under a face, edge by edge: tags, since addresses are given again, and parameters.
std::uint64_t VyrFaceBorder::Sign(const VyrFace* face) {
  short orientation = 1;
  const VyrSurface* const surface = face->GetSurface(&orientation);
  if (!surface) throw VyrTopOpIntError(15, "TopOpIntFaceWithoutSurface");
  VyrSignature signature;
  const auto add = [&](const VyrGeometry* object, double start, double end) {
    signature.Add(object ? object->GetTag() : 0);
    signature.Add(std::bit_cast<std::uint64_t>(start));
    signature.Add(std::bit_cast<std::uint64_t>(end));
  };
  add(surface, orientation, 0);
  for (const VyrUse& domain : face->GetUses()) {
    const auto* const loop = static_cast<const VyrLoop*>(domain.held);
    add(loop, loop->GetLocation(), 0);
    for (const VyrUse& use : loop->GetUses()) {
      const auto* const edge = use.held->GetDimension() == 1 ? static_cast<const VyrEdge*>(use.held) : nullptr;
      const VyrEdgeCurve* const curve = edge ? edge->GetCurve() : nullptr;
      VyrCrvParam start(0, curve), end(0, curve);
      if (curve) edge->GetEndParams(start, end);
      add(use.link, start.GetParam(), end.GetParam());
      add(curve, use.sense, curve ? curve->GetGap() : 0);
      add(use.held, 0, 0);
    }
  }
  if (face->GetUses().Size() == 0) {
    double low[2], high[2];
    surface->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
    add(surface, low[0], high[0]);
    add(surface, low[1], high[1]);
  }
  return signature.Get();
}

VyrFaceBorder::VyrFaceBorder(const VyrFace* face, const VyrFaceBorder* known)
    : signature_(Sign(face)),
      checkedAt_(VyrGeometry::GetLastChange()),
      isFinal_(face->IsFrozen()),
      flat_(face->GetSurface(), face->GetGeometryOrientation(), known ? &known->flat_ : nullptr) {
  for (int i = 1; i <= face->GetNbDomains(); ++i) {
    short location = 1;
    VyrLoop* const loop = face->GetDomain(i, &location);
    AddLoop(face, loop, location);
  }
  uses_.shrink_to_fit();
  flat_.Close();
  FindLimits(face->GetSurface());
}

void VyrFaceBorder::AddLoop(const VyrFace* face, VyrLoop* loop, short location) {
  const bool isInside = location == 2;
  std::vector<VyrFlatBorder::Piece> pieces;
  const int first = static_cast<int>(isInside ? inner_.size() : flat_.GetPieces().size());
  if (uses_.empty()) uses_.reserve(loop->GetNbCells());
  for (const VyrUse& use : loop->GetUses()) {
    if (use.held->GetDimension() == 0) {
      uses_.push_back({static_cast<VyrVertex*>(use.held), loop, nullptr, 0, 0});
      continue;
    }
    auto* const edge = static_cast<VyrEdge*>(use.held);
    VyrCrvParam start, end;
    VyrPCurve* const pcurve = edge->GetPCurve(face, use.sense, nullptr, &start, &end);
    if (!pcurve) {
      VyrTopOpIntError error(15, "TopOpIntEdgeWithoutPCurve");
      error.SetNLSParameters(2, std::to_string(edge->GetTag()).c_str(), std::to_string(face->GetTag()).c_str());
      throw error;
    }
    if (use.sense == -1) std::swap(start, end);
    gap_ = std::max(gap_, edge->GetCurve()->GetGap());
    const short side = isInside ? 2 : use.sense == -1 ? -1 : 1;
    uses_.push_back({edge, loop, pcurve, first + static_cast<int>(pieces.size()), side});
    pieces.push_back({pcurve, start.GetParam(), end.GetParam()});
  }
  if (isInside) {
    inner_.insert(inner_.end(), pieces.begin(), pieces.end());
  } else if (!pieces.empty()) {
    flat_.AddChain(std::move(pieces));
  }
}

VyrBorderUse VyrFaceBorder::GetUse(std::size_t number) const {
  const Use& own = uses_[number];
  VyrBorderUse use;
  use.loop = own.loop;
  if (!own.pcurve) {
    use.vertex = static_cast<VyrVertex*>(own.cell);
    return use;
  }
  const VyrFlatBorder::Piece& piece = own.side == 2 ? inner_[own.piece] : flat_.GetPieces()[own.piece];
  use.edge = static_cast<VyrEdge*>(own.cell);
  use.side = own.side;
  use.pcurve = own.pcurve;
  use.start = {piece.from, own.pcurve};
  use.end = {piece.to, own.pcurve};
  use.shift = piece.shift;
  return use;
}

std::vector<int> VyrFaceBorder::FindUsesNear(const VyrMathBox& box, double tolerance) const {
  const Boxes& boxes = GetBoxes();
  if (boxes.uses.empty()) return boxes.tree.Find(box, tolerance);
  std::vector<int> near;
  for (std::size_t i = 0; i < boxes.uses.size(); ++i) {
    if (boxes.uses[i].IsIntersecting(box, tolerance)) near.push_back(static_cast<int>(i));
  }
  return near;
}

// A border that runs around a closed direction leaves the whole period, and in the other direction all up to a pole or
// the surface's own end when that side is inside.
void VyrFaceBorder::FindLimits(const VyrSurface* surface) {
  const VyrSurLimits& all = surface->GetLimits();
  limits_ = all;
  if (flat_.GetChains().empty()) return;
  VyrMathPoint2D low, high;
  flat_.GetExtremities(low, high);
  double from[2] = {low.GetX(), low.GetY()}, to[2] = {high.GetX(), high.GetY()}, least[2], greatest[2];
  all.GetExtremities(least[0], least[1], greatest[0], greatest[1]);
  const double room = surface->GetTolerance().GetResolution();
  for (int k : {0, 1}) {
    const double period = surface->GetPeriod(k + 1);
    if (period == 0) continue;
    const double shift = std::floor((from[k] - least[k] + room) / period) * period;
    from[k] -= shift;
    to[k] -= shift;
    const auto turns = [&](const VyrFlatBorder::Chain& chain) { return chain.turns[k] != 0; };
    const bool isAround = std::any_of(flat_.GetChains().begin(), flat_.GetChains().end(), turns);
    if (!isAround && to[k] <= greatest[k] + room) continue;
    from[k] = least[k];
    to[k] = greatest[k];
    if (!isAround) continue;
    const int other = 1 - k;
    for (double end : {least[other], greatest[other]}) {
      const double place = (least[k] + greatest[k]) / 2, inner = end + (end == least[other] ? room : -room);
      if (!flat_.IsInside(k == 0 ? VyrMathPoint2D(place, inner) : VyrMathPoint2D(inner, place))) continue;
      from[other] = std::min(from[other], end);
      to[other] = std::max(to[other], end);
    }
  }
  limits_.SetExtremities(from[0], from[1], to[0], to[1]);
  limits_.SetToIntersection(all);
}

const VyrFaceBorder::Boxes& VyrFaceBorder::GetBoxes() const {
  if (boxes_) return *boxes_;
  auto boxes = std::make_unique<Boxes>();
  boxes->uses.resize(uses_.size());
  for (std::size_t i = 0; i < uses_.size(); ++i) {
    uses_[i].cell->GetBoundingBox(boxes->uses[i]);
    boxes->whole.AddInside(boxes->uses[i]);
  }
  constexpr std::size_t kFew = 16;
  if (uses_.size() > kFew) boxes->tree = VyrBoxTree(std::exchange(boxes->uses, {}));
  const VyrSurface* const surface = flat_.GetSurface();
  const int type = surface->GetBasicSurface()->GetTypeId();
  const bool isStraight = type == VyrPlane::kTypeId || type == 0x6051005 || type == 0x6053005;
  if (flat_.GetChains().empty() || (!isStraight && type != VyrSphere::kTypeId && type != VyrTorus::kTypeId)) {
    VyrMathBox whole;
    surface->GetBoundingBox(whole, &limits_);
    boxes->whole.AddInside(whole);
  } else if (!isStraight) {
    AddExtremes(boxes->whole);
  }
  boxes_ = std::move(boxes);
  return *boxes_;
}

// Where a sphere or torus reaches farthest along an axis, when that place is inside the face. Where a whole circle
// reaches as far, the border crosses it or any place of it tells.
void VyrFaceBorder::AddExtremes(VyrMathBox& box) const {
  const VyrSurface* const surface = flat_.GetSurface()->GetBasicSurface();
  const auto* const torus = surface->GetTypeId() == VyrTorus::kTypeId ? static_cast<const VyrTorus*>(surface) : nullptr;
  const VyrMathAxis& axis = static_cast<const VyrCanonicalSurface*>(surface)->GetAxis();
  const double radius = torus ? torus->GetMinorRadius() : static_cast<const VyrSphere*>(surface)->GetRadius();
  const VyrMathVector ways[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  for (const VyrMathVector& way : ways) {
    VyrMathVector across = way - axis.GetThirdDirection() * (way * axis.GetThirdDirection());
    if (across.Normalize() < surface->GetTolerance().GetThreshold()) across = axis.GetFirstDirection();
    for (double side : {-1.0, 1.0}) {
      for (double tube : {-1.0, 1.0}) {
        const VyrMathPoint middle = axis.GetOrigin() + across * (torus ? tube * torus->GetMajorRadius() : 0);
        const VyrMathPoint extreme = middle + way * (side * radius);
        VyrSurParam at;
        surface->GetParam(extreme, at);
        if (!box.IsContaining(extreme) && flat_.IsInside({at.GetU(), at.GetV()})) box.AddInside(extreme);
      }
    }
  }
}

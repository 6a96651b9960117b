#include "VyrFaceBorder.h"

#include <utility>

#include "VyrBlockPool.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrLoop.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrTorus.h"
#include "VyrVertex.h"

// ---- Borders that stand ready

namespace {
constexpr int kReady = 1024;

struct Place {
  std::shared_ptr<VyrFaceBorder> border;
  const VyrFace* face = nullptr;
  bool isAsked = false;  // since the last turn through all places
};

// Never destroyed: faces may be released by global objects at the end of the process.
std::vector<Place>& GetPlaces() {
  static auto* const places = new std::vector<Place>(kReady);
  return *places;
}

// The next place whose border was not asked for a whole turn.
int FindPlace() {
  static int next = 0;
  do {
    next = (next + 1) % kReady;
  } while (std::exchange(GetPlaces()[next].isAsked, false));
  return next;
}
}  // namespace

std::shared_ptr<const VyrFaceBorder> VyrFaceBorder::Get(const VyrFace* face) {
  if (face->borderPlace_ >= 0) {
    Place& own = GetPlaces()[face->borderPlace_];
    own.isAsked = true;
    if (own.border->IsUpToDate(face)) return own.border;
  }
  auto border = std::allocate_shared<VyrFaceBorder>(VyrBlockAllocator<VyrFaceBorder>(), face);
  if (face->borderPlace_ < 0) {
    const int place = FindPlace();
    if (const VyrFace* const former = GetPlaces()[place].face) Forget(*former);
    GetPlaces()[place].face = face;
    face->borderPlace_ = place;
  }
  GetPlaces()[face->borderPlace_].border = border;
  return border;
}

void VyrFaceBorder::Forget(const VyrFace& face) {
  if (face.borderPlace_ >= 0) GetPlaces()[face.borderPlace_] = Place();
  face.borderPlace_ = -1;
}

bool VyrFaceBorder::IsUpToDate(const VyrFace* face) {
  if (isFinal_ || checkedAt_ == VyrGeometry::GetLastChange()) return true;
  if (sources_ != ReadSources(face)) return false;
  checkedAt_ = VyrGeometry::GetLastChange();
  isFinal_ = face->IsFrozen();
  if (isFinal_) sources_ = std::vector<Source>();
  return true;
}

// Everything that can change under a face, edge by edge.
std::vector<VyrFaceBorder::Source> VyrFaceBorder::ReadSources(const VyrFace* face) {
  short orientation = 1;
  const VyrSurface* const surface = face->GetSurface(&orientation);
  if (!surface) throw VyrTopOpIntError(15, "TopOpIntFaceWithoutSurface");
  std::vector<Source> sources;
  const auto add = [&](const VyrGeometry* object, double start, double end) {
    sources.push_back({object ? object->GetTag() : 0, start, end});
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
      add(curve, use.sense, 0);
      add(use.held, 0, 0);
    }
  }
  if (face->GetUses().Size() == 0) {
    double low[2], high[2];
    surface->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
    add(surface, low[0], high[0]);
    add(surface, low[1], high[1]);
  }
  return sources;
}

VyrFaceBorder::VyrFaceBorder(const VyrFace* face)
    : sources_(ReadSources(face)),
      checkedAt_(VyrGeometry::GetLastChange()),
      isFinal_(face->IsFrozen()),
      flat_(std::in_place, face->GetSurface(), face->GetGeometryOrientation()) {
  for (int i = 1; i <= face->GetNbDomains(); ++i) {
    short location = 1;
    VyrLoop* const loop = face->GetDomain(i, &location);
    AddLoop(face, loop, location);
  }
  FindLimits(face->GetSurface());
  FindBox(face->GetSurface());
  if (isFinal_) sources_ = std::vector<Source>();  // an empty list in braces would keep the memory
}

void VyrFaceBorder::AddLoop(const VyrFace* face, VyrLoop* loop, short location) {
  std::vector<VyrFlatBorder::Piece> pieces;
  const std::size_t first = uses_.size();
  for (const VyrUse& use : loop->GetUses()) {
    VyrBorderUse border;
    border.loop = loop;
    if (use.held->GetDimension() == 0) {
      border.vertex = static_cast<VyrVertex*>(use.held);
      uses_.push_back(border);
      continue;
    }
    border.edge = static_cast<VyrEdge*>(use.held);
    border.side = location == 2 ? 2 : use.sense == -1 ? -1 : 1;
    border.pcurve = border.edge->GetPCurve(face, use.sense, nullptr, &border.start, &border.end);
    if (!border.pcurve) {
      VyrTopOpIntError error(15, "TopOpIntEdgeWithoutPCurve");
      error.SetNLSParameters(2, std::to_string(border.edge->GetTag()).c_str(), std::to_string(face->GetTag()).c_str());
      throw error;
    }
    if (use.sense == -1) std::swap(border.start, border.end);
    gap_ = std::max(gap_, border.edge->GetCurve()->GetGap());
    pieces.push_back({border.pcurve, border.start.GetParam(), border.end.GetParam()});
    uses_.push_back(border);
  }
  if (location == 2 || pieces.empty()) return;
  const VyrFlatBorder::Chain& chain = flat_->GetChains()[flat_->AddChain(pieces)];
  for (std::size_t i = first; i < uses_.size(); ++i) uses_[i].shift = flat_->GetPieces()[chain.first + i - first].shift;
}

// A border that runs around a closed direction leaves the whole period, and in the other direction all up to a pole or
// the surface's own end when that side is inside.
void VyrFaceBorder::FindLimits(const VyrSurface* surface) {
  const VyrSurLimits& all = surface->GetLimits();
  limits_ = all;
  if (flat_->GetChains().empty()) return;
  VyrMathPoint2D low, high;
  flat_->GetExtremities(low, high);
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
    const bool isAround = std::any_of(flat_->GetChains().begin(), flat_->GetChains().end(), turns);
    if (!isAround && to[k] <= greatest[k] + room) continue;
    from[k] = least[k];
    to[k] = greatest[k];
    if (!isAround) continue;
    const int other = 1 - k;
    for (double end : {least[other], greatest[other]}) {
      const double place = (least[k] + greatest[k]) / 2, inner = end + (end == least[other] ? room : -room);
      if (!flat_->IsInside(k == 0 ? VyrMathPoint2D(place, inner) : VyrMathPoint2D(inner, place))) continue;
      from[other] = std::min(from[other], end);
      to[other] = std::max(to[other], end);
    }
  }
  limits_.SetExtremities(from[0], from[1], to[0], to[1]);
  limits_.SetToIntersection(all);
}

void VyrFaceBorder::FindBox(const VyrSurface* surface) {
  std::vector<VyrMathBox> boxes;
  for (const VyrBorderUse& use : uses_) {
    VyrMathBox box;
    if (use.edge) {
      use.edge->GetBoundingBox(box);
    } else {
      use.vertex->GetBoundingBox(box);
    }
    boxes.push_back(box);
  }
  tree_ = VyrBoxTree(boxes);
  box_ = tree_.GetBox();
  const int type = surface->GetBasicSurface()->GetTypeId();
  const bool isStraight = type == VyrPlane::kTypeId || type == 0x6051005 || type == 0x6053005;
  if (flat_->GetChains().empty() || (!isStraight && type != VyrSphere::kTypeId && type != VyrTorus::kTypeId)) {
    VyrMathBox whole;
    surface->GetBoundingBox(whole, &limits_);
    box_.AddInside(whole);
  } else if (!isStraight) {
    AddExtremes(surface->GetBasicSurface());
  }
}

// Where a sphere or torus reaches farthest along an axis, when that place is inside the face. Where a whole circle
// reaches as far, the border crosses it or any place of it tells.
void VyrFaceBorder::AddExtremes(const VyrSurface* surface) {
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
        if (!box_.IsContaining(extreme) && flat_->IsInside({at.GetU(), at.GetV()})) box_.AddInside(extreme);
      }
    }
  }
}

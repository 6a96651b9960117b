/*
 * Makes the borders of faces and keeps a limited number of them ready. Get looks in the place the
 * face owns, checks the border there by change counter and signature, and otherwise builds a new
 * one, taking over loops from a known border on the same surface. The constructor gathers the
 * loops, closes the flat border and then finds the parameter limits; the box in space and the tree
 * over the loops follow on first demand. A place and its face point at each other, so when either
 * is given up the other's link must be cleared.
 */
#include "VyrFaceBorder.h"

#include <bit>
#include <utility>

#include "VyrBlockPool.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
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
constexpr int kUsesForTurn = 64;
int faces = 0;

struct Place {
  std::shared_ptr<VyrFaceBorder> border;
  const VyrFace* face = nullptr;
  // Through all places, for which the border stays though nobody asks for it: the more, the longer it takes to make.
  int turns = 0;
};

// Never destroyed: faces may be released by global objects at the end of the process.
std::vector<Place>& GetPlaces() {
  static auto* const places = new std::vector<Place>(kReadyAtLeast);
  return *places;
}

// A new place where there are many faces, else the next one whose border has stayed for all its turns.
int FindPlace() {
  static int next = 0;
  std::vector<Place>& places = GetPlaces();
  const int count = static_cast<int>(places.size());
  // The first 256 places last for 16447 faces; with 16448 the quotient reaches 257 and one more is
  // made. The vector may move then, so no reference to a place may be kept across this call.
  if (count < faces / kFacesForEach) {
    places.emplace_back();
    return count;
  }
  // Going by a place takes one turn from it. One with 2 turns is passed twice and given away on
  // the third visit; one cleared by Forget has 0 and is taken at once.
  do {
    next = (next + 1) % count;
  } while (places[next].turns-- > 0);
  return next;
}
}  // namespace

std::shared_ptr<const VyrFaceBorder> VyrFaceBorder::Get(const VyrFace* face) {
  if (face->borderPlace_ >= 0) {
    Place& own = GetPlaces()[face->borderPlace_];
    // A border asked for again gets one turn more than a new one: with 200 uses 4 instead of 3. A
    // new border with fewer than 64 uses has none and goes as soon as the search reaches it.
    own.turns = 1 + own.border->count_ / kUsesForTurn;
    if (own.border->IsUpToDate(face)) return own.border;
  }
  const std::shared_ptr<const VyrFaceBorder> known = FindKnown(face);
  auto border = std::allocate_shared<VyrFaceBorder>(VyrBlockAllocator<VyrFaceBorder>(), face, known.get());
  // A face whose border was outdated keeps its place. A new place is sought only now, after the
  // constructor, which may throw, has finished.
  if (face->borderPlace_ < 0) {
    const int place = FindPlace();
    // The former face must lose its number, or it would read the border of this one.
    if (const VyrFace* const former = GetPlaces()[place].face) former->borderPlace_ = -1;
    GetPlaces()[place].face = face;
    face->borderPlace_ = place;
  }
  Place& own = GetPlaces()[face->borderPlace_];
  own.border = border;
  own.turns = border->count_ / kUsesForTurn;
  return border;
}

std::shared_ptr<const VyrFaceBorder> VyrFaceBorder::Find(const VyrFace* face) {
  if (!face->GetSurface()) return nullptr;
  for (const VyrUse& loop : face->GetUses()) {
    for (const VyrUse& use : loop.held->GetUses()) {
      const auto* const edge = use.held->GetDimension() == 1 ? static_cast<const VyrEdge*>(use.held) : nullptr;
      if (edge && !edge->GetPCurve(*face, use, nullptr, nullptr, nullptr)) return nullptr;
    }
  }
  return Get(face);
}

// When a face was cut, most of its loops run along edges that bound the former one, too. Of several such faces that one
// which has most loops.
std::shared_ptr<const VyrFaceBorder> VyrFaceBorder::FindKnown(const VyrFace* face) {
  constexpr int kFewLoops = 4;
  const Place* best = nullptr;
  const auto look = [&](const VyrFace& other) {
    if (&other == face || other.borderPlace_ < 0) return;
    const Place& place = GetPlaces()[other.borderPlace_];
    if (place.border->flat_.GetSurface() != face->GetSurface() || other.GetSurface() != face->GetSurface()) return;
    if (!best || place.border->parts_.size() > best->border->parts_.size()) best = &place;
  };
  // Begins with the last loop and stops at the first that leads to a candidate. Of 10 loops, 10
  // down to 5 are looked at; a face with 4 or fewer is built without a known border.
  for (int i = face->GetNbDomains(); i > kFewLoops && !best; --i) {
    const VyrUse* const first = face->GetDomain(i)->GetUses().Get(1);
    if (!first) continue;
    for (const VyrUse& use : first->held->GetHolders()) {
      for (const VyrUse& upper : use.holder->GetHolders()) {
        if (upper.holder->GetTypeId() == VyrFace::kTypeId) look(static_cast<const VyrFace&>(*upper.holder));
      }
    }
  }
  return best && best->border->IsUpToDate(best->face) ? best->border : nullptr;
}

void VyrFaceBorder::Expect() {
  ++faces;
}

void VyrFaceBorder::Forget(const VyrFace& face) {
  --faces;
  // Drops the border and the pointer to the face, which would otherwise dangle.
  if (face.borderPlace_ >= 0) GetPlaces()[face.borderPlace_] = Place();
  face.borderPlace_ = -1;
}

bool VyrFaceBorder::IsUpToDate(const VyrFace* face) {
  // Also a frozen face stands on a surface that may grow until it closes on itself.
  if (isFinal_) return flat_.IsUpToDate();
  // While the common change counter stands where it stood at the last check, the signature need
  // not be made again.
  if (checkedAt_ == VyrGeometry::GetLastChange()) return true;
  if (signature_ != Sign(face) || !flat_.IsUpToDate()) return false;
  checkedAt_ = VyrGeometry::GetLastChange();
  isFinal_ = face->IsFrozen();
  return true;
}

namespace {
VyrSurface* NeedSurface(const VyrFace& face) {
  if (VyrSurface* const surface = face.GetSurface()) return surface;
  throw VyrTopOpIntError(15, "TopOpIntFaceWithoutSurface");
}

// From what can change under a face beside its loops, and from the signatures of these.
template <class SignLoop>
std::uint64_t SignFace(const VyrFace& face, const SignLoop& signLoop) {
  const VyrSurface* const surface = NeedSurface(face);
  VyrSignature signature;
  signature.Add(surface->GetTag());
  signature.Add(static_cast<std::uint64_t>(face.GetGeometryOrientation()));
  int number = 0;
  for (const VyrUse& domain : face.GetUses()) {
    const auto& loop = static_cast<const VyrLoop&>(*domain.held);
    signature.Add(loop.GetTag());
    signature.Add(static_cast<std::uint64_t>(loop.GetLocation()));
    signature.Add(signLoop(loop, number++));
  }
  // Without loops the surface's limits alone bound the face, so their bits are signed and the
  // slightest change shows.
  if (number == 0) {
    double low[2], high[2];
    surface->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
    for (const double limit : {low[0], low[1], high[0], high[1]}) signature.Add(std::bit_cast<std::uint64_t>(limit));
  }
  return signature.Get();
}
}  // namespace

std::uint64_t VyrFaceBorder::Sign(const VyrFace* face) {
  return SignFace(*face, [](const VyrLoop& loop, int) { return VyrLoopBorder::Sign(loop); });
}

short VyrFaceBorder::GetLocation(const VyrUse& loop) {
  return loop.sense == VyrTopology::kOwnLocation ? static_cast<const VyrDomain*>(loop.held)->GetLocation() : loop.sense;
}

VyrFaceBorder::VyrFaceBorder(const VyrFace* face, const VyrFaceBorder* known)
    : checkedAt_(VyrGeometry::GetLastChange()),
      isFinal_(face->IsFrozen()),
      flat_(NeedSurface(*face), face->GetGeometryOrientation(), known ? &known->flat_ : nullptr) {
  parts_.reserve(face->GetNbDomains());
  std::size_t expected = 0;
  for (const VyrUse& domain : face->GetUses()) {
    auto* const loop = static_cast<VyrLoop*>(domain.held);
    const short location = GetLocation(domain);
    std::shared_ptr<const VyrLoopBorder> part;
    if (known && known->flat_.GetSide() == flat_.GetSide()) part = known->FindPart(*loop, location, expected);
    if (!part) {
      part = std::allocate_shared<VyrLoopBorder>(VyrBlockAllocator<VyrLoopBorder>(), face, loop, location, flat_);
    } else if (part->GetChain()) {
      // A part made for this face is handed flat_ itself; one taken over brings a finished chain
      // that must be added here, or the flat border would lack that loop.
      flat_.AddChain(part->GetChain());
    }
    parts_.push_back({part, loop, static_cast<int>(count_)});
    count_ += part->GetNbUses();
    gap_ = std::max(gap_, part->GetGap());
  }
  // Must give the same number as Sign does later: same loops, same order, only with the signatures
  // that the parts have already.
  signature_ = SignFace(*face, [&](const VyrLoop&, int i) { return parts_[i].border->GetSignature(); });
  flat_.Close();
  FindLimits(face->GetSurface());
}

std::shared_ptr<const VyrLoopBorder> VyrFaceBorder::FindPart(const VyrLoop& loop, short location,
                                                             std::size_t& expected) const {
  const auto isSame = [&](const Part& part) { return part.border->IsOf(loop, location); };
  // Loops that were taken over tend to keep their order, so the part after the last match is tried
  // before the whole list.
  auto same = parts_.begin() + expected;
  if (same == parts_.end() || !isSame(*same)) same = std::ranges::find_if(parts_, isSame);
  if (same == parts_.end()) return nullptr;
  expected = same + 1 - parts_.begin();
  return same->border;
}

VyrBorderUse VyrFaceBorder::GetUse(std::size_t number) const {
  // With loops of 4, 3 and 5 uses the first numbers are 0, 4 and 7. Number 5 finds 7 behind it,
  // steps back to 4 and reads use 1 of the second loop. The number must be below count_.
  const auto behind = std::ranges::upper_bound(parts_, static_cast<int>(number), {}, &Part::first);
  const Part& part = *(behind - 1);
  VyrBorderUse use = part.border->GetUse(number - part.first);
  // A shared part may have been made for a loop of another face, so the loop is set from this
  // border.
  use.loop = part.loop;
  return use;
}

std::vector<int> VyrFaceBorder::FindUsesNear(const VyrMathBox& box, double tolerance) const {
  std::vector<int> near;
  constexpr std::size_t kFew = 8;
  if (parts_.size() <= kFew) {
    for (const Part& part : parts_) part.border->AddUsesNear(box, tolerance, part.first, near);
    return near;
  }
  if (tree_.GetBox().IsEmpty()) {
    std::vector<VyrMathBox> boxes;
    for (const Part& part : parts_) boxes.push_back(part.border->GetBox());
    tree_ = VyrBoxTree(boxes);
  }
  for (const int i : tree_.Find(box, tolerance)) {
    parts_[i].border->AddUsesNear(box, tolerance, parts_[i].first, near);
  }
  return near;
}

// A border that runs around a closed direction leaves the whole period, and in the other direction all up to a pole or
// the surface's own end when that side is inside. Holes alone leave the whole surface.
void VyrFaceBorder::FindLimits(const VyrSurface* surface) {
  const VyrSurLimits& all = surface->GetLimits();
  limits_ = all;
  const auto isHole = [](const auto& chain) { return chain->IsHole(); };
  if (std::ranges::all_of(flat_.GetChains(), isHole)) return;
  VyrMathPoint2D low, high;
  flat_.GetExtremities(low, high);
  double from[2] = {low.GetX(), low.GetY()}, to[2] = {high.GetX(), high.GetY()}, least[2], greatest[2];
  all.GetExtremities(least[0], least[1], greatest[0], greatest[1]);
  const double room = surface->GetTolerance().GetResolution();
  for (int k : {0, 1}) {
    const double period = surface->GetPeriod(k + 1);
    if (period == 0) continue;
    // Moves the range by whole periods to begin within the surface's limits: with least 0 and
    // period 6.28, 6.78 to 8.28 becomes 0.5 to 2. Without room, a start a hair below least would
    // move up by a full period.
    const double shift = std::floor((from[k] - least[k] + room) / period) * period;
    from[k] -= shift;
    to[k] -= shift;
    const auto turns = [&](const auto& chain) { return chain->GetTurns(k) != 0; };
    const bool isAround = std::any_of(flat_.GetChains().begin(), flat_.GetChains().end(), turns);
    // With greatest 6.28, a range of 5.28 to 7.28 runs across the end. One rectangle cannot hold
    // both pieces, so the whole period is taken.
    if (!isAround && to[k] <= greatest[k] + room) continue;
    from[k] = least[k];
    to[k] = greatest[k];
    if (!isAround) continue;
    const int other = 1 - k;
    for (double end : {least[other], greatest[other]}) {
      const double place = (least[k] + greatest[k]) / 2, inner = end + (end == least[other] ? room : -room);
      // Tested just inside each end: a cap of a sphere above the circle at latitude 1 has the
      // place near the pole inside, so its range grows from 1 up to the pole.
      if (!flat_.IsInside(k == 0 ? VyrMathPoint2D(place, inner) : VyrMathPoint2D(inner, place))) continue;
      from[other] = std::min(from[other], end);
      to[other] = std::max(to[other], end);
    }
  }
  limits_.SetExtremities(from[0], from[1], to[0], to[1]);
  limits_.SetToIntersection(all);
}

const VyrMathBox& VyrFaceBorder::GetBox() const {
  if (box_) return *box_;
  VyrMathBox box;
  for (const Part& part : parts_) box.AddInside(part.border->GetBox());
  const VyrSurface* const surface = flat_.GetSurface();
  const int type = surface->GetBasicSurface()->GetTypeId();
  // On these a straight line runs through each place, and its farthest place in any direction is
  // at an end, on the border. So the border's box suffices.
  const bool isStraight = type == VyrPlane::kTypeId || type == VyrCylinder::kTypeId || type == VyrCone::kTypeId;
  if (flat_.GetChains().empty() || (!isStraight && type != VyrSphere::kTypeId && type != VyrTorus::kTypeId)) {
    VyrMathBox whole;
    surface->GetBoundingBox(whole, &limits_);
    box.AddInside(whole);
  } else if (!isStraight) {
    AddExtremes(box);
  }
  return box_.emplace(box);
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
    // When the way runs along the third direction nothing is left across, and any direction in the
    // circle serves.
    if (across.Normalize() < surface->GetTolerance().GetThreshold()) across = axis.GetFirstDirection();
    for (double side : {-1.0, 1.0}) {
      for (double tube : {-1.0, 1.0}) {
        const VyrMathPoint middle = axis.GetOrigin() + across * (torus ? tube * torus->GetMajorRadius() : 0);
        // A torus about z at the origin with radii 10 and 2 gives 12, 8, -8 and -12 for the way x.
        // On a sphere tube changes nothing, and radius 5 gives 5 and -5 twice.
        const VyrMathPoint extreme = middle + way * (side * radius);
        VyrSurParam at;
        surface->GetParam(extreme, at);
        if (!box.IsContaining(extreme) && flat_.IsInside({at.GetU(), at.GetV()})) box.AddInside(extreme);
      }
    }
  }
}

/*
 * Geometry queries on a piece of surface bounded by loops, and its copy on change. Box, parameter
 * limits and inner place are read from the face's VyrFaceBorder, which is made on demand and may
 * be dropped again; a frozen face therefore keeps its box itself. Neighbour queries walk the loops
 * and the uses of their edges instead. A face that still awaits its shape counts as flat, takes a
 * plane in TakeShape, and until then gets its box from the edges.
 */
#include "VyrFace.h"

#include "VyrBody.h"
#include "VyrBorderIterator.h"
#include "VyrBoundedWalk.h"
#include "VyrBoxTree.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFaceBorder.h"
#include "VyrFaceLocator.h"
#include "VyrFlatShapes.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrLoop.h"
#include "VyrLyingLinks.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrMathVector.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrSurLimits.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

VyrFace::VyrFace(VyrGeoFactory* factory, VyrBody* maker) : VyrCell(factory, maker) {
  VyrFaceBorder::Expect();
}

VyrFace::~VyrFace() {
  VyrFaceBorder::Forget(*this);
}

bool VyrFace::GetBoundingBox(VyrMathBox& box) const {
  if (AwaitsShape() || !GetSurface()) return VyrTopology::GetBoundingBox(box);  // around the edges
  if (box_ && box_->isTight) {
    box = box_->box;
  } else {
    box = ClipToModel(VyrFaceBorder::Get(this)->GetBox());
    NoteBox(box, true);
  }
  return !box.IsEmpty();
}

void VyrFace::NoteBox(const VyrMathBox& box, bool isTight) const {
  // Only a frozen face with its shape may keep a box: the box carries no stamp by which a later
  // change would show.
  if (IsFrozen() && !AwaitsShape()) box_.reset(new KnownBox{box, isTight});
}

VyrLoop* VyrFace::GetDomain(int i, short* location) const {
  return static_cast<VyrLoop*>(VyrCell::GetDomain(i, location));
}

VyrSurface* VyrFace::GetSurface(short* orientation) const {
  return static_cast<VyrSurface*>(GetGeometry(orientation));
}

bool VyrFace::SetSurface(VyrSurface* surface, short orientation) {
  return SetGeometry(surface, orientation);
}

bool VyrFace::IsFlat() const {
  return AwaitsShape() || (GetSurface() && GetSurface()->GetBasicSurface()->GetTypeId() == VyrPlane::kTypeId);
}

void VyrFace::TakeShape(VyrGeoFactory&, VyrFlatShapes& shapes) {
  PutGeometry(shapes.NeedPlane(*this));
}

VyrSurface* VyrFace::GetBasicSurface() const {
  return GetSurface() ? GetSurface()->GetBasicSurface() : nullptr;
}

bool VyrFace::EvalNormal(const VyrSurParam& at, VyrMathVector& normal) const {
  short orientation = 1;
  const VyrSurface* const surface = GetSurface(&orientation);
  VyrMathVector own;
  if (!surface) return false;
  const bool isThere = surface->EvalNormal(at, own);
  // Where the surface has no normal to give, the cross product of the derivatives is still handed
  // out, with its own length and possibly zero, and the result is false.
  if (!isThere) {
    VyrMathVector du, dv;
    surface->EvalFirstDerivatives(at, du, dv);
    own = du ^ dv;
  }
  normal = own * orientation;
  return isThere;
}

VyrEdge* VyrFace::GetNeighbourEdge(const VyrEdge* edge, short side, int step) const {
  for (int i = 1; i <= GetNbDomains(); ++i) {
    const VyrLoop* const loop = GetDomain(i);
    const VyrUseList::Few uses = loop->GetUsesOf(edge);
    if (uses.empty()) continue;
    const auto wanted = std::find_if(uses.begin(), uses.end(), [&](const VyrUse* use) { return use->sense == side; });
    const int count = loop->GetNbCells();
    // When no use has the wanted side, the first use in the loop decides.
    const int position = loop->GetUses().GetPosition(wanted == uses.end() ? uses.front() : *wanted);
    // Positions count from 1, and adding count keeps the sum from going negative: from position 1
    // of 4 with step -1, (0 - 1 + 4) % 4 = 3 gives cell 4. So step must not go below -count.
    return static_cast<VyrEdge*>(loop->GetCell(1 + (position - 1 + step + count) % count));
  }
  return nullptr;
}

void VyrFace::GetAdjacentFaces(const VyrTopology* within, VyrListPtrVyrFace& faces) const {
  VyrBorderIterator border(this);
  const int before = faces.Size();
  while (const VyrCell* edge = border.Next()) {
    VyrWalkBounded(*edge, within, [&](const VyrBoundedUse& use) {
      auto* const face = static_cast<VyrFace*>(use.cell);
      // Only what this call has appended is searched, so a face that was in the list before may be
      // appended again.
      if (face != this && faces.Locate(face, before + 1) == 0) faces.Append(face);
      return true;
    });
  }
}

void VyrFace::GetParamLimits(VyrSurLimits& limits) const {
  limits = VyrFaceBorder::Get(this)->GetParamLimits();
}

namespace {
// The deeper inside the better: smaller and smaller distances from the border are tried, each in the middle of the
// rectangle first, then on the ways that lead inward from one of so many border edges.
bool FindInnerParam(const VyrFace& face, int step, VyrSurParam& param) {
  struct Place {
    VyrSurParam at;
    VyrMathBox point = {};  // in space, once it is asked for
    bool isOutside = false;
  };
  const VyrSurface* const surface = face.GetSurface();
  const auto border = VyrFaceBorder::Get(&face);
  const VyrSurLimits& limits = border->GetParamLimits();
  std::vector<VyrMathBox> middles;
  std::vector<std::pair<VyrMathPoint2D, VyrMathVector2D>> ways;
  for (const VyrBorderUse& use : border->GetUses()) {
    if (!use.edge || use.side == 2) continue;
    const auto [middle, inward] = use.FindWayInward(face.GetGeometryOrientation());
    const VyrMathPoint point = surface->EvalPoint({middle.GetX(), middle.GetY(), surface});
    middles.emplace_back(point, point);
    // Each middle goes into the tree, but with step 3 only the middles 3, 6, 9 and so on give a
    // way inward.
    if (middles.size() % step == 0 && inward.Norm() != 0) ways.emplace_back(middle, inward);
  }
  // Spares most of the feet on the border where it has many edges.
  const VyrBoxTree tree(middles);
  const auto isNearMiddle = [&](const VyrMathBox& point, double room) {
    bool isNear = false;
    tree.Walk([&](const VyrMathBox& box) { return !isNear && box.SquareDistanceTo(point) <= room * room; },
              [&](int) { isNear = true; });
    return isNear;
  };
  VyrMathPoint low, high;
  border->GetBox().GetExtremities(low, high);
  const double resolution = face.GetTolerance().GetResolution();
  const auto serves = [&](Place& place, double room) {
    if (place.isOutside) return false;
    if (place.point.IsEmpty()) place.point.AddInside(surface->EvalPoint(place.at));
    if (isNearMiddle(place.point, room)) return false;
    const int position = VyrLocateInFace(&face, place.at, std::max(room, resolution)).position;
    // A place outside the face stays outside at a smaller room, so it is not tried again; one that
    // is merely too close to the border is.
    place.isOutside = position == 1;
    if (position == -1) param = place.at;
    return position == -1;
  };
  const double widest = low.DistanceTo(high) / 8;
  std::vector<Place> places{{limits.GetParam(0.5, 0.5)}};
  if (serves(places.front(), widest)) return true;
  const double extent = limits.GetLow().DistanceTo(limits.GetHigh());
  for (const auto& [middle, inward] : ways) {
    // Halving from extent / 2 while above extent / 1e5 gives 16 places for each way, the last at
    // extent / 65536.
    for (double way = extent / 2; way > extent / 1e5; way /= 2) {
      const VyrMathPoint2D place = middle + inward * way;
      places.push_back({{place.GetX(), place.GetY(), surface}});
    }
  }
  for (double room = widest;; room /= 4) {
    if (std::ranges::any_of(places, [&](Place& place) { return serves(place, room); })) return true;
    // Tested after the attempt, so the last round has a room at or below the resolution, which is
    // raised to the resolution when the place is located.
    if (room <= resolution) return false;
  }
}
}  // namespace

bool VyrFace::GetInnerParam(VyrSurParam& param) const {
  if (!GetSurface()) return false;
  // A share of a long border tells as much.
  constexpr int kEnough = 32;
  const auto border = VyrFaceBorder::Get(this);
  // 100 uses give step 3 and a first pass with at most 33 ways; below 64 uses the step is 0 or 1
  // and the full pass runs at once. It also follows when the share finds nothing.
  const int step = static_cast<int>(border->GetUses().size()) / kEnough;
  const std::optional<VyrSurParam>& inner = border->GetInnerParam([&] {
    VyrSurParam at;
    const bool isFound = (step > 1 && FindInnerParam(*this, step, at)) || FindInnerParam(*this, 1, at);
    return isFound ? std::optional(at) : std::nullopt;
  });
  if (inner) param = *inner;
  return inner.has_value();
}

VyrFace* VyrFace::SmartDuplicate(VyrBody* body, VyrDomain* shell, VyrKroJournalList* journal, VyrDomain* into) {
  if (!body || !shell) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  if (!into && CanBeChangedIn(body)) return this;
  short orientation = 1;
  // The face must be a cell of shell even when the copy goes into another domain, since its side
  // is read there.
  const int position = shell->GetPosition(this, &orientation);
  const VyrDomain& taker = into ? *into : *shell;
  if (position == 0 || taker.IsFrozen() || taker.GetDimension() != 2) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  VyrFace* const copy = body->CreateFace(GetSurface(), GetGeometryOrientation());
  copy->TakeMarksOf(*this);
  for (int i = 1; i <= GetNbDomains(); ++i) {
    short location = 1;
    const VyrLoop* const loop = GetDomain(i, &location);
    VyrDomain* const made = body->CreateDomain(loop->GetDimension(), loop->GetSpaceDimension(), loop->GetLocation());
    made->TakeMarksOf(*loop);
    // The new loop holds the same edges as the old one, so the copy stays joined to its
    // neighbours.
    made->HoldAs(*loop, [](VyrTopology* edge) { return edge; });
    copy->AddDomain(made, location);
  }
  if (into) {
    into->AddCell(copy, orientation);
  } else {
    shell->RemoveCell(position);
    shell->AddCell(copy, orientation, position);
  }
  VyrCarryLinksToCopy(this, copy, true);
  if (journal) journal->ReportModification({this}, {copy});
  // Comes last, as the links and the journal still need this face.
  if (!IsUsed() && GetFactory()) GetFactory()->GiveUp(this);
  return copy;
}

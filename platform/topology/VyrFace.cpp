#include "VyrFace.h"

#include "VyrBody.h"
#include "VyrBorderIterator.h"
#include "VyrBoundedWalk.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFaceBorder.h"
#include "VyrFaceLocator.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrLoop.h"
#include "VyrLyingLinks.h"
#include "VyrMathBox.h"
#include "VyrMathVector.h"
#include "VyrPCurve.h"
#include "VyrSurLimits.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

VyrFace::VyrFace(VyrGeoFactory* factory, VyrBody* maker) : VyrCell(factory, maker) {}

VyrFace::~VyrFace() {
  VyrFaceBorder::Forget(*this);
}

bool VyrFace::GetBoundingBox(VyrMathBox& box) const {
  if (!GetSurface()) return VyrTopology::GetBoundingBox(box);
  if (isBoxTight_) {
    box = box_;
  } else {
    box = ClipToModel(VyrFaceBorder::Get(this)->GetBox());
    if (IsFrozen()) box_ = box, isBoxTight_ = true;
  }
  return !box.IsEmpty();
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

VyrSurface* VyrFace::GetBasicSurface() const {
  return GetSurface() ? GetSurface()->GetBasicSurface() : nullptr;
}

bool VyrFace::EvalNormal(const VyrSurParam& at, VyrMathVector& normal) const {
  short orientation = 1;
  const VyrSurface* const surface = GetSurface(&orientation);
  VyrMathVector own;
  if (!surface) return false;
  const bool isThere = surface->EvalNormal(at, own);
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
    const int position = loop->GetUses().GetPosition(wanted == uses.end() ? uses.front() : *wanted);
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
      if (face != this && faces.Locate(face, before + 1) == 0) faces.Append(face);
      return true;
    });
  }
}

void VyrFace::GetParamLimits(VyrSurLimits& limits) const {
  limits = VyrFaceBorder::Get(this)->GetParamLimits();
}

// The deeper inside the better: smaller and smaller distances from the border are tried, each in the middle of the
// rectangle first, then on the ways that lead inward from the middles of the border edges.
bool VyrFace::GetInnerParam(VyrSurParam& param) const {
  const VyrSurface* const surface = GetSurface();
  if (!surface) return false;
  const auto border = VyrFaceBorder::Get(this);
  const VyrSurLimits& limits = border->GetParamLimits();
  std::vector<VyrSurParam> places{limits.GetParam(0.5, 0.5)};
  std::vector<VyrMathPoint> middles;
  const double extent = limits.GetLow().DistanceTo(limits.GetHigh());
  for (const VyrBorderUse& use : border->GetUses()) {
    if (!use.edge || use.side == 2) continue;
    VyrCrvParam middle;
    middle.SetParam(0.5, use.start, use.end);
    VyrPCrvEvalLocal at;
    use.pcurve->EvalUVAt(middle.GetParam(), 1, at);
    middles.push_back(surface->EvalPoint({at.uv.GetX(), at.uv.GetY(), surface}));
    VyrMathVector2D inward(-at.d1.GetY(), at.d1.GetX());
    if (inward.Normalize() == 0) continue;
    const int sense = (use.start < use.end ? 1 : -1) * GetGeometryOrientation();
    for (double step = extent / 2; step > extent / 1e5; step /= 2) {
      const VyrMathPoint2D place = at.uv + inward * (sense * step);
      places.push_back({place.GetX(), place.GetY(), surface});
    }
  }
  VyrMathPoint low, high;
  border->GetBox().GetExtremities(low, high);
  const double resolution = GetTolerance().GetResolution();
  for (double room = low.DistanceTo(high) / 8;; room /= 4) {
    for (const VyrSurParam& place : places) {
      // Spares most of the feet on the border where it has many edges.
      const VyrMathPoint point = surface->EvalPoint(place);
      if (std::any_of(middles.begin(), middles.end(), [&](const auto& at) { return at.DistanceTo(point) <= room; })) {
        continue;
      }
      if (VyrLocateInFace(this, place, std::max(room, resolution)).position != -1) continue;
      param = place;
      return true;
    }
    if (room <= resolution) return false;
  }
}

VyrFace* VyrFace::SmartDuplicate(VyrBody* body, VyrDomain* shell, VyrKroJournalList* journal, VyrDomain* into) {
  if (!body || !shell) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  if (!into && CanBeChangedIn(body)) return this;
  short orientation = 1;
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
  if (!IsUsed() && GetFactory()) GetFactory()->GiveUp(this);
  return copy;
}

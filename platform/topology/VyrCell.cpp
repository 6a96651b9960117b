/*
 * Holds what vertices, edges, faces and volumes have in common: the geometry a cell lies on, the
 * cells that bound it and the questions about its neighbours. Borders are read from uses, upwards
 * through holders and downwards through domains, while edges look after their own vertices.
 * Geometry may come late: a cell can first rest on flat shapes, and MakeWhole swaps in the real
 * geometry when it is asked for. Code that reads geometry_ directly must therefore call MakeWhole
 * or GetGeometry before, or allow for the waiting state.
 */
#include "VyrCell.h"

#include <algorithm>

#include "VyrBody.h"
#include "VyrBorderIterator.h"
#include "VyrBoundedDomainIterator.h"
#include "VyrBoundedWalk.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFlatShapes.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrLateMaking.h"
#include "VyrLyingLinks.h"
#include "VyrMathBox.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPointOnSurface.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {
// Climbs the holders depth first, so a cell shared by several bodies gives the one whose branch
// comes first.
VyrBody* FindBody(const VyrTopology& object) {
  for (const VyrUse& use : object.GetHolders()) {
    if (use.holder->GetRole() == VyrTopology::kBody) return static_cast<VyrBody*>(use.holder);
    if (VyrBody* body = FindBody(*use.holder)) return body;
  }
  return nullptr;
}

// Throws for geometry of another kind.
template <class T>
T* AsLink(VyrGeometry* link) {
  // A null link passes through, so callers can hand on an optional link unchecked.
  if (link && !link->IsATypeOf(T::kTypeId)) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  return static_cast<T*>(link);
}

// The use by which a lone vertex stands inside a face.
VyrUse* FindUseInside(const VyrCell& vertex, const VyrCell& face) {
  if (vertex.GetDimension() != 0 || face.GetDimension() != 2) return nullptr;
  for (VyrUse& use : vertex.GetHolders()) {
    if (use.holder->GetRole() == VyrTopology::kDomain && use.holder->IsIn(&face)) return &use;
  }
  return nullptr;
}
}  // namespace

VyrCell::VyrCell(VyrGeoFactory* factory, VyrBody* maker)
    : VyrTopology(factory, kCell), makerTag_(maker ? maker->GetTag() : 0) {}

VyrCell::~VyrCell() = default;

void VyrCell::LeaveModel() {
  if (lyingLinks_) lyingLinks_->RemoveAll();
  VyrTopology::LeaveModel();
}

void VyrCell::GetChildren(VyrListPtrVyrGeometry& children, int mask) const {
  VyrTopology::GetChildren(children, mask);
  // While the cell waits, this is the flat shapes object it rests on; nothing is made whole for
  // the sake of a listing.
  if (geometry_) children.Append(geometry_);
}

void VyrCell::Completed(int, const char*, VyrTopData*) {}

// ---- Geometry

void VyrCell::AwaitShape(VyrFlatShapes* shapes) {
  // PutGeometry calls MakeWhole, so the flag may only be set after it. Set before, it would make
  // AskForShape treat the old geometry as flat shapes.
  PutGeometry(shapes);
  awaitsShape_ = true;
}

const VyrFlatShapes* VyrCell::GetAwaitedShapes() const {
  return awaitsShape_ ? static_cast<const VyrFlatShapes*>(geometry_) : nullptr;
}

// Const for its callers, yet it fills the cell: TakeShape is to replace the flat shapes, which
// then leave their factory once nothing uses them.
void VyrCell::AskForShape() const {
  auto& self = const_cast<VyrCell&>(*this);
  auto& shapes = static_cast<VyrFlatShapes&>(*geometry_);
  const VyrGeometry* const owner = shapes.GetOwner();
  VyrLateMaking making(owner ? *owner : *this, shapes.GetFirstTagFor(*this));
  // Cleared before TakeShape, because PutGeometry calls MakeWhole and would otherwise come back
  // here without end.
  self.awaitsShape_ = false;
  try {
    self.TakeShape(making.GetFactory(), shapes);
  } catch (...) {
    // After a failure the cell waits as before, so the next request tries again.
    self.awaitsShape_ = true;
    throw;
  }
  making.Keep();
  if (!shapes.IsUsed() && shapes.GetFactory()) shapes.GetFactory()->Remove(&shapes);
}

VyrGeometry* VyrCell::GetGeometry(short* orientation) const {
  MakeWhole();
  // Without geometry the caller's orientation is left as it was.
  if (geometry_ && orientation) *orientation = orientation_;
  return geometry_;
}

bool VyrCell::SetGeometry(VyrGeometry* geometry, short orientation) {
  if (IsFrozen()) return false;
  constexpr int kKinds[] = {VyrPoint::kTypeId, VyrEdgeCurve::kTypeId, VyrSurface::kTypeId};
  // The kinds are indexed by dimension: 0 takes a point, 1 an edge curve, 2 a surface. A volume
  // takes no geometry, and testing for 3 first keeps the index within the array.
  if (geometry && IsUsable(geometry) && (GetDimension() == 3 || !geometry->IsATypeOf(kKinds[GetDimension()]))) {
    throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  }
  PutGeometry(geometry);
  // Anything but -1 counts as 1.
  orientation_ = orientation == -1 ? -1 : 1;
  return true;
}

void VyrCell::LieAs(const VyrCell& original) {
  // The copy of a waiting cell waits too, so copying forces no geometry to be made. Otherwise
  // GetGeometry makes the original whole and both cells share one geometry object.
  if (original.awaitsShape_ && !original.geometry_->IsDeleted()) {
    AwaitShape(static_cast<VyrFlatShapes*>(original.geometry_)->TakeCopy(original, *this));
  } else {
    PutGeometry(original.GetGeometry());
  }
  orientation_ = original.orientation_;
}

short VyrCell::GetGeometryOrientation() const {
  return orientation_;
}

void VyrCell::SetGeometryOrientation(short orientation) {
  RequireOpen();
  orientation_ = orientation == -1 ? -1 : 1;
  NoteChange();
}

void VyrCell::SetClosingMark(VyrTopData*, int mark) {
  closingMark_ = mark;
}

// Cuts the box to a cube from -size to size. With a size of 1000, an x range from -5000 to 20
// becomes -1000 to 20. A box wholly outside the cube comes back uncut instead of empty.
VyrMathBox VyrCell::ClipToModel(const VyrMathBox& box) const {
  const double size = GetTolerance().GetModelSize();
  VyrMathBox inside;
  inside.SetToIntersection(box, VyrMathBox({-size, -size, -size}, {size, size, size}));
  return inside.IsEmpty() ? box : inside;
}

// ---- Borders

void VyrCell::AddBoundingCell(VyrCell* border, short side, VyrGeometry* link, VyrDomain* domain) {
  if (!IsUsable(border)) return;
  if (border->GetDimension() != GetDimension() - 1) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  RequireOpen();
  if (GetDimension() == 1) {
    static_cast<VyrEdge*>(this)->SetVertex(static_cast<VyrVertex*>(border), side, AsLink<VyrPointOnEdgeCurve>(link));
    return;
  }
  if (side != 1 && side != -1) side = 2;
  // Without a named domain the border goes to the last one of the cell.
  if (!domain) domain = GetDomain(GetNbDomains());
  if (!domain) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  // The same border on the same side of a domain is not added twice: a second call only replaces
  // the link, and without a usable link it changes nothing. A seam still gets two uses, as their
  // sides differ.
  for (VyrUse& use : border->GetHolders()) {
    if (use.holder != domain || use.sense != side) continue;
    if (!link || !IsUsable(link)) return;
    if (GetDimension() == 2) static_cast<VyrEdge*>(border)->TakeMember(AsLink<VyrPCurve>(link));
    domain->SetLink(&use, link);
    return;
  }
  domain->AddCell(border, side, 0, link);
}

void VyrCell::RemoveBoundingCell(VyrCell* border, short side) {
  if (VyrIsMissing({border})) return;
  if (GetDimension() == 1) {
    static_cast<VyrEdge*>(this)->RemoveVertex(static_cast<VyrVertex*>(border), side);
    return;
  }
  // The border may stand in several domains, so each is asked to drop it.
  for (VyrUse& use : GetUses()) static_cast<VyrDomain*>(use.held)->RemoveCell(border, side);
}

bool VyrCell::IsBounding(const VyrCell* upper, short* side) const {
  if (!upper || upper == this) return false;
  // IsIn answers at any level but tells no side, so it serves when none is asked for or upper is
  // not of the next dimension. When the answer is false, the caller's side stays untouched.
  if (!side || upper->GetDimension() != GetDimension() + 1) {
    const bool isIn = IsIn(upper);
    if (side && isIn) *side = 2;
    return isIn;
  }
  int ways = 0;
  // The first way found gives its own side, a second one turns it into 2. A seam edge met with 1
  // and then -1 ends with 2.
  const auto note = [&](short found) { *side = ++ways == 1 ? found : 2; };
  short found = 2;
  if (upper->IsDeleted()) {
    VyrBorderIterator border(upper);
    while (const VyrCell* cell = border.Next(&found)) {
      if (cell == this) note(found);
    }
    return ways > 0;
  }
  // From below: a face may have thousands of edges, an edge bounds few faces.
  for (const VyrUse& use : GetHolders()) {
    found = use.sense == -1 ? -1 : 1;
    // An edge holds its vertices directly, while faces and volumes hold their borders through
    // domains, so both kinds of holder are tried.
    if (use.holder == upper) note(found);
    if (use.holder->GetRole() != kDomain || use.holder->GetHolders().Find(upper).empty()) continue;
    note(static_cast<const VyrDomain*>(use.holder)->GetLocation() == 2 ? 2 : found);
  }
  return ways > 0;
}

int VyrCell::GetPlaceIn(const VyrCell* cell) const {
  if (!cell || cell == this) return 0;
  if (IsIn(cell)) {
    // One domain on the border is enough for 1, even if the cell also stands in an inner one, so 2
    // is only given after all have been looked at.
    for (int i = 1; i <= cell->GetNbDomains(); ++i) {
      short location = 0;
      const VyrDomain* const domain = cell->GetDomain(i, &location);
      if (location != 2 && IsIn(domain)) return 1;
    }
    return cell->GetDimension() == 1 ? 1 : 2;
  }
  return lyingLinks_ && lyingLinks_->Find(const_cast<VyrCell*>(cell)) ? 2 : 0;
}

void VyrCell::GetCommonCells(const VyrCell* other, VyrListPtrVyrCell& cells, int dimension) const {
  if (VyrIsMissing({other})) return;
  VyrListPtrVyrCell common;
  // Goes from the highest dimension down, so that cells on a common one already found are dropped.
  // Two faces that share an edge give that edge but not its end vertices, while a vertex they
  // share elsewhere stays.
  for (int next = std::min(GetDimension(), other->GetDimension()); next >= 0; --next) {
    VyrListPtrVyrCell own;
    GetAllCells(own, next);
    for (VyrCell* cell : own) {
      const bool isBorder = cell != this && cell != other && cell->IsIn(other);
      const auto isOnFound = [&](const VyrCell* found) { return cell->IsIn(found); };
      if (isBorder && std::none_of(common.begin(), common.end(), isOnFound)) common.Append(cell);
    }
  }
  // The dimension is applied last. Applied earlier, it would let the ends of common edges through
  // when only vertices are wanted.
  for (VyrCell* cell : common) {
    if (dimension < 0 || cell->GetDimension() == dimension) cells.Append(cell);
  }
}

VyrBorderIterator* VyrCell::CreateBorderIterator() const {
  return VyrBorderIterator(this).Next() ? new VyrBorderIterator(this) : nullptr;
}

// ---- Lying on other cells

VyrLyingLinks& VyrCell::GetLyingLinks() {
  if (!lyingLinks_) lyingLinks_ = std::make_unique<VyrLyingLinks>(this);
  return *lyingLinks_;
}

// ---- Neighbours

void VyrCell::GetBoundedCells(const VyrTopology* within, VyrListPtrVyrCell& cells) const {
  const int before = cells.Size();
  VyrWalkBounded(*this, within, [&](const VyrBoundedUse& use) {
    // Only what this call has appended is searched, so a cell that was in the caller's list before
    // may appear again.
    if (cells.Locate(use.cell, before + 1) == 0) cells.Append(use.cell);
    return true;
  });
}

int VyrCell::GetNbBoundedCells(const VyrTopology* within) const {
  int count = 0;
  // The comparison is true at each use, so the walk is not cut short by the count.
  VyrWalkBounded(*this, within, [&](const VyrBoundedUse&) { return ++count > 0; });
  return count;
}

VyrBoundedIterator* VyrCell::CreateBoundedIterator(const VyrTopology* within) const {
  return new VyrBoundedIterator(this, within);
}

VyrCell* VyrCell::GetNeighbourCell(const VyrCell* border, const VyrTopology* within) const {
  if (!border) return nullptr;
  VyrListPtrVyrCell cells;
  border->GetBoundedCells(within, cells);
  // Across a seam the cell meets only itself. It is listed once, so removing it leaves the list
  // empty, as on a free border.
  cells.Remove(const_cast<VyrCell*>(this));
  if (cells.Size() > 1) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  return cells[1];
}

VyrDomain* VyrCell::GetBoundedDomain(const VyrBody* body) const {
  return VyrBoundedDomainIterator(this, body).Next();
}

VyrBoundedDomainIterator* VyrCell::CreateBoundedDomainIterator(const VyrBody* body) const {
  return new VyrBoundedDomainIterator(this, body);
}

VyrBody* VyrCell::GetBody() const {
  return FindBody(*this);
}

// ---- Places

VyrGeometry* VyrCell::GetLink(const VyrCell* bounded, short side) const {
  if (!bounded) return nullptr;
  if (GetDimension() == 0 && bounded->GetDimension() == 1) {
    return static_cast<const VyrVertex*>(this)->GetPointOnEdge(static_cast<const VyrEdge*>(bounded), side);
  }
  if (GetDimension() == 1 && bounded->GetDimension() == 2) {
    return static_cast<const VyrEdge*>(this)->GetPCurve(static_cast<const VyrFace*>(bounded), side);
  }
  // What remains is a lone vertex inside a face, whose link sits on its use in the domain. Other
  // pairs give null.
  const VyrUse* const inside = FindUseInside(*this, *bounded);
  return inside ? inside->GetLink() : nullptr;
}

void VyrCell::SetLink(VyrCell* bounded, VyrGeometry* link, short side) {
  if (VyrIsMissing({bounded, link})) return;
  if (GetDimension() == 0 && bounded->GetDimension() == 1) {
    static_cast<VyrVertex*>(this)->SetPointOnEdge(static_cast<VyrEdge*>(bounded), AsLink<VyrPointOnEdgeCurve>(link),
                                                  side);
  } else if (GetDimension() == 1 && bounded->GetDimension() == 2) {
    static_cast<VyrEdge*>(this)->SetPCurve(static_cast<VyrFace*>(bounded), AsLink<VyrPCurve>(link), side);
  } else if (VyrUse* const inside = FindUseInside(*this, *bounded)) {
    static_cast<VyrDomain*>(inside->holder)->SetLink(inside, AsLink<VyrPointOnSurface>(link));
  } else {
    // Cells that do not bound each other directly, such as a vertex and a volume, have nowhere to
    // keep a link.
    throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  }
}

VyrMathPoint VyrCell::GetRepresentativePoint() const {
  if (GetDimension() == 0) return static_cast<const VyrVertex*>(this)->GetMathPoint();
  MakeWhole();
  if (GetDimension() == 1 && geometry_) {
    VyrCrvParam middle;
    middle.SetParam(0.5, static_cast<const VyrEdge*>(this)->GetLimits());
    return static_cast<const VyrEdgeCurve*>(geometry_)->EvalPoint(middle);
  }
  VyrSurParam inside;
  if (GetDimension() == 2 && static_cast<const VyrFace*>(this)->GetInnerParam(inside)) {
    return static_cast<const VyrSurface*>(geometry_)->EvalPoint(inside);
  }
  // A face that is nowhere wider than the resolution lies on its border.
  VyrListPtrVyrCell edges;
  if (GetDimension() == 2 && geometry_) GetAllCells(edges, 1);
  const auto getLength = [](const VyrCell* edge) { return static_cast<const VyrEdge*>(edge)->GetLength(); };
  // The longest edge is the least likely to have shrunk to a point. The call goes down one level
  // only, as an edge answers from its curve or throws.
  if (edges.Size()) return (*std::ranges::max_element(edges, {}, getLength))->GetRepresentativePoint();
  // Reached by volumes, by edges and faces without geometry, and by faces with neither an inner
  // point nor edges.
  throw VyrTopOpIntError(15, "TopOpIntCellWithoutPlace");
}

bool VyrCell::IsOnSurface(const VyrSurface* surface) const {
  // GetGeometry makes the cell whole, so geometry_ can be cast to its real kind below.
  if (!surface || !GetGeometry()) return false;
  if (GetDimension() == 0) {
    VyrSurParam at;
    return static_cast<const VyrPoint*>(geometry_)->GetSurParamOn(surface, at);
  }
  // A face must lie on this same object; an equal surface does not count.
  return GetDimension() == 1 ? static_cast<const VyrEdgeCurve*>(geometry_)->GetPCurve(surface) != nullptr
                             : geometry_ == surface;
}

bool VyrCell::Check() const {
  // Only edges have ends to test. One that still waits for its shape passes without being made
  // whole.
  return GetDimension() != 1 || awaitsShape_ || static_cast<const VyrEdge*>(this)->HasSoundEnds();
}

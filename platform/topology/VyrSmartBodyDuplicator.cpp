#include "VyrSmartBodyDuplicator.h"

#include <deque>

#include "VyrBody.h"
#include "VyrCellWalk.h"
#include "VyrCopyUses.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrKronull.h"
#include "VyrLoop.h"
#include "VyrLyingLinks.h"
#include "VyrMacroPoint.h"
#include "VyrTouchMarks.h"
#include "VyrVertex.h"
#include "VyrVolume.h"

VyrSmartBodyDuplicator::VyrSmartBodyDuplicator(VyrGeoFactory* factory, const VyrTopData* data, VyrBody* from,
                                               VyrBody* into)
    : factory_(factory), data_(data ? *data : VyrTopData()), into_(into) {
  AddInitialBody(from);
}

void VyrSmartBodyDuplicator::AddInitialBody(VyrBody* from) {
  from ? waiting_.Append(from) : VyrKronull();
}

VyrSmartBodyDuplicator* VyrBody::CreateSmartDuplicator(VyrBody* source, VyrTopData* data) {
  if (source && GetFactory() && source->GetFactory() == GetFactory()) {
    return new VyrSmartBodyDuplicator(GetFactory(), data, source, this);
  }
  VyrKronull();
  return nullptr;
}

// Copy of one body. Nothing reaches the receiver before all is made.
class VyrSmartBodyDuplicator::Copying {
public:
  Copying(VyrSmartBodyDuplicator& duplicator, VyrBody& from)
      : duplicator_(duplicator), images_(duplicator.images_), from_(from), into_(*duplicator.into_) {}

  void Run() {
    try {
      if (from_.IsPolyhedral() && into_.GetNbDomains() == 0) into_.MarkPolyhedral();
      ChooseCells();
      for (VyrCell* cell : cells_) NeedImage(cell);
      for (int i = 1; i <= from_.GetNbDomains(); ++i) CopyDomain(*from_.GetDomain(i));
      GiveLinks();
    } catch (...) {
      for (const VyrTopology* original : copied_) images_[original->GetTag()] = nullptr;
      for (std::size_t i = made_.size(); i-- > 0;) into_.GetFactory()->Remove(made_[i]);
      throw;
    }
    const VyrListPtr<VyrTopology> marked = TakeMarks();
    FillReceiver();
    for (VyrTopology* copy : marked) copy->Touch(&into_);
    Report();
  }

private:
  // What the touched cells bound becomes new as well, and volumes always are, since their shells are. Large models are
  // walked as seldom as can be: all that is asked of a cell is asked here.
  void ChooseCells() {
    const bool all = duplicator_.full_ && !duplicator_.keepUntouched_;
    const bool isTouched = VyrTouchMarks::Get(from_.GetFactory()) && from_.IsTouched(&from_);
    bool isAnyLeft = false;
    VyrListPtrVyrCell waiting;
    VyrWalkCells(from_, -1, [&](VyrCell* cell) {
      cells_.Append(cell);
      if (cell->HasLyingLinks()) withLinks_.Append(cell);
      const bool isWanted = all && !(duplicator_.leaveLyingCells_ && OnlyLiesInside(*cell));
      if (cell->GetDimension() == 3 || isWanted || (isTouched && cell->IsTouched(&from_))) {
        chosen_.Insert(cell->GetTag());
        waiting.Append(cell);
      } else {
        isAnyLeft = true;
      }
    });
    if (!isAnyLeft) return;
    for (int i = 1; i <= waiting.Size(); ++i) {
      VyrListPtrVyrCell bounded;
      waiting[i]->GetBoundedCells(&from_, bounded);
      for (VyrCell* cell : bounded) {
        if (chosen_.Insert(cell->GetTag())) waiting.Append(cell);
      }
    }
  }
  bool IsChosen(const VyrCell* cell) const { return chosen_.Contains(cell->GetTag()); }

  // An edge or a vertex inside a face, which bounds nothing else.
  static bool OnlyLiesInside(const VyrCell& cell) {
    constexpr short kInside = 2;
    for (const VyrUse& use : cell.GetHolders()) {
      if (use.holder->GetRole() == VyrTopology::kCell) {
        if (!OnlyLiesInside(static_cast<const VyrCell&>(*use.holder))) return false;
        continue;
      }
      const auto& domain = static_cast<const VyrDomain&>(*use.holder);
      if (domain.GetSpaceDimension() != 2 || domain.GetLocation() != kInside) return false;
    }
    return cell.GetHolders().Size() > 0;
  }

  template <class T>
  T* GetImage(T* original) const {
    return static_cast<T*>(images_.Get(original->GetTag()));
  }
  template <class T>
  T* Note(const VyrTopology& original, T* copy) {
    made_.push_back(copy);
    copied_.push_back(&original);
    images_[original.GetTag()] = copy;
    return copy;
  }

  // ---- Cells: the copy shares curve and surface, and lies on the copies of its borders where these have one. Each
  // cell is copied when the first one above it is: what belongs together is read and written together.
  VyrCell* NeedImage(VyrCell* cell) {
    if (VyrCell* const known = GetImage(cell)) return known;
    VyrCell* const image = IsChosen(cell) ? CopyCell(*cell) : cell;
    images_[cell->GetTag()] = image;
    return image;
  }
  VyrCell* CopyCell(const VyrCell& cell) {
    switch (cell.GetDimension()) {
      case 0:
        return CopyVertex(static_cast<const VyrVertex&>(cell));
      case 1:
        return CopyEdge(static_cast<const VyrEdge&>(cell));
      case 2:
        return CopyFace(static_cast<const VyrFace&>(cell));
      default:
        return CopyVolume(static_cast<const VyrVolume&>(cell));
    }
  }

  // Later changes of the copy must not reach the original: it has a macro point of its own over the same points.
  VyrVertex* CopyVertex(const VyrVertex& vertex) {
    VyrVertex* const copy = Note(vertex, into_.CreateVertex());
    if (const VyrPoint* const point = vertex.GetPoint()) {
      VyrListPtrVyrPoint points(point->GetNbPoints());
      for (int i = 1; i <= point->GetNbPoints(); ++i) points.Append(point->GetPoint(i));
      copy->SetPoint(into_.GetFactory()->CreateMacroPoint(points));
    }
    return copy;
  }

  VyrEdge* CopyEdge(const VyrEdge& edge) {
    short orientation = edge.GetGeometryOrientation();
    VyrEdge* const copy = Note(edge, into_.CreateEdge());
    VyrPointOnEdgeCurve *start, *end;
    edge.GetEndPoints(start, end);
    copy->SetCurve(edge.GetCurve(), orientation, start, end);
    for (const VyrUse& use : edge.GetUses()) {
      copy->AddBoundingCell(NeedImage(static_cast<VyrCell*>(use.held)), use.sense);
    }
    copy->SetClosingMark(nullptr, edge.GetClosingMark());
    copy->SetStoredSharpness(edge.GetStoredSharpness());
    return copy;
  }

  VyrFace* CopyFace(const VyrFace& face) {
    VyrFace* const copy = Note(face, into_.CreateFace(face.GetSurface(), face.GetGeometryOrientation()));
    CopyDomains(face, *copy);
    return copy;
  }

  VyrVolume* CopyVolume(const VyrVolume& volume) {
    VyrVolume* const copy = Note(volume, into_.CreateVolume());
    CopyDomains(volume, *copy);
    return copy;
  }

  // ---- Domains
  void CopyDomains(const VyrTopology& from, VyrTopology& into) {
    for (int i = 1; i <= from.GetNbDomains(); ++i) {
      short location = VyrTopology::kOwnLocation;
      const VyrDomain* const domain = from.GetDomain(i, &location);
      into.AddDomain(CopyDomain(*domain), location);
    }
  }

  VyrDomain* CopyDomain(const VyrDomain& domain) {
    if (VyrTopology* const known = images_.Get(domain.GetTag())) return static_cast<VyrDomain*>(known);
    VyrDomain* const copy =
        Note(domain, into_.CreateDomain(domain.GetDimension(), domain.GetSpaceDimension(), domain.GetLocation()));
    VyrCopyUses(domain, *copy, [this](VyrCell* cell) { return NeedImage(cell); });
    return copy;
  }

  // ---- What belongs to the cells
  void GiveLinks() {
    for (VyrCell* cell : withLinks_) {
      if (IsChosen(cell)) VyrCarryLinksToCopy(cell, GetImage(cell), duplicator_.transferTouch_ != 0);
    }
  }

  // In the source itself each domain gives its place to its copy.
  void FillReceiver() {
    const int count = from_.GetNbDomains();
    const bool isInPlace = &from_ == &into_;
    for (int i = 1; i <= count; ++i) {
      short location = VyrTopology::kOwnLocation;
      VyrDomain* const domain = from_.GetDomain(isInPlace ? 1 : i, &location);
      if (isInPlace) into_.RemoveDomain(domain);
      into_.AddDomain(GetImage(domain), location);
      if (isInPlace) into_.GetFactory()->GiveUp(domain);
    }
  }

  // The marks of the source end here; answers the copies that are to be marked in their turn.
  VyrListPtr<VyrTopology> TakeMarks() {
    VyrListPtr<VyrTopology> marked;
    const VyrTouchMarks* const marks = VyrTouchMarks::Get(from_.GetFactory());
    if (!marks) return marked;
    for (const VyrTopology* original : copied_) {
      if (duplicator_.transferTouch_ && marks->IsMarked(original, &from_))
        marked.Append(images_.Get(original->GetTag()));
    }
    from_.ResetTouched();
    return marked;
  }

  void Report() const {
    VyrKroJournalList* const journal = duplicator_.data_.GetJournal();
    if (!journal) return;
    for (VyrCell* cell : cells_) {
      if (IsChosen(cell)) journal->Report(VyrKroJournal::Modification, {cell}, {GetImage(cell)});
    }
  }

  VyrSmartBodyDuplicator& duplicator_;
  VyrTagMap<VyrTopology*>& images_;
  VyrBody& from_;
  VyrBody& into_;
  VyrListPtrVyrCell cells_;  // of the source, in its order
  VyrListPtrVyrCell withLinks_;
  VyrTagSet chosen_;
  std::deque<VyrTopology*, VyrBlockAllocator<VyrTopology*>> made_;
  std::deque<const VyrTopology*, VyrBlockAllocator<const VyrTopology*>> copied_;
};

void VyrSmartBodyDuplicator::Run() {
  if (!into_ || !into_->GetFactory()) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  for (VyrBody* body : std::exchange(waiting_, {})) Copying(*this, *body).Run();
}

VyrCell* VyrSmartBodyDuplicator::GetImage(VyrCell* cell) const {
  return cell ? static_cast<VyrCell*>(images_.Get(cell->GetTag())) : nullptr;
}

// Loops of a shared face are not looked at while copying: they are their own images.
VyrDomain* VyrSmartBodyDuplicator::GetImage(VyrDomain* domain) const {
  if (!domain) return nullptr;
  if (VyrTopology* const image = images_.Get(domain->GetTag())) return static_cast<VyrDomain*>(image);
  for (const VyrUse& use : domain->GetHolders()) {
    if (images_.Get(use.holder->GetTag()) == use.holder) return domain;
  }
  return nullptr;
}

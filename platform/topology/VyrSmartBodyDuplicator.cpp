#include "VyrSmartBodyDuplicator.h"

#include <deque>

#include "VyrBody.h"
#include "VyrCellWalk.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrKronull.h"
#include "VyrLoop.h"
#include "VyrLyingLinks.h"
#include "VyrTouchMarks.h"
#include "VyrVertex.h"
#include "VyrVertexInFace.h"
#include "VyrVolume.h"

VyrSmartBodyDuplicator::VyrSmartBodyDuplicator(VyrGeoFactory* factory, const VyrTopData* data, VyrBody* from,
                                               VyrBody* into)
    : factory_(into ? into->GetFactory() : factory), data_(data ? *data : VyrTopData()), into_(into) {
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

// Copy of the bodies of one run, which may share cells. Nothing reaches the receiver before all is made.
class VyrSmartBodyDuplicator::Copying {
public:
  Copying(VyrSmartBodyDuplicator& duplicator, const VyrListPtrVyrBody& sources)
      : duplicator_(duplicator),
        images_(duplicator.images_),
        sources_(sources),
        into_(*duplicator.into_),
        copiesAll_(CopiesAll()),
        onlyTouched_(!copiesAll_ && ReadsOnlyTouched()) {}

  void Run() {
    try {
      const bool isPolyhedral = std::all_of(sources_.begin(), sources_.end(), std::mem_fn(&VyrBody::IsPolyhedral));
      if (isPolyhedral && into_.GetNbDomains() == 0) into_.MarkPolyhedral();
      if (copiesAll_) {
        CopyAllCells();
      } else {
        ChooseCells();
        ForgetFormerDomains();
        for (VyrCell* cell : cells_) NeedImage(cell);
      }
      for (const VyrBody* from : sources_) {
        for (int i = 1; i <= from->GetNbDomains(); ++i) CopyDomain(*from->GetDomain(i));
      }
      GiveLinks();
    } catch (...) {
      for (const Made& made : made_) images_[made.original->GetTag()] = nullptr;
      for (std::size_t i = made_.size(); i-- > 0;) into_.GetFactory()->Remove(made_[i].copy);
      throw;
    }
    const VyrListPtr<VyrTopology> marked = TakeMarks();
    FillReceiver();
    for (VyrTopology* copy : marked) copy->Touch(&into_);
    TellCopies();
  }

private:
  struct Made {
    const VyrTopology* original;
    VyrTopology* copy;
  };

  bool CopiesAll() const {
    return duplicator_.full_ && !duplicator_.keepUntouched_ && !duplicator_.leaveLyingCells_ && !duplicator_.hasRun_;
  }

  // Needs no choice: the walk that copies the cells lists them too.
  void CopyAllCells() {
    for (const VyrBody* const from : sources_) {
      for (const VyrUse& domain : from->GetUses()) {
        for (const VyrUse& use : domain.held->GetUses()) NeedImage(static_cast<VyrCell*>(use.held));
      }
    }
  }

  void ChooseCells() {
    if (onlyTouched_) {
      ChooseTouched();
      ChooseWhatTheyBound();
      ListChosen();
    } else {
      for (const VyrBody* from : sources_) ChooseCells(*from);
      ChooseWhatTheyBound();
    }
  }

  // A first copy reads only what is touched: the rest is its own image without a record.
  bool ReadsOnlyTouched() const {
    return (!duplicator_.full_ || duplicator_.keepUntouched_) && !duplicator_.hasRun_ && !sources_.Locate(&into_);
  }

  void ChooseTouched() {
    const VyrTouchMarks* const marks = VyrTouchMarks::Get(into_.GetFactory());
    for (VyrBody* const from : sources_) {
      duplicator_.shared_.emplace_back(from);
      VyrListPtrVyrCell touched;
      if (marks) marks->GetTouchedIn(from, touched);
      for (VyrCell* const cell : touched) Choose(cell);
      // Volumes always become new, since their shells do.
      VyrWalkCells(*from, 3, [&](VyrCell* volume) { Choose(volume); });
    }
    isAnyLeft_ = true;
  }

  // What is chosen below a chosen cell stands in no other one. Lists them in the order of the sources.
  void ListChosen() {
    VyrTagMap<int> numbers;  // of the sources' domains, and of volumes with theirs
    int count = 0;
    const auto number = [&](const VyrTopology& holder) {
      for (const VyrUse& domain : holder.GetUses()) numbers[domain.held->GetTag()] = ++count;
    };
    for (const VyrBody* const from : sources_) {
      number(*from);
      VyrWalkCells(*from, 3, [&](VyrCell* volume) {
        numbers[volume->GetTag()] = ++count;
        number(*volume);
      });
    }
    struct Place {
      int domain, position;
      VyrCell* cell;
    };
    std::vector<Place> places;
    for (VyrCell* const cell : seeds_) {
      if (cell->GetDimension() == 3) {
        places.push_back({numbers.Get(cell->GetTag()), 0, cell});
        continue;
      }
      for (const VyrUse& use : cell->GetHolders()) {
        const int domain = numbers.Get(use.holder->GetTag());
        if (domain) places.push_back({domain, use.holder->GetUses().GetPosition(&use), cell});
      }
    }
    std::ranges::sort(places, {}, [](const Place& it) { return std::pair(it.domain, it.position); });
    for (const Place& place : places) {
      if (place.cell->GetDimension() == 3) {
        List(place.cell);
      } else {
        ListChosenIn(place.cell);
      }
    }
  }

  // A cut that reaches a face of many edges chooses few of these.
  void ListChosenIn(VyrCell* cell) {
    if (!IsChosen(cell) || !List(cell)) return;
    for (const VyrUse& domain : cell->GetUses()) {
      if (domain.held->GetRole() == VyrTopology::kCell) {
        ListChosenIn(static_cast<VyrCell*>(domain.held));
        continue;
      }
      for (const VyrUse& use : domain.held->GetUses()) ListChosenIn(static_cast<VyrCell*>(use.held));
    }
  }

  // False for one that is listed already: each is copied once.
  bool List(VyrCell* cell) {
    if (!copiesAll_ && !met_.Insert(cell->GetTag())) return false;
    cells_.Append(cell);
    if (cell->HasLyingLinks()) withLinks_.Append(cell);
    return true;
  }

  // Large models are walked as seldom as can be: all that is asked of a cell is asked here.
  void ChooseCells(const VyrBody& from) {
    const bool all = duplicator_.full_ && !duplicator_.keepUntouched_;
    const bool isTouched = from.IsTouched(&from), isInPlace = &from == &into_;
    const auto needsCopy = [&](const VyrCell& cell) {
      return isTouched && IsTouchedIn(from, cell) && !(isInPlace && cell.CanBeChangedIn(&into_));
    };
    VyrWalkCells(from, -1, [&](VyrCell* cell) {
      const VyrCell* const former = GetImage(cell);
      if (former && former != cell) return seeds_.Append(cell);
      List(cell);
      const bool isWanted = all && !(duplicator_.leaveLyingCells_ && OnlyLiesInside(*cell));
      if (cell->GetDimension() == 3 || isWanted || needsCopy(*cell)) {
        Choose(cell);
      } else {
        isAnyLeft_ = true;
      }
    });
  }

  // A marked loop cannot be copied without its face.
  static bool IsTouchedIn(const VyrBody& body, const VyrCell& cell) {
    const VyrTouchMarks& marks = *VyrTouchMarks::Get(body.GetFactory());
    for (int i = 1; i <= cell.GetNbDomains(); ++i) {
      if (marks.IsMarked(cell.GetDomain(i), &body)) return true;
    }
    return cell.IsTouched(&body);
  }

  void ChooseWhatTheyBound() {
    for (int i = 1; isAnyLeft_ && i <= seeds_.Size(); ++i) {
      VyrListPtrVyrCell bounded;
      seeds_[i]->GetBoundedCells(nullptr, bounded);
      for (const VyrUse& use : seeds_[i]->GetHolders()) {
        if (use.holder->GetTypeId() != VyrVertexInFace::kTypeId) continue;
        for (const VyrUse& face : use.holder->GetHolders()) {
          if (face.holder->GetRole() == VyrTopology::kCell) bounded.Append(static_cast<VyrCell*>(face.holder));
        }
      }
      for (VyrCell* cell : bounded) {
        if (IsInSources(cell)) Choose(cell);
      }
    }
  }

  bool IsInSources(const VyrCell* cell) const {
    if (!onlyTouched_) return met_.Contains(cell->GetTag());
    return std::any_of(sources_.begin(), sources_.end(), [&](const VyrBody* from) { return cell->IsIn(from); });
  }

  // Also a cell that an earlier run has left shared.
  void Choose(VyrCell* cell) {
    if (!chosen_.Insert(cell->GetTag())) return;
    if (GetImage(cell)) images_[cell->GetTag()] = nullptr;
    seeds_.Append(cell);
  }

  // One that an earlier run has copied, for another body, has no place for what gets a copy only now.
  void ForgetFormerDomains() {
    if (!duplicator_.hasRun_) return;
    for (const VyrBody* from : sources_) {
      for (const VyrUse& domain : from->GetUses()) {
        if (!images_.Get(domain.held->GetTag())) continue;
        for (const VyrUse& use : domain.held->GetUses()) {
          if (IsChosen(static_cast<VyrCell*>(use.held))) images_[domain.held->GetTag()] = nullptr;
        }
      }
    }
  }

  bool IsChosen(const VyrCell* cell) const { return copiesAll_ || chosen_.Contains(cell->GetTag()); }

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
    copy->TakeMarksOf(original);
    made_.push_back({&original, copy});
    images_[original.GetTag()] = copy;
    return copy;
  }

  // ---- Cells: the copy shares curve and surface, and lies on the copies of its borders where these have one. Each
  // cell is copied when the first one above it is: what belongs together is read and written together.
  VyrCell* NeedImage(VyrCell* cell) {
    if (onlyTouched_ && !IsChosen(cell)) return cell;
    if (VyrCell* const known = GetImage(cell)) return known;
    if (IsChosen(cell)) return CopyCell(*cell);
    images_[cell->GetTag()] = cell;
    return cell;
  }
  VyrCell* CopyCell(VyrCell& cell) {
    if (copiesAll_) List(&cell);
    VyrCell* const copy = Note(cell, into_.CreateCell(cell.GetDimension()));
    copy->LieAs(cell);
    if (cell.GetDimension() == 1) {
      HoldImages(cell, *copy);
      static_cast<VyrEdge*>(copy)->GiveEndPoints();
    } else {
      CopyDomains(cell, *copy);
    }
    return copy;
  }

  void HoldImages(const VyrTopology& from, VyrTopology& into) {
    into.HoldAs(from, [this](VyrTopology* cell) { return NeedImage(static_cast<VyrCell*>(cell)); });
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
    HoldImages(domain, *copy);
    return copy;
  }

  // ---- What belongs to the cells
  void GiveLinks() {
    for (VyrCell* cell : withLinks_) {
      if (IsChosen(cell)) VyrCarryLinksToCopy(cell, GetImage(cell), duplicator_.transferTouch_ != 0);
    }
    if (copiesAll_ && sources_.Locate(&into_)) WithdrawOriginals();
  }

  // They give their places to their copies, which alone cut the other copies from now on.
  void WithdrawOriginals() {
    VyrTagSet copies;
    for (const Made& made : made_) copies.Insert(made.copy->GetTag());
    for (VyrCell* const cell : withLinks_) {
      VyrLyingLinks& links = cell->GetLyingLinks();
      for (int i = links.GetNbLinks(); i > 0; --i) {
        const VyrLyingLink link = *links.GetLink(i);
        if (copies.Contains(link.support->GetTag())) links.Remove(link.support, link.seenFrom);
      }
    }
  }

  // In the source itself each domain that may be changed takes over the cells of its copy; others give it their place.
  void FillReceiver() {
    const bool isInPlace = sources_.Locate(&into_) != 0;
    VyrListPtrVyrDomain kept;
    if (isInPlace) into_.GetAllDomains(kept);
    for (int i = kept.Size(); i > 0; --i) {
      if (!kept[i]->CanBeChangedIn(&into_)) kept.RemovePosition(i);
    }
    for (int left = isInPlace ? into_.GetNbDomains() : 0; left > 0; --left) {
      short location = VyrTopology::kOwnLocation;
      VyrDomain* const domain = into_.GetDomain(1, &location);
      into_.RemoveDomain(domain);
      into_.AddDomain(GetImage(domain), location);
      if (!kept.Locate(domain)) into_.GetFactory()->GiveUp(domain);
    }
    for (VyrDomain* const domain : kept) TakeBack(*domain);
    for (const VyrBody* from : sources_) {
      if (from != &into_) CopyDomains(*from, into_);
    }
  }

  void TakeBack(VyrDomain& domain) {
    VyrDomain* const copy = GetImage(&domain);
    VyrListPtrVyrCell replaced;
    for (const VyrUse& use : domain.GetUses()) {
      auto* const cell = static_cast<VyrCell*>(use.held);
      if (GetImage(cell) != cell) replaced.AppendIfAbsent(cell);
    }
    domain.RemoveAllCells();
    domain.HoldAs(*copy, [](VyrTopology* cell) { return cell; });
    while (copy->GetHolders().Size()) {
      VyrTopology* const holder = (*copy->GetHolders().begin()).holder;
      for (int left = holder->GetNbDomains(); left > 0; --left) {
        short location = VyrTopology::kOwnLocation;
        VyrDomain* const one = holder->GetDomain(1, &location);
        holder->RemoveDomain(one);
        holder->AddDomain(one == copy ? &domain : one, location);
      }
    }
    images_[domain.GetTag()] = &domain;
    for (VyrCell* const cell : replaced) into_.GetFactory()->GiveUp(cell);
    into_.GetFactory()->Remove(copy);
  }

  // The marks that count in the sources end here; answers the copies that are to be marked in their turn.
  VyrListPtr<VyrTopology> TakeMarks() {
    VyrListPtr<VyrTopology> marked;
    VyrTouchMarks* const marks = VyrTouchMarks::Get(into_.GetFactory());
    if (!marks) return marked;
    for (const Made& made : made_) {
      if (!duplicator_.transferTouch_ || !marks->IsMarked(made.original, nullptr)) continue;
      const auto countsIn = [&](const VyrBody* from) { return marks->IsMarked(made.original, from); };
      if (std::any_of(sources_.begin(), sources_.end(), countsIn)) marked.Append(made.copy);
    }
    for (const VyrBody* from : sources_) marks->EndMarksIn(from, from);
    return marked;
  }

  void TellCopies() const {
    VyrKroJournalList* const journal = duplicator_.data_.GetJournal();
    for (VyrCell* const cell : cells_) {
      if (!IsChosen(cell)) continue;
      duplicator_.copied_.Append(cell);
      if (journal) journal->Report(VyrKroJournal::Modification, {cell}, {GetImage(cell)});
    }
  }

  VyrSmartBodyDuplicator& duplicator_;
  VyrTagMap<VyrTopology*>& images_;
  const VyrListPtrVyrBody& sources_;
  VyrBody& into_;
  const bool copiesAll_, onlyTouched_;
  VyrListPtrVyrCell cells_;  // of the sources, in their order, without what an earlier run has copied
  VyrListPtrVyrCell withLinks_;
  VyrListPtrVyrCell seeds_;  // chosen now or copied earlier
  VyrTagSet met_, chosen_;
  bool isAnyLeft_ = false;
  std::deque<Made, VyrBlockAllocator<Made>> made_;
};

void VyrSmartBodyDuplicator::Run() {
  VyrListPtrVyrBody sources = std::exchange(waiting_, {});
  const VyrGeoFactory* const factory = into_ ? into_->GetFactory() : nullptr;
  const auto isForeign = [&](const VyrBody* from) { return from->GetFactory() != factory; };
  if (!factory || std::any_of(sources.begin(), sources.end(), isForeign)) {
    throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  }
  sources.RemoveDuplicates();
  for (int i = sources.Size(); i > 0; --i) {
    if (done_.Contains(sources[i]->GetTag())) sources.Remove(sources[i]);
  }
  if (sources.Size() == 0) return;
  Copying(*this, sources).Run();
  hasRun_ = true;
  for (const VyrBody* const from : sources) {
    if (from != into_) done_.Insert(from->GetTag());
  }
}

namespace {
// Images go by tags, which other factories give too. A removed original still has its image.
bool MayBeOf(const VyrGeoFactory* factory, const VyrTopology* object) {
  return object && (object->IsDeleted() || object->GetFactory() == factory);
}
}  // namespace

VyrCell* VyrSmartBodyDuplicator::GetImage(VyrCell* cell) const {
  if (!MayBeOf(factory_, cell)) return nullptr;
  if (VyrTopology* const image = images_.Get(cell->GetTag())) return static_cast<VyrCell*>(image);
  const auto holds = [&](const VyrRef<VyrBody>& body) { return cell->IsIn(body.get()); };
  return std::any_of(shared_.begin(), shared_.end(), holds) ? cell : nullptr;
}

// Loops of a shared face are not looked at while copying: they are their own images.
VyrDomain* VyrSmartBodyDuplicator::GetImage(VyrDomain* domain) const {
  if (!MayBeOf(factory_, domain)) return nullptr;
  if (VyrTopology* const image = images_.Get(domain->GetTag())) return static_cast<VyrDomain*>(image);
  for (const VyrUse& use : domain->GetHolders()) {
    if (use.holder->GetRole() != VyrTopology::kCell) continue;
    auto* const cell = static_cast<VyrCell*>(use.holder);
    if (GetImage(cell) == cell) return domain;
  }
  return nullptr;
}

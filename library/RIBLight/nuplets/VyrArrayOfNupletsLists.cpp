/*
 * Keeps lists of nuplets in one block, with a count of lists in use and a capacity. AppendSize
 * reserves room, AddNextList and AppendNupletsLists take it up, and positions of lists and nuplets
 * start at 1. A broken rule throws through Require, which reports the place it was called from.
 * The lists hold plain pointers: CleanNuplets deletes the nuplets, while the other methods just
 * copy, move or forget them.
 */
#include "VyrArrayOfNupletsLists.h"

#include <utility>

#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrKroActivateDebug.h"
#include "VyrTopRibNuplet.h"

namespace {
void Require(bool holds, std::source_location place = std::source_location::current()) {
  if (!holds) throw QuillonInternalError(QuillonFault::BadNuplet, nullptr, "VyrQuillon", place);
}
}  // namespace

VyrArrayOfNupletsLists::VyrArrayOfNupletsLists(const VyrArrayOfNupletsLists& other) : VyrTopRibObject(other) {
  *this = other;
}

// Spare capacity is carried over too. Both arrays then point to the same nuplets, so only one of
// them may run CleanNuplets.
VyrArrayOfNupletsLists& VyrArrayOfNupletsLists::operator=(const VyrArrayOfNupletsLists& other) {
  if (this == &other) return *this;
  VyrTopRibObject::operator=(other);
  nbLists_ = other.nbLists_;
  capacity_ = other.capacity_;
  lists_ = capacity_ > 0 ? std::make_unique<VyrListPtrVyrTopRibNuplet[]>(capacity_) : nullptr;
  std::copy_n(other.lists_.get(), nbLists_, lists_.get());
  return *this;
}

// Room is counted from the lists in use, not from the old capacity: 3 used of 10 with n = 2 leaves
// room for 5. Storage without a list in use is refused, so after CleanNuplets with reset a call to
// Clean has to come first.
void VyrArrayOfNupletsLists::AppendSize(int n) {
  Require(nbLists_ > 0 || !lists_);
  if (n <= 0) return;
  auto lists = std::make_unique<VyrListPtrVyrTopRibNuplet[]>(nbLists_ + n);
  std::move(lists_.get(), lists_.get() + nbLists_, lists.get());
  lists_ = std::move(lists);
  capacity_ = nbLists_ + n;
}

void VyrArrayOfNupletsLists::AddNextList() {
  Require(nbLists_ < capacity_);
  ++nbLists_;
}

int VyrArrayOfNupletsLists::GetNbLists() const {
  return nbLists_;
}

VyrListPtrVyrTopRibNuplet& VyrArrayOfNupletsLists::GetList(int i) {
  Require(i >= 1 && i <= nbLists_);
  return lists_[i - 1];
}

const VyrListPtrVyrTopRibNuplet& VyrArrayOfNupletsLists::GetList(int i) const {
  return const_cast<VyrArrayOfNupletsLists*>(this)->GetList(i);
}

VyrListPtrVyrTopRibNuplet* VyrArrayOfNupletsLists::GetListPtr(int i) {
  return &GetList(i);
}

VyrTopRibNuplet* VyrArrayOfNupletsLists::GetNupletInList(int i, int j) const {
  const VyrListPtrVyrTopRibNuplet& list = GetList(i);
  Require(j >= 1 && j <= list.Size());
  return list[j];
}

bool VyrArrayOfNupletsLists::IsEmpty() const {
  return nbLists_ == 0;
}

// Room must be reserved beforehand. The range in other is checked list by list, so a bad one can
// throw after earlier lists were taken over. Emptied lists still count in other.
void VyrArrayOfNupletsLists::AppendNupletsLists(VyrArrayOfNupletsLists& other, int first, int count,
                                                bool removeFromOther) {
  Require(count >= 0 && nbLists_ + count <= capacity_);
  for (int k = 0; k < count; ++k) {
    VyrListPtrVyrTopRibNuplet& source = other.GetList(first + k);
    AddNextList();
    Require(GetLastList().Size() == 0);
    GetLastList().Append(source);
    if (removeFromOther) source.RemoveAll();
  }
}

void VyrArrayOfNupletsLists::ReplaceNupletsLists(int i, VyrListPtrVyrTopRibNuplet& list) {
  GetList(i) = VyrListPtrVyrTopRibNuplet(list);
}

void VyrArrayOfNupletsLists::ReplaceNupletsLists(int i, VyrArrayOfNupletsLists& other) {
  // Replacing never adds lists: with i = 2 and 3 lists in other, at least 4 must be in use here.
  Require(i - 1 + other.GetNbLists() <= nbLists_);
  for (int k = 1; k <= other.GetNbLists(); ++k) ReplaceNupletsLists(i - 1 + k, other.GetList(k));
}

// Frees the storage but not the nuplets. With check set, a list other than except that still holds
// some is an error, which guards against losing them.
void VyrArrayOfNupletsLists::Clean(bool check, int except) {
  for (int i = 1; check && i <= nbLists_; ++i) Require(i == except || GetNbNupletsInList(i) == 0);
  lists_.reset();
  nbLists_ = capacity_ = 0;
}

void VyrArrayOfNupletsLists::CleanNuplets(int keep, bool reset) {
  if (!lists_) return;
  // A reset sets the count to 0 and would lose a kept list. As positions start at 1, keep = 0
  // spares none.
  Require(!reset || keep == 0);
  const bool isShown = GetTopRibDebug(11) != nullptr;
  for (int i = 1; i <= nbLists_; ++i) {
    if (i == keep) continue;
    // The list is emptied before its nuplets are deleted, so it never holds dangling pointers.
    const VyrListPtrVyrTopRibNuplet nuplets = std::exchange(GetList(i), {});
    for (VyrTopRibNuplet* const nuplet : nuplets) {
      delete nuplet;
      if (isShown) VyrKroActivateDebug::CheckPoint("Last Nuplet removed");
    }
  }
  if (reset) nbLists_ = 0;
}

void VyrArrayOfNupletsLists::Downsize(int n) {
  Require(n >= 0 && n <= nbLists_);
  for (int i = n + 1; i < nbLists_; ++i) Require(GetNbNupletsInList(i) == 0);
  nbLists_ = n;
}

void VyrArrayOfNupletsLists::StealData(VyrArrayOfNupletsLists& other) {
  // Taking over is allowed only without storage here, as existing lists would be lost. The other
  // array ends up empty and can be filled again.
  Require(!lists_);
  lists_ = std::move(other.lists_);
  nbLists_ = std::exchange(other.nbLists_, 0);
  capacity_ = std::exchange(other.capacity_, 0);
}

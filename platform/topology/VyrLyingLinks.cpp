/*
 * Keeps, for one cell, the links to the cells it lies on, and in the other direction how many
 * links each guest has to it. A link is stored at the guest and counted at its support, so Add,
 * SetActive and Withdraw change both sides together through CountGuest. The touch marks learn when
 * the owner gets its first link or loses its last, and when it starts or stops having active
 * guests. The methods of VyrCell at the end read the links to find supports in a body and to tell
 * whether one is on a border.
 */
#include "VyrLyingLinks.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroSpecialAccess.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrTouchMarks.h"

// Without a face the first link to the support answers, from whichever face it is seen.
VyrLyingLinks::Place VyrLyingLinks::FindPlace(const VyrCell* support, const VyrFace* seenFrom) {
  return std::find_if(links_.begin(), links_.end(), [&](const auto& link) {
    return link->support == support && (!seenFrom || link->seenFrom == seenFrom);
  });
}

VyrLyingLink* VyrLyingLinks::Find(const VyrCell* support, const VyrFace* seenFrom) const {
  auto& self = const_cast<VyrLyingLinks&>(*this);
  const Place found = self.FindPlace(support, seenFrom);
  return found == self.links_.end() ? nullptr : found->get();
}

// Geometry stays in the model while the link lives, cells only readable.
void VyrLyingLinks::CountParts(const VyrLyingLink& link, bool on) {
  for (VyrGeometry* place :
       {link.place, static_cast<VyrGeometry*>(link.endPoints[0]), static_cast<VyrGeometry*>(link.endPoints[1])}) {
    if (!place) continue;
    if (on) {
      VyrKroSpecialAccess::IncUseCount(place);
      continue;
    }
    VyrKroSpecialAccess::DecUseCount(place);
    // Geometry that nothing else uses goes back to its factory with the last link that held it.
    if (!place->IsUsed() && place->GetFactory()) place->GetFactory()->GiveUp(place);
  }
  for (VyrCell* cell : {static_cast<VyrCell*>(link.seenFrom), static_cast<VyrCell*>(link.track), link.endSupports[0],
                        link.endSupports[1]}) {
    if (!cell) continue;
    if (on) {
      cell->AddRef();
    } else {
      cell->Release();
    }
  }
}

void VyrLyingLinks::CountLinks(VyrCell* guest, int links) {
  constexpr unsigned kFew = 16;
  // A list of 16 moves into the table at the next call, even one that only changes a count. It
  // never moves back: from then on the table takes the calls and the list stays empty.
  if (guests_.size() == kFew) {
    auto many = std::make_unique<VyrAssocTable<int, VyrCell>>();
    for (const Guest& one : guests_) many->Insert(one.cell, one.links);
    manyGuests_ = std::move(many);
    guests_ = {};
  }
  if (manyGuests_) {
    int& count = (*manyGuests_)[guest];
    count += links;
    // Guests without links must go, since GetGuests lists whatever has an entry.
    if (count == 0) manyGuests_->Remove(guest);
    return;
  }
  Guest* const known = std::ranges::find(guests_, guest, &Guest::cell);
  if (known == guests_.end()) {
    if (links != 0) guests_.push_back({guest, links});
  } else if ((known->links += links) == 0) {
    guests_.erase(known, known + 1);
  }
}

void VyrLyingLinks::CountGuest(VyrCell* guest, int links, int active) {
  CountLinks(guest, links);
  const bool before = HasActiveGuests();
  activeGuests_ += active;
  // More or fewer active guests alone do not touch the marks, only the change between having some
  // and having none.
  if (before == HasActiveGuests()) return;
  if (VyrTouchMarks* marks = VyrTouchMarks::Get(owner_->GetFactory(), true)) {
    marks->SetCarrier(owner_, HasActiveGuests());
  }
}

void VyrLyingLinks::NoteGuest(bool isGuest) {
  if (VyrTouchMarks* const marks = VyrTouchMarks::Get(owner_->GetFactory(), isGuest)) marks->SetGuest(owner_, isGuest);
}

void VyrLyingLinks::Add(const VyrLyingLink& link) {
  if (!link.support || link.support == owner_ || owner_->IsDeleted() ||
      link.support->GetFactory() != owner_->GetFactory()) {
    throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  }
  // FindPlace takes a null face for any; here null matches only null, so a link without a face and
  // one seen from a face stand side by side.
  const Place present = std::find_if(links_.begin(), links_.end(), [&](const auto& own) {
    return own->support == link.support && own->seenFrom == link.seenFrom;
  });
  const bool isNew = present == links_.end();
  if (isNew) links_.push_back(std::make_unique<VyrLyingLink>());
  VyrLyingLink* const kept = isNew ? links_.back().get() : present->get();
  try {
    if (links_.size() == 1 && isNew) NoteGuest(true);
    // A new link counts 1, a replaced one 0. The difference of the flags adjusts the active ones:
    // inactive in place of active gives -1.
    link.support->GetLyingLinks().CountGuest(owner_, isNew, link.active - kept->active);
  } catch (...) {
    if (isNew) links_.erase(links_.end() - 1, links_.end());  // the carrier would count down what it has not counted
    if (links_.empty()) NoteGuest(false);
    throw;
  }
  // New parts are counted before the old ones are let go: a place in both would otherwise fall to
  // no use in between and be given up.
  CountParts(link, true);
  if (!isNew) CountParts(*kept, false);
  *kept = link;
  kept->cell = owner_;
}

void VyrLyingLinks::SetActive(VyrLyingLink* link, bool active) {
  // An unchanged flag must not reach the support, or its active guests would be counted twice.
  if (!link || link->active == active) return;
  link->active = active;
  link->support->GetLyingLinks().CountGuest(owner_, 0, active ? 1 : -1);
}

void VyrLyingLinks::Withdraw(Place link) {
  // A copy, because erasing destroys the link while its support and parts are still needed below.
  const VyrLyingLink gone = **link;
  links_.erase(link, link + 1);
  if (links_.empty()) NoteGuest(false);
  gone.support->GetLyingLinks().CountGuest(owner_, -1, gone.active ? -1 : 0);
  CountParts(gone, false);
}

void VyrLyingLinks::Remove(VyrCell* support, VyrFace* seenFrom) {
  const Place found = FindPlace(support, seenFrom);
  if (found != links_.end()) Withdraw(found);
}

void VyrLyingLinks::RemoveAll() {
  while (!links_.empty()) Withdraw(links_.end() - 1);
  // The guests are listed first, as each removal comes back to CountGuest here and changes the
  // counts being walked. One guest may have several links to this cell, seen from different faces,
  // so it is asked until none is left.
  VyrListPtrVyrCell guests;
  GetGuests(guests);
  for (VyrCell* guest : guests) {
    while (guest->GetLyingLinks().Find(owner_)) guest->GetLyingLinks().Remove(owner_);
  }
}

void VyrLyingLinks::GetGuests(VyrListPtrVyrCell& guests) const {
  for (const Guest& guest : guests_) guests.Append(guest.cell);
  if (!manyGuests_) return;
  for (const auto& [guest, links] : *manyGuests_) guests.Append(guest);
}

void VyrCell::GetLyingOnCells(VyrBody* support, VyrListPtrVyrCell& cells) {
  VyrListPtrVyrCell found;
  if (support && IsIn(support)) {
    found.Append(this);
  } else if (support && !IsDeleted()) {
    IsLyingOn(support);  // links to other bodies tell nothing about this one
  }
  for (int i = 1; lyingLinks_ && i <= lyingLinks_->GetNbLinks(); ++i) {
    const VyrLyingLink* const link = lyingLinks_->GetLink(i);
    // Several links to one support, seen from different faces, give one entry.
    if (link->support->IsIn(support)) found.AppendIfAbsent(link->support);
  }
  // Lowest dimension first, vertices before edges before faces; what the caller's list already
  // held keeps its place in front.
  found.QuickSort([](const VyrCell* a, const VyrCell* b) { return a->GetDimension() - b->GetDimension(); });
  cells.Append(found);
}

// A border edge has its face on one side only; a border vertex ends such an edge, or a wire.
bool VyrCell::IsOnBorderOfSupport() const {
  const auto isBorder = [](const VyrCell& support) {
    const VyrBody* const body = support.GetBody();
    // One bounded cell means one face for an edge, one edge for a vertex at the end of a wire.
    // Other vertices are judged by their edges below.
    if (support.GetNbBoundedCells(body) == 1) return true;
    VyrListPtrVyrCell edges;
    if (support.GetDimension() == 0) support.GetBoundedCells(body, edges);
    return std::any_of(edges.begin(), edges.end(),
                       [&](const VyrCell* edge) { return edge->GetNbBoundedCells(body) == 1; });
  };
  for (int i = 1; lyingLinks_ && i <= lyingLinks_->GetNbLinks(); ++i) {
    const VyrCell& support = *lyingLinks_->GetLink(i)->support;
    // Faces are passed over: one that bounds a single volume would pass the test without being a
    // border.
    if (support.GetDimension() < 2 && isBorder(support)) return true;
  }
  return false;
}

/*
 * Keeps, for one factory, the objects marked as touched and the cells that links join, and finds
 * which of them a holder contains. HasMarkedIn, EndMarksIn, HasCarrierIn and FindIn work from the
 * smaller side: CollectHeld gathers the contents of the holder if they are no more than the table
 * entries, otherwise each entry is asked with IsIn. A mark counts only while its run is open;
 * ended ones may stay in the table, where Counts ignores them, until DropEnded takes them out.
 */
#include "VyrTouchMarks.h"

#include <algorithm>

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrGeoFactory.h"
#include "VyrKroRunScope.h"
#include "VyrLyingLinks.h"
#include "VyrTagTable.h"

namespace {
// What an object holds, with itself. Nothing when that is more than so many: then it is cheaper to ask each of them
// whether it is in the object.
std::vector<VyrTopology*> CollectHeld(const VyrTopology* top, int most) {
  std::vector<VyrTopology*> held;
  held.reserve(std::clamp(most, 1, 32));
  if (top) held.push_back(const_cast<VyrTopology*>(top));
  VyrTagSet seen;
  for (std::size_t i = 0; i < held.size(); ++i) {
    for (const VyrUse& use : held[i]->GetUses()) {
      // The limit is tested before each use, even of an object already seen. With most = 3 a
      // holder and two objects in it fit, and one further use gives up. A null holder gives an
      // empty list as well, and the callers' fallback suits it, since IsIn(null) is true for each
      // entry.
      if (static_cast<int>(held.size()) >= most) return {};
      if (seen.Insert(use.held->GetTag())) held.push_back(use.held);
    }
  }
  return held;
}
}  // namespace

VyrTouchMarks* VyrTouchMarks::Get(VyrGeoFactory* factory, bool create) {
  if (!factory) return nullptr;
  std::unique_ptr<VyrKroVirtual>& state = factory->GetTopologyState();
  if (!state && create) state = std::make_unique<VyrTouchMarks>();
  return static_cast<VyrTouchMarks*>(state.get());
}

void VyrTouchMarks::Mark(VyrTopology* object, const VyrBody* body) {
  const int run = VyrKroRunScope::GetCurrent();
  // The first mark of another run clears out entries whose runs have ended, so they do not pile up
  // from run to run.
  if (run != lastRun_) DropEnded();
  lastRun_ = run;
  marked_[object].push_back({body ? body->GetTag() : 0, run});
}

bool VyrTouchMarks::Touch::IsFor(const VyrBody* asking) const {
  // A question without a body accepts a mark for any body, and a mark with tag 0 answers for
  // whichever body asks.
  return !asking || body == 0 || body == asking->GetTag();
}

bool VyrTouchMarks::Counts(const std::vector<Touch>& touches, const VyrBody* body) {
  return std::any_of(touches.begin(), touches.end(),
                     [&](const Touch& touch) { return VyrKroRunScope::IsOpen(touch.run) && touch.IsFor(body); });
}

bool VyrTouchMarks::IsMarked(const VyrTopology* object, const VyrBody* body) const {
  const std::vector<Touch>* const touches = marked_.Find(object);
  return touches && Counts(*touches, body);
}

bool VyrTouchMarks::HasMarkedIn(const VyrTopology* holder, const VyrBody* body) const {
  const std::vector<VyrTopology*> held = CollectHeld(holder, marked_.Size());
  // Empty means too many objects or a null holder, not that nothing is marked, so the marks
  // themselves must be walked then.
  if (!held.empty()) return std::ranges::any_of(held, [&](const VyrTopology* one) { return IsMarked(one, body); });
  for (const auto& [object, touches] : marked_) {
    if (Counts(touches, body) && object->IsIn(holder)) return true;
  }
  return false;
}

void VyrTouchMarks::GetTouchedIn(const VyrBody* body, VyrListPtrVyrCell& cells) const {
  for (VyrCell* const cell : carriers_) {
    if (cell->IsIn(body)) cells.Append(cell);
  }
  for (const auto& [object, touches] : marked_) {
    // A cell can come up repeatedly here: as a carrier, by its own mark, and through each marked
    // domain that it holds.
    if (!Counts(touches, body) || !object->IsIn(body)) continue;
    if (object->GetRole() == VyrTopology::kCell) cells.Append(static_cast<VyrCell*>(object));
    // A marked domain stands for the cells that it bounds, so these are appended in its place. A
    // marked body adds nothing.
    if (object->GetRole() != VyrTopology::kDomain) continue;
    for (const VyrUse& use : object->GetHolders()) {
      if (use.holder->GetRole() == VyrTopology::kCell) cells.Append(static_cast<VyrCell*>(use.holder));
    }
  }
}

void VyrTouchMarks::EndMarksIn(const VyrTopology* holder, const VyrBody* body) {
  if (!VyrKroRunScope::IsOpen(lastRun_)) DropEnded();
  const auto end = [&](const VyrTopology* object) {
    std::vector<Touch>* const touches = marked_.Find(object);
    if (!touches) return;
    // With a body given, a mark for all bodies counts in it too and is erased here, which ends it
    // for the other bodies as well.
    std::erase_if(*touches, [&](const Touch& touch) { return touch.IsFor(body); });
    if (touches->empty()) marked_.Remove(object);
  };
  const std::vector<VyrTopology*> held = CollectHeld(holder, marked_.Size());
  for (const VyrTopology* const object : held) end(object);
  if (!held.empty()) return;
  // Runs from the last position down, because end() may remove the entry at i.
  for (int i = marked_.Size(); i > 0; --i) {
    if (marked_.GetKey(i)->IsIn(holder)) end(marked_.GetKey(i));
  }
}

VyrListPtrVyrCell VyrTouchMarks::FindIn(const VyrCellHashTable& cells, const VyrTopology* holder) {
  VyrListPtrVyrCell found;
  const std::vector<VyrTopology*> held = CollectHeld(holder, cells.Size());
  if (held.empty()) {
    for (VyrCell* const cell : cells) {
      if (cell->IsIn(holder)) found.Append(cell);
    }
    return found;
  }
  std::vector<int> positions;
  for (const VyrTopology* const object : held) {
    if (const int position = cells.Locate(object)) positions.push_back(position);
  }
  // The walk through the holder meets cells in its own order. Sorting the positions gives the
  // order of the table, as the other branch does: cells met at 5 and then 2 are appended as 2, 5.
  std::ranges::sort(positions);
  for (const int position : positions) found.Append(cells.Get(position));
  return found;
}

bool VyrTouchMarks::HasCarrierIn(const VyrTopology* holder) const {
  const std::vector<VyrTopology*> held = CollectHeld(holder, carriers_.Size());
  if (!held.empty()) return std::ranges::any_of(held, [&](const VyrTopology* one) { return carriers_.Contains(one); });
  return std::ranges::any_of(carriers_, [&](const VyrCell* cell) { return cell->IsIn(holder); });
}

void VyrTouchMarks::DropEnded() {
  for (int i = marked_.Size(); i > 0; --i) {
    // An entry stays while at least one of its touches belongs to an open run, whichever body that
    // is for.
    if (!Counts(marked_.Get(i), nullptr)) marked_.Remove(marked_.GetKey(i));
  }
}

void VyrTouchMarks::SetGuest(VyrCell* cell, bool isGuest) {
  isGuest ? guests_.Insert(cell) : guests_.Remove(cell);
}

void VyrTouchMarks::SetCarrier(VyrCell* cell, bool carries) {
  carries ? carriers_.Insert(cell) : carriers_.Remove(cell);
}

void VyrTouchMarks::Forget(const VyrTopology* object) {
  // The tables keep plain pointers that later questions follow with IsIn, so an object must be
  // taken out of all three before it is destroyed.
  if (marked_.Size() > 0) marked_.Remove(object);
  if (carriers_.Size() > 0) carriers_.Remove(object);
  if (guests_.Size() > 0) guests_.Remove(object);
}

// ---- Questions of the objects

void VyrTopology::Touch(VyrBody* body) {
  if (VyrTouchMarks* marks = VyrTouchMarks::Get(GetFactory(), true)) marks->Mark(this, body);
}

int VyrTopology::IsTouched(const VyrBody* body) const {
  const VyrTouchMarks* const marks = VyrTouchMarks::Get(GetFactory());
  if (!marks) return 0;
  if (role_ == kCell) {
    VyrListPtrVyrCell cells;
    // For a cell, carriers are looked for at any depth but marks only on the cell itself. An edge
    // with a marked vertex answers 0, with a carrier vertex 2, while a domain holding that edge
    // answers 1 or 2.
    if (marks->GetCarriers().Size() > 0) GetAllCells(cells);
    const auto carries = [&](VyrCell* cell) { return marks->GetCarriers().Contains(cell); };
    if (std::any_of(cells.begin(), cells.end(), carries)) return 2;
    return marks->IsMarked(this, body);
  }
  if (marks->HasCarrierIn(this)) return 2;
  return marks->HasMarkedIn(this, body);
}

void VyrTopology::ResetTouched() {
  // Only marks end here. Carriers stay, so IsTouched can still answer 2 afterwards.
  if (VyrTouchMarks* marks = VyrTouchMarks::Get(GetFactory())) marks->EndMarksIn(this);
}

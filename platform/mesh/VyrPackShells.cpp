/*
 * Sorts the pieces a cut has left of two shells into connected sets and works out which way round
 * each must look, from the edges they share. The constructor gathers faces by edge and unites
 * their packs, Orient spreads the sense of the first shell from pack to pack, and Build makes one
 * shell of each set. Orient must have answered true before Build, as a turn still 0 would give
 * cells the sense 0.
 */
#include "VyrPackShells.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrCutErrors.h"
#include "VyrShell.h"
#include "VyrTagTable.h"

VyrPackShells::VyrPackShells(const std::vector<VyrWholeCut::Pack>& packs, int ofFirst)
    : packs_(packs), ofFirst_(ofFirst), connected_(packs.size()), turns_(packs.size()) {
  VyrObjectTable<int> places;  // of the joints, from 1
  for (int pack = 0; pack < static_cast<int>(packs.size()); ++pack) {
    for (const VyrWholeCut::Pack::Rim& rim : packs[pack].rims) {
      int& place = places[rim.edge];
      if (place == 0) {
        joints_.emplace_back();
        place = static_cast<int>(joints_.size());
      }
      std::vector<Joint>& joint = joints_[place - 1];
      joint.push_back({pack, rim.side});
      const int one = connected_.Find(joint.front().pack), other = connected_.Find(pack);
      connected_.Unite(std::min(one, other), std::max(one, other));
    }
  }
}

bool VyrPackShells::AreClosedAtCut() const {
  return std::ranges::none_of(joints_, [](const std::vector<Joint>& joint) {
    // Rims with a side other than 1 or -1 are left out; an odd rest means an open edge.
    return std::ranges::count_if(joint, [](const Joint& one) { return std::abs(one.side) == 1; }) % 2;
  });
}

bool VyrPackShells::Orient() {
  const auto isGiven = [&](int pack) { return pack < ofFirst_; };
  std::fill_n(turns_.begin(), ofFirst_, short{1});
  // Two faces run through their edge opposite ways.
  for (bool isAnyNew = true; isAnyNew;) {
    isAnyNew = false;
    for (const std::vector<Joint>& joint : joints_) {
      if (joint.size() != 2 || joint[0].pack == joint[1].pack) continue;
      const Joint &from = joint[turns_[joint[0].pack] ? 0 : 1], &to = joint[turns_[joint[0].pack] ? 1 : 0];
      if (!turns_[from.pack] || std::abs(from.side * to.side) != 1) continue;
      // With turn 1 and sides 1 and 1 the other pack gets -1, with sides 1 and -1 it gets 1.
      const auto turn = static_cast<short>(-turns_[from.pack] * from.side * to.side);
      if (!turns_[to.pack]) {
        turns_[to.pack] = turn;
        isAnyNew = true;
      } else if (turns_[to.pack] != turn) {
        // Given packs have their turns beforehand, so a clash of two is theirs alone.
        if (isGiven(from.pack) && isGiven(to.pack)) return false;
        throw VyrCannotBeOriented();
      }
    }
  }
  return std::ranges::find(turns_, 0) == turns_.end();
}

void VyrPackShells::Build(VyrBody& into) const {
  std::vector<VyrShell*> shells(packs_.size());
  for (int pack = 0; pack < static_cast<int>(packs_.size()); ++pack) {
    VyrShell*& shell = shells[connected_.Find(pack)];
    if (!shell) into.AddDomain(shell = into.CreateShell());
    for (int i = 1; i <= packs_[pack].cells.Size(); ++i) {
      const auto sense = static_cast<short>(packs_[pack].senses[i] * turns_[pack]);
      shell->TakeCell(packs_[pack].cells[i], *packs_[pack].domain, sense);
    }
  }
}

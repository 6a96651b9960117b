#include "VyrPackJoints.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <set>

#include "VyrCell.h"
#include "VyrClosedTrim.h"
#include "VyrSide.h"
#include "VyrTagTable.h"

VyrPackJoints::VyrPackJoints(std::vector<VyrWholeCut::Pack>& ofFirst, std::vector<VyrWholeCut::Pack>& ofSecond,
                             VyrClosedTrim& trim)
    : trim_(trim) {
  VyrObjectTable<int> places;  // of the joints, from 1
  for (const int operand : {1, 2}) {
    for (VyrWholeCut::Pack& pack : operand == 1 ? ofFirst : ofSecond) {
      for (const VyrWholeCut::Pack::Rim& rim : pack.rims) {
        if (std::abs(rim.side) != 1) continue;
        int& place = places[rim.edge];
        if (place == 0) {
          joints_.emplace_back();
          place = static_cast<int>(joints_.size());
        }
        joints_[place - 1].push_back(static_cast<int>(members_.size()));
      }
      members_.push_back({&pack, operand});
      if (pack.position == VyrSideUnknown && pack.isReached && (pack.isPartedOff || trim.AreClosed())) {
        pack.position = members_.back().told = static_cast<short>(-trim.GetSide(operand));
        members_.back().doubt = kMostDoubt;
      }
    }
  }
  if (!trim.AreClosed()) std::erase_if(joints_, [&](const std::vector<int>& joint) { return !IsParted(joint); });
}

// Where a sheet ends the result may be open, and what it does not part has no side.
bool VyrPackJoints::IsParted(const std::vector<int>& joint) const {
  const auto isWhole = [&](int member) {
    return members_[member].pack->position == VyrSideUnknown || std::ranges::count(joint, member) > 1;
  };
  return joint.size() % 2 == 0 && std::ranges::none_of(joint, isWhole);
}

bool VyrPackJoints::Stays(int member) const {
  const auto& [pack, operand, isAsked, told, doubt] = members_[member];
  return trim_.Stays(pack->position, pack->commonSense, operand);
}

void VyrPackJoints::Change(int member) {
  const short side = trim_.GetSide(members_[member].operand);
  members_[member].pack->position = static_cast<short>(Stays(member) ? -side : side);
}

void VyrPackJoints::Ask(Member& member) {
  if (member.isAsked) return;
  member.isAsked = true;
  if (trim_.IsClosed(3 - member.operand)) {
    const short side = trim_.FindSideNearby(member.pack->cells, member.operand, member.doubt);
    if (side != VyrSideUnknown) member.pack->position = side;
  } else if (member.pack->position == 0) {
    member.doubt = kMostDoubt;
  }
  member.told = member.pack->position;
}

// Of the two faces of each body one lies on each side of the other body, or one of each lies on the other body: then
// what they have in common ends here, and the others must be clear of it somewhere.
bool VyrPackJoints::IsDoubtful(const std::vector<int>& joint) {
  if (joint.size() != 4 || members_[joint[1]].operand != 1 || members_[joint[2]].operand != 2) return false;
  const auto getSide = [&](int i) { return members_[joint[i]].pack->position; };
  const int first = getSide(0) * getSide(1), second = getSide(2) * getSide(3);
  const bool isParted = joint[0] != joint[1] || joint[2] != joint[3];
  if (first != second || !isParted) return first != second;
  if (first != 0) return first > 0;
  for (const int i : {0, 1, 2, 3}) {
    if (getSide(i) != 0) Ask(members_[joint[i]]);
  }
  return std::ranges::any_of(joint, [&](int member) { return members_[member].doubt > 0; });
}

void VyrPackJoints::Close() {
  constexpr int kMostRounds = 10;
  for (int round = 0; round < kMostRounds; ++round) {
    std::vector<int> toAsk;
    for (int joint = 0; joint < static_cast<int>(joints_.size()); ++joint) {
      if (IsDoubtful(joints_[joint])) toAsk.push_back(joint);
    }
    const std::vector<int> open = CloseByDoubt();
    toAsk.insert(toAsk.end(), open.begin(), open.end());
    bool isAnyNew = false;
    for (const int joint : toAsk) {
      for (const int member : joints_[joint]) {
        isAnyNew = isAnyNew || !members_[member].isAsked;
        Ask(members_[member]);
      }
    }
    if (!isAnyNew) return;
  }
  CloseByDoubt();  // what was told last has changed some sides
}

// Each joint is an equation: of the packs that change, an odd number must be at an open joint, and an even one at the
// others. They are solved one after another, each for its most doubtful pack. Answers the joints that stay open all the
// same; nothing changes at them.
std::vector<int> VyrPackJoints::CloseByDoubt() {
  std::vector<int> byDoubt(members_.size()), ranks(members_.size());
  std::iota(byDoubt.begin(), byDoubt.end(), 0);
  std::ranges::stable_sort(byDoubt, std::greater(), [&](int member) { return members_[member].doubt; });
  for (int rank = 0; rank < static_cast<int>(byDoubt.size()); ++rank) ranks[byDoubt[rank]] = rank;
  for (Member& member : members_) {
    if (member.doubt > 0) member.pack->position = member.told;
  }
  struct Equation {
    std::set<int> ranks;
    bool isOdd;
  };
  const auto add = [](Equation& to, const Equation& other) {
    for (const int rank : other.ranks) {
      if (!to.ranks.erase(rank)) to.ranks.insert(rank);
    }
    to.isOdd = to.isOdd != other.isOdd;
  };
  std::vector<int> open;
  std::map<int, Equation> solved;  // by the first rank of each
  for (int joint = 0; joint < static_cast<int>(joints_.size()); ++joint) {
    Equation next{{}, std::ranges::count_if(joints_[joint], [&](int member) { return Stays(member); }) % 2 != 0};
    for (const int member : joints_[joint]) {
      if (members_[member].doubt > 0) add(next, {{ranks[member]}, false});
    }
    for (auto at = next.ranks.begin(); at != next.ranks.end();) {
      const int rank = *at;
      const auto known = solved.find(rank);
      if (known == solved.end()) {
        ++at;
        continue;
      }
      add(next, known->second);
      at = next.ranks.upper_bound(rank);
    }
    if (next.ranks.empty()) {
      if (next.isOdd) open.push_back(joint);
    } else {
      const int first = *next.ranks.begin();
      solved.emplace(first, std::move(next));
    }
  }
  // Later ones first; what no equation asks for stays as it is.
  std::set<int> changed;
  for (auto one = solved.rbegin(); one != solved.rend(); ++one) {
    const auto isChanged = [&](int rank) { return changed.contains(rank); };
    if ((std::ranges::count_if(one->second.ranks, isChanged) % 2 != 0) != one->second.isOdd) changed.insert(one->first);
  }
  for (const int rank : changed) Change(byDoubt[rank]);
  return open;
}

#pragma once
#include <numeric>
#include <vector>

// Groups of faces with the turn of each against the first one of its group.
class TurnedGroups {
public:
  explicit TurnedGroups(int count) : parents_(count), turns_(count, 1) {
    std::iota(parents_.begin(), parents_.end(), 0);
  }
  // False when the two are in one group already and are turned otherwise.
  bool Join(int a, int b, int turn) {
    const int rootA = Find(a), rootB = Find(b);
    if (rootA == rootB) return turns_[a] * turns_[b] == turn;
    turns_[rootB] = turns_[a] * turns_[b] * turn;
    parents_[rootB] = rootA;
    return true;
  }
  int GetTurn(int i) {
    Find(i);
    return turns_[i];
  }
  // The face that stands for its group.
  int Find(int i) {
    std::vector<int> way;
    while (parents_[i] != i) way.push_back(i), i = parents_[i];
    int turn = 1;
    for (auto at = way.rbegin(); at != way.rend(); ++at) {
      turn *= turns_[*at];
      turns_[*at] = turn;
      parents_[*at] = i;
    }
    return i;
  }

private:
  std::vector<int> parents_, turns_;
};

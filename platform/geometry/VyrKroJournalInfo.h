#pragma once

// Number that tells items with the same parents apart: 1 and 2 the start and end of a wire, 1 to 4 the faces of a
// sphere, 3 to 6 sharpness or kind of corner, also numbers of partings and pieces. It belongs to one item, which frees
// it.
class VyrKroJournalInfo {
public:
  explicit VyrKroJournalInfo(int number) : number_(number) {}
  int GetNumber() const { return number_; }

private:
  int number_;
};

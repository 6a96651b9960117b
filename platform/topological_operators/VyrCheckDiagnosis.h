#pragma once
#include "VyrForward.h"

// One fault that a checker found: two cells and, where edges cross, the two edges.
class VyrCheckDiagnosis {
public:
  enum Kind : int { kOther = 0, kCrossingEdges = 3, kCrossingCells = 4 };
  enum Contact : int { kCrossing = 0, kCommonStretch = 1, kTouch = 2, kSelfCrossing = 6 };

  // The fault is said in a few constant words.
  VyrCheckDiagnosis(Kind kind, VyrCell* first, VyrCell* second, const char* fault, Contact contact = kCrossing)
      : kind_(kind), contact_(contact), cells_{first, second}, fault_(fault) {}

  bool IsKind(int kind) const { return kind == kind_; }
  void GetCells(VyrCell*& first, VyrCell*& second) const;
  void GetEdges(VyrEdge*& first, VyrEdge*& second) const;
  // 0 crossing, 1 common stretch, 6 an edge that crosses itself always count; 2 touches between neighbours.
  int GetIntersectionType() const { return contact_; }
  const char* GetFault() const { return fault_; }

private:
  Kind kind_;
  Contact contact_;
  VyrCell* cells_[2];
  const char* fault_;
};

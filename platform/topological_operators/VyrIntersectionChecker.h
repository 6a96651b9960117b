#pragma once
#include "VyrChecker.h"

// Base of the checkers that look for crossings. Neighbours that meet at their common vertex or edge, the closing vertex
// of a closed wire and the two sides of a seam are no intersection.
class VyrIntersectionChecker : public VyrChecker {
public:
  VYR_META_CLASS(VyrIntersectionChecker, VyrChecker)
  using VyrChecker::VyrChecker;

  // Only loops that cross themselves or each other.
  void SetCheckOnlySelfIntersection() { onlySelf_ = true; }
  // Something was found.
  bool GetLogicalResult() override { return !diagnoses_.empty(); }

protected:
  // Answers whether the check may end here.
  bool Report(VyrCheckDiagnosis::Kind kind, VyrCell* first, VyrCell* second, const char* fault,
              VyrCheckDiagnosis::Contact contact = VyrCheckDiagnosis::kCrossing);
  // The result, when places are wanted and something was found.
  void MakePlaces();

  bool onlySelf_ = false;
};

#pragma once
#include <optional>
#include <unordered_set>

#include "VyrForward.h"
#include "VyrMatterLocator.h"

// What a trim of two closed bodies knows beyond the cut: which regions that lie on both bound its result, and where a
// shell lies that the cut does not reach. Of other bodies it knows nothing.
class VyrClosedTrim {
public:
  // The sides as they are asked of each body. The caller wants all common regions, or none.
  VyrClosedTrim(const VyrBody* first, const VyrBody* second, int side1, int side2, bool keepsCommon);

  // All common regions of the first body. The sense is 1 where both bodies look the same way.
  void AddCommon(const VyrListPtrVyrCell& faces, short sense);
  // What the caller wants holds where all look the same way, or opposite ways, and where it gives a closed result.
  bool KeepsCommon(short sense) const;
  // Whether anything of the cut lies on a disconnected shell, be it an edge that parts nothing.
  static bool IsReached(const VyrShell& shell);
  // Of a shell that the cut does not reach and that belongs to the first body or the second one: the side of the other
  // body on which it lies, 10 where that can't be told.
  short FindSide(const VyrListPtrVyrCell& shell, int operand);

private:
  bool AreClosed();
  bool BoundsResult(short sense) const { return sense == sides_; }

  const VyrBody* bodies_[2];
  int sides_;  // 1 where both are the same, -1 where they differ
  bool keepsCommon_;
  bool hasBounding_ = false, hasInner_ = false;
  std::unordered_set<const VyrCell*> openEdges_;  // where the wish would leave the result open
  std::optional<bool> areClosed_;
  std::optional<VyrMatterLocator> matter_[2];
};

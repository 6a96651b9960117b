#pragma once
#include <optional>

#include "VyrForward.h"
#include "VyrMatterLayers.h"

class VyrCellGroups;

// What a trim of two closed bodies knows beyond the cut, so that its result is closed, too: which regions that lie on
// both bodies bound it, and where pieces lie that the cut tells nothing of. Of other bodies it knows nothing.
class VyrClosedTrim {
public:
  // The positions at which pieces of each body stay, 0 where the caller chooses faces. He wants all common regions, or
  // none.
  VyrClosedTrim(const VyrBody* first, const VyrBody* second, int side1, int side2, bool keepsCommon);

  // Whether both bodies are shells without a free border.
  static bool AreClosed(const VyrBody& first, const VyrBody& second);
  bool AreClosed() { return IsClosed(1) && IsClosed(2); }
  bool IsAnyClosed() { return IsClosed(1) || IsClosed(2); }
  bool IsClosed(int operand);
  // Of a region that lies on both bodies. The sense is 1 where these look the same way, -1 the opposite way. A sheet
  // that parts a closed body bounds matter, too. Where neither body is closed, or nobody knows the sense, it is as the
  // caller wants.
  bool KeepsCommon(short sense);
  // Of a region at this position against the other body, and with this sense where it lies on that.
  bool Stays(short position, short commonSense, int operand) {
    return position == 0 ? operand == 1 && KeepsCommon(commonSense) : position == GetSide(operand);
  }
  short GetSide(int operand) const { return sides_[operand - 1]; }
  // Of connected faces of the first body or the second one: the side of the other one on which they lie. Edges of the
  // cut that part nothing there may only touch them. 10 where it can't be told. Of what an open body has parted off,
  // the cut alone tells it.
  short FindSide(const VyrListPtrVyrCell& faces, const VyrListPtrVyrCell& idleEdges, int operand, bool isPartedOff);
  // The same for faces that may nearly lie in the other body, which is closed. The doubt grows from 0 as the clearest
  // place on them comes closer to it.
  short FindSideNearby(const VyrListPtrVyrCell& faces, int operand, int& doubt);
  // The same where the second body only splits the first one, to which the faces belong, or the edges of a wire. When
  // it is open, it has sides for what lies wholly before it.
  short FindSideOfSplit(const VyrListPtrVyrCell& cells, const VyrListPtrVyrCell& idleEdges) {
    return FindSideAgainst(1, cells, idleEdges);
  }
  // The packs of disconnected shells that have no side get one. Those too narrow for a place of their own stay where
  // that closes the result. False when it stays open all the same: some side was told wrong. So it is where the cut
  // ends inside a pack that the other body crosses.
  bool PlaceRest(const VyrListPtrVyrShell& first, const VyrListPtrVyrShell& second);
  // Whether regions common to both bodies were placed so that the result closes, which it may do in a wrong way, too.
  bool HasPlacedCommon() const { return hasPlacedCommon_; }
  // Gives the cells that stay their senses for the result, where those of the first body, `ofFirst` many, come first.
  // What hangs together with them takes its sense from them, unless the bodies only touch. Other pieces of the second
  // body keep theirs, and turn round where they lie on the other side, as a cavity does, or are all that bounds what
  // the second body leaves of the first one.
  void Orient(const VyrListPtrVyrCell& cells, int ofFirst, const VyrCellGroups& groups, VyrRawCollint& senses);

private:
  class CutShells;

  short FindSideAgainst(int body, const VyrListPtrVyrCell& cells, const VyrListPtrVyrCell& idleEdges);
  const VyrMatterLocator& GetMatter(int body);
  // Whether the middle of a face is surely beside the other body, which is closed.
  bool IsClearInMiddle(const VyrFace& face, int operand);
  // Whether the senses of both bodies can be compared. Where the caller chooses faces, only matter on both sides tells.
  bool KnowsSides() { return AreClosed() || (sides_[0] != 0 && sides_[1] != 0 && IsAnyClosed()); }
  bool TurnsRound(const VyrListPtrVyrCell& ofSecond, const VyrListPtrVyrCell& ofFirst);

  const VyrBody* bodies_[2];
  short sides_[2];
  bool keepsCommon_;
  bool hasPlacedCommon_ = false;
  std::optional<bool> isClosed_[2];
  std::optional<VyrMatterLocator> matter_[2];
  std::optional<VyrMatterLayers> layers_[2];  // of several shells
};

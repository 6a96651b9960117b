#pragma once
#include <array>
#include <functional>
#include <utility>
#include <vector>

#include "VyrWireImagePhase.h"

// Drops images that show nothing more: what another face has, too, and what only crosses a gap.
class VyrWireImageSifter : VyrWireImagePhase {
public:
  explicit VyrWireImageSifter(VyrWireImageParts& parts) : VyrWireImagePhase(parts) {}

  void DropSeenInParts();
  void DropFarther();
  // What lies in a gap and comes down on the other side of it, too.
  void DropWithinGaps();
  void DropWithinGaps(std::vector<Chain>& chains) const;
  // What runs over the room between the normals of two faces comes down on both, or on neither. Where both have an
  // image of its end only the next face keeps its own.
  void DropEndsSeenTwice();
  // Short pieces that begin and end on one joint, and never leave its gap, only cross it.
  void DropWaysAcrossGaps();
  // A short image beside the one that goes on leads nowhere, and one that runs beside it is the same.
  void DropStumps();

private:
  // Only of those that follow the border of their face, or only of the others.
  void DropWithinGaps(bool isAlong);
  // Most of it has an image on a nearer face, too. One of those may be left out.
  bool IsFarther(const Piece& piece, const Piece* leftOut = nullptr) const;
  bool IsWithinGaps(const Piece& piece) const;
  // Both sides of a gap have an image of a part of what the piece stands for.
  bool IsBesideInGap(const Piece& piece, const Piece& other) const;
  // By stretches of its edge of the wire.
  bool IsCovered(const Piece& piece, std::vector<std::pair<double, double>> stretches,
                 const VyrListPtrVyrEdge& gaps) const;
  // From a joint to the border beside it, which may be nearer than the gap is wide.
  bool PartsStrip(const Piece& piece) const;
  void UniteBeside(const std::array<int, 2>& ends);
  // By one of those that may be, or by several that follow each other.
  bool IsSeenBeside(const Piece& piece, const VyrListPtrVyrEdge& joints,
                    const std::function<bool(const Piece&)>& mayBe) const;
  bool AreBesideJoint(const Piece& piece, const Piece& other, double onSource, const VyrListPtrVyrEdge& joints) const;
  // All over which the piece's part of the wire lies; none where it also leaves them.
  VyrListPtrVyrEdge FindJointsUnder(const Piece& piece) const;
  // Behind the last piece of such a way; its first one where there is none.
  std::size_t FindEndOfWayAcross(std::size_t first) const;
};

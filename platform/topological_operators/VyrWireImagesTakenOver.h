#pragma once
#include <array>
#include <optional>
#include <utility>
#include <vector>

#include "VyrWireImagePhase.h"
#include "VyrWireImageWays.h"

// Images of wires that are known to lie on the faces already.
class VyrWireImagesTakenOver : VyrWireImagePhase {
public:
  explicit VyrWireImagesTakenOver(VyrWireImageParts& parts) : VyrWireImagePhase(parts), ways_(parts) {}

  // What is known to lie on the faces, as sections are, stays as it is. False when any part of the wire is not.
  bool TakeOver();

private:
  struct LyingStep {
    Piece piece{};
    std::array<std::pair<VyrContactSide, VyrContactSide>, 2> ends;  // on the wire, on the faces
  };
  std::optional<LyingStep> FindLyingStep(int step) const;
  // Where a strip has no width a vertex lies on both its borders, and parts it.
  void NoteFurtherSides(int node, VyrVertex& source);
  // What was projected over a joint at a flat angle runs on in its gap, beyond the border of the face. A cut would turn
  // the tip there inside out: it goes along the joint.
  void FollowJointsPassed();
  void EndAtJointPassed(Piece& piece, int end, std::vector<Piece>& ways);
  // The last place inside its face before an end outside.
  std::optional<double> FindPlaceLeft(const Piece& piece, int end) const;

  VyrWireImageWays ways_;
};

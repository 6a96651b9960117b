#pragma once
#include <vector>

#include "VyrWireImagePhase.h"

// How images follow each other along their wire.
class VyrWireImagesInChains : VyrWireImagePhase {
public:
  explicit VyrWireImagesInChains(VyrWireImageParts& parts) : VyrWireImagePhase(parts) {}

  std::vector<Chain> ChainPieces() const;
  // What is only seen in passing or stays in one place, and points where a chain comes by.
  void DropNeedless(std::vector<Chain>& chains);
  // One chain, or one point.
  void KeepNearest(std::vector<Chain>& chains);

private:
  // The wire only passes through a face there, and is never seen on it for long.
  bool IsGlimpse(const Chain& chain) const;
  // In the corner of several panels the image stands still while the wire crosses their gaps.
  void DropStandstills(Chain& chain) const;
  // Where the wire touches the outline of the faces, its images on both sides of that meet. Each goes on on its own
  // side: on one face that is the way round a corner.
  bool StaysRather(const Piece& piece, const Piece& next, const Piece& other) const;
  double GetDistance(const Chain& chain) const;
};

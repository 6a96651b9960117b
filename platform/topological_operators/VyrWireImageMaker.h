#pragma once
#include <vector>

#include "VyrForward.h"
#include "VyrWireImagePhase.h"
#include "VyrWireImages.h"

// Makes edges and vertices of the pieces, linked to what they lie on, and notes where each comes from.
class VyrWireImageMaker : VyrWireImagePhase {
public:
  VyrWireImageMaker(VyrWireImageParts& parts, std::vector<VyrWireImages::Image>& images,
                    std::vector<VyrWireImages::End>& ends)
      : VyrWireImagePhase(parts), images_(images), ends_(ends) {}

  // Of each chain. Curves that were drawn for others go.
  std::vector<VyrWireImages::String> MakeStrings(std::vector<Chain>& chains);

private:
  void MakeEdges(const Piece& piece, bool isFirst, bool isLast, VyrWireImages::String& string);
  VyrVertex* RequireVertex(int node, int side);
  void RemoveUnusedCurves(const std::vector<Chain>& chains);

  std::vector<VyrWireImages::Image>& images_;
  std::vector<VyrWireImages::End>& ends_;
};

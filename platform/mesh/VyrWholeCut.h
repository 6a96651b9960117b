#pragma once
#include <vector>

#include "VyrForward.h"
#include "VyrTopData.h"

class VyrTopologicalOperator;

// Cuts copies of whole bodies along a cutting body whose cells already lie on them. The pieces of each domain come as
// packs, with their position against a reference. The cutting cells themselves become the border of the pieces, in all
// copies.
class VyrWholeCut {
public:
  struct Pack {
    // One use of an edge of the cut by a face of the pack, as that looks in its shell: 1, -1, or 2 inside the face.
    struct Rim {
      const VyrCell* edge;
      short side;
    };
    VyrDomain* domain;  // of the copy
    VyrListPtrVyrCell cells;
    VyrRawCollint senses;  // in their domain
    // -1 where the reference's normal points, or left of it; 1 opposite; 0 on it; 10 not determined.
    short position;
    bool isPart;               // of its domain; else the cut has not parted that
    bool isReached = false;    // its shell by an edge of the cut, or its wire
    bool isPartedOff = false;  // by edges of the cut all along its border
    bool comesRound = false;   // a closed wire that the cut does not reach, unless packs stop at the closure
    VyrListPtrVyrCell idle;    // edges of the cut on its shell that part nothing
    short commonSense = 2;     // 1 where it lies on the reference and looks the same way, -1 the opposite way
    std::vector<Rim> rims;     // of faces
  };

  // Links of the cutting body stay quiet outside a cut. It may be null: then nothing is parted.
  VyrWholeCut(VyrGeoFactory* factory, const VyrTopData& data, VyrBody* cutting)
      : factory_(factory), data_(data), cutting_(cutting) {}

  // The copy of the operand with all its pieces; the caller's. Without a reference the wires of the cutting body are
  // it. False for `stopAtClosure` lets a wire's pack run through the point where it closes.
  VyrBody* Cut(VyrBody* operand, VyrBody* reference, std::vector<Pack>& packs, bool stopAtClosure = true);

private:
  void ReportInnerVertices(const VyrBody* operand, const VyrSmartBodyDuplicator& duplicator) const;
  void CutDomain(VyrTopologicalOperator& op, VyrDomain* domain, VyrBody* reference, std::vector<Pack>& packs,
                 bool stopAtClosure);

  VyrGeoFactory* factory_;
  VyrTopData data_;
  VyrBody* cutting_;
};

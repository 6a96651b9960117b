#pragma once
#include <vector>

#include "VyrContactPhase.h"

// Where wires meet each other, or what passes between an edge of a wire and its vertex.
class VyrWireCrossings : VyrContactPhase {
public:
  struct Options {
    VyrListPtrVyrFace commonFaces;  // in whose surfaces wires are crossed that lie on them
    bool linksToFaces = false;
    bool ignoresShared = false;   // what both have a vertex in common at
    bool keepsStretches = false;  // also those that end at such a vertex
  };

  VyrWireCrossings(VyrContacts& contacts, const Options& options) : VyrContactPhase(contacts), options_(options) {}
  void CrossWires();
  void CrossWireGaps();

private:
  void CrossWireEdges(VyrEdge* first, VyrEdge* second);
  bool IsContactOfSharedVertex(VyrEdge* const (&edges)[2], const VyrMathPoint& point) const;
  // Of a body that touches itself there. These are two places, however near.
  bool LieOnTwoCorners(const VyrMathPoint& point, const VyrContactSide& first, const VyrContactSide& second) const;
  // Edges that end beside their common vertex may cross there.
  bool IsInGapOfSharedVertex(VyrEdge* const (&edges)[2], const VyrMathPoint& point) const;
  VyrFace* FindCommonFace(VyrEdge* first, VyrEdge* second, VyrPCurve*& onFirst, VyrPCurve*& onSecond) const;

  // The way from the end of a wire's edge to its vertex, where they lie apart.
  struct WireGap {
    VyrVertex* vertex;
    VyrLine* line;
    VyrMathBox box;
    double width;
  };
  std::vector<WireGap> FindWireGaps(int operand) const;
  void CrossWireGap(int operand, const WireGap& gap, VyrFace* face);
  // Against an edge or the way to a vertex.
  void CrossWireGap(int operand, const WireGap& gap, VyrCurve* curve, const VyrCrvLimits& limits, VyrEdge* edge,
                    VyrVertex* vertex);
  void AddNodeInWireGap(int operand, const WireGap& gap, const VyrMathPoint& point, const VyrContactSide& there);

  const Options& options_;
};

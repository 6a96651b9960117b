#pragma once
#include "VyrCellHashTableKro.h"
#include "VyrForward.h"

class VyrMathVector;

// Selects the sharp edges that repeat an input edge across the faces, as those of a row of ribs do. It crosses each
// face from an edge to the straight edges that run alongside without touching it, and goes on from those.
class SelectEdgeRows {
public:
  SelectEdgeRows(VyrBody* body, VyrSoftwareConfiguration* configuration, const VyrEdgeHashTable& inputs,
                 VyrCellHashTable& selected);
  // An input edge that is not sharp, or not between two faces, ends the run and is answered; else null.
  VyrEdge* Run();

private:
  VyrEdge* SpreadFrom(VyrEdge* seed);
  short GetSharpness(const VyrEdge& edge, const VyrListPtrVyrFace& faces) const;
  VyrListPtrVyrEdge FindParallels(VyrEdge& edge, VyrFace* face, const VyrEdgeHashTable& met) const;
  bool IsStraight(const VyrEdge& edge) const;
  // Those that have a corner in common with the edge.
  VyrListPtrVyrEdge KeepAlike(const VyrEdge& edge, const VyrListPtrVyrFace& faces,
                              const VyrListPtrVyrEdge& candidates) const;
  // For each end that is a corner of three faces, the one that the edge does not bound.
  VyrListPtrVyrFace GetCornerFaces(const VyrEdge& edge, const VyrListPtrVyrFace& faces) const;

  // ---- The other likeness, behind a debug switch: the edges at both ends bend the same way.
  VyrListPtrVyrEdge KeepAlikeByConvexity(const VyrEdge& edge, const VyrListPtrVyrEdge& candidates) const;
  // 0 when it cannot be told.
  int GetSignature(const VyrEdge& edge) const;
  int GetSignature(VyrVertex* vertex, const VyrEdge& edge) const;

  VyrBody* body_;
  VyrSoftwareConfiguration* configuration_;
  const VyrEdgeHashTable& inputs_;
  VyrCellHashTable& selected_;
  VyrCellHashTable facesOfBody_;
};

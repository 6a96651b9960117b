#pragma once
#include <vector>

#include "VyrForward.h"
#include "VyrWireImagePiece.h"

// A wire whose images are sought: its edges with their parameters as it runs, counted from 0.
class VyrImagedWire {
public:
  struct Step {
    VyrEdge* edge;
    double start, end;
  };

  VyrImagedWire() = default;
  explicit VyrImagedWire(const VyrDomain& wire);

  bool IsClosed() const { return isClosed_; }
  int Size() const { return static_cast<int>(steps_.size()); }
  const Step& operator[](int i) const { return steps_[i]; }
  // The first one after the last one.
  int GetNext(int step) const { return (step + 1) % Size(); }
  VyrMathPoint GetPoint(int step, double at) const;
  double GetChord(int step) const;
  // Whether an open wire starts (0) or ends (1) where the piece does.
  bool IsAtEnd(const VyrWireImagePiece& piece, int end) const;

  bool IsInOrder(const VyrWireImagePiece& a, const VyrWireImagePiece& b) const;
  // Sheets may overlap: whether the next piece stands for a part before the end of the first one.
  bool Overlaps(const VyrWireImagePiece& piece, const VyrWireImagePiece& next) const;
  // Faces may overlap, but what they carry follows one another.
  void PutInOrder(VyrWireImagePiece& piece, VyrWireImagePiece& next) const;
  // Whether a closed wire leads all the way round from one piece to another one on the same edge, which begins before.
  bool GoesRound(const VyrWireImagePiece& from, const VyrWireImagePiece& to) const;
  // From the end of one piece to the start of another one, by the vertices on the way.
  double GetWay(const VyrWireImagePiece& from, const VyrWireImagePiece& to) const;

private:
  std::vector<Step> steps_;
  bool isClosed_ = false;
};

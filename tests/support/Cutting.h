#pragma once
#include <string>
#include <vector>

#include "VyrForward.h"

// Faults that the body checker finds, in words; empty for a sound body.
std::string FindFaults(VyrBody* body);

// Vertices in the middle of an edge of an open body, then in the middle of what is left of it.
void DivideEdge(VyrBody* body, VyrEdge* edge, int nbVertices);

// One connected piece of a cut shell, with its area and its side of what has cut it.
struct CutPack {
  int faces;
  double area;
  int side;
};

// A copy of a body, parted along the edges and vertices of another body that lie on it. Both stay as they are. Sides
// are seen against the reference; without one, against what the cutting cells lie on.
class CutCopy {
public:
  CutCopy(VyrBody* body, VyrBody* cutting, VyrKroJournalList* journal = nullptr, VyrTopology* reference = nullptr);
  ~CutCopy();
  CutCopy(const CutCopy&) = delete;
  CutCopy& operator=(const CutCopy&) = delete;

  VyrBody* GetBody() const { return copy_; }
  const std::vector<CutPack>& GetPacks() const { return packs_; }
  // Area of all packs on a side.
  double GetArea(int side) const;

private:
  VyrBody* copy_;
  std::vector<CutPack> packs_;
};

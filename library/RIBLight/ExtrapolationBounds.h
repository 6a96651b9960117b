#pragma once
#include <memory>

#include "VyrRibForward.h"

// Where the ribs of an operation may not be extrapolated, and the edge that one of them shares with another.
class ExtrapolationBounds {
public:
  void StopAt(VyrVertex* vertex) { stops_.AppendIfAbsent(vertex); }
  bool IsStop(VyrVertex* vertex) const { return vertex && stops_.Locate(vertex); }

  // Both lists are null until something is added, and hold each cell once.
  void AddVertices(const VyrListPtrVyrVertex* vertices);
  VyrListPtrVyrVertex* GetVertices() const { return vertices_.get(); }
  void ForgetVertices() { vertices_.reset(); }
  void AddFaces(const VyrListPtrVyrFace* faces);
  VyrListPtrVyrFace* GetFaces() const { return faces_.get(); }
  void RemoveFace(VyrFace* face);

  // Both or none.
  void SetCommonEdge(VyrEdge* edge, VyrTopRib* rib);
  VyrEdge* GetCommonEdge(const VyrTopRib* rib) const { return rib == ribOfCommonEdge_ ? commonEdge_ : nullptr; }

private:
  VyrListPtrVyrVertex stops_;
  std::unique_ptr<VyrListPtrVyrVertex> vertices_;
  std::unique_ptr<VyrListPtrVyrFace> faces_;
  VyrEdge* commonEdge_ = nullptr;
  VyrTopRib* ribOfCommonEdge_ = nullptr;
};

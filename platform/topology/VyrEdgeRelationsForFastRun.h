#pragma once
#include "VyrForward.h"
#include "VyrKroUseCounted.h"

// What belongs to one input edge in a fast run: its edges in the old result, in the new inputs and perhaps in the new
// result. Plain stores.
class VyrEdgeRelationsForFastRun : public VyrKroUseCounted {
public:
  VYR_META_CLASS(VyrEdgeRelationsForFastRun, VyrKroUseCounted)
  explicit VyrEdgeRelationsForFastRun(VyrEdge* input) : input_(input) {}

  VyrEdge* GetInputEdge() const { return input_; }
  VyrEdge* GetOREdge() const { return oldResult_; }
  void SetOREdge(VyrEdge* edge) { oldResult_ = edge; }
  VyrEdge* GetNIEdge1() const { return newInput_[0]; }
  void SetNIEdge1(VyrEdge* edge) { newInput_[0] = edge; }
  VyrEdge* GetNIEdge2() const { return newInput_[1]; }
  void SetNIEdge2(VyrEdge* edge) { newInput_[1] = edge; }
  VyrEdge* GetPotentialNREdge1() const { return newResult_[0]; }
  void SetPotentialNREdge1(VyrEdge* edge) { newResult_[0] = edge; }
  VyrEdge* GetPotentialNREdge2() const { return newResult_[1]; }
  void SetPotentialNREdge2(VyrEdge* edge) { newResult_[1] = edge; }
  // Edges of such relations must not be removed from the factory.
  bool GetPotentialEdgesAreVirtual() const { return virtual_; }
  void SetPotentialEdgesAreVirtual(bool on) { virtual_ = on; }

private:
  VyrEdge* input_;
  VyrEdge* oldResult_ = nullptr;
  VyrEdge* newInput_[2] = {};
  VyrEdge* newResult_[2] = {};
  bool virtual_ = false;
};
